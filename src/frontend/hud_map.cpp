/*
 * Draws the round map, turned so that the way the camera looks is up. on_map() carries places in
 * metres to pixels around the middle, and nearly everything else goes through it; ground() does
 * the reverse for the edge of the disc to find its part of the city picture. What lies outside is
 * left out, cut at the edge or pinned to it, depending on how much the player needs it. The caller
 * decides the order, and later calls lie on top.
 */
#include "frontend/hud_map.h"

#include "platform/image.h"

#include <algorithm>
#include <cmath>

namespace {

// Place minus CORNER, divided by CITY, runs from 0 to 1 over the picture: the origin, 728 / 1456
// and 840 / 1680, is its very middle.
constexpr Vec2 CORNER{-728, -840}, CITY{1456, 1680};         // m: what the picture of the city spans
constexpr int ROUND = 72;

// With disc the sign is white on a coloured disc, else it has the colour itself. With always it is
// pinned to the edge when too far away, where others vanish.
struct Icon { std::string_view kind; Color color; const char* sign; bool disc = false, always = false; };
constexpr Icon ICONS[] = {
    {"hospital",   {0.95f, 0.15f, 0.2f},  "+", true, true},
    {"police",     {0.15f, 0.35f, 0.95f}, "P", true, true},
    {"garage",     {0.95f, 0.6f, 0.1f},   "G", true, true},
    {"station",    {0.55f, 0.25f, 0.65f}, "T", true},
    {"health",     {0.95f, 0.95f, 0.95f}, "H"},
    {"armor",      {0.2f, 0.5f, 1},       "A"},
    {"weapon",     {0.95f, 0.8f, 0.2f},   "W"},
    {"bribe",      {1, 0.8f, 0.15f},      "$"},
    {"mission",    {1, 0.45f, 0.8f},      "M"},
    {"misc",       {0.8f, 0.8f, 0.8f},    "•"},
    {"race",       {0.3f, 0.9f, 0.4f},    "R"},
    {"robbery",    {0.9f, 0.3f, 0.2f},    "$"},
    {"clothes",    {0.9f, 0.5f, 0.9f},    "C"},
    {"asset",      {0.3f, 0.8f, 1},       "A"},
    {"safehouse",  {0.2f, 0.9f, 0.3f},    "H"},
    {"gunmart",    {0.95f, 0.7f, 0.3f},   "▲"},
    {"fire",       {1, 0.4f, 0.1f},       "F"},
    {"sprace",     {1, 0.95f, 0.3f},      "R"},
    {"turf",       {0.95f, 0.2f, 0.25f},  "X"},
    {"prop_sale",  {0.35f, 1, 0.5f},      "$"},
    {"prop_own",   {0.35f, 0.8f, 1},      "H"},
    {"shop_gun",   {1, 0.6f, 0.15f},      "G"},
    {"shop_tool",  {0.4f, 0.9f, 1},       "K"},
    {"v_taxi",     {1, 0.85f, 0.1f},      "T"},
    {"v_amb",      {1, 1, 1},             "+"},
    {"v_fire",     {1, 0.3f, 0.15f},      "F"},
    {"v_cop",      {0.4f, 0.6f, 1},       "V"},
    {"ferris",     {1, 0.4f, 0.75f},      "◎", true},
    {"cinema",     {1, 0.82f, 0.3f},      "▶", true},
    {"fountain",   {0.4f, 0.85f, 0.95f},  "○"},
    {"playground", {1, 0.65f, 0.25f},     "△"},
};
constexpr Icon UNKNOWN{"", {1, 1, 1}, "?"};

// Angle 0 is {0, 1} and a quarter turn is {1, 0}, so sine goes with x here.
Vec2 ahead(float angle) { return {std::sin(angle), std::cos(angle)}; }

// With a black ring along its edge. Two discs cost half of a disc and a ring.
void dot(const HudPen& pen, Vec2 at, float radius, Color color, float ring) {
    // The ring lies half inside and half outside the radius: 8 with a ring of 1.6 gives a black
    // disc of 8.8 under a coloured one of 7.2.
    pen.canvas.disc(at, radius + ring / 2, {0, 0, 0, color.a});
    pen.canvas.disc(at, radius - ring / 2, color);
}

// What of it lies on the picture, whose places run from 0 to 1.
void cut_to_picture(std::vector<Vec2>& outline, std::vector<Vec2>& places) {
    constexpr Vec3 SIDES[] = {{1, 0, 0}, {-1, 0, 1}, {0, 1, 0}, {0, -1, 1}};       // inside: x * u + y * v + z above 0
    // One side after the other cuts what the last one left. Outline and places get their points in
    // pairs, so point k of one always belongs to point k of the other.
    for (const Vec3 side : SIDES) {
        std::vector<Vec2> outline_inside, places_inside;
        const auto inside = [&](size_t k) { return side.x * places[k].x + side.y * places[k].y + side.z; };
        // Starts with the edge from the last point to the first, which closes the outline. With no
        // points left the loop does not run.
        for (size_t k = 0, before = places.size() - 1; k < places.size(); before = k++) {
            const float was = inside(before), is = inside(k);
            if ((was < 0) != (is < 0)) {
                // The part of the edge up to the side: from -1 to 3 it is -1 / -4 = 0.25. The
                // signs differ here, so the divisor is not 0.
                const float crosses = was / (was - is);
                outline_inside.push_back(lerp(outline[before], outline[k], crosses));
                places_inside.push_back(lerp(places[before], places[k], crosses));
            }
            if (is >= 0) outline_inside.push_back(outline[k]), places_inside.push_back(places[k]);
        }
        outline = outline_inside, places = places_inside;
    }
}

}  // namespace

Vec2 HudMap::on_map(Vec2 place) const {
    const Vec2 way = place - player, f = ahead(look), r = right_of(f);
    // The y of the screen grows downwards, hence the minus: 10 m ahead at 2 pixels a metre lies 20
    // pixels above the middle.
    return middle + Vec2{dot(way, r), -dot(way, f)} * pixels;
}

Vec2 HudMap::pinned(Vec2 at, float margin) const { return shows(at, margin) ? at : middle + unit(at - middle) * (radius - margin * pen.s); }

void HudMap::ground(const Texture& city) const {
    pen.canvas.arc(middle, radius + 2.5f * pen.s, 5 * pen.s, {0, 0, 0, 0.75f});          // what the map covers stays unfilled
    const Vec2 f = ahead(look), r = right_of(f);
    std::vector<Vec2> round, places;
    for (int k = 0; k < ROUND; ++k) {
        // The reverse of on_map(): from a point on the edge back to its place in the city, with
        // the same minus for y.
        const Vec2 off = ahead(float(k) * 2 * PI / ROUND) * radius, world = player + r * (off.x / pixels) - f * (off.y / pixels);
        round.push_back(middle + off);
        places.push_back((world - CORNER) / CITY);
    }
    // Water under everything. Near the border of the city the picture covers only a part of the
    // disc, and far outside none, so the rest stays blue.
    pen.canvas.polygon(round, {0.22f, 0.55f, 0.78f});
    cut_to_picture(round, places);
    if (!round.empty()) pen.canvas.polygon(round, places, city);
}

void HudMap::icon(Vec2 place, std::string_view kind) const {
    Vec2 at = on_map(place);
    const float s = pen.s;
    if (kind == "cop") {
        if (!shows(at, 8)) return;
        const bool red = std::fmod(pen.now * 3, 1.0f) < 0.5f;
        return dot(pen, at, 4.5f * s, red ? Color{1, 0.15f, 0.15f} : Color{0.2f, 0.4f, 1}, 1.6f * s);
    }
    const auto found = std::find_if(std::begin(ICONS), std::end(ICONS), [&](const Icon& row) { return row.kind == kind; });
    // An unknown kind gets a question mark, which is not pinned and so shows only within the map.
    const Icon& icon = found == std::end(ICONS) ? UNKNOWN : *found;
    if (!shows(at, 8) && !icon.always) return;
    at = pinned(at, 8);
    if (icon.disc) dot(pen, at, 8 * s, icon.color, 1.6f * s);
    const float low = 0.38f * float(pen.size(12)), half = 20 * s;
    pen.text(at + Vec2{-half, low}, icon.sign, 12, icon.disc ? pen.WHITE : icon.color, Align::CENTER, half * 2, nullptr, !icon.disc);
}

void HudMap::cash(Vec2 place) const {
    const Vec2 at = on_map(place);
    if (shows(at, 4)) dot(pen, at, 4 * pen.s, {0.2f, 0.9f, 0.3f}, 1);
}

// Cut to the disc; what stays together is one line with round ends.
void HudMap::way(const std::vector<Vec2>& line, Color color, float width, float dash) const {
    const float room = radius - 4 * pen.s;
    std::vector<std::vector<Vec2>> pieces;
    for (size_t k = 1; k < line.size(); ++k) {
        const Vec2 a = on_map(line[k - 1]) - middle, d = on_map(line[k]) - middle - a;
        // Solves where a + d * t is room away from the middle. With a = {-10, 0}, d = {20, 0} and
        // room 5, root is 10000 and t runs from 0.25 to 0.75, that is from x = -5 to 5.
        const float dd = dot(d, d), ad = dot(a, d), root = ad * ad - dd * (dot(a, a) - room * room);
        // Too short a step would divide by almost nothing; a negative root means that the line
        // misses the disc.
        if (dd < 1e-6f || root < 0) continue;
        const float from = std::max(0.0f, (-ad - std::sqrt(root)) / dd), to = std::min(1.0f, (-ad + std::sqrt(root)) / dd);
        if (to <= from) continue;
        // A new piece begins when the line comes in from outside or when its start lies more than
        // half a pixel from the last end.
        if (pieces.empty() || from > 0 || length(pieces.back().back() - (middle + a)) > 0.5f) pieces.push_back({middle + a + d * from});
        pieces.back().push_back(middle + a + d * to);
    }
    const auto draw = [&](float wide, Color c) {
        for (const auto& piece : pieces) {
            pen.canvas.line(piece, c, wide, false, dash * pen.s);
            if (dash > 0) continue;
            pen.canvas.disc(piece.front(), wide / 2, c);
            pen.canvas.disc(piece.back(), wide / 2, c);
        }
    };
    // The dark edge of all pieces goes first, so that it never crosses the colour of another
    // piece.
    draw((width + 3) * pen.s, {0.05f, 0.03f, 0.08f, 0.9f});
    draw(width * pen.s, color);
}

// A ring runs out from it, so that one finds it without searching.
void HudMap::target(Vec2 place) const {
    const Vec2 at = pinned(on_map(place), 8);
    // Every 1.4 s the ring grows from 7 to 16 units and fades to nothing on the way.
    const float wave = std::fmod(pen.now / 1.4f, 1.0f), s = pen.s;
    pen.canvas.arc(at, (7 + 9 * wave) * s, 2 * s, {1, 0.85f, 0.15f, 0.8f * (1 - wave)});
    dot(pen, at, 7 * s, {1, 0.85f, 0.15f}, 2 * s);
}

void HudMap::checkpoint(Vec2 place) const {
    if (const Vec2 at = on_map(place); shows(at, 6)) dot(pen, at, 3.5f * pen.s, {1, 0.92f, 0.3f}, pen.s);
}

void HudMap::name(Vec2 place, std::string_view name) const {
    const Vec2 at = on_map(place);
    if (shows(at, 12)) pen.text(at - Vec2{radius, 0}, name, 10, pen.WHITE, Align::CENTER, radius * 2);
}

void HudMap::ring(Vec2 place, float metres, Color color, float width) const {
    constexpr int CHORDS = 128;
    if (metres <= 0.5f) return;
    std::vector<Vec2> run;
    // Ends a run of points where the circle leaves the map. A single point makes no line and is
    // dropped.
    const auto end = [&] {
        if (run.size() > 1) pen.canvas.line(run, color, width * pen.s);
        run.clear();
    };
    // Goes up to and including CHORDS, which is the first point again and closes the circle.
    for (int k = 0; k <= CHORDS; ++k) {
        const float angle = float(k) * 2 * PI / CHORDS;
        const Vec2 at = on_map(place + Vec2{std::cos(angle), std::sin(angle)} * metres);
        if (length(at - middle) < radius - 1) run.push_back(at);
        else end();
    }
    end();
}

void HudMap::rim() const {
    pen.canvas.arc(middle, radius, 6 * pen.s, {0, 0, 0, 0.9f});
    pen.canvas.arc(middle, radius + 3 * pen.s, 1.5f * pen.s, {1, 1, 1, 0.3f});
}

void HudMap::north() const {
    // North is towards negative y. The 1000 m only give a direction, whose length unit() takes
    // away.
    const Vec2 at = middle + unit(on_map(player - Vec2{0, 1000}) - middle) * (radius + pen.s);
    pen.canvas.disc(at, 10 * pen.s, {0.08f, 0.02f, 0.14f, 0.95f});
    pen.text(at + Vec2{-5, 5} * pen.s, "N", 13, pen.WHITE, Align::LEFT, 0, nullptr, false);
}

void HudMap::arrow(float heading) const {
    const Vec2 f = ahead(look), r = right_of(f), h = ahead(heading);
    // The angle between heading and view: 0 points the tip up, and a quarter turn to the right
    // takes it from {0, -11} to {11, 0}.
    const float turn = std::atan2(dot(h, r), dot(h, f)), c = std::cos(turn), n = std::sin(turn);
    std::vector<Vec2> dart;
    for (const Vec2 p : {Vec2{0, -11}, {7, 8}, {0, 4}, {-7, 8}}) dart.push_back(middle + Vec2{p.x * c - p.y * n, p.x * n + p.y * c} * pen.s);
    pen.canvas.polygon(dart, pen.WHITE);
    pen.canvas.line(dart, {0, 0, 0}, 1.5f * pen.s, true);
}

void HudMap::rival(Vec2 place, Color color) const {
    // Rivals are pinned to the edge, unlike checkpoints, so that one sees from where they come.
    const Vec2 at = pinned(on_map(place), 6);
    pen.canvas.disc(at, 5.8f * pen.s, {0, 0, 0});
    pen.canvas.disc(at, 4.5f * pen.s, color);
}

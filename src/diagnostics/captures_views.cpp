// Places, close-ups of what the city is made of, and checks of the display.
#include "diagnostics/capture.h"

#include "activities/missions.h"
#include "characters/humanoid.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "diagnostics/cost.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/controls.h"
#include "platform/files.h"
#include "platform/geometry.h"
#include "platform/image.h"
#include "platform/json.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>

namespace {

struct View { std::string_view name; Vec3 eye, target; };
// The order matters: fixed() falls back on the first row, anywhere() takes its default from it,
// and looks() uses the third. The two night rows repeat the places of aerial and downtown; the
// difference is the hour, which fixed() sets from the start of the name.
constexpr View VIEWS[] = {
    {"aerial",      {150, 70, -95},       {-10, 10, 20}},
    {"hotel",       {48, 6, -40},         {-10, 22, 15}},
    {"street",      {-33, 1.7f, -40},     {-36, 4, 30}},
    {"facade",      {-60, 2, -16},        {-60, 6, 0}},
    {"marina",      {70, 6, -20},         {105, 0, -75}},
    {"beach",       {80, 3, 30},          {30, 8, 60}},
    {"player",      {-12.5f, 1.9f, -9.5f}, {-10, 1.1f, -6.5f}},
    {"helipad",     {10, 60, -12},        {-10, 42, 16}},
    {"topdown",     {-4, 88, 52},         {-8, 0, 33}},
    {"map",         {160, 330, 190},      {-175, 0, -45}},
    {"downtown",    {-190, 62, 40},       {-330, 25, -60}},
    {"harbour",     {-150, 30, -300},     {-260, 0, -375}},
    {"rail",        {-152, 3, -205},      {-159, 8, -150}},
    {"hospital",    {-140, 7, -132},      {-112, 10, -105}},
    {"garage",      {-160, 5, 28},        {-160, 3, 50}},
    {"nightaerial", {150, 70, -95},       {-10, 10, 20}},
    {"nightdown",   {-190, 62, 40},       {-330, 25, -60}},
};

// The second part of a Vec2 is z here, not height. The result lies at height 0, so callers add UP
// or a ground point for the rest.
Vec3 flat(Vec2 v) { return {v.x, 0, v.y}; }

// What a capture does that finds nothing to look at: the start, and a word about it.
void found_none(Capture& c, const char* what) {
    // The failed check names what was sought, and the camera still gets a place, so a caller can
    // end with co_return found_none(...) and needs no view of its own.
    c.expect(false, "the city has no %s", what);
    c.look(c.world->start_pos + Vec3{8, 4, 8}, c.world->start_pos + UP);
}

// The one with the least cost, or null.
template <class List, class Cost> auto* least(const List& list, const Cost& cost) {
    // Ties go to the earlier element. The result points into the list, so the list has to outlive
    // it: hold what edges_of() returns in a variable rather than passing it straight in.
    const auto best = std::min_element(list.begin(), list.end(), [&](const auto& a, const auto& b) { return cost(a) < cost(b); });
    return best == list.end() ? nullptr : &*best;
}

// Whatever single character follows a number counts as the separator. "1,2," gives 1 and 2, but
// "1,,2" or "1,x" gives nothing at all: one unreadable piece discards the whole list, and callers
// then use their defaults.
std::vector<float> numbers_of(const std::string& text) {
    std::vector<float> found;
    for (const char* at = text.c_str(); *at;) {
        char* end = nullptr;
        found.push_back(std::strtof(at, &end));
        if (end == at) return {};
        // Steps over the separator but not over the closing zero, which has to stay in place to
        // end the loop.
        at = *end ? end + 1 : end;
    }
    return found;
}

Task fixed(Capture& c) {
    const View* const view = std::find_if(std::begin(VIEWS), std::end(VIEWS), [&](const View& one) { return one.name == c.name; });
    // A name that is not in the table gets the first view rather than none.
    const View& seen = view == std::end(VIEWS) ? VIEWS[0] : *view;
    if (c.name.starts_with("night")) c.hour(21.5f);
    c.look(seen.eye, seen.target);
    c.show_display(c.name == "street" || c.name == "player");
    if (c.name == "player") {
        Player& player = *c.game.player;
        player.select_weapon(2);
        player.heading = 0.75f * PI;
        player.force_aim = true;
    }
    // Only with --probe does the task go on, to list the see-through surfaces near the line from
    // eye to target after three seconds.
    if (!run::flag("--probe")) co_return;
    co_await seconds(3);
    tell_see_through(c.game, seen.eye, seen.target);
}

Task over_the_roofs(Capture& c) {          // aerialdown
    c.look({407, 40, 276}, {380, 15, 200});
    // tell_groups() judges by the current camera and by what is in sight, so the new view gets two
    // frames before the count.
    co_await next_frame(2);
    tell_groups(c.game);
}

Task square_from_the_hotel(Capture& c) {         // artcmp
    const Vec3 s = c.world->start_pos;
    c.look(s + Vec3{6, 2.5f, 12}, s + Vec3{-6, 7, -14});
    co_return;
}

Task behind(Capture& c) {
    c.as_player();
    co_return;
}

// Any place: --at=X,Y,Z,X,Y,Z,DEGREES: eye, target, and how wide.
Task anywhere(Capture& c) {
    // With fewer than six readable numbers the whole default view is used; single gaps are not
    // filled in. A seventh is held between 1 and 170 degrees, so 200 becomes 170, and without it
    // the angle is 60.
    std::vector<float> at = numbers_of(run::option("--at=").value_or(""));
    if (at.size() < 6) at = {VIEWS[0].eye.x, VIEWS[0].eye.y, VIEWS[0].eye.z, VIEWS[0].target.x, VIEWS[0].target.y, VIEWS[0].target.z};
    c.look({at[0], at[1], at[2]}, {at[3], at[4], at[5]}, at.size() > 6 ? std::clamp(at[6], 1.0f, 170.0f) : 60);
    co_return;
}

// A place on the shore, given as x, z and the way out to sea, and perhaps a height and a distance.
Task coast(Capture& c) {
    std::vector<float> at = numbers_of(run::option("--at=").value_or(""));
    if (at.size() < 4) at = {-72.67f, 577.84f, 0.9701f, 0.2425f};
    // The way out need not have length 1, as unit() sees to that, but it must not be zero. t runs
    // along the shore: for n = (1, 0, 0) it is (0, 0, 1).
    const Vec3 q{at[0], 0, at[1]}, n = unit(Vec3{at[2], 0, at[3]}), t = cross(n, UP);
    c.stand(xz(q - n * 6), 0);
    // Six numbers put the eye inland, at[5] behind the point and at[4] up, looking out to sea.
    // Five look straight down from at[4] above the point, and four look back at the shore from 16
    // out.
    if (at.size() >= 6) c.look(q - n * at[5] + t * 4 + UP * at[4], q + n * 6 - t * 6);
    else if (at.size() == 5) c.look(q + UP * at[4], q);
    else c.look(q + n * 16 + t * 10 + UP * 2.2f, q - t * 12 + UP * 0.5f);
    co_return;
}

// ---- every filter, every preset, and the menus

// On one sheet, from wherever the picture was to be taken.
Task looks(Capture& c) {
    constexpr int COLUMNS = 4, ROWS = 3;
    if (c.game.tod_arg < 0) c.hour(21.5f);       // presets differ most then
    if (run::option("--at=")) anywhere(c);
    else c.look(VIEWS[2].eye, VIEWS[2].target);
    Image sheet;
    // Cells fill row by row: place 5 lands in column 1 of row 1, counted from 0. The sheet takes
    // its size from the first picture, so the picture size must stay the same throughout, and
    // there is room for twelve.
    const auto put = [&](int place) {
        const Image seen = view::picture();
        const int width = seen.width() / 2, height = seen.height() / 2;
        if (!sheet.width()) sheet = Image(width * COLUMNS, height * ROWS);
        sheet.put(seen.resized(width, height), place % COLUMNS * width, place / COLUMNS * height, false);
    };
    // CUSTOM ends the range of presets shown and is also the first cell of the filters below. Each
    // preset is applied and then drawn for eight frames before its picture is taken, so that the
    // picture belongs to it and not to the one before.
    for (int preset = 0; preset < CUSTOM; ++preset) {
        Settings::take_preset(preset);
        c.game.apply_settings();
        co_await drawn(8);
        put(preset);
    }
    // Back to one preset for the filters, so that their pictures differ in the filter and not in
    // the settings.
    Settings::take_preset(2);
    c.game.apply_settings();
    for (int filter = 0; filter < int(std::size(ScreenFilter::NAMES)); ++filter) {
        ScreenFilter::I->set_mode(filter, false);
        co_await drawn(2);
        put(CUSTOM + filter);
    }
    c.save_as_last(sheet);
}

Task pause_menu(Capture& c) {
    c.game.open_pause();
    // The button is found by its label, so a change of that text would leave pause_settings
    // showing the plain pause menu.
    for (Button* button : c.game.pause_layer.get()->all<Button>())
        if (c.name == "pause_settings" && button->text == "SETTINGS") button->press();
    co_return;
}

// ---- close-ups

Task vehicle_close(Capture& c) {
    // "vclose_heli_side" leaves "heli_side": the kind is heli, up to the first underscore, and
    // flag("side") finds "_side". A bare "moto" is all kind and has no flags.
    const std::string rest = c.after("vclose_"), kind = rest.substr(0, rest.find('_'));
    const auto flag = [&](const char* word) { return rest.find(std::string("_") + word) != std::string::npos; };
    const Vec3 place = c.world->free_ground(c.world->start_pos + Vec3{9, 0, -14}, 10, true);
    c.clear(xz(place), 0, 14);
    Car* const car = c.park(kind, xz(place), 0.6f, kind == "heli" ? Color{0.165f, 0.184f, 0.416f} : Color{0.91f, 0.2f, 0.416f});
    const float far = kind == "heli" ? 11 : kind == "plane" ? 14 : kind == "glider" ? 12 : kind == "boat" ? 10 : 3.6f;
    // The 0.6 is the same as the one given to park(), so change both together. By default the
    // angle is 0.6 - 0.8 = -0.2. A door view overrides side and rear.
    float a = 0.6f + (flag("side") ? PI / 2 : flag("rear") ? 0.85f * PI : -0.8f);
    if (flag("door")) a = 1.05f;
    const Vec3 at = car->position + UP * (far > 5 ? 1.2f : 0.6f);
    // The eye rises with the distance: at 3.6 it is 0.9 above the aim, or 3.24 with top, and for a
    // heli at 11 it is 2.75.
    c.look(at + Vec3{std::sin(a), 0, std::cos(a)} * far + UP * (far * (flag("top") ? 0.9f : 0.25f)), at, 45);
    // The door is set anew on each frame until the capture's last. Without _door in the name the
    // loop ends at once.
    for (; flag("door") && c.frame < c.last; co_await next_frame()) car->set_door(1), car->set_door(0.6f, 1);
}

// "houseclose_5" gives 5; no underscore, no digits or a negative number gives 0. There is no upper
// limit here, so a caller that uses the index must hold it within its own list.
int index_of(const Capture& c) {
    const size_t line = c.name.find('_');
    return line == std::string::npos ? 0 : std::max(0, std::atoi(c.name.c_str() + line + 1));
}

Task house_close(Capture& c) {
    std::vector<const World::Building*> houses;
    for (const World::Building& one : c.world->buildings)
        if (one.model.starts_with("house")) houses.push_back(&one);
    if (houses.empty()) co_return found_none(c, "houses");
    // The pointers refer to the world's own list, which must not change while they are in use.
    // Number 0 is the house nearest the start, and a number too high picks the farthest.
    std::sort(houses.begin(), houses.end(), [&](const auto* a, const auto* b) { return length(Vec2{a->x, a->z} - c.start()) < length(Vec2{b->x, b->z} - c.start()); });
    const World::Building& one = *houses[std::min(size_t(index_of(c)), houses.size() - 1)];
    const Vec3 at = c.ground({one.x, one.z});
    say("HOUSECLOSE %s at (%g, %g, %g)", one.model.c_str(), double(at.x), double(at.y), double(at.z));
    const Vec3 middle = at + UP * 3;
    Vec3 eye;
    // If all four places are blocked, the last one tried stays in eye and is used.
    for (const auto& [along, aside] : {std::pair{17.0f, 7.0f}, {17.0f, -7.0f}, {-17.0f, 7.0f}, {-17.0f, -7.0f}}) {      // the first without a neighbour between
        eye = at + flat(one.v) * along + flat(one.u) * aside + UP * 5.5f;
        const Vec3 way = middle - eye;
        // Only the first 40 percent of the way is tested, about 7.4 of 18.5, because the house
        // itself stands at the far end. That stretch is tried in both directions, and a third ray
        // goes up 5, so something overhead also rules the place out.
        if (!physics::ray(eye, eye + way * 0.4f, C::L_WORLD) && !physics::ray(eye + way * 0.4f, eye, C::L_WORLD) && !physics::ray(eye + way * 0.1f, eye + way * 0.1f + UP * 5, C::L_WORLD)) break;
    }
    c.look(eye, middle, 50);
}

struct Edge { Vec2 at, n, next; };               // a point of a line, the way out, the point after it

// Those of the quays or kerbs, as the studio has drawn them.
std::vector<Edge> edges_of(const char* file, std::string_view kind, int step) {
    std::vector<Edge> all;
    const Json read = files::json(file);
    // A file that does not read as an object gives no runs and so an empty list, which callers
    // report through found_none().
    for (const Json& run : read.is_object() ? read["runs"] : Json()) {
        if (!kind.empty() && run.value("k", "") != kind) continue;
        const auto points = run["p"].get<std::vector<std::array<float, 2>>>(), out = run["n"].get<std::vector<std::array<float, 2>>>();
        // A larger step thins out the points, but next stays the direct neighbour, so the
        // direction stays that of the line at this point: 14 points and a step of 6 give edges at
        // 0, 6 and 12. The last point has no successor and makes no edge. The step must be above
        // 0, or the loop would not end.
        for (size_t i = 0; i + 1 < points.size() && i < out.size(); i += size_t(step))
            all.push_back({{points[i][0], points[i][1]}, unit(Vec2{out[i][0], out[i][1]}), {points[i + 1][0], points[i + 1][1]}});
    }
    return all;
}

Task shore_close(Capture& c) {
    std::vector<Edge> edges = edges_of("data/qk/quay.json", "wall", 6);
    if (edges.empty()) co_return found_none(c, "quay");
    std::sort(edges.begin(), edges.end(), [&](const Edge& a, const Edge& b) { return length(a.at - c.start()) < length(b.at - c.start()); });
    // Consecutive numbers lie seven entries apart in the sorted list, so shoreclose_3 takes entry
    // 21; past the end it is the last one.
    const Edge& one = edges[std::min(size_t(7 * index_of(c)), edges.size() - 1)];
    const Vec2 t = unit(one.next - one.at);
    Vec2 n = left_of(t);
    // Which side left_of() gives depends on the way the points run. If there is no water 3 out on
    // that side, n is turned round, since the eye is to look back from the sea.
    if (!c.world->is_water(one.at.x + 3 * n.x, one.at.y + 3 * n.y)) n = -n;
    c.look(flat(one.at + n * 16 + t * 10) + UP * 5, flat(one.at) + UP * 0.5f, 55);
}

Task kerb_close(Capture& c) {
    const std::vector<Edge> edges = edges_of("data/qk/curbs.json", "", 1);
    // The nearest to a point 30, 30 away from the start, not to the start itself. A number in the
    // name is not read here.
    const Edge* const one = least(edges, [&](const Edge& e) { return length(e.at - c.start() - Vec2{30, 30}); });
    if (!one) co_return found_none(c, "kerb");
    const Vec2 t = unit(one->next - one->at);
    const Vec3 at = c.ground(one->at);
    c.look(at + flat(one->n * 2.2f - t * 4) + UP * 1.3f, at + flat(t * 6), 55);
}

Task quay_view(Capture& c) {
    const std::vector<Edge> edges = edges_of("data/qk/quay.json", "wall", 1);
    const Edge* const one = least(edges, [&](const Edge& e) { return length(e.at - c.start()); });
    if (!one) co_return found_none(c, "quay");
    const Vec3 q = flat(one->at) + UP * World::QUAY_TOP, n = flat(one->n), s = cross(UP, n);
    // In all three views the eye is on the inland side of the edge. From above it stands 0.5 aside
    // of its aim, which keeps the line of sight from being exactly vertical.
    if (c.name == "quayobl") c.look(q - n * 16 + s * 10 + UP * 11, q - n * 3);
    else if (c.name == "quaylow") c.look(q - n * 7 - s * 9 + UP * 1.3f, q - n * 1.5f + s * 12);
    else c.look(q - n * 4 + UP * 26 + s * 0.5f, q - n * 4);
}

Task store_close(Capture& c) {
    const Layout::Store* const one = least(c.world->L.stores, [&](const Layout::Store& s) { return length(s.p - c.start()); });
    if (!one) co_return found_none(c, "store");
    const Vec3 n{std::sin(one->a), 0, std::cos(one->a)}, t = left_of(n), at = c.ground(one->p);
    c.look(at + n * 6.5f + t * 2.5f + UP * 1.7f, at + UP * 1.6f, 55);
}

Task yard(Capture& c) {
    const World::Yard* const one = least(c.world->yard_lots, [&](const World::Yard& y) {
        const float area = y.w * y.d;
        // For yardbig the cost is the negative area, and being open is worth another 1000: an open
        // yard of 300 costs -1300 and beats a closed one of 1200. Otherwise the cost is the gap to
        // the wanted area, so for yardmid a yard of 240 costs 10.
        return c.name == "yardbig" ? -area - (y.tag == "open" ? 1000 : 0) : std::abs(area - (c.name == "yardmid" ? 250 : 45));
    });
    if (!one) co_return found_none(c, "yard");
    const Vec3 at = c.ground(xz(one->centre));
    const float r = std::max(one->w, one->d);
    // The eye backs off with the longer side: 20 puts it at (20, 15, 16) from the centre.
    c.look(at + Vec3{0.8f * r + 4, 0.55f * r + 4, 0.6f * r + 4}, at, 55);
}

Task palm_close(Capture& c) {
    const Vec2* const one = least(c.world->palm_pts, [&](Vec2 p) { return length(p - c.start() - Vec2{20, 20}); });
    if (!one) co_return found_none(c, "palm");
    const Vec3 at = c.ground(*one);
    c.look(at + Vec3{6, 1.8f, 4.9f}, at + UP * 2.9f);
}

Task road_from_above(Capture& c) {
    const Vec3 at = c.ground(c.world->nodes[size_t(c.world->nearest_node(c.start() + Vec2{40, 40}))]);
    if (c.name == "roaddown") c.look(at + Vec3{4, 28, 14}, at);
    else c.look(at + Vec3{18, 1.7f, 22}, at + Vec3{-10, 0, -10});
    co_return;
}

Task spot_of(Capture& c) {                       // the lifeguards' tower, a bus stop
    const auto known = c.world->r9_pts.find(c.name == "beach" ? "lifeguard" : "bus");
    if (known == c.world->r9_pts.end()) co_return found_none(c, c.name.c_str());
    const auto [p, f] = known->second;
    const Vec3 s = cross(UP, f);
    // The tower is seen along f and the stop against it, so the two need opposite signs.
    if (c.name == "beach") c.look(p - f * 14 + s * 9 + UP * 2.6f, p + f * 6 + UP * 2);
    else c.look(p + f * 7 + s * 4 + UP * 1.8f, p + UP * 1.3f);
}

Task lamp_by_night(Capture& c) {
    c.hour(21.5f);
    // Adding 33 and 25 measures from x = -33, z = -25, a fixed place that does not follow the
    // start. Height is left out.
    const Vec3* const head = least(c.game.city->lamp_heads, [](Vec3 h) { return length(Vec2{h.x + 33, h.z + 25}); });
    if (!head) co_return found_none(c, "lamp");
    say("LAMP head (%g, %g, %g)", double(head->x), double(head->y), double(head->z));
    c.look(*head + Vec3{7, -3.6f, -9}, *head + Vec3{0, -4.5f, 0});
}

Task signals(Capture& c) {
    const Capture::Rig r = c._shot_road();
    c.look(r.end - r.way * 24 + r.side * 3 + UP * 1.9f, r.end + UP * 3.4f);
    co_return;
}

// The houses of one model, from where fewest others are in the way.
Task building(Capture& c) {
    const std::string model = c.after("bld_");
    float best = 1e9f, high = 0;
    Vec3 from, at;
    for (const World::Building& one : c.world->buildings) {
        // Whatever follows an @ in the model's name is ignored. A score of 0 cannot be beaten, so
        // once there is one the remaining houses are skipped.
        if (one.model.substr(0, one.model.find('@')) != model || best <= 0) continue;
        const Vec3 centre = c.ground({one.x, one.z});
        // Larger houses are seen from farther off and higher up: one of 10 by 8 and 20 high gives
        // r = 16 + 12 = 28 and an eye 12.6 above the ground.
        const float r = 1.6f * std::max(one.w, one.d) + 0.6f * one.h;
        for (int k = 0; k < 8; ++k) {
            const float angle = 2 * PI * float(k) / 8;
            const Vec3 eye = centre + Vec3{std::cos(angle), 0, std::sin(angle)} * r + UP * std::max(6.0f, 0.45f * r);
            // Ground that is neither walkable nor sand costs half a point, so a clear view from
            // there still beats a view with one building in the way.
            float score = c.world->is_walkable(eye.x, eye.z) || c.world->is_sand(eye.x, eye.z) ? 0 : 0.5f;
            // Another building is in the way if it is higher than 0.4 of the eye's height and its
            // centre lies within 0.6 of its longer side from the line between eye and house,
            // measured on the ground.
            for (const World::Building& other : c.world->buildings)
                if (&other != &one && other.h > 0.4f * eye.y &&
                    length(closest_on_segment({other.x, 0, other.z}, level(eye), level(centre)) - Vec3{other.x, 0, other.z}) < 0.6f * std::max(other.w, other.d))
                    score += 1;
            if (score < best) best = score, from = eye, at = centre, high = one.h;
        }
    }
    // best is still 1e9 only if no building had this model.
    if (best > 1e8f) co_return found_none(c, model.c_str());
    c.look(from, at + UP * (0.45f * high));
    say("BLDSHOT %s at (%g, %g, %g) score=%g h=%g", model.c_str(), double(at.x), double(at.y), double(at.z), double(best), double(high));
}

Task shop(Capture& c) {
    std::string wanted = c.after("shop_");
    std::replace(wanted.begin(), wanted.end(), '_', ' ');
    const auto& all = c.world->L.awnings;
    const auto one = std::find_if(all.begin(), all.end(), [&](const Layout::Awning& a) { return a.name == wanted; });
    // b is an index into lots. A negative one has no lot to measure the way out from, so the
    // awning counts as not found.
    if (one == all.end() || one->b < 0) co_return found_none(c, wanted.c_str());
    const Vec3 out = flat(unit(one->p - c.world->L.lots[size_t(one->b)].c)), s = cross(UP, out), at = c.ground(one->p);
    // The standing place is 30 out and the camera 17, looking back, so whoever stands there is
    // behind the camera.
    c.stand(one->p + xz(out) * 30, 0);
    c.look(at + out * 17 + s * 3 + UP * 3, at + UP * 7, 55);
}

// ---- what the display shows

Task display(Capture& c) {
    c.as_player();
    Hud& hud = *c.game.hud;
    if (c.name == "uihelp") hud.show_help = true;
    // A long mission line, a note and a caption are put up together, so one picture shows how they
    // share the display. The caption is left out when there is no Missions.
    if (c.name == "uimission") {
        hud.mission = "Rat in the Ranks: Fly it to Fort Sandpiper - the army owes Marty a favour   245 s";
        hud.note("Lumiere Kings don't like you on their turf!", 30);
        if (Missions::I) Missions::I->caption("LOLA: He was at all three of your weddings, Marty. And he cried at every one of them.", 30);
    }
    if (c.name != "hud196") co_return;
    // The stars are compared straight away, without waiting a frame, so add_crime() has to raise
    // them by the time it returns.
    c.game.crime.add_crime(3.5f, 3, true);
    c.expect(c.game.crime.wanted == 3, "three stars were asked for, and %d shown", c.game.crime.wanted);
}

// How the light of dawn and dusk goes by, in numbers.
Task hours(Capture& c) {
    c.as_player();
    float before = 2, jump = 0;
    int lines = 0;
    // The step of a sixteenth of an hour is exact in binary, so the hours do not drift and the
    // count is certain: 3 / 0.0625 = 48 lines for dawn and 3.0625 / 0.0625 = 49 for dusk, 97 in
    // all.
    for (const auto& [from, to] : {std::pair{4.0f, 7.0f}, {16.0f, 19.0625f}})
        for (float hour = from; hour < to; hour += 0.0625f, ++lines) {
            // Nothing waits in this loop, so what is read below must already follow the new hour
            // when hour() returns.
            c.hour(hour);
            const CityLife& city = *c.game.city;
            const auto lit = std::count_if(city.lamp_pool.begin(), city.lamp_pool.end(), [](const Light* lamp) { return lamp->visible; });
            say("TOD %.2f night=%.2f lampE=%.2f pool_on=%d sun=%.2f", double(hour), double(city.night), double(city.lamp_mat ? city.lamp_mat->glow_energy : -1), int(lit),
                double(c.game.sun->energy));
            // The first hour of each stretch is not compared, because the gap from 7 to 16 is no
            // jump. The 2 in before means that there is no earlier value yet.
            if (before < 2 && hour != from) jump = std::max(jump, std::abs(city.night - before));
            before = city.night;
        }
    c.expect(lines == 97, "97 lines, not %d", lines);
    c.expect(jump < 0.2f, "night falls in a jump of %.2f", double(jump));
    co_return;
}

}  // namespace

const Captures VIEW_CAPTURES = {
    {"aerial", 40, fixed},      {"hotel", 40, fixed},     {"street", 40, fixed},      {"facade", 40, fixed},     {"marina", 40, fixed},
    {"beach", 40, spot_of},     {"player", 60, fixed},    {"helipad", 40, fixed},     {"topdown", 40, fixed},    {"map", 40, fixed},
    {"downtown", 40, fixed},    {"harbour", 40, fixed},   {"rail", 40, fixed},        {"hospital", 40, fixed},   {"garage", 40, fixed},
    {"nightaerial", 40, fixed}, {"nightdown", 40, fixed}, {"nightlamp", 40, lamp_by_night},
    {"aerialdown", 40, over_the_roofs}, {"artcmp", 40, square_from_the_hotel},
    {"behind", 40, behind},     {"free", 40, anywhere},   {"coast", 40, coast},       {"looks", 80, looks},      {"pause", 40, pause_menu},
    {"pause_settings", 40, pause_menu}, {"signals", 40, signals}, {"busstop", 40, spot_of},
    {"vclose_*", 40, vehicle_close, "sedan_door van_rear heli_side boat_top moto"},
    {"houseclose*", 40, house_close, "_0 _5"},
    {"shoreclose*", 40, shore_close, "_0 _3"},
    {"curbclose*", 40, kerb_close, "_0"},
    {"storeclose*", 40, store_close, "_0"},
    {"yard*", 40, yard, "big mid small"},
    {"palmclose", 40, palm_close}, {"roaddown", 40, road_from_above}, {"roadlow", 40, road_from_above},
    {"quayobl", 40, quay_view}, {"quaytop", 40, quay_view}, {"quaylow", 40, quay_view},
    {"bld_*", 40, building, "deco_hotel hospital motel"},
    {"shop_*", 40, shop, "Video_Vortex"},
    {"uihelp", 40, display},    {"uimission", 40, display}, {"hud196", 40, display},  {"todcheck", 40, hours},
};

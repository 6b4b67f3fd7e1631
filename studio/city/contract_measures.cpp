/*
 * Measures models by sending rays at their triangles and by checking how far they reach from an
 * upright line. The tables hold the expected places in metres, in each piece's own coordinates,
 * and `measure` works through three kinds of them: surfaces that must be met, lines that must stay
 * free and parts that must stay slim. The functions at the end pair a set of pieces with its
 * tables, and the city kit also has its fences probed. A piece that is not in the set is passed
 * over here.
 */
#include "studio/city/contract.h"

#include "platform/geometry.h"
#include "studio/studio.h"

#include <algorithm>
#include <cmath>
#include <span>

// What lies inside of a piece: the game hangs adverts on a slab, plants palms in beds and seats people on
// benches without asking the model where they are.

namespace {

// The tolerance where a row gives none. Rows that name a material have to write it out, because
// values fill the struct in order and `wears` comes after `about`.
constexpr float ABOUT = 0.03f;                       // m that a surface may stand elsewhere

// Who looks from `from` sees a surface at `at`, and it wears a material with `wears` in its name.
struct Sight { const char *piece, *what; Vec3 from, at; float about = ABOUT; const char* wears = ""; };
// Nothing stands between two points.
struct Open { const char *piece, *what; Vec3 from, to; };
// Between two heights all lies within `radius` of a line that stands at `x` and `z`.
struct Round { const char *piece, *what; float from, to, radius, x = 0, z = 0; };

// The distance between the two points is what gets compared. The seat of the bench is looked at
// from 1 m down to 0.45 m, so the first surface has to come after 0.55 m, give or take 0.03. Start
// a new row in free air: whatever is met first counts, even if it belongs to another part. The
// advert slab's faces, at 1.842 and 1.958, may be only 3 mm off because of the lines that run
// close beside them in the next table.
constexpr Sight STREET_SIGHTS[] = {
    {"Bench",          "seat",                       {0, 1, 0.1f},        {0, 0.45f, 0.1f}},
    {"Bench",          "left end of the seat",       {-0.7f, 1, 0.1f},    {-0.7f, 0.45f, 0.1f}},
    {"Bench",          "right end of the seat",      {0.7f, 1, 0.1f},     {0.7f, 0.45f, 0.1f}},
    {"Bench",          "back behind who sits",       {0, 0.6f, 1},        {0, 0.6f, -0.2f}, 0.08f},
    {"Kiosk0",         "side",                       {-3, 0.5f, 0},       {-1.8f, 0.5f, 0}},
    {"Kiosk0",         "back",                       {0, 0.5f, -3},       {0, 0.5f, -1.2f}},
    {"Kiosk1",         "side",                       {-3, 0.5f, 0},       {-1.8f, 0.5f, 0}},
    {"Kiosk1",         "back",                       {0, 0.5f, -3},       {0, 0.5f, -1.2f}},
    {"Kiosk2",         "side",                       {-3, 0.5f, 0},       {-1.8f, 0.5f, 0}},
    {"Kiosk2",         "back",                       {0, 0.5f, -3},       {0, 0.5f, -1.2f}},
    {"BusStop",        "back wall from the street",  {-1, 1.5f, 1},       {-1, 1.5f, -0.60f}, 0.05f},
    {"BusStop",        "back wall from behind",      {1, 1.5f, -2},       {1, 1.5f, -0.76f}, 0.05f},
    {"BusStop",        "advert slab's inner face",   {1.5f, 1.2f, 0.3f},  {1.842f, 1.2f, 0.3f}, 0.003f},
    {"BusStop",        "advert slab's outer face",   {2.5f, 1.2f, 0.3f},  {1.958f, 1.2f, 0.3f}, 0.003f},
    {"BusStop",        "advert slab's upper edge",   {1.9f, 2.2f, 0},     {1.9f, 2.0f, 0}, 0.01f},
    {"BusStop",        "advert slab's lower edge",   {1.9f, 0.1f, 0},     {1.9f, 0.4f, 0}, 0.01f},
    {"BusStop",        "advert slab's street edge",  {1.9f, 1.2f, 1},     {1.9f, 1.2f, 0.49f}, 0.01f},
    {"BusStop",        "advert slab's wall edge",    {1.9f, 1.2f, -0.6f}, {1.9f, 1.2f, -0.49f}, 0.01f},
    {"PhoneBooth",     "telephone",                  {0, 1.4f, 1},        {0, 1.4f, -0.2f}},
    {"PhoneBooth",     "back",                       {0, 1, -1},          {0, 1, -0.38f}},
    {"LifeguardTower", "porch towards the sea",      {0, 2.5f, 1},        {0, 1.92f, 1}},
    {"LifeguardTower", "roof",                       {0, 6, 0},           {0, 4.5f, 0}},
    {"LifeguardTower", "cabin's front",              {0, 2.4f, 1.25f},    {0, 2.4f, 0.5f}},
    {"Lounger",        "lying surface",              {0, 1, -0.4f},       {0, 0.363f, -0.4f}},
    {"Lounger",        "head end",                   {0, 1, 0.85f},       {0, 0.62f, 0.85f}, 0.05f},
    {"StreetSign",     "top",                        {0, 3, 0},           {0, 2.8f, 0}},
    {"StreetLamp",     "glass over the street",      {0, 7, 2.3f},        {0, 7.39f, 2.3f}, ABOUT, "LampHead"},
    {"TrafficLight",   "red lens",                   {-0.28f, 3.32f, 1},  {-0.28f, 3.32f, 0.1f}, ABOUT, "SignalRed"},
    {"TrafficLight",   "amber lens",                 {-0.28f, 3, 1},      {-0.28f, 3, 0.1f}, ABOUT, "SignalAmber"},
    {"TrafficLight",   "green lens",                 {-0.28f, 2.68f, 1},  {-0.28f, 2.68f, 0.1f}, ABOUT, "SignalGreen"},
    {"yacht:Hull",     "deck behind the cabin",      {0, 3, -5.5f},       {0, 1.75f, -5.5f}},
    {"yacht:Hull",     "deck beside the cabin",      {1.8f, 3, -3},       {1.8f, 1.75f, -3}},
    {"yacht:Hull",     "edge where people board",    {3, 1.7f, -5},       {2, 1.7f, -5}},
    {"yacht:Cabin",    "roof",                       {0, 4, -1},          {0, 2.85f, -1}},
    {"yacht:Flybridge", "side",                      {3, 3, -2},          {1.3f, 3, -2}},
    {"greenery:PalmBed0",   "kerb",                  {0.8f, 1, 0},        {0.8f, 0.4f, 0}},
    {"greenery:PalmBed1",   "kerb",                  {0.8f, 1, 0},        {0.8f, 0.4f, 0}},
    {"greenery:PalmBed2",   "kerb",                  {0.8f, 1, 0},        {0.8f, 0.4f, 0}},
    {"greenery:PalmBedSq",  "kerb",                  {0.75f, 1, 0},       {0.75f, 0.4f, 0}},
    {"greenery:FlowerBed0", "wall",                  {0, 1, 0.55f},       {0, 0.32f, 0.55f}},
    {"greenery:FlowerBed1", "wall",                  {0, 1, 0.55f},       {0, 0.32f, 0.55f}},
};
// The advert lines run at x = 1.835 and 1.965, 7 mm outside the slab's two faces. As those may be
// off by 3 mm, at least 4 mm of air remain, so a change to the slab's faces or their tolerance
// concerns these rows too. The lines through the palm holes run upright from 1 m above the ground
// to 1 m below it.
constexpr Open STREET_OPENINGS[] = {                 // a little narrower than 3.5 x 2.6 m around a height of 1.55 m
    {"BusStop",        "the way in from the street", {-1.5f, 1, 2},       {-1.5f, 1, -0.5f}},
    {"BusStop",        "the way in from the street", {1.5f, 1, 2},        {1.5f, 1, -0.5f}},
    {"BusStop",        "the advert inside",          {1.835f, 1.9f, -0.6f}, {1.835f, 1.9f, 0.6f}},
    {"BusStop",        "the advert outside",         {1.965f, 1.9f, -0.6f}, {1.965f, 1.9f, 0.6f}},
    {"PhoneBooth",     "the door",                   {-0.4f, 1, 1},       {-0.4f, 1, -0.3f}},
    {"PhoneBooth",     "the door",                   {0.4f, 1.9f, 1},     {0.4f, 1.9f, -0.3f}},
    {"LifeguardTower", "the air under the cabin",    {-2, 0.6f, 0.8f},    {2, 0.6f, 0.8f}},
    {"greenery:PalmBed0",  "the hole for the palm",  {0.2f, 1, 0},        {0.2f, -1, 0}},
    {"greenery:PalmBed1",  "the hole for the palm",  {0.2f, 1, 0},        {0.2f, -1, 0}},
    {"greenery:PalmBed2",  "the hole for the palm",  {0.2f, 1, 0},        {0.2f, -1, 0}},
    {"greenery:PalmBedSq", "the hole for the palm",  {0.2f, 1, 0},        {0.2f, -1, 0}},
    {"greenery:PalmRing",  "the hole for the palm",  {0.3f, 1, 0},        {0.3f, -1, 0}},
    {"greenery:PalmRing",  "the hole for the palm",  {-0.21f, 1, 0.21f},  {-0.21f, -1, 0.21f}},
};
// The numbers are the lower height, the upper height and the radius. The line stands at the
// piece's origin unless x and z follow. Only what lies between the heights is measured, so a crown
// or a sign above `to` may be as wide as it likes.
constexpr Round STREET_ROUNDS[] = {
    {"palm:Trunk0",        "foot",       0,    0.6f, 0.24f},
    {"palm:Trunk1",        "foot",       0,    0.6f, 0.24f},
    {"palm:Trunk2",        "foot",       0,    0.6f, 0.24f},
    {"SeaGrape",           "trunk",      0,    0.8f, 0.18f},
    {"WaterTank",          "whole",      0,    4,    1.2f},
    {"StreetSign",         "pole",       0,    2.1f, 0.07f},
    {"BeachUmbrella0",     "pole",       0,    1.8f, 0.05f},
    {"BeachUmbrella1",     "pole",       0,    1.8f, 0.05f},
    {"BeachUmbrella2",     "pole",       0,    1.8f, 0.05f},
    {"greenery:PalmBed0",  "kerb",       0,    0.4f, 0.92f},
    {"greenery:PalmBed1",  "kerb",       0,    0.4f, 0.92f},
    {"greenery:PalmBed2",  "kerb",       0,    0.4f, 0.92f},
    {"greenery:PalmRing",  "whole",      0,    0.4f, 1.12f},
    {"greenery:FlowerUrn", "whole",      0,    0.8f, 0.37f},
};

// Larger tolerances belong to uneven targets. The cinema's letters are expected 1.5 m from the eye
// with 0.7 m to spare, so any surface between z = 7.2 and z = 5.8 passes. A material is found by a
// part of its name: "sgn_" accepts every sign whose material contains it.
constexpr Sight CITY_SIGHTS[] = {
    {"FerrisWheel",     "hub",                       {0, 11, 5},          {0, 11, 1.6f}, 0.1f},
    {"FerrisWheel",     "rim at the height of the hub", {12, 11, 1},      {9.2f, 11, 1}, 0.4f},
    {"Fountain",        "rim",                       {2.9f, 2, 0},        {2.9f, 0.55f, 0}},
    {"Fountain",        "lit bowl",                  {0.65f, 2, 0.27f},   {0.65f, 1.7f, 0.27f}, ABOUT, "neon"},
    {"CinemaStarlite",  "letters",                   {0, 5.6f, 8},        {0, 5.6f, 6.5f}, 0.7f},
    {"CinemaBayLights", "letters",                   {0, 5.6f, 8},        {0, 5.6f, 6.5f}, 0.7f},
    {"ShopCafe",        "sign",                      {0, 3.4f, 5},        {0, 3.4f, 3.1f}, ABOUT, "sgn_"},
    {"InfillShop",      "sign",                      {0, 3.5f, 5},        {0, 3.5f, 3.5f}, ABOUT, "sgn_"},
    {"LampPromenade",   "bulb",                      {1, 4.48f, 0},       {0.2f, 4.48f, 0}, ABOUT, "bulb"},
    {"BenchPark",       "seat",                      {0, 1, 0.08f},       {0, 0.45f, 0.08f}},
    {"BenchPark",       "back behind who sits",      {0, 0.6f, 1},        {0, 0.6f, -0.22f}, 0.05f},
    {"PatioChair",      "seat",                      {0, 1, 0},           {0, 0.45f, 0}},
    {"PatioChair",      "back behind who sits",      {0, 0.7f, 1},        {0, 0.7f, -0.22f}},
    {"PatioTable",      "top",                       {0.3f, 1, 0},        {0.3f, 0.8f, 0}},
    {"CafeSign",        "face",                      {0, 2, 1},           {0, 2, 0.05f}, ABOUT, "sgn_"},
    {"CafeSign",        "back",                      {0, 2, -1},          {0, 2, -0.05f}, ABOUT, "sgn_"},
    {"FlowerBedRound",  "kerb",                      {1.0f, 1, 0},        {1.0f, 0.23f, 0}, 0.05f},
};
constexpr Open CITY_OPENINGS[] = {
    {"LifeguardTower",  "the air under the seat",    {-2, 1, 0},          {2, 1, 0}},
};
// The Lod trees are measured only up to 0.2 m, their fuller forms up to 0.6 m, both against the
// same radius.
constexpr Round CITY_ROUNDS[] = {
    {"TreeRoyalPalm",     "trunk",      0,    0.6f, 0.22f},
    {"TreeCoconut",       "trunk",      0,    0.6f, 0.22f},
    {"TreeFanPalm",       "trunk",      0,    0.6f, 0.22f},
    {"TreeSabal",         "trunk",      0,    0.6f, 0.22f},
    {"TreeRoyalPalmLod",  "trunk",      0,    0.2f, 0.22f},
    {"TreeCoconutLod",    "trunk",      0,    0.2f, 0.22f},
    {"TreeFanPalmLod",    "trunk",      0,    0.2f, 0.22f},
    {"TreeSabalLod",      "trunk",      0,    0.2f, 0.22f},
    {"TreeMahogany",      "trunk",      0,    1.2f, 0.22f},
    {"TreePoinciana",     "trunk",      0,    1.2f, 0.22f},
    {"TreeSeaGrape",      "trunk",      0,    0.8f, 0.22f},
    {"Fountain",          "basin",      0,    1.1f, 3.1f},
    {"LampPromenade",     "pole",       0,    4.2f, 0.12f},
    {"BinOrnate",         "whole",      0,    0.9f, 0.22f},
    {"UmbrellaCafe",      "pole",       0,    2.2f, 0.05f},
    {"BeachUmbrella",     "pole",       0,    1.9f, 0.05f},
    {"PatioTable",        "whole",      0,    0.8f, 0.48f},
    {"FlowerBedRound",    "whole",      0,    0.4f, 1.1f},
    {"CafeSign",          "pole",       0,    1.7f, 0.08f},
    {"PlanterUrn",        "whole",      0,    0.9f, 0.32f},
};
// The whole box of these is solid, so that nobody may think he could get in. Half the width and depth, and the height.
constexpr struct { const char* piece; Vec3 half; } FENCED[] = {
    {"Playground", {4.3f, 2.5f, 4.3f}}, {"Skatepark", {10, 2, 7}}, {"Tennis", {18, 3.2f, 10}}, {"OutdoorGym", {5.5f, 2.4f, 3.5f}},
};

constexpr Sight FERRIS_SIGHTS[] = {
    {"FerrisBase",      "right front foot",          {9, 0.3f, 2.94f},    {7.8f, 0.3f, 2.94f}},
    {"FerrisBase",      "left front foot",           {-9, 0.3f, 2.94f},   {-7.8f, 0.3f, 2.94f}},
    {"FerrisBase",      "right rear foot",           {7, 0.3f, -5},       {7, 0.3f, -3.74f}},
    {"FerrisBase",      "left rear foot",            {-7, 0.3f, -5},      {-7, 0.3f, -3.74f}},
    {"FerrisBase",      "ticket booth's roof",       {-7.6f, 4, -9.6f},   {-7.6f, 2.6f, -9.6f}},
    {"FerrisBase",      "ticket booth's left side",  {-10, 2.4f, -9.6f},  {-8.75f, 2.4f, -9.6f}},
    {"FerrisBase",      "ticket booth's front",      {-7.6f, 2.4f, -7},   {-7.6f, 2.4f, -8.65f}},
    {"FerrisWheelRot",  "bar that cabin 0 hangs on", {9.2f, 2, 0},        {9.2f, 0.05f, 0}, 0.1f},
    {"FerrisWheelRot",  "bar that cabin 5 hangs on", {2, 9.2f, 0},        {0.05f, 9.2f, 0}, 0.1f},
    {"FerrisWheelRot",  "bar that cabin 10 hangs on", {-9.2f, 2, 0},      {-9.2f, 0.05f, 0}, 0.1f},
    {"FerrisGondola",   "hook",                      {1, -0.1f, 0},       {0.05f, -0.1f, 0}},
};

// These stand around their own origin, from the roof up to 2 m.
constexpr Round ROOF_ROUNDS[] = {
    {"roof_hvac",       "whole",      0,    2,    1.4f},
    {"roof_vent",       "whole",      0,    2,    0.25f},
};
// The tank is not centred on its origin: the line it is measured from stands at x = 1.87 and z =
// -0.47.
constexpr Round TANK_ROUNDS[] = {{"kit_rooftop_tank", "whole", 0, 9, 2.6f, 1.87f, -0.47f}};

// Body and wings are separate pieces, each in its own coordinates. The rows for the wings look
// just beside x = 0, where each has to begin: the left one towards -x, the right one towards +x.
constexpr Sight SEAGULL_SIGHTS[] = {                 // it flies towards -z
    {"Body",      "beak",               {0, 0.03f, -1},      {0, 0.03f, -0.26f}, 0.04f},
    {"Body",      "right half of the tail", {0.04f, 1, 0.28f},   {0.04f, 0.02f, 0.28f}},
    {"Body",      "left half of the tail", {-0.04f, 1, 0.28f},  {-0.04f, 0.02f, 0.28f}},
    {"WingLeft",  "root",               {-0.02f, 1, 0},      {-0.02f, 0.01f, 0}},
    {"WingRight", "root",               {0.02f, 1, 0},       {0.02f, 0.01f, 0}},
};

// ---- looking at a piece

struct Met { float metres; const Piece::Triangle* on; };

// The first surface that looks back at whoever looks; `any`: also those seen from behind.
Met first_met(const Piece& piece, Vec3 from, Vec3 way, bool any = false) {
    // The null triangle, not the large number, is what tells a caller that nothing was met.
    Met nearest{1e9f, nullptr};
    for (const Piece::Triangle& t : piece.triangles) {
        // The cross product is the triangle's normal. If it points the same way as the look, or
        // square to it, the triangle shows its back or its edge and is left out.
        if (!any && dot(cross(t.b - t.a, t.c - t.a), way) >= 0) continue;
        // The result is in lengths of `way`. It is metres only if `way` has a length of 1; with
        // the whole line from start to end as `way`, 1 means the end.
        const float there = ray_triangle(from, way, t.a, t.b, t.c);
        if (there < nearest.metres) nearest = {there, &t};
    }
    return nearest;
}

// The part of a triangle between two heights: how far from the line it reaches.
float reach(const Piece::Triangle& t, const Round& r) {
    // Stays 0 if the triangle has no part between the two heights, and `measure` relies on that.
    float farthest = 0;
    const Vec3 corners[] = {t.a, t.b, t.c};
    // Height is left out: only the distance from the upright line counts.
    const auto look = [&](Vec3 p) { farthest = std::max(farthest, std::hypot(p.x - r.x, p.z - r.z)); };
    for (int k = 0; k < 3; ++k) {
        // Looking at corners is enough. The part between the heights is flat with straight edges,
        // and on such a shape the farthest point from a line is always a corner. Those are the
        // triangle's own corners within the band and the points where its edges cross either
        // height.
        const Vec3 a = corners[k], b = corners[(k + 1) % 3];
        if (a.y >= r.from && a.y <= r.to) look(a);
        // The edge crosses only if its ends lie on different sides, so b.y - a.y cannot be 0 in
        // the division. An edge from 0 to 2 m meets a height of 0.5 m at (0.5 - 0) / (2 - 0) =
        // 0.25 of its way.
        for (const float y : {r.from, r.to})
            if ((a.y < y) != (b.y < y)) look(lerp(a, b, (y - a.y) / (b.y - a.y)));
    }
    return farthest;
}

// Each kind of table is worked through on its own, and a caller may leave any of them empty. A
// failed row does not keep the next from being measured.
void measure(const Pieces& pieces, std::span<const Sight> sights, std::span<const Open> openings, std::span<const Round> rounds) {
    const auto find = [&](const char* name) {        // that a piece is missing, its box says
        const auto found = pieces.find(name);
        return found == pieces.end() ? nullptr : &found->second;
    };
    for (const Sight& s : sights)
        if (const Piece* piece = find(s.piece)) {
            // Dividing by this length makes the direction 1 long, so that the tolerance is in
            // metres. A bench seat at 0.47 m is met after 0.53 m instead of 0.55 and passes; one
            // at 0.5 m is 5 cm off and fails.
            const float far = length(s.at - s.from);
            const Met met = first_met(*piece, s.from, (s.at - s.from) / far);
            // Where the look really ended, for the message. If nothing was met, the 1e9 m carry it
            // far away from the piece.
            const Vec3 at = s.from + (s.at - s.from) * (met.metres / far);
            must(met.on && std::abs(met.metres - far) <= s.about, "%s has its %s at %.3f %.3f %.3f, not at %.3f %.3f %.3f", s.piece, s.what, at.x, at.y, at.z,
                 s.at.x, s.at.y, s.at.z);
            // Without a triangle there is no material to ask for. A surface at the wrong distance
            // still has its material compared.
            if (!met.on) continue;
            // The triangle knows its surface by number, and the material's name hangs on that
            // surface.
            const std::string& worn = piece->surfaces[size_t(met.on->surface)].material;
            must(worn.find(s.wears) != std::string::npos, "%s has a %s of %s, not %s", s.piece, s.what, worn.c_str(), s.wears);
        }
    for (const Open& o : openings)
        if (const Piece* piece = find(o.piece)) {
            // Backs count here too, since a sheet closes the way from whichever side it is met.
            // The direction is not shortened to 1, so the result is a share of the line: 0.5 is
            // halfway, and anything above 1 lies beyond its end.
            const float there = first_met(*piece, o.from, o.to - o.from, true).metres;
            // Held at 1 so that lerp stays on the line, even when nothing was met.
            const Vec3 at = lerp(o.from, o.to, std::min(there, 1.0f));
            must(there > 1, "%s closes %s at %.2f %.2f %.2f", o.piece, o.what, at.x, at.y, at.z);
        }
    for (const Round& r : rounds)
        if (const Piece* piece = find(r.piece)) {
            // The widest triangle decides. One that lies wholly outside the heights adds 0.
            float farthest = 0;
            for (const Piece::Triangle& t : piece->triangles) farthest = std::max(farthest, reach(t, r));
            // A centimetre is forgiven, so the tank may reach 2.61 m where the table says 2.6.
            must(farthest <= r.radius + 0.01f, "%s: the %s reaches %.2f m from its middle, not %.2f", r.piece, r.what, farthest, r.radius);
            // A part that is missing altogether would pass the test of its radius, as 0 is below
            // any limit. This catches it.
            must(farthest > 0, "%s has no %s", r.piece, r.what);
        }
}

// Looks at all four sides, every half metre and at three heights.
void measure_fences(const Pieces& pieces) {
    // STEP is the distance between two looks along a side. A gap narrower than that can lie
    // between them unnoticed.
    constexpr float STEP = 0.5f, DEEP = 0.4f;        // m that a fence may stand behind the box's side
    for (const auto& row : FENCED) {
        const auto found = pieces.find(row.piece);
        if (found == pieces.end()) continue;
        int all = 0, through = 0;
        // Shares of the height and not metres: for the tennis court's 3.2 m they are 0.64, 1.6 and
        // 2.88 m.
        for (const float height : {0.2f, 0.5f, 0.9f})
            for (int side = 0; side < 4; ++side) {
                // Sides 0 and 2 are those at +x and -x and are walked along z; sides 1 and 3 are
                // those at +z and -z and are walked along x.
                const bool along_x = side % 2;
                const float sign = side < 2 ? 1 : -1, half = along_x ? row.half.x : row.half.z, out = along_x ? row.half.z : row.half.x;
                // Leaves out the corners by one step. The limit lies half a step further on, so
                // that rounding cannot drop the last look: for half = 10 they run from -9.5 to
                // 9.5, which makes 39.
                for (float s = -half + STEP; s < half - STEP / 2; s += STEP) {
                    // Starts 0.1 m outside the box and looks straight in. For that reason 0.1 is
                    // added to DEEP below: a fence counts as there if it is met within 0.5 m of
                    // the start.
                    const Vec3 from = along_x ? Vec3{s, row.half.y * height, sign * (out + 0.1f)} : Vec3{sign * (out + 0.1f), row.half.y * height, s};
                    const Vec3 in = along_x ? Vec3{0, 0, -sign} : Vec3{-sign, 0, 0};
                    ++all, through += first_met(found->second, from, in, true).metres > DEEP + 0.1f;
                }
            }
        // A single open place is enough to fail; the two counts show how much of the fence is
        // missing.
        must(through == 0, "%s is open at %d of %d places of its fence, but solid", row.piece, through, all);
    }
}

}  // namespace

void measure_street_kit(const Pieces& kit) { measure(kit, STREET_SIGHTS, STREET_OPENINGS, STREET_ROUNDS); }

// The only set whose fences are probed as well, so a fenced piece that moves to another set would
// no longer be looked at.
void measure_city_kit(const Pieces& kit) {
    measure(kit, CITY_SIGHTS, CITY_OPENINGS, CITY_ROUNDS);
    measure_fences(kit);
}

// Looks at the parts of the wheel one by one, whereas the city kit's rows measure it whole.
void measure_ferris_wheel(const Pieces& wheel) { measure(wheel, FERRIS_SIGHTS, {}, {}); }

// The details and the tank come as two sets, so each has a table of its own; a row in the wrong
// table would find no piece and be skipped without a word.
void measure_roof_kit(const Pieces& details, const Pieces& tank) {
    measure(details, {}, {}, ROOF_ROUNDS);
    measure(tank, {}, {}, TANK_ROUNDS);
}

void measure_seagull(const Pieces& gull) { measure(gull, SEAGULL_SIGHTS, {}, {}); }

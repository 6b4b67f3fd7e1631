/*
 * Holds the finished models, ground, layout and pictures to the measures and names on which the
 * game relies, and enters these checks in the order book as recipes. Tables give boxes for the
 * pieces and words for their materials; keep() walks them against the Pieces of one file. Smaller
 * keep_ functions add rules that such rows can't express, for instance where a palm's crown hangs.
 * The functions after the namespace choose which rules apply to which kit, and contract_recipes()
 * reads the files and calls them. A broken rule goes to must(), yet the code after it still guards
 * against a missing piece and doesn't count on must() to stop it.
 */
#include "studio/city/contract.h"

#include "studio/city/recipes.h"

#include "platform/files.h"

#include <algorithm>
#include <cctype>
#include <span>

// The pieces that the game asks for by name, the room that they may take, and the materials by which it lights and repaints them.

namespace {

// m: the box that a piece must fill and not leave. `less`: how much it may stay inside of it; ANY where only the room counts.
struct Row { const char* piece; Vec3 low, high; float less = 0.06f; };
// MORE is how far a piece may reach beyond its box on any face. ANY is greater than every box in
// the tables, so with it a piece can't be too small.
constexpr float MORE = 0.06f, ANY = 99;

// A row without a last number must fill its box on all six faces to within 6 cm. A box that starts
// at y = 0 puts the piece's foot at its origin. The part before a colon belongs to the name:
// keep_families() and keep_palms() go by it.
constexpr Row STREET_KIT[] = {
    {"Planter",              {-0.42f, 0, -0.42f},    {0.42f, 0.72f, 0.42f}},
    {"Bench",                {-0.83f, 0, -0.30f},    {0.83f, 0.90f, 0.32f}},
    {"Kiosk0",               {-1.95f, 0, -1.35f},    {1.95f, 3.0f, 1.35f}},
    {"Kiosk1",               {-1.95f, 0, -1.35f},    {1.95f, 3.0f, 1.35f}},
    {"Kiosk2",               {-1.95f, 0, -1.35f},    {1.95f, 3.0f, 1.35f}},
    {"BusStop",              {-2, 0, -0.8f},         {2, 2.6f, 0.8f}},
    {"PhoneBooth",           {-0.5f, 0, -0.4f},      {0.5f, 2.2f, 0.4f}},
    {"ChainFence",           {-1.5f, 0, -0.03f},     {1.5f, 1.35f, 0.03f}},
    {"PicketFence",          {-1.5f, 0, -0.04f},     {1.5f, 1.35f, 0.03f}},
    {"LifeguardTower",       {-1.4f, 0, -1.4f},      {1.4f, 4.5f, 1.4f}},
    {"Lounger",              {-0.31f, 0, -0.95f},    {0.31f, 0.66f, 0.92f}},
    {"StreetSign",           {-0.5f, 0, -0.5f},      {0.5f, 2.8f, 0.5f}},
    {"StreetLamp",           {-0.15f, 0, -0.15f},    {0.15f, 7.58f, 2.7f}},
    {"Hydrant",              {-0.20f, 0, -0.17f},    {0.20f, 0.79f, 0.20f}},
    {"Bush0",                {-0.7f, 0, -0.7f},      {0.7f, 1, 0.7f},        0.2f},
    {"Bush1",                {-0.7f, 0, -0.7f},      {0.7f, 1, 0.7f},        0.2f},
    {"Bush2",                {-0.7f, 0, -0.7f},      {0.7f, 1, 0.7f},        0.2f},
    {"BeachUmbrella0",       {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
    {"BeachUmbrella1",       {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
    {"BeachUmbrella2",       {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
    {"ACUnit",               {-1, 0, -1},            {1, 1.5f, 1},           0.5f},
    {"WaterTank",            {-1.2f, 0, -1.2f},      {1.2f, 4, 1.2f},        0.2f},
    {"Antenna",              {-1, 0, -1},            {1, 4, 1},              0.7f},
    {"SeaGrape",             {-2, 0, -2},            {2, 3.4f, 2},           0.5f},
    {"greenery:PalmBed0",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBed1",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBed2",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBedSq",   {-0.85f, 0, -0.85f},    {0.85f, 0.40f, 0.85f}},
    {"greenery:PalmRing",    {-1.1f, 0, -1.1f},      {1.1f, 0.06f, 1.1f}},
    {"greenery:FlowerBed0",  {-1.6f, 0, -0.6f},      {1.6f, 0.40f, 0.6f}},
    {"greenery:FlowerBed1",  {-1.6f, 0, -0.6f},      {1.6f, 0.40f, 0.6f}},
    {"greenery:FlowerUrn",   {-0.37f, 0, -0.37f},    {0.37f, 0.68f, 0.37f}},
    {"palm:Trunk0",          {-0.7f, 0, -0.24f},     {0.7f, 5.6f, 0.24f},    ANY},
    {"palm:Trunk1",          {-0.24f, 0, -0.24f},    {0.24f, 5.6f, 0.24f},   ANY},
    {"palm:Trunk2",          {-0.7f, 0, -0.24f},     {0.7f, 5.6f, 0.24f},    ANY},
    {"palm:Skirt0",          {-2, 2, -2},            {2, 6, 2},              ANY},
    {"palm:Skirt1",          {-2, 2, -2},            {2, 6, 2},              ANY},
    {"palm:Skirt2",          {-2, 2, -2},            {2, 6, 2},              ANY},
    {"palm:Crown0",          {-3, 3, -3},            {3, 7.5f, 3},           ANY},
    {"palm:Crown1",          {-3, 3, -3},            {3, 7.5f, 3},           ANY},
    {"palm:Crown2",          {-3, 3, -3},            {3, 7.5f, 3},           ANY},
    {"palm:Nuts0",           {-1, 4, -1},            {1, 5.6f, 1},           ANY},
    {"palm:Nuts1",           {-1, 4, -1},            {1, 5.6f, 1},           ANY},
    {"palm:Nuts2",           {-1, 4, -1},            {1, 5.6f, 1},           ANY},
    {"yacht:Hull",           {-2, -0.3f, -6.75f},    {2, 1.8f, 6.75f}},
    {"yacht:Cabin",          {-1.65f, 1.75f, -4.6f}, {1.65f, 2.85f, 2.56f}},
    {"yacht:Flybridge",      {-1.3f, 2.85f, -3.59f}, {1.3f, 3.7f, 0.47f}},
    {"TrafficLight",         {-3.7f, 0, -0.3f},      {0.3f, 5.3f, 0.3f},     ANY},
    {"Bin",                  {-0.4f, 0, -0.4f},      {0.4f, 1.2f, 0.4f},     ANY},
    {"Rack",                 {-0.85f, 0, -0.3f},     {0.85f, 1, 0.3f},       ANY},
    {"Bollard",              {-0.2f, 0, -0.2f},      {0.2f, 1.1f, 0.2f},     ANY},
    {"Glass",                {-1.3f, 0, -0.1f},      {1.3f, 1.8f, 0.1f},     ANY},
    {"Umbrella",             {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
};

// LifeguardTower is in both kits with different boxes, 2.8 m wide in the street kit and 1.7 m
// here, so a row holds only for the kit that it is checked with.
constexpr Row CITY_KIT[] = {
    {"FerrisWheel",          {-10.1f, 0, -10.6f},    {10.1f, 20.6f, 4},      ANY},
    {"FerrisWheelLod",       {-10.1f, -0.2f, -1},    {10.1f, 20.6f, 1},      ANY},
    {"Fountain",             {-3.1f, 0, -3.1f},      {3.1f, 2.95f, 3.1f}},
    {"Playground",           {-4.3f, 0, -4.3f},      {4.3f, 2.5f, 4.3f},     0.1f},
    {"Skatepark",            {-10, 0, -7},           {10, 2, 7}},
    {"Tennis",               {-18, 0, -10},          {18, 3.2f, 10}},
    {"OutdoorGym",           {-5.5f, 0, -3.5f},      {5.5f, 2.4f, 3.5f},     0.1f},
    {"CinemaStarlite",       {-8, 0, -7},            {8, 11, 7}},
    {"CinemaBayLights",      {-8, 0, -7},            {8, 11, 7}},
    {"ShopCafe",             {-4, 0, -3.1f},         {4, 4.4f, 3.1f}},
    {"InfillShop",           {-4.5f, 0, -3.5f},      {4.5f, 7.2f, 3.5f}},
    {"TreeRoyalPalm",        {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeRoyalPalmLod",     {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeCoconut",          {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeCoconutLod",       {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeFanPalm",          {-3, 0, -3},            {3, 10, 3},             ANY},
    {"TreeFanPalmLod",       {-3, 0, -3},            {3, 10, 3},             ANY},
    {"TreeSabal",            {-3, 0, -3},            {3, 8, 3},              ANY},
    {"TreeSabalLod",         {-3, 0, -3},            {3, 8, 3},              ANY},
    {"TreeMahogany",         {-4.2f, 0, -4.2f},      {4.2f, 9, 4.2f},        ANY},
    {"TreePoinciana",        {-4.2f, 0, -4.2f},      {4.2f, 9, 4.2f},        ANY},
    {"TreeSeaGrape",         {-3, 0, -3},            {3, 5, 3},              ANY},
    {"BushBougainvillea",    {-0.6f, 0, -0.6f},      {0.6f, 1, 0.6f},        0.2f},
    {"BushHibiscus",         {-0.6f, 0, -0.6f},      {0.6f, 1, 0.6f},        0.2f},
    {"GrassTuft",            {-0.3f, 0, -0.3f},      {0.3f, 0.4f, 0.3f},     0.15f},
    {"BenchPark",            {-0.85f, 0, -0.275f},   {0.85f, 0.9f, 0.275f}},
    {"BikeRack",             {-0.85f, 0, -0.2f},     {0.85f, 0.9f, 0.2f}},
    {"PatioChair",           {-0.24f, 0, -0.24f},    {0.24f, 0.9f, 0.24f}},
    {"PatioTable",           {-0.48f, 0, -0.48f},    {0.48f, 0.8f, 0.48f}},
    {"HotDogCart",           {-0.8f, 0, -0.5f},      {0.8f, 1.6f, 0.5f}},
    {"LifeguardTower",       {-0.85f, 0, -0.75f},    {0.85f, 4, 0.75f}},
    {"LampPromenade",        {-0.22f, 0, -0.22f},    {0.22f, 4.7f, 0.22f}},
    {"BinOrnate",            {-0.22f, 0, -0.22f},    {0.22f, 0.85f, 0.22f}},
    {"UmbrellaCafe",         {-1.5f, 0, -1.5f},      {1.5f, 2.9f, 1.5f}},
    {"FlowerBedRound",       {-1.1f, 0, -1.1f},      {1.1f, 0.35f, 1.1f}},
    {"CafeSign",             {-0.5f, 0, -0.08f},     {0.5f, 2.4f, 0.08f}},
    {"PlanterUrn",           {-0.32f, 0, -0.32f},    {0.32f, 0.85f, 0.32f}},
    {"BeachUmbrella",        {-1.35f, 0, -1.35f},    {1.35f, 2.6f, 1.35f}},
};

// Twenty cabins hang 2.88 m apart on a wheel of 9.2 m; the hub stands high enough for the lowest to pass over the ground.
constexpr float HUB = 11.4f;
// The turning wheel is measured about its own middle and the cabin from the point it hangs by,
// hence the negative heights. With the hub at 11.4 m the lowest cabin hangs at 11.4 - 9.2 = 2.2 m,
// and its 2 m leave 0.2 m above the ground. The far version's top is the same sum: 11.4 + 9.4 =
// 20.8 m.
constexpr Row FERRIS[] = {
    {"FerrisBase",           {-8.8f, 0, -10.6f},     {8, HUB + 0.6f, 4},     ANY},
    {"FerrisWheelRot",       {-9.4f, -9.4f, -1.4f},  {9.4f, 9.4f, 1.4f},     0.2f},
    {"FerrisGondola",        {-1, -2, -1},           {1, 0, 1},              0.2f},
    {"FerrisLod",            {-10.2f, -0.2f, -1},    {10.2f, 20.8f, 1},      ANY},
};

// The box of ac_window begins at z = 0 and reaches only forwards, so its back lies in the plane of
// its origin; the pieces for the roof stand around theirs.
constexpr Row DETAILS[] = {
    {"ac_window",            {-0.4f, -0.3f, 0},      {0.4f, 0.5f, 0.45f},    0.15f},
    {"roof_hvac",            {-1.2f, 0, -0.75f},     {1.2f, 1.5f, 0.75f},    0.15f},       // within 1.4 m of its middle
    {"roof_vent",            {-0.25f, 0, -0.25f},    {0.25f, 0.9f, 0.25f},   0.15f},
    {"sat_dish",             {-1, 0, -1},            {1, 2.4f, 1},           ANY},
};
// The box is 5.2 m square but not centred on the origin: -0.73 and 4.47 have their middle at 1.87,
// -3.07 and 2.13 at -0.47.
constexpr Row TANK[] = {{"kit_rooftop_tank", {-0.73f, 0, -3.07f}, {4.47f, 6.5f, 2.13f}, ANY}};        // within 2.6 m of 1.87, -0.47
constexpr Row PIPE[] = {{"kit_downpipe", {-0.1f, 0, 0}, {0.1f, 3.3f, 0.24f}}};
// Each wing is measured from its own joint at x = 0. Two wings of 0.65 m make 1.30 m, so the
// joints must lie 0.11 m apart to reach the full span, which keep_seagull() checks.
constexpr Row SEAGULL[] = {                          // 1.41 m from tip to tip
    {"Body",                 {-0.06f, -0.07f, -0.3f}, {0.06f, 0.07f, 0.3f}},
    {"WingLeft",             {-0.65f, 0, -0.1f},     {0, 0.04f, 0.1f}},
    {"WingRight",            {0, 0, -0.1f},          {0.65f, 0.04f, 0.1f}},
};

// Words in the names of materials: by them the game finds what it lights, repaints and cuts out.
struct Word { const char *piece, *word; };
// A row asks for one word, so a piece with several lights has several rows: each of the three
// signals needs a material of its own name.
constexpr Word STREET_WORDS[] = {
    {"StreetLamp", "LampHead"}, {"TrafficLight", "SignalRed"}, {"TrafficLight", "SignalAmber"}, {"TrafficLight", "SignalGreen"},
};
// The words of trees, bushes and grass are also in OF_LEAVES, and "bulb", "sgn_" and "neon" are in
// GLOWING. A material that bears one of them thus falls under the rules of keep_cut_outs() or
// keep_lights() as well; change the lists together.
constexpr Word CITY_WORDS[] = {
    {"LampPromenade", "bulb"},    {"CinemaStarlite", "sgn_"},   {"CinemaBayLights", "sgn_"},   {"ShopCafe", "sgn_"},          {"InfillShop", "sgn_"},
    {"CafeSign", "sgn_"},         {"Fountain", "neon"},         {"TreeRoyalPalm", "frond"},    {"TreeRoyalPalmLod", "frond"}, {"TreeCoconut", "frond"},
    {"TreeCoconutLod", "frond"},  {"TreeFanPalm", "fansabal"},  {"TreeFanPalmLod", "fansabal"}, {"TreeSabal", "fansabal"},    {"TreeSabalLod", "fansabal"},
    {"TreeMahogany", "card"},     {"TreePoinciana", "card"},    {"TreeSeaGrape", "card"},      {"BushBougainvillea", "card"}, {"BushHibiscus", "card"},
    {"GrassTuft", "card"},
};
constexpr Word FERRIS_WORDS[] = {{"FerrisGondola", "GondolaPaint"}, {"FerrisWheelRot", "FerrisBulb"}, {"FerrisWheelRot", "FerrisNeon"}};

// In the city kit these words light a plain material; lamps and trees keep no other light.
constexpr const char* GLOWING[] = {"emit", "bulb", "shade", "glow", "sgn_", "ferristxt", "lglass", "rglass", "neon"};
// Like the words in GLOWING these must be in small letters, for they are looked up in a name that
// was made small first.
constexpr const char* NEVER_LIT[] = {"metal", "solid", "trunk", "wood", "pole"};         // on lamps
// These are looked up in the material's name as it is written, so capital letters count here.
constexpr const char* OF_LEAVES[] = {"frond", "fansabal", "qkfan", "card", "palmc"};
constexpr float PALEST = 0.12f, BRIGHTEST = 2.4f;    // red, green and blue together; beyond, the game takes a colour of its own

// Checks that each piece of the table is there, fits its box and wears its materials. Pieces that
// have no row pass unnoticed. `at_the_origin` is false for files whose pieces have places of their
// own, such as the wheel and the gull.
void keep(const Pieces& all, const char* model, std::span<const Row> rows, std::span<const Word> words, bool at_the_origin = true) {
    for (const Row& row : rows) {
        const auto found = all.find(row.piece);
        must(found != all.end(), "%s lacks %s", model, row.piece);
        if (found == all.end()) continue;
        const Piece& piece = found->second;
        // Positive numbers reach out of the box, negative ones stay inside. For a bench with a top
        // at 0.90 m, a piece 0.95 m high gives 0.05 and passes; one of 0.80 m gives -0.10, which
        // is below -0.06, and fails.
        const Vec3 below = row.low - piece.low, above = piece.high - row.high;         // how far it reaches out
        // The largest of the six tells whether any face sticks out, the smallest which face falls
        // short by most, so a single bad face is enough to fail.
        const float most = std::max({below.x, below.y, below.z, above.x, above.y, above.z}), least = std::min({below.x, below.y, below.z, above.x, above.y, above.z});
        must(most <= MORE && least >= -row.less, "%s reaches from %.2f %.2f %.2f to %.2f %.2f %.2f", row.piece, piece.low.x, piece.low.y, piece.low.z,
             piece.high.x, piece.high.y, piece.high.z);
        must(!at_the_origin || !piece.moved, "%s is moved or turned in its file: colliders would stand elsewhere", row.piece);
    }
    for (const Word& row : words) {
        const auto found = all.find(row.piece);
        // A missing piece passes here, because the loop above has already reported it.
        must(found == all.end() || found->second.wears(row.word), "%s has no material named %s", row.piece, row.word);
    }
}

// Whatever is called a fence becomes a wall of one size, whatever is called a part of the yacht stands on its hull.
void keep_families(const Pieces& kit) {
    // Goes through the kit and not through the table, so that a new fence or yacht part is held to
    // the rule even before it has a row.
    for (const auto& [name, piece] : kit) {
        const Vec3 size = piece.high - piece.low, middle = (piece.high + piece.low) / 2;
        // Length and height share one tolerance, as the distance from 3 x 1.35: a fence 1.5 cm too
        // long and 1.5 cm too high is 2.1 cm off and fails, though either alone would pass. It
        // must also be centred, or a row of them would show gaps and overlaps.
        if (name.find("Fence") != name.npos || name.find("Picket") != name.npos)
            must(length(Vec2{size.x, size.y} - Vec2{3, 1.35f}) < 0.02f && std::abs(middle.x) < 0.01f, "%s is %.2f m long and %.2f m high: fences come in 3 x 1.35 m",
                 name.c_str(), size.x, size.y);
        // Tighter than the table for the hull itself: keep() would let it reach 6 cm out, this
        // allows 1 cm below and 2 cm to the sides and ends.
        if (name.starts_with("yacht:"))
            must(piece.low.y > -0.31f && std::max(-piece.low.x, piece.high.x) < 2.02f && std::max(-piece.low.z, piece.high.z) < 6.77f, "%s hangs over the yacht's hull", name.c_str());
    }
}

// A palm comes in four parts that share one frame: crown, dry leaves and nuts hang about the end of the trunk, 5 m up.
void keep_palms(const Pieces& kit) {
    for (const char* number : {"0", "1", "2"}) {
        const auto trunk = kit.find(std::string("palm:Trunk") + number);
        // Trunks and the other parts have rows in STREET_KIT, so keep() has already reported a
        // missing one.
        if (trunk == kit.end()) continue;
        // Searches for the trunk's highest point and keeps its x and z too, since a trunk may
        // lean. The low corner is only a start: the first point above it takes its place.
        Vec3 top = trunk->second.low;
        for (const Piece::Triangle& t : trunk->second.triangles)
            for (const Vec3 p : {t.a, t.b, t.c})
                if (p.y > top.y) top = p;
        must(top.y > 4.4f && top.y < 5.7f, "palm:Trunk%s ends %.1f m up, not at 5 m", number, top.y);
        for (const char* part : {"palm:Crown", "palm:Skirt", "palm:Nuts"}) {
            const auto found = kit.find(std::string(part) + number);
            if (found == kit.end()) continue;
            // Stays this large for a part without triangles, which then fails below rather than
            // passing as empty.
            float nearest = 1e9f;
            // Points of two pieces are compared without adding their places. That holds because
            // keep() demands that pieces of the street kit aren't moved in their file.
            for (const Piece::Triangle& t : found->second.triangles)
                for (const Vec3 p : {t.a, t.b, t.c}) nearest = std::min(nearest, length(p - top));
            must(nearest < 1.4f, "%s%s hangs %.1f m from the end of its trunk", part, number, nearest);
        }
    }
}

// Leaves and signs wear one picture each: beyond its edge begins the other side of the same leaf.
void keep_cut_outs(const Pieces& kit) {
    // EDGE forgives rounding: coordinates from -0.001 to 1.001 still count as within the picture.
    constexpr float LEAF_CUT = 0.38f, EDGE = 0.001f;
    for (const auto& [name, piece] : kit)
        for (const Piece::Surface& s : piece.surfaces) {
            // Either the material's name or the shader makes a leaf, so renaming the material
            // alone doesn't free a surface with the leaf shader from these rules.
            const bool leaf = std::any_of(std::begin(OF_LEAVES), std::end(OF_LEAVES), [&](const char* word) { return s.material.find(word) != s.material.npos; }) || s.shader == "leaf";
            must(!leaf || std::abs(s.cut - LEAF_CUT) < 0.01f, "%s: the leaves of %s are cut at %.2f, not %.2f", name.c_str(), s.material.c_str(), s.cut, LEAF_CUT);
            const bool one_picture = leaf || s.shader == "sign";
            const bool inside = std::min(s.uv_low.x, s.uv_low.y) > -EDGE && std::max(s.uv_high.x, s.uv_high.y) < 1 + EDGE;
            must(!one_picture || inside, "%s: the picture of %s runs from %.2f, %.2f to %.2f, %.2f", name.c_str(), s.material.c_str(), s.uv_low.x, s.uv_low.y, s.uv_high.x, s.uv_high.y);
            // An empty name means that the surface uses no shader of its own, or no picture in the
            // next line, so there is no file to look for.
            must(s.shader.empty() || files::exists("shaders/" + s.shader + ".glsl"), "%s: there is no shader \"%s\"", name.c_str(), s.shader.c_str());
            must(s.picture.empty() || files::exists(s.picture), "%s: there is no picture %s", name.c_str(), s.picture.c_str());
        }
}

// Name and glow must agree in both directions, since the game knows a light by its name: a dark
// "bulb" is as wrong as a glowing "wall".
void keep_lights(const Pieces& kit) {
    for (const auto& [name, piece] : kit)
        for (const Piece::Surface& s : piece.surfaces) {
            // Only plain materials are lit by name; a surface with a shader is left out.
            if (!s.shader.empty()) continue;
            std::string word = s.material;
            // The copy is made small for the search while messages show the name as written. The
            // parameter is unsigned because std::tolower is undefined for negative characters.
            std::transform(word.begin(), word.end(), word.begin(), [](unsigned char c) { return char(std::tolower(c)); });
            const bool glows = std::any_of(std::begin(GLOWING), std::end(GLOWING), [&](const char* part) { return word.find(part) != word.npos; });
            must(glows == (s.glow > 0), "%s: %s %s", name.c_str(), s.material.c_str(), glows ? "is named like a light, but dark" : "glows, but is not named like a light");
            // Both ends are allowed: a glow of 0.12 or 2.4 passes, 0.1 is too dark and 2.5 too
            // bright.
            must(!glows || (s.glow >= PALEST && s.glow <= BRIGHTEST), "%s: %s is too %s to keep its colour", name.c_str(), s.material.c_str(), s.glow < PALEST ? "dark" : "bright");
            must(!glows || !name.starts_with("Tree"), "%s has a light: %s", name.c_str(), s.material.c_str());
            // A name may hold words from both lists, as "bulb_metal" does. On a piece whose name
            // begins with Lamp that would be a light which stays dark, so the two must not meet
            // there.
            const bool post = std::any_of(std::begin(NEVER_LIT), std::end(NEVER_LIT), [&](const char* part) { return word.find(part) != word.npos; });
            must(!glows || !post || !name.starts_with("Lamp"), "%s: %s is named like a post, which stays dark", name.c_str(), s.material.c_str());
        }
}

// The finer pieces look for their materials in a folder, by name; what has none wears the first.
void keep_fine_materials(const Pieces& pieces) {
    const auto keep_one = [](const std::string& name) { must(files::exists("art/hq_t404/shared/materials/" + name + ".glb"), "The material %s lies in no file", name.c_str()); };
    // This one is asked for even if no piece names it, because it is what a piece falls back on.
    keep_one("ZG_CityAtlas");
    for (const auto& [name, piece] : pieces)
        for (const Piece::Surface& s : piece.surfaces) keep_one(s.material);
}

}  // namespace

// The street kit alone has fences, a yacht and palms in parts. keep_lights() isn't called for it:
// its lights are held only to the names in STREET_WORDS.
void keep_street_kit(const Pieces& kit) {
    keep(kit, "The street kit", STREET_KIT, STREET_WORDS);
    keep_families(kit), keep_palms(kit), keep_cut_outs(kit);
}

void keep_city_kit(const Pieces& kit) {
    keep(kit, "The city kit", CITY_KIT, CITY_WORDS);
    keep_lights(kit), keep_cut_outs(kit);
}

void keep_ferris_wheel(const Pieces& wheel) {
    keep(wheel, "The Ferris wheel", FERRIS, FERRIS_WORDS, false);
    const auto turning = wheel.find("FerrisWheelRot");
    // Compared exactly, without a tolerance: the turning part's place must be x = 0, y = HUB, z =
    // 0. The table can't tell this, as it measures the part about its own middle.
    must(turning == wheel.end() || turning->second.at == Vec3{0, HUB, 0}, "The Ferris wheel doesn't turn about its hub");
}

// The tank and the downpipe come from files of their own and are the finer pieces, so only they
// are checked for materials in the folder; the details are held to their boxes.
void keep_roof_kit(const Pieces& details, const Pieces& tank, const Pieces& pipe) {
    keep(details, "The roof kit", DETAILS, {});
    keep(tank, "The roof tank's file", TANK, {}), keep(pipe, "The downpipe's file", PIPE, {});
    keep_fine_materials(tank), keep_fine_materials(pipe);
}

void keep_seagull(const Pieces& gull) {
    constexpr float SPAN = 1.41f;
    // An exact count and not a limit: a gull with fewer triangles fails as well.
    constexpr size_t TRIANGLES = 252;
    keep(gull, "The seagull", SEAGULL, {}, false);
    size_t triangles = 0;
    for (const auto& [name, piece] : gull) triangles += piece.triangles.size();
    must(triangles == TRIANGLES, "The seagull has %zu triangles, not %zu", triangles, TRIANGLES);
    const auto left = gull.find("WingLeft"), right = gull.find("WingRight");
    if (left == gull.end() || right == gull.end()) return;
    // Each wing's box is measured from its joint, so the joint's place is added to get the tips.
    // With joints at 0.055 and -0.055 that is 0.055 + 0.65 + 0.055 + 0.65 = 1.41 m.
    const float span = right->second.at.x + right->second.high.x - left->second.at.x - left->second.low.x;
    must(std::abs(span - SPAN) < 0.01f, "The seagull's wings span %.2f m, not %.2f", span, SPAN);
}

// Enters four recipes, each with a list of what it builds on: source files with the checks, and
// names of the same form as the recipes' own. The checks read their files from the disk and leave
// the Shelf unused, so a new input has to be added to the list by hand.
void contract_recipes(OrderBook& book) {
    const std::vector<std::string> pieces = {"studio/city/contract_measures.cpp", "studio/city/contract_pieces.cpp", "city/wire", "city/kit", "city/city_kit",
                                             "city/ferris", "city/roof_kit", "city/seagull"};
    book.add({"city/contract", pieces, [](Shelf&) {
        // A file that can't be read reaches pieces_of() as an empty text, along with its path.
        const auto read = [](const char* path) { return pieces_of(files::read(path).value_or(""), path); };
        const Pieces street = read("assets/models/kit.glb"), city = read("assets/models/t549_citykit.glb"), wheel = read("assets/models/ferris_t558.glb"),
                     details = read("assets/models/kit_detail_t436.glb"), tank = read("art/hq_t404/kit/kit_rooftop_tank_lod0.glb");
        // For each kit the keep_ function runs before the measure_ function, and both get the same
        // Pieces, so a file is read and taken apart once.
        keep_street_kit(street), measure_street_kit(street);
        keep_city_kit(city), measure_city_kit(city);
        keep_ferris_wheel(wheel), measure_ferris_wheel(wheel);
        keep_roof_kit(details, tank, read("art/hq_t404/kit/kit_downpipe_lod0.glb")), measure_roof_kit(details, tank);
        const Pieces gull = read("assets/fauna/seagull_t358.glb");
        keep_seagull(gull), measure_seagull(gull);
    }});
    const std::vector<std::string> places = {"studio/city/contract_ground.cpp", "studio/city/contract_layout.cpp", "studio/city/contract_houses.cpp",
                                             "studio/city/contract_places.cpp", "studio/city/cells.cpp", "studio/city/heights.cpp", "city/ground", "city/layout",
                                             "city/tables", "city/placements"};
    book.add({"city/places", places, [](Shelf&) {
        // One reading of the city's files serves all five checks, so they compare the same state
        // of ground, layout and placements.
        const CityFiles city = read_city_files();
        keep_ground(city), keep_layout(city), keep_houses(city), keep_placements(city), keep_known_places(city);
    }});
    book.add({"city/buildings", {"studio/city/contract_houses.cpp", "studio/city/contract_pieces.cpp", "city/house", "city/scenery",
                                 "city/layout", "city/far"}, [](Shelf&) {
        // `lots` is a reference into `layout`, which therefore has to live as long as the loop and
        // the checks below.
        const Json layout = files::json("data/qk/layout.json"), &lots = layout["lots"];
        std::map<std::string, Pieces> families;
        for (const Json& lot : lots) {
            // The family is what stands before the '@': "motel@2" gives "motel". Without an '@'
            // find() returns npos, and substr() then keeps the whole name.
            const std::string model = lot["model"], family = model.substr(0, model.find('@')), path = "assets/models/houses/" + family + ".glb";
            // Lots of height 0 have no house and need no file. Many lots share a family, so its
            // model is read only for the first of them.
            if (lot["h"] > 0 && !families.contains(family)) families[family] = pieces_of(files::read(path).value_or(""), path.c_str(), true);
        }
        keep_house_models(lots, families);
        const Pieces scenery = pieces_of(files::read("assets/models/scenery.glb").value_or(""), "scenery.glb");
        keep_scenery(layout, scenery);
        // The scenery is handed on a second time, because the far city is checked together with
        // it.
        keep_view_from_above(pieces_of(files::read("assets/models/far_city.glb").value_or(""), "far_city.glb"), scenery);
    }});
    const std::vector<std::string> painted = {"studio/city/contract_pictures.cpp", "city/stucco", "city/planks", "city/grime", "city/surface", "city/neon_sheet",
                                              "city/billboard_sheet", "city/graffiti_sheet", "city/bus_adverts", "city/map"};
    // The pictures need no models or layout, so they have a recipe of their own, and a change to a
    // sheet or a wall's surface calls for this check alone.
    book.add({"city/pictures", painted, [](Shelf&) { keep_pictures(); }});
}

/*
 * Marks out stalls on the ground and stands cars in part of them, for rectangles that a caller
 * gives and for the lots of the city's plan. The ways in differ in what they do first: car_park
 * asks for room and lays asphalt, stalls expects both to be done, and public_car_parks adds a
 * fence and hedges at the back. They meet in mark_out, which draws the lines, throws the dice for
 * each stall and takes its cars from standing_vehicle. That function melts a model into a few
 * surfaces whose materials are shared between cars, with the colours kept at the corners. Its
 * meshes are made once and reused by later car parks.
 */
#include "dressing/car_park.h"

#include "city/world.h"
#include "dressing/city_paint.h"
#include "dressing/dresser.h"
#include "dressing/turf.h"

#include "core/settings.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float STALL = 2.7f, DEEP = 4.8f, TWO_ROWS = 11;    // m: a stall; how broad a car park must be for two rows
constexpr float TAKEN = 0.62f;                   // part of the stalls
constexpr float CLOSE = 55;                      // m to which cars have seats
// One size for every kind, both for finding room and as the solid box.
constexpr Vec3 CAR{1.9f, 1.4f, 4.4f};
constexpr Color ASPHALT{0.20f, 0.20f, 0.21f}, LINE{0.92f, 0.92f, 0.9f};

// The last two are rare.
constexpr struct { const char* kind; Color paint; } CARS[] = {
    {"sedan", {0.86f, 0.86f, 0.84f}}, {"coupe", {0.62f, 0.08f, 0.1f}},  {"van", {0.85f, 0.72f, 0.4f}}, {"sports", {0.15f, 0.45f, 0.45f}}, {"convertible", {0.2f, 0.22f, 0.24f}},
    {"sedan", {0.1f, 0.2f, 0.42f}},   {"coupe", {0.86f, 0.86f, 0.84f}}, {"van", {0.62f, 0.08f, 0.1f}}, {"wedge", {0.62f, 0.1f, 0.09f}},    {"coupe", {0.36f, 0.42f, 0.48f}},
};
// 8 of the 10 entries; the rare ones have to stay at the end.
constexpr int COMMON = int(std::size(CARS)) - 2;
constexpr float RARE = 0.06f;                    // part of the cars

// White, so that the colours at the corners show unchanged. It is a copy, so the model's own
// material is not touched.
std::shared_ptr<Material> painted_by_corner(const Material& like) {
    const auto m = std::make_shared<Material>(like);
    m->name = "parked cars";
    m->color = {1, 1, 1};
    m->vertex_colors = true;
    return m;
}

}  // namespace

// So that a whole car park is a few draws: from afar the plain form in one material, close by one that shines, with seats behind
// its windows.
std::shared_ptr<Mesh> standing_vehicle(const std::string& kind, Color paint, bool near) {
    // The last name is the number of parts.
    enum Part { BODY, REST, GLASS, PARTS };
    constexpr std::string_view SEEN[] = {"Body", "GearLegs", "Prop"};
    // Without such a model the result is null, and mark_out leaves the stall empty.
    const std::unique_ptr<Node> file = Kit::load_glb("car_" + kind + (near ? "" : ".far"));
    if (!file) return nullptr;
    // Shared by all kinds and paints: the first car that has a part sets the look of that part for
    // the cars after it.
    static std::shared_ptr<Material> coats[2][PARTS];
    std::vector<Surface> all(PARTS);
    for (const Visual* part : file->all<Visual>()) {
        if (!std::count(std::begin(SEEN), std::end(SEEN), part->name) && !part->name.starts_with("Door") && !part->name.starts_with("Wheel")) continue;
        // The parts lose their nodes, so their places have to go into the points themselves.
        const Transform at = Kit::_local_to(file.get(), part);
        for (const Surface& s : part->mesh->surfaces()) {
            const Material look = s.material ? *s.material : Material();
            const bool painted = look.name == "Paint", glass = look.name == "Glass";
            // From afar everything goes into one part, and so into one draw.
            const Part kind_of = !near ? REST : painted ? BODY : glass ? GLASS : REST;
            auto& coat = coats[near][kind_of];
            if (!coat) {
                coat = painted_by_corner(kind_of == REST ? Material() : look);
                if (kind_of == REST) coat->rough = near ? 0.6f : 0.35f, coat->metal = 0;
                // The transparency sits here, because the corners below are written with an alpha
                // of 1.
                if (kind_of == GLASS) coat->way = Material::BLEND, coat->color.a = 0.45f, coat->rough = 0.1f, coat->both_sides = false;
            }
            Surface& into = all[kind_of];
            into.material = coat;
            const Color color = painted ? paint : glass ? Color{0.07f, 0.08f, 0.10f} : look.color;
            // Surfaces are strung together, so their indices have to be moved: after 100 points,
            // index 3 becomes 103.
            const uint32_t first = uint32_t(into.points.size());
            for (size_t k = 0; k < s.points.size(); ++k) {
                into.points.push_back(at * s.points[k]), into.normals.push_back(at.basis * s.normals[k]);
                const Color c = k < s.colors.size() ? s.colors[k] : color;           // tyres and grilles are painted corner by corner
                into.colors.push_back({c.r, c.g, c.b, 1});
            }
            for (const uint32_t k : s.indices) into.indices.push_back(first + k);
        }
    }
    // Parts that got nothing must not become surfaces; the far form has just one left.
    std::erase_if(all, [](const Surface& s) { return s.indices.empty(); });
    return all.empty() ? nullptr : std::make_shared<Mesh>(std::move(all));
}

namespace {

// Lines, and cars between most of them. Rows run along size.x.
void mark_out(World& world, CityPaint& paint, Vec2 at, float heading, Vec2 size, float stall, Random& dice) {
    Dresser& dresser = *world.dresser;
    // Kept between calls, at the same index as CARS.
    static std::shared_ptr<Mesh> cars[std::size(CARS)], near[std::size(CARS)];
    const Vec2 across{std::cos(heading), -std::sin(heading)}, along{std::sin(heading), std::cos(heading)};
    const float ground = world.ground_base(at.x, at.y);
    // 20 m give 7 stalls of 2.7 m. Depth decides on the second row, and it has to be over 11 m.
    const int stalls = int(size.x / stall), rows = size.y > TWO_ROWS ? 2 : 1;
    // Spreads the stalls over the width less 0.2 m at both ends: 19.6 / 7 = 2.8 m each. The 1
    // prevents a division by zero on a very short row.
    const float pitch = (size.x - 0.4f) / float(std::max(1, stalls));
    for (int row = 0; row < rows; ++row) {
        const float side = rows == 1 ? 0 : row ? 1.0f : -1.0f;
        // At a depth of 14 m the rows lie 4.1 m from the middle, which leaves 0.5 m outside them
        // and an aisle of 3.4 m between. A single row lies in the middle.
        const Vec2 middle = at + along * (side * (size.y / 2 - 2.9f));
        // One line more than there are stalls.
        for (int k = 0; k <= stalls; ++k) {
            const Vec2 line = middle + across * (float(k) * pitch - size.x / 2 + 0.2f);
            // 1 cm above the asphalt that car_park lays, so that the lines stay visible.
            paint.floor({basis(Vec3{0, heading, 0}), {line.x, ground + 0.035f, line.y}}, {0.12f, DEEP}, CityPaint::CONCRETE, LINE);
        }
        for (int k = 0; k < stalls; ++k) {
            if (dice.uniform() > TAKEN) continue;
            const float turn = heading + (side > 0 ? PI : 0) + dice.uniform(-0.04f, 0.04f);         // towards the aisle
            // The common car is drawn even if a rare one replaces it, so the number of throws does
            // not depend on the outcome.
            const int common = dice.whole(0, COMMON - 1), which = dice.uniform() < RARE ? COMMON + dice.whole(0, 1) : common;
            const Dresser::Foot foot{middle + across * ((float(k) + 0.5f) * pitch - size.x / 2 + 0.2f), turn, xz(CAR)};
            const auto standing = [&](bool close) { return standing_vehicle(CARS[which].kind, CARS[which].paint, close); };
            // Loaded when first needed; in the compat setting cars have no close form.
            if (!cars[which]) cars[which] = standing(false), near[which] = Settings::compat() ? nullptr : standing(true);
            // A taken place costs just this car, not the row.
            if (!cars[which] || dresser.why_not(foot, false, true)) continue;
            const Transform stands = dresser.on_ground(foot);
            if (near[which]) world.batch.add_mesh("parked_" + std::to_string(which), near[which], stands, CLOSE);
            // The plain form starts at 35 m, 20 m before the close one ends, so there is no gap
            // between them. Without a close form it starts at 0.
            world.batch.add_mesh("park_" + std::to_string(which), cars[which], stands, 260, true, near[which] ? CLOSE - 20 : 0);
            dresser.solid("parked cars", stands, CAR);
        }
    }
    dresser.count("car parks", at);
}

}  // namespace

bool car_park(World& world, CityPaint& paint, Vec2 at, float heading, Vec2 size, Random& dice) {
    // Asked before anything is laid, so a refusal leaves no trace.
    if (!world.dresser->room({at, heading, size * 0.97f})) return false;
    // Rows run along x, so the long side has to be x: 10 by 24 m becomes 24 by 10 m, turned by a
    // quarter.
    if (size.y > size.x) heading += PI / 2, std::swap(size.x, size.y);
    Turf::lay_over(world, at, heading, size);
    paint.floor({basis(Vec3{0, heading, 0}), {at.x, world.ground_base(at.x, at.y) + 0.025f, at.y}}, size * 0.97f, CityPaint::CONCRETE, ASPHALT);
    mark_out(world, paint, at, heading, size, STALL, dice);
    return true;
}

// The caller sees to room and paving, and gives the side along the rows as size.x, as nothing is
// swapped here.
void stalls(World& world, CityPaint& paint, Vec2 at, float heading, Vec2 size, Random& dice) { mark_out(world, paint, at, heading, size, STALL, dice); }

void public_car_parks(World& world, CityPaint& paint, Random& dice) {
    constexpr float WIDER = 3, FENCE = 3, BEHIND = 0.3f;         // m: a stall, a piece of fence, its way from the cars
    Dresser& dresser = *world.dresser;
    for (const Layout::Lot& lot : world.L.car_parks) {
        mark_out(world, paint, lot.c, lot.a, {lot.w, lot.d}, WIDER, dice);
        const Vec2 across{std::cos(lot.a), -std::sin(lot.a)}, along{std::sin(lot.a), std::cos(lot.a)};
        // The distance from a road to the middle of one of the lot's long edges.
        const auto from_the_street = [&](float side) {
            const Vec2 p = lot.c + along * (side * lot.d / 2);
            return world.road_edge_dist(p.x, p.y);
        };
        // The back is the edge further from a road; if both are equally far, it is the negative
        // side.
        const float side = from_the_street(1) > from_the_street(-1) ? 1.0f : -1.0f;
        // Whole pieces only: a lot 20 m wide gets 18 m of fence, centred.
        const Dresser::Foot whole{lot.c + along * (side * (lot.d / 2 + BEHIND)), lot.a, {std::floor(lot.w / FENCE) * FENCE, 0.1f}};
        // Without room for the whole fence there are no hedges either.
        if (dresser.why_not(whole, false, true)) continue;
        // Starts half a piece inside the end: for 18 m from -7.5 to 7.5, six pieces. A lot under 3
        // m gets none.
        for (float x = (FENCE - whole.size.x) / 2; x < whole.size.x / 2; x += FENCE) world.batch.add("ChainFence", dresser.on_ground({whole.at + across * x, lot.a, {FENCE, 0.1f}}), 160);
        // One solid box for the whole row of pieces.
        dresser.solid("fences", dresser.on_ground(whole), {whole.size.x, 1.35f, 0.1f});
        constexpr float HEDGE = 2, BEFORE = 0.75f;        // m: of a fence seen from the square behind
        std::vector<Dresser::Foot> greens;                   // found before any is planted: a hedge keeps the next one at a distance
        // Beyond the fence, on the side away from the cars; a bush without room is left out and
        // the rest stay.
        for (float x = (HEDGE - whole.size.x) / 2; x < whole.size.x / 2; x += HEDGE)
            if (const Dresser::Foot green{whole.at + along * (side * BEFORE) + across * x, lot.a, {2, 0.66f}}; dresser.room(green)) greens.push_back(green);
        for (const Dresser::Foot& green : greens) dresser.plant("Hedge", green);
    }
}

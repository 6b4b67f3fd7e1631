/*
 * Sets out seats, planters, palms, kiosks and paving, the standing things only where the dresser
 * finds room. Benches, planters and palms are queued with their ground reserved at once, while
 * kiosks go straight into the world's batch and paving into the paint. finish() therefore comes
 * last: it plants the queue, empties it and shows the paint. One seeded random source settles palm
 * headings and kiosk models, so the order of calls changes the result.
 */
#include "dressing/garden.h"

#include "city/world.h"
#include "dressing/turf.h"

namespace {

constexpr Color STONE{0.80f, 0.74f, 0.66f}, CLAY{0.86f, 0.62f, 0.52f};
constexpr float SEEN = 260;                      // m

}  // namespace

// The world's dresser must exist by now, as it is dereferenced here.
Garden::Garden(World& world, uint64_t seed) : rng(seed), world(world), dresser(*world.dresser) {}

// The queue holds the pointer to kind, not a copy of the text, so the text must live until
// finish().
bool Garden::_thing(const char* kind, const Dresser::Foot& foot) {
    if (!dresser.room(foot)) return false;
    dresser.keep_free(foot);                     // until it stands
    _to_plant.push_back({kind, foot});
    return true;
}

bool Garden::bench(Vec2 at, Vec2 faces) { return _thing("Bench", {at, heading_of(faces), {1.7f, 0.6f}}); }
bool Garden::planter(Vec2 at, float heading) { return _thing("Planter", {at, heading, {0.84f, 0.84f}}); }

bool Garden::palm(Vec2 at) {
    // The heading is drawn before the room is checked, so a refused palm uses up a random number
    // too.
    if (!_thing("Palm", {at, rng.uniform(0, 2 * PI), {0.9f, 0.9f}})) return false;
    world.palm_pts.push_back(at);
    return true;
}

// Its counter is turned to the street, and the next one is some way off.
bool Garden::kiosk(Vec2 where, float heading, float scale) {
    constexpr Vec3 SIZE{3.6f, 3, 2.4f};
    constexpr float APART = 20, FURTHEST = 40;   // m
    for (const Dresser::Standing& other : dresser.standing())
        if (other.kind == "kiosks" && length(xz(other.at.origin) - where) < APART) return false;
    // Counts metres to the first road, or 40 if there is none. With a road 8 m behind and 15 m
    // ahead the kiosk turns round; on a tie it keeps its heading.
    const auto to_the_street = [&](Vec2 way) {
        float away = 0;
        while (away < FURTHEST && !world.is_road(where.x + way.x * away, where.y + way.y * away)) ++away;
        return away;
    };
    const Vec2 front{std::sin(heading), std::cos(heading)};
    if (to_the_street(front * -1) < to_the_street(front)) heading += PI;
    const Dresser::Foot foot{where, heading, xz(SIZE) * scale};
    if (!dresser.room(foot)) return false;
    Transform at = dresser.on_ground(foot);
    // The size carries the scale here. The basis is scaled afterwards, for the drawn model, or the
    // scale would count twice.
    dresser.solid("kiosks", at, SIZE * scale);
    at.basis = scaled(at.basis, {scale, scale, scale});
    world.batch.add("Kiosk" + std::to_string(rng.whole(0, 2)), at, 300);
    return true;
}

void Garden::bricks(Vec2 at, float heading, Vec2 size, float border) {
    const Transform middle{basis(Vec3{0, heading, 0}), {at.x, world.ground_base(at.x, at.y) + 0.025f, at.y}};
    Turf::lay_over(world, at, heading, size);
    if (border > 0) paint.floor(middle, size, CityPaint::CONCRETE, STONE);
    // The brick lies 1 cm above the stone so that the two do not flicker. A 9.8 m square with a
    // border of 0.4 m keeps 9 m of brick.
    paint.floor(middle * Transform{{}, {0, border > 0 ? 0.01f : 0.0f, 0}}, size - Vec2{border, border} * 2, CityPaint::BRICK, CLAY);
}

void Garden::round_place(Vec2 at, float radius) {
    constexpr float RIM = 0.35f;
    const Vec3 middle{at.x, world.ground_base(at.x, at.y) + 0.035f, at.y};       // over the ends of its paths
    Turf::lay_over(world, at, 0, Vec2{radius, radius} * 1.8f);
    paint.disc(middle, radius, CityPaint::CONCRETE, STONE);
    paint.disc(middle + UP * 0.01f, radius - RIM, CityPaint::BRICK, CLAY);
}

// Tries eight points on a circle of that radius. A road cell far from its road's edge does not
// count.
bool Garden::street_near(Vec2 at, float away) const {
    constexpr float APRON = 5;                   // m from any street: where aircraft stand
    for (int k = 0; k < 8; ++k)
        if (const Vec2 p = at + Vec2{std::cos(float(k) * PI / 4), std::sin(float(k) * PI / 4)} * away; world.is_road(p.x, p.y) && world.road_edge_dist(p.x, p.y) < APRON) return true;
    return false;
}

void Garden::finish(const char* name) {
    for (const auto& [kind, foot] : _to_plant) dresser.plant(kind, foot);
    _to_plant.clear();
    paint.show(world, name, 160, SEEN);
}

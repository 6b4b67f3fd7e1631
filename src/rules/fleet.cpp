/*
 * Places the waiting vehicles of a new game. _spawn_specials runs one step per kind in a fixed
 * order and reports progress through its callback; the steps find their spots in the world's data
 * and hand them to _park, which creates the vehicle and returns it for further setup. Service cars
 * and boats need a real search for room, while police cars and the first helicopter take spots the
 * world names. Boats are also remembered in boat_spots together with their point of the quay.
 */
#include "rules/fleet.h"

#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/ped_route.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_handling.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"

#include <algorithm>
#include <limits>

// Where the vehicles stand that are nobody's daily ride.

namespace {

constexpr int BOATS = 12;
constexpr float APART = 150;                     // m from boat to boat
constexpr Vec2 BOAT_HULL{1.2f, 3.5f};            // m: half its width and length
constexpr float MOORS_WITHIN = 3;                // m from the quay's edge to the boat's middle

// Shifts bind tighter than the mask, so green is (rgb >> 8) & 255. Red has no mask, hence the
// value must fit in 24 bits: 0x1f6fd0 gives 31, 111 and 208, each over 255.
constexpr Color hex(uint32_t rgb) { return {float(rgb >> 16) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255}; }
constexpr Color BOAT_PAINT[] = {hex(0x1f6fd0), hex(0xff3b6b), hex(0x2ec4b6), hex(0xffd23f)};

struct Mooring { Vec2 water; float heading = 0; Vec2 edge, out; float away = 0; };

// The k-th of evenly spread unit directions: 4 of 16 is a quarter turn, (0, 1).
Vec2 around(int k, int of) { return {std::cos(2 * PI * float(k) / float(of)), std::sin(2 * PI * float(k) / float(of))}; }
bool water(const World& world, Vec2 at) { return world.is_water(at.x, at.y); }
bool ground(const World& world, Vec2 at) { return world.is_walkable(at.x, at.y); }

// How far from the edge a boat fits alongside, with nothing but water below it and away from the quay.
float moor_t(const World& world, Vec2 edge, Vec2 out) {
    const Vec2 along = right_of(out);
    for (int i = 0; i < 24; ++i) {
        // Tries 1.3 m first and 7.05 m last, in steps of 0.25 m, and the nearest fit wins.
        // find_mooring takes only what is below 3 m, so 2.8 m is the last step of use to it.
        const float t = 1.3f + 0.25f * float(i);
        bool fits = true;
        for (const float x : {-1.0f, 0.0f, 1.0f})
            for (const float z : {-1.0f, -0.5f, 0.0f, 0.5f, 1.0f}) {
                const Vec2 at = edge + out * (t + x * (BOAT_HULL.x + 0.2f)) + along * (z * (BOAT_HULL.y + 0.2f));
                // None of the fifteen points under the padded hull may be ground. From the keel
                // outwards they must be water too; on the quay side a point that is neither is
                // tolerated.
                fits &= !ground(world, at) && (x < 0 || water(world, at));
            }
        if (fits) return t;
    }
    // Infinity fails the MOORS_WITHIN test of find_mooring, so no separate flag is needed.
    return std::numeric_limits<float>::infinity();
}

// The one place at this point of the shore where a boat can lie and find its way out.
bool find_mooring(const World& world, Vec2 shore, Mooring& found) {
    for (int k = 0; k < 16; ++k) {
        const Vec2 out = around(k, 16), along = right_of(out);
        Vec2 edge = shore;
        bool reached = false;
        // Walks out up to 20 m in half metres. Ground moves the edge along, water ends the walk
        // with success, and a point that is neither gives this direction up.
        for (int step = 1; step <= 40 && !reached; ++step) {
            const Vec2 at = shore + out * (0.5f * float(step));
            if (water(world, at)) reached = true;
            else if (!ground(world, at)) break;
            else edge = at;
        }
        if (!reached || !ground(world, edge)) continue;
        const Vec2 w = edge + out * 8;
        // Water is asked for 8 m and 48 m off the edge, 28 m off with 15 m to either side, and 5 m
        // to either side of the nearest point. A narrow basin fails here.
        const Vec2 open[] = {w, w + out * 40, w + out * 20 + along * 15, w + out * 20 - along * 15, w + along * 5, w - along * 5};
        if (!std::all_of(std::begin(open), std::end(open), [&](Vec2 at) { return water(world, at); })) continue;
        const float away = moor_t(world, edge, out);
        if (away >= MOORS_WITHIN) continue;
        // The heading is at right angles to out, so the boat lies along the quay: out (1, 0) gives
        // heading 0, which looks along z.
        found = {w, std::atan2(-out.y, out.x), edge, out, away};
        return true;
    }
    return false;
}

// Along the nearest street.
float street_heading(const World& world, Vec2 at) {
    // A segment's distance is taken to its midpoint, not to its closest point. Without any edges
    // the heading stays 0.
    float least = 1e9f, heading = 0;
    for (const Layout::Edge& edge : world.edges)
        for (size_t i = 1; i < edge.pts.size(); ++i)
            if (const float far = length((edge.pts[i - 1] + edge.pts[i]) / 2 - at); far < least) {
                const Vec2 way = edge.pts[i] - edge.pts[i - 1];
                least = far, heading = heading_of(way);
            }
    return heading;
}

// A quick look, at most 36 lookups, that spares inland points the long search of find_mooring. Its
// widest ring, 19.5 m, stays just within the 20 m which that search walks.
bool sees_water(const World& world, Vec2 from) {
    for (const float far : {6.0f, 12.0f, 19.5f})
        for (int k = 0; k < 12; ++k)
            if (water(world, from + around(k, 12) * far)) return true;
    return false;
}

}  // namespace

Car* Fleet::_park(const std::string& kind, Vec3 at, float heading, Color paint) {
    Car* const car = game.traffic._add_car(at, heading, paint, "parked", kind);
    car->position = at;                          // a roof, or the water
    return car;
}

void Fleet::_spawn_specials(const std::function<void(const char*)>& tells) {
    if (!game.world) return;
    _spawn_services();
    tells("service cars");
    _spawn_boats();
    tells("boat spots");
    _spawn_aircraft();
    _park_tank();
    tells("boats");
    _park_police();
}

// Beside its house and along the street, where nothing else stands and nobody drives, and as far off the walks as there is room.
void Fleet::_service_car(const std::string& service, Vec3 near) {
    constexpr float ROOM = 3, FAR = 40;          // m from the car's middle to those who pass by; from the door to the car
    const World& world = *game.world;
    const Handling& size = handling_of(service);
    const Vec2 half{1.3f, size.L / 2 + 1.7f};
    // The map is asked before the physics, at fifteen points: each must be walkable, off the road,
    // outside the blocks and within 0.15 m of the middle's height, so that the car stands level.
    const auto free = [&](Vec3 middle, float heading) {
        const Vec3 f = C::fwd(heading), r = C::right(heading);
        for (const float x : {-1.0f, 0.0f, 1.0f})
            for (const float z : {-1.0f, -0.5f, 0.0f, 0.5f, 1.0f}) {
                const Vec3 p = middle + r * (x * half.x) + f * (z * half.y);
                if (!world.is_walkable(p.x, p.z) || world.is_road(p.x, p.z) || world.in_block(p.x, p.z) || std::abs(world.ground_base(p.x, p.z) - middle.y) >= 0.15f) return false;
            }
        // The box is 2.4 m high around a middle at 1.5 m, so it spans 0.3 to 2.7 m and level
        // ground below doesn't count as an obstacle.
        const Transform box{basis(Vec3{0, heading, 0}), middle + UP * 1.5f};
        return physics::overlaps(Solid::box({2 * half.x, 2.4f, 2 * half.y}), box, C::L_WORLD | C::L_CAR | C::L_PROP, 1).empty();
    };
    // Only walks that could come within ROOM of a car standing up to FAR away are kept, which
    // shortens the loops of off_walks for every candidate.
    std::vector<std::vector<Vec2>> walks;
    std::copy_if(world.ped_paths.begin(), world.ped_paths.end(), std::back_inserter(walks),
        [&](const std::vector<Vec2>& walk) { return length(nearest_on(walk, xz(near)) - xz(near)) < FAR + half.y + ROOM; });
    // Measured each metre along the car's centre line and capped at ROOM: more distance than that
    // earns nothing, and reaching the cap ends the search below.
    const auto off_walks = [&](Vec3 middle, float heading) {             // m
        float least = ROOM;
        for (float z = -half.y; z <= half.y; z += 1) {
            const Vec3 p = middle + C::fwd(heading) * z;
            for (const std::vector<Vec2>& walk : walks) least = std::min(least, length(nearest_on(walk, xz(p)) - xz(p)));
        }
        return least;
    };
    const auto gets_out = [&](Vec3 middle) {     // a yard behind houses holds it for good
        // In each direction the first road point decides: a sphere as wide as the tested box must
        // get there without touching the world. If it can't, the next direction is tried.
        for (int k = 0; k < 16; ++k)
            for (float far = 2; far < 12; far += 1) {
                const Vec2 way = around(k, 16) * far;
                if (!world.is_road(middle.x + way.x, middle.z + way.y)) continue;
                if (!physics::sweep(Solid::sphere(half.x), {{}, middle + UP * 1.6f}, {way.x, 0, way.y}, C::L_WORLD)) return true;
                break;
            }
        return false;
    };
    Vec3 best;
    float most = -1;
    // Rings grow from 5 m by 1.5 m, with 24 directions each. The first spot with the full 3 m ends
    // both loops; failing that the best one stays, and a tie keeps the earlier and so nearer spot.
    // gets_out comes last because its sweeps are needed only for a spot that would win.
    for (float far = 5; far < FAR && most < ROOM; far += 1.5f)
        for (int k = 0; k < 24 && most < ROOM; ++k) {
            const Vec2 at = xz(near) + around(k, 24) * far;
            const Vec3 middle{at.x, world.ground_base(at.x, at.y), at.y};
            const float heading = street_heading(world, at);
            if (!free(middle, heading)) continue;
            if (const float off = off_walks(middle, heading); off > most && gets_out(middle)) most = off, best = middle;
        }
    // most is still -1 if nothing fitted, and then no car is placed. The heading is worked out
    // again from the same point, so it equals the one that was tested.
    if (most >= 0) _park(service, best, street_heading(world, xz(best)), {1, 1, 1})->make_service(service);
}

void Fleet::_spawn_services() {
    for (const SpecialPlace& place : game.world->specials)
        if (place.type == "hospital") _service_car("ambulance", place.door);
    for (const Layout::Icon& place : game.world->icons)
        if (place.kind == "fire") _service_car("firetruck", place.pos);
}

void Fleet::_park_police() {
    for (const SpecialPlace& place : game.world->specials)
        if (place.type == "police")
            for (const Vec3 spot : place.cars) {
                // A spot packs three numbers: x and y are the place on the map, z is the heading.
                // Its height comes from the ground.
                Car* const car = _park("police", {spot.x, game.world->ground_base(spot.x, spot.y), spot.y}, spot.z, {0.95f, 0.95f, 0.96f});
                car->make_police();
                // Set after make_police, so that the car waits as parked whatever that call does
                // to the mode.
                car->mode = "parked";
            }
}

void Fleet::_spawn_boats() {
    const World& world = *game.world;
    std::vector<Mooring> spots;
    for (float x = World::OX + 10; x < World::OX + World::FW - 10; x += 24)
        for (float z = World::OZ + 10; z < World::OZ + World::FH - 10; z += 24)
            if (Mooring spot; ground(world, {x, z}) && sees_water(world, {x, z}) && find_mooring(world, {x, z}, spot)) spots.push_back(spot);
    const Vec2 start = xz(world.start_pos);
    // The order decides who gets a boat: of two spots less than 150 m apart the one nearer the
    // start wins, and the twelve run out far from it. The stable sort keeps scan order among
    // equals, so the same world gives the same boats.
    std::stable_sort(spots.begin(), spots.end(), [&](const Mooring& a, const Mooring& b) { return length(a.water - start) < length(b.water - start); });
    std::vector<Vec2> taken;
    for (const Mooring& spot : spots) {
        if (int(taken.size()) == BOATS) break;
        if (std::any_of(taken.begin(), taken.end(), [&](Vec2 other) { return length(other - spot.water) < APART; })) continue;
        taken.push_back(spot.water);
        const Vec2 at = spot.edge + spot.out * spot.away;
        // taken has already grown, so the first boat gets paint 1 and the fourth comes round to
        // paint 0.
        boat_spots.push_back({_park("boat", {at.x, C::SEA_Y - 0.15f, at.y}, spot.heading, BOAT_PAINT[taken.size() % std::size(BOAT_PAINT)]), spot.edge});
    }
    say("BOATS placed %d", int(boat_spots.size()));
    say("YACHT_LADDERS %d", int(scene::all_marked(marks::YACHT_BOARDING).size()));
}

void Fleet::_spawn_aircraft() {
    const World& world = *game.world;
    _park("heli", world.helipad + UP * 0.05f, 0, hex(0xff3b6b));
    int helis = 1;
    // The one on the helipad counts already, so the first of 24 points on a 30 m circle with
    // ground and no block 5 m to its four sides ends the loop. If none has room, one helicopter it
    // is.
    for (int k = 0; k < 24 && helis < 2; ++k) {  // the other one near the start, where there is room for its rotor
        const Vec2 at = xz(world.start_pos) + around(k, 24) * 30;
        const bool room = [&] {
            for (int side = 0; side < 4; ++side)
                if (const Vec2 by = at + around(side, 4) * 5; !ground(world, by) || world.in_block(by.x, by.y)) return false;
            return true;
        }();
        if (room) _park("heli", {at.x, world.ground_base(at.x, at.y), at.y}, 0, hex(0xff3b6b)), ++helis;
    }
    say("HELIS placed %d", helis);

    const bool runway = world.L.runway.len > 0;
    const float heading = runway ? world.L.runway.h : 160 * PI / 180;
    const Vec2 middle = runway ? world.L.runway.p : Vec2{-574, 540};
    // Set back 110 m from the middle against its heading, so the strip lies ahead of the plane.
    const Vec2 at = middle - Vec2{std::sin(heading), std::cos(heading)} * 110;
    _park("plane", {at.x, world.ground_base(at.x, at.y), at.y}, heading, hex(0xff3b6b));
    // Its wing is wide: clear of the helicopter's nose, and with the roof before it as a runway.
    _park("glider", world.helipad + Vec3{0, 0.05f, 10}, PI / 2, hex(0x2ec4b6));
}

void Fleet::_park_tank() {
    const World& world = *game.world;
    Vec2 sum;
    int lots = 0;
    for (const Layout::Lot& lot : world.L.lots)
        if (lot.dist == "Fort Sandpiper Air Base") sum += lot.c, ++lots;
    if (lots == 0) return;
    // The mean of several lots can fall anywhere between them, so the tank goes to the street
    // junction nearest to it.
    const Vec2 at = world.nodes[size_t(world.nearest_node(sum / float(lots)))];
    _park("tank", {at.x, world.ground_base(at.x, at.y), at.y}, 0.4f, hex(0x4b5a32));
    say("TANK parked at (%.1f, 0.0, %.1f)", double(at.x), double(at.y));
}

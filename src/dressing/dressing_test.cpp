/*
 * Builds the procedural city once and goes over what stands in it as people would meet it. look()
 * is added behind the other passes, so the list it copies holds what they have made solid. fault()
 * then judges things one by one, in_the_way() pushes hulls along lanes and walks, stands_at() asks
 * about single places, and walk() sends a body over piers and onto yachts. The later checks
 * compare what physics finds with the heights the world tells. The turning wheel comes last and is
 * set into the same world.
 */
#include "activities/race_course.h"
#include "city/world.h"
#include "core/marks.h"
#include "dressing/dresser.h"
#include "dressing/ferris_t558.h"
#include "dressing/passes.h"
#include "effects/breakables.h"

#include "platform/geometry.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/stage.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <set>

namespace {

// A copy, filled by look() in the middle of the build and read by stands_at() and the test long
// after.
std::vector<Dresser::Standing> standing;         // as the last pass sees it
void look(World& world) { standing = world.dresser->standing(); }

// Its neighbours may touch it and the ground may rise a little under it. The box loses 2 cm on
// each side, its underside ends 8 cm higher (5 from the size, 3 from the lift) and its top 2 cm
// lower.
Transform shrunk(const Dresser::Standing& one, Solid& solid) {
    solid = Solid::box(one.solid.size - Vec3{0.04f, 0.1f, 0.04f});
    return {one.at.basis, one.at.origin + UP * 0.03f};
}

// True if the middle line of a walk passes nearer than that on the plan; heights don't count.
bool near_a_walk(const World& world, Vec3 at, float room) {
    for (const std::vector<Vec2>& path : world.ped_paths)
        for (size_t k = 0; k < path.size(); ++k) {
            // The walks are closed, so the last point is joined to the first.
            const Vec2 a = path[k], b = path[(k + 1) % path.size()];
            // Spares the exact distance: if both ends are farther off than the room and the
            // segment's own length together, no point between them can be near enough.
            if (std::min(length(a - xz(at)), length(b - xz(at))) > room + length(b - a)) continue;
            if (length(level(at) - closest_on_segment(level(at), {a.x, 0, a.y}, {b.x, 0, b.y})) < room) return true;
        }
    return false;
}

bool in_a_car_park(const World& world, Vec2 at) {
    // A circle round the lot whatever its heading: half its diagonal and 1 m more, so 6 m for a
    // lot of 6 by 8.
    return std::any_of(world.L.car_parks.begin(), world.L.car_parks.end(), [&](const Layout::Lot& lot) { return length(at - lot.c) < length(Vec2{lot.w, lot.d}) / 2 + 1; });
}

// What a player would laugh about; empty: nothing.
std::string fault(const World& world, const Dresser::Standing& one) {
    const Vec3 half = one.solid.size * 0.5f;
    // Takes the origin to be the middle of an upright box.
    const float foot = one.at.origin.y - half.y;
    float ground = 1e9f;
    // Nine points, the corners, the middles of the sides and the centre. The lowest ground among
    // them counts, so a corner that juts out over a slope is found.
    for (const float x : {-1.0f, 0.0f, 1.0f})
        for (const float z : {-1.0f, 0.0f, 1.0f}) {
            const Vec3 p = one.at * Vec3{half.x * x, 0, half.z * z};
            constexpr float APRON = 5;           // m from any street: where aircraft stand
            // Tarmac 5 m or more from a street's edge passes, and so does that of car parks.
            if (world.is_road(p.x, p.z) && world.road_edge_dist(p.x, p.z) < APRON && !in_a_car_park(world, xz(p))) return "on the carriageway";
            if (near_a_walk(world, p, 0.35f)) return "on a walk";
            // With a way out of length 1, the first term is the distance sideways and the dot
            // product the distance outwards: a space 1.2 m wide and 1.6 m deep has to be free.
            for (const Layout::Door& door : world.L.doors)
                if (const Vec2 off = xz(p) - door.p; std::abs(off.x * door.n.y - off.y * door.n.x) < 0.6f && dot(off, door.n) > 0 && dot(off, door.n) < 1.6f) return "before a door";
            ground = std::min(ground, world.ground_base(p.x, p.z));
        }
    if (foot > ground + 0.05f) return format("%.0f cm above its ground", double(foot - ground) * 100);
    Solid solid;
    const Transform at = shrunk(one, solid);
    // The thing finds its own shape as well, so a hit whose origin is within 1 cm of its own is
    // passed over. Height fields are the ground it stands on.
    for (const Hit& hit : physics::overlaps(solid, at, C::L_WORLD | C::L_PROP, 8))
        if (hit.shape && hit.shape->solid.form != Solid::HEIGHTS && length(hit.shape->world_place().origin - one.at.origin) > 0.01f)
            return "in " + (hit.shape->name.empty() ? hit.body->name : hit.shape->name);
    return "";
}

// What stands in the way of somebody who goes along a line, by a hull that begins above kerbs; each thing once.
std::set<std::string> in_the_way(const World& world, const std::vector<Vec2>& line, Vec3 hull, float every) {
    constexpr float KERB = 0.3f;
    std::set<std::string> found;
    for (size_t k = 1; k < line.size(); ++k) {
        const Vec2 way = line[k] - line[k - 1];
        const Basis turn = basis(Vec3{0, heading_of(way), 0});
        // Each piece is tested from its first point on, and its end is the start of the next. A
        // piece without length makes no step, so unit() gets no zero here.
        for (float along = 0; along < length(way); along += every) {
            const Vec2 p = line[k - 1] + unit(way) * along;
            const Vec3 middle{p.x, world.ground_base(p.x, p.y) + KERB + hull.y / 2, p.y};
            for (const Hit& hit : physics::overlaps(Solid::box(hull), {turn, middle}, C::L_WORLD | C::L_PROP, 8))
                if (hit.shape && hit.shape->solid.form != Solid::HEIGHTS) {
                    const Vec3 at = hit.shape->world_place().origin;
                    // The same thing is hit at several steps; names and whole metres give the same
                    // text each time, so the set keeps one.
                    found.insert(format("%s/%s at %.0f, %.0f", hit.body->name.c_str(), hit.shape->name.c_str(), double(at.x), double(at.z)));
                }
        }
    }
    return found;
}

// What stands within so many metres of a place, however low it is; empty: nothing.
std::string stands_at(Vec2 place, float room) {
    for (const Dresser::Standing& one : standing) {
        // The place is seen from the thing, at the thing's own height. What lies beyond the half
        // size on each axis gives the distance to its outline, 0 inside: with a half size of 1 by
        // 0.5, a place at 1.9, 0.5 is 0.9 m off.
        const Vec3 off = inverse(one.at) * Vec3{place.x, one.at.origin.y, place.y}, half = one.solid.size * 0.5f;
        if (one.solid.form == Solid::BOX && length(Vec2{std::max(std::abs(off.x) - half.x, 0.0f), std::max(std::abs(off.z) - half.z, 0.0f)}) < room) return one.kind;
    }
    // Breakables are measured from their base point, without their size.
    for (const Breakables::Item& item : Breakables::I->items)
        if (length(xz(item.base) - place) < room) return item.kind;
    return "";
}

// Somebody who walks straight on from there, for so many metres; where he ends.
Vec3 walk(Stage& stage, Vec3 from, Vec3 way, float far) {
    Body* const somebody = stage.top()->add<Body>("Somebody");
    somebody->layer = 0;
    // The capsule is lifted by half its height, so the body's position is where the soles are,
    // both in what is passed in and in what comes back.
    somebody->add_shape("", Solid::capsule(0.35f, 1.8f), UP * 0.9f);
    somebody->position = from;
    float fall = 0;
    // As many ticks as the way takes at 3 m/s when nothing hinders, 120 for 6 m. Who is held up
    // ends short of it, and that is what the callers measure.
    for (int tick = 0; tick < int(far / 3 * 60); ++tick) {
        const Moved moved = somebody->walk(unit(way) * 3 - UP * fall, 1 / 60.0f);
        // The speed of falling grows tick by tick and starts anew on a floor, so that he follows
        // the ground down as well.
        fall = moved.on_floor ? 0 : fall + 9.8f / 60;
    }
    const Vec3 end = somebody->position;
    somebody->retire();
    return end;
}

}  // namespace

TEST(Dressing, ThingsStandWherePeopleWouldPutThem) {
    Stage stage;
    // Has to be in the list before the build and behind all other passes. It is taken out again
    // because the list belongs to all worlds.
    World::passes.push_back({"look", look});
    World* const world = stage.top()->add<World>("World");
    ASSERT_TRUE(world->_build_procedural());
    World::passes.pop_back();
    // An empty list would pass the loop below without a word.
    ASSERT_GT(standing.size(), 500u);
    int faults = 0;
    for (const Dresser::Standing& one : standing) {
        if (one.solid.form != Solid::BOX || one.kind == "lifeguard towers") continue;        // those stand on legs
        const std::string why = fault(*world, one);
        // All faults are counted, but the first 30 alone are written out.
        if (!why.empty() && ++faults <= 30) ADD_FAILURE() << one.kind << " at " << one.at.origin.x << ", " << one.at.origin.z << " stands " << why;
    }
    EXPECT_EQ(faults, 0);

    std::set<std::string> blocked;
    for (int edge = 0; edge < int(world->edges.size()); ++edge)
        for (const int dir : {0, 1}) {
            const std::vector<Vec2>& lane = world->lane(edge, dir);
            blocked.merge(in_the_way(*world, lane, {1.9f, 1.3f, 4.4f}, 1.5f));
            // Where the lane ends, the turns into the other streets are tested too. A lane that
            // leaves the junction has direction 0 if the street's a is this junction, otherwise 1.
            const int junction = world->lane_end_node(edge, dir);
            for (const int next : world->adj[size_t(junction)])
                if (next != edge) blocked.merge(in_the_way(*world, World::turn_curve(lane, world->lane(next, world->edges[size_t(next)].a == junction ? 0 : 1)), {1.9f, 1.3f, 4.4f}, 1.5f));
        }
    for (const std::string& what : blocked) ADD_FAILURE() << "no car gets past " << what;
    blocked.clear();
    // By value: the closing point is added to a copy, and the world's path stays as it is.
    for (std::vector<Vec2> path : world->ped_paths) {
        path.push_back(path.front());
        blocked.merge(in_the_way(*world, path, {0.55f, 1.4f, 0.3f}, 0.4f));
    }
    for (const std::string& what : blocked) ADD_FAILURE() << "a walk leads into " << what;

    for (const auto& garage : world->specials) {
        if (garage.type != "garage") continue;
        // From the pad backwards, against its heading, up to the street. The loop ends at a road
        // and nowhere else, so each garage needs one behind it.
        for (Vec2 at = xz(garage.pad), back = -xz(C::fwd(garage.pad_h)); !world->is_road(at.x, at.y); at += back)
            EXPECT_EQ(stands_at(at, 1.3f), "") << "nobody drives into " << garage.title;
    }
    for (const auto& [district, middle] : world->district_labels)
        EXPECT_EQ(stands_at(xz(world->free_ground({middle.x, 0, middle.y}, 40, true)), 1.3f), "") << "where missions begin in " << district;

    for (int k = 0; k < 4; ++k)
        if (RaceCourse race; race.lay(*world, k))
            for (const float on : {0.0f, 20.0f, 40.0f, 55.0f}) {
                // The point of the lane that lies so many metres on from the first slot. At 0 the
                // race's own position is taken instead, with a wider circle.
                const Vec2 at = race.lane[size_t(race.at(race.lcum[size_t(race.slots[0].first)] + on))];
                for (const int i : Breakables::I->near(on > 0 ? Vec3{at.x, race.pos.y, at.y} : race.pos, on > 0 ? 5.0f : 8.5f)) {
                    const std::string& kind = Breakables::I->items[size_t(i)].kind;
                    EXPECT_TRUE(kind != "Planter" && kind != "Bin" && kind != "Hydrant") << kind << " in the way " << on << " m behind the start of race " << k;
                }
            }

    int carry = 0;                               // where the cloth hangs, over the heads of those who walk below
    for (const Layout::Awning& awning : world->L.awnings) {
        const Vec2 p = awning.p + xz(C::fwd(awning.a)) * 0.7f;
        const float ground = world->ground_base(p.x, p.y);
        // The ray falls from 3.4 m to 0.5 m above the ground; a hit above 2.3 m is cloth, a lower
        // one is something else.
        const Hit cloth = physics::ray({p.x, ground + 3.4f, p.y}, {p.x, ground + 0.5f, p.y}, C::L_WORLD);
        carry += cloth && cloth.point.y > ground + 2.3f;
    }
    EXPECT_GT(carry, int(world->L.awnings.size()) / 2) << "whoever falls on an awning falls through it";

    for (const Layout::Ramp& ramp : world->ramps)
        for (const float along : {0.1f, 0.35f, 0.6f, 0.85f})
            for (const float across : {-0.45f, 0.0f, 0.45f}) {
                // Shares of length and width, taken from the ramp's middle: on a ramp 10 m long,
                // 0.85 is 3.5 m past it.
                const Vec2 p = ramp.p + ramp.d * ((along - 0.5f) * ramp.len) + right_of(ramp.d) * (across * ramp.wid);
                const Hit planks = physics::ray({p.x, 5, p.y}, {p.x, -2, p.y}, C::L_WORLD);
                EXPECT_NEAR(planks.point.y, world->ground_base(p.x, p.y), 0.03f) << "wheels hang above " << ramp.title;
            }

    int piers = 0, yachts = 0;
    for (const Shape* shape : world->all<Shape>()) {
        if (shape->name != "Pier" || shape->solid.size.z < 15) continue;
        const Transform at = shape->world_place();
        // Begins 11.5 m before the pier's middle and goes 20.5 m, so he should end 9 m beyond it,
        // which the next line asks. Shorter piers were left out above.
        const Vec3 shore = at * Vec3{0, 0.3f, -11.5f}, head = walk(stage, shore + UP * 0.2f, at.basis.z, 20.5f);
        EXPECT_LT(length(level(head - at * Vec3{0, 0, 9})), 1.2f) << "the pier at " << shore.x << ", " << shore.z << " can't be walked to its end";
        EXPECT_NEAR(world->ground_base(head.x, head.z), head.y, 0.08f) << "people know how high it is";
        ++piers;
    }
    for (const Node* stair : scene::all_marked(marks::YACHT_BOARDING)) {
        const Transform yacht = stair->world_place();
        const Vec3 pad = stair->marked(marks::PAD, NOWHERE), deck = walk(stage, pad + UP * 0.05f, -yacht.basis.z, 4.8f);
        EXPECT_NEAR(deck.y - yacht.origin.y, 1.78f, 0.1f) << "nobody gets aboard the yacht at " << pad.x << ", " << pad.z;
        ++yachts;
    }
    const auto& props = Breakables::I->items;
    EXPECT_GE(std::count_if(props.begin(), props.end(), [](const Breakables::Item& item) { return item.kind == "t549:PatioTable"; }), 2 * 7) << "two before every cafe";
    size_t palms = 0, from_the_air = 0;
    for (const Breakables::Item& item : props) palms += item.kind.ends_with("Palm");
    for (const Visual* trees : world->child(distant_trees::NAME)->all<Visual>()) from_the_air += trees->copies.size();
    EXPECT_GT(palms, 1000u);
    EXPECT_GT(from_the_air, palms) << "palms, and the trees of parks: nobody flies over a bald city";
    EXPECT_GT(piers, 10);
    EXPECT_GT(yachts, 8);

    // One distance for all pieces means that board and picture vanish together.
    std::set<float> seen_from;
    for (const Visual* board : world->all<Visual>())
        if (board->name.starts_with("billboard")) seen_from.insert(board->to);
    EXPECT_EQ(seen_from.size(), 1u) << "from afar a billboard's picture hangs in the sky without its board, or the other way round";

    // Without a game the wheel takes it for day; the turning doesn't depend on it.
    ferris_t558* const wheel = ferris_t558::apply(world, nullptr);
    ASSERT_TRUE(wheel);
    const Vec3 below = wheel->world_place().origin + UP * 3;
    // The box reaches from 1 m to 5 m above the wheel's origin.
    EXPECT_TRUE(physics::overlaps(Solid::box({9, 4, 2}), {{}, below}, C::L_WORLD).empty()) << "one walks through below the wheel";
    stage.frame(1 / 60.0f, 120);
    // 120 frames of a 60th are 2 s, a 48th of a turn or about 0.13 rad.
    EXPECT_NEAR(wheel->ang, 2 * 2 * PI / 96, 0.005f) << "a turn in 96 s";
    ASSERT_EQ(wheel->gondolas.size(), 20u);
    for (const Visual* cabin : wheel->gondolas) {
        EXPECT_LT(std::abs(cabin->rotation.z), 0.04f) << "its guests sit upright";
        EXPECT_NEAR(length(cabin->position - wheel->hub), 9.2f, 0.01f);
    }
}

// Benches, loungers, shop doors, corners to play the guitar, and who is there.
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/game.h"
#include "effects/breakables.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"
#include "pedestrians/street_spot.h"
#include "pose/pose_mod.h"

#include "platform/random.h"

#include <algorithm>
#include <limits>
#include <map>

// Each spot is shared between this list and the ped who holds it, so clearing the list or erasing
// a spot does not pull it from under someone who still uses it. A spot's item is an index into
// Breakables::I->items and holds good only while that list keeps its order.
std::vector<std::shared_ptr<StreetSpot>> Ped::SPOTS;

namespace {

constexpr int MUSICIANS = 14;
constexpr int TO_A_DISTRICT = 2;                 // musicians
constexpr float APART = 70;                      // m between two musicians

Vec3 on_ground(const World& world, Vec2 p) { return {p.x, world.ground_base(p.x, p.y), p.y}; }
void add_spot(StreetSpot spot) { Ped::SPOTS.push_back(std::make_shared<StreetSpot>(std::move(spot))); }

bool sells(std::string_view kind) { return kind == "robbery" || kind == "clothes" || kind == "gunmart"; }

// Before the shop, beside the stream of passers-by.
void add_shopkeeper(const World& world, Vec2 door) {
    // Only the points of the paths are measured, not the stretches between them. The starting
    // value of 25 is also the limit: a door with no path point within 25 m gets no shopkeeper.
    Vec2 near;
    float least = 25;
    for (const std::vector<Vec2>& path : world.ped_paths)
        for (const Vec2 point : path)
            if (const float far = length(point - door); far < least) least = far, near = point;
    if (least >= 25) return;
    // From the door towards the passers-by. When the path point all but coincides with the door
    // there is no direction to take, so a fixed one stands in.
    const Vec2 out = least < 0.3f ? Vec2{0, 1} : unit(near - door);
    Vec2 at = near;
    // Tries to step back from the path towards the door, the longest step first. A step that
    // overshoots the door and ends as far behind it is refused: with the path 0.7 m from the door,
    // 1.6 m back ends 0.9 m beyond it and fails, while 1.0 m back ends 0.3 m beyond and passes if
    // one can walk there. When all three fail he stands on the path point itself.
    for (const float back : {1.6f, 1.0f, 0.5f}) {
        const Vec2 c = near - out * back;
        if (!world.is_walkable(c.x, c.y) || length(c - door) >= least) continue;
        at = c;
        break;
    }
    add_spot({.role = "shopkeeper", .pos = on_ground(world, at), .yaw = heading_of(out)});
}

// The index goes into every spot that depends on the item, so that take_spot and _hold_role can
// tell when it has been broken.
void add_seats(const Breakables::Item& item, int index) {
    const Vec3 x = unit(item.mxf.basis.x), f = unit(level(item.mxf.basis.z)), at = item.mxf.origin;
    if (item.key == "Bench" || item.key == "t549:BenchPark") {
        // Three benches in ten get two sitters, 0.9 m apart. The others get one, up to 0.4 m from
        // the middle.
        const bool two = luck.uniform() < 0.3f;
        const float first = two ? -0.45f : luck.uniform(-0.4f, 0.4f);
        add_spot({.role = "bench", .pos = at + x * first + f * 0.05f, .yaw = heading_of(f), .item = index});
        if (two) add_spot({.role = "bench", .pos = at + x * 0.45f + f * 0.05f, .yaw = heading_of(f), .item = index});
    } else if (item.key == "t549:PatioChair") {  // at a cafe
        add_spot({.role = "bench", .pos = at + f * 0.03f, .yaw = heading_of(f), .item = index});
    } else if (item.key == "t549:HotDogCart") {  // its owner, behind it
        // Marked as fixed, so that _shop_orient does not look for a wall and move him away from
        // his cart.
        add_spot({.role = "shopkeeper", .pos = at - f * 0.95f, .yaw = heading_of(f), .fixed = true});
    } else if (item.kind == "Lounger") {
        // Height of the lying surface: the top of the item's own box, scaled, and 0.55 of that. A
        // top at 0.8 with scale 1 gives 0.44 m, and he is put 0.1 m above it. A box that does not
        // rise above its origin counts as 0.3 m. The place lies off the middle because stay_at
        // tips him by a quarter turn there.
        const float high = item.ab.low.y + item.ab.size.y, top = high > 0 ? high * scale_of(item.mxf.basis).y * 0.55f : 0.3f;
        add_spot({.role = "sunbather", .pos = at - f * 0.85f + UP * (top + 0.1f), .yaw = heading_of(-f), .item = index});
    }
}

// Looks 4 m to both sides along each map axis, whatever the direction of the way. Grass on one
// side only is not enough.
bool in_park(const World& world, Vec2 p) {       // lawns on both sides of the way
    constexpr float ASIDE = 4;                   // m
    const auto lawn = [&](Vec2 way) { return world.flag(p.x + way.x, p.y + way.y) & World::F_GRASS; };
    return (lawn({ASIDE, 0}) && lawn({-ASIDE, 0})) || (lawn({0, ASIDE}) && lawn({0, -ASIDE}));
}

// Where most people pass: shops around, or the sea. And in the parks.
void add_musicians(const World& world) {
    struct Corner { StreetSpot spot; float busy; };
    std::vector<Corner> corners;
    std::map<std::pair<int, int>, int> shops;    // by 32 m cells
    // Rounded down rather than towards zero, or x = -5 and x = 5 would share cell 0 and the cells
    // around the origin would be twice as wide.
    const auto cell = [](Vec2 p) { return std::pair{int(std::floor(p.x / 32)), int(std::floor(p.y / 32))}; };
    for (const Layout::Store& store : world.L.stores) ++shops[cell(store.p)];
    // Searches the cell of the point and the eight around it, so every shop within 32 m on both
    // axes is found, and some up to nearly 64 m away.
    const auto shops_around = [&](Vec2 p) {
        for (const float x : {-32.0f, 0.0f, 32.0f})
            for (const float y : {-32.0f, 0.0f, 32.0f})
                if (shops.contains(cell(p + Vec2{x, y}))) return true;
        return false;
    };
    for (const std::vector<Vec2>& path : world.ped_paths)
        for (size_t i = size_t(luck.whole(0, 7)); i + 1 < path.size(); i += 8) {
            const Vec2 a = path[i], b = path[i + 1], way = b - a, n = unit(right_of(way));
            if (path.size() < 4 || length(way) < 3 || Ped::gangland(world.district_at(a.x, a.y))) continue;
            for (const float s : {1.0f, -1.0f}) {
                // He stands 1.6 m beside the middle of the stretch, and half a metre more behind
                // him must be free and off the road too. The right side is tried first, and the
                // first side that passes is the only one kept.
                const Vec2 q = lerp(a, b, 0.5f) + n * (s * 1.6f), behind = q + n * (s * 0.5f);
                if (!world.is_walkable(q.x, q.y) || !world.is_walkable(behind.x, behind.y) || world.is_road(q.x, q.y) || world.is_road(behind.x, behind.y)) continue;
                const auto here = shops.find(cell(a));
                // Score of a corner: shops in its own cell, 1.5 near the sea, 3 in a park with
                // shops around, and a little luck. Two shops by the sea make 3.5 and a park with
                // shops only in the next cells makes 3, so luck can still swap those two.
                const float busy = float(here == shops.end() ? 0 : here->second) + (world.sea_dist(q.x, q.y) < 60 ? 1.5f : 0) + (in_park(world, a) && shops_around(a) ? 3 : 0) + luck.uniform();
                corners.push_back({{.role = "musician", .pos = on_ground(world, q), .yaw = heading_of(n * -s)}, busy});
                break;
            }
        }
    // Busiest first, because the loop below takes corners greedily and a corner once taken shuts
    // out all others within 70 m.
    std::stable_sort(corners.begin(), corners.end(), [](const Corner& a, const Corner& b) { return a.busy > b.busy; });
    PedRoute nav(world);
    std::vector<Vec3> taken;
    std::map<std::string, int> there;            // by district
    for (const Corner& corner : corners) {
        // A reference into the map, so that counting up below is remembered for the next corner of
        // this district. A district seen for the first time starts at 0.
        int& here = there[world.district_at(corner.spot.pos.x, corner.spot.pos.z)];
        const auto hears = [&](Vec3 other) { return length(other - corner.spot.pos) < APART; };
        if (int(taken.size()) >= MUSICIANS || here >= TO_A_DISTRICT || std::any_of(taken.begin(), taken.end(), hears) || !nav.clear(xz(corner.spot.pos))) continue;
        taken.push_back(corner.spot.pos);
        ++here;
        add_spot(corner.spot);
    }
}

}  // namespace

// Throws away the old spots and makes all of them anew. Breakables must already be filled, or
// there will be no benches, loungers or carts, and items that are broken by now get no spot.
void Ped::build_spots(const World& world) {
    SPOTS.clear();
    for (const SpecialPlace& shop : world.specials)
        if (sells(shop.type)) add_shopkeeper(world, xz(shop.door));
    for (const Layout::Icon& shop : world.icons)
        if (sells(shop.kind)) add_shopkeeper(world, xz(shop.pos));
    if (Breakables::I)
        for (size_t i = 0; i < Breakables::I->items.size(); ++i)
            if (!Breakables::I->items[i].broken) add_seats(Breakables::I->items[i], int(i));
    add_musicians(world);
}

// Looks for a free spot between least and most metres from the given point, and allowed may refuse
// places. Returns false and leaves him where he was if there is none, though unusable benches may
// have been dropped from SPOTS on the way.
bool Ped::take_spot(float least, float most, Vec3 from, const std::function<bool(Vec3)>& allowed) {
    if (jogger) return false;
    std::map<std::string_view, std::vector<std::shared_ptr<StreetSpot>>> free;
    for (const auto& place : SPOTS) {
        const float far = length(place->pos - from);
        if (place->taken || far < least || far > most || (allowed && !allowed(place->pos))) continue;
        if (place->item >= 0 && Breakables::I && Breakables::I->items[size_t(place->item)].broken) continue;
        static const Solid chest = Solid::sphere(0.3f);
        if (!physics::overlaps(chest, {{}, place->pos + UP * 0.95f}, C::L_CAR, 1).empty()) continue;       // a wreck has come to rest there
        free[place->role].push_back(place);
    }
    std::shared_ptr<StreetSpot> chosen;
    while (!chosen) {
        if (free.empty()) return false;
        const auto role = std::next(free.begin(), luck.whole(0, int(free.size()) - 1));      // each role alike, or nobody would play the guitar beside all those loungers
        // The role is drawn before the place, so with thirty loungers and one guitar corner free,
        // the corner still has an even chance.
        chosen = luck.pick(role->second);
        // Each pass either settles on a place or takes it out of the draw, so the loop ends. A
        // place refused by meets_double stays in SPOTS for another time, but a bench without a way
        // back is erased for everyone until the next build_spots.
        const bool alone = !meets_double(chosen->pos);
        if (alone && _leads_back(*chosen)) break;
        if (alone) std::erase(SPOTS, chosen);
        std::erase(role->second, chosen);
        if (role->second.empty()) free.erase(role);
        chosen = nullptr;
    }
    stay_at(chosen);
    return true;
}

// Puts him on the spot at once, without walking there. The old role must be left first:
// _leave_role frees the former spot, empties street_role and moves him, and would undo all that
// follows.
void Ped::stay_at(const std::shared_ptr<StreetSpot>& place) {
    _leave_role();
    spot = place;
    spot->taken = this;
    street_role = spot->role;
    _clear_act(true);
    flee = pause_t = 0;
    chat_with = {};
    spd = 0;
    position = spot->pos;
    _face(spot->yaw);
    if (street_role == "shopkeeper") _set_act("crossed");
    if (street_role == "bench") _set_act("sit");
    if (street_role == "musician") _set_act("strum"), _ensure_prop("guitar");
    if (street_role == "sunbather") _set_act("lie"), rotation.x = -PI / 2;
    if (street_role == "waiting") _set_act("wave");
    // Full weight from the first frame, or he would be seen blending from standing into sitting as
    // he appears.
    if (hum && hum->pose) hum->pose->act = act, hum->pose->act_w = 1;
    _act_tick(0);
    _show_here();
}

// Some benches stand on a pier from which no straight way leads to a pavement: whoever got up would be stuck there.
bool Ped::_leads_back(StreetSpot& from) {
    // Only a yes is remembered. A no needs no memory, since take_spot then erases the bench.
    if (from.role != "bench" || from.leads_back) return true;
    const Vec2 p = _beside(xz(from.pos), from.yaw);
    const std::vector<WayBack> ways = _ways_back(p);
    return from.leads_back = std::any_of(ways.begin(), ways.end(), [&](const WayBack& way) { return _reaches(p, way); });
}

bool Ped::_seated() const { return spot && spot->item >= 0; }

// Does nothing without a role, so callers need not ask first. Being seated and the old position
// must be read before the spot is let go, because they decide where he stands up.
void Ped::_leave_role() {
    if (street_role.empty()) return;
    const Vec3 was = position;
    const bool seated = _seated();
    // Frees the place only if it is still his.
    if (spot && spot->taken.get() == this) spot->taken = {};
    spot = nullptr;
    street_role.clear();
    // Undoes the tilt that stay_at gives a sunbather.
    rotation = {0, heading, 0};
    if (world && seated) _stand_at(_beside(xz(was), heading));
    else if (world) _stand_at(xz(was));
    // Comes last, as it searches from the position where he now stands.
    if (world) _join_nearest_walk();
}

// From a bench to the front, from a lounger to a side: nobody stands up inside what he sat on.
Vec2 Ped::_beside(Vec2 seat, float yaw) {
    // Tries front, both sides and back at 0.75 m, then the same four farther out. With a table
    // before the chair, a side at 0.75 m comes before the front at 1 m. If all twelve are blocked
    // he gets up on the seat itself.
    for (const float far : {0.75f, 1.0f, 1.3f})
        for (const float by : {0.0f, PI / 2, -PI / 2, PI}) {
            const Vec2 to = seat + xz(C::fwd(yaw + by)) * far;
            if (_route_query().clear(to)) return to;
        }
    return seat;
}

// The walks around, nearest first.
std::vector<Ped::WayBack> Ped::_ways_back(Vec2 p) const {
    std::vector<WayBack> ways;
    for (const std::vector<Vec2>& walk : world->ped_paths) {
        WayBack best{90, nullptr, 0, {}};
        for (size_t k = 0; k < walk.size(); ++k) {
            // The walk is treated as a ring: after the last point comes the first.
            const size_t next = (k + 1) % walk.size();
            const Vec2 a = walk[k] - p, b = walk[next] - p;
            const float far = best.far;          // most of the city is farther, as a glance tells
            // Both ends lie beyond the best distance on the same side, so no point between them
            // can be nearer. With 12 m as the best so far, a stretch from x = 15 to x = 40 is
            // skipped without measuring it.
            if ((a.x > far && b.x > far) || (a.x < -far && b.x < -far) || (a.y > far && b.y > far) || (a.y < -far && b.y < -far)) continue;
            const Vec2 on = nearest_on(walk[k], walk[next], p);
            if (const float far = length(on - p); far < best.far) best = {far, &walk, int(next), on};
        }
        if (best.path) ways.push_back(best);
    }
    std::sort(ways.begin(), ways.end(), [](const WayBack& a, const WayBack& b) { return a.far < b.far; });
    if (ways.size() > 6) ways.resize(6);
    return ways;
}

// Straight on, or round his bench, and not across a street.
bool Ped::_reaches(Vec2 p, const WayBack& way) {
    constexpr float BEHIND_IT = 5;               // m
    if (way.far < 0.1f) return true;
    // Looks for road at every metre of the straight line. The routed detour below is not checked
    // for it, and is tried only for ways shorter than 5 m.
    for (float on = 0; on < way.far; on += 1)
        if (const Vec2 at = lerp(p, way.on, on / way.far); world->is_road(at.x, at.y)) return false;
    PedRoute& nav = _route_query();
    return nav.segment(p, way.on) || (way.far < BEHIND_IT && !nav.route(p, way.on, *way.path).empty());
}

// He walks on along the nearest pavement that he can reach, and stays on that one.
void Ped::_join_nearest_walk() {
    // If no way can be reached he takes the nearest all the same. With no walk within 90 m he
    // keeps his old path.
    const Vec2 p = xz(position);
    const std::vector<WayBack> ways = _ways_back(p);
    const auto reached = std::find_if(ways.begin(), ways.end(), [&](const WayBack& way) { return _reaches(p, way); });
    if (ways.empty()) return;
    const WayBack& way = reached == ways.end() ? ways.front() : *reached;
    _reset_route();
    path = *way.path;
    idx = _nav_idx = way.next;
    _nav_points = {way.on};                      // first onto it, then along
}

// On duty he stays where he is. A shopkeeper looks at the player, and so does whoever waits for him.
bool Ped::_hold_role(Game* game, float dt) {
    constexpr float DAZED = 2;                   // s on the ground
    spd = 0;
    if (_seated() && Breakables::I && Breakables::I->items[size_t(spot->item)].broken) {
        // The body's place is kept across _flee_from and put back, so that the fall begins where
        // he sat. He flees from a point behind his back, which sends him forward.
        const Transform lay = hum->world_place();
        _flee_from(position - C::fwd(heading));
        hum->set_world(lay);
        if (Ragdoll::start(hum, this, UP * 0.5f, 1)) rag_up_t = DAZED;       // what carried him is gone
        return true;
    }
    const bool waits = street_role == "waiting";
    if ((street_role != "shopkeeper" && !waits) || !spot) return true;
    if (waits && _follows_spot(dt)) return true;
    if (!spot->fixed) _shop_orient();
    const Vec3 to = game ? game->player_world_pos() - position : Vec3{};
    // Whoever waits looks at a player within 40 m while he waves, a shopkeeper at one within 6 m.
    // Otherwise they turn back to the yaw of the spot.
    const bool greets = game && (waits ? act == "wave" && length(to) < 40 : length(to) < 6);
    _turn_to(greets ? heading_of(to) : spot->yaw, waits ? 6.0f : 2.0f, dt);
    return true;
}

// He is wanted somewhere else now.
bool Ped::_follows_spot(float dt) {
    const Vec2 p = xz(position), way = xz(spot->pos) - p;
    if (length(way) < 0.1f) return false;
    spd = spot->pace;
    _turn_to(heading_of(way), 10, dt);
    _stand_at(_route_query().step(p, xz(spot->pos), spd * dt));
    return true;
}

// With his back to the wall of his shop.
void Ped::_shop_orient() {
    // Set before the search, so it runs once for each spot, even when no wall is found.
    spot->fixed = true;
    float least = 5;
    Vec3 at, out;
    const Vec3 eye = position + UP * 1.2f;
    // Twelve rays, 30 degrees apart and 5 m long, at 1.2 m above his feet. The nearest wall wins
    // if one can walk half a metre before it.
    for (int k = 0; k < 12; ++k) {
        const Hit wall = physics::ray(eye, eye + C::fwd(float(k) * PI / 6) * 5, C::L_WORLD);
        const float far = length(wall.point - eye);
        // Leaves out floors, roofs and slopes: a normal with y = 0.3 belongs to a face that leans
        // about 17 degrees from upright.
        if (!wall || std::abs(wall.normal.y) > 0.3f || far >= least) continue;
        const Vec3 n = unit(level(wall.normal)), p = wall.point + n * 0.5f;
        if (world->is_walkable(p.x, p.z)) least = far, at = p, out = n;
    }
    if (least < 5) {
        _stand_at(xz(at));
        _face(heading_of(out));
    }
    spot->yaw = heading;
}

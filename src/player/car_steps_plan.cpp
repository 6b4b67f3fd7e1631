/*
 * Works out, before the first step, what one body needs to get into or out of one car: where seat,
 * sill, handle and door edge are, how far he bends, which way he walks and how long it lasts. Each
 * plan method stops what runs, fills _plan from _measure, and only then asks _on_door or _frame,
 * as these read _plan. An entry goes on through _plan_way, which has _way_round offer paths and
 * _free test them; an exit settles where he ends. _doing is set last, when the plan has succeeded.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/marks.h"
#include "player/car_door.h"
#include "player/car_steps.h"
#include "player/player.h"
#include "vehicles/car_art.h"
#include "vehicles/car_kinds.h"

#include "platform/run.h"

#include <algorithm>

// Measures a car for one body, and finds the way to its door.

namespace {

constexpr float MARGIN = 0.55f, SQUEEZED = 0.35f;            // m kept from the car on the way round it, and where that is too narrow
constexpr float PACE = 1.45f, LONGEST_WALK = 3;  // m/s at its best; s: round the whole car he runs
constexpr float HIGHEST_SEAT = 0.8f;             // m: into higher ones one climbs

// The steps between neighbours are added up, so a path of one point or none is 0 m long.
float length_of(const std::vector<Vec3>& path) {
    float sum = 0;
    for (size_t i = 1; i < path.size(); ++i) sum += length(path[i] - path[i - 1]);
    return sum;
}

}  // namespace

bool CarSteps::serves(const Car& car) {
    // The environment is asked once, at the first call; a later change has no effect on a running
    // game.
    static const bool old = run::env_set("T566_OLDENT");
    const CarKind* const kind = car_kind(car.kind);
    return !old && kind && kind->family == Family::ROAD && kind->seat_y < HIGHEST_SEAT;
}

CarSteps::Plan CarSteps::_measure(Car& car) const {
    Plan p;
    for (const CarHull& hull : car_hulls(car.kind)) {
        // Measured from the middle of the hull. Corner points may rise above half its size, and
        // then the highest one counts.
        float high = hull.solid.size.y / 2;
        if (hull.solid.points)
            for (const Vec3 corner : *hull.solid.points) high = std::max(high, corner.y);
        if (hull.name == "RoadBodyHull") p.bw = hull.solid.size.x / 2, p.hl = hull.solid.size.z / 2, p.belt = hull.at.y + high;
        if (hull.name == "RoadCabHull") p.top = hull.at.y + high;
    }
    Humanoid& body = *he.hum;
    const Transform inside = inverse(car.world_place());
    p.seat = inside * _seat_of(car);
    const float hip = body.marked(marks::HIP, Car::hip_h(body)), seat_hy = p.seat.y + hip - 0.06f;
    const bool tall = seat_hy > 0.6f;
    p.hip_stand = body.marked(marks::HIP_STAND, hip);
    p.seat_hips = {p.seat.x, seat_hy + 0.025f, p.seat.z + 0.02f};

    const Door door(car, 0);
    // The edge that swings. A door's upper corner leans far in with the roof, so only its length counts.
    const float ahead = door.box.low.z + door.box.size.z;
    // Of the two ends of the door's box along z, the one further from the hinge: from -1.1 to 0.1
    // it is -1.1. Without a node the tip is 0, and has_door stays false.
    const Vec3 tip{0, 0, !door.node ? 0 : -door.box.low.z > ahead ? door.box.low.z : ahead};
    p.has_door = length(level(tip)) > 0.3f;
    if (p.has_door) {
        p.hinge = inside * door.at(0).origin, p.shut = inside * door.at(0) * tip;
        float low = 100;
        // With the door fully open, as it is when his legs pass under or beside it.
        for (int i = 0; i < 8; ++i) low = std::min(low, (inside * door.at(1) * door.corner(i)).y);
        p.sill = std::max(0.22f, low);
        p.handle_y = p.belt - 0.08f;
        const Vec3 back = unit(level(p.shut - p.hinge)), out{p.hinge.x < 0 ? -1.0f : 1.0f, 0, 0};
        // He stands 0.3 rad outward from the line of the shut door, 0.45 m beyond its length. A
        // door of 1.1 m puts him 1.55 m from the hinge: about 1.48 m back and 0.46 m out.
        p.handle_p = level(p.hinge) + unit(back * std::cos(0.3f) + out * std::sin(0.3f)) * (length(level(p.shut - p.hinge)) + 0.45f);
        p.handle_p.x = std::max(p.handle_p.x, p.bw + 0.52f);         // room for the arm that swings
    } else {
        p.handle_y = p.belt;
        p.handle_p = {p.bw + 0.55f, 0, p.seat.z - 0.25f};
    }
    // The open door leans over him: he stands and turns where the opening is widest, nearer to its rear edge.
    const float middle = p.has_door ? std::clamp(p.seat.z - 0.08f, p.shut.z + 0.25f, p.shut.z + 0.3f) : p.seat.z, foot_x = p.bw + (tall ? 0.22f : 0.28f);
    p.sill_p = {p.bw + 0.2f, 0, middle};
    p.edge = {std::min(p.seat.x + 0.24f, p.bw - 0.3f), seat_hy + (tall ? 0.14f : 0.06f), (p.seat.z + middle) / 2};
    p.foot_out[0] = {foot_x, 0, middle - 0.12f}, p.foot_out[1] = {foot_x, 0, middle + 0.12f};

    const float spine = body.marked(marks::SPINE, 0.62f) + 0.2f, room = p.top - seat_hy - spine;
    // The cosine of the lean at which his head just clears the roof. With the roof at 1.4, hips at
    // 0.5 and a spine of 0.82 it is 0.81 / 0.82, so about 0.16 rad, and 0.38 with the 0.22 added.
    // From 1 on he fits upright, and the default stays.
    const float upright = std::clamp((p.top - 0.09f - seat_hy) / spine, -1.0f, 1.0f);
    if (upright < 1) p.lean_duck = std::clamp(std::acos(upright) + 0.22f, 0.25f, 0.85f);
    p.curl = std::clamp(0.75f - 1.6f * room, 0.1f, 0.6f);
    p.side_lean = std::clamp(0.6f * room, 0.04f, 0.2f);
    // Needs a kind that car_kind knows; serves() is false for others.
    p.lean_seat = -std::atan(0.27f + car_kind(car.kind)->recline);
    return p;
}

// `along` from the hinge to the far edge, `off` m out of the metal, with the door open from 0 to 1.
Vec3 CarSteps::_on_door(float open, float along, float y, float off) const {
    // Only the level part of the door turns about the hinge, so the height is simply the `y` asked
    // for.
    const Vec3 leaf = basis(Vec3{0, -Car::DOOR_SWING * std::clamp(open, 0.0f, 1.0f), 0}) * level(_plan.shut - _plan.hinge);
    Vec3 n = unit(cross(UP, leaf));
    // The cross product may point into the car; it is flipped to the side on which the hinge lies.
    if (n.x * (_plan.hinge.x < -0.01f ? -1.0f : 1.0f) < 0) n = -n;
    const Vec3 at = _plan.hinge + leaf * along + n * off;
    return {at.x, y, at.z};
}

Transform CarSteps::_frame(const Car& car) const {
    Transform place = car.world_place();
    // Turning one axis round makes this a mirror, not a rotation: a point at x = 1 then lies 1 m
    // to the car's right. So the left door's measures serve for the right one.
    if (_plan.far_door) place.basis.x = -place.basis.x;
    return place;
}

// Nothing stands between two places beside the car, nor is there water.
bool CarSteps::_free(const Car& car, Vec3 a, Vec3 b) const {
    const Transform place = _frame(car);
    Vec3 from = place * a, to = place * b;
    from.y = _ground(from), to.y = _ground(to);
    // Pieces are counted by rounding down: 1.9 m gives 4 of 0.475 m. The start itself is not
    // tested, only the points after it.
    const int pieces = std::max(1, int(length(to - from) / 0.4f));
    for (int i = 1; i <= pieces; ++i) {
        const Vec3 at = lerp(from, to, float(i) / float(pieces));
        if (!he.world->is_walkable(at.x, at.z)) return false;
    }
    const Transform chest{{}, from + UP};
    // He and this car are left out of the sweep, so it does not notice a way through the car. The
    // corners chosen in _way_round have to lead past it.
    return !physics::sweep(Solid::capsule(0.24f, 1.2f), chest, to - from, C::L_WORLD | C::L_CAR | C::L_PROP, {&he, &car});
}

// Straight to the handle where nothing is in the way, else round the nearer free end. Empty: there is none.
std::vector<Vec3> CarSteps::_way_round(const Car& car, Vec3 from, float margin, bool anyhow) const {
    const Plan& p = _plan;
    const auto walks = [&](const std::vector<Vec3>& way) {
        // With `anyhow` nothing is tested, and the shortest way offered wins.
        for (size_t i = 1; i < way.size() && !anyhow; ++i)
            if (!_free(car, way[i - 1], way[i])) return false;
        return true;
    };
    std::vector<Vec3> best;
    const auto offer = [&](std::vector<Vec3> way) {
        way.push_back(p.handle_p);
        // The length is compared first, so the costly sweeps are spared for a way that would lose
        // anyway.
        if ((best.empty() || length_of(way) < length_of(best)) && walks(way)) best = std::move(way);
    };
    if (from.x >= p.bw + 0.1f) offer({from});
    if (!best.empty()) return best;
    for (const float end : {from.z >= 0 ? 1.0f : -1.0f, from.z >= 0 ? -1.0f : 1.0f}) {
        std::vector<Vec3> way{from};
        // The corners lie `margin` outside the car: with bw 0.9, hl 2.3 and 0.55 they are at x
        // 1.45 and z 2.85, to either side.
        const float beyond = end * (p.hl + margin);
        const bool from_other_end = std::abs(from.x) < p.bw + 0.1f && from.z * end < 0;
        if (from_other_end) way.push_back({-p.bw - margin, 0, -beyond});         // not lengthwise through the car
        if (from_other_end || from.x < -p.bw - 0.1f) way.push_back({-p.bw - margin, 0, beyond});
        way.push_back({p.bw + margin, 0, beyond});
        offer(std::move(way));
    }
    return best;
}

bool CarSteps::_plan_way(const Car& car, bool anyhow) {
    // The last bit, from handle to sill, is the same for all paths, so it is tested once, before
    // any of them.
    if (!anyhow && !_free(car, _plan.handle_p, _plan.sill_p)) return false;
    const Vec3 from = level(inverse(_frame(car)) * he.position);
    _plan.path = _way_round(car, from, MARGIN, anyhow);
    if (_plan.path.empty()) _plan.path = _way_round(car, from, SQUEEZED, false);
    if (_plan.path.empty()) return false;
    _plan.far = length_of(_plan.path);
    // A way of 1.45 m takes 1.5 s, two thirds of PACE on average. From 2.9 m on the time stays at
    // 3 s, and he goes faster instead.
    _plan.walks = _plan.far < 0.12f ? 0.3f : std::clamp(1.5f * _plan.far / PACE, 0.45f, LONGEST_WALK);
    _plan.lasts = _plan.walks + ALL;
    _doing = ENTERS;
    return true;
}

bool CarSteps::plan_entry(Car& car, bool anyhow) {
    stop();
    _plan = _measure(car);
    // The handle is taken at 88 % of the door's length, and he faces it from where he stands.
    // Without a door he keeps the default heading, straight at the car.
    const Vec3 handle = _plan.has_door ? _on_door(0, 0.88f, 0, 0) : _plan.sill_p;
    if (_plan.has_door) _plan.h_handle = heading_of(handle - _plan.handle_p);
    return _plan_way(car, anyhow);
}

bool CarSteps::plan_far_entry(Car& car, const Transform& stand) {
    stop();
    _plan = _measure(car);
    // Has to be set before _frame is asked, or `stand` would be converted without the mirror and
    // land on the driver's side.
    _plan.far_door = true;
    const Transform inside = inverse(_frame(car));
    _plan.sill_p = level(inside * stand.origin);
    _plan.h_sill = heading_of(inside.basis * stand.basis.z);
    const Vec3 handle = _plan.has_door ? _on_door(0, 0.88f, 0, 0) : _plan.sill_p;
    if (_plan.has_door) _plan.h_handle = heading_of(handle - _plan.handle_p);
    return _plan_way(car, false);
}

bool CarSteps::plan_exit(Car& car, Vec3 spot) {
    stop();
    _plan = _measure(car);
    const Vec3 handle = _plan.has_door ? _on_door(0, 0.88f, 0, 0) : _plan.sill_p;
    if (_plan.has_door) _plan.h_handle = heading_of(handle - _plan.handle_p);
    const Transform place = car.world_place();
    const Vec3 to = level(inverse(place) * spot), at_handle = place * _plan.handle_p;
    // The spot must be at least 0.1 m outside the car's side and within 2.2 m of the seat
    // lengthwise.
    if (to.x < _plan.bw + 0.1f || std::abs(to.z - _plan.seat.z) > 2.2f) return false;
    const float ground = _ground(at_handle);
    const Transform chest{{}, {at_handle.x, ground + 1, at_handle.z}};
    // He ends at the handle only if he can stand there: ground he may walk on, less than 0.3 m
    // above or below the spot, room for his chest, and a free way from the sill.
    const bool clear = he.world->is_walkable(at_handle.x, at_handle.z) && std::abs(ground - spot.y) < 0.3f &&
                       physics::overlaps(Solid::sphere(0.3f), chest, C::L_WORLD | C::L_CAR, 1, {&he, &car}).empty() && _free(car, _plan.sill_p, _plan.handle_p);
    _plan.out_p = clear ? _plan.handle_p : to;
    _plan.hand_close = clear && _plan.has_door;
    const Vec3 way = _plan.out_p - _plan.sill_p;
    _plan.t4 = std::clamp(length(way) / 1.4f, 0.45f, 1.4f);
    // At the handle he faces the door to shut it. Otherwise he looks where he has walked, or
    // straight away from the car if that was 0.3 m or less, too short to give a direction.
    _plan.h_out = clear ? _plan.h_handle : length(way) > 0.3f ? heading_of(way) : PI / 2;
    _plan.lasts = OUTSIDE + _plan.t4 + LAST;
    _doing = LEAVES;
    return true;
}

Vec3 CarSteps::ends(const Car& car) const {
    const Vec3 at = car.world_place() * _plan.out_p;
    return {at.x, _ground(at), at.z};
}

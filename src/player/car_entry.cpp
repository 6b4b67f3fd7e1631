/*
 * Takes the player from the street into a vehicle and back, on two timers that count down, enter_t
 * and exit_t. enter_car() chooses the door and starts the first; _ride() passes each step to
 * _enter_step() until it has run out, and from then on keeps him on the seat. exit_car() decides
 * how he may leave and starts the second, which _exit_step() follows until _stand_up() puts him on
 * his feet. Where CarSteps has a plan, _steps moves him; otherwise he is blended between fixed
 * places, by the vehicle's family. On the way he collides with nothing, so whatever ends an exit
 * must make him solid again.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/boom.h"
#include "frontend/hud.h"
#include "player/car_door.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/car_harm.h"
#include "vehicles/car_kinds.h"

#include "platform/run.h"

#include <algorithm>

// Getting in and getting out.

namespace {

// These hold where CarSteps has planned nothing. Onto a motorbike it takes 1.85 * 1.5 = 2.775 s.
constexpr float ENTER_T = 1.85f, EXIT_T = 0.55f;             // s
constexpr float MOUNT = 1.5f;                    // times longer onto a motorbike
constexpr float AT_DOOR = 0.28f;                 // of the time: now he stands in the open one
constexpr float OFF_TANK = 0.9f, TANK_SIDE = 1.8f;           // s out of its hatch; m that he rises on the way, or he would go through its side
constexpr const char* DUCKED = "mx_crouch_idle";

float step01(float v) { return smoothstep(0, 1, v); }

// The door opens before the body passes, and shuts behind it.
float door_at(float k) { return smoothstep(0.04f, 0.18f, k) * (1 - smoothstep(0.88f, 1.0f, k)); }

Transform facing(Vec3 at, float heading) { return {basis(Vec3{0, heading, 0}), at}; }

// The driver's door seen from above, in the vehicle's own space: its hinge, and its far edge when open and when shut.
struct Leaf { Vec2 hinge, open, shut; float top = 0; bool found = false; };

// The door's own origin is its hinge, so the box corner farthest from it, seen from above, is the
// free edge. In the Vec2s made here, y is the vehicle's z.
Leaf leaf_of(const Car& car, int side) {
    const Door door(car, side);
    if (!door.node) return {};
    Vec3 tip;
    for (int i = 0; i < 8; ++i)
        if (length(level(door.corner(i))) > length(level(tip))) tip = door.corner(i);
    // Too short to be in anybody's way. found stays false, and the callers do without a leaf.
    if (length(level(tip)) <= 0.3f) return {};
    const Transform inside = inverse(car.world_place());
    const auto above = [&](float open, Vec3 p) {
        const Vec3 at = inside * door.at(open) * p;
        return xz(at);
    };
    // top starts far below, so that the first corner of the open door replaces it.
    Leaf leaf{above(0, {}), above(1, level(tip)), above(0, level(tip)), -100, true};
    for (int i = 0; i < 8; ++i) leaf.top = std::max(leaf.top, (inside * door.at(1) * door.corner(i)).y);
    return leaf;
}

float from_line(Vec2 p, Vec2 a, Vec2 b) {
    const Vec2 way = b - a;
    // Held to 0 to 1, so this is the distance to the stretch from a to b and not to the endless
    // line. If both ends coincide, k is 0, or it would divide by zero.
    const float k = dot(way, way) < 1e-6f ? 0 : std::clamp(dot(p - a, way) / dot(way, way), 0.0f, 1.0f);
    return length(p - (a + way * k));
}

// Each line must have the other's ends on opposite sides. A mere touch gives a product of 0 and
// doesn't count.
bool cross_each_other(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    const auto side = [](Vec2 from, Vec2 to, Vec2 p) { return (to.x - from.x) * (p.y - from.y) - (to.y - from.y) * (p.x - from.x); };
    return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

}  // namespace

// Off, nothing finds him and he runs into nothing, so he can pass through the vehicle's body.
void Player::_solid(bool on) {
    layer = on ? C::L_CHAR : 0;
    mask = on ? C::SOLID : 0;
}

// On his way in, but not on the seat yet. exit_car() asks this to leave him where he stands.
bool Player::at_door() const { return enter_t > 0 && !hum->pose->sitting; }

void Player::enter_car(Car* vehicle) {
    if (!vehicle) return;
    if (swim_t >= 0) _leave_water();
    _trigger_left = _bail_t = 0;
    _end_stunts();                               // or a leap goes on where it began once he gets out
    car = vehicle;
    enter_dur = ENTER_T * (car_kind(vehicle->kind)->family == Family::TWO_WHEELS ? MOUNT : 1);
    hum->unmark(marks::SEAT_SLIDE);                      // another car, another seat
    door_side = 0;
    vehicle->ensure_road_detail();
    // First the driver's door, then the other one, and at last the driver's door by force.
    if (!game->shot_mode && CarSteps::serves(*vehicle)) {
        if (!_steps.plan_entry(*vehicle)) {
            // Set before the call below, because _enter_stand_xf() looks up the door by door_side.
            door_side = 1;
            if (!_steps.plan_far_entry(*vehicle, _enter_stand_xf(*vehicle, vehicle->seat_for(*hum).origin))) {
                door_side = 0;                   // boxed in: over whatever that is, but not through the car
                _steps.plan_entry(*vehicle, true);
            }
        }
        // Replaces the fixed time. enter_t must be set from it afterwards, since progress is 1 -
        // enter_t / enter_dur.
        enter_dur = _steps.lasts();
    }
    enter_t = enter_dur;
    exit_t = 0;
    // Where he stands now: the blends to the door or the saddle begin here.
    _enter_from = world_place();
    vehicle->mode = "player";
    vehicle->driver = this;
    vehicle->coast_t = 0;
    _solid(false);
    aiming = false;
    hum->set_weapon("none");
    hum->strafe = false;
    hum->speed = 0;
    hum->position = hum->rotation = {};
    hum->pose->reload_k = -1;
    hum->pose->sitting = false;
    hum->pose->sit_k = 0;
    _reload_vis = 0;
    if (vehicle->kind == "heli" && game->hud && !game->shot_mode)
        game->hud->note(by_touch ? "HELICOPTER: UP / DOWN buttons, stick – fly and turn" : "HELICOPTER: Space / W – lift off, Shift / Ctrl – down, W/S – fly, A/D – turn, Q/E – strafe", 7);
    // In shot mode he sits at once. With enter_t at 0, the next _ride() goes straight to the seat.
    if (!game->shot_mode) return;
    enter_t = 0;
    hum->pose->sitting = true;
    hum->pose->sit_k = 1;
}

Transform Player::_enter_stand_xf(const Car& vehicle, Vec3 seat) const {
    const Transform place = vehicle.world_place();
    const Vec3 door = vehicle.entry_xf(door_side).origin, out = level(door - vehicle.position);
    // 0.62 m outwards from the door. If the door lies almost over the vehicle's middle, there is
    // no outward direction, and its left serves instead.
    Vec3 at = door + (length(out) < 0.08f ? -vehicle.right() : unit(out)) * 0.62f;
    if (const Leaf leaf = leaf_of(vehicle, door_side); leaf.found) {
        const Vec3 local = inverse(place) * at;
        const float back = leaf.shut.y < leaf.hinge.y ? -1.0f : 1.0f;
        // With a leaf known, he stands 0.45 m outside the hinge and 68% of the way from it to the
        // shut edge. With the hinge at z 0.9 and the edge at -0.1, that is z 0.22.
        Vec2 q = leaf.hinge + Vec2{local.x < -0.05f ? -0.45f : 0.45f, 0.68f * (leaf.shut.y - leaf.hinge.y)};
        // Moves on towards the shut edge by 5 cm at a time, 0.6 m at most, until he is 0.42 m
        // clear of the open door.
        for (int i = 0; i < 12 && from_line(q, leaf.hinge, leaf.open) < 0.42f; ++i) q.y += 0.05f * back;
        at = place * Vec3{q.x, local.y, q.y};
    }
    at.y = world->ground_base(at.x, at.z);
    const Vec3 way = level(seat - at);
    // Right above or below the seat there is no direction to face, so he takes the vehicle's
    // heading.
    return facing(at, length(way) < 0.05f ? vehicle.heading : heading_of(way));
}

// Gives one point to walk round by, or NOWHERE if the straight way is free. It reckons with the
// door wide open, however far it is open now.
Vec3 Player::_enter_waypoint(const Car& vehicle, Vec3 stand) const {
    const Transform place = vehicle.world_place(), inside = inverse(place);
    const Vec3 from = inside * _enter_from.origin, to = inside * stand;
    const auto there = [&](Vec2 p) {
        const Vec3 at = place * Vec3{p.x, 0, p.y};
        return Vec3{at.x, world->ground_base(at.x, at.z), at.z};
    };
    if (car_kind(vehicle.kind)->family == Family::TWO_WHEELS) {            // from the wrong side: round the nearer wheel
        // He must cross the middle line, start more than 0.15 m off it and be between the wheels'
        // ends. From z 0.5 he goes round by z 1.55, from -0.5 by -1.55.
        const bool across = from.x * to.x < 0 && std::abs(from.x) > 0.15f && std::abs(from.z) < 1.4f;
        return across ? there({0, from.z >= 0 ? 1.55f : -1.55f}) : NOWHERE;
    }
    const Leaf leaf = leaf_of(vehicle, door_side);
    if (!leaf.found) return NOWHERE;
    const Vec2 a = xz(from), b = xz(to);
    bool in_way = cross_each_other(a, b, leaf.hinge, leaf.open) || from_line(a, leaf.hinge, leaf.open) <= 0.35f;
    // A body is wider than a line, so nine points along the way must keep 0.3 m from the door,
    // even if the way doesn't cross it.
    for (int i = 0; i <= 8 && !in_way; ++i) in_way = from_line(a + (b - a) * (float(i) / 8), leaf.hinge, leaf.open) < 0.3f;
    if (!in_way) return NOWHERE;
    // 0.45 m past the edge of the open door, and 0.35 m along the vehicle towards where he will
    // stand.
    return there(leaf.open + unit(leaf.open - leaf.hinge) * 0.45f + Vec2{0, leaf.shut.y < leaf.hinge.y ? -0.35f : 0.35f});
}

// The left hand rests on the open door's edge, or where the window begins.
void Player::_entry_duck_pose(const Car& vehicle) {
    const Vec3 door = vehicle.entry_xf(door_side).origin, out = unit(level(door - vehicle.position));
    const float ground = world->ground_base(door.x, door.z);
    // Without a leaf the hand goes to about the height of a window's lower edge: a seat at 0.5 m
    // gives 0.86 m above the ground.
    Vec3 hand{door.x, ground + std::clamp(car_kind(vehicle.kind)->seat_y + 0.36f, 0.7f, 1.08f), door.z};
    hand += vehicle.fwd() * 0.22f - out * 0.04f;
    if (const Leaf leaf = leaf_of(vehicle, door_side); leaf.found) {
        const Transform place = vehicle.world_place();
        const Vec2 at = lerp(leaf.hinge, leaf.open, 0.85f), along = unit(leaf.open - leaf.hinge);
        Vec3 normal = place.basis * Vec3{along.y, 0, -along.x};
        // 2 cm above the door, near its edge, but no higher than 1 m above the ground, or he would
        // reach up on a tall vehicle.
        hand = place * Vec3{at.x, leaf.top + 0.02f, at.y};
        hand.y = std::min(hand.y, ground + 1);
        // The normal may point to either side of the door; the hand belongs on his.
        if (dot(normal, position - hand) < 0) normal = -normal;
        hand += normal * 0.06f;
    }
    hum->pose->door_duck = true;
    hum->pose->door_hand = hand;
    hum->pose->stance_max = 0.4f;
    // This runs in each step of the ducking, so the clip is started only if it isn't playing yet.
    if (hum->has_clip(DUCKED) && hum->act_clip != DUCKED) hum->action(DUCKED, 1.55f, 0.12f, 1.7f, 0.1f);
}

// From the sill onto the seat. His hips sink evenly, whatever the clip does with his knees.
Vec3 Player::_sit_down(Vec3 sill, Vec3 seat, float k) {
    const float down = step01(k);
    Vec3 at = lerp(sill, seat, down);
    static const bool plainly = run::env_set("T566_NOENTFIX");
    if (plainly || !hum->pose->sitting || k <= 0) return at;
    const float hips = hum->bone_pos("Hips").y;
    // Zero means not measured yet: the hips' height is taken once, as the start of the sinking.
    // _walk_to_door() sets it back to zero.
    if (_crouch_h == 0) _crouch_h = hips;
    // The height of his feet that brings the hips down evenly: the clip's own hip height is taken
    // off first, and the seat's height takes over as down nears 1.
    const float wanted = lerp(_crouch_h - (hips - position.y), seat.y, down);
    // Kept between two bounds: not above the plain way or the seat, and not more than 0.22 m below
    // the sill at first. Both meet at the seat, so he ends exactly on it.
    at.y = std::max(std::min(wanted, std::max(at.y, seat.y)), lerp(sill.y - 0.22f, seat.y, down));
    return at;
}

void Player::_enter_step(Car& vehicle, float dt) {
    enter_t = std::max(enter_t - dt, 0.0f);
    hum->mark(marks::ENTERING);
    const Family family = car_kind(vehicle.kind)->family;
    if (door_side == 1 && _steps.entering() && enter_t <= CarSteps::INSIDE) {        // from the other door he climbs across
        _steps.stop();
        // The rest is played as the way through a door from AT_DOOR on. With enter_t equal to
        // INSIDE, k is 1 - 0.72 = 0.28, so he doesn't walk up a second time.
        enter_dur = CarSteps::INSIDE / (1 - AT_DOOR);
    }
    const float k = 1 - enter_t / enter_dur;

    if (_steps.entering()) _steps.enter(vehicle, enter_dur - enter_t, dt);
    else if (family == Family::ROAD) _duck_in(vehicle, k);
    else if (family == Family::TWO_WHEELS) _mount(vehicle, k);
    else _climb_in(vehicle, k);

    if (enter_t > 0) return;
    // Only a planned way needs this: _mount() and _duck_in() reach the seat by themselves at k =
    // 1.
    if (_steps.entering()) return _settle(vehicle);
    hum->unmark(marks::ENTERING);
}

// Onto the saddle, round the nearer wheel if he comes from the other side.
void Player::_mount(Car& vehicle, float k) {
    const Transform seat = vehicle.seat_for(*hum), stand = _enter_stand_xf(vehicle, seat.origin);
    const Vec3 wheel = _enter_waypoint(vehicle, stand.origin);
    // The walk is over at k = 1 / 1.7, about 0.59, while the swing onto the saddle begins at 0.45:
    // the two overlap.
    const float walks = step01(std::min(1.0f, 1.7f * k));
    Transform place = blend(_enter_from, stand, walks);
    if (somewhere(wheel)) {
        const Vec3 at = walks < 0.5f ? lerp(_enter_from.origin, wheel, 2 * walks) : lerp(wheel, stand.origin, 2 * walks - 1);
        // Only the point on the ground comes from the detour; the height stays that of the blend.
        place.origin = {at.x, place.origin.y, at.z};
    }
    if (k > 0.45f) place = blend(place, seat, step01((k - 0.45f) / 0.55f));
    hum->speed = k < 0.4f ? 1.6f : 0;
    hum->pose->sitting = false;
    // Rises from k 0.35 to 0.9 and stops short of 1, which _ride() sets once he is seated.
    hum->pose->riding = std::clamp((k - 0.35f) / 0.55f, 0.0f, 0.999f);
    set_world(place);
    heading = heading_of(place.basis.z);
}

// Through a car's door: up to it, below its frame with one foot on the sill, and down onto the seat.
void Player::_duck_in(Car& vehicle, float k) {
    // Of 1.85 s he walks for the first 0.52 s, ducks where he stands until 0.89 s, moves to the
    // sill until 1.3 s and then sinks.
    constexpr float DUCKED_DOWN = 0.48f, AT_SILL = 0.7f;     // of the time
    vehicle.set_door(k < 0.999f ? door_at(k) : 0, door_side);
    const Transform seat = vehicle.seat_for(*hum), stand = _enter_stand_xf(vehicle, seat.origin);
    Transform sill = seat;
    // 38% of the way from his stand to the seat, at the height of the ground there.
    sill.origin = lerp(stand.origin, seat.origin, 0.38f);
    sill.origin.y = world->ground_base(sill.origin.x, sill.origin.z);

    const Transform place = k < AT_DOOR   ? _walk_to_door(vehicle, stand, step01(k / AT_DOOR))
                            : k < AT_SILL ? _duck_to_sill(vehicle, stand, sill, std::max(0.0f, (k - DUCKED_DOWN) / (AT_SILL - DUCKED_DOWN)))
                                          : _sink_into_seat(sill, seat, (k - AT_SILL) / (1 - AT_SILL));
    set_world(place);
    heading = heading_of(place.basis.z);
    // Only the heading is kept: the seat's basis leans with a car on a slope, and he should stay
    // upright until he sits.
    rotation = {0, heading, 0};
}

Transform Player::_walk_to_door(const Car& vehicle, const Transform& stand, float k) {
    hum->speed = 2 * (1 - k);
    _crouch_h = 0;
    const Vec3 corner = _enter_waypoint(vehicle, stand.origin), way = corner - _enter_from.origin;
    if (!somewhere(corner)) return blend(_enter_from, stand, k);
    const Transform bend{length(level(way)) > 0.1f ? basis(Vec3{0, heading_of(way), 0}) : stand.basis, corner};
    // 60% of the walk goes to the corner and the rest from there to the door, turning on the way.
    return k < 0.6f ? blend(_enter_from, bend, k / 0.6f) : blend(bend, stand, (k - 0.6f) / 0.4f);
}

Transform Player::_duck_to_sill(const Car& vehicle, const Transform& stand, const Transform& sill, float k) {
    hum->speed = 0;
    // Rises to 0.5, where _sink_into_seat() takes it up, so the pose doesn't jump between them.
    hum->pose->sit_k = 0.5f * step01(std::max(0.0f, k - 0.25f) / 0.75f);
    _entry_duck_pose(vehicle);
    return k <= 0 ? stand : Transform{sill.basis, lerp(stand.origin, sill.origin, step01(k))};
}

Transform Player::_sink_into_seat(const Transform& sill, const Transform& seat, float k) {
    _stand_free();
    // Comes before sitting is set, so the first step takes the plain way and the hips are measured
    // in the sitting pose.
    const Vec3 at = _sit_down(sill.origin, seat.origin, k);
    hum->pose->sitting = true;
    hum->pose->sit_k = step01(std::min(1.0f, 0.5f + 0.7f * k));
    if (k > 0.18f && hum->act_clip == DUCKED) hum->action_stop();
    return {seat.basis, at};
}

// The last step has brought him onto the seat.
void Player::_settle(Car& vehicle) {
    _steps.stop();
    vehicle.set_door(0);
    hum->unmark(marks::ENTERING);
    hum->pose->sitting = true;
    hum->pose->sit_k = 1;
    const Transform seat = vehicle.seat_for(*hum);
    set_world(seat);
    heading = heading_of(seat.basis.z);
}

// Takes back what _entry_duck_pose() and _ride() asked of the pose, or his hand would stay at a
// door that he has left.
void Player::_stand_free() {
    hum->pose->at_bar = false;
    hum->pose->door_duck = false;
    hum->pose->door_hand = NOWHERE;
    hum->pose->stance_max = 0;
}

void Player::_ride(Car& vehicle, float dt) {
    // Not while he is still getting in. After exit_car() the vehicle is no longer his, so nothing
    // below may run.
    if (vehicle.burnt && enter_t <= 0 && health > 0) return exit_car(true);
    if (enter_t > 0) return _enter_step(vehicle, dt);
    PoseMod& pose = *hum->pose;
    pose.sitting = true;
    pose.sit_k = 1;
    pose.riding = car_kind(vehicle.kind)->family == Family::TWO_WHEELS ? 1 : 0;
    heading = vehicle.heading;
    _command(vehicle, dt);
    set_world(vehicle.seat_for(*hum));
    // Sitting was set above, so he stands at_bar only if it has been cleared since; then he moves
    // his legs at the vehicle's speed.
    pose.at_bar = !pose.sitting;
    hum->speed = pose.at_bar ? vehicle.spd : 0;
}

// He stays seated, and is told why, but not in every step.
void Player::_refuse_exit(std::string_view why) {
    constexpr float TOLD_FOR = 2;                // s
    // The pause is as long as the note stays, so the next one comes when the last has gone.
    if (!game->hud || game->t - _refused_at < TOLD_FOR) return;
    _refused_at = game->t;
    game->hud->note(why, TOLD_FOR);
}

// The order of the questions matters: refusals and the special ways out, such as the bail-out, the
// boat and the water, come before anything here is changed. What follows is the common way out, by
// plan, by blend or at once.
void Player::exit_car(bool forced) {
    Car* const vehicle = car.get();
    // Ends a way out that is under way: he is put at its end now. The weapon is drawn here,
    // because a planned exit draws it only at its end.
    if (!vehicle && forced && exit_t > 0) {      // on his way out of it
        exit_t = _hop.leap = 0;
        if (Car* const left = door_car.get()) left->set_door(0);
        _stand_up();
        hum->set_weapon(weapon());
    }
    if (!vehicle) return;
    const Family family = car_kind(vehicle->kind)->family;
    const bool flies = family == Family::AIRCRAFT, floats = family == Family::BOAT;
    const bool caught = flies && vehicle->caught_t > 0.5f;      // then he climbs down
    if (!forced && flies && !caught && vehicle->position.y > vehicle->_heli_floor() + 1) return _refuse_exit("Land first (hold Shift / C to descend)");
    if (!forced && !flies && !floats && vehicle->kmh() > CALM) return _bail_out(*vehicle);
    if (floats) return _leave_boat(*vehicle, forced);
    const bool at_sea = flies && world->is_water(vehicle->position.x, vehicle->position.z) && vehicle->position.y < C::SEA_Y + 1;
    if (vehicle->drown_t >= 0 || at_sea) return _jump_overboard(*vehicle, _boat_water_exit(vehicle->position, vehicle->heading));
    const Vec3 local = inverse(vehicle->world_place()) * position;
    // Forced out before he sits and outside the hull, he needs no new place.
    const bool beside = forced && at_door() && (std::abs(local.x) > vehicle->hull.x || std::abs(local.z) > vehicle->hull.y);      // then he stays where he is
    Vec3 at = beside ? position : flies ? _beside_aircraft(*vehicle) : _exit_spot(*vehicle);
    if (!somewhere(at)) {
        // His own wish can be refused. If he is forced out or the aircraft is caught, some free
        // ground must do.
        if (!forced && !caught) return _refuse_exit(flies ? "Get closer to the shore to get off" : "No room to get out here");
        at = world->free_ground(vehicle->position, 20, true);
    }
    // plan_exit() comes last, so that nothing is planned for an exit that is forced, cut short or
    // not served.
    const bool steps = !forced && !game->shot_mode && enter_t <= 0 && CarSteps::serves(*vehicle) && _steps.plan_exit(*vehicle, at);
    if (!steps) _steps.stop();
    // Shuts the door that he came in by. The side for the way out is chosen below.
    vehicle->set_door(0, std::exchange(door_side, 0));
    // Only "player" becomes "parked"; a mode set by something else is kept.
    vehicle->mode = vehicle->mode == "player" ? "parked" : vehicle->mode;
    vehicle->driver = {};
    _exit_from = enter_t > 0 ? world_place() : vehicle->seat_for(*hum);      // he may not sit yet
    if (!beside) heading = vehicle->heading;
    _exit_to = facing(at + UP * 0.05f, heading);
    door_side = !steps && family == Family::ROAD && (inverse(vehicle->world_place()) * at).x < 0 ? 1 : 0;
    if (steps) _exit_to = facing(_steps.ends(*vehicle) + UP * 0.05f, vehicle->heading + _steps.faces());
    _exit_dur = steps ? _steps.lasts() : vehicle->kind == "tank" ? OFF_TANK : EXIT_T;
    exit_t = forced || game->shot_mode ? 0 : _exit_dur;
    // _exit_step() still needs the vehicle for its door after car is cleared; _stand_up() lets go
    // of it.
    door_car = vehicle;
    car = {};
    enter_t = 0;
    velocity = {};
    hum->unmark(marks::ENTERING);
    _stand_free();
    hum->pose->riding = 0;
    if (!steps) hum->set_weapon(weapon());       // else once his hands are free
    hum->action_stop();
    if (exit_t > 0) {
        _solid(false);
        set_world(_exit_from);
    } else {
        _stand_up();
    }
}

void Player::_exit_step(float dt) {
    exit_t = std::max(exit_t - dt, 0.0f);
    if (_hop.leap > 0) {
        _hop_step();
        if (exit_t <= 0) _stand_up();
        return;
    }
    Car* const vehicle = door_car.get();
    if (vehicle && _steps.leaving()) {
        _steps.leave(*vehicle, _exit_dur - exit_t, dt);
        const bool runs = vehicle->fire_node.get() && CarSteps::outside(_exit_dur - exit_t);       // nobody shuts the door of what burns
        if (exit_t > 0 && !runs) return;
        // He stays where he has got to, as _stand_up() puts him at _exit_to.
        if (runs) exit_t = 0, _exit_to = world_place();
        else vehicle->set_door(0);
        hum->set_weapon(weapon());
        heading = heading_of(_exit_to.basis.z);
        return _stand_up();
    }
    const float k = 1 - exit_t / _exit_dur;
    if (vehicle) vehicle->set_door(exit_t > 0 ? door_at(k) : 0, door_side);
    Transform place = blend(_exit_from, _exit_to, step01(k));
    const bool over = vehicle && vehicle->kind == "tank";
    // An arc that is zero at both ends and highest at k = 0.42, where k to the power of 0.8 is a
    // half: 1.8 m up after about 0.38 s.
    if (over) place.origin.y += TANK_SIDE * std::sin(PI * std::pow(k, 0.8f));
    set_world(place);
    hum->pose->sitting = !(vehicle && vehicle->kind == "glider") && k < (over ? 0.2f : door_side == 0 ? 0.45f : 0.62f);         // towards the far door the roof is longer above him
    hum->speed = k > 0.45f && k < 0.95f ? 1.2f : 0;
    if (exit_t <= 0) _stand_up();
}

// _exit_to and heading must be final before this: it places him there and turns him upright by the
// heading alone.
void Player::_stand_up() {
    _steps.stop();
    door_car = {};
    set_world(_exit_to);
    rotation = {0, heading, 0};
    hum->pose->sitting = false;
    hum->pose->sit_k = 0;
    hum->position = hum->rotation = {};
    // Only now that he stands at the end of his way: solid any earlier, he would be caught in the
    // vehicle's body.
    _solid(true);
    moved();
}

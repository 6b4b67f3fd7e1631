#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/camera.h"
#include "platform/input.h"
#include "platform/print.h"

#include <algorithm>

// Onto and off what has no doors: boats, aircraft, the tank.

namespace {

constexpr float AT_RAIL = 0.35f, OVER_RAIL = 0.65f;          // of the way in
constexpr float STANDS = 0.3f;                               // s that he turns before he hops off a boat
constexpr float VAULT_FROM = 0.45f, VAULT_TO = 0.72f;        // s of the clip
constexpr float DECK = 1.1f;                                 // m: over seats and deck he goes ashore
constexpr float WADES = 0.55f;                               // m of water: deeper, and he jumps in

// What he climbs over: half its width, its height, and how far from the seat he may begin.
struct Rail { std::string_view kind; float aside, height, slack; };
constexpr Rail RAILS[] = {{"boat", 1.08f, 1.02f, 1.5f}, {"tank", 1.45f, 1.64f, 0}, {"heli", 0.85f, 0.55f, 0}, {"plane", 0.72f, 0.6f, 0}, {"glider", 0.3f, 0, 0}};

float step01(float v) { return smoothstep(0, 1, v); }
Transform facing(Vec3 at, float heading) { return {basis(Vec3{0, heading, 0}), at}; }
float toward(Vec3 way, float otherwise) { return length(level(way)) < 0.05f ? otherwise : heading_of(way); }

}  // namespace

// To the rail on his own side, over it, and down into the seat. He starts from whatever he stands on, or from the water.
void Player::_climb_in(Car& vehicle, float k) {
    const auto rail = std::find_if(std::begin(RAILS), std::end(RAILS) - 1, [&](const Rail& row) { return row.kind == vehicle.kind; });
    const Transform seat = vehicle.seat_for(*hum), place = vehicle.world_place(), inside = inverse(place);
    const Vec3 from = inside * _enter_from.origin, to = inside * seat.origin;
    const float side = rail->slack > 0 && from.x < 0 ? -1.0f : 1.0f, z = std::clamp(from.z, to.z - rail->slack, to.z + rail->slack);
    const float out = std::clamp(std::abs(from.x), rail->aside + 0.2f, rail->aside + 0.55f);         // no step back from a rail that he stands at
    const Vec3 edge{side * out, rail->kind == "boat" ? from.y : std::max(from.y, 0.0f), z}, over{side * (rail->aside - 0.25f), rail->height, z};
    const float walks = k / AT_RAIL, climbs = step01((k - AT_RAIL) / (OVER_RAIL - AT_RAIL)), sits = step01((k - OVER_RAIL) / (1 - OVER_RAIL));
    PoseMod& pose = *hum->pose;

    Vec3 at = k < AT_RAIL ? lerp(from, edge, walks) : lerp(edge, over, climbs) + UP * (0.2f * std::sin(PI * climbs));
    if (k >= OVER_RAIL) at = lerp(over, to, sits);
    const Vec3 way = place.basis * (k < AT_RAIL && length(level(edge - from)) > 0.3f ? edge - from : over - edge);
    const float faces = toward(way, vehicle.heading);
    heading = k < OVER_RAIL ? turned(heading, faces, std::min(0.2f, 1.0f)) : turned(faces, vehicle.heading, std::min(1.0f, 1.6f * sits));
    set_world(facing(place * at, heading));

    hum->speed = k < AT_RAIL ? std::min(length(level(edge - from)) / (AT_RAIL * enter_dur), 4.0f) : 0;
    const bool stands = vehicle.kind == "glider";            // under his wing
    if (k >= AT_RAIL && k < OVER_RAIL && !stands && rail->height > 0.9f && hum->act_clip != "mx_vault" && hum->has_clip("mx_vault"))
        hum->action("mx_vault", VAULT_FROM, (VAULT_TO - VAULT_FROM) / ((OVER_RAIL - AT_RAIL) * enter_dur), VAULT_TO, 0.1f);
    if (k >= OVER_RAIL && hum->act_clip == "mx_vault") hum->action_stop();
    pose.sitting = !stands && k >= OVER_RAIL;
    pose.sit_k = stands ? 0 : sits;
}

// The tank's gun follows his eyes.
void Player::_command(Car& vehicle, float dt) {
    if (vehicle.kind != "tank" || health <= 0) return;
    vehicle.tank_aim(cam_yaw + PI, -cam_pitch - 0.12f, dt);
    const bool hands_on = _hands_on();
    if ((force_fire || (hands_on && input::held(Mouse::LEFT))) && vehicle.tank_fire()) shake = std::max(shake, 1.3f);
    if (hands_on && input::held(Mouse::RIGHT)) vehicle.tank_mg(-unit(cam->world_place().basis.z), this);
}

// Beside an aircraft he steps onto what that stands on, be it a roof. NOWHERE: there is nothing but water or air.
Vec3 Player::_beside_aircraft(const Car& vehicle) const {
    const auto stand = [&](Vec3 q) {
        const Hit floor = physics::ray({q.x, vehicle.position.y + 1.5f, q.z}, {q.x, vehicle.position.y - 2, q.z}, C::GROUND, {this, &vehicle});
        const bool street = world->is_walkable(q.x, q.z) && std::abs(world->ground_base(q.x, q.z) - vehicle.position.y) < 2;
        if (!street && !(floor && floor.normal.y > 0.7f)) return NOWHERE;
        q.y = std::max(floor ? floor.point.y : -1000.0f, street ? world->ground_base(q.x, q.z) : -1000.0f);
        const Transform upright{{}, q + UP * 0.95f};
        return physics::overlaps(Solid::capsule(0.3f, 1.6f), upright, C::L_WORLD | C::L_CAR | C::L_PROP, 1, {this}).empty() ? q : NOWHERE;
    };
    for (const int side : {0, 1})
        if (const Vec3 q = stand(vehicle.exit_point(side)); somewhere(q)) return q;
    for (const float far : {2.5f, 4.0f, 6.0f, 9.0f, 14.0f})
        for (int i = 0; i < 16; ++i)
            if (const Vec3 q = stand(vehicle.position + Vec3{std::cos(float(i) * PI / 8), 0, std::sin(float(i) * PI / 8)} * far); somewhere(q)) return q;
    return NOWHERE;
}

// Into the water beside it. Whoever is deep enough swims at once.
void Player::_jump_overboard(Car& vehicle, Vec3 at) {
    if (vehicle.mode == "player") vehicle.mode = "parked";
    vehicle.driver = {};
    car = door_car = {};
    enter_t = exit_t = 0;
    at.y = std::min(at.y, C::SEA_Y - 0.2f);
    _exit_to = facing(at, toward(at - vehicle.position, vehicle.heading));
    heading = toward(at - vehicle.position, vehicle.heading);
    velocity = {};
    hum->unmark(marks::ENTERING);
    _stand_free();
    hum->pose->riding = 0;
    hum->set_weapon(weapon());
    _stand_up();
    if (_in_deep_water()) _begin_to_swim("Jumped into the water", 1.5f);
}

// Off a boat: onto a deck, a quay or a beach within reach, else into the water.
void Player::_leave_boat(Car& vehicle, bool forced) {
    Vec3 at = _boat_landing(&vehicle);
    if (!somewhere(at)) at = _boat_nearest_land(vehicle.position);
    if (!somewhere(at)) at = _boat_water_exit(vehicle.position, vehicle.heading);
    if (_water_depth(at.x, at.z) > WADES && at.y < C::SEA_Y + 0.3f) return _jump_overboard(vehicle, at);

    vehicle.mode = "parked";
    vehicle.driver = {};
    _exit_from = vehicle.seat_for(*hum);
    const Vec3 seat = _exit_from.origin, way = level(at - seat);
    heading = toward(way, vehicle.heading);
    _exit_to = facing(at + UP * 0.05f, heading);
    const float rise = _exit_to.origin.y - seat.y, far = length(way), walks = std::clamp(far - (rise > 1 ? 2.1f : 1.05f), 0.0f, 1.3f);
    _hop = {};
    _hop.low = rise <= 1;
    _hop.deck = vehicle.position.y + DECK;
    _hop.walk = walks < 0.15f ? 0 : 0.12f + walks / 1.6f;
    _hop.edge = seat + (far > 0.01f ? unit(way) * walks : Vec3{});
    const float rest = length(level(at - _hop.edge));
    _hop.leap = _hop.low ? std::clamp(0.4f + 0.3f * rest, 0.55f, 0.85f) : std::clamp(0.42f + 0.05f * rest + 0.08f * std::max(rise, 0.0f), 0.45f, 0.72f);
    _exit_dur = STANDS + _hop.walk + _hop.leap;
    say("BOAT_LAND to=(%.1f, %.1f, %.1f) d=%.2f rise=%.2f vault=%.2f", double(at.x), double(at.y), double(at.z), double(length(level(at - vehicle.position))),
        double(rise), double(_hop.leap));
    exit_t = forced || game->shot_mode ? 0 : _exit_dur;
    door_car = car = {};
    enter_t = 0;
    velocity = {};
    hum->unmark(marks::ENTERING);
    hum->set_weapon(weapon());
    hum->action_stop();
    if (exit_t > 0) return _solid(false), set_world(_exit_from);
    _hop = {};
    _stand_up();
}

// He turns to the shore, goes to the rail, and steps or vaults over.
void Player::_hop_step() {
    const float t = _exit_dur - exit_t, leaps = std::clamp((t - STANDS - _hop.walk) / _hop.leap, 0.0f, 1.0f);
    const Transform ashore = _exit_to;
    if (t < STANDS) {
        const float k = step01(t / STANDS);
        set_world(blend(_exit_from, {ashore.basis, _exit_from.origin}, k));
        hum->pose->sitting = k < 0.35f;
        hum->pose->sit_k = 1 - k;
        hum->speed = 0;
    } else if (t < STANDS + _hop.walk) {
        const float k = (t - STANDS) / _hop.walk;
        set_world({ashore.basis, lerp(_exit_from.origin, _hop.edge, k)});
        hum->pose->sitting = false;
        hum->speed = k < 0.85f ? 1.5f : 0.4f;
    } else {
        if (!_hop.low && !_hop.vaults && hum->has_clip("mx_vault")) hum->action("mx_vault", VAULT_FROM, (VAULT_TO - VAULT_FROM) / _hop.leap, VAULT_TO, 0.08f);
        _hop.vaults = true;
        hum->pose->sitting = false;
        const float along = _hop.low ? step01(leaps) : smoothstep(0.2f, 1, leaps), up = _hop.low ? smoothstep(0, 0.6f, leaps) : 1 - std::pow(1 - leaps, 2.2f);
        Vec3 at = lerp(_hop.edge, ashore.origin, along);
        at.y = lerp(_hop.edge.y, ashore.origin.y, up) + (_hop.low ? 0 : 0.04f * std::sin(PI * leaps));
        set_world({ashore.basis, at});
        hum->speed = !_hop.low ? 0 : leaps < 0.8f ? 1.5f : 0.5f;
    }
    const float stands_on = lerp(_hop.deck, ashore.origin.y, smoothstep(0.4f, 1, leaps));
    hum->position.y = std::max(stands_on - position.y, 0.0f) * step01(t / STANDS);
    cam_yaw = turned(cam_yaw, heading + PI, std::min(7 * real_dt, 1.0f));
    if (exit_t > 0) return;
    _hop = {};
    _land_dip = 0.12f;
}

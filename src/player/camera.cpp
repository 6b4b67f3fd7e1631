#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/settings.h"
#include "core/weapons.h"
#include "pedestrians/ped.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_measures.h"

#include "platform/camera.h"
#include "platform/camera_arm.h"
#include "platform/light.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

// How the player is seen: the camera on its boom, the lean of the body, the marker over whom he aims at.

namespace {

constexpr float CAM_FOOT = 2.3f;                 // m behind him at zoom 1
constexpr float NEARER = 0.15f;                  // m that he may come towards it before it backs off
constexpr float FIGHT = 3.0f, FIGHT_ASIDE = -0.75f;      // m: from there he doesn't hide whom he strikes
constexpr float ROUND = -0.7f;                   // rad that the view swings round him while his blow has somebody in the air
constexpr float ZOOM_MIN = 0.7f, ZOOM_MAX = 3.4f;
constexpr float ROLLS = 4.5f;                    // m: who rolls over the ground, or lies on it, is seen whole
constexpr float KNEELS = 1.0f, DOWN_TO = 0.5f;   // m: whose head is lower lies, and m that the view sinks then
constexpr float EYES = 1.48f;                    // m: the height that it follows
constexpr float LONG = 2.6f, TALL = 1.5f;        // m: half a length, and a roof. What has more is seen from farther away and higher up
constexpr float OVER_WAVES = 0.5f;               // m that the view stays above the sea
constexpr float BODY = 0.3f, LYING = 1;          // m before him: walls and what else is nearer to the view are left out of the picture
constexpr float OVER_HEAD = 0.5f;                // m that the view rises to look over a car or a low wall behind him
constexpr float OVER_CARS = 1.5f, DOWN_ON = 0.3f;    // m that it rises where a car stands close behind his, and rad that it looks down then
constexpr float BEHIND = 2;                      // m that the view stays behind it until he is out
constexpr float OVER_ROOF = 0.3f;                // m that the view stays clear of a car that he gets out of, or it would look out of its seats
constexpr float AFLOAT = 1.3f;                   // m that a body on the water lies above where a swimmer's feet were

float share(float v) { return std::clamp(v, 0.0f, 1.0f); }
float eased(float rate, float dt) { return 1 - std::exp(-rate * dt); }

// A car or a low wall stands right behind him, and the view has room above it.
bool looks_over(const Player& he) {
    constexpr float ROOM = 1.2f;                 // m
    const Vec3 eyes = he.position + UP * EYES, way = C::fwd(he.cam_yaw) * ROOM;
    const auto free = [&](Vec3 from, Vec3 to) { return !physics::sweep(Solid::sphere(he.arm->probe), {{}, from}, to, he.arm->mask, {&he}); };
    return !free(eyes, way) && free(eyes, UP * OVER_HEAD) && free(eyes + UP * OVER_HEAD, way);
}

// 1: another car stands right behind his, and would fill the picture; 0: the view has all its room.
float car_behind(const Player& he, const Car& his, Vec3 from) {
    const Hit car = physics::sweep(Solid::sphere(he.arm->probe), {{}, from}, C::fwd(he.cam_yaw) * he.arm->length, C::L_CAR, {&he, &his});
    return car ? 1 - car.share : 0;
}

// How far it reaches towards a view from there.
float towards(const Car& car, float yaw) {
    const float round = car.heading - yaw;
    return std::abs(std::cos(round)) * car.hull.y + std::abs(std::sin(round)) * car.hull.x + 0.1f;
}

bool over_car(const Car& car, Vec3 p) {
    const Vec3 at = inverse(car.world_place()) * p;
    return std::abs(at.x) < car.hull.x + OVER_ROOF && std::abs(at.z) < car.hull.y + OVER_ROOF;
}

// How much of the street ahead a vehicle would hide: m that the view rises over it, and backs off.
Vec2 bulk(const Car& car) {
    const float longer = std::max(car.hull.y - LONG, 0.0f), taller = std::max(road_measures(car.kind).roof - TALL, 0.0f);
    return {0.6f * longer + 1.8f * taller, 1.4f * longer + 2.2f * taller};
}

}  // namespace

void Player::_build_camera() {
    pivot = add("CamPivot");
    pivot->free_standing = true;
    pivot->position = position + UP * EYES;
    arm = pivot->add<CameraArm>("CamArm");
    arm->length = CAM_FOOT;
    arm->mask = C::L_WORLD | C::L_CAR;
    arm->without = this;
    arm->comes_back = 0.2f;
    cam = arm->add<Camera>("Cam");
    cam->fov = 62;
    cam->far = 4000;
    cam->look_through();

    _insp_light = cam->add<Light>("InspectLight");
    _insp_light->position = {0.35f, 0.25f, 0.1f};
    _insp_light->range = 2.2f;
    _insp_light->color = {1, 0.92f, 0.82f};
    _insp_light->energy = 0;
    _insp_light->visible = false;
    _build_blur();

    zoom_k = std::clamp(Settings::get_v("cam_zoom"), ZOOM_MIN, ZOOM_MAX);
    if (Settings::get_v("cam_zoom_v") < 2) {     // settings from before the camera came closer
        zoom_k = ZOOM_MIN;
        Settings::d["cam_zoom"] = ZOOM_MIN;
        Settings::set_v("cam_zoom_v", 2);
    }
    if (const auto asked = run::option("--zoom=")) zoom_k = std::clamp(std::strtof(asked->c_str(), nullptr), ZOOM_MIN, ZOOM_MAX);
}

void Player::zoom_by(float factor) {
    const float wanted = std::clamp(zoom_k * factor, ZOOM_MIN, ZOOM_MAX);
    if (std::abs(wanted - zoom_k) < 0.0001f) return;
    zoom_k = wanted;
    Settings::set_soon("cam_zoom", std::round(zoom_k * 100) / 100);
}

void Player::_camera(float dt) {
    Car* const vehicle = car.get();
    arm->mask = C::L_WORLD | C::L_CAR | (vehicle ? C::L_CAMERA : 0);
    arm->bends = vehicle ? 1.8f : 0.3f;
    const float inspect = vehicle ? 0 : hum->pose->inspect_k, speed = length(level(velocity)), run = share((speed - 4.6f) / 2.1f);
    Vec3 follow = position + UP * ((inspect > 0 ? lerp(1.55f, 1.36f, inspect) : EYES) - 0.6f * _sd_k);
    if (_hop.leap > 0) follow.y += hum->position.y;
    if (vehicle) {                               // left alone, the camera swings behind the car
        follow = vehicle->position + UP * (1.6f + bulk(*vehicle).x);
        _over_cars = lerp(_over_cars, car_behind(*this, *vehicle, follow), eased(2.5f, dt));
        follow.y += OVER_CARS * _over_cars;
        const bool looked = double(scene::clock_us()) / 1e6 - game->last_mouse < 1.2;
        if (std::abs(vehicle->spd) > 2 && !looked && vehicle->kind != "tank") cam_yaw = turned(cam_yaw, vehicle->heading + PI, share(2.5f * dt));
    }
    const Car* const left = exit_t > 0 ? door_car.get() : nullptr;
    if (left && (over_car(*left, follow) || over_car(*left, pivot->position)))
        follow.y = std::max(follow.y, left->position.y + road_measures(left->kind).roof + OVER_ROOF);
    if (inspect > 0) {
        cam_yaw = turned(cam_yaw, heading - 0.6f, share(7 * dt * inspect));
        cam_pitch = turned(cam_pitch, -0.12f, share(7 * dt * inspect));
    }
    const bool goes = !vehicle && exit_t <= 0 && swim_t < 0 && _sd_k <= 0 && (_bail_t > 0 || !combat->busy());
    const float lies = goes ? share((KNEELS - hum->bone_pos("Head").y + position.y) / 0.5f) : 0;
    follow.y -= DOWN_TO * lies;
    if (!vehicle && !left && inspect <= 0 && _sd_k <= 0 && lies <= 0 && looks_over(*this)) follow.y += OVER_HEAD;
    if (!vehicle) _over_cars = 0;
    const bool at_sea = vehicle || swim_t >= 0;
    if (at_sea) follow.y = std::max(follow.y, C::SEA_Y + OVER_WAVES);
    kc_t = std::max(kc_t - dt, 0.0f);
    const Node* const victim = kc_t > 0 && !vehicle ? kc_node.get() : nullptr;
    const Vec3 fallen = victim ? victim->world_place().origin + UP * 0.9f : Vec3{};
    if (victim) {                                // slowly round the last rival
        follow = lerp(position, fallen, 0.65f) + UP;
        pivot->position = lerp(pivot->position, follow, share(6 * dt));
        cam_yaw += 0.7f * dt;
    } else if (!vehicle && !aiming && inspect <= 0) {        // a head that bobs, and knees that give
        const float pace = _on_floor ? speed : 0;
        _bob_ph += pace * dt / 0.75f * PI;
        follow.y += std::abs(std::sin(_bob_ph)) * 0.035f * std::min(pace / SPRINT, 1.0f) + 0.7f * std::min(hum->position.y, 0.0f);
        pivot->position = {lerp(pivot->position.x, follow.x, eased(7, dt)), lerp(pivot->position.y, follow.y, eased(11, dt)),
                           lerp(pivot->position.z, follow.z, eased(7, dt))};
        const Vec3 back = C::fwd(cam_yaw);       // he must not run into the lens
        pivot->position += back * std::max(dot(follow - pivot->position, back) - NEARER, 0.0f);
    } else {
        pivot->position = lerp(pivot->position, follow, share(18 * dt));
    }
    if (!victim && length(pivot->position - follow) >= 8) pivot->position = follow;

    float away = CAM_FOOT * zoom_k, side = zoom_k < 1 ? lerp(-0.45f, 0.0f, (zoom_k - ZOOM_MIN) / (1 - ZOOM_MIN)) : 0;
    if (combat->fights() && away < FIGHT) away = FIGHT, side = FIGHT_ASIDE;
    if (aiming) away = lerp(1.78f, 2.5f, _sd_k) * std::clamp(zoom_k, 0.85f, 1.25f), side = lerp(-0.34f, -0.26f, _sd_k);
    const float low = _bail_t > 0 ? 1 : lies;
    away = std::max(away, lerp(away, ROLLS, low)), side *= 1 - low;
    if (vehicle) away = (7.5f + bulk(*vehicle).y + vehicle->kmh() / 60) * std::clamp(zoom_k, 0.7f, 1.7f), side = 0;
    if (left) away = std::max(away, towards(*left, cam_yaw) + BEHIND), side = 0;
    away = lerp(away, 1.05f, inspect), side = lerp(side, -0.3f, inspect);
    if (victim) away = 3.4f + 0.35f * length(fallen - position), side = 0;
    _insp_light->visible = inspect > 0;
    _insp_light->energy = 0.55f * inspect;

    arm->shows = vehicle ? towards(*vehicle, cam_yaw) : left ? towards(*left, cam_yaw) : lerp(BODY, LYING, low);
    arm->length = lerp(arm->length, away, share(8 * dt));
    arm->position.x = lerp(arm->position.x, side, share(10 * dt));

    const float g = gun_shake * gun_shake * 0.05f, t = _gs_t;
    const float first = luck.uniform(-1, 1) * shake * 0.03f + (std::sin(61 * t) + 0.6f * std::sin(97 * t + 1.3f)) * g;
    const float second = luck.uniform(-1, 1) * shake * 0.03f + (std::sin(53 * t + 0.7f) + 0.6f * std::sin(89 * t + 2.1f)) * g;
    const bool flies = vehicle && vehicle->kind == "heli" && vehicle->model;   // the view hangs from the rotor too
    const Vec3 tilt = flies ? vehicle->model->rotation : Vec3{};
    const float sway = weapon() == "sniper" ? scope_sway * std::sin(9.5f * _gs_t) : 0;
    float pitch = cam_pitch + cam_kick + second - 0.35f * tilt.x + 0.55f * sway - DOWN_ON * _over_cars;
    if (at_sea) pitch = std::min(pitch, std::asin(std::clamp((pivot->position.y - C::SEA_Y - OVER_WAVES) / std::max(arm->length, 0.1f), -1.0f, 1.0f)));
    pivot->rotation = {pitch, cam_yaw + cam_kick_y + 0.5f * first + 0.35f * sway, 0.5f * tilt.z + 0.18f * sway};

    _round = lerp(_round, combat->juggles() ? ROUND : 0, eased(combat->juggles() ? 8 : 2, dt));
    pivot->rotation.y += _round;

    const float fov = Settings::get_v("fov");
    const float target = aiming ? weapon() == "sniper" ? 18 : fov - 15 : vehicle ? fov + vehicle->kmh() / 12 : fov + 9 * run;
    cam->fov = lerp(cam->fov, target + fov_punch, share(14 * dt));
    constexpr float FAINT = 0.01f;               // still drawn, or his hands and the muzzle would rest
    hum->fade_to(std::clamp((cam->fov - 22) / 15, FAINT, 1.0f));             // through a scope nobody sees his own back
}

// Somebody stands between the lens and him.
bool Player::_hidden_by_people() const {
    const Vec3 back = C::fwd(cam_yaw);
    for (const Ped* ped : alive(game->peds)) {
        const Vec3 off = level(ped->position - pivot->position);
        const float along = dot(off, back);
        if (!ped->dead && along > 0.3f && along < arm->length + 0.5f && length(off - back * along) < 0.4f + 0.3f * along) return true;
    }
    return false;
}

// Round the fallen, slowly, from ever farther away; over the heads of those who stand round him.
void Player::_death_camera(float dt) {
    death_t += dt;
    if (swim_t >= 0) hum->position.y = lerp(hum->position.y, AFLOAT, share(2 * dt));       // the sea gives the drowned back
    else if (const Vec3 slides = hum->out_of_wall(position, dt); slides != Vec3{}) push(slides);
    const float over = hum->dead ? 0.25f : 0.8f; // who raises his hands stands below the words that say why
    pivot->position = lerp(pivot->position, hum->bone_pos("Hips") + UP * over, share(5 * dt));
    pivot->position.y = std::max(pivot->position.y, C::SEA_Y + OVER_WAVES);
    cam_yaw += (death_t < 1.2f ? 0.55f : 0.22f) * dt;
    _from_above = lerp(_from_above, _hidden_by_people() ? 1 : 0, share(1.5f * dt));
    cam_pitch = lerp(cam_pitch, lerp(-0.62f, -1.15f, _from_above), share(1.8f * dt));
    arm->shows = LYING;
    arm->length = lerp(arm->length, 2.6f + 0.9f * std::min(death_t, 3.5f), share(2.5f * dt));
    arm->position.x = lerp(arm->position.x, 0.0f, share(4 * dt));
    pivot->rotation = {cam_pitch, cam_yaw, 0};
    cam->fov = lerp(cam->fov, 55.0f, share(2 * dt));
    hum->fade_to(1);
}

// The body leans into its speed and into its turns.
void Player::_lean(float dt, Vec3 flat, Vec3 move_dir) {
    const float speed = length(flat), sprint = std::min(speed / SPRINT, 1.0f);
    const float turn = angle_between(_prev_heading, heading) / dt, raw = (speed - _prev_spd) / dt;
    _prev_heading = heading, _prev_spd = speed;
    float forward = 0, side = 0;
    const bool leans = _on_floor && !combat->busy() && slide_t <= 0 && _sd_k <= 0;       // clips lean by themselves
    if (leans) {
        _acc_f = lerp(_acc_f, raw, eased(9, dt));
        forward = std::clamp(_acc_f / 16, -0.4f, 1.0f) * 0.14f + 0.025f * sprint;
        if (aiming) forward *= 0.3f;
        else if (weapon_kind() != Weapon::HAND) forward *= 0.35f;
        const float steer = length(move_dir) > 0.15f && speed > 0.8f ? angle_between(heading, heading_of(move_dir)) : 0;
        const auto within = [](float v) { return std::clamp(v, -0.14f, 0.14f); };
        side = within(within(-steer * sprint * 0.62f) + within(-turn * sprint * 0.22f));
    }
    _lean_x = lerp(_lean_x, forward, eased(!leans ? 10.0f : forward > _lean_x ? 9.0f : 5.0f, dt));
    _lean_z = lerp(_lean_z, side, eased(leans ? 6.0f : 10.0f, dt));
    hum->rotation = {_lean_x, 0, _lean_z};
}

// Near a wall the gun is drawn in.
void Player::_gun_wall(float dt) {
    constexpr uint32_t WALLS = C::L_WORLD | C::L_CAR | C::L_PROP;
    if (!gun_of(weapon()) || _reload_vis > 0) {
        hum->pose->wall_k = _wall_k = approach(_wall_k, 0, 10 * dt);
        return;
    }
    const Vec3 look = aiming ? -unit(cam->world_place().basis.z) : C::fwd(heading);
    const Vec3 flat = length(level(look)) > 0.05f ? unit(level(look)) : C::fwd(heading), ahead = aiming ? look : flat;
    float nearest = 1.6f;
    bool any = false;
    const auto feel = [&](Vec3 from, Vec3 way, float far) {
        const Hit hit = physics::ray(from, from + way * far, WALLS, {this});
        if (!hit || std::abs(hit.normal.y) > 0.75f) return;
        any = true;
        nearest = std::min(nearest, length(hit.point - from));
    };
    const Node* const muzzle = hum->muzzle();
    const Vec3 tip = muzzle ? muzzle->world_place().origin : position + UP * 1.28f + flat * 0.22f, chest = position + UP * 1.25f;
    for (const Vec3 from : {tip, chest})
        for (const Vec3 way : {ahead, flat}) feel(from, way, 1.6f);
    for (int k = 0; k < 8; ++k) feel(position + UP * 1.22f, C::fwd(float(k) * PI / 4), 1.05f);
    _wall_k = approach(_wall_k, any ? share(1 - (nearest - 0.2f) / 0.75f) : 0, 9 * dt);
    hum->pose->wall_k = _wall_k;
}

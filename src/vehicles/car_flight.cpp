/*
 * Moves aircraft and sets how they lean and how their rotors look. _fly() and _fly_wing() share
 * one order: find the floor, turn the controls into speeds, slide(), let _blown_into() take away
 * what a wall stopped, let _feel_for_hold() compare the fall with what was wanted, then clamp to
 * floor and map. The helicopter keeps a free level velocity in _drift, while plane and glider have
 * a speed along the nose and a pitch. Pitch and roll are shown on the model alone; the node itself
 * turns only by heading.
 */
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "player/player.h"
#include "rules/car_harm.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/input.h"

#include <algorithm>

// In the air: a helicopter follows its stick, plane and glider live on their speed.

namespace {

constexpr float EDGE = 2600;                     // m from the middle of the map
constexpr float HELI_TOP = 320, WING_TOP = 420;  // m above the sea
constexpr float VR = 24, GLIDES_FROM = 8;        // m/s: plane and glider leave the ground
constexpr float GLIDER_LEAST = 12;               // m/s in the air
constexpr float LANDED = 0.3f;                   // m above the floor
constexpr float SCRAPES = 40;                    // m/s²: what a wall takes from whoever flies against it
constexpr float TURNS_AWAY = 1.5f;               // rad/s, from a wall
constexpr float RUNS = 9;                        // m/s that a glider's pilot runs, after three seconds
constexpr float HELI_MAIN_DIAM = 8.4f, HELI_AUTH_DIAM = 10.28f;      // m: its rotor in the game, and as it was made

// The cap at 1 keeps a long frame from overshooting: rate 6 with dt 0.25 would give 1.5 and
// instead lands on the goal.
float eased(float from, float to, float rate, float dt) { return lerp(from, to, std::min(rate * dt, 1.0f)); }
float held(std::initializer_list<Key> keys) { return std::any_of(keys.begin(), keys.end(), [](Key key) { return input::held(key); }) ? 1.0f : 0.0f; }

std::shared_ptr<Material> disc_material() {
    auto disc = std::make_shared<Material>();
    disc->name = "RotorDisc";
    disc->color = {0.12f, 0.12f, 0.13f, 0.18f};
    disc->way = Material::BLEND;
    disc->both_sides = true;
    return disc;
}

}  // namespace

// What it could stand on: ground, sea, or the roof below it.
float Car::_heli_floor() const {
    float floor = C::SEA_Y;
    if (world && World::in_bounds(position.x, position.z)) {
        floor = world->ground_base(position.x, position.z);
        if (world->is_water(position.x, position.z)) floor = std::max(floor, C::SEA_Y);
    }
    const auto below = [&](Vec3 foot) {
        // The ray starts 1.5 above the foot, so a surface slightly above it is still found. Only
        // faces tilted less than 60 degrees can carry it, and a miss gives -1000, which loses
        // against the ground in the max below.
        const Hit hit = physics::ray(position + foot + UP * 1.5f, position + foot - UP * 400, C::L_WORLD, {this});
        return hit && hit.normal.y > 0.5f ? hit.point.y : -1000.0f;
    };
    floor = std::max(floor, below({}));
    if (kind != "heli" || mode != "player") return floor;
    // Two of its skids' ends on a roof carry it, too.
    const Vec3 side = right() * 0.8f, along = fwd() * 1.3f;
    float feet[] = {below(side + along), below(side - along), below(-side + along), below(-side - along)};
    std::sort(std::begin(feet), std::end(feet));
    // After sorting, feet[2] is the second highest, so two ends must reach that height: 3, 3, 12,
    // 12 gives 12, but 3, 3, 3, 12 gives 3.
    return std::max(floor, feet[2]);
}

bool Car::_at_controls() const {
    const Player* const pilot = driver.get();
    // A craft without a driver counts as ready. A driver has to be done with getting in and alive,
    // unless the test drive mark is set.
    return has_mark(marks::TEST_DRIVE) || !pilot || (pilot->enter_t <= 0 && pilot->health > 0);
}

void Car::_fly(Pedals stick, float dt) {
    // The pedals were already cleared for a pilot who isn't ready, but keys and touch_in are read
    // directly below and need the same check.
    const bool ready = _at_controls();
    float up = 0;
    if (ready) {
        if (stick.handbrake) up += 1;
        if (held({Key::SHIFT, Key::RIGHT_SHIFT, Key::CTRL, Key::RIGHT_CTRL, Key::C}) > 0 || (touch_in.throttle < -0.3f && spd < 2)) up -= 1;
    }
    if (const Player* const pilot = driver.get(); pilot && pilot->health <= 0) up = -1;
    rotor = approach(rotor, 1, 1.2f * dt);

    const float floor = _heli_floor();
    const bool landed = position.y <= floor + 0.35f;
    if (up == 0 && position.y < floor + 6 && (stick.throttle > 0.3f || (landed && std::abs(stick.steer) > 0.3f))) up = 0.7f;     // it lifts off by itself
    // Below 0.85 the rotor can't lift it. From a standstill that takes 0.85 / 1.2 = 0.71 s.
    if (rotor < 0.85f) up = std::min(up, 0.0f);
    alt_v = approach(alt_v, 9 * up, 12 * dt);

    float aside = ready ? held({Key::E}) - held({Key::Q}) : 0;
    if (landed && up <= 0) stick.throttle = stick.steer = aside = 0;
    steer = approach(steer, stick.steer, 2.2f * dt);
    heading += 1.2f * steer * dt;
    rotation = {0, heading, 0};

    const Vec3 wanted = fwd() * (stick.throttle * (stick.throttle >= 0 ? 38 : 12)) + right() * (14 * aside);
    const bool flies_on = stick.throttle != 0 || aside != 0;
    // It gains speed at 8 and coasts down at 3.5: 38 m/s is reached in 4.75 s and takes about 11 s
    // to fade.
    _drift = landed ? approach(_drift, {}, 20 * dt) : approach(_drift, wanted, (flies_on ? 8 : 3.5f) * dt);

    // Both are kept from before the move, as slide() changes the position and spd is worked out
    // anew from _drift.
    const float before = spd, height = position.y;
    _blown_into(slide({_drift.x, alt_v, _drift.z}, dt), _drift);
    _feel_for_hold(alt_v, height, dt);
    spd = dot(_drift, fwd());
    _surges = lerp(_surges, (spd - before) / std::max(dt, 0.0001f), std::min(4 * dt, 1.0f));
    _slips = dot(_drift, right());
    _in_air_t += dt;

    if (position.y < floor) position.y = floor, alt_v = std::max(alt_v, 0.0f);
    if (landed) spd = approach(spd, 0, 20 * dt);
    _stay_on_the_map(HELI_TOP);
}

void Car::_fly_wing(Pedals stick, float dt) {
    const bool glides = kind == "glider", ready = _at_controls();
    const float floor = _heli_floor();
    const bool grounded = position.y <= floor + LANDED;
    float nose = 0;
    if (ready) {
        if (stick.handbrake) nose += 1;
        if (held({Key::SHIFT, Key::RIGHT_SHIFT, Key::C}) > 0 || (touch_in.throttle < -0.3f && !grounded)) nose -= 1;
    }
    if (!glides) {
        thr_set = grounded && stick.throttle < 0 ? 0 : std::clamp(thr_set + 0.6f * stick.throttle * dt, 0.0f, 1.0f);
        rotor = thr_set;
    }
    // Thrust, drag and the pull of gravity along the nose. In level flight at full throttle they
    // balance where 0.0035 * spd * spd = 15, at about 65 m/s. A glider has no thrust and gains
    // speed in the air only with its nose down.
    float accel = (glides ? 0 : 15 * thr_set) - 0.0035f * spd * spd - 9.8f * std::sin(pitch_a);
    if (glides && grounded && stick.throttle > 0) accel = spd < RUNS ? RUNS / 3 : accel;         // its pilot runs
    else if (grounded) accel -= (spd > 0 ? 1.5f : 0) + (stick.throttle < 0 ? 9 : 0);
    spd = std::max(spd + accel * dt, glides && !grounded ? GLIDER_LEAST : 0.0f);

    const bool can_lift = spd >= (glides ? GLIDES_FROM : VR);
    pitch_a = approach(pitch_a, nose * (nose > 0 ? 0.45f : 0.5f), 0.9f * dt);
    // On the ground the nose stays level until there is speed enough to lift; then raising it
    // makes climbs positive and starts the flight.
    pitch_a = grounded ? std::clamp(pitch_a, 0.0f, can_lift ? 0.45f : 0.0f) : std::clamp(pitch_a, -0.6f, 0.5f);
    // A plane too slow to fly sinks by 0.9 for each m/s below VR: at 20 m/s that is 3.6 m/s.
    const float sinks = grounded ? 0 : glides ? 1 + 0.6f * std::max(0.0f, GLIDER_LEAST - spd) : 0.9f * std::max(0.0f, VR - spd);
    const float climbs = spd * std::sin(pitch_a) - sinks;

    steer = approach(steer, stick.steer, 2 * dt);
    // On the ground it can't turn while standing, turns best from 8 m/s on, and from 20 m/s drops
    // to 0.18 rad/s.
    const float turns = !grounded ? 0.55f : 0.45f * std::clamp(spd / 8, 0.0f, 1.0f) * (spd >= 20 ? 0.4f : 1.0f);
    heading += turns * steer * dt;
    rotation = {0, heading, 0};

    const float level_speed = spd * std::cos(pitch_a);
    Vec3 way = fwd() * level_speed;
    const float height = position.y;
    _blown_into(slide(way + UP * climbs, dt), way);
    _feel_for_hold(climbs, height, dt);
    if (length(way) < 0.99f * level_speed) {     // into a wall the speed goes; its nose comes round, to the side that was more open
        spd = approach(spd, std::max(dot(way, fwd()), 0.0f), SCRAPES * dt);
        // The side is chosen once per contact and _scrapes_t holds it for half a second, so the
        // nose doesn't swing to and fro along the wall. The direction the wall pushed it counts
        // most, with a little weight for the steering.
        if (_scrapes_t <= 0) _turns_away = std::copysign(TURNS_AWAY, 0.1f * steer - dot(way, right()));
        _scrapes_t = 0.5f;
        heading += _turns_away * dt;
    }
    _scrapes_t -= dt;

    // grounded is from before the move, so this happens at touchdown and not while rolling. Coming
    // down at 8 m/s costs 64 hp and reports a crash of 26.
    if (!grounded && position.y <= floor + LANDED && (climbs < -6 || pitch_a < -0.25f) && game) {
        hp = std::max(hp - 8 * std::abs(climbs), 0.0f);
        game->car_harm.on_crash(this, 2 * std::abs(climbs) + 10);
    }
    if (position.y < floor) {
        position.y = floor;
        pitch_a = spd >= VR ? std::max(pitch_a, 0.0f) : 0;
    }
    _stay_on_the_map(WING_TOP);
}

// It slides along what stands in its way.
void Car::_blown_into(const Moved& moved, Vec3& drift) {
    // Only the first wall it moves into counts; floors, roofs and surfaces it is leaving are
    // passed over.
    for (const Hit& hit : moved.hits) {
        const Vec3 n = level(hit.normal);
        if (std::abs(hit.normal.y) > 0.7f || length(n) < 0.01f) continue;
        const float impact = -dot(drift, unit(n));
        if (impact <= 0) continue;
        _crash(hit, unit(n), impact, dynamic_cast<Car*>(hit.body));
        // Takes away all speed into the wall and a tenth more, so an impact of 10 leaves it moving
        // off at 1.
        drift += unit(n) * (impact * 1.1f);
        return;
    }
}

// A roof's edge or a mast below its tail or wing: it neither falls nor lands.
void Car::_feel_for_hold(float climbs, float height, float dt) {
    // Counts the time in which it sinks by less than 30% of what was wanted, and starts again from
    // 0 otherwise. With climbs -5 and dt 0.02 it should fall 0.1, so less than 0.03 counts as
    // caught. height must be from before the move.
    caught_t = climbs < -0.3f && height - position.y < -0.3f * climbs * dt ? caught_t + dt : 0;
}

void Car::_stay_on_the_map(float top) {
    position = {std::clamp(position.x, -EDGE, EDGE), std::min(position.y, top), std::clamp(position.z, -EDGE, EDGE)};
    lat = 0;
}

// Nobody flies it: it comes down, but for one that its own rules move.
void Car::_settle(float dt) {
    if (mode == "player" || has_mark(marks::PHELI)) return;
    _drift = {}, alt_v = pitch_a = thr_set = 0;
    position.y = std::max(_heli_floor(), position.y - 12 * dt);
    rotation = {0, heading, 0};
}

void Car::_heli_setup_rotors() {
    static const auto disc = disc_material();
    static const auto main_disc = Mesh::tube(HELI_MAIN_DIAM / 2, HELI_MAIN_DIAM / 2, 0.012f, 24), tail_disc = Mesh::tube(0.63f, 0.63f, 0.012f, 24);
    static const auto blade = [] {
        auto dark = std::make_shared<Material>();
        dark->name = "RotorBlade";
        dark->color = {0.1f, 0.1f, 0.11f};
        dark->metal = 0.55f, dark->rough = 0.42f;
        dark->both_sides = true;
        return dark;
    }();
    for (const char* name : {"RotorMain", "RotorTail"})
        if (Visual* const part = model->find<Visual>(name)) part->material = blade;
    if (Visual* const rotor_ = model->find<Visual>("RotorMain")) rotor_->scale = {HELI_MAIN_DIAM / HELI_AUTH_DIAM, 1, HELI_MAIN_DIAM / HELI_AUTH_DIAM};
    for (const bool tail : {false, true})
        if (Visual* const blur = model->find<Visual>(tail ? "RotorTailBlur" : "RotorBlur")) {
            blur->mesh = tail ? tail_disc : main_disc;
            // The meshes are shared by all helicopters, but the material is copied, since
            // _heli_visual() changes its alpha to suit this rotor's speed.
            blur->material = std::make_shared<Material>(*disc);
            blur->scale = {1, 1, 1};
            blur->rotation = {0, 0, tail ? PI / 2 : 0};
            blur->shadow = Visual::NONE;
            blur->visible = false;
        }
}

void Car::_heli_visual(float dt) {
    if (mode != "player" && !has_mark(marks::PHELI)) rotor = approach(rotor, 0, 0.3f * dt);
    // The disc begins to show above rotor 0.2 and is full at 0.8. At 0.5, spin is 20 and blur 0.5:
    // blades at 0.875 opacity, disc at 0.09 alpha.
    const float spin = 40 * rotor, blur = std::clamp((spin - 8) / 24, 0.0f, 1.0f);
    if (Visual* const main = model->find<Visual>("RotorMain")) {
        // remainder() keeps the angle within half a turn either way, so it doesn't grow and lose
        // precision in a long flight.
        main->rotation.y = std::remainder(main->rotation.y + spin * dt, 2 * PI);
        main->opacity = 1 - 0.25f * blur;
    }
    if (Visual* const tail = model->find<Visual>("RotorTail")) {
        tail->rotation.x = std::remainder(tail->rotation.x + 1.6f * spin * dt, 2 * PI);
        tail->opacity = 1 - 0.25f * blur;
    }
    for (const char* name : {"RotorBlur", "RotorTailBlur"})
        if (Visual* const disc = model->find<Visual>(name)) disc->visible = blur > 0.05f, disc->material->color.a = 0.18f * blur;

    // It hangs below its rotor: nose down to gain speed, up to lose it, and never quite still.
    const bool hangs = position.y > _heli_floor() + 0.5f;
    const float sway = hangs ? 0.025f * std::sin(1.3f * _in_air_t) + 0.015f * std::sin(0.71f * _in_air_t + 1) : 0;
    const float dives = 0.12f * std::clamp(spd / 38, -0.4f, 1.0f) + 0.2f * std::clamp(_surges / 10, -1.0f, 1.0f);
    const float banks = -0.3f * steer * std::clamp(spd / 20, 0.3f, 1.0f) - 0.22f * std::clamp(_slips / 14, -1.0f, 1.0f);
    _pitch = eased(_pitch, hangs ? dives + 0.5f * sway : 0, 2.5f, dt);
    _roll = eased(_roll, hangs ? banks + sway : 0, 2.5f, dt);
    model->rotation = {_pitch, 0, _roll};
}

void Car::_wing_visual(float dt) {
    // The model's pitch is positive with the nose down, the opposite of pitch_a, hence the minus.
    _pitch = eased(_pitch, -pitch_a, 6, dt);
    _roll = eased(_roll, position.y > _heli_floor() + 1 ? -0.55f * steer : 0, 3, dt);
    model->rotation = {_pitch, 0, _roll};
    if (Node* const prop = model->find("Prop")) prop->rotation.z = std::remainder(prop->rotation.z + (60 * rotor + (mode == "player" ? 2 : 0)) * dt, 2 * PI);
}

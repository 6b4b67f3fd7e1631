#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "effects/boom.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/car_harm.h"
#include "vehicles/car.h"

#include <algorithm>

// Out of a moving car, off a motorbike, or away from a blast: he flies, rolls or lies, and is on his feet again.

namespace {

constexpr const char *FALLS = "x_knockdown_fwd", *RISES = "x_getup_front";

}  // namespace

// Out at full speed: he rolls, the car drives on.
void Player::_bail_out(Car& vehicle) {
    const Vec3 left = -vehicle.right(), speed = vehicle.fwd() * vehicle.spd, seat = vehicle.seat_for(*hum).origin;
    const float kmh = vehicle.kmh();
    Vec3 spot = _exit_spot(vehicle), side = left;
    if (somewhere(spot)) {
        if (dot(spot - vehicle.position, left) < 0) side = -left;
    } else {
        spot = vehicle.exit_point(0);
        if (!world->is_walkable(spot.x, spot.z)) side = -left, spot = vehicle.exit_point(1);
        spot.y = world->ground_base(spot.x, spot.z);
    }
    vehicle.mode = "parked";
    vehicle.driver = {};
    vehicle.coast_t = 8;
    vehicle.lost_rider = true;
    vehicle.set_door(0);
    car = {};
    enter_t = exit_t = 0;
    const Vec3 door = lerp(seat, spot, 0.5f);
    _exit_to = {basis(Vec3{0, vehicle.heading, 0}), {door.x, spot.y + 0.05f, door.z}};
    _stand_up();
    _stand_free();
    hum->unmark(marks::ENTERING);
    mask &= ~C::L_CAR;
    _bail_nocar_t = 0.3f;
    _bail_v = speed * 0.55f + side * 3;
    if (length(_bail_v) > 12) _bail_v = unit(_bail_v) * 12;
    _bail_t = BAIL_T, _over_t = _lies_t = 0;
    game->car_harm.player_car_cd = BAIL_T;                // the car that he leaves does not run him over
    velocity = _bail_v;
    heading = heading_of(_bail_v);
    hum->pose->riding = 0;
    hum->set_weapon(weapon());
    combat->stop();
    damage(std::clamp((kmh - CALM) * 0.25f, 2.0f, 18.0f));
    combat->dodge_start("landroll");
    shake = std::max(shake, 0.3f);
    _say_at("melee_thud", 0, -6, 0.1f, 3, 0.8f);
}

// He flies on from his saddle, over a car if he gets past it. What is too high or too long for that throws him aside.
void Player::bike_throw(Vec3 at_speed) {
    constexpr float AHEAD = 1.2f, SEAT = 0.4f, ASIDE = 5;    // m, m, m/s
    Car* const vehicle = car.get();
    if (!vehicle) return;
    _bail_out(*vehicle);
    const Vec3 flat = level(at_speed);
    position = vehicle->position + UP * SEAT;
    thrown_off = vehicle;
    pass_through(vehicle);
    for (const float turned : {0.0f, 0.45f, -0.45f, 0.9f, -0.9f}) {      // straight on, or over a corner of what is too long for him
        _bail_v = basis(Vec3{0, turned, 0}) * unit(flat) * std::clamp(0.6f * length(flat), 5.0f, 15.0f);
        if ((_over_t = _past_cars(position + unit(_bail_v) * AHEAD)) > 0) break;
    }
    if (_over_t > 0) {
        position += unit(_bail_v) * AHEAD;
        _bail_nocar_t = std::max(_bail_nocar_t, _over_t);
    } else {
        mask |= C::L_CAR;
        _bail_nocar_t = BAIL_T;
        const Vec3 left = left_of(unit(flat));
        _bail_v = (blocked({world_place().basis, position}, left * 2) ? -left : left) * ASIDE;
    }
    velocity = _bail_v;
    combat->stop();
    damage(std::clamp(0.8f * length(flat), 5.0f, 30.0f));
    combat->dodge_start("landroll");
    _comes_down();
    heading = heading_of(_bail_v);
}

// Nobody rolls off a motorbike and runs on: he comes down on his chest, slides, and gets up with an effort.
void Player::_comes_down() {
    constexpr float SHORTEST = 0.4f, LEAVES = 0.45f, TOUCHES = 0.9f;         // s; s of the clip
    _lands_in = std::max(_over_t, SHORTEST);
    hum->action(FALLS, LEAVES, (TOUCHES - LEAVES) / _lands_in, -1, 0.08f);
}

void Player::_gets_up(bool wants_on, float dt) {
    constexpr float SLIDES = 0.2f, PACE = 1.3f, STANDS = 1.5f, WEAK = 0.48f;           // s before the throw is over; of the clip; s of it; s
    constexpr float FADES = 0.4f;                // s, with which a clip ends
    if (const Vec3 slides = _is_down() && _lands_in <= 0 ? hum->out_of_wall(position, dt) : Vec3{}; slides != Vec3{}) push(slides);
    if (hum->act_clip == FALLS) {
        if (_lands_in > 0 && (_lands_in -= dt) <= 0) {
            shake = std::max(shake, 0.45f);
            _say_at("body_fall", 0.2f, 0, 0.1f, 4);
            const float left = hum->act_len - hum->act_t, lies = _bail_t - SLIDES + FADES;
            if (lies > left) hum->action(FALLS, hum->act_start + hum->act_t * hum->act_rate, hum->act_rate * left / lies);       // stunned, he lies longer than the clip
        }
        if (_bail_t < SLIDES) hum->action(RISES, 0, PACE, STANDS, 0.15f);
    } else if (hum->act_clip == RISES) {
        if (_bail_t > 0) _land_dip = WEAK;       // his first steps are no run
        else if (wants_on && _land_dip <= 0) hum->action_stop();
    }
}

bool Player::_is_down() const { return hum->act_clip == FALLS || hum->act_clip == RISES; }

float Player::on_his_feet() const {
    constexpr float KNEELS = 0.5f, STEPS = 1.2f; // s of the clip
    if (!_is_down()) return 1;
    return hum->act_clip == RISES ? smoothstep(KNEELS, STEPS, hum->act_start + hum->act_t * hum->act_rate) : 0;
}

// How long he flies, thrown from there, until he comes down behind whatever car stands in his way. 0: something stops him.
float Player::_past_cars(Vec3 from) const {
    constexpr float SHORTEST = 0.45f, LONGEST = 0.6f;        // s
    constexpr float WAIST = 0.5f, ROOFS = 1.45f, WIDE = 0.3f;              // m above his saddle's 0.4
    const auto way = [&](float t) { return _bail_v * (t - t * t / (2 * BAIL_T)); };
    const Vec3 start = position, all = from - start + way(LONGEST);
    const physics::Without without{this, thrown_off.get()};
    const auto meets = [&](float high, uint32_t what) { return physics::sweep(Solid::sphere(WIDE), {{}, start + UP * high}, all, what, without); };
    if (meets(WAIST, C::L_WORLD | C::L_PROP) || meets(ROOFS, C::L_WORLD | C::L_PROP | C::L_CAR)) return 0;

    const Car* const under = dynamic_cast<Car*>(meets(WAIST, C::L_CAR).body);
    const Vec3 drives = under ? under->fwd() * under->spd : Vec3{};
    const auto in_car = [&](float t) { return _in_car(from + way(t) - drives * t); };
    float t = LONGEST;
    if (in_car(t)) return 0;
    while (t > SHORTEST && !in_car(t - 0.05f)) t -= 0.05f;
    return t;
}

bool Player::_in_car(Vec3 at) const {
    return !physics::overlaps(Solid::capsule(0.33f, 1.78f), {{}, at + UP * 0.95f}, C::L_CAR, 1, {this, thrown_off.get()}).empty();
}

// His body's height above his feet's way while he flies over a car: up at once, for its side is near.
float Player::_flies_high() const {
    constexpr float HIGH = 1.5f;                 // m
    if (_over_t <= 0 || _bail_t <= 0) return 0;
    const float k = 2 * (BAIL_T - _bail_t) / _over_t - 1;    // -1 to 1
    return k < 1 ? HIGH * (1 - k * k * (k < 0 ? k * k : 1)) : 0;
}

// Away from what has exploded around him or beside him, and over the ground until the flames on him are out.
void Player::blown_out(Vec3 from, Vec3 at_speed) {
    constexpr float BLAST = 6, FASTEST = 9;      // m/s
    constexpr float STUNNED = 0.8f, BURNS = 0.7f;            // s
    if (health <= 0 || swim_t >= 0 || vault_t >= 0 || combat->iframes > 0) return;
    if (exit_t > 0) {                            // he was just getting out
        exit_t = 0;
        _stand_up();
        hum->set_weapon(weapon());
    }
    _end_stunts();
    _bail_v = unit(level(position - from)) * BLAST + level(at_speed) * 0.5f;
    if (length(_bail_v) > FASTEST) _bail_v = unit(_bail_v) * FASTEST;
    _bail_t = BAIL_T + STUNNED, _over_t = 0, _lies_t = STUNNED;
    velocity = _bail_v;
    combat->stop();
    _comes_down();
    heading = heading_of(_bail_v);
    if (game->boom) game->boom->make_fire(hum, UP * 0.4f, 0.4f, BURNS);
}

void Player::_meet_cars_again() {
    constexpr float ASKS_AGAIN = 0.05f;          // s
    if (_over_t > 0 && _bail_t > 0 && _in_car(position)) return void(_bail_nocar_t = ASKS_AGAIN);      // it drives on below him
    mask |= C::L_CAR;
    if (Car* const ridden = thrown_off.get()) pass_through(ridden, false);
    thrown_off = {};
}

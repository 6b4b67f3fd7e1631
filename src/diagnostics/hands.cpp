/*
 * Plays the game as a person would, by sending key, button and mouse events. Each task is a loop
 * that looks at the game anew, sets the keys for the moment and waits a tick or more, asking
 * _stops() as it goes round. On foot the way is run by _run_to() and the view turned by
 * _turn_to(); at the wheel the work goes to a Driver, made when first needed. go() puts walk(),
 * board(), drive() and get_out() together, and shoot_up() builds on it. A key stays down until
 * something releases it, so tasks that hold keys themselves end with _let_go().
 */
#include "diagnostics/hands.h"

#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/weapons.h"
#include "diagnostics/driver.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/mission_route.h"
#include "rules/pickups.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/camera.h"
#include "platform/input.h"
#include "platform/random.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float TURNS = 4;                       // rad/s: how fast he moves the mouse
constexpr float NOTICES = 0.35f, MISSES = 0.45f; // s until he is on somebody else; m by which he errs
constexpr float RIDES_FROM = 70;                 // m: whoever has further to go takes a car
constexpr float CHEST = 1.25f, TYRES = 0.7f;     // m
constexpr float IN_REACH = 3.3f;                 // m to a car
constexpr float HURT = 45;                       // hit points: time to look after himself

struct ForRange { std::string_view gun; Key key; float to; };      // m: the farthest that it is good for
// The order is the preference: _take_gun() takes the first gun that reaches far enough and has
// rounds. At 38 m without rifle rounds the smg (35) and the shotgun (12) are passed over for the
// pistol; the shotgun's second entry, to 40, counts only when the pistol is empty too.
constexpr ForRange GUNS_BY_RANGE[] = {{"rifle", Key::N9, 90}, {"smg", Key::N4, 35}, {"shotgun", Key::N8, 12}, {"pistol", Key::N3, 60}, {"shotgun", Key::N8, 40}};

}  // namespace

// Sends an event only when the state changes, so loops may call it every tick without flooding the
// input with repeated presses.
void Hands::hold(Key key, bool on) {
    if (input::held(key) != on) input::send({.kind = Event::KEY, .key = key, .pressed = on});
}

void Hands::hold(Mouse button, bool on) {
    if (input::held(button) != on) input::send({.kind = Event::BUTTON, .button = button, .pressed = on});
}

// Three ticks down and three up: the press lasts long enough to be noticed, and a second tap
// straight after it is a new press. The caller waits six ticks, and whatever else it holds stays
// held meanwhile.
Task Hands::tap(Node&, Key key) {
    hold(key, true);
    co_await next_tick(3);
    hold(key, false);
    co_await next_tick(3);
}

// `enough` may be unset, and calling an empty std::function throws, so it is tested first.
bool Hands::_stops() const { return game.player->health <= 0 || (enough && enough()); }

// The driver was added to the game, not to this node, so it has to be retired here as well. The
// handle is empty if he never drove.
void Hands::leaving() {
    _let_go();
    if (Driver* const driver = _driver.get()) driver->retire();
}

// What the loops keep down for longer. F and Z are not in the list because tap() releases them
// itself.
void Hands::_let_go() {
    for (const Key key : {Key::W, Key::A, Key::S, Key::D, Key::SHIFT, Key::SPACE}) hold(key, false);
    hold(Mouse::LEFT, false), hold(Mouse::RIGHT, false);
}

bool Hands::_turn_to(Vec3 point) {
    const Player& player = *game.player;
    const Transform eye = player.cam->world_place();
    const Vec3 f = -unit(eye.basis.z), w = unit(point - eye.origin);
    // Heading and height still to turn, in radians. The camera looks along minus z, hence the sign
    // of f.
    const float yaw = angle_between(heading_of(f), heading_of(w)), pitch = std::asin(w.y) - std::asin(f.y);
    const float a_pixel = game.mouse_sens * (player.aiming ? 0.55f : 1.0f), most = TURNS / 60;
    // Half of what is left per call, at most 4 / 60 = 0.067 rad: an error of 1 rad turns by 0.067,
    // one of 0.05 by 0.025, so the view slows down as it arrives instead of swinging past.
    // Dividing by the angle of a pixel turns this into mouse movement. It counts on one call a
    // tick.
    input::send({.kind = Event::MOTION, .moved = Vec2{-std::clamp(0.5f * yaw, -most, most), -std::clamp(0.5f * pitch, -most, most)} / a_pixel});
    return std::abs(yaw) < 0.03f && std::abs(pitch) < 0.05f;
}

bool Hands::_sees(Vec3 point, float eye) const {
    const Vec3 from = game.player->position + UP * eye;
    // The ray ends at 96 % of the way, so that whatever stands at the point doesn't hide it: over
    // 50 m it stops 2 m short. The mask has only world, cars and props, so people don't block the
    // sight.
    return !physics::ray(from, from + (point - from) * 0.96f, C::L_WORLD | C::L_CAR | C::L_PROP, {game.player});
}

// Without turning the view.
void Hands::_step_to(Vec3 place) {
    // About the sine of 22.5°, which makes eight equal sectors. With the goal 30° to the right,
    // ahead is 0.87 and aside 0.5: W and D. At 20° aside is 0.34: W alone.
    constexpr float SLANT = 0.38f;               // one key or two: eight ways to go
    const Basis view = game.player->cam->world_place().basis;
    const Vec3 way = unit(level(place - game.player->position));
    const float ahead = -dot(way, unit(level(view.z))), aside = dot(way, unit(level(view.x)));
    hold(Key::W, ahead > SLANT), hold(Key::S, ahead < -SLANT), hold(Key::A, aside < -SLANT), hold(Key::D, aside > SLANT);
}

// He looks where he runs, and comes towards the eye until it has turned. Where he gets no further he goes round, and over what is low.
void Hands::_run_to(Vec2 to, float dt) {
    const Vec3 at = game.player->position;
    // The view's z points backwards, so a positive product means the goal is behind him; then S
    // brings him nearer while the view still turns.
    const bool behind = dot(Vec3{to.x, at.y, to.y} - at, game.player->cam->world_place().basis.z) > 0;
    _turn_to({to.x, at.y + 1.2f, to.y});
    _held_t += dt;
    if (_held_t > 0.7f) {
        // Less than half a metre in 0.7 s means that something is in the way, and he goes sideways
        // for 1.4 s. A detour under way is not started again.
        if (length(at - _was) < 0.5f && _round_t <= 0) _round_t = 1.4f;
        _was = at, _held_t = 0;
    }
    _round_t -= dt;
    // The side changes every 4 s of game time, so a side that is blocked too is not tried for
    // ever.
    const bool left = int(game.t / 4) % 2 == 0;
    hold(Key::W, !behind), hold(Key::S, behind), hold(Key::SHIFT, true);
    hold(Key::A, _round_t > 0 && left), hold(Key::D, _round_t > 0 && !left);
    // Only the first 0.2 s of a detour: a jump for what is low.
    hold(Key::SPACE, _round_t > 1.2f);
}

Task Hands::walk(Vec3 to, float within) {
    // Makes the first round plan a way, whatever an earlier walk left in _way.
    _plan_t = 0;
    const Player& player = *game.player;
    while (!_stops() && !player.car.get() && length(level(to - player.position)) > within) {
        const Vec2 here = xz(player.position);
        if ((_plan_t -= 1 / 60.0f) <= 0) {
            _plan_t = 1;
            // Planned again every second, as he may have been pushed off it. Near or visible goals
            // are run at directly, others along the streets.
            _way = length(xz(to) - here) < 12 || MissionRoute::_visible(*game.world, here, xz(to)) ? std::vector{here, xz(to)} : MissionRoute::build(*game.world, here, xz(to));
            if (_way.size() < 2) _way = {here, xz(to)};
        }
        while (_way.size() > 1 && length(_way[0] - here) < 2.5f) _way.erase(_way.begin());
        // The last point is never erased above, so there is one to run to even beside the goal.
        _run_to(_way[0], 1 / 60.0f);
        co_await next_tick();
    }
    _let_go();
}

Task Hands::board(Car* wanted) {
    Player& player = *game.player;
    const Handle<Car> asked = wanted;
    // Kept apart from the handle, which is also empty once the wanted car is gone. Only with `any`
    // may another car take its place.
    const bool any = !wanted;
    float tried = 0;
    const auto nearest = [&](const Car* wanted) {            // F takes the nearest
        return std::none_of(game.cars.begin(), game.cars.end(), [&](const Handle<Car>& one) { return one && one.get()->reach(player.position) < wanted->reach(player.position); });
    };
    while (!_stops() && (!player.car.get() || (!any && player.car.get() != asked.get()))) {
        if (player.car.get()) co_await get_out();
        Car* car = asked.get();
        if (any) {
            float least = 1e9f;
            for (Car* one : alive(game.cars)) {
                // Chosen again on each attempt, since the last choice may have driven off or been
                // damaged.
                const bool suits = one->mode == "parked" && one->hp > 200 && one->model && car_kind(one->kind)->family == Family::ROAD && one->service.empty();
                if (const float far = length(one->position - player.position); suits && far < least) least = far, car = one;
            }
        }
        if (!car) break;
        {
            const auto before = enough;
            // Ends the walk as soon as F would take this car, or when the car is gone. The lambda
            // refers to locals of this task, so the old `enough` must be back before the task
            // ends; whatever is assigned to it during the walk is lost.
            enough = [&, before, there = Handle(car)] { return (before && before()) || !there || (there.get()->reach(player.position) < IN_REACH && nearest(there.get())); };
            co_await walk(car->position, 0.5f);
            enough = before;
        }
        co_await tap(*this, Key::F);
        // Waits up to 4 s for him to get in. After 13 attempts the task gives up, so callers have
        // to look whether he has a car.
        for (int k = 0; k < 240 && player.car.get() && player.enter_t > 0; ++k) co_await next_tick();
        if ((tried += 1) > 12) break;
        if (!player.car.get()) co_await next_tick(20);
    }
}

Task Hands::get_out() {
    Player& player = *game.player;
    for (int k = 0; k < 40 && player.car.get() && !_stops(); ++k) {
        // Brakes against the direction of travel: S when rolling forwards, W when rolling
        // backwards. F follows only below 1.5 m/s.
        hold(Key::S, player.car.get()->spd > 1), hold(Key::W, player.car.get()->spd < -1);
        co_await next_tick(5);
        if (Car* const car = player.car.get(); car && std::abs(car->spd) < 1.5f) {
            hold(Key::S, false), hold(Key::W, false);
            co_await tap(*this, Key::F);
            for (int t = 0; t < 300 && player.exit_t > 0; ++t) co_await next_tick();
        }
    }
    _let_go();
}

Driver& Hands::_at_wheel() {
    // One driver serves all rides. If the game has dropped it, the handle is empty and a new one
    // is made.
    if (!_driver) _driver = game.add(std::make_unique<Driver>(game));
    return *_driver.get();
}

Task Hands::drive_after(Handle<Car> target, float near, bool rams) {
    constexpr float AGAINST = 10;                // m
    constexpr float CRAWLS = 6, BEYOND = 25;     // m/s; m: who rams drives on through him, until he is out of the traffic
    Driver& driver = _at_wheel();
    driver.fastest = 26;
    // Reads the target before the loop tests it, so it has to exist when the task starts.
    driver.set_out(xz(target.get()->position));
    if (rams) driver.rams = target;
    while (!_stops() && target && target.get()->hp > 0 && !game.player_on_foot()) {
        const Car& ahead = *target.get();
        driver.head_for(xz(ahead.position + unit(ahead.position - game.player_world_pos()) * (rams ? BEYOND : 0.0f)));
        // The target moves, so reaching the last point given doesn't end the chase.
        driver.arrived = false;
        const float far = length(ahead.position - game.player_world_pos());
        const bool stuck = far < AGAINST && std::abs(game.player->car.get()->spd) < 0.5f;
        // Done only when the target is slow as well: either he is stuck within 10 m of it or he is
        // within `near`. Who rams doesn't settle for `near` while the target is in mode "ai"; then
        // only being stuck ends it.
        if (std::abs(ahead.spd) < CRAWLS && (stuck || (far < near && (!rams || ahead.mode != "ai")))) break;
        co_await next_tick(10);
    }
    driver.stop();
}

Task Hands::drive(Vec3 to, bool stops) {
    Driver& driver = _at_wheel();
    driver.fastest = pace, driver.brakes = brakes;
    if (!driver.set_out(xz(to), stops)) co_return;
    while (!_stops() && !driver.arrived && driver.took < 400 && game.player->car.get() && game.player->car.get()->hp > 0) co_await next_tick();
    driver.stop();
}

// Picks the next leg from where he is now, so a failed ride or a lost car just leads to another
// choice on the next round.
Task Hands::go(Vec3 to, float within) {
    while (!_stops() && length(level(to - game.player_world_pos())) > within) {
        const MissionRoute::Anchor street = MissionRoute::_anchor(*game.world, xz(to));
        const float far = length(level(to - game.player_world_pos()));
        if (game.player_on_foot() && far < RIDES_FROM) {
            co_await walk(to, within);
        } else if (game.player_on_foot()) {
            co_await board(nullptr);
        } else {
            co_await drive(to, true);
            const float left = length(level(to - game.player_world_pos()));
            // He leaves the car only where driving on won't help: within 35 m, with no street near
            // the goal, or within 8 m of its street point. With a goal 50 m off the street he
            // stops there, gets out, and walks, as 50 is less than 70.
            if (!_stops() && left > within && (left < RIDES_FROM / 2 || !street || length(street.p - xz(game.player_world_pos())) < 8)) co_await get_out();
        }
        co_await next_tick();
    }
}

bool Hands::_loaded(std::string_view gun) const {
    const auto left = game.player->ammo.find(gun);
    return game.player->has_weapon(gun) && left != game.player->ammo.end() && left->second.loaded + left->second.reserve > 0;
}

bool Hands::_take_gun(float far) {
    for (const ForRange& choice : GUNS_BY_RANGE) {
        if (far > choice.to || !_loaded(choice.gun)) continue;
        // Down for half of every 0.4 s until the gun is in his hand. True means that there is a
        // gun to take, not that he already holds it.
        hold(choice.key, game.player->weapon() != choice.gun && std::fmod(game.t, 0.4f) < 0.2f);         // again, if he had no hand free
        return true;
    }
    return false;
}

Vec3 Hands::_nearest(float within, const std::function<bool(std::string_view)>& helps) const {
    Vec3 best = NOWHERE;
    for (const Pickups::Item& item : game.pickups.items) {
        const float far = length(item.pos - game.player_world_pos());
        // `within` shrinks to the distance of each find, so the last one kept is the nearest.
        if (item.wait <= 0 && helps(item.type) && far < within) best = item.pos, within = far;
    }
    return best;
}

Vec3 Hands::_remedy(float within) const {
    return _nearest(within, [&](std::string_view type) { return type == "health" || (type == "armor" && game.player->armor < 20); });
}

Vec3 Hands::_rounds(float within) const {
    // NOWHERE also when any listed gun still has rounds, so callers fetch ammunition only when all
    // are empty.
    if (std::any_of(std::begin(GUNS_BY_RANGE), std::end(GUNS_BY_RANGE), [&](const ForRange& choice) { return _loaded(choice.gun); })) return NOWHERE;
    return _nearest(within, [](std::string_view type) { return type == "pistol" || type == "smg"; });
}

// From afar and always on the move; who is badly hurt looks for a health pack first.
Task Hands::fight(std::function<std::vector<Ped*>()> foes) {
    Player& player = *game.player;
    float burst = 0, new_t = 0;
    // Only compared, never followed: this person may be gone by the next tick.
    const Ped* last = nullptr;
    Vec3 errs;
    while (!_stops()) {
        const std::vector<Ped*> left = foes();
        if (left.empty()) break;
        if (!game.player_on_foot()) {
            co_await get_out();
            continue;
        }
        if (const Vec3 remedy = player.health < HURT ? _remedy(70) : NOWHERE; somewhere(remedy)) {
            _let_go();
            co_await walk(remedy, 0.8f);
            continue;
        }
        if (const Vec3 rounds = _rounds(150); somewhere(rounds)) {
            _let_go();
            co_await walk(rounds, 0.8f);
            continue;
        }
        const Ped* nearest = nullptr;
        float least = 1e9f;
        for (const Ped* one : left) {
            // Being hidden counts as 60 m more: a foe in sight at 50 m comes before one behind a
            // wall at 5 m.
            const float far = length(one->position - player.position) + (_sees(one->position + UP * CHEST) ? 0 : 60);
            if (far < least) least = far, nearest = one;
        }
        const Vec3 chest = nearest->position + UP * CHEST;
        const float far = length(chest - player.position);
        const bool armed = _take_gun(far), seen = _sees(chest);
        burst += 1 / 60.0f, new_t += 1 / 60.0f;
        if (nearest != last) last = nearest, new_t = 0;
        // A new error about every 0.3 s; with one each tick the view would only tremble and never
        // settle on the wrong spot.
        if (std::fmod(burst, 0.3f) < 1 / 60.0f) {
            const float x = luck.uniform(-MISSES, MISSES), y = luck.uniform(-MISSES, MISSES), z = luck.uniform(-MISSES, MISSES);
            errs = {x, y, z};
        }
        if (!seen || far > 70) {
            hold(Mouse::LEFT, false), hold(Mouse::RIGHT, false);
            _run_to(xz(chest), 1 / 60.0f);
        } else {
            if (BulletTime::I && !BulletTime::I->slow() && BulletTime::I->energy > 0.6f && left.size() > 1) co_await tap(*this, Key::Z);
            // For 0.35 s after a change of foe he doesn't turn at all, as _turn_to() is not even
            // called. The sidestep changes direction every 0.9 s.
            const bool on = new_t > NOTICES && _turn_to(chest + errs), aside = int(burst / 0.9f) % 2 == 0;
            hold(Key::SHIFT, false), hold(Key::SPACE, false), hold(Key::W, false);
            hold(Key::S, far < 18), hold(Key::A, aside), hold(Key::D, !aside);
            hold(Mouse::RIGHT, true);
            // Bursts: 0.4 s of fire, 0.2 s of pause.
            hold(Mouse::LEFT, armed && (on || player.on_target) && std::fmod(burst, 0.6f) < 0.4f);
        }
        co_await next_tick();
    }
    _let_go();
}

// With rounds to fire by car up to it, then out and at it with the rifle.
Task Hands::shoot_up(Handle<Car> target) {
    constexpr float IN_FRONT = 3, MUZZLE = 1;    // m before its middle: it doesn't hide itself; m above the ground, over bonnets
    while (!_stops() && target && target.get()->mode != "wreck" && target.get()->hp > 0) {
        const Vec3 at = target.get()->position;
        const float far = length(at - game.player_world_pos());
        if (const Vec3 rounds = _rounds(600); somewhere(rounds)) {
            _let_go();
            co_await go(rounds, 0.8f);
        } else if (!game.player_on_foot()) {
            co_await drive_after(target, 30);
            // drive_after() also returns when the chase has failed; the next round then measures
            // the distance again and chooses between car and feet.
            co_await get_out();
        } else if (far > 75) {
            co_await board(nullptr);
        } else if (!_sees(at + UP * TYRES - unit(at - game.player->position) * IN_FRONT, MUZZLE) && far > 5) {
            hold(Mouse::LEFT, false), hold(Mouse::RIGHT, false);
            _run_to(xz(at), 1 / 60.0f);
        } else {
            // Aims ahead of a moving car, further with speed and distance: at 15 m/s and 60 m the
            // point lies 15 * 60 / 300 = 3 m before it.
            const bool armed = _take_gun(far), on = _turn_to(at + UP * TYRES + target.get()->fwd() * (target.get()->spd * far / 300));
            hold(Key::W, far > 30), hold(Key::SHIFT, false), hold(Key::A, false), hold(Key::D, false), hold(Key::S, far < 9);
            hold(Mouse::RIGHT, true), hold(Mouse::LEFT, on && armed);
        }
        co_await next_tick();
    }
    _let_go();
}

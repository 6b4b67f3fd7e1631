/*
 * Plays side jobs and street races through keys and mouse, and prints how far it got and what it
 * earned. Both kinds begin with _sit, which puts the player into a new vehicle remembered in _car,
 * and then loop while the job or race lasts. The inherited enough is the shared stop test, set
 * anew before a drive or a walk so that control comes back once the goal has changed. A pass may
 * thus end early, and the next one goes on from whatever state it finds.
 */
#include "diagnostics/earner.h"

#include "activities/side_content.h"
#include "activities/side_jobs.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "diagnostics/driver.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/mission_route.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>
#include <map>

namespace {

constexpr int FAR_ENOUGH = 5;                    // level at which he calls it a day

// How the others drive in a race.
class RivalWatch {
public:
    explicit RivalWatch(Game& game) : _game(game) {}
    void look() {
        for (Car* car : alive(_game.cars)) {
            if (!car->has_mark(marks::RACE_RIVAL)) continue;
            Seen& seen = _seen[car->kind];
            const Vec3 at = car->position;
            seen.time += 1 / 60.0f;
            seen.puts += somewhere(seen.was) && length(at - seen.was) > std::abs(car->spd) / 60 + 0.4f;
            seen.off += _game.world->is_road(at.x, at.z) ? 0 : std::abs(car->spd) / 60;
            seen.stands += std::abs(car->spd) < 1 ? 1 / 60.0f : 0;
            // It begins as NOWHERE, so the first look at a car can't pass for a jump.
            seen.was = at;
            seen.left = _left(*car);
            const Car* const other = _touched(*car);
            seen.calm = other ? 0 : seen.calm + 1 / 60.0f;
            if (other && !seen.touches_now) {
                ++seen.touches;
                say("RACE %s touches %s %s at %.0f %.0f, %.0f m/s against %.0f, who is %.1f m ahead and %.1f m to the right", car->kind.c_str(), other->mode.c_str(), other->kind.c_str(), double(at.x), double(at.z), double(car->spd), double(other->spd), double(dot(other->position - at, car->fwd())), double(dot(other->position - at, car->right())));
            }
            // A touch lasts until calm has reached 1 again, so cars that scrape along each other
            // with short gaps count as one touch and print one line.
            seen.touches_now = seen.calm < 1;
        }
    }
    void tell() const {
        for (const auto& [kind, seen] : _seen)
            say("RACE   the %s: %.0f s, touched others %d times, %.0f m beside the street, stood %.0f s, put elsewhere %d times, %.0f m from the finish", kind.c_str(), double(seen.time), seen.touches, double(seen.off), double(seen.stands), seen.puts, double(seen.left));
    }

private:
    // One for each kind of car, not for each car. calm begins well above 1, so a car that has met
    // nobody yet isn't taken to be touching.
    struct Seen { Vec3 was = NOWHERE; float time = 0, off = 0, stands = 0, calm = 9, left = 0; int touches = 0, puts = 0; bool touches_now = false; };
    float _left(const Car& car) const {
        // What is left is the running length at home less that at the car's own index. The index
        // is held to the last entry so that it can't read past the end.
        const RaceCourse& course = SideContent::I->races[size_t(SideContent::I->race)];
        return course.lcum[size_t(course.home)] - course.lcum[std::min(size_t(car.ai.k), course.lcum.size() - 1)];
    }
    const Car* _touched(const Car& car) const {
        constexpr float NEAR = 0.06f;            // m
        for (const Car* other : alive(_game.cars)) {
            // Two boxes on the ground are apart if on one of their four side directions the
            // centres lie further from each other than both half widths together. Two parallel
            // cars with hull.x 1 touch at 2.05 m side by side, as 1 + 1 + 0.06 is 2.06, but not at
            // 2.1 m. Beyond 8 m the test is skipped.
            const Vec3 way = level(other->position - car.position);
            if (other == &car || length(way) > 8) continue;
            const Vec3 axes[] = {car.fwd(), car.right(), other->fwd(), other->right()};
            const auto half = [](const Car& one, Vec3 axis) { return std::abs(dot(axis, one.fwd())) * one.hull.y + std::abs(dot(axis, one.right())) * one.hull.x; };
            if (std::none_of(std::begin(axes), std::end(axes), [&](Vec3 axis) { return std::abs(dot(way, axis)) > half(car, axis) + half(*other, axis) + NEAR; })) return other;
        }
        return nullptr;
    }
    Game& _game;
    std::map<std::string, Seen> _seen;
};

}  // namespace

Task Earner::_sit(const std::string& vehicle, Vec3 at, float heading) {
    Player& player = *game.player;
    while (game.death.wasted_t > 0) co_await next_tick();
    // The order matters: he has to be out before his last vehicle is removed, and the new one has
    // to stand there before he can enter it.
    player.exit_car(true);
    co_await next_tick(5);                       // or a new race wouldn't begin
    // Each try brings its own vehicle, so the last one goes, if it still exists. On the first call
    // the handle is empty and nothing is removed.
    if (Car* const last = _car.get()) game.traffic._remove_car(last);
    game.crime.forget(), game.police.dismiss();
    player.health = 100;
    // Ammo is set, not added, so that what one try used or found doesn't change the next.
    player.ammo["pistol"] = {17, 85}, player.ammo["shotgun"] = {6, 24}, player.ammo["rifle"] = {30, 60};             // as on the first day
    Car* const car = game.traffic._add_car({at.x, game.world->ground_base(at.x, at.z), at.z}, heading, {0.95f, 0.4f, 0.2f}, "parked", vehicle);
    if (vehicle == "ambulance" || vehicle == "firetruck") car->make_service(vehicle);
    _car = car;
    player.position = at + UP;
    player.enter_car(car);
    while (player.enter_t > 0) co_await next_tick();
}

// Where ambulances stand.
bool Earner::_at_hospital(Vec2 street) const {
    constexpr float NEAR = 110;                  // m
    const SpecialPlace* const hospital = game._nearest_special("hospital", {street.x, 0, street.y});
    // False too if there is no hospital at all.
    return hospital && length(xz(hospital->door) - street) < NEAR;
}

Task Earner::work(const std::string& vehicle, int tries) {
    SideJobs& jobs = *SideJobs::I;
    int reached = 0;
    float minutes = 0;
    // Pay is measured as the difference in cash over all tries, so whatever else he gains or loses
    // on the way is in it.
    const int before = game.player->cash;
    std::string levels;
    for (int k = 0; k < tries; ++k) {
        constexpr float ELSEWHERE = 150;         // m: where nothing burns any more
        const Vec3 last = game.player_world_pos();
        Vec2 from = xz(last), to;
        // from begins at his own place, at distance 0, so at least one street is drawn and to is
        // set. An ambulance draws on until a hospital is near as well.
        while (length(from - xz(last)) < ELSEWHERE || (vehicle == "ambulance" && !_at_hospital(from))) {
            const std::vector<Vec2>& street = luck.pick(game.world->edges).pts;
            // He faces along the street: from its front towards its back, and from any other point
            // towards its front.
            from = luck.pick(street), to = street.front() == from ? street.back() : street.front();
        }
        co_await _sit(vehicle, {from.x, 0, from.y}, heading_of(to - from));
        const float begun = game.t;
        co_await tap(*this, Key::J);
        int level = 0;
        Vec3 goal;
        // If the key began no job, the loop is passed over and the try counts as level 0.
        while (jobs.active()) {
            goal = jobs.target;
            level = jobs.level_;
            if (level >= FAR_ENOUGH) {
                co_await tap(*this, Key::J);
                break;
            }
            // goal and level are copies, since jobs changes both while he drives. The drive ends
            // with the job, with a new level, or when the target has moved more than 8 m from
            // where it was.
            enough = [&jobs, goal, level] { return !jobs.active() || jobs.level_ != level || length(jobs.target - goal) > 8; };
            if (game.player_on_foot()) {
                // On foot a moved target is no reason to stop, as he needs his vehicle in any
                // case.
                enough = [&jobs] { return !jobs.active(); };
                co_await board(_car.get());
            } else if (jobs.job == "vigilante") {
                co_await _stop_crook();
            } else if (jobs.job == "fire") {
                co_await _put_out(goal);
            } else {
                co_await drive(goal, true);
            }
            // Gives the game a tick even if the step above returned at once; without it the loop
            // could spin without time passing.
            co_await next_tick();
        }
        // The last test belongs to this job and would cut short whatever he drives next.
        enough = {};
        minutes += (game.t - begun) / 60;
        reached += level >= FAR_ENOUGH;
        const Vec3 at = game.player_world_pos();
        say("WORK %s: try %d reached level %d in %.0f s, at (%.0f, %.0f), %s, on the way to (%.0f, %.0f)", vehicle.c_str(), k + 1, level, double(game.t - begun), double(at.x), double(at.z),
            game.player_on_foot() ? "on foot" : "at the wheel", double(goal.x), double(goal.z));
        levels += " " + std::to_string(level);
    }
    // The least of 0.01 minutes keeps the division from failing when no time was spent.
    say("WORK %s: level %d in %d of %d tries; levels%s; $%.0f a minute", vehicle.c_str(), FAR_ENOUGH, reached, tries, levels.c_str(), double(game.player->cash - before) / double(std::max(minutes, 0.01f)));
}

// Into him until he stands or keeps before him, out, and at him with a gun until he burns; then away, before he blows up.
Task Earner::_stop_crook() {
    // One call is one attack: chase, back off, get out, shoot. If the crook still drives after it,
    // work calls again, and a call that finds him burning only takes the player away from him.
    constexpr float APART = 6.5f, SAFE = 18, BACKS = 2.5f, LEAVES = 4, FOLLOWS = 7, IN_RANGE = 25, LOOKS = 3, STUCK = 0.8f, BLAST = 13;         // m, m, s, s, s, m, m, s, m
    SideJobs& jobs = *SideJobs::I;
    const int level = jobs.level_;
    co_await next_tick(2);                       // now he is on his way
    _car = game.player->car;                     // he may have had to take another one
    // The job gives only a position, so the crook is the car within half a metre of it that isn't
    // the player's own. That is why the target must have settled first.
    Handle<Car> crook;
    for (Car* one : alive(game.cars))
        if (one != _car.get() && length(one->position - jobs.target) < 0.5f) crook = one;
    const auto over = [&jobs, level] { return !jobs.active() || jobs.level_ != level; };
    // Below a quarter of the full hit points, or gone altogether.
    const auto burns = [crook] { return !crook || crook.get()->hp < 0.25f * Car::MAX_HP; };
    // A crook who is gone counts as endlessly far, so no test for nearness holds.
    const auto far = [this, crook] { return crook ? length(crook.get()->position - game.player_world_pos()) : 1e9f; };
    if (!crook) co_return;
    const auto by_fire = [this, crook] {             // what burns blows up, and takes his own car with it
        for (const Car* one : alive(game.cars))
            if (_car && one != _car.get() && one != crook.get() && one->fire_t > 0 && length(one->position - _car.get()->position) < BLAST) return true;
        return false;
    };
    // Asks from where the driver would step out, so the chase doesn't end beside a wall that he
    // couldn't shoot past.
    const auto in_sight = [this, crook] {
        const Car* const own = _car.get();
        return own && crook && somewhere(_place_to_shoot(own->exit_point(), own->exit_point(), *crook.get()));
    };
    // follows lives inside the closure and adds up over the whole chase; losing sight only halts
    // it. A slow crook adds 4/6 at each asking and passes 7 at the eleventh, in under two seconds,
    // while one who drives on takes about seven.
    enough = [follows = 0.0f, over, burns, far, in_sight, crook]() mutable {
        const bool slow = crook && std::abs(crook.get()->spd) < 3;
        if (far() < IN_RANGE && in_sight()) follows += (slow ? 4 : 1) / 6.0f;            // asked six times a second
        return over() || burns() || follows > FOLLOWS;
    };
    if (!burns()) co_await drive_after(crook, 14, true);
    const float begun = game.t;
    // Settled once before the loop, so that he doesn't change in the middle from making room for a
    // shot to fleeing from the blast.
    const bool leaves = burns();
    float still = 0;                             // s
    // Near the place where shooting failed last time he has longer to drive and keeps moving, or
    // he would get out at the same useless spot.
    const auto in_vain = [this] { return _car && length(_car.get()->position - _in_vain) < APART; };
    while (!over() && _car && !game.player_on_foot() && game.t - begun < (leaves || in_vain() ? LEAVES : BACKS) && (leaves ? far() < SAFE || by_fire() : far() < APART || in_vain() || by_fire() || !in_sight())) {
        const Car& own = *_car.get();
        const bool ahead = dot(crook.get()->position - own.position, own.fwd()) > 0;
        // A point 3 m beyond his own bumper on the side away from the crook, to learn whether
        // there is street to retreat to.
        const Vec3 next = own.position + own.fwd() * ((ahead ? -1.0f : 1.0f) * (own.hull.y + LOOKS));
        // With the crook ahead he reverses if the way is open and otherwise goes forward past him.
        // With the crook behind it is the other way round.
        const bool open = game.world->is_road(next.x, next.z) && still < STUCK, back = ahead == open, on_right = dot(crook.get()->position - own.position, own.right()) > 0;
        // Once past STUCK it goes on growing even if the car moves again, so he keeps the new
        // direction and doesn't swing back into what held him.
        still = std::abs(own.spd) < 0.5f || still > STUCK ? still + 1 / 60.0f : 0;
        hold(Key::S, back), hold(Key::W, !back);
        hold(Key::A, !back && on_right), hold(Key::D, !back && !on_right);           // round him
        co_await next_tick();
    }
    // Keys stay down until they are let go, so this comes before every way out of the method.
    for (const Key key : {Key::W, Key::A, Key::S, Key::D}) hold(key, false);
    if (over()) co_return;
    if (leaves) {
        co_await next_tick(20);
        co_return;
    }
    // While he gets out only the end of the job or level may stop him; that the crook burns counts
    // again once he shoots.
    enough = over;
    co_await get_out();
    enough = [over, burns] { return over() || burns(); };
    const float hp = crook ? crook.get()->hp : 0;
    co_await _shoot_from_car(crook);
    // A loss of less than 1 hit point is a miss: from 80 to 79.5 the place is remembered, to 70 it
    // is forgotten.
    _in_vain = _car && crook && crook.get()->hp > hp - 1 ? _car.get()->position : NOWHERE;
}

// The nearest one beside his door from which nothing is in the way; NOWHERE: there is none.
Vec3 Earner::_place_to_shoot(Vec3 door, Vec3 here, const Car& target) const {
    constexpr float LEASH = 3.7f, MUZZLE = 1, TYRES = 0.7f, APART = 1.2f;          // m
    constexpr int ALL = C::L_WORLD | C::L_CAR | C::L_PROP;
    const Vec3 at = target.position + UP * TYRES;
    for (int k = 0; k < 37; ++k) {
        // k = 0 is where he stands. After that come three rings of twelve points, 30 degrees
        // apart: 1 to 12 at 1.2 m, 13 to 24 at 2.4 m, 25 to 36 at 3.6 m. The first that fits is
        // therefore on the nearest ring.
        const float turn = float(k % 12) * PI / 6, out = APART * float((k + 11) / 12), elbow = k == 0 ? 0.5f : 0.8f;
        // Two lines of fire, one to each side of the muzzle, must both be clear, so that a small
        // error in where he stops doesn't put a corner in the way. Where he already stands a
        // narrower gap will do.
        const Vec3 there = here + Vec3{std::sin(turn), 0, std::cos(turn)} * out, muzzle = there + UP * MUZZLE, aside = unit(cross(at - muzzle, UP)) * elbow;
        const auto meets = [&](Vec3 from, Vec3 to) { return bool(physics::ray(from, to, ALL, {game.player, &target})); };
        // The leash is measured from the door, not from where he is now, so repeated searches
        // can't lead him away step by step. Every new place must also be reachable in a straight
        // line.
        if (length(level(there - door)) < LEASH && (k == 0 || !meets(here + UP * 0.5f, there + UP * 0.5f)) && !meets(muzzle + aside, at) && !meets(muzzle - aside, at)) return there;
    }
    return NOWHERE;
}

// Never so far from his door, nor so long, that he would lose the job.
Task Earner::_shoot_from_car(Handle<Car> target) {
    constexpr float OUTSIDE = 3.8f, LOOKS = 0.8f, RUNS = 4, THERE = 0.6f;          // s, s, m/s, m
    const float begun = game.t;
    // When he last had a place to shoot from; after 0.8 s without one he gives up and goes back.
    float saw = begun;
    const Player& player = *game.player;
    const Vec3 door = player.position;
    Vec3 stand = NOWHERE;
    // The way back counts as time already spent: 2 m from the door costs 0.5 s, so he turns after
    // 3.3 s and not after 3.8.
    while (target && !enough() && player.health > 0 && game.t - begun + length(player.position - door) / RUNS < OUTSIDE) {
        if (!somewhere(stand)) stand = _place_to_shoot(door, player.position, *target.get());
        if (somewhere(stand)) saw = game.t;
        else if (game.t - saw > LOOKS) break;
        const Vec3 at = target.get()->position + UP * 0.7f;
        // Aims a little ahead of a moving car: 0.6 m at 20 m/s.
        const bool armed = _take_gun(length(at - player.position)), on = _turn_to(at + target.get()->fwd() * (target.get()->spd * 0.03f));
        // The line begins level with him and not at the camera, or a car between the camera and
        // his back would seem to block the shot.
        const Vec3 eye = player.cam->world_place().origin, beside_him = eye + unit(at - eye) * length(player.position + UP - eye);
        const Body* const in_way = on ? physics::ray(beside_him, at, C::L_CAR, {&player, target.get()}).body : nullptr;
        // His own car is in the way, so he takes a step straight away from it, whatever place had
        // been chosen.
        if (in_way && in_way == _car.get()) stand = player.position + unit(level(player.position - _car.get()->position)) * 1.5f;
        const bool there = somewhere(stand) && length(level(stand - player.position)) < THERE;
        if (there) for (const Key key : {Key::W, Key::A, Key::S, Key::D}) hold(key, false);
        else if (somewhere(stand)) _step_to(stand);
        // He fires only while he stands in place, is on target, has the gun out and has no other
        // car in the line.
        hold(Mouse::RIGHT, there), hold(Mouse::LEFT, there && on && armed && !in_way);
        if (there && on) stand = NOWHERE;        // he looks again
        co_await next_tick();
    }
    _let_go();
    constexpr float AT_DOOR = 2;                 // m
    // Ends as soon as the car is within reach, or after 2 s, so that a blocked way can't hold him
    // here.
    for (const float until = game.t + 2; game.t < until && _car && _car.get()->reach(player.position) > AT_DOOR && player.health > 0;) {         // the way he came
        _step_to(door);
        hold(Key::SHIFT, true);
        co_await next_tick();
    }
    _let_go();
}

Task Earner::_put_out(Vec3 at) {
    constexpr float REACHES = 8;                 // m
    SideJobs& jobs = *SideJobs::I;
    const int level = jobs.level_;
    const auto over = [&jobs, level] { return !jobs.active() || jobs.level_ != level; };
    const auto near = [this, at] { return length(game.player_world_pos() - at) < REACHES; };
    // He may come to a halt short of the fire; standing within 16 m is enough to go on to the slow
    // approach.
    const auto before_it = [this, at] { return length(game.player_world_pos() - at) < 2 * REACHES && std::abs(_car.get()->spd) < 0.5f; };
    enough = [over, near, before_it] { return over() || near() || before_it(); };
    co_await drive(at, true);
    for (const float until = game.t + 3; !over() && !near() && game.t < until;) {          // the last metres, at a walk
        // The key is only held below 3 m/s, which keeps him at a crawl.
        hold(Key::W, _car.get()->spd < 3);
        co_await next_tick();
    }
    hold(Key::W, false);
    hold(Mouse::LEFT, true);
    while (!over() && near()) {
        // Brakes only while he still rolls forward, since the same key would otherwise drive him
        // backwards out of range.
        hold(Key::S, _car.get()->spd > 0.5f);
        co_await next_tick();
    }
    hold(Mouse::LEFT, false), hold(Key::S, false);
}

Task Earner::race(int which, const std::string& vehicle) {
    SideContent& side = *SideContent::I;
    const RaceCourse& course = side.races[size_t(which)];
    const int before = game.player->cash;
    co_await _sit(vehicle, course.pos, course.heading_at(course.slots[0].first));
    // Waits at most 300 ticks for the race to begin; if it doesn't, the loop below is passed over
    // and only the report follows.
    for (int k = 0; k < 300 && !side.busy(); ++k) co_await next_tick();
    const float begun = game.t;
    pace = 45, brakes = 18;
    constexpr float LOOKS_ON = 100, LOST = 12;   // m behind the next checkpoint, for which he doesn't brake; s
    // Heads for a point 100 m past the checkpoint, so that he goes through it at speed. Where the
    // course ends before that, it is the last point of the lane.
    const auto beyond = [&](int next) {
        const float far = course.cpd[size_t(next)] + LOOKS_ON;
        const Vec2 p = far < course.len ? MissionRoute::_slice(course.path, 0, far).back() : course.lane.back();
        return Vec3{p.x, 0, p.y};
    };
    RivalWatch rivals(game);
    float since = game.t;
    for (int last = 0; side.busy(); last = side.race_cp) {
        const int next = side.race_cp;
        if (next != last) since = game.t;
        // The comma runs look at every asking and throws its result away; only what follows
        // decides whether the drive ends.
        enough = [&side, &rivals, next] { return rivals.look(), !side.busy() || side.race_cp != next; };
        if (game.player_on_foot()) co_await board(_car.get());
        else if (game.t - since > LOST) co_await drive(side.race_target(), true);
        else co_await drive(beyond(next));
        co_await next_tick();
    }
    enough = {};
    // Racing speed must not carry over to what he drives afterwards.
    pace = 20, brakes = 8;
    say("RACE %s in the %s: %.0f s, par %.0f, +$%d", course.name.c_str(), vehicle.c_str(), double(game.t - begun), double(course.par), game.player->cash - before);
    rivals.tell();
}

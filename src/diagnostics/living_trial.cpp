/*
 * Takes the player to the city's pickups, places, ramps, races, jobs and mayhem points, one kind
 * after another, and judges each by what it changes: cash, health, weapons, wanted level or
 * ownership. The stages run strictly in turn because they share one player, one car handle and one
 * table of rows. Each brings him there with _stand or _sit, sets up what it is about to measure
 * and files the outcome through _count. At the end _tell holds the rows against the expected
 * numbers and turns the result into the exit status.
 */
#include "diagnostics/living_trial.h"

#include "activities/collectibles.h"
#include "activities/side_content.h"
#include "activities/side_jobs.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/pickups.h"
#include "rules/police.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <set>

namespace {

// The name has to equal the string given to _count, since a row filed under a name that is not
// listed below is neither printed nor judged.
struct Wanted { std::string_view what; int many; };
// The numbers are exact, not minimums: a 27th stash fails the run just as a missing one does, so
// this table changes together with the city.
constexpr Wanted CITY_HAS[] = {
    {"stashes", 26}, {"health packs", 28}, {"armours", 15}, {"bribes", 14}, {"boxes of ammunition", 21}, {"weapon spots", 10}, {"gun lockers", 4}, {"hardware stores", 3},
    {"garages", 5}, {"elevator", 1}, {"helipad", 1}, {"jumps", 10}, {"mayhem runs", 9}, {"races", 4}, {"properties", 6}, {"jobs", 5},
};
constexpr float RUN_UP = 41;                     // m before a ramp's middle
// About 20 degrees, for pitch and roll alike.
constexpr float UPRIGHT = 0.35f;                 // rad

// The last line catches the rest: a type without a name here and without the w_ prefix is counted
// as ammunition and upsets that number.
std::string kind_of(const std::string& item) {
    if (item == "health") return "health packs";
    if (item == "armor") return "armours";
    if (item == "bribe") return "bribes";
    if (item == "shop_gun") return "gun lockers";
    if (item == "shop_tool") return "hardware stores";
    return item.starts_with("w_") ? "weapon spots" : "boxes of ammunition";
}

// Every square metre that one can walk to from the start.
std::set<std::pair<int, int>> with_dry_feet(const World& world) {
    // A flood fill with its own stack. The set is both the result and the mark of where it has
    // been, so a square met twice stops there and the loop comes to an end.
    std::set<std::pair<int, int>> seen;
    std::vector<std::pair<int, int>> open{{int(world.start_pos.x), int(world.start_pos.z)}};
    while (!open.empty()) {
        const auto [x, z] = open.back();
        open.pop_back();
        // A square is named by its lower corner but tested at its middle: (3, 7) asks about (3.5,
        // 7.5).
        if (!world.is_walkable(float(x) + 0.5f, float(z) + 0.5f) || !seen.insert({x, z}).second) continue;
        // Four neighbours only, so two blocked squares that touch at a corner leave no way through
        // between them.
        for (const auto& [dx, dz] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) open.emplace_back(x + dx, z + dz);
    }
    return seen;
}

}  // namespace

// The first outcome under a name creates its row. Failures also leave their place in the row,
// which _tell prints behind the verdict.
void LivingTrial::_count(const std::string& what, bool works, Vec3 at) {
    auto row = std::find_if(_rows.begin(), _rows.end(), [&](const Row& one) { return one.what == what; });
    // insert may move the whole vector, so row has to be taken anew from what it returns.
    if (row == _rows.end()) row = _rows.insert(row, {what});
    ++row->there, row->works += works;
    if (!works) row->fails += format("  (%.0f, %.0f)", double(at.x), double(at.z));
}

void LivingTrial::_tell() {
    bool all = true;
    for (const Wanted& wanted : CITY_HAS) {
        const auto row = std::find_if(_rows.begin(), _rows.end(), [&](const Row& one) { return one.what == wanted.what; });
        // A kind that was not met has no row and reads as 0 of 0. That still fails, because the
        // expected number is above zero.
        const int there = row == _rows.end() ? 0 : row->there, works = row == _rows.end() ? 0 : row->works;
        const bool good = there == wanted.many && works == there;
        say("LIVING %-20s %2d of %2d there, %2d work  %s%s", std::string(wanted.what).c_str(), there, wanted.many, works, good ? "ok" : "FAILS", good || row == _rows.end() ? "" : row->fails.c_str());
        all &= good;
    }
    scene::quit(all ? 0 : 1);
}

Task LivingTrial::_all() {
    while (!game.started) co_await next_frame();
    co_await seconds(2);
    co_await _finds();
    co_await _places();
    co_await _jumps();
    co_await _races();
    co_await _jobs();
    co_await _mayhem();
    _tell();
}

// Leaves the car first, then drops him from 0.1 m without the speed of the last place. Health is
// only ever raised, 30 to 50 while 80 stays, so a check that starts from 50 keeps its start. The
// twelve ticks let the place act on him.
Task LivingTrial::_stand(Vec3 at) {
    Player& player = *game.player;
    player.exit_car(true);
    player.position = at + UP * 0.1f;
    player.velocity = {};
    player.health = std::max(player.health, 50.0f);
    co_await next_tick(12);
}

// Replaces the car of the previous check and returns only when he has finished getting in, so the
// caller may press keys at once. The height of the car comes from the ground; the one in at only
// places the player and counts in the clearing distance.
Task LivingTrial::_sit(const std::string& kind, Vec3 at, float heading) {
    Player& player = *game.player;
    player.exit_car(true);
    if (Car* const last = _car.get()) game.traffic._remove_car(last);
    // Goes over a copy, as removing a car may change the list it stands in.
    for (Car* one : alive(std::vector(game.cars)))           // nobody is in his way
        if (length(one->position - at) < 60) game.traffic._remove_car(one);
    const bool service = kind == "ambulance" || kind == "firetruck";
    Car* const car = game.traffic._add_car({at.x, game.world->ground_base(at.x, at.z), at.z}, heading, {0.9f, 0.3f, 0.2f}, "parked", kind);
    if (service) car->make_service(kind);
    _car = car;
    player.position = at + UP;
    player.enter_car(car);
    while (player.enter_t > 0) co_await next_tick();
}

Task LivingTrial::_finds() {
    Player& player = *game.player;
    const std::set<std::pair<int, int>> dry = with_dry_feet(*game.world);
    // Places are copied first, because standing on them picks things up and may alter the list.
    std::vector<Vec3> stashes;
    for (const Pickups::Cash& one : game.pickups.cash)
        if (!one.small) stashes.push_back(one.pos);
    for (const Vec3 at : stashes) {
        const int before = player.cash;
        co_await _stand({at.x, game.world->ground_base(at.x, at.z), at.z});
        // A stash must both pay and lie on a square reached on foot. floor gives the squares their
        // names below zero too: -3.2 belongs to -4, where a cast would say -3.
        _count("stashes", player.cash > before && dry.contains({int(std::floor(at.x)), int(std::floor(at.z))}), at);
    }
    for (size_t i = 0; i < game.pickups.items.size(); ++i) {
        // A copy, since the item may be taken or changed while he stands on it.
        const Pickups::Item item = game.pickups.items[i];
        // A known start for each item: money for whatever is sold, health low enough for a pack to
        // show, and no armour. Guns and rounds are emptied below, so anything found afterwards
        // came from this item.
        player.cash = 100000, player.health = 50, player.armor = 0;
        for (auto& [gun, has] : player.owned) has = false;
        for (auto& [gun, rounds] : player.ammo) rounds = {0, 0};
        // A bribe can only show its effect on somebody who is wanted.
        if (item.type == "bribe") game.crime.add_crime(3, 3, true);
        // With the 0.1 m that _stand adds he starts 0.65 m below the item's own point.
        co_await _stand(item.pos - UP * 0.75f);
        // Either a gun or some rounds will do, which lets one test serve lockers, stores, weapon
        // spots and ammunition.
        const auto armed = [&] {
            return std::any_of(player.owned.begin(), player.owned.end(), [](const auto& one) { return one.second; }) ||
                   std::any_of(player.ammo.begin(), player.ammo.end(), [](const auto& one) { return one.second.loaded + one.second.reserve > 0; });
        };
        const bool works = item.type == "health" ? player.health > 90 : item.type == "armor" ? player.armor >= 50 : item.type == "bribe" ? game.crime.wanted <= 1 : armed();
        _count(kind_of(item.type), works, item.pos);
        game.crime.forget(), game.police.dismiss();
    }
}

Task LivingTrial::_places() {
    Player& player = *game.player;
    World& world = *game.world;
    for (const SpecialPlace& place : world.specials) {
        if (place.type != "garage") continue;
        // Waits 15 m off the pad until the garage is ready again, and only then is the car put on
        // it, damaged and with its driver wanted.
        co_await _sit("sedan", place.pad + C::fwd(place.pad_h) * 15, place.pad_h);
        co_await seconds(9);                     // a garage has just served somebody
        player.cash = 1000;
        _car.get()->hp = 100;
        game.crime.add_crime(2, 2, true);
        _car.get()->position = place.pad;
        co_await next_tick(5);
        // The price is 250, and the sum must be exact: being served twice would leave 500 and
        // fail.
        _count("garages", player.cash == 750 && _car.get()->hp == Car::MAX_HP && game.crime.wanted == 0, place.pad);
        game.crime.forget(), game.police.dismiss();
    }
    co_await _stand(world.elevator_down);
    co_await tap(*this, Key::E);
    _count("elevator", player.position.y > world.hotel_top - 2, world.elevator_down);
    player.cash = 0;
    co_await _stand(world.helipad);
    _count("helipad", player.cash >= 5000, world.helipad);
    for (size_t i = 0; i < SideContent::I->props.size(); ++i) {
        player.cash = 100000;
        co_await _stand(SideContent::I->props[i].pos);
        // A property is bought by staying on its spot, not by touching it.
        co_await seconds(3.2f);
        _count("properties", SideContent::I->props[i].owned, SideContent::I->props[i].pos);
    }
}

// A sedan from a standstill, by the keys alone: paid, and on its wheels.
Task LivingTrial::_jumps() {
    const auto& ramps = game.world->ramps;
    for (size_t i = 0; i < ramps.size(); ++i) {
        const Layout::Ramp& ramp = ramps[i];
        // For a ramp at x = 100 that points along x the car starts at x = 59.
        const Vec2 from = ramp.p - ramp.d * RUN_UP;
        co_await _sit("sedan", {from.x, 0, from.y}, heading_of(ramp.d));
        const int before = game.player->cash;
        const float begun = game.t;
        float in_air = 0, fastest = 0, lies = 0;
        // Ends with the first landing, or after 12 s for a car that does not leave the ground.
        while (game.t - begun < 12 && (in_air == 0 || _car.get()->air)) {
            const Car& car = *_car.get();
            const Vec2 off = xz(car.position) - ramp.p;
            const float aside = ramp.d.x * off.y - ramp.d.y * off.x, askew = angle_between(car.heading, heading_of(ramp.d));      // to the right; to the left
            // Being aside asks for a slight turn back to the ramp's line: 2 m to the right gives
            // 0.1 to the left, and from 4 m on it stays at 0.2 so that he doesn't cut across.
            // Within 0.02 neither key is held, which avoids swinging between them.
            const float wanted = askew + std::clamp(0.05f * aside, -0.2f, 0.2f);
            hold(Key::W, true);
            hold(Key::A, !car.air && wanted > 0.02f), hold(Key::D, !car.air && wanted < -0.02f);
            if (car.air) in_air += 1 / 60.0f;
            fastest = std::max(fastest, car.spd);
            co_await next_tick();
        }
        for (const Key key : {Key::W, Key::A, Key::D}) hold(key, false);
        // Brakes for 45 ticks while the worst lean is kept, so a car that rolls over after
        // touching down fails as well.
        hold(Key::S, true);
        for (int k = 0; k < 45; ++k) {
            const Car& car = *_car.get();
            // remainder takes out whole turns: 6.3 rad counts as about 0.02.
            lies = std::max({lies, std::abs(std::remainder(car.rotation.x, 2 * PI)), std::abs(std::remainder(car.rotation.z, 2 * PI))});
            co_await next_tick();
        }
        hold(Key::S, false);
        const int paid = game.player->cash - before;
        say("LIVING jump %-20s %.1f m/s, %.2f s in the air, +$%d, leans %.2f, hp %.0f", ramp.title.c_str(), double(fastest), double(in_air), paid, double(lies), double(_car.get()->hp));
        _count("jumps", paid > 0 && lies < UPRIGHT && _car.get()->hp > 0, {ramp.p.x, 0, ramp.p.y});
    }
}

Task LivingTrial::_mayhem() {
    const auto points = game.world->zombie_pts;
    for (size_t i = 0; i < points.size(); ++i) {
        Collectibles& all = *Collectibles::I;
        // Waits 4 m beside the point until there are people, and then steps onto it.
        co_await _stand(points[i] + Vec3{4, 0, 0});
        co_await seconds(8);                     // people come
        co_await _stand(points[i]);
        const int there = int(all.rampage.alive.size());
        // Both the copy and the handle matter: a hit may shorten the list or remove somebody who
        // is still to come.
        for (const Handle<Ped>& one : std::vector(all.rampage.alive))
            if (Ped* const ped = one.get()) ped->hit(999, {0, 0, 1});
        co_await next_tick(5);
        if (!all.ramp_done.contains(int(i))) say("LIVING mayhem %d: %d people within reach", int(i), there);
        _count("mayhem runs", all.ramp_done.contains(int(i)), points[i]);
        game.crime.forget(), game.police.dismiss();
    }
}

Task LivingTrial::_races() {
    SideContent& side = *SideContent::I;
    for (size_t i = 0; i < side.races.size(); ++i) {
        const RaceCourse& race = side.races[i];
        const int before = game.player->cash;
        co_await _sit("gt", race.pos, race.heading_at(race.slots[0].first));
        co_await seconds(5);                     // three, two, one
        const float begun = game.t;
        // The race itself leaves the loop by ending; 30 s is the limit for one that does not. The
        // target is asked for anew each round, and the car is set on it without speed.
        while (side.race == int(i) && game.t - begun < 30) {
            const Vec3 next = side.race_target();
            _car.get()->position = next + UP * 0.1f, _car.get()->spd = 0;
            _car.get()->moved();
            co_await next_tick(10);
        }
        _count("races", !side.busy() && game.player->cash > before, race.pos);
    }
}

Task LivingTrial::_jobs() {
    for (const char* kind : {"taxi", "ambulance", "firetruck", "police", "van"}) {
        co_await _sit(kind, SideContent::I->races.front().pos, 0);
        co_await tap(*this, Key::J);
        // Jobs have no place of their own, so a failure is printed at (0, 0).
        _count("jobs", SideJobs::I->active() && SideJobs::I->level_ == 1 && somewhere(SideJobs::I->target), {});
        // The same key ends the job, so the next vehicle starts without one.
        if (SideJobs::I->active()) co_await tap(*this, Key::J);
    }
}

// A race, a house, a gang's turf and a job, one after the other, without anybody at the keys.
#include "diagnostics/probes.h"

#include "activities/side_content.h"
#include "activities/side_jobs.h"
#include "core/game.h"
#include "pedestrians/gangster.h"
#include "pedestrians/street_life.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr float STAGE = 0.6f;                    // s
// At 0.6 s a stage this is 180 s, the longest that one wait in this probe can last apart from
// frames that run late.
constexpr int PATIENCE = 300;                    // stages

// Gives the first living car of one of these kinds that isn't a wreck, or null. Both callers then
// add a parked one.
Car* first_car(Game& game, std::initializer_list<std::string_view> kinds) {
    for (Car* car : alive(game.cars))
        if (car->mode != "wreck" && std::find(kinds.begin(), kinds.end(), car->kind) != kinds.end()) return car;
    return nullptr;
}

// He is brought to the car before he enters, so it doesn't matter how far away it stood.
void sit_in(Player& player, Car& car) {
    player.position = car.position + UP;
    player.enter_car(&car);
}

// Sets the car down from 0.3 m above the place and without speed. moved() comes last, since it has
// to see the new position.
void put(Car& car, Vec3 at) {
    car.position = at + UP * 0.3f;
    car.spd = 0;
    car.moved();
}

}  // namespace

// Plays race, house, turf and job in turn with one player, so each part sets up the cash, weapon,
// health or car that it needs. A part that fails is counted and the next one still runs.
Task side_test(Probe& p) {
    Game& game = p.game;
    Player& player = *game.player;
    SideContent& side = *SideContent::I;
    SideJobs& jobs = *SideJobs::I;
    const auto stand = [&](Vec3 at) { player.position = at + UP * 0.2f, player.velocity = {}; };
    const auto yes = [](bool so) { return so ? "true" : "false"; };
    // The parts below take the front of these lists, which is only defined when they aren't empty.
    // The failed expectation makes end() quit with status 1.
    if (side.races.empty() || side.props.empty() || StreetLife::I->turfs.empty()) co_return p.expect(false, "the city has no race, no house or no turf"), p.end();

    const RaceCourse& race = side.races.front();
    Car* car = first_car(game, {"sedan", "sports", "taxi"});
    if (!car) car = game.traffic._add_car(race.pos, 0, {0.9f, 0.2f, 0.3f}, "parked", "sedan");
    sit_in(player, *car);
    put(*car, race.pos);
    say("STEST race start %s cps=%d par=%.1f", race.name.c_str(), int(race.cps.size()), double(race.par));
    const int before = player.cash;
    // Waits at most 20 stages, or 12 s, for the race to take him on.
    for (int k = 0; !side.busy() && k < 20; ++k) co_await seconds(STAGE);            // until he sits
    for (int k = 0; side.busy() && k < PATIENCE; ++k) {
        // Before the start the car stays where it is. After that it jumps to the next target once
        // per stage, so the race goes on without any driving.
        if (side.started()) put(*car, side.race_target());
        co_await seconds(STAGE);
    }
    say("STEST race done cash=%d", player.cash);
    p.expect(player.cash > before, "the race wasn't won");

    player.exit_car(true);
    co_await seconds(STAGE);
    // Enough to pay for the house, so that a refusal can't come from an empty purse.
    player.cash = 100000;
    stand(side.props.front().pos);
    co_await seconds(STAGE);
    say("STEST prop owned=%s cash=%d", yes(side.props.front().owned), player.cash);
    p.expect(side.props.front().owned, "the house wasn't sold");
    // Taken after the purchase, so the price doesn't count as a change and the loop ends with the
    // first income.
    const int left = player.cash;
    for (int k = 0; player.cash == left && k < PATIENCE; ++k) co_await seconds(STAGE);
    say("STEST after income cash=%d", player.cash);
    p.expect(player.cash > left, "the house earns nothing");

    const auto& turf = StreetLife::I->turfs.front();
    // Waits 60 m away until the crew has turned up, and only then draws the pistol and steps up to
    // 4 m from the middle.
    stand(turf.pos + Vec3{60, 0, 0});
    co_await seconds(STAGE);
    for (int k = 0; turf.crew.empty() && k < 20; ++k) co_await seconds(STAGE);
    say("STEST turf crew=%d gang=%s", int(turf.crew.size()), turf.gang.c_str());
    p.expect(!turf.crew.empty(), "nobody guards the turf");
    player.select_weapon(2);                     // the pistol
    stand(turf.pos + Vec3{4, 0, 0});
    int hostile = 0;
    // Ends with the first stage in which somebody is hostile, or when the player is dead, after 12
    // s at the latest.
    for (int k = 0; hostile == 0 && k < 20 && player.health > 0; ++k) {
        co_await seconds(STAGE);
        for (const Gangster* one : alive(turf.crew)) hostile += one->hostile;
    }
    say("STEST turf hostile=%d beach=%d hp=%.0f", hostile, int(StreetLife::I->beach.size()), double(player.health));
    p.expect(hostile > 0, "nobody minds a drawn gun");

    car = first_car(game, {"police"});
    if (!car) car = game.traffic._add_car(player.position + Vec3{6, 0, 0}, 0, {1, 1, 1}, "parked", "police");
    // The gang may have hurt him, so he begins the job in full health. Inside the loop it is
    // filled up at each stage.
    player.health = 100;
    sit_in(player, *car);
    co_await seconds(STAGE);
    jobs.toggle();
    say("STEST job=%s", jobs.job.c_str());
    for (int k = 0; jobs.active() && jobs.level_ < 3 && k < PATIENCE; ++k) {
        player.health = 100;
        // One criminal can be stopped per stage. With 9999 damage the car needn't be chased, and
        // the level rises without driving.
        if (Car* const crook = jobs.crook()) crook->damage(9999, "explosion", "rpg");
        co_await seconds(STAGE);
    }
    const bool passed = jobs.level_ >= 3;
    say("STEST vigilante level=%d cash=%d%s", jobs.level_, player.cash, passed ? " PASS" : "");
    p.expect(passed, "no criminal could be stopped");
    p.end();
}

// Vehicles in the air, in the sea and at the quay.
#include "diagnostics/probes.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/unattended.h"
#include "diagnostics/validator.h"
#include "player/player.h"
#include "rules/death.h"
#include "rules/fleet.h"
#include "rules/occupants.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

// Puts vehicles and the player into set places, lets the game run and judges what became of them:
// nothing may hang in the air, a car dropped into the sea must sink, and he must be able to board
// the moored boats. Each check is a coroutine that awaits seconds or ticks, logs its progress with
// say, then judges with p.expect and closes with p.end. The two checks at sea take their places
// from game.fleet.boat_spots and fail at once if it is empty.
Task float_check(Probe& p) {
    Game& game = p.game;
    const bool probes = p.value == "probe";
    if (probes) {
        // The counter-test: this car hangs 60 above the start and must turn up in the count, which
        // shows that the search does find a floating vehicle.
        Car* const hung = game.traffic._add_car(game.world->start_pos, 0, {}, "parked", "sports");
        hung->position.y += 60;
        hung->fixed_steps = false;
    }
    // worst starts low and least high, so the first sample sets both. Six samples on the street
    // and twenty on the roof make 26.
    int samples = 0, worst = 0, least = 1000;
    for (const bool on_roof : {false, true}) {
        if (on_roof) game.player->position = game.world->elevator_up + UP * 0.1f;
        for (int second = 1; second <= (on_roof ? 20 : 6); ++second, ++samples) {
            co_await seconds(1);
            const auto floating = Validator::floating_cars(&game);
            worst = std::max(worst, int(floating.size())), least = std::min(least, int(floating.size()));
            std::string first;
            for (size_t i = 0; i < std::min<size_t>(3, floating.size()); ++i)
                first += format("%s%s %s %.1f m at (%.0f, %.0f)", i ? ", " : "", floating[i].kind.c_str(), floating[i].mode.c_str(), double(floating[i].height), double(floating[i].pos.x), double(floating[i].pos.z));
            say("FLOATCHECK t=%d %s player_y=%.1f cars=%d floating=%d [%s]", second, on_roof ? "roof" : "street", double(game.player->position.y), int(game.cars.size()), int(floating.size()), first.c_str());
        }
    }
    unattended::show_signs(game, false);         // he stands below one
    co_await p.picture(run::option("--outdir=").value_or("shots") + "/floatcheck_roof.png");
    unattended::show_signs(game, true);
    say("FLOATCHECK done samples=%d worst_floating=%d", samples, worst);
    // With the hung car each sample must find exactly one: a miss pulls least to 0, a second
    // floater lifts worst to 2. Without it a single floater in one sample fails the check.
    p.expect(probes ? worst == 1 && least == 1 : worst == 0, "%d to %d vehicles hang in the air", least, worst);
    p.end();
}

Task drown_test(Probe& p) {
    Game& game = p.game;
    Player& player = *game.player;
    const auto spots = game.fleet.boat_spots;
    if (spots.empty()) co_return say("DROWNTEST no boat is moored"), p.expect(false, "no boat"), p.end();
    const Vec2 e = spots[0].second, boat = xz(spots[0].first.get()->position), d = unit(boat - e), n = right_of(d);
    // d points from the quay's edge e to the boat and n to the right of it. So land lies 4 behind
    // the edge, while sea and out lie 12 and 14 beyond it, 6 to either side, about 12 apart.
    const Vec2 land = e - d * 4, sea = e + d * 12 - n * 6, out = e + d * 14 + n * 6;
    Car* const car = game.traffic._add_car({land.x, 0, land.y}, 0, {0.9f, 0.2f, 0.3f}, "parked", "sedan");
    player.position = car->position + Vec3{2, 0.2f, 0};
    const Handle<Car> empty = game.traffic._add_car({out.x, 0, out.y}, 0, {0.2f, 0.9f, 0.3f}, "parked", "taxi");           // sinks, too
    say("DROWNTEST water_at_c2=%s ground_base=%.2f", game.world->is_water(out.x, out.y) ? "true" : "false", double(game.world->ground_base(out.x, out.y)));
    co_await seconds(0.3f);
    const bool entered = try_enter_car(game);
    say("DROWNTEST enter=%s car=%s", entered ? "true" : "false", player.car.get() == car ? "true" : "false");
    p.expect(player.car.get() == car, "he can't get into the car");
    co_await seconds(2);
    car->position = {sea.x, C::SEA_Y + 0.3f, sea.y};
    say("DROWNTEST dropped on water=%s in_car=%s", game.world->is_water(sea.x, sea.y) ? "true" : "false", player.car ? "true" : "false");
    float deepest = 0;
    // The car may be removed during the waits, so the loop asks the handle anew after each one and
    // stops when it is empty.
    Handle<Car> sinks = car;
    for (int i = 0; i < 18; ++i) {
        co_await seconds(0.5f);
        const Car* const now = sinks.get();
        if (!now) break;
        deepest = std::min(deepest, now->position.y);
        const Car* const other = empty.get();
        say("DROWNTEST t=%.1f y=%.2f drown_t=%.2f player_in=%s wasted_t=%.1f c2_valid=%s c2_y=%s", 0.5 * (i + 1), double(now->position.y), double(now->drown_t), player.car.get() == now ? "true" : "false",
            double(game.death.wasted_t), other ? "true" : "false", other ? format("%.2f", double(other->position.y)).c_str() : "-");
    }
    say("DROWNTEST done player_pos=(%.1f, %.1f, %.1f) car=%s hum_visible=%s", double(player.position.x), double(player.position.y), double(player.position.z),
        player.car ? player.car.get()->kind.c_str() : "none", player.hum->visible ? "true" : "false");
    // deepest keeps the lowest height seen while the car still existed. The empty car is only
    // logged and has no part in the verdict.
    p.expect(deepest < C::SEA_Y - 0.5f, "the car doesn't sink");
    p.end();
}

Task boat_test(Probe& p) {
    Game& game = p.game;
    Player& player = *game.player;
    const auto spots = game.fleet.boat_spots;
    if (spots.empty()) co_return say("BOATTEST no boat is moored"), p.expect(false, "no boat"), p.end();
    int boarded = 0, k = 0;
    for (const auto& [handle, e] : spots) {
        Car* const boat = handle.get();
        if (!boat) continue;
        const Vec2 d = unit(xz(boat->position) - e);
        Vec2 from = e - d * 6;
        // Six back from the edge may lie inside something; then he starts two from it, without a
        // second test.
        if (!game.world->is_walkable(from.x, from.y)) from = e - d * 2;
        player.position = {from.x, game.world->ground_base(from.x, from.y) + 0.3f, from.y};
        player.velocity = {};
        player.heading = heading_of(d), player.cam_yaw = player.heading + PI;
        player.force_inp = {0, 1};
        float nearest = 1e9f, t = 0;
        // Walks him on for at most 7 s, counted in ticks of 1/60. The distance is taken before the
        // tick, so he moves once more after the last measurement.
        for (; t < 7 && nearest >= 3.4f; t += 1 / 60.0f) nearest = std::min(nearest, boat->reach(player.position)), co_await next_tick();
        player.force_inp = {};
        // Measured afresh, with 0.2 more than the loop's 3.4. try_enter_car acts on the game, so
        // it runs only when he is near enough, and getting into some other vehicle doesn't count.
        const bool in = boat->reach(player.position) < 3.6f && try_enter_car(game) && player.car.get() == boat;
        say("BOATTEST %d boat=(%.1f,%.1f) edge=(%.1f,%.1f) reach=%.2f entered=%s player=(%.1f,%.1f,%.1f) local=(%.1f,%.1f) t=%.1f", k, double(boat->position.x), double(boat->position.z), double(e.x), double(e.y), double(nearest),
            in ? "true" : "false", double(player.position.x), double(player.position.y), double(player.position.z), double(dot(player.position - boat->position, -boat->right())),
            double(dot(player.position - boat->position, boat->fwd())), double(t));
        boarded += in;
        if (in) {
            co_await seconds(2);
            player.exit_car();
            // Getting out takes time of its own; the next boat moves him elsewhere, so it has to
            // be over first.
            co_await seconds(2);
            while (player.exit_t > 0) co_await next_tick();
            say("BOATTEST %d exit car=%s on_floor=%s", k, player.car ? "true" : "false", player.swim_t < 0 && std::abs(player.velocity.y) < 0.5f ? "true" : "false");
        }
        // Boats that are gone were skipped above and don't count, so k is the number really tried.
        ++k;
    }
    say("BOATTEST done %d/%d boarded", boarded, k);
    p.expect(boarded == k, "%d of %d boats could be boarded", boarded, k);
    p.end();
}

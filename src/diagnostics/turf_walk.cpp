// Through every gang's turf as somebody who minds his own business, and again with a drawn gun.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/hands.h"
#include "diagnostics/script.h"
#include "pedestrians/gangster.h"
#include "pedestrians/street_life.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/pickups.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>
#include <set>

namespace {

constexpr float FROM = 45, COVERS = 22, FIGHTS = 25, PATIENCE = 60, BACK = 14;           // m, m, s, s, m

using Crew = std::vector<Handle<Gangster>>;

// Members whose handle is empty by now are passed over.
int count(const Crew& crew, const std::function<bool(const Gangster&)>& which) {
    return int(std::count_if(crew.begin(), crew.end(), [&](const Handle<Gangster>& one) { return one && which(*one.get()); }));
}

void take(Player& player, std::string_view weapon) {
    player.select_weapon(int(std::find(player.weapon_list.begin(), player.weapon_list.end(), weapon) - player.weapon_list.begin()));
}

}  // namespace

// Visits each turf, or only the one with the given number, counted from 1; zero or less means all.
// He walks in unarmed, waits, and the hostile members are counted; then he draws a pistol, and for
// 25 s the loop records how the crew behaves while he falls back.
Task Script::_turfs(int only) {
    Player& player = *game->player;
    Hands* const he = game->add(std::make_unique<Hands>(*game));
    for (Pickups::Item& item : game->pickups.items)
        if (item.type.starts_with("w_")) item.wait = 1e9f;   // he would have it in his hand
    int quiet = 0, angry = 0, number = 0;
    float gives_up = 0;                          // s on the game's clock
    bool retreats = false;
    const StreetLife::Turf* his = nullptr;
    // Ends a walk. It holds references, so setting gives_up, retreats and his below changes the
    // rule for the walk under way. his is still null at first, but is read only once retreats is
    // set, which comes after it.
    he->enough = [&] { return game->t > gives_up || (retreats && length(player.position - his->pos) > BACK); };
    for (StreetLife::Turf& turf : StreetLife::I->turfs) {
        // Counts skipped turfs too, so a turf has the same number in every run.
        if (++number != only && only > 0) continue;
        const World::Lane lane = game->world->random_lane(xz(turf.pos), FROM, 2 * FROM, 10000);
        const Vec2 street = game->world->lane(lane.edge, lane.dir)[size_t(lane.at)];
        const Vec3 begin = game->world->free_ground({street.x, 0, street.y}, 12);
        player.exit_car(true);
        player.position = begin + UP * 0.1f, player.velocity = {};
        player.heading = heading_of(begin - turf.pos), player.cam_yaw = player.heading + PI;       // and looks away
        take(player, "none");
        co_await seconds(3);
        gives_up = game->t + PATIENCE, retreats = false, his = &turf;
        co_await he->walk(turf.pos, 3);
        if (game->t > gives_up) say("TURF %d he came no nearer than %.0f m, from %.0f %.0f", number, double(length(turf.pos - player.position)), double(begin.x), double(begin.z));
        co_await seconds(4);
        const auto hostile = [&] { return count(turf.crew, [](const Gangster& one) { return one.hostile; }); };
        const int there = count(turf.crew, [](const Gangster& one) { return !one.dead; }), minded = hostile();
        int cars = 0;
        for (const Car* car : alive(game->cars)) cars += length(car->position - turf.pos) < COVERS;
        // A turf without a living member proves no patience and isn't counted as quiet.
        quiet += there > 0 && minded == 0;
        take(player, "pistol");
        // The armour serves as a meter: what is missing at the end is what hit him, so 99940 left
        // means 60 points. Health is refilled each tick so that he lasts.
        const float armour = player.armor = 1e5f;
        // Sets of ids, so that somebody who ducks for many ticks counts once.
        std::set<int64_t> ducked, peeked, backed;
        int mind = 0;
        // Counts ticks as sixtieths of a second: about 1500 of them.
        for (float t = 0; t < FIGHTS; t += 1 / 60.0f) {
            // Not awaited, so the loop goes on watching while he walks. The deadline is set anew,
            // as the one for the way in may be nearly over.
            if (!retreats && t > 2) retreats = true, gives_up = game->t + FIGHTS, he->walk(begin, 3);        // to where he sees what they do
            player.health = 100;
            // The most that were hostile at one moment, not all who ever were.
            mind = std::max(mind, hostile());
            for (const Gangster* one : alive(turf.crew)) {
                if (one->hum->act_clip == "mx_crouch_idle") ducked.insert(one->id);
                if (one->hum->pose->peek_k > 0.5f) peeked.insert(one->id);
                const Vec3 away = one->position - player.position;
                if (one->hostile && length(away) < 7 && one->hum->move_local.y < -0.5f) backed.insert(one->id);
            }
            co_await next_tick();
        }
        angry += mind > 0;
        const std::string name = turf.crew.empty() || !turf.crew.front() ? "nobody" : turf.crew.front().get()->gang;
        say("TURF %d %s, %s at %.0f %.0f: %d members, %d cars within %.0f m; unarmed: %d mind him; armed: %d, %d ducked, %d peeked, %d fell back, %.0f points hit him", number, turf.gang.c_str(),
            name.c_str(), double(turf.pos.x), double(turf.pos.z), there, cars, double(COVERS), minded, mind, int(ducked.size()), int(peeked.size()), int(backed.size()), double(armour - player.armor));
        // Otherwise the huge armour would go with him to the next turf.
        player.armor = 0;
    }
    say("TURFS %d let him pass unarmed, %d turned on his gun", quiet, angry);
    he->retire();
}

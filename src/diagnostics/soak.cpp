// The player as he is hard on the game: hunted by all the police there are he runs, shoots, steals cars and blows things up, and can't
// die.
#include "diagnostics/soak.h"

#include "city/world.h"
#include "core/game.h"
#include "effects/boom.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/occupants.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>

// Needs a frame number that rises by one per call, because the remainders below decide what
// happens when. The order matters as well: while he sits in a car, nothing after that block runs.
void soak(Game& game, int frame) {
    static int with = 0;                         // of those that he shoots with
    constexpr const char* GUNS_USED[] = {"pistol", "smg", "shotgun", "rifle"};
    Player& player = *game.player;
    const bool free_mode = game.mode == "free";
    // Filled up again in each frame, so harm doesn't add up over time.
    player.health = 1e6f;
    if (free_mode) {
        // Written anew each frame, so whatever the rules take off is back in the next one.
        game.crime.heat = 5.5f, game.crime.wanted = 5, game.crime.crime_t = 0;
        const auto units = std::count_if(game.police.units.begin(), game.police.units.end(), [](const Handle<Car>& unit) { return bool(unit); });
        if (frame % 180 == 0 && units < 10) game.police._spawn_police();
    }
    if (Car* const car = player.car.get()) {
        // Who gets in at frame 700 stays until 800, the next multiple of 400.
        if (frame % 400 == 0) car->mode = "parked", player.exit_car();
        return;
    }
    if (frame % 90 == 0) {
        const float x = luck.uniform(-1, 1), y = luck.uniform(-0.3f, 1);
        // One draw in five leaves him standing.
        player.force_inp = luck.uniform() < 0.8f ? unit(Vec2{x, y}) : Vec2{};
    }
    const Vec2 here = xz(player.position);
    if (frame % 1200 == 0)
        if (const World::Lane lane = game.world->random_lane(here, 15, 260)) {
            const Vec2 at = game.world->lane(lane.edge, lane.dir)[size_t(lane.at)];
            player.position = game.world->free_ground({at.x, 0, at.y}, 8) + UP * 0.1f;
            // Otherwise he would bring his old speed along to the new place.
            player.velocity = {};
        }
    if (free_mode && frame % 1500 == 700 && try_enter_car(game)) return;
    if (frame % 24 == 0) {
        // 480 is a multiple of 24, so this test is reached on the right frames. Each gun gets 20
        // rounds of shooting if he stays on foot.
        if (frame % 480 == 0) with = (with + 1) % int(std::size(GUNS_USED));
        const std::string_view gun = GUNS_USED[with];
        player.select_weapon(int(std::find(player.weapon_list.begin(), player.weapon_list.end(), gun) - player.weapon_list.begin()));
        // Each name in GUNS_USED must be a key of the ammo, as the result of find() is used
        // directly.
        player.ammo.find(gun)->second = {30, 90};
        const Ped* nearest = nullptr;
        float least = 45;
        for (const Ped* ped : alive(game.peds))
            if (const float far = length(ped->position - player.position); !ped->dead && far > 1 && far < least) least = far, nearest = ped;
        player.force_aim = nearest;
        if (nearest) {
            const Vec3 way = nearest->position - player.position;
            player.heading = heading_of(way), player.cam_yaw = player.heading + PI, player.cam_pitch = -0.05f;
            // He fires if the choice above has really put this gun into his hand; clearing fire_cd
            // spares him the wait.
            if (player.weapon() == gun) player.fire_cd = 0, player.force_fire = true;
        }
    }
    if (frame % 500 != 250) return;
    Vec3 there = player.position + Vec3{6, 0.3f, 6};
    // The first fitting car in the list is taken, not the nearest. Without one the blast goes off
    // about 8.5 m from him.
    for (const Car* car : alive(game.cars))
        if (car->mode != "wreck" && length(car->position - player.position) < 60) {
            there = car->position + UP * 0.6f;
            break;
        }
    game.boom->explode(there);
}

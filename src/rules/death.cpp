/*
 * Runs what happens once the player is dead: a wait on the spot, then waking outside a hospital or
 * at a safehouse he owns. wasted starts the countdown in wasted_t, and live_and_die runs it down
 * and, at its end, reverses what wasted did to body, camera and physics step, takes the fee and
 * clears the wanted level. While no countdown runs, live_and_die heals him slowly instead.
 */
#include "rules/death.h"

#include "activities/collectibles.h"
#include "activities/side_content.h"
#include "arena/mode_base.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>
#include <limits>

namespace {

constexpr float WAIT = 4;                        // s before he wakes up
constexpr int TREATMENT = 500;                   // dollars
constexpr float VIEW = 3.5f;                     // m behind him, from where he is seen
constexpr float HEALS = 0.8f;                    // hit points a second
const char* const FALLS[] = {"death_rifle_front", "death_shot_back", "death_fall_forward"};

}  // namespace

void Death::wasted() {
    if (game.mode_node) return game.mode_node->on_player_dead();
    Player* const player = game.player;
    // A running countdown turns further calls away, so another blow to the dead man neither
    // restarts the wait nor repeats the banner.
    if (game.mode != "free" || wasted_t > 0 || !player) return;
    wasted_t = WAIT;
    if (Collectibles::I) Collectibles::I->caught();
    if (game.hud) game.hud->banner("FLATLINED", WAIT);
    if (player->car.get()) return;               // he stays in his seat
    player->hum->set_weapon("none");
    player->hum->die(FALLS[luck.whole(0, int(std::size(FALLS)) - 1)]);
    player->fixed_steps = false;
    player->velocity = {};
    player->start_death_cam();
}

void Death::put_outside(const SpecialPlace& house) {
    Player& player = *game.player;
    player.position = house.door + UP * 0.1f;
    // The door's own height may lie below the ground there; the higher of the two keeps his feet
    // 0.1 m above it.
    if (game.world) player.position.y = std::max(player.position.y, game.world->ground_base(house.door.x, house.door.z) + 0.1f);
    const Vec3 out = house.door - house.pos, eyes = player.position + UP * 1.5f;
    const float street = heading_of(out);
    float most = 0;
    for (const float turn : {0.0f, -PI / 2, PI / 2}) {       // where the camera has room behind him, and rather the house to his right: he covers it
        const Vec3 back = C::fwd(street + turn) * -VIEW;
        const Hit wall = physics::sweep(Solid::sphere(0.3f), {{}, eyes}, back, C::L_WORLD | C::L_CAR, {&player});
        // share is the part of the 3.5 m that is free. A later direction must beat the best by
        // more than 0.1: with 0.85 free behind him when he faces the street, a side needs over
        // 0.95 to win.
        if (const float room = wall ? wall.share : 1; room > most + 0.1f) most = room, player.heading = street + turn;
    }
    player.cam_yaw = player.heading + PI;
    player.cam_pitch = -0.18f;
}

void Death::live_and_die(float dt) {
    Player* const player = game.player;
    if (!player) return;
    if (wasted_t <= 0) {
        // Zero health is left out, so healing can't raise the dead. From 50 to 100 takes about 62
        // s.
        if (player->health > 0 && player->health < 100) player->health = std::min(player->health + HEALS * dt, 100.0f);
        return;
    }
    wasted_t -= dt;
    if (wasted_t > 0) return;
    wasted_t = 0;
    if (Car* const car = player->car.get()) car->spd = 0;
    player->exit_car(true);
    const SpecialPlace* const hospital = game._nearest_special("hospital", game.player_world_pos());
    if (hospital) put_outside(*hospital);
    else player->position = {-10, 0.4f, -6.5f};
    // The hospital has already moved him, so the nearest safehouse is measured from there and not
    // from where he died. Heading and camera stay as put_outside set them.
    if (const Vec3 home = SideContent::I ? SideContent::I->nearest_owned(player->position) : NOWHERE; somewhere(home)) {
        player->position = home + UP * 0.1f;
        if (game.hud) game.hud->note("You wake up at your safehouse", 3);
    }
    player->velocity = {};
    player->health = 100;
    player->swim_t = -1;
    player->hum->visible = true;
    player->stop_death_cam();
    player->hum->revive();
    player->hum->set_weapon(player->weapon());
    player->fixed_steps = true;
    // With $180 he pays 180 and keeps nothing, and the note names that sum instead of 500.
    const int pays = std::min(player->cash, TREATMENT);
    player->cash -= pays;
    game.crime.forget();
    game.police.dismiss();
    if (game.hud) game.hud->cut(), game.hud->note(format("Hospital: treatment -$%d", pays));
}

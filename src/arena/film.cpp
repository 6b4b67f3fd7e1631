// Staged for pictures: a short match that plays itself, and a fight in the street for a still.
//
//     tolvgame --headless --mode=br --film=30 --brfilm=FOLDER
#include "arena/fighter.h"
#include "arena/mode_br.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/loading_screen.h"
#include "core/ui_kit.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "pose/pose_mod.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/view.h"

#include <algorithm>
#include <array>

namespace {

// The gaps set the rhythm of the ending: the others fall from 14.2 s on, the last rival after 15
// s, and the victory page follows 0.4 s later. JUMPS also goes into _choose_stage(), so a later
// jump moves the stage along the flight path.
constexpr float FLOWN = 3;                        // s in the plane before the film begins, so that the city lies below
constexpr float JUMPS = 1.65f, SINKS_FAST = 7.6f, CLOSES = 10.5f, LAST_STAND = 14.2f, LAST_ONE = 15, WINS = 15.4f, ENDS = 17.2f;      // s into the film
// At 30 pictures a second, 17.2 s come to about 516, so this bound lies just above what ENDS
// allows.
constexpr int MOST_FRAMES = 520;

}  // namespace

// Plays the match by setting the same inputs a player would give. step() calls it ahead of its own
// test for the end, so pictures go on being taken while the victory page is up.
void ModeBR::_brfilm_tick(float dt) {
    Player& player = *game->player;
    // The count leaves 0 at the end of the first tick, so the stage is chosen once, before anyone
    // steers toward it.
    if (brfilm_n == 0) _choose_stage();
    brfilm_t += dt;
    player.force_inp = {};
    const Vec2 to = _stage_at - _player_at();
    // The allowance grows with the square of his level speed: at 20 m/s it is 2 + 400 / 40 = 12 m,
    // and inside that he lets go and glides.
    const bool steers = length(to) > 2 + dot(level(_fall_v), level(_fall_v)) / 40;           // else he would overshoot
    // The camera looks along minus sine and minus cosine of its yaw, hence the heading of -to.
    // Within 6 m the turning stops, since the direction to so near a point swings wildly.
    if (drop == FALL || drop == CHUTE) player.cam_yaw = turned(player.cam_yaw, heading_of(-to), length(to) > 6 ? std::min(2 * dt, 1.0f) : 0);
    if (drop == PLANE) {
        player.cam_pitch = -0.48f, player.cam_yaw += 0.08f * dt;
        if (brfilm_t >= JUMPS) _jump_req = true;
    } else if (drop == FALL) {
        player.cam_pitch = -0.55f, player.force_inp = steers ? Vec2{0.15f, 1} : Vec2{};
        if (player.position.y - _ground_y(player.position) < 34) _jump_req = true;
    } else if (drop == CHUTE) {
        player.cam_pitch = -0.38f, player.force_inp = steers ? Vec2{-0.1f, 0.8f} : Vec2{};
        // Down is negative, so the smaller value is the faster fall: -5 becomes -16, while -20
        // stays.
        if (brfilm_t > SINKS_FAST) _fall_v.y = std::min(_fall_v.y, -16.0f);
    } else {
        if (!brfilm_landed) _brfilm_arm_fight();
        if (!over) _brfilm_fight(dt);
    }
    // The page comes on time even if a rival still lives. If the match has ended by itself, over
    // is already set and this is skipped.
    if (brfilm_t > WINS && !over && !brfilm_victory) {
        brfilm_victory = true;
        end_screen("VICTORY", UiKit::GOLD,
                   {"KING OF CALVESSA", format("#1 of %d  –  last one standing, the city is yours tonight", n_bots + 1),
                    format("Kills: %d   •   Time %d:%02d", std::max(kills, 1), int(survive_t) / 60, int(survive_t) % 60)});
    }
    // The first picture is taken at once. The small tolerance lets two steps of 1/60 s count as a
    // full 1/30 in spite of rounding; without it some pictures would slip a step.
    if (brfilm_n == 0 || (brfilm_acc += dt) >= 1 / 30.0f - 0.0001f) brfilm_acc = 0, _brfilm_save(brfilm_n++);
    if (brfilm_t < ENDS && brfilm_n < MOST_FRAMES) return;
    say("BRFILM DONE frames=%d t=%.2f", brfilm_n, double(brfilm_t));
    scene::quit();
}

Task ModeBR::_brfilm_save(int number) {
    constexpr const char* DROPS[] = {"plane", "fall", "chute", "ground"};
    if (number % 30 == 0) say("BRFILM frame=%d t=%.2f drop=%s alive=%d", number, double(brfilm_t), DROPS[drop], alive_agents());
    // The name is built before the wait, from a number passed by value, because brfilm_n has
    // already moved on. Four digits keep the files in order when sorted by name.
    const std::string file = brfilm_dir + format("/f%04d.jpg", number);
    co_await drawn();
    view::picture().save(file, 0.86f);
}

// Tries the line of sight 2 m further each time, so the result is rounded down to an even number
// from 0 to 30: with a wall at 9 m it returns 8. The way has to be of length 1.
float ModeBR::_room(Vec2 from, Vec2 way) const {
    float clear = 0;
    while (clear < 30 && nav.los(from, from + way * (clear + 2))) clear += 2;
    return clear;
}

// A street between houses within his reach, long enough for a fight.
void ModeBR::_choose_stage() {
    for (LoadingScreen* cover : game->all<LoadingScreen>()) cover->retire();
    _drop_t = FLOWN;
    const Vec2 way = unit(_plane_b - _plane_a), view{-std::sin(game->player->cam_yaw), -std::cos(game->player->cam_yaw)};
    // (3 + 1.65) * 55 is about 256 m along the flight path, the point where he jumps, and 110 m
    // more in the direction he looks.
    const Vec2 reaches = _plane_a + way * ((FLOWN + JUMPS) * 55) + view * 110;
    float most = -1;
    for (int tries = 0; tries < 80; ++tries) {
        const Vec2 at = nav.street_point(reaches, 40);
        if (!world->is_road(at.x, at.y)) continue;
        float houses = 0, longest = 0;
        for (float turn = 0; turn < 2 * PI; turn += PI / 8) {
            const Vec2 side{std::cos(turn), std::sin(turn)};
            longest = std::max(longest, _room(at, side));
            for (const float far : {14.0f, 22.0f}) houses += bool(world->flag(at.x + side.x * far, at.y + side.y * far) & World::F_BLDG);
        }
        // The score adds the longest free run in metres to the number of probes that hit a house,
        // so 24 m with 10 hits gives 34. Starting from -1 lets even a score of 0 be taken.
        if (longest + houses > most) most = longest + houses, _stage_at = at;
    }
}

// Whoever lives turns up in front of him, with a gun and a grudge.
void ModeBR::_brfilm_arm_fight() {
    brfilm_landed = true;
    // Rivals still in the air have steps unset and would be passed over by the loop below.
    _land_rivals();
    Player& player = *game->player;
    player.ammo.find("shotgun")->second = {6, 24};
    player.ammo.find("rifle")->second = {30, 60};
    player.ammo.find("pistol")->second = {17, 51};
    player.select_weapon(7);
    const Vec2 here = _player_at();
    // They lie about 1.65, 1.44 and 1.43 m away, just beyond the 1.4 m at which _loot_tick() picks
    // things up on foot, so they stay in the picture until he moves.
    spawn_loot("rifle", here + Vec2{1.6f, 0.4f}), spawn_loot("armor", here + Vec2{-1.2f, 0.8f}), spawn_loot("health", here + Vec2{0.6f, -1.3f});
    const Vec2 view{-std::sin(player.cam_yaw), -std::cos(player.cam_yaw)};
    Vec2 ahead = view;
    float most = 0;
    for (float turn = 0; turn < 2 * PI; turn += PI / 12) {   // where there is room for a fight, best where he looks
        const Vec2 way{std::cos(turn), std::sin(turn)};
        // Looking that way is worth up to 8 m: a view blocked after 10 m scores 18 and loses to a
        // free 30 m at his side, which scores 30.
        if (const float room = _room(here, way) + 8 * dot(way, view); room > most) most = room, ahead = way;
    }
    int k = 0;
    for (Fighter* one : alive(agents)) {
        if (one->dead || !one->steps || k == 5) continue;
        // They stand staggered: the first 9 m ahead and 3 to the right, the second 11.2 ahead and
        // 4 to the left, the fifth 17.8 ahead and 7 to the right.
        const Vec2 middle = here + ahead * (9 + 2.2f * float(k)), aside = right_of(ahead) * ((k % 2 ? -1.0f : 1.0f) * float(3 + k));
        // If a wall hides the place at the side, he stands on the middle line instead.
        const Vec2 at = nav.los(here, middle + aside) ? middle + aside : middle;
        if (one->gun == "none") one->take_gun(std::array{"smg", "pistol", "rifle"}[size_t(k % 3)]);
        _stage(*one, at, 30, 60);
        one->provoke(&player);
        ++k;
    }
    if (game->hud) game->hud->banner("LOOT UP!", 2);
}

// Puts a rival on the ground, ready to fight, wherever he was before. Setting steps matters most:
// combatants() and _harm_outside() pass over anyone without it.
void ModeBR::_stage(Fighter& one, Vec2 at, int mag, int reserve) {
    one.position = {at.x, world->ground_base(at.x, at.y), at.y};
    one.hum->rotation = {};
    one.hum->visible = one.steps = true;
    one.hum->pose->skydiving = one.hum->pose->canopy = 0, one.hum->pose->airborne = false;
    one.lod = -1;
    if (one.gun != "none") one.mag = mag, one.reserve = reserve;
}

void ModeBR::_brfilm_fight(float dt) {
    Player& player = *game->player;
    player.force_aim = true;
    player.force_inp = {0, 0.85f};
    const Fighter* nearest = nullptr;
    // Rivals farther off than 80 m are ignored, and then camera and body keep their direction.
    float least = 80;
    for (const Fighter* one : alive(agents))
        if (const float far = length(one->pos2() - _player_at()); !one->dead && far < least) least = far, nearest = one;
    if (nearest) {
        const Vec2 to = nearest->pos2() - _player_at();
        player.cam_yaw = turned(player.cam_yaw, heading_of(-to), std::min(9 * dt, 1.0f)), player.cam_pitch = -0.12f;
        player.heading = player.rotation.y = heading_of(to);
    }
    if ((brfilm_fire -= dt) <= 0) brfilm_fire = 0.55f, player.force_fire = true;
    // Starts the shrinking by hand, setting what _zone() would set. _zone() goes on from there
    // with its own length, 40 * 0.18 = 7.2 s in the first phase, so with 8 s on the clock the zone
    // stands still for the first 0.8 s.
    if (brfilm_t > CLOSES && !shrinking) {
        shrinking = true, phase_t = 8;
        _from_c = zone_c, _from_r = std::max(zone_r, 90.0f);
        next_c = _player_at(), next_r = 22;
        if (game->hud) game->hud->note("The zone is closing in!", 3);
    }
    if (brfilm_t > LAST_STAND) _brfilm_last_stand();
}

void ModeBR::_brfilm_last_stand() {
    Fighter* last = nullptr;
    // A hit can end in on_death(), so the loop runs over a copy of the list. The first one found
    // alive is spared.
    for (Fighter* one : alive(std::vector(agents))) {
        if (one->dead) continue;
        if (!last) last = one;
        else one->hit(200, UP, 2, "upper");
    }
    // Runs again each tick, so the last one is hit only once the others are really dead.
    if (last && alive_agents() == 1 && brfilm_t > LAST_ONE) last->hit(200, {0, 0, -1}, 2.5f, "head", true);
}

// At once: nobody waits for them.
void ModeBR::_land_rivals() {
    if (Node* const plane = _plane.get()) plane->retire();
    for (const Dropper& dropper : _droppers) {
        if (Visual* const chute = dropper.chute.get()) chute->retire();
        if (Fighter* const one = dropper.f.get()) _stage(*one, xz(dropper.b), one->mag, one->reserve);
    }
    // _won() asks for an empty list, so leaving them here would hold up the victory.
    _droppers.clear();
}

void ModeBR::shot_setup(Vec3 from, Vec3 way) {
    if (run::option("--brshot=") == "drop") return;
    _land_rivals();
    drop = GROUND;
    Player& player = *game->player;
    player.hum->visible = player.fixed_steps = true;
    // A long wait keeps the zone from moving while the picture is taken.
    zone_c = next_c = xz(from), zone_r = 110, next_r = 70, phase_t = 999;
    player.ammo.find("pistol")->second = {17, 34};
    player.select_weapon(2);
    player.force_aim = true;
    constexpr float ASIDE[] = {-3.5f, 3, -1, 4, -4.5f, 1.5f};
    const auto rivals = alive(agents);
    size_t k = 0;
    for (Fighter* one : rivals) {
        if (k == std::size(ASIDE)) break;
        const Vec3 at = from + way * (7 + 2.6f * float(k)) + left_of(way) * ASIDE[k];
        // Only even k is armed anew, so k / 2 runs over 0, 1, 2; those between keep what they
        // carry.
        if (k % 2 == 0) one->take_gun(std::array{"smg", "pistol", "rifle"}[k / 2]);
        _stage(*one, xz(at), 30, 30);
        ++k;
    }
    // The zone was just set by hand, so the wall has to follow without waiting for step().
    _update_wall();
}

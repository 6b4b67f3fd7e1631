// The player with everything he can hold, and people who stand, walk, fall and die.
#include "diagnostics/capture.h"

#include "characters/gore.h"
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/weapons.h"
#include "diagnostics/dummies.h"
#include "diagnostics/unattended.h"
#include "effects/breakables.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/combat.h"
#include "player/combat_moves.h"
#include "player/player.h"
#include "pose/pose_mod.h"

#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

// crowd() reads this list and SPOTS with one index, so the two must stay equally long. A figure's
// place in the list matters later: shot_dead() and falls() pick their victims by it.
constexpr const char* CROWD[] = {"tb_hoody", "tb_tourist_w", "tb_business", "tb_police", "tb_brute", "tb_gang"};
constexpr Vec2 SPOTS[] = {{-35.2f, -29}, {-37.6f, -27}, {-34, -25.5f}, {-38.4f, -31}, {-36.4f, -23.5f}, {-33, -32}};        // from the stage
// Added to the start and a spot, this puts the first figure at (46 - 35.2, 16 - 29) = (10.8, -13)
// from the start. look_at_crowd() adds the same offset, so figures and camera move together when
// it changes.
constexpr Vec2 STAGE{46, 16};                     // from the start: the spots lie on the open square

// The player's weapon, by what the capture is called.
int slot_for(std::string_view name) {
    constexpr std::pair<std::string_view, int> SLOTS[] = {
        {"tb_smg", 3}, {"tb_uzi", 9}, {"tb_sniper", 10}, {"tb_rpg", 11}, {"tb_katana", 12}, {"tb_machete", 13}, {"tb_shotgun", 7},
        {"tb_peds", 0}, {"tb_dead", 0}, {"tb_lamp", 0}, {"tb_m195fall", 0}};
    for (const auto& [known, slot] : SLOTS)
        if (known == name) return slot;
    // A name missing from the table gets slot 2. That covers tb_pistol, tb_aim, tb_shoot and
    // tb_hands, but also tb_props and tb_street, whose scenes fire nothing here.
    return 2;
}

// The scenes below begin with this. props() and lamp() then call c.stand() again to move him to
// the thing they break.
void ready(Capture& c) {
    arm(c);
    c.stand(c.start(), 0);
    c.game.player->select_weapon(slot_for(c.name));
}

// The count must not exceed the six entries of CROWD and SPOTS, as nothing checks it. The result
// keeps their order, and headings vary by up to half a radian either side of PI.
std::vector<Ped*> crowd(Capture& c, size_t count = std::size(CROWD)) {
    std::vector<Ped*> all;
    // In tb_m195fall the fifth figure is a tb_gang instead of the tb_brute. It is the one that
    // falls() strikes with the heavy blow and expects to survive.
    for (size_t i = 0; i < count; ++i)
        all.push_back(dummy(c, c.name == "tb_m195fall" && i == 4 ? "tb_gang" : CROWD[i], c.start() + STAGE + SPOTS[i], PI + luck.uniform(-0.5f, 0.5f)));
    return all;
}

// Both points are given from the stage, with y as height over the world's start. An eye of (-41.5,
// 1.6, -33.5) thus lies at (4.5, 1.6, -17.5) from the start.
void look_at_crowd(Capture& c, Vec3 eye, Vec3 at) {
    const Vec3 q{c.start().x + STAGE.x, c.world->start_pos.y, c.start().y + STAGE.y};
    c.look(q + eye, q + at);
}

Task gun(Capture& c) {                           // tb_pistol, tb_smg ... aimed and fired; tb_aim and tb_shoot through his own eyes
    ready(c);
    Player& player = *c.game.player;
    // Slot and behaviour are chosen separately: tb_aim and tb_shoot hold the same weapon, yet only
    // the second fires. A weapon without a gun_of() entry is neither aimed nor fired, just shown.
    const bool own_eyes = c.name == "tb_aim" || c.name == "tb_shoot", aims = gun_of(player.weapon()), fires = aims && c.name != "tb_aim" && c.name != "tb_pistol" && c.name != "tb_third";
    player.force_aim = aims;
    // Loaded and reserve rounds are summed, so a reload that moves rounds from one to the other
    // doesn't pass for a shot. The lookup is dereferenced unchecked: an aimed weapon must have an
    // entry in ammo.
    const auto left = [&] { return aims ? player.ammo.find(player.weapon())->second.loaded + player.ammo.find(player.weapon())->second.reserve : 0; };
    const int before = left();
    if (own_eyes) c.as_player();
    for (; c.frame < c.last; co_await next_frame()) {
        const Vec3 p = player.position;
        if (!own_eyes) c.look(p + Vec3{-2.3f, 1.55f, 2.2f}, p + Vec3{0, 1.3f, 0.5f});
        if (!aims) continue;
        player.cam_yaw = PI + 0.06f;
        // The pitch is held until 30 frames before the end and then left to the game, while the
        // yaw is still set on each pass.
        if (c.frame < c.last - 30) player.cam_pitch = -0.04f;
        // Waiting for fire_cd lets the weapon keep its own pace over the last 40 frames.
        if (fires && c.frame >= c.last - 40 && player.fire_cd <= 0) player.force_fire = true;
        // A slow weapon could still be cooling down here, so the wait is cut short.
        if (fires && c.frame == c.last - 1) player.fire_cd = 0, player.force_fire = true;           // the picture shows a shot
    }
    if (fires) c.expect(left() != before, "no shot was fired");
}

Task standing(Capture& c) {                      // tb_peds: every second one walks
    ready(c);
    const std::vector<Ped*> all = crowd(c);
    // Figures 1, 3 and 5 walk 30 along z from where they stand. Nothing is steered after that, as
    // the coroutine ends once the camera is set.
    for (size_t i = 1; i < all.size(); i += 2) {
        const Vec2 p = xz(all[i]->position);
        all[i]->path = {p, p + Vec2{0, 30}};
        all[i]->base_spd = all[i]->spd = 1.4f;
        all[i]->pause_t = 0;
    }
    look_at_crowd(c, {-41.5f, 1.6f, -33.5f}, {-35.5f, 1, -27});
    co_return;
}

// All six are hit in the same frame, after 20 frames of standing, and the deaths are checked one
// frame before the end, which leaves them the time between to fall.
Task shot_dead(Capture& c) {
    ready(c);
    const std::vector<Ped*> all = crowd(c);
    look_at_crowd(c, {-40.5f, 2.2f, -35}, {-35.5f, 0.6f, -27});
    co_await c.until(20);
    constexpr const char* ZONES[] = {"head", "upper", "upper", "", "head", "upper"};
    // The push points from 1.4 above the world's start towards the figure, so they are thrown away
    // from the player's starting place. An empty zone goes with the stronger force of 6, a named
    // one with 2.8.
    for (size_t i = 0; i < all.size(); ++i)
        all[i]->hit(200, unit(all[i]->position - c.world->start_pos - UP * 1.4f), *ZONES[i] ? 2.8f : 6, ZONES[i], i == 2);
    co_await c.until(c.last - 1);
    c.expect(std::all_of(all.begin(), all.end(), [](const Ped* one) { return one->dead; }), "somebody has lived through 200 points of harm");
}

// Five figures get different treatment at frame 20: two are made to fall without harm, two take
// 200 points, and the last takes a blow of 5. The final check wants the shot pair dead and the
// first and last alive; the second figure is not checked.
Task falls(Capture& c) {                         // tb_m195fall
    ready(c);
    const std::vector<Ped*> all = crowd(c, 5);
    if (run::flag("--closecam")) {
        Vec3 middle;
        // Dividing before adding makes the sum the mean of the five positions, so the close camera
        // follows wherever the crowd was put.
        for (const Ped* one : all) middle += one->position / float(all.size());
        c.look(middle + Vec3{-3.2f, 1.5f, -3.4f}, middle + UP * 0.5f);
    } else {
        look_at_crowd(c, {-40.5f, 2.2f, -35}, {-35.5f, 0.6f, -27});
    }
    co_await c.until(20);
    const auto from_start = [&](const Ped* one) { return unit(one->position - c.world->start_pos - UP * 1.4f); };
    all[0]->_m195_fall("mx_stumble");
    all[1]->_m195_fall("mx_sweep_fall");
    all[2]->hit(200, from_start(all[2]), 2.8f, "upper");
    all[3]->hit(200, from_start(all[3]), 2.8f, "head");
    all[4]->brawl_hit(5, from_start(all[4]), "heavy", 2);
    for (; c.frame < c.last - 1; co_await next_frame(4)) {
        std::string told;
        for (const Ped* one : all)
            told += format(" %s:%s dead=%s rag=%s dn=%.2f", one->hum->kind.c_str(), one->hum->act_clip.c_str(), one->dead ? "true" : "false", one->hum->ragdoll ? "true" : "false", double(one->down_t));
        say("M195FALL f=%d%s", c.frame, told.c_str());
    }
    c.expect(all[2]->dead && all[3]->dead && !all[0]->dead && !all[4]->dead, "the wrong ones have died");
}

Task props(Capture& c) {
    ready(c);
    const int glass = nearest_prop(c, "Glass");
    c.expect(glass >= 0, "no pane of glass stands anywhere");
    // A failed expect() doesn't end the coroutine, so the scene has to leave by itself. A negative
    // index cast to size_t would read far outside items.
    if (glass < 0) co_return;
    const Vec3 at = Breakables::I->items[size_t(glass)].pos;
    c.stand({at.x + 4.5f, at.z + 4.5f}, 0);
    c.look(at + Vec3{6.5f, 2.6f, 7}, at + UP * 0.6f);
    co_await c.until(12);
    int broken = 0;
    for (const int i : Breakables::I->near(at, 9)) {
        // The pane itself is at distance zero and has no direction away from itself; it gets a
        // zero vector, since unit() of nothing would be meaningless.
        const Vec3 there = Breakables::I->items[size_t(i)].pos, away = length(there - at) < 0.01f ? Vec3{} : unit(there - at);
        // The fixed slant gives even the pane a direction: unit(0.3, 0, 0.6) * 3 + UP * 2 is about
        // (1.34, 2, 2.68).
        Breakables::I->damage(i, 999, unit(away + Vec3{0.3f, 0, 0.6f}) * 3 + UP * 2, there);
        broken += Breakables::I->items[size_t(i)].broken;
    }
    say("PROPS broke %d near (%g, %g, %g)", broken, double(at.x), double(at.y), double(at.z));
    c.expect(broken > 0, "nothing broke");
}

Task lamp(Capture& c) {                          // kicked until it falls and goes dark
    ready(c);
    c.hour(21.5f);
    const int which = nearest_prop(c, "StreetLamp");
    c.expect(which >= 0, "no street lamp");
    if (which < 0) co_return;
    Player& player = *c.game.player;
    // A reference, not a copy, so the loop and the checks see hp and broken change as he kicks.
    const Breakables::Item& item = Breakables::I->items[size_t(which)];
    const Vec3 l = item.base, a{-0.7071f, 0, -0.7071f}, s = right_of(a);
    c.clear(xz(l), 12, 15);
    // He stands 1.3 short of the lamp along a, which is about 0.92 further on both x and z, and
    // faces it.
    c.stand({l.x - a.x * 1.3f, l.z - a.z * 1.3f}, heading_of(a));
    c.look(l + s * 5.5f - a * 2 + UP * 1.8f, l + UP * 1.6f);
    const auto tell = [&] {
        std::string out;
        for (const auto& [index, light] : Breakables::I->lamps_out) out += format("%s%d", out.empty() ? "" : ", ", index);
        say("LAMP f=%d hp=%g broken=%s clip=%s out=[%s] d=%.2f pp=%s", c.frame, double(item.hp), item.broken ? "true" : "false",
            player.combat->cur ? std::string(player.combat->cur->clip).c_str() : "-", out.c_str(), double(length(level(player.position - l))), unattended::text(player.position).c_str());
    };
    // The loop ends as soon as the lamp breaks, or three frames before the end. From frame 9 a
    // kick is asked for on every third frame.
    for (; c.frame < c.last - 3 && !item.broken; co_await next_frame()) {
        if (c.frame > 8 && c.frame % 3 == 0) player.combat->press('H');
        if (c.frame % 4 == 0) tell();
    }
    // The loop may stop between two reports, so the final state is told once more.
    tell();
    c.expect(item.broken, "it still stands, with %g points left", double(item.hp));
    c.expect(Breakables::I->lamps_out.contains(which), "it still shines");
    c.ends_in(2);
}

Task display(Capture& c) {                       // tb_hud, tb_help
    ready(c);
    c.as_player();
    if (c.name == "tb_help") c.game.hud->show_help = true;
    for (; c.frame < c.last; co_await next_frame()) c.game.player->cam_yaw = PI + 0.4f, c.game.player->cam_pitch = -0.12f;
}

Task slow_bullets(Capture& c) {
    ready(c);
    constexpr Vec2 AT[] = {{-35, -26}, {-37.5f, -24.5f}, {-33.6f, -22}};
    constexpr const char* WHO[] = {"tb_police", "tb_hoody", "tb_brute"};
    // The three stand on a different offset from the crowd's: the first comes to (-35 + 36, -26 +
    // 38) = (1, 12) from the start.
    for (size_t i = 0; i < 3; ++i) dummy(c, WHO[i], c.start() + Vec2{36, 38} + AT[i], PI);
    c.as_player();
    Player& player = *c.game.player;
    player.force_aim = true;
    // The lowest scale is kept, because time may be running at another speed by the end.
    float slowest = 1;
    for (; c.frame < c.last; co_await next_frame()) {
        player.cam_yaw = PI + 0.03f, player.cam_pitch = -0.03f;
        if (c.frame == 4) BulletTime::I->toggle();
        // Three shots are forced 28, 18 and 9 frames before the end, with the cooldown cleared for
        // each, so slowed bullets can be seen together in the air.
        for (const int before : {28, 18, 9})
            if (c.frame == c.last - before) player.fire_cd = 0, player.force_fire = true;
        slowest = std::min(slowest, scene::time_scale);
        if (c.frame % 5 == 0) say("BT f=%d ts=%.2f bullets=%d", c.frame, double(scene::time_scale), BulletTime::I->bullets());
    }
    c.expect(slowest < 0.6f, "time never slowed down: %.2f", double(slowest));
}

Task hands(Capture& c) {                         // tb_hands looks his gun over, tb_aimhands aims it
    ready(c);
    Player& player = *c.game.player;
    const bool aims = c.name == "tb_aimhands";
    player.force_aim = aims;
    co_await c.until(3);
    if (!aims) player.start_inspect();
    for (; c.frame < c.last; co_await next_frame()) {
        const Node* const gun = player.hum->pose->held.get();
        // The hand may be empty on some frames; the camera then stays where it was.
        if (!gun) continue;
        const Vec3 g = gun->world_place().origin, f = C::fwd(player.heading), r = right_of(f);
        c.look(g + f * 0.6f - r * 0.32f + UP * 0.1f, g - f * 0.05f);
        // The end depends on the mode: aiming stops from frame 30, looking the gun over once
        // inspect_t passes 1.
        if (aims ? c.frame >= 30 : player.hum->pose->inspect_t > 1) c.ends_in(1);
    }
}

Task inspect(Capture& c) {
    ready(c);
    c.as_player(false);
    Player& player = *c.game.player;
    co_await c.until(3);
    player.start_inspect();
    for (; c.frame < c.last; co_await next_frame()) {
        player.cam_yaw = player.heading - 0.6f, player.cam_pitch = -0.12f;
        if (c.frame % 5 == 0) {
            // Bone and gun places are logged relative to his own origin, so the numbers don't
            // depend on where he stands. Without a gun a default vector is logged.
            const PoseMod& pose = *player.hum->pose;
            const Node* const gun = pose.held.get();
            const Vec3 at = player.hum->world_place().origin;
            using unattended::text;
            say("INSPECT f=%d t=%.2f k=%.2f", c.frame, double(pose.inspect_t), double(pose.inspect_k));
            say("  hz=%s fwd=%s sp2=%s gun=%s rh=%s", text(player.hum->world_place().basis.z).c_str(), text(C::fwd(player.heading)).c_str(), text(pose._wpos("Spine2") - at).c_str(),
                text(gun ? gun->world_place().origin - at : Vec3()).c_str(), text(pose._wpos("RightHand") - at).c_str());
        }
        if (player.hum->pose->inspect_t > 1.25f) c.ends_in(1);
    }
    c.expect(player.hum->pose->inspect_k > 0.8f, "he doesn't look at it");
}

Task down_the_street(Capture& c) {               // tb_street, tb_palm, tb_curb, tb_bt_shoot: as they are
    ready(c);
    const Vec3 p = c.game.player->position, f = C::fwd(c.game.player->heading), e = p + UP * 2 - f * 3;
    if (c.name == "tb_street") co_return c.look(e, e + f * 60 - UP * 1.5f);
    // tb_curb and tb_bt_shoot leave here with the player's view; what follows is for tb_palm.
    if (c.name != "tb_palm") co_return c.as_player();
    const auto& palms = c.world->palm_pts;
    c.expect(!palms.empty(), "no palm");
    if (palms.empty()) co_return;
    const Vec2 here = xz(p), at = *std::min_element(palms.begin(), palms.end(), [&](Vec2 a, Vec2 b) { return length(a - here) < length(b - here); });
    // The camera stands on his side of the palm. If he is within half a metre of it that direction
    // is unreliable, and the x axis serves instead.
    const Vec2 d = length(here - at) < 0.5f ? Vec2{1, 0} : unit(here - at);
    const Vec3 g = c.ground(at);
    c.look(g + Vec3{7.5f * d.x, 1.8f, 7.5f * d.y}, g + UP * 3.4f);
}

}  // namespace

// Several names share one coroutine, which tells them apart by c.name. A new name also needs a row
// in slot_for() unless slot 2 suits it.
const Captures PEOPLE_CAPTURES = {
    {"tb_third", 60, gun},    {"tb_pistol", 60, gun},  {"tb_smg", 60, gun},     {"tb_shotgun", 60, gun},  {"tb_uzi", 60, gun},
    {"tb_sniper", 60, gun},   {"tb_rpg", 60, gun},     {"tb_katana", 60, gun},  {"tb_machete", 60, gun},  {"tb_aim", 60, gun},
    {"tb_shoot", 60, gun},    {"tb_peds", 60, standing}, {"tb_dead", 150, shot_dead}, {"tb_m195fall", 120, falls},
    {"tb_props", 40, props},  {"tb_lamp", 400, lamp},  {"tb_hud", 40, display}, {"tb_help", 40, display}, {"tb_bullet", 60, slow_bullets},
    {"tb_hands", 120, hands}, {"tb_aimhands", 60, hands}, {"tb_inspect", 120, inspect},
    {"tb_street", 40, down_the_street}, {"tb_palm", 40, down_the_street}, {"tb_curb", 40, down_the_street}, {"tb_bt_shoot", 40, down_the_street},
};

// Blows, kicks and swings, dodges and flips, the dive with a pistol, and the leap out of a moving car.
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/dummies.h"
#include "diagnostics/unattended.h"
#include "pedestrians/ped.h"
#include "player/combat.h"
#include "player/combat_moves.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/body.h"
#include "platform/event.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

using unattended::text;

Vec3 right_of(const Player& player) { return C::right(player.heading); }
std::string clip_of(const Combat& combat) { return std::string(combat.cur ? combat.cur->clip : combat.dodge ? combat.dodge->clip : "-"); }

// The common start: armed, on the starting place with heading 0, and then the weapon from the
// given slot. Heading 0 looks along +z, so whoever is to face him gets heading PI. Slot 1 is the
// bat, and 2 the pistol whose rounds dive() counts.
void ready(Capture& c, int slot = 0) {
    arm(c);
    c.stand(c.start(), 0);
    c.game.player->select_weapon(slot);
}

// One scripted blow or dodge, which stops in the moment that matters.
Task freeze_frame(Capture& c) {
    ready(c);
    // Added to the {36, 38} below, these are places relative to the start: {0, 2.4} straight
    // before him, {1.6, 3.4} and {-1.8, 3.8} farther off to either side. The first is the target
    // and must stay first, because the loop below may move the others.
    constexpr Vec2 AT[] = {{-36, -35.6f}, {-34.4f, -34.6f}, {-37.8f, -34.2f}};
    constexpr const char* WHO[] = {"tb_police", "tb_hoody", "tb_brute"};
    std::vector<Ped*> foes;
    for (size_t i = 0; i < 3; ++i) foes.push_back(dummy(c, WHO[i], c.start() + Vec2{36, 38} + AT[i], PI, 400));
    Player& player = *c.game.player;
    Combat& combat = *player.combat;
    const auto is = [&](const char* what) { return c.name == what; };
    constexpr std::pair<const char*, const char*> DODGES_OF[] = {
        {"tb_dodge", "aerial"}, {"tb_backflip", "backflip"}, {"tb_dive", "dive"}, {"tb_frontflip", "frontflip"}};
    // A name that isn't one of these four is treated as a dodge from here on, in the waiting time
    // and in the checks at the end. A new strike must be added here and get its own moment below.
    const bool strikes = is("tb_combo") || is("tb_finisher") || is("tb_launch") || is("tb_slam");
    const int shows = is("tb_slam") ? 14 : strikes ? 3 : 2;          // frames until it does: the ground shakes, and dust rises
    bool done = false;
    int since = 0;
    for (; c.frame < c.last; co_await next_frame()) {
        const Vec3 p = player.position, f = C::fwd(player.heading), r = right_of(player);
        const Vec3 eye = p + r * (is("tb_launch") ? -3.6f : 3.6f) + f * 1.6f + UP * 1.35f;
        c.look(eye, p + f * 0.9f + UP * (is("tb_launch") ? 1.5f : 1.05f));
        if (c.game.shot_freeze) continue;
        // Starts at 1, so the target is never moved. Say the lens is 3.6 to the right and 1.6
        // ahead of the player: its mirror image is 3.6 left and 1.6 behind, and with 3 added along
        // his heading foes[1] stands 3.6 left and 1.4 ahead. foes[2] gets 4 instead of 3, so the
        // two don't share a place.
        for (size_t k = 1; k < foes.size(); ++k)         // whoever steps before the lens goes to the far side
            if (length(level(foes[k]->position - eye)) < 3) foes[k]->_stand_at(Vec2{2 * p.x - eye.x, 2 * p.z - eye.z} + xz(f) * (2.0f + float(k)));
        const std::string_view clip = combat.cur ? combat.cur->clip : "";
        if (c.frame > 8 && c.frame % 3 == 0) {
            if (is("tb_combo")) combat.press('L');
            if (is("tb_finisher")) combat.press('H');
            // Heavy until the uppercut has landed, then light. Once chain is 'A' it stays with
            // light, whatever clip plays by then.
            if (is("tb_launch")) combat.press((clip == "mx_uppercut" && combat.hit_done) || combat.chain == 'A' ? 'L' : 'H');
        }
        for (const auto& [name, how] : DODGES_OF)
            if (is(name) && c.frame == 12) combat.dodge_start(how);
        // The slam comes out of a dive: that starts on frame 10, and heavy is pressed in every
        // frame from 13 on until chain turns to 'J', the state in which the hit is waited for.
        if (is("tb_slam") && c.frame == 10) combat.dodge_start("dive");
        if (is("tb_slam") && c.frame > 12 && combat.chain != 'J') combat.press('H');
        // Latched with |=, because the condition may hold for a moment only, while the frames
        // after it are still being counted. For a strike it is the hit of a certain blow, for a
        // dodge a time within it: past 0.55 for tb_dodge and tb_dive, past 0.5 for the two flips.
        done |= is("tb_combo")      ? (clip == "mx_roundhouse" || clip == "mx_hurricane_kick" || clip == "mx_quad_punch") && combat.hit_done
                : is("tb_finisher") ? clip == "x_flip_kick_mx" && combat.hit_done
                : is("tb_launch")   ? combat.chain == 'A' && combat.hit_done
                : is("tb_slam")     ? combat.chain == 'J' && combat.hit_done
                                    : combat.dodge && combat.dodge_t > (is("tb_dodge") || is("tb_dive") ? 0.55f : 0.5f);
        if (c.frame % 4 == 0) {
            std::string told;
            for (const Ped* one : foes)
                told += format("%shp%d air%.2f st%.2f dn%.2f kv%.1f", told.empty() ? "" : ", ", int(one->hp), double(one->air_y), double(one->stun_t), double(one->down_t), double(length(one->kv)));
            say("FLOW %s f=%d clip=%s t=%.2f ts=%.2f pos=%s [%s]", c.name.c_str(), c.frame, clip_of(combat).c_str(), double(combat.t), double(scene::time_scale), text(p).c_str(), told.c_str());
        }
        // since stays at 0 until done is true and counts that very frame as 1. With shows = 3 the
        // freeze comes two frames after the hit, with 14 thirteen frames after it. From then on
        // the loop does no more than hold the camera.
        if (!done || ++since < shows) continue;
        c.game.shot_freeze = true;
        c.ends_in(1);
    }
    c.expect(done, "the moment never came");
    c.expect(!strikes || std::any_of(foes.begin(), foes.end(), [](const Ped* one) { return one->hp < 400; }), "nobody was hit");
}

// ---- every move against somebody who is set up anew for each

constexpr float BEFORE_HIM = 1.3f;               // m

// Does he block, limp and hold his guns as he should?
void tell_habits(Capture& c, Ped& foe) {
    set_before(c, foe, BEFORE_HIM);
    bool blocks = false;
    // One blow needn't meet a block, so up to 40 are tried, light and heavy in turn, and the first
    // block ends it. His counter is put to 0 before each, so _blk_n > 0 can come from this blow
    // alone.
    for (int i = 0; i < 40 && !blocks; ++i) {
        set_before(c, foe, BEFORE_HIM);
        foe.fight_t = 5, foe._blk_n = 0;
        foe.brawl_hit(1, -C::fwd(foe.heading), i % 2 ? "heavy" : "light");
        blocks = foe._blk_n > 0;
    }
    say("MOVE block ok=%s clip=%s", blocks ? "true" : "false", foe.hum->act_clip.c_str());
    c.expect(blocks, "he blocks none of 40 blows");
    set_before(c, foe, BEFORE_HIM);
    foe.fight_t = 0;
    const auto clip = [&](const char* row, size_t point) { return foe.hum->tree->part(row)->points[point].clip; };
    // Kept as a copy, because the tree's clip changes below and the old name is needed twice: it
    // must be gone while he is hurt and back once he is healed.
    const std::string whole = clip("bs_un", 1);
    // 100 of 400 leaves him a quarter of his health. The hurt check is called by hand after each
    // change of hp, since no frame passes between these lines.
    foe._hp0 = 400, foe.hp = 100, foe._m195_hurt_check();
    say("MOVE injured walk=%s", clip("bs_un", 1).c_str());
    c.expect(clip("bs_un", 1) != whole, "he walks as if he were whole");
    foe.hp = 400, foe._m195_hurt_check();
    say("MOVE healed walk=%s", clip("bs_un", 1).c_str());
    c.expect(clip("bs_un", 1) == whole, "he still limps");
    foe.hum->set_armed_variant("mx_pistol_idle", "mx_pistol_walk", "mx_rifle_idle", "mx_rifle_walk");
    say("MOVE cop pistol=%s/%s rifle=%s/%s", clip("bs_pi", 0).c_str(), clip("bs_pi", 1).c_str(), clip("bs_ri", 0).c_str(), clip("bs_ri", 1).c_str());
}

// Fourteen moves against one man who is put back before each: 0 to 5 are struck directly by clip,
// 6 to 9 are swings of the bat, 10 to 13 of the katana. Each round waits for the weapon, sets him
// up, strikes, and then follows his health and place frame by frame.
Task moves(Capture& c) {
    ready(c);
    Player& player = *c.game.player;
    constexpr std::pair<const char*, const char*> BLOWS[] = {{"body_jab_cross", "mx_body_jab_cross"}, {"punch_combo", "mx_punch_combo"},     {"headbutt", "mx_headbutt"},
                                                             {"hurricane_kick", "mx_hurricane_kick"}, {"quad_punch", "mx_quad_punch"}, {"flying_knee", "mx_flying_knee"}};
    Ped* const foe = dummy(c, "tb_police", c.start() + Vec2{0, BEFORE_HIM}, PI, 400);
    const auto look = [&] {
        const Vec3 p = player.position, f = C::fwd(player.heading);
        c.look(p + right_of(player) * 3.4f + f + UP * 1.5f, p + f * 0.9f + UP);
    };
    const bool open = run::flag("--noblock");    // he neither blocks nor leaves his place before he is struck
    look();
    co_await c.until(20);
    tell_habits(c, *foe);
    for (int move = 0; move < 14; ++move) {
        // Negative for the six blows, so BLOWS[move] is read only while move is below 6. Move 8
        // gives 2, the third swing of the bat; move 12 gives 6, and 6 % 4 = 2 makes it the third
        // of the katana.
        const int swing = move - 6;
        const char* const with = swing < 0 ? "" : swing < 4 ? "bat" : "katana";
        player.select_weapon(swing < 0 ? 0 : swing < 4 ? 1 : 12);
        for (int i = 0; i < 30; ++i) look(), co_await next_frame();          // until it is drawn
        c.clear(xz(player.position), 0, 8);               // whoever passes by would be struck instead
        set_before(c, *foe, BEFORE_HIM);
        const float before = foe->hp;
        const Vec3 stood = foe->position;
        if (swing < 0) player.combat->strike(BLOWS[move].second);
        // The swings follow one another in order, so a later one is reached by firing again on
        // successive frames with the cooldown wiped. For swing 2 the loop runs three times, and
        // the third swing is the one that gets time to play.
        for (int i = 0; swing >= 0 && i <= swing % 4; ++i) player.fire_cd = 0, player.force_fire = true, co_await next_frame();     // the last one is carried out
        std::string name = swing < 0 ? BLOWS[move].first : "";
        int hit_at = -1;
        // He has 80 frames to be hit, and after a hit the loop lasts at least 40 more: hit at 70,
        // it runs up to and including 110. The <= matters, since the MOVEKB line is written
        // exactly 40 frames after the hit.
        for (int i = 0; i < 80 || (hit_at >= 0 && i <= hit_at + 40); ++i) {
            look();
            if (open) foe->_blk_n = 2;
            if (open && hit_at < 0) set_before(c, *foe, BEFORE_HIM);
            co_await next_frame();
            // A swing is named from the pose, and that is read after a frame has passed, so that
            // it tells the swing now under way.
            if (name.empty()) name = std::string(with) + "_" + player.hum->pose->bat_move;
            if (i == 1) say("MOVE %s clip=%s", (swing < 0 ? name : with + ("/" + player.hum->pose->bat_move)).c_str(), player.hum->act_clip.c_str());
            const float away = length(level(foe->position - stood));
            const char* const does = foe->hum->act_clip.c_str();
            if (hit_at < 0 && foe->hp < before) {
                hit_at = i;
                co_await c.save(format("move_%02d_%s.png", move, name.c_str()));
                say("MOVEHIT %s victim hp=%.0f stun=%.2f act=%s", name.c_str(), double(foe->hp), double(foe->stun_t), does);
            }
            if (hit_at < 0) continue;
            const int since = i - hit_at;
            if (since % 3 == 0 && since <= 40)
                say("MVTR i=%d t=%d disp=%.2f kv=%.2f flee=%.2f stun=%.2f down=%.2f air=%.2f spd=%.2f fight=%.2f act=%s", move, since, double(away), double(length(foe->kv)), double(foe->flee),
                    double(foe->stun_t), double(foe->down_t), double(foe->air_y), double(foe->hum->speed), double(foe->fight_t), does);
            if (since == 18)
                say("MOVEDMG %s victim hp=%.0f act=%s dist=%.2f", name.c_str(), double(foe->hp), does, double(length(level(foe->position - player.position))));
            if (since == 40) say("MOVEKB %s disp=%.2f hp=%.0f", name.c_str(), double(away), double(foe->hp));
        }
        c.expect(hit_at >= 0, "%s hits nobody who stands before him", name.c_str());
    }
    c.ends_in(2);
}

// kind, push and up go to brawl_hit as they stand. lethal decides two things in knocked_back: the
// victim starts with 5 points instead of 400, and the blow is given with 30 instead of 6.
struct Case { const char *name, *kind; float push, up; bool lethal; };
constexpr Case KB_SETS[3][6] = {
    {{"jab", "light", 2, 0, false}, {"hook", "heavy", 3.2f, 0, false}, {"roundhouse", "finisher", 10, 3.5f, false}, {"side_kick", "finisher", 7.5f, 1.5f, false},
     {"flip_kick", "finisher", 11, 5, false}, {"uppercut", "launch", 0.6f, 6.4f, false}},
    {{"jab_kill", "light", 2, 0, true}, {"hook_kill", "heavy", 3.2f, 0, true}, {"roundhouse_kill", "finisher", 10, 3.5f, true}, {"flip_kick_kill", "finisher", 11, 5, true},
     {"uppercut_kill", "launch", 0.6f, 6.4f, true}, {"sweep", "sweep", 2.5f, 1.5f, false}},
    {{"elbow", "heavy", 2.8f, 0, false}, {"lunge", "heavy", 4.5f, 1, false}, {"slam", "finisher", 6.5f, 3, false}, {"air_juggle", "juggle", 1, 4.6f, false},
     {"side_kick_kill", "finisher", 7.5f, 1.5f, true}, {"slam_kill", "finisher", 6.5f, 3, true}}};

// How far each kind of blow sends somebody: --kbset=A, B or C.
Task knocked_back(Capture& c) {
    ready(c);
    const std::string set = run::option("--kbset=").value_or("A");
    // A letter other than B or C falls back to set A. The index in a set also ties each case to
    // its victim and his results.
    const auto& cases = KB_SETS[set == "B" ? 1 : set == "C" ? 2 : 0];
    constexpr const char* WHO[] = {"tb_hoody", "tb_tourist_w", "tb_business", "tb_police", "tb_gang", "tb_street"};
    std::vector<Ped*> all;
    std::vector<Vec3> stood;
    // Open means three things: nothing solid in a sphere at the place itself, walkable ground at
    // 24 points around it (eight directions at 1.5, 3 and 4.5 m), and nobody already chosen within
    // 10 m. Otherwise a wall or a neighbour would be measured rather than the blow.
    const auto open = [&](Vec2 p) {
        if (!physics::overlaps(Solid::sphere(1.5f), {{}, c.ground(p, 1.7f)}, C::L_WORLD | C::L_PROP | C::L_PANE | C::L_CAR, 1).empty()) return false;
        for (const float far : {1.5f, 3.0f, 4.5f})
            for (int k = 0; k < 8; ++k)
                if (const Vec2 at = p + Vec2{std::cos(float(k) * PI / 4), std::sin(float(k) * PI / 4)} * far; !c.world->is_walkable(at.x, at.y)) return false;
        return std::none_of(all.begin(), all.end(), [&](const Ped* one) { return length(xz(one->position) - p) < 10; });
    };
    // A grid in steps of 4 m, searched until six places are found. all.size() is the number of the
    // next victim and picks his looks and his case before he is added; the bound in the inner loop
    // keeps that index below 6.
    for (float x = -60; x <= 60; x += 4)
        for (float z = -60; z <= 60 && all.size() < 6; z += 4)
            if (open(c.start() + Vec2{x, z})) c.clear(c.start() + Vec2{x, z}, 0, 8), all.push_back(dummy(c, WHO[all.size()], c.start() + Vec2{x, z}, PI, cases[all.size()].lethal ? 5 : 400));
    c.expect(all.size() == 6, "only %d open places near the start", int(all.size()));
    // With fewer than six the check has failed, but those found are still struck. With none,
    // all[0] and all.size() - 1 below would reach outside the list.
    if (all.empty()) co_return;
    // A man gone limp is followed through the first body of his ragdoll, while the height still
    // comes from his own position.
    const auto watch = [&](const Ped& one) {     // from the side on which nobody hides him
        const Ragdoll* const limp = one.hum->ragdoll;
        const Vec3 at = level(limp && limp->bodies[0] ? limp->bodies[0].get()->world_place().origin : one.position) + UP * one.position.y;
        c.look(at + C::right(one.heading) * 3.6f + C::fwd(one.heading) * 1.2f + UP * 1.5f, at + UP * 0.8f);
    };
    watch(*all[0]);
    co_await c.until(19);
    for (Ped* one : all) {
        const Vec3 ahead = C::fwd(one->heading);
        std::string free;
        for (const float far : {1.0f, 2.0f, 4.0f, 8.0f}) free += format("%s%d", free.empty() ? "" : ", ", int(c.world->is_walkable(one->position.x + ahead.x * far, one->position.z + ahead.z * far)));
        say("KBWALK %s [%s] move_ok1=%s", text(one->position).c_str(), free.c_str(), one->_move_ok(one->position + ahead * 0.3f) ? "true" : "false");
    }
    co_await c.until(20);
    std::vector<float> most(all.size()), now_at(all.size());
    // All are struck in the same frame, so the distances in one KB line are equally old. Where
    // each stood is noted before his own blow.
    for (size_t i = 0; i < all.size(); ++i) {
        stood.push_back(all[i]->position);
        all[i]->brawl_hit(cases[i].lethal ? 30 : 6, -C::fwd(all[i]->heading), cases[i].kind, cases[i].push, cases[i].up);
    }
    for (; c.frame < c.last - 1; co_await next_frame()) {
        for (size_t i = 0; i < all.size(); ++i) {
            const Ragdoll* const limp = all[i]->hum->ragdoll;
            const Vec3 at = limp && limp->bodies[0] ? limp->bodies[0].get()->world_place().origin : all[i]->position;
            now_at[i] = length(level(at - stood[i])), most[i] = std::max(most[i], now_at[i]);
        }
        if (c.frame % 10 == 0) {
            std::string told;
            for (size_t i = 0; i < all.size(); ++i) told += format(" %s=%.2f%s", cases[i].name, double(now_at[i]), all[i]->hum->ragdoll ? "R" : "");
            say("KB f=%d%s", c.frame, told.c_str());
        }
        // Victim 0 has frames 25 to 28 and is saved on 28, victim 1 has 29 to 32, and victim 5 is
        // saved on 48. Before 25 the max gives 0; after 48 the min keeps the camera on the last
        // one.
        constexpr int FIRST = 25, EACH = 4;      // one after the other, in mid-air
        const size_t now = std::min(size_t(std::max(c.frame - FIRST, 0) / EACH), all.size() - 1);
        watch(*all[now]);
        if (c.frame >= FIRST && c.frame < FIRST + EACH * int(all.size()) && (c.frame - FIRST) % EACH == EACH - 1) co_await c.chk_save(std::string("kb_") + cases[now].name);
    }
    for (size_t i = 0; i < all.size(); ++i) {
        say("KBRESULT %s kind=%s push=%.1f up=%.1f lethal=%s final=%.2f max=%.2f", cases[i].name, cases[i].kind, double(cases[i].push), double(cases[i].up), cases[i].lethal ? "true" : "false", double(now_at[i]),
            double(most[i]));
        c.expect(all[i]->dead == cases[i].lethal, "%s: %s", cases[i].name, all[i]->dead ? "he is dead" : "he lives");
        // The greatest distance is judged rather than the last, so somebody who comes back towards
        // his place still counts as sent away.
        c.expect(most[i] > 0.1f && most[i] < 14, "%s sends him %.1f m away", cases[i].name, double(most[i]));
    }
}

// Down and up are two events: whoever sends the first must send the second too, or the key stays
// held.
void tap(Key key, bool down) { input::send({.kind = Event::KEY, .key = key, .pressed = down}); }

// Four leaps in turn, with 40 frames before each to come to rest. The jump and the frontflip begin
// with the space key, and the frontflip is started out of that jump at 10 sixtieths. The other two
// are called directly.
Task acrobatics(Capture& c) {
    ready(c, 2);
    c.as_player();
    Player& player = *c.game.player;
    for (const char* what : {"jump", "backflip", "frontflip", "shootdodge"}) {
        const std::string_view name = what;
        co_await next_frame(40);
        player.cam_yaw = player.heading + PI;
        float highest = 0;
        const float ground = player.position.y;
        if (name == "jump" || name == "frontflip") tap(Key::SPACE, true);
        if (name == "backflip") player.combat->dodge_start("backflip");
        if (name == "shootdodge") player.force_aim = true, player.shootdodge();
        bool held = true, flips = name == "frontflip";
        int taken = 0;
        for (float i = 0; i < 60; i += scene::time_scale) {              // sixtieths of a second on his own clock, which slows down
            // std::exchange hands back the old value and clears it, so the release and the flip
            // happen once, although i stays above their limits for the rest of the loop.
            if (i >= 3 && std::exchange(held, false)) tap(Key::SPACE, false);
            if (i >= 10 && std::exchange(flips, false)) player.combat->dodge_start("frontflip");
            // i grows by fractions when time slows, so a test for multiples of 5 could miss.
            // Comparing with the pictures already taken gives one at 0, 5, 10 and so on to 55:
            // twelve for each leap, however many frames that takes.
            if (i >= 5 * float(taken)) {
                co_await c.chk_save(format("acro_%s_%02d", what, taken++));
                say("ACRO %s f=%d acro_k=%.2f air=%.2f clip=%s", what, c.frame, double(player.hum->pose->acro_k), double(player.flies_for()), clip_of(*player.combat).c_str());
            }
            highest = std::max(highest, player.position.y - ground);
            co_await next_frame();
        }
        c.expect(highest > 0.25f || name == "backflip", "%s lifts him %.2f m", what, double(highest));
    }
    player.force_aim = false;
    c.ends_in(2);
}

Task dive(Capture& c) {                          // tb_sdive
    ready(c, 2);
    c.as_player();
    Player& player = *c.game.player;
    player.cam_yaw = PI, player.cam_pitch = -0.08f;
    co_await c.until(12);
    const Vec3 from = player.position;
    const int loaded = player.ammo["pistol"].loaded;
    // Aim and the sideways input are set before the call, so that they already hold when the dive
    // begins. The input is let go on frame 20.
    player.force_aim = true, player.force_inp = {1, 0};
    player.shootdodge();
    float far = 0;
    for (; c.frame < 190; co_await next_frame()) {
        if (c.frame == 20) player.force_inp = {};
        // Unlike bat(), this waits for the cooldown instead of wiping it, so he fires at the gun's
        // own pace.
        if (c.frame >= 15 && c.frame < 150 && player.fire_cd <= 0) player.force_fire = true;
        if (c.frame < 160) player.cam_yaw += 0.004f;
        far = std::max(far, length(level(player.position - from)));
        if (c.frame == 175) player.force_inp = {0, 1};
        if (c.frame == 182) player.force_inp = {}, player.force_aim = false;
        if (c.frame % 6) continue;
        co_await c.chk_save(format("sdive_%02d", (c.frame - 10) / 6));
        say("SDIVE f=%d sd_t=%.2f land=%.2f k=%.2f disp=%.2f y=%.2f ammo=[%d, %d]", c.frame, double(player.sd_t), double(player.sd_land), double(player.hum->pose->sd_lay),
            double(length(level(player.position - from))), double(player.position.y - from.y), player.ammo["pistol"].loaded, player.ammo["pistol"].reserve);
    }
    c.expect(far > 1.5f, "he dives %.1f m", double(far));
    c.expect(player.ammo["pistol"].loaded < loaded, "he doesn't shoot in the air");
    c.ends_in(2);
}

Task bat(Capture& c) {
    ready(c, 1);
    Player& player = *c.game.player;
    const Vec3 b = player.position, f = C::fwd(player.heading);
    c.look(b + f * 3.2f + right_of(player) * 2 + UP * 1.5f, b + UP * 1.1f + f * 0.4f);
    co_await c.until(40);
    std::string seen;
    // Four swings of 39 frames each. The move's name is noted once in each, at frame 9, with a
    // space behind it, which is why the expected text below ends in a space too.
    for (int i = 0; i < 4; ++i) {
        player.fire_cd = 0, player.force_fire = true;
        for (int k = 0; k <= 38; ++k) {
            if (k % 3 == 0) co_await c.chk_save(format("bat_%d_%02d", i, k / 3));
            if (k % 9 == 0) say("BAT %s f=%d swing=%.2f", player.hum->pose->bat_move.c_str(), c.frame, double(player.hum->pose->swing));
            if (k == 9) seen += player.hum->pose->bat_move + " ";
            co_await next_frame();
        }
    }
    c.expect(seen == "fore back low heavy ", "the swings were %s", seen.c_str());
    c.ends_in(2);
}

Task bail_out(Capture& c) {
    arm(c);
    const int node = c.world->nearest_node(c.start());
    const auto& edge = c.world->edges[size_t(c.world->adj[size_t(node)].front())];
    // An edge can be stored either way round, so the far end is whichever of the two isn't this
    // node. Taking the same end twice would leave no direction for the car.
    const Vec2 from = c.world->nodes[size_t(node)], to = c.world->nodes[size_t(edge.a == node ? edge.b : edge.a)];
    c.clear(from, 60);
    Car* const car = c.park("sedan", from, heading_of(to - from), {1, 0.23f, 0.42f});
    c.seat(*car);
    c.as_player();
    Player& player = *c.game.player;
    const float health = player.health;
    for (; c.frame <= 100; co_await next_frame()) {
        // The speed is set anew in each frame up to 40, so that he leaves at a known 18. After
        // that the car is left to itself. The line with his health has to come before exit_car(),
        // as it tells how things stood before the leap.
        if (c.frame <= 40) car->spd = 18, player.cam_yaw = car->heading + PI;
        if (c.frame == 40) say("BAIL before kmh=%.1f hp=%g", double(car->kmh()), double(player.health)), player.exit_car();
        if (c.frame < 34 || (c.frame - 34) % 6) continue;
        co_await c.chk_save(format("bail_%02d", (c.frame - 34) / 6));
        say("BAIL f=%d in_car=%s pv=%.1f car_kmh=%.1f hp=%.1f dodge=%s bail_t=%.2f", c.frame, player.car ? "true" : "false", double(length(level(player.velocity))), double(car->kmh()),
            double(player.health), player.combat->dodge ? std::string(player.combat->dodge->clip).c_str() : "-", double(player.rolls_for()));
    }
    c.expect(!player.car, "he still sits in the car");
    c.expect(player.health < health && player.health > 0, "the fall costs him %g points", double(health - player.health));
    c.ends_in(2);
}

}  // namespace

// freeze_frame serves eight rows and tells them apart by c.name, so a row renamed here must be
// renamed there as well.
const Captures FIGHT_CAPTURES = {
    {"tb_combo", 400, freeze_frame}, {"tb_launch", 400, freeze_frame}, {"tb_finisher", 400, freeze_frame}, {"tb_slam", 300, freeze_frame},
    {"tb_dodge", 120, freeze_frame}, {"tb_backflip", 120, freeze_frame}, {"tb_dive", 120, freeze_frame}, {"tb_frontflip", 120, freeze_frame},
    {"tb_moves", 1800, moves},       {"tb_kb", 150, knocked_back},       {"tb_acro", 600, acrobatics},   {"tb_sdive", 250, dive},
    {"tb_bat", 300, bat},            {"tb_bail", 140, bail_out},
};

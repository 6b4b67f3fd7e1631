// Hands on guns, all kinds of people side by side, shots at their heads, and a walk round the player.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/dummies.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/shots.h"

#include "platform/body.h"
#include "platform/files.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/skeleton.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr std::pair<const char*, int> GUN_SLOTS[] = {{"pistol", 2}, {"smg", 3}, {"shotgun", 7}, {"rifle", 8}, {"sniper", 10}};

// For base 0, fw is {0, 0, 1} and rt is {-1, 0, 0}: right is -x here, which is why the cameras
// below negate a body's x axis. base is the direction of fw as an angle, for bodies that are set
// down facing along the street.
struct Stage {
    Vec3 q, fw, rt;                              // the player's place; along the street, and to his right
    float base;
};

// The place is cleared before the player is set down, and his position is read after that, so q is
// where he really stands. The callers build their cameras and bodies from it.
Stage set_stage(Capture& c, float cars, float people) {
    const Capture::Street s = c._street_view(c.start());
    c.hour(15.5f);
    c.clear(s.at, cars, people);
    const float base = s.heading();
    c.stand(s.at, base);
    return {c.game.player->position, {std::sin(base), 0, std::cos(base)}, {-std::cos(base), 0, std::sin(base)}, base};
}

// The directions come from the body itself, flattened and brought back to length 1, so a lean
// doesn't tilt the view. A word other than the three named, such as "back", gives the view from
// behind. The camera is set once for each call and doesn't follow, so the caller has to call again
// if the body moves.
void _hold2_cam(Capture& c, const Node& body, std::string_view view) {
    const Basis b = body.world_place().basis;
    const Vec3 pf = unit(level(b.z)), pr = -unit(level(b.x)), at = body.world_place().origin + UP * 1.38f;
    const Vec3 eye = view == "side_r"   ? at + pr * 1.8f + pf * 0.3f + UP * 0.05f
                     : view == "front"  ? at + pf * 2.1f - pr * 0.7f + UP * 0.1f
                     : view == "side_l" ? at - pr * 1.8f + pf * 0.3f + UP * 0.05f
                                        : at - pf * 1.9f + pr * 0.9f + UP * 0.35f;
    c.look(eye, at + pf * 0.25f - UP * 0.1f);
}

// Somebody who aims at what is 30 m ahead of him, or no longer does.
void aims(Humanoid& body, Vec3 fw, bool on, float step) {
    // Moves the weight by one step, so it has to be called frame after frame: with 0.15 it takes
    // seven calls from 0 to 1, with 0.1 ten. The point is set while the gun is lowered too, so
    // that it comes down along the same line.
    body.pose->aim_w = approach(body.pose->aim_w, on ? 1.0f : 0.0f, step);
    body.pose->aim_point = body.position + UP * 1.5f + fw * 30;
}

Task hold(Capture& c) {                          // qk_hold: idle and aimed, from the front and the side
    const Stage s = set_stage(c, 30, 12);
    arm(c);
    Player& player = *c.game.player;
    for (const auto& [gun, slot] : GUN_SLOTS) {
        if (std::string_view(gun) == "sniper") continue;
        player.select_weapon(slot);
        // Idle goes first, which also lowers the gun that the round before left aimed. After the
        // change of pose there are 29 frames to settle; after a mere change of camera 5 will do.
        for (const bool aimed : {false, true}) {
            player.force_aim = aimed;
            c.look(s.q + s.fw * 2 + s.rt * 1.1f + UP * 1.55f, s.q + UP * 1.3f + s.fw * 0.3f);
            co_await next_frame(29);
            co_await c.chk_save(format("hold_%s_%s_front", gun, aimed ? "aim" : "idle"));
            c.look(s.q - s.rt * 2.3f + s.fw * 0.5f + UP * 1.5f, s.q + UP * 1.3f + s.fw * 0.35f);
            co_await next_frame(5);
            co_await c.chk_save(format("hold_%s_%s_side", gun, aimed ? "aim" : "idle"));
        }
    }
    // force_aim is still true from the last round, so these six pictures show the rifle aimed. The
    // angles turn the lens about him, three to each side, and it sits higher for even j than for
    // odd ones.
    player.select_weapon(8);
    co_await next_frame(40);
    constexpr float ANGLES[] = {0.6f, 1.4f, 2.4f, -0.6f, -1.4f, -2.6f};
    for (int j = 0; j < 6; ++j) {
        c.look(s.q + turn_about(UP, ANGLES[j]) * s.fw * 1.9f + UP * (j % 2 ? 1.35f : 1.75f), s.q + UP * 1.38f);
        co_await next_frame(9);
        co_await c.chk_save(format("hold_arm_%d", j));
    }
    player.force_aim = false;
    c.clear(xz(s.q), 40);                 // nobody brakes for these two
    Humanoid* const who[] = {c.body("tb_police", 1.82f, "rifle", s.q + s.rt * 2.6f + s.fw * 0.6f, s.base), c.body("tb_gang", 1.82f, "smg", s.q - s.rt * 2.6f + s.fw * 0.6f, s.base)};
    for (const bool aimed : {false, true})
        for (int k = 0; k < 2; ++k) {
            // Both are driven in every frame although the camera looks at one of them, so their
            // weights stay equal. 22 frames are well over the seven that a step of 0.15 needs,
            // which leaves time for the pose to settle.
            for (int i = 0; i < 22; ++i) {
                for (Humanoid* one : who) aims(*one, s.fw, aimed, 0.15f);
                const Vec3 d = who[k]->position;
                c.look(d + s.fw * 2.2f + s.rt * (k ? -1.3f : 1.3f) + UP * 1.6f, d + UP * 1.3f + s.fw * 0.3f);
                co_await next_frame();
            }
            co_await c.chk_save(format("hold_%s_%s", k ? "npc" : "cop", aimed ? "aim" : "idle"));
        }
    c.ends_in(2);
}

Task hold_from_four_sides(Capture& c) {          // qk_hold2
    const Stage s = set_stage(c, 30, 14);
    arm(c);
    Player& player = *c.game.player;
    for (const auto& [gun, slot] : GUN_SLOTS) {
        player.select_weapon(slot);
        player.force_aim = true;
        // The wait has to come before the camera, because _hold2_cam reads the directions of his
        // body at once: by then he should have drawn the gun and turned into his aim.
        co_await next_frame(41);
        for (const char* view : {"side_r", "front", "side_l", "back"}) {
            _hold2_cam(c, *player.hum, view);
            co_await next_frame(6);
            co_await c.chk_save(format("hold2_%s_%s", gun, view));
        }
    }
    player.force_aim = false;
    c.clear(xz(s.q), 40);                 // nobody brakes for these two
    Humanoid* const who[] = {c.body("tb_police", 1.82f, "rifle", s.q + s.rt * 5, s.base), c.body("tb_gang", 1.82f, "smg", s.q - s.rt * 5, s.base)};
    // Ten of these twenty calls bring the aim up; the others let the pose settle before the first
    // picture.
    for (int i = 0; i < 20; ++i) {
        for (Humanoid* one : who) aims(*one, s.fw, true, 0.1f);
        co_await next_frame();
    }
    for (int k = 0; k < 2; ++k)
        for (const char* view : {"side_r", "front"}) {
            _hold2_cam(c, *who[k], view);
            co_await next_frame(6);
            co_await c.chk_save(format("hold2_%s_%s", k ? "npc" : "cop", view));
        }
    c.ends_in(2);
}

Task idle(Capture& c) {
    set_stage(c, 30, 14);
    arm(c);
    Player& player = *c.game.player;
    player.select_weapon(0);
    const Basis b = player.hum->world_place().basis;
    // Read once and used for all seven views, so he must stay where he is until the last of them.
    // m is the middle of the body, for the full views, and h the height of the head.
    const Vec3 pf = unit(level(b.z)), pr = -unit(level(b.x)), at = player.hum->world_place().origin, m = at + UP * 0.95f, h = at + UP * 1.62f;
    const struct { const char* name; Vec3 eye, target; } VIEWS[] = {
        {"full_front", m + pf * 3.2f + UP * 0.2f, m},
        {"full_34", m + pf * 2.4f - pr * 2 + UP * 0.3f, m},
        {"full_side", m + pr * 3.2f + UP * 0.2f, m},
        {"full_back", m - pf * 3.2f + UP * 0.4f, m},
        {"face", h + pf * 0.85f + UP * 0.02f, h - UP * 0.02f},
        {"face_34", h + pf * 0.7f - pr * 0.55f + UP * 0.05f, h - UP * 0.02f},
        {"head_back", h - pf * 0.8f + pr * 0.4f + UP * 0.15f, h}};
    co_await c.until(40);
    for (const auto& view : VIEWS) {
        c.look(view.eye, view.target);
        co_await next_frame(5);
        co_await c.chk_save(std::string("idle_") + view.name);
    }
    player.select_weapon(2);
    co_await next_frame(6);
    player.force_aim = true;
    co_await next_frame(40);
    for (const char* view : {"front", "side_r"}) {
        _hold2_cam(c, *player.hum, view);
        co_await next_frame(5);
        co_await c.chk_save(view[0] == 'f' ? "idle_aim_front" : "idle_aim_side");
    }
    c.ends_in(2);
}

// ---- every gun in every state in everybody's hands, with numbers

constexpr std::pair<const char*, float> G694_CHARS[] = {{"tb_nico", 1.8167f}, {"tb_deacon", 1.8297f}, {"tb_roxy", 1.7178f}, {"tb_tolv", 1.8f},
                                                        {"tb_police", 1.82f}, {"tb_swat", 1.82f},     {"tb_gang", 1.8f}};
// grips() reads a state by its beginning and its end: "walkaim" both walks and aims, "run" and
// "shoot" are named there singly. A new state has to fit those tests, or the bodies merely stand.
constexpr const char *G694_GUNS[] = {"pistol", "smg", "shotgun", "rifle", "sniper"},
                     *G694_STATES[] = {"idle", "walk", "run", "aim", "walkaim", "shoot", "reload"}, *G694_VIEWS[] = {"front", "side_r", "q34_l"};

// Two overloads, so that _g694_list can compare a word with plain names and with pairs alike. The
// word is a std::string, so the texts are compared and not the pointers.
const char* name_in(const char* one) { return one; }
const char* name_in(const std::pair<const char*, float>& one) { return one.first; }

// All of them, or those that the environment names.
template <class T, size_t N> std::vector<T> _g694_list(const char* variable, const T (&all)[N]) {
    // An empty text means the whole list. Otherwise the result follows the order of the text:
    // "rifle, pistol" puts the rifle first. An unknown word is dropped without notice, so a
    // misspelt one makes the list shorter or even empty.
    const std::string text = run::env(variable);
    if (text.empty()) return {std::begin(all), std::end(all)};
    std::vector<T> chosen;
    for (size_t from = 0; from <= text.size();) {
        const size_t end = std::min(text.find(',', from), text.size());
        std::string word = text.substr(from, end - from);
        // For a word of nothing but blanks the search gives npos, and this erases it all. On the
        // next line npos + 1 wraps round to 0, and there is nothing left to take.
        word.erase(0, word.find_first_not_of(' '));
        word.erase(word.find_last_not_of(' ') + 1);
        for (const T& one : all)
            if (word == name_in(one)) chosen.push_back(one);
        from = end + 1;
    }
    return chosen;
}

// Each chosen gun in each chosen state is put into the hands of all bodies at once, and the camera
// then visits them one by one. So all of them must be kept going while one has its picture taken.
// The player waits 25 m back and 25 m to the left.
Task grips(Capture& c) {                         // qk_grip694
    const Stage s = set_stage(c, 45, 30);
    const auto chars = _g694_list("G694_CHARS", G694_CHARS);
    const auto guns = _g694_list("G694_GUNS", G694_GUNS), states = _g694_list("G694_STATES", G694_STATES);
    const Vec3 aside = s.q - s.fw * 25 - s.rt * 25;
    c.stand(xz(aside), s.base);
    std::vector<Humanoid*> bodies;
    for (const auto& [kind, height] : chars) bodies.push_back(c.body(kind, height, "none", s.q, s.base));
    for (const std::string_view gun : guns)
        for (const std::string_view state : states) {
            const bool walks = state.starts_with("walk") || state == "run", aimed = state.ends_with("aim") || state == "shoot";
            const float speed = state == "run" ? 4 : 1.25f;
            for (size_t j = 0; j < bodies.size(); ++j) {
                // 3.6 m apart along the street, about its middle: of seven bodies, j = 0 stands
                // 10.8 m behind it and j = 3 right on it. They are put back for each state,
                // because walking carries them off: a run covers 3.3 m in the first 50 frames.
                const Vec3 home = s.q + s.fw * ((float(j) - float(bodies.size() - 1) / 2) * 3.6f) + s.rt;
                bodies[j]->set_weapon(gun);
                bodies[j]->position = c.ground(xz(home), 0.02f);
                bodies[j]->pose->aim_w = 0;
            }
            int h = 0;
            // One frame's step for all bodies, to be called once before each next_frame(). Nothing
            // else here moves them: their speed, pose and place are set by hand, a sixtieth of a
            // second at a time. h counts the steps of this state and times the shots.
            const auto go = [&] {
                for (Humanoid* body : bodies) {
                    aims(*body, s.fw, aimed, 0.1f);
                    body->pose->reload_k = state == "reload" ? 0.3f : -1;
                    // The kick loses 0.15 a frame, and a shot adds 1 every seventh frame. Seven
                    // frames take off 1.05, so it is back at 0 when the next shot comes, and the
                    // limit of 2 isn't reached at this pace.
                    body->pose->kick = std::max(0.0f, body->pose->kick - 9 / 60.0f);
                    if (state == "shoot" && h % 7 == 0) body->pose->kick = std::min(body->pose->kick + 1, 2.0f);
                    body->strafe = aimed && walks;
                    body->speed = walks ? speed : 0;
                    body->move_local = {0, body->speed};
                    body->pose->set_speed(body->speed);
                    const Vec3 next = body->position + s.fw * (body->speed / 60);
                    if (walks) body->position = c.ground(xz(next), 0.02f);
                }
                ++h;
            };
            c.look(s.q + UP * 40, s.q + UP * 80);        // the sky is soon drawn: nobody needs these pictures
            for (int i = 0; i < 50; ++i) go(), co_await next_frame();
            for (size_t j = 0; j < bodies.size(); ++j)
                for (const std::string_view view : G694_VIEWS) {
                    // The lens is worked out anew in each of the three frames, since the bodies
                    // walk on. Its height goes with theirs: 1.7178 gives 1.36 * 1.7178 / 1.8 =
                    // 1.30. With a gun in hand it then shifts 45 % of the way towards the gun;
                    // without one it stays on the chest.
                    for (int i = 0; i < 3; ++i) {
                        const Humanoid& body = *bodies[j];
                        Vec3 at = body.position + UP * (1.36f * chars[j].second / 1.8f);
                        if (const Node* const held = body.pose->held.get()) at = lerp(at, held->world_place().origin, 0.45f);
                        const Vec3 eye = view == "front"    ? at + s.fw * 1.6f - s.rt * 0.25f + UP * 0.12f
                                         : view == "side_r" ? at + s.rt * 1.5f + s.fw * 0.3f + UP * 0.08f
                                                            : at + s.fw * 0.95f - s.rt * 1.05f + UP * 0.18f;
                        c.look(eye, at + s.fw * 0.28f - UP * 0.08f, 36);
                        go();
                        co_await next_frame();
                    }
                    const std::string kind = chars[j].first;
                    // substr(3) takes off "tb_", so each name in G694_CHARS needs these three
                    // letters in front. data() will do for %s, because the views span whole
                    // literals, which end in a zero.
                    co_await c.save(format("chk_g694_%s_%s_%s_%s.jpg", gun.data(), state.data(), kind.substr(3).c_str(), view.data()));
                    const auto& diag = bodies[j]->pose->diag;
                    // The numbers are told once for each body and state, with the front view.
                    // Other keys may be absent and are then left out of the line, but r_miss and
                    // l_miss must be there whenever diag isn't empty, since at() throws without
                    // them.
                    if (view != "front" || diag.empty()) continue;
                    std::string told;
                    for (const char* key : {"r_miss", "l_miss", "butt_fwd", "butt_up", "butt_lat", "r_wrist", "l_wrist", "r_twist", "l_twist", "l_curl", "r_curl", "l_elbow_dy",
                                            "r_elbow_dy", "gun_r_gap", "gun_l_gap"})
                        if (const auto found = diag.find(key); found != diag.end()) told += format(" %s=%.3f", key, double(found->second));
                    say("G694 %s %s %s%s", gun.data(), state.data(), kind.c_str(), told.c_str());
                    if (state != "reload") c.expect(diag.at("r_miss") < 0.05f && diag.at("l_miss") < 0.05f, "%s, %s: %s misses the gun", kind.c_str(), state.data(), gun.data());
                }
        }
    say("G694 done");
    c.ends_in(2);
}

// ---- everybody

Task line_up(Capture& c) {
    // A height that is left out is 0 and means the usual one, chosen below by the name: 1.68 for
    // "female" and names in "_w", otherwise 1.8. The brute alone brings his own.
    constexpr struct { const char *kind, *holds; float height; } WHO[] = {
        {"tb_tourist", "phone"}, {"female", "none"}, {"tb_beach_w", "none"}, {"tb_beach_m", "none"}, {"tb_tourist_w", "none"}, {"tb_hoody", "none"}, {"tb_street", "none"},
        {"tb_business", "none"}, {"tb_biz_w", "none"}, {"tb_gang", "none"}, {"tb_brute", "none", 1.95f}, {"tb_boss", "none"}, {"tb_police", "pistol"}, {"tb_swat", "rifle"},
        {"tb_swat2", "rifle"}, {"tb_nico", "none"}, {"tb_deacon", "none"}, {"tb_roxy", "none"}, {"tb_tolv", "none"}};
    const Stage s = set_stage(c, 30, 20);
    const Vec3 aside = s.q - s.fw * 30;
    c.stand(xz(aside), s.base);
    int i = 0;
    for (const auto& one : WHO) {
        const std::string_view kind = one.kind;
        const float height = one.height > 0 ? one.height : kind.ends_with("_w") || kind == "female" ? 1.68f : 1.8f;
        // i - 9 runs from -9 to 9, which puts the nineteen 1.1 m apart, from 9.9 m on one side to
        // 9.9 m on the other. With more or fewer rows the 9 has to change, or the line is no
        // longer centred.
        const Humanoid* const body = c.body(one.kind, height, one.holds, s.q + s.rt * (float(i++ - 9) * 1.1f), s.base);
        c.expect(body->skel, "%s has no body", one.kind);
    }
    const Vec3 at = s.q + UP;
    for (const bool back : {false, true}) {
        c.look(at + s.fw * (back ? -19 : 19) + UP * 0.8f, at);
        co_await next_frame(back ? 29 : 38);
        co_await c.chk_save(back ? "lineup_back" : "lineup_front");
    }
    for (int k = 0; k < 3; ++k) {
        c.clear(xz(s.q), 40);             // whoever drives there sees no people in them
        const Vec3 a = s.q + s.rt * (7.7f * float(k - 1)) + UP * 1.1f;
        c.look(a + s.fw * 6.2f + UP * 0.3f, a);
        co_await next_frame(29);
        co_await c.chk_save(format("lineup_close_%d", k));
    }
    c.ends_in(2);
}

// Seventeen entries, first standing and then walking, make 34 rounds. In each, 80 rays go to the
// middle of the head: from five distances, eight directions and two heights. That gives 2720 in
// all, and the share that meets the zone "head" decides.
Task head_test(Capture& c) {
    constexpr const char* HT_KINDS[] = {"male",      "female",      "tb_tourist_w", "tb_hoody", "tb_brute",  "tb_boss",   "tb_tourist", "tb_tourist_w", "tb_beach_w",
                                        "tb_business", "tb_biz_w",  "tb_gang",      "tb_street", "tb_police", "tb_swat",  "tb_swat2",   "tb_tolv"};
    const Vec2 beach = c._district("Coral Beach");
    const Vec3 spot = c.world->free_ground({beach.x, 0, beach.y}, 30, true);
    const Vec2 at = xz(spot);
    // The player stands 70 m off, beyond the longest shot of 60 m.
    c.stand(at + Vec2{70, 0}, 0);
    // The street's people are taken off the list and kept here, so that a ray can meet nobody but
    // the one under test. They must be put back at the end, or the city would go on without them.
    auto others = std::exchange(c.game.peds, {});
    std::string report;
    int total = 0, hits = 0, blocked = 0;
    Ped* last = nullptr;                         // stays for the picture
    for (const bool walks : {false, true})
        for (const char* kind : HT_KINDS) {
            if (last) last->retire();
            const std::string_view name = kind;
            const bool woman = name == "female" || name.ends_with("_w");
            Ped* const one = last = dummy(c, kind, at, 0, 40, woman ? 1.66f : 0);
            if (walks) one->path = {at, at + Vec2{0, 40}}, one->base_spd = one->spd = 1.4f, one->pause_t = 0;
            c.look(one->position + Vec3{2.5f, 1.7f, 2.5f}, one->position + UP * 1.4f);
            co_await next_frame(4);
            for (const auto& passer : std::exchange(c.game.peds, {one}))     // whoever has come by meanwhile would take the shot
                if (passer.get() != one) others.push_back(passer);
            // Halfway between the two joints. No frame passes between here and the last ray, so
            // the point holds for somebody who walks as well.
            const Vec3 head = (one->hum->pose->_wpos("Head") + one->hum->pose->_wpos("HeadTop_End")) * 0.5f;
            int rays = 0, met = 0;
            std::string missed;
            for (const float far : {3.0f, 8.0f, 15.0f, 30.0f, 60.0f})
                for (int a = 0; a < 8; ++a)
                    for (const float above : {0.0f, 2.5f}) {
                        // The 0.2 keeps the rays off the axes. From 2.5 above, a shot at 3 m comes
                        // down at about 40 degrees, and one at 60 m is almost level.
                        const float yaw = float(a) * PI / 4 + 0.2f;
                        const Vec3 from = head + Vec3{std::sin(yaw) * far, above, std::cos(yaw) * far};
                        blocked += bool(physics::ray(from, head, C::SHOT));
                        // One metre is added so that the ray doesn't end right in the middle of
                        // the head. Walls in between are counted apart as blocked and change
                        // nothing in the hits.
                        const PersonHit hit = ray_bodies(c.game, from, unit(head - from), length(head - from) + 1);
                        ++rays;
                        if (hit.ped == one && hit.zone == "head") ++met;
                        else if (rays - met < 5) missed += format(" d%.0f a%d h%.1f -> %s", double(far), a, double(above), hit ? hit.zone.c_str() : "miss");
                    }
            const std::string line = format("%-13s %-7s rays=%3d head=%3d  %s%s", kind, walks ? "walk" : "idle", rays, met, missed.empty() ? "" : "FAIL", missed.c_str());
            say("HEADTEST %s", line.c_str());
            report += line + "\n";
            total += rays, hits += met;
            std::erase_if(c.game.peds, [&](const Handle<Ped>& other) { return other.get() == one; });
        }
    c.game.peds.insert(c.game.peds.end(), others.begin(), others.end());
    const std::string line = format("TOTAL rays=%d head_hits=%d rate=%.2f%% (of these, rays with world geometry in between at this spot: %d)", total, hits,
                                    100.0 * hits / std::max(total, 1), blocked);
    say("HEADTEST %s", line.c_str());
    // Of 2720 rays at least 2693 must hit, so 27 may miss.
    c.expect(hits >= 0.99 * total, "%d of %d shots at heads hit them", hits, total);
    const std::string folder = run::option("--outdir=").value_or("shots") + "/report";
    if (!files::write(folder + "/headtest.txt", report + line + "\n")) c.expect(false, "the report could not be written");
    c.ends_in(2);
}

// One shot in four parts: a full circle up to 240, the face up to 360, the pistol up to 480, aimed
// from 400 on, and then the rifle, aimed from 515 on. From 600 he walks. The input is back at 0 on
// the last frame, 720.
Task walk_round(Capture& c) {                    // qk_roxyvid
    const Stage s = set_stage(c, 40, 20);
    c.hour(16.4f);
    arm(c);
    Player& player = *c.game.player;
    player.select_weapon(0);
    Vec3 o = player.position, eye, look_at;
    for (int f = 1; f <= 720 && c.frame < c.last; ++f) {
        // Until 600 he is put back in each frame, so that neither a push nor a turn spoils the
        // camera's path. After that he has to be let go, or he couldn't walk.
        if (f < 600) c.stand(xz(s.q), s.base);
        // The camera goes by a point that closes 15 % of the gap to him in each frame, which
        // smooths his steps. The first frame takes his place outright.
        o = lerp(o, player.position, f == 1 ? 1 : 0.15f);
        Vec3 e, at;
        if (f < 240) {
            const float angle = 2 * PI * float(f) / 240;
            e = o + (s.fw * std::cos(angle) + s.rt * std::sin(angle)) * 2.4f + UP * 1.2f, at = o + UP * 0.92f;
        } else if (f < 360) {
            const float k = smoothstep(240, 360, float(f));
            e = o + UP * 1.62f + unit(lerp(s.fw * 0.8f - s.rt * 0.6f, s.fw, k)) * lerp(0.85f, 0.62f, k), at = o + UP * 1.6f;
        } else if (f < 480) {
            if (f == 360) player.select_weapon(2);
            player.force_aim = f >= 400;
            e = o + UP * 1.45f + s.fw * 2 - s.rt * lerp(1.2f, 0.5f, smoothstep(360, 480, float(f))), at = o + UP * 1.25f;
        } else {
            if (f == 480) player.select_weapon(8);
            player.force_aim = f >= 515;
            player.force_inp = {0, f >= 600 && f < 720 ? 0.45f : 0};
            e = o + UP * 1.5f + s.fw * 2.3f + lerp(s.rt, s.rt * -0.4f, smoothstep(480, 600, float(f))) * 1.6f, at = o + UP * 1.2f + s.fw * 0.1f;
        }
        // Up to 480 the camera is where the formulas put it, and the parts are joined by hard
        // cuts. Afterwards it covers a fifth of the way in each frame, starting from the last
        // exact place, so the change to the rifle is a glide.
        eye = f <= 480 ? e : lerp(eye, e, 0.2f), look_at = f <= 480 ? at : lerp(look_at, at, 0.2f);
        c.look(eye, look_at);
        co_await next_frame();
        if (f % 150 == 0) co_await c.chk_save(format("vid_%03d", f));
    }
    player.force_inp = {};
    c.ends_in(2);
}

// The walk passes into the run without a stop, with 50 and 40 frames to reach the speed. He starts
// 6 m back to have the road before him. The lens is set anew in each frame from his own axes, so
// it keeps beside or before him.
Task gait(Capture& c) {                          // qk_walk692: a walk and a run, from the side and the front
    const Stage s = set_stage(c, 40, 30);
    Player& player = *c.game.player;
    const Vec3 back = s.q - s.fw * 6;
    c.stand(xz(back), s.base);
    player.force_inp = {0, 1};
    for (const bool runs : {false, true}) {
        player.force_sprint = runs;
        co_await next_frame(runs ? 40 : 50);
        for (const char* view : {"side", "front"}) {
            for (int i = 0; i < 5; ++i) {
                const Basis b = player.hum->world_place().basis;
                const Vec3 at = player.hum->world_place().origin + UP * 0.95f;
                c.look(at + (view[0] == 's' ? unit(b.x) * -3.4f : unit(b.z) * 3.6f) + UP * 0.15f, at);
                co_await next_frame();
            }
            co_await c.chk_save(format("%s_%s", runs ? "run" : "walk", view));
        }
        const float v = length(level(player.velocity));
        say("WALK692 %s v=%.1f", runs ? "run" : "walk", double(v));
        // The limits lie apart: more than 4 for the run, more than 0.8 for the walk. A sprint that
        // has no effect therefore fails, while a walk that is too fast doesn't.
        c.expect(runs ? v > 4 : v > 0.8f, "he moves at %.1f m/s", double(v));
    }
    player.force_inp = {}, player.force_sprint = false;
    c.ends_in(2);
}

}  // namespace

const Captures HOLD_CAPTURES = {
    {"qk_walk692", 150, gait},
    {"qk_hold", 700, hold},     {"qk_hold2", 600, hold_from_four_sides}, {"qk_idle", 200, idle},         {"qk_grip694", 5000, grips},
    {"qk_lineup", 250, line_up}, {"qk_headtest", 400, head_test},        {"qk_roxyvid", 740, walk_round},
};

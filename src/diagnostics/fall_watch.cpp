/*
 * Watches people who fall, picture by picture, and records movements that a body can't make.
 * _watch picks out who is falling or was a moment ago and hands each to _look_at, which keeps a
 * short history of bone positions and compares the newest with the older ones. What it finds
 * passes through a time limit for each person and kind of fault to _note, which adds it up in odd
 * for tell.
 */
#include "diagnostics/fall_watch.h"

#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/directions.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

// The order counts: the checks take 0 as hips and 1 as neck, and look for walls and ground with
// the first three.
constexpr const char* BONES[] = {"Hips", "Neck", "Head", "LeftHand", "RightHand", "LeftFoot", "RightFoot"};
constexpr size_t WINDOW = 13;                    // pictures: 0.2 s, and the one before
constexpr float JUMP = 0.25f;                    // m that a part moves in one picture and not in its neighbours
constexpr float TURN = 60;                       // degrees within the window
constexpr float SLIDE = 0.45f;                   // m within the window, after he has lain still
constexpr float LOW = 0.45f;                     // m: so low are the hips and the neck of who lies
constexpr float DEEP = 0.12f;                    // m
constexpr float AGAIN = 1;                       // s until the same counts anew

}  // namespace

void FallWatch::_note(const std::string& what, float how_much, Vec3 at, const std::string& who) {
    Odd& found = odd[what];
    const std::string line = format("%.2f at %.1f %.1f %.1f after %.1f s, %s", double(how_much), double(at.x), double(at.y), double(at.z), double(game.t), who.c_str());
    // True only the first time, so first keeps the earliest case while worst goes on growing.
    if (!found.times++) found.first = line;
    found.worst = std::max(found.worst, how_much);
    if (tells) say("FALL %s: %s", what.c_str(), line.c_str());
}

void FallWatch::_look_at(const Humanoid& body, int64_t id, bool falls, const std::string& who) {
    Faller& one = _known[id];
    // Time since he last counted as falling. He is followed for 0.3 s more, then forgotten, so
    // that his next fall counts as a new one.
    one.up = falls ? 0 : one.up + 1 / 60.0f;
    if (one.up > 0.3f) return void(_known.erase(id));        // and while he begins to walk
    if (!std::exchange(one.counted, true)) ++this->falls;
    Pose now{{}, game.t, 0};
    for (const char* bone : BONES) now.bones.push_back(body.bone_pos(bone));
    const Vec3 hips = now.bones[0], neck = now.bones[1];
    const float ground = game.world->ground_base(hips.x, hips.z);
    now.low = std::max(hips.y, neck.y) - ground;
    // A move of over 5 m in one picture is no fall, and old poses would make every bone seem to
    // jump.
    if (!one.past.empty() && length(hips - one.past.back().bones[0]) > 5) one.past.clear();          // put elsewhere
    one.past.push_back(now);
    if (one.past.size() > WINDOW) one.past.erase(one.past.begin());
    const auto once = [&](const std::string& what, float how_much) {
        // Starts at -AGAIN so that a find at time 0 is still noted. The time is renewed even when
        // nothing is noted, so a fault that goes on is noted once and again only after a full
        // second without it.
        float& last = _noted_at.try_emplace({id, what}, -AGAIN).first->second;
        if (game.t - last >= AGAIN) _note(what, how_much, hips, who);
        last = game.t;
    };
    const size_t n = one.past.size();
    // Four poses give the three moves that are compared.
    if (n >= 4)                                  // the second last move, against the one before and the one after
        for (size_t i = 0; i < std::size(BONES); ++i) {
            const auto move = [&](size_t back) { return one.past[n - back].bones[i] - one.past[n - back - 1].bones[i]; };
            // The smaller difference counts, so a part must stand out from both neighbours. Moves
            // of 0.05, 0.40 and 0.05 m give 0.35 and are a jump; 0.05, 0.40 and 0.40 give 0 and
            // are only the start of a fast movement.
            const float jump = std::min(length(move(2) - move(1)), length(move(2) - move(3)));
            if (jump > JUMP) {
                once(format("%s jumped", BONES[i]), jump);
                // One part is enough, since a jerk of the whole body would otherwise be noted for
                // each.
                break;
            }
        }
    // What the player was thrown off may still touch a body without that being a fault.
    const int64_t rode = game.player->thrown_off ? game.player->thrown_off.get()->id : 0;
    for (const size_t i : {0, 1, 2})
        if (const Vec3 at = now.bones[i]; falls) {
            if (game.world->ground_base(at.x, at.z) - at.y > DEEP && !game.world->is_water(at.x, at.z)) once("in the ground", game.world->ground_base(at.x, at.z) - at.y);
            const auto met = physics::overlaps(Solid::sphere(0.05f), {{}, at}, C::L_WORLD | C::L_CAR, 4);
            for (const Hit& hit : met)
                if (!World::is_terrain(hit) && hit.body->id != rode) once(hit.body->layer & C::L_CAR ? "in a car" : "in a wall", float(i));
        }
    // What follows is only for someone who lay low in every pose of a full window.
    if (n < WINDOW || std::any_of(one.past.begin(), one.past.end(), [](const Pose& pose) { return pose.low > LOW; })) return;
    const Pose& then = one.past.front();
    const auto along = [](const Pose& pose) { return level(pose.bones[1] - pose.bones[0]); };
    // When hips and neck are nearly above each other their direction on the ground says little, so
    // both poses need 0.2 m between them.
    if (length(along(then)) > 0.2f && length(along(now)) > 0.2f)
        if (const float turned = std::abs(yaw_between(along(then), along(now))) * 180 / PI; turned > TURN) once("turned where he lay", turned);
    // The slide is measured from the third pose, and only if the hips moved less than 1 cm up to
    // then, so someone still sliding to rest isn't noted.
    const Pose& next = one.past[2];
    if (length(next.bones[0] - then.bones[0]) < 0.01f)
        if (const float slid = length(level(now.bones[0] - next.bones[0])); slid > SLIDE) once("slid where he lay", slid);
}

Task FallWatch::_watch() {
    for (;;) {
        co_await drawn();
        if (!game.started || !game.player) continue;
        for (const Ped* ped : alive(game.peds)) {
            const bool falls = ped->hum && (ped->hum->ragdoll || ped->down_t > 0 || ped->rag_up_t > 0 || ped->airborne() || (ped->dead && ped->dead_t < 10));
            // Someone already known is looked at even when he no longer falls, or his time on his
            // feet would never run and he would stay in _known.
            if (!falls && !_known.contains(ped->id)) continue;
            _look_at(*ped->hum, ped->id, falls, format("%s%s act=%s down=%.2f limp=%d", ped->hum->kind.c_str(), ped->dead ? " dead" : "", ped->hum->act_clip.c_str(), double(ped->down_t), ped->hum->ragdoll != nullptr));
        }
        const Player& player = *game.player;
        // The player's falls are told by the names of his clips, so a renamed knockdown or getup
        // clip would go unseen unless he is limp.
        const bool falls = player.hum->act_clip.find("knockdown") != std::string::npos || player.hum->act_clip.find("getup") != std::string::npos || player.hum->ragdoll;
        if (falls || _known.contains(player.id)) _look_at(*player.hum, player.id, falls, "the player act=" + player.hum->act_clip + (player.hum->ragdoll ? " limp" : ""));
    }
}

void FallWatch::tell() const {
    say("FALLS %d", falls);
    for (const auto& [what, found] : odd) say("FALLS %s: %d times, at worst %.2f, first %s", what.c_str(), found.times, double(found.worst), found.first.c_str());
}

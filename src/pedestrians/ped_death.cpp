// How somebody dies, and how he lies.
#include "characters/gore.h"
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "core/constants.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>
#include <cmath>

namespace {

using Names = std::vector<std::string_view>;

constexpr float SLIDES_FOR = 3;                  // s

// m/s that a limp body takes from the blow that killed him
constexpr struct { std::string_view kind; float most; } KB_RAG_MAX[] = {
    {"light", 2.6f}, {"heavy", 3}, {"finisher", 3.6f}, {"launch", 2.4f}, {"slam", 3.6f}, {"sweep", 2.6f}, {"juggle", 2.6f},
};

const Names SHOT_DEAD{"death_rifle_front", "death_shot_back", "pistol_death"};

// By whom it hits and where: from ahead, and from behind.
const Names OFFICER[]{{"mx_death_back", "mx_death_left"}, {"mx_death_rifle", "mx_death_forward"}};
const Names IN_THE_HEAD[]{{"mx_death_back", "mx_death_left"}, {"mx_death_headshot"}};
const Names ANYWHERE[]{{"mx_death_back", "mx_death_left", "mx_death_dying", "mx_death_front"}, {"mx_death_forward", "mx_death_headshot", "mx_death_right"}};

bool in_the_head(std::string_view zone) { return zone == "head" || zone == "neck"; }
Vec3 capped(Vec3 v, float most) { return length(v) > most ? unit(v) * most : v; }

}  // namespace

// What he plays until he goes limp. "": none of the calmer deaths fits.
std::string_view Ped::_m195_death_pick(std::string_view zone, bool in_front, float push_) const {
    // A push above 4 without a zone normally rules the calmer deaths out, but not when it comes
    // from a blow of the weaker kinds.
    const bool soft_blow = !_melee_kind.empty() && _melee_kind != "finisher" && _melee_kind != "launch";
    if (zone == "car" || (zone.empty() && push_ > 4 && !soft_blow) || !hum->has_clip("mx_death_back")) return "";
    const Names(&clips)[2] = sort == COP ? OFFICER : in_the_head(zone) ? IN_THE_HEAD : ANYWHERE;
    // Index 0 holds the clips for a hit from ahead, 1 those from behind. Only one is drawn: if
    // this body lacks it, the answer is "" and _die() keeps its own choice.
    const std::string_view clip = luck.pick(clips[!in_front]);
    return hum->has_clip(clip) ? clip : "";
}

Vec3 Ped::_thrown_by(Vec3 dir, float push_, bool big) const {
    const Vec3 n = length(level(dir)) < 0.05f ? Vec3{-std::sin(heading), 0, -std::cos(heading)} : unit(level(dir));
    const float lifts = std::max(0.0f, dir.y);
    static const bool stronger = run::env_set("T566_OLDDEATH");
    const Vec3 way = big        ? n * (1.3f * push_) + UP * (1.2f + lifts * push_ + 0.2f * push_)
                     : stronger ? n * (2.4f + 0.45f * push_) + UP * (0.9f + lifts + 0.1f * push_)
                                : n * (2.0f + 0.35f * push_) + UP * (0.15f + 0.4f * lifts);
    if (_melee_kind.empty()) return way;
    float most = 3;
    for (const auto& row : KB_RAG_MAX)
        if (row.kind == _melee_kind) most = row.most;
    return capped(way, most);
}

void Ped::_die(Vec3 dir, float push_, std::string_view zone, bool heavy) {
    dead = true;
    if (!hum) return;
    const Vec3 ahead{std::sin(heading), 0, std::cos(heading)}, f = length(level(dir)) < 0.05f ? -ahead : unit(level(dir));
    // f is where the body is driven, so a push against his own heading means that he was struck
    // from the front. A blow without direction counts as one from the front too.
    const bool in_front = dot(f, ahead) < 0, car = zone == "car", blow = !_melee_kind.empty();
    const bool big = car || (zone.empty() && push_ >= 4.5f && !blow);
    knock = f * push_;
    air_v = std::max(0.0f, dir.y) * push_ * 0.9f + (push_ > 3 ? 0.6f : 0);
    hum->speed = 0;
    if (!hum->tb) {
        _face(heading_of(f));
        if (Ragdoll::start(hum, this, _thrown_by(dir, push_, big), big ? 4 : 5.5f)) return void(knock = {});
        // No ragdoll to be had: _slide_dead() tips him over from this first speed, 4 per second
        // for a push of 2.5. Tree and steps are off, so that no animation works against the
        // rotation set there.
        fall_v = 2.5f + 0.6f * push_;
        twist = luck.uniform(-0.6f, 0.6f);
        hum->tree->active = hum->steps = false;
        return;
    }

    std::string_view clip = car                             ? "hit_by_car"
                            : zone.empty() && push_ > 4     ? "death_flying_back"
                            : in_the_head(zone)             ? in_front ? "death_headshot_front" : "death_fall_forward"
                            : heavy && in_front             ? "death_flying_back"
                            : in_front                      ? luck.pick(SHOT_DEAD)
                                                            : "death_fall_forward";
    // Overrides the choice above wherever it finds something; for a car it is always empty, so
    // "hit_by_car" stands.
    const std::string_view calmer = _m195_death_pick(zone, in_front, push_);
    if (!calmer.empty()) clip = calmer;
    const bool faces_it = in_front || clip == "hit_by_car" || clip == "death_flying_back";
    const bool as_he_is = air_y > 0.15f || stun_t > 0 || down_t > 0;       // in the air, reeling or on the floor: clips begin with somebody who stands
    if (!as_he_is) _face(faces_it ? heading_of(-f) : heading_of(f));
    if (!car && !zone.empty()) knock *= 0.5f;
    // A fist or kick slides him no further than about 1.5 m, however hard the push was.
    if (blow) knock = capped(knock, kb_speed(1.5f, 0, 12)), air_v = std::min(air_v, 1.5f);

    // Going limp is put off only for somebody who stood and whose tree runs; for others rag_wait
    // stays 0 and the ragdoll is tried at once.
    const bool plays = hum->tree->active && !as_he_is;
    hum->die(clip);
    if (hum->ragdoll) return hum->drop_held();   // thrown already: he simply doesn't get up

    rag_vel = _thrown_by(dir, push_, big);
    rag_wait = 0;
    _m195_rag_blend = false;
    if (plays && !big && !heavy && !zone.empty()) rag_wait = in_the_head(zone) ? 0.12f : 0.16f;
    const Vec3 chest = position + UP * 1.1f;
    const bool room = !physics::ray(chest, chest + f * 1.3f, C::L_WORLD | C::L_PANE | C::L_PROP | C::L_CAR);       // a clip falls through walls
    // Replaces the short wait set above. A chest shot with a push of 2.5 plays for 0.45 to 0.9 s
    // if the way is free, but for 0.16 s with a wall 1 m behind him.
    if (plays && !big && room && !calmer.empty()) rag_wait = luck.uniform(0.45f, 0.9f), _m195_rag_blend = true;
    // While he waits, rag_vel keeps the throw for _dead_process(), so the slide must end here or
    // he would be moved twice. If he neither waits nor goes limp, knock and air_v stay and
    // _slide_dead() carries him.
    if (rag_wait > 0 || Ragdoll::start(hum, this, rag_vel, big ? 4 : 5.5f)) knock = {}, air_v = air_y = 0;
}

void Ped::_die_by_car(Vec3 launch) {
    dead = true;
    const Vec3 f = length(level(launch)) < 0.05f ? Vec3{std::sin(heading), 0, std::cos(heading)} : level(launch);
    hum->speed = 0;
    hum->die("hit_by_car");
    if (hum->ragdoll) return hum->drop_held();
    if (Ragdoll::start(hum, this, launch, 4)) return;      // as he stood; only the clip is made to face the car
    _face(heading_of(-f));
    // The ragdoll would have taken the launch in full; sliding takes less. A launch of 5 m/s along
    // and 3 up leaves 4 and 2.1.
    knock = level(launch) * 0.8f;
    air_v = 0.7f * launch.y;
}

void Ped::_dead_process(float dt) {
    if (int(dead_t) != int(dead_t + dt)) _is_found();        // once a second
    dead_t += dt;
    if (!hum || hum->ragdoll) return;            // that carries him
    if (hum->tb && rag_wait > 0) {
        rag_wait = std::max(0.0f, rag_wait - dt);
        // Tried once, as rag_wait is 0 from now on. If it fails, he stays with his clip and
        // _slide_dead() keeps him on the ground.
        if (rag_wait <= 0 && Ragdoll::start(hum, this, rag_vel * (_m195_rag_blend ? 0.4f : 1), _m195_rag_blend ? 1.2f : 5.5f, _m195_rag_blend)) {
            static const bool told = run::env_set("ZG_M195_LOG");
            if (told) say("M195RAG ped=%s clip=%s blend=%s", name.c_str(), hum->tree->part("deathanim")->clip.c_str(), _m195_rag_blend ? "true" : "false");
            knock = {}, air_v = air_y = 0;
            return;
        }
    }
    _unbury(dt);
    _slide_dead(dt);
}

// Where nobody can go limp he slides on by himself; the body without clips then tips over like a post and bounces a little.
void Ped::_slide_dead(float dt) {
    const bool clips = hum->tb;
    // After this time he no longer moves or tips, but is still put on the ground in each step.
    if (dead_t <= SLIDES_FOR) {
        const Vec3 to = position + knock * dt;
        if (_move_ok(to)) position = {to.x, position.y, to.z};
        else knock = {};
        knock = approach(knock, {}, (air_y > 0 ? 1.5f : clips ? 6 : 7) * dt);
        air_v -= 18 * dt;
        air_y += air_v * dt;
        // Without clips he bounces with a quarter of his speed: landing at 4 m/s sends him up at
        // 1, while 2 or less ends the fall. With clips he stays down.
        if (air_y <= 0) air_y = 0, air_v = !clips && air_v < -2 ? -0.25f * air_v : std::max(air_v, 0.0f);
        if (!clips) {
            // A damped spring pulls fall towards 1. It may overshoot to 1.12, where it is thrown
            // back with 0.3 of its speed; the rotation below stops at 1, a quarter turn.
            fall_v += ((1 - fall) * 40 - fall_v * 5) * dt;
            fall = std::clamp(fall + fall_v * dt, 0.0f, 1.12f);
            if (fall >= 1.12f) fall_v = -0.3f * std::abs(fall_v);
        }
    }
    _stand_at(xz(position));
    // Added afresh after _stand_at() has set him on the ground, so the height doesn't pile up from
    // step to step.
    position.y += air_y;
    if (clips) return;
    position.y += 0.18f * std::min(fall, 1.0f);
    rotation = {std::min(fall, 1.0f) * PI / 2, heading + twist * fall, 0};
}

void Ped::_revive() {
    if (hum) {
        if (hum->ragdoll) hum->ragdoll->release();
        Gore::heal(hum);
        if (hum->pose) hum->pose->acro_on = false;
    }
    rag_up_t = 0;
    // The living get this far too: their ragdoll is released and their wounds healed, but health,
    // knocks and stun stay as they are.
    if (!dead) return;
    _found_by.clear();
    stun_t = down_t = rag_wait = 0;
    kv = knock = {};
    juggle = dead = false;
    fall = fall_v = dead_t = air_y = air_v = 0;
    hp = 40;
    // Health and its full value are both set before the check, which compares them to decide
    // whether he still limps.
    if (_m195_hurt) _hp0 = 40, _m195_hurt_check();
    _face(heading);
    if (!hum) return;
    // Undoes what _die() switched off for a body without clips; he would stay frozen otherwise.
    if (hum->tree) hum->tree->active = true;
    hum->steps = true;
    if (hum->tb) hum->revive();
}

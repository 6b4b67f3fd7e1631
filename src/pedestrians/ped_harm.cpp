// Blows, bullets and cars: what they do to somebody who lives through them.
#include "characters/gore.h"
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/sfx.h"
#include "effects/breakables.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"

#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>
#include <cmath>

namespace {

using Names = std::vector<std::string_view>;

constexpr float STANDS = 1.5f;                   // s of x_getup_front, in which he lies again soon after

// How he falls, how long it takes until he is back on his feet, and the clip with which he gets up.
constexpr struct Fall {
    std::string_view clip;
    float rate, down;                            // s
    std::string_view getup;
    // takes has to cover (to - from) / getup_rate, or _lie_and_rise ends the clip halfway:
    // mx_getup runs (6 - 3.2) / 1.4 = 2 s. A row without a getup clip needs takes 0, as that keeps
    // _lie_and_rise from playing an empty name.
    float from, to, getup_rate, takes;           // s of the clip; s that it lasts
} M195_FALL[] = {
    // clip                 rate   down  gets up with      from     to   rate  takes
    {"mx_knockdown",        1.25f, 2.8f,  "x_getup_front", 0,    STANDS, 1.5f, 1.15f},
    {"mx_stumble",          1.2f,  3.75f, "mx_getup",      3.2f, 6,     1.4f, 2},
    {"mx_sweep_fall",       1.3f,  3.2f,  "mx_kip_up",     0,    2.03f, 1.1f, 1.85f},
    {"mx_knockdown_liver",  1.2f,  2.35f, "",              0,    -1,    1,    0},
    {"x_stumble_back",      1.2f,  1,     "",              0,    -1,    1,    0},    // he catches himself
};
// RISES_AT is a playing rate, not a time: 1.5 s of x_getup_front at 1.5 last 1 s, which fits into
// the 1.15 s left for getting up.
constexpr float GETUP_TAKES = 1.15f, RISES_AT = 1.5f;       // s; of all other falls
constexpr float TIPS = 0.9f;                     // rad: a body that a blow has lifted off the ground
constexpr float GETUP_RATE = 1.1f;              // pace at which he gets up after he was limp

// m that a blow drives him over the ground
constexpr struct { std::string_view kind; float far; } KB_DIST[] = {
    {"light", 0.7f}, {"heavy", 1.1f}, {"sweep", 1}, {"finisher", 2.4f}, {"slam", 2.4f},
};
// A kind that isn't in the table gets the caller's own distance.
float slides(std::string_view kind, float absent) {
    for (const auto& row : KB_DIST)
        if (row.kind == kind) return row.far;
    return absent;
}

const Names M195_HIT_LIGHT{"mx_hit_back", "mx_hit_face", "mx_hit_light", "mx_hit_stomach"}, M195_HIT_HEAVY{"mx_hit_head", "mx_hit_kidney", "mx_hit_face"};

// The way to the nearest free ground for somebody who lies on a car or in a flower tub; zero elsewhere.
Vec3 to_free_ground(Vec3 place) {
    // He looks in rings 0.3 m apart, sixteen ways in each, and takes the first free spot, so he is
    // moved hardly farther than he must be.
    constexpr float STEP = 0.3f, FARTHEST = 3.6f;            // m
    constexpr int WAYS = 16;
    const auto taken = [&](Vec3 way, uint32_t by) { return !physics::overlaps(Solid::capsule(0.35f, 1.5f), {{}, place + way + UP * 0.95f}, by, 1).empty(); };
    constexpr Vec3 ROUND[] = {{0, 0, 0}, {0.35f, 0, 0}, {-0.35f, 0, 0}, {0, 0, 0.35f}, {0, 0, -0.35f}};      // as he gets up he may step there
    // Rays from 1.2 m down to 0.25 m, here and 0.35 m to each side: whatever they strike stands
    // too high for him to get up through.
    const bool in_a_tub = std::any_of(std::begin(ROUND), std::end(ROUND), [&](Vec3 off) { return bool(physics::ray(place + off + UP * 1.2f, place + off + UP * 0.25f, C::L_WORLD | C::L_PROP)); });
    // Where he lies only cars count as being in the way; the place he is moved to must also be
    // free of walls and props.
    if (!in_a_tub && !taken({}, C::L_CAR)) return {};
    for (float far = STEP; far < FARTHEST; far += STEP)
        for (int k = 0; k < WAYS; ++k)
            if (const Vec3 way = C::fwd(2 * PI * float(k) / WAYS) * far; !taken(way, C::L_CAR | C::L_WORLD | C::L_PROP)) return way;
    // Nothing free within reach gives the same zero as a free place, so he gets up where he lies.
    return {};
}

// s of the clip at which the blow lands
float lands_at(std::string_view clip) {
    // Callers start the clip at this second, so that the flinch shows at once and not after its
    // wind-up.
    if (clip == "mx_hit_head" || clip == "mx_hit_kidney") return 0.1f;
    return clip == "mx_hit_face" || clip == "mx_hit_stomach" ? 0.05f : 0;
}

// How people stand and walk. "": as everybody.
const Names M195_IDLES_M{"mx_idle_cool", "mx_idle_breath", "mx_idle_bored", "mx_idle_look", "mx_idle_happy"},
    M195_IDLES_F{"mx_idle_cool", "mx_idle_breath", "mx_idle_happy", "mx_idle_look"}, M195_IDLES_PHONE{"mx_idle_text", "mx_idle_phone"},
    M195_IDLES_TOUGH{"mx_fight_idle", "mx_idle_argue", "mx_idle_bored", "mx_idle_cool"}, M195_WALKS_M{"", "", "mx_walk_strut", "mx_walk_text"},
    M195_WALKS_F{"mx_walk_f", "mx_walk_f", "", "mx_walk_strut"}, WALKS_TOUGH{"", "mx_walk_strut"}, WALKS_DRUNK{"mx_walk_drunk"};

// f is the way the blow travels, so this heading turns his face to whoever struck him.
float away_from(Vec3 f) { return heading_of(-f); }

void react(Humanoid& hum, std::string_view clip, float start, float rate) {
    if (hum.has_clip(clip)) hum.action(clip, start, rate, -1, 0.04f);
    else hum.hit_react("upper", true);
}

std::string_view drawn_hit(const Humanoid& hum, bool heavy) {
    // Four draws at most, then "" even if a fitting clip exists; callers must test for it.
    // mx_hit_back is passed over here because brawl_hit falls back on it by itself.
    for (int tries = 0; tries < 4; ++tries)
        if (const std::string_view clip = luck.pick(heavy ? M195_HIT_HEAVY : M195_HIT_LIGHT); clip != "mx_hit_back" && hum.has_clip(clip)) return clip;
    return "";
}

}  // namespace

// Start speed v that carries him far metres: v * t in the air, then v * v / 18 as he slides, since
// _slide_on brakes him by 9 m/s each second on the ground. Solved for v. With far 0.7 and up 0 it
// is sqrt(12.6), about 3.5 m/s. The slight braking in the air is left out.
float Ped::kb_speed(float far, float up, float gravity) {
    const float t = 2 * std::max(up, 0.0f) / gravity;        // s in the air, then it slides
    return -9 * t + std::sqrt(81 * t * t + 18 * far);
}

// A blow is first offered to the block, then tested for death, and only then taken off hp. Each
// kind after that sets the speeds and timers that _brawl_process runs down: kv over the ground,
// air_v upwards, stun_t or down_t.
void Ped::brawl_hit(float damage, Vec3 dir, std::string_view kind, float push_, float up) {
    if (dead || !hum) return;
    if (civ && fight_t <= 0) _leave_role(), _clear_act(true);
    const Vec3 f = unit(level(dir));
    if (_m195_try_block(damage, f, kind)) return;
    _blk_n = 0;

    const bool finisher = kind == "finisher", sweep = kind == "sweep", heavy = kind == "heavy";
    // hp must still be untouched here, because hit() takes the damage off itself. _melee_kind
    // holds the kind of blow just for the length of that call.
    if (hp - damage <= 0) {
        _melee_kind = kind;
        hit(damage, unit(f + UP * (up > 0 || finisher ? 0.35f : 0.1f)), std::max(push_, finisher || kind == "launch" ? 5.5f : 3.0f), "", true);
        _melee_kind.clear();
        if (!hum->ragdoll && rag_wait <= 0) air_v = std::max(air_v, 0.6f * up);
        return;
    }
    hp -= damage;
    flee = 0;
    _m195_hurt_check();
    _put_phone_away();
    _face(away_from(f));

    // He goes nearly straight up, as push_ is capped at 0.6. juggle gives him lighter gravity in
    // _slide_on, and a hard landing there knocks him down.
    if (kind == "launch") {
        air_v = up, juggle = true, stun_t = 1.6f;
        kv = f * std::min(push_, 0.6f);
        react(*hum, "x_hit_uppercut", 0, 1);
    } else if (kind == "juggle") {
        air_v = std::max(air_v, up > 0 ? up : 3.6f), juggle = true, stun_t = std::max(stun_t, 1.0f);
        kv = f * push_;
        react(*hum, "x_hit_uppercut", 0.05f, 1.3f);
    } else if (finisher || sweep) {
        // air_v comes first, since kb_speed needs the time in the air to find the speed for the
        // distance. push_ can make that speed lower but not higher.
        air_v = std::max(air_v, up);
        kv = f * std::min(push_, kb_speed(slides(kind, 2.4f), air_v));
        // kv and air_v are already set, so this return changes just the clip and the time he lies.
        if (sweep && luck.uniform() < 0.7f && hum->has_clip("mx_sweep_fall")) return _m195_fall("mx_sweep_fall");
        _goes_down("x_knockdown_back", 2.6f);
        hum->action("x_knockdown_back", finisher ? 0 : 0.25f, finisher ? 1.15f : 1.3f, -1, 0.05f);
    } else if (down_t > 0) {
        // One who lies loses hp but isn't moved, and his clip goes on. Launch, juggle, finisher
        // and sweep are tested earlier and do move him.
        return;
    } else if (air_y > 0.15f || up > 0) {
        air_v = std::max(air_v, 3.2f), stun_t = std::max(stun_t, 0.9f);
        kv = f * std::min(0.8f, kb_speed(1, air_v));
        react(*hum, "x_hit_uppercut", 0.05f, 1.3f);
    } else {
        // push_ stretches the distance, not the speed: a light blow drives him 0.7 * 0.8 = 0.56 m
        // at the least and 0.7 * 1.3 = 0.91 m at the most.
        kv = f * kb_speed(slides(kind, 0.7f) * std::clamp(push_ / 2.6f, 0.8f, 1.3f), 0);
        stun_t = kind == "light" ? 0.65f : 0.95f;
        // _m195_fall clears the stun_t set just above, so that he lies instead of reeling.
        if (heavy && hp < 22 && luck.uniform() < 0.35f && hum->has_clip("mx_knockdown_liver")) return _m195_fall("mx_knockdown_liver");
        if (const std::string_view clip = drawn_hit(*hum, heavy); !clip.empty()) hum->action(clip, lands_at(clip), heavy ? 1.3f : 1.45f, -1, 0.04f);
        else if (hum->has_clip("mx_hit_back")) react(*hum, "mx_hit_back", 0, heavy ? 1.55f : 1.75f);
        else react(*hum, "x_stagger_back", 0.1f, 1.5f);
    }
}

// Fighters, gang members and officers know how; others only while they brawl. Nobody blocks for long, nor behind his back.
bool Ped::_m195_try_block(float damage, Vec3 f, std::string_view kind) {
    const bool heavy = kind == "heavy";
    // stun_t also runs after a block, so a blow that follows within 0.45 s gets through, and
    // brawl_hit then sets the count back to 0.
    if ((kind != "light" && !heavy) || !hum->tb || air_y > 0.05f || down_t > 0 || stun_t > 0) return false;
    if (sort == PLAIN && fight_t <= 0) return false;
    // 0.3 is the cosine of about 73 degrees: the blow must come from within that angle to either
    // side of where he faces.
    const bool sees_it = dot(Vec3{std::sin(heading), 0, std::cos(heading)}, -f) >= 0.3f;
    const std::string_view clip = heavy ? "mx_block_body" : "mx_block";
    // After two blocks in a row the next blow lands and the count starts anew. A block still costs
    // 15 % of the damage, and is refused where even that would kill him.
    if (!sees_it || _blk_n >= 2 || hp - 0.15f * damage <= 0 || luck.uniform() > (sort == FIGHTER ? 0.35f : 0.22f)) {
        _blk_n = 0;
        return false;
    }
    if (!hum->has_clip(clip)) return false;
    ++_blk_n;
    hp -= 0.15f * damage;
    _face(away_from(f));
    kv = f * kb_speed(0.3f, 0);
    stun_t = 0.45f;
    // Either part of a clip lasts about 0.55 s at this rate, a little longer than stun_t, so he is
    // still in it when he recovers.
    hum->action(clip, heavy ? 1.05f : 0.33f, 1.3f, heavy ? 1.75f : 1.05f, 0.05f);
    if (Sfx::I) Sfx::I->play("melee_slap", position + UP * 1.3f, -4, 0.1f, 3);
    return true;
}

// Takes the damage and then chooses between dying and _live_hit. Damage of 3 or less without a
// push costs hp but shows nothing.
void Ped::hit(float damage, Vec3 dir, float push_, std::string_view zone, bool heavy) {
    if (dead) return;
    if (civ) _leave_role(), _clear_act(true);
    hp -= damage;
    if (hp <= 0) _die(dir, push_, zone, heavy);
    else if (push_ > 0 || damage > 3) _live_hit(damage, dir, push_, zone, heavy);
}

void Ped::_live_hit(float damage, Vec3 dir, float push_, std::string_view zone, bool heavy) {
    _m195_hurt_check();
    const Vec3 ahead{std::sin(heading), 0, std::cos(heading)}, right = right_of(ahead);
    // A blow with no direction along the ground, such as one from straight above, counts as coming
    // from the front.
    const Vec3 f = length(level(dir)) < 0.05f ? -ahead : unit(level(dir));
    if (!hum) return;
    if (!hum->tb) {
        if (const Vec3 to = position + f * 0.15f; _move_ok(to)) _stand_at(xz(to));
        return;
    }
    _put_phone_away();
    flee = 0;
    const bool in_front = dot(f, ahead) < 0;
    if (down_t > 0 || air_y > 0.15f || hum->ragdoll) {       // he lies or flies, and goes on doing so
        kv += f * 0.6f;
        return hum->flinch(f);
    }
    if (heavy || push_ > 4 || damage >= 30) {
        // Struck from the front he faces the blow and falls on his back; from behind he turns the
        // way it goes and falls forward.
        _face(in_front ? away_from(f) : heading_of(f));
        // If the clip drawn here is missing he goes on to the plain knockdown below. The clips
        // differ in slide too: a push_ of 5 gives 1.75 m/s here and 4 m/s there.
        if (in_front && luck.uniform() < 0.6f)
            if (const std::string_view clip = luck.uniform() < 0.5f ? "mx_stumble" : "mx_knockdown"; hum->has_clip(clip)) {
                kv = f * (std::clamp(push_, 2.0f, 6.0f) * 0.35f);
                return _m195_fall(clip);
            }
        _goes_down(in_front ? "x_knockdown_back" : "x_knockdown_fwd", 2.5f);
        kv = f * (std::clamp(push_, 2.0f, 6.0f) * 0.8f);
        air_v = std::max(air_v, 1.2f);
        return hum->action(down_clip, 0, 1.25f, -1, 0.04f);
    }
    const bool head = zone == "head" || zone == "neck";
    // While he still reels, further hits push him and lengthen the stun without starting a new
    // stagger, or quick shots would restart it with every bullet. A hit to the head gets through.
    if (stun_t > 0.18f && !head) {
        kv += f * (0.5f + 0.15f * push_);
        stun_t = std::max(stun_t, 0.25f);
        return hum->hit_react(zone.empty() ? "upper" : zone, false, f);
    }
    if (in_front) _face(turned(heading, away_from(f), 0.6f));

    if (head) {
        static const bool whole = run::env_set("T566_OLDHEAD");
        stun_t = 0.75f;
        kv = f * (1.8f + 0.4f * push_);
        // A blow that travels to his right came from his left, hence the _l clip.
        const std::string_view clip = dot(f, right) > 0 ? "x_hit_head_heavy_l" : "x_hit_head_heavy_r";
        if (whole || !hum->has_clip(clip)) react(*hum, clip, 0, 1.45f);
        else hum->action(clip, 0, 1.45f, 0.55f, 0.08f);
    } else if (zone == "leg") {
        stun_t = 0.5f;
        kv = f * 0.7f;
        if (hum->has_clip("x_stun")) hum->action("x_stun", 0, 1.7f, 0.9f, 0.04f);
        else hum->hit_react("leg", true, f);
    } else if (in_front) {
        stun_t = 0.7f;
        kv = f * (1.8f + 0.5f * push_);
        hum->hit_react("upper", heavy || damage >= 24 || push_ >= 4, f);
        if (hum->has_clip("mx_hit_stomach") && luck.uniform() < 0.5f)
            if (const std::string_view clip = drawn_hit(*hum, heavy || damage >= 24); !clip.empty())
                return hum->action(clip, lands_at(clip), 1.35f, -1, 0.04f);
        static const Names STAGGERS{"hit_body_heavy", "pistol_hit", "x_stagger_back"};
        const std::string_view clip = luck.pick(STAGGERS);
        const bool steps_back = clip == "x_stagger_back";
        // This clip replaces the one that drawn_hit would have given; half of the hits from the
        // front come here even if mx_hit_stomach exists.
        hum->action(clip, steps_back ? 0.1f : 0, steps_back ? 1.6f : 1.35f, -1, 0.04f);
    } else {
        stun_t = 0.65f;
        kv = f * (2.1f + 0.5f * push_);
        hum->hit_react("upper", true, f);
    }
}

// A slow car makes him stumble, a faster one knocks him down, a fast one throws him. What kills is in ped_death.cpp.
void Ped::car_hit(float damage, Vec3 launch) {
    // Taken before _leave_role, which may move him, and put back below.
    const Transform lay = hum ? hum->world_place() : Transform{};
    if (civ) _leave_role(), _clear_act(true);
    if (dead || !hum) return;
    hum->set_world(lay);                         // nobody gets up from his lounger to be thrown
    car_cd = 0.9f;
    // Unlike in the other methods f keeps the speed of the launch, so kv further down grows with
    // the car. Just the fallback has length 1.
    const Vec3 f = length(level(launch)) < 0.05f ? Vec3{std::sin(heading), 0, std::cos(heading)} : level(launch);
    _put_phone_away();
    if (!hum->tb && (hp - damage <= 0 || launch.y < 1)) return hit(damage, unit(f), length(launch), "car");
    if (hp - damage <= 0) {
        hp -= damage;
        return _die_by_car(launch);
    }
    hp -= damage;
    // If no ragdoll can be started he goes on to the clips below.
    if ((length(launch) > 7 || !hum->tb) && Ragdoll::start(hum, this, launch, 2.5f)) {      // who has no clips can't fall by one
        // Both timers are cleared so that no stun or fall by clip is left over. With rag_up_t at
        // 2.6 _rag_process lets him up after 1.2 s at the earliest.
        stun_t = down_t = 0;
        rag_up_t = 2.6f;
        return;
    }
    if (hum->ragdoll) return;                    // still limp from the last one
    _face(away_from(f));
    const bool stumbles = launch.y < 1;
    _goes_down(stumbles && hum->has_clip("x_stumble_back") ? "x_stumble_back" : "x_knockdown_back", stumbles ? 1 : 2.8f);
    kv = f * 0.8f;
    air_v = std::max(air_v, 0.65f * launch.y);
    hum->action(down_clip, 0, 1.2f, -1, 0.04f);
}

// ---- down, and up again

void Ped::_goes_down(std::string_view clip, float seconds) {
    // Sets the state alone; the caller plays the clip. stun_t must be cleared, because
    // _brawl_process counts down_t just when stun_t has run out, and juggle, or his landing would
    // knock him down again.
    down_clip = clip;
    down_t = seconds;
    stun_t = 0;
    juggle = false;
}

void Ped::_m195_fall(std::string_view clip) {
    const Fall* const fall_ = std::find_if(std::begin(M195_FALL), std::end(M195_FALL), [&](const Fall& one) { return one.clip == clip; });
    if (fall_ == std::end(M195_FALL) || !hum) return;
    _goes_down(clip, fall_->down);
    hum->action(clip, 0, fall_->rate, -1, 0.05f);
}

bool Ped::_brawl_process(float dt) {
    if (!hum) return true;
    // Movement comes before the timers, so that the test for air_y below sees where he is in this
    // frame.
    _slide_on(dt);
    if (const Vec3 to = position + hum->out_of_wall(position, dt); _move_ok(to)) position = {to.x, position.y, to.z};
    if (stun_t > 0) {
        stun_t -= dt;
        if (stun_t <= 0 && air_y <= 0) {
            hum->action_stop();
            juggle = false;
            _on_recover(6);
        }
    } else if (down_t > 0) {
        _lie_and_rise(dt);
    }
    hum->speed = 0;
    PoseMod& pose = *hum->pose;
    pose.dazed = hum->tb && stun_t > 0;
    if (!hum->tb) pose.act = "hands_up", pose.act_w = approach(pose.act_w, 1, 8 * dt);       // she has no clips to reel with
    return true;
}

// Where the blow has sent him: over the ground, through what breaks, and down again.
void Ped::_slide_on(float dt) {
    brk_cd = std::max(0.0f, brk_cd - dt);
    const Vec3 root = level(hum->tb ? hum->take_root() : Vec3{});
    // Clip and kv would add up and carry him too far, so kv is braked hard while the clip itself
    // moves him.
    if (length(root) > 0.0005f && air_y <= 0) kv = approach(kv, {}, 25 * dt);        // the clip moves him already
    const Vec3 to = position + kv * dt + root;
    if (_move_ok(to)) position = {to.x, position.y, to.z};
    else kv = kv * -0.3f;

    // kv is cut and brk_cd set after a crash, so one slide doesn't break things and sound in every
    // frame.
    if (length(kv) > 3 && brk_cd <= 0 && Breakables::I) {
        const std::vector<int> struck = Breakables::I->near(position + UP * 0.6f, 0.5f);
        for (const int prop : struck) Breakables::I->damage(prop, 999, kv * 1.1f + UP, Breakables::I->items[size_t(prop)].pos);
        if (!struck.empty()) {
            kv *= 0.6f;
            brk_cd = 0.15f;
            if (Sfx::I) Sfx::I->play("crash", position + UP, -2, 0.1f);
        }
    }
    // The 9 has to match the one in kb_speed, or blows no longer drive him as far as KB_DIST says.
    kv = approach(kv, {}, (air_y > 0 ? 1.2f : 9) * dt);

    // Remembered before air_y changes, to tell a landing from standing on the ground.
    const bool flew = air_y > 0;
    air_v -= (juggle ? 14 : 18) * dt;
    air_y = std::max(0.0f, air_y + air_v * dt);
    if (air_y <= 0) {
        // Tested before air_v is set to 0, as it needs the speed of the landing. _goes_down ends
        // the juggle, so this happens once per fall.
        if (juggle && air_v < -3) {
            _goes_down("x_knockdown_back", 2.2f);
            hum->action("x_knockdown_back", 0.9f, 1.3f, -1, 0.08f);
        } else if (flew && stun_t > 0) {         // his feet catch him
            hum->action("x_stagger_back", 0.2f, 1.5f, -1, 0.1f);
        }
        air_v = 0;
    }
    _stand_at(xz(position));
    // _stand_at has to come first: the height in the air is added to the ground afresh in each
    // frame.
    position.y += air_y;
    const bool tips_over = juggle && air_y > 0.1f;           // as he flies he falls onto his back
    rotation.x = approach(rotation.x, tips_over ? -TIPS : 0, (tips_over ? 1.1f : 8) * dt);
}

void Ped::_lie_and_rise(float dt) {
    down_t -= dt;
    hum->pose->acro_on = true;
    if (down_t <= 0) {
        hum->action_stop();
        hum->pose->acro_on = false;
        return _on_recover(8);
    }
    const Fall* const own = std::find_if(std::begin(M195_FALL), std::end(M195_FALL), [&](const Fall& one) { return one.clip == down_clip; });
    const bool known = own != std::end(M195_FALL);
    // An empty down_clip means that he is already getting up; without it the clip would start
    // again in every frame.
    if (down_clip.empty() || down_t > (known ? own->takes : GETUP_TAKES)) return;
    if (known) hum->action(own->getup, own->from, own->getup_rate, own->to, 0.2f);
    else if (down_clip == "x_knockdown_fwd") hum->action("x_getup_front", 0, RISES_AT, STANDS, 0.2f);
    else hum->action("x_getup_back", 0, RISES_AT, -1, 0.2f);
    down_clip.clear();
}

// Limp, but alive: he gets up once he has come to rest.
bool Ped::_rag_process(float dt) {
    rag_up_t -= dt;
    // For the first 1.2 s he stays limp whatever happens, then until he is slower than 0.4 m/s,
    // and 2.6 s after the start he gets up even if he still moves.
    if (rag_up_t > 0 && (rag_up_t > 1.4f || length(hum->ragdoll->vel()) >= 0.4f)) return true;
    rag_up_t = 0;
    if (world && world->is_water(position.x, position.z)) {              // or he would stand up on the sea bed
        dead = true;
        hum->die("death_fall_forward");
        hum->drop_held();
        return true;
    }
    _put_phone_away();
    Gore::heal(hum);
    kv = {};
    air_v = air_y = stun_t = 0;
    juggle = false;
    down_clip.clear();

    // Asked before the ragdoll is handed off, since the way he must be moved decides the value
    // passed to hand_off.
    const Vec3 slides = to_free_ground(position);
    const std::string clip = hum->ragdoll->hand_off(slides == Vec3{} && hum->tb ? 0.4f : 0.8f);
    _face(rotation.y);
    _stand_at(xz(position + slides));
    hum->pose->acro_on = true;
    // Used when GETUP_WIN has no entry for the clip or he doesn't have it.
    Ragdoll::Window window{clip, 0, 1.6f};
    for (const Ragdoll::Window& known : Ragdoll::GETUP_WIN)
        if (known.clip == clip && hum->has_clip(clip)) window = known;
    const float rate = GETUP_RATE * (clip == "x_getup_front" ? 1.15f : 1);
    // Exactly as long as the clip lasts, so _lie_and_rise frees him at its end: 1.6 s at 1.1 take
    // 1.45 s. down_clip is empty by now, so no second clip for getting up follows.
    down_t = (window.to - window.from) / rate;
    hum->action(clip, window.from, rate, window.to, 0);
    return true;
}

// ---- how he stands and walks

void Ped::_m195_hurt_check() {
    if (dead || !hum || !hum->tb || sort == COP) return;
    // Full health is noted at the first call, here or in _m195_vary, and is at least 1. Of 100 he
    // limps below 40.
    if (_hp0 <= 0) _hp0 = std::max(hp, 1.0f);
    const bool hurt = hp < 0.4f * _hp0;
    // Goes on only when the state changes, so the walk noted in _walk_before can't be overwritten
    // by the limp itself.
    if (std::exchange(_m195_hurt, hurt) == hurt) return;
    const std::vector<Mixer::Point>& gaits = hum->bt->part("bs_un")->points;
    if (hurt && gaits.size() > 1) _walk_before = gaits[1].clip;
    hum->set_loco_variant("", hurt ? "mx_walk_injured" : _walk_before);
}

void Ped::_m195_vary() {
    _m195_vary_done = true;
    if (_hp0 <= 0) _hp0 = std::max(hp, 1.0f);
    if (sort == COP) return hum->set_armed_variant("mx_pistol_idle", "mx_pistol_walk", "mx_rifle_idle", "mx_rifle_walk");
    // Being tough goes before the phone and drink, and those before the choice by _m195_female.
    // Idle and walk are drawn separately, so a drunk may still stand with a phone.
    const bool tough = sort != PLAIN, phones = had_phone && luck.uniform() < 0.6f, drunk = civ && !_m195_female && luck.uniform() < 0.06f;
    const Names& idles = tough ? M195_IDLES_TOUGH : phones ? M195_IDLES_PHONE : _m195_female ? M195_IDLES_F : M195_IDLES_M;
    const Names& walks = tough ? WALKS_TOUGH : drunk ? WALKS_DRUNK : _m195_female ? M195_WALKS_F : M195_WALKS_M;
    const std::string_view idle = luck.pick(idles);
    hum->set_loco_variant(idle, luck.pick(walks));
}

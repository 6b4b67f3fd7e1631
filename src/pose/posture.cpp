// How a body holds itself in the air.
#include "characters/humanoid.h"

#include "platform/run.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

// Free fall: arched, arms and legs spread. Below a canopy: upright, hands at the toggles. Directions are (right, up, forward).
void PoseMod::_air_pose() {
    // An opening canopy takes over from the fall but leaves a little of it: with skydiving at 1,
    // falls is 0.575 at half a canopy and 0.15 at a full one.
    const float open = std::clamp(canopy, 0.0f, 1.0f), falls = std::clamp(skydiving, 0.0f, 1.0f) * (1 - 0.85f * open);
    if (std::max(open, falls) < 0.02f || _hips < 0) return;
    const Basis body = _body();
    // The body's x points to its left, so it is negated to make R the right.
    const Vec3 R = _to_skel(-body.x), U = _to_skel(body.y), F = _to_skel(body.z);
    const auto aim = [&](int bone, int child, Vec3 way, float w) { _aim(bone, child, R * way.x + U * way.y + F * way.z, w); };
    const auto limbs = [&](Vec3 upper, Vec3 lower, Vec3 thigh, Vec3 shin, const float (&w)[4], float k) {
        for (const Side* side : {&_left, &_right}) {
            // Directions are written for the right side, and the sign in side->left mirrors them:
            // an x of 1 spreads both arms outward.
            const auto own = [&](Vec3 way) { return Vec3{-way.x * side->left, way.y, way.z}; };
            // Upper bones come before lower ones, since turning an arm or a thigh carries along
            // what hangs on it.
            aim(side->arm, side->fore, own(upper), w[0] * k);
            aim(side->fore, side->hand, own(lower), w[1] * k);
            aim(side->up_leg, side->leg, own(thigh), w[2] * k);
            aim(side->leg, side->foot, own(shin), w[3] * k);
        }
    };
    if (falls > 0.02f) {
        aim(_spine, _spine1, {0, 1, -0.18f}, 0.6f * falls);
        aim(_spine1, _spine2, {0, 1, -0.1f}, 0.5f * falls);
        limbs({1, 0.12f, -0.12f}, {1, 0.05f, -0.05f}, {0.38f, -1, -0.08f}, {0.18f, -1, 0.18f}, {0.95f, 0.75f, 0.88f, 0.65f}, falls);
    }
    // While the canopy opens both blocks run, and this one works on the pose the fall has left.
    // Its weights grow with open, so the change is gradual.
    if (open > 0.02f) {
        aim(_spine, _spine1, {0, 1, 0.04f}, 0.75f * open);
        aim(_spine1, _spine2, {0, 1, 0}, 0.7f * open);
        aim(_spine2, _neck, {0, 1, 0.06f}, 0.55f * open);
        aim(_neck, _head, {0, 1, 0.08f}, 0.5f * open);
        limbs({0.5f, 0.9f, 0.18f}, {0.18f, 0.75f, 0.4f}, {0.1f, -1, 0}, {0, -1, 0.1f}, {0.95f, 0.88f, 0.55f, 0.45f}, open);
    }
}

// ---- on the ground

namespace {

// Limits of 10 degrees each; the ease values below are 3 and 6 degrees.
constexpr float COLUMN_MOST = 0.17453f, HEAD_MOST = 0.17453f;        // rad that chest and head may lean
constexpr float CHEST_BACK = 0.05236f, NECK_UP = 0.10472f;           // rad: how they stand at ease

// The angle from upright toward fw, positive forward. Sideways lean doesn't count: (0.5, 1, 0.18)
// with fw at +z gives about 10 degrees, the same as without the 0.5.
float leans(Vec3 v, Vec3 fw) { return std::atan2(dot(v, fw), v.y); }

}  // namespace

// Chest and head stand upright, and the feet stay where they are. Whoever gives way to a blow, cowers, or gets up
// from a lounger is let alone.
void PoseMod::_t572_upright_torso(bool head_only) {
    const Vec3 front = level(_body().z);
    if (_m195_attack() || sitting || riding > 0 || swimming || sd_lay > 0.01f || door_duck || skydiving > 0.15f || canopy > 0.15f || _hips < 0 || _neck < 0 ||
        length(front) < 0.05f || _on_the_floor())
        return;
    const Vec3 fw = unit(front), hinge = cross(UP, fw);          // a positive turn bows
    // A full blow or a full act_w brings the weight to 0, and in between the correction fades, so
    // the back doesn't snap upright when they end.
    const float w = (1 - _hit_lean) * (act == "cower" || act == "lie" ? 1 - act_w : 1);
    if (w < 0.01f) return;
    // Has to be taken before the first turn. A default Feet isn't known, and _feet_restore then
    // leaves the legs alone.
    const Feet feet = airborne || head_only ? Feet{} : _feet_capture();
    const auto straighten = [&](float last) {
        const float extra = w * beyond(leans(_wpos(_neck) - _wpos(_hips), fw), COLUMN_MOST);
        if (extra == 0) return;
        // The excess is shared out, most of it low down. With 0.15 for the last, an extra of 6
        // degrees is turned back by 3.3, 2.1 and 0.9.
        _turn(_spine, hinge, -0.55f * extra), _turn(_spine1, hinge, -0.35f * extra), _turn(_spine2, hinge, -last * extra);
    };
    if (!head_only) straighten(0.15f);
    if (_head >= 0 && _head_top >= 0) {
        // Measured after the column was straightened, because that has already moved the head. A
        // head held back gives a negative value and is left as it is.
        const float extra = w * (leans(_wpos(_head_top) - _wpos(_head), fw) - HEAD_MOST);
        if (extra > 0) _turn(_neck, hinge, -0.55f * extra), _turn(_head, hinge, -0.45f * extra);
    }
    if (!head_only && aim_w < 0.25f && !airborne && zombie <= 0.01f) {
        // A direction 3 degrees behind the vertical.
        const Vec3 stands = UP - fw * std::tan(CHEST_BACK);
        const struct { int bone, child; float w; } PARTS[] = {{_spine, _spine1, 0.8f}, {_spine1, _spine2, 0.8f}, {_spine2, _neck, 0.7f}};
        // From the bottom up, as each part carries the next. One that already leans back 3 degrees
        // or more isn't pulled forward.
        for (const auto& part : PARTS)
            if (part.bone >= 0 && part.child >= 0 && leans(_wpos(part.child) - _wpos(part.bone), fw) > -CHEST_BACK) _point(part.bone, part.child, stands, w * part.w);
        _t572_posture(fw, w);
        // The parts have moved since the first time, so the column is measured again. Spine2 gets
        // no share now, and 0.9 of the excess is taken out.
        straighten(0);
    }
    _feet_restore(feet);
}

// Neck, head and shoulders go back to how the body was built, the neck a little further.
void PoseMod::_t572_posture(Vec3 fw, float w) {
    if (_head < 0 || _head_top < 0 || _spine2 < 0) return;
    const Vec3 hinge = cross(UP, fw);
    // The same angle in the rest pose. Rest places are in skeleton space, so fw and UP are brought
    // there before they are compared.
    const auto at_rest = [&](int from, int to) {
        const Vec3 up = _at_rest(to).origin - _at_rest(from).origin;
        return std::atan2(dot(up, _to_skel(fw)), dot(up, _to_skel(UP)));
    };
    // The neck's goal is 6 degrees further back than at rest. If it rests at 20 and now leans 25,
    // neck is 11 degrees, of which nine tenths are taken back at full weight.
    const float neck = leans(_wpos(_head) - _wpos(_neck), fw) - (at_rest(_neck, _head) - NECK_UP);
    if (neck > 0) _turn(_neck, hinge, -0.9f * w * neck);
    // Goes both ways, unlike the neck: a head tilted too far back is brought forward again.
    _turn(_head, hinge, -0.9f * w * (leans(_wpos(_head_top) - _wpos(_head), fw) - at_rest(_head, _head_top)));
    // Shoulders carry the arms, so turning them would move a hand that holds something.
    if (const Node* const item = held.get(); item && item->visible) return;
    for (const Side* side : {&_left, &_right}) {
        if (side->shoulder < 0 || side->arm < 0) continue;
        // How much further the arm's root is in front of the chest than in the rest pose.
        const float ahead = dot(_wpos(side->arm) - _wpos(_spine2), fw) - dot(_at_rest(side->arm).origin - _at_rest(_spine2).origin, _to_skel(fw));
        const Vec3 across = _wpos(side->arm) - _wpos(side->shoulder);
        // Distance over bone length serves as the angle: 3 cm on 15 cm are 0.2 rad, of which 0.17
        // are turned back at full weight. The cap is 0.35 rad.
        if (ahead > 0) _turn(side->shoulder, cross(across, -fw), 0.85f * w * std::min(ahead / length(across), 0.35f));
    }
}

// The eyes follow the barrel.
void PoseMod::_level_aim_head() {
    const Node* const item = held.get();
    // Expects something in the hand, since item is used at once.
    const Vec3 bore = unit(item->world_place().basis.z), f = unit(level(bore));
    // A reload_k below 0 means that no reload is going on. A barrel that points almost straight up
    // or down has no level heading to turn the head to.
    if (inspect_k > 0.001f || reload_k >= 0 || sitting || riding > 0 || aim_w < 0.25f || draw_k > 0.15f || item->name == "ZG_RPG" || length(level(bore)) < 0.05f) return;
    // Static, so the environment is asked once and a later change has no effect on a running
    // program.
    static const bool alike = run::env_set("T567_OLDPOSTURE"), by_sights = run::env_set("T568_OLDPOSTURE");
    const Vec3 side = right_of(f);
    if (weapon == "pistol" && !alike) return _point(_neck, _head, UP * 0.9f + f * 0.4f, 0.55f);
    if (!by_sights) {
        _point(_neck, _head, UP * 0.92f + f * 0.38f, 0.7f);
        return _turn(_head, side, 0.07f);
    }
    const bool smg = weapon == "smg";            // the eye goes to the sights
    // In the gun's frame at the height of its sight, or 7 cm up if it has none, then back along
    // the barrel to where the eye belongs.
    const Vec3 sight = Humanoid::socket(item, "Sight"), eye = item->world_place() * Vec3{0, somewhere(sight) ? sight.y : 0.07f, 0.02f} - bore * (smg ? 0.13f : 0.15f);
    // The neck is pointed not at the eye's place but 7.5 cm below and 8 cm behind it, where the
    // head has to sit to bring the eye there.
    const Vec3 way = eye - UP * 0.075f - f * 0.08f - _wpos(_neck);
    if (length(way) > 0.02f) _point(_neck, _head, way, smg ? 0.92f : 0.7f);
    _turn(_head, f, smg ? -0.1f : -0.05f), _turn(_head, side, smg ? 0.16f : 0.08f);
    // If all this has tipped the crown back by more than about 5 degrees, the neck is pointed
    // forward again.
    if (_head_top >= 0 && dot(unit(_wpos(_head_top) - _wpos(_head)), f) < -0.08f) _point(_neck, _head, UP * 0.9f + f * 0.4f, 0.8f);
}

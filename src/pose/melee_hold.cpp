// Bat, katana and machete: how hands close round them, and where they point.
#include "characters/humanoid.h"

#include "pose/bat_moves.h"
#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

// Places along the weapon are counted from its origin, towards the tip; m.
struct Hilt { std::string_view item; float radius, right, left; bool two_handed; };
constexpr Hilt HILTS[] = {
    {"ZG_Machete", 0.019f,  -0.045f, 0,       false},
    {"ZG_Katana",  0.018f,  0.015f,  -0.095f, true},
    {"",           0.0142f, 0.090f,  -0.010f, true},         // any bat
};

const Hilt& hilt_of(const Node& item) {
    return *std::find_if(std::begin(HILTS), std::end(HILTS) - 1, [&](const Hilt& row) { return row.item == item.name; });
}

constexpr float PADS[] = {0, 0.011f, 0.012f, 0.011f, 0.009f};        // m: how thick a finger is, thumb to little finger
constexpr float CURLS = 75, STRETCHED = -8.6f, TOO_FAR = 105;        // degrees that a finger bends: liked best, least, most

}  // namespace

// A clip moves the arm, and the weapon lies in the hand as the clip holds it. Without one, and always with a machete, the arm
// follows the swing.
void PoseMod::_hold_bat(bool clip) {
    Node* const item = held.get();
    if (!item || !item->visible || _right.hand < 0 || _right.finger[MIDDLE][0] < 0) return;
    const Hilt& hilt = hilt_of(*item);
    const Basis body = _body();
    const Vec3 fw = unit(level(body.z)), rt = unit(-body.x), here = hum->world_place().origin;
    const auto seen = [&](Vec3 v) { return rt * v.x + UP * v.y + fw * v.z; };

    const auto row = [&](const Side& side) { return _wpos(side.finger[INDEX][0]) - _wpos(side.finger[PINKY][0]); };
    Vec3 shaft = row(_right);
    if (!clip || !hilt.two_handed) {
        auto [hand, points] = !hilt.two_handed ? BatMoves::machete(bat_move, swing) : swing > 0 ? BatMoves::sample(bat_move, swing) : std::pair{BatMoves::READY[0], BatMoves::READY[1]};
        if (item->name == "ZG_Katana") hand += Vec3{0, 0.06f, 0.04f};
        _ik(_right.arm, _right.fore, _right.hand, here + seen(hand), -UP + rt * 0.45f, 1);
        shaft = unit(seen(points));
        _weapon_orient_palm(_right, without(_wpos(_right.hand) - _wpos(_right.fore), shaft), shaft);
    } else if (hum->act_clip == "mx_knife_stab") {           // the point goes first
        shaft = unit(fw + UP * 0.1f);
        _weapon_orient_palm(_right, without(_wpos(_right.hand) - _wpos(_right.fore), shaft), shaft);
    }
    weapon_contact_diagnostics = {item->name, !hilt.two_handed, hilt.radius, {}};
    const Transform grip = _hilt_in(_right, hilt.radius, shaft);
    Transform weapon = grip;
    weapon.origin -= grip.basis.z * hilt.right;
    item->set_world(weapon);
    _close_round(_right, weapon, hilt.radius, hilt.right);
    if (_left.hand < 0 || _left.finger[MIDDLE][0] < 0) return;
    if (!hilt.two_handed) {                      // the free hand keeps him in balance
        const float out = std::sin(PI * swing);
        _ik(_left.arm, _left.fore, _left.hand, here + seen({-0.25f, 1.16f + 0.1f * out, 0.05f - 0.1f * out}), -UP - rt * 0.45f, 1);
        _orient_hand(_left, _wpos(_left.hand) - _wpos(_left.fore), UP);
        return _ws_relax(_left);
    }
    const Vec3 along = weapon.basis.z, there = weapon * Vec3{0, 0, hilt.left};
    const float palm = length(_wpos(_left.finger[MIDDLE][0]) - _wpos(_left.hand)) - 0.026f;
    Vec3 ahead = unit(without(there - _wpos(_left.arm), along));
    for (int round = 0; round < 2; ++round) {
        const Vec3 inside = unit(cross(along, ahead));
        const Vec3 wrist = there - ahead * palm + inside * (hilt.radius + 0.016f);
        _ik(_left.arm, _left.fore, _left.hand, wrist, _weapon_shaft_elbow_pole(wrist, along, -UP - rt * 0.3f), 1);
        ahead = unit(without(_wpos(_left.hand) - _wpos(_left.fore), along));
        _weapon_orient_palm(_left, ahead, along);
    }
    _close_round(_left, weapon, hilt.radius, hilt.left);
}

void PoseMod::_melee_support() { _hold_bat(false); }

// Where the left elbow has to go so that the forearm meets a shaft squarely.
Vec3 PoseMod::_weapon_shaft_elbow_pole(Vec3 wrist, Vec3 shaft, Vec3 preferred) const {
    const Vec3 shoulder = _wpos(_left.arm), elbow = _wpos(_left.fore), n = unit(wrist - shoulder);
    const float upper = length(elbow - shoulder), fore = length(_wpos(_left.hand) - elbow);
    const float far = std::clamp(length(wrist - shoulder), std::max(std::abs(upper - fore) + 0.03f, 0.05f), 0.965f * (upper + fore));
    const float along = (upper * upper - fore * fore + far * far) / (2 * far), aside = std::sqrt(std::max(1e-6f, upper * upper - along * along));
    const Vec3 across = without(shaft, n);
    if (length(across) < 0.0001f) return preferred;
    const Vec3 u = unit(across), v = unit(cross(n, u));
    const float cosine = std::clamp(dot(n, shaft) * (far - along) / (aside * length(across)), -1.0f, 1.0f);
    return u * cosine + v * std::copysign(std::sqrt(1 - cosine * cosine), dot(preferred, v));
}

// Where a hilt lies in a hand: x along the palm, z along the hilt, its origin in the middle of the fist.
Transform PoseMod::_hilt_in(const Side& side, float radius, Vec3 shaft) const {
    const Vec3 hand = _wpos(side.hand), knuckle = _wpos(side.finger[MIDDLE][0]), palm = unit(knuckle - hand);
    const Vec3 along = unit(without(shaft, palm)), inside = unit(cross(along, palm));
    return {{palm, inside, along}, knuckle - palm * 0.026f + inside * (radius + 0.016f)};
}

// Fingers lie round the hilt, each as far as it reaches; the thumb meets them.
void PoseMod::_close_round(const Side& side, const Transform& weapon, float radius, float at) {
    const Transform inside = inverse(weapon);
    const float way = -side.left;                // round which side they go
    const auto flat = [](Vec3 v) { return Vec2{v.x, v.y}; };
    for (int finger = INDEX; finger <= PINKY; ++finger) {
        const int* const joints = side.finger[finger];
        if (joints[0] < 0 || joints[3] < 0) continue;
        const Vec3 knuckle = inside * _wpos(joints[0]);
        const Vec2 a = flat(knuckle);
        const float bone = length(_wpos(joints[1]) - _wpos(joints[0])), skin = radius + PADS[finger], far = length(a);
        if (far < 0.0001f) continue;
        const float along = (far * far + skin * skin - bone * bone) / (2 * far), aside = skin * skin - along * along;
        Vec2 best;
        float least = 1e9f;
        for (const float turn : {-1.0f, 1.0f}) {
            if (aside < 0) break;
            const Vec2 u = a / far, q = u * along + Vec2{-u.y, u.x} * (turn * std::sqrt(aside)), dir = unit(q - a);
            const float bends = std::atan2(dir.y * way, dir.x) * 180 / PI;
            if (bends > STRETCHED && bends < TOO_FAR && std::abs(bends - CURLS) < least) least = std::abs(bends - CURLS), best = q;
        }
        if (least > 1e8f) {                      // it doesn't reach: it stays as it is
            constexpr const char* NAMES[FINGERS] = {"Thumb", "Index", "Middle", "Ring", "Pinky"};
            weapon_contact_diagnostics.unreachable.push_back(std::string(side.name) + NAMES[finger]);
            continue;
        }
        _point(joints[0], joints[1], weapon * Vec3{best.x, best.y, knuckle.z} - _wpos(joints[0]));
        for (int j = 1; j < 3; ++j) {
            const Vec3 p = inside * _wpos(joints[j]);
            const float r = length(flat(p)), next = radius + PADS[finger] * (j == 1 ? 0.83f : 0.67f), part = length(_wpos(joints[j + 1]) - _wpos(joints[j]));
            const float opens = std::acos(std::clamp((r * r + next * next - part * part) / std::max(2 * r * next, 0.00001f), -1.0f, 1.0f));
            const float angle = std::atan2(p.y, p.x) + way * opens;
            _point(joints[j], joints[j + 1], weapon * Vec3{next * std::cos(angle), next * std::sin(angle), p.z} - _wpos(joints[j]));
        }
    }
    const int* const thumb = side.finger[THUMB];
    if (thumb[0] < 0 || thumb[3] < 0) return;
    _ik(thumb[0], thumb[1], thumb[2], weapon * Vec3{-radius - 0.01f, way * (radius + 0.012f), at + 0.05f}, weapon.basis.z * 0.2f - weapon.basis.x, 1);
    _point(thumb[2], thumb[3], weapon.basis.x);
}

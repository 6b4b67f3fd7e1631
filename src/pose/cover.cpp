// Out of the way of roofs and bullets: ducking through a car's door, and looking out from behind cover.
#include "characters/humanoid.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr float FEET_APART = 0.4f;               // m at most, in a door
constexpr float OVER = 0.16f, PAST = 0.1f;       // m that a gun keeps above the cover

}  // namespace

// Feet together on the sill, the left hand on the edge of the roof.
void PoseMod::_duck_through_door() {
    if (!door_duck || (sitting && sit_k > 0.45f)) return;
    const Basis body = _body();
    const Vec3 fw = unit(body.z), left = unit(body.x);
    if (_left.foot >= 0 && _right.foot >= 0) {
        const Vec3 l = _wpos(_left.foot), r = _wpos(_right.foot), middle = (l + r) * 0.5f;
        const float most = stance_max > 0.05f ? stance_max : FEET_APART, apart = length(r - l);
        const float k = apart > most ? most / apart : 1;
        const auto nearer = [&](Vec3 foot) { return Vec3{lerp(middle.x, foot.x, k), foot.y, lerp(middle.z, foot.z, k)}; };
        _ik(_left.up_leg, _left.leg, _left.foot, nearer(l), fw + left * 0.4f + UP * 0.15f, 1);
        _ik(_right.up_leg, _right.leg, _right.foot, nearer(r), fw - left * 0.4f + UP * 0.15f, 1);
    }
    if (somewhere(door_hand)) _ik(_left.arm, _left.fore, _left.hand, door_hand, -UP - left * 0.45f + fw * 0.2f, 1);
}

// He leans out, over the cover or past its side.
void PoseMod::_peek_from_cover() {
    const float k = std::clamp(peek_k, 0.0f, 1.0f);
    if (k < 0.02f || sitting || riding > 0 || swimming || _spine < 0) return;
    const Vec3 fw = unit(level(_body().z)), there = length(level(peek_dir)) < 0.05f ? fw : unit(level(peek_dir));
    if (peek_around) _point(_spine, _spine1, UP * (1 + 0.28f * k) + there * (0.7f * k) + fw * 0.12f, 0.95f * k);
    else _point(_spine, _spine1, UP * (1 + 0.18f * k) + there * (0.95f * k) + fw * 0.12f, 0.95f * k);
    _point(_spine1, _spine2, UP + there * (0.55f * k) + fw * 0.22f, 0.75f * k);
    _point(_neck, _head, UP + there * (0.28f * k) + fw * 0.35f, 0.65f * k);
}

// Nobody shoots into his own cover: both hands bring the gun above it.
void PoseMod::_gun_over_cover() {
    const float k = std::clamp(peek_k, 0.0f, 1.0f) * std::clamp(aim_w, 0.0f, 1.0f);
    Node* const item = held.get();
    if (k < 0.15f || !item || !item->visible || !_holds_gun() || peek_clear_y <= 0.1f) return;
    Transform gun = item->world_place();
    const float low = peek_clear_y + (peek_around ? PAST : OVER) - gun.origin.y;
    if (low <= 0) return;
    const Vec3 up = UP * (low * k), rt = unit(-_body().x), right = _wpos(_right.hand) + up, left = _wpos(_left.hand) + up;
    const Quat turns[] = {_turn_of(_right.hand), _turn_of(_left.hand)};
    _ik(_right.arm, _right.fore, _right.hand, right, -UP + rt * 0.55f, 1);
    _ik(_left.arm, _left.fore, _left.hand, left, -UP - rt * 0.55f, 1);
    _set_turn(_right.hand, turns[0]), _set_turn(_left.hand, turns[1]);
    gun.origin += up;
    item->set_world(gun);
}

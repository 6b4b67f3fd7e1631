// Whoever is hit gives way.
#include "characters/humanoid.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

namespace {

constexpr float LEANS = 8.5f * PI / 180;         // rad away from a heavy blow

}  // namespace

void PoseMod::_jerk() {
    if (jerk_t <= 0 || _spine1 < 0 || _neck < 0 || _hips < 0) return;
    const Vec3 column = unit(_wpos(_neck) - _wpos(_hips)), hinge = cross(column, length(jerk_away) < 0.05f ? UP : unit(jerk_away));
    const float k = std::sin(PI * jerk_t / JERKS_FOR);
    _turn(_spine1, hinge, LEANS * k);
    _turn(_neck, hinge, -LEANS * k);             // the head follows late
}

// The whole torso leans away from the blow and comes back while hit_k fades; the feet stay.
void PoseMod::_hit_lean_ik(float dt) {
    const bool gives_way = hit_k >= 0.03f && !sitting && riding <= 0 && !swimming;
    _hit_lean = approach(_hit_lean, gives_way ? std::min(hit_k, 1.0f) : 0, dt * 12);         // a few frames, not one
    if (_hit_lean < 0.01f || _spine < 0 || _neck < 0 || _hips < 0) return;

    const Basis body = _body();
    const Vec3 away = unit(length(level(hit_away)) < 0.05f ? level(-body.z) : level(hit_away)), hinge = cross(UP, away);
    const float lean = LEANS * _hit_lean;
    const Feet feet = _feet_capture();
    constexpr float SHARES[] = {0.22f, 0.4f, 0.25f, 0.13f};
    int i = 0;
    for (const int bone : {_hips, _spine, _spine1, _neck}) _turn(bone, hinge, lean * SHARES[i++]);

    // Whatever the clip does, the line from the hips to the neck leans just so far.
    const Vec3 column = unit(_wpos(_neck) - _wpos(_hips)), wanted = unit(unit(body.y) * std::cos(lean) + away * std::sin(lean));
    const Vec3 axis = cross(column, wanted);
    if (length(axis) > 0.005f) _turn(_hips, axis, angle(column, wanted) * _hit_lean);
    _feet_restore(feet);
}

// Whoever is hit gives way, but no clip breaks his neck.
#include "characters/humanoid.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"

#include "pose/directions.h"
#include "pose/pose_mod.h"

#include <algorithm>

namespace {

constexpr float LEANS = 8.5f * PI / 180;         // rad away from a heavy blow

// rad that spine and head may leave the way they were built; on the floor they may more
constexpr float SPINE_SWING = 12 * PI / 180, SPINE_FLOOR = 35 * PI / 180, SPINE_TWIST = 22 * PI / 180;
constexpr float HEAD_SWING = 12 * PI / 180, HEAD_FLOOR = 24 * PI / 180, HEAD_TWIST = 28 * PI / 180;
// A turn up to half a degree past its limit is left alone, so that rounding moves no bone. What
// lies further out goes back to the limit itself, not to the limit plus this.
constexpr float SLACK = 0.5f * PI / 180;

bool begins(std::string_view clip, std::initializer_list<std::string_view> words) {
    return std::any_of(words.begin(), words.end(), [&](std::string_view word) { return clip.starts_with(word); });
}
// Getting up is not in this list: _hit_owns and _hit_arms_ik ask for x_getup on their own.
bool struck(std::string_view clip) {
    return begins(clip, {"hit_", "x_hit", "mx_hit", "x_stagger", "x_stumble", "x_knockdown", "x_launch", "x_stun", "pistol_hit", "death_", "pistol_death"});
}
bool falls(std::string_view clip) { return begins(clip, {"x_knockdown", "x_stumble", "x_launch", "x_getup"}); }

// A quaternion and its negative are the same turn, so the sign of w is dropped and the result lies
// between 0 and PI. The min keeps a w that rounding has put above 1 from giving NaN.
float size_of(Quat turn) { return 2 * std::acos(std::min(1.0f, std::abs(turn.w))); }

}  // namespace

bool PoseMod::_hit_falls() const { return falls(hum->act_clip); }
// Not the same as falling: x_stumble counts as a fall but keeps the narrow limits of someone
// upright, while death_ is on the floor without counting as a fall.
bool PoseMod::_on_the_floor() const { return begins(hum->act_clip, {"x_knockdown", "x_launch", "death_", "x_getup"}); }

bool PoseMod::_hit_owns() const {
    if (sitting || riding > 0 || swimming) return false;
    return struck(hum->act_clip) || hum->act_clip.starts_with("x_getup") || hit_stun_t > 0 || hit_k > 0.03f || dazed;
}

void PoseMod::_jerk() {
    if (jerk_t <= 0 || _spine1 < 0 || _neck < 0 || _hips < 0) return;
    const Vec3 column = unit(_wpos(_neck) - _wpos(_hips)), hinge = cross(column, length(jerk_away) < 0.05f ? UP : unit(jerk_away));
    // Half a sine wave: k is 0 when jerk_t is 0 or JERKS_FOR and 1 halfway between, so the jerk
    // swells and dies away without a jump.
    const float k = std::sin(PI * jerk_t / JERKS_FOR);
    _turn(_spine1, hinge, LEANS * k);
    _turn(_neck, hinge, -LEANS * k);             // the head follows late
}

// The whole torso leans away from the blow and comes back while hit_k fades; the feet stay.
void PoseMod::_hit_lean_ik(float dt) {
    const bool gives_way = hit_k >= 0.03f && !sitting && riding <= 0 && !swimming;
    // This runs before the bones are checked. If he sits down in the middle of a lean, the target
    // becomes 0 and the lean fades instead of snapping.
    _hit_lean = approach(_hit_lean, gives_way ? std::min(hit_k, 1.0f) : 0, dt * 12);         // a few frames, not one
    if (_hit_lean < 0.01f || _spine < 0 || _neck < 0 || _hips < 0) return;

    const Basis body = _body();
    // A blow with no level direction pushes him backwards, as body.z is his front. A positive turn
    // about UP x away tips what is upright towards away.
    const Vec3 away = unit(length(level(hit_away)) < 0.05f ? level(-body.z) : level(hit_away)), hinge = cross(UP, away);
    const float lean = LEANS * _hit_lean;
    // Turning the hips carries the legs along, so the feet are noted before the first turn and put
    // back after the last.
    const Feet feet = _feet_capture();
    // In the order of the bones below. They add up to 1, and each bone carries those above it, so
    // at full lean the neck has all 8.5 degrees: 1.9 + 3.4 + 2.1 + 1.1.
    constexpr float SHARES[] = {0.22f, 0.4f, 0.25f, 0.13f};
    int i = 0;
    for (const int bone : {_hips, _spine, _spine1, _neck}) _turn(bone, hinge, lean * SHARES[i++]);

    // Whatever the clip does, the line from the hips to the neck leans just so far.
    const Vec3 column = unit(_wpos(_neck) - _wpos(_hips)), wanted = unit(unit(body.y) * std::cos(lean) + away * std::sin(lean));
    const Vec3 axis = cross(column, wanted);
    // The column is measured after the shares were dealt out, so the lean is not added twice. At
    // full _hit_lean the line is brought all the way to the wanted one; at half, by half the angle
    // that is left.
    if (length(axis) > 0.005f) _turn(_hips, axis, angle(column, wanted) * _hit_lean);
    _feet_restore(feet);
}

// Bends and twists back what has left its way of being built by more than that; the listed bones share the work.
void PoseMod::_bind_clamp(int parent, int child, int tip, float swing_most, float twist_most, std::initializer_list<int> bones) {
    if (parent < 0 || child < 0 || tip < 0) return;
    const Transform above_rest = _at_rest(parent), rest = _at_rest(child);
    // Where the child would point if all between it and the parent had stayed as built. The limits
    // thus hold for the sum over the bones between, not for each of them.
    const Quat built = _turn_of(parent) * inverse(quat(above_rest.basis)) * quat(rest.basis), own = _turn_of(child);
    const Vec3 axis = unit(inverse(quat(rest.basis)) * (_at_rest(tip).origin - rest.origin));
    if (axis == Vec3{}) return;
    const Quat off = unit(inverse(built) * own);
    const float along = dot(Vec3{off.x, off.y, off.z}, axis);
    // Splits off = swing * twist, with the twist about the child's own length. A half turn square
    // to that axis has no defined twist, so it counts as pure swing.
    const Quat twist = along == 0 && off.w == 0 ? Quat{} : unit(Quat{axis.x * along, axis.y * along, axis.z * along, off.w}), swing = unit(off * inverse(twist));
    const float bent = size_of(swing), turned = size_of(twist);
    if (bent <= swing_most + SLACK && turned <= twist_most + SLACK) return;
    // Goes only part of the way from no turn: 24 degrees with a limit of 12 gives slerp 0.5.
    const auto within = [](Quat turn, float size, float most) { return size > most ? slerp({}, turn, most / size) : turn; };
    const Quat back = unit(built * within(swing, bent, swing_most) * within(twist, turned, twist_most) * inverse(own));
    // Picks the sign that means the shorter way round, to agree with size_of, which ignores the
    // sign of w.
    const Vec3 half = Vec3{back.x, back.y, back.z} * (back.w < 0 ? -1.0f : 1.0f);
    if (length(half) < 0.002f) return;
    for (const int bone : bones) _rot_local(bone, unit(half), size_of(back) / float(bones.size()));
}

void PoseMod::_hit_neck_clamp() {
    static const bool off = run::env_set("T566_NONECK");
    if (off || _spine2 < 0 || _neck < 0 || _head < 0 || _head_top < 0) return;
    const bool floor = _on_the_floor();
    // The chest is measured from the hips across three bones, the head from the chest. On the
    // floor only the swing gets more room; the twist limits stay.
    if (_spine1 >= 0) _bind_clamp(_hips, _spine2, _neck, floor ? SPINE_FLOOR : SPINE_SWING, SPINE_TWIST, {_spine, _spine1, _spine2});
    _bind_clamp(_spine2, _head, _head_top, floor ? HEAD_FLOOR : HEAD_SWING, HEAD_TWIST, {_neck, _head});
}

// Arms that a clip flings out or up come closer to the chest, elbows bent.
void PoseMod::_hit_arms_ik() {
    static const bool off = run::env_set("T566_NOHITARMS"), told = run::env_set("T566_DBGARMS");
    const bool by_clip = struck(hum->act_clip) || hum->act_clip.starts_with("x_getup");
    if (off || _braced <= 0 || sitting || riding > 0 || swimming || _spine2 < 0 || _neck < 0 || (!by_clip && _holds_gun())) return;
    const Vec3 front = level(_body().z), up = unit(_wpos(_neck) - _wpos(_spine2));
    // Fades with the tilt of the chest: nothing at about 63 degrees from upright or more, full
    // strength from about 37 degrees.
    const float stands = smoothstep(0.45f, 0.8f, up.y);
    if (length(front) < 0.05f || stands <= 0) return;
    const Vec3 ahead = unit(without(unit(front), up));
    // The second round measures again and corrects only what the first has left.
    for (int again = 0; again < 2; ++again)
        for (const Side* side : {&_left, &_right}) {
            if (side->arm < 0 || side->hand < 0) continue;
            const Vec3 chest = _wpos(_spine2), shoulder = _wpos(side->arm), hand = _wpos(side->hand), aside = without(shoulder - chest, up);
            if (length(aside) < 0.01f) continue;
            const Vec3 out = unit(aside);
            const float wide = dot(hand - chest, out), high = dot(hand - shoulder, up);
            // The worse of too wide and too high counts. A hand 0.39 out gives 0.5, one 0.17 above
            // the shoulder gives 1.
            const float bad = stands * _braced * std::max(std::clamp((wide - 0.3f) / 0.18f, 0.0f, 1.0f), std::clamp((high + 0.05f) / 0.22f, 0.0f, 1.0f));
            if (told) say("T566ARM %s %s lat=%.2f high=%.2f upc=%.2f bad=%.2f", hum->act_clip.c_str(), side->name.data(), double(wide), double(high), double(up.y), double(bad));
            if (bad < 0.02f) continue;
            if (side->shoulder >= 0) _point(side->shoulder, side->arm, out - up * 0.12f, 0.7f * bad);
            _point(side->arm, side->fore, ahead * 0.35f - up * 0.8f + out * 0.12f, bad);
            const Vec3 upper = unit(_wpos(side->fore) - _wpos(side->arm)), inwards = without(ahead * 0.9f + up * 0.25f - out * 0.3f, upper);
            // The two parts are square to each other, so the forearm stands about 70 degrees off
            // the line of the upper arm.
            if (length(inwards) > 0.05f) _point(side->fore, side->hand, upper * 0.34f + unit(inwards) * 0.94f, 0.85f * bad);
            if (told) say("T566ARM2 f%lld %s lat_after=%.2f sh=%.2f", static_cast<long long>(scene::frames()), side->name.data(),
                          double(dot(_wpos(side->hand) - chest, out)), double(dot(_wpos(side->arm) - chest, out)));
        }
}

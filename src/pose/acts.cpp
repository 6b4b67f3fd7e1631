// What people do in the street: hands up, a smoke, a chat. The pose goes over whatever the clip shows, and things come
// into the hand that does it.
#include "characters/humanoid.h"

#include "pose/pose_mod.h"

#include <algorithm>

// Directions are (right, up, forward) of the body; `left` and `right` arms mirror each other where both do the same.
void PoseMod::_act_pose() {
    // With no act, or next to no weight, the clip stands as it is and the prop isn't placed
    // either.
    if (act_w <= 0.001f || act.empty()) return;
    const Basis body = _body();
    // body.x points to his left, hence the minus. The axes go into skeleton space once, so the
    // directions below hold whichever way he faces.
    const Vec3 R = _to_skel(-body.x), U = _to_skel(body.y), F = _to_skel(body.z);
    // act_ph shifts the clock, so two people with different values don't do the same act in step.
    const float w = act_w, p = t + act_ph;
    const auto skel = [&](Vec3 way) { return R * way.x + U * way.y + F * way.z; };
    const auto chest = [&](Vec3 way, float share) { _aim(_spine2, _neck, skel(way), share * w); };
    const auto head = [&](Vec3 way, float share) { _aim(_neck, _head, skel(way), share * w); };
    const auto arm = [&](const Side& side, Vec3 upper, Vec3 lower) {
        // From the shoulder outwards: turning the upper arm carries the forearm along, so the
        // forearm is aimed after it.
        _aim(side.arm, side.fore, skel(upper), w);
        _aim(side.fore, side.hand, skel(lower), w);
    };
    const auto arms = [&](Vec3 upper, Vec3 lower) {
        arm(_left, {-upper.x, upper.y, upper.z}, {-lower.x, lower.y, lower.z});
        arm(_right, upper, lower);
    };
    const auto legs = [&](Vec3 thigh, Vec3 shin, Vec3 foot, float share, float foot_share) {
        for (const Side* side : {&_left, &_right}) {
            // side->left is 1 on the left and -1 on the right, so a positive x spreads both legs
            // outwards.
            const auto own = [&](Vec3 way) { return skel({-way.x * side->left, way.y, way.z}); };
            _aim(side->up_leg, side->leg, own(thigh), share * w);
            _aim(side->leg, side->foot, own(shin), share * w);
            _aim(side->foot, side->toe, own(foot), foot_share * w);
        }
    };

    if (act == "hands_up") {
        chest({0, 1, 0.1f}, 0.6f);
        for (const Side* side : {&_left, &_right}) {
            const float s = -side->left;
            _aim(side->arm, side->fore, skel({0.78f * s, 0.06f, 0.42f}), w, -F);
            _aim(side->fore, side->hand, skel({-0.1f * s, 0.9f, 0.12f}), w, -F);
            _aim(side->hand, side->finger[MIDDLE][0], skel({0, 1, 0.08f}), 0.8f * w);
        }
        // The feet get no direction here, so their share has to stay 0.
        legs({0.07f, -1, 0.05f}, {0.03f, -1, -0.02f}, {}, 0.85f, 0);
        head({0.04f * std::sin(7 * p), 1, 0.2f}, 0.6f);
    } else if (act == "cower") {
        _rot_local(_hips, cross(U, F), 0.5f * w);            // from the hips, or he would sit on air
        _aim(_spine1, _spine2, skel({0, 0.6f, 0.8f}), 0.8f * w);
        chest({0, 0.3f, 1}, 0.8f);
        head({0, -0.4f, 1}, 1);
        arms({0.45f, 0.75f, 0.6f}, {-1, 0.25f, 0.2f});
        legs({0.18f, -0.5f, 0.85f}, {0, -1, -0.55f}, {0, -0.2f, 1}, 1, 0.7f);
    } else if (act == "smoke") {                 // 5 s from one pull to the next
        // Half a second up, one second at the mouth, half a second down: at 0.25 s lift is 0.5,
        // from 0.5 to 1.5 s it is 1, at 1.75 s 0.5 again. After 2 s the min is negative and the
        // clamp keeps the hand low.
        const float at = std::fmod(p, 5.0f), lift = std::clamp(std::min(at, 2 - at) / 0.5f, 0.0f, 1.0f);
        arm(_left, {-0.1f, -1, 0.3f}, {1, 0, 0.35f});
        arm(_right, lerp(Vec3{0.15f, -1, 0.35f}, Vec3{0.3f, -0.55f, 0.55f}, lift), lerp(Vec3{0.1f, 0.15f, 1}, Vec3{-0.6f, 0.8f, 0.25f}, lift));
        head({0, 1, 0.08f * lift}, 0.4f);
    } else if (act == "crossed") {
        arm(_left, {-0.15f, -1, 0.4f}, {1, 0.25f, 0.25f});
        arm(_right, {0.15f, -1, 0.45f}, {-1, 0.3f, 0.2f});
        head({0.12f * std::sin(0.4f * p), 1, 0}, 0.5f);
    } else if (act == "wave") {
        arm(_right, {0.45f, 0.85f, 0.2f}, {0.45f * std::sin(9 * p), 1, 0});
        head({0, 1, 0.1f}, 0.3f);
    } else if (act == "talk" || act == "argue") {
        const bool argues = act == "argue";
        // Both run between 0 and 1, but the left hand at 0.83 of the right one's pace, so they
        // drift in and out of step.
        const float pace = (argues ? 6.5f : 3.2f) * p, one = 0.5f + 0.5f * std::sin(pace), other = 0.5f + 0.5f * std::sin(0.83f * pace + 1.9f);
        arm(_right, {0.25f, -1, 0.35f + (argues ? 0.6f : 0.3f) * one}, {-0.15f, 0.2f + (argues ? 0.9f : 0.5f) * one, 1});
        // In plain talk the left hand joins in for about 5 s of every 12.6 s; otherwise it is left
        // to the clip.
        if (argues || std::sin(0.5f * p) > 0.3f)
            arm(_left, {-0.25f, -1, 0.3f + (argues ? 0.6f : 0.25f) * other}, {0.15f, 0.2f + (argues ? 0.8f : 0.4f) * other, 1});
        if (argues) {
            chest({0, 1, 0.25f}, 0.6f);
            head({0.1f * std::sin(5 * p), 1, 0.2f}, 0.6f);
        }
    } else if (act == "film") {
        arms({0.25f, -0.35f, 0.7f}, {-0.45f, 0.55f, 0.55f});
        head({0, 1, 0.15f}, 0.4f);
    } else if (act == "sit") {
        legs({0.12f, -0.05f, 1}, {0, -1, 0.12f}, {0, -0.15f, 1}, 1, 0.7f);
        arms({0.12f, -1, 0.35f}, {0, -0.35f, 1});
        chest({0, 1, -0.05f}, 0.4f);
    } else if (act == "lie") {                   // his back against the raised end, hands behind the head
        chest({0, 1, 0.5f}, 1);
        legs({0.07f, -1, 0}, {0, -1, 0}, {0, -0.7f, 0.7f}, 1, 0.7f);
        arms({0.8f, 0.5f, 0.35f}, {-1, 0.45f, -0.15f});
        head({0, 1, 0.75f}, 0.8f);
    } else if (act == "carry") {                 // with both hands, before his belly
        arms({0.15f, -1, 0.3f}, {-0.18f, 0.05f, 1});
        chest({0, 1, -0.08f}, 0.5f);
    } else if (act == "strum") {
        arm(_left, {-0.45f, -0.6f, 0.5f}, {-0.55f, 0.2f, 0.6f});
        arm(_right, {0.2f, -1, 0.35f}, {-0.85f, -0.3f - 0.25f * std::sin(10 * p), 0.3f});
        head({0.1f * std::sin(1.6f * p), 1, 0.15f}, 0.5f);
    }
    // Comes last because the prop is placed by where the hands have ended up.
    _place_act_prop();
}

// A guitar points its neck at the hand on it; a cigarette lies along the finger; what takes both hands is between them.
void PoseMod::_place_act_prop() {
    Node* const prop = act_prop.get();
    if (!prop || !prop->visible || _right.hand < 0) return;
    const Transform body = hum->world_place();
    if (act == "strum") {
        const Vec3 at = body * Vec3{-0.05f, 1.05f, 0.2f}, neck = unit(_wpos(_left.hand) - at), across = unit(cross(neck, unit(body.basis.z)));
        // What remains of forward once its part along the neck is gone, so the front looks ahead
        // however the neck tilts. The third axis becomes minus neck: for a neck along (1, 0, 0)
        // and forward (0, 0, 1), face is (0, 0, 1) and the third axis (-1, 0, 0).
        const Vec3 face = cross(neck, across) * -1;
        return prop->set_world({{across, face, cross(across, face)}, at});
    }
    if (act == "carry") {
        const Vec3 ahead = unit(level(body.basis.z));
        return prop->set_world({{cross(UP, ahead), UP, ahead}, (_wpos(_left.hand) + _wpos(_right.hand)) / 2 + ahead * 0.08f});
    }
    const Vec3 at = _wpos(_right.finger[INDEX][1] < 0 ? _right.hand : _right.finger[INDEX][1]), along = unit(at - _wpos(_right.hand));
    // Only the finger's heading counts: x is level, y straight up, and -z follows the finger over
    // the ground. A finger within about 18 degrees of vertical has hardly any heading and its
    // cross product with UP nears zero, so a fixed x steps in.
    const Vec3 x = std::abs(along.y) > 0.95f ? Vec3{1, 0, 0} : unit(cross(along, UP)), y = unit(UP - x * x.y);
    prop->set_world({{x, y, cross(x, y)}, at});
}

#include "studio/people/grip.h"

namespace {

// Where the weapon socket stands in the gun, and the gun's axes as the socket sees them.
constexpr Vec3 SOCKET_IN_GUN{0, -0.018f, -0.008f};

// The left hand in the gun's space: wrist, where the fingers point, where the palm looks.
struct Support { Vec3 wrist, fingers, palm; };
constexpr Support SUPPORT[] = {
    {{0.060f, -0.070f, -0.045f}, {-0.50f, 0.10f, 0.85f}, {-0.85f, 0.15f, -0.50f}},    // around the right fist
    {{0.062f, 0.020f, 0.195f}, {-0.72f, 0.30f, 0.62f}, {-0.45f, 0.85f, -0.20f}},      // the fore-end lies in it
    {{0.062f, 0.020f, 0.195f}, {-0.72f, 0.30f, 0.62f}, {-0.45f, 0.85f, -0.20f}},
};

}  // namespace

void hold_gun(Stance& stance, Hold hold, Vec3 at, Vec3 bore, Vec3 up) {
    const Vec3 z = unit(bore), x = unit(cross(up, z)), y = cross(z, x);
    const Transform gun{{x, y, z}, at};

    // The socket's +y is the bore, its +z the gun's top. The hand follows from where it carries the socket.
    const Transform socket{{-x, z, y}, gun * SOCKET_IN_GUN};
    const int bone = rig_bone("WeaponSocket"), hand = rig_bone("RightHand");
    const Transform in_hand{basis(rig_rest_turn(bone)), rig()[bone].at - rig()[hand].at};
    const Transform wrist = socket * inverse(in_hand);
    Stance::Arm& right = stance.arm[RIGHT];
    right.hand = wrist.origin;
    right.fingers = wrist.basis * Vec3{-1, 0, 0}, right.palm = wrist.basis * Vec3{0, -1, 0};
    right.elbow = {-0.75f, -1, -0.1f};
    right.fist = 0.82f, right.index = 0.75f;

    const Support& support = SUPPORT[int(hold)];
    Stance::Arm& left = stance.arm[LEFT];
    left.hand = gun * support.wrist;
    left.fingers = gun.basis * support.fingers, left.palm = gun.basis * support.palm;
    left.elbow = {0.65f, -1, 0};
    left.fist = hold == Hold::PISTOL ? 0.85f : 0.62f, left.index = 0;
}

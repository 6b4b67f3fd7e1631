#pragma once
#include "pose/gun_grips.h"
#include "pose/pose_mod.h"

inline constexpr float GUN_CONE = 0.3f;                      // rad that a gun may turn away from the chest
inline constexpr Vec3 PISTOL_SUPPORT{0.034f, -0.055f, -0.048f};      // the left wrist at a pistol, in its space

// What one frame of holding a gun works out, from the chest down to the fingers. In the world.
struct PoseMod::Hold {
    GunGrip grip;
    bool pistol, inspected, reloads;
    bool by_clip;                                // an aim clip has brought the arms up, and the hold only corrects it
    float aw = 0, rk = 0;                        // 0 to 1: aimed; tilted for a reload
    Vec3 target, way;                            // aimed at; from the neck to there
    Vec3 fw, rt;                                 // forward and right of the turned chest
    Vec3 right_elbow, left_elbow;                // from the shoulders to where the clip had them
    const Recoil* recoil = nullptr;
    float dt = 0;                                // s on the true clock
    bool first = false;                          // of this gun: it comes from nowhere
    enum Left { SUPPORTS, RELOADS, INSPECTS, CRADLES, HAS_ITS_OWN } left = SUPPORTS;     // what the left hand does
    Vec3 wrist, left_wrist;                      // the right one in the gun's space; the left one in the world
    Transform gun;
    float over = 0;                              // m that the arm was too short for it

    bool busy() const { return inspected || reloads; }
    Vec3 at(Vec3 in_gun) const { return gun * in_gun; }
    Vec3 along(Vec3 in_gun) const { return gun.basis * in_gun; }
};

// The gun's axes when its barrel lies along `way`, top up.
Basis gun_frame(Vec3 way, float bore_pitch);
Basis turned_about(const Basis& b, Vec3 axis, float angle);

#pragma once
#include "studio/people/field.h"
#include "studio/people/rig.h"

// The numbers that make one person another one. 0 is the plain man or 1 the usual size, unless said otherwise.
struct Face {
    float wide = 1, jaw = 1, chin = 1, cheeks = 1, brow = 1;
    float nose = 1, nose_long = 1, bridge = 0;   // bridge: 0.3 a hooked nose, -0.3 a snub one
    float lips = 1, mouth = 1, smile = 0;        // smile: 0.5 with closed lips, 1 shows teeth
    float eyes = 1, slant = 0;                   // slant: outer corners up, cm
    float full = 0;                              // 1: fleshy cheeks and a double chin
    float age = 0;                               // 1: sixty, with the furrows
};
struct Build {
    float woman = 0;                             // 1 a woman
    float belly = 0, muscle = 0;                 // 1: a barrel; a weight lifter
    float shoulders = 1, waist = 1, hips = 1, bust = 1, arms = 1, legs = 1, neck = 1;
    Face face;
};

// The pose in which people are sculpted: arms half down, feet apart, so that cloth can part.
const Pose& sculpting_pose();

// Flesh without clothes. Everything is symmetrical: `q` is a point of the left half.
class Figure {
public:
    explicit Figure(const Build& build);

    float skin(Vec3 p) const;
    float torso(Vec3 p) const;                   // trunk and neck, as skin has them
    float trunk(Vec3 p, float ease = 0) const;   // `ease`: m of room between skin and cloth
    float neck(Vec3 p, float ease = 0) const;
    float slope(Vec3 q, float ease = 0) const;   // from neck to shoulder
    float head(Vec3 p) const;
    float arm(Vec3 q, float ease = 0) const;     // shoulder to wrist
    float leg(Vec3 q, float ease = 0) const;     // hip to ankle
    float hand(Vec3 q) const;
    Vec2 fingers(Vec3 q) const;
    float foot(Vec3 q, float ease = 0) const;
    float smiles(float x) const { return 0.075f * build.face.smile * std::min(x * x, 7.0f); }    // cm that the mouth rises there
    Vec4 leg_section(float along) const;         // half width, half depth, middle across, middle z

    // Where along a limb a point is: 0 shoulder or hip, 1 elbow or knee, 2 wrist or ankle.
    float along_arm(Vec3 q) const, along_leg(Vec3 q) const;
    // From the middle between the eyes, in head centimetres: the space in which faces are made and painted.
    Vec3 in_face(Vec3 p) const { return (p - eyes) / cm; }
    Vec3 from_face(Vec3 p) const { return p * cm + eyes; }

    Build build;
    Vec3 shoulder, elbow, wrist, hip, knee, ankle;
    Vec3 eyes;
    float cm;                                    // m of one head centimetre
    float collar;                                // half as wide as the neck is where collars lie, with 1 cm of room
    Curve<4> trunk_rows;                         // y: half width, depth in front, behind, middle z
    static constexpr Vec3 EYE{3.15f, 0, 6.35f};  // the left eyeball, in face space
    float eyeball;                               // its radius

private:
    Curve<4> _upper_arm, _forearm, _thigh, _shin;    // along: half width, half depth, middle across, middle z
};

// The round of a limb from a to b, with sections out of a table.
float limb(Vec3 p, Vec3 a, Vec3 b, const Curve<4>& rows, float ease);

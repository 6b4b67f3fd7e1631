#pragma once
#include "studio/people/stance.h"

// How somebody walks or runs. The feet are right by construction: on the ground they move at exactly the walking speed.
// Times are parts of the cycle, angles degrees. Phase 0 is the left foot's contact.
struct Gait {
    const char* clip;
    float speed, cycle;          // m/s, s
    float stands;                // part of the cycle that each foot is on the ground; below 0.5 both fly in between
    float strike, push;          // toes up at contact; heel up when the foot leaves
    float lift;                  // m: of the foot on its way forward
    float bob, sway;             // m: hips up and down, and over the standing foot
    float twist, roll;           // hips about the upright axis, and down on the free side
    float lean;                  // trunk forward
    float swing, elbow;          // arms to and fro; bend of the elbow
    float crouch = 0;            // m: lower than the legs would need
    float apart = 0.085f;        // m: feet from the middle
    float heading = 0, turned = 0;    // way of the feet, and of the hips, to the left of where the chest faces
    bool backward = false;       // the same steps in reverse
};

// The stance at a phase from 0 to 1, with swinging arms. `hips_down` is how far the hips must sink to keep both feet.
Stance step_of(const Gait& gait, float phase, float hips_down);
float hips_down(const Gait& gait);

// The whole cycle as a clip. `dress` may change each stance: hands on a gun, a limp, a drink too many.
Clip clip_of(const Gait& gait, const std::function<void(Stance& stance, float phase)>& dress = {});

#pragma once
#include "studio/people/gait.h"
#include "studio/people/grip.h"

// The clip library by families. Clips named mx_ and zg_ get files of their own; all others live in the hero's model.
std::vector<Clip> gait_clips();          // clips_gaits.cpp      walks, runs, strafes, swimming
std::vector<Clip> idle_clips();          // clips_idles.cpp      standing about
std::vector<Clip> gun_clips();           // clips_guns.cpp       holds, aims, shots, throws
std::vector<Clip> strike_clips();        // clips_strikes.cpp    fists, feet, bats, blades, guards
std::vector<Clip> hurt_clips();          // clips_hurt.cpp       flinches, staggers, falls, deaths
std::vector<Clip> rise_clips();          // clips_rises.cpp      getting up
std::vector<Clip> stunt_clips();         // clips_stunts.cpp     rolls, flips, vaults, dodges

// The stances that families share.
Stance at_ease();                                        // weight on the right leg
Stance guard();                                          // fists up, left foot ahead
Stance on_back(), on_face();                             // lying; hips over the origin, head toward -z and +z
void breathe(Stance& stance, float time, float period, float strength = 1);

#pragma once
#include "studio/gltf.h"
#include "studio/people/rig.h"

// What the game relies on in people, clips and things. Whatever breaks a rule fails its recipe and is named.
void check_clip(const Clip& clip);                                   // lengths, contacts, ways, who lies and who stands
void check_course(const Clip& clip);                                 // what happens in between: course_rules.cpp
void check_loop(const Clip& clip);                                   // gaits and idles: loop_rules.cpp
void check_library(const std::vector<Clip>& clips);                  // none missing, and falls end as the rise after them begins
void check_body(const std::string& kind, const gltf::Model& model);  // skeleton, height, names of meshes
void check_fit(const std::string& kind);                             // clothes stay on, elbows and knees stay round: fit.cpp

// How far away a standing man may be to be met by a blow, and by anything else of whoever strikes: touch.cpp
struct Touch { float limb, rest; Vec3 at; };                         // m from body to body; where in the striker's space
Touch touch_of(const Clip& clip, float time, std::string_view limb, const Pose& stands);
void check_touch();

std::vector<std::string> looping_clips();                            // all that check_loop knows more of

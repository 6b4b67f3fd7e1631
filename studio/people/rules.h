#pragma once
#include "studio/gltf.h"

// What the game relies on in people, clips and things. Whatever breaks a rule fails its recipe and is named.
void check_clip(const Clip& clip);                                   // speeds, contacts, who lies and who stands
void check_clip_names(const std::vector<std::string>& names);        // none missing
void check_body(const std::string& kind, const gltf::Model& model);  // skeleton, height, names of meshes
void check_fit(const std::string& kind);                             // clothes stay on, elbows and knees stay round: fit.cpp

#include "studio/people/clips.h"

std::vector<Clip> stunt_clips() { return {}; }

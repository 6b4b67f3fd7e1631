#include "studio/people/clips.h"

std::vector<Clip> strike_clips() { return {}; }

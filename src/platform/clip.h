#pragma once
#include "platform/math.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// One recorded motion, as plain data: edit it, copy it with std::make_shared<Clip>(*clip).
struct Track {
    enum Kind { POSITION, ROTATION, SCALE } kind = ROTATION;
    std::string bone;                            // no path: a borrowed clip fits every body
    std::vector<float> times;                    // s, growing
    std::vector<Vec4> values;                    // ROTATION: quaternions
    bool steps = false;                          // each key holds until the next: a lamp, a shutter
    Vec4 at(float time) const;                   // before the first and after the last key: that key
};

struct Clip {
    std::string name, path;
    float length = 0;                            // s
    bool loops = false;
    std::vector<Track> tracks;
};

// All instances of a model share one of these: whoever edits a clip edits it for all.
using Clips = std::map<std::string, std::shared_ptr<Clip>, std::less<>>;

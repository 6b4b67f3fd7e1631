#pragma once
#include "platform/node.h"

// Blends clips into the pose of a skeleton.
// a tree of named parts, built once, then driven by their members
class Mixer : public Node { public:              // child of the skeleton that it moves, with that one's clips
    struct Point { Vec2 at; std::string clip; float length = 0; };               // stretched to that length; 0: its own
    struct Part {
        std::string name, clip;
        std::vector<Point> points;               // row, field
        Vec2 at;                                 // where between the points
        float amount = 0, rate = 1, fade_in = 0, fade_out = 0;                   // blend; pace; shot
        bool playing = false;                    // shot: read it
    };
    bool active = true, by_hand = false;         // by_hand: only advance() moves it
    Part* clip(std::string_view name, std::string_view clip);
    Part* row(std::string_view name, std::vector<Point> points, bool in_step);   // points along x
    Part* field(std::string_view name, std::vector<Point> points, bool in_step); // triangles between the points
    Part* pace(std::string_view name, Part* in);
    Part* blend(std::string_view name, Part* a, Part* b, bool in_step = false, std::vector<std::string> bones = {});
    Part* shot(std::string_view name, Part* under, Part* over);
    Part* choice(std::string_view name, std::vector<Part*> in);
    Part* part(std::string_view name) const;     // null without it
    void output(Part* last), advance(float dt);
    void seek(Part* clip, float time), fire(Part* shot), fade(Part* shot), cut(Part* shot), choose(Part* choice, int in, float fade);
};

#pragma once
#include "platform/node.h"

#include <memory>

// Blends clips into the pose of a skeleton: a tree of named parts, built once, then driven by their members.
// It is a child of the skeleton that it moves and plays that one's clips. A clip that is missing, or has no track for
// a bone, has no say there: the others share its weight.
class Mixer : public Node {
public:
    struct Point {
        Vec2 at;
        std::string clip;
        float length = 0;                        // s that a round takes, the clip is stretched to it; 0: its own
    };
    struct Part {
        std::string name;
        std::string clip;                        // clip: may be replaced at any time, as those of points
        std::vector<Point> points;               // row, field
        Vec2 at;                                 // row, field: where between the points
        float amount = 0;                        // blend: 0 is all a, 1 is all b
        float rate = 1;                          // pace
        float fade_in = 0, fade_out = 0;         // shot: s
        bool playing = false;                    // shot: read it

        virtual ~Part() = default;
    };
    bool active = true;
    bool by_hand = false;                        // only advance() moves it

    // `in_step` moves inputs of weight 0 on too, and the gaits of a row or field keep one phase: left feet meet left
    // feet. A point at the origin is no gait. Otherwise the time of an input stands while it has no weight.
    Part* clip(std::string_view name, std::string_view clip);
    Part* row(std::string_view name, std::vector<Point> points, bool in_step);       // points along x
    Part* field(std::string_view name, std::vector<Point> points, bool in_step);     // triangles between the points
    Part* pace(std::string_view name, Part* in);
    Part* blend(std::string_view name, Part* a, Part* b, bool in_step = false,
                std::vector<std::string> bones = {});                                // bones: all that b may touch
    Part* shot(std::string_view name, Part* under, Part* over);                      // `over` plays once when fired
    Part* choice(std::string_view name, std::vector<Part*> in);                      // the first, until another is chosen
    Part* part(std::string_view name) const;     // null without it
    void output(Part* last);

    void advance(float dt);                      // any time: far bodies save it up
    void seek(Part* clip, float time);           // a shot fired now begins there
    void fire(Part* shot), fade(Part* shot), cut(Part* shot);
    void choose(Part* choice, int in, float fade);       // from its beginning

protected:
    void _enlist() override;
    void _delist() override;

private:
    friend class Skeleton;
    void _lay_out(float dt);                     // moves the clips and writes their pose

    std::vector<std::unique_ptr<Part>> _parts;
    Part* _last = nullptr;
};

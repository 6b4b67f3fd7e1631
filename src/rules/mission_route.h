#pragma once
#include "platform/math.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

class World;

// The way along the streets to wherever the player should go: the gold line on his map. It is laid anew when he has left it
// or his goal has moved. Places are (x, z).
class MissionRoute {
public:
    using Line = std::vector<Vec2>;

    Line points;                                 // from where he was when it was laid to the goal; empty: there is no way
    const Line& update(const World& world, Vec2 origin, Vec2 goal);          // every frame; from where he is now
    Line trimmed(Vec2 origin) const;             // what is left of it from there
    void clear();                                // the next goal gets its line at once

    static Line build(const World& world, Vec2 origin, Vec2 goal);
    static Line smooth(const Line& line);

    // A place on the street: the edge, how far along it, and how far from where it was looked for.
    struct Anchor {
        int edge = -1;
        Vec2 p;
        float d = 0, off = 0;                    // m; m²
        explicit operator bool() const { return edge >= 0; }
    };
    static Anchor _anchor(const World& world, Vec2 point);
    static bool _visible(const World& world, Vec2 a, Vec2 b);                // one could walk or drive straight there
    static Vec2 _point_at(const Line& line, float far);
    static Line _slice(const Line& line, float begin, float end);            // backwards when it ends before it begins
    static float poly_len(const Line& line);

    // The crossings to which it leads to drive straight on from there, up to the first one so many metres away. Empty: that is no street.
    struct Crossing { int node; float far; };    // m
    static std::vector<Crossing> straight_on(const World& world, Vec2 here, Vec2 ahead, float reach);

    // All ways out of a junction, for courses that should run smoothly: sharp turns cost, and nobody turns round.
    using State = std::pair<int, int>;           // a junction, and the edge by which it was reached
    struct Search { std::map<State, float> cost; std::map<State, State> prev; std::map<int, State> best; };
    static Search node_route(const World& world, int start, float turn_pen = 70);

private:
    Line _shown;
    int64_t _last_ms = -10000;
    Vec2 _origin{1e9f, 1e9f}, _goal{1e9f, 1e9f};
};

#pragma once
#include "frontend/hud_pen.h"

#include <functional>
#include <string>
#include <string_view>

struct Texture;

// The round map. Made anew for every picture; places in the world are (x, z).
struct HudMap {
    const HudPen& pen;
    Vec2 player;
    float look = 0;                              // rad: the camera's horizontal way
    Vec2 middle = Vec2{150 * pen.s, pen.screen.y - 150 * pen.s};
    float radius = 110 * pen.s, pixels = radius / 95;        // it shows 95 m in every direction

    Vec2 on_map(Vec2 place) const;
    bool shows(Vec2 at, float margin) const { return length(at - middle) <= radius - margin * pen.s; }
    Vec2 pinned(Vec2 at, float margin) const;    // far away: at the rim, in its direction

    void ground(const Texture& city) const;
    void icon(Vec2 place, std::string_view kind) const;
    void cash(Vec2 place) const;
    void way(const std::vector<Vec2>& line, Color color, float width, float dash = 0) const;
    void target(Vec2 place) const, checkpoint(Vec2 place) const;          // where he goes now; where he will go after that
    void rival(Vec2 place, Color paint) const;    // somebody to watch, even beyond the rim
    void name(Vec2 place, std::string_view name) const;
    void ring(Vec2 place, float metres, Color color, float width) const;
    void rim() const, north() const, arrow(float heading) const;
};

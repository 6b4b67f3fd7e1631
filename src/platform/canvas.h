#pragma once
#include "platform/math.h"

#include <string_view>
#include <vector>

struct Font;
struct Texture;

// Flat drawing, in the order of the calls.
// in call order, edges smoothed; canvas units = pixels / view::ui_scale
enum class Align { LEFT, CENTER, RIGHT };
class Canvas { public:
    void polygon(const std::vector<Vec2>& points, Color color);
    void polygon(const std::vector<Vec2>& points, const std::vector<Vec2>& uv, const Texture& picture, Color tint = {});
    void line(const std::vector<Vec2>& points, Color color, float width, bool closed = false, float dash = 0);
    void rect(Rect area, Color color, float radius = 0), frame(Rect area, Color color, float width, float radius = 0);
    void disc(Vec2 at, float radius, Color color), picture(const Texture& picture, Rect area, Color tint = {});
    void arc(Vec2 at, float radius, float width, Color color, float from = 0, float to = 6.2832f);     // whole: a ring
    void text(Vec2 baseline, std::string_view text, const Font& font, int size, Color color, int outline = 0,
              Align align = Align::LEFT, float width = 0);                       // outline: that alone, so many pixels wide
};

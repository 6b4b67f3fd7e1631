#pragma once
#include "platform/math.h"

#include <cstdint>
#include <string_view>
#include <vector>

struct Drawing;
struct Font;
struct Texture;

enum class Align { LEFT, CENTER, RIGHT };

// Flat drawing, in the order of the calls, with smooth edges. Measures are canvas units (pixels / view::ui_scale), counted
// from the upper left corner of the control that draws. Upright rectangles and text fall on whole pixels, so that they stay crisp.
class Canvas {
public:
    Canvas(Drawing& into, float pixels_per_unit);

    void polygon(const std::vector<Vec2>& points, Color color);
    void polygon(const std::vector<Vec2>& points, const std::vector<Vec2>& uv, const Texture& picture, Color tint = {});
    void line(const std::vector<Vec2>& points, Color color, float width, bool closed = false, float dash = 0);
    void rect(Rect area, Color color, float radius = 0);
    void gradient(Rect area, const std::vector<Color>& colors, bool down = false);     // evenly spaced, to the right
    void frame(Rect area, Color color, float width, float radius = 0);           // within the area, at least a pixel wide
    void frame(Rect area, Color color, const Edges& widths, float radius = 0);   // 0: no edge on that side; round ones have one width, the largest
    void disc(Vec2 at, float radius, Color color);
    void arc(Vec2 at, float radius, float width, Color color, float from = 0, float to = 2 * PI);   // from +x on, clockwise
    void halo(Rect area, Color color, float size, float radius = 0);             // a soft glow around the area
    void picture(const Texture& picture, Rect area, Color tint = {});
    void picture(const Texture& picture, Rect area, Rect part, Color tint);      // part: of the picture, 0 to 1

    // `outline` draws that alone: a line so wide along the edges of the letters, half of it outside.
    // With a width the text is aligned within it, else at `baseline`.
    void text(Vec2 baseline, std::string_view text, const Font& font, int size, Color color, int outline = 0,
              Align align = Align::LEFT, float width = 0);

private:
    using Points = std::vector<Vec2>;
    void _use(const Texture* picture, bool plain = false);
    void _use_plain(Vec2 size);                  // of the area to fill, in pixels
    uint32_t _vertex(Vec2 at, uint32_t color);
    uint32_t _vertex(Vec2 at, Vec2 uv, uint32_t color);
    void _triangle(uint32_t a, uint32_t b, uint32_t c);
    void _quad(Vec2 low, Vec2 high, Vec2 uv_low, Vec2 uv_high, uint32_t color);
    void _fill(Points points, const Points* uv, Color color);
    void _stroke(const Points& points, Color color, float width, bool closed);
    Points _rounded(Rect pixels, float radius) const;
    Rect _on_pixels(Rect area) const;

    Drawing& _into;
    float _scale;
};

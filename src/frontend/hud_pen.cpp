/*
 * Builds the shared shapes of the HUD out of plain canvas calls, dark layers first and bright ones
 * over them. Places and lengths arrive in canvas units, while the size of letters arrives in units
 * that are multiplied by `s` here; so a measured width fits the drawn text only if both calls get
 * the same units and the same font. Nothing is kept between calls but one environment switch.
 */
#include "frontend/hud_pen.h"

#include "platform/run.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr float SLANT = 0.45f;                   // of a bar's height: as the letters of the logo lean
constexpr float STAR_WAIST = 0.45f;

// Only the upper edge moves right by `slant`, so the shape reaches that far beyond the rectangle's
// right side.
std::vector<Vec2> leaning(Rect a, float slant) {
    return {a.at + Vec2{slant, 0}, a.at + Vec2{a.size.x + slant, 0}, a.at + a.size, a.at + Vec2{0, a.size.y}};
}

}  // namespace

// The clamp lets callers pass a remaining time as it is: 3 stays at full alpha, 0.4 shows at 40 %.
Color faded(Color color, float k) { return {color.r, color.g, color.b, color.a * std::clamp(k, 0.0f, 1.0f)}; }

float HudPen::width(std::string_view text, float units, const Font* font) const { return (font ? font : bold)->width(text, size(units)); }

// Dark edges and a shadow, both thicker under large letters.
void HudPen::text(Vec2 at, std::string_view text, float units, Color color, Align align, float width, const Font* font, bool outlined) const {
    if (!font) font = bold;
    const int size = this->size(units);
    // Static: asked at the first call, and the answer holds for the rest of the run.
    static const bool plain_capitals = run::env_set("T566_OLDCAP");
    const bool large = size >= 40 && !plain_capitals;
    // Size 48 gives a shadow 3 away and an edge of 9 / 2 = 4, size 30 gives 2 and 4, size 20 gives
    // 1 and 2.
    const int off = large ? int(std::lround(float(size) / 16)) : size >= 26 ? 2 : 1, edge = !outlined ? 0 : large ? off * 3 / 2 : off * 2;
    const Color shade = large ? Color{0.07f, 0, 0.12f, 0.85f * color.a} : Color{0, 0, 0, 0.7f * color.a};
    at = {std::round(at.x), std::round(at.y)};
    const Vec2 below = at + Vec2{float(off), float(off)};
    if (large && edge) canvas.text(below, text, *font, size, shade, edge, align, width);
    canvas.text(below, text, *font, size, shade, 0, align, width);
    if (edge) canvas.text(at, text, *font, size, {INK.r, INK.g, INK.b, color.a}, edge, align, width);
    canvas.text(at, text, *font, size, color, 0, align, width);
}

void HudPen::band(float top, float height, float half, Color color, float centre) const {
    if (centre < 0) centre = screen.x / 2;
    // `clear` keeps the colour and loses only its alpha, so the ends don't run into another tint.
    const Color clear = faded(color, 0), soft = faded(color, 0.55f);
    canvas.gradient({{centre - half, top}, {half * 2, height}}, {clear, soft, color, color, color, soft, clear});
}

void HudPen::neon(Vec2 from, float length, float k, bool both_ways) const {
    const std::vector<Color> line = both_ways
        ? std::vector<Color>{faded(PINK, 0), faded(PINK, k), faded(lerp(PINK, CYAN, 0.5f), k), faded(CYAN, k), faded(CYAN, 0)}
        : std::vector<Color>{faded(PINK, k), faded(lerp(PINK, CYAN, 0.35f), k), faded(lerp(PINK, CYAN, 0.7f), k), faded(CYAN, k), faded(CYAN, 0.5f * k), faded(CYAN, 0)};
    std::vector<Color> glow = line;
    for (Color& c : glow) c.a *= 0.22f;
    canvas.gradient({from - Vec2{0, 5 * s}, {length, 12 * s}}, glow);
    // At least one canvas unit thick, however small `s` gets.
    canvas.gradient({from, {length, std::max(2.5f * s, 1.0f)}}, line);
}

void HudPen::bar(Rect area, float part, float was, Color color, int notches) const {
    // `part` comes first, as it is the lower bound of `was`: 0.5 and 0.3 become 0.5 and 0.5, and
    // the strip of what was lost stays empty.
    part = std::clamp(part, 0.0f, 1.0f), was = std::clamp(was, part, 1.0f);
    const float slant = area.size.y * SLANT, edge = 2 * s;
    const Rect ground{area.at - Vec2{edge, edge}, area.size + Vec2{edge, edge} * 2};
    canvas.polygon(leaning(ground, ground.size.y * SLANT), {INK.r, INK.g, INK.b, 0.78f});
    const auto fill = [&](float from, float to, float top, float bottom, Color c) {      // parts of the bar
        if (to <= from) return;
        // `leaning` leaves the lower edge in place, so it is moved here. With a slant of 10, the
        // strip from 0.08 to 0.46 has its lower edge at 5.4 and its upper one at 5.4 + 3.8 = 9.2,
        // on the slope of the whole bar.
        const Vec2 at = area.at + Vec2{area.size.x * from + slant * (1 - bottom), area.size.y * top};
        canvas.polygon(leaning({at, {area.size.x * (to - from), area.size.y * (bottom - top)}}, slant * (bottom - top)), c);
    };
    fill(0, 1, 0, 1, faded(color, 0.16f));       // the empty part still tells which bar it is
    fill(part, was, 0, 1, {1, 0.93f, 0.85f, 0.9f});
    fill(0, part, 0, 1, lerp(color, INK, 0.22f));
    fill(0, part, 0.08f, 0.46f, lerp(color, WHITE, 0.30f));
    for (int k = 1; k < notches; ++k) {
        const float x = area.size.x * float(k) / float(notches);
        canvas.line({area.at + Vec2{x + slant, 0}, area.at + Vec2{x, area.size.y}}, {INK.r, INK.g, INK.b, 0.6f}, 1.5f * s);
    }
}

// Cut like a badge: one side of each ray lies in the light.
void HudPen::star(Vec2 middle, float radius, Color fill, Color edge, bool lit) const {
    std::vector<Vec2> points;
    for (int k = 0; k < 10; ++k) {
        // Ten points, 36° apart and beginning at the top: the even ones are tips, the odd ones lie
        // at the waist.
        const float angle = float(k) * PI / 5, r = radius * (k % 2 ? STAR_WAIST : 1);
        points.push_back(middle + Vec2{std::sin(angle), -std::cos(angle)} * r);
    }
    if (lit) {
        canvas.halo({middle - Vec2{radius, radius} * 0.4f, Vec2{radius, radius} * 0.8f}, faded(fill, 0.4f), radius * 1.1f, radius * 0.4f);
        // Drawn before the fill, which then covers the inner half of the line.
        canvas.line(points, {INK.r, INK.g, INK.b, 0.9f}, 5 * s, true);
    }
    canvas.polygon(points, fill);
    // Centre, tip and the next inner point make one half of a ray; `k + 1` ends at 9, so no index
    // has to wrap.
    if (lit)
        for (size_t k = 0; k < 10; k += 2) canvas.polygon({middle, points[k], points[k + 1]}, lerp(fill, {0.75f, 0.2f, 0.1f}, 0.42f));
    else canvas.line(points, edge, 1.6f * s, true);
}

void HudPen::tick(Vec2 from, Vec2 to, Color color, float width) const {
    canvas.line({from, to}, {0, 0, 0, 0.55f * color.a}, width * 2);
    canvas.line({from, to}, color, width);
}

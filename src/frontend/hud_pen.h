#pragma once
#include "platform/canvas.h"
#include "platform/font.h"

#include <algorithm>
#include <string_view>

// With what every piece of the HUD is drawn, so that all of them look like one thing: letters that can be read on white
// sand, dark ground under them, slanted bars, a neon line. Places are canvas units; `s` is a 900th of the height of the screen,
// or less where that is too narrow for it.
struct HudPen {
    Canvas& canvas;
    Vec2 screen;
    float now = 0;                               // s of the clock, for what blinks
    const Font *bold, *plain, *title;
    float s = unit_of(screen);

    static constexpr Color WHITE{1, 1, 1}, GOLD{1, 0.8f, 0.25f}, PINK{1, 0.25f, 0.65f}, CYAN{0.2f, 0.95f, 1}, INK{0.04f, 0, 0.06f};

    static float unit_of(Vec2 screen) { return std::min(screen.y / 900, screen.x / 960); }
    int size(float units) const { return std::max(int(units * s), 6); }
    float width(std::string_view text, float units, const Font* font = nullptr) const;
    void text(Vec2 at, std::string_view text, float units, Color color, Align align = Align::LEFT, float width = 0,
              const Font* font = nullptr, bool outlined = true) const;       // right without a width: ends at `at`

    void band(float top, float height, float half, Color color, float centre = -1) const;         // dark in its middle, clear at its ends; -1: of the screen
    void neon(Vec2 from, float length, float k = 1, bool both_ways = false) const;       // pink to cyan to nothing
    void bar(Rect area, float part, float was, Color color, int notches = 0) const;      // was: what it held a moment ago
    void star(Vec2 middle, float radius, Color fill, Color edge, bool lit) const;
    void tick(Vec2 from, Vec2 to, Color color, float width) const;
};

Color faded(Color color, float k);

// Titles and large figures: wide and with thick stems for the title, narrow and heavy for display.
#include "studio/studio.h"
#include "studio/type/font_file.h"
#include "studio/type/recipes.h"
#include "studio/type/strokes.h"

#include "platform/glyphs.h"

#include <algorithm>
#include <map>

namespace {

//                        wide   tall   stem   arm    round slant  side
constexpr Pen TITLE{      0.50f, 0.64f, 0.17f, 0.065f, 0.5f, 0.12f, 0.035f};
constexpr Pen DISPLAY{    0.235f, 0.68f, 0.12f, 0.10f, 0.34f, 0.0f, 0.032f};

// Leaves out corners that lie on the line between others.
void simplify(const Outline& from, size_t a, size_t b, float most, Outline& to) {
    size_t far = a;
    float worst = most;
    const Vec2 way = unit(from[b % from.size()] - from[a]);
    for (size_t k = a + 1; k < b; ++k) {
        const Vec2 off = from[k] - from[a];
        const float aside = length(way) > 0.5f ? std::abs(off.x * way.y - off.y * way.x) : length(off);
        if (aside > worst) worst = aside, far = k;
    }
    if (far == a) return to.push_back(from[a]);
    simplify(from, a, far, most, to);
    simplify(from, far, b, most, to);
}

// The line along which the letter ends, found on a grid.
std::vector<Outline> trace(const Shape& shape, const Pen& pen, float wide) {
    constexpr float STEP = 1 / 180.0f, SMOOTH = 0.0009f;
    constexpr int BLOCK = 6;                             // the grid is looked at closely only where a block may hold an edge
    const Vec2 corner{-0.2f, -0.25f};
    const int across = int((wide + 0.45f) / STEP / BLOCK + 1) * BLOCK, up = int((pen.tall + pen.arm + 0.45f) / STEP / BLOCK + 1) * BLOCK;
    std::vector<float> field(size_t((across + 1) * (up + 1)), 1.0f);
    const auto at = [&](int x, int y) -> float& { return field[size_t(y * (across + 1) + x)]; };
    for (int y = 0; y < up; y += BLOCK)
        for (int x = 0; x < across; x += BLOCK) {
            const float middle = outside(shape, corner + Vec2{float(x) + BLOCK / 2.0f, float(y) + BLOCK / 2.0f} * STEP, pen);
            const bool clear = std::abs(middle) > 0.8f * BLOCK * STEP;
            for (int v = y; v < y + BLOCK; ++v)
                for (int u = x; u < x + BLOCK; ++u) {
                    const float d = clear ? middle : outside(shape, corner + Vec2{float(u), float(v)} * STEP, pen);
                    at(u, v) = std::abs(d) < 1e-6f ? 1e-6f : d;
                }
        }

    // Each cell that the edge crosses holds a piece of it, from one side of the cell to another, the letter to its right.
    using Side = std::pair<int, int>;                    // the grid point below or left of it, and whether it runs up
    std::map<Side, Side> next;
    const auto side = [&](int x, int y, bool runs_up) { return Side{y * (across + 1) + x, runs_up}; };
    for (int y = 0; y < up; ++y)
        for (int x = 0; x < across; ++x) {
            const float f[4] = {at(x, y), at(x + 1, y), at(x + 1, y + 1), at(x, y + 1)};
            const Side sides[4] = {side(x, y, false), side(x + 1, y, true), side(x, y + 1, false), side(x, y, true)};
            for (int k = 0; k < 4; ++k) {                // round the cell against the clock: in where it enters the letter
                if (!(f[k] > 0 && f[(k + 1) % 4] < 0)) continue;
                int out = (k + 1) % 4;
                while (!(f[out] < 0 && f[(out + 1) % 4] > 0)) out = (out + 1) % 4;
                next[sides[out]] = sides[k];
            }
        }
    std::vector<Outline> outlines;
    while (!next.empty()) {
        Outline way, outline;
        for (auto here = next.begin(); here != next.end();) {
            const auto [point, runs_up] = here->first;
            const int x = point % (across + 1), y = point / (across + 1);
            const float a = at(x, y), b = runs_up ? at(x, y + 1) : at(x + 1, y), part = a / (a - b);
            const Vec2 p = corner + Vec2{float(x) + (runs_up ? 0 : part), float(y) + (runs_up ? part : 0)} * STEP;
            way.push_back({p.x + p.y * pen.slant, p.y});
            const Side then = here->second;
            next.erase(here);
            here = next.find(then);
        }
        if (way.size() < 8) continue;                    // a speck where strokes meet
        simplify(way, 0, way.size() / 2, SMOOTH, outline);
        simplify(way, way.size() / 2, way.size(), SMOOTH, outline);
        outlines.push_back(outline);
    }
    return outlines;
}

void make(Shelf& shelf, const char* path, const Pen& pen) {
    std::vector<Letter> letters;
    const float aside = pen.side + pen.stem / 2;
    for (const Strokes& drawn : all_strokes()) {
        Letter letter;
        for (std::string_view names = drawn.letter; !names.empty();) letter.codes.push_back(next_letter(names));
        const float wide = width_of(drawn, pen);
        letter.advance = wide + 2 * aside;
        letter.outlines = trace(shape_of(drawn, pen), pen, wide);
        for (Outline& outline : letter.outlines)
            for (Vec2& p : outline) p.x += aside - pen.slant * pen.tall / 2;
        must(!letter.outlines.empty(), "%s: the letter %s is empty", path, drawn.letter);
        letters.push_back(letter);
    }
    letters.insert(letters.begin(), letters[14]);        // an O stands for what is missing
    letters.front().codes = {0};
    letters.push_back({{U' ', U'\u00A0'}, pen.wide * 0.45f + pen.stem * 0.5f, {}});
    shelf.put(path, font_file(letters, {pen.side * 1.2f, 0.14f, 0.005f}, 0.86f, 0.24f));
}

}  // namespace

void stroke_fonts(OrderBook& book) {
    book.add({"type/title", {}, [](Shelf& shelf) { make(shelf, "assets/fonts/title.ttf", TITLE); }});
    book.add({"type/display", {}, [](Shelf& shelf) { make(shelf, "assets/fonts/display.ttf", DISPLAY); }});
}

/*
 * Draws through Canvas into a fresh Drawing and checks the triangles as plain data, so no picture
 * has to be rendered. The first test compares the area covered with figures worked out by hand,
 * the second counts runs, and the third looks at where the outer letters of a text lie. The tests
 * with text need the font file at the path they name.
 */
#include "platform/canvas.h"

#include "platform/drawing.h"
#include "platform/font.h"
#include "platform/image.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// How many pixels are covered, pale ones in part. What lies double counts double.
float covered(const Drawing& drawing) {
    // The area of each triangle is weighted by the mean alpha of its corners, which is exact for
    // alpha that changes evenly across it. A triangle with two full corners and a clear one counts
    // two thirds. The way round doesn't matter.
    float sum = 0;
    for (size_t k = 0; k + 2 < drawing.indices.size(); k += 3) {
        const auto& a = drawing.vertices[drawing.indices[k]];
        const auto& b = drawing.vertices[drawing.indices[k + 1]];
        const auto& c = drawing.vertices[drawing.indices[k + 2]];
        const Vec2 ab = b.at - a.at, ac = c.at - a.at;
        const float strength = float((a.color >> 24) + (b.color >> 24) + (c.color >> 24)) / (3 * 255);
        sum += std::abs(ab.x * ac.y - ab.y * ac.x) / 2 * strength;
    }
    return sum;
}

TEST(Canvas, FormsCoverTheirArea) {
    const std::vector<Vec2> square{{10, 10}, {50, 10}, {50, 50}, {10, 50}}, corner{{0, 0}, {60, 0}, {60, 20}, {20, 20}, {20, 60}, {0, 60}};
    std::vector<Vec2> star;
    // Ten triangles around the middle, each 100 * 45 * sin(36 degrees) / 2, make the 13225
    // expected below.
    for (int k = 0; k < 10; ++k) star.push_back(Vec2{std::sin(float(k) * PI / 5), std::cos(float(k) * PI / 5)} * (k % 2 ? 45.0f : 100.0f));
    const Color white;
    // `area` is the exact figure in pixels and `off` what smooth edges and corners may add or
    // take. The hollow corner is 60 * 20 + 20 * 40 = 2000, the round rectangle 5000 less the 86
    // its corners lack, and the gradient half of 5000, its mean alpha. The frame is 2 * 200 + 2 *
    // 92 = 584, which only holds if its corners aren't covered twice. The line there and back
    // counts both ways, hence 800.
    struct { const char* what; std::function<void(Canvas&)> draw; float area, off; } const CASES[] = {
        {"a square", [&](Canvas& c) { c.polygon(square, white); }, 1600, 2},
        {"the same, the other way round", [&](Canvas& c) { c.polygon({square.rbegin(), square.rend()}, white); }, 1600, 2},
        {"a hollow corner", [&](Canvas& c) { c.polygon(corner, white); }, 2000, 3},
        {"a star", [&](Canvas& c) { c.polygon(star, white); }, 13225, 60},
        {"a point given twice", [&](Canvas& c) { c.polygon({{0, 0}, {40, 0}, {40, 0}, {40, 40}, {0, 40}, {0, 0}}, white); }, 1600, 2},
        {"a disc", [&](Canvas& c) { c.disc({100, 100}, 50, white); }, 7854, 30},
        {"a round rectangle", [&](Canvas& c) { c.rect({{0, 0}, {100, 50}}, white, 10); }, 4914, 10},
        {"a gradient", [&](Canvas& c) { c.gradient({{0, 0}, {100, 50}}, {{1, 1, 1, 0}, white, {1, 1, 1, 0}}); }, 2500, 5},
        {"a frame", [&](Canvas& c) { c.frame({{0, 0}, {100, 50}}, white, 2); }, 584, 0.1f},
        {"an edge thinner than a pixel", [&](Canvas& c) { c.frame({{0, 0}, {100, 50}}, white, Edges{4, 0, 0.4f, 0}); }, 250, 0.1f},
        {"a line with a corner", [&](Canvas& c) { c.line({{0, 0}, {100, 0}, {100, 50}}, white, 4); }, 600, 8},
        {"a line thinner than a pixel", [&](Canvas& c) { c.line({{0, 0}, {100, 0}}, white, 0.5f); }, 50, 1},
        {"a line there and back", [&](Canvas& c) { c.line({{0, 0}, {100, 0}, {0, 1}}, white, 4); }, 800, 10},
        {"dashes", [&](Canvas& c) { c.line({{0, 0}, {100, 0}}, white, 4, false, 10); }, 200, 3},
        {"a closed line", [&](Canvas& c) { c.line(square, white, 4, true); }, 640, 5},
        {"a ring", [&](Canvas& c) { c.arc({100, 100}, 50, 4, white); }, 1257, 10},
        {"a quarter of it", [&](Canvas& c) { c.arc({100, 100}, 50, 4, white, 0, PI / 2); }, 314, 5},
        {"nothing", [&](Canvas& c) { c.polygon({{1, 1}, {1, 1}}, white), c.line({{5, 5}}, white, 3), c.disc({0, 0}, 0, white); }, 0, 0.5f},
    };
    for (const auto& c : CASES) {
        Drawing drawing;
        // One pixel per unit, so the figures above are pixels as they stand.
        Canvas canvas(drawing, 1);
        c.draw(canvas);
        EXPECT_NEAR(covered(drawing), c.area, c.off) << c.what;
    }
}

TEST(Canvas, SmallFormsAndTextShareOneCall) {
    const auto picture = texture(Image(4, 4));
    Drawing drawing;
    Canvas canvas(drawing, 1.5f);
    // The discs measure 15 by 15 pixels, far too small for a plain run, so switching between them
    // and text must not open a new one.
    for (int k = 0; k < 20; ++k) {
        canvas.disc({20, 20}, 5, {});
        canvas.text({10, 40}, "HEALTH", *Font::load("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"), 16, {});
    }
    EXPECT_EQ(drawing.runs.size(), 1u);
    // The first picture opens a second run, and the next joins it because it uses the same
    // texture.
    canvas.picture(*picture, {{0, 0}, {10, 10}});
    canvas.picture(*picture, {{20, 0}, {10, 10}});
    EXPECT_EQ(drawing.runs.size(), 2u);
    EXPECT_EQ(drawing.runs[1].picture, picture);
}

TEST(Canvas, TextIsAlignedToItsBaseline) {
    const Font& sans = *Font::load("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
    // `from` and `to` are the left and right ends of a text about 16 pixels wide. In a width of
    // 60, 44 are to spare, so the middle one starts 22 further right.
    struct { const char* what; Align align; float width, from, to; } const CASES[] = {
        {"from here on", Align::LEFT, 0, 100, 116},
        {"up to here", Align::RIGHT, 0, 84, 100},
        {"in the middle of a width", Align::CENTER, 60, 122, 138},
        {"at the right end of a width", Align::RIGHT, 60, 144, 160},
    };
    for (const auto& c : CASES) {
        Drawing drawing;
        Canvas canvas(drawing, 1);
        canvas.text({100, 50}, "HI", sans, 15, {}, 0, c.align, c.width);
        // Four vertices for each of two letters. It must hold before the sixth is read.
        ASSERT_EQ(drawing.vertices.size(), 8u);
        EXPECT_NEAR(drawing.vertices.front().at.x, c.from, 2) << c.what;
        // Vertex 5 is the upper right corner of the second letter, as _quad goes clockwise from
        // the upper left. Two pixels of tolerance leave room for the blank beside the letters.
        EXPECT_NEAR(drawing.vertices[5].at.x, c.to, 2) << c.what;
    }
}

}  // namespace

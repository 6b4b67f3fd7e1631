/*
 * Checks pictures by single pixels: through files and back, across edges, after resizing and drawn
 * from SVG text. Exact colours are asked for where bytes must survive, and a tolerance is given
 * where JPEG or rounding gets in the way.
 */
#include "platform/image.h"

#include <cstdio>
#include <filesystem>
#include <gtest/gtest.h>

TEST(Image, ComesBackFromItsFile) {
    const std::string folder = std::filesystem::temp_directory_path() / "tolvgame-image-test";
    Image image(40, 30, {1, 0.5f, 0, 1});
    image.fill({{10, 10}, {5, 5}}, {0, 0, 1, 1});
    // The folder "new" isn't there yet, so saving has to make it.
    ASSERT_TRUE(image.save(folder + "/new/solid.png"));
    ASSERT_TRUE(image.save(folder + "/new/photo.jpg", 0.95f));
    // One pixel that isn't solid makes the PNG carry alpha, while the earlier one was written
    // without.
    image.set(3, 4, {0.2f, 0.4f, 0.6f, 0.2f});
    ASSERT_TRUE(image.save(folder + "/new/clear.png"));

    const Image solid = load_image(folder + "/new/solid.png"), photo = load_image(folder + "/new/photo.jpg"), clear = load_image(folder + "/new/clear.png");
    EXPECT_EQ(solid.width(), 40);
    EXPECT_EQ(solid.height(), 30);
    EXPECT_EQ(solid.at(12, 12), (Color{0, 0, 1, 1}));
    EXPECT_NEAR(photo.at(30, 20).g, 0.5f, 0.03f);
    // Compared with the picture in memory, whose colours are already rounded to bytes.
    EXPECT_EQ(clear.at(3, 4), image.at(3, 4));
    std::filesystem::remove_all(folder);
}

TEST(Image, PutsAndCutsAcrossTheEdge) {
    Image ground(4, 4, {0, 0, 0, 1});
    // At y = -3 only the last row of white lands, in row 0, and x = 2 leaves columns 2 and 3.
    ground.put(Image(4, 4, {1, 1, 1, 0.5f}), 2, -3);
    EXPECT_NEAR(ground.at(2, 0).r, 0.5f, 0.01f);
    EXPECT_EQ(ground.at(2, 0).a, 1);
    EXPECT_EQ(ground.at(2, 1).r, 0);
    // Pixel (0, 1) of the part is (2, 0) of the ground; (3, 1) would be (5, 0), outside.
    const Image part = ground.cut({{2, -1}, {4, 4}});
    EXPECT_NEAR(part.at(0, 1).r, 0.5f, 0.01f);
    EXPECT_EQ(part.at(3, 1).a, 0) << "beyond the edge";
}

TEST(Image, ResizingKeepsColoursAndEdges) {
    Image half(64, 64, {1, 0, 0, 1});
    half.fill({{32, 0}, {32, 64}}, {0, 1, 0, 0});                         // see-through green must never show
    for (const bool sharp : {true, false})
        for (const int size : {16, 17, 200}) {
            const Image out = half.resized(size, size, sharp);
            EXPECT_EQ(out.at(1, size / 2), (Color{1, 0, 0, 1})) << size;
            EXPECT_EQ(out.at(size - 2, 1).a, 0) << size;
            for (int x = 0; x < size; ++x) EXPECT_EQ(out.at(x, 5).g, 0) << size << " at " << x;
        }
}

TEST(Svg, FillsAndStrokes) {
    // 40 units of size over a viewBox of 20, times the scale 2, make 4 pixels a unit.
    const Image icon = draw_svg(R"(<svg width="40" height="40" viewBox="0 0 20 20">
        <rect x="2" y="2" width="16" height="6" rx="2" fill="#f00" stroke="#00f" stroke-width="1"/>
        <path d="M2 12h6v6H2zM4 14v2h2v-2z" fill="#0f0"/>
        <circle cx="14" cy="15" r="3" fill="white"/>
        <line x1="10" y1="0" x2="10" y2="20" stroke="#123456" stroke-width="0.5"/></svg>)", 2);
    ASSERT_EQ(icon.width(), 80);
    // Points are in pixels: (20, 8) is (5, 2) in the drawing, on the rect's upper edge, where the
    // stroke covers rows 6 to 9.
    struct { const char* what; int x, y; Color color; } const CASES[] = {
        {"inside the rect", 20, 20, {1, 0, 0, 1}}, {"its edge", 20, 8, {0, 0, 1, 1}}, {"outside its round corner", 6, 6, {0, 0, 0, 0}},
        {"path", 12, 52, {0, 1, 0, 1}}, {"hole that turns the other way", 20, 60, {0, 0, 0, 0}}, {"circle", 56, 60, {1, 1, 1, 1}},
        {"beside the circle", 56, 74, {0, 0, 0, 0}}, {"line", 40, 40, {0x12 / 255.0f, 0x34 / 255.0f, 0x56 / 255.0f, 1}},
    };
    for (const auto& c : CASES) EXPECT_EQ(icon.at(c.x, c.y), c.color) << c.what;
}

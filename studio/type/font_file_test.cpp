/*
 * Builds a small font from plain outlines, writes it to a temporary file, loads it back and checks
 * the height and the widths of text set at size 100.
 */
#include "studio/type/font_file.h"

#include "platform/files.h"
#include "platform/font.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

TEST(FontFile, ReadsBackWithCloserPairsWhereLettersLean) {
    const Outline bar{{0.04f, 0}, {0.04f, 0.7f}, {0.56f, 0.7f}, {0.56f, 0}};
    const Outline roof{{0, 0}, {0.3f, 0.7f}, {0.6f, 0}}, valley{{0, 0.7f}, {0.6f, 0.7f}, {0.3f, 0}};
    const std::vector<Letter> letters{{{0}, 0.6f, {bar}}, {{'H', 'h'}, 0.6f, {bar}}, {{'A'}, 0.6f, {roof}}, {{'V'}, 0.6f, {valley}},
                                      {{U'\U0001F3C1'}, 0.9f, {bar}}, {{' '}, 0.3f, {}}};
    const std::string path = (std::filesystem::temp_directory_path() / "letters_of_the_test.ttf").string();
    files::write(path, font_file(letters, {0.02f, 0.2f, 0.01f}, 0.8f, 0.2f));
    const Font& font = *Font::load(path);
    std::filesystem::remove(path);

    EXPECT_NEAR(font.height(100), 100, 0.1f);
    // Three letters of 0.6 and a space of 0.3 make 2.1 times the size; pairs of H are the measure
    // and stay put.
    EXPECT_NEAR(font.width("Hh H", 100), 210, 0.1f);
    EXPECT_NEAR(font.width("\xF0\x9F\x8F\x81", 100), 90, 0.1f);
    EXPECT_NEAR(font.width("HA", 100), 120, 6);
    EXPECT_NEAR(font.width("AV", 100), 112, 1);
}

}  // namespace

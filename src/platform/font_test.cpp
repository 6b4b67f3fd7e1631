/*
 * Checks fonts from measuring to pixels: widths and kerning, line breaks, UTF-8 decoding, damaged
 * files, and the sharpness of small type. Most tests use one system font, which load() reads once
 * and then hands out again. The last two go through the glyph picture, which all letters share and
 * which begins afresh when it is full.
 */
#include "platform/font.h"

#include "platform/files.h"
#include "platform/font_face.h"
#include "platform/glyphs.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

const Font& sans() { return *Font::load("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"); }

TEST(Font, MeasuresWithKerning) {
    EXPECT_NEAR(sans().width("Calvessa", 16), 71.2f, 0.1f);
    EXPECT_NEAR(sans().width("Calvessa", 32), 142.4f, 0.1f);
    // Kerning must bring the two at least 3 pixels closer at this size.
    EXPECT_LT(sans().width("AV", 100), sans().width("A", 100) + sans().width("V", 100) - 3);
}

TEST(Font, BreaksLinesBetweenWords) {
    struct { const char* text; float width; std::vector<std::string> lines; } const CASES[] = {
        {"one two three", 1000, {"one two three"}},
        {"one two three", 70, {"one two", "three"}},
        {"a\n\nb", 1000, {"a", "", "b"}},
        {"", 100, {""}},
        {"Donaudampfschiff fährt", 75, {"Donauda", "mpfschiff", "fährt"}},
    };
    for (const auto& c : CASES) EXPECT_EQ(lines_of(c.text, sans(), 16, c.width), c.lines) << c.text;
}

// What the game's texts and signs use beyond ASCII.
TEST(Font, TheGamesOwnFontsHaveAllItsLetters) {
    const std::filesystem::path folder = "assets/fonts";
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << "the studio has made no fonts yet";
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        if (file.path().extension() != ".ttf") continue;
        for (std::string_view letters = "•·°–—…→▲◎▶○△▸✦🏁"; !letters.empty();) {
            const char32_t letter = next_letter(letters);
            EXPECT_FALSE(font_face::outlines(*Font::load(file.path().string()), letter, 0.1f).empty())
                << file.path() << " lacks U+" << std::hex << uint32_t(letter);
        }
    }
}

TEST(Font, ReadsUtf8AndSurvivesRubbish) {
    struct { const char* text; std::u32string letters; } const CASES[] = {
        {"aé→\xF0\x9F\x8F\x81", U"aé→\U0001F3C1"},
        {"\xC3", U"\uFFFD"},                             // cut off in mid-letter
        {"\xE2\x86z", U"\uFFFDz"},
        {"\x80\xFFz", U"\uFFFD\uFFFDz"},
    };
    for (const auto& c : CASES) {
        std::u32string letters;
        // next_letter takes what it has read off the front of rest; the loop ends only because it
        // moves on even at broken bytes.
        for (std::string_view rest = c.text; !rest.empty();) letters += next_letter(rest);
        EXPECT_EQ(letters, c.letters);
    }
}

TEST(Font, AGarbledFileGivesBoxes) {
    std::string file = files::read("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf").value_or("");
    // Makes sure the system font was there, since an empty file would give boxes as well and prove
    // nothing.
    ASSERT_GT(file.size(), 100000u);
    for (size_t at = 3000; at < file.size(); at += 5000) file[at] = char(~file[at]);
    const std::string path = testing::TempDir() + "garbled.ttf";
    ASSERT_TRUE(files::write(path, file));
    // Two boxes of 0.6 of the size each: 2 * 0.6 * 10 = 12.
    EXPECT_NEAR(Font::load(path)->width("ab", 10), 12, 0.01f);
    files::remove(path);
}

TEST(Font, SmallTypeStandsOnWholeRows) {
    // The top and the bottom row of an H are as dark as the rows between them, whatever its size.
    for (int size = 9; size <= 24; ++size) {
        const glyphs::Glyph h = glyphs::glyph(sans(), 'H', float(size), 0);
        const auto darkest = [&](int row) {
            int most = 0;
            for (int x = 0; x < h.width; ++x) most = std::max<int>(most, glyphs::picture()[size_t(h.y + row) * glyphs::size() + h.x + x]);
            return most;
        };
        EXPECT_GT(darkest(0), 0.9f * darkest(2)) << size;
        // Rows count from the letter's top, and top is negative above the baseline. With a top of
        // -12, row 11 is the last one above the baseline and row 12 the first below.
        EXPECT_GT(darkest(-h.top - 1), 0.9f * darkest(2)) << size;
        EXPECT_EQ(darkest(-h.top), 0) << size;           // nothing below the baseline
    }
}

TEST(Font, AFullPictureOfLettersStartsAnew) {
    const int age = glyphs::age();
    glyphs::Glyph last;
    // Ever larger letters fill the picture until its age changes. The limit on the size ends the
    // loop if that never happens, and the next check then fails.
    for (int size = 100; size < 400 && glyphs::age() == age; ++size) last = glyphs::glyph(sans(), 'W', float(size), 0);
    EXPECT_NE(glyphs::age(), age);
    EXPECT_GT(last.width, 0);
    EXPECT_LE(last.x + last.width, glyphs::size());
    // The white texel must be there again after the fresh start.
    const int white = int(glyphs::WHITE.y) * glyphs::size() + int(glyphs::WHITE.x);
    EXPECT_EQ(glyphs::picture()[size_t(white)], 255);
}

}  // namespace

/*
 * Checks playback of films that the test encodes itself, so the right answer is known beforehand.
 * Each frame's grey is its number times a fixed step, which lets one pixel read back from the
 * texture tell which frame is on show. Both tests write the film to the same path, open it on a
 * fresh stage and then let time pass.
 */
#include "platform/film.h"
#include "platform/film_writer.h"
#include "platform/files.h"
#include "platform/stage.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

const std::string PATH = std::filesystem::temp_directory_path() / "tolvgame-film-test/film.ogv";

// Ten frames a second, each one grey, lighter from one to the next.
std::string made_film(int frames) {
    FilmWriter film(50, 40, 10);
    for (int k = 0; k < frames; ++k) {
        const float grey = float(20 * k) / 219;
        film.add(Image(50, 40, {grey, grey, grey, 1}), k + 1 == frames);
    }
    return film.file;
}

// Which of the frames is seen.
int shown(const Film& film) { return int(film.picture->read().at(25, 20).r * 255 / (20 * 255 / 219.0f) + 0.5f); }

}  // namespace

TEST(Film, ShowsTheFrameThatIsDue) {
    files::write(PATH, made_film(8));
    Stage stage;
    auto* const film = stage.top()->add<Film>();
    stage.frame();
    ASSERT_TRUE(film->open(PATH));
    EXPECT_EQ(film->picture->size, (Vec2{50, 40}));
    const auto texture = film->picture;
    // The seconds add up from row to row: 0.05, 0.15, 0.35, 0.55, 0.75, then 0.85, which is 0.05
    // into the second round of a film of 0.8 seconds. Each sum falls in the middle of a frame, so
    // rounding can't tip it over.
    struct { const char* when; float seconds; int frame; } const CASES[] = {
        {"opened", 0, 0}, {"before the next", 0.05f, 0}, {"the next", 0.1f, 1}, {"a slow frame skips some", 0.2f, 3},
        {"nearly at the end", 0.2f, 5}, {"last", 0.2f, 7}, {"from the end to the start", 0.1f, 0}, {"and on", 0.2f, 2},
    };
    for (const auto& c : CASES) {
        if (c.seconds > 0) stage.frame(c.seconds);
        EXPECT_EQ(shown(*film), c.frame) << c.when;
    }
    EXPECT_EQ(film->picture, texture) << "materials keep it";

    film->loops = false;
    stage.frame(0.2f, 10);
    EXPECT_FALSE(film->playing);
    EXPECT_EQ(shown(*film), 7) << "the last one stays";
}

TEST(Film, BrokenFilesDoNoHarm) {
    const std::string whole = made_film(8);
    std::string garbled = whole;
    // Ogg pages carry a checksum, so a single changed byte is enough to spoil a page.
    for (size_t i = 3000; i < garbled.size(); i += 50) garbled[i] ^= 0x5a;
    struct { const char* what; std::string bytes; bool opens; } const CASES[] = {
        {"empty", "", false}, {"a text", "This is no film.", false}, {"only the beginning of its head", whole.substr(0, 500), false},
        {"cut off", whole.substr(0, whole.size() - 30), true}, {"garbled", garbled, false},
    };
    for (const auto& c : CASES) {
        files::write(PATH, c.bytes);
        Stage stage;
        auto* const film = stage.top()->add<Film>();
        EXPECT_EQ(film->open(PATH), c.opens) << c.what;
        stage.frame(0.2f, 20);
    }
}

/*
 * Tests how the settings are read, clamped, saved and reset, with a real file in a folder made for
 * this process. The settings are static, so each test goes through start_with(), which sets the
 * command line, puts a prepared file in place and drops what is in memory. A later forget() stands
 * for a restart: what get_v() gives after it has come from the file. Many expected numbers are
 * those of the settings table, so a change of a range or a preset there must be followed here.
 */
#include "core/settings.h"

#include "platform/files.h"
#include "platform/run.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

// No test of this program may touch what the player himself has saved.
struct OwnFolder {
    // The process id keeps test programs that run at the same time out of each other's files.
    const std::filesystem::path path = std::filesystem::temp_directory_path() / ("tolvgame-tests-" + std::to_string(getpid()));
    // Runs while the globals are built, thus before the first test asks for a user path.
    OwnFolder() { setenv("TOLVGAME_USER", path.c_str(), 1); }
    ~OwnFolder() {
        // With an error code remove_all() reports a failure instead of throwing, which would end
        // the program from within a destructor.
        std::error_code none;
        std::filesystem::remove_all(path, none);
    }
} const own_folder;

// The order counts: the old file goes before the new one is written, and forget() comes last so
// that nothing read earlier survives. An empty text leaves no file at all, as on a first start.
void start_with(const std::string& file, std::vector<std::string> words = {}) {
    words.insert(words.begin(), "tolvgame");
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    run::start(int(pointers.size()), pointers.data());
    files::remove("user:settings.cfg");
    if (!file.empty()) files::write("user:settings.cfg", file);
    Settings::forget();
}

}  // namespace

TEST(Settings, NonsenseInTheFileLeavesWhatIsReadable) {
    start_with("[gfx]\nfov = 75\ntraffic = \"many\"\nshadow_dist = 99999\ncharacter = -3\nlater = 5\n[video]\nfilter = 2\n");
    // The file has no preset, so traffic falls back to High on a desktop, 100; shadow_dist stops
    // at its upper end, 400, and character at its lower, 0. The filter counts although it stands
    // under another section.
    EXPECT_EQ(Settings::get_v("fov"), 75);
    EXPECT_EQ(Settings::get_v("traffic"), 100) << "the default";
    EXPECT_EQ(Settings::get_v("shadow_dist"), 400) << "clamped";
    EXPECT_EQ(Settings::get_v("character"), 0);
    EXPECT_EQ(Settings::get_v("filter"), 2);
    Settings::set_v("gamma", 110);
    const std::string text = files::read("user:settings.cfg").value();
    EXPECT_NE(text.find("later = 5"), text.npos) << "keys of other versions stay";
    Settings::forget();
    EXPECT_EQ(Settings::get_v("gamma"), 110) << "was saved at once";
}

TEST(Settings, BrokenLinesCostNoOthers) {
    start_with("\x01\xFF\x80 $$$\n[gfx\nfov = 50\n[gfx]\nfov = 72\nshadows = {\n===\nvsync\ngamma = 90\n");
    EXPECT_EQ(Settings::get_v("fov"), 72);
    EXPECT_EQ(Settings::get_v("gamma"), 90);
    // An opening brace is no number, so High's value for a desktop stands.
    EXPECT_EQ(Settings::get_v("shadows"), 3) << "the default";
}

TEST(Settings, AFailedSaveIsToldAndLosesNothing) {
    start_with("[gfx]\nfov = 75\n");
    const std::filesystem::path folder = std::getenv("TOLVGAME_USER"), aside = folder.string() + "-aside";
    std::filesystem::rename(folder, aside);
    // A plain file now has the folder's name, so a path below it can't be opened whatever the
    // user's rights are.
    std::ofstream(folder) << "no folder";            // not even root can write into it
    testing::internal::CaptureStderr();
    Settings::set_v("fov", 80);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("The settings could not be saved."), std::string::npos);
    EXPECT_FALSE(Settings::saved);
    EXPECT_EQ(Settings::get_v("fov"), 80) << "counts for this run";
    std::filesystem::remove(folder);
    std::filesystem::rename(aside, folder);
    // Saving another key must write the fov of 80 as well, which so far was only in memory.
    Settings::set_v("gamma", 90);
    EXPECT_TRUE(Settings::saved);
    Settings::forget();
    EXPECT_EQ(Settings::get_v("fov"), 80) << "the next save makes up for it";
}

TEST(Settings, APresetOfThisRunAloneStaysOutOfTheFile) {
    start_with("[gfx]\npreset = 3\n");
    Settings::set_v("preset", 3);
    // Low draws at 60 and Ultra at 130, so the draw distance tells which preset is in force.
    // Saving the fov afterwards must not carry the 0 into the file.
    Settings::take_preset(0);                        // the picture stuttered
    EXPECT_EQ(Settings::get_v("draw"), 60);
    Settings::set_v("fov", 80);
    Settings::forget();
    EXPECT_EQ(Settings::get_v("preset"), 3);
    EXPECT_EQ(Settings::get_v("draw"), 130);
    EXPECT_EQ(Settings::get_v("fov"), 80);

    Settings::take_preset(0);
    Settings::reset();
    Settings::forget();
    EXPECT_EQ(Settings::get_v("preset"), 2) << "nor does it come back after a reset";
}

TEST(Settings, WhatMovesIsSavedOnceItRestsOrTheProgramEnds) {
    start_with("[gfx]\nfov = 60\n");
    const auto in_file = [](const char* line) { return files::read("user:settings.cfg").value_or("").find(line) != std::string::npos; };
    {
        // The stage has a scope of its own because its end plays the end of the program: the 70
        // set last gets no frame and must be written all the same.
        Stage stage;
        for (const int fov : {61, 62, 63}) {
            Settings::set_soon("fov", float(fov));
            stage.frame(1 / 60.0f, 10);
            EXPECT_TRUE(in_file("fov = 60")) << "still moving";
        }
        stage.frame(1 / 60.0f, 40);
        EXPECT_TRUE(in_file("fov = 63"));
        Settings::set_soon("fov", 70);
    }
    EXPECT_TRUE(in_file("fov = 70"));
}

TEST(Settings, PresetsFollowTheMachine) {
    struct { const char* profile; std::vector<std::string> words; float preset, draw, medium_draw; } const CASES[] = {
        {"desktop", {}, 2, 100, 80},
        {"Android", {"--android"}, 1, 55, 55},
    };
    for (const auto& c : CASES) {
        start_with("", c.words);
        EXPECT_EQ(Settings::get_v("preset"), c.preset) << c.profile;
        EXPECT_EQ(Settings::get_v("draw"), c.draw) << c.profile;
        Settings::set_v("preset", 1);
        EXPECT_EQ(Settings::get_v("draw"), c.medium_draw) << c.profile;
        // 30 is in range but is neither the 60 of Medium on a desktop nor the 45 on Android, so no
        // longer fits the preset.
        Settings::set_v("veg", 30);
        EXPECT_EQ(Settings::get_v("preset"), 4) << "a single change makes it Custom";
        EXPECT_EQ(Settings::get_v("draw"), c.medium_draw) << "and leaves the others";
    }
    // Takes the Android word back, or the tests that follow would run with that profile.
    start_with("");
}

// Captures check themselves; these three go through most of the harness, a fight and the touch controls.
#include "core/game.h"
#include "core/settings.h"

#include "platform/files.h"
#include "platform/image.h"
#include "platform/main.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

int take(const char* name, const char* how, const std::string& folder = "captures") {
    std::string words[] = {"test", how, "--size=640x360", "--film=60", "--nomusic", "--q=0", std::string("--shot=") + name, "--frames=all",
                           "--outdir=" + std::string(std::getenv("TMPDIR") ? std::getenv("TMPDIR") : "/tmp") + "/" + folder};
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    // The settings are applied before the game is made; the comma keeps that order. The pointers
    // lead into `words`, which has to live until play returns.
    return play(int(pointers.size()), pointers.data(), [] { return Settings::apply_global(), std::make_unique<Game>(); });
}

TEST(CaptureDeathTest, AViewIsSavedAndShowsTheStreet) {
    const std::string path = std::string(std::getenv("TMPDIR") ? std::getenv("TMPDIR") : "/tmp") + "/captures/hotel.png";
    // The child writes the picture and the parent reads it, so one left by an earlier run would
    // hide a failure.
    files::remove(path);
    EXPECT_EXIT(std::_Exit(take("hotel", "--headless")), testing::ExitedWithCode(0), "");
    EXPECT_EQ(load_image(path).width(), 640);
    // Takes the picture just saved as its folder, so it relies on the run above.
    EXPECT_EXIT(std::_Exit(take("hotel", "--headless", "captures/hotel.png")), testing::ExitedWithCode(1), "") << "a picture is no folder";
}

TEST(CaptureDeathTest, AFightEndsInItsMoment) { EXPECT_EXIT(std::_Exit(take("tb_finisher", "--blind")), testing::ExitedWithCode(0), ""); }
TEST(CaptureDeathTest, ThumbsWalkLookShootAndDrive) { EXPECT_EXIT(std::_Exit(take("touchtest", "--blind")), testing::ExitedWithCode(0), ""); }
// Where nothing is drawn, no picture can fail to be saved, so the 1 has to come from an
// expectation.
TEST(CaptureDeathTest, WhatIsWrongFailsTheRun) { EXPECT_EXIT(std::_Exit(take("shop_Nowhere", "--blind")), testing::ExitedWithCode(1), ""); }

}  // namespace

#include "game/whole_program.h"

#include "platform/files.h"

#include <gtest/gtest.h>

#include <unistd.h>

// The whole program drives the sedan, and its figure is the one that the tyres alone give in driving_test.cpp.
TEST(TestDriveDeathTest, TellsHowFastTheSedanIs) {
    if (!files::exists("data/qk/layout.json")) GTEST_SKIP() << "the studio has made no city yet";
    const auto drives = [] {
        dup2(STDERR_FILENO, STDOUT_FILENO);      // only there the test can read it
        return run_program({"--cartest"}, [] { return std::make_unique<Game>(); });
    };
    EXPECT_EXIT(std::_Exit(drives()), testing::ExitedWithCode(0), "CARTEST done sedan .*0-80kmh=3\\.9");
}

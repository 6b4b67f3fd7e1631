// What a busy street may take of a machine without a graphics card, counted: times depend on what else it does.
#include "diagnostics/busy_street.h"

#include "core/game.h"

#include "platform/counters.h"
#include "platform/main.h"
#include "platform/scene.h"
#include "platform/task.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

namespace {

struct Street : Node {
    Game* game = nullptr;

    void entered() override {
        game = add<Game>("Game");
        count();
    }
    // Waits for the start, since make_busy works on a running game. The crowd of 60 comes before
    // that of 20, so the second round depends on make_busy reducing what the first one left.
    Task count() {
        while (!game->started) co_await next_frame();
        int wrong = 0;
        for (const auto& [people, draws, triangles] : {std::array{60, 600, 185000}, {20, 450, 150000}}) {
            make_busy(*game, people);
            co_await drawn(20);
            const Counters& now = counters();
            std::fprintf(stderr, "%d people: %d of %d draws, %d of %d triangles\n", people, now.draws, draws, now.triangles, triangles);
            // Each round over a limit adds one, and the sum becomes the exit code. A limit itself
            // still passes: 600 draws with 60 people are fine, 601 are not.
            wrong += now.draws > draws || now.triangles > triangles;
        }
        scene::quit(wrong);
    }
};

int look() {
    std::string words[] = {"test", "--headless", "--size=640x360", "--film=60", "--nomusic", "--q=0", "--shot=street", "--frames=100000"};
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    return play(int(pointers.size()), pointers.data(), [] { return std::make_unique<Street>(); });
}

// The game runs in the child process of a death test; _Exit hands its code over without running
// static destructors.
TEST(BusyStreetDeathTest, TakesFewDrawsAndTriangles) { EXPECT_EXIT(std::_Exit(look()), testing::ExitedWithCode(0), ""); }

}  // namespace

// The whole program, as somebody starts it from the command line.
#include "platform/main.h"

#include "platform/camera.h"
#include "platform/control.h"
#include "platform/input.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <gtest/gtest.h>

namespace {

// Filled by the scene while play() runs and read after it returns, so it lies outside the scene.
struct Seen { std::string lines; Image picture = Image(); int status = 0; };
Seen seen;

// A box tumbles by chance and by all clocks of the game, and somebody clicks on a button in frame 10.
struct Scene : Node {
    Visual* box = nullptr;
    Button* button = nullptr;

    void entered() override {
        // The same seed in every run makes luck.uniform() give the same row of numbers, so two
        // films can be compared pixel by pixel.
        luck = Random(185);
        add<Camera>()->position = {0, 0, 4};
        auto* const sun = add<Light>("Sun");
        sun->kind = Light::SUN;
        sun->rotation = {-0.7f, 0.5f, 0};
        box = add<Visual>("Box");
        box->mesh = Mesh::box({1, 1, 1});
        button = add<Button>();
        button->on_press = [this] { line("pressed"); };
        script();
    }
    // Notes frame, tick and clock together, so a run whose clocks drift apart shows up as
    // different text.
    void line(const char* what) { seen.lines += format("%s in frame %d, tick %d, at %d us\n", what, int(scene::frames()), int(scene::ticks()), int(scene::clock_us())); }
    void step(float dt) override { box->rotation.y += dt * luck.uniform(1, 5); }
    void fixed_step(float dt) override { box->rotation.x += dt; }

    Task script() {
        co_await next_frame(10);
        const Vec2 middle = view::size() / 2;
        // Press and release go in at the same spot, the middle of the view, and make one whole
        // click.
        input::send({.kind = Event::BUTTON, .button = Mouse::LEFT, .pressed = true, .at = middle});
        input::send({.kind = Event::BUTTON, .button = Mouse::LEFT, .pressed = false, .at = middle});
        co_await drawn(20);
        line("picture");
        seen.picture = view::picture();
        scene::quit(3);
    }
};

// `words` is a copy that lives until play() has returned, because the pointers handed over lead
// into its strings. `seen` is emptied first, or a run would add its lines to those of the run
// before.
Seen run_with(std::vector<std::string> words) {
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    seen = Seen();
    seen.status = play(int(words.size()), pointers.data(), [] { return std::make_unique<Scene>(); });
    return std::move(seen);
}

// Compares exactly, with no tolerance. Two empty pictures count as the same, so the caller checks
// the width first.
bool same(const Image& a, const Image& b) {
    if (a.width() != b.width() || a.height() != b.height()) return false;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            if (!(a.at(x, y) == b.at(x, y))) return false;
    return true;
}

void compare_runs() {
    const Seen blind = run_with({"tolvgame", "--blind"});
    const Seen film = run_with({"tolvgame", "--headless", "--size=160x90", "--film=60"});
    const Seen again = run_with({"tolvgame", "--headless", "--size=160x90", "--film=60"});
    EXPECT_EQ(blind.status, 3);
    // Both runs step 1/60 s a frame: 11 frames are 183333 us and 29 are 483333 us. The blind run
    // gets that step by default, the film by --film=60.
    EXPECT_EQ(blind.lines, "pressed in frame 11, tick 10, at 183333 us\npicture in frame 29, tick 29, at 483333 us\n");
    EXPECT_EQ(film.lines, blind.lines);
    EXPECT_EQ(blind.picture.width(), 0);
    ASSERT_EQ(film.picture.width(), 160);
    // The middle must differ from a corner, or two equally blank films would pass.
    EXPECT_FALSE(film.picture.at(80, 45) == film.picture.at(2, 2));
    EXPECT_TRUE(same(film.picture, again.picture));
}

// In a program of its own: the window stays open until the end, and would draw all later tests.
TEST(ProgramDeathTest, FilmsAreAlikeAndBlindRunsSayTheSame) {
    // Runs in the child process of the death test, whose failed checks the parent can't see. So
    // their messages go to stderr and the verdict into the exit code, 0 for success. A failed
    // ASSERT leaves compare_runs() alone, and the report still follows.
    const auto failed = [] {
        compare_runs();
        const testing::TestResult& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        for (int i = 0; i < result.total_part_count(); ++i) std::fprintf(stderr, "%s\n", result.GetTestPartResult(i).message());
        return result.Failed();
    };
    EXPECT_EXIT(std::_Exit(failed()), testing::ExitedWithCode(0), "");
}

}  // namespace

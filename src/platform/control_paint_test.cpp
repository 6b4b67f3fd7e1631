// Controls on a real picture. Each program has one drawing context, so this one runs in a program of its own.
#include "platform/control.h"
#include "platform/main.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/view.h"

#include <algorithm>
#include <gtest/gtest.h>

#include <cstdio>

namespace {

// entered() puts known colours at known places and starts look(), which compares single pixels and
// hands the number of wrong ones to scene::quit.
struct Painted : Node {
    template <class T> T* put(Rect area, Color fill) {
        T* const made = add<T>();
        // With no share the area hangs from the parent's upper left corner: the left and top inset
        // place it, least sizes it.
        made->share = {}, made->inset = {area.at.x, area.at.y, 0, 0}, made->least = area.size;
        if constexpr (std::is_same_v<T, Stack>) made->look.fill = fill;
        return made;
    }

    static std::shared_ptr<Material> effect(const char* text) {
        auto material = std::make_shared<Material>();
        material->shader = std::make_shared<Shader>(Shader{"test", text});
        return material;
    }

    void entered() override {
        put<Stack>({{0, 0}, {320, 180}}, {1, 0, 0});
        put<Stack>({{200, 0}, {40, 40}}, {0, 0, 1, 0.5f});
        put<Stack>({{0, 100}, {40, 40}}, {0, 1, 0})->opacity = 0.5f;

        auto* const list = put<Scroll>({{100, 100}, {50, 40}}, {});
        auto* const tall = list->add<Stack>();
        tall->least = {30, 200}, tall->look.fill = {1, 1, 1};

        auto* const picture = put<Picture>({{0, 0}, {40, 20}}, {});
        Image halves(4, 2, {0, 1, 0});
        // Green on the left, blue on the right. The effect reads at 1 - uv.x, so blue has to show
        // on the left.
        halves.fill({{2, 0}, {2, 2}}, {0, 0, 1});
        picture->picture = texture(halves);
        picture->material = effect("void surface(inout Surface s) { s.color = texture(picture_map, vec2(1.0 - uv.x, uv.y)).rgb; }");
        // Red (1, 0, 0) read as gbr is (0, 0, 1), and less = 0.5 halves it. The 0.735 expected
        // below is 0.5 of linear light written as sRGB.
        put<Control>({{280, 0}, {40, 180}}, {})->material = effect("uniform float less = 0.5; void surface(inout Surface s) { s.color = screen(here).gbr * (1.0 - less); }");
        look();
    }

    Task look() {
        co_await drawn(2);
        const Image seen = view::picture();
        // Blue of alpha 0.5 over red gives (0.5, 0, 0.5). The list ends at y = 100 + 40, so its
        // child of height 200 shows at 138 and is cut at 142.
        struct { const char* what; int x, y; Color color; } const CASES[] = {
            {"a plain fill", 60, 60, {1, 0, 0}},
            {"half clear", 220, 20, {0.5f, 0, 0.5f}},
            {"a paler control", 20, 120, {0.5f, 0.5f, 0}},
            {"inside a list", 110, 138, {1, 1, 1}},
            {"cut off below it", 110, 142, {1, 0, 0}},
            {"a mirrored picture, left", 8, 10, {0, 0, 1}},
            {"a mirrored picture, right", 32, 10, {0, 1, 0}},
            {"the screen below, in other colours and half as bright", 300, 90, {0, 0, 0.735f}},
        };
        int wrong = 0;
        for (const auto& c : CASES) {
            const Color is = seen.at(c.x, c.y);
            // The worst channel decides; 0.02 leaves about five steps of 255 for rounding.
            if (std::max({std::abs(is.r - c.color.r), std::abs(is.g - c.color.g), std::abs(is.b - c.color.b)}) < 0.02f) continue;
            std::fprintf(stderr, "%s is %g %g %g\n", c.what, is.r, is.g, is.b);
            ++wrong;
        }
        scene::quit(wrong);
    }
};

int paint() {
    // argv wants characters that may be written to, which literals are not. The size matches the
    // red ground.
    char words[3][20] = {"test", "--headless", "--size=320x180"};
    char* pointers[] = {words[0], words[1], words[2]};
    return play(3, pointers, [] { return std::make_unique<Painted>(); });
}

// EXPECT_EXIT runs this in a child process. _Exit ends it with what paint() returns, without
// running static destructors.
TEST(ControlPaintDeathTest, EffectsCutsAndOpacity) { EXPECT_EXIT(std::_Exit(paint()), testing::ExitedWithCode(0), ""); }

}  // namespace

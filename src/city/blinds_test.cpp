// Looks at the city from forty places, with and without what houses hide: nobody may see a difference.
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"

#include "platform/camera.h"
#include "platform/control.h"
#include "platform/counters.h"
#include "platform/main.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/task.h"
#include "platform/view.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr int PLACES = 40, FROM_ABOVE = 12;
constexpr int MOST_PIXELS = 50;                  // of 230,400: where two surfaces touch, the order of drawing decides

struct Tourist : Node {
    Game* game = nullptr;

    void entered() override {
        game = add<Game>("Game");
        look_about();
    }

    Task look_about() {
        while (!game->started) co_await next_frame();
        co_await seconds(3);                     // the loading screen goes
        scene::paused = true;                    // waves and people stand still
        runs = ALWAYS, game->runs = NEVER;
        view::quality.shadow_reach = 0;
        view::quality.detail = 50;               // plainer forms depend on what else is in the picture
        if (Control* const hud = game->find<Control>("HudLayer")) hud->visible = false;
        auto* const eye = add<Camera>();
        eye->near = 2, eye->far = 4000, eye->fov = 65;       // so that depths are told apart far away, too
        eye->look_through();

        const std::vector<Blind> blinds = view::blinds;
        int wrong = blinds.empty(), with = 0, without = 0;
        const std::vector<Vec2>& nodes = game->world->nodes;
        for (int look = 0; look < 2 * PLACES; ++look) {          // by day, then by night
            const int k = look % PLACES;
            if (k == 0) {
                game->city->tod = look ? 22 : 13, game->city->_apply(true);
                co_await drawn(20);              // the sky's clouds are painted over some frames
            }
            const Vec2 from = nodes[size_t(k * 7) % nodes.size()], to = nodes[size_t(k * 7 + 31) % nodes.size()];
            const float high = k < FROM_ABOVE ? 8 + float(k * k) : 1.7f;
            eye->position = {from.x, high, from.y};
            eye->look_at({to.x, high * (k < FROM_ABOVE ? 0.4f : 1.05f), to.y});
            game->world->step(0);
            int different = MOST_PIXELS + 1;
            for (int tries = 0; tries < 2 && different > MOST_PIXELS; ++tries) {     // something may have arrived between two pictures
                view::blinds = blinds;
                co_await drawn(2);
                const Image some = view::picture();
                with += counters().triangles;
                view::blinds.clear();
                co_await drawn(2);
                const Image all = view::picture();
                without += counters().triangles;
                different = 0;
                for (int i = 0; i < some.width() * some.height(); ++i)
                    for (int c = 0; c < 3; ++c)
                        if (std::abs(some.bytes()[i * 4 + c] - all.bytes()[i * 4 + c]) > 8) {
                            ++different;
                            break;
                        }
            }
            if (different <= MOST_PIXELS) continue;
            ++wrong;
            std::fprintf(stderr, "At %.0f h from (%.0f, %.1f, %.0f) to (%.0f, %.0f) %d pixels are missing\n", double(game->city->tod), double(from.x), double(high), double(from.y), double(to.x), double(to.y), different);
        }
        std::fprintf(stderr, "%d of %d triangles are left\n", with, without);
        scene::quit(wrong + (with > without * 9 / 10));
    }
};

int travel() {
    std::string words[] = {"test", "--headless", "--size=640x360", "--film=60", "--nomusic", "--q=0"};
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    return play(int(pointers.size()), pointers.data(), [] { return std::make_unique<Tourist>(); });
}

TEST(BlindsDeathTest, HousesHideNothingThatOneSees) { EXPECT_EXIT(std::_Exit(travel()), testing::ExitedWithCode(0), ""); }

}  // namespace

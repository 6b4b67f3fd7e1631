// A short match from the plane to the last page.
#include "arena/fighter.h"
#include "arena/mode_br.h"
#include "core/constants.h"
#include "core/game_mode.h"
#include "game/whole_program.h"
#include "player/player.h"
#include "player/touch_controls.h"

#include "platform/body.h"
#include "platform/files.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

namespace {

// Plays two matches: play_it watches the first to its end, starts the next from the last page, and
// hands that one to drop_by_thumbs and then to win, which waits for a landing and so needs the
// jump behind it. Input goes in as events, and after each the test waits some frames for the game
// to take it.
struct Fighting : Somebody {
    static void touch(Vec2 at, bool pressed, int finger = 0) { input::send({.kind = Event::TOUCH, .finger = finger, .pressed = pressed, .at = at}); }
    // Out of the plane, aside and under the canopy, by thumbs alone.
    Task drop_by_thumbs(ModeBR& match) {
        Vec2 jump;
        for (const auto& button : TouchControls::I->buttons())
            if (button.id == "jump") jump = button.centre;
        for (const ModeBR::Drop next : {ModeBR::FALL, ModeBR::CHUTE}) {
            // Pressed and lifted two frames apart, so that the game gets to see both.
            for (const bool pressed : {true, false}) {
                touch(jump, pressed);
                co_await next_frame(2);
            }
            expect(match.drop == next, next == ModeBR::FALL ? "a thumb jumps" : "a thumb opens the canopy");
            const Player& player = *game()->player;
            const Vec2 stick{120, 400};
            touch(stick, true, 1);
            input::send({.kind = Event::DRAG, .finger = 1, .at = stick + Vec2{80, 0}});
            co_await next_frame(90);
            // Only the part of his speed that goes to the right counts, so a fast fall isn't taken
            // for steering.
            expect(dot(player.velocity, C::right(player.cam_yaw + PI)) > 5, "a thumb steers him to the right");
            touch(stick, false, 1);
            co_await next_frame(2);
        }
    }

    // The camera shows his last shot, then the last page opens. Keys that still mean the fight don't press it.
    Task win(ModeBR& match) {
        // A rival whose steps is still unset counts as coming down, here as in play_it.
        const auto landed = [&] { return std::all_of(match.agents.begin(), match.agents.end(), [](const auto& one) { return one.get()->steps; }); };
        while (match.drop != ModeBR::GROUND || !landed()) co_await next_frame();
        // Goes over a copy, so a hit that changes agents can't upset the loop.
        for (Fighter* one : alive(std::vector(match.agents))) one->hit(1000, UP);
        Player& player = *game()->player;
        // Harm after the last rival's fall must not turn the win into a loss.
        player.damage(1000);
        co_await next_frame(2);
        expect(player.kc_t > 0 && !match.over && !match.player_dead, "he has won, and sees his last shot");
        co_await next_frame(100);
        expect(match.over && !match.player_dead, "the last page opens after it");
        tap(Key::SPACE);
        co_await next_frame(30);
        expect(game() && game()->mode_node == &match, "a key from the fight presses nothing");
    }

    Task play_it() override {
        while (!game()) co_await next_frame();
        ModeBR* match = dynamic_cast<ModeBR*>(game()->mode_node);
        expect(match && match->alive_agents() == 8 && match->drop == ModeBR::PLANE, "everybody is aboard");
        co_await next_frame(120);
        tap(Key::SPACE);
        co_await next_frame(2);
        expect(match->drop == ModeBR::FALL, "he jumps");

        std::map<Fighter*, Vec3> fell;
        std::map<Fighter*, Vec2> were;
        int through = 0;
        float leap = 0;
        int lost = 0;
        // Gives up after 7200 frames: a match that never ends then fails the check on over below
        // instead of running for ever.
        for (int frames = 0; !match->over && frames < 60 * 120; ++frames) {
            co_await next_frame();
            for (Fighter* one : alive(match->agents)) {
                if (!one->dead && !one->steps) {
                    // Nothing solid may lie between two places in the air, one frame apart. Both
                    // are raised by UP, so that the ground at his feet doesn't count.
                    if (const auto was = fell.find(one); was != fell.end()) through += bool(physics::ray(was->second + UP, one->position + UP, C::L_WORLD));
                    fell[one] = one->position;
                }
                if (one->dead || !one->steps) continue;
                // His first frame on the ground has no earlier place in were, so landing isn't
                // counted as a leap.
                if (const auto was = were.find(one); was != were.end()) leap = std::max(leap, length(one->pos2() - was->second));
                were[one] = one->pos2();
                lost += match->nav.blocked(one->pos2().x, one->pos2().y);
            }
        }
        expect(!through, "nobody falls through a house");
        expect(leap < 0.5f, "nobody leaps from place to place");
        expect(!lost, "nobody walks through walls");
        expect(match->over && match->drop == ModeBR::GROUND && match->alive_agents() == 0 && !match->player_dead, "the last one standing wins");

        co_await next_frame(100);
        tap(Key::ENTER);                         // RESTART has the focus
        // Right after the key the old game may still be there, and the loop below would take it
        // for the new one.
        co_await next_frame(3);
        while (!game()) co_await next_frame();
        match = dynamic_cast<ModeBR*>(game()->mode_node);
        expect(match && match->drop == ModeBR::PLANE && match->alive_agents() == 8 && !scene::paused, "the next plane is in the air");
        if (match) co_await drop_by_thumbs(*match);
        if (match) co_await win(*match);
        scene::quit(failed);
    }
};

int somebody_fights() {
    return run_program({"--mode=br", "--brfast", "--brbots=8", "--brgod"}, [] {
        GameMode::mode = "br";
        // Added before the game is made, which is why play_it first waits for game().
        scene::root()->add<Fighting>();
        return std::make_unique<Game>();
    });
}

}  // namespace

TEST(ModeBRDeathTest, LeavesOneOfNine) {
    if (!files::exists("data/qk/layout.json")) GTEST_SKIP() << "the studio has made no city yet";
    // The match runs in a child process, and _Exit leaves without destructors or exit handlers, so
    // the count of failed checks alone decides the code.
    EXPECT_EXIT(std::_Exit(somebody_fights()), testing::ExitedWithCode(0), "");
}

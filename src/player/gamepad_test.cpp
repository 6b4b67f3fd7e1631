// The pad and the glass, as hands use them.
#include "city/world.h"
#include "frontend/hud_pieces.h"
#include "game/played_game.h"
#include "player/gamepad.h"
#include "player/touch_controls.h"
#include "vehicles/car.h"

#include "platform/scene.h"
#include "platform/virtual_pad.h"

class GamepadTest : public PlayedGame {};

TEST_F(GamepadTest, PlaysLetsGoAndPlaysOn) {
    auto pad = std::make_unique<VirtualPad>();
    stage->frame(1 / 60.0f, 3);
    if (!input::pad().connected) GTEST_SKIP() << "this machine attaches no virtual pads";
    // Pushes the left stick forwards, which is negative y, and tells whether W is down three
    // frames later.
    const auto tilt = [&](float far) {
        Pad held;
        held.left.y = -far;
        pad->set(held);
        stage->frame(1 / 60.0f, 3);
        return input::held(Key::W);
    };
    // Set by hand: a tilt of 0.4 is less than the 0.5 of use that would wake the gamepad, so W
    // would stay up.
    Gamepad::active = true;
    // 0.3 and 0.4 lie on either side of the 0.35 at which a stick presses a key.
    EXPECT_FALSE(tilt(0.3f)) << "a stick at rest";
    EXPECT_TRUE(tilt(0.4f));
    // Destroying the pad unplugs it, and _let_go() must then release W.
    pad.reset();
    stage->frame(1 / 60.0f, 3);
    EXPECT_FALSE(input::held(Key::W)) << "unplugged in the middle of a step";
    pad = std::make_unique<VirtualPad>();
    stage->frame(1 / 60.0f, 3);
    EXPECT_TRUE(tilt(1)) << "and in again";
    // W has to be up before the second pad pushes it, or the next check would see the first one's.
    tilt(0);
    {
        VirtualPad second;
        Pad walks;
        walks.left.y = -1;
        second.set(walks);
        stage->frame(1 / 60.0f, 3);
        EXPECT_FALSE(input::held(Key::W)) << "the first of two pads plays";
        pad.reset();
        stage->frame(1 / 60.0f, 3);
        EXPECT_TRUE(input::held(Key::W)) << "until it is gone";
    }
    pad = std::make_unique<VirtualPad>();
    stage->frame(1 / 60.0f, 3);

    // What was pressed for a menu does nothing in the game.
    Pad held;
    held.buttons = Pad::START;
    pad->set(held);
    // Start is down for three frames but fresh in one, so the menu opens and isn't shut again by a
    // second Escape.
    stage->frame(1 / 60.0f, 3);
    ASSERT_TRUE(game->pause_layer) << "Start opens the menu";
    held.buttons = Pad::A;                       // RESUME
    held.right_trigger = 1;
    pad->set(held);
    stage->frame(1 / 60.0f, 1);
    EXPECT_FALSE(input::held(Mouse::LEFT)) << "the trigger clicks on nothing";
    stage->frame(1 / 60.0f, 3);
    EXPECT_FALSE(game->pause_layer);
    // A is still down here; _menus holds it back until it is released.
    EXPECT_FALSE(input::held(Key::SPACE)) << "nobody jumps out of the menu";
    pad->set({});
    stage->frame(1 / 60.0f, 3);
}

TEST_F(GamepadTest, ThumbsOnTheGlassWalkLookAndDrive) {
    TouchControls& glass = *TouchControls::I;
    const Vec2 screen = glass.area().size;
    if (screen.x <= screen.y) GTEST_SKIP() << "no screen to touch";
    // Two frames follow each touch, so that the glass has taken it in before the next line looks.
    const auto finger = [&](int which, Event::Kind kind, bool pressed, Vec2 at) {
        input::send({.kind = kind, .finger = which, .pressed = pressed, .at = at});
        stage->frame(1 / 60.0f, 2);
    };
    const auto spot = [&](std::string_view id) {
        for (const TouchControls::Button& button : glass.buttons())
            if (button.id == id) return button.centre;
        return Vec2{};
    };
    // The left thumb walks and the right one looks, each by its own finger number.
    const Vec2 thumb{0.2f * screen.x, 0.7f * screen.y}, other{0.6f * screen.x, 0.4f * screen.y};
    finger(0, Event::TOUCH, true, thumb);
    finger(0, Event::DRAG, true, thumb - Vec2{0, 300});
    // 300 pixels up is a full push, and up is negative.
    EXPECT_FLOAT_EQ(TouchControls::move_vec().y, -1);
    const Vec3 from = me().position;
    const float yaw = me().cam_yaw;
    finger(1, Event::TOUCH, true, other);
    finger(1, Event::DRAG, true, other + Vec2{80, 0});
    EXPECT_LT(me().cam_yaw, yaw) << "the other thumb looks to the right";
    play(1);
    EXPECT_GT(length(me().position - from), 1) << "he walks";
    finger(0, Event::TOUCH, false, thumb), finger(1, Event::TOUCH, false, other);
    EXPECT_EQ(TouchControls::move_vec(), Vec2{});

    // Touched and let go at once: sprint is a switch, and Shift outlives the finger.
    finger(0, Event::TOUCH, true, spot("sprint")), finger(0, Event::TOUCH, false, spot("sprint"));
    EXPECT_TRUE(input::held(Key::SHIFT)) << "it stays on";
    input::send({.kind = Event::FOCUS_LOST});
    stage->frame(1 / 60.0f, 2);
    EXPECT_FALSE(input::held(Key::SHIFT)) << "whoever leaves the window lets go of everything";
    // Put at the foot of the elevator, he gets its prompt, and a touch on those words must lift
    // him by more than 5 m.
    me().position = game->world->elevator_down;
    stage->frame(1 / 60.0f, 2);
    const Vec2 words = screen * Vec2{0.5f, hud::PROMPT_AT};
    finger(0, Event::TOUCH, true, words), finger(0, Event::TOUCH, false, words);
    EXPECT_GT(me().position.y, game->world->elevator_down.y + 5) << "the words that offer the elevator call it";
    press(Key::H, true), press(Key::H, false);
    stage->frame(1 / 60.0f, 2);
    EXPECT_FALSE(TouchControls::on()) << "a keyboard is there";
    me().by_touch = false;
}

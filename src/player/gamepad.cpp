/*
 * Turns the pad's state into key and mouse events once a step. step() finds what was newly pressed
 * and whether a menu, the game or nobody gets it; _play() holds keys for as long as sticks,
 * triggers and buttons ask, and the other buttons are mostly taps. _keys and _clicks remember what
 * is down, so that a held key sends an event on a change alone and _let_go() can release it all.
 */
#include "player/gamepad.h"

#include "activities/side_jobs.h"
#include "core/game.h"
#include "player/player.h"
#include "rules/guide.h"

#include "platform/input.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float LOOK = 900;                      // pixels a second at full tilt
constexpr float PRESSED = 0.35f, PULLED = 0.4f, LOOKS = 0.15f;           // parts of a stick's and a trigger's whole way

// The stick's whole way, with the part in which it rests.
Vec2 whole(Vec2 stick) {
    // Stretches 0 to 1 onto RESTING to 1 and keeps the direction; were RESTING 0.2, a tilt of 0.5
    // would give 0.6. At 0 there is no direction to divide out.
    const float far = length(stick);
    return far > 0 ? stick / far * (Pad::RESTING + far * (1 - Pad::RESTING)) : Vec2{};
}

}  // namespace

bool Gamepad::active = false;

Gamepad::Gamepad(Game& game) : game(game) {
    name = "Gamepad";
    runs = ALWAYS;                               // Start closes the pause menu, too
}

void Gamepad::step(float dt) {
    const Pad& pad = input::pad();
    const uint32_t fresh = pad.buttons & ~_before;
    // Kept before the early returns, so a button held through a menu isn't fresh when the game
    // goes on.
    _before = pad.buttons;
    if (!pad.connected || !game.started || !game.player) return _let_go();
    if (scene::paused || game.pause_layer) {
        _let_go();
        _menus = pad.buttons;                    // what is down now does nothing in the game until it was let go
        if (fresh & Pad::START) _tap(Key::ESCAPE);
        return;
    }
    // A bit drops out once its button is up, and the next press counts again.
    _menus &= pad.buttons;
    const Vec2 l = whole(pad.left), r = whole(pad.right);
    const float used = std::abs(l.x) + std::abs(l.y) + std::abs(r.x) + std::abs(r.y) + pad.left_trigger + pad.right_trigger;
    active |= used > 0.5f || pad.buttons & (Pad::A | Pad::B | Pad::X | Pad::Y | Pad::START);
    if (active) _play(pad, pad.buttons & ~_menus, dt);
    if (!(fresh & ~_menus) || !active) return;

    const auto tap = [&](uint32_t button, Key key) {
        if (fresh & ~_menus & button) _tap(key);
    };
    if (fresh & ~_menus & Pad::B && !game.player->car.get()) game.player->shootdodge_any();
    tap(Pad::X, Key::X), tap(Pad::Y, Key::F), tap(Pad::LEFT_SHOULDER, Key::CAPS_LOCK), tap(Pad::LEFT, Key::Q);
    for (const auto& [button, wheel] : {std::pair{Pad::UP, Mouse::WHEEL_UP}, {Pad::DOWN, Mouse::WHEEL_DOWN}})
        if (fresh & button)
            for (const bool down : {true, false}) input::send({.kind = Event::BUTTON, .device = DEV, .button = wheel, .pressed = down});
    if (fresh & Pad::BACK) _back();
    tap(Pad::START, Key::ESCAPE);
}

void Gamepad::_play(const Pad& pad, uint32_t buttons, float dt) {
    const Vec2 l = whole(pad.left), r = whole(pad.right);
    // The left trigger brakes in a car and aims on foot.
    const bool drives = game.player->car.get() != nullptr, brakes = drives && pad.left_trigger > PULLED;
    _key(Key::W, l.y < -PRESSED), _key(Key::S, l.y > PRESSED || brakes);
    _key(Key::A, l.x < -PRESSED), _key(Key::D, l.x > PRESSED);
    _key(Key::SPACE, buttons & Pad::A), _key(Key::SHIFT, buttons & Pad::RIGHT_SHOULDER);
    _mouse(Mouse::LEFT, pad.right_trigger > PULLED);
    _mouse(Mouse::RIGHT, pad.left_trigger > PULLED && !drives);
    if (length(r) <= LOOKS) return;
    const float scale = scene::time_scale;
    // Goes with the square of the tilt: 900 pixels a second at 1, 225 at 0.5. The last factor is 1
    // down to a time scale of 0.05, then falls to 0 with it.
    input::send({.kind = Event::MOTION, .device = DEV, .moved = r * (length(r) * LOOK * dt * scale / std::max(scale, 0.05f))});      // fine near the middle
}

void Gamepad::_back() {
    if (prompt(game).starts_with("E –")) return _tap(Key::E);
    const Car* const car = game.player->car.get();
    if (car && SideJobs::I && (SideJobs::I->active() || !SideJobs::job_for(car).empty())) return _tap(Key::J);
    _tap(Key::H);
}

void Gamepad::_key(Key key, bool down) {
    if (down == _keys.contains(key)) return;
    if (down) _keys.insert(key);
    else _keys.erase(key);
    input::send({.kind = Event::KEY, .device = DEV, .key = key, .pressed = down});
}

void Gamepad::_tap(Key key) {
    // _keys isn't touched: no key tapped here is among those that _play() holds.
    for (const bool down : {true, false}) input::send({.kind = Event::KEY, .device = DEV, .key = key, .pressed = down});
}

void Gamepad::_mouse(Mouse button, bool down) {
    if (down == _clicks.contains(button)) return;
    if (down) _clicks.insert(button);
    else _clicks.erase(button);
    input::send({.kind = Event::BUTTON, .device = DEV, .button = button, .pressed = down});
}

void Gamepad::_let_go() {
    // Over a copy, because _key() erases from _keys while the loop runs.
    for (const Key key : std::set<Key>(_keys)) _key(key, false);
    for (const Mouse button : std::set<Mouse>(_clicks)) _mouse(button, false);
}

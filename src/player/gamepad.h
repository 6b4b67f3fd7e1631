#pragma once
#include "platform/event.h"
#include "platform/node.h"

#include <cstdint>
#include <set>

class Game;
struct Pad;

// The first pad that is connected plays the whole game: what it does becomes the keys and the mouse of a device of its own.
// While a menu is open, it belongs to that alone.
class Gamepad : public Node {
public:
    static bool active;                          // it was used: looking needs no mouse then

    explicit Gamepad(Game& game);
    void step(float dt) override;
    void leaving() override { _let_go(); }

private:
    static constexpr int DEV = -3;
    void _play(const Pad& pad, uint32_t buttons, float dt);
    void _key(Key key, bool down), _tap(Key key), _mouse(Mouse button, bool down);
    void _let_go();                              // of everything that it holds
    void _back();                                // the button: what one can do here, else the help

    Game& game;
    std::set<Key> _keys;
    std::set<Mouse> _clicks;
    uint32_t _before = 0, _menus = 0;            // buttons of the last frame; pressed for a menu, and still down
};

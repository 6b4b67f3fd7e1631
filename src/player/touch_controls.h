#pragma once
#include "platform/control.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class Game;

// What thumbs play with: a stick wherever the left one lands, the view under the right one, and round buttons for what can
// be done just now. It presses keys and mouse buttons of a device of its own, and drives by Car::touch_in.
class TouchControls : public Control {
public:
    static TouchControls* I;
    static bool shown;                           // on phones from the start, elsewhere from the first touch to the next key

    explicit TouchControls(Game* game = nullptr);            // null: the title menu, which only asks to turn a phone
    ~TouchControls() override;
    static bool on() { return shown && I && I->game; }
    static Vec2 move_vec();                      // the stick: x right, y down, at most 1 long
    static void haptic(int ms);
    static float size_for(Vec2 screen);          // canvas units to a unit of the layout

    struct Button { std::string id, label; Vec2 centre; float radius; };
    std::vector<Button> buttons() const;         // for what can be done just now

    void entered() override;
    void step(float dt) override;
    bool hear_first(const Event& event) override, hear(const Event& event) override;
    void draw(Canvas& canvas) override;
    void leaving() override { release_all(); }

private:
    static constexpr int DEV = 77;
    bool _touch(const Event& event), _mouse_touches(const Event& event);
    void _press(const std::string& id, bool down);
    using Control::_key;
    void _key(Key key, bool down), _tap(Key key), _mouse(Mouse button, bool down);
    void release_all();
    bool _portrait() const;
    bool _lit(const std::string& id) const;
    void _tell_touches(float dt), _draw_touches(Canvas& canvas) const;       // --touchdebug

    Game* const game;
    std::map<int, std::string> _held;            // by finger
    std::set<std::string> _toggles;              // aim and sprint stay on until the next tap
    std::set<Key> _keys;
    std::set<Mouse> _clicks;
    int _stick = -1, _look = -1, _pinch = -1;    // fingers; -1: none
    Vec2 _stick_at, _stick_v, _look_at, _pinch_at;
    int _mouse_ups = 0;                          // of a mouse that is a finger: ours, then its own; 0: it doesn't touch
    bool _drove = false, _was_on = false;
    Control* _notice = nullptr;                  // "ROTATE YOUR DEVICE"
    const bool _debug;
    bool _seen_touch = false;
    std::map<int, Vec2> _points;                 // by finger; only for --touchdebug
    float _told = 0;                             // s since the last line
};

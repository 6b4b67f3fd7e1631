#pragma once
#include "platform/event.h"

#include <cstdint>

// The state that all events add up to. It is kept per device and changes at once, for sent events too; events themselves
// are delivered in the next frame's first phase. No named actions: the game asks for keys; touch, pad and scripts send keys.
struct Pad {
    enum Buttons : uint32_t {
        A = 1, B = 2, X = 4, Y = 8, LEFT_SHOULDER = 16, RIGHT_SHOULDER = 32, BACK = 64, START = 128,
        UP = 256, DOWN = 512, LEFT = 1024, RIGHT = 2048, LEFT_STICK = 4096, RIGHT_STICK = 8192
    };
    static constexpr float RESTING = 0.12f;         // a stick at rest wanders about so far; that part is taken off
    bool connected = false;
    Vec2 left, right;                               // -1 to 1; up is -1
    float left_trigger = 0, right_trigger = 0;      // 0 to 1
    uint32_t buttons = 0;
};

namespace input {
    extern bool touch_is_mouse;                     // touches also come as a mouse of device -1
    bool held(Key key), held(Mouse button);         // by any device
    void send(Event event);                         // exactly as if a person had done it
    const Pad& pad(int number = 0);                 // of those connected, in order of their arrival; all zero without one
    void capture_mouse(bool on), vibrate(int ms);
    bool mouse_captured();                          // browsers refuse or end it: ask, don't remember
}

#pragma once
#include "platform/event.h"

#include <cstdint>

// The state that all events add up to.
struct Pad {
    bool connected = false;  Vec2 left, right;  float left_trigger = 0, right_trigger = 0;
    uint32_t buttons = 0;                        // bits: A B X Y, shoulders, Back Start, cross up down left right, sticks
};
namespace input {
    extern bool touch_is_mouse;                  // touches also come as a mouse of device -1
    bool held(Key key), held(Mouse button);      // by any device
    void send(Event event);                      // exactly as if a person had done it
    const Pad& pad(int number = 0);
    void capture_mouse(bool on), vibrate(int ms);
    bool mouse_captured();                       // browsers refuse or end it: ask, don't remember
}

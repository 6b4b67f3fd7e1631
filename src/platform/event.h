#pragma once
#include "platform/math.h"

#include <string>

// What a person did at the keys, the mouse, a pad or the glass.

// Places on a US keyboard, whatever is printed there; the numbers are those of USB keyboards.
enum class Key : int {
    NONE = 0,
    A = 4, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    N1, N2, N3, N4, N5, N6, N7, N8, N9, N0,
    ENTER, ESCAPE, BACKSPACE, TAB, SPACE, MINUS, EQUALS, LEFT_BRACKET, RIGHT_BRACKET, BACKSLASH,
    SEMICOLON = 51, APOSTROPHE, GRAVE, COMMA, PERIOD, SLASH, CAPS_LOCK,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    PRINT_SCREEN, SCROLL_LOCK, PAUSE, INSERT, HOME, PAGE_UP, DELETE, END, PAGE_DOWN, RIGHT, LEFT, DOWN, UP,
    PAD_DIVIDE = 84, PAD_TIMES, PAD_MINUS, PAD_PLUS, PAD_ENTER,
    CTRL = 224, SHIFT, ALT, META, RIGHT_CTRL, RIGHT_SHIFT, RIGHT_ALT, RIGHT_META,
    COUNT = 256
};
enum class Mouse : int { NONE, LEFT, RIGHT, MIDDLE, BACK, FORWARD, WHEEL_UP, WHEEL_DOWN, COUNT };

struct Event {
    enum Kind { KEY, BUTTON, MOTION, TOUCH, DRAG, TYPED, PAUSED, RESUMED, FOCUS_LOST, RESIZED, PAD_LOST } kind;
    int device = 0;               // 0 keyboard and mouse, -1 a mouse made from touch; adapters take their own
    Key key{};
    Mouse button{};
    int finger = 0;
    bool pressed = false, repeat = false;
    Vec2 at, moved;               // canvas units; `moved` of a captured mouse: pixels
    std::string typed;            // for text fields
};

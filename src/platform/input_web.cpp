/*
 * Sends the browser's keys, mouse and touches on as the game's events, and keeps the state of up
 * to four pads. The first frame::gather_events registers the callbacks through listen; from then
 * on the browser calls them, and they call input::send at once. Pads are sampled by read_pads in
 * every frame instead. holds_mouse links the parts: on_mouse_lent sets it as the browser grants or
 * ends the capture, capture_mouse clears it, and on_key goes by it.
 */
#include "platform/frame.h"
#include "platform/input.h"
#include "platform/view.h"

#include <algorithm>
#include <cstring>
#include <emscripten.h>
#include <emscripten/html5.h>
#include <map>
#include <string>
#include <vector>

// Keys, mouse, touch and pads as the browser reports them.

namespace {

constexpr const char* CANVAS = "#canvas";
constexpr int PADS = 4;
std::array<Pad, PADS> pads;
bool holds_mouse = false;                        // the game has it, and hasn't given it back

// The browser's names for places on a keyboard. Ctrl is left to the browser: with W it would close the game.
Key key_of(const std::string& code) {
    static const std::map<std::string, Key> NAMED = {
        {"Enter", Key::ENTER}, {"Escape", Key::ESCAPE}, {"Backspace", Key::BACKSPACE}, {"Tab", Key::TAB}, {"Space", Key::SPACE}, {"Minus", Key::MINUS},
        {"Equal", Key::EQUALS}, {"BracketLeft", Key::LEFT_BRACKET}, {"BracketRight", Key::RIGHT_BRACKET}, {"Backslash", Key::BACKSLASH},
        {"Semicolon", Key::SEMICOLON}, {"Quote", Key::APOSTROPHE}, {"Backquote", Key::GRAVE}, {"Comma", Key::COMMA}, {"Period", Key::PERIOD},
        {"Slash", Key::SLASH}, {"CapsLock", Key::CAPS_LOCK}, {"PrintScreen", Key::PRINT_SCREEN}, {"ScrollLock", Key::SCROLL_LOCK}, {"Pause", Key::PAUSE},
        {"Insert", Key::INSERT}, {"Home", Key::HOME}, {"PageUp", Key::PAGE_UP}, {"Delete", Key::DELETE}, {"End", Key::END}, {"PageDown", Key::PAGE_DOWN},
        {"ArrowRight", Key::RIGHT}, {"ArrowLeft", Key::LEFT}, {"ArrowDown", Key::DOWN}, {"ArrowUp", Key::UP}, {"NumpadDivide", Key::PAD_DIVIDE},
        {"NumpadMultiply", Key::PAD_TIMES}, {"NumpadSubtract", Key::PAD_MINUS}, {"NumpadAdd", Key::PAD_PLUS}, {"NumpadEnter", Key::PAD_ENTER},
        {"ShiftLeft", Key::SHIFT}, {"AltLeft", Key::ALT}, {"MetaLeft", Key::META}, {"ShiftRight", Key::RIGHT_SHIFT}, {"AltRight", Key::RIGHT_ALT}, {"MetaRight", Key::RIGHT_META}};
    // These patterns need keys of a kind to have consecutive numbers: "KeyD" is A + 3, "Digit3" is
    // N1 + 2, "F5" is F1 + 4. 0 is treated apart, since counted from '1' it would land before N1.
    if (code.size() == 4 && code.starts_with("Key")) return Key(int(Key::A) + code[3] - 'A');
    if (code.size() == 6 && code.starts_with("Digit")) return code[5] == '0' ? Key::N0 : Key(int(Key::N1) + code[5] - '1');
    if (code.size() >= 2 && code.size() <= 3 && code[0] == 'F' && std::isdigit(code[1])) return Key(int(Key::F1) + std::atoi(code.c_str() + 1) - 1);
    const auto found = NAMED.find(code);
    return found == NAMED.end() ? Key::NONE : found->second;
}

// The browser counts in CSS pixels, so the device pixel ratio comes in first: at a ratio of 2 and
// a ui_scale of 4, x = 100 becomes 50.
Vec2 canvas(double x, double y) { return Vec2{float(x), float(y)} * (float(emscripten_get_device_pixel_ratio()) / std::max(view::ui_scale, 0.01f)); }

EM_BOOL on_key(int type, const EmscriptenKeyboardEvent* event, void*) {
    const Key key = key_of(event->code);
    // Only the press is left to the browser. A release still goes to the game, so a key pressed
    // before Ctrl doesn't stay held.
    if (type == EMSCRIPTEN_EVENT_KEYDOWN && !holds_mouse && (event->ctrlKey || event->metaKey)) return false;     // reload, zoom and the like
    if (key != Key::NONE) input::send({.kind = Event::KEY, .key = key, .pressed = type == EMSCRIPTEN_EVENT_KEYDOWN, .repeat = bool(event->repeat)});
    // The browser gives either the text typed or a name like "Shift". One ASCII byte is text; if
    // the first byte has its top bit set, up to 4 bytes count as one UTF-8 letter, such as the 2
    // of "é".
    const bool letter = !(event->key[0] & 0x80) ? event->key[0] && !event->key[1] : std::strlen(event->key) <= 4;    // others have names
    if (type == EMSCRIPTEN_EVENT_KEYDOWN && letter && !event->ctrlKey && !event->metaKey) input::send({.kind = Event::TYPED, .typed = event->key});
    // True keeps the browser from acting on the key itself, such as scrolling on Space.
    return key != Key::F5 && key != Key::F11 && key != Key::F12;       // the browser keeps those
}

EM_BOOL on_mouse(int type, const EmscriptenMouseEvent* event, void*) {
    const Vec2 at = canvas(event->targetX, event->targetY);
    if (type == EMSCRIPTEN_EVENT_MOUSEMOVE) {
        const Vec2 way{float(event->movementX), float(event->movementY)};
        input::send({.kind = Event::MOTION, .at = at, .moved = input::mouse_captured() ? way : canvas(way.x, way.y)});
        return true;
    }
    constexpr Mouse BUTTONS[] = {Mouse::LEFT, Mouse::MIDDLE, Mouse::RIGHT, Mouse::BACK, Mouse::FORWARD};
    if (event->button < 5) input::send({.kind = Event::BUTTON, .button = BUTTONS[event->button], .pressed = type == EMSCRIPTEN_EVENT_MOUSEDOWN, .at = at});
    return true;
}

// Each event counts as one notch and only the sign of deltaY matters, as its unit differs between
// browsers. Sideways rolls are left to the browser.
EM_BOOL on_wheel(int, const EmscriptenWheelEvent* event, void*) {
    if (event->deltaY == 0) return false;
    for (const bool pressed : {true, false})
        input::send({.kind = Event::BUTTON, .button = event->deltaY < 0 ? Mouse::WHEEL_UP : Mouse::WHEEL_DOWN, .pressed = pressed,
                     .at = canvas(event->mouse.targetX, event->mouse.targetY)});
    return true;
}

EM_BOOL on_touch(int type, const EmscriptenTouchEvent* event, void*) {
    struct Finger { long id = -1; Vec2 at; };
    static std::vector<Finger> fingers;          // numbered from 0 in the order in which they came
    for (int i = 0; i < event->numTouches; ++i) {
        const EmscriptenTouchPoint& point = event->touches[i];
        if (!point.isChanged) continue;
        const auto has = [&](long id) { return std::find_if(fingers.begin(), fingers.end(), [id](const Finger& f) { return f.id == id; }); };
        auto finger = has(point.identifier);
        if (finger == fingers.end()) finger = has(-1);
        if (finger == fingers.end()) finger = fingers.insert(finger, Finger{});
        // The id is compared before the place is overwritten below: a finger new to its place
        // finds -1 there and has moved by zero, not by the distance from where the last one was
        // lifted.
        const Vec2 at = canvas(point.targetX, point.targetY), moved = finger->id == point.identifier ? at - finger->at : Vec2{};
        const bool ends = type == EMSCRIPTEN_EVENT_TOUCHEND || type == EMSCRIPTEN_EVENT_TOUCHCANCEL;
        *finger = {ends ? -1 : long(point.identifier), at};
        input::send({.kind = type == EMSCRIPTEN_EVENT_TOUCHMOVE ? Event::DRAG : Event::TOUCH, .finger = int(finger - fingers.begin()), .pressed = !ends,
                     .at = at, .moved = moved});
    }
    return true;
}

// Esc frees the mouse, and neither that key nor the next ones to be let go reach the page. So whoever loses the mouse
// unasked lets go of everything, and the game hears an Esc.
EM_BOOL on_mouse_lent(int, const EmscriptenPointerlockChangeEvent* now, void*) {
    // Worked out before holds_mouse changes. If the game gave the mouse back, capture_mouse has
    // already cleared it, and nothing counts as lost.
    const bool lost = holds_mouse && !now->isActive;
    holds_mouse = now->isActive;
    if (!lost) return false;
    input::send({.kind = Event::FOCUS_LOST});
    for (const bool pressed : {true, false}) input::send({.kind = Event::KEY, .key = Key::ESCAPE, .pressed = pressed});
    return false;
}

void listen() {
    const auto window = EMSCRIPTEN_EVENT_TARGET_WINDOW;
    emscripten_set_keydown_callback(window, nullptr, true, on_key);
    emscripten_set_keyup_callback(window, nullptr, true, on_key);
    emscripten_set_mousedown_callback(CANVAS, nullptr, true, on_mouse);
    emscripten_set_mouseup_callback(window, nullptr, true, on_mouse);            // a button let go outside counts, too
    emscripten_set_mousemove_callback(CANVAS, nullptr, true, on_mouse);
    emscripten_set_wheel_callback(CANVAS, nullptr, true, on_wheel);
    emscripten_set_touchstart_callback(CANVAS, nullptr, true, on_touch);
    emscripten_set_touchmove_callback(CANVAS, nullptr, true, on_touch);
    emscripten_set_touchend_callback(CANVAS, nullptr, true, on_touch);
    emscripten_set_touchcancel_callback(CANVAS, nullptr, true, on_touch);
    // Keys let go while another window has the focus never reach the page, so the game is told
    // when the focus goes.
    emscripten_set_blur_callback(window, nullptr, true, [](int, const EmscriptenFocusEvent*, void*) -> EM_BOOL {
        input::send({.kind = Event::FOCUS_LOST});
        return false;
    });
    emscripten_set_pointerlockchange_callback(EMSCRIPTEN_EVENT_TARGET_DOCUMENT, nullptr, true, on_mouse_lent);
    // While the mouse is held, this text makes the browser ask before it leaves the page. The
    // browser may word the question itself.
    emscripten_set_beforeunload_callback(nullptr, [](int, const void*, void*) { return holds_mouse ? "Leave the game?" : ""; });
}

// The length is cut to 1 after the resting zone is taken off: raw (0.8, 0.8) is 1.13 long and
// gives about (0.71, 0.71). The first case also keeps a length of 0 from being divided by.
Vec2 stick(double x, double y) {
    const Vec2 raw{float(x), float(y)};
    const float far = length(raw);
    return far <= Pad::RESTING ? Vec2{} : raw / far * std::min((far - Pad::RESTING) / (1 - Pad::RESTING), 1.0f);
}

void read_pads() {
    // Ordered by the button numbers of the browser's standard layout. 6 and 7 are the triggers,
    // which are read as analog values below and so have no bit here.
    constexpr uint32_t BUTTONS[] = {Pad::A, Pad::B, Pad::X, Pad::Y, Pad::LEFT_SHOULDER, Pad::RIGHT_SHOULDER, 0, 0, Pad::BACK, Pad::START,
                                    Pad::LEFT_STICK, Pad::RIGHT_STICK, Pad::UP, Pad::DOWN, Pad::LEFT, Pad::RIGHT};
    // The statuses below come from this sample. If it fails, pads keep their last state.
    if (emscripten_sample_gamepad_data() != EMSCRIPTEN_RESULT_SUCCESS) return;
    for (int i = 0; i < PADS; ++i) {
        EmscriptenGamepadEvent now;
        Pad& pad = pads[size_t(i)];
        // Remembered before the reset, so that PAD_LOST is sent once, in the frame in which the
        // pad goes.
        const bool was = pad.connected;
        pad = {};
        pad.connected = emscripten_get_gamepad_status(i, &now) == EMSCRIPTEN_RESULT_SUCCESS && now.connected;
        if (was && !pad.connected) input::send({.kind = Event::PAD_LOST});
        if (!pad.connected) continue;
        pad.left = stick(now.axis[0], now.axis[1]);
        pad.right = stick(now.axis[2], now.axis[3]);
        pad.left_trigger = float(now.analogButton[6]);
        pad.right_trigger = float(now.analogButton[7]);
        for (int button = 0; button < std::min(now.numButtons, int(std::size(BUTTONS))); ++button)
            if (now.digitalButton[button]) pad.buttons |= BUTTONS[button];
    }
}

}  // namespace

void frame::gather_events() {
    static const bool listening = (listen(), true);
    (void)listening;
    read_pads();
}

const Pad& input::pad(int number) {
    static const Pad none;
    for (const Pad& pad : pads)
        if (pad.connected && number-- == 0) return pad;
    return none;
}

void input::capture_mouse(bool on) {
    if (on) {
        // With true, a request that can't be made now waits for the next handler of something the
        // user did. holds_mouse is left to on_mouse_lent, since the browser may refuse.
        emscripten_request_pointerlock(CANVAS, true);
        return;
    }
    // Must come before the exit, or on_mouse_lent would take this for a loss and send an Esc.
    holds_mouse = false;
    emscripten_exit_pointerlock();
}

bool input::mouse_captured() {
    EmscriptenPointerlockChangeEvent now;
    return emscripten_get_pointerlock_status(&now) == EMSCRIPTEN_RESULT_SUCCESS && now.isActive;
}

// Shakes the device that the browser runs on, not the pads; without navigator.vibrate nothing
// happens.
void input::vibrate(int ms) {
    EM_ASM({ if (navigator.vibrate) navigator.vibrate($0); }, ms);
}

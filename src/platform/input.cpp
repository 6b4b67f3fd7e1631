#include "platform/input.h"

#include "platform/frame.h"
#include "platform/scene.h"

#include <bitset>
#include <deque>
#include <map>

namespace {

// What one device holds down. Two devices may hold the same key, and one of them let go.
struct Device {
    std::bitset<size_t(Key::COUNT)> keys;
    std::bitset<size_t(Mouse::COUNT)> buttons;
};
std::map<int, Device> devices;
std::deque<Event> queue;

bool real(int device) { return device == 0 || device == -1; }    // hands on glass and keys; all others are adapters

bool is_wheel(Mouse button) { return button == Mouse::WHEEL_UP || button == Mouse::WHEEL_DOWN; }

void remember(const Event& event) {
    if (event.kind == Event::KEY && size_t(event.key) < size_t(Key::COUNT))
        devices[event.device].keys[size_t(event.key)] = event.pressed;
    if (event.kind == Event::BUTTON && size_t(event.button) < size_t(Mouse::COUNT) && !is_wheel(event.button))
        devices[event.device].buttons[size_t(event.button)] = event.pressed;
}

// Whoever switches to another window lets go of everything, whether or not the keys come up over there.
void let_go() {
    for (auto& [number, device] : devices) {
        if (!real(number)) continue;
        const Device held = device;
        for (size_t key = 0; key < held.keys.size(); ++key)
            if (held.keys[key]) input::send({.kind = Event::KEY, .device = number, .key = Key(key)});
        for (size_t button = 0; button < held.buttons.size(); ++button)
            if (held.buttons[button]) input::send({.kind = Event::BUTTON, .device = number, .button = Mouse(button)});
    }
}

bool for_everybody(const Event& event) {
    return event.kind == Event::PAUSED || event.kind == Event::RESUMED || event.kind == Event::FOCUS_LOST;
}

}  // namespace

bool input::touch_is_mouse = false;

bool input::held(Key key) {
    for (const auto& [number, device] : devices)
        if (device.keys[size_t(key)]) return true;
    return false;
}

bool input::held(Mouse button) {
    for (const auto& [number, device] : devices)
        if (device.buttons[size_t(button)]) return true;
    return false;
}

void input::send(Event event) {
    if (event.kind == Event::FOCUS_LOST) let_go();
    remember(event);
    const bool touch = event.kind == Event::TOUCH || event.kind == Event::DRAG;
    queue.push_back(event);
    if (!touch || event.finger != 0) return;
    const bool lets_go = event.kind == Event::TOUCH && !event.pressed && devices[-1].buttons[size_t(Mouse::LEFT)];      // it began as a mouse
    if (!touch_is_mouse && !lets_go) return;
    event.device = -1;
    event.kind = event.kind == Event::TOUCH ? Event::BUTTON : Event::MOTION;
    event.button = Mouse::LEFT;
    remember(event);
    queue.push_back(event);
}

// Only what waits now: an event that a listener sends in answer is heard in the next frame.
void frame::deliver_events() {
    for (size_t left = queue.size(); left > 0; --left) {
        const Event event = std::move(queue.front());
        queue.pop_front();
        if (for_everybody(event)) {
            frame::tell(event, true);
            continue;
        }
        frame::tell_first(event) || frame::give_to_controls(event) || frame::tell(event, false);
    }
}

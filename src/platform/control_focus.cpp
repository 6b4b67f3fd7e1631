// Who hears keys and pointer: focus, hover, presses.
#include "platform/controls.h"
#include "platform/frame.h"
#include "platform/input.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/window.h"

#include <algorithm>
#include <utility>

// Takes keys, buttons and pointer moves and finds the control that hears them; the result tells
// whether the event was used up. Keys go to the focus and upwards from there, and arrows or Tab
// that nobody used move the focus. A press sets the focus and may grab a control, which then has
// the moves until it is let go. All of it goes by Controls::shown, the list left by the last
// layout, searched from its end because that lies on top. Controls are remembered as handles,
// since a call may end them between two events.
Handle<Control> Controls::focus, Controls::pointed, Controls::grabbed;

namespace {

constexpr float ASIDE = 1000;            // what lies straight ahead goes before what lies aside, however near that is
constexpr float SAME = 1;                // units
constexpr float TOUCH_ROLLS = 12;        // units: a finger that moves farther rolls the list and presses nothing
constexpr size_t REMEMBERED = 8;
constexpr int64_t PAD_WAITS = 400'000, PAD_REPEATS = 120'000;     // µs
constexpr float TILTED = 0.5f;           // part of a stick's way

std::vector<Handle<Control>> before;     // who had the focus, the last one at the end
// Set by set_focus() and cleared once the lists have rolled to the focus, so that a list rolled by
// hand afterwards isn't pulled back.
bool follow = false;
uint32_t stopped = 0;                    // mouse buttons that went down on a control: it hears them come up too
// On the screen, so that drag() can measure a finger's way and hand the same starting point to a
// list.
Vec2 pressed_at;

Control* above(const Control* control) { return dynamic_cast<Control*>(control->parent()); }

// A control counts as within itself, and null is within nothing.
bool within(const Control* control, const Control* outer) {
    for (; control; control = above(control))
        if (control == outer) return true;
    return false;
}

Rect on_screen(const Control* control) {
    return {Controls::corner(*control), control->area().size * Controls::zoomed(*control)};
}

Vec2 inside(const Control* control, Vec2 point) {
    // The way back from screen to the control's own units: with its corner at 100 and zoom 2, 120
    // becomes 10. The lower limit keeps a zoom of 0 from dividing by zero.
    return (point - Controls::corner(*control)) / std::max(Controls::zoomed(*control), 0.001f);
}

bool holds(Rect area, Vec2 point) {
    const Vec2 in = point - area.at;
    // The right and lower edges don't belong to the area, so neighbours that touch never both hold
    // a point, and an area of size 0 holds none.
    return in.x >= 0 && in.y >= 0 && in.x < area.size.x && in.y < area.size.y;
}

// The pointer is over a control as long as it is over something in it.
std::vector<Handle<Control>> under;

bool among(const std::vector<Handle<Control>>& handles, const Control* control) {
    return std::any_of(handles.begin(), handles.end(), [&](const Handle<Control>& handle) { return handle.get() == control; });
}

void point_at(Control* to) {
    // pointed also turns null when its control ends. As long as under isn't empty, those that were
    // around it have yet to hear that the pointer left.
    if (Controls::pointed.get() == to && (to || under.empty())) return;
    Controls::pointed = to;
    // The pointer may be over something inside a button, so the nearest button around it decides
    // on the hand.
    const Control* button = to;
    while (button && !dynamic_cast<const Button*>(button)) button = above(button);
    window::hand(button && !Controls::off(*button));

    std::vector<Handle<Control>> now;
    for (Control* control = to; control; control = above(control)) now.push_back(control);
    // under is new before anybody is told, so hovered() is already right within the calls.
    const std::vector<Handle<Control>> left = std::exchange(under, now);
    const auto tell = [](Control* control, bool on) {
        // Called through a copy, so on_hover may be replaced while it runs.
        if (const auto call = control->on_hover) call(on);
    };
    // From one button to another in the same row, the first hears false and then the second true;
    // the row is in both lists and hears nothing.
    for (Control* control : alive(left))
        if (!among(now, control)) tell(control, false);
    for (Control* control : alive(now))
        if (!among(left, control)) tell(control, true);
}

// How far it is from one area to another that lies that way; negative: it doesn't.
float distance_to(Rect from, Rect to, Vec2 way) {
    const auto gap = [](float a, float a_size, float b, float b_size) { return std::max({b - a - a_size, a - b - b_size, 0.0f}); };
    const Vec2 middles = to.at + to.size / 2 - from.at - from.size / 2;
    const float along = dot(middles, way);
    const float x = gap(from.at.x, from.size.x, to.at.x, to.size.x), y = gap(from.at.y, from.size.y, to.at.y, to.size.y);
    const float ahead = way.x != 0 ? x : y, aside = way.x != 0 ? y : x;
    // Refuses what lies behind, and what is beside without being ahead at all.
    if (along <= 0 || (ahead <= 0 && aside > 0)) return -1;
    const float off_middle = std::abs(way.x != 0 ? middles.y : middles.x);
    // Going right from a box of 100 by 40 at (0, 0), one at (120, 0) is 20 + 12 = 32 away. One at
    // (120, 60) is 20 + 12 + 6 + 20 + 1000 = 1058 away.
    return ahead + along * 0.1f + off_middle * 0.1f + (aside > 0 ? aside + ASIDE : 0);
}

Control* nearest(const Control* from, Vec2 way) {
    Control* best = nullptr;
    float least = 1e9f;
    for (Control* to : Controls::shown) {
        if (to == from || !Controls::reachable(to)) continue;
        const float far = distance_to(on_screen(from), on_screen(to), way);
        if (far >= 0 && far < least - SAME) least = far, best = to;           // of two equally near the first one
    }
    return best;
}

Control* next_in_order(const Control* from, int way) {
    std::vector<Control*> open;
    std::copy_if(Controls::shown.begin(), Controls::shown.end(), std::back_inserter(open), Controls::reachable);
    if (open.empty()) return nullptr;
    const auto at = std::find(open.begin(), open.end(), from);
    // Without a usable start Tab begins at the first control, and with Shift at the last.
    if (at == open.end()) return way > 0 ? open.front() : open.back();
    const int count = int(open.size());
    // Adding count keeps the remainder from being negative: from 0 backwards among 5 gives 4.
    return open[size_t((int(at - open.begin()) + way + count) % count)];
}

Vec2 way_of(Key key) {
    switch (key) {
        case Key::LEFT: return {-1, 0};
        case Key::RIGHT: return {1, 0};
        case Key::UP: return {0, -1};
        case Key::DOWN: return {0, 1};
        // No way at all tells give_key() that this key moves nothing.
        default: return {};
    }
}

// Whoever comes from a game has his hand there.
Key arrow_of(Key key) {
    switch (key) {
        case Key::A: return Key::LEFT;
        case Key::D: return Key::RIGHT;
        case Key::W: return Key::UP;
        case Key::S: return Key::DOWN;
        default: return key;
    }
}

// First the control with the focus and all above it, then the travel of the focus itself.
bool give_key(Event event) {
    Control* const focused = Controls::focus.get();
    const bool in_use = focused && Controls::reachable(focused);
    // A Field needs the letters themselves. For the rest this comes before the control is asked,
    // so a slider hears A as the left arrow.
    if (in_use && event.kind == Event::KEY && !dynamic_cast<const Field*>(focused)) event.key = arrow_of(event.key);
    if (in_use)
        for (Control* control = focused; control; control = above(control))
            if (Controls::key(*control, event)) return true;
    if (event.kind != Event::KEY) return false;

    const Vec2 way = way_of(event.key);
    if (event.key != Key::TAB && way == Vec2{}) return false;
    const bool back = event.key == Key::TAB && (input::held(Key::SHIFT) || input::held(Key::RIGHT_SHIFT));
    // Without a focus in use there is nowhere to measure from, so an arrow takes the first control
    // too.
    Control* to = event.key == Key::TAB || !in_use ? next_in_order(in_use ? focused : nullptr, back ? -1 : 1) : nearest(focused, way);
    if (to) Controls::set_focus(to);
    // An arrow that finds nothing further is still used up while a control has the focus, so it
    // doesn't reach the game from the edge of a menu.
    return to || in_use;
}

bool press(Vec2 at) {
    Control* const target = Controls::at(at);
    if (!target) return false;
    pressed_at = at;
    // The focus passes over greyed controls and goes to the nearest one around that can have it.
    for (Control* control = target; control; control = above(control))
        if (control->can_focus && !Controls::off(*control)) {
            Controls::set_focus(control);
            break;
        }
    for (Control* control = target; control; control = above(control)) {
        // Here a greyed control ends the search, so a press on it doesn't grab the list around it.
        // The press is used up all the same.
        if (Controls::off(*control)) break;
        if (!Controls::grab(*control, inside(control, at))) continue;
        Controls::grabbed = control;
        break;
    }
    return true;
}

void let_go(Vec2 at) {
    Control* const control = Controls::grabbed.get();
    // Emptied before drop(), so that whatever the release sets off finds nothing grabbed.
    Controls::grabbed = nullptr;
    if (control) Controls::drop(*control, inside(control, at), within(Controls::at(at), control));
}

void drag(const Event& event) {
    Control* const control = Controls::grabbed.get();
    const bool far = std::abs(event.at.y - pressed_at.y) > TOUCH_ROLLS;
    // Only the way up or down counts, and a slider keeps its finger.
    if (event.device == -1 && far && !dynamic_cast<Slider*>(control))
        for (Control* list = above(control); list; list = above(list))
            if (dynamic_cast<Scroll*>(list) && Controls::grab(*list, inside(list, pressed_at))) {
                Controls::drop(*control, inside(control, event.at), false);
                Controls::grabbed = list;
                break;
            }
    // Asked for anew, because the grab may have gone to a list just now.
    if (Control* now = Controls::grabbed.get()) Controls::drag(*now, inside(now, event.at));
}

bool give_button(const Event& event) {
    if (input::mouse_captured()) return false;
    if (event.button == Mouse::WHEEL_UP || event.button == Mouse::WHEEL_DOWN) {
        Control* const target = Controls::at(event.at);
        for (Control* control = target; control && event.pressed; control = above(control))
            if (Controls::roll(*control, event.button == Mouse::WHEEL_DOWN ? 1 : -1)) break;
        // Over any control that stops the pointer the wheel is used up, even if nothing there
        // rolls.
        return target;
    }
    const uint32_t bit = 1u << int(event.button);
    if (!event.pressed) {
        // The press decides who hears the release. Pressed over the game and let go over a menu,
        // it stays the game's; pressed on a control that closed since, it is still used up here.
        const bool ours = stopped & bit;
        stopped &= ~bit;
        if (event.button == Mouse::LEFT) let_go(event.at);
        if (event.device == -1) point_at(nullptr);       // a finger that is gone points at nothing
        return ours;
    }
    // A finger may come down without a move before it, so what it points at is found here first.
    point_at(Controls::at(event.at));
    const bool used = event.button == Mouse::LEFT ? press(event.at) : Controls::at(event.at) != nullptr;
    if (used) stopped |= bit;
    return used;
}

}  // namespace

bool Control::focused() const { return Controls::focus.get() == this; }
// True for the controls around the pointed one as well.
bool Control::hovered() const { return among(under, this); }
bool Control::_grabbed() const { return Controls::grabbed.get() == this; }
void Control::focus() { Controls::set_focus(this); }

Control* Controls::at(Vec2 point) {
    for (size_t k = shown.size(); k-- > 0;) {
        Control* const control = shown[k];
        // The cut is asked about too, so the part of a button that has rolled out of its list
        // doesn't catch the pointer.
        if (control->stops_pointer && !control->retired() && holds(on_screen(control), point) && holds(control->_cut, point)) return control;
    }
    return nullptr;
}

// Whatever stops the pointer everywhere keeps the focus from what lies below it, too.
bool Controls::reachable(const Control* control) {
    if (!control->can_focus || off(*control) || control->retired()) return false;
    const Vec2 screen = view::size();
    for (size_t k = shown.size(); k-- > 0;) {
        const Control* const lying = shown[k];
        // Found before anything above it covered the screen. Controls that aren't in shown come to
        // the end of the loop and can't be reached.
        if (lying == control) return true;
        const Rect area = on_screen(lying);
        const Vec2 end = area.at + area.size;
        const bool covers = area.at.x <= 0 && area.at.y <= 0 && end.x >= screen.x && end.y >= screen.y;
        // A backdrop over the whole screen doesn't shut off its own buttons, only those of the
        // menu below.
        if (lying->stops_pointer && covers && !within(control, lying)) return false;
    }
    return false;
}

void Controls::set_focus(Control* to) {
    Control* const from = focus.get();
    // Set even if the focus stays, so that asking for it again rolls the control back into sight.
    follow = true;
    if (from == to) return;
    focus = to;
    if (from) {
        // Ended controls and an older mention of this one go first, so each stands in the list
        // once.
        std::erase_if(before, [&](const Handle<Control>& old) { return !old || old.get() == from; });
        before.push_back(from);
        if (before.size() > REMEMBERED) before.erase(before.begin());
        if (const auto call = from->on_focus) call(false);
    }
    // The call above may have moved the focus on, and then this control doesn't have it any more.
    if (to && focus.get() == to)
        if (const auto call = to->on_focus) call(true);
}

void Controls::follow_focus() {
    if (!focus) {                                // an overlay closed: back to the button that opened it
        while (!before.empty() && !before.back()) before.pop_back();
        // If the last one can't be reached yet, it stays in the list and is tried again after the
        // next layout.
        if (!before.empty() && reachable(before.back().get())) {
            Control* const last = before.back().get();
            before.pop_back();
            set_focus(last);
        }
    }
    if (!follow || !focus) return;
    follow = false;
    // Lists may lie in lists, so each one around the focus rolls.
    for (Control* list = above(focus.get()); list; list = above(list))
        if (auto* scroll = dynamic_cast<Scroll*>(list)) scroll->show(focus.get());
}

// The cross and the left stick move the focus, A presses and B leads back, as long as there is something to press.
void Controls::heed_pad() {
    static uint32_t held_before = 0;
    static int64_t repeats_at = 0;
    const Vec2 stick = input::pad().left;
    uint32_t held = input::pad().buttons;
    // The stick counts as one arrow, that of its larger tilt, so a slanted push doesn't move the
    // focus two ways.
    if (std::abs(stick.x) > TILTED && std::abs(stick.x) > std::abs(stick.y)) held |= stick.x < 0 ? Pad::LEFT : Pad::RIGHT;
    else if (std::abs(stick.y) > TILTED) held |= stick.y < 0 ? Pad::UP : Pad::DOWN;
    const uint32_t fresh = held & ~held_before;
    // Kept up to date without a focus too, so a button held since before a menu opened doesn't
    // count as fresh.
    held_before = held;
    // Without a focus that can be reached B sends no Escape.
    if (fresh & Pad::B && focus && reachable(focus.get()))
        for (const bool pressed : {true, false}) input::send({.kind = Event::KEY, .key = Key::ESCAPE, .pressed = pressed});
    constexpr std::pair<uint32_t, Key> KEYS[] = {
        {Pad::UP, Key::UP}, {Pad::DOWN, Key::DOWN}, {Pad::LEFT, Key::LEFT}, {Pad::RIGHT, Key::RIGHT}, {Pad::A, Key::ENTER}};
    const int64_t now = scene::clock_us();
    // An arrow held from 0 ms moves at once, again from 400 ms on and then at least 120 ms apart.
    // A is left out below, so holding it presses once.
    const bool repeat = !fresh && now >= repeats_at;
    for (const auto& [button, key] : KEYS) {
        if (!((repeat ? held & ~Pad::A : fresh) & button)) continue;
        repeats_at = now + (repeat ? PAD_REPEATS : PAD_WAITS);
        give_key({.kind = Event::KEY, .key = key, .pressed = true, .repeat = repeat});
    }
}

bool frame::give_to_controls(const Event& event) {
    switch (event.kind) {
        case Event::KEY:
            // The game may turn the pad's A into Space; here A has pressed already.
            if (event.key == Key::SPACE && event.device != 0 && input::pad().buttons & Pad::A && Controls::focus) return true;
            // Releases of keys are never used up here.
            return event.pressed && give_key(event);
        case Event::TYPED: return give_key(event);
        case Event::BUTTON: return give_button(event);
        case Event::MOTION:
            if (input::mouse_captured()) return false;
            // While something is grabbed, hover stays as it was and the move is used up wherever
            // the pointer is.
            if (Controls::grabbed) {
                drag(event);
                return true;
            }
            point_at(Controls::at(event.at));
            return bool(Controls::pointed);
        default: return false;
    }
}

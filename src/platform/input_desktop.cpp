/*
 * Turns what SDL reports into the game's own input. Each frame, frame::gather_events empties SDL's
 * queue through take, which hands keys, mouse and touches on to input::send and opens or closes
 * pads. Then read_pads samples the open pads into the list that input::pad hands out. The sampling
 * comes last, so a pad plugged in this frame is read at once and a closed one is passed over.
 */
#include "platform/frame.h"
#include "platform/input.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <vector>

// Keys, mouse, touch and pads as the desktop's system reports them.

namespace {

// A null device marks a free place. The id is SDL's instance id, by which a removal names the pad;
// it is not the device index that connect receives.
struct Connected { SDL_GameController* device; SDL_JoystickID id; Pad pad; };
std::vector<Connected> pads;        // a lost one keeps its place until another takes it, so that numbers stay

// From window units to those of the interface: at a ui_scale of 2, x = 300 becomes 150. The floor
// of 0.01 keeps a scale of 0 from dividing by zero.
Vec2 canvas(float x, float y) { return Vec2{x, y} / std::max(view::ui_scale, 0.01f); }

Mouse mouse_button(int button) {
    switch (button) {
        case SDL_BUTTON_LEFT: return Mouse::LEFT;
        case SDL_BUTTON_RIGHT: return Mouse::RIGHT;
        case SDL_BUTTON_MIDDLE: return Mouse::MIDDLE;
        case SDL_BUTTON_X1: return Mouse::BACK;
        default: return Mouse::FORWARD;
    }
}

// A wheel can't be held, so each notch is a press followed at once by its release: wheel.y = -2
// sends WHEEL_DOWN pressed, released, pressed, released. A purely sideways roll has y = 0 and
// sends nothing.
void roll_wheel(const SDL_MouseWheelEvent& wheel) {
    int x, y;
    SDL_GetMouseState(&x, &y);
    const Mouse way = wheel.y > 0 ? Mouse::WHEEL_UP : Mouse::WHEEL_DOWN;
    for (int notch = 0; notch < std::abs(wheel.y); ++notch)
        for (const bool pressed : {true, false})
            input::send({.kind = Event::BUTTON, .button = way, .pressed = pressed, .at = canvas(float(x), float(y))});
}

void touch(const SDL_TouchFingerEvent& finger, Event::Kind kind, bool pressed) {
    static std::vector<SDL_FingerID> fingers;    // numbered from 0 in the order in which they came
    auto at = std::find(fingers.begin(), fingers.end(), finger.fingerId);
    if (at == fingers.end()) {
        // -1 marks a number that has become free. With fingers 0 and 1 down, lifting 0 lets the
        // next finger be 0 again, while the other stays 1.
        at = std::find(fingers.begin(), fingers.end(), SDL_FingerID(-1));
        if (at == fingers.end()) at = fingers.insert(at, finger.fingerId);
        *at = finger.fingerId;
    }
    const int number = int(at - fingers.begin());
    if (kind == Event::TOUCH && !pressed) *at = SDL_FingerID(-1);
    // SDL gives a finger's place and movement as fractions of the window, so both are multiplied
    // by the size.
    const Vec2 size = view::size();
    input::send({.kind = kind, .finger = number, .pressed = pressed, .at = Vec2{finger.x, finger.y} * size,
                 .moved = Vec2{finger.dx, finger.dy} * size});
}

void connect(int index) {
    SDL_GameController* device = SDL_GameControllerOpen(index);
    if (!device) return;
    const SDL_JoystickID id = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(device));
    for (const Connected& known : pads)
        if (known.device && known.id == id) return;
    auto place = std::find_if(pads.begin(), pads.end(), [](const Connected& pad) { return !pad.device; });
    if (place == pads.end()) place = pads.insert(place, Connected{});
    *place = {device, id, {}};
    place->pad.connected = true;
}

void disconnect(SDL_JoystickID id) {
    for (Connected& lost : pads) {
        if (!lost.device || lost.id != id) continue;
        SDL_GameControllerClose(lost.device);
        // The place stays, with a null device that read_pads and input::pad skip, and its Pad is
        // back to zeros.
        lost = {};
        input::send({.kind = Event::PAD_LOST});
    }
}

// The resting zone comes off the length, not off each axis, so the direction stays and the range
// begins at 0 again: raw (0.56, 0) gives (0.56 - 0.12) / 0.88 = 0.5.
Vec2 stick(SDL_GameController* device, SDL_GameControllerAxis x, SDL_GameControllerAxis y) {
    const Vec2 raw{float(SDL_GameControllerGetAxis(device, x)) / 32767, float(SDL_GameControllerGetAxis(device, y)) / 32767};
    const float far = length(raw);
    return far <= Pad::RESTING ? Vec2{} : raw / far * std::min((far - Pad::RESTING) / (1 - Pad::RESTING), 1.0f);
}

void read_pads() {
    constexpr std::pair<SDL_GameControllerButton, uint32_t> BUTTONS[] = {
        {SDL_CONTROLLER_BUTTON_A, Pad::A}, {SDL_CONTROLLER_BUTTON_B, Pad::B},
        {SDL_CONTROLLER_BUTTON_X, Pad::X}, {SDL_CONTROLLER_BUTTON_Y, Pad::Y},
        {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, Pad::LEFT_SHOULDER}, {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, Pad::RIGHT_SHOULDER},
        {SDL_CONTROLLER_BUTTON_BACK, Pad::BACK}, {SDL_CONTROLLER_BUTTON_START, Pad::START},
        {SDL_CONTROLLER_BUTTON_DPAD_UP, Pad::UP}, {SDL_CONTROLLER_BUTTON_DPAD_DOWN, Pad::DOWN},
        {SDL_CONTROLLER_BUTTON_DPAD_LEFT, Pad::LEFT}, {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, Pad::RIGHT},
        {SDL_CONTROLLER_BUTTON_LEFTSTICK, Pad::LEFT_STICK}, {SDL_CONTROLLER_BUTTON_RIGHTSTICK, Pad::RIGHT_STICK}};
    for (auto& [device, id, pad] : pads) {
        if (!device) continue;
        pad.left = stick(device, SDL_CONTROLLER_AXIS_LEFTX, SDL_CONTROLLER_AXIS_LEFTY);
        pad.right = stick(device, SDL_CONTROLLER_AXIS_RIGHTX, SDL_CONTROLLER_AXIS_RIGHTY);
        pad.left_trigger = float(SDL_GameControllerGetAxis(device, SDL_CONTROLLER_AXIS_TRIGGERLEFT)) / 32767;
        pad.right_trigger = float(SDL_GameControllerGetAxis(device, SDL_CONTROLLER_AXIS_TRIGGERRIGHT)) / 32767;
        // Bits are only added below, so a button let go since the last frame has to be cleared
        // here.
        pad.buttons = 0;
        for (const auto& [theirs, ours] : BUTTONS)
            if (SDL_GameControllerGetButton(device, theirs)) pad.buttons |= ours;
    }
}

void take(const SDL_Event& event) {
    switch (event.type) {
        case SDL_KEYDOWN:
        case SDL_KEYUP:    // SDL numbers keys like USB keyboards, as we do
            input::send({.kind = Event::KEY, .key = Key(event.key.keysym.scancode), .pressed = event.type == SDL_KEYDOWN,
                         .repeat = event.key.repeat != 0});
            break;
        case SDL_TEXTINPUT: input::send({.kind = Event::TYPED, .typed = event.text.text}); break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            if (event.button.which == SDL_TOUCH_MOUSEID) break;    // input::touch_is_mouse does that
            input::send({.kind = Event::BUTTON, .button = mouse_button(event.button.button),
                         .pressed = event.type == SDL_MOUSEBUTTONDOWN,
                         .at = canvas(float(event.button.x), float(event.button.y))});
            break;
        case SDL_MOUSEMOTION: {
            if (event.motion.which == SDL_TOUCH_MOUSEID) break;
            // Captured motion stays in the mouse's own units; otherwise it is scaled like the
            // position. At a ui_scale of 2, a way of 10 is sent as 10 or as 5.
            const Vec2 way{float(event.motion.xrel), float(event.motion.yrel)};
            input::send({.kind = Event::MOTION, .at = canvas(float(event.motion.x), float(event.motion.y)),
                         .moved = input::mouse_captured() ? way : canvas(way.x, way.y)});
            break;
        }
        case SDL_MOUSEWHEEL: roll_wheel(event.wheel); break;
        case SDL_FINGERDOWN: touch(event.tfinger, Event::TOUCH, true); break;
        case SDL_FINGERUP: touch(event.tfinger, Event::TOUCH, false); break;
        case SDL_FINGERMOTION: touch(event.tfinger, Event::DRAG, true); break;
        case SDL_CONTROLLERDEVICEADDED: connect(event.cdevice.which); break;
        case SDL_CONTROLLERDEVICEREMOVED: disconnect(event.cdevice.which); break;
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) input::send({.kind = Event::FOCUS_LOST});
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) input::send({.kind = Event::RESIZED});
            break;
        case SDL_QUIT: scene::quit(); break;
        default: break;
    }
}

}  // namespace

void frame::gather_events() {
    if (!SDL_WasInit(SDL_INIT_EVENTS)) return;    // a blind run hears sent events alone
    // On starting, this part of SDL queues an added event for each pad already plugged in, so the
    // loop below finds those too.
    if (!SDL_WasInit(SDL_INIT_GAMECONTROLLER)) SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);
    for (SDL_Event event; SDL_PollEvent(&event);) take(event);
    read_pads();
}

// Counts only places with a device: if the first is free, number 0 is the second. The reference
// points into pads and holds until connect makes the vector grow.
const Pad& input::pad(int number) {
    static const Pad none;
    for (const Connected& one : pads)
        if (one.device && number-- == 0) return one.pad;
    return none;
}

void input::capture_mouse(bool on) {
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetRelativeMouseMode(on ? SDL_TRUE : SDL_FALSE);
}

bool input::mouse_captured() { return SDL_WasInit(SDL_INIT_VIDEO) && SDL_GetRelativeMouseMode(); }

void input::vibrate(int ms) {
    // Both motors of every open pad run at 0x6000 of 0xFFFF, about three eighths; a negative time
    // counts as 0.
    for (const Connected& pad : pads)
        if (pad.device) SDL_GameControllerRumble(pad.device, 0x6000, 0x6000, Uint32(std::max(ms, 0)));
}

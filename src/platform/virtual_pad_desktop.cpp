/*
 * Plugs a virtual controller into SDL, turns the state of a Pad into raw axis and button values,
 * and unplugs it at the end. The constructor keeps the opened joystick in _wire, which the other
 * two methods use. When no pad could be attached, _wire stays null and both do nothing.
 */
#include "platform/virtual_pad.h"

#include "platform/print.h"

#include <SDL.h>

VirtualPad::VirtualPad() {
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");             // without a display no window has the focus
    if (!SDL_WasInit(SDL_INIT_GAMECONTROLLER)) SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);
    const int place = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX, SDL_CONTROLLER_BUTTON_MAX, 0);
    if (place < 0) warn("No pad: %s", SDL_GetError());
    else _wire = SDL_JoystickOpen(place);
    set({});
}

VirtualPad::~VirtualPad() {
    if (!_wire) return;
    SDL_Joystick* const wire = static_cast<SDL_Joystick*>(_wire);
    // The id has to be read before closing, which ends the use of the pointer. It finds the pad
    // again even if its place has changed since it was attached.
    const SDL_JoystickID id = SDL_JoystickInstanceID(wire);
    SDL_JoystickClose(wire);
    for (int place = SDL_NumJoysticks() - 1; place >= 0; --place)       // pads move up when one before them goes
        if (SDL_JoystickGetDeviceInstanceID(place) == id) SDL_JoystickDetachVirtual(place);
}

void VirtualPad::set(const Pad& held) {
    SDL_Joystick* const wire = static_cast<SDL_Joystick*>(_wire);
    if (!wire) return;
    const auto axis = [&](int number, float tilt) { SDL_JoystickSetVirtualAxis(wire, number, Sint16(tilt * 32767)); };
    axis(SDL_CONTROLLER_AXIS_LEFTX, held.left.x), axis(SDL_CONTROLLER_AXIS_LEFTY, held.left.y);
    axis(SDL_CONTROLLER_AXIS_RIGHTX, held.right.x), axis(SDL_CONTROLLER_AXIS_RIGHTY, held.right.y);
    // Triggers go from 0 to 1 but their axes from end to end: 0 becomes -32767, 0.5 becomes 0 and
    // 1 becomes 32767.
    axis(SDL_CONTROLLER_AXIS_TRIGGERLEFT, held.left_trigger * 2 - 1), axis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, held.right_trigger * 2 - 1);
    constexpr std::pair<SDL_GameControllerButton, uint32_t> BUTTONS[] = {
        {SDL_CONTROLLER_BUTTON_A, Pad::A}, {SDL_CONTROLLER_BUTTON_B, Pad::B}, {SDL_CONTROLLER_BUTTON_X, Pad::X}, {SDL_CONTROLLER_BUTTON_Y, Pad::Y},
        {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, Pad::LEFT_SHOULDER}, {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, Pad::RIGHT_SHOULDER},
        {SDL_CONTROLLER_BUTTON_BACK, Pad::BACK}, {SDL_CONTROLLER_BUTTON_START, Pad::START},
        {SDL_CONTROLLER_BUTTON_DPAD_UP, Pad::UP}, {SDL_CONTROLLER_BUTTON_DPAD_DOWN, Pad::DOWN},
        {SDL_CONTROLLER_BUTTON_DPAD_LEFT, Pad::LEFT}, {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, Pad::RIGHT}};
    // Writes released buttons too, so what is missing from `held` is let go.
    for (const auto& [theirs, ours] : BUTTONS) SDL_JoystickSetVirtualButton(wire, theirs, (held.buttons & ours) != 0);
}

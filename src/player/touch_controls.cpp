/*
 * Turns fingers on the glass into play: some buttons become key and mouse events marked with DEV,
 * while the stick, the pedals and the camera are handed on directly. Touches enter through
 * hear_first, and _touch gives a finger one role: button, stick, look or pinch. What fingers hold
 * is kept in _held, _toggles, _keys and _clicks, and release_all undoes the lot when play stops,
 * focus is lost or he changes between foot and car. step fills the car's pedals frame by frame,
 * and draw shows the same buttons() that _touch tests.
 */
#include "player/touch_controls.h"

#include "activities/side_jobs.h"
#include "core/game.h"
#include "core/settings.h"
#include "core/ui_kit.h"
#include "core/weapons.h"
#include "frontend/hud_pieces.h"
#include "frontend/phone.h"
#include "player/player.h"
#include "rules/guide.h"
#include "vehicles/car.h"

#include "platform/canvas.h"
#include "platform/font.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float STICK_SIDE = 0.42f;              // part of the screen's width where the stick may begin
constexpr float STICK_WAY = 75;                  // units of the layout to its full tilt
constexpr float NEAR_CAR = 5;                    // m

void ring(Canvas& canvas, Vec2 at, float radius, Color fill, Color edge, float width) {
    canvas.disc(at, radius, fill);
    canvas.arc(at, radius, width, edge);
}

// Centres the text on the point: half its width to the left, and 0.36 of its size down. The size
// is cut to a whole number of at least 6, so 23.3 is drawn at 23, about 8.3 below the point. The
// dark copy goes first, with the same alpha, to keep light words readable on a bright scene.
void label(Canvas& canvas, Vec2 at, std::string_view text, float size, Color color) {
    const Font& font = *UiKit::font();
    const int whole = std::max(int(size), 6);
    const Vec2 from = at + Vec2{-font.width(text, whole) / 2, 0.36f * float(whole)};
    canvas.text(from, text, font, whole, {0.04f, 0, 0.06f, color.a}, 2);
    canvas.text(from, text, font, whole, color);
}

}  // namespace

TouchControls* TouchControls::I = nullptr;
bool TouchControls::shown = false;

TouchControls::TouchControls(Game* game) : game(game), _debug(run::flag("--touchdebug") || Settings::url_flag("touchdebug")) {
    name = "TouchControls";
    layer = 60;
    runs = ALWAYS;
    stops_pointer = false;
    I = this;
}

// Clears the pointer only if it still points here, so that an instance made later keeps its place.
TouchControls::~TouchControls() {
    if (I == this) I = nullptr;
}

Vec2 TouchControls::move_vec() { return on() && I->_stick >= 0 ? I->_stick_v : Vec2{}; }

void TouchControls::haptic(int ms) {
    if (on() && Settings::on("haptics")) input::vibrate(ms);
}

// The shorter side counts, so turning the device does not change the scale. 720 gives 1, 1080
// gives 1.5, and a touch_size of 120 makes that 1.8. Both factors are clamped, so an odd screen or
// setting cannot make buttons vanish or fill the view.
float TouchControls::size_for(Vec2 screen) {
    return std::clamp(std::min(screen.x, screen.y) / 720, 0.55f, 2.0f) * std::clamp(Settings::get_v("touch_size") / 100, 0.6f, 1.6f);
}

void TouchControls::entered() {
    // Or-ed in, so a touch noticed before this is not forgotten.
    shown |= Settings::mobile() || run::flag("--touch");
    _notice = add<Control>("Rotate");
    _notice->layer = 1;
    Label* const text = _notice->add(UiKit::label("ROTATE YOUR DEVICE\nTOLVGAME plays in landscape", 60, UiKit::PINK));
    text->align = Align::CENTER;
    text->wraps = true;
    _notice->visible = false;
}

// Built anew at each call from what he drives, holds and stands near, so a button can come or go
// between two touches. Places are measured from the right and the lower or upper edge, scaled by
// k. The order matters to _touch: where two circles overlap, the earlier one wins.
std::vector<TouchControls::Button> TouchControls::buttons() const {
    const Vec2 screen = area().size;
    const float W = screen.x, H = screen.y, k = size_for(screen), r = 54 * k, rs = 40 * k, bx = W - 90 * k, by = H - 90 * k;
    std::vector<Button> all{{"pause", "II", {W - 46 * k, 46 * k}, 30 * k}};
    const Player& player = *game->player;
    if (const Car* const car = player.car.get()) {
        const bool heli = car->kind == "heli", tank = car->kind == "tank", wings = car->kind == "plane" || car->kind == "glider";
        all.push_back({"gas", "GAS", {bx, by - 30 * k}, 1.15f * r});
        all.push_back({"brake", "BRAKE", {bx - 135 * k, by + 10 * k}, r});
        // Only the words change with the vehicle. The id stays "hand", so it sends SPACE and sets
        // the handbrake in each case.
        all.push_back({"hand", heli ? "UP" : wings ? "PULL" : "DRIFT", {bx - 120 * k, by - 125 * k}, 1.1f * rs});
        if (heli) all.push_back({"down", "DOWN", {bx - 250 * k, by - 150 * k}, rs});
        all.push_back({"shoot", tank ? "FIRE" : "HORN", {bx, by - 175 * k}, tank ? 1.25f * rs : rs});
        if (tank) all.push_back({"aim", "MG", {bx - 240 * k, by - 150 * k}, rs});
        all.push_back({"enter", "EXIT", {bx - 230 * k, by - 40 * k}, rs});
        all.push_back({"radio", "RADIO", {W - 140 * k, 46 * k}, 30 * k});
        if (SideJobs::I && (SideJobs::I->active() || !SideJobs::job_for(car).empty())) all.push_back({"job", "JOB", {W - 220 * k, 46 * k}, 30 * k});
        return all;
    }
    const Gun* const gun = gun_of(player.weapon());
    all.push_back({"shoot", player.weapon() == "none" ? "PUNCH" : "FIRE", {bx, by - 30 * k}, 1.2f * r});
    all.push_back({"jump", "JUMP", {bx - 150 * k, by + 10 * k}, rs});
    if (gun) {
        all.push_back({"aim", "AIM", {bx - 10 * k, by - 185 * k}, 1.05f * rs});
        all.push_back({"dive", "DIVE", {bx - 135 * k, by - 120 * k}, rs});
        const auto rounds = player.ammo.find(player.weapon());
        // Offered only if the magazine is not full and there is something to fill it with. find
        // leaves the ammo untouched for a gun that has no entry yet.
        if (rounds != player.ammo.end() && rounds->second.loaded < gun->mag && rounds->second.reserve > 0) all.push_back({"reload", "R", {bx - 265 * k, by - 60 * k}, 0.8f * rs});
    }
    all.push_back({"dodge", "ROLL", {bx - 255 * k, by + 25 * k}, 0.85f * rs});
    all.push_back({"sprint", "RUN", {bx - 250 * k, by - 170 * k}, 0.8f * rs});
    all.push_back({"weapon", "GUN >", {W - 140 * k, 46 * k}, 30 * k});
    all.push_back({"bt", "SLOW-MO", {W - 250 * k, 46 * k}, 30 * k});
    bool car_there = false;
    for (const Car* car : alive(game->cars)) car_there |= car->reach(player.position) < NEAR_CAR;
    if (car_there) all.push_back({"enter", "CAR", {bx - 120 * k, by - 260 * k}, 1.1f * rs});
    return all;
}

// A button acts in one of three ways: HELD ones and "shoot" follow the finger down and up, TAPS
// fire once on the press, and "aim" and "sprint" switch over at each press. "gas" and "brake"
// match nothing here and do nothing, because step reads them from _held.
void TouchControls::_press(const std::string& id, bool down) {
    struct Held { std::string_view id; Key key; };
    constexpr Held HELD[] = {{"jump", Key::SPACE}, {"hand", Key::SPACE}, {"down", Key::SHIFT}};
    constexpr Held TAPS[] = {{"pause", Key::ESCAPE}, {"enter", Key::F}, {"reload", Key::R}, {"radio", Key::Q}, {"bt", Key::Z}, {"dodge", Key::X}, {"job", Key::J}};
    for (const Held& one : HELD)
        if (one.id == id) return _key(one.key, down);
    if (id == "shoot") return _mouse(Mouse::LEFT, down);
    if (!down) return;
    if (id == "dive" && game->player) return game->player->shootdodge_any();
    for (const Held& one : TAPS)
        if (one.id == id) return _tap(one.key);
    // One notch of the wheel, pressed and let go at once. It goes past _mouse, so nothing is left
    // in _clicks to release.
    if (id == "weapon")
        for (const bool pressed : {true, false}) input::send({.kind = Event::BUTTON, .device = DEV, .button = Mouse::WHEEL_DOWN, .pressed = pressed});
    if (id != "aim" && id != "sprint") return;
    // The first press holds the key or button down and the second lets it go. Lifting the finger
    // changes nothing, since releases have returned above.
    const bool now = !_toggles.contains(id);
    if (now) _toggles.insert(id);
    else _toggles.erase(id);
    id == "aim" ? _mouse(Mouse::RIGHT, now) : _key(Key::SHIFT, now);
}

bool TouchControls::hear(const Event& event) {
    if (event.kind == Event::FOCUS_LOST) release_all();
    return false;
}

// Runs for touches even in menus, where it only notes that there is a touch screen and returns
// false. Only while playing does _touch get them.
bool TouchControls::hear_first(const Event& event) {
    const bool glass = event.kind == Event::TOUCH || event.kind == Event::DRAG, playing = game && !scene::paused && game->started && game->player;
    if (glass) {
        shown = _seen_touch = true;
        if (event.kind == Event::TOUCH && !event.pressed) _points.erase(event.finger);
        else if (_debug) _points[event.finger] = event.at;
        return playing && _touch(event);
    }
    // Stands in for touch on a mobile device until the first real touch arrives. After that
    // _seen_touch shuts this way off, or one finger could count twice.
    if (playing && on() && Settings::mobile() && !_seen_touch && event.device == 0 && _mouse_touches(event)) return true;
    // Events sent from here carry DEV. Without this test, pressing a button on the glass would
    // look like a keyboard in use and hide the controls.
    const bool by_hand = event.device != DEV && event.device != -1;
    // A key press or a mouse move of more than 2 hides the controls, smaller jitter does not. What
    // was held is let go then, for its buttons are no longer there to be lifted from.
    if (shown && !Settings::mobile() && by_hand && ((event.kind == Event::KEY && event.pressed) || (event.kind == Event::MOTION && length(event.moved) > 2))) {
        shown = false;
        release_all();
    }
    return false;
}

// Browsers may call the first finger a mouse. Its button is let go at once, or he would shoot wherever he is touched.
bool TouchControls::_mouse_touches(const Event& event) {
    // With no button down, the motion is swallowed. Otherwise it is a drag.
    if (event.kind == Event::MOTION) return _mouse_ups == 0 || _touch({.kind = Event::DRAG, .pressed = true, .at = event.at});
    if (event.kind != Event::BUTTON || event.button != Mouse::LEFT) return false;
    if (event.pressed) {
        // Two releases are counted on: the one sent on the next line and the finger's own. The
        // first takes the count from 2 to 1 and is swallowed, the second from 1 to 0 and is passed
        // on as the lift.
        _mouse_ups = 2;
        input::send({.kind = Event::BUTTON, .button = Mouse::LEFT});
    } else if (_mouse_ups == 0 || --_mouse_ups > 0) {
        return true;
    }
    return _touch({.kind = Event::TOUCH, .pressed = event.pressed, .at = event.at});
}

bool TouchControls::_touch(const Event& event) {
    const Vec2 p = event.at;
    const int finger = event.finger;
    const float k = size_for(area().size);
    if (_portrait()) return release_all(), true;
    if (event.kind == Event::TOUCH && event.pressed) {
        // Buttons come before stick and look, and reach 12% past their drawn edge: a radius of 50
        // answers up to 56.
        for (const Button& button : buttons())
            if (length(button.centre - p) <= 1.12f * button.radius) {
                // The finger keeps the id, not the place. So its lift releases the right key even
                // if it has slid away or the button is gone by then.
                _held[finger] = button.id;
                haptic(12);
                _press(button.id, true);
                return true;
            }
        // The elevator has no button: one touches the words that offer it.
        if (const Vec2 off = p / area().size - Vec2{0.5f, hud::PROMPT_AT}; std::abs(off.x) < 0.15f && std::abs(off.y) < 0.05f && prompt(*game).starts_with("E –")) return _tap(Key::E), true;
        // The first finger in the left 42% takes the stick, on a width of 1000 that is below 420.
        // Any other finger takes the look, the next one the pinch, and further ones get no role. A
        // second finger on the left therefore turns the camera.
        if (p.x < STICK_SIDE * area().size.x && _stick < 0) _stick = finger, _stick_at = p, _stick_v = {};
        else if (_look < 0) _look = finger, _look_at = p;
        else if (_pinch < 0) _pinch = finger, _pinch_at = p;
    } else if (event.kind == Event::TOUCH) {
        if (const auto held = _held.find(finger); held != _held.end()) {
            // Copied, because the erase below destroys the string in the map.
            const std::string id = held->second;
            _held.erase(held);
            _press(id, false);
        }
        if (finger == _stick) _stick = -1, _stick_v = {};
        // The pinch ends with the look finger, as it is measured against it. The finger that
        // remains does nothing until it is put down again.
        if (finger == _look) _look = _pinch = -1;
        if (finger == _pinch) _pinch = -1;
    } else if (finger == _stick) {
        // The tilt is never longer than 1. At k = 1, a finger 100 to the right of the middle drags
        // the middle along by 25 and gives (75, 0) / 75 = (1, 0).
        const float most = STICK_WAY * k;
        const Vec2 way = p - _stick_at;
        if (length(way) > most) _stick_at += way - unit(way) * most;         // its middle comes along, so that turning back answers at once
        _stick_v = (p - _stick_at) / most;
    } else if ((finger == _look || finger == _pinch) && _pinch >= 0) {
        // Fingers moving from 200 to 250 apart give 200 / 250 = 0.8. One event changes the zoom by
        // no more than 0.8 to 1.25, and distances of 8 or less are skipped, where the ratio would
        // leap or divide by zero. The look finger's place is kept up to date here too, so the view
        // does not jump when the pinch ends.
        const float before = length(_look_at - _pinch_at);
        (finger == _look ? _look_at : _pinch_at) = p;
        const float after = length(_look_at - _pinch_at);
        if (before > 8 && after > 8) game->player->zoom_by(std::clamp(before / after, 0.8f, 1.25f));
    } else if (finger == _look) {
        game->player->touch_look((p - _look_at) * (1.6f * Settings::get_v("touch_sens") / 100));
        _look_at = p;
    }
    return true;
}

// The 5% margin keeps a nearly square window playable: 1000 by 1040 passes as landscape, 1000 by
// 1060 does not.
bool TouchControls::_portrait() const {
    const Vec2 screen = view::size();
    return screen.y > 1.05f * screen.x && (shown || Settings::mobile());
}

void TouchControls::step(float dt) {
    if (_debug) _tell_touches(dt);
    Player* const player = game ? game->player : nullptr;
    const bool plays = on() && player && game->started && !scene::paused && !_portrait();
    _notice->visible = _portrait();
    input::touch_is_mouse = !(on() && game->started && !scene::paused);       // menus are touched like clicked
    if (player && _was_on != on()) player->by_touch = _was_on = on();
    visible = on() || _portrait() || _debug;
    if (_debug) redraw();
    // Reached in every frame without play, so a lift that was missed during a pause leaves no key
    // stuck. release_all returns early when there is nothing to do.
    if (!plays) return release_all();

    const bool drives = player->car.get() != nullptr;
    if (drives != _drove) {                      // what was held on foot is not meant for the car
        _drove = drives;
        // The stick is saved across the release, so a thumb that rests on it goes on steering
        // without being lifted. _stick_at needs no saving, as release_all leaves it alone.
        const Vec2 stick = _stick_v;
        const int finger = _stick;
        release_all();
        _stick = finger, _stick_v = stick;
    }
    if (drives) {
        const auto down = [&](std::string_view id) { return std::any_of(_held.begin(), _held.end(), [&](const auto& one) { return one.second == id; }); };
        Pedals& pedals = Car::touch_in;
        // Brake beats gas, and both beat the stick. Screen y grows downwards, so a stick pushed up
        // to -0.6 gives a throttle of 0.6. Tilts up to 0.25 are ignored, to let him steer sideways
        // without driving off.
        pedals.throttle = down("brake") ? -1.0f : down("gas") ? 1.0f : std::abs(_stick_v.y) > 0.25f ? -_stick_v.y : 0.0f;
        pedals.steer = std::abs(_stick_v.x) > 0.08f ? -_stick_v.x : 0.0f;
        pedals.handbrake = down("hand");
    }
    redraw();
}

// Lets go of whatever the glass holds, with proper release events, so that the rest of the game
// does not go on seeing a key as down.
void TouchControls::release_all() {
    if (_held.empty() && _toggles.empty() && _keys.empty() && _clicks.empty() && _stick < 0 && _look < 0 && _pinch < 0) return;
    _held.clear(), _toggles.clear();
    // Walks over a copy, because _key erases from _keys and would break the loop. The same goes
    // for _clicks below.
    for (const Key key : std::set<Key>(_keys)) _key(key, false);
    for (const Mouse button : std::set<Mouse>(_clicks)) _mouse(button, false);
    _stick = _look = _pinch = -1;
    _stick_v = {};
    Car::touch_in = {};
}

// _keys mirrors what has been sent as down. A repeated press or a release without a press is
// dropped, so presses and releases stay in pairs.
void TouchControls::_key(Key key, bool down) {
    if (down == _keys.contains(key)) return;
    if (down) _keys.insert(key);
    else _keys.erase(key);
    input::send({.kind = Event::KEY, .device = DEV, .key = key, .pressed = down});
}

// Both halves go out at once and past _keys, so release_all never has to undo a tap.
void TouchControls::_tap(Key key) {
    for (const bool down : {true, false}) input::send({.kind = Event::KEY, .device = DEV, .key = key, .pressed = down});
}

// Works like _key, but reports the middle of the screen, not the finger's place on the button.
void TouchControls::_mouse(Mouse button, bool down) {
    if (down == _clicks.contains(button)) return;
    if (down) _clicks.insert(button);
    else _clicks.erase(button);
    input::send({.kind = Event::BUTTON, .device = DEV, .button = button, .pressed = down, .at = area().size * 0.5f});
}

bool TouchControls::_lit(const std::string& id) const {
    return _toggles.contains(id) || std::any_of(_held.begin(), _held.end(), [&](const auto& one) { return one.second == id; });
}

void TouchControls::draw(Canvas& canvas) {
    const Vec2 screen = area().size;
    if (_portrait()) return canvas.rect({{0, 0}, screen}, {0.04f, 0, 0.07f, 0.96f});
    if (_debug) _draw_touches(canvas);
    if (!on() || !game->started || !game->player || scene::paused) return;
    const float k = size_for(screen);
    constexpr Color DARK{0.06f, 0, 0.1f, 0.4f}, PINK{1, 0.25f, 0.65f, 0.55f}, CYAN{0.2f, 0.95f, 1, 0.95f}, FAINT{1, 0.85f, 0.97f, 0.6f};
    // While a finger holds the stick, its ring sits where that finger began. Otherwise it waits at
    // a fixed spot in the lower left, though a touch elsewhere on that side works as well.
    const Vec2 base = _stick >= 0 ? _stick_at : Vec2{300 * k, screen.y - 130 * k};
    ring(canvas, base, 78 * k, {1, 1, 1, 0.07f}, {1, 0.25f, 0.65f, 0.7f}, 3 * k);
    canvas.disc(base + _stick_v * (STICK_WAY * k), 34 * k, PINK);
    if (_stick < 0) {
        label(canvas, base + Vec2{0, 108 * k}, game->player->car.get() ? "STEER" : "MOVE", 15 * k, {1, 1, 1, 0.8f});
        if (!Phone::I || !Phone::I->phone_out()) label(canvas, {0.62f * screen.x, 0.18f * screen.y}, "drag here to look", 15 * k, {1, 1, 1, 0.5f});
    }
    for (const Button& button : buttons()) {
        const bool lit = _lit(button.id);
        ring(canvas, button.centre, button.radius, lit ? PINK : DARK, lit ? CYAN : FAINT, 2.5f * k);
        label(canvas, button.centre, button.label, std::clamp(0.36f * button.radius, 11.0f, 30.0f), {1, 1, 1, 0.95f});
    }
}

// For phones that nobody can look into.
void TouchControls::_tell_touches(float dt) {
    // Adds up frame times and speaks about once a second, so the log is not flooded.
    if ((_told += dt) < 1) return;
    _told = 0;
    const auto word = [](bool yes) { return yes ? "true" : "false"; };
    std::string points;
    for (const auto& [finger, at] : _points) points += format("%s%d: (%.0f, %.0f)", points.empty() ? "" : ", ", finger, double(at.x), double(at.y));
    const Vec2 pad = area().size;
    const Vec3 here = game ? game->player_world_pos() : Vec3{};
    say("TOUCHDBG shown=%s on=%s mobile=%s seen=%s joy=%d v=(%.2f,%.2f) look=%d pts={%s} pad=(%.0f, %.0f) pos=(%.1f,%.1f)", word(shown), word(on()),
        word(Settings::mobile()), word(_seen_touch), _stick, double(_stick_v.x), double(_stick_v.y), _look, points.c_str(), double(pad.x), double(pad.y),
        double(here.x), double(here.z));
}

void TouchControls::_draw_touches(Canvas& canvas) const {
    for (const auto& [finger, at] : _points) canvas.disc(at, 26, {0.2f, 1, 0.3f, 0.5f});
    label(canvas, {area().size.x / 2, 30}, format("TOUCHDEBUG joy=%d v=(%.2f, %.2f) pts=%d seen=%s", _stick, double(_stick_v.x), double(_stick_v.y),
                                                  int(_points.size()), _seen_touch ? "true" : "false"), 18, {1, 1, 1, 1});
}

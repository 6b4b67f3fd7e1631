#include "core/game.h"
#include "core/settings.h"
#include "core/weapons.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/combat.h"
#include "player/gamepad.h"
#include "player/player.h"
#include "rules/occupants.h"

#include "platform/camera.h"
#include "platform/input.h"
#include "platform/run.h"
#include "platform/scene.h"

#include <algorithm>

// What the player's keys and clicks do at once. What is held down is read in on_foot.cpp.

namespace {

constexpr float CLICK_LASTS = 0.14f, NEXT_STEP = 0.001f;         // s that a click waits for the gun; whatever else he holds strikes now or not at all
constexpr float STEEPEST_LOOK = 0.75f, LOWEST_LOOK = -1.25f;     // rad
constexpr float JUMP_BUF = 0.15f;                // s that a jump waits for the ground
constexpr float ASSIST_REACH = 40, ASSIST_CONE = 0.985f, CHEST = 1.2f;       // m, cosine of the angle off the view's middle, m
constexpr double HURRY = 0.7;                    // s: who presses twice within it means it once
constexpr int FIRST_SPECIAL = 9, SPECIALS = int(std::size(WEAPONS)) - FIRST_SPECIAL;       // slots beyond the keys 1 to 9

}  // namespace

// The mouse belongs to the game, or nobody needs one: with a finger, a pad, or without a window.
bool Player::_hands_on() const { return game->started && (input::mouse_captured() || by_touch || Gamepad::active || run::headless()); }

bool Player::hear(const Event& event) {
    if (event.kind == Event::PAUSED || event.kind == Event::FOCUS_LOST) _trigger_left = 0;
    if (!game->started) return false;
    if (event.kind == Event::MOTION && _hands_on()) {
        _look(event.moved, 1);
        return true;
    }
    if (event.kind == Event::BUTTON && event.pressed) _click(event.button);
    if (event.kind == Event::KEY && event.pressed && !event.repeat) _press(event.key);
    return false;
}

void Player::_look(Vec2 moved, float k) {
    k *= game->mouse_sens * (aiming ? 0.55f : 1.0f);
    cam_yaw -= moved.x * k;
    cam_pitch = std::clamp(cam_pitch - moved.y * k, LOWEST_LOOK, STEEPEST_LOOK);
    game->last_mouse = double(scene::clock_us()) / 1e6;
}

// A finger is coarser than a mouse: over a target it moves the view less, and the view turns to it by itself.
void Player::touch_look(Vec2 moved) { _look(moved, aiming && Settings::get_v("touch_assist") > 0 && _assist_target() ? 0.45f : 1.0f); }

void Player::_touch_assist(float dt) {
    if (!by_touch || !aiming || Settings::get_v("touch_assist") <= 0) return;
    const Ped* const target = _assist_target();
    if (!target) return;
    const Vec3 way = target->position + UP * CHEST - cam->world_place().origin;
    cam_yaw = turned(cam_yaw, heading_of(way) + PI, std::min(3 * dt, 1.0f));
}

const Ped* Player::_assist_target() {
    const double now = double(scene::clock_us()) / 1e6;
    if (now - _assist_t < 0.1) {
        const Ped* const known = _assist_cache.get();
        return known && !known->dead ? known : nullptr;
    }
    _assist_t = now;
    _assist_cache = {};
    const Transform eye = cam->world_place();
    float best = ASSIST_CONE;
    for (Ped* const person : alive(game->peds)) {
        if (person->dead || !(person->police || person->hostile || person->mission)) continue;
        const Vec3 way = person->position + UP * CHEST - eye.origin;
        const float along = length(way) <= ASSIST_REACH ? dot(unit(way), -eye.basis.z) : 0;
        if (along > best) best = along, _assist_cache = person;
    }
    return _assist_cache.get();
}

void Player::_click(Mouse button) {
    if (car.get() || health <= 0) return;
    if (button == Mouse::WHEEL_UP) return select_weapon(weapon_idx - 1, -1);
    if (button == Mouse::WHEEL_DOWN) return select_weapon(weapon_idx + 1, 1);
    if (!_hands_on() || swim_t >= 0 || (button != Mouse::LEFT && button != Mouse::RIGHT)) return;
    if (combat->can_melee()) {
        _inspect_t = -1;
        combat->press(button == Mouse::LEFT ? 'L' : 'H');
    } else if (button == Mouse::LEFT) {          // it may be over before the next step
        _trigger_left = gun_of(weapon()) ? CLICK_LASTS : NEXT_STEP;
        _trigger_weapon = weapon();
    }
}

void Player::_press(Key key) {
    if (health <= 0) return;                     // the dead press nothing
    const bool on_foot = !car.get();
    switch (key) {
        case Key::MINUS: case Key::PAD_MINUS: return zoom_by(1.15f);
        case Key::EQUALS: case Key::PAD_PLUS: return zoom_by(1 / 1.15f);
        case Key::CAPS_LOCK: case Key::Z:
            if (BulletTime::I) BulletTime::I->toggle();
            return;
        case Key::R: return reload();
        default: break;
    }
    if (key == Key::F || key == Key::ENTER) return _in_or_out();
    if (!on_foot) return;
    if (key >= Key::N1 && key <= Key::N9) select_weapon(int(key) - int(Key::N1));
    if (key == Key::N0) _next_special();
    if (key == Key::SPACE) _space();
    if (key == Key::C) _evade("auto", true);
    if (key == Key::V) _evade("aerial", false);
    if (key == Key::B) _evade("backflip", false);
    if (key == Key::X) _evade("dive", true);
}

void Player::_in_or_out() {
    const bool again = _gs_t - _boarded_at < HURRY, rode = bool(car);
    if (!again && rode) exit_car();
    if (!again && !rode) try_enter_car(*game);
    if (again || bool(car) != rode) _boarded_at = _gs_t;     // else nothing was there, and he may try again at once
}

// Out of a sprint he rather slides.
void Player::_evade(std::string_view how, bool slides) {
    if (swim_t >= 0 || vault_t >= 0 || sd_t > 0 || sd_land > 0) return;
    _inspect_t = -1;
    if (!slides || !start_slide()) combat->dodge_start(how);
}

void Player::_next_special() {
    int slot = weapon_idx < FIRST_SPECIAL ? FIRST_SPECIAL : weapon_idx + 1;
    for (int tried = 0; tried < SPECIALS; ++tried, ++slot) {
        if (slot >= FIRST_SPECIAL + SPECIALS) slot = FIRST_SPECIAL;
        if (has_weapon(weapon_list[size_t(slot)])) return select_weapon(slot);
    }
}

void Player::_space() {
    _inspect_t = -1;
    const auto held = [](Key key) { return input::held(key); };
    const bool free = !combat->busy() && sd_t <= 0 && sd_land <= 0 && vault_t < 0 && swim_t < 0;
    if (free && aiming) return shootdodge();
    if (free && _on_floor && held(Key::A) != held(Key::D) && !held(Key::W) && !held(Key::S)) return combat->dodge_start("auto");
    if (free && !_on_floor && _coyote_t <= 0 && !_air_flip && _air_t > 0.12f && !_lands_within(JUMP_BUF)) {
        _air_flip = true;
        return combat->dodge_start("frontflip");
    }
    _jump_buf = JUMP_BUF;
}

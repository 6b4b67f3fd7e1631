// Keys that belong to the game as a whole, whoever the player is and whatever he does.
#include "city/city_life.h"
#include "core/game.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "game/pace.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "rules/pickups.h"
#include "vehicles/car.h"

#include "platform/input.h"
#include "platform/scene.h"

namespace {

constexpr float AFTER_CHOOSING = 30;             // s without automatic lowering of the quality
double now() { return double(scene::clock_us()) * 1e-6; }

}  // namespace

// The first click into the window takes the mouse.
bool Game::hear_first(const Event& event) {
    if (event.kind != Event::BUTTON || !event.pressed || !started || shot_mode || TouchControls::on() || input::mouse_captured() || pause_layer) return false;
    input::capture_mouse(true);
    cap_req_t = now();
    return false;
}

bool Game::hear(const Event& event) {
    if (!started) return false;
    if (event.kind == Event::MOTION) last_mouse = now();
    if (event.kind != Event::KEY || !event.pressed || event.repeat) return false;
    const auto note = [this](std::string_view text, float seconds) {
        if (hud) hud->note(text, seconds);
    };
    switch (event.key) {
    case Key::ESCAPE:
        if (!shot_mode) open_pause();
        return true;
    case Key::G:
        pace._auto_q_t = AFTER_CHOOSING;
        apply_quality(quality >= CUSTOM - 1 ? 0 : quality + 1);
        return true;
    case Key::E:
        return pickups._elevator();
    case Key::H:
        if (hud) hud->show_help = !hud->show_help;
        return true;
    case Key::Q:
        if (const Car* const car = player ? player->car.get() : nullptr; Sfx::I && car && car->kind != "heli")       // that drifts to the left by it
            note(Sfx::I->next_station(), 3.5f);
        return true;
    case Key::T:
        if (!city) return true;
        city->skip(3);
        note("Time: " + city->clock_text(), 2);
        return true;
    case Key::F7:
        if (ScreenFilter::I) note(ScreenFilter::I->cycle(), 2);
        apply_settings();
        return true;
    case Key::F11:
        Settings::toggle_window();
        return true;
    default:
        return false;
    }
}

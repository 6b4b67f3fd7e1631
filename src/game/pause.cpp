// The pause menu, and the ways out of a running game.
#include "arena/mode_base.h"
#include "core/game.h"
#include "core/game_mode.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/settings_menu.h"
#include "core/ui_kit.h"
#include "frontend/menu.h"
#include "player/bullet_time.h"

#include "platform/input.h"
#include "platform/scene.h"
#include "platform/web.h"

namespace {

constexpr int LAYER = 70;

std::string capitals(std::string text) {
    for (char& letter : text) letter = char(std::toupper(letter));
    return text;
}

Button* add_button(Stack* column, std::string_view text, std::function<void()> on_press, Color accent = UiKit::PINK) {
    Button* const button = column->add(UiKit::button(text, 26, accent));
    button->on_press = std::move(on_press);
    UiKit::sound(*button);
    return button;
}

// Serves both the RESUME button and Esc. The layer may be gone already, but time and mouse are
// given back in either case.
void close_pause(Game& game) {
    if (Node* const layer = game.pause_layer.get()) layer->retire();
    scene::paused = false;
    input::capture_mouse(true);
}

void open_settings(Game& game) {
    SettingsMenu::open(game.pause_layer.get(), [&game] {
        // This must come before apply_settings(), which would otherwise take the forced preset
        // again and overwrite what was just chosen.
        game.forced_quality = -1;                // what the player chooses now counts for more than the command line
        Settings::apply_global();
        game.apply_settings();
    });
}

// Whatever is still pressed before the old scene has gone, the next one runs.
template <class Scene> void leave_for() {
    // The function runs when the new scene is made, not when the button is pressed. Resetting
    // pause and time scale there also undoes a pause opened in between.
    scene::change([] {
        scene::paused = false;
        scene::time_scale = 1;
        return std::make_unique<Scene>();
    });
}

}  // namespace

void Game::open_pause() {
    // Refused while a pause is open, before the game has started, and once a mode is over.
    if (pause_layer || !started || (mode_node && mode_node->over)) return;
    if (BulletTime::I && BulletTime::I->active) BulletTime::I->toggle();     // its energy would run out unseen
    scene::paused = true;
    input::capture_mouse(false);
    const auto [layer, column] = UiKit::overlay(this);
    layer->name = "Pause";
    layer->layer = LAYER;
    UiKit::on_escape(layer, [this] { close_pause(*this); });
    pause_layer = layer;

    column->add(UiKit::label("PAUSED", 64, UiKit::PINK));
    column->add(UiKit::label(capitals(GameMode::shown()), 20, UiKit::CYAN));
    add_button(column, "RESUME", [this] { close_pause(*this); })->focus();
    add_button(column, "CONTROLS", [this] { UiKit::controls_page(pause_layer.get(), 0.75f); });
    // Free play has no RESTART; other modes begin anew as a fresh Game.
    if (mode != "free") add_button(column, "RESTART", [this] { restart_mode(); });
    add_button(column, "SETTINGS", [this] { open_settings(*this); });
    if (ScreenFilter::I) {
        const auto shown = [] { return "FILTER: " + capitals(std::string(ScreenFilter::NAMES[ScreenFilter::I->mode])); };
        // The button is made with an empty action because the real one needs the pointer to it for
        // changing its text. Both captures are copies, since the locals here end long before a
        // press.
        Button* const filter = add_button(column, shown(), [] {}, UiKit::CYAN);
        filter->on_press = [filter, shown] {
            ScreenFilter::I->cycle();
            filter->text = shown();
        };
    }
    add_button(column, "MAIN MENU", [this] { to_menu(); }, UiKit::GOLD);
    // In a browser there is no program to quit, so the button is left out.
    if (!web::here()) add_button(column, "QUIT GAME", [] { scene::quit(); }, UiKit::GOLD);
}

void Game::restart_mode() { leave_for<Game>(); }
void Game::to_menu() { leave_for<Menu>(); }

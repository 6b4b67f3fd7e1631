// What the settings mean for the running game.
#include "characters/gore.h"
#include "core/game.h"
#include "core/game_mode.h"
#include "core/hd_pack.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "game/draw_range.h"
#include "player/player.h"
#include "rules/population.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float CARS_TO = 200;                   // m from which vehicles are drawn

// The choice is an index into the table and must lie in 0 to 5, as nothing here checks it. Choices
// 3 and 5 both give MSAA4. In compat mode a choice that is not supported falls back to RAW.
Quality::Edges edges(int choice) {
    constexpr Quality::Edges ALL[] = {Quality::RAW, Quality::FXAA, Quality::MSAA2, Quality::MSAA4, Quality::TAA, Quality::MSAA4};
    return Settings::compat() && !Settings::aa_supported(choice) ? Quality::RAW : ALL[choice];
}

}  // namespace

std::string Game::quality_name() const {
    const std::string name(Settings::PRESETS[std::clamp(quality, 0, CUSTOM)]);
    return Settings::get_v("auto") != 0 ? name + " (Auto)" : name;
}

// CUSTOM is not a preset that can be applied, so the highest accepted value is CUSTOM - 1. While a
// forced quality is in force, that one is replaced and the "preset" setting is not written here.
void Game::apply_quality(int preset) {
    preset = std::clamp(preset, 0, CUSTOM - 1);
    if (forced_quality >= 0) forced_quality = preset;
    else Settings::set_v("preset", float(preset));
    apply_settings();
    if (hud) hud->note("Graphics quality: " + std::string(Settings::PRESETS[preset]), 2);
}

void Game::apply_settings() {
    // This comes first because everything below reads single settings, which have to hold the
    // forced preset's values by then.
    if (forced_quality >= 0) Settings::take_preset(forced_quality);
    quality = forced_quality >= 0 ? forced_quality : int(Settings::get_v("preset"));
    ArtStyle::anime = run::flag("--anime") || Settings::get_v("art_style") != 0;

    // Only a changed row reaches the player, so applying other settings does not set the character
    // anew.
    if (const int row = int(Settings::get_v("character")); player && player->char_setting != row) {
        player->char_setting = row;
        player->set_character(row);
    }

    constexpr int SHADOW_PIXELS[] = {0, 1024, 2048, 4096}, SHARPNESS[] = {1, 2, 4, 8, 16};
    constexpr float BLUR[] = {1.5f, 0.6f, 0};    // steps by which pictures are taken smaller
    const int shadows = int(Settings::get_v("shadows"));
    Quality& picture = view::quality;
    picture.edges = edges(int(Settings::get_v("aa")));
    picture.shadow_size = SHADOW_PIXELS[shadows];
    picture.sharpness = SHARPNESS[int(Settings::get_v("aniso"))];
    picture.blur = BLUR[int(Settings::get_v("tex"))];
    picture.corners = Settings::on("ssao");
    picture.mirrors = Settings::on("ssr");
    picture.bounce = Settings::on("gi");
    picture.thick_fog = Settings::on("vol_fog");
    picture.fog = Settings::on("fog");
    picture.bloom = Settings::on("glow") && !run::flag("--noglow");

    float reach = std::clamp(Settings::get_v("draw") / 100, 0.3f, 1.5f);
    // In the browser a smaller render scale also shortens the view, at most by half: draw 100 at
    // scale 60 gives 0.6, at scale 30 still 0.5. The result can thus fall below the 0.3 of the
    // clamp above, down to 0.15.
    if (Settings::web()) reach *= std::max(Settings::get_v("render_scale") / 100, 0.5f);
    picture.detail = reach;
    draw_range.set(reach, shadows ? Settings::get_v("shadow_dist") : 0);
    // A reach of 0.6 gives 200 * 0.6 = 120 m. A change of a metre or less is ignored, which spares
    // the walk through all cars.
    if (const float range = CARS_TO * reach; std::abs(Car::draw_range - range) > 1) {
        Car::draw_range = range;
        for (Car* car : alive(cars)) car->apply_draw_range();
    }

    const int debris = int(Settings::get_v("debris")), particles = int(Settings::get_v("particles"));
    FX::max_decals = std::array{60, 120, 200}[size_t(debris)];
    Breakables::MAX_DEBRIS = std::array{20, 40, 70}[size_t(debris)];
    Gore::MAX_LIMBS = std::array{6, 10, 14}[size_t(debris)];
    FX::particle_factor = std::array{0.5f, 0.75f, 1.0f}[size_t(particles)];
    HdPack::sync();
    ScreenFilter::refresh();
    traffic._apply_density();
    population._apply_density();
}

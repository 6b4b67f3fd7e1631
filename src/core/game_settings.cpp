// What the settings mean for the running game.
#include "city/world.h"

#include "core/game.h"
#include "core/game_mode.h"
#include "core/hd_pack.h"
#include "core/screen_filter.h"
#include "core/settings.h"

#include "effects/breakables.h"
#include "effects/fx.h"

#include "frontend/hud.h"
#include "player/player.h"
#include "rules/population.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/counters.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float PATIENCE = 10;                   // s after the start before the quality is lowered by itself
constexpr float WINDOW = 4;                      // s over which the pace is judged
constexpr float TOO_SLOW = 28;                   // pictures a second
constexpr float AFTER_LOWERING = 20;             // s without another try
constexpr float TELL_EVERY = 5;                  // s
constexpr float CARS_TO = 200;                   // m from which vehicles are drawn

// Choices 3 and 5 both end at MSAA4. In compat mode a choice that is not supported falls back to
// RAW. The choice is used as an index, so it has to lie between 0 and 5.
Quality::Edges edges(int choice) {
    constexpr Quality::Edges ALL[] = {Quality::RAW, Quality::FXAA, Quality::MSAA2, Quality::MSAA4, Quality::TAA, Quality::MSAA4};
    return Settings::compat() && !Settings::aa_supported(choice) ? Quality::RAW : ALL[choice];
}

}  // namespace

std::string Game::quality_name() const {
    const std::string name(Settings::PRESETS[std::clamp(quality, 0, CUSTOM)]);
    return Settings::get_v("auto") != 0 ? name + " (Auto)" : name;
}

// CUSTOM cannot be picked here, so a preset of 7 becomes CUSTOM - 1. A preset forced with --q= is
// changed in memory alone, and the stored setting is left as it is.
void Game::apply_quality(int preset) {
    preset = std::clamp(preset, 0, CUSTOM - 1);
    if (_forced_quality >= 0) _forced_quality = preset;
    else Settings::set_v("preset", float(preset));
    apply_settings();
    if (hud) hud->note("Graphics quality: " + std::string(Settings::PRESETS[preset]), 2);
}

void Game::apply_settings() {
    // A forced preset is taken anew on each call, before anything below reads a setting, so that
    // it wins over what is stored.
    if (_forced_quality >= 0) Settings::take_preset(_forced_quality);
    quality = _forced_quality >= 0 ? _forced_quality : int(Settings::get_v("preset"));
    ArtStyle::anime = run::flag("--anime") || Settings::get_v("art_style") != 0;

    // The character is changed only when the row differs, so that moving some other setting does
    // not dress the player again.
    if (const int row = int(Settings::get_v("character")); player && player->char_setting != row) {
        player->char_setting = row;
        player->set_character(row);
    }

    // The settings are indices into these tables: shadows at 2 gives 2048 pixels, tex at 0 the
    // strongest blur of 1.5 steps. Shadows at 0 turn both size and reach to 0.
    constexpr int SHADOW_PIXELS[] = {0, 1024, 2048, 4096}, SHARPNESS[] = {1, 2, 4, 8, 16};
    constexpr float BLUR[] = {1.5f, 0.6f, 0};    // steps by which pictures are taken smaller
    const int shadows = int(Settings::get_v("shadows"));
    Quality& picture = view::quality;
    picture.edges = edges(int(Settings::get_v("aa")));
    picture.shadow_size = SHADOW_PIXELS[shadows];
    picture.shadow_reach = _shadow_base = shadows ? Settings::get_v("shadow_dist") : 0;
    picture.sharpness = SHARPNESS[int(Settings::get_v("aniso"))];
    picture.blur = BLUR[int(Settings::get_v("tex"))];
    picture.corners = Settings::on("ssao");
    picture.mirrors = Settings::on("ssr");
    picture.bounce = Settings::on("gi");
    picture.thick_fog = Settings::on("vol_fog");
    picture.fog = Settings::on("fog");
    picture.bloom = Settings::on("glow") && !run::flag("--noglow");

    // The setting is in percent: 80 gives 0.8. In a page the render scale shrinks it further, but
    // by no more than half: at 40 percent it counts as 0.5, and 0.8 becomes 0.4.
    _range_base = std::clamp(Settings::get_v("draw") / 100, 0.3f, 1.5f);
    if (Settings::web()) _range_base *= std::max(Settings::get_v("render_scale") / 100, 0.5f);
    picture.detail = _range_base;
    if (world) world->batch.set_range_scale(_range_base);
    if (Breakables::I) Breakables::I->batch.set_range_scale(_range_base);
    // A range of 0.8 draws vehicles up to 160 m. Changes of a metre or less are ignored, which
    // spares telling every car again.
    if (const float range = CARS_TO * _range_base; std::abs(Car::draw_range - range) > 1) {
        Car::draw_range = range;
        for (Car* car : alive(cars)) car->apply_draw_range();
    }

    // Both have to be 0, 1 or 2, as they pick from lists of three without a test.
    const int debris = int(Settings::get_v("debris")), particles = int(Settings::get_v("particles"));
    FX::max_decals = std::array{60, 120, 200}[size_t(debris)];
    Breakables::MAX_DEBRIS = std::array{20, 40, 70}[size_t(debris)];
    FX::particle_factor = std::array{0.5f, 0.75f, 1.0f}[size_t(particles)];
    HdPack::sync();
    ScreenFilter::refresh();
    traffic._apply_density();
    population._apply_density();
}

// Two slow windows in a row cost a preset. The player's own choice stays in the file. Pictures taken without a display keep theirs.
void Game::_lower_quality_when_slow() {
    const float took = counters().frame_ms / 1000;         // the game's own seconds last longer where it is slow
    // Counts even while lowering is not allowed, so PATIENCE runs from the first frame of play.
    _played += took;
    _auto_q_t = std::max(0.0f, _auto_q_t - took);
    const bool may = run::draws() && !run::headless() && Settings::get_v("auto") != 0 && quality >= 1 && quality < CUSTOM && _played > PATIENCE && _auto_q_t <= 0;
    // Whatever was gathered is thrown away here, so a window never mixes frames from before and
    // after a break.
    if (!may) {
        _slow_time = 0;
        _slow_frames = _slow_windows = 0;
        return;
    }
    _slow_time += took;
    ++_slow_frames;
    if (_slow_time < WINDOW) return;
    // 100 frames in 4 s are 25 a second and count as slow; 112 are exactly 28 and do not. One good
    // window sets the count back to 0.
    _slow_windows = float(_slow_frames) / _slow_time < TOO_SLOW ? _slow_windows + 1 : 0;
    _slow_time = 0;
    _slow_frames = 0;
    if (_slow_windows < 2) return;
    _slow_windows = 0;
    _auto_q_t = AFTER_LOWERING;
    const int lower = quality - 1;
    // The forced preset has to go down too, or apply_settings would bring the old one back. At
    // quality 0 the test above stops any further step.
    if (_forced_quality >= 0) _forced_quality = lower;
    Settings::take_preset(lower);
    apply_settings();
}

// Adds up true frame times, not the step's own, and prints a line about every 5 s: 150 frames in
// that time give fps=30 and ms=33.3, while max is the longest single frame.
void Game::_tell_pace(float) {
    static const bool wanted = run::flag("--perf");
    if (!(wanted || Settings::web()) || shot_mode || run::option("--sim=")) return;
    const Counters& now = counters();
    _perf_time += now.frame_ms / 1000;
    _perf_longest = std::max(_perf_longest, now.frame_ms);
    ++_perf_frames;
    if (_perf_time < TELL_EVERY) return;
    say("PERF fps=%d ms=%.1f max=%.0f draws=%d prims=%d cars=%d peds=%d q=%d", int(float(_perf_frames) / _perf_time),
        double(_perf_time * 1000 / float(_perf_frames)), double(_perf_longest), now.draws, now.triangles, int(cars.size()), int(peds.size()), quality);
    _perf_time = _perf_longest = 0;
    _perf_frames = 0;
}

/*
 * Turns the picture settings into what the renderer reads: grading, grain, gamma and resolution go
 * to view::air and view::quality, while a filter or the anime ink becomes a shader material on
 * this control. refresh() works all of it out anew and ends in _set_scale(); it does nothing
 * before entered() has set I. Each step fades the flash, follows the window's height and counts
 * pictures. On phones and in browsers that count moves dyn_level, which _set_scale() turns into
 * fewer or more lines.
 */
#include "core/screen_filter.h"

#include "core/game_mode.h"
#include "core/hd_pack.h"
#include "core/settings.h"

#include "platform/assets.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/web.h"

#include <algorithm>

namespace {

// The order is that of ScreenFilter::NAMES, the last filter has the number FAST, and the settings
// file keeps these numbers: a new filter can't simply be put in between.
enum Mode { NONE, SIXTEEN_BIT, ASCII, ASCII_GREEN, ANIME, CARTOON, FAST_SIXTEEN_BIT, MODES };

constexpr float FLASH_FADE = 4;                  // a second
constexpr float FLASH_WHITE = 0.16f;             // of the picture at most: felt, yet whoever shoots still sees who comes next
constexpr float SLOW = 50, FAST_ENOUGH = 57;     // pictures a second
constexpr float FINENESS[] = {1, 0.85f, 0.7f};   // of the 3D picture, by dyn_level
constexpr float HD_LINES = 1000;                 // in a page with finer models
constexpr float MOST_ON_PHONES = 720;            // lines

// What the lab does to the film: violet shadows, warm lights, a little more bite. An anime has clear, light colours.
void grade(bool on, bool anime) {
    // Switched off, it still writes neutral values, since view::air would otherwise keep the last
    // grading.
    Air& air = view::air;
    air.shadows = !on ? Color{0, 0, 0} : anime ? Color{0.020f, 0.030f, 0.080f} : Color{0.016f, 0, 0.040f};
    air.lights = !on ? Color{} : anime ? Color{1.05f, 1.04f, 1.02f} : Color{1.03f, 1, 0.955f};
    air.rich = !on ? 1 : anime ? 1.35f : 1.10f;
    air.bite = !on ? 0 : anime ? 0.05f : 0.18f;
}

std::shared_ptr<Material> effect(int mode) {
    const char* const file = mode == SIXTEEN_BIT ? "post/sixteen_bit" : mode == ASCII || mode == ASCII_GREEN ? "post/ascii" : "post/drawn";
    auto made = std::make_shared<Material>();
    made->shader = load_shader(file);
    // The cells follow the interface's scale, but a scale below 0.5 counts as 0.5: a cell of 10
    // never gets smaller than 5.
    made->values["cell"] = Settings::get_v("ascii_cell") * std::max(view::ui_scale, 0.5f);
    made->values["green"] = mode == ASCII_GREEN ? 1.0f : 0.0f;
    made->values["paint"] = mode == ANIME ? 1.0f : 0.0f;
    made->values["shades"] = mode == ANIME ? 6.0f : 4.0f;
    return made;
}

// --filter=, by number or name, for this run alone.
std::optional<int> asked_for() {
    const auto word = run::option("--filter=");
    if (!word) return std::nullopt;
    for (int mode = 0; mode < MODES; ++mode)
        if (*word == ScreenFilter::NAMES[mode] || *word == std::to_string(mode)) return mode;
    warn("There is no filter called \"%s\"", word->c_str());
    return std::nullopt;
}

}  // namespace

ScreenFilter* ScreenFilter::I = nullptr;
int ScreenFilter::dyn_level = 0;

ScreenFilter::ScreenFilter() {
    layer = 1;                                   // above the scene, below everything that is written
    stops_pointer = false;
    runs = ALWAYS;
}

void ScreenFilter::entered() {
    I = this;
    mode = Settings::web() ? FAST : asked_for().value_or(int(Settings::get_v("filter")));
    refresh();
}

void ScreenFilter::leaving() {
    if (I != this) return;
    I = nullptr;
    view::air.flash = 0;
}

void ScreenFilter::set_mode(int to, bool save) {
    // The remainder of a negative number is negative in C++, hence the second one: -1 becomes 6,
    // and 7 becomes 0.
    mode = Settings::web() ? FAST : (to % MODES + MODES) % MODES;
    if (save) Settings::set_v("filter", float(mode));
    refresh();
}

std::string ScreenFilter::cycle() {
    set_mode(mode + 1);
    return "Filter: " + std::string(NAMES[mode]);
}

void ScreenFilter::punch(float strength) {
    // Flashes don't add up: the stronger of the old and the new one counts.
    if (Settings::get_v("post") != 0) _flash = std::max(_flash, std::clamp(strength, 0.0f, 1.0f));
}

void ScreenFilter::refresh() {
    if (!I) return;
    const bool post = Settings::get_v("post") != 0, anime = ArtStyle::anime;
    grade((post || anime) && !run::flag("--nolut"), anime);
    view::air.vignette = post ? 0.55f : 0;
    view::air.grain = post ? 0.022f : 0;
    view::air.shades = I->mode == FAST ? 31 : 0;
    view::quality.gamma = Settings::get_v("gamma") / 100;
    view::quality.brightness = Settings::get_v("brightness") / 100;

    // The anime art style puts ink on every edge, unless a filter has the picture already.
    const bool inked = anime && (I->mode == NONE || I->mode == FAST);
    // FAST needs no material, as view::air.shades does its work; the control stays hidden unless
    // the anime ink needs it.
    I->visible = inked || (I->mode != NONE && I->mode != FAST);
    I->material = I->visible ? effect(inked ? CARTOON : I->mode) : nullptr;
    if (inked) I->material->values["shades"] = 12.0f;
    I->_set_scale();
}

void ScreenFilter::_set_scale() {
    // The browser's limit comes before the fineness, the phone's after it. A window of 1080 pixels
    // at 100 % and level 2 gets 756 lines; a phone cuts them to 720, a scale of 0.67.
    _height = view::size().y * view::ui_scale;
    const float height = std::max(_height, 1.0f);
    float lines = height * Settings::get_v("render_scale") / 100;
    if (Settings::web()) lines = std::min(lines, HdPack::active() ? std::max(Settings::get_v("web_lines"), HD_LINES) : Settings::get_v("web_lines"));
    lines *= FINENESS[dyn_level];
    if (Settings::mobile()) lines = std::min(lines, MOST_ON_PHONES);
    view::quality.scale = std::min(lines / height, 1.0f);
    _lines = int(height * view::quality.scale);
}

void ScreenFilter::step(float dt) {
    if (view::size().y * view::ui_scale != _height) _set_scale();
    _flash = std::max(0.0f, _flash - FLASH_FADE * dt);
    view::air.flash = _flash * FLASH_WHITE;
    _watch_pace();
}

bool ScreenFilter::_watches_pace() {
    static const bool steady = web::here() && value_as<std::string>(web::read("location.search")).value_or("").find("nostab") != std::string::npos;
    return Settings::compat() && Settings::get_v("dyn_res") != 0 && !steady;
}

// Phones and browsers take the picture less finely while they can't keep up.
void ScreenFilter::_watch_pace() {
    const int64_t now = scene::clock_us();
    ++_pictures;
    const float since = float(now - _since) * 1e-6f;
    if (since < (Settings::android() ? 1.5f : 2.0f)) return;
    const float pace = float(_pictures) / since;
    // The first span reaches back to the clock's zero and says nothing about the pace, so it only
    // starts the count.
    const bool first = _since == 0;
    _since = now;
    _pictures = 0;
    if (first || scene::paused) return;
    // Between 50 and 57 the level stays, or it would swing to and fro: 45 pictures a second raise
    // it by one, 53 keep it, 58 lower it. Where the pace isn't watched, it returns to 0.
    const int level = !_watches_pace() ? 0 : pace < SLOW ? std::min(dyn_level + 1, 2) : pace > FAST_ENOUGH ? std::max(dyn_level - 1, 0) : dyn_level;
    if (level == dyn_level) return;
    dyn_level = level;
    _set_scale();
}

/*
 * Keeps all settings as numbers in one map, lays the file's values over the defaults at first use
 * and writes them back. set_v() and set_soon() both go through change(), which keeps the preset
 * and its single values in agreement. take_preset() replaces values for this run and puts the
 * player's own into `lent`, from where save() takes them for the file. The tests for browser and
 * phone choose the profile, and with it the column of the preset table. apply_global() hands the
 * results to window, interface and filter.
 */
#include "core/settings.h"

#include "core/hd_pack.h"
#include "core/screen_filter.h"

#include "platform/json.h"
#include "platform/node.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/web.h"

#include <algorithm>

namespace {

const char* const FILE_NAME = "user:settings.cfg";
constexpr float REST = 0.5f;    // s without a change, then a moving slider is written down

// Marks that earlier changes of meaning have been applied to a file. This game has no older files.
const char* const MIGRATIONS[] = {"web16", "webhd13", "webfx2", "mob3", "and11", "and16", "and17", "vis17"};

bool loaded = false;
Settings::Store lent;    // what the player chose, while this run uses another preset

const PresetRow* preset_row(std::string_view key) {
    const auto row = std::find_if(std::begin(PRESET_ROWS), std::end(PRESET_ROWS), [&](const PresetRow& r) { return r.key == key; });
    return row == std::end(PRESET_ROWS) ? nullptr : row;
}

const SettingRow* other_row(std::string_view key) {
    const auto row = std::find_if(std::begin(OTHER_ROWS), std::end(OTHER_ROWS), [&](const SettingRow& r) { return r.key == key; });
    return row == std::end(OTHER_ROWS) ? nullptr : row;
}

void set_all(Settings::Store& store, int preset) {
    for (const PresetRow& row : PRESET_ROWS) store[std::string(row.key)] = float(row.values[Settings::profile()][preset]);
}

void change(std::string_view key, float value) {
    Settings::ensure();
    Settings::d[std::string(key)] = value;
    // Choosing CUSTOM copies nothing: the single values stay as they are.
    if (key == "preset" && value < CUSTOM) set_all(Settings::d, std::clamp(int(value), 0, CUSTOM - 1));
    if (Settings::preset_key(key)) Settings::d["preset"] = CUSTOM;
    // A new choice of the player's replaces what was lent; otherwise save() would write his older
    // values over it.
    if (key == "preset" || Settings::preset_key(key)) lent.clear();
}

// A file with broken lines is still worth its other lines.
Config read_file() {
    Config file;
    // Only a file that can't be parsed as a whole is taken apart: each line is tried alone, and
    // those that pass are parsed again together.
    if (file.load(FILE_NAME) != Config::UNREADABLE) return file;
    const std::string text = files::read(FILE_NAME).value_or("");
    std::string readable;
    for (size_t from = 0; from < text.size();) {
        // find() gives npos for a last line without a line break; the minimum turns that into the
        // end of the text.
        const size_t end = std::min(text.find('\n', from), text.size());
        const std::string line = text.substr(from, end - from);
        if (Config().parse(line) == Config::READ) readable += line + "\n";
        from = end + 1;
    }
    file.parse(readable);
    warn("Only the lines of the settings that can be read count");
    return file;
}

}  // namespace

Settings::Store Settings::d;
bool Settings::emu_web = false;
bool Settings::saved = true;

bool Settings::preset_key(std::string_view key) { return preset_row(key); }

Settings::Store Settings::defaults() {
    Store store;
    for (const SettingRow& row : OTHER_ROWS) store[std::string(row.key)] = row.value;
    // A phone's browser starts with the lowest preset, not with the one meant for browsers.
    const int preset = profile() == WEB && mobile() ? 0 : DEFAULT_PRESET[profile()];
    set_all(store, preset);
    store["preset"] = float(preset);
    store["dyn_res"] = compat();
    return store;
}

void Settings::ensure() {
    if (loaded) return;
    loaded = true;
    d = defaults();
    const Config file = read_file();
    // Only keys that have a default are read, and one that the file lacks keeps it. The filter
    // lives in the section "video", all others in "gfx".
    for (auto& [key, value] : d) value = file.get(key == "filter" ? "video" : "gfx", key, value);
    if (url_flag("fps")) d["show_fps"] = 1;
}

void Settings::forget() {
    loaded = false;
    lent.clear();
}

std::pair<float, float> Settings::range(std::string_view key) {
    if (const PresetRow* const row = preset_row(key)) return {float(row->least), float(row->most)};
    const SettingRow* const row = other_row(key);
    return row ? std::pair{row->least, row->most} : std::pair{0.0f, 0.0f};
}

float Settings::get_v(std::string_view key) {
    ensure();
    const auto found = d.find(key);
    const bool known = preset_row(key) || other_row(key);
    // A known key that is missing from the map is filled in from the defaults; an unknown one
    // gives 0 and isn't stored.
    if (found == d.end()) return known ? d[std::string(key)] = defaults()[std::string(key)] : 0;
    // The limits are applied on reading, as the file or a direct write to `d` may hold a value
    // outside them.
    const auto [least, most] = range(key);
    return known ? std::clamp(found->second, least, most) : found->second;
}

bool Settings::on(std::string_view key) {
    if (compat() && web_unsupported(key)) return false;
    if (key == "motion_blur" && android() && phone_lite()) return false;
    return get_v(key) != 0;
}

void Settings::set_v(std::string_view key, float value) {
    change(key, value);
    save();
}

// The value counts at once, only the writing waits. Each call replaces the timer, so that a slider
// that moves ten times within half a second causes one save.
void Settings::set_soon(std::string_view key, float value) {
    struct Rest : Node {
        bool over = true;        // false: the value has changed again
        void leaving() override {
            if (over) save();
        }
    };
    static Handle<Rest> rest;    // lives above both scenes, runs while the game is paused, and saves too when the program ends
    change(key, value);
    if (Rest* const earlier = rest.get()) {
        // Must come before retire(), or the replaced timer would save as it leaves.
        earlier->over = false;
        earlier->retire();
    }
    Rest* const timer = scene::root()->add<Rest>("SettingsRest");
    timer->runs = Node::ALWAYS;
    timer->after(REST, [timer] { timer->retire(); });
    rest = timer;
}

void Settings::reset() {
    lent.clear();
    d = defaults();
    save();
}

void Settings::take_preset(int preset) {
    ensure();
    // Only the first call puts the player's values aside: at a second one the map already holds a
    // borrowed preset, which would be mistaken for his choice.
    if (lent.empty())
        for (const auto& [key, value] : d)
            if (key == "preset" || preset_key(key)) lent[key] = value;
    set_all(d, std::clamp(preset, 0, CUSTOM - 1));
    d["preset"] = float(preset);
}

bool Settings::save() {
    ensure();
    Config file = read_file();    // what other versions of the game keep there stays
    for (const auto& [key, value] : d) {
        // What is lent goes into the file in place of the value in use, so a borrowed preset never
        // gets there.
        const auto chosen = lent.find(key);
        file.set(key == "filter" ? "video" : "gfx", key, chosen == lent.end() ? value : chosen->second);
    }
    for (const char* mark : MIGRATIONS) file.set("gfx", mark, true);
    saved = file.save(FILE_NAME);
    if (!saved) warn("The settings could not be saved.");
    return saved;
}

bool Settings::web() { return emu_web || web::here(); }
bool Settings::android() { return run::flag("--android"); }
bool Settings::compat() { return web() || android(); }
Profile Settings::profile() { return android() ? ANDROID : web() ? WEB : DESKTOP; }

bool Settings::mobile() {
    static const bool is = run::flag("--mobile") || android() || run::phone();
    return is;
}

bool Settings::phone_lite() {
    if (!android()) return mobile();
    // On Android the two lowest presets decide this, so on() refuses motion blur there even if its
    // switch is on.
    return get_v("preset") <= 1;
}

bool Settings::web_unsupported(std::string_view key) {
    // This answer only makes sense where compat() holds: a desktop, too, would get true for motion
    // blur. Callers ask compat() first.
    if (key == "motion_blur") return !android();
    return key == "vsync" || key == "ssao" || key == "ssr" || key == "vol_fog" || key == "gi";
}

bool Settings::aa_supported(int index) { return !compat() || index == 0 || index == 2 || index == 3; }

bool Settings::url_flag(std::string_view name) {
    const std::string value = web::query(name);
    return value == "1" || value == "true" || value == "on";
}

void Settings::ui_scale() {
    // Size times scale gives the window's real pixels, whatever scale is set now, so repeated
    // calls don't add up. At a pixel ratio of 1, 960 x 570 gives 0.75, and 1920 x 1080 stops at 1;
    // at a ratio of 2 the latter gives 1.42.
    const Vec2 pixels = run::draws() ? view::size() * view::ui_scale : Vec2{1600, 900};
    const float fine = run::pixel_ratio();       // or phones would have entries of 3 mm
    view::ui_scale = fine * std::clamp(std::min(pixels.x / 1280, pixels.y / 760) / fine, 0.42f, 1.0f);
}

void Settings::toggle_window() {
    set_v("window", run::window() == run::FULLSCREEN ? run::WINDOWED : run::FULLSCREEN);
    apply_global();
}

void Settings::apply_global() {
    struct Resizer : Node {
        bool hear(const Event& event) override {
            if (event.kind == Event::RESIZED) Settings::ui_scale();
            return false;
        }
    };
    ensure();
    HdPack::sync();
    ui_scale();
    // This runs again after each change of the settings, so the listener is added only if it isn't
    // there yet.
    if (!scene::root()->child("Resizer")) scene::root()->add<Resizer>("Resizer")->runs = Node::ALWAYS;
    // Not saved, since the value has just come from the settings.
    if (ScreenFilter::I) ScreenFilter::I->set_mode(int(get_v("filter")), false);
    if (!run::draws() || run::headless()) return;
    // In the order of Settings::FPS; 0 stands for no limit.
    constexpr int LIMITS[] = {30, 60, 120, 0};
    const auto& words = run::arguments();
    // Runs that take pictures or measure loading get a plain window, whatever the player chose.
    const bool picture = std::any_of(words.begin(), words.end(), [](const std::string& word) {
        return word.starts_with("--shot") || word.starts_with("--loadshot") || word == "--loadtime";
    });
    auto how = picture ? run::WINDOWED : run::Window(get_v("window"));
    if (web() && how == run::EXCLUSIVE) how = run::FULLSCREEN;
    run::window(how, !web() && get_v("vsync") != 0 && !run::flag("--novsync"), LIMITS[int(get_v("fps_limit"))]);
}

/*
 * Builds the settings page from the table ROWS and keeps its widgets and Settings in agreement.
 * entered() lays out the panel, _fill() makes a label and a widget for each setting, and
 * _refresh() copies the stored values into them. A touched widget calls _changed(), which stores
 * the value, refreshes the whole page and starts a short countdown; step() runs it down and then
 * calls the opener's function that applies the settings. close() doesn't wait for the countdown:
 * it applies what is pending, tells the opener and retires the page.
 */
#include "core/settings_menu.h"

#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "core/ui_kit.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float FADE_IN = 0.22f;                 // s
constexpr float REST = 0.15f;                    // s without a change, then all are applied
constexpr int LETTERS = 17;
constexpr Color LILAC{0.88f, 0.82f, 1}, FAINT{1, 1, 1, 0.75f};
constexpr float GREY = 0.4f;                     // opacity of what this machine can't do

constexpr std::string_view STYLES[] = {"Regular", "Anime"}, PEOPLE[] = {"Ray", "SWAT", "Dre", "Sal", "Nico", "Roxy", "Deacon"};

using Row = SettingsMenu::Row;
// An empty key makes a heading. Otherwise the columns decide the widget: choices give a list, a
// step above 0 a slider, neither of them a switch. A choice is stored as its place in the list, so
// reordering a list changes the meaning of saved settings. Widgets keep pointers to these rows,
// which therefore have to last as long as the program.
constexpr Row ROWS[] = {
    // key            label                                                  choices            step  unit
    {"", "PRESET"},
    {"preset",       "Quality preset",                                       Settings::PRESETS},
    {"auto",         "Auto quality (lower settings when FPS drops)"},
    {"hd",           "High quality graphics (HD pack ~download, sharper 3D; phones: slower, more data)", {}, 0, "", Row::BROWSER},
    {"", "DISPLAY"},
    {"window",       "Window mode",                                          Settings::WINDOW},
    {"vsync",        "VSync"},
    {"fps_limit",    "FPS limit",                                            Settings::FPS},
    {"render_scale", "Resolution scale (100% = native)",                     {},                 5,  "%"},
    {"web_lines",    "Browser 3D resolution (lines; 900+ also downloads the HD texture pack)", {}, 40, " p", Row::BROWSER},
    {"dyn_res",      "Dynamic resolution (drops only below 50 FPS)",         {},                 0,  "", Row::PHONE_OR_BROWSER},
    {"aa",           "Anti-aliasing",                                        Settings::AA},
    {"fov",          "Field of view",                                        {},                 1,  "°"},
    {"brightness",   "Brightness",                                           {},                 5,  "%"},
    {"gamma",        "Gamma",                                                {},                 5,  "%"},
    {"art_style",    "Art style",                                            STYLES},
    {"filter",       "Filter",                                               ScreenFilter::NAMES},
    {"ascii_cell",   "ASCII cell size (smaller = sharper)",                  {},                 1,  " px"},
    {"show_fps",     "Show FPS / quality"},
    {"", "CHARACTER"},
    {"character",    "Character",                                            PEOPLE},
    {"", "TOUCH CONTROLS"},
    {"touch_size",   "Button size",                                          {},                 5,  "%", Row::TOUCH},
    {"touch_sens",   "Look sensitivity",                                     {},                10,  "%", Row::TOUCH},
    {"touch_assist", "Aim assist (touch)",                                   {},                 0,  "", Row::TOUCH},
    {"haptics",      "Vibrate (hits, crashes, button taps)",                 {},                 0,  "", Row::TOUCH},
    {"", "LIGHTING & EFFECTS"},
    {"shadows",      "Shadows",                                              Settings::SHADOWS},
    {"shadow_dist",  "Shadow distance",                                      {},                10,  " m"},
    {"ssao",         "Ambient occlusion (SSAO)",                             {},                 0,  "", Row::CARD},
    {"ssr",          "Screen-space reflections (SSR)"},
    {"glow",         "Glow / bloom"},
    {"menu_fx",      "Menu effects (particles, live hero, extra glow)"},
    {"vol_fog",      "Volumetric fog",                                       {},                 0,  "", Row::CARD},
    {"fog",          "Distance fog"},
    {"gi",           "Global illumination",                                  {},                 0,  "", Row::CARD},
    {"motion_blur",  "Motion blur (APK: High/Ultra)"},
    {"post",         "Neon post-processing (colour grade, vignette, grain)"},
    {"", "WORLD"},
    {"tex",          "Texture quality",                                      Settings::LMH},
    {"aniso",        "Anisotropic filtering",                                Settings::ANISO,    0,  "", Row::CARD},
    {"draw",         "Draw distance / LOD",                                  {},                 5,  "%"},
    {"veg",          "Vegetation density",                                   {},                 5,  "%"},
    {"npc",          "Pedestrian density",                                   {},                 5,  "%"},
    {"traffic",      "Traffic density",                                      {},                 5,  "%"},
    {"debris",       "Max decals / debris / gore",                           Settings::LMH},
    {"particles",    "Particle quality",                                     Settings::LMH},
};

std::string shown(const Row& row, float value) { return format("%d", int(value)) + std::string(row.unit); }

// Asked only for rows that aren't offered. Touch comes first: in a browser without a touch screen
// the test for compat() would call those rows desktop only.
const char* why_not(const Row& row) {
    if (row.needs == Row::TOUCH) return "   (needs a touch screen)";
    if (row.needs == Row::PHONE_OR_BROWSER) return "   (phones and browsers only)";
    if (Settings::compat()) return "   (desktop only)";
    return row.needs == Row::CARD ? "   (needs a graphics card)" : "";
}

void dress(Button& button, float least) {
    UiKit::dress(button, UiKit::PINK);
    for (Look& look : button.looks) look.inner = {12, 5, 12, 5};
    button.font = UiKit::font_r();
    button.size = LETTERS;
    button.least.x = least;
}

}  // namespace

std::span<const Row> SettingsMenu::rows() { return ROWS; }

// What the plainer renderer can't do is refused before the row's own needs are looked at.
// `--touch` offers the touch rows on a machine without a touch screen, too.
bool SettingsMenu::offered(const Row& row) {
    if (Settings::compat() && Settings::web_unsupported(row.key)) return false;
    switch (row.needs) {
    case Row::BROWSER: return Settings::web();
    case Row::PHONE_OR_BROWSER: return Settings::compat();
    case Row::CARD: return view::has_card();
    case Row::TOUCH: return run::touch_screen() || run::flag("--touch") || Settings::mobile();
    default: return true;
    }
}

SettingsMenu* SettingsMenu::open(Node* parent, std::function<void()> apply_cb, std::function<void()> close_cb) {
    auto made = std::make_unique<SettingsMenu>();
    made->name = "SettingsMenu";
    made->_on_apply = std::move(apply_cb);
    made->_on_close = std::move(close_cb);
    // The parent owns the page from here on. The pointer that is returned is only for use until
    // close() retires it.
    return parent->add(std::move(made));
}

void SettingsMenu::entered() {
    Settings::ensure();
    // The page also opens over a paused game, where its countdown and fading must go on.
    runs = ALWAYS;
    layer = 1;                                   // over the page that opened it
    look.fill = {0.04f, 0, 0.07f, 0.72f};
    opacity = 0;
    glide(FADE_IN, Ease::OUT, [this](float k) { opacity = k; });

    Stack* const panel = add(UiKit::panel());
    panel->share = {{0.5f, 0.5f}, {0, 0}};
    panel->stays = {0.5f, 0.5f};
    panel->look.fill.a = 0.97f;                  // the pause menu lies below
    Stack* const column = panel->add<Stack>("Column");
    column->way = COLUMN;
    column->gap = {0, 10};
    // Adds a centred line and returns its label, so that the one for messages can be kept in _note
    // and rewritten later.
    const auto line = [&](std::string_view text, int size, Color color, bool bold) {
        Label* const label = column->add(UiKit::label(text, size, color, bold));
        label->align = Align::CENTER;
        return label;
    };
    line("GRAPHICS SETTINGS", 40, UiKit::PINK, true);
    const std::string where = Settings::web() ? "Browser build: greyed-out options need the desktop version" : "Desktop build";
    line(where + "   •   changes apply instantly and are saved", 15, FAINT, false);
    _table = column->add<Scroll>("Table");
    _fill(_table);
    _note = line("", 15, UiKit::GOLD, true);
    Stack* const buttons = column->add<Stack>("Buttons");
    buttons->way = ROW;
    buttons->gap = {30, 0};
    buttons->share = {{0.5f, 0}, {0, 1}};
    buttons->stays = {0.5f, 0};
    buttons->add(UiKit::button("RESET TO DEFAULTS", 24, UiKit::GOLD))->on_press = [this] { _reset(); };
    buttons->add(UiKit::button("BACK", 24))->on_press = [this] { close(); };

    _fit_table();
    // Needs the widgets that _fill() has collected; until then they show no stored values.
    _refresh();
    const std::string_view first = run::option("--shot=") ? "menu_fx" : "preset";         // pictures show the middle of the table
    // Both keys belong to a list or a switch. A slider's row has neither, so naming one here would
    // call focus() on null. The cast gives both branches a common type.
    for (const Widget& widget : _widgets)
        if (widget.row->key == first) (widget.check ? widget.check : static_cast<Control*>(widget.choice))->focus();
}

void SettingsMenu::_fill(Scroll* table) {
    // Two columns: each row of ROWS has to add exactly two children, or all rows after it slip by
    // a cell.
    table->way = GRID;
    table->columns = 2;
    table->gap = {26, 6};
    for (const Row& row : ROWS) {
        if (row.key.empty()) {
            // The first heading stands at the top without a gap; the later ones keep 14 from the
            // rows above.
            table->add(UiKit::label(row.label, 20, UiKit::CYAN))->inset.top = table->children().size() > 1 ? 14 : 0;
            // Fills the second cell beside a heading and lets the pointer through.
            table->add<Control>()->stops_pointer = false;
            continue;
        }
        const bool off = !offered(row);
        // A row that isn't offered stays visible, greyed, with the reason behind its label where
        // there is one.
        Label* const label = table->add(UiKit::label(std::string(row.label) + (off ? why_not(row) : ""), LETTERS, LILAC, false));
        label->least.x = 540;
        label->wraps = true;
        if (off) label->opacity = GREY;
        _widgets.push_back(_add_widget(row, table));
    }
}

SettingsMenu::Widget SettingsMenu::_add_widget(const Row& row, Node* table) {
    // `row` refers to an entry of ROWS, not to a copy, so the pointer here and the references in
    // the callbacks below stay valid after this method returns.
    Widget widget{&row};
    const bool off = !offered(row);
    if (!row.choices.empty()) {
        Choice* const choice = widget.choice = table->add<Choice>();
        dress(*choice, 300);
        choice->list.assign(row.choices.begin(), row.choices.end());
        choice->off = off;
        // One entry for each choice: single choices can be closed while the row itself is open,
        // such as FXAA on the plainer renderer or exclusive fullscreen in a browser.
        for (int k = 0; k < int(row.choices.size()); ++k)
            choice->closed.push_back((row.key == "aa" && !Settings::aa_supported(k)) || (row.key == "window" && Settings::web() && k == 2));
        choice->on_change = [this, &row](int at) { _changed(row, float(at), false); };
    } else if (row.step == 0) {
        Check* const check = widget.check = table->add<Check>();
        dress(*check, 300);
        check->off = off;
        check->on_change = [this, &row](bool on) { _changed(row, on, false); };
    } else {
        Stack* const pair = table->add<Stack>();
        pair->way = ROW;
        pair->gap = {12, 0};
        Slider* const slider = widget.slider = pair->add<Slider>();
        slider->least = {300, 26};
        // The same limits that get_v() applies, so the slider can't be set to a value that would
        // be read back differently.
        const auto [low, high] = Settings::range(row.key);
        slider->low = low, slider->high = high, slider->step = float(row.step);
        slider->color = UiKit::PINK;
        slider->off = off;
        Label* const value = widget.value = pair->add(UiKit::label("", LETTERS, UiKit::GOLD, false));
        value->least.x = 80;
        if (off) value->opacity = GREY;
        // Rounded, since shown() cuts off decimals: 84.99 would otherwise read 84. The `true`
        // marks a movement, which is written to the file only once it rests.
        slider->on_change = [this, &row](float to) { _changed(row, std::round(to), true); };
    }
    return widget;
}

// Reads all rows again, not just the one touched: a preset changes many values at once, and a
// single value can turn the preset into Custom.
void SettingsMenu::_refresh() {
    for (const Widget& widget : _widgets) {
        const float kept = Settings::get_v(widget.row->key);
        if (widget.choice) widget.choice->at = std::clamp(int(kept), 0, int(widget.choice->list.size()) - 1);
        if (widget.check) {
            // A switch that this machine can't use shows Off, while the stored value stays as it
            // was.
            widget.check->on = kept != 0 && !widget.check->off;
            widget.check->text = widget.check->on ? "On" : "Off";
        }
        if (!widget.slider) continue;
        widget.slider->value = kept;
        widget.value->text = shown(*widget.row, kept);
    }
}

void SettingsMenu::_changed(const Row& row, float value, bool moving) {
    if (moving) Settings::set_soon(row.key, value);
    else Settings::set_v(row.key, value);
    // From 900 lines on the HD pack is switched on as well; fewer lines don't switch it off again.
    // This second set_soon() replaces the timer of the first, and its one save writes both values.
    if (row.key == "web_lines" && value >= 900 && !Settings::on("hd")) Settings::set_soon("hd", 1);
    // Sliders stay silent, or each small movement would click.
    if (Sfx::I && !moving) Sfx::I->play_ui("ui_press");
    _refresh();
    // Each change starts the wait anew: while a slider is being dragged nothing is applied, and
    // 0.15 s after its last movement everything is, once.
    _pending = REST;
    // Read only after the value has been stored, so the note already says Custom if this change
    // has left the preset.
    const int preset = std::clamp(int(Settings::get_v("preset")), 0, CUSTOM);
    _note->text = "Saved: " + std::string(row.label) + "  •  preset " + std::string(Settings::PRESETS[preset]);
}

void SettingsMenu::_reset() {
    Settings::reset();
    _refresh();
    // Just above 0, as step() ignores a countdown that has ended: the settings are applied almost
    // at once.
    _pending = 0.01f;
}

void SettingsMenu::_fit_table() {
    // Leaves room for the title, the note and the buttons: a screen of 1280 x 720 gives a table of
    // 980 x 460. Its height stays between 240 and 640.
    const Vec2 screen = view::size();
    _table->least = {std::min(980.0f, screen.x - 140), std::clamp(screen.y - 260, 240.0f, 640.0f)};
}

void SettingsMenu::step(float dt) {
    _fit_table();
    // Looked at in every step, because a slider's value is saved only after _changed() has already
    // written "Saved".
    if (!Settings::saved) _note->text = "The settings could not be saved.";
    if (_pending <= 0) return;
    _pending -= dt;
    // Calls a copy, which stays alive even if the function it calls does away with this page. The
    // countdown is then at or below 0, so the next step doesn't apply again.
    if (const auto apply = _on_apply; apply && _pending <= 0) apply();
}

void SettingsMenu::close() {
    // A change made less than 0.15 s ago would be lost to the running game if the page left
    // without this; it comes before the opener hears of the closing.
    if (const auto apply = _on_apply; apply && _pending > 0) apply();
    _pending = 0;
    if (const auto call = _on_close) call();
    retire();
}

bool SettingsMenu::hear(const Event& event) {
    // A key that is held down sends repeats; only the first press counts, so the Escape that led
    // here can't close the page by being held.
    if (event.kind != Event::KEY || event.key != Key::ESCAPE || !event.pressed || event.repeat) return false;
    close();
    return true;
}

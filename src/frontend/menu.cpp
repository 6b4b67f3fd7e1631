/*
 * Runs the main menu: it builds the entries from a table, describes the one under the pointer or
 * the focus on a card, and opens a page, an address or the game when one is picked. asked_for()
 * tells from the run's words whether the menu is wanted at all. entered() reads the options and
 * builds the controls first, because the login, the cloud save and the wallet's watch all use
 * them. Pages on top are held in help_layer and _char_layer, which keep a second one from opening.
 * With a shot name set, the menu takes its own picture and quits.
 */
#include "frontend/menu.h"

#include "core/cloud_save.h"
#include "core/content_pack.h"
#include "core/game_mode.h"
#include "core/settings.h"
#include "core/settings_menu.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "frontend/character_select.h"
#include "frontend/credits.h"
#include "frontend/links.h"
#include "frontend/login.h"
#include "frontend/menu_music.h"
#include "frontend/title_picture.h"
#include "frontend/version.h"
#include "frontend/wallet_ui.h"
#include "player/touch_controls.h"

#include "platform/files.h"
#include "platform/image.h"
#include "platform/input.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/web.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr Color LILAC{0.7f, 0.6f, 0.9f}, VIOLET{0.67f, 0.62f, 1}, FAINT{1, 1, 1, 0.6f};
constexpr int PAGES = 8;                         // above the sparkles, which would lie on the text
constexpr float WAITS = 0.35f, APART = 0.08f, FADES_IN = 0.35f, LOGO_FADES_IN = 0.8f;    // s

// From above. The first ones are large.
struct Entry { std::string_view id, label; Color accent; std::string_view head, body; };
// Counts rows of the table below, so the order there decides what is large: now "free", "new" and
// "br". A row put in above them pushes one of these into the grid.
constexpr int PRIMARIES = 3;
// The ids tie a row to its behaviour: offered(), address_of(), _desc() and _pick() compare them as
// text, so a new row needs its branch in _pick(). The wallet's body is empty because _desc()
// writes that text from the session.
constexpr Entry ENTRIES[] = {
    {"free", "CAMPAIGN", UiKit::PINK, "CAMPAIGN", "Story missions. Open roads. Calvessa is yours."},
    {"new", "NEW GAME", UiKit::PINK, "NEW GAME", "Restart the story and pick a character. Your old save is kept as a backup."},
    {"br", "BATTLE ROYALE", UiKit::PINK, "BATTLE ROYALE",
     "Jump from the cargo plane over Calvessa with up to 30 rivals. Loot guns, armor and health from streets and doorsteps, grab a car, stay "
     "inside the shrinking blue zone and be the last one standing."},
    {"char", "CHARACTER", UiKit::PINK, "CHARACTER",
     "Choose who you play as: Ray, SWAT, Dre, Sal, Nico, Roxy or Deacon. Your save and progress are kept."},
    {"settings", "SETTINGS", UiKit::PINK, "GRAPHICS SETTINGS",
     "Presets Low / Medium / High / Ultra / Custom with auto step-down, resolution scale, anti-aliasing, shadows, effects, densities, FOV, "
     "brightness and the 16-Bit / ASCII filters. Saved automatically."},
    {"help", "CONTROLS", UiKit::PINK, "CONTROLS", "Keyboard, mouse, gamepad and touch controls, fighting moves."},
    {"credits", "CREDITS", UiKit::PINK, "CREDITS", "Who made TOLVGAME, third-party assets and their licences, and the legal disclaimer."},
    {"pc", "DOWNLOAD WINDOWS", UiKit::CYAN, "DOWNLOAD WINDOWS", "Download the Windows version (ZIP)."},
    {"apk", "DOWNLOAD ANDROID", UiKit::CYAN, "DOWNLOAD ANDROID", "Download the Android version (APK)."},
    {"wallet", "WALLET", VIOLET, "WALLET", ""},
    {"x", "FOLLOW ON X", UiKit::CYAN, "FOLLOW US ON X", "News, updates and new builds: "},
    {"quit", "QUIT", LILAC, "QUIT", "Back to the real world."},
};

// The downloads are shown only in the web version, and quitting only outside the browser. All
// other rows are always there, "free" among them, which _add_entries() counts on.
bool offered(std::string_view id) {
    if (id == "pc" || id == "apk") return Settings::web();
    return id != "quit" || !web::here();
}

// Any id other than the two downloads gets the address on X, so this makes sense only for rows
// that lead to an address.
std::string address_of(std::string_view id) { return id == "pc" ? Links::PC_URL() : id == "apk" ? Links::APK_URL() : Links::X_URL; }

// These words change the menu, the machine or how the game will look. Any other one asks for the game itself: to play it at
// once, to test it, to measure it or to photograph it.
constexpr std::string_view MENU_WORDS[] = {"--char=", "--webemu", "--nopreload", "--nobgload", "--nomenuloop", "--nomenufx", "--frames=", "--shotdir=", "--outdir=",
                                           "--headless", "--blind", "--size=", "--film=", "--novsync", "--android", "--mobile", "--touch", "--fine", "--nomusic",
                                           "--q=", "--filter=", "--tod=", "--zoom=", "--perf", "--nowind", "--wallet_sim=", "--noshadertrim", "--noprewarm195", "--procedural-city"};
constexpr std::string_view OWN_SHOTS[] = {"menu", "settings", "login", "char"};

bool is_menu_word(const std::string& word) {
    // A known word ending in '=' matches by its beginning, so "--q=2" passes through "--q=". The
    // others must match whole: "--perf" does, "--perfect" doesn't.
    return std::any_of(std::begin(MENU_WORDS), std::end(MENU_WORDS), [&](std::string_view known) { return known.ends_with('=') ? word.starts_with(known) : word == known; });
}

std::string area_of(const Control& control) {
    const Rect at = control.area();
    return format("%d %d %d %d", int(at.at.x), int(at.at.y), int(at.size.x), int(at.size.y));
}

// Puts a faint line at the lower right, 36 units from the side and `up` units from the bottom. Two
// of them are stacked by giving different values for `up`.
Label* corner(Control* parent, std::string_view text, int size, float up) {
    Label* const label = parent->add(UiKit::label(text, size, FAINT, false));
    label->share = {{1, 1}, {0, 0}};
    label->stays = {1, 1};
    label->inset = {0, 0, 36, up};
    return label;
}

}  // namespace

bool Menu::asked_for() {
    // A picture decides alone, before any other word: only the names in OWN_SHOTS are the menu's,
    // and every other shot belongs to the game.
    if (const auto shot = run::option("--shot=")) return std::find(std::begin(OWN_SHOTS), std::end(OWN_SHOTS), *shot) != std::end(OWN_SHOTS);
    const auto& words = run::arguments();
    // With a mode as the only word the menu comes up just to have a character picked, and
    // entered() then goes on to that mode. Once one has been picked, the mode starts without the
    // menu.
    if (words.size() == 1 && run::option("--mode=")) return !Settings::on("char_picked");      // he still has to say who he is
    // A run without any words also ends up here, since all_of is true for an empty list. One word
    // that isn't the menu's is enough to skip it, unless --menu is given.
    return run::flag("--menu") || std::all_of(words.begin(), words.end(), is_menu_word);
}

void Menu::entered() {
    // A game left before may have been paused or slowed and have held the mouse, so all three are
    // put back.
    scene::paused = false;
    scene::time_scale = 1;
    input::capture_mouse(false);
    web::call("zg-legal.setAttribute", {"style", "display: none"});              // the page's own notice makes room
    stops_pointer = false;
    // A bad option ends the run with code 1 before anything is built.
    if (!_read_options()) return scene::quit(1);
    Settings::apply_global();
    _build();
    _bg_preload();
    ContentPack::ensure(this);
    _cloud_save_hook();
    if (shot_name == "settings") _pick("settings", nullptr);
    // The mode from the command line, kept only while no character has been picked; it is started
    // by the callback in _char_select().
    const std::string waits = Settings::on("char_picked") ? "" : run::option("--mode=").value_or("");
    // Choosing a character goes before the login, so a run that waits for its mode isn't asked for
    // a name. The login comes once in a run, and in a picture only when that picture is of the
    // login, as it would hide the menu.
    if (shot_name == "char" || !waits.empty()) _char_select(waits);
    else if (shot_name == "login" || (shot_name.empty() && !Login::done)) Login::open(this, _root, _first);
    if (!shot_name.empty()) _take_picture();
    if (Settings::url_flag("touchdebug"))
        after(1, [this] { say("MENUBTN %s k=%.2f win=%dx%d", area_of(*_first).c_str(), double(view::ui_scale), int(view::size().x * view::ui_scale), int(view::size().y * view::ui_scale)); });
}

bool Menu::_read_options() {
    shot_name = run::option("--shot=").value_or("");
    const auto frames = run::option("--frames=");
    if (!frames) return true;
    // The whole text has to be a number: "12" passes, while "12x" stops before its end, "0" is too
    // small and a number too large for the type sets an error. Without --frames= the preset count
    // stays.
    const auto end = std::from_chars(frames->data(), frames->data() + frames->size(), shot_frames);
    if (end.ec == std::errc() && end.ptr == frames->data() + frames->size() && shot_frames > 0) return true;
    warn("--frames=%s is no whole number from 1 up", frames->c_str());
    return false;
}

void Menu::_build() {
    add<Sfx>("Sfx");
    _picture = add<TitlePicture>("Background");
    _root = add<Stack>("menu_root");
    _root->way = Stack::COLUMN;
    _root->gap = {0, 8};
    _root->stops_pointer = false;

    Scroll* const list = _root->add<Scroll>("List");
    list->fills = true;
    list->share = {{0, 0}, {0, 1}};              // as wide as the entries: its bar stands beside them,
    list->look.inner.right = 12;                 // even beside one that swells
    list->stops_pointer = false;
    _column = list->add<Stack>("Column");
    _column->way = Stack::COLUMN;
    _column->share = {{0, 0}, {0, 0}};
    _column->stops_pointer = false;
    _logo = _column->add<title::Logo>("Logo");
    // Starts unseen and glides in. The entries do the same one after another, each with its own
    // delay.
    _logo->opacity = 0;
    _logo->glide(LOGO_FADES_IN, Ease::OUT, [logo = _logo](float k) { logo->opacity = k; });
    _caption = _column->add(std::make_unique<title::Caption>(26));
    _column->add(title::neon_rule(560));
    _primaries = _column->add<Stack>("Primaries");
    _grid = _column->add<Stack>("Secondaries");
    _grid->way = Stack::GRID;
    _card = _root->add(title::card());
    _head = _card->add(UiKit::label("", 24, UiKit::GOLD));
    _body = _card->add(UiKit::label("", 22, {1, 0.95f, 1}, false));
    _body->wraps = true;
    _body->least.x = 560;
    // Needs _primaries and _grid from above and sets _first, which is used further down.
    _add_entries();

    corner(this, "Mouse or arrow keys + Enter   •   F11 fullscreen", 15, 40);
    corner(this, version::label(), 13, 18)->name = "VersionLabel";
    add(title::badge());
    _music = add<MenuMusic>("NowPlaying");
    // Pictures are taken without music.
    if (shot_name.empty() && !run::flag("--nomusic")) _music->_music_start();
    _download_bar();
    add(std::make_unique<TouchControls>());      // phones are held on their side
    // The card and the focus need the entries, and the layout comes last, when all texts are in
    // place.
    _desc("free");
    _first->focus();
    _menu_reflow();
}

void Menu::_add_entries() {
    // Counts only the entries that are offered, so the fades follow each other without a gap where
    // one is left out.
    int shown = 0;
    for (const Entry& entry : ENTRIES) {
        if (!offered(entry.id)) continue;
        // The place in the table, not among the shown ones, so leaving out a row never changes the
        // size of another.
        const bool primary = &entry - ENTRIES < PRIMARIES;
        const std::string id(entry.id);
        Button* const button = (primary ? _primaries : _grid)->add(title::entry(entry.label, primary, entry.accent));
        button->name = id;
        if (id == "free" && files::exists("user:progress.cfg")) button->text = "CONTINUE CAMPAIGN";
        if (id == "wallet") _wallet_btn = button, button->text = _wallet_menu_text();
        button->on_press = [this, id, button] { _pick(id, button); };
        // Both handlers are wrapped rather than replaced: the one the button came with is copied
        // into swell and called first, or the entry would lose its own reaction. Only arriving
        // changes the card; on leaving, the last description stays.
        for (auto* const tell : {&button->on_hover, &button->on_focus})
            *tell = [this, id, swell = *tell](bool on) {
                swell(on);
                if (on) _desc(id);
            };
        UiKit::sound(*button);
        button->opacity = 0;
        // The third entry has shown = 2 and so begins after 0.35 + 2 * 0.08 = 0.51 s.
        button->glide(FADES_IN, Ease::OUT, [button](float k) { button->opacity = k; }, WAITS + APART * float(shown++));
        _register_menu_target(button, primary);
        // The first row is always offered, so this is the campaign's button. _cloud_save_hook()
        // relies on that when it changes the text.
        if (!_first) _first = button;
    }
}

void Menu::_desc(const std::string& id) {
    // The id must be in the table, as the result is used without a check.
    const Entry& entry = *std::find_if(std::begin(ENTRIES), std::end(ENTRIES), [&](const Entry& e) { return e.id == id; });
    if (id == "wallet") {
        // Read anew each time, so the card follows a sign-in that happened since the last look.
        const Json session = wallet_ui::session();
        return _tell(session.empty() ? "WALLET LOGIN" : "WALLET  " + wallet_ui::short_of(session), wallet_ui::note(!session.empty()));
    }
    // Cyan marks the rows that lead to an address; the accent is therefore more than a colour
    // here.
    if (entry.accent == UiKit::CYAN && address_of(id).empty()) return _tell(entry.head, "This page comes later.");
    std::string body(entry.body);
    // Shows the address without its scheme by starting behind the "//". The line above has to
    // catch an empty address: there find() gives npos, npos + 2 wraps round to 1, and substr()
    // would throw.
    if (id == "x") body += address_of(id).substr(address_of(id).find("//") + 2);
    _tell(entry.head, body);
}

void Menu::_tell(std::string_view head, std::string_view body) { _head->text = head, _body->text = body; }

void Menu::_pick(const std::string& id, Button* entry) {
    // What opens no page returns early and works even while a page is up. entry may be null, as
    // entered() passes for the settings; only a new game hands it on.
    if (id == "new") return _new_game(entry);
    if (id == "char") return _char_select("");
    if (id == "pc") return Links::open_pc();
    if (id == "apk") return Links::open_apk();
    if (id == "x") return Links::open_x();
    if (id == "wallet") {
        _desc(id);
        // In the browser somebody already signed in only gets the card refreshed; elsewhere each
        // pick presses on.
        if (wallet_ui::platform() != "web" || wallet_ui::session().empty()) wallet_ui::press();
        return;
    }
    if (id == "quit") return scene::quit();
    if (id == "free" || id == "br") return _start(id);
    // From here on each id opens a page, and only one may be open at a time.
    if (help_layer) return;
    if (id == "help") help_layer = UiKit::controls_page(this, 0.6f);
    if (id == "credits") help_layer = Credits::open(this);
    if (id == "settings")
        help_layer = SettingsMenu::open(this, [this] {
            Settings::apply_global();
            _picture->_apply_menu_fx();
        });
    if (auto* const page = dynamic_cast<Control*>(help_layer.get())) page->layer = PAGES;
}

void Menu::_char_select(const std::string& mode) {
    if (_char_layer) return;
    _char_layer = CharacterSelect::open(this, [this, mode] {
        // Let go before the mode starts, so that the page can be opened again from the menu. With
        // an empty mode the player simply returns there.
        _char_layer = {};
        if (!mode.empty()) _start(mode);
    });
}

bool Menu::hear(const Event& event) {
    // Releases and repeats don't count, so holding F11 switches the window once.
    if (event.kind != Event::KEY || !event.pressed || event.repeat || event.key != Key::F11) return false;
    Settings::toggle_window();
    return true;
}

void Menu::step(float) {
    if (view::size() != _fitted) _menu_reflow();
    _show_loading();
}

// ---- Whoever signed in with a wallet, on the page around the game

std::string Menu::_wallet_menu_text() const {
    const Json session = wallet_ui::session();
    return session.empty() ? "WALLET" : "WALLET  " + wallet_ui::short_of(session);
}

void Menu::_watch_wallet() {
    // Arms itself again after each look. It needs _wallet_btn, so _build() has to run before the
    // hook that starts it.
    after(1, [this] {
        _wallet_btn->text = _wallet_menu_text();
        _watch_wallet();
    });
}

void Menu::_cloud_save_hook() {
    CloudSave* const service = CloudSave::ensure();
    // Without the service the wallet isn't watched either, and the button keeps the text it was
    // built with.
    if (!service) return;
    _watch_wallet();
    service->menu = this;
    service->applied = [this] {
        // Looked up again, because the loaded save may have brought progress that wasn't there
        // when the entries were built.
        if (files::exists("user:progress.cfg")) _first->text = "CONTINUE CAMPAIGN";
        _tell("CLOUD SAVE", "Your wallet save was loaded. The previous local save is kept as a backup.");
    };
}

Task Menu::_take_picture() {
    // Waits here until the wanted number of frames has been drawn, while the menu goes on as
    // usual; the areas are read only after that.
    co_await drawn(shot_frames);
    const Vec2 logo = _logo->area().size, least = _logo->least;
    say("LOGO_MARK min=%dx%d compact=%d", int(least.x), int(least.y), view::size().y < 800);
    say("LOGO_RECT %s size=%dx%d min=%dx%d", area_of(*_logo).c_str(), int(logo.x), int(logo.y), int(least.x), int(least.y));
    say("DESC_CARD %s", area_of(*_card).c_str());
    say("DESC_TITLE %s text=%s", area_of(*_head).c_str(), _head->text.c_str());
    say("DESC_BODY %s text=%s", area_of(*_body).c_str(), _body->text.c_str());
    say("VIEW %d %d compact=%d", int(view::size().x), int(view::size().y), view::size().y < 800);
    // --shotdir= goes before --outdir=, and without both the folder is "shots", giving
    // "shots/menu.png" for the shot "menu".
    const std::string path = run::option("--shotdir=").value_or(run::option("--outdir=").value_or("shots")) + "/" + shot_name + ".png";
    const Image picture = view::picture();
    // A picture without width counts as failed and isn't saved. The result also becomes the exit
    // code, 0 or 1, for whoever started the run.
    const bool saved = picture.width() && picture.save(path);
    say("SHOT %s %s", saved ? "saved" : "failed", path.c_str());
    scene::quit(saved ? 0 : 1);
}

// Behind the menu the game is made ready, and from here it begins.
#include "activities/progress.h"
#include "city/bg_load.h"
#include "core/cloud_save.h"
#include "core/content_pack.h"
#include "core/game.h"
#include "core/game_mode.h"
#include "core/hd_pack.h"
#include "core/settings.h"
#include "core/shader_prewarm.h"
#include "core/ui_kit.h"
#include "core/web_music.h"
#include "frontend/menu.h"
#include "frontend/menu_music.h"
#include "frontend/title_picture.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/web.h"

#include <algorithm>

namespace {

constexpr int WAIT_LAYER = 95;                   // above all else
constexpr float WAIT_FADES_IN = 0.25f;           // s
constexpr Color WARM{1, 0.88f, 0.55f};

// Pink, with a soft glow, in a dark bed.
void dress(Bar& bar) {
    bar.fill.fill = UiKit::PINK;
    bar.fill.glow = {UiKit::PINK.r, UiKit::PINK.g, UiKit::PINK.b, 0.4f};
    bar.fill.glow_size = 6;
    bar.back.fill = {0.05f, 0, 0.1f, 0.8f};
    bar.back.edge = {UiKit::CYAN.r, UiKit::CYAN.g, UiKit::CYAN.b, 0.5f};
    bar.back.border = {1, 1, 1, 1};
}

// The cast cuts off and does not round, so 0.996 reads 99%. Parts outside 0 to 1 are clamped
// first, so -1 reads 0%.
std::string percent(std::string_view what, float part) { return std::string(what) + format("%d%%", int(std::clamp(part, 0.0f, 1.0f) * 100)); }

}  // namespace

// Two loads under separate conditions. The city begins unless --nopreload or --loadshot= is given;
// the game's own files are asked for ahead only off the web and with at least two processors.
// Where that second load is left out, _pre_paths stays empty, which _pre_progress reports as -1.
void Menu::_bg_preload() {
    if (!run::flag("--nopreload") && !run::option("--loadshot=")) BgLoad::begin();
    if (web::here() || run::processors() < 2 || run::flag("--nopreload")) return;
    _pre_paths = Game::preload_paths();
    assets::want(_pre_paths);
    say("T560 title preload %d resources", int(_pre_paths.size()));
}

// The plain mean over the files, whatever their size: four files at 1, 1, 0.5 and 0 give 0.625.
// The test for an empty list also keeps the division from meeting a zero.
float Menu::_pre_progress() const {
    if (_pre_paths.empty()) return -1;
    float sum = 0;
    for (const std::string& path : _pre_paths) sum += assets::progress(path);
    return sum / float(_pre_paths.size());
}

void Menu::_download_bar() {
    _dl_box = add<Stack>("Download");
    _dl_box->way = Stack::COLUMN;
    _dl_box->gap = {0, 6};
    _dl_box->share = {{1, 1}, {0, 0}};
    _dl_box->stays = {1, 1};
    _dl_box->inset = {0, 0, 36, 146};
    _dl_box->least.x = 400;
    _dl_box->stops_pointer = false;
    _dl_label = _dl_box->add<Label>();
    UiKit::display_style(_dl_label, 17);
    _dl_label->color = WARM;
    _dl_label->align = Align::CENTER;
    _dl_bar = _dl_box->add<Bar>();
    _dl_bar->least = {400, 8};
    dress(*_dl_bar);
}

// One line with a bar tells what still comes: the files of a page, the city, finer models.
void Menu::_show_loading() {
    float part = -1;                             // none: no bar
    // The sources speak in a fixed order: the content pack first, then game files and city, then
    // the finer models. A later one is asked only while the line is still empty.
    std::string line = ContentPack::needed() ? ContentPack::status_text() : "";
    if (ContentPack::state == "downloading") part = ContentPack::progress;
    if (line.empty()) {
        const float ahead = _pre_progress(), city = BgLoad::I && !BgLoad::I->over() ? BgLoad::I->progress_frac() : -1;
        if ((ahead >= 0 && ahead < 0.999f) || (city >= 0 && city < 0.999f)) {
            // With the files at 1 and the city at 0.5 this is 0.45 + 0.275, shown as 72%. A
            // missing city leaves the files' share alone; missing files count as 0, so that their
            // -1 can't pull the sum down.
            part = std::clamp(city >= 0 ? 0.45f * std::max(ahead, 0.0f) + 0.55f * city : ahead, 0.0f, 1.0f);
            line = percent("LOADING CALVESSA  ", part);
        } else if (!_pre_paths.empty()) {
            // Both loads are through. Emptying the list makes _pre_progress answer -1 from now on,
            // so this branch is not taken again and the time is logged once.
            _pre_paths.clear();
            say("T560 title preload done %d ms", int(run::age() * 1000));
        }
    }
    if (line.empty() && (HdPack::state == "downloading" || HdPack::state == "error")) {
        line = HdPack::status_text();
        if (HdPack::state == "downloading") part = HdPack::progress;
    }
    _dl_box->visible = !line.empty();
    _dl_bar->visible = part >= 0;
    _dl_label->text = line;
    // The part can fall when the city is over and drops out of the sum: files at 0.5 and a city at
    // 0.99 give about 0.77, then 0.5 alone. The bar keeps its highest value and so never runs
    // backwards.
    _dl_bar->value = std::max(_dl_bar->value, std::clamp(part, 0.0f, 1.0f));
    _wait_tick();
    if (pending.empty() || !ContentPack::loaded() || ShaderPrewarmT195::busy()) return;
    // The exchange empties pending before the start, so a further call of this method finds
    // nothing left to begin.
    _start(std::exchange(pending, ""));
}

// May run more than once for one start. An open choice of character swallows the call, and a
// player who has not chosen is sent to that choice, except when a picture is taken. If the content
// is not loaded, the mode is kept in pending, and _show_loading calls here again when it is.
void Menu::_start(const std::string& id) {
    if (_char_layer) return;
    if (!Settings::on("char_picked") && shot_name.empty()) return _char_select(id);
    if (!ContentPack::loaded()) {
        pending = id;
        _dl_label->color = {};
        return _wait_show(id);
    }
    GameMode::mode = id == "br" ? "br" : "free";
    WebMusic::stop();
    // Must come before the change of scene: the voice is still a child of the menu's tag and has
    // to be handed to the root while that tag stands.
    _music->play_on();
    scene::change([] { return std::make_unique<Game>(); });
}

// Whoever can't wait for his files sees how far they are. Esc leads back to the menu.
void Menu::_wait_show(const std::string& id) {
    if (_wait_layer) return;
    Stack* const layer = add<Stack>("WaitLayer");
    _wait_layer = layer;
    layer->layer = WAIT_LAYER;
    layer->look.fill = {0.03f, 0, 0.06f};
    layer->opacity = 0;
    layer->glide(WAIT_FADES_IN, Ease::OUT, [layer](float k) { layer->opacity = k; });
    layer->add<TitlePicture>("Background");
    struct Shade : Control {
        void draw(Canvas& canvas) override {
            const Vec2 size = area().size;
            canvas.gradient({{0, size.y * 0.55f}, {size.x, size.y * 0.45f}}, {{0.02f, 0, 0.05f, 0}, {0.02f, 0, 0.05f, 0.92f}}, true);
        }
    };
    layer->add<Shade>();

    const Vec2 screen = view::size();
    title::Logo* const logo = layer->add<title::Logo>();
    logo->fit(screen);
    const float wide = std::clamp(0.42f * std::min(screen.x, screen.y), 180.0f, 460.0f);
    logo->least = logo->least * (wide / logo->least.x);
    // An upright screen centres the logo, a wide one puts it at the left. At 1280x720 it is 0.42 *
    // 720 = 302.4 wide and sits 64 from the left and 43.2 from the top.
    logo->inset = {screen.y > screen.x ? (screen.x - wide) / 2 : std::max(32.0f, 0.05f * screen.x), std::max(20.0f, 0.06f * screen.y), 0, 0};
    Stack* const column = layer->add<Stack>();
    const float side = std::max(36.0f, 0.06f * screen.x);
    column->way = Stack::COLUMN;
    column->gap = {0, 8};
    column->share = {{0, 1}, {1, 0}};
    column->stays = {0, 1};
    column->inset = {side, 0, side, 56};
    column->add(UiKit::label(id == "br" ? "BATTLE ROYALE" : "ENTERING CALVESSA", 30, UiKit::PINK));
    _wait_lbl = column->add(UiKit::label(percent("LOADING  ", 0), 17, WARM));
    _wait_bar = column->add<Bar>();
    _wait_bar->least.y = 10;
    dress(*_wait_bar);
    UiKit::on_escape(layer, [this] {
        // This is what calls the start off. With the layer closed but pending still set,
        // _show_loading would lead into the game as soon as the files had come.
        pending.clear();
        if (Node* const open = _wait_layer.get()) open->retire();
    });
    say("T732 wait layer %s", id.c_str());
    // Put off to the end of the frame, when the whole layer is in place. _show_loading holds the
    // start back for as long as this work is busy.
    scene::at_frame_end([] { ShaderPrewarmT195::begin(); });
}

void Menu::_wait_tick() {
    // _wait_bar and _wait_lbl belong to the layer and are not reset when it closes, so they may be
    // used only while the handle still finds it.
    if (!_wait_layer) return;
    const float part = ContentPack::state == "downloading" ? ContentPack::progress : ContentPack::loaded() ? 1.0f : 0.0f;
    _wait_bar->value = std::max(_wait_bar->value, std::clamp(part, 0.0f, 1.0f));
    _wait_lbl->text = ContentPack::state == "error" ? ContentPack::status_text()
                      : ContentPack::loaded() && ShaderPrewarmT195::busy() ? "PREPARING GRAPHICS..." : percent("LOADING CALVESSA  ", _wait_bar->value);
}

// The second press means it. The old story is kept under the hour of its end.
void Menu::_new_game(Button* entry) {
    if (files::exists(progress::FILE)) {
        // The exchange returns the former value: false at the first press, which arms and leaves,
        // true at the second, which goes on. Without an old story there is nothing to confirm, and
        // one press is enough.
        if (!std::exchange(_erase_armed, true)) {
            entry->text = "PRESS AGAIN: NEW GAME";
            return _desc("new");
        }
        // The old file must be out of the way before anything begins anew; if the rename fails,
        // the method leaves with the story and the cloud save untouched.
        if (!files::rename(progress::FILE, "user:progress_backup_" + run::local_time("%Y-%m-%dT%H-%M-%S") + ".cfg"))
            return _tell("NEW GAME", "Your old save could not be put aside, so it stays as it is. Is the disk full?");
    }
    progress::begin_anew();
    CloudSave::begin_anew();
    // Goes to the choice directly, since _start would pass over it for a player who has chosen
    // before.
    _char_select("free");
}

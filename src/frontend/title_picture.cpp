/*
 * Stacks the title's background: the still, above it a film as soon as one can be opened, then the
 * shades and the sparkles. entered makes the still and the effect that the other methods use
 * without asking. From then on step watches the screen's shape and, while _waits is set, looks for
 * the film at intervals. Turning the effects off takes film, sparkles and material away and leaves
 * the still.
 */
#include "frontend/title_picture.h"

#include "core/content_pack.h"
#include "core/settings.h"

#include "platform/assets.h"
#include "platform/film.h"
#include "platform/files.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

namespace {

constexpr float FADES_IN = 0.8f, TRIES_AGAIN = 0.25f;        // s

// Where in the picture what lies: see diagnostics/title_film_desktop.cpp, which takes it.
struct Areas { Vec3 bay; float road; Vec4 car, hero; };
constexpr Areas WIDE{{0.615f, 0.668f, 0.60f}, 0.72f, {0.49f, 0.55f, 1, 0.86f}, {0.68f, 0.08f, 0.88f, 1}};
constexpr Areas TALL{{0.505f, 0.565f, 0.46f}, 0.60f, {0.41f, 0.52f, 1, 0.71f}, {0.66f, 0.26f, 0.99f, 0.79f}};

}  // namespace

// The margin keeps nearly square screens wide: at 1000 across, 1040 high is still wide and 1060 is
// tall.
bool TitlePicture::bg_is_tall(Vec2 screen) { return screen.y > 1.05f * screen.x; }

std::string TitlePicture::bg_still_path(Vec2 screen) {
    const std::string path = bg_is_tall(screen) ? "assets/ui/menu_bg_notv_9x16.jpg" : "assets/ui/menu_bg_notv_16x9.jpg";
    return files::exists(path) ? path : "assets/ui/calvessa_title.jpg";
}

bool TitlePicture::_menu_fx_on() { return !run::flag("--nomenufx") && Settings::on("menu_fx"); }

TitlePicture::TitlePicture() { stops_pointer = false; }

void TitlePicture::entered() {
    _still = add<Picture>("Still");
    _still->fit = Picture::COVER;
    add<title::Shades>("Shades");
    _effect = std::make_shared<Material>();
    _effect->shader = load_shader("title");
    // Comes before the effects, which are put on the still only if it has a picture.
    _fit_keyart();
    _apply_menu_fx();
    _waits = _waits && !run::flag("--nomenuloop");
}

void TitlePicture::_fit_keyart() {
    _tall = bg_is_tall(view::size());
    const std::string path = bg_still_path(view::size());
    _still->picture = files::exists(path) ? load_texture(path) : nullptr;
    const Areas& areas = _tall ? TALL : WIDE;
    _effect->values["bay"] = areas.bay;
    _effect->values["road"] = areas.road;
    _effect->values["car"] = areas.car;
    _effect->values["hero"] = areas.hero;
    // A running film has the old shape, so it is dropped and sought anew. If none runs, the next
    // try takes the new shape anyway.
    if (!_film) return;
    _stop_film();
    _waits = _menu_fx_on();
}

void TitlePicture::_apply_menu_fx() {
    const bool on = _menu_fx_on();
    // Still and film share this material, so the areas set for one hold for both.
    _still->material = on && _still->picture ? _effect : nullptr;
    if (on && !_film) _waits = true;
    // The tests for an existing film and sparkles let this be called again without doubling
    // anything.
    if (on && !_sparkles) _sparkles = add<title::Sparkles>("MenuSparkles");
    if (on) return;
    _waits = false;
    _stop_film();
    if (_sparkles) _sparkles->retire();
    _sparkles = nullptr;
}

void TitlePicture::_stop_film() {
    if (_film) _film->retire();
    _film = nullptr;
    // The film's fade hid the still, so it has to be shown again.
    _still->visible = true;
}

void TitlePicture::step(float dt) {
    if (bg_is_tall(view::size()) != _tall) _fit_keyart();
    _next_try -= dt;
    if (!_waits || _next_try > 0) return;
    _next_try = TRIES_AGAIN;
    _bg_loop_try();
}

void TitlePicture::_bg_loop_try() {
    const std::string path = _tall ? "assets/menu_loop/menu_bg_9x16.ogv" : "assets/menu_loop/menu_bg_16x9.ogv";
    if (!files::exists(path)) {                  // in a page it may still come
        // A missing file is final only once the content pack is loaded; until then the search goes
        // on quietly.
        _waits = !ContentPack::loaded();
        if (!_waits) say("T731 menu loop missing %s", path.c_str());
        return;
    }
    // Cleared before opening, so a film that can't be opened isn't tried again every quarter
    // second.
    _waits = false;
    auto film = std::make_unique<Film>();
    film->name = "MenuLoop";
    film->fit = Picture::COVER;
    film->material = _effect;
    film->opacity = 0;
    if (!film->open(path)) return;
    _film = add(std::move(film));
    _film->move_to(this, 1);                     // right above the still
    _film->glide(FADES_IN, Ease::OUT, [this, film = _film](float k) {
        film->opacity = k;
        // The still has to stay through the whole fade, as the film is translucent until k reaches
        // 1.
        _still->visible = k < 1;                 // nobody sees it any longer
    });
    say("T731 menu loop %s", path.c_str());
}

// Seen only while there is no picture.
void TitlePicture::draw(Canvas& canvas) {
    if (_still->picture) return;
    const Vec2 size = area().size;
    const float horizon = size.y * 0.62f;
    canvas.gradient({{0, 0}, {size.x, horizon}}, {{0.05f, 0.02f, 0.16f}, {0.20f, 0.04f, 0.30f}, {0.55f, 0.09f, 0.42f}, {0.98f, 0.38f, 0.42f}}, true);
    canvas.gradient({{0, horizon}, {size.x, size.y - horizon}}, {{0.30f, 0.04f, 0.34f}, {0.07f, 0.01f, 0.13f}, {0.03f, 0, 0.07f}}, true);
}

#include "frontend/login.h"

#include "core/ui_kit.h"

#include "frontend/links.h"
#include "frontend/menu.h"

#include "platform/assets.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int LAYER = 10;                        // above the sparkles
constexpr float FADES_OUT = 0.35f;               // s
constexpr int LONGEST_NAME = 16;
constexpr Color LILAC{0.7f, 0.6f, 0.9f};
const char* const PROFILE = "user:profile.cfg";

std::string trimmed(const std::string& text) {
    const size_t from = text.find_first_not_of(" \t"), to = text.find_last_not_of(" \t");
    return from == text.npos ? "" : text.substr(from, to - from + 1);
}

}  // namespace

void Login::open(Menu* menu, Control* below, Button* first) {
    Login* const login = menu->add<Login>("Login");
    login->layer = LAYER;
    login->_below = below;
    login->_first = first;
    below->visible = false;
    login->_build(menu);
}

void Login::_build(Menu* menu) {
    const bool compact = view::size().y < 800;
    const float wide = compact ? 420 : 520;
    _column = add<Stack>("Column");
    _column->way = Stack::COLUMN;
    _column->gap = {0, compact ? 12.0f : 16.0f};
    _column->stops_pointer = false;
    _logo = _column->add<title::Logo>("Logo");
    _logo->centred = true;
    _column->add(std::make_unique<title::Caption>(compact ? 22 : 26, true));
    _column->add(title::neon_rule(wide));

    Config profile;
    profile.load(PROFILE);
    _name = _column->add<Field>("Name");
    _name->text = profile.get<std::string>("profile", "name", "");
    _name->hint = "PLAYER NAME (OPTIONAL)";
    _name->most = LONGEST_NAME;
    _name->font = UiKit::font();
    _name->size = 26;
    _name->least = {wide, 58};
    _name->look.fill = {0.04f, 0, 0.09f, 0.85f};
    _name->look.edge = {UiKit::CYAN.r, UiKit::CYAN.g, UiKit::CYAN.b, 0.6f};
    _name->look.border = {2, 2, 2, 2};
    _name->look.inner = {20, 9, 20, 9};
    _name->focus_look = _name->look;
    _name->focus_look.edge = UiKit::CYAN;
    _name->focus_look.glow = {UiKit::CYAN.r, UiKit::CYAN.g, UiKit::CYAN.b, 0.4f};
    _name->focus_look.glow_size = 10;
    _name->on_enter = [this] { _enter(_name->text); };

    const auto button = [&](const char* text, bool primary, Color accent, std::function<void()> press) {
        Button* const made = _column->add(title::entry(text, primary, accent));
        made->least.x = wide;
        title::style(*made, accent, true);
        made->on_press = std::move(press);
        UiKit::sound(*made);
        menu->_register_menu_target(made, primary);
        return made;
    };
    Button* const enter = button("ENTER", true, UiKit::PINK, [this] { _enter(_name->text); });
    button("PLAY AS GUEST", false, LILAC, [this] { _enter(""); });
    if (*Links::X_URL) button("FOLLOW ON X", false, UiKit::CYAN, Links::open_x)->icon = load_texture("assets/ui/icon_x.png");
    enter->focus();
}

void Login::step(float) { _fit(); }

// At the upper left, over the dark side of the picture; on an upright screen in the middle. What is too large shrinks.
void Login::_fit() {
    const Vec2 screen = view::size();
    if (std::exchange(_fitted, screen) == screen) return;
    const bool portrait = screen.y > 1.05f * screen.x, compact = screen.y < 800;
    const float side = portrait ? 36 : 56, above = compact ? 28 : 48;
    _logo->fit(screen);
    _logo->share = {{0.5f, 0}, {0, 0}};
    _logo->stays = {0.5f, 0};
    const Vec2 want = _column->needs(), room = screen - Vec2{2 * side, 2 * above};
    const float k = std::min({1.0f, room.x / want.x, room.y / want.y});
    _column->zoom = k < 0.995f ? k : 1;
    _column->share = portrait ? Rect{{0.5f, 0.5f}, {0, 0}} : Rect{{0, 0}, {0, 0}};
    _column->stays = _column->pivot = portrait ? Vec2{0.5f, 0.5f} : Vec2{};
    _column->inset = portrait ? Edges{} : Edges{side, above, 0, 0};
    if (run::option("--shot=")) say("LOGIN_FIT k=%.3f want=%dx%d room=%dx%d", double(k), int(want.x), int(want.y), int(room.x), int(room.y));
    redraw();
}

void Login::draw(Canvas& canvas) {
    const Vec2 screen = area().size;
    const Color dark{0.02f, 0, 0.05f};
    const auto veil = [&](float alpha) { return Color{dark.r, dark.g, dark.b, alpha}; };
    if (screen.y <= 1.05f * screen.x) return canvas.gradient({{0, 0}, {screen.x * 0.62f, screen.y}}, {veil(0.72f), veil(0.6f), veil(0.3f), veil(0)});
    canvas.rect({{0, 0}, screen}, veil(0.35f));
    const Vec2 size = _column->area().size * _column->zoom + Vec2{64, 64};
    const Rect panel{(screen - size) / 2, size};
    canvas.halo(panel, veil(0.6f), 24, 20);
    canvas.rect(panel, {0.04f, 0, 0.09f, 0.72f}, 20);
    canvas.frame(panel, {UiKit::PINK.r, UiKit::PINK.g, UiKit::PINK.b, 0.6f}, 1, 20);
}

void Login::_enter(const std::string& typed) {
    if (done && !hears) return;                  // it fades out already
    if (const std::string name = trimmed(typed); !name.empty()) {
        Config profile;
        profile.load(PROFILE);
        profile.set("profile", "name", name);
        if (!profile.save(PROFILE)) warn("The player's name could not be saved");
    }
    done = true;
    hears = stops_pointer = false;
    if (Control* const menu = _below.get()) menu->visible = true;
    for (Control* part : all<Control>()) part->stops_pointer = part->can_focus = false;
    if (Button* const first = _first.get()) first->focus();
    glide(FADES_OUT, Ease::OUT, [this](float k) {
        opacity = 1 - k;
        if (k >= 1) retire();
    });
}

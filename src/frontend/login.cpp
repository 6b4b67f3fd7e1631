/*
 * Lays a page over the menu where the player types a name, goes on as a guest or signs in with a
 * wallet, then fades it out. open() hides the menu's controls and builds the column, and every way
 * in ends in _enter(), which shows them again. Name and wallet are kept in one Config, _profile,
 * so saving either writes both. In the browser the wallet's session is looked at again and again,
 * because signing in happens outside this code. The layout is redone only when _fitted differs
 * from the screen.
 */
#include "frontend/login.h"

#include "core/ui_kit.h"
#include "frontend/links.h"
#include "frontend/menu.h"
#include "frontend/wallet_ui.h"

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
constexpr Color PERIWINKLE{0.67f, 0.62f, 1.0f}, LIGHT_PINK{1.0f, 0.75f, 0.88f};
constexpr float LOOKS_EVERY = 1;                 // s, whether the page has signed somebody in
const char* const PROFILE = "user:profile.cfg";
const char* const FREE_HINT = "PLAYER NAME (OPTIONAL)";

// Cuts blanks and tabs off both ends and keeps those between: " Al B " gives from 1 and to 4, so
// "Al B". Text of nothing but blanks gives "".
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

    _profile.load(PROFILE);
    _name = _column->add<Field>("Name");
    _name->text = _profile.get<std::string>("profile", "name", "");
    _name->hint = FREE_HINT;
    _name->most = LONGEST_NAME;
    _name->font = UiKit::font();
    _name->least.x = wide;
    _name->look.fill = {0.04f, 0, 0.09f, 0.85f};
    _name->look.edge = {UiKit::CYAN.r, UiKit::CYAN.g, UiKit::CYAN.b, 0.6f};
    _name->look.border = {2, 2, 2, 2};
    _name->look.inner = {20, 9, 20, 9};
    // Copied once the look is complete, so that only edge and glow differ with the focus. What is
    // set on look further down would not reach it.
    _name->focus_look = _name->look;
    _name->focus_look.edge = UiKit::CYAN;
    _name->focus_look.glow = {UiKit::CYAN.r, UiKit::CYAN.g, UiKit::CYAN.b, 0.4f};
    _name->focus_look.glow_size = 10;
    _name->on_enter = [this] { _enter(_name->text); };

    // Makes one button of the column and registers it with the menu. It is a std::function because
    // _add_wallet() takes it as a parameter; it holds references to locals of _build(), so nobody
    // may keep it beyond this call.
    const std::function<Button*(const char*, bool, Color, std::function<void()>)> button = [&](const char* text, bool primary, Color accent, std::function<void()> press) {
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
    // The place of this call puts the wallet's buttons between the guest's and the one below. It
    // also creates _note, which that button writes to when there is no address to open.
    _add_wallet(button);
    button("FOLLOW  @RURIZIZODAD", false, UiKit::CYAN, [this] {
        if (*Links::X_URL) Links::open_x();
        else _note->text = "This page comes later.";
    })->icon = load_texture("assets/ui/icon_x.png");
    enter->focus();
}

// ---- The wallet

void Login::_add_wallet(const std::function<Button*(const char*, bool, Color, std::function<void()>)>& button) {
    // Outside the browser signing in is always offered, inside it only when web_ready() says so.
    // Otherwise _connect stays null, and whoever uses it has to check.
    const bool in_page = wallet_ui::platform() == "web", offered = !in_page || wallet_ui::web_ready();
    const Json session = wallet_ui::session();
    if (offered) (_connect = button(wallet_ui::button_text(false).c_str(), false, PERIWINKLE, wallet_ui::press))->name = "WalletConnect";
    // Somebody signed in can leave even when no wallet is ready for signing in.
    if (in_page && (offered || !session.empty()))
        _disconnect = button("DISCONNECT WALLET", false, LIGHT_PINK, [this] {
            wallet_ui::disconnect_wallet();
            // This empties _wallet at once, so a session that is gone by the next look counts as
            // no change. It leaves the text of the field alone, which is why that is cleared
            // separately.
            _wallet_is("", "", "");
            _name->text = "";
        });
    const bool compact = view::size().y < 800;
    // Has to exist before _wallet_is() or _show_wallet() run below, since both end up writing its
    // text.
    _note = _column->add(UiKit::label("", compact ? 15 : 16, {1, 1, 1, 0.8f}, false));
    _note->align = Align::CENTER;
    _note->wraps = true;
    _note->least.x = compact ? 420 : 520;
    // A session found at the start fills in the name and is saved like a new one. Without one only
    // the buttons and the note are set, and the profile stays untouched. A chain that is missing
    // or no string becomes "".
    if (!session.empty()) _wallet_is(session["address"], wallet_ui::short_of(session), value_as<std::string>(session.value("chain", Json())).value_or(""));
    else _show_wallet(false);
    if (in_page && _connect && !run::option("--shot=")) _watch_wallet();
}

void Login::_show_wallet(bool signed_in) {
    if (_connect) _connect->visible = !signed_in || wallet_ui::platform() != "web";
    if (_disconnect) _disconnect->visible = signed_in;
    _note->text = wallet_ui::note(signed_in);
    _fitted = {};                                // the column has another height now
}

// Whoever signs in goes by his wallet's name; whoever signs out may type one again.
void Login::_wallet_is(const std::string& address, const std::string& shown, const std::string& chain) {
    const bool signed_in = !address.empty();
    _wallet = address;
    _name->fixed = signed_in;
    _name->hint = signed_in ? "WALLET PROFILE" : FREE_HINT;
    // Only signing in replaces the stored name; signing out empties the stored address and chain
    // but keeps the name.
    if (signed_in) _name->text = shown, _profile.set("profile", "name", shown);
    _profile.set("profile", "wallet", address);
    _profile.set("profile", "wallet_chain", chain);
    if (!wallet_ui::simulated()) _profile.save(PROFILE);
    _show_wallet(signed_in);
}

void Login::_watch_wallet() {
    // Each look arms the next one, and does more only when the address differs from the one last
    // seen.
    after(LOOKS_EVERY, [this] {
        const Json session = wallet_ui::session();
        const std::string address = session.empty() ? "" : session["address"];
        if (address != _wallet && address.empty()) _name->fixed = false, _name->hint = FREE_HINT, _wallet = "", _show_wallet(false);
        else if (address != _wallet) _wallet_is(address, wallet_ui::short_of(session), value_as<std::string>(session.value("chain", Json())).value_or(""));
        _watch_wallet();
    });
}

void Login::step(float) { _fit(); }

// At the upper left, over the dark side of the picture; on an upright screen in the middle. What is too large shrinks.
void Login::_fit() {
    const Vec2 screen = view::size();
    // Runs at every step, so it stores the new size and compares the old one in one go.
    // _show_wallet() clears _fitted to force another pass.
    if (std::exchange(_fitted, screen) == screen) return;
    const bool portrait = screen.y > 1.05f * screen.x, compact = screen.y < 800;
    const float side = portrait ? 36 : 56, above = compact ? 28 : 48;
    _name->least.y = std::max(58.0f, std::ceil(title::points(44)));
    _name->size = std::max(26, int(std::ceil(title::points(14))));
    _logo->fit(screen);
    _logo->share = {{0.5f, 0}, {0, 0}};
    _logo->stays = {0.5f, 0};
    // Measured only now, because the field's height and the logo's fit set above change what the
    // column needs.
    const Vec2 want = _column->needs(), room = screen - Vec2{2 * side, 2 * above};
    // On 1280x720 the room is 1168x664; a column of 420x830 gets k = 664 / 830 = 0.8. It is never
    // enlarged, and less than half a percent of shrinking is dropped.
    const float k = std::min({1.0f, room.x / want.x, room.y / want.y});
    _column->zoom = k < 0.995f ? k : 1;
    _column->share = portrait ? Rect{{0.5f, 0.5f}, {0, 0}} : Rect{{0, 0}, {0, 0}};
    // The pivot goes with the anchor, so a shrunk column stays centred or in its corner.
    _column->stays = _column->pivot = portrait ? Vec2{0.5f, 0.5f} : Vec2{};
    _column->inset = portrait ? Edges{} : Edges{side, above, 0, 0};
    if (run::option("--shot=")) say("LOGIN_FIT k=%.3f want=%dx%d room=%dx%d", double(k), int(want.x), int(want.y), int(room.x), int(room.y));
    redraw();
}

void Login::draw(Canvas& canvas) {
    const Vec2 screen = area().size;
    const Color dark{0.02f, 0, 0.05f};
    const auto veil = [&](float alpha) { return Color{dark.r, dark.g, dark.b, alpha}; };
    // The same 1.05 as in _fit() has to decide here, or the veil would lie where the column isn't.
    if (screen.y <= 1.05f * screen.x) return canvas.gradient({{0, 0}, {screen.x * 0.62f, screen.y}}, {veil(0.72f), veil(0.6f), veil(0.3f), veil(0)});
    canvas.rect({{0, 0}, screen}, veil(0.35f));
    // The column's area is taken before zoom, hence the factor; 64 leaves 32 units free on each
    // side.
    const Vec2 size = _column->area().size * _column->zoom + Vec2{64, 64};
    const Rect panel{(screen - size) / 2, size};
    canvas.halo(panel, veil(0.6f), 24, 20);
    canvas.rect(panel, {0.04f, 0, 0.09f, 0.72f}, 20);
    canvas.frame(panel, {UiKit::PINK.r, UiKit::PINK.g, UiKit::PINK.b, 0.6f}, 1, 20);
}

void Login::_enter(const std::string& typed) {
    // done alone would not do: it holds for the whole run, while a page opened later still hears.
    if (done && !hears) return;                  // it fades out already
    // A guest or a blank name leaves the stored one as it is. A failed save only warns and keeps
    // nobody out.
    if (const std::string name = trimmed(typed); !name.empty()) {
        _profile.set("profile", "name", name);
        if (!_profile.save(PROFILE)) warn("The player's name could not be saved");
    }
    done = true;
    hears = stops_pointer = false;
    if (Control* const menu = _below.get()) menu->visible = true;
    // The page stays for the length of the fade, so its parts must let the pointer through and
    // give up the focus to the menu.
    for (Control* part : all<Control>()) part->stops_pointer = part->can_focus = false;
    if (Button* const first = _first.get()) first->focus();
    glide(FADES_OUT, Ease::OUT, [this](float k) {
        opacity = 1 - k;
        if (k >= 1) retire();
    });
}

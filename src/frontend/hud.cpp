#include "frontend/hud.h"

#include "core/game.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "player/player.h"

#include "platform/input.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float LAID_OUT_FOR = 900;              // canvas units high; all measures below grow with the screen
constexpr size_t MOST_NOTES = 4;
constexpr float HIT = 0.28f, HEAD_HIT = 0.45f;   // s that the marker shows

struct Name { std::string_view weapon, shown; };
constexpr Name NAMES[] = {
    {"none", "Fists"},      {"bat", "Baseball Bat"},        {"pistol", "Pistol"},         {"smg", "SMG"},           {"phone", "Phone"},
    {"grenade", "Grenade"}, {"molotov", "Molotov Cocktail"}, {"shotgun", "Pump Shotgun"}, {"rifle", "Assault Rifle"}, {"uzi", "Micro SMG"},
    {"sniper", "Sniper Rifle"}, {"rpg", "Rocket Launcher"}, {"katana", "Katana"},         {"machete", "Machete"},
};

constexpr Color WHITE{1, 1, 1}, GOLD{1, 0.8f, 0.25f}, RED{1, 0.22f, 0.18f};

Color faded(Color color, float k) { return {color.r, color.g, color.b, color.a * std::clamp(k, 0.0f, 1.0f)}; }

void tick(Canvas& canvas, Vec2 from, Vec2 to, Color color, float width) {        // dark at its edges, so that it shows on snow
    canvas.line({from, to}, {0, 0, 0, 0.55f * color.a}, width * 2);
    canvas.line({from, to}, color, width);
}

void ring(Canvas& canvas, Vec2 middle, float radius, Color color, float width) {
    canvas.arc(middle, radius, width * 2, {0, 0, 0, 0.55f * color.a});
    canvas.arc(middle, radius, width, color);
}

}  // namespace

std::string_view Hud::name_of(std::string_view weapon) {
    const auto found = std::find_if(std::begin(NAMES), std::end(NAMES), [&](const Name& row) { return row.weapon == weapon; });
    return found == std::end(NAMES) ? weapon : found->shown;
}

Hud* Hud::setup(Game* game) {
    _game = game;
    _font = game->bfont;
    stops_pointer = false;
    return this;
}

void Hud::note(std::string_view text, float seconds) {
    notes.push_back({std::string(text), seconds});
    if (notes.size() > MOST_NOTES) notes.erase(notes.begin());
}

void Hud::banner(std::string_view text, float seconds) {
    big = text;
    _big_t = seconds;
}

void Hud::hit_marker(bool killed, bool head) {
    _hit_t = head ? HEAD_HIT : HIT;
    _hit_kill = killed;
    _hit_head = head;
    if (!Sfx::I) return;
    Sfx::I->play_ui("imp_flesh", killed ? -11 : -16, killed ? 1 : 1.35f);
    if (killed) Sfx::I->play_ui("bone_crack", -16, 1.25f);
}

void Hud::flash_weapon() { _weapon_flash = 1.5f; }

void Hud::step(float dt) {
    for (Note& note : notes) note.left -= dt;
    std::erase_if(notes, [](const Note& note) { return note.left <= 0; });
    for (float* left : {&_big_t, &_weapon_flash, &_hit_t}) *left = std::max(*left - dt, 0.0f);
    redraw();
}

void Hud::draw(Canvas& canvas) {
    if (!_game || !_game->player) return;
    const Vec2 screen = area().size, middle = screen * 0.5f;
    const float s = screen.y / LAID_OUT_FOR;
    if (_weapon_flash > 0)
        _txt(canvas, {0, 58 * s}, name_of(_game->player->weapon()), int(26 * s), faded(WHITE, _weapon_flash), Align::RIGHT, screen.x - 30 * s);
    _draw_crosshair(canvas, middle, s);
    _draw_hit(canvas, middle, s);
    _draw_notes(canvas, s);
    if (_big_t > 0) _txt(canvas, {0, 0.36f * screen.y}, big, int(76 * s), faded(GOLD, _big_t), Align::CENTER, screen.x);
}

// It opens as far as the next shot may stray.
void Hud::_draw_crosshair(Canvas& canvas, Vec2 middle, float s) const {
    const Player& player = *_game->player;
    const bool gun = gun_of(player.weapon()), thrown = player.weapon() == "grenade" || player.weapon() == "molotov";
    const bool ready = (gun || thrown) && !player.car.get() && input::held(Mouse::LEFT);
    if (!player.aiming && !ready) return;
    const float gap = (4 + 5 * (gun ? player.spread_now() : 1)) * s + 4 * s * player.recoil + 12 * s * _hit_t;
    const Color color = player.on_target ? RED : WHITE;
    const float width = std::max(2 * s, 1.0f);
    if (player.weapon() == "shotgun") ring(canvas, middle, gap + 4 * s, color, width);
    else
        for (const Vec2 way : {Vec2{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) tick(canvas, middle + way * gap, middle + way * (gap + 9 * s), color, width);
    canvas.disc(middle, 2.4f * s, {0, 0, 0, 0.55f});
    canvas.disc(middle, 1.4f * s, color);
}

void Hud::_draw_hit(Canvas& canvas, Vec2 middle, float s) const {
    if (_hit_t <= 0) return;
    const Color color = faded(_hit_head ? GOLD : _hit_kill ? RED : WHITE, _hit_t / HIT);
    const float far = (_hit_head ? 20.0f : _hit_kill ? 16.0f : 13.0f) * s, width = std::max(2.5f * s, 1.0f);
    for (const Vec2 way : {Vec2{1, 1}, {-1, 1}, {1, -1}, {-1, -1}}) tick(canvas, middle + unit(way) * (7 * s), middle + unit(way) * far, color, width);
    if (_hit_head) ring(canvas, middle, 24 * s, faded(color, 0.8f), width);
}

void Hud::_draw_notes(Canvas& canvas, float s) const {
    const int size = std::max(int(22 * s), 6);
    float y = _game->mode_node ? 128 * s : 40 * s;
    for (const Note& note : notes) {
        if (y > 300 * s) break;
        const float wide = _font ? _font->width(note.text, size) : 0;
        canvas.rect({{22 * s, y - 24 * s}, {wide + 20 * s, 34 * s}}, {0, 0, 0, 0.6f * std::clamp(note.left, 0.0f, 1.0f)}, 3 * s);
        _txt(canvas, {32 * s, y}, note.text, size, faded(WHITE, note.left));
        y += 40 * s;
    }
}

// A line of text that can be read on anything: with a shadow and dark edges, both thicker under large letters.
void Hud::_txt(Canvas& canvas, Vec2 at, std::string_view text, int size, Color color, Align align, float width) const {
    if (!_font) return;
    size = std::max(size, 6);
    const bool large = size >= 40;
    const int off = large ? int(std::lround(float(size) / 16)) : size >= 26 ? 2 : 1, edge = large ? off * 3 / 2 : off * 2;
    const Color shade = large ? Color{0.07f, 0, 0.12f, 0.85f * color.a} : Color{0, 0, 0, 0.7f * color.a};
    const Vec2 below = at + Vec2{float(off), float(off)};
    if (large) canvas.text(below, text, *_font, size, shade, edge, align, width);
    canvas.text(below, text, *_font, size, shade, 0, align, width);
    canvas.text(at, text, *_font, size, {0.04f, 0, 0.06f, color.a}, edge, align, width);
    canvas.text(at, text, *_font, size, color, 0, align, width);
}

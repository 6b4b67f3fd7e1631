/*
 * Gathers what the player should see from the game and passes it to the drawing pieces, picture by
 * picture. step() runs the timers down and lets bars and counters glide; draw() reads them
 * together with the player, the car, the mode and the phone. Calls such as note(), banner() and
 * hit_marker() only set text and timers, so they show at the next draw. What is drawn later lies
 * on top, which makes the order in draw() matter. Measures are mostly in units, turned into pixels
 * by pen.s.
 */
#include "frontend/hud.h"

#include "activities/collectibles.h"
#include "activities/side_content.h"
#include "arena/mode_base.h"
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "core/hd_pack.h"
#include "core/screen_filter.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "core/weapons.h"
#include "frontend/hud_map.h"
#include "frontend/phone.h"
#include "frontend/weapon_icons.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "rules/crime.h"
#include "rules/guide.h"
#include "rules/pickups.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/image.h"
#include "platform/input.h"
#include "platform/packed_picture.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t MOST_NOTES = 4;
constexpr float HIT = 0.28f, HEAD_HIT = 0.45f;   // s that the marker shows
constexpr float BARS_COME = 0.35f;               // s
constexpr float COMES_UP = 0.5f;                 // s from black
constexpr float BITE = 45;                       // points a second by which what a hit took runs out of the bar
constexpr float MAKES_ROOM = 500;                // units a second, for a mode's list above

constexpr float SPEED_FROM = 380, ABOVE_STICK = 252;         // units of the buttons
constexpr Color RED{1, 0.22f, 0.18f};

double now() { return double(scene::clock_us()) / 1e6; }

// Units to a unit of the buttons on the glass, which have a size of their own.
float buttons(const HudPen& pen) { return TouchControls::size_for(pen.screen) / pen.s; }

// The dark arc beneath is twice as wide, which leaves an edge on both sides, and its alpha follows
// the colour's so that both fade together.
void ring(Canvas& canvas, Vec2 middle, float radius, Color color, float width) {
    canvas.arc(middle, radius, width * 2, {0, 0, 0, 0.55f * color.a});
    canvas.arc(middle, radius, width, color);
}

}  // namespace

// A weapon without a row is shown by its own key.
std::string_view Hud::name_of(std::string_view weapon) {
    const Weapon* const row = weapon_of(weapon);
    return row ? row->shown : weapon;
}

Hud* Hud::setup(Game* game) {
    _game = game;
    // The map's keys are only views, so the names in WEAPON_ICONS have to outlive the Hud.
    for (const WeaponIcon& row : WEAPON_ICONS) _icons[row.weapon] = texture(row.draw());
    _city = packed_texture(load_image("data/qk/map.png"));
    add(std::make_unique<Phone>(*game));
    stops_pointer = false;
    return this;
}

void Hud::note(std::string_view text, float seconds) {
    notes.push_back({std::string(text), seconds});
    if (notes.size() > MOST_NOTES) notes.erase(notes.begin());
}

// The text stays in big after its time is up; _big_t alone decides whether it shows. The age
// starts anew even if the same text comes again.
void Hud::banner(std::string_view text, float seconds) {
    big = text;
    _big_t = seconds;
    _big_age = 0;
}

void Hud::cut() { _dark_t = COMES_UP; }

// The timer is set before the test for Sfx, so the marker appears without sound too.
void Hud::hit_marker(bool killed, bool head) {
    _hit_t = head ? HEAD_HIT : HIT;
    _hit_kill = killed;
    _hit_head = head;
    if (!Sfx::I) return;
    Sfx::I->play_ui("imp_flesh", killed ? -11 : -16, killed ? 1 : 1.35f);
    if (killed) Sfx::I->play_ui("bone_crack", -16, 1.25f);
}

Edges Hud::taken(const HudPen& pen) const {
    // MAP, SPEED and EDGE are in units, so the phone's pixels are divided by pen.s before they are
    // compared and all is multiplied back at the end. Without touch, phone and speed share one
    // corner and the wider counts: in a car with the phone covering less than 270, the right side
    // takes 36 + 270 = 306 units. With touch, the speed stands beside the buttons and is added to
    // them.
    constexpr float MAP = 300, STICK = 400, SPEED = 270, EDGE = 36, GAP = 14;    // the stick's and the gap in units of the buttons
    const bool touch = TouchControls::on();
    const float speed = _game->player->car.get() ? SPEED : 0, phone = Phone::I ? Phone::I->covers(pen) / pen.s : 0;
    return {(touch ? STICK * buttons(pen) : MAP) * pen.s, 0, (touch ? (SPEED_FROM + GAP) * buttons(pen) + speed : EDGE + std::max(speed, phone)) * pen.s, 0};
}

void Hud::flash_weapon() { _weapon_flash = 1.5f; }

void Hud::step(float dt) {
    for (hud::Note& note : notes) note.left -= dt, note.age += dt;
    std::erase_if(notes, [](const hud::Note& note) { return note.left <= 0; });
    // Stopping at 0 keeps the tests for > 0 simple and lets a new call start from a clean value.
    for (float* left : {&_big_t, &_weapon_flash, &_hit_t, &_dark_t}) *left = std::max(*left - dt, 0.0f);
    _big_age += dt;
    _film = std::clamp(_film + (film ? dt : -dt) / BARS_COME, 0.0f, 1.0f);
    const float listed = _game && _game->mode_node ? _game->mode_node->corner() : 0;
    _corner = approach(_corner, listed > 0 ? std::max(listed, _corner) : 0, MAKES_ROOM * dt);      // back up only once the list is empty
    // Each step takes a twentieth of the difference, so the figure can be read: from 60, a picture
    // at 30 moves it to 58.5.
    _fps += 0.05f * (counters().fps - _fps);
    if (const Player* const player = _game ? _game->player : nullptr) {
        if (!_game->started) _health_was = _armor_was = 0;       // what a mode takes from him at the start is no hit
        // Gains show at once, losses run out at BITE: from 100 down to 55 takes one second. The
        // bar can thus show the part just lost.
        _health_was = std::max(player->health, _health_was - BITE * dt);
        _armor_was = std::max(player->armor, _armor_was - BITE * dt);
    }
    redraw();
}

void Hud::draw(Canvas& canvas) {
    if (!_game || !_game->player) return;
    // Taken modulo ten minutes before it becomes a float, which could not tell one picture from
    // the next after a long run. It jumps back to 0 each time, so use it only for things that
    // repeat.
    const float clock = float(double(scene::clock_us() % 600'000'000) / 1e6);
    const HudPen pen{canvas, area().size, clock, UiKit::font(), UiKit::font_r(), UiKit::title_font()};
    const Player& player = *_game->player;
    const Car* const car = player.car.get();
    const bool touch = TouchControls::on();
    // Black is drawn first, so everything after it stays readable. The factor 1.5 keeps it full
    // until _dark_t falls to a third of a second, then it clears evenly.
    if (_dark_t > 0) canvas.rect({{}, pen.screen}, {0, 0, 0, std::min(1.5f * _dark_t / COMES_UP, 1.0f)});         // black for a moment, then up
    const float bar = hud::film_bars(pen, _film);
    _draw_state(pen, bar);
    _draw_map(pen);
    if (Collectibles::I && !show_help && !_game->shot_mode) hud::finds(pen, Collectibles::I->counts(), touch ? ABOVE_STICK * buttons(pen) : 279);
    if (Phone::I) Phone::I->draw_panel(pen, touch);
    // A swim_t below 0 means that he is not in the water; from 0 on it is the breath already used.
    const bool swims = player.swim_t >= 0 && !car && player.health > 0;
    if (swims) hud::swimming(pen, Player::SWIM_BREATH - player.swim_t, Player::SWIM_BREATH);
    if (car) hud::speed(pen, car->kmh(), car->hp / Car::MAX_HP, touch ? SPEED_FROM * buttons(pen) + 16 : 30);
    if (car && car->kind == "tank" && player.enter_t <= 0) _draw_tank_sight(pen, *car);
    _draw_crosshair(pen);
    _draw_hit(pen);
    const bool phone_above = touch && Phone::I && Phone::I->phone_out();
    const bool races = SideContent::I && SideContent::I->busy();
    const float screen = pen.screen.x / pen.s;
    // The x, in units, of whatever may stand beside the notes; the first case that holds wins. On
    // a screen 1920 units wide it is 670 while he swims and 1430 with nothing special going on.
    // The panel of a race never pushes it below 300.
    const float beside = swims ? screen / 2 - 290 : phone_above ? (screen - hud::phone_width(pen) / pen.s) / 2 : races ? std::max(SideContent::panel_left(pen), 300.0f) : screen - 490;
    hud::notes(pen, notes, std::max(_game->mode_node ? 128.0f : 40.0f, bar + 38), beside);
    hud::objective(pen, mission, touch ? 236 : 46, taken(pen));
    if (_big_t > 0) hud::banner(pen, big, _big_t, _big_age, bar);
    hud::prompt(pen, ::prompt(*_game), touch || _film > 0 ? hud::PROMPT_AT : hud::PROMPT_LOW);
    if (SideContent::I) SideContent::I->draw_hud(pen);
    if (_game->mode_node) _game->mode_node->draw_hud(pen);
    _draw_help(pen);
}

void Hud::_draw_tank_sight(const HudPen& pen, const Car& tank) const {
    const Camera* const eye = _game->player->cam;
    const Vec3 there = tank.tank_impact(), from = eye->world_place().origin;
    // A camera looks along its negative z. A point behind it has no sensible place on the screen,
    // so the sight is left out.
    if (dot(there - from, -eye->world_place().basis.z) <= 0) return;
    // The third value is how far the gun is loaded, 0 right after a shot and 1 when ready. The
    // distance is measured from the muzzle and not from the camera.
    hud::tank_sight(pen, eye->on_screen(there), 1 - std::clamp(tank.tank_cd / Car::TANK_RELOADS, 0.0f, 1.0f), int(length(there - tank.tank_muzzle().origin)));
}

// The controls, or how to find them; and who has the mouse.
void Hud::_draw_help(const HudPen& pen) {
    const bool touch = TouchControls::on();
    if (show_help) hud::help(pen);
    else if (!touch && !Settings::mobile()) hud::help_hint(pen);

    const bool captured = _game->player->_hands_on();
    // Once true it stays true; from then on the hint is more patient.
    _had_cap |= captured;
    if (captured || _game->shot_mode || (_game->mode_node && _game->mode_node->over)) return;
    const double since = now() - _game->cap_req_t, idle = now() - _last_in;
    // Four seconds after the last request for the mouse the full hint may come: at once if the
    // game never had the mouse, else only after six seconds without a key or button. Until then
    // the shorter one shows, from 0.8 s on, which leaves a request time to succeed.
    if (since > 4 && (!_had_cap || idle > 6)) hud::click_hint(pen, "Click to play   •   Esc – pause menu", !_had_cap);
    else if (since > 0.8) hud::click_hint(pen, "Click once more to lock the mouse", false);
}

// Only looks on: returning false leaves the event to the others. Mouse movement does not count as
// activity.
bool Hud::hear_first(const Event& event) {
    if (event.kind == Event::KEY || event.kind == Event::BUTTON) _last_in = now();
    return false;
}

std::vector<std::string> Hud::_pace() const {
    // The line about the HD pack hangs on this setting as well.
    if (!Settings::on("show_fps")) return {};
    std::vector<std::string> lines{format("Graphics: %s  •  %d FPS  •  3D %dp", _game->quality_name().c_str(), int(_fps), ScreenFilter::I ? ScreenFilter::I->render_lines() : 0)};
    if (HdPack::state == "downloading" || HdPack::state == "error") lines.push_back(HdPack::status_text());
    return lines;
}

void Hud::_draw_state(const HudPen& pen, float below) const {
    const Player& player = *_game->player;
    hud::State state;
    // Looked up with find, since [] would add an empty entry and cannot be used in a const method.
    // No icon gives null and the name still goes along.
    const auto icon = _icons.find(player.weapon());
    state.weapon = icon == _icons.end() ? nullptr : icon->second.get();
    state.weapon_name = name_of(player.weapon());
    // A weapon without an entry in ammo leaves rounds empty.
    if (const auto held = player.ammo.find(player.weapon()); held != player.ammo.end()) {
        const bool thrown = player.weapon_kind() == Weapon::THROWN;
        state.rounds = thrown ? format("x%d", held->second.loaded) : format("%d-%d", held->second.loaded, held->second.reserve);
    }
    state.clock = _game->city ? _game->city->clock_text() : "";
    state.health = player.health, state.health_was = _health_was;
    state.armor = player.armor, state.armor_was = _armor_was;
    state.cash = player.cash;
    state.wanted = _game->crime.wanted;
    state.chased = _game->crime.wanted > 0 && !_game->police.units.empty();
    state.campaign = !_game->mode_node;
    state.name_left = _weapon_flash;
    state.pace = _pace();
    // The panel starts below the lowest of three things: the buttons or edge, the film bars and a
    // mode's list. Without touch or list, a bar of 60 puts it at 74 instead of 28.
    const float top = TouchControls::on() ? 76 * buttons(pen) + 14 : 28;
    hud::state(pen, state, std::max({top, below + 14, _corner}));
}

// Not const, because the route in gps is brought up to date while drawing. Ground comes first and
// the rim late, so that it covers what is cut off at the edge.
void Hud::_draw_map(const HudPen& pen) {
    if (!_city) return;
    const Player& player = *_game->player;
    const Car* const car = player.car.get();
    const Vec3 at = _game->player_world_pos();
    // The map turns with the camera, not with the player, whose own heading only turns the arrow.
    const HudMap map{pen, xz(at), player.cam_yaw + PI};
    map.ground(*_city);
    for (const auto& [place, kind] : map_icons(*_game)) map.icon(xz(place), kind);
    for (const auto& pickup : _game->pickups.cash) map.cash(xz(pickup.pos));
    const SideContent* const race = SideContent::I && SideContent::I->busy() ? SideContent::I : nullptr;
    if (race) map.way(race->race_path_ahead(), {1, 0.92f, 0.25f, 0.55f}, 2.4f);
    // Without a target or a world the old route is dropped, so it can't turn up again for the next
    // target.
    if (const Vec3 target = mission_target(*_game); somewhere(target) && _game->world) {
        map.way(gps.update(*_game->world, xz(at), xz(target)), race ? Color{1, 0.55f, 0.12f} : Color{1, 0.82f, 0.18f}, 3.2f);
        if (race) {
            for (const Vec3 checkpoint : race->checkpoints_ahead()) map.checkpoint(xz(checkpoint));
            for (const SideContent::Dot& rival : race->rivals_on_map()) map.rival(rival.at, rival.paint);
        }
        map.target(xz(target));
    } else gps.clear();
    if (_game->world)
        for (const auto& [name, middle] : _game->world->district_labels) map.name(middle, name);
    if (_game->mode_node) _game->mode_node->minimap(map);
    map.rim();
    map.north();
    map.arrow(car ? car->heading : player.heading);
}

// It opens as far as the next shot may stray.
void Hud::_draw_crosshair(const HudPen& pen) const {
    const Player& player = *_game->player;
    const float s = pen.s;
    const Vec2 middle = pen.screen * 0.5f;
    const bool gun = gun_of(player.weapon()), thrown = player.weapon_kind() == Weapon::THROWN;
    // Besides aiming, holding the left button shows the cross, but only with something to shoot or
    // throw and outside a car.
    const bool ready = (gun || thrown) && !player.car.get() && input::held(Mouse::LEFT);
    if (!player.aiming && !ready) return;
    // In units: 4 + 5 at a spread of 1 makes 9, and a fresh head hit adds 12 * 0.45 = 5.4, which
    // shrinks with the marker. What is thrown has no spread of its own and counts as 1.
    const float gap = (4 + 5 * (gun ? player.spread_now() : 1)) * s + 4 * s * player.recoil + 12 * s * _hit_t;
    const Color color = player.on_target ? RED : pen.WHITE;
    // Never thinner than a pixel, or it would fade on small screens.
    const float width = std::max(2 * s, 1.0f);
    if (player.weapon() == "shotgun") ring(pen.canvas, middle, gap + 4 * s, color, width);
    else
        for (const Vec2 way : {Vec2{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) pen.tick(middle + way * gap, middle + way * (gap + 9 * s), color, width);
    pen.canvas.disc(middle, 2.4f * s, {0, 0, 0, 0.55f});
    pen.canvas.disc(middle, 1.4f * s, color);
}

void Hud::_draw_hit(const HudPen& pen) const {
    if (_hit_t <= 0) return;
    const float s = pen.s;
    const Vec2 middle = pen.screen * 0.5f;
    // Head goes before kill, here and in the length. A head hit starts at 0.45 / 0.28, about 1.6,
    // so it is past 1 for its first 0.17 s and fades only after that.
    const Color color = faded(_hit_head ? pen.GOLD : _hit_kill ? RED : pen.WHITE, _hit_t / HIT);
    const float far = (_hit_head ? 20.0f : _hit_kill ? 16.0f : 13.0f) * s, width = std::max(2.5f * s, 1.0f);
    for (const Vec2 way : {Vec2{1, 1}, {-1, 1}, {1, -1}, {-1, -1}}) pen.tick(middle + unit(way) * (7 * s), middle + unit(way) * far, color, width);
    if (_hit_head) ring(pen.canvas, middle, 24 * s, faded(color, 0.8f), width);
}

/*
 * Lays the race courses and puts up the houses for sale in setup, then on each step pays out their
 * income, lets a player on foot buy or heal at a house, and begins a race when he stops in a car
 * near a course's start. While a race runs, step hands over to _race and doesn't look for a new
 * start. Owned houses and best times come from the kept progress in setup and go back through
 * _save. setup must come before step, which needs its _game and _world.
 */
#include "activities/side_content.h"

#include "activities/missions.h"
#include "activities/progress.h"
#include "city/world.h"
#include "core/game.h"
#include "core/light_column.h"
#include "core/sfx.h"
#include "core/ui_kit.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/pickup_looks.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>

SideContent* SideContent::I = nullptr;

namespace {

constexpr const char* RACE_NAMES[] = {"Shoreline Drive Sprint", "Downtown Loop", "Causeway Dash", "Harbor Run"};
struct Offer { const char* name; int price; };   // dollars; it earns a fortieth of that a minute
constexpr Offer PROP_DEFS[] = {{"Beach Shack", 5000}, {"Salsa Club", 12000}, {"Pier Boathouse", 9000}, {"Neon Arcade", 18000}, {"Skyline Penthouse", 40000}, {"Car Wash", 15000}};
constexpr Color GOLD{1, 0.9f, 0.3f}, FOR_SALE{0.4f, 1, 0.6f}, OWNED{0.4f, 0.8f, 1};

}  // namespace

SideContent* SideContent::setup(Game* game) {
    I = this;
    _game = game, _world = game->world;
    const Config kept = progress::read();
    _best = kept.get("side", "race_best", std::map<std::string, float>{});
    _marker = add(light_mark({1, 0.85f, 0.2f, 0.35f}, 4, 4));
    _marker->visible = false;
    // A course that can't be laid is skipped, so an index into races needn't fit RACE_NAMES; the
    // name therefore travels in the course itself.
    for (int k = 0; k < 4; ++k) {
        RaceCourse course;
        if (!course.lay(*_world, k)) continue;
        course.name = RACE_NAMES[k];
        _race_signs.push_back(_sign(course.pos, "🏁 " + course.name + "\nSTREET RACE  •  stop here", GOLD));
        // Moved only after its sign is made, since the sign still reads pos and name from it.
        races.push_back(std::move(course));
    }
    _place_properties(kept.get("side", "props", std::map<std::string, bool>{}));
    say("SIDE races=%d props=%d", int(races.size()), int(props.size()));
    return this;
}

void SideContent::leaving() {
    if (I == this) I = nullptr;
}

FloatingText* SideContent::_sign(Vec3 at, const std::string& text, Color color) {
    FloatingText* const sign = add<FloatingText>();
    sign->text = text;
    sign->font = UiKit::font();
    sign->size = 64, sign->outline = 10;
    sign->color = color * 1.6f;
    sign->position = at + UP * 3.2f;
    sign->to = 90, sign->fade = 10;
    return sign;
}

void SideContent::_place_properties(const std::map<std::string, bool>& owned) {
    const auto& squares = _world->br_centres;
    for (size_t k = 0; k < std::size(PROP_DEFS) && !squares.empty(); ++k) {
        const Offer& offer = PROP_DEFS[k];
        // The stride of 11 scatters the houses yet is the same at each setup: with 20 squares they
        // take 4, 15, 6, 17, 8 and 19. A house for $5000 earns 5000 / 40 = $125 a minute.
        Property one{_world->free_ground(squares[(11 * k + 4) % squares.size()].pos, 12), offer.name, offer.price, offer.price / 40};
        one.owned = owned.contains(offer.name) && owned.at(offer.name);
        one.node = _sign(one.pos, "", FOR_SALE);
        _label(one);
        props.push_back(one);
    }
}

void SideContent::_label(Property& property) {
    property.node->text = property.owned ? property.name + format("\nOWNED  +$%d/min", property.income) : "FOR SALE\n" + property.name + format("  $%d", property.price);
    property.node->color = (property.owned ? OWNED : FOR_SALE) * 1.6f;
}

// Houses are kept by name and only if owned; a name that is absent counts as for sale when
// _place_properties reads it back.
void SideContent::_save() const {
    Json owned = Json::object();
    for (const Property& one : props)
        if (one.owned) owned[one.name] = true;
    progress::write([owned, best = Json(_best)](Config& kept) {
        kept.set("side", "props", owned);
        kept.set("side", "race_best", best);
    });
}

// On the nearest free ground beside the house.
Vec3 SideContent::nearest_owned(Vec3 to) const {
    const Property* nearest = nullptr;
    for (const Property& one : props)
        if (one.owned && (!nearest || length(one.pos - to) < length(nearest->pos - to))) nearest = &one;
    return nearest ? _world->free_ground(nearest->pos + Vec3{2.5f, 0, 0}, 8) : NOWHERE;
}

void SideContent::step(float dt) {
    if (!_game->player || !_game->started) return;
    _heal_cd -= dt;
    _earn(dt);
    _roll_out(dt);
    const Vec3 at = _game->player_world_pos();
    if (_game->player_on_foot())
        for (Property& one : props)
            if (length(at - one.pos) < 2.2f) _visit(one);
    for (FloatingText* const sign : _race_signs) sign->visible = !busy();          // whoever races has stopped there already
    if (busy()) return _race(dt);
    const Car* const car = _game->player->car.get();
    const auto here = std::find_if(races.begin(), races.end(), [&](const RaceCourse& one) { return length(one.pos - at) < 9; });
    // Set again once he is out of the car or 9 m or more from each start.
    if (!car || here == races.end()) _came_anew = true;      // who stays on the grid after a race doesn't race again at once
    if (!car || !_came_anew || here == races.end() || (Missions::I && Missions::I->active()) || _game->player->enter_t > 0) return;
    // Both speeds count, so a car that slides sideways at 12 m/s with no forward speed hasn't
    // stopped. These refusals leave _came_anew as it is, and the race begins as soon as they no
    // longer hold.
    if (std::hypot(car->spd, car->lat) >= 5 || _game->crime.wanted > 0) return;              // nobody lines up with the police behind him
    if (const Family family = car_kind(car->kind)->family; family != Family::ROAD && family != Family::TWO_WHEELS) return;
    _came_anew = false;
    _start_race(int(here - races.begin()));
}

// One timer serves all houses, so one bought just before it runs out pays its full minute at once.
void SideContent::_earn(float dt) {
    _inc_t -= dt;
    if (_inc_t > 0) return;
    _inc_t = 60;
    int sum = 0;
    for (const Property& one : props) sum += one.owned ? one.income : 0;
    _game->player->earn(sum);
    if (sum > 0 && _game->hud) _game->hud->note(format("Property income +$%d", sum), 2.5f);
}

void SideContent::_visit(Property& property) {
    Player& player = *_game->player;
    // One cooldown is shared by all houses. An owner in full health returns before it is set, so
    // he is healed without delay if he gets hurt there.
    if (_heal_cd > 0 || (property.owned && player.health >= 100)) return;
    const auto note = [&](const std::string& text, float seconds) {
        if (_game->hud) _game->hud->note(text, seconds);
    };
    if (property.owned) {
        _heal_cd = 5;
        player.health = 100;
        return note("Safehouse: patched up", 2);
    }
    // Set before the price is compared; otherwise whoever can't pay would get the note on every
    // step that he stands here.
    _heal_cd = 3;
    if (player.cash < property.price) return note(format("%s costs $%d", property.name.c_str(), property.price), 2.5f);
    player.cash -= property.price;
    property.owned = true;
    _label(property);
    _save();
    if (_game->hud) _game->hud->banner("PROPERTY BOUGHT", 3);
    note(format("%s: +$%d every minute, safehouse unlocked", property.name.c_str(), property.income), 4);
    if (Sfx::I) Sfx::I->play_ui("pickup", -4);
}

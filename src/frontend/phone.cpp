/*
 * The left button walks through the contacts, and the answer of find_ becomes the waypoint. step
 * works beside it: it drops the waypoint on arrival and asks every contact again at intervals,
 * keeping the answers in _known. The panel draws its distances from that cache, so drawing doesn't
 * search the map's icons. Putting the phone away leaves the waypoint alone, and step still watches
 * for the arrival.
 */
#include "frontend/phone.h"

#include "core/game.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "rules/guide.h"

#include "platform/event.h"
#include "platform/print.h"

#include <algorithm>
#include <limits>

namespace {

constexpr float TOO_NEAR = 12, THERE = 14;       // m: nobody is sent to where he stands; he has arrived
constexpr float ASK_EVERY = 0.5f;                // s
constexpr std::string_view STORY = "story";

}  // namespace

Phone* Phone::I = nullptr;

// The order here is the order of the calls and of the rows in the panel; sel and _known are
// indexed by it.
const std::vector<Phone::Contact> Phone::CONTACTS = {
    {"Marty – next story job", {STORY}},
    {"Street race", {"sprace"}},
    {"Gun Locker / Gunmart", {"shop_gun", "gunmart"}},
    {"Hospital", {"hospital"}},
    {"Paintworks garage", {"garage"}},
    {"Safehouse / property", {"safehouse", "prop_own", "prop_sale"}},
    {"Clear GPS", {}},
};

Phone::Phone(Game& game) : waypoint(NOWHERE), game(game) {
    name = "PhoneApp";
    I = this;
}

Phone::~Phone() {
    // A newer phone may already have taken I, and the old one's end must not wipe it.
    if (I == this) I = nullptr;
}

bool Phone::phone_out() const {
    const Player* const player = game.player;
    return player && !player->car.get() && player->weapon() == "phone" && player->health > 0 && player->swim_t < 0;
}

Vec3 Phone::find_(int contact) const {
    const std::vector<std::string_view>& kinds = CONTACTS[size_t(contact)].kinds;
    Vec3 nearest = NOWHERE;
    float least = std::numeric_limits<float>::infinity();
    if (kinds.empty()) return nearest;
    // The story's target is taken as it is, without the TOO_NEAR test that the icons go through.
    if (kinds.front() == STORY) return story_target();
    const Vec3 here = game.player_world_pos();
    for (const auto& [at, kind] : map_icons(game)) {
        if (std::find(kinds.begin(), kinds.end(), kind) == kinds.end()) continue;
        // With icons at 8, 40 and 25 m, the first is too near, 40 is taken, and 25 then replaces
        // it.
        if (const float far = length(at - here); far > TOO_NEAR && far < least) least = far, nearest = at;
    }
    return nearest;
}

void Phone::next() {
    const int all = int(CONTACTS.size());
    // sel starts at -1, so the first press tries contact 0. "Clear GPS" has no kinds and is
    // accepted unasked, so one round always finds an end.
    for (int tries = 0; tries < all; ++tries) {
        sel = (sel + 1) % all;
        if (CONTACTS[size_t(sel)].kinds.empty() || somewhere(find_(sel))) break;
    }
    waypoint = find_(sel);
    if (Sfx::I) Sfx::I->play_ui("pickup", -12, 1.6f);
    if (!somewhere(waypoint)) return _say("Phone: GPS cleared", 2.5f);
    const std::string label(CONTACTS[size_t(sel)].label);
    const char* const line = mission_target(game) == waypoint ? " – follow the gold line on the map" : "";        // a mission has it first
    _say(format("Phone: GPS → %s  (%d m)%s", label.c_str(), int(length(waypoint - game.player->position)), line), 4);
}

// The glass and the pad press the same button as the mouse does.
bool Phone::hear(const Event& event) {
    if (event.kind != Event::BUTTON || event.button != Mouse::LEFT || !event.pressed || !phone_out()) return false;
    if (!game.player->_hands_on()) return false;
    next();
    return true;
}

void Phone::step(float dt) {
    const bool out = phone_out();
    if (out && !_was_out) _say("PHONE: LMB / FIRE – call a contact and set the GPS (story, races, shops, hospital)", 5);
    _was_out = out;
    _known_t -= dt;
    // _known_t also runs down while the phone is away, so a stale list is asked anew as soon as it
    // comes out.
    if (out && (_known_t <= 0 || _known.empty())) {
        _known_t = ASK_EVERY;
        _known.clear();
        for (int k = 0; k < int(CONTACTS.size()); ++k) _known.push_back(find_(k));
    }
    // waypoint is public and may be set with nobody called, hence the test of sel before it is
    // used as an index.
    if (somewhere(waypoint) && game.player && length(game.player->position - waypoint) <= THERE) {
        _say("GPS: you have arrived – " + std::string(sel < 0 ? "" : CONTACTS[size_t(sel)].label), 3);
        waypoint = NOWHERE;
    }
    // A match has neither jobs nor shops.
    if (_tip_in > 0 && game.started && !game.mode_node && game.player_on_foot() && (_tip_in -= dt) <= 0) {
        _say("Tip: 5 = phone – GPS to jobs, races, shops & hospital", 6);
    }
}

float Phone::covers(const HudPen& pen) const { return phone_out() && !TouchControls::on() ? hud::phone_width(pen) : 0; }

void Phone::draw_panel(const HudPen& pen, bool touch) const {
    if (!phone_out()) return;
    std::vector<hud::Contact> rows;
    for (size_t k = 0; k < CONTACTS.size(); ++k) {
        const Vec3 there = k < _known.size() ? _known[k] : NOWHERE;
        rows.push_back({std::string(CONTACTS[k].label), somewhere(there) ? int(length(there - game.player->position)) : -1});
    }
    // After an arrival the contact's row goes dark, but "Clear GPS" stays lit although it has no
    // waypoint.
    const bool lit = sel >= 0 && (somewhere(waypoint) || CONTACTS[size_t(sel)].kinds.empty());
    hud::phone(pen, rows, lit ? sel : -1, touch);
}

void Phone::_say(std::string_view text, float seconds) const {
    if (game.hud) game.hud->note(text, seconds);
}

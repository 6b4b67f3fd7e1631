/*
 * Sells guns, rounds and blades for the player's cash and hands over weapons that he finds. Both
 * shops go through their goods from the cheapest up and sell one thing per call. The gun locker
 * passes a bought gun to take_weapon, so that it arrives with rounds just like a found one, while
 * blades are merely marked as owned. The functions other than the notes use game.player unchecked,
 * so there must be a player.
 */
#include "rules/shops.h"

#include "core/game.h"
#include "core/weapons.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/player.h"

#include "platform/print.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

constexpr int REFILL = 600;                      // dollars

// The cheapest first.
std::vector<Weapon> for_sale(Weapon::Kind kind) {
    std::vector<Weapon> all;
    // A price of 0 keeps a weapon out of the shops.
    std::copy_if(std::begin(WEAPONS), std::end(WEAPONS), std::back_inserter(all), [&](const Weapon& one) { return one.kind == kind && one.price > 0; });
    std::sort(all.begin(), all.end(), [](const Weapon& a, const Weapon& b) { return a.price < b.price; });
    return all;
}

std::string shown(std::string_view weapon) { return std::string(Hud::name_of(weapon)); }

void note(Game& game, const std::string& text, float seconds) {
    if (game.hud) game.hud->note(text, seconds);
}

void add_magazines(Player& player, std::string_view weapon, int count) {
    const Gun* const gun = gun_of(weapon);
    // Weapons without a gun entry or without an ammo entry are passed over in silence.
    if (const auto held = player.ammo.find(weapon); gun && held != player.ammo.end()) held->second.reserve += count * gun->mag;
}

}  // namespace

int shops::_give_ammo(Game& game, std::string_view weapon, int rounds) {
    const auto held = game.player->ammo.find(weapon);
    if (held == game.player->ammo.end()) return 0;
    const Gun* const gun = gun_of(weapon);
    // Only the free room in the magazine is filled and the rest goes to the reserve. With a
    // magazine of 30, 22 loaded and 20 rounds given, 8 are loaded and 12 kept. The max stops an
    // overfull magazine from giving a negative number.
    const int into = std::min(rounds, std::max((gun ? gun->mag : 0) - held->second.loaded, 0));
    held->second.loaded += into;
    held->second.reserve += rounds - into;
    return rounds;
}

bool shops::take_weapon(Game& game, std::string_view weapon) {
    Player& player = *game.player;
    const bool first = !player.has_weapon(weapon);
    player.owned[std::string(weapon)] = true;
    if (const auto held = player.ammo.find(weapon); held != player.ammo.end()) {
        const Gun* const gun = gun_of(weapon);
        // Only an empty magazine is filled, and that comes on top of the magazines added to the
        // reserve.
        if (gun && held->second.loaded == 0) held->second.loaded = gun->mag;
        add_magazines(player, weapon, weapon == "rpg" ? 4 : 3);
    }
    note(game, first ? format("NEW: %s  (key 0)", shown(weapon).c_str()) : shown(weapon) + " ammo", 3);
    // Another one of a kind he owns brings just rounds: his choice of weapon stays and there is no
    // flash.
    if (!first) return true;
    if (game.player_on_foot()) player.select_weapon(int(std::find(player.weapon_list.begin(), player.weapon_list.end(), weapon) - player.weapon_list.begin()));
    if (game.fx) game.fx->impact_flash(player.position + UP * 1.15f, UP, {5, 4.2f, 2}, 0.55f);
    return true;
}

bool shops::gun_locker(Game& game) {
    Player& player = *game.player;
    std::string prices = format("Gun Locker: ammo $%d", REFILL);
    for (const Weapon& gun : for_sale(Weapon::SHOT)) {
        prices += format(", %s $%d", shown(gun.name).c_str(), gun.price);
        // The price list grows even for guns that are skipped, so when nothing is sold it names
        // them all. A gun he lacks and can pay for goes before the refill, even if he came for
        // rounds.
        if (player.has_weapon(gun.name) || player.cash < gun.price) continue;
        player.cash -= gun.price;
        take_weapon(game, gun.name);
        note(game, format("Bought: %s for $%d", shown(gun.name).c_str(), gun.price), 3);
        return true;
    }
    if (player.cash < REFILL) {
        note(game, prices, 3.5f);
        return false;
    }
    player.cash -= REFILL;
    for (const Weapon& gun : WEAPONS)
        if (gun.refill > 0 && player.has_weapon(gun.name)) player.ammo.find(gun.name)->second.reserve += gun.refill;
    note(game, format("Gun Locker: ammo refilled for $%d", REFILL), 3);
    return true;
}

bool shops::hardware_store(Game& game) {
    Player& player = *game.player;
    for (const Weapon& blade : for_sale(Weapon::SWUNG)) {
        if (player.has_weapon(blade.name)) continue;
        // The cheapest blade that he lacks decides. If he can't pay for it, the dearer ones
        // needn't be looked at.
        if (player.cash < blade.price) {
            note(game, format("%s: $%d - not enough cash", shown(blade.name).c_str(), blade.price), 2.5f);
            return false;
        }
        player.cash -= blade.price;
        player.owned[std::string(blade.name)] = true;
        note(game, format("Bought a %s for $%d (key 0)", shown(blade.name).c_str(), blade.price), 3);
        return true;
    }
    note(game, "Hardware store: nothing else you need", 2);
    return false;
}

#include "rules/shops.h"

#include "core/game.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "player/guns.h"
#include "player/player.h"

#include "platform/print.h"

#include <algorithm>

namespace {

struct Offer { std::string_view weapon; int price; };
constexpr Offer SHOP_PRICES[] = {{"uzi", 1500}, {"sniper", 4000}, {"rpg", 8000}};
constexpr Offer BLADES[] = {{"machete", 250}, {"katana", 500}};
constexpr int REFILL = 600;                      // dollars
struct Rounds { std::string_view weapon; int count; };
constexpr Rounds IN_A_REFILL[] = {{"pistol", 51}, {"shotgun", 12}, {"rifle", 60}, {"smg", 90}};

std::string shown(std::string_view weapon) { return std::string(Hud::name_of(weapon)); }

void note(Game& game, const std::string& text, float seconds) {
    if (game.hud) game.hud->note(text, seconds);
}

void add_magazines(Player& player, std::string_view weapon, int count) {
    const Gun* const gun = gun_of(weapon);
    if (const auto held = player.ammo.find(weapon); gun && held != player.ammo.end()) held->second.reserve += count * gun->mag;
}

}  // namespace

int shops::_give_ammo(Game& game, std::string_view weapon, int rounds) {
    const auto held = game.player->ammo.find(weapon);
    if (held == game.player->ammo.end()) return 0;
    const Gun* const gun = gun_of(weapon);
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
        if (gun && held->second.loaded == 0) held->second.loaded = gun->mag;
        add_magazines(player, weapon, weapon == "rpg" ? 4 : 3);
    }
    note(game, first ? format("NEW: %s  (key 0)", shown(weapon).c_str()) : shown(weapon) + " ammo", 3);
    if (!first) return true;
    if (game.player_on_foot()) player.select_weapon(int(std::find(player.weapon_list.begin(), player.weapon_list.end(), weapon) - player.weapon_list.begin()));
    if (game.fx) game.fx->impact_flash(player.position + UP * 1.15f, UP, {5, 4.2f, 2}, 0.55f);
    return true;
}

bool shops::gun_locker(Game& game) {
    Player& player = *game.player;
    for (const Offer& offer : SHOP_PRICES) {
        if (player.has_weapon(offer.weapon) || player.cash < offer.price) continue;
        player.cash -= offer.price;
        take_weapon(game, offer.weapon);
        note(game, format("Bought: %s for $%d", shown(offer.weapon).c_str(), offer.price), 3);
        return true;
    }
    if (player.cash < REFILL) {
        note(game, "Gun Locker: ammo $600, Micro SMG $1500, Sniper Rifle $4000, Rocket Launcher $8000", 3.5f);
        return false;
    }
    player.cash -= REFILL;
    for (const Rounds& box : IN_A_REFILL) player.ammo[std::string(box.weapon)].reserve += box.count;
    for (const Offer& special : SHOP_PRICES)
        if (player.has_weapon(special.weapon)) add_magazines(player, special.weapon, 2);
    note(game, "Gun Locker: ammo refilled for $600", 3);
    return true;
}

bool shops::hardware_store(Game& game) {
    Player& player = *game.player;
    for (const Offer& blade : BLADES) {
        if (player.has_weapon(blade.weapon)) continue;
        if (player.cash < blade.price) {
            note(game, format("%s: $%d - not enough cash", shown(blade.weapon).c_str(), blade.price), 2.5f);
            return false;
        }
        player.cash -= blade.price;
        player.owned[std::string(blade.weapon)] = true;
        note(game, format("Bought a %s for $%d (key 0)", shown(blade.weapon).c_str(), blade.price), 3);
        return true;
    }
    note(game, "Hardware store: nothing else you need", 2);
    return false;
}

/*
 * Runs the things a player takes by walking or driving up to them. The _spawn methods fill two
 * lists at the start, cash and items, each entry with a position and the node that shows it. After
 * that collect() and _items_update() compare the player's position with the entries each frame.
 * Cash is erased once taken, while an item stays in its list and waits, hidden, for its return.
 * mission_stage ties the helipad's bonus to the stash hunt, and it only moves forward here: 0, 1,
 * 2.
 */
#include "rules/pickups.h"

#include "city/world.h"
#include "core/game.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/pickup_looks.h"
#include "rules/shops.h"

#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>
#include <set>

namespace {

constexpr float COMES_BACK = 60, SHOP_PAUSE = 5;             // s
constexpr int HELIPAD_BONUS = 5000, HUNT_BONUS = 10000;      // dollars
constexpr float PICK_GUN_Y = 0.38f;              // m above the ground
constexpr float FORGOTTEN = 150;                 // m: what the dead have dropped is gone once he is so far away

// Where weapons lie: the numbers pick among the city's squares.
struct Spot { const char* type; int number; };
constexpr Spot ARSENAL[] = {{"w_uzi", 3}, {"w_uzi", 17}, {"w_sniper", 8}, {"w_sniper", 29}, {"w_rpg", 21}, {"w_katana", 12}, {"w_katana", 33},
                            {"w_machete", 5}, {"w_machete", 26}, {"w_machete", 40}};

// Both kinds count as one when places are thinned out, and both lie at PICK_GUN_Y.
bool is_ammo(std::string_view type) { return type == "pistol" || type == "smg"; }

}  // namespace

void Pickups::_spawn_pickups() {
    for (const Vec3 point : game.world->pickups_pos) {
        // A point below 1 m is taken to lie on the ground and gets the ground's real height. A
        // higher one, on a roof for instance, keeps its own.
        const float ground = point.y < 1 ? game.world->ground_base(point.x, point.z) : point.y;
        const Vec3 at{point.x, ground + 0.6f, point.z};
        // Worth 250 dollars or more, in steps of 125.
        cash.push_back({at, 250 + 125 * luck.whole(0, 7), pickup_looks::stash(game, at)});
    }
    for (const Vec3 door : {game.world->elevator_down, game.world->elevator_up}) pickup_looks::elevator_mark(game, door);
    for (const SpecialPlace& place : game.world->specials)
        if (place.type == "garage") pickup_looks::garage(game, {place.pad.x, game.world->ground_base(place.pad.x, place.pad.z) + 0.05f, place.pad.z});
}

// One of a kind to a neighbourhood: the plan names more places than a player should find filled.
void Pickups::_spawn_items() {
    // Kind and square cell that already have something. The first place in the plan's order wins,
    // and later ones in that cell are skipped.
    std::set<std::tuple<std::string, int, int>> taken;
    for (const Layout::Place& place : game.world->items) {
        const float cell = is_ammo(place.type) ? 220 : 120;
        // floor() and not a plain cast, which rounds towards zero: -30 m in cells of 120 m is cell
        // -1, where a cast would give 0 and make one double cell around the origin.
        const auto here = [&](float v) { return int(std::floor(v / cell)); };
        // Cells have hard borders, so two of a kind may still lie close together: with 120 m
        // cells, x = 119 and x = 121 both stay.
        if (!taken.insert({is_ammo(place.type) ? "ammo" : place.type, here(place.pos.x), here(place.pos.z)}).second) continue;
        const Vec3 at{place.pos.x, game.world->ground_base(place.pos.x, place.pos.z) + (is_ammo(place.type) ? PICK_GUN_Y : 0.5f), place.pos.z};
        items.push_back({at, place.type, pickup_looks::item(game, place.type, at)});
    }
}

void Pickups::_spawn_arsenal() {
    const World& world = *game.world;
    const auto on_ground = [&](Vec3 near, float within, float above) {
        // The free spot may be at another height than the point asked for, so the ground is
        // measured again there.
        const Vec3 free = world.free_ground(near, within, true);
        return Vec3{free.x, world.ground_base(free.x, free.z) + above, free.z};
    };
    for (const Spot& spot : ARSENAL) {
        // The remainder below would divide by zero without any squares.
        if (world.br_centres.empty()) break;
        // Multiplying by 7 spreads the numbers, and the remainder fits them to any city: with 50
        // squares, number 8 gives 56 and so square 6.
        const Vec3 at = on_ground(world.br_centres[size_t(7 * spot.number) % world.br_centres.size()].pos, 12, PICK_GUN_Y);
        items.push_back({at, spot.type, pickup_looks::item(game, spot.type, at)});
    }
    for (const Layout::Icon& icon : world.icons) {
        if (icon.kind != "gunmart") continue;
        const bool guns = icon.title.find("Gun") != icon.title.npos || icon.title.find("Jack") != icon.title.npos;
        const Vec3 at = on_ground(icon.pos, 8, 0.2f);
        // The ring lies 0.2 m above the ground, but the item's position is 0.75 m up, which is the
        // offset that _items_update() reckons with.
        items.push_back({at + UP * 0.55f, guns ? "shop_gun" : "shop_tool", pickup_looks::shop(game, guns, at)});
    }
}

void Pickups::_drop_cash(Vec3 beside) {
    if (game.mode != "free") return;
    const Vec3 over = beside + Vec3{0.6f, 0, 0};
    // Looks from 1.6 m above to 3 m below, so a kerb or a slope beside the body is found. Without
    // a hit the body's own height serves.
    const Hit ground = physics::ray(over + UP * 1.6f, over - UP * 3, C::GROUND);
    const Vec3 at{over.x, (ground ? ground.point.y : beside.y) + 0.3f, over.z};
    cash.push_back({at, luck.whole(20, 99), pickup_looks::dropped_cash(game, at), true});
}

int Pickups::_big_left() const {
    // Found stashes are erased from the list, so what remains in it is what is still hidden.
    return int(std::count_if(cash.begin(), cash.end(), [](const Cash& one) { return !one.small; }));
}

void Pickups::collect(float) {
    Player* const player = game.player;
    if (!player) return;
    const float reach = game.player_on_foot() ? 1.3f : 2.5f;
    // Backwards, because erasing moves up only the entries behind i, which have had their turn.
    // The test before the decrement also copes with an empty list.
    for (size_t i = cash.size(); i-- > 0;) {
        Cash& here = cash[i];
        Node* const node = here.node.get();
        // Adding x to the phase keeps neighbours from bobbing in step.
        if (node) pickup_looks::hover(*node, here.pos, 2 * game.t, 0.08f * std::sin(3 * game.t + here.pos.x));
        const float far = length(player->position - here.pos);
        // Only dropped money is forgotten. A stash stays however far he goes, or the hunt could
        // end without him finding it.
        if (here.small && far > FORGOTTEN) {
            if (node) node->retire();
            cash.erase(cash.begin() + std::ptrdiff_t(i));
            continue;
        }
        if (far >= reach) continue;
        player->earn(here.val);
        if (game.hud) game.hud->note(format("+$%d", here.val), 2.5f);
        if (Sfx::I) Sfx::I->play_ui("pickup", -4);
        pickup_looks::flash(game, "", here.pos, here.small ? 0.6f : 1.9f);       // who drives through a crowd must still see the road
        if (node) node->retire();
        // Copied now, since erase() leaves the reference here pointing at another entry or past
        // the end.
        const bool stash = !here.small;
        cash.erase(cash.begin() + std::ptrdiff_t(i));
        // Has to follow the erasing, because _big_left() would still count this one.
        if (stash) _end_the_hunt();
    }
    if (game.mode == "free") _helipad_bonus();
}

void Pickups::_helipad_bonus() {
    Player& player = *game.player;
    const World* const world = game.world;
    // Standing under the helipad isn't enough: he must be on foot, no lower than about the hotel's
    // roof and within 6 m, measured level.
    if (mission_stage != 0 || !world || !game.player_on_foot() || player.position.y <= world->hotel_top - 0.5f ||
        length(level(player.position - world->helipad)) >= 6)
        return;
    // Closes the bonus for good, and _end_the_hunt() below does nothing in any other stage than 1.
    mission_stage = 1;
    player.earn(HELIPAD_BONUS);
    player.armor = 100;
    if (game.hud) {
        game.hud->banner("BONUS: HELIPAD!  +$5000", 4.5f);
        game.hud->note(format("Full armour too. Next: the hidden stashes (%d) and the pink story marker", _big_left()), 5);
    }
    _end_the_hunt();                             // he may have found them all before
}

void Pickups::_end_the_hunt() {
    // Called after each stash and after the helipad, so either may come last. Moving on to stage 2
    // makes sure that it pays once.
    if (mission_stage != 1 || _big_left() > 0) return;
    mission_stage = 2;
    game.player->earn(HUNT_BONUS);
    if (!game.hud) return;
    game.hud->banner("ALL STASHES!", 4);
    game.hud->note("Calvessa is yours. Drive, explore, have fun!", 6);
}

void Pickups::_items_update(float dt) {
    const Player* const player = game.player;
    if (!player) return;
    const float reach = game.player_on_foot() ? 1.3f : 2.6f;
    for (Item& item : items) {
        Node* const node = item.node.get();
        // While it waits it is hidden and can't be taken. It shows again in the frame that brings
        // the wait to 0 and can be taken from the next one on.
        if (item.wait > 0) {
            item.wait = std::max(item.wait - dt, 0.0f);
            if (item.wait <= 0 && node) node->visible = true;
            continue;
        }
        const Vec3 off = player->position - item.pos;
        // Distance is measured level and height apart: the player's position may be from 2.35 m
        // below the item's to 0.85 m above it.
        const bool here = length(level(off)) <= reach && std::abs(off.y + 0.75f) <= 1.6f;
        if (item.cd > 0) {
            // For who stays, the pause runs down until no more than one frame is left and then
            // holds. It ends only in a frame that finds him out of reach.
            if (!here || item.cd > dt) item.cd -= dt;            // who lingers in a shop pays once
            continue;
        }
        if (node && !item.is_shop()) pickup_looks::hover(*node, item.pos, 1.8f * game.t, 0.1f * std::sin(2.5f * game.t));
        if (!here) continue;
        const bool taken = _take(item);
        if (item.is_shop()) {
            // Set whether he bought something or not, so a shop doesn't ask a poor customer again
            // each frame either.
            item.cd = SHOP_PAUSE;
        } else if (taken) {
            item.wait = COMES_BACK;
            if (node) node->visible = false;
            if (Sfx::I) Sfx::I->play_ui("pickup", -4);
            pickup_looks::flash(game, item.type, item.pos);
        }
    }
}

bool Pickups::_take(const Item& item) {
    Player& player = *game.player;
    // Returns true, so that it can end a chain of && and be the answer of _take() at once.
    const auto note = [&](const std::string& text, float seconds = 2.5f) {
        if (game.hud) game.hud->note(text, seconds);
        return true;
    };
    // Refuses at 100, which leaves the pack lying there. Otherwise it adds 50 up to that limit: 70
    // becomes 100.
    const auto half_more = [](float& of) {
        if (of >= 100) return false;
        of = std::min(of + 50, 100.0f);
        return true;
    };
    if (item.type == "health") return half_more(player.health) && note("Health pack +50 health");
    if (item.type == "armor") return half_more(player.armor) && note("Body armor +50 armor");
    if (item.type == "bribe") return game.crime.bribe() && note("Police bribe: -2 wanted stars");
    // Ammunition counts as taken even if the amounts handed out are 0.
    if (item.type == "pistol") {
        const int pistol = shops::_give_ammo(game, "pistol", 51), shells = shops::_give_ammo(game, "shotgun", 12);
        return note(format("+%d PISTOL AMMO  •  +%d shotgun shells", pistol, shells));
    }
    if (item.type == "smg") {
        const int smg = shops::_give_ammo(game, "smg", 120), rifle = shops::_give_ammo(game, "rifle", 60);
        return note(format("+%d SMG AMMO (key 4)  •  +%d rifle (key 9)", smg, rifle), 3);
    }
    if (item.type == "shop_gun") return shops::gun_locker(game);
    if (item.type == "shop_tool") return shops::hardware_store(game);
    // "w_uzi" asks for "uzi". A type unknown here fails the first test and stays where it is.
    return item.type.starts_with("w_") && shops::take_weapon(game, item.type.substr(2));
}

bool Pickups::_elevator() {
    Player* const player = game.player;
    const World* const world = game.world;
    if (!player || !world || !game.player_on_foot() || player->health <= 0) return false;
    const auto ride = [&](Vec3 to, const char* where) {
        player->position = to;
        // Otherwise he would arrive with the speed he had at the other door.
        player->velocity = {};
        if (game.hud) game.hud->note(where);
        return true;
    };
    if (length(player->position - world->elevator_down) < 2) return ride(world->elevator_up + UP * 0.1f, "Elevator: Seaview Grand Hotel roof");
    // He lands about 1.2 m from the lower door, still within its 2 m, so another call takes him
    // straight up again.
    if (length(player->position - world->elevator_up) < 2) return ride(world->elevator_down + Vec3{0, 0.1f, -1.2f}, "Elevator: ground floor");
    return false;
}

#pragma once
#include <string_view>

class Game;

// What a player gets for his money, and weapons that lie about. Each is false when he gets nothing.
namespace shops {

bool gun_locker(Game& game);                     // the next weapon that he lacks and can pay, else rounds for all he has
bool hardware_store(Game& game);                 // blades
bool take_weapon(Game& game, std::string_view weapon);       // "uzi"
int _give_ammo(Game& game, std::string_view weapon, int rounds);         // the magazine first; how many he got

}  // namespace shops

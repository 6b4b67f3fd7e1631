#pragma once
#include "platform/math.h"

#include <string_view>

class FloatingText;
class Game;
class Node;

// How the things look that lie about to be taken. One should know from 30 m what it is, and want to have it.
namespace pickup_looks {

Node* stash(Game& game, Vec3 at);
Node* dropped_cash(Game& game, Vec3 at);
Node* item(Game& game, std::string_view type, Vec3 at);      // "health", "armor", "bribe", "pistol", "smg", "w_uzi" and so on
Node* shop(Game& game, bool guns, Vec3 at);                  // a gun locker or a hardware store: ring and sign
Node* mask(Node& below, Vec3 at);             // where a minute of mayhem begins
float looms(float far);                                      // times its true size: from afar nobody could tell a gun from a vest
void hover(Node& thing, Vec3 at, float far, float t);        // it turns, and looms, seen from so many m
FloatingText* board(Node& below);                            // for words that loom, too
void flash(Game& game, std::string_view type, Vec3 at);      // when somebody takes it; "" for money
void elevator_mark(Game& game, Vec3 at), garage(Game& game, Vec3 pad);

}  // namespace pickup_looks

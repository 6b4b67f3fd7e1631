#pragma once
#include "platform/math.h"

#include <string_view>

class FloatingText;
class Game;
class Node;
class Visual;

// How the things look that lie about to be taken. One should know from 30 m what it is, and want to have it.
namespace pickup_looks {

Node* stash(Game& game, Vec3 at);
Node* dropped_cash(Game& game, Vec3 at);
Node* item(Game& game, std::string_view type, Vec3 at);      // "health", "armor", "bribe", "pistol", "smg", "w_uzi" and so on
Node* shop(Game& game, bool guns, Vec3 at);                  // a gun locker or a hardware store: ring and sign
Node* mask(Node& below, Vec3 at);             // where a minute of mayhem begins
void hover(Node& thing, Vec3 at, float turned, float lifted);          // rad, m
Visual* mark(Node& below);                    // the same for a ring or a glow: a thing itself keeps its size
void flash(Game& game, std::string_view type, Vec3 at, float size = 1.9f);     // when somebody takes it; "" for money; m
void elevator_mark(Game& game, Vec3 at), garage(Game& game, Vec3 pad);

}  // namespace pickup_looks

#pragma once
#include "platform/math.h"

class Game; class Node;

// What waits in the street to be fetched: a courier's hot food, a satchel. It has a handle.
Node* add_bag(Game& game, Vec3 at, Color color, float glows = 0);

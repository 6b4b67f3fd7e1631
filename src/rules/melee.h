#pragma once

class Player;

// What a blow of the player's fist or of the thing in his hand meets: street props and people before him.
void melee(Player& player, float damage, bool finisher = false);

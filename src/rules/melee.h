#pragma once

class Player;

// What a swing of the player's bat or blade meets: street props and people before him. Fists and feet: player/combat.h
void melee(Player& player, float damage, bool finisher = false);

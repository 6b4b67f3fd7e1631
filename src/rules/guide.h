#pragma once
#include "platform/math.h"

#include <string>
#include <utility>
#include <vector>

class Game;

// What the game tells its player: where things are, where he should go, what he could do here.

std::vector<std::pair<Vec3, std::string>> map_icons(const Game& game);           // place and kind: "garage", "cop", "health"
Vec3 story_target();                             // of the running mission, else where the next one begins; NOWHERE: no story
Vec3 mission_target(const Game& game);           // where the gold line leads; NOWHERE: nowhere
std::string prompt(const Game& game);            // "E – take the elevator"; empty: nothing
std::string idle_objective(const Game& game);    // while no mission, job or race runs

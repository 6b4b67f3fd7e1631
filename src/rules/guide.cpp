#include "rules/guide.h"

std::vector<std::pair<Vec3, std::string>> map_icons(const Game&) { return {}; }
Vec3 mission_target(const Game&) { return NOWHERE; }
std::string prompt(const Game&) { return {}; }
std::string idle_objective(const Game&) { return {}; }

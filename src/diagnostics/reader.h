#pragma once
#include "platform/node.h"

#include <map>
#include <string>

class Game;

// Reads everything that the screen says, and prints it with the time that a player had for it.
class Reader : public Node {
public:
    explicit Reader(Game& game) : game(game) { order = 100; }            // sees what the picture shows
    void step(float dt) override;

private:
    void _see(std::map<std::string, float>& now, const std::string& where, std::string text) const;

    Game& game;
    std::map<std::string, float> _seen;          // s at which each text came
};

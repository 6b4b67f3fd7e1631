#pragma once
#include "platform/task.h"

#include <string>

class Game;

// --settest: each row of the settings at its least and at its most, and how much of a still picture that changes: what the
// player sees or the city from the air, whichever changes more.
class SettingsTrial : public Node {
public:
    explicit SettingsTrial(Game& game) : game(game) {}
    bool read(const std::string&) { return true; }
    void entered() override { _try_all(); }

private:
    Task _try_all();

    Game& game;
};

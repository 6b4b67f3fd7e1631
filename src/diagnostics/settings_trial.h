#pragma once
#include "platform/task.h"

#include <string>

class Game;

// --settest: each row of the settings at its least and at its most, and how much of a still picture that changes: what the
// player sees, a street or the city from the air, whichever changes most. --settest=fov,gamma tries those rows alone.
class SettingsTrial : public Node {
public:
    explicit SettingsTrial(Game& game) : game(game) {}
    bool read(const std::string& keys) { return _only = keys, true; }
    void entered() override { _try_all(); }

private:
    Task _try_all();
    void _use(std::string_view key, float value);
    Task _let_it_show(std::string_view key);

    Game& game;
    std::string _only;                           // keys; empty: every row
};

#pragma once
#include "platform/node.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

class Car;
class Game;

// Vehicles that wait for a driver in places of their own: ambulances, fire engines and police cars at their stations, boats
// along the quays, helicopters, plane, glider and tank.
class Fleet : public Node {
public:
    explicit Fleet(Game& game) : game(game) {}

    std::vector<std::pair<Handle<Car>, Vec2>> boat_spots;    // each moored boat and its point of the quay

    void _spawn_specials(const std::function<void(const char*)>& tells);     // when a game begins; what has been done, for the log

private:
    Car* _park(const std::string& kind, Vec3 at, float heading, Color paint);
    void _service_car(const std::string& service, Vec3 near);
    void _spawn_services(), _spawn_boats(), _spawn_aircraft(), _park_tank(), _park_police();

    Game& game;
};

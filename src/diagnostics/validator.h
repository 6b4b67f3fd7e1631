#pragma once
#include "platform/body.h"
#include "platform/task.h"

#include <string>

class Game;

// Looks for what players would stumble over: props in each other or on the street, places where nobody can stand, parked
// cars in walls, ramps that lead nowhere, vehicles in mid-air.
struct Validator {
    static int run(Game* game);                              // prints its report; the number of problems
    static bool _is_terrain(const Body* body, const Shape* shape);       // as the city says

    struct Floating { std::string kind, mode; Vec3 pos; float height; };         // m over the ground or the sea
    static std::vector<Floating> floating_cars(Game* game);

    static int _owner_item(const Shape* shape);              // the prop that it belongs to, or -1
    static float _bottom(const Shape& shape, float base);    // m over the prop's foot
    static float _xz_radius(const Shape& shape);
    static std::vector<Vec2> _footprint(const Shape& shape);
};

// --validate: the same of a game that has just begun, and the end of the program.
class Validation : public Node {
public:
    explicit Validation(Game& game) : game(game) {}
    bool read(const std::string&) { return true; }
    void entered() override { _look(); }

private:
    Task _look();

    Game& game;
};

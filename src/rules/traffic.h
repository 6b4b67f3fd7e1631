#pragma once
#include "platform/node.h"

#include <array>

class Car;
class Game;
class Ped;

// The vehicles around the player: those parked, and as many on the road as he has asked for. Who falls far behind turns up
// again around the next corner. And who is in whose way.
class Traffic : public Node {
public:
    explicit Traffic(Game& game) : game(game) {}

    static const Color CAR_COLS[10];             // paints for whom nothing else is said
    long _defer_ai = 0;                          // cars still to come, one a frame
    std::vector<Vec3> _defer_park;               // x, heading, z of cars still to be parked

    // Into the game and out of it. An empty kind is chosen by the place.
    Car* _add_car(Vec3 at, float heading, Color paint, const std::string& mode, const std::string& kind);
    void _remove_car(Car* car);
    bool bring_near(Car& car, bool cut = false); // onto a free lane, out of the player's sight; false: there is none
    void follow_cut();                           // the player has woken up elsewhere: all of them drive there
    bool in_sight(Vec3 at) const;                // he could see a car there, now or with a glance aside

    // Who is in whose way
    bool obstacle_ahead(Car* asking, Vec3 from, Vec3 dir, float reach);
    Car* at_bumper(const Car& asking, float ahead);          // whom it touches within so many m; null: nobody

    void _spawn_cars();                          // when a game begins: a few at once
    void _apply_density();                       // whenever the settings have changed
    bool _pump_deferred_spawns();                // every frame: one more; true: none is missing, and this frame has time left
    void _bring_all();                           // at once: a picture has everybody from its first frame on
    void _stream(float dt);                      // every frame of the campaign

private:
    void _ob_build(), _add_traffic(), _replace(Car& car);

    Game& game;
    float _stream_cd = 0;                        // s
    int64_t _ob_frame = -1;
    std::array<std::vector<Car*>, 256> _ob_cars;           // by 24 m cells, of this tick
    std::array<std::vector<Ped*>, 256> _ob_peds;
};

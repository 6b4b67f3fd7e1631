#pragma once
#include "platform/image.h"
#include "platform/node.h"

#include <map>
#include <string>

class Game;

// Everybody's way through the city, drawn over its map once the run is over: --tracks=FILE.png beside any other run.
// Yellow: the player, with a dot every ten seconds. Blue and violet: police cars and SWAT vans; red: officers; green: the tank;
// white: the helicopter; orange: gangs. Rivals of the arena have a colour each. A ring: where somebody was first seen.
// A cross: where he fell; in cyan the cars of a roadblock, in pink spikes. Thin circles: the arena's zones.
class TrackMap : public Node {
public:
    explicit TrackMap(Game& game) : game(game) {}
    bool read(const std::string& file);
    void step(float dt) override;
    void leaving() override;                     // draws it

private:
    struct Track { Color color; float width = 1; std::vector<Vec2> way; bool fell = false; };
    void _follow(const Node& who, Vec3 at, Color color, float width, bool fell = false);

    Game& game;
    std::string _file;
    float _wait = 0;                             // s
    std::map<int64_t, Track> _tracks;            // by id
    struct Circle { Vec2 at; float radius; };
    std::vector<Circle> _zones;
};

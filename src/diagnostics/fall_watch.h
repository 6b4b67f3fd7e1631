#pragma once
#include "platform/task.h"

#include <map>
#include <string>
#include <vector>

class Game; class Humanoid; class Ped;

// Follows everybody who is knocked down until he stands or lies for good, and notes what no body can do.
class FallWatch : public Node {
public:
    explicit FallWatch(Game& game) : game(game) { runs = ALWAYS; }
    void entered() override { _watch(); }

    int falls = 0;                               // people who went down
    struct Odd { int times = 0; float worst = 0; std::string first; };
    std::map<std::string, Odd, std::less<>> odd; // "Head jumped", "turned where he lay", "slid where he lay", "in a wall", "in the ground"
    bool tells = false;                          // prints each as it happens
    void tell() const;

private:
    struct Pose { std::vector<Vec3> bones; float t = 0, low = 0; };                   // m that his hips and head are above the ground
    struct Faller { std::vector<Pose> past; float up = 0; bool counted = false; };
    Task _watch();
    void _look_at(const Humanoid& body, int64_t id, bool falls, const std::string& who);
    void _note(const std::string& what, float how_much, Vec3 at, const std::string& who);
    Game& game;
    std::map<int64_t, Faller> _known;            // by person
    std::map<std::pair<int64_t, std::string>, float> _noted_at;
};

#pragma once
#include "platform/node.h"

#include <map>
#include <set>

class Game;
class Ped;

// Watches the crowd while the game runs, and counts what a player would find odd about it.
class CrowdWatch : public Node {
public:
    CrowdWatch() { order = 100; }                            // sees what the picture shows
    Game* game = nullptr;
    struct Odd { int times = 0; std::string first; };        // where and when it was seen first
    std::map<std::string, Odd, std::less<>> odd;             // "in a wall", "in a car", "on the road", "stuck", "fled on the spot", "stood still in flight", "came to the gunman", "ran through somebody", "ran through the player", "jumped", "appeared", "vanished", "a body vanished", "twins met", "twins were put there", "a car appeared", "a car vanished", "cars clung together", "a car on end", "things rode on his car"
    int looks = 0;                                           // at one person
    double in_view = 0, close = 0;                           // people within 100 m ahead, and within 40 m, on average
    int least_in_view = 1000, most_in_view = 0;

    void step(float dt) override;
    void tell() const;
    int count(std::string_view what) const;

private:
    struct Seen { Vec3 at, shown, waits_at, fled_from; float waits = 0, from_gun = 0, flees = 0, ran = 0, away = 0, came = -1; bool in_view = false; int64_t frame = 0; std::string who; };
    void _note(const char* what, const Ped& ped);
    void _note(const char* what, Vec3 at, const std::string& who);
    void _look_at(const Ped& ped, Seen& seen, float dt), _look_at_flight(const Ped& ped, Seen& seen, float dt), _look_at_courage(const Ped& ped, Seen& seen), _look_at_cars(), _look_at_contacts(float dt), _look_for_twins(), _look_for_ghosts();
    bool _from_car(const Ped& ped) const, _on_carriageway(Vec3 at) const;
    bool _visible(Vec3 foot, const Transform& eye) const;
    Transform _eye, _eye_was;                                // the camera now and a frame ago: round a corner comes who stood there
    Vec3 _player_was;
    bool _dead = false;
    int _new_for = 0;                                        // frames after a cut, in which all is new
    std::map<int64_t, Seen> _people, _cars;                  // by id
    std::set<std::pair<int64_t, int64_t>> _pairs, _inside;         // who have been beside each other; who stand in each other
    std::map<std::pair<int64_t, int64_t>, float> _touching;        // s that two vehicles have been without getting free of each other
    std::map<int64_t, float> _on_end;                              // s, by id
    float _longest_touch = 0, _touched = 0, _carries = 0;          // s; the second: in all
    float _wait = 0, _t = 0;                                 // s
    int _views = 0;
    float _shots = 0;                                        // s for which the player's last shot is remembered
};

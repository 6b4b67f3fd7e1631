#pragma once
#include "platform/node.h"

#include <vector>

class Car;
class Cop;
class Game;

// The hunt: as many units as the wanted level asks for, from the first patrol car to helicopter and tank, what they lay in
// the player's way, and his arrest.
//
//   police.cpp        who comes, who is given up: start reading here
//   police_crews.cpp  officers get out and in again        police_traps.cpp  roadblocks and spikes
//   police_army.cpp   helicopter and tank                  police_arrest.cpp  "CUFFED!"
class Police : public Node {
public:
    explicit Police(Game& game) : game(game) {}

    std::vector<Handle<Car>> units;              // each is in game.cars, too
    float police_cd = 0;                         // s until the next one may come
    float busted_t = 0;                          // s that he has been held

    void _police_update(float dt);               // every frame of the campaign
    bool hunts(const Car& unit) const;           // it is still after him
    bool lets_him_listen() const;                // nobody is taken or shot in the middle of a conversation
    bool at_bay() const;                         // he walks, or hardly moves at the wheel
    bool gets_him_out(const Cop& officer) const { return _at_his_door.get() == &officer; }           // of his car; the others keep him covered
    void dismiss();                              // all of them, after death or arrest
    bool _spawn_police();                        // one more, where nobody sees it come; false: there is no such place
    Car* spawn_police_at(Vec3 at, float heading);

    void _deploy_cops(Car& unit);                // its crew gets out
    void cop_board(Cop& officer);                // he is back in his seat
    void forget(Cop& officer);                   // out of the game

    bool _spawn_roadblock(), _spawn_roadblock_at(Vec3 ahead, float heading), _spawn_spike_strip();
    bool _ensure_police_heli(), _spawn_army_tank();

private:
    Car* _call_up(Vec3 at, float heading, Color paint, const char* kind);
    void _reinforce(float dt), _look_after(Car& unit, float dt), _call_back(Car& unit, float far, float dt), _give_up(Car& unit);
    void _clear_the_given_up(float dt), _fly_off(Car& heli, float dt);
    bool _unseen(Vec3 at) const;
    bool _cuts_him_off() const;                  // the next one comes from ahead
    Vec3 _comes_from();                          // NOWHERE: no such place
    bool _storm_his_car() const;                 // he has sat there for long
    void _send_to_his_door(float dt);
    float _player_speed() const;                 // m/s at the wheel; 0 on foot
    void _spike_tick(float dt), _police_heli_tick(float dt), _arrest(float dt), _busted(), _raise_hands(bool held, float dt);
    bool _holds(const Cop& officer, Vec3 him, float reach) const;

    Game& game;
    float _alone_t = 0;                          // s without any of them near him
    float _slow_t = 0;                           // s that he has driven below 30 km/h
    float army_cd = 0, _rb_cd = 0, _heli_cd = 0, _spike_cd = 0;          // s
    struct Strip { Handle<Node> node; float life = 18; bool used = false; };
    std::vector<Strip> _spikes;
    Handle<Car> _pheli;
    Handle<Cop> _at_his_door;
    float _sent_t = 0;                           // s that he has been on his way there
    std::vector<Handle<Car>> _given_up;          // no longer units; in the game until nobody looks
};

#pragma once
#include "platform/node.h"

#include <map>
#include <string>

class Car; class Game; class Passenger; class Visual; class World;

// Work for whoever sits in the right vehicle: fares for a taxi, patients for an ambulance, fires, criminals, hot food. It
// goes on level after level, until the clock runs out. J begins and ends it.
class SideJobs : public Node {
public:
    static SideJobs* I;                          // null in the arena

    std::string job;                             // taxi, ambulance, fire, vigilante, courier; empty: none runs
    int level_ = 0;
    float t_left = 0;                            // s
    Vec3 target = NOWHERE;

    SideJobs* setup(Game* game);
    static std::string job_for(const Car* car);  // what that vehicle is good for; empty: nothing
    bool active() const { return !job.empty(); }
    Car* crook() const { return _crook.get(); }  // whom a vigilante hunts
    bool stops_crook() const;                    // a vigilante, and the criminal is before him, or has just been stopped there
    void toggle();
    bool hear(const Event& event) override;
    void step(float dt) override;
    void leaving() override;

private:
    void _next_level(), _end(const std::string& why), _pay(int base), _leave_figures();
    bool _at(float within) const;                // and nearly at rest
    void _taxi(), _courier(), _ambulance(), _vigilante(), _fire(float dt);
    Vec3 _street_point(float least, float most) const, _hospital() const;
    void _wait_there(Vec3 at, Color dress, bool hurt);
    Car* _own_car() const;

    Game* _game = nullptr;
    World* _world = nullptr;
    Visual* _marker = nullptr;
    std::map<std::string, int> _best;            // level, by job
    int _stage = 0, _carried = 0, _need = 0;     // 0: on the way to somebody, 1: with him; patients
    Handle<Passenger> _waits;
    std::vector<Handle<Passenger>> _aboard;
    Handle<Node> _bag;
    Handle<Car> _fire_car, _crook;
    Vec3 _stopped_at = NOWHERE;                  // the last criminal
    float _stopped_t = 0;                        // s since then
    float _spray_t = 0, _away_t = 0, _fire_fx_t = 0;         // s
    bool _hint = false;                          // how to put out fires
    struct { std::string text; float time = 0; } _once_aboard;           // what he reads when whoever gets in has sat down
};

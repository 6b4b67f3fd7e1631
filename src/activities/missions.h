#pragma once
#include "activities/mission_table.h"

#include "platform/node.h"

#include <map>
#include <string>

class CaptionBar; class Car; class Config; class Flight; class Game; class Gangster; class Ped; class Unloading; class Visual; class World;

// The story as it is played. A pink mark stands where the next mission begins; whoever walks into it plays it step by step.
//
//   missions.cpp        begins, passes, fails, is saved: start reading here
//   mission_steps.cpp   the rule of each kind of step
//   mission_places.cpp  where "dist:Neon Point" is
//   flight.h            how somebody drives whom he hunts
class Missions : public Node {
public:
    static Missions* I;                          // null in the arena

    int cur = -1, step_ = 0, done = 0;           // the running mission, or -1; its step; how many are passed
    float timer = 0;                             // s left for this step; 0: no limit
    Handle<Car> target_car;                      // to steal, chase or wreck
    Visual *giver = nullptr, *goal = nullptr;    // the pink mark and the golden one

    Missions();
    ~Missions() override;
    Missions* setup(Game* game);
    bool active() const { return cur >= 0; }
    Vec3 target() const;                         // where the story leads now; NOWHERE: nowhere
    void caption(std::string_view text, float seconds = 5);
    void hush();                                 // he has begun something else: only a mission's own words go on
    void caught();                               // by the police: whoever had to shake them off hasn't
    void step(float dt) override;
    void leaving() override;

    // For who plays it without a player: diagnostics/mission_trial.cpp, diagnostics/story_player.cpp
    bool tested = false;                         // nothing is saved, and people speak fast
    void begin_with(int mission) { done = mission, checkpoint_step = -1, _place_giver(); }
    std::function<void(const std::string&)> on_fail;
    void _start();
    Vec3 _pos(std::string_view place) const;
    const std::vector<Vec2>& drops() const { return _cps; }
    Vec3 fight_point() const { return _kill_at; }
    std::vector<Handle<Gangster>> foes() const { return _crew; }
    Vec3 destination() const { return _escort_to; }
    Gangster* client() const { return _vip.get(); }

private:
    const MissionStep& _now() const { return M[size_t(cur)].steps[size_t(step_)]; }
    void _next(), _fail(const std::string& why), _pass();
    void _set_up(const MissionStep& s), _bring_client(Vec3 at), _clear_step_actors(), _thank();
    void _save(), _read();
    void _place_giver(), _welcome(), _begin_at_giver(), _have_car_ready(bool begins = false), _have_people_ready(), _listen();
    void _show_goal(Vec3 ground, float above = 1.5f);

    // The rules: what the player reads; each may go on to the next step or fail.
    using Rule = std::string (Missions::*)(const MissionStep&, float dt);
    static Rule _rule(std::string_view type);
    std::string _say(const MissionStep& s, float dt), _car(const MissionStep& s, float dt), _vehicle(const MissionStep& s, float dt), _steal(const MissionStep& s, float dt),
        _relay(const MissionStep& s, float dt), _goto(const MissionStep& s, float dt), _escort(const MissionStep& s, float dt), _checkpoints(const MissionStep& s, float dt),
        _fight(const MissionStep& s, float dt), _heat(const MissionStep& s, float dt), _escape(const MissionStep& s, float dt), _weapon(const MissionStep& s, float dt),
        _hunt(const MissionStep& s, float dt);
    Car* _bring_car(Vec3 near, Color paint, std::string_view kind, bool flees = false);         // to the kerb; who flees looks away from him
    void _point_to_ring(const Car& car, float dt);
    Vec3 _player() const;
    float _reach(const MissionStep& s) const;    // m: how near to the golden mark he has to come; 0: it only shows the way
    bool _at_goal() const;

    Vec3 _radio_position(std::string_view place);            // a clear piece of road there, to stop on
    bool _radio_road_car() const;
    Vec3 _out_of_sight(Vec3 point, Vec3 others = NOWHERE) const;        // not where the others come from
    struct Kerb { Vec3 at; float heading = 0, far = 0; };
    Kerb _kerb_near(Vec3 point, std::string_view kind, const std::function<bool(const Kerb&)>& fits = {}) const;    // room for a car, facing along its street
    Kerb _off_road_near(Vec3 mark, Vec2 size) const;
    std::map<std::string, Vec3, std::less<>> _radio_positions;
    bool _settled = false;                       // the city stands where rays meet it

    Game* _game = nullptr;
    World* _world = nullptr;
    CaptionBar* _captions = nullptr;
    bool _carry = false;
    size_t _say_i = 0;
    float _say_t = 0, _result_t = 0, _radio_stop_t = 0, _beside_t = 0;         // s
    std::string _objective;                      // as it is read
    std::vector<Vec2> _cps;                      // drops still to make, the next first
    std::vector<Handle<Gangster>> _crew;         // whom this step has sent
    bool _sent = false;
    Vec3 _kill_at, _escort_to;
    Handle<Car> _lent;                           // the coupe at the kerb, for missions that need a car
    std::vector<Handle<Ped>> _wait;              // at the golden mark, for what he brings
    Handle<Unloading> _crew_waits;               // or a whole crew with a van
    Handle<Node> _satchel;                       // lies there for him to fetch
    Handle<Car> _brings;                         // what he has stolen, or the car with the relay aboard
    bool _phones = false;                        // his hand holds a phone to his ear
    std::unique_ptr<Flight> _flight;             // of whom he hunts; null: he still waits
    Handle<Gangster> _vip;
    int checkpoint_step = -1, reward_checkpoint_cash = -1;
    bool _anew = false;                          // begun by New Game
};

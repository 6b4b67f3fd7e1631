#pragma once
#include "pedestrians/gunman.h"

// An officer on foot. He gets out of his car, walks up to somebody who is wanted for little, takes cover behind his car and
// shoots at somebody who is wanted for more, runs after him, and gets in again when the chase goes on. Without a car he fights on
// alone, and walks off when it is over.
class Cop : public Gunman {
public:
    Handle<Car> car;                             // none once somebody has taken it, or it is a wreck
    int seat = 0;
    float side = 1;                              // 1: he gets out to the car's left, -1: to its right
    std::string state = "exit";                  // exit, deploy, approach, cover, back, board
    float st_t = 0, cover_t = 0, out_t = 0;      // s in that state; until he looks for better cover; out of his car
    float recall_t = 0;                          // s that his car has called him
    Vec2 deploy_to, cover;                       // where he goes first; and then
    bool swat = false, pursue = false, aim_hold = false;     // pursue: he runs after him; aim_hold: near enough to aim
    Vec3 aim_off;                                // m by which he errs
    float aim_off_t = 0;                         // s until he errs otherwise
    int burst = 0;                               // shots that a SWAT officer has fired

    Cop();
    Cop* spawn_from(Game& game, Car& car, int seat, std::string_view kind = "tb_police");
    void request_back(bool want, float dt);      // every frame: whether his car calls him
    Vec3 door_p() const;

    void scare(Vec3, bool) override {}
    void step(float dt) override;

private:
    struct Wish { Vec2 to; float speed = 0; bool aims = false, watches = false; };             // watches: faces him, and doesn't shoot
    Wish _wish(float far);
    void _minds_his_car(float dt);
    bool _walks_off(float dt);                   // without a car to go back to; true: that was his step
    bool _by_car(float dt);                      // getting out or in; true: that was his step
    bool _off_duty() const { return state == "back" && !car; }
    bool _gone(float far), _on_shore() const;
    Vec2 _deploy_point() const;
    void _take_cover();
    bool _sees_him_from(Vec2 at) const;
    std::string_view _gun() const { return swat ? "rifle" : "pistol"; }
    void _shoot(float far);

    Transform _from;                             // his seat, and later the door
    static constexpr Vec2 NO_PLACE{1e9f, 0};
    Vec2 _blind_at = NO_PLACE;                   // where something stood between his gun and the player last
    float _door_since = 0;                       // st_t when he came near the door that he gets in by
    int _blocked = 0;                            // shots in a row that something stopped
    bool _blind = false;                         // he sees him from nowhere here, and comes nearer
};

#pragma once
#include "pedestrians/gunman.h"

// A gang member. He idles about his turf with a gun in hand, and leaves strangers alone who leave theirs in the pocket.
// Whoever threatens one has the whole crew against him: they fight from behind vehicles. Two gangs that meet settle it with
// their fists.
class Gangster : public Gunman {
public:
    Vec2 home;                                   // he stays about it
    std::vector<Handle<Gangster>> crew;          // with whom he came
    std::string gang;                            // "Los Cuchillos"
    std::string gun = "pistol";
    float max_hp = 60;
    Vec2 wgoal, cover;                           // where he idles to; from where he fights
    float wander_t = 0, cover_t = 0;             // s until he chooses anew
    float flank_s = 1;                           // side of his flanking point
    Handle<Gangster> rival;                      // of another gang, with whom he fights
    float rival_t = 0;                           // s that they still do
    bool escort = false;                         // the player's own man: never turns on him, and comes along while `mission` holds
    bool rides() const { return _ride == SITS; } // in the player's car

    Gangster();
    Gangster* spawn_at(Game& game, Vec3 at, std::string_view kind, const CharacterOpts& opts, std::string_view weapon, std::string_view gang);
    void alert();                                // he and his crew turn on the player
    void scare(Vec3 from, bool forced = false) override;
    void step(float dt) override;

private:
    void _escort_step(float dt);                 // beside the player, on foot and in his car
    bool _ride_along(float dt);                  // getting in, there, or getting out; true: that was his step
    struct Tactic { Vec2 to; float speed = 0; bool peeks = false; };
    Tactic _wander(float dt), _tactical(float far, float dt);
    Vec2 _pick_cover(), _corner(Vec2 behind), _flank();
    void _crouch(bool at_cover, bool peeks, float dt), _set_peek_cover();
    void _shoot(float far);
    bool _rival_tick(float dt);                  // a quarrel with another gang; true: that was his step
    void _begin_beef(Gangster& with), _end_beef();

    enum { WALKS, GETS_IN, SITS, GETS_OUT } _ride = WALKS;
    Handle<Car> _rides_in;
    Transform _ride_from;
    float _ride_t = 0;                           // s at it; on foot: that a car has waited for him
    std::vector<Vec2> _trail;                    // where the player went whom he accompanies
    float _scan_t = 0;                           // s until he looks for a rival
    Vec2 _peek_at;                               // from where he shoots
    float _peek_pace = 0;                        // m/s on his way there
    bool _has_cover = false, _peek_on = false;
    bool _let_go = false;                        // the player was too far away to fight on
    std::string _holster;                        // what he has put away for his fists
};

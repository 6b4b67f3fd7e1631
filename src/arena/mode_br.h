#pragma once
#include "arena/mode_base.h"

#include "platform/task.h"

class Material; class Mesh; class Visual;

namespace hud { struct Fallen; }

// Battle Royale: a plane crosses the city with everybody aboard, a neon storm closes in, and the last one standing wins.
//
//   mode_br.cpp  the match, the zone, who falls: start reading here
//   drop.cpp     plane, fall and canopy               br_view.cpp  wall, HUD, map
//   film.cpp     staged for pictures
class ModeBR : public ModeBase {
public:
    ModeBR();
    ~ModeBR() override;

    Vec2 zone_c, next_c;                         // the zone, and what it shrinks to
    float zone_r = 300, next_r = 190;            // m
    int phase = 0;                               // of six; 6: nothing is left of it
    bool shrinking = false;
    float phase_t = 0, dps = 1.5f;               // s left; harm outside, a second
    int place = 0;                               // the player's, once he has fallen
    int to_zone = 0;                             // rivals whom the storm has taken
    float survive_t = 0;
    enum Drop { PLANE, FALL, CHUTE, GROUND } drop = PLANE;           // the player
    int n_bots = 30;
    std::string sim_extra() const;

    void setup(Game* game) override;
    void on_death(Fighter& who, Node* source, bool head, std::string_view gun) override;
    void on_player_dead() override;
    void minimap(const HudMap& map) const override;
    void draw_hud(const HudPen& pen) const override;
    float corner() const override;
    bool hear_first(const Event& event) override;
    void step(float dt) override;
    void shot_setup(Vec3 from, Vec3 way);        // no drop, but six rivals in the street

private:
    void _read_options(), _choose_zone(), _board(), _spread_loot(), _spawn_rivals();
    void _zone(float dt), _harm_outside(float dt), _end_checks(float dt);
    Vec2 _pick_next(Vec2 centre, float radius, float next) const;
    void _tell_rivals();
    bool _outside() const, _won() const;
    Vec2 _player_at() const;
    Vec2 _from_c;
    float _from_r = 300, _ts = 1;                // the zone when it began to shrink; pace of the match
    bool _god = false;
    std::vector<hud::Fallen> _feed;              // the newest first

    // drop.cpp
    struct Dropper {
        Handle<Fighter> f; Vec3 a, b; float t0 = 0, dur = 1; Handle<Visual> chute;       // from, to; s
        float above = 0.85f;                     // part of his time after which he is right above his place
        Vec3 at(float k) const;                  // after that part of his time
        bool finds_way();                        // past all houses
    };
    Dropper _way_down(Vec2 to) const;
    void _make_plane(), _fly(float dt), _droppers_tick(), _jump(), _fall(float dt), _land(), _open_chute();
    Visual* _canopy();
    void _steer_canopy(float dt, float high, Vec3 stick);
    void _cam_follow(Vec3 at, float away, float dt);
    float _ground_y(Vec3 at) const;
    Handle<Node> _plane;
    Vec2 _plane_a, _plane_b;
    float _plane_y = 150, _plane_k = 0, _drop_t = 0, _deploy_t = -1;     // m; part of the way; s; s
    bool _jump_req = false;
    Vec3 _fall_v;
    Handle<Visual> _chute;
    std::vector<Dropper> _droppers;

    // br_view.cpp
    void _make_wall(), _update_wall(), _hurt_edges(const HudPen& pen) const;
    Visual* _wall = nullptr;

    // film.cpp
    void _brfilm_tick(float dt), _brfilm_arm_fight(), _brfilm_fight(float dt), _brfilm_last_stand();
    Task _brfilm_save(int number);
    void _land_rivals(), _stage(Fighter& one, Vec2 at, int mag, int reserve), _choose_stage();
    float _room(Vec2 from, Vec2 way) const;
    Vec2 _stage_at;                              // where he comes down
    std::string brfilm_dir;                      // empty: no film
    int brfilm_n = 0;                            // frames so far
    float brfilm_t = 0, brfilm_acc = 0, brfilm_fire = 0;             // s into the film, since the last frame, until he fires
    bool brfilm_landed = false, brfilm_victory = false;
};

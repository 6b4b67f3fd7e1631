#pragma once
#include "arena/mode_base.h"
#include "pedestrians/ped.h"

// A rival in the arena: looks for a gun, keeps inside the zone, and fights whoever he meets from behind whatever is there.
//
//   fighter.cpp       his body, harm and steps: start reading here
//   fighter_mind.cpp  what he decides                   fighter_fight.cpp  shots and fists
class Fighter : public Ped {
public:
    ModeBase* mode = nullptr;
    std::string nm = "Bot", gun = "none";
    int mag = 0, reserve = 0;                    // rounds
    float armor = 0, max_hp = 100;
    float aim_skill = 0.5f;                      // part of his shots that hit from near
    int lod = -1;                                // 0 near to 2 far; -1: to be found out
    Vec2 zone_c, next_c;                         // told by the mode: where it is safe, and will be
    float zone_r = 1e9f, next_r = 1e9f;          // m
    float closes_in = 1e9f;                      // s until it is time to set out for the next one

    // Who hurts a rival if it isn't the player: set for one call, by whoever strikes in another's name.
    struct Blame {
        explicit Blame(Node* source) { _source = source; }
        ~Blame() { _source = {}; }
        static inline Handle<Node> _source;
    };

    Fighter();
    Fighter* spawn(ModeBase* mode, std::string_view kind, Vec2 at, float height);
    void take_gun(std::string_view name);
    static int rank(std::string_view gun), magazine(std::string_view gun);           // 0: no gun; rounds
    Vec2 pos2() const { return xz(position); }
    void provoke(Node* by) { _grudge = _target = by; }
    bool fights() const { return _target.get() || brawling(); }

    void brawl_hit(float damage, Vec3 dir, std::string_view kind, float push = 1, float up = 0) override;
    void hit(float damage, Vec3 dir, float push = 2.5f, std::string_view zone = "", bool heavy = false) override;
    void car_hit(float damage, Vec3 launch) override;
    void scare(Vec3, bool) override {}
    void step(float dt) override;

private:
    float _absorb(float damage);
    void _struck_by(Node* source, bool head), _died(Node* source, bool head);
    void _see_level(), _move(float dt);
    bool _alive(const Node* who) const;
    const Car* _car_at(Vec2 at) const;           // null: nothing stands there, or he squeezes past
    Vec2 _way_out(Vec2 from) const;

    // fighter_mind.cpp
    void _think(), _choose_target(float& far), _fight(float far), _go(Vec2 to, std::string_view why, float speed), _peek(Vec2 target), _leave_cover(), _fetch_loot();
    bool _safe(Vec2 at) const, _keep_to_zone(float far);
    Vec2 _in_next_zone(float part, float least) const;
    Vec2 _cover_from(Vec2 target);
    void _set_peek_cover();

    // fighter_fight.cpp
    void _shoot(), _start_attack(), _attack_tick(float dt), _apply_melee(Vec3 forward);

    Handle<Node> _target, _grudge;
    Nav::Way _route;
    std::string _goal;                           // why he goes there: zone, loot, wander, fight
    ModeBase::Item _loot, _shun;                 // what he goes for, and what he has given up
    std::vector<Handle<Car>> _near_cars;
    float _think_t = 0, _move_spd = 2, _fire_cd = 0, _reload_t = 0, _atk_cd = 0, _atk_t = -1, _repath_t = 0, _react_t = 0, _cover_t = 0, _strafe_t = 0, _stuck_t = 0;
    int _burst = 0, _strafe = 1;
    size_t _atk = 0;                             // row of the running blow
    bool _shooting = false, _sees = false, _atk_done = false, _absorbed = false, _peek_on = false, _in_cover = false, _has_cover = false, _squeezes = false;
    float _cur_spd = 0, _flank = 1, _dist_p = 0;
    float _detour = 0;                           // s that he sets out earlier than others, as water lies between him and the next zone
    Vec2 _detour_to, _detour_from;
    Vec2 _sep, _cover, _mark;                    // the last: where he was when he last came further
};

#pragma once
#include "platform/node.h"

#include <string>
#include <string_view>

struct CombatMove; struct Dodge; class Game; class Ped; class Player;

// Fighting with nothing in hand: chains of light and heavy blows, leaps at whom is far away or in the air, dodges and flips.
// Input presses, the player's step ticks it, and gets back how it carries him. Its moves stand in combat_moves.h.
class Combat : public Node {
public:
    const CombatMove* cur = nullptr;             // the running blow
    const Dodge* dodge = nullptr;                // the running dodge
    char chain = 0;                              // L light, H heavy, A air, W lunge, J slam, S sweep; 0: none yet
    float t = 0, dodge_t = 0;                    // s since either began
    bool hit_done = false;                       // this blow has landed, or missed
    float iframes = 0;                           // s in which nothing hurts him

    Combat* setup(Player* player);
    bool busy() const { return cur || dodge; }
    bool fights() const;                         // somebody, or did a moment ago
    bool juggles() const;                        // somebody whom he has struck into the air
    bool locked() const;                         // he can't steer now
    bool can_melee() const;
    void press(char kind);                       // 'L' or 'H'; remembered for a moment
    void dodge_start(std::string_view kind);     // "auto": by the keys held
    Vec3 tick(float dt);                         // m/s over ground; NOWHERE: he goes as he likes
    void stop();                                 // whatever runs: he fell into the sea, or died
    void strike(std::string_view clip);          // this very blow, whatever comes next in the chain: for pictures

private:
    // combat.cpp
    void _next_move(char kind);
    void _start(const CombatMove& move);
    void _face(Vec3 way);
    Vec3 _drive(float dt), _go_to_target(Vec3 root, float dt);
    Ped* _find_target(float range) const;
    template <size_t N> const CombatMove& _pick(const CombatMove (&moves)[N], int step = 0) const;
    bool _plays(const CombatMove& move) const;   // his body has the clip

    // combat_strike.cpp
    void _strike();
    bool _meets(const Ped& person, float& far, Vec3& at) const;
    bool _hit_people(), _hit_props(bool heavy), _hit_cars(bool heavy);
    void _feel_it(bool heavy, bool big);

    Player* _me = nullptr;
    std::string _clip;                           // the one that plays: clip or alt
    int _step = 0;                               // the next one in the light or heavy chain
    char _buf = 0;                               // the press that waits
    float _buf_t = 0, _idle_t = 9;               // s that it still waits; s since the last blow
    Handle<Ped> _target;
    float _way_left = 0, _way_back = 0;          // m that he may still go to him; or away from him
    Vec3 _hips_were = NOWHERE;                   // seen from where he stands, while one blow goes over into the next
    Vec3 _hips() const;
    float _landed_at = 0;                        // m/s: who rolls out of a fall keeps his pace
    bool _from_dodge = false;                    // a press has cut the last dodge short
};

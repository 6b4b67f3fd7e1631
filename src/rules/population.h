#pragma once
#include "platform/task.h"

#include <vector>

class Game;
class Ped;
namespace city_presence_t358 { struct Slot; }

// The people of the city around the player: as many as the settings ask for, where a stroll would meet them. Who is left
// behind turns up again ahead, and nobody sees him come or go.
class Population : public Node {
public:
    explicit Population(Game& game);
    ~Population() override;

    Task _spawn_peds();                          // when a game begins, behind the loading picture
    bool _pump_deferred_spawns();                // every frame: one more; false: nobody is missing
    void _apply_density();                       // whenever the settings have changed
    void _unstick_ped_paths(), _unstick_spawns();            // once, as soon as rays meet the city: out of what stands there
    void _clip_fix();                            // nobody stays in a wall or a car
    void _stream(float dt);                      // every frame of the campaign

    int _clip_fixed = 0;                         // people pushed out so far

private:
    Ped* _add_ped(const city_presence_t358::Slot& slot);
    std::vector<Ped*> _crowd() const;            // those that this rule has made
    void _thin_out();
    void _bring_along(), _bring_all(Vec3 player), _gc();

    Game& game;
    std::vector<city_presence_t358::Slot> _defer_ped_slots;          // taken from the end
    float _stream_cd = 0, _gc_cd = 0;            // s
    Vec3 _was;                                   // the player, a frame ago
    int _clip_k = 0;                             // frames
    int _lim = -1;                               // people who may stay; -1: all
};

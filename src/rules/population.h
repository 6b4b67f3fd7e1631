#pragma once
#include "platform/node.h"

class Game;

// The people of the city around the player: as many as the settings ask for, where a stroll would meet them. Who is left
// behind turns up again ahead.
class Population : public Node {
public:
    explicit Population(Game& game) : game(game) {}

    void _spawn_peds();                          // when a game begins: a few at once, the others one a frame
    bool _pump_deferred_spawns();                // every frame: one more; false: nobody is missing
    void _apply_density();                       // whenever the settings have changed
    void _unstick_ped_paths(), _unstick_spawns();            // once, as soon as rays meet the city: out of what stands there
    void _clip_fix();                            // nobody stays in a wall or a car
    void _stream(float dt);                      // every frame of the campaign

private:
    Game& game;
};

#pragma once
#include "platform/material.h"
#include "platform/visual.h"

#include <memory>
#include <vector>

class Game;
class World;

// The big wheel on the water. It turns, its cabins hang level and sway a little, and by night it glows. It takes the place of
// the one that stands still, which the saved city has.
class ferris_t558 : public Node {
public:
    static ferris_t558* apply(World* world, Game* game);     // null: no model, or no place for it

    Game* game = nullptr;
    Visual* wheel = nullptr;                     // null until it is built
    Vec3 hub;
    std::vector<Visual*> gondolas;
    float ang = 0;                               // rad, 0 to 2 PI

    void step(float dt) override;

private:
    struct Glow { std::shared_ptr<Material> material; float day, night; };

    void _build(const Node& model);
    Visual* _take(const Node& model, const char* name, float to, bool shadow);
    void _prep_glow();
    void _stand();
    void _place(float time);
    void _shine(float night);

    std::vector<Glow> glow_mats;
    float _shown_night = -1;
};

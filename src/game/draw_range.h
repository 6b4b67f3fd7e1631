#pragma once
#include "platform/node.h"

class Game;

// How far things are seen. Whoever flies high sees everything at once, and nothing of it well: the higher the camera, the
// nearer the small things begin, and the shorter the sun's shadows reach.
class DrawRange : public Node {
public:
    explicit DrawRange(Game& game) : game(game) {}

    void set(float range, float shadows);        // what the settings ask for: a factor; m
    void _altitude_lod(float dt);                // every frame, while it still loads, too
    static float factor_at(float height);        // m above the ground: 1 down to 0.35

private:
    void _apply() const;

    Game& game;
    float _range_base = 1, _shadow_base = 110;
    float _alt_k = 1, _alt_t = 0;                // the factor in force; s since the last look
};

#pragma once
#include "platform/visual.h"

class Game;

// Soft dark discs under the feet of people, where the game does without fine shadows: nobody seems to float.
class CharBlobs : public Visual {
public:
    static constexpr int MAXN = 48;
    void setup(Game* game);
    void set_strength(float alpha);
    void step(float dt) override;

private:
    Game* _game = nullptr;
    void _lay(int number, Vec3 feet);
};

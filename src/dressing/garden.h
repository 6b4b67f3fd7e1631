#pragma once
#include "dressing/city_paint.h"
#include "dressing/dresser.h"

#include "platform/random.h"

// What squares, yards and parks are made of. Each thing stands only where there is room for it, and says whether it does.
class Garden {
public:
    Garden(World& world, uint64_t seed);

    Random rng;
    CityPaint paint;

    bool bench(Vec2 at, Vec2 faces);
    bool planter(Vec2 at, float heading);
    bool palm(Vec2 at);
    bool kiosk(Vec2 at, float heading, float scale = 1);
    void bricks(Vec2 at, float heading, Vec2 size, float border = 0);        // with a rim of pale stone
    void round_place(Vec2 at, float radius);     // of the same
    bool street_near(Vec2 at, float away) const;
    void finish(const char* name);               // plants all at once: each new shape makes the next look round slower

private:
    bool _thing(const char* kind, const Dresser::Foot& foot);

    World& world;
    Dresser& dresser;
    std::vector<std::pair<const char*, Dresser::Foot>> _to_plant;
};

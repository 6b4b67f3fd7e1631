#pragma once
#include "studio/city/plan.h"

// What the rest of the game must know of a house, noted down while it is built. Places are in the model's space: front +z.

// One that stands: a lamp, neon, a lit canopy.
struct Light {
    Vec3 at;
    Color color;
    float energy;
    float reach() const { return 9 + 0.6f * energy; }    // m
};

struct HouseNotes {
    struct Wall {                                    // of the ground floor; the game hangs neon signs there
        const char* side;                            // "+x", "-x", "+z", "-z"
        float at;                                    // where the wall stands on that axis
        std::vector<Vec2> open;                      // stretches without doors, pillars and steps, from and to
        float height = 3.8f;
        bool own_shop = false;                       // the house has shop windows of its own
    };
    struct Block { Vec2 middle, size; float to = 0, from = 0; };         // solid between two heights
    struct Spot { Vec2 at; float room; };            // a free place on the roof and its radius
    struct Window { Vec3 sill; Vec2 out; };
    struct Door { Vec2 at, out; };

    std::vector<Wall> walls;
    std::vector<Block> blocks;                       // what bodies, wheels and wings meet; the first is the house itself
    float roof = 0;
    std::vector<Spot> spots;
    Block billboard{};                               // a large free part of the roof; size 0: none
    std::vector<Window> windows;
    std::vector<Door> doors;
    std::vector<Light> lights;
};

// A shop in the ground floor, seen from the street: `x` is its middle along the front.
struct Shop {
    float x, width;
    std::string name, awning;                        // the awning's colour, as in HTML
};

const std::vector<Shop>& shops_in(const Lot& lot);
std::string trade_of(const Shop& shop);              // "Rosa's Ice Cream" sells ICE CREAM
Color trim_of(const Lot& lot);                       // frames, ledges, shop pilasters
Color neon_of(const Lot& lot);

// Houses are built to their lots, each in a near version and one for the distance, "shop_row@217" and "shop_row@217.far".
// Both show the same windows lit.
using Builder = void (*)(class Mason& m, bool far);
Builder builder_of(const std::string& family);
HouseNotes notes_of(const Lot& lot);
extern const std::vector<std::string> HOUSE_SOURCES;     // what recipes depend on that build houses or ask for their notes

#pragma once
#include "platform/math.h"

#include <string_view>

class World;

// What furnishes the city: each pass is the file of its name, and a line in city/world_build.cpp, where it runs once before
// the city is saved. Whatever it notes down for others belongs into one of the lists that World::_noted() names.
namespace footbridges {
    void apply(World& world);
    void open_to_walkers(World& world, Vec3 from, Vec3 way, float far, float wide, float top);     // a deck over water
    void open(World& world);           // their decks are ground that people know of, also without the bridges themselves
}
namespace shop_fronts { void apply(World& world); }
namespace road_paint { void apply(World& world); }
namespace curbs { void apply(World& world); }
namespace rails { void apply(World& world); }
namespace jump_ramps { void apply(World& world); }
namespace alleys { void apply(World& world); }
namespace street_boxes { void apply(World& world); }
namespace bus_stops { void apply(World& world); }
namespace beaches { void apply(World& world); }
namespace marina { void apply(World& world); }
namespace quaysides { void apply(World& world); }
namespace air_base { void apply(World& world); }
namespace squares { void apply(World& world); }
namespace undergrowth { void apply(World& world); }
namespace set_pieces { void apply(World& world); }
namespace yards { void apply(World& world); }
namespace parks { void apply(World& world); }
namespace street_green { void apply(World& world); }
namespace roofs { void apply(World& world); }
namespace facades { void apply(World& world); }

// At every start, in a restored city, too
namespace paving {
    void read();                       // its pictures, on any thread: else apply() does so, and the main thread halts for it
    void apply(World& world);
}
namespace distant_trees {
    constexpr std::string_view NAME = "DistantTrees";
    void apply(World& world);
    void show(World& world, bool on);
}

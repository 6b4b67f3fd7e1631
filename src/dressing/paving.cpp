// Each district has its own stone under people's feet, and the square where the game begins a sun of coloured terrazzo.
#include "city/world.h"

#include "core/constants.h"

#include "platform/material.h"

namespace {

constexpr int CELL = 16;                         // m
constexpr float SUN_AHEAD = 23;                  // m before whoever starts the game

struct Stone { std::string_view district; Color tint; };
constexpr Stone STONES[] = {
    {"Palmetto Beach",          {1.00f, 0.97f, 0.94f}},      // shell
    {"Downtown Calvessa",       {0.72f, 0.82f, 0.94f}},      // blue granite
    {"Coral Beach",             {1.00f, 0.82f, 0.76f}},      // coral
    {"Neon Point",              {0.46f, 0.49f, 0.58f}},      // slate, so that every sign shows in it
    {"Port Lumiere",            {0.96f, 0.94f, 0.78f}},      // sandstone
    {"Bay Docks",               {0.66f, 0.74f, 0.78f}},      // bare concrete
    {"Salsa Quarter",           {1.00f, 0.86f, 0.74f}},      // burnt clay
    {"Coral Key",               {1.00f, 1.00f, 1.00f}},
    {"Studio Key",              {0.92f, 0.92f, 0.82f}},
    {"Fort Sandpiper Air Base", {0.72f, 0.80f, 0.76f}},
};

}  // namespace

void World::_paving() {
    Image stones(FW / CELL, FH / CELL, {1, 1, 1});
    std::vector<std::pair<Vec2, Color>> lots;
    for (const Layout::Lot& lot : L.lots)
        for (const Stone& stone : STONES)
            if (stone.district == lot.dist) lots.push_back({lot.c, stone.tint});
    for (int j = 0; j < stones.height(); ++j)
        for (int i = 0; i < stones.width(); ++i) {
            const Vec2 here{float(OX + i * CELL + CELL / 2), float(OZ + j * CELL + CELL / 2)};
            float nearest = 1e9f;
            for (const auto& [at, tint] : lots)
                if (const float far = dot(at - here, at - here); far < nearest) nearest = far, stones.set(i, j, tint);
        }
    Material::everywhere("stones", texture(stones, false));
    const Vec3 sun = start_pos + C::fwd(start_h) * SUN_AHEAD;
    terrazzo_sun = {sun.x, sun.z};
    Material::everywhere("terrazzo_sun", terrazzo_sun);
}

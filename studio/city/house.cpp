#include "studio/city/house.h"

#include <algorithm>

Color trim_of(const Lot& lot) {
    const float light = (lot.wall.r + lot.wall.g + lot.wall.b) / 3;
    return lerp(lot.wall, light > 0.45f ? Color{1, 0.98f, 0.94f} : Color{0.86f, 0.80f, 0.92f}, 0.7f);
}

// A plain house: a wall along the street, a flat roof.
HouseNotes notes_of(const Lot& lot) {
    HouseNotes notes;
    const float x = lot.width / 2, z = lot.depth / 2;
    notes.walls.push_back({"+z", z, {{-x + 0.1f, x - 0.1f}}});
    notes.blocks.push_back({{}, {lot.width, lot.depth}});
    notes.roof = lot.height;
    for (const Vec2 corner : {Vec2{-0.5f, -0.5f}, {0.5f, -0.5f}, {0.5f, 0.4f}, {-0.5f, 0.4f}, {0, 0}})
        notes.spots.push_back({{corner.x * x, corner.y * z}, std::min(2.6f, std::min(x, z) * 0.4f)});
    const int doors = std::max(1, int(lot.width / 13));
    for (int k = 0; k < doors; ++k) notes.doors.push_back({{-x + (float(k) + 0.5f) * lot.width / float(doors), z}, {0, 1}});
    return notes;
}

/*
 * Holds skins of one rounded brick to three measures: closed edges, the area of a zone, and
 * nearness to the form. Both helpers work from the bare faces, so they serve before and after
 * thinning. The second test depends on its order: cut, measure, thin out, measure again.
 */
#include "studio/vehicles/skin.h"

#include <algorithm>
#include <gtest/gtest.h>

#include <map>

namespace {

float area(const Skin& skin, int zone) {
    float sum = 0;
    for (const Skin::Face& f : skin.faces)
        if (f.zone == zone) sum += length(cross(skin.points[f.corners[1]] - skin.points[f.corners[0]], skin.points[f.corners[2]] - skin.points[f.corners[0]])) / 2;
    return sum;
}

// In a closed surface two faces share each edge. minmax puts the smaller point first, so both
// count under one key, whichever way round they run.
int open_edges(const Skin& skin) {
    std::map<std::pair<int, int>, int> edges;
    for (const Skin::Face& f : skin.faces)
        for (int k = 0; k < 3; k++) edges[std::minmax(f.corners[k], f.corners[(k + 1) % 3])]++;
    int open = 0;
    for (const auto& [edge, faces] : edges) open += faces != 2;
    return open;
}

const Form BRICK = [](Vec3 p) { return box(p, {0.4f, 0.3f, 0.5f}, 0.06f); };

}    // namespace

// Flat sides often lie exactly on the lattice by which a form is felt out: there a crack once ran along a whole car.
TEST(Skin, IsClosedEvenWhereSidesLieOnTheLattice) {
    // The side at x 0.4 is 0.9 from the room's corner: 45 cells of 0.02 or 36 of 0.025, but 27.3
    // of 0.033, which misses the lattice.
    for (const float cell : {0.02f, 0.025f, 0.033f})
        EXPECT_EQ(open_edges(Skin(BRICK, {{-0.5f, -0.5f, -0.6f}, {1, 1, 1.2f}}, cell)), 0) << "cells of " << cell;
}

TEST(Skin, OutlinesKeepTheirPlaceWhenItIsThinnedOut) {
    const Outline door({{-0.20f, -0.15f}, {0.25f, -0.15f}, {0.25f, 0.15f}, {-0.20f, 0.10f}});      // 0.1238 square metres
    Skin skin(BRICK, {{-0.5f, -0.5f, -0.6f}, {1, 1, 1.2f}}, 0.02f);
    // max keeps what lies in both: the outline, and the side at positive x.
    skin.cut([&](Vec3 p) { return std::max(door(side(p)), 0.3f - p.x); }, 7, BRICK);
    EXPECT_NEAR(area(skin, 7), 0.1238f, 0.001f);

    const size_t before = skin.faces.size();
    skin.thin_out(0.002f, 0.5f);
    EXPECT_NEAR(area(skin, 7), 0.1238f, 0.002f);
    EXPECT_EQ(open_edges(skin), 0);
    EXPECT_LT(skin.faces.size(), before / 8);
    for (const Vec3 p : skin.points) EXPECT_NEAR(BRICK(p), 0, 0.003f);
}

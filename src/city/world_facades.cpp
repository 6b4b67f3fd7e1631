/*
 * Answers what a wall is like at a plan point, given the angle a that a front there faces. Each
 * question first gathers the houses near the point from a table of 32 m cells, then turns the
 * point into a house's own axes or measures it along the wall's normal. _bld_hit looks at solid
 * blocks, _facade_ok and _facade_off at the plain footprint, and shop_wall at the table of ground
 * floors, where it picks the side that fits best.
 */
#include "city/world.h"

#include <algorithm>
#include <limits>

// The walls of houses: where a shop front, a sign or a bin may stand.

namespace {

constexpr float CELL = 32;    // m

std::pair<int, int> cell(Vec2 p) { return {int(std::floor(p.x / CELL)), int(std::floor(p.y / CELL))}; }

// A plan point in the house's model: x to its left, y out of its front.
Vec2 inside(const World::Building& house, Vec2 point) {
    const Vec2 from = point - Vec2{house.x, house.z};
    return {dot(from, house.v), dot(from, house.u)};
}

// Steps 0.8 m back through the front, to land in the house it belongs to: from (10, 20) with a = 0
// to (10, 19.2).
Vec2 behind(float x, float z, float a) { return Vec2{x, z} - Vec2{std::sin(a), std::cos(a)} * 0.8f; }

// The model's x runs along v, so it is held against d, and y against w.
bool in_footprint(const World::Building& house, Vec2 point, float grown) {
    const Vec2 at = inside(house, point);
    return std::abs(at.x) <= house.d / 2 + grown && std::abs(at.y) <= house.w / 2 + grown;
}

}  // namespace

std::vector<int> World::_houses_near(Vec2 point) const {
    // Filled at the first question and not again while it holds anything, so the buildings must be
    // complete by then.
    if (_house_cells.empty())
        for (int i = 0; i < int(buildings.size()); ++i) _house_cells[cell({buildings[i].x, buildings[i].z})].push_back(i);
    std::vector<int> near;
    const auto [x, z] = cell(point);
    for (int cx = x - 2; cx <= x + 2; ++cx)
        for (int cz = z - 2; cz <= z + 2; ++cz)
            if (const auto found = _house_cells.find({cx, cz}); found != _house_cells.end())
                near.insert(near.end(), found->second.begin(), found->second.end());
    // In order of index rather than of cells, so that where several houses fit, the lowest index
    // comes first.
    std::sort(near.begin(), near.end());
    return near;
}

bool World::_bld_hit(Vec2 point, int skip) const {
    for (const int i : _houses_near(point)) {
        if (i == skip) continue;
        const auto boxes = _bld_col.find(buildings[i].model);
        if (boxes == _bld_col.end()) {
            if (in_footprint(buildings[i], point, 0)) return true;
            continue;
        }
        const Vec2 at = inside(buildings[i], point);
        // Blocks that begin above the ground don't count, so one may stand under an overhang. In
        // these rows w lies along the model's x, unlike the w of a Building.
        for (const auto& [x, z, w, d, from, to] : boxes->second)
            if (from <= 0 && std::abs(at.x - x) <= w / 2 && std::abs(at.y - z) <= d / 2) return true;
    }
    return false;
}

bool World::_facade_ok(float x, float z, float a) const {
    const Vec2 point = behind(x, z, a);
    const std::vector<int> near = _houses_near(point);
    // With the 0.8 m step back, a point may be up to 1.4 m in front of the wall and still pass.
    return std::any_of(near.begin(), near.end(), [&](int i) { return in_footprint(buildings[i], point, 0.6f); });
}

float World::_facade_off(float x, float z, float a) const {
    const Vec2 point = behind(x, z, a), out{std::sin(a), std::cos(a)};
    for (const int i : _houses_near(point)) {
        const Building& house = buildings[i];
        if (!in_footprint(house, point, 0.6f)) continue;
        const Vec2 from = Vec2{x, z} - Vec2{house.x, house.z};
        // Positive in front of the wall: 6.5 m out from the middle of a house with w = 12 gives
        // 0.5. Fronts turned more than about 8 degrees from both axes get 0, as does a place
        // without a house.
        if (std::abs(dot(out, house.u)) > 0.99f) return dot(from, out) - house.w / 2;
        if (std::abs(dot(out, house.v)) > 0.99f) return dot(from, out) - house.d / 2;
        return 0;
    }
    return 0;
}

World::Wall World::shop_wall(float x, float z, float a) const {
    const Vec2 out{std::sin(a), std::cos(a)};
    Wall best;
    float least = std::numeric_limits<float>::infinity();
    for (const int i : _houses_near(behind(x, z, a))) {
        const Building& house = buildings[i];
        const auto floors = _bld_gf.find(house.model);
        if (floors == _bld_gf.end()) continue;
        for (const Side& side : floors->second) {
            const bool across = side.name[1] == 'x';
            const Vec2 n = (across ? house.v : house.u) * (side.name[0] == '-' ? -1.0f : 1.0f);
            if (dot(n, out) < 0.97f) continue;
            const Vec2 middle{house.x, house.z}, t = left_of(n);    // up x n
            // The sign of the side is already in n, so only the size of d counts here.
            const Vec2 base = middle + n * std::abs(side.d);
            const float gap = dot(Vec2{x, z} - base, n), u = dot(Vec2{x, z} - base, t);
            if (gap < -1.5f || gap > 2.6f) continue;
            // Starts with no run and 6 m to the nearest one, so a side without runs scores like
            // one whose runs are 6 m or more away.
            Wall wall{i, side.name, gap, base, n, t, u, {}, -1, 6, side.gf, side.shop, house.model, house.xf.origin.y};
            // Runs lie along the model's x on fronts and backs, along its z on the sides.
            const float turned = dot(t, across ? house.u : house.v);
            for (const Vec2 run : side.runs) {
                // Where t points against the model's axis the run is mirrored and its ends
                // swapped, to keep the smaller first: {2, 5} becomes {-5, -2}. Seen from u = -6
                // that run is 1 m away; from within it the distance is 0.
                const Vec2 along = turned > 0 ? run : Vec2{-run.y, -run.x};
                const float far = std::max({along.x - u, u - along.y, 0.0f});
                if (wall.run < 0 || far < wall.rd) wall.run = int(wall.runs.size()), wall.rd = far;
                wall.runs.push_back(along);
            }
            const float score = std::abs(gap) + std::min(wall.rd, 6.0f);
            // Strictly less, so of two equal walls the earlier stays. If none fits, best keeps bi
            // = -1 and tests false.
            if (score < least) least = score, best = std::move(wall);
        }
    }
    return best;
}

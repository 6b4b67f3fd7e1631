// The ground that people walk on, and the sea around it.
#include "city/relief.h"
#include "city/world.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr int COLUMNS = World::FW / 2, ROWS = World::FH / 2;    // of the height field
constexpr int CELL = 96;                         // samples along a piece of the ground
constexpr float BED = -2.5f;                     // m: the bottom of the sea
constexpr float UNSEEN = -1.2f;                  // m: so deep that the sea covers it
constexpr float SEA_REACH = 5000;                // m from the city's middle

}  // namespace

// The field falls to the sea's bed within 2 m, which would stick out in front of upright shores. So there it ends a little
// earlier, and the quay's own top covers the gap.
std::vector<float> World::_ground_without_shores() const {
    constexpr float BACK = 2.9f;                 // m: more than the distance between two samples across
    std::vector<float> ground = heights;
    for (const Shore& shore : _shores) {
        const Vec2 first = shore.line.front(), last = shore.line.back();
        // Where a beach goes on, the ground runs up to the wall's end, or one would fall in between.
        const auto past = [&](Vec2 end, Vec3 nearest) { return first != last && length(xz(nearest) - end) < (_beach_at(end) ? 2.0f : 0.001f); };
        for (size_t k = 1; k < shore.line.size(); ++k) {
            const Vec3 a{shore.line[k - 1].x, 0, shore.line[k - 1].y}, b{shore.line[k].x, 0, shore.line[k].y};
            const Box around = box_around(a, b);
            const auto column = [](float x) { return std::clamp(int((x - OX) / 2), 0, COLUMNS - 1); };
            const auto row = [](float z) { return std::clamp(int((z - OZ) / 2), 0, ROWS - 1); };
            for (int j = row(around.low.z - 4); j <= row(around.low.z + around.size.z + 4); ++j)
                for (int i = column(around.low.x - 4); i <= column(around.low.x + around.size.x + 4); ++i) {
                    const Vec3 sample{float(OX + i * 2), 0, float(OZ + j * 2)};
                    const Vec3 nearest = closest_on_segment(sample, a, b);
                    const bool past_the_end = (k == 1 && past(first, nearest)) || (k + 1 == shore.line.size() && past(last, nearest));
                    if (!past_the_end && length(sample - nearest) < BACK) ground[size_t(j * COLUMNS + i)] = BED;
                }
        }
    }
    return ground;
}

void World::_terrain() {
    ground_mat = std::make_shared<Material>();
    ground_mat->name = "ground";
    ground_mat->shader = load_shader("ground");
    ground_mat->values["splat"] = load_texture("data/qk/ground.png");
    ground_mat->sharp = true;

    const std::vector<float> ground = _ground_without_shores();
    Body* const body = add<Body>("Terrain");
    body->moves = Body::NEVER;
    body->layer = C::L_WORLD;
    body->mask = 0;
    body->position = {OX + COLUMNS - 1, 0, OZ + ROWS - 1};      // its form lies around its middle
    body->add_shape("Terrain", Solid::heights(COLUMNS, 2, ground));

    struct Piece { Surface surface; std::map<int, uint32_t> known; };
    std::map<std::pair<int, int>, Piece> pieces;
    const auto height = [&](int i, int j) { return ground[size_t(std::min(j, ROWS - 1) * COLUMNS + std::min(i, COLUMNS - 1))]; };
    const auto slope = [&](int i, int j) {
        const float x = height(std::max(i - 1, 0), j) - height(i + 1, j), z = height(i, std::max(j - 1, 0)) - height(i, j + 1);
        return std::max(std::abs(x), std::abs(z)) > 1 ? UP : unit(Vec3{x, 4, z});     // where it breaks off the top stays flat
    };
    const Relief relief{COLUMNS, ROWS, height};
    relief.each_triangle([&](Relief::Corner a, Relief::Corner b, Relief::Corner c) {
        if (std::max({height(a[0], a[1]), height(b[0], b[1]), height(c[0], c[1])}) < UNSEEN) return;
        Piece& piece = pieces[{(a[0] + b[0] + c[0]) / 3 / CELL, (a[1] + b[1] + c[1]) / 3 / CELL}];
        for (const Relief::Corner& corner : {a, b, c}) {
            const auto [at, fresh] = piece.known.try_emplace(corner[1] * 4096 + corner[0], uint32_t(piece.surface.points.size()));
            if (fresh) {
                piece.surface.points.push_back({float(OX + corner[0] * 2), height(corner[0], corner[1]), float(OZ + corner[1] * 2)});
                piece.surface.normals.push_back(slope(corner[0], corner[1]));
            }
            piece.surface.indices.push_back(at->second);
        }
        const size_t last = piece.surface.indices.size();
        const auto point = [&](size_t k) { return piece.surface.points[piece.surface.indices[last - k]]; };
        if (!_cw(point(3), point(2), point(1), UP)) std::swap(piece.surface.indices[last - 1], piece.surface.indices[last - 2]);
    });
    for (auto& [cell, piece] : pieces)
        _show(format("Ground_%d_%d", cell.first, cell.second), std::move(piece.surface), ground_mat)->shadow = Visual::NONE;
}

// It reaches much further to the east, so that its middle is far away: then it is drawn last, and only where no land is.
void World::_ocean() {
    const auto material = std::make_shared<Material>();
    material->name = "sea";
    material->shader = load_shader("sea");
    material->sharp = true;
    material->values["splat"] = ground_mat->values["splat"];
    Surface sea;
    constexpr float STEP = SEA_REACH / 2, Y = C::SEA_Y;
    for (float x = -SEA_REACH; x < 4 * SEA_REACH; x += STEP)
        for (float z = -SEA_REACH; z < SEA_REACH; z += STEP)
            _quad(sea, {x, Y, z}, {x + STEP, Y, z}, {x + STEP, Y, z + STEP}, {x, Y, z + STEP}, UP);
    sea.uv.clear();
    _show("Ocean", std::move(sea), material)->shadow = Visual::NONE;
}

// Where land ends upright: a paved top, a coping of pale stone, and the wall down into the water.
#include "city/world.h"

#include "core/mats.h"

#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float TOP_WIDTH = 6.2f;                // m of ground that belongs to the quay; the terrain begins below it
constexpr float COPING = 0.45f, LIP = 0.07f;     // m: wide, and over the wall
constexpr float FOOT = -2.6f;                    // m
constexpr float PIECE = 256;                     // m: as wide is what is drawn at once
constexpr float UNDER_FOOT = 0.01f;              // m that it lies lower for bodies, so that what stands there stands free

Vec3 at(Vec2 p, float y) { return {p.x, y, p.y}; }

}  // namespace

// In a corner the land behind one shore ends at the next one.
float World::_room_behind(Vec2 shore, Vec2 out) const {
    constexpr float CELL_AND_A_HALF = 1.5f;      // m: nearer to the edge cells can't tell land from water
    for (float away = CELL_AND_A_HALF; away < TOP_WIDTH; away += 0.3f)
        if (const Vec2 p = shore - out * away; is_water(p.x, p.y)) return away - 0.3f;
    return TOP_WIDTH;
}

void World::_quay() {
    struct Piece { Surface top, stone; };
    std::map<std::pair<int, int>, Piece> pieces;
    for (const Shore& shore : _shores)
        for (size_t k = 1; k < shore.line.size(); ++k) {
            const Vec2 a = shore.line[k - 1], b = shore.line[k], out_a = shore.out[k - 1], out_b = shore.out[k];
            if (length(b - a) < 0.05f) continue;
            const Vec3 out = unit(at(out_a + out_b, 0));
            Piece& piece = pieces[{int(std::floor(a.x / PIECE)), int(std::floor(a.y / PIECE))}];
            const auto edge = [&](float away, float y) { return std::pair{at(a + out_a * away, y), at(b + out_b * away, y)}; };
            const auto strip = [&](Surface& into, std::pair<Vec3, Vec3> p, std::pair<Vec3, Vec3> q, Vec3 normal) {
                _quad(into, p.first, p.second, q.second, q.first, normal);
            };

            // Inland it meets the ground, wherever that is.
            std::pair back{at(a - out_a * _room_behind(a, out_a), 0), at(b - out_b * _room_behind(b, out_b), 0)};
            back.first.y = std::clamp(terrain_h(back.first.x, back.first.z), 0.0f, QUAY_TOP);
            back.second.y = std::clamp(terrain_h(back.second.x, back.second.z), 0.0f, QUAY_TOP);
            const auto front = edge(0, QUAY_TOP);
            strip(piece.top, back, front, UP);

            const float coping = QUAY_TOP + 0.03f;
            strip(piece.stone, edge(-COPING, coping), edge(LIP, coping), UP);
            strip(piece.stone, edge(-COPING, coping), edge(-COPING, QUAY_TOP - 0.02f), -out);
            strip(piece.stone, edge(LIP, coping), edge(LIP, coping - 0.24f), out);
            strip(piece.stone, edge(LIP, coping - 0.24f), edge(0, coping - 0.24f), -UP);
            strip(piece.stone, edge(0, coping - 0.24f), edge(0, FOOT), out);

            std::vector<Vec3> corners{front.first, front.second, back.first, back.second};
            for (size_t n = 0; n < 4; ++n) corners.push_back({corners[n].x, FOOT, corners[n].z});
            const Vec3 middle = (front.first + back.second) * 0.5f;
            for (Vec3& corner : corners) corner -= middle + UP * UNDER_FOOT;
            _stand("Quay", Solid::hull(std::move(corners)), {{}, middle});
        }

    const auto stone = Mats::pbr("white_stucco", {0.80f, 0.74f, 0.68f}, 0.5f);
    for (auto& [cell, piece] : pieces) {
        piece.top.uv.clear();
        if (Visual* const top = _show(format("QuayTop_%d_%d", cell.first, cell.second), std::move(piece.top), ground_mat)) top->shadow = Visual::NONE;
        if (Visual* const wall = _show(format("Quay_%d_%d", cell.first, cell.second), std::move(piece.stone), stone)) wall->to = 500;
    }
}

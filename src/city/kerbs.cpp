/*
 * Answers how high a kerb, or the paving behind it, stands above the terrain at a point. The runs
 * are read from a file once, cut into straight pieces and sorted into a grid of 2 m cells; a
 * question looks into one cell, lets kerb_on() or paving_on() measure each piece listed there and
 * takes the highest answer. The first question builds the grid, and that reads the file.
 */
#include "city/kerbs.h"

#include "platform/files.h"
#include "platform/json.h"

#include <algorithm>

namespace {

constexpr float CELL = 2;                        // m
constexpr float OVER = 0.02f;                    // m before and behind it, and share of a piece beyond its ends, that still count

struct Piece { Vec2 a, b, out_a, out_b; float high_a, high_b; };

// All pieces by cells, those of one cell side by side: most cells have none, and that must be known at once.
class Map {
public:
    // Counts the pieces of each cell, sums the counts into starting places, then fills in the
    // numbers. Cells with 2, 0 and 3 pieces give _first = 0, 2, 2, 5; the extra entry at the end
    // lets the last cell find its end like the others.
    Map() {
        for (const Kerb& kerb : kerbs())
            for (size_t k = 1; k < kerb.line.size(); ++k)
                _pieces.push_back({kerb.line[k - 1], kerb.line[k], kerb.out[k - 1], kerb.out[k], kerb.high[k - 1], kerb.high[k]});
        // _wide and _deep stay 0, so highest() turns every point away before it touches the empty
        // lists.
        if (_pieces.empty()) return;
        Vec2 low = _pieces[0].a, high = low;
        for (const Piece& piece : _pieces)
            for (const Vec2 p : {piece.a, piece.b}) low = {std::min(low.x, p.x), std::min(low.y, p.y)}, high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        // Widened by as much as _each_cell() widens a piece, or cells at the rim would fall
        // outside the grid.
        _x0 = _cell(low.x - PAVING_RISES), _z0 = _cell(low.y - PAVING_RISES);
        _wide = _cell(high.x + PAVING_RISES) - _x0 + 1, _deep = _cell(high.y + PAVING_RISES) - _z0 + 1;
        _first.assign(size_t(_wide) * size_t(_deep) + 1, 0);
        _each_cell([&](size_t cell, uint32_t) { ++_first[cell + 1]; });
        for (size_t k = 1; k < _first.size(); ++k) _first[k] += _first[k - 1];
        // A copy, because filling moves each start forward and _first must keep its own.
        std::vector<uint32_t> next = _first;
        _in_cells.resize(_first.back());
        _each_cell([&](size_t cell, uint32_t piece) { _in_cells[next[cell]++] = piece; });
    }

    // One cell is enough because a piece is listed in all cells within PAVING_RISES of its box. A
    // height function that reaches farther than that would miss pieces. Where pieces overlap the
    // highest counts, not the sum.
    template <class Height> float highest(Vec2 at, const Height& height_on) const {
        const int x = _cell(at.x) - _x0, z = _cell(at.y) - _z0;
        if (x < 0 || z < 0 || x >= _wide || z >= _deep) return 0;
        const size_t cell = size_t(z) * size_t(_wide) + size_t(x);
        float best = 0;
        for (uint32_t k = _first[cell]; k < _first[cell + 1]; ++k) best = std::max(best, height_on(_pieces[_in_cells[k]], at));
        return best;
    }

private:
    // Rounds down below zero too: -0.5 m lies in cell -1, where plain int() would put it into cell
    // 0.
    static int _cell(float at) { return int(std::floor(at / CELL)); }

    // Needs _x0, _z0 and _wide set. A slanting piece is also listed in corners of its box that it
    // does not touch; the height functions sort that out.
    template <class Take> void _each_cell(const Take& take) const {
        for (uint32_t k = 0; k < _pieces.size(); ++k) {
            const Vec2 a = _pieces[k].a, b = _pieces[k].b;
            for (int z = _cell(std::min(a.y, b.y) - PAVING_RISES); z <= _cell(std::max(a.y, b.y) + PAVING_RISES); ++z)
                for (int x = _cell(std::min(a.x, b.x) - PAVING_RISES); x <= _cell(std::max(a.x, b.x) + PAVING_RISES); ++x)
                    take(size_t(z - _z0) * size_t(_wide) + size_t(x - _x0), k);
        }
    }

    std::vector<Piece> _pieces;
    int _x0 = 0, _z0 = 0, _wide = 0, _deep = 0;  // cells
    std::vector<uint32_t> _first, _in_cells;     // where each cell's pieces begin; their numbers
};

const Map& map() {
    static const Map all;
    return all;
}

// Only pieces of full height at both ends count, so a slope down to a lowered stretch has no step
// here.
float kerb_on(const Piece& piece, Vec2 at) {
    const Vec2 way = piece.b - piece.a;
    const float far = dot(way, way);
    if (piece.high_a < 1 || piece.high_b < 1 || far < 1e-6f) return 0;
    // t tells whether the point lies past an end, k is the nearest place on the piece. OVER is a
    // share here: a 10 m piece reaches 0.2 m beyond each end, which closes the joints.
    const float t = dot(at - piece.a, way) / far, k = std::clamp(t, 0.0f, 1.0f);
    if (t < -OVER || t > 1 + OVER) return 0;
    const Vec2 out = piece.out_a * (1 - k) + piece.out_b * k;
    // Metres in front of the face, negative behind it.
    const float before = dot(at - (piece.a + way * k), out) / std::max(length(out), 1e-6f);
    if (before > OVER || before < -KERB_WIDE - OVER) return 0;
    // Across the bevel the top falls from 0.13 to 0.10: 0.015 m behind the face it is 0.115.
    return before < -KERB_BEVEL ? KERB_HIGH : lerp(KERB_HIGH, KERB_HIGH - KERB_BEVEL, std::clamp((before + KERB_BEVEL) / KERB_BEVEL, 0.0f, 1.0f));
}

// Measures from the nearest point of the piece, so the paving runs round corners. Lowered pieces
// count here by their share, and one without length acts as a point.
float paving_on(const Piece& piece, Vec2 at) {
    const Vec2 way = piece.b - piece.a;
    const float k = std::clamp(dot(at - piece.a, way) / std::max(dot(way, way), 1e-6f), 0.0f, 1.0f);
    const Vec2 off = at - (piece.a + way * k);
    const float behind = length(off);
    if (behind >= PAVING_RISES || dot(off, piece.out_a * (1 - k) + piece.out_b * k) >= 0) return 0;
    // Rises over the width of the kerb, then sinks to 0 at 1.5 m: 0.9 m behind a full kerb it is
    // 0.13 * 0.6 / 1.2 = 0.065.
    return KERB_HIGH * lerp(piece.high_a, piece.high_b, k) * std::min(behind / KERB_WIDE, (PAVING_RISES - behind) / (PAVING_RISES - KERB_WIDE));
}

std::vector<Kerb> read() {
    std::vector<Kerb> all;
    const Json file = files::json("data/qk/curbs.json");
    if (!file.is_object()) return all;
    const auto points = [](const Json& run, const char* key) {
        std::vector<Vec2> list;
        // A broken point becomes a zero instead of being skipped, so that the later ones keep
        // their numbers beside `n` and `h`.
        for (const auto& p : value_as<std::vector<std::vector<float>>>(run.value(key, Json::array())).value_or(std::vector<std::vector<float>>()))
            list.push_back(p.size() == 2 ? Vec2{p[0], p[1]} : Vec2{});
        return list;
    };
    for (const char* kind : {"runs", "lowered"})
        for (const Json& run : file.value(kind, Json::array())) {
            if (!run.is_object()) continue;
            Kerb kerb{points(run, "p"), points(run, "n"), value_as<std::vector<float>>(run.value("h", Json::array())).value_or(std::vector<float>())};
            // Without heights a run is of full height. Filled in before the sizes are compared, or
            // such runs would be dropped.
            if (kerb.high.empty()) kerb.high.assign(kerb.line.size(), 1);
            if (kerb.line.size() != kerb.out.size() || kerb.line.size() != kerb.high.size()) continue;       // nobody could tell which side is the street
            all.push_back(std::move(kerb));
        }
    return all;
}

}  // namespace

const std::vector<Kerb>& kerbs() {
    static const std::vector<Kerb> all = read();
    return all;
}

float kerb_height(float x, float z) { return map().highest({x, z}, kerb_on); }

float paving_height(float x, float z) { return map().highest({x, z}, paving_on); }

/*
 * Paints the plan of the city onto a grid of cells and tells what covers a given point.
 * cells_of_plan() starts from a map that is all water and lays shapes over it with fill(), so the
 * order of its loops decides what wins where shapes overlap. cell() turns metres on the plan into
 * a place in `flags`, and at() and the questions built on it go through there. cells() builds its
 * grid at the first call and keeps it.
 */
#include "studio/city/cells.h"

#include "platform/json.h"

#include <algorithm>
#include <map>

// Rounds down, not towards zero, or a point just beyond the west or north edge would land in the
// first column or row. With two cells a metre, x = -727.3 lies 0.7 m in, so 1.4 cells, column 1.
uint8_t* Cells::cell(Vec2 p) {
    const int i = int(std::floor((p.x - X0) * float(fine))), j = int(std::floor((p.y - Z0) * float(fine)));
    return i >= 0 && i < WIDTH * fine && j >= 0 && j < HEIGHT * fine ? &flags[size_t(j) * size_t(WIDTH * fine) + size_t(i)] : nullptr;
}

uint8_t Cells::at(Vec2 p) const {
    const uint8_t* const here = const_cast<Cells*>(this)->cell(p);
    return here ? *here : uint8_t(WATER);
}

bool Cells::beside_street(Vec2 p, float room) const {
    // The point itself comes first, then eight around it, 45° apart.
    for (int k = 0; k <= 8; ++k) {
        const uint8_t cell = at(k ? p + forward(float(k) * PI / 4) * room : p);
        if (!(cell & WALK) || cell & ROAD) return false;
    }
    return true;
}

void Cells::fill(const std::vector<Outline>& rings, uint8_t with) {
    const int wide = WIDTH * fine, high = HEIGHT * fine;
    const auto cell = [&](Vec2 p) { return (p - Vec2{X0, Z0}) * float(fine); };
    std::map<int, std::vector<float>> borders;       // by row: where the outline crosses the middle of its cells
    for (const Outline& ring : rings)
        for (size_t i = 0; i < ring.size(); ++i) {
            Vec2 a = cell(ring[i]), b = cell(ring[(i + 1) % ring.size()]);
            if (a.y > b.y) std::swap(a, b);
            // Takes the rows whose middle lies from a.y up to, but not including, b.y: from 2.2 to
            // 4.7 that is rows 2, 3 and 4. So a corner shared by two borders isn't counted twice,
            // and a level border covers no row, which keeps the division below from meeting zero.
            const int first = std::max(0, int(std::ceil(a.y - 0.5f))), end = std::min(high, int(std::ceil(b.y - 0.5f)));
            for (int j = first; j < end; ++j) borders[j].push_back(a.x + (float(j) + 0.5f - a.y) / (b.y - a.y) * (b.x - a.x));
        }
    for (auto& [j, xs] : borders) {
        std::sort(xs.begin(), xs.end());
        // Inside lies between the first crossing and the second, outside from there to the third.
        // That leaves holes as they were, provided they come in the same call as the ring around
        // them.
        for (size_t k = 0; k + 1 < xs.size(); k += 2) {
            const int first = std::max(0, int(std::ceil(xs[k] - 0.5f))), end = std::min(wide, int(std::ceil(xs[k + 1] - 0.5f)));
            if (end > first) std::fill_n(flags.begin() + ptrdiff_t(j) * wide + first, end - first, with);
        }
    }
}

namespace {

uint8_t covered_with(const std::string& ground) {
    if (ground == "lawn") return Cells::LAWN;
    if (ground == "paved") return Cells::SIDEWALK;
    if (ground == "tarmac") return Cells::STREET;
    if (ground == "water") return Cells::WATER;
    return ground == "built" ? Cells::BUILT : Cells::BEACH;    // rocks: swimmers climb out there
}

// Each piece of a path is a little longer than it is, so that bends have no gaps.
void pave(Cells& cells, const Outline& path, float width) {
    for (size_t i = 1; i < path.size(); ++i) {
        const Vec2 a = path[i - 1], b = path[i], way = unit(b - a) * (width / 2), side = right_of(way), more = way / 4;
        cells.fill({{a + side - more, a - side - more, b - side + more, b + side + more}}, Cells::SIDEWALK);
    }
}

// Cars that jump off a ramp on the beach get up speed on a paved way.
void pave_run_up(Cells& cells, const Json& ramp) {
    const Vec2 top = point(ramp["p"]), way = point(ramp["d"]);
    // Steps of 0.4 of a cell, so that a slanting strip leaves no cell out.
    const float half = ramp["wid"].get<float>() / 2, piece = 0.4f / float(cells.fine);
    for (float far = -RAMP_RUN_UP; far < ramp["len"].get<float>() / 2; far += piece)
        for (float aside = -half; aside <= half; aside += piece)
            if (uint8_t* const cell = cells.cell(top + way * far + right_of(way) * aside); cell && *cell == Cells::BEACH) *cell = Cells::SIDEWALK;
}

}  // namespace

// Later shapes cover earlier ones: land is street until a beach, a block or a building says otherwise.
Cells cells_of_plan(int fine, bool run_ups) {
    const Json& json = plan_json();
    Cells c(fine);
    for (const Json& land : json["land"]) c.fill({outline(land["pts"])}, Cells::STREET);
    for (const Json& beach : json["beaches"]) c.fill({outline(beach["pts"])}, Cells::BEACH);
    for (const Json& block : json["blocks"]) {
        std::vector<Outline> rings{outline(block["kerb"])};
        if (block.contains("holes"))
            for (const Json& hole : block["holes"]) rings.push_back(outline(hole));
        c.fill(rings, Cells::SIDEWALK);
        if (block.contains("lawns"))
            for (const Json& lawn : block["lawns"]) c.fill({outline(lawn)}, Cells::LAWN);
    }
    for (const Json& path : json["paths"]) pave(c, outline(path["pts"]), path["w"]);
    for (const Json& area : json["areas"]) c.fill({outline(area["pts"])}, covered_with(area["ground"]));
    for (const Lot& lot : plan().lots) {
        const Vec2 half{lot.width / 2, lot.depth / 2};
        if (lot.built())
            c.fill({{lot.at({-half.x, -half.y}), lot.at({half.x, -half.y}), lot.at(half), lot.at({-half.x, half.y})}}, Cells::BUILT);
    }
    if (run_ups)
        for (const Json& ramp : json["ramps"]) pave_run_up(c, ramp);
    return c;
}

const Cells& cells() {
    static const Cells whole = cells_of_plan(1);
    return whole;
}

#include "studio/city/blinds.h"

#include "studio/city/mason.h"
#include "studio/city/recipes.h"

#include "platform/json.h"

#include <algorithm>

// Behind a house nothing need be drawn. How much of it closes the view can't be told from its plan: corners are rounded,
// doors set back, porches open. So its walls are felt from outside, and the block shrinks until it lies behind all of them.

namespace {

constexpr float CELL = 0.25f, LEAST = 2.5f;          // m between two feelers; of a block that is worth its while
constexpr float BEHIND = 0.06f;                      // m that it stays behind the wall
constexpr float LEDGE = 0.4f;                        // m before a wall that still belong to it; balconies don't
constexpr float ROOF = 0.5f;                         // m by which a roof may lie above what one stands on

float part(Vec3 v, int axis) { return (&v.x)[axis]; }

// One side of the block: how far behind it the wall stands, feeler by feeler.
class Side {
public:
    Side(const Blind& whole, int axis, bool high) : axis(axis), high(high), _u(axis == 0 ? 2 : 0), _v(axis == 1 ? 2 : 1) {
        _low = {part(whole.low, _u), part(whole.low, _v)};
        const Vec2 size = Vec2{part(whole.high, _u), part(whole.high, _v)} - _low;
        _wide = std::max(1, int(size.x / CELL)), _tall = std::max(1, int(size.y / CELL));
        _each = {size.x / float(_wide), size.y / float(_tall)};
        _deep.assign(size_t(_wide * _tall), 1e9f);
        _plane = part(high ? whole.high : whole.low, axis);
    }

    const int axis;
    const bool high;

    void feel(Vec3 a, Vec3 b, Vec3 c) {
        const float out = part(cross(b - a, c - a), axis) * (high ? 1.0f : -1.0f);
        if (out <= 1e-6f) return;                    // seen from behind it isn't drawn
        const Vec2 p = _flat(a), q = _flat(b), r = _flat(c);
        const float area = _turn(p, q, r);
        if (std::abs(area) < 1e-6f) return;
        const auto from = [&](float low, float first, float each) { return std::max(0, int(std::floor((low - first) / each))); };
        for (int j = from(std::min({p.y, q.y, r.y}), _low.y, _each.y); j < _tall && _at(0, j).y <= std::max({p.y, q.y, r.y}); ++j)
            for (int i = from(std::min({p.x, q.x, r.x}), _low.x, _each.x); i < _wide && _at(i, j).x <= std::max({p.x, q.x, r.x}); ++i) {
                const Vec2 at = _at(i, j);
                const float of_a = _turn(at, q, r) / area, of_b = _turn(p, at, r) / area, of_c = 1 - of_a - of_b;
                if (std::min({of_a, of_b, of_c}) < -1e-4f) continue;
                const float deep = _behind(part(a, axis) * of_a + part(b, axis) * of_b + part(c, axis) * of_c);
                if (float& there = _deep[size_t(j * _wide + i)]; axis == 1 || deep > -LEDGE) there = std::min(there, std::max(deep, 0.0f));
            }
    }

    void join(const Side& other) {                   // of the plainer form that stands there from afar
        for (size_t k = 0; k < _deep.size(); ++k) _deep[k] = std::max(_deep[k], other._deep[k]);
    }

    // Where the wall stands further back than this side of the block, by more than `least`: how many places, and the deepest.
    struct Gaps { int count = 0; float deep = 0; Vec2 at; };
    Gaps gaps(const Blind& block, float least = 0) const {
        const float now = _behind(part(high ? block.high : block.low, axis)) + 0.01f;
        Gaps all;
        for (int j = 0; j < _tall; ++j)
            for (int i = 0; i < _wide; ++i) {
                const float deep = _deep[size_t(j * _wide + i)] - now;
                const Vec2 at = _at(i, j);
                if (deep <= least || at.x < part(block.low, _u) || at.x > part(block.high, _u) || at.y < part(block.low, _v) || at.y > part(block.high, _v)) continue;
                ++all.count;
                if (deep > all.deep) all.deep = deep, all.at = at;
            }
        return all;
    }

    // Either this side moves in behind the deepest place, or a neighbouring one past it: whatever closes the most for what it costs.
    void close(Blind& block, const Gaps& now) const {
        const float alike = now.deep / 2;
        const int open = gaps(block, alike).count;
        Blind best;
        float least = 1e30f;
        const auto offer = [&](int which, bool of_high, float to) {
            Blind less = block;
            (&(of_high ? less.high : less.low).x)[which] = to;
            const float price = (block.room() - less.room()) / float(std::max(1, open - gaps(less, alike).count));
            if (less.room() > 0 && price < least) least = price, best = less;
        };
        const float here = part(high ? block.high : block.low, axis), in = now.deep + 0.01f;
        if (in < 100) offer(axis, high, high ? here - in : here + in);
        offer(_u, true, now.at.x - _each.x / 2), offer(_u, false, now.at.x + _each.x / 2), offer(_v, true, now.at.y - _each.y / 2);
        if (_v != 1) offer(_v, false, now.at.y + _each.y / 2);       // it always stands on the ground
        block = best;
    }

private:
    int _u, _v, _wide = 0, _tall = 0;
    Vec2 _low, _each;
    float _plane = 0;
    std::vector<float> _deep;

    Vec2 _flat(Vec3 p) const { return {part(p, _u), part(p, _v)}; }
    Vec2 _at(int i, int j) const { return _low + Vec2{(float(i) + 0.5f) * _each.x, (float(j) + 0.5f) * _each.y}; }
    float _behind(float at) const { return high ? _plane - at : at - _plane; }
    static float _turn(Vec2 a, Vec2 b, Vec2 c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); }
};

std::vector<Side> felt(const Lot& lot, bool far, const Blind& whole) {
    std::vector<Side> sides;
    for (const auto& [axis, high] : {std::pair{0, false}, {0, true}, {2, false}, {2, true}, {1, true}}) sides.emplace_back(whole, axis, high);
    gltf::Model model;
    HouseNotes nobody_asks;
    Mason house(model, "house", lot, nobody_asks);
    builder_of(lot.family)(house, far);
    for (const gltf::Surface& s : house.mesh.surfaces) {
        if (model.material(s.material).shader != "facade") continue;     // one sees through leaves and nets
        for (size_t i = 0; i + 2 < s.indices.size(); i += 3)
            for (Side& side : sides) side.feel(s.points[s.indices[i]], s.points[s.indices[i + 1]], s.points[s.indices[i + 2]]);
    }
    return sides;
}

}  // namespace

float Blind::room() const {
    const Vec3 size = high - low;
    return std::min({size.x, size.y, size.z}) < LEAST ? 0 : size.x * size.y * size.z;
}

std::vector<Blind> blinds_of(const Lot& lot) {
    std::vector<Blind> all;
    for (const HouseNotes::Block& b : notes_of(lot).blocks) {
        if (b.from > 0) continue;
        Blind block{{b.middle.x - b.size.x / 2, 0, b.middle.y - b.size.y / 2}, {b.middle.x + b.size.x / 2, b.to + ROOF, b.middle.y + b.size.y / 2}};
        std::vector<Side> sides = felt(lot, false, block);
        const std::vector<Side> from_afar = felt(lot, true, block);
        for (size_t k = 0; k < sides.size(); ++k) sides[k].join(from_afar[k]);
        while (block.room() > 0) {
            const Side* side = nullptr;
            Side::Gaps deepest;
            for (const Side& each : sides)
                if (const Side::Gaps gaps = each.gaps(block); gaps.deep > deepest.deep) deepest = gaps, side = &each;
            if (!side) break;
            side->close(block, deepest);
        }
        block.low += Vec3{BEHIND, 0, BEHIND}, block.high -= Vec3{1, 1, 1} * BEHIND;
        if (block.room() > 0) all.push_back(block);
    }
    return all;
}

void blind_recipes(OrderBook& book) {
    book.add({"city/blinds", HOUSE_SOURCES, [](Shelf& shelf) {
        Json blinds = Json::object();
        for (const Lot& lot : plan().lots) {
            if (!lot.built()) continue;
            for (const Blind& b : blinds_of(lot)) {
                const Vec3 middle = (b.low + b.high) / 2, size = b.high - b.low;
                blinds[lot.model()].push_back({json_of(middle.x), json_of(middle.z), json_of(size.x), json_of(size.z), json_of(b.high.y)});
            }
        }
        shelf.put("data/qk/bld_blind.json", blinds.dump());
    }});
}

// Palms in raised beds and flowers along the kerbs, urns beside shop doors, and a setting for every palm that stands on its own.
#include "city/kerbs.h"
#include "city/world.h"
#include "core/settings.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"
#include "effects/breakables.h"

#include "platform/geometry.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr float SHORTEST = 40, WIDEST = 30;      // m: streets with a green edge
constexpr float EVERY = 9, FROM_CROSSINGS = 9;   // m
constexpr float MIDDLE = 7;                      // m around a street's middle, where buses stop
constexpr float APART = 5.5f, BETWEEN_PALMS = 3.5f;          // m
constexpr std::string_view TREELESS = "Fort Sandpiper Air Base";     // aircraft come in low
constexpr float ROUND = 1.84f, HOLE = 0.62f;     // m: a round bed, and what it leaves for the trunk
constexpr float LARGE = 1.2f;                    // times as wide
constexpr float LEVEL = 0.06f;                   // m that the ground may differ below a bed
constexpr uint8_t NOT_HERE = World::F_ROAD | World::F_WATER | World::F_BLDG;

// palms and beds limit only what is added along the streets. Beds set round the city's own palms
// count towards neither.
struct Most { int palms, beds, urns; float beds_seen, rings_seen; };
constexpr Most ALL{520, 340, 260, 170, 140}, LIGHT{240, 150, 110, 110, 90};

// Equal within 100 m, so that a street has one kind of bed.
int kind_here(Vec2 p, int kinds, int salt) {
    // floor, not a plain cast, keeps the squares on either side of zero apart: -30 m falls into -1
    // and 30 m into 0. A different salt gives an independent choice at the same place.
    const int64_t x = int64_t(std::floor(p.x / 100)), z = int64_t(std::floor(p.y / 100));
    return int(std::abs((x * 73856093) ^ (z * 19349663) ^ (int64_t(salt) * 83492791)) % kinds);
}

// Points by squares, for "is one of them that near?"
class Points {
public:
    void add(Vec2 p) { _cells[_cell(p.x, p.y)].push_back(p); }
    // It looks into the square of the point and the eight around it. A radius above SIZE could
    // miss points that lie two squares away.
    bool within(Vec2 at, float radius) const {   // no more than a square's size
        for (const float x : {-SIZE, 0.0f, SIZE})
            for (const float y : {-SIZE, 0.0f, SIZE})
                if (const auto here = _cells.find(_cell(at.x + x, at.y + y)); here != _cells.end())
                    for (const Vec2 p : here->second)
                        if (length(p - at) < radius) return true;
        return false;
    }

private:
    static constexpr float SIZE = 8;             // m
    // Adding 4096 keeps both numbers positive, and one row holds 8192 squares, so two squares
    // share a key only beyond about 32 km from the origin.
    static int _cell(float x, float y) { return (int(std::floor(x / SIZE)) + 4096) * 8192 + int(std::floor(y / SIZE)) + 4096; }
    std::unordered_map<int, std::vector<Vec2>> _cells;
};

class Gardener {
public:
    explicit Gardener(World& world) : world(world), dresser(*world.dresser) {
        for (const Vec2 p : world.palm_pts) _palms_at.add(p);
        for (const Layout::Crossing& zebra : world.L.cross) {
            // A crossing is kept as a line along its u, 2.5 m longer at each end, with a distance
            // to keep from it. That also leaves the ground free where people step off it.
            const Vec2 half = unit(zebra.u) * (zebra.w / 2 + 2.5f);
            _crossings.push_back({zebra.p - half, zebra.p + half, zebra.d / 2 + 2.6f});
        }
    }

    // Neighbouring numbers are neighbouring streets. In great steps through the list every district gets its share, and each street
    // has half of its green before any gets the rest.
    void line_streets() {
        constexpr size_t STEP = 89;              // a prime
        const size_t count = world.edges.size();
        // Drawn once and kept for both rounds. With a new beginning in the second round, the
        // stations would shift and no longer fall between those of the first.
        std::vector<float> begins(count);
        for (float& begin : begins) begin = _rng.uniform(0, 3);
        for (const bool rest : {false, true})
            for (size_t k = 0; k < count; ++k) _line(k * STEP % count, begins[k * STEP % count], rest);
        for (const Dresser::Foot& palm : _to_plant) dresser.plant("Palm", palm);     // all at once: each new shape makes the next look round slower
    }

    void put_urns() {
        for (size_t k = 0; k < world.L.stores.size() && _urns < most.urns; k += 3) {
            const Vec2 shop = world.L.stores[k].p;
            const Layout::Door* door = nullptr;
            // The bound is 6 m until a door is found and then the distance of the best so far, so
            // the nearest door wins. A shop without a door that near gets no urns.
            for (const Layout::Door& d : world.L.doors)
                if (length(d.p - shop) < (door ? length(door->p - shop) : 6)) door = &d;
            if (!door) continue;
            const Vec2 out = unit(door->n), aside = right_of(out);
            for (const float side : {-1.0f, 1.0f}) {
                const Dresser::Foot foot{door->p + out * 0.75f + aside * (1.55f * side), _rng.uniform(0, 2 * PI), {0.6f, 0.6f}};
                // The ground 1.5 m further out must not be road, water or house either, so that an
                // urn doesn't stand right at the edge of the walk.
                const Vec2 before = foot.at + out * 1.5f;
                if (_placed.within(foot.at, 1) || world.flag(before.x, before.y) & NOT_HERE || !dresser.room(foot)) continue;
                dresser.plant("greenery:FlowerUrn", foot);
                _placed.add(foot.at);
                ++_urns;
            }
        }
    }

    // The city's own palms grow out of the paving: a raised bed where there is room to pass, else a ring of stones.
    void set_palms() {
        const std::vector<Breakables::Item>& items = Breakables::I->items;
        for (size_t k = 0; k < items.size(); ++k) {
            if (items[k].kind != "Palm" || items[k].broken) continue;
            const Vec3 base = items[k].base;
            const Vec2 at = xz(base);
            // The search round the base finds the palm itself, so only a second item means a
            // neighbour. Palms on sand, near a crossing or within 3 m of something set by this
            // class are left alone.
            if (world.flag(at.x, at.y) & (NOT_HERE | World::F_SAND) || Breakables::I->near(base, 1.1f).size() > 1 || _placed.within(at, 3) || _on_a_crossing(at, 1)) continue;
            if (!_around(at, ROUND * 0.72f, [&](Vec2 p) { return world.is_walkable(p.x, p.y) && !(world.flag(p.x, p.y) & NOT_HERE) && std::abs(_natural(p) - _natural(at)) < LEVEL; })) continue;
            const Dresser::Foot foot{at, _rng.uniform(0, 2 * PI), {ROUND, ROUND}};
            // 0.72 of the bed's width is 1.32 m, just beyond its corners; another 0.45 m has to be
            // clear so that people can pass. On a lawn there is no raised bed, only the ring.
            const bool lawn = world.flag(at.x, at.y) & World::F_GRASS, raised = !lawn && dresser._ped_clear(at.x, at.y, ROUND * 0.72f + 0.45f) && world.road_edge_dist(at.x, at.y) > 1.2f;
            if (raised && _free_rim(foot)) _bed_for_palm(_bed(at), foot);
            else if (dresser._ped_clear(at.x, at.y, 1.15f)) world.batch.add("greenery:PalmRing", {basis(Vec3{0, foot.heading, 0}), base - UP * 0.01f}, most.rings_seen, false), dresser.count("rings round palms", at);
        }
    }

private:
    struct Crossing { Vec2 a, b; float room; };

    // Without taking the paving off, the step at a kerb would look like sloping ground, and the
    // test for level ground would refuse beds beside it.
    float _natural(Vec2 at) const { return world.ground_base(at.x, at.y) - paving_height(at.x, at.y); }        // beds may stand where it rises to a kerb

    static std::string _bed(Vec2 at) { return "greenery:PalmBed" + std::to_string(kind_here(at, 3, 1)); }

    template <class Ask> static bool _around(Vec2 middle, float radius, const Ask& ask) {
        for (int k = 0; k < 8; ++k)
            if (!ask(middle + Vec2{std::cos(float(k) * PI / 4), std::sin(float(k) * PI / 4)} * radius)) return false;
        return true;
    }

    bool _on_a_crossing(Vec2 at, float radius) const {
        const Vec3 p{at.x, 0, at.y};
        return std::any_of(_crossings.begin(), _crossings.end(), [&](const Crossing& c) {
            // The difference in x is a quick rough test that spares most of the distances to the
            // line.
            return std::abs(c.a.x - at.x) < 40 && length(p - closest_on_segment(p, {c.a.x, 0, c.a.y}, {c.b.x, 0, c.b.y})) < c.room + radius;
        });
    }

    void _solid(const std::string& model, const Dresser::Foot& foot, float height, float seen) {
        const Transform at = dresser.on_ground(foot);
        world.batch.add(model, at, seen, false);
        dresser.solid(model, at, {foot.size.x, height, foot.size.y});
        _placed.add(foot.at);
    }

    // All round its edge people could walk.
    bool _on_the_walk(const Dresser::Foot& foot) const {
        const Vec2 x{std::cos(foot.heading), -std::sin(foot.heading)}, z = right_of(x);
        const Vec2 half = foot.size / 2 + Vec2{0.05f, 0.05f};
        for (const float part : {-1.0f, -0.8f, -0.6f, -0.4f, -0.2f, 0.0f, 0.2f, 0.4f, 0.6f, 0.8f, 1.0f})
            for (const float side : {-1.0f, 1.0f})
                for (const Vec2 p : {foot.at + x * (half.x * part) + z * (half.y * side), foot.at + x * (half.x * side) + z * (half.y * part)})
                    if (!world.is_walkable(p.x, p.y) || world.flag(p.x, p.y) & NOT_HERE) return false;
        return true;
    }

    // The palm that stands there keeps its own place; is the rest free?
    bool _free_rim(const Dresser::Foot& foot) const {
        constexpr float RIM = 0.3f;
        const Vec2 x{std::cos(foot.heading), -std::sin(foot.heading)}, z = right_of(x);
        for (const Vec2 side : {x, x * -1, z, z * -1})
            if (dresser.taken({foot.at + side * ((foot.size.x - RIM) / 2), heading_of(side), {foot.size.x, RIM}})) return false;
        return _on_the_walk(foot);
    }

    // Solid to the left and the right of the trunk.
    void _bed_for_palm(const std::string& model, const Dresser::Foot& foot, float scale = 1) {
        const Transform at = dresser.on_ground(foot);
        world.batch.add(model, {scaled(at.basis, {scale, 1, scale}), at.origin}, most.beds_seen, false);
        dresser.count("palm beds", foot.at);
        // With 1.84 m and a hole of 0.62, each half is 0.61 m wide and has its middle at 0.615 m,
        // so it covers 0.31 to 0.92 m and the trunk stays outside both. foot.size must already
        // include scale, which here stretches only the model, and not its height.
        const float half = (foot.size.x - HOLE) / 2;
        for (const float side : {-1.0f, 1.0f}) dresser.solid("halves of palm beds", at * Transform{{}, {side * (HOLE + half) / 2, 0, 0}}, {half, 0.4f, foot.size.y});
        _placed.add(foot.at);
    }

    // Close to the kerb, with the walk free behind it.
    bool _room(const Dresser::Foot& foot, Vec2 behind) const {
        if (_placed.within(foot.at, APART) || _palms_at.within(foot.at, BETWEEN_PALMS)) return false;
        const float r = std::max(foot.size.x, foot.size.y) / 2, edge = world.road_edge_dist(foot.at.x, foot.at.y), ground = _natural(foot.at);
        // The middle has to lie half the bed's depth plus 0.25 to 1.6 m from the road's edge. For
        // a round bed of normal size that is 1.17 to 2.52 m. Nearer it would hang over the kerb,
        // further it would stand in the middle of the walk.
        if (edge < foot.size.y / 2 + 0.25f || edge > foot.size.y / 2 + 1.6f || world.sea_dist(foot.at.x, foot.at.y) < 6) return false;
        for (const float away : {0.5f, 1.0f, 1.5f}) {
            const Vec2 p = foot.at + behind * (foot.size.y / 2 + away);
            if (!world.is_walkable(p.x, p.y) || world.flag(p.x, p.y) & NOT_HERE) return false;
        }
        if (!_around(foot.at, r, [&](Vec2 p) { return std::abs(_natural(p) - ground) <= LEVEL; })) return false;
        const auto stands_near = [&](Vec3 p) { return length(xz(p) - foot.at) < 3.6f + r; };
        if (std::any_of(world.street_furn_pts.begin(), world.street_furn_pts.end(), stands_near)) return false;
        // The tested footprint is 0.1 m larger than the bed, which leaves a narrow gap to whatever
        // stands beside it.
        return _on_the_walk(foot) && !_on_a_crossing(foot.at, r) && dresser.room({foot.at, foot.heading, foot.size + Vec2{0.1f, 0.1f}});
    }

    // Goes along one street in steps of 9 m and serves both kerbs at each station. Odd stations
    // get palms and even ones flowers. Streets that are short, wide or in the treeless district
    // are passed over.
    void _line(size_t number, float begin, bool rest) {
        const Layout::Edge& street = world.edges[number];
        if (street.pts.size() < 2 || street.len < SHORTEST || street.w > WIDEST || world.district_at(street.pts[0].x, street.pts[0].y) == TREELESS) return;
        const float from = world.node_r[size_t(street.a)] + FROM_CROSSINGS, to = street.len - world.node_r[size_t(street.b)] - FROM_CROSSINGS;
        if (to - from < 12) return;
        int station = 0;
        for (float s = from + begin; s <= to; s += EVERY) {
            ++station;
            // Stations go in pairs: the first round takes 1, 2, 5, 6 and the second 3, 4, 7, 8, so
            // each round brings both palms and flowers. The number must rise before anything is
            // skipped, or the rounds would count differently.
            if (std::abs(s - street.len / 2) < MIDDLE || (station + 1) / 2 % 2 == int(rest)) continue;
            size_t k = 1;
            float gone = 0;
            // Finds the piece of the street on which s lies; gone is the length of the pieces
            // before it. It stops at the last piece, so k remains a valid index even if rounding
            // puts s slightly past the end.
            for (; k + 1 < street.pts.size() && gone + length(street.pts[k] - street.pts[k - 1]) < s; ++k) gone += length(street.pts[k] - street.pts[k - 1]);
            const Vec2 way = unit(street.pts[k] - street.pts[k - 1]), at = street.pts[k - 1] + way * (s - gone);
            for (const float side : {1.0f, -1.0f}) {
                const Vec2 out = right_of(way) * side;
                if (station % 2) _palm(at + out * (street.w / 2), out);
                else if ((int(number) + station) % 3 != 2) _flowers(at + out * (street.w / 2), out);
            }
        }
    }

    // A round bed is a large one, where the walk is wide enough.
    void _palm(Vec2 kerb, Vec2 out) {
        if (int(_to_plant.size()) >= most.palms) return;
        const bool square = kind_here(kerb, 4, 7) == 0;
        const float wide = square ? 1.7f : ROUND;
        struct Try { float away, scale; };       // m from the kerb to its middle
        std::vector<Try> tries;
        // The large bed is tried first, at three distances, and the normal one only if it fits
        // nowhere. A square bed has just the normal size, with its middle at 1.2, 1.55 or 1.95 m
        // from the kerb.
        if (!square) tries = {{1.45f, LARGE}, {1.8f, LARGE}, {2.2f, LARGE}};
        for (const float away : {0.35f, 0.7f, 1.1f}) tries.push_back({wide / 2 + away, 1});
        for (const auto& [away, scale] : tries) {
            const Dresser::Foot foot{kerb + out * away, heading_of(out), Vec2{wide, wide} * scale};
            if (!_room(foot, out)) continue;
            _bed_for_palm(square ? "greenery:PalmBedSq" : _bed(foot.at), foot, scale);
            if (square) dresser.count("square palm beds", foot.at);
            _to_plant.push_back({foot.at, _rng.uniform(0, 2 * PI), {}});
            // The palm itself is planted only at the end of line_streets. Until then this entry is
            // what keeps later beds away from it.
            world.palm_pts.push_back(foot.at), _palms_at.add(foot.at);
            return;
        }
    }

    void _flowers(Vec2 kerb, Vec2 out) {
        if (_beds >= most.beds) return;
        for (const float away : {1.0f, 1.35f}) {
            const Dresser::Foot foot{kerb + out * away, heading_of(out), {3.2f, 1.2f}};
            if (!_room(foot, out)) continue;
            _solid("greenery:FlowerBed" + std::to_string(kind_here(foot.at, 2, 3)), foot, 0.32f, most.beds_seen);
            ++_beds;
            return;
        }
    }

    World& world;
    Dresser& dresser;
    // Declared before the members that count against it and bound to one of two constants, so the
    // limits hold for the gardener's whole life.
    const Most& most = Settings::phone_lite() ? LIGHT : ALL;
    std::vector<Crossing> _crossings;
    Points _placed, _palms_at;
    std::vector<Dresser::Foot> _to_plant;
    Random _rng{4242};
    int _beds = 0, _urns = 0;
};

}  // namespace

void street_green::apply(World& world) {
    Gardener gardener(world);
    // The palms that already stand come first, because their beds enter _placed and the new green
    // keeps its distance from them. The urns take what room is left at the doors.
    gardener.set_palms();
    gardener.line_streets();
    gardener.put_urns();
}

// Life on the sand: walks by the water, towers of the lifeguards, nets for volleyball, umbrellas with two loungers, and buoys before the swimmers.
#include "city/world.h"
#include "core/constants.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace {

constexpr float STEP = 13, SHORE = 26, OUT_HERE = 15, RUG = 5;         // m between two places that are looked at
constexpr int TOWERS = 24, NETS = 14, SETS = 260, BUOYS = 90, TOWELS = 600;
constexpr float TOWERS_APART = 150, NETS_APART = 140, SETS_APART = 9, BUOYS_APART = 30, LANTERNS_APART = 21;

// False for an empty list; a point at exactly the given distance is not near.
template <class List> bool near_any(const List& list, Vec2 p, float distance) {
    return std::any_of(list.begin(), list.end(), [&](Vec2 q) { return length(q - p) < distance; });
}

class Beaches {
public:
    explicit Beaches(World& world) : world(world), dresser(*world.dresser) {}

    // The order is a ranking: walks come first, nets keep away from towers, umbrellas from towers,
    // and towels from umbrellas. Swapping two steps changes who finds room, and also the dice,
    // which several steps share.
    void furnish() {
        _each(SHORE, [&](Vec2 p) { _walk_by_the_water(p); });
        // A net is tried just where no tower was put.
        _each(SHORE, [&](Vec2 p) { _tower(p) || _net(p); });
        _each(STEP, [&](Vec2 p) { _set(p); });
        _each(RUG, [&](Vec2 p) { _towel(p); });
        _each(OUT_HERE, [&](Vec2 p) { _buoy(p); });
        _light_promenades();
    }

private:
    template <class Do> void _each(float step, const Do& look) {
        // The grid keeps 10 m from the map's edge. Water is visited as well as sand, because the
        // buoys need it; the other steps test for sand themselves.
        for (float z = World::OZ + 10; z < World::OZ + World::FH - 10; z += step)
            for (float x = World::OX + 10; x < World::OX + World::FW - 10; x += step)
                if (world.flag(x, z) & (World::F_SAND | World::F_WATER)) look({x, z});
    }

    // True where all of the places around are.
    template <class Is> static bool _around(Vec2 p, float away, const Is& is) {
        // Looks at eight points on a circle, 45 degrees apart, and not at what lies inside it.
        for (int k = 0; k < 8; ++k)
            if (!is(p + Vec2{std::cos(float(k) * PI / 4), std::sin(float(k) * PI / 4)} * away)) return false;
        return true;
    }
    bool _sand(Vec2 p, float around) const {
        return world.is_sand(p.x, p.y) && _around(p, around, [&](Vec2 q) { return world.is_sand(q.x, q.y); });
    }

    // People stay there after sunset.
    void _lantern(Vec2 at) {
        // Where there is no room the lantern is silently left out.
        if (const Dresser::Foot foot{at, 0, {0.5f, 0.5f}}; dresser.room(foot)) dresser.lantern(dresser.on_ground(foot).origin);
    }

    // Rows of lanterns stand by the water, on the lawn or the sand, a step off the paving.
    void _light_promenades() {
        constexpr float FINE = 1, OFF = 1.2f, ACROSS = 30;       // m: steps; from the paving; to the shore at most
        std::vector<Vec2> lit;
        // Lamps that stand already count as lit, so that new ones keep 21 m from them too.
        for (const Dresser::Standing& there : dresser.standing())
            if (there.kind == "LampPromenade") lit.push_back(xz(there.at.origin));
        const auto open = [&](Vec2 p) { return world.flag(p.x, p.y) & (World::F_GRASS | World::F_SAND); };
        // The mask takes in four flags and the result must be the walk alone, so paving that is
        // also marked as road, grass or sand does not count.
        const auto paved = [&](Vec2 p) { return (world.flag(p.x, p.y) & (World::F_WALK | World::F_ROAD | World::F_GRASS | World::F_SAND)) == World::F_WALK; };
        // The 40 m at the edge leave the probe, which reaches 30 m further, still 10 m inside the
        // map.
        for (float z = World::OZ + 40; z < World::OZ + World::FH - 40; z += FINE)
            for (float x = World::OX + 40; x < World::OX + World::FW - 40; x += FINE) {
                const Vec2 p{x, z};
                if (!open(p)) continue;
                // Tries four directions for the shore: the paving has to lie behind the point, at
                // 1.2 and 3.2 m, and sand or water 30 m ahead.
                for (const Vec2 sea : {Vec2{1, 0}, Vec2{-1, 0}, Vec2{0, 1}, Vec2{0, -1}}) {
                    const Vec2 beach = p + sea * ACROSS;
                    if (!paved(p - sea * OFF) || !paved(p - sea * (OFF + 2)) || !(world.flag(beach.x, beach.y) & (World::F_SAND | World::F_WATER))) continue;
                    // Neither test depends on the direction, so the remaining ones need not be
                    // tried.
                    if (near_any(lit, p, LANTERNS_APART) || !dresser.room({p, 0, {0.5f, 0.5f}})) break;
                    _lantern(p);
                    lit.push_back(p);
                    break;
                }
            }
    }

    // Near water weighs more; zero where there is none.
    Vec2 _sea_dir(Vec2 p) const {
        Vec2 sum;
        // Twelve rays with four probes each. Water at 12 m adds 1/12 and at 60 m 1/60, a fifth of
        // that. The sum is not of length 1; callers take its heading or compare it with zero.
        for (int k = 0; k < 12; ++k) {
            const Vec2 way{std::cos(float(k) * PI / 6), std::sin(float(k) * PI / 6)};
            for (const float away : {12.0f, 24.0f, 40.0f, 60.0f})
                if (const Vec2 q = p + way * away; world.is_water(q.x, q.y)) sum += way / away;
        }
        return sum;
    }
    // The way to the nearest water, as long as it is far; zero where there is none.
    Vec2 _to_water(Vec2 p) const {
        // Circles grow by 1 m up to 27 m, so the first hit is the nearest to within a step and the
        // 15 degrees between rays. Callers use the length as the distance.
        for (float far = 1; far < 28; ++far)
            for (int k = 0; k < 24; ++k) {
                const Vec2 way{std::cos(float(k) * PI / 12), std::sin(float(k) * PI / 12)};
                if (world.is_water(p.x + way.x * far, p.y + way.y * far)) return way * far;
            }
        return {};
    }

    // People stroll where the waves run out.
    void _walk_by_the_water(Vec2 seed) {
        constexpr float DRY = 11, STRIDE = 5, APART = 24;         // m: from the water; between two points; between two walks
        constexpr size_t LONG = 60, SHORT = 10;      // points
        // Moves a point along the line to the water until it is 11 m away from it, or 12.5 or 14 m
        // if that spot is taken. From 20 m it goes 9 m forward, from 4 m it goes 7 m back. With a
        // previous point given, the strip between the two has to be free as well.
        const auto at_the_water = [&](Vec2 p, std::optional<Vec2> from) -> std::optional<Vec2> {
            const Vec2 sea = _to_water(p);
            if (sea == Vec2{}) return std::nullopt;
            for (const float drier : {0.0f, 1.5f, 3.0f}) {
                const Vec2 q = p + unit(sea) * (length(sea) - DRY - drier), way = q - from.value_or(q);
                // The strip is centred halfway and 0.8 m longer at both ends; for a first point it
                // shrinks to a square of 1.6 m.
                if (_sand(q, 1.5f) && world.is_walkable(q.x, q.y) && dresser.room({q - way * 0.5f, heading_of(way), {1.6f, length(way) + 1.6f}})) return q;
            }
            return std::nullopt;
        };
        const auto first = at_the_water(seed, {});
        if (!first || near_any(_strolls, *first, APART)) return;
        std::vector<Vec2> line{*first};
        // Grows the line at its back, turns it round and grows the other end. The second turn
        // restores the first direction.
        for (int end = 0; end < 2; ++end, std::reverse(line.begin(), line.end())) {
            const Vec2 sea = unit(_to_water(line.back()));
            Vec2 on = line.size() > 1 ? unit(line.back() - line[line.size() - 2]) : right_of(sea);
            // If the first pass added nothing there is no direction to go on with, so the second
            // starts to the left instead of the right.
            if (end == 1 && line.size() == 1) on = left_of(sea);
            // 30 points after the first pass, 60 after the second.
            while (line.size() < LONG * size_t(end + 1) / 2) {
                const auto next = at_the_water(line.back() + on * STRIDE, line.back());
                // Ends the line at a leap of over 10 m, near another walk, or where it comes
                // within 2.5 m of itself, as it would after circling an island.
                if (!next || length(*next - line.back()) > 2 * STRIDE || near_any(_strolls, *next, APART) || near_any(line, *next, STRIDE / 2)) break;
                // Follows the way really taken, so the line bends with the shore.
                on = unit(*next - line.back());
                line.push_back(*next);
            }
        }
        if (line.size() < SHORT) return;
        // Stored before the way back is added, since that would only repeat the same places.
        _strolls.insert(_strolls.end(), line.begin(), line.end());
        // Points 0 1 2 3 become 0 1 2 3 2 1. Neither end is doubled, so the path can be walked as
        // a loop.
        for (size_t k = line.size() - 1; k-- > 1;) line.push_back(line[k]);       // there and back
        dresser.open_walk(line);
        dresser.count("walks by the water", line.front());
        // The line is moved away here, so its other uses have to come before.
        world.ped_paths.push_back(std::move(line));
    }

    bool _tower(Vec2 p) {
        const Vec2 sea = _sea_dir(p);
        const Dresser::Foot foot{p, heading_of(sea), {2.8f, 2.8f}};
        // Sea of zero also means that the heading above is worthless, and the test has to come
        // before anything is placed.
        if (_towers.size() >= TOWERS || sea == Vec2{} || !_sand(p, 4) || near_any(_towers, p, TOWERS_APART) || !dresser.room(foot)) return false;
        const Transform at = dresser.on_ground(foot);
        world.batch.add("LifeguardTower", at, 520);
        dresser.solid("lifeguard towers", at, {2.8f, 2.6f, 2.8f}, 1.9f);     // one walks below
        _towers.push_back(p);
        // Five metres to either side and one metre back from the water.
        for (const float side : {-5.0f, 5.0f}) _lantern({(at * Vec3{side, 0, -1}).x, (at * Vec3{side, 0, -1}).z});
        world.lg_pts.push_back(at.origin);
        // Keeps the tower nearest to the start: the first one is entered as it is, later ones
        // replace it if they are closer.
        auto& shown = world.r9_pts.try_emplace("lifeguard", at.origin, at.basis.z).first->second;
        if (length(at.origin - world.start_pos) < length(shown.first - world.start_pos)) shown = {at.origin, at.basis.z};
        return true;
    }

    bool _net(Vec2 p) {
        const Vec2 sea = _sea_dir(p);
        const Dresser::Foot court{p, heading_of(sea), {10, 12}};
        // Sand is checked at 9 m because the court's corners are 7.8 m from its middle.
        if (_nets.size() >= NETS || sea == Vec2{} || !_sand(p, 9) || near_any(_nets, p, NETS_APART) || near_any(_towers, p, 25) || !dresser.room(court)) return false;
        const Transform at = dresser.on_ground({p, court.heading, {9.7f, 0.1f}});
        world.batch.add_mesh("CD_net", _net_mesh, at, 220);
        // The posts alone are solid, not the strings between them.
        for (const float post : {-4.8f, 4.8f}) dresser.solid("posts of nets", {at.basis, at * Vec3{post, 0, 0}}, {0.1f, 2.5f, 0.1f});
        dresser.count("nets", p);
        for (const float side : {-6.0f, 6.0f}) _lantern({(at * Vec3{side, 0, 0}).x, (at * Vec3{side, 0, 0}).z});
        // With so little that is solid, the 10 by 12 m court has to be reserved explicitly.
        dresser.keep_free(court);
        _nets.push_back(p);
        return true;
    }

    // They break, as those of the city's plan do.
    void _set(Vec2 p) {
        const Vec2 sea = _sea_dir(p);
        const float heading = heading_of(sea);
        // The dice come last in the test and are thrown just where a set is possible; reordering
        // the conditions would change the later throws.
        if (_sets.size() >= SETS || sea == Vec2{} || !_sand(p, 3.5f) || _rng.uniform() > 0.7f) return;
        p += Vec2{_rng.uniform(-3, 3), _rng.uniform(-3, 3)};
        // Turns a place in the set, x to the side and z towards the water, into one in the city.
        const auto spot = [&](float x, float z, float turn, Vec2 size) {
            return Dresser::Foot{p + Vec2{std::cos(heading), -std::sin(heading)} * x + Vec2{std::sin(heading), std::cos(heading)} * z, heading + turn, size};
        };
        // Room is asked for once, for the whole set; its three parts then go in without a size of
        // their own.
        if (near_any(_sets, p, SETS_APART) || near_any(_towers, p, 10) || !dresser.room({p, heading, {2.8f, 2.4f}})) return;
        dresser.plant("BeachUmbrella" + std::to_string(_rng.whole(0, 2)), spot(0, 0, 0, {}));
        for (const float x : {-0.85f, 0.85f}) dresser.plant("Lounger", spot(x, -0.4f, PI + _rng.uniform(-0.12f, 0.12f), {}));
        _sets.push_back(p);
    }

    // Whoever is in the water has left a towel, and a bag or a cool box on it.
    void _towel(Vec2 p) {
        // Place, kind and turn are drawn before the tests, so refusing a towel for lack of sand or
        // room does not shift the throws after it.
        p += Vec2{_rng.uniform(-2, 2), _rng.uniform(-2, 2)};
        const int kind = _rng.whole(0, int(std::size(_towel_meshes)) - 1);
        const Dresser::Foot foot{p, _rng.uniform(0, 2 * PI), {1, 2}};
        if (int(_towels.size()) >= TOWELS || _rng.uniform() > 0.23f || !_sand(p, 2.5f) || near_any(_towels, p, 4) || near_any(_sets, p, 3) || dresser.why_not(foot)) return;
        world.batch.add_mesh("CD_towel" + std::to_string(kind), _towel_meshes[kind], dresser.on_ground(foot), 110, false);
        dresser.count("towels", p);
        _towels.push_back(p);
    }
    std::shared_ptr<Mesh> _towel_mesh(Color cloth, Color stripe, bool bag) const {
        std::vector<Dresser::Piece> all{{{0, 0.012f, 0}, {0.95f, 0.024f, 1.85f}, cloth}};
        // The stripes stand 2 mm above the cloth and beyond its edges, so that they do not
        // flicker.
        for (const float z : {-0.7f, -0.35f, 0.0f, 0.35f, 0.7f}) all.push_back({{0, 0.013f, z}, {0.954f, 0.026f, 0.14f}, stripe});
        if (bag) all.insert(all.end(), {{{0.2f, 0.16f, 0.66f}, {0.38f, 0.26f, 0.2f}, stripe}, {{0.2f, 0.33f, 0.66f}, {0.3f, 0.1f, 0.04f}, stripe * 0.7f}, {{-0.22f, 0.06f, 0.7f}, {0.1f, 0.04f, 0.26f}, stripe * 0.8f}});
        else all.insert(all.end(), {{{0.68f, 0.16f, 0.5f}, {0.3f, 0.3f, 0.46f}, cloth}, {{0.68f, 0.34f, 0.5f}, {0.33f, 0.07f, 0.49f}, {0.93f, 0.93f, 0.9f}}});
        return dresser.boxes(all);
    }

    void _buoy(Vec2 p) {
        const auto water = [&](Vec2 q) { return world.is_water(q.x, q.y); };
        if (_buoys.size() >= BUOYS || !water(p) || near_any(_buoys, p, BUOYS_APART)) return;
        // At least one of the eight points at 32 m has to be sand, while the three circles below
        // have to be water: near a beach, but clear of it.
        if (_around(p, 32, [&](Vec2 q) { return !world.is_sand(q.x, q.y); })) return;        // no beach near
        for (const float away : {6.0f, 12.0f, 17.0f})
            if (!_around(p, away, water)) return;
        // The height comes from the level of the sea, not from the ground below.
        world.batch.add_mesh("CD_buoy", _buoy_mesh, {basis(Vec3{0, _rng.uniform(0, 2 * PI), 0}), {p.x, C::SEA_Y - 0.12f, p.y}}, 260, false);
        dresser.count("buoys", p);
        _buoys.push_back(p);
    }

    std::vector<Dresser::Piece> _net_pieces() const {
        constexpr Color POST{0.7f, 0.7f, 0.68f}, BAND{0.92f, 0.92f, 0.88f}, STRING{0.25f, 0.25f, 0.25f};
        std::vector<Dresser::Piece> all{{{4.8f, 1.25f, 0}, {0.1f, 2.5f, 0.1f}, POST}, {{-4.8f, 1.25f, 0}, {0.1f, 2.5f, 0.1f}, POST},
                                        {{0, 2.38f, 0}, {9.4f, 0.07f, 0.02f}, BAND}, {{0, 1.48f, 0}, {9.4f, 0.03f, 0.02f}, BAND}};
        // Uprights from -4.5 to 4.5 m, filling the gap between the bands at 1.48 and 2.38 m.
        for (int k = 0; k < 16; ++k) all.push_back({{-4.5f + 0.6f * float(k), 1.93f, 0}, {0.02f, 0.9f, 0.015f}, STRING});
        for (int k = 0; k < 4; ++k) all.push_back({{0, 1.63f + 0.18f * float(k), 0}, {9.4f, 0.015f, 0.015f}, STRING});
        return all;
    }

    // A barrel with a white collar and a mast.
    std::shared_ptr<Mesh> _buoy_form() const {
        constexpr Color RED{0.9f, 0.22f, 0.12f}, WHITE{0.95f, 0.95f, 0.92f}, IRON{0.3f, 0.3f, 0.3f};
        // The mast's surface takes in the tubes, so the buoy remains one surface with colours at
        // its corners.
        Surface all = dresser.boxes({{{0, 0.95f, 0}, {0.06f, 0.5f, 0.06f}, IRON}})->surfaces()[0];
        const auto tube = [&](float y, float top, float bottom, float high, Color color) {
            join(all, Mesh::tube(top, bottom, high, 16)->surfaces()[0], {{}, {0, y, 0}}, color);
        };
        tube(-0.1f, 0.3f, 0.24f, 0.2f, RED), tube(0.2f, 0.3f, 0.3f, 0.4f, RED), tube(0.45f, 0.2f, 0.3f, 0.1f, RED);
        tube(0.6f, 0.13f, 0.2f, 0.25f, WHITE);
        return std::make_shared<Mesh>(std::vector<Surface>{std::move(all)});
    }

    World& world;
    Dresser& dresser;
    // A fixed seed: the same city gets the same beaches as long as the order of throws stays.
    Random _rng{1212};
    // Places already taken, for distances and limits; a stroll adds its points one way.
    std::vector<Vec2> _strolls, _towers, _nets, _sets, _towels, _buoys;
    // The meshes are made while the object is being built, by methods that use dresser, so they
    // have to stay below it.
    const std::shared_ptr<Mesh> _net_mesh = dresser.boxes(_net_pieces());
    const std::shared_ptr<Mesh> _towel_meshes[4] = {_towel_mesh({0.93f, 0.32f, 0.42f}, {0.95f, 0.93f, 0.88f}, true), _towel_mesh({0.15f, 0.58f, 0.66f}, {0.96f, 0.80f, 0.30f}, false),
                                                    _towel_mesh({0.95f, 0.90f, 0.80f}, {0.20f, 0.36f, 0.66f}, true), _towel_mesh({0.96f, 0.62f, 0.22f}, {0.70f, 0.16f, 0.40f}, false)};
    const std::shared_ptr<Mesh> _buoy_mesh = _buoy_form();
};

}  // namespace

void beaches::apply(World& world) { Beaches(world).furnish(); }

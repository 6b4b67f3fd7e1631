// What nobody shows his guests: graffiti and dumpsters at the blank backs and sides of houses.
#include "city/world.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include "platform/assets.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// Upper limits for the whole city. Paint on dumpsters does not count towards the first number.
constexpr int GRAFFITI = 180, DUMPSTERS = 130;
// Compared with Side::half, so a wall has to be at least 4.4 m long.
constexpr float SHORTEST = 2.2f;                 // m: half a wall
// A side 10 m long needs one block that covers at least 7 m of it.
constexpr float FULL = 0.7f;                     // of a side that one block covers
constexpr float PIECE = 128, SEEN = 110;         // m: of graffiti in one draw; from where they can't be read

constexpr float LOW = 0.35f;                     // m above the ground: the paint's lower edge
// Tried from the front, so the widest has to come first; a gate gets the first size.
constexpr float SIZES[] = {3.4f, 2.4f, 1.6f};    // m wide, and half as high
constexpr const char* GUARDED = "Fort Sandpiper Air Base";
// Floats, because they are compared with what the mesh's corners carry, give or take half a layer.
constexpr float PLAIN_WALLS[] = {0, 1, 5, 12, 14, 6};        // layers of assets/tex/walls: stucco, concrete, wood, sheets, brick, paint

// The middle lies on the outline, out and along are unit vectors at right angles, and half is half
// the length. A half of 0 marks a side to be passed over.
struct Side { Vec2 middle, out, along; float half; };        // in the model: x, z

// What one sees of a wall's foot: a triangle's place along it and up, and whether that is nothing but wall.
struct Patch { float from, to, low, high; bool plain; };

// Brings the corners of each triangle into the wall's own axes and keeps the box around them. A
// box is larger than a slanting triangle, so a spot can be refused for something that merely comes
// close.
std::vector<Patch> foot_of(const Mesh& house, const Side& side) {
    constexpr float FLUSH = 0.05f, IN_FRONT = 0.6f, HEAD = 3;        // m
    std::vector<Patch> all;
    for (const Surface& surface : house.surfaces())
        for (size_t k = 0; k + 2 < surface.indices.size(); k += 3) {
            // Starts at the opposite extremes, so that the first corner sets all six bounds.
            Vec3 least{1e9f, 1e9f, 1e9f}, most = -least;             // along the wall, up, out of it
            for (size_t n = 0; n < 3; ++n) {
                const Vec3 p = surface.points[surface.indices[k + n]];
                const Vec2 from = xz(p) - side.middle;
                const Vec3 at{dot(from, side.along), p.y, dot(from, side.out)};
                least = {std::min(least.x, at.x), std::min(least.y, at.y), std::min(least.z, at.z)};
                most = {std::max(most.x, at.x), std::max(most.y, at.y), std::max(most.z, at.z)};
            }
            // What stays reaches below 3 m, is not wholly behind the wall and begins within 0.6 m
            // of it. A pot 0.4 m in front is kept and forbids paint there; a thing 2 m away is
            // ignored.
            if (least.y > HEAD || most.z < -FLUSH || least.z > IN_FRONT) continue;
            // The first corner's layer stands for the whole triangle. Without custom data it is
            // -1, a whole step from the nearest plain layer, 0, and so matches none.
            const float layer = surface.custom.empty() ? -1 : surface.custom[surface.indices[k]].x;
            const bool plain = std::any_of(std::begin(PLAIN_WALLS), std::end(PLAIN_WALLS), [&](float l) { return std::abs(l - layer) < 0.5f; });
            all.push_back({least.x, most.x, least.y, most.y, plain && least.z >= -FLUSH && most.z <= FLUSH});
        }
    return all;
}

// No window, door, picture or flower pot.
bool blank(const std::vector<Patch>& wall, float aside, float half, float low, float high) {
    // Stays false where nothing overlaps, so a gap in the mesh is not taken for a blank wall.
    bool any = false;
    for (const Patch& p : wall) {
        // Boxes that just touch the spot still count as overlapping.
        if (p.from > aside + half || p.to < aside - half || p.low > high || p.high < low) continue;
        if (!p.plain) return false;
        any = true;
    }
    return any;
}

// Where a hall's roller gates are: its walls are put together from pieces, and facade.glsl draws lots in the same way.
std::vector<float> gates_of(const Mesh& house, Vec3 place, const Side& side) {
    constexpr float PIECED = 15, HALLS = 34, GATE = 2;
    // The remainder by 97, as a whole number from 0 to 96; floor keeps it positive for places with
    // negative coordinates. A house at x 10, z 20 gives 183.005, less 97 is 86.005, so 86. It has
    // to stay in step with the shader, or paint lands beside the gates.
    const float from_place = place.x * 3.7f + place.z * 7.3f + 0.005f, more = std::floor(from_place - 97 * std::floor(from_place / 97));
    std::vector<float> all;
    for (const Surface& surface : house.surfaces())
        for (size_t k = 0; k + 2 < surface.indices.size() && !surface.custom.empty(); k += 3) {
            const size_t a = surface.indices[k], b = surface.indices[k + 1], c = surface.indices[k + 2];
            const Vec4 look = surface.custom[a];
            if (look.x != PIECED || look.w != HALLS) continue;
            const auto along = [&](size_t n) { return dot(xz(surface.points[n]) - side.middle, side.along); };
            const auto out = [&](size_t n) { return dot(xz(surface.points[n]) - side.middle, side.out); };
            // All three corners have to lie in this side's plane; the hall's other walls drop out
            // here.
            if (std::max({std::abs(out(a)), std::abs(out(b)), std::abs(out(c))}) > 0.05f) continue;
            // Looks for a corner that is at least half a piece away from a in u, since two corners
            // may stand one above the other.
            const size_t other = std::abs(surface.uv[b].x - surface.uv[a].x) > 0.5f ? b : c;
            const float u = surface.uv[a].x, pieces = surface.uv[other].x - u;
            if (std::abs(pieces) < 0.5f) continue;
            // With u from 0 to 3 this visits pieces 0, 1 and 2. The hundredths keep rounding from
            // adding or losing one at the ends, and min and max let u run either way.
            for (float piece = std::floor(std::min(u, u + pieces) + 0.01f); piece < std::max(u, u + pieces) - 0.01f; ++piece) {
                const float lot = piece * 0.618f + (look.y + more) * 0.237f + 0.0005f;
                // The lot's fraction falls into quarters, and a gate is the third. With look.y 0
                // and more 86, piece 2 gives 21.6185, then 0.6185 * 4 = 2.47, so a gate, at 2.5 /
                // 3 of the way from a to the other corner. Two triangles of one piece may both
                // report it, which does no harm as the caller picks by index.
                if (std::floor((lot - std::floor(lot)) * 4) == GATE) all.push_back(lerp(along(a), along(other), (piece + 0.5f - u) / pieces));
            }
        }
    return all;
}

class Alleys {
public:
    explicit Alleys(World& world) : world(world), dresser(*world.dresser) {}

    // Three steps in a fixed order: find the meshes by name, go round the houses, then show the
    // paint that was gathered on the way. The limits are used up in the order that mixed() gives.
    void furnish() {
        for (const Node* cell : world.children())
            if (cell->name.starts_with("Houses_"))
                for (const Node* house : cell->children())
                    if (const auto* visual = dynamic_cast<const Visual*>(house)) _models[house->name] = visual->mesh.get();
        for (const int idx : Dresser::mixed(int(world.buildings.size()))) {
            const World::Building& house = world.buildings[size_t(idx)];
            const auto blocks = world._bld_col.find(house.model);
            // Without blocks there is no outline to find walls on, so the house is left out.
            if (blocks == world._bld_col.end()) continue;
            const std::vector<Side> sides = _walls(blocks->second);
            for (int side = 0; side < int(sides.size()); ++side) _wall(house, sides[size_t(side)], idx, side);
        }
        const auto paint = std::make_shared<Material>();
        paint->name = "graffiti";
        paint->picture = load_texture("assets/tex/city/graffiti.png");
        paint->way = Material::CUT;
        paint->cut_at = 0.45f;
        paint->rough = 0.8f;
        // Has to come last: by now _paint holds the tiles of walls and dumpsters alike.
        world._show_pieces("Graffiti", &world, _paint, paint, PIECE, SEEN);
    }

private:
    // The four sides of the outline; half 0 where no single block is the wall.
    static std::vector<Side> _walls(const std::vector<std::array<float, 6>>& blocks) {
        Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
        for (const auto& [x, z, w, d, from, to] : blocks) {
            // Upper parts do not shape the outline. If no block starts at the ground, none can
            // pass the test below either, and the four sides end with half 0.
            if (from > 0) continue;
            low = {std::min(low.x, x - w / 2), std::min(low.y, z - d / 2)};
            high = {std::max(high.x, x + w / 2), std::max(high.y, z + d / 2)};
        }
        const Vec2 middle = (low + high) * 0.5f, half = (high - low) * 0.5f;
        std::vector<Side> sides{{{high.x, middle.y}, {1, 0}, {0, 1}, half.y}, {{low.x, middle.y}, {-1, 0}, {0, -1}, half.y},
                                {{middle.x, high.y}, {0, 1}, {-1, 0}, half.x}, {{middle.x, low.y}, {0, -1}, {1, 0}, half.x}};
        for (Side& side : sides) {
            const bool whole = std::any_of(blocks.begin(), blocks.end(), [&](const std::array<float, 6>& b) {
                const Vec2 at{b[0], b[1]}, size{b[2], b[3]};
                // How far the block reaches in the side's direction. With x -3 and width 4, seen
                // along {-1, 0}, that is 3 + 2 = 5, which matches a side whose middle is at x -5.
                const float edge = dot(at, side.out) + std::abs(dot(size, side.out)) / 2;
                return b[4] <= 0 && std::abs(edge - dot(side.middle, side.out)) < 0.05f && std::abs(dot(size, side.along)) >= 2 * FULL * side.half;
            });
            if (!whole) side.half = 0;
        }
        return sides;
    }

    // Refuses walls that can be seen from a street or touch a neighbour, then tries paint and a
    // dumpster independently, so a wall may get both, one or neither.
    void _wall(const World::Building& house, const Side& wall, int idx, int number) {
        if (wall.half < SHORTEST) return;
        // Turns a direction from the model's plan into the city's; the origin is added separately.
        const auto plan = [&](Vec2 way) {
            const Vec3 turned = house.xf.basis * Vec3{way.x, 0, way.y};
            return xz(turned);
        };
        const Vec2 middle = Vec2{house.x, house.z} + plan(wall.middle), out = plan(wall.out), along = plan(wall.along);
        const auto at = [&](float away) { return middle + out * away; };
        // A road within these three probes makes it a front. Water does so at 2 and 6 m, but is
        // allowed at 10 m.
        for (const float away : {2.0f, 6.0f, 10.0f})
            if (const Vec2 p = at(away); world.is_road(p.x, p.y) || (away < 10 && world.is_water(p.x, p.y))) return;
        // Another building so close leaves no room to stand before the wall.
        for (const float away : {1.2f, 3.0f, 5.0f})
            if (world._bld_hit(at(away))) return;
        const Vec2 foot = at(1);
        // On a slope the soil may lie above the model's floor, and paint has to start above
        // whichever is higher.
        const float ground = std::max(world.ground_base(foot.x, foot.y), house.xf.origin.y);
        if (_graffiti < GRAFFITI && world.L.lots[size_t(house.lot)].dist != GUARDED) _spray(house, wall, (idx * 3 + number) % 8, ground);
        // The box is 1.2 m deep, so 0.45 m stays free behind it. It moves aside from the middle by
        // 2.5 m at most, or by 1.5 m on a wall with half 3.
        const Dresser::Foot box{at(1.05f) + along * std::min(2.5f, wall.half / 2), heading_of(out), {1.9f, 1.2f}};
        // The sum picks one of a house's four sides: for house 6 it is side 1, as 7 % 4 = 3.
        if (int(_boxes.size()) >= DUMPSTERS || (idx + number) % 4 != 3 || !dresser.room(box)) return;
        if (std::any_of(_boxes.begin(), _boxes.end(), [&](Vec2 other) { return length(other - box.at) < 25; })) return;
        const Transform place = dresser.on_ground(box);
        world.batch.add_mesh("CD_dumpster", _dumpster, place, 140);
        dresser.solid("dumpsters", place, {1.9f, 1.35f, 1.2f});
        _boxes.push_back(box.at);
        // The new box is already counted, so the second, fourth and so on are painted.
        if (_boxes.size() % 2 || world.L.lots[size_t(house.lot)].dist == GUARDED) return;
        // The body's front is at 0.575 m, so the paint floats 1 cm before it. It reaches from 0.21
        // to 0.91 m, just up to the bar across the front.
        _tile(int(_boxes.size() / 2) % 8, place * Vec3{0, 0.56f, 0.585f}, place.basis.z, 1.4f, 0.7f);
        dresser.count("graffiti", box.at);
    }

    // On a gate, or where the wall is blank, from its middle outwards.
    void _spray(const World::Building& house, const Side& wall, int tile, float ground) {
        const auto model = _models.find(house.model);
        if (model == _models.end()) return;
        // From the city's height to the model's: with the origin at 4 m and the ground at 4.3 m,
        // paint starts at 0.65 m.
        const float low = ground - house.xf.origin.y + LOW;
        const auto paint = [&](float aside, float wide) {
            // 3 cm off the wall, so that the two surfaces do not flicker through each other.
            const Vec2 at = wall.middle + wall.along * aside + wall.out * 0.03f;
            const Vec3 place = house.xf * Vec3{at.x, low + wide / 4, at.y};
            _tile(tile, place, house.xf.basis * Vec3{wall.out.x, 0, wall.out.y}, wide, wide / 2);
            dresser.count("graffiti", xz(place));
            ++_graffiti;
        };
        if (const std::vector<float> gates = gates_of(*model->second, house.xf.origin, wall); !gates.empty()) {
            // A third of the tiles are sprayed on a gate. The return below holds for the others
            // too, so a side with gates gets nothing between them.
            if (tile % 3 == 0) paint(gates[size_t(tile) % gates.size()], SIZES[0]);
            return;
        }
        const std::vector<Patch> foot = foot_of(*model->second, wall);
        // Size goes before place: a large piece far from the middle wins over a small one in it.
        // On a wall with half 3 the widest is tried at 0, 0.6 and 1.2 m to both sides.
        for (const float wide : SIZES)
            for (float away = 0; away <= wall.half - wide / 2; away += 0.6f)
                for (const float aside : {away, -away})
                    if (blank(foot, aside, wide / 2, low, low + wide / 2)) return paint(aside, wide);
    }

    // One of the picture's four by two.
    void _tile(int tile, Vec3 middle, Vec3 out, float wide, float high) {
        // For someone facing the wall x points to the right. Out has to be level and of length 1,
        // or the tile is distorted.
        const Vec3 x = cross(UP, out) * (wide / 2), y = UP * (high / 2);
        const size_t first = _paint.points.size();
        World::_quad(_paint, middle - x - y, middle + x - y, middle + x + y, middle - x + y, out);
        // The corners are told apart by where they lie, not by the order in which _quad adds them.
        // Tile 5 is in column 1, row 1, so u runs from 0.25 to 0.5 and v from 0.5 at the top to 1.
        for (size_t k = first; k < _paint.points.size(); ++k) {
            const Vec3 from = _paint.points[k] - middle;
            _paint.uv[k] = {(float(tile % 4) + (dot(from, x) > 0 ? 1.0f : 0.0f)) / 4, (float(tile / 4) + (from.y > 0 ? 0.0f : 1.0f)) / 2};
        }
    }

    World& world;
    Dresser& dresser;
    Surface _paint;
    int _graffiti = 0;
    std::map<std::string, const Mesh*> _models;  // of houses, as they are seen from near
    // Used for the distance between dumpsters, their limit and the choice of every second one for
    // paint.
    std::vector<Vec2> _boxes;
    const Color _green{0.16f, 0.38f, 0.22f}, _dark{0.16f, 0.17f, 0.18f};
    // Built from dresser and the two colours, so it has to be declared after them.
    const std::shared_ptr<Mesh> _dumpster = dresser.boxes({{{0, 0.72f, 0}, {1.85f, 1.1f, 1.15f}, _green}, {{0, 1.31f, -0.02f}, {1.9f, 0.08f, 1.2f}, _green * 0.7f},
                                                           {{0, 0.95f, 0.6f}, {1.7f, 0.08f, 0.06f}, _green * 0.8f}, {{0.75f, 0.09f, 0.4f}, {0.12f, 0.18f, 0.12f}, _dark},
                                                           {{-0.75f, 0.09f, 0.4f}, {0.12f, 0.18f, 0.12f}, _dark}, {{0.75f, 0.09f, -0.4f}, {0.12f, 0.18f, 0.12f}, _dark},
                                                           {{-0.75f, 0.09f, -0.4f}, {0.12f, 0.18f, 0.12f}, _dark}});
};

}  // namespace

void alleys::apply(World& world) { Alleys(world).furnish(); }

// Jump ramps: planks that bend upwards, with arrows of neon paint and a striped edge. ground_base() knows their height, so
// deck and ground agree.
#include "dressing/passes.h"

#include "city/world.h"
#include "core/mats.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr int STEPS = 12;                        // along a ramp
// Each arrow reaches 0.12 of the run to either side of these, so they cover 0.08 to 0.32, 0.33 to
// 0.57 and 0.58 to 0.82 and do not touch.
constexpr float ARROWS[] = {0.2f, 0.45f, 0.7f};  // where they lie, as parts of the run
constexpr int STRIPES = 9;

// One ramp's own coordinates: u runs from 0 at the low end to 1 at the high edge. It holds
// references, so it must not outlive the world or the plan. Despite its name, foot is the ground
// under the middle of the run, where u is 0.5.
struct Ramp {
    const World& world;
    const Layout::Ramp& it;
    Vec3 d{it.d.x, 0, it.d.y}, side{-it.d.y, 0, it.d.x}, foot{it.p.x, world.terrain_h(it.p.x, it.p.y), it.p.y};

    // A point at that part of the run, so far to the right, on the deck and a little above it.
    Vec3 at(float u, float across, float above = 0) const {
        Vec3 p = foot + d * ((u - 0.5f) * it.len) + side * across;
        // The ground is asked for again at each point, so the deck follows a slope lengthwise and
        // crosswise instead of standing on one level.
        p.y = world.terrain_h(p.x, p.z) + it.h * World::ramp_curve(u) + above;
        return p;
    }
    // A little under the ground, so that no slit shows beneath the walls.
    Vec3 below(float u, float across) const {
        Vec3 p = at(u, across);
        p.y = world.terrain_h(p.x, p.z) - 0.05f;
        return p;
    }
};

// Gathers the faces of all ramps in one surface per material, which the caller shows once at the
// end. The solids are handed to the world ramp by ramp.
class Carpenter {
public:
    Surface deck, sides, wood, arrows, yellow, black, white;

    void build(World& world, const Layout::Ramp& plan) {
        const Ramp ramp{world, plan};
        const float half = plan.wid / 2;
        std::vector<Vec3> solid;
        for (int k = 0; k < STEPS; ++k) {
            const float u = float(k) / STEPS, next = float(k + 1) / STEPS;
            const float sunk = k ? 0 : -0.02f;                     // so that the deck begins flush
            const Vec3 l0 = ramp.at(u, -half, sunk), r0 = ramp.at(u, half, sunk), l1 = ramp.at(next, -half), r1 = ramp.at(next, half);
            _face(ramp, deck, solid, l0, r0, r1, l1, UP);
            _face(ramp, sides, solid, ramp.below(u, -half), l0, l1, ramp.below(next, -half), -ramp.side);
            _face(ramp, sides, solid, ramp.below(u, half), r0, r1, ramp.below(next, half), ramp.side);
        }
        // The wall under the high edge. The low end needs none, as the deck starts at the ground.
        _face(ramp, sides, solid, ramp.below(1, -half), ramp.below(1, half), ramp.at(1, half), ramp.at(1, -half), ramp.d);
        _frame(ramp, half);
        // The solid is placed at foot, so its corners have to be relative to that point. Deck,
        // sides and back wall are in it; frame and paint are drawn without being solid.
        for (Vec3& corner : solid) corner -= ramp.foot;
        world._stand("Ramp", Solid::mesh(std::move(solid), true), {{}, ramp.foot});
        _paint(ramp, half);
    }

private:
    // Corners go round the face in order. The first three give the normal, which is flipped if it
    // looks away from want, so callers need not mind the winding.
    void _face(const Ramp& ramp, Surface& into, std::vector<Vec3>& solid, Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 want) {
        Vec3 normal = unit(cross(b - a, c - a));
        if (dot(normal, want) < 0) normal = -normal;
        const size_t first = into.points.size();
        World::_quad(into, a, b, c, d, normal);
        for (size_t k = first; k < into.points.size(); ++k) {
            const Vec3 p = into.points[k] - ramp.foot;
            // Replaces the texture coordinates that _quad() wrote by ones measured from foot, half
            // a unit per metre. Neighbouring deck faces thus continue one picture, which repeats
            // every 2 m.
            into.uv[k] = Vec2{dot(p, ramp.side), dot(p, ramp.d)} * 0.5f;
            solid.push_back(into.points[k]);
        }
    }

    // What carries the planks, on both sides and below the edge: posts, a brace between each two, and a striped board along the top.
    void _frame(const Ramp& ramp, float half) {
        constexpr float OUT = 0.04f, POST = 0.09f, BOARD = 0.34f;    // m: before the planks; half as wide; high
        const auto bar = [&](Vec3 from, Vec3 to, Vec3 out, float wide) {
            // Lies in the plane of the wall, square to the bar. The ends must differ, and the bar
            // must not run along out, or there is no direction to make a unit of.
            const Vec3 aside = unit(cross(to - from, out)) * wide;
            World::_quad(wood, from - aside + out * OUT, from + aside + out * OUT, to + aside + out * OUT, to - aside + out * OUT, out);
        };
        // Two upright posts, and if braced a cross of thinner bars between them.
        const auto panel = [&](Vec3 low0, Vec3 high0, Vec3 low1, Vec3 high1, Vec3 out, bool braced) {
            if (braced) bar(low0, high1, out, POST * 0.7f), bar(low1, high0, out, POST * 0.7f);
            bar(low0, high0, out, POST), bar(low1, high1, out, POST);
        };
        constexpr int BAYS = 4;
        // The first quarter of the run is too low for a frame and is skipped. The second gets
        // posts without a cross, the last two get both.
        for (int k = 1; k < BAYS; ++k)
            for (const float side : {-1.0f, 1.0f}) {
                const float u = float(k) / BAYS, next = float(k + 1) / BAYS;
                panel(ramp.below(u, side * half), ramp.at(u, side * half), ramp.below(next, side * half), ramp.at(next, side * half), ramp.side * side, k > 1);
            }
        // Under the high edge two braced panels meet at a post in the middle.
        for (const float side : {-1.0f, 1.0f}) panel(ramp.below(1, 0), ramp.at(1, 0), ramp.below(1, side * half), ramp.at(1, side * half), ramp.d, true);
        for (int k = 0; k < STRIPES; ++k) {
            const float left = lerp(-half, half, float(k) / STRIPES), right = lerp(-half, half, float(k + 1) / STRIPES);
            // Holds the striped board 6 cm before the wall, 2 cm in front of the posts. Nine
            // stripes make it begin and end in yellow.
            const Vec3 out = ramp.d * (OUT * 1.5f);
            World::_quad(k % 2 ? black : yellow, ramp.at(1, left, -BOARD) + out, ramp.at(1, right, -BOARD) + out, ramp.at(1, right) + out, ramp.at(1, left) + out, ramp.d);
        }
    }

    void _paint(const Ramp& ramp, float half) {
        for (const float u : ARROWS)
            for (const float s : {-1.0f, 1.0f}) {
                // Two slanted halves meet in the middle and point up the ramp. On a ramp 3 m wide
                // they reach 1.02 m outwards, short of the edge stripes that begin at 1.18 m. They
                // lie 1 mm above the bands.
                const float out = 0.68f * half * s;
                World::_quad(arrows, ramp.at(u, 0, 0.012f), ramp.at(u + 0.12f, 0, 0.012f), ramp.at(u, out, 0.012f), ramp.at(u - 0.12f, out, 0.012f), UP);
            }
        // The stripes take the run from 0.04 to 0.96, which leaves both ends free for the white
        // bands below.
        for (const float s : {-1.0f, 1.0f})
            for (int i = 0; i < STRIPES; ++i)
                _band(ramp, i % 2 ? black : yellow, 0.04f + 0.92f * float(i) / STRIPES, 0.04f + 0.92f * float(i + 1) / STRIPES, s * (half - 0.32f), s * (half - 0.06f));
        _band(ramp, white, 0.005f, 0.035f, -half + 0.06f, half - 0.06f);
        _band(ramp, white, 0.965f, 0.995f, -half + 0.06f, half - 0.06f);
    }

    // Paint is cut into short flat pieces so that it follows the curve of the deck and does not
    // sink into it. An edge stripe is 0.102 of the run, 12 * 0.102 = 1.23, so it gets two pieces;
    // a white band gets one.
    void _band(const Ramp& ramp, Surface& into, float from, float to, float left, float right) {
        const int pieces = std::max(1, int(std::ceil(12 * (to - from))));
        for (int k = 0; k < pieces; ++k) {
            const float a = lerp(from, to, float(k) / float(pieces)), b = lerp(from, to, float(k + 1) / float(pieces));
            World::_quad(into, ramp.at(a, left, 0.011f), ramp.at(a, right, 0.011f), ramp.at(b, right, 0.011f), ramp.at(b, left, 0.011f), UP);
        }
    }
};

}  // namespace

void jump_ramps::apply(World& world) {
    Carpenter all;
    for (const Layout::Ramp& ramp : world.ramps) all.build(world, ramp);

    const auto glowing = std::make_shared<Material>();
    glowing->name = "ramp arrows";
    glowing->unlit = true;
    glowing->color = {1, 0.25f, 0.75f};
    glowing->glow = {1, 0.2f, 0.7f};
    glowing->glow_energy = 2;
    // Paint is shown over a shorter distance than the wood it lies on.
    constexpr float PIECE = 100, SEEN = 700, PAINT_SEEN = 300;       // m
    world._show_pieces("RampDeck", &world, all.deck, Mats::pbr("brown_planks_03", {0.9f, 0.85f, 0.8f}, 0.6f), PIECE, SEEN, Visual::CASTS);
    world._show_pieces("RampSides", &world, all.sides, Mats::pbr("brown_planks_03", {0.62f, 0.56f, 0.52f}, 0.6f), PIECE, SEEN, Visual::CASTS);
    world._show_pieces("RampFrame", &world, all.wood, Mats::color({0.86f, 0.74f, 0.56f}, 0.8f), PIECE, SEEN);
    const struct { const char* name; const Surface& surface; std::shared_ptr<Material> material; } PAINT[] = {
        {"RampArrows", all.arrows, glowing},
        {"RampYellow", all.yellow, Mats::color({0.98f, 0.78f, 0.08f}, 0.5f)},
        {"RampBlack", all.black, Mats::color({0.05f, 0.05f, 0.06f}, 0.6f)},
        {"RampWhite", all.white, Mats::color({0.93f, 0.93f, 0.9f}, 0.5f)},
    };
    for (const auto& paint : PAINT) world._show_pieces(paint.name, &world, paint.surface, paint.material, PIECE, PAINT_SEEN);
}

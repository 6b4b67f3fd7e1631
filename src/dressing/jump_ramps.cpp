// Jump ramps: planks that bend upwards, with arrows of neon paint and a striped edge. ground_base() knows their height, so
// deck and ground agree.
#include "dressing/passes.h"

#include "city/world.h"

#include "core/mats.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr int STEPS = 12;                        // along a ramp
constexpr float ARROWS[] = {0.2f, 0.45f, 0.7f};  // where they lie, as parts of the run
constexpr int STRIPES = 9;

struct Ramp {
    const World& world;
    const Layout::Ramp& it;
    Vec3 d{it.d.x, 0, it.d.y}, side{-it.d.y, 0, it.d.x}, foot{it.p.x, world.terrain_h(it.p.x, it.p.y), it.p.y};

    // A point at that part of the run, so far to the right, on the deck and a little above it.
    Vec3 at(float u, float across, float above = 0) const {
        Vec3 p = foot + d * ((u - 0.5f) * it.len) + side * across;
        p.y = world.terrain_h(p.x, p.z) + it.h * World::ramp_curve(u) + above;
        return p;
    }
    Vec3 below(float u, float across) const {
        Vec3 p = at(u, across);
        p.y = world.terrain_h(p.x, p.z) - 0.05f;
        return p;
    }
};

class Carpenter {
public:
    Surface deck, sides, arrows, yellow, black, white;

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
        _face(ramp, sides, solid, ramp.below(1, -half), ramp.below(1, half), ramp.at(1, half), ramp.at(1, -half), ramp.d);
        for (Vec3& corner : solid) corner -= ramp.foot;
        world._stand("Ramp", Solid::mesh(std::move(solid), true), {{}, ramp.foot});
        _paint(ramp, half);
    }

private:
    void _face(const Ramp& ramp, Surface& into, std::vector<Vec3>& solid, Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 want) {
        Vec3 normal = unit(cross(b - a, c - a));
        if (dot(normal, want) < 0) normal = -normal;
        const size_t first = into.points.size();
        World::_quad(into, a, b, c, d, normal);
        for (size_t k = first; k < into.points.size(); ++k) {
            const Vec3 p = into.points[k] - ramp.foot;
            into.uv[k] = Vec2{dot(p, ramp.side), dot(p, ramp.d)} * 0.5f;
            solid.push_back(into.points[k]);
        }
    }

    void _paint(const Ramp& ramp, float half) {
        for (const float u : ARROWS)
            for (const float s : {-1.0f, 1.0f}) {
                const float out = 0.68f * half * s;
                World::_quad(arrows, ramp.at(u, 0, 0.012f), ramp.at(u + 0.12f, 0, 0.012f), ramp.at(u, out, 0.012f), ramp.at(u - 0.12f, out, 0.012f), UP);
            }
        for (const float s : {-1.0f, 1.0f})
            for (int i = 0; i < STRIPES; ++i)
                _band(ramp, i % 2 ? black : yellow, 0.04f + 0.92f * float(i) / STRIPES, 0.04f + 0.92f * float(i + 1) / STRIPES, s * (half - 0.32f), s * (half - 0.06f));
        _band(ramp, white, 0.005f, 0.035f, -half + 0.06f, half - 0.06f);
        _band(ramp, white, 0.965f, 0.995f, -half + 0.06f, half - 0.06f);
    }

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
    constexpr float PIECE = 100, SEEN = 700, PAINT_SEEN = 300;       // m
    world._show_pieces("RampDeck", &world, all.deck, Mats::pbr("brown_planks_03", {0.9f, 0.85f, 0.8f}, 0.6f), PIECE, SEEN, Visual::CASTS);
    world._show_pieces("RampSides", &world, all.sides, Mats::color({0.16f, 0.17f, 0.2f}, 0.7f), PIECE, SEEN, Visual::CASTS);
    const struct { const char* name; const Surface& surface; std::shared_ptr<Material> material; } PAINT[] = {
        {"RampArrows", all.arrows, glowing},
        {"RampYellow", all.yellow, Mats::color({0.98f, 0.78f, 0.08f}, 0.5f)},
        {"RampBlack", all.black, Mats::color({0.05f, 0.05f, 0.06f}, 0.6f)},
        {"RampWhite", all.white, Mats::color({0.93f, 0.93f, 0.9f}, 0.5f)},
    };
    for (const auto& paint : PAINT) world._show_pieces(paint.name, &world, paint.surface, paint.material, PIECE, PAINT_SEEN);
}

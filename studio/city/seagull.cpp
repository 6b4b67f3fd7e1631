/*
 * Registers a recipe that builds a gull from triangles and puts it on the shelf as one glb file.
 * The body goes into one mesh and the two wings into one each, so that a wing can turn without the
 * rest. The drawing functions set the colour before the shape, because corners take the brush as
 * it stands when they are added. file_of() runs last, on the finished model.
 */
#include "studio/city/recipes.h"
#include "studio/city/shaper.h"

// A gull that flies towards -z. Each wing turns about its own origin, the hinge.

namespace {

constexpr Color WHITE{0.96f, 0.96f, 0.95f}, GREY{0.62f, 0.66f, 0.72f}, BLACK{0.10f, 0.10f, 0.12f}, YELLOW{0.96f, 0.70f, 0.16f};
constexpr float SPAN = 1.41f, HINGE = 0.055f;        // m

void body(gltf::Model& model) {
    Shaper s(model, "Body");
    s.with(PLAIN, WHITE);
    constexpr struct { float z, radius, y; } RINGS[] = {{-0.245f, 0, 0.035f}, {-0.225f, 0.030f, 0.035f}, {-0.19f, 0.040f, 0.032f}, {-0.15f, 0.036f, 0.022f},
                                                        {-0.07f, 0.062f, 0.004f}, {0.03f, 0.064f, 0}, {0.13f, 0.040f, 0.008f}, {0.19f, 0.022f, 0.014f}, {0.21f, 0, 0.016f}};
    constexpr int SIDES = 10;
    // Radius 0 at both ends closes the body: neighbouring corners fall together there, and
    // smooth_quad() leaves out the triangle without area. Normals point straight out from the
    // axis, so the ten sides shade as one round skin.
    for (size_t k = 0; k + 1 < std::size(RINGS); ++k)
        for (int i = 0; i < SIDES; ++i) {
            const auto corner = [&](int side, size_t ring) {
                const float a = float(side) * 2 * PI / SIDES;
                const Vec3 out{std::sin(a), std::cos(a), 0};
                return Corner{Vec3{0, RINGS[ring].y, RINGS[ring].z} + out * RINGS[ring].radius, out, {}};
            };
            s.smooth_quad({corner(i, k), corner(i, k + 1), corner(i + 1, k + 1), corner(i + 1, k)});
        }
    s.both_sides({-0.02f, 0.018f, 0.17f}, {0, 0.02f, 0.17f}, {0, 0.02f, 0.30f}, {-0.055f, 0.018f, 0.29f});         // tail
    s.both_sides({0, 0.02f, 0.17f}, {0.02f, 0.018f, 0.17f}, {0.055f, 0.018f, 0.29f}, {0, 0.02f, 0.30f});
    const Vec3 tip{0, 0.018f, -0.295f}, a{-0.012f, 0.042f, -0.235f}, b{0.012f, 0.042f, -0.235f}, c{0.012f, 0.020f, -0.235f}, d{-0.012f, 0.020f, -0.235f};
    s.with(PLAIN, YELLOW).triangle(b, a, tip), s.triangle(c, b, tip), s.triangle(d, c, tip), s.triangle(a, d, tip);
    for (const float x : {-0.02f, 0.02f}) {
        s.tube({{x, -0.055f, 0.06f}, {x, -0.065f, 0.17f}}, 0.006f, 3);
        s.triangle({x - 0.018f, -0.066f, 0.21f}, {x + 0.018f, -0.066f, 0.21f}, {x, -0.066f, 0.16f}), s.triangle({x + 0.018f, -0.066f, 0.21f}, {x - 0.018f, -0.066f, 0.21f}, {x, -0.066f, 0.16f});
    }
    for (const float side : {-1.0f, 1.0f}) {
        // Just clear of the head: at z -0.195 its radius is about 0.0386 around y 0.0324, so at y
        // 0.040 its side reaches x 0.0378.
        const float x = side * 0.0385f;
        s.with(PLAIN, BLACK);
        const Vec3 low{x, 0.040f, -0.205f}, up{0, 0.010f, 0}, on{0, 0, 0.010f};
        // The corner order is mirrored with the side, so that both eyes face away from the head.
        side > 0 ? s.quad(low + on, low, low + up, low + on + up) : s.quad(low, low + on, low + on + up, low + up);
    }
}

// Five pieces out to the tip, two across, above and below; grey on top, black at the end.
void wing(gltf::Model& model, const char* name, float side) {
    Shaper s(model, name, {side * HINGE, 0.03f, -0.02f});
    // Distances count from the hinge: the last cut lies at 1.41 / 2 - 0.055 = 0.65, which puts the
    // tip 0.705 from the middle of the bird.
    constexpr struct { float out, front, back, up; } CUTS[] = {{0, -0.075f, 0.085f, 0}, {0.14f, -0.095f, 0.075f, 0.02f}, {0.28f, -0.105f, 0.055f, 0.03f},
                                                               {0.42f, -0.075f, 0.050f, 0.025f}, {0.55f, -0.020f, 0.055f, 0.015f}, {SPAN / 2 - HINGE, 0.055f, 0.075f, 0}};
    for (size_t k = 0; k + 1 < std::size(CUTS); ++k)
        for (int half = 0; half < 2; ++half) {
            const auto at = [&](size_t cut, int across) {        // the ridge lies a third behind the front edge
                const auto& c = CUTS[cut];
                const float z = across == 0 ? c.front : across == 1 ? lerp(c.front, c.back, 0.35f) : c.back;
                return Vec3{side * c.out, c.up + (across == 1 ? 0.014f : 0), z};
            };
            const Vec3 a = at(k, half), b = at(k, half + 1), c = at(k + 1, half + 1), d = at(k + 1, half);
            const Color top = k >= 4 ? BLACK : GREY;
            // Mirroring reverses the winding: a, b, c, d faces up on the right wing but down on
            // the left, so the two colours trade places with the side.
            s.with(PLAIN, side > 0 ? top : WHITE).quad(a, b, c, d);
            s.with(PLAIN, side > 0 ? WHITE : top).quad(d, c, b, a);
        }
}

}  // namespace

void seagull_recipes(OrderBook& book) {
    book.add({"city/seagull", {"studio/city/shaper.cpp"}, [](Shelf& shelf) {
        gltf::Model model;
        body(model), wing(model, "WingLeft", -1), wing(model, "WingRight", 1);
        shelf.put("assets/fauna/seagull_t358.glb", file_of(model));
    }});
}

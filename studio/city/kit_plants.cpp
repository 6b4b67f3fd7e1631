/*
 * Builds the greenery that is set out over the city: street palms, bushes, planted beds, park
 * trees and lawn pieces, with a lamp for the paths. Trunks, crowns, hedges and foliage come from
 * shared plant functions; the code here chooses their sizes, leaves and numbers and adds walls and
 * soil. Many pieces pass a callback to plainer(), which draws a simpler form through the same
 * Shaper. Variants are picked by an index into small tables, so loop bounds and table lengths must
 * agree.
 */
#include "studio/city/kit.h"
#include "studio/city/noise.h"
#include "studio/city/plants.h"

namespace {

// Street palms come in three kinds, each in four parts that share one frame.
constexpr PalmKind PALMS[] = {
    {FROND_COCONUT, {0.66f, 0.58f, 0.48f}, 5.2f, 0.19f, 0, 15, 2.7f, 0.36f, 0.85f, 1.25f, -0.25f, 0.45f, 1},
    {FROND_ROYAL,   {0.78f, 0.76f, 0.74f}, 5.4f, 0.21f, 1.1f, 14, 2.6f, 0.34f, 0.75f, 1.30f, 0.10f, 0, 2},
    {FROND_COCONUT, {0.70f, 0.62f, 0.50f}, 4.8f, 0.18f, 0, 14, 2.5f, 0.36f, 0.95f, 1.15f, -0.30f, -0.35f, 3},
};

void street_palm(gltf::Model& kit, int k) {
    const std::string number = std::to_string(k);
    Shaper trunk(kit, "palm:Trunk" + number), skirt(kit, "palm:Skirt" + number), crown(kit, "palm:Crown" + number), nuts(kit, "palm:Nuts" + number);
    // The simpler trunk is grown from the same PalmKind with smaller counts, so both forms follow
    // one description and cannot drift apart.
    palm_trunk(trunk, PALMS[k], 7, 4), trunk.plainer([&] { palm_trunk(trunk, PALMS[k], 3, 2); });
    palm_skirt(skirt, PALMS[k]);
    palm_crown(crown, PALMS[k], 2);
    // This works on the surface added last, so it must come straight after palm_crown.
    plainer_crown(crown.mesh.surfaces.back());
    coconuts(nuts, PALMS[k]);
    // From afar one coarse ball, 0.3 m below the point where the crown sits, stands for the whole
    // bunch.
    nuts.plainer([&] { nuts.ball(crown_of(PALMS[k]) - Vec3{0, 0.3f, 0}, 0.2f, 3); });
}

void bushes(gltf::Model& kit) {
    constexpr int LEAF_OF[] = {BOUGAINVILLEA, HIBISCUS, HEDGE};
    for (int k = 0; k < 3; ++k) {
        Shaper s(kit, "Bush" + std::to_string(k));
        foliage(s, {0, 0.48f, 0}, {0.62f, 0.55f, 0.62f}, 9, LEAF_OF[k], k + 1);
    }
    Shaper grape(kit, "SeaGrape");
    grape.with(BARK, {0.60f, 0.52f, 0.45f}).tube({{0, 0, 0}, {0.01f, 0.8f, 0.01f}, {-0.08f, 1.9f, 0}}, 0.165f, 6, 0.11f);
    // 2.1 radians are close to a third of a turn, so the three clumps surround the trunk, each 0.2
    // m higher than the one before.
    for (int k = 0; k < 3; ++k) foliage(grape, {0.7f * std::sin(float(k) * 2.1f), 2.1f + 0.2f * float(k), 0.7f * std::cos(float(k) * 2.1f)}, {1.15f, 0.8f, 1.15f}, 7, LEAVES_BROAD, k + 7);
}

// ---- beds along the streets

constexpr Color SOIL{0.38f, 0.27f, 0.19f};

void round_bed(gltf::Model& kit, int k) {            // open in the middle, where the palm stands
    constexpr int WALL_OF[] = {KEYSTONE, TILES, CONCRETE};
    constexpr Color PAINT_OF[] = {{0.97f, 0.93f, 0.86f}, {0.55f, 0.80f, 0.76f}, {0.96f, 0.80f, 0.74f}};
    Shaper s(kit, "greenery:PalmBed" + std::to_string(k));
    // The profile climbs the outside, crosses the rim and goes down inside to 0.28. That is lower
    // than the edge of the soil at 0.30, so no gap shows between them.
    s.with(WALL_OF[k], PAINT_OF[k]).turned({}, {{0.92f, 0}, {0.92f, 0.36f}, {0.88f, 0.40f}, {0.72f, 0.40f}, {0.70f, 0.28f}}, 12);
    s.with(GRAVEL, SOIL).open(0.7f).turned({}, {{0.72f, 0.30f}, {0.26f, 0.33f}}, 12);
    // Six sides and a single lid that runs inwards to a radius of 0.2 replace wall and soil; the
    // plants are left out.
    s.plainer([&] { s.with(WALL_OF[k], PAINT_OF[k]).turned({}, {{0.92f, 0}, {0.92f, 0.40f}, {0.2f, 0.36f}}, 6); });
    for (int n = 0; n < 8; ++n) {
        // Eight plants at 45 degrees, in the strip of soil between 0.26 and 0.72 m. Adding k
        // radians turns the ring, so that the three beds do not look alike.
        const float a = float(n) * PI / 4 + float(k);
        // Even places get hedge leaves. Odd ones flower: bougainvillea in bed 1, hibiscus in beds
        // 0 and 2.
        foliage(s, {std::sin(a) * 0.5f, 0.38f, std::cos(a) * 0.5f}, {0.21f, 0.16f, 0.21f}, 3, n % 2 ? k == 1 ? BOUGAINVILLEA : HIBISCUS : HEDGE, n + k);
    }
}

void beds(gltf::Model& kit) {
    for (int k = 0; k < 3; ++k) round_bed(kit, k);
    Shaper square(kit, "greenery:PalmBedSq");
    const Path ring = rectangle(1.7f, 1.7f);
    // The first number of each pair is the way out from the path, so negative ones go inwards: the
    // wall is 0.2 m thick. The soil below ends 0.6 m in, which leaves a square hole of 0.5 m for
    // the trunk.
    square.with(KEYSTONE, CREAM).moulding(ring, {{0, 0}, {0, 0.40f}, {-0.2f, 0.40f}, {-0.2f, 0.28f}}, true);
    square.with(GRAVEL, SOIL).open(0.7f).moulding(ring, {{-0.2f, 0.30f}, {-0.6f, 0.32f}}, true);

    Shaper flat(kit, "greenery:PalmRing");
    flat.with(TILES, CORAL).turned({}, {{1.10f, 0}, {1.10f, 0.05f}, {0.92f, 0.06f}}, 14);
    flat.with(GRAVEL, SOIL).turned({}, {{0.92f, 0.055f}, {0.34f, 0.06f}}, 14);
    // One flat ring of seven sides, all in the tiles' colour, is enough for something 6 cm high.
    flat.plainer([&] { flat.with(TILES, CORAL).turned({}, {{1.10f, 0.05f}, {0.34f, 0.06f}}, 7); });

    for (int k = 0; k < 2; ++k) {
        Shaper bed(kit, "greenery:FlowerBed" + std::to_string(k));
        const Path box = rectangle(3.2f, 1.2f);
        bed.with(CONCRETE, k ? MINT : CREAM).moulding(box, {{0, 0}, {0, 0.32f}, {-0.12f, 0.32f}, {-0.12f, 0.24f}}, true);
        // The soil reaches 10 cm in from the edge and the wall is 12 cm thick, so its border is
        // hidden in the wall.
        bed.with(GRAVEL, SOIL).slab(offset(box, -0.1f, true), 0.25f);
        // Declared inside the loop, so both beds use the numbers 41 to 49 and differ only in paint
        // and flower.
        int number = 40;
        // The number rises before it is used. Its parity puts the plants in a zigzag about the
        // middle, and multiples of three, 42, 45 and 48, become hedge leaves between the flowers.
        row(-1.25f, 1.25f, 9, [&](float x) { ++number, foliage(bed, {x, 0.31f, number % 2 ? 0.17f : -0.17f}, {0.27f, 0.12f, 0.27f}, 3, number % 3 ? k ? BOUGAINVILLEA : HIBISCUS : HEDGE, number); });
    }
    Shaper urn(kit, "greenery:FlowerUrn");
    urn.with(TERRAZZO, CREAM).turned({}, {{0.22f, 0}, {0.14f, 0.08f}, {0.30f, 0.34f}, {0.36f, 0.44f}, {0.30f, 0.44f}}, 10);
    foliage(urn, {0, 0.5f, 0}, {0.27f, 0.16f, 0.27f}, 4, BOUGAINVILLEA, 3);
}

// ---- parks and avenues

void park_trees(gltf::Model& kit) {
    constexpr struct { const char* name; void (*grow)(Shaper&, int, const std::string&); const char* leaf; } TREES[] = {
        {"ShadeTree", shade_tree, "leaf_card"}, {"FlameTree", flame_tree, "leaf_card"}, {"RoyalPalm", royal_palm, "frond"}};
    for (const auto& tree : TREES) {
        Shaper s(kit, tree.name);
        tree.grow(s, 2, tree.leaf);
        // The same tree with the detail lowered from 2 to 1 and then to 0; the finer form is added
        // first.
        s.plainer([&] { tree.grow(s, 1, tree.leaf); }), s.plainer([&] { tree.grow(s, 0, tree.leaf); });
    }
}

// A square metre of a mown lawn: short blades in the colours of the floor below them.
void turf(gltf::Model& kit) {
    constexpr int ACROSS = 9;
    Shaper s(kit, "Turf");
    s.seed = 1;                                      // lit from above on both sides
    for (int k = 0; k < ACROSS * ACROSS; ++k) {
        const float turn = chance(k, 1, 91) * PI, half = 0.09f, high = 0.05f + 0.055f * chance(k, 2, 91), tone = 0.66f + 0.22f * chance(k, 3, 91);
        // One blade in each cell of a 9 by 9 grid, moved about within it. The row needs the
        // whole-number division before the cast: k = 40 is column 4, row 4. Feet start 1 cm below
        // the ground, so that none seem to float.
        const Vec3 foot{(float(k % ACROSS) + chance(k, 4, 91)) / ACROSS - 0.5f, -0.01f, (float(k / ACROSS) + chance(k, 5, 91)) / ACROSS - 0.5f};
        // The blade leans across its own width, by a share of `half`: 0.25 of it is little more
        // than 2 cm.
        const Vec3 along = Vec3{std::cos(turn), 0, std::sin(turn)} * half, up = UP * high + Vec3{along.z, 0, -along.x} * (0.5f * chance(k, 6, 91) - 0.25f);
        s.leaf(GRASS_BLADES, {tone * 0.94f, tone, tone * 0.8f, 0.95f}, "leaf_card");
        // All four normals point up instead of out of the blade, so that the grass is shaded like
        // the ground it stands on.
        s.smooth_quad({{foot - along, UP, {0.01f, 0.02f}}, {foot + along, UP, {0.99f, 0.02f}}, {foot + along + up, UP, {0.99f, 0.95f}}, {foot - along + up, UP, {0.01f, 0.95f}}});
    }
}

// Flowers in three bands, as a city's gardeners plant them, behind a low kerb.
void lawn_bed(gltf::Model& kit) {
    Shaper s(kit, "LawnBed");
    const Path edge = rounded(rectangle(4.4f, 1.8f), {0.8f, 0.8f, 0.8f, 0.8f}, 3);
    s.with(KEYSTONE, CREAM).moulding(edge, {{0, 0}, {0, 0.14f}, {-0.12f, 0.14f}, {-0.12f, 0.06f}}, true);
    s.with(GRAVEL, SOIL).open(0.6f).slab(offset(edge, -0.1f, true), 0.08f);
    int number = 60;
    for (const float z : {-0.52f, 0.0f, 0.52f})
        row(-1.65f + 0.25f * std::abs(z), 1.65f - 0.25f * std::abs(z), 6, [&](float x) {
            ++number;
            // The middle band is planted higher and with other flowers. Comparing z with 0 is
            // exact here, since it comes from the list above.
            foliage(s, {x, z == 0 ? 0.36f : 0.24f, z}, {0.42f, z == 0 ? 0.28f : 0.2f, 0.36f}, 3, z == 0 ? POINCIANA : BOUGAINVILLEA, number);
        });
    // From afar the round kerb becomes a plain rectangle, slightly smaller, and the 18 plants
    // become one wide mound.
    s.plainer([&] {
        s.with(KEYSTONE, CREAM).moulding(rectangle(4.2f, 1.6f), {{0, 0}, {0, 0.14f}}, true);
        foliage(s, {0, 0.25f, 0}, {2.2f, 0.3f, 0.9f}, 3, BOUGAINVILLEA, 5);
    });
}

void path_lamp(gltf::Model& kit) {                   // as high as one's hip: it lights the lawn, not the face
    Shaper s(kit, "PathLamp");
    s.with(METAL, MINT).turned({}, {{0.10f, 0}, {0.055f, 0.06f}, {0.045f, 0.78f}}, 6);
    s.turned({0, 0.96f, 0}, {{0.15f, 0}, {0, 0.09f}}, 8);
    // The head is a surface of its own. It comes last, so nothing drawn later lands on it by
    // mistake.
    s.wear("LampHead").with(PLAIN, {1, 0.86f, 0.62f}, 255).turned({0, 0.78f, 0}, {{0.06f, 0}, {0.075f, 0.18f}}, 6);
}

void palm_from_the_air(gltf::Model& kit) {          // 1 m high; cut out of a picture its leaves would be thinner than a pixel
    constexpr int FRONDS = 8;
    constexpr float TOP = 0.92f;
    Shaper s(kit, "PalmFromTheAir");
    s.with(PLAIN, {0.45f, 0.38f, 0.30f}).tube({{0, 0, 0}, {0, TOP, 0}}, 0.022f, 3);
    for (int k = 0; k < FRONDS; ++k) {
        // Every second frond hangs lower and is darker, which keeps the crown from looking like a
        // flat star.
        const float turn = float(k) * 2 * PI / FRONDS, droop = k % 2 ? 0.10f : 0.22f, tone = k % 2 ? 1.0f : 0.8f;
        // Each frond is a kite: it rises 6 cm to its widest point, halfway out, then falls to the
        // tip. That bend, at 0.98 m, is the highest point of the palm.
        const Vec3 out{std::sin(turn), 0, std::cos(turn)}, aside{out.z, 0, -out.x}, heart{0, TOP, 0}, bend = heart + out * 0.17f + UP * 0.06f;
        s.with(PLAIN, Color{0.36f, 0.48f, 0.20f} * tone).both_sides(heart, bend + aside * 0.06f, heart + out * 0.34f - UP * droop, bend - aside * 0.06f);
    }
}

}  // namespace

void palm_pieces(gltf::Model& kit) {
    palm_from_the_air(kit);
    park_trees(kit);
    Shaper low(kit, "Hedge");
    hedge(low, 2, 0.7f, 0.85f);
    lawn_bed(kit), turf(kit), path_lamp(kit);
    // Three is the length of PALMS; a fourth palm needs its entry there first.
    for (int k = 0; k < 3; ++k) street_palm(kit, k);
    bushes(kit);
    beds(kit);
}

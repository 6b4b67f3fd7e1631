/*
 * Draws one square picture for each kind of leaf and books a recipe that stores it as a PNG. For a
 * point of the unit square the shape functions return a Cut: how far outside the leaf it lies, its
 * tone, and whether it is a flower. Fronds, fans and grass are worked out for the point directly;
 * bushes first lay out a list of single leaves, which is then searched for each point. leaf()
 * turns the Cut into colour and alpha, and bled() comes last because it needs the finished alpha.
 */
#include "studio/city/noise.h"
#include "studio/city/paint.h"
#include "studio/city/recipes.h"
#include "studio/city/signs.h"

#include "platform/print.h"

#include <array>

// Fronds, twigs and tufts, cut out: what all plants of the city are put together from.

namespace {

constexpr int PIXELS = 512;
constexpr float NOTHING = 1;

struct Cut { float outside = NOTHING, tone = 0.5f; bool flower = false; };       // outside: below 0 on the leaf

// Joins shapes by keeping the lowest distance. A shape no nearer than NOTHING is ignored, and at
// equal distance the earlier one keeps its tone.
void nearer(Cut& cut, float outside, float tone) {
    if (outside < cut.outside) cut.outside = outside, cut.tone = tone;
}

// A narrow leaf that is widest before its middle.
float leaflet(Vec2 p, Vec2 root, Vec2 tip, float width) {
    const Vec2 v = p - root, b = tip - root;
    const float t = share(dot(v, b) / dot(b, b));
    // The half width is 37 % of `width` at the root, full at t = 0.44 and 6 % at the tip.
    return length(v - b * t) - width * std::sin(PI * std::min(0.98f, 0.12f + 0.86f * t));
}

// The rib runs up the middle, leaflets to both sides.
// Few wide ones: the gaps between them must stay wider than a pixel where the palm is small.
struct Feather { int leaflets; float rise, width; };
constexpr Feather ROYAL{17, 0.34f, 0.0125f}, COCONUT{14, 0.46f, 0.0150f};

Cut feather(float x, float y, Feather f) {
    const int side = x >= 0.5f;
    // Both halves share `off`, while `side` enters the draws of chance, so that left and right are
    // not mirror images.
    const float off = std::abs(x - 0.5f);
    Cut cut;
    for (int k = 0; k < f.leaflets; ++k) {
        const float root = 0.04f + 0.80f * (float(k) + 0.3f * chance(k, side, 5)) / float(f.leaflets);
        const float span = std::pow(std::sin(PI * std::min(1.0f, 0.10f + root * 0.98f)), 0.65f) * 0.47f * (0.88f + 0.14f * chance(k, side, 6));
        const Vec2 tip{span, root + span * f.rise + 0.02f * chance(k, side, 7)};
        nearer(cut, leaflet({off, y}, {0, root}, tip, f.width), (k % 2 ? 0.35f : 0.75f) + 0.3f * chance(k, side, 8) - off * 0.3f);
    }
    // The rib thins from 0.011 at the foot to 0.0013 at y = 0.97, where it stops.
    if (y < 0.97f) nearer(cut, off - 0.010f * (1.1f - y), 1.1f);
    return cut;
}

// All segments spring from one point and grow together half way.
Cut fan(float x, float y) {
    constexpr int SEGMENTS = 26;
    const Vec2 heart{0.5f, 0.34f}, v = Vec2{x, y} - heart;
    Cut cut;
    for (int k = 0; k < SEGMENTS; ++k) {
        // Angle 0 points straight up; the segments shorten from about 0.52 there to 0.42 at the
        // lowest ones.
        const float a = (-0.78f + 1.56f * float(k) / (SEGMENTS - 1)) * PI, reach = 0.52f - 0.13f * std::abs(a) / PI + 0.03f * chance(k, 1, 21);
        nearer(cut, leaflet({x, y}, heart, heart + Vec2{std::sin(a), std::cos(a)} * reach, 0.022f), 0.35f + 0.4f * chance(k, 2, 22) + 0.2f * float(k % 2));
    }
    // The joined half is a sector with a fixed depth of -0.01. A segment that is deeper than that,
    // near its middle, keeps its own tone; the sine pleats the rest.
    if (length(v) < 0.20f && std::abs(std::atan2(v.x, v.y)) < 0.78f * PI) nearer(cut, -0.01f, 0.45f + 0.2f * std::sin(std::atan2(v.x, v.y) * 50));
    // Above the heart 1 is added, which cannot beat NOTHING, so the stalk shows only below it.
    nearer(cut, std::abs(x - 0.5f) - (y < 0.34f ? 0.009f : -1), 0.7f);
    return cut;
}

Cut blades(float x, float y) {
    Cut cut;
    for (int k = 0; k < 46; ++k) {
        const float root = 0.12f + 0.76f * chance(k, 1, 3), lean = (root - 0.5f) * 0.5f + 0.34f * (chance(k, 2, 3) - 0.5f);
        // t is the height within this blade, 1 at its tip, and blades shorter than y are skipped.
        // The bend grows with t squared, so the foot stands upright.
        const float t = y / (0.45f + 0.5f * chance(k, 3, 3));
        if (t <= 1) nearer(cut, std::abs(x - root - lean * t * t) - 0.011f * (1 - t * t), 0.2f + 0.5f * t + 0.4f * chance(k, 4, 3));
    }
    return cut;
}

// Heaps of leaves; some are flowers.
struct Heap { int leaves; float length, flowers; };
constexpr Heap BOUGAINVILLEA_HEAP{420, 0.018f, 0.66f}, HEDGE_HEAP{520, 0.018f, 0}, BROAD_HEAP{96, 0.0165f, 0}, HIBISCUS_HEAP{330, 0.022f, 0.12f},
    POINCIANA_HEAP{120, 0.0135f, 0.85f};

// A leaf reaches 2 * half from its middle along the unit vector `way`, and 0.62 * half to each
// side, or 0.85 * half as a flower.
struct SingleLeaf { Vec2 at, way; float half, tone; bool flower; };
std::vector<SingleLeaf> scatter(Heap heap, int seed) {
    std::vector<SingleLeaf> all;
    for (int k = 0; k < heap.leaves; ++k) {
        const float a = chance(k, 1, seed) * 2 * PI, rough = 0.92f + 0.05f * std::sin(a * 3 + float(seed)) + 0.05f * std::sin(a * 7);
        // The square root spreads the leaves evenly over the disc; without it they would crowd in
        // the middle.
        const float r = std::sqrt(chance(k, 2, seed)) * 0.45f * rough, turn = chance(k, 3, seed) * 2 * PI;
        all.push_back({{0.5f + r * std::cos(a), 0.5f + r * std::sin(a)}, {std::cos(turn), std::sin(turn)},
                       heap.length * (1 + 0.8f * chance(k, 4, seed)), chance(k, 5, seed), chance(k, 6, seed) < heap.flowers});
    }
    return all;
}

// Twigs with leaves on both sides, so that the sky shows between them and the edge is ragged. Flowers sit at their ends.
std::vector<SingleLeaf> twigs(Heap heap, int seed) {
    std::vector<SingleLeaf> all;
    for (int k = 0; k < heap.leaves; ++k) {
        // 2.39996 radians is the golden angle, which keeps successive twigs apart. A negative
        // `from` starts a twig behind the centre, so that it grows across it.
        const float a = float(k) * 2.39996f + 0.5f * chance(k, 1, seed), from = 0.42f * std::sqrt(chance(k, 2, seed)) - 0.14f;
        Vec2 at{0.5f + from * std::cos(a), 0.5f + from * std::sin(a)};
        float way = a + 1.1f * (chance(k, 3, seed) - 0.5f);
        const int count = 9 + int(4 * chance(k, 4, seed));
        for (int i = 0; i < count; ++i) {
            const Vec2 ahead{std::cos(way), std::sin(way)};
            const float t = float(i) / float(count - 1), turn = way + (i % 2 ? 0.9f : -0.9f) * (1 - 0.7f * t), size = heap.length * (1.15f - 0.4f * t);
            const Vec2 along{std::cos(turn), std::sin(turn)}, middle = at + along * (size * 1.7f);
            // Leaves centred too near the rim are dropped. Five leaves in a row share one draw for
            // flowers, and the first two of a twig stay green: with nine leaves t is 0.125 for the
            // second and 0.25 for the third.
            if (length(middle - Vec2{0.5f, 0.5f}) < 0.46f)
                all.push_back({middle, along, size, chance(k, i, seed + 1) * 0.7f + 0.3f * chance(k, 5, seed), t > 0.15f && chance(k, i / 5, seed + 2) < heap.flowers});
            at = at + ahead * (heap.length * 1.05f), way += 0.22f * (chance(k, 6, seed) - 0.5f);
        }
    }
    return all;
}

// A clipped hedge: closed below, ragged above, and it goes on at both sides.
std::vector<SingleLeaf> clipped(int seed) {
    std::vector<SingleLeaf> all;
    for (int k = 0; k < 2400; ++k) {
        const float turn = chance(k, 3, seed) * 2 * PI, x = chance(k, 1, seed), y = chance(k, 2, seed) * 0.95f;
        // A leaf near one edge is laid again beyond the other with the same turn and tone, so that
        // the picture can be repeated sideways: x = 0.98 also gives -0.02.
        for (const float again : {-1.0f, 0.0f, 1.0f})
            if (std::abs(x + again - 0.5f) < 0.55f) all.push_back({{x + again, y}, {std::cos(turn), std::sin(turn)}, 0.016f * (1 + 0.6f * chance(k, 4, seed)), chance(k, 5, seed), false});
    }
    return all;
}

Cut in_heap(const std::vector<SingleLeaf>& leaves, Vec2 p) {
    Cut cut;
    for (const SingleLeaf& l : leaves) {             // later ones lie on top
        const Vec2 v = p - l.at, q{dot(v, l.way), v.y * l.way.x - v.x * l.way.y};
        if (std::abs(q.x) > l.half * 2) continue;
        const float outside = std::abs(q.y) - l.half * (1 - q.x * q.x / (l.half * l.half * 4)) * (l.flower ? 0.85f : 0.62f);
        if (outside < 0) cut = {outside, l.tone * 0.9f + (q.y > 0 ? 0.25f : 0), l.flower};
    }
    return cut;
}

struct Colors { const char *low, *high, *flower_low = "#000000", *flower_high = "#000000"; };
// Indexed by the kind of leaf, so the rows must keep the order of those constants; a missing row
// would leave `low` and `high` null.
constexpr Colors COLORS[LEAVES] = {
    {"#41633a", "#7d9a58"},                          // royal palm
    {"#566a35", "#8f9a55"},                          // coconut palm
    {"#2f5724", "#7aa848", "#b3125f", "#ff5fae"},    // bougainvillea
    {"#4a6838", "#8fa65a"},                          // grass
    {"#35552c", "#7a9a52"},                          // hedge
    {"#4c673e", "#8a9a5e"},                          // fan palm
    {"#33512e", "#6f9250"},                          // broad leaves
    {"#2a5a2a", "#6ea548", "#c8182c", "#ff6a3a"},    // hibiscus
    {"#3c6a2a", "#86b04a", "#c22312", "#ff5a24"},    // poinciana
    {"#2c4a26", "#7ea04c"},                          // clipped hedge
};

Image leaf(int which) {
    // `which` also serves as the seed. A kind with neither a heap here nor a branch below would
    // come out clear.
    std::vector<SingleLeaf> heap;
    if (which == BOUGAINVILLEA) heap = scatter(BOUGAINVILLEA_HEAP, which);
    if (which == HEDGE) heap = scatter(HEDGE_HEAP, which);
    if (which == LEAVES_BROAD) heap = twigs(BROAD_HEAP, which);
    if (which == HIBISCUS) heap = scatter(HIBISCUS_HEAP, which);
    if (which == POINCIANA) heap = twigs(POINCIANA_HEAP, which);
    if (which == CLIPPED) heap = clipped(which);
    const Colors& colors = COLORS[which];
    const Color low = html(colors.low), high = html(colors.high), flower_low = html(colors.flower_low), flower_high = html(colors.flower_high);
    return draw(PIXELS, PIXELS, {1, 1}, [&](float x, float y) {
        const Cut cut = which == FROND_ROYAL ? feather(x, y, ROYAL) : which == FROND_COCONUT ? feather(x, y, COCONUT) :
                        which == FROND_FAN ? fan(x, y) : which == GRASS_BLADES ? blades(x, y) : in_heap(heap, {x, y});
        Color c = cut.flower ? lerp(flower_low, flower_high, share(cut.tone)) : lerp(low, high, share(cut.tone));
        c.a = smoothstep(0.0016f, -0.0016f, cut.outside);
        return c;
    }, 1);
}

// Fills the clear parts with the mean colour: what lies beside a leaf is mixed into it from afar, and must not be dark.
Image bled(Image picture) {
    Color sum{0, 0, 0, 0};
    const int n = picture.width();
    for (int i = 0; i < n * n; ++i) {
        const Color c = picture.at(i % n, i / n);
        // Weighted by alpha, so that clear pixels add nothing to the mean.
        sum = sum + Color{c.r * c.a, c.g * c.a, c.b * c.a, c.a};
    }
    const Color mean = sum * (1 / std::max(1.0f, sum.a));
    for (int i = 0; i < n * n; ++i) {
        Color c = picture.at(i % n, i / n);
        const float a = c.a;
        // At alpha 0 the mean takes over, from 0.3 upwards the pixel keeps its own colour. Alpha
        // is put back afterwards, so the outline does not change.
        c = lerp(mean, c, smoothstep(0, 0.3f, a)), c.a = a;
        picture.set(i % n, i / n, c);
    }
    return picture;
}

}  // namespace

void leaf_recipes(OrderBook& book) {
    for (int k = 0; k < LEAVES; ++k)
        book.add({format("city/leaf/%d", k), {}, [k](Shelf& shelf) { put(shelf, format("assets/tex/leaves/%d.png", k), bled(leaf(k))); }});
}

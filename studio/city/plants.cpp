/*
 * Builds palms, trees and hedges from leaf cards, tubes and turned shapes, all added to the
 * caller's Shaper. A call of with or leaf sets what the next shapes are made of, so it comes
 * before them. Palm fronds are worked out one by one and laid along a bending rib; trees carry
 * heaps of cards at the ends of limbs. Plainer forms use the same limbs and ribs as the near ones,
 * while plainer_crown only adds index lists over points that are there already. Trees of the
 * squares note where they begin, so that bark and drawing order can be reworked at the end.
 */
#include "studio/city/plants.h"

#include "studio/city/noise.h"

#include <array>
#include <cstring>

namespace {

constexpr uint8_t ROUND = 1;                         // tells the shader that the normals are those of a ball
constexpr float GOLDEN = 2.39996f;                   // rad: neighbours in age never stand above each other

// Normals point away from the heart of the plant, so that the whole of it shades like a ball.
void card(Shaper& s, const Vec3 (&at)[4], Vec3 heart, const Vec2 (&uv)[4]) {
    Corner c[4];
    // The added 0.45 tips each normal towards the sky. A corner level with the heart, in direction
    // (1, 0, 0), gets about (0.91, 0.41, 0).
    for (int k = 0; k < 4; ++k) c[k] = {at[k], unit(unit(at[k] - heart) + Vec3{0, 0.45f, 0}), uv[k]};
    s.smooth_quad({c[0], c[1], c[2], c[3]});
}
// Corners go round as card wants them: low left, low right, high right, high left.
constexpr Vec2 WHOLE[4] = {{0.01f, 0.01f}, {0.99f, 0.01f}, {0.99f, 0.99f}, {0.01f, 0.99f}};

// The plainer forms keep bends 0, 3 and the last, here and in plainer_crown, so this number must
// stay above 3 and both places must change together.
constexpr int BENDS = 5;                             // parts of a frond near by

// Turn about the trunk and rise above the horizon in rad, length and half the breadth in metres,
// age from 0 to just below 1.
struct Frond { float turn, rise, length, half, age; };

Frond frond(const PalmKind& k, int number) {         // young ones stand up in the middle, old ones hang outside
    const float age = float(number) / float(k.fronds);
    // The sine makes fronds longest at a quarter of their age: its factor is about 0.93 at age 0,
    // 1 at 0.25, and 0.75 from 0.75 on.
    const float size = (0.80f + 0.25f * chance(number, k.seed, 1)) * (0.75f + 0.25f * std::sin(PI * std::min(1.0f, age + 0.25f)));
    return {float(number) * GOLDEN + 0.3f * chance(number, k.seed), lerp(k.youngest, k.oldest, age) + 0.15f * chance(number, k.seed, 2),
            k.frond * size, k.width * (0.9f + 0.2f * chance(number, k.seed, 3)), age};
}

// Two halves that hang from the rib like a roof; from afar both in one. Plainer ones leave bends out and keep to the same line, so
// that nobody sees one form of a palm beside the other while they change over.
void bent_frond(Shaper& s, const PalmKind& k, const Frond& f, Vec3 crown, Vec3 heart, int detail) {
    // Walks along the rib in equal steps and joins each cross-section to the one before. Side is
    // level and stays the same for the whole frond, so the rib bends in one upright plane.
    const Vec3 side{std::cos(f.turn), 0, -std::sin(f.turn)};
    Vec3 at = crown, was = at, was_left, was_right;
    float rise = f.rise, v0 = 0;
    for (int i = 0; i <= BENDS; ++i) {
        const float t = float(i) / BENDS, v = 0.01f + 0.98f * t;
        const Vec3 ahead{std::sin(f.turn) * std::cos(rise), std::sin(rise), std::cos(f.turn) * std::cos(rise)}, up = cross(side, ahead);
        // The rib is stepped through at every bend even when nothing is drawn there. So the points
        // that a plainer form keeps lie exactly on the near form's rib.
        if (detail == 2 || i == 0 || i == 3 || i == BENDS) {
            // The cross product's y is -cos(rise), negative until the frond tips past plumb;
            // turning it over then keeps the edges hanging downwards in both cases. The flat form
            // takes half the drop, midway between the rib and the edges of the roof.
            const Vec3 hang = (up.y < 0 ? up * -1 : up) * (-f.half * (k.neck > 0 ? 0.45f : 0.75f) * (detail == 0 ? 0.5f : 1.0f));
            const Vec3 left = at - side * f.half + hang, right = at + side * f.half + hang;
            if (i > 0 && detail == 0) {
                card(s, {was_left, was_right, right, left}, heart, {{0.01f, v0}, {0.99f, v0}, {0.99f, v}, {0.01f, v}});
            } else if (i > 0) {
                card(s, {was_left, was, at, left}, heart, {{0.01f, v0}, {0.5f, v0}, {0.5f, v}, {0.01f, v}});
                card(s, {was, was_right, right, at}, heart, {{0.5f, v0}, {0.99f, v0}, {0.99f, v}, {0.5f, v}});
            }
            // Moves on only where a cross-section was made, so the next card spans the bends left
            // out.
            was_left = left, was_right = right, was = at, v0 = v;
        }
        // Bends more towards the tip. Over the four turns before the last part the rise falls by
        // 1.41 times the droop: with a droop of 0.95, a frond that starts at 1.25 rad ends at
        // about -0.09, just below level.
        at = at + ahead * (f.length / BENDS), rise -= k.droop * (0.5f + t) * 2.2f / BENDS;
    }
}

}  // namespace

Vec3 crown_of(const PalmKind& k) { return {k.lean, k.height, 0}; }

void palm_trunk(Shaper& s, const PalmKind& k, int sides, int parts) {
    std::vector<Vec3> line;
    const float top = k.height - k.neck;
    for (int i = 0; i <= parts; ++i) {
        const float t = float(i) / float(parts);
        // The curve is flat at the top as well, so the green shaft can go straight up from there
        // without a kink. With a lean of 1 m, a quarter of the way up is only 0.16 m out. It
        // divides by parts, which must be at least 1.
        line.push_back({k.lean * smoothstep(0, 1, t), t * top, 0});    // upright at the foot, where the game has a post
    }
    s.with(BARK, k.bark).tube(line, k.trunk, sides, k.trunk * 0.74f);
    // Begins a little wider than the trunk ends, 0.76 against 0.74 of its radius, so that no gap
    // shows at the joint.
    if (k.neck > 0) s.with(PLAIN, {0.45f, 0.62f, 0.30f}, 0, 100).turned({k.lean, top, 0}, {{k.trunk * 0.76f, 0}, {k.trunk * 0.92f, 0.25f}, {k.trunk * 0.45f, k.neck}}, sides);
}

void palm_crown(Shaper& s, const PalmKind& k, int detail, const std::string& material) {
    // The heart lies 0.9 m below the point where the fronds spring, which turns the normals near
    // the middle of the crown upwards.
    const Vec3 crown = crown_of(k), heart = crown - Vec3{0, 0.9f, 0};
    for (int n = 0; n < k.fronds; ++n) {
        const Frond f = frond(k, n);
        // Old fronds hang in the shade of the young ones. Of 15 fronds the oldest has age 0.93,
        // which gives a tone of 0.68 before the random part.
        const float tone = lerp(0.92f, 0.66f, f.age) * (0.9f + 0.2f * chance(n, k.seed, 4));
        s.leaf(k.leaf, {tone, tone, tone * 0.95f, lerp(1.0f, 0.6f, f.age)}, material);
        bent_frond(s, k, f, crown, heart, detail);
    }
}

// Works only on a surface that holds nothing but crowns made with detail 2, since it counts off
// points in whole fronds. Each frond comes down from 20 triangles to 8, then to 4, and no point is
// added.
void plainer_crown(gltf::Surface& fronds) {
    // Four points a card, two cards a bend, five bends: 40 points a frond.
    constexpr uint32_t HALF = 4, PART = 2 * HALF, WHOLE_FROND = BENDS * PART;        // points
    for (const std::vector<uint32_t>& bends : {std::vector<uint32_t>{0, 3, BENDS}, {0, BENDS}}) {
        std::vector<uint32_t>& level = fronds.coarser.emplace_back();
        for (uint32_t frond = 0; frond < fronds.points.size(); frond += WHOLE_FROND)
            for (size_t k = 0; k + 1 < bends.size(); ++k)
                for (const uint32_t half : {0u, HALF}) {
                    // Takes the low edge of the first card and the high edge of the last one. For
                    // bends 0 to 3 of the first left half, from is 0 and to is 2 * 8 + 2 = 18, so
                    // the wide card has the points 0, 1, 18 and 19.
                    const uint32_t from = frond + bends[k] * PART + half, to = frond + (bends[k + 1] - 1) * PART + half + 2;
                    level.insert(level.end(), {from, from + 1, to, from, to, to + 1});
                }
    }
}

void palm_skirt(Shaper& s, const PalmKind& k, const std::string& material) {     // last year's fronds, dry, hang down the trunk
    const Vec3 crown = crown_of(k) - Vec3{0, k.neck + 0.15f, 0};
    for (int n = 0; n < 7; ++n) {
        const float turn = float(n) * GOLDEN * 1.7f, length_ = k.frond * (0.42f + 0.15f * chance(n, k.seed, 11));
        const Vec3 side = Vec3{std::cos(turn), 0, -std::sin(turn)} * (k.width * 0.8f), out{std::sin(turn), 0, std::cos(turn)};
        // Starts just outside the top of the trunk, and goes 0.35 m out for each metre down, about
        // 19 degrees off plumb.
        const Vec3 from = crown + out * (k.trunk * 0.8f), to = from + out * (length_ * 0.35f) - Vec3{0, length_, 0};
        s.leaf(k.leaf, {0.92f, 0.68f, 0.42f, 0.7f}, material);
        card(s, {from - side, from + side, to + side, to - side}, crown, WHOLE);
    }
}

void coconuts(Shaper& s, const PalmKind& k) {
    for (int n = 0; n < 5; ++n) {
        // Four steps of 1.3 rad leave a gap of 1.08 between the last nut and the first, so the
        // ring is not quite even.
        const float a = float(n) * 1.3f + float(k.seed);
        s.with(PLAIN, n % 2 ? Color{0.50f, 0.45f, 0.20f} : Color{0.62f, 0.42f, 0.20f}).open(0.7f).ball(crown_of(k) + Vec3{0.24f * std::sin(a), -0.30f, 0.24f * std::cos(a)}, 0.13f, 5);
    }
}

void foliage(Shaper& s, Vec3 middle, Vec3 half, int cards, int leaf, int seed, const std::string& material) {
    for (int k = 0; k < cards; ++k) {
        // Equal steps in height spread the cards evenly over a ball. With 7 cards, high goes from
        // -0.86 to 0.86 and the middle card, at 0, stands furthest out.
        const float a = float(k) * GOLDEN + float(seed), high = (float(k) + 0.5f) / float(cards) * 2 - 1, ring = std::sqrt(std::max(0.0f, 1 - high * high)) * 0.55f;
        const Vec3 out{std::sin(a) * ring, high * 0.5f, std::cos(a) * ring}, at = middle + out * half;
        // Since high stays within -1 and 1, tilt stays below 0.8 and the root for the upright part
        // is real. Cards near the top and the bottom lean in more.
        const float size = 0.62f + 0.16f * chance(k, seed, 1), tilt = 0.25f + 0.55f * std::abs(high);
        const Vec3 right = Vec3{std::cos(a), 0, -std::sin(a)} * half * size;
        const Vec3 up = Vec3{-std::sin(a) * tilt, std::sqrt(1 - tilt * tilt), -std::cos(a) * tilt} * half * size;
        const float tone = 0.74f + 0.3f * chance(k, seed, 2);
        // The mark has to be set before leaf and is gone again before the card is made: leaf is
        // what takes it in. Left standing, it would pass to whatever is shaped next.
        s.seed = ROUND;
        s.leaf(leaf, {tone, tone, tone, lerp(0.65f, 1.0f, high * 0.5f + 0.5f)}, material);
        s.seed = 0;
        card(s, {at - right - up, at + right - up, at + right + up, at - right + up}, middle - Vec3{0, half.y * 0.4f, 0}, WHOLE);
    }
}

void broad_tree(Shaper& s, float height, float crown, int leaf, Color bark, int seed, const std::string& material) {
    // Everything is in proportion to the height: at 8 m the trunk forks at 3.04 m, the four limbs
    // end at 5.76 m and the top heap has its middle at 6.72 m.
    const float fork = height * 0.38f;
    s.with(BARK, bark).tube({{0, 0, 0}, {0.05f, fork * 0.6f, 0}, {0, fork, 0.04f}}, 0.20f, 6, 0.15f);
    for (int k = 0; k < 4; ++k) {
        const float a = float(k) * PI / 2 + 0.5f + float(seed);
        const Vec3 tip{std::sin(a) * crown * 0.5f, height * 0.72f, std::cos(a) * crown * 0.5f};
        s.with(BARK, bark).tube({{0, fork, 0}, tip * 0.5f + Vec3{0, fork * 0.35f, 0}, tip}, 0.11f, 4, 0.04f);
        foliage(s, tip + Vec3{0, height * 0.03f, 0}, {crown * 0.62f, height * 0.22f, crown * 0.62f}, 7, leaf, seed * 4 + k, material);
    }
    foliage(s, {0, height * 0.84f, 0}, {crown * 0.66f, height * 0.2f, crown * 0.66f}, 8, leaf, seed * 4 + 5, material);
}

// ---- trees of squares and avenues

namespace {

struct Clump { Vec3 middle, half; };                 // a heap of leafy twigs at the end of a limb

// Cards look outwards, each a little askew, so that the edge is ragged from every side. What lies low in the crown is dark.
void leafy(Shaper& s, const Clump& c, Vec3 heart, float low, float high, int cards, int leaf, int seed, const std::string& material, float size = 0.80f) {
    for (int k = 0; k < cards; ++k) {
        // Covers the top and the flanks of the heap and little of its underside. With 6 cards, up
        // goes from 0.84 to -0.29; it stays between -0.4 and 0.95 for any count, so the root is
        // real.
        const float a = float(k) * GOLDEN + float(seed) * 1.7f, up = 0.95f - 1.35f * (float(k) + 0.5f) / float(cards), ring = std::sqrt(1 - up * up);
        const Vec3 out{std::sin(a) * ring, up, std::cos(a) * ring}, at = c.middle + out * c.half * 0.52f;
        const Vec3 askew{chance(k, seed, 1) - 0.5f, 0.7f * (chance(k, seed, 2) - 0.5f), chance(k, seed, 3) - 0.5f}, face = unit(out * Vec3{1, 0.8f, 1} + askew * 1.1f);
        // A card that looks nearly straight up or down has no usable cross product with UP, so the
        // x axis stands in.
        const Vec3 right = unit(cross(std::abs(face.y) > 0.95f ? Vec3{1, 0, 0} : UP, face)), above = cross(face, right);
        const float half = size * (0.9f + 0.25f * chance(k, seed, 4));
        // A card that stands upright is cut down towards the heap's lesser height, one that lies
        // flat keeps its breadth: for half sizes 2.6 and 1.25 that is 1.66 against 2.6, before the
        // size. Only half.x counts sideways, so heaps must be as deep as they are wide.
        const Vec3 r = right * (c.half.x * half), u = above * (lerp(c.half.x, c.half.y, std::abs(above.y) * 0.7f) * half);
        // Light depends on the height within the whole crown, not within the heap. The draw
        // without k is the same for all cards of a heap and sets it off from its neighbours.
        const float t = share((at.y - low) / (high - low)), tone = lerp(0.70f, 1.0f, t) * (0.80f + 0.16f * chance(k, seed, 5) + 0.16f * chance(seed, 9)), young = chance(k, seed, 6) * 0.10f;
        s.seed = ROUND;
        s.leaf(leaf, {share(tone * (1 + young)), share(tone), share(tone * (0.95f - young)), lerp(0.70f, 1.0f, t)}, material);
        s.seed = 0;
        card(s, {at - r - u, at + r - u, at + r + u, at - r + u}, heart, WHOLE);
    }
}

// Who stands below a crown sees its lowest twigs: drawn first, they hide the others, which then cost nothing.
void lowest_first(Shaper& s, const std::string& material, size_t since) {
    gltf::Surface& leaves = s.mesh.surface(material);
    using Twig = std::array<uint32_t, 6>;
    // Each card is six indices, two triangles. All that came into this surface after since must be
    // such cards, or the sort would tear triangles apart.
    std::vector<Twig> twigs((leaves.indices.size() - since) / 6);
    if (twigs.empty()) return;
    std::memcpy(twigs.data(), leaves.indices.data() + since, twigs.size() * sizeof(Twig));
    // The first and third index are opposite corners, so the sum is twice the height of the card's
    // middle, which is enough to compare.
    const auto high = [&](const Twig& t) { return leaves.points[t[0]].y + leaves.points[t[2]].y; };
    std::stable_sort(twigs.begin(), twigs.end(), [&](const Twig& a, const Twig& b) { return high(a) < high(b); });
    std::memcpy(leaves.indices.data() + since, twigs.data(), twigs.size() * sizeof(Twig));
}

// Palms wear rings; on other trees the same bark runs up the trunk.
void upright_bark(Shaper& s, const Shaper::Mark& since) {
    // Swaps the two texture directions of bark points added after the mark, and leaves other
    // layers alone. Run it once a tree: a second run would turn the bark back.
    for (size_t i = 0; i < s.mesh.surfaces.size(); ++i) {
        gltf::Surface& surface = s.mesh.surfaces[i];
        // A surface that began after the mark has no entry there, so all its points are new.
        for (size_t k = i < since.points.size() ? since.points[i] : 0; k < surface.points.size(); ++k)
            if (surface.looks[k].layer == BARK) std::swap(surface.uv[k].x, surface.uv[k].y);
    }
}

// The thick of a heap, closed and drawn before its twigs: what it hides is never painted.
void thicket(Shaper& s, const Clump& c, Vec3 heart, float tone, const std::string& material) {
    constexpr int SIDES = 6;
    // Smaller than the heap, so that the twigs stick out beyond it and hide its plain faces.
    const Vec3 half = c.half * 0.68f;
    s.seed = ROUND;
    s.leaf(CLIPPED, {tone * 0.95f, tone, tone * 0.9f, 0.6f}, material);
    for (int k = 0; k < SIDES; ++k)
        for (const float up : {-1.0f, 1.0f}) {
            // Two six-sided cones, foot to foot. The lower one goes round the other way, from 0 to
            // -60 degrees where the upper goes from 0 to 60, so that the faces of both look
            // outwards.
            const float a = float(k) * 2 * PI / SIDES, b = a + up * 2 * PI / SIDES;
            const Vec3 l = c.middle + Vec3{std::sin(a), 0, std::cos(a)} * half, r = c.middle + Vec3{std::sin(b), 0, std::cos(b)} * half, tip = c.middle + UP * (up * half.y);
            const auto corner = [&](Vec3 at, Vec2 uv) { return Corner{at, unit(unit(at - heart) + UP * 0.45f), uv}; };
            // The tip is given twice: a quad closed to a triangle.
            s.smooth_quad({corner(l, {0.05f, 0.05f}), corner(r, {0.95f, 0.05f}), corner(tip, {0.5f, 0.85f}), corner(tip, {0.5f, 0.85f})});
        }
    s.seed = 0;
}

Vec3 around(int k, int count, float away, float high, float turn = 0) {
    // The angle counts from +z towards +x and may pass a full turn: place 7 of 6 is place 1.
    const float a = float(k) * 2 * PI / float(count) + turn;
    return {std::sin(a) * away, high, std::cos(a) * away};
}

}  // namespace

void shade_tree(Shaper& s, int detail, const std::string& material) {
    const Shaper::Mark bark = s.mark();
    constexpr Color BARK_GREY{0.86f, 0.80f, 0.73f};
    constexpr int LIMBS = 6;
    constexpr float FORK = 2.3f, LOW = 4.4f, HIGH = 9.0f;
    const Vec3 heart{0, 4.2f, 0};
    // Thickets, wood and twigs all ask here for the end of a limb, so they meet at the same place.
    const auto limb = [](int k) { return around(k, LIMBS, 4.0f + 0.6f * chance(k, 5, 2), 6.0f + 0.8f * chance(k, 5, 1), 0.3f); };
    const Clump top{{0.2f, 7.5f, 0}, {3.5f, 1.35f, 3.5f}};
    if (detail == 2) {
        for (int k = 0; k < LIMBS; ++k) thicket(s, {limb(k), {2.6f, 1.25f, 2.6f}}, heart, 0.62f, material);
        thicket(s, top, heart, 0.7f, material);
    }
    // Counted after the thickets, so that lowest_first sorts only the twigs and the thickets stay
    // in front of them. The three forms have 44, 21 and 5 twig cards.
    const size_t leaves = s.leaf(LEAVES_BROAD, {}, material).mesh.surface(material).indices.size();
    if (detail == 0) {
        s.with(BARK, BARK_GREY).tube({{0, 0, 0}, {0, 5, 0}}, 0.5f, 3, 0.4f);
        leafy(s, {{0, 6.6f, 0}, {6.3f, 2.6f, 6.3f}}, heart, LOW, HIGH, 5, LEAVES_BROAD, 3, material, 1.0f);
        return upright_bark(s, bark);
    }
    const bool near = detail == 2;
    if (near) {                                      // stems grown together on a wide foot, and roots that hang from the limbs
        s.with(BARK, BARK_GREY).turned({}, {{0.95f, 0}, {0.58f, 0.28f}, {0.44f, 1.0f}, {0.46f, FORK + 0.3f}}, 8);
        for (int k = 0; k < 4; ++k) s.tube({around(k, 4, 0.72f, 0, 0.4f), around(k, 4, 0.42f, 1.1f, 0.7f), around(k, 4, 0.40f, FORK + 0.4f, 1.1f)}, 0.20f, 4, 0.13f);
        for (int k = 0; k < 4; ++k) {
            // The roots hang below limbs 0, 2, 4 and 1. Without k / 3 the fourth would be place 6,
            // which is limb 0 again.
            const Vec3 from = around(k * 2 + k / 3, LIMBS, 1.75f + 0.5f * chance(k, 3), 4.3f, 0.3f);
            s.tube({from, {from.x * 1.04f, 0, from.z * 1.04f}}, 0.045f, 3, 0.075f);
        }
    } else s.with(BARK, BARK_GREY).tube({{0, 0, 0}, {0, FORK + 0.4f, 0}}, 0.66f, 4, 0.46f);
    for (int k = 0; k < LIMBS; ++k) {
        const Vec3 tip = limb(k);
        if (near) s.with(BARK, BARK_GREY).tube({{0, FORK, 0}, {tip.x * 0.52f, 4.3f, tip.z * 0.52f}, tip}, 0.21f, 4, 0.06f);
        // Fewer cards are made larger to fill the same heap.
        leafy(s, {tip, {2.6f, 1.25f, 2.6f}}, heart, LOW, HIGH, near ? 6 : 3, LEAVES_BROAD, k + 1, material, near ? 0.90f : 1.1f);
    }
    leafy(s, top, heart, LOW, HIGH, near ? 8 : 3, LEAVES_BROAD, 9, material, near ? 0.86f : 1.1f);
    upright_bark(s, bark), lowest_first(s, material, leaves);
}

void flame_tree(Shaper& s, int detail, const std::string& material) {
    const Shaper::Mark bark = s.mark();
    constexpr Color PALE_BARK{0.96f, 0.88f, 0.78f};
    constexpr int LIMBS = 5;
    constexpr float FORK = 1.9f, LOW = 3.8f, HIGH = 6.2f;
    const Vec3 heart{0, 2.2f, 0};
    const bool near = detail == 2;
    const auto limb = [](int k) { return around(k, LIMBS, 2.35f + 0.35f * chance(k, 7, 1), 4.7f + 0.5f * chance(k, 7, 2), 0.5f); };
    // As with the shade tree, thickets come before the count of indices, so the sort leaves them
    // first.
    for (int k = 0; near && k < LIMBS; ++k) thicket(s, {limb(k) - UP * 0.12f, {1.9f, 0.62f, 1.9f}}, heart, 0.7f, material);
    const size_t leaves = s.leaf(LEAVES_BROAD, {}, material).mesh.surface(material).indices.size();
    // The plain trunk runs up to 4.2 m because no limbs are drawn; near by it stops just above the
    // fork, where the limbs take over.
    s.with(BARK, PALE_BARK).tube(near ? std::vector<Vec3>{{0, 0, 0}, {0.02f, 1.0f, 0}, {0, FORK + 0.15f, 0.03f}} : std::vector<Vec3>{{0, 0, 0}, {0, 4.2f, 0}}, 0.22f, near ? 6 : 3, 0.15f);
    if (detail == 0) leafy(s, {{0, 5.0f, 0}, {4.0f, 1.3f, 4.0f}}, heart, LOW, HIGH, 4, POINCIANA, 2, material, 1.0f);
    else leafy(s, {{0, 5.5f, 0}, {2.1f, 0.7f, 2.1f}}, heart, LOW, HIGH, near ? 6 : 3, POINCIANA, 40, material, near ? 0.84f : 1.05f);
    for (int k = 0; detail && k < LIMBS; ++k) {
        const Vec3 tip = limb(k);
        if (near) s.with(BARK, PALE_BARK).tube({{0, FORK, 0}, {tip.x * 0.42f, 3.5f, tip.z * 0.42f}, tip}, 0.12f, 4, 0.035f);
        if (near) leafy(s, {tip - Vec3{0, 0.35f, 0}, {1.75f, 0.55f, 1.75f}}, heart, LOW, HIGH, 2, LEAVES_BROAD, k + 20, material, 0.95f);       // ferny shade below
        leafy(s, {tip, {1.9f, 0.75f, 1.9f}}, heart, LOW, HIGH, near ? 6 : 3, POINCIANA, k + 30, material, near ? 0.84f : 1.05f);
    }
    upright_bark(s, bark), lowest_first(s, material, leaves);
}

void royal_palm(Shaper& s, int detail, const std::string& material) {
    // The lean must stay 0: the column is built on the axis, while palm_crown sets its fronds at
    // crown_of.
    constexpr PalmKind ROYAL{FROND_ROYAL, {0.80f, 0.78f, 0.75f}, 10.4f, 0.2f, 1.7f, 15, 3.5f, 0.50f, 0.95f, 1.25f, 0.0f, 0, 21};
    const float top = ROYAL.height - ROYAL.neck;
    const int sides = detail == 2 ? 8 : 3;
    if (detail == 2) s.with(CONCRETE, ROYAL.bark).turned({}, {{0.22f, 0}, {0.20f, 0.30f}, {0.18f, 1.8f}, {0.215f, 4.8f}, {0.135f, top}}, sides);
    else s.with(CONCRETE, ROYAL.bark).tube({{0, 0, 0}, {0, top, 0}}, 0.215f, sides, 0.15f);
    s.with(PLAIN, {0.47f, 0.62f, 0.30f}, 0, 130).turned({0, top, 0}, detail == 2 ? Path{{0.135f, 0}, {0.17f, 0.3f}, {0.08f, ROYAL.neck}} : Path{{0.17f, 0}, {0.08f, ROYAL.neck}}, sides);
    palm_crown(s, ROYAL, detail, material);
}

void hedge(Shaper& s, float length_, float depth, float height) {
    const float x = length_ / 2, z = depth / 2;
    // A dark core, so that one can't look through between the leaves.
    s.with(PLAIN, {0.13f, 0.20f, 0.10f}).box({-x + 0.02f, 0, -z * 0.6f}, {x - 0.02f, height - 0.10f, z * 0.6f}, "y");
    // Shears leave it narrow at the foot and round at its shoulders; it goes on into the next one.
    const struct { float half, up, tone; } CUT[] = {{z * 0.86f, 0, 0.48f}, {z, height * 0.45f, 0.74f}, {z * 0.95f, height * 0.80f, 0.84f}, {z * 0.66f, height, 0.88f}};
    const auto leaves = [&](float tone, float open) { s.leaf(CLIPPED, {tone * 0.94f, tone, tone * 0.9f, open}, "leaf_card"); };
    // Rounded to the nearest: 2.04 m gives two pieces of 1.02 m. Below half a metre the max still
    // leaves one.
    const int pieces = std::max(1, int(std::lround(length_)));       // of a metre at most
    for (size_t row = 0; row + 1 < std::size(CUT); ++row) {
        const auto &low = CUT[row], &high = CUT[row + 1];
        // The picture runs once from foot to top across the three rows, each beginning where the
        // last one ended.
        const float from = 0.01f + 0.97f * low.up / height, to = 0.01f + 0.97f * high.up / height;
        leaves((low.tone + high.tone) / 2, 0.7f + 0.1f * float(row));
        for (const float side : {-1.0f, 1.0f}) {
            // Side turns both the direction along the hedge and the one across it, half a turn in
            // all, so the corners go round the same way and both faces look outwards.
            const auto corner = [&](const auto& at, float along, float u, float v) { return Corner{{along * side, at.up, at.half * side}, unit(Vec3{0, at.up / height, side}), {u, v}}; };
            for (int k = 0; k < pieces; ++k) {
                const float l = lerp(-x, x, float(k) / float(pieces)), r = lerp(-x, x, float(k + 1) / float(pieces));
                s.smooth_quad({corner(low, l, 0.005f, from), corner(low, r, 0.995f, from), corner(high, r, 0.995f, to), corner(high, l, 0.005f, to)});
            }
            // Across the end the picture is laid in metres, not stretched to fit, so its leaves
            // match those of the long sides.
            const auto end = [&](const auto& at, float across, float v) { return Corner{{x * side, at.up, -across * at.half * side}, {side, 0, 0}, {0.5f + across * at.half, v}}; };
            s.smooth_quad({end(low, -1, from), end(low, 1, from), end(high, 1, to), end(high, -1, to)});
        }
    }
    leaves(0.94f, 1);
    // The lid lies 2 cm below the upper edge and is slightly wider than it, 0.7 against 0.66 of
    // the half depth, which closes the seam.
    const float top = height - 0.02f, half = z * 0.7f;
    for (int k = 0; k < pieces; ++k) {
        const float l = lerp(-x, x, float(k) / float(pieces)), r = lerp(-x, x, float(k + 1) / float(pieces));
        s.smooth_quad({{{l, top, half}, UP, {0.005f, 0.2f}}, {{r, top, half}, UP, {0.995f, 0.2f}}, {{r, top, -half}, UP, {0.995f, 0.9f}}, {{l, top, -half}, UP, {0.005f, 0.9f}}});
    }
    // Young twigs have grown since: nothing of it ends in a straight line.
    const int twigs = int(length_ * 9);
    for (int k = 0; k < twigs; ++k) {
        // Each twig has its own stretch of the length and is shifted only within it, so none of
        // the hedge stays bare.
        const float along = lerp(-x, x, (float(k) + chance(k, 1, 31)) / float(twigs)), across = (chance(k, 2, 31) * 2 - 1) * z * 0.85f;
        const float turn = chance(k, 3, 31) * PI, wide = 0.11f + 0.05f * chance(k, 4, 31), high = 0.10f + 0.10f * chance(k, 5, 31), tone = 0.80f + 0.22f * chance(k, 6, 31);
        // The foot sinks towards the sides, by up to 0.19 m, to follow the round shoulders, and
        // the twig leans outwards there.
        const Vec3 foot{along, height - 0.05f - 0.22f * std::abs(across / z), across}, side = Vec3{std::cos(turn), 0, std::sin(turn)} * wide, up = UP * high + Vec3{0, 0, across * 0.25f};
        s.leaf(HEDGE, {tone * 0.94f, tone, tone * 0.85f, 1}, "leaf_card");
        s.smooth_quad({{foot - side, UP, {0.01f, 0.01f}}, {foot + side, UP, {0.99f, 0.01f}}, {foot + side + up, UP, {0.99f, 0.99f}}, {foot - side + up, UP, {0.01f, 0.99f}}});
    }
}

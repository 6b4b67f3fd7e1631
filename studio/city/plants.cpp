#include "studio/city/plants.h"

#include "studio/city/noise.h"

namespace {

constexpr float GOLDEN = 2.39996f;                   // rad: neighbours in age never stand above each other

// Normals point away from the heart of the plant, so that the whole of it shades like a ball.
void card(Shaper& s, const Vec3 (&at)[4], Vec3 heart, const Vec2 (&uv)[4]) {
    Corner c[4];
    for (int k = 0; k < 4; ++k) c[k] = {at[k], unit(unit(at[k] - heart) + Vec3{0, 0.45f, 0}), uv[k]};
    s.smooth_quad({c[0], c[1], c[2], c[3]});
}
constexpr Vec2 WHOLE[4] = {{0.01f, 0.01f}, {0.99f, 0.01f}, {0.99f, 0.99f}, {0.01f, 0.99f}};

constexpr int BENDS = 5;                             // parts of a frond near by

struct Frond { float turn, rise, length, half, age; };

Frond frond(const PalmKind& k, int number, int count) {       // young ones stand up in the middle, old ones hang outside
    const float age = float(number) / float(count);
    const float size = (0.80f + 0.25f * chance(number, k.seed, 1)) * (0.75f + 0.25f * std::sin(PI * std::min(1.0f, age + 0.25f)));
    return {float(number) * GOLDEN + 0.3f * chance(number, k.seed), lerp(k.youngest, k.oldest, age) + 0.15f * chance(number, k.seed, 2),
            k.frond * size, k.width * (0.9f + 0.2f * chance(number, k.seed, 3)), age};
}

void flat_frond(Shaper& s, const Frond& f, Vec3 crown, Vec3 heart) {
    const float low = lerp(0.7f, -0.45f, f.age);
    const Vec3 side = Vec3{std::cos(f.turn), 0, -std::sin(f.turn)} * (f.half * 1.7f);
    const Vec3 tip = crown + Vec3{std::sin(f.turn) * std::cos(low), std::sin(low), std::cos(f.turn) * std::cos(low)} * (f.length * 0.9f);
    card(s, {crown - side, crown + side, tip + side, tip - side}, heart, WHOLE);
}

// Two halves that hang from the rib like a roof.
void bent_frond(Shaper& s, const PalmKind& k, const Frond& f, Vec3 crown, Vec3 heart, int steps) {
    const Vec3 side{std::cos(f.turn), 0, -std::sin(f.turn)};
    Vec3 at = crown, was = at, was_left, was_right;
    float rise = f.rise;
    for (int i = 0; i <= steps; ++i) {
        const float t = float(i) / float(steps), v = 0.01f + 0.98f * t;
        const Vec3 ahead{std::sin(f.turn) * std::cos(rise), std::sin(rise), std::cos(f.turn) * std::cos(rise)}, up = cross(side, ahead);
        const Vec3 hang = (up.y < 0 ? up * -1 : up) * (-f.half * (k.neck > 0 ? 0.45f : 0.75f));
        const Vec3 left = at - side * f.half + hang, right = at + side * f.half + hang;
        if (i > 0) {
            const float v0 = 0.01f + 0.98f * float(i - 1) / float(steps);
            card(s, {was_left, was, at, left}, heart, {{0.01f, v0}, {0.5f, v0}, {0.5f, v}, {0.01f, v}});
            card(s, {was, was_right, right, at}, heart, {{0.5f, v0}, {0.99f, v0}, {0.99f, v}, {0.5f, v}});
        }
        was_left = left, was_right = right, was = at;
        at = at + ahead * (f.length / float(steps)), rise -= k.droop * (0.5f + t) * 2.2f / float(steps);
    }
}

}  // namespace

Vec3 crown_of(const PalmKind& k) { return {k.lean, k.height, 0}; }

void palm_trunk(Shaper& s, const PalmKind& k, int sides, int parts) {
    std::vector<Vec3> line;
    const float top = k.height - k.neck;
    for (int i = 0; i <= parts; ++i) {
        const float t = float(i) / float(parts);
        line.push_back({k.lean * smoothstep(0, 1, t), t * top, 0});    // upright at the foot, where the game has a post
    }
    s.with(BARK, k.bark).tube(line, k.trunk, sides, k.trunk * 0.74f);
    if (k.neck > 0) s.with(PLAIN, {0.45f, 0.62f, 0.30f}, 0, 100).turned({k.lean, top, 0}, {{k.trunk * 0.76f, 0}, {k.trunk * 0.92f, 0.25f}, {k.trunk * 0.45f, k.neck}}, sides);
}

void palm_crown(Shaper& s, const PalmKind& k, int detail, const std::string& material) {
    const Vec3 crown = crown_of(k), heart = crown - Vec3{0, 0.9f, 0};
    const int count = detail == 2 ? k.fronds : detail == 1 ? k.fronds * 2 / 3 : std::min(9, k.fronds);
    for (int n = 0; n < count; ++n) {
        const Frond f = frond(k, n, count);
        const float tone = lerp(0.92f, 0.66f, f.age) * (0.9f + 0.2f * chance(n, k.seed, 4));
        s.leaf(k.leaf, {tone, tone, tone * 0.95f, lerp(1.0f, 0.6f, f.age)}, material);
        if (detail == 0) flat_frond(s, f, crown, heart);
        else bent_frond(s, k, f, crown, heart, detail == 2 ? BENDS : 2);
    }
}

void plainer_crown(gltf::Surface& fronds) {
    constexpr uint32_t HALF = 4, PART = 2 * HALF, WHOLE_FROND = BENDS * PART;        // points
    for (const std::vector<uint32_t>& bends : {std::vector<uint32_t>{0, 3, BENDS}, {0, BENDS}}) {
        std::vector<uint32_t>& level = fronds.coarser.emplace_back();
        for (uint32_t frond = 0; frond < fronds.points.size(); frond += WHOLE_FROND)
            for (size_t k = 0; k + 1 < bends.size(); ++k)
                for (const uint32_t half : {0u, HALF}) {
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
        const Vec3 from = crown + out * (k.trunk * 0.8f), to = from + out * (length_ * 0.35f) - Vec3{0, length_, 0};
        s.leaf(k.leaf, {0.92f, 0.68f, 0.42f, 0.7f}, material);
        card(s, {from - side, from + side, to + side, to - side}, crown, WHOLE);
    }
}

void coconuts(Shaper& s, const PalmKind& k) {
    for (int n = 0; n < 5; ++n) {
        const float a = float(n) * 1.3f + float(k.seed);
        s.with(PLAIN, n % 2 ? Color{0.50f, 0.45f, 0.20f} : Color{0.62f, 0.42f, 0.20f}).open(0.7f).ball(crown_of(k) + Vec3{0.24f * std::sin(a), -0.30f, 0.24f * std::cos(a)}, 0.13f, 5);
    }
}

void foliage(Shaper& s, Vec3 middle, Vec3 half, int cards, int leaf, int seed, const std::string& material) {
    for (int k = 0; k < cards; ++k) {
        const float a = float(k) * GOLDEN + float(seed), high = (float(k) + 0.5f) / float(cards) * 2 - 1, ring = std::sqrt(std::max(0.0f, 1 - high * high)) * 0.55f;
        const Vec3 out{std::sin(a) * ring, high * 0.5f, std::cos(a) * ring}, at = middle + out * half;
        const float size = 0.62f + 0.16f * chance(k, seed, 1), tilt = 0.25f + 0.55f * std::abs(high);
        const Vec3 right = Vec3{std::cos(a), 0, -std::sin(a)} * half * size;
        const Vec3 up = Vec3{-std::sin(a) * tilt, std::sqrt(1 - tilt * tilt), -std::cos(a) * tilt} * half * size;
        const float tone = 0.74f + 0.3f * chance(k, seed, 2);
        s.leaf(leaf, {tone, tone, tone, lerp(0.65f, 1.0f, high * 0.5f + 0.5f)}, material);
        card(s, {at - right - up, at + right - up, at + right + up, at - right + up}, middle - Vec3{0, half.y * 0.4f, 0}, WHOLE);
    }
}

void broad_tree(Shaper& s, float height, float crown, int leaf, Color bark, int seed, const std::string& material) {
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

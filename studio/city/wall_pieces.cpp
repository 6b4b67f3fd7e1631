/*
 * Works out what is seen at one point of a picture: colour, share of the house's colour, height
 * and roughness. piece_spot turns a piece's number into a painter and a flag for the lowest
 * storey; side_window serves windows beside and behind a house. A painter begins with a ground
 * (slab, plaster or felt), which puts the point and its Spot into a Relief, then lays things over
 * it, so what comes later covers or shades what came before. x and y run from 0 to 1 across the
 * picture, y upwards. Between calls only the outlines of words are kept here.
 */
#include "studio/city/lettering.h"
#include "studio/city/noise.h"
#include "studio/city/surfaces.h"

// What stands on blank walls and roofs: doors, pipes, vents, posters. Each picture is one piece of a wall and shares its edges with
// all others of its set. Light and shadow are painted, for without a graphics card, and from afar, there is no other relief.

namespace {

constexpr Color ZINC{0.70f, 0.73f, 0.75f}, SHADE{0.13f, 0.14f, 0.17f}, CREAM{0.95f, 0.92f, 0.84f}, RED{0.80f, 0.20f, 0.16f}, YELLOW{0.95f, 0.74f, 0.18f},
    SEA{0.16f, 0.50f, 0.52f}, IRON{0.20f, 0.22f, 0.25f}, BRICKS{0.66f, 0.38f, 0.29f}, LEAF_GREEN{0.24f, 0.44f, 0.20f};

// Goes down to the whole number below, so patterns run on evenly left of zero too: frac(-0.2) is
// 0.8, where cutting off the decimals would leave -0.2.
float frac(float v) { return v - std::floor(v); }

// How far p lies outside of a rectangle; inside it is negative.
float beyond(Vec2 p, Vec2 low, Vec2 high) {
    // Each part is negative between its two sides and grows outside them. Inside, the nearest side
    // counts: in a unit square (0.5, 0.9) gives -0.1. Past a corner both parts count, so (1.3,
    // 1.4) gives 0.5 and shadows get round corners.
    const Vec2 d{std::max(low.x - p.x, p.x - high.x), std::max(low.y - p.y, p.y - high.y)};
    return std::min(std::max(d.x, d.y), 0.0f) + length(Vec2{std::max(d.x, 0.0f), std::max(d.y, 0.0f)});
}

// One spot of a wall on which things are laid, one over the other.
struct Relief {
    Vec2 p;
    Spot s;
    float edge = 0.008f;                             // how wide the bright and dark edges of things are

    // The tint fades along with the colour, so a painted thing keeps its own hue and does not take
    // on the house's. Height and roughness stay as the thing below left them.
    void paint(Color c, float cover = 1) { s.color = lerp(s.color, c, cover), s.tint = lerp(s.tint, 0, cover); }
    // A negative value brightens, which is how glows and pale edges are made. Repeated calls
    // multiply: two of 0.5 leave a quarter of the light.
    void darken(float by) { s.color = s.color * (1 - by); }
    // The soft rim of a shadow grows with the depth of the thing. At 0.07 deep it begins 0.035
    // outside the shifted outline and reaches its full 0.52 at 0.028 inside it.
    void shadow(float from_light, float deep) { darken(0.52f * smoothstep(deep * 0.5f, -deep * 0.4f, from_light)); }

    // A box that stands out by `deep`; true where it covers the spot. It shades what lies below and to its right.
    bool box(Vec2 low, Vec2 high, Color c, float deep, float tint = 0) {
        // A miss still darkens the spot, so callers have to make the call for points outside too
        // and not test the rectangle first. A hit replaces colour, tint, height and roughness,
        // hiding whatever was laid before.
        const float d = beyond(p, low, high);
        if (d > 0) {
            // The point is moved up and left, against the fall of light; if it lands in the box,
            // the spot lies in shadow. For 0.07 deep the shadow reaches 0.07 lower and about 0.039
            // further right. The second term is a thin dark seam close around the box.
            shadow(beyond(p + Vec2{-0.55f, 1} * deep, low, high), deep), darken(0.22f * smoothstep(0.016f, 0, d));
            return false;
        }
        const float lit = 0.16f * smoothstep(edge, 0, high.y - p.y) + 0.08f * smoothstep(edge, 0, p.x - low.x);
        const float dark = 0.30f * smoothstep(edge, 0, p.y - low.y) + 0.18f * smoothstep(edge, 0, high.x - p.x);
        s = {c * (1 + lit - dark), tint, deep, 0.6f};
        return true;
    }
    // An upright pipe or duct.
    bool pipe(float x, float half, float from, float to, Color c, float deep) {
        // Takes shadow, height and outline from box, but then sets the colour anew, so the bright
        // and dark edges of a box do not show.
        if (!box({x - half, from}, {x + half, to}, c, deep)) return false;
        // Runs from -1 at the left side to 1 at the right. The brightest line lies at -0.35, with
        // 1.10 of the colour. At the right side the value under the root would be about -0.09; max
        // holds it at 0, so the colour is 0.72 of `c` and not NaN.
        const float across = (p.x - x) / half;
        s.color = c * (0.72f + 0.38f * std::sqrt(std::max(0.0f, 1 - (across + 0.35f) * (across + 0.35f) * 0.6f)));
        return true;
    }
    bool disc(Vec2 middle, float radius, Color c, float deep) {
        const float d = length(p - middle) - radius;
        if (d > 0) shadow(length(p + Vec2{-0.55f, 1} * deep - middle) - radius, deep);
        else s = {c, 0, deep, 0.6f};
        return d <= 0;
    }
    // Slats are counted from the lower side, each dark at its foot with 0.42 of the colour and
    // about full further up. The height stays that of the box under them, so that box has to be
    // drawn first.
    void louvres(Vec2 low, Vec2 high, float each, Color c) {
        if (beyond(p, low, high) < 0) s.color = c * (0.42f + 0.6f * smoothstep(0.1f, 0.8f, frac((p.y - low.y) / each))), s.tint = 0;
    }
    void words(const Lines& text, float thick, Color c) { paint(c, smoothstep(thick + 0.004f, thick - 0.002f, distance(text, p))); }
    // Rain carries dirt down from whatever stands out.
    void drips(float from, float to, float below, float long_, int seed) {
        if (p.x < from || p.x > to || p.y > below || p.y < below - long_) return;
        // Each run is 1/90 of the picture wide and has its own length: where chance gives 0, a
        // quarter of `long_` and a faint 0.105 at the top; where it gives 1, the whole length and
        // 0.30.
        const float run = chance(int(p.x * 90), 0, seed), down = (below - p.y) / (long_ * (0.25f + 0.75f * run));
        darken(0.30f * smoothstep(1, 0, down) * (0.35f + 0.65f * run));
    }
};

Lines word(const char* text, Vec2 at, float high, float width) { return fit(block(text), at, high, width); }

// ---- halls: pieces of some 5 m, cast in slabs

Relief slab(float x, float y, bool foot) {
    Relief r{{x, y}, wall_spot(STUCCO, x * 3, y * 3)};
    // The streaks repeat after 30 steps, which is just one width, so left and right sides agree.
    // Upwards they do not repeat within a picture, and 4 * y * (1 - y) fades them to nothing at
    // both ends instead, with 1 in the middle.
    const float streaks = noise(x * 30, y * 3, 30, 311) * 4 * y * (1 - y);
    r.s.color = r.s.color * (0.985f + 0.035f * streaks);
    // Half a joint is drawn along each side; the neighbouring piece brings the other half.
    r.darken(0.42f * smoothstep(0.007f, 0.002f, std::min(x, 1 - x)));
    r.darken(0.36f * smoothstep(0.006f, 0.002f, std::min(y, 1 - y)));
    // Folding around the middle makes four holes out of one, at 0.18 and 0.82 each way.
    const float hole = length(Vec2{std::abs(x - 0.5f) - 0.32f, std::abs(y - 0.5f) - 0.32f});
    r.darken(0.35f * smoothstep(0.010f, 0.006f, hole));
    if (!foot) return r;
    const float splash = 0.13f + 0.012f * noise(x * 14, 0.5f, 14, 312);
    r.darken(0.46f * smoothstep(splash + 0.003f, splash - 0.003f, y) + 0.12f * smoothstep(0.12f, 0, y));
    return r;
}

void hazard(Relief& r, Vec2 low, Vec2 high, float each) {
    if (beyond(r.p, low, high) < 0) r.paint(frac((r.p.x + r.p.y) / each) < 0.5f ? YELLOW : SHADE);
}

Spot stage_door(float x, float y, bool foot) {       // actors and fire brigade
    // The outlines are made once, at the first call, as the function runs for every point. Their x
    // of 0.835 is the middle of the sign drawn below from 0.75 to 0.92, so move both together.
    static const Lines NO_ENTRY = word("NO ENTRY", {0.835f, 0.380f}, 0.034f, 0.15f), WHILE = word("WHILE LAMP", {0.835f, 0.337f}, 0.022f, 0.15f),
                       RED_LAMP = word("IS RED", {0.835f, 0.300f}, 0.022f, 0.15f);
    Relief r = slab(x, y, foot);
    if (!foot) {
        r.drips(0.30f, 0.70f, 0.60f, 0.5f, 21);
        if (r.box({0.29f, 0.60f}, {0.71f, 0.80f}, ZINC, 0.02f)) r.louvres({0.31f, 0.62f}, {0.69f, 0.78f}, 0.022f, ZINC);
        return r.s;
    }
    if (r.box({0.30f, 0}, {0.70f, 0.54f}, CREAM * 0.92f, 0.012f)) {
        const float leaf = std::abs(x - 0.5f);
        if (beyond(r.p, {0.32f, 0}, {0.68f, 0.52f}) < 0) {
            r.paint(SEA * (0.80f + 0.10f * smoothstep(0, 0.5f, y)));
            if (leaf < 0.003f) r.paint(SHADE);
            if (std::abs(leaf - 0.09f) < 0.028f && std::abs(y - 0.39f) < 0.06f) r.paint(std::abs(std::abs(leaf - 0.09f) - 0.025f) < 0.004f ? CREAM : lerp(SHADE, ZINC, (y - 0.33f) * 4));
            if (std::abs(leaf - 0.085f) < 0.06f && std::abs(y - 0.215f) < 0.009f) r.paint(ZINC * (y > 0.215f ? 1.15f : 0.8f));
            if (y < 0.06f) r.paint(ZINC * 0.8f);
        }
    }
    r.box({0.26f, 0.575f}, {0.74f, 0.605f}, CREAM, 0.07f);
    r.darken(-0.35f * smoothstep(0.10f, 0.0f, length(r.p - Vec2{0.5f, 0.66f})));
    if (r.box({0.465f, 0.635f}, {0.535f, 0.695f}, RED, 0.02f)) r.paint({1.0f, 0.45f, 0.32f}, smoothstep(0.03f, 0.0f, length(r.p - Vec2{0.5f, 0.665f})));
    if (r.box({0.75f, 0.28f}, {0.92f, 0.44f}, CREAM, 0.01f)) r.words(NO_ENTRY, 0.0042f, RED), r.words(WHILE, 0.0026f, SHADE), r.words(RED_LAMP, 0.0026f, SHADE);
    if (r.box({0.09f, 0.20f}, {0.20f, 0.36f}, RED, 0.03f) && length(r.p - Vec2{0.145f, 0.28f}) < 0.04f) r.paint(CREAM * (length(r.p - Vec2{0.145f, 0.28f}) < 0.02f ? 0.5f : 0.9f));
    for (const float at : {0.24f, 0.76f})
        if (r.pipe(at, 0.014f, 0, 0.2f, YELLOW, 0.03f) && frac(y / 0.08f) < 0.35f) r.s.color = r.s.color * 0.2f;
    return r.s;
}

Spot stage_air(float x, float y, bool foot) {        // machines that cool the lamps' heat, and the duct up to the roof
    Relief r = slab(x, y, foot);
    // In upper pieces the duct starts below the picture and ends above it, so no end or rim shows
    // at the joins. At the foot it starts at 0.46, a little under the machine's top at 0.47, and
    // no gap is left.
    const float low = foot ? 0.46f : -0.2f;
    if (r.pipe(0.54f, 0.105f, low, 1.2f, ZINC, 0.07f)) {
        // Distance to the nearest quarter of the height: y = 0.30 gives 0.05. Seams also lie at 0
        // and 1, where two pieces meet and each draws half.
        const float seam = std::abs(frac(y * 4 + 0.5f) - 0.5f) / 4;
        r.darken(0.35f * smoothstep(0.008f, 0.004f, seam) - 0.12f * smoothstep(0.016f, 0.010f, std::abs(seam - 0.012f)));
    }
    if (std::abs(std::abs(y - 0.5f) - 0.25f) < 0.012f && std::abs(x - 0.54f) < 0.15f && std::abs(x - 0.54f) > 0.105f) r.paint(IRON);
    if (!foot) return r.s;
    r.box({0.12f, 0}, {0.90f, 0.06f}, {0.62f, 0.61f, 0.58f}, 0.06f);
    if (r.box({0.14f, 0.06f}, {0.88f, 0.47f}, {0.80f, 0.82f, 0.80f}, 0.08f)) {
        for (const float at : {0.29f, 0.54f}) {
            const float d = length(r.p - Vec2{at, 0.27f});
            // The angle is multiplied by a whole number, five for five blades, so that the pattern
            // closes where atan2 jumps from pi to -pi; adding d * 30 bends the blades.
            if (d < 0.108f) r.paint(SHADE * (d > 0.098f ? 3.5f : 1.0f + 1.1f * std::pow(0.5f + 0.5f * std::sin(std::atan2(y - 0.27f, x - at) * 5 + d * 30), 2.0f)));
            if (d < 0.024f || (d < 0.1f && frac(d / 0.025f) < 0.22f)) r.paint(ZINC * 0.8f);
        }
        r.louvres({0.69f, 0.12f}, {0.85f, 0.42f}, 0.026f, {0.74f, 0.76f, 0.75f});
        if (std::abs(x - 0.67f) < 0.003f || std::abs(x - 0.415f) < 0.002f) r.darken(0.35f);
    }
    return r.s;
}

Spot stage_gate(float x, float y, bool foot) {       // as high as scenery
    static const Lines CLEAR = word("KEEP CLEAR", {0.42f, 0.50f}, 0.055f, 0.48f), PARKING = word("NO PARKING", {0.42f, 0.42f}, 0.035f, 0.48f);
    Relief r = slab(x, y, foot);
    if (!foot) {                                     // lamps that light the yard
        for (const float at : {0.26f, 0.74f}) {
            r.darken(-0.10f * smoothstep(0.30f, 0.0f, length(Vec2{(x - at) * 1.6f, y - 0.16f})));
            r.box({at - 0.012f, 0.24f}, {at + 0.012f, 0.34f}, IRON, 0.02f), r.box({at - 0.07f, 0.20f}, {at + 0.07f, 0.26f}, IRON * 1.3f, 0.05f);
        }
        return r.s;
    }
    r.box({0.02f, 0.895f}, {0.98f, 0.93f}, IRON * 1.4f, 0.05f);
    if (!r.box({0.07f, 0.005f}, {0.93f, 0.89f}, Color{1, 1, 1} * 0.66f, 0.035f, 1)) return r.s;
    // The gate is 0.86 wide, so 0.0478 makes 18 ribs. The next line sets the colour alone and
    // keeps the tint of 1 that box has given.
    const float rib = frac((x - 0.07f) / 0.0478f);   // sheets of folded steel, in the house's colour
    r.s.color = Color{1, 1, 1} * (0.60f + 0.13f * smoothstep(0.05f, 0.25f, rib) - 0.15f * smoothstep(0.75f, 0.95f, rib));
    for (const float at : {0.30f, 0.60f, 0.865f}) r.darken(0.25f * smoothstep(0.012f, 0.006f, std::abs(y - at)));
    // Words and stripes go through paint, which sets the tint to 0, so they look alike on a gate
    // of whatever colour.
    r.words(CLEAR, 0.0085f, CREAM), r.words(PARKING, 0.005f, CREAM);
    hazard(r, {0.07f, 0.005f}, {0.93f, 0.06f}, 0.08f);
    const float wicket = beyond(r.p, {0.72f, 0.01f}, {0.89f, 0.43f});
    r.darken(0.5f * smoothstep(0.006f, 0.002f, std::abs(wicket)));
    if (std::abs(x - 0.75f) < 0.008f && std::abs(y - 0.22f) < 0.02f) r.paint(ZINC);
    return r.s;
}

Spot stage_ladder(float x, float y, bool foot) {     // up to the lamps, and the cables that feed them
    Relief r = slab(x, y, foot);
    for (const float at : {0.16f, 0.20f, 0.24f}) r.pipe(at, 0.009f, foot ? 0.45f : -0.2f, 1.2f, ZINC * 0.85f, 0.012f);
    if (std::abs(frac(y * 4) - 0.5f) < 0.05f && x > 0.14f && x < 0.26f) r.paint(IRON);
    const float low = foot ? 0.42f : -0.2f;
    if (y > low + 0.06f) {                           // a cage of hoops
        for (const float at : {0.575f, 0.69f, 0.805f}) r.box({at - 0.004f, low + 0.06f}, {at + 0.004f, 1.2f}, IRON * 1.6f, 0.05f);
        if (frac(y * 5 + 0.3f) < 0.07f && x > 0.575f && x < 0.805f) r.paint(IRON * 1.6f);
    }
    // Sixteen rungs and, above, five hoops to a piece: whole numbers, so the spacing runs on
    // without a break from one piece to the next.
    if (y > low && x > 0.62f && x < 0.76f && frac(y * 16) < 0.2f) r.paint(YELLOW * 0.9f);
    for (const float at : {0.62f, 0.76f}) r.pipe(at, 0.009f, low, 1.2f, YELLOW, 0.02f);
    if (!foot) return r.s;
    if (r.box({0.09f, 0.08f}, {0.32f, 0.46f}, {0.55f, 0.62f, 0.56f}, 0.05f)) {
        if (std::abs(x - 0.205f) < 0.003f) r.darken(0.4f);
        const Vec2 sign{std::abs(x - 0.148f), y - 0.34f};
        if (sign.y > -0.03f && sign.y < 0.03f - sign.x * 1.7f) r.paint(sign.x < 0.004f && sign.y < 0.012f ? SHADE : YELLOW);
        r.louvres({0.225f, 0.13f}, {0.30f, 0.20f}, 0.018f, {0.55f, 0.62f, 0.56f});
    }
    if (r.box({0.44f, 0}, {0.56f, 0.21f}, SEA, 0.05f) && y > 0.185f) r.paint(SEA * 0.6f);       // bins
    if (r.box({0.84f, 0}, {0.95f, 0.21f}, {0.72f, 0.42f, 0.20f}, 0.05f) && y > 0.185f) r.paint({0.45f, 0.25f, 0.12f});
    return r.s;
}

// ---- sides and backs of houses: pieces of some 3.5 m; the plaster is old

Relief plaster(float x, float y, bool foot) {
    Relief r{{x, y}, wall_spot(STUCCO, x * 3, y * 3)};
    r.s.color = r.s.color * (0.99f + 0.04f * noise(x * 24, y * 3, 24, 321) * 4 * y * (1 - y));
    if (!foot) return r;
    constexpr float dado = FOOT_PAINT;
    r.darken(0.34f * smoothstep(dado + 0.002f, dado - 0.002f, y));
    r.darken(-0.10f * smoothstep(0.010f, 0.004f, std::abs(y - dado)));
    r.darken(0.18f * smoothstep(0.10f + 0.05f * noise(x * 9, 0.5f, 9, 322), 0, y));
    return r;
}

// Leaves one over the other, each with its own light, and flowers among them.
void leafage(Relief& r, Color flowers, float flowering, float lit, int seed) {
    constexpr int LEAVES = 64;                       // in a picture's width
    const Pebble leaf = pebbles(r.p.x, r.p.y, LEAVES, seed);
    // Leaves with an id below `flowering` become flowers. Among them id / flowering runs from 0 to
    // 1 and spreads the light from 0.82 to 1.12; with `flowering` at 0 no leaf passes the test,
    // and the division is not reached.
    const bool flower = leaf.id < flowering;
    const float own = flower ? 0.82f + 0.3f * leaf.id / flowering : lit + 0.55f * leaf.id;
    r.s = {(flower ? flowers : LEAF_GREEN) * (own * (0.78f + 0.22f * smoothstep(0, 0.3f, leaf.border))), 0, 0.04f, 0.9f};
}

void bush(Relief& r, Vec2 middle, float size, Color flowers, int seed) {
    const Vec2 d = r.p - middle;
    if (length(d) + size * 0.3f * noise(r.p.x * 34, r.p.y * 34, 34, seed) > size) return;
    leafage(r, flowers, 0.2f, 0.62f + 0.35f * (d.y - d.x) / size, seed);
}

void bare_bricks(Relief& r, Vec2 middle, Vec2 half, int seed) {      // where the plaster fell
    // Distance in terms of the ellipse's half axes, less 1: negative in the hole, 0 at its rim,
    // before noise frays it.
    const float d = length(Vec2{(r.p.x - middle.x) / half.x, (r.p.y - middle.y) / half.y}) - 1 + 0.35f * noise(r.p.x * 12, r.p.y * 12, 12, seed);
    if (d > 0) return r.darken(0.12f * smoothstep(0.10f, 0, d));
    // Odd rows move by half a brick. Joints take 0.07 of the length and 0.16 of the height, about
    // 0.005 and 0.004, so they look nearly equally wide.
    const int row = int(r.p.y / 0.026f);
    const float shifted = r.p.x / 0.074f + float(row % 2) * 0.5f, fx = frac(shifted), fy = frac(r.p.y / 0.026f);
    const bool joint = fx < 0.07f || fy < 0.16f;
    r.paint((joint ? Color{0.74f, 0.68f, 0.60f} : BRICKS * (0.82f + 0.3f * chance(int(shifted), row, seed))) * (1 - 0.4f * smoothstep(-0.14f, 0, d)));
}

Spot yard_door(float x, float y, bool foot) {
    Relief r = plaster(x, y, foot);
    if (!foot) {                                     // a window that somebody closed for the summer
        r.box({0.28f, 0.24f}, {0.72f, 0.28f}, CREAM, 0.04f);
        if (r.box({0.31f, 0.28f}, {0.69f, 0.78f}, CREAM, 0.012f)) {
            r.louvres({0.33f, 0.30f}, {0.67f, 0.76f}, 0.024f, SEA * 1.25f);
            if (std::abs(x - 0.5f) < 0.012f) r.paint(SEA * 1.1f);
            if (std::abs(x - 0.5f) < 0.002f) r.paint(SHADE);
        }
        r.drips(0.29f, 0.71f, 0.24f, 0.18f, 31);
        return r.s;
    }
    r.box({0.24f, 0}, {0.68f, 0.045f}, {0.70f, 0.68f, 0.64f}, 0.03f);
    if (r.box({0.29f, 0.045f}, {0.63f, 0.70f}, CREAM, 0.015f) && beyond(r.p, {0.315f, 0.045f}, {0.605f, 0.675f}) < 0) {
        r.paint(SEA * (0.95f + 0.12f * chance(int(x / 0.029f), 0, 33) - (frac(x / 0.029f) < 0.10f ? 0.3f : 0.0f)));
        if (std::abs(y - 0.15f) < 0.02f || std::abs(y - 0.57f) < 0.02f) r.darken(-0.12f);
        if (length(r.p - Vec2{0.575f, 0.34f}) < 0.011f) r.paint(YELLOW);
    }
    if (r.box({0.23f, 0.73f}, {0.69f, 0.81f}, {0.72f, 0.36f, 0.25f}, 0.09f)) r.darken(0.35f * smoothstep(0.35f, 0.05f, std::abs(frac(x / 0.033f) - 0.5f) * 2) - 0.2f * (y - 0.73f) / 0.08f);
    if (r.box({0.76f, 0.60f}, {0.82f, 0.68f}, IRON, 0.03f) && beyond(r.p, {0.77f, 0.61f}, {0.81f, 0.66f}) < 0) r.paint({1.0f, 0.86f, 0.55f});
    if (r.box({0.76f, 0}, {0.93f, 0.13f}, {0.66f, 0.47f, 0.27f}, 0.04f) && frac(y / 0.043f) < 0.22f) r.paint(SHADE);        // crates
    if (r.box({0.78f, 0.13f}, {0.91f, 0.25f}, {0.70f, 0.52f, 0.30f}, 0.04f) && frac((y - 0.13f) / 0.04f) < 0.22f) r.paint(SHADE);
    return r.s;
}

Spot yard_pipes(float x, float y, bool foot) {
    Relief r = plaster(x, y, foot);
    if (r.pipe(0.80f, 0.022f, foot ? 0.06f : -0.2f, 1.2f, CREAM * 0.95f, 0.03f)) r.darken(0.25f * smoothstep(0.012f, 0.006f, std::abs(frac(y * 2) - 0.5f) / 2));
    if (std::abs(std::abs(y - 0.5f) - 0.22f) < 0.010f && std::abs(x - 0.80f) < 0.034f) r.paint(ZINC * 0.7f);
    for (const float at : {0.22f, 0.26f}) r.pipe(at, 0.008f, foot ? 0.5f : -0.2f, 1.2f, SHADE * 2.2f, 0.012f);
    if (!foot) {                                     // a fan in the kitchen's wall
        if (r.box({0.43f, 0.44f}, {0.61f, 0.62f}, ZINC, 0.03f)) r.louvres({0.445f, 0.455f}, {0.595f, 0.605f}, 0.03f, ZINC);
        r.drips(0.43f, 0.61f, 0.44f, 0.40f, 35);
        return r.s;
    }
    for (const float at : {0.15f, 0.34f, 0.53f}) {   // a meter for each flat
        if (!r.box({at, 0.34f}, {at + 0.14f, 0.54f}, {0.62f, 0.66f, 0.64f}, 0.035f)) continue;
        const float d = length(r.p - Vec2{at + 0.07f, 0.465f});
        if (d < 0.045f) r.paint(d > 0.038f ? IRON : CREAM), r.paint(RED, d < 0.035f && std::abs(x - at - 0.07f) < 0.004f && y > 0.465f ? 1.0f : 0.0f);
        if (std::abs(y - 0.375f) < 0.008f && std::abs(x - at - 0.07f) < 0.04f) r.paint(SHADE);
    }
    r.pipe(0.41f, 0.010f, 0.02f, 0.34f, ZINC * 0.9f, 0.015f);
    if (r.box({0.10f, 0}, {0.22f, 0.20f}, LEAF_GREEN * 0.9f, 0.04f) && y > 0.175f) r.paint(LEAF_GREEN * 0.5f);
    return r.s;
}

Spot yard_cooler(float x, float y, bool foot) {
    Relief r = plaster(x, y, foot);
    // The size is the same in both cases, 0.36 by 0.22, but at the foot it hangs higher and leaves
    // room for bench and plants. Stains, brackets, fan and louvres are placed from these two
    // corners.
    const Vec2 low{0.33f, foot ? 0.58f : 0.36f}, high{0.69f, foot ? 0.80f : 0.58f};
    r.drips(low.x, high.x, low.y, 0.36f, 37);
    for (const float at : {low.x + 0.05f, high.x - 0.05f}) r.box({at - 0.008f, low.y - 0.06f}, {at + 0.008f, low.y}, IRON, 0.03f);
    if (r.box(low, high, {0.87f, 0.87f, 0.83f}, 0.07f)) {
        const Vec2 fan{low.x + 0.12f, (low.y + high.y) / 2};
        const float d = length(r.p - fan);
        if (d < 0.09f) r.paint(SHADE * (frac(d / 0.018f) < 0.3f ? 3.2f : 1.0f));
        r.louvres({low.x + 0.235f, low.y + 0.03f}, {high.x - 0.02f, high.y - 0.03f}, 0.02f, {0.82f, 0.82f, 0.78f});
    }
    if (!foot) return r.s;
    // Points outside these bounds skip the bench altogether, shadows included, so anything added
    // to it further out would be cut off.
    if (std::abs(x - 0.5f) < 0.36f && y < 0.50f && y > 0.02f) {       // a bench with pots under it
        r.box({0.16f, 0.17f}, {0.84f, 0.20f}, {0.62f, 0.40f, 0.24f}, 0.05f);
        for (const float leg : {0.20f, 0.80f}) r.box({leg - 0.012f, 0.02f}, {leg + 0.012f, 0.17f}, IRON, 0.03f);
        for (int k = 0; k < 3; ++k) {
            const float at = 0.29f + 0.21f * float(k);
            r.box({at - 0.045f, 0.20f}, {at + 0.045f, 0.285f}, {0.74f, 0.38f, 0.25f}, 0.03f);
            bush(r, {at, 0.355f}, 0.082f, k == 1 ? YELLOW : Color{0.92f, 0.28f, 0.48f}, 38 + k);
        }
    }
    return r.s;
}

Spot yard_posters(float x, float y, bool foot) {
    static const Lines SALSA = word("SALSA", {0.27f, 0.60f}, 0.055f, 0.18f), LIVE = word("LIVE", {0.27f, 0.40f}, 0.03f, 0.18f), BOXING = word("BOXING", {0.52f, 0.63f}, 0.045f, 0.19f),
                       SAT = word("SAT 9 PM", {0.52f, 0.43f}, 0.024f, 0.19f), CIRCO = word("CIRCO", {0.77f, 0.61f}, 0.05f, 0.17f);
    Relief r = plaster(x, y, foot);
    bare_bricks(r, foot ? Vec2{0.80f, 0.86f} : Vec2{0.36f, 0.52f}, foot ? Vec2{0.16f, 0.10f} : Vec2{0.22f, 0.16f}, 41);
    if (!foot) return r.s;
    // `at` is a sheet's middle and also chooses its picture below: under 0.3 the rays, up to 0.6
    // the gloves, above that the tent. Moving a sheet across those bounds changes what is printed
    // on it.
    const struct { float at, low; Color paper, ink; } SHEETS[] = {{0.27f, 0.36f, {0.95f, 0.78f, 0.30f}, RED}, {0.52f, 0.39f, {0.90f, 0.88f, 0.80f}, IRON}, {0.77f, 0.36f, {0.24f, 0.62f, 0.64f}, CREAM}};
    for (const auto& [at, low, paper, ink] : SHEETS) {
        if (!r.box({at - 0.108f, low}, {at + 0.108f, low + 0.33f}, paper, 0.004f)) continue;
        const Vec2 q{x - at, y - low - 0.16f};
        const float glove = std::abs(std::abs(q.x) - 0.045f);
        // A full turn times 1.9 is about 11.94, so close to 12 that the jump of atan2 on the left
        // hardly shows in the pattern of rays.
        if (at < 0.3f && length(q) < 0.07f) r.paint(frac(std::atan2(q.y, q.x) * 1.9f) < 0.5f ? ink : Color{0.96f, 0.50f, 0.20f});
        if (at > 0.3f && at < 0.6f && glove < 0.030f && std::abs(q.y) < 0.055f - glove) r.paint(RED);
        if (at > 0.6f && q.y > -0.09f && q.y < 0.05f && std::abs(q.x) < 0.085f * (0.06f - q.y) / 0.15f + 0.01f) r.paint(frac(q.x / 0.036f) < 0.5f ? RED : CREAM);       // the tent
    }
    r.words(SALSA, 0.0065f, RED), r.words(LIVE, 0.004f, IRON), r.words(BOXING, 0.005f, IRON), r.words(SAT, 0.003f, RED), r.words(CIRCO, 0.0055f, CREAM);
    return r.s;
}

// ---- windows beside and behind a house

void pane(Relief& r, Vec2 low, Vec2 high, int columns, int rows) {
    if (!r.box(low, high, CREAM, 0.015f)) return;
    // Place within one pane of glass, 0 to 1 each way; scaling by the pane's size below makes
    // upright and level bars equally thick. In a window 0.32 wide with two columns, fx = 0.05 is
    // 0.008 from the bar's middle and still frame.
    const float fx = frac((r.p.x - low.x) / (high.x - low.x) * float(columns)), fy = frac((r.p.y - low.y) / (high.y - low.y) * float(rows));
    const float bar = std::min(std::min(fx, 1 - fx) * (high.x - low.x) / float(columns), std::min(fy, 1 - fy) * (high.y - low.y) / float(rows));
    const float glass = smoothstep(0.011f, 0.016f, bar);
    // Towards the glass the height sinks to 0, roughness falls to 0.04 and the last value, the
    // share of glass, rises to 1. The tint is set to 0 as well.
    r.s = {lerp(r.s.color, {0.10f, 0.12f, 0.14f}, glass), 0, r.s.height * (1 - glass), lerp(0.5f, 0.04f, glass), glass};
}

void iron_rail(Relief& r, float from, float to, float low, float high) {
    if (r.p.x < from || r.p.x > to || r.p.y < low || r.p.y > high) return;
    const float post = std::abs(frac((r.p.x - from) / (to - from) * 14) - 0.5f) * 2;
    if (post > 0.72f || high - r.p.y < 0.016f || r.p.y - low < 0.012f) r.s = {IRON * (high - r.p.y < 0.008f ? 1.8f : 1.0f), 0, 0.03f, 0.5f};
}
}

// Called by window_spot for the four windows from TOWN_SIDE on, hence outside the unnamed
// namespace. Any `which` other than 0, 1 and 2 gets the awning.
Spot side_window(int which, float x, float y) {
    Relief r = plaster(x, y, false);
    if (which == 0) {                                // shutters in the house's colour, and flowers
        pane(r, {0.34f, 0.26f}, {0.66f, 0.78f}, 2, 3);
        // The slats are set straight into the colour and not with louvres, which would put the
        // tint to 0 and lose the house's colour.
        for (const float at : {0.235f, 0.765f})
            if (r.box({at - 0.085f, 0.26f}, {at + 0.085f, 0.78f}, Color{1, 1, 1} * 0.55f, 0.02f, 1) && std::abs(x - at) < 0.067f && std::abs(y - 0.52f) > 0.012f && y > 0.285f && y < 0.755f)
                r.s.color = Color{1, 1, 1} * (0.34f + 0.30f * smoothstep(0.1f, 0.8f, frac(y / 0.026f)));
        r.box({0.33f, 0.20f}, {0.67f, 0.26f}, {0.74f, 0.40f, 0.27f}, 0.05f);
        const float leaves = 0.285f + 0.035f * noise(x * 22, 0.5f, 22, 71);
        if (x > 0.335f && x < 0.665f && y > 0.245f && y < leaves) leafage(r, {0.92f, 0.26f, 0.44f}, 0.4f, 0.7f, 72);
    } else if (which == 1) {                         // a cooler in the lower half, and what drips from it
        r.drips(0.36f, 0.64f, 0.22f, 0.22f, 73);
        pane(r, {0.30f, 0.26f}, {0.70f, 0.76f}, 2, 2);
        r.box({0.27f, 0.225f}, {0.73f, 0.26f}, CREAM, 0.04f);
        if (r.box({0.36f, 0.22f}, {0.64f, 0.40f}, {0.86f, 0.86f, 0.82f}, 0.08f)) r.louvres({0.38f, 0.24f}, {0.62f, 0.38f}, 0.022f, {0.80f, 0.80f, 0.76f});
    } else if (which == 2) {                         // a door to a small balcony
        pane(r, {0.30f, 0.10f}, {0.70f, 0.80f}, 2, 4);
        r.box({0.16f, 0.05f}, {0.84f, 0.10f}, CREAM, 0.12f);
        iron_rail(r, 0.17f, 0.83f, 0.10f, 0.42f);
        for (const float at : {0.24f, 0.75f}) r.box({at - 0.035f, 0.10f}, {at + 0.035f, 0.165f}, {0.74f, 0.38f, 0.25f}, 0.03f), bush(r, {at, 0.225f}, 0.072f, {0.96f, 0.94f, 0.90f}, 74);
    } else {                                         // an awning against the afternoon
        pane(r, {0.31f, 0.24f}, {0.69f, 0.74f}, 2, 2);
        r.box({0.28f, 0.20f}, {0.72f, 0.24f}, CREAM, 0.04f);
        const float out = 0.22f + (0.80f - y) * 0.10f;
        r.darken(0.45f * smoothstep(0.46f, 0.56f, y) * (y < 0.58f && std::abs(x - 0.52f) < 0.30f ? 1.0f : 0.0f));
        if (y > 0.58f && y < 0.80f && std::abs(x - 0.5f) < out + 0.02f) {
            // Adding 0.25 puts a pale stripe in the middle, 0.0225 to either side. Pale stripes
            // have tint 0, the others tint 1 and so the house's colour.
            const bool pale = frac((x - 0.5f) / 0.09f + 0.25f) < 0.5f;
            const float lit = y < 0.62f ? 0.78f : 0.92f + 0.5f * (y - 0.62f);
            r.s = {(pale ? CREAM : Color{1, 1, 1} * 0.62f) * lit, pale ? 0.0f : 1.0f, 0.08f, 0.9f};
        }
    }
    return r.s;
}

namespace {

// ---- flat roofs from above: pieces of some 6 m of felt, strip by strip

Relief felt(float x, float y) {
    const float at = y * 3 + 0.03f * noise(x * 8, y * 8, 8, 350), seam = std::abs(at - std::round(at)) / 3;
    // Noise can push `at` below 0 or past 3; wrapped brings strip 3 back to 0 and -1 to 2, so a
    // strip cut by the picture's edge keeps its shade on the far side.
    const int strip = wrapped(int(std::floor(at)), 3);
    const float along = frac(x + 0.37f * float(strip)), end = std::min(along, 1 - along), wide = cloudy(x, y, 3, 4, 351), fine = cloudy(x, y, 80, 2, 352);
    Relief r{{x, y}, {Color{0.56f, 0.58f, 0.61f} * (0.95f + 0.16f * wide + 0.14f * fine + 0.07f * chance(strip, 0, 353)), 1, 0.002f * fine, 0.95f}};
    r.darken(0.22f * smoothstep(0.010f, 0.003f, std::min(seam, end)));
    return r;
}

Spot roof_spot(int which, float x, float y) {
    Relief r = felt(x, y);
    if (which == 0) {                                // water stands around the drain
        const float d = length(Vec2{x - 0.52f, (y - 0.48f) * 1.3f}) + 0.09f * noise(x * 7, y * 7, 7, 361);
        r.darken(0.16f * smoothstep(0.32f, 0.18f, d) - 0.06f * smoothstep(0.012f, 0.004f, std::abs(d - 0.30f)));
        if (r.disc({0.52f, 0.48f}, 0.018f, IRON, 0.01f) && frac(x * 60) < 0.4f) r.paint(SHADE);
    } else if (which == 1) {                         // cowls, and the tar around them
        for (const Vec2 at : {Vec2{0.24f, 0.66f}, {0.74f, 0.30f}}) {
            r.darken(0.15f * smoothstep(0.080f, 0.068f, length(r.p - at) + 0.012f * noise(x * 20, y * 20, 20, 362)));
            if (r.disc(at, 0.040f, ZINC, 0.02f)) r.s.color = ZINC * (0.85f + 4.0f * (y - at.y) - 2.5f * (x - at.x)), r.paint(IRON, std::abs(length(r.p - at) - 0.026f) < 0.003f ? 0.6f : 0.0f);
        }
    } else if (which == 2) {                         // skylights over the stairs and baths
        for (const Vec2 at : {Vec2{0.30f, 0.42f}, {0.54f, 0.42f}}) {
            if (!r.box(at - Vec2{0.09f, 0.09f}, at + Vec2{0.09f, 0.09f}, CREAM, 0.015f)) continue;
            const Vec2 q = r.p - at;
            if (std::max(std::abs(q.x), std::abs(q.y)) > 0.074f) continue;
            const bool upper = std::abs(q.y) > std::abs(q.x);
            r.paint(Color{0.42f, 0.58f, 0.66f} * (upper ? q.y > 0 ? 1.35f : 0.62f : q.x > 0 ? 0.78f : 1.08f));
            if (std::abs(std::abs(q.x) - std::abs(q.y)) < 0.004f) r.paint(CREAM);
        }
    } else {                                         // mended here and there
        // Corners are kept as low x, low y, high x, high y. The left patch is darker than the
        // felt; the right one, with a negative value, is paler.
        for (const Vec4 patch : {Vec4{0.10f, 0.52f, 0.42f, 0.74f}, {0.62f, 0.10f, 0.76f, 0.40f}})
            r.darken((patch.x < 0.5f ? 0.16f : -0.14f) * smoothstep(0.003f, -0.003f, beyond(r.p, {patch.x, patch.y}, {patch.z, patch.w}) + 0.004f * noise(x * 24, y * 24, 24, 364)));
    }
    return r.s;
}

}  // namespace

Spot piece_spot(int piece, float x, float y) {
    // Painters stand in the order of the piece numbers, two numbers to each: even for the foot,
    // odd for above. STAGE_PIECES + 5 gives which = 5, so stage_gate without foot. `piece` must
    // not be less than STAGE_PIECES; roofs are sorted out before the table is read.
    constexpr Spot (*WALLS_OF[])(float, float, bool) = {stage_door, stage_air, stage_gate, stage_ladder, yard_door, yard_pipes, yard_cooler, yard_posters};
    const int which = piece - STAGE_PIECES;
    return piece >= ROOF_PIECES ? roof_spot(piece - ROOF_PIECES, x, y) : WALLS_OF[which / 2](x, y, which % 2 == 0);
}

/*
 * Paints the pictures of the ground's covers. For each cover there is a function that takes a
 * place in metres and answers with a Spot: colour, height, roughness and one more number, `glass`.
 * The recipe of a cover asks ground() for its pictures; ground() hands the matching function and
 * the cover's tile width to sample(), and the recipe puts the results on the shelf, some of them
 * halved first. Turf, footprints and waves are too dear to work out at every place, so they are
 * made at the first call, kept in statics and only read from then on.
 */
#include "studio/city/noise.h"
#include "studio/city/recipes.h"
#include "studio/city/surfaces.h"

#include "platform/print.h"

// What people walk and drive on.

namespace {

constexpr int PIXELS = 1024;

// Old and new asphalt use the same noises, so their stones and patches agree; `old` only decides
// how far cracks open and whether tar is laid. Order matters: tar goes over cracks, oil over both.
Spot asphalt(float x, float y, bool old) {
    const float u = x / 6, v = y / 6;
    const float wide = cloudy(u, v, 3, 4, 1), fine = cloudy(u, v, 96, 3, 2);
    const Pebble stone = pebbles(u, v, 230, 3);
    // Edges given from high to low turn the step round: 1 up to 0.15 from the middle, 0 from 0.55
    // on.
    const float stones = smoothstep(0.55f, 0.15f, stone.middle);

    // Dark binder, paler stones worn free, wide patches where the weather got at it.
    Spot s;
    const float grey = 0.235f + 0.035f * wide + 0.03f * fine + 0.085f * stones * (stone.id - 0.25f);
    s.color = {grey * 0.98f, grey * 0.99f, grey * 1.03f};
    s.height = 0.0022f * stones * (0.4f + 0.6f * stone.id) + 0.0010f * fine + 0.002f * wide;
    s.rough = 0.86f - 0.06f * wide;

    // Cracks run along the borders of large crooked cells, and only where the ground has moved.
    const float bent_u = u + 0.055f * cloudy(u, v, 7, 5, 11), bent_v = v + 0.055f * cloudy(u, v, 7, 5, 12);
    // The place is bent before the cells are looked up, which makes their straight borders
    // crooked.
    const float border = pebbles(bent_u, bent_v, 4, 14).border * 1.5f, ground = cloudy(u, v, 2, 3, 15);
    // At a `ground` of 0.1 old asphalt is cracked to about nine tenths, new asphalt not at all:
    // there cracks begin at 0.20 and never get beyond 0.6.
    const float moved = old ? smoothstep(-0.10f, 0.15f, ground) : smoothstep(0.20f, 0.40f, ground) * 0.6f;
    const float crack = smoothstep(0.011f, 0.003f, border) * moved;
    s.color = lerp(s.color, {0.075f, 0.075f, 0.08f}, crack), s.height -= 0.006f * crack;

    // Some were sealed with tar, which stays black and smooth.
    const float sealed = old ? smoothstep(0.027f, 0.020f, border + 0.006f * fine) * smoothstep(-0.02f, -0.10f, ground) : 0;
    // Tar needs low `ground`, cracks need high: at -0.10 and below the crack is shut and the tar
    // lies alone, from there to -0.02 both show. Its band is more than twice as wide as a crack,
    // so it covers it.
    s.color = lerp(s.color, {0.115f, 0.115f, 0.125f}, sealed * 0.9f);
    // Height is blended towards a fixed level, not added to, so that tar fills the groove under
    // it.
    s.rough = lerp(s.rough, 0.62f, sealed), s.height = lerp(s.height, 0.0025f, sealed);

    const Pebble drop = pebbles(u, v, 11, 21);
    const float oil = drop.id > 0.80f ? smoothstep(0.20f, 0.05f, drop.middle + 0.05f * fine) : 0;
    s.color = lerp(s.color, {0.12f, 0.115f, 0.12f}, oil * 0.22f), s.rough -= 0.25f * oil;

    // A full crack takes 0.3 away, nearly the whole width of the step, so little is left along it.
    s.glass = smoothstep(-0.05f, 0.30f, cloudy(u, v, 3, 3, 31) + 0.10f * fine - 0.3f * crack);
    return s;
}

// Pink-grey coastal cement in slabs of half a metre, brushed, each slab a little tilted.
Spot pavement(float x, float y) {
    constexpr float EACH = 0.5f, GAP = 0.005f;       // m
    const float u = x / 4, v = y / 4;
    // int() cuts towards zero, so x and y must not be negative, or fx and fy leave 0 to 1. At x =
    // 1.3 the slab is i = 2 and fx = 0.6, which is 0.2 m from its nearer side.
    const int i = int(x / EACH), j = int(y / EACH);
    const float fx = x / EACH - float(i), fy = y / EACH - float(j), tone = chance(i, j, 40);
    const float edge = std::min({fx, 1 - fx, fy, 1 - fy}) * EACH;
    const float fine = cloudy(u, v, 128, 3, 41), wide = cloudy(u, v, 4, 4, 42);

    Spot s;
    const Pebble grit = pebbles(u, v, 260, 49);      // laid bare by many soles
    const float speck = (grit.id - 0.5f) * smoothstep(0.6f, 0.2f, grit.middle);
    s.color = Color{0.65f, 0.575f, 0.54f} * (0.94f + 0.07f * tone + 0.05f * wide + 0.045f * fine + 0.24f * speck);
    // Two chances per slab give it a slope of its own, up to 0.75 mm over its width each way.
    // Neighbours therefore meet at different heights, right where the joint is cut.
    s.height = 0.0002f * fine + 0.0015f * (chance(i, j, 43) - 0.5f) * fx + 0.0015f * (chance(i, j, 44) - 0.5f) * fy;
    s.rough = 0.84f;
    // Full up to 3 mm from the slab's side, gone at 11 mm. The neighbour does the same on its
    // side, so the groove is twice as wide.
    const float joint = smoothstep(GAP + 0.006f, GAP * 0.6f, edge);
    s.color = lerp(s.color, {0.30f, 0.28f, 0.27f}, joint * 0.85f) * (1 - 0.10f * smoothstep(0.05f, 0.0f, edge) * (0.5f + wide));
    s.height -= 0.006f * joint;

    const Pebble gum = pebbles(u, v, 17, 45);
    if (gum.id > 0.93f) s.color = lerp(s.color, {0.36f, 0.34f, 0.34f}, smoothstep(0.13f, 0.09f, gum.middle) * 0.18f);
    if (chance(i, j, 48) > 0.95f) {                  // one slab in twenty has cracked across
        // Zero along a line through the slab's middle, tilted by at most 45 degrees, so the crack
        // runs from one side to the other; the noise makes it jagged.
        const float across = std::abs((fx - 0.5f) * (chance(i, j, 46) - 0.5f) * 2 + (fy - 0.5f) + 0.05f * cloudy(u, v, 24, 3, 47));
        const float crack = smoothstep(0.006f, 0.001f, across);
        s.color = lerp(s.color, {0.28f, 0.26f, 0.25f}, crack * 0.8f), s.height -= 0.004f * crack;
    }
    s.glass = smoothstep(0.05f, 0.35f, wide + 0.3f * (tone - 0.5f)) * 0.8f;
    return s;
}

// Mown turf, blade by blade: fifty thousand strokes, the higher over the lower, clover in between, and a few flowers.
class Turf {
public:
    struct Point { Color color; float height = 0; };
    Point at(float x, float y) const { return _points[size_t(wrapped(int(y / TILE * PIXELS), PIXELS)) * PIXELS + size_t(wrapped(int(x / TILE * PIXELS), PIXELS))]; }

    // Starts as dark soil at height 0, over which any stroke wins. Blades stay below 1 and clover
    // below 0.95, so flowers at 1.1 are never hidden.
    Turf() : _points(size_t(PIXELS) * PIXELS, {{0.13f, 0.16f, 0.07f}, 0}) {
        constexpr int BLADES = 52000, LEAVES = 9000, FLOWERS = 170;
        for (int k = 0; k < BLADES; ++k) _blade(k);
        for (int k = 0; k < LEAVES; ++k) {
            const Vec2 p{chance(k, 1, 300) * PIXELS, chance(k, 2, 300) * PIXELS};
            // Leaves are dropped wherever this noise is low, so clover grows in patches. Flowers
            // other than daisies ask the same noise with a lower bound and so stand in and just
            // around those patches.
            if (_clover(p) < 0.12f) continue;
            const float turn = chance(k, 3, 300) * 2 * PI, high = 0.55f + 0.4f * chance(k, 4, 300), tone = 0.75f + 0.35f * chance(k, 5, 300);
            // 2.1 is about a third of a full turn; discs of radius 2.5 set 2.3 pixels out overlap
            // into one leaf of three.
            for (int leaf = 0; leaf < 3; ++leaf) _disc(p + forward_(turn + float(leaf) * 2.1f) * 2.3f, 2.5f, Color{0.26f, 0.40f, 0.20f} * tone, high);
        }
        for (int k = 0; k < FLOWERS; ++k) {
            const Vec2 p{chance(k, 1, 310) * PIXELS, chance(k, 2, 310) * PIXELS};
            const bool daisy = k % 5 == 0;
            if (!daisy && _clover(p) < 0.05f) continue;
            _disc(p, daisy ? 2.6f : 2.9f, daisy ? Color{0.95f, 0.80f, 0.25f} : Color{0.88f, 0.83f, 0.78f}, 1.1f);
        }
    }

private:
    static constexpr float TILE = GROUND_TILE[GRASS];
    std::vector<Point> _points;

    static Vec2 forward_(float turn) { return {std::sin(turn), std::cos(turn)}; }
    static float _clover(Vec2 p) { return cloudy(p.x / PIXELS, p.y / PIXELS, 4, 3, 64); }

    // The higher stroke stays, and of two equally high the later. Strokes that leave the picture
    // come in on the opposite side, so that it repeats. Floor comes before int(), which would
    // otherwise put -0.5 into pixel 0 instead of -1.
    void _set(Vec2 p, Color c, float height) {
        Point& there = _points[size_t(wrapped(int(std::floor(p.y)), PIXELS)) * PIXELS + size_t(wrapped(int(std::floor(p.x)), PIXELS))];
        if (height >= there.height) there = {c, height};
    }
    void _disc(Vec2 p, float radius, Color c, float height) {
        for (float y = -radius; y <= radius; ++y)
            for (float x = -radius; x <= radius; ++x)
                if (x * x + y * y < radius * radius) _set(p + Vec2{x, y}, c * (1 + 0.05f * y), height);
    }
    void _blade(int k) {                             // dark at its root, pale where it bends over
        const Vec2 root{chance(k, 1, 60) * PIXELS, chance(k, 2, 60) * PIXELS};
        const float long_ = 13 + 17 * chance(k, 3, 60), tall = 0.45f + 0.55f * chance(k, 4, 60), bend = 0.9f * (chance(k, 6, 60) - 0.5f);
        // Blades lean within 1.2 radians of one direction, as mowing leaves them; every seventh
        // lies the other way.
        float turn = 2.4f * (chance(k, 5, 60) - 0.5f) + (k % 7 ? 0 : PI);
        const float kind = chance(k, 7, 60);
        const Color tip = kind > 0.94f ? Color{0.66f, 0.62f, 0.36f} : lerp(Color{0.35f, 0.43f, 0.23f}, Color{0.49f, 0.54f, 0.31f}, kind);
        Vec2 p = root;
        for (float s = 0; s < long_; ++s) {
            const float t = s / long_;
            const Color c = lerp(Color{0.16f, 0.195f, 0.10f}, tip, smoothstep(0, 0.75f, t));
            // Height grows from a quarter of `tall` at the root to nearly all of it, so tips lie
            // over the roots of other blades.
            _set(p, c, tall * (0.25f + 0.75f * t));
            // A second, darker pixel widens the lower 70 % of the blade and leaves the tip thin.
            // It is set a little lower, so that it gives way to the blade's own line.
            if (t < 0.7f) _set(p + Vec2{1, 0}, c * 0.88f, tall * (0.2f + 0.75f * t));
            p = p + forward_(turn), turn += bend / long_;
        }
    }
};

Spot grass(float x, float y) {
    static const Turf TURF;
    const Turf::Point turf = TURF.at(x, y);
    const float u = x / 3, v = y / 3, wide = cloudy(u, v, 3, 4, 63);
    Spot s;
    s.color = turf.color * (1 + 0.10f * wide);
    s.height = 0.014f * turf.height, s.rough = 0.92f;
    s.glass = share(turf.height);                    // how high the blade reaches: the shader lets it stand up
    return s;
}

// Bare feet that went this way and that over the sand, some long ago. How deep it is trodden at a place, and how far it was pushed up.
class Tracks {
public:
    struct Dent { float deep = 0, rim = 0; };
    // Takes the strongest print at a place, not the sum, so that prints over one another dig no
    // deeper than one.
    Dent at(Vec2 p) const {
        Dent all;
        for (const Print& print : _prints) {
            const Vec2 off{around(p.x - print.at.x), around(p.y - print.at.y)};
            // Only saves time: a rim ends less than 0.2 m from the print's centre, so nothing is
            // cut off.
            if (std::abs(off.x) > 0.25f || std::abs(off.y) > 0.25f) continue;
            const float along = dot(off, print.way), aside = dot(off, Vec2{-print.way.y, print.way.x});
            const auto pressed = [&](float middle, float long_, float wide) { return std::hypot((along - middle) / long_, aside / wide); };
            // Two ellipses, the ball of the foot in front and the heel behind; `pressed` is 1 on
            // the outline of each, and the nearer one counts.
            const float from = std::min(pressed(0.045f, 0.090f, 0.052f), pressed(-0.085f, 0.050f, 0.042f));
            all.deep = std::max(all.deep, print.fresh * smoothstep(1.1f, 0.55f, from));
            // Rises just outside the outline and is gone at 1.65, a ring of pushed-up sand around
            // the dent.
            all.rim = std::max(all.rim, print.fresh * smoothstep(0.95f, 1.15f, from) * smoothstep(1.65f, 1.2f, from));
        }
        return all;
    }

    Tracks() {
        constexpr int WALKS = 9, STEPS = 6;
        constexpr float STEP = 0.62f, APART = 0.09f;             // m
        for (int k = 0; k < WALKS; ++k) {
            Vec2 p{chance(k, 1, 75) * TILE, chance(k, 2, 75) * TILE};
            float turn = chance(k, 3, 75) * 2 * PI;
            for (int step = 0; step < STEPS; ++step) {
                const Vec2 way{std::cos(turn), std::sin(turn)}, side{-way.y, way.x};
                // Steps fall left and right of the way by turns. Freshness hangs on the walk
                // alone, so a whole trail is equally old. A trail may leave the tile, since
                // around() brings it back in.
                _prints.push_back({p + side * (step % 2 ? APART : -APART), way, 0.35f + 0.65f * chance(k, 4, 75)});
                p += way * (STEP * (0.9f + 0.2f * chance(k, step, 76))), turn += 0.3f * (chance(k, step, 77) - 0.5f);
            }
        }
    }

private:
    static constexpr float TILE = GROUND_TILE[SAND];
    struct Print { Vec2 at, way; float fresh; };
    std::vector<Print> _prints;
    // The shortest way round in a repeating picture: on a tile of 4 m, an offset of 3.9 becomes
    // -0.1.
    static float around(float off) { return off - TILE * std::round(off / TILE); }
};

// Wind ripples, broken up, and people's footprints.
Spot sand(float x, float y) {
    static const Tracks TRACKS;
    const float u = x / 4, v = y / 4;
    const float fine = cloudy(u, v, 200, 2, 70), wide = cloudy(u, v, 3, 4, 71), lumps = cloudy(u, v, 22, 3, 74);
    // Shifting the place by up to about a centimetre of noise frays the outlines of the prints.
    const Tracks::Dent trodden = TRACKS.at(Vec2{x, y} + Vec2{fine, lumps} * 0.012f);
    // 26 whole waves in 4 m, one every 15 cm, bent by one noise and faded out in places by
    // another. Where a foot trod they are flattened.
    const float ripple = std::sin(2 * PI * (v * 26 + 1.6f * cloudy(u, v, 5, 3, 72))) * smoothstep(-0.2f, 0.4f, cloudy(u, v, 3, 2, 73)) * (1 - trodden.deep);
    Spot s;
    s.color = Color{0.77f, 0.65f, 0.485f} * (0.97f + 0.08f * fine + 0.05f * wide + 0.05f * lumps + 0.05f * ripple - 0.15f * trodden.deep + 0.06f * trodden.rim);
    s.height = 0.004f * ripple - 0.014f * trodden.deep + 0.006f * trodden.rim + 0.012f * wide + 0.006f * lumps + 0.0012f * fine, s.rough = 0.95f;
    return s;
}

// Waves before a steady wind, from 8 m down to a hand's breadth: each as steep as the next, and a whole number of them in the
// picture, so that it repeats.
struct Wave { float across, up, phase, high; };
std::vector<Wave> wind_waves() {
    constexpr float STEEP = 0.042f;
    std::vector<Wave> all;
    for (int k = 0; k < 44; ++k) {
        // From 2 waves to about 67 across the picture, in directions up to 1.25 radians either
        // side of straight up. Starting at 2 also keeps the rounded pair below from being 0, 0,
        // whose length is divided by.
        const float many = 2 * std::pow(1.085f, float(k)), turn = (std::fmod(0.618f * float(k), 1.0f) - 0.5f) * 2.5f;
        const float across = std::round(many * std::sin(turn)), up = std::round(many * std::cos(turn));
        // A wave of n to the picture is a tile / n long; height falls with n, so height over
        // length is the same for all. The first has across -2, up 1, so n is 2.24.
        all.push_back({across, up, 2 * PI * std::fmod(0.755f * float(k), 1.0f), STEEP * GROUND_TILE[WATER] / (2 * PI * length(Vec2{across, up}))});
    }
    return all;
}

Spot water(float x, float y) {
    static const std::vector<Wave> WAVES = wind_waves();
    const float u = x / GROUND_TILE[WATER], v = y / GROUND_TILE[WATER];
    Spot s;
    s.color = lerp(Color{0.05f, 0.26f, 0.33f}, Color{0.09f, 0.38f, 0.43f}, 0.5f + 0.5f * cloudy(u, v, 3, 3, 80));
    for (const Wave& wave : WAVES) {
        const float crest = 0.5f + 0.5f * std::sin(2 * PI * (wave.across * u + wave.up * v) + wave.phase);
        // Halfway up, `crest` is 0.5 and its square only a quarter, which narrows the crests. The
        // sum is never below 0.
        s.height += wave.high * 2 * crest * crest;           // crests are narrower than troughs
    }
    s.rough = 0.05f, s.glass = 1;
    return s;
}

// Small stones laid in waves of cream, coral and sea green: the promenade is recognised from the air.
Spot promenade(float x, float y) {
    constexpr float STONE = 0.25f;
    constexpr Color CREAM{0.90f, 0.85f, 0.77f}, CORAL{0.86f, 0.53f, 0.46f}, SEA{0.38f, 0.66f, 0.62f};
    const int row = int(y / STONE);
    // Every other row is shifted by half a stone, as in a brick wall.
    const float shifted = x / STONE + float(row % 2) * 0.5f;
    const int column = int(std::floor(shifted));
    const float fx = shifted - float(column), fy = y / STONE - float(row);
    // The shift is taken back here. The band is chosen at the stone's middle, not at the place
    // asked for, so that each stone has a single colour.
    const Vec2 middle{(float(column) + 0.5f - float(row % 2) * 0.5f) * STONE, (float(row) + 0.5f) * STONE};
    // Bands repeat every 4 m and swing by 0.9 m over a length of 8 m. A stone with its middle at
    // 2, 0.875 gets 1.775 / 4 = 0.44, which is coral.
    const float wave = (middle.y + 0.9f * std::sin(middle.x * 2 * PI / 8)) / 4, band = wave - std::floor(wave);

    Spot s;
    s.color = band < 0.40f ? CREAM : band < 0.62f ? CORAL : band < 0.78f ? CREAM : SEA;
    // A shifted row ends in half of stone 64 at 16 m and begins with half of stone 0; wrapping
    // gives both halves the same tone.
    s.color = s.color * (0.90f + 0.13f * chance(wrapped(column, 64), row, 85) + 0.05f * cloudy(x / 16, y / 16, 5, 4, 86));
    const float joint = smoothstep(0.06f, 0.03f, std::min({fx, 1 - fx, fy, 1 - fy}));
    s.color = lerp(s.color, {0.52f, 0.48f, 0.44f}, joint * 0.7f), s.height = -0.003f * joint, s.rough = 0.7f;
    s.glass = smoothstep(-0.1f, 0.4f, cloudy(x / 16, y / 16, 6, 3, 87)) * 0.8f;
    return s;
}

// Water has no case of its own: it comes from the default, as would any number not named here.
SurfacePictures ground(int which) {
    const float tile = GROUND_TILE[which];
    switch (which) {
        case ASPHALT: return sample(PIXELS, tile, [](float x, float y) { return asphalt(x, y, false); });
        case OLD_ASPHALT: return sample(PIXELS, tile, [](float x, float y) { return asphalt(x, y, true); });
        case PAVEMENT: return sample(PIXELS, tile, pavement);
        case GRASS: return sample(PIXELS, tile, grass, 1, 0.8f);
        case SAND: return sample(PIXELS, tile, sand, 1, 0.45f);
        case PROMENADE: return sample(PIXELS, tile, promenade, 2);
        default: return sample(PIXELS, tile, water);
    }
}

// Its alpha is one number among others, and hides nothing.
Image half(const Image& whole) {
    Image small(whole.width() / 2, whole.height() / 2);
    for (int y = 0; y < small.height(); ++y)
        for (int x = 0; x < small.width(); ++x)
            for (int k = 0; k < 4; ++k) {
                // The same channel of the next pixel is 4 bytes on, that of the pixel below a
                // whole row on.
                const uint8_t* const at = whole.bytes() + (y * 2 * whole.width() + x * 2) * 4 + k;
                const uint8_t* const below = at + whole.width() * 4;
                // Adding 2 rounds to the nearest: 1, 1, 1, 0 gives 1, not 0. Four times 255 still
                // gives 255.
                small.bytes()[(y * small.width() + x) * 4 + k] = uint8_t((at[0] + at[4] + below[0] + below[4] + 2) / 4);
            }
    return small;
}

}  // namespace

void surface_recipes(OrderBook& book) {
    // Must stand in the order of the covers' numbers, since `k` picks both the name and the cover.
    const char* const NAMES[GROUNDS] = {"asphalt", "pavement", "grass", "sand", "water", "old_asphalt", "promenade"};
    for (int k = 0; k < GROUNDS; ++k)
        book.add({std::string("city/surface/") + NAMES[k], {}, [k](Shelf& shelf) {
            // `k` is captured by value, so that each recipe keeps its own number after the loop
            // has moved on.
            const SurfacePictures made = ground(k);
            // The game lays only the first few; bumps are soft enough for half the size.
            if (k <= SAND) put(shelf, format("assets/tex/grounds/%d.jpg", k), without_alpha(made.color));
            if (k <= WATER) put(shelf, format("assets/tex/ground_details/%d.png", k), half(made.detail));
            if (k == ASPHALT) put(shelf, "assets/tex/asphalt_02_diff.jpg", without_alpha(half(made.color)));
            if (k == PROMENADE) put(shelf, "assets/tex/city/t549_paver.jpg", without_alpha(made.color));
        }});
}

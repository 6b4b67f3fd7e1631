/*
 * Each sign is a function from a place in the picture to a colour, and `draw` asks it for every
 * pixel. Tables hold the words and colours; `fit` prepares the lettering once, before the drawing
 * starts. The painter then lays ground, motif, letters and wear over each other, so what comes
 * later covers what came before. Shapes are distances, and a value under zero or under half a
 * stroke's width lies inside. The recipes at the end number the pictures and gather some of them
 * into sheets.
 */
#include "studio/city/leaf_shapes.h"
#include "studio/city/lettering.h"
#include "studio/city/noise.h"
#include "studio/city/paint.h"
#include "studio/city/recipes.h"
#include "studio/city/signs.h"

#include "platform/print.h"

// Billboards, adverts at bus stops and walls that somebody has sprayed. A billboard is 200 wide and 100 high.

namespace {

constexpr Color INK{0.082f, 0.063f, 0.110f}, PAPER{0.957f, 0.937f, 0.902f};

// Letters with a fill, an edge and a hard shadow.
struct Brush { Color top, bottom, edge, shadow; float weight, rim; Vec2 drop; };

// Lays shadow, edge and fill over c by the distance of p from the strokes. The fill reaches
// `weight`, the edge `weight + rim`. `low` and `high` are the heights where the fill has its
// bottom and top colour; they must differ, as their difference divides.
void letters(Color& c, Vec2 p, const Lines& text, const Brush& b, float low, float high) {
    constexpr float SOFT = 0.25f;
    const float shade = b.shadow.a > 0 ? distance(text, p - b.drop) : 1e9f, d = distance(text, p), whole = b.weight + b.rim;
    // The larger bound comes first, so cover is full inside and fades outwards: a weight of 2.5
    // and a rim of 1.1 are solid up to 3.35 and gone at 3.85.
    c = lerp(c, b.shadow, smoothstep(whole + SOFT, whole - SOFT, shade) * b.shadow.a);
    c = lerp(c, b.edge, smoothstep(whole + SOFT, whole - SOFT, d));
    c = lerp(c, lerp(b.bottom, b.top, share((p.y - low) / (high - low))), smoothstep(b.weight + SOFT, b.weight - SOFT, d));
}

// Two blends end to end: t = 0.25 is midway from low to middle, t = 0.5 is middle itself.
Color evening(float t, Color low, Color middle, Color high) {
    return t < 0.5f ? lerp(low, middle, t * 2) : lerp(middle, high, t * 2 - 1);
}

// ---- billboards

enum Scene { BEACH, GRID, STRIPES };                 // what is painted below the words
struct Design {
    const char *big, *small;
    const char *low, *middle, *high, *top, *bottom;  // sky from below, letters
    Scene scene;
    bool palms;
    float width;                                     // of the big word
};
// A row's place matters: it gives the picture its number, the side of its sun and the seed of its
// grain. With fewer rows than BILLBOARDS the rest would hold null pointers.
constexpr Design BOARDS[BILLBOARDS] = {
    {"SOLARA",         "SUN OIL  SPF 2",             "#ff5d8f", "#ff9e5e", "#ffd86b", "#ffffff", "#fff2c0", BEACH,   true,  150},
    {"RADIO 98.6",     "ALL NEON ALL NIGHT",         "#2b0f54", "#7a1fa2", "#ff3d9a", "#d8fbff", "#27d7ff", STRIPES, true,  150},
    {"CALVESSA AIR",   "FLY ME TO THE KEYS",         "#0f7fb5", "#3fc1e0", "#c9f3f7", "#ffffff", "#ffd9ec", BEACH,   true,  172},
    {"ZAPP COLA",      "TASTE THE VOLTS",            "#7d0f1f", "#d81f35", "#ff6a3c", "#ffffff", "#ffe4c2", STRIPES, false, 150},
    {"MARLIN 500",     "A CAR LIKE A WAVE",          "#06142e", "#123a6b", "#ff7eb0", "#ffffff", "#9ad7ff", GRID,    false, 150},
    {"DR. FLASH",      "TEETH YOU CAN SEE AT NIGHT", "#0c5b57", "#1fa59a", "#bff5d8", "#ffffff", "#e6fff6", STRIPES, false, 150},
    {"BAYSIDE DOGS",   "RACES FRIDAY 8 PM",          "#3a1405", "#a8431a", "#ffc14d", "#fff6d8", "#ffdc6a", STRIPES, false, 150},
    {"HOTEL CORALINA", "SLEEP ABOVE THE SEA",        "#ff8fb3", "#ffc3b0", "#bdeee6", "#0d6f78", "#0b4f6a", BEACH,   true,  172},
};

void paint_sun(Color& c, Vec2 p, Vec2 sun) {         // sliced by the horizon, as all suns of that year
    // Every 5 units a gap lets the sky through, and it widens downwards: 1.1 at y = 60, 3.5 at y =
    // 40. Above 60 the disc is whole.
    const bool slice = p.y <= 60 && std::fmod(p.y, 5.0f) <= 1.1f + (60 - p.y) * 0.12f;
    if (length(p - sun) < 25 && !slice)
        c = lerp(c, evening(share((p.y - 37) / 50), html("#ff4f9a"), html("#ff9a4a"), html("#ffe66b")), 0.85f);
}

void paint_ground(Color& c, Vec2 p, Scene scene, Color low) {
    if (scene == GRID && p.y < 34) {                 // lines that run to the horizon
        // Dividing by the depth below the horizon at 34 makes the perspective. Upright lines are
        // 2.4 apart at the horizon and about 31 at the lower border; level ones fall at y = 16.25,
        // 22.5 and 25.6, ever closer.
        const float far = 34 - p.y, across = std::abs(std::remainder((p.x - 100) / (far * 0.35f + 1), 2.4f));
        const float ahead = std::abs(std::remainder(60 / (far + 1), 1.6f));
        c = lerp(c, html("#ff4fd0"), 0.75f * std::max(smoothstep(0.10f, 0.02f, across), smoothstep(0.10f, 0.03f, ahead)));
    }
    if (scene == BEACH) {
        const float wave = 10 + 2.2f * std::sin(p.x * 0.11f) + 1.2f * std::sin(p.x * 0.27f + 1);
        // The higher band comes first and the lower one darkens part of it again, so the order
        // gives two steps with the same wavy border.
        if (p.y < wave + 14) c = lerp(c, low * 0.85f, 0.65f);
        if (p.y < wave + 5) c = lerp(c, low * 0.65f, 0.6f);
    }
    // Each stripe is 4 high with 3 between them; at x = 100 their middles lie at 42, 35 and 28.
    if (scene == STRIPES)
        for (int k = 0; k < 3; ++k)
            if (std::abs(p.y - p.x * 0.5f + 8 + float(k) * 7) < 2) c = lerp(c, html(k == 0 ? "#ffd23a" : k == 1 ? "#ff4f9a" : "#27d7ff"), 0.9f);
}

Image billboard(int which) {
    const Design& d = BOARDS[which];
    const Color low = html(d.low), middle = html(d.middle), high = html(d.high), top = html(d.top), bottom = html(d.bottom), white{1, 1, 1};
    // Dark lettering needs a pale edge, and its small words then take the bottom colour instead of
    // white. White sums to 3, the hotel's #0d6f78 to far less than 1.5.
    const bool dark_words = top.r + top.g + top.b < 1.5f;
    const Lines big = fit(block(d.big), {100, 40}, 27, d.width, 0.12f), small = fit(block(d.small), {100, 15}, 8.5f, 150);
    const Color edge = html(dark_words ? "#fff4ea" : "#2a0b3a"), ink = dark_words ? bottom : white;
    return draw(512, 256, {200, 100}, [&](float x, float y) {
        const Vec2 p{x, y};
        Color c = evening(y / 100, low, middle, high);
        paint_sun(c, p, {which % 2 ? 164.0f : 40.0f, 62});
        paint_ground(c, p, d.scene, low);
        if (d.palms)
            for (const Vec2 crown : {Vec2{14, 70}, {189, 58}}) {
                // The trunk leans: its foot stands 0.06 of the crown's height to the right, so a
                // crown at 14, 70 has its foot at 18.2.
                const bool trunk = std::abs(x - crown.x - (crown.y - y) * 0.06f) < 1.1f && y < crown.y;
                if (trunk || palm_outline(p, crown, 24, which) < 0) c = lerp(c, low * 0.22f, 0.93f);
            }
        // The range 40 to 67 repeats the place and height given to `fit` above, 40 and 27. Change
        // both together, or the blend no longer spans the letters.
        letters(c, p, big, {top, bottom, edge, {0, 0, 0, 0.45f}, 2.5f, 1.1f, {1.6f, -1.6f}}, 40, 67);
        letters(c, p, small, {ink, ink, edge, {0, 0, 0, 0}, 0.75f, 0.45f, {}}, 15, 24);
        // The frame comes after the palms and words, so that it cuts off whatever reaches the
        // border.
        if (std::min({x, 200 - x, y, 100 - y}) < 2.2f) c = PAPER;
        c = c * (0.97f + 0.03f * noise(x * 0.8f, y * 0.8f, 200, which));
        // Whatever the blends did to alpha, the board ends up opaque.
        c.a = 1;
        return c;
    });
}

// ---- graffiti

constexpr const char* WORDS[GRAFFITIS] = {"TOLV", "ROXY", "NO SLEEP", "KOBRA", "86 CREW", "VIVA", "ZIG", "DEACON"};
constexpr const char* CANS[] = {"#ff2f92", "#1ce8ff", "#ffd23a", "#3dff8a", "#ff6a1f", "#9a5cff", "#3f7dff", "#ff2a2a"};

Image graffiti(int which) {
    Lines text = fit(block(WORDS[which]), {100, 30}, 44, 160, 0.1f);
    // y moves first and x then follows from the new y, so swapping the two changes the shapes.
    // `which` shifts both waves, and each word bends in its own way.
    for (Line& l : text)                             // letters lean on each other
        for (Vec2& p : l) p.y += 6 * std::sin(p.x * 0.05f + float(which)), p.x += 2.5f * std::sin(p.y * 0.13f + float(which));
    // The 8 is the length of CANS: word 6 takes colours 6 and 1. The first index does not wrap, so
    // the list must be at least as long as GRAFFITIS.
    const Color upper = html(CANS[which]), lower = html(CANS[(which + 3) % 8]);
    return draw(512, 256, {200, 100}, [&](float x, float y) {
        const float d = distance(text, {x, y}), mist = 0.5f * noise(x * 1.5f, y * 1.5f, 999, which), up = share((y - 25) / 50);
        Color c = INK;
        // Looking 4 to the left and 4 up puts the shadow to the right and below. It alone sets a
        // soft alpha; the noise frays its border like spray.
        c.a = smoothstep(10.5f, 9.8f, distance(text, {x - 4, y + 4}) + mist);
        // From here the bands go from wide to narrow, each overwriting the last: d = 9 is the pale
        // rim, 7 is ink, 5 is fill. A whole colour assigned also replaces the shadow's alpha. The
        // last line brightens only the outer part of the fill, above y = 50.
        if (d < 10 + mist) c = {0.96f, 0.96f, 0.93f};
        if (d < 8.4f) c = INK;
        if (d < 6.6f) c = lerp(upper, lower, up + 0.15f * std::sin(x * 0.2f));
        if (d > 4.3f && d < 6.6f && up > 0.5f) c = lerp(c, {1, 1, 1}, 0.55f);

        const int run = int(x / 5);                  // paint that ran down
        // Columns are 5 wide, so x = 52 belongs to column 10 with its middle at 52.5. One chance
        // decides whether a column runs, another how far down. A run shows only on bare wall, and
        // only if letters are within 9 of its upper end; otherwise it would hang from nothing.
        const float middle = float(run) * 5 + 2.5f, end = 33 - 6 - 22 * chance(run, which, 9);
        if (c.a < 0.5f && std::abs(x - middle) < 0.6f && chance(run, which, 8) > 0.72f && y < 36 && y > end && distance(text, {middle, 36}) < 9) c = INK;
        return c;
    });
}

// ---- murals

struct Painting { const char *big, *small; const char *ground, *second, *third, *ink; };
// The rows must stand in the order of FILM, DANCE and COFFEE, since paint_picture chooses the
// motif by the same number. Any other number gets the fish.
constexpr Painting MURALS_BY[MURALS] = {
    {"COMET PICTURES", "WHERE NIGHT IS MADE", "#1c2f6b", "#ff5d8f", "#ffd86b", "#fff6dc"},
    {"SALSA VIVA",     "EVERY NIGHT TILL 4",  "#e8432e", "#ffb02e", "#19a7a0", "#fff6dc"},
    {"HOT COFFEE",     "PIE  EGGS  24 HOURS", "#127a80", "#f4e3bd", "#e0452f", "#fff6dc"},
    {"BAY FISH CO",    "FRESH FROM THE BOAT", "#124a7a", "#f0a13a", "#bfe6e4", "#fff6dc"},
};

void paint_picture(Color& c, Vec2 p, int which, const Painting& by) {
    const Color second = html(by.second), third = html(by.third), ink = html(by.ink);
    // `outside` is negative within a shape. In the calls below `max` keeps what two shapes share,
    // and `abs(...) - w` turns a line into a band of half width w.
    const auto over = [&](Color with, float outside) { c = lerp(c, with, smoothstep(0.3f, -0.3f, outside)); };
    if (which == FILM) {                             // a comet with a tail of stripes
        const Vec2 head{152, 68}, d = p - head;
        // Turns the place into the comet's own axes: `back` runs along the tail, `off` across it.
        // The stripes taper to nothing at 150 behind the head in the middle and at 118 on the
        // outside.
        const float back = -(d.x * 0.94f + d.y * 0.34f), off = d.y * 0.94f - d.x * 0.34f;
        if (back > 0) for (int k = -2; k <= 2; ++k) over(k % 2 ? second : third, std::abs(off - float(k) * 6.4f) - 2.5f * (1 - back / (150 - 16 * float(std::abs(k)))));
        // Folds the circle into half a point of the star, so one straight edge makes all ten. The
        // tips reach 9.7 / 0.46, about 21, and the notches about 11; one tip points the way the
        // comet flies.
        const float turn = std::abs(std::remainder(std::atan2(d.y, d.x) - 0.35f, 2 * PI / 5));
        over(ink, length(d) * (std::cos(turn) * 0.46f + std::sin(turn) * 0.89f) - 9.7f);       // five points
        // `chance` gets only the number of the star, so every pixel finds the stars in the same
        // places.
        for (int k = 0; k < 26; ++k) over(ink, length(p - Vec2{chance(k, 1) * 200, 40 + chance(k, 2) * 58}) - 0.7f);
    } else if (which == DANCE) {                     // a sun with rays over the whole wall
        const Vec2 d = p - Vec2{100, 30};
        // Eighteen rays of 20 degrees. The 18 in 18.5 keeps the number positive for the remainder,
        // the half centres the rays. Numbers 9 and 27 meet at the left and both leave 0, so no
        // seam shows there.
        const int ray = int(std::floor(std::atan2(d.y, d.x) * 18 / (2 * PI) + 18.5f));
        c = ray % 3 == 0 ? second : ray % 3 == 1 ? c : third;
        over(ink, length(d) - 37), over(second, length(d) - 34);
        for (const float side : {-1.0f, 1.0f})       // maracas
            over(ink, length((p - Vec2{100 + side * 62, 76}) * Vec2{1.2f, 1}) - 11), over(html(by.ground), length((p - Vec2{100 + side * 62, 76}) * Vec2{1.2f, 1}) - 9.5f), over(second, std::max(length((p - Vec2{100 + side * 62, 76}) * Vec2{1.2f, 1}) - 9.5f, std::abs(p.y - 76) - 2)),
            over(ink, std::max(std::abs(p.x - 100 - side * 62 + side * (p.y - 66) * 0.3f) - 1.6f, std::abs(p.y - 55) - 12));
    } else if (which == COFFEE) {
        over(second, length((p - Vec2{100, 70}) * Vec2{0.55f, 1}) - 24);
        // The cup narrows downwards, from about 15 on either side of the middle at the rim to 12
        // at the foot. The handle is a ring whose inner part merges with the cup.
        over(third, std::max(std::abs(p.x - 100) - 15 + (78 - p.y) * 0.18f, std::abs(p.y - 70) - 9)), over(third, std::abs(length(p - Vec2{116, 71}) - 5.5f) - 1.6f);
        over(ink, std::max(std::abs(p.x - 100) - 24, std::abs(p.y - 59) - 1.4f));
        for (const float at : {92.0f, 100.0f, 108.0f}) over(third, std::max(std::abs(p.x - at - 1.5f * std::sin(p.y * 0.8f)) - 0.9f, std::abs(p.y - 85) - 4.5f));
    } else {
        const Vec2 d = p - Vec2{92, 68};
        const float body = length(d * Vec2{0.42f, 1}) - 17;
        // The tail comes before the body, which hides its pointed end.
        over(third, std::max(std::abs(d.y) - (d.x - 30) * 0.75f, d.x - 56)), over(second, body);
        // Scales are cells of 9 by 7, every second column shifted by half a cell; only the corners
        // beyond 3.7 from a cell's middle are darkened. The head and a margin of the body stay
        // plain.
        if (body < -2 && d.x > -18 && length(Vec2{std::remainder(d.x, 9.0f), std::remainder(d.y + (int(std::floor(d.x / 9 + 0.5f)) % 2 ? 3.5f : 0), 7.0f)}) > 3.7f) c = c * 0.86f;
        // `ink` is the pale colour of this painting, INK the dark one of all signs. The gill is a
        // ring cut off at d.x = -24, which leaves a short arc.
        over(ink, length(d - Vec2{-28, 4}) - 3), over(INK, length(d - Vec2{-28, 4}) - 1.4f), over(INK, std::max(std::abs(length(d - Vec2{-38, 0}) - 15) - 0.7f, -d.x - 24));
        for (int k = 0; k < 3; ++k) over(third, std::abs(p.y - 40 - float(k) * 2.6f + 2.6f - 1.2f * std::sin(p.x * 0.2f + float(k))) - 0.5f);
    }
}

Image mural(int which) {
    const Painting& by = MURALS_BY[which];
    const Lines big = fit(block(by.big), {100, 15}, 21, 178), small = fit(block(by.small), {100, 4.5f}, 6.5f, 150);
    const Color ink = html(by.ink), none{0, 0, 0, 0};
    return draw(512, 256, {200, 100}, [&](float x, float y) {
        const Vec2 p{x, y};
        Color c = html(by.ground);
        paint_picture(c, p, which, by);
        // Below 36 a plain, slightly darker field replaces the picture, so that the words stay
        // readable.
        if (y < 38) c = lerp(html(by.ground) * 0.9f, c, smoothstep(36, 37, y));
        letters(c, p, big, {ink, ink, html(by.ground) * 0.45f, {0, 0, 0, 0.35f}, 1.9f, 0.7f, {1.2f, -1.2f}}, 15, 36);
        letters(c, p, small, {html(by.second), html(by.second), none, none, 0.6f, 0, {}}, 4, 11);
        const float sun = 0.93f + 0.07f * noise(x * 0.3f, y * 0.3f, 60, 40 + which), worn = cloudy(x / 200, y / 100, 9, 4, 50 + which);
        c = lerp(c * sun, {0.86f, 0.84f, 0.80f}, 0.13f);
        // Noise added to the distance from the border makes it ragged. The smaller of the two
        // alphas wins, so a spot is bare if either the border or the wear has taken it.
        const float edge = std::min({x, 200 - x, y, 100 - y}) + 1.2f * noise(x * 0.4f, y * 0.4f, 80, 60 + which);
        c.a = std::min(smoothstep(0.8f, 1.6f, edge), smoothstep(0.47f, 0.42f, worn));
        return c;
    });
}

// ---- adverts at bus stops, 98 wide and 160 high

struct Advert { const char *upper, *lower, *line, *low, *high, *ink; bool palm; };
constexpr Advert ADVERTS[BUS_ADS] = {
    {"NEON", "NIGHTS", "FRIDAY",          "#3b0f6b", "#ff3d9a", "#ffe66b", false},
    {"ZAPP", "COLA",   "ICE COLD",        "#8d0f22", "#ff5a3c", "#ffffff", false},
    {"MIRA", "MAR",    "SWIMWEAR",        "#0b7f8f", "#ffe3b0", "#ff3f86", true},
    {"FAST", "LANE",   "AT THE STARLITE", "#07122b", "#2a64b8", "#ff9a3c", false},
};

Image bus_advert(int which) {
    const Advert& ad = ADVERTS[which];
    const Color low = html(ad.low), high = html(ad.high), ink = html(ad.ink), white{1, 1, 1}, none{0, 0, 0, 0};
    const Lines upper = fit(block(ad.upper), {49, 112}, 24, 78, 0.1f), lower = fit(block(ad.lower), {49, 82}, 24, 78, 0.1f), small = fit(block(ad.line), {49, 12}, 8, 76);
    return draw(256, 416, {98, 160}, [&](float x, float y) {
        const Vec2 p{x, y};
        if (std::min({x, 98 - x, y, 160 - y}) < 2) return PAPER;
        Color c = lerp(low, high, share(y / 150));
        if (length(p - Vec2{49, 52}) < 24 && std::fmod(y, 6.0f) > 1.4f) c = lerp(c, ink, 0.75f);
        if (ad.palm && palm_outline(p, {72, 66}, 26, 3) < 0) c = lerp(c, {0.02f, 0.15f, 0.18f}, 0.9f);
        // Top and bottom are one colour here, so 0 and 1 serve merely as two differing heights.
        for (const Lines* word : {&upper, &lower}) letters(c, p, *word, {ink, ink, low * 0.5f, {0, 0, 0, 0.4f}, 2.6f, 1.0f, {1.5f, -1.5f}}, 0, 1);
        letters(c, p, small, {white, white, low * 0.5f, none, 0.8f, 0.4f, {}}, 0, 1);
        c.a = 1;
        return c;
    });
}

// Four panels side by side; the lower part of the picture stays free.
Image all_bus_adverts() {
    // Each advert is halved exactly, from 256 by 416 to 128 by 208. Four fill the width and leave
    // 48 rows free; a fifth would not fit.
    Image all(512, 256);
    for (int k = 0; k < BUS_ADS; ++k) all.put(bus_advert(k).resized(128, 208), k * 128, 0);
    return all;
}

}  // namespace

void sign_recipes(OrderBook& book) {
    const auto add = [&](const char* family, int first, int count, Image (*paint)(int)) {
        for (int k = 0; k < count; ++k)
            book.add({format("city/%s/%d", family, k), {"studio/city/lettering.cpp", "studio/city/leaf_shapes.cpp"}, [=](Shelf& shelf) { put(shelf, format("assets/tex/signs/%d.png", first + k), paint(k)); }});
    };
    add("billboard", BILLBOARD, BILLBOARDS, billboard);
    add("graffiti", GRAFFITI, GRAFFITIS, graffiti);
    add("mural", MURAL, MURALS, mural);
    // Stretched to the 512 by 256 of the other signs, so the proportions of 98 to 160 are not kept
    // in the file.
    add("bus_advert", BUS_AD, BUS_ADS, [](int k) { return bus_advert(k).resized(512, 256); });
    // The boards are opaque and can go into a JPEG; the graffiti need the alpha of a PNG.
    book.add({"city/billboard_sheet", {"city/billboard"}, [](Shelf& shelf) { put_sheet(shelf, "assets/tex/city/billboards.jpg", BILLBOARD, BILLBOARDS, 2); }});
    book.add({"city/graffiti_sheet", {"city/graffiti"}, [](Shelf& shelf) { put_sheet(shelf, "assets/tex/city/graffiti.png", GRAFFITI, GRAFFITIS, 4); }});
    // Paints the adverts anew instead of reading finished files, hence it names the sources of
    // lettering and leaves.
    book.add({"city/bus_adverts", {"studio/city/lettering.cpp", "studio/city/leaf_shapes.cpp"}, [](Shelf& shelf) { put(shelf, "data/qk/bus_ads.png", all_bus_adverts()); }});
}

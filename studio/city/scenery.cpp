/*
 * Turns the plan's single pieces into one model and writes it as a glb file. The recipe hands the
 * same model to six functions; each reads its part of the plan, opens one or more Shapers with
 * named meshes and adds shapes to them. Structures and stations are drawn round their own origin,
 * and their node carries place and turn, while boats are drawn at the origin and then moved into a
 * shared mesh. A Shaper keeps the surface that was chosen last, so many calls lean on the with()
 * before them. Before the file is put away, the triangles of each mesh are checked.
 */
#include "studio/city/cells.h"
#include "studio/city/kit.h"
#include "studio/city/lettering.h"
#include "studio/city/netting.h"
#include "studio/city/recipes.h"

#include "platform/json.h"
#include "platform/print.h"

#include <map>

// What stands only once in the city: ships, cranes, lighthouses, gate signs, the elevated railway, moored boats, bridges.
// The nodes of the model stand where they belong.

namespace {

constexpr Color WHITE{0.97f, 0.96f, 0.94f}, RED{0.90f, 0.25f, 0.22f}, RUST{0.62f, 0.27f, 0.18f}, NAVY{0.12f, 0.20f, 0.40f}, PINK{1, 0.35f, 0.65f}, CYAN{0.2f, 0.92f, 1};
// Ships and boats are drawn with their own y 0 at the water and then set down at SEA.
constexpr float SEA = -0.35f, GROUND = 0.15f, DECK = 0.5f;           // m

struct Structure { std::string name; Vec3 size; };                   // width, height, depth

// Letters are strokes in the plane z = at.z: fit() brings them to the given height and width, and
// each stretch between two points becomes one flat piece. To face another way, callers take a
// mark, write, and let place() turn what was added since.
void write(Shaper& s, const std::string& text, Vec3 at, float high, float width, float thick) {    // towards +z, and from behind
    for (const Line& l : fit(block(text, 1), {at.x, at.y}, high, width))
        for (size_t i = 0; i + 1 < l.size(); ++i) {
            // Each stretch is prolonged by 0.3 of its thickness at both ends, so that neighbours
            // overlap at a bend and leave no notch. With thick 0.34 that is 0.10 m.
            const Vec2 way = unit(l[i + 1] - l[i]), side = right_of(way) * (thick / 2), a = l[i] - way * (thick * 0.3f), b = l[i + 1] + way * (thick * 0.3f);
            s.both_sides({a.x + side.x, a.y + side.y, at.z}, {a.x - side.x, a.y - side.y, at.z}, {b.x - side.x, b.y - side.y, at.z}, {b.x + side.x, b.y + side.y, at.z});
        }
}

void lighthouse(Shaper& s, const Structure& it) {
    // The upper 4 m belong to the lamp: a gallery, a glowing drum of 2 m and a roof whose tip ends
    // 0.05 m below the full height. So size.y has to be well above 4.
    const float high = it.size.y, r = it.size.x / 2, room = high - 4;
    constexpr int BANDS = 6;
    for (int k = 0; k < BANDS; ++k) {
        // a and b are parts of the height below the lamp. Each band begins with the radius and
        // height at which the one below it stopped, so the wall has no steps; it narrows to 0.58
        // of the foot.
        const float a = float(k) / BANDS, b = float(k + 1) / BANDS;
        s.with(STUCCO, k % 2 ? RED : WHITE).turned({}, {{lerp(r, r * 0.58f, a), a * room}, {lerp(r, r * 0.58f, b), b * room}}, 14);
    }
    s.with(METAL, DARK).turned({0, room, 0}, {{r * 0.6f, 0}, {r * 0.85f, 0.15f}, {r * 0.85f, 0.35f}, {r * 0.45f, 0.35f}}, 14);
    s.with(PLAIN, {1, 0.93f, 0.70f}, 255).turned({0, room + 0.35f, 0}, {{r * 0.45f, 0}, {r * 0.45f, 2}}, 10);
    s.with(METAL, RED).turned({0, room + 2.35f, 0}, {{r * 0.6f, 0}, {0.1f, 1.2f}, {0, 1.6f}}, 14);
    // Reaches 0.25 m into the wall, because the tower gets narrower behind the upper part of the
    // door.
    s.with(WOOD, NAVY).box({-0.6f, 0, r - 0.25f}, {0.6f, 2.2f, r + 0.05f}, "y");
}

// A hull along z: full behind, drawn together at the bow, which leans out over the water.
struct Hull {
    // Only width and length are read in here; the height of the sides comes from deck.
    Vec3 size;
    float deck;
    static constexpr float BOW = 0.45f;              // part of the half length from which on it gets narrower
    // Cross-sections from stern to bow, as parts of the half length. They stand closer together
    // where the bow curves, and BOW is one of them, so that the bend falls on an edge.
    static constexpr float RINGS[] = {-1, -0.88f, -0.64f, -0.4f, -0.16f, 0.08f, 0.27f, BOW, 0.56f, 0.66f, 0.75f, 0.83f, 0.9f, 0.96f, 1};

    float z(float ring) const { return ring * size.z / 2; }
    // A point on the skin, or `out` metres off it. Along the straight part the width grows from
    // 0.82 at y -1 to full at the deck; the stern is drawn in to 0.86. Ahead of BOW it shrinks
    // with the square: halfway, at t 0.725, three quarters are left. The deck there has moved
    // forward by 1 m, and by 4 m at the tip.
    Vec3 at(float side, float z, float y, float out = 0) const {
        const float t = z / (size.z / 2), bow = std::max(0.0f, (t - BOW) / (1 - BOW)), up = (y + 1) / (deck + 1);
        const float half = size.x / 2 * std::max(0.0f, 1 - bow * bow) * (t > -0.9f ? 1.0f : 0.86f) * lerp(0.82f, 1, up);
        return {side * (half + out), y, z + 4 * bow * bow * up};
    }

    // `plates` is what it is made of; rust on a hull comes in large patches.
    void build(Shaper& s, Color low, Color high, int plates) const {
        // The plates get their own tile size. The Shaper is used on after the hull, so WALL_TILE
        // has to be set again at the end.
        s.tile = 17;
        // Begins below the water and changes colour at 0.35 of the deck's height, where weather()
        // and cruise_ship() lay their lines.
        const float levels[] = {-1.2f, deck * 0.35f, deck};
        for (size_t i = 0; i + 1 < std::size(RINGS); ++i) {
            const float z0 = z(RINGS[i]), z1 = z(RINGS[i + 1]);
            for (int k = 0; k < 2; ++k) {
                const float y0 = levels[k], y1 = levels[k + 1];
                s.with(plates, k ? high : low, 0, 200).quad(at(1, z0, y0), at(1, z0, y1), at(1, z1, y1), at(1, z1, y0));
                // The mirrored side needs its corners in the opposite order to face outwards.
                s.quad(at(-1, z0, y0), at(-1, z1, y0), at(-1, z1, y1), at(-1, z0, y1));
            }
            s.with(WOOD, TEAK).quad(at(-1, z0, deck), at(-1, z1, deck), at(1, z1, deck), at(1, z0, deck));
        }
        // Closes the stern. The bow needs no such plate, since its width comes to 0.
        s.with(plates, high, 0, 200).quad(at(1, z(-1), -1.2f), at(-1, z(-1), -1.2f), at(-1, z(-1), deck), at(1, z(-1), deck));
        s.tile = WALL_TILE;
    }

    // A flat stroke on one side: from afar the shader draws it no thinner than it can.
    void paint(Shaper& s, float side, Vec2 from, Vec2 to, Color c, int glow = 0, float out = 0.03f) const {      // z and y
        s.with(PLAIN, c, glow, STROKES);
        // From outside, z runs to the left on the +x side and to the right on the other, so the
        // ends change places to keep the stroke facing outwards. This needs `from` to be the
        // smaller in both z and y.
        const float left = side > 0 ? to.x : from.x, right = side > 0 ? from.x : to.x;
        // Half of the thin direction: a seam 0.07 wide and some metres high gives (0.035, 0). Each
        // corner carries it with a sign of its own, and so its distance from the stroke's middle
        // line.
        const Vec2 half = (to - from) / 2, across = half.x < half.y ? Vec2{half.x, 0} : Vec2{0, half.y};
        const auto corner = [&](float z, float y, float x, float up) { return Corner{at(side, z, y, out), {side, 0, 0}, {across.x * x, across.y * up}}; };
        s.smooth_quad({corner(left, from.y, -1, -1), corner(right, from.y, 1, -1), corner(right, to.y, 1, 1), corner(left, to.y, -1, 1)});
    }
    // A stroke is straight between its ends, so a stripe goes from ring to ring, the same ones
    // that build() uses. In one piece it would cut through the curve of the bow.
    void stripe(Shaper& s, float low, float high, Color c, int glow = 0, float out = 0.03f) const {              // all round
        for (const float side : {-1.0f, 1.0f})
            for (size_t i = 0; i + 1 < std::size(RINGS); ++i) paint(s, side, {z(RINGS[i]), low}, {z(RINGS[i + 1]), high}, c, glow, out);
    }
};

// What a shipyard and the sea leave on a hull: seams between plates, a fender, rust below the drains, marks for the draught, a name.
void weather(Shaper& s, const Hull& hull, const std::string& name) {
    constexpr Color SEAM{0.30f, 0.11f, 0.08f}, STREAK{0.42f, 0.20f, 0.09f}, LINE{0.86f, 0.80f, 0.70f};
    // The height at which build() changes colour: 1.75 m for a deck at 5 m.
    const float half = hull.size.z / 2, deck = hull.deck, water = deck * 0.35f;
    hull.stripe(s, water - 0.08f, water + 0.08f, LINE), hull.stripe(s, lerp(water, deck, 0.52f) - 0.03f, lerp(water, deck, 0.52f) + 0.03f, SEAM);
    hull.stripe(s, deck - 0.42f, deck - 0.08f, SEAM * 0.8f, 0, 0.05f);
    for (const float side : {-1.0f, 1.0f}) {
        int number = 0;
        for (float z = -half + 7; z < half * 0.8f; z += 7, ++number) {
            hull.paint(s, side, {z - 0.035f, water}, {z + 0.035f, deck}, SEAM);
            // No streaks start where the bow narrows. Each is a broad stroke and a thin one that
            // overlap by 0.15 m. At 0.04 they lie over the seams at 0.03 and under the strokes at
            // 0.05.
            if (z < half * Hull::BOW)
                hull.paint(s, side, {z + 4.65f, deck - 1.45f}, {z + 4.95f, deck - 0.35f}, STREAK, 0, 0.04f), hull.paint(s, side, {z + 4.74f, deck - 2.5f}, {z + 4.86f, deck - 1.3f}, STREAK, 0, 0.04f);
        }
        for (const float z : {-half * 0.85f, half * 0.42f})
            for (int k = 0; k < 7; ++k) {
                // Seven bars, wide and narrow in turn, from 0.3 to 2.7 m.
                const float wide = k % 2 ? 0.12f : 0.22f, y = 0.3f + 0.4f * float(k);
                hull.paint(s, side, {z - wide, y - 0.04f}, {z + wide, y + 0.04f}, LINE, 0, 0.05f);
            }
        // The name is written flat, then turned to its side and set down. Only after that do its
        // points have the z and y from which the loop below finds their x.
        const auto before = s.mark();
        s.with(PLAIN, LINE, 0, 200);
        write(s, name, {}, 1.3f, 22, 0.2f);
        s.place(before, {0, lerp(water, deck, 0.54f), -half * 0.2f}, side * PI / 2);
        for (size_t k = 0; k < s.mesh.surfaces.size(); ++k)          // on the slant of the plates
            for (size_t n = k < before.points.size() ? before.points[k] : 0; n < s.mesh.surfaces[k].points.size(); ++n) {
                Vec3& p = s.mesh.surfaces[k].points[n];
                p.x = hull.at(side, p.z, p.y, 0.06f).x;
            }
    }
}

// Round windows along the straight part of a hull, every fourth of them dark.
void portholes(Shaper& s, Vec3 size, float deck, float y, float end) {
    constexpr float RADIUS = 0.32f, APART = 3.1f;
    constexpr int SIDES = 8;
    // The width that Hull::at gives without bow and stern, 0.03 m further out. So a row has to
    // stay on the straight part: it starts at 0.86 of the half length behind the middle, and an
    // end of 0.2 means 0.4 of the half length ahead.
    const auto width = [&](float at) -> float { return size.x / 2 * lerp(0.82f, 1, (at + 1) / (deck + 1)) + 0.03f; };
    int number = 0;
    for (float z = -size.z * 0.43f; z < size.z * end; z += APART, ++number) {
        s.with(PLAIN, number % 4 ? Color{1, 0.86f, 0.58f} : Color{0.10f, 0.13f, 0.2f}, number % 4 ? 200 : 0, 250);
        for (const float side : {-1.0f, 1.0f})
            for (int k = 1; k + 1 < SIDES; ++k) {
                // Each corner takes the width at its own height, so the pane leans with the
                // plates. The sign in the cosine keeps both sides facing outwards.
                const auto at = [&](int corner) {
                    const float a = float(corner) * 2 * PI / SIDES, up = y + std::sin(a) * RADIUS;
                    return Vec3{side * width(up), up, z - side * std::cos(a) * RADIUS};
                };
                s.triangle(at(0), at(k), at(k + 1));
            }
    }
}

void cruise_ship(Shaper& s, const Structure& it) {
    const float half_x = it.size.x / 2, half_z = it.size.z / 2, deck = 8;
    const Hull hull{it.size, deck};
    hull.build(s, NAVY, WHITE, PLAIN);
    hull.stripe(s, deck * 0.35f, deck * 0.35f + 0.18f, PINK), hull.stripe(s, deck - 0.75f, deck - 0.5f, CYAN, 235), hull.stripe(s, deck - 0.4f, deck - 0.15f, PINK, 235);
    // The lower row tops out at 3.62, under the name's plate, which starts at 4. The upper row
    // ends at -0.16 of half_z and the plate begins at 0.12 of half_z less 14 m, so they keep apart
    // only if half_z is above some 51 m.
    portholes(s, it.size, deck, 3.3f, 0.2f), portholes(s, it.size, deck, 6.2f, -0.08f);      // the upper row ends before the name
    for (int floor = 0; floor < 5; ++floor) {        // decks of cabins, each a little shorter
        const float y = deck + float(floor) * 2.9f, x = half_x - 0.6f - float(floor) * 0.35f, front = half_z * (0.66f - 0.07f * float(floor)), back = -half_z * (0.92f - 0.03f * float(floor));
        // The picture's coordinates count windows, one for each 3.2 m. Every floor starts 40
        // further and its four walls use the rows 0, 2, 4 and 6, so no two walls share windows
        // while a side has 40 at most.
        const int windows = int((front - back) / 3.2f);
        s.with(HOTEL_FAR, WHITE);
        s.quad({x, y, front}, {x, y, back}, {x, y + 2.9f, back}, {x, y + 2.9f, front}, {float(floor) * 40, 0}, {float(floor) * 40 + float(windows), 1});
        s.quad({-x, y, back}, {-x, y, front}, {-x, y + 2.9f, front}, {-x, y + 2.9f, back}, {float(floor) * 40, 2}, {float(floor) * 40 + float(windows), 3});
        s.quad({-x, y, front}, {x, y, front}, {x, y + 2.9f, front}, {-x, y + 2.9f, front}, {float(floor) * 40, 4}, {float(floor) * 40 + 5, 5});
        s.quad({x, y, back}, {-x, y, back}, {-x, y + 2.9f, back}, {x, y + 2.9f, back}, {float(floor) * 40, 6}, {float(floor) * 40 + 5, 7});
        s.with(WOOD, TEAK).quad({-x, y + 2.9f, front}, {x, y + 2.9f, front}, {x, y + 2.9f, back}, {-x, y + 2.9f, back});
        s.with(PLAIN, floor % 2 ? CYAN : PINK, 235);
        for (const float side : {-1.0f, 1.0f}) s.box({side * x - 0.06f, y + 2.75f, back}, {side * x + 0.06f, y + 2.9f, front}, "zZ");
    }
    // Five floors of 2.9 m; it has to follow if the loop above changes.
    const float top = deck + 14.5f;
    s.with(METAL, PINK).box({-2.6f, top, -half_z * 0.55f}, {2.6f, top + 6, -half_z * 0.38f}, "y");      // the funnel
    s.with(TILES, {0.3f, 0.8f, 0.85f}, 60, 250).quad({-3, top + 0.05f, 12}, {3, top + 0.05f, 12}, {3, top + 0.05f, 2}, {-3, top + 0.05f, 2});
    for (const float side : {-1.0f, 1.0f}) {
        // At y 4 the hull is narrower than at the deck by 0.08 of half_x, so the plate is a box
        // that reaches 1.2 m inwards to leave no gap behind it. min and max below put its corners
        // in order, since on the -x side the outer face has the smaller x.
        const float middle = half_z * 0.12f, plate = side * (half_x + 0.06f), inside = side * (half_x - 1.2f);       // tubes on a dark plate
        s.with(PLAIN, NAVY * 0.5f, 0, 200).box({std::min(plate, inside), 4.0f, middle - 14}, {std::max(plate, inside), 7.2f, middle + 14});
        s.with(PLAIN, PINK, 255);
        const auto before = s.mark();
        write(s, "NEON STAR", {0, 0, 0}, 2.4f, 26, 0.34f);
        s.place(before, {side * (half_x + 0.12f), 4.4f, middle}, side * PI / 2);
    }
}

void freighter(Shaper& s, const Structure& it) {
    const float half_x = it.size.x / 2, half_z = it.size.z / 2, deck = 5;
    const Hull hull{it.size, deck};
    hull.build(s, RED * 0.6f, RUST, METAL);
    weather(s, hull, "CALVESSA TRADER");
    constexpr Color BOXES[] = {{0.85f, 0.35f, 0.28f}, {0.25f, 0.50f, 0.62f}, {0.90f, 0.66f, 0.28f}, {0.36f, 0.56f, 0.42f}, {0.80f, 0.78f, 0.74f}};
    int number = 0;
    for (float z = -half_z * 0.5f; z < half_z * 0.72f; z += 6.6f)
        for (int row = 0; row < 4; ++row)
            for (int high = 0; high < 1 + (number * 7 + row * 3) % 3; ++high, ++number) {
                // Boxes are 2.44 m wide, 2.55 high and 6.1 long, and stand 2.7, 2.6 and 6.6 apart,
                // which leaves narrow gaps. The four rows take up 10.54 m, beginning 1.4 m in from
                // the side.
                const float x = -half_x + 1.4f + float(row) * 2.7f, y = deck + 0.1f + float(high) * 2.6f;
                s.with(CORRUGATED, BOXES[(number * 3 + row) % 5], 7).box({x, y, z}, {x + 2.44f, y + 2.55f, z + 6.1f}, "y");
            }
    s.with(STUCCO, WHITE).box({-half_x + 1, deck, -half_z * 0.92f}, {half_x - 1, deck + 10, -half_z * 0.62f}, "y");
// The same outline as the house above: from 0.92 to 0.62 of half_z is 0.3 long with its middle at
// 0.77. Change the two together.
const Path bridge = rectangle(2 * half_x - 2, half_z * 0.3f, {0, -half_z * 0.77f});          // its panes look over the boxes; the crew lives below
    for (size_t k = 0; k < 4; ++k) {
        // `out` is the edge turned by a right angle and cut to 0.03 m, which keeps the panes out
        // of the wall's plane. It points outwards only for the order in which rectangle() gives
        // its corners.
        const Vec2 a = bridge[k], b = bridge[(k + 1) % 4], out = Vec2{-(b - a).y, (b - a).x} / length(b - a) * 0.03f, p = a + out, q = b + out;
        s.with(RIBBON_FAR, WHITE).quad({p.x, deck + 6.6f, p.y}, {q.x, deck + 6.6f, q.y}, {q.x, deck + 9.4f, q.y}, {p.x, deck + 9.4f, p.y}, {10 * float(k), 0}, {10 * float(k) + 6, 1});
        s.with(TOWN_FAR, WHITE).quad({p.x, deck + 0.2f, p.y}, {q.x, deck + 0.2f, q.y}, {q.x, deck + 6.2f, q.y}, {p.x, deck + 6.2f, p.y}, {10 * float(k), 2}, {10 * float(k) + 5, 4});
    }
    s.with(METAL, NAVY).box({-1.6f, deck + 10, -half_z * 0.85f}, {1.6f, deck + 14, -half_z * 0.74f}, "y");
}

void crane(Shaper& s, const Structure& it) {         // its arm reaches over the water, +z
    const float high = it.size.y, half = it.size.x / 2, beam_y = high * 0.72f;
    constexpr Color ORANGE{0.96f, 0.55f, 0.20f};
    // The legs lean in along x only, to 0.7 of their spread at the beam, so the way between them
    // stays as wide along z.
    for (const float x : {-half + 0.5f, half - 0.5f})
        for (const float z : {-half + 0.5f, half - 0.5f}) s.with(METAL, ORANGE).beam({x, 0, z}, {x * 0.7f, beam_y, z}, 0.8f);
    for (const float z : {-half + 0.5f, half - 0.5f}) s.beam({-half * 0.8f, beam_y * 0.5f, z}, {half * 0.8f, beam_y * 0.5f, z}, 0.5f);
    // Two arms, each held by a stay from the peak to near its outer end, all in the orange set for
    // the legs.
    for (const float x : {-1.6f, 1.6f}) s.beam({x, beam_y, -half - 4}, {x, beam_y, half + 20}, 0.6f), s.beam({x, high, 0}, {x, beam_y, half + 19}, 0.22f), s.beam({x, beam_y, 0}, {x, high, 0}, 0.5f);
    s.with(CORRUGATED, CREAM).box({-2.4f, beam_y + 0.3f, -half - 3}, {2.4f, beam_y + 3.5f, -half + 2}, "y");
    s.with(SHOP_WINDOW, CREAM).box({-1, beam_y - 2.8f, half + 4}, {1, beam_y - 0.4f, half + 6}, "Y");
    // The rope hangs 12 m beyond the legs' side, and the frame is centred under it, from 9 to 15.
    s.with(PLAIN, DARK).beam({0, beam_y, half + 12}, {0, beam_y - 9, half + 12}, 0.08f), s.with(METAL, {0.95f, 0.8f, 0.2f}).box({-2, beam_y - 9.4f, half + 9}, {2, beam_y - 9, half + 15});
    s.with(PLAIN, {1, 0.15f, 0.1f}, 255).box({-0.3f, high, -0.3f}, {0.3f, high + 0.5f, 0.3f}, "y");
}

void gate_sign(Shaper& s, const Structure& it) {     // spans the street
    const float half = it.size.x / 2, high = it.size.y;
    for (const float x : {-half, half}) {
        s.with(STUCCO, MINT).box({x - 0.45f, 0, -0.45f}, {x + 0.45f, high, 0.45f}, "y");
        s.with(PLAIN, CYAN, 255).box({x - 0.08f, 1, 0.45f}, {x + 0.08f, high - 0.4f, 0.52f}), s.box({x - 0.08f, 1, -0.52f}, {x + 0.08f, high - 0.4f, -0.45f});
    }
    s.with(PLAIN, {0.14f, 0.09f, 0.20f}).box({-half, high - 2.1f, -0.2f}, {half, high - 0.2f, 0.2f});
    s.with(PLAIN, PINK, 255);
    // The name is written twice, the second time turned by half a turn about the middle, so that
    // it reads from both ends of the street. At z 0.24 it stands clear of the board, which ends at
    // 0.2.
    for (const float turn : {0.0f, PI}) {
        const auto before = s.mark();
        write(s, it.name, {0, high - 1.75f, 0.24f}, 1.15f, half * 1.74f, 0.17f);
        s.place(before, {}, turn);
    }
    for (const float y : {high - 2.2f, high - 0.15f}) s.box({-half, y, -0.24f}, {half, y + 0.1f, 0.24f});
}

void water_tower(Shaper& s, const Structure& it) {
    // The legs take 0.62 of the height and the tank the other 0.38, so its tip ends at size.y.
    const float r = it.size.x / 2, foot = it.size.y * 0.62f;
    for (int k = 0; k < 6; ++k) {
        const float a = float(k) * PI / 3, b = a + PI / 3;
        const Vec3 low{std::sin(a) * r, 0, std::cos(a) * r}, top{std::sin(a) * r * 0.75f, foot, std::cos(a) * r * 0.75f}, next{std::sin(b) * r * 0.75f, foot, std::cos(b) * r * 0.75f};
        s.with(METAL, STEEL).beam(low, top, 0.35f), s.beam(low, next, 0.1f);
    }
    // Pairs of radius and height above the legs. The upright wall that carries the name runs from
    // 1.5 m to a quarter of the full height, so the tower has to be well above 6 m.
    s.with(METAL, {1, 0.72f, 0.45f}).turned({0, foot, 0}, {{0, -1}, {r * 0.8f, 0}, {r, 1.5f}, {r, it.size.y * 0.25f}, {r * 0.7f, it.size.y * 0.34f}, {0, it.size.y * 0.38f}}, 16);
    s.with(PLAIN, WHITE);
    for (const float turn : {0.0f, PI}) {
        const auto before = s.mark();
        write(s, "SALSA", {0, foot + 2.4f, r + 0.05f}, 2, 5.5f, 0.4f);
        s.place(before, {}, turn);
    }
}

void radio_mast(Shaper& s, const Structure& it) {
    const float half = it.size.x / 2;
    constexpr int PARTS = 9;
    for (int k = 0; k < PARTS; ++k) {
        // Narrows evenly to a tenth: part 0 begins with the full half width, and part 8 ends with
        // 0.1 of it. Each part begins where the one below ends, so the legs run through.
        const float y0 = it.size.y * float(k) / PARTS, y1 = it.size.y * float(k + 1) / PARTS, a = half * (1 - 0.9f * float(k) / PARTS), b = half * (1 - 0.9f * float(k + 1) / PARTS);
        s.with(METAL, k % 2 ? WHITE : RED);
        for (int leg = 0; leg < 3; ++leg) {
            const float u = float(leg) * 2 * PI / 3, v = u + 2 * PI / 3;
            s.beam({std::sin(u) * a, y0, std::cos(u) * a}, {std::sin(u) * b, y1, std::cos(u) * b}, 0.16f), s.beam({std::sin(u) * a, y0, std::cos(u) * a}, {std::sin(v) * b, y1, std::cos(v) * b}, 0.06f);
        }
        // Lamps on top of parts 2, 5 and 8, that is at a third, at two thirds and at the full
        // height.
        if (k % 3 == 2) s.with(PLAIN, {1, 0.1f, 0.08f}, 255).box({-0.2f, y1 - 0.2f, -0.2f}, {0.2f, y1 + 0.2f, 0.2f});
    }
}

void add_structures(gltf::Model& model) {
    // A kind that isn't listed here makes at() throw below, so a new one in the plan needs its
    // entry first.
    const std::map<std::string, void (*)(Shaper&, const Structure&)> KINDS = {
        {"lighthouse", lighthouse}, {"cruise_ship", cruise_ship}, {"freighter", freighter}, {"crane", crane},
        {"gate_sign", gate_sign}, {"water_tower", water_tower}, {"radio_mast", radio_mast}};
    for (const Json& it : plan_json()["structures"]) {
        const std::string kind = it["kind"];
        const Vec2 at = point(it["xz"]);
        const bool ship = kind == "cruise_ship" || kind == "freighter";
        float ground = ship ? SEA : GROUND;
        // A lot counts if its middle is within 4 m of the mast, which then starts 2 m above the
        // lot's height. Without such a lot it stays on the ground; with several the last one wins.
        if (kind == "radio_mast")                    // on the roof that it stands over
            for (const Lot& lot : plan().lots)
                if (length(lot.middle - at) < 4) ground = lot.height + 2;
        Shaper s(model, it["name"].get<std::string>(), {at.x, ground, at.y});
        // The Shaper above has just added this node as the last one, so its rotation is set before
        // another Shaper is made.
        model.nodes.back().rotation = turn_about(UP, it["yaw"]);
        // The plan gives width, depth and height, while Structure has the height in the middle.
        // The name serves both as the node's name and as the text on a gate.
        KINDS.at(kind)(s, {it["name"], {it["size"][0], it["size"][2], it["size"][1]}});
    }
}

std::string capitals(std::string text) {
    for (char& c : text) c = char(std::toupper(c));
    return text;
}

// ---- the elevated railway, in pieces that can be left out from afar

void add_skyrail(gltf::Model& model) {
    const Json& rail = plan_json()["skyrail"];
    const Outline line = outline(rail["line"]);
    const float y = rail["deck_y"], half = rail["deck_w"].get<float>() / 2, pillar = rail["pillar_r"];
    constexpr size_t PIECE = 18;                     // points of the line
    for (size_t from = 0; from + 1 < line.size(); from += PIECE) {
        // A piece ends with the point that the next one begins with: 0 to 18, then 18 to 36.
        // Otherwise a gap would open between them.
        const Outline part(line.begin() + ptrdiff_t(from), line.begin() + ptrdiff_t(std::min(from + PIECE + 1, line.size())));
        Shaper s(model, format("Skyrail %zu", from / PIECE));
        // Across and up, once round the beam: 0.9 m thick, with a kerb 0.55 m high along each
        // edge. The last point repeats the first to close the round.
        s.with(CONCRETE, {0.98f, 0.80f, 0.88f}).moulding(part, {{-half, y}, {-half, y - 0.9f}, {half, y - 0.9f}, {half, y}, {half - 0.25f, y + 0.55f}, {half - 0.4f, y}, {-half + 0.4f, y}, {-half + 0.25f, y + 0.55f}, {-half, y}}, false);
        // Strips 1 cm off the flanks. Their two points change order on the other side, so that
        // both face outwards.
        s.with(PLAIN, PINK, 235).moulding(part, {{half + 0.01f, y - 0.55f}, {half + 0.01f, y - 0.42f}}, false), s.moulding(part, {{-half - 0.01f, y - 0.42f}, {-half - 0.01f, y - 0.55f}}, false);
        s.with(METAL, STEEL);
        for (const float rail_at : {-0.75f, 0.75f}) s.moulding(part, {{rail_at - 0.05f, y}, {rail_at - 0.05f, y + 0.14f}, {rail_at + 0.05f, y + 0.14f}, {rail_at + 0.05f, y}}, false);
    }
    Shaper pillars(model, "Skyrail pillars");
    for (const Json& p : rail["pillars"]) {
        const Vec2 at = point(p);
        // These heights count from GROUND, at 0.15, so the pillar's head ends at y - 0.9, right at
        // the underside of the beam.
        pillars.with(CONCRETE, {0.98f, 0.86f, 0.90f}).turned({at.x, GROUND, at.y}, {{pillar, 0}, {pillar, y - 2.4f}, {half * 0.9f, y - 1.05f}}, 10);
    }
    for (const Json& station : rail["stations"]) {
        const Vec2 at = point(station["p"]);
        // Only inner points are searched, because the direction is taken from the neighbours on
        // both sides. So the line needs at least three points.
        size_t near = 1;
        for (size_t i = 1; i + 1 < line.size(); ++i)
            if (length(line[i] - at) < length(line[near] - at)) near = i;
        const Vec2 way = unit(line[near + 1] - line[near - 1]);
        // The origin lies on the deck, with z along the track and +x to its left. That is why
        // `side` can serve both the test of the ground and the shapes.
        Shaper s(model, "Station " + station["name"].get<std::string>(), {at.x, y, at.y});
        model.nodes.back().rotation = turn_about(UP, heading_of(way));
        const std::string name = capitals(station["name"]);
        for (const float side : {-1.0f, 1.0f}) {     // a platform on each side where no house stands
            bool built = false;
            // Seven probes along the 24 m, 0.4 m beyond the platform's outer edge. A single built
            // cell is enough to leave this side out.
            for (float z = -12; z <= 12; z += 4) built = built || cells().at(at + way * z + left_of(way) * (side * (half + 3.4f))) & Cells::BUILT;
            if (built) continue;
            const float x0 = side > 0 ? half : -half - 3, x1 = x0 + 3;
            s.with(TERRAZZO, CREAM).box({x0, -0.5f, -12}, {x1, 0.9f, 12});
            for (float z = -10; z <= 10; z += 5) s.with(METAL, MINT).beam({side * (half + 2.2f), 0.9f, z}, {side * (half + 2.2f), 4, z}, 0.14f);
            s.with(METAL, CORAL).quad({side > 0 ? half - 0.4f : -half - 3.2f, 4.0f, 12}, {side > 0 ? half + 3.2f : -half + 0.4f, 4.0f, 12}, {side > 0 ? half + 3.2f : -half + 0.4f, 4.2f, -12}, {side > 0 ? half - 0.4f : -half - 3.2f, 4.2f, -12});
            // Lies 5 cm under the lower end of the roof, with its corners in the opposite order,
            // so that it shines down.
            s.with(PLAIN, LAMPLIGHT, 170).quad({x0 + 0.3f, 3.95f, -11}, {x1 - 0.3f, 3.95f, -11}, {x1 - 0.3f, 3.95f, 11}, {x0 + 0.3f, 3.95f, 11});
            s.with(PLAIN, CYAN, 255);
            const auto before = s.mark();
            write(s, name, {0, 0, 0}, 0.9f, 16, 0.14f);
            // Just outside the platform's edge, which is at half + 3, and turned away from the
            // track.
            s.place(before, {side * (half + 3.06f), 2.4f, 0}, side * PI / 2);
        }
    }
}

// ---- boats and bridges

// Half a sailing boat's deck: how wide and how high it is from stern to bow.
struct Frame { float z, wide, high; };
// Sailing boats and canal boats share these frames, so a change here alters both.
constexpr Frame FRAMES[] = {{-3.6f, 0.86f, 0.82f}, {-2.3f, 1.12f, 0.76f}, {-0.7f, 1.22f, 0.74f}, {0.9f, 1.08f, 0.79f}, {2.3f, 0.74f, 0.89f}, {3.4f, 0.3f, 1.02f}, {4.05f, 0.03f, 1.12f}};

void hull(Shaper& s, Color paint) {
    // Of its cross-section, from the keel up: parts of the deck's width and height. The dark line lies at the water.
    constexpr struct { Vec2 from, to; int coat; } STRAKES[] = {{{0.30f, -0.5f}, {0.78f, 0.10f}, 0}, {{0.78f, 0.10f}, {0.84f, 0.24f}, 1}, {{0.84f, 0.24f}, {0.97f, 0.84f}, 2}, {{0.97f, 0.84f}, {1.0f, 1.0f}, 0}};
    const Color coats[] = {WHITE, DARK, paint};
    // Fits a part of the cross-section to a frame: at z -0.7 the dark line goes from 0.95 out and
    // 0.07 up to 1.02 out and 0.18 up. The bottom between the lowest edges stays open, at least
    // 0.37 m below y 0, where the water hides it.
    const auto rim = [](const Frame& f, float side, Vec2 part) { return Vec3{side * f.wide * part.x, f.high * part.y, f.z}; };
    for (size_t k = 0; k + 1 < std::size(FRAMES); ++k) {
        const Frame &a = FRAMES[k], &b = FRAMES[k + 1];
        for (const auto& strake : STRAKES) {
            s.with(PLAIN, coats[strake.coat], 0, 210).quad(rim(b, 1, strake.from), rim(a, 1, strake.from), rim(a, 1, strake.to), rim(b, 1, strake.to));
            s.quad(rim(a, -1, strake.from), rim(b, -1, strake.from), rim(b, -1, strake.to), rim(a, -1, strake.to));
        }
        s.with(WOOD, TEAK).quad(rim(a, -1, {1, 1}), rim(b, -1, {1, 1}), rim(b, 1, {1, 1}), rim(a, 1, {1, 1}));
    }
    // The frames only join one another, so the stern needs a wall of its own. The bow ends 6 cm
    // wide.
    const Frame& stern = FRAMES[0];
    for (const auto& strake : STRAKES) s.with(PLAIN, coats[strake.coat], 0, 210).quad(rim(stern, 1, strake.from), rim(stern, -1, strake.from), rim(stern, -1, strake.to), rim(stern, 1, strake.to));
}

void sailing_boat(Shaper& s, Color paint, float mast) {
    hull(s, paint);

    // A cabin that slopes towards the bow, with windows; behind it one sits between two benches.
    constexpr float ROOF = 1.34f, LOW = 0.74f;
    const auto side_of = [&](float side, float z, float y) { return Vec3{side * lerp(0.78f, 0.62f, (y - LOW) / (ROOF - LOW)) * (z > 1 ? 0.62f : 1.0f), y, z}; };
    for (const float side : {-1.0f, 1.0f}) {
        const auto wall = [&](float from, float to, float low, float high, float out) {
            const Vec3 more{side * out, 0, 0}, a = side_of(side, from, low) + more, b = side_of(side, to, low) + more, c = side_of(side, to, high) + more, d = side_of(side, from, high) + more;
            // Callers give z from stern to bow for either side; swapping the corners here keeps
            // the wall facing outwards.
            side > 0 ? s.quad(b, a, d, c) : s.quad(a, b, c, d);
        };
        s.with(PLAIN, WHITE, 0, 210), wall(-0.9f, 2.3f, LOW, ROOF, 0);
        s.with(PLAIN, {0.10f, 0.14f, 0.20f}, 0, 250), wall(-0.6f, 1.8f, 1.02f, 1.2f, 0.012f);
        s.with(PLAIN, WHITE * 0.9f, 0, 210).box({side * 0.72f - 0.16f, LOW, -3.1f}, {side * 0.72f + 0.16f, 1.06f, -0.9f}, "y");
    }
    s.with(PLAIN, WHITE, 0, 210).quad(side_of(-1, -0.9f, ROOF), side_of(-1, 2.3f, ROOF), side_of(1, 2.3f, ROOF), side_of(1, -0.9f, ROOF));
    s.quad(side_of(-1, 2.3f, LOW), side_of(1, 2.3f, LOW), side_of(1, 2.3f, ROOF), side_of(-1, 2.3f, ROOF));
    s.with(WOOD, TEAK * 0.6f).quad(side_of(1, -0.9f, LOW), side_of(-1, -0.9f, LOW), side_of(-1, -0.9f, ROOF), side_of(1, -0.9f, ROOF));

    s.with(METAL, CREAM).beam({0, 0.9f, 0.9f}, {0, mast, 0.9f}, 0.09f), s.beam({0, 1.9f, 0.9f}, {0, 1.9f, -3}, 0.08f), s.beam({-0.7f, mast * 0.62f, 0.9f}, {0.7f, mast * 0.62f, 0.9f}, 0.05f);
    s.with(CANVAS, paint).box({-0.1f, 1.92f, -2.9f}, {0.1f, 2.15f, 0.8f}, "y");
    s.coat("Stay", {0.16f, 0.17f, 0.2f, 0.4f});      // a broad faint line stays whole from afar, a thin dark one falls into dots
    // Comes after coat(), which names the material. In glTF an opaque material ignores its alpha,
    // so without BLEND the 0.4 above would have no effect.
    s.model.material("Stay").way = gltf::Material::BLEND;
    for (const float foot : {3.9f, -3.5f}) s.beam({0, mast, 0.9f}, {0, 0.95f, foot}, 0.045f);
}

void add_sailing_boats(gltf::Model& model) {
    constexpr Color HULLS[] = {{0.97f, 0.96f, 0.94f}, {0.20f, 0.62f, 0.68f}, {0.95f, 0.45f, 0.52f}, {0.14f, 0.22f, 0.42f}};
    Shaper s(model, "Moored boats");
    int number = 0;
    for (const Json& berth : plan_json()["berths"]) {
        const Vec2 at = point(berth["p"]);
        const auto before = s.mark();
        // Paints go 0, 3, 2, 1 and masts 8, 9, 10, 11 m, so the looks repeat from the fifth boat
        // on.
        sailing_boat(s, HULLS[number * 7 % 4], 8 + float(number * 5 % 4));
        // The bow is drawn towards +z, and the half turn makes it point against h.
        s.place(before, {at.x, SEA, at.y}, berth["h"].get<float>() + PI);
        ++number;
    }
}

// Whoever sees the canals from the water sits on a bench under striped cloth.
void canal_boat(Shaper& s, Color paint) {
    constexpr float DECK_Y = 0.8f, ROOF = 2.35f, HALF = 0.95f, FROM = -3.2f, TO = 1.6f;           // m
    hull(s, paint);
    // Four benches, at z -2.7, -1.6, -0.5 and 0.6, each a board on an upright.
    for (float z = FROM + 0.5f; z < TO; z += 1.1f) s.with(WOOD, TEAK * 0.7f).box({-0.8f, DECK_Y + 0.32f, z - 0.2f}, {0.8f, DECK_Y + 0.38f, z + 0.2f}), s.box({-0.8f, DECK_Y, z - 0.05f}, {0.8f, DECK_Y + 0.32f, z + 0.05f}, "yY");
    for (const float side : {-1.0f, 1.0f}) {
        for (const float z : {FROM, TO}) s.with(METAL, CREAM).beam({side * 0.85f, DECK_Y, z}, {side * 0.85f, ROOF, z}, 0.05f);
        // The cloth is seen from above and from the bench, hence both sides. It falls from 2.65 in
        // the middle to 2.35 at the edge, where a flap of 0.18 m hangs down.
        s.with(CANVAS, paint).both_sides({0, ROOF + 0.3f, FROM - 0.2f}, {0, ROOF + 0.3f, TO + 0.2f}, {side * HALF, ROOF, TO + 0.2f}, {side * HALF, ROOF, FROM - 0.2f});
        s.both_sides({side * HALF, ROOF, FROM - 0.2f}, {side * HALF, ROOF, TO + 0.2f}, {side * HALF, ROOF - 0.18f, TO + 0.2f}, {side * HALF, ROOF - 0.18f, FROM - 0.2f});
    }
}

// Canals are small waters with a quay all round. Their boats lie along it, clear of the bridges.
void add_canal_boats(gltf::Model& model) {
    constexpr Color PAINTS[] = {{0.90f, 0.30f, 0.30f}, {0.16f, 0.55f, 0.62f}, {0.95f, 0.70f, 0.25f}, {0.25f, 0.35f, 0.62f}};
    constexpr float LONGEST = 450, EVERY = 22, OFF = 1.7f, FROM_CORNERS = 6, FROM_BRIDGES = 7;          // m
    Shaper s(model, "Canal boats");
    int number = 0;
    for (const Json& shore : plan_json()["shore"]) {
        const Outline quay = outline(shore["pts"]);
        // Leaves closed quays alone: the ends have to meet within 0.1 m, and the way round may not
        // be longer than 450 m.
        if (shore["kind"] != "quay" || length(quay.front() - quay.back()) > 0.1f || length(quay) > LONGEST) continue;
        for (float metres = FROM_CORNERS; metres < length(quay); metres += EVERY) {
            const Station here = along(quay, metres);
            const Vec2 out = right_of(here.way) * -1, at = here.at + out * OFF;          // the water lies to the left
            // A hull reaches from -3.6 to 4.05, so the water is tested 4 m ahead and astern, and
            // once more 3 m further out, which leaves room beside the boat.
            const auto afloat = [&](float ahead) { return cells().water(at + here.way * ahead) && cells().water(at + here.way * ahead + out * 3); };
            const bool below_a_bridge = std::any_of(plan_json()["footbridges"].begin(), plan_json()["footbridges"].end(), [&](const Json& bridge) {
                return distance({point(bridge["a"]), point(bridge["b"])}, at) < FROM_BRIDGES;
            });
            if (!afloat(-4) || !afloat(4) || below_a_bridge) continue;
            const auto before = s.mark();
            canal_boat(s, PAINTS[number % 4]);
            s.place(before, {at.x, SEA, at.y}, heading_of(number % 2 ? here.way : here.way * -1));
            // Counts only boats that were set down, so paints and directions take turns whatever
            // places were passed over.
            ++number;
        }
    }
}

// Low arches between stone piers, seen from the water.
void add_bridge_sides(gltf::Model& model) {
    int number = 0;
    for (const Json& land : plan_json()["land"]) {
        if (!land.value("bridge", false)) continue;
        Shaper s(model, format("Bridge %d", number++));
        Outline ring = outline(land["pts"]);
        // Repeats the first point, so that the loop also comes to the edge from the last point
        // back to it.
        ring.push_back(ring.front());
        for (size_t i = 1; i < ring.size(); ++i) {
            const Vec2 a = ring[i - 1], b = ring[i], way = unit(b - a), middle = (a + b) / 2;
            Vec2 out = right_of(way);
            // The ring may run either way round, so both sides are tried, 2.5 m from the middle of
            // the edge. An edge with no water on either side gets no face.
            if (!cells().water(middle + out * 2.5f)) out = out * -1;
            if (!cells().water(middle + out * 2.5f) || length(b - a) < 2) continue;
            // One arch for every full 5 m: an edge of 23 m gets 4, with 5 piers counting both
            // ends.
            const int arches = std::max(1, int(length(b - a) / 5));
            const auto at = [&](float part, float away, float y) { const Vec2 p = lerp(a, b, part) + out * away; return Vec3{p.x, y, p.y}; };
            const auto face = [&](float from, float to, float away, float low, float high) {
                // The order of the corners depends on the side on which `out` lies; the swap keeps
                // the face towards the water.
                const bool left = dot(right_of(way), out) < 0;
                const float p = left ? from : to, q = left ? to : from;
                s.quad(at(p, away, low), at(q, away, low), at(q, away, high), at(p, away, high));
            };
            // Every layer has its own distance from the edge, so none shares a plane with another:
            // wall 0.02, band 0.12, strip of light 0.14, piers 0.2.
            s.with(KEYSTONE, CREAM), face(0, 1, 0.12f, 0.1f, DECK + 0.05f);
            s.with(STUCCO, DARK), face(0, 1, 0.02f, -0.9f, 0.12f);
            for (int k = 0; k <= arches; ++k) {
                const float part = float(k) / float(arches), half = 0.55f / length(b - a);
                // A pier is 1.1 m wide; the limits at 0 and 1 cut those at the ends to half.
                s.with(KEYSTONE, CREAM), face(std::max(0.0f, part - half), std::min(1.0f, part + half), 0.2f, -0.9f, 0.3f);
            }
            s.with(PLAIN, {0.35f, 0.9f, 1}, 160), face(0, 1, 0.14f, 0.34f, 0.40f);
        }
    }
}

void add_fences(gltf::Model& model) {                // around the air base: chain link with barbed wire
    Shaper s(model, "Air base fence");
    for (const Json& fence : plan_json()["fences"]) {
        const Outline line = outline(fence);
        for (float at = 0; at < length(line); at += 4) {
            // The last stretch stops at the end of the line and may be shorter than 4 m.
            const Vec2 p = along(line, at).at, q = along(line, std::min(at + 4, length(line))).at;
            s.with(METAL, STEEL).beam({p.x, 0, p.y}, {p.x, 2.6f, p.y}, 0.08f);
            netting(s, {p.x, 0.1f, p.y}, {q.x, 0.1f, q.y}, 2.2f);
            for (const float y : {2.28f, 2.42f, 2.55f}) s.both_sides({p.x, y, p.y}, {q.x, y, q.y}, {q.x, y + 0.03f, q.y}, {p.x, y + 0.03f, p.y});
        }
    }
}

}  // namespace

void scenery_recipes(OrderBook& book) {
    book.add({"city/scenery", {"studio/city/plan/plan.json", "studio/city/plan.cpp", "studio/city/cells.cpp", "studio/city/kit.h", "studio/city/shaper.cpp", "studio/city/netting.cpp",
                               "studio/city/lettering.cpp"}, [](Shelf& shelf) {
        gltf::Model model;
        add_structures(model), add_skyrail(model), add_sailing_boats(model), add_canal_boats(model), add_bridge_sides(model), add_fences(model);
        // Boats, pillars and fence each put all their pieces into one mesh, so adding to them in
        // the plan can run into this limit.
        for (const gltf::Mesh& mesh : model.meshes) must(mesh.triangles() < 9000, "%s has %zu triangles", mesh.name.c_str(), mesh.triangles());
        shelf.put("assets/models/scenery.glb", file_of(model));
    }});
}

/*
 * Draws the textures that vehicles wear, pixel by pixel, and shelves them through one recipe. The
 * livery and letter sheets start at alpha zero and gather ink through write and paint; most places
 * come from the Field rectangles, so a field that moves takes its drawing along, apart from some
 * offsets written out by hand. The lamp, shutter and track textures are worked out from x and y
 * alone. picture_recipes makes the police sheet and the glyphs first and has both checked before
 * it shelves anything.
 */
#include "studio/vehicles/pictures.h"

#include "platform/random.h"
#include "platform/print.h"
#include "studio/city/noise.h"
#include "studio/vehicles/check.h"
#include "studio/vehicles/lettering.h"
#include "studio/vehicles/vehicles.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Color WHITE{1, 1, 1}, BLACK{0.06f, 0.06f, 0.08f}, NAVY{0.08f, 0.13f, 0.36f}, RED{0.80f, 0.10f, 0.10f}, GOLD{0.88f, 0.68f, 0.22f},
    PINK{0.96f, 0.36f, 0.56f}, ORANGE{0.98f, 0.58f, 0.20f}, TEAL{0.10f, 0.56f, 0.56f}, ARMY{0.86f, 0.84f, 0.74f};

Rect inner(Rect r, float by) { return {r.at + Vec2{by, by}, r.size - Vec2{by, by} * 2}; }

// Paints whatever `shape` covers; it measures pixels from the middle of the field, negative inside.
template <class Shape> void paint(Image& on, Rect field, Color ink, Shape shape) {
    for (int y = int(field.at.y); y < int(field.at.y + field.size.y); y++)
        for (int x = int(field.at.x); x < int(field.at.x + field.size.x); x++) {
            const Vec2 p = Vec2{x + 0.5f, y + 0.5f} - field.at - field.size * 0.5f;
            // A soft edge one pixel wide: a shape value of -0.5 or less covers fully, 0 covers
            // half, 0.5 or more not at all. This holds only while the shape measures in true
            // pixels.
            const float cover = std::clamp(0.5f - shape(p), 0.0f, 1.0f);
            if (cover <= 0) continue;
            const Color below = on.at(x, y);
            // Where nothing lies yet the ink's own colour is taken whole and only alpha tells the
            // cover; mixing with the empty sheet's colour would leave a fringe of it around the
            // ink.
            on.set(x, y, {lerp(below.a > 0 ? below.r : ink.r, ink.r, cover), lerp(below.a > 0 ? below.g : ink.g, ink.g, cover),
                          lerp(below.a > 0 ? below.b : ink.b, ink.b, cover), std::max(below.a, cover)});
        }
}

float star(Vec2 p, float points, float outer, float inner) {
    // Folds all points of the star into one: the angle counts from straight up, and `off` is how
    // far it lies from the nearest tip, whichever side. What remains is the distance to the single
    // line from tip to dent. With 7 points, 116 and 82 the middle gives about -75, well inside.
    const float sector = 2 * PI / points, angle = std::atan2(p.x, -p.y);
    const float off = std::abs(angle - sector * std::round(angle / sector)), r = length(p);
    const Vec2 q{r * std::sin(off), r * std::cos(off)}, tip{0, outer}, dent{inner * std::sin(sector / 2), inner * std::cos(sector / 2)};
    const Vec2 edge = unit(dent - tip);
    return dot(q - tip, Vec2{-edge.y, edge.x}) * (edge.y < 0 ? 1.0f : -1.0f);
}

// A pale rim around what stands there, so that it reads on any colour of car.
void outline(Image& on, Rect field, int wide) {
    // A copy, because the loop writes into the same field: read from there, a rim just painted
    // would count as ink and grow on.
    const Image ink = on.cut(field);
    for (int y = 0; y < ink.height(); y++)
        for (int x = 0; x < ink.width(); x++) {
            float cover = 0;
            for (int v = -wide; v <= wide; v++)
                for (int u = -wide; u <= wide; u++)
                    if (u * u + v * v <= wide * wide) cover = std::max(cover, ink.at(x + u, y + v).a);
            const Color here = ink.at(x, y), rim{0.97f, 0.94f, 0.86f};
            if (cover > 0) on.set(int(field.at.x) + x, int(field.at.y) + y, {lerp(rim.r, here.r, here.a), lerp(rim.g, here.g, here.a), lerp(rim.b, here.b, here.a), cover});
        }
}

// A sun that sets behind the sea, cut into stripes.
void sunset(Image& on, Rect field, float radius) {
    paint(on, field, ORANGE, [&](Vec2 p) { return std::max(length(p) - radius, p.y); });
    paint(on, field, PINK, [&](Vec2 p) {
        // At radius 132 the pattern repeats every 31.7 pixels: 19.8 of pink, then a gap of 11.9.
        // The upper half is ruled out by -p.y, so fmod only matters where it is positive.
        const float stripe = std::fmod(p.y, radius * 0.24f) - radius * 0.15f;
        return std::max({length(p) - radius, -p.y, stripe});
    });
}

Image police_sheet() {
    Image sheet(1024, 1024, {0.06f, 0.06f, 0.08f, 0});
    write(sheet, "POLICE", inner(POLICE_NAME.at, 6), NAVY, 0.21f, 0.12f);
    const Rect badge = POLICE_BADGE.at;
    paint(sheet, badge, GOLD, [](Vec2 p) { return star(p, 7, 116, 82); });
    paint(sheet, badge, NAVY, [](Vec2 p) { return length(p) - 66; });
    paint(sheet, badge, GOLD, [](Vec2 p) { return std::abs(length(p) - 56) - 2; });
    write(sheet, "CPD", {badge.at + Vec2{78, 108}, {84, 48}}, GOLD, 0.2f);
    write(sheet, "CITY OF CALVESSA", inner(POLICE_MOTTO.at, 8), NAVY, 0.15f);
    write(sheet, "N86CV", inner(REGISTRATION.at, 6), NAVY, 0.19f);
    // The plate's frame and both fields stand as the game will repaint them.
    sheet.fill(POLICE_PLATE.at, {0.10f, 0.14f, 0.35f});
    sheet.fill(inner(POLICE_PLATE.at, 8), {250 / 255.0f, 250 / 255.0f, 245 / 255.0f});
    write(sheet, "QK 100", inner(POLICE_PLATE.at, 14), {25 / 255.0f, 35 / 255.0f, 90 / 255.0f});
    sheet.fill(POLICE_UNIT.at, {245 / 255.0f, 245 / 255.0f, 245 / 255.0f});
    write(sheet, "01", inner(POLICE_UNIT.at, 10), {0.05f, 0.05f, 0.07f});
    return sheet;
}

// Cells as the game cuts them out: a row for the unit number, one for the registration; only alpha counts.
Image glyph_sheet() {
    // A character's place in this row is its cell: Q is the eleventh, so it starts at x = 1280
    // above and 960 below. Thirteen cells of 128 make the sheet's 1664; the two rows, 128 and 96
    // high, make its 224.
    constexpr std::string_view LETTERS = "0123456789QK ";
    Image sheet(1664, 224, {1, 1, 1, 0});
    for (int i = 0; i < int(LETTERS.size()); i++) {
        write(sheet, LETTERS.substr(i, 1), {{128.0f * i + 12, 12}, {104, 104}}, WHITE, 0.18f);
        write(sheet, LETTERS.substr(i, 1), {{96.0f * i + 10, 138}, {76, 76}}, WHITE, 0.16f);
    }
    return sheet;
}

Image letter_sheet() {
    Image sheet(1024, 1024, {0.5f, 0.1f, 0.1f, 0});
    write(sheet, "AMBULANCE", inner(AMBULANCE_NAME.at, 4), RED, 0.2f);
    const Rect life = AMBULANCE_STAR.at;
    paint(sheet, life, TEAL, [](Vec2 p) {      // six arms, and a plain cross in the middle
        float d = 1e9f;
        // Each bar runs through the middle and so makes two arms; three of them, 60 degrees apart,
        // 52 wide and 224 long, give six. The smallest distance joins them.
        for (int i = 0; i < 3; i++) {
            const float a = i * PI / 3;
            d = std::min(d, std::max(std::abs(p.x * std::cos(a) + p.y * std::sin(a)) - 26, std::abs(p.y * std::cos(a) - p.x * std::sin(a)) - 112));
        }
        return d;
    });
    paint(sheet, life, WHITE, [](Vec2 p) { return std::min(std::max(std::abs(p.x) - 8, std::abs(p.y) - 52), std::max(std::abs(p.y) - 8, std::abs(p.x) - 34)); });
    write(sheet, "FIRE RESCUE", inner(FIRE_NAME.at, 4), GOLD, 0.2f);
    write(sheet, "E-7", inner(FIRE_ENGINE.at, 10), WHITE, 0.2f);
    write(sheet, "SWAT", inner(SWAT_NAME.at, 6), WHITE, 0.23f);
    const Rect box = DELIVERY.at;
    sunset(sheet, {box.at, {336, 336}}, 132);
    write(sheet, "PELICAN", {box.at + Vec2{340, 52}, {640, 150}}, TEAL, 0.2f, 0.14f);
    write(sheet, "SAME DAY PARCELS", {box.at + Vec2{340, 226}, {640, 56}}, PINK, 0.17f);
    // Only after both texts stand, since the rim grows from the alpha it finds. The strip begins
    // at 340, right of the sun's square, so the sun gets none.
    outline(sheet, {box.at + Vec2{340, 0}, {656, 336}}, 6);
    write(sheet, "CALVESSA CAB", inner(TAXI_NAME.at, 4), BLACK, 0.2f, 0.1f);
    write(sheet, "FIRST MILE 1-10", {TAXI_FARES.at.at + Vec2{4, 8}, {232, 34}}, BLACK);
    write(sheet, "EACH FIFTH 0-20", {TAXI_FARES.at.at + Vec2{4, 58}, {232, 34}}, BLACK);
    write(sheet, "555-0186", {TAXI_FARES.at.at + Vec2{4, 108}, {232, 44}}, BLACK);
    paint(sheet, ARMY_STAR.at, ARMY, [](Vec2 p) { return std::min(star(p, 5, 62, 24), std::abs(length(p) - 70) - 5); });
    write(sheet, "213", inner(ARMY_NUMBER.at, 2), ARMY, 0.2f);
    for (int i = 0; i < 18; i++)
        for (int row = 0; row < 2; row++)
            sheet.fill({TAXI_CHECKERS.at.at + Vec2{i * 500 / 18.0f, row * 28.0f}, {500 / 18.0f, 28}}, (i + row) % 2 ? BLACK : Color{0.96f, 0.95f, 0.90f});
    // Written the right way round on a sheet of its own, then copied with its columns reversed.
    // The size and the corner (8, 904) repeat AMBULANCE_MIRRORED by hand, so they must change
    // together.
    Image name(1008, 112, {0.5f, 0.1f, 0.1f, 0});
    write(name, "AMBULANCE", {{4, 4}, {1000, 104}}, RED, 0.2f);
    for (int y = 0; y < 112; y++)        // read in the mirror of the car ahead
        for (int x = 0; x < 1008; x++) sheet.set(8 + x, 904 + y, name.at(1007 - x, y));
    return sheet;
}

Image plate_sheet() {
    Image sheet(512, 512);
    Random chance(1986);
    constexpr std::string_view LETTERS = "ABCDEFGHJKLMNPRSTUVWXYZ";
    for (int i = 0; i < 8; i++) {
        const Rect plate{{i % 2 * 256.0f, i / 2 * 128.0f}, {256, 128}};
        sheet.fill(plate, {0.95f, 0.93f, 0.87f});
        // Adding 60 keeps fmod's input positive, as p.y goes down to -49.5: above the middle a
        // negative rest would never reach 7, and the gaps would close there. Seven rows are
        // painted, three left out.
        paint(sheet, {plate.at + Vec2{78, 34}, {100, 100}}, {0.98f, 0.80f, 0.62f}, [](Vec2 p) { return std::max(length(p) - 40, std::fmod(p.y + 60, 10.0f) - 7); });
        write(sheet, "CALVESSA", {plate.at + Vec2{70, 8}, {116, 20}}, {0.84f, 0.30f, 0.36f});
        std::string text;
        for (int k = 0; k < 3; k++) text += LETTERS[chance.whole(0, int(LETTERS.size()) - 1)];
        // Drawn in a statement of its own: C++ leaves open in which order a call's arguments are
        // worked out, and the row of draws would depend on it.
        const int number = chance.whole(10, 99);
        text += format(" %d%c", number, LETTERS[chance.whole(0, 20)]);
        write(sheet, text, {plate.at + Vec2{14, 36}, {228, 72}}, {0.12f, 0.18f, 0.40f}, 0.16f);
    }
    return sheet;
}

// Glass of lamps, ten centimetres a side: flutes that spread the beam, and little pyramids that throw light back.
Image head_glass() {
    Image glass(64, 64);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++) {
            const float flute = std::abs(std::sin(x * PI * 6 / 64)), step = y % 32 < 2 ? 0.75f : 1, v = (0.58f + 0.42f * flute) * step;
            glass.set(x, y, {v, v, v * 0.98f});
        }
    return glass;
}

Image tail_glass() {
    Image glass(64, 64);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++) {
            const int u = x % 8, v = y % 8;
            // Each cell of 8 pixels has a dark groove at its top and left, one bright half and one
            // dimmer: (1, 9) gives 1.0, (7, 15) gives 0.78.
            const float facet = u == 0 || v == 0 ? 0.55f : u + v < 8 ? 1.0f : 0.78f, rib = y % 32 < 3 ? 0.45f : 1;
            glass.set(x, y, {facet * rib, facet * rib, facet * rib});
        }
    return glass;
}

Image shutter() {
    Image slats(64, 64);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++) {
            const float v = y % 32 < 3 ? 0.45f : y % 32 < 6 ? 1.0f : 0.86f;
            slats.set(x, y, {v, v, v});
        }
    return slats;
}

Image track_links() {      // half a metre of belt: four links, each with a bar and two pins
    Image links(128, 128);
    for (int y = 0; y < 128; y++)
        for (int x = 0; x < 128; x++) {
            const int u = x % 32;
            const bool gap = u < 4 || (std::abs(y - 64) < 6 && u < 12), bar = u > 13 && u < 22 && std::abs(y - 64) > 10, pin = u < 9 && y % 32 < 8;
            const float v = gap ? 0.25f : bar ? 1.0f : pin ? 0.55f : 0.75f;
            links.set(x, y, {v, v, v});
        }
    return links;
}

// Four metres of what covers the army's green: brown and black from the spray gun, dust, and chips down to the metal.
Image camouflage() {
    constexpr int SIZE = 512;
    Image coat(SIZE, SIZE);
    for (int y = 0; y < SIZE; y++)
        for (int x = 0; x < SIZE; x++) {
            const float u = (x + 0.5f) / SIZE, v = (y + 0.5f) / SIZE, fine = cloudy(u, v, 24, 4, 5);
            Color on{0, 0, 0, 0};
            const auto lay = [&](Color ink, float cover) {
                // Lays paint over paint: half cover on half cover gives 0.75 in all, and the new
                // ink's part of the colour is 0.5 / 0.75, two thirds. With nothing laid at all k
                // stays 0 instead of dividing by zero.
                const float all = cover + on.a * (1 - cover), k = all > 0 ? cover / all : 0;
                on = {lerp(on.r, ink.r, k), lerp(on.g, ink.g, k), lerp(on.b, ink.b, k), all};
            };
            // Order is depth: each coat covers those before it, so the chips come last and lie on
            // top of the dust.
            lay({0.27f, 0.21f, 0.14f}, 0.88f * share((cloudy(u, v, 3, 3, 1) - 0.10f) * 14));
            lay({0.11f, 0.12f, 0.10f}, 0.88f * share((cloudy(u, v, 4, 3, 2) - 0.24f) * 14));
            lay({0.52f, 0.46f, 0.35f}, share(0.16f + 0.40f * cloudy(u, v, 5, 5, 3) + 0.20f * fine));
            lay({0.08f, 0.08f, 0.07f}, 0.5f * share((fine - 0.42f) * 6));
            lay({0.42f, 0.41f, 0.39f}, 0.8f * share((cloudy(u, v, 48, 2, 7) - 0.62f) * 12));
            coat.set(x, y, on);
        }
    return coat;
}

}    // namespace

void picture_recipes(OrderBook& book) {
    book.add({"vehicles/pictures", {}, [](Shelf& shelf) {
        const auto put = [&](const char* path, const Image& picture) { shelf.put(path, picture.file(path)); };
        const Image police = police_sheet(), glyphs = glyph_sheet();
        // Before the first put, so that a fault is reported with nothing shelved yet. The text
        // goes in through %s, so that a percent sign in it is not read as a format.
        for (const std::string& fault : faults_of(police, glyphs)) must(false, "%s", fault.c_str());
        put("assets/models/car_police_zg_livery_T498.png", police);
        put("assets/models/t511_police_glyphs.png", glyphs);
        put("assets/tex/vehicle_letters.png", letter_sheet());
        put("assets/tex/vehicle_plates.png", plate_sheet());
        put("assets/tex/lamp_head.png", head_glass());
        put("assets/tex/lamp_tail.png", tail_glass());
        put("assets/tex/locker_shutter.png", shutter());
        put("assets/tex/tank_track.png", track_links());
        put("assets/tex/tank_coat.png", camouflage());
        put("assets/tex/glass_star.png", cracked_glass(false));
        put("assets/tex/glass_web.png", cracked_glass(true));
    }});
}

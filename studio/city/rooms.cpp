/*
 * Paints one small square picture for each room behind a lit window. For every pixel room_at picks
 * one of four painters by the room's number, and the painter works out a colour from x and y,
 * which run from 0 to 1 with y upwards. Things are laid over one another from back to front, so a
 * later line hides an earlier one and their order matters. The number also picks variants, while
 * the pieces of chance shift things about.
 */
#include "studio/city/noise.h"
#include "studio/city/recipes.h"
#include "studio/city/surfaces.h"

#include "platform/print.h"

// What is seen through the windows at night, from the street.

namespace {

constexpr int PIXELS = 128;

struct Room { int number; float a, b, c; };          // a number and three pieces of chance

// Light of a lamp at a place: bright there, gone at some distance.
float lamp_light(float x, float y, Vec2 lamp, float narrow) {
    // Falls with the square of the distance: with narrow 7, a place half a picture away still gets
    // exp(-1.75), about 0.17.
    return std::exp(-narrow * ((x - lamp.x) * (x - lamp.x) + (y - lamp.y) * (y - lamp.y)));
}

// Hotel and home: a lamp, a picture, curtains drawn by different amounts.
Color home(Room room, float x, float y) {
    constexpr Color WALLPAPER[] = {{1, .82f, .55f}, {1, .74f, .50f}, {.98f, .88f, .66f}, {1, .66f, .52f}};
    const Color wall = WALLPAPER[room.number % 4];
    const Vec2 lamp{0.2f + 0.6f * room.a, 0.55f};
    const float light = lamp_light(x, y, lamp, 7), beside = std::abs(x - lamp.x);
    // Leaves before furniture and curtains, so nothing but this glow is painted in room 5.
    if (room.number == 5) return lerp(Color{0.10f, 0.16f, 0.30f}, Color{0.55f, 0.75f, 1.0f}, lamp_light(x, y, {0.4f, 0.35f}, 9));    // only the television is on

    Color c = wall * (0.28f + 0.85f * light);
    if (y > 0.90f) c = wall * (0.55f + 0.6f * light);
    // The shade narrows upwards, from about 0.10 on either side at y 0.42 to 0.08 at 0.58.
    if (beside < 0.09f - 0.12f * (y - 0.5f) && y > 0.42f && y < 0.58f) c = {1, 0.96f, 0.80f};        // the shade
    if (beside < 0.012f && y <= 0.42f) c = wall * 0.15f;                                             // its stand
    // Five places from 0.15 to 0.75: room 1 has 3 % 5, so its picture hangs at 0.60.
    const float picture = float(room.number * 3 % 5) * 0.15f + 0.15f;
    if (std::abs(x - picture) < 0.09f && std::abs(y - 0.66f) < 0.08f) c = lerp(c, {0.25f, 0.40f, 0.50f}, 0.7f);
    // Darkens what is there and doesn't paint over it, so the foot of the lamp still shows.
    if (y < 0.22f + 0.1f * room.b) c = c * 0.45f;                                                    // furniture

    // The part of the width that each curtain covers. At 0.5 the two meet, but for a slit where
    // the wave below is negative; 0.42 leaves about 0.16 open.
    const float drawn = room.number == 3 ? 0.5f : room.number == 6 ? 0.42f : 0.10f + 0.14f * room.c;
    if (std::min(x, 1 - x) < drawn + 0.012f * std::sin(y * 9 + float(room.number))) {
        const float fold = 0.72f + 0.28f * std::sin(x * 75 + 2 * std::sin(x * 21));
        // A little of the room shines through, and the cloth is brighter near the lamp.
        c = lerp(c, lerp(wall, {1, 0.80f, 0.62f}, 0.5f) * (0.34f + 0.40f * fold * (0.55f + 0.6f * light)), 0.94f);
    }
    const bool blinds = room.number == 7;
    // Blinds hang before all else and so come last: 22 slats, each dark for 0.55 of its share of
    // the height.
    return blinds ? c * (y * 22 - std::floor(y * 22) < 0.55f ? 0.35f : 1.1f) : c;
}

// Rows of tubes in the ceiling, blinds at different heights, heads of cabinets.
Color office(Room room, float x, float y) {
    const Color wall = room.number % 2 ? Color{0.95f, 0.93f, 0.78f} : Color{0.80f, 0.95f, 0.92f};
    Color c = wall * (0.42f + 0.32f * y);
    if (y > 0.78f) {
        // About three rows fit in the ceiling. A tube fills the middle 0.4 of its row, where the
        // distance from the row's middle is below 0.2.
        const float row = (y - 0.78f) * 14, tube = std::abs(row - std::floor(row) - 0.5f);
        c = tube < 0.2f && std::abs(x - 0.5f) < 0.38f ? Color{1.0f, 1.0f, 0.94f} : wall * 0.66f;
    }
    if (y < 0.42f && chance(int(x * 5), room.number, 9) > 0.45f) c = wall * 0.24f;
    if (y < 0.52f && y > 0.42f && chance(int(x * 9), room.number, 10) > 0.80f) c = wall * 0.20f;
    // The blinds come down to half the height at most, and follow the tubes in order to hide them.
    if (y > 1 - 0.5f * room.a) c = wall * (y * 30 - std::floor(y * 30) < 0.5f ? 0.36f : 0.56f);
    return c;
}

void stand_there(Color& c, float x, float y, float at, float high, Color clothes) {
    // The body ends 0.12 below the top. Above that its width is 0, which no distance falls below,
    // so only the head is left. It has no lower end.
    const float beside = std::abs(x - at), body = y < high - 0.12f ? 0.050f + 0.02f * std::sin((high - y) * 12) : 0;
    if (beside < body || std::hypot(beside, (y - high + 0.06f) * 0.85f) < 0.036f) c = clothes * (0.5f + 0.6f * y);
}

// Lamps in a row, goods on shelves, somebody at the counter.
Color shop(Room room, float x, float y) {
    constexpr Color TONES[] = {{1, .88f, .68f}, {1, .70f, .80f}, {.72f, .90f, 1}, {1, .76f, .46f}};
    enum { BOUTIQUE = 13, BAR = 15 };
    // Needs a number from 12 to 15, which room_at sees to.
    const Color tone = TONES[room.number - 12];
    // Signed distance to the nearest multiple of 0.25: at x 0.30 it is 0.05. So the lamps hang at
    // 0, 0.25, 0.5, 0.75 and 1.
    const float from_lamp = std::remainder(x, 0.25f);
    Color c = tone * (0.24f + 0.30f * y + 0.55f * std::exp(-40 * from_lamp * from_lamp - 30 * (y - 0.80f) * (y - 0.80f)));

    constexpr float SHELVES = 11, ITEMS = 30;
    // Each shelf shifts its goods by its own amount, so that they don't line up in columns.
    const int shelf = int(y * SHELVES), item = int(x * ITEMS + chance(shelf, room.number, 3) * 3);
    const float above = y * SHELVES - float(shelf), tall = 0.35f + 0.5f * chance(item, shelf, room.number);
    const bool stocked = room.number == BOUTIQUE ? x < 0.30f : room.number == BAR ? y > 0.45f && x > 0.2f && x < 0.8f : true;
    if (stocked && shelf >= 1 && shelf <= 6) {
        const float hue = chance(item, shelf, room.number + 50) * 6.28f;
        const bool label = above > tall * 0.35f && above < tall * 0.6f;
        const Color paper{0.78f, 0.72f, 0.62f}, goods = lerp(Color{0.5f + 0.4f * std::cos(hue), 0.45f + 0.3f * std::cos(hue + 2.1f), 0.45f + 0.35f * std::cos(hue + 4.2f)}, paper, label ? 0.9f : 0.45f);
        // Within one shelf, from below: the board up to 0.12, goods up to their own height, and a
        // dimmed wall above them.
        c = above < 0.12f ? tone * 0.16f : above < tall ? lerp(tone * 0.45f, goods, 0.55f) * (0.55f + 0.4f * y) : c * 0.6f;
    }
    if (room.number == BOUTIQUE) {
        stand_there(c, x, y, 0.48f, 0.66f, {0.95f, 0.32f, 0.50f});
        stand_there(c, x, y, 0.72f, 0.69f, {0.20f, 0.70f, 0.68f});
    } else if (room.number != 14) {
        stand_there(c, x, y, 0.30f + 0.4f * room.a, 0.56f, {0.20f, 0.14f, 0.16f});
    }
    const bool counter = room.number == BAR || room.number == 12;
    // Painted last, so the counter hides the lower part of whoever stands behind it.
    return counter && y < 0.30f ? Color{0.36f, 0.20f, 0.13f} * (y > 0.27f ? 1.6f : 0.7f) : c;
}

// A palm in a pot: fronds that rise from it and bend.
bool palm(float x, float y, Vec2 pot, float size) {
    // pot.y is the rim: the pot lies below it and narrows towards its foot, and the fronds start
    // there.
    if (std::abs(x - pot.x) < size * (0.16f + 0.05f * (y - pot.y) / size) && y > pot.y - size * 0.45f && y < pot.y) return true;
    for (int frond = 0; frond < 7; ++frond) {
        const float lean = (float(frond) - 3) / 3;
        for (float t = 0; t < 1; t += 0.06f) {
            // Outer fronds rise less and sink with t squared. Near t 1 the middle one stands 1.25
            // sizes above the rim, the outermost 0.25 above and 0.75 aside.
            const Vec2 p = pot + Vec2{lean * t * 0.75f, t * (1.25f - 0.45f * std::abs(lean)) - t * t * std::abs(lean) * 0.55f} * size;
            if (length(Vec2{x, y} - p) < size * 0.075f * std::sin((0.15f + 0.85f * t) * PI)) return true;
        }
    }
    return false;
}

// Columns, a chandelier, a picture, armchairs, palms in pots.
Color lobby(Room room, float x, float y) {
    const Color tone = room.number % 2 ? Color{1, 0.80f, 0.52f} : Color{1, 0.72f, 0.58f};
    const float light = lamp_light(x, y, {0.5f, 0.82f}, 9);
    Color c = tone * (0.26f + 0.20f * y + 0.65f * light);
    if (std::hypot(x - 0.5f, (y - 0.84f) * 1.6f) < 0.11f) c = {1, 0.95f, 0.82f};
    for (const float column : {0.12f + 0.1f * room.a, 0.85f - 0.1f * room.b}) {
        // The last term goes from 0.2 on the left edge to -0.2 on the right, which makes a flat
        // stripe look round.
        if (std::abs(x - column) < 0.045f) c = tone * (0.50f + 0.35f * light + 0.2f * (column - x) / 0.045f);
    }
    if (room.number % 2 == 0 && std::abs(x - 0.5f) < 0.13f && std::abs(y - 0.54f) < 0.09f) {           // the sea at sunset, framed
        const bool frame = std::abs(x - 0.5f) > 0.118f || std::abs(y - 0.54f) > 0.078f;
        c = frame ? Color{0.72f, 0.54f, 0.24f} : y < 0.52f ? Color{0.16f, 0.36f, 0.50f} : lerp(Color{1, 0.55f, 0.40f}, {0.55f, 0.30f, 0.55f}, (y - 0.52f) * 10);
    }
    if (y < 0.16f) c = tone * (0.16f + 0.25f * light) * (chance(int(x * 12), int(y * 25), 5) > 0.5f ? 1.0f : 0.8f);
    // The arms end at 0.21 and the back between them at 0.27. Room 17 has its desk here instead.
    for (const float seat : {0.36f, 0.62f})
        if (room.number != 17 && std::abs(x - seat) < 0.075f && y > 0.09f && y < (std::abs(x - seat) > 0.05f ? 0.21f : 0.27f)) c = Color{0.20f, 0.50f, 0.52f} * (0.5f + 0.6f * light + (y > 0.19f ? 0.15f : 0.0f));
    for (const float plant : {0.24f, 0.80f})
        if (room.number > 17 && palm(x, y, {plant, 0.22f}, 0.26f)) c = y < 0.22f ? Color{0.55f, 0.28f, 0.20f} : lerp(Color{0.10f, 0.22f, 0.10f}, {0.34f, 0.52f, 0.22f}, light);
    const bool reception = room.number == 17 && y < 0.36f && x > 0.3f && x < 0.72f;
    return reception ? Color{0.42f, 0.22f, 0.16f} * (y > 0.33f ? 1.5f : 0.8f) : c;
}

Color room_at(Room room, float x, float y) {
    // 0 to 7 are homes, 8 to 11 offices, 12 to 15 shops, and lobbies begin at 16. The painters
    // test for single numbers such as 5, 13 or 17, so moving a bound means going through them too.
    Color c = room.number < 8 ? home(room, x, y) : room.number < 12 ? office(room, x, y) : room.number < 16 ? shop(room, x, y) : lobby(room, x, y);
    c.a = 1;
    return c;
}

}  // namespace

void room_recipes(OrderBook& book) {
    book.add({"city/rooms", {}, [](Shelf& shelf) {
        for (int k = 0; k < ROOMS; ++k) {
            const Room room{k, chance(k, 1), chance(k, 2), chance(k, 3)};
            put(shelf, format("assets/tex/rooms/%d.jpg", k), draw(PIXELS, PIXELS, {1, 1}, [=](float x, float y) { return room_at(room, x, y); }));
        }
    }});
}

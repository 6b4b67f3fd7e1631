/*
 * Builds shop fronts out of boxes and quads, in detail when near and as a few flat faces when far.
 * Mason::shops cuts the front of a house into one stretch per shop and hands it to shop_front or
 * far_shop; shop_front splits its stretch into windows and a door, and a ShowWindow fills the
 * space behind the glass. Paint set on the Mason holds until the next call that sets it, so the
 * order of drawing calls matters. What is left to chance hangs on a number made from the shop's
 * name, so that the views of one shop agree.
 */
#include "studio/city/mason.h"

#include "studio/city/noise.h"

#include <algorithm>
#include <sstream>

// The ground floor of a shop as people on the sidewalk see it: a door set back, goods on show, the name, an awning.

namespace {

// A piece of front narrower than NARROW becomes blank wall, and one PIER is taken off each end of
// a shop before door and windows are laid out.
constexpr float DOOR = 1.5f, PANE = 2.6f, NARROW = 1.2f, PIER = 0.25f;        // m
constexpr float SILL = 0.5f, SHOW = 0.7f, ENTRY = 0.6f;                      // m: height and depth of the show window; how far the door is set back
constexpr float OPEN = 0.85f;

enum Goods { CLOTHES, SLEEVES, BOXES, SCREENS, CRATES, SEATS, KINDS };

// By a word in the shop's name. Others show whatever comes.
constexpr struct { Goods goods; std::string_view words; } TRADES[] = {
    {CLOTHES, "Dresses Jeans Swimwear Hats Fashion Threads Casual Surf Bikini Sun"},
    {SLEEVES, "Records Books Tape Video Comic Librairie Travel"},
    {BOXES,   "Toys Luggage Cigars Cameras Keys Shoes Pizza Watches"},
    {SEATS,   "Furniture Salon Barber Casa"},
    {SCREENS, "Radios Hi-Fi Arcade Joystick Pawn Typewriters Pets"},
    {CRATES,  "Bakery Grocery Flowers Juice Deli Florist Foods Bodega Mart Ice Cream Fromage Boulangerie Smoothie"},
};

// The first word of the name that occurs in a list decides. It is a case-sensitive search for a
// substring, so part of a listed word matches too: "Rosa's Juice Bar" passes over "Rosa's" and
// gets CRATES by "Juice".
Goods goods_of(const Shop& shop, float luck) {
    std::istringstream words(shop.name);
    for (std::string word; words >> word;)
        for (const auto& trade : TRADES)
            if (trade.words.find(word) != trade.words.npos) return trade.goods;
    // luck must stay below 1, or the result would be KINDS, for which APART has no entry; 0.5
    // gives 3, SCREENS.
    return Goods(int(luck * float(KINDS)));
}

// The 8 must match the number of paints, and chance must stay below 1 to keep the index inside the
// table.
Color bright(int which, int seed) {
    constexpr Color PAINTS[] = {{0.95f, 0.35f, 0.52f}, {0.18f, 0.70f, 0.68f}, {0.98f, 0.78f, 0.30f}, {0.30f, 0.45f, 0.85f},
                                {0.93f, 0.90f, 0.84f}, {0.62f, 0.38f, 0.75f}, {0.95f, 0.52f, 0.28f}, {0.55f, 0.78f, 0.45f}};
    return PAINTS[int(chance(which, seed, 86) * 8)];
}

// What faces the street: from its lower left to its upper right.
void face(Mason& m, Vec2 low, Vec2 high, float z) { m.quad({low.x, low.y, z}, {high.x, low.y, z}, {high.x, high.y, z}, {low.x, high.y, z}); }

// Things stand on the floor of the window and are lit from above when the street is.
class ShowWindow {
public:
    // The goods keep 0.25 m away from both ends, and their depth is measured forwards from the
    // back of the window.
    ShowWindow(Mason& m, float from, float to, int seed) : m(m), from(from + 0.25f), to(to - 0.25f), back(m.z() - SHOW), seed(seed) {}

    void fill(Goods goods) {
        // Metres per item, in the order of Goods; a new kind needs its entry here. A stretch of 3
        // m holds int(3 / 0.62) = 4 boxes, each in the middle of its quarter, and even the
        // narrowest window gets one place.
        constexpr float APART[] = {1.05f, 0.46f, 0.62f, 0.78f, 0.85f, 1.45f};
        const int count = std::max(1, int((to - from) / APART[goods]));
        for (int k = 0; k < count; ++k) {
            const float x = lerp(from, to, (float(k) + 0.5f) / float(count));
            if (goods == CLOTHES && chance(k, seed, 9) > 0.3f) _dummy(x + 0.4f * (chance(k, seed, 8) - 0.5f), k);         // in twos and threes
            // Two rows: the upper one stands 0.22 m further back, and k + 50 draws it other
            // colours than the sleeve below.
            if (goods == SLEEVES) _sleeve(x, k, SILL, 0.42f), _sleeve(x, k + 50, SILL + 0.42f, 0.20f);
            if (goods == BOXES) _box(x, k);
            if (goods == SCREENS) _screen(x, k);
            // Half of 0.92 of the spacing, so that neighbouring crates don't touch.
            if (goods == CRATES) _crate(x, APART[CRATES] * 0.46f, k);
            if (goods == SEATS) _seat(x, k);
        }
    }

private:
    Mason& m;
    const float from, to, back;
    const int seed;
    static constexpr int LIT = 14;

    void _dummy(float x, int k) {                        // a tailor's bust on a stand, in a dress or a shirt
        const Color cloth = lerp(bright(k, seed), {0.80f, 0.72f, 0.64f}, 0.35f);
        const Vec3 foot{x, SILL, back + 0.34f};
        // The profile runs upwards as pairs of radius and height above the foot. Each part starts
        // a little below the end of the one under it, or level with it, so no gap shows: the stand
        // ends at 0.42 and the shirt begins at 0.40.
        const auto part = [&](Color c, const Path& profile) { m.with(PLAIN, c, LIT / 2).turned(foot, profile, 6, 0.6f); };
        part({0.30f, 0.22f, 0.17f}, {{0.13f, 0.02f}, {0.02f, 0.05f}, {0.02f, 0.42f}});
        // Odd places get a shirt, even ones a darker skirt with a bodice that meets it at 0.66 m.
        if (k % 2) part(cloth, {{0.10f, 0.40f}, {0.14f, 0.62f}, {0.15f, 0.86f}, {0.06f, 0.96f}});
        else part(cloth * 0.78f, {{0.22f, 0.26f}, {0.17f, 0.45f}, {0.09f, 0.66f}}), part(cloth, {{0.09f, 0.66f}, {0.14f, 0.84f}, {0.06f, 0.96f}});
        part({0.78f, 0.68f, 0.56f}, {{0.045f, 0.95f}, {0.045f, 1.05f}, {0, 1.08f}});
    }
    void _sleeve(float x, int k, float foot, float before) {
        constexpr float HALF = 0.17f;
        const float z = back + before;
        // The upper edge lies 0.12 m further back, so the sleeve leans and shows its face to
        // someone looking down from the sidewalk.
        m.with(PLAIN, bright(k, seed), LIT).quad({x - HALF, foot, z}, {x + HALF, foot, z}, {x + HALF, foot + HALF * 2, z - 0.12f}, {x - HALF, foot + HALF * 2, z - 0.12f});
    }
    void _box(float x, int k) {                          // two packages, the smaller one on top, with a label in the colour of the brand
        float low = SILL;
        for (const float size : {1.0f, 0.7f}) {
            // The label leaves 28% of the height free above and below, and so covers the middle
            // 44%. Width and height use separate draws, but both packages of a pile share them and
            // differ by size alone.
            const float half = (0.11f + 0.05f * chance(k, seed, 1)) * size, high = low + (0.16f + 0.12f * chance(k, seed, 2)) * size, label = (high - low) * 0.28f, front = back + 0.2f + half * 1.4f;
            const Color brand = bright(k, seed + int(size * 10));
            m.with(PLAIN, lerp(brand, {0.90f, 0.86f, 0.78f}, 0.72f), LIT).box({x - half, low, back + 0.2f}, {x + half, high, front}, "yz");
            // One centimetre in front of the package, as two faces in the same plane would
            // flicker.
            m.with(PLAIN, brand * 0.85f, LIT), face(m, {x - half, low + label}, {x + half * 0.9f, high - label}, front + 0.01f);
            // The next package stands on this one.
            low = high;
        }
    }
    void _screen(float x, int k) {
        const float z = back + 0.46f;
        // Even places hold one set, odd ones two, the upper 0.50 m above the lower and so with a
        // gap of 4 cm.
        for (int row = 0; row <= k % 2; ++row) {
            const float low = SILL + 0.50f * float(row), high = low + 0.46f;
            m.with(PLAIN, {0.16f, 0.14f, 0.15f}, 0, 180).box({x - 0.32f, low, back + 0.06f}, {x + 0.32f, high, z}, "yz");
            // The picture sits left of the middle, leaving a wider strip of the case on the right.
            m.with(PLAIN, bright(k + row * 9, seed) * 0.8f, 110), face(m, {x - 0.26f, low + 0.07f}, {x + 0.14f, high - 0.07f}, z + 0.01f);
        }
    }
    void _seat(float x, int k) {                         // an armchair and its lamp
        const Color cloth = bright(k, seed);
        m.with(PLAIN, cloth, LIT).box({x - 0.36f, SILL, back + 0.1f}, {x + 0.36f, SILL + 0.34f, back + 0.56f}, "yz");
        m.with(PLAIN, cloth * 0.8f, LIT).box({x - 0.36f, SILL, back + 0.04f}, {x + 0.36f, SILL + 0.72f, back + 0.16f}, "yz");
        // The arms set no paint and so take the darker cloth of the back; with them drawn later
        // they would look like the lamp.
        for (const float side : {-0.36f, 0.28f}) m.box({x + side, SILL, back + 0.1f}, {x + side + 0.08f, SILL + 0.48f, back + 0.58f}, "yz");
        m.with(PLAIN, {1, 0.86f, 0.62f}, 120).turned({x + 0.6f, SILL, back + 0.3f}, {{0.02f, 0}, {0.02f, 0.9f}, {0.17f, 0.92f}, {0.09f, 1.18f}}, 5, -1);
    }
    void _crate(float x, float half, int k) {            // leans towards the street, heaped
        constexpr Color RIPE[] = {{0.95f, 0.55f, 0.15f}, {0.85f, 0.22f, 0.18f}, {0.50f, 0.68f, 0.20f}, {0.98f, 0.85f, 0.30f}, {0.72f, 0.46f, 0.24f}};
        const float front = back + 0.56f;
        const float low = SILL + 0.20f, high = SILL + 0.62f, behind = back + 0.05f;
        m.with(WOOD, {0.80f, 0.62f, 0.42f}, LIT / 2), face(m, {x - half, SILL}, {x + half, SILL + 0.22f}, front);
        // The heap starts 2 cm below the upper edge of the board in front, which hides where it
        // begins, and rises 0.42 m towards the back.
        m.with(GRAVEL, RIPE[int(chance(k, seed, 3) * 5)] * 1.4f, LIT).quad({x - half, low, front}, {x + half, low, front}, {x + half, high, behind}, {x - half, high, behind});
    }
};

constexpr float OUT = 1.25f, DROP = 0.42f, SKIRT = 0.2f;                      // m: of awnings

// The same at both fronts of a corner house, near and far.
int number_of(const Shop& shop) {
    uint32_t number = 0;
    // Unsigned, so a long name wraps around without harm to the result's range; the mask then
    // leaves 0 to 65535. "AB" gives 65 * 7 + 66 = 521.
    for (const char letter : shop.name) number = number * 7 + uint32_t(letter);
    return int(number & 0xffff);
}
// Depends on nothing but the lot and the name, because far_shop and shop_front each ask for
// themselves and must get the same answer.
bool has_awning(const Lot& lot, const Shop& shop) { return chance(lot.number, number_of(shop), 86) < 0.75f; }

// y is the height at the wall; the cloth falls by DROP to its front edge, and the skirt hangs
// SKIRT lower.
void awning(Mason& m, float from, float to, float y, Color c) {
    const float back = m.z() + 0.02f, front = m.z() + OUT, low = y - DROP;
    constexpr float CARRIES = 0.125f;            // m above and below its middle: whoever falls on it
    // A level slab stands in for the slope. With y = 2.87 the cloth runs down to 2.45, its middle
    // is 2.66, and the slab reaches from 2.535 to 2.785.
    m.solid({from, back}, {to, front}, (low + y) / 2 + CARRIES, (low + y) / 2 - CARRIES);
    m.with(CANVAS, c).open(1);
    m.quad({from, low, front}, {to, low, front}, {to, y, back}, {from, y, back});
    m.quad({from, low - SKIRT, front}, {to, low - SKIRT, front}, {to, low, front}, {from, low, front});
    // The underside has its corners in the opposite order, to face down, and lies 1 cm lower so
    // that it doesn't coincide with the top.
    m.open(0.55f).quad({to, low - 0.01f, front}, {from, low - 0.01f, front}, {from, y - 0.01f, back}, {to, y - 0.01f, back});
    m.quad({to, low - SKIRT, front - 0.01f}, {from, low - SKIRT, front - 0.01f}, {from, low, front - 0.01f}, {to, low, front - 0.01f});
    for (const float side : {from, to}) {
        const Vec3 high{side, y, back}, foot{side, low - SKIRT, back}, out{side, low - SKIRT, front}, edge{side, low, front};
        m.open(0.8f).both_sides(high, foot, out, edge);
    }
}

// Slender frames in the plane of the wall, as if glass were in them.
void frames(Mason& m, float from, float to, float head, int panes) {
    const float z = m.z() - 0.03f, bar = head - 0.5f;
    m.with(METAL, lerp(m.trim_color, {0.5f, 0.5f, 0.5f}, 0.4f), 0, 190).open(OPEN);
    for (int k = 0; k <= panes; ++k) {
        // Without the clamp the first and last posts would stick out of the opening by half their
        // width.
        const float x = std::clamp(lerp(from, to, float(k) / float(panes)), from + 0.03f, to - 0.03f);
        m.box({x - 0.03f, SILL, z - 0.06f}, {x + 0.03f, head, z}, "zyY");
    }
    // The bar is thinner than the posts on both faces, so where they cross no two faces share a
    // plane.
    m.box({from, bar, z - 0.05f}, {to, bar + 0.05f, z - 0.01f}, "zxX");
}

// One shop ends and the next begins at a pilaster; together they carry the ledge over the name.
void surround(Mason& m, float from, float to, float height) {
    constexpr float FOOT = 0.45f, SHAFT = 0.11f, HEAD = 0.17f, LEDGE = 0.2f;     // m: how high the foot is; how far the others stand out
    const float z = m.z(), top = height - 0.16f;
    m.trim(OPEN);
    for (const bool right : {false, true}) {
        const float a = right ? to - PIER : from, b = right ? to : from + PIER;
        m.box({a, FOOT, z}, {b, top - 0.3f, z + SHAFT}, "zyY");
        m.box({a, top - 0.3f, z}, {b, top, z + HEAD}, "zY");
    }
    m.moulding({{from, z}, {to, z}}, {{0, top}, {LEDGE, top + 0.06f}, {LEDGE, height}, {0, height + 0.02f}}, false);
    m.with(TILES, m.trim_color * 0.45f).open(OPEN);
    // The feet come last because they need another paint; everything before them is in the trim.
    for (const float a : {from, to - PIER}) m.box({a, 0, z}, {a + PIER, FOOT, z + HEAD}, "zy");
}

}  // namespace

// Callers that have noted walls already must have the front as the last one, since the open
// stretch is added to that.
void Mason::shops(float from, float to, float height, bool far) {
    const std::vector<Shop>& all = shops_in(lot);
    for (const Shop& shop : all) {
        // The 0.4 m on each side gives back the 0.8 m that open_shops took off. A shop 9.2 m wide
        // at x = -5 fills -10 to 0, so neighbours meet without a gap; what goes beyond the given
        // stretch is cut off.
        const float half = shop.width / 2 + 0.4f, left = std::max(from, shop.x - half), right = std::min(to, shop.x + half);
        if (right - left > 0.05f) far ? far_shop(shop, left, right, height) : shop_front(shop, left, right, height);
    }
    // A house without shops shows a lobby with a single row of windows instead.
    if (all.empty()) windows({from, z()}, {to, z()}, 0, height, 1, bays(to - from, 2.8f), {1.9f, 0.5f, height - 0.9f, LOBBY_WINDOW, 0.3f}, 120, OPEN);
    if (notes.walls.empty()) notes.walls.push_back({"+z", z(), {}, height});
    notes.walls.back().open.push_back({from + 0.05f, to - 0.05f});
}

void Mason::shops(float height, bool far) {
    constexpr float EVERY = 6;                       // m
    shops(-x(), x(), height, far);
    if (far || shops_in(lot).empty()) return;
    const int lights = bays(lot.width, EVERY);
    // One light in the middle of each equal part: three lights on 18 m stand at -6, 0 and 6.
    for (int k = 0; k < lights; ++k) light({-x() + (float(k) + 0.5f) * lot.width / float(lights), 2.5f, z() + 1.9f}, lerp(WARM, neon_color, 0.25f), 2.8f);
}

// Head, awning height and the rule for having an awning are those of shop_front, so that little
// jumps when the near version takes over.
void Mason::far_shop(const Shop& shop, float from, float to, float height) {
    const float head = height - 1.05f, front = z() + 0.06f, out = z() + 0.85f, a = from + PIER, b = to - PIER, first = float(number_of(shop) % 100);
    const Color paint = ::color(shop.awning);
    // The number shifts the picture sideways, so that shops in a row don't show the same part of
    // it.
    with(SHOP_FAR, wall_color).quad({from, 0, z()}, {to, 0, z()}, {to, height, z()}, {from, height, z()}, {first, 30}, {first + float(bays(to - from, 4.4f)), 31});
    if (b - a < NARROW) return;
    with(PLAIN, paint * 0.8f, 8), face(*this, {a, head + 0.14f}, {b, height - 0.16f}, front);
    // The name is a plain bar, as long as the letters would be: 0.52 m for each, and never more
    // than the board less 0.4 m.
    const float wide = std::min(b - a - 0.4f, float(shop.name.size()) * 0.52f) / 2, middle = (a + b) / 2, line = (head + height) / 2;
    with(PLAIN, lerp(Color{1, 0.95f, 0.82f}, neon_color, 0.35f), 38), face(*this, {middle - wide, line - 0.13f}, {middle + wide, line + 0.13f}, front + 0.02f);
    const float high = head + 0.12f, low = high - DROP;
    if (!has_awning(lot, shop)) return;
    with(CANVAS, paint).quad({a, low, out}, {b, low, out}, {b, high, front}, {a, high, front});
    face(*this, {a, low - SKIRT}, {b, low}, out);
}

// at is the middle of the sign. A name with a word from the list gets a finished picture; others
// get a frame of four tubes around the trade.
void Mason::shop_sign(const Shop& shop, Vec3 at, float width, bool far) {
    constexpr struct { int picture; std::string_view words; } PICTURES[] = {       // of neon_signs.cpp
        {2, "Tiki"}, {3, "Arcade Joystick"}, {4, "Cafe Cortadito"}, {5, "Liquor"}, {8, "Pawn"}, {9, "Video"}, {10, "Records"}, {12, "Tattoo"}, {14, "Surf Swimwear Bikini"},
    };
    std::istringstream words(shop.name);
    for (std::string word; words >> word;)
        for (const auto& known : PICTURES)
            if (known.words.find(word) != known.words.npos) return board(at, 0, width, NEON + known.picture);

    const Color frame = bright(3, number_of(shop)), text = lerp(neon_color, {1, 1, 1}, 0.15f);
    const float x = width * 0.45f, y = width * 0.2f, tube = width * 0.012f;
    with(PLAIN, frame, 255);
    for (const float side : {-1.0f, 1.0f}) {
        face(*this, {at.x - x, at.y + side * y - tube}, {at.x + x, at.y + side * y + tube}, at.z);
        face(*this, {at.x + side * x - tube, at.y - y}, {at.x + side * x + tube, at.y + y}, at.z);
    }
    const std::string trade = trade_of(shop);
    if (far && width < 5) {                          // too small to be read from there
        // The bar follows the length of the word: "PETS" on a sign of 2 m gives a half width of
        // 0.6, while six letters or more stop at 0.76.
        const float half = std::min(width * 0.38f, float(trade.size()) * width * 0.075f);
        with(PLAIN, text, 120), face(*this, {at.x - half, at.y - width * 0.05f}, {at.x + half, at.y + width * 0.05f}, at.z);
        return;
    }
    name(trade, {at.x, at.y - width * 0.09f}, width * 0.18f, width * 0.76f, text, width * 0.024f, far, at.z - z());
    light(at + Vec3{0, 0, 0.9f}, neon_color, std::min(width * 0.42f, 1.8f));
}

// Builds the shop at the front corner once more on the side wall, and returns how much of the
// depth it takes, or 0 if nothing was built. The caller must begin its own side wall behind that.
float Mason::round_the_corner(int side, float height, bool far) {
    const std::vector<Shop>& shops = shops_in(lot);
    const Vec2 front{x() * float(side), z()}, back{front.x, -z()};
    // The two ends are swapped for the left side, so that both walls are tested as seen from
    // outside.
    if (shops.empty() || !(side > 0 ? in_view(front, back) : in_view(back, front))) return 0;
    const float wide = std::min(6.5f, lot.depth * 0.55f);
    Shop shop = side > 0 ? shops.back() : shops.front();
    // A position beyond the end makes shop_front leave out the door. The shop is a copy, so the
    // entry in shops_in keeps its place.
    shop.x = 99;                                     // its door is at the front
    const Mark before = mark();
    const size_t solids = notes.blocks.size();
    // Built as if on the front and then turned by a quarter. The turn maps x to -turn * x in
    // depth, so the right side must start at -z() and the left one end at z() for both to touch
    // the front corner.
    const float from = side > 0 ? -z() : z() - wide, turn = float(side);
    far ? far_shop(shop, from, from + wide, height) : shop_front(shop, from, from + wide, height);
    place(before, {turn * (x() - z()), 0, 0}, turn * PI / 2);
    for (size_t k = solids; k < notes.blocks.size(); ++k) {          // its awning
        HouseNotes::Block& b = notes.blocks[k];
        // place turns only what was drawn, so the solids added since get the same turn by hand. In
        // a quarter turn width and depth change places.
        b.middle = {turn * (x() - z() + b.middle.y), -turn * b.middle.x}, std::swap(b.size.x, b.size.y);
    }
    return wide;
}

// Lays out the stretch between the two piers, then adds what spans all of it: pilasters, name
// board, letters and awning.
void Mason::shop_front(const Shop& shop, float from, float to, float height) {
    const float head = height - 1.05f, front = z() + 0.03f;
    const Color paint = ::color(shop.awning);
    const int number = number_of(shop);
    const Goods goods = goods_of(shop, luck(number));
    const auto part = [&](float a, float b, bool door) {
        // Beside a door near the end there may be too little room for a window: with a = 0 and the
        // door's middle at 1.75, the 1 m left over is wall.
        if (b - a < NARROW) {
            if (b - a > 0.01f) plain({a, z()}, {b, z()}, 0, height, OPEN);
            return;
        }
        const int panes = door ? 1 : bays(b - a, PANE), first = 200 + int(a + x());
        // The opening is 0.08 m short of the part at each end, the same inset that frames and
        // ShowWindow get below; change them together.
        const Opening o{b - a - 0.16f, door ? 0.02f : SILL, head, door ? SHOP_DOOR : SHOP_WINDOW, door ? ENTRY : SHOW, panes};
        windows({a, z()}, {b, z()}, 0, height, 1, 1, o, first, OPEN);
        if (door) return;
        with(TILES, paint * 0.6f).open(OPEN), face(*this, {a, 0}, {b, SILL - 0.06f}, front);
        trim(OPEN).box({a, SILL - 0.06f, z()}, {b, SILL, z() + 0.08f}, "z");
        frames(*this, a + 0.08f, b - 0.08f, head, panes);
        ShowWindow(*this, a + 0.08f, b - 0.08f, lot.number + number).fill(goods);
    };
    // std::clamp needs its lower bound not to exceed the upper one, which the max ensures where
    // the front is narrower than a door.
    const float a = from + PIER, b = to - PIER, door = std::clamp(shop.x, a + DOOR / 2, std::max(a + DOOR / 2, b - DOOR / 2));
    plain({from, z()}, {a, z()}, 0, height, OPEN), plain({b, z()}, {to, z()}, 0, height, OPEN);
    if (shop.x < from || shop.x > to || b - a < DOOR) {
        part(a, b, false);
        // A short front without a door ends here and gets no pilasters, name or awning. Around a
        // corner, a lot 8 m deep gives 4.4 m, or 3.9 between the piers, and so windows alone.
        if (b - a < 4) return;
    } else {
        part(a, door - DOOR / 2, false), part(door - DOOR / 2, door + DOOR / 2, true), part(door + DOOR / 2, b, false);
    }
    surround(*this, from, to, height);
    with(PLAIN, paint * 0.8f).open(OPEN).box({a, head + 0.14f, z()}, {b, height - 0.16f, z() + 0.06f}, "zY");
    std::string name = shop.name;
    for (char& letter : name) letter = char(std::toupper(letter));
    // Letters shrink when the name is too long for the board: 13 letters on a board of 5 m get 4.6
    // m and a height of 0.46 instead of 0.5.
    const float wide = std::min(b - a - 0.4f, float(name.size()) * 0.52f), high = std::min(0.5f, wide / float(name.size()) * 1.3f);
    letters(fit(block(name, 0), {(a + b) / 2, (head + 0.14f + height - 0.16f - high) / 2}, high, wide), {0, 0, z() + 0.08f}, 0,
            lerp(Color{1, 0.95f, 0.82f}, neon_color, 0.35f), high * 0.17f, false);
    if (has_awning(lot, shop)) awning(*this, a, b, head + 0.12f, paint);
}

/*
 * Draws glowing tube signs as pictures and tells which small sign suits a shop. A design is a list
 * of coloured tubes, each made of lines in sign units with y pointing up; the small builders turn
 * texts, arcs and point strings into such tubes. For each sample that draw() asks for, lit()
 * measures the distance to the tubes and mixes core and glow, so the lines themselves are never
 * rasterised. The trade table serves both the pictures and the lookup by name, which keeps their
 * numbers in step. The recipes at the end put these pictures on the shelf, and the joint neon
 * sheet is made from the single signs.
 */
#include "studio/city/lettering.h"
#include "studio/city/noise.h"
#include "studio/city/paint.h"
#include "studio/city/recipes.h"
#include "studio/city/signs.h"

#include "platform/print.h"

#include <sstream>
#include <tuple>

// Signs of glass tubes on black panels. Sixteen with words on them are 200 wide and 100 high; small square ones, 100 wide, stand out
// from the walls and show what a shop sells.

namespace {

const Color PINK = html("#ff2f92"), CYAN = html("#1ce8ff"), YELLOW = html("#ffd23a"), ORANGE = html("#ff6a1f"), GREEN = html("#3dff8a"),
            VIOLET = html("#9a5cff"), RED = html("#ff2a2a"), WHITE = html("#ffe9d0"), BLUE = html("#3f7dff");

// One colour and one thickness for a group of lines. The radius is in sign units and also sets how
// far the glow reaches, so a thicker tube shines wider as well.
struct Tube { Lines lines; Color color; float radius = 1.5f; };
using Tubes = std::vector<Tube>;

// Takes the left list by value and appends to that copy. The right-hand tubes end up last, which
// matters because lit() paints later tubes over earlier ones.
Tubes operator+(Tubes a, const Tubes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// Each string becomes one separate line through line(), so strokes in the same call are not joined
// to each other. They share one colour and radius; a second colour needs a second tube.
Tube bent(Color c, std::initializer_list<const char*> lines, float radius = 1.5f) {
    Tube t{{}, c, radius};
    for (const char* l : lines) t.lines.push_back(line(l));
    return t;
}
Tube word(Color c, const char* text, float x, float y, float height, float width = 180, float radius = 1.7f) {
    return {fit(block(text), {x, y}, height, width), c, radius};
}
Tube swing(Color c, const char* text, float x, float y, float height, float width = 180, float radius = 1.7f) {
    return {fit(script(text), {x, y}, height, width, 0.22f), c, radius};
}

// Appends steps + 1 points, both ends included, so steps must be at least 1. Angles run
// counterclockwise from the right, since y points up. Points already in the line stay, and the
// next arc is joined to them by a straight piece.
void add_arc(Line& l, Vec2 middle, float radius, float from, float to, int steps) {       // degrees
    for (int k = 0; k <= steps; ++k) {
        const float a = (from + (to - from) * float(k) / float(steps)) * PI / 180;
        l.push_back(middle + Vec2{std::cos(a), std::sin(a)} * radius);
    }
}
// A full turn ends where it began, which closes the circle without an extra point. The arc gets 32
// steps whatever its length, or 11.25 degrees a step for a full circle.
Tube ring(Color c, float x, float y, float radius, float from = 0, float to = 360, float thick = 1.5f) {
    Line l;
    add_arc(l, {x, y}, radius, from, to, 32);
    return {{l}, c, thick};
}
// The four corner arcs go round counterclockwise, and the straight sides appear by themselves
// between the end of one arc and the start of the next. With in 7 and round 8 the arc middles lie
// at 15 and 185 across and 15 and 85 up, so the tube runs 7 units inside the edge of a 200 by 100
// panel.
Tube frame(Color c, float in, float round = 8) {
    const float near = in + round, right = 200 - near, top = 100 - near;
    Line l;
    add_arc(l, {right, top}, round, 0, 90, 6), add_arc(l, {near, top}, round, 90, 180, 6);
    add_arc(l, {near, near}, round, 180, 270, 6), add_arc(l, {right, near}, round, 270, 360, 6);
    l.push_back(l.front());
    return {{l}, c, 1.2f};
}
// Points are written relative to the foot and scaled from there, so the tree grows upwards from a
// fixed place. With foot 154,18 and size 1.35 the crown point 6,31 lands near 162,60.
Tubes palm(Vec2 foot, float size, Color trunk, Color leaf) {
    const auto at = [&](const char* points) {
        Line l = line(points);
        for (Vec2& p : l) p = foot + p * size;
        return l;
    };
    // The trunk and the fronds are separate tubes because a tube has a single colour. All six
    // fronds start at 6,31, just above the top of the trunk.
    Tube stem{{at("~0,0 1,14 5,30"), at("~3,0 4,14 6,30")}, trunk}, fronds{{}, leaf};
    for (const char* l : {"~6,31 -2,40 -14,34 -16,26", "~6,31 0,36 -8,28 -8,20", "~6,31 14,41 26,35 28,26", "~6,31 12,36 19,28 19,20",
                          "~6,31 4,44 -8,46 -12,42", "~6,31 10,45 20,46 25,41"})
        fronds.lines.push_back(at(l));
    return {stem, fronds};
}

// The number is also the offset from NEON in the picture's file name, so reordering the cases
// changes which sign hangs on a building. The diner, for one, asks for number 11. Within a design
// the order of the tubes is the order of painting.
Tubes neon_design(int which) {
    switch (which) {
        case 0: return Tubes{swing(PINK, "Flamingo", 122, 36, 44, 128, 2), bent(CYAN, {"~66,24 110,19 150,20 184,25"}),
                             bent(PINK, {"~30,56 14,60 12,42 30,36 44,42 40,58 28,62 26,76 34,88 44,84 42,74", "~42,74 49,74 48,70"}), bent(ORANGE, {"30,38 30,12 36,12", "26,38 24,24 30,20"})};
        case 1: return Tubes{word(CYAN, "CORALINA", 100, 46, 30), word(PINK, "HOTEL", 100, 18, 16, 80, 1.4f),
                    bent(YELLOW, {"16,40 184,40", "16,84 184,84"}, 1.2f), bent(YELLOW, {"30,26 54,26", "146,26 170,26"}, 1.2f)};
        case 2: return Tubes{word(ORANGE, "TIKI", 84, 50, 34, 100, 2.1f), word(GREEN, "LOUNGE", 84, 20, 17, 100),
                    frame(YELLOW, 7)} + palm({154, 18}, 1.35f, ORANGE, GREEN);
        case 3: return Tubes{word(VIOLET, "ARCADE", 100, 54, 28, 150, 2), word(CYAN, "25 CENT PLAY", 100, 22, 15, 140, 1.3f),
                    bent(PINK, {"8,50 18,68 18,32 8,50", "192,50 182,68 182,32 192,50"}), frame(PINK, 4, 3)};
        case 4: return Tubes{swing(CYAN, "Cafecito", 112, 44, 40, 140, 1.9f),
                    word(YELLOW, "CUBAN COFFEE", 118, 18, 13, 126, 1.2f),
                    bent(WHITE, {"~18,52 18,26 42,26 42,52", "16,52 44,52", "~42,46 54,48 52,34 41,34", "12,22 48,22"}),
                    bent(ORANGE, {"~24,58 20,64 28,70 24,78", "~34,58 30,64 38,70 34,78"}, 1.2f)};
        case 5: return Tubes{word(RED, "LIQUOR", 100, 30, 42, 168, 2.3f), bent(YELLOW, {"14,18 186,18", "14,84 186,84"})};
        case 6: return Tubes{word(YELLOW, "MOTEL", 76, 50, 34, 110, 2.1f), word(PINK, "SEA BREEZE", 76, 24, 15, 112, 1.3f),
                    bent(CYAN, {"~140,76 176,84 188,50 160,28", "174,26 158,26 164,42"}, 2),
                    word(GREEN, "VACANCY", 76, 8, 9, 70, 1)};
        case 7: return Tubes{word(PINK, "CLUB", 58, 58, 24, 80), word(CYAN, "VOLTAGE", 100, 20, 30, 164, 2),
                    bent(YELLOW, {"136,90 118,70 132,70 116,52", "156,90 138,70 152,70 136,52"})};
        case 8: return Tubes{word(GREEN, "PAWN", 112, 48, 34, 130, 2.1f), word(YELLOW, "CASH FAST", 112, 20, 15, 120, 1.3f),
                    ring(YELLOW, 28, 46, 8), ring(YELLOW, 18, 62, 8), ring(YELLOW, 38, 62, 8), bent(YELLOW, {"10,76 46,76"})};
        case 9: return Tubes{word(BLUE, "VIDEO", 100, 50, 34, 150, 2.1f), word(PINK, "RENT 2 GET 1", 100, 22, 14, 140, 1.3f),
                    frame(CYAN, 6), bent(CYAN, {"20,42 180,42"}, 1)};
        // The two partial rings of radius 16 cover 30 to 120 and 210 to 300 degrees: the same
        // quarter circle, turned by half a turn.
        case 10: return Tubes{word(ORANGE, "RECORDS", 124, 40, 27, 128, 1.8f), ring(CYAN, 32, 50, 24),
                    ring(CYAN, 32, 50, 16, 30, 120, 1), ring(CYAN, 32, 50, 16, 210, 300, 1), ring(PINK, 32, 50, 7),
                    bent(PINK, {"64,30 184,30", "64,76 184,76"}, 1.2f)};
        case 11: return Tubes{word(RED, "DINER", 100, 48, 36, 150, 2.2f), word(CYAN, "OPEN 24 HOURS", 100, 20, 14, 150, 1.2f),
                    bent(WHITE, {"~6,92 40,96 160,96 194,92", "~6,10 40,6 160,6 194,10"})};
        case 12: return Tubes{word(PINK, "TATTOO", 100, 36, 30, 130, 2),
                    bent(CYAN, {"~100,14 76,26 86,34 100,26 114,34 124,26 100,14"}, 1.2f), frame(VIOLET, 6),
                    bent(YELLOW, {"~40,82 70,78 130,86 160,82"}, 1.1f)};
        case 13: return Tubes{word(YELLOW, "SALSA", 76, 50, 34, 110, 2), swing(PINK, "nocturna", 82, 22, 32, 118, 1.6f),
                    bent(ORANGE, {"~150,20 140,44 156,58 176,44 166,20 150,20", "158,56 172,90", "162,56 176,89", "~152,38 158,42 164,38"}, 1.4f)};
        case 14: return Tubes{swing(CYAN, "Miramar", 108, 44, 46, 150, 2), word(PINK, "SURF SHOP", 110, 16, 14, 110, 1.2f),
                    bent(BLUE, {"~8,22 22,64 44,58 40,42 30,48", "~8,22 30,30 46,22 58,28"}, 1.8f)};
        // Takes number 15 and whatever has no case of its own. The half ring from 0 to 180 degrees
        // is the upper half, from 68,34 to 12,34, and the first orange line joins exactly these
        // two ends.
        default: return Tubes{word(PINK, "SUNSET", 134, 50, 24, 110), word(ORANGE, "DRIVE-IN", 134, 24, 18, 110, 1.5f),
                    ring(YELLOW, 40, 34, 28, 0, 180, 1.7f), bent(ORANGE, {"12,34 68,34", "17,26 63,26", "24,18 56,18"}),
                    bent(PINK, {"20,44 60,44", "26,52 54,52"}, 1.1f)};
    }
}

// What hangs over the door, by a word in the shop's name.
struct Trade { const char* words; Tubes tubes; };
// Built once, on the first call, and then shared by reference. An entry's position is its number:
// trade_sign() returns it and trade_signs() uses it to pick the cell. Moving an entry or adding
// one in the middle shifts the cells after it, so the sheets have to be drawn anew. The last entry
// is the answer for shops that match nothing and must stay last.
const std::vector<Trade>& trades() {
    static const std::vector<Trade> all{
        {"Barber Salon", {bent(WHITE, {"36,14 64,14 64,82 36,82 36,14", "30,88 70,88"}), bent(RED, {"36,26 64,42", "36,58 64,74"}, 3), bent(BLUE, {"36,42 64,58"}, 3)}},
        {"Luggage Travel", {bent(ORANGE, {"14,20 86,20 86,68 14,68 14,20"}, 2), bent(YELLOW, {"38,68 38,82 62,82 62,68", "30,20 30,68", "70,20 70,68"})}},
        {"Hats", {bent(VIOLET, {"~28,38 32,76 44,70 50,74 56,70 68,76 72,38"}, 2), bent(PINK, {"~8,34 28,26 50,24 72,26 92,34 72,40 50,42 28,40 8,34"}, 2)}},
        {"Pets", {ring(CYAN, 22, 56, 8), ring(CYAN, 40, 74, 9), ring(CYAN, 62, 74, 9), ring(CYAN, 80, 56, 8), bent(GREEN, {"@50,54 72,34 68,18 50,24 32,18 28,34"}, 2)}},
        {"Flowers Florist", {ring(PINK, 50, 82, 10), ring(PINK, 70, 68, 10), ring(PINK, 62, 46, 10), ring(PINK, 38, 46, 10), ring(PINK, 30, 68, 10), ring(YELLOW, 50, 64, 7),
                             bent(GREEN, {"~50,38 48,24 50,8", "~50,16 62,28 74,24 62,14 50,16"})}},
        {"Typewriters", {bent(CYAN, {"14,16 86,16 78,50 22,50 14,16", "12,58 88,58"}, 2), bent(WHITE, {"28,58 28,88 72,88 72,58", "38,78 62,78", "38,68 54,68"}), bent(PINK, {"28,40 72,40", "25,28 75,28"})}},
        {"Juice Smoothie", {bent(ORANGE, {"28,62 36,12 64,12 72,62 28,62"}, 2), bent(GREEN, {"52,62 62,90 76,90"}), ring(YELLOW, 28, 68, 13)}},
        {"Dresses Fashion Threads Casual", {bent(PINK, {"~38,88 40,72 32,62 42,50", "~62,88 60,72 68,62 58,50", "42,50 58,50", "~42,50 34,30 18,12", "~58,50 66,30 82,12", "~18,12 50,6 82,12", "~40,72 50,64 60,72"}, 2)}},
        {"Cameras Camera", {bent(BLUE, {"10,20 90,20 90,68 66,68 60,80 40,80 34,68 10,68 10,20"}, 2), ring(CYAN, 50, 44, 17, 0, 360, 2), ring(WHITE, 50, 44, 7)}},
        {"Furniture", {bent(GREEN, {"~24,44 24,82 50,88 76,82 76,44", "@10,42 18,50 24,44 24,32 76,32 76,44 82,50 90,42 86,16 14,16"}, 2), bent(YELLOW, {"22,16 20,6", "78,16 80,6"})}},
        {"Watches Gems Jewelers", {ring(YELLOW, 50, 50, 26, 0, 360, 2), bent(WHITE, {"50,66 50,50 62,42"}), bent(ORANGE, {"38,74 40,94 60,94 62,74", "38,26 40,6 60,6 62,26"})}},
        {"Bakery Boulangerie", {bent(ORANGE, {"@10,34 22,62 50,72 78,62 90,34 70,30 50,38 30,30"}, 2), bent(YELLOW, {"34,66 38,36", "66,66 62,36", "50,70 50,40"})}},
        {"Pizza", {bent(ORANGE, {"~10,78 50,92 90,78", "12,74 50,8 88,74"}, 2), bent(YELLOW, {"~16,70 50,82 84,70"}), ring(RED, 38, 60, 6), ring(RED, 60, 62, 6), ring(RED, 50, 38, 6)}},
        {"Keys Key", {ring(YELLOW, 28, 62, 17, 0, 360, 2), bent(YELLOW, {"40,50 84,14", "72,24 80,34", "62,32 70,42"}, 2)}},
        {"Jeans", {bent(BLUE, {"28,88 72,88 80,10 58,10 50,60 42,10 20,10 28,88", "28,78 72,78"}, 2), bent(YELLOW, {"34,72 44,72 44,60 34,62"})}},
        {"Deli Foods Fromage", {bent(YELLOW, {"10,30 78,30 88,54 10,30", "10,30 10,18 78,18 78,30", "78,18 88,42 88,54"}, 2), ring(ORANGE, 34, 24, 3), ring(ORANGE, 58, 24, 3), bent(RED, {"~30,60 44,82 70,80 80,66"}, 2)}},
        {"Shoes Roller", {bent(PINK, {"14,72 10,26 24,26 34,46 50,26 90,22 90,30", "~14,72 24,68 36,70", "~36,70 56,44 84,42 90,30"}, 2)}},
        {"Ice Cream", {bent(ORANGE, {"30,48 50,6 70,48 30,48", "38,32 56,48", "62,32 44,48"}), bent(PINK, {"~28,50 24,70 40,76 50,72 66,76 76,66 72,50"}, 2), bent(WHITE, {"~36,76 40,92 62,92 66,76"}, 2)}},
        {"Books Librairie Comic", {bent(WHITE, {"~50,74 34,82 10,78", "10,78 10,24", "~10,24 34,28 50,20", "~50,74 66,82 90,78", "90,78 90,24", "~90,24 66,28 50,20", "50,74 50,20"}, 2), bent(CYAN, {"20,64 40,64", "20,50 40,50", "60,64 80,64", "60,50 80,50"})}},
        {"Grocery Mart Bodega", {bent(RED, {"@50,68 70,76 86,56 74,22 56,14 50,18 44,14 26,22 14,56 30,76"}, 2), bent(GREEN, {"~50,68 52,82 60,92", "~54,80 70,92 82,84 68,76 54,80"})}},
        {"Radios Hi-Fi", {bent(VIOLET, {"8,16 92,16 92,64 8,64 8,16"}, 2), ring(CYAN, 28, 38, 13), ring(CYAN, 72, 38, 13), bent(PINK, {"44,50 56,50", "44,40 56,40", "20,64 20,80 80,80 80,64"})}},
        {"Toys", {ring(ORANGE, 50, 58, 19, 0, 360, 2), ring(ORANGE, 32, 80, 8), ring(ORANGE, 68, 80, 8), ring(YELLOW, 50, 20, 14), ring(WHITE, 43, 62, 2), ring(WHITE, 57, 62, 2), bent(WHITE, {"~43,50 50,45 57,50"})}},
        {"Cigars Cigar Tabac", {bent(ORANGE, {"10,24 70,34 68,46 8,36 10,24", "26,27 24,39"}, 2), bent(RED, {"70,34 80,36 78,47 68,46"}, 2.4f), bent(WHITE, {"~82,48 76,60 88,68 80,82 86,92"})}},
        {"Records Tape Cassette Deck", {ring(CYAN, 50, 50, 40, 0, 360, 2), ring(BLUE, 50, 50, 28, 20, 110), ring(BLUE, 50, 50, 28, 200, 290), ring(PINK, 50, 50, 12, 0, 360, 2)}},
        {"Swimwear Surf Bikini Sun Shades Beach", {ring(YELLOW, 60, 62, 20, -20, 200, 2), bent(CYAN, {"~6,44 20,54 34,44 50,54 66,44 80,54 94,44", "~6,28 20,38 34,28 50,38 66,28 80,38 94,28"}, 2)}},
        {"Lounge Disco Club Bar", {bent(PINK, {"14,84 86,84 50,46 14,84", "50,46 50,12", "30,10 70,10"}, 2), ring(GREEN, 58, 72, 6), bent(YELLOW, {"62,76 80,96"})}},
        {"Diner Grill Kitchen Spoon", {bent(ORANGE, {"~12,56 16,78 50,88 84,78 88,56", "12,56 88,56", "~14,26 18,12 50,10 82,12 86,26", "14,26 86,26"}, 2), bent(GREEN, {"~8,46 22,50 36,42 50,50 64,42 78,50 92,46"}), bent(RED, {"12,35 88,35"}, 2.4f)}},
        {"Cafe Cortadito Chez", {bent(WHITE, {"~16,54 20,18 62,18 66,54", "16,54 66,54", "~64,48 86,50 82,28 62,30", "10,10 72,10"}, 2), bent(ORANGE, {"~30,62 24,72 36,80 30,92", "~50,62 44,72 56,80 50,92"})}},
        {"Hardware Gun Guns Tackle", {bent(CYAN, {"~24,92 10,78 20,60 34,64", "34,64 72,18", "~72,18 84,10 90,24 82,30", "82,30 44,72", "~44,72 48,88 34,94", "34,94 36,80 26,78 24,92"}, 2)}},
        {"Pawn", {ring(YELLOW, 26, 62, 14, 0, 360, 2), ring(YELLOW, 74, 62, 14, 0, 360, 2), ring(YELLOW, 50, 26, 14, 0, 360, 2), bent(GREEN, {"10,88 90,88"}, 2)}},
        {"Video Reel Arcade Joystick", {bent(BLUE, {"10,16 64,16 64,52 10,52 10,16", "64,30 88,18 88,50 64,38"}, 2), ring(PINK, 24, 70, 14, 0, 360, 2), ring(PINK, 54, 70, 14, 0, 360, 2)}},
        {"", {bent(PINK, {"50,92 61,62 92,62 67,43 76,12 50,31 24,12 33,43 8,62 39,62 50,92"}, 2), bent(CYAN, {"50,74 55,56 72,56"})}},
    };
    return all;
}

// Starts from a nearly black panel and lays the tubes over it in order. Glow adds up where tubes
// are close, and may pass 1; draw() clips the averaged result.
Color lit(const Tubes& tubes, Vec2 at) {
    Color c{0.012f, 0.010f, 0.016f};
    for (const Tube& t : tubes) {
        // The edges are given from far to near, so core is 1 up to 0.45 of the radius and falls to
        // 0 at the full radius. For radius 2 that means solid up to 0.9 and gone at 2.
        const float d = distance(t.lines, at), core = smoothstep(t.radius, t.radius * 0.45f, d);
        // Towards the middle line the colour moves up to 55 percent of the way to white, which
        // makes the tube look hot inside and coloured at its rim.
        const Color hot = lerp(t.color, {1, 1, 1}, 0.55f * smoothstep(t.radius * 0.75f, 0, d));
        // The glow fades with distance in proportion to the radius: for radius 1.5 it drops from
        // 0.38 to about 0.14 at a distance of 3.9. The factor 1 - core keeps it from brightening
        // the tube's own core.
        c = c + t.color * (std::exp(-d / (t.radius * 2.6f)) * 0.38f * (1 - core));
        // Blending comes after the glow, so a core covers what lies beneath it instead of adding
        // to it.
        c = lerp(c, hot, core);
    }
    c.a = 1;
    return c;
}

// One sheet holds a grid of small signs, numbered from the top left, row by row, and going on from
// sheet to sheet. A cell shows just its own tubes; the glow of a neighbour stops at the border.
Image trade_signs(int sheet) {
    return draw(512, 256, {100 * TRADES_ACROSS, 100 * TRADES_DOWN}, [&](float x, float y) {
        // y counts from the bottom but rows count from the top, hence the subtraction. The limits
        // keep a sample on the far edge in the last column or row.
        const int column = std::min(int(x / 100), TRADES_ACROSS - 1), row = TRADES_DOWN - 1 - std::min(int(y / 100), TRADES_DOWN - 1);
        // The index is not checked, so the table needs an entry for each cell of each sheet; it
        // has 32.
        const size_t which = size_t((sheet * TRADES_DOWN + row) * TRADES_ACROSS + column);
        // Moves the sample into the cell's own 0 to 100 square, where the tubes are drawn. In
        // column 2, for instance, x 250 becomes 50.
        return lit(trades()[which].tubes, {x - 100 * float(column), y - 100 * float(TRADES_DOWN - 1 - row)});
    });
}

}  // namespace

// Goes through the name word by word and returns the first table entry that lists the word, so the
// order of words in the name counts before the order of the table: "Disco Records" gives 25, the
// disco's entry, although records stand at 23. Spaces are put round both sides so that whole words
// are compared; otherwise "Bar" would already be found in "Barber". Capitals matter.
int trade_sign(const std::string& shop) {
    std::istringstream words(shop);
    for (std::string word; words >> word;)
        for (size_t k = 0; k < trades().size(); ++k)
            if ((" " + std::string(trades()[k].words) + " ").find(" " + word + " ") != std::string::npos) return int(k);
    // Reached when no word matched, and also for an empty name.
    return int(trades().size()) - 1;
}

// The tubes are made once up front, because the function handed to draw() runs for each sample of
// each pixel.
Image neon_sign(int which) {
    const Tubes tubes = neon_design(which);
    return draw(512, 256, {200, 100}, [&](float x, float y) { return lit(tubes, {x, y}); });
}

// Each order captures its own k by value, so it doesn't depend on the loop variable. Adding a
// design takes a new case in neon_design() and a higher NEONS.
void neon_recipes(OrderBook& book) {
    for (int k = 0; k < NEONS; ++k)
        book.add({format("city/neon/%d", k), {"studio/city/lettering.cpp"}, [k](Shelf& shelf) { put(shelf, format("assets/tex/signs/%d.png", NEON + k), neon_sign(k)); }});
    // Here k is a whole sheet, not a single sign, so the file number TRADE + k can't be used with
    // the number from trade_sign().
    for (int k = 0; k < TRADES; ++k)
        book.add({format("city/trade/%d", k), {"studio/city/lettering.cpp"}, [k](Shelf& shelf) { put(shelf, format("assets/tex/signs/%d.png", TRADE + k), trade_signs(k)); }});
    // Names the single signs as its source because put_sheet() loads their files again. Sixteen
    // signs in 4 columns give 4 rows.
    book.add({"city/neon_sheet", {"city/neon"}, [](Shelf& shelf) { put_sheet(shelf, "assets/tex/city/neon.jpg", NEON, NEONS, 4); }});
}

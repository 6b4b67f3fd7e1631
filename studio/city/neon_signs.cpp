#include "studio/city/lettering.h"
#include "studio/city/noise.h"
#include "studio/city/paint.h"
#include "studio/city/recipes.h"
#include "studio/city/signs.h"

#include "platform/print.h"

#include <tuple>

// Sixteen signs of glass tubes on black panels. A panel is 200 wide and 100 high.

namespace {

const Color PINK = html("#ff2f92"), CYAN = html("#1ce8ff"), YELLOW = html("#ffd23a"), ORANGE = html("#ff6a1f"), GREEN = html("#3dff8a"),
            VIOLET = html("#9a5cff"), RED = html("#ff2a2a"), WHITE = html("#ffe9d0"), BLUE = html("#3f7dff");

struct Tube { Lines lines; Color color; float radius = 1.5f; };
using Tubes = std::vector<Tube>;

Tubes operator+(Tubes a, const Tubes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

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

void add_arc(Line& l, Vec2 middle, float radius, float from, float to, int steps) {       // degrees
    for (int k = 0; k <= steps; ++k) {
        const float a = (from + (to - from) * float(k) / float(steps)) * PI / 180;
        l.push_back(middle + Vec2{std::cos(a), std::sin(a)} * radius);
    }
}
Tube ring(Color c, float x, float y, float radius, float from = 0, float to = 360, float thick = 1.5f) {
    Line l;
    add_arc(l, {x, y}, radius, from, to, 32);
    return {{l}, c, thick};
}
Tube frame(Color c, float in, float round = 8) {
    const float near = in + round, right = 200 - near, top = 100 - near;
    Line l;
    add_arc(l, {right, top}, round, 0, 90, 6), add_arc(l, {near, top}, round, 90, 180, 6);
    add_arc(l, {near, near}, round, 180, 270, 6), add_arc(l, {right, near}, round, 270, 360, 6);
    l.push_back(l.front());
    return {{l}, c, 1.2f};
}
Tubes palm(Vec2 foot, float size, Color trunk, Color leaf) {
    const auto at = [&](const char* points) {
        Line l = line(points);
        for (Vec2& p : l) p = foot + p * size;
        return l;
    };
    Tube stem{{at("~0,0 1,14 5,30"), at("~3,0 4,14 6,30")}, trunk}, fronds{{}, leaf};
    for (const char* l : {"~6,31 -2,40 -14,34 -16,26", "~6,31 0,36 -8,28 -8,20", "~6,31 14,41 26,35 28,26", "~6,31 12,36 19,28 19,20",
                          "~6,31 4,44 -8,46 -12,42", "~6,31 10,45 20,46 25,41"})
        fronds.lines.push_back(at(l));
    return {stem, fronds};
}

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
        default: return Tubes{word(PINK, "SUNSET", 134, 50, 24, 110), word(ORANGE, "DRIVE-IN", 134, 24, 18, 110, 1.5f),
                    ring(YELLOW, 40, 34, 28, 0, 180, 1.7f), bent(ORANGE, {"12,34 68,34", "17,26 63,26", "24,18 56,18"}),
                    bent(PINK, {"20,44 60,44", "26,52 54,52"}, 1.1f)};
    }
}
}

Image neon_sign(int which) {
    const Tubes tubes = neon_design(which);
    return draw(512, 256, {200, 100}, [&](float x, float y) {
        Color c{0.012f, 0.010f, 0.016f};
        for (const Tube& t : tubes) {
            const float d = distance(t.lines, {x, y}), core = smoothstep(t.radius, t.radius * 0.45f, d);
            const Color hot = lerp(t.color, {1, 1, 1}, 0.55f * smoothstep(t.radius * 0.75f, 0, d));
            c = c + t.color * (std::exp(-d / (t.radius * 2.6f)) * 0.38f * (1 - core));
            c = lerp(c, hot, core);
            c.a = 1;
        }
        return c;
    });
}


void neon_recipes(OrderBook& book) {
    for (int k = 0; k < NEONS; ++k)
        book.add({format("city/neon/%d", k), {"studio/city/lettering.cpp"}, [k](Shelf& shelf) { put(shelf, format("assets/tex/signs/%d.png", NEON + k), neon_sign(k)); }});
    book.add({"city/neon_sheet", {"city/neon"}, [](Shelf& shelf) { put_sheet(shelf, "assets/tex/city/neon.jpg", NEON, NEONS, 4); }});
}

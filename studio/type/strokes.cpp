/*
 * Turns letters written down as short texts of pen strokes into lines and filled outlines, and
 * tells how far a point lies from them. A table entry goes through shape_of, which reads the text,
 * rounds corners in the unit square and only then stretches the result to the pen's size. The
 * outside functions measure that shape as a signed distance, the least over its strokes and fills.
 * They work out the lowest and highest line from the pen again, so a shape must be measured with
 * the pen it was made with.
 */
#include "studio/type/strokes.h"

#include "platform/glyphs.h"

#include <algorithm>
#include <sstream>

namespace {

// The first string holds the characters that share a drawing, so "Aa" serves both cases. Points
// have no blank inside, since shape_of splits words at blanks. With width 0 the x values are not
// stretched: the -.09 of the comma is a distance in the pen's own units.
constexpr Strokes STROKES[] = {
    {"Aa", 1.10f, "0,0 .5,1.06; 1,0 .5,1.06; .2,.28 .8,.28"},
    {"Bb", 0.95f, "0,0 0,1; 0,1 .93,1 .93,.52 0,.52; 0,.52 1,.52 1,0 0,0"},
    {"Cc", 1.00f, "1,.7 1,1 0,1 0,0 1,0 1,.3"},
    {"Dd", 1.00f, "0,0 0,1; 0,1 1,1 1,0 0,0"},
    {"Ee", 0.85f, "0,0 0,1; 0,1 1,1; 0,.52 .85,.52; 0,0 1,0"},
    {"Ff", 0.82f, "0,0 0,1; 0,1 1,1; 0,.50 .85,.50"},
    {"Gg", 1.00f, "1,.72 1,1 0,1 0,0 1,0 1,.46; 1,.46 .6,.46"},
    {"Hh", 1.00f, "0,0 0,1; 1,0 1,1; 0,.52 1,.52"},
    {"Ii", 0.00f, "0,0 0,1"},
    {"Jj", 0.80f, "1,1 1,0 0,0 0,.3"},
    {"Kk", 0.98f, "0,0 0,1; .12,.42 1,1; .36,.56 1,0"},
    {"Ll", 0.80f, "0,0 0,1; 0,0 1,0"},
    {"Mm", 1.35f, "0,0 0,1; 1,0 1,1; 0,1 .5,-.06; 1,1 .5,-.06"},
    {"Nn", 1.05f, "0,0 0,1; 1,0 1,1; 0,1 1,0"},
    {"Oo", 1.02f, "0,0 1,0 1,1 0,1 o"},
    {"Pp", 0.92f, "0,0 0,1; 0,1 1,1 1,.44 0,.44"},
    {"Qq", 1.02f, "0,0 1,0 1,1 0,1 o; .62,.3 1.05,-.1"},
    {"Rr", 0.97f, "0,0 0,1; 0,1 1,1 1,.47 0,.47; .45,.47 1,0"},
    {"Ss", 0.95f, "1,.74 1,1 0,1 0,.52 1,.52 1,0 0,0 0,.26"},
    {"Tt", 1.00f, ".5,0 .5,1; 0,1 1,1"},
    {"Uu", 1.00f, "0,1 0,0 1,0 1,1"},
    {"Vv", 1.08f, "0,1 .5,-.06; 1,1 .5,-.06"},
    {"Ww", 1.60f, "0,1 .26,-.06; .5,1.06 .26,-.06; .5,1.06 .74,-.06; 1,1 .74,-.06"},
    {"Xx", 1.02f, "0,0 1,1; 0,1 1,0"},
    {"Yy", 1.04f, "0,1 .5,.45; 1,1 .5,.45; .5,0 .5,.5"},
    {"Zz", 0.95f, "0,1 1,1; 0,0 1,0; 0,0 1,1"},
    {"0", 1.00f, "0,0 1,0 1,1 0,1 o"},
    {"1", 1.00f, ".55,0 .55,1; .5,1 .15,.78"},
    {"2", 1.00f, "0,.7 0,1 1,1 1,.55 0,.3 0,0; 0,0 1,0"},
    {"3", 1.00f, "0,.76 0,1 .95,1 .95,.53 .4,.53; .4,.53 1,.53 1,0 0,0 0,.24"},
    {"4", 1.00f, ".74,0 .74,1; .7,1 0,.27; 0,.27 1,.27"},
    {"5", 1.00f, ".95,1 .06,1; .06,1 .04,.56; .04,.58 1,.6 1,0 0,0 0,.24"},
    {"6", 1.00f, ".95,.78 .95,1 0,1 0,0 1,0 1,.56 0,.56"},
    {"7", 1.00f, "0,1 1,1; 1,1 .35,0"},
    {"8", 1.00f, ".05,.53 .95,.53 .95,1 .05,1 o; 0,0 1,0 1,.53 0,.53 o"},
    {"9", 1.00f, ".05,.22 .05,0 1,0 1,1 0,1 0,.44 1,.44"},
    {".", 0.00f, "0,0 0,.08"},
    {",", 0.00f, "0,0 0,.08; 0,.08 -.09,-.16"},
    {":", 0.00f, "0,.1 0,.16; 0,.62 0,.68"},
    {";", 0.00f, "0,.1 0,.16; 0,.62 0,.68; 0,.1 -.09,-.08"},
    {"!", 0.00f, "0,0 0,.08; 0,.34 0,1"},
    {"?", 0.90f, "0,.72 0,1 1,1 1,.5 .5,.5 .5,.3; .5,0 .5,.08"},
    {"'", 0.00f, "0,.76 0,1"},
    {"\"", 0.55f, "0,.76 0,1; 1,.76 1,1"},
    {"-", 0.55f, "0,.47 1,.47"},
    {"+", 0.90f, "0,.47 1,.47; .5,.17 .5,.77"},
    {"=", 0.90f, "0,.32 1,.32; 0,.62 1,.62"},
    {"*", 0.70f, ".5,.56 .5,1; 0,.65 1,.91; 0,.91 1,.65"},
    {"/", 0.85f, "0,0 1,1"},
    {"\\", 0.85f, "0,1 1,0"},
    {"|", 0.00f, "0,-.1 0,1"},
    {"_", 1.00f, "0,-.12 1,-.12"},
    {"(", 0.40f, "1,1 0,1 0,0 1,0"},
    {")", 0.40f, "0,1 1,1 1,0 0,0"},
    {"[", 0.35f, "0,0 0,1; 0,1 1,1; 0,0 1,0"},
    {"]", 0.35f, "1,0 1,1; 0,1 1,1; 0,0 1,0"},
    {"{", 0.50f, "1,1 .4,1 .4,.5 0,.5; 0,.5 .4,.5 .4,0 1,0"},
    {"}", 0.50f, "0,1 .6,1 .6,.5 1,.5; 1,.5 .6,.5 .6,0 0,0"},
    {"<", 0.80f, "1,.84 0,.48; 1,.12 0,.48"},
    {">", 0.80f, "0,.84 1,.48; 0,.12 1,.48"},
    {"#", 1.20f, ".25,0 .35,1; .65,0 .75,1; 0,.32 1,.32; 0,.68 1,.68"},
    {"$", 0.95f, "1,.74 1,.93 0,.93 0,.52 1,.52 1,.07 0,.07 0,.26; .5,-.08 .5,1.08"},
    {"%", 1.45f, "0,.62 .34,.62 .34,1 0,1 o; .66,0 1,0 1,.38 .66,.38 o; .2,0 .8,1"},
    {"&", 1.15f, ".95,0 .15,.8 .15,1 .7,1 .7,.65 0,.4 0,0 .75,0 .95,.42"},
    {"@", 1.50f, ".7,.3 .3,.3 .3,.7 .7,.7 .7,.3 1,.3 1,1 0,1 0,0 .9,0"},
    {"^", 0.80f, "0,.68 .5,1; 1,.68 .5,1"},
    {"`", 0.25f, "0,1 1,.82"},
    {"~", 1.00f, "0,.38 0,.6 .5,.6 .5,.38 1,.38 1,.6"},
    {"•", -0.36f, "fill 0,.3 1,.3 1,.68 0,.68"},
    {"·", 0.00f, "0,.46 0,.52"},
    {"°", -0.28f, "0,.66 1,.66 1,1 0,1 o"},
    {"–", 0.90f, "0,.47 1,.47"},
    {"—", 1.60f, "0,.47 1,.47"},
    {"…", 1.60f, "0,0 0,.08; .5,0 .5,.08; 1,0 1,.08"},
    {"→", -0.90f, "0,.47 .9,.47; .62,.82 1,.47; .62,.12 1,.47"},
    {"▲", -1.00f, "fill 0,0 .5,1 1,0"},
    {"▶", -0.85f, "fill 0,0 0,1 1,.5"},
    {"▸", -0.50f, "fill 0,.2 0,.8 1,.5"},
    {"△", -1.00f, "0,0 .5,1.06; 1,0 .5,1.06; 0,0 1,0"},
    {"○", -0.95f, "0,0 1,0 1,1 0,1 o"},
    {"◎", -1.05f, "0,0 1,0 1,1 0,1 o; .42,.47 .58,.47 .58,.53 .42,.53 o"},
    {"✦", -1.00f, "fill .5,1.05 .62,.62 1,.5 .62,.38 .5,-.05 .38,.38 0,.5 .38,.62"},
    {"🏁", -1.00f, "0,-.05 0,1; fill .0,.76 .25,.76 .25,1 0,1; fill .5,.76 .75,.76 .75,1 .5,1; fill .25,.52 .5,.52 .5,.76 .25,.76; "
                  "fill .75,.52 1,.52 1,.76 .75,.76; fill 0,.28 .25,.28 .25,.52 0,.52; fill .5,.28 .75,.28 .75,.52 .5,.52"},
    {"²", 0.50f, "0,.9 0,1 1,1 1,.75 0,.6; 0,.55 1,.55"},
    {"µ", 1.00f, "0,1 0,-.2; 0,.1 1,.1; 1,.1 1,1"},
};

// A bend becomes a quarter of an ellipse, 11 points from corner + in to corner + out. With round
// 0.5 neighbouring arcs meet in the middle of a side, so the closed square of the O turns into an
// ellipse.
std::vector<Vec2> bend(const std::vector<Vec2>& points, bool closed, float round) {
    constexpr int PIECES = 10;
    std::vector<Vec2> way;
    const size_t count = points.size();
    for (size_t k = 0; k < count; ++k) {
        if (!closed && (k == 0 || k + 1 == count)) {
            way.push_back(points[k]);
            continue;
        }
        const Vec2 corner = points[k];
        const size_t before = (k + count - 1) % count, after = (k + 1) % count;
        // Half of a side that ends in another bend; all but a little of one that ends the stroke.
        const auto share = [&](size_t end) { return !closed && (end == 0 || end + 1 == count) ? std::min(2 * round, 0.98f) : round; };
        // In J, "1,1 1,0 0,0 0,.3" with round 0.5, the corner 1,0 has a stroke end before it and a
        // bend after it. The shares are 0.98 and 0.5, so the arc runs from 1,.98 to .5,0.
        const Vec2 in = (points[before] - corner) * share(before), out = (points[after] - corner) * share(after);
        for (int piece = 0; piece <= PIECES; ++piece) {
            const float turn = float(piece) / PIECES * PI / 2;
            way.push_back(corner + in * (1 - std::sin(turn)) + out * (1 - std::cos(turn)));
        }
    }
    if (closed) way.push_back(way.front());
    return way;
}

}  // namespace

Shape shape_of(const Strokes& drawn, const Pen& pen) {
    Shape shape;
    std::istringstream strokes(drawn.way);
    for (std::string stroke; std::getline(strokes, stroke, ';');) {
        std::vector<Vec2> points;
        bool closed = false, fill = false;
        std::istringstream words(stroke);
        for (std::string word; words >> word;) {
            if (word == "o") closed = true;
            else if (word == "fill") fill = true;
            else points.push_back({std::stof(word), std::stof(word.substr(word.find(',') + 1))});
        }
        const float wide = drawn.wide == 0 ? 1 : width_of(drawn, pen);
        // Half an arm is added so that a stroke along y 0 has its lower edge at height 0, and one
        // along y 1 its upper edge at tall + arm.
        const auto place = [&](Vec2 p) { return Vec2{p.x * wide, p.y * pen.tall + pen.arm / 2}; };
        if (fill) {
            for (Vec2& p : points) p = place(p);
            shape.fills.push_back(points);
            continue;
        }
        const std::vector<Vec2> way = bend(points, closed, pen.round);
        std::vector<Line> lines;
        // Arcs that meet in the middle of a side give the same point twice. Such steps are
        // dropped, as a line without length has no direction to measure along.
        for (size_t k = 1; k < way.size(); ++k)
            if (length(way[k] - way[k - 1]) > 1e-4f)
                lines.push_back({place(way[k - 1]), place(way[k]), false, false});
        // Needs at least one line, so a stroke must have two points that lie apart.
        lines.front().begins = lines.back().ends = !closed;
        shape.strokes.push_back(lines);
    }
    return shape;
}

namespace {

// How far a point lies outside the stroke, at least; below 0 inside. The pen is an ellipse, so it is measured where that
// is a circle.
float outside(const std::vector<Line>& stroke, Vec2 p, const Pen& pen) {
    const Vec2 half = Vec2{pen.stem, pen.arm} / 2;
    // The reach is a little more than the .06 by which points overshoot: with tall 0.7 an end at
    // 1.06 lies 0.042 above high, within near's 0.0455, and so counts as on the line.
    const float low = pen.arm / 2, high = pen.tall + pen.arm / 2, near = 0.065f * pen.tall;
    float nearest = 1e9f;
    bool leaves_low = false, leaves_high = false;
    for (const Line& line : stroke) {
        const Vec2 way = unit(line.to - line.from);
        // An end on the lowest or highest line runs on by 1.5 stems and sets a flag, so that the
        // level cut after the loop trims it flat. Another end gets half the pen's thickness along
        // its way, half a stem for a level stroke.
        const auto beyond = [&](Vec2 end) {              // how far the stroke runs on past its end
            const bool edge = std::abs(way.y) > 0.2f && (std::abs(end.y - low) < near || std::abs(end.y - high) < near);
            if (edge) (end.y < pen.tall / 2 ? leaves_low : leaves_high) = true;
            return edge ? pen.stem * 1.5f : length(way * half);
        };
        const float before = line.begins ? beyond(line.from) : 0, after = line.ends ? beyond(line.to) : 0;
        // Dividing by half makes the pen a circle of radius 1. The ends are moved out twice as far
        // as the stroke reaches, which puts the round cap beyond the square cut made below.
        const Vec2 a = (line.from - way * before * 2) / half, b = (line.to + way * after * 2) / half, q = p / half;
        const float part = std::clamp(dot(q - a, b - a) / dot(b - a, b - a), 0.0f, 1.0f);
        // Scaling back by the smaller half axis never gives too much. With half 0.05 by 0.03, a
        // point 0.1 beside an upright stroke is 2 away, so d is 0.03 where the true gap is 0.05.
        float d = (length(q - lerp(a, b, part)) - 1) * std::min(half.x, half.y);
        if (line.begins) d = std::max(d, -dot(p - line.from, way) - before);
        if (line.ends) d = std::max(d, dot(p - line.to, way) - after);
        nearest = std::min(nearest, d);
    }
    // The cuts wait until all lines are seen, because they trim the whole stroke and not just the
    // line that reached the edge.
    if (leaves_low) nearest = std::max(nearest, -p.y);
    if (leaves_high) nearest = std::max(nearest, p.y - pen.tall - pen.arm);
    return nearest;
}

float outside(const Outline& fill, Vec2 p) {
    float nearest = 1e9f;
    bool in = false;
    for (size_t k = 0; k < fill.size(); ++k) {
        const Vec2 a = fill[k], b = fill[(k + 1) % fill.size()], way = b - a;
        nearest = std::min(nearest, length(p - a - way * std::clamp(dot(p - a, way) / dot(way, way), 0.0f, 1.0f)));
        // Counts the sides to the right of p; an odd count means inside. The first test also rules
        // out level sides, so way.y is not 0 in the division.
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + way.x * (p.y - a.y) / way.y) in = !in;
    }
    return in ? -nearest : nearest;
}

}  // namespace

std::span<const Strokes> all_strokes() { return STROKES; }

const Strokes& strokes_of(char32_t letter) {
    for (const Strokes& drawn : STROKES)
        for (std::string_view names = drawn.letter; !names.empty();)
            if (next_letter(names) == letter) return drawn;
    // A letter without an entry, a space among them, gets the drawing of A.
    return STROKES[0];
}

// Both signs give a positive width: -0.9 with tall 0.7 makes 0.63.
float width_of(const Strokes& drawn, const Pen& pen) { return drawn.wide * (drawn.wide < 0 ? -pen.tall : pen.wide); }

float outside(const Shape& shape, Vec2 p, const Pen& pen) {
    float nearest = 1e9f;
    for (const auto& stroke : shape.strokes) nearest = std::min(nearest, outside(stroke, p, pen));
    for (const Outline& fill : shape.fills) nearest = std::min(nearest, outside(fill, p));
    return nearest;
}

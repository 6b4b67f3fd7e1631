/*
 * Draws the shapes of an SVG text into a picture. draw_svg takes one tag after another: the svg
 * tag makes the image and settles the scale, so it has to come before the shapes, and each shape
 * becomes outlines of points in the drawing's own units. Circles and rects are rewritten as path
 * text, so path() makes their curves too. paint() fills areas by counting turns, and a stroke is
 * an area as well, put together from discs and rectangles. The scale decides how finely curves are
 * cut and turns units into pixels.
 */
#include "platform/image.h"
#include "platform/print.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <map>

// Small flat drawings: path, rect, circle and line, each with a plain fill and a stroke with round corners.

namespace {

constexpr int ROWS = 5;                  // looked at in each row of pixels
constexpr float COARSE = 0.35f;          // of curves: the less, the more straight pieces they are made of

struct Outline { std::vector<Vec2> points; bool closed = false; };
using Attributes = std::map<std::string, std::string, std::less<>>;

// Reads numbers and letters one after another, however they are separated.
class Words {
public:
    explicit Words(std::string_view text) : _text(text) {}

    char letter() {                      // 0 at the end, or before a number
        _skip();
        return !_text.empty() && std::isalpha(uint8_t(_text[0])) ? _take() : 0;
    }
    // True for whatever is neither a letter nor the end, stray marks too. number() uses up the
    // whole text when it can't read one, so loops over this come to an end.
    bool more() {
        _skip();
        return !_text.empty() && !std::isalpha(uint8_t(_text[0]));
    }
    float number() {
        _skip();
        // strtof needs a zero at the end, which a view lacks. It stops by itself where the number
        // does: 0.5-3 gives 0.5 now and -3 next time.
        const std::string rest(_text.substr(0, 32));
        char* end = nullptr;
        const float value = std::strtof(rest.c_str(), &end);
        _text.remove_prefix(end == rest.c_str() ? _text.size() : size_t(end - rest.c_str()));    // what is no number ends it all
        return value;
    }
    Vec2 point() {
        const float x = number();
        return {x, number()};
    }

private:
    void _skip() { _text.remove_prefix(std::min(_text.find_first_not_of(" ,\t\r\n"), _text.size())); }
    char _take() {
        const char first = _text[0];
        _text.remove_prefix(1);
        return first;
    }
    std::string_view _text;
};

Color color_of(const Attributes& has, std::string_view key, std::string_view absent) {
    const auto found = has.find(key);
    const std::string text(found == has.end() ? absent : found->second);
    if (text == "none" || text.empty()) return {0, 0, 0, 0};
    if (text == "white") return {1, 1, 1, 1};
    if (text[0] != '#') return {0, 0, 0, 1};
    // Short colors double each digit: #f80 becomes ff8800, then ff8800ff, which makes 1, 0.53, 0
    // and 1. With eight digits the added ff falls off again.
    const std::string full = text.size() == 4 ? std::string{text[1], text[1], text[2], text[2], text[3], text[3]} : text.substr(1);
    const unsigned long value = std::strtoul((full + "ff").substr(0, 8).c_str(), nullptr, 16);           // #rrggbb, or with its opacity behind
    return {float(value >> 24 & 255) / 255, float(value >> 16 & 255) / 255, float(value >> 8 & 255) / 255, float(value & 255) / 255};
}

float number_of(const Attributes& has, std::string_view key, float absent = 0) {
    const auto found = has.find(key);
    return found == has.end() ? absent : std::strtof(found->second.c_str(), nullptr);
}

// Grows with the root of the length in pixels: 100 pixels give 10 / 0.35, so 28 pieces, and four
// times the length about twice as many.
int steps_for(float length, float scale) { return std::clamp(int(std::sqrt(length * scale) / COARSE), 2, 200); }

void curve(std::vector<Vec2>& to, Vec2 b, Vec2 c, Vec2 d, float scale) {
    // The curve begins at the last point there is, so the list must not be empty.
    const Vec2 a = to.back();
    const int steps = steps_for(length(b - a) + length(c - b) + length(d - c), scale);
    for (int i = 1; i <= steps; ++i) {
        const float k = float(i) / float(steps), n = 1 - k;
        to.push_back(a * (n * n * n) + b * (3 * n * n * k) + c * (3 * n * k * k) + d * (k * k * k));
    }
}

// An arc of an ellipse that leads to a point, with the measures that a path gives for it.
void arc(std::vector<Vec2>& to, Vec2 radii, float tilt, bool large, bool sweep, Vec2 end, float scale) {
    const Vec2 start = to.back();
    if (radii.x <= 0 || radii.y <= 0 || start == end) return to.push_back(end);
    const float cosine = std::cos(tilt), sine = std::sin(tilt);
    // Turns and squeezes the plane until the ellipse is a circle of radius 1. It sees the radii by
    // reference, so half has to be taken before they grow.
    const auto to_circle = [&](Vec2 p) { return Vec2{(cosine * p.x + sine * p.y) / radii.x, (cosine * p.y - sine * p.x) / radii.y}; };
    const Vec2 half = to_circle((start - end) * 0.5f);
    const float reach = length(half);
    if (reach > 1) radii *= reach;       // too small to reach: as large as it must be
    // How far the middle is from the chord, in parts of half the chord: a reach of 0.6 puts it 0.8
    // away, so this is 1.333. Two circles pass through both ends, and the flags choose between
    // them by the sign.
    const float off = reach >= 1 ? 0 : std::sqrt(1 / (reach * reach) - 1) * (large == sweep ? -1.0f : 1.0f);
    const Vec2 unit_half = reach > 1 ? half / reach : half, middle = Vec2{unit_half.y, -unit_half.x} * off;
    const auto angle = [&](Vec2 p) { return std::atan2(p.y - middle.y, p.x - middle.x); };
    const float from = angle(unit_half);
    // Both angles lie between -PI and PI, so the difference may go the wrong way round: from 170
    // to -170 degrees is -340, which a sweep turns into 20.
    float turn = angle(-unit_half) - from;
    if (sweep && turn < 0) turn += 2 * PI;
    if (!sweep && turn > 0) turn -= 2 * PI;

    // middle was measured from the midpoint of the chord, so the way back adds that midpoint, not
    // the ellipse's own, after the radii and the tilt.
    const Vec2 center = (start + end) * 0.5f;
    const int steps = steps_for(std::abs(turn) * std::max(radii.x, radii.y), scale);
    for (int i = 1; i < steps; ++i) {
        const float a = from + turn * float(i) / float(steps);
        const Vec2 p = (middle + Vec2{std::cos(a), std::sin(a)}) * radii;
        to.push_back(center + Vec2{cosine * p.x - sine * p.y, sine * p.x + cosine * p.y});
    }
    to.push_back(end);
}

std::vector<Outline> path(std::string_view text, float scale) {
    std::vector<Outline> all;
    Words words(text);
    Vec2 at, start, bend;                // bend: the last curve's second handle, for those that go on smoothly
    char before = 0;
    for (char letter = words.letter(); letter; letter = words.letter()) {
        do {
            const bool own = std::islower(uint8_t(letter));              // counts from where the pen is
            // The pen moves when a command is complete, so all three points of a small c count
            // from where that curve began.
            const auto point = [&] { return words.point() + (own ? at : Vec2()); };
            const char what = char(std::toupper(uint8_t(letter)));
            if (what == 'M') {
                at = start = point();
                all.push_back({{at}});
                letter = own ? 'l' : 'L';                                // further points are lines
            } else if (what == 'Z') {
                if (!all.empty()) all.back().closed = true;
                at = start;
            } else {
                if (all.empty() || all.back().closed) all.push_back({{at}});
                auto& points = all.back().points;
                if (what == 'L') points.push_back(point());
                else if (what == 'H') points.push_back({words.number() + (own ? at.x : 0), at.y});
                else if (what == 'V') points.push_back({at.x, words.number() + (own ? at.y : 0)});
                else if (what == 'C' || what == 'S') {
                    // A smooth curve mirrors the last handle at the pen: with the pen at 10 0 and
                    // the handle at 8 3 it is 12 -3. After other commands the pen itself serves.
                    const Vec2 first = what == 'C' ? point() : before == 'C' || before == 'S' ? at * 2 - bend : at;
                    bend = point();
                    curve(points, first, bend, point(), scale);
                } else if (what == 'Q' || what == 'T') {
                    bend = what == 'Q' ? point() : before == 'Q' || before == 'T' ? at * 2 - bend : at;
                    const Vec2 end = point();
                    // A quadratic curve as a cubic one: each handle lies two thirds of the way to
                    // the single bend. From 0 over 3 to 6 they are 2 and 4.
                    curve(points, at + (bend - at) * (2 / 3.0f), end + (bend - end) * (2 / 3.0f), end, scale);
                } else if (what == 'A') {
                    const Vec2 radii = words.point();
                    const float tilt = words.number() * PI / 180;
                    const bool large = words.number() != 0, sweep = words.number() != 0;
                    arc(points, radii, tilt, large, sweep, point(), scale);
                } else {
                    return all;                                          // not one of ours
                }
                at = points.back();
            }
            before = what;
        } while (before != 'Z' && words.more());
    }
    return all;
}

std::vector<Outline> outlines(std::string_view kind, const Attributes& has, float scale) {
    const auto n = [&](const char* key) { return number_of(has, key); };
    if (kind == "path") {
        const auto found = has.find("d");
        return found == has.end() ? std::vector<Outline>() : path(found->second, scale);
    }
    if (kind == "line") return {{{{n("x1"), n("y1")}, {n("x2"), n("y2")}}}};
    if (kind == "circle") {
        // Two half circles, since an arc that ends where it starts draws nothing. A middle of 5 5
        // and a radius of 2 start at 5 3, go 4 down and 4 up again.
        const std::string r = format("%f", n("r"));
        return path(format("M%f %fa%s %s 0 1 1 0 %fa%s %s 0 1 1 0 %fZ", n("cx"), n("cy") - n("r"), r.c_str(), r.c_str(), 2 * n("r"), r.c_str(), r.c_str(), -2 * n("r")), scale);
    }
    if (kind == "rect") {
        // Corners take at most half of the shorter side: 10 by 6 with rx 4 gets 3, which leaves 4
        // of the upper edge. With 0 the arcs shrink to repeated points.
        const float w = n("width"), h = n("height"), r = std::min({n("rx"), w / 2, h / 2});
        return path(format("M%f %fh%fa%f %f 0 0 1 %f %fv%fa%f %f 0 0 1 %f %fh%fa%f %f 0 0 1 %f %fv%fa%f %f 0 0 1 %f %fZ", n("x") + r, n("y"), w - 2 * r, r, r,
                           r, r, h - 2 * r, r, r, -r, r, 2 * r - w, r, r, -r, -r, 2 * r - h, r, r, r, -r), scale);
    }
    return {};
}

// All pieces of a stroke turn the same way round, so that they add up to one area.
void add_piece(std::vector<std::vector<Vec2>>& area, std::vector<Vec2> piece) {
    // Twice the signed area. Where pieces overlap, opposite turns would add up to 0 in paint() and
    // tear holes into the stroke.
    float turn = 0;
    for (size_t i = 0; i < piece.size(); ++i) {
        const Vec2 a = piece[i], b = piece[(i + 1) % piece.size()];
        turn += a.x * b.y - b.x * a.y;
    }
    if (turn < 0) std::reverse(piece.begin(), piece.end());
    area.push_back(std::move(piece));
}

std::vector<std::vector<Vec2>> stroke(const std::vector<Outline>& lines, float width, bool round_ends, float scale) {
    std::vector<std::vector<Vec2>> area;
    const float half = width / 2;
    const int corners = std::max(8, steps_for(2 * PI * half, scale) * 2);
    for (const Outline& line : lines) {
        const size_t count = line.points.size();
        for (size_t i = 0; i < count; ++i) {
            const Vec2 a = line.points[i], b = line.points[(i + 1) % count];
            if (line.closed || round_ends || (i > 0 && i + 1 < count)) {
                std::vector<Vec2> disc;
                for (int k = 0; k < corners; ++k) {
                    const float angle = 2 * PI * float(k) / float(corners);
                    disc.push_back(a + Vec2{std::cos(angle), std::sin(angle)} * half);
                }
                add_piece(area, disc);
            }
            // Repeated points have no direction. This comes after the disc, so that the last point
            // of an open line can still get a round end.
            if (a == b || (!line.closed && i + 1 == count)) continue;
            const Vec2 along = unit(b - a), side = Vec2{-along.y, along.x} * half;
            add_piece(area, {a + side, b + side, b - side, a - side});
        }
    }
    return area;
}

// Smooth edges: how much of each pixel lies inside.
void paint(Image& image, const std::vector<std::vector<Vec2>>& area, Color color, float scale) {
    if (color.a == 0) return;
    const int width = image.width();
    std::vector<float> inside(size_t(width) + 1);
    std::vector<std::pair<float, int>> crossings;
    std::vector<std::pair<float, float>> heights;                        // each loop's top and bottom: strokes have hundreds of small ones
    for (const auto& loop : area) {
        const auto [top, bottom] = std::minmax_element(loop.begin(), loop.end(), [](Vec2 a, Vec2 b) { return a.y < b.y; });
        heights.emplace_back(top->y, bottom->y);
    }
    for (int y = 0; y < image.height(); ++y) {
        std::fill(inside.begin(), inside.end(), 0.0f);
        for (int row = 0; row < ROWS; ++row) {
            const float at = (float(y) + (float(row) + 0.5f) / ROWS) / scale;
            crossings.clear();
            for (size_t k = 0; k < area.size(); ++k) {
                // The same half-open rule as for the edges below, so that skipping a loop loses no
                // crossing.
                if (at < heights[k].first || at >= heights[k].second) continue;
                const std::vector<Vec2>& loop = area[k];
                for (size_t i = 0; i < loop.size(); ++i) {
                    const Vec2 a = loop[i], b = loop[(i + 1) % loop.size()];
                    // A corner right on the row counts as above it, so a line through it crosses
                    // once, and level edges drop out before they could divide by zero. Going down
                    // counts 1, going up -1.
                    if ((a.y <= at) != (b.y <= at)) crossings.emplace_back(lerp(a.x, b.x, (at - a.y) / (b.y - a.y)) * scale, a.y < b.y ? 1 : -1);
                }
            }
            std::sort(crossings.begin(), crossings.end());
            // Inside is where turns isn't 0, so a loop within another cuts a hole only when it
            // runs the other way. Adding size_t(-1) wraps round and takes one off.
            for (size_t i = 0, turns = 0; i + 1 < crossings.size(); ++i) {
                turns += size_t(crossings[i].second);
                if (turns == 0) continue;
                const float from = std::clamp(crossings[i].first, 0.0f, float(width)), to = std::clamp(crossings[i + 1].first, 0.0f, float(width));
                // Each pixel gets the length that the span covers of it: from 2.25 to 4.5 gives
                // 0.75, 1 and 0.5 to pixels 2, 3 and 4.
                for (int x = int(from); float(x) < to; ++x) inside[size_t(x)] += std::min(to, float(x) + 1) - std::max(from, float(x));
            }
        }
        for (int x = 0; x < width; ++x)
            if (const float share = std::min(inside[size_t(x)] / ROWS, 1.0f); share > 0) {
                const Color below = image.at(x, y);
                // Colors are not multiplied by their opacity: half a pixel of opaque red on
                // nothing gives pure red at 0.5. sum can't be 0, as share and color.a are not.
                const float own = color.a * share, rest = below.a * (1 - own), sum = own + rest;
                image.set(x, y, {(color.r * own + below.r * rest) / sum, (color.g * own + below.g * rest) / sum, (color.b * own + below.b * rest) / sum, sum});
            }
    }
}

// The next <tag with="values">; its name is empty at the end.
std::string next_tag(std::string_view& text, Attributes& has) {
    has.clear();
    const size_t from = std::min(text.find('<'), text.size()), to = std::min(text.find('>', from), text.size());
    std::string_view tag = text.substr(from, to - from);
    text.remove_prefix(std::min(to + 1, text.size()));
    if (tag.empty()) return "";
    tag.remove_prefix(1);
    // The search starts behind the first letter, so that closing tags keep their slash: /svg is
    // not taken for svg.
    const std::string name(tag.substr(0, tag.find_first_of(" \t\r\n/", 1)));
    for (size_t equals = tag.find('='); equals != tag.npos; equals = tag.find('=')) {
        const size_t key = tag.find_last_of(" \t\r\n", equals) + 1, open = tag.find_first_of("\"'", equals);
        const size_t close = open == tag.npos ? tag.npos : tag.find(tag[open], open + 1);
        if (close == tag.npos) break;
        has[std::string(tag.substr(key, equals - key))] = tag.substr(open + 1, close - open - 1);
        tag.remove_prefix(close + 1);
    }
    return name;
}

}  // namespace

Image draw_svg(std::string_view text, float scale) {
    Image image;
    Attributes has;
    for (std::string name = next_tag(text, has); !name.empty(); name = next_tag(text, has)) {
        if (name == "svg") {
            const auto box = has.find("viewBox");
            Words numbers(box == has.end() ? "" : std::string_view(box->second));
            numbers.point();
            const Vec2 size = numbers.point();
            const float width = number_of(has, "width", size.x), height = number_of(has, "height", size.y);
            // Made with the scale as given, for width and height are measured outside the box.
            // Then the scale takes in the box: 48 wide with a box of 24 doubles it for the shapes.
            image = Image(int(width * scale + 0.5f), int(height * scale + 0.5f));
            if (size.x > 0) scale *= width / size.x;
            continue;
        }
        const auto lines = outlines(name, has, scale);
        if (lines.empty()) continue;
        std::vector<std::vector<Vec2>> area;
        for (const Outline& line : lines) area.push_back(line.points);
        if (name != "line") paint(image, area, color_of(has, "fill", "#000"), scale);
        const auto ends = has.find("stroke-linecap");
        if (const Color color = color_of(has, "stroke", "none"); color.a > 0)
            paint(image, stroke(lines, number_of(has, "stroke-width", 1), ends != has.end() && ends->second == "round", scale), color, scale);
    }
    if (image.width() == 0) warn("A drawing has no size");
    return image;
}

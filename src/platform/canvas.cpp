/*
 * Turns shapes, pictures and text, given in canvas units, into vertices, indices and runs that are
 * appended to a Drawing. The drawing methods scale to pixels, pick a run with _use and then add
 * geometry: _triangle counts into the last run, so _use has to come first. Curved and slanted
 * forms go through _fill or _stroke, which lay a band of fading alpha along the edges. Upright
 * boxes, pictures and letters are plain quads, placed on whole pixels instead. Forms without a
 * picture take their colour from glyphs::WHITE, which lets them share a run with text.
 */
#include "platform/canvas.h"

#include "platform/drawing.h"
#include "platform/font.h"
#include "platform/font_face.h"
#include "platform/geometry.h"
#include "platform/glyphs.h"

#include <algorithm>

// Smooth edges are half a pixel of solid colour inside the outline and half a pixel of fading colour outside it.

namespace {

// Bounds the divisor in corner_way. At the limit the two ways have a dot product of -0.75, their
// sides add up to a length of 0.71, and the corner moves 0.71 / 0.25 = 2.8 times the distance of
// the edges.
constexpr float SHARPEST = 0.25f;        // corners sharper than this are cut, or their tips would shoot far out
constexpr int HALO_STEPS = 6;
constexpr float LARGE = 16000;            // pixels: from here on a draw call of its own pays

// Red ends up in the lowest byte and alpha in the highest. Values are clamped first and rounded to
// the nearest step: {1, 0.5, 0, 1} becomes 0xFF0080FF.
uint32_t bytes_of(Color c) {
    const auto byte = [](float v) { return uint32_t(std::clamp(v, 0.0f, 1.0f) * 255 + 0.5f); };
    return byte(c.r) | byte(c.g) << 8 | byte(c.b) << 16 | byte(c.a) << 24;
}
// Keeps the colour and drops just the alpha. Between a full and a clear vertex the colour then
// stays the same and only its strength fades.
uint32_t clear_of(uint32_t color) { return color & 0xFFFFFF; }

// A quarter turn to the left of the way, as the screen shows it: outwards for outlines that run clockwise there.
Vec2 side(Vec2 way) { return {way.y, -way.x}; }

// Where a corner goes when both its edges move out by one pixel.
Vec2 corner_way(Vec2 before, Vec2 after) {
    // The sum points along the bisector, and the division gives it the length that keeps both
    // edges one pixel away. Going straight on, it is 2 / 2 = 1 pixel; at a right angle the sum (1,
    // -1) is divided by 1, so the corner moves 1.41 pixels.
    const Vec2 sum = side(before) + side(after);
    return sum / std::max(1 + dot(before, after), SHARPEST);
}

// Signed: positive when the outline runs clockwise on the screen, where y grows downwards. _fill
// needs the sign to know which side is outside.
float area_of(const std::vector<Vec2>& points) {
    float area = 0;
    for (size_t k = 0; k < points.size(); ++k) {
        const Vec2 a = points[k], b = points[(k + 1) % points.size()];
        area += a.x * b.y - b.x * a.y;
    }
    return area / 2;
}

// Tells _fill whether a simple fan of triangles will do. Turns to both sides mean a hollow; turns
// smaller than 1e-4 count as straight, so points along an edge do no harm.
bool is_convex(const std::vector<Vec2>& points) {
    const size_t n = points.size();
    bool left = false, right = false;
    int turns_back = 0;                  // a convex outline changes its way along x just twice; a star drawn in one go more often
    float last_x = 0;
    for (size_t k = 0; k < n; ++k) {
        const Vec2 a = points[(k + 1) % n] - points[k], b = points[(k + 2) % n] - points[(k + 1) % n];
        const float turn = a.x * b.y - a.y * b.x;
        left |= turn < -1e-4f;
        right |= turn > 1e-4f;
        // Upright edges have no way along x and are passed over, so the next slanted edge is
        // compared with the last one that had a way. The first finds last_x at 0 and counts
        // nothing.
        if (a.x != 0) {
            turns_back += a.x * last_x < 0;
            last_x = a.x;
        }
    }
    return !(left && right) && turns_back <= 2;
}

// Enough corners that nobody sees them: the line leaves the true curve by an eighth of a pixel at most.
int corners_of(float radius, float angle) {
    // A chord over the angle `step` leaves the circle by radius * (1 - cos(step / 2)); this solves
    // for an eighth of a pixel. A radius of 50 gives steps of 0.141, so 45 corners for a full
    // circle. The lower bound on the radius avoids a division by zero and keeps the argument of
    // acos within its range.
    const float step = 2 * std::acos(1 - 0.125f / std::max(radius, 0.5f));
    return std::clamp(int(std::ceil(std::abs(angle) / step)), 2, 128);
}

Vec2 toward(float angle) { return {std::cos(angle), std::sin(angle)}; }

}  // namespace

// Keeps a reference, so the Drawing must outlive the canvas. What it already holds stays, and new
// geometry goes behind it.
Canvas::Canvas(Drawing& into, float pixels_per_unit) : _into(into), _scale(pixels_per_unit) {}

// Opens a new run only if the picture or `plain` differs from the last one. Earlier runs aren't
// searched, because joining them would change the order in which things cover each other. The run
// shares ownership of the picture, which therefore must already belong to a shared_ptr.
void Canvas::_use(const Texture* picture, bool plain) {
    auto& runs = _into.runs;
    if (runs.empty() || runs.back().picture.get() != picture || runs.back().plain != plain)
        runs.push_back({picture ? picture->shared_from_this() : nullptr, plain, uint32_t(_into.indices.size()), 0});
}

// A box of 200 by 100 pixels is 20000 and gets a plain run; one of 100 by 100 stays with the small
// forms.
void Canvas::_use_plain(Vec2 size) { _use(nullptr, size.x * size.y > LARGE); }

uint32_t Canvas::_vertex(Vec2 at, uint32_t color) { return _vertex(at, glyphs::WHITE, color); }

// The index counts from the start of the whole Drawing. Callers rely on vertices added in a row
// having indices in a row.
uint32_t Canvas::_vertex(Vec2 at, Vec2 uv, uint32_t color) {
    _into.vertices.push_back({at, uv, color});
    return uint32_t(_into.vertices.size()) - 1;
}

// Needs a run to count into: with no _use before it, runs.back() would have nothing to refer to.
void Canvas::_triangle(uint32_t a, uint32_t b, uint32_t c) {
    _into.indices.insert(_into.indices.end(), {a, b, c});
    _into.runs.back().count += 3;
}

// Starts at the upper left and goes clockwise. There is no fading edge here, so corners between
// pixels would look jagged or uneven.
void Canvas::_quad(Vec2 low, Vec2 high, Vec2 uv_low, Vec2 uv_high, uint32_t color) {
    const uint32_t a = _vertex(low, uv_low, color), b = _vertex({high.x, low.y}, {uv_high.x, uv_low.y}, color);
    const uint32_t c = _vertex(high, uv_high, color), d = _vertex({low.x, high.y}, {uv_low.x, uv_high.y}, color);
    _triangle(a, b, c);
    _triangle(a, c, d);
}

// Rounds both edges rather than the size, so areas that share an edge still meet without a gap. At
// 1.5 pixels per unit, an area from 1 to 4 covers pixels 2 to 6, and its neighbour starts at 6. A
// negative size becomes 0.
Rect Canvas::_on_pixels(Rect area) const {
    const Vec2 low = area.at * _scale, high = (area.at + area.size) * _scale;
    const Vec2 from{std::round(low.x), std::round(low.y)}, to{std::round(high.x), std::round(high.y)};
    return {from, {std::max(to.x - from.x, 0.0f), std::max(to.y - from.y, 0.0f)}};
}

// Fills an outline given in pixels. With a picture, `uv` has a place in it for each point.
void Canvas::_fill(Points points, const Points* uv, Color color) {
    const size_t given = points.size();
    Points places;
    size_t n = 0;
    for (size_t k = 0; k < given; ++k) {         // equal neighbours have no direction between them
        if (length(points[k] - points[(k + 1) % given]) < 0.01f) continue;
        if (uv) places.push_back((*uv)[k]);
        // Moves the points that stay to the front of the same vector. `uv` is still read by the
        // old index, and `places` grows in step, so each point keeps its own place in the picture.
        points[n++] = points[k];
    }
    points.resize(n);
    if (n < 3 || color.a <= 0) return;

    // The sign makes `out` point away from the form whichever way round the outline was given.
    // Half a pixel each way makes a band one pixel wide.
    const float outwards = area_of(points) > 0 ? 0.5f : -0.5f;
    const uint32_t full = bytes_of(color), clear = clear_of(full);
    const uint32_t first = uint32_t(_into.vertices.size());
    // Each point gets two vertices: the inner, full one at first + 2k and the outer, clear one
    // right behind it. The triangles below depend on this layout. A square of 40 pixels is solid
    // over 39 and gone at 41, which averages to its true size.
    for (size_t k = 0; k < n; ++k) {
        const Vec2 before = unit(points[k] - points[(k + n - 1) % n]), after = unit(points[(k + 1) % n] - points[k]);
        const Vec2 out = corner_way(before, after) * outwards, place = uv ? places[k] : glyphs::WHITE;
        _vertex(points[k] - out, place, full);
        _vertex(points[k] + out, place, clear);
    }
    if (is_convex(points)) {
        for (size_t k = 1; k + 1 < n; ++k) _triangle(first, first + uint32_t(k) * 2, first + uint32_t(k + 1) * 2);
    } else {
        // The corners come back as indices into `points`; doubled, they name the inner vertices.
        const std::vector<int> corners = triangulate(points);
        for (size_t k = 0; k + 2 < corners.size(); k += 3)
            _triangle(first + corners[k] * 2, first + corners[k + 1] * 2, first + corners[k + 2] * 2);
    }
    // The fading band: two triangles for each edge, between its inner and outer vertices, with the
    // last edge leading back to the first point.
    for (size_t k = 0; k < n; ++k) {
        const uint32_t here = first + uint32_t(k) * 2, next = first + uint32_t((k + 1) % n) * 2;
        _triangle(here, here + 1, next + 1);
        _triangle(here, next + 1, next);
    }
}

void Canvas::polygon(const std::vector<Vec2>& points, Color color) {
    _use(nullptr);
    Points pixels;
    for (const Vec2 point : points) pixels.push_back(point * _scale);
    _fill(std::move(pixels), nullptr, color);
}

void Canvas::polygon(const std::vector<Vec2>& points, const std::vector<Vec2>& uv, const Texture& picture, Color tint) {
    // _fill looks up `uv` by the index of the point, so lists of different lengths draw nothing.
    // Checked before _use, so that no empty run is left behind.
    if (uv.size() != points.size()) return;
    _use(&picture);
    Points pixels;
    for (const Vec2 point : points) pixels.push_back(point * _scale);
    _fill(std::move(pixels), &uv, tint);
}

// A band of four lanes: fading, full, full, fading. Thinner than a pixel, it grows pale instead.
void Canvas::_stroke(const Points& given, Color color, float width, bool closed) {
    Points points;
    for (const Vec2 point : given)
        if (points.empty() || length(point - points.back()) > 0.05f) points.push_back(point);
    // A closed outline may repeat its first point at the end; the edge between the two would have
    // no direction.
    if (closed && points.size() > 1 && length(points.front() - points.back()) < 0.05f) points.pop_back();
    const size_t n = points.size();
    if (n < 2 || color.a <= 0) return;
    // Closed, two points would draw the same line there and back, and pale colours would show
    // twice.
    if (n == 2) closed = false;
    // A line of 0.5 pixels is drawn 1 pixel wide with half its alpha, so it covers as much as it
    // should.
    if (width < 1) color.a *= std::max(width, 0.0f), width = 1;

    const uint32_t full = bytes_of(color), clear = clear_of(full);
    const float inner = (width - 1) / 2, outer = (width + 1) / 2;
    // Adds the four vertices across the line and returns the index of the first. At a width of 4
    // the full part reaches 1.5 pixels to each side and the fading ends at 2.5.
    const auto lane = [&](Vec2 at, Vec2 out, uint32_t strength) {
        const uint32_t first = _vertex(at - out * outer, clear);
        _vertex(at - out * inner, strength);
        _vertex(at + out * inner, strength);
        _vertex(at + out * outer, clear);
        return first;
    };
    // Connects two such rows by three strips. Both rows must have been laid with the same sense of
    // left and right, or the strips would cross.
    const auto join = [&](uint32_t from, uint32_t to) {
        for (uint32_t k = 0; k < 3; ++k) {
            _triangle(from + k, from + k + 1, to + k + 1);
            _triangle(from + k, to + k + 1, to + k);
        }
    };

    // Wraps around, so that way(k + n - 1) is the edge before point k, also for the first point of
    // a closed line.
    const auto way = [&](size_t from) { return unit(points[(from + 1) % n] - points[from % n]); };
    uint32_t first = 0, last = 0;
    for (size_t k = 0; k < n; ++k) {
        const bool starts = !closed && k == 0, ends = !closed && k == n - 1;
        const Vec2 before = starts ? way(0) : way(k + n - 1), after = ends ? before : way(k);
        uint32_t here, leaving;
        if (starts) {
            // The end fades along the line too, from half a pixel before the point to half a pixel
            // behind it. That keeps the length right: 100 pixels are full over 99 and gone at 101.
            here = lane(points[k] - after * 0.5f, side(after), clear);
            leaving = lane(points[k] + after * 0.5f, side(after), full);
            join(here, leaving);
        } else if (ends) {
            here = lane(points[k] - before * 0.5f, side(before), full);
            leaving = lane(points[k] + before * 0.5f, side(before), clear);
            join(here, leaving);
        } else if (dot(before, after) < -0.3f) {     // a hairpin gets a flat tip
            // Beyond a turn of about 107 degrees a shared corner would become a long spike. Each
            // edge ends in its own row here, and the join between them makes the tip.
            here = lane(points[k], side(before), full);
            leaving = lane(points[k], side(after), full);
            join(here, leaving);
        } else {
            here = leaving = lane(points[k], corner_way(before, after), full);
        }
        if (k > 0) join(last, here);
        else first = here;
        last = leaving;
    }
    // `first` is the row that enters point 0 and `last` the one that leaves the final point, so
    // this adds the missing edge.
    if (closed) join(last, first);
}

void Canvas::line(const std::vector<Vec2>& points, Color color, float width, bool closed, float dash) {
    _use(nullptr);
    Points pixels;
    for (const Vec2 point : points) pixels.push_back(point * _scale);
    if (dash <= 0) return _stroke(pixels, color, width * _scale, closed);

    // The pieces are stroked as open lines, so the way back to the start has to be one of the
    // segments.
    if (closed && !pixels.empty()) pixels.push_back(pixels.front());
    // At least a pixel, so that each round of the inner loop gets ahead and tiny dashes don't cost
    // thousands of strokes.
    const float stretch = std::max(dash * _scale, 1.0f);
    // Carried over from one segment to the next, so dashes run on around corners. With dashes of
    // 10, a line of 100 gets five, starting at 0, 20, 40, 60 and 80.
    float left = stretch;                        // of the dash, or of the gap
    bool drawn = true;
    Points piece;
    for (size_t k = 0; k + 1 < pixels.size(); ++k) {
        const Vec2 way = unit(pixels[k + 1] - pixels[k]);
        float rest = length(pixels[k + 1] - pixels[k]);
        Vec2 at = pixels[k];
        if (drawn) piece.push_back(at);
        while (rest > left) {
            at += way * left;
            rest -= left;
            left = stretch;
            // Ends a dash, or, at the end of a gap, is the first point of the next one. `piece`
            // was emptied when the gap began, so nothing else is in it then.
            piece.push_back(at);
            if (drawn) _stroke(piece, color, width * _scale, false), piece.clear();
            drawn = !drawn;
        }
        left -= rest;
    }
    // The line ended within a dash, which is drawn as far as it came.
    if (drawn && !pixels.empty()) {
        piece.push_back(pixels.back());
        _stroke(piece, color, width * _scale, false);
    }
}

Canvas::Points Canvas::_rounded(Rect pixels, float radius) const {
    // More than half the shorter side would make the quarter circles overlap.
    radius = std::min({radius, pixels.size.x / 2, pixels.size.y / 2});
    const Vec2 low = pixels.at + Vec2{radius, radius}, high = pixels.at + pixels.size - Vec2{radius, radius};
    const Vec2 middles[] = {{high.x, high.y}, {low.x, high.y}, {low.x, low.y}, {high.x, low.y}};
    // Each quarter includes both its ends, so it has corners + 1 points: 6 for a radius of 10, 24
    // in all. halo relies on four quarters of equal length, starting at the lower right.
    const int corners = corners_of(radius, PI / 2);
    Points points;
    for (int quarter = 0; quarter < 4; ++quarter)
        for (int k = 0; k <= corners; ++k)
            points.push_back(middles[quarter] + toward(PI / 2 * (float(quarter) + float(k) / float(corners))) * radius);
    return points;
}

void Canvas::rect(Rect area, Color color, float radius) {
    const Rect pixels = _on_pixels(area);
    if (pixels.size.x <= 0 || pixels.size.y <= 0 || color.a <= 0) return;
    _use_plain(pixels.size);
    if (radius * _scale >= 1) return _fill(_rounded(pixels, radius * _scale), nullptr, color);
    _quad(pixels.at, pixels.at + pixels.size, glyphs::WHITE, glyphs::WHITE, bytes_of(color));
}

void Canvas::gradient(Rect area, const std::vector<Color>& colors, bool down) {
    const Rect pixels = _on_pixels(area);
    if (colors.empty()) return;
    _use_plain(pixels.size);
    // n colours make n - 1 bands: three colours over 100 pixels lie at 0, 50 and 100. The lower
    // bound avoids dividing by zero for a single colour, which makes no band.
    const Vec2 step = (down ? Vec2{0, pixels.size.y} : Vec2{pixels.size.x, 0}) / float(std::max<size_t>(colors.size() - 1, 1));
    const Vec2 across = down ? Vec2{pixels.size.x, 0} : Vec2{0, pixels.size.y};
    for (size_t k = 0; k < colors.size(); ++k) {
        const Vec2 at = pixels.at + step * float(k);
        const uint32_t here = _vertex(at, bytes_of(colors[k]));
        _vertex(at + across, bytes_of(colors[k]));
        if (k > 0) _triangle(here - 2, here - 1, here + 1), _triangle(here - 2, here + 1, here);
    }
}

void Canvas::frame(Rect area, Color color, float width, float radius) { frame(area, color, Edges{width, width, width, width}, radius); }

void Canvas::frame(Rect area, Color color, const Edges& widths, float radius) {
    const Rect pixels = _on_pixels(area);
    if (pixels.size.x <= 0 || pixels.size.y <= 0 || color.a <= 0) return;
    // A width of 0 stays 0, while 0.4 pixels are raised to 1 so that the edge doesn't vanish. Half
    // the room is the limit, or opposite edges would overlap.
    const auto thickness = [&](float width, float room) { return width > 0 ? std::min(std::max(std::round(width * _scale), 1.0f), room / 2) : 0; };
    const float left = thickness(widths.left, pixels.size.x), right = thickness(widths.right, pixels.size.x);
    const float top = thickness(widths.top, pixels.size.y), bottom = thickness(widths.bottom, pixels.size.y);
    const float thick = std::max({left, top, right, bottom});
    if (thick <= 0) return;
    _use(nullptr);
    if (radius * _scale >= 1) {
        // _stroke spreads to both sides of its path, so the path lies half a thickness inside the
        // area, and its radius is smaller by as much.
        const Rect middle{pixels.at + Vec2{thick, thick} / 2, pixels.size - Vec2{thick, thick}};
        return _stroke(_rounded(middle, std::max(radius * _scale - thick / 2, 0.0f)), color, thick, true);
    }
    const Vec2 low = pixels.at, high = pixels.at + pixels.size;
    const uint32_t bytes = bytes_of(color);
    const auto bar = [&](Vec2 from, Vec2 to) {
        if (to.x > from.x && to.y > from.y) _quad(from, to, glyphs::WHITE, glyphs::WHITE, bytes);
    };
    // The upper and lower bars take the corners and the side bars fit between them. No pixel is
    // covered twice, which would show in half-transparent colours.
    bar(low, {high.x, low.y + top});
    bar({low.x, high.y - bottom}, high);
    bar({low.x, low.y + top}, {low.x + left, high.y - bottom});
    bar({high.x - right, low.y + top}, {high.x, high.y - bottom});
}

void Canvas::disc(Vec2 at, float radius, Color color) {
    const float pixels = radius * _scale;
    // Measured by the square around the disc. A radius of 0 is harmless, since _fill drops points
    // that coincide.
    _use_plain(Vec2{2, 2} * pixels);
    const int corners = std::max(corners_of(pixels, 2 * PI), 8);
    Points points;
    for (int k = 0; k < corners; ++k) points.push_back(at * _scale + toward(2 * PI * float(k) / float(corners)) * pixels);
    _fill(std::move(points), nullptr, color);
}

void Canvas::arc(Vec2 at, float radius, float width, Color color, float from, float to) {
    _use(nullptr);
    const float pixels = radius * _scale;
    // A full turn is drawn as a closed line without repeating its first point; a shorter one needs
    // one more point for its far end.
    const bool whole = std::abs(to - from) > 2 * PI - 0.001f;
    const int corners = std::max(corners_of(pixels, to - from), whole ? 8 : 2);
    Points points;
    for (int k = 0; k < corners + (whole ? 0 : 1); ++k)
        points.push_back(at * _scale + toward(lerp(from, to, float(k) / float(corners))) * pixels);
    _stroke(points, color, width * _scale, whole);
}

// Rings that fade like light does: quickly beside the edge, slowly far out.
void Canvas::halo(Rect area, Color color, float size, float radius) {
    const Rect pixels = _on_pixels(area);
    if (size <= 0 || color.a <= 0 || pixels.size.x <= 0 || pixels.size.y <= 0) return;
    _use(nullptr);
    const float reach = size * _scale;
    // Each quarter has at least three points, so the division by n / 4 - 1 below can't be one by
    // zero.
    const Points edge = _rounded(pixels, std::max(radius * _scale, 1.0f));
    const uint32_t n = uint32_t(edge.size()), first = uint32_t(_into.vertices.size());
    for (int ring = 0; ring <= HALO_STEPS; ++ring) {
        const float k = float(ring) / HALO_STEPS;
        // Halfway out a quarter of the alpha is left, and at the last ring none.
        const uint32_t strength = bytes_of({color.r, color.g, color.b, color.a * (1 - k) * (1 - k)});
        for (uint32_t corner = 0; corner < n; ++corner) {
            // Finds the angle at which _rounded placed this point: the quarter it belongs to, then
            // its share of it. The rings must follow that order of points.
            const float angle = PI / 2 * (float(corner / (n / 4)) + float(corner % (n / 4)) / float(n / 4 - 1));
            _vertex(edge[corner] + toward(angle) * (reach * k), strength);
        }
    }
    // Joins each ring to the next one out. The area itself stays empty.
    for (uint32_t ring = 0; ring < HALO_STEPS; ++ring)
        for (uint32_t corner = 0; corner < n; ++corner) {
            const uint32_t here = first + ring * n + corner, next = first + ring * n + (corner + 1) % n;
            _triangle(here, here + n, next + n);
            _triangle(here, next + n, next);
        }
}

void Canvas::picture(const Texture& picture, Rect area, Color tint) { this->picture(picture, area, {{0, 0}, {1, 1}}, tint); }

void Canvas::picture(const Texture& picture, Rect area, Rect part, Color tint) {
    const Rect pixels = _on_pixels(area);
    if (tint.a <= 0) return;
    _use(&picture);
    _quad(pixels.at, pixels.at + pixels.size, part.at, part.at + part.size, bytes_of(tint));
}

void Canvas::text(Vec2 baseline, std::string_view text, const Font& font, int size, Color color, int outline, Align align,
                  float width) {
    if (text.empty() || color.a <= 0) return;
    _use(nullptr);
    // The room left over beside the text. Without a width it is minus the width of the text, so
    // RIGHT ends at the baseline point and CENTER has it in the middle. LEFT needs no measuring.
    const float spare = (width > 0 ? width : 0) - (align == Align::LEFT ? 0 : font.width(text, size));
    if (align == Align::CENTER) baseline.x += spare / 2;
    if (align == Align::RIGHT) baseline.x += spare;

    const float pixels = float(size) * _scale;
    const uint32_t bytes = bytes_of(color);
    const float row = std::round(baseline.y * _scale);
    float pen = std::round(baseline.x * _scale);
    // Ends because next_letter takes each letter off the front of `text`. The first letter has 0
    // before it.
    for (char32_t before = 0; !text.empty();) {
        const char32_t letter = next_letter(text);
        pen += font_face::kerning(font, before, letter) * pixels;
        // Letters are placed to a quarter of a pixel: a pen at 10.3 gives 41 quarters, so column
        // 10 and shift 1. Rounding down keeps this right left of zero as well.
        const int quarters = int(std::floor(pen * 4 + 0.5f)), column = quarters >> 2;
        const glyphs::Glyph glyph = glyphs::glyph(font, letter, pixels, quarters & 3, float(outline) * _scale / 2);
        // A letter without a picture, such as a space, only moves the pen.
        if (glyph.width > 0) {
            const Vec2 at{float(column + glyph.left), row + float(glyph.top)}, spot{float(glyph.x), float(glyph.y)};
            const Vec2 extent{float(glyph.width), float(glyph.height)};
            _quad(at, at + extent, spot, spot + extent, bytes);
        }
        // The pen itself is never rounded on the way, so the small errors of single letters don't
        // add up over a long text.
        pen += font_face::advance(font, letter) * pixels;
        before = letter;
    }
}

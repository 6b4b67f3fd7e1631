// Letters as solid forms: the outlines of the font, filled in front and behind, with walls between.
#include "platform/font.h"
#include "platform/font_face.h"
#include "platform/geometry.h"
#include "platform/glyphs.h"

#include <algorithm>

namespace {

using Outline = font_face::Outline;
constexpr float FINENESS = 0.09f;        // length of the pieces of a curve, parts of the size

// Above 0 for outlines that run to the left, below 0 for those to the right: the sign tells the
// direction, which shapes_of sets right.
float area_of(const Outline& outline) {
    float area = 0;
    for (size_t k = 0; k < outline.size(); ++k) {
        const Vec2 a = outline[k], b = outline[(k + 1) % outline.size()];
        area += (a.x * b.y - b.x * a.y) / 2;
    }
    return area;
}

// Counts the edges to the right of the point; an odd number means inside. Level edges fail the
// first test, so they can't divide by zero.
bool holds(const Outline& outline, Vec2 p) {
    bool in = false;
    for (size_t k = 0; k < outline.size(); ++k) {
        const Vec2 a = outline[k], b = outline[(k + 1) % outline.size()];
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) in = !in;
    }
    return in;
}

// Touching is not crossing: with an end on the other line a product is 0. A cut starts and ends on
// corners of the outlines it is tested against, and would be blocked otherwise.
bool cross(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    const auto turn = [](Vec2 p, Vec2 q, Vec2 r) { return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x); };
    return turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0;
}

bool free_way(Vec2 from, Vec2 to, const Outline& past) {
    for (size_t k = 0; k < past.size(); ++k)
        if (cross(from, to, past[k], past[(k + 1) % past.size()])) return false;
    return true;
}

// A cut from the outline to the hole makes one outline of both. Each corner ends one cut at most: where two met, nobody
// could tell which side of the other each of them lies on.
void open_hole(Outline& outline, const Outline& hole, const std::vector<Outline>& holes) {
    // All holes are tested, those still to be opened too, or a cut could run through one of them.
    const auto free = [&](Vec2 from, Vec2 to) {
        return free_way(from, to, outline) && std::all_of(holes.begin(), holes.end(), [&](const Outline& h) { return free_way(from, to, h); });
    };
    size_t from = 0, to = 0;
    float shortest = 1e9f;
    for (size_t a = 0; a < outline.size(); ++a) {
        if (std::count(outline.begin(), outline.end(), outline[a]) > 1) continue;
        for (size_t b = 0; b < hole.size(); ++b)
            if (const float far = length(outline[a] - hole[b]); far < shortest && free(outline[a], hole[b])) shortest = far, from = a, to = b;
    }
    // Once round the hole, back to its first corner, and back to the outline. A B C D with a cut
    // from B to q of the hole p q r becomes A B q r p q B C D.
    Outline way(hole.begin() + std::ptrdiff_t(to), hole.end());
    way.insert(way.end(), hole.begin(), hole.begin() + std::ptrdiff_t(to) + 1);
    way.push_back(outline[from]);
    outline.insert(outline.begin() + std::ptrdiff_t(from) + 1, way.begin(), way.end());
}

struct Shape { Outline outline; std::vector<Outline> holes; };

// Fonts differ in which way round holes run; what lies within an odd number of others is one.
std::vector<Shape> shapes_of(std::vector<Outline> outlines) {
    // The largest first, so that what surrounds an outline is already sorted in when its turn
    // comes.
    std::sort(outlines.begin(), outlines.end(), [](const auto& a, const auto& b) { return std::abs(area_of(a)) > std::abs(area_of(b)); });
    std::vector<Shape> shapes;
    for (Outline& outline : outlines) {
        Shape* around = nullptr;
        bool hole = false;
        // Later shapes are smaller, so the last one that holds the outline is the innermost and
        // decides. An island in a hole of the first shape becomes a shape of its own, and a hole
        // in that island then goes to the island.
        for (Shape& shape : shapes) {
            if (!holds(shape.outline, outline[0])) continue;
            const bool in_hole = std::any_of(shape.holes.begin(), shape.holes.end(), [&](const Outline& h) { return holds(h, outline[0]); });
            around = &shape, hole = !in_hole;
        }
        if ((area_of(outline) > 0) == hole) std::reverse(outline.begin(), outline.end());    // outlines to the left, holes to the right
        if (hole) around->holes.push_back(std::move(outline));
        else shapes.push_back({std::move(outline), {}});
    }
    return shapes;
}

struct Form {
    Surface surface;

    uint32_t point(Vec2 at, float z, Vec3 normal) {
        surface.points.push_back({at.x, at.y, z});
        surface.normals.push_back(normal);
        surface.uv.push_back(at);
        return uint32_t(surface.points.size()) - 1;
    }

    void wall(const Outline& outline, float half) {
        for (size_t k = 0; k < outline.size(); ++k) {
            const Vec2 a = outline[k], b = outline[(k + 1) % outline.size()], way = unit(b - a);
            // Points to the right of the way, which is outward for an outline and into the opening
            // for a hole. Each piece has four points of its own, so the edges between pieces stay
            // hard.
            const Vec3 out{way.y, -way.x, 0};
            const uint32_t first = point(a, half, out);
            point(b, half, out), point(b, -half, out), point(a, -half, out);
            for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) surface.indices.push_back(first + corner);
        }
    }

    void faces(const Outline& outline, float half) {
        const std::vector<int> corners = triangulate(outline);
        for (const float side : {1.0f, -1.0f}) {
            // Front and back have points of their own because their normals differ; the triangles
            // count from the first of each side.
            const uint32_t first = uint32_t(surface.points.size());
            for (const Vec2 at : outline) point(at, half * side, {0, 0, side});
            for (size_t k = 0; k + 2 < corners.size(); k += 3)       // they run to the left; fronts run to the right
                for (const int corner : {corners[k], corners[k + (side > 0 ? 2 : 1)], corners[k + (side > 0 ? 1 : 2)]})
                    surface.indices.push_back(first + uint32_t(corner));
        }
    }
};

}  // namespace

std::shared_ptr<Mesh> text_mesh(std::string_view text, const Font& font, int size, float depth, float metres_per_pixel) {
    const float scale = float(size) * metres_per_pixel;
    std::vector<Shape> shapes;
    float pen = 0, low = 1e9f, high = -1e9f;
    for (char32_t before = 0; !text.empty();) {
        const char32_t letter = next_letter(text);
        pen += font_face::kerning(font, before, letter);
        for (Shape& shape : shapes_of(font_face::outlines(font, letter, FINENESS))) {
            // Holes lie within their outline, so they can't change the height.
            for (Vec2& at : shape.outline) at.x += pen, low = std::min(low, at.y), high = std::max(high, at.y);
            for (Outline& hole : shape.holes)
                for (Vec2& at : hole) at.x += pen;
            shapes.push_back(std::move(shape));
        }
        pen += font_face::advance(font, letter);
        before = letter;
    }

    Form form;
    // Sideways the middle of the whole advance, blanks included; upright the middle of what is
    // seen.
    const Vec2 middle{pen / 2, (low + high) / 2};
    for (Shape& shape : shapes) {
        const auto place = [&](Outline& outline) {
            for (Vec2& at : outline) at = (at - middle) * scale;
        };
        place(shape.outline);
        // Walls come before the cuts: open_hole adds edges from the outline to the hole, and those
        // would get walls too. All holes are placed before the first is opened, since each cut is
        // measured against all of them.
        form.wall(shape.outline, depth / 2);
        for (Outline& hole : shape.holes) place(hole), form.wall(hole, depth / 2);
        for (const Outline& hole : shape.holes) open_hole(shape.outline, hole, shape.holes);
        form.faces(shape.outline, depth / 2);
    }
    return std::make_shared<Mesh>(std::vector<Surface>{form.surface});
}

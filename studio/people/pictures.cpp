/*
 * Cuts the meshes of a person into flat charts, packs these onto square pictures, and paints
 * colours and normals there. The work starts in `painted`, which first stores a light value per
 * mesh point and smooths it while the meshes are still whole. Hair and everything else then go
 * separately through the same path: triangles are grouped into charts, the charts get places at
 * one common scale, the meshes are cut along them, and the pixels are filled from the sculpted
 * forms. The `Chart` objects carry the result of one step to the next, so the order is fixed: a
 * chart has no place before packing, and a mesh has no picture coordinates before it is cut.
 */
#include "studio/people/pictures.h"

#include "platform/image.h"
#include "studio/studio.h"

#include <map>
#include <unordered_map>
#include <utility>

namespace {

// Length of surface that one unit of the cloth coordinates spans.
constexpr float CLOTH_UNIT = 0.7f;       // m
// Kept on all four sides, so the contents of two neighbours lie at least 6 pixels apart, and
// `grow` has room to fill.
constexpr int MARGIN = 3;                // pixels around a chart

// A flat piece of a shape.
struct Chart {
    // Index into the `shapes` given to `painted`, counted over hair and the rest together.
    int shape = 0;
    std::vector<int> triangles;
    Vec3 u, v;                           // directions to the right and up in the picture
    float left = 0, low = 0, wide = 0, high = 0;    // m, times `sharp`
    float sharp = 1;
    int x = 0, y = 0, w = 0, h = 0;      // pixels
    // Counted from 1 on each picture, as 0 in `Sheet::owner` marks a pixel without a chart.
    int number = 0;
};

// Arms lie flat for the unwrapping, as if they were stretched out: their seams then run along them.
Quat frame_of(Vec3 p) {
    // Callers take a point for one on an arm when w of the result is below 0.999, a turn of more
    // than about 5 degrees. The arms of the sculpting pose must therefore be turned further than
    // that.
    static const Pose& pose = sculpting_pose();
    static const Vec3 shoulder = pose.at[rig_bone("LeftArm")], way = unit(pose.at[rig_bone("LeftForeArm")] - shoulder);
    const Vec3 q = folded(p), off = q - shoulder;
    const float along = dot(off, way);
    // The distances are measured on the folded point against the left arm alone; the sign of p.x
    // picks the side afterwards. An arm begins 3.5 cm beyond the shoulder joint and reaches 20 cm
    // from its axis.
    if (q.y > 1.56f || along < 0.035f || q.x < shoulder.x || length(off - way * along) > 0.20f) return {};    // hips are as wide as shoulders
    const bool left = p.x > 0;
    return pose.turn[rig_bone(left ? "LeftArm" : "RightArm")];
}

// The order matters: labels index this table, 4 and 5 are front and back, and adding 6 marks the
// same direction on an arm. Hence the `% 6` wherever a label is looked up.
const Vec3 AXES[6] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};

// Labels each triangle with the axis it faces, evens out the labels, and makes a chart of each
// connected patch with one label. Neighbours are found through shared point indices, so points
// that are doubled in the mesh separate charts.
std::vector<Chart> charts_of(int number, const Skinned& shape) {
    const Form& form = shape.form;
    const int count = int(form.indices.size() / 3);
    std::vector<Vec3> normal(count);
    std::vector<int> label(count);
    std::vector<char> on_arm(count);
    const auto middle = [&](int t) {
        return (form.points[form.indices[t * 3]] + form.points[form.indices[t * 3 + 1]] + form.points[form.indices[t * 3 + 2]]) / 3;
    };
    for (int t = 0; t < count; ++t) {
        const Vec3 a = form.points[form.indices[t * 3]], b = form.points[form.indices[t * 3 + 1]],
            c = form.points[form.indices[t * 3 + 2]];
        const Quat frame = frame_of(middle(t));
        on_arm[t] = frame.w < 0.999f;
        Vec3 out = unit(cross(b - a, c - a));
        const Vec3 lit = unit(form.normals[form.indices[t * 3]] + form.normals[form.indices[t * 3 + 1]] + form.normals[form.indices[t * 3 + 2]]);
        // Less than 0.5 means that the face leans more than 60 degrees away from its smoothed
        // normals.
        if (!shape.part->hair && dot(lit, out) < 0.5f) out = lit;    // the edge of a hem belongs to the cloth beside it
        // Arm normals are turned back into the stretched-out position, so that one table of axes
        // serves arms and trunk alike.
        normal[t] = inverse(frame) * out;
        float best = -9;
        for (int k = 0; k < 6; ++k) {
            // Front and back win close calls, which keeps seams off the visible sides. A normal of
            // (0.75, 0, 0.66) scores 0.75 for the side but 0.66 * 1.3 = 0.86 for the front.
            const float d = dot(normal[t], AXES[k]) * (k >= 4 ? 1.3f : 1.0f);
            if (d > best) best = d, label[t] = k;
        }
        if (on_arm[t]) label[t] += 6;
        // Comes last because it overrides the arm labels too: one view from the front has a single
        // label.
        if (shape.part->from_front) label[t] = 4;
    }
    std::vector<std::array<int, 3>> beside(count, {-1, -1, -1});
    std::unordered_map<uint64_t, int> edges;
    for (int t = 0; t < count; ++t)
        for (int k = 0; k < 3; ++k) {
            // The smaller index goes into the upper half, so both triangles at an edge build the
            // same key although they run along it in opposite directions.
            const uint64_t a = form.indices[t * 3 + k], b = form.indices[t * 3 + (k + 1) % 3],
                key = std::min(a, b) << 32 | std::max(a, b);
            // The stored number holds triangle and corner in one: 17 is triangle 5, edge 2. Where
            // more than two triangles share an edge, the latest replaces the earlier neighbour of
            // the first.
            const auto [other, fresh] = edges.try_emplace(key, t * 3 + k);
            if (fresh) continue;
            beside[t][k] = other->second / 3;
            beside[other->second / 3][other->second % 3] = t;
        }
    // A triangle may take a label it faces within about 75 degrees, and arm labels stay on arms.
    const auto fits = [&](int t, int other) { return !shape.part->from_front && dot(normal[t], AXES[other % 6]) > 0.25f && (other >= 6) == bool(on_arm[t]); };
    for (int round = 0; round < 14; ++round)    // straighter seams
        for (int t = 0; t < count; ++t)
            for (int k : beside[t]) {
                if (k < 0 || label[k] == label[t] || !fits(t, label[k])) continue;
                int same = 0;
                for (int j : beside[t]) same += j >= 0 && label[j] == label[k];
                // Two of the three neighbours must agree, which flattens the teeth of a jagged
                // border. Labels change in place, so later triangles in the same round already see
                // the new one.
                if (same >= 2) { label[t] = label[k]; break; }
            }

    std::vector<Chart> charts;
    for (int round = 0; round < 3; ++round) {    // crumbs join what is beside them
        charts.clear();
        std::vector<char> seen(count);
        for (int start = 0; start < count; ++start) {
            if (seen[start]) continue;
            Chart chart{.shape = number, .triangles = {start}};
            seen[start] = true;
            // The list grows while it is walked, so it needs an index: adding triangles can move
            // the storage and would break iterators.
            for (size_t i = 0; i < chart.triangles.size(); ++i)
                for (int k : beside[chart.triangles[i]])
                    if (k >= 0 && !seen[k] && label[k] == label[start]) seen[k] = true, chart.triangles.push_back(k);
            charts.push_back(std::move(chart));
        }
        // The first two rounds change labels after the charts were collected; the last one only
        // collects, so that charts and labels agree.
        if (round == 2) break;
        for (const Chart& chart : charts) {
            if (chart.triangles.size() > 14) continue;
            // The limit is looser than in `fits`, since a tiny chart costs more in margins than a
            // little stretching does.
            for (int t : chart.triangles)
                for (int k : beside[t])
                    if (k >= 0 && label[k] != label[t] && dot(normal[t], AXES[label[k] % 6]) > 0.1f) { label[t] = label[k]; break; }
        }
    }
    for (Chart& chart : charts) {
        Vec3 mean, place;
        // Both are plain sums. The sign of `place.x` is enough below, but heights must be divided
        // by the number of triangles first.
        for (int t : chart.triangles) mean += normal[t], place += middle(t);
        const Quat frame = frame_of(middle(chart.triangles[0]));
        const Vec3 out = unit(frame * unit(mean));
        const bool flat = std::abs(unit(mean).y) > 0.8f, arm = on_arm[chart.triangles[0]];
        // Up in the picture points along an arm towards the body, to the back on surfaces that
        // face up, to the front on those that face down, and to the sky elsewhere.
        const Vec3 up = arm ? frame * Vec3{place.x > 0 ? -1.0f : 1.0f, 0, 0} : flat ? Vec3{0, 0, mean.y > 0 ? -1.0f : 1.0f} : UP;
        Vec3 u = cross(up, out);
        // Happens on arms, where a patch can face along the arm itself and `up` gives no
        // direction. Elsewhere `up` is chosen well away from `out`.
        if (length(u) < 0.1f) u = cross(frame * Vec3{0, 0, 1}, out);
        chart.u = unit(u), chart.v = cross(out, chart.u);
        chart.sharp = shape.part->sharp;
        if (!shape.part->hair && place.y / chart.triangles.size() > 1.56f) {    // what people look at
            const Vec3 at = place / float(chart.triangles.size());
            // Depends on the material's name, so renaming a material can change the sharpness of a
            // face. A factor of 3.2 along both directions gives the face about ten times the
            // pixels for the same area.
            if (shape.part->material.find("Skin") != std::string::npos || shape.part->material.find("Head") != std::string::npos)
                chart.sharp *= at.z > 0.03f ? 3.2f : 1.3f;
        }
        float right = -1e9f, top = -1e9f;
        chart.left = chart.low = 1e9f;
        for (int t : chart.triangles)
            for (int k = 0; k < 3; ++k) {
                // The bounds already contain `sharp`, so that packing can use a single scale for
                // all charts.
                const Vec3 p = form.points[form.indices[t * 3 + k]];
                const float x = dot(p, chart.u) * chart.sharp, y = dot(p, chart.v) * chart.sharp;
                chart.left = std::min(chart.left, x), right = std::max(right, x);
                chart.low = std::min(chart.low, y), top = std::max(top, y);
            }
        chart.wide = right - chart.left, chart.high = top - chart.low;
    }
    return charts;
}

// Finds a place for each chart on a square of `size` pixels; returns pixels per metre.
float packed(std::vector<Chart*>& charts, int size) {
    // Tall charts go first and the low ones fill what remains. This reorders the caller's list, so
    // charts are numbered only afterwards.
    std::sort(charts.begin(), charts.end(), [](const Chart* a, const Chart* b) { return a->high > b->high; });
    double area = 0;
    for (const Chart* c : charts) area += double(c->wide) * c->high;
    // Starts where the charts would fill the square without a gap: 4 square metres on 512 pixels
    // give 256 pixels per metre. Each failed attempt shrinks that by 2.5 percent and packs anew,
    // as margins don't shrink along.
    for (float scale = float(std::sqrt(size * double(size) / std::max(area, 1e-9)));; scale *= 0.975f) {
        // The first free row of each column. A chart rests on the highest column beneath it, and
        // gaps under it are lost.
        std::vector<int> skyline(size, 0);
        bool fits = true;
        for (Chart* c : charts) {
            c->w = int(std::ceil(c->wide * scale)) + 2 * MARGIN, c->h = int(std::ceil(c->high * scale)) + 2 * MARGIN;
            int best_x = -1, best_y = size;
            for (int x = 0; x + c->w <= size; x += 2) {
                const int y = *std::max_element(skyline.begin() + x, skyline.begin() + x + c->w);
                // Being strict keeps the leftmost of equally low places.
                if (y < best_y) best_y = y, best_x = x;
            }
            if (best_x < 0 || best_y + c->h > size) { fits = false; break; }
            c->x = best_x, c->y = best_y;
            std::fill_n(skyline.begin() + best_x, c->w, best_y + c->h);
        }
        if (fits) return scale;
        must(scale > 1, "%zu charts don't fit on %d pixels", charts.size(), size);
        if (scale <= 1) return scale;
    }
}

// Cuts the shape along its charts and notes where every point lies.
void lay_out(Skinned& shape, const std::vector<Chart*>& charts, int number, float scale, int size) {
    // Needs one light value per point on entry, and empty lists for the picture coordinates,
    // cloth, tangents and charts, which are only appended to. Afterwards they all run parallel to
    // the new points.
    Form out;
    const std::vector<float> light = std::move(shape.light);
    shape.light.clear();
    for (const Chart* c : charts) {
        if (c->shape != number) continue;
        // Starts empty for each chart: a point on a seam is copied once per chart, as it has a
        // different place in each, while triangles inside a chart go on sharing theirs.
        std::unordered_map<uint32_t, uint32_t> known;
        // Stripes stay level all round, and run on over the shoulders from the front to the back. Only what else lies flat has a
        // piece of cloth of its own.
        const Vec3 middle = shape.form.points[shape.form.indices[c->triangles[c->triangles.size() / 2] * 3]];
        const bool flat = std::abs(c->v.y) < 0.6f;
        const bool arm = frame_of(shape.form.points[shape.form.indices[c->triangles[0] * 3]]).w < 0.999f;
        constexpr float STRIPES = CLOTH_UNIT / 4;        // m apart: the seam of a sleeve lies between two of them, or they would break there
        static const Vec3 armhole = sculpting_pose().at[rig_bone("LeftArm")];
        const bool shoulder = flat && c->v.z < 0 && middle.y > 1.2f;
        float front = -1e9f, back = 1e9f;
        for (int t : c->triangles)
            for (int k = 0; k < 3; ++k) front = std::max(front, shape.form.points[shape.form.indices[t * 3 + k]].z), back = std::min(back, shape.form.points[shape.form.indices[t * 3 + k]].z);
        const auto down = [&](Vec3 p) {
            if (arm) return dot(p - Vec3{middle.x > 0 ? armhole.x : -armhole.x, armhole.y, armhole.z}, c->v) + STRIPES / 2;
            // Adds the way over the shoulder to the height. With z from -0.10 to 0.10, the middle
            // gets 0.09 m, z = 0.05 gets 0.04, and the rims get 0, so the stripes meet those of
            // the upright charts, which use the height alone.
            if (shoulder) return p.y + std::max(0.0f, (front - back) * 0.45f - std::abs(p.z - (front + back) / 2));
            return flat ? dot(p - middle, c->v) + middle.y : p.y;
        };
        for (int t : c->triangles)
            for (int k = 0; k < 3; ++k) {
                const uint32_t old = shape.form.indices[t * 3 + k];
                const auto [at, fresh] = known.try_emplace(old, uint32_t(out.points.size()));
                out.indices.push_back(at->second);
                if (!fresh) continue;
                const Vec3 p = shape.form.points[old], n = shape.form.normals[old];
                const float x = c->x + MARGIN + (dot(p, c->u) * c->sharp - c->left) * scale;
                // Rows count downwards, so v is flipped: `low + high` is the top edge and lands on
                // the first row inside the margin.
                const float y = c->y + MARGIN + (c->low + c->high - dot(p, c->v) * c->sharp) * scale;
                out.points.push_back(p);
                out.normals.push_back(n), shape.light.push_back(light[old]);
                shape.uv.push_back({x / size, y / size});
                shape.cloth.push_back(Vec2{dot(p, c->u), -down(p)} / CLOTH_UNIT);
                const Vec3 right = unit(c->u - n * dot(c->u, n));
                // The last number tells whether the cross product of normal and tangent points up
                // in the picture or down; `paint` needs it to rebuild the same axes.
                shape.tangents.push_back({right.x, right.y, right.z, dot(cross(n, right), c->v) > 0 ? 1.0f : -1.0f});
                shape.chart.push_back(c->number);
            }
    }
    shape.form = std::move(out);
}

// Calls `draw` for the middle of every pixel that a triangle covers.
template <class Draw> void for_pixels(const Skinned& shape, int size, const Draw& draw) {
    for (size_t t = 0; t < shape.form.indices.size(); t += 3) {
        const uint32_t* i = &shape.form.indices[t];
        Vec2 a = shape.uv[i[0]] * float(size), b = shape.uv[i[1]] * float(size), c = shape.uv[i[2]] * float(size);
        // Keeps its sign, which cancels in the divisions below, so triangles count whichever way
        // round they lie. Those without area are skipped before they would divide by zero.
        const float twice = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        if (std::abs(twice) < 1e-9f) continue;
        const int x0 = int(std::min({a.x, b.x, c.x}) - 0.5f), x1 = int(std::max({a.x, b.x, c.x}) + 0.5f);
        const int y0 = int(std::min({a.y, b.y, c.y}) - 0.5f), y1 = int(std::max({a.y, b.y, c.y}) + 0.5f);
        for (int y = std::max(0, y0); y <= std::min(size - 1, y1); ++y)
            for (int x = std::max(0, x0); x <= std::min(size - 1, x1); ++x) {
                const float px = x + 0.5f, py = y + 0.5f;
                const float k1 = ((px - a.x) * (c.y - a.y) - (c.x - a.x) * (py - a.y)) / twice;
                const float k2 = ((b.x - a.x) * (py - a.y) - (px - a.x) * (b.y - a.y)) / twice;
                const float k0 = 1 - k1 - k2;
                // The small tolerance closes cracks between neighbours, but a pixel on a shared
                // edge can be drawn twice; `draw` has to cope with that.
                if (k0 < -0.02f || k1 < -0.02f || k2 < -0.02f) continue;
                draw(x, y, i, k0, k1, k2);
            }
    }
}

// Colours creep into the empty pixels around the charts, or smaller pictures would show a dark seam.
void grow(Image& image, std::vector<char>& full) {
    const int size = image.width();
    for (int round = 0; round < 14; ++round) {
        // New colours are written only after the whole picture was looked at. Otherwise a colour
        // would run along the scan in a single round instead of moving one pixel.
        std::vector<std::pair<int, Color>> fresh;
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                if (full[y * size + x]) continue;
                Color sum{0, 0, 0, 0};
                int count = 0;
                for (const auto& [dx, dy] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
                    const int nx = x + dx, ny = y + dy;
                    if (nx < 0 || ny < 0 || nx >= size || ny >= size || !full[ny * size + nx]) continue;
                    const Color c = image.at(nx, ny);
                    sum = {sum.r + c.r, sum.g + c.g, sum.b + c.b, 1};
                    ++count;
                }
                if (count) fresh.push_back({y * size + x, {sum.r / count, sum.g / count, sum.b / count, 1}});
            }
        for (const auto& [at, color] : fresh) image.set(at % size, at / size, color), full[at] = true;
    }
}

// Both pictures of some shapes. Each pixel looks for its own place on the sculpted form, so that creases finer than the
// triangles show, too.
void paint(Sheet& sheet, const std::vector<Skinned*>& shapes, int size, int normals) {
    sheet.size = size;
    sheet.owner.assign(size_t(size) * size, 0);
    // Empty places start as grey and as a normal that points straight out.
    Image colors(size, size, {0.5f, 0.5f, 0.5f, 1}), bumps(size, size, {0.5f, 0.5f, 1, 1});
    std::vector<char> full(size_t(size) * size);
    for (const Skinned* shape : shapes)
        for_pixels(*shape, size, [&](int x, int y, const uint32_t* i, float a, float b, float c) {
            const size_t pixel = size_t(y) * size + x;
            // The first triangle to reach a pixel keeps it.
            if (std::exchange(full[pixel], true)) return;
            // After the cut, the three corners of a triangle belong to the same chart, so the
            // first one speaks for all.
            sheet.owner[pixel] = shape->chart[i[0]];
            const auto& points = shape->form.points;
            const auto& around = shape->form.normals;
            const Vec3 p = onto(shape->part->form, points[i[0]] * a + points[i[1]] * b + points[i[2]] * c, 0.008f, 2);
            const Vec3 mesh = unit(around[i[0]] * a + around[i[1]] * b + around[i[2]] * c);
            Vec3 n = unit(slope_of(shape->part->form, p, 0.0008f));
            const float light = shape->light[i[0]] * a + shape->light[i[1]] * b + shape->light[i[2]] * c;
            Color color = shape->part->paint(p, n) * clamped(light);
            color.a = 1;
            colors.set(x, y, color);

            if (shape->part->hair) n = unit(mesh + n);
            // Where the sculpted normal strays too far from that of the mesh, the mesh wins. Skin
            // may differ by up to about 78 degrees, other parts by 41.
            if (dot(n, mesh) < (shape->part->skin ? 0.2f : 0.75f)) n = mesh;
            const Vec4 t = shape->tangents[i[0]] * a + shape->tangents[i[1]] * b + shape->tangents[i[2]] * c;
            // Blending the corners tilts the tangent out of the surface, so it is made
            // perpendicular to the normal again.
            const Vec3 right = unit(Vec3{t.x, t.y, t.z} - mesh * dot({t.x, t.y, t.z}, mesh)),
                up = cross(mesh, right) * shape->tangents[i[0]].w;
            bumps.set(x, y, {dot(n, right) * 0.5f + 0.5f, dot(n, up) * 0.5f + 0.5f, dot(n, mesh) * 0.5f + 0.5f, 1});
        });
    // `grow` marks the pixels it fills, so the second picture needs its own copy from before.
    std::vector<char> as_full = full;
    grow(colors, full), grow(bumps, as_full);
    // Comes after the growing, or shrinking would mix the empty background into the rims of the
    // charts.
    if (normals < size) bumps = bumps.resized(normals, normals);
    sheet.colors = colors.file("colors.jpg", 0.9f);
    sheet.normals = bumps.file("normals.jpg", 0.92f);
}

// How open the sky is above a point, from the distance to everything along the way out. Forms tell distances in their own
// measure, and far away only that they are far: the own one counts by its slope, any other once the way comes nearer to it.
float openness(Vec3 p, Vec3 n, const Skinned& own, const std::vector<Skinned>& shapes) {
    constexpr float NEAR = 0.004f;
    // If the form reads 0.002 at 4 mm, the slope is 0.5, and a later reading of 0.005 counts as
    // 0.010.
    const float slope = clamped(own.part->form(p + n * NEAR) / NEAR, 0.3f, 1.0f);
    float shade = 0;
    for (const float far : {0.010f, 0.025f, 0.055f}) {
        const Vec3 at = p + n * far;
        float nearest = far;
        for (const Skinned& shape : shapes) {
            const Box& box = shape.part->box;
            const Vec3 d = at - middle(box);
            if (std::abs(d.x) > box.size.x / 2 + far || std::abs(d.y) > box.size.y / 2 + far ||
                std::abs(d.z) > box.size.z / 2 + far) continue;
            const float there = shape.part->form(at);
            // Another part counts only if the way out comes more than 1 mm nearer to it; a layer
            // that merely lies alongside casts no shade.
            if (there > nearest || (&shape != &own && there > shape.part->form(p) - 0.001f)) continue;
            nearest = std::min(nearest, std::max(0.0f, there / (&shape == &own ? slope : 1)));
        }
        // Something 5 mm away on the 10 mm step adds 0.5 * 0.19 = 0.095. The cap below keeps the
        // result between 0.62 and 1.
        shade += (far - nearest) / far * 0.19f;
    }
    return 1 - std::min(shade, 0.38f);
}

}  // namespace

// Cuts the given shapes in place. Light is measured first, because smoothing needs neighbours that
// still share points. Hair is shaded half as much, down to 0.81 at the darkest.
std::vector<Sheet> painted(const Person& person, std::vector<Skinned>& shapes) {
    for (Skinned& shape : shapes)
        for (size_t i = 0; i < shape.form.points.size(); ++i)
            shape.light.push_back(lerp(shape.part->hair ? 0.5f : 0.0f, 1.0f,
                openness(shape.form.points[i], shape.form.normals[i], shape, shapes)));

    for (Skinned& shape : shapes)    // a single point in a pit would spread a dark blot
        for (int round = 0; round < 2; ++round) {
            std::vector<float> sum(shape.light.size(), 0), count(shape.light.size(), 0);
            for (size_t t = 0; t < shape.form.indices.size(); t += 3)
                for (int k = 0; k < 3; ++k) {
                    const uint32_t a = shape.form.indices[t + k], b = shape.form.indices[t + (k + 1) % 3];
                    sum[a] += shape.light[b], sum[b] += shape.light[a], ++count[a], ++count[b];
                }
            // The sums come from the previous round, so the order of points doesn't matter. A
            // point at 0.62 among neighbours at 1 rises to about 0.85 in one round.
            for (size_t i = 0; i < sum.size(); ++i)
                if (count[i] > 0) shape.light[i] = lerp(shape.light[i], sum[i] / count[i], 0.6f);
        }

    // The first is for skin and clothes, the second for hair; one without charts stays as it was
    // created.
    std::vector<Sheet> sheets(2);
    for (const bool hair : {false, true}) {
        std::vector<std::vector<Chart>> all;
        std::vector<Chart*> charts;
        std::vector<Skinned*> here;
        for (size_t i = 0; i < shapes.size(); ++i)
            if (shapes[i].part->hair == hair) all.push_back(charts_of(int(i), shapes[i])), here.push_back(&shapes[i]);
        for (auto& list : all)
            for (Chart& chart : list) charts.push_back(&chart);
        if (charts.empty()) continue;
        const int size = hair ? person.hair_colors : person.colors;
        const float scale = packed(charts, size);
        int number = 0;
        for (Chart* chart : charts) chart->number = ++number;
        // Passes the index within `shapes`, not within `here`, as that is what the charts carry.
        for (size_t i = 0; i < shapes.size(); ++i)
            if (shapes[i].part->hair == hair) lay_out(shapes[i], charts, int(i), scale, size);
        paint(sheets[hair], here, size, hair ? size : person.normals);
    }
    return sheets;
}

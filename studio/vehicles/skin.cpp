/*
 * Turns a form, a function that is negative inside and near zero at the surface, into triangles
 * with zones. The Skin constructor lays the first mesh over a grid, cut claims faces for a zone
 * and splits them along its outline, drop removes a zone, thin_out folds edges away and even_out
 * straightens the triangles. All of them share points and faces, which name points by number, and
 * cut and even_out bring moved points back with settled. Cuts belong before thin_out: it keeps to
 * the borders it finds, and forgets which points lie on an outline.
 */
#include "studio/vehicles/skin.h"

#include <algorithm>
#include <cstdint>
#include <queue>
#include <unordered_map>

namespace {

constexpr int BLOCK = 8;                 // cells a side: a block is left out when its middle is far from the surface
constexpr size_t FAN = 26;               // faces at a point: without a limit a flat side becomes one fan of hundreds, and slow
constexpr double EVEN = 1e-5;            // short edges go first: an edge of 10 cm counts as a third of a millimetre
constexpr float SNAP = 0.30f;            // cells: a point that near to an outline moves onto it, so that no slivers arise

uint64_t pair_of(int a, int b) { return a < b ? uint64_t(a) << 32 | uint32_t(b) : uint64_t(b) << 32 | uint32_t(a); }

// Back onto the surface, by the way that the form is steepest.
Vec3 settled(const Form& form, Vec3 p, float most) {
    for (int i = 0; i < 3; i++) {
        const Vec3 way = slope(form, p);
        // Dividing by the squared slope also corrects forms that measure too long: with a value of
        // 0.019 and a slope of 1.9 the step is 0.01. Where the slope is almost nothing, or a step
        // exceeds `most`, the point stays where it has got to. `most` limits each of the three
        // steps, not their sum.
        const float steep = dot(way, way);
        if (steep < 0.05f) break;
        const Vec3 step = way * (form(p) / steep);
        if (length(step) > most) break;
        p -= step;
    }
    return p;
}

// The point of a cell that fits best to the planes through its crossed edges: corners and creases stay sharp.
Vec3 best_point(const Form& form, Vec3 low, float cell, const float (&corner)[8]) {
    Vec3 crossings[12], sum;
    int count = 0;
    for (int a = 0; a < 8; a++)
        for (int axis = 0; axis < 3; axis++) {
            // Corner bits 0, 1 and 2 stand for x, y and z. When the bit is set already b equals a,
            // so each of the twelve edges is met once, from its low end.
            const int b = a | 1 << axis;
            if (b == a || (corner[a] < 0) == (corner[b] < 0)) continue;
            Vec3 p{float(a & 1), float(a >> 1 & 1), float(a >> 2 & 1)};
            (axis == 0 ? p.x : axis == 1 ? p.y : p.z) += corner[a] / (corner[a] - corner[b]);
            sum += crossings[count++] = p;
        }
    // The caller sends only cells with corners on both sides, so at least three edges are crossed
    // and count is not zero.
    const Vec3 middle = sum / float(count);
    constexpr float LOOSE = 0.06f;       // holds the point near the middle where the planes are all but parallel
    float xx = LOOSE, yy = LOOSE, zz = LOOSE, xy = 0, xz = 0, yz = 0;
    Vec3 pull;
    for (int i = 0; i < count; i++) {
        const Vec3 n = unit(slope(form, low + crossings[i] * cell, cell * 0.08f));
        xx += n.x * n.x, yy += n.y * n.y, zz += n.z * n.z, xy += n.x * n.y, xz += n.x * n.z, yz += n.y * n.z;
        pull += n * dot(n, crossings[i] - middle);
    }
    // The sums above ask for the point with the least total of squared distances to the planes.
    // This symmetric 3 by 3 system is solved by cofactors; LOOSE on the diagonal keeps the
    // determinant `whole` above zero even when all planes are parallel.
    const Vec3 row_x{yy * zz - yz * yz, xz * yz - xy * zz, xy * yz - xz * yy};
    const Vec3 row_y{row_x.y, xx * zz - xz * xz, xy * xz - xx * yz}, row_z{row_x.z, row_y.z, xx * yy - xy * xy};
    const float whole = xx * row_x.x + xy * row_x.y + xz * row_x.z;
    const Vec3 best = middle + Vec3{dot(row_x, pull), dot(row_y, pull), dot(row_z, pull)} / whole;
    // A point may leave its cell by 15 percent at most; nearly parallel planes could otherwise
    // throw it far off and fold the faces over.
    const auto near = [](float v) { return std::clamp(v, -0.15f, 1.15f); };
    return low + Vec3{near(best.x), near(best.y), near(best.z)} * cell;
}

}    // namespace

// Central differences from six calls of the form. The result is not of length one: it tells how
// fast the form grows, and settled divides by that.
Vec3 slope(const Form& form, Vec3 p, float reach) {
    const Vec3 x{reach, 0, 0}, y{0, reach, 0}, z{0, 0, reach};
    return Vec3{form(p + x) - form(p - x), form(p + y) - form(p - y), form(p + z) - form(p - z)} / (2 * reach);
}

// Puts one point in each cell that the surface passes, then faces between neighbouring cells.
// Block counts are rounded up, so the grid may reach past the room: 1 m at cells of 2 cm takes 7
// blocks, 1.12 m.
Skin::Skin(const Form& form, Box room, float cell) {
    const int blocks[3] = {int(std::ceil(room.size.x / (cell * BLOCK))), int(std::ceil(room.size.y / (cell * BLOCK))),
                           int(std::ceil(room.size.z / (cell * BLOCK)))};
    constexpr int SIDE = BLOCK + 1;
    struct Cell { int at[3]; uint8_t inside; };
    std::vector<Cell> cells;
    std::unordered_map<uint64_t, int> number;
    // Twenty bits an axis. The 4 keeps a neighbour at -1 from going negative: it packs as 3 and is
    // simply not found.
    const auto key = [](int x, int y, int z) { return uint64_t(x + 4) | uint64_t(y + 4) << 20 | uint64_t(z + 4) << 40; };
    std::vector<float> samples(SIDE * SIDE * SIDE);

    for (int bz = 0; bz < blocks[2]; bz++) for (int by = 0; by < blocks[1]; by++) for (int bx = 0; bx < blocks[0]; bx++) {
        const auto node = [&](int x, int y, int z) {        // counted from the room's corner, so that neighbours agree to the last bit
            return room.low + Vec3{float(bx * BLOCK + x), float(by * BLOCK + y), float(bz * BLOCK + z)} * cell;
        };
        const float half = BLOCK * cell / 2;
        // 1.74 is a little over the root of 3, for the way from a block's middle to its corner:
        // with 2 cm cells the limit is 0.08 * 1.74 * 1.9, some 26 cm. A form steeper than 1.9
        // could lose blocks that hold surface, which leaves holes.
        if (std::abs(form(node(0, 0, 0) + Vec3{half, half, half})) > half * 1.74f * 1.9f) continue;    // forms may measure up to 1.9 times too long
        for (int z = 0; z < SIDE; z++) for (int y = 0; y < SIDE; y++) for (int x = 0; x < SIDE; x++)
            samples[(z * SIDE + y) * SIDE + x] = form(node(x, y, z));
        for (int z = 0; z < BLOCK; z++) for (int y = 0; y < BLOCK; y++) for (int x = 0; x < BLOCK; x++) {
            float corner[8];
            uint8_t inside = 0;
            for (int k = 0; k < 8; k++) {
                corner[k] = samples[((z + (k >> 2 & 1)) * SIDE + y + (k >> 1 & 1)) * SIDE + x + (k & 1)];
                if (corner[k] < 0) inside |= 1 << k;
            }
            if (inside == 0 || inside == 255) continue;
            const Cell made{{bx * BLOCK + x, by * BLOCK + y, bz * BLOCK + z}, inside};
            number[key(made.at[0], made.at[1], made.at[2])] = int(points.size());
            cells.push_back(made);
            points.push_back(best_point(form, node(x, y, z), cell, corner));
        }
    }

    // Four cells around an edge that the surface crosses make two triangles, parted along the shorter way.
    for (const Cell& c : cells)
        for (int axis = 0; axis < 3; axis++) {
            // Each cell looks after the three edges from its lowest corner, bit 0, to corners 1, 2
            // and 4, so no edge is done twice.
            const bool here = c.inside & 1, there = c.inside >> (1 << axis) & 1;
            if (here == there) continue;
            int u[3] = {0, 0, 0}, v[3] = {0, 0, 0};
            // u and v are the other two axes in cyclic order, which makes the four cells run
            // counterclockwise as seen from the far end of the edge.
            u[(axis + 1) % 3] = 1, v[(axis + 2) % 3] = 1;
            const auto find = [&](int i, int j) {
                const auto at = number.find(key(c.at[0] - i * u[0] - j * v[0], c.at[1] - i * u[1] - j * v[1], c.at[2] - i * u[2] - j * v[2]));
                return at == number.end() ? -1 : at->second;
            };
            int q[4] = {find(0, 0), find(1, 0), find(1, 1), find(0, 1)};
            // A missing neighbour means the border of the grid, or a block left out: the surface
            // stays open there.
            if (q[1] < 0 || q[2] < 0 || q[3] < 0) continue;
            // When the outside is at the low end the turn is reversed, so that faces look outward
            // either way.
            if (!here) std::swap(q[1], q[3]);
            if (length(points[q[0]] - points[q[2]]) < length(points[q[1]] - points[q[3]]))
                faces.push_back({{q[0], q[1], q[2]}}), faces.push_back({{q[0], q[2], q[3]}});
            else
                faces.push_back({{q[1], q[2], q[3]}}), faces.push_back({{q[1], q[3], q[0]}});
        }
}

void Skin::cut(const Form& where, int zone, const Form& form) {
    _on_line.resize(points.size());
    // 1e9 marks points not yet asked about; those that only claimed faces touch keep it. Faces
    // with a zone are not claimed again, so the order of cuts decides who gets a place.
    std::vector<float> value(points.size(), 1e9f);
    std::vector<float> reach(points.size(), 1e9f);      // the shortest edge at each point
    for (const Face& f : faces) {
        for (int k = 0; k < 3; k++) {
            const int a = f.corners[k], b = f.corners[(k + 1) % 3];
            const float edge = length(points[a] - points[b]);
            reach[a] = std::min(reach[a], edge), reach[b] = std::min(reach[b], edge);
            if (f.zone >= 0 || value[a] != 1e9f) continue;
            value[a] = where(points[a]);
            if (std::abs(value[a]) < 1e-4f) value[a] = 0;
        }
    }

    for (size_t i = 0; i < points.size(); i++) {
        // Points on an earlier outline stay, or that outline would be bent by this one.
        if (_on_line[i] || std::abs(value[i]) > reach[i]) continue;
        const Vec3 out = unit(slope(form, points[i]));
        Vec3 way = slope(where, points[i]);
        // Leaves only the part that runs along the surface. Little is left where `where` changes
        // mostly across the surface, and dividing by that would send the point far away.
        way -= out * dot(way, out);
        if (dot(way, way) < 0.1f) continue;
        const Vec3 step = way * (value[i] / dot(way, way));
        if (length(step) > SNAP * reach[i]) continue;
        points[i] = settled(form, points[i] - step, 0.01f);
        value[i] = 0, _on_line[i] = true;
    }

    std::unordered_map<uint64_t, int> between;          // edges that the outline crosses: the new point on them
    for (const Face& f : faces) {
        if (f.zone >= 0) continue;
        for (int k = 0; k < 3; k++) {
            int a = f.corners[k], b = f.corners[(k + 1) % 3];
            if (value[a] * value[b] >= 0 || between.count(pair_of(a, b))) continue;
            if (a > b) std::swap(a, b);
            Vec3 inner = points[a], outer = points[b];
            if (value[a] > 0) std::swap(inner, outer);
            // Halving needs only the sign of `where`, so the outline may measure unevenly; sixteen
            // times bring a 10 cm edge down to about 1.5 thousandths of a millimetre.
            for (int i = 0; i < 16; i++) {
                const Vec3 half = (inner + outer) * 0.5f;
                (where(half) < 0 ? inner : outer) = half;
            }
            between[pair_of(a, b)] = int(points.size());
            points.push_back(settled(form, (inner + outer) * 0.5f, 0.01f));
            value.push_back(0), _on_line.push_back(true);
        }
    }

    std::vector<Face> parted;
    // Claimed faces go through here too: where they share a cut edge they are split and keep their
    // zone, as an unsplit one would leave a crack.
    for (const Face& f : faces) {
        int middle[3], crossed = 0, whole = 0;          // the new point on each edge; the edge that has none
        for (int k = 0; k < 3; k++) {
            const auto at = between.find(pair_of(f.corners[k], f.corners[(k + 1) % 3]));
            middle[k] = at == between.end() ? -1 : at->second;
            if (middle[k] >= 0) crossed++; else whole = k;
        }
        const auto give = [&](int a, int b, int c) {
            Face part{{a, b, c}, f.zone};
            if (part.zone < 0) {
                // After the split no piece has corners on both sides, so the sign of the sum
                // decides. A sum near zero, as when all three lie on the outline, is settled by
                // asking at the piece's middle.
                const float sum = value[a] + value[b] + value[c];
                if (sum < -1e-5f || (sum < 1e-5f && where((points[a] + points[b] + points[c]) / 3) < 0)) part.zone = zone;
            }
            parted.push_back(part);
        };
        if (crossed == 0) give(f.corners[0], f.corners[1], f.corners[2]);
        else if (crossed == 3) {
            for (int k = 0; k < 3; k++) give(f.corners[k], middle[k], middle[(k + 2) % 3]);
            give(middle[0], middle[1], middle[2]);
        } else if (crossed == 2) {                      // the corner across from the whole edge stands alone
            // b is the lone corner. What is left, a, ab, bc and c, has four sides and is parted
            // once more; each piece keeps the turn of its face.
            const int a = f.corners[(whole + 1) % 3], b = f.corners[(whole + 2) % 3], c = f.corners[whole];
            const int ab = middle[(whole + 1) % 3], bc = middle[(whole + 2) % 3];
            give(ab, b, bc), give(a, ab, bc), give(a, bc, c);
        } else {
            const int k = middle[0] >= 0 ? 0 : middle[1] >= 0 ? 1 : 2;
            const int a = f.corners[k], b = f.corners[(k + 1) % 3], c = f.corners[(k + 2) % 3];
            give(a, middle[k], c), give(middle[k], b, c);
        }
    }
    faces = std::move(parted);
}

// Only faces go; their points remain until thin_out numbers the used ones anew.
void Skin::drop(int zone) { std::erase_if(faces, [&](const Face& f) { return f.zone == zone; }); }

// Edges fold up into one of their ends, the cheapest first, as long as the result stays within `off` of the planes that
// it replaces. What runs along a border stays on it; where borders meet nothing moves.
void Skin::thin_out(float off, float longest, const std::vector<Care>& care) {
    struct Planes {    // squared distance to many planes, weighted by their areas
        // Sums for the squared distance, so that merging two points' planes is plain addition.
        // off() gives the weighted mean in square metres, hence the comparison with `off` squared:
        // 2 mm allows 4e-6.
        double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, x = 0, y = 0, z = 0, one = 0, area = 0;
        void add(Vec3 n, Vec3 through, double weight) {
            const double d = -dot(n, through), w = weight;
            xx += w * n.x * n.x, xy += w * n.x * n.y, xz += w * n.x * n.z, yy += w * n.y * n.y, yz += w * n.y * n.z, zz += w * n.z * n.z;
            x += w * n.x * d, y += w * n.y * d, z += w * n.z * d, one += w * d * d, area += w;
        }
        void add(const Planes& o) {
            xx += o.xx, xy += o.xy, xz += o.xz, yy += o.yy, yz += o.yz, zz += o.zz;
            x += o.x, y += o.y, z += o.z, one += o.one, area += o.area;
        }
        double off(Vec3 p) const {
            const double sum = xx * p.x * p.x + yy * p.y * p.y + zz * p.z * p.z + one +
                               2 * (xy * p.x * p.y + xz * p.x * p.z + yz * p.y * p.z + x * p.x + y * p.y + z * p.z);
            return std::max(sum, 0.0) / std::max(area, 1e-12);
        }
    };
    const auto across = [&](const std::array<int, 3>& c) { return cross(points[c[1]] - points[c[0]], points[c[2]] - points[c[0]]); };

    const int count = int(points.size());
    std::vector<std::vector<int>> around(count);        // faces at each point
    std::vector<Vec3> facing(count);                    // how the surface faces there: single slivers may point anywhere
    std::vector<Planes> planes(count), rims(count);      // the surface around each point; the borders through it
    struct Sides { int faces = 0, first = -1; bool border = false; };
    std::unordered_map<uint64_t, Sides> edges;
    for (int i = 0; i < int(faces.size()); i++) {
        const Vec3 n = across(faces[i].corners);
        const float area = length(n) / 2;
        for (int k = 0; k < 3; k++) {
            const int a = faces[i].corners[k], b = faces[i].corners[(k + 1) % 3];
            around[a].push_back(i);
            facing[a] += n;
            if (area > 0) planes[a].add(unit(n), points[a], area);
            Sides& sides = edges[pair_of(a, b)];
            if (sides.faces++ == 0) sides.first = faces[i].zone;
            else if (sides.first != faces[i].zone) sides.border = true;
        }
    }
    for (Vec3& n : facing) n = unit(n);
    std::vector<char> in_sight(count, false);
    const auto care_for = [&](const Face& f) { return f.zone < 0 || f.zone >= int(care.size()) ? Care{longest} : care[f.zone]; };
    for (const Face& f : faces)
        if (!care_for(f).hidden) for (int c : f.corners) in_sight[c] = true;
    constexpr float COARSE = 6;
    std::vector<int> borders(count, 0);                 // border edges at each point
    for (auto& [edge, sides] : edges) {
        if (sides.faces != 2) sides.border = true;
        if (sides.border) borders[edge >> 32]++, borders[uint32_t(edge)]++;
    }
    for (const Face& f : faces)
        for (int k = 0; k < 3; k++) {
            const int a = f.corners[k], b = f.corners[(k + 1) % 3];
            if (!edges[pair_of(a, b)].border) continue;
            // A plane through the edge, upright on the face: sliding along a straight border costs
            // nothing, leaving it sideways does.
            const Vec3 along = points[b] - points[a], upright = unit(cross(along, across(f.corners)));
            for (int p : {a, b}) rims[p].add(upright, points[a], length(along));
        }
    const auto is_border = [&](int a, int b) {          // by the faces left, since edges move
        int zone = -2, found = 0;
        for (int i : around[a]) {
            const auto& c = faces[i].corners;
            if (c[0] != b && c[1] != b && c[2] != b) continue;
            if (found++ && faces[i].zone != zone) return true;
            zone = faces[i].zone;
        }
        return found != 2;
    };

    struct Fold { double cost; int from, to; int age_from, age_to; bool operator<(const Fold& o) const {
        return cost != o.cost ? cost > o.cost : from != o.from ? from > o.from : to > o.to; } };
    std::priority_queue<Fold> folds;
    std::vector<int> age(count, 0);
    const double most = double(off) * off;
    const auto offer = [&](int from, int to) {
        // A point off all borders may fold anywhere; one with exactly two border edges only along
        // the border; any other count marks a corner or an end, which stays.
        if (borders[from] != 0 && (borders[from] != 2 || !is_border(from, to))) return;
        Planes both = planes[from], rim = rims[from];
        both.add(planes[to]), rim.add(rims[to]);
        // The result stands at `to`, so both points' planes are measured there. Squared straying
        // from a border counts double. For points that touch hidden faces only, the cost is
        // divided by 36, so they may stray six times as far.
        const double cost = (std::max(both.off(points[to]), 2 * rim.off(points[to])) + EVEN * dot(points[from] - points[to], points[from] - points[to])) /
                            (in_sight[from] ? 1 : COARSE * COARSE);
        if (cost < most) folds.push({cost, from, to, age[from], age[to]});
    };
    for (const Face& f : faces)
        for (int k = 0; k < 3; k++) {
            const int a = f.corners[k], b = f.corners[(k + 1) % 3];
            offer(a, b);
            if (is_border(a, b)) offer(b, a);           // an outer edge is seen from one face only
        }

    std::vector<char> gone(count, 0);
    while (!folds.empty()) {
        const Fold fold = folds.top();
        folds.pop();
        // Outdated folds are not searched out of the queue but skipped here: a fold into a point
        // raises its age and makes new offers.
        if (gone[fold.from] || gone[fold.to] || age[fold.from] != fold.age_from || age[fold.to] != fold.age_to) continue;

        if (around[fold.from].size() + around[fold.to].size() > FAN) continue;
        std::vector<int> rim_from, rim_to, shared;
        for (int i : around[fold.from]) for (int c : faces[i].corners) if (c != fold.from) rim_from.push_back(c);
        for (int i : around[fold.to]) for (int c : faces[i].corners) if (c != fold.to) rim_to.push_back(c);
        for (auto* rim : {&rim_from, &rim_to}) {
            std::sort(rim->begin(), rim->end());
            rim->erase(std::unique(rim->begin(), rim->end()), rim->end());
        }
        std::set_intersection(rim_from.begin(), rim_from.end(), rim_to.begin(), rim_to.end(), std::back_inserter(shared));
        int at_edge = 0;
        bool fits = true;
        for (int i : around[fold.from]) {
            auto moved = faces[i].corners;
            const Vec3 before = across(moved);
            if (std::count(moved.begin(), moved.end(), fold.to)) { at_edge++; continue; }
            std::replace(moved.begin(), moved.end(), fold.from, fold.to);
            const Vec3 after = across(moved);
            float widest = 0;
            for (int k = 0; k < 3; k++) widest = std::max(widest, length(points[moved[k]] - points[moved[(k + 1) % 3]]));
            const float size = length(after);
            // Both must hold: more than 60 degrees from the old face, and some 45 from how the
            // surface faced at the point. So a stray sliver may still turn the right way.
            const bool turns = dot(before, after) < 0.5f * length(before) * size && dot(facing[fold.from], after) < 0.7f * size;
            // `size` is twice the area, so 0.02 refuses triangles lower than a fiftieth of their
            // longest edge.
            if (turns || size < 0.02f * widest * widest || (widest > care_for(faces[i]).longest && in_sight[fold.from])) fits = false;
        }
        // Each face that vanishes has one further corner. If the two points share more neighbours
        // than that, folding would pinch the surface together there.
        if (!fits || int(shared.size()) != at_edge) continue;

        for (int i : around[fold.from]) {
            auto& c = faces[i].corners;
            if (std::count(c.begin(), c.end(), fold.to)) {
                for (int p : c) if (p != fold.from) std::erase(around[p], i);
                c = {-1, -1, -1};
            } else {
                std::replace(c.begin(), c.end(), fold.from, fold.to);
                around[fold.to].push_back(i);
            }
        }
        around[fold.from].clear();
        gone[fold.from] = true;
        // The planes of the folded point move along with it, so errors are measured against the
        // first surface and do not creep up fold by fold.
        planes[fold.to].add(planes[fold.from]), rims[fold.to].add(rims[fold.from]);
        age[fold.to]++;
        std::vector<int> rim;
        for (int i : around[fold.to]) for (int c : faces[i].corners) if (c != fold.to) rim.push_back(c);
        std::sort(rim.begin(), rim.end());
        rim.erase(std::unique(rim.begin(), rim.end()), rim.end());
        for (int p : rim) offer(fold.to, p), offer(p, fold.to);
    }

    std::vector<int> number(count, -1);
    std::vector<Vec3> kept;
    std::erase_if(faces, [](const Face& f) { return f.corners[0] < 0; });
    for (Face& f : faces)
        for (int& c : f.corners) {
            // Points are numbered as faces first use them; the rest vanish. The numbers are new,
            // so _on_line starts empty, and a later cut could move old outlines.
            if (number[c] < 0) number[c] = int(kept.size()), kept.push_back(points[c]);
            c = number[c];
        }
    points = std::move(kept);
    _on_line.assign(points.size(), false);
}

void Skin::even_out(const Form& form) {
    constexpr float FLAT = 0.97f;                       // cosine between neighbours: what bends more stays as it is
    const auto across = [&](int a, int b, int c) { return cross(points[b] - points[a], points[c] - points[a]); };
    const auto facing = [&](const Face& f) { return unit(across(f.corners[0], f.corners[1], f.corners[2])); };

    std::unordered_map<uint64_t, std::vector<int>> sides;
    for (int i = 0; i < int(faces.size()); i++)
        for (int k = 0; k < 3; k++) sides[pair_of(faces[i].corners[k], faces[i].corners[(k + 1) % 3])].push_back(i);
    std::vector<char> fixed(points.size(), false), turned(faces.size(), false);
    std::vector<uint64_t> edges;
    for (const auto& [edge, by] : sides) {
        edges.push_back(edge);
        if (by.size() != 2 || faces[by[0]].zone != faces[by[1]].zone) fixed[edge >> 32] = fixed[uint32_t(edge)] = true;
    }
    std::sort(edges.begin(), edges.end());              // the same car from every build
    for (const uint64_t edge : edges) {
        const auto by = sides[edge];
        if (by.size() != 2 || faces[by[0]].zone != faces[by[1]].zone || turned[by[0]] || turned[by[1]]) continue;
        Face &one = faces[by[0]], &two = faces[by[1]];
        int k = 0;
        while (pair_of(one.corners[k], one.corners[(k + 1) % 3]) != edge) k++;
        const int a = one.corners[k], b = one.corners[(k + 1) % 3], c = one.corners[(k + 2) % 3];
        const int d = two.corners[0] + two.corners[1] + two.corners[2] - a - b;
        // Worth a turn only when the other diagonal is at least 5 percent shorter, and not when c
        // and d are joined already, as that edge could then have more than two faces.
        if (length(points[c] - points[d]) > 0.95f * length(points[a] - points[b]) || sides.count(pair_of(c, d))) continue;
        const Vec3 out = facing(one);
        if (dot(out, facing(two)) < FLAT || dot(out, unit(across(a, d, c))) < FLAT || dot(out, unit(across(d, b, c))) < FLAT) continue;
        one.corners = {a, d, c}, two.corners = {d, b, c};
        turned[by[0]] = turned[by[1]] = true;
        sides[pair_of(c, d)] = by;
    }

    std::vector<std::vector<int>> around(points.size());
    for (int i = 0; i < int(faces.size()); i++) for (int c : faces[i].corners) around[c].push_back(i);
    for (int p = 0; p < int(points.size()); p++) {
        if (fixed[p] || around[p].empty()) continue;
        const Vec3 before = points[p], out = facing(faces[around[p][0]]);
        const auto flat = [&] { return std::all_of(around[p].begin(), around[p].end(), [&](int i) { return dot(out, facing(faces[i])) > FLAT; }); };
        if (!flat()) continue;
        Vec3 sum;
        for (int i : around[p]) for (int c : faces[i].corners) sum += points[c] - before;      // itself counts nothing, each neighbour twice
        // An inner point's neighbours come twice in the sum, so dividing by 4 per face moves it
        // half way to their mean. Later points see the moves of earlier ones.
        points[p] = settled(form, before + sum / float(4 * around[p].size()), 0.01f);
        // A move that would tilt a face by more than about 14 degrees is taken back.
        if (!flat()) points[p] = before;
    }
}

/*
 * Turns distance fields into triangles and supplies the noise that roughens them. mesh_of samples
 * a field block by block, sets one point into each cell the surface crosses, then links points of
 * neighbouring cells to quads and sums up normals last. slope_of gives onto its direction, and
 * onto draws the points to the surface. A block is judged by its middle alone, so it all rests on
 * fields that are not much too long.
 */
#include "studio/people/field.h"

#include <unordered_map>

float chance(int x, int y, int z) {
    // Unsigned numbers wrap by definition and a float holds 24 bits exactly, so no rounding
    // differs between machines; both 0 and 1 can come out.
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(z) * 2147483647u;
    h = (h ^ (h >> 13)) * 1274126177u;
    return float((h ^ (h >> 16)) & 0xffffff) / float(0xffffff);
}

float noise(Vec3 p) {
    // floor, because a plain cast goes towards 0: -0.3 belongs to cell -1, with 0.7 of the cell
    // behind it.
    const float fx = std::floor(p.x), fy = std::floor(p.y), fz = std::floor(p.z);
    const int x = int(fx), y = int(fy), z = int(fz);
    const auto ease = [](float k) { return k * k * (3 - 2 * k); };
    const float kx = ease(p.x - fx), ky = ease(p.y - fy), kz = ease(p.z - fz);
    const auto layer = [&](int z) {
        return lerp(lerp(chance(x, y, z), chance(x + 1, y, z), kx), lerp(chance(x, y + 1, z), chance(x + 1, y + 1, z), kx), ky);
    };
    return lerp(layer(z), layer(z + 1), kz) * 2 - 1;
}

Vec3 slope_of(const Field& field, Vec3 p, float e) {
    // Four corners of a tetrahedron instead of six neighbours
    const float a = field({p.x + e, p.y - e, p.z - e}), b = field({p.x - e, p.y - e, p.z + e}),
                c = field({p.x - e, p.y + e, p.z - e}), d = field({p.x + e, p.y + e, p.z + e});
    // Two corners lie at +e and two at -e on each axis, hence 4 * e. The field p.x gives 4e / 4e =
    // 1 in x and 0 elsewhere.
    return Vec3{a - b - c + d, -a - b + c + d, -a + b - c + d} / (4 * e);
}

// Each step goes down the slope by distance over steepness: distance 0.01 at slope 2 moves by
// 0.005. No step is longer than half of most, and if the way in all exceeds most, the start comes
// back unchanged.
Vec3 onto(const Field& field, Vec3 p, float most, int steps) {
    const Vec3 start = p;
    for (int i = 0; i < steps; ++i) {
        const Vec3 slope = slope_of(field, p, 0.0005f);
        const float steep = dot(slope, slope);
        // Slope under 0.2: dividing by so little would throw the point far off.
        if (steep < 0.04f) break;
        Vec3 way = slope * (field(p) / steep);
        const float far = length(way);
        if (far > most * 0.5f) way = way * (most * 0.5f / far);
        p -= way;
    }
    return length(p - start) <= most ? p : start;
}

// One point a cell that the surface crosses, drawn onto the surface; a quad around every crossed edge.
Form mesh_of(const Field& field, const Box& inside, float cell) {
    constexpr int N = 8, S = N + 1;    // cells and corners of a block; far blocks are never looked into
    int blocks[3];
    // The grid starts up to 0.413 cells below the box; 0.06 of a block is 0.48 cells and makes up
    // for it on the far side.
    for (int a = 0; a < 3; ++a) blocks[a] = int(std::ceil((&inside.size.x)[a] / (cell * N) + 0.06f));

    Form form;
    std::unordered_map<uint64_t, uint32_t> number;    // by cell
    std::vector<std::pair<uint64_t, uint8_t>> cells;  // with the corners that are inside
    // Twenty bits an axis. The 4 lets a step back from cell 0 stay positive instead of borrowing
    // from the next axis.
    const auto key = [](int x, int y, int z) { return uint64_t(x + 4) | uint64_t(y + 4) << 20 | uint64_t(z + 4) << 40; };

    for (int bz = 0; bz < blocks[2]; ++bz)
        for (int by = 0; by < blocks[1]; ++by)
            for (int bx = 0; bx < blocks[0]; ++bx) {
                // Hems lie at round heights. Corners must not, or it would be a matter of luck on which side they are.
                const Vec3 low = inside.low - Vec3{0.371f, 0.413f, 0.387f} * cell + Vec3{float(bx), float(by), float(bz)} * (cell * N);
                const float half = cell * N / 2;
                // A corner is 1.73 halves from the middle; 2.1 leaves room for distances somewhat
                // too long. Stretch a field further and pieces of surface go missing.
                if (std::abs(field(low + Vec3{half, half, half})) > half * 2.1f) continue;
                float value[S * S * S];
                for (int z = 0; z < S; ++z)
                    for (int y = 0; y < S; ++y)
                        for (int x = 0; x < S; ++x)
                            value[(z * S + y) * S + x] = field(low + Vec3{float(x), float(y), float(z)} * cell);
                for (int z = 0; z < N; ++z)
                    for (int y = 0; y < N; ++y)
                        for (int x = 0; x < N; ++x) {
                            float v[8];
                            uint8_t inner = 0;
                            for (int k = 0; k < 8; ++k) {
                                v[k] = value[((z + (k >> 2 & 1)) * S + y + (k >> 1 & 1)) * S + x + (k & 1)];
                                if (v[k] < 0) inner |= uint8_t(1 << k);
                            }
                            if (inner == 0 || inner == 255) continue;
                            Vec3 sum;
                            int count = 0;
                            for (int a = 0; a < 8; ++a)
                                for (int axis = 0; axis < 3; ++axis) {
                                    const int b = a | 1 << axis;
                                    // b == a is a corner already at the far end, so each edge
                                    // counts once. Different signs also keep the divisor from
                                    // being 0: -1 and 3 cross at -1 / -4 = 0.25.
                                    if (b == a || (v[a] < 0) == (v[b] < 0)) continue;
                                    Vec3 at{float(a & 1), float(a >> 1 & 1), float(a >> 2 & 1)};
                                    (&at.x)[axis] += v[a] / (v[a] - v[b]);
                                    sum += at;
                                    ++count;
                                }
                            const Vec3 middle = low + (Vec3{float(x), float(y), float(z)} + sum / float(count)) * cell;
                            const uint64_t here = key(bx * N + x, by * N + y, bz * N + z);
                            number[here] = uint32_t(form.points.size());
                            cells.push_back({here, inner});
                            form.points.push_back(onto(field, middle, cell * 0.7f, 1));
                        }
            }

    constexpr uint64_t STEP[3] = {1, 1ull << 20, 1ull << 40};
    for (const auto& [here, inner] : cells)
        for (int axis = 0; axis < 3; ++axis) {
            // Only the three edges from corner 0 are looked at; the others belong to neighbours,
            // so no quad comes twice.
            const bool first = inner & 1, second = inner >> (1 << axis) & 1;
            if (first == second) continue;
            const uint64_t u = STEP[(axis + 1) % 3], w = STEP[(axis + 2) % 3];
            const auto b = number.find(here - u), c = number.find(here - u - w), d = number.find(here - w);
            // At the rim of the box neighbours are missing, and the mesh stays open there.
            if (b == number.end() || c == number.end() || d == number.end()) continue;
            uint32_t q[4] = {number[here], b->second, c->second, d->second};
            // As listed, the quad faces along the axis, which is right if the inside comes first;
            // otherwise it is turned over.
            if (!first) std::swap(q[1], q[3]);
            const auto far = [&](int i, int j) { return length(form.points[q[i]] - form.points[q[j]]); };
            if (far(0, 2) < far(1, 3)) form.indices.insert(form.indices.end(), {q[0], q[1], q[2], q[0], q[2], q[3]});
            else form.indices.insert(form.indices.end(), {q[1], q[2], q[3], q[1], q[3], q[0]});
        }

    form.normals.resize(form.points.size());
    for (size_t t = 0; t < form.indices.size(); t += 3) {
        const uint32_t* i = &form.indices[t];
        // Left at its length, twice the area, so that large triangles count more in a normal.
        const Vec3 out = cross(form.points[i[1]] - form.points[i[0]], form.points[i[2]] - form.points[i[0]]);
        for (int k = 0; k < 3; ++k) form.normals[i[k]] += out;
    }
    for (Vec3& normal : form.normals) normal = unit(normal);
    return form;
}

/*
 * Cuts a piece out of a form's surface to carry a picture that follows its bends. Triangles are
 * brought into the space of the mark, where the square is centred on the origin and faces along z;
 * those turned away or outside are dropped, and the rest are trimmed to the box around the square.
 * What remains is lifted a little and gets its picture coordinates straight from x and y.
 */
#include "effects/folded_mark.h"

#include <algorithm>

namespace {

constexpr float REACH = 0.4f;                    // m before and behind the square
// The z of the unit normal: 0.12 lets faces through that are turned up to about 83 degrees away.
constexpr float LEAST = 0.12f;                   // of a face towards it: on steeper ones the picture would only smear
constexpr float OFF = 0.008f;                    // m above the form

struct Corner { Vec3 at, normal; };
using Face = std::vector<Corner>;

// What lies on one side of a plane: where `room` is 0 or more.
template <class Room> Face cut(const Face& face, const Room& room) {
    // Walks round the edges, keeping corners inside and adding a point wherever an edge crosses
    // the plane. A convex face stays convex, which the fan below needs; one wholly outside comes
    // back empty.
    Face rest;
    for (size_t i = 0; i < face.size(); ++i) {
        const Corner &a = face[i], &b = face[(i + 1) % face.size()];
        const float in_a = room(a.at), in_b = room(b.at);
        if (in_a >= 0) rest.push_back(a);
        // With room 0.3 at a and -0.1 at b the crossing lies 0.3 / 0.4 = 0.75 of the way to b. As
        // one side is negative and the other not, the divisor is never 0.
        if ((in_a < 0) != (in_b < 0)) rest.push_back({lerp(a.at, b.at, in_a / (in_a - in_b)), lerp(a.normal, b.normal, in_a / (in_a - in_b))});
    }
    return rest;
}

}  // namespace

std::shared_ptr<Mesh> folded_mark(const Node& form, const Transform& at, float size) {
    const Transform back = inverse(at);
    const float half = size / 2;
    const Vec3 room{half, half, REACH};
    Surface folds;
    for (const Visual* part : form.all<Visual>()) {
        if (!part->mesh || !part->in_sight() || part->name.starts_with("Wheel") || part->name == "Mark") continue;
        const Transform place = back * part->world_place();
        // A cheap test with spheres around both boxes spares distant parts the walk through their
        // triangles.
        if (const Box box = part->mesh->box(); length(place * middle(box)) > length(box.size) / 2 + length(room)) continue;
        for (const Surface& s : part->mesh->surfaces()) {
            for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
                Face face(3);
                for (size_t k = 0; k < 3; ++k) face[k] = {place * s.points[s.indices[i + k]], {}};
                const Vec3 a = face[0].at, b = face[1].at, c = face[2].at;
                // True if the three corners lie beyond the same side, so that the triangle can't
                // touch the box.
                const auto beyond = [&](float Vec3::*axis, float most) { return std::min({a.*axis, b.*axis, c.*axis}) > most || std::max({a.*axis, b.*axis, c.*axis}) < -most; };
                if (beyond(&Vec3::x, half) || beyond(&Vec3::y, half) || beyond(&Vec3::z, REACH) || unit(cross(c - a, b - a)).z < LEAST) continue;
                for (size_t k = 0; k < 3; ++k) face[k].normal = unit(place.basis * s.normals[s.indices[i + k]]);
                // Two sides on three axes: six cuts, each working on what the last one left.
                for (const float side : {1.0f, -1.0f}) {
                    face = cut(face, [&](Vec3 p) { return half - side * p.x; });
                    face = cut(face, [&](Vec3 p) { return half - side * p.y; });
                    face = cut(face, [&](Vec3 p) { return REACH - side * p.z; });
                }
                // A fan around the first corner: five corners give three triangles, fewer than
                // three corners none.
                for (size_t k = 2; k < face.size(); ++k)
                    for (const Corner& corner : {face[0], face[k - 1], face[k]}) {
                        folds.points.push_back(corner.at + corner.normal * OFF);
                        folds.normals.push_back(corner.normal);
                        // The left edge, x = -size / 2, becomes 0 and the right one 1; v runs
                        // downwards, so the top edge is 0.
                        folds.uv.push_back({corner.at.x / size + 0.5f, 0.5f - corner.at.y / size});
                    }
            }
        }
    }
    // The points are still in the space of `at`, so the mesh has to be placed there.
    return folds.points.empty() ? nullptr : std::make_shared<Mesh>(std::vector{std::move(folds)});
}

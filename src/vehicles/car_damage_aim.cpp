/*
 * Finds the first part on a ray's way and how far off it is. The ray is taken into the model's
 * space, or for what belongs to a door into the space of that door when shut, and tested there
 * against boxes and the triangles of panes. ray_part compares distances in which panes and small
 * parts have a head start, then checks the winner against the car's hulls and, if it is a door,
 * against the window in it. window looks at glass alone.
 */
#include "vehicles/car_damage.h"

#include "core/marks.h"
#include "vehicles/car.h"
#include "vehicles/car_art.h"

#include <algorithm>
#include <limits>

// Which part a shot meets.

namespace {

constexpr float MISSED = std::numeric_limits<float>::infinity();
// Distances count in lengths of dir, so these are metres only if dir has length 1.
constexpr float PANE_FIRST = 0.6f, SMALL_FIRST = 0.12f;          // m: a pane counts as so much nearer, and so does what is small

struct Ray { Vec3 from, dir; };

Ray seen_from(const Transform& space, Vec3 from, Vec3 dir) {
    // dir isn't brought back to length 1, so a distance is the same number in each space, and hits
    // on a door and on the body can be compared.
    const Transform inside = inverse(space);
    return {inside * from, inside.basis * dir};
}

// Lengths of the ray up to the box; 0 within it.
float way_to(const Ray& ray, const Box& box) {
    // enters starts at 0, so a box behind the ray is missed. For a box from 2 to 4 and a ray from
    // 0 along x, enters is 2 and leaves is 4; looking the other way they are 0 and -2.
    float enters = 0, leaves = MISSED;
    for (float Vec3::* axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        const float low = box.low.*axis - ray.from.*axis, high = low + box.size.*axis, way = ray.dir.*axis;
        if (std::abs(way) < 1e-9f) {
            if (low > 0 || high < 0) return MISSED;
            continue;
        }
        enters = std::max(enters, std::min(low / way, high / way));
        leaves = std::min(leaves, std::max(low / way, high / way));
    }
    return enters <= leaves ? enters : MISSED;
}

float way_to(const Ray& ray, Vec3 a, Vec3 b, Vec3 c) {
    const Vec3 ab = b - a, ac = c - a, p = cross(ray.dir, ac);
    const float det = dot(ab, p);
    // Only a ray along the triangle's plane is turned away here. det may have either sign, so
    // glass is hit from inside and outside alike.
    if (std::abs(det) < 1e-12f) return MISSED;
    const Vec3 to = ray.from - a, q = cross(to, ab);
    const float u = dot(to, p) / det, v = dot(ray.dir, q) / det, t = dot(ac, q) / det;
    return u < 0 || v < 0 || u + v > 1 || t < 0 ? MISSED : t;
}

Box grown(const Box& box, float by) { return {box.low - Vec3{by, by, by}, box.size + Vec3{by, by, by} * 2}; }

// How a door now stands against how it hangs when it is shut.
Transform opened(const Node& door) {
    if (!door.has_mark(marks::R0)) return {};
    const Transform shut{basis(Vec3{door.rotation.x, door.marked(marks::R0, 0.0f), door.rotation.z}), door.position};
    // Takes a point from its place with the door shut to its place now. Boxes and corners are
    // stored with doors shut, so the ray goes through the inverse of this.
    return door.local_place() * inverse(shut);
}

// What stops a bullet where no part claims it: the boxes that people bump into. One box around the whole car would also
// hold the air above its hood.
const std::vector<Box>& hulls_of(const std::string& kind) {
    static std::map<std::string, std::vector<Box>> known;
    std::vector<Box>& boxes = known[kind];
    if (boxes.empty())
        for (const CarHull& hull : car_hulls(kind)) {
            Box box{hull.at - hull.solid.size * 0.5f, hull.solid.size};
            if (hull.solid.points) {
                box = {hull.solid.points->front(), {}};
                for (const Vec3 corner : *hull.solid.points) box = joined(box, {corner, {}});
            }
            boxes.push_back(box);
        }
    return boxes;
}

// What hangs on a door is where the door is.
Ray seen_from_node(const Car& car, const std::string& name, Vec3 from, Vec3 dir) {
    const Transform model = car.model->world_place();
    const Node* const node = name.starts_with("Door") ? car.model->child(name) : nullptr;
    return seen_from(node && node->has_mark(marks::R0) ? model * opened(*node) : model, from, dir);
}

float way_to(const Car& car, const CarPart::Glass& glass, Vec3 from, Vec3 dir) {
    float least = MISSED;
    if (!car.model->child(glass.node)) return least;         // that door is gone
    const Ray ray = seen_from_node(car, glass.node, from, dir);
    for (size_t i = 0; i + 2 < glass.corners.size(); i += 3) least = std::min(least, way_to(ray, glass.corners[i], glass.corners[i + 1], glass.corners[i + 2]));
    return least;
}

}  // namespace

CarDamage::Met CarDamage::window(Vec3 from, Vec3 dir, float max_d) const {
    Met best{"", max_d};
    for (const CarPart& part : parts)
        for (const CarPart::Glass& glass : part.glass)
            if (const float t = way_to(car, glass, from, dir); t < best.t) best = {part.name, t};
    return best;
}

CarDamage::Met CarDamage::ray_part(Vec3 from, Vec3 dir, float max_d) const {
    if (!car.model) return {};
    const Ray straight = seen_from(car.model->world_place(), from, dir);
    const auto ray_for = [&](const std::string& name) { return seen_from_node(car, name, from, dir); };
    const auto way_to_glass = [&](const CarPart& part) {
        float least = MISSED;
        for (const CarPart::Glass& glass : part.glass) least = std::min(least, way_to(car, glass, from, dir));
        return least;
    };

    const CarPart* best = nullptr;
    float nearest = max_d;
    bool pane = false;
    for (const CarPart& part : parts) {
        // What is gone lets the shot through, but a flat tyre is still there to be hit.
        if (part.st == 3 && part.sort != CarPart::TYRE) continue;
        if (part.sort == CarPart::PANE) {
            // A pane 2.5 m away counts as 1.9 and so wins over a door whose box begins at 2.
            const float t = way_to_glass(part) - PANE_FIRST;
            if (t < nearest) nearest = t, best = &part, pane = true;
            continue;
        }
        const bool sticks_out = part.sort == CarPart::TYRE || part.sort == CarPart::MIRROR;
        const float t = way_to(ray_for(part.nodes.front()), grown(part.ab, sticks_out ? 0.03f : 0)) - (part.sort == CarPart::PANEL ? 0 : SMALL_FIRST);
        if (t < nearest) nearest = t, best = &part, pane = false;
    }

    float hull = MISSED;
    for (const Box& box : hulls_of(car.kind)) hull = std::min(hull, way_to(straight, box));
    // With the hull at 1 m, a panel beyond 1.45 m gives way to "body".
    if (best && !pane && hull < MISSED && nearest > hull + 0.45f) best = nullptr;            // it lies deep inside
    if (pane) nearest += PANE_FIRST;
    // A pane still in place would have won already by its 0.6 m, so what passes the test below is
    // a smashed one. The shot goes through the empty frame, and hit_part answers "gone" for the
    // pane instead of harming the door.
    if (best && !pane && best->name.starts_with("door"))     // its box holds its window, too
        for (const CarPart& part : parts) {
            if (part.sort != CarPart::PANE || part.name.back() != best->name.back()) continue;
            const float t = way_to_glass(part);
            if (t > nearest + 0.25f) continue;
            best = &part, nearest = t;
            break;
        }
    if (best) return {best->name, std::max(nearest, 0.0f)};
    return hull < max_d ? Met{"body", hull} : Met{};
}

/*
 * Gives a street thing its own model, wraps that model in a physics body and removes the body
 * later. _throw_off joins these steps for items, while spawn_debris and detach bring their own
 * mesh or node straight to _debris. There each body gets a dark spot on the ground, a place in
 * _loose and a timer; it goes when too many are about or, after its time, once it is out of sight.
 * _fasten undoes _loosen for things that still stand.
 */
#include "core/constants.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"
#include "effects/pictures.h"

#include "platform/camera.h"
#include "platform/random.h"

#include <algorithm>

// Things that have come loose: they fall, roll, and are cleared away once nobody looks.

namespace {

// Dark on the ground below: in the shade, too, one sees whether a thing lies or flies.
struct Spot : Visual {
    Vec3 extent;                                 // of the thing
    Vec3 last;
    void step(float) override {
        constexpr float HIGH = 1.2f, DARK = 0.9f, BLURS = 0.7f;      // m; at the ground; m
        const Transform thing = parent()->world_place();
        // last starts at NOWHERE, so the spot is laid on the first step; after that a resting
        // thing costs no ray.
        if (length(thing.origin - last) < 0.01f) return;
        last = thing.origin;
        const Hit ground = physics::ray(thing.origin, thing.origin - UP * (HIGH + length(extent) / 2), C::GROUND);
        visible = bool(ground);
        if (!ground) return;
        // Width of the turned box along a direction: 2 by 1 m, turned 45 degrees on the ground,
        // measures about 2.12 m along either level axis.
        const auto reach = [&](Vec3 way) { return std::abs(dot(thing.basis.x, way)) * extent.x + std::abs(dot(thing.basis.y, way)) * extent.y + std::abs(dot(thing.basis.z, way)) * extent.z; };
        // Two axes at right angles cannot both be this steep, so the one chosen keeps a level part
        // to make a direction from.
        const Vec3 x = unit(level(std::abs(thing.basis.x.y) < 0.8f ? thing.basis.x : thing.basis.z)), z = cross(UP, x);
        set_local({scaled(Basis{x, z, UP}, {reach(x) + BLURS, reach(z) + BLURS, 1}), ground.point + UP * 0.02f});
        // A thing 1 m high with its middle 1.1 m up has 0.6 m of air below it, half of HIGH, which
        // gives 0.45.
        opacity = DARK * std::clamp(1 - (thing.origin.y - ground.point.y - reach(UP) / 2) / HIGH, 0.0f, 1.0f);
    }
};

void lay_spot(Body& below, Vec3 extent) {
    static const auto square = Mesh::quad({1, 1});
    static const auto dark = [] {
        auto material = std::make_shared<Material>();
        material->color = {0.02f, 0.015f, 0.03f};
        material->picture = pictures::spot();
        material->unlit = true;
        material->way = Material::BLEND;
        material->priority = -5;
        return material;
    }();
    auto* const spot = below.add<Spot>("Spot");
    spot->free_standing = true;
    spot->extent = extent, spot->last = NOWHERE;
    spot->mesh = square, spot->material = dark;
    spot->shadow = Visual::NONE;
    spot->to = 40, spot->fade = 10;
}

// The outermost points of a thing, seen from its middle. In a box a parasol would lie with its pole in the air.
std::vector<Vec3> outline(const Breakables::Item& item) {
    struct { float far = 0; Vec3 at; } most[27];             // by direction
    const Transform to_own = inverse(item.mxf);
    for (const Breakables::Part& part : item.parts)
        for (const Surface& surface : part.mesh->surfaces())
            for (const Vec3 point : surface.points) {
                const Vec3 at = to_own * (part.at * point) - middle(item.ab);
                // k read in base 3 gives a step of -1, 0 or 1 for each axis; 13 is the zero
                // direction, whose far stays 0 and which is dropped below.
                for (int k = 0; k < 27; ++k)
                    if (const float far = dot(at, {float(k % 3 - 1), float(k / 3 % 3 - 1), float(k / 9 - 1)}); far > most[k].far) most[k] = {far, at};
            }
    std::vector<Vec3> corners;
    for (const auto& [far, at] : most)
        if (far > 0) corners.push_back(at);
    return corners;
}

bool seen(const Body& thing) {
    constexpr float HALF_A_POST = 4, TOO_FAR = 120;          // m
    const Camera* const camera = Camera::current();
    if (!camera) return false;
    const Transform eye = camera->world_place();
    const Vec3 way = thing.position - eye.origin;
    // Up to 4 m behind the eye still counts, since a long thing's end may be in the picture when
    // its middle is not.
    return dot(way, -eye.basis.z) > -HALF_A_POST && length(way) < TOO_FAR;
}

void clear_away(Body* thing) {
    if (!seen(*thing)) return thing->retire();
    thing->after(0.5f, [thing] { clear_away(thing); });
}

}  // namespace

Node* Breakables::_loosen(Item& item) {
    // A thing that clear_view has already paled keeps its model, and _throw_off then throws that
    // same one.
    if (Node* const known = item.loose.get()) return known;
    Node* const model = add(item.kind);
    model->set_world(item.mxf);
    for (const Part& part : item.parts) {
        Visual* const visual = model->add<Visual>(item.kind);
        visual->mesh = part.mesh;
        visual->set_world(part.at);
        if (part.placed) Batcher::hide(part.placed);
    }
    item.loose = model;
    return model;
}

// Only for what still stands: on a thrown thing it would take the model from its body and show the
// batched picture upright again.
void Breakables::_fasten(Item& item) {
    Node* const model = item.loose.get();
    if (!model) return;
    model->retire();
    item.loose = nullptr;
    for (const Part& part : item.parts)
        if (part.placed) Batcher::show(part.placed);
}

Body* Breakables::_throw_off(Item& item, Vec3 velocity, Vec3 spin) {
    Body* const body = _debris(_loosen(item), item.ab, breakable_kind(item.kind).kg, velocity, spin);
    // Replaces the box from _debris; a solid hull takes at least four points, so with fewer the
    // box stays.
    if (auto corners = outline(item); corners.size() > 3) body->all<Shape>().front()->solid = Solid::hull(std::move(corners));
    constexpr float AIR = 0.5f;                  // kg/m³: what is large for its weight, such as a parasol, it soon stops
    body->drag += AIR * item.ab.size.x * item.ab.size.y * item.ab.size.z / body->kg;
    body->gravity = 16;                          // m/s²: seen from a car they would seem to float
    return body;
}

// A body in the middle of the model's box, which then carries the model.
Body* Breakables::_debris(Node* model, const Box& box, float mass, Vec3 velocity, Vec3 spin) {
    const Transform place = model->world_place();
    const Vec3 scale = scale_of(place.basis);
    Body* const body = add<Body>(model->name);
    body->moves = Body::BY_PHYSICS;
    body->layer = C::L_DEBRIS;
    body->mask = C::GROUND | C::L_CAR | C::L_DEBRIS;
    body->kg = mass;
    body->drag = 0.1f, body->spin_drag = 0.4f;
    // The body takes the turn but not the scale of the model, which is why the size of its shape
    // is scaled by hand below.
    body->set_world({basis(quat(place.basis)), place * middle(box)});
    const Vec3 size = box.size * scale;
    body->add_shape("", Solid::box({std::max(size.x, 0.1f), std::max(size.y, 0.1f), std::max(size.z, 0.1f)}));
    body->velocity = velocity;
    body->spin = spin;
    model->move_to(body);
    lay_spot(*body, size);
    _loose.push_back(body);
    while (int(_loose.size()) > MAX_DEBRIS) {
        // clear_away leaves empty handles in _loose, and these count as unseen. The newest is kept
        // out of the search; if all the others are seen, the oldest goes.
        auto oldest = std::find_if(_loose.begin(), _loose.end() - 1, [](const Handle<Body>& one) { return !one.get() || !seen(*one.get()); });
        if (oldest == _loose.end() - 1) oldest = _loose.begin();
        if (Body* const there = oldest->get()) there->retire();
        _loose.erase(oldest);
    }
    body->after(DEBRIS_LIFE, [body] { clear_away(body); });
    return body;
}

Body* Breakables::spawn_debris(std::shared_ptr<Mesh> mesh, Vec3 size, float mass, const Transform& at, Vec3 velocity, Vec3 spin) {
    if (!somewhere(at.origin) || !somewhere(velocity) || !somewhere(spin)) return nullptr;
    Visual* const model = add<Visual>("Debris");
    model->mesh = std::move(mesh);
    model->set_world(at);
    return _debris(model, {size * -0.5f, size}, mass, velocity, spin);
}

Body* Breakables::detach(Node* node, const Box& box, Vec3 velocity, float mass) {
    if (!node || !somewhere(velocity)) return nullptr;
    const bool heavy = mass >= 50;
    const float fastest = heavy ? 7.5f : 14.0f, flat = length(level(velocity));
    // Heavy things are held to 7.5 m/s along the ground, light ones to 14, with the direction
    // kept: 20 m/s at 60 kg becomes 7.5.
    Vec3 way = flat > fastest ? level(velocity) * (fastest / flat) : level(velocity);
    way.y = std::clamp(velocity.y, -1.0f, heavy ? 1.8f : 3.2f);
    Vec3 spin;
    if (length(way) > 0.5f && flat > 0) spin = cross(UP, unit(level(velocity))) * luck.uniform(3, 7);
    return _debris(node, box, mass, way, spin);
}

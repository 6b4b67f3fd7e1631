#include "platform/physics_library.h"

#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <algorithm>

// How bodies moved by code get about: people walk, vehicles slide, and both stop at what is in their way.

namespace physics {
namespace {
constexpr float SKIN = 0.002f;                   // m kept free before everything
constexpr float LEAST_WAY = 1e-5f;               // m: less is no way at all
constexpr float GRAZE = 0.001f;                  // rad: so little into a wall is along it
constexpr int MOST_CASTS = 5;                    // in one move; a corner takes three
constexpr int MOST_SEAMS = 3;                    // in one move; caught more often, it isn't at a seam
constexpr int MOST_PUSHES = 4;                   // out of overlaps
constexpr float MOST_ASIDE = 0.25f;              // m that a vehicle is pushed out of overlaps in one move
constexpr float PRESS = 0.003f;                  // m beyond the skin: so far a stopped form is pressed on, to feel all points
constexpr float DECK = 1.0f;                     // m above and below its place, where a vehicle finds what it stands on
constexpr float CORNER = 0.1f;                   // m before and behind a corner, where the face that it ran into is looked for
constexpr float ASIDE = 0.005f;                  // m off the wall while looking along it
constexpr float EDGE = 0.02f;                    // m from an edge: so far behind it is its face

// Does a face of the form look this way, with the point well inside it?
bool has_face(const btCollisionShape& form, const btTransform& at, Vec3 out, Vec3 point) {
    constexpr float FLAT = 0.9995f;
    const btVector3 local_out = bt(out) * at.getBasis(), local = at.invXform(bt(point));
    if (form.getShapeType() == BOX_SHAPE_PROXYTYPE) {
        const btVector3 room = static_cast<const btBoxShape&>(form).getHalfExtentsWithMargin() - local.absolute();
        const int face = local_out.closestAxis();
        return std::abs(local_out[face]) > FLAT && room[(face + 1) % 3] > EDGE && room[(face + 2) % 3] > EDGE;
    }
    if (form.getShapeType() != CONVEX_HULL_SHAPE_PROXYTYPE) return false;
    bool found = false;
    const btAlignedObjectArray<btFace>& faces = static_cast<const btConvexHullShape&>(form).getConvexPolyhedron()->m_faces;
    for (int i = 0; i < faces.size(); ++i) {
        const btVector3 normal(faces[i].m_plane[0], faces[i].m_plane[1], faces[i].m_plane[2]);
        if (normal.dot(local_out) > FLAT) found = true;
        else if (normal.dot(local) + faces[i].m_plane[3] > -EDGE) return false;
    }
    return found;
}
}

// One body on its way through one move.
class Mover {
public:
    explicit Mover(const Body& body);
    void look_below(Vec3 way);                   // vehicles: what they stand on neither stops nor lifts them

    Hit meet(Vec3 way) const;                    // the first thing in the way of any of its forms
    float go(const Hit& hit, Vec3 way);          // up to it; the share that it went
    void leave_overlaps();
    void touch(const Hit& hit);
    void slide(Vec3 wish, Vec3& velocity);
    void walk(Vec3 wish, Vec3& velocity, const Ground& ground);
    Vec3 arrive();                               // the body follows; metres from where the move began

    btTransform at;
    std::vector<Hit> hits;
    bool on_floor = false;
    float floor_height = 0;

private:
    template <class Call> void _each_form(const Call& call) const;
    bool _climb(const Hit& hit, Vec3 way, float& left, const Ground& ground);
    void _come_down(const Ground& ground);
    bool _carries(const Hit& hit, const Ground& ground) const;
    Vec3 _face_met(const Hit& hit, Vec3 way) const;
    std::vector<Touch> _touches(const btTransform& there) const;

    Entry& _entry;
    Wanted _wanted;
};

namespace {
// The nearest to a wish that runs into none of the planes met: along one of them, along the crease of two, or nowhere.
Vec3 along(Vec3 wish, const std::vector<Vec3>& planes) {
    const float slack = -1e-5f * length(wish);
    Vec3 best;
    const auto consider = [&](Vec3 way) {
        const auto stops = [&](Vec3 plane) { return dot(way, plane) < slack; };
        if (dot(way, wish) > dot(best, wish) && std::none_of(planes.begin(), planes.end(), stops)) best = way;
    };
    consider(wish);
    for (size_t i = 0; i < planes.size() && best == Vec3{}; ++i) consider(wish - planes[i] * dot(wish, planes[i]));
    for (size_t i = 0; i < planes.size() && best == Vec3{}; ++i)
        for (size_t j = 0; j < i; ++j) {
            const Vec3 crease = unit(cross(planes[i], planes[j]));
            consider(crease * dot(wish, crease));
        }
    return best;
}
}

Mover::Mover(const Body& body) : _entry(*Entry::of(body)), _wanted{body.mask, nullptr, &body} {
    world();
    _entry.read();
    at = _entry.place;
}

void Mover::look_below(Vec3 way) {
    if (!_entry.convex) return;
    btVector3 low, high;
    _entry.convex->getAabb(low, high);
    const Vec3 middle = vec(at.getOrigin()), ahead = unit(level(way)), half = vec(high - low) / 2;
    const Vec3 nose = middle + ahead * (std::abs(ahead.x) * half.x + std::abs(ahead.z) * half.z);
    _wanted.drives = true;
    _wanted.below[0] = ray(middle + UP * DECK, middle - UP * DECK, _wanted.mask, {_wanted.self}).shape;
    _wanted.below[1] = ray(nose + UP * DECK, nose - UP * DECK, _wanted.mask, {_wanted.self}).shape;
}

template <class Call> void Mover::_each_form(const Call& call) const {
    const auto convex = [](btCollisionShape* form) -> const btConvexShape& { return static_cast<btConvexShape&>(*form); };
    if (!_entry.convex) return;
    if (!_entry.tree) return call(convex(_entry.convex->getCollisionShape()), _entry.middle);
    for (int i = 0; i < _entry.tree->getNumChildShapes(); ++i)
        call(convex(_entry.tree->getChildShape(i)), _entry.tree->getChildTransform(i));
}

Hit Mover::meet(Vec3 way) const {
    Hit nearest;
    _each_form([&](const btConvexShape& form, const btTransform& beside) {
        if (Hit hit = first_in_way(form, at * beside, way, _wanted, nearest.share)) nearest = std::move(hit);
    });
    return nearest;
}

float Mover::go(const Hit& hit, Vec3 way) {
    float share = 1;
    if (hit) {
        const float size = length(way), steep = std::max(-dot(hit.normal, way) / size, 0.05f);
        share = std::clamp(hit.share - SKIN / steep / size, 0.0f, 1.0f);
    }
    at.getOrigin() += bt(way * share);
    return share;
}

std::vector<Touch> Mover::_touches(const btTransform& there) const {
    std::vector<Touch> all;
    _each_form([&](const btConvexShape& form, const btTransform& beside) {
        for (const Touch& touch : touches(form, there * beside, _wanted)) all.push_back(touch);
    });
    return all;
}

// Vehicles leave sideways and not all at once: whoever jams a car between two houses must not see it leap over them.
void Mover::leave_overlaps() {
    const btVector3 from = at.getOrigin();
    for (int i = 0; i < MOST_PUSHES; ++i) {
        Vec3 out;
        for (const Touch& touch : _touches(at)) {
            if (touch.deep <= SKIN) continue;
            if (_wanted.drives && std::abs(touch.normal.y) > GROUND) continue;
            if (_wanted.drives && _wanted.drives_over(*touch.shape, touch.triangle, touch.normal)) continue;
            out += touch.normal * std::max(touch.deep - SKIN / 2 - dot(out, touch.normal), 0.0f);
        }
        if (out == Vec3{}) return;
        at.getOrigin() += bt(out);
        if (_wanted.drives) at.setOrigin(from + bt(approach({}, level(vec(at.getOrigin() - from)), MOST_ASIDE)));
    }
}

// A box that stops flat against a wall touches it with a whole face. Only pressed a little into it does the library tell all corners.
void Mover::touch(const Hit& hit) {
    Hit& kept = hits.emplace_back(hit);
    const int form = _entry.convex->getCollisionShape()->getShapeType();
    if (form != CAPSULE_SHAPE_PROXYTYPE && form != SPHERE_SHAPE_PROXYTYPE) {
        btTransform pressed = at;
        pressed.getOrigin() -= bt(hit.normal * (SKIN + PRESS));
        for (const Touch& touch : _touches(pressed))
            if (touch.shape == hit.shape) kept.patch.push_back(touch.point);
    }
    if (kept.patch.empty()) kept.patch = {kept.point};
}

void Mover::slide(Vec3 wish, Vec3& velocity) {
    std::vector<Vec3> planes;
    float left = 1;
    for (int cast = 0, seams = 0; cast < MOST_CASTS; ++cast) {
        const Vec3 way = along(wish, planes) * left;
        if (length(way) < LEAST_WAY) break;
        Hit hit = meet(way);
        if (hit && seams < MOST_SEAMS) hit.normal = _face_met(hit, way);
        left *= 1 - go(hit, way);
        if (!hit) break;
        if (dot(hit.normal, way) > -GRAZE * length(way)) {           // caught at a seam of the wall that it slides along
            at.getOrigin() += bt(hit.normal * SKIN);
            ++seams;
            continue;
        }
        touch(hit);
        planes.push_back(hit.normal);
    }
    velocity = along(velocity, planes);
}

// Where a corner meets a corner, any normal between two faces would do, and in a row of houses the one found may belong to
// a wall between two of them: a car that scrapes along the row would stop dead. What counts is the face that its corner runs into.
Vec3 Mover::_face_met(const Hit& hit, Vec3 way) const {
    btTransform there = at;
    there.getOrigin() += bt(way * hit.share);
    bool flat = false;
    _each_form([&](const btConvexShape& form, const btTransform& beside) {
        flat |= has_face(form, there * beside, -hit.normal, hit.point);
    });
    if (flat) return hit.normal;

    const Vec3 ahead = unit(way), aside = unit(hit.normal - ahead * dot(hit.normal, ahead)) * ASIDE;    // not through the cracks
    const std::pair<Vec3, Vec3> looks[] = {{hit.point + aside, ahead}, {hit.point, -hit.normal}};
    for (const auto& [corner, look] : looks)
        if (const Hit face = ray(corner - look * CORNER, corner + look * CORNER, _wanted.mask, {_wanted.self})) return face.normal;
    return hit.normal;
}

void Mover::walk(Vec3 wish, Vec3& velocity, const Ground& ground) {
    const float upright = std::cos(ground.steepest);
    const bool stood = on_floor, rising = velocity.y > 0.01f;
    on_floor = false;

    std::vector<Vec3> planes, walls;             // what stops the step; what also stops the will to walk
    float left = 1;
    for (int cast = 0; cast < MOST_CASTS; ++cast) {
        const Vec3 way = along(wish, planes) * left;
        if (length(way) < LEAST_WAY) break;
        const Hit hit = meet(way);
        const float gone = go(hit, way);
        if (!hit) break;
        left *= 1 - gone;
        const bool carries = hit.normal.y >= upright;
        if (stood && !rising && !carries && _climb(hit, way * (1 - gone), left, ground)) continue;

        touch(hit);
        const bool flattened = !carries && stood && hit.normal.y > 0.01f;      // too steep: nobody is carried up it
        planes.push_back(flattened ? unit(level(hit.normal)) : hit.normal);
        if (!carries) walls.push_back(planes.back());
        else if (!rising) on_floor = true;
    }
    if (stood && !on_floor && !rising) _come_down(ground);

    velocity = along(velocity, walls);
    if (on_floor) {
        velocity.y = 0;
        floor_height = at.getOrigin().y();
    }
}

// A kerb or a step: the same way once more, a little higher, and down onto what is there.
bool Mover::_climb(const Hit& hit, Vec3 way, float& left, const Ground& ground) {
    const Vec3 ahead = level(way);
    if (ground.climb <= 0 || hit.normal.y < -0.1f || way.y > 0.02f || length(ahead) < 1e-4f) return false;

    const btTransform below = at;
    const Vec3 up = UP * ground.climb;
    const float risen = go(meet(up), up) * ground.climb;
    const float gone = go(meet(ahead), ahead);
    const Vec3 down = UP * -(risen + 0.02f);
    const Hit floor = meet(down);
    if (gone > 0.02f && floor && _carries(floor, ground)) {
        go(floor, down);
        if (at.getOrigin().y() > below.getOrigin().y() + 0.001f) {
            touch(floor);
            on_floor = true;
            left *= 1 - gone;
            return true;
        }
    }
    at = below;
    return false;
}

// Down a slope or a kerb the feet stay on the ground.
void Mover::_come_down(const Ground& ground) {
    const Vec3 down = UP * -ground.snap;
    const Hit floor = meet(down);
    if (!floor || !(floor.normal.y >= std::cos(ground.steepest) || _carries(floor, ground))) return;
    go(floor, down);
    touch(floor);                                // so that the game can tell a car's roof from the street
    on_floor = true;
}

// Flat enough to stand on, and no higher above the last floor than a step. An edge counts as the face behind it,
// or a round body would hop at every kerb.
bool Mover::_carries(const Hit& hit, const Ground& ground) const {
    const float upright = std::cos(ground.steepest);
    if (hit.point.y > floor_height + ground.climb + 0.005f) return false;
    if (hit.normal.y >= upright) return true;
    const Vec3 inwards = unit(level(-hit.normal));
    if (hit.normal.y < 0.02f || inwards == Vec3{}) return false;
    const Vec3 behind = hit.point + inwards * EDGE;
    const Hit face = ray(behind + UP * 0.05f, behind - UP * 0.05f, _wanted.mask, {_wanted.self});
    return face && face.normal.y >= upright;
}

Vec3 Mover::arrive() {
    const Vec3 way = vec(at.getOrigin() - _entry.place.getOrigin());
    _entry.shift(way);
    return way;
}

void Entry::shift(Vec3 way) {
    const Node* const parent = body.parent();
    body.position += parent && !body.free_standing ? inverse(parent->world_place().basis) * way : way;
    _stamp = body.place_stamp();
    put(bt(body.world_place()));
}
}

// Outside the scene nothing is in the way and nobody gets anywhere.
Moved Body::walk(Vec3 velocity, float dt, const Ground& ground) {
    Moved moved{velocity};
    if (!_entry || dt <= 0) return moved;
    physics::Mover mover(*this);
    mover.on_floor = _on_floor;
    mover.floor_height = _floor_height;
    mover.leave_overlaps();
    mover.walk(velocity * dt, moved.velocity, ground);
    _floor_height = mover.floor_height;
    _on_floor = moved.on_floor = mover.on_floor;
    moved.real = mover.arrive() / dt;
    moved.hits = std::move(mover.hits);
    return moved;
}

Moved Body::slide(Vec3 velocity, float dt) {
    Moved moved{velocity};
    if (!_entry || dt <= 0) return moved;
    physics::Mover mover(*this);
    mover.look_below(velocity);
    mover.leave_overlaps();
    mover.slide(velocity * dt, moved.velocity);
    moved.real = mover.arrive() / dt;
    moved.hits = std::move(mover.hits);
    return moved;
}

Moved Body::push(Vec3 way) {
    Moved moved{way};
    if (!_entry) return moved;
    physics::Mover mover(*this);
    if (way.y == 0) mover.look_below(way);
    mover.leave_overlaps();
    const Hit hit = mover.meet(way);
    moved.velocity = way * (1 - mover.go(hit, way));
    if (hit) mover.touch(hit);
    moved.real = mover.arrive();
    moved.hits = std::move(mover.hits);
    return moved;
}

bool Body::blocked(const Transform& from, Vec3 way) const {
    if (!_entry) return false;
    physics::Mover mover(*this);
    mover.at = physics::bt(from);
    return bool(mover.meet(way));
}

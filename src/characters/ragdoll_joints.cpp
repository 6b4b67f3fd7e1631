// What the physics' joints let through, corrected after every tick: no knee bends forward, no arm turns round itself.
#include "characters/ragdoll.h"

#include "characters/ragdoll_parts.h"
#include "core/constants.h"

#include "platform/run.h"

#include <algorithm>
#include <utility>

namespace {

float wrapped(float angle) { return angle_between(0, angle); }
float outside(float value, float low, float high) { return value - std::clamp(value, low, high); }

// The share of a turn that goes about an axis.
Quat about(Quat q, Vec3 axis) {
    const float along = dot(Vec3{q.x, q.y, q.z}, axis);
    if (along == 0 && q.w == 0) return {};
    return unit(Quat{axis.x * along, axis.y * along, axis.z * along, q.w});
}

}  // namespace

bool Ragdoll::older_hinges() {
    static const bool asked = run::env_set("T566_OLDHINGE");
    return asked;
}

float Ragdoll::_swing(int part) { return older_hinges() && (part == LEFT_ARM || part == RIGHT_ARM) ? 1.15f : RAG_PARTS[part].swing; }

// It turns about its joint, or each correction would tear the joint open.
void Ragdoll::_set_turn(int part, Quat to) {
    Body& body = *bodies[size_t(part)].get();
    const Vec3 joint = _links[size_t(part)].in_child, stays = body.world_place() * joint;
    const Basis turned = basis(unit(to));
    body.set_local({turned, stays - turned * joint});
}

void Ragdoll::_turn(int part, Quat by) { _set_turn(part, by * quat(bodies[size_t(part)].get()->world_place().basis)); }

void Ragdoll::_limit_hinge(int part) {
    Body &above = *bodies[size_t(RAG_PARTS[part].parent)].get(), &body = *bodies[size_t(part)].get();
    const Link& link = _links[size_t(part)];
    const Quat parent = quat(above.world_place().basis);
    const Vec3 axis = parent * link.axis;
    if (length(axis) < 0.3f) return;

    // It may only turn about its hinge.
    const Quat change = unit(inverse(parent) * quat(body.world_place().basis) * inverse(link.turn)), hinged = about(change, link.axis);
    if (!older_hinges() && 2 * std::acos(std::min(1.0f, std::abs(dot(change, hinged)))) > 0.035f) {
        _set_turn(part, parent * hinged * link.turn);
        body.spin = above.spin + axis * dot(body.spin - above.spin, axis);
    }
    const Vec3 ya = above.world_place().basis.y, yb = body.world_place().basis.y;
    const float too_far = outside(std::atan2(dot(cross(ya, yb), axis), dot(ya, yb)), STRAIGHT, FOLDED);
    if (too_far == 0) return;
    _turn(part, turn_about(axis, -too_far));
    const float onward = dot(body.spin, axis);
    if (onward * too_far > 0) body.spin -= axis * onward;
}

void Ragdoll::_limit_cone(int part) {
    constexpr float UNFOLDS = 0.05f;             // rad in a tick
    Body &above = *bodies[size_t(RAG_PARTS[part].parent)].get(), &body = *bodies[size_t(part)].get();
    Link& link = _links[size_t(part)];
    const Transform a = above.world_place();
    const Quat parent = quat(a.basis);

    const Quat change = unit(inverse(link.turn) * inverse(parent) * quat(body.world_place().basis));
    const float twist = outside(wrapped(2 * std::atan2(change.y, change.w)), -RAG_PARTS[part].twist - 0.05f, RAG_PARTS[part].twist + 0.05f);
    const Vec3 bone = body.world_place().basis.y;
    if (twist != 0) {
        _turn(part, turn_about(bone, -twist));
        body.spin -= bone * dot(body.spin - above.spin, bone);
    }

    // Arms hang from the shoulders and are brought there gently, however they were held when the person fell.
    const bool arm = !older_hinges() && (part == LEFT_ARM || part == RIGHT_ARM);
    Vec3 rest = parent * link.bone;
    if (arm) {
        Vec3 out = body.world_place().origin - a.origin;
        out = out - a.basis.y * dot(out, a.basis.y);
        rest = unit(a.basis.y * -0.88f + (length(out) < 0.01f ? Vec3{} : unit(out) * 0.42f));
    }
    const Vec3 hinge = cross(rest, bone);
    const float swing = std::atan2(length(hinge), dot(rest, bone)), too_far = swing - _swing(part) - link.folded;
    link.folded = std::max(0.0f, link.folded - UNFOLDS);
    if (too_far <= 0.02f || length(hinge) < 0.04f) return;
    const Vec3 axis = unit(hinge);
    if ((part == LEFT_THIGH || part == RIGHT_THIGH) && _sits()) return _lean(part, turn_about(axis, too_far / 2));
    _turn(part, turn_about(axis, -std::min(too_far, arm ? 0.05f : 9.0f)));
    if (const float onward = dot(body.spin, axis); onward > 0) body.spin -= axis * onward;
}

bool Ragdoll::_sits() const {
    const Body *const chest = bodies[CHEST].get(), *const hips = bodies[PELVIS].get();
    return chest && hips && unit(chest->position - hips->position).y > 0.3f && hips->position.y - _floor(hips->position) < 0.8f;
}

// Whoever sits lies down: legs that stretched would lift him to his feet.
void Ragdoll::_lean(int thigh, Quat by) {
    const Vec3 hip = bodies[size_t(thigh)].get()->world_place() * _links[size_t(thigh)].in_child;
    for (int part = PELVIS; part < LEFT_THIGH; ++part)
        if (Body* const body = bodies[size_t(part)].get()) body->set_local({basis(by * quat(body->world_place().basis)), hip + by * (body->position - hip)});
}

// Within that, no leg goes far backwards or through the other.
void Ragdoll::_limit_hip(int part) {
    constexpr float MOST = 0.45f;                // rad
    Body& thigh = *bodies[size_t(part)].get();
    const Basis hips = (bodies[PELVIS].get()->world_place() * bone_off[size_t(_anchors[PELVIS])]).basis;
    const float side = part == LEFT_THIGH ? -1.0f : 1.0f;
    for (const Vec3 way : {unit(hips.z) * -1.0f, unit(hips.x) * side}) {
        const Vec3 bone = thigh.world_place().basis.y, axis = unit(cross(way, bone));
        const float too_far = std::asin(std::clamp(dot(way, bone), -1.0f, 1.0f)) - MOST - _links[size_t(part)].folded;
        if (too_far <= 0) continue;
        _turn(part, turn_about(axis, too_far));
        if (const float onward = dot(thigh.spin, axis); onward < 0) thigh.spin -= axis * onward;
    }
}

// Thrown fast, limbs pull harder than a joint holds, and what hits the ground is pressed into it. So what has come apart is
// put together again, and what has sunk is lifted. The heavier part moves less, and what lies on the ground not down.
void Ragdoll::_hold_together() {
    constexpr float GIVES = 0.015f, SINKS = 0.02f;           // m
    constexpr int MOST = 24;                     // rounds: each moves its neighbours
    bool lies[RAG_COUNT] = {};
    float rests[RAG_COUNT] = {};                 // m: where its middle is when it lies
    for (size_t part = 0; part < RAG_COUNT; ++part)
        if (const Body* const body = bodies[part].get()) rests[part] = _rests_at(*body) - SINKS;
    bool apart = true;
    for (int round = 0; round < MOST && apart; ++round) {
        apart = false;
        for (size_t part = 0; part < RAG_COUNT; ++part) {
            Body* const body = bodies[part].get();
            const float sunk = body ? rests[part] - body->position.y : 0;
            if (sunk <= 0) continue;
            body->position.y += sunk;
            body->velocity.y = std::max(body->velocity.y, 0.0f);
            lies[part] = true;
        }
        for (size_t part = 1; part < RAG_COUNT; ++part) {
            const size_t up = size_t(RAG_PARTS[part].parent);
            Body *const above = bodies[up].get(), *const body = bodies[part].get();
            if (!above || !body) continue;
            const Vec3 gap = above->world_place() * _links[part].in_parent - body->world_place() * _links[part].in_child;
            const float open = length(gap);
            if (open <= GIVES) continue;
            apart |= open > 2 * GIVES;
            const Vec3 back = gap * ((open - GIVES) / open);
            Vec3 own = back * (above->kg / (above->kg + body->kg));
            if (lies[part] && back.y < 0) own.y = 0;
            if (lies[up] && back.y > 0) own.y = back.y;
            body->position += own;
            above->position -= back - own;
        }
    }
}

// A joint that is corrected turns a limb into a wall or a car, and there it would stay: it comes back to the side of what it hangs on.
void Ragdoll::_out_of_walls() {
    for (size_t part = 1; part < RAG_COUNT; ++part) {
        Body *const above = bodies[size_t(RAG_PARTS[part].parent)].get(), *const body = bodies[part].get();
        if (!above || !body) continue;
        const Vec3 joint = body->world_place() * _links[part].in_child, end = body->world_place() * -_links[part].in_child;
        Hit wall = physics::ray(above->position, joint, C::L_WORLD | C::L_CAR);
        if (!wall) wall = physics::ray(joint, end, C::L_WORLD | C::L_CAR);
        if (!wall || std::abs(wall.normal.y) > 0.7f || body->passes(*wall.body)) continue;   // the ground lifts them by itself
        const Vec3 out = unit(level(wall.normal));
        const float deep = dot(out, wall.point - (dot(out, end - joint) < 0 ? end : joint)) + RAG_PARTS[part].radius;
        body->position += out * deep;
        body->velocity -= out * std::min(dot(body->velocity, out), 0.0f);
    }
}

void Ragdoll::_limit_split() {
    constexpr float WIDEST = 1.75f;              // rad between the thighs
    Body *const left = bodies[LEFT_THIGH].get(), *const right = bodies[RIGHT_THIGH].get();
    if (!left || !right) return;
    const Vec3 a = left->world_place().basis.y, b = right->world_place().basis.y, hinge = cross(a, b);
    const float too_wide = std::atan2(length(hinge), dot(a, b)) - WIDEST;
    if (too_wide <= 0 || length(hinge) < 0.04f) return;
    _turn(LEFT_THIGH, turn_about(unit(hinge), too_wide / 2));
    _turn(RIGHT_THIGH, turn_about(unit(hinge), -too_wide / 2));
}

// Whoever is squeezed between a car and a wall comes free, but isn't shot off.
void Ragdoll::_limit_push() {
    constexpr float SHOVE = 4;                   // m/s that it gains in a tick at the most
    float kg = 0;
    Vec3 drift;
    for (const Body* body : alive(bodies)) kg += body->kg, drift += body->velocity * body->kg;
    drift = drift / kg;
    const float pace = length(drift), most = std::exchange(_pace, std::min(pace, _pace + SHOVE)) + SHOVE;
    if (pace > most)
        for (Body* body : alive(bodies)) body->velocity -= drift * (1 - most / pace);
}

// Cars take people's legs from under them, and blasts lift them: they tip over until they lie across the air, roll a little,
// and keep their knees and elbows bent. Each flight is another.
void Ragdoll::_fly() {
    constexpr float FASTEST = 3.5f, ONWARD = 0.3f, LEVELS = 5;           // rad/s that he tips over; once he lies; for each part of the way there
    constexpr float FLAT_SPIN = 1.5f, EAGER = 0.15f, TENSE = 0.5f;       // rad/s; of what is missing, in a tick
    float kg = 0;
    Vec3 middle, drift;
    for (const Body* body : alive(bodies)) kg += body->kg, middle += body->position * body->kg, drift += body->velocity * body->kg;
    middle = middle / kg, drift = drift / kg;

    const auto turns = [&](Vec3 axis) {          // rad/s, of the body as a whole
        float whirl = 0, inertia = 0.01f;
        for (const Body* body : alive(bodies)) {
            const Vec3 off = cross(axis, body->position - middle);
            whirl += body->kg * dot(off, body->velocity - drift);
            inertia += body->kg * dot(off, off);
        }
        return whirl / inertia;
    };
    const auto turn = [&](Vec3 axis, float faster) {
        for (Body* body : alive(bodies)) {
            body->velocity += cross(axis, body->position - middle) * faster;
            body->spin += axis * faster;
        }
    };
    const Body *const chest = bodies[CHEST].get(), *const hips = bodies[PELVIS].get();
    if (!chest || !hips) return;
    const Vec3 spine = unit(chest->position - hips->position), over = cross(UP, spine);
    const Vec3 tips = unit(length(over) > 0.1f ? over : cross(UP, drift));
    const float rate = turns(tips), most = std::clamp(LEVELS * (spine.y - _lies), ONWARD, FASTEST);
    turn(tips, std::clamp(rate, -FASTEST, most) - rate);
    if (!_flies()) return;
    const Vec3 flat = cross(tips, spine);
    const float round = turns(flat);
    turn(flat, std::clamp(round, -FLAT_SPIN, FLAT_SPIN) - round);
    turn(spine, (_rolls - turns(spine)) * EAGER);

    for (const int part : {LEFT_FOREARM, RIGHT_FOREARM, LEFT_SHIN, RIGHT_SHIN}) {
        const Body* const above = bodies[size_t(RAG_PARTS[part].parent)].get();
        Body* const limb = bodies[size_t(part)].get();
        if (!above || !limb) continue;
        const Vec3 axis = quat(above->world_place().basis) * _links[size_t(part)].axis, ya = above->world_place().basis.y, yb = limb->world_place().basis.y;
        const float bent = std::atan2(dot(cross(ya, yb), axis), dot(ya, yb)), wanted = (_links[size_t(part)].bends - bent) * 8;
        limb->spin += axis * ((wanted - dot(limb->spin - above->spin, axis)) * TENSE);
    }
}

// Nobody holds up an arm or a leg once he is down: what stands by itself tips over, and knees bent far give way.
void Ragdoll::_drop_limbs() {
    constexpr float STANDS = 0.3f, BENT = 0.2f;  // how far up it points, 0 to 1; cosine of a knee
    constexpr float DROPS = 6, EAGER = 0.3f;     // rad/s; of what is missing, in a tick
    if (_flies()) return;
    for (int part = LEFT_ARM; part < RAG_COUNT; ++part) {
        const Body* const above = bodies[size_t(RAG_PARTS[part].parent)].get();
        Body* const limb = bodies[size_t(part)].get();
        if (!above || !limb) continue;
        const Vec3 bone = limb->world_place().basis.y, hinge = quat(above->world_place().basis) * _links[size_t(part)].axis;
        const bool hinged = length(hinge) > 0.5f;            // not in shoulders and hips
        const Body* const end = hinged ? nullptr : bodies[size_t(part) + 1].get();
        const bool stands = bone.y > STANDS && !(end && end->world_place().basis.y.y < 0);       // a foot or hand on the ground bears it
        const bool folded = (part == LEFT_SHIN || part == RIGHT_SHIN) && dot(above->world_place().basis.y, bone) < BENT;
        if (!stands && !folded) continue;
        Vec3 over = cross(UP, bone);
        if (hinged) over = hinge * (!folded && dot(over, hinge) > 0.1f ? 1.0f : -1.0f);          // in doubt it straightens
        over = unit(over);
        const float faster = std::max(0.0f, DROPS - dot(limb->spin, over)) * EAGER;
        limb->spin += over * faster;
        limb->velocity += cross(over * faster, limb->position - limb->world_place() * _links[size_t(part)].in_child);
    }
}

/*
 * Turns a struck person into a limp body of capsules and lets the skeleton follow it. start()
 * makes room in the shared list `live` and builds capsules and joints from the pose of that
 * moment; from then on fixed_step() corrects the joints and step() moves the owner below the
 * pelvis and writes the pose. With a blend, _ramp() first holds the capsules to the playing clip
 * and lets them go one by one. It ends in freeze(), which leaves the pose in the skeleton and
 * drops the bodies, or in release(), which gives the skeleton back to its clips. hand_off() reads
 * the lying pose before that and leaves a RagBlend to fade it into the next clip.
 */
#include "characters/ragdoll.h"

#include "characters/humanoid.h"
#include "characters/rag_blend.h"
#include "characters/ragdoll_parts.h"
#include "characters/tb_anim.h"
#include "city/kerbs.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "effects/fx.h"
#include "pose/directions.h"
#include "pose/pose_mod.h"

#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>

std::vector<Handle<Ragdoll>> Ragdoll::live;

namespace {

constexpr float AWASH = 0.14f, WADES = 3.7f;     // m below the surface on which a body floats; part of its speed that it loses there, a second
constexpr float FALLS = 18;                      // m/s², as whoever is knocked down: nobody floats
constexpr float FLIES = 6;                       // m/s: thrown as fast as that, nobody is held by a clip
// A part's share of physics grows from 0 to 1 in RAMP_FADE after its release, and the ramp ends at
// RAMP_LEN. To have left the clip wholly by then it must be released by 0.10 s: (0.25 - 0.10) /
// 0.15 = 1.
constexpr float RAMP_LEN = 0.25f, RAMP_FADE = 0.15f;       // s: until all is limp; in which one part leaves the clip

Vec3 somehow(Vec3 low, Vec3 high) {
    const float x = luck.uniform(low.x, high.x);
    const float y = luck.uniform(low.y, high.y);
    const float z = luck.uniform(low.z, high.z);
    return {x, y, z};
}

// Stands upright along y.
Basis along(Vec3 y) {
    // Crossing with z gives nothing usable when y runs nearly along z, so x steps in there. For y
    // = (0, 1, 0) the result is x = (-1, 0, 0) and z = (0, 0, -1).
    const Vec3 x = unit(std::abs(y.z) < 0.9f ? cross(y, {0, 0, -1}) : cross(y, {1, 0, 0}));
    return {x, y, cross(x, y)};
}

Vec3 capped(Vec3 v, float most) { return length(v) > most ? unit(v) * most : v; }

// A body in the world: its parent stands at the origin.
Transform place_of(const Body& body) { return body.world_place(); }

}  // namespace

Ragdoll::Ragdoll() {
    name = "Ragdoll";
    free_standing = true;
    order = 100;                                 // after people and whoever moves them
}

Ragdoll* Ragdoll::start(Humanoid* body, Node* owner, Vec3 velocity, float spin, bool blend) {
    if (!body || !body->skel || !body->skel->bones || !body->pose || body->ragdoll || !body->in_sight() || !owner || !owner->parent())
        return nullptr;
    // The searches below dereference each handle, so the empty ones have to go first.
    std::erase_if(live, [](const Handle<Ragdoll>& one) { return !one; });
    // Makes room, oldest first: one that rests is frozen; failing that, the oldest that lies, or
    // else the oldest of all, gives way if it is over 2.5 s old or there are twelve. So eight is
    // no hard limit: if none rests and the chosen one is 1 s old, the loop breaks and a ninth
    // joins. Each pass that goes on must shorten `live`, which freeze() does at the end of every
    // way taken here.
    while (live.size() >= MAX_LIVE) {
        const auto first = [](auto which) { return std::find_if(live.begin(), live.end(), [&](const Handle<Ragdoll>& one) { return which(*one.get()); }); };
        const auto rests = first([](const Ragdoll& one) { return one._age > 1 && one._slower(0.2f, 1); });
        const auto lies = first([](const Ragdoll& one) { return !one._flies(); });
        Ragdoll* const oldest = (lies != live.end() ? *lies : live.front()).get();
        if (rests != live.end()) rests->get()->freeze();
        else if (oldest->_age > 2.5f || live.size() >= 12) oldest->_give_way();
        else break;
    }

    auto made = std::make_unique<Ragdoll>();
    made->_hum = body;
    made->_owner = owner;
    made->_skel = body->skel;
    // Beside the owner, not under him: step() moves the owner after the pelvis, and bodies hanging
    // on him would be carried along a second time.
    Ragdoll* const ragdoll = owner->parent()->add(std::move(made));
    ragdoll->_build(velocity, spin);
    body->ragdoll = ragdoll;
    body->pose->active = false;
    // Each part keeps the velocity and spin that _build() gave it until _ramp() lets it go, and is
    // moved by code up to then. Without a ramp the clip stops at once.
    if (blend && length(velocity) < FLIES) {
        ragdoll->_ramp_t = 0;
        for (const Handle<Body>& part : ragdoll->bodies) {
            ragdoll->_ramps.push_back({part.get()->velocity, part.get()->spin, place_of(*part.get()), false});
            part.get()->moves = Body::BY_CODE;
        }
    } else {
        body->tree->active = false;
    }
    if (body->dead) body->drop_held();
    live.push_back(ragdoll);
    return ragdoll;
}

// One capsule goes from bone to bone for each part, then each bone is given to a part, then the
// joints are made. The joints need all the bodies and anchors, so they come last.
void Ragdoll::_build(Vec3 velocity, float spin) {
    const Humanoid& hum = *_hum.get();
    const Skeleton& skel = *_skel.get();
    const Transform at = skel.world_place();
    const float size = length(at.basis.y);

    // A push throws the upper body ahead, and the legs tuck the other way.
    const Vec3 flat = level(velocity);
    // In rad/s: a push of 5 m/s gives 2.5 + 2.25 = 4.75. Below about 1.1 m/s it stays at 3, above
    // about 7.8 m/s at 6.
    const float fold = std::clamp(2.5f + length(flat) * 0.45f, 3.0f, 6.0f);
    // Turning about UP x direction carries what is above the middle along with the push. Without a
    // sideways push there is no direction to take, and he tips about x at 0.6 * 3 = 1.8 rad/s.
    const Vec3 tumble = length(flat) > 0.15f ? cross(UP, unit(flat)) * fold : Vec3{0.6f * fold, 0, 0};

    static const bool loose_arms = run::env_set("T566_OLDDEATH");
    for (int i = 0; i < RAG_COUNT; ++i) {
        const RagPart& part = RAG_PARTS[i];
        const int from = hum.pose->_bone(part.from), to = hum.pose->_bone(part.to);
        // A rig may lack a bone: then the part begins 1 m above the owner's origin, or ends 0.2 m
        // above its own beginning.
        const Vec3 a = from < 0 ? _owner.get()->world_place().origin + UP : hum.pose->_wpos(from), b = to < 0 ? a + UP * 0.2f : hum.pose->_wpos(to);
        const float far = std::max(length(b - a), 0.02f), radius = part.radius * size;
        const bool arm = i >= LEFT_ARM && i <= RIGHT_FOREARM && !loose_arms;

        auto made = std::make_unique<Body>();
        made->name = part.from;
        made->moves = Body::BY_PHYSICS;
        made->layer = C::L_RAGDOLL;
        made->mask = C::SOLID | C::L_RAGDOLL;
        made->kg = part.kg;
        made->friction = 0.9f;
        made->bounce = 0.05f;
        made->gravity = FALLS;
        made->drag = 0.12f;
        made->spin_drag = arm ? 1.8f : 0.75f;
        made->fast = true;
        // The capsule's y runs from the upper bone to the lower one. All the limits on joints read
        // a limb's direction from basis.y, so this must stay so.
        made->set_local({along(unit(b - a)), (a + b) * 0.5f + UP * 0.02f});
        // The height counts the round ends. With a radius of 0.05 m, bones 0.3 m apart give 0.325
        // m; bones 0.02 m apart would give 0.045 m, less than the two ends need, so 0.11 m is
        // taken.
        made->add_shape("Limb", Solid::capsule(radius, std::max(far + 0.5f * radius, 2 * radius + 0.01f)));
        // The scatter is 5% of the pace, counted up to 8 m/s: at 10 m/s a part strays by at most
        // 0.4 m/s along x or z.
        made->velocity = velocity * part.launch + somehow({-1, -0.3f, -1}, {1, 0.5f, 1}) * (std::min(length(velocity), 8.0f) * 0.05f);
        made->spin = somehow({-0.6f, -0.6f, -0.6f}, {0.6f, 0.6f, 0.6f}) * (spin * (arm ? 0.3f : 1.0f));
        if (i <= HEAD) made->spin += tumble;
        if (i == LEFT_THIGH || i == RIGHT_THIGH) made->spin -= tumble * 0.35f;
        bodies.push_back(add(std::move(made)));
        _anchors.push_back(from);
        // The capsules start inside the owner's own bodies and would be pushed out of them.
        for (Body* const own : _owner.get()->all<Body>()) bodies.back().get()->pass_through(own);
    }

    const std::vector<Bone>& bones = *skel.bones;
    // A bone at the upper end of a part belongs to that part, any other to the part of its parent,
    // and a root without one to the pelvis. This reads bone_part of the parent, so parents must
    // stand before their children in the list.
    for (size_t bone = 0; bone < bones.size(); ++bone) {
        const auto own = std::find(_anchors.begin(), _anchors.end(), int(bone));
        const int inherited = bones[bone].parent < 0 ? int(PELVIS) : bone_part[size_t(bones[bone].parent)];
        bone_part.push_back(own != _anchors.end() ? int(own - _anchors.begin()) : inherited);
        // Where the bone is in the space of its capsule. _write_pose() multiplies the other way
        // round, so the skeleton keeps its shape although the capsules only roughly match the
        // bones.
        bone_off.push_back(inverse(place_of(*bodies[size_t(bone_part[bone])].get())) * at * skel.global(int(bone)));
    }

    _links.resize(RAG_COUNT);
    _joints.resize(RAG_COUNT);
    for (int i = 1; i < RAG_COUNT; ++i) _join(i);
    bodies[LEFT_THIGH].get()->pass_through(bodies[RIGHT_THIGH].get());
    _lies = luck.uniform(-0.3f, 0.3f);
    _rolls = luck.uniform(-3, 3);
    for (Link& link : _links) link.bends = luck.uniform(0.3f, 1.3f);
}

// Whoever sits, cowers or lies curled up when he is struck is joined as if he nearly stood, or he would stay folded for ever.
Quat Ragdoll::_unfolds(int part) const {
    constexpr float AS_HE_WAS = 0.5f;            // rad from upright: strides and bows
    const int hips = _anchors[size_t(RAG_PARTS[part].parent)];
    const bool leg = part == LEFT_THIGH || part == RIGHT_THIGH;
    if (hips < 0 || (!leg && part != CHEST && part != HEAD)) return {};
    const Vec3 up = unit((_skel.get()->world_place() * _skel.get()->global(hips)).basis.y), bone = bodies[size_t(part)].get()->world_place().basis.y;
    const Vec3 stands = leg ? -up : up;
    const float too_far = angle(stands, bone) - AS_HE_WAS;
    // The share is chosen so that just AS_HE_WAS is left. A thigh 1.5 rad from standing is 1.0 too
    // far, is turned by 1.0 / 1.5 of the way, and ends at 0.5 rad.
    return too_far > 0 ? slerp({}, shortest_turn(bone, stands), too_far / (too_far + AS_HE_WAS)) : Quat{};
}

// The part is turned to its unfolded place, joined there so that the cone is centred on that, and
// turned back. Hinges get no unfolding and are joined as they are.
void Ragdoll::_join(int part) {
    Body *const a = bodies[size_t(RAG_PARTS[part].parent)].get(), *const b = bodies[size_t(part)].get();
    const int anchor = _anchors[size_t(part)];
    const Vec3 joint = anchor < 0 ? place_of(*b).origin : _hum.get()->pose->_wpos(anchor);
    Link& link = _links[size_t(part)];
    link.in_parent = inverse(place_of(*a)) * joint;
    // _turn() turns a part about in_child, so this has to be set before the first turn below.
    link.in_child = inverse(place_of(*b)) * joint;
    const Quat unfolds = _unfolds(part);
    _turn(part, unfolds);
    const Transform at_a = place_of(*a), at_b = place_of(*b);
    const Vec3 ya = at_a.basis.y, yb = at_b.basis.y;
    const Quat back = inverse(quat(at_a.basis));
    link.turn = unit(back * quat(at_b.basis));
    link.bone = back * yb;
    Joint* const made = add<Joint>("Joint");
    _joints[size_t(part)] = made;
    if (RAG_PARTS[part].swing > 0) {
        const Vec3 second = unit(std::abs(yb.z) < 0.9f ? cross(yb, {0, 0, -1}) : cross(yb, {1, 0, 0}));
        // The angle of the unfolding turn, by which the cone is widened, or the part would be
        // outside its limits as soon as it is turned back. _limit_cone() takes 0.05 rad off it in
        // a tick, so 1 rad is used up after 20. The min keeps acos from a value that rounding put
        // above 1.
        link.folded = 2 * std::acos(std::min(1.0f, std::abs(unfolds.w)));
        made->cone(a, b, {{yb, second, cross(yb, second)}, joint}, std::min(_swing(part) + link.folded, 3.0f), RAG_PARTS[part].twist, 0.4f, 0.9f);
        // bone_off was measured in this position; left unfolded, the limb would jump in the first
        // pose written.
        return _turn(part, inverse(unfolds));
    }

    // Elbows bend to the front, knees to the back.
    Vec3 front = level(_hum.get()->world_place().basis.z);
    front = length(front) < 0.05f ? Vec3{0, 0, -1} : unit(front);
    if (part == LEFT_SHIN || part == RIGHT_SHIN) front = -front;
    // A positive turn about ya x front bends the limb towards the front. If the upper limb itself
    // points within about 11 degrees of it, that axis is poor and the present bend gives one; if
    // the limb is straight too, the parent's x does.
    const Vec3 to_front = older_hinges() ? Vec3{} : front - ya * dot(front, ya);
    Vec3 axis = length(to_front) > 0.2f ? cross(ya, unit(to_front)) : cross(ya, yb);
    if (length(axis) < 0.08f) axis = at_a.basis.x;
    axis = unit(axis);
    const float bent = std::atan2(dot(cross(ya, yb), axis), dot(ya, yb));
    const Vec3 second = unit(ya - axis * dot(ya, axis));
    // The joint counts from the pose in which it is made, the limits from a straight limb. With an
    // elbow already bent by 0.5 rad both limits move down by 0.5.
    made->hinge(a, b, {{axis, second, cross(axis, second)}, joint}, STRAIGHT - bent, FOLDED - bent, 0.4f, 0.7f);
    // Set for hinges only: _drop_limbs() tells them from shoulders and hips by the length of this
    // axis.
    link.axis = back * axis;
}

void Ragdoll::leaving() {
    std::erase_if(live, [&](const Handle<Ragdoll>& one) { return !one || one.get() == this; });
    // By now he may have a newer ragdoll, whose mark must stay.
    if (Humanoid* const hum = _hum.get(); hum && hum->ragdoll == this) hum->ragdoll = nullptr;
}

void Ragdoll::step(float dt) {
    Humanoid* const hum = _hum.get();
    Node* const owner = _owner.get();
    // A frozen one lasts as long as its person; one that still moves also needs the owner, and the
    // person in the scene.
    if (!hum || (!frozen && (!owner || !hum->in_scene()))) return retire();
    if (frozen) return;
    _age += dt;
    if (_ramp_t >= 0) return _ramp(dt);

    // The owner goes where his pelvis goes.
    const Vec3 pelvis = place_of(*bodies[PELVIS].get()).origin, feet{pelvis.x, _ground(pelvis), pelvis.z};
    owner->position = owner->parent() ? inverse(owner->parent()->world_place()) * feet : feet;
    float deep = 0;
    // Measured against the ground below the pelvis. All limbs are raised alike, so no joint opens:
    // at 0.30 m deep they go up 0.28 m and 2 cm stay sunk.
    for (Body* body : alive(bodies)) deep = std::max(deep, feet.y - _lowest(*body));
    if (deep > 0.12f)
        for (Body* body : alive(bodies)) body->position.y += deep - 0.02f;
    _write_pose();
    // After 3.5 s spin no longer counts, only speed; after 8 s nothing does.
    if (_age > 8 || (_age > 3.5f && _slower(0.15f, 1e9f))) freeze();
}

void Ragdoll::fixed_step(float dt) {
    if (frozen) return;
    const auto holds_on = [&](int part) { return _ramp_t >= 0 && !_ramps[size_t(part)].released; };      // to the clip
    for (int part = 1; part < RAG_COUNT; ++part) {
        // A joint is left alone until both its ends are free, since a limb still held by the clip
        // is placed by _ramp().
        if (holds_on(part) || holds_on(RAG_PARTS[part].parent)) continue;
        if (!bodies[size_t(part)] || !bodies[size_t(RAG_PARTS[part].parent)]) continue;
        if (RAG_PARTS[part].swing > 0) _limit_cone(part);
        else _limit_hinge(part);
        if (part == LEFT_THIGH || part == RIGHT_THIGH) _limit_hip(part);
    }
    if (_ramp_t >= 0) return;
    _limit_split();
    _limit_push();
    _fly();
    _drop_limbs();
    // The turns above keep a limb's upper joint closed but move its lower end away from the next
    // limb. So this comes after them, and the walls are checked once the limbs are where they
    // belong.
    _hold_together();
    _out_of_walls();
    for (Body* body : alive(bodies)) {
        if (body->position.y > C::SEA_Y + 0.1f || !_over_water(body->position)) continue;
        // In a tick of 1/60 s this leaves 1 - 3.7 / 60 = 0.94 of the speed. The max keeps a long
        // tick from turning it round.
        const float left = std::max(0.0f, 1 - WADES * dt);
        body->velocity *= left, body->spin *= left;
        // _wet is never cleared, so only the first limb to get wet splashes, once for each
        // ragdoll.
        if (FX* const fx = std::exchange(_wet, true) ? nullptr : above<Game>()->fx) fx->splash(body->position);
    }
}

// Bones from `bone` on are put into `skip` and keep the skeleton's own pose. Other bones of the
// parts that go are fastened to the stump where they are now, which must happen before the bodies
// retire. The stump may be null if it came off earlier.
Body* Ragdoll::cut_off(int bone, int first, int last) {
    const Skeleton& skel = *_skel.get();
    const std::vector<Bone>& bones = *skel.bones;
    const int above = RAG_PARTS[first].parent;
    Body* const stump = bodies[size_t(above)].get();
    for (size_t i = 0; i < bones.size(); ++i) {
        int up = int(i);
        while (up > bone) up = bones[size_t(up)].parent;     // parents stand first
        if (up == bone) {
            skip.insert(int(i));
        } else if (stump && bone_part[i] >= first && bone_part[i] <= last) {
            bone_part[i] = above;
            bone_off[i] = inverse(place_of(*stump)) * skel.world_place() * skel.global(int(i));
        }
    }
    for (int part = first; part <= last; ++part) {
        if (Joint* const joint = _joints[size_t(part)].get()) joint->retire();
        if (Body* const body = bodies[size_t(part)].get()) body->retire();
    }
    return stump;
}

// The clip goes on while one part after another falls out of it.
void Ragdoll::_ramp(float dt) {
    Humanoid& hum = *_hum.get();
    Skeleton& skel = *_skel.get();
    _ramp_t += dt;
    hum.tree->advance(dt * hum.time_k);
    for (int i = 0; i < RAG_COUNT; ++i) {
        Ramp& ramp = _ramps[size_t(i)];
        Body* const body = bodies[size_t(i)].get();
        const int anchor = _anchors[size_t(i)];
        if (ramp.released || !body || anchor < 0) continue;
        // The reverse of _write_pose(): where the capsule has to be for its bone to be where the
        // clip has it.
        Transform wanted = skel.world_place() * skel.global(anchor) * inverse(bone_off[size_t(anchor)]);
        wanted.basis = basis(quat(wanted.basis));
        const float time = std::max(dt, 0.001f);
        const Quat turned = unit(quat(wanted.basis) * inverse(quat(ramp.before.basis)));
        // q and -q are the same turn; the sign of w picks the shorter way. A turn of 0.1 rad
        // within 1/60 s gives a spin of 6 rad/s.
        const Vec3 half = Vec3{turned.x, turned.y, turned.z} * (turned.w < 0 ? -1.0f : 1.0f);
        const Vec3 went = (wanted.origin - ramp.before.origin) / time, spun = unit(half) * (2 * std::asin(std::min(length(half), 1.0f)) / time);
        ramp.before = wanted;
        body->set_local(wanted);
        if (_ramp_t < RAG_PARTS[i].release) continue;
        const Vec3 flat = capped(level(went), 2);
        ramp.released = true;
        body->moves = Body::BY_PHYSICS;
        // The limb goes on as the clip moved it, within bounds, and the blow comes on top. A jerk
        // in the clip thus can't throw it.
        body->velocity = flat + UP * std::clamp(went.y, -3.0f, 1.0f) + ramp.velocity;
        body->spin = capped(spun, 8) + ramp.spin;
    }
    _write_pose();
    if (_ramp_t < RAMP_LEN) return;
    _ramp_t = -1;
    // Parts without an anchor bone are passed over in the loop above and are only let go here.
    for (Body* body : alive(bodies)) body->moves = Body::BY_PHYSICS;
    hum.tree->active = false;
}

void Ragdoll::_write_pose() {
    Skeleton* const skel = _skel.get();
    if (!skel || bodies.empty()) return;         // once it rests, the skeleton has the pose
    const Transform into = inverse(skel->world_place());
    const std::vector<Bone>& bones = *skel->bones;
    // Shared by all ragdolls, so nothing in them may be relied on from one call to the next.
    static std::vector<Transform> clip, globals; // their memory is kept
    clip.clear();
    // Copied before the loop below starts to write into the same skeleton.
    if (_ramp_t >= 0)
        for (size_t bone = 0; bone < bones.size(); ++bone) clip.push_back(skel->global(int(bone)));
    globals.resize(bones.size());
    for (size_t bone = 0; bone < bones.size(); ++bone) {
        const size_t part = size_t(bone_part[bone]);
        const Body* const body = bodies[part].get();
        if (!body || skip.contains(int(bone))) {
            globals[bone] = skel->global(int(bone));
            continue;
        }
        globals[bone] = into * place_of(*body) * bone_off[bone];
        if (!clip.empty()) globals[bone] = blend(clip[bone], globals[bone], std::clamp((_ramp_t - RAG_PARTS[part].release) / RAMP_FADE, 0.0f, 1.0f));
        const Transform local = bones[bone].parent < 0 ? globals[bone] : inverse(globals[size_t(bones[bone].parent)]) * globals[bone];
        skel->set_pose(int(bone), {local.origin, quat(local.basis), skel->pose(int(bone)).scale});
    }
    if (Humanoid* const hum = _hum.get()) hum->pose->keep_in_hand();
}

Vec3 Ragdoll::vel() const { return frozen || bodies.empty() || !bodies[PELVIS] ? Vec3{} : bodies[PELVIS].get()->velocity; }

// The pose has to be written while there are bodies to read it from. Setting _ramp_t to -1 first
// makes _write_pose() follow the bodies alone, with no share of the clip.
void Ragdoll::freeze() {
    if (frozen) return;
    if (Humanoid* const hum = _hum.get(); hum && hum->in_scene()) {
        if (_ramp_t >= 0) hum->tree->active = false;
        _ramp_t = -1;
        _lift_out();
        _write_pose();
    }
    frozen = true;
    std::erase_if(live, [&](const Handle<Ragdoll>& one) { return !one || one.get() == this; });
    // Lists are copied, because moving and retiring nodes changes the ones they come from. Caps on
    // wounds are hung on the ragdoll itself, or they would go with their limb.
    const std::vector<Node*> parts = children();
    for (Node* part : parts) {
        const std::vector<Node*> on_it = part->children();
        for (Node* cap : on_it)
            if (cap->name.starts_with("GoreCap")) cap->move_to(this);
        if (!part->name.starts_with("GoreCap")) part->retire();
    }
    bodies.clear();
}

// This goes by the height of the pelvis alone, so someone still on his feet counts as well.
bool Ragdoll::_flies() const {
    const Body* const hips = frozen || bodies.empty() ? nullptr : bodies[PELVIS].get();
    return hips && hips->position.y - _floor(hips->position) > 0.4f;
}

// Whoever is dead and doesn't lie yet would hang there for ever: he falls by his clip, or sinks from the air into its end.
void Ragdoll::_give_way() {
    constexpr float STANDS = 0.2f;               // s after the blow
    Humanoid* const hum = _hum.get();
    if (!hum || !hum->dead || !_flies()) return freeze();
    if (_age < STANDS) return release();
    hand_off();
    hum->tree->advance(9);
}

void Ragdoll::release() {
    freeze();
    if (Humanoid* const hum = _hum.get()) {
        // Cleared at once and not only in leaving(), so that start() can take him again straight
        // away.
        hum->ragdoll = nullptr;
        hum->skel->rest();
        hum->tree->active = true;
        hum->pose->active = true;
    }
    retire();
}

std::string Ragdoll::hand_off(float blend) {
    Humanoid* const hum = _hum.get();
    if (!hum) return "";
    // All that is read from the lying pose, from here to lay_along, must come before release(),
    // which puts the skeleton back to rest.
    const std::string clip = getup_clip();
    _write_pose();
    Skeleton& skel = *hum->skel;
    const int hips = hum->pose->_bone("Hips");
    auto eased = std::make_unique<RagBlend>();
    for (size_t bone = 0; bone < skel.bones->size(); ++bone) eased->from.push_back(skel.pose(int(bone)).rotation);
    eased->hips_at = skel.world_place() * skel.global(std::max(hips, 0));
    // RagBlend writes the place of the hips as a local one, which is only right for a bone without
    // a parent. Otherwise -1 leaves them to be turned like the rest.
    eased->hips = hips >= 0 && (*skel.bones)[size_t(hips)].parent < 0 ? hips : -1;
    eased->lasts = blend;
    const Vec3 lay = eased->hips_at.origin, lay_along = level(hum->pose->_wpos("Neck") - lay);
    Node* const owner = _owner.get();
    release();

    // The owner turns and moves so that the clip begins where the body lies.
    const StartPose start = clip_t0(*hum, clip);
    if (owner && start.known) {
        const Vec3 clip_along = level(skel.world_place().basis * (start.neck - start.hips));
        if (length(lay_along) > 0.05f && length(clip_along) > 0.05f)
            owner->rotation = {0, owner->rotation.y + yaw_between(clip_along, lay_along), 0};
        // The turn comes first, as it swings the clip's hips about the owner; the world place is
        // read again here to include that. Only the level part is moved, so his height stays.
        owner->position += level(lay - skel.world_place() * start.hips);
    }
    eased->pose = hum->pose;
    skel.add(std::move(eased));
    return clip;
}

// With the left hip towards +x of the right one and the neck towards +y of the hips, this gives
// +z.
Vec3 Ragdoll::front() const {
    const PoseMod& at = *_hum.get()->pose;
    return unit(cross(at._wpos("LeftUpLeg") - at._wpos("RightUpLeg"), at._wpos("Neck") - at._wpos("Hips")));
}

// Takes the first clip that really begins on the same side as he lies on, seen from how the
// skeleton stands now. The names decide only if no clip's start is known or fits.
std::string Ragdoll::getup_clip() const {
    const bool face_up = front().y > 0;
    const Basis turned = _skel.get()->world_place().basis;
    for (const Window& window : GETUP_WIN)
        if (const StartPose start = clip_t0(*_hum.get(), window.clip); start.known && ((turned * start.front).y > 0) == face_up)
            return std::string(window.clip);
    return face_up ? "x_getup_back" : "x_getup_front";
}

// Kept by clip name for the whole run, so everyone gets the values of the first body that had the
// clip. A body without it gets `known` false, and that isn't kept: the next one is asked again.
Ragdoll::StartPose Ragdoll::clip_t0(const Humanoid& body, std::string_view clip) {
    static std::map<std::string, StartPose, std::less<>> known;
    if (const auto found = known.find(clip); found != known.end()) return found->second;
    if (!body.has_clip(clip)) return {};
    const auto window = std::find_if(std::begin(GETUP_WIN), std::end(GETUP_WIN), [&](const Window& one) { return one.clip == clip; });
    const std::vector<Bone>& bones = *body.skel->bones;
    const auto at = [&](const char* bone) {
        return TbAnim::_fk(*body.ap->find(clip)->second, bones, TbAnim::_chain(bones, bone), window == std::end(GETUP_WIN) ? 0 : window->from).origin;
    };
    const Vec3 hips = at("mixamorig_Hips"), neck = at("mixamorig_Neck");
    return known[std::string(clip)] = {hips, neck, cross(at("mixamorig_LeftUpLeg") - at("mixamorig_RightUpLeg"), neck - hips), true};
}

// Without a world a ray looks from 0.5 m above to 2 m below; if it finds nothing, the ground is
// taken to be 1 m down.
float Ragdoll::_ground(Vec3 below) const {
    const Game* const game = above<Game>();
    if (game && game->world) return game->world->ground_base(below.x, below.z);
    const Hit floor = physics::ray(below + UP * 0.5f, below - UP * 2, C::GROUND);
    return floor ? floor.point.y : below.y - 1;
}

float Ragdoll::_floor(Vec3 below) const {
    const float ground = _ground(below) + std::max(0.0f, kerb_height(below.x, below.z) - paving_height(below.x, below.z));
    return _over_water(below) ? std::max(ground, C::SEA_Y - AWASH) : ground;
}

bool Ragdoll::_over_water(Vec3 at) const {
    const Game* const game = above<Game>();
    return game && game->world && game->world->is_water(at.x, at.z);
}

float Ragdoll::_lowest(const Body& body) const {
    const Transform at = place_of(body);
    const Shape* const limb = body.child<Shape>("Limb");
    const float radius = limb->solid.size.x / 2, half = std::max(0.0f, limb->solid.size.y / 2 - radius);
    // A capsule's middle is half * |y.y| + radius above its lowest point. With a radius of 0.05
    // and a height of 0.45 m that is 0.225 m upright and 0.05 m lying flat.
    return at.origin.y - std::abs(at.basis.y.y) * half - radius;
}

// With each end on its own ground: a kerb may be between them.
float Ragdoll::_rests_at(const Body& body) const {
    const Vec3 size = body.child<Shape>("Limb")->solid.size, end = place_of(body).basis.y * std::max(0.0f, (size.y - size.x) / 2);
    // The height of the middle at which neither end is in its floor. A level limb with a radius of
    // 0.05 m, one end over 0 and the other over 0.15 m, rests at 0.20.
    return size.x / 2 + std::max(_floor(body.position + end) - end.y, _floor(body.position - end) + end.y);
}

// Also true when no body is left.
bool Ragdoll::_slower(float speed, float spin) const {
    for (const Body* body : alive(bodies))
        if (length(body->velocity) > speed || length(body->spin) > spin) return false;
    return true;
}

// So that nobody lies in the ground or above it.
void Ragdoll::_lift_out() {
    physics::Without own;
    for (const Body* body : alive(bodies)) own.push_back(body);
    float above_floor = 1e9f;                    // of the limb that touches first
    for (const Body* body : alive(bodies)) {
        const Vec3 at = place_of(*body).origin;
        float floor = _floor(at);
        const Hit hit = physics::ray({at.x, std::max(at.y, floor) + 0.6f, at.z}, {at.x, floor - 0.6f, at.z}, C::GROUND | C::L_PROP, own);
        // A surface steeper than about 53 degrees is no floor to lie on.
        if (hit && hit.normal.y > 0.6f) floor = std::max(hit.point.y, floor);
        above_floor = std::min(above_floor, _lowest(*body) - floor);
    }
    // A gap of 1 to 4 cm is left as it is. Otherwise all limbs move alike until the lowest has 1.5
    // cm: sunk by 0.10 m they rise 0.115, hanging 0.30 m up they come down 0.285.
    if (own.empty() || (above_floor >= 0.01f && above_floor <= 0.04f)) return;
    for (Body* body : alive(bodies)) body->position.y += 0.015f - above_floor;
}

void RagBlend::modify(Skeleton& skeleton, float dt) {
    _gone += dt;
    const float w = 1 - smoothstep(0, lasts, _gone);
    if (w <= 0) return retire();
    for (size_t bone = 0; bone < from.size(); ++bone) {
        BonePose pose = skeleton.pose(int(bone));
        if (int(bone) == hips) {
            // Worked out anew each time from the place in the world, so the hips stay where he lay
            // although hand_off() has turned and moved the owner. The other bones need only their
            // local rotation, which that doesn't touch.
            const Transform lay = inverse(skeleton.world_place()) * hips_at;
            pose.position = lerp(pose.position, lay.origin, w);
            pose.rotation = slerp(pose.rotation, quat(lay.basis), w);
        } else {
            pose.rotation = slerp(pose.rotation, from[bone], w);
        }
        skeleton.set_pose(int(bone), pose);
    }
    if (pose) pose.get()->keep_in_hand();
}

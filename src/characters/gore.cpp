/*
 * Takes heads and limbs off a person whose body is driven by a ragdoll. sever() finds the bone in
 * CUTS, starts the ragdoll if none runs, throws a reduced copy of the body as a physics body and
 * shrinks the same bones on the person. The mark "gore_cut" on the person holds the cut bones, so
 * that none comes off twice and heal() knows what to scale back. Thrown parts wait in `live`,
 * oldest first, where sever() limits their number and tick() their age.
 */
#include "characters/gore.h"

#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "characters/ragdoll_parts.h"
#include "characters/retarget.h"
#include "city/world.h"
#include "core/after.h"
#include "core/constants.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "effects/pictures.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"

#include "platform/assets.h"
#include "platform/geometry.h"
#include "platform/random.h"

#include <algorithm>

int Gore::MAX_LIMBS = 14;
Handle<FX> Gore::fx_node;
std::deque<Gore::Limb> Gore::live;

namespace {

// What may come off, down to where it ends.
constexpr struct Cut {
    std::string_view bone, end;
    float radius, kg, stump;                     // m; m: of the raw end
    int first, last;                             // parts of the ragdoll that go with it
} CUTS[] = {
    {"Head",         "HeadTop_End", 0.11f,  4.5f, 0.062f, HEAD,          HEAD},
    {"LeftArm",      "LeftHand",    0.06f,  3.0f, 0.055f, LEFT_ARM,      LEFT_FOREARM},
    {"LeftForeArm",  "LeftHand",    0.05f,  1.8f, 0.042f, LEFT_FOREARM,  LEFT_FOREARM},
    {"RightArm",     "RightHand",   0.06f,  3.0f, 0.055f, RIGHT_ARM,     RIGHT_FOREARM},
    {"RightForeArm", "RightHand",   0.05f,  1.8f, 0.042f, RIGHT_FOREARM, RIGHT_FOREARM},
    {"LeftUpLeg",    "LeftFoot",    0.085f, 9.0f, 0.085f, LEFT_THIGH,    LEFT_SHIN},
    {"LeftLeg",      "LeftFoot",    0.065f, 4.0f, 0.058f, LEFT_SHIN,     LEFT_SHIN},
    {"RightUpLeg",   "RightFoot",   0.085f, 9.0f, 0.085f, RIGHT_THIGH,   RIGHT_SHIN},
    {"RightLeg",     "RightFoot",   0.065f, 4.0f, 0.058f, RIGHT_SHIN,    RIGHT_SHIN},
};
// Not zero, since part_alone() inverts transforms of this scale and a zero scale has no inverse.
constexpr float GONE = 0.002f;                   // scale of what nobody shall see

using CutBones = std::set<int>;                  // the mark "gore_cut" of a body

const Cut* cut_of(std::string_view bone) {
    const auto found = std::find_if(std::begin(CUTS), std::end(CUTS), [&](const Cut& cut) { return cut.bone == bone; });
    return found == std::end(CUTS) ? nullptr : found;
}

// Climbs from `bone` to the root; `top` counts as below itself, and a climb past the root ends at
// -1 and gives false.
bool below(const std::vector<Bone>& bones, int bone, int top) {
    while (bone >= 0 && bone != top) bone = bones[size_t(bone)].parent;
    return bone >= 0;
}

Vec3 somehow(float low_y) {
    const float x = luck.uniform(-1, 1);
    const float y = luck.uniform(low_y, 1);
    const float z = luck.uniform(-1, 1);
    return {x, y, z};
}

void add_cap(Node& to, Vec3 at, float radius) {
    static const auto FLAT = Mesh::ball(1);
    static const auto RAW = [] {
        auto look = std::make_shared<Material>();
        look->color = {0.32f, 0.015f, 0.02f};
        look->rough = 0.25f;
        look->rim = 0.3f;
        return look;
    }();
    Visual* const cap = to.add<Visual>("GoreCap");
    cap->mesh = FLAT;
    cap->material = RAW;
    cap->shadow = Visual::NONE;
    cap->set_world({scaled(Basis{}, {radius, 0.8f * radius, radius}), at});
}

// Shoes don't come along with an arm.
bool hangs_on(const Mesh& mesh, const std::vector<Bone>& bones, int top) {
    if (!mesh.skin) return true;
    std::vector<uint8_t> goes;
    // Vertices name bones by their place in the skin's own list, so `goes` is indexed by that and
    // not by the skeleton's numbers.
    for (const int bone : mesh.skin->bones) goes.push_back(below(bones, bone, top));
    for (const Surface& surface : mesh.surfaces())
        for (size_t i = 0; i < surface.bones.size(); ++i) {
            const auto& [a, b, c, d] = surface.bones[i];
            const Vec4 w = surface.weights[i];
            // An index without weight doesn't move the vertex and must not count.
            if ((w.x > 0 && goes[a]) || (w.y > 0 && goes[b]) || (w.z > 0 && goes[c]) || (w.w > 0 && goes[d])) return true;
        }
    return false;
}

// The same person, of whom only the part below `top` can be seen.
std::unique_ptr<Node> part_alone(const Humanoid& hum, int top, Vec3 joint) {
    std::unique_ptr<Node> model = copy_of(*hum.model);
    Skeleton* const skel = Retarget::find_skel(model.get());
    if (!skel || !skel->bones) return nullptr;
    const std::vector<Bone>& bones = *skel->bones;
    // A list of its own, because take_out() changes the children during the loop.
    const std::vector<Node*> hung = skel->children();
    for (Node* child : hung)
        if (const auto* const worn = dynamic_cast<Visual*>(child); !worn || !worn->mesh || !hangs_on(*worn->mesh, bones, top)) child->take_out();

    std::vector<Transform> globals(bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
        // All other bones shrink into the joint, so that skin hanging partly on them closes at the
        // cut.
        globals[i] = below(bones, int(i), top) ? hum.skel->global(int(i)) : Transform{scaled(Basis{}, {GONE, GONE, GONE}), joint};
        // Needs parents before children in the list. The parent of `top` has scale 0.002, so `top`
        // itself gets a local scale of about 1 / 0.002 = 500 and comes out in full size.
        const Transform local = bones[i].parent < 0 ? globals[i] : inverse(globals[size_t(bones[i].parent)]) * globals[i];
        skel->set_pose(int(i), {local.origin, quat(local.basis), scale_of(local.basis)});
    }
    return model;
}

Body* fling(Node& beside, std::unique_ptr<Node> model, const Cut& cut, const Transform& model_at, Vec3 a, Vec3 e, Vec3 f, float force) {
    const float far = std::max(length(e - a), 0.05f);
    // y runs along the limb, or UP if it has no length. The second vector of the cross product
    // changes when y is near the z axis, as parallel vectors would give no x.
    const Vec3 y = length(e - a) > 0.001f ? unit(e - a) : UP, x = unit(cross(y, std::abs(y.z) >= 0.9f ? Vec3{1, 0, 0} : Vec3{0, 0, -1}));
    auto made = std::make_unique<Body>();
    made->name = "GoreLimb";
    made->moves = Body::BY_PHYSICS;
    made->layer = C::L_DEBRIS;
    made->mask = C::GROUND | C::L_CAR;
    made->fast = true;
    made->kg = cut.kg * 0.4f;
    made->drag = 0.1f, made->spin_drag = 1.2f, made->friction = 0.9f, made->roll_friction = 0.03f, made->bounce = 0.15f;
    // The length must exceed both round ends: with radius 0.05 and the least `far` of 0.05, 0.10
    // gives way to 0.11.
    made->add_shape("Limb", cut.first == HEAD ? Solid::sphere(0.12f) : Solid::capsule(cut.radius, std::max(far + cut.radius, 2 * cut.radius + 0.01f)));
    made->free_standing = true;
    made->set_local({{x, y, cross(x, y)}, (a + e) * 0.5f});
    // With a force of 6: 6 m/s along f and 2.2 + 1.5 = 3.7 m/s up, before chance adds its share.
    made->velocity = f * force + UP * (2.2f + 0.25f * force) + somehow(0) * 1.5f;
    made->spin = somehow(-1) * (6 + force);
    Body* const limb = beside.add(std::move(made));
    // The copy stands where the person's model stands, so its bones lie just where they were on
    // the person.
    limb->add(std::move(model))->set_world(model_at);
    add_cap(*limb, a, cut.stump);
    return limb;
}

// The person bleeds from there for a second and a half.
void spurt(FX& fx, Body& from, Vec3 at) {
    // Kept in the body's space, so that the wound is found again after the body has moved.
    const Vec3 there = inverse(from.world_place()) * at;
    for (int k = 0; k < 7; ++k)
        AfterT565::run(&fx, 0.12f + 0.22f * float(k), [there, body = Handle<Body>(&from), to = Handle<FX>(&fx)] {
            // The last burst comes after 0.12 + 6 * 0.22 = 1.44 s, when body or effects may be
            // gone.
            if (!body || !to || !body.get()->in_scene()) return;
            Vec3 aside = somehow(0);
            to.get()->impact(body.get()->world_place() * there, unit(UP * 0.8f + level(aside) * 0.5f), true);
        });
}

}  // namespace

std::string Gore::bone_for(const Ped& ped, std::string_view zone, Vec3 at) {
    const Humanoid* const hum = ped.hum;
    if (!hum || !hum->skel || !hum->pose) return "";
    if (zone == "head" || zone == "neck") return "Head";
    const bool arm = zone == "arm";
    if (!arm && zone != "leg" && zone != "pelvis" && zone != "lower") return "";
    const Cut* nearest = nullptr;
    float least = 0;
    for (const Cut& cut : CUTS) {
        // Relies on the order of the ragdoll parts: arms up to RIGHT_FOREARM, legs after it.
        const bool fits = cut.first != HEAD && (cut.first <= RIGHT_FOREARM) == arm;
        if (!fits || hum->pose->_bone(cut.bone) < 0 || hum->pose->_bone(cut.end) < 0) continue;
        const float far = length(closest_on_segment(at, hum->pose->_wpos(cut.bone), hum->pose->_wpos(cut.end)) - at);
        // On a tie the earlier row stays, which within one limb is the longer cut.
        if (!nearest || far < least) nearest = &cut, least = far;
    }
    return nearest ? std::string(nearest->bone) : "";
}

std::string Gore::random_limb() {
    static const std::vector<std::string> LIMBS{"LeftArm", "RightArm", "LeftUpLeg", "RightUpLeg", "LeftForeArm", "RightLeg"};
    return luck.pick(LIMBS);
}

bool Gore::sever(Ped& ped, std::string_view bone, Vec3 dir, float force) {
    const Cut* const cut = cut_of(bone);
    Humanoid* const hum = ped.hum;
    if (!cut || !hum || !hum->tb || !hum->skel || !hum->pose || !hum->in_sight()) return false;
    const int top = hum->pose->_bone(bone);
    CutBones gone = hum->marked("gore_cut", CutBones{});
    // Nothing comes off below a cut: after LeftArm no LeftForeArm, but after LeftForeArm still
    // LeftArm.
    if (top < 0 || std::any_of(gone.begin(), gone.end(), [&](int other) { return below(*hum->skel->bones, top, other); })) return false;

    const Vec3 flat = level(dir), f = length(flat) < 0.05f ? Vec3{0, 0, -1} : unit(flat);
    if (!hum->ragdoll) {
        if (!Ragdoll::start(hum, &ped, unit(flat) * (0.45f * force) + UP * (1 + 0.12f * force))) return false;
        ped.kv = ped.knock = {};
        ped.air_y = ped.air_v = 0;
    }
    if (hum->ragdoll->frozen) return false;

    const int end = hum->pose->_bone(cut->end);
    const Vec3 a = hum->pose->_wpos(top), e = end < 0 ? a - UP * 0.3f : hum->pose->_wpos(end);
    // Copied before the person's own bones shrink below, or the part would be shrunk as well.
    std::unique_ptr<Node> part = part_alone(*hum, top, hum->skel->global(top).origin);
    if (!part) return false;
    live.push_back({fling(*ped.parent(), std::move(part), *cut, hum->model->world_place(), a, e, f, force)});
    // The new part counts too: at a limit of 14 the fifteenth pushes out the oldest.
    while (int(live.size()) > MAX_LIMBS) {
        if (Body* const oldest = live.front().body.get()) oldest->retire();
        live.pop_front();
    }

    Body* const stump = hum->ragdoll->cut_off(top, cut->first, cut->last);
    // Only the topmost bone is scaled; those below inherit it.
    BonePose shrunk = hum->skel->pose(top);
    shrunk.scale = {GONE, GONE, GONE};
    hum->skel->set_pose(top, shrunk);
    gone.insert(top);
    hum->mark("gore_cut", gone);
    if (stump) add_cap(*stump, a, 1.05f * cut->stump);

    if (FX* const fx = fx_node.get()) {
        for (int k = 0; k < 3; ++k) fx->impact(a, unit(UP * 0.6f - dir), true);
        fx->impact(a, unit(dir), true);
        if (stump) spurt(*fx, *stump, a);
        for (int k = 0; k < 3; ++k) {
            Vec3 at = a + level(somehow(0)) * 0.6f + f * (0.5f * float(k));
            at.y = ped.world ? ped.world->ground_base(at.x, at.z) : a.y - 1;
            _pool(*fx, at, luck.uniform(0.5f, 1.1f));
        }
    }
    if (Sfx::I) Sfx::I->play("gore", a, 2, 0.08f, 4);
    return true;
}

void Gore::heal(Humanoid* body) {
    if (!body || !body->has_mark("gore_cut")) return;
    for (const int bone : body->marked("gore_cut", CutBones{})) {
        BonePose whole = body->skel->pose(bone);
        // Sets 1 and not a remembered scale, so the bones must have had 1 before the cut.
        whole.scale = {1, 1, 1};
        body->skel->set_pose(bone, whole);
    }
    body->unmark("gore_cut");
}

void Gore::tick(float dt) {
    for (Limb& limb : live) limb.age += dt;
    // The front is the oldest, so the loop may stop at the first that stays. A body lost from the
    // middle keeps its entry until it gets to the front.
    while (!live.empty() && (!live.front().body || live.front().age > LIFE)) {
        if (Body* const old = live.front().body.get()) old->retire();
        live.pop_front();
    }
}

void Gore::_pool(FX& fx, Vec3 at, float size) { fx._decal(at + UP * 0.02f, UP, pictures::blood(), size); }

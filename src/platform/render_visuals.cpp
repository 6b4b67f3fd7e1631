// Where everything that can be seen is. Visuals report nothing: this looks at them once a frame.
#include "platform/render.h"

#include "platform/frame.h"
#include "platform/skeleton.h"
#include "platform/window.h"

#include <algorithm>
#include <cstring>

using namespace render;

// ---- who is in the scene

struct VisualList {
    // Each visual keeps its index here in `_listed`, so leaving needs no search. Order is not
    // kept, and joining or leaving may invalidate references to a Seen.
    static inline std::vector<Seen> all;

    static void join(Visual* visual) {
        visual->_listed = int(all.size());
        all.push_back({visual});
    }
    static void leave(Visual* visual) {
        if (visual->_listed < 0) return;
        std::swap(all[size_t(visual->_listed)], all.back());
        // The last entry has taken the free place and must learn its new index: when A leaves A B
        // C, C gets 0. This comes before the -1 below, because a visual that is itself last would
        // otherwise keep an index.
        all[size_t(visual->_listed)].visual->_listed = visual->_listed;
        visual->_listed = -1;
        all.pop_back();
    }
};

void Visual::_enlist() {
    Node::_enlist();
    if (run::draws()) VisualList::join(this);
}

void Visual::_delist() {
    // Called in blind runs too, where nothing joined; leave then relies on a negative `_listed`.
    VisualList::leave(this);
    Node::_delist();
}

// The visual's one material wins, then its own for this surface, then the mesh's, then a plain one
// that all visuals share. A null entry falls through to the next choice, and a negative surface
// becomes a huge index and ends at plain.
std::shared_ptr<Material> Visual::in_effect(int surface) const {
    static const auto plain = std::make_shared<Material>();
    if (material) return material;
    if (size_t(surface) < materials.size() && materials[size_t(surface)]) return materials[size_t(surface)];
    if (mesh && size_t(surface) < mesh->surfaces().size())
        if (const auto& own = mesh->surfaces()[size_t(surface)].material) return own;
    return plain;
}

// ---- bones of all bodies in one list

namespace {
// 1024 is no multiple of three, so a bone can run over the end of a row: bone 341 starts at texel
// 1023 and goes on in the next row.
constexpr int BONES_WIDE = 1024;                       // texels of the picture that holds them, three a bone

std::vector<Vec4> bone_rows;
// A body reaches as far as its bones do, which a ragdoll may have carried away from its node.
struct BonesOfBody {
    Vec3 middle;                                 // in the world
    float radius = 0;
    int first = -1;                              // in the list; -1: nobody has asked for them yet
};
// The keys are bare addresses, good for one look only: look_at_visuals empties the map before
// each.
std::map<std::pair<const Skeleton*, const Skin*>, BonesOfBody> bodies;       // all that a body wears shares them

BonesOfBody& bones_of(const Skeleton& skeleton, const Skin& skin) {
    const auto [body, is_new] = bodies.try_emplace({&skeleton, &skin});
    if (!is_new || skin.bones.empty()) return body->second;
    Vec3 low = NOWHERE, high = -NOWHERE;
    for (int bone : skin.bones) {
        const Vec3 at = skeleton.global(bone).origin;
        low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
    }
    const Transform world = skeleton.world_place();
    body->second.middle = world * ((low + high) * 0.5f);
    // Half the diagonal of the box around the bones, so a box of 0.6 by 1.8 by 0.4 m gives about
    // 0.97 + 0.3. The scale along y stands for all three axes.
    body->second.radius = length(high - low) / 2 * scale_of(world.basis).y + 0.3f;       // flesh around the outermost bones
    return body->second;
}

int lay_out_bones(const Skeleton& skeleton, const Skin& skin) {
    // A reference into the map, so setting it below lets the next visual with the same skeleton
    // and skin reuse these rows.
    int& first = bones_of(skeleton, skin).first;
    if (first >= 0) return first;
    first = int(bone_rows.size() / 3);
    for (size_t k = 0; k < skin.bones.size(); ++k) {
        // Relative to the skeleton, not the world; the skeleton's own place travels in `placed`.
        const Transform t = skeleton.global(skin.bones[k]) * skin.to_bone[k];
        const auto& [x, y, z] = t.basis;
        bone_rows.insert(bone_rows.end(), {{x.x, y.x, z.x, t.origin.x}, {x.y, y.y, z.y, t.origin.y}, {x.z, y.z, z.z, t.origin.z}});
    }
    return first;
}

}

void render::send_bones() {
    if (bone_rows.empty()) return;
    static GLuint picture = 0;
    static int rows_there = 0;
    const int rows = int(bone_rows.size() + BONES_WIDE - 1) / BONES_WIDE;
    // Fills up the last row, since whole rows are uploaded: 1500 texels become 2048. No bones may
    // be laid out after this until the list is cleared, as its size no longer counts bones.
    bone_rows.resize(size_t(rows) * BONES_WIDE);
    if (rows > rows_there) {
        if (picture) glDeleteTextures(1, &picture);
        glGenTextures(1, &picture);
        glBindTexture(GL_TEXTURE_2D, picture);
        // This storage cannot grow, so a larger picture replaces it, with room to spare: 300 rows
        // make 600. The new one must then be shared again.
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA32F, BONES_WIDE, rows_there = std::max(rows * 2, 256));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        share(BONES, GL_TEXTURE_2D, picture);
    }
    glBindTexture(GL_TEXTURE_2D, picture);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, BONES_WIDE, rows, GL_RGBA, GL_FLOAT, bone_rows.data());
}

namespace {

// ---- places

Copy placed(const Transform& t, Color tint) {
    const auto& [x, y, z] = t.basis;
    return {{x.x, y.x, z.x, t.origin.x}, {x.y, y.y, z.y, t.origin.y}, {x.z, y.z, z.z, t.origin.z}, tint};
}

template <class T> bool same(const std::vector<T>& a, const std::vector<T>& b) {
    // Compares bytes, so 0 and -0 differ, which costs no more than a needless measuring.
    return a.size() == b.size() && (a.empty() || std::memcmp(a.data(), b.data(), a.size() * sizeof(T)) == 0);
}

// Expects a mesh, and `copies` and `tints` already brought up to date by look_at. Without copies
// the mesh stands once at the node's own place; copies beyond the end of the tints keep the
// default colour.
void measure(Seen& s, const Transform& world) {
    ++s.changes;
    const Visual& v = *s.visual;
    const Box own = v.mesh->box();
    s.placed.clear();
    if (s.copies.empty()) s.placed.push_back(placed(world, {}));
    Box whole = s.copies.empty() ? world * own : Box{};
    for (size_t k = 0; k < s.copies.size(); ++k) {
        const Transform place = world * s.copies[k];
        Color tint;
        if (k < s.tints.size()) {
            const Vec3 light = light_of(s.tints[k]);
            tint = {light.x, light.y, light.z, s.tints[k].a};
        }
        s.placed.push_back(placed(place, tint));
        whole = k ? joined(whole, place * own) : place * own;
    }
    s.middle = middle(whole);
    s.radius = length(whole.size) / 2;
}

void look_at(Seen& s, Vec3 eye, float far, bool look_closer) {
    const Visual& v = *s.visual;
    s.beyond = 0;
    s.shown = v.visible && v.mesh && v.opacity > 0.003f && v.in_sight();
    if (!s.shown) return;

    const Skeleton* skeleton = v.mesh->skin ? v.skeleton.get() : nullptr;
    if (skeleton && skeleton->waits()) return void(s.shown = false);
    const Node& carrier = skeleton ? static_cast<const Node&>(*skeleton) : v;
    const uint32_t stamp = carrier.place_stamp();
    const bool moved = stamp != s.stamp || v.mesh.get() != s.mesh;
    // With an earlier stamp, a move or a new mesh gives 0 and rest counts one up. An earlier stamp
    // of 0 gives 1000, well above the 8 that look_at_visuals asks for before it skips.
    s.rested = moved && s.stamp ? 0 : s.stamp ? s.rested + 1 : 1000;      // what has just come has stood there for long
    s.stamp = stamp;
    s.mesh = v.mesh.get();

    if (skeleton) {
        const BonesOfBody& body = bones_of(*skeleton, *v.mesh->skin);
        s.placed.assign(1, placed(skeleton->world_place(), {}));
        s.middle = body.middle, s.radius = body.radius;
    } else {
        const size_t count = v.shown_copies < 0 ? v.copies.size() : std::min(v.copies.size(), size_t(v.shown_copies));
        // A different count settles it at once, which also keeps the comparison below within both
        // lists.
        bool changed = moved || count != s.copies.size() || v.shown_copies == 0;
        // Copies are many and seldom change: those out of sight are compared now and then.
        if (!changed && count && look_closer)
            changed = std::memcmp(v.copies.data(), s.copies.data(), count * sizeof(Transform)) != 0 || !same(v.tints, s.tints);
        if (changed) {
            s.copies.assign(v.copies.begin(), v.copies.begin() + long(count));
            s.tints = v.tints;
            measure(s, v.world_place());
        }
        // measure places the mesh once when it gets no copies, so a visual whose copies are all
        // held back has to be hidden here.
        if (!v.copies.empty() && count == 0) return void(s.shown = false);
    }

    // Whole between `from` and `to`, and beyond each of them a stretch in which two forms of one thing change over.
    const float away = length(s.middle - eye);
    // With `to` 100 and `fade` 10, a thing 104 m away is 0.4 gone and has alpha 0.6, while its
    // partner with `from` 100 has 0.4. Without a fade it switches at the limit.
    const auto beyond = [&](float limit) { return v.fade > 0 ? std::clamp((away - limit) / v.fade, 0.0f, 1.0f) : away > limit ? 1.0f : 0.0f; };
    const float coming = v.from > 0 ? beyond(v.from) : 1, going = v.to > 0 ? beyond(v.to) : 0;
    s.alpha = std::min(coming, 1 - going) * v.opacity;
    const float too_far = away - s.radius - v.grow - far;
    s.shown = s.alpha >= 0.003f && too_far <= 0;
    // Metres the eye must travel at least before this can show: with `to` 100, `fade` 10 and the
    // eye 150 m away, 40.
    if (!s.shown) s.beyond = std::max({v.from - away, v.to > 0 ? away - v.to - v.fade : 0, too_far});
}
}

void render::pose_bodies(const View& view) {
    constexpr float DROP = 4;                    // m from somebody's middle down to the ground that he shades
    const Light* const sun = suns().first;
    const Vec3 towards = sun && sun->shadow ? unit(sun->world_place().basis.z) : UP;
    // Stretched until it drops 4 m: a sun towards (0.6, 0.8, 0) gives (-3, -4, 0). The floor of
    // 0.06 keeps a low sun from throwing the shadow endlessly far.
    const Vec3 shadow_falls = towards * (-DROP / std::max(towards.y, 0.06f));
    const bool mirrored = streets_mirror();
    frame::show_poses([&](Vec3 middle, float reach) {
        if (mirrored && view.meets({middle.x, -middle.y, middle.z}, reach)) return true;
        const Vec3 shadow = middle + shadow_falls;
        // Body and shadow count as one swept sphere, and both ends must be hidden before the pose
        // is dropped.
        return view.meets(middle, shadow, reach) && !(is_hidden(middle, reach / 2) && is_hidden(shadow, reach / 2));
    });
}

const std::vector<Seen>& render::look_at_visuals(Vec3 eye, float far) {
    static unsigned turn = 0;
    ++turn;
    static Vec3 last;
    const float gone = length(eye - std::exchange(last, eye));
    // Both go together, because `first` in a body is an index into these rows.
    bone_rows.clear();
    bodies.clear();
    for (size_t k = 0; k < VisualList::all.size(); ++k) {
        Seen& s = VisualList::all[k];
        // The eye can have come nearer by no more than it moved, so what remains above 0 is still
        // out of reach.
        s.beyond -= gone;
        // A skipped entry keeps `shown` false, as look_at leaves `beyond` above 0 only for what it
        // hides. One frame in eight looks anyway, in case the thing itself has changed.
        if (s.beyond > 0 && s.rested > 8 && (k + turn) % 8) continue;     // two in three things: at rest, and out of their distances
        const float away = length(s.middle - eye) - s.radius;
        // Copies within 50 m are compared each frame, those within 150 m every fourth, the rest
        // every sixteenth; adding k spreads the work over the frames.
        look_at(s, eye, far, (k + turn) % (away < 50 ? 1 : away < 150 ? 4 : 16) == 0);
        if (!s.shown) continue;
        const Skeleton* skeleton = s.mesh->skin ? s.visual->skeleton.get() : nullptr;
        // Only shown bodies get rows, and send_bones must wait until this loop is through.
        s.first_bone = skeleton ? lay_out_bones(*skeleton, *s.mesh->skin) : -1;
    }
    return VisualList::all;
}

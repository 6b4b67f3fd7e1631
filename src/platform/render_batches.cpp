// What is seen from somewhere, gathered into few draws: equal meshes with equal materials are one.
#include "platform/render.h"

#include "platform/counters.h"
#include "platform/frame.h"
#include "platform/of_scene.h"
#include "platform/view.h"
#include "platform/skeleton.h"
#include "platform/window.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <memory>
#include <tuple>

using namespace render;

namespace {
constexpr int LONG_AT_REST = 20;                 // frames
constexpr float LEAST_PIXELS = 1.3f;             // what is smaller is left out
constexpr float SMALL = 3;                       // m: the ball around it says well enough where it is
constexpr float NO_SHADOW = 0.15f;               // m around their middle: phones and cups
constexpr float WIDE = 20;                       // m around its middle: worth a closer look at whether it is in sight
constexpr float PIXELS_A_TRIANGLE = 12;          // of the square around a thing; where they would be smaller, a plainer form is taken

size_t mixed(size_t a, size_t b) { return (a ^ (b + 0x9e3779b97f4a7c15ull + (a << 6) + (a >> 2))) * 0xff51afd7ed558ccdull; }

const Material* worn(const Visual& v, int surface) {
    if (v.material) return v.material.get();
    if (size_t(surface) < v.materials.size() && v.materials[size_t(surface)]) return v.materials[size_t(surface)].get();
    if (const auto& own = v.mesh->surfaces()[size_t(surface)].material) return own.get();
    static const Material plain;
    return &plain;
}

// How many triangles a mesh has in each of its forms. All its surfaces change together: they are made to fit each other.
struct Forms {
    std::array<int, 8> triangles{};
    int count = 0;

    explicit Forms(const std::vector<Part>& parts) {
        for (const Part& part : parts) count = std::max(count, std::min(int(part.levels.size()), int(triangles.size())));
        for (const Part& part : parts)
            for (int form = 0; form < count; ++form) triangles[size_t(form)] += part.levels[std::min(size_t(form), part.levels.size() - 1)].count / 3;
    }
    int plainest(float wanted) const {           // that still has so many triangles
        for (int form = count - 1; form > 0; --form)
            if (float(triangles[size_t(form)]) >= wanted) return form;
        return 0;
    }
};

// Each form of a mesh is a draw for each of its parts. Few copies are drawn in the next finer form that is in use anyhow, where
// that takes less than a draw. Counted for the next picture.
void join_forms(InUse& mesh) {
    constexpr int A_DRAW = 150;                  // triangles that take a driver as long
    const int most = int(mesh.copies.size());
    for (int k = 0; k < most; ++k) mesh.drawn_as[size_t(k)] = k;
    for (int form = most - 1; form > 0; --form) {
        int finer = form - 1;
        while (finer >= 0 && !mesh.copies[size_t(finer)]) --finer;
        if (finer < 0 || !mesh.copies[size_t(form)]) continue;
        if ((mesh.triangles[size_t(finer)] - mesh.triangles[size_t(form)]) * mesh.copies[size_t(form)] > A_DRAW * mesh.parts) continue;
        for (int k = form; k < most; ++k)
            if (mesh.drawn_as[size_t(k)] == form) mesh.drawn_as[size_t(k)] = finer;
        mesh.copies[size_t(finer)] += mesh.copies[size_t(form)];
    }
    mesh.copies.fill(0);
}

// A file holds no empty list, so one triangle stands for a surface that the plainer form does without.
bool nothing_left(const Part& part, int level) { return part.levels[size_t(level)].count <= (level > 0 ? 3 : 0); }

bool see_through(const Material& m) { return m.way >= Material::BLEND; }
bool cut_away(const Material& m) { return m.way == Material::CUT && m.color.a < m.cut_at && m.soft_cut <= 0 && !m.shader; }       // the panes of a burnt car

// For shadows only the form counts, unless the material cuts it out or moves it.
const Material* for_shadow(const Material& m) {
    static const Material plain;
    static const Material both = [] { Material m; m.both_sides = true; return m; }();
    if (m.way == Material::CUT || !stands_still(m)) return &m;
    return m.both_sides ? &both : &plain;
}

// Things of one colour differ in little else, and so do shirts of one cut. So their colour goes with each copy, and a street full
// of cars and people is drawn with a few materials: to change one costs a driver more than the triangles of a door handle.
struct Plain {
    std::array<float, 9> numbers;
    std::array<bool, 5> flags;
    std::array<const Texture*, 6> pictures;
    Material::From from, detail_from;
    std::array<float, 3> detail_scale;
    bool operator<(const Plain& other) const {
        const auto all = [](const Plain& p) { return std::tie(p.numbers, p.flags, p.pictures, p.from, p.detail_from, p.detail_scale); };
        return all(*this) < all(other);
    }
};

bool has_pictures(const Material& m) { return m.picture || m.normals || m.rough_map || m.metal_map || m.glow_map || m.detail; }

bool is_plain(const Material& m, bool body) {    // bodies wear the same pictures as long as the game runs
    const bool glows = (m.glow.r > 0 || m.glow.g > 0 || m.glow.b > 0) && m.glow_energy > 0;
    const bool alike = !has_pictures(m) || (body && m.uv_scale == Vec3{1, 1, 1} && m.uv_shift == Vec3{});
    return !m.shader && alike && !glows && m.way == Material::SOLID && m.clings <= 0 && m.tests_depth && m.writes_depth == Material::IF_SOLID;
}

const Material* without_color(const Material& m) {
    static OfScene<std::map<Plain, std::unique_ptr<Material>>> all;       // a few dozen
    const bool dull = !has_pictures(m) && m.rough >= (gl::software() ? 0.45f : 0.62f) && m.metal <= (gl::software() ? 0.3f : 0.02f) && m.coat <= 0;
    const Plain look{{dull ? 1 : m.rough, dull ? 0 : m.metal, dull ? 0.5f : m.shine, m.coat, m.coat_rough, m.rim, m.rim_tint, m.skin, has_pictures(m) ? m.bumps : 1},
                     {m.vertex_colors, m.wraps_light, m.unlit, m.both_sides, m.fogged},
                     {m.picture.get(), m.normals.get(), m.rough_map.get(), m.metal_map.get(), m.glow_map.get(), m.detail.get()}, m.from, m.detail_from,
                     {m.detail_scale.x, m.detail_scale.y, m.detail_scale.z}};
    std::unique_ptr<Material>& known = all[look];
    if (!known) {
        known = std::make_unique<Material>(m);
        const auto& n = look.numbers;
        known->rough = n[0], known->metal = n[1], known->shine = n[2];
        known->color = {}, known->next = nullptr;
    }
    return known.get();
}

// One visual's part in a picture.
class Adding {
public:
    Adding(Gathered& into, const View& view, Purpose purpose, Suns suns) : _into(into), _view(view), _purpose(purpose), _suns(suns) {}

    void add(const Seen& s) {
        const Visual& v = *s.visual;
        if (v.mesh->surfaces().empty()) return;  // the plain form of a small thing may have nothing left
        const bool shades = to_shade(_purpose);
        if (shades ? v.shadow == Visual::NONE : v.shadow == Visual::ONLY) return;
        _still = is_still(s);
        if (_purpose >= TO_SHADE_STILL && !_still) return;           // it would leave its shadow behind
        if (v.grow < 10000 && !_view.meets(s.middle, s.radius + v.grow)) return;
        const Mesh& mesh = shades && v.mesh->shadow ? *v.mesh->shadow : *v.mesh;

        _choose_copies(s, mesh);
        if (_chosen.empty()) return;
        if (_purpose == TO_SEE) ++frame::counted().visuals;
        const std::vector<Part>& parts = on_card(mesh);
        const float detail = s.visual->detail * view::quality.detail * (gl::software() ? 0.6f : 1.0f) * (shades ? 0.6f : 1.0f);
        const Forms forms(parts);
        InUse& in_use = _into.in_use[&mesh];
        for (Chosen& chosen : _chosen) {
            const int form = forms.plainest(chosen.pixels * chosen.pixels * detail * detail / PIXELS_A_TRIANGLE);
            ++in_use.copies[size_t(form)];
            chosen.form = std::min(in_use.drawn_as[size_t(form)], form);
        }
        if (in_use.triangles[0] != forms.triangles[0]) in_use.triangles = forms.triangles, in_use.parts = int(parts.size());
        const auto material_of = [&](int surface) { return worn(v, std::min(surface, int(v.mesh->surfaces().size()) - 1)); };
        uint64_t together = 0;
        if (shades && parts.size() > 1 && s.first_bone < 0 && mesh.surfaces().size() <= 64) together = _add_as_one(s, mesh, material_of);
        for (int k = 0; k < int(parts.size()); ++k) {
            if (together >> parts[size_t(k)].surface & 1) continue;
            for (const Material* m = material_of(parts[size_t(k)].surface); m; m = m->next.get()) _add(s, mesh, parts[size_t(k)], k, *m);
        }
    }

private:
    struct Chosen { const Copy* copy; float away, pixels; int form; };

    void _choose_copies(const Seen& s, const Mesh& mesh) {
        _chosen.clear();
        const Box box = mesh.box();
        const Vec3 own_middle = middle(box);
        const float own_radius = length(box.size) / 2;
        const bool may_hide = _purpose == TO_SEE && s.visual->grow <= 0 && worn(*s.visual, 0)->tests_depth;
        for (const Copy& copy : s.placed) {
            Vec3 at = s.middle;
            float radius = s.first_bone >= 0 ? std::min(s.radius, own_radius) : s.radius;      // a shoe is small, wherever its body's bones are
            if (s.placed.size() > 1) {
                const auto along = [&](Vec4 row) { return row.x * own_middle.x + row.y * own_middle.y + row.z * own_middle.z + row.w; };
                at = {along(copy.x), along(copy.y), along(copy.z)};
                const Vec3 sides{length(Vec3{copy.x.x, copy.y.x, copy.z.x}), length(Vec3{copy.x.y, copy.y.y, copy.z.y}),
                                 length(Vec3{copy.x.z, copy.y.z, copy.z.z})};
                radius = own_radius * std::max({sides.x, sides.y, sides.z});
                if (radius < 0.002f || !_view.meets(at, radius)) continue;
            } else if (radius > WIDE && s.first_bone < 0 && !_meets_box(copy, box, s.visual->grow)) {
                continue;
            }
            if (may_hide && (radius < SMALL || s.first_bone >= 0 ? is_hidden(at, radius) : is_hidden(mesh, copy))) continue;
            const float away = length(at - _view.eye);
            const float pixels = 2 * radius * _view.pixels_a_metre / (_view.flat ? 1 : std::max(away, 0.1f));
            if (pixels < LEAST_PIXELS || (to_shade(_purpose) && radius < NO_SHADOW)) continue;
            _chosen.push_back({&copy, away, pixels, 0});
        }
    }

    // Blocks of the city are wide and low: most of the ball around them is empty.
    bool _meets_box(const Copy& copy, const Box& box, float grow) const {
        const Vec3 x{copy.x.x, copy.y.x, copy.z.x}, y{copy.x.y, copy.y.y, copy.z.y}, z{copy.x.z, copy.y.z, copy.z.z}, middle = ::middle(box);
        const Vec3 at = x * middle.x + y * middle.y + z * middle.z + Vec3{copy.x.w, copy.y.w, copy.z.w};
        return _view.meets(at, {x * (box.size.x / 2), y * (box.size.y / 2), z * (box.size.z / 2)}, grow + 1);
    }

    // Walls, windows and signs of a house shade alike. Returns which surfaces are dealt with.
    template <class MaterialOf> uint64_t _add_as_one(const Seen& s, const Mesh& mesh, const MaterialOf& material_of) {
        uint64_t alike = 0;
        bool both_sides = false;
        for (size_t k = 0; k < mesh.surfaces().size(); ++k) {
            const Material& m = *material_of(int(k));
            if (m.way != Material::SOLID || m.unlit || (m.shader && is_wet_ground(m)) || !stands_still(m)) continue;
            alike |= 1ull << k, both_sides |= m.both_sides;
        }
        if (!alike) return 0;
        const Mesh& one = as_one(mesh, alike);
        static const Material plain;
        _add(s, one, on_card(one)[0], 0, both_sides ? _both_sides() : plain);
        return alike;
    }

    void _add(const Seen& s, const Mesh& mesh, const Part& part, int number, const Material& m) {
        const bool shades = to_shade(_purpose), fades = _purpose == TO_SEE && !see_through(m) && s.alpha < 0.997f;
        if (cut_away(m)) return;
        const bool clear = see_through(m) || fades;
        if (shades && (clear || m.unlit || (m.shader && is_wet_ground(m)))) return;      // flat ground shades nothing
        if (_purpose == TO_SHADE_STILL && !stands_still(m)) return;
        if (_purpose == TO_SHADE_MOVING && _still && stands_still(m)) return;
        if (_purpose == TO_MIRROR && (is_wet_ground(m) || (clear && m.way != Material::ADD))) return;
        const Visual& v = *s.visual;
        Batch::Kind kind{&mesh, shades ? for_shadow(m) : &m, number, 0, s.first_bone >= 0, !shades && !s.tints.empty(), false, true, true};
        if (!shades) {
            kind.fades = fades;
            kind.tinted |= clear && s.alpha < 0.997f && m.way != Material::SOLID;
            kind.by_first = !_suns.first || _suns.first->layers & v.layers;
            kind.by_second = _suns.second && _suns.second->layers & v.layers;
        }
        const bool plain = !shades && is_plain(m, s.first_bone >= 0);
        if (plain) kind.material = without_color(m), kind.tinted = true;
        const Vec3 own_light = plain ? light_of(m.color) : Vec3{1, 1, 1};
        if (shades && v.shadow == Visual::BOTH_SIDES) kind.material = for_shadow(_both_sides());

        Batch* batch = nullptr;
        const auto level_of = [&](const Chosen& chosen) { return std::min(chosen.form, int(part.levels.size()) - 1); };
        if (clear) {
            kind.level = level_of(_chosen[0]);
            if (nothing_left(part, kind.level)) return;
            batch = &_clear_batch(kind);
        }
        for (const Chosen& chosen : _chosen) {
            const int level = level_of(chosen);
            if (nothing_left(part, level)) continue;
            if (!batch || (!clear && level != batch->kind.level)) {
                kind.level = level;
                batch = &_solid_batch(kind);
            }
            batch->away = std::min(batch->away, chosen.away);
            Copy& copy = batch->copies.emplace_back(*chosen.copy);
            copy.tint.a *= s.alpha;
            copy.first_bone = float(s.first_bone);
            if (plain) copy.tint = {copy.tint.r * own_light.x, copy.tint.g * own_light.y, copy.tint.b * own_light.z, copy.tint.a * m.color.a};
            if (m.faces_camera) _face_camera(copy);
        }
        if (clear && batch->copies.size() > 1) _sort_far_first(*batch);
        // Its opaque parts stand among the solid things, too.
        if (m.way == Material::BLEND_SOLID && !shades) {
            Batch& solid = _solid_batch(kind);
            solid.away = std::min(solid.away, batch->away);
            solid.copies.insert(solid.copies.end(), batch->copies.begin(), batch->copies.end());
        }
    }

    static const Material& _both_sides() {
        static const Material both = [] { Material m; m.both_sides = true; return m; }();
        return both;
    }

    Batch& _solid_batch(const Batch::Kind& kind) {
        const auto [known, is_new] = _into.kept.try_emplace(kind);
        Batch& batch = known->second;
        if (is_new) batch.shader = _number(kind.material->shader.get()), batch.material = _number(kind.material);
        if (batch.copies.empty()) {
            batch.kind = kind;
            batch.away = 1e9f;
            _into.solid.push_back(&batch);
        }
        return batch;
    }

    static int _number(const void* of) {
        static OfScene<std::unordered_map<const void*, int>> numbers;
        return numbers.try_emplace(of, int(numbers.size())).first->second;
    }

    Batch& _clear_batch(const Batch::Kind& kind) {
        if (_clear_used == _into.kept_clear.size()) _into.kept_clear.emplace_back();
        Batch& batch = _into.kept_clear[_clear_used++];
        batch.kind = kind;
        batch.copies.clear();
        batch.away = 1e9f;
        _into.clear.push_back(&batch);
        return batch;
    }

    // Turned towards the picture, keeping its size and how far it is rolled over.
    void _face_camera(Copy& copy) const {
        const Vec3 right = _view.right, up = _view.up;
        const Vec3 x{copy.x.x, copy.y.x, copy.z.x}, y{copy.x.y, copy.y.y, copy.z.y};
        const float wide = length(x), high = length(y), roll = std::atan2(x.y * high, y.y * wide);      // whatever it hangs on may turn below it
        const Vec3 new_x = (right * std::cos(roll) + up * std::sin(roll)) * wide, new_y = (up * std::cos(roll) - right * std::sin(roll)) * high;
        const Vec3 new_z = cross(right, up) * wide;
        copy.x = {new_x.x, new_y.x, new_z.x, copy.x.w};
        copy.y = {new_x.y, new_y.y, new_z.y, copy.y.w};
        copy.z = {new_x.z, new_y.z, new_z.z, copy.z.w};
    }

    void _sort_far_first(Batch& batch) const {
        const auto away = [&](const Copy& c) { const Vec3 d = Vec3{c.x.w, c.y.w, c.z.w} - _view.eye; return dot(d, d); };
        std::sort(batch.copies.begin(), batch.copies.end(), [&](const Copy& a, const Copy& b) { return away(a) > away(b); });
    }

    Gathered& _into;
    const View& _view;
    Purpose _purpose;
    Suns _suns;
    bool _still = false;                         // the visual at hand
    std::vector<Chosen> _chosen;
    size_t _clear_used = 0;
};
}

bool render::is_still(const Seen& seen) { return seen.first_bone < 0 && seen.rested >= LONG_AT_REST; }

size_t Batch::Hash::operator()(const Kind& k) const {
    const size_t flags = size_t(k.tinted) | size_t(k.fades) << 1 | size_t(k.by_first) << 2 | size_t(k.by_second) << 3 | size_t(k.moves) << 4;
    return mixed(mixed(size_t(k.mesh), size_t(k.material)), mixed(size_t(k.part) << 8 | size_t(k.level), flags));
}

void render::gather(Gathered& into, const std::vector<Seen>& all, const View& view, Purpose purpose, Share share) {
    // Batches that nobody asked for last time belong to things long gone.
    if (into.kept.size() > 2 * into.solid.size() + 256) into.kept.clear(), into.in_use.clear();
    for (auto& [kind, batch] : into.kept) batch.copies.clear();
    into.solid.clear();
    into.clear.clear();

    const auto share_of = [](const Mesh& mesh) {
        const Box box = mesh.box();
        return mixed(std::hash<float>{}(box.low.x + box.low.y), std::hash<float>{}(box.size.x + box.size.z));
    };
    Adding adding(into, view, purpose, suns());
    for (const Seen& s : all)
        if (s.shown && (share.of == 1 || share_of(*s.mesh) % share.of == share.which)) adding.add(s);

    if (share.of == 1)
        for (auto& [mesh, forms] : into.in_use) join_forms(forms);

    // Near things first, so that they hide what is behind them; among those about as near, equal materials together. What a body wears
    // over the rest it puts on last: that hides some, too.
    const auto place = [](const Batch* b) {
        return std::tuple(std::ilogb(std::max(b->away, 16.0f)), b->shader, b->kind.moves ? -b->material : b->material, b->away);
    };
    std::stable_sort(into.solid.begin(), into.solid.end(), [&](const Batch* a, const Batch* b) { return place(a) < place(b); });
    std::stable_sort(into.clear.begin(), into.clear.end(), [](const Batch* a, const Batch* b) {
        const int first = a->kind.material->priority, second = b->kind.material->priority;
        return first != second ? first < second : a->away > b->away;
    });

    // What is alike and comes one after the other is one draw: windows of cars, blots of shade.
    size_t last = 0;
    for (size_t k = 1; k < into.clear.size(); ++k) {
        Batch &to = *into.clear[last], &from = *into.clear[k];
        if (to.kind == from.kind) to.copies.insert(to.copies.end(), from.copies.begin(), from.copies.end());
        else into.clear[++last] = &from;
    }
    if (!into.clear.empty()) into.clear.resize(last + 1);
}

bool render::reads_screen(const Gathered& what) {
    return std::any_of(what.clear.begin(), what.clear.end(), [](const Batch* b) {
        return features_of(*b->kind.material, on_card(*b->kind.mesh)[size_t(b->kind.part)], false, 0) & READS_SCREEN;
    });
}

// ---- to the card

namespace {
GLuint copies_buffer = 0;

void aim_at_copies(size_t first, bool moves) {
    for (GLuint k = 0; k < 4u + moves; ++k)
        glVertexAttribPointer(9 + k, k < 4 ? 4 : 1, GL_FLOAT, GL_FALSE, sizeof(Copy), reinterpret_cast<void*>(first * sizeof(Copy) + k * sizeof(Vec4)));
}

uint64_t other_scene = 0;
Laid laid = WHOLE;                               // what is drawn now
uint64_t features_for(const Batch& batch, uint64_t scene);

// With nothing to see: drivers finish a program when they first draw with it, and once more when it first mixes with the picture.
void draw_nothing(const Batch& batch) {
    const Part& part = on_card(*batch.kind.mesh)[size_t(batch.kind.part)];
    read_from(part);
    glBindBuffer(GL_ARRAY_BUFFER, copies_buffer);
    aim_at_copies(0, batch.kind.moves);
    glDrawElementsInstanced(GL_TRIANGLES, 3, part.index_kind, nullptr, 1);
}

// Once more with the other scene's program.
void draw_for_other_scene(const Batch& batch, uint64_t own_bits, const Material& material) {
    Dress& dress = dress_for(material, features_for(batch, other_scene) | own_bits);
    if (!first_drawn(dress, laid)) return;
    put_on(dress, material);
    draw_nothing(batch);
}

void draw_batch(const Batch& batch, uint64_t features, const Material& material) {
    const Part& part = on_card(*batch.kind.mesh)[size_t(batch.kind.part)];
    Dress& dress = dress_for(material, features);
    if (first_drawn(dress, laid) && other_scene && !(features & SHADOW_PASS)) draw_for_other_scene(batch, features & ONLY_OPAQUE, material);
    put_on(dress, material);
    if (material.both_sides) glDisable(GL_CULL_FACE);
    else glEnable(GL_CULL_FACE);

    read_from(part);
    glBindBuffer(GL_ARRAY_BUFFER, copies_buffer);
    aim_at_copies(batch.at, batch.kind.moves);
    const Part::Level level = part.levels[size_t(batch.kind.level)];
    glDrawElementsInstanced(GL_TRIANGLES, level.count, part.index_kind, reinterpret_cast<void*>(size_t(level.first * part.index_size)),
                            GLsizei(batch.copies.size()));
    Counters& counted = frame::counted();
    ++counted.draws;
    counted.triangles += level.count / 3 * int(batch.copies.size());
}

uint64_t features_for(const Batch& batch, uint64_t scene) {
    const Batch::Kind& k = batch.kind;
    if (!k.by_first) scene &= ~(SUN | SOFT_SHADOWS | HARD_SHADOWS);
    if (!k.by_second) scene &= ~FILL;
    // Programs take more than a megabyte each without a card: one serves for what is tinted or white, whole, fading or seen through.
    const bool shared = gl::software();
    uint64_t f = features_of(*k.material, on_card(*k.mesh)[size_t(k.part)], k.tinted || (shared && k.material->way != Material::CUT), scene);
    if (k.fades || shared) f |= FADES;
    if (k.moves) f |= SKIN;
    return f;
}

void depth_and_blending(const Material& m) {
    const bool solid = !see_through(m);
    if (m.tests_depth) glEnable(GL_DEPTH_TEST);
    else glDisable(GL_DEPTH_TEST);
    glDepthMask(m.writes_depth == Material::ALWAYS || (m.writes_depth == Material::IF_SOLID && solid));
    laid = solid ? WHOLE : m.way == Material::ADD ? ADDED : MIXED;
    if (solid) return glDisable(GL_BLEND);
    glEnable(GL_BLEND);
    if (m.way == Material::ADD) glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
    else glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
}
}

namespace {
uint64_t features_to_shade(const Batch& batch, uint64_t scene) {
    const uint64_t f = SHADOW_PASS | (features_for(batch, scene) & (SKIN | CUT));
    return f & CUT ? f | (features_for(batch, 0) & ~(LIT | SHINY | BOTH_SIDES | FADES)) : f;
}

// A solid thing that goes must not show its own far side: first its depth alone, then its colours over what is behind it.
// Without a card programs are dear, so most share theirs for the depth with the shadows.
template <class Draw> void draw_fading(const Material& m, uint64_t features, Draw draw) {
    const bool shares = gl::software() && m.way == Material::SOLID && !moves_points(m);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    laid = DEPTH_ALONE;
    if (shares) draw(SHADOW_PASS | (features & SKIN), *for_shadow(m));
    else draw(features, m);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
    laid = MIXED;
    draw(features, m);
}
}

void render::send_copies(const std::vector<Gathered*>& passes) {
    static OfScene<std::vector<Copy>> all;
    all.assign(1, Copy{{}, {}, {}, {0, 0, 0, 0}});     // the first is nothing at all
    const auto add = [&](Batch* batch) {
        batch->at = all.size();
        all.insert(all.end(), batch->copies.begin(), batch->copies.end());
    };
    for (Gathered* pass : passes) {
        for (Batch* batch : pass->solid) add(batch);
        for (Batch* batch : pass->clear) add(batch);
    }
    if (!copies_buffer) glGenBuffers(1, &copies_buffer);
    glBindBuffer(GL_ARRAY_BUFFER, copies_buffer);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(all.size() * sizeof(Copy)), all.data(), GL_STREAM_DRAW);
}

void render::prepare_for(uint64_t scene) { other_scene = scene; }

void render::draw_solid(const Gathered& what, uint64_t scene, Purpose purpose) {
    undress();
    laid = WHOLE;
    glDisable(GL_BLEND);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    bool covering = false;
    for (const Batch* batch : what.solid) {
        const Material& m = *batch->kind.material;
        const bool shades = to_shade(purpose);
        uint64_t features = shades ? features_to_shade(*batch, scene) : features_for(*batch, scene);
        if (!shades) {
            if (m.way == Material::BLEND_SOLID) features |= ONLY_OPAQUE;
            if (m.tests_depth) glEnable(GL_DEPTH_TEST);
            else glDisable(GL_DEPTH_TEST);
            glDepthMask(m.writes_depth != Material::NEVER);
            if (bool(features & COVERS) != covering) (covering = !covering) ? glEnable(GL_SAMPLE_ALPHA_TO_COVERAGE) : glDisable(GL_SAMPLE_ALPHA_TO_COVERAGE);
        }
        draw_batch(*batch, features, m);
        if (purpose == TO_SEE) gl::hand_over();
    }
    if (covering) glDisable(GL_SAMPLE_ALPHA_TO_COVERAGE);
    undress();                                   // who draws next finds none of our samplers
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
}

void render::draw_clear(const Gathered& what, uint64_t scene) {
    undress();
    for (const Batch* batch : what.clear) {
        const Material& m = *batch->kind.material;
        const uint64_t features = features_for(*batch, scene);
        depth_and_blending(m);
        const auto draw = [&](uint64_t features, const Material& m) { draw_batch(*batch, features, m); };
        if (batch->kind.fades) draw_fading(m, features, draw);
        else draw(features, m);
    }
    undress();
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    glDisable(GL_BLEND);
}

// As the next picture will ask for it: with the lights and shadows of the last one, by day and in the evening, whole and while
// it fades: from afar, or with somebody who stands in the camera's way.
template <class Then> static void dress_up(const Visual& visual, Then then) {
    if (!visual.mesh || !window::open()) return;
    const std::vector<Part>& parts = on_card(*visual.mesh);
    const Suns lights = suns();
    for (size_t number = 0; number < parts.size(); ++number) {
        const std::shared_ptr<Material> own = visual.in_effect(parts[number].surface);
        if (!own) continue;
        Batch batch;
        const bool plain = is_plain(*own, bool(visual.skeleton));
        batch.kind = {visual.mesh.get(), plain ? without_color(*own) : own.get(), int(number), 0, bool(visual.skeleton), plain || !visual.tints.empty(), false,
                      lights.first && lights.first->layers & visual.layers, lights.second && lights.second->layers & visual.layers};
        for (const bool goes : {false, true}) {
            if (goes && visual.to <= 0 && !visual.above<Skeleton>()) continue;
            batch.kind.fades = goes && !see_through(*own);
            batch.kind.tinted |= goes && own->way != Material::SOLID;
            for (const uint64_t scene : {scene_features, other_scene})
                if (scene) then(batch, features_for(batch, scene));
        }
        if (see_through(*own) || visual.shadow == Visual::NONE) continue;
        batch.kind.material = for_shadow(*own);
        batch.kind.fades = false;
        then(batch, features_to_shade(batch, scene_features));
    }
}

void view::begin_to_warm(const Visual& visual) {
    dress_up(visual, [](const Batch& batch, uint64_t features) { dress_for(*batch.kind.material, features); });
}

// Drivers for processors make a program anew for every form of the points and pictures that it reads.
static uint64_t form_of(const Part& part, const Material& m) {
    uint64_t form = uint64_t(part.uv) | uint64_t(part.uv2) << 1 | uint64_t(part.colors) << 2 | uint64_t(part.custom) << 3 | uint64_t(part.tangents) << 4 | 1 << 5;
    for (const auto* map : {&m.picture, &m.normals, &m.rough_map, &m.metal_map, &m.glow_map, &m.detail}) form = form << 8 | (*map ? gl::form_of(**map) : 0);
    return form;
}

void view::warm(const Visual& visual) {
    undress();                                   // pictures that came since are bound wherever they like
    dress_up(visual, [](const Batch& batch, uint64_t features) {
        const Material& m = *batch.kind.material;
        const Part& part = on_card(*batch.kind.mesh)[size_t(batch.kind.part)];
        // Without a card a program is ready once something was drawn. What comes into sight, and smoke and sparks, must not wait for it in play.
        const bool draws = !gl::has_card() && copies_buffer && !(features & SHADOW_PASS);
        const auto prepare = [&](uint64_t features, const Material& m) {
            Dress& dress = dress_for(m, features);
            put_on(dress, m);
            if (draws && first_drawn(dress, laid, form_of(part, m))) draw_nothing(batch);
        };
        if (!draws) return prepare(features, m);
        glBindFramebuffer(GL_FRAMEBUFFER, drawn_into());
        depth_and_blending(m);
        if (batch.kind.fades) draw_fading(m, features, prepare);
        else prepare(features, m);
    });
}

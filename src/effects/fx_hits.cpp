/*
 * Answers a hit with particles, a mark and mostly a sound, chosen by what was struck. `surface_of`
 * turns a node into a word such as "glass", and `impact_surface` turns such a word into an effect.
 * Bursts are copies of the templates, changed after `_emit` returns them, so its null must be
 * checked before any change. Blood marks are held back by two timers, `_pool_t` and `_splat_t`, so
 * that quick fire does not fill the list of marks. Water has its own effects, which are laid at
 * sea level whatever height they are given.
 */
#include "core/constants.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "effects/pictures.h"

#include "platform/assets.h"
#include "platform/body.h"
#include "platform/light.h"
#include "platform/random.h"

#include <algorithm>

// What a bullet or a blow leaves: dust, sparks, marks, blood.

namespace {

// Silent as long as there is no `Sfx::I`, so effects also work without sound.
void play(std::string_view name, Vec3 at, float db = 0) {
    if (Sfx::I) Sfx::I->play(name, at, db);
}

bool has(std::string_view name, std::initializer_list<std::string_view> words) {
    return std::any_of(words.begin(), words.end(), [&](std::string_view word) { return name.find(word) != name.npos; });
}

}  // namespace

// The plain form: it makes no sound and ties the mark to no node. `impact_surface` uses it for
// flesh and adds the sound itself.
void FX::impact(Vec3 at, Vec3 normal, bool flesh) {
    if (!somewhere(at) || !somewhere(normal)) return;
    if (!flesh) {
        _emit(*chip_tpl, at, normal);
        _emit(*dust_tpl, at, normal);
        _decal(at, normal, pictures::hole(), luck.uniform(0.07f, 0.11f));
        return;
    }
    _emit(*blood_tpl, at, normal);
    _emit(*mist_tpl, at, normal);
    _blood_splat(at, normal);
}

void FX::impact_surface(Vec3 at, Vec3 normal, std::string_view kind, Node* attach) {
    if (!somewhere(at) || !somewhere(normal)) return;
    // Leaves before the sound at the end, because `splash` plays its own.
    if (kind == "water") return splash(at);
    if (kind == "flesh") {
        impact(at, normal, true);
    } else if (kind == "metal") {
        _emit(*spark_tpl, at, normal);
        impact_flash(at, normal, {2.4f, 1.5f, 0.6f}, 0.22f);
        _decal(at, normal, pictures::dent(), luck.uniform(0.05f, 0.08f), attach);
    } else if (kind == "glass") {
        _emit(*shard_tpl, at, normal);
        _decal(at, normal, pictures::crack(), luck.uniform(0.22f, 0.34f), attach);
    } else if (kind == "wood") {
        _emit(*splinter_tpl, at, normal);
        _decal(at, normal, pictures::splinter(), luck.uniform(0.06f, 0.10f), attach);
    } else {
        // Any unknown word is treated as concrete. It is renamed here because the name of the
        // sound is built from it below: "imp_concrete".
        kind = "concrete";
        _emit(*chip_tpl, at, normal);
        _emit(*dust_tpl, at, normal);
        _decal(at, normal, pictures::hole(), luck.uniform(0.07f, 0.11f), attach);
    }
    play("imp_" + std::string(kind), at);
}

// Layers decide first, then names. A body on a ragdoll, debris or character layer is flesh, one on
// the car layer metal, whatever they are called. Null or a node without a telling name ends as
// concrete.
std::string FX::surface_of(const Node* body) {
    const auto* const solid = dynamic_cast<const Body*>(body);
    if (solid && (solid->layer & (C::L_RAGDOLL | C::L_DEBRIS | C::L_CHAR))) return "flesh";
    if (solid && (solid->layer & C::L_CAR)) return "metal";
    int up = 0;
    // Looks at the node itself and up to five above it, as the name that tells may belong to a
    // parent. The nearest node wins; within one name glass goes before wood and wood before metal,
    // so "WoodFence" is wood.
    for (const Node* node = body; node && up < 6; node = node->parent(), ++up) {
        const std::string_view name = node->name;
        if (has(name, {"Glass", "Window"})) return "glass";
        if (has(name, {"Wood", "Bench", "Crate", "Plank", "Palm", "Tree", "Lounger", "Door", "Rack"})) return "wood";
        if (name.starts_with("LampCol") || has(name, {"Rail", "Pole", "Sign", "Metal", "Fence", "Hydrant", "Bin"})) return "metal";
    }
    return "concrete";
}

void FX::corpse_hit(Vec3 at, Vec3 normal) {
    _emit(*blood_tpl, at, normal);
    if (_pool_t > 0 || !somewhere(at)) return;
    // Set before the ray is cast, so a hit with no ground below uses up the pause as well. The
    // burst of blood above does not wait for it.
    _pool_t = 0.35f;
    const Hit ground = physics::ray(at + UP * 0.2f, at - UP * 2.4f, C::GROUND);
    if (!ground) return;
    _decal(ground.point, ground.normal, pictures::blood(), 0.3f);
    // `_decal` returns nothing but puts its mark at the back of the list, so the new pool is
    // picked up there. From 0.3 m it grows to between 0.72 and 1.08 m.
    if (Visual* const pool = _decals.empty() ? nullptr : _decals.back().get()) {
        const Vec3 end = pool->scale * luck.uniform(2.4f, 3.6f), begin = pool->scale;
        pool->glide(2.5f, Ease::OUT, [pool, begin, end](float k) { pool->scale = lerp(begin, end, k); });
    }
}

void FX::plunge(Vec3 at, float size) {
    at.y = C::SEA_Y;
    if (Emitter* const drops = _emit(*spray_tpl, at, UP)) {
        // Replaces the amount set by `_emit`, so `particle_factor` has no say here. Size 1 gives
        // 40 drops at up to 5.5 m/s, size 2 gives 160 at up to 7.
        drops->amount = int(40 * size * size), drops->burst = 0.9f;
        drops->spread = 0.61f, drops->speed = {2.5f, 4 + 1.5f * size}, drops->drag = 0;
        drops->mesh = Mesh::tube(0.04f, 0.2f, 1, 6);
        drops->size = {0.06f, 0.1f + 0.06f * size}, drops->sizes = {1, 1, 0.6f};
        drops->colors = {{0.85f, 0.95f, 1, 0.85f}};
    }
    // Louder with size: -4 dB at 1, 0 dB at 2.
    if (Sfx::I) Sfx::I->play("whoosh", at, 4 * size - 8, 0.1f, 3 * size, 0.65f - 0.1f * size);
}

void FX::splash(Vec3 at) {
    if (!somewhere(at) || !in_scene()) return;
    at.y = C::SEA_Y + 0.02f;
    if (Emitter* const drops = _emit(*spray_tpl, at, UP)) drops->size = {0.002f, 0.005f};
    if (Emitter* const foam = _emit(*dust_tpl, at, UP)) {
        foam->speed = {1.2f, 4.2f};
        foam->gravity = {0, -7, 0};
        foam->spread = 0.35f;
        foam->amount *= 2;
        foam->size = {0.09f, 0.20f};
        foam->colors = {{1.3f, 1.3f, 1.3f, 0.7f}, {1.3f, 1.3f, 1.3f, 0.4f}, {1.3f, 1.3f, 1.3f, 0}};
    }
    auto ring = _soft_quad({0.85f, 0.95f, 1, 0.8f}, 1);
    ring->material->picture = pictures::ring();
    // The quad faces the camera by default; that must be off for it to lie flat on the water, as
    // the turn below lays it.
    ring->material->faces_camera = false;
    ring->position = at;
    ring->rotation = {-PI / 2, 0, 0};
    Visual* const there = add(std::move(ring));
    there->glide(0.9f, Ease::OUT, [there](float k) {
        there->scale = Vec3{1, 1, 1} * lerp(0.3f, 2.6f, k);
        there->opacity = 1 - k;
        // The ring removes itself at the end of its glide, when it is fully faded; nobody else
        // keeps hold of it.
        if (k >= 1) there->retire();
    });
    play("splash", at);
}

// Water under pressure: a white jet that tears into drops, a mist around it, and a puddle that grows below.
void FX::fountain(Vec3 at, float seconds) {
    if (!somewhere(at) || !in_scene()) return;
    Node* const source = add("Fountain");
    source->position = at;
    // Copies a template under `source` and makes it run on instead of bursting once. The cast
    // holds because the copy is of an Emitter. Each copy stops by itself after `seconds`, while
    // `source` and its children stay longer.
    const auto running = [&](const Emitter& like) {
        std::unique_ptr<Node> copy = copy_of(like);
        Emitter* const water = source->add(std::unique_ptr<Emitter>(static_cast<Emitter*>(copy.release())));
        water->once = false;
        water->burst = 0;
        water->emitting = true;
        water->direction = UP;
        source->after(seconds, [water] { water->emitting = false; });
        return water;
    };
    Emitter* const jet = running(*spray_tpl);
    // The floor keeps the jet whole at low settings: a factor of 1 gives 260 drops, 0.1 would give
    // 26 and gets 60.
    jet->amount = std::max(60, int(260 * particle_factor));
    jet->life = 1.5f;
    jet->spread = 0.10f;
    jet->speed = {7, 8.6f};
    jet->drag = 0.15f;
    jet->gravity.x = 0.3f;
    Emitter* const mist = running(*smoke_tpl);
    mist->amount = std::max(20, int(80 * particle_factor));
    mist->life = 1.3f;
    mist->spread = 0.12f;
    mist->speed = {5, 8.2f};
    mist->drag = 0.7f;
    mist->gravity = {0.6f, -8, 0};
    mist->size = {0.18f, 0.30f};
    mist->sizes = {0.6f, 1.6f, 3, 4.5f};
    mist->colors = {{1.4f, 1.4f, 1.4f, 0.6f}, {1.4f, 1.4f, 1.4f, 0.4f}, {1.4f, 1.4f, 1.4f, 0.2f}, {1.4f, 1.4f, 1.4f, 0}};

    Visual* const puddle = source->add<Visual>("Puddle");
    puddle->mesh = Mesh::quad({1, 1});
    puddle->material = std::make_shared<Material>();
    puddle->material->picture = pictures::spot();
    puddle->material->color = {0.05f, 0.06f, 0.08f, 0.55f};
    puddle->material->way = Material::BLEND;
    puddle->material->clings = clings();
    puddle->material->rough = 0.04f;
    puddle->material->shine = 1;
    puddle->shadow = Visual::NONE;
    puddle->position = UP * 0.015f;
    puddle->rotation = {-PI / 2, 0, 0};
    puddle->glide(seconds, Ease::OUT, [puddle](float k) { puddle->scale = Vec3{1, 1, 1} * lerp(0.6f, 6.5f, k); });
    // Four seconds more than the water runs: the last drops live 1.5 s and can fall before
    // everything under `source` goes, puddle included.
    source->after(seconds + 4, [source] { source->retire(); });
}

void FX::jet(Vec3 from, Vec3 to) {
    constexpr float FLIES = 0.9f;                // s: in an arc over whatever carries the nozzle
    constexpr Vec3 FALL{0, -9.8f, 0};
    // The start velocity that lands on `to` after exactly FLIES seconds: the straight way per
    // second, less half the fall. For a target 9 m off at the same height that is 10 m/s forwards
    // and 4.41 m/s up.
    const Vec3 way = (to - from) / FLIES - FALL * (FLIES / 2);
    const float speed = length(way);
    if (Emitter* const drops = _emit(*spray_tpl, from, way / speed, 2 * FLIES)) {
        drops->burst = 0;
        drops->life = FLIES;
        // The arc is reckoned without drag, so drag must be 0 or the water falls short. The
        // template's own fall of 9.8 already matches FALL; the mist below rises by default and
        // needs it set.
        drops->spread = 0.035f, drops->drag = 0;
        drops->speed = {0.95f * speed, 1.03f * speed};
        drops->size = {0.012f, 0.024f};
    }
    if (Emitter* const mist = _emit(*smoke_tpl, from, way / speed, 2 * FLIES)) {
        mist->amount = 5;
        mist->burst = 0;
        mist->life = FLIES;
        mist->spread = 0.03f, mist->drag = 0;
        mist->gravity = FALL;
        mist->speed = {0.9f * speed, speed};
        mist->size = {0.12f, 0.2f};
        mist->sizes = {0.5f, 1.5f, 3.5f};
        mist->colors = {{1.3f, 1.35f, 1.4f, 0.55f}, {1.3f, 1.35f, 1.4f, 0.4f}, {1.3f, 1.35f, 1.4f, 0}};
    }
}

void FX::impact_flash(Vec3 at, Vec3 normal, Color color, float size) {
    if (!somewhere(at) || !somewhere(normal) || _flashes.empty()) return;
    Flash& flash = _light_up(_flashes, at + normal * 0.05f, color, size, 0.8f, 0.07f);
    flash.light->range = 3;
}

void FX::sparks(Vec3 at, Vec3 normal, float strength, bool metal_sound) {
    if (!somewhere(at) || !somewhere(normal) || _flashes.empty()) return;
    const auto burst = [&](Vec3 way) {
        // Strength 1 makes the sparks 1.1 times as fast as the template, strength 2 makes them 1.5
        // times as fast.
        if (Emitter* const sparks = _emit(*spark_tpl, at, way)) sparks->speed = sparks->speed * (0.7f + 0.4f * strength);
    };
    burst(normal);
    if (strength > 1.2f) burst(unit(normal + UP * 0.8f));
    Flash& flash = _light_up(_flashes, at + normal * 0.08f, {2.6f, 1.5f, 0.5f}, 0.2f * strength, 1.5f * strength, 0.09f);
    flash.light->range = 5;
    // Strength 1 plays at -5 dB; from 1.5 on it stays at -3.
    if (metal_sound) play("imp_metal", at, -9 + 4 * std::min(strength, 1.5f));
}

// Blood lands on the wall behind, or on the ground below; never on glass, people and cars.
bool FX::_blood_splat(Vec3 at, Vec3 normal) {
    if (_splat_t > 0 || !in_scene() || !somewhere(at) || !somewhere(normal)) return false;
    // Counts as used even if both rays below find nothing, which also limits how often they are
    // cast.
    _splat_t = 0.12f;
    // First 2.2 m against the normal, to what stands behind, then 2.4 m down. A surface that takes
    // no blood does not end the search: behind glass the ground is still tried.
    for (const Vec3 way : {normal * -2.2f, UP * -2.4f}) {
        const Hit hit = physics::ray(at, at + way, C::L_WORLD);
        if (!hit) continue;
        const std::string surface = surface_of(hit.body);
        // Cars need their own check, because `surface_of` calls them "metal", like poles and rails
        // that may be marked.
        if (surface == "glass" || surface == "flesh" || (hit.body->layer & C::L_CAR)) continue;
        _decal(hit.point, hit.normal, pictures::blood(), luck.uniform(0.35f, 0.7f));
        return true;
    }
    return false;
}

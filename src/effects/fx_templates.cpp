/*
 * Holds the recipes of the particle bursts and the common ways to put bursts and marks into the
 * scene. Each Row becomes a silent template Emitter when FX is built; `_emit` copies one, turns it
 * towards a direction, starts it and lets it retire by itself. Callers then adjust the copy, never
 * the template. `_decal` lays flat or folded marks, shares one material among marks of one picture
 * and retires the oldest beyond `max_decals`.
 */
#include "effects/fx.h"

#include "core/constants.h"
#include "effects/folded_mark.h"
#include "effects/pictures.h"

#include "platform/assets.h"
#include "platform/body.h"
#include "platform/random.h"
#include "platform/view.h"

#include <algorithm>

// What smoke, sparks, blood and splinters are made of. A row is a burst of one kind; change a number, shoot at a wall.

namespace {

enum Look { SMOKE, GLOW, DROP, JET, CHIP, PANE };      // lit puffs; sparks; wet drops; drops too fast to be round; solid crumbs; glass

// One kind of burst. A positive `fall` pulls down, a negative one lets the particles rise, as with
// dust and smoke. `speed` and `size` are ranges from least to most; `sizes` and `colors` are steps
// over a particle's life, the sizes being factors on its own size.
struct Row {
    const char* name;
    Look look;
    int amount;
    float life, spread, drag, fall;             // s, rad, 1/s, m/s²
    Vec2 speed, size;                           // m/s, m
    std::vector<float> sizes;
    std::vector<Color> colors;
};

const Row DUST{"dust", SMOKE, 12, 1.1f, 0.6f, 3.4f, -0.3f, {0.3f, 2.6f}, {0.09f, 0.18f}, {0.6f, 2.2f, 3.4f},
               {{0.74f, 0.70f, 0.64f, 0.5f}, {0.74f, 0.71f, 0.66f, 0.25f}, {0.76f, 0.73f, 0.68f, 0}}};
const Row PUFF{"smoke", SMOKE, 12, 1.4f, 0.5f, 1.6f, -0.9f, {0.5f, 1.6f}, {0.25f, 0.45f}, {0.6f, 1.7f, 2.8f},
               {{0.55f, 0.55f, 0.56f, 0.5f}, {0.62f, 0.62f, 0.63f, 0.3f}, {0.7f, 0.7f, 0.7f, 0}}};
const Row SPARK{"spark", GLOW, 26, 0.42f, 0.75f, 0.8f, 9.8f, {2.5f, 9}, {0.004f, 0.009f}, {1, 0.8f, 0.2f},
                {{3.2f, 2.3f, 1.1f, 1}, {2.6f, 1.1f, 0.25f, 1}, {1.2f, 0.25f, 0.05f, 0}}};
const Row SHARD{"glass shards", PANE, 26, 0.9f, 0.9f, 0.3f, 9.8f, {1.5f, 5}, {0.006f, 0.034f}, {1, 1},
                {{0.72f, 0.90f, 0.94f, 0.6f}, {0.72f, 0.90f, 0.94f, 0.5f}, {0.72f, 0.90f, 0.94f, 0}}};
const Row PANE_FALL{"falling glass", PANE, 44, 1.2f, 1.4f, 0.1f, 9.8f, {0.2f, 1.4f}, {0.008f, 0.05f}, {1, 1},
                    {{0.72f, 0.90f, 0.94f, 0.6f}, {0.72f, 0.90f, 0.94f, 0.5f}, {0.72f, 0.90f, 0.94f, 0}}};
const Row BLOOD{"blood", DROP, 14, 0.6f, 0.55f, 0.6f, 9.8f, {1, 4.2f}, {0.012f, 0.035f}, {1, 0.8f, 0.5f},
                {{0.42f, 0.015f, 0.02f, 1}, {0.34f, 0.012f, 0.015f, 1}, {0.3f, 0.01f, 0.01f, 0}}};
const Row MIST{"blood mist", SMOKE, 5, 0.45f, 0.6f, 3, 1, {0.4f, 1.4f}, {0.07f, 0.14f}, {0.6f, 1.6f, 2.2f},
               {{0.48f, 0.03f, 0.04f, 0.55f}, {0.42f, 0.03f, 0.04f, 0.25f}, {0.4f, 0.03f, 0.04f, 0}}};
// Crumbs have a solid material that does not blend, so they cannot fade out; they shrink to a
// tenth at the end instead.
const Row CHIPS{"chips", CHIP, 9, 0.7f, 0.7f, 0.2f, 9.8f, {1.5f, 4.5f}, {0.008f, 0.022f}, {1, 1, 1, 0.1f}, {{0.70f, 0.67f, 0.62f, 1}}};
const Row SPLINTERS{"splinters", CHIP, 11, 0.8f, 0.7f, 0.8f, 9.8f, {1.2f, 4}, {0.008f, 0.022f}, {1, 1, 1, 0.1f}, {{0.66f, 0.47f, 0.27f, 1}}};
const Row SPRAY{"spray", JET, 40, 0.9f, 0.30f, 0.4f, 9.8f, {2, 6}, {0.005f, 0.012f}, {0.8f, 1.1f, 0.8f},
                {{1.1f, 1.15f, 1.2f, 0.7f}, {1.1f, 1.15f, 1.2f, 0.5f}, {1.1f, 1.15f, 1.2f, 0.2f}}};     // brighter drops look like lamps at night

// Smoke lies softly on the streets, which are all as high above the sea; where they rise, it is cut by the ground.
const char* const SETTLES = R"(
#define EVEN
void surface(inout Surface s) { s.alpha *= smoothstep(0.15, 0.6, world.y); }
)";

// Drops close to the eye would look like planks.
const char* const FINE = R"(
#define EVEN
void surface(inout Surface s) { s.alpha *= smoothstep(1.5, 6.0, length(world - eye)); }
)";

// Gives a new material at each call, so a template can get a shader without changing another of
// the same look. What a case does not set keeps the material's default.
std::shared_ptr<Material> look_of(Look look) {
    auto m = std::make_shared<Material>();
    m->both_sides = true;
    switch (look) {
        case SMOKE: m->picture = pictures::puff(), m->way = Material::BLEND, m->faces_camera = m->wraps_light = true; break;
        case DROP: m->picture = pictures::spot(), m->way = Material::BLEND, m->faces_camera = true, m->rough = 0.2f; break;
        case GLOW: m->way = Material::ADD, m->unlit = true; break;
        case JET: m->way = Material::BLEND, m->rough = 0.4f; break;
        case PANE: m->way = Material::BLEND, m->rough = 0.1f, m->shine = 1; break;
        case CHIP: m->rough = 0.9f; break;
    }
    return m;
}

// Builds a template that does not emit. Its direction is z, and `_emit` counts on that when it
// turns a copy.
std::unique_ptr<Emitter> made(const Row& row) {
    auto e = std::make_unique<Emitter>();
    e->name = row.name;
    const bool streaks = row.look == GLOW || row.look == JET;
    // Fast things are boxes 13 times as long as wide, laid along their flight by `along`. For the
    // rest, a tube of few sides makes a crumb or a three-cornered shard, and a quad carries a
    // picture.
    e->mesh = streaks ? Mesh::box({1, 13, 1}) : row.look == CHIP ? Mesh::tube(0.4f, 0.6f, 0.8f, 5) : row.look == PANE ? Mesh::tube(0.7f, 0.7f, 0.06f, 3) : Mesh::quad({1, 1});
    e->material = look_of(row.look);
    e->along = streaks;
    e->once = true;
    e->emitting = false;
    e->burst = 1;
    e->amount = row.amount;
    e->life = row.life, e->spread = row.spread, e->drag = row.drag;
    e->gravity = {0, -row.fall, 0};
    e->direction = {0, 0, 1};
    e->speed = row.speed, e->size = row.size;
    // A spin would turn streaks out of their line of flight.
    if (!streaks) e->spin = {-5, 5};
    e->sizes = row.sizes, e->colors = row.colors;
    return e;
}

}  // namespace

FX::FX()
    : dust_tpl(made(DUST)), smoke_tpl(made(PUFF)), spark_tpl(made(SPARK)), shard_tpl(made(SHARD)), glass_fall_tpl(made(PANE_FALL)),
      blood_tpl(made(BLOOD)), mist_tpl(made(MIST)), chip_tpl(made(CHIPS)), splinter_tpl(made(SPLINTERS)), spray_tpl(made(SPRAY)) {
    // Made once and shared, even if FX is built again. Just the smoke and spray templates get a
    // shader; dust and blood mist have the look of smoke but must show close to the ground too,
    // where this one fades them out.
    static const auto settles = std::make_shared<Shader>(Shader{"smoke", SETTLES});
    static const auto fine = std::make_shared<Shader>(Shader{"spray", FINE});
    smoke_tpl->material->shader = settles;
    spray_tpl->material->shader = fine;
}

// Returns the running copy for the caller to adjust, or null if the place or direction is unusable
// or FX is not in the scene. The copy belongs to the scene and retires after `lasts` seconds, so
// whoever lengthens its life must see that `lasts` still covers it.
Emitter* FX::_emit(const Emitter& tpl, Vec3 at, Vec3 dir, float lasts) {
    if (!somewhere(at) || !somewhere(dir) || !in_scene()) return nullptr;
    std::unique_ptr<Node> copy = copy_of(tpl);
    auto* const emitter = static_cast<Emitter*>(add(std::move(copy)));
    // At a factor of 0.5 the 26 sparks become 13. At 0.1 the 5 puffs of mist would come to 0, so
    // at least one is kept. A caller that sets `amount` afterwards has to apply the factor itself.
    emitter->amount = std::max(1, int(float(tpl.amount) * particle_factor));
    emitter->position = at + dir * 0.02f;
    emitter->rotation = angles(basis(shortest_turn({0, 0, 1}, dir)));
    emitter->emitting = true;
    emitter->after(lasts, [emitter] { emitter->retire(); });
    return emitter;
}

// The caller owns the quad until it is added. Its material is its own, so picture and colour can
// be changed without touching other quads.
std::unique_ptr<Visual> FX::_soft_quad(Color color, float size) {
    auto quad = std::make_unique<Visual>();
    quad->name = "SoftQuad";
    quad->mesh = Mesh::quad({size, size});
    quad->material = std::make_shared<Material>();
    quad->material->color = color;
    quad->material->picture = pictures::spot();
    quad->material->unlit = quad->material->faces_camera = true;
    quad->material->way = Material::BLEND;
    quad->shadow = Visual::NONE;
    return quad;
}

// Zero also tells `_decal` that marks cannot cling to what is behind them, so that it has to
// shrink those that overhang.
float FX::clings() { return view::has_card() ? 0.15f : 0; }

// A mark whose rim would hang in the air is made smaller until it fits.
static float fitting(Vec3 at, Vec3 normal, float size) {
    constexpr float OFF = 0.1f, DEEP = 0.3f, SMALL = 0.15f;      // m: before the wall, to there behind it; nobody sees smaller ones hang
    const Basis wall = basis(shortest_turn({0, 0, 1}, normal));
    const Vec3 before = at + normal * OFF;
    // The size found for one way is carried on to the next, so the mark ends small enough for all
    // four. With no hold at all, 0.3 goes to 0.225, 0.169 and 0.127 and stops there. Marks of 0.15
    // or less, such as bullet holes, are not tested.
    for (const Vec3 way : {wall.x, -wall.x, wall.y, -wall.y})
        for (; size > SMALL; size *= 0.75f) {
            const Vec3 rim = before + way * (size * 0.4f);
            // The rim is held if something stands between it and the middle, as in a corner, or if
            // there is wall within reach behind it.
            if (physics::ray(before, rim, C::L_WORLD) || physics::ray(rim, rim - normal * DEEP, C::L_WORLD)) break;
        }
    return size;
}

// Lays a mark on a surface, or does nothing if it cannot. With `attach` it becomes a child of that
// node and moves with it. With `folds` it takes its shape from that node; if there is none, or no
// shape comes of it, no mark is made.
void FX::_decal(Vec3 at, Vec3 normal, std::shared_ptr<Texture> picture, float size, Node* attach, bool folds) {
    if (!somewhere(at) || !somewhere(normal) || !in_scene() || max_decals <= 0) return;
    static std::map<const Texture*, std::shared_ptr<Material>> materials;    // so that equal marks are one draw call
    // Keyed by address. That works because the material keeps its picture, so the address cannot
    // pass to another texture.
    std::shared_ptr<Material>& material = materials[picture.get()];
    if (!material) {
        material = std::make_shared<Material>();
        material->picture = picture;
        material->way = Material::BLEND;
        material->clings = clings();
        material->priority = -10;            // under smoke and glass
        material->rough = 0.7f;
    }
    // The picture is first turned by chance about its own axis and then laid on the wall, so equal
    // marks do not look alike.
    const Basis on_wall = basis(shortest_turn({0, 0, 1}, normal) * turn_about({0, 0, 1}, luck.uniform(0, 2 * PI)));
    static const auto flat = Mesh::quad({1, 1});
    const auto folded = folds && attach ? folded_mark(*attach, {on_wall, at}, size) : nullptr;
    if (folds && !folded) return;
    Visual* const mark = (attach && attach->in_scene() ? attach : this)->add<Visual>("Mark");
    mark->mesh = folded ? folded : flat;
    mark->material = material;
    mark->shadow = Visual::NONE;
    mark->to = 60;
    mark->fade = 10;
    if (!attach && clings() <= 0) size = fitting(at, normal, size);
    // A folded mesh was already made at its size and place, so it gets no scale. The flat one is a
    // unit quad, scaled here and lifted 1 cm so that it does not flicker against the wall.
    mark->set_world(folded ? Transform{on_wall, at} : Transform{scaled(on_wall, {size, size, 1}), at + normal * 0.01f});
    _decals.push_back(mark);
    while (int(_decals.size()) > max_decals) {
        // The entry may be empty by now, if the mark went with the node it was attached to; it is
        // dropped from the list all the same.
        if (Visual* const oldest = _decals.front().get()) oldest->retire();
        _decals.pop_front();
    }
}

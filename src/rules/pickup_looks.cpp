/*
 * Builds the nodes that show money, items, shops, the garage and the elevator doors, and the brief
 * flash when something is taken. Most of the public functions add a root node and hang parts below
 * it through show(), write(), lamp(), halo() and shine(). Who may take a thing is not decided
 * here: callers keep the returned node and move, hide or retire it. Parts from mark() and words()
 * resize themselves with the camera's distance while the thing keeps its size. item() and flash()
 * read colours from KINDS, and glow materials are shared, so changing one changes it wherever it
 * is used.
 */
#include "rules/pickup_looks.h"

#include "city/world.h"
#include "core/game.h"
#include "core/kit.h"
#include "core/light_column.h"
#include "core/mats.h"
#include "core/settings.h"
#include "core/ui_kit.h"
#include "effects/pictures.h"

#include "platform/camera.h"
#include "platform/font.h"
#include "platform/image.h"
#include "platform/light.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

namespace {

// How far an item's ring lies below its middle. Pickups puts items 0.38 or 0.5 m above the ground,
// so at rest the ring is 0.05 or 0.17 m above it.
constexpr float RIM_BELOW = 0.33f;               // m
// Looms uses SEEN as well: growing ends where the parts go out of sight.
constexpr float SEEN = 120, FADES = 15;          // m
constexpr float LIT_TO = 45, LIGHT_FADES = 10;   // m

// Returns the part, so that a caller can go on to set its shadow or rotation. The position is
// overwritten even when none is given, so another one has to be set after this call, as halo()
// does.
Visual* show(Visual* part, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> material, Vec3 at = {}) {
    part->mesh = std::move(mesh);
    part->material = std::move(material);
    part->position = at;
    part->to = SEEN, part->fade = FADES;
    return part;
}
Visual* show(Node* below, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> material, Vec3 at = {}) {
    return show(below->add<Visual>(), std::move(mesh), std::move(material), at);
}

// With Settings::web() no light is made, and a thing has only its glowing materials.
void lamp(Node* below, Color color, float energy, float range) {
    if (Settings::web()) return;
    Light* const light = below->add<Light>();
    light->color = color, light->energy = energy, light->range = range;
    light->to = LIT_TO, light->fade = LIGHT_FADES;
}

// Grows with the way to it, while the thing that it belongs to keeps its size. Its lower edge stays where it is.
template <class Shown> struct Looms : Shown {
    // half matters only for what has to keep its lower edge. At 0 the part grows about its middle
    // and its position is left alone.
    float most = 1, half = 0;                    // times its size; m from its middle down to that edge
    bool pales = false;                          // from afar a street belongs to the signs of its houses
    void step(float dt) override {
        constexpr float TRUE_TO = 9, WHOLE_TO = 15;          // m
        Shown::step(dt);
        const Camera* const eye = Camera::current();
        // The size is the distance in units of 9 m, held between 1 and most. With most = 3.2 it is
        // 1 up to 9 m, 2 at 18 m and 3.2 from 28.8 m on. Without a camera the distance counts as
        // 0, which gives 1.
        const float far = eye ? length(eye->world_place().origin - this->world_place().origin) : 0, size = far < SEEN ? std::clamp(far / TRUE_TO, 1.0f, most) : 1;
        // Only the change since the last frame is added, so this has to come before the new scale
        // is stored. Growing from 1 to 3.2 with half = 0.15 lifts the middle by 0.33 m in all. A
        // position set from outside later must allow for the lift already made.
        this->position.y += half * (size - this->scale.y);
        this->scale = {size, size, size};
        // Fades with the square of the distance: full up to 15 m, a quarter at 30 m. The inner
        // max() keeps the divisor from reaching 0 when the camera is at the words.
        if (pales) this->opacity = std::min(WHOLE_TO * WHOLE_TO / std::max(far * far, 1.0f), 1.0f);
    }
};

// Sets the height from scratch, so it belongs right after the text is created, before Looms has
// shifted it.
void write(FloatingText* words, std::string_view text, float height, int size, float metres_per_pixel, Color color, int outline) {
    words->text = text;
    words->font = UiKit::font();
    words->size = size, words->outline = outline;
    words->metres_per_pixel = metres_per_pixel;
    words->color = color;
    words->position = UP * height;
    words->to = SEEN, words->fade = FADES;
}

// These values index shapes in glow(), so both have to keep the same order.
enum Glow { ON_GROUND, BEHIND, FLASH };

// Makes one material for each pair of colour and kind and hands the same one out again. Flash
// fades through its own opacity, which leaves the shared material untouched.
std::shared_ptr<Material> glow(Color color, Glow kind) {
    const auto round = [](float falls) {
        constexpr int SIZE = 64;
        Image picture(SIZE, SIZE);
        for (int y = 0; y < SIZE; ++y)
            for (int x = 0; x < SIZE; ++x) {
                // Distance from the middle of the picture: 0 there, 1 at the middle of an edge,
                // about 1.41 in a corner.
                const float half = (SIZE - 1) / 2.0f, far = length(Vec2{(float(x) - half) / half, (float(y) - half) / half});
                // Corners lie farther out than 1. Without max() a negative number would be raised
                // to 1.5, which gives NaN instead of a clear pixel.
                picture.set(x, y, {1, 1, 1, 0.55f * std::pow(std::max(1 - far, 0.0f), falls)});
            }
        return texture(picture);
    };
    static const std::shared_ptr<Texture> shapes[] = {round(1), round(1.5f), pictures::glow()};
    static std::map<std::tuple<float, float, float, Glow>, std::shared_ptr<Material>> made;
    // A key that is new gets an empty pointer here, and the block below fills it in place through
    // the reference.
    auto& material = made[{color.r, color.g, color.b, kind}];
    if (!material) {
        material = std::make_shared<Material>();
        material->color = color;
        material->picture = shapes[kind];
        material->unlit = true;
        material->faces_camera = kind != ON_GROUND;
        material->way = Material::ADD;
        material->priority = -1;
    }
    return material;
}

// On the ground. It stays where it is while the thing above it turns.
void halo(Node* under, const World* world, Color color) {
    static const auto square = Mesh::quad({1.3f, 1.3f});
    Visual* const disc = show(pickup_looks::mark(*under), square, glow(color, ON_GROUND));
    disc->name = "PickHalo";
    // Free standing, it doesn't follow its parent, so the position below is one in the world. That
    // takes under->position for a world position too, which holds for things that stand() adds to
    // the game.
    disc->free_standing = true;
    disc->shadow = Visual::NONE;
    disc->rotation = {-PI / 2, 0, 0};
    const Vec3 at = under->position;
    // Set after show(), which has put the disc at the origin. The 4 cm keep it clear of the
    // ground's own surface; without a world the thing's own height has to do.
    disc->position = {at.x, (world ? world->ground_base(at.x, at.z) : at.y) + 0.04f, at.z};
}

// Behind a thing, so that dark metal stands out from a dark street, too.
void shine(Node* behind, Color color) {
    static const auto square = Mesh::quad({1.9f, 1.9f});
    show(pickup_looks::mark(*behind), square, glow(color * 1.4f, BEHIND))->shadow = Visual::NONE;
}

// One word over a thing, to be read from 30 m.
FloatingText* words(Node& over) {
    // The text is still empty; write() fills it in. Signs of shops and the elevator use a plain
    // FloatingText instead and don't grow.
    auto* const letters = over.add<Looms<FloatingText>>();
    letters->most = 3.2f, letters->half = 0.15f, letters->pales = true;
    return letters;
}

// What is left of a thing for a moment when somebody takes it.
struct Flash : Visual {
    // Share of its life that has passed, from 0 to 1, not seconds.
    float t = 0;
    void step(float dt) override {
        constexpr float LASTS = 0.3f, GROWS = 1.8f;          // s; times
        t += dt / LASTS;
        if (t >= 1) return retire();
        // The root makes it burst open first and slow down later: after a quarter of its time it
        // has done half its growing and is 1.4 times its size.
        scale = Vec3{1, 1, 1} * lerp(1.0f, GROWS, std::sqrt(t));
        opacity = 1 - t;
    }
};

constexpr Color GREEN{0.3f, 1, 0.4f};

// A bundle in a paper band. It glows a little, so that one finds it at night.
std::shared_ptr<Material> banknotes() {
    // Drawn once, at the first call; later bundles share the material.
    static const auto notes = [] {
        constexpr int WIDE = 64, HIGH = 32, BAND = 7, EDGE = 3, FRAME = 7;       // pixels
        constexpr Color PAPER{0.95f, 0.91f, 0.78f}, INK{0.07f, 0.33f, 0.15f}, PALE{0.5f, 0.82f, 0.46f};
        Image picture(WIDE, HIGH);
        for (int y = 0; y < HIGH; ++y)
            for (int x = 0; x < WIDE; ++x) {
                const int inside = std::min({x, y, WIDE - 1 - x, HIGH - 1 - y});
                // Doubling x avoids half pixels: the band covers columns 25 to 38, 14 pixels in
                // the very middle. It is tested first, so it runs across the frame, which is 4
                // pixels wide and starts 3 from the edge.
                picture.set(x, y, std::abs(2 * x + 1 - WIDE) < 2 * BAND ? PAPER : inside >= EDGE && inside < FRAME ? INK : PALE);
            }
        const auto m = std::make_shared<Material>();
        m->picture = m->glow_map = texture(picture);
        m->rough = 0.7f;
        m->glow = {0.2f, 1, 0.3f}, m->glow_energy = 1.6f;
        return m;
    }();
    return notes;
}

Node* stand(Game& game, const char* name, Vec3 at) {
    Node* const thing = game.add(name);
    thing->position = at;
    return thing;
}

void health(Node* below) {
    static const auto cross = Mats::neon({3, 0.2f, 0.2f});
    show(below, Mesh::box({0.55f, 0.55f, 0.55f}), Mats::color({1, 1, 1}, 0.4f));
    // The bars are 0.58 deep and the box 0.55, so the cross stands out on two opposite sides. At
    // equal depth the surfaces would coincide and flicker.
    show(below, Mesh::box({0.14f, 0.42f, 0.58f}), cross);
    show(below, Mesh::box({0.42f, 0.14f, 0.58f}), cross);
}

void armor(Node* below) { show(below, Mesh::tube(0.34f, 0.26f, 0.5f, 6), Mats::color({0.15f, 0.3f, 0.7f}, 0.35f, 0.5f, {0.2f, 0.4f, 1})); }

void bribe(Node* below) {
    show(below, Mesh::tube(0.32f, 0.32f, 0.08f, 5), Mats::color({1, 0.78f, 0.15f}, 0.25f, 0.9f, {1, 0.7f, 0.1f}, 1.2f))->rotation = {PI / 2, 0, 0};
}

constexpr Color GOLDEN{1, 0.85f, 0.3f};

// Most are built here, weapons come out of a file of models.
struct Kind {
    std::string_view type, words;                // over it; "": its shape tells enough
    Color glow;
    // Null for a thing that comes as a model; then file and node must be given, since
    // place_model() uses both.
    void (*build)(Node* below);
    const char *file = nullptr, *node = nullptr;
    // turned is about the upright axis, tilted about z. The tilt also raises the words in item(),
    // so its default counts for things built here as well.
    float scale = 1, turned = 0, tilted = 0.35f; // rad: its muzzle or its point up
};
constexpr Kind KINDS[] = {
    {"health",    "",          {1, 0.2f, 0.25f},  health},
    {"armor",     "ARMOR",     {0.3f, 0.6f, 1},   armor},
    {"bribe",     "BRIBE",     {1, 0.8f, 0.15f},  bribe},
    {"pistol",    "AMMO",      GOLDEN, nullptr, "weapons", "Pistol",     2.2f},
    {"smg",       "AMMO",      GOLDEN, nullptr, "weapons", "SMG",        2.2f},
    {"w_uzi",     "MICRO SMG", GOLDEN, nullptr, "zg_guns", "ZG_Uzi",     2.2f, PI / 2},
    {"w_sniper",  "SNIPER",    GOLDEN, nullptr, "zg_guns", "ZG_Sniper",  1.6f, PI / 2},
    {"w_rpg",     "ROCKETS",   GOLDEN, nullptr, "zg_guns", "ZG_RPG",     1.6f, PI / 2},
    {"w_katana",  "KATANA",    GOLDEN, nullptr, "zg_guns", "ZG_Katana",  1.6f, PI / 2, 1.1f},
    {"w_machete", "MACHETE",   GOLDEN, nullptr, "zg_guns", "ZG_Machete", 1.6f, PI / 2, 1.1f},
};

void place_model(Node* below, const Kind& kind) {
    const auto models = Kit::load_glb(kind.file);
    Node* const wanted = models ? models->find(kind.node) : nullptr;
    if (!wanted) return;                         // whoever takes it gets it all the same
    Node* const held_up = below->add<Node>("HeldUp");
    // A steeper thing is held higher: 0.175 m for a tilt of 0.35, 0.55 m for a blade at 1.1.
    held_up->position = UP * (0.5f * kind.tilted);
    held_up->rotation = {0, 0, kind.tilted};
    Node* const model = held_up->add(wanted->take_out());
    // Drops whatever place the model had in its file. The turn goes on the model and the tilt on
    // its holder, so the thing is turned first and then tilted as a whole.
    model->position = {};
    model->rotation = {0, kind.turned, 0};
    model->scale = Vec3{1, 1, 1} * kind.scale;
    // Parts of a model don't pass through show(), so they get their range of sight here.
    for (Visual* part : model->all<Visual>()) part->to = SEEN, part->fade = FADES;
}

// Somewhere to stop and pay: a ring on the ground, and letters over it.
Node* place(Game& game, std::string_view words, Color color, float wide, Vec3 at) {
    Node* const thing = stand(game, "Shop", at);
    show(thing, Mesh::ring(wide - 0.2f, wide), Mats::neon(color))->shadow = Visual::NONE;
    write(thing->add<FloatingText>(), words, 2.2f, 64, 0.006f, {2, 2, 2}, 8);
    return thing;
}

}  // namespace

void pickup_looks::flash(Game& game, std::string_view type, Vec3 at, float size) {
    const auto kind = std::find_if(std::begin(KINDS), std::end(KINDS), [&](const Kind& one) { return one.type == type; });
    // Added to the game and not to the thing, which is hidden or retired at the same moment and
    // would take the flash with it.
    Flash* const light = game.add<Flash>("PickFlash");
    light->mesh = Mesh::quad({size, size});
    // A type that isn't in the table, such as "" for money, flashes green.
    light->material = glow(kind == std::end(KINDS) ? GREEN : kind->glow, FLASH);
    light->shadow = Visual::NONE;
    light->position = at + UP * size * 0.3f;     // or the ground would cut it off in a straight line
}

Visual* pickup_looks::mark(Node& below) {
    auto* const shown = below.add<Looms<Visual>>();
    // half stays 0, so it grows about its middle, up to 1.8 times at 16.2 m.
    shown->most = 1.8f;
    return shown;
}

// Works from the resting height at.y and not from the last frame, so the bobbing can't drift. x
// and z stay as they were.
void pickup_looks::hover(Node& thing, Vec3 at, float turned, float lifted) {
    thing.rotation.y = turned;
    thing.position.y = at.y + lifted;
}

Node* pickup_looks::stash(Game& game, Vec3 at) {
    Node* const thing = stand(game, "Stash", at);
    show(thing, Mesh::box({0.32f, 0.12f, 0.16f}), banknotes());
    write(words(*thing), "$", 0.4f, 96, 0.004f, {0.5f, 3, 0.6f}, 12);
    shine(thing, GREEN);
    lamp(thing, GREEN, 0.8f, 2.5f);
    return thing;
}

Node* pickup_looks::dropped_cash(Game& game, Vec3 at) {
    Node* const thing = stand(game, "Cash", at);
    show(thing, Mesh::box({0.25f, 0.08f, 0.12f}), banknotes());
    return thing;
}

Node* pickup_looks::item(Game& game, std::string_view type, Vec3 at) {
    static const auto rim = Mesh::ring(0.6f, 0.7f);
    Node* const thing = stand(game, "Item", at);
    // A type that isn't in the table leaves a bare node without any parts.
    for (const Kind& kind : KINDS) {
        if (kind.type != type) continue;
        kind.build ? kind.build(thing) : place_model(thing, kind);
        halo(thing, game.world, kind.glow);
        shine(thing, kind.glow);
        show(pickup_looks::mark(*thing), rim, Mats::neon(kind.glow * 1.5f), -UP * RIM_BELOW)->shadow = Visual::NONE;
        // Above the tilted thing: 0.925 m for a gun, 1.3 m for a blade.
        if (!kind.words.empty()) write(words(*thing), kind.words, 0.75f + 0.5f * kind.tilted, 64, 0.0045f, kind.glow * 1.6f, 12);
        if (!type.starts_with("w_")) lamp(thing, kind.glow, 0.9f, 2.8f);
    }
    return thing;
}

Node* pickup_looks::shop(Game& game, bool guns, Vec3 at) {
    return place(game, guns ? "GUN LOCKER\n$" : "HARDWARE\n$", guns ? Color{3, 2, 0.4f} : Color{0.6f, 2.5f, 3}, 1.3f, at);
}

Node* pickup_looks::mask(Node& below, Vec3 at) {
    constexpr Color RED{1, 0.25f, 0.2f};
    Node* const thing = below.add<Node>("Mask");
    thing->position = at;
    Visual* const head = show(thing, Mesh::ball(0.35f), Mats::neon(RED));
    head->scale = {1, 0.86f, 1};
    // Hangs below the head, so the head's flattening to 0.86 applies to this bar and its height
    // too.
    show(head, Mesh::box({0.5f, 0.12f, 0.12f}), Mats::color({0.02f, 0.02f, 0.02f}), {0, 0.05f, 0.3f});
    shine(thing, RED);
    write(words(*thing), "MAYHEM", 0.5f, 64, 0.0045f, RED * 2, 12);
    return thing;
}

void pickup_looks::garage(Game& game, Vec3 at) { place(game, "$250", {1.8f, 0.6f, 0.1f}, 2.6f, at); }

void pickup_looks::elevator_mark(Game& game, Vec3 at) {
    Node* const mark = stand(game, "ElevatorMark", at);
    Visual* const column = mark->add(light_column({1.6f, 1.3f, 0.2f, 0.35f}, 0.9f, 1.4f));
    column->position = UP * 0.7f;
    // The column comes ready made and not from show(), so its range is set by hand.
    column->to = SEEN, column->fade = FADES;
    write(mark->add<FloatingText>(), "ELEVATOR", 2.2f, 64, 0.006f, GOLDEN * 1.4f, 8);
}

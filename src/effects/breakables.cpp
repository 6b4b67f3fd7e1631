/*
 * Takes hit points from the street's things and turns one whose points run out into shards, leaves
 * or a loose body. hit_body and hit_area look up indices into items and hand each blow to damage,
 * which refuses broken things, so that _break runs once for each. _break clears the solid shapes,
 * then lets _loosen or _throw_off swap the batched picture for a model of its own. A broken item
 * keeps its index, which lamps_out uses as its key.
 */
#include "effects/breakables.h"

#include "core/sfx.h"
#include "effects/breakables_kinds.h"
#include "effects/fx.h"

#include "platform/light.h"
#include "platform/random.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

// What a blow does to the street's things.

namespace {

constexpr float SPRAYS = 18;    // s that a broken hydrant gives water

void play(std::string_view name, Vec3 at, float db = 0) {
    if (Sfx::I) Sfx::I->play(name, at, db);
}

// A whole hedge in the air, wherever the car goes.
void throw_leaves(FX& fx, const Breakables::Item& hedge) {
    Emitter* const leaves = fx._emit(*fx.shard_tpl, hedge.pos, UP);
    if (!leaves) return;
    leaves->amount = 110;
    leaves->life = 1.6f;
    leaves->area = {1.8f, 0.6f, 0.7f};
    leaves->spread = 1.2f;
    leaves->speed = {1, 5}, leaves->drag = 2.2f, leaves->gravity = {0, -5, 0};
    leaves->size = {0.05f, 0.12f};
    leaves->colors = {{0.26f, 0.58f, 0.14f, 1}, {0.30f, 0.60f, 0.16f, 1}, {0.30f, 0.60f, 0.16f, 0}};
}

}  // namespace

void Breakables::damage(int index, float amount, Vec3 impulse, Vec3 at) {
    // A blow whose impulse fails somewhere() is dropped whole, while a bad point only falls back
    // to the item's own pos below.
    if (index < 0 || index >= int(items.size()) || items[index].broken || !somewhere(impulse)) return;
    Item& item = items[index];
    item.hp -= amount;
    if (item.hp <= 0) _break(index, impulse, somewhere(at) ? at : item.pos);
}

bool Breakables::hit_body(Body* body, float amount, Vec3 impulse, Vec3 at, const Shape* shape) {
    const int index = item_of(body, shape, at);
    if (index < 0) return false;
    // A palm takes a quarter here: with 160 hp it falls only after 640 in direct hits, but
    // hit_area passes the full amount.
    damage(index, items[index].kind == "Palm" ? amount / 4 : amount, impulse, at);
    return true;
}

int Breakables::hit_area(Vec3 centre, float radius, float amount, float impulse) {
    if (!somewhere(centre)) return 0;
    const std::vector<int> hit = near(centre, radius);
    // The 0.6 m of lift goes in before the direction is made: a thing 3 m off at the same height
    // gets about a fifth of the impulse upwards.
    for (const int i : hit) damage(i, amount, unit(items[i].pos - centre + UP * 0.6f) * impulse, items[i].pos);
    return int(hit.size());
}

int Breakables::hit_area(Vec3 centre, float radius, float amount, Vec3 impulse) {
    const std::vector<int> hit = near(centre, radius);
    for (const int i : hit) damage(i, amount, impulse, items[i].pos);
    return int(hit.size());
}

void Breakables::_break(int index, Vec3 impulse, Vec3 at) {
    Item& item = items[index];
    const BreakableKind& kind = breakable_kind(item.kind);
    item.broken = true;
    // Without this the street would keep an unseen obstacle where the thing stood.
    for (Shape* shape : alive(item.shapes)) shape->retire();
    item.shapes.clear();
    const Vec3 push = impulse / kind.kg;

    if (item.kind == "Glass") {    // nothing is left but shards
        _loosen(item)->retire();
        if (fx) fx->_emit(*fx->glass_fall_tpl, item.pos, UP), fx->_emit(*fx->shard_tpl, at, length(impulse) > 0 ? unit(impulse) : UP);
        play("imp_glass", item.pos, 3);
        return;
    }
    if (item.kind == "Hedge") {
        _loosen(item)->retire();
        if (fx) throw_leaves(*fx, item);
        play("bump", item.pos, -4);
        return;
    }
    if (item.kind == "StreetLamp" || item.kind == "TrafficLight" || item.kind == "Palm" || item.kind == "StreetSign") {
        // Tall things turn over their foot, away from the blow.
        const Vec3 way = length(level(push)) > 0.01f ? unit(level(push)) : Vec3{0, 0, 1};
        // The axis is square to the blow, so the top goes over with it. A level push of 4 m/s is
        // held to 3 and halved to 1.5, with a spin of 1.4.
        _throw_off(item, way * std::min(length(level(push)), 3.0f) * 0.5f, cross(UP, way) * std::clamp(length(push) * 0.35f, 0.5f, 1.6f));
        play("crash", item.pos, -6);
    } else {
        _throw_off(item, push + UP * luck.uniform(0.6f, 1.6f), {luck.uniform(-4, 4), luck.uniform(-3, 3), luck.uniform(-4, 4)});
        play("bump", item.pos, -4);
    }
    // Comes after the throw, because _put_out darkens the model that _loosen has put into
    // item.loose.
    if (item.kind == "StreetLamp") _put_out(index);
    if (item.kind == "Hydrant" && fx) fx->fountain(item.base, SPRAYS);
}

// The light that stands at the lamp's head goes dark for good, and with it what it lit.
void Breakables::find_lights() {
    for (Light* light : scene::current()->all<Light>())
        if (light->stands) _standing_lights.push_back(light);
}

void Breakables::_put_out(int index) {
    if (_standing_lights.empty() && scene::current()) find_lights();
    const Vec3 head = items[index].mxf * Vec3{0, 7.4f, 2.4f};
    Light* nearest = nullptr;
    float least = 2;
    for (Light* light : alive(_standing_lights))
        if (const float far = length(light->world_place().origin - head); far < least) least = far, nearest = light;
    // Stays null when no standing light is within 2 m of the head, so readers must check the
    // handle.
    lamps_out[index] = nearest;
    if (nearest) nearest->visible = false;
    if (Node* const fallen = items[index].loose.get())
        for (Visual* part : fallen->all<Visual>())
            for (size_t surface = 0; part->mesh && surface < part->mesh->surfaces().size(); ++surface) {
                const auto lit = part->in_effect(int(surface));
                if (lit->glow_energy <= 0) continue;
                // A copy, since other lamps can share this material and would go dark with it.
                const auto dark = std::make_shared<Material>(*lit);
                dark->glow_energy = 0;
                part->materials.resize(part->mesh->surfaces().size());
                part->materials[surface] = dark;
            }
    if (fx) fx->sparks(head, UP * -1, 1.3f, false);
}

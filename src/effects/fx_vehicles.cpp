/*
 * Makes the smoke of tyres and the foam behind boats, all from the smoke template. `tyre_smoke` is
 * a single burst that looks after itself, while the two `make_` methods hand over a lasting
 * emitter, switched off, which the caller owns, adds and turns on.
 */
#include "effects/fx.h"
#include "effects/pictures.h"

#include "platform/assets.h"

#include <algorithm>

// Rubber, foam.

namespace {

std::unique_ptr<Emitter> running(const Emitter& like) {
    std::unique_ptr<Node> copy = copy_of(like);
    auto emitter = std::unique_ptr<Emitter>(static_cast<Emitter*>(copy.release()));
    emitter->once = false;
    emitter->burst = 0;
    emitter->emitting = false;
    return emitter;
}

}  // namespace

void FX::tyre_smoke(Vec3 at, Vec3 velocity, float strength) {
    // A wheel that stands still has no direction to take, so its smoke goes up.
    const Vec3 dir = length(velocity) > 0.001f ? unit(velocity) : UP;
    Emitter* const smoke = _emit(*smoke_tpl, at, dir);
    if (!smoke) return;
    // With a factor of 1, strength 1 gives 10 puffs, 0.3 is raised to 6 and 3 is held at 22.
    smoke->amount = std::clamp(int(10 * strength * particle_factor), 6, 22);
    smoke->speed = {0.5f + 0.5f * strength, 1.2f + 1.4f * strength};
    for (Color& color : smoke->colors) color = {0.86f, 0.86f, 0.87f, color.a * 0.8f};
}

std::unique_ptr<Emitter> FX::make_skid_emitter() {
    auto smoke = running(*smoke_tpl);
    smoke->name = "Skid";
    smoke->amount = std::max(18, int(24 * particle_factor));
    smoke->life = 2.15f;
    smoke->gravity = {0, 0.5f, 0};             // warm: it rises
    smoke->speed = {0.3f, 1};
    smoke->direction = UP;
    smoke->spread = 0.9f;
    smoke->size = {1, 1.5f};
    smoke->sizes = {0.7f, 1.9f, 2.7f};
    // Denser than the template: its alphas 0.5, 0.3 and 0 become 0.75, 0.45 and 0.
    for (Color& color : smoke->colors) color = {0.88f, 0.88f, 0.89f, std::min(color.a * 1.5f, 1.0f)};
    return smoke;
}

std::unique_ptr<Emitter> FX::make_wake_emitter(bool centre) {
    auto foam = running(*smoke_tpl);
    foam->name = "Wake";
    // A material of its own, since the changes below would otherwise reach whatever else holds the
    // same one. The smoke's shader has to go because it hides what lies low above height zero.
    foam->material = std::make_shared<Material>(*foam->material);
    foam->material->shader = nullptr;
    foam->material->faces_camera = false;
    foam->mesh = Mesh::quad({1, 1});
    foam->rotation = {-PI / 2, 0, 0};            // flat on the water
    foam->amount = 180;                          // one every half metre behind a fast boat
    foam->life = centre ? 2.2f : 3.2f;
    foam->size = Vec2{1, 1} * (centre ? 1.3f : 1.0f);
    foam->sizes = {0.7f, 1.3f, 2};
    foam->colors = {{0.9f, 0.95f, 0.98f, 0.30f}, {0.8f, 0.88f, 0.92f, 0.16f}, {0.8f, 0.88f, 0.92f, 0}};
    foam->gravity = {};
    foam->drag = 0;
    foam->speed = {0.05f, 0.3f};
    foam->spread = 0.2f;
    foam->spin = {-0.3f, 0.3f};
    return foam;
}

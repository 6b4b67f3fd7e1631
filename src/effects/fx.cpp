/*
 * Keeps the pools behind muzzle flashes, other flashes, tracers and shells, and moves them on in
 * each step. entered() creates their nodes once, hidden, so that an effect only has to wake a
 * member that exists. _light_up() does that for both kinds of flash, and step() ages what is awake
 * and hides it when its time is over. Entering must therefore come before the first flash.
 */
#include "effects/fx.h"
#include "effects/pictures.h"

#include "platform/light.h"
#include "platform/random.h"

#include <algorithm>
#include <utility>

// The pools of the effects, and what they do in a step.

namespace {

constexpr int MUZZLES = 12, FLASHES = 8, TRACERS = 48, SHELLS = 24;
constexpr float GRAVITY = 9.8f;

// Makes a new material on each call, so whoever wants to share one has to keep it.
std::shared_ptr<Material> glowing(Color color) {
    auto material = std::make_shared<Material>();
    material->color = color;
    material->unlit = material->both_sides = true;
    material->way = Material::ADD;
    return material;
}

}  // namespace

int FX::max_decals = 120;
float FX::particle_factor = 1;

void FX::entered() {
    for (auto [pool, count] : {std::pair{&_muzzles, MUZZLES}, {&_flashes, FLASHES}})
        for (int i = 0; i < count; ++i) {
            Flash flash;
            flash.quad = add(_soft_quad({1, 1, 1}, 1));
            // Under the quad, so that the light goes wherever the quad is moved.
            flash.light = flash.quad->add<Light>();
            flash.light->falloff = 2;
            flash.quad->visible = false;
            pool->push_back(flash);
        }
    for (Flash& flash : _flashes) flash.quad->material->picture = pictures::glow(), flash.quad->material->way = Material::ADD;
    // Seen from the side, fire leaves a muzzle in a tongue: two planes across.
    const auto side = Mesh::quad({1, 0.42f});
    const auto fire = glowing({2.4f, 2, 1.6f});
    fire->picture = pictures::tongue();
    // By reference, because the pool holds copies of the structs and the new pointers must end up
    // in those.
    for (Flash& flash : _muzzles) {
        flash.muzzle = add<Muzzle>("Muzzle");
        flash.quad->move_to(flash.muzzle);
        flash.tongue = flash.muzzle->add<Node>("Tongue");
        flash.tongue->rotation.y = -PI / 2;      // out along the muzzle's z
        flash.tongue->visible = false;
        // Two planes at right angles around the length, so that the tongue doesn't vanish when one
        // is seen edge on.
        for (const float turn : {0.0f, PI / 2}) {
            Visual* const plane = flash.tongue->add<Visual>();
            plane->mesh = side;
            plane->material = fire;
            plane->shadow = Visual::NONE;
            // Half its length forwards: the plane runs from 0 at the muzzle to 1, and scaling
            // stretches it away from the muzzle.
            plane->position.x = 0.5f;
            plane->rotation.x = turn;
        }
    }
    const auto streak = Mesh::quad({1, 1});
    for (int i = 0; i < TRACERS; ++i) {
        Tracer tracer;
        tracer.streak = add<Visual>("Tracer");
        tracer.streak->mesh = streak;
        // One material per tracer, while the mesh of the streak is shared.
        tracer.streak->material = glowing({1, 0.8f, 0.4f});
        tracer.streak->material->picture = pictures::streak();
        tracer.streak->shadow = Visual::NONE;
        tracer.streak->visible = false;
        _tracers.push_back(tracer);
    }
    const auto shell = Mesh::tube(0.004f, 0.005f, 0.024f, 6);
    const auto brass = std::make_shared<Material>();
    brass->color = {0.86f, 0.62f, 0.26f};
    brass->metal = 0.35f;                        // all metal, it would mirror the dark side of the sky
    brass->rough = 0.3f;
    for (int i = 0; i < SHELLS; ++i) {
        Shell one;
        one.mesh = add<Visual>("Shell");
        one.mesh->mesh = shell;
        one.mesh->material = brass;
        one.mesh->to = 12;
        one.mesh->shadow = Visual::NONE;
        one.mesh->visible = false;
        _shells.push_back(one);
    }
}

void FX::step(float dt) {
    _splat_t = std::max(_splat_t - dt, 0.0f);
    _pool_t = std::max(_pool_t - dt, 0.0f);
    for (auto* pool : {&_muzzles, &_flashes})
        for (Flash& flash : *pool) {
            // A new flash passes its first step unchanged, so one that burns 0.05 s is seen even
            // if a step takes 0.1 s. Idle ones are sorted out first and keep their flag.
            if (flash.left <= 0 || std::exchange(flash.fresh, false)) continue;            // seen once, however slow the pictures come
            flash.left -= dt;
            // Falls evenly from 1 to 0 over the flash's life and dims quad and light alike.
            const float k = std::max(flash.left / flash.life, 0.0f);
            flash.quad->visible = k > 0;
            flash.quad->opacity = k;
            // The tongue goes before the glow: in a flash of 0.1 s, after some 0.065 s.
            if (flash.tongue) flash.tongue->visible = k > 0.35f;
            flash.light->energy = flash.energy * k;
        }
    for (Tracer& tracer : _tracers) {
        if (!tracer.streak->visible) continue;
        if (std::exchange(tracer.fresh, false)) continue;            // its first picture shows it at the muzzle
        tracer.at += tracer.speed * dt;
        // The streak grows out of the muzzle and shrinks into its goal. With length 3 and far 20,
        // at = 2 shows 0 to 2 and at = 22 shows 19 to 20; at 23 the tail arrives and the tracer is
        // hidden.
        const float head = std::min(tracer.at, tracer.far), tail = std::max(tracer.at - tracer.length, 0.0f);
        tracer.streak->visible = tail < tracer.far;
        tracer.show(tail, head);
    }
    for (Shell& shell : _shells) {
        // A shell is idle once its time is up, and falls freely until then, with no look at the
        // ground.
        if (shell.left <= 0) continue;
        shell.left -= dt;
        shell.velocity.y -= GRAVITY * dt;
        shell.mesh->position += shell.velocity * dt;
        shell.mesh->rotation += shell.spin * dt;
        shell.mesh->visible = shell.left > 0;
    }
}

// The flash that has burnt longest gives way.
FX::Flash& FX::_light_up(std::vector<Flash>& pool, Vec3 at, Color color, float size, float energy, float life) {
    // The least time left wins, so spent flashes are taken before burning ones. The pool must not
    // be empty.
    Flash& flash = *std::min_element(pool.begin(), pool.end(), [](const Flash& a, const Flash& b) { return a.left < b.left; });
    flash.left = flash.life = life;
    // Tells step() to leave this flash alone once.
    flash.fresh = true;
    flash.energy = energy;
    flash.quad->material->color = color;
    flash.quad->position = at;
    flash.quad->scale = Vec3{1, 1, 1} * size;
    flash.quad->opacity = 1;
    flash.quad->visible = true;
    // Brings a colour brighter than 1 down to 1 at its strongest channel, since `energy` carries
    // the brightness: {2.4, 2, 1.6} becomes {1, 0.83, 0.67}. The 1 in the list leaves darker
    // colours as they are and rules out a division by 0.
    flash.light->color = color * (1 / std::max({color.r, color.g, color.b, 1.0f}));
    flash.light->energy = energy;
    return flash;
}

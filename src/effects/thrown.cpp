/*
 * Lets a grenade or bottle fly as a physics body until its time runs out or, for a bottle, until
 * something changes its course. Boom::throw_ sets it up and leaves it to itself; fixed_step then
 * counts down and hands the place back to the same Boom for the blast or the fire.
 */
#include "core/constants.h"
#include "core/sfx.h"
#include "effects/boom.h"

#include "platform/assets.h"
#include "platform/body.h"
#include "platform/visual.h"

#include <algorithm>

// Grenades and bottles in the air.

namespace {

constexpr float FUSE = 2.4f, BOTTLE_LASTS = 6;    // s
constexpr float RADIUS = 0.07f;                   // m

class Thrown : public Body {
public:
    Boom* boom = nullptr;
    bool bottle = false;
    float left = 0;

    void fixed_step(float dt) override {
        left -= dt;
        // A bottle breaks on whatever bends its way.
        const bool hit = bottle && _flew && length(velocity - _last - Vec3{0, -gravity * dt, 0}) > 1;
        _last = velocity;
        _flew = true;
        if (left > 0 && !hit) return;
        const Vec3 at = world_place().origin;
        if (bottle) boom->_molotov(at);
        else boom->explode(at);
        retire();
    }

private:
    // The speed at the last step. Less the pull of gravity, the change since then is what a
    // collision did: a bottle stopped by a wall at 10 m/s changes by about 10, well over 1.
    Vec3 _last;
    // The first step has no earlier speed to compare with, so it can't count as a hit.
    bool _flew = false;
};

}  // namespace

void Boom::throw_(std::string_view kind, Vec3 from, Vec3 velocity, Node* thrower) {
    if (!somewhere(from) || !somewhere(velocity) || !in_scene()) return;
    Thrown* const thing = add<Thrown>(kind);
    thing->boom = this;
    thing->bottle = kind == "molotov";
    thing->left = thing->bottle ? BOTTLE_LASTS : FUSE;
    thing->moves = Body::BY_PHYSICS;
    thing->layer = C::L_DEBRIS;
    thing->mask = C::GROUND | C::L_CAR;
    thing->kg = 0.5f;
    thing->bounce = 0.35f;
    thing->friction = 0.8f;
    thing->fast = true;
    thing->position = from;
    thing->add_shape("", Solid::sphere(RADIUS));
    thing->velocity = velocity;
    thing->spin = {9, 3, 5};
    // Otherwise it could strike the very body it is thrown from.
    if (Body* const owner = dynamic_cast<Body*>(thrower)) thing->pass_through(owner);

    Visual* const look = thing->add<Visual>();
    look->mesh = thing->bottle ? Mesh::tube(0.03f, 0.045f, 0.22f, 10) : Mesh::ball(RADIUS * 0.8f);
    look->material = std::make_shared<Material>();
    look->material->color = thing->bottle ? Color{0.16f, 0.34f, 0.18f} : Color{0.20f, 0.25f, 0.16f};
    look->material->rough = thing->bottle ? 0.15f : 0.6f;
    if (Sfx::I) Sfx::I->play("whoosh", from, -4, 0.15f, 3);
}

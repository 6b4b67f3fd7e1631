/*
 * Throws items and flies rockets. A thrown item is handed to game.boom with its start and velocity
 * and isn't followed here any more. A rocket becomes a visible node and an entry in rockets;
 * _rockets_update moves it a step at a time, and whatever its ray meets on that step makes it
 * explode. Both kinds of start point go through this_side first, so that harm can't begin beyond a
 * wall.
 */
#include "rules/projectiles.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/shots.h"

#include "platform/camera.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float THROW_SPEED = 16, THROW_LIFT = 5;          // m/s
constexpr float ROCKET_LASTS = 4;                          // s

Node* rocket_look(Game& game, Vec3 at, Vec3 dir) {
    static const auto body = Mesh::tube(0.01f, 0.05f, 0.4f, 10), flame = Mesh::ball(0.09f);
    static const auto olive = [] {
        auto material = std::make_shared<Material>();
        material->color = {0.20f, 0.23f, 0.15f};
        return material;
    }();
    static const auto hot = [] {
        auto material = std::make_shared<Material>();
        material->color = {3.0f, 1.4f, 0.4f};
        material->unlit = true;
        return material;
    }();
    Node* const rocket = game.add("Rocket");
    rocket->set_world({basis(shortest_turn({0, 0, 1}, dir)), at});
    Visual* const tube = rocket->add<Visual>();
    tube->mesh = body, tube->material = olive;
    tube->rotation = {PI / 2, 0, 0};                       // made upright, flies along z
    Visual* const fire = rocket->add<Visual>();
    fire->mesh = flame, fire->material = hot;
    fire->position = {0, 0, -0.25f};
    fire->shadow = Visual::NONE;
    return rocket;
}

// Nothing starts behind the wall before which he stands.
Vec3 this_side(const Node* shooter, Vec3 from) {
    // Only a player on foot is checked; other shooters and a player in a car keep their start
    // point. The ray runs from his chest to that point, and a hit brings the start 0.15 m back
    // from the wall towards him.
    const Player* const player = dynamic_cast<const Player*>(shooter);
    if (!player || player->car.get()) return from;
    const Vec3 chest = player->position + UP * 1.3f;
    const Hit wall = physics::ray(chest, from, C::L_WORLD | C::L_CAR | C::L_PROP, {player});
    return wall ? wall.point - unit(from - chest) * 0.15f : from;
}

}  // namespace

void Projectiles::throw_item(Player& who, const std::string& kind) {
    if (!game.boom) return;
    const Camera* const eye = who.cam ? who.cam : Camera::current();
    const Vec3 forward = eye ? -unit(eye->world_place().basis.z) : C::fwd(who.heading);
    Vec3 from = who.position + UP * 1.6f + unit(level(forward)) * 0.5f;
    const PoseMod& pose = *who.hum->pose;
    // The pose's socket counts only while this same kind is being swung and the socket has a
    // place. Otherwise the throw starts 1.6 m up and half a metre ahead of him.
    if (pose.weapon == kind && pose.swing > 0 && somewhere(pose.throw_socket)) from = pose.throw_socket;
    from = this_side(&who, from);
    game.boom->throw_(kind, from, forward * THROW_SPEED + UP * THROW_LIFT, &who);
    game.crime.add_crime(0.3f);
}

void Projectiles::fire_rocket(Node* shooter, Vec3 from, Vec3 dir, float power, float speed) {
    if (!somewhere(from) || !somewhere(dir) || length(dir) == 0) return;
    rockets.push_back({rocket_look(game, this_side(shooter, from + dir * 0.4f), dir), unit(dir), 0, shooter, power, speed});
    if (Sfx::I) Sfx::I->play("whoosh", from, -2, 0.05f, 5, 0.6f);
}

void Projectiles::_rockets_update(float dt) {
    // Counting down lets an entry be erased without skipping the one that moves into its place.
    for (size_t i = rockets.size(); i-- > 0;) {
        Rocket& rocket = rockets[i];
        Node* const node = rocket.node.get();
        if (!node) {
            rockets.erase(rockets.begin() + std::ptrdiff_t(i));
            continue;
        }
        rocket.age += dt;
        // The ray covers the whole step, so a thin wall can't be jumped over: at speed 75 and 60
        // frames a second a step is 1.25 m.
        const Vec3 a = node->position, b = a + rocket.dir * (rocket.speed * dt);
        Node* const shooter = rocket.shooter.get();
        const Hit hit = physics::ray(a, b, C::SHOT, {dynamic_cast<Body*>(shooter)});
        const PersonHit person = ray_bodies(game, a, rocket.dir, length(b - a));
        const bool spent = rocket.age > ROCKET_LASTS || (game.world && b.y < game.world->ground_base(b.x, b.z));
        if (person || hit || spent) {
            // Copied out because the erase below ends the life of the entry that rocket refers to.
            const float power = rocket.power;
            node->retire();
            rockets.erase(rockets.begin() + std::ptrdiff_t(i));
            if (game.boom) game.boom->explode(person ? person.pos : hit ? hit.point : b, power, shooter);
            continue;
        }
        node->position = b;
        // Smoke comes in slices of 1/30 s, on and off in turn: at age 0.05 the number is 1 and
        // there is none, at 0.07 it is 2 and there is a puff.
        if (game.fx && int(rocket.age * 30) % 2 == 0) game.fx->tyre_smoke(a);
    }
}

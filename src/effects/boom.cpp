#include "effects/boom.h"

#include "characters/gore.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "effects/pictures.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/crime.h"
#include "vehicles/car.h"

#include "platform/light.h"
#include "platform/random.h"

#include <algorithm>

// Explosions: what they look like, and whom they reach.

namespace {

constexpr float RADIUS = 7.5f, DAMAGE = 110;    // m and hit points at power 1
constexpr float CAR_REACH = 1.7f;               // times as far vehicles feel it
constexpr float SEEN = 4;                       // times as far people run from it
constexpr float TORN = 0.55f;                   // part of its reach within which the dead lose limbs, and the player his footing

// A light that flares up and dies.
void flare(Node* parent, Vec3 at, Color color, float range, float energy, float seconds) {
    Light* const light = parent->add<Light>("Flare");
    light->position = at;
    light->color = color;
    light->range = range;
    light->energy = energy;
    light->falloff = 1.4f;
    light->glide(seconds, Ease::IN_OUT, [light, energy](float k) {
        light->energy = energy * (1 - k);
        if (k >= 1) light->retire();
    });
}

// Rolling fire or smoke. What is thrown out fast is soon held up by the air: size and way grow at once, then slowly.
Emitter* roll(FX& fx, const Emitter& tpl, Vec3 at, Vec3 dir, float life, float size, float speed, int amount) {
    Emitter* const cloud = fx._emit(tpl, at, dir, life * 1.2f);
    if (!cloud) return nullptr;
    cloud->life = life;
    cloud->burst = 0.85f;
    cloud->amount = std::max(3, int(float(amount) * FX::particle_factor));
    cloud->size = Vec2{0.7f, 1.3f} * size;
    cloud->speed = Vec2{0.25f, 1} * speed;
    cloud->spread = 1.3f;
    cloud->drag = 6;
    return cloud;
}

std::shared_ptr<Material> dressed(const Emitter& like, std::shared_ptr<Texture> picture, bool glows) {
    auto material = std::make_shared<Material>(*like.material);
    material->picture = std::move(picture);
    material->unlit = glows;
    material->priority = glows ? 1 : 0;          // fire shines through its own smoke
    return material;
}

std::shared_ptr<Material> burning(const FX& fx) {
    static const auto material = dressed(*fx.smoke_tpl, pictures::billow(), true);
    return material;
}

const std::vector<Color> FIRE = {{3.4f, 3, 2.2f, 1}, {2.8f, 1.7f, 0.7f, 1}, {1.8f, 0.95f, 0.42f, 0.95f}, {1.1f, 0.52f, 0.24f, 0.8f}, {0.3f, 0.18f, 0.13f, 0}};
const std::vector<Color> SMOKE = {{0.44f, 0.35f, 0.28f, 0.9f}, {0.38f, 0.34f, 0.31f, 0.95f}, {0.46f, 0.43f, 0.40f, 0.7f}, {0.56f, 0.54f, 0.52f, 0.35f}, {0.65f, 0.63f, 0.62f, 0}};
const std::vector<Color> DUST = {{0.72f, 0.66f, 0.58f, 0.5f}, {0.72f, 0.67f, 0.60f, 0.35f}, {0.75f, 0.71f, 0.65f, 0}};

}  // namespace

void Boom::explode(Vec3 at, float power, Node* source) {
    if (!somewhere(at) || !(power > 0) || !in_scene()) return;
    _show(at, power);
    _hurt_things(at, RADIUS * power, DAMAGE * power, power);
    _hurt_cars(at, CAR_REACH * RADIUS * power, DAMAGE * power, source);
    _hurt_player(at, RADIUS * power, DAMAGE * power);
    _hurt_people(at, RADIUS * power, DAMAGE * power);
}

// Whoever is close is thrown up and away; whoever only saw it runs.
void Boom::_hurt_people(Vec3 at, float radius, float damage) {
    if (!game) return;
    const std::vector<Handle<Ped>> people = game->peds;  // somebody may leave the list
    for (Ped* ped : alive(people)) {
        if (ped->dead) continue;
        const Vec3 way = ped->world_place().origin + UP * 0.9f - at;
        const float near = 1 - length(way) / radius;
        if (near > 0) ped->hit(20 + damage * near, unit(way) + UP * 0.5f, 2 + 6 * near);
        if (ped->dead) {
            game->crime.add_crime(0.8f);
            if (near <= 1 - TORN) continue;
            if (luck.uniform() < 0.85f) Gore::sever(*ped, Gore::random_limb(), unit(way), 9);
            if (luck.uniform() < 0.5f) Gore::sever(*ped, Gore::random_limb(), unit(way), 8);
        }
        if (!ped->dead && near > 1 - SEEN) ped->scare(at);
    }
}

// Close to it nearly every car is a wreck; only the tank shrugs it off.
void Boom::_hurt_cars(Vec3 at, float radius, float damage, const Node* source) {
    if (!game) return;
    const std::vector<Handle<Car>> cars = game->cars;    // a wreck may leave the list
    for (const Handle<Car>& handle : cars) {
        Car* const car = handle.get();
        if (!car || car == source || car->burnt || car->mode == "wreck") continue;
        const float near = 1 - length(car->position + UP * 0.6f - at) / radius;
        if (near <= 0) continue;
        car->damage(4 * damage * near, "explosion");
        if (car->kind != "tank" && car->hp < 0.2f * Car::MAX_HP) car->hp = 0;
        car->blast_push(at, near, damage / 110);
        car->dent(at, unit(car->position - at), 0.2f * near);
        if (near > 0.4f) car->crack_glass();
    }
}

void Boom::_hurt_player(Vec3 at, float radius, float damage) {
    Player* const player = game ? game->player : nullptr;
    if (!player) return;
    const bool gets_in = player->enter_t > 0;    // or on his way round a car
    const Vec3 way = (gets_in ? player->position : game->player_world_pos()) + UP * 0.9f - at;
    const float far = length(way);
    player->shake = std::max(player->shake, 1.2f * (1 - far / (6 * radius)));
    if (far >= radius || (!gets_in && !game->player_on_foot())) return;
    if (gets_in) player->exit_car(true);
    player->damage(0.6f * damage * (1 - far / radius), unit(way));
    if (far < TORN * radius) player->blown_out(at, {});
}

void Boom::_hurt_things(Vec3 at, float radius, float damage, float power) {
    if (Breakables::I) Breakables::I->hit_area(at, radius, 1.2f * damage, 8 * power);       // one grenade fells a lamp
    for (const Hit& hit : physics::overlaps(Solid::sphere(radius), {{}, at}, C::L_DEBRIS, 24)) {
        if (hit.body->moves != Body::BY_PHYSICS) continue;
        const Vec3 way = hit.body->world_place().origin - at;
        const float near = std::max(1 - length(way) / radius, 0.0f);
        hit.body->impulse(unit(way + UP * 0.8f) * (near * 9 * power * hit.body->kg), hit.body->world_place().origin);
    }
}

void Boom::_show(Vec3 at, float power) {
    const float size = std::sqrt(power);
    flare(this, at + UP * 1.5f, {1, 0.62f, 0.28f}, 25 * size, 60 * power, 0.6f);
    if (Sfx::I) Sfx::I->play("boom", at, 0, 0.08f, 40);
    if (!game || !game->fx) return;
    FX& fx = *game->fx;
    static const auto smoking = dressed(*fx.smoke_tpl, pictures::smoke(), false);
    const float flash = 6.5f * size;             // m across. It touches the road: what reached below would end there in a line
    fx.impact_flash(at + UP * (flash / 2), UP, {5, 3.8f, 2.4f}, flash);
    if (Emitter* const dust = roll(fx, *fx.smoke_tpl, at + UP * 0.3f, UP, 1.5f, 1.1f * size, 30 * size, 22)) {
        dust->colors = DUST;                     // swept along the ground
        dust->scale.z = 0.12f;
        dust->spread = 1.5f;
        dust->sizes = {0.5f, 1.6f, 2.4f, 2.9f};
    }
    if (Emitter* const smoke = roll(fx, *fx.smoke_tpl, at + UP * 0.5f, UP, 3.6f, 1.7f * size, 17 * size, 36)) {
        smoke->material = smoking;
        smoke->colors = SMOKE;
        smoke->sizes = {0.8f, 1.7f, 2.2f, 2.7f, 3.1f};
        smoke->spin = {-0.5f, 0.5f};
        smoke->gravity = {1.5f, 6, 0.6f};        // it is hot, and there is always a breeze
    }
    _burst(at, size);
    if (Emitter* const sparks = fx._emit(*fx.spark_tpl, at + UP * 0.3f, UP)) {
        sparks->amount *= 3;
        sparks->speed = Vec2{5, 17} * size;
        sparks->life = 0.9f;
        sparks->spread = 1.4f;
    }
    if (Emitter* const chips = fx._emit(*fx.chip_tpl, at + UP * 0.2f, UP)) {
        chips->amount *= 3;
        chips->speed = Vec2{3, 11} * size;
        chips->size = chips->size * 2;
        chips->life = 1.4f;
        chips->spread = 1.2f;
    }
    const Hit ground = physics::ray(at + UP * 0.5f, at - UP * 3, C::GROUND);
    if (!ground) return;
    fx._decal(ground.point, ground.normal, pictures::scorch(), luck.uniform(5, 6.5f) * size);
    make_fire(this, ground.point, 1.3f * size, 2.2f);        // what is left burns out in the smoke
}

// The ball of fire alone.
void Boom::_burst(Vec3 at, float size) {
    if (!game || !game->fx) return;
    Emitter* const fire = roll(*game->fx, *game->fx->smoke_tpl, at + UP * 0.3f, UP, 0.85f, 1.6f * size, 26 * size, 30);
    if (!fire) return;
    fire->material = burning(*game->fx);
    fire->colors = FIRE;
    fire->speed.x = 1.5f;
    fire->sizes = {0.7f, 1.7f, 2.1f, 2.3f};
    fire->gravity = {0, 4, 0};
}

void Boom::muzzle_blast(Vec3 at, Vec3 dir) {
    if (!somewhere(at) || !somewhere(dir) || !in_scene()) return;
    flare(this, at + dir, {1, 0.7f, 0.35f}, 18, 10, 0.25f);
    if (!game || !game->fx) return;
    FX& fx = *game->fx;
    if (Emitter* const fire = roll(fx, *fx.smoke_tpl, at, dir, 0.32f, 0.6f, 26, 16)) {
        fire->material = burning(fx);
        fire->colors = FIRE;
        fire->spread = 0.35f;
    }
    if (Emitter* const smoke = roll(fx, *fx.smoke_tpl, at + dir * 0.6f, dir, 2.8f, 1.1f, 7, 12)) smoke->spread = 0.6f;
}

#include "core/game.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "player/player.h"

#include "platform/assets.h"
#include "platform/light.h"
#include "platform/random.h"
#include "platform/voice.h"

#include <algorithm>

// Things on fire.

namespace {

constexpr float DIES_IN = 1.5f;    // s from the last flame to the last smoke

std::unique_ptr<Emitter> rising(const Emitter& like, int amount, float life, float size) {
    std::unique_ptr<Node> copy = copy_of(like);
    auto emitter = std::unique_ptr<Emitter>(static_cast<Emitter*>(copy.release()));
    emitter->once = false;
    emitter->emitting = true;
    emitter->burst = 0;
    emitter->amount = std::max(4, int(float(amount) * FX::particle_factor));
    emitter->life = life;
    emitter->direction = UP;
    emitter->spread = 0.4f;
    emitter->size = Vec2{0.35f, 0.6f} * size;
    emitter->area = {size * 0.7f, 0.1f, size * 0.7f};
    return emitter;
}

// Burns, flickers and crackles for its time, then goes out.
class Fire : public Node {
public:
    float left = 0, size = 1;
    Game* game = nullptr;
    float reach = 0, harm = 0;                   // m; hit points a second
    Emitter *flames = nullptr, *smoke = nullptr;
    Light* glow = nullptr;
    Voice* crackle = nullptr;

    void step(float dt) override {
        left -= dt;
        if (left <= -DIES_IN) return retire();
        const bool burns = left > 0;
        if (burns && reach > 0 && game && game->player_on_foot() && length(game->player->position - world_place().origin) < reach) game->player->damage(harm * dt);
        _flicker = burns ? std::clamp(_flicker + luck.uniform(-9, 9) * dt, 0.6f, 1.0f) : approach(_flicker, 0, 2 * dt);
        if (glow) glow->energy = 2.4f * size * _flicker;
        if (flames) flames->emitting = burns;
        if (smoke) smoke->emitting = burns;
        if (!burns && crackle && crackle->playing()) crackle->stop();
    }

private:
    float _flicker = 1;
};

}  // namespace

Node* Boom::make_fire(Node* parent, Vec3 at, float size, float lifetime, float radius, float damage_per_second) {
    if (!parent || !somewhere(at)) return nullptr;
    Fire* const fire = parent->add<Fire>("Fire");
    fire->position = at;
    fire->left = lifetime;
    fire->size = size;
    fire->game = game;
    fire->reach = radius, fire->harm = damage_per_second;
    fire->glow = fire->add<Light>("Glow");
    fire->glow->position = UP * (0.7f * size);
    fire->glow->color = {1, 0.52f, 0.18f};
    fire->glow->range = 7 * std::sqrt(size);
    if (game && game->fx) {
        const FX& fx = *game->fx;
        fire->flames = fire->add(rising(*fx.smoke_tpl, 18, 0.75f, size));
        fire->flames->material = std::make_shared<Material>(*fx.smoke_tpl->material);
        fire->flames->material->unlit = true;
        fire->flames->material->way = Material::ADD;
        fire->flames->gravity = {0, 3.2f, 0};
        fire->flames->speed = {0.6f, 1.8f};
        fire->flames->sizes = {0.7f, 1.3f, 0.9f, 0.2f};
        fire->flames->colors = {{2.6f, 1.5f, 0.5f, 0.7f}, {2.4f, 0.9f, 0.18f, 0.8f}, {1.4f, 0.3f, 0.05f, 0.5f}, {0.4f, 0.05f, 0, 0}};
        fire->smoke = fire->add(rising(*fx.smoke_tpl, 12, 2.8f, size));
        fire->smoke->position = UP * (0.9f * size);
        fire->smoke->gravity = {0.25f, 1, 0};
        fire->smoke->sizes = {0.6f, 1.8f, 3.2f};
        fire->smoke->colors = {{0.12f, 0.11f, 0.11f, 0}, {0.13f, 0.12f, 0.12f, 0.5f}, {0.2f, 0.2f, 0.2f, 0}};
    }
    fire->crackle = fire->add<Voice>("Crackle");
    fire->crackle->sound = load_sound("assets/audio/fire_loop.ogg");
    fire->crackle->loops = true;
    fire->crackle->db = -4;
    if (fire->crackle->sound) fire->crackle->play();
    return fire;
}

void Boom::_molotov(Vec3 at) {
    if (!somewhere(at) || !in_scene()) return;
    for (int i = 0; i < 5; ++i) {
        const float angle = luck.uniform(0, 2 * PI), far = i == 0 ? 0 : luck.uniform(0.7f, 2.2f);
        const Vec3 place = at + Vec3{std::cos(angle), 0, std::sin(angle)} * far;
        const Hit ground = physics::ray(place + UP, place - UP * 2, 1);
        make_fire(this, ground ? ground.point : place, i == 0 ? 1.3f : 0.9f, 7, 1.6f, 14);
    }
    if (game && game->fx) game->fx->impact_surface(at + UP * 0.05f, UP, "glass");
}

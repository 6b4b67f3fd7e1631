/*
 * Builds fires and runs them until they are out. Boom::make_fire hangs a Fire under a parent and
 * gives it flames, a light and a crackle, with embers and smoke if there is an FX to copy them
 * from; Boom::_molotov scatters several such fires over the ground. From then on Fire::step works
 * alone: its clock runs from the lifetime down past zero, harming people while it is positive and
 * fading out below that, and one flicker value drives both the light and the flame shader. The
 * fire retires itself, so nobody has to remove it.
 */
#include "core/constants.h"
#include "core/game.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "pedestrians/ped.h"
#include "player/player.h"

#include "platform/assets.h"
#include "platform/light.h"
#include "platform/random.h"
#include "platform/voice.h"

#include <algorithm>

// Things on fire.

namespace {

constexpr float DIES_IN = 1.5f;    // s from the last flame to the last smoke

// Tongues that lick upwards and tear off.
const char* const FLAME = R"(
uniform float seed = 0.0;
uniform float strength = 1.0;
float flame_dot(vec2 p) { return fract(sin(dot(p, vec2(12.9898, 78.233))) * 43758.5453); }
float flame_noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(flame_dot(i), flame_dot(i + vec2(1.0, 0.0)), f.x), mix(flame_dot(i + vec2(0.0, 1.0)), flame_dot(i + vec2(1.0, 1.0)), f.x), f.y);
}
void surface(inout Surface s) {
    float up = 1.0 - uv.y, rise = mod(time, 600.0) * 1.5;
    float sways = (flame_noise(vec2(up * 2.0 - rise, seed)) - 0.5) * 1.1 + (flame_noise(vec2(up * 6.0 - rise * 2.0, seed + 7.0)) - 0.5) * 0.5;
    float x = uv.x * 2.0 - 1.0 + sways * up;
    vec2 licks = vec2(x * 2.6 + seed, up * 1.7 - rise * 1.3);
    float n = flame_noise(licks) * 0.5 + flame_noise(licks * 2.3 + seed) * 0.3 + flame_noise(licks * 5.1 - seed) * 0.2;
    float wide = 0.78 * pow(max(1.0 - up, 0.001), 0.75) * smoothstep(-0.15, 0.2, up);
    float heat = (1.0 - x * x / max(wide * wide, 0.001)) * 0.8 + (n - 0.5) * (1.4 + 2.4 * up) - 0.45 * up + 0.1;
    float aside = abs(uv.x * 2.0 - 1.0);                       // it ends before its picture does, and stands on a round foot
    heat = clamp(heat, 0.0, 1.0) * strength * smoothstep(0.98, 0.6, aside) * smoothstep(0.0, 0.16, up - 0.16 * x * x - 0.05 * n);
    // Thin flames are red and let one look through, thick ones yellow, and white at the foot.
    s.color = vec3(3.0, 1.25 * heat + 0.12, 0.75 * heat * heat * heat) * (0.35 + 0.9 * heat);
    s.alpha = smoothstep(0.0, 0.6, heat) * (0.95 - 0.35 * up);
}
)";

// Copies one of the FX templates and turns its burst into a steady stream upwards. The particle
// setting thins it, but never below 4: an amount of 6 at factor 0.5 would be 3 and becomes 4,
// while 12 becomes 6.
std::unique_ptr<Emitter> rising(const Emitter& like, int amount, float life, float size) {
    std::unique_ptr<Node> copy = copy_of(like);
    // The cast relies on the copy being of the same type as `like`. release() hands over the
    // ownership, or two pointers would delete one node.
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
    // `left` goes on below 0 after the last flame, down to -DIES_IN.
    float left = 0, size = 1;
    Game* game = nullptr;
    float reach = 0, harm = 0;                   // m; hit points a second
    // The fire's own children, which it does not delete through these pointers. Embers and smoke
    // stay null without an FX, hence the checks in step().
    std::vector<Visual*> flames;
    Emitter *embers = nullptr, *smoke = nullptr;
    Light* glow = nullptr;
    Voice* crackle = nullptr;

    void step(float dt) override {
        left -= dt;
        if (left <= -DIES_IN) return retire();
        const bool burns = left > 0;
        // Harm is given by the second and shared out by dt, so the frame rate doesn't change it:
        // 14 a second is about 0.23 in a step of 1/60 s.
        if (burns && reach > 0 && game) _burn(harm * dt);
        // The clock for frightening people advances only while a large fire burns, and calls them
        // about twice a second rather than in each step.
        if (burns && size >= LARGE && (_unseen += dt) > 0.5f) _unseen = 0, Ped::see_fire(world_place().origin);
        // A random walk between 0.6 and 1, by at most 0.15 in a step of 1/60 s. After the last
        // flame it falls by 2 a second, so it is dark within 0.5 s, well before the fire retires.
        // The light and the flames below use the new value.
        _flicker = burns ? std::clamp(_flicker + luck.uniform(-9, 9) * dt, 0.6f, 1.0f) : approach(_flicker, 0, 2 * dt);
        if (glow) glow->energy = 2.4f * size * _flicker;
        for (Visual* flame : flames) flame->material->values["strength"] = _flicker;
        if (embers) embers->emitting = burns;
        if (smoke) smoke->emitting = burns;
        if (!burns && crackle && crackle->playing()) crackle->stop();
    }

private:
    // Whoever stands in it.
    void _burn(float damage) {
        const Vec3 at = world_place().origin;
        if (game->player_on_foot() && length(game->player->position - at) < reach) game->player->damage(damage);
        // A copy, so that the loop holds even if hit() or scare() changes the game's list.
        const std::vector<Handle<Ped>> people = game->peds;
        for (Ped* ped : alive(people)) {
            if (ped->dead || length(ped->world_place().origin - at) >= reach) continue;
            // Push 0: fire hurts but throws nobody.
            ped->hit(damage, UP, 0);
            ped->scare(at);
        }
    }

    static constexpr float LARGE = 0.5f;         // smaller ones frighten nobody
    float _flicker = 1, _unseen = 0;             // the second: s since people looked round for it
};

}  // namespace

Node* Boom::make_fire(Node* parent, Vec3 at, float size, float lifetime, float radius, float damage_per_second) {
    // Callers must expect null, without a parent or for a point that isn't finite.
    if (!parent || !somewhere(at)) return nullptr;
    Fire* const fire = parent->add<Fire>("Fire");
    // Counted from the parent, which owns the fire from here on.
    fire->position = at;
    fire->left = lifetime;
    fire->size = size;
    fire->game = game;
    // With a radius of 0 the fire burns for show and harms nobody.
    fire->reach = radius, fire->harm = damage_per_second;
    fire->glow = fire->add<Light>("Glow");
    fire->glow->position = UP * (0.7f * size);
    fire->glow->color = {1, 0.52f, 0.18f};
    fire->glow->range = 7 * std::sqrt(size);
    // One shader serves all fires; what differs between flames is in their materials.
    static const auto flame_shader = std::make_shared<Shader>(Shader{"flame", FLAME});
    for (const float part : {1.0f, 0.8f, 0.62f, 0.5f}) {
        Visual* const flame = fire->add<Visual>("Flame");
        const Vec2 extent = Vec2{1.3f, 1.7f} * (size * part);
        flame->mesh = Mesh::quad(extent);
        // Each flame needs a material of its own, because seed and strength are set per flame.
        flame->material = std::make_shared<Material>();
        flame->material->shader = flame_shader;
        flame->material->values["seed"] = luck.uniform(0, 90);
        flame->material->way = Material::BLEND;
        flame->material->unlit = flame->material->faces_camera = true;
        flame->shadow = Visual::NONE;
        // The largest flame stands in the middle; the smallest, part 0.5, stands 0.6 m away at
        // size 1.
        const float away = (1 - part) * size * 1.2f, way = luck.uniform(0, 2 * PI);
        // Slightly less than half the height, so the foot dips under the ground: at size 1 the
        // largest is 1.7 m tall and its middle is at 0.78 m, not 0.85.
        flame->position = {std::cos(way) * away, extent.y * 0.46f, std::sin(way) * away};
        fire->flames.push_back(flame);
    }
    if (game && game->fx) {
        const FX& fx = *game->fx;
        fire->embers = fire->add(rising(*fx.spark_tpl, 6, 1.3f, size));
        fire->embers->mesh = Mesh::box({1, 1.6f, 1});
        fire->embers->size = {0.008f, 0.014f};
        fire->embers->speed = {0.5f, 1.6f};
        fire->embers->gravity = {0.2f, 1.2f, 0};
        fire->smoke = fire->add(rising(*fx.smoke_tpl, 12, 2.8f, size));
        fire->smoke->position = UP * (0.9f * size);
        fire->smoke->gravity = {0.25f, 1, 0};
        // Smoke swells as it ages, while its alpha goes from 0 to 0.5 and back, so that it neither
        // pops up nor vanishes at once.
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
    _burst(at, 0.5f);
    for (int i = 0; i < 5; ++i) {
        // The first fire lies where the bottle broke, the others 0.7 to 2.2 m around it.
        const float angle = luck.uniform(0, 2 * PI), far = i == 0 ? 0 : luck.uniform(0.7f, 2.2f);
        const Vec3 place = at + Vec3{std::cos(angle), 0, std::sin(angle)} * far;
        // Looks from 1 m above to 2 m below, so that fires follow steps and slopes; where no
        // ground is found, the fire keeps the height of `at`.
        const Hit ground = physics::ray(place + UP, place - UP * 2, C::GROUND);
        // Each fire harms on its own, so whoever stands within 1.6 m of two of them loses 28 hit
        // points a second.
        make_fire(this, ground ? ground.point : place, i == 0 ? 1.5f : 1.15f, 7, 1.6f, 14);
    }
    if (game && game->fx) game->fx->impact_surface(at + UP * 0.05f, UP, "glass");
    constexpr float SEEN = 25;                   // m: whoever is nearer takes fright
    for (Ped* ped : alive(game ? std::vector(game->peds) : std::vector<Handle<Ped>>()))
        if (!ped->dead && length(ped->position - at) < SEEN) ped->scare(at);
}

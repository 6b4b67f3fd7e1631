/*
 * Turns the player's energy, the granted moments and the hit stops into one speed of time. step()
 * measures true time by the clock, moves the bar, the timers and the fade, and then writes
 * scene::time_scale, sound::speed, the screen effect and the meter. bullet() puts a visible bullet
 * on a list, and fixed_step() flies it, drops rings along its way and calls back at the end.
 * setup() must come first: without a game no bullet is shown and its callback runs at once.
 */
#include "player/bullet_time.h"

#include "core/game.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "frontend/hud_pen.h"

#include "platform/scene.h"
#include "platform/view.h"
#include "platform/voice.h"

#include <algorithm>

namespace {

constexpr float SLOW = 0.25f, PLAYER_K = 2;      // speed of the world, and of the player in it
// The bar loses 1/7 a second while the player's own slow motion runs, and gains 1/12 a second
// otherwise.
constexpr float DRAIN_S = 7, RECHARGE_S = 12;    // s of true time for a whole bar
// 0.15 of a bar lasts 0.15 * 7 = 1.05 s, so slow motion can't be switched on just to go out again
// at once.
constexpr float LEAST_ENERGY = 0.15f;
constexpr float RING_EVERY = 0.9f, TRAIL = 1.6f; // m

// The world loses its colour, splits at the edges and rushes past the middle.
const char* const SCREEN = R"(
uniform float amount = 0.0;
uniform float punch = 0.0;
void surface(inout Surface s) {
    vec2 c = here - vec2(0.5);
    float r = length(c), split = (0.0035 + 0.006 * r) * amount + 0.006 * punch;
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 6; ++i) {
        float near = 1.0 - (0.022 * amount * r + 0.012 * punch) * float(i) * 0.2;
        vec2 at = c * near;
        sum += vec3(screen(vec2(0.5) + at * (1.0 + split)).r, screen(vec2(0.5) + at).g, screen(vec2(0.5) + at * (1.0 - split)).b);
    }
    vec3 colour = sum / 6.0;
    colour = mix(colour, vec3(dot(colour, vec3(0.299, 0.587, 0.114))), 0.62 * amount);
    colour *= mix(vec3(1.0), vec3(0.82, 1.08, 0.86), amount);
    colour = mix(colour, smoothstep(vec3(0.02), vec3(1.0), colour), 0.4 * amount);
    float edge = smoothstep(0.85, 0.25, r);
    s.color = colour * (1.0 + (edge - 1.0) * (0.55 * amount + 0.3 * punch));
    s.alpha = 1.0;
}
)";

// Air bent aside by a bullet.
const char* const RIPPLE = R"(
uniform float life = 0.0;
void surface(inout Surface s) {
    vec3 way = normalize(eye - world);
    float rim = pow(1.0 - abs(dot(normalize(normal), way)), 2.0);
    s.glow = screen(here + normalize(normal).xy * 0.035 * (1.0 - life)).rgb + vec3(0.55, 0.85, 0.65) * rim * 0.5 * (1.0 - life);
    s.color = vec3(0.0);
    s.alpha = (0.35 + 0.65 * rim) * (1.0 - life);
}
)";

std::shared_ptr<Material> glowing(Color color) {
    auto material = std::make_shared<Material>();
    material->color = color;
    material->unlit = true;
    if (color.a < 1) material->way = Material::BLEND;
    return material;
}

std::shared_ptr<Material> shown_through(const char* name, const char* text) {
    auto material = std::make_shared<Material>();
    material->shader = std::make_shared<Shader>(Shader{name, text});
    material->unlit = true;
    material->way = Material::BLEND;
    return material;
}

// Turns the z axis onto dir by the shortest way. The roll about dir is left open, which doesn't
// show on round things.
Basis facing(Vec3 dir) { return basis(shortest_turn({0, 0, 1}, dir)); }

}  // namespace

BulletTime* BulletTime::I = nullptr;

BulletTime::BulletTime() {
    I = this;
    // step() has to run in a pause too, which is why fixed_step() asks for the pause by itself.
    runs = ALWAYS;
}

BulletTime::~BulletTime() {
    if (I == this) I = nullptr;
    // Both speeds are global and outlive this object: left alone, whatever comes next would stay
    // slowed.
    scene::time_scale = 1;
    sound::speed = 1;
}

BulletTime* BulletTime::setup(Game* game, Control* layer) {
    _game = game;
    _last_us = scene::clock_us();
    // Without a layer there is neither effect nor meter. Their handles stay empty, and step()
    // passes over them.
    if (!layer) return this;
    Control* const effect = layer->add<Control>("SlowMotion");
    effect->move_to(layer, 0);                   // the interface lies over it
    effect->stops_pointer = false;
    effect->material = shown_through("slow motion", SCREEN);
    effect->visible = false;
    _effect = effect;
    Bar* const meter = layer->add<Bar>("SlowMotionMeter");
    meter->stops_pointer = false;
    meter->back.fill = {0, 0, 0, 0.45f};
    meter->fill.fill = {0.45f, 1, 0.55f, 0.9f};
    meter->back.radius = meter->fill.radius = 3;
    _meter = meter;
    return this;
}

bool BulletTime::slow() const { return active || _auto_t > 0; }
// At half fade this is 1 + (2 - 1) * 0.5 = 1.5.
float BulletTime::player_k() const { return 1 + (PLAYER_K - 1) * amount; }

void BulletTime::toggle() {
    if (active) {
        active = false;
        if (Sfx::I) Sfx::I->play_ui("slowmo_out", -6);
    } else if (energy > LEAST_ENERGY) {
        active = true;
        if (!Sfx::I) return;
        if (_game) Sfx::I->play("whoosh", _game->player_world_pos(), 0, 0);
        Sfx::I->play_ui("slowmo_in", -4);
    }
}

void BulletTime::auto_(float seconds) {
    // Moments don't add up, the longer one counts: 0.9 s asked with 0.5 s left gives 0.9 s. While
    // the player's own slow motion runs, the request is dropped.
    if (!active) _auto_t = std::max(_auto_t, seconds);
}

void BulletTime::hitstop(float ms, float scale) {
    // The longer stop wins as well, but the scale is that of the latest call.
    _stop_t = std::max(_stop_t, ms / 1000);
    _stop_scale = scale;
}

void BulletTime::step(float) {
    const int64_t now = scene::clock_us();
    // After a long gap, 0.5 s at most is counted, which costs 0.5 / 7 or about 7% of the bar. The
    // fade is held to 0.1 s, so one slow frame can't jump through it.
    const float wall = std::clamp(float(now - _last_us) / 1e6f, 0.0f, 0.5f), fade = std::min(wall, 0.1f);
    _last_us = now;

    // Only the player's own kind drains. During a granted moment the bar even refills.
    energy = std::clamp(energy + (active ? -wall / DRAIN_S : wall / RECHARGE_S), 0.0f, 1.0f);
    // This comes before the fade, so that an empty bar begins to fade out in the same step.
    if (energy <= 0) active = false;
    _auto_t = std::max(_auto_t - wall, 0.0f);
    _stop_t = std::max(_stop_t - wall, 0.0f);
    // It comes at 5 a second and goes at 3: 0.2 s in, a third of a second out.
    amount = approach(amount, slow() ? 1.0f : 0.0f, fade * (slow() ? 5.0f : 3.0f));

    // The two multiply: fully faded in, the world runs at 0.25, and in a hit stop of 0.06 at
    // 0.015.
    scene::time_scale = (1 + (SLOW - 1) * amount) * (_stop_t > 0 ? _stop_scale : 1);
    // Must follow the line above, as it overrules slow motion and hit stop alike.
    if (_game && _game->shot_mode && _game->shot_freeze) scene::time_scale = 0.0001f;
    sound::speed = 1 - 0.45f * amount;

    if (Control* const effect = _effect.get()) {
        effect->visible = amount > 0.01f || (_game && !_game->started);       // drawn once behind the loading picture: the first time takes long
        effect->material->values["amount"] = amount;
        // The last 1/12 s of a stop fades the punch out. A stop of 65 ms begins at about 0.065 *
        // 12 = 0.78.
        effect->material->values["punch"] = std::clamp(_stop_t * 12, 0.0f, 1.0f);
    }
    if (Bar* const meter = _meter.get()) {
        const Vec2 screen = view::size();
        // Laid out anew in each step, so the meter follows a change of the window's size.
        const float k = HudPen::unit_of(screen);
        meter->share = {{0, 0}, {0, 0}};
        meter->inset = {30 * k, screen.y - 318 * k, 0, 0};
        meter->least = {170 * k, std::max(6.0f, 9 * k)};
        meter->value = energy;
        meter->visible = !_game || !_game->hud || (_game->hud->visible && !_game->hud->show_help);
        meter->opacity = active || energy < 0.999f ? 1.0f : 0.35f;
    }
}

// arrived is called in either case: at once if nothing can be shown, otherwise from fixed_step()
// when the way is flown. It must hold a function, since calling an empty one throws.
void BulletTime::bullet(Vec3 from, Vec3 to, std::function<void()> arrived, float speed) {
    if (!_game || !somewhere(from) || !somewhere(to)) return arrived();
    // Made at the first shot and shared by all bullets, so a change to one of them would show on
    // every bullet.
    static const auto slug = Mesh::capsule(0.012f, 0.09f), trail = Mesh::tube(0.004f, 0, TRAIL, 6, false);
    static const auto hot = glowing({1, 0.85f, 0.5f}), air = glowing({0.85f, 1, 0.85f, 0.35f});
    const Vec3 dir = unit(to - from);
    Node* const carrier = _game->add("Bullet");
    carrier->set_world({facing(dir), from});
    for (const auto& [name, mesh, look] : {std::tuple{"Slug", slug, hot}, std::tuple{"Trail", trail, air}}) {
        Visual* const part = carrier->add<Visual>(name);
        part->mesh = mesh;
        part->material = look;
        part->shadow = Visual::NONE;
        part->rotation = {PI / 2, 0, 0};         // both are made upright
    }
    // Or the trail would have its whole length until the first fixed step.
    _draw_trail(*carrier, 0);
    _bullets.push_back({carrier, from, dir, length(to - from), 0, 0, speed, std::move(arrived)});
}

void BulletTime::rehearse(Vec3 at) {
    bullet(at, at + UP * 20, [] {});
    // The bullet leaves its first ring only after 0.9 m; this one is there at once.
    _leave_ring(at, UP);
}

// It grows out of the muzzle and never reaches back past it.
void BulletTime::_draw_trail(Node& carrier, float gone) {
    Node* const trail = carrier.find("Trail");
    if (!trail) return;
    const float length = std::min(gone, TRAIL);
    // After 0.8 m the scale is 0.5 and the middle lies 0.4 m back, so the trail ends at the
    // muzzle. The scale stays above zero, because a flat transform has no inverse.
    trail->scale.y = std::max(length / TRAIL, 0.001f);
    trail->position.z = -length / 2;
}

void BulletTime::fixed_step(float dt) {
    if (scene::paused) return;                   // the meter runs on, bullets hang in the air
    // Backwards, so that erasing one moves only those already done.
    for (size_t i = _bullets.size(); i-- > 0;) {
        Flying& bullet = _bullets[i];
        bullet.gone += bullet.speed * dt;
        bullet.ring += bullet.speed * dt;
        // Bounds the loop below to 33 rings a step. Written as a negation, it catches a NaN too.
        if (!(bullet.ring <= 30)) bullet.ring = 0;
        Node* const carrier = bullet.carrier.get();
        while (bullet.ring > RING_EVERY) {
            bullet.ring -= RING_EVERY;
            // ring is now how far the bullet has flown past this spot. A first step of 2.33 m
            // leaves rings at 0.9 and 1.8 m and keeps 0.53 m for the next step.
            if (carrier) _leave_ring(bullet.from + bullet.dir * (bullet.gone - bullet.ring), bullet.dir);
        }
        if (carrier) {
            carrier->position = bullet.from + bullet.dir * std::min(bullet.gone, bullet.far);
            _draw_trail(*carrier, bullet.gone);
        }
        if (bullet.gone < bullet.far) continue;
        // Taken out and erased before the call: arrived may fire another bullet, and a growing
        // list would leave the reference dangling.
        const auto arrived = std::move(bullet.arrived);
        if (carrier) carrier->retire();
        _bullets.erase(_bullets.begin() + std::ptrdiff_t(i));
        arrived();
    }
    for (size_t i = _rings.size(); i-- > 0;) {
        Ring& ring = _rings[i];
        Visual* const look = ring.look.get();
        // age goes from 0 to 1 in 0.6 s. After 0.3 s the ring is 1 + 3.5 * 0.5 = 2.75 times as
        // wide.
        ring.age += dt / 0.6f;
        if (look && ring.age < 1) {
            look->scale = {1 + 3.5f * ring.age, 1 + 3.5f * ring.age, 1};
            look->material->values["life"] = ring.age;
            continue;
        }
        if (look) look->retire();
        _rings.erase(_rings.begin() + std::ptrdiff_t(i));
    }
}

void BulletTime::_leave_ring(Vec3 at, Vec3 dir) {
    static const auto mesh = Mesh::ring(0.035f, 0.06f);
    static const auto look = [] {
        auto material = shown_through("bent air", RIPPLE);
        material->both_sides = true;
        return material;
    }();
    Visual* const ring = _game->add<Visual>("Ripple");
    ring->mesh = mesh;
    ring->material = std::make_shared<Material>(*look);        // its own: each has a life of its own
    ring->shadow = Visual::NONE;
    ring->set_world({facing(dir), at});
    _rings.push_back({ring, 0});
}

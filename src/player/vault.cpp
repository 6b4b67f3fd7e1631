#include "characters/humanoid.h"
#include "core/constants.h"
#include "player/combat.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/random.h"

#include <algorithm>

// Over what stands in a runner's way, and below it: vaults and slides.

namespace {

constexpr float VAULTS_FROM = 4.8f, SLIDES_FROM = 5;       // m/s
constexpr float LOWEST = 0.55f, HIGHEST = 1.65f;           // m: lower ones are steps, higher ones walls
constexpr float LEAST_WAY = 1.9f, MOST_WAY = 2.8f;         // m from the obstacle's edge to where he lands
constexpr float SLOW = 1;                                  // m/s
constexpr float SLIDE_T = 0.8f;                            // s
constexpr const char *VAULT = "mx_vault", *SLIDE = "mx_slide";       // bodies without them only lean

}  // namespace

void Player::_try_vault(Vec3 flat) {
    const bool free = _on_floor && slide_t <= 0 && !combat->busy() && sd_t <= 0 && sd_land <= 0;
    if (vault_t >= 0 || _vault_cd > 0 || !free || length(flat) <= VAULTS_FROM) return;
    const Vec3 here = position, ahead = unit(flat);
    const float look = 0.9f + 0.12f * length(flat);
    const Hit front = _ray(here + UP * 0.45f, here + UP * 0.45f + ahead * look);
    if (!front || std::abs(front.normal.y) > 0.5f || _ray(here + UP * 1.85f, here + UP * 1.85f + ahead * (look + 0.6f))) return;
    if (const Car* const moving = dynamic_cast<Car*>(front.body); moving && std::abs(moving->spd) > SLOW) return;        // it would be elsewhere by then
    const Vec3 edge = level(front.point + ahead * 0.3f) + UP * here.y;
    const Hit top = _ray(edge + UP * 2.2f, edge - UP * 0.2f);
    const float high = top ? top.point.y - here.y : 0;
    if (high < LOWEST || high > HIGHEST) return;

    // He lands where nothing is left of what he vaults: a car is wider than a wall.
    for (float way = LEAST_WAY; way <= MOST_WAY; way += 0.15f) {
        const Vec3 over = edge + ahead * way;
        if (_ray(edge + UP * (high + 0.45f), over + UP * (0.9f + 0.3f * high))) return;
        const Hit ground = _ray(over + UP * (high + 0.6f), over - UP * 3);
        if (!ground) return;
        if (ground.normal.y < 0.6f || !physics::overlaps(Solid::capsule(0.34f, 1.6f), {{}, ground.point + UP * 1.0f}, C::L_WORLD | C::L_CAR | C::L_PROP, 1, {this}).empty()) continue;
        const Vec3 beyond = edge + ahead * 1.1f;
        _vault_wide = bool(_ray(beyond + UP * 2.2f, beyond + UP * 0.4f));
        vault_from = here;
        vault_to = ground.point;
        vault_dur = std::clamp(0.36f + 0.12f * high, 0.4f, 0.58f);
        vault_t = 0;
        _vault_top = top.point.y;
        _vault_side = luck.uniform() < 0.5f ? -1.0f : 1.0f;
        _vault_speed = length(flat);
        mask = 0;
        hum->action(VAULT, 0.5f, 1.2f / vault_dur, 1.7f, 0.06f);
        hum->pose->acro_on = true;
        return _say_at("whoosh", 1, -12, 0.1f, 2, 1.2f);
    }
}

// Nothing stops him on his way over. True while he is.
bool Player::_vaults(float dt) {
    if (vault_t < 0) return false;
    vault_t += dt;
    const float k = std::min(vault_t / vault_dur, 1.0f);
    const Vec3 way = lerp(vault_from, vault_to, smoothstep(0, 1, k));
    const bool shown = hum->has_clip(VAULT);
    const float arc = shown ? 0.12f : std::max(_vault_top - way.y - 0.3f, 0.0f) + 0.25f;
    const float over = arc * std::sin(PI * std::min(1.15f * k, 1.0f)) + (_vault_wide ? 0.55f * std::sin(PI * std::max(k - 0.4f, 0.0f) / 0.6f) : 0);     // a bonnet is wider than a wall
    position = way + UP * over;
    hum->position = {}, hum->rotation = {};
    if (!shown) {                                // head first, and turned aside
        const float turns = std::sin(PI * k), dives = lerp(_lean_x, 0.75f, std::min(vault_t / 0.18f, 1.0f));
        hum->rotation = {dives * (1 - k) + 0.15f * k, 0, _vault_side * 0.95f * turns};
        hum->position.y = -0.25f * turns;
    }
    hum->speed = 0;
    hum->pose->acro_on = true;
    if (k < 1) return true;
    vault_t = -1;
    _vault_cd = 0.25f;
    mask = C::SOLID;
    velocity = unit(level(vault_to - vault_from)) * std::max(_vault_speed, 5.5f);
    _land_dip = 0.12f;
    _lean_x = 0.15f, _lean_z = 0;
    return true;
}

void Player::_end_stunts() {
    if (vault_t >= 0) mask = C::SOLID;
    vault_t = -1;
    slide_t = sd_t = sd_land = _sd_k = 0;
    hum->pose->sd_lay = 0, hum->pose->dual = false;
    combat->stop();
}

bool Player::start_slide() {
    const Vec3 flat = level(velocity);
    if (car.get() || !_on_floor || length(flat) < SLIDES_FROM || slide_t > 0 || vault_t >= 0 || combat->dodge) return false;
    slide_t = SLIDE_T;
    slide_dir = unit(flat);
    slide_v = 1.15f * length(flat);
    hum->action(SLIDE, 0.1f, 1.3f / SLIDE_T, 1.45f, 0.06f);
    _say_at("whoosh", 0, -14, 0.1f, 2, 0.8f);
    return true;
}

// Fast at first, then the ground takes it from him.
Vec3 Player::_slides(Vec3 flat, float dt) {
    if (slide_t <= 0) return flat;
    slide_t -= dt;
    return slide_dir * (slide_v * lerp(0.45f, 1.05f, std::max(slide_t, 0.0f) / SLIDE_T));
}

void Player::_lean_into_slide() {
    if (slide_t <= 0 || hum->has_clip(SLIDE)) return;
    const float k = std::clamp(std::min(slide_t / 0.15f, (SLIDE_T - slide_t) / 0.12f), 0.0f, 1.0f);
    hum->rotation = {-1.05f * k, 0, 0};
    hum->position.y -= 0.62f * k;
}

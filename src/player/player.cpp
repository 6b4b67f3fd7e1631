/*
 * Puts the player together and drives him step by step. The body is built before the fighting and
 * the camera, and can later be swapped for another character's while the rest stays. In fixed_step
 * the world's time is turned into his own and the true time, old kicks and shakes fade, and then
 * just one of leaving a vehicle, riding or walking has its turn. Touch aiming and the camera come
 * last, so that they follow where he has got to.
 */
#include "player/player.h"

#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/settings.h"
#include "effects/breakables.h"
#include "player/aim_marker.h"
#include "player/bullet_time.h"
#include "player/characters.h"
#include "player/combat.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/assets.h"
#include "platform/camera.h"
#include "platform/camera_arm.h"
#include "platform/files.h"
#include "platform/light.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

// How the player is made, and the order of one step.

namespace {

constexpr float RADIUS = 0.33f, TALL = 1.78f;    // m
constexpr int LAST_CHARACTER = int(std::size(CHARACTERS)) - 1;

}  // namespace

Player* Player::setup(Game* owner, World* city, Vec3 at, float facing) {
    game = owner;
    world = city;
    position = at;
    heading = facing;
    cam_yaw = heading + PI;
    name = "Player";
    layer = C::L_CHAR;
    mask = C::SOLID;
    // The middle lies half his height up, at 0.89 m, so position is the point between his feet.
    add_shape("Capsule", Solid::capsule(RADIUS, TALL), {0, TALL / 2, 0});

    // Unless char_picked is set, a stored 3 is written back as 0, before the next line reads it.
    if (Settings::get_v("char_picked") == 0 && Settings::get_v("character") == 3) Settings::set_v("character", 0);
    char_id = char_setting = int(Settings::get_v("character"));
    // The option changes only the row he wears; char_setting keeps the stored one. The clamp turns
    // a row outside the table into its first or last.
    if (const auto asked = run::option("--char=")) char_id = std::clamp(character_called(*asked), 0, LAST_CHARACTER);
    _build_body();
    combat = add<Combat>("Combat")->setup(this);
    _build_camera();
    _aim_mark = game->add<AimMarker>("AimMarker");
    return this;
}

// Overwrites hum without retiring the body before it: whoever calls this for a swap must keep the
// old pointer, as set_character does.
void Player::_build_body() {
    const Character& who = CHARACTERS[char_id];
    hum = add<Humanoid>("Body");
    hum->setup(who.kind, {.height = who.height});
    hum->give_weapons();
    hum->set_weapon(car.get() || swim_t >= 0 ? "none" : weapon());
    _skin_pistol();
    for (Visual* part : hum->all<Visual>()) part->detail = 8;          // always seen, and from nearby: never a plainer mesh
}

void Player::set_character(int row) {
    row = std::clamp(row, 0, LAST_CHARACTER);
    if (row == char_id || !hum) return;
    Humanoid* const old = hum;
    char_id = row;
    _build_body();
    hum->visible = old->visible;
    old->retire();
    hum->runs = ALWAYS;                          // chosen in the pause menu, the new one takes his stance all the same
    // The timer holds this very body, as hum may point to another one by then.
    hum->after(0.1f, [body = hum] { body->runs = AS_PARENT; });
}

// The hero's pistol has its own finish, whatever the model brings along.
void Player::_skin_pistol() {
    const auto found = hum->weapons.find("pistol");
    Node* const pistol = found == hum->weapons.end() ? nullptr : found->second.get();
    const auto skin = pistol && files::exists("assets/gun_skin.png") ? load_texture("assets/gun_skin.png") : nullptr;
    if (!skin) return;
    for (Visual* part : pistol->all<Visual>()) {
        if (!part->mesh) continue;
        const Vec3 size = part->mesh->box().size;
        // The floor of 0.001 keeps the division below finite for a mesh without size.
        const float longest = std::max({size.x, size.y, size.z, 0.001f});
        part->materials.resize(part->mesh->surfaces().size());
        for (size_t i = 0; i < part->materials.size(); ++i) {
            const auto old = part->in_effect(int(i));
            if (!old) continue;
            const auto is = [&](const char* word) { return old->name.find(word) != old->name.npos; };
            const auto plain = [](Color color, float metal, float rough) {
                auto material = std::make_shared<Material>();
                material->color = color, material->metal = metal, material->rough = rough;
                return material;
            };
            if (is("TopBody")) {
                auto top = plain({0.85f, 0.8f, 0.78f}, 0.45f, 0.42f);
                top->picture = skin;
                top->from = Material::OWN_SPACE;
                // The picture's scale goes by the longest side: 0.2 long gives 15, and 0.2 * 15 is
                // 3 picture widths, whatever the mesh's units.
                top->uv_scale = Vec3{1, 1, 1} * (3 / longest);
                top->normals = old->normals;
                part->materials[i] = top;
            } else if (is("steel_Body")) {
                part->materials[i] = plain({0.075f, 0.075f, 0.08f}, 0.2f, 0.62f);
            } else if (is("gunmetal") || is("Thing")) {
                part->materials[i] = plain({0.11f, 0.11f, 0.115f}, 0.75f, 0.38f);
            }
        }
    }
}

void Player::start_inspect() {
    if (weapon() != "pistol") select_weapon(2);
    // Set after the pistol is chosen, since _inspects ends the show as soon as another weapon is
    // in hand.
    _inspect_t = 0;
    _say_at("whoosh", 1.4f, -12, 0.1f);
}

void Player::fixed_step(float world_dt) {
    const float k = BulletTime::I ? BulletTime::I->player_k() : 1, dt = world_dt * k;
    // With a time scale of 0.25 and k = 2, a world step of 0.004 s is 0.008 s to him and 0.016 s
    // in truth.
    real_dt = world_dt / std::max(scene::time_scale, 0.0001f);
    hum->time_k = k;

    fire_cd = std::max(fire_cd - dt, 0.0f);
    // A remembered click dies with the chance to use it, or it would go off later or from another
    // weapon.
    if (car.get() || exit_t > 0 || vault_t >= 0 || health <= 0 || _trigger_weapon != weapon() || !_hands_on()) _trigger_left = 0;
    _recover(dt);
    if (car.get() || exit_t > 0 || swim_t >= 0) _aim_at_nobody();
    if (exit_t > 0) _exit_step(dt);
    else if (Car* const vehicle = car.get()) _ride(*vehicle, dt);
    else _walk(dt);
    // Counted down only after the walk, so that even the shortest click is seen once; in true
    // time, so that slow motion doesn't stretch it.
    _trigger_left = std::max(_trigger_left - real_dt, 0.0f);
    _touch_assist(real_dt);
    _camera(real_dt);
}

void Player::_recover(float dt) {
    // An exponential fade comes out the same however the time is cut into steps.
    const auto fade = [&](float& value, float rate) { value *= std::exp(-rate * real_dt); };
    recoil = approach(recoil, 0, 6 * dt);
    const bool scoped = weapon() == "sniper" && (cam_kick > 0.004f || scope_sway > 0.002f);
    fade(cam_kick, 0.72f * _kick_hz);
    fade(cam_kick_y, 0.9f * _kick_hz);
    // While the kick lasts, the scope is tied to it: a kick of 0.02 gives 0.017. Once both are
    // tiny, the sway fades by itself.
    if (scoped) scope_sway = 0.85f * cam_kick;
    else fade(scope_sway, 8);
    fade(gun_shake, 11), fade(fov_punch, 12), fade(bloom, 6);
    _gs_t += real_dt;
    shake = std::max(shake - dt, 0.0f);
}

void Player::step(float dt) {
    _t529_stop_hold();
    _mb_tick(dt);
    _stir_water(dt);
    if (death_t >= 0) _death_camera(dt / std::max(scene::time_scale, 0.0001f));
    if (Breakables::I && Camera::current() == cam) Breakables::I->clear_view(cam->world_place().origin, pivot->position, dt);
}

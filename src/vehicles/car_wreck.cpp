/*
 * Takes a car from its first dent to a burnt-out shell. Shots, knocks and blasts change two
 * things: the hit points, and a separate model of broken parts that dmg_model makes when it is
 * first needed. Smoke, fire and worn paint aren't started by the blow itself but follow from hp
 * whenever _harm_tick runs, and a fire in turn drags hp down to 0. burn_out makes the wreck, once,
 * and the burnt flag that it sets ends smoke, wear and further dents.
 */
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "core/weapons.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "effects/pictures.h"
#include "player/player.h"
#include "rules/car_harm.h"
#include "rules/occupants.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"
#include "vehicles/car_plates.h"
#include "vehicles/car_damage.h"

#include "platform/light.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>

// From the first bullet hole to the burnt-out wreck.

namespace {

constexpr float BURNS_BELOW = 0.25f;             // of MAX_HP
constexpr float WALL_KNOWN = 2.8f;               // s
constexpr float SMALL_DENT = 0.05f, SMALL_DENT_PAUSE = 0.09f;    // m, s: scraping along a wall doesn't bend the body in every step

// Turns the strength of a blow into hit points, before armour. A blast of 10 takes 32, a crash of
// 10 takes 36. A bullet counts by its weapon's hits, or by 0.3 if the weapon isn't known; other
// causes count as they come.
float hit_points(float amount, std::string_view cause, std::string_view weapon) {
    if (cause == "blast") return 3.2f * amount;
    if (cause == "crash") return 3.6f * amount;
    if (cause != "bullet") return amount;
    const Weapon* const gun = weapon_of(weapon);
    return (gun ? gun->hits : 0.3f) * amount;
}

// What a fire leaves of a car's materials.
struct Charred {
    std::shared_ptr<Material> metal = std::make_shared<Material>(), cabin = std::make_shared<Material>(), glass = std::make_shared<Material>();

    // Made at the first call and shared by all wrecks from then on, so a change to one of these
    // materials shows on each of them.
    static const Charred& once() {
        static const Charred made;
        return made;
    }

private:
    Charred() {
        metal->picture = pictures::burnt();
        metal->uv_scale = {0.05f, 0.05f, 1};     // pictures of a car's metal repeat every ten centimetres
        metal->rough = 0.92f, metal->metal = 0.1f;
        cabin->color = {0.16f, 0.08f, 0.04f}, cabin->rough = 1;
        glass->color.a = 0, glass->way = Material::CUT;          // gone
    }
};

}  // namespace

// Shows one small quad for each pairing of material and mesh layout that a damaged car may need,
// so that the first real wreck doesn't have to wait for them. The samples retire themselves after
// a while.
void Car::rehearse(Node& under, Vec3 at) {
    // Drivers tell by what a mesh brings. Parts of cars have a second place in pictures, and some that burn have none.
    Surface part = Mesh::quad({1, 1})->surfaces()[0], bare = part, painted = part;
    part.uv2 = part.uv;
    bare.uv.clear();
    painted.colors.assign(painted.points.size(), {1, 1, 1, 1});
    const auto lamps = std::make_shared<Material>();         // of cars far away
    lamps->vertex_colors = lamps->unlit = true;
    const std::pair<std::shared_ptr<Material>, Surface> SAMPLES[] = {
        {Charred::once().metal, part}, {Charred::once().metal, bare}, {Charred::once().cabin, part}, {_blurred(), part}, {lamps, painted}};
    for (const auto& [look, surface] : SAMPLES) {
        Visual* const sample = under.add<Visual>("Sample");
        sample->position = at;
        sample->mesh = std::make_shared<Mesh>(std::vector{surface});
        sample->material = look;
        sample->to = draw_range;
        sample->after(5, [sample] { sample->retire(); });
    }
    CarDamage::rehearse(under, at);
    PolicePlates::prepare();
}

// All that goes on once a car has come to harm, or may still come.
void Car::_harm_tick(float dt) {
    // Both clocks run on below zero; they are only ever tested for being above it.
    _dent_cd -= dt, _wall.left -= dt;
    _burn_tick(dt);
    if (_dmg && _dmg->touched) _dmg->tick(dt);
    _wear(dt);
    if (siren_on || mode == "police") _siren(dt);
    else if (siren_t > 0) _siren_off();
}

// A flat tyre lets its corner down.
void Car::_hang_on_flats() {
    if (!_dmg || _dmg->flat_count() == 0) return;
    model->rotation += Vec3{_dmg->pitch_off, 0, _dmg->roll_off};
    model->position.y -= _dmg->sink;
    for (auto& [name, wheel] : _wheel_of) wheel.flat = _dmg->lower(name);
}

// Asks whether the car can have a CarDamage. Callers of dmg_model check this first; boats,
// aircraft and cars without a model lose hit points but no single parts.
bool Car::_has_parts() const {
    const Family family = car_kind(kind)->family;
    return model && (family == Family::ROAD || family == Family::TWO_WHEELS);
}

// The road detail has to be there before CarDamage is built on the car. Later calls return the
// same object, which the car owns.
CarDamage& Car::dmg_model() {
    ensure_road_detail();
    if (!_dmg) _dmg = std::make_unique<CarDamage>(*this);
    return *_dmg;
}

// Glass is asked separately because crack_glass can break it on a car that never gets a CarDamage.
bool Car::damaged() const { return glass_broken || (_dmg && _dmg->touched); }

// Only lowers hp, which may fall below zero here; _burn_tick draws the consequences. A tank feels
// 3% of a bullet and 18% of anything else: a blast of 100 is 320 hit points to a sedan and 57.6 to
// a tank.
void Car::damage(float amount, std::string_view cause, std::string_view weapon) {
    const float armour = kind != "tank" ? 1 : cause == "bullet" ? 0.03f : 0.18f;
    hp -= hit_points(amount, cause, weapon) * armour;
    if (cause == "bullet" && mode == "ai" && !fire_node) ai.speed = 16;      // its driver gets away from here
    if (kind_dbg) say("CARDMG %s %.1f %s %s", kind.c_str(), double(amount), std::string(cause).c_str(), run::callers().c_str());
}

// Finds the nearest car part on the ray and hits that one alone. dir must have length 1, or the
// distances along it are wrong. If nothing is met, the Shot that comes back is empty.
Car::Shot Car::shoot_ray(const std::vector<Handle<Car>>& cars, Vec3 from, Vec3 dir, float max_d, float dmg, std::string_view weapon, const Player* shooter) {
    Shot best;
    for (Car* const car : alive(cars)) {
        // Whoever shoots from the wheel must not hit his own car.
        if (car->burnt || !car->_has_parts() || (shooter && car->mode == "player" && car->driver.get() == shooter)) continue;
        const float along = dot(car->position - from, dir);
        // A cheap test before the costly one for parts: a car whose middle is more than 4.2 m off
        // the ray, or more than 4 m beyond either end, is passed over.
        if (along < -4 || along > max_d + 4 || length(from + dir * along - car->position) > 4.2f) continue;
        const CarDamage::Met met = car->dmg_model().ray_part(from, dir, max_d);
        // Each hit shortens the ray, so a later car counts only if it is nearer. With hits at 30,
        // 12 and 20 m, the last is refused and the one at 12 m stays.
        if (met && met.t < max_d) max_d = met.t, best = {car, met.part, from + dir * met.t};
    }
    if (best) best.car->bullet_hit(best.part, best.pos, dir, dmg, weapon);
    return best;
}

// Breaks the part, shows the effect, then takes hit points from the whole car, whatever came of
// the part. The extra 1.6 of a shotgun goes to the part only; damage weighs the weapon by itself.
void Car::bullet_hit(std::string_view part, Vec3 at, Vec3 dir, float dmg, std::string_view weapon) {
    const std::string_view came = _has_parts() ? dmg_model().hit_part(part, dmg * (weapon == "shotgun" ? 1.6f : 1.0f), dir, "bullet") : "";
    if (kind_dbg) say("CARHIT %s %s %s", kind.c_str(), std::string(part).c_str(), std::string(came).c_str());
    const bool pane = part.starts_with("glass"), lamp = part.starts_with("head") || part.starts_with("tail"), tyre = part.starts_with("tyre");
    if (FX* const fx = game ? game->fx : nullptr) {
        if (tyre) fx->tyre_smoke(at);
        else fx->impact_surface(at, -dir, pane || lamp ? "glass" : "metal", this);
    }
    // At 0.035 m this is a small dent, so in a quick burst only one bullet in each 0.09 s leaves
    // its mark.
    if (!pane && !lamp && !tyre && !part.starts_with("mirror")) dent(at, dir, 0.035f);
    damage(dmg, "bullet", weapon);
}

void Car::dent(Vec3 at, Vec3 dir, float amount) {
    // Large dents ignore the pause but start it anew, so the scraping right after a crash is
    // skipped. A direction of almost no length is refused.
    if (burnt || !_has_parts() || length(dir) < 0.01f || (amount < SMALL_DENT && _dent_cd > 0)) return;
    _dent_cd = SMALL_DENT_PAUSE;
    CarDamage& metal = dmg_model();
    if (amount >= SMALL_DENT) metal.impact(at, dir, amount);
    metal.dent(at, dir, amount);
}

void Car::crack_glass() {
    // The flag is set even if there is no model to show it, and a second call does nothing.
    if (std::exchange(glass_broken, true) || !model) return;
    if (!_has_parts()) {                         // crazed all over, and milky
        for (const auto& glass : glass_mats) glass->color = {0.55f, 0.6f, 0.62f, 0.45f}, glass->rough = 0.45f, glass->metal = 0.3f;
        return;
    }
    // Only panes still in state 0 are broken, so those already shot keep the damage they have.
    for (const char* pane : {"glass_front", "glass_rear", "glass_l", "glass_r", "glass_rl", "glass_rr"})
        if (dmg_model().state(pane) == 0) dmg_model().hit_part(pane, 1, -UP, "blast");
}

// Takes off a bumper, each at most once, and only when half the hit points or more are gone. A
// refused call doesn't set the bit, so it may be tried again later.
void Car::lose_part(bool front, Vec3 velocity) {
    const int bit = front ? 1 : 2;
    if ((_lost & bit) || !Breakables::I || hp > 0.5f * MAX_HP || !_has_parts()) return;
    _lost |= bit;
    dmg_model().hit_part(front ? "bumper_f" : "bumper_r", 9999, velocity, "crash");
}

// Who drives in traffic pulls over.
void Car::on_puncture() {
    // Each new puncture starts the 2.2 s again; _stops_flat counts them down.
    if (mode == "ai") ai.speed = std::min(ai.speed, 6.0f), ai.flat_t = 2.2f;
}

// He rolls out towards the kerb, and everybody gets out.
bool Car::_stops_flat(float dt) {
    // Call it only while flat_t is above zero: from zero the car would park at once. True comes
    // back in the step in which it stops.
    ai.flat_t -= dt;
    if (ai.flat_t > 0) return false;
    ai.flat_t = 0;
    mode = "parked";
    coast_t = 0.6f;
    lat = 1.2f;
    if (!occ.empty()) eject_all(*game, *this, "flee");
    return true;
}

// Keeps the latest wall only, for 2.8 s from the last touch. What is nearly level ground leaves
// too short a normal and is ignored, which also keeps unit from a length of zero.
void Car::_remember_wall(Vec3 at, Vec3 normal) {
    normal = level(normal);
    if (length(normal) >= 0.2f) _wall = {at, unit(normal), WALL_KNOWN};
}

// Metres behind the remembered wall, negative in front of it. With the wall at x = 0 and its
// normal along +x, a point at x = -0.5 gives 0.5. Zero also means that no wall is known.
float Car::past_wall(Vec3 point) const { return _wall.left > 0 ? -dot(point - _wall.at, _wall.normal) : 0; }

// Paint darkens, browns and dulls as the hit points go.
void Car::_wear(float dt) {
    _wear_t -= dt;
    // Repaints at most every 0.4 s, and only after hp has moved by 8 or more in either direction,
    // so a repair brightens the paint again.
    if (_wear_t > 0 || std::abs(hp - _wear_hp) < 8 || burnt) return;
    _wear_t = 0.4f;
    _wear_hp = hp;
    const float k = std::clamp(1 - hp / MAX_HP, 0.0f, 1.0f);
    for (const auto& paint : paint_mats) {
        // The first look of each paint is kept as marks, and every pass starts from them; starting
        // from the present colour would darken it further each time. At half the hit points k is
        // 0.5: the colour goes 35% of the way, and the coat keeps 57.5%.
        if (!paint->has_mark(marks::C0)) paint->mark(marks::C0, paint->color);
        if (!paint->has_mark(marks::R0)) paint->mark(marks::R0, paint->rough);
        if (!paint->has_mark("coat0")) paint->mark("coat0", paint->coat);
        const Color fresh = paint->marked(marks::C0, paint->color);
        paint->color = lerp(fresh, lerp(fresh * 0.7f, Color{0.3f, 0.28f, 0.25f, fresh.a}, 0.2f), 0.7f * k);
        paint->rough = lerp(paint->marked(marks::R0, 0.6f), 0.7f, k);
        paint->coat = paint->marked("coat0", 0.0f) * lerp(1.0f, 0.15f, k);
    }
}

// Smoke, then flames, then nothing is left to save.
void Car::_burn_tick(float dt) {
    if (burnt || mode == "wreck" || !game) return;
    if (kind == "bike") return void(hp = std::max(hp, 1.0f));        // nothing on it burns
    const Family family = car_kind(kind)->family;
    const int stage = CarDamage::smoke_stage(hp);
    const bool smokes = stage > 0 && game->fx && family != Family::BOAT && family != Family::AIRCRAFT;
    _smoke_t -= dt;
    if (smokes && !fire_node && _smoke_t <= 0) {
        // Puffs come faster as hp falls: every 0.55 s at 80% of MAX_HP, every 0.1 s at 25%, where
        // the fire starts.
        _smoke_t = lerp(0.55f, 0.1f, std::clamp((0.8f * MAX_HP - hp) / (0.55f * MAX_HP), 0.0f, 1.0f));
        const Vec3 engine = _two_wheels() ? Vec3{0, 0.7f, 0.3f} : Vec3{0, 1.05f, 1.6f};
        game->fx->_emit(*CarDamage::smoke_tpl(*game->fx, stage), world_place() * (engine + Vec3{luck.uniform(-0.3f, 0.3f), 0, 0}), UP, 3);
    }
    if (smokes || _eng_fx) _eng_smoke_tick(smokes ? stage : 0);

    const auto catch_fire = [&](float size) {
        fire_node = game->boom->make_fire(this, _two_wheels() ? Vec3{0, 0.6f, 0.1f} : Vec3{0, 0.95f, 1.55f}, size * (_two_wheels() ? 0.5f : 1.0f), 9999);
        game->car_harm.on_car_fire(this);
    };
    if (!fire_node && game->boom && hp <= 0 && !has_mark(marks::INSTANT)) {    // one blow took all of it: it won't burn for long
        // One hit point is left on purpose: at zero, _burn would cut the fire to its last 1.5 s,
        // and the player would lose the 3.5 s he has to get out.
        hp = 1;
        catch_fire(0.9f);
        fire_t = BURN_TIME - (mode == "player" ? 3.5f : luck.uniform(0.9f, 2.0f));
    } else if (!fire_node && game->boom && hp < BURNS_BELOW * MAX_HP) {
        fire_t = 0;
        catch_fire(0.75f);
    }
    if (Node* const fire = fire_node.get()) _burn(*fire, dt);
    else if (_fire_light && fire_t == 0) _dim_fire_light(0);
}

void Car::_burn(Node& fire, float dt) {
    fire_t += dt;
    if (mode == "player") {
        _burn_driven = true;
    } else if (_burn_driven && fire_t < 0.45f * BURN_TIME && std::abs(spd) < 2 && hp > 0) {
        // The time adds up over several stops. Only a car that the player drove while it burned
        // gets here, and only before 45% of BURN_TIME has passed.
        _ext_t += dt;                            // whoever jumps out in time saves his car
        if (_ext_t > 2.5f) {
            fire.retire();
            _burn_driven = false;
            _ext_t = fire_t = 0;
            // Just above BURNS_BELOW, or the next _burn_tick would light it again. With fire_t at
            // 0 that tick also dims the light.
            hp = 0.27f * MAX_HP;
            return;
        }
    }
    const float k = std::clamp(fire_t / BURN_TIME, 0.0f, 1.0f), large = lerp(1.15f, 2.3f, k);
    fire.scale = {large, large, large};
    if (!_fire_light) {
        Light* const light = add<Light>("FireLight");
        light->position = {0, 1.2f, 1.5f};
        light->range = 8;
        _fire_light = light;
    }
    _fire_light.get()->energy = lerp(3.5f, 7.0f, k);
    _fire_light.get()->color = {1, lerp(0.55f, 0.28f, k), 0.1f};
    if (_smoke_t <= 0 && game->fx) {
        _smoke_t = 0.12f;
        game->fx->_emit(*game->fx->smoke_tpl, world_place() * Vec3{luck.uniform(-0.3f, 0.3f), 1.5f, 1.4f}, UP, 3);
    }
    // The fire sets a ceiling that sinks from a quarter of MAX_HP to nothing; halfway through it
    // is an eighth. Shots can still take hp lower, and once it reaches zero at most 1.5 s of fire
    // remain.
    if (hp > 0) hp = std::min(hp, BURNS_BELOW * MAX_HP * (1 - fire_t / BURN_TIME));
    if (hp <= 0) fire_t = std::max(fire_t, BURN_TIME - 1.5f);
    if (fire_t >= BURN_TIME) hp = 0;
}

// In so many seconds nothing burns any more.
void Car::_dim_fire_light(float in) {
    Light* const light = _fire_light.get();
    if (!light) return;
    // Let go of first, so that a second call finds nothing to dim and a new fire makes its own
    // light. The glide retires the old one.
    _fire_light = nullptr;
    const float energy = light->energy;
    light->glide(1.5f, Ease::IN, [light, energy](float k) {
        light->energy = energy * (1 - k);
        if (k >= 1) light->retire();
    }, in);
}

namespace {

// The blast opens bonnet and boot, and without glass the roof sags.
void burst(Car& car) {
    constexpr float OPENS = 54;                  // m/s of a crash that would do the same
    CarDamage& metal = car.dmg_model();
    for (const bool front : {true, false}) metal.jolt(front, OPENS);
    for (const float ahead : {0.1f, -0.7f}) metal.dent(car.world_place() * Vec3{luck.uniform(-0.25f, 0.25f), 3, ahead}, -UP, 0.3f);
}

// It lies on its floor, and leans to where its wheels are gone: so many more on its left, and in front.
void lie_down(Car& car, float left, float front) {
    const Visual* const body = car.model->child<Visual>("Body");
    // No lean if the lost wheels balance out, otherwise 40 to 100% of the most, towards the side
    // of to.
    const auto lean = [](float to, float most) { return to == 0 ? 0 : std::copysign(luck.uniform(0.4f, 1) * most, to); };
    const float pitch = lean(front, 0.05f), roll = lean(-left, 0.06f), floor = body && body->mesh ? body->position.y + body->mesh->box().low.y : 0.14f;
    // Puts the underside of the body on the ground, then raises it by what the lean would push
    // below.
    car.model->position = {0, std::abs(pitch) * car.hull.y + std::abs(roll) * car.hull.x - floor, 0};
    car.model->rotation = {pitch, 0, roll};
}

}  // namespace

void Car::burn_out() {
    if (!model || burnt) return;
    _draw_parts();
    // lose_part has its own conditions: a bumper already gone, or a car with more than half its
    // hit points, is left as it is.
    lose_part(true, fwd() * 5 + UP * 4);
    lose_part(false, -fwd() * 5 + UP * 4);
    const bool road = car_kind(kind)->family == Family::ROAD;
    if (road) burst(*this);
    if (_dmg) _dmg->show();
    burnt = true;
    const Charred& after = Charred::once();
    for (Visual* part : model->all<Visual>()) {
        if (part->name == "SpinBlur") part->retire();        // of wheels that turn fast
        if (!part->mesh || part->retired()) continue;
        // The look laid over the whole part goes first; then each surface gets its own charred
        // material by the name of what it wore. Surfaces without a known name become metal.
        part->material = nullptr;
        const int surfaces = int(part->mesh->surfaces().size());
        std::vector<std::shared_ptr<Material>> worn;
        for (int i = 0; i < surfaces; ++i) {
            const auto before = part->in_effect(i);
            const std::string name = before ? before->name : "";
            const bool glass = name.starts_with("Glass") || name == "CrackedGlass" || std::find(glass_mats.begin(), glass_mats.end(), before) != glass_mats.end();
            worn.push_back(glass ? after.glass : name.starts_with("Interior") || name.starts_with("Dash") ? after.cabin : after.metal);
        }
        part->materials = std::move(worn);
    }
    // Not before this point: the loop above still needs glass_mats to tell glass by.
    paint_mats.clear(), lamp_mats.clear(), glass_mats.clear();
    for (Light* light : _headlights) light->retire();
    _headlights.clear();
    _unbind_sirens();

    float left = 0, front = 0;                   // of the wheels that go
    if (Breakables* const street = in_scene() ? Breakables::I : nullptr) {
        // Up to two wheels, picked by chance, fly off and leave the map before they are detached.
        // Each adds 1 or -1 to both sums: losing both front wheels gives left 0 and front 2, so
        // the wreck dips forward without rolling.
        for (int lost = 0; lost < 2 && !wheels.empty(); ++lost) {
            const auto chosen = std::next(wheels.begin(), luck.whole(0, int(wheels.size()) - 1));
            Visual* const wheel = chosen->second;
            wheels.erase(chosen);
            left += std::copysign(1.0f, wheel->position.x), front += std::copysign(1.0f, wheel->position.z);
            const Vec3 away = unit(level(wheel->world_place().origin - position));
            street->detach(wheel, wheel->mesh->box(), away * luck.uniform(4, 8) + UP * luck.uniform(5, 9), 18);
        }
    }
    if (road) {
        lie_down(*this, left, front);
    } else {
        model->position = {0, -0.14f, 0};
        model->rotation = {luck.uniform(-0.05f, 0.05f), 0, luck.uniform(-0.06f, 0.06f)};
    }
    y_vel = 5;
    position.y += 0.1f;

    if (Node* const fire = fire_node.get()) fire->retire();
    if (_eng_fx) _eng_fx->emitting = false;
    if (game && game->boom) {
        const float large = _two_wheels() ? 0.4f : 1;        // it lies where the machine is
        game->boom->make_fire(this, Vec3{0, 0.9f, 0.4f} * large, large, 14);
        game->boom->make_fire(this, Vec3{0, 0.8f, 1.6f} * large, 0.6f * large, 9);
    }
    _dim_fire_light(13);
}

// Somebody has put the fire out in time.
void Car::put_out() {
    // Leaves hp alone: below a quarter of MAX_HP, _burn_tick would start a new fire. fire_t at 0
    // is its sign to dim the light.
    if (Node* const fire = fire_node.get()) fire->retire();
    fire_node = {};
    fire_t = _ext_t = 0;
    _burn_driven = false;
}

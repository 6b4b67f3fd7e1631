/*
 * Works out what cars do to people and what becomes of cars that crash, burn or sink. run_over
 * goes through cars and people: it shoves those who are falling, rolls over the dead, strikes the
 * living and then tries the player, with car_cd and player_car_cd keeping one touch from counting
 * again at once. A strike gets its force from strike_at and then leaves dents, noise, crime and
 * blood; some of the blood comes seconds later, through handles, since the person may be gone by
 * then. The other entry points answer a crash, a fire or a sinking, and _wrecks turns burnt-out
 * cars into explosions.
 */
#include "rules/car_harm.h"

#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "city/world.h"
#include "core/after.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/boom.h"
#include "effects/fx.h"
#include "effects/pictures.h"
#include "frontend/hud.h"
#include "pedestrians/gangster.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "player/touch_controls.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "rules/occupants.h"
#include "rules/pickups.h"
#include "rules/police.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float HITS_FROM = 2.5f, THROWN = 2;    // m/s: ahead; up or down
constexpr float BEFORE = 0.45f, BESIDE = 0.25f;  // m from its sheet metal: there it has him
constexpr float WITNESSES = 20;                  // m from a car that kills somebody: people run
constexpr size_t MOST_POOLS = 24;
constexpr float POOL_LASTS = 45, POOL_GROWS = 1.8f;        // s

// Sliding counts as well: 10 m/s ahead and 3 m/s sideways strike with about 10.4 m/s.
Vec3 velocity_of(const Car& car) { return car.fwd() * car.spd + car.right() * car.lat; }

// A dark puddle with a lobed edge.
std::shared_ptr<Texture> pool_picture() {
    constexpr int SIZE = 64;
    Image pool(SIZE, SIZE);
    for (int y = 0; y < SIZE; ++y)
        for (int x = 0; x < SIZE; ++x) {
            // u and v run from -1 to 1 across the picture.
            const float u = (float(x) - 31.5f) / 31.5f, v = (float(y) - 31.5f) / 31.5f, a = std::atan2(v, u);
            // r is 1 on the lobed edge. The edge lies between 0.48 and 0.96 of the way out, so it
            // stays inside the picture.
            const float r = std::hypot(u, v) / (0.72f + 0.16f * std::sin(5 * a) + 0.08f * std::sin(11 * a + 1.3f));
            // Opaque up to r = 0.8, then fading to nothing at r = 1.
            pool.set(x, y, {0.3f - 0.1f * r, 0.008f, 0.018f, std::clamp((1 - r) * 5, 0.0f, 1.0f)});
        }
    return texture(pool);
}

struct Strike { float damage; Vec3 launch; };
// Three bands: a push, a throw that goes mostly up, and one that goes mostly ahead. At 3 m/s that
// is 6 damage and 3.3 m/s ahead; at 10 m/s 45 damage, 5.5 ahead and 5.7 up; at 20 m/s 90 damage,
// 21 ahead and 8 up.
Strike strike_at(float speed, Vec3 way, Vec3 aside) {
    if (speed < 4) return {2 * speed, way * (1.5f + 0.6f * speed) + aside * 0.6f + UP * 0.4f};
    if (speed < 11) return {4.5f * speed, way * (0.55f * speed) + aside * (0.08f * speed) + UP * (3.2f + 0.25f * speed)};
    return {4.5f * speed, way * (1.05f * speed) + aside * (0.15f * speed) + UP * (2 + 0.3f * speed)};
}

// Police cars come in fast where officers have got out: those step or leap aside, and nobody dies of it.
constexpr float STEPS_ASIDE = 8;                 // m/s
bool comrades(const Car& car, const Ped& person) { return car.mode == "police" && person.sort == Ped::COP; }

// Whoever hangs limp between a car and a wall slips down.
void let_go(const World& world) {
    // All of it must hold: hips more than LOW above the ground, nearly still, and within REACH of
    // both a car and something solid. Somebody who lies on a bonnet in the open is therefore left
    // there. Then his limbs stop colliding with that car, and he can drop.
    constexpr float LOW = 0.5f, REACH = 0.35f, STILL = 0.7f;           // m, m, m/s
    for (Ragdoll* const limp : alive(Ragdoll::live)) {
        const Body* const hips = limp->bodies.front().get();
        if (!hips || length(hips->velocity) > STILL || hips->position.y < world.ground_base(hips->position.x, hips->position.z) + LOW) continue;
        const auto touches = [&](uint32_t what) { return physics::overlaps(Solid::sphere(REACH), {{}, hips->position}, what, 1); };
        const std::vector<Hit> car = touches(C::L_CAR);
        if (car.empty() || touches(C::L_WORLD | C::L_PROP).empty()) continue;
        for (Body* const limb : alive(limp->bodies)) limb->pass_through(car[0].body);
    }
}

}  // namespace

// --- Cars hit people

// Whoever stands in a car's way is thrown aside.
void CarHarm::run_over(float dt) {
    player_car_cd = std::max(player_car_cd - dt, 0.0f);
    if (game.world) let_go(*game.world);
    for (Car* const car : alive(game.cars)) {
        // Asked before the line that skips wrecks and standing cars, so a wreck that flies through
        // the air can still strike somebody.
        if (std::abs(car->y_vel) > THROWN) _meet_in_flight(*car);
        if (car->mode == "wreck" || car->burnt || car->spd == 0) continue;
        const bool rolls_out = std::abs(car->spd) < HITS_FROM;               // it hurts nobody, but still shoves
        for (Ped* const person : alive(game.peds)) {
            const bool rides_along = car->driver && person->sort == Ped::GANGSTER && static_cast<const Gangster*>(person)->escort;
            const bool sits_inside = person->hum && person->hum->has_mark(marks::SEAT_SLOT);       // a thief is still at his door
            // The distance is a rough ring round the car that spares the finer tests for people
            // far away.
            if (rides_along || sits_inside || length(level(person->position - car->position)) > car->hull.y + 2) continue;
            // Comes before the test for slow cars, because a car that is merely rolling must push
            // a falling person along too.
            if (!person->dead && person->brawling() && person->rag_up_t <= 0) _shove(*car, *person, dt);
            if (rolls_out) continue;
            if (person->dead) _roll_over(*car, *person, dt);
            // The dead end here and are left to _roll_over. A living person whose car_cd still
            // runs is let off, and so are officers before a police car that is slower than
            // STEPS_ASIDE.
            if (person->dead || person->car_cd > 0 || (comrades(*car, *person) && std::abs(car->spd) < STEPS_ASIDE)) continue;
            const Vec3 at = person->hum ? person->hum->world_place().origin : person->position;
            if (_touches(*car, at)) _hit_person(*car, *person, at - car->position);
        }
        if (!rolls_out) _hit_player(*car);
    }
}

// A car that a blast has thrown strikes whoever stands below it.
void CarHarm::_meet_in_flight(const Car& car) {
    constexpr float TALL = 1.8f, LOW = 0.35f;    // m
    // A car less than LOW above the ground does not count as flying.
    if (car.position.y < (game.world ? game.world->ground_base(car.position.x, car.position.z) : 0) + LOW) return;
    for (Ped* const person : alive(game.peds)) {
        const Vec3 off = person->position - car.position;
        const float aside = dot(off, car.right());
        const bool sits = person->hum && person->hum->pose && person->hum->pose->sitting;
        // He must be inside the car's outline and 0.35 to 1.8 m below it: a car 1.5 m above his
        // position strikes him, one at 2.5 m passes over.
        if (person->dead || sits || comrades(car, *person) || person->car_cd > 0 || off.y > -LOW || off.y < -TALL || std::abs(dot(off, car.fwd())) > car.hull.y || std::abs(aside) > car.hull.x) continue;
        // The force is fixed, whatever the car's speed, and throws him to the side on which he
        // already stands.
        person->car_hit(60, car.right() * std::copysign(4.0f, aside) + UP * 2);
    }
}

bool CarHarm::_touches(const Car& car, Vec3 at) const {
    const Vec3 off = at - car.position;
    // hull.x and hull.y are measured from the middle, so they are half the width and half the
    // length. With hull.y at 2.2 the car reaches 2.65 m ahead and behind.
    return std::abs(dot(off, car.fwd())) < car.hull.y + BEFORE && std::abs(dot(off, car.right())) < car.hull.x + BESIDE && std::abs(off.y) < 1.6f;
}

// Where the car has touched him, and which way is out.
std::pair<Vec3, Vec3> CarHarm::_sheet_metal(Car& car, Vec3 at) const {
    const Vec3 off = at - car.position, ahead = car.fwd(), right = car.right();
    const float along = dot(off, ahead), aside = dot(off, right);
    // He is at an end if he sticks out farther past the ends than past the sides. For a hull of
    // 0.9 by 2.2, somebody 2.5 m ahead and 0.5 m aside gives 0.3 against -0.4: an end.
    const bool at_an_end = std::abs(along) - car.hull.y > std::abs(aside) - car.hull.x;
    const Vec3 out = at_an_end ? ahead * std::copysign(1.0f, along) : right * std::copysign(1.0f, aside);
    // Along the sheet he touches, the point is held to 80 % of the half width or length, which
    // keeps it off the corners.
    const float inside = 0.8f, x = at_an_end ? std::clamp(aside, -car.hull.x * inside, car.hull.x * inside) : std::copysign(car.hull.x, aside);
    const float z = at_an_end ? std::copysign(car.hull.y, along) : std::clamp(along, -car.hull.y * inside, car.hull.y * inside);
    const Vec3 hull{car.position.x + right.x * x + ahead.x * z, at.y, car.position.z + right.z * x + ahead.z * z};
    // Dented metal lies deeper than the hull, so a ray looks for it from 1 m outside, inwards. Met
    // after 1.3 m, the point is 0.3 m inside the hull; if nothing is met, the hull's own face
    // serves.
    const auto met = car.damaged() ? car.dmg_model().ray_part(hull + out, -out, 2) : CarDamage::Met{};
    return {met ? hull + out * (1 - met.t) : hull, out};
}

void CarHarm::_hit_person(Car& car, Ped& person, Vec3 off) {
    // run_over calls this only for cars at HITS_FROM or faster, so there is a direction to take
    // the unit of.
    const Vec3 going = velocity_of(car), way = unit(going), right = car.right();
    const float speed = length(going), aside = dot(off, right);
    // Within 15 cm of the car's middle line neither side is nearer in earnest, and luck picks one.
    const float side = std::abs(aside) > 0.15f ? std::copysign(1.0f, aside) : luck.uniform() < 0.5f ? -1.0f : 1.0f;
    Strike strike = strike_at(speed, way, right * side);
    // An officer is only tossed aside, without damage. The early return also skips the loss of
    // speed, the dent, the blood and the crime.
    if (comrades(car, person)) return person.car_hit(0, right * side * 2 + UP);
    person.car_hit(strike.damage, strike.launch);
    static const bool told = run::option("--sim=") || run::option("--shot=");
    if (told)
        say("CARHIT sp=%.1f dmg=%.0f ped_hp=%.0f dead=%s rag=%s", double(speed), double(strike.damage), double(person.hp), person.dead ? "true" : "false", person.hum && person.hum->ragdoll ? "true" : "false");
    // The strike has been reckoned by now, so this slows only what comes after. The car itself is
    // harmed above 8 m/s: at 20 m/s it loses 3.6.
    car.spd *= 0.88f;
    car.hp -= std::max(speed - 8, 0.0f) * 0.3f;

    const Vec3 at = person.position + UP;
    if (game.fx) game.fx->impact(at, -way, true);
    if (Sfx::I) {
        Sfx::I->play("melee_thud", at, 4, 0.1f, 6);
        Sfx::I->play("crash", at, -6 + std::min(0.3f * speed, 6.0f), 0.1f, 6);
        if (person.dead) Sfx::I->play("bone_crack", at, 0, 0.08f, 4);
    }
    car.dent(at, -way, std::clamp(0.004f * speed, 0.02f, 0.09f));
    _bleed(car, person, at, going);
    if (person.dead) game.pickups._drop_cash(person.position);
    if (speed > 4) Ped::alarm(person.position);
    if (person.dead) Ped::run_from(car.position, WITNESSES);
    // From here on it concerns the player as the driver: other cars may kill too, but that adds
    // nothing to his crimes.
    if (car.mode != "player") return;
    game.player->shake = std::max(game.player->shake, std::clamp(speed / 35, 0.15f, 0.5f));
    if (speed > 9 && BulletTime::I) BulletTime::I->hitstop(40);
    game.crime.add_crime(person.dead ? 0.8f : 0.4f);
    if (game.hud) game.hud->hit_marker(person.dead);
}

// Nobody is driven through while he falls: the nose shoves him on until he is past its corner.
void CarHarm::_shove(const Car& car, Ped& falling, float dt) {
    constexpr float ROOM = 0.4f, SLIPS = 2.5f;   // m; m/s
    // Ahead is where the car is going, so in reverse the tail takes the part of the nose.
    const Vec3 off = falling.position - car.position, ahead = car.fwd() * std::copysign(1.0f, car.spd);
    // before and beside are how far he still has to go to be clear of the car, ahead or sideways,
    // with ROOM to spare. Zero or less in either means that he is clear already.
    const float along = dot(off, ahead), aside = dot(off, car.right()), before = car.hull.y + ROOM - along, beside = car.hull.x + ROOM - std::abs(aside);
    if (along < 0 || before <= 0 || beside <= 0 || std::abs(off.y) > 1.6f) return;
    // He slips sideways in any case, and is pushed ahead only where that way out is the shorter.
    // At 5 m/s and 1/60 s, with 0.3 m to go ahead and 0.9 m aside, he moves 0.17 m ahead and 0.04
    // m aside.
    const Vec3 way = car.right() * std::copysign(std::min(beside, SLIPS * dt), aside) + ahead * (before < beside ? std::min(before, 2 * std::abs(car.spd) * dt) : 0);
    if (falling._move_ok(falling.position + way)) falling.position += way;
}

// Whoever lies dead in the road is felt twice: under the front wheels and under the rear ones. Until he slips under it, it
// pushes or drags him along for a while.
void CarHarm::_roll_over(Car& car, Ped& fallen, float dt) {
    constexpr float AXLES = 2.6f, NOSE = 0.5f, LOW = 0.5f;   // m; m before it; m
    constexpr float SLIPS = 4.4f;                // 1/s², for he slips the sooner the longer it lasts: after 0.6 s on average
    const Vec3 off = fallen.position - car.position;
    // Negative while he lies between the car's two ends.
    const float before = std::abs(dot(off, car.fwd())) - car.hull.y;
    if (!fallen.hum || before > NOSE || std::abs(dot(off, car.right())) > car.hull.x + NOSE || std::abs(off.y) > 0.6f) return;
    if (fallen.hum->bone_pos("Hips").y - fallen.position.y > LOW) return;        // he flies, or rides on the bonnet
    if (const Ragdoll* const limp = fallen.hum->ragdoll) {
        // The chance grows with the time he has been dragged: after 0.5 s it is about 3.7 % in a
        // frame of 1/60 s. The sum is stored in fallen.dragged_t as it is used, and starts again
        // from 0 once he slips.
        const bool slips = luck.uniform() < dt * SLIPS * (fallen.dragged_t += dt);
        if (slips) fallen.dragged_t = 0;
        for (Body* limb : alive(limp->bodies)) {
            if (slips) limb->pass_through(&car);
            const float most = 1.2f * std::abs(car.spd) + 3;             // m/s: wheels that tread on him don't shoot him off
            // Scales a limb down only if it is faster than that: before a car at 10 m/s the limit
            // is 15 m/s. The 0.001 keeps a limb at rest from dividing by zero.
            limb->velocity *= std::min(1.0f, most / std::max(length(limb->velocity), 0.001f));
        }
    }
    // A bump is felt only once he is more than NOSE inside the car's end.
    if (before > -NOSE || fallen.car_cd > 0) return;
    // The time the car takes for the 2.6 m between its axles: 0.5 s at 5.2 m/s. So the second bump
    // comes about when the other wheels reach him. The speed is not zero here, since run_over
    // leaves slow cars out before.
    fallen.car_cd = AXLES / std::abs(car.spd);
    car.bump(fallen.position);
    if (game.fx) game.fx->corpse_hit(fallen.position + UP * 0.2f, UP);
    if (Sfx::I) Sfx::I->play("body_fall", fallen.position, -3, 0.12f, 4);
    if (car.mode == "player") game.player->shake = std::max(game.player->shake, 0.12f);
}

void CarHarm::_hit_player(Car& car) {
    Player* const player = game.player;
    const bool touches = player && (player->mask & C::L_CAR);              // not the car that he has just jumped out of
    if (player_car_cd > 0 || !game.player_on_foot() || !touches || !player->fixed_steps || player->swim_t >= 0) return;
    const Vec3 off = player->position - car.position, ahead = car.fwd(), right = car.right();
    const float aside = dot(off, right), pace = std::abs(car.spd);
    if (!_touches(car, player->position)) return;
    // Set as soon as he is touched, so that one pass of a car counts once and not in every frame.
    player_car_cd = 0.7f;
    player->damage(1.8f * pace, ahead * car.spd);
    // Added after damage(), on top of whatever speed he has then. At 10 m/s he loses 18 and gets 8
    // m/s along with the car, 2.5 aside and 4 up; dead in the middle he goes to the right.
    player->velocity += velocity_of(car) * 0.8f + right * (aside < -0.1f ? -1.0f : 1.0f) * (0.25f * pace) + UP * (2.5f + 0.15f * pace);
    player->shake = std::max(player->shake, std::clamp(pace / 25, 0.2f, 0.6f));
    car.spd *= 0.85f;
    if (game.fx) game.fx->impact(player->position + UP, -ahead, true);
    if (Sfx::I) Sfx::I->play("melee_thud", player->position, 3, 0.1f), Sfx::I->play("body_fall", player->position, -4, 0.1f);
}

// On the road, on the car's front, and for a while out of whoever lies there.
void CarHarm::_bleed(Car& car, Ped& person, Vec3 at, Vec3 going) {
    FX* const fx = game.fx;
    const float speed = length(going);
    if (speed < 2 || !fx || !somewhere(at)) return;
    const Vec3 way = unit(going);
    const auto any = [](float most) { return luck.uniform(-most, most); };
    // Two to seven splashes: 10 m/s makes five.
    for (int left = std::clamp(int(speed / 2.5f) + 1, 2, 7); left > 0; --left) {
        // Drawn in one declaration, which fixes their order. Inside the sums below the compiler
        // may choose which call goes first, and the same seed could then give other splashes.
        const float x = any(0.3f), y = luck.uniform(-0.35f, 0.45f), z = any(0.3f), rise = luck.uniform(0.3f, 1), out_x = any(0.6f), out_z = any(0.6f);
        fx->impact(at + Vec3{x, y, z}, unit(way * -0.6f + UP * rise + Vec3{out_x, 0, out_z}), true);
    }
    // Without a world the ground is taken to be 1 m below, since _hit_person passes a point 1 m
    // above his position.
    const float ground = game.world ? game.world->ground_base(at.x, at.z) : at.y - 1;
    const Vec3 there = Vec3{at.x, ground, at.z} + way * 0.4f;
    fx->_decal(there + UP * 0.02f, UP, pictures::blood(), std::clamp(0.7f + 0.08f * speed, 0.7f, 1.9f));
    if (speed >= 4) {
        const auto [metal, out] = _sheet_metal(car, at - UP * 0.35f);
        fx->_decal(metal, unit(out + UP * 0.3f), pictures::blood(), std::clamp(0.45f + 0.04f * speed, 0.45f, 1.1f), car.model, true);       // on the bonnet, too
    }
    // Somebody who lives through a slow knock leaves no more than the splashes and marks above;
    // the drips and the pool are for the dead and for hits from 5 m/s.
    if (speed < 5 && !person.dead) return;
    const auto later = [&](float seconds, auto then) {
        // Keeps a handle, not the reference: by the time it runs the person may be gone, and then
        // nothing happens. game.fx is asked for again as well, so the callbacks can use it without
        // a check.
        AfterT565::run(this, seconds, [this, who = Handle(&person), then] {
            if (Ped* const one = who.get(); one && game.fx) then(one->hum ? one->hum->bone_pos("Hips") : one->position + UP * 0.5f);
        });
    };
    for (const float seconds : {0.25f, 0.55f, 0.85f, 1.15f})
        later(seconds, [this](Vec3 hips) {
            const float x = luck.uniform(-0.5f, 0.5f), z = luck.uniform(-0.5f, 0.5f);
            game.fx->impact(hips, unit(Vec3{x, 1, z}), true);
        });
    _pool_below(&person, std::clamp(1.1f + 0.06f * speed, 1.1f, 2.2f));
}

// Blood gathers where somebody lies, and only once he has come to rest.
Task CarHarm::_pool_below(Handle<Ped> person, float size) {
    // The wait comes before each look, so t is the time since the hit. The pool can form from
    // about 1.2 s on; if he has not come to rest before LATEST, there is none.
    constexpr float LOOKS = 0.3f, SOONEST = 1, LATEST = 8, LOW = 0.4f, STILL = 0.5f;       // s; s; s; m; m/s
    for (float t = LOOKS; t < LATEST; t += LOOKS) {
        co_await seconds(LOOKS);
        // Fetched anew after each wait, because he may have been removed during it.
        const Ped* const one = person.get();
        if (!one || !one->hum || !game.world) co_return;
        const Vec3 hips = one->hum->bone_pos("Hips"), below{hips.x, game.world->ground_base(hips.x, hips.z), hips.z};
        // Without a ragdoll he counts as still, and the height of his hips alone decides.
        const bool moves = one->hum->ragdoll && length(one->hum->ragdoll->vel()) > STILL;
        if (t > SOONEST && !moves && hips.y - below.y < LOW) co_return _blood_pool_mesh(below, size);
    }
}

void CarHarm::_blood_pool_mesh(Vec3 at, float size) {
    if (!somewhere(at)) return;
    static const auto shape = Mesh::quad({1, 1});
    // One mesh and one material serve all pools, so a change to the material for one of them would
    // show on the others.
    static const auto look = [] {
        auto wet = std::make_shared<Material>();
        wet->name = "BloodPool";
        wet->picture = pool_picture();
        wet->way = Material::BLEND;
        wet->rough = 0.3f, wet->shine = 0.35f;
        wet->both_sides = true;
        return wet;
    }();
    Visual* const pool = game.add<Visual>("BloodPool");
    pool->mesh = shape, pool->material = look, pool->shadow = Visual::NONE;
    // A slightly different height for each pool, so that two overlapping ones seldom lie in the
    // same plane and flicker.
    pool->position = at + UP * luck.uniform(0.012f, 0.016f);
    // The quarter turn lays the upright square flat; the random one keeps the shared picture from
    // looking alike everywhere.
    pool->rotation = {-PI / 2, luck.uniform(0, 2 * PI), 0};
    pool->glide(POOL_GROWS, Ease::OUT, [pool, size](float k) { pool->scale = Vec3{1, 1, 1} * (size * lerp(0.25f, 1.0f, k)); });
    pool->after(POOL_LASTS, [pool] { pool->retire(); });
    // Pools that have run out by themselves leave the list first. So the count below is of live
    // ones, and front() can be used without a check.
    std::erase_if(_pools, [](const Handle<Visual>& old) { return !old; });
    _pools.push_back(pool);
    if (_pools.size() <= MOST_POOLS) return;
    // One pool is added at a time, so taking away the oldest one is enough to get back to
    // MOST_POOLS.
    _pools.front().get()->retire();
    _pools.erase(_pools.begin());
}

// --- Cars hit things, burn, explode and sink

void CarHarm::on_crash(Car* car, float impact) {
    Player* const player = game.player;
    Car* const his = player ? player->car.get() : nullptr;
    if (!his) return;
    // Only what exceeds CRASH_MIN does harm; a lighter bump can still shake the view and count as
    // a crime.
    const float harm = std::max(impact - Car::CRASH_MIN, 0.0f);
    if (car == his) {
        player->shake = std::max(player->shake, std::clamp(impact / 20, 0.1f, 0.6f));
        TouchControls::haptic(int(std::clamp(3 * impact, 25.0f, 120.0f)));
        // Police cars within 6 m count as rammed by him, each with a crime of its own. The other
        // way round, a police car that crashes within 6.5 m of him harms his car.
        for (Car* const unit : alive(game.police.units)) {
            if (length(unit->position - car->position) >= 6) continue;
            game.crime.add_crime(0.4f, 1);
            unit->hp -= 1.6f * harm;
        }
    } else if (car->mode == "police" && length(car->position - his->position) < 6.5f) {
        his->hp -= 1.5f * harm;
        player->shake = std::max(player->shake, 0.4f);
    }
}

void CarHarm::on_car_fire(Car* car) {
    if (car->mode == "ai") car->ai.speed = 0;
    // Asked before eject_all, so that emptying the car cannot change the answer.
    const bool chases = car->mode == "police" && car->chase.crew + car->chase.out_n > 0;
    if (!car->occ.empty()) eject_all(game, *car, "flee");
    if (chases) car->mode = "parked";            // nobody drives on in flames
}

// Who has burnt out explodes.
void CarHarm::_wrecks() {
    // A copy, so that whatever an explosion does to game.cars cannot upset the loop.
    const std::vector<Handle<Car>> cars = game.cars;
    for (Car* const car : alive(cars)) {
        // A car with no hp left still burns for BURN_TIME unless it is marked INSTANT. The mode
        // keeps a wreck from exploding again.
        if (car->hp > 0 || car->mode == "wreck" || (car->fire_t < Car::BURN_TIME && !car->has_mark(marks::INSTANT))) continue;
        Player* const player = game.player;
        const bool his = player && player->car.get() == car;
        if (!car->occ.empty()) eject_all(game, *car, "dead");
        // Set before the explosion, so that whatever this sets off already finds a wreck here.
        car->mode = "wreck";
        std::erase_if(game.police.units, [&](const auto& unit) { return unit.get() == car; });
        if (game.boom) game.boom->explode(car->position + UP * 0.6f, 1, car);
        car->burn_out();
        if (!his || player->health <= 0) continue;               // the dead stay in there
        // Taken before the next line sets the speed to zero, because blown_out still needs it.
        const Vec3 drove = velocity_of(*car);
        car->spd = car->lat = 0;
        car->mode = "player";                    // for the moment in which he gets out
        player->exit_car(true);
        car->mode = "wreck";
        player->damage(25);
        if (car_kind(car->kind)->family != Family::BOAT) player->blown_out(car->position, drove);
        if (game.hud) game.hud->note("Car destroyed!", 3);
    }
}

void CarHarm::on_car_drowned(Car* car) {
    Player* const player = game.player;
    // A wasted_t above zero means that he is dying already, and a second death must not start on
    // top of it.
    if (!player || player->car.get() != car || game.death.wasted_t > 0) return;
    player->drown_out();
    player->health = 0;
    if (game.hud) game.hud->note("Your ride sank - and so did you.", 3);
    game.death.wasted();
}

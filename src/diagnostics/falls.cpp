// Knocks people down all over the city, and watches how they lie and get up.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/fall_watch.h"
#include "diagnostics/script.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/random.h"

namespace {

constexpr float RUN_UP = 1.2f;                   // m that the car has before it meets him: too near to leap aside
constexpr float SETTLES = 9;                     // s

// The order has to match NAMES, and PLACES stays last, as it is both the size of that array and
// the divisor that picks a place: number 7 gives 7 % 5 = 2, a wall.
enum Where { PAVEMENT, KERB, WALL, CAR_BESIDE, SLOPE, PLACES };
constexpr const char* NAMES[PLACES] = {"on a pavement", "at a kerb", "at a wall", "beside a car", "on stairs or a slope"};

// Somewhere on a pavement with such a thing beside it, and from where a car can come.
bool suits(const World& world, Vec3 at, Where where) {
    const auto ground = [&](float x, float z) { return world.ground_base(at.x + x, at.z + z); };
    if (!physics::overlaps(Solid::capsule(0.35f, 1.6f), {{}, at + UP * 0.95f}, C::SOLID, 1).empty()) return false;
    const bool at_wall = [&] {
        // Eight rays, 45 degrees apart, go out 1.1 m. A surface whose normal tilts up or down by
        // 0.3 or more doesn't count, so a slope isn't taken for a wall.
        for (int k = 0; k < 8; ++k)
            if (const Hit wall = physics::ray(at + UP, at + UP + C::fwd(float(k) * PI / 4) * 1.1f, C::L_WORLD); wall && std::abs(wall.normal.y) < 0.3f) return true;
        return false;
    }();
    // Compares the ground 1 m to either side along both axes, so the limit below means 0.3 m of
    // height over 2 m: 10.0 and 10.4 pass as a slope.
    const float rises = std::max(std::abs(ground(1, 0) - ground(-1, 0)), std::abs(ground(0, 1) - ground(0, -1)));
    if (where == WALL) return at_wall;
    if (where == SLOPE) return rises > 0.3f;
    // Kerb, pavement and parked car get this far. A kerb wants the road less than 0.6 m away; the
    // other two want more than 1 m and no wall.
    const float edge = world.road_edge_dist(at.x, at.z);
    return where == KERB ? edge > 0 && edge < 0.6f : !at_wall && edge > 1;
}

}  // namespace

// What a round draws comes from the seed and its number, and skipped numbers draw nothing. So
// `only` repeats one fall out of a long run with the same dice, and turns on the camera that
// follows the hips.
Task Script::_falls(int many, uint64_t seed, int only) {
    World& world = *game->world;
    Player& player = *game->player;
    auto made = std::make_unique<FallWatch>(*game);
    made->tells = true;
    FallWatch* const watch = game->add(std::move(made));
    const std::vector<std::string> kinds = Ped::crowd_kinds();
    for (int number = 1; number <= many; ++number) {
        if (only > 0 && number != only) continue;
        Random chance(seed * 1000 + uint64_t(number));
        luck = Random(seed * 1000 + uint64_t(number));
        const Where where = Where(number % PLACES);
        const float fast = chance.uniform(3, 20);
        Vec3 at, way;
        for (int tries = 0; tries < 400; ++tries) {
            const Vec2 p = chance.pick(chance.pick(world.ped_paths)) + Vec2{chance.uniform(-2, 2), chance.uniform(-2, 2)};
            at = {p.x, world.ground_base(p.x, p.y), p.y};
            way = C::fwd(chance.uniform(-PI, PI));
            if (!world.is_walkable(p.x, p.y) || !suits(world, at, where)) continue;
            // The lane must be clear too: a box goes from where the car will start, 3.7 m back,
            // 2.7 m forward, so that its front ends just at him. Its underside is 0.7 m above the
            // ground, which lets it pass over a kerb. After 400 misses the last place tried is
            // taken.
            if (!physics::sweep(Solid::box({2, 1, 2}), {basis(Vec3{0, heading_of(way), 0}), at - way * (RUN_UP + 2.5f) + UP * 1.2f}, way * (RUN_UP + 1.5f), C::SOLID)) break;
        }
        const Vec3 aside = left_of(way);
        player.exit_car(true);
        player.position = world.free_ground(at + aside * 9, 12) + UP * 0.1f, player.velocity = {}, player.health = 100;
        player.heading = heading_of(at - player.position), player.cam_yaw = player.heading + PI;
        co_await seconds(1);
        // Bystanders within 8 m are put 9 m farther out. The bit of `aside` gives a direction even
        // to one who stands exactly at the spot, where the difference is zero.
        for (Ped* const ped : alive(std::vector(game->peds)))
            if (length(ped->position - at) < 8) ped->_stand_at(xz(ped->position + unit(level(ped->position - at) + aside * 0.1f) * 9)), ped->_show_here();
        const bool rider = number % 8 == 7;
        Ped* const one = game->add<Ped>("Struck")->setup_as(chance.pick(kinds), &world, {xz(at), {at.x + 4, at.z}, {at.x, at.z + 4}}, 0, {});
        one->civ = true, one->pause_t = 20, one->pause_in = 60;
        one->hp = one->_hp0 = chance.uniform() < 0.5f ? 40 : 400;
        one->_stand_at(xz(rider ? at + aside * 5 : at));
        one->_face(one->look_yaw = chance.uniform(-PI, PI));
        one->_show_here();
        game->peds.push_back(one);
        Car* beside = nullptr;
        if (where == CAR_BESIDE) beside = game->traffic._add_car(at + aside * 2.2f, heading_of(way), {0.2f, 0.5f, 0.8f}, "parked", "sedan");
        Car* const car = game->traffic._add_car(at - way * (RUN_UP + 2.5f), heading_of(way), {0.9f, 0.3f, 0.2f}, "parked", rider ? "moto" : chance.uniform() < 0.2f ? "van" : "sedan");
        say("FALLS %d: %s at %.1f %.1f, %s at %.1f m/s, %s with %.0f", number, rider ? "the player off a motorbike" : NAMES[where], double(at.x), double(at.z), car->kind.c_str(), double(fast), one->hum->kind.c_str(), double(one->hp));
        co_await next_tick(3);
        if (rider) {
            player.position = car->position + UP;
            player.enter_car(car);
            while (player.enter_t > 0) co_await next_tick();
            // Getting on takes time in which the motorbike may have moved, so it goes back to its
            // start. If `fast` is 15, it then drops to 3 m/s while the rider is thrown on with the
            // full 15.
            car->position = at - way * (RUN_UP + 2.5f), car->heading = heading_of(way);
            car->spd = fast;
            co_await next_tick(5);
            car->spd *= 0.2f;                    // as when it meets something
            player.bike_throw(way * fast);
        } else {
            car->spd = fast, car->coast_t = 10;
        }
        // He and the cars may be gone before the time is up, which the handles tell. `one` may be
        // used only while `his` holds.
        const Handle<Ped> his = one;
        const std::vector<Handle<Car>> cars{car, beside};
        for (float t = 0; t < SETTLES && his; t += 1 / 60.0f) {
            const Vec3 hips = (rider ? player.hum : one->hum)->bone_pos("Hips");
            if (only > 0) _look(hips + aside * 4 + way + UP * 1.6f, hips, 50);
            co_await next_tick();
            if (Car* const drives = cars[0].get(); drives && t > 1 && !rider) drives->spd = approach(drives->spd, 0, 0.2f);
        }
        for (Car* const left : alive(cars)) game->traffic._remove_car(left);
        if (his) one->retire();
        else say("FALLS %d: he is gone", number);
        game->crime.forget();
    }
    watch->tell();
    watch->retire();
}

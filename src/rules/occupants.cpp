#include "rules/occupants.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/cop.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "rules/zone_harm.h"
#include "vehicles/car.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_kinds.h"

#include "platform/task.h"

#include <algorithm>

namespace {

constexpr float REACH = 3.6f;                    // m
constexpr float TOO_FAST = 12;                   // m/s: nobody opens the door of what drives by
constexpr float WITNESSES = 25;                  // m: who is nearer runs from a theft
constexpr float WHOLE = 100;                     // hit points of somebody who sits
constexpr float GLASS_KEEPS = 0.65f;             // of a bullet's force
constexpr float COASTS = 2;                      // s without a driver
constexpr float AT_DOOR = 1.6f;                  // s before the thief sits: then he is there, whatever he gets into
constexpr float HALF_OPEN = 0.5f;                // of a door
constexpr float OPENS = 0.2f, GETS_OUT = 0.36f;  // s
constexpr float NEXT = 0.3f, ROOM = 0.75f;       // s and m between two who come out of one door
constexpr float FALLS_FROM = 0.5f;               // s into his fall: until then he would still stand
constexpr float FALL_PACE = 1.2f;                // of that clip
constexpr float HIPS_OUT = 0.65f, HIPS_UP = 0.6f, LEANS_BACK = 0.9f;         // at that moment: m, m, rad

// Where he gets off the road: the nearest point of any pavement, rather on his side of the car.
struct Way { const std::vector<Vec2>* path = nullptr; int at = 0; };
Way nearest_pavement(const World& world, Vec3 from, Vec3 out) {
    Way best;
    float least = 1e9f;
    for (const auto& path : world.ped_paths)
        for (size_t i = 0; i < path.size(); ++i) {
            const Vec3 way{path[i].x - from.x, 0, path[i].y - from.z};
            const float far = length(way) * (dot(way, out) < 0 ? 2.0f : 1.0f);
            if (far < least) least = far, best = {&path, int(i)};
        }
    return best;
}

// Who gets out no longer keeps the others' numbers in order: each knows his own seat.
void remember_seats(const Car& car) {
    for (size_t i = 0; i < car.occ.size(); ++i)
        if (Humanoid* const body = car.occ[i].get(); body && !body->has_mark(marks::SEAT_SLOT)) body->mark(marks::SEAT_SLOT, int(i));
}

// Whoever is killed in his seat goes limp as he sat there.
void keep_pose(Humanoid& now, const Humanoid& seated) {
    if (!now.tb || now.kind != seated.kind) return;
    now.tree->active = now.pose->active = false;
    for (int bone = 0; bone < int(now.skel->bones->size()); ++bone) now.skel->set_pose(bone, seated.skel->pose(bone));
    now.position.y += seated.bone_pos("Hips").y - now.bone_pos("Hips").y;
}

void fall_beside(Ped& person, Vec3 out) {
    person.down_t = 0;
    person.car_hit(3, out * 3 + UP * 1.6f);
    person.flee = 10;
}

// Somebody is on his way to the door.
bool still_shut(const Player& thief, const Car& car) {
    return thief.car.get() == &car && thief.enter_t > AT_DOOR && car.door_k[thief.door_side] < HALF_OPEN;
}

// The thief has his hand at the door before anybody leaves his seat, and sits down when they are out.
Task pulled_out(Ped& person, Handle<Car> from, int seat, Vec3 out, float waits) {
    Game& game = *person.above<Game>();
    Humanoid& body = *person.hum;
    const int side = dot(out, from.get()->right()) < 0 ? 0 : 1;
    const Vec3 by_door = inverse(from.get()->world_place()) * person.position;
    person.steps = false;
    person.down_t = OPENS + GETS_OUT;            // nobody talks to him meanwhile
    body.mark(marks::SEAT_SLOT, seat);
    body.pose->riding = car_kind(from.get()->kind)->family == Family::TWO_WHEELS ? 1 : 0;
    body.pose->sitting = true;
    body.pose->sit_k = 1;
    Transform sits, falls;
    const auto roll_along = [&] {                // the car may still be stopping
        Car* const car = from.get();
        if (!car) return;
        const Vec3 at = car->world_place() * by_door;
        person.position = {at.x, game.world->ground_base(at.x, at.z), at.z};
        sits = car->seat_for(body, seat);
        const Vec3 hips = inverse(body.world_place()) * body.bone_pos("Hips");
        falls.basis = basis(Vec3{-LEANS_BACK, heading_of(-out), 0});
        falls.origin = person.position + out * HIPS_OUT + UP * HIPS_UP - falls.basis * hips;
    };
    float due = game.t + waits;
    do {
        roll_along();
        body.set_world(sits);
        co_await next_tick();
        if (from && still_shut(*game.player, *from.get())) due = game.t + waits;
    } while (!person.dead && from && game.t <= due);

    const bool open = from && from.get()->door_k[side] >= HALF_OPEN;           // he has to be out before the thief steps in
    for (float t = open ? 0 : -OPENS, since = game.t; t < GETS_OUT && !person.dead; t += game.t - std::exchange(since, game.t)) {
        if (Car* const car = from.get()) car->set_door(std::max(car->door_k[side], std::min(t / OPENS + 1, 1.0f)), side);
        const float k = std::max(t / GETS_OUT, 0.0f);
        roll_along();
        body.set_world(blend(sits, falls, k * (1 + k) / 2));
        co_await next_tick();
    }
    body.pose->sitting = false;
    body.pose->sit_k = body.pose->riding = 0;
    body.unmark(marks::SEAT_SLOT);
    person.steps = true;
    if (person.dead) co_return;
    person._show_here();
    fall_beside(person, out);
    if (body.ragdoll) co_return;
    body.action(person.down_clip, FALLS_FROM, FALL_PACE, -1, 0);
    person.down_t -= FALLS_FROM / FALL_PACE;
}

// Beside the car he does what befits the way he came out.
Ped* put_out(Game& game, Car& car, const Humanoid& seated, Ped& person, Vec3 at, Vec3 out, std::string_view how) {
    const int seat = seated.marked(marks::SEAT_SLOT, 0);
    const bool second = seat == 0 && dot(out, car.right()) > 0 && car.occ.size() > 1;      // behind whoever sits nearer to that door
    if (second) at += out * ROOM;
    person.position = at;
    person._face(heading_of(out));
    person._show_here();
    person.mark(marks::DYN, true);
    if (how == "drag") {
        person.last_hurt_by = game.player;
        if (game.shot_mode) fall_beside(person, out);
        else pulled_out(person, &car, seat, out, second ? NEXT : 0);
    } else if (how == "flee") {
        person.scare(car.position);
        person.flee = 10;
    } else {
        const bool shot = how == "shot";
        keep_pose(*person.hum, seated);
        person.hp = 1;
        person.hit(999, unit(shot ? out * 0.5f - UP * 0.3f : out + UP * 0.8f), shot ? 0.8f : 7, shot ? "upper" : "");
    }
    return &person;
}

}  // namespace

// --- Getting in

Car* car_in_reach(const Game& game) {
    const Player& player = *game.player;
    if (player.exit_t > 0 || player.rolls_for() > 0 || player.on_his_feet() < 1) return nullptr;           // first he gets out, and up
    if (player.hum->pose->act == "hands_up") return nullptr;                 // before those who arrest him
    Car* nearest = nullptr;
    float least = REACH;
    for (Car* car : alive(game.cars)) {
        if (car->mode == "wreck" || car->burnt || car->drown_t >= 0 || !car->model || std::abs(car->spd) > TOO_FAST) continue;
        if (const float far = car->reach(player.position); far < least) least = far, nearest = car;
    }
    return nearest;
}

bool try_enter_car(Game& game) {
    Car* const nearest = car_in_reach(game);
    if (!nearest) return false;
    const std::string was = nearest->mode;
    game.player->enter_car(nearest);             // first: they come out by the door that he goes to
    eject_all(game, *nearest, "drag");
    nearest->unmark(marks::KNOCKED), nearest->unmark(marks::KEEP_CREW);          // or others would sit in it when he leaves it
    for (Cop* const officer : alive(nearest->chase.cops)) officer->state = "cover";
    if (was == "police") {
        nearest->chase.crew = 0;
        std::erase_if(game.police.units, [&](const auto& unit) { return unit.get() == nearest; });
        game.crime.add_crime(1, 2);
        if (game.hud) game.hud->note("You stole a police car!");
    } else if (was == "ai") {                    // a parked one is nobody's
        if (game.hud) game.hud->note("You stole a car!");
        game.crime.add_crime(0.6f);
        for (Ped* ped : alive(game.peds))
            if (length(ped->position - nearest->position) < WITNESSES) ped->scare(nearest->position);
    }
    return true;
}

// --- Getting out

Ped* eject_occupant(Game& game, Car& car, size_t index, std::string_view how) {
    Humanoid* const seated = index < car.occ.size() ? car.occ[index].get() : nullptr;
    if (!seated || !game.world) return nullptr;
    const std::string kind = seated->marked<std::string>(marks::KIND, "tb_business");
    const bool far_door = how == "drag" && game.player->car.get() == &car && game.player->door_side == 1;        // where the thief is
    int side = seated->marked(marks::SEAT_SLOT, int(index)) == 0 && !far_door ? 0 : 1;
    Vec3 at = car.exit_point(side);
    if (!game.world->is_walkable(at.x, at.z)) side = 1 - side, at = car.exit_point(side);
    const Vec3 out = car.right() * (side == 0 ? -1.0f : 1.0f);
    if (how == "drag" && car_kind(car.kind)->family == Family::TWO_WHEELS) at -= car.fwd() * 0.9f;       // whoever pulls him off stands beside the saddle
    at.y = game.world->ground_base(at.x, at.z);

    const bool dies = how == "dead" || how == "shot";
    if (!dies && (kind == "tb_police" || kind.starts_with("tb_swat"))) {
        Cop* const officer = game.add<Cop>("Cop")->spawn_from(game, car, int(index), kind);
        officer->state = "cover";
        officer->hum->pose->sitting = false;
        game.peds.push_back(officer);
        return put_out(game, car, *seated, *officer, at, out, how);
    }
    const Way way = nearest_pavement(*game.world, at, out);
    if (!way.path) return nullptr;
    const bool woman = kind.ends_with("_w") || kind == "tb_woman";
    Ped* const person = game.add<Ped>("Ped");
    person->setup_as(kind, game.world, *way.path, way.at, {.height = woman ? 1.66f : 1.8f, .seed = seated->marked(marks::OUTFIT, -1)});       // in what he wore at the wheel
    person->idx = way.at;
    person->civ = true;
    person->base_spd = person->spd = 1.4f;
    game.peds.push_back(person);
    return put_out(game, car, *seated, *person, at, out, how);
}

void eject_all(Game& game, Car& car, std::string_view how) {
    remember_seats(car);
    for (size_t i = 0; i < car.occ.size(); ++i) eject_occupant(game, car, i, how);
    car.clear_occ();
    if (car.mode == "police") car.chase.crew = 0;
}

// --- Shots into a car

OccupantHit ray_occupants(Game& game, Vec3 from, Vec3 dir, float reach, const Hit& surface) {
    OccupantHit best;
    const float wall = surface ? length(surface.point - from) : 1e9f;
    for (Car* const car : alive(game.cars)) {
        if (!car->model || car->burnt || car->occ.empty()) continue;
        const float along = dot(car->position - from, dir);
        if (along < -4 || along > reach + 4 || length(from + dir * along - car->position) > 4.2f) continue;
        const bool his_own = surface && surface.body == car;
        for (Humanoid* const body : alive(car->occ)) {
            const BoneHit hit = body->ray_hit(from, dir, reach);
            if (!hit || (!his_own && wall < hit.t - 0.01f)) continue;
            OccupantHit found{body, car, hit.t, hit.zone, "", hit.pos, hit.pos};
            if (const CarDamage::Met pane = car->dmg_model().window(from, dir, hit.t)) {
                found.pane = pane.part;
                found.glass_pos = from + dir * pane.t;
                found.intact = !car->dmg_model().is_gone(pane.part);
            } else {
                const bool bare = car_kind(car->kind)->family == Family::TWO_WHEELS, open = car->kind == "convertible";
                const bool above_door = hit.zone == "head" || hit.zone == "neck" || hit.zone == "upper" || hit.zone == "arm";
                if (!bare && !(open && above_door)) continue;          // metal all around him
            }
            const Car* const his = game.player ? game.player->car.get() : nullptr;
            if (physics::ray(from, hit.pos, C::SHOT, {car, his, game.player})) continue;         // the muzzle stands lower than the eye
            reach = hit.t;
            best = found;
        }
    }
    return best;
}

void hit_seated_occupant(Player& shooter, const OccupantHit& hit, float amount, Vec3 dir) {
    Game& game = *shooter.game;
    Car& car = *hit.car;
    const auto place = std::find_if(car.occ.begin(), car.occ.end(), [&](const auto& one) { return one.get() == hit.occupant; });
    if (place == car.occ.end()) return;
    remember_seats(car);
    if (hit.intact && !car.dmg_model().is_gone(hit.pane)) {
        car.bullet_hit(hit.pane, hit.glass_pos, dir, amount, shooter.weapon());
        amount *= GLASS_KEEPS;
    }
    const float health = hit.occupant->marked("combat_hp", WHOLE) - amount * harm_at(ZONE_DMG, hit.zone);
    hit.occupant->mark("combat_hp", health);
    if (game.fx) game.fx->impact(hit.pos, -dir, true);
    if (Sfx::I) Sfx::I->play("imp_flesh", hit.pos, -3, 0.08f, 3);
    if (game.hud) game.hud->hit_marker(health <= 0, hit.zone == "head");
    const bool police = car.mode == "police";
    game.crime.add_crime(police ? 0.9f : 0.4f, police ? 2 : 0);
    if (health > 0) return;

    const bool drove = hit.occupant->marked(marks::SEAT_SLOT, 0) == 0;
    eject_occupant(game, car, size_t(place - car.occ.begin()), "shot");
    car.occ.erase(place);
    car.chase.crew = int(car.occ.size());
    if (drove && (police || car.mode == "ai")) {
        std::erase_if(game.police.units, [&](const auto& unit) { return unit.get() == &car; });
        car.mode = "parked";
        car.coast_t = COASTS;
        car.lost_rider = true;
        car.unmark(marks::KNOCKED);
    }
    if (car.occ.empty()) car.unmark(marks::KEEP_CREW);
    else car.mark(marks::KEEP_CREW, true);
}

/*
 * Puts people into cars and moves the doors. From time to time _occ_update compares the distance
 * to the player and the car's state with what sits inside, and calls spawn_crew or clear_occ. New
 * occupants carry marks for their kind, outfit and seat, and _reseat sets them, and a player who
 * drives, where seat_for says. Doors are opened through set_door, and _door_tick lets them fall
 * shut.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_art.h"
#include "vehicles/car_kinds.h"

#include "platform/random.h"

#include <algorithm>

// Seats, doors and who sits inside.

namespace {

constexpr float CREW_NEAR = 45;                  // m: traffic nearer than this has people in it
constexpr float CREW_FAR = CREW_NEAR + 13;       // m: the gap stops them flickering at the edge

// Whoever walks a district drives there, too. The same place always has the same.
std::string driver_at(const World* world, Vec3 at, int hash) {
    // Two hashes in five set the flag, and the rest of the hash picks the person: 12 leaves 2, so
    // no flag, and 12 / 5 = 2 takes the third of the crowd. The hash must not be negative.
    std::vector<std::string> crowd = Ped::crowd_pool(world ? world->district_at(at.x, at.z) : "", hash % 5 < 2);
    std::erase_if(crowd, [](const std::string& kind) { return !kind.starts_with("tb_"); });
    return crowd[size_t(hash / 5) % crowd.size()];
}

}  // namespace

float Car::hip_h(const Humanoid& body) {
    // Skeletons name this bone in one of two ways; the greater index is the one that was found.
    const int hips = body.skel ? std::max(body.skel->bone("mixamorig_Hips"), body.skel->bone("Hips")) : -1;
    if (hips < 0) return 0.95f;
    Transform place;
    // From the hips up to the root, each parent's rest is put in front. The basis alone then turns
    // and scales the result, so the height counts from the skeleton's origin, wherever the body
    // stands.
    for (int bone = hips; bone >= 0; bone = (*body.skel->bones)[size_t(bone)].parent) place = (*body.skel->bones)[size_t(bone)].rest * place;
    return std::clamp((body.skel->world_place().basis * place.origin).y, 0.6f, 1.3f);
}

Transform Car::entry_xf(int side) const { return car_art_of::entry(*this, side); }

Transform Car::seat_for(Humanoid& body, int slot) {
    if (art_tier == "far") swap_tier("base");
    // A seat marked on the body goes before the slot that the caller names.
    return car_art_of::seated(*this, body, body.marked(marks::SEAT_SLOT, slot));
}

void Car::set_door(float k, int side) {
    if (!model || car_kind(kind)->family != Family::ROAD) return;
    if (k > 0) ensure_road_detail();             // from afar it has no doors
    door_k[side] = k;
    Node* const door = model->child(side == 0 ? "DoorL" : "DoorR");
    if (!door) return;
    // The closed angle is kept at the first call, and each later one swings from there; otherwise
    // the turns would add up.
    if (!door->has_mark(marks::R0)) door->mark(marks::R0, door->rotation.y);
    door->rotation.y = door->marked(marks::R0, 0.0f) + (side == 0 ? -DOOR_SWING : DOOR_SWING) * std::clamp(k, 0.0f, 1.0f);
}

// Doors that nobody holds fall shut.
void Car::_door_tick(float dt) {
    const Player* const player = game ? game->player : nullptr;
    // He holds a door while he gets into this car or out of it, and then only the one on his side.
    // Any other shuts from fully open in 1 / 2.4 = 0.42 s.
    const bool his = player && ((player->car.get() == this && player->enter_t > 0) || (player->door_car.get() == this && player->exit_t > 0));
    for (const int side : {0, 1})
        if (door_k[side] > 0 && !(his && side == player->door_side)) set_door(approach(door_k[side], 0, 2.4f * dt), side);
}

void Car::_occ_update(float dt) {
    _occ_t -= dt;
    if (_occ_t > 0) return;
    _occ_t = luck.uniform(0.5f, 0.7f);
    // Without a game the distance is 0, so the car counts as near.
    const float far = game ? length(game->player_world_pos() - position) : 0;
    const bool pursuer = mode == "police" && chase.crew > 0 && chase.out_n == 0;
    const bool wanted = !driver && !burnt && !fire_node && (mode == "ai" || pursuer || (has_mark(marks::KEEP_CREW) && chase.out_n == 0) || has_mark(marks::KNOCKED));
    // Between 45 and 58 m nothing changes. With KEEP_CREW distance doesn't matter, neither for
    // filling the car nor for emptying it.
    if (wanted && occ.empty() && (far < CREW_NEAR || has_mark(marks::KEEP_CREW))) spawn_crew(pursuer ? chase.crew : 1);
    else if (!occ.empty() && (!wanted || (far > CREW_FAR && !has_mark(marks::KEEP_CREW)))) clear_occ();
}

void Car::spawn_crew(int n) {
    clear_occ();
    for (int seat = 0; seat < n; ++seat) {
        const int hash = std::abs(int(position.x * 3 + position.z * 5) + 7 * seat);
        const std::string who = mode != "police" ? driver_at(world, position, hash) : !has_mark(marks::SWAT) ? "tb_police" : seat % 2 == 0 ? "tb_swat" : "tb_swat2";
        const int outfit = luck.whole(0, 1 << 30);           // he keeps it when he gets out
        Humanoid* const body = add<Humanoid>("Occupant");
        body->setup(who, {.height = who.ends_with("_w") ? 1.6f : 1.72f, .seed = outfit});
        body->pose->sitting = true;
        body->pose->riding = car_kind(kind)->family == Family::TWO_WHEELS;
        body->mark(marks::KIND, who);
        body->mark(marks::OUTFIT, outfit);
        body->mark(marks::SEAT_SLOT, seat);
        occ.push_back(body);
    }
    // Only now, as seat_for reads the SEAT_SLOT marks set above.
    _reseat();
}

void Car::clear_occ() {
    for (Humanoid* body : alive(occ)) body->retire();
    occ.clear();
}

void Car::_reseat() {
    for (size_t seat = 0; seat < occ.size(); ++seat)
        if (Humanoid* const body = occ[seat].get()) body->set_world(seat_for(*body, int(seat)));
    Player* const player = driver.get();
    // While he is still getting in or out, he must not be pulled into the seat.
    if (mode != "player" || !player || player->car.get() != this || player->enter_t > 0 || player->exit_t > 0) return;
    player->set_world(seat_for(*player->hum));
    player->moved();
}

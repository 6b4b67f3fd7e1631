#include "activities/passenger.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "pedestrians/city_presence.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/random.h"

#include <algorithm>

namespace {

constexpr float GETS_IN = 1.3f, GETS_OUT = 0.8f; // s
constexpr float RUNS = 4.5f;                     // m/s, to a car that stops further away
constexpr int SEAT = 1;

Transform upright(Vec3 at, float heading) { return {basis(Vec3{0, heading, 0}), at}; }

}  // namespace

Passenger* Passenger::setup(Game* game, Vec3 at, Color dress, bool hurt) {
    _game = game;
    position = at;
    const bool woman = luck.uniform() < 0.5f;
    _hum = add<Humanoid>("Humanoid")->setup(luck.pick(Ped::crowd_pool("", woman)), {.height = woman ? 1.66f : 1.78f, .top = dress});
    _hum->pose->act = hurt ? "sit" : "wave";
    _hum->pose->act_w = 1;
    if (hurt) _hum->position.y = -0.4f;
    return this;
}

void Passenger::board(Car& car) {
    _car = &car;
    _does = BOARDS, _t = 0;
    _from = world_place();
    _takes = std::max(GETS_IN, length(car.position - _from.origin) / RUNS);
    _hum->pose->act.clear(), _hum->pose->act_w = 0;
    _hum->position = {};
}

void Passenger::leave() {
    const Car* const car = _car.get();
    if (_does == WAITS || !car) return retire();
    _does = LEAVES, _t = 0;
    _hum->pose->sitting = false;
    _from = world_place();
    const Vec3 door = car->exit_point(SEAT);
    _to = upright({door.x, _game->world->ground_base(door.x, door.z), door.z}, car->heading - PI / 2);
}

void Passenger::step(float dt) {
    _t += dt;
    Car* const car = _car.get();
    if (_does == WAITS) {                        // looks who comes
        const Vec3 to = _game->player_world_pos() - position;
        if (_hum->pose->act == "wave") rotation.y = turned(rotation.y, std::atan2(to.x, to.z), std::min(4 * dt, 1.0f));
    } else if (_does == BOARDS || _does == RIDES) {
        if (!car) return retire();
        const float k = _does == RIDES ? 1 : std::clamp(_t / _takes, 0.0f, 1.0f);
        set_world(blend(_from, car->seat_for(*_hum, SEAT), smoothstep(0, 1, k)));
        _hum->speed = k < 0.7f ? 3.5f : 0;
        _hum->pose->sitting = k > 0.7f;
        if (_does == BOARDS) car->set_door(k < 1 ? 0.9f * std::sin(PI * k) : 0, 1);
        if (k >= 1) _does = RIDES;
    } else if (_does == LEAVES) {
        const float k = std::clamp(_t / GETS_OUT, 0.0f, 1.0f);
        set_world(blend(_from, _to, smoothstep(0, 1, k)));
        if (car) car->set_door(k < 1 ? 0.9f * std::sin(PI * k) : 0, 1);
        if (k >= 1) _does = GOES, _t = 0;
    } else {                                     // off, until nobody looks
        const Vec3 next = position + C::fwd(rotation.y) * (1.4f * dt);
        const bool free = _game->world->is_walkable(next.x, next.z) && !_game->world->in_block(next.x, next.z);
        if (free) position = {next.x, _game->world->ground_base(next.x, next.z), next.z};
        else rotation.y += PI / 2;
        _hum->speed = free ? 1.4f : 0;
        if (city_presence_t358::unseen(*_game->world, Camera::current(), position)) retire();
    }
}

/*
 * Walks, seats and sets down one waiting figure. board() and leave() start a movement from
 * outside; step() then carries it on, so that COMES turns into BOARDS and RIDES, and LEAVES into
 * GOES, by themselves. Getting in and getting out both blend from _from, with _t counting the
 * seconds since they began. A car that vanishes while he comes, boards or rides takes him with it.
 * setup() comes first, since the rest relies on _game and _hum.
 */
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

constexpr float GETS_IN = 0.8f, GETS_OUT = 0.8f; // s
constexpr float RUNS = 4.5f;                     // m/s, to the car
constexpr float ROUND = 0.6f;                    // m that he keeps from its corners
constexpr float BESIDE_CAR = 5, KERB = 14;       // m: there he looks for the pavement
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
    // Only the figure sinks, so that position itself stays on the ground; board() and leave() put
    // it back.
    if (hurt) _hum->position.y = -0.4f;
    return this;
}

void Passenger::board(Car& car) {
    _car = &car;
    _does = COMES, _t = 0;
    _hum->pose->act.clear(), _hum->pose->act_w = 0;
    _hum->position = {};
    // Round its nearer end, if he waits on the driver's side.
    const Vec3 off = position - car.position, along = car.fwd() * std::copysign(car.hull.y + ROUND, dot(off, car.fwd())), aside = car.right() * (car.hull.x + ROUND);
    // Taken from the back. Somebody on the driver's side, level with the car, walks to the corner
    // on his side, then to the one across, then to the door. If he stands beyond a bumper already,
    // the first corner falls away; on the seat's side only the door is left.
    _way = {car.exit_point(SEAT)};
    if (dot(off, aside) < 0) _way.push_back(car.position + along + aside);
    if (dot(off, aside) < 0 && std::abs(dot(off, car.fwd())) < car.hull.y) _way.push_back(car.position + along - aside);
}

void Passenger::leave() {
    const Car* const car = _car.get();
    if (_does == WAITS) {                        // in vain, or he has got what he wanted
        _hum->pose->act.clear(), _hum->pose->act_w = 0;
        _hum->position = {};
        rotation.y = heading_of(position - _game->player_world_pos());
        _kerb = NOWHERE, _does = GOES;
        return;
    }
    if (!car) return retire();
    _does = LEAVES, _t = 0;
    _hum->pose->sitting = false;
    _from = world_place();
    const Vec3 door = car->exit_point(SEAT);
    // Heading alone, without the car's tilt, and the ground's height at the door: he ends upright
    // on his feet.
    _to = upright({door.x, _game->world->ground_base(door.x, door.z), door.z}, car->heading - PI / 2);
    _kerb = _game->world->free_ground(door + car->right() * BESIDE_CAR, KERB);
}

void Passenger::step(float dt) {
    _t += dt;
    Car* const car = _car.get();
    if (_does == WAITS) {                        // looks who comes
        const Vec3 to = _game->player_world_pos() - position;
        if (_hum->pose->act == "wave") rotation.y = turned(rotation.y, heading_of(to), std::min(4 * dt, 1.0f));
    } else if (_does == COMES) {
        if (!car) return retire();
        const Vec3 way = level(_way.back() - position);
        const float far = length(way), step = std::min(RUNS * dt, far);
        if (far > 0.01f) position += way / far * step, rotation.y = turned(rotation.y, heading_of(way), std::min(10 * dt, 1.0f));
        position.y = _game->world->ground_base(position.x, position.z);
        _hum->speed = RUNS;
        if (_way.size() == 1 && far < 1.5f) car->set_door(0.9f, SEAT);
        if (far < 0.1f) _way.pop_back();
        if (_way.empty()) _does = BOARDS, _t = 0, _from = world_place();
    } else if (_does == BOARDS || _does == RIDES) {
        if (!car) return retire();
        // In 0.8 s k goes from 0 to 1: he sits from 0.32 s on, while the door swings shut. RIDES
        // holds k at 1, so he is put on the seat anew each step as the car moves.
        const float k = _does == RIDES ? 1 : std::clamp(_t / GETS_IN, 0.0f, 1.0f);
        set_world(blend(_from, car->seat_for(*_hum, SEAT), smoothstep(0, 1, k)));
        _hum->speed = 0;
        _hum->pose->sitting = k > 0.4f;
        if (_does == BOARDS) car->set_door(0.9f * (1 - k), SEAT);
        if (k >= 1) _does = RIDES;
    } else if (_does == LEAVES) {
        const float k = std::clamp(_t / GETS_OUT, 0.0f, 1.0f);
        set_world(blend(_from, _to, smoothstep(0, 1, k)));
        // Half a sine: shut at the start, 0.9 open after 0.4 s, shut again at 0.8 s.
        if (car) car->set_door(k < 1 ? 0.9f * std::sin(PI * k) : 0, 1);
        if (k >= 1) _does = GOES, _t = 0;
    } else {                                     // to the pavement and off, until nobody looks
        // Within 1 m the kerb is forgotten and he keeps his heading, instead of turning about that
        // point.
        if (const Vec3 way = somewhere(_kerb) ? level(_kerb - position) : Vec3{}; length(way) > 1) rotation.y = turned(rotation.y, heading_of(way), std::min(4 * dt, 1.0f));
        else _kerb = NOWHERE;
        const Vec3 next = position + C::fwd(rotation.y) * (1.4f * dt);
        const bool free = _game->world->is_walkable(next.x, next.z) && !_game->world->in_block(next.x, next.z);
        // Blocked, he stands for this step and has turned a quarter by the next.
        if (free) position = {next.x, _game->world->ground_base(next.x, next.z), next.z};
        else rotation.y += PI / 2;
        _hum->speed = free ? 1.4f : 0;
        if (city_presence_t358::unseen(*_game->world, Camera::current(), position)) retire();
    }
}

#include "activities/flight.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "vehicles/car.h"

#include <algorithm>

namespace {

constexpr float FLEES = 17, CRUISES = 11;        // m/s: with somebody behind him; once he thinks he has lost him, or his car is a wreck
constexpr float HUNTED = 50, LOST = 130;         // m from who hunts him
constexpr float BOILS = 3.5f;                    // hit points a second that a close hunt costs his engine: whoever stays after him gets him
constexpr float WEDGED = 12;                     // s off the street, and it burns
constexpr float KNOWS = 250;                     // m of his way ahead

// The lane beside him that leads where he looks.
World::Lane lane_of(const World& world, const Car& car) {
    World::Lane best;
    float least = 1e9f;
    for (int edge = 0; edge < int(world.edges.size()); ++edge)
        for (const int dir : {0, 1}) {
            const std::vector<Vec2>& lane = world.lane(edge, dir);
            for (int at = 0; world.edges[size_t(edge)].ai && at + 1 < int(lane.size()); ++at) {
                const float turn = std::abs(angle_between(car.heading, heading_of(lane[size_t(at) + 1] - lane[size_t(at)])));
                const float far = length(lane[size_t(at)] - xz(car.position)) + 4 * turn;
                if (far < least) least = far, best = {edge, dir, at};
            }
        }
    return best;
}

}  // namespace

Flight::Flight(Game& game, Car& car) : _game(game), _car(&car), _mind(game, _course), _whole(car.hp) {
    const World::Lane begins = lane_of(*game.world, car);
    car.ai = {};
    car.ai.racing = true;
    car.mode = "parked";                         // from there he joins his way
    _go_on({begins.edge, begins.dir, begins.at, 0});
}

Flight::~Flight() {
    Car* const car = _car.get();
    if (!car || car->driver || car->burnt || car->fire_node || !car->ai.racing) return;
    const Street& street = _street();
    const std::string mode = car->mode;
    car->ai_start_lane(street.edge, street.dir, street.from + car->ai.k - street.at);
    car->mode = mode;
}

const Flight::Street& Flight::_street() const {
    const int k = _car.get()->ai.k;
    return *std::find_if(_streets.rbegin(), _streets.rend() - 1, [&](const Street& street) { return street.at <= k; });
}

void Flight::_go_on(Street next) {
    Car& car = *_car.get();
    do {
        _course.join(*_game.world, next.edge, next.dir, next.from);
        next.at = int(_course.lane.size() - _game.world->lane(next.edge, next.dir).size()) + next.from;
        _streets.push_back(next);
        _course.pace_out();
        const World::Lane then = _game.world->next_lane(next.edge, next.dir);
        next = {then.edge, then.dir, 0, 0};
    } while (_course.lcum.back() - _course.lcum[size_t(car.ai.k)] < 2 * KNOWS);
    car.ai.seg = _course.lane, car.ai.lane_n = int(_course.lane.size());
    car.ai.next_e = next.edge, car.ai.next_dir = next.dir;
}

void Flight::step(float dt) {
    Car* const car = _car.get();
    if (!car) return;
    if (car->driver || car->ai.flat_t > 0) car->unmark(marks::KEEP_CREW);    // nobody else takes the wheel
    if (!car->has_mark(marks::KEEP_CREW) || car->burnt || car->fire_node) return;
    if (_course.lcum.back() - _course.lcum[size_t(car->ai.k)] < KNOWS) _go_on({car->ai.next_e, car->ai.next_dir, 0, 0});
    const float lost = std::clamp((length(car->position - _game.player_world_pos()) - HUNTED) / (LOST - HUNTED), 0.0f, 1.0f);
    car->hp -= (1 - lost) * BOILS * dt;
    _off_t = car->mode == "ai" ? 0 : _off_t + dt;
    if (_off_t > WEDGED) car->hp = std::min(car->hp, 0.24f * Car::MAX_HP);
    _mind.drive(*car, lerp(FLEES, CRUISES, std::max(lost, 1 - car->hp / _whole)), false, dt);
}

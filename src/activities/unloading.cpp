/*
 * Runs the handover of a load from the player's car to a waiting van as a small state machine.
 * come() sends the first crew member still waiting round to the car's tail, _take() puts the relay
 * in his arms and turns him towards the van, and _rest() leaves the crew standing together. step()
 * steers him by moving his street spot each frame. end() may come in any state and settles what
 * happens if the car leaves before he has got there.
 */
#include "activities/unloading.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "core/mats.h"
#include "pedestrians/ped.h"
#include "pedestrians/street_spot.h"
#include "vehicles/car.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float RUNS = 5, WALKS = 1.9f;          // m/s
constexpr float BEHIND = 0.7f, AT_IT = 0.2f;     // m
constexpr float GRABS = 0.25f;                   // s
constexpr float GIVES_UP = 16;                   // m from his van

// A transmitter's box with its dials and a bent aerial.
Node* add_relay(Node& to) {
    Node* const relay = to.add("Relay");
    const auto part = [&](Vec3 size, Vec3 at, std::shared_ptr<Material> look) {
        Visual* const one = relay->add<Visual>();
        one->mesh = Mesh::box(size), one->material = std::move(look), one->position = at;
        return one;
    };
    const auto steel = Mats::color({0.75f, 0.76f, 0.72f}, 0.4f, 0.6f), dark = Mats::color({0.08f, 0.08f, 0.1f});
    part({0.44f, 0.28f, 0.3f}, {0, 0.06f, 0}, Mats::color({0.1f, 0.45f, 0.5f}, 0.5f));
    part({0.45f, 0.03f, 0.31f}, {0, 0.19f, 0}, steel);
    // Both long sides get the same front. The box is 0.3 m deep, so its faces lie at 0.15; panel
    // and dials are centred just beyond that and stand out from them.
    for (const float side : {-1.0f, 1.0f}) {
        part({0.36f, 0.16f, 0.01f}, {0, 0.05f, side * 0.152f}, dark);
        part({0.07f, 0.07f, 0.02f}, {-0.1f, 0.05f, side * 0.155f}, Mats::neon({1, 0.6f, 0.15f}));
        part({0.07f, 0.07f, 0.02f}, {0.1f, 0.05f, side * 0.155f}, Mats::neon({1, 0.2f, 0.5f}));
    }
    part({0.012f, 0.4f, 0.012f}, {0.17f, 0.4f, 0}, steel)->rotation.z = -0.25f;
    return relay;
}

// Behind its bumper; for whoever isn't there yet the next corner on his way round it.
Vec3 behind(const Car& car, Vec3 from) {
    const Vec3 off = from - car.position, aside = car.right() * std::copysign(car.hull.x + BEHIND, dot(off, car.right()));
    const float along = dot(off, car.fwd()), end = car.hull.y + BEHIND;
    // With a hull of 1 by 2.2 the end lies at 2.9: beyond 2.7 m back he is clear of the bumper and
    // can go straight to the middle of the tail.
    if (along < -end + AT_IT) return car.position - car.fwd() * end;
    // Someone in front of the car goes to a front corner first, as a straight line to the tail
    // would lead through the car.
    const bool beside = std::abs(dot(off, car.right())) > car.hull.x + BEHIND / 2;
    return car.position + aside + car.fwd() * (beside ? -end : end);
}

}  // namespace

Unloading* Unloading::setup(Game* game, Car& van, const std::vector<Handle<Ped>>& crew) {
    _game = game, _van = &van, _crew = crew;
    return this;
}

Ped* Unloading::_one() const {
    const auto there = std::find_if(_crew.begin(), _crew.end(), [](const Handle<Ped>& one) { return one && !one.get()->dead && one.get()->street_role == "waiting"; });
    return there == _crew.end() ? nullptr : there->get();
}

void Unloading::come(Car& his) {
    _his = &his;
    Ped* const one = _one();
    if (_does != WAITS || !one) return;
    _home = one->spot->pos;
    one->_clear_act();
    _does = COMES, _t = 0;
}

void Unloading::end() {
    // Whoever is already running when the end comes still gets the relay, even if the car drives
    // off; step() reads this.
    _theirs = _does == COMES, _over = true;
    if (_does == WAITS) _rest();
}

void Unloading::_take(Ped& one) {
    one.prop = add_relay(one);
    one.prop.get()->visible = false;             // until his arms are round it
    one._set_act("carry");
    _does = CARRIES, _t = 0;
}

// Face to face at their van.
void Unloading::_rest() {
    _does = RESTS;
    std::vector<Ped*> left;
    for (Ped* one : alive(_crew))
        if (!one->dead && one->street_role == "waiting") left.push_back(one);
    for (size_t k = 0; k < left.size(); ++k) {
        left[k]->_set_act(k == 0 ? "talk" : "crossed");
        // Each faces the next and the last one the first: of three, 0 looks at 1, 1 at 2 and 2 at
        // 0.
        left[k]->spot->yaw = heading_of(left[(k + 1) % left.size()]->position - left[k]->position);
    }
}

void Unloading::step(float dt) {
    Ped* const one = _one();
    const Car* const van = _van.get();
    if (!one || !van) {                          // while he is expected nobody comes in their place
        if (_over) retire();
        return;
    }
    if (_does == WAITS || _does == RESTS) return;
    const Car* const car = _does == COMES ? _his.get() : van;
    // Only the player's car can trip this: for a carrier car is the van itself and the distance 0.
    if (!car || length(car->position - van->position) > GIVES_UP) {            // he has driven on
        if (_theirs) return _take(*one);
        one->spot->pos = _home;
        one->_set_act("wave");
        _does = WAITS;
        return;
    }
    const Vec3 to = behind(*car, one->position), tail = car->position - car->fwd() * (car->hull.y + BEHIND);
    one->spot->pos = {to.x, _game->world->ground_base(to.x, to.z), to.z};
    one->spot->yaw = car->heading;
    one->spot->pace = _does == COMES ? RUNS : WALKS;
    // _t is added last in the condition, so time counts only while he is within 0.2 m of the tail,
    // height ignored, and the car all but stands.
    if (length(level(tail - one->position)) > AT_IT || std::abs(car->spd) > 1 || (_t += dt) < GRABS) return;
    if (_does == COMES) return _take(*one);
    if (Node* const relay = one->prop.get()) relay->retire();
    one->_clear_act();
    _rest();
}

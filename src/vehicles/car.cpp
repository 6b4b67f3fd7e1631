#include "vehicles/car.h"

#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/marks.h"
#include "vehicles/car_art.h"
#include "vehicles/car_damage.h"
#include "vehicles/car_handling.h"
#include "vehicles/car_kinds.h"

#include "platform/random.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// How a vehicle comes to be, and the order of its step.

namespace {

// What stands at the curb: the same place always has the same kind.
std::string_view kind_at(Vec3 at) {
    constexpr std::string_view COMMON[] = {"sedan", "sedan", "sports", "convertible", "taxi", "van", "sedan", "moto", "sports", "bike", "sedan", "dirt"};
    constexpr std::string_view RARE[] = {"wedge", "coupe", "gt"};
    const int hash = std::abs(int(at.x * 7 + at.z * 13));
    return hash / 13 % 17 == 0 ? RARE[hash / 221 % 3] : COMMON[hash % 12];
}

}  // namespace

Pedals Car::touch_in;
bool Car::legacy_bike_steer = false;
float Car::draw_range = 0;
bool Car::kind_dbg = false;

Car::Car() = default;
Car::~Car() = default;

Car* Car::setup(World* city, Game* owner, Vec3 at, float facing, Color color, std::string how, std::string what) {
    world = city;
    game = owner;
    heading = facing;
    mode = std::move(how);
    paint = color;
    position = {at.x, world ? world->ground_base(at.x, at.z) : at.y, at.z};
    rotation = {0, heading, 0};
    friction = 0.02f;                            // whoever lands on its lacquer slides off
    layer = C::L_CAR;
    mask = C::L_WORLD | C::L_CAR | C::L_DEBRIS | C::L_PROP | C::L_RAGDOLL;
    _gy_prev = position.y;
    if (what.empty()) {
        what = mode == "ai" ? traffic_kind() : std::string(kind_at(at));
        if (mode == "ai") paint = traffic_paint(color);
    }
    if (!_load_model(what, "base")) {            // no picture, no body, no motion
        fixed_steps = steps = false;
        layer = mask = 0;
        return this;
    }
    car_art_of::refit(*this);
    _lay_shadow();
    apply_draw_range();
    return this;
}

float Car::gap_to(const Car& other) const {
    float most = -1e9f;
    for (const Vec3 axis : {fwd(), right(), other.fwd(), other.right()}) {
        const auto half = [&](const Car& car) { return std::abs(dot(car.fwd(), axis)) * car.hull.y + std::abs(dot(car.right(), axis)) * car.hull.x; };
        most = std::max(most, std::abs(dot(position - other.position, axis)) - half(*this) - half(other));
    }
    return most;
}

// The way to its middle, or, of vehicles too big for that, to their hull.
float Car::reach(Vec3 from) const {
    const CarKind* const row = car_kind(kind);
    if (!row || row->family == Family::TWO_WHEELS || (row->family == Family::ROAD && kind != "firetruck")) return length(from - position);
    const Vec3 p = inverse(world_place()) * from;
    if (std::abs(p.y) > 4) return 99;
    return std::hypot(std::max(std::abs(p.x) - hull.x, 0.0f), std::max(std::abs(p.z) - hull.y, 0.0f)) + (row->family == Family::BOAT ? 1.2f : 2.0f);
}

std::string Car::traffic_kind() {
    int all = 0;
    for (const CarKind& row : CAR_KINDS) all += row.traffic;
    int drawn = luck.whole(0, all - 1);
    for (const CarKind& row : CAR_KINDS)
        if ((drawn -= row.traffic) < 0) return std::string(row.kind);
    return "sedan";
}

Vec3 Car::fwd() const { return C::fwd(heading); }
Vec3 Car::right() const { return C::right(heading); }

const Handling& Car::hd() const { return handling_of(kind); }
bool Car::_two_wheels() const { return car_kind(kind)->family == Family::TWO_WHEELS; }

void Car::fixed_step(float dt) {
    if (!model) return;
    if (_rest_sleep(dt)) return;                 // parked, settled and nobody near
    const float heavy = _far_lod(dt);
    _shadow_lod(dt);
    _occ_update(dt);
    if (heavy < 0) {                             // far away: it only follows its lane
        _ai_step(dt);
        _face_heading();
        return _reseat();
    }
    _spark_cd -= heavy, _crash_cd -= heavy;
    _harm_tick(heavy);
    _skid_tick(heavy);

    const Vec3 before = position;
    const uint32_t stopped_by = std::exchange(mask, mask & ~C::L_RAGDOLL);   // limp bodies are no wall: they fly off its metal, or it rolls over them
    if (mode == "ai") _ai_step(dt);
    else if (mode == "police") _police_step(heavy);
    else if (mode == "player") _drive(heavy);
    else _coast(heavy);
    mask = stopped_by;
    _push_player(before);

    _door_tick(heavy);
    _vertical(heavy);
    if (!burnt) _attitude(heavy), _hang_on_flats();
    _seat_wheels();
    _reseat();                                   // last, so that people sit where the car now is
}

void Car::step(float dt) {
    if (model && !asleep) _spin_wheels(dt);
    if (!_dmg) return;
    if (_dmg->touched && !asleep && _wall.left > 0) _dmg->clamp_to_wall();
    _dmg->show();
}

// Nobody drives: it rolls out, and turns as long as a blow still turns it.
void Car::_coast(float dt) {
    coast_t = std::max(coast_t - dt, 0.0f);
    spd = approach(spd, 0, (coast_t > 0 ? 1.4f : 8.0f) * dt);
    heading += yaw_w * dt;
    const bool turned_by_blow = _contact_yaw_t > 0;
    _contact_yaw_t = std::max(_contact_yaw_t - dt, 0.0f);
    yaw_w = approach(yaw_w, 0, (turned_by_blow ? 1.65f : 3.0f) * dt);
    lat = approach(lat, 0, (turned_by_blow ? 2.2f : 8.0f) * dt);
    if (std::abs(spd) > 0.05f || std::abs(lat) > 0.05f || std::abs(yaw_w) > 0.01f) _integrate(dt);
    if (has_mark(marks::KNOCKED)) _knock_recover(dt);
}

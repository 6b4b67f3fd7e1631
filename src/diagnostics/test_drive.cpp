/*
 * Drives one vehicle through a fixed timetable of pedals and prints how it accelerates, turns,
 * slides and brakes. read() has to choose the kind first. The first step() in a started game just
 * places the car and the player; each later one moves the clock on, sets the pedals for the step
 * to come and updates the measured values. Once the timetable is over, or the car is gone, the
 * result is printed and the program quits.
 */
#include "diagnostics/test_drive.h"

#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_handling.h"
#include "vehicles/car_kinds.h"

#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

// A phase begins where the one before it ends, so the table has to stay in rising order: "turn"
// lasts from 5.5 to 6.4 s.
struct Phase { std::string_view name; float until; Pedals pedals; };   // s
constexpr Phase PHASES[] = {
    {"enter", 1, {}},
    {"accel", 5.5f, {1, 0, false}},
    {"turn", 6.4f, {1, 1, false}},
    {"handbrake", 7.6f, {0.6f, 1, true}},
    {"recover", 9.6f, {1, 0, false}},
    {"brake", 12, {-1, 0, false}},
};
constexpr float ACCEL_FROM = 1;                  // s
constexpr float LOOKS_AT[] = {5, 6.2f};          // s: in between everything round has turned
constexpr const char* ROUND[] = {"RotorMain", "RotorTail", "Prop", "WheelFL", "WheelF", "WheelRR", "WheelR", "Wheel_L2", "Sprocket_R"};
constexpr float DEGREES = 180 / PI;

std::string name_of(Drive drive) { return drive == Drive::REAR ? "RWD" : drive == Drive::FRONT ? "FWD" : "AWD"; }

}  // namespace

bool TestDrive::read(const std::string& kind) {
    _kind = kind.empty() ? "sedan" : kind;
    if (car_kind(_kind)) return true;
    warn("--cartest=%s is no vehicle", kind.c_str());
    return false;
}

void TestDrive::_set_out() {
    // The last street serves if none is straight enough, so there must be at least one.
    const std::vector<Vec2>* road = &game.world->edges.back().pts;
    float longest = 0;
    for (const Layout::Edge& edge : game.world->edges) {
        const float straight = length(edge.pts.back() - edge.pts.front());
        // A street counts as straight if its ends are as far apart as it is long, within 2 m. One
        // of 200 m whose ends lie 150 m apart is left out.
        if (std::abs(straight - edge.len) < 2 && straight > longest) longest = straight, road = &edge.pts;
    }
    const Vec2 from = road->front(), way = road->back() - from;
    Car* const car = game.traffic._add_car({from.x, 0, from.y}, heading_of(way), {0.9f, 0.2f, 0.3f}, "parked", _kind);
    if (!car->model) return scene::quit(1);      // it has said why
    _car = car;
    // As on an endless plain, and unseen by traffic: it shall tell how it drives, not who was in its way.
    car->world = nullptr, car->layer = car->mask = 0;
    // Relies on the new car being the last in the list, so nothing may be added to it in between.
    game.cars.pop_back();
    car->mark(marks::TEST_DRIVE);                     // its pedals answer before he sits
    game.player->position = car->position + Vec3{2, 0, 0};
    game.player->enter_car(car);
    say("CARTEST %s road %.0f m", _kind.c_str(), double(longest));
}

void TestDrive::step(float dt) {
    if (!game.started) return;
    // Once the clock has begun to run, a lost car leads to the end of the drive and not to a
    // second start.
    if (_t == 0 && !_car) return _set_out();
    Car* const car = _car.get();
    _t += dt;
    // Cleared before the ways out below, so that no pedal stays pressed in the shared input.
    Car::touch_in = {};
    if (!car || _t >= std::end(PHASES)[-1].until) {
        say("CARTEST done %s drive=%s 0-80kmh=%.2fs v@5.5s=%.0fkmh turn_slip=%.0fdeg max_yaw=%.2f max_slip=%.0fdeg brake_dist=%.1fm", _kind.c_str(),
            name_of(handling_of(_kind).drive).c_str(), double(_to_80), double(_turn_kmh), double(_turn_slip), double(_max_yaw),
            double(_max_slip), double(_braked));
        return scene::quit(car ? 0 : 1);
    }
    // The last phase is left out of the search and so is the answer for any later time, instead of
    // a read past the end. The thousandth makes up for rounding in the summed clock: 5.4995 s
    // already counts as "turn".
    const auto at = [](float t) { return *std::find_if(std::begin(PHASES), std::end(PHASES) - 1, [&](const Phase& p) { return t < p.until - 0.001f; }); };
    const Phase phase = at(_t);
    Car::touch_in = at(_t + dt).pedals;      // they count from the next step on
    _look_at_wheels(*car);

    // The angle between where the car points and where it goes: 5 sideways at 5 forwards gives 45
    // degrees. The floor of 0.5 keeps a tiny sideways drift at standstill from reading as 90; 0.1
    // gives about 11.
    const float slip = std::atan2(std::abs(car->lat), std::max(std::abs(car->spd), 0.5f)) * DEGREES;
    // It starts at -1, so just the first time at 80 is kept. Reached at 4.9 s on the clock, it
    // reads 3.9.
    if (phase.name == "accel" && _to_80 < 0 && car->kmh() >= 80) _to_80 = _t - ACCEL_FROM;
    if (phase.name == "turn") _turn_kmh = std::max(_turn_kmh, car->kmh()), _turn_slip = std::max(_turn_slip, slip);
    // The way is summed from speed and time: at 20 m/s a step of 1/60 s adds a third of a metre.
    if (phase.name == "brake" && std::abs(car->spd) > 0.3f) _braked += std::abs(car->spd) * dt;
    _max_yaw = std::max(_max_yaw, std::abs(car->yaw_w));
    _max_slip = std::max(_max_slip, slip);

    _since_line += dt;
    if (_since_line < 0.25f) return;
    _since_line = 0;
    say("CARTEST t=%.2f %-9s kmh=%5.1f slip=%4.1f yaw=%5.2f steer=%5.2f hb=%.2f air=%s y=%.2f", double(_t), std::string(phase.name).c_str(),
        double(car->kmh()), double(slip), double(car->yaw_w), double(car->steer), double(car->hb_k), car->air ? "true" : "false", double(car->position.y));
}

void TestDrive::_look_at_wheels(const Car& of) {
    if (_looks == int(std::size(LOOKS_AT)) || _t < LOOKS_AT[_looks]) return;
    std::string told;
    for (const char* name : ROUND) {
        const Node* const part = of.model->find(name);
        if (!part) continue;
        // The first look finds nothing stored and compares with a default value, but its text is
        // dropped below. The second compares with the first.
        const Quat before = std::exchange(_stood[name], quat(basis(part->rotation)));
        // The angle between two rotations. A quaternion and its negative are the same rotation,
        // hence the abs; the min keeps a rounding error above 1 from making acos fail. The shorter
        // way is measured, so a wheel that went on by 270 degrees reads 90.
        const float turned = 2 * std::acos(std::min(std::abs(dot(before, _stood[name])), 1.0f)) * DEGREES;
        told += format("%s:%s(%.0fdeg steer=%.2f) ", name, turned > 1 ? "OK" : "STATIC", double(turned), double(part->rotation.y));
    }
    if (++_looks < int(std::size(LOOKS_AT))) return;
    say("PARTS %s mode=%s y=%.1f spd=%.1f rotor=%.2f %s", of.kind.c_str(), of.mode.c_str(), double(of.position.y), double(of.spd), double(of.rotor), told.c_str());
}

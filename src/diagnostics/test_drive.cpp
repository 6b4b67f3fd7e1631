// --cartest=KIND: a vehicle drives by the clock along the longest straight street, and tells how it handles.
#include "city/world.h"
#include "core/game.h"
#include "player/player.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>
#include <map>

namespace {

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

struct Game::TestDrive {
    Handle<Car> car;
    float t = 0, since_line = 0;                 // s
    float to_80 = -1, turn_kmh = 0, turn_slip = 0, max_yaw = 0, max_slip = 0, braked = 0;        // s, km/h, degrees, rad/s, degrees, m
    std::map<std::string, Quat> stood;           // what is round, at the last look

    int looks = 0;

    void look_at_wheels(const Car& of) {
        if (looks == int(std::size(LOOKS_AT)) || t < LOOKS_AT[looks]) return;
        std::string told;
        for (const char* name : ROUND) {
            const Node* const part = of.model->find(name);
            if (!part) continue;
            const Quat before = std::exchange(stood[name], quat(basis(part->rotation)));
            const float turned = 2 * std::acos(std::min(std::abs(dot(before, stood[name])), 1.0f)) * DEGREES;
            told += format("%s:%s(%.0fdeg steer=%.2f) ", name, turned > 1 ? "OK" : "STATIC", double(turned), double(part->rotation.y));
        }
        if (++looks < int(std::size(LOOKS_AT))) return;
        say("PARTS %s mode=%s y=%.1f spd=%.1f rotor=%.2f %s", of.kind.c_str(), of.mode.c_str(), double(of.position.y), double(of.spd), double(of.rotor), told.c_str());
    }
};

void Game::_car_test_step(float dt) {
    if (!_ct) {
        _ct = std::make_shared<TestDrive>();
        const std::vector<Vec2>* road = &world->edges.back().pts;
        float longest = 0;
        for (const Layout::Edge& edge : world->edges) {
            const float straight = length(edge.pts.back() - edge.pts.front());
            if (std::abs(straight - edge.len) < 2 && straight > longest) longest = straight, road = &edge.pts;
        }
        const Vec2 from = road->front(), way = road->back() - from;
        Car* const car = _add_car({from.x, 0, from.y}, std::atan2(way.x, way.y), {0.9f, 0.2f, 0.3f}, "parked", car_test);
        if (!car->model) {                       // it has said why
            car_test = "";
            return scene::quit(1);
        }
        _ct->car = car;
        // As on an endless plain, and unseen by traffic: it shall tell how it drives, not who was in its way.
        car->world = nullptr, car->layer = car->mask = 0;
        cars.pop_back();
        player->position = car->position + Vec3{2, 0, 0};
        player->enter_car(car);
        return say("CARTEST %s road %.0f m", car_test.c_str(), double(longest));
    }
    TestDrive& test = *_ct;
    Car* const car = test.car.get();
    test.t += dt;
    Car::touch_in = {};
    if (!car || test.t >= std::end(PHASES)[-1].until) {
        say("CARTEST done %s drive=%s 0-80kmh=%.2fs v@5.5s=%.0fkmh turn_slip=%.0fdeg max_yaw=%.2f max_slip=%.0fdeg brake_dist=%.1fm", car_test.c_str(),
            name_of(handling_of(car_test).drive).c_str(), double(test.to_80), double(test.turn_kmh), double(test.turn_slip), double(test.max_yaw),
            double(test.max_slip), double(test.braked));
        car_test = "";
        return scene::quit(car ? 0 : 1);
    }
    const auto at = [](float t) { return *std::find_if(std::begin(PHASES), std::end(PHASES) - 1, [&](const Phase& p) { return t < p.until - 0.001f; }); };
    const Phase phase = at(test.t);
    Car::touch_in = at(test.t + dt).pedals;      // they count from the next step on
    test.look_at_wheels(*car);

    const float slip = std::atan2(std::abs(car->lat), std::max(std::abs(car->spd), 0.5f)) * DEGREES;
    if (phase.name == "accel" && test.to_80 < 0 && car->kmh() >= 80) test.to_80 = test.t - ACCEL_FROM;
    if (phase.name == "turn") test.turn_kmh = std::max(test.turn_kmh, car->kmh()), test.turn_slip = std::max(test.turn_slip, slip);
    if (phase.name == "brake" && std::abs(car->spd) > 0.3f) test.braked += std::abs(car->spd) * dt;
    test.max_yaw = std::max(test.max_yaw, std::abs(car->yaw_w));
    test.max_slip = std::max(test.max_slip, slip);

    test.since_line += dt;
    if (test.since_line < 0.25f) return;
    test.since_line = 0;
    say("CARTEST t=%.2f %-9s kmh=%5.1f slip=%4.1f yaw=%5.2f steer=%5.2f hb=%.2f air=%s y=%.2f", double(test.t), std::string(phase.name).c_str(),
        double(car->kmh()), double(slip), double(car->yaw_w), double(car->steer), double(car->hb_k), car->air ? "true" : "false", double(car->position.y));
}

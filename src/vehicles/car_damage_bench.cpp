/*
 * Times one dent together with the show that turns it into new meshes. The calls go round sixty
 * parked cars, so from the sixty-first on they meet cars that have been dented before.
 */
#include "vehicles/car.h"
#include "vehicles/car_damage.h"

#include "platform/bench.h"
#include "platform/stage.h"

#include <vector>

// A crash is over in one tick, and the next picture shows it.

static Bench crash("a car driven into a wall", 3, [] {
    struct Yard {
        Stage stage;
        std::vector<Car*> cars;
        size_t next = 0;
    };
    auto yard = std::make_shared<Yard>();
    for (int i = 0; i < 60; ++i) {
        yard->cars.push_back(yard->stage.top()->add<Car>("Car"));
        yard->cars.back()->setup(nullptr, nullptr, {6.0f * float(i), 0, 0}, 0, {0.9f, 0.2f, 0.3f}, "parked", "sedan");
    }
    return [yard] {
        Car& car = *yard->cars[yard->next++ % yard->cars.size()];
        car.dent(car.position + Vec3{0.3f, 0.5f, 2.4f}, {0, 0, -1}, 0.2f);
        if (car.model) car.dmg_model().show();
    };
});

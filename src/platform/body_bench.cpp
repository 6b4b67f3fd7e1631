/*
 * Measures rays, steps and ticks in one made-up city, each against a budget in milliseconds. Every
 * benchmark builds its own City while preparing, and returns a function that holds it by shared
 * pointer, so the scene lives as long as it is measured.
 */
#include "platform/bench.h"
#include "platform/body.h"
#include "platform/random.h"
#include "platform/stage.h"

#include <map>

// Physics in a city: 30,000 boxes in 128 m bodies on terrain of 1.5 by 1.7 km.
namespace {
constexpr float DT = 1 / 60.0f;

struct City {
    Stage stage;
    Random dice{1986};

    City() {
        Body* const ground = stage.top()->add<Body>("ground");
        ground->moves = Body::NEVER;
        // 728 by 840 samples, 2 m apart, span 1454 by 1678 m.
        ground->add_shape("heights", Solid::heights(728, 2, std::vector<float>(728 * 840, 0.0f)));
        std::map<std::pair<int, int>, Body*> cells;
        for (int i = 0; i < 30000; ++i) {
            const Vec3 at = somewhere_near(750);
            // Adding 1024 keeps the sums positive, since int() cuts towards zero: -750 gives 274
            // and cell 2, 750 gives 1774 and cell 13. Without it, -100 and 100 would share cell 0.
            Body*& cell = cells[{int(at.x + 1024) / 128, int(at.z + 1024) / 128}];
            if (!cell) cell = stage.top()->add<Body>("cell");
            cell->moves = Body::NEVER;
            const float width = dice.uniform(1, 6);
            cell->add_shape("house", Solid::box({width, 3, dice.uniform(1, 6)}), at + UP * 1.5f);
        }
        // Ticked during preparation, so that this cost stays out of the figures.
        stage.tick(3);
    }
    Vec3 somewhere_near(float reach) {
        const float x = dice.uniform(-reach, reach);
        return {x, 0, dice.uniform(-reach, reach)};
    }
    Body* mover(uint32_t mask) {
        Body* const body = stage.top()->add<Body>("mover");
        body->mask = mask;
        return body;
    }
};

std::function<void()> rays(float length) {
    const auto city = std::make_shared<City>();
    // Rays run level at 1 m, below the 3 m roofs. Starting within 500 m, even the longest stays
    // inside the 750 m that hold houses.
    return [city, length] {
        const Vec3 from = city->somewhere_near(500) + UP;
        const float angle = city->dice.uniform(0, 2 * PI);
        physics::ray(from, from + Vec3{std::sin(angle), 0, std::cos(angle)} * length, 1);
    };
}

Bench short_ray("ray of 5 m in the city", 0.002f, [] { return rays(5); });
Bench ray("ray of 60 m in the city", 0.007f, [] { return rays(60); });
Bench long_ray("ray of 150 m in the city", 0.014f, [] { return rays(150); });

Bench walking("a walking step among houses", 0.014f, [] {
    const auto city = std::make_shared<City>();
    Body* const person = city->mover(1);
    person->add_shape("capsule", Solid::capsule(0.33f, 1.78f), {0, 0.89f, 0});
    return [city, person] {
        // A new place about once in a hundred steps keeps one wall or gap from deciding the
        // figure. A step is 5 m/s over 1/60 s, about 8 cm.
        if (length(person->position) > 600 || city->dice.whole(0, 99) == 0) person->position = city->somewhere_near(500);
        person->walk({4, 0, 3}, DT);
    };
});

Bench sliding("a sliding step of a car among houses", 0.035f, [] {
    const auto city = std::make_shared<City>();
    Body* const car = city->mover(1);
    car->add_shape("hull", Solid::box({1.84f, 0.68f, 4.7f}), {0, 0.54f, 0});
    // The hull reaches from 0.2 to 0.88 m, and the cabin stands on it: 1.17 less half of 0.58 is
    // 0.88.
    car->add_shape("cabin", Solid::box({1.42f, 0.58f, 1.51f}), {0, 1.17f, 0.05f});
    return [city, car] {
        if (length(car->position) > 600 || city->dice.whole(0, 99) == 0) car->position = city->somewhere_near(500);
        car->slide({12, 0, 5}, DT);
    };
});

Bench idle("a tick of the city without loose things", 0.013f, [] {
    const auto city = std::make_shared<City>();
    return [city] { city->stage.tick(); };
});

Bench falling("a tick with 64 falling boxes", 0.06f, [] {
    const auto city = std::make_shared<City>();
    std::vector<Body*> boxes;
    for (int i = 0; i < 64; ++i) {
        Body* const box = city->mover(1);
        box->moves = Body::BY_PHYSICS;
        box->position = city->somewhere_near(50) + UP * 300;
        box->add_shape("box", Solid::box({0.5f, 0.5f, 0.5f}));
        boxes.push_back(box);
    }
    return [city, boxes] {
        // The first box speaks for all, as they start at one height. Turning back at 5 m, above
        // the roofs, keeps them in the air; without clearing the velocity they would start again
        // at about 76 m/s.
        if (boxes[0]->position.y < 5)
            for (Body* box : boxes) box->position.y = 300, box->velocity = {};
        city->stage.tick();
    };
});
}

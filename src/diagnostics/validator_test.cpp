/*
 * Plants one fault at a time in the world of a played game and compares the number that
 * Validator::run returns with the number expected. Each case carries its own way back, so the next
 * one starts from an unharmed city. Runs before and after the cases expect 0, which shows that
 * neither the mends nor the validator leave anything behind.
 */
#include "diagnostics/validator.h"

#include "city/world.h"
#include "effects/breakables.h"
#include "game/played_game.h"
#include "vehicles/car.h"

class ValidatorTest : public PlayedGame {};

TEST_F(ValidatorTest, FindsWhatPlayersWouldStumbleOver) {
    World& world = *game->world;
    const Vec3 in_the_hotel{-6, 0, 18}, at_sea{700, -2.4f, -800};
    Car& car = *game->cars.front().get();
    auto& props = Breakables::I->items;
    // Shifts the first prop's shape by the gap between the first two bases: 1 goes there, -1 comes
    // back. The bases stay, so both trips have the same length.
    const auto move_onto_the_next = [&](float way) { props[0].shapes[0].get()->position += (props[1].base - props[0].base) * way; };

    EXPECT_EQ(Validator::run(game), 0) << "the city as it is";
    const struct { const char* what; std::function<void()> plant, mend; int problems; } CASES[] = {
        {"somebody starts in a wall", [&] { world.spawns.push_back({in_the_hotel, "Wall", ""}); }, [&] { world.spawns.pop_back(); }, 1},
        {"a package on the bottom of the sea", [&] { world.pickups_pos.push_back(at_sea); }, [&] { world.pickups_pos.pop_back(); }, 1},
        {"a car is parked in a wall", [&] { world.park_spots.push_back({in_the_hotel.x, in_the_hotel.z, 0, ""}); }, [&] { world.park_spots.pop_back(); }, 1},
        {"both ends of a ramp are under water",
         [&] { world.ramps.push_back({xz(at_sea), {1, 0}, 12, 5, 2, "Wet"}); }, [&] { world.ramps.pop_back(); }, 2},
        {"a car hangs in the air", [&] { car.position.y += 10; }, [&] { car.position.y -= 10; }, 1},
        {"a car that sinks hangs in nothing", [&] { car.position.y += 10, car.drown_t = 1; }, [&] { car.position.y -= 10, car.drown_t = -1; }, 0},
        {"one thing stands in another", [&] { move_onto_the_next(1); }, [&] { move_onto_the_next(-1); }, 1},
    };
    // EXPECT, not ASSERT: a wrong count must not skip mend(), or the fault would leak into later
    // cases.
    for (const auto& c : CASES) {
        c.plant();
        EXPECT_EQ(Validator::run(game), c.problems) << c.what;
        c.mend();
    }
    EXPECT_EQ(Validator::run(game), 0) << "and it changes nothing itself";
}

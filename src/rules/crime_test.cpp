/*
 * Checks that the wanted level climbs one star at a time unless told to jump, stops at five, cools
 * only away from the police and stays at zero in the arena mode.
 */
#include "rules/crime.h"

#include "core/game.h"

#include <gtest/gtest.h>

TEST(Crime, OneLevelAtATime) {
    Game game;                                   // no city, no player: a rule is there all the same
    struct { const char* what; float waits, amount; int least; bool instant; int stars; } const CASES[] = {
        {"shooting an officer", 0, 0.9f, 2, false, 1},
        {"and another one at once", 1, 0.9f, 2, false, 1},
        {"and one 9 s later", 9, 0.9f, 2, false, 2},
        {"what the story wants comes at once", 0, 3.6f, 5, true, 5},
        {"no sixth star", 40, 5, 0, false, 5},
    };
    // All rows share one game and run in order, so each expected level builds on what the rows
    // before it left behind.
    for (const auto& c : CASES) {
        game.crime.cool(c.waits, true);
        game.crime.add_crime(c.amount, c.least, c.instant);
        EXPECT_EQ(game.crime.wanted, c.stars) << c.what;
    }
    game.crime.cool(100, true);
    EXPECT_EQ(game.crime.wanted, 5) << "with the police near nothing cools";
    // Eighty steps of one second, with the police away, have to bring five stars down to none.
    for (int second = 0; second < 80; ++second) game.crime.cool(1, false);
    EXPECT_EQ(game.crime.wanted, 0);
}

TEST(Crime, NoneInTheArena) {
    Game game;
    game.mode = "br";
    game.crime.add_crime(3, 3, true);
    EXPECT_EQ(game.crime.wanted, 0);
}

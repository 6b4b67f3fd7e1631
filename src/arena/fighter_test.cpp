/*
 * Plays short scenes of a rival with a pistol and a foe, and tells from his speed whether he
 * fights on or runs for the zone.
 */
#include "arena/fighter.h"

#include "characters/humanoid.h"
#include "game/played_game.h"

#include <gtest/gtest.h>

struct Arena : PlayedGame {};

TEST_F(Arena, ARivalLeavesAFightForTheZoneWhenHeHasTo) {
    ModeBase* const match = game->add<ModeBase>("Match");
    match->setup(game);
    const Vec2 here = xz(SQUARE), north{0, -1};
    // A negative zone puts him that far outside the rim.
    struct { const char* when; float zone, closes_in, foe; bool runs; } const CASES[] = {       // m to the rim, s, m
        {"in the zone he fights on",                     20, 60, 16, false},
        {"even when it is about to shrink",              20,  0, 16, false},
        {"out in the storm he runs",                    -20, 60, 16, true},
        {"unless his foe stands at arm's length",       -20, 60,  7, false},
    };
    for (const auto& c : CASES) {
        Fighter* const one = match->spawn_agent("tb_hoody", here);
        Fighter* const foe = match->spawn_agent("tb_gang", here + north * c.foe);
        // The foe stands still and outlasts the scene, so the target stays the same.
        foe->steps = false, foe->hp = 1e6f;
        one->take_gun("pistol");
        one->mag = 15, one->reserve = 1000;
        // The middle is 60 m off: a radius of 80 leaves him 20 m inside, one of 40 leaves him 20 m
        // outside.
        one->zone_c = one->next_c = here - north * 60, one->zone_r = 60 + c.zone, one->next_r = 20, one->closes_in = c.closes_in;
        one->provoke(foe);
        play(1.5f);
        // Running is 5.2 m/s, while sidestepping and going to cover stay at 3 or less.
        EXPECT_EQ(one->hum->speed > 4, c.runs) << c.when << ": " << one->hum->speed << " m/s";
        one->retire(), foe->retire();
    }
    match->retire();
}

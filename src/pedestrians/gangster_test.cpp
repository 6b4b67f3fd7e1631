// Gangs on their turf, and with one another.
#include "pedestrians/gangster.h"

#include "frontend/hud.h"
#include "game/played_game.h"
#include "pedestrians/street_life.h"

#include <algorithm>

// Each test starts on emptied streets in free mode and spawns its own crews through StreetLife. A
// crew is a list of handles, and the last line of a test gives it back with _free.
class GangsterTest : public PlayedGame {
protected:
    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
        game->mode = "free";
        // Both are static members of Ped, so what one test leaves in them would carry over into
        // the next.
        Ped::FIGHTS = 0, Ped::FIGHT_CD = 0;
    }
    using Crew = std::vector<Handle<Gangster>>;
    // A handle that has gone empty counts as not hostile.
    static bool any_hostile(const Crew& crew) {
        return std::any_of(crew.begin(), crew.end(), [](const Handle<Gangster>& one) { return one && one.get()->hostile; });
    }
};

TEST_F(GangsterTest, TwoCrewsSettleItWithTheirFists) {
    put(SQUARE + Vec3{14, 0, 0}, 0);
    Crew one = StreetLife::I->spawn_crew(SQUARE, "Salsa Quarter", 3), other = StreetLife::I->spawn_crew(SQUARE + Vec3{5, 0, 0}, "Bay Docks", 3);
    bool struck = false;
    // 200 steps of 0.1 s make 20 s. Hostility is checked after each step, so a moment of it at 3.4
    // s fails the test even if it has passed by the end.
    for (int tenths = 0; tenths < 200; ++tenths) {
        play(0.1f);
        for (const Crew* crew : {&one, &other})
            for (const Gangster* member : alive(*crew)) struck |= member->hp < member->max_hp;
        ASSERT_FALSE(any_hostile(one) || any_hostile(other)) << "after " << tenths / 10 << " s they turned on somebody who only watched";
    }
    EXPECT_TRUE(struck);
    StreetLife::I->_free(one), StreetLife::I->_free(other);
}

TEST_F(GangsterTest, LetsPassWhoLeavesHisGunInThePocket) {
    struct { const char* weapon; bool hostile; } const CASES[] = {{"none", false}, {"phone", false}, {"pistol", true}};
    for (const auto& c : CASES) {
        // For a name that the list lacks, find gives the index past its end; the check below then
        // ends the test unless the wanted weapon is in hand.
        me().select_weapon(int(std::find(me().weapon_list.begin(), me().weapon_list.end(), c.weapon) - me().weapon_list.begin()));
        ASSERT_EQ(me().weapon(), c.weapon);
        Crew crew = StreetLife::I->spawn_crew(SQUARE + Vec3{6, 0, 0}, "Salsa Quarter", 3);
        play(4);
        EXPECT_EQ(any_hostile(crew), c.hostile) << c.weapon;
        StreetLife::I->_free(crew);
    }
}

TEST_F(GangsterTest, WhoWasHurtWarnsOnceWhenThePlayerIsBack) {
    Crew crew = StreetLife::I->spawn_crew(SQUARE, "Salsa Quarter", 3);
    crew.front().get()->hp -= 10;
    game->hud->notes.clear();
    // 85 m off he must stay silent, 50 m off he must speak, and one note after a whole second of
    // steps shows that he does not repeat himself.
    put(SQUARE + Vec3{0, 0, 85}, 0);
    play(1);
    EXPECT_TRUE(game->hud->notes.empty()) << "he is too far away to be warned";
    put(SQUARE + Vec3{0, 0, 50}, 0);
    play(1);
    EXPECT_EQ(game->hud->notes.size(), 1u);
    StreetLife::I->_free(crew);
}

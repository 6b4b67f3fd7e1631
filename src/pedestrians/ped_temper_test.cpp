/*
 * Stages fights in a running game and checks who hits back, who runs, who falls and how near they
 * come. The fixture empties the streets and zeroes the shared fight counters, which would
 * otherwise carry over from one test to the next. The tests place people around SQUARE, start a
 * fight or land a blow, run frames and then read the state of the peds. Repeated rounds end by
 * retiring their people and running one more frame, so that the next round starts without them.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

class TemperTest : public PlayedGame {
protected:
    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
        Ped::FIGHTS = 0, Ped::FIGHT_CD = 0;
    }
    // A passer-by on the square.
    static Ped* stand(const char* kind, Vec3 off) {
        Ped* const one = game->add<Ped>("Ped");
        const Vec3 at = SQUARE + off;
        one->setup_as(kind, game->world, {xz(at), {at.x + 3, at.z}, {at.x + 3, at.z + 3}}, 0, {.height = 1.75f});
        // Needed for a temper and for onlookers: temperament gives 0 to one who is neither civ nor
        // angry, and watch_fight passes him over.
        one->civ = true;
        one->pause_t = 30;
        one->_show_here();
        game->peds.push_back(one);
        return one;
    }
};

TEST_F(TemperTest, AStreetFightHasOnlookersAndAnEnd) {
    put(SQUARE + Vec3{0, 0, -25}, 0);
    for (int round = 0; round < 4; ++round) {
        Ped* const a = stand("tb_gang", {0, 0, 0});
        Ped* const b = stand("tb_street", {1.8f, 0, 0});
        std::vector<Ped*> others;
        // Three of the five are tb_hoody, whose temper of 0.64 keeps them from running, so at
        // least two must be watching whatever luck does with the others.
        for (int k = 0; k < 5; ++k) others.push_back(stand(k % 2 ? "tb_business" : "tb_hoody", C::fwd(float(k)) * 6));
        a->_start_npc_fight(b, 5.5f);
        int watch = 0, run = 0;
        // Looking means facing the point midway between the two, 0.9 m from SQUARE, within 0.3
        // rad.
        for (const Ped* one : others) watch += one->flee <= 0 && std::abs(angle_between(one->heading, std::atan2(SQUARE.x + 0.9f - one->position.x, SQUARE.z - one->position.z))) < 0.3f, run += one->flee > 0;
        EXPECT_GE(watch, 2);
        EXPECT_EQ(watch + run, 5) << "everybody looks or runs";
        EXPECT_EQ(Ped::FIGHTS, 2);
        float sum = 0, close = 0;
        const auto fights = [](const Ped* one) { return !one->dead && one->fight_t > 0; };
        for (int tick = 0; tick < 60 * 45 && (fights(a) || fights(b)); ++tick) {
            stage->frame();
            // Measured only while a blow is on its way, so that walking up to each other does not
            // spoil the mean.
            if (a->fight_t > 0 && a->_m195_punch_t > 0) sum += length(level(a->position - b->position)), ++close;
        }
        EXPECT_LT(std::min(a->hp, b->hp), 40) << "they hit each other";
        EXPECT_NEAR(sum / close, 1.05f, 0.15f) << "fists touch from there";
        EXPECT_TRUE(!fights(a) && !fights(b)) << "it is over for both";
        for (Ped* one : {a, b}) one->retire();
        for (Ped* one : others) one->retire();
        stage->frame();
        EXPECT_EQ(Ped::FIGHTS, 0);
    }
}

TEST_F(TemperTest, WhoEndsAFightGoesDownOrRunsIfHeHasTakenMore) {
    put(SQUARE + Vec3{0, 0, -25}, 0);
    // The middle case is a tie, which counts as a win for the one who ends the fight.
    struct { float hp; bool beaten; } const CASES[] = {{12, true}, {30, false}, {38, false}};          // the other one has 30
    for (const auto& c : CASES)
        for (int round = 0; round < 4; ++round) {
            Ped* const a = stand("tb_gang", {0, 0, 0});
            Ped* const b = stand("tb_street", {1, 0, 0});
            // The time is shorter than the single tick below, so that tick settles the fight.
            // Health is set after the start and before the tick, which compares it.
            a->_start_npc_fight(b, 0.05f);
            a->hp = c.hp, b->hp = 30;
            a->_npc_fight_tick(0.1f);
            EXPECT_EQ(a->down_t > 0 || a->flee > 0, c.beaten) << c.hp;
            EXPECT_TRUE(a->down_t <= 0 || a->hum->act_clip == "x_knockdown_back") << "one sees him fall";
            EXPECT_TRUE(b->down_t <= 0 && b->flee <= 0 && b->insult_t <= 0) << "the other one walks on";
            for (Ped* one : {a, b}) one->retire();
            stage->frame();
        }
}

TEST_F(TemperTest, WhoRagesAtADriverStaysOutsideHisCar) {
    Car* const car = game->traffic._add_car(SQUARE, 0, {1, 1, 1}, "parked", "gt");
    stage->frame();
    put(car->exit_point(0) + UP * 0.1f, 0);
    me().enter_car(car);
    me().enter_t = 0;
    Ped* const one = stand("tb_gang", {3, 0, 0});
    ASSERT_TRUE(one->_enrage(&me(), 9));
    float nearest = 9;
    // Five seconds cover the whole chase: with 9 s of rage he gives up on a driver once less than
    // 5 s are left.
    for (int tick = 0; tick < 60 * 5; ++tick) stage->frame(), nearest = std::min(nearest, length(level(one->position - car->position)));
    EXPECT_LT(nearest, 2) << "he comes";
    EXPECT_GT(nearest, car->hull.x + 0.25f) << "and stops before its metal";
    me().exit_car(true);
    one->retire();
    game->traffic._remove_car(car);
}

TEST_F(TemperTest, ToughOnesHitBackAndTouristsRun) {
    struct { const char* kind; int least, most; } const CASES[] = {{"tb_gang", 8, 16}, {"tb_tourist_w", 0, 0}};      // of 16 who turn on him
    for (const auto& c : CASES) {
        int rage = 0, fled = 0;
        for (int k = 0; k < 16; ++k) {
            put(SQUARE, 0);
            // Blows from earlier rounds would add up, and a player without health counts as
            // fallen, which ends the rage.
            me().health = 100;
            Ped* const one = stand(c.kind, {0, 0, 1.1f});
            one->last_hurt_by = &me();
            one->brawl_hit(6, {0, 0, 1}, "light", 1);
            bool turned = false, runs = false;
            for (int tick = 0; tick < 150; ++tick) stage->frame(), turned |= one->aggro_t > 0, runs |= one->flee > 0;
            // One who raged first and ran later counts as rage only.
            rage += turned, fled += runs && !turned;
            one->retire();
            stage->frame();
        }
        EXPECT_GE(rage, c.least) << c.kind;
        EXPECT_LE(rage, c.most) << c.kind;
        if (c.most == 0) { EXPECT_GE(fled, 8) << c.kind; }
    }
}

// What a player finds and buys, by walking into it.
#include "rules/pickups.h"

#include "activities/missions.h"
#include "city/world.h"
#include "game/played_game.h"
#include "rules/crime.h"
#include "rules/guide.h"
#include "vehicles/car.h"

#include <algorithm>

using PickupsTest = PlayedGame;

namespace {

// Defaults describe somebody whole, penniless, unwanted and unarmed, so a case names only what
// differs.
struct Bag { float health = 100, armor = 100; int cash = 0; float heat = 0; std::vector<std::string_view> owns; };

}  // namespace

TEST_F(PickupsTest, NobodyTakesWhatHeCannotUse) {
    // taken speaks of the 60 s wait, so it is false for shops even after a sale: they use cd. cash
    // is what he has left: 1600 turning into 100 means 1500 for the uzi, and 1000 turning into 400
    // means 600 for rounds.
    struct { const char* what; const char* type; Bag before; bool taken; int cash; int wanted; const char* new_weapon; } const CASES[] = {
        {"whole already", "health", {}, false, 0, 0, ""},
        {"hurt", "health", {.health = 70}, true, 0, 0, ""},
        {"armour is whole", "armor", {}, false, 0, 0, ""},
        {"nobody looks for him", "bribe", {.heat = 0.4f}, false, 0, 0, ""},
        {"two stars less", "bribe", {.heat = 3.2f}, true, 0, 1, ""},
        {"a blade lies there", "w_katana", {}, true, 0, 0, "katana"},
        {"too poor for anything", "shop_gun", {.cash = 599}, false, 599, 0, ""},
        {"rounds are all he can pay", "shop_gun", {.cash = 1000}, false, 400, 0, ""},
        {"the first weapon that he can pay", "shop_gun", {.cash = 1600}, false, 100, 0, "uzi"},
        {"the next one", "shop_gun", {.cash = 9000, .owns = {"uzi"}}, false, 5000, 0, "sniper"},
        {"blades come in their order", "shop_tool", {.cash = 900, .owns = {"machete"}}, false, 400, 0, "katana"},
        {"short of one dollar", "shop_tool", {.cash = 249}, false, 249, 0, ""},
    };
    for (const auto& c : CASES) {
        const auto item = std::find_if(game->pickups.items.begin(), game->pickups.items.end(), [&](const Pickups::Item& one) { return one.type == c.type; });
        ASSERT_NE(item, game->pickups.items.end()) << "none in the city: " << c.type;
        // Several cases use the same item, and one taken or visited just before would still be
        // waiting.
        item->wait = item->cd = 0;
        // Goes through each weapon he can have, so nothing bought in an earlier case remains.
        for (auto& [weapon, owned] : me().owned) owned = std::count(c.before.owns.begin(), c.before.owns.end(), weapon) > 0;
        me().health = c.before.health, me().armor = c.before.armor, me().cash = c.before.cash;
        // wanted is the whole part of heat: 3.2 are three stars, of which a bribe leaves one.
        game->crime.heat = c.before.heat, game->crime.wanted = int(c.before.heat);
        put(item->pos, 0);
        stage->frame(1 / 60.0f, 2);
        EXPECT_EQ(item->wait > 0, c.taken) << c.what;
        EXPECT_EQ(me().cash, c.cash) << c.what;
        EXPECT_EQ(game->crime.wanted, c.wanted) << c.what;
        if (*c.new_weapon) { EXPECT_TRUE(me().has_weapon(c.new_weapon)) << c.what; }
    }
    game->crime.forget();
}

// One sale of rounds costs 600, so two visits turn 1400 into 800 and then 200.
TEST_F(PickupsTest, AShopSellsOnceAVisit) {
    const auto shop = std::find_if(game->pickups.items.begin(), game->pickups.items.end(), [](const Pickups::Item& one) { return one.type == "shop_gun"; });
    ASSERT_NE(shop, game->pickups.items.end());
    shop->cd = 0;
    me().cash = 1400;
    put(shop->pos, 0);
    // Ten seconds, twice the shop's pause, so the pause alone would have allowed a second sale.
    stage->frame(1 / 60.0f, 600);
    EXPECT_EQ(me().cash, 800) << "who lingers isn't sold more";
    // 4 m is beyond the reach on foot and in a car alike.
    put(shop->pos + Vec3{4, 0, 0}, 0);
    // A few frames are enough, because lingering has already run the pause down to its last frame.
    stage->frame(1 / 60.0f, 3);
    put(shop->pos, 0);
    stage->frame(1 / 60.0f, 3);
    EXPECT_EQ(me().cash, 200) << "who comes back is";
}

TEST_F(PickupsTest, TheHuntEndsWithTheLastStashOrAtOnce) {
    auto& rule = game->pickups;
    // Kept to fill the list again at the end, since each round below cuts it down to one stash.
    const auto all = rule.cash;
    ASSERT_GT(all.size(), 20u);
    for (const bool helipad_first : {true, false}) {
        rule.cash = {all.front()};
        rule.mission_stage = 0;
        me().cash = 0;
        // Slightly above the pad, which meets the bonus's test of height.
        const auto to_helipad = [&] { put(game->world->helipad + UP * 0.2f, 0), stage->frame(); };
        if (helipad_first) to_helipad();
        put(all.front().pos, 0);
        stage->frame();
        // Here the stash goes while the stage is still 0 and ends nothing. The helipad then has to
        // finish the hunt by itself.
        if (!helipad_first) to_helipad();
        EXPECT_EQ(rule.mission_stage, 2);
        // The same sum in either order: helipad, hunt and the stash's own value, each paid once.
        EXPECT_EQ(me().cash, 5000 + 10000 + all.front().val);
    }
    rule.cash = all;
}

TEST_F(PickupsTest, WhoIsIdleReadsWhereTheGoldLineLeads) {
    struct { int passed, stage; const char* reads; } const CASES[] = {
        {0, 0, "Palm Drive: Last Broadcast   •   Bonus: hotel-roof helipad +$5000 (elevator, E)"},
        {1, 2, "Borrowed Thunder"},
        {8, 0, "Bonus: hotel-roof helipad +$5000 (elevator, E)"},
        {8, 2, "Calvessa is yours: races (R), side jobs, properties ($)"},
    };
    for (const auto& c : CASES) {
        // Both are set directly and no frame runs in between, so the text depends on these two
        // values and not on what the player does.
        Missions::I->done = c.passed, game->pickups.mission_stage = c.stage;
        EXPECT_EQ(idle_objective(*game), c.reads);
    }
    // Back to the start for both, so that the last case's progress doesn't linger.
    Missions::I->done = game->pickups.mission_stage = 0;
}

TEST_F(PickupsTest, AGarageMendsForMoney) {
    const auto garage = std::find_if(game->world->specials.begin(), game->world->specials.end(), [](const auto& place) { return place.type == "garage"; });
    ASSERT_NE(garage, game->world->specials.end());
    Car* const car = *alive(game->cars).begin();
    // Remembered because the car is moved onto the pad and put back at the end.
    const Vec3 stood = car->position;
    car->position = garage->pad;
    me().car = car;
    me().cash = 300;
    car->hp = 10;
    game->crime.heat = 2.5f, game->crime.wanted = 2;
    stage->frame();
    // The 250 dollars that the garage's sign names, taken in a single frame along with the repair
    // and the loss of his stars.
    EXPECT_EQ(me().cash, 50);
    EXPECT_EQ(car->hp, Car::MAX_HP);
    EXPECT_EQ(game->crime.wanted, 0);
    // More than enough for another repair, so only the rule of one service a visit can keep the
    // sum unchanged.
    me().cash = 1000;
    stage->frame(1 / 60.0f, 600);
    EXPECT_EQ(me().cash, 1000) << "once a visit, however long he stays";
    me().car = {};
    car->position = stood;
}

/*
 * Stages fights and checks that bodies stay out of walls and above the ground, and that the game
 * clears up afterwards. The first test strikes at random through one crowd after another: it
 * checks positions after each blow and walls once per crowd, and at the end compares the counts of
 * things() with those from the start. The second puts up its own wall, knocks people and the
 * player towards it and watches how far a head gets in.
 */
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "pedestrians/cop.h"
#include "pedestrians/ped.h"
#include "player/combat.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/light.h"
#include "platform/random.h"
#include "platform/voice.h"

#include <algorithm>
#include <cstdlib>
#include <map>

// A riot: blows, throws and shots at random in a crowd, from whatever he holds. TOLVGAME_BLOWS asks for more of them,
// --gtest_random_seed for others.
class BrawlTest : public PlayedGame {
protected:
    // Below the game, but for people and vehicles.
    static std::map<std::string, int> things() {
        std::map<std::string, int> found;
        for (const Node* one : game->children())
            if (!dynamic_cast<const Ped*>(one) && !dynamic_cast<const Car*>(one)) ++found[one->name];
        const auto loose = [](const auto& all) {
            return int(std::count_if(all.begin(), all.end(), [](const Node* one) { return !one->template above<Ped>() && !one->template above<Car>(); }));
        };
        // Sounds and lights can hang deeper than the game's own children, so they are counted
        // separately, without those that belong to people and cars.
        found["sounds"] = loose(game->all<Voice>()), found["lights"] = loose(game->all<Light>());
        return found;
    }
    static std::string wall_around(Vec3 chest) { // its name; empty: he stands free
        // The ball of 8 cm is much smaller than a chest, so an arm or shoulder that brushes a wall
        // does not count.
        static const Solid heart = Solid::sphere(0.08f);
        for (const Hit& hit : physics::overlaps(heart, {{}, chest}, C::L_WORLD, 4))
            if (!World::is_terrain(hit)) return hit.body->tree_path();
        return "";
    }
};

TEST_F(BrawlTest, NobodyEndsInAWallAndNothingIsLeftBehind) {
    const char* const asked = std::getenv("TOLVGAME_BLOWS");
    // Text that is no number gives 0: no blow falls, and the test only waits and counts.
    const int blows = asked ? std::atoi(asked) : 150;
    for (auto& [weapon, has] : me().owned) has = true;
    auto before = things();
    const auto tap = [](Key key) { press(key, true), stage->frame(), press(key, false); };
    const auto click = [](Mouse button, int frames) {
        input::send({.kind = Event::BUTTON, .button = button, .pressed = true});
        stage->frame(1 / 60.0f, frames);
        input::send({.kind = Event::BUTTON, .button = button, .pressed = false});
    };
    const World& world = *game->world;
    for (int blow = 0; blow < blows; ++blow) {
        me().health = 100, me().armor = 50;
        for (auto& [weapon, rounds] : me().ammo) rounds = {9, 90};
        if (blow % 6 == 0) me().select_weapon(luck.whole(0, int(Player::weapon_list.size()) - 1));
        if (blow % 25 == 0) {                    // into another crowd
            const auto& path = luck.pick(const_cast<World&>(world).ped_paths);
            // Path points are flat, so their y is the world's z. He is put 0.3 m above the ground
            // there.
            put({path[0].x, world.ground_base(path[0].x, path[0].y) + 0.3f, path[0].y}, luck.uniform(0, 6));
            play(0.5f);
        }
        input::send({.kind = Event::MOTION, .moved = {luck.uniform(-400, 400), 0}});
        const Key moves[] = {Key::C, Key::V, Key::B, Key::X, Key::SPACE};
        // Both keys are set anew at each blow: at blow 12 they are held together, at 13 both are
        // let go.
        press(Key::W, blow % 3 == 0), press(Key::SHIFT, blow % 4 == 0);
        // A quarter of the blows is a tapped key. Of the rest, seven in ten are left clicks, held
        // for 1 to 12 frames.
        if (luck.uniform() < 0.25f) tap(moves[luck.whole(0, 4)]);
        else click(luck.uniform() < 0.7f ? Mouse::LEFT : Mouse::RIGHT, luck.whole(1, 12));
        play(luck.uniform(0.05f, 0.5f));
        for (const Ped* one : alive(game->peds)) {
            const Cop* const officer = dynamic_cast<const Cop*>(one);
            const bool climbs = officer && (officer->state == "exit" || officer->state == "board");        // out of his car, or into it
            if (climbs || (one->hum && one->hum->pose->sitting)) continue;
            const Vec3 at = one->position;
            ASSERT_TRUE(somewhere(at)) << "blow " << blow;
            ASSERT_GT(at.y, world.ground_base(at.x, at.z) - 0.3f)
                << "blow " << blow << ": below the ground at " << at.x << " " << at.z << (one->dead ? ", dead " : ", alive ") << one->dead_t << one->act << one->hum->act_clip;
        }
        ASSERT_TRUE(somewhere(me().position)) << "blow " << blow;
        // Only the last blow of a crowd gets past this: with 150 blows that is 24, 49 and so on to
        // 149, six times. EXPECT lets the search go on after a body is found in a wall, while the
        // ASSERTs above end the test.
        if (blow % 25 < 24) continue;
        play(3);                                 // those who fell come to rest
        for (const Ped* one : alive(game->peds)) {
            if (!one->hum || !one->hum->visible || one->_seated() || (one->dead && one->dead_t < 2)) continue;      // still falls
            const Vec3 chest = one->hum->bone_pos("Spine2");
            EXPECT_EQ(wall_around(chest), "") << "blow " << blow << ": " << one->hum->kind << " at " << chest.x << " " << chest.y << " " << chest.z << " over " << one->position.x << " " << one->position.y << " " << one->position.z
                                              << (one->dead ? ", dead " : ", alive ") << one->act << one->hum->act_clip;
        }
        EXPECT_EQ(wall_around(me().position + UP), "") << "blow " << blow << ": the player at " << me().position.x << " " << me().position.y << " " << me().position.z << me().hum->act_clip;
    }
    for (const Key key : {Key::W, Key::SHIFT}) press(key, false);
    play(50);                                    // pools, limbs and smoke last 45 s at most
    // A name that was not there at the start reads as 0 in before, so up to 19 of it may remain.
    for (const auto& [name, count] : things()) EXPECT_LT(count, before[name] + 20) << "what fights leave behind goes away: " << name;
}

TEST_F(BrawlTest, WhoeverFallsBeforeAWallStaysOutOfIt) {
    empty_the_streets();
    Body* const wall = game->add<Body>("Wall");
    wall->moves = Body::NEVER, wall->layer = C::L_WORLD;
    wall->add_shape("", Solid::box({30, 4, 1}));
    // The wall is 1 m thick round z + 6.5, so its near face is at z + 6, which how_deep subtracts:
    // a head 3 cm past the face gives 0.03.
    wall->position = SQUARE + Vec3{0, 2, 6.5f};
    const auto how_deep = [&](const Humanoid& body) {        // m that his head gets into it
        float deepest = -1;
        for (int frame = 0; frame < 90; ++frame) stage->frame(), deepest = std::max(deepest, body.bone_pos("Head").z - SQUARE.z - 6);
        return deepest;
    };
    for (int i = 0; i < 6; ++i) {
        // In a row, 2 m apart, from 5 m on one side of the square's middle to 5 m on the other,
        // and 0.6 m before the wall's face.
        const Vec2 at{SQUARE.x - 5 + 2 * float(i), SQUARE.z + 5.4f};
        Ped* const one = game->add<Ped>()->setup_as(i % 2 ? "tb_business" : "tb_tourist_w", game->world, {at, at}, 0, {.height = 1.75f});
        one->_stand_at(at), one->_face(PI), one->_show_here();
        game->peds.push_back(one);
        play(0.2f);
        // Every blow pushes towards +z, at the wall: the first three are hits of 200 on different
        // parts of the body, then come two finishers and a sweep.
        if (i < 3) one->hit(200, {0, 0, 1}, 2.8f, i == 0 ? "upper" : i == 1 ? "head" : "lower");
        else one->brawl_hit(6, {0, 0, 1}, i < 5 ? "finisher" : "sweep", 7.5f, 1.5f);
        EXPECT_LT(how_deep(*one->hum), 0.05f) << "his head is in the wall after fall " << i;
        one->retire();
    }
    game->mode = "free";
    for (int death = 0; death < 4; ++death) {
        // He dies twice facing each way. The wait at the end of the loop lets wasted_t run out
        // before he is put here again.
        put(SQUARE + Vec3{0, 0, 5.4f}, death % 2 ? PI : 0);
        me().health = 1, me().armor = 0;
        me().damage(100, {0, 0, 1});
        EXPECT_LT(how_deep(*me().hum), 0.05f) << "the player's head is in the wall";
        while (game->death.wasted_t > 0) stage->frame();
    }
    wall->retire();
}

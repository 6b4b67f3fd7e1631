/*
 * Checks the effects in a running game by what they leave behind: hit points, broken props, nodes,
 * lights and opacity. The tests call Boom, FX and Breakables directly on the game that the fixture
 * inherits, and where an effect needs time they let it pass with play() or step() before they
 * look. Tests that need a certain prop search for one not yet broken, and those that add cars,
 * people, a gun or a camera take them away again at the end.
 */
#include "city/city_life.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/light.h"
#include "platform/random.h"

#include <algorithm>
#include <ctime>
#include <cstdio>
#include <limits>

class EffectsTest : public PlayedGame {
protected:
    // Counts the node itself and everything beneath it: a leaf gives 1, a node with two leaves 3.
    static int nodes(const Node* node) {
        int all = 1;
        for (const auto& child : node->children()) all += nodes(child);
        return all;
    }
};

TEST_F(EffectsTest, TwoHundredExplosionsLeaveNothing) {
    play(5);                                     // most of what the start or another test has shown is gone by then
    const int before = nodes(game->boom) + nodes(game->fx);
    Random luck(3);
    double longest = 0;                          // ms of the processor's time, whatever else the machine does
    for (int i = 0; i < 200; ++i) {
        // Over the sea, where only the effects themselves count.
        game->boom->explode({luck.uniform(900, 940), 3, luck.uniform(-20, 20)});
        // The next explosion follows after six frames, so that many are under way at once; 200
        // times 6 make the 1200 steps printed below.
        for (int k = 0; k < 6; ++k) {
            const std::clock_t began = std::clock();
            stage->frame();
            // Worked out in floating point to keep parts of a ms: 2500 ticks at 1000000 a second
            // are 2.5.
            longest = std::max(longest, 1000.0 * double(std::clock() - began) / CLOCKS_PER_SEC);
        }
    }
    std::printf("the longest of 1200 steps took %.1f ms\n", longest);
    play(5);
    // At most, not exactly: what was still fading when `before` was counted may have gone since.
    EXPECT_LE(nodes(game->boom) + nodes(game->fx), before);
}

TEST_F(EffectsTest, AnExplosionReachesThePlayerAndCars) {
    // Both cars stand equally far from the blast, sqrt(1 + 0.25 + 9) = 3.2 m, so that only the
    // source argument can tell them apart.
    Car* const near = game->traffic._add_car(SQUARE + Vec3{4, 0, 0}, 0, {1, 0, 0}, "parked", "sedan");
    Car* const source = game->traffic._add_car(SQUARE + Vec3{4, 0, 6}, 0, {1, 0, 0}, "parked", "sedan");
    game->boom->explode(SQUARE + Vec3{3, 0.5f, 3}, 1, source);
    EXPECT_LT(near->hp, 0.2f * Car::MAX_HP);
    EXPECT_EQ(source->hp, Car::MAX_HP) << "whoever caused it is spared";
    // Health and armour together, so that what the armour takes counts too.
    EXPECT_LT(me().health + me().armor, 150);
    // Read after the first blast, so that the second alone is judged.
    const float left = me().health;
    game->boom->explode(SQUARE + Vec3{30, 0, 0});
    EXPECT_EQ(me().health, left) << "out of reach";
    game->traffic._remove_car(near), game->traffic._remove_car(source);
}

TEST_F(EffectsTest, PeopleAreThrownBurntAndFrightened) {
    struct Somebody : Ped {
        // `fled_from` stays NOWHERE until scare() is called, which shows below who was left in
        // peace.
        Vec3 thrown, fled_from = NOWHERE;
        void hit(float damage, Vec3 dir, float push, std::string_view, bool) override {
            hp -= damage;
            dead = hp <= 0;
            thrown = dir * push;
        }
        void scare(Vec3 from, bool) override { fled_from = from; }
    };
    const auto person = [](float x) {
        Somebody* const one = game->add<Somebody>("Somebody");
        one->position = SQUARE + Vec3{x, 0, 60};
        // A fire looks for its victims in this list, so being a node of the game is not enough.
        game->peds.push_back(one);
        return one;
    };
    Somebody *const close = person(2), *const hurt = person(7), *const witness = person(20), *const far = person(40);
    const Vec3 at = SQUARE + Vec3{0, 0.9f, 60};
    game->boom->explode(at);
    EXPECT_TRUE(close->dead);
    EXPECT_GT(close->thrown.x, 5) << "away from it";
    EXPECT_GT(close->thrown.y, 2) << "and up";
    EXPECT_FALSE(hurt->dead);
    // 40 - 20 - 7.33 leaves 12.67 hit points.
    EXPECT_NEAR(hurt->hp, 40 - 20 - 110 * 0.5f / 7.5f, 0.1f);
    EXPECT_EQ(witness->hp, 40);
    EXPECT_EQ(witness->fled_from.x, at.x);
    EXPECT_FALSE(somewhere(far->fled_from)) << "too far away to run";

    // One second at 14 hit points a second costs 14; play(2) outlasts the flames, and their
    // afterglow harms nobody. The slack of 0.5 covers a step lost at the end, which is 14 / 60 =
    // 0.23 at 60 steps a second.
    game->boom->make_fire(game, witness->position, 1, 1, 1.6f, 14);
    play(2);
    EXPECT_NEAR(witness->hp, 40 - 14, 0.5f) << "for as long as it burns";
    EXPECT_EQ(far->hp, 40);
    for (Somebody* one : {close, hurt, witness, far}) one->retire();
    game->peds.clear();
}

TEST_F(EffectsTest, AGrenadeFellsALamp) {
    // A reference, not a copy, or `lamp` would never show what the explosion did.
    const auto& items = Breakables::I->items;
    const auto lamp = std::find_if(items.begin(), items.end(), [](const auto& item) { return item.kind == "StreetLamp" && !item.broken; });
    ASSERT_NE(lamp, items.end());
    game->boom->explode(lamp->base + Vec3{3, 0.3f, 0});
    EXPECT_TRUE(lamp->broken) << "as tall as it is, it stands on the ground";
}

TEST_F(EffectsTest, AFelledTrafficLightLeavesNoLensInTheAir) {
    Breakables& props = *Breakables::I;
    const auto post = std::find_if(props.items.begin(), props.items.end(), [](const auto& item) { return item.kind == "TrafficLight" && !item.broken; });
    ASSERT_NE(post, props.items.end());
    // Counts the copies, in whichever visual of the city, that are placed within 0.1 m of the foot
    // of this post.
    const auto shining = [&] {
        int lenses = 0;
        for (const Visual* lit : game->city->all<Visual>())
            for (const Transform& copy : lit->copies) lenses += length(copy.origin - post->base) < 0.1f;
        return lenses;
    };
    play(1);
    ASSERT_EQ(shining(), 1);
    // damage() wants a place in the list, so the iterator becomes an index.
    props.damage(int(post - props.items.begin()), 1000, {300, 0, 0}, post->pos);
    play(0.05f);
    EXPECT_EQ(shining(), 0);
}

TEST_F(EffectsTest, WhatHidesThePlayerPales) {
    Breakables& props = *Breakables::I;
    const auto palm = std::find_if(props.items.begin(), props.items.end(), [](const auto& item) { return item.kind == "Palm" && !item.broken; });
    ASSERT_NE(palm, props.items.end());
    const Breakables::Part trunk = palm->parts.front();
    const auto shared = [&] { return trunk.placed.cell->node.get()->copies[size_t(trunk.placed.index)]; };
    const Transform stood = shared();
    const auto look = [&](float beside) {        // for a second, from so many m beside the line through the trunk
        // The line of sight starts 1 m before the trunk and ends 5 m behind it.
        const Vec3 eye = palm->base + Vec3{beside, 2, -1};
        for (int i = 0; i < 60; ++i) props.clear_view(eye, eye + Vec3{0, 0, 6}, 1 / 60.0f);
        play(0.02f);
    };
    look(0);
    ASSERT_TRUE(palm->loose.get());
    for (const Visual* part : palm->loose.get()->all<Visual>()) EXPECT_LT(part->opacity, 0.3f);
    // While the loose palm is shown, the shared copy has to be out of view far below the ground.
    EXPECT_LT(shared().origin.y, -40) << "it is seen twice";
    // Three metres aside the line misses the trunk: the loose palm must go and the shared copy
    // return to where it stood.
    look(3);
    EXPECT_FALSE(palm->loose.get());
    EXPECT_EQ(shared().basis, stood.basis);
    EXPECT_LT(length(shared().origin - stood.origin), 0.001f);

    Body* const bench = props.spawn_debris(Mesh::box({1.6f, 0.8f, 0.5f}), {1.6f, 0.8f, 0.5f}, 28, {{}, SQUARE + UP * 2}, {}, {});
    const Visual* const seen = bench->all<Visual>().front();
    // At 1.5 m from the eye 0.15 of the opacity remains; at 4 m the bench must be whole again
    // within 30 / 60 = half a second.
    for (const auto& [away, shown] : {std::pair{1.5f, 0.15f}, {4.0f, 1.0f}}) {
        for (int i = 0; i < 30; ++i) props.clear_view(bench->position + Vec3{away, 0, 0}, bench->position + Vec3{away, 0, 6}, 1 / 60.0f);
        EXPECT_NEAR(seen->opacity, shown, 0.01f) << "flies " << away << " m past the lens";
    }
    bench->retire();
}

TEST_F(EffectsTest, ABrokenStreetIsGone) {
    Breakables& props = *Breakables::I;
    const std::vector<int> block = props.near(SQUARE, 60);
    ASSERT_GT(block.size(), 10u);
    // Gathered before anything breaks, since a handle still tells afterwards whether its shape is
    // gone.
    std::vector<Handle<Shape>> solids;
    for (const int i : block) solids.insert(solids.end(), props.items[size_t(i)].shapes.begin(), props.items[size_t(i)].shapes.end());
    for (const int i : block) props.damage(i, 1000, {30, 20, 0}, props.items[size_t(i)].pos);
    play(0.1f);
    for (const Handle<Shape>& solid : solids) EXPECT_FALSE(solid.get()) << "an invisible thing stands in the way";
    for (const auto& [item, lamp] : props.lamps_out) EXPECT_FALSE(lamp.get() && lamp.get()->in_sight()) << "a broken lamp still shines";
    // 55 m lies well inside the 60 m broken above, so that nothing at the rim can disturb the
    // check.
    EXPECT_TRUE(props.near(SQUARE, 55).empty());
    Camera* const his = Camera::current();
    Camera* const eye = game->add<Camera>();
    eye->look_through();
    eye->set_world({basis(Vec3{-PI / 2, 0, 0}), SQUARE + UP * 80});
    const auto lies = [&] { return std::count_if(block.begin(), block.end(), [&](int i) { return props.items[size_t(i)].loose.get() != nullptr; }); };
    const auto before = lies();
    ASSERT_GT(before, 0);
    // Two seconds past its life the debris must still lie there, because the camera looks straight
    // down on it from 80 m.
    play(Breakables::DEBRIS_LIFE + 2);
    EXPECT_EQ(lies(), before) << "gone before one's eyes";
    // Turned to the sky, the camera no longer sees the debris, and one second has to be enough to
    // clear it.
    eye->set_world({basis(Vec3{PI / 2, 0, 0}), SQUARE + UP * 80});
    play(1);
    EXPECT_EQ(lies(), 0) << "debris lies about for ever";
    his->look_through(), eye->retire();
}

TEST_F(EffectsTest, TheFlashStaysAtTheGunOfWhoRuns) {
    Node* const gun = game->add<Node>();
    gun->position = SQUARE + UP;
    game->fx->muzzle(gun->world_place(), false, 1, gun);
    // The gun moves after the flash is lit and no step follows, so the flash's place must be right
    // as soon as it is asked for.
    gun->position += Vec3{3, 0, 1}, gun->rotation.y = 1;
    int burning = 0;
    for (const Node* tongue : game->fx->all<Node>()) {
        if (tongue->name != "Tongue" || !tongue->visible) continue;
        ++burning;
        EXPECT_LT(length(tongue->world_place().origin - gun->position), 0.01f);
        EXPECT_GT(dot(tongue->world_place().basis.x, C::fwd(1)), 0.1f) << "and leaves it forwards";
    }
    // Without this count the loop would also pass if it found no burning tongue.
    EXPECT_EQ(burning, 1);
    gun->retire();
}

TEST_F(EffectsTest, SlowPicturesShowEveryFlashOnce) {
    play(1);
    const auto seen = [&] {
        int lit = 0;
        // The light is a child of the flash's quad, so both the quad's visibility and the light's
        // own energy decide.
        for (const Light* light : game->fx->all<Light>()) lit += light->parent()->visible && light->energy > 0;
        return lit;
    };
    ASSERT_EQ(seen(), 0);
    game->fx->muzzle({{}, SQUARE + UP});
    // The first step leaves the new flash as it is, the second burns it out.
    game->fx->step(0.1f);                        // longer than it burns
    EXPECT_EQ(seen(), 1);
    game->fx->step(0.1f);
    EXPECT_EQ(seen(), 0);
}

TEST_F(EffectsTest, NonsenseIsIgnored) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    const Vec3 lost{nan, 0, 0};
    // No time passes between the two counts, so nothing can fade meanwhile and they must be equal.
    const int before = nodes(game->boom) + nodes(game->fx);
    game->boom->explode(lost), game->boom->explode(SQUARE, nan), game->boom->_molotov(lost), game->boom->muzzle_blast(lost, UP);
    game->fx->muzzle({{}, lost}), game->fx->tracer(lost, SQUARE), game->fx->impact_surface(lost, UP, "metal"), game->fx->splash(lost), game->fx->sparks(SQUARE, lost);
    // One index lies before the list, the other, 1073741824, far past its end.
    Breakables::I->damage(-1, 50, {}, SQUARE), Breakables::I->damage(1 << 30, 50, {}, SQUARE);
    EXPECT_EQ(nodes(game->boom) + nodes(game->fx), before);
}

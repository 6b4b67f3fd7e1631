#include "city/world.h"
#include "effects/breakables.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace {

constexpr Vec2 SPOT{-10, -6.5f};                 // in the first square
constexpr Vec3 ABOVE{-10, 6, -6.5f};
int runs = 0;

// What a pass of the dressing may do: add a walk, an icon, a thing that stands and one that breaks.
void furnish(World& world) {
    ++runs;
    world.ped_paths.push_back({SPOT, SPOT + Vec2{9, 0}, SPOT + Vec2{9, 9}});
    world.icons.push_back({ABOVE, "trial", "A trial"});
    world.batch.add("Bench", {{}, {SPOT.x - 4, world.ground_base(SPOT.x - 4, SPOT.y), SPOT.y}}, 90);
    world._stand("Bench", Solid::box({2, 1, 0.6f}), {{}, {SPOT.x - 4, world.ground_base(SPOT.x - 4, SPOT.y) + 0.5f, SPOT.y}});
    Breakables::I->plant(world, {"Hydrant", SPOT});
}

// What one can tell of it afterwards, and whether the hydrant breaks.
std::string found(World& world) {
    Breakables& props = *world.child<Breakables>("Breakables");
    const std::vector<int> here = props.near({SPOT.x, world.ground_base(SPOT.x, SPOT.y), SPOT.y}, 0.3f);
    std::string said = world.icons.back().title + ", " + std::to_string(world.ped_paths.back().size()) + " points, " + std::to_string(here.size()) + " thing";
    if (here.size() != 1) return said;
    Breakables::Item& hydrant = props.items[size_t(here[0])];
    said += " " + hydrant.kind + " of " + std::to_string(hydrant.parts.size()) + " parts";
    props.damage(here[0], 1e4f, {1, 0, 0}, hydrant.pos);
    int benches = 0;
    for (const Node* node : world.children()) benches += node->name.starts_with("Bench");
    return said + (hydrant.broken ? ", broken" : ", whole") + ", " + std::to_string(benches) + " bench";
}

}  // namespace

// A player must not notice whether his city was built or came from a file.
TEST(StaticCity, AnswersLikeTheOneThatWasBuilt) {
    Stage stage;
    const std::string file = "user:test_city.tree";
    World::passes.push_back({"trial", furnish});
    World* const built = stage.top()->add<World>("Built");
    ASSERT_TRUE(built->_build_procedural([&] { ASSERT_TRUE(save_tree(*built, file)); }));

    World* const restored = stage.top()->add<World>("Restored");
    ASSERT_TRUE(restored->load());
    const Task loading = load_tree(file, restored, [] { return 1000; });
    for (int frame = 0; frame < 20000 && !loading.done(); ++frame) {
        stage.frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));       // the file is read on another thread
    }
    ASSERT_TRUE(loading.done());
    for (const Task adopting = restored->_adopt_restored(); !adopting.done();) stage.frame();
    World::passes.pop_back();

    EXPECT_EQ(restored->children().size(), built->children().size());
    Random dice(5);
    for (int k = 0; k < 10000; ++k) {
        const float x = dice.uniform(-760, 760), z = dice.uniform(-870, 870), a = dice.uniform(0, 2 * PI);
        ASSERT_EQ(restored->flag(x, z), built->flag(x, z)) << x << ", " << z;
        ASSERT_EQ(restored->ground_base(x, z), built->ground_base(x, z)) << x << ", " << z;
        ASSERT_EQ(restored->_bld_hit({x, z}), built->_bld_hit({x, z})) << x << ", " << z;
        ASSERT_EQ(restored->shop_wall(x, z, a).bi, built->shop_wall(x, z, a).bi) << x << ", " << z;
        if (k % 20) continue;
        const World::Lane one = built->random_lane({x, z}, 10, 200), other = restored->random_lane({x, z}, 10, 200);
        ASSERT_TRUE(one.edge == other.edge && one.dir == other.dir && one.at == other.at) << "lanes near " << x << ", " << z;
    }

    // Rays meet the same things, each in its own city.
    std::vector<const Body*> others;
    for (const Body* body : restored->all<Body>()) others.push_back(body);
    std::vector<const Body*> own;
    for (const Body* body : built->all<Body>()) own.push_back(body);
    for (int k = 0; k < 300; ++k) {
        const float x = dice.uniform(-600, 600), z = dice.uniform(-700, 700);
        const Vec3 from{x, 90, z}, to{x + 20, -5, z + 10};
        const Hit a = physics::ray(from, to, 65, others), b = physics::ray(from, to, 65, own);
        ASSERT_EQ(bool(a), bool(b)) << x << ", " << z;
        if (a) { ASSERT_NEAR(length(a.point - b.point), 0, 0.01f) << x << ", " << z; }
    }
    EXPECT_EQ(runs, 1) << "a restored city is furnished already";
    for (World* city : {built, restored}) EXPECT_EQ(found(*city), "A trial, 3 points, 1 thing Hydrant of 1 parts, broken, 1 bench") << city->name;
    files::remove(file);
}

/*
 * Checks how Batcher groups, hides, scales and adopts copies, and whether the far palms of the kit
 * match the near ones. The batching test uses plain boxes through add_mesh(), so it needs no model
 * from the kit. Its steps build on each other: the nodes made first are hidden, shown, scaled and
 * finally adopted by a second Batcher.
 */
#include "core/kit.h"

#include "core/settings.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

Transform at(float x, float z) { return {{}, {x, 0, z}}; }

}  // namespace

TEST(Batcher, ThingsOfACellBecomeOneNode) {
    Stage stage;
    Batcher batch;
    const auto box = Mesh::box({1, 1, 1});
    const Batcher::Placed first = batch.add_mesh("a:b", box, at(10, 10), 50);
    const Batcher::Placed near = batch.add_mesh("a:b", box, at(99, 10), 50);
    batch.add_mesh("a:b", box, at(101, 10), 50, false);
    // At x = -1 these fall into cell -1. With the two cells of "a:b", split between 99 and 101,
    // that makes four nodes.
    for (const char* tree : {"palm:c", "t549:TreeFigLod"}) batch.add_mesh(tree, box, at(-1, 10), 100);
    Batcher::hide(near);                             // not built yet: nothing happens
    EXPECT_EQ(batch.build(stage.top()), 4);
    EXPECT_EQ(batch.build(stage.top()), 0) << "it is empty again";

    auto* const cell = stage.top()->child<Visual>("a_b_0_0");
    ASSERT_TRUE(cell);
    EXPECT_EQ(cell->copies, (std::vector{at(10, 10), at(99, 10)}));
    Batcher::hide(near);
    EXPECT_EQ(cell->copies[0], at(10, 10));
    // The scale is now 1/8192, about 0.00012, and the height 0 - 50 = -50.
    EXPECT_LT(cell->copies[1].basis.x.x, 0.001f);
    EXPECT_LT(cell->copies[1].origin.y, -40);
    Batcher::show(near);
    EXPECT_EQ(cell->copies[1], at(99, 10)) << "as it was";

    Settings::d["veg"] = 50;
    // Must come after `veg` is set, since the ranges are worked out in this call: 50 * 0.5 for the
    // boxes, 100 * 0.5 * 50 / 100 for the trees.
    batch.set_range_scale(0.5f);
    EXPECT_EQ(cell->to, 25);
    for (const char* tree : {"palm_c_-1_0", "t549_TreeFigLod_-1_0"}) EXPECT_EQ(stage.top()->child<Visual>(tree)->to, 25) << "trees heed their own setting, too";
    EXPECT_EQ(stage.top()->child<Visual>("a_b_1_0")->shadow, Visual::NONE);

    Batcher later;                                   // of a run that found the city ready made
    later.adopt(stage.top());
    Batcher::hide(later.placed("a:b|0|0", 0));
    EXPECT_LT(cell->copies[0].basis.x.x, 0.001f);
    EXPECT_FALSE(later.placed("nobody|0|0", 0));
    EXPECT_TRUE(first);
}

TEST(Batcher, AnUnknownModelPlacesNothing) {
    Batcher batch;
    // The name is looked up before a cell is opened, so the miss leaves nothing behind for
    // build().
    EXPECT_FALSE(batch.add("no such thing", {}, 10));
    Stage stage;
    EXPECT_EQ(batch.build(stage.top()), 0);
}

// The two change over while somebody walks towards a palm: where their crowns differ, it has two.
TEST(Kit, FarPalmsStandAsTheNearOnesDo) {
    const auto box = [](const std::string& name) {
        // Puts the mesh where Batcher::add() would for a thing at the origin, so the boxes compare
        // as they stand in the street. Both names must be in the kit, as the mesh is used without
        // a check.
        const auto place = Kit::xforms().find(name);
        return (place == Kit::xforms().end() ? Transform{} : place->second) * Kit::meshes().find(name)->second->box();
    };
    for (const std::string palm : {"RoyalPalm", "t549:TreeRoyalPalm", "t549:TreeCoconut", "t549:TreeFanPalm", "t549:TreeSabal"}) {
        const Box near = box(palm), far = box(palm + "Lod");
        EXPECT_LT(length(near.low - far.low), 0.4f) << palm;
        EXPECT_LT(length(near.low + near.size - far.low - far.size), 0.4f) << palm;
    }
}

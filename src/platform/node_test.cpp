/*
 * Builds small trees outside any scene and checks places, moves, turns, lookups and handles
 * against numbers that can be worked out by hand. Each test makes its own nodes and shares nothing
 * with the others. The roots are locals and own what add() puts below them, so the raw pointers
 * hold only while their root lives.
 */
#include "platform/node.h"

#include "platform/scene.h"

#include <gtest/gtest.h>

namespace {

struct Lamp : Node {};

TEST(Node, WorldPlaceFollowsPlainMembersOfAllAbove) {
    Node top;
    Node* const arm = top.add("arm");
    Node* const hand = arm->add("hand");
    arm->position = {1, 0, 0};
    hand->position = {0, 0, 2};
    const uint32_t before = hand->place_stamp();
    EXPECT_EQ(hand->world_place().origin, Vec3(1, 0, 2));
    EXPECT_EQ(hand->place_stamp(), before);

    // A quarter turn about y brings (1, 0, 2) to (2, 0, -1). Nothing announces the change, so
    // place_stamp() has to notice it two levels further down.
    top.rotation.y = PI / 2;
    EXPECT_NE(hand->place_stamp(), before);
    EXPECT_NEAR(hand->world_place().origin.x, 2, 1e-5f);
    EXPECT_NEAR(hand->world_place().origin.z, -1, 1e-5f);

    // Its own (0, 0, 2) now counts from the world: the arm's offset and the turn of the top both
    // drop out.
    hand->free_standing = true;
    EXPECT_EQ(hand->world_place().origin, Vec3(0, 0, 2));
}

TEST(Node, MovingToAnotherParentKeepsTheWorldPlace) {
    Node top;
    Node* const car = top.add("car");
    Node* const door = top.add("door");
    car->position = {5, 1, 0};
    car->rotation = {0.2f, 1.1f, 0};
    car->scale = {2, 2, 2};
    door->position = {3, 0, 3};
    // The car is shifted, turned and doubled in size, so a door that merely kept its local numbers
    // would land elsewhere. The basis check shows that the doubling is undone as well.
    door->move_to(car, 0);
    EXPECT_EQ(door->parent(), car);
    EXPECT_NEAR(length(door->world_place().origin - Vec3(3, 0, 3)), 0, 1e-5f);
    EXPECT_NEAR(door->world_place().basis.x.x, 1, 1e-5f);
}

TEST(Node, LookAtTurnsTheBackAway) {
    for (const Vec3 target : {Vec3(3, 1, -2), Vec3(0, 9, 0), Vec3(-1, -1, 5)}) {
        Node eye;
        eye.look_at(target);
        EXPECT_NEAR(dot(-eye.world_place().basis.z, unit(target)), 1, 1e-5f);
    }
}

TEST(Node, LookupsGiveTheFirstThatFitsAndIsNotRetired) {
    Node car;
    Node* const body = car.add("body");
    Node* const first = body->add("WheelFL");
    Lamp* const lamp = car.add<Lamp>("WheelLamp");
    // child() stays among direct children and meets only the lamp, while find() goes down into the
    // body before it reaches the lamp.
    EXPECT_EQ(car.child("Wheel*"), lamp);
    EXPECT_EQ(car.find("Wheel*"), first);
    EXPECT_EQ(car.find<Lamp>("Wheel*"), lamp);
    EXPECT_EQ(car.all().size(), 4u);
    EXPECT_EQ(first->above<Lamp>(), nullptr);
    first->retire();
    EXPECT_EQ(car.find("Wheel*"), lamp);
    EXPECT_EQ(lamp->class_name(), "Lamp");
}

TEST(Handle, ReadsNullOnceTheNodeOrOneAboveItIsRetired) {
    Node top;
    Node* const car = top.add("car");
    const Handle<Node> seat = car->add("seat");
    std::vector<Handle<Node>> all{car, top.add("bin"), seat};
    car->retire();
    EXPECT_FALSE(seat);
    EXPECT_EQ(Handle(car).get(), nullptr);       // a new one, too
    int left = 0;
    for (Node* node : alive(all)) {
        EXPECT_EQ(node->name, "bin");
        if (++left == 1) all.push_back(node);    // the list may grow
    }
    EXPECT_EQ(left, 2);

    auto loose = std::make_unique<Node>();
    const Handle<Node> kept = loose.get();
    loose = std::make_unique<Node>();            // takes over its slot
    EXPECT_FALSE(kept);
}

}  // namespace

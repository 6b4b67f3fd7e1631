/*
 * Saves a small street to a file, loads it into a second stage and checks that it is the same
 * there: first by where 400 rays hit its shapes, then by looking at single members. The second
 * test feeds damaged copies of the file to the loader and expects no nodes from them. Both take
 * their tree from block() and go through load(), which runs frames until the task is done.
 */
#include "platform/assets.h"
#include "platform/body.h"
#include "platform/files.h"
#include "platform/light.h"
#include "platform/stage.h"
#include "platform/visual.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

namespace {

// Both tests write this file before they read it, so neither needs the other to run first.
const std::string PATH = std::filesystem::temp_directory_path() / "tolvgame-tree-test/block.tree";

// A street block: ground with hills, a house with a gate in its wall, a lamp, and two signs that share all they can.
std::unique_ptr<Node> block() {
    auto top = std::make_unique<Node>();
    top->mark("seed", 1986);
    auto* ground = top->add<Body>("Ground");
    std::vector<float> heights(33 * 33);
    // Bumps that repeat every five points: 0, 0.2, 0.4, 0.1, 0.3. Neighbours differ, so heights
    // that were shifted or mixed up would change the rays' answers.
    for (size_t i = 0; i < heights.size(); ++i) heights[i] = float(i * 7 % 5) * 0.1f;
    ground->add_shape("terrain", Solid::heights(33, 1, heights));
    auto* house = top->add<Body>("House");
    house->position = {5, 0, 3}, house->rotation.y = 0.7f;
    house->layer = 3;
    house->add_shape("wall", Solid::box({4, 3, 0.2f}), {0, 1.5f, 0});
    house->add_shape("gate", Solid::mesh({{-2, 0, 1}, {0, 2, 4}, {2, 0, 1}}, true))->mark("brk", 7);
    auto* lamp = top->add<Light>("Lamp");
    lamp->color = {1, 0.5f, 0}, lamp->stands = true;

    auto material = std::make_shared<Material>();
    material->picture = texture(Image(4, 4, {1, 0, 0.2f, 1}));
    material->values["pace"] = 2.5f;
    material->mark("wet");
    Surface face{.name = "face", .material = material, .points = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}}, .coarser = {{0, 1, 2}}};
    const auto mesh = std::make_shared<Mesh>(std::vector<Surface>{face});
    // Two siblings ask for the same name and hold the same mesh, and through it one material and
    // one picture.
    for (const char* name : {"Sign", "Sign"}) {
        auto* sign = house->add<Visual>(name);
        sign->mesh = mesh, sign->to = 90;
        sign->copies = {Transform(), {{}, {1, 2, 3}}};
    }
    return top;
}

void load(Stage& stage, Node* into) {
    const Task task = load_tree(PATH, into, [] { return 2; });
    // Gives up after 2000 frames, so a task that never finishes fails the test instead of hanging
    // it.
    for (int tries = 0; tries < 2000 && !task.done(); ++tries) {
        stage.frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(task.done());
}

std::string rays() {
    std::string hits;
    for (int i = 0; i < 400; ++i) {
        // Starts on a grid of 20 by 20, x from -4 to 15 and z from -8 to 11. Each ray falls from
        // height 6 to -3 at a slightly different slant.
        const Vec3 from{float(i % 20) - 4, 6, float(i / 20) - 8};
        const Hit hit = physics::ray(from, from + Vec3{0.1f * float(i % 7), -9, 0.1f * float(i % 11)}, 3);
        hits += hit ? hit.shape->name + std::to_string(hit.share) + " " : "- ";
    }
    return hits;
}

}  // namespace

TEST(TreeFile, ALoadedTreeAnswersTheSame) {
    std::string before;
    {
        Stage stage;
        Node* const top = stage.top()->add(block());
        ASSERT_TRUE(save_tree(*top, PATH));
        before = rays();
        // Without a hit on the gate the comparison below would say nothing about that shape.
        EXPECT_NE(before.find("gate"), before.npos);
    }
    // The first stage is gone by now, so the rays can only meet what was loaded.
    Stage stage;
    Node* const top = stage.top()->add("block");
    load(stage, top);
    EXPECT_TRUE(rays() == before);
    // The saved root does not become a child: its mark and its children land on the node that was
    // given.
    EXPECT_EQ(top->marked("seed", 0), 1986);
    const auto signs = top->all<Visual>();
    ASSERT_EQ(signs.size(), 2u);
    // Compares pointers: sharing has to survive, not just equal contents.
    EXPECT_EQ(signs[0]->mesh, signs[1]->mesh);
    EXPECT_EQ(signs[1]->copies[1].origin, (Vec3{1, 2, 3}));
    EXPECT_EQ(signs[1]->to, 90);
    const Surface& face = signs[0]->mesh->surfaces()[0];
    EXPECT_EQ(face.points[2], (Vec3{1, 0, 0}));
    EXPECT_EQ(face.coarser.size(), 1u);
    EXPECT_EQ(std::get<float>(face.material->values["pace"]), 2.5f);
    EXPECT_TRUE(face.material->marked("wet"));
    EXPECT_EQ(face.material->picture->read().at(1, 1), (Color{1, 0, 0.2f, 1}));
    EXPECT_TRUE(top->child<Light>("Lamp")->stands);
    EXPECT_EQ(top->find<Shape>("gate")->marked("brk", 0), 7);
}

TEST(TreeFile, BrokenFilesAddNothing) {
    ASSERT_TRUE(save_tree(*block(), PATH));
    const std::string whole = *files::read(PATH);
    std::string garbled = whole;
    // One flipped bit in the middle leaves the length as it was, so the length alone can't give it
    // away.
    garbled[whole.size() / 2] ^= 1;
    for (const std::string& bytes : {std::string(), whole.substr(0, 30), whole.substr(0, whole.size() - 1), garbled}) {
        Stage stage;
        files::write(PATH, bytes);
        // load() also expects the task to finish, so a bad file has to end it too.
        load(stage, stage.top());
        EXPECT_TRUE(stage.top()->children().empty()) << bytes.size();
    }
}

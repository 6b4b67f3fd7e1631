/*
 * Tests the loading of models, pictures and saved trees with files that it writes itself into a
 * temporary folder. ModelFile puts a binary glTF together from JSON and lists of numbers; house
 * and arm build on it to give a plain model and one with bones, which the tests then change or
 * garble. Loaded things stay on the shelves for the whole run, so tests use file names of their
 * own where they need a fresh read. Background work moves on only while a Stage runs frames, hence
 * the loops that draw a frame and sleep.
 */
#include "platform/assets.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/skeleton.h"
#include "platform/stage.h"
#include "platform/visual.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

namespace {

const std::string FOLDER = std::filesystem::temp_directory_path() / "tolvgame-assets-test";

// A model file from its description. Numbers are given as lists and end up in the file's data.
class ModelFile {
public:
    Json json = {{"asset", {{"version", "2.0"}}}};

    // Appends one view and one accessor for it and returns the accessor's number, by which
    // attributes, indices and samplers refer to it. `type` is glTF's number for the kind of
    // component and has to suit T, except where a test packs its bytes by hand.
    template <class T> int add(const std::vector<T>& values, int type, const char* shape, size_t count) {
        json["bufferViews"].push_back({{"buffer", 0}, {"byteOffset", _data.size()}, {"byteLength", values.size() * sizeof(T)}});
        json["accessors"].push_back({{"bufferView", json["bufferViews"].size() - 1}, {"componentType", type}, {"count", count}, {"type", shape}});
        _data.append(reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T));
        // Filled up to a multiple of four so that the next list starts aligned: 6 bytes become 8.
        // The byteLength above stays without the filling.
        _data.resize((_data.size() + 3) / 4 * 4);
        return int(json["accessors"].size()) - 1;
    }

    std::string bytes() const {
        const std::string text = json.dump();
        // Four bytes, the lowest first, as the format wants its numbers.
        const auto number = [](size_t n) { return std::string{char(n), char(n >> 8), char(n >> 16), char(n >> 24)}; };
        // The 28 bytes are the file's head of 12 and two chunk heads of 8 each. "BIN\0" is given
        // with its length because the zero at its end belongs to the mark.
        return "glTF" + number(2) + number(28 + text.size() + _data.size()) + number(text.size()) + "JSON" + text + number(_data.size()) +
               std::string("BIN\0", 4) + _data;
    }

    std::string save(const std::string& name) const {
        files::write(FOLDER + "/" + name, bytes());
        return FOLDER + "/" + name;
    }

private:
    std::string _data;
};

// Two triangles that share a side, with all that a surface can have.
Json square(ModelFile& file) {
    Json has;
    has["POSITION"] = file.add<float>({0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, 5126, "VEC3", 4);
    has["TEXCOORD_1"] = file.add<float>({0, 0, 1, 0, 1, 1, 0, 1}, 5126, "VEC2", 4);
    // Normalized bytes are read as parts of 255, so the 51 in the last row comes out as a green of
    // 0.2.
    has["COLOR_0"] = file.add<uint8_t>({255, 0, 0, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 51, 0, 0}, 5121, "VEC4", 4);
    file.json["accessors"].back()["normalized"] = true;
    // Not normalized, so 7, 8, 9 and 250 have to arrive as they are.
    has["_LOOK"] = file.add<uint8_t>({7, 8, 9, 250, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, 5121, "VEC4", 4);
    // The fine indices make two triangles and the coarse ones a single one. They differ in width
    // too, 16 and 32 bits, so both ways of reading are tried.
    const int fine = file.add<uint16_t>({0, 1, 2, 0, 2, 3}, 5123, "SCALAR", 6), coarse = file.add<uint32_t>({0, 1, 3}, 5125, "SCALAR", 3);
    return {{"attributes", has}, {"indices", fine}, {"material", 0}, {"extras", {{"coarser", {coarse}}}}};
}

ModelFile house() {
    ModelFile file;
    file.json["materials"] = {{{"name", "Wall.001"},
                               {"pbrMetallicRoughness", {{"baseColorFactor", {1.0, 0.5, 0.25, 1.0}}, {"roughnessFactor", 0.25}}},
                               {"emissiveFactor", {1, 0, 1}}, {"alphaMode", "MASK"}, {"doubleSided", true},
                               {"extensions", {{"KHR_materials_clearcoat", {{"clearcoatFactor", 0.5}}}, {"KHR_materials_emissive_strength", {{"emissiveStrength", 4}}}}}}};
    // The shadow is given as a mesh number: the first wall casts the shape of the second. Both
    // have the same name, so a loader that went by names would mix them up.
    file.json["meshes"] = {{{"name", "Wall"}, {"primitives", {square(file)}}, {"extras", {{"shadow", 1}}}},
                           {{"name", "Wall"}, {"primitives", {square(file)}}}};
    // The rotation is a quaternion, a quarter turn about y.
    file.json["nodes"] = {{{"name", "House"}, {"translation", {0, 2, 0}}, {"rotation", {0, 0.70710678, 0, 0.70710678}}, {"children", {1, 2}}},
                          {{"name", "Wall"}, {"mesh", 0}, {"scale", {2, 2, 2}}}, {{"name", "Wall"}, {"mesh", 1}}};
    return file;
}

// A hand on an arm below "Rig", a sleeve that they move, and a ring on the hand.
ModelFile arm() {
    ModelFile file;
    Json sleeve = square(file);
    // This file has no list of materials, so the number that square sets would point nowhere.
    sleeve.erase("material");
    // Each row names up to four joints for one corner, and with the weights below only the first
    // counts. The first corner follows joint 1, the others joint 0.
    sleeve["attributes"]["JOINTS_0"] = file.add<uint8_t>({1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, 5121, "VEC4", 4);
    sleeve["attributes"]["WEIGHTS_0"] = file.add<float>({1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0}, 5126, "VEC4", 4);
    file.json["meshes"] = {{{"name", "Sleeve"}, {"primitives", {sleeve}}}, {{"name", "Ring"}, {"primitives", {square(file)}}}};
    file.json["meshes"][1]["primitives"][0].erase("material");
    // The sleeve's own translation is there to be ignored: a skinned mesh is placed by its bones,
    // and a test expects it at zero.
    file.json["nodes"] = {{{"name", "Sleeve"}, {"mesh", 0}, {"skin", 0}, {"translation", {9, 9, 9}}},
                          {{"name", "Rig"}, {"children", {2}}},
                          {{"name", "Arm"}, {"children", {3}}, {"translation", {0, 1, 0}}},
                          {{"name", "Hand"}, {"children", {4, 5}}, {"translation", {0, 0.5, 0}}},
                          {{"name", "Ring"}, {"mesh", 1}}, {{"name", "Socket"}}};
    // Matrices column by column. The hand rests at 1 + 0.5 = 1.5 above the rig and the arm at 1,
    // so the ways back are -1.5 and -1.
    const std::vector<float> down = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, -1.5f, 0, 1, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, -1, 0, 1};
    // The joints stand child first, the hand before the arm, so their order differs from that of
    // the bones.
    file.json["skins"] = {{{"joints", {3, 2}}, {"inverseBindMatrices", file.add(down, 5126, "MAT4", 2)}}};
    // From no turn at 0 s to half a turn about y at 2 s.
    const int times = file.add<float>({0, 2}, 5126, "SCALAR", 2), turns = file.add<float>({0, 0, 0, 1, 0, 1, 0, 0}, 5126, "VEC4", 2);
    file.json["animations"] = {{{"name", "wave"}, {"samplers", {{{"input", times}, {"output", turns}}}},
                                {"channels", {{{"sampler", 0}, {"target", {{"node", 3}, {"path", "rotation"}}}}}}}};
    return file;
}

}  // namespace

TEST(LoadModel, KeepsWhatTheFileSays) {
    const auto model = load_model(house().save("a.near.glb"));
    ASSERT_TRUE(model);
    EXPECT_EQ(model->name, "a.near");
    const Node* const top = model->child("House");
    ASSERT_TRUE(top);
    EXPECT_NEAR(top->rotation.y, PI / 2, 1e-5f);
    const auto walls = top->all<Visual>();
    ASSERT_EQ(walls.size(), 2u) << "equal names stay two";
    EXPECT_NE(walls[0]->mesh, walls[1]->mesh);
    // The same mesh object, not an equal one.
    EXPECT_EQ(walls[0]->mesh->shadow, walls[1]->mesh);
    EXPECT_EQ(walls[0]->scale, (Vec3{2, 2, 2}));

    const Surface& wall = walls[0]->mesh->surfaces()[0];
    // The file's triangles 0 1 2 and 0 2 3 come with their last two corners exchanged, which turns
    // them round.
    EXPECT_EQ(wall.indices, (std::vector<uint32_t>{0, 2, 1, 0, 3, 2})) << "clockwise";
    EXPECT_EQ(wall.coarser, (std::vector<std::vector<uint32_t>>{{0, 3, 1}}));
    EXPECT_EQ(wall.uv2[2], (Vec2{1, 1}));
    EXPECT_EQ(wall.custom[0], (Vec4{7, 8, 9, 250}));
    EXPECT_EQ(wall.colors[0], (Color{1, 0, 0, 1}));
    EXPECT_FLOAT_EQ(wall.colors[3].g, 0.2f);
    const Material& material = *wall.material;
    EXPECT_EQ(material.name, "Wall.001");
    EXPECT_EQ(material.color, (Color{1, 0.5f, 0.25f, 1}));
    EXPECT_EQ(material.way, Material::CUT);
    EXPECT_TRUE(material.both_sides && material.vertex_colors);
    EXPECT_EQ((std::vector<float>{material.rough, material.coat, material.glow_energy, material.glow.b}), (std::vector<float>{0.25f, 0.5f, 4, 1}));
}

// As models come in a page: each row is its way from the one before, in whole grains.
TEST(LoadModel, RowsMayBeStepsFromOneToTheNext) {
    ModelFile file = house();
    Json& wall = file.json["meshes"][0]["primitives"][0];
    // The bytes are stored column by column, first the low bytes of all four rows and then the
    // high ones. Even numbers are twice a step forward, odd ones go back: x is 0, 8, 0, 7, so 0,
    // +4, 0, -4 grains of 0.25, which adds up to 0, 1, 1, 0. The final 4 is a high byte: 4 * 256 /
    // 2 = 512 grains, or 128.
    wall["attributes"]["POSITION"] = file.add<uint8_t>({0, 8, 0, 7, 0, 0, 0, 0, 7, 8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4}, 5123, "VEC3", 4);
    file.json["accessors"].back()["extras"]["steps"] = 0.25;
    // 6, 3, 2 mean +3, -2, +1 and so the corners 3, 1, 2, which the turning round makes 3, 2, 1.
    wall["indices"] = file.add<uint8_t>({6, 3, 2, 0, 0, 0}, 5123, "SCALAR", 3);
    file.json["accessors"].back()["extras"]["steps"] = 1;
    const auto model = load_model(file.save("steps.glb"));
    ASSERT_TRUE(model);
    const Surface& surface = model->all<Visual>()[0]->mesh->surfaces()[0];
    EXPECT_EQ(surface.points, (std::vector<Vec3>{{0, -1, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 128}}));
    EXPECT_EQ(surface.indices, (std::vector<uint32_t>{3, 2, 1}));
}

TEST(LoadModel, SteppedKeysHoldUntilTheNext) {
    ModelFile file = arm();
    for (const char* way : {"LINEAR", "STEP"}) {
        file.json["animations"][0]["samplers"][0]["interpolation"] = way;
        // Each way gets a file name of its own, since a second load from the same path would
        // return the model already kept.
        const auto model = load_model(file.save(std::string(way) + ".glb"));
        ASSERT_TRUE(model);
        const Track& turn = model->child<Skeleton>("Rig")->clips->at("wave")->tracks[0];
        // Shortly before the second key only STEP still shows the first value; LINEAR has almost
        // arrived.
        EXPECT_EQ(turn.at(1.9f) == turn.values[0], way == std::string("STEP")) << way;
        EXPECT_EQ(turn.at(2), turn.values[1]) << way;
    }
}

TEST(LoadModel, InstancesShareAllButTheirPose) {
    const std::string path = arm().save("arm.glb");
    // The second load is answered from the shelf, so what the two have in common and what they
    // don't shows how copies are made.
    const auto one = load_model(path), other = load_model(path);
    ASSERT_TRUE(one && other);
    auto* const rig = one->child<Skeleton>("Rig");
    auto* const other_rig = other->child<Skeleton>("Rig");
    ASSERT_TRUE(rig && other_rig);
    // Arm, Hand and Socket. The ring carries a mesh and hangs on a follower of the hand instead of
    // being a bone.
    ASSERT_EQ(rig->bones->size(), 3u);
    EXPECT_EQ((*rig->bones)[2].name, "Socket");
    EXPECT_EQ((*rig->bones)[2].parent, 1);

    auto* const sleeve = rig->child<Visual>("Sleeve");
    ASSERT_TRUE(sleeve);
    EXPECT_EQ(sleeve->position, Vec3());
    EXPECT_EQ(sleeve->skeleton.get(), rig);
    // Each copy's sleeve must follow the skeleton beside it, or moving one figure would bend the
    // other.
    EXPECT_EQ(other_rig->child<Visual>("Sleeve")->skeleton.get(), other_rig);
    EXPECT_EQ(sleeve->mesh, other_rig->child<Visual>("Sleeve")->mesh);
    EXPECT_EQ(rig->clips, other_rig->clips);
    EXPECT_EQ(rig->bones, other_rig->bones);
    // Joint 0 is the hand, which is bone 1, and joint 1 is the arm, bone 0.
    EXPECT_EQ(sleeve->mesh->skin->bones, (std::vector<int>{1, 0}));
    EXPECT_EQ(sleeve->mesh->skin->to_bone[0].origin, (Vec3{0, -1.5f, 0}));
    EXPECT_TRUE(rig->child<BoneFollower>("Hand")->child<Visual>("Ring"));

    const Clip& wave = *rig->clips->at("wave");
    EXPECT_EQ(wave.length, 2);
    EXPECT_EQ(wave.tracks[0].bone, "Hand");
    EXPECT_EQ(wave.tracks[0].values[1], (Vec4{0, 1, 0, 0}));
}

// Cut anywhere, or with any byte of its description changed, a model is refused or loads; it never brings the game down.
TEST(LoadModel, GarbledFilesDoNoHarm) {
    const std::string whole = arm().bytes();
    // Keeps the warnings about all these broken files out of the test's output.
    testing::internal::CaptureStderr();
    for (size_t length = 0; length < whole.size(); length += 29) {
        // One name serves for all lengths, because a failed file is not kept and the next load
        // reads it again.
        files::write(FOLDER + "/cut.glb", whole.substr(0, length));
        EXPECT_FALSE(load_model(FOLDER + "/cut.glb")) << length;
    }
    size_t refused = 0;
    // Starts at 20, behind the file's head and the head of the first chunk, so that the changes
    // fall on the contents.
    for (size_t at = 20; at < whole.size(); at += 9) {
        std::string garbled = whole;
        garbled[at] = "9-\"]0z"[at % 6];
        // A garbled file may well load and would then be kept, so each needs its own name.
        const std::string path = FOLDER + format("/garbled%zu.glb", at);
        files::write(path, garbled);
        refused += !load_model(path);
    }
    testing::internal::GetCapturedStderr();
    // Shows that a good part of the changes really hit something; the others are free to load.
    EXPECT_GT(refused, 40u);
}

TEST(Assets, ComeInTheBackground) {
    Stage stage;
    const std::string model = house().save("wanted.glb"), picture = FOLDER + "/wanted.png", none = FOLDER + "/none.glb";
    Image(8, 8, {1, 0, 0, 1}).save(picture);
    assets::want({model, picture, none});
    // Even if a thread has read the file by now, the main thread's part waits for a frame.
    EXPECT_FALSE(assets::loaded(model));
    // A file that failed counts as 1 as well, so the sum reaches 3 although one of them doesn't
    // exist.
    const auto all = [&] { return assets::progress(model) + assets::progress(picture) + assets::progress(none); };
    // Gives up after 1000 tries, so that a hanging load makes the test fail and not stand still.
    for (int tries = 0; tries < 1000 && all() < 3; ++tries) {
        stage.frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(all(), 3);
    EXPECT_TRUE(assets::loaded(model) && assets::loaded(picture));
    EXPECT_FALSE(assets::loaded(none));
    EXPECT_EQ(load_texture(picture), load_texture(picture));
}

TEST(Assets, APictureInUseIsReadAnew) {
    const std::string path = FOLDER + "/worn.png";
    Image(2, 2, {1, 0, 0, 1}).save(path);
    const auto worn = load_texture(path);
    // Another size as well as another colour, so the texture already held has to change both.
    Image(4, 4, {0, 1, 0, 1}).save(path);
    EXPECT_TRUE(assets::refresh(path));
    EXPECT_EQ(worn->size.x, 4);
    EXPECT_EQ(worn->read().at(0, 0), (Color{0, 1, 0, 1}));
    // There is no texture in use to renew, so the call does nothing and says so.
    EXPECT_FALSE(assets::refresh(FOLDER + "/never_loaded.png"));

    const std::string layers = FOLDER + "/layers/";
    const auto paint = [&](Color color) { for (int k = 0; k < 3; ++k) Image(4, 4, color).save(layers + std::to_string(k) + ".png"); };
    paint({1, 0, 0, 1});
    const auto many = load_texture(layers);
    paint({0, 0, 1, 1});
    EXPECT_TRUE(assets::refreshes(layers) && assets::refreshes(layers)) << "a layer a call";
    // Two of three layers are read, but the texture keeps its old look until all are there.
    EXPECT_EQ(many->read().at(0, 0), (Color{1, 0, 0, 1}));
    EXPECT_FALSE(assets::refreshes(layers));
    EXPECT_EQ(many->read().at(0, 0), (Color{0, 0, 1, 1}));
}

TEST(Assets, PicturesThatNobodyHoldsAreForgottenAndReadAgain) {
    const std::string path = FOLDER + "/held.png";
    Image(2, 2, {1, 0, 0, 1}).save(path);
    auto held = load_texture(path);
    // The folder is the beginning of this picture's path; the share in `held` is what keeps it
    // from being dropped.
    assets::forget_unseen(FOLDER);
    EXPECT_EQ(load_texture(path), held);
    held = nullptr;
    assets::forget_unseen(FOLDER);
    EXPECT_FALSE(assets::loaded(path));
    // The file must be readable a second time, after its Prepared entry has been used up.
    EXPECT_TRUE(load_texture(path));
}

TEST(Assets, ANewSceneWearsWhatAPackBrought) {
    // Writes a pack with a single picture: a first line with the length of the index, then the
    // index with path, offset and size, then the picture's bytes. Mounting another one replaces
    // the file of the same path.
    const auto mount = [](Color color) {
        const std::string file = Image(2, 2, color).file("x.png"), index = "[[\"data/test/worn.png\", 0, " + std::to_string(file.size()) + "]]";
        files::write(FOLDER + "/some.pack", "TOLVPACK " + std::to_string(index.size()) + "\n" + index + file);
        return files::mount(FOLDER + "/some.pack");
    };
    ModelFile file = house();
    file.json["images"] = {{{"uri", "data/test/worn.png"}}};
    file.json["textures"] = {{{"source", 0}}};
    file.json["materials"][0]["pbrMetallicRoughness"]["baseColorTexture"] = {{"index", 0}};
    const std::string path = file.save("dressed.glb");
    // Loads the model anew each time, so it shows what a newcomer to the scene would wear.
    const auto color = [&] { return load_model(path)->find<Visual>("Wall")->mesh->surfaces()[0].material->picture->read().at(0, 0); };

    ASSERT_TRUE(mount({1, 0, 0, 1}));
    {
        Stage stage;
        EXPECT_EQ(color(), (Color{1, 0, 0, 1}));
        ASSERT_TRUE(mount({0, 1, 0, 1}));
        EXPECT_EQ(color(), (Color{1, 0, 0, 1})) << "not in the middle of a scene";
    }
    // The Stage in the block above has ended, so this is another scene. The model file itself
    // hasn't changed; it has to be built again because a picture it wears has.
    Stage stage;
    EXPECT_EQ(color(), (Color{0, 1, 0, 1}));
}

TEST(Assets, WhatRunsAsideEndsWithItsOwner) {
    Stage stage;
    Node* const owner = stage.top()->add("owner");
    int kept = 0, lost = 0;
    // Atomic because the work runs on other threads; the other two counters change only between
    // frames.
    std::atomic<int> worked = 0;
    assets::aside([&] { ++worked; }, nullptr, [&] { ++kept; });
    assets::aside([&] { ++worked; }, owner, [&] { ++lost; });
    // Ends the owner before any frame has run, so its `then` cannot have been called yet.
    owner->retire();
    // Waits for both pieces of work, not just for the first `then`, or the second might still be
    // on its way when the counts are compared.
    for (int tries = 0; tries < 1000 && (kept == 0 || worked < 2); ++tries) {
        stage.frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // Further frames give a wrongly kept `then` the chance to show itself.
    stage.frame(1 / 60.0f, 3);
    EXPECT_EQ(kept, 1);
    EXPECT_EQ(lost, 0);
}

// Nodes, meshes and pictures may only end here, even when nobody but the work still had them.
TEST(Assets, WhatWorkHoldsEndsOnTheMainThread) {
    // Static, since a local class can't reach the ordinary variables of the function around it.
    static std::atomic<int> elsewhere = 0;
    struct Held {
        // Each object remembers the thread that made it, here the main one, and its destructor
        // compares.
        std::thread::id home = std::this_thread::get_id();
        ~Held() { elsewhere += std::this_thread::get_id() != home; }
    };
    Stage stage;
    // Which thread lets go last depends on timing, so one round would prove little.
    for (int k = 0; k < 5000; ++k) {
        bool done = false;
        // The work function has the only share, so the object ends with it.
        assets::aside([held = std::make_shared<Held>()] {}, nullptr, [&] { done = true; });
        while (!done) stage.frame();
    }
    EXPECT_EQ(elsewhere, 0);
}

TEST(TreeFile, SharesWhatComesFromModelFiles) {
    Stage stage;
    Node* const top = stage.top()->add("top");
    Visual* const wall = top->add(load_model(house().save("kept.glb")))->find<Visual>("Wall");
    wall->mesh->surfaces()[0].material->glow_energy = 9;                  // changed for everybody, after it was loaded
    ASSERT_TRUE(save_tree(*top, FOLDER + "/kept.tree"));
    // So small a file has no room for the meshes; they must be named by the model they come from.
    EXPECT_LT(files::read(FOLDER + "/kept.tree")->size(), 2500u);
    // Set back, so that the 9 expected below can only come from the saved tree.
    wall->mesh->surfaces()[0].material->glow_energy = 1;

    Node* const again = stage.top()->add("again");
    // Loading is spread over frames with 2 ms in each, so it needs the loop below to get done.
    const Task task = load_tree(FOLDER + "/kept.tree", again, [] { return 2; });
    for (int tries = 0; tries < 2000 && !task.done(); ++tries) {
        stage.frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(again->find<Visual>("Wall"));
    EXPECT_EQ(again->find<Visual>("Wall")->mesh, wall->mesh);
    // The material is shared, so reading the tree changes it for the first wall too.
    EXPECT_EQ(wall->mesh->surfaces()[0].material->glow_energy, 9);
}

/*
 * Writes models as binary glTF and checks the bytes by reading them back. One test goes from the
 * file's frame into its JSON, and from there through accessor and buffer view to the raw numbers,
 * so it also covers what the writer changes on the way. The other holds a mesh and a surface by
 * reference while many more are added.
 */
#include "studio/gltf.h"

#include "platform/json.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

// Copied, not cast, since `at` need not be aligned in the string.
uint32_t number_at(const std::string& file, size_t at) {
    uint32_t n;
    std::memcpy(&n, file.data() + at, 4);
    return n;
}

// A .glb opens with 12 bytes of header; the first chunk has its length at 12, its type at 16 and
// its JSON from 20.
Json json_of(const std::string& file) { return Json::parse(file.substr(20, number_at(file, 12))); }

// One triangle that uses all that a model can carry, on a skin of two joints with a clip.
gltf::Model flag_on_a_pole() {
    gltf::Model model;
    gltf::Material& cloth = model.material("Cloth");
    cloth.shader = "facade", cloth.coat = 0.5f, cloth.glow = {1, 0, 1}, cloth.glow_energy = 3;
    cloth.picture.path = "assets/tex/cloth.jpg";

    gltf::Surface& flag = model.add("Flag").surface("Cloth");
    flag.points = {{0, 0, 0}, {2, 0, 0}, {0, 1, 0}};
    // Not of length 1; the file must hold {0, 0, 1}.
    flag.normals.assign(3, {0, 0, 5});
    flag.uv2.assign(3, {0.5f, 0.25f});
    flag.colors.assign(3, {1, 0.5f, 0});
    flag.looks.assign(3, {7, 8, 9, 10});
    flag.bones.assign(3, {1, 0, 9, 9});
    // The sum is 4, so the file must hold 0.25 and 0.75.
    flag.weights.assign(3, {1, 3, 0, 0});
    flag.indices = {0, 1, 2}, flag.coarser = {{0, 2, 1}};

    // add() has made node 0, so Pole is 1 and Top is 2; the parent and the joints below count on
    // that.
    model.nodes.push_back({.name = "Pole", .position = {0, 2, 0}});
    model.nodes.push_back({.name = "Top", .parent = 1, .position = {0, 3, 0}});
    model.nodes[0].skin = 0;
    model.skins.push_back({.joints = {1, 2}});
    model.clips.push_back({"wave", "", 1, true, {{Track::ROTATION, "Top", {0, 1}, {{0, 0, 0, 1}, {0, 1, 0, 1}}}}});
    return model;
}

}  // namespace

TEST(Gltf, FileHoldsWhatTheModelHas) {
    const std::string file = flag_on_a_pole().bytes();
    ASSERT_EQ(file.substr(0, 4), "glTF");
    EXPECT_EQ(number_at(file, 8), file.size());
    // 28 is the header and the heads of both chunks, 12 + 8 + 8.
    const size_t data = 28 + number_at(file, 12);
    EXPECT_EQ(number_at(file, data - 8), file.size() - data);

    const Json json = json_of(file);
    const Json& material = json["materials"][0];
    EXPECT_EQ(material["extras"]["shader"], "facade");
    EXPECT_EQ(material["extensions"]["KHR_materials_emissive_strength"]["emissiveStrength"], 3);
    EXPECT_EQ(json["images"][0]["uri"], "assets/tex/cloth.jpg");
    EXPECT_EQ(json["animations"][0]["channels"][0]["target"]["node"], 2);

    const Json& surface = json["meshes"][0]["primitives"][0];
    EXPECT_EQ(surface["extras"]["coarser"].size(), 1u);
    const auto bytes_of = [&](const char* attribute) {
        const Json& accessor = json["accessors"][surface["attributes"][attribute].get<int>()];
        return file.data() + data + json["bufferViews"][accessor["bufferView"].get<int>()]["byteOffset"].get<size_t>();
    };
    // 0.5 * 255 is 127.5 and must come out as 128.
    const uint8_t look[] = {7, 8, 9, 10}, color[] = {255, 128, 0, 255};
    EXPECT_EQ(std::memcmp(bytes_of("_LOOK"), look, 4), 0);
    EXPECT_EQ(std::memcmp(bytes_of("COLOR_0"), color, 4), 0);
    const float normal[] = {0, 0, 1}, weights[] = {0.25f, 0.75f, 0, 0};
    EXPECT_EQ(std::memcmp(bytes_of("NORMAL"), normal, 12), 0);
    EXPECT_EQ(std::memcmp(bytes_of("WEIGHTS_0"), weights, 16), 0);

    const Json& inverse = json["accessors"][json["skins"][0]["inverseBindMatrices"].get<int>()];
    const size_t matrices = json["bufferViews"][inverse["bufferView"].get<int>()]["byteOffset"].get<size_t>();
    float height;
    // 64 bytes skip the Pole's matrix; matrices lie by columns, so number 13 is the shift along y.
    // The joint stands at 2 + 3 = 5, its inverse at -5.
    std::memcpy(&height, file.data() + data + matrices + 64 + 13 * 4, 4);
    EXPECT_FLOAT_EQ(height, -5) << "the top joint stands 5 m up";
}

TEST(Gltf, ReferencesOutliveWhatIsAddedLater) {
    gltf::Model model;
    gltf::Mesh& first = model.add("first");
    gltf::Surface& surface = first.surface("a");
    for (int i = 0; i < 100; ++i) model.add("more"), first.surface("material " + std::to_string(i));
    surface.points = {{1, 2, 3}};
    EXPECT_EQ(model.meshes[0].surface("a").points.size(), 1u);
}

#include "studio/people/figure.h"
#include "studio/people/person.h"
#include "studio/people/rig.h"
#include "studio/studio.h"

// The plain body that casts everybody's shadow: thirteen limbs as sleeves with four sides, each on one bone. Nobody can tell
// it from his own, and a crowd costs a fifth.
namespace {

// Half as wide and deep, in m, at its upper and lower end. They stay inside the flesh, or the body would darken itself.
struct Sleeve { const char *from, *to; Vec2 upper, lower; };
constexpr Sleeve TRUNK[] = {
    {"Hips", "Spine1", {0.130f, 0.085f}, {0.115f, 0.080f}},
    {"Spine1", "Neck", {0.115f, 0.080f}, {0.140f, 0.075f}},
    {"Neck", "HeadTop_End", {0.050f, 0.055f}, {0.065f, 0.080f}},
};
constexpr Sleeve LIMBS[] = {
    {"Arm", "ForeArm", {0.042f, 0.042f}, {0.034f, 0.034f}}, {"ForeArm", "Hand", {0.034f, 0.034f}, {0.024f, 0.024f}},
    {"UpLeg", "Leg", {0.070f, 0.070f}, {0.046f, 0.046f}},   {"Leg", "Foot", {0.046f, 0.050f}, {0.032f, 0.036f}},
    {"Foot", "ToeBase", {0.034f, 0.030f}, {0.036f, 0.018f}},
};

void add_sleeve(gltf::Surface& to, const std::string& upper, const std::string& lower, const Sleeve& s) {
    const int bone = rig_bone(upper);
    const Vec3 from = sculpting_pose().at[size_t(bone)], end = sculpting_pose().at[size_t(rig_bone(lower))], along = unit(end - from);
    const Vec3 across = unit(cross(along, std::abs(along.z) > 0.8f ? UP : Vec3{0, 0, 1})), front = cross(across, along);
    const auto first = uint32_t(to.points.size());
    for (const auto& [at, half] : {std::pair{from, s.upper}, {end, s.lower}})
        for (const Vec2 corner : {Vec2{1, 1}, {-1, 1}, {-1, -1}, {1, -1}}) {
            const Vec3 out = across * (corner.x * half.x) + front * (corner.y * half.y);
            to.points.push_back(at + out);
            to.normals.push_back(unit(out));
            to.bones.push_back({uint16_t(bone), 0, 0, 0});
            to.weights.push_back({1, 0, 0, 0});
        }
    for (uint32_t k = 0; k < 4; ++k) {
        const uint32_t next = (k + 1) % 4;
        for (const uint32_t i : {k, next, next + 4, k, next + 4, k + 4}) to.indices.push_back(first + i);
    }
}

gltf::Model shade() {
    gltf::Model model;
    const int skin = add_rig(model);
    model.material("Shade").both_sides = true;
    model.meshes.push_back({.name = "Shade"});
    gltf::Surface& sleeves = model.meshes.back().surface("Shade");
    for (const Sleeve& s : TRUNK) add_sleeve(sleeves, s.from, s.to, s);
    for (const std::string side : {"Left", "Right"})
        for (const Sleeve& s : LIMBS) add_sleeve(sleeves, side + s.from, side + s.to, s);
    model.nodes.push_back({.name = "Shade", .parent = 1, .mesh = 0, .skin = skin});
    return model;
}

}  // namespace

void shade_recipes(OrderBook& book) {
    book.add({"people/shade", {}, [](Shelf& shelf) { shelf.put("assets/models/shade.glb", shade().bytes()); }});
}

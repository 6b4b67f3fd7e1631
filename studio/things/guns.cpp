#include "studio/crafts.h"
#include "studio/studio.h"
#include "studio/things/forge.h"
#include "studio/things/things.h"

// Guns, each with its bore along +z and its grip at the origin. Butts and fore-ends lie where the shooters' hands and
// shoulders look for them.

namespace {

constexpr Color STEEL{0.42f, 0.43f, 0.47f, 1}, DARK{0.20f, 0.20f, 0.22f, 1}, BLACK{0.10f, 0.10f, 0.11f, 1}, RUBBER{0.15f, 0.15f, 0.16f, 1},
    BRASS{0.85f, 0.65f, 0.30f, 1}, WOOD{0.47f, 0.30f, 0.20f, 1};

const Quat TO_THE_RIGHT{0, 1, 0, 0};             // shells leave along the node's x: to the gun's right

class Gun {
public:
    Gun(gltf::Model& model, const std::string& name) : _model(model), _name(name) {
        model.nodes.push_back({.name = name});
        node = int(model.nodes.size()) - 1;
    }
    void part(const std::string& name, const std::string& material, const Forge& forge) {
        forge.into(_model.add(_name + name, {}, node).surface(material));
    }
    void point(const char* name, Vec3 at, Quat turn = {}) {
        _model.nodes.push_back({.name = name, .parent = node, .position = at, .rotation = turn});
    }
    int node;

private:
    gltf::Model& _model;
    std::string _name;
};

void metal(gltf::Model& model, const char* name, float rough, float metallic) {
    gltf::Material& material = model.material(name);
    material.rough = rough, material.metal = metallic;
    material.picture.bytes = gun_metal(128);
}

void pistol(gltf::Model& model) {
    Gun gun(model, "TB_Pistol");
    Forge slide;
    slide.plate({{-0.062f, 0.022f}, {0.123f, 0.022f}, {0.125f, 0.027f}, {0.125f, 0.046f}, {0.120f, 0.052f}, {-0.058f, 0.052f}, {-0.064f, 0.046f}}, 0.0125f, STEEL, 0.0022f);
    for (int i = 0; i < 6; ++i) slide.block({-0.0135f, 0.026f, -0.056f + i * 0.0045f}, {0.0135f, 0.049f, -0.0540f + i * 0.0045f}, STEEL * 0.75f, 0.0004f);
    slide.block({-0.0132f, 0.036f, 0.020f}, {-0.004f, 0.0525f, 0.052f}, DARK * 0.6f, 0.0006f);    // port
    slide.rod({0, 0.035f, 0}, {{0.1235f, 0.0f}, {0.1235f, 0.0048f}, {0.1262f, 0.0072f}, {0.1262f, 0.0f}}, BLACK, 14);
    slide.block({-0.0045f, 0.052f, -0.058f}, {0.0045f, 0.0575f, -0.050f}, BLACK, 0.0008f).block({-0.0018f, 0.052f, 0.108f}, {0.0018f, 0.0575f, 0.116f}, BLACK, 0.0006f);
    slide.plate({{-0.066f, 0.030f}, {-0.060f, 0.030f}, {-0.062f, 0.050f}, {-0.071f, 0.050f}}, 0.004f, DARK);    // hammer
    gun.part("_TopBody", "TopBody", slide);

    Forge frame;
    frame.plate({{-0.056f, 0.006f}, {-0.010f, 0.004f}, {0.050f, 0.008f}, {0.112f, 0.010f}, {0.114f, 0.022f}, {-0.062f, 0.022f}, {-0.066f, 0.014f}}, 0.0115f, DARK, 0.0018f);
    frame.plate({{0.006f, 0.006f}, {0.012f, -0.021f}, {0.042f, -0.022f}, {0.050f, 0.008f}, {0.045f, 0.008f}, {0.038f, -0.017f}, {0.016f, -0.016f}, {0.011f, 0.006f}}, 0.0050f, DARK, 0.0010f);
    frame.plate({{0.020f, 0.006f}, {0.024f, -0.006f}, {0.021f, -0.013f}, {0.025f, -0.013f}, {0.029f, -0.004f}, {0.028f, 0.006f}}, 0.0035f, STEEL, 0.0008f);
    frame.plate({{-0.050f, 0.012f}, {-0.002f, 0.010f}, {0.002f, -0.020f}, {-0.010f, -0.090f}, {-0.016f, -0.095f}, {-0.054f, -0.095f}, {-0.052f, -0.050f}, {-0.046f, -0.012f}}, 0.0125f, DARK, 0.0030f);
    gun.part("_steel_Body", "steel_Body", frame);
    Forge grips;
    for (const float side : {-1.0f, 1.0f})
        grips.plate({{-0.042f, -0.004f}, {-0.008f, -0.004f}, {-0.005f, -0.022f}, {-0.015f, -0.086f}, {-0.049f, -0.086f}, {-0.047f, -0.045f}}, 0.0018f, RUBBER, 0.0012f, side * 0.0137f);
    gun.part("_Thing", "Thing", grips);
    Forge magazine;
    magazine.block({-0.0095f, -0.099f, -0.052f}, {0.0095f, -0.020f, -0.018f}, STEEL * 0.8f).block({-0.0115f, -0.1015f, -0.056f}, {0.0115f, -0.095f, -0.013f}, DARK, 0.0015f);
    gun.part("_Mag", "gunmetal", magazine);
    gun.point("Muzzle_0", {0, 0.035f, 0.126f});
    gun.point("Eject_0", {-0.012f, 0.046f, 0.036f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.055f, -0.054f});
    gun.point("Mag_0", {0, -0.060f, -0.034f});
}

void rifle(gltf::Model& model) {
    Gun gun(model, "TB_Rifle");
    Forge body;
    body.plate({{-0.095f, 0.058f}, {0.050f, 0.052f}, {0.140f, 0.060f}, {0.150f, 0.078f}, {0.150f, 0.112f}, {0.142f, 0.120f}, {-0.085f, 0.120f}, {-0.100f, 0.108f}}, 0.0165f, DARK, 0.0025f);
    body.block({-0.0175f, 0.088f, 0.020f}, {-0.010f, 0.108f, 0.078f}, BLACK, 0.0008f);                                       // port
    body.plate({{-0.060f, 0.120f}, {0.110f, 0.120f}, {0.100f, 0.128f}, {-0.050f, 0.128f}}, 0.007f, BLACK, 0.0012f);
    body.plate({{-0.052f, 0.126f}, {-0.030f, 0.126f}, {-0.033f, 0.141f}, {-0.049f, 0.141f}}, 0.009f, BLACK, 0.0015f);        // rear sight
    body.plate({{0.012f, 0.054f}, {0.018f, 0.026f}, {0.060f, 0.025f}, {0.070f, 0.055f}, {0.065f, 0.055f}, {0.056f, 0.030f}, {0.022f, 0.031f}, {0.017f, 0.054f}}, 0.005f, DARK, 0.0010f);
    body.plate({{0.030f, 0.054f}, {0.035f, 0.040f}, {0.032f, 0.033f}, {0.037f, 0.033f}, {0.041f, 0.043f}, {0.040f, 0.054f}}, 0.0035f, STEEL, 0.0008f);
    body.rod({0, 0.100f, 0}, {{0.150f, 0}, {0.150f, 0.0105f}, {0.372f, 0.0105f}, {0.376f, 0.0085f}, {0.520f, 0.0078f}, {0.522f, 0.0108f}, {0.566f, 0.0108f}, {0.570f, 0.0090f}, {0.570f, 0.0045f}, {0.560f, 0}}, STEEL, 16);
    body.plate({{0.452f, 0.104f}, {0.476f, 0.104f}, {0.470f, 0.140f}, {0.462f, 0.140f}}, 0.0035f, BLACK, 0.0008f);            // front sight
    body.rod({0, 0.121f, 0}, {{0.150f, 0.0055f}, {0.395f, 0.0055f}, {0.398f, 0}}, STEEL, 10);                                 // gas tube
    gun.part("_gunmetal", "gunmetal", body);

    Forge furniture;
    furniture.plate({{0.150f, 0.084f}, {0.345f, 0.086f}, {0.352f, 0.094f}, {0.352f, 0.112f}, {0.345f, 0.118f}, {0.150f, 0.120f}}, 0.0225f, WOOD, 0.0075f);
    furniture.plate({{-0.095f, 0.062f}, {-0.090f, 0.112f}, {-0.150f, 0.108f}, {-0.270f, 0.096f}, {-0.276f, 0.090f}, {-0.276f, -0.030f}, {-0.268f, -0.036f}, {-0.200f, 0.012f}, {-0.140f, 0.046f}}, 0.0170f, WOOD, 0.0065f);
    furniture.plate({{-0.036f, 0.056f}, {0.006f, 0.054f}, {0.010f, 0.030f}, {-0.002f, -0.040f}, {-0.010f, -0.064f}, {-0.044f, -0.062f}, {-0.040f, -0.020f}}, 0.0145f, WOOD * 0.8f, 0.0050f);
    gun.part("_Wood", "Wood", furniture);
    Forge butt;
    butt.block({-0.0165f, -0.032f, -0.282f}, {0.0165f, 0.093f, -0.275f}, RUBBER, 0.002f);
    gun.part("_Butt", "Rubber", butt);
    Forge magazine;
    magazine.plate({{0.078f, 0.062f}, {0.128f, 0.062f}, {0.136f, 0.010f}, {0.156f, -0.050f}, {0.168f, -0.074f}, {0.122f, -0.094f}, {0.104f, -0.046f}, {0.088f, 0.004f}}, 0.0115f, DARK * 1.2f, 0.0025f);
    gun.part("_Mag", "gunmetal", magazine);
    gun.point("Muzzle_0", {0, 0.100f, 0.570f});
    gun.point("Eject_0", {-0.017f, 0.100f, 0.050f}, TO_THE_RIGHT);
    gun.point("Sight_0", {0, 0.135f, -0.040f});
    gun.point("Stock_Butt_0", {0, 0.037f, -0.276f});
    gun.point("Mag_0", {0, 0.020f, 0.105f});
    gun.point("Fore_L_0", {0.007f, 0.084f, 0.250f});
}

}  // namespace

gltf::Model guns() {
    gltf::Model model;
    for (const char* name : {"TopBody", "steel_Body", "gunmetal"}) metal(model, name, 0.42f, 0.55f);
    metal(model, "Thing", 0.85f, 0);
    metal(model, "Rubber", 0.9f, 0);
    metal(model, "Wood", 0.5f, 0);
    pistol(model), rifle(model);
    return model;
}

void gun_recipes(OrderBook& book) {
    book.add({"things/tb_guns", {}, [](Shelf& shelf) { shelf.put("assets/models/tb_guns.glb", guns().bytes()); }});
}

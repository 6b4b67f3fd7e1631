#pragma once
#include "studio/things/forge.h"

// What all guns share: their colours, and a node to which parts and hold points are added.

inline constexpr Color STEEL{0.42f, 0.43f, 0.47f, 1}, DARK{0.20f, 0.20f, 0.22f, 1}, BLACK{0.10f, 0.10f, 0.11f, 1},
    RUBBER{0.15f, 0.15f, 0.16f, 1}, BRASS{0.85f, 0.65f, 0.30f, 1}, WOOD{0.47f, 0.30f, 0.20f, 1};

inline const Quat TO_THE_RIGHT{0, 1, 0, 0};      // shells leave along the node's x: to the gun's right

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

inline void metal(gltf::Model& model, const char* name, float rough, float metallic) {
    gltf::Material& material = model.material(name);
    material.rough = rough, material.metal = metallic;
    material.picture.bytes = gun_metal(128);
}

#include "studio/people/rules.h"

#include "studio/people/rig.h"
#include "studio/studio.h"

#include <algorithm>

// What every body must keep, whoever it is.

namespace {

// Which words the names of a body's meshes must hold, so that the game can dye them.
struct Dress { const char* kind; std::vector<const char*> words; };
const Dress DRESSES[] = {
    {"tb_tourist", {"Shirt", "Shorts", "Shoe", "_Hair"}},        {"tb_tourist_w", {"Suit", "Pants", "Heels", "_Hair"}},
    {"tb_beach_w", {"Shirt", "Pants", "Sneakers", "_Hair"}},     {"tb_business", {"Coat", "Jacket", "Pants", "Shirt", "Shoe", "_Hair"}},
    {"tb_boss", {"Coat", "Jacket", "Pants", "Shirt", "Shoe", "_Hair", "Hat", "Cigar"}}, {"tb_biz_w", {"Suit", "Pants", "Shirt", "Heels", "_Hair"}},
    {"tb_brute", {"Bottoms"}},                                   {"tb_gang", {"Hoody", "Pants", "Sneakers", "_Hair"}},
    {"tb_hoody", {"Hoody", "Pants", "Sneakers", "_Hair"}},       {"tb_street", {"Shirt", "Pants", "Sneakers", "_Hair"}},
    {"tb_tolv", {"Shirt", "Vest", "Mask"}},                      {"tb_dre", {"Headphones"}},
};

// One of these in a mesh's name, and the game dyes it. Two would fight over it.
constexpr const char* DYED_BY[] = {"Shirt", "Hoody", "Suit", "Jacket", "Vest", "Coat", "Pants", "Bottoms", "Shorts", "Sneakers", "Shoe", "Heels", "Boots"};

// Materials that the game knows by name and gives their shine.
const Dress MATERIALS[] = {
    {"tb_nico", {"nico_SkinHead", "nico_Shirt", "nico_Pants", "nico_Hair", "nico_M_Eyes", "nico_Lens", "nico_GoldM", "nico_AviGold"}},
    {"tb_roxy", {"roxy_SkinHead", "roxy_Top", "roxy_Jeans", "roxy_Coif", "roxy_Hair", "roxy_M_Eyes", "roxy_GoldM"}},
    {"tb_deacon", {"deacon_SkinHead", "deacon_Jacket", "deacon_Pants", "deacon_Shirt", "deacon_Hair", "deacon_Mustache", "deacon_M_Eyes",
        "deacon_Lens", "deacon_AviGold"}},
};

// The game puts its own colour over a material's. What shall be seen of it must lie in the picture; only hair may have a
// colour that gives way when the game dyes it, and only hair is see-through.
void check_materials(const std::string& kind, const gltf::Model& model) {
    for (const gltf::Material& material : model.materials) {
        const char* const name = material.name.c_str();
        must(material.color == Color() || material.name.ends_with("_Hair"), "%s: %s has a colour that the game will not show", kind.c_str(), name);
        must(material.way != gltf::Material::BLEND || material.name.ends_with("Hair"), "%s: %s is see-through", kind.c_str(), name);
    }
    for (const Dress& row : MATERIALS)
        for (const char* name : row.words)
            must(kind != row.kind || std::any_of(model.materials.begin(), model.materials.end(), [&](const gltf::Material& m) { return m.name == name; }),
                "%s has no material %s", kind.c_str(), name);
}

}  // namespace

void check_body(const std::string& kind, const gltf::Model& model) {
    const int skeleton = model.node("Skeleton");
    must(skeleton >= 0 && !model.skins.empty() && model.skins[0].joints.size() == BONES, "%s has no whole skeleton", kind.c_str());
    float top = 0, low = 1;
    for (const gltf::Node& node : model.nodes) {
        if (node.mesh < 0) continue;
        must(node.parent == skeleton && node.skin == 0, "%s: %s doesn't hang on the skeleton", kind.c_str(), node.name.c_str());
        const auto words = std::count_if(std::begin(DYED_BY), std::end(DYED_BY), [&](const char* word) { return node.name.find(word) != std::string::npos; });
        const bool bare = node.name.ends_with("_Skin") || node.name.ends_with("_Eyes") || node.name.ends_with("_Hair");
        must(words < (bare ? 1 : 2), "%s: %s would be dyed as something else", kind.c_str(), node.name.c_str());
        const Box box = model.meshes[node.mesh].box();
        must(!node.name.ends_with("_Eyes") || box.low.z > 0.04f, "%s looks backwards", kind.c_str());
        const bool hat = node.name == "Hat" || node.name == "Cap" || node.name == "Helmet";
        if (!hat) top = std::max(top, box.low.y + box.size.y);
        low = std::min(low, box.low.y);
    }
    check_materials(kind, model);
    must(top > 1.70f && top < 1.90f, "%s is %.3f m tall; 1.80 and the hair are right", kind.c_str(), top);
    must(low > -0.012f && low < 0.012f, "%s stands %.0f mm off the ground", kind.c_str(), low * 1000);
    for (const Dress& dress : DRESSES) {
        if (kind != dress.kind) continue;
        for (const char* word : dress.words)
            must(std::any_of(model.nodes.begin(), model.nodes.end(), [&](const gltf::Node& node) {
                return node.mesh >= 0 && (word[0] == '_' ? node.name.ends_with(word) : node.name.find(word) != std::string::npos);
            }), "%s has no mesh called %s", kind.c_str(), word);
    }
}

#include "studio/city/contract.h"
#include "studio/city/kit.h"
#include "studio/studio.h"

#include <gtest/gtest.h>

namespace {

gltf::Model street_kit() {
    gltf::Model kit;
    for (const auto add : {street_pieces, shop_pieces, beach_pieces, palm_pieces, yacht_pieces}) add(kit);
    return kit;
}

gltf::Node& node(gltf::Model& kit, const char* name) { return kit.nodes[size_t(kit.node(name))]; }
gltf::Mesh& mesh(gltf::Model& kit, const char* name) { return kit.meshes[size_t(node(kit, name).mesh)]; }

void move_points(gltf::Mesh& mesh, Vec3 low, Vec3 high, Vec3 by) {       // those between two corners
    for (gltf::Surface& s : mesh.surfaces)
        for (Vec3& p : s.points)
            if (p.x >= low.x && p.y >= low.y && p.z >= low.z && p.x <= high.x && p.y <= high.y && p.z <= high.z) p += by;
}

std::vector<std::string> broken_in(gltf::Model& kit) {
    const std::string file = file_of(kit);
    return broken_by([&] {
        const Pieces pieces = pieces_of(file, "kit");
        keep_street_kit(pieces), measure_street_kit(pieces);
    });
}

}  // namespace

// One slip each, as they happen, and the line by which one finds it.
TEST(Contract, NamesWhatIsWrongWithAPiece) {
    const struct { const char* slip; void (*make)(gltf::Model& kit); const char* says; } SLIPS[] = {
        {"nothing",                 [](gltf::Model&) {}, ""},
        {"a name",                  [](gltf::Model& kit) { node(kit, "BusStop").name = "Busstop"; }, "The street kit lacks BusStop"},
        {"a piece too high",        [](gltf::Model& kit) { move_points(mesh(kit, "Hydrant"), {-1, 0.7f, -1}, {1, 1, 1}, {0, 0.3f, 0}); }, "Hydrant reaches from"},
        {"a piece too small",       [](gltf::Model& kit) { move_points(mesh(kit, "Planter"), {-1, 0, -1}, {1, 1, 1}, {0, -0.1f, 0}); }, "Planter reaches from"},
        {"a node moved",            [](gltf::Model& kit) { node(kit, "Kiosk1").position = {0, 0, 1}; }, "Kiosk1 is moved or turned"},
        {"a lens by another name",  [](gltf::Model& kit) { kit.material("LampHead").name = "Head", mesh(kit, "StreetLamp").surface("LampHead").material = "Head"; },
                                    "StreetLamp has no material named LampHead"},
        {"an advert slab moved",    [](gltf::Model& kit) { move_points(mesh(kit, "BusStop"), {1.84f, 0.39f, -0.5f}, {1.96f, 2.01f, 0.5f}, {-0.05f, 0, 0}); }, "BusStop has its advert slab's inner face at 1.792"},
        {"a pane's frame closer",   [](gltf::Model& kit) { move_points(mesh(kit, "Storefront"), {-1.76f, 0, -1}, {-1.74f, 4, 1}, {0.2f, 0, 0}); }, "Storefront closes the pane's left side"},
        {"a thick pole",            [](gltf::Model& kit) { for (gltf::Surface& s : mesh(kit, "BeachUmbrella0").surfaces) for (Vec3& p : s.points) if (length(Vec2{p.x, p.z}) < 0.1f) p.x *= 4; },
                                    "BeachUmbrella0: the pole reaches 0.10 m"},
        {"a fence of another size", [](gltf::Model& kit) { node(kit, "Glass").name = "GlassFence"; }, "GlassFence is 2.46 m long"},
        {"a glass turned over",     [](gltf::Model& kit) { for (gltf::Surface& s : mesh(kit, "StreetLamp").surfaces) for (size_t i = 0; i < s.indices.size(); i += 3) std::swap(s.indices[i], s.indices[i + 1]); },
                                    "StreetLamp has its glass over the street at"},
    };
    for (const auto& slip : SLIPS) {
        gltf::Model kit = street_kit();
        slip.make(kit);
        const std::vector<std::string> lines = broken_in(kit);
        if (!*slip.says) EXPECT_TRUE(lines.empty()) << lines[0];
        else EXPECT_TRUE(std::any_of(lines.begin(), lines.end(), [&](const std::string& l) { return l.find(slip.says) != l.npos; })) << slip.slip << ": " << (lines.empty() ? "nobody says a word" : lines[0]);
    }
}

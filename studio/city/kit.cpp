#include "studio/city/kit.h"

#include "studio/city/recipes.h"

// The shared kit: one file, one node a piece. contract.cpp holds it to the sizes that the game takes for granted.

constexpr size_t MOST_TRIANGLES = 700;               // a piece

void kit_recipes(OrderBook& book) {
    const std::vector<std::string> from = {"studio/city/shaper.cpp", "studio/city/plants.cpp", "studio/city/netting.cpp", "studio/city/kit_street.cpp", "studio/city/kit_apron.cpp",
                                           "studio/city/kit_beach.cpp", "studio/city/kit_plants.cpp", "studio/city/kit_yacht.cpp"};
    book.add({"city/kit", from, [](Shelf& shelf) {
        gltf::Model kit;
        for (const auto add : {street_pieces, shop_pieces, apron_pieces, beach_pieces, palm_pieces, yacht_pieces}) add(kit);
        shelf.put("assets/models/kit.glb", file_of(kit));
        for (const gltf::Mesh& mesh : kit.meshes) must(mesh.triangles() <= MOST_TRIANGLES, "%s has %zu triangles", mesh.name.c_str(), mesh.triangles());
    }});
}

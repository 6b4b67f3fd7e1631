/*
 * Registers one recipe for each family that has a built lot, and makes that family's file when the
 * recipe is run. all_of goes through the whole plan, builds the near and the far mesh of each
 * matching lot into one model and has both checked before the model is packed.
 */
#include "studio/city/mason.h"
#include "studio/city/recipes.h"

#include "platform/print.h"

#include <set>

// All houses of a family go into one file, each as two nodes: "motel@12" and, for the distance, "motel@12.far".

namespace {

constexpr size_t MOST_NEAR = 6000, MOST_FAR = 360;   // triangles

// `beside`: m that awnings and ledges may reach over the side of the lot.
void check(const Lot& lot, const gltf::Mesh& mesh, size_t most, float beside) {
    const Box box = mesh.box();
    const Vec3 high = box.low + box.size;
    const std::string name = mesh.name;
    must(mesh.triangles() <= most, "%s has %zu triangles", name.c_str(), mesh.triangles());
    must(std::abs(box.low.y) < 0.3f, "%s stands %.2f m above the ground", name.c_str(), box.low.y);
    // Roof structures may rise far above the planned height, but little may be lacking: a lot of
    // 10 m allows more than 8.8 and less than 27 m.
    must(high.y > lot.height - 1.2f && high.y < lot.height + 17, "%s is %.1f m high, not %.1f", name.c_str(), high.y, lot.height);
    // Both sides and the back are limited; the front, +z, is not, since nothing here tests high.z.
    must(box.low.x > -lot.width / 2 - beside && high.x < lot.width / 2 + beside && box.low.z > -lot.depth / 2 - beside,
         "%s leans over its neighbours: %.1f to %.1f m across", name.c_str(), box.low.x, high.x);
}

std::string all_of(const std::string& family) {
    gltf::Model model;
    for (const Lot& lot : plan().lots) {
        if (lot.family != family || !lot.built()) continue;
        // Each version fills notes of its own, and both are dropped.
        HouseNotes notes, again;
        Mason near(model, lot.model(), lot, notes), far(model, lot.model() + ".far", lot, again);
        builder_of(family)(near, false), builder_of(family)(far, true);
        check(lot, near.mesh, MOST_NEAR, 1.3f), check(lot, far.mesh, MOST_FAR, 0.9f);
    }
    return file_of(model);
}

}  // namespace

void house_recipes(OrderBook& book) {
    std::set<std::string> families;
    for (const Lot& lot : plan().lots)
        if (lot.built()) families.insert(lot.family);
    // The set names a family once however many lots it has, and in sorted order. The recipe copies
    // the name, because the set is gone when it runs.
    for (const std::string& family : families)
        book.add({"city/house/" + family, HOUSE_SOURCES,
                  [family](Shelf& shelf) { shelf.put("assets/models/houses/" + family + ".glb", all_of(family)); }});
}

/*
 * Tests the contract's rules by breaking sound data on purpose. Both tests walk a table of slips:
 * a name, a function that does one piece of damage, and words that have to turn up in what the
 * rules then report. The damage is done to a fresh kit or a fresh copy of the city, the rules run
 * inside broken_by, and expect_named searches the lines it returns. The first slip of both tables
 * changes nothing and demands silence, which shows that the other complaints come from the damage.
 */
#include "studio/city/contract.h"
#include "studio/city/kit.h"
#include "studio/studio.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

// Built anew for each slip, since the slips change the kit in place.
gltf::Model street_kit() {
    gltf::Model kit;
    for (const auto add : {street_pieces, shop_pieces, apron_pieces, beach_pieces, palm_pieces, yacht_pieces}) add(kit);
    return kit;
}

gltf::Node& node(gltf::Model& kit, const char* name) { return kit.nodes[size_t(kit.node(name))]; }
// Goes by the node's name and follows its index, so the mesh's own name plays no part.
gltf::Mesh& mesh(gltf::Model& kit, const char* name) { return kit.meshes[size_t(node(kit, name).mesh)]; }

// The bounds are inclusive and compared with the point before it moves. Every surface of the mesh
// is searched, so choose a box that holds nothing but the part meant.
void move_points(gltf::Mesh& mesh, Vec3 low, Vec3 high, Vec3 by) {       // those between two corners
    for (gltf::Surface& s : mesh.surfaces)
        for (Vec3& p : s.points)
            if (p.x >= low.x && p.y >= low.y && p.z >= low.z && p.x <= high.x && p.y <= high.y && p.z <= high.z) p += by;
}

// Writes the kit out and reads it back, so the rules see what a file holds and not the model in
// memory. Reading happens inside broken_by too, so that a file that can't be read is reported
// along with the rest.
std::vector<std::string> broken_in(gltf::Model& kit) {
    const std::string file = file_of(kit);
    return broken_by([&] {
        const Pieces pieces = pieces_of(file, "kit");
        keep_street_kit(pieces), measure_street_kit(pieces);
    });
}

// One slip each, as they happen, and the line by which one finds it.
void expect_named(const char* slip, const char* says, const std::vector<std::string>& lines) {
    // A part of a line is enough, and other lines may stand beside it, as one slip can break
    // several rules.
    const bool named = std::any_of(lines.begin(), lines.end(), [&](const std::string& l) { return l.find(says) != l.npos; });
    // Empty words turn the test round: then a single line is a failure. The message shows just the
    // first line, which need not be the one closest to the slip.
    EXPECT_TRUE(*says ? named : lines.empty()) << slip << ": " << (lines.empty() ? "nobody says a word" : lines[0]);
}

}  // namespace

TEST(Contract, NamesWhatIsWrongWithAPiece) {
    // Some of the expected words hold measured numbers and so depend on the kit's shape. The
    // advert slab is pushed by -0.05 and reported at 1.792, so its inner face stands at about
    // 1.842, just within the box that starts at 1.84; change the shelter and box and text have to
    // follow. The lambdas capture nothing, which lets them stand in the table as plain function
    // pointers. Swapping two corners of each triangle reverses the side it faces, which is how the
    // glass is turned over.
    const struct { const char* slip; void (*make)(gltf::Model& kit); const char* says; } SLIPS[] = {
        {"nothing",                 [](gltf::Model&) {}, ""},
        {"a name",                  [](gltf::Model& kit) { node(kit, "BusStop").name = "Busstop"; }, "The street kit lacks BusStop"},
        {"a piece too high",        [](gltf::Model& kit) { move_points(mesh(kit, "Hydrant"), {-1, 0.7f, -1}, {1, 1, 1}, {0, 0.3f, 0}); }, "Hydrant reaches from"},
        {"a piece too small",       [](gltf::Model& kit) { move_points(mesh(kit, "Planter"), {-1, 0, -1}, {1, 1, 1}, {0, -0.1f, 0}); }, "Planter reaches from"},
        {"a node moved",            [](gltf::Model& kit) { node(kit, "Kiosk1").position = {0, 0, 1}; }, "Kiosk1 is moved or turned"},
        {"a lens by another name",  [](gltf::Model& kit) { mesh(kit, "StreetLamp").surface("LampHead").material = "SignalRed"; },
                                    "StreetLamp has no material named LampHead"},
        {"an advert slab moved",    [](gltf::Model& kit) { move_points(mesh(kit, "BusStop"), {1.84f, 0.39f, -0.5f}, {1.96f, 2.01f, 0.5f}, {-0.05f, 0, 0}); }, "BusStop has its advert slab's inner face at 1.792"},
        {"a thick pole",            [](gltf::Model& kit) { for (gltf::Surface& s : mesh(kit, "BeachUmbrella0").surfaces) for (Vec3& p : s.points) if (length(xz(p)) < 0.1f) p.x *= 4; },
                                    "BeachUmbrella0: the pole reaches 0.10 m"},
        {"a fence of another size", [](gltf::Model& kit) { node(kit, "Glass").name = "GlassFence"; }, "GlassFence is 2.46 m long"},
        {"a glass turned over",     [](gltf::Model& kit) { for (gltf::Surface& s : mesh(kit, "StreetLamp").surfaces) for (size_t i = 0; i < s.indices.size(); i += 3) std::swap(s.indices[i], s.indices[i + 1]); },
                                    "StreetLamp has its glass over the street at"},
    };
    for (const auto& slip : SLIPS) {
        // Made inside the loop so that no slip carries over into the next.
        gltf::Model kit = street_kit();
        slip.make(kit);
        expect_named(slip.slip, slip.says, broken_in(kit));
    }
}

TEST(Contract, NamesWhatIsWrongWithTheCity) {
    // The slips pick entries by position, so they lean on the order and number of things in the
    // made city: erasing br 61 takes the last of 62. Values are chosen to fall foul of one rule:
    // the palm at (240, 630) lies within the strip from 234 to 248 and 614 to 646 that
    // keep_known_places wants empty. The hill lifts just the samples above 0 and leaves the others
    // as they were.
    const struct { const char* slip; void (*make)(CityFiles& city); const char* says; } SLIPS[] = {
        {"nothing",                    [](CityFiles&) {}, ""},
        {"a cell of no kind",          [](CityFiles& city) { city.cells.flags[Cells::WIDTH * 7 + 3] = Cells::ROAD; }, "sidewalk, lawn, street, beach, water or building. Not at -725.0, -833.0"},
        {"a hill",                     [](CityFiles& city) { for (float& h : city.heights.samples) h += h > 0 ? 0.5f : 0; }, "Land lies between 0 and 0.5 m"},
        {"a footbridge's gap",         [](CityFiles& city) { city.bridges["foot"][0]["gap"] = 3; }, "over a gap of 3.0 m"},
        {"an arena less",              [](CityFiles& city) { city.layout["br"].erase(61); }, "The layout has 61 br, not 62"},
        {"a district by another name", [](CityFiles& city) { city.layout["lots"][5]["dist"] = "Bay docks"; }, "one of the ten districts. Not Bay docks"},
        {"a street from elsewhere",    [](CityFiles& city) { city.layout["graph"]["edges"][3]["a"] = 0; }, "Streets run from one node to the other"},
        {"a shop turned away",         [](CityFiles& city) { city.layout["stores"][9]["a"] = city.layout["stores"][9]["a"].get<float>() + 0.3f; }, "look straight out of it. Not"},
        {"two awnings alike",          [](CityFiles& city) { city.layout["awnings"][1]["name"] = city.layout["awnings"][0]["name"]; }, "Awnings are"},
        {"a bench on the street",      [](CityFiles& city) { city.layout["props"][7]["p"] = city.layout["graph"]["edges"][0]["pts"][2]; }, "stand beside the streets"},
        {"a palm before the Bayfront", [](CityFiles& city) { city.layout["props"][3]["p"] = {240, 630}; }, "before the Bayfront wall. Not at 240.0, 630.0"},
        {"a house without a roof",     [](CityFiles& city) { city.roofs.erase("seaview_hotel@0"); }, "in all four tables. Not seaview_hotel@0"},
        {"a tree of no kind",          [](CityFiles& city) { city.placements["trees"][2]["kind"] = "palm"; }, "of a known kind. Not palm"},
        {"a crowd without birds",      [](CityFiles& city) { city.crowd["profiles"]["web"].erase("birds"); }, "web lack \"birds\""},
    };
    const CityFiles whole = read_city_files();
    // Ends the test here if the city has not been made, where otherwise every slip would fail for
    // the same reason.
    ASSERT_TRUE(whole.layout.contains("lots")) << "The studio has to make the city first";
    for (const auto& slip : SLIPS) {
        // The files are read once and copied for each slip, so the damage stays in the copy.
        CityFiles city = whole;
        slip.make(city);
        // The five checks share one broken_by, so the untouched city has to pass them all, and a
        // slip may be named by whichever of them notices it.
        expect_named(slip.slip, slip.says, broken_by([&] { keep_ground(city), keep_layout(city), keep_houses(city), keep_placements(city), keep_known_places(city); }));
    }
}

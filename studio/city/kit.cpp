#include "studio/city/kit.h"

#include "studio/city/recipes.h"

#include <algorithm>

// The shared kit: one file, one node a piece. What the game takes for granted about sizes is checked here, since a wrong name
// or a piece that is too large would only switch something off there.

namespace {

struct Rule { const char* name; Vec3 low, high; };   // m: the box that the piece must fill but not leave
constexpr float ROOM = 0.06f;                        // m: how exact that is

constexpr Rule RULES[] = {
    {"Storefront",           {-2.05f, 0, 0},         {2.05f, 3.5f, 0.36f}},
    {"Planter",              {-0.42f, 0, -0.42f},    {0.42f, 0.72f, 0.42f}},
    {"Bench",                {-0.83f, 0, -0.30f},    {0.83f, 0.90f, 0.32f}},
    {"Kiosk0",               {-1.95f, 0, -1.35f},    {1.95f, 3.0f, 1.35f}},
    {"Kiosk1",               {-1.95f, 0, -1.35f},    {1.95f, 3.0f, 1.35f}},
    {"Kiosk2",               {-1.95f, 0, -1.35f},    {1.95f, 3.0f, 1.35f}},
    {"BusStop",              {-2, 0, -0.8f},         {2, 2.6f, 0.8f}},
    {"PhoneBooth",           {-0.5f, 0, -0.4f},      {0.5f, 2.2f, 0.4f}},
    {"ChainFence",           {-1.5f, 0, -0.03f},     {1.5f, 1.35f, 0.03f}},
    {"PicketFence",          {-1.5f, 0, -0.04f},     {1.5f, 1.35f, 0.03f}},
    {"LifeguardTower",       {-1.4f, 0, -1.4f},      {1.4f, 4.5f, 1.4f}},
    {"Lounger",              {-0.31f, 0, -0.95f},    {0.31f, 0.72f, 0.92f}},
    {"StreetSign",           {-0.5f, 0, -0.5f},      {0.5f, 2.8f, 0.5f}},
    {"StreetLamp",           {-0.15f, 0, -0.15f},    {0.15f, 7.58f, 2.7f}},
    {"Hydrant",              {-0.20f, 0, -0.17f},    {0.20f, 0.79f, 0.20f}},
    {"greenery:PalmBed0",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBedSq",   {-0.85f, 0, -0.85f},    {0.85f, 0.40f, 0.85f}},
    {"greenery:PalmRing",    {-1.1f, 0, -1.1f},      {1.1f, 0.06f, 1.1f}},
    {"greenery:FlowerBed0",  {-1.6f, 0, -0.6f},      {1.6f, 0.40f, 0.6f}},
    {"greenery:FlowerUrn",   {-0.37f, 0, -0.37f},    {0.37f, 0.68f, 0.37f}},
    {"yacht:Hull",           {-2, -0.3f, -6.75f},    {2, 1.35f, 6.75f}},
    {"yacht:Cabin",          {-1.65f, 1.35f, -4.6f}, {1.65f, 2.85f, 2.56f}},
    {"yacht:Flybridge",      {-1.3f, 2.85f, -3.59f}, {1.3f, 3.7f, 0.47f}},
};
constexpr const char* MORE[] = {"ACUnit", "WaterTank", "Antenna", "SeaGrape", "Bush0", "Bush1", "Bush2", "BeachUmbrella0", "BeachUmbrella1",
                                "BeachUmbrella2", "TrafficLight", "Bin", "Rack", "Bollard", "Glass", "Umbrella", "greenery:PalmBed1",
                                "greenery:PalmBed2", "greenery:FlowerBed1"};
constexpr size_t MOST_TRIANGLES = 700;

void check(const gltf::Model& kit) {
    for (const char* name : MORE) must(kit.node(name) >= 0, "The kit lacks %s", name);
    for (const char* part : {"Trunk", "Skirt", "Crown", "Nuts"})
        for (const char* number : {"0", "1", "2"}) must(kit.node(std::string("palm:") + part + number) >= 0, "The kit lacks palm:%s%s", part, number);
    for (const gltf::Mesh& mesh : kit.meshes) must(mesh.triangles() <= MOST_TRIANGLES, "%s has %zu triangles", mesh.name.c_str(), mesh.triangles());
    for (const Rule& rule : RULES) {
        const int node = kit.node(rule.name);
        must(node >= 0, "The kit lacks %s", rule.name);
        if (node < 0) continue;
        const Box box = kit.meshes[size_t(kit.nodes[size_t(node)].mesh)].box();
        const Vec3 high = box.low + box.size, off_low = box.low - rule.low, off_high = high - rule.high;
        const float off = std::max({std::abs(off_low.x), std::abs(off_low.y), std::abs(off_low.z), std::abs(off_high.x), std::abs(off_high.y), std::abs(off_high.z)});
        must(off <= ROOM, "%s reaches from %.2f %.2f %.2f to %.2f %.2f %.2f", rule.name, box.low.x, box.low.y, box.low.z, high.x, high.y, high.z);
    }
}

}  // namespace

void kit_recipes(OrderBook& book) {
    const std::vector<std::string> from = {"studio/city/shaper.cpp", "studio/city/plants.cpp", "studio/city/kit_street.cpp", "studio/city/kit_beach.cpp",
                                           "studio/city/kit_plants.cpp", "studio/city/kit_yacht.cpp"};
    book.add({"city/kit", from, [](Shelf& shelf) {
        gltf::Model kit;
        for (const auto add : {street_pieces, shop_pieces, beach_pieces, palm_pieces, yacht_pieces}) add(kit);
        shelf.put("assets/models/kit.glb", file_of(kit));
        check(kit);
    }});
}

#include "studio/city/recipes.h"

#include "platform/files.h"
#include "platform/image.h"
#include "platform/json.h"

#include <algorithm>
#include <map>

// What the game takes for granted about the city's models and pictures, because it searches them by name and stands colliders,
// lights and shop fronts around sizes of its own. A wrong name or size would only switch something off there, so it fails here.

namespace {

const std::string MODELS = "assets/models/";

// m: the box that a piece must fill and not leave. `less`: how much it may stay inside of it; ANY where only the room counts.
struct Row { const char* piece; Vec3 low, high; float less = 0.06f; };
constexpr float MORE = 0.06f, ANY = 99;

constexpr Row STREET_KIT[] = {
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
    {"Bush0",                {-0.7f, 0, -0.7f},      {0.7f, 1, 0.7f},        0.2f},
    {"Bush1",                {-0.7f, 0, -0.7f},      {0.7f, 1, 0.7f},        0.2f},
    {"Bush2",                {-0.7f, 0, -0.7f},      {0.7f, 1, 0.7f},        0.2f},
    {"BeachUmbrella0",       {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
    {"BeachUmbrella1",       {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
    {"BeachUmbrella2",       {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
    {"ACUnit",               {-1, 0, -1},            {1, 1.5f, 1},           0.5f},
    {"WaterTank",            {-1.2f, 0, -1.2f},      {1.2f, 4, 1.2f},        0.2f},
    {"Antenna",              {-1, 0, -1},            {1, 4, 1},              0.7f},
    {"SeaGrape",             {-2, 0, -2},            {2, 3.4f, 2},           0.5f},
    {"greenery:PalmBed0",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBed1",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBed2",    {-0.92f, 0, -0.92f},    {0.92f, 0.55f, 0.92f}},
    {"greenery:PalmBedSq",   {-0.85f, 0, -0.85f},    {0.85f, 0.40f, 0.85f}},
    {"greenery:PalmRing",    {-1.1f, 0, -1.1f},      {1.1f, 0.06f, 1.1f}},
    {"greenery:FlowerBed0",  {-1.6f, 0, -0.6f},      {1.6f, 0.40f, 0.6f}},
    {"greenery:FlowerBed1",  {-1.6f, 0, -0.6f},      {1.6f, 0.40f, 0.6f}},
    {"greenery:FlowerUrn",   {-0.37f, 0, -0.37f},    {0.37f, 0.68f, 0.37f}},
    {"palm:Trunk0",          {-0.7f, 0, -0.24f},     {0.7f, 5.6f, 0.24f},    ANY},
    {"palm:Trunk1",          {-0.24f, 0, -0.24f},    {0.24f, 5.6f, 0.24f},   ANY},
    {"palm:Trunk2",          {-0.7f, 0, -0.24f},     {0.7f, 5.6f, 0.24f},    ANY},
    {"palm:Skirt0",          {-2, 2, -2},            {2, 6, 2},              ANY},
    {"palm:Skirt1",          {-2, 2, -2},            {2, 6, 2},              ANY},
    {"palm:Skirt2",          {-2, 2, -2},            {2, 6, 2},              ANY},
    {"palm:Crown0",          {-3, 3, -3},            {3, 7.5f, 3},           ANY},
    {"palm:Crown1",          {-3, 3, -3},            {3, 7.5f, 3},           ANY},
    {"palm:Crown2",          {-3, 3, -3},            {3, 7.5f, 3},           ANY},
    {"palm:Nuts0",           {-1, 4, -1},            {1, 5.6f, 1},           ANY},
    {"palm:Nuts1",           {-1, 4, -1},            {1, 5.6f, 1},           ANY},
    {"palm:Nuts2",           {-1, 4, -1},            {1, 5.6f, 1},           ANY},
    {"yacht:Hull",           {-2, -0.3f, -6.75f},    {2, 1.35f, 6.75f}},
    {"yacht:Cabin",          {-1.65f, 1.35f, -4.6f}, {1.65f, 2.85f, 2.56f}},
    {"yacht:Flybridge",      {-1.3f, 2.85f, -3.59f}, {1.3f, 3.7f, 0.47f}},
    {"TrafficLight",         {-3.7f, 0, -0.3f},      {0.3f, 5.3f, 0.3f},     ANY},
    {"Bin",                  {-0.4f, 0, -0.4f},      {0.4f, 1.2f, 0.4f},     ANY},
    {"Rack",                 {-0.85f, 0, -0.3f},     {0.85f, 1, 0.3f},       ANY},
    {"Bollard",              {-0.2f, 0, -0.2f},      {0.2f, 1.1f, 0.2f},     ANY},
    {"Glass",                {-1.3f, 0, -0.1f},      {1.3f, 1.8f, 0.1f},     ANY},
    {"Umbrella",             {-1.3f, 0, -1.3f},      {1.3f, 2.45f, 1.3f}},
};

constexpr Row CITY_KIT[] = {
    {"FerrisWheel",          {-10.1f, 0, -10.6f},    {10.1f, 20.6f, 4},      ANY},
    {"FerrisWheelLod",       {-10.1f, -0.2f, -1},    {10.1f, 20.6f, 1},      ANY},
    {"Fountain",             {-3.1f, 0, -3.1f},      {3.1f, 2.95f, 3.1f}},
    {"Playground",           {-4.3f, 0, -4.3f},      {4.3f, 2.5f, 4.3f},     0.1f},
    {"Skatepark",            {-10, 0, -7},           {10, 2, 7}},
    {"Tennis",               {-18, 0, -10},          {18, 3.2f, 10}},
    {"OutdoorGym",           {-5.5f, 0, -3.5f},      {5.5f, 2.4f, 3.5f},     0.1f},
    {"CinemaStarlite",       {-8, 0, -7},            {8, 11, 7}},
    {"CinemaBayLights",      {-8, 0, -7},            {8, 11, 7}},
    {"ShopCafe",             {-4, 0, -3.1f},         {4, 4.4f, 3.1f}},
    {"InfillShop",           {-4.5f, 0, -3.5f},      {4.5f, 7.2f, 3.5f}},
    {"TreeRoyalPalm",        {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeRoyalPalmLod",     {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeCoconut",          {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeCoconutLod",       {-4, 0, -4},            {4, 13, 4},             ANY},
    {"TreeFanPalm",          {-3, 0, -3},            {3, 10, 3},             ANY},
    {"TreeFanPalmLod",       {-3, 0, -3},            {3, 10, 3},             ANY},
    {"TreeSabal",            {-3, 0, -3},            {3, 8, 3},              ANY},
    {"TreeSabalLod",         {-3, 0, -3},            {3, 8, 3},              ANY},
    {"TreeMahogany",         {-4.2f, 0, -4.2f},      {4.2f, 9, 4.2f},        ANY},
    {"TreePoinciana",        {-4.2f, 0, -4.2f},      {4.2f, 9, 4.2f},        ANY},
    {"TreeSeaGrape",         {-3, 0, -3},            {3, 5, 3},              ANY},
    {"BushBougainvillea",    {-0.6f, 0, -0.6f},      {0.6f, 1, 0.6f},        0.2f},
    {"BushHibiscus",         {-0.6f, 0, -0.6f},      {0.6f, 1, 0.6f},        0.2f},
    {"GrassTuft",            {-0.3f, 0, -0.3f},      {0.3f, 0.4f, 0.3f},     0.15f},
    {"BenchPark",            {-0.85f, 0, -0.275f},   {0.85f, 0.9f, 0.275f}},
    {"BikeRack",             {-0.85f, 0, -0.2f},     {0.85f, 0.9f, 0.2f}},
    {"PatioChair",           {-0.24f, 0, -0.24f},    {0.24f, 0.9f, 0.24f}},
    {"PatioTable",           {-0.48f, 0, -0.48f},    {0.48f, 0.8f, 0.48f}},
    {"HotDogCart",           {-0.8f, 0, -0.5f},      {0.8f, 1.6f, 0.5f}},
    {"LifeguardTower",       {-0.85f, 0, -0.75f},    {0.85f, 4, 0.75f}},
    {"LampPromenade",        {-0.22f, 0, -0.22f},    {0.22f, 4.7f, 0.22f}},
    {"BinOrnate",            {-0.22f, 0, -0.22f},    {0.22f, 0.85f, 0.22f}},
    {"UmbrellaCafe",         {-1.5f, 0, -1.5f},      {1.5f, 2.9f, 1.5f}},
    {"FlowerBedRound",       {-1.1f, 0, -1.1f},      {1.1f, 0.35f, 1.1f}},
    {"CafeSign",             {-0.5f, 0, -0.08f},     {0.5f, 2.4f, 0.08f}},
    {"PlanterUrn",           {-0.32f, 0, -0.32f},    {0.32f, 0.85f, 0.32f}},
    {"BeachUmbrella",        {-1.35f, 0, -1.35f},    {1.35f, 2.6f, 1.35f}},
};

// Twenty cabins hang 2.88 m apart on a wheel of 9.2 m; the hub stands high enough for the lowest to pass over the ground.
constexpr float HUB = 11.4f;
constexpr Row FERRIS[] = {
    {"FerrisBase",           {-8.8f, 0, -10.6f},     {8, HUB + 0.6f, 4},     ANY},
    {"FerrisWheelRot",       {-9.4f, -9.4f, -1.4f},  {9.4f, 9.4f, 1.4f},     0.2f},
    {"FerrisGondola",        {-1, -2, -1},           {1, 0, 1},              0.2f},
    {"FerrisLod",            {-10.2f, -0.2f, -1},    {10.2f, 20.8f, 1},      ANY},
};

constexpr Row DETAILS[] = {
    {"ac_window",            {-0.4f, -0.3f, 0},      {0.4f, 0.5f, 0.45f},    0.15f},
    {"roof_hvac",            {-1.2f, 0, -0.75f},     {1.2f, 1.5f, 0.75f},    0.15f},       // within 1.4 m of its middle
    {"roof_vent",            {-0.25f, 0, -0.25f},    {0.25f, 0.9f, 0.25f},   0.15f},
    {"sat_dish",             {-1, 0, -1},            {1, 2.4f, 1},           ANY},
};
constexpr Row TANK[] = {{"kit_rooftop_tank", {-0.73f, 0, -3.07f}, {4.47f, 6.5f, 2.13f}, ANY}};        // within 2.6 m of 1.87, -0.47
constexpr Row PIPE[] = {{"kit_downpipe", {-0.1f, 0, 0}, {0.1f, 3.3f, 0.24f}}};
constexpr Row SEAGULL[] = {                          // 1.41 m from tip to tip
    {"Body",                 {-0.06f, -0.07f, -0.3f}, {0.06f, 0.07f, 0.3f}},
    {"WingLeft",             {-0.65f, 0, -0.1f},     {0, 0.04f, 0.1f}},
    {"WingRight",            {0, 0, -0.1f},          {0.65f, 0.04f, 0.1f}},
};

// Words in the names of materials: by them the game finds what it lights, repaints and cuts out.
constexpr struct { const char* file; const char* piece; const char* word; } WORDS[] = {
    {"t549_citykit", "LampPromenade", "bulb"},       {"t549_citykit", "CinemaStarlite", "sgn_"},  {"t549_citykit", "CinemaBayLights", "sgn_"},
    {"t549_citykit", "ShopCafe", "sgn_"},            {"t549_citykit", "InfillShop", "sgn_"},      {"t549_citykit", "CafeSign", "sgn_"},
    {"t549_citykit", "Fountain", "neon"},            {"t549_citykit", "TreeRoyalPalm", "frond"},  {"t549_citykit", "TreeRoyalPalmLod", "frond"},
    {"t549_citykit", "TreeCoconut", "frond"},        {"t549_citykit", "TreeCoconutLod", "frond"}, {"t549_citykit", "TreeFanPalm", "fansabal"},
    {"t549_citykit", "TreeFanPalmLod", "fansabal"},  {"t549_citykit", "TreeSabal", "fansabal"},   {"t549_citykit", "TreeSabalLod", "fansabal"},
    {"t549_citykit", "TreeMahogany", "card"},        {"t549_citykit", "TreePoinciana", "card"},   {"t549_citykit", "TreeSeaGrape", "card"},
    {"t549_citykit", "BushBougainvillea", "card"},   {"t549_citykit", "BushHibiscus", "card"},    {"t549_citykit", "GrassTuft", "card"},
    {"ferris_t558", "FerrisGondola", "GondolaPaint"}, {"ferris_t558", "FerrisWheelRot", "FerrisBulb"}, {"ferris_t558", "FerrisWheelRot", "FerrisNeon"},
    {"kit", "StreetLamp", "LampHead"},               {"kit", "TrafficLight", "SignalRed"},        {"kit", "TrafficLight", "SignalAmber"},
    {"kit", "TrafficLight", "SignalGreen"},
};

constexpr struct { const char* path; int across, down; bool clear; } PICTURES[] = {      // the proportion; whether parts are see-through
    {"assets/tex/white_stucco_diff.jpg", 1, 1, false},     {"assets/tex/white_stucco_nor_gl.jpg", 1, 1, false},    {"assets/tex/white_stucco_rough.jpg", 1, 1, false},
    {"assets/tex/brown_planks_03_diff.jpg", 1, 1, false},  {"assets/tex/brown_planks_03_nor_gl.jpg", 1, 1, false}, {"assets/tex/brown_planks_03_rough.jpg", 1, 1, false},
    {"assets/tex/asphalt_02_diff.jpg", 1, 1, false},       {"assets/tex/city/neon.jpg", 2, 1, false},              {"assets/tex/city/billboards.jpg", 1, 1, false},
    {"assets/tex/city/graffiti.png", 4, 1, true},          {"assets/tex/city/ph_metal_grime_t498.png", 1, 1, false}, {"assets/tex/city/t549_paver.jpg", 1, 1, false},
    {"data/qk/bus_ads.png", 2, 1, true},                   {"data/qk/map.png", 13, 15, true},
};

struct Piece { Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f}; std::string materials; bool moved = false; };

// All pieces of a model by name, as its file lists them: boxes stand there, so no point has to be read.
std::map<std::string, Piece> pieces_of(const std::string& path) {
    std::map<std::string, Piece> all;
    const std::string bytes = files::read(path).value_or("");
    const size_t begin = bytes.find('{'), end = bytes.find(std::string("BIN\0", 4));
    const Json file = begin < end ? Json::parse(bytes.substr(begin, end == bytes.npos ? end : end - 4 - begin), nullptr, false) : Json();
    must(file.is_object(), "%s can't be read", path.c_str());
    if (!file.is_object()) return all;
    for (const Json& node : file["nodes"]) {
        if (!node.contains("mesh")) continue;
        Piece& piece = all[node["name"]];
        piece.moved = node.contains("translation") || node.contains("rotation") || node.contains("scale");
        for (const Json& surface : file["meshes"][node["mesh"].get<size_t>()]["primitives"]) {
            piece.materials += file["materials"][surface["material"].get<size_t>()]["name"].get<std::string>() + " ";
            const Json& points = file["accessors"][surface["attributes"]["POSITION"].get<size_t>()];
            for (int k = 0; k < 3; ++k) {
                (&piece.low.x)[k] = std::min((&piece.low.x)[k], points["min"][size_t(k)].get<float>());
                (&piece.high.x)[k] = std::max((&piece.high.x)[k], points["max"][size_t(k)].get<float>());
            }
        }
    }
    return all;
}

template <size_t N> void keep(const std::string& path, const Row (&rows)[N], bool at_the_origin) {
    const std::map<std::string, Piece> all = pieces_of(path);
    for (const Row& row : rows) {
        const auto found = all.find(row.piece);
        must(found != all.end(), "%s lacks %s", path.c_str(), row.piece);
        if (found == all.end()) continue;
        const Piece& piece = found->second;
        const Vec3 below = row.low - piece.low, above = piece.high - row.high;         // how far it reaches out
        const float most = std::max({below.x, below.y, below.z, above.x, above.y, above.z}), least = std::min({below.x, below.y, below.z, above.x, above.y, above.z});
        must(most <= MORE && least >= -row.less, "%s reaches from %.2f %.2f %.2f to %.2f %.2f %.2f", row.piece, piece.low.x, piece.low.y, piece.low.z,
             piece.high.x, piece.high.y, piece.high.z);
        must(!at_the_origin || !piece.moved, "%s is moved or turned in its file: colliders would stand elsewhere", row.piece);
    }
}

void keep_names() {
    std::map<std::string, std::map<std::string, Piece>> files;
    for (const auto& row : WORDS) {
        auto& pieces = files[row.file];
        if (pieces.empty()) pieces = pieces_of(MODELS + row.file + ".glb");
        must(pieces[row.piece].materials.find(row.word) != std::string::npos, "%s has no material named %s", row.piece, row.word);
    }
}

void keep_pictures() {
    for (const auto& row : PICTURES) {
        const Image picture = load_image(row.path);
        must(picture.width() && picture.width() * row.down == picture.height() * row.across, "%s has %d x %d pixels, not %d:%d", row.path, picture.width(),
             picture.height(), row.across, row.down);
        bool clear = false;
        for (int k = 0; k < picture.width() && !clear; ++k) clear = picture.at(k, k * picture.height() / picture.width()).a < 0.5f;
        must(clear == row.clear, "%s is %s", row.path, row.clear ? "see-through nowhere" : "see-through");
    }
}

}  // namespace

void contract_recipes(OrderBook& book) {
    book.add({"city/contract", {"city/kit", "city/city_kit", "city/ferris", "city/roof_kit", "city/seagull"}, [](Shelf&) {
        keep(MODELS + "kit.glb", STREET_KIT, true), keep(MODELS + "t549_citykit.glb", CITY_KIT, true);
        keep(MODELS + "kit_detail_t436.glb", DETAILS, true), keep(MODELS + "ferris_t558.glb", FERRIS, false);
        keep("art/hq_t404/kit/kit_rooftop_tank_lod0.glb", TANK, true), keep("art/hq_t404/kit/kit_downpipe_lod0.glb", PIPE, true);
        keep("assets/fauna/seagull_t358.glb", SEAGULL, false);
        keep_names();
    }});
    const std::vector<std::string> painted = {"city/stucco", "city/planks", "city/grime", "city/surface", "city/neon_sheet", "city/billboard_sheet",
                                              "city/graffiti_sheet", "city/bus_adverts", "city/map"};
    book.add({"city/pictures", painted, [](Shelf&) { keep_pictures(); }});
}

// What somebody has set into the city by hand, as the studio lists it: the wheel, fountains, courts and cinemas, cafes, trees,
// and all that makes the promenade and the parks pleasant.
#include "city/world.h"
#include "core/settings.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"
#include "effects/breakables_kinds.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>

namespace {

const std::string KIT = "t549:";                 // of the city's own kit

// The x and z of size are the footprint for which room is sought, and the whole of it is the box
// that is made solid. Phones use on_phones instead of tufts; tufts_within is the radius of the
// disc over which they are strewn.
struct Landmark {
    std::string_view kind, model;
    float range;                                 // m from which it is seen
    Vec3 size;
    bool open;                                   // one can get in, or climb it
    const char* icon;                            // on the map; null: none
    int tufts, on_phones;                        // of grass around it
    float tufts_within;                          // m
};

constexpr Landmark LANDMARKS[] = {
    // kind            model              range  size                    open   icon          tufts      within
    {"ferris",        "FerrisWheel",      420, {12, 12, 12},             false, "ferris",       0,  0,    0},
    {"fountain_park", "Fountain",         180, {6.2f, 1.1f, 6.2f},       true,  "fountain",   70, 28,   11},
    {"playground",    "Playground",       150, {8.6f, 2.5f, 8.6f},       true,  "playground", 42, 16,    9},
    {"skatepark",     "Skatepark",        180, {20, 2, 14},              true,  nullptr,        0,  0,    0},
    {"tennis",        "Tennis",           200, {36, 3.2f, 20},           true,  nullptr,      24, 10, 7.5f},
    {"outdoorgym",    "OutdoorGym",       140, {11, 2.4f, 7},            true,  nullptr,      24, 10, 7.5f},
    {"cinema",        "CinemaBayLights",  320, {16, 11, 14},             false, "cinema",       0,  0,    0},
};

// trunk and height measure only what is solid, and trunk is also the side of the square that must
// be free. The crown may spread over neighbours without hindering them.
struct Plant { std::string_view kind, model; float range, trunk, height; bool palm = false; };        // m; trunk: across
constexpr Plant PLANTS[] = {
    {"royal_palm",         "TreeRoyalPalm",     260, 0.44f, 3.4f, true},
    {"coconut",            "TreeCoconut",       240, 0.44f, 3.4f, true},
    {"fan_palm",           "TreeFanPalm",       240, 0.44f, 3.4f, true},
    {"sabal",              "TreeSabal",         240, 0.44f, 3.4f, true},
    {"mahogany",           "TreeMahogany",      200, 0.44f, 3.4f},
    {"poinciana",          "TreePoinciana",     200, 0.44f, 3.4f},
    {"seagrape",           "TreeSeaGrape",      140, 0.44f, 3.4f},
    {"bush_bougainvillea", "BushBougainvillea",  70, 0.90f, 1.0f},
    {"bush_hibiscus",      "BushHibiscus",       70, 0.90f, 1.0f},
};

// Those that stand for good. All others break: effects/breakables_kinds.h.
struct Fixture { std::string_view kind; float range; Vec3 size; bool shadow; };
constexpr Fixture FIXTURES[] = {
    {"LampPromenade",  240, {0.24f, 4.20f, 0.24f}, true},
    {"BinOrnate",      100, {0.44f, 0.85f, 0.44f}, false},
    {"FlowerBedRound", 100, {2.10f, 0.35f, 2.10f}, false},
    {"LifeguardTower", 220, {1.70f, 4.00f, 1.50f}, true},
};

// Phones get half the cafes, which makes five. SHOPS_ON_PHONES limits the infill houses there,
// while elsewhere the whole list is used.
constexpr int CAFES = 10, SHOPS_ON_PHONES = 5;
constexpr const char* CAFE_MODELS[] = {"ShopCafe", "ShopCafe1", "ShopCafe2"};
constexpr Vec3 CAFE{8, 4.4f, 6.2f}, INFILL{9, 7.2f, 7};
constexpr float BETWEEN_TREES = 2.4f;            // m

class SetPieces {
public:
    explicit SetPieces(World& world) : world(world), dresser(*world.dresser) {}

    // The order decides who gets the ground: whatever comes later has to find room between what
    // already stands, so the large things go before props and trees. A key that the plan lacks
    // gives an empty list and its step does nothing.
    void all(const Json& plan) {
        const auto each = [&](const char* key) { return plan.value(key, Json::array()); };
        for (const Json& one : each("npc")) _walk(one);      // first, so that nothing stands in their way
        for (const Json& one : each("landmarks")) _landmark(one);
        int cafes = 0;                           // no two in a row are alike
        // The count goes up with each entry that is tried, even if _house finds no room for it, so
        // the limit is one of entries and not of houses. The remainder runs through the three
        // models in turn: 0, 1, 2, 0.
        for (const Json& one : each("shops"))
            if (cafes < (_lite ? CAFES / 2 : CAFES)) _house(one, CAFE_MODELS[size_t(cafes++) % std::size(CAFE_MODELS)], CAFE, 160, true);
        int shops = 0;
        // On phones the first five entries are tried. Elsewhere the left side of the condition
        // already decides, and shops is not counted at all.
        for (const Json& one : each("infill"))
            if (!_lite || shops++ < SHOPS_ON_PHONES) _house(one, "InfillShop", INFILL, 200, false);
        for (const Json& one : _thinned(each("props"))) _prop(one);
        for (const Json& one : _thinned(each("trees"))) _plant(one);
        _edge_of_promenade(plan.value("promenade", Json::object()));
    }

private:
    // An entry whose xz is missing or is not exactly two numbers gets a default Vec2 as its place
    // instead of being passed over. A missing yaw means 0.
    static Dresser::Foot _foot(const Json& one, Vec3 size) {
        const auto at = value_as<std::vector<float>>(one.value("xz", Json())).value_or(std::vector<float>());
        return {at.size() == 2 ? Vec2{at[0], at[1]} : Vec2{}, one.value("yaw", 0.0f), xz(size)};
    }

    // It keeps the entries 0, 3, 6 and so on, so a list of 10 leaves 4 and one that isn't empty
    // leaves at least its first.
    Json _thinned(const Json& list) const {      // phones get every third
        if (!_lite) return list;
        Json some = Json::array();
        for (size_t k = 0; k < list.size(); k += 3) some.push_back(list[k]);
        return some;
    }

    // The plan's place, or the nearest free one around it.
    bool _make_room(Dresser::Foot& foot, const std::string& kind) {
        // The reason is asked for at the planned place, before the search, and it is the one
        // reported if no other place is found either.
        const char* const reason = dresser.why_not(foot);
        if (!reason) return true;
        // Five rings of twelve directions, 30 degrees apart, make up to 60 tries. The inner rings
        // come first, so a thing moves as little as the rings allow, and 8 m at most. Its heading
        // stays as planned.
        for (const float away : {1.6f, 2.8f, 4.2f, 6.0f, 8.0f})
            for (int k = 0; k < 12; ++k) {
                Dresser::Foot other = foot;
                other.at += Vec2{std::cos(float(k) * PI / 6), std::sin(float(k) * PI / 6)} * away;
                // The new place is written into the caller's foot. Callers must therefore take
                // their transform from it after this call, or they would build at the spot that
                // was refused.
                if (dresser.room(other)) return foot = other, ++dresser.nudged, true;
            }
        ++dresser.no_place;
        say("No room for %s at %.0f, %.0f: %s", kind.c_str(), foot.at.x, foot.at.y, reason);
        return false;
    }

    void _walk(const Json& one) {
        if (one.value("role", "") != "walk_path") return;
        std::vector<Vec2> path;
        // Points that are not pairs are left out, and the line then runs straight between their
        // neighbours. Fewer than two good points make no walk.
        for (const auto& p : value_as<std::vector<std::vector<float>>>(one.value("pts", Json())).value_or(std::vector<std::vector<float>>()))
            if (p.size() == 2) path.push_back({p[0], p[1]});
        if (path.size() < 2) return;
        dresser.open_walk(path);
        dresser.count("walks", path.front());
        // The path is moved away last, because open_walk and count still read it above.
        world.ped_paths.push_back(std::move(path));
    }

    void _landmark(const Json& one) {
        const std::string kind = one.value("kind", "");
        const auto row = std::find_if(std::begin(LANDMARKS), std::end(LANDMARKS), [&](const Landmark& l) { return l.kind == kind; });
        // A kind without a row in the table is passed over without a word, so a new landmark needs
        // its row first.
        if (row == std::end(LANDMARKS)) return;
        Dresser::Foot foot = _foot(one, row->size);
        if (!_make_room(foot, kind)) return;
        // An id with "starlite" in it changes the model alone. Size, range and icon still come
        // from the row of its kind, so the two models have to fit the same box.
        const std::string model = KIT + (one.value("id", "").find("starlite") != std::string::npos ? "CinemaStarlite" : std::string(row->model));
        const Transform at = dresser.on_ground(foot);
        world.batch.add(model, at, row->range, kind != "tennis");
        // A plain box would shut people out of a place they should walk into or climb, so open
        // ones take their solid shape from the model itself.
        if (row->open) dresser.solid_as_seen(model, at, row->size);
        else dresser.solid(model, at, row->size);
        if (row->icon) world.icons.push_back({{foot.at.x, 0, foot.at.y}, row->icon, one.value("name", "")});
        if (kind == "fountain_park") dresser.light(at.origin + UP * 1.6f, {0.55f, 0.85f, 1}, 1.6f, 10);
        if (kind == "ferris") {
            constexpr float HUB = 11;            // m up
            // These places are given in the wheel's own axes and go through its transform, so the
            // two lamps 8 m to either side of the hub turn with its yaw.
            dresser.light(at * Vec3{0, HUB, 0}, {1, 0.55f, 0.95f}, 12, 26);
            dresser.light(at * Vec3{8, HUB, 0}, {0.45f, 0.95f, 1}, 7, 18), dresser.light(at * Vec3{-8, HUB, 0}, {1, 0.85f, 0.4f}, 7, 18);
        }
        for (int k = 0; k < (_lite ? row->on_phones : row->tufts); ++k) {
            // The root spreads the tufts evenly over the disc. Without it they would crowd round
            // the middle: a draw of 0.25 gives half the radius, 5.5 of 11 m, and a quarter of the
            // area lies within that.
            const float angle = _rng.uniform(0, 2 * PI), away = std::sqrt(_rng.uniform()) * row->tufts_within;
            _tuft(foot.at + Vec2{std::cos(angle), std::sin(angle)} * away);
        }
    }

    // Used for cafes and infill houses alike; neon tells them apart. A cafe gets a light before
    // its front and is done, while an infill house keeps the ground before its door free.
    void _house(const Json& one, const char* model, Vec3 size, float range, bool neon) {
        Dresser::Foot foot = _foot(one, size);
        if (!_make_room(foot, model)) return;
        const Transform at = dresser.on_ground(foot);
        world.batch.add(KIT + model, at, range);
        dresser.solid(model, at, size);
        if (neon) return dresser.light(at * Vec3{0, 3.4f, 3.4f}, {1, 0.38f, 0.82f}, _lite ? 1.6f : 2.6f, 11);        // a cafe: its tables come here
        // The strip is 4 m deep and its middle lies 2 m before the front, so it begins at the
        // wall. For an infill house, 7 m deep, it reaches from 3.5 to 7.5 m from the house's
        // middle.
        const Vec3 door = at * Vec3{0, 0, size.z / 2 + 2};
        dresser.keep_free({xz(door), foot.heading, {size.x, 4}});
    }

    // A kind found in FIXTURES stands for good and has its size there; for any other the size
    // comes from the breakables. Both go through the same search for room before the ways part.
    void _prop(const Json& one) {
        const std::string kind = one.value("kind", "");
        const auto fixture = std::find_if(std::begin(FIXTURES), std::end(FIXTURES), [&](const Fixture& f) { return f.kind == kind; });
        const bool stays = fixture != std::end(FIXTURES);
        const Vec3 size = stays ? fixture->size : breakable_kind(KIT + kind).solid;
        Dresser::Foot foot = _foot(one, size);
        if (!_make_room(foot, kind)) return;
        // This has to follow _make_room, so that people walk to where the cart really stands and
        // not to where it was planned.
        if (kind == "HotDogCart") world.shop_samples.push_back({dresser.on_ground(foot).origin + UP * 2, C::fwd(foot.heading)});       // people come to it as to a shop
        if (!stays) return dresser.plant(KIT + kind, foot);
        const Transform at = dresser.on_ground(foot);
        // For a lamp, lantern() takes over with nothing but the point on the ground, so neither
        // the model nor the solid box below is added here.
        if (kind == "LampPromenade") return dresser.lantern(at.origin);
        world.batch.add(KIT + kind, at, fixture->range, fixture->shadow);
        dresser.solid(kind, at, size);
    }

    // Where the city's own plan has a tree, that one stays.
    void _plant(const Json& one) {
        const std::string kind = one.value("kind", "");
        const auto row = std::find_if(std::begin(PLANTS), std::end(PLANTS), [&](const Plant& p) { return p.kind == kind; });
        if (row == std::end(PLANTS)) return;
        const Dresser::Foot foot = _foot(one, {row->trunk, 0, row->trunk});
        // Two tests: a square of 2.4 m that does not turn with the plant keeps it off what is
        // already there, and the trunk itself needs room. A plant that fails is dropped; it is not
        // shifted as the landmarks, houses and props are.
        if (dresser.taken({foot.at, 0, Vec2{BETWEEN_TREES, BETWEEN_TREES}}) || !dresser.room(foot)) return;
        Transform at = dresser.on_ground(foot);
        const float scale = one.value("scale", 1.0f);
        const bool bush = kind.starts_with("bush");
        // The plan's scale changes the look alone. The solid trunk below keeps the measures of the
        // table, however large the tree is drawn.
        world.batch.add(KIT + std::string(row->model), {scaled(at.basis, {scale, scale, scale}), at.origin}, row->range, !bush);
        dresser.solid(bush ? "bushes" : "trees", at, {row->trunk, row->height, row->trunk});
        // The gardener in street_green.cpp reads these points once, when it is made, and keeps its
        // new beds away from them. Palms added after that would go unnoticed.
        if (row->palm) world.palm_pts.push_back(foot.at);
    }

    void _tuft(Vec2 at) {
        // Both numbers are drawn before the ground is looked at, so a refused tuft uses up as many
        // as one that grows, and the tufts after it keep their places.
        const float scale = _rng.uniform(0.85f, 1.5f), yaw = _rng.uniform(0, 2 * PI);
        if (!dresser._grass_ok(at.x, at.y)) return;
        world.batch.add(KIT + "GrassTuft", {scaled(basis(Vec3{0, yaw, 0}), {scale, scale, scale}), {at.x, world.ground_base(at.x, at.y), at.y}}, _lite ? 32 : 58, false);
        dresser.count("tufts", at);
    }

    // Grass grows where the stones end.
    void _edge_of_promenade(const Json& promenade) {
        for (const Json& station : _thinned(promenade.value("stations", Json::array())))
            for (int k = 0; k < (_lite ? 2 : 5); ++k) {
                const auto number = [&](const char* key) { return station.value(key, 0.0f); };
                // Half the width is the edge, so 0.42 to 0.58 of it strews tufts to both sides of
                // that line: with 24 m, from about 10.1 to 13.9 m from the middle. Odd k go to one
                // side and even k to the other, so the two tufts on phones still serve both edges.
                const float along = _rng.uniform(-1.6f, 1.6f), out = station.value("width", 24.0f) * _rng.uniform(0.42f, 0.58f) * (k % 2 ? 1.0f : -1.0f);
                _tuft({number("x") + number("px") * out + number("tx") * along, number("z") + number("pz") * out + number("tz") * along});
            }
    }

    World& world;
    Dresser& dresser;
    // The seed is fixed, so the same plan gives the same tufts at each start. One more draw
    // anywhere shifts those that follow.
    Random _rng{1986};
    const bool _lite = Settings::phone_lite();
};

}  // namespace

void set_pieces::apply(World& world) {
    // If what is read is not an object, the city stays as it is and the pass ends quietly.
    const Json plan = files::json("data/t549/placements.json");
    if (plan.is_object()) SetPieces(world).all(plan);
}

// Roofs: advertising over the low houses, and whatever cools, vents and receives on the others.
#include "dressing/passes.h"

#include "city/world.h"
#include "core/settings.h"
#include "dressing/city_paint.h"
#include "dressing/dresser.h"

#include "platform/assets.h"
#include "platform/json.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr std::string_view WITH_BILLBOARDS[] = {"shop_row", "diner", "motel", "town_shop", "narrow_shop", "warehouse", "town_wide", "house_3"};
constexpr std::string_view LIVED_IN[] = {"apartment", "deco_hotel", "town_shop", "narrow_shop", "town_wide", "motel"};       // people sunbathe up there
constexpr float BOARDS_APART = 70, BOARD = 7;    // m
constexpr Vec3 BOARD_SOLID{7.3f, 4.9f, 0.8f};

// Phones are asked first, so their range holds even where compat() is true as well.
float seen(float on_phones, float on_the_web, float elsewhere) {        // m
    return Settings::phone_lite() ? on_phones : Settings::compat() ? on_the_web : elsewhere;
}

struct Roof {
    float y = 0;
    // Mind the names: a spot's y is the model's z, and its z is the free radius that furnish()
    // compares with what a thing needs.
    std::vector<Vec3> spots;                     // x and z in the model, and the room around them
    Vec2 free, size;                             // the largest free part

    // Entries that are absent or of the wrong shape are passed over, so a roof may end up without
    // spots or without a free part, and furnish() has to cope with both.
    explicit Roof(const Json& from) {
        y = value_as<float>(from.value("y", Json())).value_or(0);
        for (const auto& spot : value_as<std::vector<std::vector<float>>>(from.value("s", Json())).value_or(std::vector<std::vector<float>>{}))
            if (spot.size() == 3) spots.push_back({spot[0], spot[1], spot[2]});
        const auto big = value_as<std::vector<float>>(from.value("big", Json())).value_or(std::vector<float>{});
        if (big.size() == 4) free = {big[0], big[1]}, size = {big[2], big[3]};
    }
};

// Steel legs, a walkway for the painter, ribs behind the board, and lamps that lean out over the picture.
std::shared_ptr<Mesh> billboard_frame() {
    const Color steel{0.72f, 0.73f, 0.72f}, dark{0.22f, 0.23f, 0.24f};
    CityPaint all;
    const auto box = [&](Vec3 at, Vec3 size, Color color) { all.box({{}, at}, size, color); };
    // The board's middle is 3 m up and its front just behind z = 0, where _billboard() hangs the
    // picture. Move both together.
    box({0, 1.2f, 0.35f}, {7.2f, 0.06f, 0.7f}, steel * 0.8f), box({0, 3, -0.12f}, {7.3f, 3.8f, 0.12f}, {0.80f, 0.77f, 0.70f}), box({0, 2, 0.68f}, {7.1f, 0.04f, 0.04f}, steel);
    for (const float x : {-2.6f, 2.6f}) box({x, 0.9f, -0.15f}, {0.25f, 1.8f, 0.25f}, steel);
    for (const float x : {-3.0f, -1.5f, 0.0f, 1.5f, 3.0f}) box({x, 3, -0.26f}, {0.12f, 3.7f, 0.16f}, steel * 0.85f);
    for (const float x : {-3.5f, 0.0f, 3.5f}) box({x, 1.6f, 0.68f}, {0.04f, 0.8f, 0.04f}, steel);
    for (const float x : {-2.3f, 0.0f, 2.3f}) box({x, 5, 0.3f}, {0.05f, 0.05f, 0.75f}, dark), box({x, 4.93f, 0.7f}, {0.3f, 0.1f, 0.16f}, dark);
    return all.mesh();
}

class Roofer {
public:
    // The loaded nodes go at the end of each if, while the shared meshes live on here. Without the
    // files _details stays empty and _fine_tank null, which _put() and furnish() allow for.
    explicit Roofer(World& world) : world(world), _frame(billboard_frame()) {
        if (const std::unique_ptr<Node> file = Kit::load_glb("kit_detail_t436"))
            for (const Visual* piece : file->all<Visual>()) _details[piece->name] = piece->mesh;
        if (const std::unique_ptr<Node> file = load_model("art/hq_t404/kit/kit_rooftop_tank_lod0.glb"))
            for (const Visual* piece : file->all<Visual>()) _fine_tank = piece->mesh;
    }

    // All choices come from number by remainders, not from chance, so the same house gets the same
    // things at every build.
    void furnish(const World::Building& house, const Roof& roof, int number) {
        // Without an '@' the whole name is the family.
        const std::string_view family = std::string_view(house.model).substr(0, house.model.find('@'));
        const bool sells = roof.size.x > 0 && number % 3 == 1 && std::count(std::begin(WITH_BILLBOARDS), std::end(WITH_BILLBOARDS), family);
        // _billboard() already builds the board when it returns true. If it refuses, the house is
        // furnished like any other.
        const bool board = sells && _billboard(house, roof, number), lived_in = std::count(std::begin(LIVED_IN), std::end(LIVED_IN), family);

        // The first spots get what every house needs, the others what some have.
        const bool tower = house.h > 24 && house.w * house.d > 380;      // machines for a thousand people, on all sides of the roof
        // House 3 has two needed spots, houses 1 and 2 one each. Under a board these needs lapse,
        // and the first spots too get only what is optional.
        const int needs = tower ? int(roof.spots.size()) : number % 3 == 0 ? 2 : 1;
        const auto sunbathe = [&](int k) { return lived_in && !tower && roof.spots[size_t(k)].z >= 2 && (number + k) % 3 == 0; };
        for (int k = 0; k < int(roof.spots.size()); ++k) {
            const Vec3 spot = roof.spots[size_t(k)];
            if (board && _below_board(roof, {spot.x, spot.y}, spot.z)) continue;
            // For the first spot, house 1 gets lot 3, an ACUnit turned by a quarter; house 2 gets
            // 6, a tank if there is room; house 3 gets 9, an antenna.
            const int lot = (number * 13 + k * 7) % 10, other = (number * 11 + k * 5) % 7;
            const Transform at = house.xf * Transform{basis(Vec3{0, lot % 2 ? PI / 2 : 0, 0}), {spot.x, roof.y, spot.y}};
            if (tower) {
                constexpr float LARGE = 1.6f;
                // The two machines stand 1.3 m to either side, unscaled; 2.24 m deep each, they
                // leave about 0.36 m between them.
                if (k % 3 == 2) _put("WaterTank", at, {2.3f, 3.9f, 2.3f}, 420);
                else for (const float side : {-1.0f, 1.0f}) _put("roof_hvac", at * Transform{scaled(Basis{}, {LARGE, LARGE, LARGE}), {0, 0, side * 1.3f}}, Vec3{2.2f, 1.4f, 1.4f} * LARGE, 420);
            } else if (k < needs && !board) {
                if (lot < 6) _put("ACUnit", at, {1.4f, 1.2f, 1}, 220);
                else if (lot < 8 && spot.z >= 2.6f && _fine_tank) _large_tank(at);
                else if (lot < 8 && spot.z >= 1.2f) _put("WaterTank", at, {2.3f, 3.9f, 2.3f}, 220);
                else _put("Antenna", at, {0.3f, 3, 0.3f}, 300);
            } else if (Settings::compat() && (number * 37 + 11) % 100 >= 36) {
                // Drops the optional things of the whole house, as k plays no part: house 1 gives
                // 48 and loses them, house 3 gives 22 and keeps them. Of 100 houses in a row 36
                // keep theirs.
                continue;
            } else if (sunbathe(k)) {
                _terrace(at);
            } else if (spot.z >= 1.4f && other < 4) {
                _put("roof_hvac", at, {2.2f, 1.4f, 1.4f}, seen(120, 150, 320));
            } else {
                // The pair moves together where it is tight: with 1 m of room they stand 0.4 m
                // from the middle, and never more than 0.7 m.
                for (const float side : {-0.5f, 0.5f}) _put("roof_vent", at * Transform{{}, {side * std::min(1.4f, 0.8f * spot.z), 0, 0}}, {0.46f, 0.8f, 0.46f}, seen(80, 100, 220));
            }
        }
        // The count must be tested before sunbathe(), which would otherwise look up spot -1 on an
        // empty roof. Towers need all their spots, so they never get a dish.
        if (number % 4 == 2 && !board && int(roof.spots.size()) > needs + 2 && !sunbathe(int(roof.spots.size()) - 1)) {
            const Vec3 spot = roof.spots.back();
            _put("sat_dish", house.xf * Transform{basis(Vec3{0, PI, 0}), {spot.x, roof.y, spot.y + spot.z / 2}}, {1.2f, 1.6f, 0.8f}, seen(100, 130, 300));
        }
    }

    // Terraces only gather their rugs in one paint; call this once, after the last house, or none
    // are seen.
    void finish() { _rugs.show(world, "RoofRugs", 160, 160); }

private:
    // Both refusals come before anything is built or noted, so false leaves the roof untouched.
    bool _billboard(const World::Building& house, const Roof& roof, int number) {
        const bool turned = roof.size.y > roof.size.x;
        if (std::max(roof.size.x, roof.size.y) <= 6) return false;
        const Transform at = house.xf * Transform{basis(Vec3{0, turned ? PI / 2 : 0, 0}), {roof.free.x, roof.y, roof.free.y}};
        // First come, first served in the order of the buildings; only boards that stand are in
        // the list.
        for (const Vec3 other : _boards)
            if (length(other - at.origin) < BOARDS_APART) return false;
        _boards.push_back(at.origin);
        world.batch.add_mesh("billboard", _frame, at, 600);
        const int which = number * 5 % CityPaint::BILLBOARDS;
        std::shared_ptr<Mesh>& picture = _pictures[which];
        // Each picture's mesh is made at its first use and shared by later boards that show it.
        if (!picture) {
            CityPaint paint;
            paint.picture({}, {BOARD / 2, 0, 0}, {0, BOARD / 4, 0}, CityPaint::BILLBOARD + which, 60);
            picture = paint.mesh();
        }
        world.batch.add_mesh("billboard" + std::to_string(which), picture, at * Transform{{}, {0, 3, 0}}, 600, false);
        _solid("billboard", at, BOARD_SOLID);
        return true;
    }

    // Has to turn the same way as _billboard(). A spot with 1 m of room is taken if it lies within
    // 4.5 m along the board and 1.5 m across it.
    static bool _below_board(const Roof& roof, Vec2 spot, float room) {
        const bool turned = roof.size.y > roof.size.x;
        const Vec2 off = spot - roof.free;
        return std::abs(turned ? off.y : off.x) < BOARD / 2 + room && std::abs(turned ? off.x : off.y) < room + 0.5f;
    }

    // A green rug, an umbrella and two loungers.
    void _terrace(const Transform& at) {
        constexpr Color RUG{0.28f, 0.52f, 0.34f};
        // Lifted by 3 cm so that it doesn't flicker against the roof.
        _rugs.floor(at * Transform{{}, UP * 0.03f}, {3.6f, 3}, CityPaint::CONCRETE, RUG);
        _put(_terraces++ % 2 ? "BeachUmbrella0" : "BeachUmbrella1", at, {0.1f, 2.4f, 0.1f}, 160);
        for (const float side : {-1.0f, 1.0f}) _put("Lounger", at * Transform{{}, {side, 0, 0.2f}}, {0.62f, 0.45f, 1.85f}, 110);
    }

    void _large_tank(const Transform& at) {      // of wood, on six legs; its model stands beside its middle
        // The shift is for the model alone; the solid stays round the spot.
        world.batch.add_mesh("CD_hq_tank", _fine_tank, at * Transform{{}, {-1.87f, 0, 0.47f}}, 260);
        _solid("large tanks", at, {3.6f, 6.2f, 3.6f});
    }

    // The size is that of the solid, in metres and with any scale already in it, since _solid()
    // strips the scale from the place.
    void _put(const std::string& model, const Transform& at, Vec3 size, float range) {
        const auto detail = _details.find(model);
        if (detail != _details.end()) world.batch.add_mesh(model, detail->second, at, range, false);
        else world.batch.add(model, at, range, false);
        _solid(model, at, size);
    }

    void _solid(const std::string& kind, const Transform& at, Vec3 size) {
        // The place is at the foot, the box's origin in its middle, hence half the height.
        world._stand(kind, Solid::box(size), {{unit(at.basis.x), unit(at.basis.y), unit(at.basis.z)}, at.origin + UP * (size.y / 2)});
        world.dresser->count(kind, xz(at.origin));
    }

    World& world;
    std::shared_ptr<Mesh> _frame, _fine_tank;
    std::map<std::string, std::shared_ptr<Mesh>> _details;
    std::map<int, std::shared_ptr<Mesh>> _pictures;
    std::vector<Vec3> _boards;
    CityPaint _rugs;
    int _terraces = 0;
};

}  // namespace

void roofs::apply(World& world) {
    const Json all = files::json("data/qk/bld_roof.json");
    if (!all.is_object()) return;
    // One for all houses, as it remembers where boards stand and which pictures exist.
    Roofer roofer(world);
    // Looked up by the full model name, '@' included; houses without an entry stay bare. Numbers
    // follow the list, so a building put in early changes the roofs of all later ones.
    for (size_t k = 0; k < world.buildings.size(); ++k)
        if (const auto found = all.find(world.buildings[k].model); found != all.end()) roofer.furnish(world.buildings[k], Roof(*found), int(k) + 1);
    roofer.finish();
}

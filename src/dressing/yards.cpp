// Lots without a house: little squares with a tree and a bench, kiosks, and car parks where a street is near.
#include "dressing/car_park.h"
#include "dressing/city_paint.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include "city/world.h"

namespace {

constexpr float NARROWEST = 3, SMALL = 70, LARGE = 420;      // m, m²
constexpr float TO_THE_STREET = 20;              // m: nobody buys or parks in a backyard
constexpr Color STONE{0.80f, 0.74f, 0.66f}, CLAY{0.86f, 0.62f, 0.52f};

class Yards {
public:
    explicit Yards(World& world) : world(world), dresser(*world.dresser) {}

    void furnish(const World::Yard& yard) {
        if (yard.w < NARROWEST || yard.d < NARROWEST) return;
        const float area = yard.w * yard.d;
        const bool street = _street_near({yard.centre.x, yard.centre.z}, TO_THE_STREET + std::max(yard.w, yard.d) / 2);
        if (area < SMALL) rng.uniform() < 0.62f || !street || !_kiosk(yard) ? _corner(yard) : void();
        else if (area < LARGE || rng.uniform() < 0.35f || !street || !car_park(world, paint, {yard.centre.x, yard.centre.z}, std::atan2(yard.u.x, yard.u.y), {yard.d, yard.w}, rng)) _square(yard);
    }

    void finish() {                              // all at once: each new shape makes the next look round slower
        for (const auto& [kind, foot] : _to_plant) dresser.plant(kind, foot);
        paint.show(world, "Yards", 160, 260);
    }

private:
    bool _street_near(Vec2 at, float away) const {
        for (int k = 0; k < 8; ++k)
            if (world.is_road(at.x + away * std::cos(float(k) * PI / 4), at.y + away * std::sin(float(k) * PI / 4))) return true;
        return false;
    }

    static Vec2 _at(const World::Yard& yard, float along_u, float along_v) { return Vec2{yard.centre.x, yard.centre.z} + yard.u * along_u + yard.v * along_v; }

    void _paving(const World::Yard& yard, float part, float height, CityPaint::Paving paving, Color color) {
        const Vec3 middle{yard.centre.x, world.ground_base(yard.centre.x, yard.centre.z) + height, yard.centre.z};
        paint.floor({Dresser::_face({yard.u.x, 0, yard.u.y}), middle}, {yard.d * part, yard.w * part}, paving, color);
    }

    bool _thing(const char* kind, Vec2 at, float heading, Vec2 size) {
        const Dresser::Foot foot{at, heading, size};
        if (!dresser.room(foot)) return false;
        _to_plant.push_back({kind, foot});
        return true;
    }
    bool _palm(Vec2 at) {
        if (!_thing("Palm", at, rng.uniform(0, 2 * PI), {0.9f, 0.9f})) return false;
        world.palm_pts.push_back(at);
        return true;
    }

    void _corner(const World::Yard& yard) {
        const float heading = std::atan2(yard.v.x, yard.v.y);
        _paving(yard, 0.86f, 0.025f, CityPaint::BRICK, CLAY);
        _thing("Planter", _at(yard, 0, 0), heading, {0.84f, 0.84f});
        _thing("Bench", _at(yard, 0, std::min(0.3f * yard.d, 1.6f)), heading, {1.7f, 0.6f});
        _palm(_at(yard, std::min(0.3f * yard.w, 1.8f), -0.2f * yard.d));
        dresser.count("small squares", _at(yard, 0, 0));
    }

    bool _kiosk(const World::Yard& yard) {
        const float scale = std::min({1.0f, yard.w / 3.9f, yard.d / 2.7f});
        const Dresser::Foot foot{_at(yard, 0, 0), std::atan2(yard.v.x, yard.v.y), Vec2{3.6f, 2.4f} * scale};
        if (!dresser.room(foot)) return false;
        Transform at = dresser.on_ground(foot);
        dresser.solid("kiosks", at, Vec3{3.6f, 3, 2.4f} * scale);
        at.basis = scaled(at.basis, {scale, scale, scale});
        world.batch.add("Kiosk" + std::to_string(rng.whole(0, 2)), at, 300);
        _paving(yard, 0.95f, 0.025f, CityPaint::BRICK, CLAY);
        return true;
    }

    void _square(const World::Yard& yard) {
        _paving(yard, 0.80f, 0.025f, CityPaint::CONCRETE, STONE), _paving(yard, 0.74f, 0.035f, CityPaint::BRICK, CLAY);
        _thing("Planter", _at(yard, 0, 0), std::atan2(yard.v.x, yard.v.y), {0.84f, 0.84f});
        for (const float side : {-1.0f, 1.0f}) _thing("Bench", _at(yard, side * 0.3f * yard.w, 0), std::atan2(-side * yard.u.x, -side * yard.u.y), {1.7f, 0.6f});
        const int palms = yard.w * yard.d < 200 ? 2 : 4;
        for (int k = 0; k < palms; ++k) _palm(_at(yard, (k % 2 ? 0.38f : -0.38f) * yard.w, (k < 2 ? -0.38f : 0.38f) * yard.d));
        dresser.count("squares", _at(yard, 0, 0));
    }

    World& world;
    Dresser& dresser;
    Random rng{4242};
    CityPaint paint;
    std::vector<std::pair<const char*, Dresser::Foot>> _to_plant;
};

}  // namespace

void yards::apply(World& world) {
    Yards yards(world);
    for (const World::Yard& yard : world.yard_lots) yards.furnish(yard);
    yards.finish();
}

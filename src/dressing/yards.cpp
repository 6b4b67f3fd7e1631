// Lots without a house: little squares with a palm and a bench, kiosks, and car parks where a street is near.
#include "city/world.h"
#include "dressing/car_park.h"
#include "dressing/garden.h"
#include "dressing/passes.h"

#include <algorithm>

namespace {

// Fills each yard by its area: below SMALL a kiosk or a corner with one palm, from there on a
// square, and from LARGE on perhaps a car park. One Garden holds the paint and the random numbers
// for the whole pass. The public car parks draw on both first, then the yards in their order, and
// finish comes after the last one.
constexpr float NARROWEST = 3, SMALL = 70, LARGE = 420;      // m, m²
constexpr float TO_THE_STREET = 24;              // m: nobody buys or parks in a backyard

class Yards {
public:
    explicit Yards(World& world) : world(world), garden(world, 4242) {}

    void furnish(const World::Yard& yard) {
        if (yard.w < NARROWEST || yard.d < NARROWEST) return;
        const float area = yard.w * yard.d;
        // Measured from the middle of the lot, hence half its longer side on top: 30 by 20 m gives
        // 24 + 15 = 39 m.
        const bool street = garden.street_near(_at(yard), TO_THE_STREET + std::max(yard.w, yard.d) / 2);
        if (area < SMALL) {
            // The kiosk is tried last, since it builds at once; if it fails, the corner still
            // fills the lot.
            if (garden.rng.uniform() < 0.62f || !street || !_kiosk(yard)) _corner(yard);
        } else if (area < LARGE || garden.rng.uniform() < 0.35f || !street || !car_park(world, garden.paint, _at(yard), heading_of(yard.u), {yard.d, yard.w}, garden.rng)) {
            // Also reached when car_park refuses, so a large lot does not stay bare.
            _square(yard);
        }
    }

    Garden& all() { return garden; }

private:
    static Vec2 _at(const World::Yard& yard, float along_u = 0, float along_v = 0) { return xz(yard.centre) + yard.u * along_u + yard.v * along_v; }
    static float _heading(const World::Yard& yard) { return heading_of(yard.v); }

    void _corner(const World::Yard& yard) {
        garden.bricks(_at(yard), _heading(yard), Vec2{yard.w, yard.d} * 0.86f);
        garden.planter(_at(yard), _heading(yard));
        garden.bench(_at(yard, 0, std::min(0.3f * yard.d, 1.6f)), yard.v);
        garden.palm(_at(yard, std::min(0.3f * yard.w, 1.8f), -0.2f * yard.d));
        world.dresser->count("small squares", _at(yard));
    }

    bool _kiosk(const World::Yard& yard) {
        // A lot 3.12 m wide shrinks it to 0.8. The bricks wait for success, as _corner lays its
        // own.
        if (!garden.kiosk(_at(yard), _heading(yard), std::min({1.0f, yard.w / 3.9f, yard.d / 2.7f}))) return false;
        garden.bricks(_at(yard), _heading(yard), Vec2{yard.w, yard.d} * 0.95f);
        return true;
    }

    void _square(const World::Yard& yard) {
        garden.bricks(_at(yard), _heading(yard), Vec2{yard.w, yard.d} * 0.8f, 0.4f);
        garden.planter(_at(yard), _heading(yard));
        for (const float side : {-1.0f, 1.0f}) garden.bench(_at(yard, side * 0.3f * yard.w), yard.u * -side);
        // The first two palms share the edge at -0.38 of the depth; from 200 m² on, two more stand
        // at the opposite one.
        const int palms = yard.w * yard.d < 200 ? 2 : 4;
        for (int k = 0; k < palms; ++k) garden.palm(_at(yard, (k % 2 ? 0.38f : -0.38f) * yard.w, (k < 2 ? -0.38f : 0.38f) * yard.d));
        world.dresser->count("squares", _at(yard));
    }

    World& world;
    Garden garden;
};

}  // namespace

void yards::apply(World& world) {
    Yards yards(world);
    public_car_parks(world, yards.all().paint, yards.all().rng);
    for (const World::Yard& yard : world.yard_lots) yards.furnish(yard);
    yards.all().finish("Yards");
}

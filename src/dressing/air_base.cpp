// The air base: what is painted on its asphalt, lamps along the runway and before the hangars, crates, and the cars of those
// who work there. The runway itself and the ways to it stay free.
#include "city/world.h"
#include "dressing/car_park.h"
#include "dressing/city_paint.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"

#include "platform/random.h"

#include <algorithm>

namespace {

constexpr Color WHITE{0.88f, 0.88f, 0.85f}, YELLOW{0.93f, 0.70f, 0.12f}, RUBBER{0.13f, 0.13f, 0.135f}, REPAIR{0.30f, 0.30f, 0.31f};
constexpr Color OLIVE{0.40f, 0.44f, 0.27f}, PALE_OLIVE{0.54f, 0.56f, 0.38f}, LAMP{1, 0.86f, 0.62f};
constexpr float TAXIWAY = 45, APRON_END = 63;    // m from the runway's middle
constexpr float LINE = 0.3f, ABOVE = 0.03f;      // m

// Places are metres along the runway from its middle, and from there towards the hangars.
class AirBase {
public:
    explicit AirBase(World& world) : world(world), dresser(*world.dresser), way(xz(C::fwd(world.L.runway.h))), aside(right_of(way)) {
        const auto hangars_on = [&](Vec2 side) {
            return std::count_if(world.buildings.begin(), world.buildings.end(), [&](const World::Building& b) { return b.model.starts_with("hangar") && dot(Vec2{b.x, b.z} - _middle(), side) > 0; });
        };
        // Turned round if more hangars stand on the other side, so that a positive distance leads
        // towards them in all that follows. With equal numbers it stays on the right.
        if (hangars_on(aside) < hangars_on(aside * -1)) aside = aside * -1;
        for (const World::Building& b : world.buildings)
            if (b.model.starts_with("hangar")) hangars.push_back(dot(Vec2{b.x, b.z} - _middle(), way));
        // Buildings come in any order, but furnish takes neighbours in this list for neighbours on
        // the ground.
        std::sort(hangars.begin(), hangars.end());
    }

    // Runs once through the whole base, with paint shown last, when everything has been added to
    // it. Fuel places and gaps start at the second hangar, so a single one gets neither, and
    // without hangars just the markings remain. The calls share one dice: another order, or one
    // more throw, moves whatever is placed later.
    void furnish() {
        _mark_runway();
        _mark_taxiway();
        for (const float hangar : hangars) _before_a_hangar(hangar);
        for (const float hangar : hangars) _island(hangar + 9);
        for (size_t k = 1; k < hangars.size(); ++k) _fuel(hangars[k] - 3);
        for (size_t k = 1; k < hangars.size(); ++k) _between_hangars((hangars[k - 1] + hangars[k]) / 2, int(k));
        paint.show(world, "AirBase", 160, 420);
    }

private:
    Vec2 _middle() const { return world.L.runway.p; }
    Vec2 _at(float along, float off) const { return _middle() + way * along + aside * off; }
    // Lays a strip whose length runs along the runway, unless turned. Its middle alone decides
    // whether it lies on asphalt and how high; off the asphalt it is dropped without a word, so
    // callers may aim past the edge.
    void _flat(float along, float off, float long_, float wide, Color color, float above = ABOVE, float turn = 0) {
        const Vec2 p = _at(along, off);
        if (world.is_road(p.x, p.y)) paint.floor({basis(Vec3{0, heading_of(way) + turn, 0}), {p.x, world.ground_base(p.x, p.y) + above, p.y}}, {wide, long_}, CityPaint::CONCRETE, color);
    }

    void _mark_runway() {
        const float half = world.L.runway.len / 2, edge = world.L.runway.w / 2 - 0.8f;
        // Distances count inwards from either end. The bars cover 6 to 28 m, the number 34 to 42,
        // and the broad blocks 53 to 71, so none runs into another.
        for (const float end : {-1.0f, 1.0f}) {
            for (int k = 0; k < 6; ++k)
                for (const float side : {-1.0f, 1.0f}) _flat(end * (half - 17), side * (1.9f + 2.1f * float(k)), 22, 1.1f, WHITE);
            for (const float side : {-1.0f, 1.0f}) _flat(end * (half - 62), side * 6.5f, 18, 2.6f, WHITE);
            _number(end * (half - 38), end);
            for (int k = 0; k < 14; ++k)         // where wheels begin to turn
                _flat(end * (half - 74 + _dice.uniform(-16, 16)), (k % 2 ? 2.1f : -2.1f) + _dice.uniform(-0.9f, 0.9f), _dice.uniform(9, 26), _dice.uniform(0.2f, 0.36f), RUBBER, ABOVE * 0.7f);
        }
        for (const float side : {-1.0f, 1.0f}) {
            // Pieces of 10 m, not one long line, because _flat tests and measures the ground just
            // once for each: so the line follows the ground and stops where the asphalt does.
            for (float along = -half + 5; along < half; along += 10) _flat(along, side * edge, 10, LINE, WHITE);
            for (float along = -half + 2; along <= half; along += 21) {
                const Vec2 p = _at(along, side * (world.L.runway.w / 2 + 0.6f));
                paint.box({{}, {p.x, world.ground_base(p.x, p.y) + 0.07f, p.y}}, {0.26f, 0.14f, 0.26f}, LAMP, 255);
            }
        }
        // Spread from the runway over to the apron; those that miss the asphalt are dropped by
        // _flat.
        for (int k = 0; k < 26; ++k) _flat(_dice.uniform(-half, half), _dice.uniform(-13, 60), _dice.uniform(4, 14), _dice.uniform(3, 7), REPAIR, ABOVE * 0.4f);
    }

    // Its heading in tens of degrees, read by whoever lands: strokes of a seven-part digit.
    void _number(float along, float end) {
        constexpr uint8_t PARTS[10] = {0x3f, 0x06, 0x5b, 0x4f, 0x66, 0x6d, 0x7d, 0x07, 0x7f, 0x6f};        // from the top round to the right, then the middle
        constexpr float HIGH = 8, WIDE = 3, THICK = 0.75f;
        // With a heading of PI / 2 the end at -1 gives 450 - 360 = 90 and reads 09, the other 270
        // and reads 27. Adding 540 keeps the value positive for headings up to three half turns.
        const float degrees = std::fmod(540 - world.L.runway.h * 180 / PI + (end < 0 ? 0 : 180), 360.0f);
        const int tens = std::max(1, int(std::lround(degrees / 10)));
        for (int place = 0; place < 2; ++place) {
            const int digit = place ? tens % 10 : tens / 10;
            const float x = (place ? 1.0f : -1.0f) * 2.6f;
            // The top of a digit points down the runway, away from its own end, so it stands
            // upright for whoever comes in there. Both directions turn with end.
            const auto stroke = [&](float up, float right, bool level) { _flat(along - end * up, -end * (x + right) * _hand(), level ? THICK : HIGH / 2, level ? WIDE : THICK, WHITE); };
            const struct { float up, right; bool level; } STROKES[] = {{HIGH / 2, 0, true},       {HIGH / 4, WIDE / 2, false},   {-HIGH / 4, WIDE / 2, false}, {-HIGH / 2, 0, true},
                                                                       {-HIGH / 4, -WIDE / 2, false}, {HIGH / 4, -WIDE / 2, false}, {0, 0, true}};
            // Bit k of a digit switches stroke k, so the order of STROKES has to match the bits in
            // PARTS.
            for (int k = 0; k < 7; ++k)
                if (PARTS[digit] >> k & 1) stroke(STROKES[k].up, STROKES[k].right, STROKES[k].level);
        }
    }
    // Where the hangars lie to the left, off grows to the left too; this sign keeps the digits
    // from being mirrored.
    float _hand() const { return dot(aside, right_of(way)) > 0 ? 1.0f : -1.0f; }

    void _mark_taxiway() {
        const float half = world.L.runway.len / 2 - 30;
        for (float along = -half + 5; along < half; along += 10) _flat(along, TAXIWAY, 10, LINE, YELLOW);
        for (const float along : {-half, 0.0f, half}) {
            for (float off = 5; off < TAXIWAY; off += 10) _flat(along, off, LINE, 10, YELLOW);
            // Dashes stand 3.5 m apart. The row nearer to the runway has dashes of 3.4 m and looks
            // almost solid, the other has 2.2 m and stays broken.
            for (const float off : {19.0f, 19.8f})       // hold here
                for (const float side : {-3.5f, 0.0f, 3.5f}) _flat(along + side, off, off < 19.5f ? 3.4f : 2.2f, LINE, YELLOW);
        }
    }

    // A way in, a place to stand on both sides of it, and a lamp.
    void _before_a_hangar(float along) {
        // Three pieces of 6 m, centred at 48, 54 and 60, join the taxiway line at 45 to the
        // apron's end at 63.
        for (float off = TAXIWAY + 3; off < APRON_END; off += 6) _flat(along, off, LINE, 6, YELLOW);
        for (const float side : {-1.0f, 1.0f}) {
            _flat(along + side * 13, APRON_END - 7, LINE * 0.6f, 13, WHITE), _flat(along + side * 6.5f, APRON_END - 13.5f, 13, LINE * 0.6f, WHITE);
            _lamp(along + side * 19, APRON_END + 3);
        }
        _crates(along + 15.5f, APRON_END + 3, 3), _crates(along - 16, APRON_END + 2.5f, 2);
        for (const float side : {-1.0f, 1.0f}) _aircraft(along + side * 13, APRON_END - 7.5f);
    }

    // Its nose to the taxiway, chocked and without an engine.
    void _aircraft(float along, float off) {
        constexpr Vec3 SIZE{10.6f, 2.4f, 7.8f};
        constexpr float WHEELS = 0.96f, CLOSE = 60;      // m below its middle; to which it shines
        // Built on the first call and shared by all aircraft after that. If either is missing, no
        // aircraft is placed.
        static const std::shared_ptr<Mesh> plane = standing_vehicle("plane", OLIVE, false), near = standing_vehicle("plane", OLIVE, true);
        const Dresser::Foot foot{_at(along, off), heading_of(aside * -1) + _dice.uniform(-0.08f, 0.08f), xz(SIZE)};
        if (!plane || !near || dresser.why_not(foot, false, true)) return;
        // The mesh has its origin in its middle, 0.96 m above the wheels, so it is lifted by that
        // much. The solid below takes the place on the ground instead.
        const Transform at = dresser.on_ground(foot), body = at * Transform{{}, {0, WHEELS, 0}};
        world.batch.add_mesh("standing plane", near, body, CLOSE);
        world.batch.add_mesh("standing plane far", plane, body, 420, true, CLOSE - 20);
        dresser.solid("standing aircraft", at, SIZE);
    }

    // Out on the apron, beside the taxiway: a lamp, and what waits to be loaded.
    void _island(float along) {
        constexpr float OFF = 33;
        _lamp(along, OFF), _crates(along + 3.2f, OFF, 2), _crates(along - 3.8f, OFF + 0.6f, 3);
        for (const float deep : {-2.0f, 2.0f}) _flat(along - 0.7f, OFF + deep, 14, LINE, YELLOW);
    }

    // Aircraft are filled up here, within a yellow frame.
    void _fuel(float along) {
        constexpr float OFF = 32, LONG = 9, DEEP = 6;
        for (const float side : {-1.0f, 1.0f}) _flat(along, OFF + side * DEEP / 2, LONG, LINE, YELLOW), _flat(along + side * LONG / 2, OFF, LINE, DEEP, YELLOW);
        const float heading = heading_of(way) - PI / 2;          // models lie along their x
        // Puts a model x along the runway and z towards the hangars from the middle of the frame.
        // If the dresser objects, that one is left out and the others still come.
        const auto stand = [&](const char* model, float x, float z, Vec2 size, float high, float turn) {
            const Dresser::Foot foot{_at(along + x, OFF + z), heading + turn, size};
            if (dresser.why_not(foot, false, true)) return;
            const Transform at = dresser.on_ground(foot);
            world.batch.add(model, at, 220);
            dresser.solid(model, at, {size.x, high, size.y});
        };
        stand("FuelTrailer", -0.6f, 0.7f, {4.6f, 1.6f}, 2.1f, _dice.uniform(-0.2f, 0.2f));
        stand("FuelDrums", 3.0f, -1.6f, {2.6f, 1.4f}, 0.9f, _dice.uniform(-0.5f, 0.5f));
        stand("Windsock", -LONG / 2 - 1.5f, 0, {0.3f, 0.3f}, 6.2f, _dice.uniform(-0.4f, 0.4f));
        for (const float x : {-LONG / 2, LONG / 2}) stand("TrafficCone", x, -DEEP / 2, {0.4f, 0.4f}, 0.6f, 0);
    }

    void _lamp(float along, float off) {
        const Dresser::Foot foot{_at(along, off), heading_of(aside * -1), {0.5f, 0.5f}};
        if (!dresser.why_not(foot, false, true)) dresser.lantern(dresser.on_ground(foot).origin);
    }

    void _crates(float along, float off, int count) {
        constexpr Vec3 SIZE{1.5f, 1.05f, 1.1f};
        // Three crates need 3 * 1.5 + 0.2 = 4.7 m; they stand 1.58 m apart and take up 4.66.
        const Dresser::Foot foot{_at(along, off), heading_of(way) + _dice.uniform(-0.1f, 0.1f), {SIZE.x * float(count) + 0.2f, SIZE.z}};
        if (dresser.why_not(foot, false, true)) return;
        const Transform at = dresser.on_ground(foot);
        const auto crate = [&](float x, float y, Color color) {
            const Transform middle = at * Transform{basis(Vec3{0, _dice.uniform(-0.06f, 0.06f), 0}), {x, y + SIZE.y / 2, 0}};
            paint.planks(middle, SIZE, color);
            // Rails and posts are a little larger than the crate, so their faces stand out from
            // the planks and don't share a plane with them.
            for (const float rail : {-0.34f, 0.34f}) paint.box(middle * Transform{{}, {0, rail, 0}}, {SIZE.x + 0.05f, 0.12f, SIZE.z + 0.05f}, color * 0.72f);
            for (const float x : {-0.5f, 0.5f})
                for (const float z : {-0.5f, 0.5f}) paint.box(middle * Transform{{}, {x * SIZE.x, 0, z * SIZE.z}}, {0.12f, SIZE.y + 0.02f, 0.12f}, color * 0.72f);
        };
        // Centred on the place: three crates stand at -1.58, 0 and 1.58, two at -0.79 and 0.79.
        for (int k = 0; k < count; ++k) crate((float(k) - float(count - 1) / 2) * (SIZE.x + 0.08f), 0, k % 2 ? PALE_OLIVE : OLIVE);
        crate(-0.3f, SIZE.y, PALE_OLIVE);
        dresser.solid("crates", at, {foot.size.x, SIZE.y * (count > 2 ? 2.0f : 1.0f), foot.size.y});
    }

    // Cars in one gap, a fence in the next: the others lead out to the street.
    void _between_hangars(float along, int number) {
        // Odd gaps get cars and end two lines further down; even gaps go on to the fence.
        if (number % 2) stalls(world, paint, _at(along, APRON_END - 4), heading_of(aside), {10.8f, 5.2f}, _dice);
        const Dresser::Foot fence{_at(along, APRON_END + 9), heading_of(aside), {6, 0.1f}};
        if (number % 2 || dresser.why_not(fence, false, true)) return;
        // Two panels of 3 m side by side make up the 6 m that were asked for and that become solid
        // as one piece.
        for (const float x : {-1.5f, 1.5f}) world.batch.add("ChainFence", dresser.on_ground({fence.at + way * x, fence.heading, {3, 0.1f}}), 200);
        dresser.solid("fences", dresser.on_ground(fence), {6, 1.35f, 0.1f});
    }

    World& world;
    Dresser& dresser;
    const Vec2 way;
    Vec2 aside;                                  // from the runway towards the hangars
    std::vector<float> hangars;                  // m along the runway
    CityPaint paint;
    // A fixed seed: the same city gets the same base each time.
    Random _dice{1986};
};

}  // namespace

void air_base::apply(World& world) {
    // A city without a runway has a length of 0 here and gets nothing.
    if (world.L.runway.len > 0) AirBase(world).furnish();
}

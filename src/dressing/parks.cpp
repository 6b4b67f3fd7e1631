// Open ground that belongs to no house: groves, kiosks with benches and car parks, and seats where a lawn ends at the beach.
#include "city/world.h"
#include "core/settings.h"
#include "dressing/car_park.h"
#include "dressing/garden.h"
#include "dressing/passes.h"

#include <algorithm>

namespace {

// _open() wants all bits of the ground asked for and none of NOT_HERE.
constexpr uint8_t LAWN = World::F_WALK | World::F_GRASS, NOT_HERE = World::F_ROAD | World::F_WATER | World::F_SAND | World::F_BLDG;
constexpr float FROM_THE_START = 25, ROAD_NEAR = 21;         // m
constexpr std::string_view MOWN = "Fort Sandpiper Air Base";        // nothing stands beside a runway
constexpr Vec2 PARKING{20, 18};                  // m

// Each pass looks for its own kind of ground and leaves alone what earlier ones reserved. _taken
// holds the centres of yards and of chosen squares, so that parks and beach seats keep their
// distance from them.
class Parks {
public:
    explicit Parks(World& world) : world(world), dresser(*world.dresser), garden(world, 1105) {
        for (const World::Yard& yard : world.yard_lots) _taken.push_back(xz(yard.centre));
    }

    void fill_open_ground() {
        const int most_lots = 30, most_parks = 45;
        int lots = 0, parks = 0;
        // Asks for walkable ground of either kind; the code below then tells paving from grass.
        _look_over(24, 5, World::F_WALK, 13, [&](Vec2 at) {
            const float heading = garden.rng.whole(0, 1) ? PI / 2 : 0;
            // The car park comes last in the chain because it is built when its call succeeds. If
            // any test fails, the same spot is offered to a round place.
            if (world.flag(at.x, at.y) & World::F_PAVED && lots < most_lots && garden.street_near(at, ROAD_NEAR) && car_park(world, garden.paint, at, heading, PARKING, garden.rng)) ++lots;
            else if (parks < most_parks && _round_place(at, heading)) ++parks;
        });
    }

    void dress_lawns() {
        const int most = Settings::phone_lite() ? 45 : 90;
        int parks = 0, lots = 0;
        _look_over(22, 4.5f, LAWN, 8, [&](Vec2 at) {
            // Squares found after the limit still went into _taken, so beach seats keep away from
            // them too.
            if (parks + lots >= most) return;
            const float turn = garden.rng.uniform(0, PI), roll = garden.rng.uniform();
            // A roll below 0.22 tries a car park, at most 15 of them, or 7 on a phone. If that
            // fails, the roll is also below 0.42, so the kiosk gets the spot; higher rolls make a
            // grove.
            if (roll < 0.22f && lots < most / 6 && garden.street_near(at, ROAD_NEAR) && car_park(world, garden.paint, at, 0, PARKING - Vec2{2, 2}, garden.rng)) ++lots;
            else if (roll < 0.42f ? _kiosk_park(at, turn) : _grove(at, turn)) ++parks;
        });
    }

    // Benches look out over the sand, palms stand between them.
    void line_beaches() {
        const int most = Settings::phone_lite() ? 140 : 280;
        int spots = 0;
        for (float z = World::OZ + 10; z < 830; z += 8)
            for (float x = World::OX + 10; x < 718 && spots < most; x += 8) {
                if (!dresser._grass_ok(x, z)) continue;
                Vec2 sea;
                bool spoiled = false;
                // Adds up the directions in which sand lies, so sand on opposite sides cancels
                // out. One hit has length 1 and is too little; two neighbouring ones give 1.93 and
                // pass. Road, house or water at any of the 24 points rules the spot out.
                for (const float away : {4.0f, 7.0f})
                    for (int k = 0; k < 12; ++k) {
                        const Vec2 way{std::cos(float(k) * PI / 6), std::sin(float(k) * PI / 6)};
                        const uint8_t there = world.flag(x + way.x * away, z + way.y * away);
                        if (there & World::F_SAND) sea += way;
                        spoiled |= (there & (World::F_ROAD | World::F_BLDG | World::F_WATER)) != 0;
                    }
                if (spoiled || length(sea) <= 1.5f) continue;
                // One metre back from the sand; bench and palm are set further back still.
                const Vec2 out = unit(sea), at = Vec2{x, z} - out;
                if (std::any_of(_taken.begin(), _taken.end(), [&](Vec2 p) { return length(p - at) < 12; })) continue;
                // Counts spots that pass the tests, also those where nothing is put afterwards, so
                // the limit is not the number of seats and palms.
                ++spots;
                const int turn = (int(std::floor(x / 8)) + int(std::floor(z / 8))) % 3;
                if (turn == 0 ? garden.bench(at - out * 2.2f, out) : turn == 1 && garden.palm(at - out * 2.6f + right_of(out) * 1.5f)) dresser.count("seats and palms by the beach", at);
            }
    }

    // What is still bare gets flowers and lanterns in turn, so that no lawn is empty by day, nor dark by night.
    void plant_bare_lawns() {
        constexpr float STEP = 9, BARE = 9;
        const int most = Settings::phone_lite() ? 80 : 240;
        std::vector<Vec2> lawns;
        for (float z = World::OZ + 20; z < 820; z += STEP)
            for (float x = World::OX + 20; x < 708; x += STEP)
                if (_open({x, z}, 1.6f, LAWN) && world.district_at(x, z) != MOWN) lawns.push_back({x, z});
        int things = 0;
        // In mixed order the limit thins the lawns evenly instead of leaving the far end bare.
        for (const int k : Dresser::mixed(int(lawns.size()))) {
            const Vec2 at = lawns[size_t(k)];
            // things grows with each success, so when a lantern is due, places are tried until one
            // takes it.
            const bool lantern = things % 3 == 2;
            const Dresser::Foot foot{at, garden.rng.uniform(0, PI), lantern ? Vec2{0.5f, 0.5f} : Vec2{4.3f, 1.7f}};
            // The first test wants a bare square of 9 m around the spot, the second wants room for
            // the thing itself.
            if (things == most || dresser.taken({at, 0, {BARE, BARE}}) || !dresser.room(foot)) continue;
            if (lantern) dresser.lantern(dresser.on_ground(foot).origin);
            else dresser.plant("LawnBed", foot);
            dresser.count("flowers and lanterns on lawns", at);
            ++things;
        }
    }

    // Wide paved places get palms with a seat in their shade, planters between benches, and lanterns beside planters: a post on its
    // own would stand in everybody's way.
    void fill_bare_paving() {
        constexpr float STEP = 4, BARE = 8, BED = 2.2f, QUAY = 10;           // m; quays have their own things
        const int most = Settings::phone_lite() ? 90 : 520;
        std::vector<Vec2> places;
        for (float z = World::OZ + 20; z < 820; z += STEP)
            for (float x = World::OX + 20; x < 708; x += STEP)
                if (_open({x, z}, 1.7f, World::F_WALK | World::F_PAVED) && world.sea_dist(x, z) > QUAY && world.district_at(x, z) != MOWN) places.push_back({x, z});
        int groups = 0;
        for (const int k : Dresser::mixed(int(places.size()))) {
            const Vec2 at = places[size_t(k)];
            if (groups == most) break;
            // The dresser knows what stands or is reserved; _groups adds a distance of 8 m between
            // the middles of groups.
            if (dresser.taken({at, 0, {BARE, BARE}}) || std::any_of(_groups.begin(), _groups.end(), [&](Vec2 p) { return length(p - at) < BARE; })) continue;
            const Vec2 u = garden.rng.whole(0, 1) ? Vec2{1, 0} : Vec2{0, 1};
            const float from_start = length(at - xz(world.start_pos));
            if (from_start < 12) continue;
            // Even kinds are a palm with one seat. Kind 1 is a planter between two benches, kind 3
            // a planter with a lantern on one side and a bench on the other. Between 12 and 30 m
            // from the start it is kind 1, and nearer than that nothing is set.
            const int kind = from_start < 30 ? 1 : groups % 4;       // the hotel's front is seen over low things
            // A palm asks for a footprint of 0.9 m by itself, so the wider bed is checked first.
            const bool any = kind % 2 ? garden.planter(at, heading_of(u)) : dresser.room({at, 0, {BED, BED}}) && garden.palm(at);
            if (any && kind == 3) _lantern(at + u * 1.3f);
            else if (any) garden.bench(at + u * 2.1f, kind == 1 ? right_of(u) : u);
            if (any && kind % 2) garden.bench(at - u * 2.1f, right_of(u));
            if (!any) continue;
            _groups.push_back(at), ++groups;
            dresser.count("groups on bare paving", at);
        }
    }

    void finish() { garden.finish("Parks"); }

private:
    // Squares of open ground, all of one kind, with room around them.
    template <class Use> void _look_over(float step, float apart, uint8_t ground, float from_houses, const Use& use) {
        for (float z = World::OZ + 20; z < 820; z += step)
            for (float x = World::OX + 20; x < 708; x += step) {
                const Vec2 at{x, z};
                if (!_open(at, apart, ground) || length(at - xz(world.start_pos)) < FROM_THE_START) continue;
                if (std::any_of(_taken.begin(), _taken.end(), [&](Vec2 p) { return length(p - at) < 21; }) || _house_near(at, from_houses)) continue;
                if (dresser.taken({at, 0, {13, 13}}) || world.district_at(x, z) == MOWN) continue;
                _taken.push_back(at);
                use(at);
                // Together with the loop's own step this skips the next square in the row: with a
                // step of 24 the search goes on 48 m further.
                x += step;
            }
    }

    // Looks at 5 by 5 points, apart metres from each other: 5 covers a square of 20 m, 1.6 one of
    // 6.4 m. Obstacles between the points go unnoticed.
    bool _open(Vec2 at, float apart, uint8_t ground) const {
        for (int i = -2; i <= 2; ++i)
            for (int j = -2; j <= 2; ++j)
                if (const uint8_t here = world.flag(at.x + float(i) * apart, at.y + float(j) * apart); (here & ground) != ground || here & NOT_HERE) return false;
        return true;
    }

    // Treats a house as a circle over its longer side: 30 by 12 m with a margin of 13 keeps 28 m
    // from its middle free.
    bool _house_near(Vec2 at, float margin) const {
        return std::any_of(world.buildings.begin(), world.buildings.end(), [&](const World::Building& b) { return length(Vec2{b.x, b.z} - at) < std::max(b.w, b.d) / 2 + margin; });
    }

    bool _round_place(Vec2 at, float turn) {
        const Vec2 u{std::cos(turn), std::sin(turn)}, v = right_of(u);
        // The planter is the centrepiece and goes first, so a refusal ends the work before
        // anything is painted.
        if (!garden.planter(at, turn)) return false;
        if (world.flag(at.x, at.y) & World::F_GRASS) {
            constexpr float RADIUS = 4.2f;      // m
            garden.round_place(at, RADIUS);
            // The paths start 0.2 m inside the rim, so no gap opens between them. The two benches
            // stand on the diagonals, out of the paths' way.
            for (const Vec2 way : {u, v, u * -1, v * -1}) _path(at + way * (RADIUS - 0.2f), way);
            for (const Vec2 way : {unit(u + v), unit(u + v) * -1}) garden.bench(at + way * 3.2f, way * -1);
        } else {
            for (const Vec2 way : {u, v, u * -1, v * -1})
                if (garden.rng.uniform() < 0.75f) garden.bench(at + way * 3.5f, way * -1);
        }
        const int palms = garden.rng.whole(4, 6);
        // The angles go on in sixths of a circle, so with fewer than six palms the gap stays on
        // one side.
        for (int k = 0; k < palms; ++k) garden.palm(at + _way(float(k) * PI / 3 + garden.rng.uniform(-0.3f, 0.3f)) * garden.rng.uniform(6, 9));
        dresser.count("parks", at);
        return true;
    }

    // Over the lawn to the paving around it, if nothing is in the way.
    void _path(Vec2 from, Vec2 way) {
        constexpr float WIDE = 2.2f, LONGEST = 40, STEP = 0.25f, PIECE = 2.5f;       // m
        float far = 0;
        // Walks outwards until it meets paving, and gives up without painting if the grass ends
        // otherwise or the way is longer than 40 m. far ends up as the length of the path.
        for (Vec2 p = from; !(world.flag(p.x, p.y) & World::F_PAVED); p += way * STEP, far += STEP)
            if (far > LONGEST || !(world.flag(p.x, p.y) & World::F_GRASS)) return;
        const Dresser::Foot whole{from + way * (far / 2), heading_of(way), {WIDE, far}};
        if (dresser.taken(whole)) return;
        // Example: 6 m / 2.5 = 2.4 is rounded up to three pieces of 2 m.
        const int pieces = std::max(1, int(std::ceil(far / PIECE)));         // each lies on its own bit of ground
        for (int k = 0; k < pieces; ++k) garden.bricks(from + way * (far * (float(k) + 0.5f) / float(pieces)), whole.heading, {WIDE, far / float(pieces)});
        // Reserved after the look for obstacles, which it would otherwise find itself, and before
        // _round_place() sets out its palms.
        dresser.keep_free(whole);
    }

    bool _kiosk_park(Vec2 at, float turn) {
        const Vec2 u = _way(turn), v = right_of(u);
        if (!garden.kiosk(at, heading_of(v))) return false;
        // The square reaches 4.9 m from the middle: the benches at 4.2 m stand on it, the palms at
        // 5.9 m outside its corners. kiosk() may have turned itself round, which does not matter
        // to a square.
        garden.bricks(at, heading_of(v), {9.8f, 9.8f}, 0.4f);
        for (const float side : {-1.0f, 1.0f}) garden.bench(at + v * (4.2f * side), v * -side);
        for (const float a : {-5.9f, 5.9f})
            for (const float b : {-5.9f, 5.9f}) garden.palm(at + u * a + v * b);
        dresser.count("parks", at);
        return true;
    }

    bool _grove(Vec2 at, float turn) {
        const int tries = garden.rng.whole(6, 9);
        int palms = 0;
        for (int k = 0; k < tries; ++k) palms += garden.palm(at + _way(float(k) * 2 * PI / 9 + garden.rng.uniform(-0.25f, 0.25f)) * garden.rng.uniform(5.5f, 9.5f));
        // Too few for a grove, so no paving or seats follow, but the palms that found room stay in
        // the queue.
        if (palms < 4) return false;
        const Vec2 v = _way(turn);
        garden.round_place(at, 4.2f);
        garden.planter(at, turn);
        for (const float side : {-1.0f, 1.0f}) garden.bench(at + v * (3.2f * side), v * -side);
        dresser.count("parks", at);
        return true;
    }

    // Left out without a word if there is no room for the post.
    void _lantern(Vec2 at) {
        if (const Dresser::Foot foot{at, 0, {0.5f, 0.5f}}; dresser.room(foot)) dresser.lantern(dresser.on_ground(foot).origin);
    }

    static Vec2 _way(float angle) { return {std::cos(angle), std::sin(angle)}; }

    World& world;
    Dresser& dresser;
    Garden garden;
    std::vector<Vec2> _taken, _groups;
};

}  // namespace

void parks::apply(World& world) {
    Parks parks(world);
    // Large things go first, while there is room for them, and small ones fill what is left.
    // finish() must come last, because benches, planters and palms are merely queued until then.
    parks.fill_open_ground();
    parks.dress_lawns();
    parks.line_beaches();
    parks.plant_bare_lawns();
    parks.fill_bare_paving();
    parks.finish();
}

// Where the places are that the story names.
#include "activities/missions.h"
#include "activities/unloading.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/city_presence.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"
#include "pedestrians/street_spot.h"
#include "player/player.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"
#include "vehicles/car_measures.h"

#include "platform/camera.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// Nothing but the ground is there.
bool clear(const Solid& room, const Transform& place, uint32_t of) {
    // An empty list passes too. Terrain is let through because slopes may reach into the room.
    const auto there = physics::overlaps(room, place, of, 16);
    return std::all_of(there.begin(), there.end(), [](const Hit& hit) { return World::is_terrain(hit); });
}

}  // namespace

Vec3 Missions::_player() const { return _game->player_world_pos(); }

Vec3 Missions::_pos(std::string_view place) const {
    // The giver's node floats 1.5 m up; what is wanted is the ground below it.
    if (place == "giver") return giver->position - UP * 1.5f;
    if (place == "helipad") return _world->helipad;
    if (place.starts_with("dist:")) {
        Vec2 sum;
        int lots = 0;
        for (const Layout::Lot& lot : _world->L.lots)
            if (lot.dist == place.substr(5)) sum += lot.c, ++lots;
        // The mean of the lots' centres: two lots at x 100 and 300 give 200. Without a matching
        // lot the start position stands in, which also avoids dividing by zero.
        const Vec3 middle = lots ? Vec3{sum.x / float(lots), 0, sum.y / float(lots)} : _world->start_pos;
        return _world->free_ground(middle, 40, true);
    }
    // This remains the answer for a name that nothing below recognises. Among several matching
    // spawns the last one wins.
    Vec3 at = _world->start_pos;
    if (place.starts_with("safe:"))
        for (const Layout::Place& spawn : _world->spawns)
            if (spawn.title.find(place.substr(5)) != spawn.title.npos) at = spawn.pos;
    if (place.starts_with("poi:") && !_world->br_centres.empty()) {
        std::vector<Vec3> squares;
        for (const Layout::Place& square : _world->br_centres) squares.push_back(square.pos);
        // Sorted by distance from the start, so the number in the name is a rank and not an index
        // into br_centres. Equal distances keep their order.
        std::stable_sort(squares.begin(), squares.end(), [&](Vec3 a, Vec3 b) { return length(a - _world->start_pos) < length(b - _world->start_pos); });
        // "poi:1" takes index 3 * 1 + 2 = 5, the sixth nearest. A number too high ends at the
        // farthest square.
        at = squares[std::min(3 * std::strtoul(std::string(place.substr(4)).c_str(), nullptr, 10) + 2, squares.size() - 1)];
    }
    return _world->free_ground(at, 14, true);
}

// Whoever attacks there comes round a corner: the nearest place out of the picture with a free way to it.
Vec3 Missions::_out_of_sight(Vec3 point, Vec3 others) const {
    constexpr float CREW = 3.5f, SURPRISE = 14, FARTHEST = 60;           // m: around their middle; from him at least; from the point
    const auto unseen = [&](Vec3 at) { return city_presence_t358::unseen(*_world, Camera::current(), at); };
    // Seen from the player, the directions to this place and to the others must be more than 60
    // degrees apart, as the cosine has to be below 0.5.
    const auto other_side = [&](Vec3 at) { return !somewhere(others) || dot(unit(level(at - _player())), unit(level(others - _player()))) < 0.5f; };
    PedRoute nav(*_world);
    for (float r = 0; r <= FARTHEST; r += 4) {
        // One sample per metre of radius keeps neighbours on a ring about 6.3 m apart, whatever
        // its size. Radius 0 tries the point itself.
        const int samples = std::max(1, int(r));
        for (int k = 0; k < samples; ++k) {
            const float angle = 2 * PI * float(k) / float(samples), x = point.x + r * std::cos(angle), z = point.z + r * std::sin(angle);
            const Vec3 at{x, _world->ground_base(x, z), z};
            if (!_world->is_walkable(x, z) || length(at - _player()) < SURPRISE || !other_side(at) || !unseen(at)) continue;
            // Four more points 3.5 m out must be hidden too, or somebody at the edge of the group
            // would be in the picture.
            const bool hides_all = unseen(at + Vec3{CREW, 0, 0}) && unseen(at - Vec3{CREW, 0, 0}) && unseen(at + Vec3{0, 0, CREW}) && unseen(at - Vec3{0, 0, CREW});
            if (hides_all && nav.segment({x, z}, xz(point))) return at;
        }
    }
    // No hidden place was found: they come from where the others are, or at the point itself.
    return somewhere(others) ? others : point;
}

// The nearest piece of road with nothing on it, so that a car can stop there.
Vec3 Missions::_radio_position(std::string_view place) {
    // Searched once per name; after that the place stays the same, even where the search had to
    // fall back on the centre.
    if (const auto known = _radio_positions.find(place); known != _radio_positions.end()) return known->second;
    const Vec3 centre = _pos(place);
    Vec3 best = centre;
    float least = 1e9f;
    for (const Layout::Edge& edge : _world->edges)
        for (size_t i = 0; i + 1 < edge.pts.size(); ++i) {
            const Vec2 a = edge.pts[i], b = edge.pts[i + 1];
            // Measured flat at height 0; the ground's height is added once the point is known to
            // be road. A segment offers only this one point, so if it is blocked the whole segment
            // drops out.
            const Vec3 v = closest_on_segment({centre.x, 0, centre.z}, {a.x, 0, a.y}, {b.x, 0, b.y});
            const float far = length(level(v - centre));
            if (far >= least || !_world->is_road(v.x, v.z) || !_world->is_walkable(v.x, v.z)) continue;
            const Vec3 at{v.x, _world->ground_base(v.x, v.z), v.z};
            // The sphere's lowest point is 0.1 m above the ground. This test comes last, so only
            // places nearer than the best so far reach it.
            if (clear(Solid::sphere(1), {{}, at + UP * 1.1f}, C::L_WORLD | C::L_PROP)) best = at, least = far;
        }
    return _radio_positions[std::string(place)] = best;
}

// Gathers possible places along the lanes, sorts them and takes the first that passes the tests.
// Those tests run only until one succeeds, with the physics query last.
Missions::Kerb Missions::_kerb_near(Vec3 point, std::string_view kind, const std::function<bool(const Kerb&)>& fits) const {
    constexpr float FAR = 80;                    // m
    constexpr float PASSES = 1.85f, NARROW = 30; // m: beside its lane, so that traffic comes by; as much farther may a better street be
    constexpr float COMES = 16;                  // m: who drives or burns so near would run into it, or blow it away
    constexpr float FROM_CORNER = 9;             // m: nobody parks there
    // Placed 0.9 m up, this box reaches from 0.4 to 1.4 m, so a low kerb doesn't count as an
    // obstacle.
    static const Solid room = Solid::box({2.3f, 1, 5.5f});
    const float from_kerb = 1.18f * road_measures(kind).width / 2;
    std::vector<Kerb> kerbs;
    for (int edge = 0; edge < int(_world->edges.size()); ++edge)
        for (const int dir : {0, 1}) {
            const std::vector<Vec2>& lane = _world->lane(edge, dir);
            // On a street 12 m wide with the lane 3 m from the middle, a car 2 m wide stands 6 - 3
            // - 1.18 = 1.82 m beside the lane. On a narrow street the result is 0, and the car
            // stands on the lane itself.
            const float aside = std::max(_world->edges[size_t(edge)].w / 2 - _world->lane_offset(edge) - from_kerb, 0.0f);
            for (size_t k = 0; k + 1 < lane.size(); ++k) {
                const Vec2 way = unit(lane[k + 1] - lane[k]), at = lane[k] + right_of(way) * aside;
                const bool corner = std::min(length(lane[k] - lane.front()), length(lane[k] - lane.back())) < FROM_CORNER;
                // The limit of 80 m applies to the true distance, while far may carry the penalty:
                // with 1.82 m aside, a kerb 20 m away ranks as 50, behind a wider street at 45.
                if (!corner && length(at - xz(point)) < FAR && _world->is_road(at.x, at.y))
                    kerbs.push_back({{at.x, _world->ground_base(at.x, at.y), at.y}, heading_of(way), length(at - xz(point)) + (aside < PASSES ? NARROW : 0)});
            }
        }
    std::sort(kerbs.begin(), kerbs.end(), [&](const Kerb& a, const Kerb& b) { return a.far < b.far; });
    const auto comes = [&](const Kerb& kerb) {
        const auto harms = [&](const Handle<Car>& car) {
            return car && (std::abs(car.get()->spd) > 1 || car.get()->hp <= 0 || car.get()->fire_node) && length(car.get()->position - kerb.at) < COMES;
        };
        return std::any_of(_game->cars.begin(), _game->cars.end(), harms);
    };
    const auto found = std::find_if(kerbs.begin(), kerbs.end(), [&](const Kerb& kerb) {
        return (!fits || fits(kerb)) && !comes(kerb) && clear(room, {basis(Vec3{0, kerb.heading, 0}), kerb.at + UP * 0.9f}, C::L_WORLD | C::L_PROP | C::L_CAR | C::L_CHAR);
    });
    if (found != kerbs.end()) return *found;
    // The second search has no condition, so this recurses once at most. If that fails too, it is
    // free ground near the point, without a heading taken from a lane.
    return fits ? _kerb_near(point, kind) : Kerb{_world->free_ground(point, 30, true)};
}

// Where a mission begins for which he needs a car a pink coupe stands at the kerb, in sight of the ring: best before he sees the place.
// Neither bins nor another car stand between him and its doors.
void Missions::_have_car_ready(bool begins) {
    constexpr float AT_HAND = 40, BESIDE = 6, ON_HIS_WAY = 8, APART = 9, ONE_EACH = 150;           // m
    // Across the car it is 5 m against the 2.3 m of its parking room: 1.35 m free on either side
    // for the doors.
    static const Solid doors = Solid::box({5, 1, 3});
    // During a mission this looks ahead to the following one, but goes on only if the current step
    // is already at the place where that one begins.
    const size_t next = size_t(active() ? cur + 1 : done);
    const auto needs_car = [](const MissionStep& s) { return s.t == "car" || s.t == "chase" || s.t == "escort"; };
    if (next >= M.size() || std::none_of(M[next].steps.begin(), M[next].steps.end(), needs_car) || (active() && _now().at != M[next].giver)) return;
    const Vec3 ring = active() ? goal->position : giver->position;
    const float far = length(level(_player() - ring));
    // Beforehand the car is set down only from this ring of distances: at 70 m from the mark, a
    // kerb within 40 m of it is still at least 30 m from him.
    if (!begins && (far < 70 || far > 120)) return;
    const auto seen = [&](Vec3 at) { return length(level(at - ring)) > BESIDE && length(at - ring) < AT_HAND && !_world->hides(ring + UP * 1.7f, at + UP); };
    const Car* const car = _lent.get();
    // The car lent earlier does if somebody drives it or it is still parked near enough. At the
    // beginning it must also be in sight of the ring, or another is provided.
    if (car && (car->driver || (car->mode == "parked" && (begins ? seen(car->position) : length(car->position - ring) < ONE_EACH)))) return;
    const auto apart = [&](Vec3 at) {
        return std::none_of(_game->cars.begin(), _game->cars.end(), [&](const Handle<Car>& other) { return other && other.get() != car && length(other.get()->position - at) < APART; });
    };
    const auto fits = [&](const Kerb& kerb) {
        // Cars are missing from this query because apart() already keeps them 9 m away. Whether he
        // would see it appear matters only at the beginning, and only once _settled is set.
        return seen(kerb.at) && apart(kerb.at) && !(begins && _settled && _game->traffic.in_sight(kerb.at)) && clear(doors, {basis(Vec3{0, kerb.heading, 0}), kerb.at + UP * 0.9f}, C::L_WORLD | C::L_PROP);
    };
    // Beforehand the search centres 8 m beyond the ring as he approaches: from 100 m away, on a
    // point 108 m from him.
    const Kerb kerb = _kerb_near(begins ? ring : ring + unit(level(ring - _player())) * ON_HIS_WAY, "coupe", fits);
    _lent = _game->traffic._add_car(kerb.at, kerb.heading, {1, 0.25f, 0.6f}, "parked", "coupe");
    _lent.get()->mark(marks::DYN);
}

// Off the road, in sight of the mark: room for so many m in width and length, whose tail points to it.
Missions::Kerb Missions::_off_road_near(Vec3 mark, Vec2 size) const {
    constexpr float FROM = 7, FAR = 30, AROUND = 16;         // m, m, directions
    const Solid room = Solid::box({size.x, 1, size.y});
    // The radius is to the middle: a van 7 m long starts at 10.5 m, so its tail is 7 m from the
    // mark.
    for (float r = FROM + size.y / 2; r < FAR; r += 1)
        for (float k = 0; k < AROUND; ++k) {
            const float heading = 2 * PI * k / AROUND;
            // The heading points away from the mark, and that is what turns the tail towards it.
            const Vec3 along = C::fwd(heading), ahead = along * (size.y / 2), aside = C::right(heading) * (size.x / 2), flat = mark + along * r, at{flat.x, _world->ground_base(flat.x, flat.z), flat.z};
            const auto paved = [&](Vec3 p) { return _world->is_walkable(p.x, p.z) && !_world->is_road(p.x, p.z) && !_world->in_block(p.x, p.z); };
            // The four corners stand for the whole area. The line of sight and the physics query
            // follow only when the ground fits.
            if (paved(at + ahead + aside) && paved(at + ahead - aside) && paved(at - ahead + aside) && paved(at - ahead - aside) && !_world->hides(mark + UP * 1.7f, at + UP) &&
                clear(room, {basis(Vec3{0, heading, 0}), at + UP * 0.9f}, C::L_WORLD | C::L_PROP | C::L_CAR))
                return {at, heading, r};
        }
    // At a kerb the heading follows the lane, so here the tail need not point to the mark.
    return _kerb_near(mark, "van");
}

// Whom he has to meet stands beside the golden mark and waves: there before he can see anybody. Several have come with a van.
void Missions::_have_people_ready() {
    constexpr float COMES = 120, BEHIND = 0.9f, APART = 1.5f;            // m
    const MissionStep& s = _now();
    const Vec3 mark = goal->position - UP * 1.5f;
    // Runs through only while nobody has been placed yet; without the tests of _wait and
    // _crew_waits more people would be added again and again.
    if (s.waits.empty() || !_wait.empty() || _crew_waits || !goal->visible || length(level(_player() - mark)) > COMES) return;
    const bool drove = s.waits.size() > 1;
    const Kerb kerb = _off_road_near(mark, drove ? Vec2{2.6f, 7} : Vec2{1, 1});
    Vec3 tail = kerb.at;
    Car* van = nullptr;
    if (drove) {
        van = _game->traffic._add_car(kerb.at, kerb.heading, {0.95f, 0.95f, 0.9f}, "parked", "van");
        van->mark(marks::DYN);
        tail = kerb.at - van->fwd() * (van->hull.y + BEHIND);
    }
    // Centres the row behind the van: three people stand at -1.5, 0 and 1.5 m, a single one at 0.
    float aside = -APART / 2 * float(s.waits.size() - 1);
    for (const std::string& kind : s.waits) {
        const Vec3 at = _world->free_ground(tail + C::right(kerb.heading) * aside, 4);
        Ped* const one = _game->add<Ped>("Ped");
        // Both ends of his route are the same point, so it leads nowhere; the spot below turns him
        // to the mark.
        one->setup_as(kind, _world, {xz(at), xz(at)}, 0, {});
        one->civ = true;
        one->mark(marks::DYN);
        one->stay_at(std::make_shared<StreetSpot>(StreetSpot{.role = "waiting", .pos = at, .yaw = heading_of(mark - at), .fixed = true}));
        _game->peds.push_back(one);
        _wait.push_back(one);
        aside += APART;
    }
    // The exchange hands the people over and leaves _wait empty. From then on _crew_waits is what
    // tells that they are there.
    if (van) _crew_waits = add<Unloading>("Unloading")->setup(_game, *van, std::exchange(_wait, {}));
}

bool Missions::_radio_road_car() const {
    // On foot this is null and the answer is false.
    const Car* const car = _game->player->car.get();
    return car && drives_on_ground(car->kind);
}

/*
 * Finds out where things may stand, and keeps account of those that do. The constructor fills
 * three grids: walks, what stands already, and ground to be kept free. why_not() asks them along
 * with the world's flags and solids, and whatever is placed is noted at once, so the next question
 * takes it into account. Solids are merely queued until finish(), which has to come after the last
 * of them.
 */
#include "dressing/dresser.h"

#include "city/world.h"
#include "core/settings.h"
#include "dressing/starts.h"
#include "effects/breakables.h"
#include "effects/breakables_kinds.h"

#include "platform/geometry.h"
#include "platform/light.h"
#include "platform/print.h"
#include "platform/random.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr float CELL = 8;                        // m: of the lists of what stands
constexpr float WALK_CELL = 4;
constexpr float SHOULDERS = 0.45f;               // m that walkers need to either side
constexpr float GAP = 0.25f;                     // m between two things
constexpr float UNEVEN = 0.18f;                  // m that the ground may fall below a thing
constexpr float TALLEST_STEP = 0.4f;             // m: over what is lower people walk on

std::pair<int, int> cell(Vec2 p, float size) { return {int(std::floor(p.x / size)), int(std::floor(p.y / size))}; }

// Unit vectors of the foot's own x and z on the ground: at heading 0 they are {1, 0} and {0, 1},
// after a quarter turn {0, -1} and {1, 0}.
Vec2 across(const Dresser::Foot& foot) { return {std::cos(foot.heading), -std::sin(foot.heading)}; }
Vec2 along(const Dresser::Foot& foot) { return {std::sin(foot.heading), std::cos(foot.heading)}; }
// Radius of the circle around the foot, whatever its heading: 2.5 m for one of 3 by 4 m.
float reach(const Dresser::Foot& foot) { return length(foot.size) / 2; }

// Points all over the foot, no more than half a metre apart, its corners among them.
template <class Ask> bool everywhere(const Dresser::Foot& foot, const Ask& ask) {
    // A side of 1.2 m is cut into 3 parts, which gives 4 points 0.4 m apart. Even a foot without
    // size has its corners asked.
    const int columns = std::max(1, int(std::ceil(foot.size.x * 2))), rows = std::max(1, int(std::ceil(foot.size.y * 2)));
    for (int i = 0; i <= columns; ++i)
        for (int j = 0; j <= rows; ++j) {
            const Vec2 p = across(foot) * (foot.size.x * (float(i) / float(columns) - 0.5f)) + along(foot) * (foot.size.y * (float(j) / float(rows) - 0.5f));
            // The first refusal ends the round; why_not() relies on that to keep the reason it
            // found.
            if (!ask(foot.at + p)) return false;
        }
    return true;
}

// Two turned rectangles are apart when they are so along one of their sides.
bool meet(const Dresser::Foot& a, const Dresser::Foot& b, float apart) {
    const Vec2 way = b.at - a.at;
    // Most cheaply first: circles that stay clear of each other need no look at the sides.
    if (length(way) > reach(a) + reach(b) + apart) return false;
    for (const Vec2 axis : {across(a), along(a), across(b), along(b)}) {
        const auto half = [&](const Dresser::Foot& foot) {
            // Half the width of the foot's shadow on this axis. Two unturned feet 2 m and 1 m
            // wide, with a gap of 0.25 m, are apart from 1.75 m between their middles.
            return std::abs(dot(across(foot), axis)) * foot.size.x / 2 + std::abs(dot(along(foot), axis)) * foot.size.y / 2;
        };
        if (std::abs(dot(way, axis)) > half(a) + half(b) + apart) return false;
    }
    return true;
}

Dresser::Foot foot_of(const Transform& at, Vec3 size) { return {xz(at.origin), heading_of(at.basis.z), xz(size)}; }

}  // namespace

// The edge counts as covered.
bool Dresser::Foot::covers(Vec2 p) const { return std::abs(dot(p - at, across(*this))) <= size.x / 2 && std::abs(dot(p - at, along(*this))) <= size.y / 2; }

Dresser::Dresser(World& world) : world(world) {
    _vc_mat = std::make_shared<Material>();
    _vc_mat->name = "painted";
    _vc_mat->vertex_colors = true;
    _vc_mat->rough = 0.85f;
    _vc_mat->metal = 0;

    for (const std::vector<Vec2>& path : world.ped_paths) open_walk(path);
    // There may be no breakables yet; those that stand are noted by the solid size of their kind.
    if (Breakables::I)
        for (const Breakables::Item& item : Breakables::I->items) _note(_standing, foot_of(item.mxf, breakable_kind(item.kind).solid));
    for (const std::vector<Vec2>& rail : world.L.rails)
        for (size_t k = 1; k < rail.size(); ++k) {
            // Each stretch of a rail becomes a narrow foot of its own, turned along it, so a bent
            // rail doesn't block the ground inside its bend.
            const Vec2 way = rail[k] - rail[k - 1];
            _note(_standing, {lerp(rail[k - 1], rail[k], 0.5f), heading_of(way), {0.32f, length(way)}});
        }

    constexpr float DOOR = 1.5f, STEP_OUT = 2;   // m wide and deep
    // The middle lies 1 m out, so the free ground begins at the door and ends 2 m before it.
    for (const Layout::Door& door : world.L.doors) keep_free({door.p + door.n * (STEP_OUT / 2), heading_of(door.n), {DOOR, STEP_OUT}});
    const auto person = [&](Vec3 p) { keep_free({xz(p), 0, {1.6f, 1.6f}}); };
    const auto car = [&](float x, float z, float heading) { keep_free({{x, z}, heading, {2.6f, 5.6f}}); };
    for (const Vec3 p : world.pickups_pos) person(p);
    for (const Vec3 p : world.zombie_pts) person(p);
    for (const auto& place : world.spawns) person(place.pos);
    for (const auto& place : world.items) person(place.pos);
    for (const auto& spot : world.park_spots) car(spot.x, spot.z, spot.h);
    for (const auto& special : world.specials) {
        person(special.door);
        // These vectors hold x, z and heading, not a point in space.
        for (const Vec3 spot : special.cars) car(spot.x, spot.y, spot.z);
        if (special.type == "garage") _keep_drive_free(special);
    }
    constexpr float MARK = 4;                    // m: the story's marks, which are placed as missions place them
    for (const auto& square : world.br_centres) keep_free({xz(world.free_ground(square.pos, 14, true)), 0, {MARK, MARK}});
    for (const Foot& foot : starts::ground(world)) keep_free(foot);
    constexpr float FLIGHT = 30;                 // m behind a ramp in which cars come down
    // For a ramp 10 m long the middle lies 20 m from ramp.p, and the free ground runs from 5 to 35
    // m along its way.
    for (const Layout::Ramp& ramp : world.ramps) keep_free({ramp.p + ramp.d * ((ramp.len + FLIGHT) / 2), heading_of(ramp.d), {ramp.wid + 2, FLIGHT}});
    constexpr float APPROACH = 150, WINGS = 50;  // m before and behind a runway where aircraft fly low
    // A length of 0 means there is no runway. One of 1000 m keeps 1300 m free.
    if (const Layout::Runway& runway = world.L.runway; runway.len > 0) keep_free({runway.p, runway.h, {WINGS, runway.len + 2 * APPROACH}});
    keep_free({xz(world.start_pos), 0, {8, 8}});
    for (const Vec3 p : {world.respawn, world.elevator_down}) keep_free({xz(p), 0, {3, 3}});
}

// From the street to its pad, and as far beyond as a car's nose reaches.
void Dresser::_keep_drive_free(const SpecialPlace& garage) {
    constexpr float WIDE = 5, NOSE = 3, LONGEST = 30;        // m
    const Vec2 pad = xz(garage.pad), to_street = -xz(C::fwd(garage.pad_h));
    float far = 0;
    while (far < LONGEST && !world.is_road(pad.x + to_street.x * far, pad.y + to_street.y * far)) ++far;
    // With the street 10 m away, the middle lies 3.5 m from the pad and the length is 13 m: from 3
    // m behind the pad to the edge of the street. If no road turns up, the search ends at 30 m.
    keep_free({pad + to_street * ((far - NOSE) / 2), garage.pad_h, {WIDE, far + NOSE}});
}

// The path is a ring: its last point is joined to the first. Each step is listed in the cells it
// passes, so _ped_clear() needn't go through all paths.
void Dresser::open_walk(const std::vector<Vec2>& path) {
    for (size_t k = 0; k < path.size(); ++k) {
        const Step step{path[k], path[(k + 1) % path.size()]};
        // Samples lie at most 2 m apart, half a cell. A corner cut between two of them may be
        // missed, which the neighbours searched in _ped_clear() make up for.
        const int pieces = std::max(1, int(std::ceil(length(step.b - step.a) / 2)));
        // No real cell has this number, so the first one is always listed; after that a step
        // enters a cell once, not once per sample.
        std::pair<int, int> last{INT32_MIN, 0};
        for (int i = 0; i <= pieces; ++i)
            if (const auto here = cell(lerp(step.a, step.b, float(i) / float(pieces)), WALK_CELL); here != last) _walks[last = here].push_back(step);
    }
}

void Dresser::light(Vec3 at, Color color, float energy, float range) {
    Light* const light = world.add<Light>("SetLight");
    light->stands = true;
    light->position = at;
    light->color = color;
    light->energy = energy;
    light->range = range;
    light->shine = 0.25f;
}

// Puts up the model, its solid and the light just above the post without asking for room: the
// caller must have done so.
void Dresser::lantern(Vec3 foot) {
    world.batch.add("t549:LampPromenade", {{}, foot}, 240);
    solid("LampPromenade", {{}, foot}, {0.24f, 4.2f, 0.24f});
    light(foot + UP * 4.48f, {1, 0.84f, 0.68f}, Settings::phone_lite() ? 3 : 5.5f, 12);
}

void Dresser::_note(Cells& cells, const Foot& foot) {
    // The foot is listed in each cell that the square around its circle touches. It may stand in
    // several, so that a search from any side comes upon it.
    const float r = reach(foot);
    const auto [x0, z0] = cell(foot.at - Vec2{r, r}, CELL);
    const auto [x1, z1] = cell(foot.at + Vec2{r, r}, CELL);
    for (int x = x0; x <= x1; ++x)
        for (int z = z0; z <= z1; ++z) cells[{x, z}].push_back(foot);
}

bool Dresser::_meets(const Cells& cells, const Foot& foot, float apart) {
    // Widened by the gap, or a neighbour just across a cell's border would be overlooked.
    const float r = reach(foot) + apart;
    const auto [x0, z0] = cell(foot.at - Vec2{r, r}, CELL);
    const auto [x1, z1] = cell(foot.at + Vec2{r, r}, CELL);
    for (int x = x0; x <= x1; ++x)
        for (int z = z0; z <= z1; ++z)
            if (const auto here = cells.find({x, z}); here != cells.end())
                for (const Foot& other : here->second)
                    if (meet(foot, other, apart)) return true;
    return false;
}

// Gives the first reason against the place, or null when there is none. The flags and lists are
// asked before the walls, which need a query of the physics.
const char* Dresser::why_not(const Foot& foot, bool walked_over, bool on_tarmac) const {
    const float ground = world.ground_base(foot.at.x, foot.at.y);
    const char* fault = nullptr;
    everywhere(foot, [&](Vec2 p) {
        const uint8_t here = world.flag(p.x, p.y);
        // The order decides which reason is told when several hold. `on_tarmac` lifts this one
        // alone: the point must still be marked as walkable further down. Height is compared with
        // the middle of the foot, up as well as down.
        fault = here & World::F_ROAD && !on_tarmac                                ? "on the carriageway"
                : here & World::F_WATER || world.ground_base(p.x, p.y) < C::SEA_Y ? "in the water"
                : here & World::F_BLDG                                            ? "in a house"
                : !(here & World::F_WALK)                                         ? "off its ground"
                : std::abs(world.ground_base(p.x, p.y) - ground) > UNEVEN         ? "on uneven ground"
                                                                                  : nullptr;
        return !fault;
    });
    if (fault) return fault;
    if (taken(foot)) return "in another thing";
    if (_meets(_kept, foot, 0)) return "before a door, or where somebody has his place";
    if (world.in_ramp_lane(foot.at.x, foot.at.y, 1 + reach(foot))) return "before a ramp";
    if (!walked_over && !everywhere(foot, [&](Vec2 p) { return _ped_clear(p.x, p.y, SHOULDERS); })) return "on a walk";
    // The box is 1.6 m high around a middle at 1.2 m, so it tests from 0.4 to 2 m above the ground
    // and passes over kerbs and low steps. Terrain is left out below, since a slope isn't a wall.
    const Transform at{basis(Vec3{0, foot.heading, 0}), {foot.at.x, ground + 1.2f, foot.at.y}};
    for (const Hit& hit : physics::overlaps(Solid::box({foot.size.x, 1.6f, foot.size.y}), at, C::L_WORLD, 4))
        if (hit.shape && hit.shape->solid.form != Solid::HEIGHTS) return "in a wall";
    return nullptr;
}

bool Dresser::taken(const Foot& foot) const { return _meets(_standing, foot, GAP); }

Transform Dresser::on_ground(const Foot& foot) const {
    // The lowest of the middle and the four corners counts: on a slope the thing sinks in a little
    // on the high side, and no corner hangs in the air.
    float low = world.ground_base(foot.at.x, foot.at.y);
    for (const float x : {-0.5f, 0.5f})
        for (const float z : {-0.5f, 0.5f}) {
            const Vec2 p = foot.at + across(foot) * (foot.size.x * x) + along(foot) * (foot.size.y * z);
            low = std::min(low, world.ground_base(p.x, p.y));
        }
    return {basis(Vec3{0, foot.heading, 0}), {foot.at.x, low, foot.at.y}};
}

bool Dresser::stand(std::string_view model, const Foot& foot, float height, float range, float scale) {
    // Where there is no room nothing is drawn, queued or noted.
    if (!room(foot)) return false;
    const Transform at = on_ground(foot);
    world.batch.add(model, {scaled(at.basis, {scale, scale, scale}), at.origin}, range);
    // The solid gets the unscaled placement because its size is scaled here already; doing both
    // would count it twice.
    solid(model, at, Vec3{foot.size.x, height, foot.size.y} * scale);
    return true;
}

// `at` is the foot of the thing and `from` the height at which the solid begins; the body itself
// sits in its middle. With 0.5 m from the ground up the middle is at 0.25 m, and as the top is
// above 0.4 m the ground is closed to walkers.
void Dresser::solid(std::string_view kind, const Transform& at, Vec3 size, float from) {
    _solids.push_back({std::string(kind), Solid::box(size), {at.basis, at.origin + UP * (from + size.y / 2)}});
    _claim(kind, foot_of(at, size), from + size.y > TALLEST_STEP);
}

void Dresser::solid_as_seen(std::string_view model, const Transform& at, Vec3 size) {
    // A model that the kit lacks gets no solid, but its ground is claimed all the same.
    if (const auto mesh = Kit::meshes().find(model); mesh != Kit::meshes().end()) {
        std::vector<Vec3> corners;
        for (const Surface& surface : mesh->second->surfaces())
            for (const uint32_t k : surface.indices) corners.push_back(surface.points[k] - middle(mesh->second->box()));
        _solids.push_back({std::string(model), Solid::mesh(std::move(corners), true), {at.basis, at * middle(mesh->second->box())}});
    }
    _claim(model, foot_of(at, size), true);
}

// Nobody is sent or put where it stands.
void Dresser::_claim(std::string_view kind, const Foot& foot, bool too_tall_to_step_on) {
    count(kind, foot.at);
    _note(_standing, foot);
    if (!too_tall_to_step_on) return;
    // Points half a metre apart hit every cell of 1 m whose middle is covered. The answer is
    // always true, so that none is left out.
    everywhere(foot, [&](Vec2 p) {
        const int i = int(std::floor(p.x)), j = int(std::floor(p.y));
        const Vec2 middle{float(i) + 0.5f, float(j) + 0.5f};             // of the cell
        // Only cells covered at their middle are closed: a thing from 3.7 to 4.3 m covers neither
        // 3.5 nor 4.5 and closes none. The bounds are asked before the index is used, or it could
        // point outside the grid.
        if (foot.covers(middle) && World::in_bounds(p.x, p.y)) world.flags[size_t(j - World::OZ) * World::FW + size_t(i - World::OX)] &= uint8_t(~World::F_WALK);
        return true;
    });
}

void Dresser::plant(std::string_view kind, const Foot& foot) {
    Breakables::I->plant(world, {std::string(kind), foot.at, foot.heading});
    const Vec3 size = breakable_kind(kind).solid;
    _note(_standing, {foot.at, foot.heading, xz(size)});
    count(kind, foot.at);
}

// True when no walk passes nearer than `radius`. Samples of a step are at most 2 m apart, and the
// cells around reach at least 4 m, so this holds for radii up to 3 m.
bool Dresser::_ped_clear(float x, float z, float radius) const {
    const Vec3 p{x, 0, z};
    const auto [i, j] = cell({x, z}, WALK_CELL);
    for (int a = i - 1; a <= i + 1; ++a)
        for (int b = j - 1; b <= j + 1; ++b)
            if (const auto here = _walks.find({a, b}); here != _walks.end())
                for (const Step& step : here->second)
                    if (length(p - closest_on_segment(p, {step.a.x, 0, step.a.y}, {step.b.x, 0, step.b.y})) < radius) return false;
    return true;
}

bool Dresser::_grass_ok(float x, float z) const {
    constexpr uint8_t LAWN = World::F_GRASS | World::F_WALK, OTHER = World::F_ROAD | World::F_WATER | World::F_SAND | World::F_BLDG;
    // Both marks of a lawn must be set and none of the others; further flags don't matter.
    return (world.flag(x, z) & (LAWN | OTHER)) == LAWN;
}

Basis Dresser::_face(Vec3 dir) {
    // `dir` needs a level part: straight up or down gives no direction to face.
    const Vec3 z = unit(level(dir));
    return {cross(UP, z), UP, z};
}

std::vector<int> Dresser::mixed(int n) {
    std::vector<int> all(static_cast<size_t>(n));
    std::iota(all.begin(), all.end(), 0);
    // The fixed seed gives the same order for the same n each time, so a city is dressed alike in
    // every run.
    Random rng(4242);
    for (int k = n - 1; k > 0; --k) std::swap(all[size_t(k)], all[size_t(rng.whole(0, k))]);
    return all;
}

std::shared_ptr<Mesh> Dresser::boxes(const std::vector<Piece>& pieces) const {
    Surface all;
    all.material = _vc_mat;
    for (const Piece& piece : pieces)
        World::_tbox(all, piece.at, {1, 0, 0}, piece.along, piece.size.x / 2, piece.size.y / 2, piece.size.z / 2, piece.color);
    return std::make_shared<Mesh>(std::vector<Surface>{std::move(all)});
}

// One answer for each block: asking the city takes a while.
const std::string& Dresser::_district(Vec2 at) {
    constexpr float BLOCK = 24;                  // m
    const auto here = cell(at, BLOCK);
    const auto known = _districts.find(here);
    // The first point asked decides for its whole block: x = 10 and x = 23 share an answer, even
    // if a border runs between them.
    return known != _districts.end() ? known->second : _districts[here] = world.district_at(at.x, at.y);
}

void Dresser::finish() {
    // Until here the queued solids were known to why_not() through the list of what stands, not
    // through the physics. The queue isn't emptied, so a second call would stand them all again.
    for (const Standing& one : _solids) world._stand(one.kind, one.solid, one.at);
    for (const auto& [kind, districts] : _counts) {
        int all = 0;
        std::string where;
        for (const auto& [district, count] : districts) all += count, where += format(", %s %d", district.c_str(), count);
        // Skips the comma and the blank before the first district.
        say("DRESSED %d %s: %s", all, kind.c_str(), where.c_str() + 2);
    }
}

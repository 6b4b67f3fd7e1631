#include "city/world.h"

#include "dressing/passes.h"
#include "dressing/starts.h"

#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>
#include <cstring>

// Reads the city's data and lays it out so that questions are answered quickly.

namespace {

const char* const FLAGS = "data/qk/flags.bin";
const char* const HEIGHTS = "data/qk/height.bin";

template <class T> bool read_grid(const char* path, std::vector<T>& into, size_t count) {
    const auto bytes = files::read(path);
    if (!bytes || bytes->size() != count * sizeof(T)) return warn("%s is missing or has the wrong size", path), false;
    into.resize(count);
    std::memcpy(into.data(), bytes->data(), bytes->size());
    return true;
}

}  // namespace

bool World::_read_files() {
    return L.load() && read_grid(FLAGS, flags, size_t(FW) * FH) && read_grid(HEIGHTS, heights, size_t(FW / 2) * (FH / 2));
}

bool World::load() {
    if (!_read_files()) return false;
    _gather_graph();
    _gather_places();
    _gather_quays();
    _gather_buildings();
    footbridges::open(*this);
    _hotel();
    rng = Random(1986);
    return true;
}

void World::_gather_graph() {
    nodes = L.nodes;
    edges = L.edges;
    node_r.assign(nodes.size(), 0);
    adj.assign(nodes.size(), {});
    std::erase_if(edges, [&](const Layout::Edge& e) {
        return e.pts.size() < 2 || std::min(e.a, e.b) < 0 || std::max(e.a, e.b) >= int(nodes.size());
    });
    for (int i = 0; i < int(edges.size()); ++i) {
        const Layout::Edge& edge = edges[i];
        for (const int end : {edge.a, edge.b}) node_r[end] = std::max(node_r[end], edge.w / 2);
        adj[edge.a].push_back(i);
        if (edge.b != edge.a) adj[edge.b].push_back(i);
    }
}

void World::_gather_places() {
    spawns = L.spawns, items = L.items, br_centres = L.br, specials = L.specials, icons = L.icons;
    park_spots = L.park_spots, ramps = L.ramps, pickups_pos = L.pickups_pos, zombie_pts = L.zombie_pts;
    start_pos = L.start_pos, start_h = L.start_h, respawn = L.respawn, helipad = L.helipad, hotel_top = L.hotel_top;
    elevator_down = L.elevator_down, elevator_up = L.elevator_up;

    more_props.clear(), palm_pts.clear();
    for (const Layout::Prop& prop : L.props)
        if (prop.kind == "Palm") palm_pts.push_back(prop.p);

    ped_paths = L.ped_paths;
    for (std::vector<Vec2>& path : ped_paths) {    // an open walk leads there and back
        if (path.size() < 2 || length(path.front() - path.back()) < 12) continue;
        for (int i = int(path.size()) - 2; i > 0; --i) path.push_back(path[i]);
    }

    std::map<std::string, std::pair<Vec2, int>> sums;
    std::vector<std::string> names;                // districts in the order in which the lots name them
    for (const Layout::Lot& lot : L.lots) {
        auto& [sum, count] = sums[lot.dist];
        if (count++ == 0) names.push_back(lot.dist);
        sum += lot.c;
    }
    district_labels.clear();
    for (const std::string& name : names) district_labels.push_back({name, sums[name].first / float(sums[name].second)});
    starts::clear(*this);
}

bool World::_beach_at(Vec2 end_of_a_quay) const {
    constexpr float BESIDE = 4;                  // m
    const auto sand = [&](float x, float z) { return is_sand(end_of_a_quay.x + x, end_of_a_quay.y + z); };
    return sand(BESIDE, 0) || sand(-BESIDE, 0) || sand(0, BESIDE) || sand(0, -BESIDE);
}

// Where land ends upright: quays, and the long sides of bridges. The height field has a sample every 2 m, too coarse for
// such an edge, so the land behind a quay is raised cell by cell.
void World::_gather_quays() {
    constexpr float APRON = 3;    // m
    quay_h.clear(), _shores.clear();
    const Json file = files::json("data/qk/quay.json");
    const auto points = [](const Json& list) {
        std::vector<Vec2> found;
        for (const auto& p : value_as<std::vector<std::vector<float>>>(list).value_or(std::vector<std::vector<float>>()))
            if (p.size() == 2) found.push_back({p[0], p[1]});
        return found;
    };
    if (file.is_object() && file.contains("runs"))
        for (const Json& run : file["runs"]) {
            Shore shore{points(run.value("p", Json())), points(run.value("n", Json()))};
            if (shore.line.size() >= 2 && shore.out.size() == shore.line.size()) _shores.push_back(std::move(shore));
        }
    for (const std::vector<Vec2>& rail : L.rails) {
        if (rail.size() < 2) continue;
        int wet_right = 0;                       // more places with water on that side than on the other
        const auto right_at = [&](size_t k) {
            const Vec2 way = unit(rail[std::min(k + 1, rail.size() - 1)] - rail[k ? k - 1 : 0]);
            return right_of(way);
        };
        for (size_t k = 1; k < rail.size(); ++k)
            for (const float part : {0.2f, 0.5f, 0.8f}) {
                const Vec2 p = lerp(rail[k - 1], rail[k], part), out = right_at(k) * 2.5f;
                wet_right += is_water(p.x + out.x, p.y + out.y) - is_water(p.x - out.x, p.y - out.y);
            }
        Shore shore{rail, {}};
        for (size_t k = 0; k < rail.size(); ++k) shore.out.push_back(right_at(k) * (wet_right >= 0 ? 1.0f : -1.0f));
        _shores.push_back(std::move(shore));
    }

    for (const Shore& shore : _shores)
        for (size_t k = 1; k < shore.line.size(); ++k) {
            const Vec3 a{shore.line[k - 1].x, 0, shore.line[k - 1].y}, b{shore.line[k].x, 0, shore.line[k].y};
            const Box around = box_around(a, b);
            for (int x = int(std::floor(around.low.x - APRON)); float(x) <= around.low.x + around.size.x + APRON; ++x)
                for (int z = int(std::floor(around.low.z - APRON)); float(z) <= around.low.z + around.size.z + APRON; ++z) {
                    const Vec3 cell{float(x) + 0.5f, 0, float(z) + 0.5f};
                    if (is_water(cell.x, cell.z) || !in_bounds(cell.x, cell.z)) continue;
                    const Vec3 nearest = closest_on_segment(cell, a, b);
                    const bool beside_its_end = (k == 1 && nearest == a && _beach_at(shore.line.front())) || (k + 1 == shore.line.size() && nearest == b && _beach_at(shore.line.back()));
                    if (!beside_its_end && length(cell - nearest) <= APRON) quay_h[(z - OZ) * FW + x - OX] = QUAY_TOP;
                }
        }
}

void World::_gather_buildings() {
    buildings.clear(), yard_lots.clear(), _bld_gf.clear(), _bld_col.clear(), _roofs.clear();
    const Json floors = files::json("data/qk/bld_gf.json"), boxes = files::json("data/qk/bld_col.json"), roofs = files::json("data/qk/bld_roof.json");
    for (const auto& [model, roof] : roofs.items()) _roofs[model] = roof.value("y", 0.0f);
    for (const auto& [model, sides] : floors.items())
        for (const auto& [name, side] : sides.items()) {
            Side wall{name, side.value("d", 0.0f), side.value("gf", 0.0f), side.value("lip", 0.0f), side.value("shop", false), {}};
            for (const Json& run : side.value("runs", Json::array())) wall.runs.push_back({run[0].get<float>(), run[1].get<float>()});
            _bld_gf[model].push_back(std::move(wall));
        }
    for (const auto& [model, list] : boxes.items())
        for (const Json& box : list) {
            const auto sides = value_as<std::vector<float>>(box).value_or(std::vector<float>());
            if (sides.size() == 6) _bld_col[model].push_back({sides[0], sides[1], sides[2], sides[3], sides[4], sides[5]});
            else warn("A box of the house %s is no six numbers: one can walk through it", model.c_str());
        }

    for (int i = 0; i < int(L.lots.size()); ++i) {
        const Layout::Lot& lot = L.lots[i];
        const Vec2 u{std::sin(lot.a), std::cos(lot.a)}, v = left_of(u);
        if (lot.h <= 0 || lot.model.empty()) {
            yard_lots.push_back({{lot.c.x, 0, lot.c.y}, u, v, lot.d, lot.w, i, lot.dist});
            continue;
        }
        const Transform place{basis(Vec3{0, lot.a, 0}), {lot.c.x, ground_base(lot.c.x, lot.c.y), lot.c.y}};
        buildings.push_back({lot.c.x, lot.c.y, lot.d, lot.w, lot.a, lot.h, u, v, lot.col, lot.accent, lot.has_accent, lot.model, place, i});
    }
}

Body* World::_body(Vec3 point) {
    const int x = int(std::floor(point.x / 128)), z = int(std::floor(point.z / 128));
    Handle<Body>& known = _bodies[{x, z}];
    if (Body* const body = known.get()) return body;
    Body* const body = add<Body>(format("Static_%d_%d", x, z));
    body->position = {float(x) * 128 + 64, 0, float(z) * 128 + 64};
    body->moves = Body::NEVER;
    body->layer = C::L_WORLD;
    body->mask = 0;
    known = body;
    return body;
}

Shape* World::_shape(Vec3 point, const Solid& solid, const Transform& at) {
    Shape* const shape = _body(point)->add_shape("", solid);
    shape->set_local(at);
    return shape;
}

void World::_stand(std::string_view name, const Solid& solid, const Transform& place) {
    _shape(place.origin, solid, {place.basis, place.origin - _body(place.origin)->position})->name = name;
}

/*
 * Measures a finished vehicle model against the numbers that the game relies on, and returns one
 * sentence for each fault. An inspection first makes sure that the needed nodes exist, then looks
 * at names, triangles, materials and extras, and ends with the checks for road cars or those for
 * other craft. The checks report through _must(), which fills one shared list, and they go on
 * after a fault, so that one run tells as much as possible. What they measure comes from a few
 * helpers: boxes around nodes or parts, rays shot through the whole model, and distances to its
 * edges. The far tier has less to show and is spared many of the checks.
 */
#include "studio/vehicles/check.h"

#include "platform/geometry.h"
#include "platform/print.h"
#include "studio/vehicles/pictures.h"
#include "vehicles/car_measures.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <map>
#include <set>
#include <sstream>
#include <string>

namespace {

// People, as they sit: measured on the tallest player.
constexpr float TO_CROWN = 0.82f, TO_SHOULDER = 0.53f;           // m up from the hips
// ARM and LEG are the longest straight distances allowed from shoulder to hand and from hips to
// feet. SHOULDER_X counts from the middle of the body towards +x, the side of the hand that is
// tested.
constexpr float SHOULDER_X = 0.17f, ARM = 0.52f, LEG = 0.86f;    // m; arms stay a little bent

// What a ray meets first. With nothing in its way the distance stays infinite and the material
// empty: a test for a near surface then fails, while a test for headroom passes, as it should
// under the open sky.
struct Met { float at = std::numeric_limits<float>::infinity(); std::string material; };

// One tier of one vehicle under inspection.
class Inspection {
public:
    // The model is kept by reference and must outlive the inspection; faults_of() uses both within
    // one expression.
    Inspection(const gltf::Model& model, std::string_view kind, Tier tier) : _model(model), _kind(kind), _tier(tier) {
        // Indexed by the tier's number, so the words must follow the order of Tier's values and
        // cover all of them.
        static const char* TIERS[] = {"speck", "far", "middle", "base", "near"};
        _what = _kind + " (" + TIERS[int(tier)] + ")";
    }
    std::vector<std::string> faults() {
        // The later steps use the result of _model.node() as an index without looking at it; for a
        // missing node that would be a negative one. So nothing else runs until the required nodes
        // are there.
        if (!_complete()) return _faults;
        _names();
        _surfaces();
        _materials();
        _extras();
        _road() ? _road_car() : _craft();
        return _faults;
    }

private:
    const gltf::Model& _model;
    std::string _kind, _what;
    Tier _tier;
    // Mutable, so that the const checks can record what they find. Nothing empties it: a second
    // call of faults() on the same object would add to the first one's list.
    mutable std::vector<std::string> _faults;

    // The numbers are 3 and 4, not 2 and 3, because a method's hidden this counts as the first
    // argument.
    [[gnu::format(printf, 3, 4)]] void _must(bool kept, const char* how, ...) const;
    bool _road() const { return std::any_of(std::begin(ROAD), std::end(ROAD), [&](const RoadMeasures& row) { return row.kind == _kind; }); }
    bool _far() const { return _tier == Tier::FAR; }
    const char* _it() const { return _what.c_str(); }
    // Both indices are used unchecked: the node must exist and have a mesh. _complete() assures
    // that for the required nodes, and loops over other nodes skip those without a mesh first.
    const gltf::Mesh& _mesh(int node) const { return _model.meshes[_model.nodes[node].mesh]; }

    Box _bounds(int node, std::string_view only = "") const;
    Met _ray(Vec3 from, Vec3 way) const;
    bool _complete() const;
    void _names() const;
    void _surfaces() const;
    void _lettering(const gltf::Node& node, const gltf::Surface& s) const;
    void _dents() const;
    void _materials() const;
    void _extras() const;
    Box _of_part(int part, std::string_view material, const char* node = "Body") const;
    float _beside(Vec3 p, std::string_view material = "") const;
    void _road_car() const;
    void _doors(const RoadMeasures& m) const;
    void _wheels(const RoadMeasures& m) const;
    void _cabin(const RoadMeasures& m) const;
    void _hulls() const;
    void _craft() const;
    void _tank() const;
    bool _tells(const Field& field, Vec3 reader) const;
};

void Inspection::_must(bool kept, const char* how, ...) const {
    // The list ends at 21 entries. The arguments are worked out before the call even if the rule
    // is kept, so a message may only use values that exist in either case.
    if (kept || _faults.size() > 20) return;      // the rest follows from these
    va_list what;
    va_start(what, how);
    _faults.push_back(formatted(how, what));
    va_end(what);
}

// Points into the CRAFTS table and is null for a kind that has no row there; whoever calls it has
// to test for that.
const CraftMeasures* craft(std::string_view kind) {
    for (const CraftMeasures& m : CRAFTS) if (m.kind == kind) return &m;
    return nullptr;
}

// Without all nodes there is nothing to measure.
bool Inspection::_complete() const {
    // The names are split at blanks. A far car may lack its steering wheel. A kind that is in
    // neither table is only asked for a Body here, and _craft() reports it later.
    std::istringstream names(_road() ? std::string("Body DoorL DoorR WheelFL WheelFR WheelRL WheelRR") + (_far() ? "" : " Steering") : "Body " + std::string(craft(_kind) ? craft(_kind)->nodes : ""));
    bool complete = true;
    for (std::string name; names >> name;) {
        const int node = _model.node(name);
        const bool stands = node >= 0 && _model.nodes[node].mesh >= 0;
        // The loop goes on after a missing node, so that one run names all of them.
        _must(stands, "%s has no %s", _it(), name.c_str());
        complete &= stands;
    }
    return complete;
}

// In the vehicle's space, of the triangles that are drawn close up.
Box Inspection::_bounds(int node, std::string_view only) const {
    const Transform place = _model.place(node);
    // NOWHERE marks a box that holds nothing yet. The first point replaces it, since joining with
    // it would stretch the box out to that mark. If no triangle matches, the mark remains and
    // callers can ask somewhere().
    Box all{NOWHERE, {}};
    for (const gltf::Surface& s : _mesh(node).surfaces) {
        if (!only.empty() && s.material != only) continue;
        // Going by indices leaves out points that no triangle uses.
        for (uint32_t i : s.indices) {
            const Vec3 p = place * s.points[i];
            all = somewhere(all.low) ? joined(all, Box{p, {}}) : Box{p, {}};
        }
    }
    return all;
}

// Tries every triangle of every node, in the vehicle's space. Callers pass a direction of length
// one, so that the distance comes back in metres. Shadow meshes and coarser levels stand in no
// one's way, as only the near triangles of the nodes' own meshes are tried.
Met Inspection::_ray(Vec3 from, Vec3 way) const {
    Met first;
    for (int n = 0; n < int(_model.nodes.size()); n++) {
        if (_model.nodes[n].mesh < 0) continue;
        const Transform place = _model.place(n);
        for (const gltf::Surface& s : _mesh(n).surfaces)
            for (size_t i = 0; i < s.indices.size(); i += 3) {
                const float at = ray_triangle(from, way, place * s.points[s.indices[i]], place * s.points[s.indices[i + 1]], place * s.points[s.indices[i + 2]]);
                if (at < first.at) first = {at, s.material};
            }
    }
    return first;
}

// The game finds things by their names' beginnings: a lamp called "Wheelie" would turn.
void Inspection::_names() const {
    const int body = _model.node("Body");
    // The doors and wheels that may carry a reserved beginning; together with Body they are also
    // held to the stricter rules at the end of the loop.
    const std::set<std::string> known = {"Body", "DoorL", "DoorR", "DoorRL", "DoorRR", "WheelFL", "WheelFR", "WheelRL", "WheelRR", "WheelF", "WheelR"};
    std::set<std::string> seen;
    std::set<int> meshes;
    for (const gltf::Node& node : _model.nodes) {
        const std::string& name = node.name;
        // Nodes are looked up by name throughout, so of two namesakes only one could be found and
        // measured.
        _must(seen.insert(name).second, "%s has two nodes called %s", _it(), name.c_str());
        // Nodes without a mesh all carry a negative number and must not count as sharing it, hence
        // the test before the insertion.
        _must(node.mesh < 0 || meshes.insert(node.mesh).second, "%s: %s shares its mesh", _it(), name.c_str());
        _must(_kind == "van" || !name.starts_with("KitSWAT"), "%s: %s would vanish", _it(), name.c_str());
        // "WheelFL" passes because it is known, and "Wheel_L1" passes on a tank only; "DoorHandle"
        // is refused on any vehicle.
        for (const char* reserved : {"Wheel", "Door", "Dmg_", "T566"})
            _must(!name.starts_with(reserved) || known.count(name) || (_kind == "tank" && name.starts_with("Wheel_")),
                 "%s: a node may not be called %s", _it(), name.c_str());
        _must(name.find("Prop") == std::string::npos || name == "Prop" || name == "BoatProp", "%s: only a propeller turns as %s does", _it(), name.c_str());
        // What turns must have its axle in itself.
        const Vec3 origin = _model.place(_model.node(name)).origin;
        // A node that stands on the vehicle's own origin is exempt. Any other must have its origin
        // less than 15 cm from the box around its own triangles.
        if (node.mesh >= 0 && !_mesh(_model.node(name)).surfaces.empty() && length(origin) > 0)
            _must(distance(origin, _bounds(_model.node(name))) < 0.15f, "%s: %s turns about a point %.2f m beside it", _it(), name.c_str(), distance(origin, _bounds(_model.node(name))));
        if (!known.count(name) && name != "Steering" && name != "Prop" && name != "BoatProp") continue;
        _must(node.parent == _model.nodes[body].parent, "%s: %s must stand beside Body", _it(), name.c_str());
        // _beside() moves a point into a node's space by subtracting the origin alone, which
        // counts on Body and Steering being neither turned nor scaled.
        _must(node.rotation == Quat{} && node.scale == Vec3{1, 1, 1}, "%s: %s is turned or scaled", _it(), name.c_str());
    }
}

// Parts are cut out of the meshes by the numbers that their points carry.
void Inspection::_surfaces() const {
    // A point carries its part's number in uv2.x, in steps of 1/64, and the fraction is cut off:
    // 0.08 * 64 = 5.12 means part 5. The three corners of a triangle must agree, or it could not
    // be assigned to one part.
    for (const gltf::Node& node : _model.nodes) {
        if (node.mesh < 0) continue;
        const bool body = node.name == "Body", door = node.name.starts_with("Door"), wheel = node.name.starts_with("Wheel");
        std::map<std::array<long, 3>, int> panes;                        // which pane each millimetre of glass belongs to
        for (const gltf::Surface& s : _model.meshes[node.mesh].surfaces) {
            const char* what = s.material.c_str();
            // A surface may be empty close up if it has coarser levels that are drawn instead.
            _must(!s.indices.empty() || !s.coarser.empty(), "%s: %s of %s has no triangles", _it(), what, node.name.c_str());
            _must(s.uv2.size() == s.points.size() && s.normals.size() == s.points.size(), "%s: %s of %s lacks lists", _it(), what, node.name.c_str());
            _lettering(node, s);
            for (size_t i = 0; i < s.indices.size(); i += 3) {
                const int part = int(s.uv2[s.indices[i]].x * 64);
                for (int k = 1; k < 3; k++)
                    _must(int(s.uv2[s.indices[i + k]].x * 64) == part, "%s: a triangle of %s belongs to two parts", _it(), node.name.c_str());
                // Body, doors and wheels each have their own set of permitted parts; on any other
                // node every number passes.
                _must(body ? part != HUBCAP && part < 16 && part != MIRROR_L && part != MIRROR_R : door ? part == 0 || part == MIRROR_L || part == MIRROR_R || part >= GLASS_L :
                     wheel ? part == 0 || part == HUBCAP : true, "%s: part %d has no place on %s", _it(), part, node.name.c_str());
                _must(s.material != "Tire" || part != HUBCAP, "%s: a tyre is no hubcap", _it());
                _must(!door || s.material != "Glass" || (part != MIRROR_L && part != MIRROR_R), "%s: a mirror of %s would break as a pane", _it(), node.name.c_str());
                if (s.material != "Glass" || _far()) continue;
                if (door) {
                    const Part pane = node.name == "DoorL" ? GLASS_L : node.name == "DoorR" ? GLASS_R : node.name == "DoorRL" ? GLASS_RL : GLASS_RR;
                    _must(part == pane, "%s: glass of %s is part %d, not its pane", _it(), node.name.c_str(), part);
                }
                if (!body) continue;
                // This counts on the panes of the body lying between GLASS_FRONT and GLASS_R in
                // the order of Part.
                _must(part >= GLASS_FRONT && part <= GLASS_R, "%s: glass of the body belongs to no pane", _it());
                for (int k = 0; k < 3; k++) {
                    // Points are compared after rounding to millimetres: x = 0.4123 and x = 0.4119
                    // both become 412. The first pane to use such a spot keeps it, and a different
                    // pane at the same spot is a fault. The map is new for each node, so glass of
                    // a door may meet glass of the body.
                    const Vec3 p = s.points[s.indices[i + k]] * 1000;
                    const auto at = panes.try_emplace({std::lround(p.x), std::lround(p.y), std::lround(p.z)}, part).first;
                    _must(at->second == part, "%s: panes %d and %d touch", _it(), at->second, part);
                }
            }
        }
    }
    // The limit is loosest for the tiers that are neither far nor base. Among far models a craft
    // may have about four times as many triangles as a car.
    const size_t most = _far() ? (_road() ? 1100 : 4500) : _tier == Tier::BASE ? 8300 : 26000;
    size_t drawn = 0, shadows = 0;
    std::vector<size_t> levels(2);
    for (const gltf::Node& node : _model.nodes) {
        if (node.mesh < 0) continue;
        const gltf::Mesh& mesh = _model.meshes[node.mesh];
        drawn += mesh.triangles();
        if (mesh.shadow >= 0) shadows += _model.meshes[mesh.shadow].triangles();
        // Only the first two coarser levels are counted, summed over all surfaces of all nodes.
        for (const gltf::Surface& s : mesh.surfaces)
            for (size_t l = 0; l < s.coarser.size() && l < 2; l++) levels[l] += s.coarser[l].size() / 3;
    }
    _must(drawn <= most, "%s has %zu triangles, at most %zu", _it(), drawn, most);
    if (_far()) return;
    _must(shadows > 50 && shadows <= 500, "%s casts its shadow with %zu triangles", _it(), shadows);
    _must(levels[0] > 300 && levels[0] <= 3600 && levels[1] > 100 && levels[1] <= (_road() ? 1200 : 2100), "%s: coarser levels of %zu and %zu triangles", _it(), levels[0], levels[1]);
}

// What is written must be read from left to right, on both sides of a car.
void Inspection::_lettering(const gltf::Node& node, const gltf::Surface& s) const {
    if (s.material != "Plate" && s.material.find("Livery") == std::string::npos) return;
    for (size_t i = 0; i < s.indices.size() && s.uv.size() == s.points.size(); i += 3) {
        const Vec2 a = s.uv[s.indices[i]], b = s.uv[s.indices[i + 1]] - a, c = s.uv[s.indices[i + 2]] - a;
        // This is twice the signed area of the triangle in the picture. In glTF v grows downwards,
        // so a triangle that runs counterclockwise on the vehicle runs clockwise here: (0,1),
        // (1,1), (0,0) gives 1 * -1 - 0 * 0 = -1. A positive value means a mirrored picture; zero
        // passes.
        _must(b.x * c.y - b.y * c.x <= 0, "%s: %s on %s reads backwards", _it(), s.material.c_str(), node.name.c_str());
    }
}

// Dents need points to push in: half of the painted metal, at least, has them close together, and nowhere are they far apart.
void Inspection::_dents() const {
    constexpr float CLOSE = 0.15f, FAR_APART = 0.25f;  // m
    // The mean edge comes first because sorting pairs goes by the first value.
    std::vector<std::pair<float, float>> faces;        // mean edge, area
    float all = 0, sum = 0, longest = 0;
    for (const char* node : {"Body", "DoorL", "DoorR", "DoorRL", "DoorRR"}) {
        if (_model.node(node) < 0) continue;
        const Vec3 at = _model.place(_model.node(node)).origin;
        for (const gltf::Surface& s : _mesh(_model.node(node)).surfaces) {
            const auto paint = std::find_if(_model.materials.begin(), _model.materials.end(), [&](const gltf::Material& m) { return m.name == s.material; });
            // Paint is whatever has a clear coat, whatever its name.
            if (paint == _model.materials.end() || paint->coat <= 0) continue;
            for (size_t i = 0; i < s.indices.size(); i += 3) {
                const Vec3 a = s.points[s.indices[i]], b = s.points[s.indices[i + 1]], c = s.points[s.indices[i + 2]], out = cross(b - a, c - a);
                const float area = length(out) / 2;
                // The cross product is twice as long as the area, so 1.4 stands for a normal whose
                // upward share exceeds 0.7, which is a slope of less than about 45 degrees. Such
                // faces above OVERHEAD, the roof for one, may be coarse.
                if (a.y + at.y > OVERHEAD && out.y > 1.4f * area) continue;
                faces.push_back({(length(b - a) + length(c - b) + length(a - c)) / 3, area});
                all += area;
                longest = std::max({longest, length(b - a), length(c - b), length(a - c)});
            }
        }
    }
    _must(longest <= FAR_APART, "%s: an edge on its paint is %.3f m long", _it(), longest);
    std::sort(faces.begin(), faces.end());
    // Walks from the finest faces to the coarsest until half of the area is behind it; the edge
    // reached there is the median by area. With 1 m² each at 0.10, 0.14 and 0.20 m, the sum passes
    // 1.5 at the second face, and 0.14 is accepted.
    for (const auto& [edge, area] : faces)
        if ((sum += area) > all / 2) return _must(edge <= CLOSE, "%s: points on its paint lie %.3f m apart", _it(), edge);
    // Only reached when there is no painted area, as half of nothing can't be exceeded.
    _must(false, "%s wears no paint", _it());
}

void Inspection::_road_car() const {
    const RoadMeasures& m = road_measures(_kind);
    const Box body = _bounds(_model.node("Body"));
    const Vec3 high = body.low + body.size;
    // The two ends may add up to 8 cm at most, so the middle of the body lies within 4 cm of z =
    // 0.
    _must(std::abs(body.size.z - m.length) < 0.10f && std::abs(high.z + body.low.z) < 0.08f, "%s is %.3f m long, from %.3f", _it(), body.size.z, body.low.z);
    // Only the Body node is measured; mirrors belong to the doors, and _doors() limits how far
    // they reach.
    _must(std::abs(body.size.x - m.width) < 0.08f, "%s is %.3f m wide", _it(), body.size.x);
    _must(std::abs(high.y - m.roof) < 0.08f, "%s is %.3f m high", _it(), high.y);
    _must(body.low.y > 0.10f && body.low.y < 0.42f, "%s clears the ground by %.3f m", _it(), body.low.y);
    // Taxis and police cars wear their own paint on the hood, so it has to be sought under that
    // name. Without any such triangles the box stays nowhere and the rule is kept.
    const Box hood = _of_part(HOOD, _kind == "taxi" ? "TaxiYellow" : _kind == "police" ? "PoliceBlack" : "Paint");
    _must(!somewhere(hood.low) || hood.low.y > 0.42f, "%s: the engine below its hood would hang out, %.2f m up", _it(), hood.low.y);
    _doors(m);
    _wheels(m);
    // The far tier is done here; seats, flanks, dents, panes and bumpers are asked of the closer
    // ones only.
    if (_far()) return;
    _cabin(m);
    _hulls();
    _dents();
    for (const auto& [part, material] : {std::pair{GLASS_FRONT, "Glass"}, {BUMPER_F, ""}, {BUMPER_R, ""}})
        _must(somewhere(_of_part(part, material).low), "%s lacks part %d", _it(), part);
}

// Bullets and players hit boxes that the game knows by heart: above the belt the body must stand where they are.
void Inspection::_hulls() const {
    const auto stands_at = [&](Vec3 side) {
        // The ray starts half a metre outside the expected point and flies inwards, so the rest
        // after subtracting 0.5 is the error: a hit after 0.58 m means that the side lies 8 cm too
        // far in, and a negative value that it sticks out.
        const float off = _ray(side + Vec3{0.5f, 0, 0}, {-1, 0, 0}).at - 0.5f;
        _must(std::abs(off) < 0.12f, "%s: at height %.2f, z %.2f its side is %.3f m beside what one bumps into", _it(), side.y, side.z, off);
    };
    for (const Cabin& cabin : CABINS)
        if (cabin.kind == _kind && _kind != "convertible") stands_at(cabin.at + Vec3{cabin.size.x / 2, 0, 0});
    if (_kind == "wedge") stands_at({0.755f, 0.920f, -0.25f});
    if (_kind == "ambulance") stands_at({0.957f, 1.750f, -1.24f});
}

void Inspection::_doors(const RoadMeasures& m) const {
    for (const std::string name : {"DoorL", "DoorR"}) {
        const int node = _model.node(name);
        const Vec3 hinge = _model.place(node).origin;
        const Box leaf = _bounds(node);
        const float side = name == "DoorL" ? 1 : -1, front = leaf.low.z + leaf.size.z;
        // The hinge belongs 5 cm inside the flank, give or take 4: on a car 1.80 m wide, 0.85 m
        // from the middle.
        _must(std::abs(hinge.x * side - m.width / 2 + 0.05f) < 0.04f && std::abs(hinge.z - m.hinge_z) < 0.02f, "%s: %s hangs at x %.2f, z %.2f", _it(), name.c_str(), hinge.x, hinge.z);
        // Only 3 cm of the leaf may reach ahead of the hinge, as that piece swings the other way
        // when the door opens.
        _must(front < hinge.z + 0.03f && std::abs(leaf.low.z - m.door_end_z) < 0.06f, "%s: %s reaches from %.2f to %.2f", _it(), name.c_str(), leaf.low.z, front);
        _must(leaf.low.y >= 0.27f && leaf.low.y <= 0.52f, "%s: %s begins %.2f m up", _it(), name.c_str(), leaf.low.y);
        if (_far()) continue;
        _must(somewhere(_of_part(side > 0 ? MIRROR_L : MIRROR_R, "Mirror", name.c_str()).low), "%s: %s has no mirror", _it(), name.c_str());
        const Box pane = _bounds(node, "Glass");
        _must(_kind == "convertible" || std::abs(pane.low.y - m.belt) < 0.16f, "%s: the pane of %s begins %.2f m up", _it(), name.c_str(), pane.low.y);
        _must((side > 0 ? leaf.low.x + leaf.size.x : -leaf.low.x) < m.width / 2 + 0.18f, "%s: the mirror of %s catches on others", _it(), name.c_str());
        // Its handle sticks out of the metal, where a hand reaches for it.
        const Vec3 grip{side * (m.width / 2 + 0.3f), m.belt - 0.076f, m.door_end_z + 0.14f};
        // The first thing on the way in answers, so a handle that lies beneath the metal gives the
        // paint's name instead of Chrome.
        const Met handle = _ray(grip, {-side, 0, 0});
        _must(handle.material == "Chrome", "%s: no handle on %s, but %s", _it(), name.c_str(), handle.material.c_str());
    }
}

void Inspection::_wheels(const RoadMeasures& m) const {
    for (const std::string name : {"WheelFL", "WheelFR", "WheelRL", "WheelRR"}) {
        const int node = _model.node(name);
        const Vec3 axle = _model.place(node).origin;
        // _materials() asks no tyre of a far model, so there the whole wheel is measured in its
        // place, and with more slack.
        const Box all = _bounds(node), tire = _bounds(node, _far() ? "" : "Tire");
        // In "WheelFL" letter 5 tells front from rear and letter 6 left from right; left is +x.
        _must(std::abs(axle.x * (name[6] == 'L' ? 1 : -1) - m.wheel_x) < 0.01f, "%s: %s stands %.2f m to the left", _it(), name.c_str(), axle.x);
        _must(std::abs(axle.z - (name[5] == 'F' ? m.front_z : m.rear_z)) < 0.01f, "%s: %s stands at %.2f", _it(), name.c_str(), axle.z);
        const float slack = _far() ? 0.03f : 0.008f;
        _must(std::abs(tire.low.y) < slack, "%s: %s is %.3f m off the ground", _it(), name.c_str(), tire.low.y);
        _must(std::abs(middle(tire).y - axle.y) < slack && std::abs(middle(tire).z - axle.z) < slack, "%s: %s does not run true", _it(), name.c_str());
        _must(std::abs(tire.size.y / 2 - m.wheel_radius) < slack, "%s: %s measures %.3f m", _it(), name.c_str(), tire.size.y / 2);
        _must(std::abs(tire.size.x - m.wheel_width) < slack, "%s: %s is %.3f m wide", _it(), name.c_str(), tire.size.x);
        _must(all.size.x < tire.size.x + 0.004f && all.size.y < tire.size.y + 0.001f, "%s: something sticks out of %s", _it(), name.c_str());
        if (_far()) continue;
        // A point of the interior must either stay 9 cm inwards of the tyre, or lie more than 4 cm
        // outside its circle as seen from the side.
        for (const gltf::Surface& s : _mesh(_model.node("Body")).surfaces)
            for (const Vec3 p : s.points)
                _must(s.material != "Interior" || std::abs(p.x) < m.wheel_x - m.wheel_width / 2 - 0.09f || length(side(p) - side(axle)) > m.wheel_radius + 0.04f,
                      "%s: a seat stands in the arch of %s", _it(), name.c_str());
        // These points are in the wheel's own space, where the axle runs through zero. With a
        // radius of 0.33 m, anything but the tyre has to end before 0.32 m.
        for (const gltf::Surface& s : _mesh(node).surfaces)       // a flat tyre sinks in around its rim
            for (const Vec3 p : s.points) if (s.material != "Tire") _must(length(Vec2{p.y, p.z}) < 0.97f * m.wheel_radius, "%s: %s of %s reaches through the tyre", _it(), s.material.c_str(), name.c_str());
    }
}

// What all triangles of one part take up, in its node's space; no material: of any.
Box Inspection::_of_part(int part, std::string_view material, const char* node) const {
    // No transform is applied: a box for a door is relative to its hinge, and callers must allow
    // for that.
    Box all{NOWHERE, {}};
    for (const gltf::Surface& s : _mesh(_model.node(node)).surfaces)
        for (uint32_t i : s.indices)
            if ((material.empty() || s.material == material) && int(s.uv2[i].x * 64) == part) all = somewhere(all.low) ? joined(all, Box{s.points[i], {}}) : Box{s.points[i], {}};
    return all;
}

// How near the body or its steering wheel comes to a point, in m.
float Inspection::_beside(Vec3 p, std::string_view material) const {
    // Stays this large if no triangle matches, so that a limit in centimetres fails.
    float nearest = 1e9f;
    for (const int node : {_model.node("Body"), _model.node("Steering")}) {
        if (node < 0) continue;
        const Vec3 from = p - _model.place(node).origin;
        // Distances are taken to the edges of triangles, not to their faces: a point 1 cm above a
        // large triangle, but 10 cm from its nearest edge, counts as 10 cm away. That suits thin
        // things such as bars and rims.
        for (const gltf::Surface& s : _mesh(node).surfaces)
            for (size_t i = 0; i < s.indices.size(); i += 3)
                for (int k = 0; k < 3 && (material.empty() || s.material == material); k++)
                    nearest = std::min(nearest, length(from - closest_on_segment(from, s.points[s.indices[i + k]], s.points[s.indices[i + (k + 1) % 3]])));
    }
    return nearest;
}

// A seat below, a floor under the feet, room over the head, the wheel within reach, and glass to look through.
void Inspection::_cabin(const RoadMeasures& m) const {
    for (const float side : {1.0f, -1.0f}) {
        const char* who = side > 0 ? "driver" : "passenger";
        // Only the driver's seat slides, and its recline fades with that: half of it is left at 6
        // cm, none from 12 cm on.
        const float slide = side > 0 ? m.slide : 0, lies = m.recline * std::clamp(1 - slide / 0.12f, 0.0f, 1.0f);
        const Vec3 hips{m.seat.x * side, m.seat.y, m.seat.z + slide}, feet{m.feet.x * side, m.feet.y, m.feet.z}, up{0, std::cos(lies), -std::sin(lies)};
        const Vec3 crown = hips + up * TO_CROWN, eyes = hips + up * 0.70f + Vec3{0, 0, 0.08f};
        // The rays start 15 cm above the hips, so that they don't begin inside the cushion. A hit
        // after 0.25 m puts the seat 10 cm below the hips, which is what the next rule wants.
        const Met seat = _ray(hips + Vec3{0, 0.15f, 0.05f}, {0, -1, 0}), floor = _ray(feet, {0, -1, 0});
        _must(std::abs(seat.at - 0.25f) < 0.03f, "%s: the %s sits %.3f m too low", _it(), who, seat.at - 0.25f);
        const float thigh = _ray(hips + Vec3{0, 0.15f, 0.22f}, {0, -1, 0}).at - 0.25f;
        _must(std::abs(thigh) < 0.05f, "%s: the seat ends under the %s's thighs, %.3f m", _it(), who, thigh);
        _must(floor.at > 0.05f && floor.at < 0.13f, "%s: the floor is %.3f m below the %s's feet", _it(), floor.at, who);
        _must(length(feet - hips) < LEG, "%s: the %s's feet are %.2f m from his hips", _it(), who, length(feet - hips));
        const Met ahead = _ray(eyes, unit(Vec3{0, -0.05f, 1})), beside = _ray(eyes + Vec3{0, -0.04f, 0.05f}, {side, 0, 0});
        _must(ahead.material == "Glass", "%s: the %s looks ahead at %s", _it(), who, ahead.material.c_str());
        if (_kind == "convertible") continue;
        _must(beside.material == "Glass", "%s: the %s looks sideways at %s", _it(), who, beside.material.c_str());
        // One look every 11.25 degrees, slightly upwards; i = 8 looks to +x. An infinite distance
        // means a gap in the cabin.
        for (int i = 0; i < 32; i++)          // people aboard are shot through panes: no opening may lack its own
            _must(_ray(eyes, unit(Vec3{std::sin(i * PI / 16), 0.03f, std::cos(i * PI / 16)})).at < 10, "%s: wind blows into the %s's face, %d degrees from ahead", _it(), who, i * 360 / 32);
        // The ray starts 10 cm below the crown. From the crown itself it would begin above a roof
        // that is too low and miss it; this way such a roof gives a negative number.
        const float roof = _ray(crown - Vec3{0, 0.1f, 0}, UP).at - 0.1f;
        _must(roof > 0.005f, "%s: %.3f m between the %s's hair and the roof", _it(), roof, who);
    }
    const Vec3 shoulder = m.seat + Vec3{SHOULDER_X, TO_SHOULDER, m.slide}, hand = m.steering + Vec3{0.12f, 0, 0};
    _must(length(hand - shoulder) < ARM, "%s: the wheel is %.2f m from the driver's shoulder", _it(), length(hand - shoulder));
    // A point 16 cm beside the hub has to lie on the rim, and the node's origin on the hub, since
    // the wheel turns about it.
    _must(_beside(m.steering + Vec3{0.16f, 0, 0}, "Dash") < 0.03f && length(_model.place(_model.node("Steering")).origin - m.steering) < 0.01f,
         "%s: no steering wheel in the driver's hands", _it());
    const Box lamp = _of_part(HEAD_L, "Head");
    _must(distance(m.lamp, lamp) < 0.20f, "%s: its beams begin %.2f m beside the lamp", _it(), distance(m.lamp, lamp));
    // The right lamp is taken as the left one's number plus one, so each pair must stay together
    // in Part.
    for (const Part part : {HEAD_L, TAIL_L})
        _must(_of_part(part, part == HEAD_L ? "Head" : "Tail").low.x > 0 && _of_part(part + 1, part == HEAD_L ? "Head" : "Tail").low.x < 0, "%s: a lamp is on the wrong side", _it());
    if (_kind != "sports" && _kind != "gt") return;
    // An intake is set into the flank ahead of the rear wheel, where metal must be found.
    const float from = m.rear_z + m.wheel_radius + 0.12f, low = m.wheel_radius * 1.05f;
    bool metal = false;
    for (const gltf::Surface& s : _mesh(_model.node("Body")).surfaces)
        for (const Vec3 p : s.points) metal |= p.x > m.width / 2 - 0.2f && p.z > from && p.z < from + 0.62f && p.y > low && p.y < low + m.wheel_radius;
    _must(metal, "%s: no metal for its intakes", _it());
}

// The game finds paint, lamps, tyres and lettering by their materials' names.
void Inspection::_materials() const {
    std::set<std::string> worn;
    for (const gltf::Node& node : _model.nodes)
        if (node.mesh >= 0)
            for (const gltf::Surface& s : _model.meshes[node.mesh].surfaces) worn.insert(s.material);
    std::istringstream wanted(_kind == "taxi" ? "TaxiYellow TaxiSign Head Tail Amber Tire Glass" : _kind == "police" ? "PoliceWhite PoliceBlack Head Tail Amber Tire Glass" :
                              _kind == "ambulance" ? "PoliceWhite Head Tail Amber Tire Glass" : _road() ? "Paint Head Tail Amber Tire Glass" : _kind == "glider" ? "Paint" : _kind == "boat" ? "Paint Glass" : _kind == "plane" ? "Paint Tail Glass" : _kind == "heli" ? "Paint Tail Glass RotorDisc" : "Paint Tail");
    // The far tier need not have separate tyres.
    for (std::string name; wanted >> name;) _must((name == "Tire" && _far()) || worn.count(name), "%s wears no %s", _it(), name.c_str());
    for (const char* burns : {"Interior", "Dash"}) _must(!_road() || _far() || worn.count(burns), "%s: no %s of its cabin chars in a fire", _it(), burns);
    // Paint is the name by which a colour is changed, and these two have fixed colours.
    _must((_kind != "taxi" && _kind != "police") || !worn.count("Paint"), "%s could be resprayed", _it());
    if (!_far() && (_kind == "police" || _kind == "ambulance" || _kind == "firetruck" || _kind == "van"))
        _must(worn.count("LiveryLetters") || worn.count("ZG_Livery"), "%s has blank flanks", _it());
    for (const gltf::Material& m : _model.materials) {
        // A material that is listed but not used by any surface is not judged.
        if (!worn.count(m.name)) continue;
        const bool lettering = m.name.find("Livery") != std::string::npos, clear = m.name == "Glass" || m.name == "RotorDisc";
        // Glass and the rotor's disc are blended, lettering is cut out, and everything else is
        // solid. Only the first two may have an alpha below one.
        _must(m.way == (clear ? gltf::Material::BLEND : lettering ? gltf::Material::CUT : gltf::Material::SOLID) && (clear || m.color.a == 1),
             "%s: one must not see through %s", _it(), m.name.c_str());
        _must(m.name != "Paint" || _kind != "wedge" || m.coat > 0, "%s lacks its clear coat", _it());
    }
}

// Is this piece of a picture to be seen from there?
bool Inspection::_tells(const Field& field, Vec3 reader) const {
    for (int n = 0; n < int(_model.nodes.size()); n++) {
        if (_model.nodes[n].mesh < 0) continue;
        for (const gltf::Surface& s : _mesh(n).surfaces)
            for (size_t i = 0; i < s.indices.size() && s.material == field.material; i += 3) {
                const uint32_t a = s.indices[i], b = s.indices[i + 1], c = s.indices[i + 2];
                // The triangle's middle in the picture, in the units of the sheet and counted from
                // the field's corner; it belongs to the field if it falls within its size.
                const Vec2 at = (s.uv[a] + s.uv[b] + s.uv[c]) / 3 * field.sheet - field.at.at;
                const Vec3 out = unit(cross(s.points[b] - s.points[a], s.points[c] - s.points[a])), middle = _model.place(n) * ((s.points[a] + s.points[b] + s.points[c]) / 3);
                // A dot product of 0.8 lets the face turn up to about 37 degrees away from the
                // reader.
                if (at.x < 0 || at.y < 0 || at.x > field.at.size.x || at.y > field.at.size.y || dot(out, reader) < 0.8f) continue;
                // Looks back at the triangle from 30 cm in front of it. The triangle itself is met
                // at 0.300; trim lying 1 cm before it is met at 0.290 and hides it. One visible
                // triangle is enough.
                if (_ray(middle + out * 0.3f, -out).at > 0.298f) return true;
            }
    }
    return false;
}

// Beacons shine from where their lenses are; kits come and go as a whole.
void Inspection::_extras() const {
    const bool engine = _kind == "firetruck", carries = engine || _kind == "police" || _kind == "ambulance" || _kind == "van";
    for (const char* name : {"LightbarRed", engine ? "LightbarRedR" : "LightbarBlue"}) {
        const int node = _model.node(name);
        // Works both ways: vehicles that carry beacons must have them, and the others must not.
        _must((node >= 0) == carries, carries ? "%s has no %s" : "%s needs no %s", _it(), name);
        if (node < 0) continue;
        const float off = length(middle(_bounds(node)) - _model.place(node).origin);
        _must(off < 0.06f, "%s: %s shines %.2f m beside itself", _it(), name, off);
        const int foot = _model.nodes[node].parent;
        _must(foot < 0 || length(_model.place(foot).origin) == 0, "%s: %s must stand on the vehicle's own origin", _it(), name);
        if (_kind == "van") _must(_model.nodes[node].parent == _model.node("KitSWAT"), "%s: delivery vans would wear %s", _it(), name);
    }
    struct Text { std::string_view kind; const Field& field; Vec3 reader; const char* what; };
    const Text TEXTS[] = {      // the game writes unit and registration into the police car's picture
        {"police",    POLICE_NAME,    {1, 0, 0}, "POLICE"},      {"police", POLICE_UNIT, {1, 0, 0}, "its unit"}, {"police", POLICE_PLATE, {0, 0, 1}, "its registration"},
        {"ambulance", AMBULANCE_NAME, {1, 0, 0}, "AMBULANCE"},   {"van",    SWAT_NAME,   {1, 0, 0}, "SWAT"},
        {"firetruck", FIRE_NAME,      {1, 0, 0}, "FIRE RESCUE"}, {"van",    DELIVERY,    {1, 0, 0}, "its trade"},
    };
    // The field spans the whole sheet, so any part of the plates' picture counts, whichever
    // registration it shows.
    const Field plate{"Plate", PLATES.sheet, {{}, {PLATES.sheet, PLATES.sheet}}};
    if (_road() && _kind != "police" && !_far()) _must(_tells(plate, {0, 0, 1}) && _tells(plate, {0, 0, -1}), "%s shows no number plates", _it());
    for (const Text& text : TEXTS)
        if (text.kind == _kind && !_far()) _must(_tells(text.field, text.reader) && _tells(text.field, -text.reader), "%s does not tell %s on both sides", _it(), text.what);
    if (_kind == "police" && !_far()) {
        const Box mirror = _of_part(MIRROR_L, "", "DoorL");
        const Vec3 hinge = _model.place(_model.node("DoorL")).origin;
        for (const char* name : {"Detail_root", "ZG_BayDetail"}) {
            const int node = _model.node(name);
            _must(node >= 0, "%s lacks its equipment", _it());
            for (size_t k = 0; node >= 0 && k < _mesh(node).surfaces.size(); k++)       // the game cuts away what is near the mirrors
                for (const Vec3 p : _mesh(node).surfaces[k].points)
                    _must(distance(mirrored(_model.place(node) * p) - hinge, mirror) > 0.05f, "%s: %s touches a mirror", _it(), name);
        }
    }
    if (_kind == "van") _must(_model.node("KitSWAT") >= 0 && (_far() || _model.node("LiveryDelivery") >= 0), "%s cannot change its trade", _it());
    if (_kind == "sedan" || _kind == "taxi" || _kind == "police") _must(_model.node("DoorRL") >= 0 && _model.node("DoorRR") >= 0, "%s has two doors", _it());
}

// A rider sits on something and holds something; what turns has the size that the game counts on.
void Inspection::_craft() const {
    const CraftMeasures* m = craft(_kind);
    _must(m, "Nobody knows what a %s is", _kind.c_str());
    if (!m) return;
    // A seat on the middle line is ridden astride; otherwise two people sit side by side, except
    // in the tank.
    const bool rides = m->seat.x == 0, two = !rides && _kind != "tank";
    for (const float side : {1.0f, two ? -1.0f : 1.0f}) {
        // A measure of zero means that there is no seat to look for.
        if (m->under == 0) break;
        const float seat = _ray(m->seat * Vec3{side, 1, 1} + Vec3{0, 0.12f, 0}, {0, -1, 0}).at - 0.12f;
        _must(std::abs(seat - m->under) < 0.05f, "%s: a seat is %.3f m below the hips", _it(), seat);
    }
    for (const float side : {1.0f, -1.0f}) {
        if (m->under == 0 || (side < 0 && !rides && !two)) break;
        const Vec3 ankle = m->foot * Vec3{side, 1, 1} + Vec3{0, 0, side < 0 ? m->stride : 0};
        // A rider's foot is tested at a point 8 cm below and 11.5 cm ahead of the ankle, against
        // the nearest edge, since a peg is thin. Someone seated has a floor, which a ray finds 3
        // to 14 cm down.
        const float rest = rides ? _beside(ankle + Vec3{0, -0.08f, 0.115f}) : _ray(ankle, {0, -1, 0}).at;
        _must(rides ? rest < 0.07f : rest > 0.03f && rest < 0.14f, "%s: the %s foot rests on nothing, %.3f m", _it(), side > 0 ? "left" : "right", rest);
    }
    for (const Vec3 grip : {m->left, m->right}) _must(_beside(grip) < 0.07f, "%s: a hand grips air, %.3f m beside the bar", _it(), _beside(grip));
    const float roof = _ray(m->seat + Vec3{0, TO_CROWN - 0.1f, 0}, UP).at - 0.1f;
    _must(roof > 0.02f, "%s: %.3f m between the driver's hair and the roof", _it(), roof);
    if (m->lamp.z > 0) _must(_beside(m->lamp, "Head") < 0.20f, "%s: its beams begin %.2f m beside the lamp", _it(), _beside(m->lamp, "Head"));
    // A single lamp in the middle has to be numbered as the right one, so no triangle may carry
    // HEAD_L.
    if (m->lamp.z > 0 && m->lamp.x == 0) _must(!somewhere(_of_part(HEAD_L, "Head").low), "%s: its only lamp must be the right one", _it());
    // Rotors, gun and muzzle are left out, because they reach beyond the box that the craft
    // collides with.
    Box all = _bounds(_model.node("Body"));
    for (const gltf::Node& node : _model.nodes)
        if (node.mesh >= 0 && node.name.find("Rotor") == std::string::npos && node.name != "Gun" && node.name != "Muzzle") all = joined(all, _bounds(_model.node(node.name)));
    _must(std::abs(all.size.z - m->size.y) < 0.12f * m->size.y, "%s is %.2f m long, and collides as if it were %.2f", _it(), all.size.z, m->size.y);
    // The width of what is ridden is not compared, but for the glider, which gets a fixed 30 cm
    // instead of 12 percent.
    _must(rides ? _kind != "glider" || std::abs(all.size.x - m->size.x) < 0.3f : std::abs(all.size.x - m->size.x) < 0.12f * m->size.x, "%s is %.2f m wide, and collides as if it were %.2f", _it(), all.size.x, m->size.x);
    _must(_kind == "boat" ? all.low.y < 0 : std::abs(all.low.y) < 0.03f || m->under == 0, "%s: its lowest point is %.3f m up", _it(), all.low.y);

    for (const char* name : {"WheelF", "WheelR"}) {
        const int node = _model.node(name);
        if (node < 0) continue;
        const Vec3 axle = _model.place(node).origin;
        const Box tire = _bounds(node, "Tire");
        // Standing on the ground means that the tyre's radius equals the height of its axle.
        _must(axle.x == 0 && std::abs(tire.low.y) < 0.02f && std::abs(tire.size.y / 2 - axle.y) < 0.02f, "%s: %s does not stand on the ground", _it(), name);
    }
    if (_kind == "heli") {
        const int main = _model.node("RotorMain"), tail = _model.node("RotorTail");
        const Box rotor = _bounds(main), small = _bounds(tail);
        // The diameter is read along x, so the model has to be built with its blades lying that
        // way.
        _must(std::abs(rotor.size.x - 10.28f) < 0.03f, "%s: the rotor measures %.2f m", _it(), rotor.size.x);
        _must(rotor.size.y < 0.6f && small.size.x < 0.4f, "%s: its rotors don't turn about their masts", _it());
        _must(_model.place(main).origin.y > 2.3f, "%s: the rotor hangs too low", _it());
        _must(std::abs(std::max(small.size.y, small.size.z) / 2 - 0.63f) < 0.03f, "%s: the tail rotor's radius is %.2f m", _it(), std::max(small.size.y, small.size.z) / 2);
        for (const auto& [blur, blades] : {std::pair{"RotorBlur", main}, {"RotorTailBlur", tail}})
            _must(length(_model.place(_model.node(blur)).origin - _model.place(blades).origin) < 0.05f, "%s: %s lies beside its hub", _it(), blur);
    }
    if (_kind == "plane") _must(_bounds(_model.node("Prop")).low.y > 0.15f, "%s: the propeller hits the ground", _it());
    if (_kind == "tank") _tank();
}

void Inspection::_tank() const {
    for (const gltf::Node& node : _model.nodes) {
        const char* name = node.name.c_str();
        const bool roller = node.name.starts_with("Wheel_");
        if (!roller && !node.name.starts_with("Sprocket_") && !node.name.starts_with("Idler_")) continue;
        const Box all = _bounds(_model.node(node.name));
        const float radius = all.size.y / 2, wanted = roller ? 0.36f : 0.40f;
        _must(std::abs(radius - wanted) < (_far() ? 0.05f : 0.035f), "%s: %s has a radius of %.2f m", _it(), name, radius);
        // The name and the side must agree both ways: _L if and only if x is positive.
        _must((node.position.x > 0) == (node.name.find("_L") != std::string::npos), "%s: %s is on the wrong side", _it(), name);
        _must(length(middle(all) - _model.place(_model.node(node.name)).origin) < 0.15f, "%s: %s does not run true", _it(), name);
    }
    const auto below = [&](const char* name, const char* parent) {
        _must(_model.nodes[_model.node(name)].parent == _model.node(parent), "%s: %s must move with %s", _it(), name, parent);
    };
    // Gun and machine gun hang on the turret and the muzzle on the gun, so that each follows what
    // carries it.
    below("Gun", "Turret"), below("MG", "Turret"), below("Muzzle", "Gun");
    const Box gun = _bounds(_model.node("Gun"));
    const Vec3 muzzle = _model.place(_model.node("Muzzle")).origin;
    _must(std::abs(gun.low.z + gun.size.z - muzzle.z) < 0.08f && muzzle.y >= 2.25f, "%s: shells leave at height %.2f, %.2f m from the barrel's end", _it(), muzzle.y, gun.low.z + gun.size.z - muzzle.z);
    for (const char* name : {"TrackL", "TrackR"}) {
        const gltf::Surface& belt = _mesh(_model.node(name)).surfaces.front();
        const auto [least, most] = std::minmax_element(belt.uv.begin(), belt.uv.end(), [](Vec2 a, Vec2 b) { return a.x < b.x; });
        const float whole = most->x - least->x;
        _must(std::any_of(_model.materials.begin(), _model.materials.end(), [&](const gltf::Material& m) { return m.name == belt.material && !m.picture.path.empty(); }), "%s: nothing is seen to run on %s", _it(), name);
        // The picture has to fit a whole number of times round the belt, or a seam would show
        // where its ends meet: 5.004 passes, 4.98 does not.
        _must(std::abs(whole - std::round(whole)) < 0.01f, "%s: the links of %s do not meet, %.2f times round", _it(), name, whole);
        // The game moves the picture by what the tank drives: half a metre a time, forward on the way over the wheels.
        for (size_t i = 0; i < belt.indices.size(); i += 3) {
            const uint32_t a = belt.indices[i], b = belt.indices[i + 1], c = belt.indices[i + 2];
            const Vec3 out = cross(belt.points[b] - belt.points[a], belt.points[c] - belt.points[a]);
            // Only the upper run is judged, where faces look up at 0.7 m or higher; on the lower
            // run the links go the other way.
            if (belt.points[a].y + _model.place(_model.node(name)).origin.y < 0.7f || out.y < 0.9f * length(out)) continue;
            // An edge straight across the belt has the same u at both ends and tells nothing about
            // the pace, so the other one is taken.
            const Vec3 along = belt.uv[b].x != belt.uv[a].x ? belt.points[b] - belt.points[a] : belt.points[c] - belt.points[a];
            // The sign comes from z, so the pace is positive if u grows towards the front: 0.25 of
            // the picture over 0.125 m makes 2, which is half a metre a time.
            const float pace = (belt.uv[belt.uv[b].x != belt.uv[a].x ? b : c].x - belt.uv[a].x) / std::copysign(length(Vec2{along.y, along.z}), along.z);
            _must(std::abs(pace - 2) < 0.15f, "%s: %s runs %.2f links a metre over its wheels", _it(), name, pace);
        }
    }
}

}    // namespace

std::vector<std::string> faults_of(const gltf::Model& model, std::string_view kind, Tier tier) { return Inspection(model, kind, tier).faults(); }

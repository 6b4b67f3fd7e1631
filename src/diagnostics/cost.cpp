/*
 * Reports what the scene costs to draw and to compute. The tell functions walk the visuals once
 * and print counts of triangles, surfaces or see-through materials; DrawProfile merely calls one
 * of them at a set frame. CostTrial measures time instead: it sorts the nodes into the kinds of a
 * CostProfile, then alternates between a stretch with everything on and one with a single kind
 * off, and prints the difference of the medians. Both steppers use the order unattended::LAST, by
 * which the trial also recognises the nodes it must leave alone.
 */
#include "diagnostics/cost.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/unattended.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/geometry.h"
#include "platform/mixer.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/skeleton.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

namespace {

constexpr int FROM_FRAME = 200, SAMPLES = 60;    // frames: settled by then; for each median
constexpr size_t MOST_ROWS = 15;

constexpr size_t MOST_GROUPS = 25;

// "Bench_12" and "Bench_13" are one kind.
std::string kind_of(std::string name) {
    while (!name.empty() && (std::isdigit(name.back()) || std::string_view("_-@|").find(name.back()) != std::string_view::npos)) name.pop_back();
    return name;
}

// The union starts from the first copy and not from an empty box, which would draw the origin in.
// The mesh must not be null; callers check that first.
Box box_of(const Visual& visual) {
    if (visual.copies.empty()) return visual.world_place() * visual.mesh->box();
    Box all = visual.world_place() * visual.copies[0] * visual.mesh->box();
    for (const Transform& copy : visual.copies) all = joined(all, visual.world_place() * copy * visual.mesh->box());
    return all;
}

// Mixers and modifiers rest by a switch of their own.
bool* active_of(Node* node) {
    if (Mixer* const mixer = dynamic_cast<Mixer*>(node)) return &mixer->active;
    if (Modifier* const modifier = dynamic_cast<Modifier*>(node)) return &modifier->active;
    return nullptr;
}

// Counts indices where a surface has them and points where it has not, three to a triangle.
int triangles_of(const Mesh& mesh) {
    size_t corners = 0;
    for (const Surface& surface : mesh.surfaces()) corners += surface.indices.empty() ? surface.points.size() : surface.indices.size();
    return int(corners / 3);
}

}  // namespace

void tell_heaviest(const Game& game) {
    struct Row { int triangles; const Visual* what; float away; };
    std::vector<Row> rows;
    std::map<std::string, int> groups;
    const Vec3 eye = Camera::current() ? Camera::current()->world_place().origin : Vec3();
    for (const Visual* visual : game.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        const float away = length(visual->world_place().origin - eye);
        // A to of 0 means no limit. The extra 50 leaves in what lies a little beyond its limit.
        if (visual->to > 0 && away > visual->to + 50) continue;
        // A negative shown_copies means that all copies are shown. A mesh of 200 triangles with 30
        // copies, 10 of them shown, counts as 2000.
        const int copies = visual->copies.empty() ? 1 : visual->shown_copies < 0 ? int(visual->copies.size()) : visual->shown_copies;
        rows.push_back({triangles_of(*visual->mesh) * copies, visual, away});
        groups[kind_of(visual->name)] += rows.back().triangles;
    }
    std::vector<std::pair<int, std::string>> heaviest;
    for (const auto& [name, triangles] : groups) heaviest.emplace_back(triangles, name);
    // Triangles come first in the pair, and sorting through reverse iterators puts the largest in
    // front.
    std::sort(heaviest.rbegin(), heaviest.rend());
    std::stable_sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.triangles > b.triangles; });
    for (size_t k = 0; k < std::min(MOST_ROWS, heaviest.size()); ++k) say("PERFDUMP group %s tris=%d", heaviest[k].second.c_str(), heaviest[k].first);
    for (size_t k = 0; k < std::min(MOST_ROWS, rows.size()); ++k)
        say("PERFDUMP [%d, %s, %d, %d, %d]", rows[k].triangles, rows[k].what->name.c_str(), int(rows[k].away), int(rows[k].what->shadow), int(rows[k].what->to));
}

void tell_groups(const Game& game) {
    struct Group { std::string name; int nodes = 0, surfaces = 0, shadows = 0; };
    std::map<std::string, Group> groups;
    const Camera* const camera = Camera::current();
    int total = 0;
    for (const Visual* visual : game.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        const Box box = box_of(*visual);
        const float away = camera ? length(middle(box) - camera->world_place().origin) : 0, longest = std::max({box.size.x, box.size.y, box.size.z});
        if (visual->to > 0 && away > visual->to + longest) continue;
        // The test looks at the middle only. Close to a large thing the middle can be out of view
        // while a part fills the picture, so within its longest side nothing is dropped.
        if (camera && away > longest && !camera->sees(middle(box))) continue;
        const Node* const parent = visual->parent();
        // Visuals with copies are grouped by their own name up to the first underscore, the others
        // by parent and class. The grandparent's name goes in front of either.
        std::string name = visual->copies.empty() ? parent->name + "/" + visual->class_name() : "MM/" + visual->name.substr(0, visual->name.find('_'));
        if (parent->parent()) name = parent->parent()->name + "/" + name;
        Group& group = groups[name];
        const int surfaces = int(visual->mesh->surfaces().size());
        group.name = name;
        ++group.nodes, group.surfaces += surfaces, group.shadows += visual->shadow == Visual::NONE ? 0 : surfaces;
        total += surfaces;
    }
    std::vector<Group> most;
    for (const auto& [name, group] : groups) most.push_back(group);
    std::stable_sort(most.begin(), most.end(), [](const Group& a, const Group& b) { return a.surfaces > b.surfaces; });
    // Printed before the list is cut to MOST_GROUPS, so the number of groups is the full one.
    say("DRAWPROF total_surfaces=%d groups=%d", total, int(most.size()));
    most.resize(std::min(most.size(), MOST_GROUPS));
    for (const Group& one : most) say("DRAWPROF %-60s nodes=%d surfaces=%d shadow_surf=%d", one.name.c_str(), one.nodes, one.surfaces, one.shadows);
    say("DRAWPROF rendered draws=%d objects=%d", counters().draws, counters().visuals);
}

DrawProfile::DrawProfile(Game& game) : game(game) { order = unattended::LAST; }

void DrawProfile::step(float) {
    constexpr int AT_FRAME = 240;
    // The test is for equality, so the report comes once.
    if (++_frames == AT_FRAME) tell_groups(game);
}

void tell_see_through(const Game& game, Vec3 eye, Vec3 target) {
    constexpr float NEAR = 12, LARGE = 60;       // m
    using unattended::text;
    for (const Visual* visual : game.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        const Box box = box_of(*visual);
        const Vec3 at = middle(box);
        // The line runs on behind the target for as far again: with the eye at 0 and the target at
        // 10 it ends at 20. Things with a diagonal of 60 or more are left out.
        if (length(closest_on_segment(at, eye, target + (target - eye)) - at) >= NEAR || length(box.size) >= LARGE) continue;
        for (int i = 0; i < int(visual->mesh->surfaces().size()); ++i)
            if (const auto m = visual->in_effect(i); m && (m->way != Material::SOLID || m->color.a < 0.99f))
                say("PROBE %s %s size %s col (%.2f, %.2f, %.2f, %.2f)", visual->tree_path().c_str(), text(at).c_str(), text(box.size).c_str(), double(m->color.r), double(m->color.g),
                    double(m->color.b), double(m->color.a));
    }
}

// The first call with a name makes the kind and fixes its whole; later calls only add nodes. The
// switches are remembered as they stand now, so nodes must be noted before any kind is turned off.
void CostProfile::note(const std::string& name, Node* node, bool whole) {
    auto kind = std::find_if(kinds.begin(), kinds.end(), [&](const Kind& k) { return k.name == name; });
    if (kind == kinds.end()) kind = kinds.insert(kinds.end(), {name, {}, whole});
    const bool* const active = active_of(node);
    kind->things.push_back({node, node->steps, node->fixed_steps, active && *active, node->runs});
}

// Turning on restores what note() remembered, so a node that was already at rest stays so. Nodes
// that have gone since are passed over.
void CostProfile::set(const Kind& kind, bool on) {
    for (const Switched& thing : kind.things) {
        Node* const node = thing.node.get();
        if (!node) continue;
        if (kind.whole) node->runs = on ? thing.runs : Node::NEVER;
        else if (bool* const active = active_of(node)) *active = on && thing.active;
        else node->steps = on && thing.steps, node->fixed_steps = on && thing.fixed_steps;
    }
}

CostTrial::CostTrial(Game& game) : game(game) { order = unattended::LAST; }

void CostTrial::_find_kinds() {
    // The trial must not catch itself or the game: once switched off, it could not step again to
    // switch anything back on.
    const auto watches = [&](const Node* node) { return node == &game || node->order == unattended::LAST; };
    CostProfile tops;
    int branches = 0;
    // The world is left out as a branch of the game because its own children are taken one by one.
    for (Node* top : {static_cast<Node*>(&game), static_cast<Node*>(game.world)})
        for (Node* node : top->children())
            if (node != game.world && !watches(node)) tops.note(kind_of("T:" + node->class_name() + ":" + node->name.substr(0, 14)), node, true), ++branches;
    say("CPUPROF tops=%d groups=%d", branches, int(tops.kinds.size()));
    if (run::flag("--cpuprof_tops")) return void(_profile = std::move(tops));

    // Made beforehand so that the report keeps this order and also shows kinds without nodes. A
    // node can be in several: a Car is in car, scripts and ALL, so the savings do not add up to a
    // total.
    for (const char* kind : {"car", "ped", "humanoid", "pose_mod", "anim", "skelmod", "scripts", "ALL"}) _profile.kinds.push_back({kind, {}, false});
    for (Node* node : game.all<Node>()) {
        if (watches(node)) continue;
        const auto is = [&](const std::type_info& type) { return typeid(*node) == type; };       // police and the like are kinds of their own
        if (is(typeid(Car))) _profile.note("car", node);
        if (is(typeid(Ped))) _profile.note("ped", node);
        if (is(typeid(Humanoid))) _profile.note("humanoid", node);
        if (is(typeid(PoseMod))) _profile.note("pose_mod", node);
        _profile.note(dynamic_cast<Mixer*>(node) ? "anim" : dynamic_cast<Modifier*>(node) ? "skelmod" : "scripts", node);
        _profile.note("ALL", node);
    }
}

void CostTrial::step(float) {
    // Frames count only once the game has started, as the first test cuts the second short.
    if (!game.started || ++_frames < FROM_FRAME) return;
    if (_frames == FROM_FRAME) return _find_kinds();
    // Each kind takes two stretches, and one more BASE closes the run: 8 kinds make 17 stretches
    // of 60 samples.
    if (_at > 2 * _profile.kinds.size()) return;
    _samples.push_back(counters().step_ms + counters().tick_ms);
    if (int(_samples.size()) < SAMPLES) return;
    // Only the middle value has to be in place, so a full sort is not needed. A few slow frames
    // hardly move a median.
    std::nth_element(_samples.begin(), _samples.begin() + SAMPLES / 2, _samples.end());
    const float median = _samples[SAMPLES / 2];
    _samples.clear();
    // Stretches 0 and 1 belong to the first kind, 2 and 3 to the second. In the closing BASE there
    // is no kind left, hence the null.
    const CostProfile::Kind* const kind = _at / 2 < _profile.kinds.size() ? &_profile.kinds[_at / 2] : nullptr;
    // Even stretches measure with everything on and then switch the kind off for the next one. Odd
    // ones switch it back on, so the next base is whole again.
    if (_at++ % 2 == 0) {
        _base = median;
        say("CPUPROF BASE med=%.2f", double(median));
        if (kind) CostProfile::set(*kind, false);
    } else {
        CostProfile::set(*kind, true);
        // A base of 4.10 and a median of 3.25 without the kind print as saves=0.85. Noise can make
        // the figure negative.
        say("CPUPROF %s n=%d off_med=%.2f saves=%.2f", kind->name.c_str(), kind->name == "ALL" ? -1 : int(kind->things.size()), double(median), double(_base - median));
    }
}

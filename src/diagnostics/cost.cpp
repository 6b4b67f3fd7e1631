#include "diagnostics/cost.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "diagnostics/unattended.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/counters.h"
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

// "Bench_12" and "Bench_13" are one kind.
std::string kind_of(std::string name) {
    while (!name.empty() && (std::isdigit(name.back()) || std::string_view("_-@|").find(name.back()) != std::string_view::npos)) name.pop_back();
    return name;
}

// Mixers and modifiers rest by a switch of their own.
bool* active_of(Node* node) {
    if (Mixer* const mixer = dynamic_cast<Mixer*>(node)) return &mixer->active;
    if (Modifier* const modifier = dynamic_cast<Modifier*>(node)) return &modifier->active;
    return nullptr;
}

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
        if (visual->to > 0 && away > visual->to + 50) continue;
        const int copies = visual->copies.empty() ? 1 : visual->shown_copies < 0 ? int(visual->copies.size()) : visual->shown_copies;
        rows.push_back({triangles_of(*visual->mesh) * copies, visual, away});
        groups[kind_of(visual->name)] += rows.back().triangles;
    }
    std::vector<std::pair<int, std::string>> heaviest;
    for (const auto& [name, triangles] : groups) heaviest.emplace_back(triangles, name);
    std::sort(heaviest.rbegin(), heaviest.rend());
    std::stable_sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.triangles > b.triangles; });
    for (size_t k = 0; k < std::min(MOST_ROWS, heaviest.size()); ++k) say("PERFDUMP group %s tris=%d", heaviest[k].second.c_str(), heaviest[k].first);
    for (size_t k = 0; k < std::min(MOST_ROWS, rows.size()); ++k)
        say("PERFDUMP [%d, %s, %d, %d, %d]", rows[k].triangles, rows[k].what->name.c_str(), int(rows[k].away), int(rows[k].what->shadow), int(rows[k].what->to));
}

DrawProfile::DrawProfile(Game& game) : game(game) { order = unattended::LAST; }

void DrawProfile::step(float) {
    constexpr int AT_FRAME = 240;
    constexpr size_t MOST = 25;
    const Camera* const eye = Camera::current();
    if (++_frames != AT_FRAME || !eye) return;
    struct Group { int surfaces = 0, nodes = 0, cast = 0; std::string name; };
    std::map<std::string, Group> groups;
    int all = 0;
    for (const Visual* visual : game.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        Box box = visual->mesh->box();
        for (size_t k = 0; k < visual->copies.size(); ++k) box = k ? joined(box, visual->copies[k] * visual->mesh->box()) : visual->copies[k] * box;
        box = visual->world_place() * box;
        const float away = length(middle(box) - eye->world_place().origin), size = std::max({box.size.x, box.size.y, box.size.z});
        if ((visual->to > 0 && away > visual->to + size) || (!eye->sees(middle(box)) && away > size)) continue;
        const Node *const up = visual->parent(), *const above = up ? up->parent() : nullptr;
        const std::string own = visual->copies.empty() ? (up ? up->name + "/" : "") + visual->class_name() : "MM/" + visual->name.substr(0, visual->name.find('_'));
        const std::string name = (above ? above->name + "/" : "") + own;
        const int surfaces = int(visual->mesh->surfaces().size());
        Group& group = groups[name];
        group.name = name;
        ++group.nodes, group.surfaces += surfaces, group.cast += visual->shadow == Visual::NONE ? 0 : surfaces;
        all += surfaces;
    }
    std::vector<Group> most;
    for (const auto& [name, group] : groups) most.push_back(group);
    std::stable_sort(most.begin(), most.end(), [](const Group& a, const Group& b) { return a.surfaces > b.surfaces; });
    say("DRAWPROF total_surfaces=%d groups=%d", all, int(most.size()));
    for (size_t k = 0; k < std::min(MOST, most.size()); ++k)
        say("DRAWPROF %-60s nodes=%d surfaces=%d shadow_surf=%d", most[k].name.c_str(), most[k].nodes, most[k].surfaces, most[k].cast);
    say("DRAWPROF rendered draws=%d objects=%d", counters().draws, counters().visuals);
}

void CostProfile::note(const std::string& name, Node* node, bool whole) {
    auto kind = std::find_if(kinds.begin(), kinds.end(), [&](const Kind& k) { return k.name == name; });
    if (kind == kinds.end()) kind = kinds.insert(kinds.end(), {name, {}, whole});
    const bool* const active = active_of(node);
    kind->things.push_back({node, node->steps, node->fixed_steps, active && *active, node->runs});
}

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
    const auto watches = [&](const Node* node) { return node == &game || node->order == unattended::LAST; };
    if (run::flag("--cpuprof_tops")) {
        for (Node* top : {static_cast<Node*>(&game), static_cast<Node*>(game.world)})
            for (Node* node : top->children())
                if (node != game.world && !watches(node)) _profile.note("T:" + node->class_name() + ":" + kind_of(node->name.substr(0, 14)), node, true);
    } else {
        for (Node* node : game.all<Node>()) {
            if (watches(node)) continue;
            if (dynamic_cast<Car*>(node)) _profile.note("car", node);
            if (dynamic_cast<Humanoid*>(node)) _profile.note("humanoid", node);
            if (dynamic_cast<Mixer*>(node)) _profile.note("anim", node);
            if (dynamic_cast<Modifier*>(node)) _profile.note("skelmod", node);
            _profile.note("ALL", node);
        }
    }
    say("CPUPROF groups=%d", int(_profile.kinds.size()));
}

void CostTrial::step(float) {
    if (!game.started || ++_frames < FROM_FRAME) return;
    if (_frames == FROM_FRAME) return _find_kinds();
    if (_at >= 2 * _profile.kinds.size()) return;
    _samples.push_back(counters().step_ms + counters().tick_ms);
    if (int(_samples.size()) < SAMPLES) return;
    std::nth_element(_samples.begin(), _samples.begin() + SAMPLES / 2, _samples.end());
    const float median = _samples[SAMPLES / 2];
    _samples.clear();
    const CostProfile::Kind& kind = _profile.kinds[_at / 2];
    if (_at % 2 == 0) {
        _base = median;
        say("CPUPROF BASE med=%.2f", double(median));
        CostProfile::set(kind, false);
    } else {
        CostProfile::set(kind, true);
        say("CPUPROF %s n=%d off_med=%.2f saves=%.2f", kind.name.c_str(), int(kind.things.size()), double(median), double(_base - median));
    }
    ++_at;
}

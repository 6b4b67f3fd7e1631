// Traffic signals: what drivers read, and what shines at the junctions.
#include "city/city_life.h"
#include "city/world.h"
#include "core/game.h"
#include "core/mats.h"
#include "effects/breakables.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float ROUND = 32, GREEN = 12, AMBER = 15;          // s: the whole, and when green and amber end
constexpr float NEXT_NODE = 7.3f;                            // s that each junction runs ahead of the one before
constexpr float WIDE_STREET = 14;                            // m: junctions of smaller streets do without

const char* const LENSES[] = {"SignalGreen", "SignalAmber", "SignalRed"};
constexpr Color LIGHTS[] = {{0.25f, 2.6f, 1.6f}, {2.8f, 1.5f, 0.2f}, {2.8f, 0.25f, 0.2f}};

// The model's own lenses, a little in front of themselves.
std::shared_ptr<Mesh> lit_lenses(const Mesh& model, std::string_view material) {
    constexpr float IN_FRONT = 0.012f;                       // m
    std::vector<Surface> lit;
    for (const Surface& s : model.surfaces()) {
        if (!s.material || s.material->name != material) continue;
        Surface lens;
        lens.points = s.points, lens.normals = s.normals, lens.indices = s.indices;
        for (size_t k = 0; k < lens.normals.size(); ++k) lens.points[k] += lens.normals[k] * IN_FRONT;
        lit.push_back(std::move(lens));
    }
    return std::make_shared<Mesh>(std::move(lit));
}

// How far two streets are from being one that goes straight on, in rad.
float crossing(const World& world, int a, int b, int node) {
    const float off = std::abs(angle_between(world.edge_angle_at(a, node), world.edge_angle_at(b, node)));
    return std::min(off, PI - off);
}

// Streets that meet take turns in two groups, such that the worst pair within a group crosses as little as can be.
bool waits_for_others(const World& world, int edge, int node) {
    const std::vector<int>& streets = world.adj[size_t(node)];
    unsigned best = 0;
    float least = 10;
    for (unsigned second = 0; second < 1u << streets.size(); second += 2) {          // the first street goes first
        float worst = 0;
        for (size_t a = 0; a < streets.size(); ++a)
            for (size_t b = 0; b < a; ++b)
                if ((second >> a & 1) == (second >> b & 1)) worst = std::max(worst, crossing(world, streets[a], streets[b], node));
        if (worst < least - 0.001f) least = worst, best = second;
    }
    const size_t k = size_t(std::find(streets.begin(), streets.end(), edge) - streets.begin());
    return k < streets.size() && (best >> k & 1);
}

int post_at(Vec3 foot) {
    if (!Breakables::I) return -1;
    for (const int i : Breakables::I->near(foot, 0))
        if (Breakables::I->items[size_t(i)].kind == "TrafficLight") return i;
    return -1;
}

}  // namespace

int CityLife::signal_for(int edge, int node) const {
    const World* const world = _game ? _game->world : nullptr;
    if (!world || edge < 0 || node < 0 || node >= int(world->adj.size()) || edge >= int(world->edges.size())) return -1;
    const std::vector<int>& streets = world->adj[size_t(node)];
    const bool wide = std::any_of(streets.begin(), streets.end(), [&](int e) { return world->edges[size_t(e)].w >= WIDE_STREET; });
    if (streets.size() < 3 || !wide) return -1;

    const float phase = std::fmod(_signal_clock + NEXT_NODE * float(node) + (waits_for_others(*world, edge, node) ? ROUND / 2 : 0), ROUND);
    return phase < GREEN ? 0 : phase < AMBER ? 1 : 2;
}

void CityLife::_hang_signals() {
    const auto model = Kit::meshes().find("TrafficLight");
    const World* const world = _game->world;
    if (model == Kit::meshes().end() || !world) return;
    for (const Layout::Prop& prop : world->L.props) {
        if (prop.kind != "TrafficLight") continue;
        const Vec3 foot{prop.p.x, world->ground_base(prop.p.x, prop.p.y), prop.p.y};
        _signals.push_back({prop.edge, prop.node, {basis(Vec3{0, prop.h, 0}), foot}, post_at(foot)});
    }
    for (int k = 0; k < 3; ++k) {
        Visual* const lit = add<Visual>(LENSES[k]);
        lit->mesh = lit_lenses(*model->second, LENSES[k]);
        lit->material = Mats::neon(LIGHTS[k]);
        lit->shadow = Visual::NONE;
        lit->shown_copies = 0;
        _lit[k] = lit;
    }
}

// Their lenses would shine on in the air.
bool CityLife::_lose_felled_signals() {
    return std::erase_if(_signals, [](const Signal& signal) { return signal.post >= 0 && Breakables::I && Breakables::I->items[size_t(signal.post)].broken; }) > 0;
}

void CityLife::_show_signals() {
    std::vector<Transform> copies[3];
    for (const Signal& signal : _signals)
        if (const int now = signal_for(signal.edge, signal.node); now >= 0) copies[now].push_back(signal.place);
    for (int k = 0; k < 3; ++k)
        if (Visual* const lit = _lit[k].get()) {
            lit->copies = std::move(copies[k]);
            lit->shown_copies = int(lit->copies.size());
        }
}

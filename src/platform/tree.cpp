/*
 * Keeps a sorted list of nodes for each phase of a frame and runs the phases over them. A node's
 * seat is its index in the list of a phase, given on entering the scene and lost on leaving. Order
 * is restored lazily, by arrange() when a phase begins; the loops then go by index up to the count
 * it returned, so nodes may join or leave meanwhile. Retired nodes queue up until empty_graves()
 * takes them out.
 */
#include "platform/tree.h"

#include "platform/scene.h"

#include <algorithm>
#include <typeindex>
#include <unordered_map>

Roster Tree::rosters[PHASES] = {Roster(STEP), Roster(TICK), Roster(HEAR_FIRST), Roster(HEAR)};
std::deque<Node*> Tree::graves;
int64_t Tree::steps_done = 0;
uint32_t Tree::still = 0;
int Tree::nodes = 0;

namespace {

constexpr size_t MANY = 500;                     // new ones, from which on a walk through the whole tree sorts sooner

int depth_of(const Node* node) {
    int depth = 0;
    while ((node = node->parent())) ++depth;
    return depth;
}

}  // namespace

// Lifts the deeper node to the other's depth, then both until they are siblings, whose places
// decide. A parent comes before what is below it, and a node is never before itself, as sorting
// demands.
bool Tree::before(const Node* a, const Node* b) {
    const int depth_a = depth_of(a), depth_b = depth_of(b);
    for (int d = depth_a; d > depth_b; --d) a = a->_parent;
    for (int d = depth_b; d > depth_a; --d) b = b->_parent;
    if (a == b) return depth_a < depth_b;        // whoever is above the other
    while (a->_parent != b->_parent) a = a->_parent, b = b->_parent;
    return a->_at < b->_at;
}

bool Tree::takes_part(const Node* node, Phase phase) {
    return node->_kind->takes_part[phase] || (phase == STEP && node->_clockwork);
}

void Tree::list(Phase phase, const std::function<void(Node*, int order)>& each) {
    const auto walk = [&](const auto& self, Node* node) -> void {
        if (node->_seats[phase] >= 0) each(node, phase <= TICK ? node->order : 0);
        for (Node* child : node->_children) self(self, child);
    };
    walk(walk, scene::root());
}

void Roster::join(Node* node) {
    if (node->_seats[_phase] >= 0) return;
    node->_seats[_phase] = int(_entries.size());
    _entries.push_back({node, 0});
}

void Roster::leave(Node* node) {
    int& seat = node->_seats[_phase];
    // The place is only emptied: erasing it would shift the seats of others and the index of a
    // running phase.
    if (seat >= 0) _entries[size_t(seat)].node = nullptr;
    seat = -1;
}

// Of 1000 sorted entries with 10 gone and 3 joined, 993 are kept and 990 count as sorted, so just
// 3 are sorted and merged in. After a move in the tree none count as sorted, and as 993 is above
// MANY, the tree is walked instead.
size_t Roster::arrange() {
    size_t kept = 0, sorted = 0;
    for (size_t i = 0; i < _entries.size(); ++i) {
        Node* const node = _entries[i].node;
        if (!node) continue;
        if (!Tree::takes_part(node, _phase)) {
            node->_seats[_phase] = -1;
            continue;
        }
        const int order = _phase <= TICK ? node->order : 0;
        if (i < _sorted) {
            if (order != _entries[i].order) _mixed = true;
            ++sorted;
        }
        _entries[kept++] = {node, order};
    }
    _entries.resize(kept);
    if (_entries.capacity() > 8 * (kept + MANY)) _entries.shrink_to_fit();         // the scene has gone

    const auto earlier = [](const Entry& a, const Entry& b) {
        return a.order != b.order ? a.order < b.order : Tree::before(a.node, b.node);
    };
    if (_mixed) sorted = 0;
    if (kept - sorted > MANY) {
        // The walk has to meet just the nodes that were kept, as it overwrites their entries one
        // by one. Sorting stably by order alone then leaves equals in tree order, without climbing
        // to compare them.
        Tree::list(_phase, [this, at = size_t(0)](Node* node, int order) mutable { _entries[at++] = {node, order}; });
        std::stable_sort(_entries.begin(), _entries.end(), [](const Entry& a, const Entry& b) { return a.order < b.order; });
        sorted = kept;
    }
    const auto fresh = _entries.begin() + std::ptrdiff_t(sorted);
    if (!std::is_sorted(fresh, _entries.end(), earlier)) std::sort(fresh, _entries.end(), earlier);
    if (fresh != _entries.begin() && fresh != _entries.end()) std::inplace_merge(_entries.begin(), fresh, _entries.end(), earlier);
    for (size_t i = 0; i < kept; ++i) _entries[i].node->_seats[_phase] = int(i);
    _sorted = kept;
    _mixed = false;
    return kept;
}

void Tree::entered(Node* node) {
    ++nodes;
    static std::unordered_map<std::type_index, Node::Kind> kinds;
    // Nodes of one type share a Kind. An unordered_map doesn't move its values when it grows, so
    // these pointers stay good.
    if (!node->_kind) node->_kind = &kinds[typeid(*node)];
    for (int phase = 0; phase < PHASES; ++phase)
        if (takes_part(node, Phase(phase))) rosters[phase].join(node);
}

void Tree::left(Node* node) {
    --nodes;
    for (Roster& roster : rosters) roster.leave(node);
}

void Tree::moved() {
    for (Roster& roster : rosters) roster.mix();
}

void Tree::wants_time(Node* node) {
    if (node->_in_scene) rosters[STEP].join(node);
}

void Tree::step(float dt) {
    Roster& all = rosters[STEP];
    const size_t count = all.arrange();
    ++steps_done;
    for (size_t i = 0; i < count; ++i) {
        Node* const node = all.at(i);
        if (!node || node->_retired || !node->runs_now()) continue;
        if (node->_clockwork && !node->_run_clockwork(dt)) continue;
        // The timers may have taken the node out, so its place is looked at again before the node
        // is. Those listed only for their timers stop at the kind's flag.
        if (all.at(i) == node && node->steps && node->_kind->takes_part[STEP]) node->step(dt);
    }
}

void Tree::tick(float dt) {
    Roster& all = rosters[TICK];
    const size_t count = all.arrange();
    for (size_t i = 0; i < count; ++i) {
        Node* const node = all.at(i);
        if (node && node->fixed_steps && !node->_retired && node->_kind->takes_part[TICK] && node->runs_now()) node->fixed_step(dt);
    }
}

bool Tree::tell(Phase phase, const Event& event, bool everybody) {
    Roster& all = rosters[phase];
    bool used = false;
    // Backwards, so children hear before their parents and later siblings before earlier ones.
    // Unless everybody is told, the first to use the event ends the round.
    for (size_t i = all.arrange(); i-- > 0 && (!used || everybody);) {
        Node* const node = all.at(i);
        if (!node || !node->hears || node->_retired || !node->_kind->takes_part[phase]) continue;
        if (!everybody && !node->runs_now()) continue;
        if (phase == HEAR_FIRST ? node->hear_first(event) : node->hear(event)) used = true;
    }
    return used;
}

void Tree::bury(Node* node) {
    if (std::exchange(node->_buried, true)) return;
    graves.push_back(node);
}

void Tree::exhume(Node* node) {
    node->_buried = false;
    std::erase(graves, node);
}

// Somebody's last words may retire others, so this goes on until nobody is left.
void Tree::empty_graves() {
    while (!graves.empty()) {
        Node* const node = graves.front();
        graves.pop_front();
        node->_buried = false;
        if (!node->_parent || node->_parent->_retired) continue;    // goes with its owner
        node->take_out();
    }
}

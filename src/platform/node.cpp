/*
 * Keeps nodes alive, in order and in place. A table of slots pairs each living node with its id,
 * so that handles can tell when one has ended. Parents own their children: entering the scene runs
 * from parent to child, leaving from child to parent, and user code called on the way may change
 * the tree. World places are worked out when asked for and kept until a stamp or a value shows a
 * change. Timers and glides live in a Clockwork that a node has only while it needs one.
 */
#include "platform/node.h"

#include "platform/scene.h"
#include "platform/tree.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <cxxabi.h>
#include <typeinfo>

// Life and handles

namespace {

// The first node gets 1, since 0 marks a slot whose node has retired or is gone.
int64_t last_id = 0;
uint32_t last_stamp = 0;
std::vector<uint32_t> free_slots;
// slots counts places ever handed out, free ones included; room is how many the table can hold.
size_t slots = 0, room = 0;

}  // namespace

Node::Life* Node::_lives = nullptr;

Node::Node() : id(++last_id) {
    if (free_slots.empty()) {
        if (slots == room) {
            // The table starts with 1024 places and doubles: 2048, 4096. Growing moves the
            // entries, so nodes keep the number of their slot and no pointer to it.
            room = std::max<size_t>(1024, room * 2);
            Life* const wider = new Life[room];
            std::copy_n(_lives, slots, wider);
            delete[] std::exchange(_lives, wider);
        }
        _slot = uint32_t(slots++);
    } else {
        // A freed slot is used again, but always with a new id, so an old id doesn't come to mean
        // the new node.
        _slot = free_slots.back();
        free_slots.pop_back();
    }
    _lives[_slot] = {id, this};
}

Node::~Node() {
    assert(!_in_scene);
    if (_buried) Tree::exhume(this);
    // Each child is taken off the list and loses its parent before it is destroyed at the end of
    // the round, so its destructor finds no way back to this half-gone node.
    while (!_children.empty()) {
        const std::unique_ptr<Node> child(_children.back());
        _children.pop_back();
        child->_parent = nullptr;
    }
    _lives[_slot] = {0, nullptr};
    free_slots.push_back(_slot);
}

Node* Tree::by_id(int64_t id) {
    for (size_t slot = 0; slot < slots; ++slot)
        if (Node::_lives[slot].id == id) return Node::_lives[slot].node;
    return nullptr;
}

int Tree::objects() { return int(slots - free_slots.size()); }

// Handles to the whole branch end at once, while the objects live on until the Tree clears them
// away. A node without a parent is only marked; _attach buries it if it is added later.
void Node::retire() {
    if (_retired) return;
    _end_handles();
    if (_parent) Tree::bury(this);
}

void Node::_end_handles() {
    _retired = true;
    _lives[_slot].id = 0;
    for (Node* child : _children) child->_end_handles();
}

// Of a node that came as a bare std::unique_ptr<Node> nobody knows what its class overrides. The first call tells:
// whoever ends up here is not asked again, nor are the others of its class.

void Node::_sign_off(int phase) {
    if (_kind && !_kind->certain) _kind->takes_part[phase] = false;
}

void Node::step(float) { _sign_off(STEP); }
void Node::fixed_step(float) { _sign_off(TICK); }
bool Node::hear_first(const Event&) { return _sign_off(HEAR_FIRST), false; }
bool Node::hear(const Event&) { return _sign_off(HEAR), false; }

// The tree

void Node::_attach(std::unique_ptr<Node> child, size_t at) {
    // From here the raw pointer in _children owns the node, until take_out or the destructor wraps
    // it up again.
    Node* const node = child.release();
    assert(!node->_parent && !node->_in_scene);
    _children.insert(_children.begin() + std::ptrdiff_t(at), node);
    _renumber(at);
    node->_parent = this;
    if (node->_retired && !_retired) Tree::bury(node);
    // Comes last, so that entered() finds the parent and the numbering in order.
    if (_in_scene) node->_enter();
}

// _at must equal the place in the parent's list after each change, because take_out and move_to
// erase by it.
void Node::_renumber(size_t from) {
    for (size_t i = from; i < _children.size(); ++i) _children[i]->_at = int(i);
}

std::unique_ptr<Node> Node::take_out() {
    if (!_parent) return nullptr;
    // Leaves while still attached, so leaving() can use the parent.
    if (_in_scene) _leave();
    _parent->_children.erase(_parent->_children.begin() + _at);
    _parent->_renumber(size_t(_at));
    _parent = nullptr;
    return std::unique_ptr<Node>(this);
}

void Node::move_to(Node* parent, int at) {
    assert(_parent && parent);
    for (const Node* above = parent; above; above = above->_parent) assert(above != this);
    const Transform place = world_place();
    Node* const before = _parent;
    // Between two parents in the scene the node never leaves it, so neither leaving() nor
    // entered() is called.
    if (_in_scene && !parent->_in_scene) _leave();

    before->_children.erase(before->_children.begin() + _at);
    before->_renumber(size_t(_at));
    const size_t count = parent->_children.size();
    // The place counts after the node was taken out: moving A to 2 in A, B, C, D gives B, C, A, D.
    // Anything negative or too large means the end.
    const size_t to = at < 0 ? count : std::min(size_t(at), count);
    parent->_children.insert(parent->_children.begin() + std::ptrdiff_t(to), this);
    parent->_renumber(to);
    _parent = parent;

    // A new parent would shift the node in the world, so its own place is worked out anew.
    // Reordering below the same parent needs nothing.
    if (before != parent) set_world(place);
    if (_in_scene) Tree::moved();
    else if (parent->_in_scene) _enter();
}

// Whoever enters may add, move or retire others meanwhile, so nothing of the list is taken for granted.
void Node::_enter() {
    _in_scene = true;
    Tree::entered(this);
    _enlist();
    entered();
    Tree::tell_added(this);
    // Children that entered() added have already entered through _attach and are skipped. The size
    // is read again each round, and the loop ends if this node was taken out.
    for (size_t i = 0; _in_scene && i < _children.size(); ++i)
        if (!_children[i]->_in_scene) _children[i]->_enter();
}

void Node::_leave() {
    const auto leave_below = [this] {
        for (size_t i = _children.size(); i-- > 0;)
            if (i < _children.size() && _children[i]->_in_scene) _children[i]->_leave();
    };
    leave_below();
    leaving();
    leave_below();                               // what its last words added
    _delist();
    Tree::left(this);
    _in_scene = false;
}

bool Node::_fits(std::string_view name, std::string_view wanted) {
    // Wheel* fits Wheel and WheelLeft, and a lone * fits any name.
    if (wanted.ends_with('*')) return name.starts_with(wanted.substr(0, wanted.size() - 1));
    return name == wanted;
}

bool Node::in_sight() const {
    if (!Tree::still) return visible && (!_parent || _parent->in_sight());
    // While Tree::still is set, the answer is worked out once for each of its values and then
    // reused; without it, the whole way up is asked each time.
    if (std::exchange(_looked, Tree::still) != Tree::still) _seen = visible && (!_parent || _parent->in_sight());
    return _seen;
}

bool Node::runs_now() const {
    Runs nearest = AS_PARENT;
    for (const Node* node = this; node; node = node->_parent) {
        // NEVER anywhere above stops the node. Otherwise the nearest setting other than AS_PARENT
        // decides whether it runs during a pause.
        if (node->runs == NEVER) return false;
        if (nearest == AS_PARENT) nearest = node->runs;
    }
    return !scene::paused || nearest == ALWAYS;
}

std::string Node::tree_path() const {
    return (_parent ? _parent->tree_path() : "") + "/" + (name.empty() ? class_name() : name);
}

std::string Node::class_name() const {
    int status = 0;
    char* const text = abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, &status);
    std::string whole = status == 0 ? text : typeid(*this).name();
    std::free(text);
    // Cuts off namespaces: game::Car becomes Car. Without a colon, rfind gives npos, and adding 1
    // makes that 0, the whole name.
    return whole.substr(whole.rfind(':') + 1);
}

// Places

Transform Node::local_place() const { return {scaled(basis(rotation), scale), position}; }

Transform Node::world_place() const {
    _update_place();
    return _world;
}

uint32_t Node::place_stamp() const {
    _update_place();
    return _stamp;
}

void Node::_update_place() const {
    if (Tree::still && _checked == Tree::still) return;
    if (_carried) const_cast<Node*>(this)->_find_carrier();
    const bool rests = _parent && !free_standing;
    const uint32_t parent = rests ? _parent->place_stamp() : 0;
    // Changes above are noticed by stamp. If the child used stamp 7 and the parent, having moved,
    // now has 12, the child is worked out again and gets a new stamp, which its own children
    // notice in turn. A stamp of 0 means not yet worked out.
    const bool same = _stamp && parent == _used_parent && position == _used_position && rotation == _used_rotation &&
                      scale == _used_scale;
    if (!same) {
        _used_parent = parent;
        _used_position = position, _used_rotation = rotation, _used_scale = scale;
        _world = local_place();
        if (_carried) _world = *_carried * _world;
        if (rests) _world = _parent->_world * _world;
        _stamp = ++last_stamp;
    }
    _checked = Tree::still;
}

void Node::_carry(const Transform& by) {
    if (_carried && *_carried == by) return;
    if (_carried) *_carried = by;
    else _carried = std::make_unique<Transform>(by);
    // _carried isn't among the values that _update_place compares, so the stamp is reset to force
    // a new result.
    _stamp = 0;
}

void Node::set_local(const Transform& t) {
    position = t.origin;
    rotation = angles(t.basis);
    scale = scale_of(t.basis);
}

void Node::set_world(const Transform& t) {
    Transform above;
    if (_parent && !free_standing) above = _parent->world_place();
    if (_carried) above = above * *_carried;
    // Undoes what _update_place multiplies in front, in the same order. Below an unturned parent
    // at x = 10, a world x of 12 becomes a local 2.
    set_local(inverse(above) * t);
}

void Node::look_at(Vec3 point, Vec3 up) {
    const Transform now = world_place();
    const Vec3 back = unit(now.origin - point);
    // There is no direction to a point at the node's own place, so it stays as it is.
    if (back == Vec3{}) return;
    Vec3 side = unit(cross(up, back));
    if (side == Vec3{}) side = unit(cross(Vec3{0, 0, 1}, back));     // straight up or down
    set_world({scaled({side, cross(back, side), back}, scale_of(now.basis)), now.origin});
}

// Timers and glides

struct Node::Clockwork {
    struct Timer { double left; int64_t born; std::function<void()> then; };
    struct Glide { double gone; float lasts; Ease ease; int64_t born; std::function<void(float)> each; };
    std::vector<Timer> timers;
    std::vector<Glide> glides;
};

namespace {

// Keeps the division by lasts from meeting 0. It is also longer than ON_TIME, so a timer started
// by a callback isn't due in the same run, and a timer that renews itself can't trap the loop.
constexpr float SHORTEST = 0.001f;               // s
constexpr double ON_TIME = 1e-5;                 // s: sixty sixtieths are a second

float eased(Ease ease, float k) {
    switch (ease) {
        case Ease::LINEAR: return k;
        case Ease::IN: return k * k;
        case Ease::OUT: return k * (2 - k);
        case Ease::IN_OUT: return k < 0.5f ? 2 * k * k : 1 - 2 * (1 - k) * (1 - k);
        case Ease::OVERSHOOT: return 1 + 2.7f * (k - 1) * (k - 1) * (k - 1) + 1.7f * (k - 1) * (k - 1);     // a tenth too far, then back
    }
    return k;
}

}  // namespace

void Node::after(float seconds, std::function<void()> then) {
    if (!_clockwork) _clockwork = std::make_unique<Clockwork>();
    _clockwork->timers.push_back({std::max(seconds, SHORTEST), Tree::steps_done, std::move(then)});
    Tree::wants_time(this);
}

void Node::glide(float seconds, Ease ease, std::function<void(float k)> each, float wait) {
    if (!_clockwork) _clockwork = std::make_unique<Clockwork>();
    // The wait is a negative start: with a wait of 0.5 s, gone climbs from -0.5, and each is first
    // called once it is above 0.
    _clockwork->glides.push_back({-wait, std::max(seconds, SHORTEST), ease, Tree::steps_done, std::move(each)});
    Tree::wants_time(this);
}

// Callbacks may start new ones, end this node, or take it out of the scene and drop it.
bool Node::_run_clockwork(float dt) {
    const Handle<Node> self(this);
    // What was started during this very step hasn't lived through it, so its time doesn't count
    // yet.
    for (Clockwork::Timer& timer : _clockwork->timers)
        if (timer.born < Tree::steps_done) timer.left -= dt;
    for (;;) {
        auto& timers = _clockwork->timers;
        const auto sooner = [](const auto& a, const auto& b) { return a.left < b.left; };
        const auto next = std::min_element(timers.begin(), timers.end(), sooner);
        if (next == timers.end() || next->left > ON_TIME) break;
        // Taken off the list before the call, since the callback may add timers and so move the
        // others. The soonest is searched afresh each round for the same reason.
        const auto then = std::move(next->then);
        timers.erase(next);
        then();
        // The node may be gone now, so no member may be touched before this test.
        if (!self) return false;
    }

    // The glides are moved to a list of this call. New ones that callbacks start land in the
    // member and don't disturb the loop.
    std::vector<Clockwork::Glide> going = std::exchange(_clockwork->glides, {});
    for (Clockwork::Glide& glide : going) {
        if (glide.born < Tree::steps_done) glide.gone += dt;
        if (glide.gone <= 0) continue;
        const bool arrived = glide.gone + ON_TIME >= glide.lasts;
        // The last call always gets exactly 1, whatever the ease or the rounding of the time.
        glide.each(arrived ? 1 : eased(glide.ease, float(glide.gone / glide.lasts)));
        if (!self) return false;
        if (arrived) glide.each = nullptr;
    }
    std::erase_if(going, [](const auto& glide) { return !glide.each; });
    auto& begun = _clockwork->glides;
    // Unfinished glides go back in front of those begun meanwhile, so older ones keep running
    // first.
    begun.insert(begun.begin(), std::make_move_iterator(going.begin()), std::make_move_iterator(going.end()));
    if (_clockwork->timers.empty() && begun.empty()) _clockwork.reset();
    return true;
}

#pragma once
#include "platform/event.h"
#include "platform/marks.h"

#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

enum class Ease { LINEAR, IN, OUT, IN_OUT, OVERSHOOT };

// Everything in a scene: a place, a name, marks, and steps in time.
// A parent owns its children. What has no parent yet is a std::unique_ptr in somebody's hands.
class Node : public Marks {
public:
    const int64_t id;                            // never given twice, grows with every node made
    std::string name;
    Vec3 position, rotation, scale{1, 1, 1};     // in the parent's space; plain members, nobody reports a move
    bool free_standing = false;                  // place counts from the world, not from the parent
    bool visible = true;                         // hides what is below too; bodies collide all the same
    enum Runs { AS_PARENT, ALWAYS, NEVER } runs = AS_PARENT;         // ALWAYS: while paused too; NEVER: nothing below steps
    bool steps = true, fixed_steps = true, hears = true;             // switches of this node alone
    int order = 0;                               // of its steps: low first, then in tree order

    Node();
    virtual ~Node();
    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;

    virtual void entered() {}                    // now in the scene; parents first
    virtual void leaving() {}                    // about to leave it; children first, everything still whole

    // Override what is needed. These versions do nothing, and classes that leave them are never asked.
    virtual void step(float dt);
    virtual void fixed_step(float dt);
    virtual bool hear_first(const Event& event); // true: used up
    virtual bool hear(const Event& event);

    // The tree. Names may repeat: lookups give the first, and pass over what is retired.
    // In a scene add() calls entered() at once: what that needs is set before, on a std::unique_ptr.
    template <class T = Node> T* add(std::string_view name = "");
    template <class T> T* add(std::unique_ptr<T> child);             // null stays null
    std::unique_ptr<Node> take_out();            // null when nobody owns it
    void move_to(Node* parent, int at = -1);     // keeps its place in the world; at: among the children, -1 last
    void retire();                               // handles read null at once, it steps no more, its memory goes at the frame's end
    Node* parent() const { return _parent; }
    const std::vector<Node*>& children() const { return _children; }
    template <class T = Node> T* child(std::string_view name) const;             // direct children; "Wheel*" is a prefix
    template <class T = Node> T* find(std::string_view name) const;              // any depth, depth first
    template <class T = Node> std::vector<T*> all() const;                       // itself and all below, depth first
    template <class T> T* above() const;                                         // itself or the nearest ancestor of that kind
    bool in_scene() const { return _in_scene; }
    bool in_sight() const;                       // it and all its ancestors are visible
    bool runs_now() const;                       // neither paused nor below a NEVER
    bool retired() const { return _retired; }
    std::string tree_path() const, class_name() const;

    // Places
    Transform local_place() const, world_place() const;
    uint32_t place_stamp() const;                // another number whenever world_place() gives something new
    void set_local(const Transform& t), set_world(const Transform& t);
    void look_at(Vec3 point, Vec3 up = UP);      // turns -z there

    // Time of the game. These belong to the node and die with it.
    void after(float seconds, std::function<void()> then);
    void glide(float seconds, Ease ease, std::function<void(float k)> each, float wait = 0);     // k from 0 to 1

protected:
    // For the parts of the platform, which keep lists of what they draw, move and play. Each calls its base's.
    virtual void _enlist() {}                    // just before entered()
    virtual void _delist() {}                    // just after leaving()

    // For places that something else carries, such as a bone: lies between the parent's place and this one's.
    void _carry(const Transform& by);
    virtual void _find_carrier() {}              // asked before the place is read, once _carry was called

private:
    template <class T> friend class Handle;
    friend struct Tree;                          // tree.h: the running scene
    friend class Roster;

    struct Kind {                                // what a class takes part in: step, fixed_step, hear_first, hear
        bool takes_part[4] = {true, true, true, true};
        bool certain = false;                    // otherwise found out by asking once
    };
    template <class T> static Kind* _kind_of();
    struct Clockwork;                            // timers and glides
    struct Life { int64_t id; Node* node; };
    static Life* _lives;                         // by slot

    static bool _fits(std::string_view name, std::string_view wanted);
    void _attach(std::unique_ptr<Node> child, size_t at);
    void _renumber(size_t from);
    void _enter(), _leave();
    void _end_handles();
    void _sign_off(int phase);
    bool _run_clockwork(float dt);               // false: it ended the node
    void _update_place() const;

    Node* _parent = nullptr;
    std::vector<Node*> _children;
    Kind* _kind = nullptr;                       // null until it first enters a scene
    std::unique_ptr<Clockwork> _clockwork;
    std::unique_ptr<Transform> _carried;
    uint32_t _slot = 0;
    int _at = 0;                                 // among the parent's children
    int _seats[4] = {-1, -1, -1, -1};            // where it stands in the lists of those who step and hear
    bool _in_scene = false, _retired = false, _buried = false;

    // The place as last worked out, and what it was worked out from.
    mutable Vec3 _used_position, _used_rotation, _used_scale{0, 0, 0};
    mutable uint32_t _used_parent = 0, _stamp = 0, _checked = 0;
    mutable Transform _world;
    mutable uint32_t _looked = 0;
    mutable bool _seen = false;
};

// A pointer that may be kept: asking it is the check whether the node is still there.
template <class T> class Handle {
public:
    Handle() = default;
    Handle(T* node) : _node(node) {
        if (node) _slot = node->Node::_slot, _id = node->id;
    }
    template <class U> requires std::is_convertible_v<U*, T*>
    Handle(const Handle<U>& other) : Handle(other.get()) {}

    T* get() const { return _node && Node::_lives[_slot].id == _id ? _node : nullptr; }      // null once retired
    explicit operator bool() const { return get(); }
    friend bool operator==(const Handle& a, const Handle& b) { return a.get() == b.get(); }

private:
    T* _node = nullptr;
    uint32_t _slot = 0;
    int64_t _id = 0;
};

// Those of a list of handles that are still there:  for (Car* car : alive(game->cars))
// The list may grow inside the loop.
template <class List> class Alive {
public:
    struct End {};

    explicit Alive(List list) : _list(std::forward<List>(list)) {}

    class Walk {
    public:
        explicit Walk(const std::remove_reference_t<List>& list) : _list(list) { _pass_gone(); }
        auto operator*() const { return _list[_at].get(); }
        Walk& operator++() {
            ++_at;
            _pass_gone();
            return *this;
        }
        bool operator!=(End) const { return _at < _list.size(); }

    private:
        void _pass_gone() {
            while (_at < _list.size() && !_list[_at]) ++_at;
        }
        const std::remove_reference_t<List>& _list;
        size_t _at = 0;
    };
    Walk begin() const { return Walk(_list); }
    End end() const { return {}; }

private:
    List _list;                                  // a reference, or the list itself when it was a passing value
};
template <class List> auto alive(List&& handles) { return Alive<List>(std::forward<List>(handles)); }

template <class T> T* Node::add(std::string_view name) {
    auto made = std::make_unique<T>();
    made->name = name;
    return add(std::move(made));
}

template <class T> T* Node::add(std::unique_ptr<T> child) {
    T* const node = child.get();
    if (!node) return nullptr;
    if (!node->Node::_kind && typeid(*node) == typeid(T)) node->Node::_kind = _kind_of<T>();
    _attach(std::move(child), _children.size());
    return node;
}

// A function that nobody has overridden is still a member of Node itself.
template <class T> Node::Kind* Node::_kind_of() {
    static Kind kind{{!requires { { &T::step } -> std::same_as<void (Node::*)(float)>; },
                      !requires { { &T::fixed_step } -> std::same_as<void (Node::*)(float)>; },
                      !requires { { &T::hear_first } -> std::same_as<bool (Node::*)(const Event&)>; },
                      !requires { { &T::hear } -> std::same_as<bool (Node::*)(const Event&)>; }}, true};
    return &kind;
}

template <class T> T* Node::child(std::string_view name) const {
    for (Node* node : _children)
        if (!node->_retired && _fits(node->name, name))
            if (T* fitting = dynamic_cast<T*>(node)) return fitting;
    return nullptr;
}

template <class T> T* Node::find(std::string_view name) const {
    for (Node* node : _children) {
        if (node->_retired) continue;
        if (_fits(node->name, name))
            if (T* fitting = dynamic_cast<T*>(node)) return fitting;
        if (T* below = node->find<T>(name)) return below;
    }
    return nullptr;
}

template <class T> std::vector<T*> Node::all() const {
    std::vector<T*> found;
    const auto gather = [&](const auto& self, Node* node) -> void {
        if (node->_retired) return;
        if (T* fitting = dynamic_cast<T*>(node)) found.push_back(fitting);
        for (Node* below : node->_children) self(self, below);
    };
    gather(gather, const_cast<Node*>(this));
    return found;
}

template <class T> T* Node::above() const {
    for (Node* node = const_cast<Node*>(this); node; node = node->_parent)
        if (T* fitting = dynamic_cast<T*>(node)) return fitting;
    return nullptr;
}

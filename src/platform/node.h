#pragma once
#include "platform/event.h"
#include "platform/marks.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Everything in a scene: a place, a name, marks, and steps in time.
enum class Ease { LINEAR, IN, OUT, IN_OUT, OVERSHOOT };
class Node : public Marks { public:
    const int64_t id;                            // never given twice, grows with every node made
    std::string name;
    Vec3 position, rotation, scale{1, 1, 1};     // in the parent's space
    bool free_standing = false;                  // place counts from the world, not from the parent
    bool visible = true;                         // hides what is below too; bodies collide all the same
    enum Runs { AS_PARENT, ALWAYS, NEVER } runs = AS_PARENT;         // ALWAYS: while paused too; NEVER: nothing below steps
    bool steps = true, fixed_steps = true, hears = true;             // switches of this node alone
    int order = 0;
    Node();
    virtual ~Node();
    virtual void entered() {}                    // now in the scene; parents first
    virtual void leaving() {}                    // about to leave it; children first, everything still whole
    virtual void step(float dt), fixed_step(float dt);
    virtual bool hear_first(const Event& event), hear(const Event& event);       // true: used up
    template <class T = Node> T* add(std::string_view name = "");
    template <class T> T* add(std::unique_ptr<T> child);
    std::unique_ptr<Node> take_out();
    void move_to(Node* parent, int at = -1);     // keeps its place in the world; at: among the children, -1 last
    void retire();
    Node* parent() const;  const std::vector<Node*>& children() const;
    template <class T = Node> T* child(std::string_view name) const;             // direct children; "Wheel*" is a prefix
    template <class T = Node> T* find(std::string_view name) const;              // any depth, depth first
    template <class T = Node> std::vector<T*> all() const;                       // itself and all below, depth first
    template <class T> T* above() const;                                         // itself or the nearest ancestor of that kind
    bool in_scene() const, in_sight() const;  std::string tree_path() const, class_name() const;   // in_sight: all ancestors are visible too
    Transform local_place() const, world_place() const;
    void set_local(const Transform& t), set_world(const Transform& t), look_at(Vec3 point, Vec3 up = UP);   // turns −z there
    void after(float seconds, std::function<void()> then);
    void glide(float seconds, Ease ease, std::function<void(float k)> each, float wait = 0);                // k from 0 to 1
};
template <class T> class Handle { public:
    Handle() = default;  Handle(T* node);  explicit operator bool() const;
    T* get() const;                              // null once retired
};
template <class List> auto alive(const List& handles);                           // for (Car* car : alive(game->cars))

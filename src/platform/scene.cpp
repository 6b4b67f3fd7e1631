#include "platform/scene.h"

#include "platform/frame.h"
#include "platform/of_scene.h"
#include "platform/tree.h"

#include <chrono>

float scene::time_scale = 1;
bool scene::paused = false;

namespace {

struct Listener { Handle<Node> owner; std::function<void(Node*)> tell; };

std::vector<Listener> listeners;
std::vector<std::function<void()>> waiting_calls;
std::function<std::unique_ptr<Node>()> next_scene;

std::vector<std::function<void()>>& end_calls() {         // static objects of other files may be here first
    static std::vector<std::function<void()>> calls;
    return calls;
}
Handle<Node> running;

}  // namespace

Node* scene::root() {
    static Node* const root = Tree::grow();
    return root;
}

// The root is never deleted: static objects of other files may still ask for it while the program ends.
Node* Tree::grow() {
    Node* const root = new Node;
    root->name = "root";
    root->_enter();
    return root;
}

Node* scene::current() { return running.get(); }
Node* scene::by_id(int64_t id) { return Tree::by_id(id); }
void scene::change(std::function<std::unique_ptr<Node>()> build) { next_scene = std::move(build); }
void scene::on_end(std::function<void()> call) { end_calls().push_back(std::move(call)); }
void scene::at_frame_end(std::function<void()> call) { waiting_calls.push_back(std::move(call)); }

std::vector<Node*> scene::all_marked(std::string_view key) {
    std::vector<Node*> found;
    const auto gather = [&](const auto& self, Node* node) -> void {
        if (node->retired()) return;
        if (node->has_mark(key)) found.push_back(node);
        for (Node* below : node->children()) self(self, below);
    };
    gather(gather, root());
    return found;
}

void scene::on_added(Node* listener, std::function<void(Node*)> tell) { listeners.push_back({listener, std::move(tell)}); }

void Tree::tell_added(Node* node) {
    for (size_t i = 0; i < listeners.size(); ++i) {
        if (!listeners[i].owner) continue;
        const auto tell = listeners[i].tell;     // a copy: whoever is told may start to listen
        tell(node);
    }
}

bool frame::tell_first(const Event& event) { return Tree::tell(HEAR_FIRST, event, false); }
bool frame::tell(const Event& event, bool everybody) { return Tree::tell(HEAR, event, everybody); }

void Tree::clear_away() {
    frame::end_tasks_of_retired();               // first, so that what they hold may still look at their node
    empty_graves();
}

// The scene and all services, at the program's end.
void Tree::fell() {
    for (Node* const child : scene::root()->children()) child->retire();
    waiting_calls.clear();
    next_scene = nullptr;
    clear_away();
    listeners.clear();
}

// What is asked for meanwhile waits for the next frame's end.
void Tree::end_frame() {
    for (const auto& call : std::exchange(waiting_calls, {})) call();
    if (const auto build = std::exchange(next_scene, nullptr)) {
        if (Node* const old = running.get()) old->retire();
        clear_away();                            // before the new one is built, so that both never live together
        for (const auto& call : end_calls()) call();
        for (Roster& roster : rosters) roster.arrange();
        running = scene::root()->add(build());
    }
    clear_away();
    for (Roster& roster : rosters)
        if (roster.overgrown()) roster.arrange();
    std::erase_if(listeners, [](const Listener& listener) { return !listener.owner; });
}

#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

class Node;

// The running scene: its tree, its clocks, and how one scene becomes another.
namespace scene {
    extern float time_scale;                     // 1 down to 0.0001
    extern bool paused;                          // stops everything that is not Node::ALWAYS

    Node* root();                                // services that outlive a change of scene are its children
    Node* current();
    Node* by_id(int64_t id);                     // null once retired
    void change(std::function<std::unique_ptr<Node>()> build);       // at the frame's end; the old scene is gone before `build`
    void at_frame_end(std::function<void()> call);
    void quit(int status = 0);                   // after this frame
    std::vector<Node*> all_marked(std::string_view key);
    void on_added(Node* listener, std::function<void(Node*)> tell);  // every new node, as it enters

    int64_t frames(), ticks();                   // drawn frames, fixed steps
    int64_t clock_us();                          // heeds neither pause nor time_scale
}

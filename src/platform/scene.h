#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

class Node;

// The running scene: its tree, its clocks, and how one scene becomes another.
namespace scene {
    extern float time_scale;  extern bool paused;   // 1 down to 0.0001
    Node *root(), *current(), *by_id(int64_t id);   // services that outlive a change of scene are children of the root
    void change(std::function<std::unique_ptr<Node>()> build);                   // at the frame's end
    void at_frame_end(std::function<void()> call), quit(int status = 0);         // quit: after this frame
    std::vector<Node*> all_marked(std::string_view key);
    void on_added(Node* listener, std::function<void(Node*)> tell);              // every new node, as it enters
    int64_t frames(), ticks(), clock_us();       // drawn frames, fixed steps; a clock that heeds neither pause nor time_scale
}

#pragma once
#include "platform/node.h"
#include "platform/scene.h"

#include <algorithm>

// A call that comes later, once. It never comes when its owner has left the scene by then.
struct AfterT565 {
    static void run(Node* owner, float seconds, std::function<void()> then) {
        if (owner && owner->in_scene()) owner->after(std::max(seconds, 0.001f), std::move(then));
    }
    template <class T = Node> static T* obj(int64_t id) { return dynamic_cast<T*>(scene::by_id(id)); }    // null once it is gone
};

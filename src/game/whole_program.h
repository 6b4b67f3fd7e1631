#pragma once
#include "core/game.h"

#include "platform/input.h"
#include "platform/main.h"
#include "platform/scene.h"
#include "platform/task.h"

#include <cstdio>
#include <functional>
#include <string>
#include <vector>

// For tests of the whole program, without a screen: somebody who lives above all scenes, presses keys and looks at what comes of it.
struct Somebody : Node {
    int failed = 0;
    void entered() override {
        runs = ALWAYS;
        play_it();
    }
    virtual Task play_it() = 0;                  // ends with scene::quit(failed)

    void expect(bool what, const char* said) {
        if (what) return;
        std::fprintf(stderr, "not so: %s\n", said);
        ++failed;
    }
    static void tap(Key key) {
        for (const bool pressed : {true, false}) input::send({.kind = Event::KEY, .key = key, .pressed = pressed});
    }
    static Game* game() {
        Game* const running = dynamic_cast<Game*>(scene::current());
        return running && running->started ? running : nullptr;
    }
};

inline int run_program(std::vector<std::string> words, const std::function<std::unique_ptr<Node>()>& first) {
    words.insert(words.begin(), {"tolvgame", "--blind"});
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    return play(int(pointers.size()), pointers.data(), first);
}

#pragma once
#include <functional>

// One line of tolvgame_bench: how long something takes, beside what it may take. Files that end in _bench.cpp hold them:
//   static Bench walk("a walking step", 0.014f, [] { ...; return [yard] { yard->walk(); }; });
struct Bench {
    // prepare() sets the scene and returns what is measured.
    Bench(const char* name, float budget_ms, std::function<std::function<void()>()> prepare);
    static int run_all(const char* only);        // how many are over their budget
};

#pragma once
#include <functional>
#include <memory>
#include <string>

class Node;

// The lines of tolvgame_bench: what something takes, beside what it may take. Files that end in _bench.cpp hold them:
//   static Bench walk("a walking step", 0.014f, [] { ...; return [yard] { yard->walk(); }; });
struct Bench {
    // prepare() sets the scene and returns what is measured.
    Bench(const char* name, float budget_ms, std::function<std::function<void()>()> prepare);

    // A whole program with its own window. Its scene tell()s what it finds, then quits.
    Bench(const char* name, const char* words, std::function<std::unique_ptr<Node>()> scene, const char* environment = "");
    enum Good { AT_MOST, AT_LEAST };
    static std::string game();                   // the program that players start
    static void tell(const char* name, double figure, double budget, Good good = AT_MOST);
};

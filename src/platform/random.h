#pragma once
#include <cstdint>

// Chance that falls alike on every machine and in the browser.
// Draw once a statement, or the compiler chooses the order.
class Random {
public:
    explicit Random(uint64_t seed);
    float uniform(float low = 0, float high = 1);    // high excluded
    int whole(int low, int high);                    // both included
    template <class List> auto& pick(List& from) { return from[whole(0, int(from.size()) - 1)]; }

private:
    uint64_t _next();
    uint64_t _state;
};

extern Random luck;                                  // the one shared generator; luck = Random(196) restarts it

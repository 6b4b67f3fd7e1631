// Prints what can be measured here: name, figure, budget, "ok" or "over".  tolvgame_bench [part of a name]
#include "platform/bench.h"
#include "platform/print.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <vector>

namespace {

struct Line { const char* name; float budget_ms; std::function<std::function<void()>()> prepare; };

std::vector<Line>& lines() {
    static std::vector<Line> all;
    return all;
}

// The median of many short runs: other programs disturb some of them, never most.
double ms_of(const std::function<void()>& work) {
    using Clock = std::chrono::steady_clock;
    const auto run = [&](int times) {
        const auto begin = Clock::now();
        for (int i = 0; i < times; ++i) work();
        return std::chrono::duration<double, std::milli>(Clock::now() - begin).count();
    };
    run(1);
    const int times = std::clamp(int(2 / std::max(run(3) / 3, 1e-6)), 1, 1000000);
    std::vector<double> runs;
    for (int i = 0; i < 51; ++i) runs.push_back(run(times) / times);
    std::nth_element(runs.begin(), runs.begin() + 25, runs.end());
    return runs[25];
}

}  // namespace

Bench::Bench(const char* name, float budget_ms, std::function<std::function<void()>()> prepare) {
    lines().push_back({name, budget_ms, std::move(prepare)});
}

int Bench::run_all(const char* only) {
    int over = 0;
    for (const Line& line : lines()) {
        if (only && !std::strstr(line.name, only)) continue;
        const double ms = ms_of(line.prepare());
        const bool fits = ms <= line.budget_ms;
        over += !fits;
        say("%-46s %9.4f ms   of %8.4f   %s", line.name, ms, line.budget_ms, fits ? "ok" : "over");
    }
    return over;
}

int main(int count, char** words) { return Bench::run_all(count > 1 ? words[1] : nullptr) > 0; }

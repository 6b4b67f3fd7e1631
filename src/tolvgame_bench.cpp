// Prints what can be measured here: name, figure, budget, "ok" or "over".  tolvgame_bench [part of a name]
#include "platform/bench.h"
#include "platform/main.h"
#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <vector>

namespace {

struct Line {
    const char* name;
    float budget_ms;
    std::function<std::function<void()>()> prepare;
    const char* words;                           // of a program of its own
    std::function<std::unique_ptr<Node>()> scene;
    const char* environment = "";
};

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

constexpr const char* SCENE = "--bench=";        // which of the programs this one is
int over = 0;                                    // figures that miss their budget

// Programs say much; their figures are what holds a tab.
void run_program(const Line& line, const char* self) {
    FILE* const output = popen(format("%s '%s' '%s%s' %s", line.environment, self, SCENE, line.name, line.words).c_str(), "r");
    if (!output) return Bench::tell(format("%s, programs that started", line.name).c_str(), 0, 1, Bench::AT_LEAST);
    for (char text[500]; std::fgets(text, sizeof text, output);) {
        if (!std::strchr(text, '\t')) continue;
        over += std::string_view(text).ends_with("\tover\n");
        std::fputs(text, stdout);
        std::fflush(stdout);
    }
    if (pclose(output)) Bench::tell(format("%s, programs that ended well", line.name).c_str(), 0, 1, Bench::AT_LEAST);
}

}  // namespace

Bench::Bench(const char* name, float budget_ms, std::function<std::function<void()>()> prepare) {
    lines().push_back({name, budget_ms, std::move(prepare), nullptr, nullptr});
}

Bench::Bench(const char* name, const char* words, std::function<std::unique_ptr<Node>()> scene, const char* environment) {
    lines().push_back({name, 0, nullptr, words, std::move(scene), environment});
}

std::string Bench::game() { return std::filesystem::read_symlink("/proc/self/exe").replace_filename("tolvgame"); }

void Bench::tell(const char* name, double figure, double budget, Good good) {
    const bool fits = good == AT_MOST ? figure <= budget : figure >= budget;
    over += !fits;
    say("%s\t%.4g\t%g\t%s", name, figure, budget, fits ? "ok" : "over");
}

int main(int count, char** words) {
    setenv("ALSOFT_DRIVERS", "null", 0);         // players hear what they see, so its cost counts
    run::start(count, words);
    if (const auto name = run::option(SCENE))
        for (const Line& line : lines())
            if (line.scene && *name == line.name) return play(count, words, line.scene);
    for (const Line& line : lines()) {
        if (count > 1 && !std::strstr(line.name, words[1])) continue;
        if (line.scene) run_program(line, words[0]);
        else Bench::tell(format("%s, ms", line.name).c_str(), ms_of(line.prepare()), double(line.budget_ms));
    }
    return over > 0;
}

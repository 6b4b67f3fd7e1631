#include "diagnostics/unattended.h"

#include "diagnostics/simulation.h"
#include "diagnostics/test_drive.h"

#include "core/game.h"

#include "platform/run.h"

namespace {

template <class Run> bool make(Game& game, const std::string& value) {
    auto run = std::make_unique<Run>(game);
    return run->read(value) && game.add(std::move(run));
}

// In the order in which they take their steps. They come after everybody else, so that they see the frame as it is.
constexpr struct { const char* option; bool (*make)(Game&, const std::string&); } RUNS[] = {
    {"--cartest", make<TestDrive>},    // a vehicle drives by the clock, and tells how it handles
    {"--sim", make<Simulation>},       // so many frames of the game as it is
};

}  // namespace

bool unattended::prepare(Game& game) {
    for (const auto& [option, make] : RUNS) {
        const auto value = run::option(std::string(option) + "=");
        if ((value || run::flag(option)) && !make(game, value.value_or(""))) return false;
    }
    return true;
}

#include "diagnostics/unattended.h"

#include "activities/progress.h"
#include "diagnostics/capture.h"
#include "diagnostics/cost.h"
#include "diagnostics/living_trial.h"
#include "diagnostics/match_trial.h"
#include "diagnostics/mission_trial.h"
#include "diagnostics/script.h"
#include "diagnostics/settings_trial.h"
#include "diagnostics/simulation.h"
#include "diagnostics/test_drive.h"
#include "diagnostics/title_film.h"
#include "diagnostics/track_map.h"
#include "diagnostics/validator.h"

#include "core/game.h"

#include "platform/run.h"

namespace {

template <class Run> bool make(Game& game, const std::string& value) {
    auto run = std::make_unique<Run>(game);
    return run->read(value) && game.add(std::move(run));
}

constexpr struct { const char* option; bool (*make)(Game&, const std::string&); } RUNS[] = {
    {"--script", make<Script>},                // plays by keys and mouse, and takes pictures
    {"--cartest", make<TestDrive>},            // a vehicle drives by the clock, and tells how it handles
    {"--sim", make<Simulation>},               // so many frames of the game as it is
    {"--livingtest", make<LivingTrial>},       // all that can be found, bought and earned
    {"--missiontest", make<MissionTrial>},      // the story, without anybody at the keys
    {"--brtrial", make<MatchTrial>},           // a match of Battle Royale
    {"--tracks", make<TrackMap>},              // draws where everybody went, beside any of the others
    {"--shot", make<Capture>},                 // one picture
    {"--cpuprof", make<CostTrial>},            // what each kind of thing costs
    {"--cpuprof_tops", make<CostTrial>},
    {"--settest", make<SettingsTrial>},        // what each setting changes
    {"--validate", make<Validation>},          // what players would stumble over
#ifndef __EMSCRIPTEN__                           // a page makes no films
    {"--title", make<TitleFilm>},              // the picture behind the title menu
#endif
};

}  // namespace

bool unattended::prepare(Game& game) {
    for (const auto& [option, make] : RUNS) {
        const auto value = run::option(std::string(option) + "=");
        if (!value && !run::flag(option)) continue;
        if (!run::flag("--menu")) progress::begin_apart();               // from the menu on everything is as for a player
        if (!make(game, value.value_or(""))) return false;
    }
    return true;
}

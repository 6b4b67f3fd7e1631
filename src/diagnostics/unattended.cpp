#include "diagnostics/unattended.h"

#include "activities/progress.h"
#include "core/flags.h"
#include "core/game.h"
#include "core/settings.h"
#include "diagnostics/capture.h"
#include "diagnostics/cost.h"
#include "diagnostics/living_trial.h"
#include "diagnostics/match_trial.h"
#include "diagnostics/mission_trial.h"
#include "diagnostics/probes.h"
#include "diagnostics/script.h"
#include "diagnostics/settings_trial.h"
#include "diagnostics/simulation.h"
#include "diagnostics/test_drive.h"
#include "diagnostics/title_film.h"
#include "diagnostics/track_map.h"
#include "diagnostics/validator.h"

#include "platform/control.h"
#include "platform/print.h"
#include "platform/run.h"

namespace {

template <class Run> bool make(Game& game, const std::string& value) {
    auto run = std::make_unique<Run>(game);
    return run->read(value) && game.add(std::move(run));
}

template <Task (*play)(Probe&)> bool probe(Game& game, const std::string& value) { return game.add(std::make_unique<Probe>(game, play, value)); }

constexpr struct { const char* option; bool (*make)(Game&, const std::string&); bool watches = false; } RUNS[] = {     // watches: somebody plays meanwhile, and keeps what he earns
    {"--script", make<Script>},                // plays by keys and mouse, and takes pictures
    {"--cartest", make<TestDrive>},            // a vehicle drives by the clock, and tells how it handles
    {"--sim", make<Simulation>},               // so many frames of the game as it is
    {"--livingtest", make<LivingTrial>},       // all that can be found, bought and earned
    {"--missiontest", make<MissionTrial>},      // the story, without anybody at the keys
    {"--brtrial", make<MatchTrial>},           // a match of Battle Royale
    {"--tracks", make<TrackMap>},              // draws where everybody went, beside any of the others
    {"--shot", make<Capture>},                 // one picture
    {"--drawprof", make<DrawProfile>, true},   // what is in the picture
    {"--cpuprof", make<CostTrial>, true},      // what each kind of thing costs
    {"--cpuprof_tops", make<CostTrial>, true},
    {"--settest", make<SettingsTrial>},        // what each setting changes
    {"--validate", make<Validation>},          // what players would stumble over
    {"--hitchtest", probe<hitch_test>},
    {"--hitchprobe", probe<hitch_probe>, true},
    {"--pedtest", probe<street_life>},
    {"--floatcheck", probe<float_check>},
    {"--drowntest", probe<drown_test>},
    {"--boattest", probe<boat_test>},
    {"--sidetest", probe<side_test>},
#ifndef __EMSCRIPTEN__                           // a page makes no films
    {"--title", make<TitleFilm>},              // the picture behind the title menu
#endif
};

// Those begin by a variable of the environment, or by a page's address.
constexpr struct { const char* variable; bool (*make)(Game&, const std::string&); } ASKED[] = {
    {"ZG_CHARSHOT", probe<people_from_afar>}, {"ZG_DRAWTEST", probe<draw_test>}};

}  // namespace

bool unattended::prepare(Game& game) {
    for (const auto& [variable, make] : ASKED)
        if (const std::string value = run::env(variable); !value.empty()) make(game, value);
    if (flags_t196::on("t6scen")) probe<performance_scenario>(game, "");
    if (Settings::web() && Settings::url_flag("hitchprobe")) probe<hitch_probe>(game, "");
    for (const auto& [option, make, watches] : RUNS) {
        const auto value = run::option(std::string(option) + "=");
        if (!value && !run::flag(option)) continue;
        if (!watches && !run::flag("--menu")) progress::begin_apart();               // from the menu on everything is as for a player
        if (!make(game, value.value_or(""))) return false;
    }
    return true;
}

void unattended::show_display(Game& game, bool on) {
    if (Control* const shown = game.find<Control>("HudLayer")) shown->visible = on;
}

std::string unattended::text(Vec3 v, int digits) { return format("(%.*f, %.*f, %.*f)", digits, double(v.x), digits, double(v.y), digits, double(v.z)); }

void unattended::show_signs(Game& game, bool on) {
    for (Node* const one : game.children())
        if (one->name == "ElevatorMark") one->visible = on;
}

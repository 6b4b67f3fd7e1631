/*
 * Prepares shader programs ahead of need, by two nodes that each work within a share of the frame.
 * The first takes its programs from a JSON list that save_kit() has written, and retires once the
 * list is used up. The second stays in the game, looks for cars with higher ids than before and
 * warms their visuals. Both look at the clock between items, so a slow one overruns the share but
 * is not cut short.
 */
#include "core/shader_prewarm.h"

#include "core/flags.h"
#include "core/game.h"
#include "core/settings.h"
#include "vehicles/car.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <utility>

namespace {

const char* const KIT = "data/shaders.json";     // {"engine", "texts", "programs": [[parts, place of its text]]}
constexpr int64_t SHARE = 12000;                 // us of each frame; one that takes longer is still finished

constexpr int64_t LITTLE = 1500;                 // us of each frame while somebody plays

// Outlives the node, which retires: from then on begin() returns null.
bool done = false;

// Gives an empty list if the file is missing or names another engine version. A broken row, or one
// whose place lies beyond the texts, is dropped by itself.
std::vector<view::Program> read_kit() {
    std::vector<view::Program> programs;
    if (!files::exists(KIT)) return programs;
    const Json kit = files::json(KIT);
    if (!kit.is_object() || value_as<std::string>(kit.value("engine", Json())).value_or("") != run::version()) return programs;
    const Json texts = kit.value("texts", Json::array());
    for (const Json& row : kit.value("programs", Json::array())) {
        const auto parts = row.is_array() && row.size() == 2 ? value_as<uint64_t>(row[0]) : std::nullopt;
        const auto text = parts ? value_as<size_t>(row[1]) : std::nullopt;
        if (text && *text < texts.size()) programs.push_back({*parts, value_as<std::string>(texts[*text]).value_or("")});
    }
    return programs;
}

}  // namespace

bool ShaderPrewarmT195::busy() { return scene::root()->child("ShaderPrewarm"); }

Node* ShaderPrewarmT195::begin() {
    const bool helps = Settings::compat() && view::has_card();           // the list is one for cards; without one there is less to prepare
    if (!helps || done || busy() || run::flag("--noprewarm195") || Settings::url_flag("noprewarm195") || flags_t196::on("lazypw")) return nullptr;
    auto work = std::make_unique<ShaderPrewarmT195>();
    work->name = "ShaderPrewarm";
    work->runs = ALWAYS;
    work->_left = read_kit();
    work->_all = int(work->_left.size());
    work->_began = scene::clock_us();
    // An empty list leaves `done` false, so a later call reads the file again.
    return work->_left.empty() ? nullptr : scene::root()->add(std::move(work));
}

void ShaderPrewarmT195::step(float) {
    // Half of INT64_MAX stands for no limit, as the whole of it would overflow when added to the
    // clock.
    const int64_t until = scene::clock_us() + (run::flag("--prewarmfirst") ? INT64_MAX / 2 : SHARE);
    // With programs of 5000 us each, those begun at 0, 5000 and 10000 us are made and the loop
    // ends at 15000.
    for (; !_left.empty() && scene::clock_us() < until; _left.pop_back()) view::prepare(_left.back());
    if (!_left.empty()) return;
    say("PREWARM195 done programs=%d ms=%d", _all, int((scene::clock_us() - _began) / 1000));
    done = true;
    retire();
}

void LazyPrewarm::begin(Game* game) {
    if (!run::draws() || run::flag("--noprewarm")) return;
    auto work = std::make_unique<LazyPrewarm>();
    work->name = "LazyPrewarm";
    work->_game = game;
    game->add(std::move(work));
}

void LazyPrewarm::step(float dt) {
    constexpr float CALM = 5;                    // s: then all cars of the start are there
    // Kept apart from _last_car until the loop is through: raised at once, it would hide a car
    // with a lower id that comes later in the list.
    int64_t newest = _last_car;
    for (Car* car : alive(_game->cars)) {
        if (car->id <= _last_car) continue;
        newest = std::max(newest, car->id);
        for (Visual* visual : car->all<Visual>())
            if (visual->mesh && _known.insert({visual->mesh.get(), visual->material.get()}).second) _waiting.push_back(visual);
    }
    _last_car = newest;
    for (const int64_t began = scene::clock_us(); !_waiting.empty() && scene::clock_us() - began < LITTLE; _waiting.pop_back())
        if (const Visual* visual = _waiting.back().get()) view::warm(*visual);
    // Work left over counts as unrest, so the calm starts again from 0.
    _calm_t = _waiting.empty() ? _calm_t + dt : 0;
    if (_calm_t > CALM && !std::exchange(_tidied, true)) assets::aside(run::give_back_memory, nullptr, [] {});     // what all that reading left behind
}

bool ShaderPrewarmT195::save_kit() {
    std::map<std::string, size_t> places;
    Json texts = Json::array(), programs = Json::array();
    for (const view::Program& program : view::programs()) {
        // The size is taken before the insertion, so it is the index that a new text gets. Shaders
        // A, B, A give the texts A, B and the places 0, 1, 0.
        const auto [text, fresh] = places.try_emplace(program.shader, places.size());
        if (fresh) texts.push_back(program.shader);
        programs.push_back({program.parts, text->second});
    }
    // With no programs nothing is written, and an older list stays as it is.
    const bool saved = !programs.empty() && files::write(KIT, Json{{"engine", run::version()}, {"texts", texts}, {"programs", programs}}.dump());
    say("SHADERS %s %d", saved ? "saved" : "could not be saved:", int(programs.size()));
    return saved;
}

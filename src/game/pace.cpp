#include "game/pace.h"

#include "core/game.h"
#include "core/settings.h"

#include "platform/counters.h"
#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

constexpr float PATIENCE = 10;                   // s after the start before the quality is lowered by itself
constexpr float WINDOW = 4;                      // s over which the pace is judged
constexpr float TOO_SLOW = 28;                   // pictures a second
constexpr float AFTER_LOWERING = 20;             // s without another try
constexpr float TELL_EVERY = 5;                  // s

}  // namespace

// Two slow windows in a row cost a preset. The player's own choice stays in the file. Pictures taken without a display keep theirs.
void Pace::_lower_quality_when_slow() {
    const float took = counters().frame_ms / 1000;         // the game's own seconds last longer where it is slow
    _played += took;
    _auto_q_t = std::max(0.0f, _auto_q_t - took);
    const bool may = run::draws() && !run::headless() && !game.shot_mode && Settings::get_v("auto") != 0 && game.quality >= 1 && game.quality < CUSTOM &&
                     _played > PATIENCE && _auto_q_t <= 0;
    if (!may) {
        _slow_time = 0;
        _slow_frames = _slow_windows = 0;
        return;
    }
    _slow_time += took;
    ++_slow_frames;
    if (_slow_time < WINDOW) return;
    _slow_windows = float(_slow_frames) / _slow_time < TOO_SLOW ? _slow_windows + 1 : 0;
    _slow_time = 0;
    _slow_frames = 0;
    if (_slow_windows < 2) return;
    _slow_windows = 0;
    _auto_q_t = AFTER_LOWERING;
    const int lower = game.quality - 1;
    if (game.forced_quality >= 0) game.forced_quality = lower;
    Settings::take_preset(lower);
    game.apply_settings();
}

void Pace::_tell_pace() {
    static const bool wanted = run::flag("--perf");
    if (!(wanted || Settings::web()) || game.shot_mode || run::option("--sim=")) return;
    const Counters& now = counters();
    _perf_time += now.frame_ms / 1000;
    _perf_longest = std::max(_perf_longest, now.frame_ms);
    ++_perf_frames;
    if (_perf_time < TELL_EVERY) return;
    say("PERF fps=%d ms=%.1f max=%.0f draws=%d prims=%d cars=%d peds=%d q=%d", int(float(_perf_frames) / _perf_time),
        double(_perf_time * 1000 / float(_perf_frames)), double(_perf_longest), now.draws, now.triangles, int(game.cars.size()), int(game.peds.size()),
        game.quality);
    _perf_time = _perf_longest = 0;
    _perf_frames = 0;
}

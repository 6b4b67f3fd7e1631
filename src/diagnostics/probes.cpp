/*
 * Waits until the game has started, runs the chosen play, counts each expectation that fails and
 * turns that count into the exit status.
 */
#include "diagnostics/probes.h"

#include "core/game.h"

#include "platform/image.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

Task Probe::_begin() {
    while (!game.started) co_await next_frame();
    co_await _play(*this);
}

void Probe::expect(bool right, const char* what, ...) {
    if (right) return;
    va_list more;
    va_start(more, what);
    say("WRONG %s", formatted(what, more).c_str());
    va_end(more);
    ++wrong;
}

void Probe::end() { scene::quit(wrong ? 1 : 0); }

Task Probe::picture(std::string path) {
    // Waits for the frame even when nothing is drawn, so a play keeps the same order of steps in
    // both cases.
    co_await drawn();
    if (!run::draws()) co_return;
    const Image seen = view::picture();
    expect(seen.width() && seen.save(path, 0.85f), "%s could not be written", path.c_str());
}

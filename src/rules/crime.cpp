#include "rules/crime.h"

#include "activities/side_jobs.h"
#include "core/game.h"
#include "frontend/hud.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr float HOLD[] = {0, 9, 16, 22, 28};     // s that a level is held before the next one
constexpr float MOST = 5.99f;
constexpr float GOOD_FOR = 12, COOLS = 0.085f;   // s without a crime; heat a second from then on

}  // namespace

void Crime::add_crime(float amount, int least_level, bool instant) {
    if (least_level < 2 && SideJobs::I && SideJobs::I->stops_crook()) return;             // he does it for them, as long as he spares officers
    if (game.mode != "free") return;
    float hotter = std::max(heat + amount, float(least_level));
    const bool held = lvl_t >= HOLD[std::clamp(wanted, 0, 4)];
    if (!instant) hotter = std::min(hotter, float(wanted) + (held ? 1.4f : 0.99f));
    heat = std::clamp(std::max(hotter, heat), 0.0f, MOST);
    if (int(heat) > wanted) {
        if (game.hud) game.hud->note(format("WANTED LEVEL %d / 5", int(heat)), 2.5f);
        lvl_t = 0;
    }
    wanted = int(heat);
    crime_t = 0;
}

void Crime::cool(float dt, bool police_near) {
    crime_t += dt, lvl_t += dt;
    if (heat <= 0 || crime_t <= GOOD_FOR || police_near) return;
    heat = std::max(heat - COOLS * dt, 0.0f);
    if (int(heat) == 0 && wanted > 0 && game.hud) game.hud->note("You lost the cops", 2.5f);
    wanted = int(heat);
}

bool Crime::bribe() {
    if (wanted == 0 && heat < 0.5f) return false;
    heat = std::max(heat - 2, 0.0f);
    wanted = int(heat);
    return true;
}

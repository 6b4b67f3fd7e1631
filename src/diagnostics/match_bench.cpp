// What a match of Battle Royale takes: the city from the plane's door, and a fight with all thirty rivals.
#include "arena/fighter.h"
#include "arena/mode_br.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/game_mode.h"
#include "player/player.h"

#include "platform/bench.h"
#include "platform/counters.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/task.h"

#include <algorithm>

namespace {

// Limits for the median picture and the median tick, not for the slowest.
constexpr float PICTURE = 29, TICK = 4;          // ms

// Measures twice in one match: first as it opens, then after _meet has gathered the rivals around
// the player. The order can't be turned round, since _meet moves everybody and changes their
// health.
struct Match : Node {
    Game* game = nullptr;

    void entered() override {
        game = add<Game>("Game");
        _measure();
    }
    Task _measure() {
        while (!game->started) co_await next_frame();
        co_await drawn(90);                      // over the first houses
        co_await _watch("Battle Royale, from the door");
        _meet();
        co_await drawn(30);
        co_await _watch("Battle Royale, 30 rivals within 36 m");
        scene::quit();
    }
    // All of them before him, as near as it gets.
    void _meet() const {
        ModeBR& match = *dynamic_cast<ModeBR*>(game->mode_node);
        Player& player = *game->player;
        const Vec3 way = C::fwd(0);
        player.position = {-35, 0.1f, -40};
        player.heading = 0, player.cam_yaw = PI, player.cam_pitch = -0.1f;
        match.shot_setup(player.position, way);
        int k = 0;
        // Rows of five, 2.4 m apart and 5 m deep: number 7 stands at (-35, -25). The last of
        // thirty is some 35 m away. The huge health keeps all of them fighting through the 120
        // pictures, so the load stays the same.
        for (Fighter* one : alive(match.agents)) one->_stand_at({-35 + float(k % 5 - 2) * 2.4f, -30 + float(k / 5) * 5}), one->hp = one->max_hp = 1e6f, ++k;
    }
    Task _watch(std::string what) {
        std::vector<float> whole, ticks;
        for (int i = 0; i < 120; ++i) {
            co_await drawn();
            // Restored with each picture, so the fight can't wear him down halfway.
            game->player->health = 100;
            whole.push_back(counters().frame_ms), ticks.push_back(counters().tick_ms);
        }
        // Sorts just far enough to have the median at index 60, where a few slow pictures carry no
        // weight.
        for (std::vector<float>* all : {&whole, &ticks}) std::nth_element(all->begin(), all->begin() + 60, all->end());
        Bench::tell((what + ", ms").c_str(), double(whole[60]), PICTURE);
        Bench::tell((what + ", a tick, ms").c_str(), double(ticks[60]), TICK);
    }
};
Bench match("match", "--headless --film=60 --nomusic --q=0 --size=1280x720 --chance=8 --brgod", [] {
    // Has to be set before Match enters the scene and adds the Game.
    GameMode::mode = "br";
    return std::make_unique<Match>();
});

}  // namespace

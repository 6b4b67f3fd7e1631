/*
 * Plays missions one after the other with coroutines that move the player by walking, driving and
 * shooting. play() repeats _mission() until the story's count of finished missions has risen or
 * the tries are used up. _mission() goes to the giver and then passes each step of the mission to
 * _step(), which picks what to do for its kind. They share `enough`, the condition under which the
 * present task is to be left, and it's set anew for each step. The reason for a failure comes back
 * through `why`.
 */
#include "diagnostics/story_player.h"

#include "activities/missions.h"
#include "core/game.h"
#include "pedestrians/gangster.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float PATIENCE = 420;                  // s for a mission

}  // namespace

Task StoryPlayer::play(int first, int last, int tries) {
    Missions& story = *Missions::I;
    // Missions are counted from 1 outside and from 0 in M. With first = 3 the story begins with 2
    // done, the pay of M[0] and M[1] is handed out, and the loop starts at M[2].
    story.begin_with(first - 1);
    for (int k = 0; k < first - 1; ++k) game.player->earn(M[size_t(k)].reward);
    // Lets the loop begin. Later it ends the loop after the first mission that has used up its
    // tries, and it stays true if there is nothing to play.
    won = true;
    for (int next = first - 1; next < last && won; ++next) {
        won = false;
        for (int k = 1; k <= tries && !won; ++k) {
            const float begun = game.t;
            while (game.death.wasted_t > 0 || game.player->health <= 0) co_await next_tick();
            co_await _mission();
            // `done` is a number and `next` an index: passing M[2] raises `done` from 2 to 3.
            won = story.done > next;
            const Player& player = *game.player;
            say("STORY %d %s %s in %.0f s, try %d: health=%.0f wanted=%d cash=%d at (%.0f, %.0f)%s%s", next + 1, std::string(M[size_t(next)].name).c_str(), won ? "passed" : "failed",
                double(game.t - begun), k, double(player.health), game.crime.wanted, player.cash, double(player.position.x), double(player.position.z), won ? "" : ": ", why.c_str());
            why.clear();
        }
    }
}

Task StoryPlayer::_mission() {
    Missions& story = *Missions::I;
    const int next = story.done;
    const float begun = game.t;
    // The callback holds this object, which is why it's taken off the story again at the end.
    story.on_fail = [this](const std::string& reason) { why = reason; };
    enough = [&story] { return story.active(); };
    while (!story.active() && game.t - begun < PATIENCE && game.player->health > 0) {
        co_await go(story.giver->position, 2);
        co_await next_tick();
    }
    while (story.active() && story.cur == next && game.t - begun < PATIENCE) {
        const int step = story.step_;
        // The numbers are kept by value and compared with the story's present ones, so a step that
        // is passed, a mission that ends and a clock that runs out all stop the work.
        enough = [this, &story, step, next, begun] { return story.cur != next || story.step_ != step || game.t - begun > PATIENCE; };
        const MissionStep& s = M[size_t(story.cur)].steps[size_t(step)];
        say("STORY   %.0f s: %s %s health=%.0f wanted=%d", double(game.t - begun), std::string(s.t).c_str(), std::string(s.txt).c_str(), double(game.player->health), game.crime.wanted);
        // _step() may return at once when there's nothing to do for a kind of step. Waiting a tick
        // lets the game go on; otherwise this loop would spin for ever.
        while (!enough()) {
            co_await _step(s);
            co_await next_tick();
        }
    }
    if (story.cur == next) why = "out of patience";
    story.on_fail = {};
}

std::vector<Ped*> StoryPlayer::_foes() const {
    std::vector<Ped*> left;
    for (Gangster* one : alive(Missions::I->foes()))
        if (!one->dead) left.push_back(one);
    return left;
}

Task StoryPlayer::_drop() {
    const Missions& story = *Missions::I;
    // A copy is needed: a condition that called `enough` itself would end up calling itself.
    const auto before = enough;
    // Any change in the number of drops ends this walk, so the next round reads the position of
    // the new goal.
    enough = [&story, before, left = story.drops().size()] { return before() || story.drops().size() != left; };
    co_await go(story.goal->position, 2);
    // The next drop starts from the condition of the step again, instead of wrapping one more
    // around it each time.
    enough = before;
}

// Nobody drives off before the other one sits.
Task StoryPlayer::_escort() {
    const Missions& story = *Missions::I;
    if (game.player_on_foot()) co_await board(nullptr);
    while (!enough() && story.client() && !story.client()->rides()) co_await next_tick();
    co_await go(story.destination(), 5);
}

// Straight at it, after a run-up in reverse.
Task StoryPlayer::_ram(Handle<Car> target) {
    constexpr float RUN_UP = 22;                 // m
    const auto off = [&] { return target.get()->position - game.player_world_pos(); };
    // Has to be asked before off() and before the car is read, since both rely on handles that may
    // have become empty.
    const auto drives = [&] { return !enough() && target && !game.player_on_foot(); };
    // The limit of 240 ticks gets him out of here if something behind him blocks the way.
    for (int k = 0; k < 240 && drives() && length(off()) < RUN_UP; ++k) {
        hold(Key::S, true);
        co_await next_tick();
    }
    hold(Key::S, false);
    // For the first 90 ticks the speed isn't asked, because he comes out of reverse and passes
    // through standstill. Later a speed of 2 or less means that he has hit or is stuck.
    for (int k = 0; k < 240 && drives() && (k < 90 || std::abs(game.player->car.get()->spd) > 2); ++k) {
        // The sine of the angle to the target, positive on the right. Within 0.05, about 3
        // degrees, he holds the wheel straight.
        const float aside = dot(unit(off()), game.player->car.get()->right());
        hold(Key::W, true), hold(Key::A, aside < -0.05f), hold(Key::D, aside > 0.05f);
        co_await next_tick();
    }
    _let_go();
}

// Whom he has rammed off the road he rams until he burns; once his own car is done for, or stuck, he gets out and shoots.
Task StoryPlayer::_chase() {
    constexpr float SPENT = 80;                  // hit points
    const Handle<Car> courier = Missions::I->target_car;
    if (game.player_on_foot()) co_await board(nullptr);
    float left = 0;
    for (int in_vain = 0; !enough() && courier && in_vain < 4 && !game.player_on_foot() && game.player->car.get()->hp > SPENT;) {
        // Counts rounds in which the courier lost no hit points. With 300, 300, 250, 250 it goes
        // 0, 1, 0, 1; at 4 the ramming is given up. `left` starts at 0, so the first round doesn't
        // count as one in vain.
        in_vain = courier.get()->hp == std::exchange(left, courier.get()->hp) ? in_vain + 1 : 0;
        // Ramming is for a target that has nearly stopped or no longer drives itself, and is
        // within 40 m; before that he follows.
        if ((courier.get()->mode == "ai" && std::abs(courier.get()->spd) > 3) || length(courier.get()->position - game.player_world_pos()) > 40) co_await drive_after(courier, 5, true);
        else co_await _ram(courier);
        co_await next_tick();
    }
    if (!enough()) co_await shoot_up(courier);
}

// Does one piece of work and is called again until `enough` says so, so each call chooses by how
// things stand now. On foot in a relay he first boards and drives in the next call; with no foes
// about he goes to the place of the fight.
Task StoryPlayer::_step(const MissionStep& s) {
    Missions& story = *Missions::I;
    const Vec3 goal = story.goal->position;
    pace = s.time > 0 ? 28 : 20;                 // the clock runs
    if (s.t == "car" || s.t == "steal" || s.t == "vehicle") co_await board(story.target_car.get());
    else if (s.t.starts_with("relay_") && game.player_on_foot()) co_await board(nullptr);
    else if (s.t.starts_with("relay_")) co_await drive(goal, true);
    else if (s.t == "goto") co_await go(goal, 2);
    else if (s.t == "checkpoints") co_await _drop();
    else if (s.t == "escort") co_await _escort();
    else if (s.t == "chase" || s.t == "wreck") co_await _chase();
    else if (s.t == "escape") co_await lose_police();
    else if (s.t != "defend" && s.t != "kill" && s.t != "boss") co_return;
    else if (_foes().empty()) co_await go(story.fight_point(), 30);
    else co_await fight([this] { return _foes(); });
}

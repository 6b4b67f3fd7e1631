/*
 * Carries the story from step to step by doing directly what each step asks for: moving the player
 * or his car, putting him into vehicles, striking foes down. step watches the mission's state,
 * starts it, notices new steps and passes, and calls _drive at intervals for the next deed.
 * Failure comes back through the story's on_fail, and both that and the time limit end with status
 * 1.
 */
#include "diagnostics/mission_trial.h"

#include "activities/missions.h"
#include "city/world.h"
#include "core/game.h"
#include "pedestrians/gangster.h"
#include "player/bullet_time.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/police.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>
#include <charconv>

namespace {

// The patience is for the whole run: _total isn't set back between missions.
constexpr float BETWEEN_DEEDS = 0.45f, PATIENCE = 900;       // s

}  // namespace

bool MissionTrial::read(const std::string& mission) {
    if (mission.empty()) return true;
    _all = false;
    const char* const end = mission.data() + mission.size();
    // The number has to use up the whole text: "4x" stops at the x and is refused, and -1 is read
    // but falls outside the range.
    if (const auto read = std::from_chars(mission.data(), end, _mission); read.ptr == end && _mission >= 0 && _mission < int(M.size())) return true;
    warn("--missiontest=%s is no mission from 0 to %d", mission.c_str(), int(M.size()) - 1);
    return false;
}

void MissionTrial::_end(int status) {
    steps = false;
    scene::quit(status);
}

// In a car it is the car that moves, and its speed is taken away so that it doesn't roll off the
// goal.
void MissionTrial::_move_to(Vec3 point) {
    if (Car* const car = game.player->car.get()) {
        car->position = point + UP * 0.3f;
        car->spd = car->lat = 0;
        car->moved();
    } else {
        game.player->position = point + UP * 0.2f;
    }
}

void MissionTrial::_enter(Car* car) {
    if (!car) return;
    // Asked before he gets in, because entering may move the story on and change its target.
    const bool marked = car == Missions::I->target_car.get();
    game.player->exit_car(true);
    game.player->position = car->position + UP;
    game.player->enter_car(car);
    say("MTEST   entered %s%s", marked ? "steal/target " : "", car->kind.c_str());
}

void MissionTrial::step(float dt) {
    if (!game.started || !Missions::I) return;
    Missions& story = *Missions::I;
    if (!_begun) {
        _begun = true;
        story.tested = true;
        // The story takes its next mission from done, so this makes it begin with the chosen one.
        story.done = _mission;
        story.on_fail = [this](const std::string& why) {
            say("MTEST FAIL %s", why.c_str());
            _end(1);
        };
    }
    _t += dt, _total += dt;
    if (_total > PATIENCE) {
        say("MTEST FAIL timeout");
        return _end(1);
    }
    // Between missions done tells the two cases apart: equal to _mission means not yet started,
    // which waits for a second, and greater means passed.
    if (!story.active()) {
        if (story.done == _mission && _t > 1) {
            say("MTEST start %d %s", story.done, std::string(M[size_t(story.done)].name).c_str());
            story._start();
        } else if (story.done > _mission) {
            say("MTEST PASS %s cash=%d", std::string(M[size_t(_mission)].name).c_str(), game.player->cash);
            if (_all && story.done < int(M.size())) {
                // When all are played, the next mission is simply the new value of done, and the
                // clock and tag start over with it.
                _mission = story.done;
                _t = 0, _last.clear();
                return;
            }
            say("MTEST ALL PASS missions=%d", _all ? story.done : 1);
            _end(0);
        }
        return;
    }
    const MissionStep& s = M[size_t(story.cur)].steps[size_t(story.step_)];
    // The step's number and its kind together show that a new one has begun. Setting the clock
    // back gives it 0.45 s before the first deed.
    if (const std::string tag = std::to_string(story.step_) + ":" + std::string(s.t); tag != _last) {
        _last = tag;
        const Vec3 at = story.goal->visible ? story.goal->position : NOWHERE;
        say("MTEST step %s %s goal=(%.1f, %.1f, %.1f)", tag.c_str(), std::string(s.txt).c_str(), double(at.x), double(at.y), double(at.z));
        _t = 0;
    }
    if (_t < BETWEEN_DEEDS) return;
    _t = 0;
    _drive(story);
}

// Does one deed for the current step and is called again until the step changes, so each branch
// must bear repeating.
void MissionTrial::_drive(Missions& story) {
    const MissionStep& s = M[size_t(story.cur)].steps[size_t(story.step_)];
    Player& player = *game.player;
    const Car* const his = player.car.get();
    // The goal's marker hangs 1.5 m above the ground.
    const Vec3 ground = story.goal->position - UP * 1.5f;
    const auto first = [&](auto fits) -> Car* {
        for (Car* car : alive(game.cars))
            if (car->model && !car->burnt && fits(*car)) return car;
        return nullptr;
    };
    if (s.t == "steal" || s.t == "vehicle") {
        // The mission's own car goes before any other of the same kind.
        if (!his || his->kind != s.kind) _enter(story.target_car ? story.target_car.get() : first([&](const Car& car) { return car.kind == s.kind; }));
    } else if (s.t == "car") {
        constexpr std::string_view KINDS[] = {"sedan", "taxi", "sports", "convertible", "van"};
        if (!his) _enter(first([&](const Car& car) { return car.mode == "parked" && std::find(std::begin(KINDS), std::end(KINDS), car.kind) != std::end(KINDS); }));
    } else if (s.t == "relay_pickup" || s.t == "relay_deliver") {
        // Already within 2 m he is left alone, so repeated calls don't keep lifting him back.
        if (length(level(game.player_world_pos() - ground)) > 2) _move_to(ground);
    } else if (s.t == "checkpoints" || s.t == "goto") {
        _move_to(ground);
    } else if (s.t == "weapon") {
        player.owned[std::string(s.w)] = true;
    } else if (s.t == "kill" || s.t == "defend" || s.t == "boss") {
        const auto foes = story.foes();
        // Without foes he goes near the place of the fight, 15 m from it for a boss and 20 m
        // otherwise.
        if (foes.empty()) return _move_to(story.fight_point() + Vec3{s.t == "boss" ? 15.0f : 20.0f, 0, 0});
        if (s.t == "boss" && BulletTime::I) BulletTime::I->auto_(1.2f);
        // One foe a deed: ten of them take at least nine intervals, about 4 s.
        for (Gangster* one : alive(foes))
            if (!one->dead) return one->hit(999, {0, 0, -1});
    } else if (s.t == "chase" || s.t == "wreck") {
        if (Car* const car = story.target_car.get()) car->damage(9999, "explosion", "rpg");
    } else if (s.t == "escape") {
        game.crime.forget(), game.police.dismiss();
    } else if (s.t == "escort") {
        _move_to(story.destination());
        // The client is brought along, a little beside the player, since he wouldn't keep up with
        // such leaps.
        if (Gangster* const client = story.client()) client->position = story.destination() + Vec3{2, 0, 1};
    }
}

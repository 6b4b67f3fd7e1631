/*
 * Runs the story from mission to mission: the player walks into the giver's light, the steps
 * follow one another, and the end is a pass or a failure. step() drives it each frame and hands
 * the current step to its rule, which calls _next or _fail when it is decided. _next clears what
 * the old step has left before it sets up the new one, and goes to _pass after the last. cur and
 * step_ say where he is; done counts the missions passed and is kept on disk with the relay
 * checkpoint and the cash.
 */
#include "activities/missions.h"

#include "activities/caption_bar.h"
#include "activities/flight.h"
#include "activities/progress.h"
#include "activities/unloading.h"
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/light_column.h"
#include "core/marks.h"
#include "core/sfx.h"
#include "frontend/hud.h"
#include "pedestrians/gangster.h"
#include "player/combat.h"
#include "player/player.h"
#include "rules/crime.h"
#include "rules/death.h"
#include "vehicles/car.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

Missions* Missions::I = nullptr;

namespace {

constexpr float BEGINS = 3, BECKONS = 0.1f;      // m from the mark; of its width, to and fro
// Counted from 0: say, car, relay_pickup, relay_deliver. It has to change with the table if a step
// is put in before the delivery, or the checkpoint resumes at the wrong one.
constexpr int RELAY = 3;                         // step of the first mission that begins anew from Nina's zone
constexpr float FAILED = 3.5f, PASSED = 4.5f;    // s

Visual* beam(Node* below, const char* name, Color color, float radius) {
    Visual* const column = below->add(light_mark({color.r, color.g, color.b, 0.28f}, radius, 3));
    column->name = name;
    return column;
}

}  // namespace

Missions::Missions() = default;
Missions::~Missions() = default;

Missions* Missions::setup(Game* game) {
    I = this;
    _game = game, _world = game->world;
    _captions = add<CaptionBar>("Captions");
    _captions->hud = game->hud;
    giver = beam(this, "Giver", {1, 0.3f, 0.75f}, 1.4f);
    // 3 / 1.1 is about 2.73 m, which the swing in step() widens to 3 m at most, the distance at
    // which a mission begins.
    ring(*giver, BEGINS / (1 + BECKONS));        // as wide as it ever gets
    goal = beam(this, "Goal", {1, 0.85f, 0.2f}, 2.2f);
    goal->visible = false;
    _read();
    _place_giver();
    return this;
}

void Missions::leaving() {
    if (I == this) I = nullptr;
    progress::write_rest();
}

// The checkpoint is taken up just when no mission is done yet, its id is one of the two known and
// its step is RELAY. Cash of -1 means that none was kept, and kept cash goes to a player who has
// exactly 0.
void Missions::_read() {
    const Config kept = progress::read();
    _anew = std::exchange(progress::anew, false);
    done = std::clamp(kept.get("story", "done", 0), 0, int(M.size()));
    const std::string mark = kept.get("story", "checkpoint_id", std::string());
    if (done == 0 && (mark == FIRST_CHECKPOINT_ID || mark == "last_broadcast_v1") && kept.get("story", "checkpoint_step", -1) == RELAY) checkpoint_step = RELAY;
    reward_checkpoint_cash = kept.get("story", "reward_checkpoint_cash", -1);
    if (reward_checkpoint_cash >= 0 && _game->player && _game->player->cash == 0) _game->player->cash = reward_checkpoint_cash;
}

void Missions::_save() {
    if (tested) return;
    const auto written = progress::write([anew = _anew, done = done, checkpoint_step = checkpoint_step, reward_checkpoint_cash = reward_checkpoint_cash](Config& kept) {
        // Leaves the file as it is rather than lower the number of missions done, unless this is a
        // new game.
        if (!anew && kept.get("story", "done", 0) > done) return;        // another game, begun later, has come farther
        const bool held = done == 0 && checkpoint_step == RELAY;
        kept.set("story", "done", done);
        kept.set("story", "checkpoint_id", held ? std::string(FIRST_CHECKPOINT_ID) : "");
        kept.set("story", "checkpoint_step", done == 0 ? checkpoint_step : -1);
        if (reward_checkpoint_cash >= 0) kept.set("story", "reward_checkpoint_cash", reward_checkpoint_cash);
    });
    const auto tell = [&](const char* player, const char* log) {
        if (_game->hud) _game->hud->note(player, 5);
        warn("%s", log);
    };
    if (written == progress::Written::UNREADABLE) tell("Existing save could not be read; kept unchanged.", "Refusing to overwrite unreadable mission save");
    if (written == progress::Written::FAILED) tell("Mission progress could not be saved. Check free space.", "Mission checkpoint save failed");
}

void Missions::caption(std::string_view text, float seconds) { _captions->say(text, seconds); }

void Missions::hush() {
    if (!active()) _captions->left = 0;
}

Vec3 Missions::target() const {
    // Without a mission this is the giver. Within one, the visible goal comes first, then the
    // marked car, the client and, in a boss step, the boss himself.
    if (!active()) return giver->visible ? giver->position : NOWHERE;
    if (goal->visible) return goal->position;
    if (const Car* const car = target_car.get()) return car->position;
    if (const Gangster* const client = _vip.get()) return client->position;
    for (const Gangster* one : alive(_crew))
        if (_now().t == "boss" && !one->dead) return one->position;
    return NOWHERE;
}

void Missions::_place_giver() {
    giver->visible = !active() && done < int(M.size()) && (!_game->shot_mode || run::option("--shot=").value_or("").starts_with("mission"));
    // Once the story is over, done equals the size of M, so the lookup below would run past its
    // end.
    if (done >= int(M.size())) return;
    const bool held = done == 0 && checkpoint_step == RELAY;
    const std::string_view place = M[size_t(done)].giver;
    Vec3 at = held ? _radio_position("dist:Neon Point") : _pos(place);
    if (place.starts_with("safe:") && !held) at = _world->free_ground(at + Vec3{9, 0, 6}, 12);
    giver->position = at + UP * 1.5f;
}

void Missions::step(float dt) {
    // The clock wraps after 2000 pi seconds, which is 1000 full turns, so neither the rotation nor
    // the sine jumps there. The remainder also stays small enough for a float to keep it fine.
    const float seconds = float(double(scene::clock_us() % 6'283'185'307) / 1e6);
    giver->rotation.y = seconds, goal->rotation.y = -seconds;
    const float wide = 1 + BECKONS * std::sin(3 * seconds);
    giver->scale = {wide, 1, wide};
    _result_t = std::max(_result_t - dt, 0.0f);
    if (!_game->player || !_game->started) return;
    // Runs once, in the first step with a player and a started game. The giver is placed again
    // after the radio positions have been dropped, so that order matters.
    if (!_settled) {
        _have_car_ready(true);
        _settled = true;
        _radio_positions.clear();
        if (!active()) _place_giver();
        if (done == 0 && checkpoint_step < 0 && giver->visible && !tested) _welcome();
    }
    _have_car_ready();
    _listen();
    if (!active()) return _begin_at_giver();

    if (timer > 0 && (timer -= dt) <= 0) return _fail("Out of time");
    if (_game->player->health <= 0) return _fail("You flatlined");
    const MissionStep& s = _now();
    ring(*goal, _reach(s));
    _have_people_ready();
    const std::string says = (this->*_rule(s.t))(s, dt);
    // The rule may have ended the mission, and then there is no current step for _now() to give.
    // This test has to come before the comparison below.
    if (!active() || !_game->hud) return;
    if (&s == &_now()) {                         // what the next step says comes with the next frame
        _objective = std::string(M[size_t(cur)].name) + ": " + says;
        if (timer > 0) _objective += format("   %d s", int(timer));
    }
    _game->hud->mission = _objective;
}

// He turns to where he is called.
void Missions::_welcome() {
    caption(WELCOME, 6);
    const Vec3 way = giver->position - _player();
    Player& player = *_game->player;
    if (length(level(way)) > 20 || player.car.get()) return;
    player.heading = player.rotation.y = heading_of(way);
    player.cam_yaw = player.heading + PI;
}

void Missions::_begin_at_giver() {
    if (_result_t > 0) return;                   // what the last one has brought can be read first
    const bool lives = _game->player->health > 0 && _game->death.wasted_t <= 0;
    if (!giver->visible || !lives || tested) return;
    if (length(level(_player() - giver->position)) < BEGINS) _start();
}

// All but the client speak by phone: whoever has a hand free holds his to the ear.
void Missions::_listen() {
    const Player& player = *_game->player;
    const bool called = _captions->visible && !_captions->speaker.empty() && _captions->speaker != "CLIENT";
    const bool free = player.weapon() == "none" && _game->player_on_foot() && player.exit_t <= 0 && player.swim_t < 0 && player.health > 0 && !player.combat->busy();
    // Acts just when the state changes, so the hand isn't set anew each frame. Afterwards he gets
    // his own weapon back, or an empty hand if he drives or swims.
    if (std::exchange(_phones, called && free) != _phones) player.hum->set_weapon(_phones ? "phone" : _game->player_on_foot() && player.swim_t < 0 ? player.weapon() : "none");
}

void Missions::_start() {
    _have_car_ready(true);
    cur = done;
    const bool resumes = done == 0 && checkpoint_step == RELAY;
    // One less than the step to begin with, as _next adds one: -1 leads to step 0, and 2 leads to
    // the delivery at 3.
    step_ = resumes ? RELAY - 1 : -1;
    if (_game->hud) _game->hud->banner("\"" + std::string(M[size_t(cur)].name) + "\"", 3);
    _objective.clear();
    caption(resumes ? RELOADED : M[size_t(cur)].intro, 6);
    giver->visible = false;
    _next();
}

void Missions::_next() {
    const bool spoke = step_ >= 0 && _now().t == "say";
    // A client called during the talk has to be taken out of _vip before the clearing, which would
    // send him off, and is put back after it.
    const Handle<Gangster> client = spoke ? std::exchange(_vip, {}) : Handle<Gangster>{};         // has come meanwhile
    ++step_;
    _clear_step_actors();
    _vip = client;
    if (step_ >= int(M[size_t(cur)].steps.size())) return _pass();
    _set_up(_now());
}

// What this step has sent is nobody's enemy any more, and what it has lent may go once it is far.
void Missions::_clear_step_actors() {
    goal->visible = false;
    timer = _radio_stop_t = _beside_t = 0;
    _flight.reset();
    for (Car* const car : {target_car.get(), _brings.get()})
        if (car) car->mark(marks::DYN), car->unmark(marks::KEEP_CREW);
    // _brings is marked above but not emptied, which is how the stolen car reaches the goto step
    // after it.
    target_car = {};
    _sent = false;
    _cps.clear();
    if (Gangster* const client = _vip.get()) client->mission = false, client->mark(marks::DYN);         // he gets out, and stays there
    _vip = {};
    for (Gangster* one : alive(_crew)) one->mission = one->hostile = false;
    _crew.clear();
    _thank();
    if (Node* const satchel = _satchel.get()) satchel->retire();
}

// Whoever has waited for him goes his way.
void Missions::_thank() {
    for (Ped* one : alive(_wait)) one->_clear_act(), one->_leave_role();
    _wait.clear();
    if (_crew_waits) _crew_waits.get()->end();
    _crew_waits = {};
}

void Missions::_fail(const std::string& why) {
    if (on_fail) on_fail(why);
    // Has to be read before cur becomes -1 below. done stays as it is, so the giver offers the
    // same mission again.
    const bool kept = cur == 0 && checkpoint_step == RELAY;
    if (_game->hud) {
        _game->hud->banner("MISSION FAILED", 3.5f);
        _game->hud->note(why + (kept ? " — relay checkpoint kept. Return to Nina's pink loading zone to retry." : " — return to the pink marker to retry"), 6);
        _game->hud->mission.clear();
    }
    _result_t = cur == 0 ? FAILED : 0;           // a later one begins again at once
    _clear_step_actors();
    cur = -1;
    _place_giver();
}

// An arrest during the other kinds of step doesn't end the mission here.
void Missions::caught() {
    if (active() && _now().t == "escape") _fail("The police caught you");
}

void Missions::_pass() {
    const MissionRecord& mission = M[size_t(cur)];
    Player& player = *_game->player;
    player.earn(mission.reward);
    // Taken after earn, so that the reward is in the sum _save writes.
    reward_checkpoint_cash = player.cash;
    checkpoint_step = -1;
    _carry = false;
    if (_game->hud) _game->hud->banner(format("MISSION COMPLETE!  +$%d", mission.reward), 4.5f);
    caption(mission.outro, 4.5f);
    _result_t = PASSED;
    if (Sfx::I) Sfx::I->play_ui("slowmo_out", -8, 1.4f);
    const bool relay = std::any_of(mission.steps.begin(), mission.steps.end(), [](const MissionStep& s) { return s.t == "relay_deliver"; });
    if (relay && _game->crime.wanted <= 1) _game->crime.forget();
    // done and cur change before _save and _place_giver, which read them: the first writes the new
    // count, the second shows the giver of the next mission. mission refers to the table, so it
    // outlasts the change of cur.
    done = cur + 1;
    cur = -1;
    if (_game->hud) _game->hud->mission.clear();
    _save();
    _place_giver();
    if (done == int(M.size()) && _game->hud) _game->hud->note("Story complete! Side jobs, races and the open bay are yours.", 6);
}

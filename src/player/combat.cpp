#include "player/combat.h"

#include "characters/humanoid.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/sfx.h"
#include "pedestrians/ped.h"
#include "player/bullet_time.h"
#include "player/combat_moves.h"
#include "player/player.h"
#include "pose/directions.h"

#include "platform/camera.h"
#include "platform/random.h"

#include <algorithm>

// Which blow comes next, how he gets to whom he strikes, and how dodges carry him.

namespace {

constexpr float REMEMBERED = 0.35f;              // s that a press waits for the running move
constexpr float CHAIN_BREAKS = 0.45f;            // s of rest: the next blow is the first one again
constexpr float SEES = 7.5f;                     // m: targets
constexpr float LEAPS_FROM = 3.4f;               // m: who is further away is leapt at
constexpr float FIGHTS_ON = 1.5f, LETS_GO = 4;   // s after a blow; m, if the other goes on
constexpr float JUMPS_FROM = 4.5f;               // m: who is in the air is met there
constexpr float RUNS = 4;                        // m/s
constexpr float CUT_FROM = 0.35f;                // s: then a blow may end a dodge
constexpr float STEPS_IN = 0.6f, STEPS_BACK = 0.35f;       // m on his way to the target; when he stands too close
constexpr float CLIP_STEPS_IN = 1.05f;           // m: blows whose own way is theirs to go touch who is nearer than this
constexpr float LEGS_HANG = 0.2f;                // m: who flies over him leans away, and is met at the shins instead of the chest
constexpr float STEP_SPEED = 3.5f, LEAP_SPEED = 14;        // m/s
constexpr float FADES = 0.06f;                   // s from the last clip to this one
constexpr float RISES = 1.8f;                    // m: as high as he jumps at somebody
constexpr float JUMP_G = 18;                     // m/s²

// Where one sees him: his place may be a step ahead of his body.
Vec3 place_of(const Ped& person) { return person.hum ? person.hum->world_place().origin : person.position; }

bool leaps(char chain) { return chain == 'A' || chain == 'W'; }

}  // namespace

Combat* Combat::setup(Player* player) {
    _me = player;
    return this;
}

bool Combat::locked() const { return dodge || (cur && t < cur->until(cur->hit) + 0.18f); }
bool Combat::can_melee() const { return _me->weapon() == "none" && !_me->car.get(); }

void Combat::press(char kind) {
    _buf = kind;
    _buf_t = REMEMBERED;
}

void Combat::stop() {
    if (busy() && !_me->hum->dead) _me->hum->action_stop();
    cur = nullptr, dodge = nullptr;
    _buf = 0;
    iframes = 0;
}

bool Combat::fights() const {
    const Ped* const other = _target.get();
    return other && (cur || _idle_t < FIGHTS_ON || (other->aggro_t > 0 && length(other->position - _me->position) < LETS_GO));
}

bool Combat::juggles() const { return fights() && _target.get()->airborne(); }

// One step. The order matters: a dodge may end in a blow, and a blow in the next one.
Vec3 Combat::tick(float dt) {
    if ((_buf_t -= dt) <= 0) _buf = 0;
    iframes = std::max(iframes - dt, 0.0f);
    const auto wants_on = [&] { return _buf && can_melee(); };
    if (dodge) {
        dodge_t += dt;
        const bool cut = dodge_t > CUT_FROM && wants_on();
        if (!cut && dodge_t < dodge->lasts()) return _drive(dt);
        _from_dodge = cut;
        dodge = nullptr;
    }
    if (!cur) {
        _idle_t += dt;
        if (!wants_on()) return NOWHERE;
        _next_move(std::exchange(_buf, 0));
    }
    t += dt;
    if (const Ped* const target = _target.get(); chain == 'A' && target && _me->velocity.y > 0) {
        const float room = target->position.y + target->air_y - 0.1f - _me->position.y;
        _me->velocity.y = std::min(_me->velocity.y, std::max(room / dt, 0.0f));
    }
    if (!hit_done && t >= cur->until(cur->hit)) {
        hit_done = true;
        _strike();
    }
    const float goes_on = cur->until(cur->cancel);
    if (t >= goes_on && wants_on()) {
        _next_move(std::exchange(_buf, 0));
        return _drive(dt);
    }
    const bool over = t >= cur->until(cur->end), leaves = t >= goes_on + 0.1f && length(_me->input_dir()) > 0;
    if (!over && !leaves) return _drive(dt);
    if (!over) _me->hum->action_stop();
    cur = nullptr;
    _idle_t = 0;
    return NOWHERE;
}

// --- Which blow

template <size_t N> const CombatMove& Combat::_pick(const CombatMove (&moves)[N], int step) const {
    const CombatMove* choice[N] = {};
    int found = 0;
    for (const CombatMove& move : moves)         // the first of a step is always there
        if (move.step == step && (found == 0 || _plays(move))) choice[found++] = &move;
    return *choice[luck.whole(0, found - 1)];
}

bool Combat::_plays(const CombatMove& move) const { return _me->hum->has_clip(move.clip); }

void Combat::_next_move(char kind) {
    const Ped* const target = _find_target(SEES);
    const float far = target ? length(level(target->position - _me->position)) : 0;
    const bool after_dodge = std::exchange(_from_dodge, false), fresh = !cur;
    const bool runs = _me->sprints() && length(level(_me->velocity)) > RUNS;
    const auto begin = [&](char row, const CombatMove& move) { chain = row, _step = 0, _start(move); };

    if (kind == 'H' && fresh && (after_dodge || runs)) return begin('J', _pick(SLAM));
    if (kind == 'L' && target && target->airborne() && far < JUMPS_FROM) return begin('A', _pick(AIR));
    if (kind == 'L' && fresh && runs) return begin('S', _pick(SWEEP));
    if (fresh && far > LEAPS_FROM) return begin('W', _pick(LUNGE));
    if (chain != kind || _idle_t > CHAIN_BREAKS) _step = 0;
    chain = kind;
    _start(kind == 'L' ? _pick(LIGHT, _step) : _pick(HEAVY, _step));
    _step = (_step + 1) % 4;
}

void Combat::strike(std::string_view clip) {
    const auto look_in = [&](char row, const auto& moves) {
        for (const CombatMove& move : moves)
            if (move.clip == clip) chain = row, _start(move);
    };
    look_in('L', LIGHT), look_in('H', HEAVY), look_in('W', LUNGE);
}

// Whoever is near, and where he wants to go or looks.
Ped* Combat::_find_target(float range) const {
    const Vec3 wish = _me->input_dir(), way = length(wish) > 0 ? wish : C::fwd(_me->cam_yaw + PI);
    Ped* best = nullptr;
    float least = 1e9f;
    for (Ped* const person : alive(_me->game->peds)) {
        const Vec3 off = person->position - _me->position;
        const float far = length(level(off));
        if (person->dead || !person->in_sight() || far > range || std::abs(off.y) > 3.5f) continue;
        const float ahead = far > 0.01f ? dot(level(off) / far, way) : 1;
        if (ahead < 0.25f && far > 1.6f) continue;
        if (const float score = far * (1.6f - ahead); score < least) least = score, best = person;
    }
    return best;
}

void Combat::_start(const CombatMove& move) {
    Player& me = *_me;
    Humanoid& body = *me.hum;
    const bool goes_on = cur;                    // he follows whom the blow before has driven back
    cur = &move;
    t = 0, hit_done = false, _idle_t = 0;
    _target = _find_target(SEES);
    _clip = !_plays(move) && body.has_clip(move.alt) ? move.alt : move.clip;
    _hips_were = goes_on ? _hips() : NOWHERE;
    body.action(_clip, move.start, move.rate, move.end, FADES);
    if (Sfx::I) Sfx::I->play("whoosh", me.position + UP, -8, 0.25f, 3);

    const Ped* const target = _target.get();
    const Vec3 wish = me.input_dir();
    _face(target ? place_of(*target) - me.position : length(wish) > 0 ? wish : C::fwd(me.cam_yaw + PI));
    _way_left = leaps(chain) || goes_on ? 99 : STEPS_IN + std::max(CLIP_STEPS_IN - move.touch, 0.0f);
    _way_back = STEPS_BACK;
    if (chain != 'A' || !target) return;
    const float later = std::max(move.until(move.hit), 0.08f);
    const float meets = target->position.y + target->air_y + target->air_v * later - 7 * later * later;
    const float rise = std::clamp(meets - 0.25f - me.position.y, 0.0f, RISES);
    me.velocity.y = rise > 0.05f ? std::sqrt(2 * JUMP_G * rise) : std::max(me.velocity.y, 0.0f);
}

void Combat::_face(Vec3 way) {
    if (length(level(way)) > 0.01f) _me->heading = heading_of(way);
}

// --- Where it carries him

Vec3 Combat::_drive(float dt) {
    const Vec3 root = level(_me->hum->take_root_vel());
    if (dodge) return _landed_at > length(root) ? C::fwd(_me->heading) * _landed_at : root;
    if (somewhere(_hips_were)) {                 // clips begin where their owner stands: he goes where the last one has left his hips
        const Vec3 hips = _hips(), slid = _hips_were - hips;
        _hips_were = t < FADES + 0.02f ? hips : NOWHERE;
        return level(slid) / dt;
    }
    const Vec3 own = cur->noroot ? Vec3{} : root;
    return hit_done ? own : _go_to_target(own, dt);
}

Vec3 Combat::_hips() const { return level(_me->hum->bone_pos("Hips") - _me->position); }

// He arrives with the blow, just so far away that it touches.
Vec3 Combat::_go_to_target(Vec3 root, float dt) {
    const Ped* const target = _target.get();
    if (!target || target->dead) return root;
    const Vec3 off = level(place_of(*target) - _me->position);
    const float far = length(off);
    if (far < 0.01f) return root;
    const Vec3 way = off / far;
    _me->heading = turned(_me->heading, heading_of(way), std::min(14 * dt, 1.0f));

    const float left = std::max(cur->until(cur->hit) - t, dt), most = leaps(chain) ? LEAP_SPEED : STEP_SPEED;
    const float touch = target->airborne() && chain != 'A' ? cur->touch - LEGS_HANG : cur->touch;
    const float needs = std::clamp(far - touch, -_way_back, _way_left);
    const float pace = std::clamp(needs / left, -most, most);
    (pace > 0 ? _way_left : _way_back) -= std::abs(pace) * dt;
    return without(root, way) + way * pace;
}

// --- Dodges

void Combat::dodge_start(std::string_view kind) {
    Player& me = *_me;
    if (me.car.get() || dodge) return;
    const Vec3 wish = me.input_dir(), ahead = C::fwd(me.cam_yaw + PI), right = C::right(me.cam_yaw + PI);
    const bool moves = length(wish) > 0;
    if (kind == "auto") {
        const float aside = dot(wish, right), on = dot(wish, ahead);
        if (moves && std::abs(aside) > std::abs(on)) kind = aside < 0 ? "left" : "right";
        else if (moves && on > 0) kind = me.sprints() && length(level(me.velocity)) > 5 ? "frontflip" : "roll";
        else kind = "back";
        _face(kind == "roll" || kind == "frontflip" ? wish : ahead);
    } else if (kind == "aerial") {               // sideways, to his right
        const Vec3 way = moves ? wish : right;
        _face(left_of(way));
    } else if (kind == "landroll") {
        _face(me.velocity);
    } else {
        _face(moves ? wish : ahead);
    }
    const auto row = std::find_if(std::begin(DODGES), std::end(DODGES), [&](const Dodge& one) { return one.name == kind; });
    if (row == std::end(DODGES)) return;
    cur = nullptr;
    dodge = row;
    dodge_t = 0;
    iframes = dodge->inv;
    _landed_at = kind == "landroll" ? length(level(me.velocity)) : 0;
    me.hum->action(dodge->clip, dodge->start, dodge->rate, dodge->end, 0.05f);
    if (BulletTime::I) BulletTime::I->auto_(dodge->flips ? 0.85f : 0.6f);
    if (Sfx::I) Sfx::I->play("whoosh", me.position + UP, -3, 0.2f, 3);
}

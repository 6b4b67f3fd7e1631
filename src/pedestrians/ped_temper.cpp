// Tempers: who answers force with force, and how.
#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "core/settings.h"
#include "pedestrians/ped.h"
#include "pedestrians/ped_route.h"
#include "player/player.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"

#include <algorithm>

// Counts fighters, not fights: two people who fight each other make 2. It is shared by all, and
// _count_as_fighting and _drop_aggro keep it.
int Ped::FIGHTS = 0;
float Ped::FIGHT_CD = 0;

namespace {

constexpr int MAX_FIGHTS = 3;                    // before another one begins
// He walks in from beyond HITS_FROM, backs off from within TOO_NEAR, and both moves aim at
// STANDS_AT. The gap between the limits keeps him from shuffling to and fro with every small
// shift.
constexpr float HITS_FROM = 1.12f, STANDS_AT = 1.05f, TOO_NEAR = 0.95f;      // m: fists touch from there
// A blow still lands at up to 2.6 m, well beyond the distance from which it is thrown, since the
// other one may move before contact.
constexpr float MISSES = 2.6f, GIVES_UP = 22;    // m
constexpr float NPC_BLOW = 4, BLOW = 7;          // hit points, of people and of the player

// Readiness to strike back, by the look of him.
struct Temper { std::string_view kind; float temperament; bool tough; };
constexpr Temper TEMPERS[] = {
    {"tb_gang",  0.84f, true},  {"tb_boss",    0.84f, true},  {"tb_brute",  0.84f, true},  {"tb_hoody",     0.64f, true}, {"tb_street", 0.64f, true},
    {"tb_woman", 0.12f, false}, {"tb_beach_w", 0.12f, false}, {"tb_biz_w",  0.12f, false}, {"tb_tourist_w", 0.12f, false},
};
constexpr float GANGSTER_S = 0.92f, CALM = 0.06f, MOST_PEOPLE = 0.2f;

const Temper* temper_of(const Humanoid* body) {
    for (const Temper& row : TEMPERS)
        if (body && row.kind == body->kind) return &row;
    return nullptr;
}

// Punches and kicks. Times are those of the clip, in s.
struct Strike { std::string_view clip; float start, contact, end, rate; };
constexpr Strike M195_NPC_STRIKES[] = {
    {"mx_lead_jab", 0.22f, 0.50f, 0.95f, 1.25f}, {"mx_cross",    0.95f, 1.23f, 1.70f, 1.25f}, {"mx_elbow", 0.28f, 0.57f, 1.10f, 1.25f},
    {"mx_uppercut", 0.62f, 0.97f, 1.33f, 1.25f}, {"mx_mma_kick", 0.25f, 0.67f, 1.35f, 1.25f}, {"mx_knee",  0.35f, 0.70f, 1.30f, 1.25f},
    {"mx_headbutt", 0.50f, 0.90f, 1.40f, 1.25f},
};
constexpr Strike JABS[] = {{"x_l1_jab", 0, 0.40f, -1, 1.25f}, {"x_l2_cross", 0, 0.40f, -1, 1.25f}, {"x_l3_hook", 0, 0.47f, -1, 1.25f}};
constexpr Strike BORROWED[] = {{"mx_jab", 0, 0.42f, -1, 1.2f}, {"mx_punch", 0, 0.38f, -1, 1.2f}, {"mx_hook", 0, 0.48f, -1, 1.2f}};

Vec3 place(const Node& who) { return who.world_place().origin; }
float yaw_to(Vec3 from, Vec3 to) { return heading_of(to - from); }
const Player* as_player(const Node* who) { return dynamic_cast<const Player*>(who); }
// True once each time the time left crosses a multiple of 1.5 s: from 3.1 to 2.95 the whole part
// goes from 2 to 1. It needs no timer of its own.
bool looks_again(float before, float left) { return int(before / 1.5f) != int(left / 1.5f); }         // who comes by later stops, too
bool fallen(const Node* who) {
    if (const Ped* const person = dynamic_cast<const Ped*>(who)) return person->dead;
    const Player* const player = as_player(who);
    return player && player->health <= 0;
}

}  // namespace

// From 0 to 1, and the order of the questions matters. A tough look comes before the jogger and
// the sunbather, so a jogging tb_hoody has 0.64, while a sunbathing tb_woman drops from 0.12 to
// 0.06. Whoever is not in the table has 0.2.
float Ped::temperament() const {
    if (sort == COP || sort == FIGHTER) return 0;
    if (sort == GANGSTER) return GANGSTER_S;
    if (!civ && !foe && aggro_t <= 0) return 0;
    const Temper* const row = temper_of(hum);
    if (row && row->tough) return row->temperament;
    if (jogger || street_role == "sunbather") return CALM;
    return row ? row->temperament : MOST_PEOPLE;
}

bool Ped::_is_tough() const {
    const Temper* const row = temper_of(hum);
    return sort == GANGSTER || (row && row->tough);
}

// Asked before the newcomers are counted, so the number can pass the limit: at 2 a pair may still
// begin and make it 4. On mobile the limit is 2, and one pair fills it.
bool Ped::_fight_room() { return FIGHTS < (Settings::mobile() ? MAX_FIGHTS - 1 : MAX_FIGHTS); }

void Ped::_count_as_fighting() {
    // The mark on each ped makes sure that he is counted once, however often he is enraged, and
    // taken off once in _drop_aggro.
    if (std::exchange(_aggro_counted, true)) return;
    ++FIGHTS;
}

void Ped::_drop_aggro() {
    // FIGHTS may have been reset while someone still bore the mark, hence the floor at 0.
    if (std::exchange(_aggro_counted, false)) FIGHTS = std::max(0, FIGHTS - 1);
    aggro_t = 0;
    foe = {};
}

// Wherever the chase has led him, he walks on from there.
void Ped::_calm_down() {
    _drop_aggro();
    const Vec2 p = xz(position);
    if (civ && world && length(nearest_on(path, p) - p) > PedRoute::CORRIDOR) _join_nearest_walk();
}

// --- What a blow, a shot or a gun in his face makes of him

Node* Ped::_guess_attacker() const {
    if (Node* const who = last_hurt_by.get()) return who;
    if (Node* const who = foe.get()) return who;
    if (Ped* const other = fight_t > 0 ? chat_with.get() : nullptr) return other;
    const Game* const game = _game();
    return game ? game->player : nullptr;
}

// Strikes back, shouts or runs, by temper. With room for a fight, 0.64 gives rage in 64 of 100
// cases and splits the rest evenly between insult and flight. At 0.2 it is half insult, half
// flight, and below 0.18 he runs.
void Ped::_on_recover(float flee_s) {
    Node* const who = _guess_attacker();
    const float temper = temperament();
    if (!who) {
        flee = flee_s;
    } else if (temper >= 0.45f && luck.uniform() < temper && _fight_room()) {
        _enrage(who, as_player(who) ? 9 : 7);
    } else if (temper >= 0.18f && luck.uniform() < 0.5f) {
        _insult(who);
    } else {
        _flee_from(place(*who));
    }
}

bool Ped::_try_fight_scare(Vec3 from, bool forced) {
    const Game* const game = _game();
    const float temper = temperament();
    if (sort != PLAIN || temper < 0.45f || !game || !game->player) return false;
    const Vec3 player_at = game->player_world_pos();
    // Only for trouble near the player: the noise within 8 m of him or this ped within 14 m, and
    // the ped within 16 m of the noise.
    if ((length(from - player_at) > 8 && length(position - player_at) > 14) || length(position - from) > 16) return false;
    // For a temper of 0.64 the chance is about 0.35 when forced and 0.26 otherwise.
    if (luck.uniform() > temper * (forced ? 0.55f : 0.4f) || !_fight_room()) return false;
    last_hurt_by = game->player;
    return _enrage(game->player, 8);
}

// Returns true if he stands up to it, with fists or with words. A temper of 0.84 gives rage in
// about 71 of 100 cases. If that fails, also for want of room, he may still shout. Below 0.35 it
// returns false.
bool Ped::_held_up(Node* by) {
    const float temper = temperament();
    if (temper >= 0.55f && luck.uniform() < 0.85f * temper && _fight_room() && _enrage(by, 9)) return true;
    if (temper < 0.35f || luck.uniform() >= 0.55f) return false;
    _insult(by);
    return true;
}

// --- Rage and insults

bool Ped::_enrage(Node* who, float seconds) {
    if (dead || !who || who == this || sort == COP || sort == FIGHTER) return false;
    // Already angry at the same one: the time is only ever lengthened, and he is not counted
    // again.
    if (foe.get() == who && aggro_t > 0) {
        aggro_t = std::max(aggro_t, seconds);
        return true;
    }
    // Room matters only for one who has no foe yet. Whoever merely changes his target goes on.
    if (!foe && !_fight_room()) return false;
    if (civ) {
        _leave_role();
        _clear_act();
        arguing = false;
    }
    flee = pause_t = insult_t = 0;
    if (!dynamic_cast<Ped*>(who)) chat_with = {};
    _put_phone_away();
    foe = last_hurt_by = who;
    _count_as_fighting();
    aggro_t = seconds;
    return true;
}

// Words only. The shouting is carried on by _aggro_process, which comes to it only when aggro_t
// has run out, so an enraged ped must go through _drop_aggro first.
void Ped::_insult(Node* who) {
    if (!who || dead) return;
    if (civ) _leave_role();
    flee = pause_t = 0;
    insult_t = luck.uniform(1.4f, 2.2f);
    last_hurt_by = who;
    _set_act("argue", insult_t);
    _face(look_yaw = yaw_to(position, place(*who)));
    spd = 0;
}

// Returns true while anger or shouting has used up his frame, and false when he is free to do
// something else.
bool Ped::_aggro_process(float dt) {
    if (aggro_t <= 0) return insult_t > 0 && _shouts(dt);
    const float before = std::exchange(aggro_t, aggro_t - dt);
    Node* const who = foe.get();
    if (!who || fallen(who)) return _calm_down(), false;
    const Player* const player = as_player(who);
    const Car* const car = player ? player->car.get() : nullptr;
    // One enraged for 9 s follows a car for about 4 s at most, and less if he gets beside it.
    if (car && (aggro_t < 5 || _beside_car(*car))) {         // out of reach: a last word
        _drop_aggro();
        _insult(who);
        return true;
    }
    const Vec3 there = car ? car->position : place(*who);
    const float far = length(level(there - position));
    if (far > GIVES_UP || aggro_t <= 0) return _calm_down(), false;
    _turn_to(yaw_to(position, there), 8, dt);
    const bool runs = far > 3;
    if (far > HITS_FROM) {
        _close_in(there, far, runs ? 5.2f : 2.4f, dt);
        spd = runs ? 5.0f : 2.6f;
        return true;
    }
    spd = 0;
    // Calls onlookers every 1.5 s, and only when people fight one another, not when he goes for
    // the player.
    if (Ped* const other = dynamic_cast<Ped*>(who); other && looks_again(before, aggro_t)) watch_fight(this, other);
    if (far < TOO_NEAR) _close_in(there, far, 1.2f, dt);
    if ((fight_cd -= dt) <= 0) {
        fight_cd = luck.uniform(0.52f, 0.9f);
        _throw_punch(who);
    }
    return true;
}

// Holds him still, facing whoever he shouts at. When the time is up the ones below 0.45 run, and
// the others simply go on.
bool Ped::_shouts(float dt) {
    insult_t = std::max(insult_t - dt, 0.0f);
    _act_tick(dt);
    Node* const who = last_hurt_by.get();
    if (who) _turn_to(yaw_to(position, place(*who)), 6, dt);
    spd = 0;
    if (insult_t > 0) return true;
    _clear_act();
    if (who && temperament() < 0.45f) _flee_from(place(*who));
    return true;
}

void Ped::_close_in(Vec3 there, float far, float speed, float dt) {
    // The step is signed: forward when he is beyond STANDS_AT, backward when too near, and no
    // longer than speed allows. At 3 m and 2.4 m/s a frame of 1/60 s gives 0.04 m of the 1.95 m
    // wanted. The floor of 0.05 avoids dividing by zero when they stand in one another.
    const Vec3 to = position + level(there - position) * (std::clamp(far - STANDS_AT, -speed * dt, speed * dt) / std::max(far, 0.05f));
    // An enraged ped may step off the kerb after his foe. When the step is barred he stays put for
    // this frame.
    const bool leaves_pavement = aggro_t <= 0 && _off_kerb(xz(position), xz(to));       // two who fight there stay there
    if (!leaves_pavement && _move_ok(to) && !_car_blocks(xz(position), xz(to))) _stand_at(xz(to));
}

// --- Punches

void Ped::_throw_punch(Node* at) {
    if (!at || !hum) return;
    const auto choose = [&](const auto& list) { return &list[luck.whole(0, int(std::size(list)) - 1)]; };
    const Strike* blow = hum->tb && luck.uniform() < 0.5f ? choose(M195_NPC_STRIKES) : nullptr;
    if (!blow || !hum->has_clip(blow->clip)) blow = choose(JABS);
    if (!hum->has_clip(blow->clip)) blow = choose(BORROWED);
    _m195_punch_tgt = at;
    // Zero still counts as a pending blow, so it lands at the next tick. Below zero means that
    // there is none.
    _m195_punch_t = 0;                           // a body without clips hits at once
    if (!hum->tb || !hum->has_clip(blow->clip)) return;
    hum->action(blow->clip, blow->start, blow->rate, blow->end, 0.08f);
    // For mx_cross this is (1.23 - 0.95) / 1.25, about 0.22 s.
    _m195_punch_t = (blow->contact - blow->start) / blow->rate;
}

void Ped::_m195_punch_tick(float dt) {
    if (_m195_punch_t < 0 || (_m195_punch_t -= dt) > 0) return;
    // Clock and target are cleared before the checks, so a blow is spent even if it misses or he
    // has been knocked down meanwhile.
    _m195_punch_t = -1;
    Node* const who = _m195_punch_tgt.get();
    _m195_punch_tgt = {};
    if (dead || !hum || hum->ragdoll || !who || fallen(who)) return;
    const Vec3 way = level(place(*who) - position);
    if (length(way) > MISSES) return;
    static const bool told = run::env_set("ZG_M195_LOG");
    if (told) say("M195NPCHIT ped=%s clip=%s act_t=%.3f", name.c_str(), hum->act_clip.c_str(), double(hum->act_t));
    _m195_land_punch(who);
}

void Ped::_m195_land_punch(Node* who) {
    const Vec3 way = level(place(*who) - position);
    // Two who stand in the same place have no direction between them, so the blow goes where he is
    // facing.
    const Vec3 dir = length(way) < 0.05f ? Vec3{std::sin(heading), 0, std::cos(heading)} : unit(way);
    if (Ped* const person = dynamic_cast<Ped*>(who)) {
        person->brawl_hit(NPC_BLOW, dir, luck.uniform() < 0.72f ? "light" : "heavy", 0.75f);
        if (!person->last_hurt_by) person->last_hurt_by = this;
    } else if (Player* const player = dynamic_cast<Player*>(who)) {
        player->damage(BLOW, dir);
    }
}

// --- Two of them fight

void Ped::_start_npc_fight(Ped* with, float seconds) {
    if (!with || with == this || !_fight_room()) return;
    for (Ped* const one : {this, with}) {
        Ped* const other = one == this ? with : this;
        one->chat_with = other;
        one->arguing = true;
        one->fight_t = seconds;
        one->pause_t = seconds + 1;
        one->flee = 0;
        one->_count_as_fighting();
    }
    FIGHT_CD = 16;
    watch_fight(this, with);
}

bool Ped::_npc_fight_tick(float dt) {
    Ped* const other = chat_with.get();
    if (!other || other->dead) {
        fight_t = 0;
        arguing = false;
        chat_with = {};
        _drop_aggro();
        return false;
    }
    const float before = std::exchange(fight_t, std::max(fight_t - dt, 0.0f));
    // Both tick, but only the one with the lower id calls the onlookers, so they are not asked
    // twice.
    if (id < other->id && looks_again(before, fight_t)) watch_fight(this, other);
    _turn_to(yaw_to(position, other->position), 8, dt);
    const float far = length(level(other->position - position));
    if (far > HITS_FROM) {
        _close_in(other->position, far, 2.8f, dt);
        spd = 2.4f;
    } else {
        spd = 0;
        if (far < TOO_NEAR) _close_in(other->position, far, 0.6f, dt);         // so does the other one
        if ((fight_cd -= dt) <= 0 && !other->brawling()) {
            fight_cd = luck.uniform(0.55f, 0.95f);
            _throw_punch(other);
        }
    }
    // Whoever's time runs out first settles it for both. That clears arguing on the other one, who
    // then only gives up his place in the count.
    if (fight_t > 0) return true;
    if (!arguing) return _drop_aggro(), false;   // the other one has settled it
    _settle_fight(*other);
    return true;
}

// He has had enough first: if he has taken more he goes down or runs, else he may have the last word.
void Ped::_settle_fight(Ped& other) {
    // Equal health counts as a win for the one who ends it.
    const bool wins = hp >= other.hp;
    // Both are released before anyone reacts. _drop_aggro has to come before _insult, or the
    // shouting would not begin.
    for (Ped* const one : {this, &other}) {
        one->arguing = false;
        one->fight_t = one->pause_t = 0;
        one->chat_with = {};
        one->_clear_act();
        one->_drop_aggro();
    }
    if (wins) {
        if (luck.uniform() < 0.35f) _insult(&other);
    } else if (luck.uniform() < 0.45f && !dead) {
        last_hurt_by = &other;
        _goes_down("x_knockdown_back", 2.2f);
        hum->action("x_knockdown_back", 0, 1.2f, -1, 0.08f);
    } else {
        _flee_from(other.position);
    }
}

// A ring of onlookers: some film, the timid run.
void Ped::watch_fight(Ped* a, Ped* b) {
    constexpr int MOST = 6;
    constexpr float STAYS = 2.5f;                // s after each look at a fight that goes on
    constexpr float NEAREST = 1.4f, FARTHEST = 13, FILMS_FROM = 6.5f, RING = 4.2f;         // m
    if (!a) return;
    const Vec3 middle = b ? (a->position + b->position) * 0.5f : a->position;
    int watching = 0;
    // A copy, so that nothing called in the loop can upset the walk through it by changing ALL.
    const std::vector<Handle<Ped>> people = ALL;
    for (Ped* const one : alive(people)) {
        const float far = length(one->position - middle);
        const bool free = one->civ && !one->dead && one->aggro_t <= 0 && one->fight_t <= 0 && one->flee <= 0 && one->aim_t <= 0 && !one->brawling();
        if (one == a || one == b || !free || far < NEAREST || far > FARTHEST) continue;
        // Someone stopped by an earlier look is known by his threat, close to the middle of this
        // fight. Looks come every 1.5 s and grant at least 2.5 s, so he stays until the end and
        // leaves soon after. One who films is held by the time of his act instead.
        if ((one->pause_t > 0 || one->act == "film") && length(one->threat - middle) < RING) {        // he stays to the end
            float& left = one->act == "film" ? one->act_t : one->pause_t;
            left = std::max(left, STAYS);
            ++watching;
            continue;
        }
        // Includes the ordinary 0.2. Those who already watch do not come here, so they are not
        // made to run halfway through.
        if (one->temperament() < 0.22f && luck.uniform() < 0.4f) {
            one->_flee_from(middle);
            continue;
        }
        if (watching++ >= MOST) continue;
        one->_leave_role();
        one->_clear_act();
        one->chat_with = {};
        // Marks him as an onlooker of this fight for the next look.
        one->threat = middle;
        one->pause_t = luck.uniform(3, 6.5f);
        one->look_yaw = one->heading = yaw_to(one->position, middle);
        if (far > FILMS_FROM && luck.uniform() < 0.3f) {
            one->_start_film(middle);
        } else if (far > 4.5f) {
            // Goes 35 of 100 parts of the way to the ring of 4.2 m: from 10 m to about 8 m. He
            // stays where he is if that would take him off the kerb.
            const Vec3 closer = lerp(one->position, middle + (one->position - middle) * (RING / far), 0.35f);
            if (one->_move_ok(closer) && !one->_off_kerb(xz(one->position), xz(closer))) one->_stand_at(xz(closer));
        }
    }
}

/*
 * Compares in each frame where people and cars are with what was remembered of them, and counts
 * what a player could have seen go wrong. A step first keeps the camera's former place and looks
 * for a cut, then judges cars, contacts, overlaps and people; every half second it also looks for
 * twins and for people in walls, in cars or on the road. The memory is one Seen per id, and for
 * three frames after a cut it starts afresh, so that a new scene isn't taken for a fault. Findings
 * go through _note into odd, from which count and tell read.
 */
#include "diagnostics/crowd_watch.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/game.h"
#include "pedestrians/cop.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "rules/death.h"
#include "rules/traffic.h"
#include "vehicles/car.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/scene.h"

#include <algorithm>

namespace {

constexpr float EVERY = 0.5f;                    // s between two looks at where people stand
constexpr float PATIENCE = 60;                   // s on one spot without a reason
constexpr float LEAP = 0.4f;                     // m that nobody makes in one frame
constexpr float WIDE = 0.62f;                    // cosine from the middle of the picture to its corners
constexpr float CUT = 10;                        // m in one frame
constexpr float BESIDE = 6;                      // m between two whom one compares
constexpr float JUST_CAME = 1.5f;                // s after which he has walked there
constexpr float DOOR = 3.5f;                     // m from a car's middle
constexpr float ROADBLOCK = 70;                  // m: farther away it may appear
constexpr float REMEMBERED = 12;                 // s after a shot: so long people run from it
constexpr float SUNK = -2;                       // m
constexpr float SHOWN_TO = 110;                  // m: beyond that people fade

// A house hides it. Independent of what the game itself takes for hidden.
bool behind_walls(Vec3 eye, Vec3 at) {
    const Hit wall = physics::ray(eye, at, C::L_WORLD);
    return wall && length(wall.point - at) > 0.5f;
}

// Something of the car is in the picture.
bool shows(const Camera& camera, const Transform& was, Vec3 foot) {
    const Vec3 eye = camera.world_place().origin, side = unit(cross(foot - eye, UP)) * 1.5f;
    if (foot.y < SUNK || (Car::draw_range > 0 && length(foot - eye) > Car::draw_range)) return false;
    // One of the three points in the picture is enough. It must also lie in the cone of the camera
    // a frame ago, so that a car which comes into the picture because the camera turned doesn't
    // count.
    for (const Vec3 part : {UP * 1.3f, UP * 0.7f + side, UP * 0.7f - side})
        if (camera.sees(foot + part) && dot(unit(foot + part - was.origin), -unit(was.basis.z)) > WIDE && !behind_walls(eye, foot + part)) return true;
    return false;
}

// An officer who gets out of his car, or in again.
bool at_his_door(const Ped& ped) {
    const Cop* const officer = dynamic_cast<const Cop*>(&ped);
    return officer && (officer->state == "exit" || officer->state == "board");
}

// gone() later looks for " dead" in this text, when the person himself may no longer exist, so the
// two have to agree.
std::string tell_of(const Ped& ped) {
    const Cop* const officer = dynamic_cast<const Cop*>(&ped);
    return format("%s%s act=%s role=%s flee=%.0f%s%s", ped.hum ? ped.hum->kind.c_str() : "-", ped.dead ? " dead" : "", ped.act.c_str(), ped.street_role.c_str(), double(ped.flee),
        officer ? " state=" : "", officer ? officer->state.c_str() : "");
}

const char* gone(const std::string& who) { return who.find(" dead") == who.npos ? "vanished" : "a body vanished"; }

}  // namespace

bool CrowdWatch::_visible(Vec3 foot, const Transform& eye) const {
    const Vec3 way = foot + UP - eye.origin;
    return length(way) < SHOWN_TO && dot(unit(way), -unit(eye.basis.z)) > WIDE && !behind_walls(eye.origin, foot + UP * 1.5f);
}

bool CrowdWatch::_on_carriageway(Vec3 at) const { return game->world->is_road(at.x, at.z) && game->world->road_edge_dist(at.x, at.z) < 0; }       // a car park is none

void CrowdWatch::_note(const char* what, Vec3 at, const std::string& who) {
    Odd& found = odd[what];
    if (!found.times++) found.first = format("%.0f s, at %.1f %.1f %.1f, %s", double(_t), double(at.x), double(at.y), double(at.z), who.c_str());
}

void CrowdWatch::_note(const char* what, const Ped& ped) { _note(what, ped.position, tell_of(ped)); }

// Driven out by a fire, or dragged.
bool CrowdWatch::_from_car(const Ped& ped) const {
    return std::any_of(game->cars.begin(), game->cars.end(), [&](const Handle<Car>& car) { return car && length(car.get()->position - ped.position) < DOOR; });
}

// Whoever runs for his life gets away.
void CrowdWatch::_look_at_flight(const Ped& ped, Seen& seen, float dt) {
    constexpr float WINDOW = 2, AWAY = 2, RUNS = 1.5f;       // s; m from where he was, at the farthest; m of way
    if (!ped.civ || ped.flee <= 0 || ped.dead || ped.brawling() || ped.rag_up_t > 0 || !ped.act.empty() || ped.aggro_t > 0 || ped.fight_t > 0) return void(seen.flees = 0);
    if (seen.flees <= 0) seen.fled_from = ped.position, seen.ran = seen.away = 0;
    // seen.at is still the place of the frame before, as _look_at renews it only after this call.
    seen.ran += length(level(ped.position - seen.at));
    seen.away = std::max(seen.away, length(level(ped.position - seen.fled_from)));
    if ((seen.flees += dt) < WINDOW) return;
    // Who runs 3 m to and fro but never gets farther than 1 m has ran 3 and away 1: he fled on the
    // spot. With 0.5 m of way he stood still. Then flees is 0 again, and the next frame begins a
    // new window from where he is by then.
    if (seen.away < AWAY) _note(seen.ran > RUNS ? "fled on the spot" : "stood still in flight", ped);
    seen.flees = 0;
}

// Nobody comes to where shots are fired, but for those who want to stop it.
void CrowdWatch::_look_at_courage(const Ped& ped, Seen& seen) {
    constexpr float NEAR = 8;                    // m
    // The distance is renewed even when nobody shoots, so that was is always from the last look.
    // From 8.1 m to 7.9 m counts; from 30 m to 5 m doesn't, since nobody walks that in a frame,
    // nor does a new record, whose was is 0.
    const float far = length(level(ped.position - game->player->position)), was = std::exchange(seen.from_gun, far);
    const bool by_choice = ped.civ && !ped.dead && !ped.brawling() && ped.rag_up_t <= 0 && ped.aim_t <= 0 && ped.aggro_t <= 0 && ped.insult_t <= 0 && ped.fight_t <= 0;
    if (_shots > 0 && by_choice && far < NEAR && was >= NEAR && was < NEAR + 2) _note("came to the gunman", ped);
}

void CrowdWatch::_look_at(const Ped& ped, Seen& seen, float dt) {
    const bool gets_out = at_his_door(ped);
    const bool falls = ped.dead || ped.brawling() || ped.rag_up_t > 0;
    const Vec3 shown = ped.hum ? ped.hum->world_place().origin : ped.position;
    // Whoever is visible from the camera's present and from its former place can't have come into
    // view by the camera's own move.
    const bool in_view = _visible(ped.position, _eye) && _visible(ped.position, _eye_was);
    if (seen.frame) {
        if (in_view && seen.in_view && !falls && length(level(shown - seen.shown)) > LEAP) _note("jumped", ped);
        // More than 12 m in one frame means that he was taken away and put elsewhere: he can count
        // as gone from the old spot and, independently, as appeared at the new one.
        if (length(ped.position - seen.at) > 12 && seen.in_view && _visible(seen.at, _eye)) _note(gone(seen.who), seen.at, seen.who);
        if (length(ped.position - seen.at) > 12 && in_view) _note("appeared", ped);
    } else if (in_view && _t > 1 && !_new_for && !gets_out && !_from_car(ped)) {
        _note("appeared", ped);
    }
    // Half a metre of way, or any reason to stand, starts the wait anew from here. After the note
    // the time is 0 again, so one who stays stuck counts once for each further minute.
    if (length(ped.position - seen.waits_at) > 0.5f || ped.pause_t > 0 || !ped.act.empty() || ped.chat_with || falls || !ped.street_role.empty())
        seen.waits = 0, seen.waits_at = ped.position;
    else if ((seen.waits += dt) > PATIENCE) seen.waits = 0, _note("stuck", ped);
    if (seen.frame) _look_at_flight(ped, seen, dt);
    _look_at_courage(ped, seen);
    if (seen.came < 0 || length(ped.position - seen.at) > 12) seen.came = _t;
    seen.at = ped.position;
    seen.shown = shown;
    seen.in_view = in_view && !gets_out;         // into his car again
    seen.frame = scene::frames();
    if (seen.in_view) seen.who = tell_of(ped);
}

void CrowdWatch::_look_at_cars() {
    const Camera* const camera = Camera::current();
    if (!camera) return;
    const auto now = scene::frames();
    for (const Car* car : alive(game->cars)) {
        Seen& seen = _cars[car->id];
        const bool new_here = !seen.frame || length(car->position - seen.at) > 12;
        // The description dates from when the car came, with its distance at that time, and is
        // kept until the car leaps or goes.
        const std::string who = new_here ? format("%s %s, %.0f m away", car->kind.c_str(), car->mode.c_str(), double(length(car->position - _eye.origin))) : seen.who;
        if (new_here && !_new_for && _t > 1) {
            if (seen.frame && shows(*camera, _eye_was, seen.at)) _note("a car vanished", seen.at, who);
            const bool bars_way = car->kind == "police" && car->mode == "parked" && length(car->position - game->player_world_pos()) > ROADBLOCK;
            if (!bars_way && shows(*camera, _eye_was, car->position)) _note("a car appeared", car->position, who);
        }
        seen = {.at = car->position, .frame = now, .who = who};
    }
    // Cars not met in this frame are gone. While a cut lasts the map was emptied just before, so
    // none of them counts as vanished.
    std::erase_if(_cars, [&](const auto& known) {
        const Seen& seen = known.second;
        if (seen.frame != now && shows(*camera, _eye_was, seen.at)) _note("a car vanished", seen.at, "for good, once " + seen.who);
        return seen.frame != now;
    });
}

// Vehicles that rub along part soon, and fall back onto their wheels.
void CrowdWatch::_look_at_contacts(float dt) {
    // A contact begins within 0.06 m but ends only beyond 0.6 m, so a pair that shakes apart for a
    // moment keeps its time. The time runs only while one of the two drives.
    constexpr float TOUCHES = 0.06f, FREE = 0.6f, DRIVES = 1;          // m, m, m/s
    constexpr float SOON = 2;                    // s
    const Car* const his = game->player->car.get();
    for (const Car* a : alive(game->cars)) {
        float& lies = _on_end[a->id];
        // An up axis with y below 0.5 leans more than 60 degrees. The note comes only in the frame
        // in which the time passes 2 s: from 1.99 to 2.01 counts, from 2.01 to 2.03 no longer
        // does.
        if (!a->model || unit(a->model->world_place().basis.y).y >= 0.5f || a->drown_t >= 0) lies = 0;
        else if (lies += dt; lies > SOON && lies - dt <= SOON) _note("a car on end", a->position, a->kind + " " + a->mode);
        for (const Car* b : alive(game->cars)) {
            if (a->id >= b->id || (a != his && b != his && a->mode != "police" && b->mode != "police") || std::abs(a->position.y - b->position.y) > 2) continue;
            const std::pair pair{a->id, b->id};
            const float apart = a->gap_to(*b);
            const bool drives = std::max(length(a->velocity), length(b->velocity)) > DRIVES;
            const auto known = _touching.find(pair);
            if (apart > FREE) { if (known != _touching.end()) _touching.erase(known); continue; }
            if (!drives || (known == _touching.end() && apart > TOUCHES)) continue;
            float& t = _touching[pair];
            t += dt, _touched += dt;
            _longest_touch = std::max(_longest_touch, t);
            if (t > SOON && t - dt <= SOON) _note("cars clung together", a->position, a->kind + " " + a->mode + " and " + b->kind + " " + b->mode);
        }
    }
    const bool loaded = his && length(his->velocity) > 3 && !physics::overlaps(Solid::box({2 * his->hull.x, 1, 2 * his->hull.y}), {his->world_place().basis, his->position + UP * 1.3f}, C::L_DEBRIS, 1).empty();
    _carries = loaded ? _carries + dt : 0;
    if (_carries > SOON / 2 && _carries - dt <= SOON / 2) _note("things rode on his car", his->position, his->kind);
}

void CrowdWatch::_look_for_twins() {
    for (const Ped* a : alive(game->peds))
        for (const Ped* b : alive(game->peds)) {
            // The insert stands last, so that only civilians beside each other enter _pairs, and
            // each pair is judged just the first time.
            if (a->id >= b->id || length(a->position - b->position) > BESIDE || !a->civ || !b->civ || !_pairs.insert({a->id, b->id}).second) continue;
            if (a->hum->kind != b->hum->kind || Looks::alike(a->hum->striking, b->hum->striking) <= 0.8f) continue;
            // If one came at 40 s and the other at 61 s, then at 62 s the later has been there for
            // 1 s, less than 1.5, and was put there. At 63 s they met.
            const bool put_there = _t - std::max(_people[a->id].came, _people[b->id].came) < JUST_CAME;
            _note(put_there ? "twins were put there" : "twins met", *a);
        }
}

// Bodies that one sees, where they overlap.
void CrowdWatch::_look_for_ghosts() {
    constexpr float THROUGH = 0.3f;              // m between two spines
    const auto stands = [](const Ped& one) { return one.hum && one.hum->visible && !one.dead && !one.brawling() && one.rag_up_t <= 0 && !one._seated() && !at_his_door(one); };
    // _inside keeps a pair while they overlap, so that one passage counts once and not in each
    // frame. Once apart, they can count again.
    const auto meet = [&](int64_t a, int64_t b, Vec3 way, const Ped& who, const char* what) {
        if (length(level(way)) > THROUGH || std::abs(way.y) > 1) _inside.erase({a, b});
        else if (_inside.insert({a, b}).second) _note(what, who);
    };
    const Player& player = *game->player;
    for (const Ped* a : alive(game->peds)) {
        if (!stands(*a)) continue;
        const Vec3 at = a->hum->world_place().origin;
        if (game->player_on_foot()) meet(a->id, player.id, at - player.position, *a, "ran through the player");
        for (const Ped* b : alive(game->peds))
            if (a->id < b->id && std::abs(b->position.x - at.x) < 2 && stands(*b)) meet(a->id, b->id, at - b->hum->world_place().origin, *a, "ran through somebody");
    }
}

void CrowdWatch::step(float dt) {
    if (!game || !game->started) return;
    _t += dt;
    const Camera* const camera = Camera::current();
    _eye_was = std::exchange(_eye, camera ? camera->world_place() : Transform{});
    const Vec3 player = game->player_world_pos(), player_was = std::exchange(_player_was, player);
    const bool was_dead = std::exchange(_dead, game->death.wasted_t > 0);
    if (length(_eye_was.origin - _eye.origin) > CUT || length(player_was - player) > CUT || (was_dead && !_dead)) _new_for = 3;
    if (_new_for > 0) {
        // Without frame and in_view nothing is compared with the time before the cut. came stays,
        // or else all who were there already would look as if just put there, and count as such
        // twins.
        for (auto& [id, seen] : _people) seen = {.at = seen.at, .came = seen.came};
        _cars.clear();
        _shots = 0;
    }
    _look_at_cars();
    _look_at_contacts(dt);
    _look_for_ghosts();
    // This has to come before the look at people, since _look_at_courage reads it. A shot sets it
    // to 12 s again; otherwise it runs down.
    _shots = game->player->fire_cd > 0 ? REMEMBERED : _shots - dt;
    for (const Ped* ped : alive(game->peds)) _look_at(*ped, _people[ped->id], dt);
    // Counted down only after everybody was looked at, so that the frame of the cut and the two
    // after it are covered.
    _new_for = std::max(_new_for - 1, 0);
    for (auto at = _people.begin(); at != _people.end();) {
        // Who has an older frame wasn't met in the loop above. He vanished before one's eyes only
        // if he was in view last time and his place still is.
        if (at->second.frame == scene::frames()) { ++at; continue; }
        if (at->second.in_view && _visible(at->second.at, _eye)) _note(gone(at->second.who), at->second.at, at->second.who);
        at = _people.erase(at);
    }
    _wait -= dt;
    if (_wait > 0) return;
    _wait = EVERY;
    _look_for_twins();
    static const Solid chest = Solid::sphere(0.15f);
    int seen = 0, close_by = 0;
    for (const Ped* ped : alive(game->peds)) {
        // Whom one doesn't see gets 110 m and so falls out of both counts, even if he is 20 m away
        // behind a house.
        const float far = _visible(ped->position, _eye) ? length(ped->position - player) : SHOWN_TO;
        seen += far < 100, close_by += far < 40;
        if (ped->dead || ped->brawling() || !ped->street_role.empty() || at_his_door(*ped)) continue;
        ++looks;
        const auto inside = [&](uint32_t layers) {
            const auto met = physics::overlaps(chest, {{}, ped->position + UP * 0.95f}, layers, 4);
            return std::any_of(met.begin(), met.end(), [](const Hit& hit) { return !World::is_terrain(hit); });
        };
        if (inside(C::L_WORLD | C::L_PROP)) _note("in a wall", *ped);
        if (inside(C::L_CAR)) _note("in a car", *ped);
        if (ped->civ && _on_carriageway(ped->position) && ped->flee <= 0 && ped->aggro_t <= 0) _note("on the road", *ped);
    }
    ++_views;
    // A running mean that needs no list: with 10 after four views and 20 people in the fifth, it
    // becomes 10 + 10 / 5 = 12. _views must be raised first, or the first view would divide by
    // zero.
    in_view += (seen - in_view) / _views;
    close += (close_by - close) / _views;
    least_in_view = std::min(least_in_view, seen);
    most_in_view = std::max(most_in_view, seen);
}

int CrowdWatch::count(std::string_view what) const {
    // Unlike odd[what], find adds no entry for what never happened, so tell lists only what did.
    const auto found = odd.find(what);
    return found == odd.end() ? 0 : found->second.times;
}

void CrowdWatch::tell() const {
    say("CROWD %.0f s, %d people, %d looks, in view %.1f (%d to %d), %.1f of them within 40 m, %d pairs met", double(_t), int(_people.size()), looks, in_view, least_in_view, most_in_view, close, int(_pairs.size()));
    say("CROWD cars with police or him touched for %.0f s, the longest %.1f s", double(_touched), double(_longest_touch));
    for (const auto& [what, found] : odd) say("CROWD %s: %d times, first after %s", what.c_str(), found.times, found.first.c_str());
}

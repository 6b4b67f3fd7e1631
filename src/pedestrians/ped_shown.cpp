// The body that one sees. A step may set somebody aside at once: others push him, a wall invites him to lean on it, and from
// afar he thinks only eight times a second. His place changes at once, the body follows at a walk.
#include "characters/humanoid.h"
#include "city/world.h"
#include "pedestrians/ped.h"
#include "player/player.h"

#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float HURRY = 1.2f;                    // m/s by which it is faster than he, to catch up
constexpr float LOOKS_THERE = 0.45f;             // m behind from which it turns to where it goes

}  // namespace

void Ped::_show_here() {
    _seen_at = position;
    _seen_yaw = rotation.y;
    _seen_pitch = rotation.x;
    _seen = true;
    _put_for = position;
    if (hum) hum->position = {0, _sink, 0}, hum->rotation = {};
}

void Ped::_be_where_seen() {
    if (!_seen || !hum) return;
    if (length(level(_seen_at - position)) > 0.02f) _stand_at(xz(_seen_at));
    _show_here();
}

void Ped::_put_body() {
    const Transform seen{basis(Vec3{_seen_pitch, _seen_yaw, 0}), _seen_at + UP * _sink};
    hum->set_local(inverse(local_place()) * seen);
    _put_for = position;
}

// Others may set him aside after his own step; for one frame his body would jump along.
void Ped::_stay_shown() {
    if (hum && _seen && position != _put_for && !dead && !brawling() && !hum->ragdoll && rag_up_t <= 0) _put_body();
}

// Whoever falls is where his body is. Set aside by others, he slides there.
void Ped::_lag_behind(float dt) {
    constexpr float SLIDES = 5;                  // m/s
    const bool by_himself = !_fell || dead || !hum || hum->ragdoll;
    _lags = by_himself ? Vec3{} : approach(_lags + level(_put_for - position), {}, SLIDES * dt);
}

// Whoever comes between the player and his camera fades.
void Ped::_clear_view(Vec3 eye) {
    constexpr float GONE = 0.7f, WHOLE = 1.3f;   // m from the lens
    if (!hum) return;
    const Vec3 off = eye - hum->world_place().origin;
    const float away = length(off - UP * std::clamp(off.y, 0.2f, 1.6f));
    hum->fade_to(std::clamp((away - GONE) / (WHOLE - GONE), 0.0f, 1.0f));
}

// His place slips past others in a moment; the body has to go round them.
Vec3 Ped::_beside_others(Vec3 at) const {
    constexpr float ROOM = 0.45f, FOR_PLAYER = 0.6f;         // m between two spines
    if (_seated() || lean != 0) return at;
    const auto round = [&](Vec3 other, float room) {
        const Vec3 off = level(at - other);
        const float far = length(off);
        if (far >= room || std::abs(at.y - other.y) > 1) return;
        const Vec3 was = level(_seen_at - other), side = left_of(unit(was)) * (dot(position - other, left_of(was)) < 0 ? -1.0f : 1.0f);
        at = other + unit(off + side * (room - far)) * room + UP * (at.y - other.y);
    };
    for (const Ped* other : alive(ALL)) {
        const Vec3 off = other->_seen_at - at;
        if (std::abs(off.x) < ROOM && std::abs(off.z) < ROOM && other != this && !other->_fell && other->_seen) round(other->_seen_at, ROOM);
    }
    if (const Player* const player = _player_on_foot()) round(player->position, FOR_PLAYER);
    return at;
}

void Ped::_follow_place(float dt) {
    if (!hum || dt <= 0) return;
    const bool falls = dead || brawling() || hum->ragdoll || rag_up_t > 0;             // clips and physics move him
    const bool begins = falls && !_fell;
    _fell = falls;
    if (begins && hum->ragdoll) return;                                                // which takes him from where one saw him
    if (begins) _be_where_seen();
    if (falls) {
        _show_here();
        if (_lags == Vec3{}) return;
        _seen_at += _lags;
        return _put_body();
    }
    if (!_seen) _show_here();

    // The way of one step takes as long as the step did, so that slow steps look like a walk, too.
    const Vec3 way = level(position - _seen_at);
    const float far = length(way), lasts = std::max(_last_step - _since_step, dt);
    _since_step += dt;
    const float most = (std::max(spd, 0.8f) + HURRY) * dt, goes = std::min(far * std::min(1.0f, dt / lasts), most);
    const Vec3 was = _seen_at;
    if (far > 0.0001f) _seen_at = _beside_others(_seen_at + way * (goes / far));
    const bool catches_up = far > LOOKS_THERE && _last_step < 0.2f;
    const float yaw = catches_up ? heading_of(way) : rotation.y;
    const float turn = angle_between(_seen_yaw, yaw), most_turn = (flee > 0 || aim_t > 0 ? 10.0f : 4.5f) * dt;
    _seen_yaw += std::clamp(turn * std::min(1.0f, 12 * dt), -most_turn, most_turn);
    _seen_pitch = approach(_seen_pitch, rotation.x, 2.4f * dt);          // up from a lounger
    _seen_at.y = lerp(_seen_at.y, far < 0.05f || !world ? position.y : world->ground_base(_seen_at.x, _seen_at.z), std::min(1.0f, 14 * dt));

    _put_body();
    _gait = lerp(_gait, approach(Vec3{}, level(_seen_at - was), most) / dt, std::min(1.0f, 10 * dt));        // whoever is pushed to and fro stands
    hum->speed = length(_gait);
}

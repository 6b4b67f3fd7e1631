#include "city/world.h"
#include "core/game.h"
#include "core/marks.h"
#include "rules/traffic.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"
#include "vehicles/car_handling.h"

#include "platform/random.h"

#include <algorithm>

// Traffic: cars that follow their lane from street to street.

namespace {

constexpr float BRAKES = 14, SPEEDS_UP = 4;      // m/s²
constexpr float EASES = 6, LEANS = 5;            // m/s²: how it brakes before a bend, and what it dares in it
constexpr float SEES_BENDS = 24;                 // m

}  // namespace

void Car::ai_start_lane(int edge, int dir, int idx) {
    mode = "ai";
    float cruise = luck.uniform(car_kind(kind)->slow, car_kind(kind)->fast);
    if (luck.uniform() < 0.12f) cruise += 6;     // somebody is always in a hurry
    ai = {};
    ai.e = edge, ai.dir = dir, ai.speed = cruise;
    _ai_plan(idx);
}

void Car::ai_respawn_lane(int edge, int dir, int idx) {
    ai_start_lane(edge, dir, idx);
    const Vec2 at = ai.seg[0], way = ai.seg[1] - ai.seg[0];
    position = {at.x, world->ground_base(at.x, at.y), at.y};
    heading = heading_of(way);
    rotation = {0, heading, 0};
    _gy_prev = position.y;
    spd = ai.speed * 0.6f;
    lat = yaw_w = 0;
    unmark(marks::KNOCKED);
    moved();
}

void Car::_ai_plan(int from) {
    ai.racing = false;
    const std::vector<Vec2>& lane = world->lane(ai.e, ai.dir);
    const World::Lane next = world->next_lane(ai.e, ai.dir);
    ai.next_e = next.edge, ai.next_dir = next.dir;
    from = std::clamp(from, 0, int(lane.size()) - 1);
    ai.seg.assign(lane.begin() + from, lane.end());
    if (ai.seg.size() < 2) ai.seg.push_back(lane.back());
    ai.lane_n = int(ai.seg.size());
    const auto turn = World::turn_curve(lane, world->lane(next.edge, next.dir));
    ai.seg.insert(ai.seg.end(), turn.begin(), turn.end());
    ai.k = 0;
    ai.node = world->lane_end_node(ai.e, ai.dir);
    _find_lines();
}

// How fast it may be, so that it comes round all bends ahead without throwing its driver against the door.
float Car::_pace_in_bends(Vec2 here) const {
    float pace = ai.speed, far = 0;
    for (size_t k = size_t(ai.k) + 1; k + 1 < ai.seg.size() && far < SEES_BENDS; ++k) {
        const Vec2 in = ai.seg[k] - here, out = ai.seg[k + 1] - ai.seg[k];
        const float piece = (length(in) + length(out)) / 2;
        far += length(in);
        if (length(in) > 0.3f) {
            const float bend = std::abs(angle_between(heading_of(in), heading_of(out)));
            if (bend > 0.02f) pace = std::min(pace, std::sqrt(LEANS * piece / bend + 2 * EASES * far));
        }
        here = ai.seg[k];
    }
    return pace;
}

void Car::_npc_contact_motion(float dt) {
    heading += yaw_w * dt;
    if (air) yaw_w *= std::max(0.0f, 1 - 0.3f * dt);
    if (air) return;
    yaw_w = approach(yaw_w, 0, hd().mu_r * 22 / hd().L * dt);
    lat = approach(lat, 0, hd().mu_r * 22 * dt);
}

void Car::_ai_back_up(float dt) {
    spd = approach(spd, -2, SPEEDS_UP * dt);
    ai.back += spd * dt;
    position += fwd() * (spd * dt);
    if (ai.racing && std::abs(ai.off_c) > 0.1f) {            // at a slant, towards the racing line
        const Vec2 closer = ai.offv * std::min(0.35f * std::abs(spd) * dt / std::abs(ai.off_c), 1.0f);
        ai.off_c -= ai.off_c * length(closer) / std::max(length(ai.offv), 0.01f);
        ai.offv = ai.offv - closer;
        position.x -= closer.x, position.z -= closer.y;
    }
    if (ai.back <= 0) ai.seg[0] = xz(position), spd = 0;
}

void Car::_ai_step(float dt) {
    if (ai.seg.empty()) return;                  // it has no lane yet
    if (_contact_yaw_t > 0) {                    // just hit: it moves by its own weight
        _contact_yaw_t -= dt;
        _npc_contact_motion(dt);
        return _integrate(dt);
    }
    if (ai.flat_t > 0 && _stops_flat(dt)) return;
    if (ai.k >= int(ai.seg.size()) - 1) {
        ai.e = ai.next_e, ai.dir = ai.next_dir;
        return _ai_plan(0);
    }
    if (ai.back > 0) return _ai_back_up(dt);
    Vec2 here = xz(position) - ai.offv;
    float wanted = ai.racing ? ai.speed : _pace_in_bends(here);
    if (ai.flat_t > 0) wanted = std::min(wanted, 5.0f);
    Vec3 looks = fwd();
    if (ai.uturn > 0) {
        const Vec2 way = ai.seg[size_t(ai.k) + 1] - here;
        if (length(way) > 0.05f) looks = unit(Vec3{way.x, 0, way.y});
        ai.uturn -= dt;
        wanted = std::min(wanted, 3.5f);
    }
    if (ai.racing) ai.ob_prev = false;           // whoever leads it through the race looks ahead for it
    else if (!(_cam_d > 45 && _lod_n % 2 == 1)) ai.ob_prev = game->traffic.obstacle_ahead(this, position, looks, 4 + 1.2f * spd);
    bool blocked = ai.ob_prev;
    const float stops_in = ai.racing ? 0.3f : 0.5f + spd * spd / (2 * BRAKES);
    Car* near = ai.uturn > 0 ? nullptr : game->traffic.at_bumper(*this, stops_in);
    if (near && spd > 2 && game->traffic.at_bumper(*this, 0) == near) return _run_into(*near);
    if (!near && !blocked && !ai.racing) near = _met_behind_turn(here, stops_in);
    if (near && !blocked) ai.blk = near, blocked = true;         // the look ahead misses who stands askew
    if (ai.racing ? blocked : _ai_unjam(blocked, dt)) wanted = 0;
    if (ai.back > 0) return;                     // it has just made up its mind to turn round
    here = xz(position) - ai.offv;               // it may have turned round, or turned up elsewhere
    if (ai.pass_car && ai.off_t > 0) wanted = std::min(wanted, 7 * std::clamp(ai.off_c / std::max(ai.off_t, 0.1f), 0.15f, 1.0f));
    wanted = std::min(wanted, _pace_at_junction(here, dt));
    spd = approach(spd, wanted, (wanted < spd ? BRAKES : SPEEDS_UP) * dt);
    _ai_follow_lane(here, dt);
}

// `here`: the point of the lane that it is beside.
void Car::_ai_follow_lane(Vec2 here, float dt) {
    for (float left = spd * dt; left > 0 && ai.k < int(ai.seg.size()) - 1;) {
        const Vec2 way = ai.seg[size_t(ai.k) + 1] - here;
        const float far = length(way);
        if (far > left) here += way / far * left;
        else here = ai.seg[size_t(++ai.k)];
        left -= far;
    }
    const Vec2 look = ai.seg[std::min(size_t(ai.k) + 1, ai.seg.size() - 1)] - here;
    steer = 0;
    // Its place beside the lane turns with the lane, but not at once: it would jump sideways at every bend.
    Vec2 left = std::abs(ai.off_c) > 0.001f ? ai.offv / ai.off_c : Vec2{};
    const float was = ai.off_c;
    ai.off_c = approach(ai.off_c, ai.off_t, (ai.racing ? std::min(0.35f * spd, 3.5f) : 1.6f) * dt);
    if (length(look) > 0.05f) {
        const float swings = ai.racing && spd > 1 ? std::atan((ai.off_c - was) / (spd * dt)) : 0;
        const float goal = heading_of(look) + swings, off = angle_between(heading, goal);
        heading = turned(heading, goal, std::min(8 * dt, 1.0f));
        steer = std::clamp(-2 * off, -0.5f, 0.5f);
        left = left == Vec2{} ? left_of(unit(look)) : unit(lerp(left, left_of(unit(look)), std::min(4 * dt, 1.0f)));
    }
    ai.offv = std::abs(ai.off_c) > 0.001f ? left * ai.off_c : Vec2{};
    position.x = here.x + ai.offv.x;
    position.z = here.y + ai.offv.y;
}

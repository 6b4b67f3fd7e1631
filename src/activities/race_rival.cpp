#include "activities/race_rival.h"

#include "activities/race_course.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"
#include "vehicles/car.h"

#include <algorithm>

namespace {

constexpr float STEP = 0.2f, THINKS = 0.1f;      // s
constexpr float SEES = 110;                      // m
constexpr float HURRIES = 6, SPEEDS_UP = HURRIES + 4;        // m/s²: what he adds to traffic's own, and both
constexpr float LANES[] = {0, -1, 1.3f, 2.6f, 3.6f, 4.6f, 5.6f};         // m to the left of the racing line
constexpr float PACES[] = {1, 0.8f, 0.62f, 0.48f, 0.36f, 0.26f, 0.17f, 0.08f, 0};       // times the fastest
constexpr float ELBOW = 0.3f, BUMPER = 0.8f;     // m that he leaves beside others, and before them
constexpr float BESIDE_PLAYER = 1;               // m: he keeps no lane
constexpr float UNSURE = 0.8f;                   // m a second by which others drive otherwise than they seem to
constexpr float HEADWAY = 0.12f;                 // s behind others
constexpr float BRAKES_IN = 0.6f;                // s: he keeps his speed while it is early enough to brake after that

// Somebody who follows a line, so many m to its left. His place beside it turns with it, but not at once.
struct Follower {
    const std::vector<Vec2>& line;
    size_t k;                                    // the last point that he has passed
    Vec2 here, way;
    float side;
    Vec2 left;
    Follower(const Car& car, const std::vector<Vec2>& line)
        : line(line), k(size_t(std::clamp(car.ai.k, 0, int(line.size()) - 1))), here(xz(car.position) - car.ai.offv), way(xz(car.fwd())), side(car.ai.off_c),
          left(std::abs(side) > 0.001f ? car.ai.offv / side : left_of(way)) {}
    Follower(const std::vector<Vec2>& line, size_t k, Vec2 at, Vec2 way, float side) : line(line), k(k), here(at - left_of(way) * side), way(way), side(side), left(left_of(way)) {}

    // The next place that his middle comes to.
    Vec2 next(float speed, float goes_to) {
        constexpr float TURNS = 0.55f;
        go(speed * STEP);
        side = approach(side, goes_to, std::min(0.35f * speed, 3.5f) * STEP);
        left = unit(lerp(left, left_of(way), TURNS));
        return here + left * side;
    }
    void go(float far) {
        while (k + 1 < line.size()) {
            const Vec2 on = line[k + 1] - here;
            const float piece = length(on);
            if (piece > 0.05f) way = on / piece;
            if (piece > far) return void(here = here + way * far);
            here = line[++k], far -= piece;
        }
        here = here + way * far;
    }
};

bool touch(Vec2 a, Vec2 a_way, Vec2 a_hull, Vec2 b, Vec2 b_way, Vec2 b_hull) {
    const Vec2 off = b - a;
    const float far = a_hull.x + a_hull.y + b_hull.x + b_hull.y;
    if (std::abs(off.x) > far || std::abs(off.y) > far) return false;
    const Vec2 a_side = left_of(a_way), b_side = left_of(b_way);
    const float along = std::abs(dot(a_way, b_way)), across = std::abs(dot(a_way, b_side));
    return std::abs(dot(off, a_way)) < a_hull.y + along * b_hull.y + across * b_hull.x && std::abs(dot(off, a_side)) < a_hull.x + across * b_hull.y + along * b_hull.x &&
           std::abs(dot(off, b_way)) < b_hull.y + along * a_hull.y + across * a_hull.x && std::abs(dot(off, b_side)) < b_hull.x + across * a_hull.y + along * a_hull.x;
}

}  // namespace

// Where everybody near him will be: traffic and rivals follow their lanes, the player follows the race, all others go straight on.
std::vector<RaceRival::Other> RaceRival::_others(const Car& car) const {
    std::vector<Other> found;
    const Car* const his = _game->player->car.get();
    const auto add = [&](Vec3 at, Vec2 way, Vec2 hull, float speed, bool player = false) -> Other& {
        const Vec2 off = xz(at - car.position), ahead = xz(car.fwd());
        const Vec2 wanted{player ? BESIDE_PLAYER : ELBOW, BUMPER + HEADWAY * std::abs(speed)};
        const auto near = [&](Vec2 room) { return touch(xz(car.position), ahead, car.hull, xz(at), way, hull + room); };
        Vec2 room{-9, -9};                       // who leans on him doesn't hold him; to anybody else he comes no nearer than he is
        for (const float share : {0.0f, 0.25f, 0.5f, 0.75f, 1.0f})
            if (!near(wanted * share)) room = wanted * share;
        return found.emplace_back(Other{hull, room, speed, dot(off, ahead) < -0.9f * (hull.y + car.hull.y), {{xz(at), way}}});
    };
    const auto follow = [&](Other& one, Follower him, float goes_to, bool races) {
        for (int i = 0; i < STEPS; ++i) {
            const Vec2 at = him.next(races ? std::min(one.speed, _course->pace[him.k]) : one.speed, goes_to);
            one.then.push_back({at, him.way});
        }
    };
    for (const Car* other : alive(_game->cars)) {
        if (other == &car || std::abs(other->position.y - car.position.y) > 3 || length(other->position - car.position) > SEES) continue;
        Other& one = add(other->position, xz(other->fwd()), other->hull, other->spd, other == his);
        if (other->mode == "ai" && other->spd > 0.5f && !other->ai.seg.empty()) {
            follow(one, Follower(*other, other->ai.seg), other->ai.off_t, other->ai.racing);
            continue;
        }
        if (other == his && other->spd > 3) {
            const auto& line = _course->lane;
            const Vec2 at = xz(other->position);
            const auto nearest = std::min_element(line.begin(), line.end() - 1, [&](Vec2 a, Vec2 b) { return length(a - at) < length(b - at); });
            const Vec2 way = unit(nearest[1] - nearest[0]), off = at - *nearest;
            if (length(off) < 9 && dot(way, xz(other->fwd())) > 0.8f) {
                const float side = dot(off, left_of(way));
                follow(one, Follower(line, size_t(nearest - line.begin()), at, way, side), side, true);
                continue;
            }
        }
        const Vec2 moves = xz(other->fwd() * other->spd + other->right() * other->lat);
        for (int i = 1; i <= STEPS; ++i) one.then.push_back({one.then[0].at + moves * std::min(float(i) * STEP, 1.5f), one.then[0].way});
    }
    for (const Ped* ped : alive(_game->peds)) {
        const float far = length(ped->position - car.position);
        if (ped->dead || far > SEES / 2 || far < car.hull.y) continue;         // nearer ones ride along
        Other& one = add(ped->position, xz(C::fwd(ped->heading)), {0.3f, 0.3f}, ped->spd);
        for (int i = 1; i <= STEPS; ++i) one.then.push_back({one.then[0].at + one.then[0].way * (ped->spd * float(i) * STEP), one.then[0].way});
    }
    return found;
}

// What comes of it when he makes for that lane at one speed now and at another soon.
RaceRival::Choice RaceRival::_try(const Car& car, float side, float now, float soon, const std::vector<Other>& others) const {
    const RaceCourse& course = *_course;
    Follower me(car, course.lane);
    const bool swings = std::abs(side - car.ai.off_c) > 0.3f;
    float spd = std::max(car.spd, 0.0f), far = 0, worth = 0;
    Vec2 before = xz(car.position);
    for (int i = 1; i <= STEPS; ++i) {
        const float wanted = std::min(float(i) * STEP > BRAKES_IN ? soon : now, course.pace[me.k]);
        spd = approach(spd, wanted, (wanted < spd ? RaceCourse::BRAKES : SPEEDS_UP) * STEP);
        const Vec2 at = me.next(spd, side), way = spd > 1 ? unit(at - before) : me.way;
        before = at;
        far += spd * STEP;
        const float nearness = 1 - float(i - 1) / STEPS;
        if (const Vec2 edge = at + me.left * std::copysign(car.hull.x, me.side); me.side != 0 && spd > 0.5f && !_game->world->is_road(edge.x, edge.y)) worth -= 4 * nearness;
        const float t = float(i) * STEP;
        for (const Other& other : others) {
            if (other.behind && (!swings || t > 1.5f)) continue;
            const Moment& there = other.then[size_t(i)];
            const Vec2 room = other.hull + other.room + Vec2{0, std::abs(other.speed) > 1 ? UNSURE * t : 0};
            if (other.room.x >= 0 && touch(at, way, car.hull, there.at, there.way, room)) return {now, side, worth - 200 * nearness - spd};
        }
    }
    return {now, side, worth + far / (STEPS * STEP) - 0.5f * std::abs(side) - 0.4f * std::abs(side - car.ai.off_t), true};
}

void RaceRival::_choose(const Car& car, float fastest, bool keeps_lane) {
    const std::vector<Other> others = _others(car);
    _now = {};
    const auto look = [&](float side) {
        for (const float share : PACES) {
            for (const float now : {fastest, share * fastest}) {
                const Choice one = _try(car, side, now, share * fastest, others);
                if (one.worth > _now.worth) _now = one;
                if (one.free) return;            // slower would be no better
            }
        }
    };
    look(car.ai.off_c);
    if (keeps_lane) return;
    for (const float side : LANES) look(side);
}

void RaceRival::drive(Car& car, float fastest, bool keeps_lane, float dt) {
    _back.step(car, dt);
    if (car.mode != "ai") return;
    _thinks_t -= dt;
    if (_thinks_t <= 0) _thinks_t = THINKS, _choose(car, fastest, keeps_lane);
    car.ai.off_t = _now.side;
    car.ai.speed = std::min(_now.speed, _course->pace[size_t(std::clamp(car.ai.k, 0, int(_course->lane.size()) - 1))]);
    if (car.ai.back <= 0 && car.spd < car.ai.speed - 0.5f) car.spd = std::min(car.spd + HURRIES * dt, car.ai.speed);
}

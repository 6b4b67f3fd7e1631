/*
 * Looks for a drivable way out by a best-first search over car poses. From where the car stands
 * find() lays short pieces, forwards and backwards, straight or curved, and drops those that
 * collide. It goes on from the pose whose cost so far plus distance to the line is least. steps
 * keeps the poses with the index of the one before, so the way can be read back from its end once
 * a pose on the road lies along the line.
 */
#include "activities/way_out.h"

#include "activities/race_course.h"
#include "city/world.h"
#include "vehicles/car.h"

#include <algorithm>
#include <array>
#include <queue>
#include <set>

namespace {

constexpr float PIECE = 1.5f, TURNS = 0.3f;      // m, and rad on it
constexpr float CELL = 0.9f, SECTOR = 0.26f;     // m, rad: who has been there needn't come again
// A piece forwards on the road costs 1.5; backwards and off the road it is 1.5 * 1.5 * 1.3 = 2.9,
// and 3 more if the direction changes there.
constexpr float BACKWARDS = 1.5f, CHANGES = 3, UNPAVED = 1.3f;         // what it costs: times the way; m
constexpr int TRIES = 3000, SEES = 24;           // pieces; points of the line

struct Step { WayOut::Pose pose; int before; float cost; };

// As a car drives: backwards the tail leads.
WayOut::Pose moved(const WayOut::Pose& from, float turn, bool backwards, float share) {
    // The arc is taken as its chord, along the heading halfway through the turn: 0.3 rad from
    // heading 0 leads 0.22 m aside and 1.48 m ahead.
    const float middle = from.heading + turn * share / 2, far = (backwards ? -PIECE : PIECE) * share;
    return {from.at + Vec2{std::sin(middle), std::cos(middle)} * far, from.heading + turn * share, backwards};
}

}  // namespace

std::vector<WayOut::Pose> WayOut::find(const World& world, const Car& car, const RaceCourse& course, int past, uint32_t avoids, float room, Held held) {
    const auto& lane = course.lane;
    // Two short of the size, because arrived() also reads the point after the last one.
    const int last = std::min(past + SEES, int(lane.size()) - 2);
    const Vec2 begins = xz(car.position);
    // He may stand with his door at a wall; farther on he leaves it room.
    const auto free = [&](const Pose& pose) {
        // The box starts 0.2 m narrower on each side than the hull, matches it 1 m away and has
        // 0.2 m to spare at 2 m, up to room.
        const float wider = std::min(0.2f * length(pose.at - begins) - 0.2f, room), y = world.ground_base(pose.at.x, pose.at.y);
        if (!world.is_walkable(pose.at.x, pose.at.y)) return false;
        const auto there = physics::overlaps(Solid::box({2 * (car.hull.x + wider), 0.7f, 2 * (car.hull.y + wider)}), {basis(Vec3{0, pose.heading, 0}), {pose.at.x, y + 0.65f, pose.at.y}}, avoids, 8, {&car});
        return std::all_of(there.begin(), there.end(), [](const Hit& hit) { return World::is_terrain(hit); });
    };
    const auto to_line = [&](Vec2 at) {
        float least = 1e9f;
        for (int i = past; i <= last; i += 3) least = std::min(least, length(lane[size_t(i)] - at));
        return least;
    };
    const auto arrived = [&](const Pose& pose) {
        if (!world.is_road(pose.at.x, pose.at.y)) return false;
        for (int i = past; i <= last; ++i) {
            const Vec2 way = unit(lane[size_t(i) + 1] - lane[size_t(i)]), off = pose.at - lane[size_t(i)];
            const float left = dot(off, left_of(way));
            if (std::abs(dot(off, way)) < 2 && left > -1 && left < 3 && std::abs(angle_between(pose.heading, heading_of(way))) < 0.4f) return true;
        }
        return false;
    };
    const auto cell = [](const Pose& pose) {
        // A piece of 1.5 m is longer than a cell's diagonal of 1.27 m, so no step ends in the cell
        // it began in.
        return std::array{int(std::floor(pose.at.x / CELL)), int(std::floor(pose.at.y / CELL)), int(std::lround(angle_between(0, pose.heading) / SECTOR)), int(pose.backwards)};
    };

    std::vector<Step> steps{{{begins, car.heading, false}, -1, 0}};
    std::set<std::array<int, 4>> known;
    using Next = std::pair<float, int>;          // the whole way's likely cost; step
    std::priority_queue<Next, std::vector<Next>, std::greater<>> open;
    open.emplace(to_line(begins), 0);
    for (int tries = 0; !open.empty() && tries < TRIES; ++tries) {
        const int at = open.top().second;
        open.pop();
        // A copy, since push_back below may move the whole vector.
        const Step now = steps[size_t(at)];
        if (at > 0 && arrived(now.pose)) {
            std::vector<Pose> way;
            for (int i = at; i > 0; i = steps[size_t(i)].before) way.push_back(steps[size_t(i)].pose);
            std::reverse(way.begin(), way.end());
            return way;
        }
        if (!known.insert(cell(now.pose)).second) continue;
        for (const bool backwards : {false, true}) {
            // Only the first piece is barred from the blocked side; later ones may go that way
            // again.
            if (at == 0 && held == (backwards ? Held::BEHIND : Held::AHEAD)) continue;
            for (const float turn : {0.0f, -TURNS, TURNS}) {
                const Pose next = moved(now.pose, turn, backwards, 1);
                if (known.contains(cell(next)) || !free(next)) continue;
                float cost = PIECE * (backwards ? BACKWARDS : 1) * (world.is_road(next.at.x, next.at.y) ? 1 : UNPAVED);
                if (at > 0 && backwards != now.pose.backwards) cost += CHANGES;
                steps.push_back({next, at, now.cost + cost});
                open.emplace(now.cost + cost + to_line(next.at), int(steps.size()) - 1);
            }
        }
    }
    return {};
}

/*
 * Builds a race out of the city's streets. lay() has chain() pick them, joins their middles into
 * path and their lanes into lane, adds a street to roll out on, and derives distances, speeds,
 * checkpoints and grid from the two lines. path measures the race while lane is what is driven, so
 * cum belongs to the one and lcum to the other. at(), slot_point() and heading_at() need a lane
 * that has been laid.
 */
#include "activities/race_course.h"

#include "city/world.h"
#include "rules/mission_route.h"

#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>

namespace {

constexpr float SHORTEST = 420;                  // m
constexpr float CORNERS = 10;                    // m/s² that rivals dare in bends
constexpr float ROLLS_OUT = 65;                  // m behind the finish

std::vector<float> distances(const RaceCourse::Line& line) {
    std::vector<float> far{0};
    for (size_t i = 1; i < line.size(); ++i) far.push_back(far.back() + length(line[i] - line[i - 1]));
    return far;
}

// Needs two points at least. next stays between 1 and the last, so a distance before the start or
// behind the end gives that end.
Vec2 point_at(const RaceCourse::Line& line, const std::vector<float>& cum, float far) {
    const size_t next = std::clamp(size_t(std::lower_bound(cum.begin(), cum.end(), far) - cum.begin()), size_t(1), line.size() - 1);
    const float piece = cum[next] - cum[next - 1];
    return lerp(line[next - 1], line[next], piece > 0 ? std::clamp((far - cum[next - 1]) / piece, 0.0f, 1.0f) : 0);
}

// Slow enough for each bend by the time one is there, and at the end one stands.
std::vector<float> pace_along(const RaceCourse::Line& line, const std::vector<float>& cum) {
    std::vector<float> pace(line.size());
    // Backwards, because each point's speed follows from the next one's; the last keeps its 0. At
    // 11 m/s², 100 m before a stop allow sqrt(2 * 11 * 100), about 47 m/s.
    for (size_t i = line.size(); i-- > 0;) {
        if (i + 1 < line.size()) pace[i] = std::sqrt(pace[i + 1] * pace[i + 1] + 2 * RaceCourse::BRAKES * (cum[i + 1] - cum[i]));
        if (i < 4 || i + 5 >= line.size()) continue;
        const Vec2 in = line[i] - line[i - 4], out = line[i + 4] - line[i];
        // Radians per metre, from the directions four points back and four on. A bend of 40 m
        // radius gives 0.025, hence sqrt(10 / 0.025) = 20 m/s.
        const float bend = std::abs(angle_between(heading_of(in), heading_of(out))) / std::max((length(in) + length(out)) / 2, 1.0f);
        if (bend > 0.006f) pace[i] = std::min(pace[i], std::sqrt(CORNERS / bend));
    }
    return pace;
}

// The street that goes straightest on.
std::pair<int, int> straight_on(const World& world, std::pair<int, int> from) {
    const int node = world.lane_end_node(from.first, from.second);
    const RaceCourse::Line& in = world.lane(from.first, from.second);
    // In a dead end nothing better turns up, and it goes back along the same street.
    std::pair<int, int> best{from.first, 1 - from.second};
    float least = PI;                            // rad
    for (const int edge : world.adj[size_t(node)]) {
        const int dir = world.edges[size_t(edge)].a == node ? 0 : 1;
        const RaceCourse::Line& out = world.lane(edge, dir);
        const float turn = std::abs(angle_between(heading_of(in.back() - in[in.size() - 2]), heading_of(out[1] - out[0])));
        if (edge != from.first && turn < least) least = turn, best = {edge, dir};
    }
    return best;
}

// Streets and directions from the start to the most promising end.
std::vector<std::pair<int, int>> chain(const World& world, int start, float turn) {
    const MissionRoute::Search search = MissionRoute::node_route(world, start);
    const Vec2 from = world.nodes[size_t(start)], wanted{std::cos(turn + 1.2f), std::sin(turn + 1.2f)};
    const MissionRoute::State* end = nullptr;
    float best = -1e9f, cheapest = 0;
    for (const auto& [node, state] : search.best) {
        const float cost = search.cost.at(state);
        if (cost < 650 || cost > 1200) continue;
        const Vec2 way = world.nodes[size_t(node)] - from;
        const float score = length(way) / cost + 0.25f * dot(unit(way), wanted);
        if (score > best || (score == best && cost < cheapest)) best = score, cheapest = cost, end = &state;
    }
    std::vector<std::pair<int, int>> driven;
    // Back from the end to the start, whose edge is -1. Without an end the list stays empty, and
    // lay() gives up.
    for (MissionRoute::State at = end ? *end : MissionRoute::State{start, -1}; at.second >= 0 && driven.size() < 500; at = search.prev.at(at))
        driven.emplace_back(at.second, world.edges[size_t(at.second)].b == at.first ? 0 : 1);
    std::reverse(driven.begin(), driven.end());
    while (driven.size() > 3 && world.edges[size_t(driven[0].first)].len < 45) driven.erase(driven.begin());
    return driven;
}

}  // namespace

void RaceCourse::join(const World& world, int edge, int dir, int from) {
    const Line& next = world.lane(edge, dir);
    if (!lane.empty()) {
        const Line round = World::turn_curve(lane, next);
        lane.insert(lane.end(), round.begin(), round.end());
    }
    lane.insert(lane.end(), next.begin() + from, next.end());
}

void RaceCourse::pace_out() {
    lcum = distances(lane);
    pace = pace_along(lane, lcum);
}

// Wants a fresh RaceCourse, since it appends to the lines and checkpoints, and even a false may
// leave some filled. Race 0 looks for its start 140 m out at 0.4 rad, race 1 at 200 m and a
// quarter turn on.
bool RaceCourse::lay(World& world, int k) {
    const float turn = PI / 2 * float(k) + 0.4f, out = 140 + 60 * float(k);
    const std::vector<std::pair<int, int>> streets = chain(world, world.nearest_node({world.start_pos.x + std::cos(turn) * out, world.start_pos.z + std::sin(turn) * out}), turn);
    if (streets.size() < 2) return false;
    for (const auto& [edge, dir] : streets) {
        Line middle = world.edges[size_t(edge)].pts;
        if (dir == 1) std::reverse(middle.begin(), middle.end());
        for (const Vec2 point : middle)
            if (path.empty() || length(point - path.back()) > 0.5f) path.push_back(point);
        join(world, edge, dir);
    }
    cum = distances(path);
    len = cum.back();
    if (run::flag("--sidetest")) say("STEST race cand %d edges=%d len=%.1f pts=%d", k, int(streets.size()), double(len), int(path.size()));
    if (path.size() < 2 || len < SHORTEST) return false;
    // Two points before the lane's present end, so it must be noted before the next join() moves
    // that end.
    home = int(lane.size()) - 3;
    end_e = straight_on(world, streets.back());
    join(world, end_e.first, end_e.second);
    lcum = distances(lane);
    // One more than the index, as it is a size. The cut comes before pace_out(), so that the
    // braking ends where the line now does.
    lane.resize(size_t(at(lcum[size_t(home)] + ROLLS_OUT)) + 1);
    pace_out();
    const auto ground = [&](Vec2 p) { return Vec3{p.x, world.ground_base(p.x, p.y), p.y}; };
    // About 110 m apart: 900 m give 8, while 420 m would give 4 and are held at 5, one every 84 m.
    const int count = std::clamp(int(std::lround(len / 110)), 5, 12);
    for (int i = 1; i <= count; ++i) {
        cpd.push_back(len * float(i) / float(count));
        cps.push_back(ground(point_at(path, cum, cpd.back())));
    }
    const float beside = 2 * world.lane_offset(streets[0].first);
    slots = {{at(16), beside}, {at(16), 0}, {at(7), 0}, {at(7), beside}};
    pos = ground(slot_point(0));
    // 1000 m give 62.5 + 6 = 68.5 s.
    par = len * 1.25f / 20 + 6;
    return true;
}

int RaceCourse::at(float far) const {
    return int(std::min(size_t(std::lower_bound(lcum.begin(), lcum.end(), far) - lcum.begin()), lane.size() - 1));
}

Vec2 RaceCourse::slot_point(int slot) const {
    const auto& [point, left] = slots[size_t(slot)];
    // The last point has no next one to take a direction from, so it borrows the piece before.
    const size_t i = std::min(size_t(point), lane.size() - 2);
    const Vec2 way = unit(lane[i + 1] - lane[i]);
    return lane[size_t(point)] + left_of(way) * left;
}

float RaceCourse::heading_at(int point) const {
    const size_t last = lane.size() - 1, a = std::min(size_t(point), last), b = std::min(size_t(point) + 2, last);
    const Vec2 way = lane[b] - lane[a];
    return heading_of(way);
}

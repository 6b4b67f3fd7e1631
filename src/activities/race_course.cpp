#include "activities/race_course.h"

#include "city/world.h"
#include "rules/mission_route.h"

#include <algorithm>

namespace {

constexpr float SHORTEST = 420;                  // m
constexpr float CORNERS = 10, BRAKES = 11;       // m/s² that rivals dare in bends, and before them
constexpr float FASTEST[] = {22, 27, 26, 22.5f}; // m/s on the straights, by race: a fast car wins each, a van none

std::vector<float> distances(const RaceCourse::Line& line) {
    std::vector<float> far{0};
    for (size_t i = 1; i < line.size(); ++i) far.push_back(far.back() + length(line[i] - line[i - 1]));
    return far;
}

Vec2 point_at(const RaceCourse::Line& line, const std::vector<float>& cum, float far) {
    const size_t next = std::clamp(size_t(std::lower_bound(cum.begin(), cum.end(), far) - cum.begin()), size_t(1), line.size() - 1);
    const float piece = cum[next] - cum[next - 1];
    return lerp(line[next - 1], line[next], piece > 0 ? std::clamp((far - cum[next - 1]) / piece, 0.0f, 1.0f) : 0);
}

// Slow enough for each bend by the time one is there.
std::vector<float> pace_along(const RaceCourse::Line& line, const std::vector<float>& cum, float any) {
    std::vector<float> pace(line.size(), any);
    for (size_t i = line.size(); i-- > 0;) {
        if (i + 1 < line.size()) pace[i] = std::min(any, std::sqrt(pace[i + 1] * pace[i + 1] + 2 * BRAKES * (cum[i + 1] - cum[i])));
        if (i < 4 || i + 5 >= line.size()) continue;
        const Vec2 in = line[i] - line[i - 4], out = line[i + 4] - line[i];
        const float bend = std::abs(angle_between(heading_of(in), heading_of(out))) / std::max((length(in) + length(out)) / 2, 1.0f);
        if (bend > 0.006f) pace[i] = std::min(pace[i], std::sqrt(CORNERS / bend));
    }
    return pace;
}

std::vector<float> clock_along(const std::vector<float>& pace, const std::vector<float>& cum, int grid) {
    constexpr float SPEEDS_UP = 6;               // m/s²
    std::vector<float> clock(pace.size());
    float speed = 0;
    for (size_t i = size_t(grid) + 1; i < pace.size(); ++i) {
        const float piece = cum[i] - cum[i - 1], before = speed;
        speed = std::min(pace[i], std::sqrt(before * before + 2 * SPEEDS_UP * piece));
        clock[i] = clock[i - 1] + 2 * piece / std::max(before + speed, 0.1f);
    }
    return clock;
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
    for (MissionRoute::State at = end ? *end : MissionRoute::State{start, -1}; at.second >= 0 && driven.size() < 500; at = search.prev.at(at))
        driven.emplace_back(at.second, world.edges[size_t(at.second)].b == at.first ? 0 : 1);
    std::reverse(driven.begin(), driven.end());
    while (driven.size() > 3 && world.edges[size_t(driven[0].first)].len < 45) driven.erase(driven.begin());
    return driven;
}

}  // namespace

bool RaceCourse::lay(World& world, int k) {
    const float turn = PI / 2 * float(k) + 0.4f, out = 140 + 60 * float(k);
    const std::vector<std::pair<int, int>> streets = chain(world, world.nearest_node({world.start_pos.x + std::cos(turn) * out, world.start_pos.z + std::sin(turn) * out}), turn);
    if (streets.size() < 2) return false;
    for (const auto& [edge, dir] : streets) {
        Line middle = world.edges[size_t(edge)].pts;
        if (dir == 1) std::reverse(middle.begin(), middle.end());
        for (const Vec2 point : middle)
            if (path.empty() || length(point - path.back()) > 0.5f) path.push_back(point);
        const Line& next = world.lane(edge, dir);
        if (!lane.empty()) {
            const Line round = World::turn_curve(lane, next);
            lane.insert(lane.end(), round.begin(), round.end());
        }
        lane.insert(lane.end(), next.begin(), next.end());
    }
    cum = distances(path), lcum = distances(lane);
    pace = pace_along(lane, lcum, FASTEST[size_t(k) % std::size(FASTEST)]);
    len = cum.back();
    if (path.size() < 2 || len < SHORTEST) return false;
    const auto ground = [&](Vec2 p) { return Vec3{p.x, world.ground_base(p.x, p.y), p.y}; };
    const int count = std::clamp(int(std::lround(len / 110)), 5, 12);
    for (int i = 1; i <= count; ++i) {
        cpd.push_back(len * float(i) / float(count));
        cps.push_back(ground(point_at(path, cum, cpd.back())));
    }
    const float beside = 2 * world.lane_offset(streets[0].first);
    clock = clock_along(pace, lcum, at(16));
    slots = {{at(16), beside}, {at(16), 0}, {at(7), 0}, {at(7), beside}};
    pos = ground(slot_point(0));
    end_e = streets.back();
    par = len * 1.25f / 20 + 6;
    return true;
}

int RaceCourse::at(float far) const {
    return int(std::min(size_t(std::lower_bound(lcum.begin(), lcum.end(), far) - lcum.begin()), lane.size() - 1));
}

Vec2 RaceCourse::slot_point(int slot) const {
    const auto& [point, left] = slots[size_t(slot)];
    const size_t i = std::min(size_t(point), lane.size() - 2);
    const Vec2 way = unit(lane[i + 1] - lane[i]);
    return lane[size_t(point)] + left_of(way) * left;
}

float RaceCourse::heading_at(int point) const {
    const size_t last = lane.size() - 1, a = std::min(size_t(point), last), b = std::min(size_t(point) + 2, last);
    const Vec2 way = lane[b] - lane[a];
    return heading_of(way);
}

// What houses hide isn't drawn. Once a frame the eye looks round and notes, for each narrow sector and up to several distances,
// how steep a look must be to pass over all that stands there. A thing whose top lies below that line is hidden, from the
// street as from a roof or an aircraft.
#include "platform/render.h"

#include "platform/view.h"

#include <algorithm>

using namespace render;

namespace {
constexpr int SECTORS = 2048;                    // all round
constexpr float STEPS[] = {12, 20, 30, 42, 56, 75, 100, 130, 170, 220, 290, 380, 500, 700};       // m
constexpr int COUNT = sizeof STEPS / sizeof *STEPS;
constexpr float REACH = 450;                     // m: blinds further away hide next to nothing
constexpr float OPEN = -1e9f, CLOSED = 1e9f;     // slopes
constexpr float SWAYS = 0.3f;                    // m by which leaves and flags leave their boxes

float closed[COUNT][SECTORS];                    // up to which slope, counting all that ends before that distance
Vec3 eye;
bool looked = false;

float sector_of(float x, float z) { return std::atan2(z, x) * (SECTORS / (2 * PI)); }

// In sectors, from the one of `middle`.
float aside(float x, float z, float middle) {
    const float off = sector_of(x, z) - middle;
    return off > SECTORS / 2 ? off - SECTORS : off < -SECTORS / 2 ? off + SECTORS : off;
}

// Only what the picture shows counts, so all else is closed from the start.
void open_the_view(const View& view) {
    const Vec3 ahead = cross(view.up, view.right);
    const auto sees = [&](Vec3 way) {
        return std::all_of(view.sides, view.sides + 4, [&](Vec4 s) { return s.x * way.x + s.y * way.y + s.z * way.z > -0.01f; });
    };
    float first = 0, last = SECTORS - 1, middle = 0;
    if (!sees(UP) && !sees(-UP)) {
        middle = sector_of(ahead.x, ahead.z), first = last = 0;
        for (const int x : {0, 1})
            for (const int y : {2, 3}) {         // the corners of the picture
                const Vec4 &a = view.sides[x], &b = view.sides[y];
                Vec3 corner = cross(Vec3{a.x, a.y, a.z}, Vec3{b.x, b.y, b.z});
                if (dot(corner, ahead) < 0) corner = -corner;
                const float off = aside(corner.x, corner.z, middle);
                first = std::min(first, off - 1), last = std::max(last, off + 1);
            }
    }
    for (auto& step : closed) {
        std::fill(step, step + SECTORS, CLOSED);
        for (int k = int(std::floor(middle + first)); k <= int(std::ceil(middle + last)); ++k) step[k & (SECTORS - 1)] = OPEN;
    }
}

// A look enters a blind at `in` metres and leaves it at `out`. From below its top it must pass over the near edge, from above
// over the far one.
struct Crossed { float in = 0, out = 0; bool hit = false; };

void close_behind(const Blind& blind) {
    const Vec2 to = blind.at - xz(eye), u = blind.along, v = right_of(u);
    const Vec2 from{-dot(to, u), -dot(to, v)};   // the eye, as the blind sees it
    if (length(to) > REACH || (std::abs(from.x) < blind.half.x + 0.3f && std::abs(from.y) < blind.half.y + 0.3f)) return;
    const float middle = sector_of(to.x, to.y), rise = blind.top - eye.y;
    float first = 0, last = 0;
    for (const float a : {-blind.half.x, blind.half.x})
        for (const float b : {-blind.half.y, blind.half.y}) {
            const Vec2 corner = to + u * a + v * b;
            const float off = aside(corner.x, corner.y, middle);
            first = std::min(first, off), last = std::max(last, off);
        }
    static const std::vector<Vec2> ways = [] {
        std::vector<Vec2> all;
        for (int k = 0; k < SECTORS; ++k) all.push_back({std::cos(float(k) * 2 * PI / SECTORS), std::sin(float(k) * 2 * PI / SECTORS)});
        return all;
    }();
    Crossed before;
    for (int k = int(std::ceil(middle + first)); k <= int(std::floor(middle + last)); ++k) {
        const int sector = (k - 1) & (SECTORS - 1);                  // between the last ray and this one
        if (closed[COUNT - 1][sector] == CLOSED && closed[COUNT - 1][k & (SECTORS - 1)] == CLOSED) {
            before.hit = false;
            continue;
        }
        const Vec2 way = ways[size_t(k & (SECTORS - 1))];
        const auto over = [](float d) { return 1 / (std::abs(d) < 1e-6f ? 1e-6f : d); };
        const float x = over(dot(way, u)), y = over(dot(way, v));
        const float x0 = (-blind.half.x - from.x) * x, x1 = (blind.half.x - from.x) * x, y0 = (-blind.half.y - from.y) * y, y1 = (blind.half.y - from.y) * y;
        Crossed now{std::max(std::min(x0, x1), std::min(y0, y1)), std::min(std::max(x0, x1), std::max(y0, y1))};
        now.hit = now.out > now.in && now.in > 0.05f;
        if (now.hit && before.hit) {
            const float slope = rise > 0 ? rise / std::max(now.in, before.in) : rise / std::min(now.out, before.out);
            const float ends = std::max(now.out, before.out) * 1.004f;           // a corner may reach out between the two
            int step = 0;
            while (step < COUNT && STEPS[step] < ends) ++step;
            if (step < COUNT) closed[step][sector] = std::max(closed[step][sector], slope);
        }
        before = now;
    }
}

bool hides(Vec3 low, Vec3 high) {
    const Vec2 near{std::clamp(eye.x, low.x, high.x) - eye.x, std::clamp(eye.z, low.z, high.z) - eye.z};
    const float nearest = length(near);
    if (nearest < STEPS[0]) return false;
    const Vec2 far{std::max(std::abs(low.x - eye.x), std::abs(high.x - eye.x)), std::max(std::abs(low.z - eye.z), std::abs(high.z - eye.z))};
    const float rise = high.y - eye.y, slope = rise > 0 ? rise / nearest : rise / length(far);
    int step = 0;
    while (step + 1 < COUNT && STEPS[step + 1] <= nearest) ++step;
    const float middle = sector_of((low.x + high.x) / 2 - eye.x, (low.z + high.z) / 2 - eye.z);
    float first = 0, last = 0;
    for (const float x : {low.x, high.x})
        for (const float z : {low.z, high.z}) {
            const float off = aside(x - eye.x, z - eye.z, middle);
            first = std::min(first, off), last = std::max(last, off);
        }
    for (int k = int(std::floor(middle + first)); k <= int(std::floor(middle + last)); ++k)
        if (closed[step][k & (SECTORS - 1)] < slope) return false;
    return true;
}
}

void render::look_round(const View& view) {
    looked = !view.flat && !view::blinds.empty();
    if (!looked) return;
    eye = view.eye;
    open_the_view(view);
    for (const Blind& blind : view::blinds) close_behind(blind);
    for (int step = 1; step < COUNT; ++step)
        for (int k = 0; k < SECTORS; ++k) closed[step][k] = std::max(closed[step][k], closed[step - 1][k]);
}

bool render::is_hidden(Vec3 middle, float radius) {
    const Vec3 reach = Vec3{1, 1, 1} * (radius + SWAYS);
    return looked && hides(middle - reach, middle + reach);
}

// A street or a lawn is wide: it is hidden once each of its pieces is.
bool render::is_hidden(const Mesh& mesh, const Copy& place) {
    return looked && std::all_of(pieces_of(mesh).begin(), pieces_of(mesh).end(), [&](const Box& piece) {
        const Vec3 at = middle(piece), half = piece.size / 2;
        const auto along = [&](Vec4 row) { return row.x * at.x + row.y * at.y + row.z * at.z + row.w; };
        const auto wide = [&](Vec4 row) { return std::abs(row.x) * half.x + std::abs(row.y) * half.y + std::abs(row.z) * half.z + SWAYS; };
        const Vec3 there{along(place.x), along(place.y), along(place.z)}, reach{wide(place.x), wide(place.y), wide(place.z)};
        return hides(there - reach, there + reach);
    });
}

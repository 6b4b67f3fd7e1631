#include "studio/city/heights.h"

#include "studio/city/cells.h"

#include "platform/json.h"

#include <algorithm>

// Land lies low and level. It rises to the quays and bridges, sand and rocks sink into the sea.

namespace {

constexpr float LAND = 0.15f, QUAY = 0.5f, WATERLINE = -0.4f, BED = -2.5f;    // m
constexpr float RISE = 25, APRON = 3.5f;             // m before a quay or a bridge; the last of them are level
constexpr float SHELVING = 20;                       // m of shallow water before a beach
constexpr float LAKE_BANK = 6;

// For every sample its distance to the nearest of some lines; those further than `reach` count as far away.
class Nearness {
public:
    explicit Nearness(float reach) : _reach(reach), _metres(size_t(Heights::WIDTH) * Heights::HEIGHT, FAR) {}

    void add(const Outline& line, bool closed = false) {
        for (size_t i = closed ? 0 : 1; i < line.size(); ++i) _add(line[i ? i - 1 : line.size() - 1], line[i]);
    }
    float operator()(int i, int j) const { return _metres[size_t(j) * Heights::WIDTH + i]; }

private:
    static constexpr float FAR = 1e6f;
    float _reach;
    std::vector<float> _metres;

    void _add(Vec2 a, Vec2 b) {
        const auto column = [](float x) { return std::clamp(int((x - Cells::X0) / Heights::STEP), 0, Heights::WIDTH - 1); };
        const auto row = [](float z) { return std::clamp(int((z - Cells::Z0) / Heights::STEP), 0, Heights::HEIGHT - 1); };
        for (int j = row(std::min(a.y, b.y) - _reach); j <= row(std::max(a.y, b.y) + _reach); ++j)
            for (int i = column(std::min(a.x, b.x) - _reach); i <= column(std::max(a.x, b.x) + _reach); ++i) {
                float& metres = _metres[size_t(j) * Heights::WIDTH + i];
                metres = std::min(metres, distance({a, b}, Vec2{Cells::X0 + float(i) * 2, Cells::Z0 + float(j) * 2}));
            }
    }
};

// The edge of a beach or a bank of rocks is water where it runs along the shore, else its landward side.
void add_soft_ground(const Outline& outline, const std::vector<Outline>& shores, Nearness& landward) {
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 a = outline[i], b = outline[(i + 1) % outline.size()], middle = (a + b) / 2;
        const bool wet = std::any_of(shores.begin(), shores.end(), [&](const Outline& shore) { return distance(shore, middle) < 2; });
        if (!wet) landward.add({a, b});
    }
}

Heights shape() {
    const Json& json = plan_json();
    Nearness quay(RISE), bridge(RISE), sea(100), landward(100), shallow(SHELVING), lake(SHELVING);
    std::vector<Outline> soft_shores;
    for (const Json& run : json["shore"]) {
        const Outline line = outline(run["pts"]);
        if (run["kind"] == "quay") { quay.add(line); continue; }
        sea.add(line), shallow.add(line), soft_shores.push_back(line);
    }
    Cells decks, dry;                                // ships stand in the water, although nobody can swim there
    for (const Json& land : json["land"]) {
        const Outline ring = outline(land["pts"]);
        dry.fill({ring}, Cells::WALK);
        if (land.value("bridge", false)) bridge.add(ring, true), decks.fill({ring}, Cells::WALK);
    }
    for (const Json& beach : json["beaches"]) add_soft_ground(outline(beach["pts"]), soft_shores, landward);
    for (const Json& area : json["areas"]) {
        if (area["ground"] == "rocks") add_soft_ground(outline(area["pts"]), soft_shores, landward);
        if (area["ground"] == "water") lake.add(outline(area["pts"]), true);
    }

    const Cells ground = cells_of_plan(1, false);    // a paved way over the beach slopes with it, or ramps stand on a dam
    Heights field;
    for (int j = 0; j < Heights::HEIGHT; ++j)
        for (int i = 0; i < Heights::WIDTH; ++i) {
            const Vec2 p{Cells::X0 + float(i) * 2, Cells::Z0 + float(j) * 2};
            uint8_t any = 0;
            for (const Vec2 corner : {Vec2{-0.5f, -0.5f}, {0.5f, -0.5f}, {-0.5f, 0.5f}, {0.5f, 0.5f}}) any |= ground.at(p + corner);
            const float edge = decks.open(p) ? 0 : std::min(quay(i, j), bridge(i, j));
            float h = lerp(QUAY, LAND, std::clamp((edge - APRON) / (RISE - APRON), 0.0f, 1.0f));
            if (any & Cells::WATER || !dry.open(p)) {
                const float out = std::min(shallow(i, j), lake(i, j)) / SHELVING;
                h = lerp(WATERLINE, BED, std::min(out, 1.0f));
            } else if (any & Cells::SAND) {
                h = lerp(h, WATERLINE, landward(i, j) / (landward(i, j) + sea(i, j)));
            } else {
                h = lerp(WATERLINE, h, std::min(lake(i, j) / LAKE_BANK, 1.0f));
            }
            field.samples.push_back(h);
        }
    return field;
}

}  // namespace

float Heights::at(float x, float z) const {
    const float u = std::clamp((x - Cells::X0) / STEP, 0.0f, WIDTH - 1.001f), v = std::clamp((z - Cells::Z0) / STEP, 0.0f, HEIGHT - 1.001f);
    const int i = int(u), j = int(v);
    const auto s = [&](int a, int b) { return samples[size_t(j + b) * WIDTH + i + a]; };
    return lerp(lerp(s(0, 0), s(1, 0), u - float(i)), lerp(s(0, 1), s(1, 1), u - float(i)), v - float(j));
}

const Heights& heights() {
    static const Heights field = shape();
    return field;
}

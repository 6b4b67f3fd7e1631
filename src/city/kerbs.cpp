#include "city/kerbs.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/math.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

constexpr float WIDE = 0.3f, HIGH = 0.13f, BEVEL = 0.03f;    // m, as they are drawn
constexpr float CELL = 2;                        // m
constexpr float OVER = 0.02f;                    // m before and behind it, and share of a piece beyond its ends, that still count

struct Piece { Vec2 a, b, out_a, out_b; };       // its face on the ground, and the way to the street at both ends
using Map = std::map<std::pair<int, int>, std::vector<Piece>>;

int cell(float at) { return int(std::floor(at / CELL)); }

std::vector<Vec2> points(const Json& run, const char* key) {
    std::vector<Vec2> list;
    for (const auto& p : value_as<std::vector<std::vector<float>>>(run.value(key, Json::array())).value_or(std::vector<std::vector<float>>()))
        list.push_back(p.size() == 2 ? Vec2{p[0], p[1]} : Vec2{});
    return list;
}

Map read() {
    Map map;
    const Json file = files::json("data/qk/curbs.json");
    if (!file.is_object()) return map;
    for (const Json& run : file.value("runs", Json::array())) {
        if (!run.is_object()) continue;
        const std::vector<Vec2> line = points(run, "p"), out = points(run, "n");
        if (line.size() != out.size()) continue; // nobody could tell which side is the street
        for (size_t k = 1; k < line.size(); ++k) {
            const Piece piece{line[k - 1], line[k], out[k - 1], out[k]};
            for (int x = cell(std::min(piece.a.x, piece.b.x) - WIDE); x <= cell(std::max(piece.a.x, piece.b.x) + WIDE); ++x)
                for (int z = cell(std::min(piece.a.y, piece.b.y) - WIDE); z <= cell(std::max(piece.a.y, piece.b.y) + WIDE); ++z)
                    map[{x, z}].push_back(piece);
        }
    }
    return map;
}

float height_on(const Piece& piece, Vec2 at) {
    const Vec2 way = piece.b - piece.a;
    const float far = dot(way, way);
    if (far < 1e-6f) return 0;
    const float t = dot(at - piece.a, way) / far, k = std::clamp(t, 0.0f, 1.0f);
    if (t < -OVER || t > 1 + OVER) return 0;
    const Vec2 out = piece.out_a * (1 - k) + piece.out_b * k;
    const float before = dot(at - (piece.a + way * k), out) / std::max(length(out), 1e-6f);
    if (before > OVER || before < -WIDE - OVER) return 0;
    return before < -BEVEL ? HIGH : lerp(HIGH, HIGH - BEVEL, std::clamp((before + BEVEL) / BEVEL, 0.0f, 1.0f));
}

}  // namespace

float kerb_height(float x, float z) {
    static const Map map = read();
    const auto here = map.find({cell(x), cell(z)});
    float best = 0;
    if (here != map.end())
        for (const Piece& piece : here->second) best = std::max(best, height_on(piece, {x, z}));
    return best;
}

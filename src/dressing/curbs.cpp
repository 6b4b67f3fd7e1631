// Kerbs: a bevelled strip of stone along every pavement. It has no bottom and no ends, which nobody sees.
#include "dressing/passes.h"

#include "city/world.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/visual.h"

namespace {

// Of the cut through a kerb: m along the normal, towards the street, and above the ground. From the face inwards.
// Its foot stands in the ground: above it a line of bright pavement would shine through.
constexpr Vec2 PROFILE[] = {{0, -0.04f}, {0, 0.1f}, {-0.03f, 0.13f}, {-0.3f, 0.13f}, {-0.3f, -0.04f}};

constexpr float PIECE = 128, SEEN = 300;         // m: of kerbs in one draw; from where they are thinner than a pixel

struct Stone { Vec3 at, out; };                  // a point of the line on the ground; the way to the street

void lay(Surface& into, const Stone& a, const Stone& b) {
    const Vec3 out = unit(a.out + b.out);
    const float far = length(b.at - a.at);
    for (size_t q = 0; q + 1 < std::size(PROFILE); ++q) {
        const Vec2 from = PROFILE[q], to = PROFILE[q + 1];
        const auto corner = [](const Stone& s, Vec2 p) { return s.at + s.out * p.x + UP * p.y; };
        const Vec3 a0 = corner(a, from), a1 = corner(a, to), b0 = corner(b, from), b1 = corner(b, to);
        const Vec3 normal = unit(out * (to.y - from.y) - UP * (to.x - from.x));
        const float v = float(q) * 0.25f;
        using Corner = std::pair<Vec3, float>;
        Corner corners[] = {{a0, 0}, {b0, far / 2}, {b1, far / 2}, {a0, 0}, {b1, far / 2}, {a1, 0}};
        if (!World::_cw(a0, b0, b1, normal)) std::swap(corners[1], corners[2]), std::swap(corners[4], corners[5]);
        for (const auto& [point, u] : corners) {
            into.points.push_back(point);
            into.normals.push_back(normal);
            into.uv.push_back({u, v});
        }
    }
}

}  // namespace

void curbs::apply(World& world) {
    const Json file = files::json("data/qk/curbs.json");
    if (!file.is_object()) return;
    const auto points = [](const Json& run, const char* key) {
        return value_as<std::vector<std::vector<float>>>(run.value(key, Json::array())).value_or(std::vector<std::vector<float>>());
    };
    Surface kerbs;
    int runs = 0;
    for (const Json& run : file.value("runs", Json::array())) {
        const auto line = points(run, "p"), normals = points(run, "n");
        ++runs;
        std::vector<Stone> stones;
        for (size_t k = 0; k < std::min(line.size(), normals.size()); ++k) {
            if (line[k].size() != 2 || normals[k].size() != 2) continue;
            const float x = line[k][0], z = line[k][1];
            stones.push_back({{x, world.terrain_h(x, z), z}, {normals[k][0], 0, normals[k][1]}});
        }
        for (size_t k = 1; k < stones.size(); ++k) lay(kerbs, stones[k - 1], stones[k]);
    }

    const auto stone = std::make_shared<Material>();
    stone->name = "kerb";
    stone->color = {0.76f, 0.75f, 0.72f};
    stone->rough = 0.85f;
    stone->both_sides = true;
    say("curbs: %d runs in %d chunks", runs, world._show_pieces("Curbs", &world, kerbs, stone, PIECE, SEEN));
}

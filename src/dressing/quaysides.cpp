// Along the quays one can sit and look at the water, and finds the way by night: lanterns, benches, planters and bollards.
#include "city/world.h"
#include "dressing/dresser.h"
#include "dressing/passes.h"
#include "effects/breakables_kinds.h"

#include "platform/files.h"
#include "platform/json.h"

#include <algorithm>

namespace {

constexpr float EVERY = 7, FROM_EDGE = 1.5f;     // m
constexpr float SEES = 12;                       // m of water before a bench
constexpr float WALK = 16;                       // m to where people come by, or nobody would sit there
constexpr const char* PROMENADE[] = {"", "Bench", "Planter", "Bench"};                   // "": a lantern
constexpr const char* DOCKS[] = {"", "Bollard", "Bollard", "Bench"};

// The row repeats every four numbers, so with 7 m between places a lantern falls due every 28 m. A
// place where nothing is set still uses up its number.
void set(World& world, Vec2 edge, Vec2 out, int number) {
    Dresser& dresser = *world.dresser;
    const Vec2 at = edge - out * FROM_EDGE, before = edge + out * SEES;
    // Tested 12 m out from the edge, so nothing at all, not even a lantern, is set along a
    // narrower basin.
    if (!world.is_water(before.x, before.y)) return;
    const auto& row = world.district_at(at.x, at.y) == "Bay Docks" ? DOCKS : PROMENADE;
    std::string kind = row[number % 4];
    const auto passes = [&](const std::vector<Vec2>& path) { return std::any_of(path.begin(), path.end(), [&](Vec2 p) { return length(p - at) < WALK; }); };
    // Measured to the points of the paths, not to the lines between them. The swap comes before
    // the size is looked up, so that the footprint is the planter's.
    if (kind == "Bench" && std::none_of(world.ped_paths.begin(), world.ped_paths.end(), passes)) kind = "Planter";
    const Vec3 size = kind.empty() ? Vec3{0.5f, 0, 0.5f} : breakable_kind(kind).solid;
    const Dresser::Foot foot{at, heading_of(out), xz(size)};
    if (!dresser.room(foot)) return;
    if (kind.empty()) dresser.lantern(dresser.on_ground(foot).origin);
    else dresser.plant(kind, foot);
    dresser.count("quaysides", at);
}

}  // namespace

void quaysides::apply(World& world) {
    const Json quays = files::json("data/qk/quay.json");
    // Runs on through all quays, so a new one doesn't begin with a lantern again.
    int number = 0;
    for (const Json& quay : quays.is_object() ? quays.value("runs", Json::array()) : Json::array()) {
        const auto points = [&](const char* key) { return value_as<std::vector<std::vector<float>>>(quay.value(key, Json())).value_or(std::vector<std::vector<float>>()); };
        const auto line = points("p"), out = points("n");
        float next = EVERY;                      // m from the last corner
        for (size_t k = 1; k < std::min(line.size(), out.size()); ++k) {
            // Both ends need two numbers for place and direction. A piece left out doesn't shorten
            // next.
            if (std::min({line[k - 1].size(), line[k].size(), out[k - 1].size(), out[k].size()}) < 2) continue;
            const Vec2 a{line[k - 1][0], line[k - 1][1]}, b{line[k][0], line[k][1]}, way{out[k][0] + out[k - 1][0], out[k][1] + out[k - 1][1]};
            const float far = length(b - a);
            for (; next < far; next += EVERY) set(world, lerp(a, b, next / far), unit(way), number++);
            // Carries the spacing round the corner: on a first piece of 10 m one thing stands at 7
            // m, next becomes 14, and 4 m remain into the second piece.
            next -= far;
        }
    }
}

// What hangs on the fronts of houses: downpipes, and the boxes that cool those who have no machine on the roof.
#include "dressing/passes.h"

#include "city/world.h"
#include "core/settings.h"
#include "dressing/dresser.h"

#include "platform/assets.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float PIPE = 3.3f;                     // m: the piece is stretched to the house
// In metres: the shortest wall that gets a pipe, the pipe's distance from the wall's end and from
// the roof, and the shortest pipe.
constexpr float LEAST_RUN = 5, FROM_THE_END = 0.25f, BELOW_THE_ROOF = 0.5f, LEAST = 4;

// Null if the file or the piece is missing; the callers then hang nothing. The mesh is shared, so
// it outlives the file.
std::shared_ptr<Mesh> only_mesh(const std::unique_ptr<Node>& file, std::string_view name) {
    if (file)
        for (const Visual* piece : file->all<Visual>())
            if (piece->name == name) return piece->mesh;
    return nullptr;
}

void hang_pipes(World& world) {
    const std::shared_ptr<Mesh> pipe = only_mesh(load_model("art/hq_t404/kit/kit_downpipe_lod0.glb"), "kit_downpipe");
    if (!pipe) return;
    // Every third house. k goes 2, 5, 8, so odd and even take turns, and with them the end of the
    // wall that gets the pipe.
    for (size_t k = 2; k < world.buildings.size(); k += 3) {
        const World::Building& house = world.buildings[k];
        const auto sides = world._bld_gf.find(house.model);
        if (sides == world._bld_gf.end()) continue;
        for (const World::Side& side : sides->second) {
            if (side.name != "+z" || side.runs.empty()) continue;
            const Vec2 run = *std::max_element(side.runs.begin(), side.runs.end(), [](Vec2 a, Vec2 b) { return a.y - a.x < b.y - b.x; });
            const float high = house.h - BELOW_THE_ROOF;
            if (run.y - run.x < LEAST_RUN || high < LEAST) continue;
            // 1 cm before the wall, so that the two don't flicker into each other.
            const Transform foot = house.xf * Transform{{}, {k % 2 ? run.y - FROM_THE_END : run.x + FROM_THE_END, 0, side.d + 0.01f}};
            // Only the height is stretched: a house of 7.1 m needs 6.6 m of pipe, twice the piece.
            world.batch.add_mesh("downpipe", pipe, {{foot.basis.x, foot.basis.y * (high / PIPE), foot.basis.z}, foot.origin}, 130, false);
            world.dresser->count("downpipe", {house.x, house.z});
        }
    }
}

void hang_coolers(World& world) {
    const std::shared_ptr<Mesh> cooler = only_mesh(Kit::load_glb("kit_detail_t436"), "ac_window");
    const Json all = files::json("data/qk/bld_win.json");
    if (!cooler || !all.is_object()) return;
    const float range = Settings::phone_lite() ? 60 : Settings::compat() ? 80 : 160;
    for (size_t k = 0; k < world.buildings.size(); ++k) {
        const World::Building& house = world.buildings[k];
        // A model without windows in the table gives an empty list, and an entry of another form
        // gives no value; both hang nothing.
        const auto windows = value_as<std::vector<std::vector<float>>>(all.value(house.model, Json::array()));
        for (size_t i = 0; windows && i < windows->size(); ++i) {
            const std::vector<float>& w = (*windows)[i];         // x, y, z of the sill, the way out, whatever, how much hangs there already
            // One window in five, the same ones each time: the first house takes i = 0, 5, 10, the
            // second begins at 1.
            if (w.size() < 5 || ((i + 1) * 7 + (k + 1) * 13) % 5 || (w.size() > 6 && w[6] > 0.12f)) continue;
            // Thins them out further: in the first house i = 0 gives 48 and goes, i = 5 gives 203,
            // so 3, and stays.
            if (Settings::compat() && ((i + 1) * 31 + (k + 1) * 17) % 100 >= 36) continue;
            const Vec3 out = house.xf.basis * Vec3{w[3], 0, w[4]};
            // Without a level way out there is nothing to face, and unit() would divide by zero.
            if (length(level(out)) < 0.01f) continue;
            world.batch.add_mesh("cooler", cooler, {Dresser::_face(out), house.xf * Vec3{w[0], w[1] - 0.1f, w[2]} + unit(out) * 0.04f}, range, false);
            world.dresser->count("window cooler", {house.x, house.z});
        }
    }
}

}  // namespace

void facades::apply(World& world) {
    hang_pipes(world);
    hang_coolers(world);
}

/*
 * Makes plants sway by giving them materials with an added vertex function. apply() picks the
 * batches below `world` by the start of their names and replaces the material of each surface. The
 * map of finished materials lasts for one call, so surfaces that shared a material still share one
 * afterwards.
 */
#include "core/veg_wind.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// i_x.w and i_z.w are the place of the copy, so that a row of palms doesn't dance in step.
const char* const SWAYS = R"(
uniform float trunk = 0.0;           // 1: it stands still, and the crown moves around it
void vertex(inout Vertex v) {
    float free = mix(max(v.at.y, 0.0), min(length(v.at.xz), 3.0), trunk), mine = i_x.w * 0.11 + i_z.w * 0.07;
    float gust = sin(time * 0.55 + mine) * 0.6 + sin(time * 1.7 + mine * 2.3) * 0.3 + 0.35;
    float flutter = sin(time * 5.3 + mine * 5.0 + v.at.x * 3.0 + v.at.z * 2.0) * 0.12 * length(v.at.xz);
    v.at += vec3(gust, flutter * 0.5, gust * 0.45 + flutter) * (0.03 * free * free);
}
)";

using Known = std::map<std::pair<const void*, bool>, std::shared_ptr<Material>>;

// `still` must not be null, though its shader may be. The key holds `tree` too, since a palm and a
// small plant with the same material need different values of `trunk`.
std::shared_ptr<Material> swaying(const std::shared_ptr<Material>& still, bool tree, Known& known) {
    auto& material = known[{still.get(), tree}];
    if (material) return material;
    material = std::make_shared<Material>(*still);
    const std::string text = still->shader ? still->shader->text : "";
    // A second vertex function would clash with the first, so this one stays a plain copy, and is
    // remembered as such.
    if (text.find("void vertex(") != text.npos) return material;         // moves in its own way
    material->shader = std::make_shared<Shader>(Shader{(still->shader ? still->shader->name : "") + " in the wind", text + SWAYS});
    // Without it the bend grows with height: 2 m up the factor is 0.03 * 4 = 0.12. With it the
    // distance from the trunk counts, up to 3 m, which gives 0.27.
    if (tree) material->values["trunk"] = 1.0f;
    return material;
}

}  // namespace

int veg_wind_t559::apply(Node* world) {
    if (run::flag("--nowind")) return 0;
    Known known;
    int swaying_batches = 0;
    for (Visual* batch : world->all<Visual>()) {
        if (batch->copies.empty() || !batch->mesh) continue;
        std::string name = batch->name;
        for (char& letter : name) letter = char(std::tolower(letter));
        if (std::none_of(std::begin(PREFIXES), std::end(PREFIXES), [&](std::string_view p) { return name.starts_with(p); })) continue;
        const bool tree = name.starts_with("palm_") || name.starts_with("t549_tree");
        batch->materials.resize(batch->mesh->surfaces().size());
        for (size_t surface = 0; surface < batch->materials.size(); ++surface)
            batch->materials[surface] = swaying(batch->in_effect(int(surface)), tree, known);
        // Cleared only after the loop, as in_effect() is asked while it is still set.
        batch->material = nullptr;
        ++swaying_batches;
    }
    return swaying_batches;
}

/*
 * Goes over a finished scene and takes away what costs drawing time: shadows of flat ground,
 * materials that are doubles, shader variants and shadow meshes that don't fit. The passes share
 * no state, and each can be switched off by a flag or an environment variable. They change the
 * nodes and meshes in place; shader_trim alone touches no scene and only sets view::trims.
 */
#include "core/lean_scene.h"

#include "core/flags.h"
#include "core/settings.h"

#include "platform/kept.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>

void shadows_t562::apply(Node* world) {
    if (run::env_set("T562_SHADOW_OFF")) return;
    int count = 0;
    // Looks at direct children only; ground that lies deeper keeps its shadow.
    for (Node* node : world->children()) {
        const bool flat = node->name.starts_with("Ground_") || node->name.starts_with("LotFill") || node->name.starts_with("Curbs_");
        auto* const visual = dynamic_cast<Visual*>(node);
        if (!flat || !visual) continue;
        visual->shadow = Visual::NONE;
        ++count;
    }
    say("T562_SHADOW flat ground casters off: %d", count);
}

std::string mat_dedupe_t196::_skip(const Node* node) {
    // Begins with the node itself and goes up to the top, so that each part of a car is covered by
    // the car above it.
    for (; node; node = node->parent()) {
        if (node->class_name() == "Car") return "car";
        if (node->class_name() == "Humanoid") return "char";
        if (node->name.starts_with("ShaderPrewarm") || node->name.starts_with("LazyPrewarm")) return "kit";
    }
    return "";
}

int mat_dedupe_t196::apply(Node* scene) {
    if (flags_t196::on("nodedupe")) return 0;
    std::map<std::string, std::vector<std::shared_ptr<Material>>> kinds;     // by name and picture, so that few are compared
    std::map<const Material*, std::shared_ptr<Material>> stands_for;
    int saved = 0;
    // Gives the first material met that equals this one, and remembers the answer by pointer.
    // `saved` therefore counts materials, not their users: if a hundred visuals share one double,
    // it grows by 1.
    const auto one_of = [&](const std::shared_ptr<Material>& material) {
        auto& known = stands_for[material.get()];
        if (known) return known;
        auto& alike = kinds[material->name + format("%p", static_cast<const void*>(material->picture.get()))];
        const auto found = std::find_if(alike.begin(), alike.end(), [&](const auto& other) { return kept(*other) == kept(*material); });
        if (found != alike.end()) {
            ++saved;
            return known = *found;
        }
        alike.push_back(material);
        return known = material;
    };
    for (Visual* visual : scene->all<Visual>()) {
        if (!visual->mesh || !_skip(visual).empty()) continue;
        // A material for the whole visual is replaced as such, and its surfaces are not looked at.
        if (visual->material) {
            visual->material = one_of(visual->material);
            continue;
        }
        for (size_t surface = 0; surface < visual->mesh->surfaces().size(); ++surface) {
            const auto own = visual->in_effect(int(surface)), shared = one_of(own);
            if (own == shared) continue;
            // The replacement is written to the visual, not to the mesh, because others may share
            // that mesh, among them those that _skip() spares.
            visual->materials.resize(visual->mesh->surfaces().size());
            visual->materials[surface] = shared;
        }
    }
    return saved;
}

void shader_trim::apply() {
    // The commas at both ends let a rule match only as a whole word. "emis,cull" becomes
    // ",emis,cull," and switches on the first and the third; unset or empty means all three.
    const std::string asked = run::env("ZG_TRIM"), rules = "," + (asked.empty() ? "emis,filt,cull" : asked) + ",";
    const bool wanted = !run::flag("--noshadertrim") && !Settings::url_flag("noshadertrim");
    const auto on = [&](const char* rule) { return wanted && rules.find(format(",%s,", rule)) != std::string::npos; };
    view::trims = {on("emis"), on("filt"), on("cull")};
}

int repair_shadow_meshes(Node* scene) {
    if (flags_t196::on("nos0")) return 0;
    int repaired = 0;
    for (Visual* visual : scene->all<Visual>()) {
        if (!visual->mesh || !visual->mesh->shadow || visual->mesh->shadow->surfaces().size() == visual->mesh->surfaces().size()) continue;
        // The mesh may be shared: this changes it for all its users, and the next of them finds no
        // shadow mesh and isn't counted again.
        visual->mesh->shadow = nullptr;
        ++repaired;
    }
    return repaired;
}

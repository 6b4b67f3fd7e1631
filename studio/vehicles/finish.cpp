/*
 * Runs a recipe at the wanted tier, attaches coarser versions and shadows, and passes each fault
 * found in the result to must().
 */
#include "studio/vehicles/check.h"
#include "studio/vehicles/levels.h"
#include "studio/vehicles/vehicles.h"
#include "vehicles/car_measures.h"

#include <algorithm>

gltf::Model make_vehicle(Build build, std::string_view kind, Tier tier) {
    gltf::Model model = build(kind, tier);
    const gltf::Model speck = build(kind, Tier::SPECK);
    if (tier != Tier::FAR) add_coarser(model, build(kind, Tier::MID));
    // A FAR model gets the speck only if it has more than twice its triangles: 900 against 400
    // does, 800 does not.
    if (tier != Tier::FAR || model.triangles() > 2 * speck.triangles()) add_coarser(model, speck);
    if (tier != Tier::FAR) add_shadows(model, speck, 480);
    if (tier == Tier::FAR && std::any_of(std::begin(ROAD), std::end(ROAD), [&](const RoadMeasures& m) { return m.kind == kind; })) merge_details(model);
    for (const std::string& fault : faults_of(model, kind, tier)) must(false, "%s", fault.c_str());
    return model;
}

#include "studio/vehicles/check.h"
#include "studio/vehicles/levels.h"
#include "studio/vehicles/vehicles.h"

gltf::Model make_vehicle(Build build, std::string_view kind, Tier tier) {
    gltf::Model model = build(kind, tier);
    if (tier != Tier::FAR) {
        const gltf::Model far = build(kind, Tier::FAR);
        add_coarser(model, build(kind, Tier::MID));
        add_coarser(model, far);
        add_shadows(model, far, 480);
    }
    check(model, kind, tier);
    return model;
}

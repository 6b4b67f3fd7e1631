/*
 * The recipe builds one vehicle's three tiers when it is run, and holds its own copy of the name
 * because the caller's view may be gone.
 */
#include "studio/vehicles/vehicles.h"

Recipe vehicle(std::string_view kind, Build build) {
    const std::string name(kind);
    return {"vehicles/" + name, {"src/vehicles/car_measures.h"}, [=](Shelf& shelf) {
        const std::string file = "assets/models/car_" + name;
        shelf.put(file + ".glb", make_vehicle(build, name, Tier::BASE).bytes());
        shelf.put(file + ".near.glb", make_vehicle(build, name, Tier::NEAR).bytes());
        shelf.put(file + ".far.glb", make_vehicle(build, name, Tier::FAR).bytes());
    }};
}

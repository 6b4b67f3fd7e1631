#include "studio/vehicles/vehicles.h"

gltf::Model make_vehicle(Build build, std::string_view kind, Tier tier) { return build(kind, tier); }

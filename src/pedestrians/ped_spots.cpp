// Benches, loungers, shop doors, and who is there.
#include "pedestrians/ped.h"
#include "pedestrians/street_spot.h"

std::vector<std::shared_ptr<StreetSpot>> Ped::SPOTS;

void Ped::build_spots(const World&) {}
bool Ped::take_spot(float, float, Vec3) { return false; }
void Ped::_leave_role() { street_role.clear(); }

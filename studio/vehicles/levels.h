#pragma once
#include "studio/gltf.h"

// What a vehicle shows when it is not close. Both take it from plainer models of the same vehicle, with the same nodes.
void add_coarser(gltf::Model& model, const gltf::Model& plainer);           // one level more
void merge_details(gltf::Model& model);                                     // from afar one matte material does for all that is neither paint, glass nor lamp
void add_shadows(gltf::Model& model, const gltf::Model& plainer, int most); // solids of so many triangles in all

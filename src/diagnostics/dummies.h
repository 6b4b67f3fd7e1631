#pragma once
#include "diagnostics/capture.h"

#include "platform/random.h"
#include "platform/scene.h"

// Who stands still for a picture, and is struck, shot and thrown.
Ped* dummy(Capture& c, const std::string& kind, Vec2 at, float heading, float hit_points = 40, float height = 0);     // m; 0: as his kind is
void set_before(Capture& c, Ped& one, float far);            // the player, facing him, as if nothing had happened
void arm(Capture& c);                                        // the player, with everything
int nearest_prop(const Capture& c, std::string_view kind);   // of Breakables, to the start; -1: none

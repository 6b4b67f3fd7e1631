/*
 * Looks up every row of CAR_KINDS in the other tables and on disk; EXPECT carries on after a
 * failure, so one run names all gaps.
 */
#include "vehicles/car_art.h"
#include "vehicles/car_handling.h"
#include "vehicles/car_kinds.h"

#include "platform/files.h"

#include <gtest/gtest.h>

// Whoever adds a vehicle reads here what it still lacks.
TEST(CarKinds, HaveWhatTheirFamilyNeeds) {
    for (const CarKind& row : CAR_KINDS) {
        const std::string kind(row.kind);
        // An unknown kind gets the sedan's row, so only the row's own name betrays the gap.
        EXPECT_EQ(handling_of(kind).kind, kind) << kind << " drives like a sedan: vehicles/car_handling.h";
        EXPECT_TRUE(car_art(kind)) << kind << " has no measures: vehicles/car_measures.h";
        EXPECT_GE(car_hulls(kind).size(), row.family == Family::ROAD ? 2u : 1u) << kind << " has nothing to bump into above its belt: CABINS in vehicles/car_measures.h";
        EXPECT_TRUE(files::exists("assets/models/car_" + kind + ".glb")) << kind << " has no model: studio/vehicles, then build/studio make";
    }
}

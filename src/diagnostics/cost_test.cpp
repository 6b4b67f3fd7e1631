/*
 * Switches a busy and an idle node off as one kind and on again, and checks that the busy one runs
 * afterwards while the one that slept before sleeps on.
 */
#include "diagnostics/cost.h"

#include "platform/stage.h"

#include <gtest/gtest.h>

TEST(CostProfile, ThingsGetBackWhatTheyHad) {
    Stage stage;
    Node *const busy = stage.top()->add(), *const idle = stage.top()->add();
    idle->steps = idle->fixed_steps = false;
    CostProfile profile;
    profile.note("all", busy), profile.note("all", idle);
    CostProfile::set(profile.kinds[0], false);
    EXPECT_FALSE(busy->steps || busy->fixed_steps || idle->steps);
    CostProfile::set(profile.kinds[0], true);
    EXPECT_TRUE(busy->steps && busy->fixed_steps);
    EXPECT_FALSE(idle->steps || idle->fixed_steps) << "it slept before";
}

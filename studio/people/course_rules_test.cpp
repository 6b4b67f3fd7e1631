/*
 * Takes a clip, gives it the name of another and runs check_clip, so that the rules for the new
 * name judge the wrong movement. Each row of the table holds the function that makes the clips,
 * the clip to pick, the name it plays under and a piece of the message expected. The first row
 * keeps its own name and must bring no faults.
 */
#include "studio/people/clips.h"
#include "studio/people/rules.h"
#include "studio/studio.h"

#include <gtest/gtest.h>

// A clip that takes another one's place shows what the rules notice.
TEST(People, ClipsThatShowSomethingElseAreNamed) {
    const struct { std::vector<Clip> (*from)(); const char *clip, *played_as, *named; } SLIPS[] = {
        {strike_clips, "mx_jab", "mx_jab", nullptr},
        {strike_clips, "mx_jab", "mx_punch", "strikes with the LeftHand"},
        {strike_clips, "mx_hook", "mx_cross", "shorter than 1.70"},
        {gait_clips, "mx_run", "mx_sprint", "moves at 3.59"},
        {gait_clips, "strafe_walk_l", "mx_walk", "instead of 1.40"},
        {idle_clips, "mx_idle_cool", "mx_crouch_idle", "when it should hide"},
        {hurt_clips, "mx_hit_back", "mx_hit_react", "forward"},
        {hurt_clips, "x_knockdown_back", "x_knockdown_fwd", "on the wrong side"},
        {hurt_clips, "death_flying_back", "mx_knockdown_liver", "the knees stay"},
        {stunt_clips, "x_dodge_back", "mx_run_to_stop", "foot moves"},
        {stunt_clips, "x_dodge_left", "x_dodge_right", "to the left"},
        {stunt_clips, "x_sprint_roll", "mx_slide", "from where it began"},
    };
    for (const auto& s : SLIPS) {
        std::string faults;
        // from returns its clips by value, so the new name stays within this round.
        for (Clip& clip : s.from()) {
            if (clip.name != s.clip) continue;
            clip.name = s.played_as;
            for (const std::string& line : broken_by([&] { check_clip(clip); })) faults += line + "\n";
        }
        // A piece of the text is enough, so other faults may come along.
        if (s.named) EXPECT_NE(faults.find(s.named), faults.npos) << s.clip << " as " << s.played_as << ", not named: " << s.named << "\n" << faults;
        else EXPECT_EQ(faults, "");
    }
}

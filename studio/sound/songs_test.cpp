/*
 * Checks that the stations' tables offer enough variety, and that a composed refrain repeats its
 * tune over changed harmony.
 */
#include "studio/sound/song.h"

#include <algorithm>
#include <gtest/gtest.h>

#include <set>

using namespace synth;

namespace {

// A song's number picks a row of each of these, so four different rows make four different songs.
TEST(Songs, NoTwoOfAStationShareChordsOrRhythm) {
    for (const auto station : {night_drive, pier_lights, calle_caliente, chrome_avenue, tape_deck_city, lagoon_lounge, marina_disco, static_garden, dawn_ferry}) {
        const Style style = station();
        // A set drops equal rows, so this counts the different ones. dawn_ferry has just four
        // cells: one repeated row would leave 3 and fail.
        for (const std::vector<std::string>& rows : {style.harmony.at("verse"), style.harmony.at("chorus"), style.cells})
            EXPECT_GE(std::set<std::string>(rows.begin(), rows.end()).size(), 4u) << style.name << ": " << rows[0];
    }
}

TEST(Songs, ARefrainComesAgainOverOtherChords) {
    const Style style = marina_disco();
    const Score score = compose(style, 2, 5);
    EXPECT_LT(roughness(score), 40);
    const Section& refrain = *std::find_if(score.sections.begin(), score.sections.end(), [](const Section& x) { return x.name == "chorus"; });
    std::map<int, std::string> bars;
    // Four beats make a bar, and 0.01 catches a note a hair early: beat 15.999 gives 3.99975 +
    // 0.01, so bar 4.
    for (const Note& n : score.parts.at("lead"))
        if (const int bar = int(n.at / 4 + 0.01f) - refrain.bar; bar >= 0 && bar < 8) bars[bar] += " " + std::to_string(n.key);
    // Only the keys and their order are compared, not the note lengths.
    EXPECT_EQ(bars[0] + bars[1], bars[2] + bars[3]);
    EXPECT_NE(score.chord_at(4.0f * refrain.bar).name, score.chord_at(4.0f * refrain.bar + 8).name);
}

}  // namespace

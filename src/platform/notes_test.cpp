/*
 * Writes one of each kind of value, reads them back into other variables and compares, then tries
 * texts of the wrong length.
 */
#include "platform/notes.h"

#include "platform/math.h"

#include <gtest/gtest.h>

#include <map>
#include <vector>

namespace {
struct Sign { std::string text; Vec2 at; };
// Notes finds this through the namespace of its argument, so it has to stand beside Sign.
auto kept(Sign& s) { return std::tie(s.text, s.at); }
}  // namespace

TEST(Notes, ComeBackAsTheyWere) {
    std::vector<std::vector<Vec2>> paths{{{1, 2}, {3, 4}}, {}};
    std::vector<uint8_t> cells(1000, 3);
    std::map<int, float> heights{{-3, 0.5f}, {7, 2}};
    std::vector<Sign> signs{{"CAFÉ", {5, 6}}, {"", {}}};
    int count = 42;
    const std::string text = Notes::written(std::tie(cells, paths, heights, signs, count));

    std::vector<std::vector<Vec2>> paths_;
    std::vector<uint8_t> cells_;
    // Filled beforehand, to show that reading empties a map instead of adding to it.
    std::map<int, float> heights_{{1, 1}};
    std::vector<Sign> signs_;
    int count_ = 0;
    const auto into = std::tie(cells_, paths_, heights_, signs_, count_);
    ASSERT_TRUE(Notes::read(text, into));
    EXPECT_EQ(cells.size(), 1000u) << "writing changes nothing";
    EXPECT_EQ(cells_, cells);
    EXPECT_EQ(paths_, paths);
    EXPECT_EQ(heights_, heights);
    EXPECT_EQ(count_, 42);
    ASSERT_EQ(signs_.size(), 2u);
    EXPECT_EQ(signs_[0].text, "CAFÉ");
    // Every shorter text must fail, the empty one included, wherever the cut falls.
    for (size_t end = 0; end < text.size(); ++end) EXPECT_FALSE(Notes::read(text.substr(0, end), into)) << "cut off after " << end;
    EXPECT_FALSE(Notes::read(text + "x", into));
}

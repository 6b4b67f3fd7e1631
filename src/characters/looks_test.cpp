/*
 * Checks that seeds, colours from the caller and Looks::unlike lead to the right clothes. Two of
 * the tests put people on a Stage through Humanoid::setup and compare what they wear; the other
 * two only ask Looks::drawn and need no scene.
 */
#include "characters/humanoid.h"
#include "pedestrians/ped.h"

#include "platform/material.h"
#include "platform/stage.h"
#include "platform/visual.h"

#include <gtest/gtest.h>

namespace {

// The mesh must be a child of the skeleton under just this name, as the result is used unchecked.
std::shared_ptr<Material> worn(Humanoid* body, const char* mesh) { return body->skel->child<Visual>(mesh)->in_effect(0); }

}  // namespace

TEST(Looks, CrowdIsDressedByItsSeed) {
    Stage stage;
    const auto person = [&](const char* kind, CharacterOpts opts) { return stage.top()->add<Humanoid>()->setup(kind, opts); };
    Humanoid* const one = person("tb_hoody", {.seed = 7});
    // Compares pointers: equal clothes must be one material, not two that look the same.
    EXPECT_EQ(worn(one, "Kid_Hoody"), worn(person("tb_hoody", {.seed = 7}), "Kid_Hoody")) << "and shares what it wears";
    EXPECT_TRUE(worn(one, "Kid_Hoody")->detail);
    EXPECT_FALSE(worn(one, "Kid_Skin")->detail) << "skin is no cloth";

    const Color red{1, 0, 0};
    Humanoid* const in_red = person("tb_gang", {.top = red, .bottom = Color{0, 0, 1}});
    // Pure blue can be compared exactly, because as_light leaves 0 and 1 as they are.
    EXPECT_EQ(worn(in_red, "Gang_Pants")->color, (Color{0, 0, 1})) << "a gang's colours are its own";
    EXPECT_EQ(worn(in_red, "Gang_Hoody"), worn(person("tb_gang", {.top = red, .seed = 9}), "Gang_Hoody"));
    EXPECT_FALSE(worn(person("tb_business", {.authored = true}), "Business_Coat")->detail);

    const Color own = worn(person("tb_street", {}), "Street_Hair")->color, fair = worn(person("tb_street", {.hair_t = Color{1, 0.85f, 0.6f}}), "Street_Hair")->color;
    EXPECT_EQ(fair.r, own.r) << "hair is dyed, not painted over";
    // 0.6 to the power of 2.2 is about 0.325.
    EXPECT_NEAR(fair.b / own.b, 0.325f, 0.001f);
}

TEST(Looks, EveryKindOfPasserByHasColoursToChooseFrom) {
    for (const std::string& kind : Ped::crowd_kinds())
        EXPECT_FALSE(Looks::drawn(kind, {.seed = 7}).fab.empty() && !Looks::drawn(kind, {.seed = 7}).top) << kind << " always wears the same: Looks::drawn lacks him";
}

TEST(Looks, NobodySeemsToWearNothing) {
    // Fits the three pastels that drawn keeps off matching trousers: 0xf2b8c6 has ratios of 0.76
    // and 0.82.
    const auto like_skin = [](Color c) { return c.r > 0.9f && std::abs(c.g / c.r - 0.76f) < 0.12f && std::abs(c.b / c.r - 0.7f) < 0.2f; };
    for (const char* kind : {"tb_business", "tb_boss", "tb_biz_w"})
        for (int seed = 0; seed < 100; ++seed) {
            bool bare = true;                    // all that one sees below the head
            // Shoes, heels and shirt don't count as cover, so a coat, suit or trousers must differ
            // from skin.
            for (const auto& [of, garment] : Looks::drawn(kind, {.seed = seed}).fab) bare &= of == "Shoe" || of == "Heels" || of == "Shirt" || like_skin(garment.color);
            EXPECT_FALSE(bare) << kind << ", seed " << seed;
        }
}

TEST(Looks, NobodyMeetsHisDouble) {
    Stage stage;
    for (const char* kind : {"tb_business", "tb_tourist", "tb_street", "female"}) {
        std::vector<const Humanoid*> there;
        // Each is chosen against those already there.
        for (int i = 0; i < 6; ++i) there.push_back(stage.top()->add<Humanoid>()->setup(kind, Looks::unlike(kind, {}, there)));
        for (size_t i = 0; i < there.size(); ++i)
            for (size_t k = 0; k < i; ++k) EXPECT_LT(Looks::alike(there[i]->striking, there[k]->striking), 0.9f) << kind << " " << i << " and " << k;
    }
}

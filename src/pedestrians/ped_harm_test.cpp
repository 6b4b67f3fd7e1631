// What a player does to people, and what becomes of them.
#include "characters/gore.h"
#include "characters/humanoid.h"
#include "characters/ragdoll.h"
#include "core/constants.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"

#include "platform/body.h"
#include "platform/random.h"
#include "platform/stage.h"
#include "platform/visual.h"

#include <gtest/gtest.h>

namespace {

// A stage with one ped on a floor whose top lies at y = 0. He starts at the origin, so slid()
// reads how far a blow drove him straight from his position.
struct Street {
    Stage stage;
    Ped* ped = nullptr;

    explicit Street(uint64_t chance = 7) {
        // The generator is shared, so seeding it here keeps the draws independent of the tests
        // that ran before.
        luck = Random(chance);
        auto floor = std::make_unique<Body>();
        floor->moves = Body::NEVER;
        floor->add_shape("Floor", Solid::box({80, 1, 80}), {0, -0.5f, 0});
        stage.top()->add(std::move(floor));
        ped = stage.top()->add<Ped>("Ped");
        ped->hum = ped->add<Humanoid>()->setup("tb_street", {.authored = true});
        ped->path = {{0, 0}, {0, 1}};
        // The pause outlasts the longest run below, about 9 s, so he doesn't walk off and spoil
        // the distances.
        ped->pause_t = 1000;
        Body* const own = ped->add<Body>("PedBody");         // what the player bumps into
        own->layer = 4;
        own->add_shape("PedShape", Solid::capsule(0.32f, 1.55f), {0, 0.85f, 0});
        frames(2);
    }
    void frames(int count) {
        // flee goes back to 0 before each frame: a victim who ran would add his own way to the
        // blow's.
        for (int i = 0; i < count; ++i) ped->flee = 0, stage.frame();
    }
    float slid() const { return length(level(ped->position)); }
    float head() const { return ped->hum->bone_pos("Head").y; }
};

// The way the blow drives, not where it starts: a man who faces +z is pushed backwards, towards
// -z.
constexpr Vec3 FROM_AHEAD{0, 0, -1};             // he looks along z

}  // namespace

TEST(PedHarm, BlowsDriveHimAsFarAsTheirKind) {
    struct { const char *kind; float push, up, far, high; } const CASES[] = {
        {"light", 2.6f, 0, 0.7f, 0}, {"light", 1, 0, 0.56f, 0}, {"launch", 3, 6.4f, 0.3f, 1.4f}, {"finisher", 10, 3.5f, 2.4f, 0.3f},
    };
    for (const auto& c : CASES) {
        Street street;
        street.ped->hp = 400;
        street.ped->brawl_hit(5, FROM_AHEAD, c.kind, c.push, c.up);
        float highest = 0;
        // The peak is taken frame by frame over 1.5 s, since by the end he may be on the ground
        // again.
        for (int i = 0; i < 90; ++i) street.frames(1), highest = std::max(highest, street.ped->air_y);
        EXPECT_NEAR(street.slid(), c.far, 0.2f) << c.kind << " " << c.push;
        EXPECT_NEAR(highest, c.high, 0.12f) << c.kind;
        street.frames(300);
        EXPECT_FALSE(street.ped->brawling()) << c.kind;
        EXPECT_GT(street.head(), 1.45f) << c.kind << ": he stands again";
    }
}

// In the three faster rows damage is 4.5 per m/s: 8 gives 36, 8.6 gives 38.7, 15 gives 67.5. Out
// of 40 hp the second of these leaves 1.3 and the last kills.
TEST(PedHarm, CarsDoWhatTheirSpeedDoes) {
    struct { const char* what; float damage; Vec3 launch; bool flies, lives; float up_after; } const CASES[] = {
        {"3 m/s: he stumbles", 6, {0, 0.4f, -3.3f}, false, true, 1.3f}, {"8 m/s: he is knocked down", 36, {0, 5.2f, -4.4f}, false, true, 3.4f},
        {"8.6 m/s: he flies, and gets up", 38.7f, {0, 5.35f, -4.73f}, true, true, 7}, {"15 m/s: he dies", 67.5f, {0, 6.5f, -15.75f}, true, false, 0},
    };
    for (const auto& c : CASES) {
        Street street;
        street.ped->car_hit(c.damage, c.launch);
        street.frames(2);
        EXPECT_EQ(street.ped->hum->ragdoll != nullptr, c.flies) << c.what;
        EXPECT_EQ(street.ped->dead, !c.lives) << c.what;
        if (!c.lives) {
            street.frames(540);
            EXPECT_LT(street.head(), 0.5f) << c.what;
            continue;
        }
        // up_after is in seconds of 60 frames: 7 s is 420. He gets half a second more to
        // straighten up before his head is measured.
        street.frames(int(c.up_after * 60));
        EXPECT_FALSE(street.ped->brawling()) << c.what;
        street.frames(30);
        EXPECT_GT(street.head(), 1.4f) << c.what;
    }
}

TEST(PedHarm, BulletsHurtWhereTheyHit) {
    Street street;
    street.ped->hit(9, FROM_AHEAD, 3, "leg");
    EXPECT_NEAR(street.ped->stun_t, 0.5f, 0.01f);
    // Six frames are 0.1 s, so 0.4 of the 0.5 s is left. A second hit that started the stun afresh
    // would show 0.5.
    street.frames(6);
    street.ped->hit(9, FROM_AHEAD, 3, "leg");
    EXPECT_NEAR(street.ped->stun_t, 0.4f, 0.02f) << "already stunned";
    const auto walk = [&] { return street.ped->hum->bt->part("bs_un")->points[1].clip; };
    const std::string before = walk();
    // 40 - 9 - 9 - 7 = 15, low enough for the injured walk.
    street.ped->hit(7, FROM_AHEAD, 3, "upper");
    EXPECT_EQ(walk(), "mx_walk_injured") << "15 of 40 left";
    street.ped->hit(99, FROM_AHEAD, 3, "upper");
    EXPECT_TRUE(street.ped->dead);
    street.frames(400);
    EXPECT_LT(street.head(), 0.5f);
    street.ped->_revive();
    EXPECT_EQ(walk(), before);
    street.frames(60);
    EXPECT_GT(street.head(), 1.45f) << "back to life";
}

TEST(PedHarm, WhoLiesStaysDownWhenStruck) {
    Street street;
    street.ped->hp = 400;
    street.ped->brawl_hit(5, FROM_AHEAD, "finisher", 5);
    street.frames(70);
    ASSERT_LT(street.head(), 0.6f);
    street.ped->hit(9, FROM_AHEAD, 2, "upper");
    // Checked after every frame: a clip for a standing man could lift his head briefly and be over
    // by the last one.
    for (int i = 0; i < 20; ++i) {
        street.frames(1);
        ASSERT_LT(street.head(), 0.6f) << "frame " << i;
    }
}

TEST(PedHarm, WhoLiesOnARoofGetsUpBesideTheCar) {
    Street street;
    Body* const car = street.stage.top()->add<Body>("Car");
    car->moves = Body::NEVER;
    car->layer = C::L_CAR;
    car->add_shape("Hull", Solid::box({2, 1.4f, 4.4f}), {0, 0.7f, 0});
    Ped& ped = *street.ped;
    ped.position.y = 1.5f;
    street.stage.frame();
    ASSERT_TRUE(Ragdoll::start(ped.hum, &ped, {0, 0, 0.3f}));
    ped.rag_up_t = 2.6f;
    street.frames(60 * 8);
    EXPECT_FALSE(ped.hum->ragdoll);
    // Measured from the ground; on the roof, at 1.4 m, his head would be near 3 m.
    EXPECT_NEAR(street.head(), 1.6f, 0.2f) << "stands";
    // The hull reaches 1 m sideways and 2.2 m lengthwise; 0.3 m more leaves room for his own
    // width. Being out along one axis is enough.
    EXPECT_TRUE(std::abs(ped.position.x) > 1.3f || std::abs(ped.position.z) > 2.5f) << "in the metal at " << ped.position.x << " " << ped.position.z;
}

TEST(PedHarm, WhoIsLiftedBendsBackwardsAndLandsOnHisBack) {
    Street street;
    street.ped->hp = 400;
    street.ped->brawl_hit(5, FROM_AHEAD, "launch", 0.6f, 6.4f);
    street.frames(30);
    // Half a second in, he is in the air. The blow drives towards -z, so bent backwards he has his
    // head on that side of the hips and his foot on the other.
    const Vec3 hips = street.ped->hum->bone_pos("Hips"), foot = street.ped->hum->bone_pos("LeftFoot");
    EXPECT_LT(street.ped->hum->bone_pos("Head").z, hips.z - 0.3f) << "he hangs upright";
    EXPECT_GT(foot.z, hips.z + 0.3f);
    street.frames(35);
    EXPECT_LT(street.head() - street.ped->hum->bone_pos("Hips").y, 0.3f) << "on his feet as if nothing had happened";
}

TEST(PedHarm, WhoDiesInTheAirFallsFromThere) {
    for (const char* const kind : {"juggle", "heavy"}) {
        Street street;
        street.ped->brawl_hit(5, FROM_AHEAD, "launch", 1, 6.4f);
        street.frames(30);
        const float hips = street.ped->hum->bone_pos("Hips").y;
        street.ped->brawl_hit(99, FROM_AHEAD, kind, 1, 4.6f);
        street.frames(3);
        // Even at 4.6 m/s upwards he covers just 0.23 m in three frames, so a larger change means
        // that he was moved at a stroke.
        EXPECT_NEAR(street.ped->hum->bone_pos("Hips").y, hips, 0.25f) << kind;
        street.frames(400);
        EXPECT_LT(street.head(), 0.5f) << kind;
    }
}

TEST(PedHarm, WhoHasNoClipsHoldsUpHerHandsWhenStruck) {
    Street street;
    street.ped->hum->retire();
    street.ped->hum = street.ped->add<Humanoid>()->setup("female", {.authored = true});
    street.ped->brawl_hit(5, FROM_AHEAD, "light", 2.6f);
    street.frames(20);
    const float raised = street.ped->hum->bone_pos("RightHand").y;
    // Two seconds later the hand is down again; measuring it against itself needs no fixed height
    // for this body.
    street.frames(120);
    EXPECT_GT(raised, street.ped->hum->bone_pos("RightHand").y + 0.4f);
}

TEST(PedHarm, WhoHasNoClipsFallsBeforeACarAllTheSame) {
    Street street;
    street.ped->hum->retire();
    street.ped->hum = street.ped->add<Humanoid>()->setup("female", {.authored = true});
    street.frames(1);
    // Driven towards +z, he is struck from behind. 27 of 40 hp leaves 13, so he has to get up
    // again.
    street.ped->car_hit(27, {0, 4.7f, 3.3f});
    street.frames(60);
    EXPECT_LT(street.head(), 0.7f);
    street.frames(300);
    EXPECT_GT(street.head(), 1.3f) << "and gets up";
}

TEST(PedHarm, WhoReelsFallsFromThereAtTheNextBlow) {
    for (const uint64_t chance : {1, 2, 3, 4, 5, 6}) {
        Street street(chance);
        street.ped->brawl_hit(30, FROM_AHEAD, "heavy", 3.4f);
        street.frames(25);
        // The first blow leaves 10 hp, the next one kills. The height of his head while he reels
        // is the mark he must not rise above.
        const float bent = street.head();
        street.ped->brawl_hit(30, FROM_AHEAD, "heavy", 3.4f);
        ASSERT_TRUE(street.ped->dead);
        float highest = 0;
        for (int frame = 0; frame < 45; ++frame) street.frames(1), highest = std::max(highest, street.head());
        EXPECT_LT(highest, bent + 0.1f) << chance << ": he doesn't stand up first";
        EXPECT_LT(street.head(), 0.8f) << chance;
    }
}

TEST(PedHarm, NobodyBlocksBehindHisBackNorForLong) {
    int blocked = 0, behind = 0, in_a_row = 0;
    Street street;
    street.ped->sort = Ped::FIGHTER;
    for (int i = 0; i < 200; ++i) {
        Ped& ped = *street.ped;
        // Health and timers go back each round, so that no blow finds him dead, stunned or down.
        ped.hp = 400, ped.stun_t = ped.down_t = 0;
        ped._face(0);
        // Heading 0 faces +z, so odd rounds strike from ahead and even ones from behind, 100 of
        // each.
        ped.brawl_hit(1, i % 2 ? FROM_AHEAD : Vec3{0, 0, 1}, "light", 1);
        (i % 2 ? blocked : behind) += ped._blk_n > 0;
        in_a_row = std::max(in_a_row, ped._blk_n);
    }
    EXPECT_GT(blocked, 15);
    EXPECT_EQ(behind, 0);
    EXPECT_LE(in_a_row, 2);
}

TEST(Gore, LimbsComeOffOnce) {
    // Gore::live is shared between tests, and the count of three below needs it empty.
    Gore::tick(99);                              // what explosions of other tests have left
    Street street;
    Ped& ped = *street.ped;
    EXPECT_EQ(Gore::bone_for(ped, "neck", {}), "Head");
    EXPECT_EQ(Gore::bone_for(ped, "upper", {}), "");
    // For an arm the point of the hit picks the side; neck and upper are asked without one.
    EXPECT_EQ(Gore::bone_for(ped, "arm", ped.hum->bone_pos("LeftHand")), "LeftArm");
    EXPECT_FALSE(Gore::sever(ped, "Spine", FROM_AHEAD));
    ped.hit(99, FROM_AHEAD, 3, "arm");
    // The order matters: after the forearm the rest of the arm can still come off, but not the
    // other way round.
    ASSERT_TRUE(Gore::sever(ped, "LeftForeArm", FROM_AHEAD));
    ASSERT_TRUE(Gore::sever(ped, "LeftArm", FROM_AHEAD)) << "what is left of it";
    EXPECT_FALSE(Gore::sever(ped, "LeftForeArm", FROM_AHEAD)) << "gone";
    ASSERT_TRUE(Gore::sever(ped, "RightLeg", FROM_AHEAD, 9));
    street.frames(500);
    const int hand = ped.hum->pose->_bone("LeftHand"), head = ped.hum->pose->_bone("Head");
    // A severed bone is shrunk to almost nothing and the hand goes with the arm above it, so its
    // axis length tells whether it shows.
    EXPECT_LT(length(ped.hum->skel->global(hand).basis.y), 0.01f) << "nothing to be seen of it";
    EXPECT_GT(length(ped.hum->skel->global(head).basis.y), 0.9f);
    // Forearm, upper arm and leg; the two refused calls leave nothing behind.
    ASSERT_EQ(Gore::live.size(), 3u);
    EXPECT_LT(Gore::live[0].body.get()->all<Visual>().size(), ped.hum->skel->all<Visual>().size()) << "no shoes on an arm";
    for (const Gore::Limb& limb : Gore::live) EXPECT_NEAR(limb.body.get()->position.y, 0.08f, 0.08f) << "it lies on the ground";
    Gore::tick(26);
    EXPECT_TRUE(Gore::live.empty());
    ped._revive();
    street.frames(30);
    EXPECT_GT(length(ped.hum->skel->global(hand).basis.y), 0.9f) << "healed";
}

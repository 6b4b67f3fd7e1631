/*
 * Plays fights in the running game and measures what comes of them: how near the limb gets to the
 * skin, which blows follow which presses, how long a dodge protects, and whether a wall holds.
 * SetUp clears the streets and puts up one Dummy, whose list of blows is the record most tests
 * read. face_off brings both back to a known place and empties that list, so it has to come before
 * the clicks of each round. Time passes only through play() and stage->frame().
 */
#include "characters/humanoid.h"
#include "core/constants.h"
#include "game/played_game.h"
#include "pedestrians/ped.h"
#include "player/combat.h"
#include "player/combat_moves.h"
#include "pose/pose_mod.h"

#include "platform/visual.h"

#include <algorithm>

#include <map>

// Somebody who takes every blow and stays where he is.
struct Dummy : Ped {
    // The kinds in the order they landed; the length tells how many did.
    std::vector<std::string> blows;
    // Damage, push and lift are dropped, so he neither dies nor flies off, and a whole chain finds
    // him at the same spot.
    void brawl_hit(float, Vec3, std::string_view kind, float, float) override { blows.emplace_back(kind); }
    void scare(Vec3, bool) override {}
    void step(float) override {}
};

class CombatTest : public PlayedGame {
protected:
    static constexpr Vec3 OPEN{-10, 0.2f, -6.5f};

    void SetUp() override {
        PlayedGame::SetUp();
        empty_the_streets();
        put(OPEN, 0);
        play(1.5f);
        foe = game->add<Dummy>("Dummy");
        foe->hum = foe->add<Humanoid>()->setup("tb_street");
        game->peds.push_back(foe);
        play(0.1f);
        foe->hum->steps = false;                 // he doesn't even breathe
    }
    // He goes first, while the game that holds him still stands.
    void TearDown() override {
        foe->retire();
        PlayedGame::TearDown();
    }
    // Both stand still, so far apart.
    void face_off(float far) {
        // The old blow must end before he is put back, or it could carry him on. The foe is placed
        // only after the 0.6 s, from where the player has really come to rest.
        me().combat->stop();
        put(OPEN, 0);
        play(0.6f);
        foe->position = me().position + Vec3{0, 0, far};
        foe->rotation.y = PI;
        foe->blows.clear();
    }
    // m between the limb that strikes and his skin; negative: inside
    float gap(std::string_view clip) const {
        // Clips missing from this table strike with the right hand, the default below.
        struct Limb { std::string_view clip; const char *from, *to; float thick; };
        constexpr Limb LIMBS[] = {
            {"mx_jab", "LeftHand", "LeftHandMiddle1", 0.03f}, {"mx_hook", "LeftHand", "LeftHandMiddle1", 0.03f},
            {"mx_headbutt", "Head", "HeadTop_End", 0.12f},    {"mx_elbow", "RightForeArm", "RightForeArm", 0.05f},
            {"mx_flying_knee", "RightLeg", "RightLeg", 0.07f},
            {"mx_roundhouse", "RightFoot", "RightToeBase", 0.09f}, {"mx_hurricane_kick", "RightFoot", "RightToeBase", 0.09f},
            {"mx_side_kick", "RightFoot", "RightToeBase", 0.05f},  {"x_flip_kick_mx", "RightFoot", "RightToeBase", 0.05f},
            {"x_sweep", "RightFoot", "RightToeBase", 0.05f},       {"x_atk_flying_kick_mx", "RightFoot", "RightToeBase", 0.05f},
        };
        Limb limb{"", "RightHand", "RightHandMiddle1", 0.03f};
        for (const Limb& row : LIMBS)
            if (row.clip == clip) limb = row;
        const Humanoid& mine = *me().hum;
        // A radius of 9 m makes the sweep find him at any distance used here, so `d` is a
        // measurement rather than a yes or no. With d = 0.02 and a fist 0.03 thick the gap is
        // -0.01: one centimetre deep.
        return foe->hum->sweep_hit(mine.bone_pos(limb.from), mine.bone_pos(limb.to), 9).d - limb.thick;
    }

    Dummy* foe = nullptr;
};

// The bystander is 1.53 m away and about 58 degrees off, within a jab's 1.90 m and its angle. He
// is spared because he isn't the target and stands 1.3 m beside a path only 0.38 m wide to each
// side.
TEST_F(CombatTest, AFistStrikesNobodyWhoStandsAside) {
    Dummy* const other = game->add<Dummy>("Bystander");
    other->hum = other->add<Humanoid>()->setup("female");
    game->peds.push_back(other);
    play(0.1f);
    for (const float aside : {-1.3f, 1.3f}) {
        face_off(1.1f);
        other->position = me().position + Vec3{aside, 0, 0.8f};
        click(Mouse::LEFT);
        play(0.8f);
        EXPECT_EQ(foe->blows.size(), 1u);
        EXPECT_TRUE(other->blows.empty()) << aside;
    }
    // TearDown knows only the foe, so whoever a test adds it must retire itself.
    other->retire();
}

TEST_F(CombatTest, BlowsTouch) {
    std::map<std::string_view, int> seen;
    // Each blow is measured once, in the first frame in which it has landed. The next click comes
    // right then, early enough to carry on the chain. 360 frames are the limit; blows still owed
    // after that fail the test.
    const auto fight = [&](Mouse button, int blows, float far, bool runs = false) {
        face_off(far);
        // Only after face_off, whose wait would use up the pace. The speed is given outright, so
        // he needs no run-up.
        if (runs) press(Key::SHIFT, true), me().velocity = C::fwd(0) * 5;
        const CombatMove* last = nullptr;
        click(button);
        for (int tick = 0; tick < 360 && blows > 0; ++tick) {
            stage->frame();
            const CombatMove* const blow = me().combat->cur;
            if (!blow || !me().combat->hit_done || blow == last) continue;
            last = blow;
            ++seen[blow->clip];
            // From 10 cm inside the skin to 5 cm short of it.
            EXPECT_NEAR(gap(blow->clip), -0.025f, 0.075f) << blow->clip << " from " << far << " m";
            if (--blows > 0) click(button);
        }
        press(Key::SHIFT, false);
        EXPECT_EQ(blows, 0);
    };
    // Rows of one step take turns at random, up to three of them, so several rounds are needed to
    // see them all.
    for (const float far : {1.0f, 1.3f, 1.6f})
        for (int round = 0; round < 4; ++round) fight(Mouse::LEFT, 4, far), fight(Mouse::RIGHT, 4, far);
    // No light blow reaches 4 m, so he must leap. Twice from each distance, as there are two leaps
    // to draw from.
    for (const float far : {4.0f, 5.0f, 6.0f}) fight(Mouse::LEFT, 1, far), fight(Mouse::LEFT, 1, far);
    fight(Mouse::LEFT, 1, 1.6f, true);
    // LIGHT has 9 clips and HEAVY 4. With 13 between them, 14 can't be reached without a leap or
    // the blow out of a run.
    EXPECT_GE(seen.size(), 14) << "nearly all blows there are";
}

// A bat strikes with its outer half.
TEST_F(CombatTest, BatsAndBladesTouch) {
    for (const char* const weapon : {"bat", "katana", "machete"})
        for (const float far : {1.0f, 1.3f, 1.6f}) {
            me().owned["katana"] = me().owned["machete"] = true;
            me().select_weapon(int(std::find(Player::weapon_list.begin(), Player::weapon_list.end(), weapon) - Player::weapon_list.begin()));
            face_off(far);
            play(1.2f);
            for (int swing = 0; swing < 4; ++swing) {
                const size_t before = foe->blows.size();
                click(Mouse::LEFT);
                // Waits for the hit itself, not for a set time, since the gap means something only
                // in the frame of contact.
                for (int tick = 0; tick < 90 && foe->blows.size() == before; ++tick) stage->frame();
                ASSERT_GT(foe->blows.size(), before) << weapon << " " << swing;
                const Node& item = *me().hum->pose->held.get();
                Box box;
                for (const Visual* part : item.all<Visual>()) if (part->mesh) box = joined(box, part->mesh->box());
                const Transform at = item.world_place();
                // The far end along the item's own z. The sweep starts at 0.4 of that length, so a
                // hit near the grip shows as too wide a gap.
                const float tip = box.low.z + box.size.z;
                const float gap = foe->hum->sweep_hit(at * Vec3{0, 0, tip * 0.4f}, at * Vec3{0, 0, tip}, 9).d - 0.03f;
                EXPECT_NEAR(gap, -0.025f, 0.08f) << weapon << " from " << far << " m, " << me().hum->act_clip;
                while (me().fire_cd > 0) stage->frame();
            }
        }
    me().select_weapon(0);
}

TEST_F(CombatTest, PressesMakeChains) {
    struct { const char* when; const char* keys; float pause; const char* kinds; } const CASES[] = {     // pause: s before the last press
        {"four light ones end in a finisher", "LLLL", 0, "light light heavy finisher "},
        {"the fifth begins anew", "LLLLL", 0, "light light heavy finisher light "},
        {"after a rest, too", "LLL", 1.2f, "light light light "},
        {"heavy: elbow, uppercut, kick, flip", "HHHH", 0, "heavy launch finisher finisher "},
        {"another chain begins at its first blow", "LLH", 0, "light light heavy "},
    };
    // Every press but the last waits until the blow before it has landed. The pause comes on top
    // of that: after 1.2 s the third light press gives "light" again, where a prompt one would
    // give "heavy".
    for (const auto& c : CASES) {
        face_off(1.2f);
        const std::string keys = c.keys;
        for (size_t i = 0; i < keys.size(); ++i) {
            if (i + 1 == keys.size()) play(c.pause);
            click(keys[i] == 'L' ? Mouse::LEFT : Mouse::RIGHT);
            stage->frame();
            if (i == 0) {
                EXPECT_TRUE(me().combat->cur) << "one tick after the click";
            }
            // Press i is done once i + 1 blows are on the list.
            for (int tick = 0; tick < 90 && foe->blows.size() <= i; ++tick) stage->frame();
        }
        std::string kinds;
        for (const std::string& kind : foe->blows) kinds += kind + " ";
        EXPECT_EQ(kinds, c.kinds) << c.when;
    }
}

TEST_F(CombatTest, NothingHurtsHimInADodge) {
    // `safe` repeats the `inv` of the dodge expected: keys ahead must give the roll with 0.75, no
    // keys the step back with 0.9. Positive x is to his left.
    struct { const char* how; Vec2 keys; float way_x, way_z, safe; } const CASES[] = {    // m he ends to the left and ahead; s
        {"auto", {1, 0}, 1.7f, 0, 0.45f}, {"auto", {-1, 0}, -1.7f, 0, 0.45f}, {"auto", {0, 0}, 0, -1.7f, 0.9f},
        {"auto", {0, 1}, 0, 3, 0.75f},    {"dive", {0, 1}, 0, 3, 1.1f},       {"backflip", {0, 0}, 0, -1.1f, 1},
    };
    for (const auto& c : CASES) {
        me().combat->stop();
        face_off(30);
        const Vec3 from = me().position;
        // The keys are held only while the dodge is chosen. Left on, they would walk him farther
        // once it ends and spoil the distance.
        me().force_inp = c.keys;
        me().combat->dodge_start(c.how);
        me().force_inp = {};
        // Without armour the whole 20 comes off his health.
        me().health = 100, me().armor = 0;
        const auto later = [&](float dodge_t) { while (me().combat->dodge && me().combat->dodge_t < dodge_t) stage->frame(); };      // time slows down
        // A step to the side is tried at 0.40 s and at 0.50 s. It lasts 1.00 / 1.25 = 0.8 s, so
        // the second hit still falls within the dodge and proves that protection ends before the
        // movement does.
        later(c.safe - 0.05f);
        me().damage(20);
        EXPECT_EQ(me().health, 100) << c.how;
        later(c.safe + 0.05f);
        me().damage(20);
        EXPECT_EQ(me().health, 80) << c.how;
        // None lasts 9 s, so this waits for the end of the dodge.
        later(9);
        EXPECT_NEAR(me().position.x - from.x, c.way_x, 0.6f) << c.how;
        EXPECT_NEAR(me().position.z - from.z, c.way_z, 0.7f) << c.how;
    }
}

TEST_F(CombatTest, AWallKeepsHimOutWhileHeStrikes) {
    // Generic, because the two tables differ in length and so in type.
    const auto blows = [&](const auto& moves) {
        for (const CombatMove& move : moves) {
            me().combat->stop();
            put({-496, 0.2f, 183.5f}, PI);
            play(0.6f);
            me().combat->strike(move.clip);
            float deepest = 0;
            // 45 frames of 1/30 s make 1.5 s; the longest blow here, the flip kick, needs (1.95 -
            // 0.35) / 1.30 = 1.23 s.
            for (int tick = 0; tick < 45; ++tick) {
                stage->frame(1 / 30.0f);
                for (const char* part : {"Hips", "Spine2", "Head", "HeadTop_End"}) {
                    // The ray runs level from his middle line out to the bone. If it meets the
                    // wall on the way, the rest of it is how deep the bone is in.
                    const Vec3 at = me().hum->bone_pos(part), from{me().position.x, at.y, me().position.z};
                    if (const Hit wall = physics::ray(from, at, C::L_WORLD)) deepest = std::max(deepest, length(at - wall.point));
                }
            }
            EXPECT_LT(deepest, 0.02f) << move.clip;
        }
    };
    blows(LIGHT), blows(HEAVY);
}

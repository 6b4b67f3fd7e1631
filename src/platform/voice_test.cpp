/*
 * Checks when voices end, halt, loop and start again, by counting calls of on_end while the stage
 * runs frames. The fixture gives each test a voice with a sound of one second, so 60 frames at
 * normal speed bring it to its end. The last test needs no stage and checks only the fall of the
 * level with distance.
 */
#include "platform/voice.h"
#include "platform/scene.h"
#include "platform/stage.h"

#include <gtest/gtest.h>

namespace {

class VoiceTest : public testing::Test {
protected:
    VoiceTest() {
        // OpenAL Soft then plays into nothing, so no sound card is needed; it has to be set before
        // the device is opened.
        setenv("ALSOFT_DRIVERS", "null", 1);
        voice = stage.top()->add<Voice>("voice");
        voice->sound = std::make_shared<Sound>(std::vector<int16_t>(24000, 1000), 24000);    // one second
        voice->on_end = [this] { ++ends; };
        stage.frame();
    }
    // The speed is shared by the whole program and would otherwise leak into the next test.
    ~VoiceTest() override { sound::speed = 1; }

    // Frames of 1/60 s until it ends.
    int frames_to_the_end() {
        int frames = 0;
        for (; ends == 0 && frames < 1000; ++frames) stage.frame();
        return frames;
    }

    Stage stage;
    Voice* voice;
    int ends = 0;
};

}  // namespace

TEST_F(VoiceTest, EndsInTimeAtAnySpeed) {
    // Frames are 60 * (1 - from) / (speed * pitch): slow motion gives 60 / 0.55, about 109. The
    // first frame after play() passes no time, which the tolerance of 2 covers.
    struct { const char* when; float speed, pitch, from; int frames; } const CASES[] = {
        {"as recorded", 1, 1, 0, 60}, {"slow motion", 0.55f, 1, 0, 109}, {"high", 1, 2, 0, 30}, {"from the middle", 1, 1, 0.5f, 30},
    };
    for (const auto& c : CASES) {
        ends = 0;
        sound::speed = c.speed;
        voice->pitch = c.pitch;
        voice->play(c.from);
        EXPECT_NEAR(frames_to_the_end(), c.frames, 2) << c.when;
        EXPECT_FALSE(voice->playing()) << c.when;
    }
}

TEST_F(VoiceTest, OnlyTheWorldHaltsInAPause) {
    scene::paused = true;
    voice->play();
    stage.frame(1 / 60.0f, 90);
    EXPECT_EQ(ends, 0);
    voice->bus = "music";
    // The full 60 frames are still to come, so the 90 paused ones did not move the voice on.
    EXPECT_NEAR(frames_to_the_end(), 60, 2);
    scene::paused = false;
}

TEST_F(VoiceTest, StoppedLoopingAndRetiredVoicesNeverEnd) {
    voice->loops = true;
    voice->play();
    // 2.5 s, so the loop passes the end of its sound twice.
    stage.frame(1 / 60.0f, 150);
    EXPECT_TRUE(voice->playing());
    voice->stop();
    voice->loops = false;
    voice->play();
    stage.frame(1 / 60.0f, 10);
    voice->retire();
    stage.frame(1 / 60.0f, 90);
    EXPECT_EQ(ends, 0);
}

TEST_F(VoiceTest, MayRetireItselfOrPlayAgainAtItsEnd) {
    int left = 3;
    // Plays three times in all: left goes to 2 and 1 with a new start, then to 0 with retiring.
    // The choir calls a copy of on_end, which outlasts whatever happens to the voice meanwhile.
    voice->on_end = [&] { --left > 0 ? voice->play() : voice->retire(); };
    voice->play();
    stage.frame(1 / 60.0f, 200);
    EXPECT_EQ(left, 0);
    EXPECT_FALSE(stage.top()->child("voice"));
}

TEST_F(VoiceTest, HundredsAtOnce) {
    for (int i = 0; i < 300; ++i) {
        auto* one = stage.top()->add<Voice>();
        one->sound = voice->sound;
        // With the default reach of 3 m, voices from 180 m on are silent and get no place at the
        // speaker.
        one->position = {float(i), 0, 0};
        one->on_end = [this] { ++ends; };
        one->play();
    }
    stage.frame(1 / 60.0f, 70);
    EXPECT_EQ(ends, 300) << "those that nobody hears end too";
}

TEST(Voice, LevelOverDistance) {
    // Beyond the reach the level is reach / distance, so 3 / 6 gives 0.5; fading starts at 90 m
    // and ends at 180 m. A reach of 0 means full level everywhere.
    struct { float distance, reach, level; } const CASES[] = {
        {0, 3, 1}, {3, 3, 1}, {6, 3, 0.5f}, {30, 3, 0.1f}, {180, 3, 0}, {500, 3, 0}, {500, 0, 1},
    };
    for (const auto& c : CASES) EXPECT_NEAR(Voice::level(c.distance, c.reach), c.level, 0.001f) << c.distance;
}

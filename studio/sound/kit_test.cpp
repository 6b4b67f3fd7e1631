/*
 * Checks the limiter, the seam measure and the round trip through an Ogg file on signals computed
 * on the spot, with a fixed seed for the noise.
 */
#include "studio/sound/measure.h"
#include "studio/sound/ogg.h"

#include <gtest/gtest.h>

using namespace synth;

namespace {

TEST(SoundKit, NothingPassesTheLimit) {
    Random rnd(1);
    Stereo bang{Wave(9000), Wave(9000)};                       // loud from the first sample to the last
    // The right side is silent at first and then the louder one, so the gain has to follow
    // whichever channel peaks.
    for (size_t i = 0; i < bang.l.size(); ++i) bang.l[i] = 3 * rnd.noise(), bang.r[i] = i < 4000 ? 0 : 5 * rnd.noise();
    limit(bang, 0.7f);
    EXPECT_LE(std::max(peak(bang.l), peak(bang.r)), 0.701f);
    EXPECT_GT(loudest(bang, 0.05f), -12);                      // pressed, not silenced
}

TEST(SoundKit, ASeamIsFoundWhereALoopDoesNotClose) {
    const int n = 44100;
    const auto tone = [&](float turns) {
        Wave w(n);
        for (int i = 0; i < n; ++i) w[size_t(i)] = 0.5f * std::sin(TAU * turns * float(i) / float(n));
        return w;
    };
    EXPECT_LT(seam(tone(200)).jump, 2);
    // After 200.3 turns the wave stops near 0.48 but starts again at 0.
    EXPECT_GT(seam(tone(200.3f)).jump, 2);
}

TEST(SoundKit, AFileHoldsWhatWasWritten) {
    Stereo sound{Wave(22050), {}};
    for (size_t i = 0; i < sound.l.size(); ++i) sound.l[i] = 0.5f * std::sin(TAU * 440 * float(i) * DT);
    const std::string bytes = as_ogg(sound, 0.5f);
    EXPECT_EQ(bytes, as_ogg(sound, 0.5f));
    const Stereo back = from_ogg(bytes);
    ASSERT_EQ(back.l.size(), sound.l.size());
    EXPECT_TRUE(back.r.empty());
    // The coding is lossy, so loudness is compared and not single samples.
    EXPECT_NEAR(loudness(back), loudness(sound), 0.1f);
    EXPECT_TRUE(from_ogg("no sound").l.empty());
}

}  // namespace

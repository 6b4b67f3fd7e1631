/*
 * Tests the reading of sounds on files that libvorbis encodes on the spot. The tone in them grows
 * evenly, so its loudness tells the place in the sound. The tests share one path, and each writes
 * its file there, whole, garbled or cut, before read_sound gets it.
 */
#include "platform/files.h"
#include "platform/sound_file.h"

#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <vorbis/vorbisenc.h>

namespace {

constexpr int RATE = 22050;
const std::string PATH = std::filesystem::temp_directory_path() / "tolvgame-sound-test/tone.ogg";

// A tone on the left that gets steadily louder, and silence on the right.
std::string made_ogg(int seconds) {
    vorbis_info info;
    vorbis_info_init(&info);
    vorbis_encode_init_vbr(&info, 2, RATE, 0.3f);
    vorbis_dsp_state dsp;
    vorbis_block block;
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    vorbis_analysis_init(&dsp, &info);
    vorbis_block_init(&dsp, &block);
    ogg_stream_state stream;
    ogg_stream_init(&stream, 1);
    std::string file;
    ogg_page page;
    const auto put_page = [&] {
        file.append(reinterpret_cast<char*>(page.header), size_t(page.header_len)).append(reinterpret_cast<char*>(page.body), size_t(page.body_len));
    };
    ogg_packet head[3], packet;
    vorbis_analysis_headerout(&dsp, &comment, &head[0], &head[1], &head[2]);
    // The head is flushed onto pages of its own, since Ogg Vorbis wants sound to begin on a new
    // one.
    for (ogg_packet& one : head) ogg_stream_packetin(&stream, &one);
    while (ogg_stream_flush(&stream, &page)) put_page();
    for (int at = 0, count = 1; count > 0; at += count) {                 // the last call, with none, ends the stream
        // 2 s are 44100 samples: ten rounds of 4096, one of 3140, and one of 0.
        count = std::min(4096, seconds * RATE - at);
        float** const to = vorbis_analysis_buffer(&dsp, 4096);
        for (int i = 0; i < count; ++i) {
            to[0][i] = std::sin(float(at + i) * 0.1f) * float(at + i) / float(seconds * RATE);
            to[1][i] = 0;
        }
        vorbis_analysis_wrote(&dsp, count);
        // Each block becomes packets, and these wait in the stream until they fill a page.
        while (vorbis_analysis_blockout(&dsp, &block) == 1) {
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            while (vorbis_bitrate_flushpacket(&dsp, &packet)) ogg_stream_packetin(&stream, &packet);
            while (ogg_stream_pageout(&stream, &page)) put_page();
        }
    }
    while (ogg_stream_flush(&stream, &page)) put_page();
    // Taken down in reverse: the block leans on dsp, and dsp on info, which must go last.
    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&dsp);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
    return file;
}

float loudest(const std::vector<int16_t>& samples, size_t channel) {
    int most = 0;
    // Left and right take turns, hence steps of 2 from the channel's own first value.
    for (size_t i = channel; i < samples.size(); i += 2) most = std::max(most, std::abs(int(samples[i])));
    return float(most) / 32768;
}

}  // namespace

TEST(SoundFile, ShortOrLong) {
    // One on either side of the 10 s above which read_sound leaves a sound packed.
    for (const int seconds : {2, 14}) {
        files::write(PATH, made_ogg(seconds));
        const auto sound = read_sound(PATH);
        ASSERT_TRUE(sound);
        EXPECT_NEAR(sound->length(), seconds, 0.01f);
    }
    // The last one is long, so it is unpacked as it plays.
    const auto sound = read_sound(PATH);
    OggStream stream(*sound, 7);
    const auto middle = stream.next(RATE);
    // The second from 7 to 8 is loudest at its end, where the tone has reached 8/14 of its full
    // strength.
    EXPECT_NEAR(loudest(middle, 0), 8 / 14.0f, 0.05f);
    EXPECT_LT(loudest(middle, 1), 0.05f);
    size_t rest = 0;
    for (auto more = stream.next(5000); !more.empty(); more = stream.next(5000)) rest += more.size() / 2;
    // 14 s less the 8 that are behind us.
    EXPECT_NEAR(float(rest) / RATE, 6, 0.01f);
    stream.rewind();
    EXPECT_LT(loudest(stream.next(RATE / 10), 0), 0.05f) << "quiet again, from the start";
}

// The decoder alone would believe them, and ask for memory without end.
TEST(SoundFile, GarbledHeadsAreRefused) {
    const std::string whole = made_ogg(1);
    // These bytes all belong to the head. good_part stops at the page that was hit, before three
    // packets are complete.
    for (size_t at = 0; at < 200; ++at) {
        std::string garbled = whole;
        garbled[at] = char(~garbled[at]);
        files::write(PATH, garbled);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(read_sound(PATH)) << at;
        testing::internal::GetCapturedStderr();
    }
}

TEST(SoundFile, WhatIsLeftOfACutOffOneIsHeard) {
    const std::string whole = made_ogg(5);
    files::write(PATH, whole.substr(0, whole.size() / 2));
    testing::internal::CaptureStderr();
    const auto sound = read_sound(PATH);
    // The whole output is compared, so a second warning would fail here too.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Sound " + PATH + " is cut off\n");
    ASSERT_TRUE(sound);
    // The bit rate varies, so half the bytes needn't be half the time.
    EXPECT_GT(sound->length(), 0.5f);
    EXPECT_LT(sound->length(), 4);
}

/*
 * Packs a sound into an Ogg Vorbis stream held in a string, and reads the sound or its text note
 * back out. Encoding pushes samples through the library in slices and appends each finished page
 * to the string. Both readers open such a string through one callback, which keeps its place
 * between calls.
 */
#include "studio/sound/ogg.h"

#include <cstring>
#include <vorbis/vorbisenc.h>
#include <vorbis/vorbisfile.h>

namespace synth {

static const char* const NOTES = "DESCRIPTION";

std::string as_ogg(const Stereo& sound, float quality, const std::string& notes) {
    const int channels = sound.r.empty() ? 1 : 2;
    vorbis_info info;
    vorbis_info_init(&info);
    vorbis_encode_init_vbr(&info, channels, RATE, quality);
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    if (!notes.empty()) vorbis_comment_add_tag(&comment, NOTES, notes.c_str());
    vorbis_dsp_state dsp;
    vorbis_block block;
    vorbis_analysis_init(&dsp, &info);
    vorbis_block_init(&dsp, &block);

    std::string bytes;
    const auto put = [&](const ogg_page& page) {
        bytes.append(reinterpret_cast<const char*>(page.header), size_t(page.header_len));
        bytes.append(reinterpret_cast<const char*>(page.body), size_t(page.body_len));
    };
    ogg_stream_state stream;
    ogg_stream_init(&stream, 1);                      // a fixed serial number keeps the bytes the same
    ogg_packet head[3], packet;
    ogg_page page;
    vorbis_analysis_headerout(&dsp, &comment, &head[0], &head[1], &head[2]);
    // The flush closes the page after the three headers, so that audio starts on a fresh one, as
    // the format demands.
    for (ogg_packet& p : head) ogg_stream_packetin(&stream, &p);
    while (ogg_stream_flush(&stream, &page)) put(page);

    const int length = int(sound.l.size());
    // 5000 samples go in as 4096, 904 and 0. An empty sound goes straight to the 0.
    for (int at = 0; at <= length;) {
        const int count = std::min(4096, length - at);    // the last call, with none, ends the stream
        if (count > 0) {
            float** const to = vorbis_analysis_buffer(&dsp, count);
            std::copy_n(&sound.l[size_t(at)], count, to[0]);
            if (channels == 2) std::copy_n(&sound.r[size_t(at)], count, to[1]);
        }
        vorbis_analysis_wrote(&dsp, count);
        // One slice may complete no block or several, so whatever is ready is drained before the
        // next slice goes in.
        while (vorbis_analysis_blockout(&dsp, &block) == 1) {
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            while (vorbis_bitrate_flushpacket(&dsp, &packet)) {
                ogg_stream_packetin(&stream, &packet);
                while (ogg_stream_pageout(&stream, &page)) put(page);
            }
        }
        if (count == 0) break;
        at += count;
    }
    while (ogg_stream_flush(&stream, &page)) put(page);
    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&dsp);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
    return bytes;
}

namespace {

// Borrows the string, which must outlive the decoder that reads through it.
struct Reading { const std::string& bytes; size_t at; };

// Answers in whole items, as fread does, and with 0 at the end of the string.
size_t read(void* to, size_t size, size_t count, void* from) {
    Reading& reading = *static_cast<Reading*>(from);
    const size_t part = std::min(size * count, reading.bytes.size() - reading.at);
    std::memcpy(to, reading.bytes.data() + reading.at, part);
    reading.at += part;
    return size ? part / size : 0;
}

}  // namespace

Stereo from_ogg(const std::string& bytes) {
    Reading reading{bytes, 0};
    OggVorbis_File file;
    // Without a seek callback the decoder takes the stream front to back.
    if (ov_open_callbacks(&reading, &file, nullptr, 0, {read, nullptr, nullptr, nullptr})) return {};
    const int channels = ov_info(&file, -1)->channels;
    Stereo sound;
    float** pcm;
    int part;
    // The decoder owns pcm and reuses it, hence the copy on each round. An error ends the loop
    // just as the end does, and what came before is kept.
    for (long n; (n = ov_read_float(&file, &pcm, 4096, &part)) > 0;) {
        sound.l.insert(sound.l.end(), pcm[0], pcm[0] + n);
        if (channels > 1) sound.r.insert(sound.r.end(), pcm[1], pcm[1] + n);
    }
    ov_clear(&file);
    return sound;
}

std::string notes_in(const std::string& bytes) {
    Reading reading{bytes, 0};
    OggVorbis_File file;
    if (ov_open_callbacks(&reading, &file, nullptr, 0, {read, nullptr, nullptr, nullptr})) return "";
    // The text belongs to file, so it is copied before ov_clear.
    const char* const notes = vorbis_comment_query(ov_comment(&file, -1), NOTES, 0);
    const std::string text = notes ? notes : "";
    ov_clear(&file);
    return text;
}

}  // namespace synth

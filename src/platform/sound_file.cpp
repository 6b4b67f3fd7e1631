/*
 * Reads Ogg Vorbis into sounds, and unpacks long ones while they play. read_sound lets libogg
 * check the pages first, and stb_vorbis sees only what good_part leaves. Short sounds become
 * samples at once; long ones keep their packed bytes, from which an OggStream decodes, so the
 * Sound must outlive its stream.
 */
#include "platform/sound_file.h"
#include "platform/files.h"
#include "platform/print.h"

#define STB_VORBIS_HEADER_ONLY
#include <ogg/ogg.h>
#include <stb/stb_vorbis.h>

namespace {

constexpr float LONG = 10;      // s: what is longer stays packed

stb_vorbis* open(const std::string& ogg) {
    return stb_vorbis_open_memory(reinterpret_cast<const unsigned char*>(ogg.data()), int(ogg.size()), nullptr, nullptr);
}

}  // namespace

Sound::Sound(std::vector<int16_t> samples, int rate, int channels)
    : _samples(std::move(samples)), _rate(rate), _channels(channels), _length(float(_samples.size()) / float(rate * channels)) {}

namespace {
// Pages carry checksums, and the last one says that it is the last. The decoder trusts whatever it is given: it gets
// nothing from a garbled page on, and no cut-off head.
size_t good_part(std::string_view bytes, bool& whole) {
    constexpr int HEAD = 3;                      // packets before those that sound
    ogg_sync_state pages;
    ogg_sync_init(&pages);
    bytes.copy(ogg_sync_buffer(&pages, long(bytes.size())), bytes.size());
    ogg_sync_wrote(&pages, long(bytes.size()));
    size_t good = 0;
    int packets = 0;
    long size;
    whole = false;
    // pageseek gives the size of a good page, 0 when it needs more bytes, and less than 0 where it
    // had to skip some. Both of the latter end the loop.
    for (ogg_page page; (size = ogg_sync_pageseek(&pages, &page)) > 0; good += size_t(size)) {
        packets += ogg_page_packets(&page);
        whole = ogg_page_eos(&page);
    }
    ogg_sync_clear(&pages);
    const bool cut_off = size == 0;
    // Once the head is complete, a last page that breaks off may go along. If the break comes
    // earlier, only whole pages do, and the decoder refuses them.
    return cut_off && packets >= HEAD ? bytes.size() : good;
}
}  // namespace

bool ogg_is_whole(std::string_view bytes) {
    bool whole;
    good_part(bytes, whole);
    return whole;
}

std::shared_ptr<Sound> read_sound(const std::string& path) {
    auto bytes = files::read(path);
    if (!bytes) return warn("Sound %s is missing", path.c_str()), nullptr;
    bool whole;
    bytes->resize(good_part(*bytes, whole));
    stb_vorbis* const file = open(*bytes);
    if (!file) return warn("Sound %s is no Ogg Vorbis", path.c_str()), nullptr;
    if (!whole) warn("Sound %s is cut off", path.c_str());

    const int rate = int(stb_vorbis_get_info(file).sample_rate), channels = stb_vorbis_get_info(file).channels == 1 ? 1 : 2;
    const float length = stb_vorbis_stream_length_in_seconds(file);
    // From ten hours on the stated length isn't relied on: the samples are unpacked and counted.
    const bool stays_packed = length > LONG && length < 36000;
    std::vector<int16_t> samples;
    // A second at a time, cut back to what came: 2.5 s take three rounds, and a fourth that reads
    // nothing ends it.
    for (size_t size = 0; !stays_packed; size = samples.size()) {
        samples.resize(size + size_t(rate * channels));
        const int read = stb_vorbis_get_samples_short_interleaved(file, channels, &samples[size], rate * channels);
        samples.resize(size + size_t(read * channels));
        if (read == 0) break;
    }
    stb_vorbis_close(file);
    samples.shrink_to_fit();

    auto sound = std::make_shared<Sound>(std::move(samples), rate, channels);
    // Without samples the constructor arrived at a length of 0, so the decoder's takes its place.
    if (stays_packed) sound->_length = length, sound->_ogg = std::move(*bytes);
    if (sound->length() > 0) return sound;
    warn("Sound %s holds nothing to hear", path.c_str());
    return nullptr;
}

OggStream::OggStream(const Sound& sound, float from) : _file(open(sound._ogg)), _channels(sound._channels) {
    if (from > 0) stb_vorbis_seek(_file, unsigned(from * float(sound._rate)));
}

OggStream::~OggStream() { stb_vorbis_close(_file); }

std::vector<int16_t> OggStream::next(int samples) {
    std::vector<int16_t> out(size_t(samples) * size_t(_channels));
    // The decoder is told the room in values, but answers in samples of each channel.
    const int read = stb_vorbis_get_samples_short_interleaved(_file, _channels, out.data(), int(out.size()));
    out.resize(size_t(read) * size_t(_channels));
    return out;
}

void OggStream::rewind() { stb_vorbis_seek_start(_file); }

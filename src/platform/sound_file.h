#pragma once
#include "platform/voice.h"

// Ogg Vorbis. Null, and one warning that names the file, when there is nothing to hear. Any thread may read.
std::shared_ptr<Sound> read_sound(const std::string& path);

bool ogg_is_whole(std::string_view bytes);    // nothing was cut off its end, and nothing garbled

// Unpacks a long sound piece by piece.
class OggStream {
public:
    explicit OggStream(const Sound& sound, float from);
    ~OggStream();
    OggStream(const OggStream&) = delete;
    OggStream& operator=(const OggStream&) = delete;

    // Up to so many samples of each channel; fewer at the end.
    std::vector<int16_t> next(int samples);
    void rewind();

private:
    struct stb_vorbis* _file;
    int _channels;
};

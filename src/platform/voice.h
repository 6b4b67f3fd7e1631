#pragma once
#include "platform/node.h"

#include <cstdint>

// A recording, shared by all who play it. What is long stays packed and is unpacked as it sounds.
class Sound {
public:
    Sound(std::vector<int16_t> samples, int rate, int channels = 1);     // two channels: left and right in turn
    ~Sound();
    Sound(const Sound&) = delete;
    Sound& operator=(const Sound&) = delete;
    float length() const { return _length; }                             // s

private:
    friend class OggStream;
    friend class Speaker;
    friend std::shared_ptr<Sound> read_sound(const std::string& path);

    std::vector<int16_t> _samples;
    int _rate, _channels;
    float _length;
    std::string _ogg;                            // instead of samples
    unsigned _buffer = 0;                        // the sound card's copy
};

// Heard from where the node is. Its time runs whether or not anything comes out of the loudspeaker.
class Voice : public Node {
public:
    std::shared_ptr<Sound> sound;
    float db = 0, pitch = 1;
    float reach = 3;                             // m at full level, silent beyond 60 times that; 0: everywhere alike
    bool loops = false;
    std::string bus = "world";                   // world, interface, music; the world's voices halt in a pause
    std::function<void()> on_end;                // of what does not loop, and was not stopped

    void play(float from = 0);                   // s; anew when it plays already. Outside the scene it waits until it enters
    void stop();
    bool playing() const { return _playing; }

    static float level(float distance, float reach);                     // 0 to 1

protected:
    void _enlist() override, _delist() override;

private:
    friend struct Choir;
    bool _playing = false, _fresh = false;
    float _at = 0;                               // s into the sound
    int _place = -1;                             // at which it sounds; -1: unheard
    float _loudness = 0;
};

namespace sound {
    extern float speed;                          // of all playback; bends every pitch
    void bus(std::string_view name, float db, float reverb = 0);         // reverb: 0 to 1
}

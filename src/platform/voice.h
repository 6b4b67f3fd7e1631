#pragma once
#include "platform/node.h"

#include <cstdint>

// Sounds, heard from where their node is.
class Sound { public: Sound(std::vector<int16_t> samples, int rate, int channels = 1); float length() const; };
class Voice : public Node {                      // heard from where the node is
public:
    std::shared_ptr<Sound> sound;
    float db = 0, pitch = 1, reach = 3;          // m at full level, silent beyond 60 times that; 0: everywhere alike
    bool loops = false;
    std::string bus = "world";                   // world, interface, music
    std::function<void()> on_end;
    void play(float from = 0), stop();  bool playing() const;
};
namespace sound { extern float speed; void bus(std::string_view name, float db, float reverb = 0); }     // speed: of all playback

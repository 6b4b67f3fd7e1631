#pragma once
#include "studio/sound/kit.h"

// Ogg Vorbis. The same sound gives the same bytes on every run.
namespace synth {

std::string as_ogg(const Stereo& sound, float quality, const std::string& notes = "");        // quality 0 to 1; r empty: mono
std::string notes_in(const std::string& bytes);             // what was written beside the sound
Stereo from_ogg(const std::string& bytes);                  // what the player will hear; empty when it cannot be read

}  // namespace synth

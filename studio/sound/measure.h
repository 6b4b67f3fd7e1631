#pragma once
#include "studio/sound/kit.h"

// What can be known of a sound without ears. All levels in dB below full scale.
namespace synth {

struct Measures {
    float seconds, peak, true_peak, rms, crest;       // crest: peak over rms, dB
    float lufs;                                       // integrated loudness (BS.1770), for loops and music
    float punch;                                      // loudest 100 ms, weighted like lufs, for one-shots
    float attack_ms;                                  // from 10 % to 70 % of the highest level (1 ms steps)
    float t20_ms;                                     // from the highest level until 20 dB below it for good
    float t40_ms;
    float centre_hz[4];                               // spectral centroid at 0-20, 20-80, 80-250, 250-1000 ms
    float low, mid, high;                             // share of energy below 250 Hz, to 2.5 kHz, above; per cent
    float width;                                      // correlation of left and right, 1 is mono
    int clipped;                                      // runs of three or more samples at full scale
    float dc;
};
Measures measure(const Stereo& s);                    // r empty: mono

float loudness(const Stereo& s);                      // integrated, LUFS
float loudest(const Stereo& s, float window_s);       // LUFS of the loudest window
std::vector<float> loudness_curve(const Stereo& s, float step_s);

// How much the loop point stands out: the jump and the change of spectrum there, each as a multiple of the 99th
// percentile of the same figure elsewhere in the loop. Below 1 nothing marks the seam.
struct Seam { float jump, spectrum; };
Seam seam(const Wave& w);

std::vector<float> spectrum(const Wave& w, size_t at, int size);    // magnitudes, Hann window, size a power of 2

}  // namespace synth

#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The synthesis kit: everything that makes or shapes a wave. No sound of the game is in here.
namespace synth {

constexpr int RATE = 44100;             // samples per second of every file
constexpr float DT = 1.0f / RATE;       // s
constexpr float PI = 3.14159265f, TAU = 2.0f * PI;

using Wave = std::vector<float>;        // one channel, full scale is -1 to 1
struct Stereo { Wave l, r; };

inline int samples(float seconds) { return std::max(0, int(seconds * RATE + 0.5f)); }
inline float gain(float db) { return std::pow(10.0f, db / 20.0f); }
inline float note_hz(float key) { return 440.0f * std::exp2((key - 69.0f) / 12.0f); }    // 69 is the A of 440 Hz
inline float fade60(float t, float t60) { return std::exp(-6.9078f * t / t60); }         // -60 dB after t60
inline float mix(float a, float b, float k) { return a + (b - a) * k; }
inline float glide(float from, float to, float k) { return from * std::pow(to / from, k); }    // even steps to the ear

// Every recipe gets its own, seeded by the sound's name and variant, so that a change to one sound moves no other.
class Random {
public:
    explicit Random(uint64_t seed) : _s(seed * 0x9E3779B97F4A7C15ull + 0x1234567ull) { next(); next(); }
    uint32_t next() {
        _s ^= _s << 13; _s ^= _s >> 7; _s ^= _s << 17;
        return uint32_t((_s * 0x2545F4914F6CDD1Dull) >> 32);
    }
    float unit() { return float(next() >> 8) * (1.0f / 16777216.0f); }                   // 0 to 1
    float noise() { return unit() * 2.0f - 1.0f; }
    float range(float lo, float hi) { return lo + (hi - lo) * unit(); }
    float about(float x, float part) { return x * (1.0f + part * noise()); }             // x, give or take a part of it
    float gauss() { return (unit() + unit() + unit() + unit() - 2.0f) * 1.732f; }
    int below(int n) { return int(next() % uint32_t(n)); }
    bool chance(float p) { return unit() < p; }
    template <class T> const T& pick(const std::vector<T>& v) { return v[below(int(v.size()))]; }
private:
    uint64_t _s;
};

inline uint64_t seed_of(std::string_view name, int variant = 0) {
    uint64_t h = 1469598103934665603ull;
    for (char c : name) h = (h ^ uint8_t(c)) * 1099511628211ull;
    return h + uint64_t(variant) * 7919;
}

// State-variable filter: low, band and high pass at once, stable while it is being tuned.
struct Svf {
    float low = 0, band = 0, high = 0;
    Svf() { tune(1000.0f); }
    explicit Svf(float hz, float q = 0.7071f) { tune(hz, q); }
    void tune(float hz, float q = 0.7071f) {
        _g = std::tan(PI * std::clamp(hz, 0.05f, 0.47f * RATE) / RATE);
        _k = 1.0f / q;
        _a = 1.0f / (1.0f + _g * (_g + _k));
    }
    void step(float x) {
        const float v3 = x - _s2, v1 = _a * _s1 + _g * _a * v3, v2 = _s2 + _g * _a * _s1 + _g * _g * _a * v3;
        _s1 = 2.0f * v1 - _s1; _s2 = 2.0f * v2 - _s2;
        low = v2; band = v1 * _k; high = x - _k * v1 - v2;      // band has a peak of 1 whatever the q
    }
    float lp(float x) { step(x); return low; }
    float bp(float x) { step(x); return band; }
    float hp(float x) { step(x); return high; }
private:
    float _g, _k, _a, _s1 = 0, _s2 = 0;
};

// Saw and pulse without the mirrored overtones of the naive ones (a small polynomial rounds each jump).
struct Osc {
    float phase = 0;                                    // 0 to 1
    float saw(float hz) { const float d = _go(hz), y = 2 * phase - 1 - _blep(phase, d); return y; }
    float pulse(float hz, float width = 0.5f) {
        const float d = _go(hz), p2 = phase + 1 - width < 1 ? phase + 1 - width : phase - width;
        return (phase < width ? 1.0f : -1.0f) + _blep(phase, d) - _blep(p2, d);
    }
    float sine(float hz, float bend = 0) { _go(hz); return std::sin(TAU * phase + bend); }
private:
    float _go(float hz) { const float d = hz * DT; phase += d; phase -= std::floor(phase); return d; }
    static float _blep(float t, float d) {
        if (t < d) { t /= d; return t + t - t * t - 1; }
        if (t > 1 - d) { t = (t - 1) / d; return t * t + t + t + 1; }
        return 0;
    }
};

// Attack, decay, sustain, release; at(t, held) is the level t seconds after the key went down for `held` seconds.
struct Envelope {
    float attack, decay, sustain, release;              // s, s, 0 to 1, s
    float at(float t, float held) const {
        if (t > held) return at(held, held) * std::exp(-5.0f * (t - held) / release);
        if (t < attack) return t / attack;
        return sustain + (1 - sustain) * std::exp(-4.0f * (t - attack) / decay);
    }
};

// ---- Building stones of one-shot sounds: each makes a wave with a peak of 1, which a recipe lays at a time with a
// level. So the levels in a recipe can be compared.

inline void lay(Wave& out, const Wave& in, float at, float level = 1.0f) {
    const size_t start = samples(at);
    if (out.size() < start + in.size()) out.resize(start + in.size());
    for (size_t i = 0; i < in.size(); i++) out[start + i] += level * in[i];
}

// Noise whose band falls while it dies away: gas, dust, water, cloth, air.
struct Burst {
    float attack, t60;                  // s
    float top_from, top_to;             // Hz: low pass at the start and at the end
    float bottom = 30.0f;               // Hz: high pass
    float q = 0.7071f;
};
Wave burst(Random& rnd, const Burst& b);

// A tone that falls while it dies away: the body of a blow, a drum, a blast.
struct Drop { float from, to, glide_s, t60, attack = 0.0006f; };
Wave drop(const Drop& d);

// Damped tones of a struck body.
struct Mode { float hz, t60, level; };
Wave ring(Random& rnd, const std::vector<Mode>& modes, float strike_s = 0.0004f);

// The pressure wave of a blast: a jump, a steep fall and a shallow trough.
Wave blast(float positive_s, float level = 1.0f);

// Far or behind a corner: air and edges take the treble.
void dull(Wave& w, float hz, float q = 0.7071f);
void thin(Wave& w, float hz, float q = 0.7071f);
void saturate(Wave& w, float drive);                    // softly limits; drive 1 is gentle, 8 is a wall
void fade_ends(Wave& w, float in_s, float out_s);
void trim_silence(Wave& w, float floor_db = -66.0f);    // cuts the end that nobody hears

// A loop without a seam: the maker runs twice over the same time and the second pass is kept, so every filter
// enters the loop in the state in which it leaves it. The maker must draw the same noise in both passes.
template <class Maker> Wave seamless(float seconds, Maker maker) {
    const int n = samples(seconds);
    Wave out(n);
    for (int pass = 0; pass < 2; pass++)
        for (int i = 0; i < n; i++) out[i] = maker(i, i * DT);
    return out;
}
Wave noise_loop(Random& rnd, int n);                    // white noise to read as a table
struct Delay {                                          // hands back what it was given `seconds` ago
    explicit Delay(float seconds) : _line(samples(seconds)) {}
    float step(float x) { std::swap(x, _line[_at]); _at = (_at + 1) % _line.size(); return x; }
private:
    Wave _line; size_t _at = 0;
};

// ---- Space

struct ReverbSettings {
    float t60 = 1.8f;                   // s
    float size = 1.0f;                  // 1: hall of 30 m; 0.3: room
    float damp_hz = 5000;               // treble dies faster above this
    float bottom_hz = 150;              // none below this
    float wait_s = 0.01f;
};
Stereo reverb(const Stereo& in, const ReverbSettings& s, float extra_s = 0.0f);   // wet only
Stereo chorus(const Stereo& in, float rate_hz, float depth_s, float wet);
Stereo echo(const Stereo& in, float step_s, float feedback, float top_hz);        // ping-pong, wet only

// An open street answers a bang with separate walls first and a haze of many walls after.
struct Street { float first_wall_s, t60, haze; int walls; float top_hz; };
Wave street_echo(Random& rnd, const Wave& dry, const Street& s);

// ---- Level
void limit(Stereo& s, float ceiling, float release_s = 0.08f);
void compress(Stereo& s, float threshold_db, float ratio, float attack_s, float release_s);
void scale(Wave& w, float k);
Wave unit(Wave w);                                      // scaled to a peak of 1
void add(Stereo& to, const Stereo& from, float level = 1.0f);
float peak(const Wave& w);

}  // namespace synth

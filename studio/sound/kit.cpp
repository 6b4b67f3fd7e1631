/*
 * Makes waves from noise, sines and formulas, reshapes them, and sets finished stereo sound into a
 * space and under a level. Makers and the echo effects return new waves, while shapers, limit and
 * compress change what they are given. Filters, delay lines and phases are locals that start
 * silent on each call, so a sound has to be passed whole and not in blocks. Only the random
 * generator carries over: the order and number of draws are part of the result.
 */
#include "studio/sound/kit.h"

#include <complex>
#include <deque>
#include <utility>

namespace synth {

// The low pass slides to top_to within the first 60 percent of t60 and stays there. It is retuned
// every 16 samples, since each tuning costs a tangent.
Wave burst(Random& rnd, const Burst& b) {
    Wave w(samples(b.attack + b.t60));
    Svf top(b.top_from, b.q), bottom(b.bottom);
    for (size_t i = 0; i < w.size(); i++) {
        const float t = i * DT;
        if (i % 16 == 0) top.tune(glide(b.top_from, b.top_to, std::min(1.0f, t / (0.6f * b.t60))), b.q);
        const float level = t < b.attack ? t / b.attack : fade60(t - b.attack, b.t60);
        w[i] = bottom.hp(top.lp(rnd.noise())) * level;
    }
    return unit(w);
}

// Adds up the phase step by step because the pitch moves; a sine of pitch times time would bend
// the tone wrongly. The fade counts from zero, not from the end of the attack as in burst.
Wave drop(const Drop& d) {
    Wave w(samples(d.attack + d.t60));
    float phase = 0;
    for (size_t i = 0; i < w.size(); i++) {
        const float t = i * DT;
        phase += TAU * DT * (d.to + (d.from - d.to) * std::exp(-t / d.glide_s));
        w[i] = std::sin(phase) * std::min(1.0f, t / d.attack) * fade60(t, d.t60);
    }
    return w;
}

Wave ring(Random& rnd, const std::vector<Mode>& modes, float strike_s) {
    float longest = 0;
    for (const Mode& m : modes) longest = std::max(longest, m.t60);
    Wave w(samples(longest));
    for (const Mode& m : modes) {
        // Close to half the sample rate a mode would fold back as a false tone, so those above
        // 19845 Hz stay out. They still count towards the length and draw no phase.
        if (m.hz > 0.45f * RATE) continue;
        const float phase = rnd.range(0, TAU), step = TAU * m.hz * DT;
        for (int i = 0, n = samples(m.t60); i < n; i++) {
            const float t = i * DT;
            w[i] += m.level * std::sin(phase + step * i) * fade60(t, m.t60) * (1 - std::exp(-t / strike_s));
        }
    }
    return unit(w);
}

// Starts at level, crosses zero after positive_s and is lowest at twice that, at about -0.135 of
// level. Push and pull cancel out over the whole curve, and by 12 times positive_s almost nothing
// is left.
Wave blast(float positive_s, float level) {
    Wave w(samples(positive_s * 12));
    for (size_t i = 0; i < w.size(); i++) {
        const float x = i * DT / positive_s;
        w[i] = level * (1 - x) * std::exp(-x);
    }
    return w;
}

void dull(Wave& w, float hz, float q) { Svf f(hz, q); for (float& x : w) x = f.lp(x); }
void thin(Wave& w, float hz, float q) { Svf f(hz, q); for (float& x : w) x = f.hp(x); }
// Dividing by tanh(drive) maps an input of 1 to 1 again, so drive changes the shape and not the
// full-scale peak. A drive of 0 would divide zero by zero.
void saturate(Wave& w, float drive) { for (float& x : w) x = std::tanh(drive * x) / std::tanh(drive); }
void scale(Wave& w, float k) { for (float& x : w) x *= k; }
// The tiny addend keeps a silent wave silent instead of dividing by zero.
Wave unit(Wave w) { scale(w, 1 / (peak(w) + 1e-9f)); return w; }
float peak(const Wave& w) { float p = 0; for (float x : w) p = std::max(p, std::abs(x)); return p; }

// Both lengths are cut to the wave, and a length of zero skips its loop and thus the division. The
// first and the last sample become exactly 0 where a fade applies.
void fade_ends(Wave& w, float in_s, float out_s) {
    const int n = int(w.size()), a = std::min(n, samples(in_s)), b = std::min(n, samples(out_s));
    for (int i = 0; i < a; i++) w[i] *= float(i) / a;
    for (int i = 0; i < b; i++) w[n - 1 - i] *= 0.5f - 0.5f * std::cos(PI * i / b);
}

void trim_silence(Wave& w, float floor_db) {
    // The floor is relative to the peak: -66 dB is about 0.0005 of it. In a silent wave the floor
    // is 0, nothing lies below it, and the length stays.
    const float floor = peak(w) * gain(floor_db);
    size_t n = w.size();
    while (n > 64 && std::abs(w[n - 1]) < floor) n--;
    w.resize(n);
    // The cut end may still sit at the floor, so it is faded over 20 ms, or over a fifth of what
    // is left if that is shorter.
    fade_ends(w, 0, std::min(0.02f, 0.2f * n * DT));
}

Wave noise_loop(Random& rnd, int n) {
    Wave w(n);
    for (float& x : w) x = rnd.noise();
    return w;
}

// A slow sine, one step a sample.
struct Sway {
    // Turns a point on the unit circle by a fixed angle per sample, which saves a sine each time.
    // Doubles keep the radius near 1 over many turns.
    Sway(float hz, float phase) : _turn(std::polar(1.0, 2 * M_PI * hz / RATE)), _at(std::polar(1.0, double(phase))) {}
    float next() { const double y = _at.imag(); _at *= _turn; return float(y); }
private:
    std::complex<double> _turn, _at;
};

// Eight delay lines that feed one another; lengths without common divisors keep it from ringing.
Stereo reverb(const Stereo& in, const ReverbSettings& s, float extra_s) {
    constexpr std::array<float, 8> LENGTH = {1327, 1559, 1801, 2069, 2351, 2647, 2903, 3187};    // samples at size 1
    constexpr size_t ROOM = 4096;                  // samples of each line, a power of two
    const size_t n = in.l.size() + samples(extra_s);
    Stereo out{Wave(n), Wave(n)};
    std::array<Wave, 8> line;
    std::array<float, 8> back, damp{}, tap;
    std::array<size_t, 8> len;
    for (int k = 0; k < 8; k++) {
        // Forced odd, then kept between 31 and 4032 samples. With at most 23 samples of sway a
        // read reaches back 4055, still inside the ring of 4096. At size 0.3 the first line gets
        // 398 | 1 = 399.
        len[k] = std::clamp(size_t(LENGTH[k] * s.size) | 1, size_t(31), ROOM - 64);
        line[k].assign(ROOM, 0.0f);
        // Loss per round trip, so that long and short lines all fall by 60 dB in t60. The first
        // line at size 1 takes 30 ms, which with a t60 of 1.8 s gives about 0.89.
        back[k] = fade60(len[k] * DT, s.t60);
    }
    const float a = 1 - std::exp(-TAU * s.damp_hz / RATE);
    Svf cut_l(s.bottom_hz), cut_r(s.bottom_hz);
    // Four short all-passes smear the input, so that a snare does not rattle.
    constexpr std::array<int, 4> SMEAR = {142, 379, 107, 277};
    struct AllPass { Wave line; size_t at = 0; };
    std::array<AllPass, 8> smear;
    // The right channel's all-passes are 23 samples longer, so the two sides smear differently.
    for (int k = 0; k < 8; k++) smear[k].line.assign(SMEAR[k % 4] + (k > 3 ? 23 : 0), 0.0f);
    const size_t wait = samples(s.wait_s);
    std::array<size_t, 8> sway{};                  // of every other line: it blurs the modes
    for (size_t i = 0; i < n; i++) {
        const bool sounds = i >= wait && i - wait < in.l.size();
        float x[2] = {cut_l.hp(sounds ? in.l[i - wait] : 0), cut_r.hp(sounds ? in.r[i - wait] : 0)};
        for (int c = 0; c < 2; c++)
            for (int k = 0; k < 4; k++) {
                AllPass& pass = smear[c * 4 + k];
                float& m = pass.line[pass.at];
                if (++pass.at == pass.line.size()) pass.at = 0;
                const float y = m - 0.6f * x[c];
                m = x[c] + 0.6f * y;
                x[c] = y;
            }
        if (i % 32 == 0) for (int k = 1; k < 8; k += 2) sway[k] = size_t(12 + 11 * std::sin(TAU * (0.31f + 0.07f * k) * i * DT));
        float sum = 0;
        for (int k = 0; k < 8; k++) {
            // The subtraction wraps below zero early on, but 4096 divides the range of size_t, so
            // the remainder still points at the right slot, one not yet written and therefore
            // zero.
            const float y = line[k][(i - len[k] - sway[k]) % ROOM];
            damp[k] += a * (y - damp[k]);
            tap[k] = damp[k] * back[k];
            sum += tap[k];
        }
        // Taking a quarter of the sum from each of eight taps mixes the lines without changing
        // their total energy. Decay thus comes from back and damp alone; a larger factor could
        // make the loop grow.
        for (int k = 0; k < 8; k++) line[k][i % ROOM] = x[k & 1] * 0.5f + tap[k] - 0.25f * sum;
        out.l[i] = 0.5f * (tap[0] - tap[2] + tap[4] - tap[6]);
        out.r[i] = 0.5f * (tap[1] - tap[3] + tap[5] - tap[7]);
    }
    return out;
}

Stereo chorus(const Stereo& in, float rate_hz, float depth_s, float wet) {
    Stereo out = in;
    const float base = 0.008f * RATE, depth = depth_s * RATE;
    for (int c = 0; c < 2; c++) {
        const Wave& x = c ? in.r : in.l;
        Wave& y = c ? out.r : out.l;
        Sway sway(rate_hz, c * 1.9f);
        for (size_t i = 0; i < x.size(); i++) {
            const float behind = base + depth * (1 + sway.next());
            // Until the delayed read lies inside the wave, the dry copy stays as it is.
            if (float(i) < behind + 1) continue;
            const size_t whole = size_t(behind) + 1;          // a float would be coarse so deep in a song
            // Reads between two samples: for a delay of 400.3, whole is 401 and the weight 0.7
            // leans towards the sample 400 back.
            y[i] = x[i] * (1 - 0.3f * wet) + wet * mix(x[i - whole], x[i - whole + 1], float(whole) - behind);
        }
    }
    return out;
}

// The left side answers after one step, the right after two, and the left again after three, now
// times feedback. Each hop passes a low pass. The output is as long as the input, so later repeats
// are cut off.
Stereo echo(const Stereo& in, float step_s, float feedback, float top_hz) {
    const size_t n = in.l.size(), d = samples(step_s);
    Stereo out{Wave(n), Wave(n)};
    Svf fl(top_hz), fr(top_hz);
    for (size_t i = d; i < n; i++) {
        out.l[i] = fl.lp(0.5f * (in.l[i - d] + in.r[i - d]) + feedback * out.r[i - d]);
        out.r[i] = fr.lp(out.l[i - d]);
    }
    return out;
}

Wave street_echo(Random& rnd, const Wave& dry, const Street& s) {
    Wave out;
    for (int k = 0; k < s.walls; k++) {            // walls come closer together and duller with time
        // Before the random spread the walls stand at 1, 1.68, 2.28 and 2.83 times first_wall_s.
        const float t = s.first_wall_s * std::pow(1.0f + k, 0.75f) * rnd.range(0.85f, 1.15f);
        Wave copy = dry;
        dull(copy, s.top_hz / (1 + 5 * t));
        lay(out, copy, t, (rnd.chance(0.5f) ? 1 : -1) * 0.5f * fade60(t, s.t60) / std::sqrt(1.0f + k));
    }
    Wave haze(samples(s.t60));
    Svf top(s.top_hz), bottom(90);
    for (size_t i = 0; i < haze.size(); i++) {
        const float t = i * DT;
        if (i % 32 == 0) top.tune(std::max(250.0f, s.top_hz * std::exp(-3.2f * t / s.t60)));
        haze[i] = bottom.hp(top.lp(rnd.gauss())) * fade60(t, s.t60) * std::min(1.0f, t / (0.6f * s.first_wall_s));
    }
    // The haze is scaled to a peak of 1 first, so s.haze is its level relative to the peak of the
    // dry sound.
    lay(out, unit(haze), 0.3f * s.first_wall_s, s.haze * peak(dry));
    return out;
}

// Grows the target but never shortens it. Both channels of from must be equally long.
void add(Stereo& to, const Stereo& from, float level) {
    if (to.l.size() < from.l.size()) { to.l.resize(from.l.size()); to.r.resize(from.r.size()); }
    for (size_t i = 0; i < from.l.size(); i++) { to.l[i] += level * from.l[i]; to.r[i] += level * from.r[i]; }
}

// Looks 2 ms ahead, so that the gain is down before the peak arrives.
void limit(Stereo& s, float ceiling, float release_s) {
    const size_t n = s.l.size(), ahead = samples(0.002f);
    const float up = std::exp(-1.0f / (release_s * RATE));
    struct Wish { size_t at; float gain; };
    std::deque<Wish> wishes;                       // the smallest first: those of the next 2 ms
    Wave held(ahead);                              // the last 2 ms, as a ring
    double sum = 0;                                // of them; a float would drift over a song
    float g = 1;
    for (size_t i = 0; i < n + ahead; i++) {
        const float p = i >= n ? 0 : std::max(std::abs(s.l[i]), std::abs(s.r.empty() ? 0 : s.r[i]));
        const float wish = p > ceiling ? ceiling / p : 1;
        while (!wishes.empty() && wishes.back().gain >= wish) wishes.pop_back();
        // Gains rise from front to back, because a new wish removes all before it that are no
        // smaller. The front is therefore the minimum of the window.
        wishes.push_back({i, wish});
        if (i < ahead) continue;
        const size_t now = i - ahead;
        while (wishes.front().at < now) wishes.pop_front();
        // Falls at once to the smallest wish ahead, but climbs back towards 1 only at the release
        // rate.
        g = std::min(wishes.front().gain, 1 - (1 - g) * up);
        if (now == 0) {                            // as if it had been so for ever: a shot begins with its peak
            std::fill(held.begin(), held.end(), g);
            sum = double(g) * double(ahead);
        }
        // When a peak arrives, every gain in the ring is already at or below its wish, so the mean
        // is too. With a ceiling of 0.7, a peak of 1.4 wishes for 0.5.
        sum += g - std::exchange(held[now % ahead], g);       // a moving mean turns steps into ramps
        const float k = float(std::min(sum / double(ahead), 1.0));
        s.l[now] *= k;
        if (!s.r.empty()) s.r[now] *= k;
    }
}

void compress(Stereo& s, float threshold_db, float ratio, float attack_s, float release_s) {
    const float a = 1 - std::exp(-1 / (attack_s * RATE)), r = 1 - std::exp(-1 / (release_s * RATE));
    const float from = gain(threshold_db);
    float level = 0;
    for (size_t i = 0; i < s.l.size(); i++) {
        // One level for both sides keeps the stereo image still; the right channel must be filled.
        const float x = std::max(std::abs(s.l[i]), std::abs(s.r[i]));
        level += (x > level ? a : r) * (x - level);
        if (level <= from) continue;
        const float over = 20 * std::log10(level) - threshold_db;
        // With a threshold of -20 dB and a ratio of 4, a level of -8 dB is 12 over and is turned
        // down by 9, to -17.
        const float k = gain(-over * (1 - 1 / ratio));
        s.l[i] *= k; s.r[i] *= k;
    }
}

}  // namespace synth

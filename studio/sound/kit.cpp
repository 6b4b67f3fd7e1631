#include "studio/sound/kit.h"

namespace synth {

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
        if (m.hz > 0.45f * RATE) continue;
        const float phase = rnd.range(0, TAU), step = TAU * m.hz * DT;
        for (int i = 0, n = samples(m.t60); i < n; i++) {
            const float t = i * DT;
            w[i] += m.level * std::sin(phase + step * i) * fade60(t, m.t60) * (1 - std::exp(-t / strike_s));
        }
    }
    return unit(w);
}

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
void saturate(Wave& w, float drive) { for (float& x : w) x = std::tanh(drive * x) / std::tanh(drive); }
void scale(Wave& w, float k) { for (float& x : w) x *= k; }
Wave unit(Wave w) { scale(w, 1 / (peak(w) + 1e-9f)); return w; }
float peak(const Wave& w) { float p = 0; for (float x : w) p = std::max(p, std::abs(x)); return p; }

void fade_ends(Wave& w, float in_s, float out_s) {
    const int n = int(w.size()), a = std::min(n, samples(in_s)), b = std::min(n, samples(out_s));
    for (int i = 0; i < a; i++) w[i] *= float(i) / a;
    for (int i = 0; i < b; i++) w[n - 1 - i] *= 0.5f - 0.5f * std::cos(PI * i / b);
}

void trim_silence(Wave& w, float floor_db) {
    const float floor = peak(w) * gain(floor_db);
    size_t n = w.size();
    while (n > 64 && std::abs(w[n - 1]) < floor) n--;
    w.resize(n);
    fade_ends(w, 0, std::min(0.02f, 0.2f * n * DT));
}

Wave repitch(const Wave& w, float pitch) {
    Wave out(size_t(w.size() / pitch));
    for (size_t i = 0; i < out.size(); i++) {
        const float x = i * pitch;
        const size_t k = size_t(x);
        out[i] = mix(w[k], w[(k + 1) % w.size()], x - k);
    }
    return out;
}

Wave noise_loop(Random& rnd, int n) {
    Wave w(n);
    for (float& x : w) x = rnd.noise();
    return w;
}

// Eight delay lines that feed one another; lengths without common divisors keep it from ringing.
Stereo reverb(const Stereo& in, const ReverbSettings& s, float extra_s) {
    constexpr std::array<float, 8> LENGTH = {1327, 1559, 1801, 2069, 2351, 2647, 2903, 3187};    // samples at size 1
    const size_t n = in.l.size() + samples(extra_s);
    Stereo out{Wave(n), Wave(n)};
    std::array<Wave, 8> line;
    std::array<float, 8> back, damp{}, tap;
    std::array<int, 8> len;
    for (int k = 0; k < 8; k++) {
        len[k] = std::max(31, int(LENGTH[k] * s.size) | 1);
        line[k].assign(len[k] + 64, 0.0f);
        back[k] = fade60(len[k] * DT, s.t60);
    }
    const float a = 1 - std::exp(-TAU * s.damp_hz / RATE);
    Svf cut_l(s.bottom_hz), cut_r(s.bottom_hz);
    // Four short all-passes smear the input, so that a snare does not rattle.
    constexpr std::array<int, 4> SMEAR = {142, 379, 107, 277};
    std::array<Wave, 8> ap;
    for (int k = 0; k < 8; k++) ap[k].assign(SMEAR[k % 4] + (k > 3 ? 23 : 0), 0.0f);
    const int wait = samples(s.wait_s);
    for (size_t i = 0; i < n; i++) {
        float x[2] = {i >= size_t(wait) && i - wait < in.l.size() ? cut_l.hp(in.l[i - wait]) : cut_l.hp(0),
                      i >= size_t(wait) && i - wait < in.r.size() ? cut_r.hp(in.r[i - wait]) : cut_r.hp(0)};
        for (int c = 0; c < 2; c++)
            for (int k = 0; k < 4; k++) {
                Wave& b = ap[c * 4 + k];
                float& m = b[i % b.size()];
                const float y = m - 0.6f * x[c];
                m = x[c] + 0.6f * y;
                x[c] = y;
            }
        float sum = 0;
        for (int k = 0; k < 8; k++) {
            const int size = int(line[k].size());
            const int sway = k % 2 ? int(12 + 11 * std::sin(TAU * (0.31f + 0.07f * k) * i * DT)) : 0;   // blurs the modes
            const float y = line[k][(i + size - len[k] - sway) % size];
            damp[k] += a * (y - damp[k]);
            tap[k] = damp[k] * back[k];
            sum += tap[k];
        }
        for (int k = 0; k < 8; k++) line[k][i % line[k].size()] = x[k & 1] * 0.5f + tap[k] - 0.25f * sum;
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
        for (size_t i = 0; i < x.size(); i++) {
            const float p = i - base - depth * (1 + std::sin(TAU * rate_hz * i * DT + c * 1.9f));
            if (p < 1) continue;
            const size_t k = size_t(p);
            y[i] = x[i] * (1 - 0.3f * wet) + wet * mix(x[k], x[k + 1], p - k);
        }
    }
    return out;
}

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
    lay(out, unit(haze), 0.3f * s.first_wall_s, s.haze * peak(dry));
    return out;
}

void add(Stereo& to, const Stereo& from, float level) {
    if (to.l.size() < from.l.size()) { to.l.resize(from.l.size()); to.r.resize(from.r.size()); }
    for (size_t i = 0; i < from.l.size(); i++) { to.l[i] += level * from.l[i]; to.r[i] += level * from.r[i]; }
}

// Looks 2 ms ahead, so that the gain is down before the peak arrives.
void limit(Stereo& s, float ceiling, float release_s) {
    const int n = int(s.l.size()), ahead = samples(0.002f);
    Wave want(n + ahead, 1.0f);
    for (int i = 0; i < n; i++) {
        const float p = std::max(std::abs(s.l[i]), std::abs(s.r.empty() ? 0 : s.r[i]));
        if (p > ceiling) want[i] = ceiling / p;
    }
    const float up = std::exp(-1.0f / (release_s * RATE));
    Wave low(n);
    std::vector<int> queue;                        // smallest gain of the next 2 ms
    size_t head = 0;
    for (int i = 0; i < n + ahead; i++) {
        while (queue.size() > head && want[queue.back()] >= want[i]) queue.pop_back();
        queue.push_back(i);
        if (i >= ahead) {
            while (queue[head] < i - ahead) head++;
            low[i - ahead] = want[queue[head]];
        }
    }
    float g = 1;
    Wave held(n);
    for (int i = 0; i < n; i++) { g = std::min(low[i], 1 - (1 - g) * up); held[i] = g; }
    const float before = n ? held[0] : 1;          // as if it had been so for ever: a shot begins with its peak
    double sum = double(before) * ahead;           // a float would drift over a song
    for (int i = 0; i < n; i++) {                  // a moving mean turns steps into ramps
        sum += held[i] - (i >= ahead ? held[i - ahead] : before);
        const float k = float(std::min(sum / ahead, 1.0));
        s.l[i] *= k;
        if (!s.r.empty()) s.r[i] *= k;
    }
}

void compress(Stereo& s, float threshold_db, float ratio, float attack_s, float release_s) {
    const float a = 1 - std::exp(-1 / (attack_s * RATE)), r = 1 - std::exp(-1 / (release_s * RATE));
    float level = 0;
    for (size_t i = 0; i < s.l.size(); i++) {
        const float x = std::max(std::abs(s.l[i]), std::abs(s.r[i]));
        level += (x > level ? a : r) * (x - level);
        const float over = 20 * std::log10(level + 1e-9f) - threshold_db;
        if (over <= 0) continue;
        const float k = gain(-over * (1 - 1 / ratio));
        s.l[i] *= k; s.r[i] *= k;
    }
}

}  // namespace synth

/*
 * Puts figures to a finished sound: levels, loudness, attack and decay, brightness, and how far a
 * loop's seam stands out. Two engines feed most of it. A Fourier transform, with tables kept per
 * size and thread, serves the centroids, the bands and the seam. A pair of ear filters per channel
 * turns samples into mean squares per window, from which the loudness functions take a gated mean,
 * a maximum or a curve.
 */
#include "studio/sound/measure.h"
#include <complex>
#include <map>

namespace synth {

using Complex = std::complex<float>;

// What every transform of one size shares.
struct Transform {
    // The group for half starts at index half, so no table of offsets is needed: one root at 1,
    // two from 2, four from 4. Index 0 is not used.
    std::vector<Complex> roots;         // of half a turn in 1 step, in 2, in 4 and so on, one after another
    std::vector<uint32_t> place;        // where each sample belongs: its bits in reverse
    std::vector<float> window;          // Hann's

    explicit Transform(size_t n) : roots(n), place(n), window(n) {
        for (size_t half = 1; half < n; half *= 2)
            for (size_t k = 0; k < half; k++) roots[half + k] = Complex(std::polar(1.0, -M_PI * double(k) / double(half)));
        // Built from the finished entry for i / 2: shift it down and put i's lowest bit on top.
        // For n = 8, place[3] = place[1] / 2 + 4 = 6, so 011 becomes 110.
        for (size_t i = 1; i < n; i++) place[i] = uint32_t(place[i / 2] / 2 + (i & 1 ? n / 2 : 0));
        for (size_t i = 0; i < n; i++) window[i] = 0.5f - 0.5f * std::cos(TAU * float(i) / float(n));
    }
    // A std::map does not move its entries, so the reference stays valid when other sizes join.
    // Being per thread, the tables need no lock.
    static const Transform& of(size_t n) {
        thread_local std::map<size_t, Transform> known;
        return known.try_emplace(n, n).first->second;
    }
};

// Size must be at least 4, because the first round takes four values at a time. Where the window
// reaches past the end of w, silence fills it up.
std::vector<float> spectrum(const Wave& w, size_t at, int size) {
    const size_t n = size_t(size);
    const Transform& with = Transform::of(n);
    thread_local std::vector<Complex> a;
    a.assign(n, 0);
    for (size_t i = 0; i < n && at + i < w.size(); i++) a[with.place[i]] = w[at + i] * with.window[i];

    for (size_t i = 0; i < n; i += 4) {          // the first two rounds turn by quarters only
        const Complex p = a[i] + a[i + 1], q = a[i] - a[i + 1], r = a[i + 2] + a[i + 3], d = a[i + 2] - a[i + 3], s(d.imag(), -d.real());
        a[i] = p + r, a[i + 1] = q + s, a[i + 2] = p - r, a[i + 3] = q - s;
    }
    for (size_t half = 4; half < n; half *= 2) {
        const Complex* const roots = &with.roots[half];
        for (size_t from = 0; from < n; from += 2 * half)
            for (size_t k = 0; k < half; k++) {
                Complex &x = a[from + k], &y = a[from + k + half];
                const Complex r = roots[k], turned(y.real() * r.real() - y.imag() * r.imag(), y.real() * r.imag() + y.imag() * r.real());
                y = x - turned;
                x += turned;
            }
    }

    std::vector<float> m(n / 2);
    // Hann's window averages one half and a real sine splits between two mirrored bins, hence 4 /
    // size: a sine of amplitude 1 that falls on a bin reads 1.
    for (size_t i = 0; i < n / 2; i++) m[i] = std::sqrt(std::norm(a[i])) * 4.0f / float(size);
    return m;
}

struct Biquad {
    double b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    // The history lives in the object, so samples must come in order and each channel needs
    // filters of its own.
    double step(double x) {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        x2 = x1; x1 = x; y2 = y1; y1 = y;
        return y;
    }
};

// The weighting of BS.1770: a shelf for the head, then a high pass for the dull ear.
struct Ear {
    Biquad shelf, high;
    Ear() {
        double k = std::tan(M_PI * 1681.974450955533 / RATE), q = 0.7071752369554196;
        const double vh = std::pow(10.0, 3.999843853973347 / 20), vb = std::pow(vh, 0.4996667741545416);
        double a0 = 1 + k / q + k * k;
        shelf = {(vh + vb * k / q + k * k) / a0, 2 * (k * k - vh) / a0, (vh - vb * k / q + k * k) / a0,
                 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
        k = std::tan(M_PI * 38.13547087602444 / RATE); q = 0.5003270373238773; a0 = 1 + k / q + k * k;
        high = {1, -2, 1, 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
    }
    double power(float x) { const double y = high.step(shelf.step(x)); return y * y; }
};

// Mean square of windows of so many hops, both channels added, so that a mono file counts as it sounds from two
// speakers (+3 dB). What is shorter than a window counts as if silence followed.
static std::vector<double> powers(const Stereo& s, float hop_s, size_t hops) {
    const size_t hop = samples(hop_s), n = s.l.size();
    // At least hops entries, so even an empty sound yields one window. For 0.25 s in hops of 0.1
    // s, 4 to a window, 3 entries grow to 4.
    std::vector<double> part(std::max((n + hop - 1) / hop, hops)), out;
    Ear left, right;
    for (size_t i = 0; i < n; i++) {
        const double l = left.power(s.l[i]);
        part[i / hop] += l + (s.r.empty() ? l : right.power(s.r[i]));
    }
    for (size_t i = 0; i + hops <= part.size(); i++) {
        double sum = 0;
        for (size_t k = 0; k < hops; k++) sum += part[i + k];
        out.push_back(sum / double(hops * hop));
    }
    return out;
}
static float lufs_of(double p) { return float(-0.691 + 10 * std::log10(p + 1e-12)); }

// The first pass drops windows at or below -70 and sets the gate 10 under the mean of the rest;
// the second averages what passes that. Half at -20 and half at -40 average about -23, the gate
// lands near -33, and the result is -20.
float loudness(const Stereo& s) {
    const auto all = powers(s, 0.1f, 4);
    double gate = -70;
    for (int pass = 0; pass < 2; pass++) {
        double sum = 0; int n = 0;
        for (double p : all) if (lufs_of(p) > gate) { sum += p; n++; }
        if (!n) return -70;
        gate = lufs_of(sum / n) - (pass ? 0 : 10);
    }
    return float(gate);
}
float loudest(const Stereo& s, float window_s) {
    double best = 0;
    for (double p : powers(s, window_s / 20, 20)) best = std::max(best, p);
    return lufs_of(best);
}
std::vector<float> loudness_curve(const Stereo& s, float step_s) {
    std::vector<float> out;
    for (double p : powers(s, step_s, 1)) out.push_back(lufs_of(p));
    return out;
}

static float dbfs(double x) { return float(20 * std::log10(x + 1e-9)); }

static float true_peak(const Wave& w) {               // the curve between the samples, at 4 times the rate
    static const auto TAPS = [] {
        std::array<std::array<float, 16>, 4> t;
        for (int p = 0; p < 4; p++)
            for (int k = 0; k < 16; k++) {
                // Distance from tap k to the point p quarters after sample i, from -7.75 to 8. The
                // cosine reaches zero only at 8.5, so it cuts off no tap.
                const float x = k - 7 - p / 4.0f;
                t[p][k] = (std::abs(x) < 1e-6f ? 1 : std::sin(PI * x) / (PI * x)) * (0.5f + 0.5f * std::cos(PI * x / 8.5f));
            }
        return t;
    }();
    float best = peak(w);
    for (size_t i = 7; i + 9 < w.size(); i++) {
        // Saves work in quiet places, counting on the curve not to reach twice the larger of its
        // two neighbours.
        if (std::abs(w[i]) < 0.5f * best && std::abs(w[i + 1]) < 0.5f * best) continue;
        for (int p = 1; p < 4; p++) {
            float y = 0;
            for (int k = 0; k < 16; k++) y += w[i + k - 7] * TAPS[p][k];
            best = std::max(best, std::abs(y));
        }
    }
    return best;
}

// Expects at least one full millisecond of sound, because the envelope's top is sought in a list
// of such steps.
Measures measure(const Stereo& s) {
    Measures m{};
    const Wave& l = s.l; const Wave& r = s.r.empty() ? s.l : s.r;
    const size_t n = l.size();
    double ll = 0, rr = 0, lr = 0, sum = 0;
    Wave mid(n);
    int run = 0;
    for (size_t i = 0; i < n; i++) {
        ll += double(l[i]) * l[i]; rr += double(r[i]) * r[i]; lr += double(l[i]) * r[i]; sum += l[i];
        mid[i] = 0.5f * (l[i] + r[i]);
        run = std::max(std::abs(l[i]), std::abs(r[i])) >= 0.999f ? run + 1 : 0;
        // Counts a run at its third sample and not again: ten in a row are one.
        if (run == 3) m.clipped++;
    }
    m.seconds = n * DT;
    m.peak = dbfs(std::max(peak(l), peak(r)));
    m.true_peak = dbfs(std::max(true_peak(l), true_peak(r)));
    m.rms = dbfs(std::sqrt((ll + rr) / 2 / n));
    m.crest = m.peak - m.rms;
    m.width = float(lr / std::sqrt(ll * rr + 1e-12));
    m.dc = float(sum / n);
    m.lufs = loudness(s);
    m.punch = loudest(s, 0.1f);

    const int step = samples(0.001f);                 // level in steps of 1 ms
    std::vector<float> level;
    for (size_t i = 0; i + step <= n; i += step) {
        double e = 0;
        for (int k = 0; k < step; k++) e += double(mid[i + k]) * mid[i + k];
        level.push_back(float(std::sqrt(e / step)));
    }
    const size_t top = std::max_element(level.begin(), level.end()) - level.begin();
    // a walks back from the top while the level stays above a tenth; b then searches forward from
    // a and stops at the top at the latest.
    size_t a = top, b = top;
    while (a > 0 && level[a - 1] > 0.1f * level[top]) a--;
    for (size_t i = a; i <= top; i++) if (level[i] >= 0.7f * level[top]) { b = i; break; }
    m.attack_ms = float(b - a);
    for (size_t i = top; i < level.size(); i++) {
        // Later hits overwrite earlier ones, so a dip that recovers does not end the decay. As
        // amplitudes, 0.1 is -20 dB and 0.01 is -40 dB.
        if (level[i] > 0.1f * level[top]) m.t20_ms = float(i - top);
        if (level[i] > 0.01f * level[top]) m.t40_ms = float(i - top);
    }

    // Spectra count from the onset, where the level first passes a tenth of its peak.
    const float from[] = {0, 0.02f, 0.08f, 0.25f}, to[] = {0.02f, 0.08f, 0.25f, 1.0f};
    const size_t onset = a * step;
    for (int k = 0; k < 4; k++) {
        double weight = 0, total = 0;
        // A frame counts for the span it starts in, though it may read beyond it. Energies add up
        // over the frames, so loud ones weigh more.
        for (size_t i = onset + samples(from[k]); i < std::min(n, onset + samples(to[k])); i += 441) {
            const auto sp = spectrum(mid, i, 1024);
            for (int j = 1; j < 512; j++) { const double e = double(sp[j]) * sp[j]; total += e; weight += e * j * RATE / 1024.0; }
        }
        m.centre_hz[k] = total > 1e-12 ? float(weight / total) : 0;
    }
    double band[3] = {};
    for (size_t i = 0; i < n; i += 4096) {
        const auto sp = spectrum(mid, i, 8192);
        for (int j = 4; j < 4096; j++) {
            const double hz = j * RATE / 8192.0;
            band[hz < 250 ? 0 : hz < 2500 ? 1 : 2] += double(sp[j]) * sp[j];
        }
    }
    const double all = (band[0] + band[1] + band[2]) / 100 + 1e-12;
    m.low = float(band[0] / all); m.mid = float(band[1] / all); m.high = float(band[2] / all);
    return m;
}

Seam seam(const Wave& w) {
    const size_t n = w.size();
    auto percentile = [](std::vector<float> v) {
        std::nth_element(v.begin(), v.begin() + v.size() * 99 / 100, v.end());
        return v[v.size() * 99 / 100] + 1e-9f;
    };
    std::vector<float> jumps;                          // second difference: a click is a corner, not a slope
    // The modulo closes the ring: corner(n) is corner(0), which sets the last sample beside the
    // first two.
    auto corner = [&](size_t i) { return std::abs(w[(i + 1) % n] - 2 * w[i % n] + w[(i + n - 1) % n]); };
    for (size_t i = 0; i < n; i++) jumps.push_back(corner(i));
    const float jump = std::max({corner(n - 2), corner(n - 1), corner(n), corner(n + 1)});

    Wave around(w.begin(), w.end());
    around.insert(around.end(), w.begin(), w.end());
    auto change = [&](size_t at) {                     // of the log spectrum from the 46 ms before to those after
        const auto a = spectrum(around, at - 2048, 2048), b = spectrum(around, at, 2048);
        float d = 0;
        for (int j = 4; j < 700; j++) d += std::abs(std::log10(a[j] + 1e-6f) - std::log10(b[j] + 1e-6f));
        return d;
    };
    std::vector<float> changes;
    // Keeps 4096 samples away from both ends, so n must exceed 8192 for there to be anything to
    // compare with. The step grows with the loop and holds the count to about 400.
    for (size_t at = 4096; at + 4096 < n; at += std::max<size_t>(2048, n / 400)) changes.push_back(change(at));
    return {jump / percentile(jumps), change(n) / percentile(changes)};
}

}  // namespace synth

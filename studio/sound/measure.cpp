#include "studio/sound/measure.h"
#include <complex>

namespace synth {

using Complex = std::complex<float>;

static void fft(std::vector<Complex>& a) {
    const size_t n = a.size();
    for (size_t i = 1, j = 0; i < n; i++) {
        size_t bit = n >> 1;
        for (; j & bit; bit >>= 1) j ^= bit;
        j ^= bit;
        if (i < j) std::swap(a[i], a[j]);
    }
    for (size_t len = 2; len <= n; len <<= 1) {
        const Complex root = std::polar(1.0f, -TAU / len);
        for (size_t i = 0; i < n; i += len) {
            Complex w = 1;
            for (size_t k = 0; k < len / 2; k++, w *= root) {
                const Complex u = a[i + k], v = a[i + k + len / 2] * w;
                a[i + k] = u + v; a[i + k + len / 2] = u - v;
            }
        }
    }
}

std::vector<float> spectrum(const Wave& w, size_t at, int size) {
    std::vector<Complex> a(size);
    for (int i = 0; i < size; i++)
        a[i] = at + i < w.size() ? w[at + i] * (0.5f - 0.5f * std::cos(TAU * i / size)) : 0.0f;
    fft(a);
    std::vector<float> m(size / 2);
    for (int i = 0; i < size / 2; i++) m[i] = std::abs(a[i]) * 4.0f / size;
    return m;
}

struct Biquad {
    double b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    double step(double x) {
        const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        x2 = x1; x1 = x; y2 = y1; y1 = y;
        return y;
    }
};

// The weighting of BS.1770: a shelf for the head, then a high pass for the dull ear.
static Wave weighted(const Wave& w) {
    double k = std::tan(M_PI * 1681.974450955533 / RATE), q = 0.7071752369554196;
    const double vh = std::pow(10.0, 3.999843853973347 / 20), vb = std::pow(vh, 0.4996667741545416);
    double a0 = 1 + k / q + k * k;
    Biquad shelf{(vh + vb * k / q + k * k) / a0, 2 * (k * k - vh) / a0, (vh - vb * k / q + k * k) / a0,
                 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
    k = std::tan(M_PI * 38.13547087602444 / RATE); q = 0.5003270373238773; a0 = 1 + k / q + k * k;
    Biquad high{1, -2, 1, 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
    Wave out(w.size());
    for (size_t i = 0; i < w.size(); i++) out[i] = float(high.step(shelf.step(w[i])));
    return out;
}

// Mean square of windows, both channels added, so that a mono file counts as it sounds from two speakers (+3 dB).
static std::vector<double> powers(const Stereo& s, float window_s, float hop_s) {
    const Wave l = weighted(s.l), r = s.r.empty() ? l : weighted(s.r);
    const size_t window = samples(window_s), hop = samples(hop_s), n = std::max(l.size(), window);
    std::vector<double> sum(n + 1), out;
    for (size_t i = 0; i < n; i++) sum[i + 1] = sum[i] + (i < l.size() ? double(l[i]) * l[i] + double(r[i]) * r[i] : 0);
    for (size_t i = 0; i + window <= n; i += hop) out.push_back((sum[i + window] - sum[i]) / window);
    return out;
}
static float lufs_of(double p) { return float(-0.691 + 10 * std::log10(p + 1e-12)); }

float loudness(const Stereo& s) {
    const auto all = powers(s, 0.4f, 0.1f);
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
    for (double p : powers(s, window_s, 0.005f)) best = std::max(best, p);
    return lufs_of(best);
}
std::vector<float> loudness_curve(const Stereo& s, float step_s) {
    std::vector<float> out;
    for (double p : powers(s, step_s, step_s)) out.push_back(lufs_of(p));
    return out;
}

static float dbfs(double x) { return float(20 * std::log10(x + 1e-9)); }

static float true_peak(const Wave& w) {               // the curve between the samples, at 4 times the rate
    static const auto TAPS = [] {
        std::array<std::array<float, 16>, 4> t;
        for (int p = 0; p < 4; p++)
            for (int k = 0; k < 16; k++) {
                const float x = k - 7 - p / 4.0f;
                t[p][k] = (std::abs(x) < 1e-6f ? 1 : std::sin(PI * x) / (PI * x)) * (0.5f + 0.5f * std::cos(PI * x / 8.5f));
            }
        return t;
    }();
    float best = peak(w);
    for (size_t i = 7; i + 9 < w.size(); i++) {
        if (std::abs(w[i]) < 0.5f * best && std::abs(w[i + 1]) < 0.5f * best) continue;
        for (int p = 1; p < 4; p++) {
            float y = 0;
            for (int k = 0; k < 16; k++) y += w[i + k - 7] * TAPS[p][k];
            best = std::max(best, std::abs(y));
        }
    }
    return best;
}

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
    size_t a = top, b = top;
    while (a > 0 && level[a - 1] > 0.1f * level[top]) a--;
    for (size_t i = a; i <= top; i++) if (level[i] >= 0.7f * level[top]) { b = i; break; }
    m.attack_ms = float(b - a);
    for (size_t i = top; i < level.size(); i++) {
        if (level[i] > 0.1f * level[top]) m.t20_ms = float(i - top);
        if (level[i] > 0.01f * level[top]) m.t40_ms = float(i - top);
    }

    // Spectra count from the onset, where the level first passes a tenth of its peak.
    const float from[] = {0, 0.02f, 0.08f, 0.25f}, to[] = {0.02f, 0.08f, 0.25f, 1.0f};
    const size_t onset = a * step;
    for (int k = 0; k < 4; k++) {
        double weight = 0, total = 0;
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
    for (size_t at = 4096; at + 4096 < n; at += std::max<size_t>(2048, n / 400)) changes.push_back(change(at));
    return {jump / percentile(jumps), change(n) / percentile(changes)};
}

}  // namespace synth

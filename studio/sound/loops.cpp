#include "studio/sound/sounds.h"

// Sounds that go on: the siren, fire, and the air of the city.
namespace synth {

// Electronic siren: a condenser charges quickly and drains slowly, a horn shouts it down the street.
Wave siren(Random&) {
    constexpr float RISE = 1.5f, FALL = 3.1f, LOW = 560, HIGH = 1480;    // s, s, Hz, Hz
    const int n = samples(RISE + FALL);
    auto pitch = [&](float t) {
        const float up = 1 - std::exp(-3.0f * t / RISE), down = std::exp(-2.4f * (t - RISE) / FALL);
        const float full = 1 - std::exp(-3.0f), rest = std::exp(-2.4f);
        return glide(LOW, HIGH, t < RISE ? up / full : (down - rest) / (1 - rest));
    };
    double turns = 0;
    for (int i = 0; i < n; i++) turns += pitch(i * DT) * DT;
    const float fit = float(std::round(turns) / turns);                  // whole turns, so that the loop closes
    Osc tone;
    Svf horn_low(480, 0.8f), horn_high(3200, 0.9f), ring_a(1150, 2.5f), ring_b(2300, 3.0f);
    Delay street(0.083f), far(0.191f);
    return seamless(n * DT, [&](int, float t) {
        const float raw = tone.pulse(fit * pitch(t), 0.42f);
        const float body = horn_high.lp(horn_low.hp(raw)), horn = std::tanh(1.3f * (0.7f * body + 0.5f * ring_a.bp(body) + 0.4f * ring_b.bp(body)));
        return horn + 0.22f * street.step(horn) + 0.14f * far.step(horn);
    });
}

// ---- Air: noise needs no exact loop, its end is faded over its start.

static Wave crossfaded(const Wave& w, int n) {
    Wave out(w.begin(), w.begin() + n);
    const int f = int(w.size()) - n;
    for (int i = 0; i < f; i++) {
        const float k = 0.5f * PI * i / f;
        out[i] = w[i] * std::sin(k) + w[n + i] * std::cos(k);
    }
    return out;
}
static Stereo crossfaded(const Stereo& s, float seconds) { return {crossfaded(s.l, samples(seconds)), crossfaded(s.r, samples(seconds))}; }

// Lays a mono sound between the speakers; pan -1 left to 1 right, may drift.
static void place(Stereo& to, const Wave& w, float at, float level, float pan_from, float pan_to) {
    const size_t start = samples(at);
    for (size_t i = 0; i < w.size() && start + i < to.l.size(); i++) {
        const float k = PI / 4 * (1 + mix(pan_from, pan_to, float(i) / w.size()));
        to.l[start + i] += level * w[i] * std::cos(k);
        to.r[start + i] += level * w[i] * std::sin(k);
    }
}

Wave fire(Random& rnd) {
    constexpr float SECONDS = 7, OVER = 0.5f;
    Wave w(samples(SECONDS + OVER));
    Svf roar(170, 0.6f), flutter(7), breath(900, 0.5f), slow(2.5f);
    for (float& x : w) {
        const float n = rnd.noise(), lick = std::clamp(0.6f + 18 * flutter.lp(rnd.noise()) + 25 * slow.lp(rnd.noise()), 0.15f, 1.6f);
        x = 1.6f * roar.lp(n) * lick + 0.22f * breath.bp(n) * lick * lick;
    }
    for (float t = 0.05f; t < SECONDS; t += -std::log(1 - rnd.unit()) * 0.055f) {                 // crackle: few loud, many faint
        const float hz = rnd.range(900, 5200), level = 0.55f * std::pow(rnd.unit(), 3.5f) + 0.02f;
        if (t + 0.05f < SECONDS) lay(w, ring(rnd, {{hz, rnd.range(0.004f, 0.02f), 1.0f}, {hz * 1.9f, 0.006f, 0.8f}}, 0.0001f), t, level);
    }
    w.resize(samples(SECONDS + OVER));
    return crossfaded(w, samples(SECONDS));
}

// A beach in the evening: waves roll up, break along the shore, run out hissing.
Stereo sea(Random& rnd) {
    constexpr float SECONDS = 30, OVER = 3;
    Stereo s{Wave(samples(SECONDS + OVER)), Wave(samples(SECONDS + OVER))};
    struct Surf { float at, size, side; };
    std::vector<Surf> waves;
    for (float t = -6; t < SECONDS + OVER + 4; t += rnd.range(4.6f, 7.4f)) waves.push_back({t, rnd.range(0.55f, 1.0f), rnd.chance(0.5f) ? 1.0f : -1.0f});
    for (int c = 0; c < 2; c++) {
        Wave& out = c ? s.r : s.l;
        Svf deep(210, 0.6f), body(400, 0.45f), foam(3600, 0.4f), bed(420, 0.5f), grain(45);
        float rumble = 0, roar = 0, hiss = 0;
        for (size_t i = 0; i < out.size(); i++) {
            if (i % 64 == 0) {                          // levels follow the waves; the break runs past the listener
                rumble = roar = hiss = 0;
                for (const Surf& v : waves) {
                    const float t = i * DT - v.at - (c ? 0.45f : -0.45f) * v.side;
                    if (t < -4 || t > 9) continue;
                    const float curl = 1 / std::cosh(0.95f * t), wash = std::exp(-0.42f * std::max(0.0f, t)) / (1 + std::exp(-3.2f * (t - 0.2f)));
                    rumble += v.size * curl; roar += v.size * curl * std::sqrt(curl); hiss += v.size * wash;
                }
            }
            const float n = rnd.noise(), bubbles = 0.75f + 3.0f * std::abs(grain.lp(rnd.noise()));
            out[i] = 2.0f * rumble * deep.lp(n) + 1.30f * roar * body.bp(n) + 0.07f * hiss * bubbles * foam.lp(foam.bp(n)) + 0.16f * bed.bp(n);
        }
    }
    return crossfaded(s, SECONDS);
}

constexpr float CITY = 40, CITY_OVER = 3;             // s

// Traffic blocks away, and now and then a car that passes: tyres and engine swell and fade, and the tone drops.
static Stereo traffic(Random& rnd, int cars) {
    const int n = samples(CITY + CITY_OVER);
    Stereo s{Wave(n), Wave(n)};
    for (int c = 0; c < 2; c++) {
        Wave& out = c ? s.r : s.l;
        Svf far(260, 0.5f), mid(700, 0.4f), air(2800, 0.3f), drift(0.25f);
        for (float& x : out) {
            const float r = rnd.noise(), k = std::clamp(1 + 60 * drift.lp(rnd.noise()), 0.55f, 1.5f);
            x = k * (0.55f * far.lp(r) + 0.10f * mid.bp(r)) + 0.012f * air.bp(r);
        }
    }
    for (int car = 0; car < cars; car++) {
        const float seconds = rnd.range(4, 7), at = rnd.range(0.5f, CITY - seconds - 0.5f), hum = rnd.range(65, 110), side = rnd.chance(0.5f) ? 1.0f : -1.0f;
        Wave w(samples(seconds));
        Svf tyre(900, 0.7f);
        Osc motor;
        for (size_t i = 0; i < w.size(); i++) {
            const float t = 2.0f * i / w.size() - 1, near = 1 / (1 + 14 * t * t), pass = 1 - 0.06f * std::tanh(5 * t);
            if (i % 64 == 0) tyre.tune((500 + 900 * near) * pass, 0.7f);
            w[i] = near * std::cos(0.5f * PI * t) * (0.6f * tyre.bp(rnd.noise()) + 0.10f * motor.saw(hum * pass));
        }
        dull(w, 2600);
        place(s, w, at, rnd.range(0.5f, 1.1f), -0.8f * side, 0.8f * side);
    }
    return s;
}

// Noon: the town hums, and is quiet otherwise.
Stereo city_day(Random& rnd) { return crossfaded(traffic(rnd, 3), CITY); }

// Downtown after midnight, from a balcony: traffic, crickets in the palms, a neon tube.
Stereo city_night(Random& rnd) {
    Stereo s = traffic(rnd, 8);
    const int n = int(s.l.size());
    for (int bug = 0; bug < 3; bug++) {                 // each chirps in its own time: three or four pulses, a rest
        const float hz = rnd.range(3900, 4700), pause = rnd.range(0.48f, 0.75f), pan = rnd.range(-0.9f, 0.9f);
        Wave chirp(samples(0.11f));
        for (size_t i = 0; i < chirp.size(); i++) chirp[i] = std::sin(TAU * hz * i * DT) * std::pow(std::max(0.0f, std::sin(PI * 3 * i / chirp.size())), 2.0f);
        for (float t = rnd.range(0.1f, 0.5f); t < CITY + CITY_OVER - 0.2f; t += rnd.about(pause, 0.04f))
            if (std::sin(0.4f * t + bug * 2) > -0.5f) place(s, chirp, t, 0.022f, pan, pan);
    }
    Wave neon(n);                                       // 60 Hz mains: twice that and its overtones
    for (int i = 0; i < n; i++) {
        const float t = i * DT, on = 0.7f + 0.3f * std::sin(TAU * 0.1f * t);
        neon[i] = on * (std::sin(TAU * 120 * t) + 0.6f * std::sin(TAU * 240 * t) + 0.5f * std::sin(TAU * 360 * t) + 0.35f * std::sin(TAU * 600 * t) + 0.2f * std::sin(TAU * 1080 * t));
    }
    place(s, neon, 0, 0.0035f, 0.5f, 0.5f);
    Wave horn(samples(0.55f));                          // somebody blocks away has no patience
    Osc a, b;
    for (size_t i = 0; i < horn.size(); i++) horn[i] = a.saw(392) + b.saw(494);
    fade_ends(horn, 0.02f, 0.05f);
    dull(horn, 900);
    Stereo honk{horn, horn};
    place(s, reverb(honk, {2.6f, 1.0f, 1400, 150, 0.03f}, 2.5f).l, 13.7f, 0.06f, -0.5f, -0.4f);
    return crossfaded(s, CITY);
}

Stereo wind(Random& rnd) {              // for roofs and free fall: gusts, and a faint whistle that follows them
    constexpr float SECONDS = 16, OVER = 2;
    Stereo s{Wave(samples(SECONDS + OVER)), Wave(samples(SECONDS + OVER))};
    Svf gust(0.35f);
    Wave force(s.l.size());
    for (float& f : force) f = std::clamp(0.65f + 75 * gust.lp(rnd.noise()), 0.25f, 1.3f);
    for (int c = 0; c < 2; c++) {
        Wave& out = c ? s.r : s.l;
        Svf body(300, 0.6f), edge(700, 4), flutter(11);
        for (size_t i = 0; i < out.size(); i++) {
            const float f = force[i], r = rnd.noise();
            if (i % 64 == 0) { body.tune(150 + 380 * f, 0.6f); edge.tune(380 + 520 * f + 30 * c, 4); }
            out[i] = f * f * (1.2f * body.lp(r) * (1 + 8 * flutter.lp(rnd.noise())) + 0.22f * edge.bp(r));
        }
    }
    return crossfaded(s, SECONDS);
}

}  // namespace synth

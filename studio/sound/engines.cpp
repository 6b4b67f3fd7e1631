#include "studio/sound/sounds.h"

// What drives: exhausts, rotor, propeller, tracks. Named like the vehicles, car and bike for all that have wheels.
namespace synth {

namespace {

struct Engine {
    std::string_view banks;             // one letter for each firing: the exhaust pipe it goes to
    float rpm;                          // at pitch 1
    float pulse_ms;                     // width of one exhaust pulse
    float pipe_m;                       // length of the pipe: short barks, long drones
    float muffler_hz;                   // what the muffler lets through
    float uneven;                       // how much the firings differ
    float rattle;                       // valves and belts
};
// The game plays the loop from pitch 0.7 (idling away) to 2: choose the rpm for the middle.
//                       banks          rpm   pulse pipe  muffler uneven rattle
constexpr Engine V8     {"LRRLRLLR",     1900, 1.3f, 1.9f, 1100, 0.10f, 0.20f};    // burbles: the banks fire in turns that limp
constexpr Engine TWIN   {"L.R.....",     2300, 1.3f, 0.9f, 1900, 0.12f, 0.14f};    // two beats and a gap
constexpr Engine MARINE {"LRRLRLLR",     2100, 0.6f, 0.5f, 2800, 0.32f, 0.22f};    // the exhaust gurgles under water
constexpr Engine RADIAL {"LRLRLRLRL",    1500, 0.9f, 0.6f, 1900, 0.14f, 0.10f};    // nine cylinders round one shaft: a rattling growl
constexpr Engine DIESEL {"LRLRLRLRLRLR", 1000, 1.1f, 0.9f, 1700, 0.30f, 0.75f};    // heavy, and it knocks

}  // namespace

// A pipe closed at the engine and open at the end: the pulse comes back upside down and a little duller.
struct Pipe {
    Delay way; float back, last = 0, soft = 0;
    Pipe(float metres, float back_) : way(2 * metres / 480), back(back_) {}              // hot gas: 480 m/s
    float step(float x) {
        soft += 0.35f * (way.step(last) - soft);
        return last = x - back * soft;
    }
};

static Wave engine(Random& rnd, const Engine& e) {
    constexpr int CYCLES = 48;                                        // two turns each; long enough not to sound stamped
    const int slots = int(e.banks.size());
    const int cycle = samples(120.0f / e.rpm), n = cycle * CYCLES;
    struct Firing { int at; float level; int bank; };
    std::vector<Firing> firings;
    std::vector<float> habit(slots);                                  // each cylinder has its own strength
    for (float& h : habit) h = 1 + 0.9f * e.uneven * rnd.gauss();
    for (int c = 0; c < CYCLES; c++)
        for (int k = 0; k < slots; k++)
            if (e.banks[k] != '.')
                firings.push_back({c * cycle + int((k + 0.035f * e.uneven * rnd.gauss()) * cycle / slots + cycle / (2 * slots)),
                                   habit[k] * (1 + 0.6f * e.uneven * rnd.gauss()), e.banks[k] == 'R'});
    const Wave hiss = noise_loop(rnd, n);
    Wave pulse[2] = {Wave(n), Wave(n)};
    for (const Firing& f : firings)
        for (int i = 0; i < cycle; i++) {                             // gas bursts out, then sucks back a little
            const float x = i * DT * 1000 / e.pulse_ms, p = 1.5f * (1 - std::exp(-7 * x)) * std::exp(-x) - 0.10f * x * std::exp(-0.35f * x);
            pulse[f.bank][(f.at + i) % n] += f.level * p;
        }
    Pipe left(e.pipe_m, 0.62f), right(e.pipe_m * 1.13f, 0.62f);
    Svf muffler_l(e.muffler_hz, 0.9f), muffler_r(e.muffler_hz * 1.1f, 0.9f), boom(95, 1.2f), throat(320, 1.5f), rattle(3300, 1.0f), top(7000), bottom(38);
    Wave w = seamless(n * DT, [&](int i, float) {
        const float l = pulse[0][i], r = pulse[1][i], gas = hiss[i];
        const float out_l = muffler_l.lp(left.step(l + 1.1f * gas * (std::abs(l) + 0.05f)));
        const float out_r = muffler_r.lp(right.step(r - 1.1f * gas * (std::abs(r) + 0.05f)));
        const float exhaust = out_l + 0.8f * out_r;                   // one tail pipe is a little farther
        const float intake = throat.bp(0.5f * (l + r) * (1 + 2.5f * gas));
        const float valves = rattle.bp(gas * (0.45f + std::min(1.5f, l + r)));
        return bottom.hp(top.lp(std::tanh(0.8f * (exhaust + 1.1f * boom.bp(exhaust) + intake)) + 2.2f * e.rattle * valves));
    });
    float mean = 0;
    for (float x : w) mean += x / n;
    for (float& x : w) x -= mean;
    return w;
}

Wave engine_car(Random& rnd) { return engine(rnd, V8); }
Wave engine_bike(Random& rnd) { return engine(rnd, TWIN); }

// The exhaust ends below the water: what it blows out comes up in bubbles.
Wave engine_boat(Random& rnd) {
    Wave w = unit(engine(rnd, MARINE));
    const int n = int(w.size());
    for (int bubble = 0; bubble < int(float(n) * DT * 46); bubble++) {
        const float hz = synth::glide(330, 1700, rnd.unit());
        Wave pop(samples(0.05f));
        for (size_t i = 0; i < pop.size(); i++) {                     // a bubble that rises sounds higher
            const float t = float(i) * DT;
            pop[i] = std::sin(TAU * hz * t * (1 + 5 * t)) * std::exp(-t * 90) * std::min(1.0f, t * 900);
        }
        const int at = rnd.below(n);
        const float level = 0.5f * rnd.range(0.3f, 1.0f) * (0.35f + std::abs(w[size_t(at)]));
        for (size_t i = 0; i < pop.size(); i++) w[(size_t(at) + i) % size_t(n)] += level * pop[i];
    }
    return w;
}

// Two wide blades: each slaps the air as it comes forward, and the turbine sings above them.
Wave engine_heli(Random& rnd) {
    constexpr float BEAT = 1 / 8.4f;                                  // s between the blades
    constexpr int BEATS = 36;
    const int beat = samples(BEAT), n = beat * BEATS;
    const Wave hiss = noise_loop(rnd, n);
    std::vector<float> force(BEATS);
    for (int k = 0; k < BEATS; k++) force[k] = (k % 2 ? 0.86f : 1.0f) * rnd.about(1, 0.07f);
    const float whole = 1 / (n * DT);                                 // tones fit the loop in whole turns
    const float turbine = std::round(1460 / whole) * whole, gear = std::round(2210 / whole) * whole;
    Svf chop(420, 0.6f), wash(1500, 0.6f), deep(120, 0.8f), intake(4200, 1.5f), bottom(32);
    return seamless(n * DT, [&](int i, float t) {
        const float x = float(i % beat) / float(beat), f = force[size_t(i / beat)], gas = hiss[i];
        const float slap = x < 0.1f ? 0.5f - 0.5f * std::cos(PI * x / 0.1f) : std::exp(-6.5f * (x - 0.1f));
        const float after = std::exp(-40 * (x - 0.38f) * (x - 0.38f));                           // the tail rotor's side answers
        const float thump = std::sin(TAU * 58 * BEAT * x * (1.15f - 0.3f * x)) * slap * std::min(1.0f, 12 * (1 - x));
        const float air = 1.8f * chop.bp(gas) * (slap + 0.3f * after) + 0.70f * wash.bp(gas) * (0.15f + slap * slap) + 0.5f * deep.lp(gas);
        const float whine = 0.030f * std::sin(TAU * turbine * t) + 0.018f * std::sin(TAU * gear * t) + 0.05f * intake.bp(gas);
        return bottom.hp(std::tanh(1.5f * f * (0.45f * thump + air)) + whine);
    });
}

// The exhaust growls, and three blades cut the air in step with it.
Wave engine_plane(Random& rnd) {
    Wave w = engine(rnd, RADIAL);
    const int turns = 2 * 48;                                         // of the shaft in the loop
    const Wave hiss = noise_loop(rnd, int(w.size()));
    Svf blade(700, 0.6f), wind(1700, 0.5f);
    const float loud = peak(w);
    const Wave cut = seamless(float(w.size()) * DT, [&](int i, float) {
        const float turn = float(i) / float(w.size()) * float(turns), pass = 0.5f + 0.5f * std::sin(TAU * 3 * turn);
        return 1.6f * blade.bp(hiss[i]) * pass * pass + 0.18f * std::sin(TAU * 3 * turn) + 0.35f * wind.bp(hiss[i]);
    });
    for (size_t i = 0; i < w.size(); i++) w[i] = 0.7f * w[i] / loud + 0.55f * cut[i % cut.size()];
    return w;
}

// Links fall onto the road one after the other, and some pins want grease.
Wave engine_tank(Random& rnd) {
    Wave w = unit(engine(rnd, DIESEL));
    const int n = int(w.size()), links = 52;
    for (int link = 0; link < links; link++) {
        Wave clank = ring(rnd, {{rnd.about(410, 0.12f), 0.07f, 1.0f}, {rnd.about(980, 0.1f), 0.05f, 0.6f}, {rnd.about(2300, 0.1f), 0.025f, 0.35f}});
        lay(clank, burst(rnd, {0.001f, 0.07f, 2600, 500, 90}), 0, 0.8f);
        if (link % 13 == 5) lay(clank, ring(rnd, {{rnd.about(1750, 0.05f), 0.11f, 0.5f}, {3100, 0.08f, 0.2f}}, 0.012f), 0.01f, 0.25f);
        const int at = int((float(link) + 0.12f * rnd.noise() + 0.5f) * float(n) / links);
        const float level = 0.75f * rnd.range(0.5f, 1.0f);
        for (size_t i = 0; i < clank.size(); i++) w[(size_t(at) + i) % size_t(n)] += level * clank[i];    // past the end is the start
    }
    return w;
}

}  // namespace synth

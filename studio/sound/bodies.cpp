/*
 * Builds the sounds of impact by laying short bursts of noise, falling tones and ringing partials
 * over each other in an empty Wave, each at its own offset in seconds. Bigger events reuse smaller
 * ones: gore starts from headshot, which lays a bone crack over a hit on flesh, and a fall is made
 * of thuds and a slap. Chance comes from the one Random that is passed along, so adding, dropping
 * or moving a draw changes what follows from the same seed.
 */
#include "studio/sound/sounds.h"

// Blows, falls and steps.
namespace synth {

static Wave rustle(Random& rnd, float seconds, float top) {     // cloth
    Wave w = burst(rnd, {seconds * 0.3f, seconds * 0.7f, top, top * 0.6f, 500});
    Svf slow(22);
    // Low-passed noise gives a slow, uneven level; scaled up and capped at 1.5, it lets the cloth
    // scrape in gusts without single peaks sticking out.
    for (float& x : w) x *= std::min(1.5f, std::abs(slow.lp(rnd.noise())) * 22);
    return unit(w);
}

Wave whoosh(Random& rnd) {              // an air swish without character: it serves a fist as well as a parachute
    const float seconds = rnd.about(0.36f, 0.12f), top = rnd.about(900, 0.15f);
    Wave w(samples(seconds));
    Svf a(400, 1.6f), b(400, 1.6f);
    for (size_t i = 0; i < w.size(); i++) {
        // The power of 0.8 pulls the peak forward: t^0.8 reaches 0.5 at t = 0.42, so the swish
        // swells faster than it dies away.
        const float t = float(i) / w.size(), rise = std::sin(PI * std::pow(t, 0.8f));
        if (i % 16 == 0) { a.tune(320 + top * rise * rise, 1.6f); b.tune(600 + 2.0f * top * rise * rise, 1.2f); }
        const float n = rnd.noise();
        w[i] = (a.bp(n) + 0.25f * b.bp(n)) * rise * rise * rise;
    }
    return w;
}

Wave thud(Random& rnd) {                // heavy body or blow
    Wave w;
    lay(w, burst(rnd, {0.002f, 0.22f, 240, 85, 45}), 0, 1.0f);
    lay(w, drop({rnd.about(150, 0.1f), 62, 0.012f, 0.09f, 0.002f}), 0, 0.4f);
    lay(w, burst(rnd, {0.001f, 0.07f, 2600, 450, 110}), 0, 0.8f);
    lay(w, rustle(rnd, 0.16f, 5000), 0.01f, 0.10f);
    saturate(w, 2.2f);
    trim_silence(w, -54);
    return w;
}

Wave slap(Random& rnd) {                // knuckles on a cheek
    Wave w;
    lay(w, burst(rnd, {0.0005f, 0.055f, 6000, 1100, 450, 1.1f}), 0, 1.0f);
    lay(w, burst(rnd, {0.0004f, 0.02f, 9000, 3000, 1400}), rnd.range(0.003f, 0.007f), 0.6f);
    lay(w, burst(rnd, {0.001f, 0.10f, 420, 140, 80}), 0, 0.6f);
    saturate(w, 2.0f);
    trim_silence(w, -54);
    return w;
}

Wave bone_crack(Random& rnd) {
    Wave w;
    float t = 0;
    for (int i = 0, n = 4 + rnd.below(4); i < n; i++) {         // a few dry fibres, then the break
        // The last crack but one is at full level: with n = 4 that is the third, and one weaker
        // splinter follows it.
        const float hz = rnd.range(800, 2300), level = i == n - 2 ? 1.0f : rnd.range(0.25f, 0.6f);
        lay(w, ring(rnd, {{hz, 0.022f, 0.9f}, {hz * 2.2f, 0.014f, 0.7f}, {hz * 3.7f, 0.009f, 0.5f}}, 0.0001f), t, level);
        lay(w, burst(rnd, {0.0002f, 0.012f, 9000, 3000, 900}), t, 0.7f * level);
        t += rnd.range(0.006f, 0.022f);
    }
    lay(w, burst(rnd, {0.001f, 0.07f, 420, 140, 80}), 0.01f, 0.35f);
    saturate(w, 1.6f);
    return w;
}

Wave headshot(Random& rnd) {
    Wave w = hit_flesh(rnd);
    lay(w, bone_crack(rnd), 0, 0.8f);
    lay(w, burst(rnd, {0.01f, 0.16f, 3600, 700, 400, 1.8f}), 0.03f, 0.5f);
    saturate(w, 1.5f);
    return w;
}

Wave gore(Random& rnd) {
    Wave w = headshot(rnd);
    // The spread grows with i: the first burst sits at exactly 0.05 s, the fifth anywhere from
    // about 0.25 to 0.41 s.
    for (int i = 0; i < 5; i++) lay(w, burst(rnd, {0.01f, rnd.range(0.06f, 0.14f), rnd.range(1500, 3500), 400, 200, 2.0f}), 0.05f + 0.07f * i * rnd.range(0.7f, 1.3f), 0.5f);
    lay(w, thud(rnd), 0.04f, 0.5f);
    trim_silence(w, -54);
    return w;
}

Wave body_fall(Random& rnd) {           // knees, trunk, arm
    Wave w;
    const float trunk = rnd.range(0.12f, 0.18f);
    lay(w, thud(rnd), 0, 0.45f);
    lay(w, thud(rnd), trunk, 1.0f);
    lay(w, burst(rnd, {0.003f, 0.30f, 130, 70, 35}), trunk, 0.6f);
    // The arm lands after the trunk, 0.19 to 0.30 s from the start.
    lay(w, slap(rnd), trunk + rnd.range(0.07f, 0.12f), 0.28f);
    lay(w, rustle(rnd, 0.45f, 4500), 0.02f, 0.25f);
    saturate(w, 1.5f);
    trim_silence(w, -50);
    return w;
}

// The heel comes down, the foot rolls, the toes follow 50 to 70 ms later.
static Wave step(Random& rnd, float body_hz, float heel_top, float roll, float toe, float roll_top) {
    Wave w;
    const float toe_s = rnd.range(0.05f, 0.07f);
    // One number sets the weight of the step: 115 from step_hard gives 345, 149.5 and 69 here.
    lay(w, burst(rnd, {0.001f, 0.07f, body_hz * 3.0f, body_hz * 1.3f, body_hz * 0.6f}), 0, 1.0f);
    lay(w, burst(rnd, {0.0005f, 0.030f, heel_top, heel_top * 0.3f, 160}), 0, 0.9f);
    lay(w, burst(rnd, {0.03f, 0.09f, roll_top, roll_top * 0.5f, 700}), 0.012f, roll);
    lay(w, burst(rnd, {0.0008f, 0.03f, heel_top * 1.3f, heel_top * 0.4f, 350}), toe_s, toe);
    trim_silence(w, -50);
    return w;
}
Wave step_hard(Random& rnd) { return step(rnd, 115, 2600, 0.05f, 0.5f, 4500); }
Wave step_sand(Random& rnd) {
    Wave w = step(rnd, 80, 900, 0.7f, 0.15f, 3600);
    Svf grain(160);
    // The factor moves between 0.5 and 2, so the sand never falls quite silent between grains.
    for (float& x : w) x *= 0.5f + std::min(1.5f, 9 * std::abs(grain.lp(rnd.noise())));          // grains, not a hiss
    return w;
}
Wave step_wood(Random& rnd) {
    Wave w = step(rnd, 135, 1900, 0.03f, 0.45f, 4000);
    // Laid on after step has trimmed its end, so the ring of the boards keeps its whole tail.
    lay(w, ring(rnd, {{rnd.about(205, 0.05f), 0.12f, 0.6f}, {rnd.about(430, 0.05f), 0.07f, 0.3f}, {rnd.about(890, 0.05f), 0.04f, 0.2f}}), 0, 0.8f);
    return w;
}

}  // namespace synth

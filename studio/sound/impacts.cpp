/*
 * Builds the sounds of blows, breakage, water and explosions out of noise bursts, ringing tones
 * and scattered small pieces. Each sound lays its parts into one wave by start time and level,
 * presses the mix with saturate and trims the quiet tail last. Nothing is kept between calls:
 * variety comes from the caller's Random, so an added or removed draw also changes what is drawn
 * after it. hit_wood, hit_concrete and car_bump serve as parts of crash or explosion too, so a
 * change to them is heard there.
 */
#include "studio/sound/sounds.h"

// What happens when something strikes something: bullets, cars, water, explosions.
namespace synth {

// Chips, splinters and shards that fly off and land: many small ones soon, few late.
static void debris(Random& rnd, Wave& w, int count, float from_s, float spread_s, float level, auto piece) {
    for (int i = 0; i < count; i++) {
        // Exponential spread: a draw of 0.5 gives t = 0.19, so about half the pieces start in the
        // first fifth of spread_s. The 0.97 keeps the logarithm finite even for a draw of 1, where
        // t ends a hair above 1.
        const float t = -std::log(1 - 0.97f * rnd.unit()) / 3.5f;
        // piece() runs anew for each piece, so no two need be alike. Late ones are weaker, down to
        // 0.4 of the level, and min stops the fall there.
        lay(w, piece(), from_s + spread_s * t, level * rnd.range(0.15f, 1.0f) * (1 - 0.6f * std::min(t, 1.0f)));
    }
}

// Thin sheet: the tones stand close and crooked, high ones die first.
static Wave sheet(Random& rnd, float lowest, int tones, float t60) {
    std::vector<Mode> m;
    float hz = lowest;
    for (int i = 0; i < tones; i++) {
        // The ring time is halved at 4000 Hz, and the fifth tone has half the strength of the
        // first.
        m.push_back({hz, rnd.about(t60, 0.3f) / (1 + hz / 4000), 0.8f / (1 + 0.25f * i)});
        hz *= rnd.range(1.13f, 1.42f);
    }
    return ring(rnd, m, 0.0003f);
}

Wave hit_metal(Random& rnd) {
    Wave w;
    lay(w, sheet(rnd, rnd.range(520, 1050), 12, 0.26f), 0, 0.55f);                        // a dent first, then the ring
    lay(w, burst(rnd, {0.0002f, 0.022f, 14000, 4000, 1200}), 0, 0.9f);
    lay(w, burst(rnd, {0.0004f, 0.070f, 1500, 260, 110}), 0, 1.0f);
    // Pressed only when all layers are in, so that they give way to each other as one blow. The
    // trim comes after, because pressing changes how the tail stands against the peak.
    saturate(w, 1.5f);
    trim_silence(w, -54);
    return w;
}

Wave hit_glass(Random& rnd) {
    auto shard = [&] {
        const float hz = rnd.range(2600, 8500);
        return ring(rnd, {{hz, rnd.range(0.03f, 0.13f), 0.6f}, {hz * rnd.range(1.4f, 1.7f), 0.05f, 0.4f}, {hz * rnd.range(2.1f, 2.6f), 0.03f, 0.25f}}, 0.0001f);
    };
    Wave w;
    lay(w, burst(rnd, {0.0003f, 0.09f, 15000, 5000, 1500}), 0, 1.0f);                     // the pane gives
    lay(w, sheet(rnd, 1100, 8, 0.09f), 0, 0.5f);
    debris(rnd, w, 55, 0.004f, 0.25f, 0.55f, shard);
    // The first shower has started its last shard by about 0.255 s, so this one, from 0.28 s at
    // the earliest, is heard as a second event.
    debris(rnd, w, 32, rnd.range(0.28f, 0.36f), 0.45f, 0.28f, shard);                     // and reaches the ground
    saturate(w, 1.4f);
    trim_silence(w, -54);
    return w;
}

Wave hit_concrete(Random& rnd) {
    Wave w;
    lay(w, burst(rnd, {0.0002f, 0.050f, 9000, 1200, 400}), 0, 1.0f);
    lay(w, burst(rnd, {0.0006f, 0.08f, 700, 200, 120}), 0, 0.6f);
    lay(w, burst(rnd, {0.006f, 0.24f, 4600, 1500, 700}), 0.004f, 0.10f);                  // dust
    debris(rnd, w, 16, 0.05f, 0.32f, 0.10f, [&] { return ring(rnd, {{rnd.range(1400, 5200), 0.016f, 0.8f}, {rnd.range(2500, 7500), 0.01f, 0.6f}}, 0.0001f); });
    saturate(w, 1.5f);
    trim_silence(w, -54);
    return w;
}

Wave hit_wood(Random& rnd) {
    // One draw sets all four tones: the piece of wood changes its size, but the ratios that make
    // it sound like wood stay.
    const float hz = rnd.range(210, 320);
    Wave w = ring(rnd, {{hz, 0.10f, 1.0f}, {hz * 2.3f, 0.07f, 0.7f}, {hz * 3.9f, 0.05f, 0.5f}, {hz * 6.1f, 0.03f, 0.4f}}, 0.0005f);
    lay(w, burst(rnd, {0.0003f, 0.03f, 7000, 1500, 400}), 0, 0.6f);
    debris(rnd, w, 9, 0.008f, 0.11f, 0.22f, [&] { return ring(rnd, {{rnd.range(900, 3200), 0.012f, 1.0f}}, 0.0001f); });
    saturate(w, 1.4f);
    trim_silence(w, -54);
    return w;
}

Wave hit_flesh(Random& rnd) {
    Wave w;
    lay(w, burst(rnd, {0.0015f, 0.13f, 320, 110, 60}), 0, 0.9f);
    lay(w, burst(rnd, {0.001f, 0.055f, 3800, 700, 180}), 0, 0.9f);
    lay(w, burst(rnd, {0.012f, 0.09f, 2400, 500, 350, 2.2f}), rnd.range(0.018f, 0.034f), 0.4f);      // wet
    saturate(w, 1.8f);
    trim_silence(w, -54);
    return w;
}

Wave bump(Random& rnd) {                // something light is knocked over, and falls
    Wave w;
    lay(w, burst(rnd, {0.001f, 0.12f, 900, 180, 70}), 0, 1.0f);
    lay(w, sheet(rnd, rnd.range(260, 420), 6, 0.10f), 0.001f, 0.45f);
    // Drawn once for both layers below, or the thud and the sheet would land apart.
    const float lands = rnd.range(0.13f, 0.19f);
    lay(w, burst(rnd, {0.001f, 0.08f, 1600, 300, 110}), lands, 0.5f);
    lay(w, sheet(rnd, rnd.range(420, 640), 5, 0.06f), lands, 0.25f);
    saturate(w, 2.2f);
    trim_silence(w, -54);
    return w;
}

Wave car_bump(Random& rnd) {            // a bumper gives and springs back
    Wave w;
    lay(w, burst(rnd, {0.002f, 0.24f, 260, 90, 45}), 0, 1.0f);
    lay(w, sheet(rnd, rnd.range(170, 240), 9, 0.20f), 0.002f, 0.55f);
    lay(w, burst(rnd, {0.001f, 0.10f, 4200, 600, 120}), 0, 0.7f);
    saturate(w, 2.0f);
    trim_silence(w, -54);
    return w;
}

Wave car_crunch(Random& rnd) {          // sheet metal folds in jerks; something breaks off
    Wave w;
    lay(w, burst(rnd, {0.002f, 0.50f, 210, 70, 35}), 0, 1.0f);
    lay(w, burst(rnd, {0.001f, 0.34f, 8500, 500, 90}), 0, 0.8f);
    for (int fold = 0; fold < 9; fold++) {
        // The jitter grows with the fold: the first is always at 0, the last falls between 0.17
        // and 0.36 s, at about a tenth of the first one's level.
        const float t = 0.035f * fold * rnd.range(0.6f, 1.3f), level = 0.8f * std::exp(-0.28f * fold);
        lay(w, sheet(rnd, rnd.range(160, 700), 10, 0.18f), t, 0.45f * level);
        lay(w, burst(rnd, {0.0006f, 0.05f, 9000, 1500, 350}), t, 0.8f * level);
    }
    debris(rnd, w, 14, 0.22f, 0.55f, 0.22f, [&] { return sheet(rnd, rnd.range(900, 3200), 5, 0.09f); });
    saturate(w, 2.6f);
    trim_silence(w, -54);
    return w;
}

Wave crash(Random& rnd) {               // street furniture goes to pieces
    Wave w = car_bump(rnd);
    lay(w, hit_wood(rnd), 0.012f, 0.6f);
    // The pieces are whole sounds, and each hit_wood brings nine chips of its own, so the count
    // weighs more than it seems.
    debris(rnd, w, 22, 0.03f, 0.5f, 0.5f, [&] { return rnd.chance(0.5f) ? hit_wood(rnd) : sheet(rnd, rnd.range(500, 2400), 6, 0.12f); });
    saturate(w, 1.8f);
    trim_silence(w, -54);
    return w;
}

Wave splash(Random& rnd) {
    auto bubble = [&] {                 // a bubble rises and its tone with it
        const float hz = rnd.range(380, 1500);
        // The second pitch lies above the first, so the tone climbs: from 1000 Hz to between 1500
        // and 2200.
        return drop({hz, hz * rnd.range(1.5f, 2.2f), 0.03f, rnd.range(0.03f, 0.08f), 0.003f});
    };
    Wave w;
    lay(w, burst(rnd, {0.004f, 0.25f, 420, 90, 50}), 0, 0.9f);
    lay(w, burst(rnd, {0.010f, 0.55f, 9000, 1400, 350}), 0, 1.0f);
    lay(w, burst(rnd, {0.14f, 0.9f, 7000, 2600, 1100}), 0.1f, 0.45f);                     // what went up comes down
    debris(rnd, w, 40, 0.05f, 0.8f, 0.14f, bubble);
    saturate(w, 1.5f);
    trim_silence(w, -54);
    return w;
}

Wave explosion(Random& rnd) {
    Wave w;
    lay(w, blast(0.006f), 0, 1.0f);
    lay(w, drop({rnd.about(105, 0.08f), 31, 0.06f, 0.8f, 0.002f}), 0.001f, 0.45f);
    lay(w, burst(rnd, {0.002f, 1.2f, 7500, 170, 28}), 0, 1.0f);
    lay(w, burst(rnd, {0.07f, 2.6f, 300, 80, 24}), 0.03f, 0.9f);                          // the fire ball rolls
    saturate(w, 2.6f);
    // Laid in after the heavy pressing, so the blast does not squash the rubble.
    debris(rnd, w, 45, 0.35f, 1.5f, 0.05f, [&] { return rnd.chance(0.6f) ? hit_concrete(rnd) : sheet(rnd, rnd.range(600, 2500), 6, 0.2f); });
    // The echo gets a copy of the first 0.3 s: the rubble starts at 0.35 s and stays out of it.
    // The wave must be at least that long here, or the copy would read past its end.
    lay(w, street_echo(rnd, Wave(w.begin(), w.begin() + samples(0.3f)), {0.11f, 2.4f, 0.15f, 6, 1500}), 0, 0.6f);
    saturate(w, 1.3f);
    trim_silence(w, -50);
    return w;
}

}  // namespace synth

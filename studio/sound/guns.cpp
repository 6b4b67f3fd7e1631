#include "studio/sound/sounds.h"

// Shots and the handling of guns. A shot near by is four things at once: the pressure jump, the push in the chest,
// the gas that hisses out and the street that answers. Far away the street is nearly all that is left.
namespace synth {

struct Gun {
    float jump_ms;                      // length of the pressure jump: more powder, longer
    float push_from, push_to, push_t60; // Hz, Hz, s
    float gas_top, gas_t60;             // Hz, s
    float snap;                         // bullet faster than sound: 0 to 1
    float action_s;                     // when the slide comes home; 0: worked by hand
    float drive;                        // how hard the recording is pressed
    float street_t60;                   // s
};

// The street must be short where the next shot follows soon: three voices of a name sound at once.
//                      jump   push             gas           snap  action drive street
static const Gun PISTOL {0.35f, 230, 78, 0.20f,  9000, 0.17f, 0.35f, 0.048f, 3.5f, 2.00f};   // dry and sharp
static const Gun SMG    {0.28f, 260, 98, 0.11f,  8000, 0.10f, 0.25f, 0.031f, 3.0f, 0.30f};   // a rattle of small ones
static const Gun RIFLE  {0.50f, 190, 62, 0.24f, 11000, 0.20f, 1.00f, 0.040f, 4.5f, 2.40f};   // splits the air
static const Gun SHOTGUN{0.95f, 150, 44, 0.36f,  6000, 0.28f, 0.10f, 0.0f,   5.0f, 2.60f};   // shoves

const std::vector<std::pair<std::string, const Gun*>>& guns() {
    static const std::vector<std::pair<std::string, const Gun*>> ALL = {
        {"pistol", &PISTOL}, {"smg", &SMG}, {"rifle", &RIFLE}, {"shotgun", &SHOTGUN}};
    return ALL;
}

// A small hard click of steel parts.
static Wave clack(Random& rnd, float hz, float t60, float weight) {
    Wave w = ring(rnd, {{rnd.about(hz, 0.06f), t60, 0.5f}, {rnd.about(hz * 1.83f, 0.06f), t60 * 0.7f, 0.45f},
                        {rnd.about(hz * 2.71f, 0.06f), t60 * 0.5f, 0.35f}, {rnd.about(hz * 4.2f, 0.06f), t60 * 0.35f, 0.25f}}, 0.0002f);
    lay(w, burst(rnd, {0.0002f, 0.012f, 12000, 3000, 900}), 0, 0.8f);
    lay(w, drop({220, 120, 0.01f, 0.035f}), 0, 0.35f * weight);
    return w;
}

// Steel sliding on steel or plastic.
static Wave scrape(Random& rnd, float seconds, float hz) {
    Wave w(samples(seconds));
    Svf band(hz, 1.4f), grain(90);
    for (size_t i = 0; i < w.size(); i++) {
        const float t = float(i) / w.size(), rough = 0.45f + std::abs(grain.lp(rnd.noise())) * 6;
        if (i % 32 == 0) band.tune(hz * (0.8f + 0.5f * t), 1.4f);
        w[i] = band.bp(rnd.noise()) * std::sin(PI * t) * rough;
    }
    return unit(w);
}

static Wave dry_shot(Random& rnd, const Gun& g, bool near) {
    // The crack is over after three thousandths of a second and stands alone above the rest. Nothing presses it.
    Wave w;
    lay(w, blast(rnd.about(g.jump_ms, 0.12f) * 0.001f), 0, 1.0f);
    lay(w, burst(rnd, {0.0001f, 0.009f + 0.006f * g.snap, 16000, 5000, 700}), 0, 0.75f + 0.25f * g.snap);
    lay(w, blast(g.jump_ms * 0.0013f), rnd.range(0.0035f, 0.006f), -0.30f);                        // the ground
    // Then the push and the gas: pressed, for a wall of air is what one feels, but 8 dB below.
    Wave body;
    lay(body, burst(rnd, {0.0012f, g.push_t60, g.push_from * 1.6f, g.push_to * 1.5f, g.push_to * 0.6f}), 0, 0.75f);      // mostly air, hardly a tone
    lay(body, drop({rnd.about(g.push_from, 0.08f), rnd.about(g.push_to, 0.05f), 0.012f, 0.5f * g.push_t60}), 0, 0.45f);
    lay(body, burst(rnd, {0.0006f, rnd.about(g.gas_t60, 0.1f), g.gas_top, 700, 160}), 0, 0.7f);
    saturate(body, 0.35f * g.drive);
    lay(w, unit(body), 0.0008f, 0.42f);
    if (near && g.action_s > 0) lay(w, clack(rnd, 1900, 0.03f, 0.2f), rnd.about(g.action_s, 0.08f), 0.08f);
    return w;
}

Wave gun_near(Random& rnd, const Gun& g) {
    Wave w = dry_shot(rnd, g, true);
    const bool rattles = g.street_t60 < 0.5f;                         // slow guns leave the street time to answer
    lay(w, street_echo(rnd, w, {0.021f, g.street_t60, rattles ? 0.20f : 0.30f, 6, rattles ? 4800.0f : 2600.0f}), 0, rattles ? 0.6f : 1.0f);
    trim_silence(w);
    return w;
}

// From 55 m on: the snap of a fast bullet comes first, then the dull report, then the echoes of the avenue.
Wave gun_far(Random& rnd, const Gun& g) {
    Wave report = dry_shot(rnd, g, false);
    dull(report, 1500); dull(report, 3200); thin(report, 70);
    Wave w;
    if (g.snap > 0.5f) {
        Wave snap = burst(rnd, {0.0004f, 0.03f, 7000, 2500, 700});
        lay(w, snap, 0, 0.16f);
    }
    lay(w, report, g.snap > 0.5f ? 0.055f : 0.0f, 1.0f);
    lay(w, street_echo(rnd, report, {rnd.range(0.07f, 0.10f), 1.1f + 0.9f * g.street_t60, 0.30f, 8, 2200}), 0, 1.0f);
    saturate(w, 1.5f);
    trim_silence(w, -56);
    return w;
}

Wave gun_thump(const Gun& g) { return drop({g.push_from * 0.7f, g.push_to * 0.75f, 0.02f, 0.8f * g.push_t60, 0.002f}); }

Wave reload_out(Random& rnd) {          // catch, then the magazine slides out
    Wave w;
    lay(w, clack(rnd, 2300, 0.025f, 0.1f), 0, 0.7f);
    lay(w, scrape(rnd, 0.13f, 2600), 0.02f, 0.35f);
    lay(w, clack(rnd, 900, 0.05f, 0.3f), 0.15f, 0.35f);
    return w;
}
Wave reload_in(Random& rnd) {           // slides in, then locks
    Wave w;
    lay(w, scrape(rnd, 0.10f, 2100), 0, 0.3f);
    lay(w, clack(rnd, 1250, 0.045f, 0.9f), 0.095f, 1.0f);
    lay(w, clack(rnd, 2900, 0.02f, 0.0f), 0.118f, 0.4f);
    return w;
}
Wave reload_slide(Random& rnd) {        // back against the spring, then home
    Wave w;
    lay(w, scrape(rnd, 0.09f, 3000), 0, 0.4f);
    lay(w, clack(rnd, 1700, 0.035f, 0.4f), 0.075f, 0.7f);
    lay(w, scrape(rnd, 0.05f, 3600), 0.14f, 0.35f);
    lay(w, clack(rnd, 1350, 0.055f, 0.8f), 0.18f, 1.0f);
    return w;
}
Wave pump(Random& rnd) {                // chk, chk
    Wave w;
    lay(w, scrape(rnd, 0.10f, 1500), 0, 0.7f);
    lay(w, clack(rnd, 950, 0.06f, 1.0f), 0.085f, 0.9f);
    lay(w, scrape(rnd, 0.09f, 1900), 0.19f, 0.7f);
    lay(w, clack(rnd, 800, 0.07f, 1.2f), 0.265f, 1.0f);
    return w;
}
Wave empty_click(Random& rnd) { return clack(rnd, 2600, 0.022f, 0.15f); }

}  // namespace synth

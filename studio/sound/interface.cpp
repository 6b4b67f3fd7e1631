#include "studio/sound/sounds.h"

// Sounds without a place: two-operator bells and sweeps, in keeping with the year 1986.
namespace synth {

static Wave bell(float hz, float t60, float bite) {
    Wave w(samples(t60));
    Osc carrier, modulator;
    for (size_t i = 0; i < w.size(); i++) {
        const float t = i * DT;
        const float m = modulator.sine(hz * 3.5f) * bite * fade60(t, 0.35f * t60);
        w[i] = carrier.sine(hz, m) * fade60(t, t60) * std::min(1.0f, t / 0.001f);
    }
    return w;
}

Wave ui_move(Random&) { return bell(note_hz(88), 0.07f, 0.9f); }

Wave ui_press(Random&) {                // a fifth down: the choice falls into place
    Wave w;
    lay(w, bell(note_hz(83), 0.10f, 1.2f), 0, 0.7f);
    lay(w, bell(note_hz(76), 0.22f, 1.6f), 0.035f, 0.9f);
    return w;
}

Wave pickup(Random&) {                  // two steps up a fifth
    Wave w;
    lay(w, bell(note_hz(76), 0.30f, 1.4f), 0, 0.7f);
    lay(w, bell(note_hz(83), 0.55f, 1.4f), 0.07f, 0.9f);
    return w;
}

// Time sinks into honey: everything slides down an octave and the treble closes.
static Wave sweep(Random& rnd, bool down) {
    const float seconds = 0.85f;
    Wave w(samples(seconds));
    Osc a, b, c;
    Svf top, air(900, 1.5f);
    for (size_t i = 0; i < w.size(); i++) {
        const float t = float(i) / w.size(), fall = down ? t : 1 - t, shape = std::sin(PI * std::pow(t, down ? 0.45f : 1.15f));
        const float hz = glide(220, 82, fall);
        if (i % 16 == 0) { top.tune(glide(5200, 260, fall), 1.6f); air.tune(glide(3200, 280, fall), 1.4f); }
        w[i] = shape * (top.lp(0.4f * (a.saw(hz) + b.saw(hz * 1.007f) + c.sine(hz / 2))) + 0.5f * air.bp(rnd.noise()));
    }
    fade_ends(w, 0.004f, 0.08f);
    return w;
}
Wave slowmo_in(Random& rnd) { return sweep(rnd, true); }
Wave slowmo_out(Random& rnd) { return sweep(rnd, false); }

}  // namespace synth

/*
 * Renders a score to a finished stereo mix. Each pitched part is synthesized note by note into a
 * stem of its own, shaped, measured and added at its target level to the mix and to the shared
 * echo and hall sends; drums are built from samples made on the spot. After the effects a slow
 * fader evens out the sections, and a last chain sets tone, loudness and peaks. One random
 * generator passes through all of it, so a seed repeats its result only while the order of the
 * draws stays the same.
 */
#include "studio/sound/measure.h"
#include "studio/sound/song.h"

// Plays a score: a few kinds of synthesizer, a drum machine, effects, the mix.
// Nobody turns the faders by ear: each part is brought to the loudness that its patch asks for.
namespace synth {

// Four singers a little apart in pitch and time. The mouth is open on long notes and round on short ones.
static void sing_note(Stereo& to, const Patch& p, const Note& n, float beat_s, int key_before, Random& rnd) {
    struct Vowel { float hz[4], db[4]; };
    constexpr Vowel AH{{760, 1180, 2800, 3600}, {0, -4, -15, -20}}, OH{{430, 800, 2700, 3500}, {0, -7, -20, -25}};
    const float held = n.len * beat_s, round = n.len < 0.6f ? 1.0f : 0.0f;
    for (int who = 0; who < 4; who++) {
        // Each singer differs in the size of the mouth, which scales the resonances by 0.95 to
        // 1.05, and in tuning, sway and lateness.
        const float size = 1 + 0.035f * (float(who) - 1.5f), off = 7 * rnd.gauss(), rate = rnd.range(4.9f, 5.9f), turn = rnd.range(0, TAU), late = 0.012f * std::abs(rnd.gauss());
        const float hz = note_hz(n.key), from = key_before ? note_hz(key_before) / hz : 1, pan = -0.75f + 0.5f * float(who);
        // Equal power: the squares of left and right add up to 1, so a voice is as strong at the
        // side as in the middle.
        const float left = std::cos(PI / 4 * (1 + pan)), right = std::sin(PI / 4 * (1 + pan));
        const size_t start = samples(n.at * beat_s + late), count = samples(held + 1.4f * p.amp.release);
        Osc cords;
        cords.phase = rnd.unit();
        Svf mouth[4], breath(2200, 0.6f);
        for (size_t i = 0; i < count && start + i < to.l.size(); i++) {
            const float t = i * DT;
            if (i % 16 == 0) {
                // For a short note round is 1 and o stays there. For a long one o falls from 1 to
                // about 0.37 after 70 ms.
                const float o = std::max(round, std::exp(-t / 0.07f));                               // each note opens from oh to ah
                for (int k = 0; k < 4; k++) mouth[k].tune(size * glide(AH.hz[k], OH.hz[k], o), k < 2 ? 8.0f : 11.0f);
            }
            const float sway = p.vibrato * std::min(1.0f, std::max(0.0f, (t - 0.2f) * 3)) * std::sin(TAU * rate * t + turn);
            // The exponent runs from 1 to 0, so the pitch starts on the previous note and glides
            // to its own. From 220 to 440 Hz it has reached about 341 after 30 ms.
            const float x = cords.saw(hz * std::exp2((off + sway) / 1200) * std::pow(from, std::exp(-t / 0.03f))) + 0.06f * rnd.noise();
            float y = 0.10f * breath.lp(x);
            // The levels follow round and not o, so within one note only the resonances'
            // frequencies move.
            for (int k = 0; k < 4; k++) y += gain(mix(AH.db[k], OH.db[k], round)) * mouth[k].bp(x);
            y *= n.force * n.force * p.amp.at(t, held);
            to.l[start + i] += left * y;
            to.r[start + i] += right * y;
        }
    }
}

// Adds one note to the stem. Kind 'f' is a pair of modulated sines without filter; the other kinds
// send two saws or two pulses through a low pass. A key_before of 0 means there is no note to
// slide from.
static void play_note(Stereo& to, const Patch& p, const Note& n, float beat_s, int key_before, float pan, Random& rnd) {
    const float held = n.len * beat_s, hz = note_hz(n.key), from = key_before && p.slide_s > 0 ? note_hz(key_before) / hz : 1.0f;
    const size_t start = samples(n.at * beat_s), count = samples(held + 1.4f * p.amp.release);
    Osc a, b, low;
    a.phase = rnd.unit(); b.phase = rnd.unit();
    Svf filter;
    // For saws and pulses spread is a detuning in cents. Kind 'f' reads the same field as the
    // ratio of modulator to carrier.
    const float apart = std::exp2(p.spread / 1200), left = std::cos(PI / 4 * (1 + pan)), right = std::sin(PI / 4 * (1 + pan)), level = n.force * n.force;
    float bend_hz = 1;
    for (size_t i = 0; i < count && start + i < to.l.size(); i++) {
        const float t = i * DT;
        if (i % 16 == 0) {
            // The sweep is in octaves and dies away with sweep_s, which must be above 0. Higher
            // notes open the filter further: the last factor is 0.8 at 150 Hz, 1 at 300 and 1.4 at
            // 600.
            const float open = p.cutoff * std::exp2(p.sweep * std::exp(-t / p.sweep_s) * (0.5f + 0.5f * n.force)) * (0.6f + 0.4f * hz / 300);
            if (p.kind != 'f') filter.tune(std::min(open, 15000.0f), p.q);
            const float sway = p.vibrato * std::min(1.0f, std::max(0.0f, (t - 0.25f) * 3)) * std::sin(TAU * 5.3f * t);      // only held notes sway
            bend_hz = hz * std::exp2(sway / 1200) * (p.slide_s > 0 ? std::pow(from, std::exp(-t / p.slide_s * 2)) : 1.0f);
        }
        float y;
        if (p.kind == 'f') {
            // High notes get less modulation, which keeps them from turning shrill: the last
            // factor is 1 up to 750 Hz and 0.7 at 1200.
            const float bite = p.sub * (0.4f + 0.8f * n.force) * (0.25f + 0.75f * std::exp(-t / p.sweep_s)) * std::min(1.0f, 600 / hz + 0.2f);
            const float m = b.sine(bend_hz * p.spread) * bite;
            // Called only to move low.phase on; the next line reads the phase itself.
            low.sine(bend_hz * 1.003f);                               // a second pair, one to one, gives the body
            y = 0.6f * a.sine(bend_hz, m) + 0.5f * std::sin(TAU * low.phase + 0.9f * n.force * std::exp(-t / (3 * p.sweep_s)) * std::sin(TAU * low.phase));
        } else {
            y = p.kind == 's' ? a.saw(bend_hz) + b.saw(bend_hz * apart) : a.pulse(bend_hz, 0.38f) + b.pulse(bend_hz * apart, 0.5f);
            // An octave below the note, except at 90 Hz and under: 110 Hz gets a 55 Hz sub, 80 Hz
            // keeps 80.
            y = filter.lp(0.5f * y) + p.sub * low.sine(bend_hz * (hz > 90 ? 0.5f : 1.0f));
        }
        y *= level * p.amp.at(t, held);
        to.l[start + i] += left * y;
        to.r[start + i] += right * y;
    }
}

static Wave metal_noise(Random& rnd, float t60, float bottom) {      // six squares that do not fit: cymbals of a machine
    static const float HZ[] = {245, 306, 365, 415, 437, 624};
    std::array<Osc, 6> o;
    Wave w(samples(t60));
    for (size_t i = 0; i < w.size(); i++) {
        for (int k = 0; k < 6; k++) w[i] += o[k].pulse(HZ[k] * 1.7f);
        w[i] = (w[i] * 0.25f + 0.7f * rnd.noise()) * fade60(i * DT, t60);
    }
    thin(w, bottom); thin(w, bottom);
    return unit(w);
}

static std::map<char, Wave> drum_kit(const Style& s, Random& rnd) {
    std::map<char, Wave> kit;
    // These references stay valid while more drums are added, since a std::map does not move its
    // entries.
    Wave& kick = kit['k'];
    lay(kick, drop({s.kick_hz * 4.5f, s.kick_hz, 0.016f, 0.38f, 0.0005f}), 0, 1.0f);
    lay(kick, burst(rnd, {0.0002f, 0.012f, 7000, 2000, 600}), 0, 0.35f);
    saturate(kick, 1.6f);
    Wave& snare = kit['s'];
    lay(snare, drop({s.snare_hz * 1.6f, s.snare_hz, 0.012f, 0.16f}), 0, 0.6f);
    lay(snare, ring(rnd, {{s.snare_hz * 1.78f, 0.12f, 1.0f}}), 0, 0.3f);
    lay(snare, burst(rnd, {0.0006f, 0.24f, 9500, 5000, 900}), 0, 0.9f);
    saturate(snare, 1.5f);
    Wave& clap = kit['c'];
    for (float t : {0.0f, 0.010f, 0.021f}) lay(clap, burst(rnd, {0.0005f, 0.018f, 4500, 2500, 700, 1.0f}), t, 0.8f);
    lay(clap, burst(rnd, {0.001f, 0.22f, 4200, 2200, 800, 1.0f}), 0.030f, 0.9f);
    kit['h'] = metal_noise(rnd, 0.07f, 6500);
    kit['o'] = metal_noise(rnd, 0.34f, 6000);
    kit['*'] = metal_noise(rnd, 2.2f, 3200);
    kit['~'] = metal_noise(rnd, 1.6f, 3200);                                                              // a cymbal, backwards
    // Reversed, it swells from the hit and is loudest at the end of the wave, 1.6 s later, so the
    // score must place it ahead of the beat it leads to.
    std::reverse(kit['~'].begin(), kit['~'].end());
    kit['m'] = burst(rnd, {0.012f, 0.05f, 12000, 8000, 5000});                                           // shaker
    kit['r'] = ring(rnd, {{1750, 0.05f, 1}, {2680, 0.04f, 0.7f}, {4200, 0.02f, 0.3f}}, 0.0002f);         // claves, rim
    kit['b'] = ring(rnd, {{562, 0.22f, 1}, {845, 0.20f, 0.9f}, {1690, 0.09f, 0.5f}, {2530, 0.06f, 0.35f}, {3370, 0.04f, 0.2f}}, 0.0003f);   // cowbell
    const float tom[] = {178, 128, 92};
    for (int k = 0; k < 3; k++) {
        Wave& w = kit[char('1' + k)];
        lay(w, drop({tom[k] * 1.9f, tom[k], 0.05f, 0.42f, 0.0008f}), 0, 1.0f);
        lay(w, burst(rnd, {0.0005f, 0.06f, 5000, 1200, 300}), 0, 0.35f);
        saturate(w, 1.4f);
    }
    auto skin = [&](float hz, float t60, float slap) {
        Wave w;
        lay(w, drop({hz * 1.12f, hz, 0.02f, t60, 0.0008f}), 0, 0.8f);
        lay(w, ring(rnd, {{hz * 1.6f, t60 * 0.5f, 0.5f}, {hz * 2.3f, t60 * 0.35f, 0.35f}, {hz * 3.1f, t60 * 0.2f, 0.2f}}), 0, 0.4f);
        lay(w, burst(rnd, {0.0004f, 0.025f, 6500, 2500, 700}), 0, slap);
        return w;
    };
    kit['g'] = skin(312, 0.26f, 0.25f);        // conga, open
    kit['G'] = skin(218, 0.32f, 0.2f);         // the larger one
    kit['l'] = skin(390, 0.08f, 0.8f);         // slap
    kit['t'] = skin(495, 0.30f, 0.6f);         // timbale
    return kit;
}

// Each lane that drum_kit fills needs an entry here, and the other way round. A key without a wave
// throws at kit.at, before the place is used.
struct DrumPlace { char lane; float level, pan; };
static const DrumPlace PLACES[] = {
    {'k', 1.00f, 0}, {'s', 0.85f, 0}, {'c', 0.55f, 0.1f}, {'h', 0.36f, 0.25f}, {'o', 0.34f, 0.25f}, {'*', 0.45f, -0.2f}, {'~', 0.40f, 0}, {'m', 0.22f, -0.4f}, {'r', 0.30f, -0.3f},
    {'b', 0.24f, 0.35f}, {'1', 0.80f, 0.4f}, {'2', 0.80f, 0.0f}, {'3', 0.85f, -0.4f}, {'g', 0.45f, -0.35f}, {'G', 0.45f, -0.2f}, {'l', 0.40f, -0.35f}, {'t', 0.50f, 0.4f}};

static Stereo play_drums(const Style& style, const Part& part, float beat_s, size_t n, Random& rnd) {
    const auto kit = drum_kit(style, rnd), second = drum_kit(style, rnd);      // cymbals are wide: each ear gets its own noise
    Stereo out{Wave(n), Wave(n)}, room{Wave(n), Wave(n)};
    Wave gate(n);
    for (const Note& hit : part) {
        const DrumPlace* p = std::find_if(std::begin(PLACES), std::end(PLACES), [&](const DrumPlace& x) { return x.lane == hit.key; });
        const Wave& w = kit.at(char(hit.key));
        const bool wide = std::string_view("ho*~mc").find(char(hit.key)) != std::string_view::npos;
        // Indexed up to w.size(), so both kits must give a lane the same length; they are built
        // with the same style.
        const Wave& w2 = wide ? second.at(char(hit.key)) : w;
        // The squares of 0.95 and 0.32 add up to about 1, so mixing two independent noises leaves
        // the level as it was.
        const float own = wide ? 0.95f : 1.0f, others = wide ? 0.32f : 0.0f;
        const size_t start = samples(std::max(0.0f, hit.at) * beat_s);
        const float level = p->level * hit.force * hit.force, l = level * std::cos(PI / 4 * (1 + p->pan)), r = level * std::sin(PI / 4 * (1 + p->pan));
        const bool big = hit.key == 's' || hit.key == 'c' || hit.key == 't' || (hit.key >= '1' && hit.key <= '3');
        for (size_t i = 0; i < w.size() && start + i < n; i++) {
            const float left = own * w[i] + others * w2[i], right = own * w2[i] + others * w[i];
            out.l[start + i] += l * left; out.r[start + i] += r * right;
            if (big) { room.l[start + i] += l * w[i]; room.r[start + i] += r * w[i]; }
        }
        // The maximum lets overlapping hits hold the gate open for each other. With gate_s at 0.2
        // it is 1 until 0.2 s, 0.5 at 0.215 and 0 at 0.23.
        if (big) for (int i = 0; i < samples(style.gate_s + 0.03f) && start + i < n; i++)        // open, then shut within 30 ms
            gate[start + i] = std::max(gate[start + i], std::min(1.0f, (style.gate_s + 0.03f - i * DT) / 0.03f));
    }
    Stereo hall = reverb(room, {2.6f, 0.8f, 6500, 220, 0.004f});
    compress(hall, -30, 4, 0.002f, 0.1f);                                                        // a wall, not a slope
    // The gate must follow the reverb: applied before, it would shape the hits and let the tail
    // ring on.
    for (size_t i = 0; i < n; i++) { hall.l[i] *= gate[i]; hall.r[i] *= gate[i]; }
    add(out, hall, 1.6f);
    return out;
}

// Each second sixteenth comes late, and the notes between stretch with it.
static float swung(float beat, float swing) {
    // part is the place within an eighth, and 0.5 is its second sixteenth. With a swing of 0.2,
    // beat 1.25 has part 0.5, which becomes 0.6, so it moves to 1.3. The eighths themselves stay
    // put.
    const float start = std::floor(beat * 2) / 2, part = (beat - start) * 2;
    return start + (part < 0.5f ? part * (1 + swing) : 1 - (1 - part) * (1 - swing)) / 2;
}

static Score with_swing(Score score, float swing) {
    if (swing > 0)
        for (auto& [name, part] : score.parts)
            for (Note& n : part) {
                // Taken before n.at changes. Moving both ends by the same rule keeps notes that
                // touched touching.
                const float end = swung(n.at + n.len, swing);
                n.at = swung(n.at, swing);
                n.len = end - n.at;
            }
    return score;
}

// A guitar's amplifier: it evens out what is loud, and its loudspeaker lets little treble through.
static void amplify(Stereo& stem, float drive) {
    // Scaling to a peak of 1 makes drive bite alike on soft and loud stems; one factor for both
    // sides keeps the balance. The level is not restored, since play sets it afterwards.
    const float loud = std::max(peak(stem.l), peak(stem.r)) + 1e-9f;
    for (Wave* w : {&stem.l, &stem.r}) {
        scale(*w, 1 / loud);
        saturate(*w, drive);
        dull(*w, 4600), dull(*w, 5200);
    }
}

// The score needs a part named drums, if only an empty one, and at least one section. Other parts
// except choir must have a patch in the band. The 2 s added to the length leave room for tails.
Stereo play(const Style& style, const Score& written, uint64_t seed) {
    const Score score = with_swing(written, style.swing);
    Random rnd(seed ^ 0xBEEF);
    const float beat_s = 60 / score.bpm;
    const size_t n = samples(score.beats * beat_s + 2.0f);
    Stereo mix{Wave(n), Wave(n)}, to_echo = mix, to_hall = mix;
    Wave kicks(n);                                      // how long ago the last kick was, as a fading 1
    // A new kick overwrites the fading of the one before, so the dip starts afresh. With a duck of
    // 0.4, a stem falls to 0.6 at the kick and recovers from there.
    for (const Note& hit : score.parts.at("drums"))
        if (hit.key == 'k') for (int i = 0, at = samples(hit.at * beat_s); i < samples(0.35f) && at + i < int(n); i++) kicks[at + i] = std::exp(-i * DT / 0.09f);

    for (const auto& [name, part] : score.parts) {
        if (name == "drums") continue;
        static const Patch CHOIR{'v', 0, 0, 0, 0, 0, 1, {0.045f, 0.50f, 0.90f, 0.22f}, 22, 0.03f, -6.5f, 0.35f, 0.12f, 0.45f, 0.0f, 180};
        const Patch& p = name == "choir" ? CHOIR : style.band.at(name);
        Stereo stem{Wave(n), Wave(n)};
        int before = 0;
        for (size_t i = 0; i < part.size(); i++) {
            Note note = part[i];
            note.at = std::max(0.0f, note.at + rnd.gauss() * 0.003f / beat_s);                   // nobody is a clock; 3 ms
            // Bass and lead stay in the middle, the arp wanders across in about nine beats, and
            // other notes take turns at four places from -0.75 to 0.75.
            const float pan = name == "bass" || name == "lead" ? 0 : name == "arp" ? 0.7f * std::sin(0.7f * note.at) : (int(i) % 4 - 1.5f) * 0.5f;
            if (p.kind == 'v') sing_note(stem, p, note, beat_s, before, rnd);
            else play_note(stem, p, note, beat_s, before, pan, rnd);
            before = note.key;
        }
        if (p.drive > 0) amplify(stem, p.drive);
        thin(stem.l, p.bottom_hz); thin(stem.r, p.bottom_hz);
        for (size_t i = 0; i < n; i++) { const float k = 1 - p.duck * kicks[i]; stem.l[i] *= k; stem.r[i] *= k; }
        if (p.chorus > 0) stem = chorus(stem, 0.55f, 0.0028f, p.chorus);
        // Measured after drive, ducking and chorus, so the level holds for what is heard. A stem
        // at -30 whose patch asks for -6 gets +6 dB. The sends below use the same k and follow
        // along.
        const float k = gain(-18 + p.level - loudness(stem));
        add(mix, stem, k);
        add(to_echo, stem, k * p.echo);
        add(to_hall, stem, k * p.hall);
    }
    if (!style.beats.empty()) {
        Stereo drums = play_drums(style, score.parts.at("drums"), beat_s, n, rnd);
        compress(drums, -14, 2.5f, 0.008f, 0.12f);
        add(mix, drums, gain(-18 - 3.5f - loudness(drums)));
    }

    const Stereo echoes = echo(to_echo, 0.75f * beat_s, 0.38f, 3800);                            // dotted eighth
    add(mix, echoes);
    // Must come before the reverb below, so that the echoes stand in the hall too.
    add(to_hall, echoes, 0.3f);
    add(mix, reverb(to_hall, {style.hall_s, 1.0f, 5200, 250, 0.022f}), 1.2f);

    // A hand on the fader, as at a station: whoever turns the radio on hears music at once, so no part lies far below the
    // loudest one.
    const std::vector<float> level = part_levels(score, mix);
    const float least = *std::max_element(level.begin(), level.end()) - 3;
    // Lifts a section that lies more than 3 dB under the loudest, then leans by its energy. With
    // the loudest at -18, one at -24 gets +3 dB; an energy of 1 adds 0.6 dB, and one below 0.6
    // takes some away.
    const auto wanted = [&](size_t k) { return gain(std::max(0.0f, least - level[k]) + 1.5f * (score.sections[k].energy - 0.6f)); };
    float fader = wanted(0);
    for (size_t i = 0, k = 0; i < n; i++) {
        while (k + 1 < score.sections.size() && float(i) * DT / beat_s >= 4.0f * score.sections[k + 1].bar) k++;
        // Moves 2 % of the way every 64 samples, so a new section fades in rather than jumps. The
        // local mix hides the function of that name, hence the namespace.
        if (i % 64 == 0 && k + 1 < score.sections.size()) fader = synth::mix(fader, wanted(k), 0.02f);       // the last chord rings out
        mix.l[i] *= fader; mix.r[i] *= fader;
    }

    thin(mix.l, 28); thin(mix.r, 28);
    // The copy keeps only the treble, so adding it back lifts the top and leaves the rest nearly
    // alone.
    Stereo air = mix;                                   // the year is 1986: records glitter
    thin(air.l, 4500); thin(air.r, 4500);
    add(mix, air, 0.7f);
    // Compressing and limiting shift the loudness, so the second pass measures again and corrects
    // it. The limiter ends each pass, because the gain before it can push peaks back over the
    // ceiling.
    for (int pass = 0; pass < 2; pass++) {              // glue, then the level of the station
        const float k = gain(-16 - loudness(mix));
        scale(mix.l, k); scale(mix.r, k);
        if (!pass) compress(mix, -13, 1.8f, 0.02f, 0.2f);
        limit(mix, gain(-3.5f));                         // between the samples and in the encoder a peak gains up to 2.5 dB
    }
    fade_ends(mix.l, 0, 1.5f); fade_ends(mix.r, 0, 1.5f);
    return mix;
}

}  // namespace synth

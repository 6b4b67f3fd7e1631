/*
 * Turns a score and its recording into figures, and the figures into a list of faults. Four judges
 * fill one Figures between them: three read the score alone, the fourth also listens to the sound.
 * check_song runs all four and holds the result against fixed limits, while roughness needs only
 * the first three and gives one number, lower being better, so drafts can be ranked before there
 * is any sound. Times in the score are in beats, four to a bar, and chords and voicings belong
 * together by index.
 */
#include "studio/sound/measure.h"
#include "studio/sound/song.h"
#include <set>

// Judges a song by what can be counted: the tune, the voices, the mix. It cannot say whether the song is any good.
namespace synth {

// Mostly counts and sums that the judges add to, so each verdict has to start from a fresh one.
// low and high start at the wrong ends so that the first note sets both.
struct Figures {
    // Tune
    int low = 127, high = 0, notes = 0, outside = 0, repeats = 0, open_leaps = 0, leaps = 0;
    float steps = 0, on_chord = 0, silence = 0, rubs = 0;
    // Refrain: its first two bars shall come again note for note and hold one leap; its highest note is kept for one moment
    int hook_leaps = 0, summits = 0; bool returns = false;
    // Voices
    float moved = 0; int worst = 0, parallels = 0;
    // Recording
    float lufs = 0, true_peak = 0, crest = 0, tilt = 0, width = 0, tempo_off = 0, key_fit = 0, contrast = 0, quietest = 0;
};

// Needs a lead of at least two notes, since the share of steps is taken over size - 1 intervals.
static void judge_tune(Figures& f, const Score& s) {
    const Part& t = s.parts.at("lead");
    int strong = 0, good = 0, small = 0;
    float held = 0, rub = 0;
    for (size_t i = 0; i < t.size(); i++) {
        // The small push forward gives a note at 3.995 the chord that starts at 4, not the one
        // that is ending.
        const Chord& c = s.chord_at(t[i].at + 0.01f);
        const int pc = t[i].key % 12;
        f.low = std::min(f.low, t[i].key); f.high = std::max(f.high, t[i].key); f.notes++;
        f.outside += !has(c.scale, pc);
        // Weighty notes are those on the first or third beat of a bar, or those held for 0.9 beats
        // or more; only they are asked to be chord tones.
        if (std::abs(t[i].at - std::round(t[i].at / 2) * 2) < 0.01f || t[i].len >= 0.9f) { strong++; good += has(c.tones, pc); }
        held += t[i].len;
        // The chord's place in the array finds its voicing. A distance of 1 or 11 within the
        // octave is a semitone clash: 72 against 71 gives 1, 72 against 61 gives 11. The break
        // lets a note count once however many voices it clashes with, and chord tones and short
        // passing notes are forgiven.
        for (int key : s.voicings[&c - s.chords.data()]) if (const int d = std::abs(t[i].key - key) % 12; d == 1 || d == 11) { if (!has(c.tones, pc) && t[i].len > 0.4f) rub += t[i].len; break; }
        if (!i) continue;
        const int d = t[i].key - t[i - 1].key;
        small += std::abs(d) <= 2; f.repeats += d == 0; f.leaps += std::abs(d) >= 5;
        // A leap of 7 or more is open when the tune goes on by more than 2 in the same direction:
        // 60, 67, 71 counts, 60, 67, 65 does not. The last note has no successor to judge by.
        if (std::abs(d) >= 7 && i + 1 < t.size()) { const int e = t[i + 1].key - t[i].key; f.open_leaps += d * e > 0 && std::abs(e) > 2; }
        f.silence = std::max(f.silence, t[i].at - t[i - 1].at - t[i - 1].len);
    }
    f.steps = 100.0f * small / (t.size() - 1); f.on_chord = 100.0f * good / std::max(1, strong); f.rubs = 100 * rub / held;
}

// Looks at the first section named chorus, which must exist.
static void judge_refrain(Figures& f, const Score& s) {
    const Section& refrain = *std::find_if(s.sections.begin(), s.sections.end(), [](const Section& x) { return x.name == "chorus"; });
    const auto part = [&](float from, float beats) {
        std::vector<std::pair<int, int>> notes;                       // sixteenths since then, key
        for (const Note& n : s.parts.at("lead"))
            if (n.at > 4 * refrain.bar + from - 0.01f && n.at < 4 * refrain.bar + from + beats - 0.01f) notes.push_back({int(std::lround((n.at - 4 * refrain.bar - from) * 4)), n.key});
        return notes;
    };
    // Eight beats are two bars. Times are counted from the start of each window, so the hook can
    // be compared directly with bars 3 and 4 or bars 5 and 6; lengths and force play no part.
    const auto hook = part(0, 8), whole = part(0, 4.0f * refrain.bars);
    f.returns = hook == part(8, 8) || hook == part(16, 8);
    for (size_t i = 1; i < hook.size(); i++) f.hook_leaps += std::abs(hook[i].second - hook[i - 1].second) >= 5;
    int top = 0;
    for (const auto& [at, key] : whole) top = std::max(top, key);
    for (const auto& [at, key] : whole) f.summits += key == top;
}

// Expects the voices of each chord from low to high, as lead_voices leaves them, so that the gaps
// below are not negative.
static void judge_voices(Figures& f, const Score& s) {
    int changes = 0;
    for (size_t i = 1; i < s.voicings.size(); i++) {
        const auto &a = s.voicings[i - 1], &b = s.voicings[i];
        if (a == b) continue;
        changes++;
        for (int k = 0; k < 4; k++) {
            f.moved += std::abs(b[k] - a[k]); f.worst = std::max(f.worst, std::abs(b[k] - a[k]));
            // Two voices are parallel when both move by the same step and lay a fifth, an octave
            // or a unison apart: 48 and 55 going to 50 and 57 count once.
            for (int j = 0; j < k; j++) { const int gap = (a[k] - a[j]) % 12; f.parallels += b[k] != a[k] && b[k] - a[k] == b[j] - a[j] && (gap == 7 || gap == 0); }
        }
    }
    // The mean for one voice at one change: steps of 0, 1, 2 and 1 give 1 semitone. Repeated
    // voicings do not water it down.
    f.moved /= 4.0f * std::max(1, changes);
}

std::vector<float> part_levels(const Score& s, const Stereo& sound) {
    // 240 / bpm is the length of a bar in seconds, so each value of the curve stands for one bar.
    const std::vector<float> bars = loudness_curve(sound, 240 / s.bpm);
    std::vector<float> level;
    for (const Section& x : s.sections) {
        // Loudness is averaged as power, not as decibels. The tiny start keeps the logarithm
        // finite at about -90 dB when a section has no sound.
        float power = 1e-9f;
        for (int b = x.bar; b < x.bar + x.bars && b < int(bars.size()); b++) power += std::pow(10.0f, bars[b] / 10) / x.bars;
        level.push_back(10 * std::log10(power));
    }
    return level;
}

// Does the recording still hold what the score says? Tempo from the spacing of the onsets, key from the pitch classes.
static void judge_recording(Figures& f, const Score& s, const Stereo& sound) {
    const Measures m = measure(sound);
    f.lufs = m.lufs; f.true_peak = m.true_peak; f.crest = m.crest; f.width = m.width;
    Wave mid(sound.l.size());
    for (size_t i = 0; i < mid.size(); i++) mid[i] = 0.5f * (sound.l[i] + sound.r[i]);

    std::vector<float> onset, last(512);
    std::array<double, 12> pitch{};
    std::array<double, 10> octave{};                    // from 31 Hz
    for (size_t at = 0; at + 1024 < mid.size(); at += 441) {
        const auto sp = spectrum(mid, at, 1024);
        float rise = 0;
        // Only bins that grow louder add to the onset; the logarithm lets quiet entries count
        // beside loud ones. last must be updated in the same pass, as it is the frame the next one
        // is compared with.
        for (int j = 1; j < 400; j++) { const float l = std::log1p(1000 * sp[j]); rise += std::max(0.0f, l - last[j]); last[j] = l; }
        onset.push_back(rise);
    }
    for (size_t at = 0; at + 16384 < mid.size(); at += 16384) {
        const auto sp = spectrum(mid, at, 16384);
        int up = 0;                                     // the last refrains lie in a key of their own
        // Later sections overwrite earlier ones, so the last one begun wins. A window that starts
        // less than a beat before a section already counts as part of it.
        for (const Section& x : s.sections) if (at * DT * s.bpm / 60 > 4.0f * x.bar - 1) up = x.up;
        for (int j = 12; j < 8000; j++) {
            const double hz = j * RATE / 16384.0, e = double(sp[j]) * sp[j];
            octave[std::clamp(int(std::log2(hz / 31.25)), 0, 9)] += e;
            // 440 Hz gives key 69 and pitch class 9. Taking off `up` folds a raised refrain back:
            // a sounding 71 with up = 2 is counted as 69.
            if (hz > 130 && hz < 1100) pitch[int(std::lround(12 * std::log2(hz / 440) + 69 - up)) % 12] += e;
        }
    }
    float mean = 0;
    for (float o : onset) mean += o / onset.size();
    float best = -1e9f, tempo = 0;
    // Compares the onset curve with itself one, two and four beats later and keeps the tempo where
    // it agrees best. Subtracting the mean stops a merely busy song from scoring well at any lag.
    // At 120 beats a minute the lag is 50 steps.
    for (float bpm = s.bpm * 0.85f; bpm < s.bpm * 1.18f; bpm += 0.25f) {
        const float lag = 6000 / bpm;                   // one beat in steps of 10 ms
        float sum = 0;
        for (size_t i = 0; i + size_t(4 * lag) + 2 < onset.size(); i++)
            for (int k : {1, 2, 4}) { const float x = i + k * lag; sum += (onset[i] - mean) * (mix(onset[size_t(x)], onset[size_t(x) + 1], x - size_t(x)) - mean); }
        if (sum > best) { best = sum; tempo = bpm; }
    }
    f.tempo_off = std::abs(tempo - s.bpm);
    double in = 0, all = 0;                             // share of pitch energy on the seven notes of the key
    for (int k = 0; k < 12; k++) {
        // A minor key is measured by its relative major, three semitones up: A minor, tonic 9, is
        // read from 12, which is C. Adding 24 keeps the remainder from going negative.
        const int d = (k - (s.minor ? s.tonic + 3 : s.tonic) + 24) % 12;
        all += pitch[k]; if (d == 0 || d == 2 || d == 4 || d == 5 || d == 7 || d == 9 || d == 11) in += pitch[k];
    }
    f.key_fit = float(100 * in / all);
    double sx = 0, sy = 0, sxx = 0, sxy = 0;            // slope of the spectrum from 60 Hz to 8 kHz
    // Each octave is twice as wide as the one below and so gathers 3.01 dB more from an even
    // spectrum; taking that off makes white noise come out flat. The line is then fitted through
    // seven octaves by least squares.
    for (int k = 1; k < 8; k++) { const double y = 10 * std::log10(octave[k] + 1e-12) - 3.01 * k; sx += k; sy += y; sxx += k * k; sxy += k * y; }
    f.tilt = float((7 * sxy - sx * sy) / (7 * sxx - sx * sx));
    const std::vector<float> level = part_levels(s, sound);
    std::map<std::string, std::pair<float, int>> by_name;
    // The last section is left out, as it is only the ringing chord.
    for (size_t i = 0; i + 1 < s.sections.size(); i++) by_name[s.sections[i].name].first += level[i], by_name[s.sections[i].name].second++;
    f.contrast = by_name["chorus"].first / by_name["chorus"].second - by_name["verse"].first / by_name["verse"].second;
    f.quietest = *std::min_element(level.begin(), level.end() - 1) - *std::max_element(level.begin(), level.end());
}

// A hook that does not return costs 60, more than most other slips. Steps below 60 % and a range
// below 12 semitones cost gradually: 50 % steps add 3, a range of 9 adds 6.
float roughness(const Score& s) {
    Figures f;
    judge_tune(f, s); judge_refrain(f, s); judge_voices(f, s);
    return 60.0f * !f.returns + 15.0f * std::abs(f.hook_leaps - 1) + 15.0f * (f.summits - 1) + f.rubs + 100.0f * (f.open_leaps + 0.1f * f.repeats) / f.notes
         + 3.0f * f.parallels + 20.0f * f.outside + std::max(0.0f, 60 - f.steps) * 0.3f + std::max(0, 12 - (f.high - f.low)) * 2.0f;
}

Verdict check_song(const Style& style, const Score& s, const Stereo& sound) {
    Figures f;
    judge_tune(f, s); judge_refrain(f, s); judge_voices(f, s); judge_recording(f, s, sound);
    Verdict v;
    char text[900];
    std::snprintf(text, sizeof text,
        "  tune: %d notes, keys %d to %d, steps %.0f %%, repeats %d, leaps %d (%d not answered), weighty notes on the chord %.0f %%, rubbing %.1f %%, outside the scale %d, longest rest %.1f beats\n"
        "  voices: %.2f semitones a change, most %d, parallel fifths and octaves %d\n"
        "  recording: %.1f LUFS, true peak %.1f dB, crest %.1f dB, slope %.1f dB an octave, correlation %.2f, tempo off by %.2f, in the key %.0f %%, chorus over verse %+.1f dB, quietest part %+.1f dB, %.0f s\n"
        "  refrain: comes again %d, leaps %d, summits %d\n",
        f.notes, f.low, f.high, f.steps, f.repeats, f.leaps, f.open_leaps, f.on_chord, f.rubs, f.outside, f.silence, f.moved, f.worst, f.parallels,
        f.lufs, f.true_peak, f.crest, f.tilt, f.width, f.tempo_off, f.key_fit, f.contrast, f.quietest, sound.l.size() * DT, f.returns, f.hook_leaps, f.summits);
    v.text = text;
    // Limits that grow with the song use whole division: 100 notes allow 3 open leaps, 40 chords
    // allow 5 parallels. A beat is only demanded of styles that have drums. All rules are tested,
    // so the verdict names each fault and not just the first.
    const struct { bool wrong; const char* what; } RULES[] = {
        {!f.returns || f.hook_leaps != 1 || f.summits != 1, "nobody hums the refrain"}, {f.quietest < -4, "a part is too quiet"}, {sound.l.size() * DT < 130, "it ends too soon"},
        {f.outside > 0, "the tune leaves the scale"}, {f.on_chord < 75, "weighty notes miss the chord"}, {f.rubs > 4, "the tune rubs against the pad"},
        {f.steps < 40, "the tune jumps about"}, {f.high - f.low < 9, "the tune hardly moves"}, {f.high - f.low > 23, "nobody could sing this"},
        {f.open_leaps > f.notes / 30, "leaps are not answered"}, {f.repeats > f.notes / 4, "the tune stands still"},
        {f.moved > 3, "voices jump"}, {f.parallels > int(s.chords.size()) / 8, "parallel fifths"},
        {std::abs(f.lufs + 16) > 0.7f, "wrong loudness"}, {f.true_peak > -0.5f, "too near to full scale"}, {f.crest < 9 || f.crest > 20, "pressed flat or full of spikes"},
        {f.tilt < -8.5f || f.tilt > -3, "dull or shrill"}, {f.width < 0.2f, "falls apart in mono"}, {f.tempo_off > 1 && !style.beats.empty(), "no clear beat"}, {f.key_fit < 70, "no clear key"}, {f.contrast < 0.5f, "the chorus does not lift"}};
    for (const auto& r : RULES) if (r.wrong) v.faults.push_back(r.what);
    return v;
}

}  // namespace synth

/*
 * Writes a whole score from a style, a song number and a seed. The form gives the sections, the
 * harmony puts chords under them, and lead_voices picks four keys for each chord; only then can
 * the parts be written, because bass, accompaniment and tune look up chords and voicings by beat.
 * Voicings share their index with the chords, so the chord list must not change once the voices
 * are set. compose repeats this for sixty seeds and keeps the draft that roughness likes best.
 */
#include "studio/sound/song.h"
#include <sstream>

// From a song's number to its score: form, harmony, voices, bass, accompaniment, drums. The tune has a room of its own.
namespace synth {

// Takes the chords in order and returns the first that ends after the beat; a beat within 0.001 of
// the end belongs to the next chord, and a beat past the song gets the last. The reference points
// into `chords`, and callers subtract chords.data() from its address to find the matching voicing,
// so it must not become a copy.
const Chord& Score::chord_at(float beat) const {
    for (const Chord& c : chords) if (beat < c.at + c.len - 0.001f) return c;
    return chords.back();
}

// ---- Harmony

static std::string letter(int key) {
    static const char* const LETTERS[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    return LETTERS[mod12(key)];
}

// Reads a chord written in C major or A minor and moves it by `shift`. "Am7/G" with shift 2
// becomes tones 11, 2, 6, 9 over bass 9 and is named "Bm7/A". Tones keep the order of the table:
// others rely on the root at 0, the third or its substitute at 1 and the fifth at 2. A quality
// that is not in the table throws.
static Chord read_chord(const std::string& word, int shift) {
    static const std::map<std::string, std::vector<int>> KINDS = {
        {"", {0, 4, 7}}, {"m", {0, 3, 7}}, {"7", {0, 4, 7, 10}}, {"maj7", {0, 4, 7, 11}}, {"m7", {0, 3, 7, 10}}, {"sus4", {0, 5, 7}},
        {"7sus4", {0, 5, 7, 10}}, {"add9", {0, 4, 7, 2}}, {"m9", {0, 3, 7, 10, 2}}, {"maj9", {0, 4, 7, 11, 2}}, {"m7b5", {0, 3, 6, 10}}, {"6", {0, 4, 7, 9}}, {"m6", {0, 3, 7, 9}}};
    static const int LETTERS[] = {9, 11, 0, 2, 4, 5, 7};
    auto read_root = [&](const std::string& s, size_t& i) {
        // The result may be -1 or 12, as for "Cb" or "B#"; callers bring it back with mod12.
        int pc = LETTERS[s[i++] - 'A'];
        if (i < s.size() && s[i] == '#') { pc++; i++; } else if (i < s.size() && s[i] == 'b') { pc--; i++; }
        return pc;
    };
    size_t i = 0;
    Chord c{};
    const int root = read_root(word, i);
    const size_t slash = word.find('/');
    const std::string quality = word.substr(i, slash == std::string::npos ? slash : slash - i);
    const std::vector<int>& kind = KINDS.at(quality);
    for (int t : kind) c.tones.push_back(mod12(root + t + shift));
    // Without a slash this wraps round to 0 and is not used.
    size_t j = slash + 1;
    c.bass = slash == std::string::npos ? c.tones[0] : mod12(read_root(word, j) + shift);
    c.name = letter(root + shift) + quality + (slash == std::string::npos ? "" : "/" + letter(c.bass));
    // The white keys, but a black key of the chord takes the place of its neighbour: a raised third of the one below.
    std::vector<int> scale = {0, 2, 4, 5, 7, 9, 11};
    // Worked out before the shift, while the white keys are still the home scale. E major brings 8
    // as its major third, so 7 goes; Bb brings 10 as its root, so 11 goes.
    for (int t : kind) {
        const int pc = mod12(root + t);
        if (!has(scale, pc)) { std::erase(scale, mod12(pc + (t == 4 ? -1 : 1))); scale.push_back(pc); }
    }
    for (int pc : scale) c.scale.push_back(mod12(pc + shift));
    return c;
}

// What a record has after its last refrain: a middle part over new chords, a moment without the band, and the refrain
// again, a tone higher.
static std::vector<SectionRow> whole_form(const Style& style) {
    std::vector<SectionRow> rows = style.form;
    // A copy, not a reference: the rows added below may move the vector's storage. The style needs
    // a row named verse, and its last row is taken to be the refrain.
    const SectionRow verse = *std::find_if(rows.begin(), rows.end(), [](const SectionRow& row) { return row.name == "verse"; });
    SectionRow refrain = rows.back();
    rows.push_back({"middle", verse.bars, verse.players + " pad second", 0.6f});
    rows.push_back({"drop", verse.bars / 2, style.beats.empty() ? "pad arp" : "drums pad arp", 0.25f});
    refrain.up = 2;
    refrain.players += " arp";
    // Measured at the style's slowest tempo, not at the one drawn, so the form is the same each
    // time it is asked for; draft and write_harmony both call this and match rows to sections by
    // index. From 75 beats a minute a bar lasts 3.2 s and one refrain is added, from 100 it lasts
    // 2.4 s and two are.
    const float bar_s = 240 / style.bpm_from;
    for (int times = bar_s < 3 ? 2 : 1; times > 0; --times) rows.push_back(refrain);           // slow songs are long enough with one
    return rows;
}

// Each song of a station has chords of its own. Its middle part borrows the next one's verse.
static const std::string& chords_of(const Style& style, const std::string& section, int song) {
    if (section == "middle") return nth(style.harmony.at("verse"), song + 1);
    // The drop goes over the chords of the refrain it leads into.
    return nth(style.harmony.at(section == "drop" ? "chorus" : section), song);
}

static void write_harmony(Score& s, const Style& style, int song) {
    // Minor styles are written in A minor, and A is 9: for a tonic of 2 the shift is -7, which
    // turns Am into Dm. Major styles are written in C and need no correction.
    const int shift = style.minor ? s.tonic - 9 : s.tonic;
    int bar = 0, up = 0;
    for (const SectionRow& row : whole_form(style)) {
        up = row.up;
        std::istringstream in(chords_of(style, row.name, song));
        std::vector<std::string> bars;
        for (std::string w; in >> w;) bars.push_back(w);
        // Spaces part the bars and commas the chords within a bar, so "Am,F" gives two chords of
        // two beats. A row longer than its chord line starts the line again.
        for (int b = 0; b < row.bars; b++) {
            std::istringstream halves(bars[b % bars.size()]);
            std::vector<std::string> names;
            for (std::string w; std::getline(halves, w, ',');) names.push_back(w);
            for (size_t k = 0; k < names.size(); k++) {
                Chord c = read_chord(names[k], shift + up);
                c.len = 4.0f / names.size();
                c.at = 4.0f * (bar + b) + c.len * k;
                s.chords.push_back(c);
            }
        }
        s.sections.push_back({row.name, bar, row.bars, row.energy, row.up});
        bar += row.bars;
    }
    // `up` still holds the value of the last row, so the closing chord stands in the raised key of
    // the last refrain.
    Chord last = read_chord(style.minor ? "Am" : "Cadd9", shift + up);          // the song comes home and rings out
    last.at = 4.0f * bar; last.len = 4;
    s.chords.push_back(last);
    s.sections.push_back({"end", bar, 1, 0.6f, up});
    s.beats = 4.0f * (bar + 1);
}

// Four voices for each chord, such that the whole song moves least: no leaps, no parallel fifths or octaves.
static void lead_voices(Score& s) {
    using Voicing = std::array<int, 4>;
    // Lists each set of four keys from 52 to 76 that can carry the chord. Keys are tried from low
    // to high, so voice 0 is always the lowest.
    auto possible = [](const Chord& c) {
        std::vector<int> need = c.tones;
        if (need.size() == 5) need.erase(need.begin());               // the bass has the root
        std::vector<int> keys;
        for (int k = 52; k <= 76; k++) if (has(need, k % 12)) keys.push_back(k);
        std::vector<Voicing> out;
        const int n = int(keys.size());
        for (int a = 0; a < n; a++) for (int b = a + 1; b < n; b++) for (int d = b + 1; d < n; d++) for (int e = d + 1; e < n; e++) {
            const Voicing v = {keys[a], keys[b], keys[d], keys[e]};
            bool good = v[3] - v[0] <= 17 && v[0] >= 52;
            // Neighbours stay between 2 and 9 semitones apart, but at least 3 where the lower one
            // is below 57, since close intervals turn muddy down there.
            for (int i = 0; i < 3; i++) good &= v[i + 1] - v[i] >= (v[i] < 57 ? 3 : 2) && v[i + 1] - v[i] <= 9;
            for (int pc : need) good &= std::any_of(v.begin(), v.end(), [&](int k) { return k % 12 == pc; });
            if (good) out.push_back(v);
        }
        return out;
    };
    // Prefers a middle near key 63 and charges 2 for a doubled third.
    auto own = [](const Voicing& v, const Chord& c) {                 // how good it is by itself
        float cost = 0.25f * std::abs((v[0] + v[1] + v[2] + v[3]) / 4.0f - 63);
        int thirds = 0;
        for (int k : v) thirds += k % 12 == c.tones[1];
        return cost + (thirds > 1 ? 2.0f : 0.0f);
    };
    // Held notes are free, each semitone costs 1, and a voice that moves more than 4 pays 3 on
    // top: 5 semitones cost 8. Parallel fifths and octaves cost 7 a pair, so they are avoided but
    // not forbidden.
    auto move = [](const Voicing& a, const Voicing& b) {
        float cost = 0;
        for (int i = 0; i < 4; i++) {
            const int d = b[i] - a[i];
            cost += std::abs(d) + (std::abs(d) > 4 ? 3 : 0);
            for (int j = 0; j < i; j++)
                if (d && b[j] - a[j] == d && (mod12(a[i] - a[j]) == 7 || mod12(a[i] - a[j]) == 0)) cost += 7;
        }
        return cost;
    };
    std::vector<std::vector<Voicing>> choice;
    std::vector<std::vector<int>> from;
    std::vector<float> best;
    // Goes through the song chord by chord. best[j] is the cheapest cost of any path that ends in
    // voicing j of the chord before, and from[i][j] remembers which voicing that path came
    // through. This finds the best whole path without trying all combinations.
    for (const Chord& c : s.chords) {
        choice.push_back(possible(c));
        const auto& now = choice.back();
        std::vector<float> next(now.size());
        from.emplace_back(now.size());
        for (size_t i = 0; i < now.size(); i++) {
            next[i] = own(now[i], c);
            // The first chord has nothing to move from, so it costs only what it is worth by
            // itself.
            if (choice.size() == 1) continue;
            const auto& before = choice[choice.size() - 2];
            float least = 1e9f;
            for (size_t j = 0; j < before.size(); j++)
                if (const float cost = best[j] + move(before[j], now[i]); cost < least) { least = cost; from.back()[i] = int(j); }
            next[i] += least;
        }
        best = next;
    }
    // The cheapest end is known only now, so the path is read backwards through `from`.
    int at = int(std::min_element(best.begin(), best.end()) - best.begin());
    s.voicings.resize(s.chords.size());
    for (int i = int(s.chords.size()) - 1; i >= 0; i--) { s.voicings[i] = choice[i][at]; at = from[i][at]; }
}

// ---- Accompaniment

static int near_key(int pc, int around) { int k = around - 6; while (k % 12 != pc) k++; return k; }

// One character for each sixteenth: '-' holds the last note, '.' rests, 'n' leads into the bass of
// the next bar, '8', '5', '3' and '7' play above the root, and other signs play the root.
static void write_bass(Part& out, const Score& s, const std::string& bar, float at, float force) {
    for (int i = 0; i < 16; i++) {
        const float t = at + i / 4.0f;
        const Chord& c = s.chord_at(t);
        char x = bar[i];
        // A bar that opens with a hold needs a note before it that reaches to within 0.3 beats;
        // otherwise the root is struck.
        if (x == '-' && i == 0 && (out.empty() || out.back().at + out.back().len < t - 0.3f)) x = '1';   // nothing to hold
        if (x == '-') { if (!out.empty()) out.back().len += 0.25f; continue; }
        if (x == '.') continue;
        const Chord& next = s.chord_at(at + 4);
        const int root = near_key(x == 'n' ? next.bass : c.bass, 38);
        // Looking around root + 4 covers root - 2 to root + 9, so with the chord's root in the
        // bass the third and fifth land above it: over 36, G is 43 and not 31.
        const int key = x == '8' ? root + 12 : x == '5' ? near_key(c.tones[2], root + 4) : x == '3' ? near_key(c.tones[1], root + 4) : x == '7' ? root + 10 : root;
        out.push_back({t, 0.25f, key, force * (i % 4 == 0 ? 1.0f : 0.86f)});
    }
}

static void write_chords(Part& out, const Score& s, const std::string& bar, float at, float force) {
    // `first` marks where the last struck chord begins in `out`, so a hold lengthens all its notes
    // together. A rest moves it to the end, and then a hold has nothing to lengthen; nor does a
    // hold reach back over the bar line.
    size_t first = out.size();
    for (int i = 0; i < 16; i++) {
        const float t = at + i / 4.0f;
        if (bar[i] == '-') { for (size_t k = first; k < out.size(); k++) out[k].len += 0.25f; continue; }
        if (bar[i] == '.') { first = out.size(); continue; }
        first = out.size();
        if (bar[i] == 'p') {                                          // what a guitar plays through a hot amplifier
            const Chord& c = s.chord_at(t);
            const int root = near_key(c.tones[0], 46);
            for (int up : {0, 7, 12}) out.push_back({t, 0.22f, root + up, force * (i % 4 ? 0.85f : 1.0f)});
            continue;
        }
        // Half a beat ahead of step 14 is the first beat of the next bar, so the voicing is taken
        // from there.
        const auto& v = s.voicings[&s.chord_at(t + (i == 14 || i == 15 ? 0.5f : 0.0f)) - s.chords.data()];      // the last push belongs to the next chord
        // 'x' strikes all four voices where they lie; 'b' plays the two outer ones an octave up,
        // and other signs the two inner ones an octave up.
        for (int k = 0; k < 4; k++)
            if (bar[i] == 'x' || (bar[i] == 'b') == (k == 0 || k == 3)) out.push_back({t, 0.22f, v[k] + (bar[i] == 'x' ? 0 : 12), force * (i % 4 ? 0.8f : 0.95f)});
    }
}

// Writes only the steps before to_step, which leaves room for a fill. A pattern of 32 steps plays
// its second half in odd bars, counted from 0 within the section.
static void write_drums(Part& out, const Beat& beat, float at, int bar, float force, int to_step, Random& rnd) {
    for (const auto& [lane, steps] : beat.lanes)
        for (int i = 0; i < to_step; i++) {
            const char x = steps[(bar * 16 + i) % steps.size()];          // a pattern may last two bars
            if (x == '.') continue;
            out.push_back({at + i / 4.0f, 0.2f, lane, force * (x == 'X' ? 1.0f : x == 'x' ? 0.82f : 0.42f) * rnd.range(0.94f, 1.0f)});
        }
}

// Before a refrain the band holds its breath for a beat, and a cymbal runs backwards.
static void hold_breath(Score& s, float stop, bool cymbal, float force) {
    for (const char* who : {"bass", "comp", "arp"}) {
        const auto part = s.parts.find(who);
        if (part == s.parts.end()) continue;
        // Takes away everything from `stop` on, with no upper end, so it has to run before the
        // next section is written. Notes that reach over are cut: with stop at 31, one at 30.5 of
        // length 1 keeps 0.5.
        std::erase_if(part->second, [&](const Note& n) { return n.at > stop - 0.01f; });
        for (Note& n : part->second) n.len = std::min(n.len, std::max(stop - n.at, 0.05f));
    }
    // Placed so that 1.6 s later the refrain begins: at 120 beats a minute that is 3.2 beats
    // before it.
    if (cymbal) s.parts["drums"].push_back({stop + 1 - 1.6f * s.bpm / 60, 1, '~', force});
}

static Score draft(const Style& style, int song, uint64_t seed) {
    // The seed decides all that is left to chance here. Key and tempo are drawn first, and the
    // tunes and drums draw from the same row, so the order of calls is part of the result.
    Random rnd(seed);
    Score s{};
    s.minor = style.minor;
    s.tonic = rnd.below(12);
    s.bpm = std::round(rnd.range(style.bpm_from, style.bpm_to));
    write_harmony(s, style, song);
    lead_voices(s);

    std::map<std::string, Part> tunes;
    std::map<std::string, int> heard;
    const std::vector<SectionRow> form = whole_form(style);
    // The closing section has no row in the form and is written after the loop.
    for (size_t k = 0; k + 1 < s.sections.size(); k++) {
        const Section& x = s.sections[k];
        const std::string& players = form[k].players;
        auto plays = [&](const char* who) { return players.find(who) != std::string::npos; };
        const bool refrain = x.name == "chorus";
        const float force = 0.55f + 0.4f * x.energy, start = 4.0f * x.bar;
        const Beat* beat = nullptr;
        // The last beat that the energy reaches wins, so a style should list its beats from calm
        // to lively. If none is reached, the section has no drums.
        for (const Beat& b : style.beats) if (x.energy >= b.from_energy) beat = &b;
        for (int b = 0; b < x.bars; b++) {
            const float at = start + 4.0f * b;
            const bool last = b == x.bars - 1;
            const int figure = song + (b % 4 == 3 ? 2 : refrain ? 1 : 0);                           // each fourth bar says something else
            if (plays("bass")) write_bass(s.parts["bass"], s, nth(style.bass, figure), at, force);
            if (plays("arp")) {
                const std::string& steps = nth(style.arp, song + (b % 4 == 3));
                // '.' and '-' sort below '0' and are rests. Digits climb through the four voices
                // and on into the next octave: '5' is voice 1, 24 semitones above its key.
                for (int i = 0; i < 16; i++) if (steps[i] >= '0') {
                    const auto& v = s.voicings[&s.chord_at(at + i / 4.0f) - s.chords.data()];
                    const int voice = steps[i] - '0';
                    s.parts["arp"].push_back({at + i / 4.0f, 0.2f, v[voice % 4] + 12 * (voice / 4) + 12, force * (i % 4 == 0 ? 0.9f : 0.7f)});
                }
            }
            if (plays("comp")) write_chords(s.parts["comp"], s, nth(style.comp, figure), at, force);
            if (plays("drums") && beat) {
                // In the last bar of a section the pattern stops after two beats and a fill takes
                // the other two, with a kick on its first step.
                const bool fill = last && !style.fills.empty();
                write_drums(s.parts["drums"], *beat, at, b, force, fill ? 8 : 16, rnd);
                if (fill) {
                    const std::string& f = rnd.pick(style.fills);
                    for (int i = 0; i < 8; i++) if (f[i] != '.') s.parts["drums"].push_back({at + 2 + i / 4.0f, 0.2f, f[i], force * rnd.range(0.8f, 1.0f)});
                    s.parts["drums"].push_back({at + 2, 0.2f, 'k', force * 0.8f});
                }
                if (b == 0 && k) s.parts["drums"].push_back({at, 1, '*', force});
            }
        }
        if (!refrain && s.sections[k + 1].name == "chorus")
            hold_breath(s, start + 4.0f * x.bars - 1, !style.beats.empty(), 0.55f + 0.4f * s.sections[k + 1].energy);
        if (plays("pad"))
            for (size_t i = 0; i < s.chords.size(); i++)
                if (s.chords[i].at >= start && s.chords[i].at < start + 4 * x.bars)
                    for (int key : s.voicings[i]) s.parts["pad"].push_back({s.chords[i].at, s.chords[i].len * 0.98f, key, force});
        if (plays("lead")) {                                          // the same section, the same tune
            Part& tune = tunes[x.name];
            if (tune.empty()) {
                tune = refrain ? write_refrain(s, style, x, song, rnd) : write_tune(s, style, x, song, rnd);
                // Kept relative to the section's start, so that the same tune can be put down
                // again wherever the section returns.
                for (Note& n : tune) n.at -= start;
            }
            Part now = tune;
            for (Note& n : now) n.at += start, n.key += x.up;
            // The count goes up at each pass, so the first hearing is plain and only later ones
            // are ornamented.
            if (heard[x.name]++ && !refrain) now = ornamented(s, now, rnd);           // what one hums never changes
            Part& lead = s.parts["lead"];
            lead.insert(lead.end(), now.begin(), now.end());
            if (refrain) {                                            // and is sung, an octave down where it lies high
                Part& choir = s.parts["choir"];
                choir.insert(choir.end(), now.begin(), now.end());
                // Only the notes just added are lowered; those of earlier refrains are already
                // down.
                if (style.tune_high > 80) for (size_t i = choir.size() - now.size(); i < choir.size(); i++) choir[i].key -= 12;
            }
            // The second voice is made from the finished tune, ornaments included, and so plays
            // only in sections that also have a lead.
            if (plays("second")) {
                const Part below = harmonised(s, now);
                s.parts["second"].insert(s.parts["second"].end(), below.begin(), below.end());
            }
        }
    }
    const Chord& home = s.chords.back();                              // the last chord rings
    for (int key : s.voicings.back()) s.parts["pad"].push_back({home.at, 3.0f, key, 0.8f});
    s.parts["bass"].push_back({home.at, 2.5f, near_key(home.bass, 38), 0.9f});
    // Makes an empty drum part if there is none, so that the entry exists in styles without beats
    // too.
    s.parts["drums"];
    if (!style.beats.empty()) s.parts["drums"].insert(s.parts["drums"].end(), {{home.at, 1, 'k', 0.9f}, {home.at, 1, '*', 0.8f}});
    if (s.parts.count("lead")) s.parts["lead"].push_back({home.at, 2.5f, near_key(home.tones[0], (style.tune_low + style.tune_high) / 2), 0.8f});
    return s;
}

// Each draft has its own key, tempo and tunes, but all share the form and the chord lines of the
// song. A draft must be strictly smoother to replace the best, so the earliest wins a tie.
Score compose(const Style& style, int song, uint64_t seed) {
    Score best = draft(style, song, seed);
    for (int i = 1; i < 60; i++)
        if (Score other = draft(style, song, seed + 104729ull * i); roughness(other) < roughness(best)) best = std::move(other);
    return best;
}

// ---- What a band would have on its stand

std::string lead_sheet(const Score& s) {
    std::ostringstream out;
    out << letter(s.tonic) << (s.minor ? " minor, " : " major, ") << s.bpm << " beats a minute, " << int(s.beats * 60 / s.bpm) << " s";
    const Section* refrain = nullptr;
    for (const Section& x : s.sections) {
        out << "\n" << x.name << (x.up ? ", a tone higher" : "") << ":";
        // A chord inside a bar follows a comma and one on the bar line a space, the same spelling
        // that write_harmony reads.
        for (const Chord& c : s.chords)
            if (c.at >= 4.0f * x.bar && c.at < 4.0f * (x.bar + x.bars)) out << (std::fmod(c.at, 4) ? "," : " ") << c.name;
        if (x.name == "chorus" && !refrain) refrain = &x;
    }
    for (const char* who : {"lead", "bass"}) {
        out << "\n" << (who[0] == 'l' ? "refrain" : "its bass") << ":";
        // Prints the first refrain only; a score without a section named chorus cannot be printed.
        for (int b = refrain->bar; b < refrain->bar + refrain->bars; b++) {
            out << " |";
            // The window opens a little early, so a note a hair before the bar line is put in the
            // bar it belongs to. The number is the octave: key 60 is printed as C4.
            for (const Note& n : s.parts.at(who)) if (n.at > 4.0f * b - 0.01f && n.at < 4.0f * b + 3.99f) out << " " << letter(n.key) << n.key / 12 - 1;
        }
    }
    return out.str() + "\n";
}

}  // namespace synth

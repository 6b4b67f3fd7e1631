#include "studio/sound/song.h"
#include <sstream>

// From a seed to a score: form, harmony, voices, bass, accompaniment, tune, drums.
namespace synth {

static int mod12(int x) { return ((x % 12) + 12) % 12; }
static bool has(const std::vector<int>& v, int x) { return std::find(v.begin(), v.end(), x) != v.end(); }

const Chord& Score::chord_at(float beat) const {
    for (const Chord& c : chords) if (beat < c.at + c.len - 0.001f) return c;
    return chords.back();
}

// ---- Harmony

static Chord read_chord(const std::string& word, int shift) {
    static const std::map<std::string, std::vector<int>> KINDS = {
        {"", {0, 4, 7}}, {"m", {0, 3, 7}}, {"7", {0, 4, 7, 10}}, {"maj7", {0, 4, 7, 11}}, {"m7", {0, 3, 7, 10}}, {"sus4", {0, 5, 7}},
        {"7sus4", {0, 5, 7, 10}}, {"add9", {0, 4, 7, 2}}, {"m9", {0, 3, 7, 10, 2}}, {"maj9", {0, 4, 7, 11, 2}}, {"m7b5", {0, 3, 6, 10}}, {"6", {0, 4, 7, 9}}, {"m6", {0, 3, 7, 9}}};
    static const int LETTERS[] = {9, 11, 0, 2, 4, 5, 7};
    auto read_root = [&](const std::string& s, size_t& i) {
        int pc = LETTERS[s[i++] - 'A'];
        if (i < s.size() && s[i] == '#') { pc++; i++; } else if (i < s.size() && s[i] == 'b') { pc--; i++; }
        return pc;
    };
    size_t i = 0;
    Chord c{};
    c.name = word;
    const int root = read_root(word, i);
    const size_t slash = word.find('/');
    const std::vector<int>& kind = KINDS.at(word.substr(i, slash == std::string::npos ? slash : slash - i));
    for (int t : kind) c.tones.push_back(mod12(root + t + shift));
    size_t j = slash + 1;
    c.bass = slash == std::string::npos ? c.tones[0] : mod12(read_root(word, j) + shift);
    // The white keys, but a black key of the chord takes the place of its neighbour: a raised third of the one below.
    std::vector<int> scale = {0, 2, 4, 5, 7, 9, 11};
    for (int t : kind) {
        const int pc = mod12(root + t);
        if (!has(scale, pc)) { std::erase(scale, mod12(pc + (t == 4 ? -1 : 1))); scale.push_back(pc); }
    }
    for (int pc : scale) c.scale.push_back(mod12(pc + shift));
    return c;
}

static void write_harmony(Score& s, const Style& style, Random& rnd) {
    std::map<std::string, std::string> chosen;
    const int shift = style.minor ? s.tonic - 9 : s.tonic;
    int bar = 0;
    for (const SectionRow& row : style.form) {
        std::string& words = chosen[row.name];
        if (words.empty()) words = rnd.pick(style.harmony.at(row.name));
        std::istringstream in(words);
        std::vector<std::string> bars;
        for (std::string w; in >> w;) bars.push_back(w);
        for (int b = 0; b < row.bars; b++) {
            std::istringstream halves(bars[b % bars.size()]);
            std::vector<std::string> names;
            for (std::string w; std::getline(halves, w, ',');) names.push_back(w);
            for (size_t k = 0; k < names.size(); k++) {
                Chord c = read_chord(names[k], shift);
                c.len = 4.0f / names.size();
                c.at = 4.0f * (bar + b) + c.len * k;
                s.chords.push_back(c);
            }
        }
        s.sections.push_back({row.name, bar, row.bars, row.energy});
        bar += row.bars;
    }
    Chord last = read_chord(style.minor ? "Am" : "Cadd9", shift);     // the song comes home and rings out
    last.at = 4.0f * bar; last.len = 4;
    s.chords.push_back(last);
    s.sections.push_back({"end", bar, 1, 0.6f});
    s.beats = 4.0f * (bar + 1);
}

// Four voices for each chord, such that the whole song moves least: no leaps, no parallel fifths or octaves.
static void lead_voices(Score& s) {
    using Voicing = std::array<int, 4>;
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
            for (int i = 0; i < 3; i++) good &= v[i + 1] - v[i] >= (v[i] < 57 ? 3 : 2) && v[i + 1] - v[i] <= 9;
            for (int pc : need) good &= std::any_of(v.begin(), v.end(), [&](int k) { return k % 12 == pc; });
            if (good) out.push_back(v);
        }
        return out;
    };
    auto own = [](const Voicing& v, const Chord& c) {                 // how good it is by itself
        float cost = 0.25f * std::abs((v[0] + v[1] + v[2] + v[3]) / 4.0f - 63);
        int thirds = 0;
        for (int k : v) thirds += k % 12 == c.tones[1];
        return cost + (thirds > 1 ? 2.0f : 0.0f);
    };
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
    for (const Chord& c : s.chords) {
        choice.push_back(possible(c));
        const auto& now = choice.back();
        std::vector<float> next(now.size());
        from.emplace_back(now.size());
        for (size_t i = 0; i < now.size(); i++) {
            next[i] = own(now[i], c);
            if (choice.size() == 1) continue;
            const auto& before = choice[choice.size() - 2];
            float least = 1e9f;
            for (size_t j = 0; j < before.size(); j++)
                if (const float cost = best[j] + move(before[j], now[i]); cost < least) { least = cost; from.back()[i] = int(j); }
            next[i] += least;
        }
        best = next;
    }
    int at = int(std::min_element(best.begin(), best.end()) - best.begin());
    s.voicings.resize(s.chords.size());
    for (int i = int(s.chords.size()) - 1; i >= 0; i--) { s.voicings[i] = choice[i][at]; at = from[i][at]; }
}

// ---- Tune

struct Slot { float at, len; bool strong; };

static std::vector<Slot> read_rhythm(const std::string& bar, float at) {
    std::vector<Slot> out;
    for (int i = 0; i < int(bar.size()); i++) {
        if (bar[i] == 'x') out.push_back({at + i / 4.0f, 0.25f, i % 8 == 0});
        else if (bar[i] == '-' && !out.empty()) out.back().len += 0.25f;
    }
    return out;
}

// Finds the keys for a phrase. Steps are better than leaps, a leap is answered by a step back, weighty notes belong to
// the chord, the line follows an arch; a phrase that answers another keeps its shape.
static std::vector<int> sing(const Score& s, const std::vector<Slot>& slots, int low, int high, const std::vector<int>* like, int before, int end_pc, float climb, Random& rnd) {
    std::vector<int> keys;
    for (int k = low; k <= high; k++) keys.push_back(k);
    const int n = int(slots.size()), m = int(keys.size());
    const float never = 1e6f;
    auto degree = [](const Chord& c, int key) { int d = 0; for (int pc : c.scale) d += pc < key % 12; return key / 12 * 7 + d; };
    // cost[i][a][b]: best line that ends with keys a, b at slots i - 1, i
    std::vector<std::vector<float>> cost(n, std::vector<float>(m * m, never));
    std::vector<std::vector<int>> from(n, std::vector<int>(m * m, 0));
    for (int i = 0; i < n; i++) {
        const Chord& c = s.chord_at(slots[i].at);
        const float held = std::min(slots[i].len, 2.0f), weight = 0.25f + (slots[i].strong ? 0.45f : 0.0f) + 0.35f * held;
        for (int b = 0; b < m; b++) {
            const int pc = keys[b] % 12;
            if (!has(c.scale, pc)) continue;
            float own = rnd.range(0, 1.1f);
            if (!has(c.tones, pc)) {
                own += 3.0f * weight;
                if (has(c.tones, mod12(pc - 1))) own += 3.0f * weight;                    // rubs against the chord
            }
            const float arch = low + (high - low) * (climb + 0.34f * std::sin(PI * (i + 1.0f) / (n + 1)));
            own += 0.13f * std::abs(keys[b] - arch);
            if (i == n - 1 && end_pc >= 0 && pc != end_pc) own += 6;
            for (int a = 0; a < m; a++) {
                if (i == 0) {
                    const int d = before ? std::abs(keys[b] - before) : 0;
                    cost[0][a * m + b] = a ? never : own + (d > 9 ? 4 : 0.12f * d);
                    continue;
                }
                const int d = keys[b] - keys[a], size = std::abs(d);
                if (size > 12) continue;
                static const float STEP[] = {1.0f, 0.0f, 0.0f, 0.5f, 0.6f, 1.2f, 5.0f, 1.3f, 2.2f, 2.2f, 6.0f, 8.0f, 2.0f};
                float line = own + STEP[size];
                if (like && i < int(like->size())) {
                    const int wanted = (*like)[i] - (*like)[i - 1], got = degree(c, keys[b]) - degree(s.chord_at(slots[i - 1].at), keys[a]);
                    line += 1.3f * std::min(3, std::abs(wanted - got));
                }
                if (i == 1) { cost[1][a * m + b] = cost[0][a] + line; continue; }
                for (int z = 0; z < m; z++) {
                    if (cost[i - 1][z * m + a] >= never) continue;
                    const int e = keys[a] - keys[z];
                    float whole = cost[i - 1][z * m + a] + line;
                    if (std::abs(e) >= 5 && (d * e >= 0 || size > 4)) whole += 2.0f;
                    if (e == 0 && d == 0) whole += 1.5f;
                    if (whole < cost[i][a * m + b]) { cost[i][a * m + b] = whole; from[i][a * m + b] = z; }
                }
            }
        }
    }
    std::vector<int> out(n);
    int at = int(std::min_element(cost[n - 1].begin(), cost[n - 1].end()) - cost[n - 1].begin()), a = at / m, b = at % m;
    for (int i = n - 1; i >= 0; i--) {
        out[i] = keys[b];
        if (i == 1) { b = a; a = 0; continue; }
        const int z = from[i][a * m + b];
        b = a; a = z;
    }
    return out;
}

// Phrases of two bars: a, its answer, a again, the close. The chorus lies higher than the verse.
static Part write_tune(const Score& s, const Style& style, const Section& section, Random& rnd) {
    const std::string a = rnd.pick(style.cells), b = rnd.pick(style.cells), c = rnd.pick(style.cells);
    const bool chorus = section.name == "chorus";
    const int span = style.tune_high - style.tune_low, low = style.tune_low + (chorus ? span / 4 : 0), high = style.tune_high - (chorus ? 0 : span / 4);
    std::vector<int> first;
    Part out;
    int before = 0;
    for (int p = 0; p * 2 < section.bars; p++) {
        const bool last = p * 2 + 2 >= section.bars, odd = p % 2;
        const float at = 4.0f * (section.bar + p * 2);
        std::vector<Slot> slots = read_rhythm(p % 4 == 2 && !chorus ? c : a, at);
        for (const Slot& x : read_rhythm(odd ? rnd.pick(style.ends) : b, at + 4)) slots.push_back(x);
        if (slots.empty()) continue;
        const int home = last ? s.tonic : -1;
        const std::vector<int> keys = sing(s, slots, low, high, p && !(p % 4 == 2 && !chorus) ? &first : nullptr, before, home, p % 4 == 2 ? 0.42f : 0.28f, rnd);
        if (!p) for (size_t i = 0; i < keys.size(); i++) {
            const Chord& ch = s.chord_at(slots[i].at);
            int d = 0;
            for (int pc : ch.scale) d += pc < keys[i] % 12;
            first.push_back(keys[i] / 12 * 7 + d);
        }
        before = keys.back();
        for (size_t i = 0; i < keys.size(); i++)
            out.push_back({slots[i].at, slots[i].len * (slots[i].len > 0.5f ? 0.95f : 0.8f), keys[i], 0.72f + (slots[i].strong ? 0.14f : 0.0f) + rnd.range(-0.05f, 0.05f)});
    }
    return out;
}

// The second time the tune fills its thirds with the note between.
static Part ornamented(const Score& s, const Part& tune, Random& rnd) {
    Part out;
    for (size_t i = 0; i < tune.size(); i++) {
        out.push_back(tune[i]);
        if (i + 1 == tune.size() || tune[i].len < 0.9f || !rnd.chance(0.6f)) continue;
        const int a = tune[i].key, b = tune[i + 1].key;
        if (std::abs(a - b) < 3 || std::abs(a - b) > 4 || tune[i + 1].at - tune[i].at - tune[i].len > 0.3f) continue;
        const auto& scale = s.chord_at(tune[i + 1].at - 0.25f).scale;
        for (int k = std::min(a, b) + 1; k < std::max(a, b); k++)
            if (has(scale, k % 12)) { out.back().len = tune[i + 1].at - 0.25f - tune[i].at; out.push_back({tune[i + 1].at - 0.25f, 0.22f, k, 0.6f}); break; }
    }
    return out;
}

// A second voice a third or sixth below, on notes of the chord where the tune rests.
static Part harmonised(const Score& s, const Part& tune) {
    Part out;
    for (Note n : tune) {
        const Chord& c = s.chord_at(n.at);
        for (int d : {3, 4, 5, 8, 9}) {
            const int pc = mod12(n.key - d);
            if (has(n.len > 0.6f ? c.tones : c.scale, pc)) { n.key -= d; n.force *= 0.8f; out.push_back(n); break; }
        }
    }
    return out;
}

// ---- Accompaniment

static int near_key(int pc, int around) { int k = around - 6; while (k % 12 != pc) k++; return k; }

static void write_bass(Part& out, const Score& s, const std::string& bar, float at, float force) {
    for (int i = 0; i < 16; i++) {
        const float t = at + i / 4.0f;
        const Chord& c = s.chord_at(t);
        char x = bar[i];
        if (x == '-' && i == 0 && (out.empty() || out.back().at + out.back().len < t - 0.3f)) x = '1';   // nothing to hold
        if (x == '-') { if (!out.empty()) out.back().len += 0.25f; continue; }
        if (x == '.') continue;
        const Chord& next = s.chord_at(at + 4);
        const int root = near_key(x == 'n' ? next.bass : c.bass, 38);
        const int key = x == '8' ? root + 12 : x == '5' ? near_key(c.tones[2], root + 4) : x == '3' ? near_key(c.tones[1], root + 4) : x == '7' ? root + 10 : root;
        out.push_back({t, 0.25f, key, force * (i % 4 == 0 ? 1.0f : 0.86f)});
    }
}

static void write_chords(Part& out, const Score& s, const std::string& bar, float at, float force) {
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
        const auto& v = s.voicings[&s.chord_at(t + (i == 14 || i == 15 ? 0.5f : 0.0f)) - s.chords.data()];      // the last push belongs to the next chord
        for (int k = 0; k < 4; k++)
            if (bar[i] == 'x' || (bar[i] == 'b') == (k == 0 || k == 3)) out.push_back({t, 0.22f, v[k] + (bar[i] == 'x' ? 0 : 12), force * (i % 4 ? 0.8f : 0.95f)});
    }
}

static void write_drums(Part& out, const Beat& beat, float at, int bar, float force, int to_step, Random& rnd) {
    for (const auto& [lane, steps] : beat.lanes)
        for (int i = 0; i < to_step; i++) {
            const char x = steps[(bar * 16 + i) % steps.size()];          // a pattern may last two bars
            if (x == '.') continue;
            out.push_back({at + i / 4.0f, 0.2f, lane, force * (x == 'X' ? 1.0f : x == 'x' ? 0.82f : 0.42f) * rnd.range(0.94f, 1.0f)});
        }
}

static Score draft(const Style& style, uint64_t seed) {
    Random rnd(seed);
    Score s{};
    s.minor = style.minor;
    s.tonic = rnd.below(12);
    s.bpm = std::round(rnd.range(style.bpm_from, style.bpm_to));
    write_harmony(s, style, rnd);
    lead_voices(s);

    std::map<std::string, Part> tunes;
    std::map<std::string, int> heard;
    const std::string bass_a = rnd.pick(style.bass), bass_b = rnd.pick(style.bass), arp_a = rnd.pick(style.arp), arp_b = rnd.pick(style.arp), comp = rnd.pick(style.comp);
    for (size_t k = 0; k + 1 < s.sections.size(); k++) {
        const Section& x = s.sections[k];
        const std::string& players = style.form[k].players;
        auto plays = [&](const char* who) { return players.find(who) != std::string::npos; };
        const float force = 0.55f + 0.4f * x.energy, start = 4.0f * x.bar;
        const Beat* beat = nullptr;
        for (const Beat& b : style.beats) if (x.energy >= b.from_energy) beat = &b;
        for (int b = 0; b < x.bars; b++) {
            const float at = start + 4.0f * b;
            const bool last = b == x.bars - 1;
            if (plays("bass")) write_bass(s.parts["bass"], s, x.name == "chorus" ? bass_b : bass_a, at, force);
            if (plays("arp")) {
                const std::string& steps = b % 4 == 3 ? arp_b : arp_a;
                for (int i = 0; i < 16; i++) if (steps[i] != '.') {
                    const auto& v = s.voicings[&s.chord_at(at + i / 4.0f) - s.chords.data()];
                    const int voice = steps[i] - '0';
                    s.parts["arp"].push_back({at + i / 4.0f, 0.2f, v[voice % 4] + 12 * (voice / 4) + 12, force * (i % 4 == 0 ? 0.9f : 0.7f)});
                }
            }
            if (plays("comp")) write_chords(s.parts["comp"], s, comp, at, force);
            if (plays("drums") && beat) {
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
        if (plays("pad"))
            for (size_t i = 0; i < s.chords.size(); i++)
                if (s.chords[i].at >= start && s.chords[i].at < start + 4 * x.bars)
                    for (int key : s.voicings[i]) s.parts["pad"].push_back({s.chords[i].at, s.chords[i].len * 0.98f, key, force});
        if (plays("lead")) {                                          // the same section, the same tune
            Part& tune = tunes[x.name];
            if (tune.empty()) {
                tune = write_tune(s, style, x, rnd);
                for (Note& n : tune) n.at -= start;
            }
            Part now = tune;
            for (Note& n : now) n.at += start;
            if (heard[x.name]++) now = ornamented(s, now, rnd);
            Part& lead = s.parts["lead"];
            lead.insert(lead.end(), now.begin(), now.end());
            if (plays("second")) {
                const Part below = harmonised(s, now);
                s.parts["second"].insert(s.parts["second"].end(), below.begin(), below.end());
            }
        }
    }
    const Chord& home = s.chords.back();                              // the last chord rings
    for (int key : s.voicings.back()) s.parts["pad"].push_back({home.at, 3.0f, key, 0.8f});
    s.parts["bass"].push_back({home.at, 2.5f, near_key(home.bass, 38), 0.9f});
    s.parts["drums"];
    if (!style.beats.empty()) s.parts["drums"].insert(s.parts["drums"].end(), {{home.at, 1, 'k', 0.9f}, {home.at, 1, '*', 0.8f}});
    if (s.parts.count("lead")) s.parts["lead"].push_back({home.at, 2.5f, near_key(home.tones[0], (style.tune_low + style.tune_high) / 2), 0.8f});
    return s;
}

Score compose(const Style& style, uint64_t seed) {
    Score best = draft(style, seed);
    for (int i = 1; i < 12; i++)
        if (Score other = draft(style, seed + 104729ull * i); roughness(other) < roughness(best)) best = std::move(other);
    return best;
}

}  // namespace synth

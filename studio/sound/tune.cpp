#include "studio/sound/song.h"

// What one hums: the tune of a verse, the refrain, and the voices that go along with them.
namespace synth {

struct Slot { float at, len; bool strong; };

static std::vector<Slot> read_rhythm(const std::string& bar, float at) {
    std::vector<Slot> out;
    for (int i = 0; i < int(bar.size()); i++) {
        if (bar[i] == 'x') out.push_back({at + i / 4.0f, 0.25f, i % 8 == 0});
        else if (bar[i] == '-' && !out.empty()) out.back().len += 0.25f;
    }
    return out;
}

// A phrase that waits for its keys, and what is asked of it.
struct Phrase {
    std::vector<Slot> slots;
    int low, high;
    float climb;                            // how high its arch begins, of its range
    int before = 0;                         // the last key sung; 0: none
    int end_pc = -1;                        // where it comes to rest; -1: anywhere
    const std::vector<int>* like = nullptr; // steps of the scale of an earlier phrase, whose shape it keeps
    float returns = 0;                      // so many beats later the same keys come again, over other chords
    int leap = -1;                          // the one slot that is reached by a leap upwards; -1: leaps as they come
    int peak = -1, top = 0;                 // this slot has this key, and all others stay below it
};

static int degree(const Chord& c, int key) {
    int steps = 0;
    for (int pc : c.scale) steps += pc < key % 12;
    return key / 12 * 7 + steps;
}

// Finds the keys for a phrase. Steps are better than leaps, a leap is answered by a step back, weighty notes belong to
// the chord, the line follows an arch; a phrase that answers another keeps its shape.
static std::vector<int> sing(const Score& s, const Phrase& phrase, Random& rnd) {
    const std::vector<Slot>& slots = phrase.slots;
    std::vector<int> keys;
    for (int k = phrase.low; k <= std::max(phrase.high, phrase.top); k++) keys.push_back(k);
    const int n = int(slots.size()), m = int(keys.size());
    const float never = 1e6f;
    // cost[i][a][b]: best line that ends with keys a, b at slots i - 1, i
    std::vector<std::vector<float>> cost(n, std::vector<float>(m * m, never));
    std::vector<std::vector<int>> from(n, std::vector<int>(m * m, 0));
    for (int i = 0; i < n; i++) {
        const Chord& c = s.chord_at(slots[i].at);
        const Chord* const then = phrase.returns > 0 ? &s.chord_at(slots[i].at + phrase.returns) : nullptr;
        const float held = std::min(slots[i].len, 2.0f), weight = 0.25f + (slots[i].strong ? 0.45f : 0.0f) + 0.35f * held;
        for (int b = 0; b < m; b++) {
            const int pc = keys[b] % 12;
            if (!has(c.scale, pc) || (then && !has(then->scale, pc))) continue;
            if (phrase.top && (i == phrase.peak ? keys[b] != phrase.top : keys[b] >= phrase.top)) continue;
            float own = rnd.range(0, 1.1f);
            for (const Chord* chord : {&c, then})
                if (chord && !has(chord->tones, pc)) {
                    own += 3.0f * weight;
                    if (has(chord->tones, mod12(pc - 1))) own += 3.0f * weight;           // rubs against the chord
                }
            const float arch = phrase.low + (phrase.high - phrase.low) * (phrase.climb + 0.34f * std::sin(PI * (i + 1.0f) / (n + 1)));
            own += 0.13f * std::abs(keys[b] - arch);
            if (i == n - 1 && phrase.end_pc >= 0 && pc != phrase.end_pc) own += 6;
            for (int a = 0; a < m; a++) {
                if (i == 0) {
                    const int d = phrase.before ? std::abs(keys[b] - phrase.before) : 0;
                    cost[0][a * m + b] = a ? never : own + (d > 9 ? 4 : 0.12f * d);
                    continue;
                }
                const int d = keys[b] - keys[a], size = std::abs(d);
                if (size > 12) continue;
                static const float STEP[] = {1.0f, 0.0f, 0.0f, 0.5f, 0.6f, 1.2f, 5.0f, 1.3f, 2.2f, 2.2f, 6.0f, 8.0f, 2.0f};
                float line = own + STEP[size];
                if (phrase.leap >= 0) {
                    if ((i == phrase.leap) != (size >= 5)) continue;
                    if (i == phrase.leap) line = own + (d < 0 || size == 6 || size > 9 ? 4.0f : 0.0f);
                    if (i == phrase.leap + 1 && size > 4) continue;
                }
                if (phrase.like && i < int(phrase.like->size())) {
                    const int wanted = (*phrase.like)[i] - (*phrase.like)[i - 1], got = degree(c, keys[b]) - degree(s.chord_at(slots[i - 1].at), keys[a]);
                    line += 1.3f * std::min(3, std::abs(wanted - got));
                }
                if (i == 1) { cost[1][a * m + b] = cost[0][a] + line; continue; }
                for (int z = 0; z < m; z++) {
                    if (cost[i - 1][z * m + a] >= never) continue;
                    const int e = keys[a] - keys[z];
                    float whole = cost[i - 1][z * m + a] + line;
                    if (std::abs(e) >= 5 && (d * e >= 0 || size > 4)) whole += 2.0f;
                    if (e == 0 && d == 0) whole += 1.5f;
                    if (d != 0 && d == -e) whole += 1.0f;                                 // to and fro is no tune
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

static void put(Part& out, const std::vector<Slot>& slots, const std::vector<int>& keys, Random& rnd) {
    for (size_t i = 0; i < keys.size(); i++)
        out.push_back({slots[i].at, slots[i].len * (slots[i].len > 0.5f ? 0.95f : 0.8f), keys[i], 0.72f + (slots[i].strong ? 0.14f : 0.0f) + rnd.range(-0.05f, 0.05f)});
}

// Phrases of two bars: a, its answer, a again, the close.
Part write_tune(const Score& s, const Style& style, const Section& section, int song, Random& rnd) {
    const std::string &a = nth(style.cells, song + 2), &b = nth(style.cells, song + 3), &c = nth(style.cells, song + 1);
    const int span = style.tune_high - style.tune_low;
    std::vector<int> first;
    Part out;
    int before = 0;
    for (int p = 0; p * 2 < section.bars; p++) {
        const bool last = p * 2 + 2 >= section.bars, other = p % 4 == 2;
        const float at = 4.0f * (section.bar + p * 2);
        Phrase phrase{read_rhythm(other ? c : a, at), style.tune_low, style.tune_high - span / 4, other ? 0.42f : 0.28f, before, last ? s.tonic : -1};
        for (const Slot& x : read_rhythm(p % 2 ? rnd.pick(style.ends) : b, at + 4)) phrase.slots.push_back(x);
        if (p && !other) phrase.like = &first;
        const std::vector<int> keys = sing(s, phrase, rnd);
        if (!p) for (size_t i = 0; i < keys.size(); i++) first.push_back(degree(s.chord_at(phrase.slots[i].at), keys[i]));
        before = keys.back();
        put(out, phrase.slots, keys, rnd);
    }
    return out;
}

// What one hums on the way home: two bars with one leap that nobody misses, heard again note for note, an answer that
// climbs to the highest note, and the close.
Part write_refrain(const Score& s, const Style& style, const Section& section, int song, Random& rnd) {
    const int span = style.tune_high - style.tune_low, low = style.tune_low + span / 5, high = style.tune_high;
    const int again = 1 + song % 2;                                   // hook, hook, answer, close; or hook, answer, hook, close
    const std::string& a = nth(style.cells, song);
    std::string b = nth(style.cells, song + 1 + song / int(style.cells.size()));
    for (int i = 13; i < 16; i++) b[i] = '.';                         // a breath before it comes again
    std::vector<int> hook;
    Part out;
    int before = 0;
    for (int p = 0; p * 2 < section.bars; p++) {
        const bool answers = p == 3 - again, closes = p == 3;
        const float at = 4.0f * (section.bar + p * 2);
        Phrase phrase{read_rhythm(answers ? b : a, at), low, high - 4, 0.30f, before, closes ? s.tonic : -1};
        for (const Slot& x : read_rhythm(answers || closes ? nth(style.ends, song) : b, at + 4)) phrase.slots.push_back(x);
        if (p == 0) {
            phrase.leap = 1 + rnd.below(std::min(4, int(phrase.slots.size()) - 2));
            phrase.returns = 8.0f * again;
        }
        const int summit = hook.empty() ? 0 : *std::max_element(hook.begin(), hook.end());
        if (answers) {                                                // its longest note but the last is the highest of all
            phrase.peak = 0;
            for (int i = 1; i + 1 < int(phrase.slots.size()); i++) if (phrase.slots[i].len > phrase.slots[phrase.peak].len) phrase.peak = i;
            phrase.top = summit + 1;
            while (!has(s.chord_at(phrase.slots[phrase.peak].at).tones, phrase.top % 12)) phrase.top++;
            phrase.climb = 0.5f;
        }
        if (closes) phrase.high = summit;
        const std::vector<int> keys = p == again ? hook : sing(s, phrase, rnd);
        if (p == 0) hook = keys;
        before = keys.back();
        put(out, phrase.slots, keys, rnd);
    }
    return out;
}

// The second time the tune fills its thirds with the note between.
Part ornamented(const Score& s, const Part& tune, Random& rnd) {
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
Part harmonised(const Score& s, const Part& tune) {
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

}  // namespace synth

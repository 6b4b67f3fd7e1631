#pragma once
#include "studio/sound/kit.h"
#include <algorithm>
#include <map>

// A song is composed as a score (who plays which note when), then played by synthesizers. Both are tables in a Style.
namespace synth {

struct Note {
    float at, len;              // beats
    int key;                    // 60 is middle C; drums: their lane
    float force;                // 0 to 1
};
using Part = std::vector<Note>;

struct Chord {
    float at, len;              // beats
    int bass;                   // pitch class, 0 is C
    std::vector<int> tones;     // pitch classes, root first
    std::vector<int> scale;     // what a tune may use over it
    std::string name;
};

struct Section { std::string name; int bar, bars; float energy; int up = 0; };      // up: semitones above the first key

struct Score {
    float bpm, beats;
    int tonic; bool minor;
    std::vector<Section> sections;
    std::vector<Chord> chords;
    std::vector<std::array<int, 4>> voicings;          // one for each chord, low to high
    std::map<std::string, Part> parts;                 // "drums", "bass", "pad", "arp", "comp", "lead", "second", "choir"
    const Chord& chord_at(float beat) const;
};

// ---- Style: all that makes one kind of music. Sixteen letters are one bar.

struct SectionRow {
    std::string name;           // sections of one name share their harmony and their tune
    int bars;
    std::string players;
    float energy;               // 0 to 1: picks the drum pattern and the force
    int up = 0;                 // semitones
};

struct Beat { float from_energy; std::map<char, std::string> lanes; };    // k kick, s snare, c clap, h hat, o open hat, ...

// An instrument. Kind 'v': four singers, ah and oh by turns. Kind 's': two saws, 'p': two pulses, 'f': two sines, one bending the other.
struct Patch {
    char kind;
    float spread;               // cents between the two; kind f: frequency of the bending sine as a multiple
    float sub;                  // level of a sine an octave below; kind f: how much it bends
    float cutoff, sweep, sweep_s, q;       // Hz, octaves that the envelope opens it, s; kind f: sweep_s is the bend's decay
    Envelope amp;
    float vibrato, slide_s;     // cents, s from the last key
    float level;                // loudness in the mix, dB against the whole
    float chorus, echo, hall;   // shares sent to the effects
    float duck;                 // how far it steps back for the kick
    float bottom_hz;            // leaves the room below to the bass
    float drive = 0;            // how hard it hits its amplifier; 0: none
};

struct Style {
    std::string name;
    float bpm_from, bpm_to;
    bool minor;
    std::map<std::string, std::vector<std::string>> harmony;     // by section name; written in C major or A minor, a word a bar
    std::vector<SectionRow> form;
    std::vector<Beat> beats;                                     // by rising energy; none: no drums
    std::vector<std::string> fills;                              // lanes 1 2 3 high to low tom, s snare
    std::vector<std::string> bass;      // 1 3 5 7 8: step of the chord, n: root of the next chord, - held, . silent
    std::vector<std::string> arp;       // 0 to 3: voice of the chord, 4 to 7: an octave up
    std::vector<std::string> comp;      // x: whole chord, b: outer voices, m: inner voices, p: root, fifth and octave
    std::vector<std::string> cells;     // rhythm of the tune: x note, - held, . silent
    std::vector<std::string> ends;      // last bar of a phrase
    int tune_low, tune_high;
    std::map<std::string, Patch> band;
    float kick_hz, snare_hz, gate_s;    // gate_s: how long the snare's hall stands before it is cut
    float hall_s;
    float swing = 0;                    // how much later each second sixteenth comes, of its length; 0.33: triplets
};

// The stations, each in a file of its own in stations/. A new one is a new table, not new code.
Style night_drive(), pier_lights(), calle_caliente(), chrome_avenue(), tape_deck_city(), lagoon_lounge(), marina_disco(), static_garden(),
    dawn_ferry();

// A song's number picks its chords and rhythms, so that no two of a station are alike; the seed deals the notes.
Score compose(const Style& style, int song, uint64_t seed); // the smoothest of sixty drafts
std::string lead_sheet(const Score& score);                 // chords, refrain and bass, to read and to hum
float roughness(const Score& score);                        // sum of the faults that a score alone shows
Stereo play(const Style& style, const Score& score, uint64_t seed);

// Tunes: tune.cpp
Part write_refrain(const Score&, const Style&, const Section&, int song, Random&), write_tune(const Score&, const Style&, const Section&, int song, Random&);
Part ornamented(const Score&, const Part& tune, Random&), harmonised(const Score&, const Part& tune);

inline int mod12(int x) { return ((x % 12) + 12) % 12; }
inline bool has(const std::vector<int>& all, int one) { return std::find(all.begin(), all.end(), one) != all.end(); }
template <class T> const T& nth(const std::vector<T>& all, int i) { return all[size_t(i) % all.size()]; }       // and round again

// Rules of the craft, counted. Fault texts are empty when the song may go on air.
std::vector<float> part_levels(const Score& score, const Stereo& sound);        // how loud each section is, dB
struct Verdict { std::string text; std::vector<std::string> faults; };
Verdict check_song(const Style& style, const Score& score, const Stereo& sound);

}  // namespace synth

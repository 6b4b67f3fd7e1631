/*
 * Returns a slow major-key style, 74 to 78 beats a minute, made afresh on each call. Its form has
 * 28 bars, and the harmony rows fit it: two bars of chords for the short sections, eight for the
 * long ones. A comma puts two chords into one bar, as "Dm7,G7" does in a chorus row that would
 * otherwise count nine. The tune is laid over these chords, so a changed chord also changes which
 * keys sing() prefers.
 */
#include "studio/sound/song.h"

// Slow dance on the pier: glassy electric piano, big soft snare, a tune that takes its time.
synth::Style synth::pier_lights() {
    // Leading dots let a tune come in late: "....x-x-x---x---" starts at beat 1. Its third note,
    // at letter 8, is strong, as only letters 0 and 8 can be. It lasts one beat, so sing() gives
    // it the weight 0.25 + 0.45 + 0.35 = 1.05, and a key outside the chord costs 3.15 more, or
    // twice that a semitone above a chord note.
    return {
        .name = "pier_lights", .bpm_from = 74, .bpm_to = 78, .minor = false,
        .harmony = {
            {"intro",  {"Cmaj9 Fmaj9", "Am9 Fmaj9"}},
            {"verse",  {"Cmaj7 Em7 Fmaj7 G7sus4 Am7 Em7 Dm7 G7sus4", "Cadd9 G/B Am7 Em7 Fmaj7 Em7 Dm7 G7", "Cmaj7 Am7 Fmaj7 G Cmaj7 Am7 Dm7 G7sus4", "Fmaj7 Em7 Dm7 Cmaj7 Fmaj7 Em7 Dm7 G7sus4"}},
            {"chorus", {"F G Em7 Am7 Dm7 G7 C C7", "Fmaj7 G/B C Am7 Fmaj7 Dm7,G7 C Cadd9", "C G/B Am7 F C G7sus4 F,G C", "Am7 F C G/B Am7 F G7sus4 C"}},
            {"break",  {"Am7 G", "Dm9 G7sus4"}},
        },
        .form = {
            {"intro",  2, "comp pad",                       0.1f},
            {"verse",  8, "drums bass comp pad lead",       0.3f},
            {"chorus", 8, "drums bass comp pad lead arp",   0.7f},
            {"break",  2, "comp pad bass",                  0.2f},
            {"chorus", 8, "drums bass comp pad lead second arp", 0.8f},
        },
        .beats = {
            {0.0f, {{'k', "X.......x......."}, {'r', "........x......."}, {'m', "o.o.o.o.o.o.o.o."}}},
            {0.5f, {{'k', "X......x..x....."}, {'s', "........X......."}, {'h', "x.o.x.o.x.o.x.o."}, {'m', "..o...o...o...o."}}},
        },
        .fills = {"....1.23", "s...1.2.", "....s.s."},
        .bass = {"1-----5-1---5---", "1-----------5-n-", "1-----1-5---3---"},
        .arp = {"0.1.2.3.4.3.2.1.", "..4.2.3...4.2.3.", "0...2...4...2..."},
        .comp = {"x-----x---x-----", "x---....x-x-....", "x-------..x-x---"},
        .cells = {"....x-x-x---x---", "x-----x-x-------", "x---x-x-x-------", "..x-x-x-x---x-x-", "x-------x---x-x-"},
        .ends = {"x-----------....", "x---x-------....", "x-x-x-------...."},
        .tune_low = 62, .tune_high = 81,
        .band = {
            {"bass",  {'f', 1.0f, 1.1f,   0, 0.0f, 0.35f, 1.0f, {0.008f, 0.90f, 0.50f, 0.12f},  5, 0.030f, -9, 0.3f, 0.0f, 0.00f, 0.00f, 30}},
            {"pad",   {'s', 13, 0.0f,   850, 0.8f, 2.00f, 0.7f, {0.600f, 1.50f, 0.85f, 1.10f},  4, 0,     -13, 0.8f, 0.0f, 0.55f, 0.10f, 200}},
            {"arp",   {'f', 3.5f, 0.9f,   0, 0.0f, 0.25f, 1.0f, {0.002f, 0.70f, 0.00f, 0.60f},  0, 0,     -17, 0.5f, 0.30f, 0.50f, 0.00f, 400}},
            {"comp",  {'f', 14.0f, 0.45f, 0, 0.0f, 0.18f, 1.0f, {0.002f, 1.60f, 0.10f, 0.30f},  0, 0,      -8, 0.7f, 0.0f, 0.30f, 0.00f, 160}},
            {"lead",  {'p',  6, 0.0f,  1500, 0.9f, 0.50f, 0.9f, {0.045f, 0.60f, 0.80f, 0.25f}, 18, 0.070f, -4, 0.3f, 0.22f, 0.45f, 0.00f, 200}},
            {"second",{'s',  8, 0.0f,  1200, 0.8f, 0.50f, 0.8f, {0.060f, 0.60f, 0.80f, 0.30f}, 12, 0.070f,-11, 0.5f, 0.15f, 0.45f, 0.00f, 240}},
        },
        .kick_hz = 50, .snare_hz = 165, .gate_s = 0.42f, .hall_s = 3.2f,
    };
}

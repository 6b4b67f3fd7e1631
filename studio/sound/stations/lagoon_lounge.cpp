/*
 * Sets up a swung major-key station in 36 bars, which last about 98 seconds at 88 beats a minute
 * and 90 at 96. Harmony rows are as long as their sections, 4 bars for the intro and 8 for the
 * rest, so none has to repeat within a section. The verses at energy 0.3 and 0.4 keep the sparse
 * first beat; the choruses at 0.9 and 1.0 reach the second, which brings in snare and hat.
 */
#include "studio/sound/song.h"

// The bar is nearly empty: ninths on an electric piano, a horn that sighs, a beat that leans back.
synth::Style synth::lagoon_lounge() {
    // A swing of 0.30 delays each second sixteenth by that share of its length: at 90 beats a
    // minute a sixteenth lasts 167 ms, so it comes 50 ms late, just short of triplets. In each
    // bass row n sits on sixteenth 14, counted from 0, and leads into the 1 that opens the next
    // bar. The comp has both sines at one pitch and its bend decays in 0.30 s, so a chord starts
    // bright and mellows.
    return {
        .name = "lagoon_lounge", .bpm_from = 88, .bpm_to = 96, .minor = false,
        .harmony = {
            {"intro",  {"Dm9 G7sus4 Cmaj9 Am7", "Fmaj9 Em7 Dm9 G7sus4"}},
            {"verse",  {"Cmaj9 Am9 Dm9 G7 Em7 Am7 Dm9 G7sus4", "Fmaj9 Em7 Dm9 Cmaj9 Fmaj9 Em7 Dm9 G7", "Cmaj9 Fmaj9 Em7 Am9 Dm9 G7 Cmaj9 G7sus4", "Am9 Dm9 G7 Cmaj9 Fmaj9 Em7 Dm9 G7sus4"}},
            {"chorus", {"Fmaj9 G7 Em7 Am9 Dm9 G7 Cmaj9 Cmaj9", "Dm9 G7 Cmaj9 Am7 Dm9 G7sus4 Cmaj9 Cmaj9", "Em7 Am9 Dm9 G7 Fmaj9 G7 Cmaj9 Cmaj9", "Cmaj9 Am9 Fmaj9 G7sus4 Em7 Am7 Dm9,G7 Cmaj9"}},
        },
        .form = {
            {"intro",  4, "drums comp bass",                   0.2f},
            {"verse",  8, "drums bass comp lead",              0.3f},
            {"chorus", 8, "drums bass comp lead pad second",   0.9f},
            {"verse",  8, "drums bass comp lead arp",          0.4f},
            {"chorus", 8, "drums bass comp lead pad second",   1.0f},
        },
        .beats = {
            {0.0f, {{'k', "x.......x..o...."}, {'r', "....x.......x..."}, {'m', "xoxoxoxoxoxoxoxo"}}},
            {0.8f, {{'k', "X.....x.x..o...."}, {'s', "....x..o.o..x..o"}, {'h', "x.xox.xox.xox.xo"}, {'m', "xoxoxoxoxoxoxoxo"}}},
        },
        .fills = {"..s.s.ss", "r..s.r.s", "s..s..12"},
        .bass = {"1-----5-8---5-n-", "1---..1-5---3-n-", "1-----1-5-----n-"},
        .arp = {"..4...5...6...5.", "4...6...5...4..."},
        .comp = {"x---..x-..x-----", "..x-x---..x-x---", "x-----x---..x---"},
        .cells = {"x-----x-x-x-----", "..x-x-x-x-------", "x---x--xx-------", "....x-x-x---x-x-", "x-x-x-----x-x---"},
        .ends = {"x-----------....", "x--x--------....", "x-x-x-------...."},
        .tune_low = 62, .tune_high = 81,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom
            {"bass",  {'f', 1.0f, 0.8f,   0, 0.0f, 0.25f, 1.0f, {0.006f, 0.70f, 0.45f, 0.10f},  4, 0.040f, -7, 0.1f, 0.0f, 0.00f, 0.00f, 32}},
            {"pad",   {'s', 10, 0.0f,  1000, 0.3f, 1.00f, 0.7f, {0.400f, 1.00f, 0.85f, 0.80f},  6, 0,     -15, 0.8f, 0.0f, 0.45f, 0.00f, 240}},
            {"arp",   {'f', 4.0f, 0.7f,   0, 0.0f, 0.20f, 1.0f, {0.002f, 0.90f, 0.00f, 0.60f},  0, 0,     -17, 0.4f, 0.30f, 0.45f, 0.00f, 400}},
            {"comp",  {'f', 1.0f, 1.3f,   0, 0.0f, 0.30f, 1.0f, {0.003f, 1.40f, 0.15f, 0.20f},  0, 0,      -7, 0.6f, 0.0f, 0.22f, 0.00f, 170}},
            {"lead",  {'s',  2, 0.0f,  1300, 0.7f, 0.25f, 1.2f, {0.050f, 0.50f, 0.85f, 0.16f}, 26, 0.060f, -4, 0.0f, 0.18f, 0.40f, 0.00f, 200}},
            {"second",{'s',  3, 0.0f,  1100, 0.5f, 0.25f, 1.0f, {0.060f, 0.50f, 0.85f, 0.18f}, 20, 0.060f,-11, 0.2f, 0.15f, 0.40f, 0.00f, 220}},
        },
        .kick_hz = 54, .snare_hz = 180, .gate_s = 0.09f, .hall_s = 1.9f, .swing = 0.30f,
    };
}

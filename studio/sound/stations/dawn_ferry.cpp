/*
 * Gives a slow major-key station without drums: beats and fills are left out, so those lists stay
 * empty, and no section names drums among its players. The form has 26 bars, so its 104 beats last
 * 104 seconds at 60 beats a minute and about 95 at 66. The choruses add comp and second to the
 * parts of the verses.
 */
#include "studio/sound/song.h"

// The last boat home, nobody speaks: slow chords and bells over the water, no drums at all.
synth::Style synth::dawn_ferry() {
    // Verse, chorus and cells hold four rows each, the fewest that songs_test accepts. G/B is G
    // over a B in the bass. The duck values are all 0, as there is no kick to step back for. The
    // arp's sustain is 0, so a note dies away even while held, and a bending sine at 3.5 times the
    // pitch gives overtones off the harmonic series, as in a bell. The pad's attack of 0.9 s takes
    // nearly a whole beat at this tempo.
    return {
        .name = "dawn_ferry", .bpm_from = 60, .bpm_to = 66, .minor = false,
        .harmony = {
            {"intro",  {"Cmaj9 Fmaj9", "Fmaj9 Cmaj9"}},
            {"verse",  {"Cmaj9 Em7 Fmaj9 Gsus4", "Am9 Fmaj9 Cmaj9 Gsus4", "Fmaj9 Cmaj9 Am9 Gsus4", "Dm9 Em7 Fmaj9 Gsus4"}},
            {"chorus", {"Fmaj9 G/B Am9 Em7 Fmaj9 G C Cadd9", "Am9 Em7 Fmaj9 Cmaj9 Dm9 G7sus4 C Cadd9", "Cmaj9 Em7 Fmaj9 G7sus4 Dm9 G7sus4 C Cadd9", "Dm9 Em7 Fmaj9 Cmaj9 Dm9 G7sus4 Cmaj9 Cadd9"}},
        },
        .form = {
            {"intro",  2, "arp pad bass",                  0.3f},
            {"verse",  4, "arp pad bass lead",             0.4f},
            {"chorus", 8, "arp pad bass lead comp second", 0.8f},
            {"verse",  4, "arp pad bass lead",             0.5f},
            {"chorus", 8, "arp pad bass lead comp second", 0.8f},
        },
        .bass = {"1-----------5---", "1---------------"},
        .arp = {"0.2.4.5.6.5.4.2.", "4.5.6.5.4.2.0.2.", "0.4.2.5.4.6.5.4."},
        .comp = {"x-------x-------", "x-----------x---"},
        .cells = {"x-------x---x---", "x---x---x-------", "....x---x-------", "x-----x-x-------"},
        .ends = {"x-----------....", "x-------x-------"},
        .tune_low = 64, .tune_high = 83,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom
            {"bass",  {'f', 1.0f, 0.4f,   0, 0.0f, 0.80f, 1.0f, {0.080f, 1.50f, 0.80f, 0.80f},  3, 0,      -8, 0.2f, 0.0f, 0.10f, 0.00f, 32}},
            {"pad",   {'s', 15, 0.0f,  2600, 0.6f, 3.00f, 0.7f, {0.900f, 2.00f, 0.90f, 1.80f},  4, 0,      -6, 0.9f, 0.0f, 0.60f, 0.00f, 150}},
            {"arp",   {'f', 3.5f, 2.6f,   0, 0.0f, 0.15f, 1.0f, {0.001f, 0.80f, 0.00f, 0.80f},  0, 0,      -6, 0.5f, 0.35f, 0.50f, 0.00f, 300}},
            {"comp",  {'f', 7.0f, 1.8f,   0, 0.0f, 0.25f, 1.0f, {0.002f, 2.20f, 0.05f, 1.20f},  0, 0,      -9, 0.6f, 0.20f, 0.55f, 0.00f, 220}},
            {"lead",  {'f', 1.0f, 0.35f,  0, 0.0f, 1.00f, 1.0f, {0.090f, 0.80f, 0.90f, 0.50f}, 16, 0.090f, -4, 0.4f, 0.30f, 0.55f, 0.00f, 220}},
            {"second",{'f', 1.0f, 0.30f,  0, 0.0f, 1.00f, 1.0f, {0.120f, 0.80f, 0.90f, 0.60f}, 12, 0.090f, -9, 0.5f, 0.25f, 0.55f, 0.00f, 240}},
        },
        .kick_hz = 50, .snare_hz = 180, .gate_s = 0.1f, .hall_s = 4.5f,
    };
}

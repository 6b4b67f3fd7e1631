/*
 * Describes a minor-key style at 106 to 112 beats a minute as pure data: the function takes
 * nothing, keeps nothing and returns a new Style. Its form runs forty bars, and the section names
 * in it are those of the harmony rows. Parts other than the drums carry the names of the band
 * rows, so a new name has to go into both places. The cells pass through read_rhythm(), which
 * turns letters into timed slots before sing() looks for keys.
 */
#include "studio/sound/song.h"

// Straight eighths under wide chords: made for the coast road at night.
synth::Style synth::night_drive() {
    // Cells need their full sixteen letters, because write_refrain() puts dots over letters 13 to
    // 15, counted from zero, in its own copy of the hook's second bar. When "x---x---x-----x-" is
    // drawn for that bar, the note at letter 14 vanishes and the one at letter 8 shrinks from 1.5
    // beats to 1.25. Limits 64 and 84 give the hook keys 68 to 80; the keys above are left for the
    // peak of the answer.
    return {
        .name = "night_drive", .bpm_from = 106, .bpm_to = 112, .minor = true,
        .harmony = {
            {"intro",  {"Am9 Am9 Fmaj7 G", "Am Fmaj7 Am G"}},
            {"verse",  {"Am Am F G Am Am F Em", "Am7 Em7 F F Am7 Em7 Dm G", "Am G F F Am G Dm Em", "F F Am Am Dm F Em Em"}},
            {"chorus", {"F G Am Em F G C E7", "F G Em Am F G Am Am", "Dm F C G Dm F E7 Am", "Am F C G Am F G Am"}},
            {"break",  {"Dm9 Dm9 Fmaj7 E7", "Fmaj7 Fmaj7 Dm9 Gsus4"}},
        },
        .form = {
            {"intro",  4, "arp pad drums",                  0.2f},
            {"verse",  8, "drums bass arp pad lead",        0.4f},
            {"chorus", 8, "drums bass arp pad lead comp",   0.9f},
            {"break",  4, "arp pad bass",                   0.3f},
            {"verse",  8, "drums bass arp pad lead",        0.5f},
            {"chorus", 8, "drums bass arp pad lead second comp", 1.0f},
        },
        .beats = {
            {0.0f, {{'h', "x.o.x.o.x.o.x.o."}}},
            {0.4f, {{'k', "X.......X.x....."}, {'s', "....X.......X..."}, {'h', "x.o.x.o.x.o.x.o."}}},
            {0.8f, {{'k', "X...x...X...x..."}, {'s', "....X.......X..."}, {'c', "....x.......x..."}, {'h', "xox.xox.xox.xox."}, {'o', "..............x."}}},
        },
        .fills = {"s.ss1122", "1.1.2.33", "ssss1.2.", "..s.s.12"},
        .bass = {"1.1.1.1.1.1.1.1.", "1.118.1.1.118.1.", "1.1.8.1.1.1.8.8.", "1.1.1.1.1.1.5.7."},
        .arp = {"0123456543210123", "0213425302134253", "4321432143214321", "0.2.4.2.1.3.5.3."},
        .comp = {"x.....x.....x...", "x--...x--.......", "..x--...x--....."},
        .cells = {"x-----x-x-------", "x---x---x-----x-", "....x-x-x---x---", "x-x-x-----x-x---", "x-------x---x-x-", "..x-x-x-----x---"},
        .ends = {"x-----------....", "x---x-------....", "x-x---------...."},
        .tune_low = 64, .tune_high = 84,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom
            {"bass",  {'s',  9, 0.5f,   320, 2.6f, 0.16f, 1.3f, {0.003f, 0.20f, 0.55f, 0.06f},  0, 0,      -7, 0.0f, 0.0f, 0.00f, 0.45f, 30}},
            {"pad",   {'s', 16, 0.0f,  1100, 1.0f, 1.60f, 0.8f, {0.350f, 1.00f, 0.80f, 0.70f},  4, 0,     -12, 0.8f, 0.0f, 0.45f, 0.50f, 180}},
            {"arp",   {'p',  7, 0.0f,  1500, 1.6f, 0.10f, 1.6f, {0.002f, 0.12f, 0.25f, 0.10f},  0, 0,     -13, 0.3f, 0.35f, 0.25f, 0.25f, 260}},
            {"comp",  {'s', 12, 0.0f,  2200, 1.3f, 0.20f, 0.9f, {0.004f, 0.25f, 0.35f, 0.15f},  0, 0,     -13, 0.6f, 0.2f, 0.40f, 0.20f, 220}},
            {"lead",  {'s',  8, 0.0f,  2400, 1.2f, 0.35f, 1.1f, {0.012f, 0.40f, 0.75f, 0.18f}, 14, 0.045f, -5, 0.3f, 0.32f, 0.30f, 0.00f, 200}},
            {"second",{'p',  8, 0.0f,  2000, 1.0f, 0.35f, 0.9f, {0.020f, 0.40f, 0.70f, 0.18f}, 12, 0.045f,-12, 0.4f, 0.25f, 0.35f, 0.00f, 220}},
        },
        .kick_hz = 52, .snare_hz = 185, .gate_s = 0.24f, .hall_s = 2.4f,
    };
}

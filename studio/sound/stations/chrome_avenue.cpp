/*
 * Describes a minor-key rock station as data for the composer and the player. Its form has 44
 * bars, so the 176 beats last about 85 seconds at the slowest tempo and 79 at the fastest. A
 * section's energy selects the drum pattern: the solo at 0.7 stays on the first, and only the
 * choruses at 0.9 and 1.0 pass the 0.8 that opens the second. The solo lists arp and no lead, so
 * the arp part takes the front there.
 */
#include "studio/sound/song.h"

// Loud guitars for open roads: fifths through a hot amplifier, straight drums, a solo that bends its notes.
synth::Style synth::chrome_avenue() {
    // In the second beat, lane o takes the quarter notes and h the offbeats between them, so
    // together they still fill the eight eighths of the first. The comp rows use only p, because
    // full chords turn muddy in an amplifier driven as hard as this patch, 7.0. Patch values go by
    // position with drive last: the pad leaves it out and so gets 0.
    return {
        .name = "chrome_avenue", .bpm_from = 124, .bpm_to = 134, .minor = true,
        .harmony = {
            {"intro",  {"Am Am F G", "Am G F F"}},
            {"verse",  {"Am Am F G Am Am F G", "Am C G F Am C G F", "Am Am Dm Dm Am F G G", "Dm Am F C Dm Am G G"}},
            {"chorus", {"F C G Am F C G G", "C G Am F C G F Am", "F G Am Am F G C E7", "Am F C G Am F G C"}},
            {"solo",   {"Dm F C G Dm F Em Em", "Am F C G Am F Em G"}},
        },
        .form = {
            {"intro",  4, "drums comp",                        0.5f},
            {"verse",  8, "drums bass comp lead",              0.5f},
            {"chorus", 8, "drums bass comp lead second pad",   0.9f},
            {"verse",  8, "drums bass comp lead",              0.6f},
            {"solo",   8, "drums bass comp arp",               0.7f},
            {"chorus", 8, "drums bass comp lead second pad",   1.0f},
        },
        .beats = {
            {0.0f, {{'k', "X.......X.X....."}, {'s', "....X.......X..."}, {'h', "x.x.x.x.x.x.x.x."}}},
            {0.8f, {{'k', "X.....x.X.X....."}, {'s', "....X.......X..."}, {'o', "x...x...x...x..."}, {'h', "..x...x...x...x."}}},
        },
        .fills = {"ssss1122", "s.s.1123", "1.12.233", "s1s2s3ss"},
        .bass = {"1.1.1.1.1.1.1.1.", "1.1.1.1.1.1.5.5.", "1---1.1.1---1.1."},
        .arp = {"0.4.5.4.6.5.4.2.", "4.5.6.5.4.2.1.2.", "6-5.4.5.4.2.4.5."},
        .comp = {"p.p.p.p.p.p.p.p.", "p-----p.p---p-p.", "p---..p.p-p-..p."},
        .cells = {"x---x-x-x-------", "x-x-x---x---x-x-", "..x-x-x-x-------", "x-----x-x---x---", "x-------x-x-x-x-"},
        .ends = {"x-----------....", "x-x-x-------....", "x---x-------...."},
        .tune_low = 64, .tune_high = 84,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom drive
            {"bass",  {'s',  3, 0.4f,   700, 1.4f, 0.10f, 0.9f, {0.003f, 0.30f, 0.70f, 0.04f},  0, 0,      -7, 0.0f, 0.0f, 0.00f, 0.20f, 35, 1.5f}},
            {"pad",   {'s', 12, 0.0f,  1600, 0.4f, 0.60f, 0.7f, {0.060f, 0.80f, 0.85f, 0.30f}, 10, 0,     -17, 0.7f, 0.0f, 0.30f, 0.00f, 260}},
            {"arp",   {'s',  4, 0.0f,  2600, 0.8f, 0.30f, 1.1f, {0.004f, 0.50f, 0.70f, 0.08f}, 16, 0.030f, -6, 0.2f, 0.30f, 0.25f, 0.00f, 200, 4.0f}},
            {"comp",  {'s',  6, 0.0f,  2300, 0.7f, 0.20f, 0.8f, {0.003f, 0.60f, 0.75f, 0.05f},  0, 0,      -6, 0.4f, 0.0f, 0.12f, 0.00f, 90, 7.0f}},
            {"lead",  {'s',  5, 0.0f,  2800, 0.6f, 0.40f, 1.0f, {0.006f, 0.60f, 0.85f, 0.12f}, 22, 0.040f, -4, 0.2f, 0.28f, 0.25f, 0.00f, 220, 4.5f}},
            {"second",{'s',  5, 0.0f,  2500, 0.6f, 0.40f, 1.0f, {0.008f, 0.60f, 0.85f, 0.12f}, 18, 0.040f,-10, 0.3f, 0.20f, 0.25f, 0.00f, 240, 4.5f}},
        },
        .kick_hz = 58, .snare_hz = 195, .gate_s = 0.20f, .hall_s = 1.7f,
    };
}

/*
 * Supplies a fast minor-key style, 138 to 143 beats a minute, as one value with no state behind
 * it. All six sections are eight bars long, 48 in all, while the intro and break rows name four
 * chords, half the length of their sections. Drums and bass play in every section, and the other
 * parts come and go by name. The bass row ends with one more value, drive, which the other rows
 * leave at its default.
 */
#include "studio/sound/song.h"

// Black clothes in the sun: the bass has the tune, the guitar is thin and far away, the snare is dry.
synth::Style synth::static_garden() {
    // Limits 57 and 76 set the tune low: write_tune() searches keys 57 to 72, the hook 60 to 72.
    // The third ending has no rest after it: "x---x-----------" holds its second note for 3 beats.
    // sing() counts at most 2 of them, which makes its weight 0.25 + 0.70 = 0.95, and put() sounds
    // 2.85, so a small gap is left before the next phrase.
    return {
        .name = "static_garden", .bpm_from = 138, .bpm_to = 143, .minor = true,
        .harmony = {
            {"intro",  {"Am Am F F", "Am Em F C"}},
            {"verse",  {"Am Am F F Dm Dm Em Em", "Am Am C C G G Dm Dm", "Am F Dm Em Am F Dm Em", "Dm Dm Am Am F F Em Em"}},
            {"chorus", {"F C G Am F C Em Em", "Dm Am F C Dm Am G G", "F G Em Am F G Am Am", "C G Am F C Em F Am"}},
            {"break",  {"F F Em Em", "Dm Dm F F"}},
        },
        .form = {
            {"intro",  8, "drums bass",                        0.2f},
            {"verse",  8, "drums bass comp lead",              0.5f},
            {"chorus", 8, "drums bass comp lead pad second",   0.9f},
            {"break",  8, "drums bass arp",                    0.4f},
            {"verse",  8, "drums bass comp lead arp",          0.6f},
            {"chorus", 8, "drums bass comp lead pad second",   1.0f},
        },
        .beats = {
            {0.0f, {{'k', "X.......X......."}, {'s', "....X.......X..."}, {'h', "x.x.x.x.x.x.x.x."}}},
            {0.8f, {{'k', "X.x.....X.x....."}, {'s', "....X.......X..."}, {'h', "x.xxx.xxx.xxx.xx"}, {'1', "..............x."}, {'3', "......x........."}}},
        },
        .fills = {"11223333", "s1s2s3s3", "1.1.2.3."},
        .bass = {"8.8.7.7.5.5.3.3.", "1.1.3.3.5.5.8.7.", "8.8.5.8.7.7.5.3.", "1.1.8.8.7.7.5.5."},
        .arp = {"4.2.0.2.4.5.4.2.", "5.4.2.4.5.6.5.4.", "0.2.4.5.4.2.0.2."},
        .comp = {"x...x...x...x.x.", "x.x.....x.x.....", "..x...x...x...x."},
        .cells = {"x---x---x-------", "x-x-x---x---....", "x-------x---x---", "....x---x---x---", "x---x-x-x---x---"},
        .ends = {"x-----------....", "x---x-------....", "x---x-----------"},
        .tune_low = 57, .tune_high = 76,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom drive
            {"bass",  {'s',  7, 0.2f,  1300, 1.0f, 0.12f, 1.0f, {0.002f, 0.35f, 0.60f, 0.04f},  0, 0,      -3, 0.6f, 0.0f, 0.08f, 0.00f, 45, 1.2f}},
            {"pad",   {'s', 11, 0.0f,  1200, 0.0f, 1.00f, 0.7f, {0.300f, 1.00f, 0.90f, 0.60f}, 10, 0,     -13, 0.9f, 0.0f, 0.45f, 0.00f, 300}},
            {"arp",   {'p',  8, 0.0f,  2600, 0.8f, 0.10f, 1.0f, {0.002f, 0.25f, 0.25f, 0.15f},  0, 0,     -12, 1.0f, 0.35f, 0.35f, 0.00f, 350}},
            {"comp",  {'p',  6, 0.0f,  3600, 0.8f, 0.06f, 0.9f, {0.001f, 0.18f, 0.10f, 0.08f},  0, 0,     -12, 1.0f, 0.20f, 0.30f, 0.00f, 420}},
            {"lead",  {'p',  4, 0.0f,  1900, 0.5f, 0.30f, 0.9f, {0.012f, 0.40f, 0.80f, 0.12f},  8, 0.015f, -6, 0.7f, 0.15f, 0.30f, 0.00f, 240}},
            {"second",{'s',  7, 0.0f,  1500, 0.5f, 0.30f, 0.8f, {0.020f, 0.40f, 0.80f, 0.15f},  6, 0.015f,-12, 0.8f, 0.15f, 0.35f, 0.00f, 260}},
        },
        .kick_hz = 62, .snare_hz = 225, .gate_s = 0.03f, .hall_s = 1.6f,
    };
}

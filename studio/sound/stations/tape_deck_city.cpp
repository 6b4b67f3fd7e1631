/*
 * Gives the recipe for a sparse minor-key style at 108 to 114 beats a minute; each caller gets a
 * Style of its own. The form sets 40 bars, opens on drums alone and lets comp and pad in only for
 * the choruses. In the two fuller beats the kick has 32 letters, two bars of sixteen, while the
 * lines beside it have sixteen, so an edit by hand should keep those lengths.
 */
#include "studio/sound/song.h"

// Machines from the back of a van: a beat that stumbles on purpose, hardly a chord, a bass that answers the drum.
synth::Style synth::tape_deck_city() {
    // A dot cuts a note short where a dash would hold it. The ending "x.x.x-------...." gives two
    // notes of 0.25 beat and one of 2; "x-x-x-------...." starts them at the same places but holds
    // the first two for 0.5. put() then plays slots longer than half a beat at 0.95 of their
    // length and the others at 0.8, so 2 becomes 1.9 and 0.25 becomes 0.2. Limits 60 and 79 let
    // write_tune() search up to 75 and start the hook's range at 63.
    return {
        .name = "tape_deck_city", .bpm_from = 108, .bpm_to = 114, .minor = true,
        .harmony = {
            {"intro",  {"Am Am Am Am", "Am Am Am G"}},
            {"verse",  {"Am Am Am Am Am Am F G", "Am Am Dm Dm Am Am Em Em", "Am Am Am G Am Am Am G", "Dm Dm Am Am F G Am Am"}},
            {"chorus", {"F F G G Am Am Em Em", "Am G F F Am G F E7", "Dm Dm Am Am F F G G", "Am Am F F C C G Am"}},
            {"break",  {"Am Am Am Am", "Dm Dm Am Am"}},
        },
        .form = {
            {"intro",  4, "drums",                            0.2f},
            {"verse",  8, "drums bass lead",                  0.5f},
            {"chorus", 8, "drums bass lead comp pad",         0.9f},
            {"break",  4, "drums arp",                        0.7f},
            {"verse",  8, "drums bass lead arp",              0.6f},
            {"chorus", 8, "drums bass lead second comp pad",  1.0f},
        },
        .beats = {
            {0.0f, {{'k', "X.....x...x....."}, {'c', "....X.......X..."}, {'h', "xoxoxoxoxoxoxoxo"}}},
            {0.4f, {{'k', "X..x..x...x..x..X..x..x...x....."}, {'c', "....X.......X..."}, {'h', "xoxxxoxoxoxxxoxo"}, {'b', "..x..x....x....."}}},
            {0.8f, {{'k', "X..x..x...x..x..X..x..x...x..xx."}, {'c', "....X.......X..."}, {'s', "............X..x"}, {'h', "xoxxxoxoxoxxxoxo"},
                    {'b', "..x..x....x..x.."}, {'o', "......x.......x."}}},
        },
        .fills = {"1.2.3.3.", "c.cc.c.c", "kkk.1122", "3.3.2.1."},
        .bass = {"1..1..8...1..7..", "1..8..1...5..7..", "1.....1..8..1.7."},
        .arp = {"0.0.4...0.4.2...", "4.4.0.2.4...2.0.", "0..4..0..4..5.4."},
        .comp = {"......x.......x.", "x-........x-....", "...x..x........."},
        .cells = {"x-x-....x-x-x-..", "x.x.x---....x-x-", "..x.x.x-x---....", "x---x.x.x---....", "x-x.x-x.....x-x-"},
        .ends = {"x-x-x-------....", "x.x.x-------....", "x-----------...."},
        .tune_low = 60, .tune_high = 79,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom drive
            {"bass",  {'p',  0, 0.9f,   260, 3.0f, 0.12f, 2.4f, {0.002f, 0.28f, 0.35f, 0.05f},  0, 0,      -4, 0.0f, 0.0f, 0.00f, 0.30f, 28, 1.5f}},
            {"pad",   {'p', 14, 0.0f,   900, 0.5f, 1.00f, 1.0f, {0.080f, 1.00f, 0.70f, 0.40f},  6, 0,     -16, 0.9f, 0.0f, 0.35f, 0.40f, 240}},
            {"arp",   {'f', 2.0f, 1.6f,   0, 0.0f, 0.08f, 1.0f, {0.001f, 0.16f, 0.00f, 0.08f},  0, 0,     -12, 0.2f, 0.45f, 0.20f, 0.00f, 300}},
            {"comp",  {'s', 18, 0.0f,  3200, 1.0f, 0.12f, 0.9f, {0.002f, 0.22f, 0.20f, 0.08f},  0, 0,     -10, 0.5f, 0.2f, 0.35f, 0.00f, 240}},
            {"lead",  {'p',  3, 0.0f,  1700, 1.8f, 0.14f, 2.6f, {0.003f, 0.25f, 0.60f, 0.06f},  0, 0.020f, -6, 0.1f, 0.35f, 0.15f, 0.00f, 240}},
            {"second",{'p',  5, 0.0f,  1500, 1.4f, 0.14f, 2.0f, {0.003f, 0.25f, 0.60f, 0.06f},  0, 0.020f,-12, 0.2f, 0.30f, 0.15f, 0.00f, 260}},
        },
        .kick_hz = 45, .snare_hz = 205, .gate_s = 0.10f, .hall_s = 1.2f,
    };
}

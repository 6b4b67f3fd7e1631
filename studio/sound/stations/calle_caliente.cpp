/*
 * Builds the tables for a minor-key station and returns them by value, keeping no state between
 * calls. The composer turns chords, form and rhythm rows into a score, and the player voices the
 * parts with the band's patches. The tables are tied by text: a section name in the form needs a
 * harmony entry of that name, and a player other than the drums needs a patch. The style's name
 * must match this file's name, because songs.cpp builds the source path from it.
 */
#include "studio/sound/song.h"

// Block party: clave, cowbell and congas over a machine's kick, piano in broken octaves, brass on the offbeat.
synth::Style synth::calle_caliente() {
    // A comma puts two chords in one bar, so Dm,E7 counts as one of the verse's eight. The montuno
    // rows have 4 bars for a section of 8, so they must come round twice. In the bass, n falls on
    // sixteenth 12, counted from 0, and the dashes that open the next bar hold it over the bar
    // line. The first tune cell strikes on sixteenths 0, 3, 6, 10 and 12, the same five as lane r.
    return {
        .name = "calle_caliente", .bpm_from = 116, .bpm_to = 121, .minor = true,
        .harmony = {
            {"intro",   {"Am Am E7 E7", "Am Dm E7 Am"}},
            {"verse",   {"Am Am Dm E7 Am Am Dm,E7 Am", "Am G F E7 Am G F E7", "Am Dm E7 Am Am Dm E7 Am", "Dm Dm Am Am F E7 Am E7"}},
            {"chorus",  {"Dm G C F Bm7b5 E7 Am Am", "F E7 Am Am Dm Am E7 Am", "Dm Am E7 Am Dm Am F,E7 Am", "Am G F E7 Dm Am E7 Am"}},
            {"montuno", {"Am Dm E7 Dm", "Am,Dm E7 Am,Dm E7"}},
        },
        .form = {
            {"intro",   4, "drums comp",                        0.4f},
            {"verse",   8, "drums bass comp lead",              0.5f},
            {"chorus",  8, "drums bass comp lead second pad",   0.9f},
            {"montuno", 8, "drums bass comp arp",               0.7f},
            {"verse",   8, "drums bass comp lead",              0.6f},
            {"chorus",  8, "drums bass comp lead second pad",   1.0f},
        },
        .beats = {
            {0.0f, {{'k', "X...x...X...x..."}, {'r', "x..x..x...x.x..."}, {'l', "....X..........."}, {'g', "............x.x."}, {'m', "xoxoxoxoxoxoxoxo"}}},
            {0.6f, {{'k', "X...x...X...x..."}, {'c', "....X.......X..."}, {'r', "x..x..x...x.x..."}, {'b', "x...x.x.x...x.x."}, {'l', "....X......o...."},
                    {'g', "............x.x."}, {'G', "......x........o"}, {'m', "xoxoxoxoxoxoxoxo"}, {'o', "..x...x...x...x."}}},
        },
        .fills = {"t.tt.tt.", "tttt.t.s", "g.gGl.t.", "t..t..ts"},
        .bass = {"------5-----n---", "------5-8---n---", "---1--5-----n---"},          // the fourth beat already belongs to the next chord
        .arp = {"4.2.5..4.2.5.4..", "..5.4.2...5.4.2."},
        .comp = {"b-m.b.mb.m.b.mb.", "b.mb.mb..mb.m.b.", "b-m-.bm.b-m.b.m."},
        .cells = {"x--x--x---x-x---", "..x-x-x--x--x---", "x-x--x--x---x-x-", "x--x--x-....x-x-", "..x--x--x-x-x---"},
        .ends = {"x--x--x-----....", "x-x---------....", "x--x--------...."},
        .tune_low = 64, .tune_high = 83,
        .band = {
            {"bass",  {'s',  5, 0.7f,   420, 2.2f, 0.12f, 1.0f, {0.003f, 0.25f, 0.60f, 0.05f},  0, 0,      -7, 0.0f, 0.0f, 0.00f, 0.25f, 30}},
            {"pad",   {'s', 14, 0.0f,  1900, 0.7f, 0.60f, 0.7f, {0.120f, 0.80f, 0.80f, 0.35f},  6, 0,     -15, 0.8f, 0.0f, 0.35f, 0.20f, 260}},
            {"arp",   {'s',  9, 0.0f,  2600, 1.4f, 0.10f, 0.9f, {0.010f, 0.15f, 0.60f, 0.08f},  5, 0,      -8, 0.4f, 0.1f, 0.25f, 0.00f, 250}},
            {"comp",  {'f', 1.0f, 1.7f,   0, 0.0f, 0.10f, 1.0f, {0.002f, 0.70f, 0.08f, 0.10f},  0, 0,      -8, 0.2f, 0.0f, 0.18f, 0.00f, 200}},
            {"lead",  {'s',  7, 0.0f,  2100, 1.5f, 0.18f, 1.0f, {0.018f, 0.25f, 0.80f, 0.10f}, 10, 0.020f, -5, 0.3f, 0.15f, 0.25f, 0.00f, 220}},
            {"second",{'s',  9, 0.0f,  1900, 1.5f, 0.18f, 1.0f, {0.020f, 0.25f, 0.80f, 0.10f},  8, 0.020f,-10, 0.3f, 0.10f, 0.25f, 0.00f, 240}},
        },
        .kick_hz = 56, .snare_hz = 210, .gate_s = 0.13f, .hall_s = 1.5f,
    };
}

/*
 * Builds one complete Style for a major-key station at 118 to 124 beats a minute and returns it by
 * value. The harmony rows give the chords for a section name, the form puts those sections in
 * order with the parts that play in them, and the pattern strings and band rows say how the parts
 * move and sound. The tune code draws on the cells, the ends and the two tune limits. Nothing is
 * kept between calls.
 */
#include "studio/sound/song.h"

// White trousers on the quay: four kicks to the bar, a bass in octaves, strings that run up the stairs.
synth::Style synth::marina_disco() {
    // The named fields must stay in the order in which Style declares them. Band rows have no
    // names, so one value too many or too few shifts those after it. A letter of a cell is a
    // quarter beat: "x---x-x-..x-x---" starts notes at beats 0, 1, 1.5, 2.5 and 3, lasting 1, 0.5,
    // 0.5, 0.5 and 1. Limits 65 and 84 span 19 keys, so write_tune() searches 65 to 80 and the
    // hook of write_refrain() 68 to 80.
    return {
        .name = "marina_disco", .bpm_from = 118, .bpm_to = 124, .minor = false,
        .harmony = {
            {"intro",  {"Fmaj7 Em7 Dm7 G7sus4", "Am7 Dm7 G7 Cmaj7"}},
            {"verse",  {"Am7 D7 Gsus4 G Am7 Dm7 G7 Cmaj7", "Cmaj7 Am7 Dm7 G7 Cmaj7 Am7 Dm7 G7", "Fmaj7 Em7 Am7 Am7 Dm7 G7 Cmaj7 C7", "Dm7 G7 Em7 Am7 Dm7 G7 Cmaj7 G7"}},
            {"chorus", {"Fmaj7 G Em7 Am7 Dm7 G7 C C7", "F G Am7 C F G C C", "Am7 Dm7 G7 Cmaj7 Fmaj7 Dm7 G7 C", "Cmaj7 Em7 Fmaj7 G7 Am7 Dm7 G7 C"}},
            {"break",  {"Fmaj7 Fmaj7 Em7 Em7 Dm7 Dm7 G7sus4 G7", "Am7 Am7 Dm7 Dm7 Fmaj7 Fmaj7 G7sus4 G7"}},
        },
        .form = {
            {"intro",  4, "drums bass comp",                      0.4f},
            {"verse",  8, "drums bass comp lead",                 0.5f},
            {"chorus", 8, "drums bass comp lead pad second",      0.9f},
            {"break",  8, "drums comp arp",                       0.3f},
            {"verse",  8, "drums bass comp lead",                 0.6f},
            {"chorus", 8, "drums bass comp lead pad second arp",  1.0f},
        },
        .beats = {
            {0.0f, {{'k', "X...X...X...X..."}, {'h', "xox.xox.xox.xox."}, {'o', "..x...x...x...x."}}},
            {0.5f, {{'k', "X...X...X...X..."}, {'c', "....X.......X..."}, {'h', "xo..xo..xo..xo.."}, {'o', "..x...x...x...x."}, {'g', "...x..x....x..x."}}},
            {0.8f, {{'k', "X...X...X...X..."}, {'s', "....X.......X..."}, {'c', "....x.......x..."}, {'o', "..X...X...X...X."}, {'m', "xoxoxoxoxoxoxoxo"},
                    {'g', "...x..x....x..x."}}},
        },
        .fills = {"s.ss.sss", "ssss1122", "c.c.cccc"},
        .bass = {"1.8.1.8.1.8.1.8.", "1.8.1.8.5.8.1.8.", "1..81.8.1..81.8."},
        .arp = {"4567654567654567", "0123456776543210", "..4567....7654.."},
        .comp = {"..x.x..x..x.x..x", "x..x..x...x.x...", "..xx..x...xx..x."},
        .cells = {"x---x-x-..x-x---", "..x-x-x-x-------", "x--x--x-x---x-x-", "x-x-x---x-------", "x-----x-x--x--x-"},
        .ends = {"x-----------....", "x--x--------....", "x-x-x-------...."},
        .tune_low = 65, .tune_high = 84,
        .band = {
            //        kind spread sub   cutoff sweep  s     q     attack  decay  sus   release vibr slide  level chor  echo  hall  duck  bottom
            {"bass",  {'s',  4, 0.6f,   520, 2.0f, 0.08f, 1.2f, {0.002f, 0.18f, 0.50f, 0.04f},  0, 0,      -6, 0.0f, 0.0f, 0.00f, 0.20f, 32}},
            {"pad",   {'s', 20, 0.0f,  3200, 0.3f, 0.80f, 0.7f, {0.110f, 1.00f, 0.85f, 0.35f},  9, 0,     -11, 0.9f, 0.0f, 0.45f, 0.25f, 320}},
            {"arp",   {'s', 18, 0.0f,  3400, 0.5f, 0.20f, 0.7f, {0.012f, 0.20f, 0.60f, 0.12f},  5, 0,     -14, 0.8f, 0.15f, 0.45f, 0.20f, 400}},
            {"comp",  {'p',  4, 0.0f,  3000, 1.4f, 0.05f, 1.4f, {0.001f, 0.10f, 0.10f, 0.04f},  0, 0,     -10, 0.5f, 0.1f, 0.15f, 0.00f, 350}},
            {"lead",  {'s', 12, 0.0f,  2600, 1.0f, 0.25f, 0.8f, {0.020f, 0.35f, 0.80f, 0.15f}, 12, 0.025f, -5, 0.5f, 0.20f, 0.35f, 0.00f, 240}},
            {"second",{'s', 12, 0.0f,  2400, 1.0f, 0.25f, 0.8f, {0.025f, 0.35f, 0.80f, 0.15f}, 10, 0.025f,-10, 0.6f, 0.15f, 0.35f, 0.00f, 260}},
        },
        .kick_hz = 54, .snare_hz = 200, .gate_s = 0.12f, .hall_s = 2.2f,
    };
}

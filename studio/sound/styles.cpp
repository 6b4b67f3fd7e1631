/*
 * Holds a table of three complete styles and hands out a reference to it. The table is built on
 * the first call and shared, read-only, by later ones. A style works in layers: the form names the
 * sections in order, the harmony gives each name its chords, the pattern strings give the parts
 * their rhythm, and the band gives them their sound. The tune code takes its rhythm from cells and
 * ends, its range from the two tune limits and its keys from the chords, so an entry has to agree
 * with itself.
 */
#include "studio/sound/song.h"

// The music of the radio, one style a station. A new station is a new entry here, not new code.
// Harmony is written in C major or A minor and moved to the song's key. A bar has sixteen letters.
namespace synth {

// An entry must suit the code that reads it. read_rhythm() starts a slot of a quarter beat at 'x',
// adds a quarter for each '-' after it and takes other letters as silence. The hook's two bars
// together need at least three slots, since its leap is drawn from the slot count less two, at
// most four. write_refrain() goes in four phrases of two bars: hook, hook, answer, close for an
// even song; hook, answer, hook, close for an odd one. A section under eight bars ends before the
// close.
const std::vector<Style>& styles() {
    // A static inside a function is set up once, on first use, and other threads wait until it is
    // ready. Section names are free as long as form and harmony share them: "montuno" stands in
    // both, with four bars of chords for eight bars of form, and "Am,Dm E7 Am,Dm E7" is four bars
    // because a comma shares one. The cells of that entry lean across the beat: "x--x--x---x-x---"
    // starts notes at beats 0, 0.75, 1.5, 2.5 and 3, and only the first is strong.
    static const std::vector<Style> ALL = {
        {
            // Straight eighths under wide chords: made for the coast road at night.
            .name = "night_drive", .bpm_from = 106, .bpm_to = 112, .minor = true,
            .harmony = {
                {"intro",  {"Am9 Am9 Fmaj7 G", "Am Fmaj7 Am G"}},
                {"verse",  {"Am Am F G Am Am F Em", "Am7 Em7 F F Am7 Em7 Dm G", "Am G F F Am G Dm Em"}},
                {"chorus", {"F G Am Em F G C E7", "F G Em Am F G Am Am", "Dm F C G Dm F E7 Am"}},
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
        },
        {
            // Slow dance on the pier: glassy electric piano, big soft snare, a tune that takes its time.
            .name = "pier_lights", .bpm_from = 74, .bpm_to = 78, .minor = false,
            .harmony = {
                {"intro",  {"Cmaj9 Fmaj9", "Am9 Fmaj9"}},
                {"verse",  {"Cmaj7 Em7 Fmaj7 G7sus4 Am7 Em7 Dm7 G7sus4", "Cadd9 G/B Am7 Em7 Fmaj7 Em7 Dm7 G7", "Cmaj7 Am7 Fmaj7 G Cmaj7 Am7 Dm7 G7sus4"}},
                {"chorus", {"F G Em7 Am7 Dm7 G7 C C7", "Fmaj7 G/B C Am7 Fmaj7 Dm7,G7 C Cadd9", "C G/B Am7 F C G7sus4 F,G C"}},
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
        },
        {
            // Block party: clave, cowbell and congas over a machine's kick, piano in broken octaves, brass on the offbeat.
            .name = "calle_caliente", .bpm_from = 116, .bpm_to = 121, .minor = true,
            .harmony = {
                {"intro",   {"Am Am E7 E7", "Am Dm E7 Am"}},
                {"verse",   {"Am Am Dm E7 Am Am Dm,E7 Am", "Am G F E7 Am G F E7", "Am Dm E7 Am Am Dm E7 Am"}},
                {"chorus",  {"Dm G C F Bm7b5 E7 Am Am", "F E7 Am Am Dm Am E7 Am", "Dm Am E7 Am Dm Am F,E7 Am"}},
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
        },
    };
    // The caller gets the table itself, which lives until the program ends, so references into it
    // stay good; whoever wants to alter a style must copy it first. New entries at the end leave
    // the places of the earlier ones alone. The table calls no station function, so an edit in
    // night_drive() does not reach the entry of that name. Several cells keep verse and refrain
    // apart: for song 0 write_tune() asks nth() for 2, 3 and 1, write_refrain() for 0 and 1. With
    // five cells, song 5 asks for 5 and 7 in the refrain.
    return ALL;
}

}  // namespace synth

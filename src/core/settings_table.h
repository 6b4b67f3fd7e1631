#pragma once
#include <string_view>

// Every setting with its range and its values by preset. A value out of its range is clamped when read.

enum Profile { DESKTOP, WEB, ANDROID };    // where the game runs, or which place it imitates

// What a preset sets: four values, Low to Ultra, for each profile.
struct PresetRow {
    std::string_view key;
    int least, most;
    int values[3][4];
};

inline constexpr PresetRow PRESET_ROWS[] = {
    // key            range      desktop                 browser                 Android
    {"render_scale",  50, 100, {{100, 100, 100, 100}, {100, 100, 100, 100}, { 60,  75,  90, 100}}},    // % of the 3D picture
    {"aa",             0,   5, {{  0,   1,   2,   3}, {  0,   0,   2,   3}, {  0,   0,   2,   2}}},    // index of AA
    {"shadows",        0,   3, {{  1,   2,   3,   3}, {  0,   1,   2,   2}, {  0,   1,   1,   2}}},    // index of SHADOWS
    {"shadow_dist",   30, 400, {{ 50,  80, 110, 160}, { 40,  60,  80, 110}, { 30,  40,  60,  80}}},    // m
    {"ssao",           0,   1, {{  0,   0,   1,   1}, {  0,   0,   0,   0}, {  0,   0,   0,   0}}},    // corner shade
    {"ssr",            0,   1, {{  0,   0,   1,   1}, {  0,   0,   0,   0}, {  0,   0,   0,   0}}},    // mirrors of wet streets
    {"vol_fog",        0,   1, {{  0,   0,   0,   1}, {  0,   0,   0,   0}, {  0,   0,   0,   0}}},    // thick air
    {"gi",             0,   1, {{  0,   0,   0,   1}, {  0,   0,   0,   0}, {  0,   0,   0,   0}}},    // light off the ground
    {"glow",           0,   1, {{  0,   1,   1,   1}, {  0,   1,   1,   1}, {  0,   0,   1,   1}}},
    {"fog",            0,   1, {{  1,   1,   1,   1}, {  1,   1,   1,   1}, {  1,   1,   1,   1}}},
    {"tex",            0,   2, {{  0,   1,   2,   2}, {  0,   1,   1,   2}, {  0,   0,   1,   2}}},    // index of LMH
    {"aniso",          0,   4, {{  0,   1,   2,   4}, {  0,   1,   1,   2}, {  0,   0,   1,   2}}},    // index of ANISO
    {"draw",          30, 150, {{ 60,  80, 100, 130}, { 50,  65,  80, 100}, { 40,  55,  70,  90}}},    // % of every distance
    {"veg",           25, 100, {{ 50,  75, 100, 100}, { 40,  60,  80, 100}, { 30,  45,  65,  85}}},    // % of the palms' range
    {"npc",           20, 100, {{ 50,  75, 100, 100}, { 40,  60,  80, 100}, { 40,  60,  80, 100}}},    // % of the people
    {"traffic",       20, 100, {{ 50,  75, 100, 100}, { 40,  60,  80, 100}, { 40,  60,  80, 100}}},    // % of 26 cars
    {"debris",         0,   2, {{  0,   1,   2,   2}, {  0,   0,   1,   2}, {  0,   0,   1,   1}}},    // index of LMH
    {"particles",      0,   2, {{  0,   1,   2,   2}, {  0,   1,   1,   2}, {  0,   0,   1,   2}}},    // index of LMH
};

inline constexpr int DEFAULT_PRESET[] = {2, 1, 1};    // High, Medium, Medium; Low in a phone's browser
inline constexpr int CUSTOM = 4;

struct SettingRow {
    std::string_view key;
    float least, most, value;
};

inline constexpr SettingRow OTHER_ROWS[] = {
    {"preset",      0,    4, CUSTOM},    // worked out, see above
    {"auto",        0,    1,    1},      // lowers the preset when the picture stutters
    {"hd",          0,    1,    0},
    {"window",      0,    2,    0},      // index of WINDOW
    {"vsync",       0,    1,    1},
    {"fps_limit",   0,    3,    3},      // index of FPS
    {"web_lines", 480, 1080,  900},
    {"dyn_res",     0,    1,    0},      // on in browsers and on Android
    {"fov",        50,   90,   60},      // degrees
    {"brightness", 60,  150,  100},      // %
    {"gamma",      60,  160,  100},      // %
    {"art_style",   0,    1,    0},
    {"filter",      0,    6,    0},
    {"ascii_cell",  5,   16,    8},      // pixels
    {"post",        0,    1,    1},
    {"show_fps",    0,    1,    0},
    {"character",   0,    6,    0},
    {"char_picked", 0,    1,    0},
    {"cam_zoom",  0.2f, 3.4f, 0.7f},
    {"cam_zoom_v",  0,    9,    0},
    {"touch_size", 70,  150,  110},      // %
    {"touch_sens", 40,  250,  100},      // %
    {"touch_assist", 0,   1,    1},
    {"haptics",     0,    1,    1},
    {"menu_fx",     0,    1,    1},
    {"motion_blur", 0,    1,    0},
};

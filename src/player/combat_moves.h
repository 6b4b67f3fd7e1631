#pragma once
#include <iterator>
#include <string_view>
#include <utility>

// Every blow of fist and foot, and every dodge. Times are those of the clip, in seconds; `rate` is how fast it plays.
struct CombatMove {
    int step;                          // in its chain; rows of the same step take turns at random
    std::string_view clip, alt;        // alt: for bodies without the clip
    float start, hit, cancel, end;     // from `cancel` on the next blow may follow
    float rate, dmg, push, up;         // hit points; m/s away from him; m/s into the air
    std::string_view kind;             // light, heavy, launch, juggle, sweep, finisher, slam
    float reach;                       // m: who is nearer is hit
    float touch = 1.05f;               // m between the two when fist or foot has arrived: his way to the target ends there
    bool noroot = false;               // the clip's own way over the ground doesn't carry him

    float until(float clip_time) const { return (clip_time - start) / rate; }          // s after the click
};

inline constexpr CombatMove LIGHT[] = {
    // clip                 alt            start   hit    cancel  end    rate   dmg push   up  kind        reach
    {0, "mx_jab",            "x_l1_jab",    0.12f, 0.42f, 0.52f, 0.62f, 1.25f,  9,  2.0f, 0,    "light",    1.45f, 1.08f},
    {1, "mx_punch",          "x_l2_cross",  0.16f, 0.38f, 0.50f, 0.62f, 1.20f, 12,  2.6f, 0,    "light",    1.55f},
    {1, "mx_body_jab_cross", "",            0.22f, 0.63f, 0.76f, 0.98f, 1.30f, 12,  2.6f, 0,    "light",    1.50f},
    {2, "mx_hook",           "x_l3_hook",   0.10f, 0.48f, 0.66f, 1.00f, 1.15f, 14,  3.2f, 0,    "heavy",    1.50f},
    {2, "mx_punch_combo",    "",            0.45f, 0.83f, 0.98f, 1.25f, 1.25f, 15,  3.2f, 0,    "heavy",    1.55f},
    {2, "mx_headbutt",       "",            0.50f, 0.90f, 1.05f, 1.40f, 1.20f, 16,  3.0f, 0,    "heavy",    1.05f, 1.12f},
    {3, "mx_roundhouse",     "x_kick_spin", 0.30f, 0.87f, 1.05f, 1.70f, 1.30f, 30, 10.0f, 3.5f, "finisher", 1.65f},
    {3, "mx_hurricane_kick", "",            0.30f, 0.93f, 1.15f, 1.60f, 1.30f, 30, 10.0f, 3.5f, "finisher", 1.75f},
    {3, "mx_quad_punch",     "",            0.50f, 1.17f, 1.32f, 1.65f, 1.35f, 28,  9.0f, 2.0f, "finisher", 1.55f},
};

inline constexpr CombatMove HEAVY[] = {
    {0, "mx_elbow",       "x_heavy_haymaker", 0.25f, 0.57f, 0.72f, 1.10f, 1.25f, 18,  2.8f, 0,    "heavy",    1.30f, 1.13f},
    {1, "mx_uppercut",    "x_uppercut",       0.60f, 0.97f, 1.08f, 1.33f, 1.20f, 12,  0.6f, 6.4f, "launch",   1.25f},
    {2, "mx_side_kick",   "x_push_kick",      0.25f, 0.73f, 0.90f, 1.50f, 1.30f, 16,  7.5f, 1.5f, "finisher", 1.60f, 1.12f},
    {3, "x_flip_kick_mx", "",                 0.35f, 1.03f, 1.35f, 1.95f, 1.30f, 32, 11.0f, 5.0f, "finisher", 1.70f, 0.90f},
};

inline constexpr CombatMove AIR[] = {{0, "x_atk_flying_kick_mx", "", 0.05f, 0.47f, 0.60f, 1.20f, 1.3f, 10, 1.0f, 4.6f, "juggle", 1.5f, 1.05f}};
inline constexpr CombatMove LUNGE[] = {
    {0, "x_atk_flying_kick_mx", "", 0.00f, 0.47f, 0.65f, 1.25f, 1.20f, 14, 4.5f, 1, "heavy", 1.5f, 1.05f},
    {0, "mx_flying_knee",       "", 0.20f, 0.90f, 1.25f, 1.90f, 1.25f, 16, 4.5f, 1, "heavy", 1.5f, 0.68f, true},
};
inline constexpr CombatMove SLAM[] = {{0, "x_mutant_jump_attack_mx", "", 0.35f, 1.62f, 1.95f, 2.6f, 1.4f, 24, 6.5f, 3.0f, "slam", 2.4f}};
inline constexpr CombatMove SWEEP[] = {{0, "x_sweep", "", 0.2f, 0.9f, 1.1f, 1.6f, 1.4f, 10, 2.5f, 1.5f, "sweep", 1.6f, 0.84f}};

// How the game plays a clip. The studio lets each blow arrive when it counts.
constexpr const CombatMove* blow_of(std::string_view clip) {             // null: it plays another
    for (const auto& [from, to] : {std::pair{std::begin(LIGHT), std::end(LIGHT)}, {std::begin(HEAVY), std::end(HEAVY)}, {std::begin(LUNGE), std::end(LUNGE)}, {std::begin(SWEEP), std::end(SWEEP)}})
        for (const CombatMove* move = from; move != to; ++move)
            if (move->clip == clip) return move;
    return nullptr;
}

struct Dodge {
    std::string_view name, clip;
    float start, end, rate;
    float inv;                         // s in which nothing hurts him
    bool flips = false;                // through the air: time slows down for longer

    float lasts() const { return (end - start) / rate; }
};
inline constexpr Dodge DODGES[] = {
    {"left",      "x_dodge_left",        0.00f, 1.00f, 1.25f, 0.45f},
    {"right",     "x_dodge_right",       0.00f, 1.00f, 1.25f, 0.45f},
    {"back",      "x_dodge_back",        0.00f, 1.90f, 1.35f, 0.90f},
    {"landroll",  "mx_land_roll",        0.25f, 1.60f, 1.25f, 0.60f},
    {"roll",      "x_sprint_roll",       0.00f, 1.45f, 1.20f, 0.75f},
    {"aerial",    "x_aerial_evade",      0.95f, 2.95f, 1.45f, 1.00f, true},
    {"backflip",  "x_pk_back_flip_mx",   0.75f, 2.45f, 1.35f, 1.00f, true},
    {"dive",      "x_pk_dive_roll_mx",   0.80f, 3.35f, 1.60f, 1.10f, true},
    {"frontflip", "x_pk_front_flip_mx",  0.00f, 1.68f, 1.10f, 0.90f, true},
};

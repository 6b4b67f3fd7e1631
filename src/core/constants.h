#pragma once
#include "platform/math.h"

#include <cstdint>

// What the whole game agrees on.
struct C {
    static constexpr float SEA_Y = -0.35f;                      // m: the sea's surface

    // What a body is, and what stops it (platform/body.h).
    static constexpr uint32_t L_WORLD = 1, L_CAR = 2, L_CHAR = 4, L_DEBRIS = 8, L_PANE = 16, L_PROP = 64, L_CAMERA = 128,
                              L_RAGDOLL = 256, L_PAVING = 512;          // what rises to the kerbs: it carries, and is in nobody's way
    static constexpr uint32_t GROUND = L_WORLD | L_PAVING;                 // what carries things, seen from above
    static constexpr uint32_t SHOT = GROUND | L_CAR | L_PANE | L_PROP;     // what shots and aim rays meet
    static constexpr uint32_t SOLID = GROUND | L_CAR | L_CHAR | L_PROP;    // what stops a man, and carries him

    static constexpr const char* LAYOUT = "data/qk/layout.json";

    // A heading h looks along fwd(h); the left hand is at -right(h).
    static Vec3 fwd(float h) { return {std::sin(h), 0, std::cos(h)}; }
    static Vec3 right(float h) { return {-std::cos(h), 0, std::sin(h)}; }

    static constexpr Color PASTEL[10] = {{0.98f, 0.78f, 0.74f}, {0.75f, 0.93f, 0.88f}, {1.00f, 0.91f, 0.66f}, {0.89f, 0.83f, 0.96f},
                                         {0.97f, 0.84f, 0.78f}, {0.72f, 0.86f, 0.95f}, {0.98f, 0.72f, 0.80f}, {0.84f, 0.94f, 0.76f},
                                         {1.00f, 0.97f, 0.91f}, {0.98f, 0.77f, 0.58f}};
    static constexpr Color NEON[5] = {{2.4f, 0.35f, 1.4f}, {0.25f, 2.1f, 2.5f}, {2.5f, 1.5f, 0.3f}, {1.3f, 0.4f, 2.6f}, {0.3f, 2.4f, 1.1f}};
};

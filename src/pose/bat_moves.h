#pragma once
#include "platform/math.h"

#include <string_view>
#include <utility>

// The four swings of bat and blade: how long they last, when they strike, and where hand and bat are on the way. All places
// are those of the body's frame: x to its right, y up, z forward; m.
struct BatMoves {
    struct Key { float phase; Vec3 hand, axis; };            // 0 to 1 along the swing; where the bat points
    struct Move {
        std::string_view name;
        float dur, hit;                                      // s; share of it at which it strikes
        Key keys[7];
    };
    static constexpr Vec3 READY[2] = {{0.14f, 1.2f, 0.18f}, {0.25f, 0.9f, -0.35f}};       // hand and axis between swings
    static constexpr Move MOVES[] = {
        {"fore", 0.56f, 0.50f, {{0.00f, {0.14f, 1.20f, 0.18f},   {0.25f, 0.90f, -0.35f}},
                                {0.30f, {0.34f, 1.38f, -0.04f},  {0.35f, 0.50f, -0.80f}},
                                {0.42f, {0.28f, 1.20f, 0.22f},   {0.75f, 0.05f, 0.65f}},
                                {0.50f, {0.04f, 1.12f, 0.48f},   {-0.10f, 0.00f, 1.00f}},
                                {0.68f, {-0.36f, 1.22f, 0.26f},  {-0.92f, 0.25f, -0.25f}},
                                {0.82f, {-0.30f, 1.45f, -0.02f}, {-0.45f, 0.65f, -0.60f}},
                                {1.00f, {0.14f, 1.20f, 0.18f},   {0.25f, 0.90f, -0.35f}}}},
        {"back", 0.56f, 0.50f, {{0.00f, {-0.20f, 1.30f, 0.10f},  {-0.40f, 0.70f, -0.50f}},
                                {0.30f, {-0.34f, 1.40f, -0.06f}, {-0.40f, 0.50f, -0.78f}},
                                {0.42f, {-0.26f, 1.20f, 0.24f},  {-0.75f, 0.05f, 0.65f}},
                                {0.50f, {-0.02f, 1.12f, 0.48f},  {0.10f, 0.00f, 1.00f}},
                                {0.68f, {0.36f, 1.25f, 0.24f},   {0.92f, 0.25f, -0.25f}},
                                {0.84f, {0.30f, 1.35f, 0.05f},   {0.40f, 0.80f, -0.45f}},
                                {1.00f, {0.14f, 1.20f, 0.18f},   {0.25f, 0.90f, -0.35f}}}},
        {"low", 0.60f, 0.52f, {{0.00f, {0.14f, 1.20f, 0.18f},    {0.25f, 0.90f, -0.35f}},
                               {0.32f, {0.36f, 0.86f, -0.08f},   {0.35f, -0.45f, -0.80f}},
                               {0.44f, {0.26f, 0.92f, 0.25f},    {0.60f, -0.40f, 0.70f}},
                               {0.52f, {0.02f, 1.02f, 0.46f},    {-0.10f, -0.12f, 1.00f}},
                               {0.70f, {-0.24f, 1.55f, 0.20f},   {-0.55f, 0.80f, -0.10f}},
                               {0.84f, {-0.20f, 1.55f, 0.00f},   {-0.35f, 0.80f, -0.50f}},
                               {1.00f, {0.14f, 1.20f, 0.18f},    {0.25f, 0.90f, -0.35f}}}},
        {"heavy", 0.90f, 0.58f, {{0.00f, {0.14f, 1.20f, 0.18f},  {0.25f, 0.90f, -0.35f}},
                                 {0.36f, {0.08f, 1.78f, -0.12f}, {0.05f, 0.25f, -0.97f}},
                                 {0.46f, {0.06f, 1.85f, 0.05f},  {0.00f, 0.98f, 0.20f}},
                                 {0.58f, {0.02f, 1.12f, 0.50f},  {0.00f, -0.30f, 0.95f}},
                                 {0.72f, {0.00f, 0.78f, 0.42f},  {0.00f, -0.92f, 0.35f}},
                                 {0.86f, {0.05f, 0.95f, 0.30f},  {0.10f, -0.50f, 0.85f}},
                                 {1.00f, {0.14f, 1.20f, 0.18f},  {0.25f, 0.90f, -0.35f}}}},
    };

    static const Move& move(std::string_view name);                              // unknown: the first one
    static std::pair<Vec3, Vec3> sample(std::string_view name, float phase);     // hand, and where the bat points
    static std::pair<Vec3, Vec3> machete(std::string_view name, float phase);    // one hand has one swing of its own
};

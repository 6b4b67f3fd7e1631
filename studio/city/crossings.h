#pragma once
#include "studio/city/plan.h"

// Where streets meet: how far the junction reaches into each of them, zebras, stop lines, signals.
struct Crossing {
    int street, node;
    Vec2 middle, way;          // way: along the street, away from the junction
    float width;               // of the carriageway
    bool signal;
};

constexpr float ZEBRA_DEPTH = 4.0f;                  // m along the street
constexpr float ZEBRA_BACK = 3.0f;                   // m between the junction and the zebra: there people walk on
constexpr float STOP_BACK = 1.2f;                    // m between the zebra and the stop line

Outline leaving(const Street& street, int node);     // its line, beginning at that node
float junction_reach(int street, int node);          // m from the node until the carriageway is the street's own
const std::vector<Crossing>& crossings();

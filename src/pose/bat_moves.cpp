#include "pose/bat_moves.h"

#include <algorithm>

const BatMoves::Move& BatMoves::move(std::string_view name) {
    const auto found = std::find_if(std::begin(MOVES), std::end(MOVES), [&](const Move& one) { return one.name == name; });
    return found == std::end(MOVES) ? MOVES[0] : *found;
}

std::pair<Vec3, Vec3> BatMoves::sample(std::string_view name, float phase) {
    const Move& swing = move(name);
    phase = std::clamp(phase, 0.0f, 1.0f);
    const Key* a = swing.keys;
    while (a + 2 < std::end(swing.keys) && phase > a[1].phase) ++a;
    const Key& b = a[1];
    float k = std::clamp((phase - a->phase) / std::max(b.phase - a->phase, 0.001f), 0.0f, 1.0f);
    // Towards the blow it only gets faster: a bat doesn't slow down before it hits.
    const bool strikes = b.phase >= swing.hit - 0.2f && b.phase <= swing.hit + 0.001f;
    k *= k * (strikes ? 1.6f - 0.6f * k : 3 - 2 * k);
    const Vec3 from = unit(a->axis);
    return {lerp(a->hand, b.hand, k), slerp({}, shortest_turn(from, unit(b.axis)), k) * from};
}

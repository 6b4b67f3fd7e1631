/*
 * Turns a swing's name and its phase into a hand position and a pointing direction in the body's
 * frame. Both samplers find the pair of keys around the phase, ease between them, move the hand in
 * a straight line and turn the direction along an arc. The bat reads its keys from the table,
 * while the blade has one path of its own and borrows just the moment of the blow from there.
 * Nothing is kept between calls.
 */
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
    // Halfway to a striking key k is 0.325 instead of 0.5, and it arrives still moving; the other
    // curve comes to rest at each key.
    k *= k * (strikes ? 1.6f - 0.6f * k : 3 - 2 * k);
    const Vec3 from = unit(a->axis);
    return {lerp(a->hand, b.hand, k), slerp({}, shortest_turn(from, unit(b.axis)), k) * from};
}

std::pair<Vec3, Vec3> BatMoves::machete(std::string_view name, float phase) {
    const Key keys[] = {{0, {0.23f, 1.23f, 0.24f}, {0.25f, 0.8f, 0.48f}},
                        {0.28f, {0.3f, 1.48f, 0.02f}, {0.45f, 0.72f, -0.5f}},
                        {move(name).hit, {0.02f, 1.23f, 0.43f}, {-0.3f, -0.2f, 0.93f}},
                        {0.78f, {-0.25f, 1.12f, 0.24f}, {-0.82f, -0.25f, 0.28f}},
                        {1, {0.23f, 1.23f, 0.24f}, {0.25f, 0.8f, 0.48f}}};
    const Key* a = keys;
    while (a + 2 < std::end(keys) && phase > a[1].phase) ++a;
    const float k = smoothstep(a->phase, a[1].phase, phase);
    const Vec3 from = unit(a->axis);
    Vec3 hand = lerp(a->hand, a[1].hand, k), points = slerp({}, shortest_turn(from, unit(a[1].axis)), k) * from;
    if (name == "back") {                        // from the other side, which it first has to reach
        // 1 at both ends and -1 from 0.28 to 0.78.
        const float side = 1 - 2 * smoothstep(0, 0.28f, phase) * (1 - smoothstep(0.78f, 1, phase));
        hand.x *= side, points.x *= side;
    }
    if (name == "heavy") hand.y += 0.2f * std::sin(PI * phase);
    return {hand, unit(points)};
}

/*
 * Builds two kinds of night-time houses by sending walls, signs and lights to a Mason. Both lay
 * out a ground plan first, close the walls around a door in the middle of the front, and then hang
 * neon and names on it. The far version keeps the outline but uses fewer points or hides more
 * faces, and leaves out lights and the notes about walls and doors. Variety comes from the lot's
 * number and from m.luck().
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

// Where people go at night: a diner of chrome and glass bricks, and black boxes with a glowing door.

namespace {

constexpr Color BLACK{0.10f, 0.09f, 0.13f}, CHROME{0.88f, 0.90f, 0.93f};

}  // namespace

// Only the two front corners are round. The lot must have at least one shop, since the first one's
// name is used unchecked.
void diner(Mason& m, bool far) {
    const float top = m.lot.height - 0.9f, z = m.z(), corner = std::min(2.2f, m.x() * 0.3f);
    const Path outline = rounded(rectangle(m.lot.width, m.lot.depth), {corner, corner, 0, 0}, far ? 2 : 4);
    const float front = m.x() - corner;
    m.with(PLAIN, CHROME, 0, 220).moulding(outline, {{0, 0}, {0, 0.95f}}, true, 0.5f);
    m.with(PLAIN, CHROME, 0, 220).moulding(outline, {{0, 2.6f}, {0, top}}, true, 0.5f);
    m.with(PLAIN, m.neon_color * 0.7f).moulding(outline, {{0.02f, 0.45f}, {0.02f, 0.62f}}, true, 0.5f);
    // bend has to stay one more than the step count given to rounded() above, 3 for 2 and 5 for 4,
    // as the slices of the outline below depend on it.
    const int panes = bays(front - 0.8f, 1.7f), bend = far ? 3 : 5;      // points in a round corner
    m.flat_windows({-front, z - 0.05f}, {-0.8f, z - 0.05f}, 0.95f, 1.65f, 1, panes, SHOP_WINDOW, 0);
    m.flat_windows({0.8f, z - 0.05f}, {front, z - 0.05f}, 0.95f, 1.65f, 1, panes, SHOP_WINDOW, 20);
    m.with(SHOP_DOOR, m.trim_color).quad({-0.8f, 0.02f, z + 0.02f}, {0.8f, 0.02f, z + 0.02f}, {0.8f, 2.6f, z + 0.02f}, {-0.8f, 2.6f, z + 0.02f}, {10.001f, 9.001f}, {10.999f, 9.999f});
    // The outline starts with the points of the left corner, then those of the right, and ends
    // with the two sharp corners at the back.
    const Path left(outline.begin(), outline.begin() + bend), right(outline.begin() + bend, outline.begin() + 2 * bend);
    for (const Path& corner : {left, right}) m.with(GLASS_BLOCK, lerp(m.neon_color, {1, 1, 1}, 0.5f), 12).moulding(corner, {{-0.03f, 0.95f}, {-0.03f, 2.6f}}, false, 0.5f);
    m.with(STUCCO, m.trim_color).moulding({right.back(), outline[size_t(2 * bend)], outline[size_t(2 * bend + 1)], left.front()}, {{0, 0.95f}, {0, 2.6f}}, false);
    // Three walls lie between these four points: side, back, side. The back always gets the coffee
    // picture; k / 2 is 0 for the first side and 1 for the last, so a lot numbered 5 asks for
    // murals 5 and 6, wrapped at MURALS.
    for (size_t k = 0; k < 3; ++k) {                 // on all sides without windows: what there is to eat, and who else pays for a wall
        const Path sides{right.back(), outline[size_t(2 * bend)], outline[size_t(2 * bend + 1)], left.front()};
        m.mural(sides[k], sides[k + 1], 0.7f, top - 1.2f, k == 1 ? COFFEE : (m.lot.number + int(k) / 2) % MURALS);
    }
    m.trim().box({-m.x() + 0.4f, 2.6f, z}, {m.x() - 0.4f, 2.75f, z + 1.2f}, far ? "zy" : "z");
    if (!far) {
        m.notes.walls.push_back({"+z", z, {}, 3.3f, true});
        m.notes.doors.push_back({{0, z}, {0, 1}});
        for (const float x : {-0.5f, 0.0f, 0.5f}) m.light({x * m.lot.width * 0.7f, 2.2f, z + 1.3f}, {1, 0.88f, 0.70f}, 1.8f);
    }
    m.neon(outline, 0.02f, 2.95f, 0.09f, true, !far), m.neon(outline, 0.02f, top - 0.25f, 0.09f, true, false);
    m.flat_roof(outline, top, 0.25f, far);
    const std::string name = shops_in(m.lot)[0].name;
    const Color glow = lerp(m.neon_color, {1, 1, 1}, 0.25f);
    const float width = std::min(7.0f, m.lot.width * 0.55f), board = width / 2;
    // Cuts the luck into three equal parts: 0.2 gives the board, 0.5 the name on the roof, 0.9 the
    // fin.
    const int kind = int(m.luck(2) * 3);
    if (kind == 0) {                                 // a board in the middle of the roof
        // The panel is 0.1 larger than the sign all round, as signs are twice as wide as high: 7
        // wide gives a board 3.5 high on a panel of 7.2 by 3.7.
        m.with(PLAIN, BLACK).box({-board - 0.1f, top + 0.25f, z - 1}, {board + 0.1f, top + 0.45f + board, z - 0.8f}, "y");
        m.board({0, top + 0.35f + board / 2, z - 0.78f}, 0, width, NEON + 11);
    } else if (kind == 1) {                          // the name along the roof's edge, as long as the house
        m.name(name, {0, top + 0.55f}, 1.5f, front * 1.9f, glow, 0.13f, far, -0.3f);
        if (!far) m.with(METAL, {0.3f, 0.3f, 0.34f}).box({-front * 0.95f, top + 0.38f, z - 0.36f}, {front * 0.95f, top + 0.46f, z - 0.31f});
    } else {                                         // a fin at one end with a slim board at its top
        const float at = front * (m.luck(3) < 0.5f ? -0.8f : 0.8f), high = top + 3.4f;
        m.with(PLAIN, lerp(m.neon_color, {1, 1, 1}, 0.1f) * 0.8f).box({at - 0.7f, 2.6f, z - 0.6f}, {at + 0.7f, high, z + 0.45f}, "y");
        // One letter per call, stacked downwards 0.95 apart, from 2.5 above the roof line to 1.3
        // below it.
        for (int k = 0; k < 5; ++k) m.name(std::string(1, "DINER"[k]), {at, high - 0.9f - float(k) * 0.95f}, 0.7f, 0.8f, {1, 0.95f, 0.85f}, 0.12f, far, 0.47f);
    }
    // Skipped when the name already stands on the roof. On a low house the letters shrink: top at
    // 4.2 leaves 0.5.
    if (kind != 1) m.name(name, {0, 3.2f}, std::min(0.75f, top - 3.7f), front * 1.2f, glow, 0.09f, far, 0.06f);
}

void club(Mason& m, bool far) {
    const float top = m.lot.height - 0.8f, z = m.z();
    const Path outline = rectangle(m.lot.width, m.lot.depth);
    // The order counts: the trim is mixed from the wall colour that has just been darkened. Both
    // must be set before the first wall is built.
    m.wall_color = lerp(BLACK, m.wall_color, 0.5f), m.wall_layer = BRICK, m.trim_color = lerp(m.wall_color, m.neon_color, 0.3f);
    constexpr float ENTRY = 0.95f, HEAD = 2.45f;     // m: half the width and the height of the way in
    m.plain({-m.x(), z}, {-ENTRY, z}, 0, top), m.plain({ENTRY, z}, {m.x(), z}, 0, top), m.plain({-ENTRY, z}, {ENTRY, z}, HEAD, top);
    m.windows({-ENTRY, z}, {ENTRY, z}, 0, HEAD, 1, 1, {ENTRY * 2 - 0.04f, 0.02f, HEAD - 0.02f, HOTEL_DOOR, far ? 0.1f : 0.6f}, 160, 0.6f);
    // Starts at 1 because edge 0 is the front, built above in pieces around the opening. The
    // remainder leads the last wall back to the first corner.
    for (size_t k = 1; k < 4; ++k) m.long_wall(outline[k], outline[(k + 1) % 4], top, far);
    m.flat_roof(outline, top, 0.8f, far);

    // The door glows; tubes lead the eye to it.
    const float half = 1.7f;
    m.with(PLAIN, m.neon_color, 100);
    for (const float side : {-1.0f, 1.0f}) {
        // Sorting the two edges keeps a left of b on both sides, so both quads list their corners
        // in the same direction.
        const float a = std::min(side * ENTRY, side * half), b = std::max(side * ENTRY, side * half);
        m.quad({a, 0.02f, z + 0.03f}, {b, 0.02f, z + 0.03f}, {b, 2.9f, z + 0.03f}, {a, 2.9f, z + 0.03f});
    }
    m.quad({-ENTRY, HEAD, z + 0.03f}, {ENTRY, HEAD, z + 0.03f}, {ENTRY, 2.9f, z + 0.03f}, {-ENTRY, 2.9f, z + 0.03f});
    const std::vector<Color>& tubes = plan().district(m.lot.district).neon;
    // The district must have at least one neon colour, or the remainder would divide by zero.
    const Color second = tubes[size_t(m.lot.number + 1) % tubes.size()];
    for (int k = 0; k < 4; ++k) {
        // Four arches, one inside the other: 2.2, 2.95, 3.7 and 4.45 to each side, 3.3 to 6 high.
        // Under a low roof the outer ones are cut to 0.4 below the top.
        const float out = half + 0.5f + float(k) * 0.75f, high = std::min(3.3f + float(k) * 0.9f, top - 0.4f);
        m.with(PLAIN, k % 2 ? second : m.neon_color, 255);
        const char* const hidden = far ? FRONT_ALONE : "zy";
        for (const float side : {-1.0f, 1.0f}) m.box({side * out - 0.05f, 0.2f, z}, {side * out + 0.05f, high, z + 0.1f}, hidden);
        m.box({-out, high, z}, {out, high + 0.1f, z + 0.1f}, far ? hidden : "z");
    }
    const std::string name = shops_in(m.lot).empty() ? "DISCO" : shops_in(m.lot)[0].name;
    if (top > 6.4f) {
        const float y = std::min(top - 1.8f, 6.6f);
        m.name(name, {0, y}, 1.3f, m.lot.width * 0.82f, second, 0.12f, far, 0.16f);
    }
    if (far) return;
    for (const float side : {-1.0f, 1.0f})           // who plays tonight
        if (const float at = side * (m.x() - 0.9f); m.x() > 5.9f) {
            m.with(METAL, {0.7f, 0.6f, 0.4f}, 0, 210).box({at - 0.62f, 0.8f, z}, {at + 0.62f, 2.6f, z + 0.07f}, "z");
            // The right-hand poster takes the number after the left one, wrapping at BUS_ADS, so
            // the pair differs whenever there are two or more.
            m.board({at, 1.7f, z + 0.08f}, 0, 1.1f, BUS_AD + (int(m.luck(7) * float(BUS_ADS)) + (side > 0)) % BUS_ADS, 70, 1.65f);
        }
    m.notes.walls.push_back({"+z", z, {}, 3.8f, true});
    m.notes.doors.push_back({{0, z}, {0, 1}});
    m.light({0, 1.8f, z + 1.6f}, m.neon_color, 3.5f), m.light({-3.5f, 3, z + 1.4f}, second, 2), m.light({3.5f, 3, z + 1.4f}, second, 2);
    m.trim().box({-2.3f, 3.0f, z}, {2.3f, 3.15f, z + 1.5f}, "z");
}

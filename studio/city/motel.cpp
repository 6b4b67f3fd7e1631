/*
 * Builds a motel into the mason's model: a 4 m wide office at the left that reaches the front, and
 * beside it floors of rooms set back behind open walkways. The layout is worked out first, and
 * walls, decks, stair and signs take their places from it. The far version keeps the same masses
 * but has painted windows and no rails, posts or stair. The doors, lights and blocks noted here
 * come from the near version alone.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

// Two decks of doors, a stair outside, and an arrow that says where to turn in.

void motel(Mason& m, bool far) {
    constexpr float DECK = 1.5f;                     // m that the walkway stands out
    const Storeys s = m.storeys(0, 3.2f, 0.7f);
    // A 20 m lot leaves 16 m beside the office: 4 rooms, and `each` stretches them to fill that
    // length exactly.
    const int rooms = bays(m.lot.width - 4, 4);
    const float left = -m.x() + 4, wall = m.z() - DECK, each = (m.x() - left) / float(rooms);
    const bool shop = !shops_in(m.lot).empty();
    m.porch = DECK;

    // The office stands forward to the street, the rooms lie back behind their walkway.
    if (shop) m.shops(-m.x(), left, s.each, far);
    else m.plain({-m.x(), m.z()}, {left, m.z()}, 0, s.each, 0.9f);
    m.plain({-m.x(), m.z()}, {left, m.z()}, s.each, s.top());
    m.plain({left, m.z()}, {left, wall}, 0, s.top());
    for (int f = 0; f < s.count; ++f)
        for (int k = 0; k < rooms; ++k) {
            const float x0 = left + float(k) * each, low = float(f) * s.each;
            const Vec2 a{x0, wall}, b{x0 + each, wall};
            // The blank strip must hold the door, which ends 1.2 m in; with 4 m rooms it is 1.52 m
            // wide.
            const Vec2 middle{x0 + each * 0.38f, wall};
            m.plain(a, middle, low, low + s.each, 0.7f);
            m.with(WOOD, m.neon_color * 0.6f).box({x0 + 0.25f, low + 0.05f, wall}, {x0 + 1.2f, low + 2.1f, wall + 0.05f}, far ? FRONT_ALONE : "zy");
            if (far) {
                // Same number as the near window below. Numbers stay unique up to 20 rooms a
                // floor, as the next floor starts 40 higher.
                m.flat_windows(middle, b, low, s.each, 1, 1, TOWN_FAR, f * 40 + k * 2 + 1);
                continue;
            }
            m.windows(middle, b, low, s.each, 1, 1, {1.7f, 0.8f, 2.2f, HOTEL_WINDOW, 0.12f}, f * 40 + k * 2 + 1, 0.7f);
            m.with(PLAIN, WARM, 200).box({x0 + 0.65f, low + 2.3f, wall}, {x0 + 0.8f, low + 2.45f, wall + 0.12f}, "z");
            if (k % 2 == 0) m.light({x0 + 0.7f, low + 2.2f, wall + 0.6f}, WARM, 1.2f);
            // Noted at the walkway's front edge, not at the door leaf; upper rooms get no entry.
            if (f == 0) m.notes.doors.push_back({{x0 + 0.7f, m.z()}, {0, 1}});
        }
    for (int f = 1; f <= s.count; ++f) {             // walkway and roof edge
        const float y = float(f) * s.each;
        m.trim().box({left, y - 0.18f, wall}, {m.x(), y, m.z()}, "z");
        if (far || f == s.count) continue;
        // Set again for each deck, since the slab above was drawn in trim and the rails take
        // whatever was set last.
        m.with(METAL, m.trim_color);
        for (const float rail : {0.5f, 0.95f}) m.box({left, y + rail - 0.05f, m.z() - 0.06f}, {m.x(), y + rail, m.z() - 0.01f}, "yxX");
    }
    for (int k = 0; !far && k <= rooms; k += 2) m.with(METAL, m.trim_color).box({left + float(k) * each - 0.05f, 0, m.z() - 0.12f}, {left + float(k) * each + 0.05f, s.top(), m.z() - 0.02f}, "yY");
    if (!far && s.count > 1) {                       // the stair, along the office's side, on two beams and with a rail
        constexpr int TREADS = 12;
        constexpr float TREAD = 0.28f, RAIL = 0.95f; // m
        // With 3.2 m floors each step rises 0.27 m, and the twelfth ends level with the first
        // deck.
        const float first = left + 0.1f, last = first + TREADS * TREAD, step = s.each / TREADS;
        for (int k = 0; k < TREADS; ++k) {
            const float x = first + float(k) * TREAD, y = step * float(k + 1);
            m.with(CONCRETE, m.trim_color).box({x, y - 0.1f, m.z() - 1.2f}, {x + TREAD + 0.02f, y, m.z() - 0.15f});
        }
        for (const float z : {m.z() - 1.2f, m.z() - 0.15f}) m.with(METAL, m.trim_color).beam({first, 0.08f, z}, {last, s.each - 0.12f, z}, 0.14f);
        const Vec3 foot{first + 0.1f, step, m.z() - 0.15f}, top{last - 0.1f, s.each, m.z() - 0.15f};
        for (const float part : {0.0f, 0.5f, 1.0f}) m.beam(lerp(foot, top, part), lerp(foot, top, part) + Vec3{0, RAIL, 0}, 0.05f);
        m.beam(foot + Vec3{0, RAIL, 0}, top + Vec3{0, RAIL, 0}, 0.06f);
    }

    // The right side starts at the recessed wall, leaving the walkway's end open; the left one
    // runs on to the office front.
    const Vec2 right{m.x(), wall}, back_right{m.x(), -m.z()}, back_left{-m.x(), -m.z()};
    m.back_wall(right, back_right, s.top(), far), m.back_wall(back_right, back_left, s.top(), far);
    m.back_wall(back_left, {-m.x(), m.z()}, s.top(), far);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 0.7f, far);
    if (!far) {
        m.solid({-m.x(), wall}, {left, m.z()}, s.top());         // the office
        // Just the slab's 0.18 m is solid, so that people can walk beneath it.
        for (int f = 1; f <= s.count; ++f) m.solid({left, wall}, {m.x(), m.z()}, float(f) * s.each, float(f) * s.each - 0.18f);
    }
    m.neon({{-m.x(), m.z()}, {m.x(), m.z()}}, 0.02f, s.top() + 0.2f, 0.1f, false, !far);
    if (shop) return;
    if (!far) m.notes.walls.push_back({"+z", m.z(), {}, s.each});
    // Centred on the office; with 3.2 m floors its middle is 3 m up.
    m.board({-m.x() + 2, s.each * 0.5f + 1.4f, m.z() + 0.08f}, 0, 3.4f, NEON + 6);
}

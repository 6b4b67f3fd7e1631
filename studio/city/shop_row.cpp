/*
 * Builds a row unit by unit: shop front, gable, the wall above with either a sign or windows, and
 * the edge of the roof. Each unit's colour is put into the Mason's wall_color, which the drawing
 * calls read, and the house's own colour is restored before the shared parts follow. The shops
 * around the corners come before the side walls, because those begin where the corner shops end.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"
#include "studio/city/noise.h"

// A row of small shops under one flat roof. Every unit has its own colour and its own roof line, so that the row is a street
// front and not a shed.

namespace {

constexpr float SHOP = 3.8f;
// Both tables must keep six entries, the bound given to wrapped.
constexpr Color COATS[] = {{1.00f, 0.62f, 0.45f}, {0.53f, 0.84f, 0.74f}, {1.00f, 0.83f, 0.45f}, {0.95f, 0.60f, 0.68f}, {0.60f, 0.79f, 1.00f}, {1.00f, 0.94f, 0.82f}};
constexpr Color DARK_COATS[] = {{0.30f, 0.20f, 0.45f}, {0.45f, 0.20f, 0.42f}, {0.14f, 0.32f, 0.42f}, {0.70f, 0.28f, 0.50f}, {0.18f, 0.38f, 0.40f}, {0.22f, 0.18f, 0.36f}};

}  // namespace

void shop_row(Mason& m, bool far) {
    const std::vector<Shop>& shops = shops_in(m.lot);
    const int units = int(shops.size());
    // Divides by the number of shops, so there must be at least one; open_shops gives that to
    // every built lot of the family shop_row. The flat roof lies 0.8 m below the top of the front.
    const float unit_width = m.lot.width / float(units), top = m.lot.height - 0.8f, z = m.z();
    const Color own = m.wall_color, own_neon = m.neon_color;
    const bool dark = m.lot.district == "Neon Point";
    for (int k = 0; k < units; ++k) {
        const float x0 = -m.x() + float(k) * unit_width, x1 = x0 + unit_width, middle = (x0 + x1) / 2;
        // Steps of two, so that units side by side don't get the same entry.
        const int coat = wrapped(m.lot.number + k * 2 + 1, 6);
        m.wall_color = k == 0 ? own : dark ? DARK_COATS[coat] : COATS[coat];
        const Gable kind = Gable(int(m.luck(k) * 3));
        far ? m.far_shop(shops[size_t(k)], x0, x1, SHOP) : m.shop_front(shops[size_t(k)], x0, x1, SHOP);
        if (!far) {
            // Drawn from right to left, so that it faces the roof: the back of the part that rises
            // above it.
            m.plain({x1, z - 0.3f}, {x0, z - 0.3f}, top, m.lot.height);
            m.trim().box({x0, m.lot.height, z - 0.32f}, {x1, m.lot.height + 0.12f, z + 0.1f});
            m.trim(0.95f).box({x0 - 0.1f, SHOP + 0.1f, z}, {x0 + 0.1f, m.lot.height, z + 0.1f}, "zyY");
        }
        // Near, the gable stands on the 0.12 m of trim just added.
        m.gable(kind, middle, unit_width / 2, m.lot.height + (far ? 0.0f : 0.12f), far);
        const float room = top - SHOP;               // between the shop front and the roof
        const bool sign = room > 0.9f && (dark || m.luck(10 + k) < 0.5f);
        // Windows need 1.2 m and no sign in their place; otherwise the wall stays plain.
        if (sign || room < 1.2f) m.plain({x0, z}, {x1, z}, SHOP, m.lot.height);
        else m.pieced({x0, z}, {x1, z}, SHOP, m.lot.height, YARD_PIECES, 3.4f, 60 + 4 * k, 1);
        if (sign) {
            // Signs are twice as wide as high. With units of 7.5 m and 1.4 m of room the width is
            // min(4.5, 2.8) = 2.8, which makes the sign 1.4 m high.
            const float width = std::min(unit_width * 0.6f, std::min(room, 1.7f) * 2);
            if (!far) m.with(PLAIN, {0.09f, 0.09f, 0.12f}).box({middle - width / 2 - 0.06f, SHOP + 0.25f, z + 0.06f}, {middle + width / 2 + 0.06f, SHOP + 0.37f + width / 2, z + 0.2f}, "z");
            m.shop_sign(shops[size_t(k)], {middle, SHOP + 0.31f + width / 4, z + 0.22f}, width, far);
        }
    }
    // The corner shops and back walls below would otherwise take the colour of the last unit.
    m.wall_color = own, m.neon_color = own_neon;
    if (!far) {
        m.notes.walls.push_back({"+z", z, {{-m.x() + 0.05f, m.x() - 0.05f}}, SHOP});
        for (int k = 0; k < units; ++k) m.light({-m.x() + (float(k) + 0.5f) * unit_width, 2.5f, z + 1.9f}, WARM, 3);
    }
    if (dark && m.luck(6) < 0.5f) m.roof_board(m.lot.height + 0.1f, shops[size_t(m.luck(7) * float(units))], 5.5f, far);
    if (dark) m.neon({{-m.x(), z}, {m.x(), z}}, 0.02f, SHOP + 0.05f, 0.08f, false, !far);
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    const float on_the_right = m.round_the_corner(1, SHOP, far), on_the_left = m.round_the_corner(-1, SHOP, far), high = m.lot.height - 0.4f;
    // The points where the corner shops end. If one returned 0, its point is the corner itself and
    // the wall above it shrinks to nothing.
    const Vec2 right = ring[1] - Vec2{0, on_the_right}, left = ring[0] - Vec2{0, on_the_left};
    m.plain(ring[1], right, SHOP, high), m.plain(left, ring[0], SHOP, high);
    m.back_wall(right, ring[2], high, far), m.back_wall(ring[2], ring[3], high, far), m.back_wall(ring[3], left, high, far);
    m.roof_cover({{-m.x(), z - 0.1f}, {m.x(), z - 0.1f}, {m.x(), -z}, {-m.x(), -z}}, top);
    if (far) return;
    m.trim().moulding({ring[1], ring[2], ring[3], ring[0]}, {{0.06f, high - 0.02f}, {0.06f, high + 0.08f}, {-0.22f, high + 0.08f}, {-0.22f, top}}, false, 0.5f);
    m.note_roof(top, 0.3f);
}

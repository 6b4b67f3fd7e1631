/*
 * Builds four kinds of small house from shared parts: walls with a door or a shop, a pitched or
 * flat roof, and a porch or arcade. Each builder settles its porch and storeys, calls walls, and
 * then puts the roof on. The near version also adds ornament, lights and the notes and solids that
 * describe the house. m.porch is shared state: walls and note_pitched lead to code that reads it,
 * so it must be set before them.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

#include <algorithm>

// Homes with a garden gate: bungalow, porch house, flat-roofed cube and beach villa.

namespace {

constexpr Color TILE_RED{0.80f, 0.40f, 0.28f};

// A roof that slopes to all sides, or to two with gables at the ends.
void pitched_roof(Mason& m, Vec2 half, float eaves, float ridge, bool gables) {
    // end is half the length of the ridge. Without gables, a house with halves of 6 and 4 m gets 6
    // - 3.6 = 2.4; where the depth is too great for that it becomes 0 and the roof a pyramid.
    const float out = 0.6f, x = half.x + out, z = half.y + out, end = gables ? half.x + 0.2f : std::max(0.0f, half.x - half.y * 0.9f);
    const Vec3 a{-x, eaves - 0.15f, z}, b{x, eaves - 0.15f, z}, c{x, eaves - 0.15f, -z}, d{-x, eaves - 0.15f, -z}, l{-end, ridge, 0}, r{end, ridge, 0};
    const Color tiles = lerp(TILE_RED, m.trim_color, m.luck(4) * 0.35f);
    m.with(LOUVRE, tiles, 0, 90).quad(a, b, r, l);
    m.quad(c, d, l, r);
    if (gables) {
        for (const float side : {-1.0f, 1.0f}) {
            const float at = side * half.x;
            // The gable stands in the plane of the side wall, inside the overhang, and ends 0.12 m
            // under the ridge so that it doesn't poke through the tiles.
            const Vec3 front{at, eaves, half.y}, back{at, eaves, -half.y}, top{at, ridge - 0.12f, 0};
            m.wall();
            // The order of the corners is reversed between the sides, so that both face outwards.
            side > 0 ? m.triangle(front, back, top) : m.triangle(back, front, top);
        }
    } else {
        m.triangle(b, c, r), m.triangle(d, a, l);
    }
    m.trim(0.5f).quad(d, c, b, a);                   // the soffit
}

// What makes a plain front a home on this coast: a painted base, shutters or ledges against the sun, a roof over the door and
// glass blocks beside it.
void dress(Mason& m, Vec2 half, float front, int across, int floors, float storey) {
    const float bay = half.x * 2 / float(across);
    // Must be the same opening that walls gives to windows, or shutters and ledges wouldn't line
    // up with the glass.
    const Opening window = Mason::town_opening(bay, storey);
    const Color accent = lerp(m.neon_color * 0.7f, m.trim_color, 0.3f);
    m.with(STUCCO, m.wall_color * 0.72f).moulding({{-half.x, front}, {half.x, front}}, {{0.03f, 0}, {0.03f, 0.5f}, {0, 0.52f}}, false);
    for (int f = 0; f < floors; ++f) {
        const float low = float(f) * storey;
        // The same draw on every floor, so a house has either shutters or ledges throughout.
        if (m.luck(8) < 0.55f) {
            m.with(LOUVRE, accent);
            for (int k = 0; k < across; ++k) {
                // across is odd, so this is the middle bay; with 5 bays it is number 2.
                if (f == 0 && k == across / 2) continue;         // the door
                const float middle = -half.x + (float(k) + 0.5f) * bay;
                for (const float side : {-1.0f, 1.0f}) {
                    // Shutters are 0.44 m wide with their middle 0.25 m from the window's edge,
                    // which leaves a gap of 3 cm.
                    const float x = middle + side * (window.width / 2 + 0.25f);
                    m.box({x - 0.22f, low + window.low, front}, {x + 0.22f, low + window.high, front + 0.05f}, "zy");
                }
            }
        } else {
            const float y = low + window.high + 0.12f;
            m.trim().moulding({{-half.x, front}, {half.x, front}}, {{0, y}, {0.45f, y + 0.02f}, {0.45f, y + 0.12f}, {0, y + 0.14f}}, false);
        }
    }
    // A porch already shelters the door, so the small roof and the glass blocks are for houses
    // without one.
    if (m.porch > 0) return;
    m.with(GLASS_BLOCK, {1, 0.97f, 0.9f}, 4).box({0.75f, 0.1f, front}, {1.35f, 2.3f, front + 0.03f}, FRONT_ALONE);
    m.with(METAL, accent).box({-0.9f, 2.5f, front}, {1.5f, 2.6f, front + 1.1f}, "z");
}

// Walls with a door in the middle of the front; the ground floor becomes a shop where there is one.
void walls(Mason& m, Vec2 half, float front, int floors, float storey, bool far) {
    // The last bit makes the number odd, so that one bay lies in the middle for the door: 4
    // becomes 5.
    const int across = std::max(3, bays(half.x * 2, 3)) | 1;
    const Vec2 a{-half.x, front}, b{half.x, front};
    const bool shop = !shops_in(m.lot).empty();
    const float foot = shop ? storey : 0;
    if (shop) m.shops(-half.x, half.x, storey, far);
    // shop counts as 1 here: the shop takes the ground floor, and the windows start one storey up
    // with one floor fewer.
    if (far) m.flat_windows(a, b, foot, storey, floors - shop, across, TOWN_FAR, 0);
    else {
        m.windows(a, b, foot, storey, floors - shop, across, Mason::town_opening(half.x * 2 / float(across), storey), 0);
        if (!shop) {
            dress(m, half, front, across, floors, storey);
            m.notes.walls.push_back({"+z", front, {}, storey});
            m.notes.doors.push_back({{0, m.z()}, {0, 1}});          // where the porch begins
            m.light({0, 2.3f, front + 0.9f}, WARM, 1.4f);
        }
    }
    if (!shop) {
        m.trim().box({-0.62f, 0, front}, {0.62f, 2.35f, front + 0.06f}, far ? FRONT_ALONE : "zy");
        m.with(WOOD, m.neon_color * 0.55f).box({-0.48f, 0, front}, {0.48f, 2.2f, front + 0.10f}, far ? FRONT_ALONE : "zy");
    }
    const Vec2 c{half.x, -half.y}, d{-half.x, -half.y};
    const auto side = [&](Vec2 from, Vec2 to, int each, int first) {
        // 1 if lane_wall takes the ground storey, else 0; the same number raises the foot of the
        // windows and lowers their count.
        const int built = !far && m.on_a_lane(from, to);
        if (built) m.lane_wall(from, to, storey);
        m.flat_windows(from, to, storey * float(built), storey, floors - built, each, TOWN_SIDE, first, built);
    };
    // The walls go on around the house from the front's right end, so that each faces outwards.
    side(b, c, bays(half.y * 2, 4), 40), side(c, d, across, 60), side(d, a, bays(half.y * 2, 4), 80);
}

void porch(Mason& m, float half, float back, float high, bool far) {
    m.with(WOOD, m.trim_color).box({-half, 0, back}, {half, 0.12f, m.z()}, "yz");
    m.with(LOUVRE, lerp(TILE_RED, m.trim_color, 0.2f)).quad({-half - 0.2f, high, m.z() + 0.15f}, {half + 0.2f, high, m.z() + 0.15f}, {half + 0.2f, high + 0.7f, back}, {-half - 0.2f, high + 0.7f, back});
    m.trim(0.5f).quad({-half - 0.2f, high + 0.66f, back}, {half + 0.2f, high + 0.66f, back}, {half + 0.2f, high - 0.04f, m.z() + 0.15f}, {-half - 0.2f, high - 0.04f, m.z() + 0.15f});
    // A level slab for the sloping roof; its top is at the middle of the slope, which rises 0.7 m.
    if (!far) m.solid({-half, back}, {half, m.z()}, high + 0.35f, high);
    const int posts = bays(half * 2, 2.6f);
    for (int k = 0; k <= posts; ++k) {
        // The outer posts stand 0.1 m in from the ends, and the rest share what lies between
        // evenly.
        const float x = -half + 0.1f + float(k) * (half * 2 - 0.2f) / float(posts);
        m.trim().box({x - 0.07f, 0.12f, m.z() - 0.2f}, {x + 0.07f, high + 0.05f, m.z() - 0.06f}, far ? FRONT_ALONE : "yY");
    }
    if (far) return;
    for (const float side : {-1.0f, 1.0f}) {
        // The rail leaves 2 m open in front of the door, and a piece of 1 m or less is left out.
        const float from = side < 0 ? -half : 1, to = side < 0 ? -1 : half;
        if (to - from > 1) m.box({from, 0.75f, m.z() - 0.16f}, {to, 0.83f, m.z() - 0.08f});
    }
}

void note_pitched(Mason& m, Vec2 half, float eaves, bool gables) {
    m.notes.roof = m.lot.height;
    // The body of the house ends where the porch begins, so that one can walk in under the porch
    // roof.
    m.solid({-m.x(), -m.z()}, {m.x(), m.z() - m.porch}, eaves);
    // The ridge is the one pitched_roof draws, but keeps at least 0.3 m so that it doesn't shrink
    // to a point.
    m.solid_slope(half, {gables ? half.x : std::max(0.3f, half.x - half.y * 0.9f), 0}, eaves, m.lot.height);
}

}  // namespace

void bungalow(Mason& m, bool far) {
    const Vec2 half{m.x() - 0.3f, m.z()};
    const float eaves = m.lot.height * 0.56f;
    walls(m, half, m.z(), 1, eaves, far);
    pitched_roof(m, half, eaves, m.lot.height, false);
    if (!far) note_pitched(m, half, eaves, false);
    m.with(BRICK, {0.85f, 0.6f, 0.5f}).box({half.x * 0.5f, eaves + 0.6f, -half.y * 0.4f}, {half.x * 0.5f + 0.7f, m.lot.height + 0.5f, -half.y * 0.4f + 0.7f}, "y");
}

void porch_house(Mason& m, bool far) {
    const bool shop = !shops_in(m.lot).empty();
    // Mason::shops builds at z(), so with a shop the front wall has to move out to that line.
    m.porch = shop ? 0 : 2;
    const float front = m.z() - m.porch, eaves = m.lot.height * 0.6f;
    // The depth is that of the whole house, so the main roof covers the porch as well.
    const Vec2 half{m.x() - 0.3f, m.z()};
    walls(m, half, front, 1, eaves, far);
    pitched_roof(m, half, eaves, m.lot.height, true);
    if (!far) note_pitched(m, half, eaves, true);
    // The porch roof rises 0.7 m towards the wall, so 0.8 m below the eaves keeps it under them:
    // eaves at 3 m give 2.2 at the front and 2.9 at the wall.
    if (!shop) porch(m, half.x, front, std::min(2.7f, eaves - 0.8f), far);
}

void cube_house(Mason& m, bool far) {
    const Storeys s = m.storeys(0, 3.1f, 0.5f);
    walls(m, {m.x(), m.z()}, m.z(), s.count, s.each, far);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 0.5f, far);
    m.cornice(s.top() + 0.3f, 0.15f, 0.25f);
    if (far) return;
    // Needs an upper floor, as it hangs just above the floor of the second storey.
    if (s.count > 1) m.balcony(-m.x() * 0.5f, m.x() * 0.5f, s.each + 0.1f, 1.1f, m.luck(1) < 0.5f);
}

// What fills the corners between two pillars and the ceiling, at the house's front.
void arch(Mason& m, float from, float to, float top) {
    constexpr int STEPS = 8;
    constexpr float RISE = 0.6f, KEY = 0.08f;        // m: of the curve; what stays above its middle
    const float back = m.z() - 0.4f, front = m.z() - 0.04f;
    // Points on half an ellipse from left to right. At k = 0 and 8 they lie at the pillars, 0.68 m
    // under top, and at k = 4 in the middle, 0.08 under it. The cosine sets them closer together
    // near the pillars, where the curve is steep.
    const auto at = [&](int k) { return Vec2{(from + to) / 2 - (to - from) / 2 * std::cos(PI * float(k) / STEPS), top - KEY - RISE * (1 - std::sin(PI * float(k) / STEPS))}; };
    for (int k = 0; k < STEPS; ++k) {
        const Vec2 l = at(k), r = at(k + 1);
        m.wall().quad({l.x, l.y, front}, {r.x, r.y, front}, {r.x, top, front}, {l.x, top, front});
        // Three faces for each step: the front, this back with its corners reversed, and the
        // underside of the curve.
        m.quad({r.x, r.y, back}, {l.x, l.y, back}, {l.x, top, back}, {r.x, top, back});
        m.wall(0.5f).quad({l.x, l.y, back}, {r.x, r.y, back}, {r.x, r.y, front}, {l.x, l.y, front});
    }
}

// White, with an arcade towards the sea and a terrace above it.
void villa(Mason& m, bool far) {
    m.porch = 2.6f;
    const Storeys s = m.storeys(0, 3.1f, 0.5f);
    const float front = m.z() - m.porch;
    walls(m, {m.x(), m.z()}, front, s.count, s.each, far);
    m.flat_roof({{-m.x(), front}, {m.x(), front}, {m.x(), -m.z()}, {-m.x(), -m.z()}}, s.top(), 0.5f, far);
    m.trim().box({-m.x(), s.each - 0.3f, front}, {m.x(), s.each, m.z()}, "zy");
    // The ceiling of the arcade, seen from below.
    m.open(0.3f).quad({-m.x(), s.each - 0.3f, front}, {m.x(), s.each - 0.3f, front}, {m.x(), s.each - 0.3f, m.z()}, {-m.x(), s.each - 0.3f, m.z()});
    // A wall to lean on goes round the terrace, from the house and back to it.
    const float edge = s.each + 0.8f;
    m.wall().box({-m.x(), s.each, m.z() - 0.16f}, {m.x(), edge, m.z()}, far ? FRONT_ALONE : "yY");
    for (const float side : {-m.x(), m.x() - 0.16f}) m.box({side, s.each, front}, {side + 0.16f, edge, m.z() - 0.16f}, "yYzZ");
    // The path starts and ends at the house, so the side towards it stays open.
    m.trim().moulding({{m.x(), front}, {m.x(), m.z()}, {-m.x(), m.z()}, {-m.x(), front}}, {{-0.2f, edge}, {0.05f, edge}, {0.05f, edge + 0.1f}, {-0.2f, edge + 0.1f}}, false);
    const int arches = bays(m.lot.width, 3);
    // Pillars are 0.44 m wide, and the clamp keeps the outer two within the house. With 12 m and 4
    // arches their middles are at -5.78, -3, 0, 3 and 5.78, and the first arch spans -5.56 to
    // -3.22.
    const auto pillar = [&](int k) { return std::clamp(-m.x() + float(k) * m.lot.width / float(arches), -m.x() + 0.22f, m.x() - 0.22f); };
    for (int k = 0; k <= arches; ++k) m.wall().box({pillar(k) - 0.22f, 0, m.z() - 0.44f}, {pillar(k) + 0.22f, s.each - 0.3f, m.z()}, "yY");
    if (far) return;
    for (int k = 0; k < arches; ++k) arch(m, pillar(k) + 0.22f, pillar(k + 1) - 0.22f, s.each - 0.3f);
    // The floor of the terrace, so that it carries someone above while the arcade below stays
    // open.
    m.solid({-m.x(), front}, {m.x(), m.z()}, s.each, s.each - 0.3f);
    m.light({0, 2.2f, m.z() - 1}, WARM, 3);
}

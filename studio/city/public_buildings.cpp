/*
 * Builds the fronts of a garage, a police station, a fire station and a hospital on a lot that the
 * Mason describes. Each function asks for its storeys and sets the wall colour, then lets shell
 * raise walls, windows and roof, and only after that hangs bay doors, boards and ornaments on the
 * front. The Mason carries the state between calls: a material chosen by with() or trim() serves
 * the boxes that follow, and the notes gather doors and walls. With `far` set the main masses and
 * the name remain, while lamps, door notes and small dressing are left out.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

#include <algorithm>

// Buildings with a job: everybody must see from the car what they are.

namespace {

// The board grows with the text but stays 0.4 m short of each end of the front: "POLICE" at 0.75 m
// gives a half width of 6 * 0.75 * 0.5 + 0.6 = 2.85 m. The letters may fill 92% of it.
void fascia(Mason& m, const std::string& text, float y, float high, Color ground, Color ink, bool far) {
    const float half = std::min(m.x() - 0.4f, float(text.size()) * high * 0.5f + 0.6f), z = m.z();
    m.with(PLAIN, ground, 30).box({-half, y - 0.25f, z}, {half, y + high + 0.25f, z + 0.16f}, "z");
    m.name(text, {0, y}, high, half * 1.84f, ink, high * 0.13f, far, 0.19f);
    if (far) return;
    m.light({-half * 0.5f, y - 0.3f, z + 1.3f}, ink, 2), m.light({half * 0.5f, y - 0.3f, z + 1.3f}, ink, 2);
}

// Louvre and window strip lie 2 and 3 cm before the wall, so that no two faces share a plane. The
// frame adds 0.2 m beyond each side and 0.25 m above, which callers must leave free.
void bay_door(Mason& m, float middle, float width, float high, Color c, bool far) {
    const float z = m.z() + 0.02f;
    m.with(LOUVRE, c).quad({middle - width / 2, 0.02f, z}, {middle + width / 2, 0.02f, z}, {middle + width / 2, high, z}, {middle - width / 2, high, z});
    m.with(SHOP_WINDOW, m.trim_color).quad({middle - width / 2 + 0.2f, high * 0.55f, z + 0.01f}, {middle + width / 2 - 0.2f, high * 0.55f, z + 0.01f}, {middle + width / 2 - 0.2f, high * 0.75f, z + 0.01f}, {middle - width / 2 + 0.2f, high * 0.75f, z + 0.01f}, {middle, 3.1f}, {middle + 0.9f, 3.9f});
    if (far) return;
    m.trim();
    for (const float side : {-1.0f, 1.0f}) m.box({middle + side * width / 2 - 0.2f, 0, m.z()}, {middle + side * width / 2 + 0.2f, high + 0.25f, m.z() + 0.2f}, "zy");
    m.box({middle - width / 2, high, m.z()}, {middle + width / 2, high + 0.25f, m.z() + 0.2f}, "zxX");
}

// `entrance`: half the width of glass doors in the middle, with windows beside them; 0: a blank front for bays.
constexpr float BAY = 3;                             // m of wall to a window

// Reads m.wall_color, so callers tint the wall first. The front is split at -entrance and
// +entrance; above the doors, from HEAD to the top of the ground floor, the wall is plain.
void shell(Mason& m, const Storeys& s, bool far, float entrance = 0) {
    constexpr float HEAD = 3;                        // m
    const Vec2 left{-m.x(), m.z()}, right{m.x(), m.z()}, a{-entrance, m.z()}, b{entrance, m.z()};
    if (entrance <= 0) {
        m.plain(left, right, 0, s.ground, 0.85f);
    } else if (far) {
        const int each = bays(m.x() - entrance, 3);
        m.flat_windows(left, a, 0, s.ground, 1, each, TOWN_FAR, 140), m.flat_windows(b, right, 0, s.ground, 1, each, TOWN_FAR, 170);
        m.flat_windows(a, b, 0, HEAD, 1, entrance > 2 ? 2 : 1, LOBBY_WINDOW, 160), m.plain(a, b, HEAD, s.ground, 0.85f);
    } else {
        const int each = bays(m.x() - entrance, 3);
        const Opening window{1.7f, 1.0f, 2.5f, HOTEL_WINDOW, 0.2f};
        m.windows(left, a, 0, s.ground, 1, each, window, 140, 0.85f), m.windows(b, right, 0, s.ground, 1, each, window, 170, 0.85f);
        m.windows(a, b, 0, HEAD, 1, entrance > 2 ? 2 : 1, {entrance > 2 ? 2.0f : 2.4f, 0.02f, HEAD - 0.3f, LOBBY_WINDOW, 0.3f}, 160, 0.8f);
        m.plain(a, b, HEAD, s.ground, 0.85f);
    }
    m.body(s, far, BAY, {1.7f, 0.8f, 2.4f, HOTEL_WINDOW, 0.2f}, HOTEL_FAR);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 0.8f, far);
    if (!far) m.notes.walls.push_back({"+z", m.z(), {}, 4, true});
}

// Tiles up to the sills beside the door, and an awning over each window of the ground floor.
void dress_ground_floor(Mason& m, float entrance, Color tiles, Color cloth) {
    constexpr float SILL = 0.95f, TOP = 2.85f, EDGE = 2.45f, OUT = 0.95f, HALF = 1.05f;        // m
    const int each = bays(m.x() - entrance, 3);
    const float z = m.z(), bay = (m.x() - entrance) / float(each);
    for (const float side : {-1.0f, 1.0f}) {
        // Both sides run from smaller to larger x, so the same box corners serve left and right.
        const float from = side < 0 ? -m.x() : entrance, to = side < 0 ? -entrance : m.x();
        m.with(TILES, tiles).box({from, 0, z}, {to, SILL, z + 0.05f}, "zy");
        m.trim().box({from, SILL, z}, {to, SILL + 0.07f, z + 0.10f}, "z");
        for (int k = 0; k < each; ++k) {
            const float x = from + (float(k) + 0.5f) * bay;
            // The cloth falls from 2.85 m at the wall to 2.45 m at its outer edge, 0.95 m out; the
            // hem hangs down to 2.25 m.
            const Vec3 a{x - HALF, EDGE, z + OUT}, b{x + HALF, EDGE, z + OUT}, c{x + HALF, TOP, z + 0.02f}, d{x - HALF, TOP, z + 0.02f}, hem = UP * -0.2f;
            m.with(CANVAS, cloth).both_sides(a, b, c, d);
            m.both_sides(a + hem, b + hem, b, a);
            // The cheeks close the ends. Their corners run in mirrored order, so that each faces
            // away from its awning.
            m.triangle(d, {x - HALF, EDGE, z}, a), m.triangle(c, b, {x + HALF, EDGE, z});
        }
    }
}

void red_cross(Mason& m, Vec3 at, float size) {
    m.with(PLAIN, {1, 0.12f, 0.12f}, 235);
    m.box(at - Vec3{size / 2, size / 6, 0.1f}, at + Vec3{size / 2, size / 6, 0.1f});
    m.box(at - Vec3{size / 6, size / 2, 0.1f}, at + Vec3{size / 6, size / 2, 0.1f});
}

}  // namespace

void garage(Mason& m, bool far) {
    const Storeys s = m.storeys(4.8f, 3.2f, 0.8f);
    m.wall_color = lerp(m.wall_color, {0.95f, 0.78f, 0.45f}, 0.45f);       // to be found by day as well
    shell(m, s, far);
    bay_door(m, 0, std::min(4.6f, m.lot.width * 0.34f), 3.7f, {0.95f, 0.55f, 0.25f}, far);
    // A wider lot has room for three doors: at 16 m the middle one ends 2.3 m from the centre and
    // the side ones, 3.84 m wide, begin at 3.2 m.
    if (m.lot.width > 15)
        for (const float side : {-1.0f, 1.0f}) bay_door(m, side * m.lot.width * 0.32f, std::min(4.0f, m.lot.width * 0.24f), 3.4f, {0.35f, 0.62f, 0.66f}, far);
    fascia(m, "RESPRAY", 4.05f, 0.7f, {0.12f, 0.10f, 0.18f}, m.neon_color, far);
    m.neon({{-m.x(), m.z()}, {m.x(), m.z()}}, 0.02f, s.top() + 0.3f, 0.12f, false, !far);
    if (far) return;
    m.notes.doors.push_back({{0, m.z()}, {0, 1}});
    m.light({0, 3.2f, m.z() + 2}, {1, 0.93f, 0.8f}, 6);
}

void police_station(Mason& m, bool far) {
    constexpr float ENTRANCE = 1.6f;                 // m
    constexpr Color BLUE{0.14f, 0.24f, 0.50f};
    const Storeys s = m.storeys(3.9f, 3.2f, 0.8f);
    m.wall_color = lerp(m.wall_color, {0.80f, 0.86f, 0.94f}, 0.8f);
    shell(m, s, far, ENTRANCE);
    for (int f = 1; f <= s.count; ++f) m.trim().box({-m.x(), s.ground + float(f) * s.each - 0.3f, m.z()}, {m.x(), s.ground + float(f) * s.each - 0.12f, m.z() + 0.22f}, far ? FRONT_ALONE : "z");
    if (!far) {
        const int across = bays(m.lot.width, BAY);
        for (int k = 0; k <= across; ++k) {          // piers between the windows, clear of the name
            // The clamp keeps the end piers within the front. Those less than 5 m from the middle
            // start 0.7 m above the ground floor, because the name board reaches 0.5 m above it.
            const float x = std::clamp(-m.x() + float(k) * m.lot.width / float(across), -m.x() + 0.22f, m.x() - 0.22f), foot = s.ground + (std::abs(x) < 5 ? 0.7f : 0);
            m.with(TILES, BLUE).box({x - 0.22f, foot, m.z()}, {x + 0.22f, s.top(), m.z() + 0.14f}, "zyY");
        }
        dress_ground_floor(m, ENTRANCE + 0.8f, BLUE, {0.20f, 0.34f, 0.66f});
        m.trim().box({-2.4f, 3.0f, m.z()}, {2.4f, 3.2f, m.z() + 1.6f}, "z");
        for (const float side : {-1.0f, 1.0f}) {     // the blue lamps
            m.with(PLAIN, {0.25f, 0.5f, 1}, 240).ball({side * 2.7f, 2.6f, m.z() + 0.4f}, 0.2f, 7);
            m.light({side * 2.7f, 2.4f, m.z() + 1}, {0.3f, 0.5f, 1}, 3);
        }
        m.notes.doors.push_back({{0, m.z()}, {0, 1}});
    }
    fascia(m, "POLICE", s.ground - 0.5f, 0.75f, BLUE, {0.85f, 0.93f, 1}, far);
}

void fire_station(Mason& m, bool far) {
    // The ground floor asked for follows the lot's height instead of a fixed figure: a lot of 6 m
    // asks for 5.2 m.
    const Storeys s = m.storeys(m.lot.height - 0.8f, 3.2f, 0.8f);
    m.wall_layer = BRICK, m.wall_color = {0.80f, 0.36f, 0.28f};
    shell(m, s, far);
    const int doors = m.lot.width > 18 ? 3 : 2;
    // On a low house the name comes down and the doors with it. At 5 m the name sits at 3.6 and
    // the doors end at 3.0, so their frame, up to 3.25, stays under the board, which begins at
    // 3.35.
    const float each = (m.lot.width - 2) / float(doors), name = std::min(4.25f, m.lot.height - 1.4f);
    for (int k = 0; k < doors; ++k) bay_door(m, -m.x() + 1 + (float(k) + 0.5f) * each, each - 1.2f, std::min(3.7f, name - 0.6f), {0.85f, 0.16f, 0.13f}, far);
    fascia(m, "FIRE", name, 0.7f, {0.75f, 0.12f, 0.10f}, {1, 0.9f, 0.7f}, far);
    // Drawn from afar too, as it rises 4.5 m above the roof at the back corner; only the near
    // model makes it solid.
    m.wall().box({m.x() - 3, s.top(), -m.z() + 1}, {m.x() - 0.6f, s.top() + 4.5f, -m.z() + 3.4f}, "y");      // where hoses dry
    if (far) return;
    m.solid({m.x() - 3, -m.z() + 1}, {m.x() - 0.6f, -m.z() + 3.4f}, s.top() + 4.5f, s.top());
    // The door for people is in the strip beside the bays: the first frame begins 1.4 m from the
    // corner.
    m.notes.doors.push_back({{-m.x() + 0.9f, m.z()}, {0, 1}});
    for (int k = 0; k < doors; ++k) m.light({-m.x() + 1 + (float(k) + 0.5f) * each, 3.4f, m.z() + 1.5f}, {1, 0.75f, 0.6f}, 4);
}

void hospital(Mason& m, bool far) {
    constexpr float OUT = 3.2f, SHADE = 0.5f;        // m: of the roof over the door; of what keeps the sun off the windows
    constexpr float ENTRANCE = 2.4f;
    const Storeys s = m.storeys(4, 3.4f, 0.9f);
    m.wall_color = lerp(m.wall_color, {0.97f, 0.97f, 0.93f}, 0.7f);
    shell(m, s, far, ENTRANCE);
    if (!far) dress_ground_floor(m, ENTRANCE, {0.35f, 0.72f, 0.66f}, {0.85f, 0.20f, 0.18f});
    const float wide = std::min(10.0f, m.lot.width * 0.6f), z = m.z();
    m.trim().box({-wide / 2, 3.3f, z}, {wide / 2, 3.7f, z + OUT}, "z");
    m.with(PLAIN, {1, 0.15f, 0.15f}, 200).box({-wide / 2, 3.4f, z + OUT}, {wide / 2, 3.6f, z + OUT + 0.05f}, "z");
    // The lower bound keeps the cross off the board: its arms reach down 1.1 m, to 1.9 m above the
    // ground floor, and the board ends at 1.85 m. In depth it stands just clear of the ledges.
    const float cross = std::max(s.ground + 3, s.top() - 1.6f);          // on a low house it stands on the roof, above its name
    red_cross(m, {0, cross, z + SHADE + 0.15f}, 2.2f);
    constexpr Color RED{0.80f, 0.16f, 0.16f};
    m.with(PLAIN, RED, 10);
    for (const float y : {s.ground - 0.16f, s.top() + 0.3f}) m.box({-m.x(), y, z}, {m.x(), y + 0.22f, z + 0.06f}, "z");
    fascia(m, "HOSPITAL", s.ground + 0.55f, 1.05f, RED, {1, 0.96f, 0.92f}, far);
    // Ledges over all windows, and fins between them that leave room for the board.
    m.trim();
    for (int f = 1; f <= s.count; ++f) m.box({-m.x(), s.ground + float(f) * s.each - 0.34f, m.z()}, {m.x(), s.ground + float(f) * s.each - 0.2f, m.z() + SHADE}, far ? FRONT_ALONE : "z");
    const int across = bays(m.lot.width, BAY);
    for (int k = 0; !far && k <= across; ++k) {
        // Near the middle the fins start on top of the first ledge, above the name; elsewhere they
        // start where the lower red band ends.
        const float x = std::clamp(-m.x() + float(k) * m.lot.width / float(across), -m.x() + 0.1f, m.x() - 0.1f), foot = s.ground + (std::abs(x) < 6 ? s.each - 0.2f : 0.06f);
        // A fin with less than a metre left below the roof is dropped.
        if (foot < s.top() - 1) m.box({x - 0.1f, foot, z}, {x + 0.1f, s.top() - 0.34f, z + SHADE - 0.08f}, "zY");
    }
    // Takes out the windows that face the street above the ground floor; those at the sides stay.
    // It must follow shell, since it can only remove what is already noted.
    std::erase_if(m.notes.windows, [&](const HouseNotes::Window& w) { return w.out.y > 0.5f && w.sill.y > s.ground; });      // nothing hangs before them
    if (!far) {
        for (const float side : {-1.0f, 1.0f}) m.with(METAL, m.trim_color).box({side * (wide / 2 - 0.2f) - 0.1f, 0, z + OUT - 0.3f}, {side * (wide / 2 - 0.2f) + 0.1f, 3.3f, z + OUT - 0.1f}, "yY");
        // Top before bottom: only the slab from 3.3 to 3.7 m is solid, so one can walk beneath it.
        m.solid({-wide / 2, z}, {wide / 2, z + OUT}, 3.7f, 3.3f);
        m.notes.doors.push_back({{0, z}, {0, 1}});
        m.light({-2, 2.8f, z + 2.2f}, {0.95f, 1, 1}, 5), m.light({2, 2.8f, z + 2.2f}, {0.95f, 1, 1}, 5);
    }
    if (s.count > 2) {                               // a helicopter can land
        const float pad = far ? m.lot.height + 0.1f : s.top() + 0.12f;       // from afar the roof lies as high as its edge
        m.with(PLAIN, {0.9f, 0.2f, 0.2f}).slab(circle(5, 16), pad);
        // Three bars form the H, sunk 2 cm into the pad's level and rising 4 cm above it, so that
        // they don't flicker against it.
        m.with(PLAIN, {0.95f, 0.95f, 0.95f}).box({-1.6f, pad - 0.02f, -2}, {-1, pad + 0.04f, 2}, "y");
        m.box({1, pad - 0.02f, -2}, {1.6f, pad + 0.04f, 2}, "y"), m.box({-1, pad - 0.02f, -0.3f}, {1, pad + 0.04f, 0.3f}, "y");
    }
}

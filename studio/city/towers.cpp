/*
 * Raises the tall houses from a glazed ground floor, shafts of four flat walls and a roof, handing
 * window numbers on from side to side. Both builders draw the main body first and return early
 * when `far` is set, so slabs, piers and the notes on roof and solid blocks are added for the near
 * house alone. The Mason holds what the helpers share: the current paint, the wall colour and the
 * notes from which the game's tables are written. The first side of a ring is the front, towards
 * +z.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

// Downtown: a lobby that people meet, a shaft whose windows are counted by texture coordinates, a crown that glows.

namespace {

constexpr float LOBBY = 5, STOREY = 3.6f;
constexpr float PANE = 3.1f, SILL = 0.25f;           // m: windows of the lobby
constexpr float PORTAL = 4.4f;                       // m of the front that the entrance takes
// `bay` is the width in m aimed at for one window. The place in `FACES` is the style, and `relief`
// counts on 2 being the one with piers.
struct Face { int layer; float bay; };
constexpr Face FACES[] = {{TOWER_GRID, 1.8f}, {TOWER_RIBBON, 3}, {TOWER_STRIPES, 2}};

// One rectangle a side; the whole numbers of its texture coordinates are the windows.
void shaft(Mason& m, const Path& ring, float foot, float top, Face face, int first) {
    for (size_t k = 0; k < 4; ++k) {
        const Vec2 a = ring[k], b = ring[(k + 1) % 4];
        const int across = bays(length(b - a), face.bay), floors = bays(top - foot, STOREY);
        // Whole storeys share out the height, so one is rarely exactly 3.6 m: 30 m in 8 floors
        // makes 3.75 m each. `relief` repeats this sum to meet the same lines.
        m.flat_windows(a, b, foot, (top - foot) / float(floors), floors, across, face.layer, first);
        first += across;
    }
}

// From afar the same windows lie flat on the wall.
void far_lobby(Mason& m, Vec2 a, Vec2 b, float high, float head, int across, int first) {
    const Vec2 way = unit(b - a), out = right_of(way);
    m.plain(a, b, 0, high, 0.9f);
    m.with(LOBBY_WINDOW, m.trim_color);
    for (int k = 0; k < across; ++k) {
        const Vec2 p = a + way * ((float(k) + 0.5f) * length(b - a) / float(across) - PANE / 2) + out * 0.03f, q = p + way * PANE;
        const float number = float(first + k);
        // The margin of 0.001 keeps u between, say, 203.001 and 203.999; at 204 the edge of the
        // pane would already belong to the next window.
        m.quad({p.x, SILL, p.y}, {q.x, SILL, q.y}, {q.x, head, q.y}, {p.x, head, p.y}, {number + 0.001f, 0.001f}, {number + 0.999f, 0.999f});
    }
}

void lobby(Mason& m, float high, bool far) {
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    const Color paint = m.wall_color;
    // The lobby borrows the wall's colour and layer. Both are set again after the door, because
    // `relief` later paints piers with `m.wall_color`.
    m.wall_layer = TERRAZZO, m.wall_color = m.trim_color;
    const auto glazed = [&](Vec2 a, Vec2 b, int first) {
        const float head = high - 0.6f;
        const int across = bays(length(b - a), 4.2f);
        if (far) far_lobby(m, a, b, high, head, across, first);
        else m.windows(a, b, 0, high, 1, across, {PANE, SILL, head, LOBBY_WINDOW, 0.5f}, first, 0.9f);
    };
    const Vec2 left{-PORTAL / 2, m.z()}, right{PORTAL / 2, m.z()};
    // The portal splits the front in two. Numbers 200 and 205 leave five windows to the left part
    // before they would repeat; the other sides start at 210, 220 and 230.
    glazed(ring[0], left, 200), glazed(right, ring[1], 205);
    for (size_t k = 1; k < 4; ++k) glazed(ring[k], ring[(k + 1) % 4], 200 + int(k) * 10);
    m.windows(left, right, 0, high, 1, 1, {2.9f, 0.02f, 2.95f, HOTEL_DOOR, far ? 0.1f : 0.7f}, 160, 0.9f);
    m.wall_layer = STUCCO, m.wall_color = paint;
    m.with(METAL, lerp(m.trim_color, {0.9f, 0.88f, 0.84f}, 0.5f), 0, 90).box({-3.5f, 3.15f, m.z()}, {3.5f, 3.35f, m.z() + 2.2f}, far ? "zy" : "z");
    if (far) return;
    m.neon({{-3.5f, m.z()}, {-3.5f, m.z() + 2.2f}, {3.5f, m.z() + 2.2f}, {3.5f, m.z()}}, 0.01f, 3.25f, 0.06f, false, false);
    // The tables stop with an error for a house that has no wall or no door in its notes, so a
    // house with a lobby needs these two.
    m.notes.walls.push_back({"+z", m.z(), {}, high});
    m.notes.doors.push_back({{0, m.z()}, {0, 1}});
    m.with(PLAIN, WARM, 150).quad({-3.2f, 3.14f, m.z() + 0.3f}, {3.2f, 3.14f, m.z() + 0.3f}, {3.2f, 3.14f, m.z() + 1.9f}, {-3.2f, 3.14f, m.z() + 1.9f});
    m.light({0, 2.6f, m.z() + 1.8f}, WARM, 5);
}

// Slabs on some floors or piers between the windows: depth where light catches it.
void relief(Mason& m, const Path& ring, float foot, float top, int style) {
    for (size_t k = 0; k < 4; ++k) {
        const Vec2 a = ring[k], b = ring[(k + 1) % 4], way = unit(b - a), out = right_of(way);
        if (style == 2) {
            // Same count as in `shaft`, so piers stand between windows. With 10 windows they come
            // at 0, 3, 6 and 9; the far corner gets the first pier of the next side.
            const int across = bays(length(b - a), FACES[2].bay);
            for (int pier = 0; pier <= across; pier += 3) {
                const Vec2 c = a + (b - a) * (float(pier) / float(across));
                m.with(CONCRETE, m.wall_color).moulding({c - way * 0.28f, c - way * 0.28f + out * 0.5f, c + way * 0.28f + out * 0.5f, c + way * 0.28f}, {{0, foot}, {0, top + 0.6f}}, false);
            }
            continue;
        }
        // Style 1 has a slab on every floor, style 0 on every fourth: with 12 floors, on 4 and 8.
        // Foot and top stay free.
        const int floors = bays(top - foot, STOREY), every = style == 1 ? 1 : 4;
        for (int f = every; f < floors; f += every) {
            const float y = foot + float(f) * (top - foot) / float(floors);
            if (style == 1) m.trim();
            else m.with(METAL, m.trim_color * 0.8f, 0, 200);
            m.moulding({a, b}, {{0, y - 0.1f}, {0.22f, y - 0.1f}, {0.22f, y + 0.14f}, {0, y + 0.14f}}, false);
        }
    }
}

void crown(Mason& m, const Path& ring, float top, bool far) {
    m.trim().moulding(ring, {{0.25f, top - 0.6f}, {0.25f, top + 1.2f}, {-0.2f, top + 1.2f}, {-0.2f, top + 0.1f}}, true);
    m.neon(ring, 0.27f, top + 0.25f, 0.5f, true, false);
    m.with(GRAVEL, {1, 1, 1}).slab(ring, top + 0.1f);
    const float x = std::abs(ring[0].x) * 0.42f, z = std::abs(ring[0].y) * 0.42f;
    m.with(LOUVRE, m.trim_color).box({-x, top, -z}, {x, top + 3.2f, z}, "y");
    if (far) return;
    m.with(METAL, {0.85f, 0.3f, 0.3f}).turned({0, top + 3.2f, 0}, {{0.3f, 0}, {0.1f, 7}, {0, 11}}, 5);
    m.with(PLAIN, {1, 0.1f, 0.1f}, 255).box({-0.25f, top + 10.6f, -0.25f}, {0.25f, top + 11.1f, 0.25f});
}

}  // namespace

void tower(Mason& m, bool far) {
    const int style = int(m.luck(1) * 3);
    // The parapet in `crown` rises 1.2 m above `top` and so ends at the height of the lot. For
    // 61.2 m, `top` is 60 and `waist` 41.3.
    const float top = m.lot.height - 1.2f, waist = LOBBY + (top - LOBBY) * 0.66f;
    const float in = top - waist > 6 && style != 1 ? 2.2f : 0;
    const Path wide = rectangle(m.lot.width, m.lot.depth), slim = rectangle(m.lot.width - in * 2, m.lot.depth - in * 2);
    lobby(m, LOBBY, far);
    shaft(m, wide, LOBBY, waist, FACES[style], 0);
    if (top - waist > 1) shaft(m, slim, waist, top, FACES[style], 100);
    // Closes the ledge left where the upper shaft steps back by 2.2 m.
    if (in > 0) m.with(GRAVEL, {1, 1, 1}).slab(wide, waist);
    crown(m, top - waist > 1 ? slim : wide, top, far);
    if (far) return;
    relief(m, wide, LOBBY, waist, style);
    if (top - waist > 1) relief(m, slim, waist, top, style);
    m.neon(wide, 0.02f, LOBBY - 0.4f, 0.14f, true);
    m.note_roof(top + 0.1f, in + m.x() * 0.2f);
    const Vec2 half{m.x() - in, m.z() - in};
    // Has to follow `note_roof`, as it replaces the spots. With a half width of 10 m a spot lies
    // at 7.1 with 2.7 m of room, thus from 4.4 to 9.8: clear of the machines, which end at 4.2,
    // and of the parapet.
    m.notes.billboard = {}, m.notes.spots.clear();
    for (const Vec2 part : {Vec2{-0.71f, -0.71f}, {0.71f, -0.71f}, {0.71f, 0.71f}, {-0.71f, 0.71f}, {0, 0.71f}})       // around the machines in the middle
        m.notes.spots.push_back({{part.x * half.x, part.y * half.y}, std::min(half.x, half.y) * 0.27f});
    // Needs a first block in the notes already. It is cut off at the waist if the tower steps
    // back, and a slimmer block goes on from there.
    m.notes.blocks.front().to = in > 0 ? waist : top;
    if (in > 0) m.solid(half * -1, half, top, waist);
    m.solid(half * -0.42f, half * 0.42f, top + 3.2f, top);
}

// Lower, with bands or stripes of windows, and a sign where the firm can afford one.
void office(Mason& m, bool far) {
    const int style = 1 + int(m.luck(1) * 2);
    const float ground = m.lot.height > 14 ? LOBBY : 3.8f, top = m.lot.height - 0.9f;
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    if (!shops_in(m.lot).empty()) {
        m.shops(ground, far);
        for (size_t k = 1; k < 4; ++k) m.pieced(ring[k], ring[(k + 1) % 4], 0, ground, YARD_PIECES, 3.6f, int(k) * 20);
    } else {
        lobby(m, ground, far);
    }
    shaft(m, ring, ground, top, FACES[style], 0);
    m.flat_roof(ring, top, 0.9f, far);
    if (far) return;
    relief(m, ring, ground, top, style);
    if (m.luck(2) < 0.5f) m.neon({{-m.x(), m.z()}, {m.x(), m.z()}}, 0.02f, top + 0.4f, 0.18f, false);
}

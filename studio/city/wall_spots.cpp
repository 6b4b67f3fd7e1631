/*
 * Gives the look of a wall or a window at one point: colour, how far the house's colour applies,
 * height, roughness and share of glass. wall_spot takes metres along and up a wall, works out a
 * fine and a wide layer of noise and hands on what the painter of that material needs. window_spot
 * takes parts of a picture, 0 to 1 each way; many of its windows go through framing, which finds
 * frame and bars, and framed, which turns that into a Spot. Some of them call wall_spot for the
 * wall around. No state is kept here between calls.
 */
#include "studio/city/noise.h"
#include "studio/city/surfaces.h"

// Walls, painted things, and windows.

namespace {

float frac(float v) { return v - std::floor(v); }

Spot stucco(float fine, float wide) {                // trowelled: soft ridges, rain has washed it a little
    return {Color{0.97f, 0.96f, 0.95f} * (0.975f + 0.022f * fine + 0.03f * wide), 1, 0.0020f * fine + 0.004f * wide, 0.88f};
}

Spot concrete(float x, float y, float fine, float wide) {    // cast between boards, with the holes of the ties
    const float board = std::abs(frac(y / 0.5f) - 0.5f) * 0.5f, line = smoothstep(0.240f, 0.249f, board);
    // Tie holes lie in the middle of every 0.75 m along, and upwards at 0.25 of every metre, the
    // middle of every second board.
    const float hx = frac(x / 0.75f) * 0.75f - 0.375f, hy = frac(y) - 0.25f, hole = smoothstep(0.028f, 0.018f, std::hypot(hx, hy));
    return {Color{0.86f, 0.855f, 0.84f} * (0.96f + 0.05f * fine + 0.08f * wide - 0.10f * line - 0.35f * hole), 1,
            0.002f * fine - 0.003f * line - 0.01f * hole, 0.85f};
}

Spot gravel(float u, float v, float wide) {
    const Pebble p = pebbles(u, v, 70, 20);
    return {Color{0.62f, 0.60f, 0.57f} * (0.75f + 0.35f * p.id + 0.12f * wide - 0.25f * smoothstep(0.15f, 0.0f, p.border)), 1,
            0.02f * smoothstep(0.0f, 0.3f, p.border), 0.95f};
}

Spot terrazzo(float x, float y) {
    const Pebble p = pebbles(x / 3, y / 3, 90, 30);
    const float chip = p.id > 0.45f ? smoothstep(0.02f, 0.10f, p.border) : 0;
    const Color stone = p.id > 0.75f ? Color{0.55f, 0.50f, 0.50f} : Color{0.80f, 0.62f, 0.58f};
    // Distance to the nearest line of a 1.5 m grid, in parts of 1.5: the brass is full up to
    // 0.003, or 4.5 mm, and gone at 0.006, or 9 mm.
    const float brass = std::min(std::abs(x / 1.5f - std::round(x / 1.5f)), std::abs(y / 1.5f - std::round(y / 1.5f)));
    Spot s{lerp(Color{0.95f, 0.93f, 0.90f}, stone, chip * 0.38f), 1, 0, 0.25f};
    s.color = lerp(s.color, {0.55f, 0.45f, 0.25f}, smoothstep(0.006f, 0.003f, brass));
    return s;
}

Spot metal(float u, float v, float fine, float wide) {       // painted, chalky where the sun reaches, rust in few spots
    const float rust = smoothstep(0.42f, 0.62f, cloudy(u, v, 10, 4, 41) + 0.1f * fine);
    const Color paint = Color{0.93f, 0.93f, 0.93f} * (0.95f + 0.04f * wide + 0.02f * fine);
    return {lerp(paint, {0.46f, 0.27f, 0.16f}, rust * 0.8f), 1 - rust, 0.001f * rust, lerp(0.42f + 0.1f * wide, 0.9f, rust)};
}

Spot wood(float u, float v, float y) {
    const int plank = int(y / 0.125f);
    // A chance shift for each plank keeps the grain from running on across the gap; v * 12
    // squeezes it upwards into long fibres along x.
    const float grain = cloudy(u + chance(plank, 0, 51), v * 12, 8, 5, 52), across = frac(y / 0.125f) * 0.125f;
    const float gap = smoothstep(0.012f, 0.004f, std::min(across, 0.125f - across));
    return {Color{0.93f, 0.91f, 0.88f} * (0.85f + 0.12f * chance(plank, 1, 53) + 0.16f * grain - 0.5f * gap), 1, 0.002f * grain - 0.01f * gap, 0.7f};
}

// Square pieces with joints between them.
struct Tile { int i, j; float fx, edge; };
Tile tile(float x, float y, float size) {
    // int cuts towards zero, so x and y must not be negative: -0.05 and 0.05 would fall into the
    // same tile. `edge` is 0 at a joint and 0.5 in the middle, in parts of the tile.
    const int i = int(x / size), j = int(y / size);
    const float fx = frac(x / size), fy = frac(y / size);
    return {i, j, fx, std::min({fx, 1 - fx, fy, 1 - fy})};
}

Spot tiles(float x, float y) {                       // glazed, 10 cm, each a little different
    const Tile t = tile(x, y, 0.1f);
    const float joint = smoothstep(0.05f, 0.02f, t.edge);
    // The last part of the height grows with t.fx by an amount that chance picks for the tile, so
    // each leans a little to the left or right. The joint has tint 0 and stays grey on a wall of
    // whatever colour.
    return {lerp(Color{0.96f, 0.96f, 0.96f} * (0.90f + 0.10f * chance(t.i, t.j, 71)), {0.75f, 0.73f, 0.70f}, joint), 1 - joint,
            0.004f * smoothstep(0, 0.12f, t.edge) + 0.003f * (chance(t.i, t.j, 72) - 0.5f) * t.fx, lerp(0.12f, 0.9f, joint)};
}

Spot glass_block(float x, float y) {                 // 20 cm, thick and wavy, mortar between
    const Tile t = tile(x, y, 0.2f);
    const float joint = smoothstep(0.07f, 0.04f, t.edge), wave = 0.5f + 0.5f * std::sin(x * 95 + 2 * std::sin(y * 60));
    return {lerp(Color{0.80f, 0.92f, 0.92f} * (0.82f + 0.12f * wave + 0.08f * chance(t.i, t.j, 75)), {0.90f, 0.89f, 0.86f}, joint), 1 - joint,
            0.012f * smoothstep(0, 0.3f, t.edge) + 0.002f * wave, lerp(0.08f, 0.9f, joint)};
}

Spot brick(float x, float y, float fine, float wide) {       // painted over long ago
    constexpr float COURSE = 0.1f, LENGTH = 0.3f;
    const int row = int(y / COURSE);
    const float shifted = x / LENGTH + float(row % 2) * 0.5f, fx = frac(shifted), fy = frac(y / COURSE);
    const float joint = smoothstep(0.012f, 0.006f, std::min(std::min(fx, 1 - fx) * LENGTH, std::min(fy, 1 - fy) * COURSE));
    // Ten bricks make 3 m, and wrapped gives both halves of a brick cut there the same tone: in
    // row 1, x = 2.9 falls in brick 10, which becomes 0, the brick at x = 0.05.
    const float tone = 0.86f + 0.14f * chance(wrapped(int(std::floor(shifted)), 10), row, 96);
    return {Color{0.96f, 0.93f, 0.91f} * (tone + 0.04f * fine + 0.06f * wide - 0.28f * joint), 1, 0.002f * fine - 0.008f * joint, 0.9f};
}

Spot corrugated(float x, float fine, float wide, float u, float v) {
    const float wave = 0.5f + 0.5f * std::cos(x * 2 * PI / 0.15f), rust = smoothstep(0.35f, 0.6f, cloudy(u, v * 0.5f, 6, 4, 98) + 0.1f * fine);
    return {lerp(Color{0.95f, 0.95f, 0.95f} * (0.70f + 0.28f * wave + 0.05f * wide), {0.50f, 0.30f, 0.19f}, rust * 0.3f), 1 - rust * 0.15f, 0.02f * wave, 0.55f};
}

Spot bark(float u, float v, float y, float fine, float wide) {       // palm: rings where the fronds fell
    // A saw-tooth: it rises over 0.15 m and drops at once, which makes the step of a ring in the
    // height, dark just above the drop. Noise bends the rings.
    const float f = frac(y / 0.15f + 0.25f * cloudy(u, v, 6, 3, 81));
    return {Color{0.90f, 0.88f, 0.85f} * (0.80f + 0.15f * fine + 0.12f * wide - 0.30f * smoothstep(0.22f, 0.02f, f)), 1, 0.02f * f, 0.92f};
}

Spot keystone(float x, float y, float fine, float wide) {            // sawn coral stone in courses
    const int j = int(y / 0.5f);
    // Blocks are 1 m long, so fx is already in metres, while fy needs the factor 0.5 in the next
    // line. Further down, % 3 gives both halves of a block cut at 3 m the same tone.
    const float shifted = x + float(j % 2) * 0.5f, fx = frac(shifted), fy = frac(y / 0.5f);
    const float joint = smoothstep(0.012f, 0.005f, std::min(std::min(fx, 1 - fx), std::min(fy, 1 - fy) * 0.5f));
    const Pebble pore = pebbles(x / 3 + 0.01f * fine, y / 3, 84, 91);
    const float hole = smoothstep(0.42f, 0.12f, pore.middle + 0.25f * fine) * smoothstep(0.70f, 0.95f, pore.id + 0.35f * wide);
    const float tone = 0.93f + 0.07f * chance(int(std::floor(shifted)) % 3, j, 92) + 0.06f * wide;
    return {Color{0.95f, 0.90f, 0.82f} * (tone - 0.20f * hole - 0.25f * joint), 1, -0.005f * hole - 0.008f * joint, 0.9f};
}

// ---- windows

struct Pane { float frame; int columns, rows; float bar; };          // parts of the window

constexpr Color WHITE{0.93f, 0.92f, 0.90f}, STEEL{0.62f, 0.64f, 0.66f}, DARK{0.16f, 0.15f, 0.17f}, BRASS{0.90f, 0.74f, 0.36f};

// 1 on frame and bars, 0 on the glass.
float framing(float x, float y, Pane p) {
    float solid = smoothstep(p.frame + 0.004f, p.frame - 0.004f, std::min({x, 1 - x, y, 1 - y}));
    // Bars split the space inside the frame evenly: with a frame of 0.045 and 4 rows the first is
    // at 0.045 + 0.91 / 4 = 0.2725. A count of 1 gives no bar, and max lets bars and frame cross
    // without adding up.
    const auto bars = [&](float t, int n) {
        for (int k = 1; k < n; ++k)
            solid = std::max(solid, smoothstep(p.bar + 0.003f, p.bar - 0.003f, std::abs(t - p.frame - (1 - 2 * p.frame) * float(k) / float(n))));
    };
    bars(x, p.columns), bars(y, p.rows);
    return solid;
}

Spot framed(float solid, Color frame, float tint = 0, float rough = 0.45f) {
    // 1 - solid is the share of glass. Tint and height are scaled by the same `solid`, so both are
    // 0 on the glass, which is dark and almost smooth.
    return {lerp(Color{0.10f, 0.12f, 0.14f}, frame, solid), tint * solid, 0.02f * solid, lerp(0.04f, rough, solid), 1 - solid};
}

float bar_at(float v, float at, float half) { return smoothstep(half + 0.006f, half, std::abs(v - at)); }

// The same window where the near house has it, with the wall around. `ledge` paints the one above, and its shade.
Spot in_wall(float x, float y, Vec2 low, Vec2 high, Pane pane, bool ledge) {
    // With high.y at 0.76 the ledge runs from 0.795 to 0.845 and across the whole width, so it
    // joins those of its neighbours.
    if (ledge && y > high.y + 0.035f && y < high.y + 0.085f) return {{0.97f, 0.96f, 0.93f}, 0, 0.1f};
    // Shade starts 0.20 below the window's top and takes 0.45 of the light right under the ledge;
    // it is applied last, to wall and window alike.
    const float shade = ledge && y < high.y + 0.035f ? 1 - 0.45f * smoothstep(high.y - 0.20f, high.y + 0.03f, y) : 1;
    const bool inside = x > low.x && x < high.x && y > low.y && y < high.y;
    Spot s = inside ? framed(framing((x - low.x) / (high.x - low.x), (y - low.y) / (high.y - low.y), pane), WHITE) : wall_spot(STUCCO, x * 3, y * 3);
    s.color = s.color * shade;
    return s;
}

Spot shop_door(float x, float y) {
    Spot s = framed(std::max({framing(x, y, {0.05f, 2, 1, 0.028f}), bar_at(y, 0.80f, 0.012f), smoothstep(0.17f, 0.16f, y)}), STEEL, 0, 0.3f);
    const bool handle = std::abs(std::abs(x - 0.5f) - 0.065f) < 0.012f && std::abs(y - 0.42f) < 0.13f;
    if (handle) s = {BRASS, 0, 0.05f, 0.2f};
    return s;
}

Spot hotel_door(float x, float y) {                  // two leaves with half a porthole each
    const float leaf = std::abs(x - 0.5f);
    float solid = std::max(framing(x, y, {0.04f, 2, 1, 0.010f}), bar_at(y, 0.78f, 0.010f));
    // Solid outside a circle around the middle of the door, so one round window is left, cut in
    // two by the bar at x = 0.5. Above 0.78 the test is skipped and the pane stays glass.
    if (y < 0.78f) solid = std::max(solid, smoothstep(0.27f, 0.28f, std::hypot(leaf, (y - 0.45f) * 1.15f)));
    if (leaf > 0.03f && leaf < 0.055f && std::abs(y - 0.42f) < 0.12f) return {BRASS, 0, 0.02f, 0.2f};
    return framed(solid, {0.90f, 0.88f, 0.84f}, 1, 0.3f);
}

Spot tower_grid(float x, float y) {                  // glass from slab to slab, the lower fifth hides the floor
    const float frame = std::max(smoothstep(0.020f, 0.012f, std::min(x, 1 - x)), smoothstep(0.016f, 0.010f, std::min({y, 1 - y, std::abs(y - 0.24f)})));
    if (y < 0.24f && frame < 0.5f) return {{0.62f, 0.66f, 0.72f}, 1, 0, 0.08f, 0.35f};       // a coloured panel, as shiny as the panes
    return framed(frame, STEEL, 0, 0.3f);
}

Spot tower_ribbon(float x, float y) {                // a pale band of wall, then a band of dark glass
    if (y < 0.44f) {
        Spot s = wall_spot(STUCCO, x * 3, y * 3);
        s.height = 0.06f, s.color = s.color * (1 - 0.15f * smoothstep(0.03f, 0.0f, y));
        return s;
    }
    Spot s = framed(std::max(smoothstep(0.024f, 0.014f, std::min(x, 1 - x)), smoothstep(0.022f, 0.014f, std::min(1 - y, y - 0.44f))), DARK, 0, 0.3f);
    s.color = s.color * (1 - 0.5f * smoothstep(0.90f, 1.0f, y));
    return s;
}

Spot tower_stripes(float x, float y) {               // piers from top to bottom, narrow dark windows between
    const float pier = std::abs(x - 0.5f);
    // Each picture has 0.19 of a pier on either side; next to another such picture they make one
    // of 0.38.
    if (pier > 0.31f) {
        Spot s = wall_spot(CONCRETE, x * 3, y * 3);
        s.height = 0.12f, s.color = s.color * 1.05f;
        return s;
    }
    if (y < 0.30f) return {{0.30f, 0.29f, 0.31f}, 1, 0, 0.3f};
    return framed(std::max(smoothstep(0.28f, 0.29f, pier), smoothstep(0.02f, 0.014f, std::min(1 - y, y - 0.30f))), DARK, 0, 0.3f);
}

}  // namespace

Spot wall_spot(int wall, float x, float y) {
    const float u = x / WALL_TILE, v = y / WALL_TILE;
    // Seeds ten apart, plus 5 for the wide layer, give each kind of wall its own pattern. Both
    // layers are worked out before the switch, even for kinds that do not use them.
    const float fine = cloudy(u, v, 64, 3, wall * 10), wide = cloudy(u, v, 3, 4, wall * 10 + 5);
    switch (wall) {
        case STUCCO: return stucco(fine, wide);
        case CONCRETE: return concrete(x, y, fine, wide);
        case GRAVEL: return gravel(u, v, wide);
        case TERRAZZO: return terrazzo(x, y);
        case METAL: return metal(u, v, fine, wide);
        case WOOD: return wood(u, v, y);
        case TILES: return tiles(x, y);
        case BARK: return bark(u, v, y, fine, wide);
        case KEYSTONE: return keystone(x, y, fine, wide);
        case LOUVRE: return {Color{0.95f, 0.95f, 0.95f} * (0.45f + 0.55f * smoothstep(0, 0.45f, frac(y / 0.1f))), 1, 0.03f * frac(y / 0.1f), 0.5f};
        case CANVAS: return {Color{0.95f, 0.94f, 0.92f} * (0.96f + 0.04f * fine), float(wrapped(int(std::floor(x / 0.3f)), 2)), 0.001f * fine, 0.9f};
        case CORRUGATED: return corrugated(x, fine, wide, u, v);
        case GLASS_BLOCK: return glass_block(x, y);
        case BRICK: return brick(x, y, fine, wide);
        default: return {{0.97f, 0.97f, 0.97f}, 1, 0, 0.5f};         // PLAIN
    }
}

Spot window_spot(int wall, float x, float y) {
    switch (wall) {
        case HOTEL_WINDOW: return framed(framing(x, y, {0.045f, 2, 4, 0.012f}), WHITE);
        case RIBBON_WINDOW: return framed(framing(x, y, {0.02f, 1, 4, 0.014f}), WHITE);
        case TOWN_WINDOW: return framed(framing(x, y, {0.06f, 2, 2, 0.022f}), WHITE);
        case LOBBY_WINDOW: return framed(std::max({framing(x, y, {0.025f, 1, 1, 0}), bar_at(y, 0.72f, 0.007f), bar_at(y, 0.78f, 0.007f)}), {0.80f, 0.66f, 0.40f}, 0, 0.3f);
        case SHOP_WINDOW: return framed(std::max(framing(x, y, {0.022f, 1, 1, 0}), bar_at(y, 0.80f, 0.010f)), STEEL, 0, 0.3f);
        case SHOP_DOOR: return shop_door(x, y);
        case HOTEL_DOOR: return hotel_door(x, y);
        case TOWER_GRID: return tower_grid(x, y);
        case TOWER_RIBBON: return tower_ribbon(x, y);
        case TOWER_STRIPES: return tower_stripes(x, y);
        // Frame and panes have to stay like those of HOTEL_WINDOW, or the window would change its
        // look with distance.
        case HOTEL_FAR: return in_wall(x, y, {0.18f, 0.29f}, {0.82f, 0.76f}, {0.045f, 2, 4, 0.014f}, true);
        case RIBBON_FAR: return in_wall(x, y, {0, 0.29f}, {1, 0.76f}, {0.02f, 1, 4, 0.014f}, true);
        case TOWN_FAR: return in_wall(x, y, {0.26f, 0.25f}, {0.74f, 0.75f}, {0.06f, 2, 2, 0.022f}, false);
        // Four numbers in a row from TOWN_SIDE on belong to side_window, which gets 0 to 3.
        case TOWN_SIDE: case TOWN_SIDE + 1: case TOWN_SIDE + 2: case TOWN_SIDE + 3: return side_window(wall - TOWN_SIDE, x, y);
        default: return in_wall(x, y, {0.03f, 0.12f}, {0.97f, 0.72f}, {0.02f, 2, 1, 0.01f}, false);       // SHOP_FAR
    }
}

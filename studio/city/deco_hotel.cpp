/*
 * Builds one hotel into a Mason from the size of its lot and three draws of luck. shape_of fixes
 * the bends and the kind of middle part first; the other parts start from those points, so that
 * walls, ledges and roof meet. The ground floor comes before the upper floors, because it borrows
 * the Mason's wall layer and colour and sets them again at its end. The far version follows the
 * same shape with fewer pieces and stops before the lights, solids and ledges added here.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

#include <algorithm>

// Beach hotel of the thirties, painted in the eighties: rounded corners, ledges above the windows, something proud in the
// middle, neon along the edges. Shops left and right of the lobby.

namespace {

constexpr float GROUND = 3.9f, CORNER = 3, PARAPET = 0.9f, BAY = 2.5f;
constexpr float PYLON = 3.4f;                        // m: width of the middle part, which holds the door
constexpr Opening CAFE{0, 0.7f, 2.9f, LOBBY_WINDOW, 0.15f};          // round the bends of the ground floor
constexpr Opening WINDOW{1.55f, 0.90f, 2.36f, HOTEL_WINDOW}, BEND{0, 0.90f, 2.36f, RIBBON_WINDOW, 0.15f};

enum Middle { FINS, STEPS, BALCONIES };              // what rises above the door

struct Shape {
    float corner, front;                             // radius; half of the straight part of the front
    Path outline, left, right;                       // the whole; its two round corners
    Middle middle;
    Vec2 back_left, back_right;
};

Shape shape_of(const Mason& m, bool far) {
    constexpr float SHOP = 4;                        // m: the least that is left for one on each side of the door
    const float r = std::clamp(m.x() - PYLON / 2 - SHOP, 0.8f, CORNER);
    const int steps = far ? 2 : 4;
    // luck(2) is cut into thirds: 0.5 gives 1.5, hence STEPS. It has to stay below 1, or the
    // number falls outside the enum.
    Shape s{r, m.x() - r, rounded(rectangle(m.lot.width, m.lot.depth), {r, r, 0, 0}, steps), {}, {}, Middle(int(m.luck(2) * 3)), {-m.x(), -m.z()}, {m.x(), -m.z()}};
    // Counts on an outline that begins with the left front bend and goes on with the right one,
    // steps + 1 points each: 0 to 4 and 5 to 9 near, 0 to 2 and 3 to 5 far.
    s.left.assign(s.outline.begin(), s.outline.begin() + steps + 1);
    s.right.assign(s.outline.begin() + steps + 1, s.outline.begin() + 2 * (steps + 1));
    return s;
}

// The last argument numbers the windows, and near and far begin each stretch of wall with the same
// number. Between the two halves of the front one number stays free, the one that deco_hotel hands
// to balconies().
void upper_floors(Mason& m, const Shape& h, const Storeys& s, bool far) {
    const float half = PYLON / 2, z = m.z();
    const int front = bays(h.front - half, BAY), side = bays(m.lot.depth - h.corner, BAY);
    if (far) {
        m.flat_windows({-h.front, z}, {-half, z}, s.ground, s.each, s.count, front, HOTEL_FAR, 0);
        m.flat_windows({half, z}, {h.front, z}, s.ground, s.each, s.count, front, HOTEL_FAR, front + 1);
        // Two pieces, because a far bend has three points. Change the far steps in shape_of and
        // this loop, like the one in ground_floor, no longer fits.
        for (int k = 0; k < 2; ++k) {
            m.flat_windows(h.left[k], h.left[k + 1], s.ground, s.each, s.count, 2, RIBBON_FAR, 40 + 2 * k);
            m.flat_windows(h.right[k], h.right[k + 1], s.ground, s.each, s.count, 2, RIBBON_FAR, 44 + 2 * k);
        }
    } else {
        m.windows({-h.front, z}, {-half, z}, s.ground, s.each, s.count, front, WINDOW, 0);
        m.windows({half, z}, {h.front, z}, s.ground, s.each, s.count, front, WINDOW, front + 1);
        m.ribbon(h.left, s.ground, s.each, s.count, BEND, 40), m.ribbon(h.right, s.ground, s.each, s.count, BEND, 44);
    }
    m.flat_windows(h.right.back(), h.back_right, s.ground, s.each, s.count, side, HOTEL_FAR, 50);
    m.flat_windows(h.back_right, h.back_left, s.ground, s.each, s.count, bays(m.lot.width, BAY), HOTEL_FAR, 70);
    m.flat_windows(h.back_left, h.left.front(), s.ground, s.each, s.count, side, HOTEL_FAR, 90);
}

// Ledges run round the corners above every row of windows, with neon under the highest.
void ledges(Mason& m, const Shape& h, const Storeys& s) {
    // The left bend runs from the side to the front, the right one from the front to the side. So
    // the back corner goes before the one and after the other, and both paths stop at the middle
    // part, which keeps its own face.
    Path left = h.left, right = h.right;
    left.insert(left.begin(), h.back_left), left.push_back({-PYLON / 2, m.z()});
    right.insert(right.begin(), {PYLON / 2, m.z()}), right.push_back(h.back_right);
    for (int f = 0; f < s.count; ++f) {
        // WINDOW and BEND share their upper edge, so one height serves the straight walls and the
        // bends.
        const float y = s.ground + float(f) * s.each + WINDOW.high + 0.10f;
        for (const Path* path : {&left, &right}) {
            m.trim().moulding(*path, {{0, y}, {0.58f, y + 0.02f}, {0.58f, y + 0.14f}, {0, y + 0.17f}}, false);
            if (f == s.count - 1) m.neon(*path, 0.585f, y + 0.045f, 0.06f, false);
        }
        for (const Path* path : {&h.left, &h.right})     // speed lines below the windows of the corners
            for (int k = 0; k < 2; ++k) {
                // Counted down from the ledge, which lies 2.46 m above the floor: the lines begin
                // at 0.44 and 0.27 m, both below the sill at 0.90.
                const float low = y - 2.02f - float(k) * 0.17f;
                m.with(STUCCO, lerp(m.neon_color, m.trim_color, 0.45f)).moulding(*path, {{0.03f, low}, {0.03f, low + 0.08f}}, false, 0.5f);
            }
    }
}

void ground_floor(Mason& m, const Shape& h, bool far) {
    const float half = PYLON / 2, z = m.z();
    m.wall_layer = KEYSTONE;
    // Kept until the pale ground floor is done; the storeys above are painted with it.
    const Color paint = m.wall_color;
    m.wall_color = {0.98f, 0.95f, 0.92f};
    m.shops(-h.front, -half, GROUND, far), m.shops(half, h.front, GROUND, far);
    m.windows({-half, z}, {half, z}, 0, GROUND, 1, 1, {2.6f, 0.02f, 2.75f, HOTEL_DOOR, far ? 0.1f : 0.45f}, 160, 0.8f);
    if (far) {
        for (const Path* corner : {&h.left, &h.right}) m.wall(0.8f).moulding(*corner, {{0, 0}, {0, GROUND}}, false, 0.5f);
        m.with(LOBBY_WINDOW, m.trim_color);
        for (const auto& [corner, first] : {std::pair{&h.left, 150.0f}, {&h.right, 154.0f}})
            for (int k = 0; k < 2; ++k) {
                // The glass stands 2 cm before the wall. Both pieces shift in one direction, from
                // the middle of the lot to the middle of the bend; with a direction each they
                // would part where they meet.
                const Vec2 out = unit((*corner)[1]) * 0.02f, a = (*corner)[k] + out, b = (*corner)[k + 1] + out;
                const float number = first + 2 * float(k);
                m.quad({a.x, CAFE.low, a.y}, {b.x, CAFE.low, b.y}, {b.x, CAFE.high, b.y}, {a.x, CAFE.high, a.y}, {number, 0}, {number + 2, 1});
            }
    } else {
        m.ribbon(h.left, 0, GROUND, 1, CAFE, 150), m.ribbon(h.right, 0, GROUND, 1, CAFE, 154);
        m.notes.doors.push_back({{0, z}, {0, 1}});
    }
    m.low_wall(h.right.back(), h.back_right, GROUND, far), m.low_wall(h.back_right, h.back_left, GROUND, far);
    m.low_wall(h.back_left, h.left.front(), GROUND, far);
    // The colour returns to what it was, but the layer becomes STUCCO whatever it was before.
    // Walls that should be KEYSTONE must come above this line.
    m.wall_layer = STUCCO, m.wall_color = paint;

    // Warm lamps under the canopy, cool neon above it: the door must look like the place to be.
    const float out = half + 0.7f;
    m.trim().box({-out, GROUND - 0.5f, z}, {out, GROUND - 0.12f, z + 2.1f}, "z");
    m.neon({{-out, z}, {-out, z + 2.1f}, {out, z + 2.1f}, {out, z}}, 0.005f, GROUND - 0.36f, 0.08f, false, false);
    if (far) return;
    for (const float x : {-1.1f, 1.1f}) {
        // 1 cm below the underside of the canopy, with the corners in the order that turns the
        // face down.
        m.with(PLAIN, WARM, 230).quad({x - 0.15f, GROUND - 0.51f, z + 0.9f}, {x + 0.15f, GROUND - 0.51f, z + 0.9f}, {x + 0.15f, GROUND - 0.51f, z + 1.2f}, {x - 0.15f, GROUND - 0.51f, z + 1.2f});
        m.light({x, 2.5f, z + 1.4f}, WARM, 2.4f);
    }
    for (float x = -h.front; x <= h.front; x += 4) m.light({x, GROUND + 0.7f, z + 1}, m.neon_color, 0.5f);
}

// Three boxes, each slimmer, higher and further out than the one behind, and a line of neon up the last.
void steps(Mason& m, const Storeys& s, bool far) {
    const float z = m.z(), top = s.top();
    for (int k = 0; k < 3; ++k) {
        // From box to box the half width goes 1.7, 1.15, 0.6, the height above s.top() 1.2, 2.3,
        // 3.4 and the face 0.22, 0.42, 0.62 m before the front.
        const float half = PYLON / 2 - 0.55f * float(k), high = top + 1.2f + 1.1f * float(k), out = z + 0.22f + 0.2f * float(k);
        (k == 1 ? m.trim() : m.wall()).box({-half, s.ground - 0.1f, z - 0.9f + 0.2f * float(k)}, {half, high, out}, "y");
        const float wide = far ? 0.05f : 0.03f;
        for (const float x : {-half + 0.09f, half - 0.09f})
            m.with(PLAIN, m.neon_color, 255).quad({x - wide, s.ground + 0.4f, out + 0.02f}, {x + wide, s.ground + 0.4f, out + 0.02f}, {x + wide, high - 0.2f, out + 0.02f}, {x - wide, high - 0.2f, out + 0.02f});
    }
    if (far) return;
    for (float y = s.ground + 1; y < top + 3; y += 4) m.light({0, y, z + 1.4f}, m.neon_color, 0.8f);
    // One solid for all three boxes: as wide as the first, as high as the second.
    m.solid({-PYLON / 2, z - 0.9f}, {PYLON / 2, z + 0.3f}, top + 2.3f, s.ground);
}

// One above the other, round like a ship's bridge.
void balconies(Mason& m, const Storeys& s, int window, bool far) {
    constexpr float OUT = 1.1f;
    const float half = PYLON / 2, z = m.z();
    const Vec2 left{-half, z}, right{half, z};
    if (far) m.flat_windows(left, right, s.ground, s.each, s.count, 1, HOTEL_FAR, window);
    else m.windows(left, right, s.ground, s.each, s.count, 1, {2.2f, 0.15f, 2.36f, HOTEL_WINDOW}, window);
    Path edge;
    const int parts = far ? 3 : 8;
    for (int k = 0; k <= parts; ++k) {
        const float turn = PI * float(k) / float(parts);
        // The power pushes the curve outwards: at an eighth of the half turn it is 0.56 m out
        // instead of 0.42. At the last point the sine can fall a hair below zero, and pow would
        // make NaN of that; hence the max.
        edge.push_back({-std::cos(turn) * (half - 0.1f), z + std::pow(std::max(std::sin(turn), 0.0f), 0.7f) * OUT});
    }
    for (int f = 0; f < s.count; ++f) {
        const float y = s.ground + float(f) * s.each + 0.1f;
        m.trim().moulding(edge, {{0, y - 0.18f}, {0, y + 0.9f}}, false, 0.5f);
        if (far) continue;
        m.trim(0.8f).moulding(edge, {{0, y + 0.9f}, {-0.12f, y + 0.9f}, {-0.12f, y}}, false, 0.5f);
        m.trim(0.6f).slab(edge, y), m.slab(edge, y - 0.18f, false);
        m.with(STUCCO, lerp(m.neon_color, m.trim_color, 0.45f)).moulding(edge, {{0.02f, y + 0.45f}, {0.02f, y + 0.6f}}, false, 0.5f);
        // A plain box round the oval, filled up to the rail, so its corners reach beyond the edge
        // one sees.
        m.solid({-half, z}, {half, z + OUT}, y + 0.9f, y - 0.18f);
    }
}

// Fins that climb over the roof, H O T E L between them, one letter below the other.
void fins(Mason& m, const Storeys& s, bool far) {
    const float half = PYLON / 2, z = m.z(), top = s.top(), high = top + 3.6f, face = z + 0.55f;
    m.wall().box({-half, s.ground - 0.1f, z - 0.9f}, {half, top + 1.9f, z + 0.3f}, "y");
    for (const float x : {-1.35f, 1.35f}) {
        // From afar the fins themselves are left out and their neon alone marks them, in the same
        // place but wider.
        if (!far) m.trim().box({x - 0.16f, s.ground + 0.2f, z + 0.28f}, {x + 0.16f, high, face}, "y");
        const float wide = far ? 0.06f : 0.035f;
        m.with(PLAIN, m.neon_color, 255).quad({x - wide, s.ground + 0.5f, face + 0.02f}, {x + wide, s.ground + 0.5f, face + 0.02f}, {x + wide, high - 0.1f, face + 0.02f}, {x - wide, high - 0.1f, face + 0.02f});
    }
    constexpr Color CREAM{1, 0.93f, 0.80f};
    // Five pitches must fit between the roof and the storey below the letters. With 6.2 m from
    // s.ground to the top, 6.0 / 5 makes the pitch 1.2 and the letter 0.94; the last one is then
    // set 1.6 m above s.ground. Tall houses stop at letters of 1.35 m.
    const float letter = std::min(1.35f, (top + 1.2f - s.ground - 1.4f) / 5 * 0.78f), pitch = letter / 0.78f;
    for (int k = 0; k < 5; ++k)
        m.letters(fit(block(std::string(1, "HOTEL"[k]), far ? 0 : 1), {0, top + 1.4f - float(k + 1) * pitch}, letter, letter * 0.75f), {0, 0, face - 0.12f}, 0, CREAM, far ? 0.16f : 0.11f, !far);
    if (far) return;
    m.solid({-half, z - 0.9f}, {half, z + 0.3f}, top + 1.9f, s.ground);
    for (float y = s.ground + 1; y < high; y += 4) m.light({0, y, face + 0.9f}, m.neon_color, 0.8f);
}

// The name stands on the roof, against the sky.
void name_on_the_roof(Mason& m, const Shape& h, const Storeys& s, bool far) {
    static const char* const NAMES[] = {"MIRAMAR", "TRADEWIND", "STARFISH", "PELICAN", "LIDO 86", "PARASOL", "LUNA AZUL", "MOONRAKER",
                                        "SORBET", "BLUE HERON", "CORALINA", "FLAMINGO", "BEL VIENTO", "SANDCASTLE"};
    // Fills one half of the front beside the middle part: with a front of 7 it is 4.7 wide and
    // runs from 2.2 to 6.9. Below a front of 5.8 there is no name.
    const float wide = h.front - PYLON / 2 - 0.6f, middle = (PYLON / 2 + 0.5f + wide / 2) * (m.luck(3) < 0.5f ? -1.0f : 1.0f), y = s.top() + PARAPET;
    if (wide < 3.5f) return;
    // The 14 is the length of NAMES and has to change with it; a luck of 1 would read past the
    // end.
    m.letters(fit(block(NAMES[int(m.luck(1) * 14)], far ? 0 : 1), {middle, y + 0.45f}, 1.5f, wide), {0, 0, m.z() - 0.5f}, 0, m.neon_color, far ? 0.2f : 0.13f, !far);
    if (far) return;
    m.with(METAL, {0.2f, 0.2f, 0.24f}).box({middle - wide / 2, y + 0.25f, m.z() - 0.56f}, {middle + wide / 2, y + 0.33f, m.z() - 0.50f});
}

}  // namespace

void deco_hotel(Mason& m, bool far) {
    const Shape h = shape_of(m, far);
    const Storeys s = m.storeys(GROUND, 3.1f, PARAPET);
    ground_floor(m, h, far);
    upper_floors(m, h, s, far);
    m.flat_roof(h.outline, s.top(), PARAPET, far);
    if (h.middle == FINS) fins(m, s, far);
    if (h.middle == STEPS) steps(m, s, far);
    if (h.middle == BALCONIES) balconies(m, s, bays(h.front - PYLON / 2, BAY), far);
    name_on_the_roof(m, h, s, far);
    if (far) {
        // Stands in for the neon that ledges() lays near by: two straight pieces, one on each side
        // of the middle part, without the bends.
        for (const float side : {-1.0f, 1.0f}) m.neon({{side < 0 ? -h.front : PYLON / 2, m.z()}, {side < 0 ? -PYLON / 2 : h.front, m.z()}}, 0.5f, s.top() - 0.62f, 0.10f, false, false);
        return;
    }
    // The canopy of ground_floor once more as a solid; both must keep the same measures.
    m.solid({-PYLON / 2 - 0.7f, m.z()}, {PYLON / 2 + 0.7f, m.z() + 2.1f}, GROUND - 0.12f, GROUND - 0.5f);
    ledges(m, h, s);
    // The outline is a ring, so this moulding is closed, unlike those along the bends. It wraps
    // the top of the parapet from 0.22 m below to 0.03 m above.
    m.trim().moulding(h.outline, {{0, s.top() + PARAPET - 0.22f}, {0.1f, s.top() + PARAPET - 0.22f}, {0.1f, s.top() + PARAPET + 0.03f}, {0, s.top() + PARAPET + 0.03f}}, true, 0.5f);
}

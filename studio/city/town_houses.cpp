/*
 * Puts together the houses of ordinary streets from the Mason's storeys, shop fronts, walls and
 * roofs, then hangs on what tells them apart: shutters, balconies, signs, clocks, stairs. Each
 * builder first asks for its `Storeys`, and the ornaments take their heights from these. Their
 * places across the front come from a count of bays that must be made with the same width as the
 * one given to `body`, or they would miss the windows. With `far` set, simpler shapes stand in the
 * same places, and lights and small parts are left out.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

#include <algorithm>
#include <utility>

// Shops below, homes above: what most streets are made of. Port Lumiere has shutters and mansards, the Salsa Quarter
// balconies and bright paint, Neon Point blade signs.

namespace {

constexpr float SHOP = 3.8f;                         // m: the ground floor
// Both `body` and `add_shutters` take their measures from here, so windows and shutters change
// together. Low and high count from the floor of the storey.
constexpr Opening TALL{1.15f, 0.55f, 2.45f, TOWN_WINDOW, 0.2f};

Color shutter_paint(const Mason& m) {
    const Color paints[] = {{0.52f, 0.72f, 0.75f}, {0.60f, 0.74f, 0.60f}, {0.82f, 0.50f, 0.45f}, {0.58f, 0.66f, 0.84f}};
    // Relies on `luck` staying below 1, so that the index ends at 3.
    return paints[int(m.luck(3) * 4)];
}

void add_shutters(Mason& m, const Storeys& s, int across, Opening o, bool far) {
    const float bay = m.lot.width / float(across);
    m.with(LOUVRE, shutter_paint(m));
    for (int f = 0; f < s.count; ++f)
        for (int k = 0; k < across; ++k)
            for (const float side : {-1.0f, 1.0f}) {
                // Half the window and 0.27 m more: for `TALL` that is 0.845 m from the middle of
                // the bay. The shutter is 0.5 m wide, so its inner edge lies at 0.595, just 2 cm
                // beside the opening.
                const float middle = -m.x() + (float(k) + 0.5f) * bay + side * (o.width / 2 + 0.27f), low = s.ground + float(f) * s.each;
                m.box({middle - 0.25f, low + o.low, m.z()}, {middle + 0.25f, low + o.high, m.z() + 0.05f}, far ? FRONT_ALONE : "zy");
            }
}

// Takes every second bay, beginning with the first or the second. The start is the same on all
// floors, so balconies stand above each other.
void add_balconies(Mason& m, const Storeys& s, int across, bool solid, bool far) {
    const float bay = m.lot.width / float(across);
    for (int f = 0; f < s.count; ++f)
        for (int k = int(m.luck(5) * 2); k < across; k += 2) {
            const float middle = -m.x() + (float(k) + 0.5f) * bay;
            // Seen from afar a balcony is one upright rectangle: as high as the parapet if solid,
            // otherwise only the edge of its slab.
            const float y = s.ground + float(f) * s.each + 0.1f, low = y - 0.16f, high = y + (solid ? 0.95f : 0.02f), front = m.z() + 0.95f;
            if (far) (solid ? m.wall() : m.trim()).quad({middle - bay * 0.42f, low, front}, {middle + bay * 0.42f, low, front}, {middle + bay * 0.42f, high, front}, {middle - bay * 0.42f, high, front});
            else m.balcony(middle - bay * 0.42f, middle + bay * 0.42f, y, 0.95f, solid);
        }
}

// A roof that leans back, with a few dormers: slate, as the old town likes it.
void add_mansard(Mason& m, float y, float high, bool far) {
    const Color slate{0.36f, 0.40f, 0.48f};
    // The slope runs from 0.12 m outside the wall to 0.9 m inside it. The cover is smaller by 1.8
    // m, twice 0.9, and so closes the top without a gap; change them together, with the inset
    // given to `note_roof`.
    m.with(TILES, slate, 0, 60).moulding(rectangle(m.lot.width, m.lot.depth), {{0.12f, y}, {-0.9f, y + high}}, true);
    m.roof_cover(rectangle(m.lot.width - 1.8f, m.lot.depth - 1.8f), y + high);
    if (!far) m.note_roof(y + high, 0.9f);
    const int dormers = bays(m.lot.width, 5.2f);
    for (int k = 0; k < dormers; ++k) {
        const float middle = -m.x() + (float(k) + 0.5f) * m.lot.width / float(dormers);
        m.trim().box({middle - 0.65f, y + 0.15f, m.z() - 1}, {middle + 0.65f, y + high - 0.15f, m.z() - 0.05f}, far ? "xXyz" : "yz");
        // The glass lies 1 cm in front of the dormer's box, or the two would flicker. u counts the
        // dormers and v names row 20, so each has a window number of its own.
        m.with(TOWN_WINDOW, m.trim_color).quad({middle - 0.5f, y + 0.3f, m.z() - 0.04f}, {middle + 0.5f, y + 0.3f, m.z() - 0.04f}, {middle + 0.5f, y + high - 0.3f, m.z() - 0.04f},
                                               {middle - 0.5f, y + high - 0.3f, m.z() - 0.04f}, {float(k) + 0.001f, 20.001f}, {float(k) + 0.999f, 20.999f});
    }
}

// Flat or slanted roof, the string above the shop, the cornice: common to all of them.
void finish(Mason& m, const Storeys& s, float parapet, bool far) {
    // `parapet` means two things: the height of the leaning roof here, and that of the low wall
    // round a flat one otherwise.
    const bool old_town = m.lot.district == "Port Lumiere" && parapet > 1;
    if (old_town) add_mansard(m, s.top(), parapet, far);
    else m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), parapet, far);
    m.cornice(s.top() - 0.15f, 0.35f, 0.35f);
    if (!far && s.count) m.cornice(s.ground + 0.05f, 0.16f, 0.22f);
}

// Goes to `storeys` as well as to `finish`: the room kept free above the top floor must be what
// the roof then takes. `town_shop` also tells the two sorts of roof apart by it.
float parapet_of(const Mason& m) { return m.lot.district == "Port Lumiere" ? 2.1f : 0.7f; }

}  // namespace

void town_shop(Mason& m, bool far) {
    const Storeys s = m.storeys(SHOP, 3.1f, parapet_of(m));
    const int across = bays(m.lot.width, 2.7f);
    m.shops(SHOP, far);
    m.body(s, far, 2.7f, TALL, TOWN_FAR);
    finish(m, s, parapet_of(m), far);
    // 0.7 is the parapet of the districts that get here, so the gable starts at its upper edge.
    if (parapet_of(m) < 1 && m.lot.district != "Neon Point") m.gable(Gable(int(m.luck(8) * 3)), 0, m.x() * (0.6f + 0.35f * m.luck(9)), s.top() + 0.7f, far);
    if (m.lot.district == "Neon Point") m.neon({{-m.x(), m.z()}, {m.x(), m.z()}}, 0.36f, s.top() + 0.02f, 0.1f, false, !far);
    // Takes the first shop of the lot, so a lot without any must not be built with this. The same
    // holds for the blade sign of `narrow_shop`.
    if (m.lot.district == "Neon Point" && m.luck(6) < 0.7f) m.roof_board(m.lot.height, shops_in(m.lot).front(), std::min(6.5f, m.lot.width * 0.6f), far);
    if (m.lot.district == "Port Lumiere" || m.luck(1) < 0.4f) add_shutters(m, s, across, TALL, far);
    else add_balconies(m, s, across, m.luck(2) < 0.4f, far);
}

// One or two windows wide; a gable or a tall blade sign makes up for it.
void narrow_shop(Mason& m, bool far) {
    const Storeys s = m.storeys(SHOP, 3.1f, parapet_of(m));
    const float peak = s.top() + parapet_of(m);
    m.shops(SHOP, far);
    m.body(s, far, 3.4f, {1.7f, 0.6f, 2.4f, HOTEL_WINDOW, 0.2f}, TOWN_FAR);
    finish(m, s, parapet_of(m), far);
    if (m.lot.district != "Port Lumiere" && m.luck(8) < 0.4f) m.gable(ROUND, 0, m.x() * 1.5f, peak, far);
    else if (m.lot.district != "Port Lumiere") {     // a stepped gable
        for (int k = 0; k < 3; ++k) {
            // Three steps of 0.78, 0.54 and 0.30 of the half width, each 0.45 m high. They end
            // 1.35 m above `peak`, where the cap lies.
            const float half = m.x() * (0.78f - 0.24f * float(k)), low = peak + float(k) * 0.45f;
            m.wall().box({-half, low, m.z() - 0.3f}, {half, low + 0.45f, m.z()}, "y");
        }
        m.trim().box({-m.x() * 0.32f, peak + 1.35f, m.z() - 0.34f}, {m.x() * 0.32f, peak + 1.45f, m.z() + 0.06f});
    }
    // Without a floor above the shop there is no wall for the blade sign to hang on.
    if (s.count == 0) return;
    const float side = m.luck(1) < 0.5f ? -1 : 1, at = side * (m.x() - 0.5f), low = s.ground + 0.9f, high = s.top() + 0.6f;
    m.with(METAL, m.neon_color * 0.35f).box({at - 0.1f, low, m.z() + 0.25f}, {at + 0.1f, high, m.z() + 1.35f});
    const std::string trade = trade_of(shops_in(m.lot).front());
    // Letters stand one below the other, closer together if the word is long, and centred on the
    // sign. On a sign from 4.7 to 10.6 m, five letters keep the full 0.95; the column starts at
    // 10.025 and the first letter sits at 9.075.
    const float pitch = std::min(0.95f, (high - low - 0.3f) / float(trade.size())), first = (low + high + pitch * float(trade.size())) / 2;
    for (size_t k = 0; k < trade.size(); ++k)
        for (const float face : {-1.0f, 1.0f})
            m.letters(fit(block(trade.substr(k, 1), far ? 0 : 1), {0, first - float(k + 1) * pitch}, pitch * 0.72f, 0.6f), {at + face * 0.12f, 0, m.z() + 0.8f}, face * PI / 2, m.neon_color, far ? 0.1f : 0.07f, false);
    if (far) return;
    m.light({at, (low + high) / 2, m.z() + 1.8f}, m.neon_color, 1.6f);
}

void clock(Mason& m, float y, bool far) {
    const float z = m.z();
    m.wall().box({-1.5f, y - 1.1f, z - 0.4f}, {1.5f, y + 1.3f, z + 0.12f}, "y");
    m.with(PLAIN, {1, 0.96f, 0.85f}, 130);
    const Path face = circle(0.95f, far ? 8 : 14);
    for (size_t k = 0; k < face.size(); ++k) {
        const Vec2 a = face[k], b = face[(k + 1) % face.size()];
        // The later corner comes before the earlier one, as in the window of `pediment`. Swapping
        // them would turn the face to look into the wall.
        m.triangle({0, y, z + 0.14f}, {b.x, y + b.y, z + 0.14f}, {a.x, y + a.y, z + 0.14f});
    }
    if (far) return;
    // The hands stand still: the long one points towards one, the short one to nine. They lie 3 cm
    // before the face.
    m.with(PLAIN, {0.1f, 0.1f, 0.14f}).beam({0, y, z + 0.17f}, {0.35f, y + 0.55f, z + 0.17f}, 0.07f);
    m.beam({0, y, z + 0.17f}, {-0.42f, y, z + 0.17f}, 0.08f);
}

// A low triangle over the middle, as on a temple.
void pediment(Mason& m, float y, bool far) {
    const float half = m.x() * 0.5f, high = half * 0.36f, z = m.z() + 0.3f;
    const Vec3 left{-half, y, z}, right{half, y, z}, top{0, y + high, z}, in{0, 0, -1.2f}, up{0, 0.22f, 0};
    // The second triangle is the back, 1.2 m behind, with its corners in reverse order so that it
    // faces the other way.
    m.wall().triangle(left, right, top), m.triangle(right + in, left + in, top + in);
    m.trim().quad(left, top, top + up, left + up), m.quad(top, right, right + up, top + up);
    m.quad(left + up, top + up, top + up + in, left + up + in), m.quad(top + up, right + up, right + up + in, top + up + in);
    if (far) return;
    m.with(GLASS_BLOCK, {1, 0.95f, 0.85f}, 12);
    const Path window = circle(high * 0.24f, 10);
    for (size_t k = 0; k < window.size(); ++k) {
        const Vec2 a = window[k], b = window[(k + 1) % window.size()];
        const Vec3 heart{0, y + high * 0.4f, z + 0.02f};
        m.triangle(heart, heart + Vec3{b.x, b.y, 0}, heart + Vec3{a.x, a.y, 0});
    }
}

// A bank or a department store: tall piers, and above them a clock, a pediment or the firm's name.
void town_wide(Mason& m, bool far) {
    static const char* const FIRMS[] = {"GRAND BAZAAR", "BAY SAVINGS", "PALACE", "EMPORIUM", "GALERIA", "UNION TRUST", "STARLIGHT", "PLAZA"};
    const Storeys s = m.storeys(4.2f, 3.3f, 1);
    m.shops(4.2f, far);
    m.body(s, far, 3.1f, {1.9f, 0.7f, 2.7f, HOTEL_WINDOW, 0.3f}, HOTEL_FAR);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 1, far);
    m.cornice(s.top() - 0.2f, 0.6f, 0.5f);
    const int across = bays(m.lot.width, 3.1f), kind = int(m.luck(2) * 3);
    if (m.luck(3) < 0.7f)
        for (int k = 0; k <= across; ++k) {
            // Piers stand on the borders between windows, hence one more than there are bays. The
            // clamp moves the two outer ones in by half their width, so they end flush with the
            // corners of the house.
            const float at = std::clamp(-m.x() + float(k) * m.lot.width / float(across), -m.x() + 0.25f, m.x() - 0.25f);
            m.with(KEYSTONE, m.trim_color).box({at - 0.25f, s.ground + 0.3f, m.z()}, {at + 0.25f, s.top() - 0.2f, m.z() + 0.28f}, far ? FRONT_ALONE : "zyY");
        }
    if (!far) m.cornice(s.ground, 0.4f, 0.3f);
    if (kind == 0) clock(m, s.top() + 1.4f, far);
    if (kind == 1) pediment(m, s.top() + 0.95f, far);
    // The 8 is the number of names in `FIRMS`; change both together. The same lot keeps the same
    // name.
    if (kind == 2) m.name(FIRMS[m.lot.number % 8], {0, s.top() + 1.25f}, 1.7f, m.lot.width * 0.7f, lerp(m.neon_color, {1, 0.9f, 0.7f}, 0.4f), 0.2f, far, 0);
    if (kind == 2 && !far) m.with(METAL, {0.25f, 0.25f, 0.3f}).box({-m.lot.width * 0.36f, s.top() + 1, m.z() - 0.12f}, {m.lot.width * 0.36f, s.top() + 1.12f, m.z() - 0.02f});
}

// The way up: a strip of its own colour with glass blocks, a little higher than the roof, and the door at its foot.
void stairs(Mason& m, const Storeys& s, Vec2 from_to, Color paint, bool far) {
    const float a = from_to.x, b = from_to.y, middle = (a + b) / 2, z = m.z(), out = z + 0.3f, high = s.top() + 2.2f, half = 0.55f;
    const auto face = [&](float from, float to, float low, float top, float at) { m.quad({from, low, at}, {to, low, at}, {to, top, at}, {from, top, at}); };
    m.with(STUCCO, paint).box({a, 0, z - 0.3f}, {b, high, out}, "y");
    m.with(GLASS_BLOCK, {1, 0.94f, 0.82f}, 9), face(middle - half, middle + half, 3.5f, high - 0.8f, out + 0.02f);
    m.with(SHOP_DOOR, m.trim_color).quad({middle - 0.9f, 0, out + 0.02f}, {middle + 0.9f, 0, out + 0.02f}, {middle + 0.9f, 2.5f, out + 0.02f}, {middle - 0.9f, 2.5f, out + 0.02f}, {150.001f, 0.001f}, {150.999f, 0.999f});
    m.trim().box({middle - 1.4f, 2.75f, z}, {middle + 1.4f, 2.95f, z + 1.6f}, "z");
    // Front windows behind the strip are struck from the notes, or the game would be told of
    // windows that nobody can see. So `stairs` has to come after `body`, which builds them.
    std::erase_if(m.notes.windows, [&](const HouseNotes::Window& w) { return w.out.y > 0.9f && w.sill.x > a && w.sill.x < b; });
    if (far) return;
    m.neon({{middle - 1.4f, z}, {middle - 1.4f, z + 1.6f}, {middle + 1.4f, z + 1.6f}, {middle + 1.4f, z}}, 0.005f, 2.82f, 0.06f, false, false);
    m.light({middle, 2.5f, z + 1.2f}, WARM, 2.2f);
    // In a block of flats without shops this is the door that the tables insist on.
    m.notes.doors.push_back({{middle, z}, {0, 1}});
    m.solid({a, z - 0.3f}, {b, out}, high, s.top());
}

// Washing on a line above a balcony.
void washing(Mason& m, float from, float to, float y, int floor) {
    constexpr Color CLOTH[] = {{0.95f, 0.95f, 0.92f}, {0.9f, 0.35f, 0.4f}, {0.35f, 0.55f, 0.85f}, {0.98f, 0.82f, 0.4f}};
    // Leaves 2.5 m for four pieces where the balcony is long enough. On a shorter one `max` holds
    // the start at the left end, and the loop drops what would hang over: 2 m takes three pieces.
    const float at = lerp(from + 0.1f, std::max(from + 0.1f, to - 2.5f), m.luck(30 + floor)), z = m.z() + 1.05f;
    for (int k = 0; k < 4 && at + float(k) * 0.6f + 0.5f < to; ++k) {
        const float x0 = at + float(k) * 0.6f, high = y + 1.9f, low = high - 0.6f - 0.3f * m.luck(40 + floor * 4 + k);
        m.with(PLAIN, CLOTH[int(m.luck(60 + floor * 4 + k) * 4)], 0, 40).both_sides({x0, low, z}, {x0 + 0.5f, low, z}, {x0 + 0.5f, high, z}, {x0, high, z});
    }
}

// Homes on many floors. Balconies run along the front, stand above each other in pairs, or step from floor to floor.
void apartment(Mason& m, bool far) {
    const Storeys s = m.storeys(3.6f, 3.0f, 1);
    const int across = bays(m.lot.width, 3.2f);
    const float bay = m.lot.width / float(across);
    const bool shop = !shops_in(m.lot).empty();
    const Color accent = lerp(m.neon_color, m.wall_color, 0.55f);
    m.body(s, far, 3.2f, {2.1f, 0.12f, 2.3f, HOTEL_WINDOW, 0.25f}, HOTEL_FAR);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 1, far);
    m.cornice(s.top() + 0.8f, 0.12f, 0.2f);
    if (shop) m.shops(3.6f, far);
    else if (far) m.flat_windows({-m.x(), m.z()}, {m.x(), m.z()}, 0, 3.6f, 1, across, HOTEL_FAR, 120);
    else {
        // Near and far windows both count from 120, so that the same ones are lit when the house
        // changes from one form to the other.
        m.windows({-m.x(), m.z()}, {m.x(), m.z()}, 0, 3.6f, 1, across, {1.9f, 0.9f, 2.7f, HOTEL_WINDOW, 0.2f}, 120, 0.8f);
        m.notes.walls.push_back({"+z", m.z(), {}, 3.6f});
    }

    // In the middle or at one end; a shop leaves no room for it
    const int up = shop ? -1 : across < 5 ? (m.luck(3) < 0.5f ? 0 : across - 1) : across / 2;
    // Left edge of bay `k`; `edge(across)` is the right end of the front.
    const auto edge = [&](int k) { return -m.x() + float(k) * bay; };
    if (up >= 0) stairs(m, s, {edge(up), edge(up + 1)}, accent, far);

    enum { ALONG, PAIRS, STEPPING };
    const int kind = int(m.luck(1) * 3);
    const bool solid = m.luck(2) < 0.6f;
    const auto hang = [&](int from, int to, int floor) {
        const float y = s.ground + float(floor) * s.each + 0.08f, left = edge(from) + 0.15f, right = edge(to) - 0.15f, front = m.z() + 1.2f;
        if (far) {
            m.with(STUCCO, solid ? accent : m.trim_color).quad({left, y - 0.16f, front}, {right, y - 0.16f, front}, {right, y + (solid ? 0.95f : 0.05f), front}, {left, y + (solid ? 0.95f : 0.05f), front});
            return;
        }
        // `balcony` is to be built in the accent colour, so the wall's own is set aside and put
        // back at once for whatever is drawn next.
        const Color wall = std::exchange(m.wall_color, accent);
        m.balcony(left, right, y, 1.2f, solid);
        m.wall_color = wall;
        if (m.luck(20 + floor) < 0.35f) washing(m, left, right, y, floor);
    };
    // The stairs cut each floor into two runs of bays. With 7 bays they take number 3 and leave 0
    // to 3 and 4 to 7, ends not counted. Stairs in bay 0 make the first run empty, which both
    // branches below pass over.
    for (int f = 0; f < s.count; ++f)
        for (const Vec2 part : up < 0 ? std::vector<Vec2>{{0, float(across)}} : std::vector<Vec2>{{0, float(up)}, {float(up + 1), float(across)}}) {
            const int from = int(part.x), to = int(part.y);
            if (kind == ALONG && to > from) hang(from, to, f);
            // Pairs start at every third bay of a run and are cut at its end: 7 bays give 0 and 1,
            // 3 and 4, then 6 alone. Stepping ones are single and move by one bay with each floor.
            for (int k = from; kind != ALONG && k < to; ++k)
                if (kind == PAIRS ? (k - from) % 3 == 0 : (k + f) % 2 == 0) hang(k, std::min(to, k + 1 + (kind == PAIRS)), f);
        }
}

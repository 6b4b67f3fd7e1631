/*
 * Builds three houses of the start in the space of their lots, with the front at +z. With far they
 * come out simpler, from flat windows and fewer corners, and ask for no lights or notes.
 * seaview_hotel also calls roof_sign and roof_deck, which fetch their places from the plan and
 * turn them into that space. The Mason carries its material and wall colour from call to call, so
 * the order of calls matters.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

#include "platform/json.h"

// What the player sees first: the Seaview Grand Hotel with its sign over the plaza, the beach club, the box office.

namespace {

// A place of the plan in the space of a house.
Vec3 in_model(const Lot& lot, const Json& place) {
    // The offset from the lot's middle is measured along the lot's own two axes; the height
    // place[1] passes through as it is.
    const Vec2 off = point(place) - lot.middle;
    return {dot(off, lot.out({1, 0})), place[1], dot(off, lot.out({0, 1}))};
}

// Free letters of 16 m on a frame: the sign that can be read from across the bay.
void roof_sign(Mason& m, const Json& sign, bool far) {
    const Vec2 off = point(sign["c"]) - m.lot.middle;
    const Vec2 at{dot(off, m.lot.out({1, 0})), dot(off, m.lot.out({0, 1}))};
    const float low = sign["y"][0], high = sign["y"][1], half = sign["w"].get<float>() / 2;
    const std::string text = sign["text"];
    m.with(METAL, {0.25f, 0.26f, 0.32f});
    // Steps of a third of half make seven posts: with half at 24 they stand every 8 m from -24 to
    // 24. The extra 0.1 keeps rounding from losing the last.
    for (float s = -half; s <= half + 0.1f; s += half / 3) m.box({at.x - 0.6f, low, at.y + s - 0.1f}, {at.x - 0.4f, high - 2, at.y + s + 0.1f}, "y");
    for (const float y : {low + 3.5f, high - 3}) m.box({at.x - 0.6f, y, at.y - half}, {at.x - 0.45f, y + 0.2f, at.y + half});
    const Lines letters = fit(block(text, far ? 0 : 1), {0, low + 4.2f}, (high - low) * 0.52f, half * 2);
    for (const float side : {-1.0f, 1.0f}) {         // one set for each side of the town, so that nobody reads it backwards
        m.letters(letters, {at.x + side * 0.15f, 0, at.y}, side * PI / 2, m.neon_color, 0.55f, false);
        // The thin pale stroke sits 10 cm farther out than the coloured one, or it would vanish
        // within it.
        if (!far) m.letters(letters, {at.x + side * 0.25f, 0, at.y}, side * PI / 2, {1, 0.9f, 0.95f}, 0.16f, false);
    }
    m.with(PLAIN, plan().district(m.lot.district).neon.back(), 255);
    for (const float y : {low + 3, high - 1.6f}) m.box({at.x - 0.1f, y, at.y - half}, {at.x + 0.1f, y + 0.22f, at.y + half});
    if (!far) for (float s = -half; s <= half; s += 6) m.light({at.x + 2.5f, low + 5, at.y + s}, m.neon_color, 9);
}

void roof_deck(Mason& m, float top, bool far) {
    const Json& hotel = plan_json()["hotel"];
    const Vec3 pad = in_model(m.lot, hotel["helipad"]), lift = in_model(m.lot, hotel["elevator_up"]);
    // A single disc with eight corners is enough from afar. It lies 10 cm up, not 1.5, because
    // depth is coarser at a distance and thin layers would flicker.
    if (far) return m.with(PLAIN, {0.88f, 0.25f, 0.28f}).slab(circle(4.3f, 8, xz(pad)), top + 0.1f);
    m.with(PLAIN, {0.93f, 0.93f, 0.95f}).slab(circle(4.6f, 20, xz(pad)), top + 0.015f);
    // Each layer of paint lies 15 mm above the one below, at 0.015, 0.03 and 0.045, so that no two
    // share a plane; 0.5 m of white remain as a rim.
    m.with(PLAIN, {0.88f, 0.25f, 0.28f}).slab(circle(4.1f, 20, xz(pad)), top + 0.03f);
    m.with(PLAIN, {0.97f, 0.97f, 0.97f});
    for (const float side : {-1.0f, 1.0f}) m.box({pad.x + side * 1.1f - 0.25f, top, pad.z - 1.8f}, {pad.x + side * 1.1f + 0.25f, top + 0.045f, pad.z + 1.8f}, "y");
    // The bar ends at 0.85, just where the uprights begin (1.1 - 0.25).
    m.box({pad.x - 0.85f, top, pad.z - 0.25f}, {pad.x + 0.85f, top + 0.045f, pad.z + 0.25f}, "y");
    for (int k = 0; k < 8; ++k) {
        const float a = float(k) * PI / 4;
        m.with(PLAIN, {0.4f, 1, 0.7f}, 230).box({pad.x + 4.8f * std::sin(a) - 0.1f, top, pad.z + 4.8f * std::cos(a) - 0.1f}, {pad.x + 4.8f * std::sin(a) + 0.1f, top + 0.12f, pad.z + 4.8f * std::cos(a) + 0.1f}, "y");
    }
    // The lift's house stands behind whoever steps out of it.
    m.wall().box({lift.x - 1.5f, top, lift.z + 0.9f}, {lift.x + 1.5f, top + 2.8f, lift.z + 3.2f}, "y");
    // 2 cm before the wall at 0.9, so that the door isn't lost in it.
    m.with(METAL, {0.85f, 0.75f, 0.45f}, 0, 220).quad({lift.x + 0.8f, top + 0.02f, lift.z + 0.88f}, {lift.x - 0.8f, top + 0.02f, lift.z + 0.88f}, {lift.x - 0.8f, top + 2.2f, lift.z + 0.88f}, {lift.x + 0.8f, top + 2.2f, lift.z + 0.88f});
    m.solid({lift.x - 1.5f, lift.z + 0.9f}, {lift.x + 1.5f, lift.z + 3.2f}, top + 2.8f, top);
    m.light({lift.x, top + 2.4f, lift.z - 0.6f}, WARM, 4);
}

}  // namespace

void seaview_hotel(Mason& m, bool far) {
    constexpr float GROUND = 5.2f, CORNER = 4.5f;
    const float top = m.lot.height, z = m.z(), front = m.x() - CORNER;
    const int floors = 7, arc = far ? 3 : 6;
    // The seven floors share what the ground floor leaves: a lot height of 33.2 gives 4 m each.
    const float each = (top - GROUND) / float(floors);
    const Path outline = rounded(rectangle(m.lot.width, m.lot.depth), {CORNER, CORNER, 0, 0}, arc - 1);
    // With arc - 1 steps a rounded corner has arc points, so the first arc of them are the left
    // corner and the next arc the right. From afar that is 3 points and 2 stretches, which the
    // loop over k below counts on.
    const Path left(outline.begin(), outline.begin() + arc), right(outline.begin() + arc, outline.begin() + 2 * arc);
    const Vec2 back_right{m.x(), -z}, back_left{-m.x(), -z};
    const int across = bays(front * 2, 2.7f), deep = bays(m.lot.depth - CORNER, 2.7f);

    if (far) {
        m.flat_windows({-front, z}, {front, z}, GROUND, each, floors, across, HOTEL_FAR, 0);
        for (int k = 0; k < 2; ++k) m.flat_windows(left[k], left[k + 1], GROUND, each, floors, 2, RIBBON_FAR, 40 + 2 * k), m.flat_windows(right[k], right[k + 1], GROUND, each, floors, 2, RIBBON_FAR, 44 + 2 * k);
        m.flat_windows(right.back(), back_right, GROUND, each, floors, deep, HOTEL_FAR, 50), m.flat_windows(back_left, left.front(), GROUND, each, floors, deep, HOTEL_FAR, 90);
        m.flat_windows({-front, z}, {front, z}, 0, GROUND, 1, across / 2, SHOP_FAR, 120);
        m.trim().moulding(outline, {{-0.02f, 0}, {-0.02f, GROUND}}, true);
    } else {
        const Opening window{1.7f, 0.75f, 2.4f, HOTEL_WINDOW}, bend{0, 0.75f, 2.4f, RIBBON_WINDOW, 0.15f};
        m.windows({-front, z}, {front, z}, GROUND, each, floors, across, window, 0);
        m.ribbon(left, GROUND, each, floors, bend, 40), m.ribbon(right, GROUND, each, floors, bend, 46);
        m.windows(right.back(), back_right, GROUND, each, floors, deep, window, 52), m.windows(back_left, left.front(), GROUND, each, floors, deep, window, 90);
        for (int f = 0; f < floors; ++f) {           // ledges all round; neon under every second
            const float y = GROUND + float(f) * each + 2.5f;
            Path ledge(outline.begin(), outline.begin() + 2 * arc);
            // The back corners are added at both ends and the path stays open, so the ledge runs
            // along the sides and the front but not across the back.
            ledge.insert(ledge.begin(), back_left), ledge.push_back(back_right);
            m.trim().moulding(ledge, {{0, y}, {0.7f, y + 0.02f}, {0.7f, y + 0.16f}, {0, y + 0.2f}}, false);
            if (f % 2 == 0) m.neon(ledge, 0.705f, y + 0.05f, 0.07f, false, f < 3);
        }
        // The colour is kept, because the ground floor changes it and the lift's house on the roof
        // is built later with m.wall() again.
        const Color paint = m.wall_color;
        m.wall_layer = KEYSTONE, m.wall_color = {0.99f, 0.96f, 0.92f};
        m.windows({-front, z}, {front, z}, 0, GROUND, 1, 7, {2.8f, 0.05f, 4.1f, LOBBY_WINDOW, 0.5f}, 120, 0.85f);
        m.wall(0.85f).moulding(left, {{0, 0}, {0, GROUND}}, false, 0.5f), m.moulding(right, {{0, 0}, {0, GROUND}}, false, 0.5f);
        m.plain(right.back(), back_right, 0, GROUND, 0.9f), m.plain(back_left, left.front(), 0, GROUND, 0.9f);
        m.wall_layer = STUCCO, m.wall_color = paint;
        m.notes.walls.push_back({"+z", z, {}, 4.2f, true});
        m.notes.doors.push_back({{0, z}, {0, 1}}), m.notes.doors.push_back({{-6, z}, {0, 1}});
        m.notes.roof = top, m.solid({-m.x(), -z}, {m.x(), z}, top);
        // Solid only from 4.35 to 4.8, so that there is a way through beneath the canopy.
        m.solid({-8.5f, z}, {8.5f, z + 3.4f}, 4.8f, 4.35f);
        for (float x = -front; x <= front; x += 3.2f) m.light({x, 3.2f, z + 1.8f}, WARM, 3.2f);
    }
    m.flat_windows(back_right, back_left, GROUND, each, floors, bays(m.lot.width, 2.7f), HOTEL_FAR, 70);
    m.plain(back_right, back_left, 0, GROUND, 0.9f);

    // The canopy over the drive, warm below and pink along its edge
    m.trim().box({-8.5f, 4.35f, z}, {8.5f, 4.8f, z + 3.4f}, "z");
    m.neon({{-8.5f, z}, {-8.5f, z + 3.4f}, {8.5f, z + 3.4f}, {8.5f, z}}, 0.01f, 4.5f, 0.12f, false, false);
    m.with(PLAIN, WARM, 150).quad({-8, 4.34f, z + 0.4f}, {8, 4.34f, z + 0.4f}, {8, 4.34f, z + 3}, {-8, 4.34f, z + 3});

    // A flat deck with a low wall: people land, glide and fight up here
    m.with(TERRAZZO, {0.92f, 0.88f, 0.84f}).slab(outline, top);
    // The low wall rises 0.35 m above the deck and reaches from 0.15 m outside the outline to 0.12
    // m within.
    m.trim().moulding(outline, {{0, top - 0.3f}, {0.15f, top - 0.3f}, {0.15f, top + 0.35f}, {-0.12f, top + 0.35f}, {-0.12f, top}}, true, 0.5f);
    roof_sign(m, plan_json()["hotel"]["sign"], far);
    roof_deck(m, top, far);
}

void beach_club(Mason& m, bool far) {
    // The ground floor's 3.6 m return in the shops, the windows and the walls below; they have to
    // change together.
    const Storeys s = m.storeys(3.6f, 3, 0.5f);
    const float z = m.z();
    if (far) m.shops(3.6f, far);
    else {
        m.windows({-m.x(), z}, {m.x(), z}, 0, 3.6f, 1, 6, {3.1f, 0.1f, 2.9f, SHOP_WINDOW, 0.3f}, 100, 0.85f);
        m.notes.walls.push_back({"+z", z, {}, 3.6f, true}), m.notes.doors.push_back({{0, z}, {0, 1}});
        m.balcony(-m.x(), m.x(), 3.7f, 1.6f, false);
        for (float x = -9; x <= 9; x += 4.5f) m.light({x, 2.8f, z + 1.5f}, WARM, 3);
    }
    m.body(s, far, 4, {2.9f, 0.1f, 2.4f, SHOP_WINDOW, 0.25f}, SHOP_FAR);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 0.5f, far);
    m.neon({{-m.x(), -z}, {-m.x(), z}, {m.x(), z}, {m.x(), -z}}, 0.02f, s.top() + 0.2f, 0.12f, false, !far);
    m.board({-m.x() + 4, s.top() + 1.9f, z - 0.4f}, 0, 5.5f, NEON + 14);
}

// The Starlite's box office: film posters all round, the name above the window.
void kiosk(Mason& m, bool far) {
    // The body ends 1.6 m below the lot's height, which the fin fills.
    const float top = m.lot.height - 1.6f, z = m.z(), canopy = 3.1f;
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    for (size_t k = 0; k < 4; ++k) {
        const Vec2 a = ring[k], b = ring[(k + 1) % 4], way = unit(b - a), out = right_of(way);
        m.plain(a, b, 0, top);
        m.with(TILES, m.neon_color * 0.6f).moulding({a, b}, {{0.03f, 0}, {0.03f, 0.7f}, {0, 0.72f}}, false);
        const int posters = bays(length(b - a) - 1, 2.6f);
        for (int n = 0; n < posters; ++n) {
            // Leaves half a metre at each end and centres the posters in equal shares: four on an
            // 11 m side sit at 1.75, 4.25, 6.75 and 9.25.
            const float s = 0.5f + (float(n) + 0.5f) * (length(b - a) - 1) / float(posters);
            const Vec2 at = a + way * s + out * 0.05f;
            if (k == 0 && std::abs(at.x) < 3.2f) continue;       // the window
            if (!far) m.with(METAL, {0.85f, 0.75f, 0.45f}, 0, 210).box({at.x - 0.08f - std::abs(way.x) * 0.72f, 0.85f, at.y - 0.04f - std::abs(way.y) * 0.72f},
                                                                       {at.x + 0.08f + std::abs(way.x) * 0.72f, 2.75f, at.y + 0.04f + std::abs(way.y) * 0.72f});
            // The frame is 0.08 deep to each side on the walls along z (odd k) and 0.04 on those
            // along x, so 0.10 and 0.06 both put the poster 2 cm before it.
            const Vec2 face = at + out * (k % 2 ? 0.10f : 0.06f);
            m.board({face.x, 1.8f, face.y}, heading_of(out), 1.25f, BUS_AD + (n + int(k)) % BUS_ADS, 70, 1.75f);
        }
    }
    m.flat_roof(ring, top, 0.5f, far);
    m.with(SHOP_WINDOW, m.trim_color).quad({-2.6f, 1, z + 0.03f}, {2.6f, 1, z + 0.03f}, {2.6f, 2.5f, z + 0.03f}, {-2.6f, 2.5f, z + 0.03f}, {0.001f, 0.001f}, {2.999f, 0.999f});
    const Path edge{{-m.x(), -z}, {-m.x(), z}, {m.x(), z}, {m.x(), -z}};
    m.trim().moulding(edge, {{0, canopy}, {0.8f, canopy + 0.06f}, {0.8f, canopy + 0.3f}, {0, canopy + 0.34f}}, false);
    m.neon(edge, 0.81f, canopy + 0.12f, 0.09f, false, !far);

    // The name stands on the canopy, before a high fin.
    m.wall().box({-4.6f, top, z - 1}, {4.6f, m.lot.height, z - 0.4f}, "y");
    // The panel leaves 0.25 m below and above the letters, which are 1.2 m high from canopy +
    // 0.65.
    m.with(PLAIN, {0.14f, 0.09f, 0.20f}).box({-4.4f, canopy + 0.4f, z + 0.6f}, {4.4f, canopy + 2.1f, z + 0.75f});
    const Color glow = plan().district(m.lot.district).neon.back();
    m.name("STARLITE", {0, canopy + 0.65f}, 1.2f, 8.2f, glow, 0.13f, far, 0.8f);
    // What should be seen from afar has to come before this line.
    if (far) return;
    m.notes.walls.push_back({"+z", z, {}, 3.3f, true}), m.notes.doors.push_back({{3.6f, z}, {0, 1}});
    for (const float x : {-6.0f, -2.0f, 2.0f, 6.0f}) m.light({x, 2.5f, z + 1.6f}, WARM, 3);
}

#include "studio/city/families.h"
#include "studio/city/mason.h"

// Shops below, homes above: what most streets are made of. Port Lumiere has shutters and mansards, the Salsa Quarter
// balconies and bright paint, Neon Point blade signs.

namespace {

constexpr float SHOP = 3.8f;                         // m: the ground floor
constexpr Opening TALL{1.15f, 0.55f, 2.45f, TOWN_WINDOW, 0.2f};

Color shutter_paint(const Mason& m) {
    const Color paints[] = {{0.52f, 0.72f, 0.75f}, {0.60f, 0.74f, 0.60f}, {0.82f, 0.50f, 0.45f}, {0.58f, 0.66f, 0.84f}};
    return paints[int(m.luck(3) * 4)];
}

void add_shutters(Mason& m, const Storeys& s, int across, Opening o) {
    const float bay = m.lot.width / float(across);
    m.with(LOUVRE, shutter_paint(m));
    for (int f = 0; f < s.count; ++f)
        for (int k = 0; k < across; ++k)
            for (const float side : {-1.0f, 1.0f}) {
                const float middle = -m.x() + (float(k) + 0.5f) * bay + side * (o.width / 2 + 0.27f), low = s.ground + float(f) * s.each;
                m.box({middle - 0.25f, low + o.low, m.z()}, {middle + 0.25f, low + o.high, m.z() + 0.05f}, "zy");
            }
}

void add_balconies(Mason& m, const Storeys& s, int across, bool solid) {
    const float bay = m.lot.width / float(across);
    for (int f = 0; f < s.count; ++f)
        for (int k = int(m.luck(5) * 2); k < across; k += 2) {
            const float middle = -m.x() + (float(k) + 0.5f) * bay;
            m.balcony(middle - bay * 0.42f, middle + bay * 0.42f, s.ground + float(f) * s.each + 0.1f, 0.95f, solid);
        }
}

// A roof that leans back, with a few dormers: slate, as the old town likes it.
void add_mansard(Mason& m, float y, float high, bool far) {
    const Color slate{0.36f, 0.40f, 0.48f};
    m.with(TILES, slate, 0, 60).moulding(rectangle(m.lot.width, m.lot.depth), {{0.12f, y}, {-0.9f, y + high}}, true);
    m.with(GRAVEL, slate).slab(rectangle(m.lot.width - 1.8f, m.lot.depth - 1.8f), y + high);
    if (!far) m.note_roof(y + high, 0.9f);
    const int dormers = bays(m.lot.width, 5.2f);
    for (int k = 0; k < dormers; ++k) {
        const float middle = -m.x() + (float(k) + 0.5f) * m.lot.width / float(dormers);
        m.trim().box({middle - 0.65f, y + 0.15f, m.z() - 1}, {middle + 0.65f, y + high - 0.15f, m.z() - 0.05f}, far ? "xXyz" : "yz");
        m.with(TOWN_WINDOW, m.trim_color).quad({middle - 0.5f, y + 0.3f, m.z() - 0.04f}, {middle + 0.5f, y + 0.3f, m.z() - 0.04f}, {middle + 0.5f, y + high - 0.3f, m.z() - 0.04f},
                                               {middle - 0.5f, y + high - 0.3f, m.z() - 0.04f}, {float(k) + 0.001f, 20.001f}, {float(k) + 0.999f, 20.999f});
    }
}

// Flat or slanted roof, the string above the shop, the cornice: common to all of them.
void finish(Mason& m, const Storeys& s, float parapet, bool far) {
    const bool old_town = m.lot.district == "Port Lumiere" && parapet > 1;
    if (old_town) add_mansard(m, s.top(), parapet, far);
    else m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), parapet, far);
    m.cornice(s.top() - 0.15f, 0.35f, 0.35f);
    if (!far && s.count) m.cornice(s.ground + 0.05f, 0.16f, 0.22f);
}

float parapet_of(const Mason& m) { return m.lot.district == "Port Lumiere" ? 2.1f : 0.7f; }

}  // namespace

void town_shop(Mason& m, bool far) {
    const Storeys s = m.storeys(SHOP, 3.1f, parapet_of(m));
    const int across = bays(m.lot.width, 2.7f);
    m.shops(SHOP, far);
    m.body(s, far, 2.7f, TALL, TOWN_FAR);
    finish(m, s, parapet_of(m), far);
    if (m.lot.district == "Neon Point") m.neon({{-m.x(), m.z()}, {m.x(), m.z()}}, 0.36f, s.top() + 0.02f, 0.1f, false, !far);
    if (m.lot.district == "Neon Point" && m.luck(6) < 0.7f) m.roof_board(m.lot.height, NEON + int(m.luck(7) * float(NEONS)), std::min(6.5f, m.lot.width * 0.6f), far);
    if (far) return;
    if (m.lot.district == "Port Lumiere" || m.luck(1) < 0.4f) add_shutters(m, s, across, TALL);
    else add_balconies(m, s, across, m.luck(2) < 0.4f);
}

// One or two windows wide; a gable or a tall blade sign makes up for it.
void narrow_shop(Mason& m, bool far) {
    const Storeys s = m.storeys(SHOP, 3.1f, parapet_of(m));
    const float peak = s.top() + parapet_of(m);
    m.shops(SHOP, far);
    m.body(s, far, 3.4f, {1.7f, 0.6f, 2.4f, HOTEL_WINDOW, 0.2f}, TOWN_FAR);
    finish(m, s, parapet_of(m), far);
    if (m.lot.district != "Port Lumiere") {          // a stepped gable
        for (int k = 0; k < 3; ++k) {
            const float half = m.x() * (0.78f - 0.24f * float(k)), low = peak + float(k) * 0.45f;
            m.wall().box({-half, low, m.z() - 0.3f}, {half, low + 0.45f, m.z()}, "y");
        }
        m.trim().box({-m.x() * 0.32f, peak + 1.35f, m.z() - 0.34f}, {m.x() * 0.32f, peak + 1.45f, m.z() + 0.06f});
    }
    if (far || s.count == 0) return;
    const float side = m.luck(1) < 0.5f ? -1 : 1, at = side * (m.x() - 0.5f), low = s.ground + 0.9f, high = s.top() + 0.6f;
    m.with(METAL, m.neon_color * 0.35f).box({at - 0.1f, low, m.z() + 0.25f}, {at + 0.1f, high, m.z() + 1.35f});
    const std::string name = m.lot.name.empty() ? "HOTEL" : "SHOP";
    const float pitch = (high - low - 0.3f) / float(name.size());
    for (size_t k = 0; k < name.size(); ++k)
        for (const float face : {-1.0f, 1.0f})
            m.letters(fit(block(name.substr(k, 1), 1), {0, high - 0.2f - float(k + 1) * pitch}, pitch * 0.72f, 0.6f), {at + face * 0.12f, 0, m.z() + 0.8f}, face * PI / 2, m.neon_color, 0.07f);
    m.light({at, (low + high) / 2, m.z() + 1.8f}, m.neon_color, 1.6f);
}

// A bank or a department store: tall piers, a clock above the door.
void town_wide(Mason& m, bool far) {
    const Storeys s = m.storeys(4.2f, 3.3f, 1);
    m.shops(4.2f, far);
    m.body(s, far, 3.1f, {1.9f, 0.7f, 2.7f, HOTEL_WINDOW, 0.3f}, HOTEL_FAR);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 1, far);
    m.cornice(s.top() - 0.2f, 0.6f, 0.5f);
    if (far) return;
    const int across = bays(m.lot.width, 3.1f);
    for (int k = 0; k <= across; ++k) {
        const float at = std::clamp(-m.x() + float(k) * m.lot.width / float(across), -m.x() + 0.25f, m.x() - 0.25f);
        m.with(KEYSTONE, m.trim_color).box({at - 0.25f, s.ground + 0.3f, m.z()}, {at + 0.25f, s.top() - 0.2f, m.z() + 0.28f}, "zyY");
    }
    m.cornice(s.ground, 0.4f, 0.3f);
    const float y = s.top() + 1.2f;                  // the clock
    m.wall().box({-1.5f, s.top() + 0.3f, m.z() - 0.4f}, {1.5f, y + 1.3f, m.z() + 0.12f}, "y");
    m.with(PLAIN, {1, 0.96f, 0.85f}, 130);
    const Path face = circle(0.95f, 14);
    for (size_t k = 0; k < face.size(); ++k) {
        const Vec2 a = face[k], b = face[(k + 1) % face.size()];
        m.triangle({0, y + 0.2f, m.z() + 0.14f}, {b.x, y + 0.2f + b.y, m.z() + 0.14f}, {a.x, y + 0.2f + a.y, m.z() + 0.14f});
    }
    m.with(PLAIN, {0.1f, 0.1f, 0.14f}).beam({0, y + 0.2f, m.z() + 0.17f}, {0.35f, y + 0.75f, m.z() + 0.17f}, 0.07f);
    m.beam({0, y + 0.2f, m.z() + 0.17f}, {-0.42f, y + 0.2f, m.z() + 0.17f}, 0.08f);
}

// Stacked balconies with washing on some, a terrace on the roof.
void apartment(Mason& m, bool far) {
    const Storeys s = m.storeys(3.6f, 3.0f, 1);
    const int across = bays(m.lot.width, 3.2f);
    const float bay = m.lot.width / float(across);
    const bool shop = !shops_in(m.lot).empty();
    m.body(s, far, 3.2f, {2.1f, 0.12f, 2.3f, HOTEL_WINDOW, 0.25f}, HOTEL_FAR);
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), s.top(), 1, far);
    m.cornice(s.top() + 0.8f, 0.12f, 0.2f);
    if (shop) m.shops(3.6f, far);
    else if (far) m.flat_windows({-m.x(), m.z()}, {m.x(), m.z()}, 0, 3.6f, 1, across, HOTEL_FAR, 120);
    else {
        m.windows({-m.x(), m.z()}, {m.x(), m.z()}, 0, 3.6f, 1, across, {1.9f, 0.3f, 2.7f, LOBBY_WINDOW, 0.3f}, 120, 0.8f);
        m.notes.walls.push_back({"+z", m.z(), {}, 3.6f});
    }
    const bool solid = m.luck(1) < 0.5f;
    const int from = across > 3 ? 1 : 0, to = across > 3 ? across - 1 : across;
    for (int f = 0; f < s.count; ++f) {
        const float y = s.ground + float(f) * s.each + 0.08f, left = -m.x() + float(from) * bay + 0.15f, right = -m.x() + float(to) * bay - 0.15f;
        if (far) {
            m.trim().quad({left, y - 0.16f, m.z() + 1.2f}, {right, y - 0.16f, m.z() + 1.2f}, {right, y + (solid ? 0.95f : 0.05f), m.z() + 1.2f}, {left, y + (solid ? 0.95f : 0.05f), m.z() + 1.2f});
            continue;
        }
        m.balcony(left, right, y, 1.3f, solid);
        if (m.luck(20 + f) < 0.35f) {                // washing
            const Color cloth[] = {{0.95f, 0.95f, 0.92f}, {0.9f, 0.35f, 0.4f}, {0.35f, 0.55f, 0.85f}, {0.98f, 0.82f, 0.4f}};
            const float at = lerp(left, right - 2.4f, m.luck(30 + f));
            for (int k = 0; k < 4; ++k) {
                const float x0 = at + float(k) * 0.6f, drop = 0.6f + 0.3f * m.luck(40 + f * 4 + k);
                m.with(PLAIN, cloth[int(m.luck(60 + f * 4 + k) * 4)], 0, 40).both_sides({x0, y + 1.9f - drop, m.z() + 1.1f}, {x0 + 0.5f, y + 1.9f - drop, m.z() + 1.1f}, {x0 + 0.5f, y + 1.9f, m.z() + 1.1f}, {x0, y + 1.9f, m.z() + 1.1f});
            }
        }
    }
    if (!far) m.light({0, 2.6f, m.z() + 1.2f}, WARM, 2);
}

/*
 * Builds the geometry of warehouses, sound stages, hangars, barracks and control towers, piece by
 * piece on a Mason that carries the lot and the current material. The flag `far` picks a coarser
 * version: fewer steps and strokes, larger gaps between layers, and a return before lamps and
 * notes are added. The front is the edge from ring[0] to ring[1], at z = m.z(), with m.x() as half
 * the width; the doors and most of the lettering go there. A call to with() sets the material for
 * the shapes after it, so the order of the calls matters.
 */
#include "studio/city/families.h"
#include "studio/city/mason.h"

#include "platform/json.h"

// Long blank walls: docks, film studios, the air base.

namespace {

// The result runs from 1 to `last`, and a lot keeps its number from one build to the next. Lot 83
// with last = 40 gives 83 % 40 = 3, so "4".
std::string number_of(const Mason& m, int last) { return std::to_string(1 + m.lot.number % last); }

// Where rain splashes and forks scrape, the paint is darker. The other sides have it in their picture.
void scuffed_front(Mason& m) {
    // The profile stands 3 cm out from the wall, rises to 0.7 m and slopes back into the wall at
    // 0.73 m, so the strip has no open upper edge. It is a single run along the front, not a
    // closed ring.
    m.with(CONCRETE, m.wall_color * 0.62f).moulding({{-m.x(), m.z()}, {m.x(), m.z()}}, {{0.03f, 0}, {0.03f, 0.7f}, {0, 0.73f}}, false);
}

// The leaf lies 6 cm before the wall and the frame 14 cm, so the door looks set back although no
// hole is cut. The posts begin where the leaf ends and are 0.24 m wide. From afar only the leaf is
// drawn, and the door is not noted.
void roller_door(Mason& m, float middle, float width, float high, Color c, bool far) {
    const float z = m.z() + 0.06f;
    m.with(LOUVRE, c).quad({middle - width / 2, 0.02f, z}, {middle + width / 2, 0.02f, z}, {middle + width / 2, high, z}, {middle - width / 2, high, z});
    if (far) return;
    m.with(CONCRETE, m.trim_color);
    for (const float side : {-1.0f, 1.0f}) m.box({middle + side * (width / 2 + 0.12f) - 0.12f, 0, m.z()}, {middle + side * (width / 2 + 0.12f) + 0.12f, high + 0.2f, m.z() + 0.14f}, "zy");
    m.box({middle - width / 2, high, m.z()}, {middle + width / 2, high + 0.2f, m.z() + 0.14f}, "zxX");
    m.notes.doors.push_back({{middle, m.z()}, {0, 1}});
}

// Who works here: companies of the docks, film people.
std::string firm(const Mason& m, const char* list) {
    // The lot's number picks the name, so the same lot keeps its firm as long as the list is
    // unchanged. The list must hold at least one name, because its size is the divisor.
    const Json& names = plan_json()["names"][list];
    std::string name = names[size_t(m.lot.number) % names.size()];
    for (char& letter : name) letter = char(std::toupper(letter));
    return name;
}

// White on dark walls, a deep blue on pale ones.
Color ink_on(Color wall) { return wall.r + wall.g + wall.b > 1.9f ? Color{0.16f, 0.18f, 0.36f} : Color{0.96f, 0.94f, 0.88f}; }

// Numbers as tall as a man, painted flat on the wall.
void painted(Mason& m, const std::string& text, Vec2 at, float high, float width, Color c, float thick, bool far) {
    // The text comes as strokes, lists of points along the middle of a pen line, already scaled
    // into the given height and width. Thickness is added below, so it doesn't grow with the
    // letters.
    const Lines lines = fit(block(text, far ? 0 : 1), at, high, width);
    m.with(PLAIN, c);
    for (const Line& l : lines)
        for (size_t i = 0; i + 1 < l.size(); ++i) {
            // Each segment becomes a rectangle: `side` is half the thickness across it, and `more`
            // lengthens it at both ends so that neighbours overlap and corners show no notch. At
            // thick = 0.28 that is 0.14 m to either side and about 0.1 m at each end.
            const Vec2 way = unit(l[i + 1] - l[i]), side = right_of(way) * (thick / 2), more = way * (thick * 0.35f), a = l[i] - more, b = l[i + 1] + more;
            // Overlapping neighbours would flicker if they lay in one plane, so odd segments stand
            // 2 mm further out.
            const float z = m.z() + (far ? 0.24f : 0.03f) + 0.002f * float(i % 2);
            m.quad({a.x + side.x, a.y + side.y, z}, {a.x - side.x, a.y - side.y, z}, {b.x - side.x, b.y - side.y, z}, {b.x + side.x, b.y + side.y, z});
        }
}

// Ordered from the foot of the sunset upwards. The stripes, the bars and the lines round the
// stages index it too, and the loops count on six entries.
constexpr Color SKY[] = {{0.98f, 0.80f, 0.42f}, {0.99f, 0.62f, 0.40f}, {0.95f, 0.43f, 0.47f}, {0.74f, 0.33f, 0.56f}, {0.46f, 0.29f, 0.58f}, {0.25f, 0.24f, 0.50f}};

// Shared by the painting, the windows that stop before the sun and the number that must fit inside
// it. With width 40 and bands of 2 m it is min(4.4, 8) = 4.4 m.
float sun_of(float width, float band) { return std::min(band * 2.2f, width * 0.2f); }     // its radius

// Films are made here: a sunset with the stage's number in the sun, or broad stripes that climb to one side. On the wall from a to b.
void supergraphic(Mason& m, Vec2 a, Vec2 b, bool sunset, float foot, float top, bool far) {
    // `out` is the right-hand side of the way from a to b, so the corners must be given in the
    // order of the ring, or the paint ends up behind the wall.
    const Vec2 way = unit(b - a), out = right_of(way);
    const float width = length(b - a), high = (top - foot) / 6;
    // Turns wall coordinates into a point in space: s metres from a, y metres up, `before` metres
    // in front of the paint. The second part of a Vec2 is z in space.
    const auto at = [&](float s, float y, float before = 0) {
        const Vec2 p = a + way * s + out * (before + (far ? 0.10f : 0.015f));       // from afar a finger's breadth is none
        return Vec3{p.x, y, p.y};
    };
    if (sunset) {
        for (int k = 0; k < 6; ++k) {
            const float low = foot + high * float(k);
            m.with(STUCCO, SKY[k]).quad(at(0, low), at(width, low), at(width, low + high), at(0, low + high));
        }
        // The middle lies at three quarters of the width and 2.6 bands above the foot. flats() and
        // sound_stage() repeat these proportions, so change them together.
        const Path sun = circle(sun_of(width, high), far ? 10 : 20, {width * 0.75f, foot + high * 2.6f});
        // The sun needs a layer of its own before the bands, and a thicker one from afar, where
        // small gaps in depth get lost.
        const float layer = far ? 0.08f : 0.01f;
        m.with(STUCCO, {1, 0.93f, 0.62f});
        for (size_t k = 1; k + 1 < sun.size(); ++k) m.triangle(at(sun[0].x, sun[0].y, layer), at(sun[k + 1].x, sun[k + 1].y, layer), at(sun[k].x, sun[k].y, layer));
        return;
    }
    // Each stripe leans sideways over the lower 55 % of the height and then goes straight up. On a
    // wall of 40 m they are 4.8 m wide and shift by 14 m, so the last one ends at 14.4 + 14 = 28.4
    // m and the rest of the wall stays blank.
    const float wide = width * 0.12f, climb = (top - foot) * 0.55f, lean = width * 0.35f;
    for (int k = 0; k < 3; ++k) {
        const float from = wide * float(k), to = from + wide;
        m.with(STUCCO, SKY[1 + k]).quad(at(from, foot), at(to, foot), at(to + lean, foot + climb), at(from + lean, foot + climb));
        m.quad(at(from + lean, foot + climb), at(to + lean, foot + climb), at(to + lean, top), at(from + lean, top));
    }
}

// A round roof over the whole depth, open or closed at the ends.
void barrel(Mason& m, float low, float high, int steps, Color c, bool ends) {
    // Points on half an ellipse, from the left eave at k = 0 to the right one at k = steps. Only
    // an even number of steps puts a point on the ridge: with 12 steps, k = 6 gives t = PI / 2 and
    // the full height.
    const auto arch = [&](int k) {
        const float t = float(k) * PI / float(steps);
        return Vec2{-std::cos(t) * m.x(), low + std::sin(t) * (high - low)};
    };
    for (int k = 0; k < steps; ++k) {
        const Vec2 a = arch(k), b = arch(k + 1);
        // The material is set anew in each step because wall() changes it for the gable below.
        m.with(CORRUGATED, c, 0, 100).quad({b.x, b.y, m.z()}, {b.x, b.y, -m.z()}, {a.x, a.y, -m.z()}, {a.x, a.y, m.z()});
        if (!ends) continue;
        // The gable is filled with upright strips from `low` up to the arch. The one at the back
        // has its corners in the opposite order, so that it faces the other way.
        m.wall().quad({a.x, low, m.z()}, {b.x, low, m.z()}, {b.x, b.y, m.z()}, {a.x, a.y, m.z()});
        m.quad({b.x, low, -m.z()}, {a.x, low, -m.z()}, {a.x, a.y, -m.z()}, {b.x, b.y, -m.z()});
    }
}

}  // namespace

void warehouse(Mason& m, bool far) {
    // The 0.9 m left out here are handed to flat_roof() below, so both numbers must change
    // together.
    const float top = m.lot.height - 0.9f;
    m.wear("warehouse");
    m.wall_layer = m.luck(1) < 0.5f ? CORRUGATED : BRICK;
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    constexpr float CAST = 4.6f;                     // m: above it the walls are of brick or sheet
    m.plain(ring[0], ring[1], 0, top);
    for (size_t k = 1; k < 4; ++k) m.pieced(ring[k], ring[(k + 1) % 4], 0, CAST, STAGE_PIECES, 4.8f, int(k) * 20), m.plain(ring[k], ring[(k + 1) % 4], CAST, top);
    for (size_t k = 1; k < 4; ++k)                   // daylight from all sides, adverts where a street runs by
        if (const Vec2 a = ring[k], b = ring[(k + 1) % 4]; m.in_view(a, b)) {
            // The strip of windows keeps 0.8 m away from the corners and lies 2 cm before the
            // wall.
            const Vec2 way = unit(b - a), out = right_of(way), from = a + way * 0.8f + out * 0.02f, to = b - way * 0.8f + out * 0.02f;
            m.flat_windows(from, to, top - 1.7f, 1.2f, 1, bays(length(to - from), 2), RIBBON_WINDOW, 40 * int(k));
            // 1.6 + (top - 3.8) is top - 2.2, half a metre below the foot of the windows at top -
            // 1.7.
            m.advert(a, b, 1.6f, std::min({top - 3.8f, m.lot.depth * 0.3f, 4.5f}));
        } else if (top > CAST + 2.5f) m.mural(a, b, CAST + 0.3f, std::min(top - CAST - 0.8f, 5.0f), FISH);
    const int doors = bays(m.lot.width, 11);
    const bool shop = !shops_in(m.lot).empty();      // in the middle, between the doors
    for (int k = 0; k < doors; ++k) {
        const float middle = -m.x() + (float(k) + 0.5f) * m.lot.width / float(doors);
        // With a shop, doors whose middle is within 5.5 m of the centre are left out. Four doors
        // on 44 m have their middles at -16.5, -5.5, 5.5 and 16.5, so the inner two give way, as
        // 5.5 itself is not enough.
        if (!shop || std::abs(middle) > 5.5f) roller_door(m, middle, 4.6f, 4.2f, lerp(m.neon_color, {0.5f, 0.5f, 0.5f}, 0.55f), far);
    }
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), top, 0.9f, far);
    const float under = top > 8 ? top - 1.7f : top - 0.3f;           // a band of daylight lies above it
    if (top > 8)
        m.with(GLASS_BLOCK, {0.8f, 0.9f, 0.9f}).quad({-m.x() + 1, top - 1.5f, m.z() + 0.02f}, {m.x() - 1, top - 1.5f, m.z() + 0.02f}, {m.x() - 1, top - 0.5f, m.z() + 0.02f}, {-m.x() + 1, top - 0.5f, m.z() + 0.02f});
    const Color ink = ink_on(m.wall_color);
    // Lettering starts at 4.9 m, above the door frames at 4.4 m and the lamps at 4.85 m. With top
    // = 10 the limit is 8.3 and the height 1.9; with top = 5.5 only 0.3 m remain and nothing is
    // painted.
    if (const float high = std::min(1.9f, under - 4.9f); high > 0.8f) {
        painted(m, number_of(m, 40), {-m.x() + 2.2f, 4.9f}, high, 3, ink, 0.28f, far);
        painted(m, firm(m, "docks"), {-m.x() * 0.1f + 1.5f, 4.9f}, std::min(1.0f, high), m.lot.width * 0.62f, ink, 0.15f, far);
    }
    if (far) return;
    m.notes.walls.push_back({"+z", m.z(), {}, 4.2f});
    scuffed_front(m);
    // Marks the shop's 6 m as open in the wall noted just above. back() has to find that wall, so
    // no other may be pushed in between.
    if (shop) m.notes.walls.back().open.push_back({-3, 3});
    m.with(CONCRETE, {0.8f, 0.8f, 0.78f}).box({-m.x() + 0.4f, 0, m.z()}, {m.x() - 0.4f, 0.02f, m.z() + 0.3f}, "z");
    // A lamp every 10 m, the first 5 m from the left corner: a front of 44 m gets them at -17, -7,
    // 3 and 13. The light itself hangs about a metre below the lamp and further out.
    for (float x = -m.x() + 5; x < m.x(); x += 10) {
        m.with(METAL, {0.2f, 0.2f, 0.22f}).box({x - 0.2f, 4.7f, m.z()}, {x + 0.2f, 4.85f, m.z() + 0.9f}, "z");
        m.with(PLAIN, WARM, 220).box({x - 0.16f, 4.62f, m.z() + 0.6f}, {x + 0.16f, 4.7f, m.z() + 0.86f}, "Y");
        m.light({x, 3.6f, m.z() + 1.3f}, {1, 0.66f, 0.34f}, 4);
    }
}

// The two stages by the water are let as flats above the ground floor: rows of windows across the painted wall, and a name in neon
// that reads downwards. By night they light the square.
void flats(Mason& m, Vec2 a, Vec2 b, const std::string& name, bool sunset, float top, bool far) {
    // PITCH and STOREY run from one window's edge to the same edge of the next, so 1 m of wall
    // remains between columns and 1.4 m between rows.
    constexpr float PITCH = 2.55f, STOREY = 3.25f, WIDE = 1.55f, HIGH = 1.85f, FIRST = 4.2f, BESIDE = 5.2f;       // m; BESIDE: the name stands there
    const Vec2 way = unit(b - a), out = right_of(way);
    const float width = length(b - a), yaw = heading_of(out);
    // Like the helper in supergraphic(), but 3 cm out instead of 1.5, and 20 cm from afar instead
    // of 10. That is also more than the sun's extra layer, so windows and sign lie before the
    // paint.
    const auto at = [&](float s, float y, float before) {
        const Vec2 p = a + way * s + out * (before + (far ? 0.2f : 0.03f));
        return Vec3{p.x, y, p.y};
    };
    // The 0.75 and the 6 are the foot and the number of bands in supergraphic(), and must stay
    // equal to them. With width 40 and top 12.75 the radius is 4.4, and the windows end at 30 -
    // 4.4 - 0.5 = 25.1 m.
    const float end = sunset ? width * 0.75f - sun_of(width, (top - 0.75f) / 6) - 0.5f : width - 1;      // before the painted sun
    // One gap is added because the last window needs none after it. For end = 25.1 this is 20.9 /
    // 2.55, so 8 columns, the last ending at 24.6 m. Rounding down keeps a window from being cut;
    // a wall too small gets none.
    const int columns = int((end - BESIDE + PITCH - WIDE) / PITCH), rows = int((top - 1 - FIRST) / STOREY);
    for (int row = 0; row < rows; ++row)
        for (int k = 0; k < columns; ++k) {
            const float x = BESIDE + PITCH * float(k), y = FIRST + STOREY * float(row);
            // A few windows are left out to break the grid. The step of 40 gives each window its
            // own draw as long as a row has no more than 40.
            if (m.luck(300 + row * 40 + k) < 0.07f) continue;
            // Each window has a whole cell of texture coordinates to itself, by column and row.
            // The 0.001 keeps its edges from touching the next cell.
            m.with(TOWN_WINDOW, m.trim_color).quad(at(x, y, 0), at(x + WIDE, y, 0), at(x + WIDE, y + HIGH, 0), at(x, y + HIGH, 0),
                                                   {float(k) + 0.001f, float(400 + row) + 0.001f}, {float(k) + 0.999f, float(400 + row) + 0.999f});
        }

    constexpr Color PINK{1, 0.28f, 0.75f}, CYAN{0.25f, 0.95f, 1}, PANEL{0.07f, 0.03f, 0.11f};
    // Letters shrink when the name is long for the wall. "BAYFRONT" with top 12.75 gets 8.25 / 8,
    // about 1.03 m a letter, and the panel starts at 3.1 m; "NEON" keeps 1.45 m and starts at 5.55
    // m. The panel never reaches below 3.1 m.
    const float each = std::min(1.45f, (top - 4.5f) / float(name.size())), high = each * float(name.size()) + 0.5f, low = top - 0.9f - high;
    const auto panel = [&](float from, float to, float before) { m.quad(at(from, low, before), at(to, low, before), at(to, low + high, before), at(from, low + high, before)); };
    m.with(PLAIN, PANEL), panel(1.6f, 3.7f, 0.05f);
    m.with(PLAIN, CYAN, 255), panel(3.75f, 3.9f, 0.06f), panel(1.4f, 1.55f, 0.06f);
    // Letters are placed one by one from the top down, centred on the panel at 2.65 m, with a
    // quarter metre free above and below the column.
    for (size_t k = 0; k < name.size(); ++k)
        m.letters(fit(block(name.substr(k, 1), far ? 0 : 1), {0, low + high - 0.25f - each * float(k + 1)}, each * 0.74f, 1.3f), at(2.65f, 0, 0.1f), yaw, PINK, far ? 0.16f : 0.11f, false);
    if (far) return;
    for (float y = low + 1; y < low + high; y += 3.5f) m.light(at(2.65f, y, 1.6f), PINK, 3);
    for (float s = BESIDE + 3; s < width; s += 8) m.light(at(s, 3, 2.5f), WARM, 3);
}

// A blank box with its number; film people hang what they like on it. Two of them have painted walls.
void sound_stage(Mason& m, bool far) {
    const float top = m.lot.height - 0.6f;
    // These two are recognised by their exact names, so renaming the lots in the plan turns them
    // into ordinary stages.
    const bool bayfront = m.lot.name == "Bayfront Stage", cyan = m.lot.name == "Cyan Stage", bare = bayfront || cyan;
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    for (size_t k = 0; k < 4; ++k) {
        const Vec2 a = ring[k], b = ring[(k + 1) % 4];
        // The first has its front painted, the second its sides 1 and 2. Since `k < 2` means a
        // sunset, side 2 gets the stripes; the painting and the flats must get the same flag, or
        // windows would cover the sun.
        const bool lit = (bayfront && k == 0) || (cyan && (k == 1 || k == 2));
        if (lit || (k == 0 && !bare)) m.plain(a, b, 0, top);
        else m.pieced(a, b, 0, top, STAGE_PIECES, 5, int(k) * 20);
        if (lit) supergraphic(m, a, b, k < 2, 0.75f, top, far), flats(m, a, b, bayfront ? "BAYFRONT" : "NEON", k < 2, top, far);
        else if (bare) m.mural(a, b, top * 0.42f, top * 0.48f, FILM);
    }
    m.flat_roof(rectangle(m.lot.width, m.lot.depth), top, 0.6f, far);
    if (!far) m.notes.walls.push_back({"+z", m.z(), {}, 4});
    if (!far) scuffed_front(m);
    if (bare) {
        if (!far) m.notes.doors.push_back({{0, m.z()}, {0, 1}});
        return;
    }
    const float door = std::min(6.0f, m.lot.width * 0.35f);
    // 0 stands for bars of music, 1 for a sunset, 2 for stripes. It also decides the place, size
    // and colour of the lettering further down.
    const int kind = int(m.luck(5) * 3);
    if (kind > 0) supergraphic(m, ring[0], ring[1], kind == 1, 0.75f, top, far);
    roller_door(m, -m.x() * 0.4f, door, 5.6f, m.trim_color * 0.8f, far);
    // Each line is 0.6 m high and starts where the one below ends, so together they fill top - 2.3
    // to top - 0.5. The path runs from ring[1] round to ring[0] and so leaves out the front.
    for (int k = 0; k < 3; ++k) {                    // three lines run round the other sides
        const float y = top - 2.3f + 0.6f * float(k);
        m.with(STUCCO, SKY[1 + k]).moulding({ring[1], ring[2], ring[3], ring[0]}, {{far ? 0.1f : 0.015f, y}, {far ? 0.1f : 0.015f, y + 0.6f}}, false);
    }
    for (const size_t side : {size_t(1), size_t(3)}) m.advert(ring[side], ring[(side + 1) % 4], 4.5f, std::min(top - 6, m.lot.depth * 0.36f));      // films of the season
    for (int k = 0; kind == 0 && k < 7; ++k) {       // the music of a film, bar by bar
        // Bars start at 6.2 m, above the door frame at 5.8 m, and reach 15 to 100 % of the way
        // from 7.4 m to just under the top. On a front of 30 m the seventh ends 0.7 m left of the
        // middle, which leaves the right half to the number.
        const float each = m.lot.width * 0.066f, from = -m.x() * 0.94f + each * float(k), z = m.z() + (far ? 0.1f : 0.015f), high = lerp(7.4f, top - 0.9f, 0.15f + 0.85f * m.luck(100 + k));
        m.with(STUCCO, SKY[k < 5 ? 5 - k : k - 4]).quad({from, 6.2f, z}, {from + each * 0.78f, 6.2f, z}, {from + each * 0.78f, high, z}, {from, high, z});
    }
    // The number must fit under the top and, on a sunset, inside the sun. With top 12.75 and a
    // radius of 4.4 the limits are 3.6, 3.75 and 4.84, so it is 3.6 m high.
    const float size = std::min({3.6f, top - 9, kind == 1 ? sun_of(m.lot.width, (top - 0.75f) / 6) * 1.1f : 9.0f});
    // On a sunset the number is centred in the sun: half of m.x() is three quarters of the width,
    // and 0.433 is 2.6 of 6 bands. Otherwise it stands at 8.2 m, and top - 9 above keeps it 0.8 m
    // below the top.
    painted(m, number_of(m, 24), {m.x() * 0.5f, kind == 1 ? 0.75f + (top - 0.75f) * 0.433f - size / 2 : 8.2f}, size, m.lot.width * 0.4f, kind == 1 ? Color{0.74f, 0.25f, 0.40f} : ink_on(m.wall_color), 0.5f, far);
    painted(m, firm(m, "studios"), {m.x() * (kind == 1 ? -0.42f : 0.5f), 6.72f}, 0.56f, m.lot.width * 0.42f, kind != 1 ? ink_on(m.wall_color) : Color{1, 0.97f, 0.9f}, 0.09f, far);
    if (far) return;
    m.with(METAL, {0.25f, 0.25f, 0.3f}).box({m.x() * 0.5f - 0.6f, 0.02f, m.z()}, {m.x() * 0.5f + 0.6f, 2.3f, m.z() + 0.06f}, "zy");
    m.with(PLAIN, {1, 0.2f, 0.15f}, 220).box({m.x() * 0.5f - 0.2f, 2.6f, m.z()}, {m.x() * 0.5f + 0.2f, 2.8f, m.z() + 0.2f}, "z");
    m.light({m.x() * 0.5f, 2.5f, m.z() + 0.9f}, {1, 0.25f, 0.2f}, 1.5f), m.light({-m.x() * 0.4f, 5, m.z() + 1.6f}, WARM, 5);
}

void hangar(Mason& m, bool far) {
    const float low = 4, high = m.lot.height;
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    m.wall_layer = CORRUGATED;
    for (const size_t k : {size_t(0), size_t(1), size_t(2), size_t(3)}) m.plain(ring[k], ring[(k + 1) % 4], 0, low);
    barrel(m, low, high, far ? 6 : 12, {0.72f, 0.76f, 0.66f}, true);
    const float width = m.lot.width * 0.78f;         // sliding doors in six leaves
    // Neighbouring leaves differ in depth, 4 and 10 cm, and in shade, so they read as running on
    // two rails. From afar one leaf covers the whole width.
    for (int k = 0; k < (far ? 1 : 6); ++k) {
        const float each = width / (far ? 1 : 6), x = -width / 2 + float(k) * each, z = m.z() + 0.04f + 0.06f * float(k % 2);
        m.with(LOUVRE, Color{0.50f, 0.56f, 0.44f} * (0.92f + 0.12f * float(k % 2))).box({x, 0.02f, m.z()}, {x + each, high * 0.72f, z}, "zy");
    }
    painted(m, std::to_string(m.lot.number % 9 + 1), {0, high * 0.75f}, 1.5f, 4, {0.95f, 0.85f, 0.3f}, 0.3f, far);
    if (far) return;
    m.notes.walls.push_back({"+z", m.z(), {}, 4}), m.notes.doors.push_back({{0, m.z()}, {0, 1}});
    // The solid shape is simpler than the drawn one: a box up to the eaves, then a straight slope
    // towards the ridge in place of the arch.
    m.notes.roof = high, m.solid({-m.x(), -m.z()}, {m.x(), m.z()}, low), m.solid_slope({m.x(), m.z()}, {0.5f, m.z()}, low, high, true);
    m.light({0, 6, m.z() + 2}, {1, 0.95f, 0.85f}, 6);
}

void barracks(Mason& m, bool far) {
    // The walls take 62 % of the height and the round roof the rest: 3.72 m of 6.
    const float top = m.lot.height * 0.62f;
    const Path ring = rectangle(m.lot.width, m.lot.depth);
    const int across = bays(m.lot.width, 3.2f);
    // Only the front gets windows with real openings, and only from near; the other sides stay
    // flat in both versions.
    if (far) m.flat_windows(ring[0], ring[1], 0, top, 1, across, TOWN_FAR, 0);
    else m.windows(ring[0], ring[1], 0, top, 1, across, Mason::town_opening(m.lot.width / float(across), top), 0);
    for (size_t k = 1; k < 4; ++k) m.flat_windows(ring[k], ring[(k + 1) % 4], 0, top, 1, bays(length(ring[k] - ring[(k + 1) % 4]), 3.2f), TOWN_FAR, int(k) * 20);
    barrel(m, top, m.lot.height, far ? 4 : 8, {0.60f, 0.64f, 0.50f}, true);
    if (far) return;
    m.with(METAL, {0.36f, 0.40f, 0.30f}).box({-0.55f, 0, m.z()}, {0.55f, 2.2f, m.z() + 0.07f}, "zy");
    m.notes.walls.push_back({"+z", m.z(), {}, 3.4f}), m.notes.doors.push_back({{0, m.z()}, {0, 1}});
    m.notes.roof = m.lot.height;
    m.solid({-m.x(), -m.z()}, {m.x(), m.z()}, top), m.solid_slope({m.x(), m.z()}, {0.5f, m.z()}, top, m.lot.height, true);
    m.light({0, 2.4f, m.z() + 0.9f}, WARM, 1.6f);
}

// A shaft with a glass cab that leans out.
void control_tower(Mason& m, bool far) {
    // The 5 m above `cab` hold the glass, its roof and the lamp. The shaft is 6 m wide whatever
    // the size of the lot, which only shapes the offices at its foot.
    const float cab = m.lot.height - 5, half = 3;
    const Path base = rectangle(m.lot.width, m.lot.depth), shaft = rectangle(half * 2, half * 2);
    const int offices = bays(m.lot.width, 3);
    if (far) m.flat_windows(base[0], base[1], 0, 4, 1, offices, TOWN_FAR, 0);
    else m.windows(base[0], base[1], 0, 4, 1, offices, Mason::town_opening(m.lot.width / float(offices), 4), 0);
    for (size_t k = 1; k < 4; ++k) m.flat_windows(base[k], base[(k + 1) % 4], 0, 4, 1, offices, TOWN_FAR, int(k) * 20);
    m.trim().moulding(base, {{0, 3.7f}, {0.18f, 3.75f}, {0.18f, 4.2f}, {-0.15f, 4.2f}, {-0.15f, 4}}, true), m.with(GRAVEL, {1, 1, 1}).slab(base, 4);
    m.with(CONCRETE, m.wall_color).moulding(shaft, {{0, 4}, {0, cab}}, true);
    for (size_t k = 0; k < 4; ++k) {                 // pilots see it from afar: squares of red and white round its neck, windows on the stairs
        const Vec2 a = shaft[k], way = unit(shaft[(k + 1) % 4] - a), out = right_of(way);
        const auto patch = [&](float s, float y, float wide, float high) {
            const Vec2 p = a + way * s + out * (far ? 0.1f : 0.02f), q = p + way * wide;
            m.quad({p.x, y, p.y}, {q.x, y, q.y}, {q.x, y + high, q.y}, {p.x, y + high, p.y});
        };
        // Four squares of 1.5 m fill the 6 m of a side exactly, so `half` and these numbers belong
        // together. The rows end at cab - 0.9, below the flare that starts at cab - 0.6.
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 4; ++column)
                m.with(STUCCO, (row + column) % 2 ? Color{0.97f, 0.95f, 0.92f} : Color{0.86f, 0.22f, 0.17f}), patch(1.5f * float(column), cab - 5.4f + 1.5f * float(row), 1.5f, 1.5f);
        // Stair windows are on two opposite sides only. Starting below cab - 7 and 1.5 m high,
        // they end under the squares at cab - 5.4: with cab = 20 they stand at 6, 9.4 and 12.8 m.
        for (float y = 6; y < cab - 7 && k % 2 == 0; y += 3.4f) m.with(PLAIN, {0.10f, 0.13f, 0.18f}, 0, 230), patch(half - 0.4f, y, 0.8f, 1.5f);
    }
    m.trim().moulding(shaft, {{0, cab - 0.6f}, {1.6f, cab}, {1.6f, cab + 0.9f}}, true);
    for (size_t k = 0; k < 4; ++k) {
        // The glass goes from 1.6 m outside the shaft at its foot to 2.2 m at its top, and so
        // leans out by 0.6 m. Both distances meet the trim below and above; change them together
        // or gaps open.
        const Vec2 a = offset(shaft, 1.6f, true)[k], b = offset(shaft, 1.6f, true)[(k + 1) % 4], c = offset(shaft, 2.2f, true)[(k + 1) % 4], d = offset(shaft, 2.2f, true)[k];
        m.with(LOBBY_WINDOW, m.trim_color).quad({a.x, cab + 0.9f, a.y}, {b.x, cab + 0.9f, b.y}, {c.x, cab + 3.4f, c.y}, {d.x, cab + 3.4f, d.y}, {float(k) * 3, 0}, {float(k) * 3 + 3, 1});
    }
    m.trim().moulding(shaft, {{2.2f, cab + 3.4f}, {2.5f, cab + 3.5f}, {2.5f, cab + 3.9f}}, true);
    m.with(GRAVEL, {1, 1, 1}).slab(offset(shaft, 2.5f, true), cab + 3.9f);
    // The lamp fills the last 0.3 m, as the lot's height is cab + 5. The mast drawn from near
    // reaches 0.1 m into it.
    m.with(PLAIN, {1, 0.1f, 0.08f}, 255).box({-0.2f, cab + 4.7f, -0.2f}, {0.2f, m.lot.height, 0.2f}, "y");
    if (far) return;
    m.with(METAL, {0.9f, 0.3f, 0.25f}).tube({{0, cab + 3.9f, 0}, {0, cab + 4.8f, 0}}, 0.08f, 4);
    m.with(METAL, {0.36f, 0.40f, 0.30f}).box({-0.55f, 0, m.z()}, {0.55f, 2.2f, m.z() + 0.07f}, "zy");
    m.light({0, 2.4f, m.z() + 0.9f}, WARM, 1.6f);
    m.notes.walls.push_back({"+z", m.z(), {}, 4}), m.notes.doors.push_back({{0, m.z()}, {0, 1}});
    // The roof noted is that of the offices, just above their slab at 4 m, not that of the cab.
    m.notes.roof = 4.05f, m.solid({-m.x(), -m.z()}, {m.x(), m.z()}, 4);
    // Shaft and cab are stacked on the offices as solids of their own, from 4 m to `cab` and from
    // there to cab + 3.9, so the space beneath the overhang stays free.
    m.solid({-half, -half}, {half, half}, cab, 4), m.solid({-half - 2, -half - 2}, {half + 2, half + 2}, cab + 3.9f, cab);
}

#include "studio/city/mason.h"

#include "studio/city/cells.h"
#include "studio/city/noise.h"

constexpr float LAP = 0.01f;                         // neighbouring rectangles overlap in their plane: no cracks, and nobody sees it
constexpr float JUST_INSIDE = 0.001f;                // whole numbers name a window: its edges must not touch the neighbour's

int bays(float wall, float each) { return std::max(1, int(std::lround(wall / each))); }

Mason::Mason(gltf::Model& model, std::string_view name, const Lot& lot, HouseNotes& notes)
    : Shaper(model, name), lot(lot), notes(notes), wall_color(lot.wall), trim_color(trim_of(lot)), neon_color(neon_of(lot)) {
    seed = uint8_t(lot.number * 37 % 150);          // leaves room for what the place adds
}

float Mason::luck(int what) const { return chance(lot.number, what, 1986); }

Storeys Mason::storeys(float ground, float each, float parapet) const {
    const float above = lot.height - parapet - ground;
    const int count = std::max(above < each * 0.6f ? 0 : 1, int(std::lround(above / each)));
    return {count ? ground : lot.height - parapet, count ? above / float(count) : 0, count};
}

Mason& Mason::wall(float open) {
    with(wall_layer, wall_color).open(open);
    return *this;
}
Mason& Mason::trim(float open) {
    with(STUCCO, trim_color).open(open);
    return *this;
}

void Mason::plain(Vec2 a, Vec2 b, float from, float to, float open) {
    wall(open).quad({a.x, from, a.y}, {b.x, from, b.y}, {b.x, to, b.y}, {a.x, to, a.y});
}

bool Mason::in_view(Vec2 a, Vec2 b) const {
    const Vec2 way = unit(b - a), out{-way.y, way.x};
    constexpr float SQUARE = 24;                     // m without a house
    for (float away = 2; away <= SQUARE; away += 2) {
        const uint8_t ground = cells().at(lot.at((a + b) / 2 + out * away));
        if (ground & Cells::BUILT) return false;
        if (ground & Cells::ROAD) return true;
    }
    return true;
}

Opening Mason::town_opening(float bay, float storey) { return {bay * 0.48f, storey * 0.25f, storey * 0.75f, TOWN_WINDOW, 0.16f}; }

void Mason::low_wall(Vec2 a, Vec2 b, float top, bool far) {
    const int across = bays(length(b - a), 3.2f);
    if (!in_view(a, b)) plain(a, b, 0, top, 0.8f);
    else if (far) flat_windows(a, b, 0, top, 1, across, TOWN_FAR, 100);
    else windows(a, b, 0, top, 1, across, town_opening(length(b - a) / float(across), top), 100, 0.85f);
    if (!far) with(STUCCO, lerp(wall_color, trim_color, 0.5f) * 0.75f).moulding({a, b}, {{0.03f, 0}, {0.03f, 0.6f}, {0, 0.63f}}, false);
}

void Mason::advert(Vec2 a, Vec2 b, float foot, float high) {
    const Vec2 way = unit(b - a), out{-way.y, way.x}, middle = (a + b) / 2, at = middle + out * 0.06f;
    for (float away = 3; away <= 15; away += 3)      // nobody looks at a wall close by
        if (cells().at(lot.at(middle + out * away)) & Cells::BUILT) return;
    board({at.x, foot + high / 2, at.y}, std::atan2(out.x, out.y), high * 2, BILLBOARD + int(luck(70 + int(middle.x)) * float(BILLBOARDS)), 30);
}

void Mason::back_wall(Vec2 a, Vec2 b, float top, bool far) {
    if (!in_view(a, b)) return long_wall(a, b, top, far);
    const int floors = std::max(1, int(top / 3));
    const float each = top / float(floors);
    low_wall(a, b, each, far);
    flat_windows(a, b, each, each, floors - 1, bays(length(b - a), 3.2f), TOWN_FAR, 130);
}

void Mason::long_wall(Vec2 a, Vec2 b, float top, bool far) {
    constexpr float BASE = 0.9f, EVERY = 5.5f, BOARD_FROM = 3.6f;    // m; below hang whatever people spray and the game puts there
    const Vec2 way = unit(b - a), out{-way.y, way.x};
    const float whole = length(b - a);
    plain(a, b, 0, top);
    with(STUCCO, lerp(wall_color, neon_color, 0.45f) * 0.8f).moulding({a, b}, {{0.03f, 0}, {0.03f, BASE}, {0, BASE + 0.03f}}, false);
    const float high = std::min({top - BOARD_FROM - 0.4f, whole * 0.36f, 4.5f});
    if (high > 1.2f) advert(a, b, BOARD_FROM, high);
    if (far) return;
    const int parts = bays(whole, EVERY);
    const Color frame = lerp(wall_color, trim_color, 0.35f);
    for (int k = 0; k <= parts; ++k) {
        const Vec2 at = a + way * std::clamp(float(k) * whole / float(parts), 0.2f, whole - 0.2f), half = way * 0.2f;
        with(STUCCO, frame).moulding({at - half, at - half + out * 0.09f, at + half + out * 0.09f, at + half}, {{0, 0}, {0, std::min(top, BOARD_FROM - 0.1f)}}, false);
    }
    with(STUCCO, frame).moulding({a, b}, {{0, BOARD_FROM - 0.2f}, {0.12f, BOARD_FROM - 0.16f}, {0.12f, BOARD_FROM}, {0, BOARD_FROM}}, false);
}

void Mason::windows(Vec2 a, Vec2 b, float foot, float storey, int floors, int bays, Opening o, int first, float open) {
    const Vec2 way = unit(b - a), out{-way.y, way.x};
    const float whole = length(b - a), bay = whole / float(bays), left = (bay - o.width) / 2;
    const auto at = [&](float s, float in, float y) {
        const Vec2 p = a + way * s - out * in;
        return Vec3{p.x, y, p.y};
    };
    const auto face = [&](float from, float to, float low, float high) { quad(at(from, 0, low), at(to, 0, low), at(to, 0, high), at(from, 0, high)); };

    wall(open);
    for (int f = 0; f <= floors; ++f) {              // the wall between two rows of windows
        const float low = f ? foot + float(f - 1) * storey + o.high - LAP : foot;
        face(0, whole, low, f < floors ? foot + float(f) * storey + o.low + LAP : foot + float(floors) * storey);
    }
    for (int f = 0; f < floors; ++f) {
        const float low = foot + float(f) * storey + o.low, high = foot + float(f) * storey + o.high;
        wall(open);
        for (int k = 0; k <= bays; ++k) face(k ? float(k) * bay - left : 0, k < bays ? float(k) * bay + left : whole, low, high);
        for (int k = 0; k < bays; ++k) {
            const float s0 = float(k) * bay + left, s1 = s0 + o.width;
            wall(open * 0.62f);                      // the jambs and the head lie in the shade
            quad(at(s0, 0, low), at(s0, o.deep, low), at(s0, o.deep, high), at(s0, 0, high));
            quad(at(s1, o.deep, low), at(s1, 0, low), at(s1, 0, high), at(s1, o.deep, high));
            quad(at(s0, o.deep, high), at(s1, o.deep, high), at(s1, 0, high), at(s0, 0, high));
            trim(open * 0.9f).quad(at(s0, 0, low), at(s1, 0, low), at(s1, o.deep, low), at(s0, o.deep, low));
            with(o.layer, trim_color).open(open * 0.8f);
            const Vec2 uv{float(first + k) + JUST_INSIDE, float(f) + JUST_INSIDE};
            quad(at(s0, o.deep, low), at(s1, o.deep, low), at(s1, o.deep, high), at(s0, o.deep, high), uv, uv + Vec2{float(o.panes), 1} - Vec2{2, 2} * JUST_INSIDE);
            if (low > 3) notes.windows.push_back({at((s0 + s1) / 2, 0, low), out});
        }
    }
}

void Mason::flat_windows(Vec2 a, Vec2 b, float foot, float storey, int floors, int bays, int layer, int first) {
    if (floors < 1) return;
    const float top = foot + float(floors) * storey;
    with(layer, wall_color).quad({a.x, foot, a.y}, {b.x, foot, b.y}, {b.x, top, b.y}, {a.x, top, a.y}, {float(first), 0}, {float(first + bays), float(floors)});
}

void Mason::ribbon(const Path& curve, float foot, float storey, int floors, Opening o, int first) {
    const Path glass = offset(curve, -o.deep, false);
    const auto upright = [&](Vec2 a, Vec2 b, float low, float high) { quad({a.x, low, a.y}, {b.x, low, b.y}, {b.x, high, b.y}, {a.x, high, a.y}); };
    for (int f = 0; f <= floors; ++f) {
        const float from = f ? foot + float(f - 1) * storey + o.high : foot, sill = f < floors ? foot + float(f) * storey + o.low : foot + float(floors) * storey;
        wall().moulding(curve, {{0, from}, {0, sill}}, false, 0.5f);
        if (f == floors) break;
        const float head = foot + float(f) * storey + o.high;
        trim(0.9f).moulding(curve, {{0, sill}, {-o.deep, sill}}, false, 0.5f);
        wall(0.6f).moulding(curve, {{-o.deep, head}, {0, head}}, false, 0.5f);
        upright(curve.front(), glass.front(), sill, head), upright(glass.back(), curve.back(), sill, head);
        with(o.layer, trim_color).open(0.8f);
        for (size_t k = 0; k + 1 < glass.size(); ++k) {
            const Vec2 a = glass[k], b = glass[k + 1], uv{float(first) + float(k) + JUST_INSIDE, float(f) + JUST_INSIDE};
            quad({a.x, sill, a.y}, {b.x, sill, b.y}, {b.x, head, b.y}, {a.x, head, a.y}, uv, uv + Vec2{1, 1} * (1 - 2 * JUST_INSIDE));
        }
    }
}

void Mason::body(const Storeys& s, bool far, float bay, Opening opening, int flat_layer) {
    const Vec2 left{-x(), z()}, right{x(), z()}, back_right{x(), -z()}, back_left{-x(), -z()};
    const int across = bays(lot.width, bay), deep = bays(lot.depth, bay * 1.2f);
    if (far) flat_windows(left, right, s.ground, s.each, s.count, across, flat_layer, 0);
    else if (s.count) windows(left, right, s.ground, s.each, s.count, across, opening, 0);
    for (int f = 0; !far && flat_layer == HOTEL_FAR && f < s.count; ++f) {       // the ledge that its picture has
        const float y = s.ground + float(f) * s.each + std::max(opening.high + 0.06f, s.each * 0.795f);
        trim().moulding({left, right}, {{0, y}, {0.12f, y + 0.02f}, {0.12f, y + 0.12f}, {0, y + 0.14f}}, false);
    }
    flat_windows(right, back_right, s.ground, s.each, s.count, deep, flat_layer, 40);
    flat_windows(back_right, back_left, s.ground, s.each, s.count, across, flat_layer, 60);
    flat_windows(back_left, left, s.ground, s.each, s.count, deep, flat_layer, 80);
    const float on_the_right = round_the_corner(1, s.ground, far), on_the_left = round_the_corner(-1, s.ground, far);
    low_wall(right - Vec2{0, on_the_right}, back_right, s.ground, far), low_wall(back_right, back_left, s.ground, far);
    low_wall(back_left, left - Vec2{0, on_the_left}, s.ground, far);
}

void Mason::cornice(float y, float out, float high) {
    trim().moulding({{-x(), z()}, {x(), z()}}, {{0, y}, {out, y + high * 0.4f}, {out, y + high}, {0, y + high}}, false);
}

void Mason::gable(Gable kind, float middle, float half, float y, bool far) {
    if (kind == STEPPED && far) plain({middle - half * 0.55f, z()}, {middle + half * 0.55f, z()}, y, y + 0.7f);
    else if (kind == STEPPED) {
        wall().box({middle - half * 0.55f, y, z() - 0.3f}, {middle + half * 0.55f, y + 0.6f, z()}, "y");
        trim().box({middle - half * 0.58f, y + 0.6f, z() - 0.34f}, {middle + half * 0.58f, y + 0.7f, z() + 0.08f});
    }
    if (kind != ROUND) return;
    const int steps = far ? 4 : 8;                   // curved like an old mission
    const auto arch = [&](int k) {
        const float t = float(k) * PI / float(steps);
        return Vec3{middle - std::cos(t) * half * 0.6f, y + std::sin(t) * 0.9f, z()};
    };
    for (int k = 0; k < steps; ++k) {
        const Vec3 a = arch(k), b = arch(k + 1), back{0, 0, -0.3f};
        wall().quad({a.x, y, a.z}, {b.x, y, b.z}, b, a);
        if (!far) trim().quad(a, b, b + back, a + back), wall(0.8f).quad({b.x, y, b.z - 0.3f}, {a.x, y, a.z - 0.3f}, a + back, b + back);
    }
}

void Mason::roof_cover(const Path& outline, float y, bool far) {
    constexpr Color COVERS[] = {{1, 1, 1}, {0.80f, 0.81f, 0.85f}, {0.97f, 0.88f, 0.82f}, {0.88f, 0.92f, 0.89f}};
    const Color cover = COVERS[int(luck(81) * 4)];
    with(GRAVEL, cover).open(0.9f).slab(outline, y);
    for (int k = 0; k < 3; ++k) {                    // mended here and there
        const Vec2 half{0.8f + 1.6f * luck(82 + k), 0.7f + 1.2f * luck(85 + k)}, room = Vec2{x() - 1.2f, z() - 1.2f} - half;
        if (room.x < 0.5f || room.y < 0.5f) continue;
        const Vec2 at{(luck(88 + k) * 2 - 1) * room.x, (luck(91 + k) * 2 - 1) * room.y};
        const float high = y + (far ? 0.025f : 0.012f) * float(k + 1);
        with(GRAVEL, cover * (k == 1 ? 1.09f : 0.86f)).open(0.9f);
        quad({at.x - half.x, high, at.y + half.y}, {at.x + half.x, high, at.y + half.y}, {at.x + half.x, high, at.y - half.y}, {at.x - half.x, high, at.y - half.y});
    }
}

void Mason::flat_roof(const Path& outline, float top, float parapet, bool far) {
    constexpr float THICK = 0.25f;
    wall().moulding(outline, {{0, top - LAP}, {0, top + parapet}}, true, 0.5f);
    if (x() > 5.5f && z() > 5.5f) {                  // the stair comes up in a hut at the back
        _hut = {(luck(80) - 0.5f) * x(), -z() + 2.9f};
        wall(0.95f).box({_hut.x - 1.5f, top, _hut.y - 1.3f}, {_hut.x + 1.5f, top + 2.5f, _hut.y + 1.3f}, "y");
    }
    if (far) {
        roof_cover(outline, top + parapet - 0.1f, far);
        return;
    }
    wall().moulding(outline, {{0, top + parapet}, {-THICK, top + parapet}, {-THICK, top + 0.05f}}, true, 0.5f);
    roof_cover(offset(outline, -THICK + 0.02f, true), top + 0.06f, far);
    if (_hut.y > -z()) {
        const Vec3 door{_hut.x, top + 0.06f, _hut.y + 1.31f};
        with(LOUVRE, trim_color * 0.6f).quad(door - Vec3{0.45f, 0, 0}, door + Vec3{0.45f, 0, 0}, door + Vec3{0.45f, 2, 0}, door + Vec3{-0.45f, 2, 0});
        wall(0.95f).box({_hut.x - 1.65f, top + 2.5f, _hut.y - 1.45f}, {_hut.x + 1.65f, top + 2.62f, _hut.y + 1.45f});
    }
    note_roof(top + 0.06f, 0);
}

void Mason::roof_board(float y, const Shop& shop, float width, bool far) {
    const float front = z() - 0.7f, high = width / 2, foot = y + 0.5f;
    with(PLAIN, {0.09f, 0.09f, 0.12f}).box({-width / 2 - 0.12f, foot - 0.1f, front - 0.22f}, {width / 2 + 0.12f, foot + high + 0.12f, front});
    shop_sign(shop, {0, foot + high / 2, front + 0.03f}, width, far);
    if (far) return;
    for (const float post : {-0.38f, 0.38f}) {
        with(METAL, {0.3f, 0.3f, 0.34f}).beam({post * width, y - 0.3f, front - 0.1f}, {post * width, foot, front - 0.1f}, 0.12f);
        beam({post * width, y - 0.3f, front - 1.8f}, {post * width, foot + high * 0.7f, front - 0.2f}, 0.08f);
    }
}

void Mason::note_roof(float y, float inset) {
    const float half_x = x() - inset, half_z = z() - inset, room = std::min({2.6f, half_x * 0.32f, half_z * 0.32f});
    notes.roof = y;
    solid({-x(), -z()}, {x(), z() - porch}, y);
    if (_hut.y > -z()) solid(_hut - Vec2{1.5f, 1.3f}, _hut + Vec2{1.5f, 1.3f}, y + 2.45f, y);
    constexpr size_t WANTED = 5;
    for (const Vec2 part : {Vec2{-0.62f, -0.58f}, {0.6f, -0.6f}, {0.62f, 0.5f}, {-0.62f, 0.5f}, {0, 0.1f}, {-0.62f, 0}, {0.62f, -0.05f}, {0, 0.6f}}) {
        const Vec2 at{part.x * half_x, part.y * half_z};
        const bool free = std::abs(at.x - _hut.x) > 1.5f + room * 0.7f || std::abs(at.y - _hut.y) > 1.3f + room * 0.7f;
        if (free && notes.spots.size() < WANTED) notes.spots.push_back({at, room});
    }
    if (half_x > 4.5f) notes.billboard = {{0, half_z * 0.35f}, {half_x * 2 - 1.4f, std::min(3.0f, half_z)}};
}

void Mason::solid_slope(Vec2 half, Vec2 ridge, float low, float high, bool round) {
    constexpr int STEPS = 5;
    for (int k = 0; k < STEPS; ++k) {                // the middle of every step lies on the roof
        const float t = (float(k) + 0.5f) / STEPS, in = round ? 1 - std::sqrt(1 - t * t) : t;
        const Vec2 here = lerp(half, ridge, in);
        solid(here * -1, here, lerp(low, high, float(k + 1) / STEPS), lerp(low, high, float(k) / STEPS));
    }
}

void Mason::balcony(float from, float to, float y, float deep, bool solid) {
    const float front = z() + deep;
    trim().box({from, y - 0.16f, z()}, {to, y, front}, "z");
    if (solid) {
        wall().box({from, y, front - 0.1f}, {to, y + 0.95f, front}, "y");
        for (const float side : {from, to - 0.1f}) box({side, y, z()}, {side + 0.1f, y + 0.95f, front}, "yzZ");
        return;
    }
    with(METAL, trim_color);
    for (const float rail : {0.35f, 0.65f, 0.95f}) box({from, y + rail - 0.03f, front - 0.05f}, {to, y + rail, front}, "yxX");
    for (const float side : {from, to - 0.05f}) {
        box({side, y, front - 0.05f}, {side + 0.05f, y + 0.95f, front}, "y");
        box({side, y + 0.92f, z()}, {side + 0.05f, y + 0.95f, front}, "zZ");
    }
}

void Mason::neon(const Path& path, float out, float y, float thick, bool closed, bool lamps) {
    with(PLAIN, neon_color, 255).moulding(path, {{out, y}, {out + thick * 0.6f, y + thick / 2}, {out, y + thick}}, closed, 0.5f);
    if (!lamps) return;
    const Path lit = offset(path, out + 0.7f, closed);
    constexpr float EVERY = 3;                       // m
    float since = EVERY - 1;
    for (size_t i = 0; i + 1 < lit.size() + closed; ++i) {
        const Vec2 a = lit[i], b = lit[(i + 1) % lit.size()];
        for (float s = 0; s < length(b - a); s += 0.5f) {
            if ((since += 0.5f) < EVERY) continue;
            const Vec2 p = a + unit(b - a) * s;
            light({p.x, y, p.y}, neon_color, 0.55f), since = 0;
        }
    }
}

void Mason::letters(const Lines& lines, Vec3 o, float yaw, Color c, float thick, bool from_behind) {
    const Vec3 right{std::cos(yaw), 0, -std::sin(yaw)};
    with(PLAIN, c, 255);
    const auto at = [&](Vec2 p) { return o + right * p.x + UP * p.y; };
    for (const Line& l : lines) {
        Vec2 high, low;                              // where the stroke before ended: strokes of a line join without a gap
        for (size_t i = 0; i < l.size(); ++i) {
            const Vec2 before = i ? unit(l[i] - l[i - 1]) : unit(l[1] - l[0]), after = i + 1 < l.size() ? unit(l[i + 1] - l[i]) : before;
            const Vec2 middle = unit(before + after), end = i == 0 ? before * -1 : i + 1 == l.size() ? before : Vec2{};
            const Vec2 side = Vec2{-middle.y, middle.x} * (thick / 2 / std::max(0.5f, dot(middle, after))), p = l[i] + end * (thick * 0.3f);
            const Vec2 a = p + side, b = p - side;
            if (i) {
                quad(at(low), at(b), at(a), at(high));
                if (from_behind) quad(at(high), at(a), at(b), at(low));
            }
            high = a, low = b;
        }
    }
}

void Mason::name(const std::string& text, Vec2 at, float high, float width, Color c, float thick, bool far, float out) {
    std::string capitals = text;
    for (char& letter : capitals) letter = char(std::toupper(letter));
    letters(fit(block(capitals, far ? 0 : 1), at, high, width), {0, 0, z() + out}, 0, c, far ? thick * 1.3f : thick, false);
}

void Mason::board(Vec3 m, float yaw, float width, int picture, int glow, float height) {
    const float s = std::sin(yaw), c = std::cos(yaw), half = (height > 0 ? height : width / 2) / 2;
    const Vec3 right{c * width / 2, 0, -s * width / 2}, up{0, half, 0}, out{s, 0, c};
    sign(picture, glow).quad(m - right - up, m + right - up, m + right + up, m - right + up, {0, 0}, {1, 1});
    with(PLAIN, {});
    if (glow > 100)
        for (const float part : {-0.6f, 0.6f}) light(m + right * part + out * 0.9f, neon_color, std::min(width * 0.42f, 1.8f));
}

/*
 * Builds the outside of a house: walls with windows, yard and lane walls, gables, roofs,
 * balconies, neon, lettering and boards. A wall runs between two ground points a and b, with the
 * outside at right_of(b - a). A material, once chosen, stays in force for the shapes that follow,
 * so the order of calls matters. `far` selects plainer shapes. Besides the model the code fills
 * `notes` with windows, lights, solid blocks and free spots on the roof, and the machines up there
 * are set around those spots.
 */
#include "studio/city/mason.h"

#include "studio/city/cells.h"
#include "studio/city/noise.h"

constexpr float LAP = 0.01f;                         // neighbouring rectangles overlap in their plane: no cracks, and nobody sees it
constexpr float JUST_INSIDE = 0.001f;                // whole numbers name a window: its edges must not touch the neighbour's

// At least one bay, so the result can be divided by. A wall of 10 m at 3.2 m each gets 3 bays of
// 3.33 m.
int bays(float wall, float each) { return std::max(1, int(std::lround(wall / each))); }

Mason::Mason(gltf::Model& model, std::string_view name, const Lot& lot, HouseNotes& notes)
    : Shaper(model, name), lot(lot), notes(notes), wall_color(lot.wall), trim_color(trim_of(lot)), neon_color(neon_of(lot)) {
    seed = uint8_t(lot.number * 37 % 150);          // leaves room for what the place adds
}

// `what` tells one decision from another and is often shifted by side or bay; the lot's number
// makes houses differ.
float Mason::luck(int what) const { return chance(lot.number, what, 1986); }

// Stretches the floors until they fill the height. Height 12, parapet 0.8, ground 4 and each 3
// leave 7.2, which makes two floors of 3.6. If no floor fits, the ground floor reaches up to the
// parapet, and `each` and `count` are 0.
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

// Walks outwards from the middle of the wall in steps of 2 m. The first house met hides the wall
// and the first road shows it; 24 m with neither counts as an open square, from which the wall can
// be seen.
bool Mason::in_view(Vec2 a, Vec2 b) const {
    const Vec2 way = unit(b - a), out = right_of(way);
    constexpr float SQUARE = 24;                     // m without a house
    for (float away = 2; away <= SQUARE; away += 2) {
        const uint8_t ground = cells().at(lot.at((a + b) / 2 + out * away));
        if (ground & Cells::BUILT) return false;
        if (ground & Cells::ROAD) return true;
    }
    return true;
}

// Sizes follow the bay and the storey: 3 m by 3.2 m gives a window 1.44 m wide that reaches from
// 0.8 to 2.4 m above the floor.
Opening Mason::town_opening(float bay, float storey) { return {bay * 0.48f, storey * 0.25f, storey * 0.75f, TOWN_WINDOW, 0.16f}; }

void Mason::low_wall(Vec2 a, Vec2 b, float top, bool far) {
    // A wall in view gets windows in the first half of its bays, rounded up: 3 of 5, so `middle`
    // lies at three fifths. With a single bay they take the whole wall and no rest is drawn.
    const int across = bays(length(b - a), 3.2f), lit = in_view(a, b) ? (across + 1) / 2 : 0;
    const Vec2 middle = a + (b - a) * (float(lit) / float(across));
    if (lit && far) flat_windows(a, middle, 0, top, 1, lit, TOWN_FAR, 100);
    else if (lit) {
        windows(a, middle, 0, top, 1, lit, town_opening(length(b - a) / float(across), top), 100);
        // The painted foot stands 1.5 cm out, so that it does not lie in one plane with the wall.
        with(STUCCO, wall_color * 0.66f).moulding({a, middle}, {{0.015f, 0}, {0.015f, top * FOOT_PAINT}}, false);
    }
    if (lit < across && !far && on_a_lane(middle, b)) lane_wall(middle, b, top);
    else if (lit < across) pieced(middle, b, 0, top, YARD_PIECES, 3.2f, side_of(a, b));
}

// Probes the ground in front of the wall at three places. A house 1 m away at any of them rules a
// lane out; otherwise at least two must have one at 2.5 or 4 m, so a single gap between the houses
// opposite is allowed.
bool Mason::on_a_lane(Vec2 a, Vec2 b) const {
    constexpr float WIDEST = 4;                      // m
    const Vec2 out = right_of(unit(b - a));
    int closed = 0;
    for (const float t : {0.2f, 0.5f, 0.8f}) {
        const Vec2 foot = lerp(a, b, t);
        const auto built = [&](float away) { return cells().at(lot.at(foot + out * away)) & Cells::BUILT; };
        if (built(1)) return false;                  // nobody gets in between
        closed += built(2.5f) || built(WIDEST);
    }
    return closed >= 2;
}

// Dresses a wall that people pass closely. Brick, rail and plaster are drawn along the whole wall;
// then each bay is built around the origin, with x along the wall and z outwards, and moved into
// position by place() at the end of the loop.
void Mason::lane_wall(Vec2 a, Vec2 b, float top) {
    constexpr Color IRON{0.20f, 0.22f, 0.25f}, ZINC{0.66f, 0.69f, 0.70f}, CLAY{0.74f, 0.38f, 0.25f};
    const Vec2 way = unit(b - a), out = right_of(way);
    const int count = bays(length(b - a), 3.2f), number = side_of(a, b);
    const float bay = length(b - a) / float(count);
    // Painted brick to the height of a hand, a rail over it; above them plaster, which has come off here and there, and cables.
    const float rail = top * FOOT_PAINT;
    plain(a, b, 0, top);
    with(BRICK, wall_color * 0.66f).moulding({a, b}, {{0.02f, 0}, {0.02f, rail}}, false);
    trim(0.9f).moulding({a, b}, {{0.02f, rail}, {0.06f, rail + 0.02f}, {0.06f, rail + 0.08f}, {0, rail + 0.11f}}, false);
    // A patch of bare brick: a fan of seven triangles with an uneven rim. `k % SIDES` makes the
    // last rim point ask for the same luck as the first, so that the ring closes, and at.x gives
    // patches at different places different shapes.
    const auto bared = [&](Vec3 at, float wide, float high) {
        constexpr int SIDES = 7;
        const auto rim = [&](int k) {
            const float turn = float(k) * 2 * PI / SIDES, out = 0.7f + 0.5f * luck(120 + k % SIDES + int(at.x * 7));
            return at + Vec3{std::cos(turn) * out * wide, std::sin(turn) * out * high, 0};
        };
        for (int k = 0; k < SIDES; ++k) with(BRICK, {0.72f, 0.40f, 0.29f}).triangle(at, rim(k), rim(k + 1));
    };
    const auto plate = [&](Vec2 from, Vec2 to, float z, Color color) { with(PLAIN, color).quad({from.x, from.y, z}, {to.x, from.y, z}, {to.x, to.y, z}, {from.x, to.y, z}); };

    // A clay box with two pairs of leaf pictures, one standing above it and one hanging over its
    // front. The second pair runs through the picture backwards, so that the two do not look
    // alike. The plant is drawn once for the whole side.
    const auto flowers = [&](float half, float y) {
        with(STUCCO, CLAY).box({-half, y, 0}, {half, y + 0.17f, 0.20f}, "z");
        leaf(luck(95 + number) < 0.5f ? BOUGAINVILLEA : HIBISCUS, {0.95f, 0.95f, 0.95f});
        for (const float side : {-0.5f, 0.5f}) {
            const float x = side * half, wide = half * 0.72f;
            quad({x - wide, y + 0.08f, 0.13f}, {x + wide, y + 0.08f, 0.13f}, {x + wide, y + 0.50f, 0.20f}, {x - wide, y + 0.50f, 0.20f}, {0.1f, 0.3f}, {0.9f, 0.9f});
            quad({x - wide, y - 0.06f, 0.22f}, {x + wide, y - 0.06f, 0.22f}, {x + wide, y + 0.32f, 0.16f}, {x - wide, y + 0.32f, 0.16f}, {0.9f, 0.2f}, {0.1f, 0.8f});
        }
    };
    for (int k = 0; k < count; ++k) {
        const Vec2 foot = a + way * (bay * (float(k) + 0.5f));
        const Mark here = mark();
        // The four kinds follow one another from a start drawn for this side, so neighbouring bays
        // always differ.
        switch ((k + int(luck(90 + number) * 4)) % 4) {
            case 0:                                  // a back door with its lamp
                trim().box({-0.56f, 0, 0}, {0.56f, 2.22f, 0.05f}, "zy");
                with(WOOD, neon_color * 0.5f).box({-0.46f, 0.04f, 0}, {0.46f, 2.12f, 0.08f}, "zy");
                with(METAL, ZINC).box({0.32f, 1.0f, 0.08f}, {0.38f, 1.16f, 0.12f}, "z"), box({-0.75f, 2.36f, 0}, {0.75f, 2.41f, 0.42f}, "z");
                with(METAL, IRON).box({0.78f, 1.86f, 0}, {0.94f, 1.92f, 0.16f}, "z");
                with(PLAIN, WARM, 170).box({0.80f, 1.92f, 0.02f}, {0.92f, 2.10f, 0.14f}, "zy");
                // Lights are noted in the coordinates of the house, not of the bay, so the lamp's
                // place is worked out from foot, way and out; 0.86 is the middle of the lamp box
                // above.
                notes.lights.push_back({{foot.x + out.x * 0.5f + way.x * 0.86f, 2.0f, foot.y + out.y * 0.5f + way.y * 0.86f}, WARM, 1.2f});
                break;
            case 1:                                  // rain from the roof; a meter for each flat
                with(METAL, trim_color).tube({{0.95f, 0.12f, 0.08f}, {0.95f, top, 0.08f}}, 0.05f, 6);
                for (const float y : {0.5f, 2.0f}) with(METAL, ZINC).box({0.87f, y, 0}, {1.03f, y + 0.05f, 0.14f}, "z");
                with(WOOD, wall_color * 0.55f).box({-0.98f, 1.18f, 0}, {0.12f, 1.76f, 0.03f}, "z");
                for (const float x : {-0.75f, -0.43f, -0.11f}) {
                    with(METAL, ZINC).box({x - 0.13f, 1.25f, 0.03f}, {x + 0.13f, 1.60f, 0.12f}, "z");
                    with(METAL, IRON).box({x - 0.085f, 1.42f, 0.12f}, {x + 0.085f, 1.56f, 0.135f}, "z");
                    // Plate, marks and the red label each lie a few millimetres in front of what
                    // carries them; in one plane they would flicker.
                    plate({x - 0.07f, 1.435f}, {x + 0.07f, 1.545f}, 0.138f, {0.93f, 0.92f, 0.86f});
                    for (const float y : {1.46f, 1.50f}) plate({x - 0.05f, y}, {x + 0.05f, y + 0.016f}, 0.140f, IRON);
                    plate({x - 0.06f, 1.31f}, {x + 0.02f, 1.35f}, 0.124f, {0.75f, 0.16f, 0.13f});
                    with(METAL, ZINC).tube({{x, 1.60f, 0.05f}, {x, 1.84f, 0.05f}}, 0.014f, 3);
                }
                with(METAL, ZINC).tube({{-0.80f, 1.84f, 0.05f}, {0.6f, 1.84f, 0.05f}, {0.6f, top, 0.05f}}, 0.02f, 4);
                flowers(0.5f, 0.62f);
                break;
            case 2:                                  // a window, and flowers under it
                trim().box({-0.62f, 1.05f, 0}, {0.62f, 2.35f, 0.06f}, "z"), box({-0.70f, 1.0f, 0}, {0.70f, 1.07f, 0.12f}, "z");
                // The picture spans one whole number in each direction, drawn in by JUST_INSIDE.
                // `number + k` gives neighbouring bays different windows.
                with(TOWN_WINDOW, trim_color).quad({-0.55f, 1.11f, 0.065f}, {0.55f, 1.11f, 0.065f}, {0.55f, 2.29f, 0.065f}, {-0.55f, 2.29f, 0.065f},
                                                   Vec2{float(number + k), 30} + Vec2{JUST_INSIDE, JUST_INSIDE}, Vec2{float(number + k + 1), 31} - Vec2{JUST_INSIDE, JUST_INSIDE});
                for (const float x : {-0.87f, 0.87f}) with(LOUVRE, neon_color * 0.6f).box({x - 0.24f, 1.05f, 0}, {x + 0.24f, 2.35f, 0.05f}, "z");
                flowers(0.6f, 0.78f);
                break;
            default:                                 // what cools the kitchen, above people's heads, and a box of flowers
                with(METAL, trim_color).box({-0.42f, 2.05f, 0.05f}, {0.42f, 2.62f, 0.34f});
                with(LOUVRE, ZINC).quad({-0.36f, 2.11f, 0.345f}, {0.36f, 2.11f, 0.345f}, {0.36f, 2.56f, 0.345f}, {-0.36f, 2.56f, 0.345f});
                for (const float x : {-0.34f, 0.34f}) with(METAL, ZINC).box({x - 0.02f, 2.0f, 0}, {x + 0.02f, 2.05f, 0.36f}, "z"), beam({x, 1.82f, 0.01f}, {x, 2.0f, 0.28f}, 0.022f);
                with(METAL, ZINC).tube({{0.48f, 0.05f, 0.03f}, {0.48f, 2.2f, 0.03f}, {0.42f, 2.2f, 0.1f}}, 0.014f, 3);
                flowers(0.55f, 1.0f);
        }
        if (luck(100 + number + k) < 0.6f) bared({1.28f, rail + 0.75f + 0.6f * luck(101 + k), 0.008f}, 0.32f, 0.42f);
        // Bare patches on the left come in even bays and posters, which need the same place, in
        // odd ones.
        if (k % 2 == 0 && luck(110 + number + k) < 0.7f) bared({-1.25f, rail + 0.8f + 0.7f * luck(111 + k), 0.008f}, 0.30f, 0.50f);
        if (top > 2.9f)
            with(METAL, IRON).tube({{-bay / 2, 2.76f, 0.03f}, {0, 2.70f, 0.03f}, {bay / 2, 2.76f, 0.03f}}, 0.014f, 3);
        if (k % 2) sign(BUS_AD + (number + k) % BUS_ADS, 40).quad({-1.58f, 1.15f, 0.02f}, {-1.0f, 1.15f, 0.02f}, {-1.0f, 1.97f, 0.02f}, {-1.58f, 1.97f, 0.02f}, {0, 0}, {1, 1});      // a poster
        place(here, {foot.x, 0, foot.y}, heading_of(out));
    }
}

// Sides draw lots of their own.
int Mason::side_of(Vec2 a, Vec2 b) const { return std::abs(a.x - b.x) > std::abs(a.y - b.y) ? 20 : a.x > 0 ? 0 : 40; }

// The uv counts whole pieces, so none is cut at the end of the wall: 10 m at 3.4 m each gives 3
// pieces of 3.33 m. `first` and `row` shift the choice of pieces.
void Mason::pieced(Vec2 a, Vec2 b, float from, float to, int set, float each, int first, int row) {
    const float across = float(bays(length(b - a), each)), up = float(bays(to - from, each));
    with(PIECED, wall_color, 0, set).quad({a.x, from, a.y}, {b.x, from, b.y}, {b.x, to, b.y}, {a.x, to, a.y}, {float(first), float(row)}, {float(first) + across, float(row) + up});
}

// Looks outwards every 3 m up to 15 m and puts up nothing if a house stands at any of those
// points. The board is twice as wide as high and hangs 6 cm before the wall.
void Mason::advert(Vec2 a, Vec2 b, float foot, float high) {
    const Vec2 way = unit(b - a), out = right_of(way), middle = (a + b) / 2, at = middle + out * 0.06f;
    for (float away = 3; away <= 15; away += 3)      // nobody looks at a wall close by
        if (cells().at(lot.at(middle + out * away)) & Cells::BUILT) return;
    board({at.x, foot + high / 2, at.y}, heading_of(out), high * 2, BILLBOARD + int(luck(70 + int(middle.x)) * float(BILLBOARDS)), 30);
}

// Needs less room in front than an advert, just no house at 2.5 m. On a short wall the width stops
// at 0.9 of its length and the height shrinks with it, since board() takes half the width.
void Mason::mural(Vec2 a, Vec2 b, float foot, float high, int which) {
    const Vec2 way = unit(b - a), out = right_of(way), at = (a + b) / 2 + out * 0.09f;      // before tubes that run there
    if (cells().at(lot.at((a + b) / 2 + out * 2.5f)) & Cells::BUILT) return;
    const float width = std::min(high * 2, length(b - a) * 0.9f);
    board({at.x, foot + high / 2, at.y}, heading_of(out), width, MURAL + which, 14);
}

// A wall out of view becomes a long_wall(). Otherwise floors of at least 3 m fill it where the
// height allows: top = 10 gives three of 3.33 m, the lowest built by low_wall() and the other two
// as flat pictures. With one floor flat_windows() gets 0 and draws nothing.
void Mason::back_wall(Vec2 a, Vec2 b, float top, bool far) {
    if (!in_view(a, b)) return long_wall(a, b, top, far);
    const int floors = std::max(1, int(top / 3));
    const float each = top / float(floors);
    low_wall(a, b, each, far);
    flat_windows(a, b, each, each, floors - 1, bays(length(b - a), 3.2f), TOWN_SIDE, 130);
}

void Mason::long_wall(Vec2 a, Vec2 b, float top, bool far) {
    constexpr float BOARD_FROM = 3.6f;               // m; below hang whatever people spray and the game puts there
    pieced(a, b, 0, top, YARD_PIECES, 3.4f, side_of(a, b));
    // The picture's height is held by the space above BOARD_FROM, by the wall's length and by 4.5
    // m. A wall 9 m high and 10 m long allows 3.6 m; one of 5 m leaves 1 m, which is too little,
    // and stays bare.
    const float high = std::min({top - BOARD_FROM - 0.4f, length(b - a) * 0.36f, 4.5f});
    const int number = side_of(a, b);
    // Half the draws ask for a mural, whose picture depends on the district; the others ask for an
    // advert. Either may still decline because of a house in front.
    if (high > 1.2f && luck(60 + number) < 0.5f) mural(a, b, BOARD_FROM, high, lot.district == "Bay Docks" ? FISH : lot.district == "Studio Key" ? FILM : luck(61 + number) < 0.6f ? DANCE : COFFEE);
    else if (high > 1.2f) advert(a, b, BOARD_FROM, high);
    if (far) return;
    trim().moulding({a, b}, {{0, BOARD_FROM - 0.2f}, {0.12f, BOARD_FROM - 0.16f}, {0.12f, BOARD_FROM}, {0, BOARD_FROM}}, false);
}

// Builds real openings, not pictures. Level bands run the whole length below, between and above
// the rows of windows; piers fill the gaps within a row, and jambs, head, sill and glass are then
// set `deep` into the wall. An opening must be narrower than its bay and lower than its storey.
// The parameter `bays` hides the function of that name here.
void Mason::windows(Vec2 a, Vec2 b, float foot, float storey, int floors, int bays, Opening o, int first, float open) {
    const Vec2 way = unit(b - a), out = right_of(way);
    const float whole = length(b - a), bay = whole / float(bays), left = (bay - o.width) / 2;
    // s runs along the wall, `in` goes into it and y goes up.
    const auto at = [&](float s, float in, float y) {
        const Vec2 p = a + way * s - out * in;
        return Vec3{p.x, y, p.y};
    };
    const auto face = [&](float from, float to, float low, float high) { quad(at(from, 0, low), at(to, 0, low), at(to, 0, high), at(from, 0, high)); };

    wall(open);
    // There is one band more than there are floors: the first starts at the foot, the last ends at
    // the top. LAP lets them run a little into the rows of piers.
    for (int f = 0; f <= floors; ++f) {              // the wall between two rows of windows
        const float low = f ? foot + float(f - 1) * storey + o.high - LAP : foot;
        face(0, whole, low, f < floors ? foot + float(f) * storey + o.low + LAP : foot + float(floors) * storey);
    }
    for (int f = 0; f < floors; ++f) {
        const float low = foot + float(f) * storey + o.low, high = foot + float(f) * storey + o.high;
        wall(open);
        // One pier more than bays: the outer two are `left` wide, those between two windows twice
        // that. A bay of 3 m with a window of 1.4 m gives 0.8 and 1.6 m.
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
            // Windows whose sill is 3 m or less above the ground are not noted.
            if (low > 3) notes.windows.push_back({at((s0 + s1) / 2, 0, low), out});
        }
    }
}

// One quad for the whole wall: windows are not cut out but counted in the uv, from `first` to
// `first + bays` and from `row` to `row + floors`.
void Mason::flat_windows(Vec2 a, Vec2 b, float foot, float storey, int floors, int bays, int layer, int first, int row) {
    if (floors < 1) return;
    const float top = foot + float(floors) * storey;
    with(layer, wall_color).quad({a.x, foot, a.y}, {b.x, foot, b.y}, {b.x, top, b.y}, {a.x, top, a.y}, {float(first), float(row)}, {float(first + bays), float(row + floors)});
}

// Bands of glass along an open curve. Wall, sill and head follow the curve as mouldings, and the
// glass follows it `deep` further in, with one pane to each piece of the curve, so the points of
// the curve decide the width of the panes.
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
        // Closes the slots between wall and glass at both ends of the curve, where no moulding
        // reaches.
        upright(curve.front(), glass.front(), sill, head), upright(glass.back(), curve.back(), sill, head);
        with(o.layer, trim_color).open(0.8f);
        for (size_t k = 0; k + 1 < glass.size(); ++k) {
            const Vec2 a = glass[k], b = glass[k + 1], uv{float(first) + float(k) + JUST_INSIDE, float(f) + JUST_INSIDE};
            quad({a.x, sill, a.y}, {b.x, sill, b.y}, {b.x, head, b.y}, {a.x, head, a.y}, uv, uv + Vec2{1, 1} * (1 - 2 * JUST_INSIDE));
        }
    }
}

// Puts the four walls together: upper floors first, with real windows only on the near model's
// front, then the ground floor at the sides and back. Sides and back start their windows at 40, 60
// and 80 and the front at 0, so that they do not all show the same rooms.
void Mason::body(const Storeys& s, bool far, float bay, Opening opening, int flat_layer) {
    const Vec2 left{-x(), z()}, right{x(), z()}, back_right{x(), -z()}, back_left{-x(), -z()};
    const int across = bays(lot.width, bay), deep = bays(lot.depth, bay * 1.2f);
    if (far) flat_windows(left, right, s.ground, s.each, s.count, across, flat_layer, 0);
    else if (s.count) windows(left, right, s.ground, s.each, s.count, across, opening, 0);
    for (int f = 0; !far && flat_layer == HOTEL_FAR && f < s.count; ++f) {       // the ledge that its picture has
        const float y = s.ground + float(f) * s.each + std::max(opening.high + 0.06f, s.each * 0.795f);
        trim().moulding({left, right}, {{0, y}, {0.12f, y + 0.02f}, {0.12f, y + 0.12f}, {0, y + 0.14f}}, false);
    }
    const int side = flat_layer == TOWN_FAR ? TOWN_SIDE : flat_layer;
    flat_windows(right, back_right, s.ground, s.each, s.count, deep, side, 40);
    flat_windows(back_right, back_left, s.ground, s.each, s.count, across, side, 60);
    flat_windows(back_left, left, s.ground, s.each, s.count, deep, side, 80);
    // What goes round the corner from the front takes a piece of each side wall; the returned
    // depth is cut off the front end of that wall, so that the two do not overlap.
    const float on_the_right = round_the_corner(1, s.ground, far), on_the_left = round_the_corner(-1, s.ground, far);
    low_wall(right - Vec2{0, on_the_right}, back_right, s.ground, far), low_wall(back_right, back_left, s.ground, far);
    low_wall(back_left, left - Vec2{0, on_the_left}, s.ground, far);
}

void Mason::cornice(float y, float out, float high) {
    trim().moulding({{-x(), z()}, {x(), z()}}, {{0, y}, {out, y + high * 0.4f}, {out, y + high}, {0, y + high}}, false);
}

// Two kinds have a shape here, and other values draw nothing. STEPPED is a block with a cap, or
// one flat piece when far; ROUND is an arch 0.9 m high over 0.6 of `half` to either side, in 8
// steps or 4.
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
        // Gives the arch a thickness of 0.3 m with a top and a back; the far model keeps just the
        // front face.
        if (!far) trim().quad(a, b, b + back, a + back), wall(0.8f).quad({b.x, y, b.z - 0.3f}, {a.x, y, a.z - 0.3f}, a + back, b + back);
    }
}

// Reads corner 3 as the lowest and corner 1 as the highest of a rectangle, so outlines of four
// points must keep that order. Others need at least four points too, because both corners are read
// before the size is checked.
void Mason::roof_cover(const Path& outline, float y) {
    constexpr Color COVERS[] = {{1, 1, 1}, {0.80f, 0.81f, 0.85f}, {0.95f, 0.90f, 0.87f}, {0.88f, 0.92f, 0.89f}};
    const Color cover = COVERS[int(luck(81) * 4)];
    constexpr float EACH = 7.5f;                     // m
    const Vec2 low = outline[3], high = outline[1];  // of a rectangle
    with(PIECED, cover, 0, ROOF_PIECES).open(0.9f);
    if (outline.size() == 4) quad({low.x, y, high.y}, {high.x, y, high.y}, {high.x, y, low.y}, {low.x, y, low.y}, {}, {float(bays(high.x - low.x, EACH)), float(bays(high.y - low.y, EACH))});
    else {
        // `tile` is state that later shapes use as well, so it has to go back to WALL_TILE after
        // the slab.
        tile = EACH, slab(outline, y);
        tile = WALL_TILE;
    }
}

// Closes the house above `top` with a parapet, a cover and, on larger roofs, a hut. `_hut` must be
// set before the machines and the notes, which both place things around it.
void Mason::flat_roof(const Path& outline, float top, float parapet, bool far) {
    constexpr float THICK = 0.25f;
    wall().moulding(outline, {{0, top - LAP}, {0, top + parapet}}, true, 0.5f);
    if (x() > 5.5f && z() > 5.5f) {                  // the stair comes up in a hut at the back
        _hut = {(luck(80) - 0.5f) * x(), -z() + 2.9f};
        wall(0.95f).box({_hut.x - 1.5f, top, _hut.y - 1.3f}, {_hut.x + 1.5f, top + 2.5f, _hut.y + 1.3f}, "y");
    }
    if (far) {
        // A hut that lies in front of the back wall, `_hut.y > -z()`, is the sign that there is
        // one; the tests below ask the same.
        if (_hut.y > -z()) _machines(top, far);
        // The far roof lies just below the parapet's edge, which makes the parapet's inner side
        // needless.
        roof_cover(outline, top + parapet - 0.1f);
        return;
    }
    wall().moulding(outline, {{0, top + parapet}, {-THICK, top + parapet}, {-THICK, top + 0.05f}}, true, 0.5f);
    roof_cover(offset(outline, -THICK + 0.02f, true), top + 0.06f);
    if (_hut.y > -z()) {
        const Vec3 door{_hut.x, top + 0.06f, _hut.y + 1.31f};
        with(LOUVRE, trim_color * 0.6f).quad(door - Vec3{0.45f, 0, 0}, door + Vec3{0.45f, 0, 0}, door + Vec3{0.45f, 2, 0}, door + Vec3{-0.45f, 2, 0});
        wall(0.95f).box({_hut.x - 1.65f, top + 2.5f, _hut.y - 1.45f}, {_hut.x + 1.65f, top + 2.62f, _hut.y + 1.45f});
    }
    // Must run before _machines(), which keeps clear of the spots noted here.
    note_roof(top + 0.06f, 0);
    if (_hut.y > -z()) _machines(top, far);
}

void Mason::_machines(float y, bool far) {
    constexpr float HUT = 2.62f;                     // m
    constexpr Color TANKS[] = {{0.78f, 0.42f, 0.32f}, {0.90f, 0.88f, 0.80f}, {0.40f, 0.62f, 0.62f}}, STEEL{0.78f, 0.80f, 0.80f};
    const bool large = x() > 8 && z() > 8;
    // On a small roof the draw goes up to four and the fourth means no tank; on a large one it
    // goes up to three, which all have one. The tank stands on the hut's lid, 2.62 m above the
    // roof.
    if (const int kind = int(luck(78) * (large ? 3 : 4)); kind < 3) with(METAL, TANKS[kind]).turned({_hut.x, y + HUT, _hut.y}, {{0.95f, 0}, {0.95f, 1.5f}, {0, 2}}, far ? 4 : 8);
    if (!large) return;
    // Two squares overlap if they do so in both directions, so a place is free as soon as one
    // distance is large enough for each spot.
    const auto free = [&](Vec2 at, Vec2 half) {      // of what the game puts on the roof
        return std::none_of(notes.spots.begin(), notes.spots.end(), [&](const HouseNotes::Spot& s) { return std::abs(s.at.x - at.x) < s.room + half.x && std::abs(s.at.y - at.y) < s.room + half.y; });
    };
    // The row of machines starts beside the hut and runs towards the farther side of the house,
    // one every 2.6 m as far as the roof reaches, and four at most.
    const float side = _hut.x > 0 ? -1.0f : 1.0f, first = _hut.x + side * 2.6f;
    const int count = far ? 1 : std::min(4, int((x() - side * first) / 2.6f));
    const float back = -z() + 0.4f, half = 1;
    // `from` starts above `to`, which means that no machine stands yet.
    Vec2 row{x(), -x()};                             // from and to
    for (int k = 0; k < count; ++k) {
        const float middle = first + side * (float(k) * 2.6f + 1.1f);
        if (!free({middle, back + 0.65f}, {half, 0.65f})) {
            // Taken places before the first machine are passed over, but one after it ends the
            // row. The single solid block from row.x to row.y therefore has no gap in it.
            if (row.x < row.y) break;
            continue;
        }
        with(METAL, STEEL).box({middle - half, y, back}, {middle + half, y + 1.6f, back + 1.3f}, "yz");
        if (far) continue;
        with(LOUVRE, STEEL * 0.8f).quad({middle - 0.85f, y + 0.35f, back + 1.31f}, {middle + 0.85f, y + 0.35f, back + 1.31f}, {middle + 0.85f, y + 1.4f, back + 1.31f}, {middle - 0.85f, y + 1.4f, back + 1.31f});
        row = {std::min(row.x, middle - half), std::max(row.y, middle + half)};
    }
    if (far) return;
    if (row.x < row.y) solid({row.x, back}, {row.y, back + 1.3f}, y + 1.6f, y);

    const float out = x() * 0.62f;                   // daylight for the stairs, and a tower that cools water
    // Skylight and tower stand on opposite sides of the middle, and each is left out if a spot
    // needs its place.
    if (free({-out, 0}, {2.2f, 1})) {
        with(GLASS_BLOCK, {0.72f, 0.90f, 0.94f}).box({-out - 2.2f, y, -1}, {-out + 2.2f, y + 1.1f, 1}, "y");
        solid({-out - 2.2f, -1}, {-out + 2.2f, 1}, y + 1.1f, y);
    }
    if (!free({out, 0}, {1.3f, 1.3f})) return;
    with(LOUVRE, STEEL).turned({out, y, 0}, {{1.3f, 0}, {1.3f, 1.9f}}, 8), with(METAL, STEEL * 0.9f).turned({out, y, 0}, {{1.3f, 1.9f}, {0, 1.7f}}, 8);
    solid({out - 1.2f, -1.2f}, {out + 1.2f, 1.2f}, y + 1.9f, y);
}

void Mason::roof_board(float y, const Shop& shop, float width, bool far) {
    const float front = z() - 0.7f, high = width / 2, foot = y + 0.5f;
    with(PLAIN, {0.09f, 0.09f, 0.12f}).box({-width / 2 - 0.12f, foot - 0.1f, front - 0.22f}, {width / 2 + 0.12f, foot + high + 0.12f, front});
    // The sheet faces backwards because its corners run from right to left. It lies 1 cm behind
    // the box, or 8 cm in the far model.
    const float back = front - (far ? 0.3f : 0.23f);         // pale sheet metal: from behind a sign is no black hole in the sky
    with(CORRUGATED, {0.74f, 0.74f, 0.76f}).quad({width / 2 + 0.12f, foot - 0.1f, back}, {-width / 2 - 0.12f, foot - 0.1f, back}, {-width / 2 - 0.12f, foot + high + 0.12f, back}, {width / 2 + 0.12f, foot + high + 0.12f, back});
    shop_sign(shop, {0, foot + high / 2, front + 0.03f}, width, far);
    if (far) return;
    for (const float post : {-0.38f, 0.38f}) {
        with(METAL, {0.3f, 0.3f, 0.34f}).beam({post * width, y - 0.3f, front - 0.1f}, {post * width, foot, front - 0.1f}, 0.12f);
        beam({post * width, y - 0.3f, front - 1.8f}, {post * width, foot + high * 0.7f, front - 0.2f}, 0.08f);
    }
}

// Notes the roof's height, what is solid and where things may stand. Room for a spot shrinks with
// the roof: half sizes of 6 by 6 m give 1.92 m instead of 2.6.
void Mason::note_roof(float y, float inset) {
    const float half_x = x() - inset, half_z = z() - inset, room = std::min({2.6f, half_x * 0.32f, half_z * 0.32f});
    notes.roof = y;
    solid({-x(), -z()}, {x(), z() - porch}, y);
    // Moves the block that solid() has just added to the front of the list, so nothing may be
    // added between these two lines.
    std::rotate(notes.blocks.begin(), notes.blocks.end() - 1, notes.blocks.end());           // awnings come after the house
    if (_hut.y > -z()) solid(_hut - Vec2{1.5f, 1.3f}, _hut + Vec2{1.5f, 1.3f}, y + 2.45f, y);
    constexpr size_t WANTED = 5;
    for (const Vec2 part : {Vec2{-0.62f, -0.58f}, {0.6f, -0.6f}, {0.62f, 0.5f}, {-0.62f, 0.5f}, {0, 0.1f}, {-0.62f, 0}, {0.62f, -0.05f}, {0, 0.6f}}) {
        const Vec2 at{part.x * half_x, part.y * half_z};
        // A spot is dropped only if it comes too near the hut in both directions. The list is in
        // order of preference, and the first five that fit are kept.
        const bool free = std::abs(at.x - _hut.x) > 1.5f + room * 0.7f || std::abs(at.y - _hut.y) > 1.3f + room * 0.7f;
        if (free && notes.spots.size() < WANTED) notes.spots.push_back({at, room});
    }
    if (half_x > 4.5f) notes.billboard = {{0, half_z * 0.35f}, {half_x * 2 - 1.4f, std::min(3.0f, half_z)}};
}

// Stands in for a sloping roof with five stacked boxes. On a straight slope from half 5 to ridge 0
// they measure 4.5, 3.5, 2.5, 1.5 and 0.5; `round` follows a quarter circle instead, which keeps
// the lower boxes wide.
void Mason::solid_slope(Vec2 half, Vec2 ridge, float low, float high, bool round) {
    constexpr int STEPS = 5;
    for (int k = 0; k < STEPS; ++k) {                // the middle of every step lies on the roof
        const float t = (float(k) + 0.5f) / STEPS, in = round ? 1 - std::sqrt(1 - t * t) : t;
        const Vec2 here = lerp(half, ridge, in);
        solid(here * -1, here, lerp(low, high, float(k + 1) / STEPS), lerp(low, high, float(k) / STEPS));
    }
}

// The parameter `solid` hides the method of that name here. It chooses between a closed parapet
// and three rails with end posts, both 0.95 m high.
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
    // Starting one metre short puts the first lamp half a metre along the line. `since` is carried
    // over corners, so the spacing does not begin anew with each piece.
    float since = EVERY - 1;
    // For a closed path `closed` adds one more round, the piece from the last point back to the
    // first.
    for (size_t i = 0; i + 1 < lit.size() + closed; ++i) {
        const Vec2 a = lit[i], b = lit[(i + 1) % lit.size()];
        for (float s = 0; s < length(b - a); s += 0.5f) {
            if ((since += 0.5f) < EVERY) continue;
            const Vec2 p = a + unit(b - a) * s;
            light({p.x, y, p.y}, neon_color, 0.55f), since = 0;
        }
    }
}

// Where they point is written into their uv, across each stroke: from afar the shader draws them broader.
void Mason::letters(const Lines& lines, Vec3 o, float yaw, Color c, float thick, bool from_behind) {
    // At yaw 0 `right` is +x and `face` is +z, the front of the house.
    const Vec3 right{std::cos(yaw), 0, -std::sin(yaw)}, face = cross(right, UP);
    with(PLAIN, c, 255, STROKES);
    struct End { Vec2 at, side; };
    const auto front = [&](End e) { return Corner{o + right * e.at.x + UP * e.at.y, face, e.side}; };
    const auto back = [&](End e) { return Corner{o + right * e.at.x + UP * e.at.y, face * -1, {-e.side.x, e.side.y}}; };
    for (const Line& l : lines) {
        // A line needs at least two points, since the direction at its first point is taken from
        // the second.
        End high, low;                               // where the stroke before ended: strokes of a line join without a gap
        for (size_t i = 0; i < l.size(); ++i) {
            const Vec2 before = i ? unit(l[i] - l[i - 1]) : unit(l[1] - l[0]), after = i + 1 < l.size() ? unit(l[i + 1] - l[i]) : before;
            const Vec2 middle = unit(before + after), end = i == 0 ? before * -1 : i + 1 == l.size() ? before : Vec2{};
            // At a bend the side is lengthened so that the stroke keeps its width: at a right
            // angle the factor is 1.41. The floor of 0.5 limits it to 2, or sharp corners would
            // grow long spikes. The ends of a line reach out by 0.3 of the thickness.
            const Vec2 side = right_of(middle) * (thick / 2 / std::max(0.5f, dot(middle, after))), p = l[i] + end * (thick * 0.3f);
            const End a{p + side, side}, b{p - side, side * -1};
            if (i) {
                smooth_quad({front(low), front(b), front(a), front(high)});
                // The back takes the same points in the opposite order and turns the sideways part
                // of the uv round, because right and left change places for someone behind the
                // sign.
                if (from_behind) smooth_quad({back(high), back(a), back(b), back(low)});
            }
            high = a, low = b;
        }
    }
}

void Mason::name(const std::string& text, Vec2 at, float high, float width, Color c, float thick, bool far, float out) {
    std::string capitals = text;
    // block() knows no small letters and would drop them.
    for (char& letter : capitals) letter = char(std::toupper(letter));
    // From afar the corners stay unrounded, which saves points, and the strokes are 1.3 times as
    // thick.
    letters(fit(block(capitals, far ? 0 : 1), at, high, width), {0, 0, z() + out}, 0, c, far ? thick * 1.3f : thick, false);
}

// `m` is the middle of the board. Without a height it is half as high as wide. Above a glow of 100
// it also gets two lamps 0.9 m in front; the adverts and murals in this file, at 30 and 14, get
// none.
void Mason::board(Vec3 m, float yaw, float width, int picture, int glow, float height) {
    const float s = std::sin(yaw), c = std::cos(yaw), half = (height > 0 ? height : width / 2) / 2;
    const Vec3 right{c * width / 2, 0, -s * width / 2}, up{0, half, 0}, out{s, 0, c};
    sign(picture, glow).quad(m - right - up, m + right - up, m + right + up, m - right + up, {0, 0}, {1, 1});
    // Puts a plain material in place of the picture, so that shapes drawn next do not take it
    // over.
    with(PLAIN, {});
    if (glow > 100)
        for (const float part : {-0.6f, 0.6f}) light(m + right * part + out * 0.9f, neon_color, std::min(width * 0.42f, 1.8f));
}

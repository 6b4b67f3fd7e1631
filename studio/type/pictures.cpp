// The game's logo, chrome letters before a setting sun, and the small icons of its menus.
#include "studio/studio.h"
#include "studio/type/recipes.h"
#include "studio/type/strokes.h"

#include "platform/image.h"

#include <algorithm>

namespace {

constexpr int WIDE = 739, TALL = 700;
constexpr Vec2 SUN{372, 262};
constexpr float SUN_SIZE = 232;          // pixels from its middle to its edge

//                     wide   tall   stem  arm    round  slant  side
constexpr Pen CHROME{  0.46f, 0.62f, 0.21f, 0.145f, 0.42f, 0.16f, 0.02f};

constexpr Color PINK{1, 0.22f, 0.62f}, NIGHT{0.09f, 0.02f, 0.16f};

struct Stop { float at; Color color; };
// Finds the first stop beyond `at` and blends from the one before it. Stops must rise and there
// must be at least one. Below the first stop the division by zero gives minus infinity, which the
// clamp turns into 0, so the first color holds; past the last stop the last one does. In the sun,
// 0.15 lies halfway from -0.2 to 0.5.
Color shade(std::initializer_list<Stop> stops, float at) {
    const Stop* before = stops.begin();
    for (const Stop& stop : stops) {
        if (at < stop.at) return lerp(before->color, stop.color, std::clamp((at - before->at) / (stop.at - before->at), 0.0f, 1.0f));
        before = &stop;
    }
    return before->color;
}

// Puts a color over what is there, with alpha kept apart from the color. Half cover on an empty
// pixel gives over = all = 0.5, so the new color goes in unmixed at alpha 0.5; on an opaque pixel
// it mixes half and half and alpha stays 1.
void lay(Image& on, int x, int y, Color color, float cover) {
    const float over = color.a * std::clamp(cover, 0.0f, 1.0f);
    // Also keeps 0 / 0 out of the mix below when both the pixel and the color are clear.
    if (over <= 0) return;
    const Color under = on.at(x, y);
    const float all = over + under.a * (1 - over);
    Color mixed = lerp(under, color, over / all);
    mixed.a = all;
    on.set(x, y, mixed);
}

void draw_sun(Image& on) {
    for (int y = 0; y < TALL; ++y)
        for (int x = 0; x < WIDE; ++x) {
            const Vec2 p{float(x) + 0.5f, float(y) + 0.5f};
            const float deep = (p.y - SUN.y) / SUN_SIZE;              // -1 at its top, 1 at its foot
            const Color color = shade(
                {{-1, {1, 0.93f, 0.45f}}, {-0.2f, {1, 0.62f, 0.25f}}, {0.5f, {1, 0.22f, 0.50f}}, {1, {0.62f, 0.10f, 0.72f}}}, deep);
            // Negative inside the disc. Half a pixel less this distance, clamped in lay, softens
            // the edge over one pixel.
            const float far = length(p - SUN) - SUN_SIZE;
            float cover = 0.5f - far;
            constexpr float SLIT = 31;                               // the slits widen towards the sea
            // The four slits added keep fmod's argument positive for all rows that are cut, which
            // begin 28 pixels above the middle. A slit is 3 pixels high at the middle, and 186
            // pixels further down, where deep is 0.8, nearly 12.
            const float slit = std::fmod(p.y - SUN.y + 4 * SLIT, SLIT), open = std::max(0.0f, 3 + 11 * deep);
            if (deep > -0.12f) cover = std::min(cover, slit - open + 0.5f);
            lay(on, x, y, color, cover);
            // The glow counts from the edge outwards; inside it is nothing, or it would fill the
            // slits, which stay clear.
            lay(on, x, y, {1, 0.35f, 0.55f, 0.35f}, far > 0 ? std::exp(-far / 16) : 0);
        }
}

// A trunk that leans, and fronds that hang from its top like open fingers.
void draw_palm(Image& on, Vec2 foot, Vec2 top, float size) {
    struct Leaf { Vec2 at, way; float long_; };
    std::vector<Leaf> leaves;
    std::vector<std::pair<Vec2, float>> stems;                       // discs along trunk and midribs
    // The middle point of a curve through three: halfway up, but shifted towards the foot's side.
    // From 98 to 128 it stands at 102.5 instead of 113, so the trunk rises steeply first and leans
    // over later.
    const Vec2 lean{(foot.x + top.x) / 2 + (foot.x - top.x) * 0.35f, (foot.y + top.y) / 2};
    for (float k = 0; k <= 1; k += 0.004f)
        stems.push_back({lerp(lerp(foot, lean, k), lerp(lean, top, k), k), size * lerp(0.075f, 0.04f, k)});
    // Angles in radians with y down: -1.72 points almost straight up, 0.1 and 0.5 a little below
    // the level.
    constexpr float TURNS[] = {-3.5f, -2.95f, -2.35f, -1.72f, -1.15f, -0.55f, 0.1f, 0.5f};
    for (const float turn : TURNS) {
        const Vec2 out{std::cos(turn), std::sin(turn) * 0.95f};
        const float reach = size * (0.95f + 0.12f * std::sin(turn * 5));
        for (float k = 0.04f; k <= 1; k += 0.045f) {
            // The sag grows with the square of the way along the midrib, so a frond leaves the
            // trunk straight and droops at its tip. The next line is the direction of this same
            // curve: 1.7 is twice 0.85, and the two must change together.
            const Vec2 at = top + out * (reach * k) + Vec2{0, reach * 0.85f * k * k};
            const Vec2 along = unit(out + Vec2{0, 1.7f * k});
            stems.push_back({at, size * 0.014f});
            // Leaves are longest at k = 0.4, where the sine is taken at half of PI, and shrink
            // towards the tip; the bound of 1 keeps the length from turning negative.
            const float long_ = size * 0.21f * std::sin(PI * std::min(0.18f + 0.8f * k, 1.0f));
            for (const float side : {-1.0f, 1.0f})
                leaves.push_back({at, unit(along * 1.1f + Vec2{-along.y, along.x} * side + Vec2{0, 0.35f}), long_});
        }
    }
    // The box that is searched, measured from the top. It must hold fronds and trunk alike:
    // sideways nothing further than this from the top is drawn, the foot included.
    const float most = size * 2.2f;
    for (int y = std::max(0, int(top.y - most)); y < std::min(TALL, int(std::max(foot.y, top.y + most))); ++y)
        for (int x = std::max(0, int(top.x - most)); x < std::min(WIDE, int(top.x + most)); ++x) {
            const Vec2 p{float(x) + 0.5f, float(y) + 0.5f};
            float far = 1e9f;
            for (const auto& [at, thick] : stems) far = std::min(far, length(p - at) - thick);
            for (const Leaf& leaf : leaves) {
                // The nearest point on the leaf's middle line, held between its two ends. The
                // leaf's half width then shrinks from there to almost nothing at the tip; the 1
                // added to the length keeps the division sound for very short leaves.
                const float part = std::clamp(dot(p - leaf.at, leaf.way), 0.0f, leaf.long_);
                far = std::min(far, length(p - leaf.at - leaf.way * part) - size * 0.020f * (1 - part / (leaf.long_ + 1)));
            }
            // Reaches 1.2 pixels further than the dark shape laid over it next, and that much
            // stays visible as a rim.
            lay(on, x, y, {0.95f, 0.25f, 0.75f}, 1.7f - far);         // the sun behind it draws its edge
            lay(on, x, y, NIGHT, 0.5f - far);
        }
}

// One line of letters, as wide as told. Their edges catch light from above left; a sky and its horizon lie in the metal.
void draw_line(Image& on, std::u32string_view text, float left, float right, float base) {
    struct Placed { Shape shape; float x, wide; };
    std::vector<Placed> letters;
    // Counts in parts of the letter size; pixels come in once the whole line is measured and
    // `size` is known.
    float pen = 0;
    for (const char32_t letter : text) {
        if (letter == '<') {                                         // the next one stands nearer
            pen -= 0.11f;
            continue;
        }
        const Strokes& drawn = strokes_of(letter);
        pen += CHROME.side + CHROME.stem / 2;
        letters.push_back({shape_of(drawn, CHROME), pen, width_of(drawn, CHROME)});
        pen += letters.back().wide + CHROME.side + CHROME.stem / 2;
    }
    // The slant pushes the top of the last letter to the right, so its share is added to the width
    // before the line is fitted between left and right.
    const float high = CHROME.tall + CHROME.arm, lean = high * CHROME.slant, size = (right - left) / (pen + lean);
    const auto outside_at = [&](float x, float y) {                  // pixels
        const float up = (base - y) / size;
        // Takes the slant back out: the pixel is moved to where it would lie in an upright letter,
        // as the shapes are stored upright.
        const Vec2 p{(x - left) / size - up * CHROME.slant, up};
        float far = 1e9f;
        for (const Placed& letter : letters)
            if (p.x > letter.x - 0.5f && p.x < letter.x + letter.wide + 0.5f)
                far = std::min(far, outside(letter.shape, {p.x - letter.x, p.y}, CHROME));
        // Pixels near no letter still hold 1e9 here; the bound gives them a plain value that the
        // slopes and the glow can work with.
        return std::min(far * size, 60.0f);
    };
    // 60 pixels of room above and below. The glow ends about 44 pixels from a letter, where its
    // exponential falls to the 0.02 taken off, so it isn't cut short by this margin except at the
    // picture's foot.
    const int top = int(base - high * size) - 60, foot = std::min(TALL, int(base) + 60), rows = foot - top;
    std::vector<float> field(size_t(rows) * WIDE);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < WIDE; ++x) field[size_t(y) * WIDE + size_t(x)] = outside_at(float(x) + 0.5f, float(top + y) + 0.5f);
    // Beyond the border the nearest value is repeated, so the slopes below can ask for neighbours
    // of the outermost pixels.
    const auto far_at = [&](int x, int y) { return field[size_t(std::clamp(y, 0, rows - 1)) * WIDE + size_t(std::clamp(x, 0, WIDE - 1))]; };

    for (int y = 0; y < rows; ++y)                                   // first what lies behind all letters: glow and dark rim
        for (int x = 0; x < WIDE; ++x) {
            const float far = far_at(x, y);
            lay(on, x, top + y, {PINK.r, PINK.g, PINK.b, 0.75f}, std::exp(-std::max(far - 9, 0.0f) / 9) - 0.02f);
            // Pink reaches 11 pixels out and the dark above it 8, which leaves a pink line of 3
            // pixels round the dark rim.
            lay(on, x, top + y, PINK, 11.5f - far);
            lay(on, x, top + y, NIGHT, 8.5f - far);
        }
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < WIDE; ++x) {
            const float far = far_at(x, y);
            if (far > 1) continue;
            const float up = (base - float(top + y)) / (high * size);
            // Two waves of different length make the horizon uneven, between 0.428 and 0.492 of
            // the height. Sky is measured from here to the top, ground from the baseline to here,
            // so both follow the waves.
            const float horizon = 0.46f + 0.02f * std::sin(float(x) / 34) + 0.012f * std::sin(float(x) / 13);
            const Color sky = shade(
                {{0, {0.93f, 0.99f, 1}}, {0.35f, {0.45f, 0.82f, 1}}, {0.8f, {0.14f, 0.30f, 0.78f}}, {1, {0.42f, 0.62f, 1}}},
                (up - horizon) / (1 - horizon));
            const Color ground = shade(
                {{0, {1, 0.93f, 0.86f}}, {0.4f, {1, 0.58f, 0.62f}}, {0.85f, {0.55f, 0.12f, 0.50f}}, {1, {0.16f, 0.03f, 0.24f}}},
                up / horizon);
            // The distance grows fastest straight away from the letter, so this points outwards
            // from the nearest edge. Against the direction of the light it gives 1 for edges
            // facing above left and -1 for those facing away.
            const Vec2 slope = unit(Vec2{far_at(x + 1, y) - far_at(x - 1, y), far_at(x, y + 1) - far_at(x, y - 1)});
            const float light = dot(slope, unit(Vec2{-0.5f, -1}));
            // All rim down to 6 pixels inside the letter, all sky or ground from 7.5 pixels on,
            // blended between.
            const float edge = std::clamp((far + 7.5f) / 1.5f, 0.0f, 1.0f);
            const Color rim = lerp(Color{0.70f, 0.78f, 0.95f}, light > 0 ? Color{1, 1, 1} : Color{0.24f, 0.14f, 0.42f}, std::abs(light));
            lay(on, x, top + y, lerp(up > horizon ? sky : ground, rim, edge), 0.5f - far);
        }
}

void draw_glint(Image& on, Vec2 at, float size) {
    for (int y = int(at.y - size); y <= int(at.y + size); ++y)
        for (int x = int(at.x - size); x <= int(at.x + size); ++x) {
            const Vec2 off = Vec2{std::abs(float(x) + 0.5f - at.x), std::abs(float(y) + 0.5f - at.y)} / size;
            // Two thin diamonds crossed: each ray is a whole size long, but at the middle only a
            // sixteenth of that to either side. The round core is added below.
            const float ray = std::max(0.0f, 1 - off.x - off.y * 16) + std::max(0.0f, 1 - off.y - off.x * 16);
            lay(on, x, y, {1, 1, 1}, 1.6f * ray + 2.4f * std::max(0.0f, 0.22f - length(off)));
        }
}

// Later layers cover earlier ones: sun, palms, the two lines, then the glints on the metal. The
// fade must come last, since it scales the alpha that all of them left behind.
Image logo() {
    Image on(WIDE, TALL);
    draw_sun(on);
    draw_palm(on, {98, 420}, {128, 150}, 118);
    draw_palm(on, {650, 420}, {618, 196}, 96);
    draw_line(on, U"T<OL<V", 40, 706, 452);
    draw_line(on, U"GAME", 26, 692, 668);
    draw_glint(on, {139, 266}, 46);
    draw_glint(on, {655, 482}, 34);
    for (int y = 0; y < TALL; ++y)                                   // the glow is gone before the picture ends
        for (int x = 0; x < WIDE; ++x) {
            Color color = on.at(x, y);
            // Alpha is 0 on the outermost pixels, half at 10 pixels from the nearest edge and
            // untouched from 20 on.
            color.a *= std::min(float(std::min({x, y, WIDE - 1 - x, TALL - 1 - y})) / 20, 1.0f);
            on.set(x, y, color);
        }
    return on;
}

constexpr char NOTE[] = R"(<svg viewBox="0 0 18 18"><path d="M6 3 L15 1 L15 4 L6 6 Z" fill="white"/>
<line x1="6.7" y1="3.5" x2="6.7" y2="14" stroke="white" stroke-width="1.5"/>
<line x1="14.3" y1="2" x2="14.3" y2="12" stroke="white" stroke-width="1.5"/>
<circle cx="4.8" cy="14.2" r="2.6" fill="white"/><circle cx="12.4" cy="12.2" r="2.6" fill="white"/></svg>)";
constexpr char CROSS[] = R"(<svg viewBox="0 0 26 26"><line x1="5" y1="4" x2="21" y2="22" stroke="white" stroke-width="3.6"/>
<line x1="21" y1="4" x2="5" y2="22" stroke="white" stroke-width="3.6"/></svg>)";

}  // namespace

void interface_pictures(OrderBook& book) {
    // The drawing is done inside the function handed over with the order, when that is called with
    // a shelf.
    book.add({"type/logo", {}, [](Shelf& shelf) { shelf.put("assets/logo/tolvgame_logo_chrome_cut.png", logo().file("logo.png")); }});
    book.add({"type/icons", {}, [](Shelf& shelf) {
        shelf.put("assets/ui/icon_note.png", draw_svg(NOTE).file("note.png"));
        shelf.put("assets/ui/icon_x.png", draw_svg(CROSS).file("x.png"));
    }});
}

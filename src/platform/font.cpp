// What letters measure, and how they look at each size.
#include "platform/font.h"

#include "platform/files.h"
#include "platform/font_face.h"
#include "platform/glyphs.h"
#include "platform/print.h"

#include <algorithm>
#include <unordered_map>

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#define STBTT_STATIC
#define STB_TRUETYPE_IMPLEMENTATION
#include <stb/stb_truetype.h>
#pragma GCC diagnostic pop

namespace {

constexpr float CRISP_UP_TO = 40;        // pixels: smaller letters are pulled onto whole rows
constexpr float OVERSHOOT = 0.022f;      // of the size: how far round letters reach beyond straight ones
// Marks a pair not asked for yet; 0 won't do, because it is a valid answer.
constexpr short NO_KERNING = INT16_MIN;

}  // namespace

struct Font::Face {
    std::string path, file;
    // Points into the bytes of file, so file must stay unchanged for as long as this is used.
    stbtt_fontinfo info{};
    bool whole = false;                  // the file could be read
    int number = 0;
    float em = 0;                        // from font units to parts of the size
    float rise = 0.8f, fall = 0.2f;      // above and below the baseline, parts of the size
    std::vector<float> rows;             // heights at which many letters end, parts of the size, rising
    mutable std::unordered_map<char32_t, int> glyphs;
    mutable std::array<short, 96 * 96> pairs;    // kerning between ASCII letters, once asked for

    int glyph(char32_t letter) const;
    float step(char32_t letter) const;   // how far the pen moves, parts of the size
    float kerning(char32_t before, char32_t letter) const;
    float top_of(char32_t letter) const;
};

// Glyph 0 means the letter is missing. That answer is remembered too, so the warning comes once
// per letter and not at every drawing. In an unreadable font each letter ends up as 0.
int Font::Face::glyph(char32_t letter) const {
    const auto [found, is_new] = glyphs.try_emplace(letter, 0);
    if (is_new && whole) found->second = stbtt_FindGlyphIndex(&info, int(letter));
    if (is_new && found->second == 0) warn("The font %s has no letter U+%04X", path.c_str(), unsigned(letter));
    return found->second;
}

float Font::Face::step(char32_t letter) const {
    const int index = glyph(letter);
    // The pen's step for the box that is drawn instead.
    if (!index) return 0.6f;
    int step, side;
    stbtt_GetGlyphHMetrics(&info, index, &step, &side);
    return float(step) * em;
}

float Font::Face::kerning(char32_t before, char32_t letter) const {
    if (!whole || !before) return 0;
    const bool plain = before >= 32 && before < 128 && letter >= 32 && letter < 128;
    short unknown = NO_KERNING;
    // ASCII pairs refer to their place in the table, so the assignment below fills it; "AV" is at
    // 33 * 96 + 54 = 3222. Other pairs refer to the local value and are looked up anew each time.
    short& units = plain ? pairs[(before - 32) * 96 + (letter - 32)] : unknown;
    if (units == NO_KERNING) units = short(stbtt_GetGlyphKernAdvance(&info, glyph(before), glyph(letter)));
    return float(units) * em;
}

float Font::Face::top_of(char32_t letter) const {
    int x0, y0, x1, y1;
    // Asks the library directly, since glyph() would warn about a letter that is only being
    // measured here.
    const int index = stbtt_FindGlyphIndex(&info, int(letter));
    return index && stbtt_GetGlyphBox(&info, index, &x0, &y0, &x1, &y1) ? float(y1) * em : 0;
}

namespace {
// Fonts are added and never removed, so the pointers that load() gives out stay good and a font's
// number is its index here.
std::vector<std::unique_ptr<Font>> fonts;

// The library believes every font; this one asks whether all tables are there and add up to what their list says: 16 bytes
// each, at 12. The sum of the table "head" leaves out the word that holds the sum of the whole file.
bool all_there(std::string_view file, size_t start) {
    const auto number = [&](size_t at, int bytes) {
        size_t value = 0;
        // Numbers in a font file have their highest byte first.
        for (int i = 0; i < bytes; ++i) value = value << 8 | uint8_t(file[at + size_t(i)]);
        return value;
    };
    if (start + 12 > file.size()) return false;
    const size_t tables = number(start + 4, 2);
    if (start + 12 + tables * 16 > file.size()) return false;
    for (size_t table = start + 12; table < start + 12 + tables * 16; table += 16) {
        // An entry holds the name, the sum, the start and the size, 4 bytes each.
        const size_t from = number(table + 8, 4), size = number(table + 12, 4);
        if (from + size > file.size()) return false;
        const bool head = file.substr(table, 4) == "head";
        uint32_t sum = 0;
        // Adds up words of 4 bytes, wrapping at 32 bits as the format wants. A table whose size
        // isn't a multiple of 4 counts as if filled up with zeros: the fifth of 5 bytes is the top
        // byte of a second word.
        for (size_t at = 0; at < size; ++at)
            if (!head || at / 4 != 2) sum += uint32_t(uint8_t(file[from + at])) << (24 - 8 * (at % 4));
        if (sum != number(table + 4, 4)) return false;
    }
    return true;
}
}

Font* Font::first() { return fonts.empty() ? nullptr : fonts.front().get(); }

const std::string& Font::path() const { return face->path; }

// The same path gives the same font, compared as plain text. A file that couldn't be read is
// remembered as well, so it isn't tried again.
Font* Font::load(std::string_view path) {
    for (const auto& font : fonts)
        if (font->face->path == path) return font.get();

    auto face = std::make_shared<Face>();
    face->path = path;
    face->number = int(fonts.size());
    face->pairs.fill(NO_KERNING);
    face->file = files::read(path).value_or("");
    const auto* bytes = reinterpret_cast<const unsigned char*>(face->file.data());
    const int start = face->file.size() > 12 ? stbtt_GetFontOffsetForIndex(bytes, 0) : -1;
    // The order counts: the library follows the offsets in the file without checking them, so the
    // tables are looked through before it parses them.
    face->whole = start >= 0 && all_there(face->file, size_t(start)) && stbtt_InitFont(&face->info, bytes, start);
    if (face->whole) {
        int rise, fall, gap;
        stbtt_GetFontVMetrics(&face->info, &rise, &fall, &gap);
        face->em = stbtt_ScaleForMappingEmToPixels(&face->info, 1);
        // The gap between lines is split, half above and half below. The font gives its fall as a
        // negative number, hence the sign.
        face->rise = float(rise + gap / 2) * face->em;
        face->fall = float(-fall + gap / 2) * face->em;
        // From low to high, and a top counts only if it exceeds the last one by more than the
        // overshoot. This keeps the rows rising and far enough apart to be told from each other.
        for (const char32_t letter : {U'x', U'H', U'd'})
            if (const float top = face->top_of(letter); top > (face->rows.empty() ? 0 : face->rows.back()) + OVERSHOOT)
                face->rows.push_back(top);
    } else {
        warn("The font %s can't be read: its letters are boxes", face->path.c_str());
    }
    fonts.push_back(std::make_unique<Font>());
    fonts.back()->face = face;
    return fonts.back().get();
}

// Adds up in parts of the size and multiplies once at the end, so widths grow in exact proportion
// to the size.
float Font::width(std::string_view text, int size) const {
    float wide = 0;
    for (char32_t before = 0; !text.empty();) {
        const char32_t letter = next_letter(text);
        wide += face->kerning(before, letter) + face->step(letter);
        before = letter;
    }
    return wide * float(size);
}

float Font::height(int size) const { return (face->rise + face->fall) * float(size); }
float Font::rise(int size) const { return face->rise * float(size); }

float font_face::kerning(const Font& font, char32_t before, char32_t letter) {
    return font.face->kerning(before, letter);
}
float font_face::advance(const Font& font, char32_t letter) { return font.face->step(letter); }
int font_face::number(const Font& font) { return font.face->number; }

std::vector<font_face::Outline> font_face::outlines(const Font& font, char32_t letter, float fineness) {
    const Font::Face& face = *font.face;
    std::vector<Outline> all;
    stbtt_vertex* corners = nullptr;
    // A missing letter has no corners and so gives no outlines, unlike draw(), which makes a box.
    const int index = face.glyph(letter), count = index ? stbtt_GetGlyphShape(&face.info, index, &corners) : 0;
    const auto place = [&](float x, float y) { return Vec2{x, y} * face.em; };
    for (int k = 0; k < count; ++k) {
        const stbtt_vertex& v = corners[k];
        if (v.type == STBTT_vmove) {
            all.push_back({place(v.x, v.y)});
            continue;
        }
        const Vec2 from = all.back().back(), to = place(v.x, v.y), bend = place(v.cx, v.cy), bend2 = place(v.cx1, v.cy1);
        // Curves are cut by the straight distance between their ends: 0.45 at a fineness of 0.1
        // gives 5 parts. At least 2 are made, so that a short curve keeps its bend. The fineness
        // must be above 0.
        const int parts = v.type == STBTT_vline ? 1 : std::max(2, int(length(to - from) / fineness) + 1);
        for (int part = 1; part <= parts; ++part) {
            const float k = float(part) / float(parts), rest = 1 - k;
            if (v.type == STBTT_vcubic)
                all.back().push_back(from * (rest * rest * rest) + bend * (3 * rest * rest * k) + bend2 * (3 * rest * k * k) + to * (k * k * k));
            else if (v.type == STBTT_vcurve)
                all.back().push_back(from * (rest * rest) + bend * (2 * rest * k) + to * (k * k));
            else
                all.back().push_back(to);
        }
    }
    if (corners) stbtt_FreeShape(&face.info, corners);
    // The outline is closed by agreement, so an end that repeats the start is dropped. This comes
    // before the count below, which then sees only distinct ends.
    for (Outline& outline : all)
        if (outline.size() > 1 && length(outline.front() - outline.back()) < 1e-5f) outline.pop_back();
    std::erase_if(all, [](const Outline& outline) { return outline.size() < 3; });
    return all;
}

// ---- Letters as pixels

namespace {

// Pulls the heights at which most letters end onto whole rows of pixels: small type gets sharp upper and lower edges.
class Rows {
public:
    // Builds a table from true heights to pulled ones. A row at 0.53 of 20 pixels lies at 10.6 and
    // goes to 11, and so does 11.04, where round letters end. Just below the baseline the
    // overshoot is flattened to 0 in the same way. Large type leaves the table empty, and then
    // heights pass unchanged.
    Rows(const Font::Face& face, float pixels) {
        if (pixels > CRISP_UP_TO) return;
        const float over = OVERSHOOT * pixels;
        _pull(-over, 0);
        _pull(0, 0);
        for (const float row : face.rows) {
            const float to = std::max(std::round(row * pixels + 0.05f), 1.0f);    // rather taller than lower: easier to read
            _pull(row * pixels, to);
            _pull(row * pixels + over, to);
        }
    }
    // Between two known heights it interpolates; beyond the first and the last it shifts by a
    // fixed amount, so descenders and accents keep their shape.
    float operator()(float y) const {
        if (_from.empty()) return y;
        if (y <= _from.front()) return y - _from.front() + _to.front();
        for (size_t k = 1; k < _from.size(); ++k)
            if (y <= _from[k]) return lerp(_to[k - 1], _to[k], (y - _from[k - 1]) / std::max(_from[k] - _from[k - 1], 1e-6f));
        return y - _from.back() + _to.back();
    }

private:
    void _pull(float from, float to) {
        // A height not above the last is left out: the search and the interpolation need rising
        // ones.
        if (!_from.empty() && from <= _from.back()) return;
        _from.push_back(from);
        _to.push_back(to);
    }
    std::vector<float> _from, _to;
};

font_face::Coverage draw_box(float pixels) {
    font_face::Coverage box;
    box.width = std::max(int(pixels * 0.5f), 3);
    box.height = std::max(int(pixels * 0.7f), 3);
    box.left = std::max(int(pixels * 0.05f), 0);
    box.top = -box.height;
    box.texels.assign(size_t(box.width) * box.height, 0);
    const int thick = std::max(int(pixels / 16), 1);
    for (int y = 0; y < box.height; ++y)
        for (int x = 0; x < box.width; ++x)
            if (std::min({x, y, box.width - 1 - x, box.height - 1 - y}) < thick) box.texels[size_t(y) * box.width + x] = 255;
    return box;
}

}  // namespace

font_face::Coverage font_face::draw(const Font& font, char32_t letter, float pixels, int shift) {
    const Font::Face& face = *font.face;
    const int index = face.glyph(letter);
    if (!index) return draw_box(pixels);
    Coverage drawn;
    stbtt_vertex* corners = nullptr;
    const int count = stbtt_GetGlyphShape(&face.info, index, &corners);
    // A letter without a shape, such as a space, covers nothing; the pen's step comes from
    // advance().
    if (!count) return drawn;

    const float scale = face.em * pixels, aside = float(shift) / 4;
    const Rows rows(face, pixels);
    float low_x = 1e9f, low_y = 1e9f, high_x = -1e9f, high_y = -1e9f;
    const auto pull = [&](short x, short& y) {
        // The height is pulled in pixels and stored back in font units, because the rasterizer
        // applies the scale itself.
        y = short(std::lround(rows(float(y) * scale) / scale));
        low_x = std::min(low_x, float(x) * scale), high_x = std::max(high_x, float(x) * scale);
        low_y = std::min(low_y, float(y) * scale), high_y = std::max(high_y, float(y) * scale);
    };
    for (int k = 0; k < count; ++k) {
        stbtt_vertex& v = corners[k];
        pull(v.x, v.y);
        // Control points are pulled too, or curves would bulge past their moved ends. They count
        // towards the box, which may so be larger than the letter but not smaller.
        if (v.type == STBTT_vcurve || v.type == STBTT_vcubic) pull(v.cx, v.cy);
        if (v.type == STBTT_vcubic) pull(v.cx1, v.cy1);
    }
    drawn.left = int(std::floor(low_x + aside));
    // Storing whole font units can leave a pulled top a hair above its row. With 11.004 the small
    // addition gives -11 instead of -12, which would add an empty row.
    drawn.top = int(std::floor(-high_y + 0.01f));
    drawn.width = int(std::ceil(high_x + aside)) - drawn.left + 1;
    drawn.height = int(std::ceil(-low_y)) - drawn.top + 1;
    drawn.texels.assign(size_t(drawn.width) * drawn.height, 0);
    stbtt__bitmap into{drawn.width, drawn.height, drawn.width, drawn.texels.data()};
    // The rasterizer turns y downwards here, and left and top shift the letter so that its box
    // begins at texel 0.
    stbtt_Rasterize(&into, 0.2f, corners, count, scale, scale, aside, 0, drawn.left, drawn.top, 1, nullptr);
    stbtt_FreeShape(&face.info, corners);
    return drawn;
}

// Each texel takes the strongest one within reach, so that corners stay round and thin lines stay whole.
font_face::Coverage font_face::widen(const Coverage& letter, float by) {
    if (letter.texels.empty()) return {letter.width, letter.height, letter.left, letter.top, {}};
    const int reach = int(std::ceil(by));
    Coverage wide;
    wide.width = letter.width + 2 * reach;
    wide.height = letter.height + 2 * reach;
    wide.left = letter.left - reach;
    wide.top = letter.top - reach;
    wide.texels.assign(size_t(wide.width) * wide.height, 0);
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -reach; dx <= reach; ++dx) {
            // Full within the distance, then fading over one more pixel: widened by 1.5, a texel
            // at distance 1 counts fully, one at 2 by half, and one at 2.5 or more not at all.
            const float strength = std::clamp(by + 1 - std::sqrt(float(dx * dx + dy * dy)), 0.0f, 1.0f);
            if (strength <= 0) continue;
            // Out of 256 rather than 255, so that full strength followed by the shift by 8 leaves
            // a value as it was.
            const int weight = int(strength * 256);
            for (int y = 0; y < letter.height; ++y) {
                const uint8_t* from = &letter.texels[size_t(y) * letter.width];
                uint8_t* to = &wide.texels[size_t(y + reach + dy) * wide.width + (reach + dx)];
                for (int x = 0; x < letter.width; ++x) to[x] = std::max<uint8_t>(to[x], uint8_t(from[x] * weight >> 8));
            }
        }
    return wide;
}

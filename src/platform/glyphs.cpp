// The one picture that holds all letters in use.
#include "platform/glyphs.h"

#include "platform/font_face.h"

#include <algorithm>
#include <unordered_map>

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#define STBRP_STATIC
#define STB_RECT_PACK_IMPLEMENTATION
#include <stb/stb_rect_pack.h>
#pragma GCC diagnostic pop

namespace {

constexpr int FIRST_SIZE = 1024, LARGEST_SIZE = 4096;    // of the picture
constexpr int GAP = 1;                   // texels between glyphs, so that none bleeds into the next
constexpr float LARGEST_LETTER = 600;    // pixels

using font_face::Coverage;

// All state of the picture in one place. The packer keeps pointers into `nodes` and into itself,
// so an Atlas must not be copied or moved.
struct Atlas {
    // Changed rows run from `top` up to but not including `bottom`; equal values mean that nothing
    // changed.
    int size = 0, age = 0, top = 0, bottom = 0;
    std::vector<uint8_t> texels;
    std::unordered_map<uint64_t, glyphs::Glyph> placed;
    stbrp_context packer{};
    std::vector<stbrp_node> nodes;

    Atlas() { empty(FIRST_SIZE); }

    void empty(int new_size) {
        size = new_size;
        ++age;
        texels.assign(size_t(size) * size, 0);
        placed.clear();
        nodes.resize(size_t(size));
        stbrp_init_target(&packer, size, size, nodes.data(), size);
        // The first rectangle in an empty packer lands at (0, 0), so glyphs::WHITE at (2, 2) lies
        // inside this block.
        stbrp_rect white{0, 4, 4, 0, 0, 0};
        stbrp_pack_rects(&packer, &white, 1);
        for (int y = 0; y < 4; ++y) std::fill_n(&texels[size_t(y) * size], 4, 255);
        top = 0;
        bottom = size;
    }

    glyphs::Glyph place(const Coverage& letter) {
        glyphs::Glyph glyph{0, 0, letter.width, letter.height, letter.left, letter.top};
        if (letter.texels.empty()) return {};
        stbrp_rect spot{0, letter.width + GAP, letter.height + GAP, 0, 0, 0};
        stbrp_pack_rects(&packer, &spot, 1);
        // Without room the picture doubles, or at 4096 starts again at the same size. A letter too
        // large even for that is turned away first, or this would go round forever.
        if (!spot.was_packed) {
            if (letter.width + GAP > LARGEST_SIZE - 8 || letter.height + GAP > LARGEST_SIZE - 8) return {};
            empty(std::min(size * 2, LARGEST_SIZE));    // whatever was drawn before draws itself anew, as the age tells
            return place(letter);
        }
        glyph.x = spot.x;
        glyph.y = spot.y;
        for (int y = 0; y < letter.height; ++y)
            std::copy_n(&letter.texels[size_t(y) * letter.width], letter.width, &texels[size_t(spot.y + y) * size + spot.x]);
        // After take_changed() both are 0, and min() alone would stretch the range up to row 0. A
        // glyph 20 high at row 300 gives 300 to 320.
        if (top == bottom) top = glyph.y, bottom = glyph.y;
        top = std::min(top, glyph.y);
        bottom = std::max(bottom, glyph.y + glyph.height);
        return glyph;
    }
};

Atlas& atlas() {
    static Atlas only;
    return only;
}

}  // namespace

glyphs::Glyph glyphs::glyph(const Font& font, char32_t letter, float pixels, int shift, float widened) {
    pixels = std::clamp(pixels, 1.0f, LARGEST_LETTER);
    const auto eighths = [](float v) { return uint64_t(std::lround(v * 8)); };
    // Letter 21 bits, size 13, shift 2, outline 16, then the font. The largest size, 600 * 8 =
    // 4800, fits its 13 bits. Sizes that round to the same eighth share one glyph.
    const uint64_t key = uint64_t(letter) | eighths(pixels) << 21 | uint64_t(shift & 3) << 34 | eighths(widened) << 36 |
                         uint64_t(font_face::number(font)) << 52;
    Atlas& all = atlas();
    if (const auto found = all.placed.find(key); found != all.placed.end()) return found->second;

    Coverage drawn = font_face::draw(font, letter, pixels, shift);
    if (widened > 0) drawn = font_face::widen(drawn, widened);
    const Glyph placed = all.place(drawn);
    // Entered after place(), which may have cleared the map. Letters without texels are kept too,
    // so they aren't drawn again.
    all.placed[key] = placed;
    return placed;
}

const std::vector<uint8_t>& glyphs::picture() { return atlas().texels; }
int glyphs::size() { return atlas().size; }
int glyphs::age() { return atlas().age; }

glyphs::Changed glyphs::take_changed() {
    const Changed changed{atlas().top, atlas().bottom};
    atlas().top = atlas().bottom = 0;
    return changed;
}

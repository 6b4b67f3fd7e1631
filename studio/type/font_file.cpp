/*
 * Turns drawn letters into the bytes of a TrueType font. font_file collects outlines, widths, the
 * character map and the kerning as separate tables, then writes a directory and the tables behind
 * it. A letter's index in the list is its number in every table, so the order must stay the same
 * throughout. Measures are parts of the type size until units rounds them to steps of 1/EM.
 */
#include "studio/type/font_file.h"

#include <algorithm>
#include <cstdint>
#include <map>

namespace {

constexpr int EM = 2000;                 // units in the size
constexpr int BANDS = 40;                // rows in which the space between two letters is measured
constexpr float DEEP = 0.16f;            // of the size: space further in than this no longer looks like space between letters

// Writes numbers with the high byte first, as the format wants. Only the low bits are kept, so -3
// as u16 becomes FF FD, and values must fit their width.
class Bytes {
public:
    void u8(int v) { text += char(v); }
    void u16(int v) { u8(v >> 8), u8(v); }
    void u32(uint32_t v) { u16(int(v >> 16)), u16(int(v)); }
    std::string text;
};

int units(float part) { return int(std::lround(part * EM)); }

struct Box16 { int low_x = 0, low_y = 0, high_x = 0, high_y = 0; };

Box16 box_of(const Letter& letter) {
    // Starts inside out, so that the first point sets all four sides.
    Box16 box{32767, 32767, -32768, -32768};
    for (const Outline& outline : letter.outlines)
        for (const Vec2 p : outline) {
            box.low_x = std::min(box.low_x, units(p.x)), box.high_x = std::max(box.high_x, units(p.x));
            box.low_y = std::min(box.low_y, units(p.y)), box.high_y = std::max(box.high_y, units(p.y));
        }
    return letter.outlines.empty() ? Box16{} : box;
}

// Corners only, each as a step from the one before.
std::string drawing(const Letter& letter) {
    // Nothing written means that this letter's place equals the next one's, which is how the
    // format marks a blank such as the space.
    if (letter.outlines.empty()) return "";
    Bytes b;
    const Box16 box = box_of(letter);
    b.u16(int(letter.outlines.size()));
    for (const int v : {box.low_x, box.low_y, box.high_x, box.high_y}) b.u16(v);
    int corners = 0;
    // The number of each outline's last corner, counted through the whole letter: outlines of 4
    // and 3 corners give 3 and 6.
    for (const Outline& outline : letter.outlines) b.u16((corners += int(outline.size())) - 1);
    b.u16(0);                                        // no hints: the game sharpens small type itself
    for (int k = 0; k < corners; ++k) b.u8(1);       // on the line
    // All steps across come first, then all steps up. The last position carries over from one
    // outline to the next and starts again at 0 for the second round.
    for (const bool up : {false, true}) {
        int last = 0;
        for (const Outline& outline : letter.outlines)
            for (const Vec2 p : outline) {
                // Rounded before subtracting, so rounding errors do not add up along the outline.
                const int at = units(up ? p.y : p.x);
                b.u16(at - last);
                last = at;
            }
    }
    while (b.text.size() % 4) b.u8(0);
    return b.text;
}

// Where a letter begins and ends in each band of height; infinite where it has nothing.
struct Sides { float left[BANDS], right[BANDS]; };

// Cuts every edge to each band it touches and keeps the outermost x. An edge is straight, so the
// two ends of the cut piece are enough. With rise 0.8 and fall 0.2 a band is 0.025 high.
Sides sides_of(const Letter& letter, float rise, float fall) {
    Sides sides;
    std::fill_n(sides.left, BANDS, 1e9f);
    std::fill_n(sides.right, BANDS, -1e9f);
    for (const Outline& outline : letter.outlines)
        for (size_t k = 0; k < outline.size(); ++k) {
            const Vec2 a = outline[k], b = outline[(k + 1) % outline.size()];
            for (int band = 0; band < BANDS; ++band) {
                const float low = -fall + (rise + fall) * float(band) / BANDS, high = low + (rise + fall) / BANDS;
                if (std::max(a.y, b.y) < low || std::min(a.y, b.y) > high) continue;
                for (const float y : {std::clamp(a.y, low, high), std::clamp(b.y, low, high)}) {
                    // A level edge has no slope to divide by; its other end is added below.
                    const float x = a.y == b.y ? (y == a.y ? a.x : b.x) : a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
                    sides.left[band] = std::min(sides.left[band], x);
                    sides.right[band] = std::max(sides.right[band], x);
                }
                if (a.y == b.y) {
                    sides.left[band] = std::min(sides.left[band], b.x);
                    sides.right[band] = std::max(sides.right[band], b.x);
                }
            }
        }
    return sides;
}

struct Gap { float nearest = 1e9f, looks = 0; };

// Letters come near each other also across a corner, so the nearest rows above and below count along.
Gap gap(const Sides& a, float advance, const Sides& b) {
    Gap gap;
    float sum = 0;
    int rows = 0;
    for (int band = 0; band < BANDS; ++band) {
        float right = -1e9f;
        for (int near = std::max(band - 2, 0); near <= std::min(band + 2, BANDS - 1); ++near) right = std::max(right, a.right[near]);
        // The huge values of empty bands make this distance huge too, so they never count as
        // nearest.
        gap.nearest = std::min(gap.nearest, advance - right + b.left[band]);
        // Rows blank in both letters would only dilute the average.
        if (a.right[band] < -1e8f && b.left[band] > 1e8f) continue;
        // Each side counts up to DEEP, and so does their sum. With advance 0.6, right edge 0.5 and
        // next left edge 0.05, the row gives 0.15; with 0.10 it would give 0.20 and is cut to
        // 0.16.
        sum += std::min(advance - std::max(a.right[band], advance - DEEP) + std::min(b.left[band], DEEP), DEEP);
        ++rows;
    }
    gap.looks = rows ? sum / float(rows) : 0;
    return gap;
}

// Takes the space between two H as the measure and moves wider-looking pairs together. The letters
// must include one whose first code is H, and each letter needs at least one code.
std::string kerning(const std::vector<Letter>& letters, const Spacing& spacing, float rise, float fall) {
    std::vector<Sides> sides;
    for (const Letter& letter : letters) sides.push_back(sides_of(letter, rise, fall));
    const auto plain = [](const Letter& letter) { return letter.codes.front() > ' ' && letter.codes.front() < 127; };
    size_t straight = 0;
    while (letters[straight].codes.front() != 'H') ++straight;
    const float wanted = gap(sides[straight], letters[straight].advance, sides[straight]).looks;

    Bytes pairs;
    int count = 0;
    for (size_t a = 0; a < letters.size(); ++a)
        for (size_t b = 0; b < letters.size(); ++b) {
            if (!plain(letters[a]) || !plain(letters[b])) continue;
            const auto digit = [](const Letter& l) { return l.codes.front() >= '0' && l.codes.front() <= '9'; };
            if (digit(letters[a]) && digit(letters[b])) continue;    // figures that count stay in their columns
            const Gap now = gap(sides[a], letters[a].advance, sides[b]);
            // The least of three: the surplus space, the room left before the letters come too
            // near, and the largest move allowed. Surplus 0.03, room 0.07 and most 0.08 give 0.03;
            // with a step of 0.01 that is 3 steps, written as -60.
            const float closer = std::min({now.looks - wanted, now.nearest - spacing.tightest, spacing.most});
            // The small addition keeps a quotient like 2.9999 from dropping to 2. Negative results
            // end at the next line, so pairs are never pushed apart.
            const int move = int(closer / spacing.step + 0.01f);
            if (move <= 0) continue;
            // The loops run in rising order of a, then b, and readers that search the pairs by
            // halves rely on it.
            pairs.u16(int(a)), pairs.u16(int(b)), pairs.u16(-units(float(move) * spacing.step));
            ++count;
        }
    // Largest power of two within count, for that search: 100 pairs give 64 and shift 6.
    int power = 1, shift = 0;
    while (power * 2 <= count) power *= 2, ++shift;
    Bytes b;
    b.u16(0), b.u16(1);
    b.u16(0), b.u16(14 + count * 6), b.u16(1);       // one table of pairs, for lines that run across
    b.u16(count), b.u16(power * 6), b.u16(shift), b.u16((count - power) * 6);
    return b.text + pairs.text;
}

std::string letter_numbers(const std::vector<Letter>& letters) {
    std::map<char32_t, int> numbers;
    // If two letters claim a code, the later one gets it. Code 0 is not entered, so a letter with
    // no other code can be reached by number only.
    for (size_t k = 0; k < letters.size(); ++k)
        for (const char32_t code : letters[k].codes)
            if (code) numbers[code] = int(k);
    Bytes b;
    b.u16(0), b.u16(1), b.u16(3), b.u16(10), b.u32(12);
    b.u16(12), b.u16(0), b.u32(uint32_t(16 + numbers.size() * 12)), b.u32(0), b.u32(uint32_t(numbers.size()));
    // Each code is a range of its own, first and last alike; the map yields them in the rising
    // order that the table needs.
    for (const auto& [code, number] : numbers) b.u32(code), b.u32(code), b.u32(uint32_t(number));
    return b.text;
}

// Adds the text as 32-bit words, high byte first, and lets the sum wrap. A short tail counts as if
// filled with zeros, so padding does not change the result.
uint32_t sum_of(const std::string& text) {
    uint32_t sum = 0;
    for (size_t k = 0; k < text.size(); ++k) sum += uint32_t(uint8_t(text[k])) << (24 - 8 * (k % 4));
    return sum;
}

}  // namespace

std::string font_file(const std::vector<Letter>& letters, const Spacing& spacing, float rise, float fall) {
    Bytes places, widths;
    std::string drawings;
    // Starts at zero, so the common box always includes the origin.
    Box16 all;
    int most_corners = 0, most_outlines = 0, widest = 0;
    for (const Letter& letter : letters) {
        places.u32(uint32_t(drawings.size()));
        drawings += drawing(letter);
        const Box16 box = box_of(letter);
        widths.u16(units(letter.advance)), widths.u16(box.low_x);
        all = {std::min(all.low_x, box.low_x), std::min(all.low_y, box.low_y),
               std::max(all.high_x, box.high_x), std::max(all.high_y, box.high_y)};
        int corners = 0;
        for (const Outline& outline : letter.outlines) corners += int(outline.size());
        most_corners = std::max(most_corners, corners);
        most_outlines = std::max(most_outlines, int(letter.outlines.size()));
        widest = std::max(widest, units(letter.advance));
    }
    // One place more than there are letters: the last letter's length is the difference to this
    // one.
    places.u32(uint32_t(drawings.size()));

    Bytes head, line, most;
    head.u32(0x10000), head.u32(0x10000), head.u32(0), head.u32(0x5F0F3CF5), head.u16(3), head.u16(EM);
    for (int k = 0; k < 4; ++k) head.u32(0);         // no dates: the same letters make the same file
    for (const int v : {all.low_x, all.low_y, all.high_x, all.high_y}) head.u16(v);
    // The 1 announces 32-bit places, as places.u32 writes them; both must change together.
    head.u16(0), head.u16(6), head.u16(2), head.u16(1), head.u16(0);
    line.u32(0x10000), line.u16(units(rise)), line.u16(-units(fall)), line.u16(0), line.u16(widest);
    line.u16(0), line.u16(0), line.u16(all.high_x), line.u16(1);
    for (int k = 0; k < 7; ++k) line.u16(0);
    line.u16(int(letters.size()));
    most.u32(0x10000), most.u16(int(letters.size())), most.u16(most_corners), most.u16(most_outlines);
    for (const int v : {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0}) most.u16(v);

    const std::map<std::string, std::string> tables{
        {"cmap", letter_numbers(letters)}, {"glyf", drawings}, {"head", head.text}, {"hhea", line.text}, {"hmtx", widths.text},
        {"kern", kerning(letters, spacing, rise, fall)}, {"loca", places.text}, {"maxp", most.text}};
    Bytes file;
    // 128 and 3 belong to 8 tables, 8 * 16 and 2 to the 3rd; they hold up to 15 tables.
    file.u32(0x10000), file.u16(int(tables.size())), file.u16(128), file.u16(3), file.u16(int(tables.size()) * 16 - 128);
    // Places count from the start of the file: with 8 tables the first begins at 140.
    size_t place = 12 + tables.size() * 16;
    std::string body;
    // The map hands out the tables sorted by name, as the directory requires.
    for (const auto& [name, text] : tables) {
        file.text += name;
        // The length is without the padding that follows, which only brings the next table to a
        // multiple of four.
        file.u32(sum_of(text)), file.u32(uint32_t(place + body.size())), file.u32(uint32_t(text.size()));
        body += text;
        while (body.size() % 4) body += '\0';
    }
    return file.text + body;
}

// Text as a row of letters: reading UTF-8, breaking lines.
#include "platform/font.h"
#include "platform/glyphs.h"

#include <algorithm>

namespace {
constexpr char32_t BROKEN = 0xFFFD;
}

// Takes the first letter off text, which must not be empty. At least one byte goes each time, even
// a broken one, so loops over it come to an end.
char32_t next_letter(std::string_view& text) {
    // Past the end this gives 0, which is no following byte, so a sequence cut short comes out as
    // BROKEN.
    const auto byte = [&](size_t k) { return k < text.size() ? uint8_t(text[k]) : 0; };
    const uint8_t first = byte(0);
    // The top bits of the first byte tell how many follow; -1 is for a byte that can't begin a
    // letter. With C3 A9 one follows, and 3 << 6 | 0x29 gives 0xE9, é.
    const int more = first < 0x80 ? 0 : first >> 5 == 6 ? 1 : first >> 4 == 14 ? 2 : first >> 3 == 30 ? 3 : -1;
    char32_t letter = more <= 0 ? first : first & (0x3F >> more);
    for (int k = 1; k <= more; ++k) {
        // The byte that doesn't belong is left in text, as it may begin the next letter.
        if (byte(size_t(k)) >> 6 != 2) {
            text.remove_prefix(size_t(k));
            return BROKEN;
        }
        letter = letter << 6 | (byte(size_t(k)) & 0x3F);
    }
    text.remove_prefix(size_t(std::max(more, 0)) + 1);
    return more < 0 ? BROKEN : letter;
}

std::vector<std::string> lines_of(std::string_view text, const Font& font, int size, float width) {
    std::vector<std::string> lines(1);
    const auto fits = [&](const std::string& line) { return font.width(line, size) <= width; };
    while (!text.empty()) {
        if (text[0] == '\n') {
            lines.emplace_back();
            text.remove_prefix(1);
            continue;
        }
        // One word with the blanks before it.
        const size_t start = std::min(text.find_first_not_of(' '), text.size());
        const std::string_view blanks = text.substr(0, start);
        std::string_view word = text.substr(start, std::min(text.find_first_of(" \n", start), text.size()) - start);
        text.remove_prefix(start + word.size());

        // Blanks go with the word after them, so they are dropped when that word moves to a new
        // line.
        const std::string longer = lines.back() + std::string(blanks) + std::string(word);
        if (fits(longer)) {
            lines.back() = longer;
            continue;
        }
        if (!lines.back().empty()) lines.emplace_back();
        while (!word.empty()) {                  // a word too long for any line breaks between letters
            std::string_view rest = word;
            next_letter(rest);
            const std::string_view letter = word.substr(0, word.size() - rest.size());
            // An empty line takes any letter, so one wider than width still gets a line of its
            // own.
            if (!lines.back().empty() && !fits(lines.back() + std::string(letter))) lines.emplace_back();
            lines.back() += letter;
            word = rest;
        }
    }
    return lines;
}

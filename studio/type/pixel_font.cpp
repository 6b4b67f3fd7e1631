// The game's everyday type: letters of dots, seven high for capitals, ten to the size. Bold is the same drawing with
// half a dot more to the right of each.
#include "studio/studio.h"
#include "studio/type/font_file.h"
#include "studio/type/recipes.h"

#include "platform/glyphs.h"

#include <algorithm>
#include <map>
#include <sstream>

namespace {

constexpr int TALL = 9, BELOW = 2;       // dots; the last two lie below the baseline
// Fine enough to widen dots by less than a whole one: bold adds 4 of these, which is half a dot.
constexpr int FINE = 8;                  // parts of a dot
constexpr float DOT = 0.1f;              // of the size
// Room above and below the baseline. Letters fill 0.7 and 0.2 of it, so 0.2 stays free above and
// 0.1 below.
constexpr float RISE = 0.9f, FALL = 0.3f;

// Names of letters, and below them their dots.
const char* const LETTERS = R"(
A B C D E F G H I J K L M
.###. ####. .###. ####. #### #### .###. #...# # ...# #...# #... #.....#
#...# #...# #...# #...# #... #... #...# #...# # ...# #..#. #... ##...##
#...# #...# #.... #...# #... #... #.... #...# # ...# #.#.. #... #.#.#.#
##### ####. #.... #...# ###. ###. #.### ##### # ...# ##... #... #..#..#
#...# #...# #.... #...# #... #... #...# #...# # ...# #.#.. #... #.....#
#...# #...# #...# #...# #... #... #...# #...# # #..# #..#. #... #.....#
#...# ####. .###. ####. #### #... .###. #...# # .##. #...# #### #.....#
..... ..... ..... ..... .... .... ..... ..... . .... ..... .... .......
..... ..... ..... ..... .... .... ..... ..... . .... ..... .... .......
N O P Q R S T U V W X Y Z
#...# .###. ####. .###. ####. .#### ##### #...# #...# #.....# #...# #...# #####
##..# #...# #...# #...# #...# #.... ..#.. #...# #...# #.....# #...# #...# ....#
##..# #...# #...# #...# #...# #.... ..#.. #...# #...# #.....# .#.#. .#.#. ...#.
#.#.# #...# ####. #...# ####. .###. ..#.. #...# #...# #..#..# ..#.. ..#.. ..#..
#..## #...# #.... #.#.# #.#.. ....# ..#.. #...# .#.#. #.#.#.# .#.#. ..#.. .#...
#..## #...# #.... #..#. #..#. ....# ..#.. #...# .#.#. ##...## #...# ..#.. #....
#...# .###. #.... .##.# #...# ####. ..#.. .###. ..#.. #.....# #...# ..#.. #####
..... ..... ..... ..... ..... ..... ..... ..... ..... ....... ..... ..... .....
..... ..... ..... ..... ..... ..... ..... ..... ..... ....... ..... ..... .....
a b c d e f g h i j k l m
.... #... .... ...# .... .## .... #... # .# #... #. .....
.... #... .... ...# .... #.. .... #... . .. #... #. .....
.##. ###. .##. .### .##. ### .### ###. # .# #..# #. ####.
...# #..# #..# #..# #..# #.. #..# #..# # .# #.#. #. #.#.#
.### #..# #... #..# #### #.. #..# #..# # .# ##.. #. #.#.#
#..# #..# #..# #..# #... #.. #..# #..# # .# #.#. #. #.#.#
.### ###. .##. .### .### #.. .### #..# # .# #..# .# #.#.#
.... .... .... .... .... ... ...# .... . .# .... .. .....
.... .... .... .... .... ... .##. .... . #. .... .. .....
n o p q r s t u v w x y z
.... .... .... .... ... .... .#. .... ..... ..... ..... .... ....
.... .... .... .... ... .... .#. .... ..... ..... ..... .... ....
###. .##. ###. .### #.# .### ### #..# #...# #...# #...# #..# ####
#..# #..# #..# #..# ##. #... .#. #..# #...# #.#.# .#.#. #..# ...#
#..# #..# #..# #..# #.. .##. .#. #..# .#.#. #.#.# ..#.. #..# .##.
#..# #..# #..# #..# #.. ...# .#. #..# .#.#. #.#.# .#.#. #..# #...
#..# .##. ###. .### #.. ###. .## .### ..#.. .#.#. #...# .### ####
.... .... #... ...# ... .... ... .... ..... ..... ..... ...# ....
.... .... #... ...# ... .... ... .... ..... ..... ..... .##. ....
0 1 2 3 4 5 6 7 8 9 . , : ; !
.###. ..#.. .###. .###. ...#. ##### .###. ##### .###. .###. . .. . .. #
#...# .##.. #...# #...# ..##. #.... #.... ....# #...# #...# . .. . .. #
#...# ..#.. ....# ....# .#.#. ####. #.... ....# #...# #...# . .. # .# #
#...# ..#.. ..##. ..##. #..#. ....# ####. ...#. .###. .#### . .. . .. #
#...# ..#.. .#... ....# ##### ....# #...# ..#.. #...# ....# . .. . .. #
#...# ..#.. #.... #...# ...#. #...# #...# ..#.. #...# ....# . .. . .. .
.###. .###. ##### .###. ...#. .###. .###. ..#.. .###. .###. # .# # .# #
..... ..... ..... ..... ..... ..... ..... ..... ..... ..... . #. . #. .
..... ..... ..... ..... ..... ..... ..... ..... ..... ..... . .. . .. .
? ' " ( ) [ ] { } < > / \ | _
.###. # #.# .# #. ## ## ..# #.. .... .... ...# #... # .....
#...# # #.# #. .# #. .# .#. .#. ...# #... ...# #... # .....
....# . ... #. .# #. .# .#. .#. ..#. .#.. ..#. .#.. # .....
..##. . ... #. .# #. .# #.. ..# .#.. ..#. ..#. .#.. # .....
..#.. . ... #. .# #. .# .#. .#. ..#. .#.. .#.. ..#. # .....
..... . ... #. .# #. .# .#. .#. ...# #... #... ...# # .....
..#.. . ... .# #. ## ## ..# #.. .... .... #... ...# # .....
..... . ... .. .. .. .. ... ... .... .... .... .... # #####
..... . ... .. .. .. .. ... ... .... .... .... .... . .....
- + = * # $ % & @ ^ ` ~
... ..... .... ..... .#.#. ..#.. ##..# .##.. .####. ..#.. #. .....
... ..#.. .... #.#.# .#.#. .#### ##..# #..#. #....# .#.#. .# .....
... ..#.. #### .###. ##### #.#.. ...#. #..#. #.##.# #...# .. .##.#
### ##### .... ##### .#.#. .###. ..#.. .##.. #.##.# ..... .. #.##.
... ..#.. #### .###. ##### ..#.# .#... #..## #.###. ..... .. .....
... ..#.. .... #.#.# .#.#. ####. #..## #..#. #..... ..... .. .....
... ..... .... ..... .#.#. ..#.. #..## .##.# .####. ..... .. .....
... ..... .... ..... ..... ..... ..... ..... ...... ..... .. .....
... ..... .... ..... ..... ..... ..... ..... ...... ..... .. .....
• · ° – — … → ▶ ▸ ✦ ² µ
... . .#. .... ...... ..... ...... #.... #.. ...#... ##. ....
... . #.# .... ...... ..... ...#.. ##... ##. ...#... ..# ....
### . .#. .... ...... ..... ....#. ###.. ### ..###.. .#. #..#
### # ... #### ###### ..... ###### ####. ##. ####### ### #..#
### . ... .... ...... ..... ....#. ###.. #.. ..###.. ... #..#
... . ... .... ...... ..... ...#.. ##... ... ...#... ... #..#
... . ... .... ...... #.#.# ...... #.... ... ...#... ... ###.
... . ... .... ...... ..... ...... ..... ... ....... ... #...
... . ... .... ...... ..... ...... ..... ... ....... ... #...
▲ △ ○ ◎ 🏁 □
....... ....... ..###.. ..###.. #.##.##. #####
...#... ...#... .#...#. .#...#. ##..#..# #...#
..###.. ..#.#.. #.....# #..#..# #.##.##. #...#
..###.. ..#.#.. #.....# #.###.# ##..#..# #...#
.#####. .#...#. #.....# #..#..# #.##.##. #...#
.#####. .#...#. .#...#. .#...#. #....... #...#
####### ####### ..###.. ..###.. #....... #####
....... ....... ....... ....... #....... .....
....... ....... ....... ....... ........ .....
)";

// `rows` holds TALL strings from the top down, all `wide` long, with '#' for a filled dot.
struct Dots { int wide = 0; std::vector<std::string> rows; };

// Reads the sheet in blocks: a line of names, then TALL lines with one group of dots for each
// name, in the same order. Groups are split at blanks, so an empty row must be written out in
// points. The letters keep the order of the sheet, and make relies on which one is last.
std::vector<std::pair<char32_t, Dots>> read_letters() {
    std::vector<std::pair<char32_t, Dots>> all;
    std::istringstream sheet(LETTERS);
    std::string line, word;
    // The raw string opens with a line break, so its first line is empty and holds no names.
    std::getline(sheet, line);
    while (std::getline(sheet, line)) {
        // Where this block's letters begin in `all`; the rows that follow are handed out from here
        // on.
        const size_t first = all.size();
        std::istringstream names(line);
        while (names >> word) {
            std::string_view name = word;
            all.push_back({next_letter(name), {}});
        }
        for (int row = 0; row < TALL; ++row) {
            std::getline(sheet, line);
            std::istringstream parts(line);
            size_t at = first;
            while (parts >> word && at < all.size()) all[at++].second.rows.push_back(word);
            // A row with too few groups would leave the last letters a row short, and draw reads
            // all TALL of them.
            must(at == all.size(), "Row %d below the letter U+%04X lacks dots", row, unsigned(all[first].first));
        }
        for (size_t at = first; at < all.size(); ++at) {
            Dots& dots = all[at].second;
            // The first row sets the width and the others must match it, since draw looks up every
            // column in every row.
            dots.wide = int(dots.rows[0].size());
            for (const std::string& row : dots.rows)
                must(int(row.size()) == dots.wide, "The rows of the letter U+%04X differ in length", unsigned(all[at].first));
        }
    }
    return all;
}

// Follows the edges of what is filled, with the filled side to the right.
std::vector<Outline> trace(const std::vector<std::vector<bool>>& filled) {
    const int tall = int(filled.size()), wide = int(filled[0].size());
    // Whatever lies outside the grid counts as empty, so shapes that touch the border get an edge
    // there too.
    const auto in = [&](int x, int y) { return x >= 0 && y >= 0 && x < wide && y < tall && filled[size_t(y)][size_t(x)]; };
    // From each corner of the edge to the next one. A corner can lead to one other only: where two
    // filled cells met at nothing but a corner, two edges would start there and one would be lost.
    // The widening in draw prevents that.
    std::map<std::pair<int, int>, std::pair<int, int>> next;    // rows from the top
    for (int y = 0; y < tall; ++y)
        for (int x = 0; x < wide; ++x) {
            if (!in(x, y)) continue;
            // With y down, the top edge runs right, the right edge down, the bottom one left and
            // the left one up. Edges between two filled cells are left out, so what remains joins
            // up round the whole shape, and round a hole it runs the other way, as Outline asks.
            if (!in(x, y - 1)) next[{x, y}] = {x + 1, y};
            if (!in(x + 1, y)) next[{x + 1, y}] = {x + 1, y + 1};
            if (!in(x, y + 1)) next[{x + 1, y + 1}] = {x, y + 1};
            if (!in(x - 1, y)) next[{x, y + 1}] = {x, y};
        }
    std::vector<Outline> outlines;
    // Each turn takes one closed outline out of the map, until no edge is left.
    while (!next.empty()) {
        std::vector<std::pair<int, int>> way;
        // Follows the edges and removes each as it is used. The walk ends when it is back at its
        // first corner, whose entry is already gone. The target is saved before the erase, because
        // the iterator is no good afterwards.
        for (auto at = next.begin(); at != next.end(); at = next.find(way.back())) {
            way.push_back(at->second);
            next.erase(at);
        }
        Outline outline;
        for (size_t k = 0; k < way.size(); ++k) {
            // Adding the size before taking 1 off keeps the unsigned index from running below zero
            // at k = 0.
            const auto [x0, y0] = way[(k + way.size() - 1) % way.size()];
            const auto [x, y] = way[k];
            const auto [x1, y1] = way[(k + 1) % way.size()];
            // Keeps a point only where the way turns. A lone dot of 9 by 8 parts has 34 steps
            // round it, and 4 corners remain.
            if ((x0 == x && x == x1) || (y0 == y && y == y1)) continue;
            // Turns rows from the top into heights over the baseline: y = 0 becomes 56 parts or
            // 0.7 of the size, the baseline at y = 56 becomes 0, and the foot at y = 72 becomes
            // -0.2.
            outline.push_back(Vec2{float(x), float((TALL - BELOW) * FINE - y)} * (DOT / FINE));
        }
        outlines.push_back(outline);
    }
    return outlines;
}

// `more` parts of a dot to the right of each: at least one, so that dots that touch at a corner hold together.
Letter draw(char32_t code, const Dots& dots, int more) {
    // The extra columns take the widening of the last dot. Five dots in bold need 44: the fifth
    // fills 32 to 43.
    std::vector<std::vector<bool>> filled(size_t(TALL * FINE), std::vector<bool>(size_t(dots.wide * FINE + more)));
    for (int y = 0; y < TALL * FINE; ++y)
        for (int x = 0; x < dots.wide; ++x)
            if (dots.rows[size_t(y / FINE)][size_t(x)] == '#')
                std::fill_n(filled[size_t(y)].begin() + x * FINE, FINE + more, true);
    // One empty dot follows each letter. A letter five dots wide moves on by 0.6 of the size, in
    // bold by 0.675: the half dot it grew, and a quarter more.
    const float advance = (float(dots.wide) + 1 + (more > 1 ? float(more) / FINE + 0.25f : 0)) * DOT;    // bold needs air
    return {{code}, advance, trace(filled)};
}

void make(Shelf& shelf, const char* path, int more) {
    std::vector<Letter> letters;
    for (const auto& [code, dots] : read_letters()) letters.push_back(draw(code, dots, more));
    // font_file takes the first letter for what the font lacks, so the last one of the sheet is
    // moved to the front and the others keep their order. A letter added after the box in the
    // sheet would take its place.
    std::rotate(letters.begin(), letters.end() - 1, letters.end());    // the box stands for what is missing
    // The sheet can't hold a blank, as blanks part its groups, so the space is added here: no
    // outlines, just an advance, shared with the space that doesn't break a line.
    letters.push_back({{U' ', U'\u00A0'}, 3.5f * DOT, {}});
    // The step and the greatest move are both one dot, so a pair closes up by a whole dot or not
    // at all, and letters stay on the grid of dots.
    shelf.put(path, font_file(letters, {0.9f * DOT, DOT, DOT}, RISE, FALL));
}

}  // namespace

// One order makes both fonts from the same sheet. The number is the widening in eighths of a dot:
// 1 is the least that holds corners together, 4 gives bold. Anything above 1 also gets the wider
// advance in draw.
void pixel_fonts(OrderBook& book) {
    book.add({"type/pixel", {}, [](Shelf& shelf) {
        make(shelf, "assets/fonts/pixel.ttf", 1);
        make(shelf, "assets/fonts/pixel_bold.ttf", 4);
    }});
}

/*
 * Turns a typed name or number into a character's row, whatever its case and spaces.
 */
#include "player/characters.h"

#include <algorithm>
#include <cctype>
#include <charconv>

namespace {

struct Alias { std::string_view name; int character; };
constexpr Alias CHAR_ALIAS[] = {{"ray", 0}, {"nico", 4}, {"roxy", 5}, {"deacon", 6}, {"tb_tolv", 0}, {"tb_nico", 4}, {"tb_roxy", 5}, {"tb_deacon", 6}};

}  // namespace

int character_called(std::string name) {
    std::erase_if(name, [](unsigned char letter) { return std::isspace(letter); });
    for (char& letter : name) letter = char(std::tolower(letter));
    int number = 0;
    // Counts only if the number reaches to the last letter: "5" gives 5, while "5x" is looked up
    // as a name. Empty text gives 0.
    if (std::from_chars(name.data(), name.data() + name.size(), number).ptr == name.data() + name.size()) return number;
    const auto known = std::find_if(std::begin(CHAR_ALIAS), std::end(CHAR_ALIAS), [&](const Alias& alias) { return alias.name == name; });
    return known == std::end(CHAR_ALIAS) ? 0 : known->character;
}

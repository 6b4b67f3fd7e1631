#include "studio/vehicles/check.h"

#include "platform/print.h"

// The game writes unit and registration into the police car's picture: it fills two fields and sets letters that it cuts
// out of a second picture. Both lie where it looks for them, to the pixel.
std::vector<std::string> faults_of(const Image& livery, const Image& glyphs) {
    std::vector<std::string> faults;
    const auto demand = [&](bool kept, const std::string& fault) { if (!kept) faults.push_back(fault); };

    demand(livery.width() >= 760 && livery.height() >= 892, format("The police livery measures %d x %d, at least 760 x 892", livery.width(), livery.height()));
    struct { const char* what; int x, y, width, height; } const FIELDS[] = {{"unit", 388, 772, 120, 120}, {"plate", 520, 792, 240, 80}};
    for (const auto& f : FIELDS) {
        bool whole = true, alone = true;      // opaque up to its edge, and nothing close by that would lie on the car with it
        for (int x = f.x; x < f.x + f.width; x++) whole &= livery.at(x, f.y).a == 1 && livery.at(x, f.y + f.height - 1).a == 1, alone &= livery.at(x, f.y - 2).a == 0;
        for (int y = f.y; y < f.y + f.height; y++) whole &= livery.at(f.x, y).a == 1 && livery.at(f.x + f.width - 1, y).a == 1, alone &= livery.at(f.x - 2, y).a == 0;
        demand(whole && alone, format("The police livery has no %s field at %d, %d", f.what, f.x, f.y));
    }
    demand(livery.at(524, 832) != livery.at(531, 803), "The plate of the police livery has no frame");

    demand(glyphs.width() >= 1664 && glyphs.height() >= 224, format("The police glyphs measure %d x %d, at least 1664 x 224", glyphs.width(), glyphs.height()));
    constexpr std::string_view LETTERS = "0123456789QK ";
    for (const int row : {0, 1})
        for (int i = 0; i < int(LETTERS.size()); i++) {
            const int cell = row ? 96 : 128, left = i * cell, top = row * 128;
            int ink = 0, rim = 0;
            for (int y = 0; y < cell; y++)
                for (int x = 0; x < cell; x++) {
                    const bool inked = glyphs.at(left + x, top + y).a > 0;
                    ink += inked, rim += inked && (x == 0 || y == 0 || x == cell - 1 || y == cell - 1);
                }
            demand((ink > 200) == (LETTERS[i] != ' ') && rim == 0, format("Row %d of the police glyphs has no clean '%c'", row, LETTERS[i]));
        }
    return faults;
}

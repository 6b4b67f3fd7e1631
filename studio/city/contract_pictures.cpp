/*
 * Holds pictures on disk to a table of demands on proportion, transparency, faces and repetition.
 * keep_pictures loads the rows one by one and hands the image to keep_seamless if it repeats and
 * to keep_faces if it has more than one column. After the table come rules for single sheets: dark
 * corners on the neon signs, the filled part of the bus adverts, and grey grime. Failures go to
 * must, and the code after it doesn't count on must having stopped the run.
 */
#include "studio/city/contract.h"

#include "studio/city/surfaces.h"

#include "platform/image.h"
#include "studio/studio.h"

#include <algorithm>

// Pictures that the game cuts into sheets or repeats over walls and squares.

namespace {

// The proportion; how many faces lie side by side and one below the other; whether parts are see-through; whether it repeats.
struct Row { const char* path; int across, down, columns, rows; bool clear, repeats; };
// A row with one column skips the comparison of faces, so the map is held just to its 13:15 and
// its see-through parts. The neon sheet's 4 by 4 stands here and again as plain numbers in
// keep_black_edges, so change both together.
constexpr Row PICTURES[] = {
    {"assets/tex/white_stucco_diff.jpg",           1,  1,  1, 1, false, true},
    {"assets/tex/white_stucco_nor_gl.jpg",         1,  1,  1, 1, false, true},
    {"assets/tex/white_stucco_rough.jpg",          1,  1,  1, 1, false, true},
    {"assets/tex/brown_planks_03_diff.jpg",        1,  1,  1, 1, false, true},
    {"assets/tex/brown_planks_03_nor_gl.jpg",      1,  1,  1, 1, false, true},
    {"assets/tex/brown_planks_03_rough.jpg",       1,  1,  1, 1, false, true},
    {"assets/tex/asphalt_02_diff.jpg",             1,  1,  1, 1, false, true},
    {"assets/tex/city/ph_metal_grime_t498.png",    1,  1,  1, 1, false, true},
    {"assets/tex/city/t549_paver.jpg",             1,  1,  1, 1, false, true},
    {"assets/tex/city/neon.jpg",                   2,  1,  4, 4, false, false},
    {"assets/tex/city/billboards.jpg",             1,  1,  2, 4, false, false},
    {"assets/tex/city/graffiti.png",               4,  1,  4, 2, true,  false},
    {"data/qk/bus_ads.png",                        2,  1,  4, 1, true,  false},
    {"data/qk/map.png",                            13, 15, 1, 1, true,  false},
};

static_assert(GROUND_TILE[PROMENADE] == 16, "the game lays the promenade's picture over 16 m");

// Sums the differences of three channels and leaves alpha out, which is why keep_faces adds alpha
// itself.
float far_apart(Color a, Color b) { return std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b); }

// Where a picture goes on at its other side, neighbours differ no more than somewhere inside of it.
void keep_seamless(const char* path, const Image& p) {
    // The first pass compares rows with the row after them, the second does the same with columns.
    for (const bool rows : {true, false}) {
        const int many = rows ? p.height() : p.width(), long_ = rows ? p.width() : p.height();
        float seam = 0, most = 0;
        for (int line = 0; line < many; ++line) {
            float step = 0;
            for (int k = 0; k < long_; k += 3)
                step += rows ? far_apart(p.at(k, line), p.at(k, (line + 1) % many)) : far_apart(p.at(line, k), p.at((line + 1) % many, k));
            (line + 1 < many ? most : seam) = std::max(line + 1 < many ? most : 0.0f, step / float(long_ / 3));
        }
        // If the largest step inside is 0.040, the seam has to stay below 0.049. The added 0.005
        // lets a picture of one flat colour pass, where both steps are 0.
        must(seam < most * 1.1f + 0.005f, "%s shows a seam where it repeats %s: steps of %.3f, inside at most %.3f", path, rows ? "upwards" : "sideways", seam, most);
    }
}

// Every face of a sheet shows something, and no two the same.
void keep_faces(const Row& row, const Image& p) {
    constexpr int LOOKS = 24;
    const int w = p.width() / row.columns, h = p.height() / row.rows;
    std::vector<std::vector<Color>> faces;
    for (int face = 0; face < row.columns * row.rows; ++face) {
        std::vector<Color> seen;
        const int left = face % row.columns * w, top = face / row.columns * h;
        // Looks at the middles of 24 x 24 fields, so no sample falls on a neighbouring face: with
        // w = 240 the columns run from 5 to 235.
        for (int k = 0; k < LOOKS * LOOKS; ++k) seen.push_back(p.at(left + (k % LOOKS * 2 + 1) * w / LOOKS / 2, top + (k / LOOKS * 2 + 1) * h / LOOKS / 2));
        const auto unlike = [&](const std::vector<Color>& other) {
            int count = 0;
            // The sum is compared before it is added, so this counts points, not distances. Two
            // faces are unlike from 25 of the 576 points on, which lets a few stray pixels pass as
            // equal.
            for (size_t k = 0; k < seen.size(); ++k) count += far_apart(seen[k], other[k]) + std::abs(seen[k].a - other[k].a) > 0.1f;
            return count > LOOKS;
        };
        // An empty face is one that hardly differs from a flat face in the colour of its own first
        // point.
        must(unlike(std::vector<Color>(seen.size(), seen[0])), "%s: face %d is empty", row.path, face);
        for (size_t k = 0; k < faces.size(); ++k) must(unlike(faces[k]), "%s: faces %zu and %d are the same", row.path, k, face);
        faces.push_back(std::move(seen));
    }
}

// Tubes hang on black panels: the edge of every sign is dark.
void keep_black_edges(const Image& neon) {
    const int w = neon.width() / 4, h = neon.height() / 4;
    for (int face = 0; face < 16; ++face)
        for (int k = 0; k < 4; ++k) {
            // The four values of k give the four corners: its low bit picks right, its high bit
            // the bottom. w - 3 mirrors 2, as pixels run from 0 to w - 1.
            const Color c = neon.at(face % 4 * w + (k % 2 ? w - 3 : 2), face / 4 * h + (k / 2 ? h - 3 : 2));
            must(c.r + c.g + c.b < 0.3f, "The neon sign %d is not on black", face);
        }
}

}  // namespace

void keep_pictures() {
    for (const Row& row : PICTURES) {
        const Image picture = load_image(row.path);
        // Multiplying crosswise keeps the proportion exact in whole numbers: 1024 x 512 is 2:1
        // because 1024 * 1 == 512 * 2.
        must(picture.width() && picture.width() * row.down == picture.height() * row.across, "%s has %d x %d pixels, not %d:%d", row.path, picture.width(),
             picture.height(), row.across, row.down);
        if (!picture.width()) continue;
        bool clear = false;
        // Walks the diagonal and stops at the first pixel with alpha below a half, so a
        // see-through part has to touch the diagonal to count.
        for (int k = 0; k < picture.width() && !clear; ++k) clear = picture.at(k, k * picture.height() / picture.width()).a < 0.5f;
        must(clear == row.clear, "%s is %s", row.path, row.clear ? "see-through nowhere" : "see-through");
        if (row.repeats) keep_seamless(row.path, picture);
        if (row.columns > 1) keep_faces(row, picture);
    }
    keep_black_edges(load_image("assets/tex/city/neon.jpg"));

    // Adverts fill the upper 208 of 256 rows, and the rust on billboards has no colour of its own.
    const Image adverts = load_image("data/qk/bus_ads.png"), grime = load_image("assets/tex/city/ph_metal_grime_t498.png");
    for (int k = 0; k < 4; ++k) {
        // The middle of advert k: at a width of 1024 that is 128, 384, 640 and 896. At a height of
        // 256, rows 2 and 205 must be opaque and row 211 clear.
        const int x = (k * 2 + 1) * adverts.width() / 8, end = adverts.height() * 208 / 256;
        must(adverts.at(x, 2).a > 0.9f && adverts.at(x, end - 3).a > 0.9f && adverts.at(x, end + 3).a < 0.1f, "Bus advert %d does not fill its 208 of 256 rows", k);
    }
    float colour = 0;
    for (int k = 0; k < grime.width(); ++k) {
        const Color c = grime.at(k, k);
        // The gap between the strongest and weakest channel is 0 for pure grey; (0.5, 0.45, 0.4)
        // gives 0.1 and still passes.
        colour = std::max(colour, std::max({c.r, c.g, c.b}) - std::min({c.r, c.g, c.b}));
    }
    must(colour < 0.15f, "The metal's grime is coloured, not grey");
}

// Contact sheets: how sounds look. Low to high, quiet to bright, with the loudness drawn below; a glance finds the one
// that is empty, cut off, shrill or the same as its neighbour.
#include "studio/look/sounds.h"

#include "studio/sound/measure.h"
#include "studio/sound/ogg.h"

#include "platform/files.h"
#include "platform/font_face.h"
#include "platform/glyphs.h"
#include "platform/image.h"
#include "platform/print.h"

#include <filesystem>
#include <set>

using synth::Stereo;

namespace {

constexpr int WIDE = 236, TALL = 110, LEVEL = 26, HEAD = 16, GAP = 4;    // pixels of a cell
constexpr int WINDOW = 2048;                             // samples
constexpr float LOWEST = 40, HIGHEST = 16000;            // Hz
constexpr float QUIET = -84, LOUD = -18;                 // dB

Color glow(float k) {
    const Color steps[] = {{0.02f, 0.01f, 0.05f}, {0.25f, 0.03f, 0.40f}, {0.95f, 0.20f, 0.55f}, {1, 0.75f, 0.30f}, {1, 1, 0.9f}};
    // Stops short of 1, so that int(at) + 1 stays within the five steps. A k of 0.5 gives at = 2,
    // the third colour unmixed.
    const float at = std::clamp(k, 0.0f, 0.999f) * 4;
    return lerp(steps[int(at)], steps[int(at) + 1], at - std::floor(at));
}

void write(Image& on, int x, int y, std::string_view text) {
    static const Font& font = *Font::load("assets/fonts/pixel.ttf");
    constexpr int SIZE = 12;
    float pen = float(x);
    while (!text.empty()) {
        const char32_t letter = next_letter(text);
        const font_face::Coverage dots = font_face::draw(font, letter, SIZE, 0);
        for (int v = 0; v < dots.height; ++v)
            for (int u = 0; u < dots.width; ++u) {
                const int px = int(pen) + dots.left + u, py = y + dots.top + v;
                on.set(px, py, lerp(on.at(px, py), {1, 1, 1}, float(dots.texels[size_t(v * dots.width + u)]) / 255));
            }
        pen += font_face::advance(font, letter) * SIZE;
    }
}

void draw(Image& on, int x0, int y0, const std::string& name, const Stereo& sound) {
    const auto& wave = sound.l;
    write(on, x0 + 2, y0 + 12, format("%s  %.1f s  %.0f", name.c_str(), double(wave.size()) / synth::RATE, double(synth::loudness(sound))));
    for (int x = 0; x < WIDE; ++x) {
        // Multiplied before it is divided, so that the columns meet without gaps or overlap: 23600
        // samples give 100 to each. With fewer samples than columns some ranges are empty, and
        // their bar is flat.
        const size_t from = wave.size() * size_t(x) / WIDE, to = wave.size() * size_t(x + 1) / WIDE;
        // The window lies around the column's first sample, but doesn't begin before the sound:
        // 5000 gives 3976, 500 gives 0.
        const auto lines = synth::spectrum(wave, from > WINDOW / 2 ? from - WINDOW / 2 : 0, WINDOW);
        for (int y = 0; y < TALL; ++y) {
            const auto line = [&](int row) { return size_t(synth::glide(HIGHEST, LOWEST, float(row) / TALL) * WINDOW / synth::RATE); };
            float most = 0;
            // Both ends count, so a low row narrower than one line of the spectrum still reads
            // one, and a high row that spans many shows its strongest.
            for (size_t k = line(y + 1); k <= line(y); ++k) most = std::max(most, lines[std::min(k, lines.size() - 1)]);
            // The tiny addend keeps the logarithm finite in silence, which lands at -180 dB and so
            // in the darkest colour. -51 dB is halfway: 33 / 66 = 0.5.
            on.set(x0 + x, y0 + HEAD + y, glow((20 * std::log10(most + 1e-9f) - QUIET) / (LOUD - QUIET)));
        }
        float high = 0;
        for (size_t k = from; k < to; ++k) high = std::max(high, std::abs(wave[k]));
        const int half = int(high * LEVEL / 2);
        // Reaches as far up as down from the middle of the strip: a peak of 1 gives half = 13 and
        // 27 pixels, silence a line of one.
        on.fill({{float(x0 + x), float(y0 + HEAD + TALL + LEVEL / 2 - half)}, {1, float(2 * half + 1)}}, {0.2f, 0.95f, 1});
    }
}

bool draw_all(const std::string& from, const std::string& to, int columns) {
    // A set, so that the cells stand in order of their paths; a directory is listed in no fixed
    // order.
    std::set<std::string> paths;
    if (std::filesystem::exists(from))
        for (const auto& file : std::filesystem::directory_iterator(from))
            if (file.path().extension() == ".ogg") paths.insert(file.path().string());
    if (paths.empty()) return false;
    // Rounded up: 9 sounds in 8 columns need (9 + 7) / 8 = 2 rows.
    const int rows = (int(paths.size()) + columns - 1) / columns, cell = HEAD + TALL + LEVEL + GAP;
    Image sheet(columns * (WIDE + GAP), rows * cell, {0.08f, 0.06f, 0.1f});
    int at = 0;
    for (const std::string& path : paths) {
        const Stereo sound = synth::from_ogg(files::read(path).value_or(""));
        if (!sound.l.empty())
            draw(sheet, at % columns * (WIDE + GAP), at / columns * cell, std::filesystem::path(path).stem().string(), sound);
        // Counts also when nothing was drawn, so an empty sound leaves a bare cell in its place.
        ++at;
    }
    return sheet.save(to);
}

// The lead sheets of all songs, one below the other.
bool write_scores(const std::string& to) {
    std::set<std::string> paths;
    // Throws when the folder is missing; draw_sounds comes here only after draw_all has found
    // songs in it.
    for (const auto& file : std::filesystem::directory_iterator("assets/music")) paths.insert(file.path().string());
    std::string text;
    for (const std::string& path : paths)
        text += std::filesystem::path(path).stem().string() + ": " + synth::notes_in(files::read(path).value_or("")) + "\n";
    return files::write(to, text);
}

}  // namespace

bool draw_sounds(std::string_view folder) {
    const std::string to(folder);
    // The scores wait for music.png, but songs are drawn whether or not there were sounds.
    const bool sounds = draw_all("assets/audio", to + "/sounds.png", 8), music = draw_all("assets/music", to + "/music.png", 4) && write_scores(to + "/scores.txt");
    return sounds || music;
}

#include "studio/sound/measure.h"
#include "studio/sound/ogg.h"
#include "studio/sound/recipes.h"
#include "studio/sound/sounds.h"
#include "studio/studio.h"

// Every sound effect of the table: made, brought to its level, written, read back and judged.

using namespace synth;

namespace {

constexpr float CEILING = -2.6f;    // dB: between the samples and in the encoder a sharp peak gains up to 2 dB

float level_of(const Stereo& sound, const SoundRow& row) { return row.use == Use::SHOT ? loudest(sound, 0.1f) : loudness(sound); }

// Where the peaks do not allow the level, they are pressed, not cut.
void bring_to_level(Stereo& sound, const SoundRow& row, float level) {
    const bool shot = row.use == Use::SHOT;
    for (int pass = 0; pass < 3; pass++) {
        const float k = gain(level - level_of(sound, row));
        scale(sound.l, k), scale(sound.r, k);
        limit(sound, gain(CEILING), shot ? 0.03f : 0.1f);
    }
}

float begins_after(const Wave& wave) {    // s
    for (size_t i = 0; i < wave.size(); i++)
        if (std::abs(wave[i]) > 0.05f * peak(wave)) return float(i) * DT;
    return 0;
}

// What would be heard as a mistake, whatever the sound.
void judge(const std::string& name, const SoundRow& row, const Stereo& heard, size_t length) {
    const Measures m = measure(heard);
    const bool shot = row.use == Use::SHOT;
    const float level = shot ? m.punch : m.lufs;
    must(heard.l.size() == length, "%s changed its length", name.c_str());
    must(m.true_peak <= -0.5f && m.clipped == 0, "%s is too near to full scale: %.1f dB", name.c_str(), double(m.true_peak));
    must(std::abs(m.dc) <= 0.003f, "%s lies off centre", name.c_str());
    must(std::abs(level - row.level) <= 0.6f, "%s misses its level of %.0f: %.1f", name.c_str(), double(row.level), double(level));
    if (shot) {
        must(begins_after(heard.l) <= 0.05f, "%s starts late", name.c_str());
        must(!heard.l.empty() && std::abs(heard.l.back()) <= 0.01f, "%s ends with a click", name.c_str());
    } else {
        const Seam s = seam(heard.l);
        must(s.jump <= 2, "%s clicks at the seam", name.c_str());
        must(s.spectrum <= 1.3f, "%s changes colour at the seam", name.c_str());
    }
}

void make(const SoundRow& row, Shelf& shelf) {
    for (int variant = 0; variant < row.variants; variant++) {
        const std::string name = row.variants > 1 ? row.name + "_" + std::to_string(variant + 1) : row.name;
        Random rnd(seed_of(row.name, variant));
        Stereo sound = row.recipe(rnd);
        if (row.use == Use::SHOT) thin(sound.l, 22), fade_ends(sound.l, 0, 0.005f);
        bring_to_level(sound, row, row.level);
        const auto written = [&] { return as_ogg(sound, row.use == Use::BED ? 0.4f : 0.5f); };
        std::string bytes = written();
        // What is short and bright loses some of its level in the encoder: it gets that on top.
        if (const float lost = row.level - level_of(from_ogg(bytes), row); std::abs(lost) > 0.3f) {
            bring_to_level(sound, row, row.level + lost);
            bytes = written();
        }
        judge(name, row, from_ogg(bytes), sound.l.size());
        shelf.put("assets/audio/" + name + ".ogg", bytes);
    }
}

}  // namespace

void sound_effects(OrderBook& book) {
    for (const SoundRow& row : sound_table()) {
        std::vector<std::string> from = SOUND_SOURCES;
        if (row.name.starts_with("thump_")) from.push_back("src/core/weapons.h");        // tells which guns sound alike
        book.add({"sound/" + row.name, from, [&row](Shelf& shelf) { make(row, shelf); }, true});
    }
}

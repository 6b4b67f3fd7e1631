/*
 * Compares the sound table with the names in the game's source, then renders some sounds and
 * measures their shape and spectrum. The scan works on text alone, so it sees only names written
 * as literals. The measuring tests share one lookup with a fixed seed, which gives each run the
 * same random draws.
 */
#include "studio/sound/measure.h"
#include "studio/sound/sounds.h"

#include "platform/files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <regex>
#include <set>

namespace {

// A name without a sound is silent, and nobody notices a missing sound but the player.
TEST(Sounds, WhateverTheGameNamesIsMade) {
    std::set<std::string> made;
    for (const synth::SoundRow& row : synth::sound_table()) EXPECT_TRUE(made.insert(row.name).second) << row.name << " twice";

    // Matches a literal first argument of lower-case letters and underscores; a name with a digit
    // is passed over.
    const std::regex call(R"re((?:play|play_ui|_say_at|_loop)\("([a-z_]+)")re");
    int named = 0;
    // The path is relative, so the test must run from the folder that holds src; otherwise this
    // throws.
    for (const auto& file : std::filesystem::recursive_directory_iterator("src")) {
        if (file.path().extension() != ".cpp" || file.path().stem().string().ends_with("_test")) continue;
        const std::string text = files::read(file.path().string()).value_or("");
        for (std::sregex_iterator found(text.begin(), text.end(), call), end; found != end; ++found) {
            const std::string name = (*found)[1];
            if (name.ends_with('_')) continue;           // the rest of the name follows at run time
            EXPECT_TRUE(made.contains(name)) << file.path() << " plays " << name;
            ++named;
        }
    }
    EXPECT_GT(named, 10);
}

// An unknown name yields an empty wave, which the length check in ShotsCrack catches.
synth::Stereo made(std::string_view name) {
    for (const synth::SoundRow& row : synth::sound_table())
        if (row.name == name) {
            synth::Random rnd(7);
            return row.recipe(rnd);
        }
    return {};
}

// Part of the energy that lies between two frequencies
float share(const synth::Wave& wave, float from, float to) {
    constexpr int WINDOW = 8192;
    double in = 0, all = 0;
    for (size_t at = 0; at + WINDOW < wave.size(); at += WINDOW) {
        const auto lines = synth::spectrum(wave, at, WINDOW);
        // The two lowest lines are left out, so a constant offset does not count as energy.
        for (size_t k = 2; k < lines.size(); ++k) {
            const double hz = double(k) * synth::RATE / WINDOW, energy = double(lines[k]) * double(lines[k]);
            all += energy;
            if (hz >= from && hz < to) in += energy;
        }
    }
    // A silent wave, or one of at most 8192 samples, gives 0/0. NaN is neither above nor below a
    // limit, so the expectation fails.
    return float(in / all);
}

TEST(Sounds, ShotsCrack) {
    for (const char* gun : {"pistol", "smg", "rifle", "shotgun"}) {
        const synth::Wave shot = made(std::string("gun_") + gun).l;
        ASSERT_GT(shot.size(), 441u);
        size_t peak = 0;
        double power = 0;
        for (size_t i = 0; i < shot.size(); ++i) peak = std::abs(shot[i]) > std::abs(shot[peak]) ? i : peak;
        for (size_t i = 0; i < 441; ++i) power += double(shot[i]) * double(shot[i]) / 441;
        EXPECT_LT(float(peak) * synth::DT, 0.0005f) << gun;
        // Peak against average power in dB: a peak of 1 with a mean power of 0.05 gives 0 + 13,
        // which passes.
        EXPECT_GT(20 * std::log10(std::abs(shot[peak])) - 10 * std::log10(power), 10) << gun;
    }
}

TEST(Sounds, WavesThunderAndEnginesClatter) {
    EXPECT_GT(share(made("sea").l, 0, 250), 0.18f);
    EXPECT_LT(share(made("engine_boat").l, 80, 250), 0.6f);
    EXPECT_LT(share(made("engine_tank").l, 80, 250), 0.6f);
}

}  // namespace

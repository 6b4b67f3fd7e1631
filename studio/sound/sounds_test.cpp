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

    const std::regex call(R"re((?:play|play_ui|_say_at|_loop)\("([a-z_]+)")re");
    int named = 0;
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

}  // namespace

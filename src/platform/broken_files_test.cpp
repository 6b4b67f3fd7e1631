/*
 * Gives each kind of loader a missing, an empty and a garbled file and checks what it returns and
 * what it prints. For each pair the old path is removed, the bytes are written if there are any,
 * and the loader runs while stderr is captured. The settings file is the exception: missing or
 * empty, it costs no line.
 */
#include "platform/assets.h"
#include "platform/film.h"
#include "platform/font.h"
#include "platform/json.h"
#include "platform/stage.h"

#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

// Whatever is missing or broken costs one line that names the file, and the game goes on without it.
TEST(BrokenFiles, CostOneLineEach) {
    const std::string folder = std::filesystem::temp_directory_path() / "tolvgame-broken-test/";
    struct { const char* name; bool (*load)(const std::string& path); } const KINDS[] = {
        {"settings.cfg", [](const std::string& path) { return Config().load(path) == Config::READ; }},
        {"list.json", [](const std::string& path) { return !files::json(path).is_null(); }},
        {"more.pack", [](const std::string& path) { return files::mount(path); }},
        {"palm.glb", [](const std::string& path) { return load_model(path) != nullptr; }},
        {"sand.png", [](const std::string& path) { return load_texture(path) != nullptr; }},
        {"sand.jpg", [](const std::string& path) { return load_image(path).width() > 0; }},
        {"layers/", [](const std::string& path) { return load_texture(path) != nullptr; }},
        {"horn.ogg", [](const std::string& path) { return load_sound(path) != nullptr; }},
        {"beach.ogv", [](const std::string& path) { return Film().open(path); }},
    };
    // Null bytes mean that no file is written.
    struct { const char* what; const char* bytes; } const STATES[] = {
        {"missing", nullptr}, {"empty", ""}, {"garbled", "OggS\x89PNG{\"a\": [1, 2 glTF \xff\xd8 TOLVPACK"},
    };
    Stage stage;
    for (const auto& kind : KINDS)
        for (const auto& state : STATES) {
            const std::string path = folder + state.what + "/" + kind.name, what = std::string(state.what) + " " + kind.name;
            const bool is_folder = path.ends_with('/');
            // A folder can only be missing: there is no file to write the bytes to.
            if (is_folder && state.bytes) continue;
            // Something left by an earlier run would otherwise stand in for the missing file.
            std::filesystem::remove_all(path);
            if (state.bytes) files::write(path, state.bytes);
            testing::internal::CaptureStderr();
            const bool loaded = kind.load(path);
            const std::string said = testing::internal::GetCapturedStderr();
            // Missing settings still count as not loaded, only silently. Empty ones are read
            // successfully, the one case here that loads.
            const bool first_start = what == "missing settings.cfg", nothing_set = what == "empty settings.cfg";
            EXPECT_EQ(loaded, nothing_set) << what;
            EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), first_start || nothing_set ? 0 : 1) << what << ": " << said;
            EXPECT_TRUE(said.empty() || said.find(path) != said.npos) << what << ": " << said;
        }
    std::filesystem::remove_all(folder);
}

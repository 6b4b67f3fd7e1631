/*
 * Remembers what recipes have made in two places: a record per recipe beside the game's files,
 * holding a key and file sizes, and a cache box per key. The caller asks stands first, then
 * from_cache; on a miss it makes the files and hands them to into_cache, and both ways end in
 * set_out. The key ties the two together, so a changed key misses in both.
 */
#include "studio/storeroom.h"

#include "platform/files.h"
#include "platform/print.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// What a recipe has left in assets/, data/ and art/: its key, then its files with their sizes. So a run with nothing to
// do reads no asset at all.
const char* const STANDING = "out/studio/";
constexpr auto KEPT_IN_CACHE = std::chrono::hours(24 * 14);

fs::path cache_folder() {
    if (const char* set = std::getenv("XDG_CACHE_HOME")) return fs::path(set) / "tolvgame/studio";
    const char* home = std::getenv("HOME");
    return fs::path(home ? home : "/tmp") / ".cache/tolvgame/studio";
}

std::string standing_file(const std::string& recipe) {
    std::string name = recipe;
    std::replace(name.begin(), name.end(), '/', '.');
    return STANDING + name;
}

struct Standing { std::string key; std::map<std::string, uintmax_t> files; };

// A record that cannot be read gives an empty key and no files, so it matches no real key.
Standing read_standing(const std::string& path) {
    Standing standing;
    std::istringstream text(files::read(path).value_or(""));
    std::getline(text, standing.key);
    uintmax_t size;
    // Skips the blank after the size and takes the rest of the line, so a path may hold spaces.
    for (std::string file; text >> size && std::getline(text >> std::ws, file);) standing.files[file] = size;
    return standing;
}

}  // namespace

bool stands(const std::string& recipe, const std::string& key) {
    const Standing standing = read_standing(standing_file(recipe));
    if (standing.key != key) return false;
    // For a missing file file_size gives the largest uintmax_t, which differs from the recorded
    // size.
    return std::all_of(standing.files.begin(), standing.files.end(), [](const auto& file) {
        std::error_code none;
        return fs::file_size(file.first, none) == file.second;
    });
}

// Puts the files where the game finds them and clears away what an earlier run of the recipe left there.
bool set_out(const std::string& recipe, const std::string& key, const Made& made) {
    std::string standing = key + "\n";
    for (const auto& [path, bytes] : made) {
        if (!files::write(path, bytes)) return warn("%s: cannot write %s", recipe.c_str(), path.c_str()), false;
        standing += std::to_string(bytes.size()) + " " + path + "\n";
    }
    std::error_code none;
    // The old record has to be read before the new one replaces it below.
    for (const auto& [path, size] : read_standing(standing_file(recipe)).files)
        if (!made.contains(path)) fs::remove(path, none);
    // Written last: if a file fails above, the old record with its old key remains.
    return files::write(standing_file(recipe), standing);
}

// After a false return made may already hold some of the files, so the caller has to empty it.
bool from_cache(const std::string& key, Made& made) {
    const fs::path box = cache_folder() / key;
    const auto list = files::read((box / "list").string());
    if (!list) return false;
    std::istringstream lines(*list);
    int number = 0;
    for (std::string path; std::getline(lines, path); ++number) {
        auto bytes = files::read((box / std::to_string(number)).string());
        if (!bytes) return false;
        made[path] = std::move(*bytes);
    }
    std::error_code none;
    // Marks the box as used now, since clear_old_cache goes by this time.
    fs::last_write_time(box, fs::file_time_type::clock::now(), none);
    return true;
}

void into_cache(const std::string& key, const Made& made) {
    const fs::path box = cache_folder() / key;
    std::string list;
    int number = 0;
    for (const auto& [path, bytes] : made) {
        if (!files::write((box / std::to_string(number++)).string(), bytes)) return;
        list += path + "\n";
    }
    files::write((box / "list").string(), list);    // last: a box without its list counts as empty
}

void clear_old_cache() {
    std::error_code none;
    for (const auto& box : fs::directory_iterator(cache_folder(), none))
        if (fs::file_time_type::clock::now() - box.last_write_time(none) > KEPT_IN_CACHE) fs::remove_all(box, none);
}

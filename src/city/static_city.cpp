#include "city/static_city.h"

#include "city/world.h"
#include "core/settings.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"

#include <atomic>
#include <map>
#include <set>
#include <thread>

namespace {

constexpr int FORMAT = 2;
const char* const MANIFEST = "data/static_city/manifest.json";

// The sum of each file, empty where there is none. Together they are over 100 MB, so half of the
// processors add up; the others draw the menu meanwhile.
std::map<std::string, std::string> sums_of(const std::set<std::string>& paths) {
    std::vector<std::pair<const std::string, std::string>*> todo;
    std::map<std::string, std::string> sums;
    for (const std::string& path : paths) todo.push_back(&*sums.emplace(path, "").first);
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i = next++; i < todo.size(); i = next++) todo[i]->second = files::sha256_of(todo[i]->first);
    };
    std::vector<std::thread> others;
    for (int i = 1; i < run::processors() / 2; ++i) others.emplace_back(work);
    work();
    for (std::thread& one : others) one.join();
    return sums;
}

// Another program may build another city. Where a program can't read itself its version must do.
std::string version(const std::string& sum) { return sum.empty() ? run::version() : sum; }

std::string profile() { return Settings::phone_lite() ? "phone" : Settings::compat() ? "compat" : "desktop"; }

std::set<std::string> made_from(const World& world) {
    std::set<std::string> all{C::LAYOUT, "data/t560_cross.json", "data/t549/placements.json"};
    for (const char* table : {"flags.bin", "height.bin", "ground.png", "quay.json", "curbs.json", "bridges.json", "bld_col.json", "bld_gf.json", "bld_roof.json", "bld_win.json"})
        all.insert(std::string("data/qk/") + table);
    for (const char* model : {"kit", "scenery", "far_city", "t549_citykit", "kit_detail_t436"}) all.insert(format("assets/models/%s.glb", model));
    for (const World::Building& house : world.buildings) all.insert("assets/models/houses/" + house.model.substr(0, house.model.find('@')) + ".glb");
    return all;
}

}  // namespace

std::string StaticCity::tree() { return "data/static_city/" + profile() + ".tree"; }

std::string StaticCity::fault() {
    if (!files::exists(MANIFEST)) return "none was saved";
    const Json manifest = files::json(MANIFEST);
    if (!manifest.is_object()) return "its manifest is broken";
    const auto same = [&](const char* key, const Json& now) { return manifest.value(key, Json()) == now; };
    if (!same("format", FORMAT)) return "it has another format";
    if (!same("engine", run::version())) return "the engine is another version";
    const Json files = manifest.value("files", Json::object());
    std::set<std::string> paths{program, tree()};
    for (const auto& [path, sum] : files.items()) paths.insert(path);
    const std::map<std::string, std::string> now = sums_of(paths);
    if (!same("program", version(now.at(program)))) return "the program has changed";
    for (const auto& [path, sum] : files.items())
        if (sum != now.at(path)) return path + " has changed";
    const Json trees = manifest.value("trees", Json::object());
    if (!trees.contains(profile())) return "none was saved for the profile " + profile();
    if (trees[profile()] != now.at(tree())) return tree() + " is damaged";
    return "";
}

bool StaticCity::save(const World& world) {
    if (!save_tree(world, tree())) return false;
    std::set<std::string> paths = made_from(world);
    paths.insert({program, tree()});
    std::map<std::string, std::string> sums = sums_of(paths);
    const std::string saved = sums.extract(tree()).mapped(), own = sums.extract(program).mapped();
    Json manifest = {{"format", FORMAT}, {"engine", run::version()}, {"program", version(own)}, {"files", sums}};

    // Profiles that were saved from the same files by the same program stay.
    const Json before = files::exists(MANIFEST) ? files::json(MANIFEST) : Json();
    if (before.is_object() && before.value("files", Json()) == manifest["files"] && before.value("program", Json()) == manifest["program"] && before.value("trees", Json()).is_object())
        manifest["trees"] = before["trees"];
    manifest["trees"][profile()] = saved;
    return files::write(MANIFEST, manifest.dump(1));
}

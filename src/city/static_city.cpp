#include "city/static_city.h"

#include "city/world.h"

#include "core/settings.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"

#include <set>

namespace {

constexpr int FORMAT = 2;
const char* const MANIFEST = "data/static_city/manifest.json";

std::string sum_of(std::string_view path) {
    const auto bytes = files::read(path);
    return bytes ? files::sha256(*bytes) : "";
}

// Another program may build another city. Where a program can't read itself its version must do.
std::string program() {
    const std::string own = sum_of("/proc/self/exe");
    return own.empty() ? run::version() : own;
}

std::string profile() { return Settings::phone_lite() ? "phone" : Settings::compat() ? "compat" : "desktop"; }

std::set<std::string> made_from(const World& world) {
    std::set<std::string> all{C::LAYOUT, "data/t560_cross.json"};
    for (const char* table : {"flags.bin", "height.bin", "ground.png", "quay.json", "curbs.json", "bridges.json", "bld_col.json", "bld_gf.json", "bld_roof.json"})
        all.insert(std::string("data/qk/") + table);
    for (const char* model : {"kit", "scenery", "far_city"}) all.insert(format("assets/models/%s.glb", model));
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
    if (!same("program", program())) return "the program has changed";
    const Json files = manifest.value("files", Json::object());
    for (const auto& [path, sum] : files.items())
        if (sum != sum_of(path)) return path + " has changed";
    const Json trees = manifest.value("trees", Json::object());
    if (!trees.contains(profile())) return "none was saved for the profile " + profile();
    if (trees[profile()] != sum_of(tree())) return tree() + " is damaged";
    return "";
}

bool StaticCity::save(const World& world) {
    if (!save_tree(world, tree())) return false;
    Json manifest = {{"format", FORMAT}, {"engine", run::version()}, {"program", program()}};
    for (const std::string& path : made_from(world)) manifest["files"][path] = sum_of(path);

    // Profiles that were saved from the same files by the same program stay.
    const Json before = files::exists(MANIFEST) ? files::json(MANIFEST) : Json();
    if (before.is_object() && before.value("files", Json()) == manifest["files"] && before.value("program", Json()) == manifest["program"] && before.value("trees", Json()).is_object())
        manifest["trees"] = before["trees"];
    manifest["trees"][profile()] = sum_of(tree());
    return files::write(MANIFEST, manifest.dump(1));
}

// What both scenes load in the background, so that nobody waits for it later.
#include "characters/clip_names.h"
#include "core/game.h"
#include "core/settings.h"
#include "pedestrians/ped.h"
#include "player/characters.h"

#include "platform/files.h"
#include "platform/print.h"

// As much as is there.
std::vector<std::string> Game::preload_paths() {
    std::vector<std::string> paths;
    // A path that doesn't exist is left out silently, so whoever loads the list needs no check of
    // his own.
    const auto add = [&](const std::string& path) {
        if (files::exists(path)) paths.push_back(path);
    };
    for (const char* layers : {"grounds", "ground_details", "walls", "wall_details", "rooms", "signs", "leaves"}) {
        const std::string folder = format("assets/tex/%s/", layers);
        // The folder itself goes into the list, not its pictures. Its layer 0, as PNG or JPG,
        // stands for the whole set.
        if (files::exists(folder + "0.png") || files::exists(folder + "0.jpg")) paths.push_back(folder);
    }
    const auto model = [&](std::string_view name) { add("assets/models/" + std::string(name) + ".glb"); };
    // The setting's number is used as an index, so CHARACTERS needs an entry for each number that
    // get_v() can return.
    model(CHARACTERS[size_t(Settings::get_v("character"))].kind);
    for (const std::string& kind : Ped::crowd_kinds()) model(kind);
    for (const char* things : {"tb_tolv", "tb_guns", "zg_guns", "weapons", "kit"}) model(things);
    for (const char* kind : {"sedan", "taxi", "coupe", "van", "convertible", "sports", "gt", "wedge", "police", "ambulance",
                             "firetruck", "moto", "dirt", "bike", "boat", "heli", "plane", "glider", "tank"}) {
        model(format("car_%s", kind));
        model(format("car_%s.far", kind));
        // The nearest models are left to desktops; a desktop that plays the browser goes without
        // them, too.
        if (!Settings::web() && !Settings::mobile()) model(format("car_%s.near", kind));
    }
    for (const MxClip& clip : MX_CLIPS) add("assets/anim/mx_" + std::string(clip.name) + ".glb");
    return paths;
}

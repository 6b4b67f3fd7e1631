// What both scenes load in the background, so that nobody waits for it later.
#include "characters/clip_names.h"
#include "core/game.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "core/weapons.h"
#include "pedestrians/ped.h"
#include "player/characters.h"
#include "vehicles/car_kinds.h"

#include "platform/files.h"
#include "platform/print.h"

#include <set>

// As much as is there.
std::vector<std::string> Game::preload_paths() {
    // Paths go in twofold: add() asks files::exists first, while the sounds further down are
    // pushed as Sfx::files_of names them.
    std::vector<std::string> paths;
    const auto add = [&](const std::string& path) {
        if (files::exists(path)) paths.push_back(path);
    };
    // A set of layers counts as there when its picture 0 is, as png or jpg. The folder then goes
    // in as one entry, with its slash at the end, and not picture by picture.
    for (const char* layers : {"grounds", "ground_details", "walls", "wall_details", "rooms", "signs", "leaves"}) {
        const std::string folder = format("assets/tex/%s/", layers);
        if (files::exists(folder + "0.png") || files::exists(folder + "0.jpg")) paths.push_back(folder);
    }
    const auto model = [&](std::string_view name) { add("assets/models/" + std::string(name) + ".glb"); };
    // The setting is an index into CHARACTERS and is not checked here, so it has to lie within the
    // table.
    model(CHARACTERS[size_t(Settings::get_v("character"))].kind);
    for (const std::string& kind : Ped::crowd_kinds()) model(kind);
    for (const char* officer : {"tb_police", "tb_swat", "tb_swat2"}) model(officer);
    for (const char* things : {"tb_tolv", "tb_guns", "zg_guns", "weapons", "kit"}) model(things);
    for (const CarKind& row : CAR_KINDS) {
        const std::string name = "car_" + std::string(row.kind);
        // Not every car needs each form: add() drops what has no file, so a kind without ".far"
        // leaves no gap and raises no error.
        model(name), model(name + ".far");
        if (!Settings::web() && !Settings::mobile()) model(name + ".near");
    }
    for (const MxClip& clip : MX_CLIPS) add("assets/anim/mx_" + std::string(clip.name) + ".glb");
    // A set, as guns may share a sound: two with the same sfx give one "gun_" and one "gunfar_"
    // entry, but a "thump_" each, which goes by the gun's name.
    std::set<std::string> sounds;
    for (const Gun& gun : GUNS) sounds.insert({"gun_" + std::string(gun.sfx), "gunfar_" + std::string(gun.sfx), "thump_" + std::string(gun.name)});
    for (const std::string& sound : sounds)
        for (const std::string& file : Sfx::files_of(sound)) paths.push_back(file);
    // These belong to no table, so a new sound has to be added here by hand to be loaded early.
    for (const char* sound : {"pump", "reload_in", "reload_out", "reload_slide",
                              "empty_click", "imp_concrete", "imp_flesh", "imp_glass", "imp_metal", "imp_wood", "boom", "bump", "crash", "car_bump", "car_crunch",
                              "fire_loop", "siren", "engine_car", "engine_bike", "engine_boat", "engine_heli", "engine_plane", "engine_tank", "melee_slap", "melee_thud",
                              "whoosh", "body_fall", "bone_crack", "headshot", "gore", "splash", "step_hard", "step_sand", "step_wood", "pickup", "slowmo_in", "slowmo_out"})
        for (const std::string& file : Sfx::files_of(sound)) paths.push_back(file);
    return paths;
}

#pragma once
#include "studio/sound/kit.h"
#include <functional>

// Every sound effect by name: how many variants, how loud, and the recipe that makes it.
namespace synth {

enum class Use {
    SHOT,       // one-shot at a place in the city: mono
    LOOP,       // continuous at a place: mono, without a seam
    BED,        // ambience around the listener: stereo, without a seam
};

struct SoundRow {
    std::string name;           // file name without variant number
    int variants;
    Use use;
    float level;                // SHOT: loudest 100 ms; LOOP and BED: integrated loudness; LUFS
    std::function<Stereo(Random&)> recipe;
};

const std::vector<SoundRow>& sound_table();

// The recipes, by subject.
struct Gun;
Wave gun_near(Random&, const Gun&);
Wave gun_far(Random&, const Gun&);
Wave gun_thump(const Gun&);             // felt more than heard; laid under the player's own shots
const std::vector<std::pair<std::string, const Gun*>>& guns();
Wave reload_out(Random&), reload_in(Random&), reload_slide(Random&), pump(Random&), empty_click(Random&);

Wave hit_metal(Random&), hit_glass(Random&), hit_concrete(Random&), hit_wood(Random&), hit_flesh(Random&);
Wave bump(Random&), car_bump(Random&), car_crunch(Random&), crash(Random&), splash(Random&), explosion(Random&);

Wave whoosh(Random&), thud(Random&), slap(Random&), bone_crack(Random&), headshot(Random&), gore(Random&), body_fall(Random&);
Wave step_hard(Random&), step_sand(Random&), step_wood(Random&);

Wave ui_move(Random&), ui_press(Random&), pickup(Random&), slowmo_in(Random&), slowmo_out(Random&);

Wave engine_car(Random&), engine_bike(Random&), engine_boat(Random&), engine_heli(Random&), engine_plane(Random&), engine_tank(Random&);
Wave siren(Random&), fire(Random&);
Stereo sea(Random&), city_day(Random&), city_night(Random&), wind(Random&);

}  // namespace synth

/*
 * Builds the one table that ties a sound's name to its use, loudness and recipe. Fixed rows come
 * first, then two for each gun family, then one for each weapon that finds its family. Recipes are
 * only stored here; a sound is computed when a caller runs a row's recipe with its own random
 * generator.
 */
#include "studio/sound/sounds.h"

#include "core/weapons.h"

#include <map>

namespace synth {

// Fits a one-channel recipe to the table's Stereo signature by leaving the second channel empty.
// The recipe is captured by copy, as the lambda outlives this call.
template <class Recipe> static auto mono(Recipe recipe) { return [=](Random& rnd) { return Stereo{recipe(rnd), {}}; }; }

const std::vector<SoundRow>& sound_table() {
    // Built at the first call and not at program start; later calls return the same vector.
    static const std::vector<SoundRow> ALL = [] {
        using enum Use;
        // Names must be unique, since they are the key to a row. The four BED recipes go in
        // without mono because they return Stereo themselves.
        std::vector<SoundRow> t = {
            // name        variants use  level  recipe
            {"reload_out",       2, SHOT, -24, mono(reload_out)},
            {"reload_in",        2, SHOT, -22, mono(reload_in)},
            {"reload_slide",     2, SHOT, -21, mono(reload_slide)},
            {"pump",             2, SHOT, -20, mono(pump)},
            {"empty_click",      2, SHOT, -29, mono(empty_click)},
            {"imp_metal",        5, SHOT, -16, mono(hit_metal)},
            {"imp_glass",        4, SHOT, -15, mono(hit_glass)},
            {"imp_concrete",     5, SHOT, -17, mono(hit_concrete)},
            {"imp_wood",         4, SHOT, -17, mono(hit_wood)},
            {"imp_flesh",        5, SHOT, -16, mono(hit_flesh)},
            {"bump",             3, SHOT, -17, mono(bump)},
            {"car_bump",         3, SHOT, -13, mono(car_bump)},
            {"car_crunch",       4, SHOT, -10, mono(car_crunch)},
            {"crash",            3, SHOT, -13, mono(crash)},
            {"splash",           3, SHOT, -14, mono(splash)},
            {"boom",             3, SHOT,  -7, mono(explosion)},
            {"whoosh",           4, SHOT, -20, mono(whoosh)},
            {"melee_thud",       4, SHOT, -14, mono(thud)},
            {"melee_slap",       4, SHOT, -15, mono(slap)},
            {"bone_crack",       4, SHOT, -16, mono(bone_crack)},
            {"headshot",         3, SHOT, -14, mono(headshot)},
            {"gore",             3, SHOT, -14, mono(gore)},
            {"body_fall",        4, SHOT, -16, mono(body_fall)},
            {"step_hard",        6, SHOT, -26, mono(step_hard)},
            {"step_sand",        6, SHOT, -28, mono(step_sand)},
            {"step_wood",        6, SHOT, -26, mono(step_wood)},
            {"ui_move",          1, SHOT, -22, mono(ui_move)},
            {"ui_press",         1, SHOT, -18, mono(ui_press)},
            {"pickup",           1, SHOT, -18, mono(pickup)},
            {"slowmo_in",        1, SHOT, -16, mono(slowmo_in)},
            {"slowmo_out",       1, SHOT, -16, mono(slowmo_out)},
            {"engine_car",       1, LOOP, -18, mono(engine_car)},
            {"engine_bike",      1, LOOP, -18, mono(engine_bike)},
            {"engine_boat",      1, LOOP, -18, mono(engine_boat)},
            {"engine_heli",      1, LOOP, -18, mono(engine_heli)},
            {"engine_plane",     1, LOOP, -18, mono(engine_plane)},
            {"engine_tank",      1, LOOP, -18, mono(engine_tank)},
            {"siren",            1, LOOP, -18, mono(siren)},
            {"fire_loop",        1, LOOP, -22, mono(fire)},
            {"sea",              1, BED,  -26, sea},
            {"city_day",         1, BED,  -34, city_day},
            {"city_night",       1, BED,  -30, city_night},
            {"wind",             1, BED,  -26, wind},
        };
        // The lambdas copy only the pointer, so the Gun it points to must live as long as the
        // table.
        for (const auto& [name, gun] : guns()) {
            t.push_back({"gun_" + name, 4, SHOT, name == "smg" ? -22.0f : -18.0f, [g = gun](Random& rnd) { return Stereo{gun_near(rnd, *g), {}}; }});
            t.push_back({"gunfar_" + name, 3, SHOT, -14, [g = gun](Random& rnd) { return Stereo{gun_far(rnd, *g), {}}; }});
        }
        // The shooter's own gun is felt too, also where it borrows its shot from another.
        for (const ::Gun& row : GUNS)
            for (const auto& [family, gun] : guns())
                if (family == row.sfx)
                    t.push_back({"thump_" + std::string(row.name), 1, SHOT, -22, [g = gun](Random&) { return Stereo{gun_thump(*g), {}}; }});
        // A thump takes the weapon's name, not the family's: two weapons with the same sfx get two
        // rows from one Gun, and a weapon whose sfx matches no family gets none. It draws nothing
        // at random, so one variant is enough.
        return t;
    }();
    return ALL;
}

}  // namespace synth

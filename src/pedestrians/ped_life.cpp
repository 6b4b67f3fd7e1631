// What somebody does in the street: acts, pauses, chats.
#include "characters/humanoid.h"

#include "pedestrians/ped.h"
#include "pose/pose_mod.h"

void Ped::civ_init() { civ = true; }
void Ped::_set_act(std::string_view name, float seconds) { act = name, act_t = seconds; }
void Ped::_clear_act(bool) { act.clear(), act_t = 0; }
void Ped::_act_tick(float) {}
void Ped::_ensure_prop(std::string_view) {}
void Ped::_pick_pause() {}
bool Ped::_civ_process(float) { return false; }
void Ped::_social(float, Vec2) {}

void Ped::_put_phone_away() {
    if (hum && hum->pose && hum->pose->weapon == "phone") hum->set_weapon("none");
}

// Tempers: who answers force with force, and how.
#include "pedestrians/ped.h"

int Ped::FIGHTS = 0;
float Ped::FIGHT_CD = 0;

float Ped::temperament() const { return 0; }
bool Ped::_is_tough() const { return false; }
bool Ped::_fight_room() { return FIGHTS < 3; }

void Ped::_on_recover(float flee_s) { flee = flee_s; }
bool Ped::_try_fight_scare(Vec3, bool) { return false; }
bool Ped::_held_up(Node*) { return false; }
bool Ped::_enrage(Node*, float) { return false; }
void Ped::_drop_aggro() { aggro_t = 0, foe = {}; }
void Ped::_insult(Node*) {}
bool Ped::_aggro_process(float) {
    aggro_t = insult_t = 0;
    return false;
}

void Ped::_throw_punch(Node*) {}
void Ped::_m195_punch_tick(float) {}
void Ped::_start_npc_fight(Ped*, float) {}
bool Ped::_npc_fight_tick(float) {
    fight_t = 0;
    return false;
}
void Ped::watch_fight(Ped*, Ped*) {}

#include "pedestrians/ped.h"

#include "core/game.h"

std::vector<Handle<Ped>> Ped::ALL;

Game* Ped::_game() const { return dynamic_cast<Game*>(parent()); }

void Ped::brawl_hit(float damage, Vec3 dir, std::string_view, float push, float) { hit(damage, dir, push); }
void Ped::scare(Vec3, bool) {}
void Ped::hit(float damage, Vec3, float, std::string_view, bool) {
    hp -= damage;
    dead = hp <= 0;
}
void Ped::car_hit(float damage, Vec3 launch) { hit(damage, launch); }
void Ped::step(float) {}

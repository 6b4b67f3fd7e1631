// How somebody dies, and how he lies.
#include "characters/humanoid.h"

#include "pedestrians/ped.h"

void Ped::_die(Vec3, float, std::string_view, bool) {
    dead = true;
    if (hum) hum->speed = 0, hum->die("death_fall_forward");
}

void Ped::_die_by_car(Vec3 launch) { _die(launch, length(launch), "car", false); }
void Ped::_dead_process(float dt) { dead_t += dt; }

void Ped::_revive() {
    stun_t = down_t = rag_wait = rag_up_t = 0;
    kv = knock = {};
    juggle = dead = false;
    fall = fall_v = dead_t = air_y = air_v = 0;
    hp = 40;
    if (hum && hum->tb) hum->revive();
}

// Blows, bullets and cars: what they do to somebody who lives through them.
#include "characters/humanoid.h"

#include "pedestrians/ped.h"

#include <cmath>

float Ped::kb_speed(float far, float up, float gravity) {
    const float t = 2 * std::max(up, 0.0f) / gravity;        // s in the air, then it slides
    return -9 * t + std::sqrt(81 * t * t + 18 * far);
}

void Ped::brawl_hit(float damage, Vec3 dir, std::string_view, float push_, float) { hit(damage, dir, push_); }

void Ped::hit(float damage, Vec3 dir, float push_, std::string_view zone, bool heavy) {
    if (dead) return;
    _be_where_seen();
    if (civ) _leave_role(), _clear_act(true);
    hp -= damage;
    if (hp <= 0) _die(dir, push_, zone, heavy);
}

void Ped::car_hit(float damage, Vec3 launch) {
    if (dead) return;
    car_cd = 0.9f;
    hit(damage, launch, length(launch), "car");
}

void Ped::_m195_vary() { _m195_vary_done = true; }
void Ped::_m195_hurt_check() {}
void Ped::_m195_fall(std::string_view) {}

bool Ped::_brawl_process(float dt) {
    stun_t = std::max(0.0f, stun_t - dt);
    down_t = std::max(0.0f, down_t - dt);
    air_y = 0;
    return true;
}

bool Ped::_rag_process(float) { return false; }

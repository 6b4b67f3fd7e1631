#pragma once
#include "studio/gltf.h"

#include <functional>

// What people hold, as models: one for each file of the game.
gltf::Model guns();                      // guns.cpp       TB_Pistol, TB_SMG, TB_Rifle, TB_Shotgun
gltf::Model late_guns();                 // guns.cpp       ZG_Uzi, ZG_Sniper, ZG_RPG and the blades
gltf::Model hand_things();               // guns.cpp       Bat, Phone; Pistol and SMG to be picked up
gltf::Model guitar();                    // simple.cpp
void add_far_forms(gltf::Model& model);  // afar.cpp

// Whatever breaks a rule fails its recipe. A file may be drawn larger and elsewhere than its thing is held.
void check_thing(const gltf::Model& model, const std::string& name, float scale = 1, Vec3 moved = {});    // rules.cpp
void check_grasp(const gltf::Model& model, const std::string& name, const std::vector<Vec3>& corners, const std::function<Vec3(Vec3)>& held);    // grasp.cpp

void add_blades(gltf::Model& model);     // simple.cpp     ZG_Katana, ZG_Machete
void add_bat_and_phone(gltf::Model& model);

#pragma once
#include "studio/vehicles/panels.h"

// What several vehicles share: the paint shop, wheels, seats, lamps, plates.

void paint_shop(gltf::Model& model);                     // every material that vehicles wear, by the names that the game looks for

enum class Rim { HUBCAP, STEEL, FIVE_SPOKES, FINS, MESH, TRUCK };
struct WheelSize { float radius, width; Rim rim; };
// A wheel of its own on a node at its middle. `name` ends in L or R, and the rim looks to that side.
void wheel(gltf::Model& model, const std::string& name, Vec3 middle, const WheelSize& size, const Detail& detail);

// `hips` as the game seats a body; the cushion is as thick as the floor allows.
void seat(gltf::Model& model, Vec3 hips, float width, float floor, const Detail& detail, bool headrest = true, float lean = 0.30f);    // rad: lean
void steering_wheel(gltf::Model& model, Vec3 middle, float lean, const Detail& detail, float radius = 0.16f);
void number_plate(gltf::Model& model, Vec3 middle, bool rear, int number);    // one of eight; below 0: the police car's own

void mirror(gltf::Model& model, Vec3 foot, const std::string& paint, const Detail& detail);    // foot: where it stands on the door
// On the left flank and the right one. flank: m that the form is wide there.
float flank(const Form& form, float y, float z);
void door_handle(gltf::Model& model, const Form& form, const std::string& door, float y, float z, const Detail& detail);
void side_slats(gltf::Model& model, const Form& form, Rect at);          // over an intake; (z, y), its lower rear corner first

void dashboard(gltf::Model& model, Vec3 wheel, float half_width, float top, float firewall, const Detail& detail);

// A bar around one end of the car, in the shape of the body that it protects.
struct Bumper {
    bool front;
    float y, height, out;            // m: middle, height, how far it stands off
    float from, to;                  // m from the car's middle: where its ends reach back to; its foremost place
    std::string material = "Chrome", strip = "Trim";
};
void bumper(gltf::Model& model, const Form& body, const Bumper& bumper, const Detail& detail);

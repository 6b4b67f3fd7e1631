#pragma once
#include "studio/gltf.h"
#include "studio/vehicles/pictures.h"
#include "studio/vehicles/skin.h"

#include <string>

// Each vehicle stands in the game three times: far away, at rest near by, and under the player's hands. SPECK and MID are
// no files of their own: the others turn into them a little way off.
enum class Tier { SPECK, FAR, MID, BASE, NEAR };

struct Detail {
    Tier tier;
    float cell;         // m: how finely a form is felt out
    float off;          // m that a panel may leave its true surface by
    float longest;      // m: no edge is longer, so that dents find points to push in
    int round;          // sides of a wheel
    bool joints = true; // gaps around what opens: from some metres off they are thinner than a pixel, and break up into dashes
    bool dents = false; // painted metal has points wherever a dent may show, and all else makes do with fewer
    bool lines = false; // points follow the roundings along the car, so that light does
    bool far() const { return tier <= Tier::FAR; }
    bool plain() const { return tier <= Tier::MID; }    // no joints, no frames, nothing small
    bool near() const { return tier == Tier::NEAR; }
};
const Detail& detail_of(Tier tier);
Detail curved_detail(Tier tier);                        // for cars with hardly a flat place: they keep closer to their form
const Detail& craft_detail(Tier tier);                  // for all but road cars: browsers show their far model at two metres

// The parts that the game's damage knows, as they are painted into the second set of texture coordinates.
enum Part { PLAIN = 0, HOOD = 1, TRUNK = 2, BUMPER_F = 3, BUMPER_R = 4, MIRROR_L = 5, MIRROR_R = 6, HEAD_L = 7, HEAD_R = 8,
            TAIL_L = 9, TAIL_R = 10, GLASS_FRONT = 11, GLASS_REAR = 12, GLASS_L = 13, GLASS_R = 14, HUBCAP = 15, GLASS_RL = 16, GLASS_RR = 17 };

// A zone of a skin, and what it becomes. A vehicle is drawn as its left half; the right one follows from it.
struct Zone {
    std::string material;            // none: this piece of the skin is left out
    Form where;                      // the first zone that claims a place has it
    Part part = PLAIN;
    std::string node = "Body";       // "DoorL" becomes "DoorR" on the right
    float lift = 0;                  // m out of the skin
    float gap = 0;                   // m of open joint around what opens or comes off
    float edge = 0;                  // m that its edge is turned in where nothing follows
    Form along{};                    // of a drawn line: its middle, which the skin must have points on
    std::function<Vec2(Vec3)> uv{};  // where its picture lies; none: it repeats every ten centimetres
    bool stiff = false;              // no dent shows here, so that it needs no points for them
    float reads_until = 0;           // twice the middle of a text's u: on the right it must read the same way
};

Zone seam(Form around);              // a drawn line, 8 mm wide, where sheets meet that never part

// Puts the surface of a form into the model, zone by zone, left and right.
void panel(gltf::Model& model, const Form& form, Box room, const std::vector<Zone>& zones, const Detail& detail);

// A field of a picture stuck onto the form, cut out along its ink. `way` is where its reader stands.
enum class Reader { BESIDE, AHEAD, BEHIND, ABOVE };
void decal(gltf::Model& model, const Form& form, const Field& field, const std::string& node, Reader way, Vec3 middle, float width, const Detail& detail);

// Single pieces. All are given in the vehicle's space and hang on a node of the model, which must stand already.
struct Piece {
    std::string material, node = "Body";
    Part part = PLAIN;
    bool both = true;                // once more on the right, mirrored
};
void shape(gltf::Model& model, const Piece& piece, const Form& form, Box room, const Detail& detail, float off = 0.002f, float longest = 0.6f);
void slab(gltf::Model& model, const Piece& piece, Vec3 middle, Vec3 size, Vec3 turned = {});
void turned_up(gltf::Model& model, const Piece& piece, Vec3 middle, float radius, int sides);    // a thin level disc
void plate(gltf::Model& model, const Piece& piece, Vec3 a, Vec3 b, Vec3 c, Vec3 d);    // seen from where a, b, c, d runs against the clock
void picture(gltf::Model& model, const Field& field, const Piece& on, Vec3 corner, Vec3 right, Vec3 down);    // corner: its top left; the field has the material
void tube(gltf::Model& model, const Piece& piece, const std::vector<Vec3>& line, float radius, int sides);
// A line turned around an axle along x; `line` holds (x, radius) from the left side to the right one.
void turned(gltf::Model& model, const Piece& piece, Vec3 middle, const std::vector<Vec2>& line, int sides, float from = -PI / 2, float to = 1.5f * PI);

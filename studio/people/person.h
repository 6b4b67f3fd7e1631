#pragma once
#include "studio/gltf.h"
#include "studio/people/figure.h"

// A piece of a person that has a mesh of its own: skin, a shirt, a moustache, a hat.
struct Part {
    std::string mesh, material;                          // names that the game searches for
    Field form;                                          // with all its folds and seams
    Box box;                                             // where to look for it
    float cell = 0.004f;                                 // m: details smaller than this live in the pictures only
    float share = 0.1f;                                  // of the person's triangles
    std::function<Color(Vec3 point, Vec3 normal)> paint; // as the screen shows it

    Color dye{1, 1, 1, 1};                               // over its picture, until the game chooses another one
    float rough = 0.8f, metal = 0;
    float sharp = 1;                                     // pixels per metre, against the others
    std::function<float(Vec3)> fine;                     // triangles too
    bool skin = false;                                   // has a face
    bool cloth = false;                                  // printed fabric may go over it
    bool on_head = false;                                // moves with the head alone
    bool from_front = false;                             // its picture is one view from the front
    bool hair = false;                                   // has a picture of its own, since the game softens it
    bool both_sides = false;
};

// What lies deeper than this under a part that is worn over it is never seen and left out; what lies deep inside any part
// isn't either.
inline constexpr float HIDDEN = 0.003f, DEEP_INSIDE = 0.022f;    // m

struct Person {
    std::string kind;                                    // "tb_tolv"
    std::vector<Part> parts;
    int colors = 512, normals = 512, hair_colors = 256;  // pixels of the pictures
    float chest = 0.195f;                                // m: half as wide as the trunk is below the arms
    size_t triangles = 12000, middle = 3000, far = 600;
    std::function<void(gltf::Model& model)> comb;        // puts the hair on, once there is a head
};

// The whole body: skeleton, skinned meshes in three degrees of detail, and their pictures.
gltf::Model model_of(const Person& person);

// The bare skeleton, as clip files carry it. Returns the number of the skin.
int add_rig(gltf::Model& model);

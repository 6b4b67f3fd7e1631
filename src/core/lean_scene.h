#pragma once
#include <string>

class Node;

// What makes the finished city cheaper to draw without changing how it looks.

// Flat ground shades nothing.
struct shadows_t562 {
    static void apply(Node* world);
};

// Materials that are alike become one.
struct mat_dedupe_t196 {
    static int apply(Node* scene);               // how many were given up
    static std::string _skip(const Node* node);  // "car", "char" and "kit" keep their own: they are repainted later
};

// Surfaces that differ only in what they might do share a shader, so that fewer are made at the start and on the road.
// ZG_TRIM says what is left out: "emis" maps of a glow that is black, "filt" the difference between having a picture and
// having none, "cull" that between one side and both.
struct shader_trim {
    static void apply();
};

// A plainer mesh for shadows must have the surfaces of the mesh that it stands for.
int repair_shadow_meshes(Node* scene);           // how many were taken away

#pragma once
#include "platform/material.h"

class Visual;

// The picture as a whole: air, quality, and the last frame.
struct Air {
    std::shared_ptr<Material> sky;  std::shared_ptr<Texture> grade;              // grade: a volume, colour in, colour out
    Color around[6], fog_color;                                                  // light from +x −x +y −y +z −z
    float lamps = 0, fog = 0, thick_fog = 0, exposure = 1, bloom = 0.6f;         // lamps: of all lights that stand, 0 by day
    enum Tone { LINEAR, FILMIC, AGX } tone = FILMIC;
};
struct Quality {
    float scale = 1, detail = 1, blur = 0, shadow_reach = 150;                   // of the 3D picture; of meshes; of mipmaps; m
    int shadow_size = 2048, sharpness = 4;
    enum Edges { RAW, FXAA, MSAA2, MSAA4, TAA } edges = MSAA2;
    bool corners = false, mirrors = false, bounce = false;                       // corner shade, wet streets, light off sunny ground
};
namespace view {
    extern Air air;  extern Quality quality;  extern float ui_scale;
    Vec2 size();  Image picture();                                               // canvas units; the last frame in real pixels
    void warm(const Visual& visual);                                             // prepares its shaders now
}

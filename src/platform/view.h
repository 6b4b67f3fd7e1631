#pragma once
#include "platform/material.h"

class Visual;

// The air between things. Colours are as on a screen, above 1 too.
struct Air {
    std::shared_ptr<Material> sky;                               // its surface() gives `glow` for the direction `normal`
    std::shared_ptr<Texture> grade;                              // a volume: colour in, colour out
    Color around[6];                                             // light from +x -x +y -y +z -z
    Color fog_color;
    float fog = 0;                                               // part swallowed over 1 km
    float thick_fog = 0;                                         // the same close to the ground, with beams in it
    float lamps = 0;                                             // of all lights that stand: 0 by day to 1
    float exposure = 1, bloom = 0.6f;
    enum Tone { LINEAR, FILMIC, AGX } tone = FILMIC;
    Color shadows{0, 0, 0}, lights;                              // laid over the dark and the light parts
    float rich = 1, bite = 0;                                    // strength of colours; steeper between dark and light
    float vignette = 0.35f, grain = 0;                           // darker corners; noise of old film
    float shades = 0;                                            // of each colour, as old machines have few; 0: all
    float flash = 0;                                             // 0 to 1: the picture goes white
};

// What a player may trade for speed.
struct Quality {
    float scale = 1;                                             // of the 3D picture's width and height
    float detail = 1;                                            // of meshes: 0.5 takes plainer ones from half as far
    float blur = 0;                                              // steps by which pictures are taken smaller
    float shadow_reach = 150;                                    // m; 0: no shadows
    int shadow_size = 2048;                                      // pixels
    int sharpness = 4;                                           // for materials that are `sharp`; 1 on software drivers
    enum Edges { RAW, FXAA, MSAA2, MSAA4, TAA } edges = MSAA2;   // TAA: out of many pictures
    bool corners = false, mirrors = false, bounce = false;       // corner shade, wet streets, light off sunny ground
    bool bloom = true, fog = true, thick_fog = true;             // off: whatever the air says
    float brightness = 1, gamma = 1;                             // of the screen, to taste
};

// Programs that draw the same picture may be one, at the price of a little more work for some things: drivers take far longer
// to make a program than a card does for a white pixel.
struct Trims {
    bool glow = false;                                           // a map of a glow that is black is not read
    bool pictures = false;                                       // what has no picture reads a white one; not without a card
    bool sides = false;                                          // what shows one side is drawn like what shows both
};

// What stands on the ground and lets nobody see through, such as the inside of a house: things wholly behind it aren't drawn.
struct Blind {
    Vec2 at, along{1, 0}, half;                                  // x and z of its middle; the way of its first side; half of its sides
    float top = 0;
};

// The picture as a whole.
namespace view {
    extern std::vector<Blind> blinds;
    extern Air air;
    extern Quality quality;
    extern Trims trims;
    extern float ui_scale;                                       // pixels a canvas unit
    Vec2 size();                                                 // canvas units
    bool has_card();                                             // without one, corners, bounce, thick fog and sharpness do nothing
    Image picture();                                             // the last frame in real pixels; empty in blind runs
    void begin_to_warm(const Visual& visual);                    // drivers prepare its shaders beside the game
    void warm(const Visual& visual);                             // its shaders are ready now

    // What draws one kind of material: the parts that it needs, and the text of its own shader. One run can tell the next.
    struct Program { uint64_t parts = 0; std::string shader; };
    std::vector<Program> programs();                             // all that were needed until now
    void prepare(const Program& program);
}

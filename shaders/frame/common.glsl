// What all shaders of the scene know: filled once for each picture that is taken (the view, its mirror image, a shadow).
#ifndef FAST
layout(std140) uniform Frame {
    mat4 to_picture;                // from the world
    mat4 to_near_shadow, to_far_shadow;
    vec3 eye;         float time;
    vec3 sun_way;     float sun_shine;       // towards it
    vec3 sun_light;   float shadow_texel;
    vec3 fill_way;    float mirrored;        // the second sun; 1 in the picture that wet ground reads
    vec3 fill_light;  float fog;             // part swallowed, over a metre
    vec3 fog_color;   float lamps;
    vec4 around[6];                 // light from +x -x +y -y +z -z
    vec4 volume_at, volume_size;    // standing lights: lowest corner; 1 / size
    vec4 grid;                      // lights that move: lowest corner x z, cells a metre, cells across; FAST: x y z, 1 / width
    vec4 picture;                   // pixels: width, height, and their inverses
    vec4 depths;                    // what makes metres of a depth
    vec4 horizon[5];                // FAST: the sky's colours down there, by powers of how near its bright side is; w: x and z of that
};
#endif
#ifdef FAST
// Drivers without a card fetch each number of a block eight times over, for eight pixels. Plain ones they read once.
uniform vec4 frame[34];
mat4 to_picture, to_near_shadow, to_far_shadow;
vec3 eye, sun_way, sun_light, fill_way, fill_light, fog_color;
float time, sun_shine, shadow_texel, mirrored, fog, lamps;
vec4 around[6], volume_at, volume_size, grid, picture, depths, horizon[5];
void learn_frame() {
    to_picture = mat4(frame[0], frame[1], frame[2], frame[3]);
    to_near_shadow = mat4(frame[4], frame[5], frame[6], frame[7]);
    to_far_shadow = mat4(frame[8], frame[9], frame[10], frame[11]);
    eye = frame[12].xyz, time = frame[12].w;
    sun_way = frame[13].xyz, sun_shine = frame[13].w;
    sun_light = frame[14].xyz, shadow_texel = frame[14].w;
    fill_way = frame[15].xyz, mirrored = frame[15].w;
    fill_light = frame[16].xyz, fog = frame[16].w;
    fog_color = frame[17].xyz, lamps = frame[17].w;
    for (int k = 0; k < 6; ++k) around[k] = frame[18 + k];
    volume_at = frame[24], volume_size = frame[25], grid = frame[26], picture = frame[27], depths = frame[28];
    for (int k = 0; k < 5; ++k) horizon[k] = frame[29 + k];
}
#else
void learn_frame() {}
#endif

// A picture's colours to amounts of light, and back.
vec3 linear(vec3 c) { return c * (c * (c * 0.305306011 + 0.682171111) + 0.012522878); }
vec3 as_on_screen(vec3 c) { return max(1.055 * pow(max(c, vec3(0.0)), vec3(0.416666667)) - 0.055, vec3(0.0)); }

// An even-looking chance from 0 to 1 for a place.
float chance(vec3 p) {
    p = fract(p * vec3(0.1031, 0.1030, 0.0973));
    p += dot(p, p.yzx + 33.33);
    return fract((p.x + p.y) * p.z);
}

// A grain that neighbours in the picture share fairly, so that few samples look like many.
float grain(vec2 pixel) { return fract(52.9829189 * fract(dot(pixel, vec2(0.06711056, 0.00583715)))); }

vec3 hazy(vec3 c, float away) { return mix(fog_color, c, exp(-away * fog)); }

// What all shaders of the scene know: filled once for each picture that is taken (the view, its mirror image, a shadow).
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
};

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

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
// Drivers without a card fetch every number that a program is given eight times over, once for each of eight pixels. That is most
// of what a plain surface costs. So colours and the like come with half their digits, two in one.
uniform vec4 frame[20];
uniform uvec4 frame_pairs[6];
mat4 to_picture, to_near_shadow, to_far_shadow;
vec3 eye, sun_way, sun_light, fill_way, fill_light, fog_color;
float time, sun_shine, shadow_texel, mirrored, fog, lamps;
vec4 around[6], volume_at, volume_size, grid, picture, depths, horizon[5];
float half_of_pair(int k) {
    uint pair = frame_pairs[k >> 3][(k >> 1) & 3];
    return uintBitsToFloat((k & 1) == 0 ? pair << 16 : pair & 0xffff0000u);
}
vec3 three(int k) { return vec3(half_of_pair(3 * k), half_of_pair(3 * k + 1), half_of_pair(3 * k + 2)); }
void learn_frame() {
    to_picture = mat4(frame[0], frame[1], frame[2], frame[3]);
    to_near_shadow = mat4(frame[4], frame[5], frame[6], frame[7]);
    to_far_shadow = mat4(frame[8], frame[9], frame[10], frame[11]);
    eye = frame[12].xyz, time = frame[12].w;
    sun_way = frame[13].xyz, sun_shine = frame[13].w;
    shadow_texel = frame[14].x, mirrored = frame[14].y, fog = frame[14].z, lamps = frame[14].w;
    volume_at = frame[15], volume_size = frame[16], grid = frame[17], picture = frame[18], depths = frame[19];
    sun_light = three(0), fill_way = three(1), fill_light = three(2), fog_color = three(3);
    for (int k = 0; k < 6; ++k) around[k] = vec4(three(4 + k), 0.0);
    for (int k = 0; k < 5; ++k) horizon[k] = vec4(three(10 + k), 0.0);
    horizon[0].w = half_of_pair(45), horizon[1].w = half_of_pair(46);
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

// A sine costs a processor as much as reading a picture. This arc comes near enough; `turns` are whole circles.
float swing(float turns) { float t = fract(turns) * 2.0 - 1.0; return 4.0 * t * (abs(t) - 1.0); }

const vec3 SHALLOWEST = vec3(0.20, 0.32, 0.25);        // of the sea, where it is clear to the sand

// Every 10 s a wave reaches the land, here sooner, there later: then this is a whole number.
float waves_landed(vec2 place) {
    return time * 0.1 + 0.5 * swing(place.y * 0.0055 + place.x * 0.0043) + 0.06 * swing(place.y * 0.031 - place.x * 0.027 + 0.3 * swing(place.x * 0.043));
}

// Waves break with a sharp front and leave a torn carpet behind them, in the water and on the sand. `out_at_sea`: m from the land.
float foam_of_waves(vec2 place, float out_at_sea, float lace) {
    float beat = waves_landed(place) + out_at_sea / 10.0 + 0.07 * lace, behind = fract(beat), left = (1.0 - behind) * (1.0 - behind);
    float strong = smoothstep(21.0, 2.0, out_at_sea) * (0.55 + 0.45 * chance(vec3(floor(beat), floor(place.y / 90.0), 3.0)));
    float carpet = strong * 1.5 * smoothstep(0.0, 0.04, behind) * left * left;
    return smoothstep(1.12 - carpet, 1.5 - carpet, lace) * min(carpet * 2.5, 1.0);
}

// Four pixels of a map, 1 m apart, blended by hand: cards do it in steps that show as stairs, and small memories blur the map.
vec4 blended(sampler2D map, vec2 at) {
    ivec2 k = ivec2(at -= 0.5);
    vec2 t = fract(at);
    return mix(mix(texelFetch(map, k, 0), texelFetch(map, k + ivec2(1, 0), 0), t.x),
               mix(texelFetch(map, k + ivec2(0, 1), 0), texelFetch(map, k + ivec2(1, 1), 0), t.x), t.y);
}

// A grain that neighbours in the picture share fairly, so that few samples look like many.
float grain(vec2 pixel) { return fract(52.9829189 * fract(dot(pixel, vec2(0.06711056, 0.00583715)))); }

vec3 hazy(vec3 c, float away) { return mix(fog_color, c, exp(-away * fog)); }

// Far things end in the sky behind them, so that no edge is left where the sea does. This much is left of what is there.
float clear_air(float away) { return min(exp(-away * fog) / 0.94, 1.0); }
#ifdef FAST
// A look at the sky for each of them would cost as much as a picture on it.
vec3 horizon_towards(vec2 way) {
    float t = dot(way, vec2(horizon[0].w, horizon[1].w));
    return horizon[0].rgb + t * (horizon[1].rgb + t * (horizon[2].rgb + t * (horizon[3].rgb + t * horizon[4].rgb)));
}
#endif

vec3 light_around(vec3 n) {
    vec3 q = n * n;
    return q.x * (n.x > 0.0 ? around[0].rgb : around[1].rgb) + q.y * (n.y > 0.0 ? around[2].rgb : around[3].rgb) +
           q.z * (n.z > 0.0 ? around[4].rgb : around[5].rgb);
}

// Without a card a pixel costs more than a corner. So what changes evenly over a triangle is worked out there: its place in the shadows,
// and the light around it. Shaders that change a surface say whether it is EVEN all the same.
#if defined(FAST) && defined(LIT)
#define AT_CORNERS
#endif

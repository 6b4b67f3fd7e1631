// How much light a surface throws back towards the eye.
// SUN, FILL, LAMPS, MOVING and FOG are 0, 1 or a question to Frame: drivers without a card get programs that never ask.

#if SHADOWS
uniform highp sampler2DArrayShadow shadows;      // 0 near, depths.w far
float sunny(vec3 at, vec3 face) {
#ifdef AT_CORNERS
    vec3 near = v_near_shadow, far = v_far_shadow;
#else
    vec4 p = vec4(at + face * 0.06, 1.0);
    vec3 near = (to_near_shadow * p).xyz, far = (to_far_shadow * p).xyz;
#endif
    vec2 from_edge = abs(near.xy - 0.5);
    bool is_near = max(from_edge.x, from_edge.y) < 0.49;
    vec4 where = is_near ? vec4(near.xy, 0.0, near.z) : vec4(far.xy, depths.w, far.z);
#if defined(LEAN)
    float seen = texture(shadows, where);
#elif SHADOWS == 1
    vec2 s = vec2(shadow_texel, -shadow_texel);
    float seen = 0.5 * (texture(shadows, where + vec4(s, 0, 0)) + texture(shadows, where - vec4(s, 0, 0)));
#else
    // A tent over five by five pixels in nine looks, each between four of them: an edge has no steps, however near one stands.
    float fine = float(textureSize(shadows, 0).x);
    vec2 at_pixel = where.xy * fine, corner = floor(at_pixel + 0.5), t = at_pixel + 0.5 - corner;
    vec3 wide = vec3(4.0 - 3.0 * t.x, 7.0, 1.0 + 3.0 * t.x), high = vec3(4.0 - 3.0 * t.y, 7.0, 1.0 + 3.0 * t.y);
    vec3 x = (corner.x - 0.5 + vec3((3.0 - 2.0 * t.x) / wide.x - 2.0, (3.0 + t.x) / 7.0, t.x / wide.z + 2.0)) / fine;
    vec3 y = (corner.y - 0.5 + vec3((3.0 - 2.0 * t.y) / high.x - 2.0, (3.0 + t.y) / 7.0, t.y / high.z + 2.0)) / fine;
    float seen = 0.0;
    for (int k = 0; k < 3; ++k)
        seen += high[k] * (wide.x * texture(shadows, vec4(x.x, y[k], where.zw)) + wide.y * texture(shadows, vec4(x.y, y[k], where.zw)) +
                           wide.z * texture(shadows, vec4(x.z, y[k], where.zw)));
    seen /= 144.0;
#endif
    // Beyond the far picture all is sunny; its rim fades, so that no line runs over the ground.
    vec2 rim = abs(far.xy - 0.5);
    return is_near ? seen : mix(seen, 1.0, smoothstep(0.44, 0.49, max(rim.x, rim.y)));
}
#else
float sunny(vec3 at, vec3 face) { return 1.0; }
#endif

// Lamps and neon that stand: all of them in one coarse volume, kept as roots so that eight bits are enough.
uniform sampler3D standing;
vec3 lamplight(vec3 at, vec3 face) {                     // some drivers wrap what lies outside, so it is clamped here
    vec3 c = texture(standing, clamp((at + face * 0.9 - volume_at.xyz) * volume_size.xyz, 0.0, 1.0)).rgb;
    c *= c * (lamps * 8.0);
    return c / (1.0 + 0.3 * max(c.r, max(c.g, c.b)));    // a wall right below a lamp keeps its colour
}

uniform sampler2D heaven;                        // the sky all round, blurred in steps
vec3 sky(vec3 d, float blur) {
    return textureLod(heaven, vec2(atan(d.x, d.z) * 0.15915494 + 0.5, 1.0 - sqrt(clamp(d.y, 0.0003, 0.9999))), blur).rgb;
}
#ifndef FAST
vec3 horizon_towards(vec2 way) { return sky(vec3(way, 0.012).xzy, 2.0); }
#endif
// What a mirror there would show: the sky, or a street that is as bright as its light.
vec3 reflected(vec3 d, float rough, vec3 lamp) {
    vec3 street = light_around(vec3(d.x, 0.0, d.z)) * 0.4 + lamp * 0.15;
    return mix(street, sky(d, 1.0 + rough * 5.0), smoothstep(-0.02 - 0.3 * rough, 0.22 + 0.3 * rough, d.y));
}

// What lies above a wet street, drawn upside down. Rough ground shows it as upright streaks, `still` water as it is.
uniform sampler2D mirror_image, streaks;
vec3 mirrored_street(vec3 n, float still) {
    vec2 at = here + n.xz * 0.05;
    return mix(textureLod(streaks, at, 0.0).rgb, textureLod(mirror_image, at, 0.8).rgb, still);
}

#if defined(MOVING) && defined(FAST)
// Headlights, blasts, muzzle flashes, poured into 64 x 8 x 64 cells around the eye.
uniform sampler3D around_eye;
void add_moving_lights(vec3 at, vec3 n, vec3 look, float rough, inout vec3 soft, inout vec3 bright) {
    vec3 c = texture(around_eye, clamp((at + n * 0.7 - grid.xyz) * vec3(grid.w, 0.125, grid.w), 0.0, 1.0)).rgb;
    soft += c * c * (n.y > 0.9 ? 8.0 : 3.5);           // it knows no direction: about what slanting faces would get, and more on the road, to see by
}
#elif defined(MOVING)
// Headlights, blasts, muzzle flashes: up to 8 in each cell of the ground, four texels a light.
uniform highp usampler2D cells;
uniform sampler2D lights;
void add_moving_lights(vec3 at, vec3 n, vec3 look, float rough, inout vec3 soft, inout vec3 bright) {
    vec2 cell = (at.xz - grid.xy) * grid.z;
    if (cell.x < 0.0 || cell.y < 0.0 || cell.x >= grid.w || cell.y >= grid.w) return;
    uvec4 those = texelFetch(cells, ivec2(cell), 0);
    for (int k = 0; k < 8; ++k) {
        uint pair = those[k >> 1], which = (k & 1) == 0 ? pair & 0xffffu : pair >> 16;
        if (which == 0u) break;
        int row = int(which) - 1;
        vec4 place = texelFetch(lights, ivec2(0, row), 0);       // w: 1 / range
        vec4 glow = texelFetch(lights, ivec2(1, row), 0);        // w: falloff
        vec4 beam = texelFetch(lights, ivec2(2, row), 0);        // w: cosine at the edge; below -1: all round
        vec3 way = place.xyz - at;
        float far = length(way), part = far * place.w;
        way /= max(far, 0.001);
        float reach = max(0.0, 1.0 - part * part);
        float strength = reach * reach * pow(0.8 + far * far, -0.5 * glow.w);
        strength *= smoothstep(beam.w, beam.w * 0.6 + 0.4, dot(-way, beam.xyz));
        soft += glow.rgb * strength * max(dot(n, way), 0.0);
#ifdef SHINY
        float a = 2.0 / max(rough * rough * rough * rough, 0.0005);
        bright += glow.rgb * (strength * min(a, 60.0) * 0.06 * pow(max(dot(reflect(look, n), way), 0.0), min(a, 900.0)));
#endif
    }
}
#endif

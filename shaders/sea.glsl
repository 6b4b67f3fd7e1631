// The sea: turquoise over the sand, deep blue further out, foam where it meets the land. The picture of the ground tells how
// near the shore is. Far away it goes over into the sky, so that no edge shows.
uniform sampler2D splat;
uniform sampler2DArray ground_details = "assets/tex/ground_details/";        // 4: ripples
uniform float wet = 0.0;
uniform sampler2D night_pools;               // what lamps and neon throw, seen from above
uniform vec4 night_pool_rect = vec4(0.0, 0.0, 1.0, 1.0);

// The lights of the shore behind a wave, drawn out towards the eye.
vec3 shore_lights(vec2 place, vec2 way, vec2 slope) {
    vec3 sum = vec3(0.0);
    for (float far = 8.0; far < 100.0; far *= 1.9) {
        vec2 at = (place + way * far + slope * 4.0 - night_pool_rect.xy) / night_pool_rect.zw;
        sum += texture(night_pools, clamp(at, 0.0, 1.0)).rgb;
    }
    return sum;
}

vec2 ripples(vec2 at) { return texture(ground_details, vec3(at, 4.0)).xy * 2.0 - 1.0; }

void surface(inout Surface s) {
    vec2 place = world.xz, there = (place + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0);
    bool charted = there.x > 0.0 && there.y > 0.0 && there.x < 1.0 && there.y < 1.0;
    vec4 land = charted ? texture(splat, there) : vec4(0.0);
    float away = length(world - eye), near_shore = land.a, calm = 1.0 / (1.0 + away * 0.012);

    vec2 slope = ripples(place / 16.0 + time * vec2(0.018, 0.011)) + ripples(place.yx / 6.7 - time * vec2(0.024, 0.031)) * 0.7
               + ripples(place / 71.0 + time * vec2(0.004, -0.003)) * 0.9;
    vec3 look = (world - eye) / away, n = normalize(vec3(slope.x * calm, 1.6, slope.y * calm));
    s.normal = n;
    vec3 r = reflect(look, n);
    r.y = abs(r.y);
    float edge = 1.0 - max(dot(-look, n), 0.0), edge2 = edge * edge, grazing = edge2 * edge2 * edge;

    float sandy = land.b * near_shore, shallow = near_shore * near_shore;
    s.color = mix(vec3(0.006, 0.060, 0.105), vec3(0.012, 0.165, 0.215), shallow);
    s.color = mix(s.color, vec3(0.22, 0.52, 0.48), smoothstep(0.90, 1.0, sandy));
    float surf = sin(near_shore * 160.0 - time * 0.9 + slope.x * 2.0) * 0.5 + 0.5;
    float foam = smoothstep(0.93, 0.985, near_shore) * (0.35 + 0.65 * surf) * smoothstep(-0.5, 0.6, slope.x + slope.y + land.b);
    s.color = mix(s.color, vec3(0.85), foam * 0.8);

    float mirror = (0.02 + 0.85 * grazing) * (1.0 - 0.7 * foam);
    s.color *= 1.0 - mirror;
#ifdef WET
    s.glow = mirrored_street(n * 1.6, 0.35) * mirror;
#else
    s.glow = sky(r, 1.5) * mirror;
#endif
#if LAMPS
    s.glow += shore_lights(place, normalize(look.xz), slope) * (lamps * (0.01 + 0.14 * mirror));
#endif
    float glitter = max(dot(r, sun_way), 0.0);
    s.glow += sun_light * (pow(glitter, 380.0) * 5.0 + pow(glitter, 24.0) * 0.05) * (1.0 - foam);
    float haze = smoothstep(900.0, 3800.0, away);
    s.glow = mix(s.glow, sky(vec3(look.x, 0.012, look.z), 1.0), haze);
    s.color *= 1.0 - haze;
}

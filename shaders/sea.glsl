// The sea: turquoise over the sand, deep blue further out, foam where it meets the land. The picture of the ground tells how
// near the shore is. Far away it goes over into the sky, so that no edge shows.
uniform sampler2D splat;
uniform sampler2DArray ground_details = "assets/tex/ground_details/";        // 4: ripples
uniform float wet = 0.0;
uniform vec3 sun_at = vec3(0.0);             // below the horizon: the path on the water is the moon's
uniform sampler2D night_pools;               // what lamps and neon throw, seen from above
uniform vec4 night_pool_rect = vec4(0.0, 0.0, 1.0, 1.0);

// The lights of the shore: a mirror shows those that stand where its ray has risen to their height. Waves draw them out.
vec3 shore_lights(vec2 place, vec2 way, float flat_part, vec2 slope) {
    vec3 sum = vec3(0.0);
    for (float high = 2.5; high < 30.0; high *= 2.0) {
        vec2 at = (place + way * min(high * flat_part, 240.0) * (1.0 + 1.4 * dot(slope, way)) + slope * 6.0 - night_pool_rect.xy) / night_pool_rect.zw;
        vec3 c = textureLod(night_pools, clamp(at, 0.0, 1.0), 1.5).rgb;
        sum += c * c;
    }
    return sum;
}

vec2 waves(vec2 at) { return texture(ground_details, vec3(at, 4.0)).xy * 2.0 - 1.0; }

// Whoever swims: his hips and head; one foot, how deep it hangs, and 1 while he is in the water; the other foot, and how fast he is.
uniform mat4 swimmer;

// What shows of a leg below the surface, where our look goes on at a steeper slope.
float leg(vec2 place, vec2 deeper, vec2 hips, vec3 foot) {
    vec2 way = foot.xz - hips, at = place + deeper * (0.5 * foot.y) - hips;
    float k = clamp(dot(at, way) / max(dot(way, way), 0.01), 0.0, 1.0), deep = 0.08 + k * foot.y;
    return smoothstep(0.15, 0.07, length(place + deeper * deep - hips - way * k)) * exp(-2.6 * deep);
}

void surface(inout Surface s) {
    vec2 place = world.xz, there = place + vec2(728.0, 840.0);
    bool charted = min(there.x, there.y) > 1.0 && there.x < 1455.0 && there.y < 1679.0;
    vec4 land = charted ? blended(splat, there) : vec4(0.0);
    float away = length(world - eye), near_shore = land.a;
    vec3 look = (world - eye) / away;

    // Ripples over waves over a swell; on Low without the swell and the finest. What is too small to be seen from here makes the
    // mirror dull instead.
    const mat2 OTHER = mat2(0.139, 0.080, -0.080, 0.139);
    vec2 slope = waves(place / 14.0 + time * vec2(0.016, 0.040)) * 0.32 + waves(OTHER * place - time * vec2(0.021, 0.046)) * 0.32;
#ifndef LEAN
    slope += waves(place.yx / 67.0 + time * vec2(0.006, 0.011)) * 0.08 + waves(OTHER * place.yx * 2.7 + time * vec2(0.050, 0.085)) * 0.34;
#endif
    float churned = 0.0, legs = 0.0;
    if (swimmer[1].w > 0.0 && length(place - swimmer[0].xy) < 7.0) {
        vec2 hips = swimmer[0].xy, spine = swimmer[0].zw - hips, off = place - hips;
        float along = dot(off, spine) / max(dot(spine, spine), 0.01), speed = swimmer[2].w;
        vec2 from_body = off - spine * clamp(along, -0.9, 1.1);
        float far = length(from_body), trail = max(-along, 0.0), aside = length(off - spine * along);
        float rings = swing((far + 0.5 * slope.x) * 1.7 - time * 0.9) * smoothstep(0.15, 0.5, far) * exp(-1.1 * far);
        slope += from_body / max(far, 0.05) * rings * swimmer[1].w * (0.35 + 0.35 * speed);
        churned = 0.62 * smoothstep(0.55, 0.2, far);
        if (along < 0.0) churned = max(churned, speed * smoothstep(0.5 + 0.12 * trail, 0.1, aside) * mix(0.62, 0.15, min(trail / 6.0, 1.0)) * smoothstep(7.0, 4.0, trail));
        churned *= swimmer[1].w;
        vec2 deeper = look.xz / 1.33 * inversesqrt(1.0 - dot(look.xz, look.xz) / 1.77) + slope * 0.5;
        legs = swimmer[1].w * max(leg(place, deeper, hips, swimmer[1].xyz), leg(place, deeper, hips, swimmer[2].xyz));
    }
    float dull = smoothstep(10.0, 400.0, away);
    float shore = 39.0 - near_shore * 40.0, afloat = max(smoothstep(0.0, 2.5, shore), 1.0 - land.b);      // 0 on the sand's last step
    vec3 n = normalize(vec3(slope.x * afloat, 1.15, slope.y * afloat));
    s.normal = n;
    vec3 r = reflect(look, n);
    r.y = 0.5 * (r.y + sqrt(r.y * r.y + 0.03));                               // what leans away lies behind the next wave, which shows the low sky
    r.y = (r.y + 0.10 * dull) * (1.0 - 0.6 * dull * lamps);                   // at night the glow over the horizon lies on the sea
    float edge = 1.0 - max(dot(-look, n), 0.0), edge2 = edge * edge, grazing = edge2 * edge2 * edge;

    float sandy = land.b * near_shore, shallow = near_shore * near_shore, towards = dot(slope, look.xz);
    s.color = mix(vec3(0.012, 0.055, 0.095), vec3(0.030, 0.160, 0.205), shallow);
    s.color = mix(s.color, vec3(0.22, 0.52, 0.48), smoothstep(0.90, 1.0, sandy));
    s.color = mix(s.color, SHALLOWEST, smoothstep(0.92, 0.975, sandy));
    s.color *= 1.0 - 1.2 * afloat * towards / (1.0 + abs(towards));               // light shines through the near side of a wave
#ifdef LEAN
    float lace = 0.5 + 0.6 * waves(place / 2.6 + slope * 0.3 * afloat).x;
#else
    float lace = 0.5 + 0.5 * waves(place / 2.6 + slope * 0.3 * afloat).x + 0.4 * waves(place / 7.0).y;
#endif
    float foam = foam_of_waves(place, shore, lace) * smoothstep(0.25, 0.6, land.b);
    foam = max(foam, smoothstep(1.0 - churned, 1.45 - churned, lace));
    s.color = mix(s.color, vec3(0.012, 0.040, 0.095), legs);
    s.color = mix(s.color, vec3(0.56 - 0.16 * lamps) * (0.55 + 0.55 * min(lace, 1.1)), foam * 0.85);

    float mirror = (0.02 + mix(0.80, 0.50, dull) * grazing) * (1.0 - 0.7 * foam);
    s.color *= 1.0 - mirror;
#ifdef WET
    // Each light on the shore draws a streak towards us, which the waves break up.
    vec2 side = vec2(-look.z, look.x);
    vec2 at = here + vec2(dot(slope, side) * 0.02, towards * 0.10);
    float broken = mix(0.35 + 2.6 * smoothstep(-0.05, 0.30, -towards), 1.0, dull);
    vec3 shown = textureLod(streaks, at, 0.0).rgb, plain = sky(r, 5.5);
    s.glow = mix(plain, shown, 0.6) * mirror + max(shown - plain, vec3(0.0)) * (broken * (0.22 + 1.3 * mirror) * smoothstep(1100.0, 500.0, away));
#else
    s.glow = sky(r, 5.5) * mirror;
#if LAMPS
    s.glow += shore_lights(place, normalize(look.xz), length(look.xz) / max(-look.y, 0.01), slope) * (lamps * (0.02 + 0.28 * mirror));
#endif
#endif
    float glitter = afloat * max(dot(normalize(r), sun_way), 0.0);
    s.glow += sun_light * (1.0 + 9.0 * lamps * step(sun_at.y, -0.001)) * (pow(glitter, mix(700.0, 90.0, dull)) * mix(9.0, 0.6, dull) + pow(glitter, 24.0) * 0.05) * (1.0 - foam);
    float haze = smoothstep(900.0, 3800.0, away);
    s.glow = mix(s.glow, sky(vec3(look.x, 0.012, look.z), 1.0), haze);
    s.color *= 1.0 - haze;
}

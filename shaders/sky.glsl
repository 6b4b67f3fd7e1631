// The sky over the bay: clear blue days, burning evenings, and nights that the city's lights stain pink.
// Clouds are painted into the panorama, a little at a time. Sun, moon and stars are too sharp for it.
uniform float night = 0.0;
uniform float clouds = 1.0;
uniform float energy = 1.0;                  // of all but sun, moon and stars
uniform vec3 sun_at = vec3(0.0);             // where the sun itself is, also below the horizon; 0: where the light comes from

float grey(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    float a = chance(vec3(i, 3.0)), b = chance(vec3(i + vec2(1, 0), 3.0)), c = chance(vec3(i + vec2(0, 1), 3.0)), d = chance(vec3(i + vec2(1, 1), 3.0));
    return mix(mix(a, b, f.x), mix(c, d, f.x), f.y) * 2.0 - 1.0;
}
float cloudy(vec2 p) {
    float sum = 0.0, size = 0.5;
    for (int k = 0; k < 6; ++k, size *= 0.5, p = mat2(1.6, 1.2, -1.2, 1.6) * p) sum += grey(p) * size;
    return sum;
}

vec3 day_sky(vec3 d, float up, vec2 plane, float to_sun) {
    vec3 c = mix(vec3(0.07, 0.25, 0.80), vec3(0.42, 0.72, 1.05), exp(-up * 3.2));
    c = mix(c, vec3(0.78, 1.06, 1.22), exp(-up * 5.0) * 0.65);
    float thick = cloudy(plane * 0.8), heap = smoothstep(0.08, 0.42, thick) * smoothstep(0.015, 0.10, up) * clouds;
    float lit = smoothstep(-0.1, 0.35, thick - cloudy(plane * 0.8 + sun_way.xz * 0.25));
    c = mix(c, mix(vec3(0.66, 0.72, 0.82), vec3(1.25, 1.2, 1.12), lit), heap * 0.92);
    return c + vec3(1, 0.92, 0.75) * pow(to_sun, 40.0) * 0.25;
}

vec3 evening_sky(vec3 d, float up, vec2 plane, float to_sun) {
    float side = pow(to_sun, 1.6);
    vec3 c = mix(vec3(0.055, 0.05, 0.20), vec3(0.40, 0.13, 0.33), exp(-up * 2.6));
    c = mix(c, mix(vec3(0.62, 0.22, 0.36), vec3(1.55, 0.52, 0.16), side), exp(-up * 6.5) * 0.95);
    c += vec3(1.9, 0.80, 0.20) * (exp(-up * 16.0) * pow(side, 3.0) * 0.8);
    float band = smoothstep(0.0, 0.45, cloudy(plane * vec2(0.35, 1.1))) * smoothstep(0.0, 0.07, up) * clouds;
    c = mix(c, mix(vec3(0.50, 0.10, 0.30), vec3(1.75, 0.45, 0.30), side * smoothstep(0.55, 0.05, up)), band * 0.75);
    return c + vec3(1.3, 0.55, 0.22) * pow(to_sun, 260.0) * 0.9;
}

vec3 night_sky(vec3 d, float up, vec2 plane) {
    vec3 c = mix(vec3(0.008, 0.010, 0.036), vec3(0.075, 0.022, 0.085), exp(-up * 4.0));
    c = mix(c, vec3(0.19, 0.050, 0.125), exp(-up * 13.0) * 0.8);
    float veil = smoothstep(0.0, 0.5, cloudy(plane * 0.5)) * smoothstep(0.0, 0.1, up) * clouds;
    return mix(c, vec3(0.085, 0.032, 0.10) * (0.5 + exp(-up * 3.0)), veil * 0.8);
}

vec3 stars(vec3 d) {
    vec2 g = d.xz / (1.0 + d.y) * 170.0, c = floor(g);
    float h = chance(vec3(c, 7.0)), k = fract(h * 911.0);
    return vec3(smoothstep(0.22, 0.0, length(g - c - 0.3 - 0.4 * vec2(k, fract(k * 97.0)))) * step(0.985, h) * (0.2 + k) * clamp(d.y * 4.0, 0.0, 1.0));
}

void surface(inout Surface s) {
    vec3 d = normal, sun = dot(sun_at, sun_at) > 0.0 ? sun_at : sun_way;
    float low = 1.0 - smoothstep(0.08, 0.56, sun.y);
#ifdef PANORAMA
    float up = max(0.0, d.y), to_sun = clamp(dot(d, sun) * 0.5 + 0.5, 0.0, 1.0);
    vec2 plane = d.xz / (up + 0.12) + 31.0;
    vec3 burning = evening_sky(d, up, plane, to_sun), dawn = burning * 0.6 + vec3(0.36, 0.30, 0.36) * exp(-up * 1.4);
    burning = mix(burning, dawn, smoothstep(-0.2, 0.3, sun.x));                  // mornings are paler than evenings
    vec3 c = mix(day_sky(d, up, plane, to_sun), burning, low);
    c += vec3(1.1, 0.52, 0.16) * (exp(-up * 6.0) * low * (1.0 - low) * (0.35 + 2.0 * to_sun * to_sun));       // a golden hour lies between
    s.glow = mix(c, night_sky(d, up, plane), night) * energy;
#else
    vec3 shine = mix(vec3(24.0, 22.0, 18.0), vec3(7.5, 3.6, 1.3), low) * smoothstep(0.99935, 0.9996, dot(d, sun)) * step(0.0, d.y);
    vec3 moon = vec3(1.8, 1.8, 2.0) * smoothstep(0.99975, 0.99985, dot(d, sun_way));
    s.glow = sky(d, 0.0) + shine * (1.0 - night);
#if LAMPS
    s.glow += (moon + stars(d) * 0.9) * night * night;
#endif
#endif
}

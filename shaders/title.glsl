// Brings the title picture to life: the bay ripples, neon flickers, headlamps breathe, the wet road shimmers, and light
// leaks over it all as on an old tape. Areas are parts of the picture, from its upper left corner.
uniform vec4 car, hero;                      // left, top, right, bottom; both stand still
uniform vec3 bay;                            // top, bottom, right end
uniform float road = 0.72;                   // its upper end

float within(vec4 box, vec2 at) {
    vec2 in_low = smoothstep(box.xy - 0.01, box.xy + 0.01, at), in_high = smoothstep(box.zw + 0.01, box.zw - 0.01, at);
    return in_low.x * in_low.y * in_high.x * in_high.y;
}

void surface(inout Surface s) {
    float t = time;
    float still = max(within(car, uv), within(hero, uv));
    float water = max(within(vec4(-0.1, bay.x, bay.z, bay.y), uv), smoothstep(road, road + 0.03, uv.y)) * (1.0 - still);
    vec3 c = texture(picture_map, uv + vec2(0.0009 * sin(1.3 * t + 140.0 * uv.y) * water, 0.0)).rgb;

    float loud = max(c.r, c.b), neon = smoothstep(0.1, 0.35, loud - c.g) * smoothstep(0.45, 0.8, loud) * (1.0 - still);
    float flash = step(0.985, fract(sin(floor(t * 9.0) * 12.9898) * 43758.5453));
    c *= 1.0 + 0.28 * neon * (0.86 + 0.14 * sin(6.3 * t) + 0.4 * flash - 0.6);
    float warm = smoothstep(0.25, 0.5, c.r - c.b) * smoothstep(0.6, 0.9, c.r) * smoothstep(0.5, 0.6, uv.y);
    c += vec3(0.16, 0.10, 0.03) * warm * (0.5 + 0.5 * sin(4.0 * t + 20.0 * uv.x));
    c += vec3(0.01, 0.03, 0.06) * smoothstep(0.66, 0.9, uv.y) * (1.0 - still) * (0.5 + 0.5 * sin(0.7 * t + 9.0 * uv.x + 3.0 * uv.y));

    // The tape: two soft leaks of light that drift, a faint bar that rolls down, lines, a flicker.
    vec2 at = vec2(here.x, 1.0 - here.y);
    float leak = smoothstep(0.55, 0.0, length(at - vec2(0.86 + 0.05 * sin(0.21 * t), 0.12 + 0.04 * cos(0.17 * t))));
    c += vec3(0.16, 0.03, 0.10) * leak;
    leak = smoothstep(0.55, 0.0, length(at - vec2(0.10 + 0.05 * cos(0.19 * t), 0.92 + 0.03 * sin(0.23 * t))));
    c += vec3(0.02, 0.09, 0.11) * leak;
    c += 0.02 * smoothstep(0.05, 0.0, abs(at.y - fract(t * 0.07) * 1.2 + 0.1));
    c *= 1.0 - 0.06 * step(3.0, mod(gl_FragCoord.y, 4.0));
    c *= 0.985 + 0.015 * sin(7.3 * t) * sin(2.1 * t);
    s.color = linear(clamp(c, 0.0, 1.0));
}

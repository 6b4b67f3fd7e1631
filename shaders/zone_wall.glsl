// The wall of the storm in Battle Royale: stripes that climb, brightest at its foot and wherever the player is near.
uniform vec4 tone = vec4(0.25, 0.95, 1.0, 1.0);
uniform vec2 centre = vec2(0.0);
uniform float radius = 100.0;
uniform vec2 player = vec2(0.0);

void surface(inout Surface s) {
    float a = atan(world.z - centre.y, world.x - centre.x), arc = a * radius, y = max(world.y, 0.0);
    float g = fract((arc + y) / 5.0 - 0.35 * time);
    float stripe = smoothstep(0.0, 0.02, g) * (1.0 - smoothstep(0.12, 0.18, g));
    float fine = length(fwidth(world)) / 5.0;      // stripes to a pixel: from afar they run together
    stripe = mix(stripe, 0.14, smoothstep(0.04, 0.16, fine));
    float scan = 0.45 * smoothstep(0.94, 1.0, fract(y / 14.0 - 0.45 * time));
    float foot = exp(-y / 0.22), near = smoothstep(0.6, 8.0, length(world - eye));
    float inside = radius - length(player - centre);
    float outside = inside < 0.0 ? 1.0 : 0.0;
    float close = inside < 0.0 ? 1.0 : 0.28 + 0.72 * (1.0 - smoothstep(40.0, 95.0, inside));
    float body = (0.08 + 0.55 * stripe + scan) * (0.35 + 0.65 * exp(-y / 55.0)) * (1.0 + 0.7 * outside);
    s.alpha = clamp((body * close + foot * 1.15 * smoothstep(0.05, 0.35, close)) * near, 0.0, mix(0.72, 0.90, outside));
    s.color = mix(tone.rgb, vec3(1.0, 0.25, 0.9), 0.5 + 0.5 * sin(2.0 * a + 0.8 * time)) * (1.05 + 0.55 * outside + 0.4 * stripe);
}

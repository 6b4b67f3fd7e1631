// The wall of the storm in Battle Royale: stripes that climb, brightest at its foot and wherever the player is near. It may cover
// the whole picture twice, so whatever changes evenly along it is worked out at its corners.
uniform vec4 tone = vec4(0.25, 0.95, 1.0, 1.0);
uniform float radius = 100.0;
uniform vec4 strong = vec4(1.0);             // its body, its foot, the most that it covers, how bright it is

void vertex(inout Vertex v) {
    float a = -6.2831853 * v.uv.x, y = to_world(v.at).y;
    v.uv = vec2((a * radius + y) / 5.0 - fract(0.35 * time), y / 14.0 - fract(0.45 * time));     // stripes and lines from here
    v.uv2.x = 0.5 - 0.5 * sin(2.0 * a + 0.8 * time);
}

void surface(inout Surface s) {
    float g = fract(uv.x), y = max(world.y, 0.0);
    float stripe = clamp(min(g * 50.0, (0.18 - g) * 16.7), 0.0, 1.0);
    float fine = clamp(max(fwidth(uv.x) * 8.3 - 0.33, eye.y / 40.0 - 1.0), 0.0, 1.0);       // from afar they run together, and from the air, or they would lie over the city like a net
    stripe = mix(stripe, 0.14, fine);
    float scan = clamp(fract(uv.y) * 7.5 - 7.05, 0.0, 0.45) * (1.0 - fine);
    float low = 1.0 - y / 440.0, low2 = low * low, low4 = low2 * low2;
    float foot = max(1.0 - y, 0.0), foot2 = foot * foot, near = clamp(away * 0.135 - 0.08, 0.0, 1.0);
    float body = (0.08 + 0.55 * stripe + scan) * (0.35 + 0.65 * low4 * low4);
    s.alpha = min((body * strong.x + foot2 * foot2 * strong.y) * near, strong.z);
    s.color = mix(tone.rgb, vec3(1.0, 0.25, 0.9), uv2.x) * (strong.w + 0.4 * stripe);
}

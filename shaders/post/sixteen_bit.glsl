// A console of 1990: fat pixels, 32 shades a colour, and a woven pattern between two of them.
uniform float lines = 270.0;

float woven(vec2 p) {                        // 4 x 4 ordered thresholds
    vec2 a = mod(p, 2.0), b = mod(floor(p * 0.5), 2.0);
    float inner = a.x == a.y ? a.x : 3.0 - a.y, outer = b.x == b.y ? b.x : 3.0 - b.y;
    return (inner * 4.0 + outer + 0.5) / 16.0;
}

void surface(inout Surface s) {
    vec2 across = vec2(lines * flat_screen.x / flat_screen.y, lines), cell = floor(here * across);
    vec3 c = as_on_screen(screen((cell + 0.5) / across));
    float grey = dot(c, vec3(0.3, 0.59, 0.11));
    c = clamp(mix(vec3(grey), c, 1.3) * 1.06, 0.0, 1.0);
    c = floor(c * 15.0 + woven(cell)) / 15.0;
    s.color = linear(c);
}

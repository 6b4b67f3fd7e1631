// The picture as a terminal would type it: each cell holds the sign that is as dense as the picture there is bright.
uniform float cell = 8.0;                    // pixels, a sign's width
uniform float green = 0.0;

// Signs of 5 x 7 dots, row by row in two numbers: the lower four rows, and the upper three.
uvec2 sign_of(int k) {
    if (k <= 0) return uvec2(0u, 0u);                                  // nothing
    if (k == 1) return uvec2(0x20u, 0u);                               // .
    if (k == 2) return uvec2(0x80u, 0x80u);                            // :
    if (k == 3) return uvec2(0x38000u, 0u);                            // -
    if (k == 4) return uvec2(0x21000u | 0x8000u, 0x4u | 0x20u);        // ;
    if (k == 5) return uvec2(0x71C80u, 0x4u);                          // +
    if (k == 6) return uvec2(0x22A00u | 0x70000u, 0x2A4u);             // *
    if (k == 7) return uvec2(0x57C0u | 0x4500Au, 0x15Fu);              // #
    if (k == 8) return uvec2(0x8A51Fu, 0x3E31u);                       // B
    return uvec2(0xBD70Eu, 0x3A35u);                                   // @
}

void surface(inout Surface s) {
    vec2 size = vec2(cell, floor(cell * 1.4 + 0.5)), pixel = here * flat_screen, at = floor(pixel / size);
    vec3 c = vec3(0.0);
    for (int k = 0; k < 4; ++k) c += screen((at + vec2(0.25 + 0.5 * float(k & 1), 0.25 + 0.5 * float(k >> 1))) * size / flat_screen) * 0.25;
    vec3 shown = as_on_screen(c);
    float bright = dot(shown, vec3(0.3, 0.59, 0.11));
    uvec2 dots = sign_of(int(clamp(pow(bright, 0.75) * 1.1, 0.0, 0.999) * 10.0));
    ivec2 dot_at = ivec2((pixel / size - at) * vec2(6.0, 8.0));
    bool on = false;
    if (dot_at.x < 5 && dot_at.y < 7) {
        int bit = dot_at.y * 5 + dot_at.x;
        on = ((bit < 20 ? dots.x >> uint(bit) : dots.y >> uint(bit - 20)) & 1u) == 1u;
    }
    vec3 ink = mix(shown / max(max(shown.r, max(shown.g, shown.b)), 0.15), vec3(0.35, 1.0, 0.45), green) * (0.7 + 0.3 * bright);
    vec3 paper = mix(shown * 0.32, vec3(0.0, 0.07, 0.02) + vec3(0.02, 0.12, 0.04) * bright, green);
    s.color = linear(on ? ink : paper);
}

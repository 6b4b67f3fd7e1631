// The picture as a terminal would type it: each cell holds the sign that is as dense as the picture there is bright.
uniform float cell = 8.0;                    // pixels, a sign's width
uniform float green = 0.0;

// Signs of 5 x 7 dots, row by row from below in two numbers: four rows, and three more.
uvec2 sign_of(int k) {
    if (k <= 0) return uvec2(0u, 0u);
    if (k == 1) return uvec2(0x84u, 0x0u);         // .
    if (k == 2) return uvec2(0x70000u, 0x0u);      // -
    if (k == 3) return uvec2(0x3180u, 0x18Cu);     // :
    if (k == 4) return uvec2(0xF9080u, 0x84u);     // +
    if (k == 5) return uvec2(0x75400u, 0x2AEu);    // *
    if (k == 6) return uvec2(0x26B20u, 0x26Bu);    // %
    if (k == 7) return uvec2(0xAC5C0u, 0x1D1u);    // 0
    if (k == 8) return uvec2(0x57D4Au, 0x295Fu);   // #
    return uvec2(0xEB47Eu, 0x3B7Du);               // @
}

bool dot_of(uvec2 dots, ivec2 at) {
    int bit = at.y * 5 + at.x;
    return at.x >= 0 && at.x < 5 && at.y >= 0 && at.y < 7 && ((bit < 20 ? dots.x >> uint(bit) : dots.y >> uint(bit - 20)) & 1u) == 1u;
}

// The part of a pixel that the sign covers, so that strokes are equally strong in cells of every size.
float covered(uvec2 dots, vec2 from, vec2 to) {
    vec2 edge = min(floor(from) + 1.0, to), near = (edge - from) / (to - from), far = 1.0 - near;
    ivec2 a = ivec2(floor(from)), b = ivec2(floor(to));
    return near.x * near.y * float(dot_of(dots, a)) + far.x * near.y * float(dot_of(dots, ivec2(b.x, a.y))) +
           near.x * far.y * float(dot_of(dots, ivec2(a.x, b.y))) + far.x * far.y * float(dot_of(dots, b));
}

void surface(inout Surface s) {
    vec2 size = vec2(cell, floor(cell * 1.4 + 0.5)), pixel = floor(here * flat_screen), at = floor(pixel / size);
    vec3 c = vec3(0.0);
    for (int k = 0; k < 4; ++k) c += screen((at + vec2(0.25 + 0.5 * float(k & 1), 0.25 + 0.5 * float(k >> 1))) * size / flat_screen) * 0.25;
    vec3 shown = as_on_screen(c);
    float bright = dot(shown, vec3(0.3, 0.59, 0.11));
    uvec2 dots = sign_of(int(clamp(pow(bright, 0.7) * 1.15, 0.0, 0.999) * 10.0));
    vec2 dots_a_pixel = vec2(6.0, 8.0) / size, from = (pixel - at * size) * dots_a_pixel - 0.5;
    float on = covered(dots, from, from + dots_a_pixel);
    vec3 ink = mix(shown / max(max(shown.r, max(shown.g, shown.b)), 0.2), vec3(0.4, 1.0, 0.5), green) * (0.6 + 0.4 * bright);
    vec3 paper = mix(shown * 0.48, vec3(0.0, 0.05, 0.015) + vec3(0.03, 0.28, 0.09) * bright, green);
    s.color = linear(mix(paper, ink, on));
}

// Neon, painted signs, billboards, graffiti: pictures that may glow when the lamps are lit. `custom`: x layer, z light of its own.
uniform sampler2DArray signs = "assets/tex/signs/";

// Boards hang a hand's breadth before their walls. From afar that is too little to tell which is in front, so they are drawn a little
// nearer, straight towards the eye: in the picture they stay where they are.
void vertex(inout Vertex v) {
#ifndef SHADOW_PASS
    vec3 nearer = (eye - to_world(v.at)) * 0.001;
    v.at += i_x.xyz * nearer.x + i_y.xyz * nearer.y + i_z.xyz * nearer.z;
#endif
}

void surface(inout Surface s) {
#ifdef BLURS_ASIDE
    // Seen from aside a poster is narrow, not small: half-way between the two sizes its letters can still be read.
    vec2 x = dFdx(uv), y = dFdy(uv);
    float narrow = min(dot(x, x), dot(y, y)) / max(max(dot(x, x), dot(y, y)), 1e-12), sharper = max(sqrt(sqrt(narrow)), 0.3);
    vec4 c = textureGrad(signs, vec3(uv, custom.x), x * sharper, y * sharper);
#else
    vec4 c = texture(signs, vec3(uv, custom.x));
#endif
    s.color = linear(c.rgb);
    s.alpha = c.a;
    s.open = color.a;
    s.glow = s.color * (custom.z / 255.0 * (lamps * 4.2 + 0.10));
}

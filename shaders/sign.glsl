// Neon, painted signs, billboards, graffiti: pictures that may glow when the lamps are lit. `custom`: x layer, z light of its own.
uniform sampler2DArray signs = "assets/tex/signs/";

void surface(inout Surface s) {
    vec4 c = texture(signs, vec3(uv, custom.x));
    s.color = linear(c.rgb);
    s.alpha = c.a;
    s.open = color.a;
    s.glow = s.color * (custom.z / 255.0 * (lamps * 4.2 + 0.10));
}

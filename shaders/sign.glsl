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
    vec4 c = texture(signs, vec3(uv, custom.x));
    s.color = linear(c.rgb);
    s.alpha = c.a;
    s.open = color.a;
    s.glow = s.color * (custom.z / 255.0 * (lamps * 4.2 + 0.10));
}

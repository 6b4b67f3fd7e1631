// Streets, pavements, lawns, sand and the sea, wet after rain. `custom.x` is the layer:
// 0 asphalt, 1 pavement, 2 grass, 3 sand, 4 water, 5 old asphalt, 6 promenade.
uniform sampler2DArray grounds = "assets/tex/grounds/";
uniform sampler2DArray ground_details = "assets/tex/ground_details/";        // normal x y, rough, puddles
uniform float wet = 0.0;

void surface(inout Surface s) {
    float layer = custom.x;
    vec4 c = texture(grounds, vec3(uv, layer)), d = texture(ground_details, vec3(uv, layer));
    vec3 look = normalize(world - eye), face = normal;
    vec2 slope = d.xy * 2.0 - 1.0;
    vec3 n = normalize(face + vec3(slope.x, 0.0, -slope.y));
    s.color = linear(c.rgb) * color.rgb;
    s.open = color.a;
#ifdef FAST
    float wide = 0.0;
#else
    float wide = texture(ground_details, vec3(uv * 0.137, 0.0)).w - 0.45;    // large patches, so that the tile cannot be seen from the air
    s.color *= 1.0 + (layer > 1.5 ? 0.10 : 0.22) * wide;
#endif
    bool sea = abs(layer - 4.0) < 0.5, road = layer < 0.5 || abs(layer - 5.0) < 0.5, paved = layer < 1.5 || layer > 5.5;
    float puddle = clamp(d.w + wide * 0.5, 0.0, 1.0);
    float damp = sea ? min(1.0, wet * 2.0) : wet * (road ? 0.5 + 0.5 * puddle : paved ? 0.25 + 0.45 * puddle : 0.0);
    s.color *= 1.0 - 0.5 * damp;
    if (!sea) n = normalize(mix(n, face, damp * puddle * 0.92));
    s.normal = n;

    float rough_part = 1.0 - mix(d.z, 0.05, damp), edge = 1.0 - max(dot(-look, n), 0.0), edge2 = edge * edge, grazing = edge2 * edge2 * edge;
    float mirror = (0.03 + 0.97 * grazing) * rough_part * rough_part;
    vec3 r = reflect(look, n);
    r.y = abs(r.y);
#ifdef WET
    s.glow = mirrored_street(n, puddle * puddle * damp) * min(1.0, mirror * 1.7 + 0.10 * damp);
    if (sea) s.glow += sky(r, 1.5) * (0.02 + 0.9 * grazing) * (1.0 - damp);
#else
    s.glow = sky(r, sea ? 1.5 : 5.0) * (sea ? 0.02 + 0.9 * grazing : mirror * 0.6);
#endif
    if (sea) s.color *= 0.8 * (1.0 - grazing);
}

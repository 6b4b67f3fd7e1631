// Palm fronds, hedges, flowers, grass: cut out of pictures; the sun shines through them. `custom.x` is the layer.
uniform sampler2DArray leaves = "assets/tex/leaves/";

void surface(inout Surface s) {
    vec4 c = texture(leaves, vec3(uv, custom.x));
    // Small steps of a picture thin out; raise them again with distance, or far palms go bald.
    vec2 size = vec2(textureSize(leaves, 0).xy), dx = dFdx(uv) * size, dy = dFdy(uv) * size;
    s.alpha = c.a * (1.0 + 0.08 * max(0.0, log2(max(dot(dx, dx), dot(dy, dy)))));
    s.color = linear(c.rgb) * color.rgb;
    s.open = color.a;
    s.through = vec3(1.0, 1.0, 0.35);
}

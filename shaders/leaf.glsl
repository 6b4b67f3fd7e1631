// Palm fronds, hedges, flowers, grass: cut out of pictures; the sun shines through them. `custom.x` is the layer.
uniform sampler2DArray leaves = "assets/tex/leaves/";

void surface(inout Surface s) {
    vec4 c = texture(leaves, vec3(uv, custom.x));
    s.alpha = c.a;
    s.color = linear(c.rgb) * color.rgb;
    s.open = color.a;
#if !defined(LEAN) && !defined(SHADOW_PASS)
    // A twig seen edge on would be a smear.
    vec3 card = cross(dFdx(world), dFdy(world));
    if (custom.y > 0.5) s.alpha *= smoothstep(0.05, 0.28, abs(dot(normalize(card), normalize(world - eye))));
#endif
    if (custom.y > 0.5 && !gl_FrontFacing) s.normal = -s.normal;        // a crown shades as one ball, whichever way its twigs lie
    s.through = vec3(1.0, 1.0, 0.35);
}

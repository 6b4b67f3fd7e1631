// Hair: strands that lie along the picture's columns. Red is how light a strand is, green how far it reaches where the hair
// ends, blue how it leans to the side. The vertices' alpha is 0 at the very ends.
uniform sampler2D strands = "assets/tex/hair.png";

void surface(inout Surface s) {
    vec3 c = texture(strands, uv).rgb;
    s.color *= 0.12 + 2.1 * c.r * c.r;
    s.alpha = color.a >= 0.99 ? 1.0 : 0.5 + (color.a - (1.0 - c.g)) * 2.0;

#ifdef LIT
    // Strands lean to both sides of the way in which the picture runs.
    vec3 dx = dFdx(world), dy = dFdy(world), across = cross(dy, normal) * dFdx(uv).x + cross(normal, dx) * dFdy(uv).x;
    s.normal = normalize(normal + across * (inversesqrt(max(dot(across, across), 1e-12)) * (0.5 - c.b) * 1.6));

    // A strand shines where it lies square to what is between light and eye: in rings round the head, broken by the locks.
    // Hair runs down the head, and on top of it lies flat; that is smoother than what triangles could tell.
    vec3 look = normalize(world - eye), along = normal * (normal.y + (c.r - 0.5) * 0.5) - vec3(0.0, 1.0, 0.0);
    float up = dot(along, normalize(vec3(0.0, 1.0, 0.0) - look)), ring = max(1.0 - up * up, 0.0);
    ring *= ring, ring *= ring, ring *= ring;
    vec3 gleam = light_around(vec3(0.0, 1.0, 0.0)) * (0.03 + 0.12 * ring);
#if LAMPS
    gleam += lamplight(world, normal) * (0.02 + 0.11 * ring);
#endif
#if SUN
    float sunward = dot(along, normalize(sun_way - look)), shine = max(1.0 - sunward * sunward, 0.0);
    shine *= shine, shine *= shine, shine *= shine, shine *= shine, shine *= shine;
    gleam += sun_light * sunny(world, normal) * (shine * 0.22 * max(dot(normal, sun_way), 0.0));
#endif
    gleam *= color.g * min(0.4 + 2.5 * m_color.r, 1.0);         // dark hair shines less, and what lies on the shoulders, too
    s.glow += gleam * (0.1 + 1.4 * c.r * c.r) * mix(vec3(1.0), s.color / max(max(s.color.r, s.color.g), 0.01), 0.7);
#endif
}

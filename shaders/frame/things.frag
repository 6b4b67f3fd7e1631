// What a thing's surface looks like in its light.
#ifdef PANORAMA
in vec2 at;
#elif defined(SKY)
in vec3 v_way;
#else
in vec3 v_world;
#endif
#ifdef LIT
in vec3 v_normal;
#endif
#ifdef HAS_UV
in vec2 v_uv;
#endif
#ifdef HAS_UV2
in vec2 v_uv2;
#endif
#ifdef VERTEX_COLORS
in vec4 v_color;
#elif defined(HAS_COLOR)
flat in vec4 v_color;
#endif
#ifdef HAS_CUSTOM
flat in vec4 v_custom;
#endif
#ifdef HAS_TANGENT
in vec4 v_tangent;
#endif
#ifdef OWN_SPACE
in vec3 v_own, v_own_normal;
#endif
#ifdef FADES
flat in float v_fade;
#endif
#ifdef AT_CORNERS
in vec3 v_near_shadow, v_far_shadow, v_around;
#if FOG
in vec4 v_haze;
#endif
#endif
out vec4 o;

vec3 world, normal;                          // the place, and the way the face looks
vec2 uv, uv2, here;                          // here: of this pixel in the picture, 0 to 1
vec4 color, custom;                          // of the vertices and the copy
float away;
#define distance away

uniform vec4 m[9];                           // the material's numbers
#define m_color m[0]
#define m_glow m[1].rgb
#define m_see_through m[1].w
#define m_rough m[2].x
#define m_metal m[2].y
#define m_shine m[2].z
#define m_bumps m[2].w
#define m_coat m[3].x
#define m_coat_rough m[3].y
#define m_rim m[3].z
#define m_rim_tint m[3].w
#define m_skin m[4].x
#define m_cut_at m[4].y
#define m_soft_cut m[4].z
#define m_clings m[4].w
#define m_uv_scale m[5].xyz
#define m_uv_shift m[6].xyz
#define m_detail_scale m[7].xyz

struct Surface {
    vec3 color;                              // the part of the light that it throws back
    float alpha;
    vec3 normal;
    float rough, metal, shine;
    vec3 glow;
    float open;                              // to the light around: 0 in a dark corner
    vec3 through;                            // sunlight that comes through from behind, in this colour
};

#ifdef READS_SCREEN
uniform sampler2D screen_copy, depth_copy;
vec3 screen(vec2 at) { return textureLod(screen_copy, at, 0.0).rgb; }
float metres(float d) { return depths.x / (depths.y - d * depths.z); }
float depth(vec2 at) { return metres(textureLod(depth_copy, at, 0.0).r); }      // m from the camera's plane
#endif

#if defined(LIT) || defined(SKY)
LIGHT_TEXT
#endif

// ---- pictures on the surface

vec3 three_ways;                             // how much of each projection
void face_three_ways(vec3 n) { three_ways = n * n; three_ways *= three_ways; three_ways /= three_ways.x + three_ways.y + three_ways.z; }
vec4 from_three(sampler2D map, vec3 at) {
    return texture(map, at.zy * vec2(1, -1)) * three_ways.x + texture(map, at.xz) * three_ways.y + texture(map, at.xy * vec2(1, -1)) * three_ways.z;
}
#if PICTURES_FROM == 0
#define READ(map) texture(map, uv * m_uv_scale.xy + m_uv_shift.xy)
#elif PICTURES_FROM == 1
#define READ(map) texture(map, uv2 * m_uv_scale.xy + m_uv_shift.xy)
#elif PICTURES_FROM == 2
#define READ(map) from_three(map, v_own * m_uv_scale + m_uv_shift)
#else
#define READ(map) from_three(map, world * m_uv_scale + m_uv_shift)
#endif
#if DETAIL_FROM == 0
#define READ_DETAIL(map) texture(map, uv * m_detail_scale.xy)
#elif DETAIL_FROM == 1
#define READ_DETAIL(map) texture(map, uv2 * m_detail_scale.xy)
#elif DETAIL_FROM == 2
#define READ_DETAIL(map) from_three(map, v_own * m_detail_scale)
#else
#define READ_DETAIL(map) from_three(map, world * m_detail_scale)
#endif

#ifdef PICTURE
uniform sampler2D picture_map;
#endif
#ifdef NORMALS
uniform sampler2D normals_map;
#endif
#ifdef ROUGH_MAP
uniform sampler2D rough_map;
#endif
#ifdef METAL_MAP
uniform sampler2D metal_map;
#endif
#ifdef GLOW_MAP
uniform sampler2D glow_map;
#endif
#ifdef DETAIL
uniform sampler2D detail_map;
#endif

#ifdef NORMALS
vec3 bumpy(vec3 face) {
    vec2 lean = READ(normals_map).xy * 2.0 - 1.0;
    vec3 bump = vec3(lean * m_bumps, sqrt(max(1.0 - dot(lean, lean), 0.0)));
#if PICTURES_FROM > 1
    // The three pictures lie along the axes: what leans in them leans in the world.
    return normalize(face + vec3(bump.x * (1.0 - abs(face.x)), bump.y * (1.0 - abs(face.y)), -bump.y * face.y * face.y));
#elif defined(HAS_TANGENT)
    vec3 right = v_tangent.xyz, up = cross(face, right) * v_tangent.w;
    return normalize(face * bump.z + right * bump.x + up * bump.y);
#else
    vec3 dx = dFdx(world), dy = dFdy(world);
#if PICTURES_FROM == 1
    vec2 ux = dFdx(uv2), uy = dFdy(uv2);
#else
    vec2 ux = dFdx(uv), uy = dFdy(uv);
#endif
    vec3 a = cross(dy, face), b = cross(face, dx);
    vec3 right = a * ux.x + b * uy.x, up = -(a * ux.y + b * uy.y);
    float size = inversesqrt(max(max(dot(right, right), dot(up, up)), 1e-12));
    return normalize(face * bump.z + (right * bump.x + up * bump.y) * size);
#endif
}
#endif

SURFACE_TEXT

void main() {
    learn_frame();
#ifdef PANORAMA
    float round_about = (at.x - 0.5) * 6.2831853, up = (1.0 - at.y) * (1.0 - at.y), flat_part = sqrt(max(0.0, 1.0 - up * up));
    normal = vec3(sin(round_about) * flat_part, up, cos(round_about) * flat_part);
    world = eye + normal * 1000.0;
#elif defined(SKY)
    normal = normalize(v_way);
    world = eye + normal * 1000.0;
#else
    world = v_world;
    normal = vec3(0.0, 1.0, 0.0);
#endif
#ifdef LIT
    normal = normalize(v_normal);
#ifdef BOTH_SIDES
    if (!gl_FrontFacing) normal = -normal;
#endif
#if PICTURES_FROM == 2 || DETAIL_FROM == 2
    face_three_ways(normalize(v_own_normal));
#elif PICTURES_FROM == 3 || DETAIL_FROM == 3
    face_three_ways(normal);
#endif
#endif
#ifdef HAS_UV
    uv = v_uv;
#endif
#ifdef HAS_UV2
    uv2 = v_uv2;
#endif
    color = vec4(1.0);
#ifdef HAS_COLOR
    color = v_color;
#endif
#ifdef HAS_CUSTOM
    custom = v_custom;
#endif
#if defined(LIT) || FOG || defined(CHANGES_SURFACE)
    vec3 look = world - eye;
    away = length(look);
    look /= max(away, 0.001);
#endif
#if defined(READS_SCREEN) || defined(CHANGES_SURFACE)
    here = gl_FragCoord.xy * picture.zw;
#endif

    Surface s = Surface(m_color.rgb * color.rgb, m_color.a * color.a, normal, m_rough, m_metal, m_shine, m_glow, 1.0, vec3(0.0));
#ifdef PICTURE
    vec4 p = READ(picture_map);
    s.color *= linear(p.rgb);
    s.alpha *= p.a;
#endif
#ifdef DETAIL
    vec4 d = READ_DETAIL(detail_map);
    s.color = mix(s.color, linear(d.rgb), d.a);
#endif
#ifdef ROUGH_MAP
    s.rough *= READ(rough_map).g;
#endif
#ifdef METAL_MAP
    s.metal *= READ(metal_map).b;
#endif
#ifdef GLOW_MAP
    s.glow *= linear(READ(glow_map).rgb);
#endif
#ifdef NORMALS
    s.normal = bumpy(normal);
#endif
#ifdef CHANGES_SURFACE
    surface(s);
#endif

#ifdef CUT
    // Smaller steps of a picture thin leaves out: what is cut away shrinks with them, or far palms go bald.
    float keep = s.alpha;
#if defined(PICTURE) && PICTURES_FROM == 0
    vec2 texels = vec2(textureSize(picture_map, 0)), across = dFdx(uv * m_uv_scale.xy) * texels, down = dFdy(uv * m_uv_scale.xy) * texels;
    keep *= 1.0 + 0.16 * max(0.0, 0.5 * log2(max(dot(across, across), dot(down, down))));
#endif
    s.alpha = 1.0;
#ifdef SOFT_CUT
    if (keep < m_cut_at - m_soft_cut * grain(gl_FragCoord.xy)) discard;
#elif defined(COVERS)
    s.alpha = min((keep - m_cut_at) / max(fwidth(keep), 0.001) + 0.5, 1.0);      // the part of the pixel within the edge
    if (s.alpha <= 0.0) discard;
#else
    if (keep < m_cut_at) discard;
#endif
#endif
#ifdef ONLY_OPAQUE
    if (s.alpha < 0.99) discard;
#endif
#ifdef CLINGS
    float behind = depth(here) - metres(gl_FragCoord.z);
    s.alpha *= 1.0 - smoothstep(m_clings * 0.5, m_clings, abs(behind));
#endif

#ifdef LIT
    vec3 face = normal, n = s.normal;
#if defined(AT_CORNERS) && !defined(BOTH_SIDES) && !defined(NORMALS) && (!defined(CHANGES_SURFACE) || defined(EVEN))
    vec3 soft = v_around * s.open;
#else
    vec3 soft = light_around(n) * s.open;
#endif
    vec3 lamp = vec3(0.0), bright = vec3(0.0);
#if LAMPS
    soft += vec3(0.085, 0.055, 0.105) * (lamps * (1.25 - s.open));             // by night the sky over the city glows into every yard
#endif
#if LAMPS
    lamp = lamplight(world, face);
#ifdef COAT
    lamp *= 0.62 + 0.38 * n.y;                   // street lamps hang above a car: by that its form is seen at night
#endif
    soft += lamp;
#endif
#if SUN
    float towards = dot(n, sun_way);
#ifdef WRAPS_LIGHT
    towards = (towards + 0.35) / 1.35;
#endif
    vec3 sun = sun_light * sunny(world, face);
    soft += sun * max(towards, 0.0);
#ifdef LETS_LIGHT_THROUGH
#ifdef LEAN
    soft += s.through * sun * (max(-towards, 0.0) * 0.55 + max(dot(look, sun_way), 0.0) * 0.15);
#else
    soft += s.through * sun_light * sunny(world, sun_way) * (max(-towards, 0.0) * 0.55 + max(dot(look, sun_way), 0.0) * 0.15);
#endif
#endif
#ifdef SKIN_DEEP
    soft += sun * vec3(0.9, 0.25, 0.12) * m_skin * smoothstep(-0.5, 0.3, towards) * (1.0 - max(towards, 0.0)) * 0.5;
#endif
#ifdef SHINY
    float a = 2.0 / max(s.rough * s.rough * s.rough * s.rough, 0.0005);
    bright += sun * (sun_shine * min(a, 60.0) * 0.05 * pow(max(dot(reflect(look, n), sun_way), 0.0), min(a, 900.0)));
#endif
#endif
#ifdef BOUNCE
    // Sunlight off the ground: it warms what looks down on a sunny place.
    soft += sun_light * vec3(0.33, 0.30, 0.26) * ((0.5 - 0.5 * n.y) * max(sun_way.y, 0.0) * 0.6 * sunny(world + face * 1.2 - vec3(0.0, 0.7, 0.0), vec3(0.0)));
#endif
#if FILL
    soft += fill_light * max(dot(n, fill_way), 0.0);
#endif
#ifdef MOVING
    vec3 passing = vec3(0.0);
    add_moving_lights(world, n, look, s.rough, passing, bright);
    float most = max(passing.r, max(passing.g, passing.b)), tamed = 0.45;
#ifdef FAST
    if (n.y > 0.9) tamed = 0.1;                  // but the road has to be seen
#endif
    soft += passing * inversesqrt(1.0 + tamed * most * most);                  // who stands before headlights keeps his colours
#endif

    vec3 seen = s.color * soft;
#ifdef SHINY
    // Dull things mirror a little when seen flat, metals all of it in their own colour.
    float facing = max(dot(-look, n), 0.0), edge = pow(1.0 - facing, 5.0), smooth_part = (1.0 - s.rough) * (1.0 - s.rough);
    vec3 part = mix(vec3(0.08 * s.shine), s.color, s.metal);
    part += (vec3(1.0) - part) * edge * smooth_part;
    vec3 mirror_image = reflected(reflect(look, n), s.rough, lamp) * mix(smooth_part, 1.0, s.metal) * s.open;
    seen = seen * (1.0 - s.metal) + part * (mirror_image + bright);
#ifdef COAT
    float varnish = m_coat * (0.06 + 0.94 * pow(1.0 - max(dot(-look, face), 0.0), 5.0));
    vec3 gleam = reflected(reflect(look, face), m_coat_rough, lamp);
#if SUN
    seen *= 0.74;                                // what the varnish throws back never gets to the paint: full colours, not pale ones
    gleam += sun * (sun_shine * 60.0 * pow(max(dot(reflect(look, face), sun_way), 0.0), 800.0));
#endif
#if LAMPS
    gleam += lamp * (14.0 * pow(max(reflect(look, face).y, 0.0), 20.0));
#endif
    seen = mix(seen, gleam, varnish);
#endif
#endif
#ifdef RIM
    float round_edge = pow(1.0 - max(dot(-look, n), 0.0), 4.0) * m_rim;
    seen += soft * round_edge * mix(vec3(1.0), s.color, m_rim_tint);
#endif
    seen += s.glow;
#elif defined(SKY)
    vec3 seen = s.glow;
#else
    vec3 seen = s.color + s.glow;
#endif
#if FOG && defined(LIT)
#if defined(AT_CORNERS) && (!defined(CHANGES_SURFACE) || defined(EVEN))
    seen = seen * v_haze.a + v_haze.rgb;
#else
    float clear = clear_air(away);
    if (clear < 1.0) seen = mix(horizon_towards(normalize(look.xz)), seen, clear);
#endif
#elif FOG
    seen = hazy(seen, away);
#endif
#ifdef FADES
    o = vec4(seen, m_see_through > 0.0 ? s.alpha : v_fade);
#else
    o = vec4(seen, s.alpha);
#endif
}

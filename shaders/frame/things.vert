// Places a thing's points in the world and in the picture.
layout(location = 0) in vec3 a_at;
layout(location = 1) in vec3 a_normal;
layout(location = 2) in vec2 a_uv;
layout(location = 3) in vec4 a_color;
layout(location = 4) in vec4 a_custom;
layout(location = 5) in vec2 a_uv2;
layout(location = 6) in vec4 a_tangent;
layout(location = 7) in vec4 a_bones;
layout(location = 8) in vec4 a_weights;
layout(location = 9) in vec4 i_x;            // rows of the copy's place in the world
layout(location = 10) in vec4 i_y;
layout(location = 11) in vec4 i_z;
layout(location = 12) in vec4 i_tint;
#ifdef SKIN
layout(location = 13) in float i_first_bone; // in the picture of all bones
#endif

out vec3 v_world;
#ifdef LIT
out vec3 v_normal;
#endif
#ifdef HAS_UV
out vec2 v_uv;
#endif
#ifdef HAS_UV2
out vec2 v_uv2;
#endif
#ifdef VERTEX_COLORS
out vec4 v_color;
#elif defined(HAS_COLOR)
flat out vec4 v_color;
#endif
#ifdef HAS_CUSTOM
flat out vec4 v_custom;
#endif
#ifdef HAS_TANGENT
out vec4 v_tangent;
#endif
#ifdef OWN_SPACE
out vec3 v_own;
out vec3 v_own_normal;
#endif

#ifdef FADES
flat out float v_fade;
#endif
#ifdef AT_CORNERS
out vec3 v_near_shadow, v_far_shadow, v_around;
#if FOG
out vec4 v_haze;                             // the part of the sky before it; how much is left of the thing
#endif
#endif

struct Vertex { vec3 at, normal; vec2 uv, uv2; vec4 color, custom; };

vec3 to_world(vec3 p) { vec4 q = vec4(p, 1.0); return vec3(dot(i_x, q), dot(i_y, q), dot(i_z, q)); }
vec3 turned(vec3 p) { return vec3(dot(i_x.xyz, p), dot(i_y.xyz, p), dot(i_z.xyz, p)); }

#ifdef SKIN
uniform highp sampler2D bones;               // three texels a bone, the rows of its place
vec4 bone_row(int bone, int row) {
    int at = (int(i_first_bone) + bone) * 3 + row;
    return texelFetch(bones, ivec2(at & 1023, at >> 10), 0);
}
#endif

VERTEX_TEXT

void main() {
    learn_frame();
    Vertex v = Vertex(a_at, a_normal, a_uv, a_uv2, a_color, a_custom);
#ifdef SKIN
    ivec4 b = ivec4(a_bones);
    vec4 x = vec4(0), y = vec4(0), z = vec4(0);
    for (int k = 0; k < 4; ++k) {
        x += bone_row(b[k], 0) * a_weights[k];
        y += bone_row(b[k], 1) * a_weights[k];
        z += bone_row(b[k], 2) * a_weights[k];
    }
    vec4 p = vec4(v.at, 1.0);
    v.at = vec3(dot(x, p), dot(y, p), dot(z, p));
    v.normal = vec3(dot(x.xyz, v.normal), dot(y.xyz, v.normal), dot(z.xyz, v.normal));
#endif
#ifdef CHANGES_VERTEX
    vertex(v);
#endif
    v_world = to_world(v.at);
#ifdef LIT
    v_normal = turned(v.normal);
#endif
#ifdef AT_CORNERS
    vec3 n = normalize(v_normal);
    vec4 lit = vec4(v_world + n * (dot(n, sun_way) < 0.0 ? -0.06 : 0.06), 1.0);
    v_near_shadow = (to_near_shadow * lit).xyz, v_far_shadow = (to_far_shadow * lit).xyz;
    v_around = light_around(n);
#if FOG
    vec3 look = v_world - eye;
    float clear = clear_air(length(look));
    v_haze = vec4(clear < 1.0 ? horizon_towards(normalize(look.xz)) * (1.0 - clear) : vec3(0.0), clear);
#endif
#endif
#ifdef HAS_UV
    v_uv = v.uv;
#endif
#ifdef HAS_UV2
    v_uv2 = v.uv2;
#endif
#ifdef HAS_COLOR
    v_color = i_tint;
#ifdef VERTEX_COLORS
    v_color *= vec4(linear(v.color.rgb), v.color.a);
#endif
#endif
#ifdef FADES
    v_fade = i_tint.a;
#endif
#ifdef HAS_CUSTOM
    v_custom = v.custom;
#endif
#ifdef HAS_TANGENT
    v_tangent = vec4(turned(a_tangent.xyz), a_tangent.w);
#endif
#ifdef OWN_SPACE
    v_own = v.at;
    v_own_normal = v.normal;
#endif
    gl_Position = to_picture * vec4(v_world, 1.0);
#ifdef SHADOW_PASS
    gl_Position.z = max(gl_Position.z, -1.0);        // towers behind the sun's picture are pressed onto its pane
#endif
}

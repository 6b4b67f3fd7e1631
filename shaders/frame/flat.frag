// The same words as on surfaces in the world, so that one text serves both.
in vec2 v_uv, v_texel;
in vec4 v_color;
out vec4 o;
uniform sampler2D picture_map, letters_map;  // what the control draws: its picture, or white; the letters of its text
uniform bool flat_letters;
uniform sampler2D screen_copy, depth_copy;   // all that lies below the control
uniform vec2 flat_screen;
uniform vec4 m[9];

vec3 world, normal;
vec2 uv, uv2, here;                          // uv: of the picture or the control, y down; here: of the screen, y up
vec4 color, custom;
float away;
#define distance away

struct Surface {
    vec3 color;
    float alpha;
    vec3 normal;
    float rough, metal, shine;
    vec3 glow;
    float open;
};

vec3 screen(vec2 at) { return linear(textureLod(screen_copy, at, 0.0).rgb); }
float depth(vec2 at) { return depths.x / (depths.y - textureLod(depth_copy, at, 0.0).r * depths.z); }      // m from the camera's plane

SURFACE_TEXT

void main() {
    learn_frame();
    uv = uv2 = v_uv;
    here = gl_FragCoord.xy / flat_screen;
    vec4 drawn = flat_letters ? vec4(1.0, 1.0, 1.0, texelFetch(letters_map, ivec2(v_texel), 0).r) : texture(picture_map, uv);
    color = vec4(linear(v_color.rgb), v_color.a);
    Surface s = Surface(m[0].rgb * color.rgb * linear(drawn.rgb), m[0].a * color.a * drawn.a, vec3(0.0, 0.0, 1.0), 1.0, 0.0, 0.5, vec3(0.0), 1.0);
#ifdef CHANGES_SURFACE
    surface(s);
#endif
    o = vec4(as_on_screen(s.color + s.glow), s.alpha);
}

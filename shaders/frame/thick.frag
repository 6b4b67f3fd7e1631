// Haze that lies on the ground. Lamps glow in it, and the sun draws beams past whatever stands in its way.
in vec2 at;
out vec4 o;                      // light that it adds, and the part of the scene that comes through
uniform highp sampler2D depth_copy;
uniform mat4 from_picture;
uniform float thick;             // swallowed, over a metre
const float STEPS = 16.0;
void main() {
    learn_frame();
    vec4 end = from_picture * vec4(vec3(at, textureLod(depth_copy, at, 0.0).r) * 2.0 - 1.0, 1.0);
    vec3 way = end.xyz / end.w - eye;
    float far = length(way), step_size = min(far, 150.0) / STEPS, through = 1.0;
    way /= far;
    vec3 added = vec3(0.0), always = light_around(vec3(0, 1, 0)) * 0.25;
    float ahead = max(dot(way, sun_way), 0.0), beam = 0.10 + 0.9 * pow(ahead, 6.0), shift = grain(gl_FragCoord.xy);
    for (float k = 0.0; k < STEPS; k += 1.0) {
        vec3 p = eye + way * ((k + shift) * step_size);
        float swallowed = 1.0 - exp(-thick * exp(-max(p.y, 0.0) * 0.09) * step_size);
        vec3 light = always + lamplight(p, vec3(0.0)) * 0.8 + sun_light * (beam * sunny(p, vec3(0.0)));
        added += light * (through * swallowed);
        through *= 1.0 - swallowed;
    }
    o = vec4(added, through);
}

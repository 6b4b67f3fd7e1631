// This picture on top of those before it. What was hidden then, or has moved by itself, keeps to the colours around it now.
in vec2 at;
out vec4 o;
uniform sampler2D from, before;
uniform highp sampler2D depth;
uniform vec2 pixel;
uniform mat4 back;                     // from this picture to the one before
uniform float fresh;
void main() {
    vec3 now = textureLod(from, at, 0.0).rgb, least = now, most = now;
    vec3 nearest = vec3(at, 1.0);      // edges move with what stands in front
    for (float y = -1.0; y < 1.5; y += 1.0)
        for (float x = -1.0; x < 1.5; x += 1.0) {
            vec2 p = at + vec2(x, y) * pixel;
            vec3 c = textureLod(from, p, 0.0).rgb;
            least = min(least, c);
            most = max(most, c);
            float d = textureLod(depth, p, 0.0).r;
            if (d < nearest.z) nearest = vec3(p, d);
        }
    vec4 then = back * vec4(nearest * 2.0 - 1.0, 1.0);
    vec2 was = then.xy / then.w * 0.5 + 0.5 + at - nearest.xy;
    bool seen = then.w > 0.0 && was == clamp(was, vec2(0.0), vec2(1.0));
    vec3 old = textureLod(before, was, 0.0).rgb, here = textureLod(before, at, 0.0).rgb;
    if (distance(here, now) < distance(old, now)) old = here;          // the car ahead of the eye keeps its place in the picture
    vec3 kept = clamp(old, least, most);
    float part = min(fresh + 2.0 * distance(kept, old) + 0.03 * length((was - at) / pixel), max(fresh, 0.5));
    o = vec4(mix(kept, now, seen ? part : 1.0), 1.0);
}

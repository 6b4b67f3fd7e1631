// Sixteen neighbours of `corners` taken together, but not across the edges of things.
in vec2 at;
out vec4 o;
uniform sampler2D from;
uniform highp sampler2D depth;
uniform vec2 pixel;
uniform vec3 depths;
float nearness(vec2 p) { return (depths.y - textureLod(depth, p, 0.0).r * depths.z) / depths.x; }     // 1 / m: even on flat things
void main() {
    float here = nearness(at), sum = 0.0, all = 0.0;
    vec2 slope = vec2(dFdx(here), dFdy(here)) * 2.0;      // a step of this picture is two of the screen
    for (float y = -1.5; y < 2.0; y += 1.0)
        for (float x = -1.5; x < 2.0; x += 1.0) {
            vec2 p = at + vec2(x, y) * pixel;
            float there = nearness(p) - here;
            float off = min(abs(there), abs(there - dot(slope, vec2(x, y)))) / here;
            float part = 1.0 / (0.02 + max(0.0, off - 0.002) * 40.0);
            sum += textureLod(from, p, 0.0).r * part;
            all += part;
        }
    o = vec4(vec3(sum / all), 1.0);
}

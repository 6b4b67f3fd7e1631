// The grain of `corners` smoothed, but not across the edges of things.
in vec2 at;
out vec4 o;
uniform sampler2D from;
uniform highp sampler2D depth;
uniform vec2 pixel;
uniform vec3 depths;
float away(vec2 p) { return depths.x / (depths.y - textureLod(depth, p, 0.0).r * depths.z); }
void main() {
    float here = away(at), sum = 0.0, all = 0.0;
    for (float y = -1.5; y < 2.0; y += 1.0)
        for (float x = -1.5; x < 2.0; x += 1.0) {
            vec2 p = at + vec2(x, y) * pixel;
            float part = 1.0 / (0.02 + abs(away(p) - here) / here * 40.0);
            sum += textureLod(from, p, 0.0).r * part;
            all += part;
        }
    o = vec4(vec3(sum / all), 1.0);
}

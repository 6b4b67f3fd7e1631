// Half the size. The first time only what is brighter than white stays.
in vec2 at;
out vec4 o;
uniform sampler2D from;
uniform vec2 pixel;              // of `from`
uniform float white;             // 0: everything stays
void main() {
    vec3 c = vec3(0.0);
    for (int y = -1; y <= 1; y += 2)
        for (int x = -1; x <= 1; x += 2) c += min(texture(from, at + vec2(x, y) * pixel).rgb, vec3(24.0));
    c *= 0.25;
    float most = max(c.r, max(c.g, c.b));
    if (white > 0.0) c *= max(0.0, most - white) / max(most, 0.001);
    o = vec4(c, 1.0);
}

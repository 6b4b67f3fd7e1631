// Spreads a smaller picture softly over the next larger one.
in vec2 at;
out vec4 o;
uniform sampler2D from;
uniform vec2 pixel;
void main() {
    vec3 c = texture(from, at).rgb * 4.0;
    for (int k = 0; k < 4; ++k) {
        vec2 s = k < 2 ? vec2(k * 2 - 1, 0) : vec2(0, k * 2 - 5);
        c += texture(from, at + s * pixel).rgb * 2.0 + texture(from, at + vec2(s.x + s.y, s.y - s.x) * pixel).rgb;
    }
    o = vec4(c / 16.0, 1.0);
}

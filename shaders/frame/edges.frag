// Smooths the steps of slanting edges by looking along them.
in vec2 at;
out vec4 o;
uniform sampler2D from;
uniform vec2 pixel;
float bright(vec2 p) { return dot(textureLod(from, p, 0.0).rgb, vec3(0.299, 0.587, 0.114)); }
void main() {
    vec3 middle = textureLod(from, at, 0.0).rgb;
    float m = dot(middle, vec3(0.299, 0.587, 0.114));
    float nw = bright(at + vec2(-1, -1) * pixel), ne = bright(at + vec2(1, -1) * pixel);
    float sw = bright(at + vec2(-1, 1) * pixel), se = bright(at + vec2(1, 1) * pixel);
    float least = min(m, min(min(nw, ne), min(sw, se))), most = max(m, max(max(nw, ne), max(sw, se)));
    vec2 along = vec2((sw + se) - (nw + ne), (nw + sw) - (ne + se));
    float damp = max((nw + ne + sw + se) * 0.03, 0.008);
    along = clamp(along / (min(abs(along.x), abs(along.y)) + damp), vec2(-8.0), vec2(8.0)) * pixel;
    vec3 near = 0.5 * (textureLod(from, at - along * 0.1667, 0.0).rgb + textureLod(from, at + along * 0.1667, 0.0).rgb);
    vec3 wide = near * 0.5 + 0.25 * (textureLod(from, at - along * 0.5, 0.0).rgb + textureLod(from, at + along * 0.5, 0.0).rgb);
    float w = dot(wide, vec3(0.299, 0.587, 0.114));
    vec3 c = w < least || w > most ? near : wide;
    o = vec4(most - least < max(0.04, most * 0.1) ? middle : c, 1.0);
}

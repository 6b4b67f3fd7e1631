// How much of the light around reaches each place: less in corners, under cars and tables. Looked up in the depths alone.
in vec2 at;
out vec4 o;
uniform highp sampler2D from;    // depths
uniform vec2 pixel, lens;        // lens: half the picture's size one metre away
uniform vec3 depths;
float away(vec2 p) { return depths.x / (depths.y - textureLod(from, p, 0.0).r * depths.z); }
vec3 place(vec2 p) { return vec3((p * 2.0 - 1.0) * lens, -1.0) * away(p); }
void main() {
    vec3 here = place(at);
    if (-here.z > 120.0) { o = vec4(1.0); return; }
    // The flatter neighbour on each side, or edges of things would bend.
    vec3 right = place(at + vec2(pixel.x, 0)) - here, left = here - place(at - vec2(pixel.x, 0));
    vec3 up = place(at + vec2(0, pixel.y)) - here, down = here - place(at - vec2(0, pixel.y));
    vec3 n = normalize(cross(abs(right.z) < abs(left.z) ? right : left, abs(up.z) < abs(down.z) ? up : down));
    float turn = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) * 6.2831853, shade = 0.0;
    const float REACH = 0.9;     // m
    vec2 wide = REACH / (-here.z * lens) * 0.5;
    for (float k = 0.5; k < 10.0; k += 1.0) {
        float angle = turn + k * 2.39996, far = sqrt(k / 10.0);
        vec3 way = place(at + vec2(cos(angle), sin(angle)) * min(wide * far, vec2(0.2))) - here;
        float length2 = dot(way, way);
        shade += max(0.0, dot(way, n) - 0.02 + here.z * 0.002) / (length2 + 0.05) * max(0.0, 1.0 - length2 / (REACH * REACH));
    }
    o = vec4(max(0.0, 1.0 - shade * 0.17));
}

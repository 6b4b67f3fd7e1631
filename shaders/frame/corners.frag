// How much of the light around reaches each place: less in corners, under cars and tables. Looked up in the depths alone.
in vec2 at;
out vec4 o;
uniform highp sampler2D from;    // depths
uniform vec2 pixel, lens;        // lens: half the picture's size one metre away
uniform vec3 depths;
const float PLACES = 14.0;
float away(vec2 p) { return depths.x / (depths.y - textureLod(from, p, 0.0).r * depths.z); }
// The middle of the pixel that is read.
vec3 place(vec2 p) {
    p = (floor(p / pixel) + 0.5) * pixel;
    return vec3((p * 2.0 - 1.0) * lens, -1.0) * away(p);
}
void main() {
    vec2 mid = at + 0.5 * pixel;                 // this picture is half as fine: its own middles lie between four pixels
    vec3 here = place(mid);
    float far = -here.z;
    if (far > 250.0) { o = vec4(1.0); return; }
    // The flatter neighbour on each side, or edges of things would bend.
    vec3 right = place(mid + vec2(pixel.x, 0)) - here, left = here - place(mid - vec2(pixel.x, 0));
    vec3 up = place(mid + vec2(0, pixel.y)) - here, down = here - place(mid - vec2(0, pixel.y));
    vec3 n = normalize(cross(abs(right.z) < abs(left.z) ? right : left, abs(up.z) < abs(down.z) ? up : down));

    // Sixteen neighbours look into sixteen directions, and `corners_soft` takes them together. What is far away looks
    // for larger things: the foot of a house shows across the street, the sole of a shoe does not.
    vec2 cell = mod(gl_FragCoord.xy, 4.0);
    float turn = (floor(cell.x) * 4.0 + floor(cell.y) + 0.5) * 0.3926991, shade = 0.0;
    float reach = max(1.5, far * 0.08);          // m
    vec2 wide = min(reach / (far * lens) * 0.5, vec2(0.16, 0.16 * lens.x / lens.y));
    for (float k = 0.5; k < PLACES; k += 1.0) {
        float angle = turn + k * 2.39996, part = k / PLACES;
        vec3 way = place(mid + vec2(cos(angle), sin(angle)) * wide * part) - here;
        float length2 = dot(way, way);
        float rise = dot(way, n) * inversesqrt(length2 + 1e-5) - 0.12 - 0.0015 * far;
        shade += max(0.0, rise) * max(0.0, 1.0 - length2 / (reach * reach));
    }
    shade = min(shade / PLACES * 4.2, 0.8) * (1.0 - far / 250.0);
    o = vec4(1.0 - shade);
}

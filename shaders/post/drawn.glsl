// Drawn by hand: calm areas, few shades, and ink where something ends.
uniform float paint = 1.0;                   // 0: only the ink; 1: areas run together like paint
uniform float shades = 5.0;
uniform float ink = 1.0;

vec3 seen(vec2 at) { return as_on_screen(screen(at)); }
float grey(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }

// The calmest of four corners: keeps edges, melts what lies between them.
vec3 painted(vec2 px) {
    vec3 best = vec3(0.0);
    float least = 1e9;
    for (int corner = 0; corner < 4; ++corner) {
        vec2 way = vec2((corner & 1) * 2 - 1, (corner >> 1) * 2 - 1);
        vec3 sum = vec3(0.0);
        float squares = 0.0;
        for (int k = 0; k < 4; ++k) {
            vec3 c = seen(here + way * vec2(float(k & 1), float(k >> 1)) * px * 1.7);
            sum += c;
            squares += dot(c, c);
        }
        sum *= 0.25;
        float unrest = squares * 0.25 - dot(sum, sum);
        if (unrest < least) least = unrest, best = sum;
    }
    return best;
}

// How bright it is around here, without what belongs to another area: grains of sand and tar don't choose a shade.
float calm(vec2 px, float mid) {
    float sum = mid, weights = 1.0;
    for (int k = 0; k < 10; ++k) {
        float turn = float(k) * 2.4, other = grey(seen(here + vec2(cos(turn), sin(turn)) * px * (2.0 + 1.4 * float(k))));
        float weight = smoothstep(0.16, 0.04, abs(other - mid));
        sum += other * weight;
        weights += weight;
    }
    return sum / weights;
}

void surface(inout Surface s) {
    vec2 px = 1.0 / flat_screen;
    vec3 c = paint > 0.5 ? painted(px) : seen(here);
    float bright = grey(c), around = paint > 0.5 ? calm(px, bright) : bright, step_at = around * shades, flat_bright = (floor(step_at) + smoothstep(0.35, 0.65, fract(step_at))) / shades;
    c *= mix(1.0, (flat_bright + 0.06) / (around + 0.06), paint > 0.5 ? 0.8 : 0.45);
    c = mix(vec3(grey(c)), c, 1.35);

    // Ink: where the distance jumps, seen against how steeply it changes anyway.
    float mid = depth(here), x = depth(here + vec2(px.x, 0.0)) + depth(here - vec2(px.x, 0.0)) - 2.0 * mid;
    float y = depth(here + vec2(0.0, px.y)) + depth(here - vec2(0.0, px.y)) - 2.0 * mid;
    float line = smoothstep(0.018, 0.05, (abs(x) + abs(y)) / max(mid, 0.5)) * (1.0 - smoothstep(120.0, 260.0, mid));
    s.color = linear(clamp(mix(c, c * 0.12, line * ink), 0.0, 1.0));
}

// From amounts of light to the colours of a screen. TONE: 0 as it is, 1 film, 2 softer film.
// VIGNETTE, DARK_TINT, LIGHT_TINT: of the picture's rim, its dark and its light parts; w: strength of colours, bite.
// EVENS_STEPS: of slanting edges, for next to nothing, where nothing else smooths them.
// FINISHED: with grain, flash, gamma or few shades, which most pictures do without.
in vec2 at;
out vec4 o;
uniform sampler2D from, bloom;
uniform sampler3D grade;
uniform float exposure, bloom_part, moment, shades;
uniform vec3 finish;             // grain, flash, 1 / gamma

// The weakest part of a strong colour fades out towards nothing: cut off there, it would draw an outline on water and cloth.
vec3 stronger(vec3 c, float k) {
    vec3 grey = vec3(dot(c, vec3(0.3, 0.59, 0.11)));
    return min(k > 1.0 ? k * c * c / (c + (k - 1.0) * grey + 1e-4) : mix(grey, c, k), 1.0);
}

vec3 film(vec3 c) {
    c *= mat3(0.90, 0.06, 0.04, 0.03, 0.94, 0.03, 0.03, 0.07, 0.90);       // very bright colours go towards white
    c = clamp((c * (2.51 * c + 0.03)) / (c * (2.43 * c + 0.59) + 0.14), 0.0, 1.0);
    c = sqrt(c);                                                            // near enough to a screen's curve, and bolder in the dark
    return stronger(c, 1.17);
}

// A long shoulder: colours fade out before they clip.
vec3 soft_film(vec3 c) {
    c *= mat3(0.842, 0.078, 0.080, 0.042, 0.878, 0.080, 0.042, 0.079, 0.879);
    c = clamp((log2(max(c, vec3(1e-6))) + 12.47) / 16.5, 0.0, 1.0);
    vec3 c2 = c * c, c4 = c2 * c2;
    c = 15.5 * c4 * c2 - 40.14 * c4 * c + 31.96 * c4 - 6.868 * c2 * c + 0.4298 * c2 + 0.1191 * c - 0.00232;
    return stronger(max(c, vec3(0.0)), 1.25);
}

void main() {
#if SAME_SIZE
    ivec2 p = ivec2(gl_FragCoord.xy);
    vec3 c = texelFetch(from, p, 0).rgb;
#if EVENS_STEPS
    // Only the corner of a step differs from a neighbour above or below as well as from one beside it: it takes a part of both.
    // Two of the four neighbours are worked out in one block with it, so they need not be read.
    ivec2 out_of_block = (p & 1) * 2 - 1;
    vec3 n = c - dFdy(c) * float(out_of_block.y), s = texelFetch(from, p + ivec2(0, out_of_block.y), 0).rgb;
    vec3 e = c - dFdx(c) * float(out_of_block.x), w = texelFetch(from, p + ivec2(out_of_block.x, 0), 0).rgb;
    vec3 v = abs(c.g - n.g) > abs(c.g - s.g) ? n : s, h = abs(c.g - e.g) > abs(c.g - w.g) ? e : w;
    float step_high = min(abs(c.g - v.g), abs(c.g - h.g)) / (c.g + max(v.g, h.g) + 0.02);
    c = mix(c, (v + h) * 0.5, min(step_high * 1.2, 0.5));
#endif
#else
    vec3 c = texture(from, at).rgb;
#endif
#if GLOWS
    c += texture(bloom, at).rgb * bloom_part;
#endif
    c *= exposure;
#if TONE == 1
    c = film(c);
#elif TONE == 2
    c = soft_film(c);
#else
    c = clamp(1.055 * pow(max(c, vec3(0.0)), vec3(0.41667)) - 0.055, 0.0, 1.0);
#endif
#if GRADED
    float size = float(textureSize(grade, 0).x);
    c = texture(grade, (c * (size - 1.0) + 0.5) / size).rgb;
#endif
#if TINTED
    float grey = dot(c, vec3(0.3, 0.59, 0.11));
    c = stronger(c, DARK_TINT.w);
    c = mix(c, c * c * (3.0 - 2.0 * c), LIGHT_TINT.w) * mix(vec3(1.0), LIGHT_TINT.rgb, grey) + DARK_TINT.rgb * (1.0 - grey);
#endif
    vec2 q = at - 0.5;
    c *= 1.0 - VIGNETTE * dot(q, q);
#if FINISHED
    if (finish.x > 0.0) c += (fract(sin(dot(gl_FragCoord.xy, vec2(12.9898, 78.233)) + moment * 37.0) * 43758.5453) - 0.5) * finish.x;
    c = mix(c, vec3(1.0, 0.97, 0.94), finish.y);
    if (finish.z != 1.0) c = pow(max(c, vec3(0.0)), vec3(finish.z));
    if (shades > 0.0) {
        vec2 p = mod(gl_FragCoord.xy, 2.0);
        c = floor(c * shades + (p.x == p.y ? p.x * 0.25 : 0.75 - p.y * 0.25) + 0.125) / shades;
    }
#endif
    o = vec4(c, 1.0);
}

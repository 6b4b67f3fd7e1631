// What the camera rushes past is drawn out along its way. Whom the camera follows stays sharp.
uniform float strength = 0.0;        // part of the way since the last picture
uniform mat4 prev_vp;                // the last picture, from the world
uniform float follows = 3.0;         // m to whom it follows

const int STEPS = 8;

void surface(inout Surface s) {
    vec3 there = eye + (world - eye) * (depth(here) / 0.5);          // the pane hangs half a metre before the eye
    vec4 was = prev_vp * vec4(there, 1.0);
    vec2 way = was.w > 0.1 ? (here - (was.xy / was.w * 0.5 + 0.5)) * strength : vec2(0.0);
    way *= min(1.0, 0.06 / max(length(way), 0.0001));
    float sharp = follows * 1.4;
    vec3 sum = screen(here);
    float all = 1.0;
    if (depth(here) > sharp)
        for (int k = 0; k < STEPS; ++k) {
            vec2 at = here + way * ((float(k) + grain(gl_FragCoord.xy)) / float(STEPS) - 0.5);
            float counts = depth(at) > sharp ? 1.0 : 0.0;
            sum += screen(at) * counts;
            all += counts;
        }
    s.color = vec3(0.0);
    s.glow = sum / all;
    s.alpha = 1.0;
}

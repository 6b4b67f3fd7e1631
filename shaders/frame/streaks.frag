// Pulls the mirror image into upright streaks, as rough wet asphalt does.
in vec2 at;
out vec4 o;
uniform sampler2D from;
void main() {
    vec3 c = vec3(0.0);
    float all = 0.0;
    for (float k = -8.0; k < 8.5; k += 1.0) {
        float part = exp(-k * k * 0.035);
        c += textureLod(from, at + vec2(0.0, k * 0.017), 2.0).rgb * part;
        all += part;
    }
    o = vec4(c / all, 1.0);
}

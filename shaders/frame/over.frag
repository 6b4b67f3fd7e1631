// A smaller picture as it is; blending does the rest.
in vec2 at;
out vec4 o;
uniform sampler2D from;
void main() { o = texture(from, at); }

// The depths of another picture of the same size.
uniform sampler2D from;
void main() { gl_FragDepth = texelFetch(from, ivec2(gl_FragCoord.xy), 0).r; }

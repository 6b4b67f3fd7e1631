// The whole picture, behind everything.
out vec2 at;
#ifndef PANORAMA
uniform mat4 from_picture;
out vec3 v_way;                              // away from the eye: it changes evenly across the picture
#endif
void main() {
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(at * 2.0 - 1.0, 1.0, 1.0);
#ifndef PANORAMA
    vec4 near_end = from_picture * vec4(gl_Position.xy, -1.0, 1.0), far_end = from_picture * gl_Position;
    v_way = far_end.xyz / far_end.w - near_end.xyz / near_end.w;
#endif
}

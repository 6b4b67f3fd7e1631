// What a control drew, with an effect on it.
layout(location = 0) in vec2 point;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 tint;
uniform vec2 flat_screen;
uniform vec4 flat_area;                           // of the control, pixels: corner and size
uniform bool flat_pictured;
out vec2 v_uv, v_texel;
out vec4 v_color;
void main() {
    v_uv = flat_pictured ? place : (point - flat_area.xy) / flat_area.zw;
    v_texel = place;
    v_color = tint;
    gl_Position = vec4(point / flat_screen * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
}

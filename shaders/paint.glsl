// Paint lies so close to the street that far away nobody could tell which is above. So it comes towards the eye a little.
// A line that would be thinner than a pixel breaks into dots: it grows to one, and pales towards the asphalt by as much.
void vertex(inout Vertex v) {
#ifndef SHADOW_PASS
    vec3 way = v.at - eye;
    float wide = max(length(v.uv), 0.001), deep = dot(vec4(to_picture[0].w, to_picture[1].w, to_picture[2].w, to_picture[3].w), vec4(v.at, 1.0));
    float pixel = max(deep, 0.0) * picture.w / length(vec3(to_picture[0].y, to_picture[1].y, to_picture[2].y));     // half of one
    float across = dot(way.xz, v.uv) / wide, least = min(pixel * sqrt(way.y * way.y + across * across) / max(abs(way.y), 0.1), 0.8);
    float grown = max(least, wide);
    v.at.xz += v.uv * (grown / wide - 1.0);
    v.color.rgb = mix(vec3(0.76), v.color.rgb, wide / grown);
    v.at += (eye - v.at) * 0.0015;
#endif
}

// Paint lies so close to the street that far away nobody could tell which is above. So it comes towards the eye a little.
void vertex(inout Vertex v) {
#ifndef SHADOW_PASS
    v.at += (eye - v.at) * 0.0015;
#endif
}

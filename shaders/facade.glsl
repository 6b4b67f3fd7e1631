// Walls of houses and all street furniture: one set of pictures, so that a whole district is a handful of draws.
// `custom` picks from it: x the layer, y a seed for windows, z light of its own (255: a neon tube), w gloss (128: as painted).
// The vertex colour paints what is paintable; its alpha says how much daylight gets there.
// On window layers uv counts windows: the whole numbers name one, and decide whether it is lit and which room lies behind.
#if defined(LEAN) && !defined(WINDOWS)
#define EVEN
#endif
uniform sampler2DArray walls = "assets/tex/walls/";                  // colour; alpha: how far the house's own paint covers it
uniform sampler2DArray wall_details = "assets/tex/wall_details/";    // normal x y, rough, glass
uniform sampler2DArray rooms = "assets/tex/rooms/";                  // 8 homes, 4 offices, 4 shops, 4 lobbies
uniform float awake = 0.48;                                          // part of the windows that are lit when the lamps are

// Copies of one house stand in different places, and other people live there. Places are whole decimetres: the added 0.005 keeps
// them off the edge between two numbers, where each card would round in its own way.
void vertex(inout Vertex v) {
    v.custom.y += floor(mod(dot(to_world(vec3(0.0)).xz, vec2(3.7, 7.3)) + 0.005, 97.0));
#if defined(FAST) && !defined(SHADOW_PASS)
    // Masts and rails, of layer 4, and letters of neon are never much thinner than a pixel: without samples they would break into dots.
    bool strokes = v.custom.w == 129.0;              // their uv points across them
    if (v.custom.x == 4.0 || strokes) {
        float deep = dot(vec4(to_picture[0].w, to_picture[1].w, to_picture[2].w, to_picture[3].w), vec4(to_world(v.at), 1.0));
        float pixel = deep * 2.0 * picture.w / length(vec3(to_picture[0].y, to_picture[1].y, to_picture[2].y));
        vec2 side = vec2(v.uv.x, 1.0 - v.uv.y);
        if (strokes) v.at += vec3(v.normal.z * side.x, side.y, -v.normal.x * side.x) * clamp(pixel * 0.5 / max(length(side), 0.01) - 1.0, 0.0, 2.0);
        else v.at += v.normal * clamp(pixel * 0.62 - 0.045, 0.0, 0.12);
    }
#endif
}

// Each house draws lots. Blank walls and roofs are put together from pieces: layer 15 says so, and w names the first picture of their set.
// Windows at the sides, layer 30, are of two kinds a house. The golden section keeps equal pieces apart.
float drawn_by_lot(float layer) {
    bool pieced = abs(layer - 15.0) < 0.5, side = abs(layer - 30.0) < 0.5;
    if (!pieced && !side) return layer;
    vec2 which = floor(uv);                          // which.y: 0 at the foot, -1 above it
    float lot = fract(which.x * 0.618 + custom.y * 0.237 + 0.0005), row = fract(lot + which.y * 0.382);
    if (side) return layer + floor(fract(custom.y * 0.237 + 0.25 * step(0.6, row) + 0.0005) * 4.0);
    if (abs(normal.y) > 0.7) return custom.w + floor(row * 4.0);
    float kind = floor(lot * 4.0);                   // pipes and ladders go on to the top, all else ends above the foot
    return which.y < -1.5 && mod(kind, 2.0) < 0.5 ? layer : custom.w + kind * 2.0 + step(which.y, -0.5);
}

// What stands across the street, as its panes show it: a row of painted houses in the light that falls on them, the street below, sky above.
vec3 across_the_street(vec3 m, vec3 face, vec3 right) {
    const float OFF = 17.0;                          // m
#ifdef LEAN
    return mix(light_around(vec3(m.x, 0.0, m.z)) * 0.4, sky(vec3(m.x, abs(m.y), m.z), 1.0), smoothstep(0.02, 0.22, abs(m.y)));
#endif
    float straight = dot(m, face), clear = smoothstep(0.1, 0.6, straight);       // along the street all of it runs into one
    vec3 there = world + m * (OFF / max(straight, 0.12));
    float plot = dot(there, right) / 11.0, lot = chance(vec3(floor(plot), 5.0, 3.0)), high = 7.0 + 12.0 * lot;
    vec3 paint = 0.42 + (0.08 + 0.14 * clear) * sin(vec3(0.0, 2.1, 4.2) + lot * 40.0), lit = light_around(-face) + sun_light * max(-dot(face, sun_way), 0.0);
    float floors_high = fract(there.y / 3.4), blind = smoothstep(0.30, 0.42, floors_high) * smoothstep(0.92, 0.80, floors_high) * smoothstep(0.06, 0.12, fract(plot));
    vec3 house = lit * paint * (1.0 - 0.20 * clear - 0.25 * clear * blind);
    vec3 road = light_around(vec3(0.0, 1.0, 0.0)) * 0.22;
    return mix(road, mix(house, sky(vec3(m.x, abs(m.y), m.z), 1.0), smoothstep(high - 0.5, high + 0.5, there.y)), smoothstep(-0.3, 0.3, there.y));
}

vec3 window(vec3 look, vec3 face, vec3 right, vec3 up, vec3 tint, float layer, float open) {
    vec2 which = floor(uv);
    vec3 who = vec3(which, custom.y);
    float lucky = chance(who), other = chance(who + 17.0), third = fract(other * 37.0 + lucky * 11.0);
    bool office = layer > 21.5 && layer < 24.5, lobby = abs(layer - 28.0) < 0.5 || abs(layer - 21.0) < 0.5;
    bool shop = abs(layer - 19.5) < 1.0 || abs(layer - 27.0) < 0.5;
    float on = step(lucky, shop || lobby ? 0.94 : office ? awake * 0.62 : awake);
    float first = office ? 8.0 : shop ? 12.0 : lobby ? 16.0 : 0.0, kinds = office || shop || lobby ? 4.0 : 8.0;

    // The room lies behind the pane, so it shifts as we pass by.
    vec3 eye_way = vec3(dot(look, right), dot(look, up), -dot(look, face));
    vec2 inside = (uv - which - 0.5) * 0.86 + 0.5 + vec2(eye_way.x, -eye_way.y) / max(eye_way.z, 0.35) * 0.16;
    vec3 room = linear(textureGrad(rooms, vec3(clamp(inside, 0.01, 0.99), first + floor(other * kinds)), dFdx(uv), dFdy(uv)).rgb);
    vec3 warm = mix(vec3(1.0, 0.80, 0.55), vec3(1.0, 0.95, 0.85), third) * (0.55 + 0.9 * other);
    vec3 behind = room * (on * (lamps * (shop ? 1.9 : office ? 0.9 : 1.35) + (1.0 - lamps) * (shop || lobby ? 0.42 : 0.0)) * warm + (sun_light * 0.045 + light_around(face) * 0.14) * open);

    vec3 pane = normalize(face + right * (other - 0.5) * 0.035 + up * (third - 0.5) * 0.035);     // no two panes hang alike
    vec3 m = reflect(look, pane);
    float coat = office ? 0.34 : shop || lobby ? 0.16 : 0.12;
    float edge = 1.0 - max(dot(-look, pane), 0.0), edge2 = edge * edge, mirror = coat + (1.0 - coat) * edge2 * edge2 * edge;
    vec3 seen = across_the_street(m, face, right) * (office ? mix(vec3(1.0), tint, 0.75) : vec3(1.0));
    return mix(behind, seen, mirror);
}

// Rain splashes dirt up the foot of a wall, and draws it down in streaks from ledges and sills. Returns how much light is left.
float weathered(vec3 right) {
    float along = dot(world, right), up = world.y;
    float splash = smoothstep(1.1, 0.1, up + 0.5 * chance(vec3(floor(along * 3.0), 1.0, 2.0)) - 0.2);
    vec2 p = vec2(along * 2.3, up * 0.31);
    p.y += 3.0 * chance(vec3(floor(p.x), 3.0, 7.0));                        // none begins beside another
    vec2 in_cell = fract(p);
    float lot = chance(vec3(floor(p), 7.0)), streak = step(0.70, lot) * smoothstep(0.5, 0.0, abs(in_cell.x - 0.5)) * in_cell.y * in_cell.y * smoothstep(1.0, 0.9, in_cell.y);
    float far = smoothstep(60.0, 20.0, away);
    return 1.0 - far * (0.26 * splash + 0.13 * streak);
}

// Back doors have a lamp, painted above or beside them: pictures 34 and 42. By night its light falls on the wall around.
vec3 door_lamp(float picture, vec3 paint) {
    vec2 off = fract(uv) - (picture < 38.0 ? vec2(0.50, 0.34) : vec2(0.79, 0.36)), square = off * off;
    float near = square.x * (picture < 38.0 ? 7.0 : 22.0) + square.y * (off.y < 0.0 ? 20.0 : 2.6), dim = max(0.0, 1.0 - near), door = step(min(abs(picture - 34.0), abs(picture - 42.0)), 0.5) * lamps;
    return vec3(1.0, 0.70, 0.36) * (paint * (door * dim * dim * 1.7) + door * 2.0 * step(near, 0.022));
}

void surface(inout Surface s) {
    float layer = custom.x;
    float picture = drawn_by_lot(layer);
    vec4 c = texture(walls, vec3(uv, picture));
#if defined(LEAN) && !defined(WINDOWS)
    s.color = linear(c.rgb) * mix(vec3(1.0), color.rgb, c.a);
    s.open = color.a;
    s.glow = color.rgb * (custom.z * (lamps * 0.0196 + 0.00024));
#if LAMPS
    s.glow += door_lamp(picture, s.color);
#endif
    s.glow /= 1.0 + max(s.glow.r, max(s.glow.g, s.glow.b));       // no haze around it shows a tube's colour here, so the tube does
    return;
#endif
    vec4 d = texture(wall_details, vec3(uv, layer < 15.5 ? layer : picture));
    vec3 look = normalize(world - eye), face = normal;
    vec3 right = abs(face.y) > 0.7 ? vec3(1.0, 0.0, 0.0) : normalize(vec3(face.z, 0.0, -face.x)), up = cross(face, right);
    vec2 slope = d.xy * 2.0 - 1.0;
#ifndef FAST
    // Whoever stands before a wall sees that its plaster was rubbed with sand: the same picture again, much finer and turned.
    float plaster = (layer < 1.5 || layer > 14.5) && abs(face.y) < 0.3 ? c.a : 0.0;
    vec2 wall_at = abs(face.x) > abs(face.z) ? world.zy : world.xy;
    vec3 grain_at = vec3(mat2(1.7, 1.1, -1.1, 1.7) * wall_at, 0.0);
    slope = mix(slope, slope * 0.6 + (texture(wall_details, grain_at).xy * 2.0 - 1.0) * 0.5, plaster);
    c.rgb *= 1.0 + plaster * 1.6 * (texture(walls, grain_at).g / 0.955 - 1.0);
#endif
    s.normal = normalize(face + right * slope.x + up * slope.y);
    s.color = linear(c.rgb) * mix(vec3(1.0), color.rgb, c.a);
#ifndef WINDOWS
    if (layer < 1.5 || abs(layer - 15.0) < 0.5) s.color *= mix(1.0, weathered(right), step(abs(face.y), 0.3));
#endif
    s.open = color.a;
    s.glow = color.rgb * (custom.z * (lamps * 0.0196 + 0.00024));
#if LAMPS
    s.glow += door_lamp(picture, s.color);
#endif
#ifndef FAST
    float gloss = clamp(custom.w / 128.0 - 1.0, -1.0, 1.0), dull = clamp(d.z * (1.0 - gloss), 0.03, 1.0), edge = 1.0 - max(dot(-look, s.normal), 0.0);
    s.glow += sky(reflect(look, s.normal), 2.0 + dull * 5.0) * ((1.0 - dull) * (1.0 - dull) * (0.04 + 0.6 * pow(edge, 5.0)) * s.open);
#endif
#ifdef WINDOWS
    float glass = layer > 15.5 ? d.w : 0.0;
    s.color *= 1.0 - glass;
    s.glow += window(look, face, right, up, color.rgb, layer, s.open) * glass;
#endif
}

// Streets, pavements, lawns and sand, wet after rain. A picture of the whole city says what lies where: red street,
// green grass, blue sand, none of them paving; alpha: how much sky it sees past the houses. Where two meet, the larger part
// wins, so borders are sharp at any distance. Sand is always open: there alpha is 1 at the water's edge and 0.7 where no wave reaches.
uniform sampler2D splat;
uniform sampler2DArray grounds = "assets/tex/grounds/";              // 0 asphalt, 1 pavement, 2 grass, 3 sand
uniform sampler2DArray ground_details = "assets/tex/ground_details/";        // normal x y, rough, puddles
uniform float wet = 0.0;
uniform sampler2D stones;                    // what each district paves its walks with; alpha: its pattern, in quarters
uniform sampler2D floors;                    // 1 m a pixel: the way of the slabs, how near kerb and rim are, and whether it is a square
uniform vec2 terrazzo_sun = vec2(1e6);       // the middles of two that lie in squares
uniform vec2 terrazzo_star = vec2(1e6);

// Sixteen rays between two rings, and waves around them. Lines get as soft as a pixel is wide; two of them are neon.
void lay_sun(inout Surface s, vec2 from) {
    float r = length(from), angle = atan(from.y, from.x), soft = fwidth(r) + 0.01;
    const vec3 CORAL = vec3(0.62, 0.17, 0.13), CREAM = vec3(0.70, 0.58, 0.42), GOLD = vec3(0.72, 0.38, 0.07), SEA = vec3(0.05, 0.32, 0.31);
    float ray = 1.2 * r * sin(angle * 16.0) / 16.0, wave = r - 8.3 - 0.45 * sin(angle * 24.0), inner = abs(r - 7.0), outer = abs(r - 10.0);
    vec3 c = mix(CORAL, CREAM, smoothstep(-soft, soft, ray));
    c = mix(GOLD, c, smoothstep(-soft, soft, r - 2.4));
    c = mix(c, CREAM, smoothstep(-soft, soft, r - 7.0));
    c = mix(c, SEA, smoothstep(-soft, soft, wave));
    c = mix(vec3(0.30, 0.20, 0.08), c, smoothstep(0.03, 0.05 + soft, min(min(abs(r - 2.4), abs(wave)), min(inner, outer))));
    s.color = mix(c * (0.55 + 0.9 * s.color.g), s.color, smoothstep(-soft, soft, r - 10.0));
    s.glow = (vec3(3.0, 0.35, 1.3) * smoothstep(0.05 + soft, 0.03, outer) + vec3(0.3, 2.0, 2.4) * smoothstep(0.05 + soft, 0.03, inner)) * lamps;
}

// Slabs lie along the kerb or the square, behind a border, in their district's pattern. `at` and its steps are turned that way.
// Returns how much of the dark stone lies there. Lines are as soft as a pixel is wide, and patterns end where they would flicker.
float lay_floor(inout vec2 at, inout vec2 dx, inout vec2 dy) {
    ivec2 cell = ivec2(world.xz + vec2(728.0, 840.0));
    vec4 own = texelFetch(floors, cell, 0), near = textureLod(floors, (world.xz + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0), 0.0);
    float turn = own.r * 1.5707963, kerb = near.g * 3.0, rim = near.b * 3.0, pattern = floor(texelFetch(stones, cell / 4, 0).a * 4.0 + 0.5);
    mat2 along = mat2(cos(turn), sin(turn), -sin(turn), cos(turn));
    at = along * at, dx = along * dx, dy = along * dy;
    float pixel = max(length(dx), length(dy)), soft = 0.012 + 0.7 * pixel, far = smoothstep(0.9, 0.3, pixel);
    float dark = smoothstep(0.72 + soft, 0.72 - soft, kerb) + 0.8 * smoothstep(0.05 + soft, 0.05 - soft, abs(kerb - 1.0));
    if (own.a > 0.75) {                              // a square: a band round it, and panels of 8 m with a diamond in each
        vec2 panel = abs(fract(at / 8.0) - 0.5) * 8.0;
        float joint = smoothstep(3.72 - soft, 3.72 + soft, max(panel.x, panel.y));
        dark = max(dark, max(joint, smoothstep(0.3 + soft, 0.3 - soft, abs(rim - 1.5))) * step(0.9, rim));
        dark = max(dark, 0.45 * far * (smoothstep(1.9 + soft, 1.9 - soft, panel.x + panel.y) - smoothstep(1.3 + soft, 1.3 - soft, panel.x + panel.y)));
    } else if (kerb > 1.05) {
        if (pattern == 1.0) {                        // by the beach: waves
            float wave = abs(fract((at.y + 0.34 * sin(at.x * 1.9)) / 1.7) - 0.5) * 1.7;
            dark = max(dark, 0.62 * far * smoothstep(0.42 - soft, 0.42 + soft, wave));
        } else if (pattern == 2.0) {                 // in the old town and between the towers: two stones in turn
            vec2 which = floor(at);
            dark = max(dark, 0.34 * far * mod(which.x + which.y, 2.0));
        } else if (pattern == 3.0) {                 // where people dance: diamonds
            vec2 p = abs(fract(at / 2.0) - 0.5) * 2.0;
            dark = max(dark, 0.5 * far * smoothstep(0.5 + soft, 0.5 - soft, p.x + p.y));
        }
    }
    return min(dark, 1.0);
}

// Streets have been mended and driven on: patches along the kerb's way with seams of tar, drops of oil, cracks, and a dirty gutter.
// Returns how much light is left of the asphalt's.
float lay_street(vec2 at, float pixel) {
    ivec2 cell = ivec2(world.xz + vec2(728.0, 840.0));
    float turn = texelFetch(floors, cell, 0).r * 1.5707963, kerb = textureLod(floors, (world.xz + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0), 0.0).g * 3.0;
    vec2 p = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * at;
    const vec2 PLOT = vec2(8.0, 3.3);                // m
    vec2 plot = floor(p / PLOT), in_plot = (fract(p / PLOT) - 0.5) * PLOT;
    float lot = chance(vec3(plot, 9.0)), other = fract(lot * 53.0), soft = 0.02 + 0.7 * pixel, far = smoothstep(0.7, 0.2, pixel);
    vec2 off = abs(in_plot - vec2(other - 0.5, 0.4 * fract(lot * 17.0) - 0.2)) - vec2(0.7 + 1.9 * other, 0.45 + 0.6 * fract(lot * 31.0));
    float rim = max(off.x, off.y), mended = step(0.78, lot);
    float light = 1.0 - mended * far * (0.20 * smoothstep(soft, -soft, rim) + 0.30 * smoothstep(0.035 + soft, 0.035, abs(rim)));
#ifndef LEAN
    float spot = length(in_plot - vec2(5.0 * other - 2.5, 0.6 - 1.2 * fract(lot * 23.0)));
    light *= 1.0 - 0.34 * far * step(lot, 0.22) * smoothstep(0.16 + 0.5 * other, 0.04, spot);
    float crack = abs(in_plot.y + 0.35 * sin(p.x * 0.9 + lot * 40.0) + 0.10 * sin(p.x * 4.3) + 0.04 * sin(p.x * 11.0));
    light *= 1.0 - 0.45 * far * step(0.45, lot) * step(lot, 0.60) * smoothstep(0.012 + soft, 0.0, crack);
#endif
    return light * (1.0 - 0.30 * smoothstep(0.75, 0.15, kerb));
}

// Mown to and fro in strips: each is pale where its blades lean away from the eye, and dark seen from the other side.
float mown(vec3 look) {
    const vec2 WAY = vec2(0.766, 0.643);
    float strip = dot(world.xz, vec2(-WAY.y, WAY.x)) * 0.42, blurred = 0.03 + min(fwidth(strip), 0.3);
    float side = smoothstep(-blurred, blurred, abs(fract(strip) - 0.5) - 0.25) * 2.0 - 1.0;
    return 1.0 + 0.20 * side * dot(look.xz, WAY) * smoothstep(160.0, 60.0, away);
}

// Where people cut the corner the turf is thin and dry; along the paving its cut edge shows. `green`: how much of the place is lawn.
vec3 worn(vec3 c, float green, float tuft) {
    float thin = smoothstep(0.80, 0.54, green + 0.25 * (tuft - 0.4));
    c = mix(c, vec3(0.235, 0.185, 0.090) * (0.55 + 0.9 * tuft), thin * 0.55);
    return c * (1.0 - 0.45 * smoothstep(0.56, 0.505, green));
}

void surface(inout Surface s) {
    vec4 part = texture(splat, (world.xz + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0));
    float paved = 1.0 - part.r - part.g - part.b, most = max(max(part.r, part.g), max(part.b, paved));
    float layer = part.r == most ? 0.0 : part.g == most ? 2.0 : part.b == most ? 3.0 : 1.0;
    float tile = layer == 0.0 ? 6.0 : layer == 2.0 ? 3.0 : 4.0;
    // Steps of the pictures follow the ground, not the leap from one tile size to the next.
    vec2 at = vec2(world.x, -world.z), dx = dFdx(at) / tile, dy = dFdy(at) / tile;
    float dark = 0.0;
    vec3 stone = vec3(1.0);
    vec2 from = world.xz - terrazzo_sun, other_star = world.xz - terrazzo_star;
    if (dot(other_star, other_star) < dot(from, from)) from = other_star;
    if (layer == 1.0) {
        dx *= tile, dy *= tile;
        dark = lay_floor(at, dx, dy);
        dx /= tile, dy /= tile;
        stone = linear(texture(stones, (world.xz + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0)).rgb) * mix(vec3(1.0), vec3(0.50, 0.40, 0.38), dark);
    }
    if (layer == 0.0) stone = vec3(lay_street(at, max(length(dx), length(dy)) * tile));
    at /= tile;
    float washed = layer == 3.0 ? smoothstep(0.900, 0.965, part.a + 0.016 * sin(time * 0.63 + world.x * 0.06)) : 0.0;      // as often as waves come
    s.open = layer == 3.0 ? 1.0 : part.a;
#ifndef LEAN
    vec4 d = textureGrad(ground_details, vec3(at, layer), dx, dy);
    vec3 look = normalize(world - eye);
    if (layer == 2.0) at += vec2(look.x, -look.z) * ((d.w - 0.5) * 0.045 / (max(-look.y, 0.22) * tile));      // blades stand up
#endif
    vec4 c = textureGrad(grounds, vec3(at, layer), dx, dy);
#ifdef LEAN
    float patches = sin(world.x * 0.13 + 2.0 * sin(world.z * 0.071)) * sin(world.z * 0.11 + 1.7 * sin(world.x * 0.053));
    s.color = linear(c.rgb) * (layer == 0.0 ? 1.5 : 1.0) * (1.0 + 0.05 * patches) * (layer < 1.5 ? 1.0 - 0.3 * wet : 1.0) * stone * (1.0 - 0.38 * washed);
    if (dot(from, from) < 110.0 && layer == 1.0) lay_sun(s, from);
    if (layer == 2.0) {
        s.color = worn(s.color * mown((world - eye) / away), part.g, c.g);
        s.glow += s.color * vec3(0.10, 0.16, 0.22) * lamps;
    }
#else

    // Patches of a lawn must not come back every 3 m, nor those of a street that is seen from above.
    float other = layer == 2.0 ? 0.5 * smoothstep(8.0, 40.0, away) : layer == 0.0 ? 0.6 * smoothstep(15.0, 60.0, away) : 0.0;
    if (other > 0.0) {
        const mat2 OTHER = mat2(0.29, 0.17, -0.17, 0.29);
        c = mix(c, textureGrad(grounds, vec3(OTHER * at, layer), OTHER * dx, OTHER * dy), other);
    }
    float wide = texture(ground_details, vec3(world.xz * 0.023, 0.0)).w - 0.45;      // large patches, so that the tile cannot be seen from the air
    s.color = linear(c.rgb) * (layer == 0.0 ? 1.5 : 1.0) * (1.0 + (layer > 1.5 ? 0.16 : 0.22) * wide);
    if (layer == 0.0) s.color *= stone;
    s.color *= 1.0 - 0.38 * washed;
    if (layer == 1.0) {
        s.color *= stone * (0.86 + 0.24 * chance(vec3(floor(at * tile), 5.0)));
        if (dot(from, from) < 110.0) lay_sun(s, from);
    }
    if (layer == 2.0) {
        s.color = worn(s.color * mown(look), part.g, c.g);
        s.glow += s.color * vec3(0.10, 0.16, 0.22) * lamps;                  // dew under the city's sky, or by night a lawn is a hole
    }
    vec2 slope = d.xy * 2.0 - 1.0;
    vec3 face = normal, n = normalize(face + vec3(slope.x, 0.0, -slope.y));
    bool street = layer == 0.0, hard = layer < 1.5;
    float puddle = hard ? clamp(d.w + wide * 0.5, 0.0, 1.0) : 0.0;
    float damp = hard ? wet * (street ? 0.5 + 0.5 * puddle : 0.25 + 0.45 * puddle) : 0.0;
    s.color *= 1.0 - 0.5 * damp;
    n = normalize(mix(n, face, damp * puddle * 0.92));
    s.normal = n;

    float smooth_part = 1.0 - mix(d.z, 0.05, damp), edge = 1.0 - max(dot(-look, n), 0.0), edge2 = edge * edge, grazing = edge2 * edge2 * edge;
    float mirror = (0.03 + 0.97 * grazing) * smooth_part * smooth_part;
#ifdef WET
    s.glow += mirrored_street(n, puddle * puddle * damp) * min(1.0, mirror * 1.7 + 0.10 * damp);
#else
    vec3 r = reflect(look, n);
    r.y = abs(r.y);
    if (hard) s.glow += sky(r, 5.0) * mirror * 0.6;
    s.glow += sky(r, 2.0) * (0.03 + 0.5 * grazing) * washed;
#endif
#endif
}

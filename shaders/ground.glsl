// Streets, pavements, lawns and sand, wet after rain. A picture of the whole city says what lies where: red street,
// green grass, blue sand, none of them paving; alpha: how much sky it sees past the houses. Where two meet, the larger part
// wins, so borders are sharp at any distance. Sand is always open: there alpha is 1 at the water's edge and 0.7 where no wave reaches.
#ifdef LEAN
#define EVEN
#endif
uniform sampler2D splat;
uniform sampler2DArray grounds = "assets/tex/grounds/";              // 0 asphalt, 1 pavement, 2 grass, 3 sand
uniform sampler2DArray ground_details = "assets/tex/ground_details/";        // normal x y, rough, puddles
uniform float wet = 0.0;
uniform sampler2D stones;                    // what each district paves its walks with
uniform sampler2D floors;                    // 1 m a pixel: the way of slabs and lanes, how near kerb and rim are: studio/city/floors.h
uniform vec2 terrazzo_sun = vec2(1e6);       // the middles of two that lie in squares
uniform vec2 terrazzo_star = vec2(1e6);

// 1 where `from` is less than `edge`, 0 where it is more, and between them as soft as a pixel is wide.
float within(float from, float edge, float sharp) { return clamp((edge - from) * sharp + 0.5, 0.0, 1.0); }

// Sixteen rays between two rings, and waves around them. Lines get as soft as a pixel is wide; two of them are neon.
vec2 twice(vec2 way) { return vec2(way.x * way.x - way.y * way.y, 2.0 * way.x * way.y); }              // as far round again
void lay_sun(inout Surface s, vec2 from) {
    float r = length(from), soft = fwidth(r) + 0.01, sharp = 0.5 / soft;
    vec2 eighth = twice(twice(twice(from / max(r, 0.001)))), sixteenth = twice(eighth);
    const vec3 CORAL = vec3(0.62, 0.17, 0.13), CREAM = vec3(0.70, 0.58, 0.42), GOLD = vec3(0.72, 0.38, 0.07), SEA = vec3(0.05, 0.32, 0.31);
    float ray = 0.075 * r * sixteenth.y, wave = r - 8.3 - 0.45 * (sixteenth.x * eighth.y + sixteenth.y * eighth.x);
    float inner = abs(r - 7.0), outer = abs(r - 10.0);
    vec3 c = mix(CREAM, CORAL, within(ray, 0.0, sharp));
    c = mix(c, GOLD, within(r, 2.4, sharp));
    c = mix(CREAM, c, within(r, 7.0, sharp));
    c = mix(SEA, c, within(wave, 0.0, sharp));
    c = mix(c, vec3(0.30, 0.20, 0.08), within(min(min(abs(r - 2.4), abs(wave)), min(inner, outer)), 0.04, sharp));
    s.color = mix(s.color, c * (0.55 + 0.9 * s.color.g), within(r, 10.0, sharp));
    s.glow = (vec3(3.0, 0.35, 1.3) * within(outer, 0.04, sharp) + vec3(0.3, 2.0, 2.4) * within(inner, 0.04, sharp)) * lamps;
}

// Slabs follow their block, streets themselves. Kerb, rim: m to them; lane: lanes to the right of the street's middle; stop: 0 where
// nobody drives, 0.1 where they do, up to 0.45 where they stop.
struct Floor { mat2 along; float kerb, rim, pattern, lane, stop; bool square, poured; };
Floor floor_here() {
    vec4 own = texelFetch(floors, ivec2(world.xz + vec2(728.0, 840.0)), 0);
#ifdef LEAN
    vec4 near = textureLod(floors, (world.xz + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0), 0.0);
#else
    vec4 near = blended(floors, world.xz + vec2(728.0, 840.0));
#endif
    vec2 turn = vec2(1.0 - own.r, own.r), t = turn * turn;                     // cosine and sine of a part of a quarter
    turn *= 1.5707963 - t * (0.6459641 - t * (0.0796926 - t * 0.0046818));
    return Floor(mat2(turn.x, turn.y, -turn.y, turn.x), near.g * 3.0, near.b * 3.0, floor(own.a * 4.0 + 0.5), near.b * 8.0 - 4.0, near.a, own.a > 0.95, near.a > 0.46 && near.g > 0.35);
}

float waves_across(vec2 at) { return (at.y + 0.34 * swing(at.x * 0.302)) / 1.7; }

// Two squares, one turned by an eighth: how far it is to the rim of the star that they make.
float star(vec2 p) { return min(max(p.x, p.y), 0.7071 * (p.x + p.y)); }

// Slabs lie behind a border, in their district's pattern. Returns how much of the dark stone lies there, and of the coloured one.
// Patterns end where they would flicker.
vec2 lay_slabs(Floor f, vec2 at, float pixel) {
    float sharp = 0.5 / (0.012 + 0.7 * pixel), far = clamp(1.5 - 1.67 * pixel, 0.0, 1.0);
    float rim = min(f.kerb, f.rim), dark = within(rim, 0.72, sharp) + 0.8 * within(abs(rim - 1.0), 0.05, sharp), green = 0.0;
    if (f.square) {                                  // panels of 6 m with a star in each
        vec2 panel = abs(fract(at / 6.0) - 0.5) * 6.0;
        float joint = 1.0 - within(max(panel.x, panel.y), 2.82, sharp), from = star(panel);
        float wreath = within(abs(from - 1.62), 0.15, sharp);
        dark = max(dark, max(joint, wreath));
        green = step(1.05, rim) * max(within(abs(from - 0.80), 0.30, sharp), within(6.0 - panel.x - panel.y, 0.75, sharp));
    } else if (rim > 1.05) {
        vec2 q = abs(fract(at * 0.5) - 0.5) * 2.0;
        float wave = abs(fract(waves_across(at)) - 0.5) * 1.7, from = star(q);
        vec2 stone = vec2(0.0), inlay = vec2(0.0);   // how far inside of each it is, in m, and how strong that shows
        if (f.pattern == 0.0) {                      // where people work: bands of brick round plain concrete
            vec2 yard = abs(fract(at / 6.0) - 0.5) * 6.0;
            stone = vec2(max(yard.x, yard.y) - 2.75, 0.8);
        }
        if (f.pattern == 1.0) stone = vec2(wave - 0.42, 0.72 * far);              // by the beach
        if (f.pattern == 2.0) {                      // old town and towers: stars
            stone = vec2(0.09 - abs(from - 0.52), 0.8 * far);
            inlay = vec2(0.24 - from, 0.7 * far);
        }
        if (f.pattern == 3.0) {                      // where people dance: diamonds
            stone = vec2(0.14 - abs(q.x + q.y - 0.72), 0.8 * far);
            inlay = vec2(0.36 - q.x - q.y, far);
        }
        dark = max(dark, stone.y * within(0.0, stone.x, sharp));
        green = inlay.y * within(0.0, inlay.x, sharp);
    }
    return vec2(min(dark, 1.0), green);
}

// Waves by the beach, and the dark bands everywhere, are of small stones in crooked rows, each of its own tone and a little tilted.
struct Stone { vec2 middle; float rim, lot; };       // rim: how many m off that is
Stone small_stone(vec2 p) {
    const float SIZE = 0.125;                        // m
    p += 0.014 * vec2(swing(p.y * 0.61), swing(p.x * 0.83));
    float row = floor(p.y / SIZE), shift = chance(vec3(row, 2.0, 7.0)), column = floor(p.x / SIZE + shift);
    vec2 middle = vec2(column + 0.5 - shift, row + 0.5) * SIZE, off = (p - middle) * (p - middle);
    return Stone(middle, SIZE * 0.5 - sqrt(length(off)), chance(vec3(column, row, 5.0)));
}

// Concrete: slabs of 6 m, each of its own tone, with joints of tar.
float lay_tarmac(vec2 p, float pixel) {
    vec2 slab = floor(p / 6.0), joint = 3.0 - abs(fract(p / 6.0) - 0.5) * 6.0;
    float far = clamp(1.4 - 1.2 * pixel, 0.0, 1.0), sharp = 0.5 / (0.015 + 0.7 * pixel), lot = chance(vec3(slab, 4.0));
    float stain = length(joint - vec2(1.0 + lot, 1.5)) + 0.25 * swing(p.x * 0.6) * swing(p.y * 0.7);
    return (1.62 + 0.34 * lot * far) * (1.0 - 0.55 * far * within(min(joint.x, joint.y), 0.035, sharp)) * (1.0 - 0.16 * step(0.55, lot) * smoothstep(1.1, 0.3, stain));
}

// Streets have been mended and driven on: patches along their way with seams of tar, drops of oil, cracks, and a dirty gutter. Tyres
// polish two tracks in each lane, engines drip between them, and where all brake the tracks are black.
// Returns how much light is left of the asphalt's.
float lay_street(Floor f, vec2 p, float pixel) {
    if (f.poured) return lay_tarmac(p, pixel);
    const vec2 PLOT = vec2(8.0, 3.3);                // m
    vec2 plot = floor(p / PLOT), in_plot = (fract(p / PLOT) - 0.5) * PLOT;
    float lot = chance(vec3(plot, 9.0)), other = fract(lot * 53.0), sharp = 0.5 / (0.02 + 0.7 * pixel), far = clamp(1.4 - 2.0 * pixel, 0.0, 1.0);
    vec2 off = abs(in_plot - vec2(other - 0.5, 0.4 * fract(lot * 17.0) - 0.2)) - vec2(0.7 + 1.9 * other, 0.45 + 0.6 * fract(lot * 31.0));
    float rim = max(off.x, off.y), mended = step(0.78, lot);
    float light = 1.0 - mended * far * ((other > 0.35 ? 0.34 : -0.16) * within(rim, 0.0, sharp) + 0.38 * within(abs(rim), 0.045, sharp));

    float aside = abs(abs(f.lane) - 1.0), driven = smoothstep(0.03, 0.09, f.stop), more = 0.7 + 0.3 * swing(world.x * 0.011 + world.z * 0.007);
    float tracks = smoothstep(0.17, 0.05, abs(aside - 0.30)), brakes = smoothstep(0.15, 0.42, f.stop);
    light *= 1.0 + driven * ((0.17 * more - 0.60 * brakes) * tracks - 0.36 * more * smoothstep(0.26, 0.02, aside));
#ifndef LEAN
    // A trench was dug here and there, and closed again in a strip.
    float dug = floor(p.x / 34.0), trench = chance(vec3(dug, 3.0, floor(p.y / 40.0))), beside = abs(f.lane - 3.2 * fract(trench * 29.0) + 1.6) - 0.16;
    light *= 1.0 - driven * far * step(0.5, trench) * (0.15 * within(beside, 0.0, sharp * 2.7) + 0.30 * within(abs(beside), 0.014, sharp * 2.7));
    float spot = length(in_plot - vec2(5.0 * other - 2.5, 0.6 - 1.2 * fract(lot * 23.0)));
    light *= 1.0 - 0.48 * far * step(lot, 0.26) * smoothstep(0.16 + 0.5 * other, 0.04, spot);
    float crack = abs(in_plot.y + 0.35 * sin(p.x * 0.9 + lot * 40.0) + 0.10 * sin(p.x * 4.3) + 0.04 * sin(p.x * 11.0));
    light *= 1.0 - 0.6 * far * step(0.40, lot) * step(lot, 0.66) * within(crack, 0.009, sharp);
#endif
    return light * (0.70 + 0.30 * smoothstep(0.15, 0.75, f.kerb));
}

#ifndef LEAN
// Petals and dry leaves that the wind has left, most of them along kerbs and walls.
void litter(inout Surface s, float kerb, float pixel) {
    vec2 p = world.xz * 3.2, cell = floor(p);
    float lot = chance(vec3(cell, 15.0)), other = fract(lot * 411.0), turn = lot * 97.0, sheltered = max(smoothstep(1.3, 0.2, kerb), smoothstep(0.9, 0.55, s.open));
    if (lot > 0.05 + 0.30 * sheltered) return;
    vec2 off = (fract(p) - 0.35 - 0.3 * vec2(fract(lot * 37.0), fract(lot * 91.0))) / 3.2;
    off = vec2(cos(turn) * off.x + sin(turn) * off.y, cos(turn) * off.y - sin(turn) * off.x);
    float leaf = length(off * vec2(1.0, 2.6 + off.x * 20.0)) - 0.025 - 0.03 * other;
    vec3 c = other < 0.45 ? vec3(0.30, 0.17, 0.07) : other < 0.75 ? vec3(0.46, 0.32, 0.10) : vec3(0.62, 0.10, 0.09);
    s.color = mix(s.color, c, within(leaf, 0.0, 0.5 / (0.004 + 0.7 * pixel)) * clamp(1.6 - 40.0 * pixel, 0.0, 1.0));
}
#endif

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

vec2 lapping(float tile, vec2 dx, vec2 dy) { return textureGrad(ground_details, vec3(world.xz / tile, 4.0), dx * 4.0 / tile, dy * 4.0 / tile).xy * 2.0 - 1.0; }

// The last of each wave runs up the sand as a thin sheet with a seam of foam. At the water's edge it looks as the sea does there.
// Returns how much of the sand it hides.
float wash(inout Surface s, vec2 dx, vec2 dy) {
    float off = max(39.0 - 40.0 * blended(splat, world.xz + vec2(728.0, 840.0)).a, 0.0), run = fract(waves_landed(world.xz)), back = 1.0 - run;
    float reach = 1.7 + 14.0 * run * back * back + 0.4 * swing(world.z * 0.083 + 0.3 * swing(world.x * 0.071)) + 0.2 * swing(world.z * 0.37 + world.x * 0.29);
    float deep = clamp(reach - off, 0.0, 1.0), hidden = deep * clamp(1.0 - 0.5 * off, 0.35, 1.0);
    vec3 look = (world - eye) / away, heaven_there = sky(vec3(look.x, abs(look.y) + 0.07 * (1.0 - lamps), look.z), 2.0);
#ifdef LEAN
    float lace = 0.5 + 0.6 * lapping(2.6, dx, dy).x;
#else
    float lace = 0.5 + 0.5 * lapping(2.6, dx, dy).x + 0.4 * lapping(7.0, dx, dy).y;
#endif
    float low = 1.0 - abs(look.y), low2 = low * low, mirror = (0.02 + 0.80 * low2 * low2 * low) * deep;
    float foam = max(within(abs(off - reach), 0.06 + 0.16 * lace * back, 6.0) * 0.8, foam_of_waves(world.xz, -off, lace) * deep * 0.85);
    s.color = mix(mix(s.color, SHALLOWEST, hidden), vec3(0.56 - 0.16 * lamps) * (0.55 + 0.55 * min(lace, 1.1)), foam) * (1.0 - mirror);
    s.glow += heaven_there * mirror;
    return hidden;
}

void surface(inout Surface s) {
    vec4 part = texture(splat, (world.xz + vec2(728.0, 840.0)) / vec2(1456.0, 1680.0));
#ifdef BEACH
    const float layer = 3.0;
#else
    float paved = 1.0 - part.r - part.g - part.b, most = max(max(part.r, part.g), max(part.b, paved));
    float layer = part.r == most ? 0.0 : part.g == most ? 2.0 : part.b == most ? 3.0 : 1.0;
#endif
    float tile = layer == 0.0 ? 6.0 : layer == 2.0 ? 3.0 : 4.0;
    // Steps of the pictures follow the ground, not the leap from one tile size to the next.
    vec2 at = vec2(world.x, -world.z), dx = dFdx(at) / tile, dy = dFdy(at) / tile;
    vec3 stone = vec3(1.0);
    float mosaic = 0.0, kerb = 3.0, pixel = max(length(dx), length(dy)) * tile;      // how plainly small stones are seen; m to the kerb; m that a pixel covers
    vec2 tilt = vec2(0.0);
#ifdef TERRAZZO
    vec2 from = world.xz - terrazzo_sun, other_star = world.xz - terrazzo_star;
    if (dot(other_star, other_star) < dot(from, from)) from = other_star;
#endif
    if (layer < 1.5) {
        Floor f = floor_here();
        vec2 along = f.along * at;
        kerb = f.kerb;
        if (layer == 0.0) stone = vec3(lay_street(f, along, pixel));
        else {
            vec2 laid = lay_slabs(f, along, pixel);
            float light = 1.0;
            vec3 pale = linear(texelFetch(stones, ivec2(world.xz + vec2(728.0, 840.0)) / 4, 0).rgb), deep = pale * vec3(0.50, 0.40, 0.38);
            const vec3 SEA_GREEN = vec3(0.14, 0.50, 0.47);
#ifndef LEAN
            bool waves = f.pattern == 1.0 && !f.square;
            if (waves || laid.x + laid.y > 0.5) {
                Stone small = small_stone(along);
                mosaic = clamp(1.8 - 18.0 * pixel, 0.0, 1.0);
                if (waves) {                         // coral and sea green in turn
                    vec2 there = mix(along, small.middle, mosaic);
                    laid = lay_slabs(f, there, pixel);
                    if (min(f.kerb, f.rim) > 1.05 && fract(floor(waves_across(there)) * 0.5) > 0.25) deep = SEA_GREEN;
                }
                light = mix(1.0, (0.93 + 0.30 * small.lot) * (1.0 - 0.55 * within(small.rim, 0.005, 0.5 / (0.003 + 0.7 * pixel))), mosaic);
                tilt = (vec2(small.lot, fract(small.lot * 13.0)) - 0.5) * 0.16 * mosaic;
            }
#endif
            stone = mix(mix(pale, deep, laid.x), SEA_GREEN * (0.4 + 0.7 * pale), 0.9 * laid.y) * light;
            at = along, dx = f.along * dx, dy = f.along * dy;
        }
    }
    at /= tile;
    float washed = layer == 3.0 ? smoothstep(0.855, 0.910, part.a + 0.016 * swing(time * 0.1 + world.x * 0.0095)) : 0.0;      // as often as waves come
    s.open = layer == 3.0 ? 1.0 : part.a;
#ifndef LEAN
    vec4 d = textureGrad(ground_details, vec3(at, layer), dx, dy);
    vec3 look = normalize(world - eye);
    if (layer == 2.0) at += vec2(look.x, -look.z) * ((d.w - 0.5) * 0.045 / (max(-look.y, 0.22) * tile));      // blades stand up
#endif
    vec4 c = textureGrad(grounds, vec3(at, layer), dx, dy);
#ifdef LEAN
    float patches = swing(world.x * 0.0207 + world.z * 0.0091) * swing(world.z * 0.0175 - world.x * 0.0063);
    s.color = linear(c.rgb) * (layer == 0.0 ? 2.2 : layer == 3.0 ? 0.84 : 1.0) * (1.0 + (layer == 3.0 ? 0.10 : 0.05) * patches) * (layer < 1.5 ? 1.0 - 0.3 * wet : 1.0) * stone * (1.0 - 0.38 * washed);
#ifdef TERRAZZO
    if (dot(from, from) < 110.0 && layer == 1.0) lay_sun(s, from);
#endif
#ifdef SHORE
    if (layer == 3.0 && part.a > 0.85) wash(s, dx, dy);
#endif
    if (layer == 2.0) {
        s.color = worn(s.color * mown((world - eye) / away), part.g, c.g);
        s.glow += s.color * vec3(0.10, 0.16, 0.22) * lamps;
    }
#else
    if (layer == 0.0) c.rgb = dot(c.rgb, vec3(0.3, 0.5, 0.2)) * vec3(0.98, 0.99, 1.04);         // packed pictures turn dark grey into specks of all colours
    if (mosaic > 0.0) c.rgb = mix(c.rgb, textureLod(grounds, vec3(at, layer), 7.0).rgb, mosaic);          // without their joints

    // Patches of a lawn must not come back every 3 m, nor those of a street that is seen from above.
    float other = layer == 2.0 ? 0.5 * smoothstep(8.0, 40.0, away) : layer == 0.0 ? 0.6 * smoothstep(15.0, 60.0, away) : layer == 3.0 ? 0.5 * smoothstep(7.0, 25.0, away) : 0.0;
    if (other > 0.0) {
        const mat2 OTHER = mat2(0.29, 0.17, -0.17, 0.29);
        c = mix(c, textureGrad(grounds, vec3(OTHER * at, layer), OTHER * dx, OTHER * dy), other);
    }
    float wide = texture(ground_details, vec3(world.xz * 0.023, 0.0)).w - 0.45;      // large patches, so that the tile cannot be seen from the air
    s.color = linear(c.rgb) * (layer == 0.0 ? 2.2 : layer == 3.0 ? 0.84 : 1.0) * (1.0 + (layer > 1.5 ? 0.16 : 0.22) * wide);
    if (layer == 0.0) s.color *= stone;
    s.color *= 1.0 - 0.38 * washed;
    float under = 0.0;
#ifdef SHORE
    if (layer == 3.0 && part.a > 0.85) under = wash(s, dx, dy);
#endif
    if (layer == 1.0) {
        vec2 trodden = world.xz * 2.2, speck = floor(trodden);               // chewing gum, years of it
        float lot = chance(vec3(speck, 11.0)), off = length(fract(trodden) - 0.3 - 0.4 * vec2(fract(lot * 37.0), fract(lot * 91.0)));
        s.color *= 1.0 - 0.28 * step(0.80, lot) * smoothstep(0.09, 0.05, off) * smoothstep(18.0, 7.0, away);
        vec2 slab = floor(at * tile * 2.0), in_slab = abs(fract(at * tile) - 0.5);
        float tone = chance(vec3(slab, 5.0)), other_lot = chance(vec3(floor(at * tile), 6.0)), lid = max(in_slab.x - 0.30, in_slab.y - 0.21), near_by = smoothstep(26.0, 12.0, away);
        s.color *= stone * mix(0.86 + 0.24 * tone - 0.16 * step(0.93, fract(tone * 7.0)), 0.97, mosaic);
        s.color *= 1.0 - step(other_lot, 0.012) * near_by * (0.45 * step(lid, 0.0) + 0.4 * step(abs(lid), 0.012));          // where water and wires run
#ifdef TERRAZZO
        if (dot(from, from) < 110.0) lay_sun(s, from);
#endif
    }
    if (layer == 2.0) {
        s.color = worn(s.color * mown(look), part.g, c.g);
        s.glow += s.color * vec3(0.10, 0.16, 0.22) * lamps;                  // dew under the city's sky, or by night a lawn is a hole
    }
    if (layer < 2.5) litter(s, kerb, pixel);
    vec2 slope = (d.xy * 2.0 - 1.0) * (1.0 - under) * (1.0 - mosaic) + tilt;
    if (layer == 3.0) slope += (texture(ground_details, vec3(world.xz / 31.0, 3.0)).xy * 2.0 - 1.0) * (1.0 - washed) * 0.6;          // low dunes, of the same form
    vec3 face = normal, n = normalize(face + vec3(slope.x, 0.0, -slope.y));
    bool street = layer == 0.0, hard = layer < 1.5;
    float puddle = hard ? clamp(d.w + wide * 0.5, 0.0, 1.0) : 0.0;
    float damp = hard ? wet * (street ? 0.5 + 0.5 * puddle : 0.4 + 0.5 * puddle) : 0.0;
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
    s.glow += sky(r, 2.0) * (0.03 + 0.5 * grazing) * washed * (1.0 - under);
#endif
#endif
}

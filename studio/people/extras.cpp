/*
 * Shapes hats, glasses, beards, jewellery and a belt as distance fields, negative inside, and
 * wraps each in a Part with its box, colour and roughness. on_head serves those placed in head
 * space: it converts the point, calls the form with it and with its folded copy, and scales the
 * distance back. Beard and headband do that conversion themselves, while chain, headphones and
 * belt stay in body coordinates. Paint functions get the point in body space, so those that test
 * for places on the head convert it again.
 */
#include "studio/people/wardrobe.h"

// Hats, glasses, gold. Places are in head centimetres, as in Figure::head.

namespace {

// Turns two corners in head centimetres into the corner and size that a Box holds. low must be the
// smaller on each axis, or the size turns negative.
Box face_box(const Figure& body, Vec3 low, Vec3 high) {
    const Vec3 a = body.from_face(low);
    return {a, body.from_face(high) - a};
}

Part on_head(Body body, const std::string& mesh, const std::function<float(Vec3 p, Vec3 q)>& form, Vec3 low, Vec3 high,
    Color color, float share, float rough, float metal, float cell) {
    // The form sees p as it is and q folded, so a shape written once for q appears on both sides,
    // while p serves what crosses the middle or differs between the sides. Multiplying by cm is
    // needed because the form returns head centimetres.
    Part part = trim_part(mesh, [body, form](Vec3 point) {
        const Vec3 p = body->in_face(point);
        return form(p, folded(p)) * body->cm;
    }, face_box(*body, low, high), color, share, rough, metal);
    part.on_head = true, part.cell = cell;
    part.fine = [](Vec3) { return 1.0f; };
    return part;
}

// Weave of straw, knitted wool: small humps in two directions.
float weave(Vec3 p, float size) { return std::sin(p.x / size) * std::sin(p.y / size + p.z / size); }

}  // namespace

std::vector<Part> glasses(Body body, Glasses kind, const std::string& lens, const std::string& frame, Color lens_color,
    Color frame_color) {
    const auto rim = [kind](Vec3 q) {    // distance to the outline of a lens
        // Static, because rim runs for each point asked about and the outlines needn't be built
        // again.
        static const std::vector<Vec2> DROP{{0.95f, 1.35f}, {4.9f, 1.45f}, {5.5f, 0.6f}, {5.0f, -1.3f}, {3.9f, -2.25f},
            {2.4f, -2.0f}, {1.2f, -0.6f}};
        static const std::vector<Vec2> BOX{{0.95f, 1.15f}, {5.6f, 1.45f}, {5.5f, -0.2f}, {4.7f, -1.45f}, {1.9f, -1.45f}, {1.1f, -0.5f}};
        // Taking off 0.25 widens the outline and rounds its corners.
        return outline(kind == AVIATORS ? DROP : BOX, q.x, q.y) - 0.25f;
    };
    // Zero on the curved sheet the lenses lie in: z is 9.35 in the middle and about 8.2 where x is
    // 5.
    const auto bow = [](Vec3 q) { return q.z - (9.35f - 0.045f * q.x * q.x); };    // they bend around the face
    std::vector<Part> parts;
    // The glass stops 0.08 inside the outline. The wire reaches at least 0.17 to either side of
    // it, so the edge is hidden in the frame.
    parts.push_back(on_head(body, lens, [=](Vec3, Vec3 q) { return std::max(rim(q) + 0.08f, std::abs(bow(q)) - 0.10f); },
        {-6.6f, -3.4f, 6.8f}, {6.6f, 2.6f, 10.2f}, lens_color, 0.016f, 0.10f, 0.1f, 0.0014f));
    const float wire = kind == AVIATORS ? 0.17f : 0.32f;
    parts.push_back(on_head(body, frame, [=](Vec3 p, Vec3 q) {
        const float around = rim(q), off = bow(q);
        // Outline and sheet are both zero along one curve, and this makes a round wire about it.
        float d = std::sqrt(around * around + off * off) - wire;
        // The bridge crosses the middle and so uses p; the arms that run back to the ears use q
        // and come out twice.
        d = std::min(d, tube(p, {-1.0f, 0.75f, 9.4f}, {1.0f, 0.75f, 9.4f}, wire));
        if (kind == AVIATORS) d = std::min(d, tube(p, {-1.6f, 1.65f, 9.35f}, {1.6f, 1.65f, 9.35f}, wire));
        d = std::min(d, tube(q, {5.9f, 0.9f, 7.9f}, {7.75f, 1.0f, 6.3f}, wire * 0.9f));
        return std::min(d, tube(q, {7.75f, 1.0f, 6.3f}, {7.7f, 0.6f, -1.6f}, wire * 0.9f));
    }, {-8.6f, -3.4f, -2.4f}, {8.6f, 2.8f, 10.2f}, frame_color, 0.034f, 0.35f, kind == AVIATORS ? 0.35f : 0.0f, 0.0013f));
    return parts;
}

Part moustache(Body body, const Looks& looks, float size, const std::string& mesh, const std::string& material) {
    Part part = on_head(body, mesh, [size](Vec3 p, Vec3 q) {
        // Two tubes, from the middle to the corner of the mouth and from there down to a thin tip.
        // size also lowers the tip: 1.3 puts it at -9.23, just above the box's lower end at -9.5.
        float d = tube(q, {0.35f, -5.25f, 10.15f}, {2.0f, -5.75f, 9.35f}, 0.42f * size, 0.46f * size);
        d = join(d, tube(q, {2.0f, -5.75f, 9.35f}, {3.3f, -7.1f * size, 8.1f}, 0.42f * size, 0.16f), 0.3f);
        return d + 0.06f * noise({p.x * 6, p.y * 2, p.z * 2});
    }, {-4.6f, -9.5f, 6.5f}, {4.6f, -4.0f, 11.5f}, {}, 0.014f, 0.9f, 0, 0.0016f);
    part.material = material, part.hair = true;
    part.paint = [looks](Vec3 p, Vec3) { return hair_color(looks, {p.y, p.x * 0.4f, p.z}); };
    return part;
}

Part beard(Body body, const Looks& looks, float length, const std::string& mesh, const std::string& material) {
    Part part = trim_part(mesh, [=](Vec3 point) {
        const Vec3 p = body->in_face(point), q = folded(p);
        // Growth begins below -4.6 and is full at -6.4. Towards the cheeks that line climbs: where
        // x is 8 it is 1.4 higher. The second factor lets the beard fade out towards the back of
        // the head.
        float grows = step_up(-4.6f, -6.4f, p.y - 0.28f * std::max(0.0f, q.x - 3)) * step_up(-1.5f, 0.5f, p.z + 0.1f * q.x);
        const Vec3 mouth = (p - Vec3{0, -6.6f, 9}) / Vec3{2.5f, 1.15f, 4};
        // Keeps the mouth free: the scaled distance is 1 on the edge of an ellipsoid, and hair
        // fades in from 0.85 to 1.15. The :: is needed because the parameter length hides the
        // function.
        grows *= step_up(0.85f, 1.15f, ::length(mouth));
        const float strands = 0.10f * noise({p.x * 5, p.y * 1.2f, p.z * 2});
        // Without growth the surface sinks 1.2 below the skin and so vanishes. With full growth it
        // stands 0.25 above, plus length towards the chin: 1.85 at a height of -11 if length is
        // 1.6.
        return (body->head(point) / body->cm - lerp(-1.2f, 0.25f + length * step_up(-6, -11, p.y), grows) + strands) * body->cm * 0.85f;
    }, face_box(*body, {-8, -16 - length, -3}, {8, -3, 13}), {}, 0.045f, 0.9f, 0);
    part.on_head = true, part.material = material, part.hair = true;
    part.fine = [](Vec3) { return 1.0f; };
    part.paint = [looks](Vec3 p, Vec3) { return hair_color(looks, p); };
    return part;
}

Part chain(Body body, float hangs, float thick, const std::string& mesh, const std::string& material, Field over) {
    // Noted before the next line puts the skin in place of an empty over.
    const bool cloth = over != nullptr;
    if (!over) over = [body](Vec3 p) { return body->skin(p); };
    Part part = trim_part(mesh, [=](Vec3 p) {
        // A ring around the neck that lies on the chest: pushed out to the skin wherever it hangs.
        const float front = step_up(-0.02f, 0.07f, p.z), y = 1.492f - hangs * front + 0.35f * std::abs(p.x) * front;
        // Cloth makes the shoulders level, where a height is no line: there a funnel round the neck cuts it.
        const float funnel = length(Vec2{p.x, p.z + 0.01f}) - p.y + lerp(1.440f, y - 0.095f, front);
        // The middle of the chain keeps 1.4 thicknesses from the surface and its radius is one, so
        // for 0.003 a gap of 1.2 mm remains and the links don't sink in.
        const float off = cloth ? 0.7f * funnel : p.y - y, skin = over(p) - thick * 1.4f;
        return (std::sqrt(off * off * 0.75f + skin * skin) - thick) * 0.8f;
    }, {{-0.14f, 1.34f, -0.12f}, {0.28f, 0.23f, 0.26f}}, {}, 0.070f, 0.32f, 0.35f);
    // The sine runs through 110 rounds on the way about the neck, and brightness swings between
    // 0.64 and 1.
    part.paint = [](Vec3 p, Vec3) { return hex(0xffd35c) * (0.82f + 0.18f * std::sin(std::atan2(p.x, p.z + 0.01f) * 110)); };        // links
    part.material = material, part.cell = 0.0022f;
    part.fine = [](Vec3) { return 1.0f; };
    return part;
}

Part earrings(Body body, float radius, const std::string& mesh, const std::string& material) {
    Part part = on_head(body, mesh, [=](Vec3, Vec3 q) {
        // The middle drops with the radius, so the top of the ring stays at the ear lobe, -3.7: a
        // radius of 1.3 puts the middle at -5.0.
        const Vec3 r = q - Vec3{7.75f, -3.7f - radius, -0.8f};
        return torus({r.y, r.x, r.z}, radius, 0.14f);
    }, {-9, -4.5f - 2 * radius, -1.2f - radius}, {9, -3.2f, radius}, hex(0xf6cc58), 0.020f, 0.30f, 0.35f, 0.0014f);
    part.material = material;
    return part;
}

Part straw_hat(Body body) {
    Part part = on_head(body, "Hat", [](Vec3 p, Vec3) {
        const Vec3 r = p - Vec3{0, 5.2f, -1.2f}, flat{r.x / 0.90f, 0, r.z};
        // Lifts the brim at the sides and lowers it in front and behind: 1.2 up where x is 10, 0.6
        // down where z is 10.
        const float out = length(flat), droop = 0.012f * (r.x * r.x - r.z * r.z * 0.5f);
        float crown = std::max(out - (9.6f - 0.10f * r.y), r.y - 7.6f + 0.5f * std::exp(-r.x * r.x * 0.25f));    // pinched top
        crown = cut_off(crown, -r.y - 0.3f, 0.3f);
        const float brim = std::max(std::abs(r.y - 0.3f - droop) - 0.26f, out - 15.5f);
        return join(crown, brim, 0.5f) * 0.85f;
    }, {-15, 3, -18}, {15, 14, 16}, {}, 0.085f, 0.85f, 0, 0.0038f);
    part.paint = [body](Vec3 point, Vec3) {
        const Vec3 p = body->in_face(point);
        // The limit of 10.8 is for the brim, whose raised sides reach the height of the band:
        // where x is 13 it lies at about 7.5 and has to stay straw.
        const bool band = p.y > 5.9f && p.y < 7.9f && length(Vec2{p.x, p.z + 1.2f}) < 10.8f;
        return band ? hex(0x2b1d2e) : mixed(hex(0xe8d5a6), hex(0xc7a970), 0.5f + 0.5f * weave(p, 0.22f));
    };
    return part;
}

Part police_cap(Body body) {
    Part part = on_head(body, "Cap", [](Vec3 p, Vec3) {
        // The tilt raises the front, by 1.4 where z is 10; band and crown use it, the visor
        // doesn't.
        const Vec3 r = p - Vec3{0, 5.6f, -1.0f}, tilted{r.x, r.y - 0.14f * r.z, r.z};
        const float out = length(Vec2{r.x / 0.90f, r.z});
        const float band = std::max(out - 9.9f, std::abs(tilted.y - 1.1f) - 1.6f);
        const float crown = ball(tilted - Vec3{0, 3.9f, 0.5f}, {11.6f, 2.5f, 12.8f});    // eight corners make it round enough
        float d = join(band, crown, 0.8f);
        const Vec3 v = r - Vec3{0, -0.2f, 6.5f};
        const float visor = std::max(std::abs(v.y + 0.22f * v.z + 0.035f * v.x * v.x) - 0.26f, ball({v.x, 0, v.z}, {8.2f, 5, 7.2f}));
        // Cuts the visor off behind 1.8, or its disc would run on into the forehead.
        return join(d, std::max(visor, 1.8f - v.z), 0.15f);
    }, {-13.5f, 1.0f, -16}, {13.5f, 14, 16}, {}, 0.075f, 0.6f, 0, 0.0035f);
    part.paint = [body](Vec3 point, Vec3) {
        const Vec3 p = body->in_face(point);
        const float badge = length(Vec2{p.x, (p.y - 9.2f) * 0.8f}) - 1.25f;
        // Tested first, since the colours below would otherwise claim the badge's place.
        if (p.z > 6 && badge < 0) return hex(0xe0bd55);
        if (p.y < 6.4f && p.z > 7.5f) return hex(0x101014);
        return p.y < 8.0f ? hex(0x14161f) : hex(0x232b45);
    };
    return part;
}

Part helmet(Body body, bool goggles) {
    Part part = on_head(body, "Helmet", [goggles](Vec3 p, Vec3 q) {
        float d = ball(p - Vec3{0, 3.4f, -1.2f}, {9.9f, 10.4f, 12.0f});
        // The edge is high over the face and falls to -3.6 behind, to cover the neck. The min with
        // 3.6 stops its climb where it is used.
        const float rim = p.z > 1 ? 3.4f + 0.10f * std::max(0.0f, p.z - 6) : -3.6f + 1.4f * std::max(0.0f, p.z + 1.5f);
        d = cut_off(d, std::min(rim, 3.6f) - p.y, 0.5f);
        // A slightly larger shell, kept to a strip from 0.1 to 0.8 above the edge, makes the lip.
        d = join(d, std::max(ball(p - Vec3{0, 3.4f, -1.2f}, {10.6f, 11.0f, 12.7f}),
            std::abs(p.y - std::min(rim, 3.6f) - 0.45f) - 0.35f), 0.3f);
        d = std::min(d, std::max(std::abs(ball(p - Vec3{0, -1.0f, 0.5f}, {8.2f, 12.3f, 10.0f})) - 0.22f,
            std::max(std::abs(p.z - 0.4f) - 0.7f, p.y - 3)));    // strap
        if (goggles) {
            d = join(d, std::max(std::abs(ball(p - Vec3{0, 3.4f, -1.2f}, {10.6f, 11.0f, 12.9f})) - 0.4f,
                std::abs(p.y - 6.6f) - 0.9f), 0.2f);
            d = join(d, block(q - Vec3{3.0f, 6.9f, 9.9f}, {3.1f, 1.9f, 1.6f}, 1.0f), 0.3f);
        }
        return d;
    }, {-12, -14.5f, -15}, {12, 15, 13.5f}, {}, 0.085f, 0.7f, 0, 0.0035f);
    part.paint = [body](Vec3 point, Vec3) {
        const Vec3 p = body->in_face(point);
        if (p.z > 10.1f && std::abs(p.y - 6.9f) < 1.35f && std::abs(p.x) < 5.6f) return hex(0x30404a);
        return mixed(hex(0x20242a), hex(0x343a42), 0.5f + 0.5f * noise(p * 2.0f));
    };
    return part;
}

Part headphones(Body body) {    // around the neck, for when nobody talks
    Part part = trim_part("Headphones", [body](Vec3 p) {
        // Shrinking z behind the neck makes the ring reach further there, about 0.108 instead of
        // 0.086.
        const Vec3 q = folded(p), r = (p - Vec3{0, 1.490f, -0.012f}) * Vec3{1, 1, p.z < -0.012f ? 0.80f : 1.0f};    // over the collar
        const float around = std::sqrt(r.x * r.x + r.z * r.z);
        // The ring leans, higher behind than in front, and is cut open beyond 0.045, where the
        // cups take over.
        float d = std::max(std::sqrt((around - 0.086f) * (around - 0.086f) +
            (r.y + 0.30f * r.z) * (r.y + 0.30f * r.z)) - 0.0065f, r.z - 0.045f);
        // Each cup is a short cylinder along way: off is the distance from that axis and along the
        // position on it.
        const Vec3 cup = q - Vec3{0.070f, 1.468f, 0.062f}, way = unit(Vec3{0.75f, 0.15f, 0.65f});
        const float along = dot(cup, way), off = length(cup - way * along);
        return join(d, std::max(off - 0.034f, std::abs(along) - 0.013f) - 0.004f, 0.006f);
    }, {{-0.14f, 1.40f, -0.15f}, {0.28f, 0.17f, 0.30f}}, {}, 0.05f, 0.5f, 0);
    // Orange goes on the faces that look back along way, towards the neck; copysign mirrors that
    // direction for the other side.
    part.paint = [](Vec3 p, Vec3 n) { return p.z > 0.03f && dot(n, unit(Vec3{std::copysign(0.75f, p.x), 0.15f,
        0.65f})) < -0.4f ? hex(0xd8582a) : hex(0x26262b); };
    return part;
}

Part headband(Body body, Color color) {
    Part part = trim_part("Headband", [body](Vec3 point) {
        const Vec3 p = body->in_face(point);
        const float on = body->head(point) / body->cm - lerp(0.75f, 0.15f, step_up(3.0f, 6.5f, p.z));          // over the hair, and tight on the forehead
        // The band is 0.4 thick to either side of on, so at the forehead it begins 0.25 under the
        // surface and leaves no gap.
        float d = std::max(std::abs(on) - 0.4f, std::abs(p.y - 5.2f + 0.12f * (p.z - 4)) - 1.5f);
        d = join(d, tube(p, {0.5f, 4.0f, -11.9f}, {1.9f, -2.5f, -13.6f}, 0.9f, 0.35f), 0.3f);    // the knot's tails
        return join(d, tube(p, {-0.5f, 4.0f, -11.9f}, {-1.2f, -4.0f, -13.4f}, 0.9f, 0.35f), 0.3f) * body->cm;
    }, face_box(*body, {-10, -6, -15}, {10, 8.5f, 12}), color, 0.045f, 0.85f, 0);
    part.on_head = true;
    part.fine = [](Vec3) { return 1.0f; };
    return part;
}

Part cigar(Body body) {
    Part part = on_head(body, "Cigar", [](Vec3 p, Vec3) { return tube(p, {-1.5f, -6.5f, 8.6f}, {-3.1f, -6.7f, 15.8f}, 0.48f, 0.62f); },
                        {-5, -8.5f, 7}, {0, -5, 17.5f}, {}, 0.008f, 0.85f, 0, 0.0018f);
    part.paint = [body](Vec3 point, Vec3) {
        const float z = body->in_face(point).z;
        // From the tip backwards: ash, ember, paper ring, leaf. Ash has to be tested before the
        // ember, whose condition holds there too.
        return z > 15.2f ? hex(0xb8aca0) : z > 14.8f ? hex(0xe2602a) : z > 10.4f && z < 11.4f ? hex(0xc8a23c) : hex(0x5a3a24);
    };
    return part;
}

Part belt(Body, Field over, float low, float high, Color color, bool holster) {
    // The box goes 0.16 below low because holster and stick hang to about 0.13 beneath it. over
    // has to be given: there is no fallback to the skin as in chain.
    Part part = trim_part("Belt", [=](Vec3 p) {
        const float on = over(p);
        // Reaches from half a millimetre inside the garment to about a centimetre outside, between
        // low and high.
        float d = std::max(std::abs(on - 0.005f) - 0.0055f, std::max(p.y - high, low - p.y));
        if (!holster) return d;
        d = join(d, block(p - Vec3{-0.196f, low - 0.035f, -0.015f}, {0.020f, 0.085f, 0.034f}, 0.010f), 0.006f);    // on the right hip
        // Three pouches that follow the curve of the belly: z is 0.100 where x is -0.09 and 0.078
        // where x is 0.135.
        for (const float x : {-0.09f, 0.075f, 0.135f}) d = join(d, block(p - Vec3{x, (low + high) / 2 - 0.008f,
            0.118f - 2.2f * x * x}, {0.024f, 0.034f, 0.018f}, 0.007f), 0.004f);
        return join(d, tube(p, {0.198f, low - 0.12f, -0.03f}, {0.196f, high, -0.02f}, 0.014f), 0.004f);               // and a stick on the left
    }, {{-0.26f, low - 0.16f, -0.20f}, {0.52f, high - low + 0.20f, 0.42f}}, color, 0.055f, 0.55f, 0);
    part.cell = 0.0032f;
    // The buckle is paint alone: a narrow strip in the middle of the front, above low.
    part.paint = [=](Vec3 p, Vec3) { return std::abs(p.x) < 0.024f && p.z > 0.05f &&
        p.y > low ? hex(0xc9ad62) : color * (1 + 0.08f * noise(p * 90.0f)); };
    return part;
}

/*
 * Builds playable people as lists of parts and files the recipes that turn them into models. A
 * shape is a function from a point to a signed distance, negative inside, so std::min joins two
 * shapes and std::max keeps what they share. hero() starts a person from a Figure, then clothes
 * follow from the skin outwards, because an outer layer takes the field of the one beneath. worn()
 * pairs such a field with a paint, a function from point and normal to a color. Points are in
 * metres, y up and +z to the front, and the closures hold the body by value, so they outlive the
 * function that made them.
 */
#include "studio/people/cast.h"
#include "studio/people/strands.h"
#include "studio/studio.h"

// The people that a player can be.

namespace {

// A goalkeeper's mask of the seventies: a shell before the face with holes to breathe.
Field hockey_mask(Body body) {
    // Everything inside is written in the face's own measure, which in_face() gives; the last line
    // multiplies by body->cm to make it a distance in the point's units again.
    return [body](Vec3 point) {
        const Vec3 p = body->in_face(point), q = folded(p);
        float shell = ball(p - Vec3{0, -1.6f, 0.2f}, {8.0f, 11.2f, 11.0f});
        shell = join(shell, tube(p, {0, -2.0f, 10.4f}, {0, 1.5f, 10.6f}, 0.9f, 0.5f), 1.6f);        // nose ridge
        shell = join(shell, ball(p - Vec3{0, -9.5f, 7.2f}, {3.4f, 2.4f, 2.6f}), 2.0f);
        // Only what lies in front of z = 2.4 stays, so the closed shell becomes a mask open at the
        // back.
        float d = std::max(shell, 2.4f - p.z);
        // The rim curves: in the middle the mask reaches from y = -11.5 to 7.7, but at x = 6 the
        // term 0.05 * 36 takes 1.8 off both ends, leaving -9.7 to 5.9.
        d = cut_off(d, std::abs(p.y + 1.9f) - 9.6f + 0.05f * q.x * q.x, 0.3f);
        // The ball is 8 deep around z = 9, so it goes right through the front of the shell and
        // leaves a real opening.
        d = without(d, ball(q - Vec3{3.3f, 0.1f, 9}, {1.65f, 0.95f, 8}), 0.15f);                    // eyes
        // The strap is a layer from 0.59 to 0.91 off the head and 1.6 high. Its middle climbs
        // towards the back: y = 2.2 at z = 2.6, 3.2 at z = -7.4.
        const float strap = std::max(std::abs(body->head(point) / body->cm - 0.75f) - 0.16f,
            std::abs(p.y - 2.2f - 0.10f * (2.6f - p.z)) - 0.8f);
        // The strap ends at z = 3.4 while the shell begins at 2.4; this overlap of 1 holds the two
        // together.
        d = std::min(d, std::max(strap, p.z - 3.4f));
        return d * body->cm;
    };
}

Part mask_part(Body body) {
    Part part = trim_part("Mask", hockey_mask(body), HEAD_BOX, {}, 0.085f, 0.42f, 0);
    part.on_head = true, part.sharp = 2.4f, part.cell = 0.0026f;
    part.fine = [](Vec3) { return 1.0f; };
    part.paint = [body](Vec3 point, Vec3) {
        const Vec3 p = body->in_face(point), q = folded(p);
        Color c = mixed(hex(0xe9e2cf), hex(0xb9ac90), 0.5f + 0.5f * noise(p * 0.9f));
        c = mixed(c, hex(0x8a7c62), step_up(0.35f, 0.75f, noise(p * 3.1f)) * 0.5f);                 // scuffs
        // Two outlines joined: a wedge pointing down the forehead, of which only the half at
        // positive x is written because q is folded, and a triangle on the cheek. The wedge starts
        // at 8.2, above the rim at 7.7, so the paint runs out over the edge.
        const float chevron = std::min(outline({{0, 8.2f}, {1.0f, 8.2f}, {0, 4.0f}}, q.x, p.y),
                                       outline({{3.4f, -4.2f}, {6.4f, -3.0f}, {6.4f, -4.4f}}, q.x, p.y));
        c = mixed(c, hex(0xa32626), step_up(0.06f, -0.06f, chevron) * (0.75f + 0.25f * noise(p * 4.0f)));
        // These holes are paint and not shape; only the eyes are cut. The distance ignores z, so a
        // dot colors whatever lies behind it too, until the edge test at the end overrides that.
        // The edges of step_up are given in falling order, hence full color inside r - 0.05 and
        // none beyond r + 0.07.
        const auto hole = [&](float x, float y, float r) {
            c = mixed(c, hex(0x14100e), step_up(r + 0.07f, r - 0.05f, length(Vec2{q.x - x, p.y - y})));
        };
        for (const float x : {1.3f, 3.2f}) for (const float y : {-5.2f, -7.0f, -8.8f}) hole(x, y, 0.30f);
        // A bow across the forehead that sinks outwards: y = 5.4 at x = 0, 5.11 at 1.9 and 4.24 at
        // 3.8.
        for (const float x : {0.0f, 1.9f, 3.8f}) hole(x, 5.4f - 0.08f * x * x, 0.28f);
        hole(2.3f, -3.2f, 0.26f), hole(5.2f, -3.8f, 0.28f);
        // Dark wins over all paint before it, on the inner face close to the head and on
        // everything behind z = 3, which takes in the strap.
        const bool edge = body->head(point) < 0.0028f || p.z < 3.0f;
        return edge ? hex(0x2a211c) : c;
    };
    return part;
}

using Paint = std::function<Color(Vec3, Vec3)>;

Paint plain(Color color) { return [=](Vec3 p, Vec3) { return color * (1 + 0.03f * noise(p * 320.0f)); }; }
// The coarse noise at 13 multiplies the finer one at 55, so patches of strong grain alternate with
// calm ones. Where the noise is zero the leather is 30 % worn.
Paint leather(Color dark, Color worn) { return [=](Vec3 p, Vec3) { return mixed(dark, worn,
    0.30f + 0.40f * noise(p * 55.0f) * noise(p * 13.0f) + 0.15f * noise(p * 160.0f)); }; }
Paint denim(Color blue, Color pale) {
    return [=](Vec3 p, Vec3 n) {
        const Vec3 q = folded(p);
        // Faded thighs: strongest at x = 0.11 and down to 1/e some 56 mm to either side, only in
        // front, and in full between heights 0.55 and 0.75.
        const float thigh = std::exp(-std::pow((q.x - 0.11f) * 18, 2.0f)) * step_up(-0.02f, 0.05f, p.z) * step_up(0.30f,
            0.55f, p.y) * step_up(0.95f, 0.75f, p.y);
        const Color c = mixed(blue, pale, 0.65f * thigh + 0.10f * noise(p * 300.0f) + 0.08f * n.y);
        // The belt and its buckle go by height alone, so a waist that moves needs this number
        // moved with it.
        return p.y > 0.976f ? (std::abs(p.x) < 0.022f && p.z > 0 ? hex(0xc9a24b) : hex(0x3a2418)) : c;
    };
}

// Takes cloth_part's defaults, then turns its cloth off and lets the paint give the color point by
// point.
Part worn(const std::string& mesh, Field form, const Box& box, float share, Paint paint) {
    Part part = cloth_part(mesh, std::move(form), box, {}, share);
    part.cloth = false, part.paint = std::move(paint);
    return part;
}

// The limits are set after someone() and replace whatever it chose. Clothes are appended by the
// caller, behind the parts that someone() made.
Person hero(const std::string& kind, const std::string& name, Body body, const Looks& looks, const Hair& style, float skin_from = 0.77f) {
    Person p = someone(kind, name, body, looks, style, skin_from);
    p.colors = 1024, p.triangles = 12000, p.middle = 3000;
    return p;
}

// The game has looks of its own for materials of these names.
void rename(Person& p, const std::string& name) {
    // Relies on the head being part 0 and the eyes part 1. Some callers comb before this and some
    // after, so comb() must leave those two places alone.
    p.parts[0].material = name + "_SkinHead", p.parts[1].material = name + "_M_Eyes";
}

Build roxy_build() { return {.woman = 1, .waist = 0.96f, .face = {.cheeks = 1.10f, .nose = 0.95f, .lips = 1.25f, .smile = 1,
    .eyes = 1.05f, .slant = 0.12f}}; }
// roxy() calls this twice, for the head and for the combed strands, so that both follow the same
// settings.
Hair big_hair() {
    return {.length = 26, .thick = 1.9f, .locks = 190, .comb = {0, 0.6f, -0.5f}, .part = 99, .lift = 3.1f, .fall = 0.55f,
        .curl = 0.8f, .melt = 0.55f, .line = 6.7f, .cap = 0.6f, .seed = 5};
}

}  // namespace

Color tropical(Vec3 p, Vec3 n, Color ground, Color petal, Color petal2, Color leaf) {
    // Surfaces that look sideways take z instead of x, or the print would smear there. A cell is 1
    // / 8.5, about 12 cm.
    const float u = (std::abs(n.x) > std::abs(n.z) ? p.z + 0.31f : p.x) * 8.5f, v = p.y * 8.5f;
    const int x = int(std::floor(u)), y = int(std::floor(v));
    Color c = ground;
    float best = 0;
    // Neighbours count because a motif reaches over its cell. One ring is enough: centers stay
    // between 0.22 and 0.78 of a cell, so one two cells away is at least 1.22 off, while the
    // longest leaf ends at 0.545.
    for (int j = -1; j <= 1; ++j)
        for (int i = -1; i <= 1; ++i) {
            const int cx = x + i, cy = y + j;
            const float dx = u - (cx + 0.22f + 0.56f * chance(cx, cy, 1)), dy = v - (cy + 0.22f + 0.56f * chance(cx, cy, 2));
            const float far = std::sqrt(dx * dx + dy * dy), turn = std::atan2(dy, dx) + 6.28f * chance(cx, cy, 3);
            const bool flower = chance(cx, cy, 4) > 0.40f;
            // Five petals with a radius from 0.144 to 0.36, or three blades up to 0.52 that shrink
            // to nothing between them. The std::abs also hides the jump of atan2: a full turn
            // shifts 1.5 * turn by three half turns, which only changes the sign.
            const float edge = flower ? 0.36f * (0.70f + 0.30f * std::cos(5 * turn)) :
                0.52f * std::pow(std::abs(std::cos(turn * 1.5f)), 2.5f);
            const float inside = step_up(edge + 0.025f, edge - 0.025f, far);
            // The motif that covers most wins, and on a tie the one found first. Its color is
            // mixed with the bare ground and not with c, so two soft edges never blend.
            if (inside <= best) continue;
            best = inside;
            Color f = flower ? (chance(cx, cy, 5) > 0.5f ? petal : petal2) * (0.82f + 0.5f * far) :
                leaf * (0.9f + 0.6f * std::abs(dx - dy) * 0.5f);
            // The heart stays within 0.075, inside even the notches between petals, where full
            // color ends at 0.119.
            if (flower && far < 0.075f) f = {1, 0.9f, 0.45f, 1};
            c = mixed(ground, f, inside);
        }
    return c;
}

// What Ray has on his back, and a player looks at all day: the sun going down behind a palm, sewn on.
Color sunset_patch(Vec3 p, Color ground) {
    constexpr float LARGE = 0.112f;              // m
    const float x = p.x, y = p.y - 1.265f, far = std::hypot(x, y);
    if (far > LARGE) return ground;
    if (far > LARGE - 0.008f) return hex(0x46dff0);
    if (far > LARGE - 0.013f) return hex(0x1c1230);
    // `up` runs from 0 at the patch's lower edge to 1 at its top. The sun's center sits 12 mm
    // above the middle.
    const float up = (y / LARGE + 1) / 2, sun = std::hypot(x, y - 0.012f);
    Color c = mixed(hex(0x3b1c66), hex(0x8c2c86), up);
    // Bars repeat about every 20 mm. The gap takes 14 % of a bar at y = 0.012 and 29 % at the
    // sun's lower edge.
    const bool gap = y < 0.012f && std::fmod(up * 11 + 1, 1.0f) < 0.42f - 0.5f * up;       // wider towards the sea
    if (sun < 0.066f && !gap) c = mixed(hex(0xff3f8e), hex(0xffd34d), std::clamp((y + 0.045f) / 0.11f, 0.0f, 1.0f));
    // The trunk is a parabola in y: at the crown's height of 0.036 it has come to x = 0.043, close
    // enough to the crown at 0.040 to meet it.
    const float trunk = 0.036f + 2.2f * (y + 0.02f) * (y + 0.02f), cx = x - 0.040f, cy = y - 0.036f;
    // Seven fronds, 13 to 52 mm long. Adding a quarter of |cx| to cy in the test below makes their
    // tips hang.
    const float leaf = 0.052f * (0.25f + 0.75f * std::abs(std::cos(3.5f * std::atan2(cy, cx) + 0.4f)));
    if ((y < 0.036f && std::abs(x - trunk) < 0.0042f) || std::hypot(cx, cy + 0.25f * std::abs(cx)) < leaf) c = hex(0x140c22);
    return c;
}

Person ray() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.35f, .shoulders = 1.04f});
    const Hair style{.length = 9, .thick = 1.1f, .locks = 100, .comb = {0.1f, 0.3f, -1}, .part = 99, .lift = 1.8f};
    Person p = hero("tb_tolv", "Ray", body, {.skin = 0xd39d78, .hair = 0x2a1a10, .eyes = 0x6d8fa8}, style);
    comb(p, body, swept_back(style, 1.33f), hex(0x7c6550));
    const Trousers cut{.waist = 1.02f, .knee = 0.017f, .ankle = 0.032f, .jeans = true, .belt = true};
    // The order matters from here: the lining goes into the shirt and the shirt into the vest,
    // each as the layer beneath.
    const Field jeans = trousers(body, cut), hips = lining(body, cut);
    const Field shirt = top(body, {.hem = 0.84f, .sleeve = 0.62f, .ease = 0.010f, .loose = 0.016f, .neck = Top::OPEN,
        .depth = 0.15f, .buttons = true}, hips);
    p.parts.push_back(worn("Ray_Shirt", shirt, TOP_BOX, 0.17f, [](Vec3 q, Vec3 n) { return tropical(q, n, hex(0xd8443f),
        hex(0xfff1d8), hex(0xffc24a), hex(0x1f7f6d)); }));
    Part vest = worn("Ray_Vest", top(body, {.hem = 0.93f, .sleeve = 0, .ease = 0.021f, .loose = 0.010f, .falls = 0.7f,
        .neck = Top::ROUND, .gap = 0.085f, .gap_low = 0.105f, .armhole = 0.032f, .wrinkles = 0.6f}, shirt), TOP_BOX, 0.11f,
            leather(hex(0x4b2f22), hex(0x85583d)));
    // `hide` keeps a copy of the leather paint before the assignment replaces it; calling
    // vest.paint in here would call itself.
    vest.paint = [hide = vest.paint](Vec3 q, Vec3 n) {
        Color c = hide(q, n);
        const float yoke = std::abs(q.y - 1.405f);
        if (n.z < 0 && yoke < 0.0025f) c = c * 0.35f;                                      // a seam, and its stitches
        // Stitches run 6 mm above and below the seam, 5 mm of thread in every 8. The + 1 keeps
        // fmod's argument positive for negative x.
        if (n.z < 0 && std::abs(yoke - 0.006f) < 0.0012f && std::fmod(q.x + 1, 0.008f) < 0.005f) c = hex(0xd9b27a);
        // The patch ends at 1.265 + 0.112 = 1.377, below the yoke's stitches, so the two don't
        // collide.
        return n.z < -0.2f ? sunset_patch(q, c) : c;
    };
    vest.form = [own = vest.form](Vec3 q) {    // cut round at the nape, below the shirt's collar
        // At the back the cut lies at 1.478, rising by 6 cm at x = 0.1. From z = -0.03 forwards it
        // climbs, and at z = 0.03 it is 15 cm higher, clear of the vest, so no step shows where
        // the cut stops.
        return q.z < 0.03f ? cut_off(own(q), (q.y - 1.478f - 6 * q.x * q.x) * 0.8f - 2 * std::max(0.0f, q.z + 0.03f), 0.004f) : own(q);
    };
    vest.sharp = 1.6f;
    vest.rough = 0.45f;
    // push_back copies the part, so every change to the vest has to come before this.
    p.parts.push_back(vest);
    p.parts.push_back(worn("Ray_Jeans", jeans, LEGS_BOX, 0.13f, denim(hex(0x4a6488), hex(0x93aac4))));
    Part boots = worn("Ray_Boots", shoes(body, BOOT), FEET_BOX, 0.06f, leather(hex(0x4a3022), hex(0x7b5a40)));
    boots.rough = 0.55f;
    p.parts.push_back(boots);
    p.parts.push_back(mask_part(body));
    return p;
}

// Never without gold.
Person nico() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.1f, .waist = 0.97f,
        .face = {.wide = 0.98f, .jaw = 0.96f, .chin = 1.04f, .cheeks = 1.06f, .nose = 1.10f, .bridge = 0.15f, .lips = 1.1f}});
    const Looks looks{.skin = 0xbd8257, .hair = 0x15100d, .eyes = 0x4a301c, .stubble = 0.55f, .brows = 1.25f};
    const Hair style{.length = 11, .thick = 1.1f, .locks = 130, .comb = {0, 0.35f, -1}, .part = 99, .lift = 1.0f, .fall = 0.2f, .melt = 0.35f};
    Person p = hero("tb_nico", "nico", body, looks, style);
    comb(p, body, swept_back(style, 1.33f), hex(0x4c4440));
    rename(p, "nico");
    const Trousers cut{.knee = 0.024f, .ankle = 0.042f, .crease = true, .belt = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    const Field shirt = top(body, {.hem = 0.85f, .sleeve = 0.64f, .ease = 0.011f, .loose = 0.018f, .neck = Top::OPEN,
        .depth = 0.20f, .buttons = true}, hips);
    // The flowers sit exactly where they do on Ray's shirt, since the print depends on the point
    // alone; only the colors differ.
    p.parts.push_back(worn("nico_Shirt", shirt, TOP_BOX, 0.20f, [](Vec3 q, Vec3 n) { return tropical(q, n, hex(0x1c2f6b),
        hex(0xff6f8e), hex(0xffd15a), hex(0x2fa08c)); }));
    p.parts.push_back(worn("nico_Pants", pants, LEGS_BOX, 0.14f, plain(hex(0xf0e8d8))));
    p.parts.push_back(worn("nico_Loafers", shoes(body, LOAFER), FEET_BOX, 0.06f, leather(hex(0x6a3320), hex(0x94533a))));
    p.parts.push_back(chain(body, 0.080f, 0.0034f, "nico_Chain", "nico_GoldM"));
    for (Part& part : glasses(body, AVIATORS, "nico_Lens", "nico_AviGold", hex(0x2a1a12), hex(0xe6c060))) p.parts.push_back(part);
    return p;
}

Person deacon() {
    const Body body = std::make_shared<Figure>(Build{.belly = 0.15f, .muscle = 0.15f, .shoulders = 1.03f,
        .face = {.wide = 1.01f, .jaw = 1.06f, .chin = 1.06f, .brow = 1.2f, .nose = 1.15f, .age = 0.6f}});
    const Looks looks{.skin = 0xcf9a78, .hair = 0x4a3322, .eyes = 0x5a6a70, .stubble = 0.5f, .brows = 1.2f};
    const Hair style{.length = 15.5f, .thick = 1.2f, .locks = 130, .comb = {0, 0.25f, -0.9f}, .part = 2.4f, .lift = 1.2f, .fall = 0.5f, .melt = 0.45f};
    Person p = hero("tb_deacon", "deacon", body, looks, style);
    comb(p, body, big(style), hex(0x8a7058));
    rename(p, "deacon");
    const Trousers cut{.hem = 0.030f, .knee = 0.012f, .ankle = 0.082f, .crease = true, .belt = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);    // flares
    const Field shirt = top(body, {.hem = 0.96f, .sleeve = 0.3f, .ease = 0.006f, .loose = 0.004f, .sleeve_ease = 0.004f,
        .flare = 0.002f, .falls = 0.3f, .neck = Top::OPEN, .depth = 0.14f, .wrinkles = 0.5f});
    // The shirt ends at 0.96 but the jacket hangs to 0.835, so the layer beneath is whichever is
    // nearer, shirt or hips.
    Part jacket = worn("deacon_Jacket", top(body, {.hem = 0.835f, .sleeve = 1.92f, .ease = 0.020f, .loose = 0.014f,
        .sleeve_ease = 0.016f, .flare = 0.009f, .falls = 0.65f, .neck = Top::ROUND, .gap = 0.078f, .gap_low = 0.075f,
            .lapels = 0.074f, .pads = 0.005f, .wrinkles = 0.9f}, [=](Vec3 q) { return std::min(shirt(q), hips(q)); }),
            TOP_BOX, 0.24f, leather(hex(0x4a2a1a), hex(0x7a4a30)));
    jacket.rough = 0.6f;
    p.parts.push_back(jacket);
    // A box of its own, from -0.17 to 0.17 across, leaves out the shirt's sleeves, which the
    // jacket's long ones cover.
    p.parts.push_back(worn("deacon_Shirt", shirt, {{-0.17f, 0.92f, -0.14f}, {0.34f, 0.66f, 0.36f}}, 0.08f, plain(hex(0xd9b45c))));
    p.parts.push_back(worn("deacon_Pants", pants, LEGS_BOX, 0.13f, plain(hex(0x6f5a42))));
    p.parts.push_back(worn("deacon_Boots", shoes(body, LOAFER), FEET_BOX, 0.05f, leather(hex(0x2a1c14), hex(0x4a3222))));
    p.parts.push_back(moustache(body, looks, 1.15f, "deacon_Mustache", "deacon_Mustache"));
    for (Part& part : glasses(body, AVIATORS, "deacon_Lens", "deacon_AviGold", hex(0x3a2210), hex(0xdcb458))) p.parts.push_back(part);
    return p;
}

// The cap is the game's; here is what the cap goes on.
Person dre() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.15f, .arms = 0.97f,
        .face = {.jaw = 0.95f, .nose = 1.12f, .lips = 1.25f}});
    // No locks, no cap and no call of comb(): the shaved look on the skin is all his hair.
    Person p = hero("tb_dre", "Dre", body, {.skin = 0x6e4630, .hair = 0x120d0b, .eyes = 0x2e1d13, .stubble = 0.5f,
        .shaved = 0.95f}, {.locks = 0, .cap = 0});
    const Trousers cut{.knee = 0.030f, .ankle = 0.044f, .wrinkles = 1.3f, .jeans = true};
    const Field jeans = trousers(body, cut), hips = lining(body, cut);
    const Field tee = top(body, {.hem = 0.86f, .sleeve = 0.3f, .ease = 0.010f, .loose = 0.012f, .sleeve_ease = 0.004f,
        .flare = 0.002f, .neck = Top::CREW}, hips);
    p.parts.push_back(worn("Dre_Tee", tee, TOP_BOX, 0.13f, plain(hex(0xf2f0ea))));
    Part jacket = worn("Dre_Track", top(body, {.hem = 0.88f, .sleeve = 1.93f, .ease = 0.024f, .loose = 0.014f,
        .sleeve_ease = 0.020f, .flare = 0.014f, .neck = Top::ROUND, .gap = 0.075f, .gap_low = 0.090f, .cuffs = true}, tee),
            TOP_BOX, 0.26f,
                       [body](Vec3 q, Vec3 n) {    // red, three pale stripes down the sleeves
                           const Vec3 s = folded(q);
                           const bool sleeve = body->along_arm(s) > 0.05f && body->arm(s) < 0.06f && s.x > 0.17f;
                           // `off` is the distance from the sleeve's middle line, giving a stripe
                           // 12 mm wide and one of 10 mm on either side, with 7 mm of red between.
                           const float off = std::abs(std::abs(q.z + 0.012f) - 0.0f);
                           const bool stripe = sleeve && n.y > 0 && (off < 0.006f || std::abs(off - 0.018f) < 0.005f);
                           return stripe ? hex(0xf4f1e8) : hex(0xb02430) * (1 + 0.03f * noise(q * 300.0f));
                       });
    p.parts.push_back(jacket);
    p.parts.push_back(worn("Dre_Jeans", jeans, LEGS_BOX, 0.15f, denim(hex(0x27324a), hex(0x5a6c8a))));
    // Pale sole below 22 mm. Above it two red stripes lie 7 to 17 mm to either side of a line that
    // slants backwards as it rises.
    p.parts.push_back(worn("Dre_Kicks", shoes(body, SNEAKER), FEET_BOX, 0.08f,
        [](Vec3 q, Vec3) { return q.y < 0.022f ? hex(0xf4f1ea) : std::abs(std::abs(q.z - 0.02f +
            q.y * 0.6f) - 0.012f) < 0.005f ? hex(0xb02430) : hex(0xf0ece2); }));
    p.parts.push_back(headphones(body));
    p.parts.push_back(chain(body, 0.095f, 0.0045f, "Dre_Chain", "Dre_Gold"));
    return p;
}

Person roxy() {
    const Body body = std::make_shared<Figure>(roxy_build());
    const Looks looks{.skin = 0xc98f68, .hair = 0x1c1210, .eyes = 0x4a3220, .lips = 0xd81e5b, .shadow = 0x8a4ac0, .blush = 0.5f};
    // Her jeans end at 0.735, so the legs are bare and the skin has to start at 0.04; hero's usual
    // 0.77 would leave them out.
    Person p = hero("tb_roxy", "roxy", body, looks, big_hair(), 0.04f);
    rename(p, "roxy");
    comb(p, body, big(big_hair(), 1.4f), hex(0x5a4a42));
    const Field jeans = trousers(body, {.waist = 1.050f, .hem = 0.735f, .knee = 0.020f, .ankle = 0.020f, .ease = 0.009f,
        .wrinkles = 0.6f, .jeans = true, .belt = true, .cuffs = true});
    p.parts.push_back(worn("roxy_Top", top(body, {.hem = 1.120f, .sleeve = 0.36f, .ease = 0.006f, .loose = 0.014f,
        .flare = 0.018f, .falls = 0.75f, .neck = Top::SCOOP, .depth = 0.115f}), TOP_BOX, 0.13f, plain(hex(0xff3f97))));
    p.parts.push_back(worn("roxy_Jeans", jeans, LEGS_BOX, 0.09f, [](Vec3 q, Vec3) {    // acid wash
        const float blot = noise(q * 42.0f) * 0.6f + noise(q * 95.0f) * 0.4f;
        // The limits lie off center: a blot of 0 is only 0.3 of the way from -0.15 to 0.35, so
        // blue prevails.
        return mixed(hex(0x6f8fb4), hex(0xe6edf4), step_up(-0.15f, 0.35f, blot));
    }));
    p.parts.push_back(worn("roxy_Boots", shoes(body, SNEAKER), FEET_BOX, 0.07f, plain(hex(0xf6f2ec))));
    p.parts.push_back(earrings(body, 1.7f, "roxy_Hoops", "roxy_GoldM"));
    return p;
}

void hero_recipes(OrderBook& book) {
    // The functions are handed over uncalled; nobody is built while the book is being filled.
    add_recipe(book, nico, "tb_nico");
    add_recipe(book, deacon, "tb_deacon");
    add_recipe(book, dre, "tb_dre");
    // The same holds here: roxy() runs inside the recipe, when it is carried out.
    book.add({"people/tb_roxy", {}, [](Shelf& shelf) {
        const gltf::Model model = model_of(roxy());
        shelf.put("assets/models/tb_roxy.glb", model.bytes());
    }});
}

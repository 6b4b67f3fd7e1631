/*
 * Dresses four people: two officers in shirt, trousers and cap, and two men in armour with
 * helmets. Each function makes one body, and the garments are fitted to that same body, from the
 * inside out, as parts pushed onto what someone() returns. Shapes are distance fields, while
 * badges, stripes and lettering are mere paint, chosen by a point's place and the way its surface
 * faces. uniform_recipes() enters the four functions in the order book.
 */
#include "studio/people/cast.h"
#include "studio/people/strands.h"
#include "studio/studio.h"

// The law.

namespace {

// Four letters, as one reads them; x to the right and y down from their middle. `cell`: m of a stroke's width.
bool says_swat(float x, float y, float cell) {
    // 23 columns by 5 rows, a row 1.2 cells high, with the middle at 11.5 and 2.5. At a cell of
    // 5.5 mm the word is 126.5 mm wide and 33 mm high. The range is tested before the index is
    // made.
    constexpr std::string_view ROWS[] = {
        " #### #   #  ###  #####",
        "#     #   # #   #   #  ",
        " ###  # # # #####   #  ",
        "    # # # # #   #   #  ",
        "####   # #  #   #   #  ",
    };
    const float column = x / cell + 11.5f, row = y / cell / 1.2f + 2.5f;
    return column >= 0 && column < 23 && row >= 0 && row < 5 && ROWS[size_t(row)][size_t(column)] == '#';
}

Person officer(const std::string& kind, const std::string& name, Body body, const Looks& looks, const Hair& style,
    Color shirt_color, Color pants_color) {
    Person p = someone(kind, name, body, looks, style);
    const Field pants = trousers(body, {.knee = 0.020f, .ankle = 0.036f, .crease = true});
    const Field shirt = top(body, {.hem = 0.98f, .sleeve = 0.62f, .ease = 0.009f, .loose = 0.004f, .falls = 0.35f,
        .neck = Top::OPEN, .depth = 0.05f, .wrinkles = 0.8f, .pockets = true, .buttons = true});
    Part blouse = trim_part(name + "_Uniform", shirt, TOP_BOX, shirt_color, 0.19f, 0.85f, 0);
    // Cell and paint are set after trim_part(), which fills in values of its own for both.
    blouse.cell = 0.0045f;
    blouse.paint = [=](Vec3 q, Vec3 n) {
        // An oval on one side of the chest, as x isn't folded here: 17 mm to each side and, by the
        // factor 0.8, about 21 mm up and down. It darkens towards its rim.
        const float badge = length(Vec2{q.x - 0.090f, (q.y - 1.352f) * 0.8f}) - 0.017f;
        if (q.z > 0 && badge < 0 && q.x < 0.13f) return mixed(hex(0xf0cf6a), hex(0x9a7424), step_up(-0.012f, -0.004f, badge) * 0.6f);
        // Folding x puts the same patch on both sleeves; the outer 6 mm of it are the gold rim.
        const Vec3 s = folded(q);
        const float patch = length(Vec2{q.z - 0.002f, (s.y - 1.345f) * 0.9f}) - 0.030f;
        if (s.x > 0.215f && n.y > -0.2f && std::abs(n.x) > 0.4f && patch < 0) return patch < -0.006f ? hex(0x2a4a8c) : hex(0xe4c35c);
        // Collar and shoulder straps have no shape of their own here, just a darker shade of the
        // shirt.
        return q.y > 1.47f || (s.x > 0.05f && q.y > 1.455f && s.x < 0.17f && std::abs(q.z + 0.015f) < 0.022f) ?
            shirt_color * 0.8f : shirt_color * (1 + 0.03f * noise(q * 300.0f));
    };
    p.parts.push_back(blouse);
    Part legs = trim_part(name + "_Legs", pants, LEGS_BOX, pants_color, 0.15f, 0.85f, 0);
    legs.cell = 0.0045f;
    // A stripe 2 cm wide down the outside of each leg; the bound on x keeps it off the inner
    // sides.
    legs.paint = [=](Vec3 q, Vec3 n) { return std::abs(n.x) > 0.93f && std::abs(q.z - 0.002f) < 0.010f &&
        std::abs(q.x) > 0.13f ? hex(0xc9a94e) : pants_color * (1 + 0.04f * noise(q * 300.0f)); };
    p.parts.push_back(legs);
    p.parts.push_back(belt(body, pants, 0.985f, 1.035f, hex(0x17151a), true));
    p.parts.push_back(trim_part(name + "_Feet", shoes(body, LOAFER), FEET_BOX, hex(0x15141a), 0.05f, 0.25f, 0));
    return p;
}

// Vest with pouches, pads on the knees.
Person pointman(const std::string& kind, const std::string& name, Body body, const Looks& looks, bool masked, Color cloth, Color gear) {
    Person p = someone(kind, name, body, looks, {.locks = 0, .cap = 0});
    if (masked) {
        // The old paint is copied out first, because the new one calls it and takes its place.
        // This counts on parts[0] being the skin. Height alone decides about the gloves: whatever
        // skin lies below 1.2 m gets their colour.
        const auto skin = p.parts[0].paint;
        p.parts[0].paint = [=](Vec3 q, Vec3 n) {    // a balaclava: only the eyes are free
            const Vec3 f = body->in_face(q);
            const bool eyes = std::abs(f.y - 0.5f) < 2.0f && f.z > 3 && std::abs(f.x) < 5.9f;
            return f.y > -16 && !eyes ? hex(0x1c1d22) * (1 + 0.10f * noise(q * 900.0f)) : q.y < 1.2f ? hex(0x202126) : skin(q, n);
        };
    } else {
        const auto skin = p.parts[0].paint;
        p.parts[0].paint = [=](Vec3 q, Vec3 n) { return q.y < 1.2f ? hex(0x202126) : skin(q, n); };    // gloves
    }
    const Trousers cut{.hem = 0.14f, .knee = 0.030f, .ankle = 0.030f, .wrinkles = 1.4f};
    // Each layer is handed to the next as what is worn below: hips to the shirt, the shirt to the
    // plates. So they must be made in this order.
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    Part legs = trim_part(name + "_Legs", [=](Vec3 q) {
        // Measured from the knee on the folded side, so one block pads both legs and moves with
        // the build.
        const Vec3 s = folded(q) - (body->knee + Vec3{0, 0.004f, 0.066f});
        return join(pants(q), block(s, {0.052f, 0.070f, 0.020f}, 0.018f), 0.008f);
    }, LEGS_BOX, cloth, 0.16f, 0.9f, 0);
    legs.cell = 0.0045f;
    legs.paint = [=](Vec3 q, Vec3) { return q.z > 0.072f && std::abs(q.y - body->knee.y) < 0.074f ? gear * 0.7f :
        cloth * (1 + 0.05f * noise(q * 260.0f)); };
    p.parts.push_back(legs);
    const Field shirt = top(body, {.hem = 0.94f, .sleeve = 1.94f, .ease = 0.020f, .loose = 0.006f, .sleeve_ease = 0.014f,
        .flare = 0.010f, .neck = Top::HIGH, .wrinkles = 1.3f, .cuffs = true}, hips);
    Part sleeves = trim_part(name + "_Uniform", shirt, TOP_BOX, cloth, 0.16f, 0.9f, 0);
    sleeves.cell = 0.0045f;
    p.parts.push_back(sleeves);
    const Field plates = top(body, {.hem = 1.00f, .sleeve = 0, .ease = 0.032f, .loose = 0.004f, .falls = 0.6f,
        .neck = Top::ROUND, .armhole = 0.036f, .wrinkles = 0.25f}, shirt);
    Part armour = trim_part(name + "_Armour", [=](Vec3 q) {
        float d = plates(q);
        // Four pouches whose depth follows the round of the chest: z is 0.146 m for the inner two
        // and 0.127 m for the outer two.
        if (q.z > 0.03f)
            for (const float x : {-0.105f, -0.035f, 0.035f, 0.105f})
                d = join(d, block(q - Vec3{x, 1.115f, 0.148f - 1.9f * x * x}, {0.029f, 0.052f, 0.024f}, 0.010f), 0.004f);
        if (q.z > 0) d = join(d, block(q - Vec3{0.085f, 1.335f, 0.135f}, {0.024f, 0.048f, 0.018f}, 0.008f), 0.004f);    // radio
        // This block hangs on one hip, below the hem at 1.00 m, which is why the box begins as low
        // as 0.76 m.
        return join(d, block(q - Vec3{-0.205f, 0.86f, 0.0f}, {0.022f, 0.090f, 0.045f}, 0.012f), 0.004f);
    }, {{-0.27f, 0.76f, -0.24f}, {0.54f, 0.80f, 0.46f}}, gear, 0.18f, 0.8f, 0);
    armour.cell = 0.0042f;
    armour.sharp = 1.6f;
    armour.paint = [=](Vec3 q, Vec3 n) {
        // Letters count y downwards, hence height minus q.y; on the back x is turned round, or the
        // word would read mirrored. The normal keeps print off faces that look sideways.
        const bool printed = std::abs(n.z) > 0.6f && (q.z > 0 ? says_swat(q.x, 1.245f - q.y, 0.0055f) : says_swat(-q.x, 1.30f - q.y, 0.0105f));
        return printed ? hex(0xd8d6cc) : gear * (1 + 0.06f * noise(q * 200.0f));
    };
    p.parts.push_back(armour);
    p.parts.push_back(trim_part(name + "_Feet", shoes(body, BOOT), FEET_BOX, hex(0x1a191c), 0.06f, 0.6f, 0));
    p.parts.push_back(helmet(body, true));
    return p;
}

}  // namespace

Person police() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.2f, .face = {.jaw = 1.05f, .chin = 1.08f}});
    const Hair style{.length = 5, .part = 99, .lift = 0.1f};
    Person p = officer("tb_police", "Police", body, {.skin = 0xd59f7a, .hair = 0x3a2a1e, .eyes = 0x5a6e80, .stubble = 0.25f}, style,
        hex(0x6f8fc0), hex(0x232b45));
    // The hair style goes to officer() and again to comb(), so both work from the same one.
    comb(p, body, swept_back(style), hex(0x796757));
    p.parts.push_back(police_cap(body));
    for (Part& part : glasses(body, AVIATORS, "Police_Lens", "Police_Frame", hex(0x1a1712), hex(0xd8b860))) p.parts.push_back(part);
    return p;
}

Person cop() {
    const Body body = std::make_shared<Figure>(Build{.belly = 0.5f, .face = {.wide = 1.04f, .nose = 1.15f, .full = 0.7f, .age = 0.6f}});
    const Looks looks{.skin = 0xdda182, .hair = 0x6a4a30, .eyes = 0x5a7088, .stubble = 0.3f, .blush = 0.6f};
    const Hair style{.length = 4, .part = 99, .lift = 0.1f, .recede = 0.8f};
    Person p = officer("tb_cop", "Cop", body, looks, style, hex(0xc9b48a), hex(0x5a4a34));
    comb(p, body, swept_back(style), hex(0xa4896e));
    p.parts.push_back(moustache(body, looks, 1, "Cop_Lip", "Cop_Lip"));
    p.parts.push_back(police_cap(body));
    return p;
}

Person swat() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.4f, .shoulders = 1.04f, .face = {.jaw = 1.05f}});
    return pointman("tb_swat", "Swat", body, {.skin = 0xcf9a76, .eyes = 0x4f6a7a}, true, hex(0x2b3140), hex(0x1d2026));
}

Person swat_two() {
    // Bears the name "Swat" like the man above, so their garments' meshes are named alike; just
    // the kind differs.
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.3f, .face = {.jaw = 1.08f, .chin = 1.08f, .nose = 1.1f, .lips = 1.1f}});
    return pointman("tb_swat2", "Swat", body, {.skin = 0x7a4e34, .hair = 0x120d0b, .eyes = 0x2e1e14, .stubble = 0.7f,
        .shaved = 0.9f}, false, hex(0x4a5038), hex(0x2c3024));
}

void uniform_recipes(OrderBook& book) {
    // The functions are handed over, not called. Each key repeats the kind its function gives the
    // person.
    add_recipe(book, police, "tb_police");
    add_recipe(book, cop, "tb_cop");
    add_recipe(book, swat, "tb_swat");
    add_recipe(book, swat_two, "tb_swat2");
}

/*
 * Builds the men of the crowd, one function per man: each makes a Figure, gets a Person from
 * someone and appends clothes and extras to its parts. Clothes are Fields, functions of a point
 * that are negative inside the cloth, so min unites two of them and max keeps what they share. A
 * garment is given the field it lies over, which is why inner layers are built before outer ones.
 * The two in tracksuits share in_tracksuit, and crowd_men_recipes enters the functions in the
 * order book.
 */
#include "studio/people/cast.h"
#include "studio/people/strands.h"
#include "studio/studio.h"

// Men of the crowd. The game dyes their clothes, so those are nearly white.

Person street() {
    const Body body = std::make_shared<Figure>(Build{.face = {.jaw = 0.97f, .nose = 1.05f}});
    const Hair style{.length = 12, .comb = {0, 0.1f, -1}, .part = 2.3f, .lift = 1.1f};
    Person p = someone("tb_street", "Street", body, {.skin = 0xd8a27c, .hair = 0x4a3020, .eyes = 0x5a7a90, .stubble = 0.35f}, style);
    comb(p, body, big(style), hex(0x896e5a));
    const Trousers cut{.knee = 0.018f, .ankle = 0.034f, .jeans = true, .belt = true};
    // Trousers and lining come from the same cut, so a change to it reaches both the visible part
    // and the layer that the shirt lies over.
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    p.parts.push_back(dyed("Street_Shirt" , top(body, {.hem = 0.90f, .sleeve = 0.55f, .neck = Top::CREW}, hips), TOP_BOX, 0.22f));
    p.parts.push_back(dyed("Street_Pants", pants, LEGS_BOX, 0.20f, hex(0xccd2da)));
    add_sneakers(p, body, "Street", 0.11f);
    return p;
}

Person tourist() {
    const Body body = std::make_shared<Figure>(Build{.belly = 0.42f, .face = {.wide = 1.03f, .nose = 1.15f, .smile = 0.5f, .full = 0.6f, .age = 0.4f}});
    const Hair style{.length = 5, .part = 99, .lift = 0.4f, .line = 7.8f, .recede = 0.9f};
    Person p = someone("tb_tourist", "Tourist", body, {.skin = 0xe8a98a, .hair = 0x8a6a48, .eyes = 0x6a8fae, .blush = 0.7f}, style, 0.04f);
    comb(p, body, swept_back(style), hex(0xbba487));
    const Trousers cut{.hem = 0.545f, .knee = 0.045f, .ankle = 0.045f, .cuffs = true};
    const Field shorts = trousers(body, cut), hips = lining(body, cut);
    p.parts.push_back(dyed("Tourist_Shirt", top(body, {.hem = 0.85f, .sleeve = 0.66f, .loose = 0.018f, .neck = Top::OPEN,
        .depth = 0.12f, .pockets = true, .buttons = true}, hips), TOP_BOX, 0.21f));
    p.parts.push_back(dyed("Tourist_Shorts", shorts, LEGS_BOX, 0.11f));
    p.parts.push_back(dyed("Tourist_Shoe", shoes(body, LOAFER), FEET_BOX, 0.06f));
    // glasses returns the lenses and then the frame, each a part of its own with its own mesh name
    // and colour.
    for (Part& part : glasses(body, WAYFARERS, "Tourist_Lens", "Tourist_Frame", hex(0x191420), hex(0x2a1a14))) p.parts.push_back(part);
    return p;
}

Person business() {
    const Body body = std::make_shared<Figure>(Build{.face = {.jaw = 0.95f, .chin = 1.05f, .bridge = 0.2f, .age = 0.35f}});
    const Hair style{.length = 9, .locks = 100, .comb = {0, 0.2f, -1}, .part = 99, .lift = 0.9f, .recede = 0.3f};
    Person p = someone("tb_business", "Business", body, {.skin = 0xdcaa86, .hair = 0x3d2c20, .eyes = 0x56708a, .stubble = 0.2f}, style);
    comb(p, body, swept_back(style), hex(0x80695a));
    const Trousers cut{.knee = 0.024f, .ankle = 0.040f, .crease = true, .belt = true, .cuffs = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    // Gets no field beneath it and so follows the body, unlike the coat, which has to clear shirt
    // and trousers.
    const Field shirt = top(body, {.hem = 0.96f, .sleeve = 0.3f, .ease = 0.006f, .loose = 0.004f, .sleeve_ease = 0.004f,
        .flare = 0.002f, .falls = 0.3f, .neck = Top::TIE, .wrinkles = 0.3f});
    // The min makes one body of shirt and hips, and the coat clears whichever reaches further:
    // with shirt at 0.010 and hips at -0.005 the point counts as -0.005, already inside. The
    // fields are captured by value, so they outlive this function. The mesh name stays empty
    // because add_halves is given the two names.
    const Part coat = tailored("", {.hem = 0.835f, .sleeve = 1.90f, .ease = 0.020f, .loose = 0.012f, .sleeve_ease = 0.016f,
        .flare = 0.008f, .falls = 0.75f, .neck = Top::ROUND, .gap = 0.062f, .gap_low = 0.045f, .lapels = 0.058f,
            .pads = 0.010f, .wrinkles = 0.5f}, body, [=](Vec3 q) { return std::min(shirt(q), hips(q)); }, 0.27f);
    add_halves(p, coat, "Business_Coat", "Business_Jacket");
    // A box is a corner and a size, so this one spans x from -0.16 to 0.16, y from 0.92 to 1.58
    // and z from -0.14 to 0.20. Whatever of the shirt lies further out, under the coat, is left
    // away.
    Part blouse = dyed("Business_Shirt", shirt, {{-0.16f, 0.92f, -0.14f}, {0.32f, 0.66f, 0.34f}}, 0.07f);
    p.parts.push_back(blouse);
    p.parts.push_back(trim_part("Business_Tie", [=](Vec3 q) {
        // Half the width: 0.034 at height 1.10, narrowing to 0.016 at 1.42 below the knot.
        const float wide = lerp(0.034f, 0.016f, step_up(1.10f, 1.42f, q.y));
        const float knot = block(q - Vec3{0, 1.462f, 0.066f}, {0.017f, 0.016f, 0.012f}, 0.008f);
        // The blade reaches from 1 mm inside the shirt to 7 mm outside it, so no gap shows. Its
        // lower end is a point: the edge is at 1.04 in the middle and at 1.07 where x is 0.03. The
        // formula would fit the shirt's back as well; the box, which begins at z 0.02, keeps the
        // tie in front.
        return std::min(knot, std::max(std::max(std::abs(q.x) - wide, std::abs(shirt(q) - 0.003f) - 0.004f),
            std::max(1.04f + std::abs(q.x) - q.y, q.y - 1.46f)));
    }, {{-0.05f, 1.02f, 0.02f}, {0.10f, 0.48f, 0.14f}}, hex(0x9a2b4a), 0.03f, 0.5f, 0));
    p.parts.push_back(dyed("Business_Pants", pants, LEGS_BOX, 0.14f));
    p.parts.push_back(dyed("Business_Shoe", shoes(body, LOAFER), FEET_BOX, 0.06f));
    return p;
}

Person boss() {
    const Body body = std::make_shared<Figure>(Build{.belly = 0.75f, .shoulders = 1.04f, .neck = 1.1f,
        .face = {.wide = 1.05f, .jaw = 1.08f, .nose = 1.25f, .bridge = 0.3f, .full = 0.9f, .age = 0.8f}});
    const Hair style{.length = 6, .part = 99, .lift = 0.1f, .line = 7.6f};
    Person p = someone("tb_boss", "Boss", body, {.skin = 0xc98e66, .hair = 0x6a635c, .eyes = 0x4a3424, .stubble = 0.7f, .blush = 0.5f}, style);
    comb(p, body, swept_back(style), hex(0xa49e99));
    const Trousers cut{.knee = 0.028f, .ankle = 0.045f, .crease = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    const Field shirt = top(body, {.hem = 0.88f, .sleeve = 0.3f, .ease = 0.008f, .loose = 0.008f, .sleeve_ease = 0.004f,
        .flare = 0.002f, .neck = Top::OPEN, .depth = 0.17f, .buttons = true}, hips);
    // Lies over the shirt alone, which is enough here because the shirt was itself built over
    // hips.
    Part linen = dyed("", top(body, {.hem = 0.865f, .sleeve = 1.35f, .ease = 0.020f, .loose = 0.022f, .sleeve_ease = 0.016f,
        .flare = 0.016f, .neck = Top::ROUND, .gap = 0.100f, .gap_low = 0.120f, .rolled = 0.045f, .wrinkles = 0.4f}, shirt),
            TOP_BOX, 0.24f);
    add_halves(p, linen, "Boss_Coat", "Boss_Jacket");
    p.parts.push_back(dyed("Boss_Shirt", shirt, TOP_BOX, 0.09f, hex(0xf6e3e4)));
    p.parts.push_back(dyed("Boss_Pants", pants, LEGS_BOX, 0.13f));
    p.parts.push_back(dyed("Boss_Shoe", shoes(body, LOAFER), FEET_BOX, 0.05f));
    p.parts.push_back(straw_hat(body));
    p.parts.push_back(cigar(body));
    // No garment is passed, so the chain follows the skin in the open neck.
    p.parts.push_back(chain(body, 0.085f, 0.0030f, "Boss_Chain", "Boss_Gold"));
    return p;
}

Person brute() {
    const Body body = std::make_shared<Figure>(Build{.belly = 0.32f, .muscle = 1.15f, .shoulders = 1.13f, .neck = 1.25f,
        .face = {.wide = 1.04f, .jaw = 1.15f, .chin = 1.15f, .brow = 1.4f, .nose = 1.25f, .full = 0.2f}});
    // Kept in a variable because the beard has to be coloured from the same looks as the head.
    const Looks looks{.skin = 0xb07a56, .hair = 0x1e1612, .eyes = 0x3e2c1e, .stubble = 0.9f, .brows = 1.3f, .shaved = 0.7f,
        .scar = 0xd29a84};
    Person p = someone("tb_brute", "Brute", body, looks, {.locks = 0, .cap = 0});
    // Changes the part that someone put in first, so nothing may be inserted ahead of it.
    p.parts[0].share = 0.40f, p.chest = 0.235f;
    p.parts.push_back(beard(body, looks, 1.6f, "Brute_Beard", "Brute_Hair"));
    const Trousers cut{.knee = 0.034f, .ankle = 0.050f, .wrinkles = 1.3f, .belt = true};
    const Field pants = trousers(body, cut);
    Part vest = trim_part("Brute_Top", top(body, {.hem = 0.95f, .sleeve = 0, .ease = 0.013f, .loose = 0.000f, .falls = 0.3f,
        .neck = Top::CREW, .pads = 0.008f, .armhole = 0.010f, .wrinkles = 0.7f}, lining(body, cut)), TOP_BOX, hex(0xe6e3da), 0.14f, 0.9f, 0);
    // Set before push_back, which stores a copy.
    vest.cell = 0.0045f;
    p.parts.push_back(vest);
    p.parts.push_back(dyed("Brute_Bottoms", pants, LEGS_BOX, 0.20f));
    p.parts.push_back(trim_part("Brute_Feet", shoes(body, BOOT), FEET_BOX, hex(0x3a2a20), 0.08f, 0.6f, 0));
    return p;
}

namespace {

Field track_top(Body body, Field over) {
    const Field cloth = top(body, {.hem = 0.90f, .sleeve = 1.93f, .ease = 0.015f, .loose = 0.016f, .sleeve_ease = 0.016f,
        .flare = 0.016f, .neck = Top::HIGH, .wrinkles = 1.7f, .cuffs = true}, over);
    return [=](Vec3 p) {    // zip, and piping down the sleeves
        float d = cloth(p);
        // Lowering the distance moves the surface outwards: a ridge of 2.2 mm within 3 mm of the
        // middle, gone at 4.5 mm, and on the front alone.
        if (p.z > 0) d -= 0.0022f * step_up(0.0045f, 0.003f, std::abs(p.x));
        return d;
    };
}

// White tape along it: close by one sees what he wears.
Part zip(const std::string& name, Field jacket) {
    // Whatever is in front of z 0, within 6 mm of the middle and no more than 2.2 mm outside the
    // jacket is tape, so it follows the folds. It needs the very field the jacket's part was made
    // from, or cloth would cover it.
    return trim_part(name + "_Zip", [=](Vec3 p) {
        return std::max({jacket(p) - 0.0022f, std::abs(p.x) - 0.006f, -p.z});
    }, {{-0.02f, 0.88f, 0}, {0.04f, 0.70f, 0.20f}}, hex(0xf4f1e8), 0.03f, 0.85f, 0);
}

// Takes the names apart: kind is the id for someone, while name is the stem of the mesh names, as
// in name + "_Hoody", which gang relies on.
Person in_tracksuit(const std::string& kind, const std::string& name, Body body, const Looks& looks, const Hair& style, bool hood) {
    Person p = someone(kind, name, body, looks, style, 0.77f);
    const Trousers cut{.hem = 0.060f, .knee = 0.030f, .ankle = 0.034f, .wrinkles = 1.2f};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    Field jacket = track_top(body, hips);
    Box box = TOP_BOX;
    if (hood) {
        const Field below = jacket;
        box.size.y = 0.84f;
        // Works in head centimetres and multiplies by cm before joining, because the jacket's
        // field is in body units. The hollow reaches down to -15.1 and the bag to -22, so the hood
        // is open above and closed beneath. body is captured by value and lives on with the part.
        jacket = [=](Vec3 point) {               // its hood hangs open behind the neck: it's warm
            const Vec3 q = body->in_face(point);
            float bag = ball(q - Vec3{0, -15.5f, -9.5f}, {11.5f, 6.5f, 6.0f});
            bag += 0.25f * (creases(point, unit(Vec3{0.3f, 0.5f, 1}), 0.035f, 0.09f) - 0.5f);
            bag = without(bag, ball(q - Vec3{0, -9.5f, -7.5f}, {8.6f, 5.6f, 5.2f}), 0.8f);
            return join(below(point), bag * body->cm, 0.012f);
        };
    }
    p.parts.push_back(dyed(name + "_Hoody", jacket, box, hood ? 0.32f : 0.26f));
    p.parts.push_back(zip(name, jacket));
    p.parts.push_back(dyed(name + "_Pants", pants, LEGS_BOX, 0.17f));
    add_sneakers(p, body, name, 0.11f);
    return p;
}

}  // namespace

Person gang() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 0.25f, .face = {.jaw = 0.96f, .brow = 1.1f, .nose = 1.05f,
        .lips = 1.15f}});
    const Hair style{.length = 9, .comb = {0, 0, -1}, .part = 99, .lift = 0.15f};
    Person p = in_tracksuit("tb_gang", "Gang", body, {.skin = 0x9a6844, .hair = 0x17110e, .eyes = 0x36251a, .stubble = 0.6f}, style, false);
    comb(p, body, swept_back(style), hex(0x4c413b));
    p.parts.push_back(headband(body, hex(0xb3242e)));
    // in_tracksuit hands back just the Person, so the jacket is found again by its mesh name. If
    // that name changed, jacket would stay empty and chain would lay the gold on the skin, under
    // the cloth.
    Field jacket;
    for (const Part& part : p.parts)
        if (part.mesh == "Gang_Hoody") jacket = part.form;
    p.parts.push_back(chain(body, 0.105f, 0.0030f, "Gang_Chain", "Gang_Gold", jacket));
    return p;
}

Person hoody() {
    const Body body = std::make_shared<Figure>(Build{.arms = 0.92f, .face = {.wide = 0.97f, .jaw = 0.90f, .chin = 0.95f, .lips = 1.1f}});
    return in_tracksuit("tb_hoody", "Kid", body, {.skin = 0x6a4430, .hair = 0x120e0c, .eyes = 0x2c1d14, .stubble = 0.3f},
                        {.locks = 0, .cap = 0.35f}, true);
}

// The ids repeat those the functions give to someone, so change both together. The function is
// handed over, not a finished Person.
void crowd_men_recipes(OrderBook& book) {
    add_recipe(book, street, "tb_street");
    add_recipe(book, tourist, "tb_tourist");
    add_recipe(book, business, "tb_business");
    add_recipe(book, boss, "tb_boss");
    add_recipe(book, brute, "tb_brute");
    add_recipe(book, gang, "tb_gang");
    add_recipe(book, hoody, "tb_hoody");
}

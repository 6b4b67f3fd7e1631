/*
 * Builds the women of the crowd in the same steps for each: a Figure, a Person from someone,
 * combed hair, then clothes and extras as parts. Tops and trousers are fields measured from the
 * body, and a top that hangs over the trousers is given their lining to lie on.
 * crowd_women_recipes enters the functions in the order book under the ids they also pass to
 * someone.
 */
#include "studio/people/cast.h"
#include "studio/people/strands.h"
#include "studio/studio.h"

// Women of the crowd. The game dyes their clothes, so those are nearly white.

Person tourist_woman() {
    const Body body = std::make_shared<Figure>(Build{.woman = 1, .shoulders = 0.95f, .face = {.cheeks = 1.05f, .lips = 1.05f, .smile = 0.65f, .eyes = 1.06f}});
    const Hair style{.length = 18, .comb = {0, 0.3f, -0.7f}, .part = 1.5f, .lift = 1.5f, .fall = 0.7f, .curl = 0.2f, .line = 6.5f};
    Person p = someone("tb_tourist_w", "TouristW", body, {.skin = 0xe3b08c, .hair = 0x7a4a28, .eyes = 0x5a7a56,
        .lips = 0xc4485a, .shadow = 0x9a8ac0, .blush = 0.45f}, style, 0.04f);
    comb(p, body, big(style), hex(0xb08964));
    // The waist is at 1.06 and the top's hem at 0.95, so the two overlap by 11 cm. That is why the
    // top below is built over hips.
    const Trousers cut{.waist = 1.06f, .hem = 0.125f, .knee = 0.022f, .ankle = 0.026f, .ease = 0.012f, .crease = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    // Called a suit, but it is the top alone; the trousers are a part of their own.
    p.parts.push_back(dyed("TouristW_Suit", top(body, {.hem = 0.95f, .sleeve = 0.50f, .ease = 0.010f, .loose = 0.008f,
        .flare = 0.010f, .falls = 0.35f, .neck = Top::SCOOP, .depth = 0.085f, .rolled = 0.02f, .wrinkles = 1.5f}, hips),
            TOP_BOX, 0.19f));
    p.parts.push_back(dyed("TouristW_Pants", pants, LEGS_BOX, 0.17f));
    p.parts.push_back(dyed("TouristW_Heels", shoes(body, PUMP), FEET_BOX, 0.06f));
    return p;
}

Person beach_woman() {
    const Body body = std::make_shared<Figure>(Build{.woman = 1, .waist = 0.97f, .face = {.lips = 1.08f, .smile = 0.5f, .eyes = 1.03f}});
    const Hair style{.length = 27, .thick = 1.5f, .locks = 170, .comb = {0, 0.2f, -0.8f}, .part = 1.2f, .lift = 1.7f,
        .fall = 0.75f, .curl = 0.35f, .melt = 0.45f, .line = 6.8f};
    Person p = someone("tb_beach_w", "BeachW", body, {.skin = 0xcf9468, .hair = 0xd2a45c, .eyes = 0x4f86a8, .lips = 0xd05a70,
        .blush = 0.5f}, style, 0.04f);
    comb(p, body, big(style), hex(0xd9bd8c));
    // These end at 1.035 and the shirt at 1.095, which leaves 6 cm of bare waist. Nothing
    // overlaps, so there is no lining here and the shirt gets no field beneath it. Raising the
    // waist or lowering the hem past the other would call for one.
    const Field shorts = trousers(body, {.waist = 1.035f, .hem = 0.745f, .knee = 0.030f, .ankle = 0.030f, .ease = 0.010f,
        .wrinkles = 0.6f, .cuffs = true});
    p.parts.push_back(dyed("BeachW_Shirt", top(body, {.hem = 1.095f, .sleeve = 0, .ease = 0.005f, .loose = 0.010f,
        .falls = 0.55f, .neck = Top::SCOOP, .depth = 0.10f, .armhole = 0.020f, .wrinkles = 0.7f}), TOP_BOX, 0.13f));
    p.parts.push_back(dyed("BeachW_Pants", shorts, LEGS_BOX, 0.09f));
    add_sneakers(p, body, "BeachW", 0.10f);
    return p;
}

Person business_woman() {
    const Body body = std::make_shared<Figure>(Build{.woman = 1, .shoulders = 1.03f,
        .face = {.jaw = 1.03f, .cheeks = 1.08f, .nose = 1.05f, .age = 0.15f}});
    const Hair style{.length = 14, .comb = {0, 0.3f, -0.5f}, .part = 2.0f, .lift = 1.7f, .fall = 0.6f, .line = 6.6f};
    Person p = someone("tb_biz_w", "BizW", body, {.skin = 0x9c6a4a, .hair = 0x1c1411, .eyes = 0x3a2619, .lips = 0xa82a4c,
        .shadow = 0x7a5aa0}, style, 0.04f);
    comb(p, body, big(style), hex(0x544741));
    const Trousers cut{.waist = 1.06f, .hem = 0.08f, .knee = 0.024f, .ankle = 0.026f, .ease = 0.010f, .crease = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    // Built straight on the body, without the trousers' lining, so it doesn't widen to go over the
    // waistband. The jacket takes care of both.
    const Field blouse = top(body, {.hem = 1.00f, .sleeve = 0.3f, .ease = 0.005f, .loose = 0.004f, .sleeve_ease = 0.003f,
        .flare = 0.002f, .falls = 0.2f, .neck = Top::OPEN, .depth = 0.09f, .wrinkles = 0.4f});
    // Uses the nearer of blouse and hips at each point, so the jacket clears the blouse above and
    // the trousers below its waist. The layers are settled by these fields, not by the order in
    // which the parts are added.
    p.parts.push_back(tailored("BizW_Suit", {.hem = 0.84f, .sleeve = 1.85f, .ease = 0.017f, .loose = 0.012f,
        .sleeve_ease = 0.014f, .flare = 0.008f, .falls = 0.45f, .neck = Top::ROUND, .gap = 0.052f, .gap_low = 0.030f,
            .lapels = 0.055f, .pads = 0.012f}, body, [=](Vec3 q) { return std::min(blouse(q), hips(q)); }, 0.25f));
    // Spans x from -0.14 to 0.14, y from 0.98 to 1.56 and z from -0.12 to 0.20. The lower end
    // leaves 2 cm below the hem at 1.00; a longer blouse needs a lower box.
    p.parts.push_back(dyed("BizW_Shirt", blouse, {{-0.14f, 0.98f, -0.12f}, {0.28f, 0.58f, 0.32f}}, 0.07f));
    p.parts.push_back(dyed("BizW_Pants", pants, LEGS_BOX, 0.14f));
    p.parts.push_back(dyed("BizW_Heels", shoes(body, PUMP), FEET_BOX, 0.05f));
    // The radius is in head centimetres, 0.9 here against 1.3 for michelle.
    p.parts.push_back(earrings(body, 0.9f, "BizW_Rings", "BizW_Gold"));
    return p;
}

// The one whose whole look is dyed at once: light colours throughout.
Person michelle() {
    const Body body = std::make_shared<Figure>(Build{.woman = 1, .hips = 1.03f, .face = {.wide = 1.02f, .lips = 1.15f, .smile = 0.5f}});
    const Hair style{.length = 13, .comb = {0, 0.8f, -0.3f}, .part = 99, .lift = 2.2f, .curl = 0.5f};
    Person p = someone("michelle", "Michelle", body, {.skin = 0xe6b692, .hair = 0x5a2f1c, .eyes = 0x4a7a6a, .lips = 0xd0405c,
        .shadow = 0x70b0c0}, style, 0.04f);
    comb(p, body, big(style), hex(0x976d54));
    // Its mesh is called a skirt, but trousers cuts it, so it has two wide legs that end at 0.70.
    const Field shorts = trousers(body, {.waist = 1.06f, .hem = 0.70f, .knee = 0.050f, .ankle = 0.05f, .ease = 0.012f});
    // Top, shorts and shoes each pass a tint to dyed, which the other women leave out.
    p.parts.push_back(dyed("Michelle_Top", top(body, {.hem = 1.02f, .sleeve = 0.30f, .ease = 0.006f, .loose = 0.004f,
        .flare = 0.010f, .falls = 0.2f, .neck = Top::SCOOP, .depth = 0.11f}), TOP_BOX, 0.15f, hex(0xf6c4d2)));
    p.parts.push_back(dyed("Michelle_Skirt", shorts, LEGS_BOX, 0.10f, hex(0xf4f0e6)));
    p.parts.push_back(dyed("Michelle_Feet", shoes(body, PUMP), FEET_BOX, 0.06f, hex(0xe8dcc8)));
    p.parts.push_back(earrings(body, 1.3f, "Michelle_Rings", "Michelle_Gold"));
    return p;
}

// Hands over the functions themselves; a new woman needs her line here to get into the book.
void crowd_women_recipes(OrderBook& book) {
    add_recipe(book, tourist_woman, "tb_tourist_w");
    add_recipe(book, beach_woman, "tb_beach_w");
    add_recipe(book, business_woman, "tb_biz_w");
    add_recipe(book, michelle, "michelle");
}

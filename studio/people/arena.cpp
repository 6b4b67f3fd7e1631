/*
 * Builds two ragged figures and writes down their recipes. Each starts from someone(), which gives
 * skin, eyes and perhaps hair, and then gets clothes as distance fields, with the tears cut in
 * before they become parts. The paints run later, so they hold copies of what they need.
 */
#include "studio/people/cast.h"
#include "studio/people/strands.h"
#include "studio/studio.h"

// Those who only come out for the arena.

namespace {

// Cloth in rags: holes and a torn hem.
Field torn(Field cloth, float hem, float deep) {
    return [=](Vec3 p) {
        const float d = cloth(p);
        // Tearing can only raise the distance, so away from the cloth the plain value will do and
        // the noise is saved.
        if (d > 0.02f) return d;
        // Above 0 is outside, so the cloth ends where p.y falls below this height. The noise takes
        // no p.y, so each spot around the body has one height: hem 0.46 and depth 0.14 give 0.53
        // where the noise is 0.
        const float edge = hem + deep * (0.5f + 0.5f * noise({p.x * 22, 3, p.z * 22})) - p.y;
        const float holes = (noise(p * 11.0f) - 0.52f) * 0.05f;
        return std::max({d, edge, holes});
    };
}

}  // namespace

Person mutant() {
    const Body body = std::make_shared<Figure>(Build{.muscle = 1.6f, .shoulders = 1.20f, .waist = 0.98f, .arms = 1.06f,
        .neck = 1.3f, .face = {.wide = 1.06f, .jaw = 1.22f, .chin = 1.2f, .cheeks = 1.15f, .brow = 2.0f, .nose = 1.25f,
            .nose_long = 0.85f, .age = 1}});
    Person p = someone("tb_mutant", "Mutant", body, {.skin = 0x7f9a62, .hair = 0x2a3a20, .eyes = 0xe0b020, .brows = 0.4f,
        .blush = 0}, {.locks = 0, .cap = 0}, 0.01f);
    // Replaces the share that someone() gave the skin, which is parts[0].
    p.parts[0].share = 0.62f, p.chest = 0.240f;
    const auto skin = p.parts[0].paint;
    // Noise near 0 makes thin winding lines: full strength up to 0.15 either way, nothing beyond
    // 0.38, and at most 55 % of the second colour.
    p.parts[0].paint = [=](Vec3 q, Vec3 n) { return mixed(skin(q, n), hex(0x55307a),
        0.55f * step_up(0.62f, 0.85f, 1 - std::abs(noise(q * 16.0f)))); };    // veins
    const Field pants = trousers(body, {.hem = 0.45f, .knee = 0.024f, .ankle = 0.03f, .wrinkles = 1.4f, .belt = true});
    p.parts.push_back(trim_part("Mutant_Rags", torn(pants, 0.46f, 0.14f), LEGS_BOX, hex(0x4a3a5a), 0.24f, 0.9f, 0));
    return p;
}

Person zombie() {
    const Body body = std::make_shared<Figure>(Build{.waist = 0.92f, .arms = 0.84f, .legs = 0.90f, .neck = 0.9f,
        .face = {.wide = 0.96f, .jaw = 0.9f, .cheeks = 1.2f, .nose = 0.85f, .lips = 0.7f, .age = 1}});
    const Looks looks{.skin = 0x9fae8c, .hair = 0x4a4638, .eyes = 0xd8dcc8, .brows = 0.6f, .blush = 0, .scar = 0x7a1e22};
    const Hair style{.length = 16, .part = 0.5f, .lift = 0.3f, .fall = 0.9f, .recede = 1};
    Person p = someone("tb_zombie", "Zombie", body, looks, style, 0.40f);
    comb(p, body, big(style), hex(0x898577));
    const Trousers cut{.knee = 0.024f, .ankle = 0.038f, .wrinkles = 1.4f, .belt = true};
    const Field pants = trousers(body, cut), hips = lining(body, cut);
    const Field shirt = top(body, {.hem = 0.88f, .sleeve = 1.5f, .ease = 0.010f, .loose = 0.010f, .neck = Top::OPEN,
        .depth = 0.12f, .wrinkles = 1.3f}, hips);
    // Dirt first, stains over it; the shifted noise keeps the stains from following the dirt. They
    // begin at 0.25 and are full from 0.5.
    const auto filth = [](Color cloth) {
        return [=](Vec3 q, Vec3) { return mixed(mixed(cloth, hex(0x4a4030), 0.5f + 0.5f * noise(q * 9.0f)), hex(0x5a1214),
            step_up(0.25f, 0.5f, noise(q * 6.0f + Vec3{5, 1, 2}))); };
    };
    Part rags = trim_part("Zombie_Rags", torn(shirt, 0.88f, 0.09f), TOP_BOX, {}, 0.24f, 0.95f, 0);
    rags.cell = 0.0045f, rags.paint = filth(hex(0xc8c2ae));
    p.parts.push_back(rags);
    Part legs = trim_part("Zombie_Legs", torn(pants, 0.05f, 0.16f), LEGS_BOX, {}, 0.18f, 0.95f, 0);
    legs.cell = 0.0045f, legs.paint = filth(hex(0x4a4e5a));
    p.parts.push_back(legs);
    p.parts.push_back(trim_part("Zombie_Feet", shoes(body, LOAFER), FEET_BOX, hex(0x2a221c), 0.06f, 0.8f, 0));
    return p;
}

// The kind given here names the file and picks the rules in check_body; someone() is handed its
// own, so keep the two alike.
void arena_recipes(OrderBook& book) {
    add_recipe(book, mutant, "tb_mutant");
    add_recipe(book, zombie, "tb_zombie");
}

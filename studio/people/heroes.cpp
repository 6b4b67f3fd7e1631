#include "studio/people/cast.h"

// The people that a player can be.

namespace {

// A goalkeeper's mask of the seventies: a shell before the face with holes to breathe.
Field hockey_mask(Body body) {
    return [body](Vec3 point) {
        const Vec3 p = body->in_face(point), q = folded(p);
        float shell = ball(p - Vec3{0, -1.6f, 0.2f}, {8.0f, 11.2f, 11.0f});
        shell = join(shell, tube(p, {0, -2.0f, 10.4f}, {0, 1.5f, 10.6f}, 0.9f, 0.5f), 1.6f);        // nose ridge
        shell = join(shell, ball(p - Vec3{0, -9.5f, 7.2f}, {3.4f, 2.4f, 2.6f}), 2.0f);
        float d = std::max(shell, 2.4f - p.z);
        d = cut_off(d, std::abs(p.y + 1.9f) - 9.6f + 0.05f * q.x * q.x, 0.3f);
        d = without(d, ball(q - Vec3{3.3f, 0.1f, 9}, {1.65f, 0.95f, 8}), 0.15f);                    // eyes
        const float strap = std::max(std::abs(body->head(point) / body->cm - 0.75f) - 0.16f, std::abs(p.y - 2.2f - 0.10f * (2.6f - p.z)) - 0.8f);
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
        const float chevron = std::min(outline({{0, 8.2f}, {1.0f, 8.2f}, {0, 4.0f}}, q.x, p.y),
                                       outline({{3.4f, -4.2f}, {6.4f, -3.0f}, {6.4f, -4.4f}}, q.x, p.y));
        c = mixed(c, hex(0xa32626), step_up(0.06f, -0.06f, chevron) * (0.75f + 0.25f * noise(p * 4.0f)));
        const auto hole = [&](float x, float y, float r) {
            c = mixed(c, hex(0x14100e), step_up(r + 0.07f, r - 0.05f, length(Vec2{q.x - x, p.y - y})));
        };
        for (const float x : {1.3f, 3.2f}) for (const float y : {-5.2f, -7.0f, -8.8f}) hole(x, y, 0.30f);
        for (const float x : {0.0f, 1.9f, 3.8f}) hole(x, 5.4f - 0.08f * x * x, 0.28f);
        hole(2.3f, -3.2f, 0.26f), hole(5.2f, -3.8f, 0.28f);
        const bool edge = body->head(point) < 0.0028f || p.z < 3.0f;
        return edge ? hex(0x2a211c) : c;
    };
    return part;
}

}  // namespace

Color tropical(Vec3 p, Vec3 n, Color ground, Color petal, Color petal2, Color leaf) {
    const float u = (std::abs(n.x) > std::abs(n.z) ? p.z + 0.31f : p.x) * 8.5f, v = p.y * 8.5f;
    const int x = int(std::floor(u)), y = int(std::floor(v));
    Color c = ground;
    float best = 0;
    for (int j = -1; j <= 1; ++j)
        for (int i = -1; i <= 1; ++i) {
            const int cx = x + i, cy = y + j;
            const float dx = u - (cx + 0.22f + 0.56f * chance(cx, cy, 1)), dy = v - (cy + 0.22f + 0.56f * chance(cx, cy, 2));
            const float far = std::sqrt(dx * dx + dy * dy), turn = std::atan2(dy, dx) + 6.28f * chance(cx, cy, 3);
            const bool flower = chance(cx, cy, 4) > 0.40f;
            const float edge = flower ? 0.36f * (0.70f + 0.30f * std::cos(5 * turn)) : 0.52f * std::pow(std::abs(std::cos(turn * 1.5f)), 2.5f);
            const float inside = step_up(edge + 0.025f, edge - 0.025f, far);
            if (inside <= best) continue;
            best = inside;
            Color f = flower ? (chance(cx, cy, 5) > 0.5f ? petal : petal2) * (0.82f + 0.5f * far) : leaf * (0.9f + 0.6f * std::abs(dx - dy) * 0.5f);
            if (flower && far < 0.075f) f = {1, 0.9f, 0.45f, 1};
            c = mixed(ground, f, inside);
        }
    return c;
}

Person ray() {
    Build build;
    build.muscle = 0.35f, build.shoulders = 1.04f;
    const Body body = std::make_shared<Figure>(build);
    const Looks looks{.skin = 0xd39d78, .hair = 0x2a1a10, .eyes = 0x6d8fa8};

    Person person{.kind = "tb_tolv", .colors = 1024, .normals = 512};
    person.parts.push_back(skin_part(body, looks, "Ray_Skin", "ray_Skin", 0.30f));
    person.parts.push_back(eyes_part(body, looks, "Ray_Eyes", "ray_Eyes"));
    person.parts.push_back(hair_part(body, looks, {.length = 9, .thick = 1.1f, .locks = 100, .comb = {0.1f, 0.3f, -1}, .part = 99, .lift = 1.3f, .sides = 0.4f}, "Ray_Hair", "ray_Hair"));

    const Field jeans_form = trousers(body, {.waist = 1.02f, .knee = 0.017f, .ankle = 0.032f, .jeans = true, .belt = true});
    Part shirt = cloth_part("Ray_Shirt", top(body, {.hem = 0.84f, .sleeve = 0.62f, .ease = 0.010f, .loose = 0.016f, .neck = Top::OPEN, .depth = 0.15f, .buttons = true}, jeans_form), TOP_BOX, {}, 0.17f);
    shirt.cloth = false;
    shirt.paint = [](Vec3 p, Vec3 n) { return tropical(p, n, hex(0xd8443f), hex(0xfff1d8), hex(0xffc24a), hex(0x1f7f6d)); };
    person.parts.push_back(shirt);

    Part vest = trim_part("Ray_Vest", top(body, {.hem = 0.93f, .sleeve = 0, .ease = 0.021f, .loose = 0.010f, .falls = 0.7f, .neck = Top::ROUND, .gap = 0.085f, .gap_low = 0.105f, .armhole = 0.032f, .wrinkles = 0.6f}, shirt.form), TOP_BOX, hex(0x33241c), 0.11f, 0.45f, 0);
    vest.cell = 0.004f;
    vest.paint = [](Vec3 p, Vec3) { return mixed(hex(0x2c1f19), hex(0x5a4031), 0.35f + 0.45f * noise(p * 60.0f) * noise(p * 14.0f)); };
    person.parts.push_back(vest);

    Part jeans = cloth_part("Ray_Jeans", jeans_form, LEGS_BOX, {}, 0.13f);
    jeans.cloth = false;
    jeans.paint = [body](Vec3 p, Vec3 n) {
        const Vec3 q = folded(p);
        const float worn = std::exp(-std::pow((q.x - 0.10f) * 18, 2.0f)) * step_up(-0.02f, 0.05f, p.z) * step_up(0.30f, 0.55f, p.y) * step_up(0.95f, 0.75f, p.y);
        Color c = mixed(hex(0x4a6488), hex(0x93aac4), 0.65f * worn + 0.10f * noise(p * 300.0f) + 0.08f * n.y);
        return p.y > 0.976f ? (std::abs(p.x) < 0.022f && p.z > 0 ? hex(0xc9a24b) : hex(0x3a2418)) : c;
    };
    person.parts.push_back(jeans);
    Part boots = trim_part("Ray_Boots", shoes(body, BOOT), FEET_BOX, hex(0x4a3022), 0.06f, 0.55f, 0);
    boots.paint = [](Vec3 p, Vec3) { return p.y < 0.022f ? hex(0x1d1712) : mixed(hex(0x4a3022), hex(0x7b5a40), 0.3f + 0.4f * noise(p * 50.0f)); };
    person.parts.push_back(boots);
    person.parts.push_back(mask_part(body));
    return person;
}

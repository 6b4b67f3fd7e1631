/*
 * Chooses clothes for characters and puts them on their meshes. Looks::drawn turns a kind and a
 * seed into an outfit, Looks::unlike tries several seeds and keeps the one least like what others
 * wear, and Looks::dress matches an outfit to meshes by the last word of their names. For that it
 * takes textures from fabric and materials from dyed, which both keep what they have made, so
 * people in equal clothes share them. Looks::finish changes the materials of the meshes
 * themselves, while a dyed copy keeps the state they had when it was taken.
 */
#include "characters/looks.h"

#include "characters/humanoid.h"
#include "core/kit.h"

#include "platform/image.h"
#include "platform/material.h"
#include "platform/of_scene.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

// Red is the highest of the three bytes and blue the lowest: 0xf2b8c6 gives about 0.95, 0.72,
// 0.78. These are colours as the eye sees them, so they go through as_light before they become the
// colour of a material.
constexpr Color hex(uint32_t rgb) { return {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255}; }

// The colours of 1986
using Palette = std::vector<Color>;
// The left side is taken by value, so joining leaves the constants below untouched. Duplicates
// stay: KHAKI + PASTEL holds 0xf4f1e8 twice among its 14 colours.
Palette operator+(Palette a, const Palette& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// The order matters: drawn refers to entries 1, 5 and 7 by index to keep them off trousers that
// match the suit. If a colour is inserted or moved, those indices must follow.
const Palette PASTEL{hex(0xf4f1e8), hex(0xf2b8c6), hex(0xa8dcd9), hex(0xbfe3c4), hex(0xc9b8e6), hex(0xf6d7a7), hex(0x9fc7ec), hex(0xf3a59a)};
// The first entries are used by index too: 0 to 2 join the colours of hoodies, 0 and 1 those of
// skirts.
const Palette NEON{hex(0xff3fa4), hex(0x20d3d1), hex(0xffd23f), hex(0x9b5cff), hex(0xff7a3d), hex(0x3ddc84), hex(0xff5f6d), hex(0x36a9ff)};
const Palette TRACK{hex(0x5b2a86), hex(0x0f7c86), hex(0xb0124a), hex(0x1e3f8a), hex(0xc98a00), hex(0x1a1a1e), hex(0x2f6f3a)};
const Palette KHAKI{hex(0xe9dfc8), hex(0xd8c39a), hex(0xf4f1e8), hex(0x8fb3d9), hex(0x2b2f3a), hex(0xc2b280)};
const Palette JEANS{hex(0x4a6fa5), hex(0x6f93c0), hex(0x2f4468), hex(0xd8c39a), hex(0x4b4f57), hex(0xf4f1e8)};
// The first colour stands here twice and so takes two of the five places.
const Palette SHOE{hex(0xf4f1e8), hex(0xf4f1e8), hex(0x2a2420), hex(0x6b4a33), hex(0xd0d0d0)};
const Palette HAWAII_BG{hex(0x1f9fa8), hex(0xd9434f), hex(0x1e3f8a), hex(0xf4f1e8), hex(0xf2a33a)};
constexpr Color CREAM = hex(0xf4f1e8), BLACK = hex(0x1a1a1e);

// For bodies dressed by opts.top, bottom and shoes: dress looks here when the outfit has no
// garment for a mesh.
constexpr std::string_view TOPS[] = {"Shirt", "Hoody", "Suit", "Jacket", "Vest", "Coat"}, BOTTOMS[] = {"Pants", "Bottoms", "Shorts"},
                           SHOES[] = {"Sneakers", "Shoe", "Heels", "Boots"};

// How skin, hair, cloth and gold of the heroes shine. What has no row stays as it was painted.
constexpr struct HeroMat {
    // Must equal the whole name of the material, since finish compares nothing less.
    std::string_view material;
    // Multiplied into the colour the material already has: {1, 1, 1} changes nothing, while 0.42
    // leaves 42 % of the blue.
    Color dye;                                   // of what was painted
    float rough, shine, rim, skin;
    bool wraps;                                  // light creeps round the edge
} HERO_MAT[] = {
    // material          dye                    rough  shine  rim    skin   wraps
    {"nico_SkinHead",    {0.70f, 0.73f, 0.80f}, 0.60f, 0.40f, 0.20f, 0.26f, true},
    {"nico_Skin",        {0.70f, 0.73f, 0.80f}, 0.60f, 0.40f, 0.20f, 0.26f, true},
    {"nico_Shirt",       {1, 1, 1},             0.90f, 0.22f, 0.12f, 0,     false},
    {"nico_Pants",       {1, 1, 1},             0.93f, 0.22f, 0,     0,     false},
    {"nico_CuffM",       {1, 1, 1},             0.93f, 0.22f, 0,     0,     false},
    {"nico_Hair",        {1, 1, 1},             0.78f, 0.30f, 0,     0,     true},
    {"nico_M_Eyes",      {1, 1, 1},             0.12f, 0.65f, 0,     0,     false},
    {"nico_Lens",        {1, 1, 1},             0.10f, 0.35f, 0,     0,     false},
    {"nico_GoldM",       {1.08f, 0.90f, 0.42f}, 0.40f, 0.48f, 0,     0,     false},
    {"nico_AviGold",     {1.08f, 0.90f, 0.42f}, 0.40f, 0.48f, 0,     0,     false},
    {"roxy_SkinHead",    {0.86f, 0.82f, 0.80f}, 0.76f, 0.26f, 0.16f, 0.22f, true},
    {"roxy_Skin",        {0.86f, 0.82f, 0.80f}, 0.76f, 0.26f, 0.16f, 0.22f, true},
    {"roxy_Top",         {1, 1, 1},             0.92f, 0.20f, 0.12f, 0,     false},
    {"roxy_Jeans",       {1, 1, 1},             0.93f, 0.22f, 0,     0,     false},
    {"roxy_Coif",        {1, 1, 1},             0.50f, 0.45f, 0,     0,     true},
    {"roxy_Scrunchie",   {1, 1, 1},             0.80f, 0.25f, 0.10f, 0,     false},
    {"roxy_Hair",        {0.92f, 0.86f, 0.80f}, 0.88f, 0.10f, 0,     0,     true},
    {"roxy_M_Eyes",      {1, 1, 1},             0.12f, 0.65f, 0,     0,     false},
    {"roxy_Lens",        {1, 1, 1},             0.10f, 0.35f, 0,     0,     false},
    {"roxy_GoldM",       {1.08f, 0.90f, 0.42f}, 0.40f, 0.48f, 0,     0,     false},
    {"roxy2_Head",       {0.92f, 0.90f, 0.90f}, 0.64f, 0.28f, 0.10f, 0.20f, true},
    {"roxy2_Skin",       {0.92f, 0.90f, 0.90f}, 0.64f, 0.28f, 0.10f, 0.20f, true},
    {"roxy2_Body",       {0.97f, 0.96f, 0.96f}, 0.80f, 0.22f, 0.06f, 0,     true},
    {"deacon_SkinHead",  {0.95f, 0.95f, 0.95f}, 0.72f, 0.32f, 0.25f, 0.22f, true},
    {"deacon_Skin",      {0.95f, 0.95f, 0.95f}, 0.72f, 0.32f, 0.25f, 0.22f, true},
    {"deacon_Jacket",    {1, 1, 1},             0.90f, 0.06f, 0,     0,     false},
    {"deacon_Shirt",     {1, 1, 1},             0.70f, 0.35f, 0.10f, 0,     false},
    {"deacon_Pants",     {1, 1, 1},             0.93f, 0.22f, 0,     0,     false},
    {"deacon_Hair",      {1, 1, 1},             0.95f, 0.08f, 0,     0,     true},
    {"deacon_Mustache",  {1, 1, 1},             0.98f, 0.04f, 0,     0,     true},
    {"deacon_M_Eyes",    {1, 1, 1},             0.12f, 0.65f, 0,     0,     false},
    {"deacon_Lens",      {1, 1, 1},             0.10f, 0.35f, 0,     0,     false},
    {"deacon_GoldM",     {1.08f, 0.90f, 0.42f}, 0.40f, 0.48f, 0,     0,     false},
    {"deacon_AviGold",   {1.08f, 0.90f, 0.42f}, 0.40f, 0.48f, 0,     0,     false},
    {"marlow_Jacket",    {1, 1, 1},             0.92f, 0.04f, 0.10f, 0,     false},
    {"marlow_Tee",       {1, 1, 1},             0.92f, 0.10f, 0.12f, 0,     false},
};

// "Hoody_Skin" is skin: only the last word of a name says what a mesh is.
std::string_view last_word(std::string_view name) { return name.substr(name.rfind('_') + 1); }

// A word may stand anywhere in the name, so "Shoe" is found in "Shoes" as well. Case counts.
template <class List> bool has_one(std::string_view name, const List& words) {
    return std::any_of(std::begin(words), std::end(words), [&](std::string_view word) { return name.find(word) != name.npos; });
}

// Faint twill. The cloth of the model, its seams and folds, shows through.
Image weave(Color color) {
    Image cloth(32, 32);
    // A fixed seed, so the same colour gives the same cloth each time.
    Random noise(3);
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x) {
            // Noise of up to 0.03 and a diagonal step of 0.03 keep n between 0.94 and 1.06. The
            // diagonal repeats every 4 pixels, which divides 32, so it runs on unbroken where the
            // tile repeats.
            const float n = 1 + (noise.uniform() - 0.5f) * 0.06f + ((x + y) % 4 < 2 ? 0.03f : -0.03f);
            cloth.set(x, y, {color.r * n, color.g * n, color.b * n, 0.76f});
        }
    return cloth;
}

// Four pixels are wide enough because nothing changes along x.
Image stripes(Color color, Color accent) {
    Image cloth(4, 128);
    color.a = 0.76f, accent.a = 0.8f;
    // The first 3 of every 32 rows take the accent: rows 0 to 2, 32 to 34, 64 to 66 and 96 to 98.
    for (int y = 0; y < 128; ++y) cloth.fill({{0, float(y)}, {4, 1}}, y % 32 >= 3 ? color : accent);
    return cloth;
}

// Measures each pixel from its centre, hence the 0.5, and colours it by its distance from the
// middle. Pixels beyond the petals are not written.
Image flower(int r, Color petal, Color heart) {
    Image stamp(2 * r, 2 * r);
    for (int y = 0; y < 2 * r; ++y)
        for (int x = 0; x < 2 * r; ++x) {
            const float u = float(x - r) + 0.5f, v = float(y - r) + 0.5f, d = std::sqrt(u * u + v * v);
            // |cos(2.5 a)| repeats every 72 degrees, which makes five petals. With r = 9 the edge
            // swings between 4.95 and 9 pixels, and the heart takes the inner 1.8.
            const float edge = float(r) * (0.55f + 0.45f * std::abs(std::cos(2.5f * std::atan2(v, u))));
            if (d < 0.2f * float(r)) stamp.set(x, y, heart);
            else if (d < edge) stamp.set(x, y, petal * (0.82f + 0.18f * d / edge));
        }
    return stamp;
}

// An ellipse turned by so many radians: along and across are the pixel's coordinates in the leaf's
// own axes.
Image leaf(int r, Color color, float turn) {
    Image stamp(2 * r, 2 * r);
    const float length = float(r) * float(r), c = std::cos(turn), s = std::sin(turn);
    for (int y = 0; y < 2 * r; ++y)
        for (int x = 0; x < 2 * r; ++x) {
            const float u = float(x - r) + 0.5f, v = float(y - r) + 0.5f, along = u * c + v * s, across = v * c - u * s;
            // 0.09 is 0.3 squared, so the leaf is 0.3 times as wide as it is long: r = 11 gives
            // half axes of 11 and 3.3 pixels. The strip within 0.8 of the long axis becomes a
            // paler vein.
            if (along * along / length + across * across / (0.09f * length) >= 1) continue;
            stamp.set(x, y, std::abs(across) < 0.8f ? lerp(color, {1, 1, 1}, 0.25f) : color);
        }
    return stamp;
}

Image hawaii(Color ground) {
    constexpr int SIDE = 256;
    Image cloth(SIDE, SIDE, {ground.r, ground.g, ground.b, 0.9f});
    // Seeded from the blue of the ground alone, so a ground always gets the same print, and the
    // five of HAWAII_BG, whose blues all differ, start from different seeds.
    Random chance(uint64_t(ground.b * 255) << 8 | 255);
    // Weighted brightness. Cream comes to about 0.94 and orange 0xf2a33a to 0.67, so both count as
    // light and get crimson flowers where the darker grounds get white ones.
    const bool light = 0.2126f * ground.r + 0.7152f * ground.g + 0.0722f * ground.b > 0.6f;
    const Color green = light ? hex(0x3f9a52) : hex(0x2f7a3c), heart = hex(0xffe27a);
    const Image flowers[] = {flower(9, hex(0xff4f7b), heart), flower(9, hex(0xffd24a), hex(0xb0124a)), flower(9, hex(0xff8a3d), heart),
                             flower(9, light ? hex(0xb0124a) : hex(0xffffff), heart)};
    const Image leaves[] = {leaf(11, green, 0.6f), leaf(11, green * 0.8f, -0.9f)};
    const auto scatter = [&](const Image* stamps, int kinds, int count) {
        for (int i = 0; i < count; ++i) {
            const Image& stamp = stamps[chance.whole(0, kinds - 1)];
            // x and y are drawn in statements of their own because the order in which arguments of
            // one call are evaluated is not fixed, and the print would depend on it.
            const int x = chance.whole(0, SIDE - 1);
            const int y = chance.whole(0, SIDE - 1);
            // A stamp that overhangs the right or lower edge returns on the opposite side: an 18
            // pixel flower at x = 250 covers 250 to 255, and its copy at -6 covers 0 to 11.
            for (const int dx : {0, -SIDE})      // the print has no seam
                for (const int dy : {0, -SIDE}) cloth.put(stamp, x + dx, y + dy);
        }
    };
    // Leaves first, so that the flowers lie on top of them.
    scatter(leaves, 2, 70);
    scatter(flowers, 4, 95);
    return cloth;
}

// Makes each cloth once per key and hands out the same texture afterwards. dyed relies on that,
// because it tells cloths apart by their address.
std::shared_ptr<Texture> fabric(const Garment& garment) {
    static OfScene<std::map<std::string, std::shared_ptr<Texture>>> woven;
    const auto bytes = [](Color c) { return Image::as_byte(c.r) << 16 | Image::as_byte(c.g) << 8 | Image::as_byte(c.b); };
    // Colours enter the key as bytes, so two that round to the same bytes share a cloth. The
    // reference points into the map, and assigning to it below is what stores the texture.
    auto& cloth = woven[format("%06x_%d_%06x", bytes(garment.color), garment.print, bytes(garment.accent))];
    if (cloth) return cloth;
    if (garment.print == Garment::HAWAII) cloth = texture(hawaii(garment.color));
    else if (garment.print == Garment::STRIPE) cloth = texture(stripes(garment.color, garment.accent));
    else cloth = texture(weave(garment.color));
    // THROUGH has no pattern of its own and gets the plain weave; what sets it apart is the dye
    // that dress adds.
    return cloth;
}

// What one sees first of somebody.
Garment first_seen(const CharacterOpts& opts) { return opts.fab.empty() ? Garment{opts.top.value_or(Color{})} : opts.fab.front().second; }

// One copy of a material for everybody who wears the same.
std::shared_ptr<Material> dyed(const std::shared_ptr<Material>& plain, std::shared_ptr<Texture> cloth, Color color) {
    // plain is held here because its address is part of the key: were it freed, another material
    // could turn up at that address and be taken for it. The cloth is kept alive by made->detail
    // in the same way.
    struct Dyed { std::shared_ptr<Material> plain, made; };
    static OfScene<std::map<std::tuple<const Material*, const Texture*, float, float, float>, Dyed>> known;
    Dyed& entry = known[{plain.get(), cloth.get(), color.r, color.g, color.b}];
    if (!entry.made) {
        // A copy, so the material shared by undyed bodies stays as it is. Later changes to plain
        // don't reach it.
        entry = {plain, std::make_shared<Material>(*plain)};
        // Alpha comes from the plain material, which is why color.a is not part of the key.
        entry.made->color = {color.r, color.g, color.b, plain->color.a};
        entry.made->detail = std::move(cloth);
        entry.made->detail_from = Material::UV;
    }
    return entry.made;
}

// The upper half of a ball of radius 1, sewn of six panels.
std::shared_ptr<Mesh> dome() {
    constexpr size_t COLUMNS = 24, PANELS = 6;
    constexpr float SEAM = 0.7f;
    Surface half = Mesh::ball(1)->surfaces()[0];
    std::vector<uint32_t> kept;
    for (size_t i = 0; i + 2 < half.indices.size(); i += 3) {
        const uint32_t* const corner = &half.indices[i];
        const float lowest = std::min({half.points[corner[0]].y, half.points[corner[1]].y, half.points[corner[2]].y});
        // The small tolerance keeps triangles that touch the equator even if rounding puts a
        // corner just below 0. Points of the lower half stay in the list, merely unused, so the
        // indices remain valid.
        if (lowest > -0.01f) kept.insert(kept.end(), corner, corner + 3);
    }
    half.indices = std::move(kept);
    for (size_t k = 0; k < half.points.size(); ++k) {
        // Counts on the ball having 25 points in a row, the last on top of the first. Columns 0,
        // 4, 8 and so on to 24 are darkened, and as 0 and 24 coincide that makes six seams. There
        // must be one colour for every point, used or not.
        const float light = k % (COLUMNS + 1) % (COLUMNS / PANELS) ? 1 : SEAM;
        half.colors.push_back({light, light, light});
    }
    return std::make_shared<Mesh>(std::vector<Surface>{std::move(half)});
}

// A disc of radius 1 whose sides bend down.
std::shared_ptr<Mesh> bent_disc() {
    // The drop grows with the square of x: 0.55 at x = 0.5 and 2.2 at the rim. add_cap flattens it
    // to 0.03 of its height.
    Surface disc = Mesh::tube(1, 1, 1, 20)->surfaces()[0];
    for (Vec3& p : disc.points) p.y -= 2.2f * p.x * p.x;
    return std::make_shared<Mesh>(std::vector<Surface>{std::move(disc)});
}

}  // namespace

// 0 and 1 stay what they are and the middle darkens: 0.5 becomes about 0.22. Alpha is no colour
// and passes unchanged.
Color as_light(Color seen) { return {std::pow(seen.r, 2.2f), std::pow(seen.g, 2.2f), std::pow(seen.b, 2.2f), seen.a}; }

// Opts that are authored, or that set top without hair_t, come back untouched. Otherwise the kind
// chooses the branch and the seed decides every draw in it, so equal seeds from 0 up give equal
// outfits. The order of the draws is part of that: one more in the middle of a branch changes what
// follows it for every seed.
CharacterOpts Looks::drawn(std::string_view kind, CharacterOpts opts) {
    if (opts.authored || (opts.top && !opts.hair_t)) return opts;
    // A negative seed means any outfit will do. The number drawn in its place is not written back
    // to opts, so the seed can't be used to draw that outfit again.
    Random chance(uint64_t(opts.seed < 0 ? luck.whole(0, 1 << 30) : opts.seed));
    const auto pick = [&](Palette from) { return chance.pick(from); };
    const auto often = [&](float share) { return chance.uniform() < share; };
    const auto plain = [](Color color) { return Garment{color}; };

    // Whoever wears pale pink, peach or coral from head to foot looks naked.
    const auto for_trousers = [](Color suit) { return suit != PASTEL[1] && suit != PASTEL[5] && suit != PASTEL[7]; };

    Outfit fab;
    if (kind == "tb_tourist") {
        if (often(0.7f)) fab.push_back({"Shirt", {pick(HAWAII_BG), Garment::HAWAII}});
        else fab.push_back({"Shirt", plain(pick(NEON))});
        fab.push_back({"Shorts", plain(pick(KHAKI))});
        fab.push_back({"Shoe", plain(pick(SHOE))});
    } else if (kind == "tb_business" || kind == "tb_boss") {
        // One draw for both, so that coat and jacket match.
        const Color suit = pick(PASTEL);
        fab = {{"Coat", plain(suit)}, {"Jacket", plain(suit)}};
        // If the suit is one of the three skin-like pastels, the trousers come from KHAKI even
        // when the 0.6 would have matched them.
        fab.push_back({"Pants", plain(often(0.6f) && for_trousers(suit) ? suit : pick(KHAKI))});
        fab.push_back({"Shirt", plain(often(0.6f) ? pick(NEON) : CREAM)});
        fab.push_back({"Shoe", plain(pick(SHOE))});
    } else if (kind == "tb_biz_w") {
        const Color suit = often(0.6f) ? pick(PASTEL) : pick(NEON);
        fab.push_back({"Suit", plain(suit)});
        // Only a pastel suit can fail for_trousers; no NEON colour is among the three.
        fab.push_back({"Pants", plain(often(0.5f) && for_trousers(suit) ? suit : CREAM)});
        fab.push_back({"Shirt", plain(pick(PASTEL))});
        fab.push_back({"Heels", plain(pick(NEON))});
    } else if (kind == "tb_tourist_w") {
        const Color suit = pick(NEON);
        fab.push_back({"Suit", {suit, often(0.35f) ? Garment::STRIPE : Garment::PLAIN}});
        fab.push_back({"Pants", plain(pick(KHAKI + PASTEL))});
        fab.push_back({"Heels", plain(pick(NEON))});
    } else if (kind == "tb_beach_w") {
        const Color shirt = pick(NEON);
        fab.push_back({"Shirt", {shirt, often(0.4f) ? Garment::STRIPE : Garment::PLAIN}});
        fab.push_back({"Pants", plain(pick(NEON + Palette{CREAM}))});
        fab.push_back({"Sneakers", plain(CREAM)});
    } else if (kind == "tb_brute") {
        fab.push_back({"Bottoms", plain(pick(KHAKI + Palette{hex(0x3b4a6b), hex(0x4a3b2a)}))});
    } else if (kind == "tb_gang" || kind == "tb_hoody") {
        // Ten colours: the seven of TRACK and three bright ones.
        const Color track = pick(TRACK + Palette{NEON[0], NEON[1], NEON[2]});
        fab.push_back({"Hoody", {track, often(0.3f) ? Garment::STRIPE : Garment::PLAIN}});
        fab.push_back({"Pants", plain(often(0.5f) ? track : BLACK)});
        fab.push_back({"Sneakers", plain(often(0.7f) ? CREAM : pick(NEON))});
    } else if (kind == "female") {
        fab.push_back({"Top", {pick(NEON + PASTEL), often(0.3f) ? Garment::STRIPE : Garment::PLAIN}});
        fab.push_back({"Skirt", plain(pick(JEANS + Palette{NEON[0], NEON[1]}))});
        fab.push_back({"Feet", plain(CREAM)});
    } else if (kind == "tb_street" && opts.seed >= 0 && !opts.top) {         // the plain man, in colours of his own
        // Colours without prints: dress weaves a cloth for the top but only dyes trousers and
        // shoes. With a negative seed he falls to the last branch and is returned as he came.
        opts.top = pick(often(0.5f) ? NEON : PASTEL), opts.bottom = pick(JEANS), opts.shoes = pick(SHOE);
        return opts;
    } else {
        return opts;                             // looks as it was made, or as the caller says
    }
    opts.fab = std::move(fab);
    // A top can still be set here if the caller also gave hair_t. Left in place, it would make
    // dress recolour clothes that the outfit doesn't name.
    opts.top.reset();
    return opts;
}

// Falls from 1 for equal colours to 0 at a distance of 0.5, and is halved if the prints differ.
// The pinks 0xff3fa4 and 0xff5f6d lie 0.25 apart and score 0.5.
float Looks::alike(const Garment& a, const Garment& b) {
    const float r = a.color.r - b.color.r, g = a.color.g - b.color.g, u = a.color.b - b.color.b;
    return std::max(0.0f, 1 - 2 * std::sqrt(r * r + g * g + u * u)) * (a.print == b.print ? 1 : 0.5f);
}

// Above 0.7 means colours less than 0.15 apart and the same print, since different prints reach
// 0.5 at most.
bool Looks::doubles(const Humanoid& a, const Humanoid& b) { return a.kind == b.kind && alike(a.striking, b.striking) > 0.7f; }

// Returns opts with a seed, not with the outfit: drawn must be called with them to get the clothes
// that were compared here. It stops early once a seed resembles nobody, and otherwise settles for
// the best of its tries. Pointers in others must not be null.
CharacterOpts Looks::unlike(std::string_view kind, const CharacterOpts& opts, const std::vector<const Humanoid*>& others, Vec3 at) {
    constexpr int TRIES = 24;
    constexpr float AROUND = 40;                 // m
    constexpr float ELSEWHERE = 0.5f;            // as bad as here is a double farther away
    // Without a place nobody counts as far away.
    const auto counts = [&](const Humanoid& other) { return somewhere(at) && length(other.world_place().origin - at) > AROUND ? ELSEWHERE : 1; };
    CharacterOpts best;
    // More than any likeness can be, so the first try is always taken and best never stays empty.
    float least = 2;
    for (int k = 0; k < TRIES && least > 0; ++k) {
        CharacterOpts tried = opts;
        tried.seed = luck.whole(0, 1 << 30);
        const Garment seen = first_seen(drawn(kind, tried));
        float most = 0;                          // 1: his double
        // The worst match decides, not the sum. An equal garment counts 1 on the same kind nearby,
        // 0.5 on another kind or beyond 40 m, and 0.25 if both hold.
        for (const Humanoid* other : others) most = std::max(most, alike(seen, other->striking) * (other->kind == kind ? 1 : 0.5f) * counts(*other));
        if (most < least) least = most, best = tried;
    }
    return best;
}

void Looks::dress(Humanoid& body, const CharacterOpts& opts) {
    // Set before the early return, because unlike and doubles also compare people who keep the
    // clothes of their model.
    body.striking = first_seen(opts);
    if (!opts.top && opts.fab.empty() && !opts.hair_t) return;
    for (Visual* worn : body.skel->all<Visual>()) {
        const std::string_view word = last_word(worn->name);
        std::optional<Garment> garment;
        std::optional<Color> color;
        for (const auto& [of, chosen] : opts.fab)
            if (word.find(of) != word.npos) garment = chosen;
        // The outfit goes first; top, bottom and shoes serve only the meshes it leaves out. Once
        // top is set, missing bottom or shoes count as Color{}.
        if (!garment && opts.top) {
            if (has_one(word, TOPS)) garment = Garment{*opts.top};
            else if (has_one(word, BOTTOMS)) color = opts.bottom.value_or(Color{});
            else if (has_one(word, SHOES)) color = opts.shoes.value_or(Color{});
        }
        // The whole last word must be "Hair", unlike the looser match for clothes.
        const bool tinted = word == "Hair" && opts.hair_t;
        if (tinted) color = opts.hair_t;
        if ((!garment && !color) || !worn->mesh) continue;
        const size_t surfaces = worn->mesh->surfaces().size();
        // One slot for each surface, so that materials[i] below exists.
        worn->materials.resize(surfaces);
        for (size_t i = 0; i < surfaces; ++i)
            if (const auto look = worn->in_effect(int(i))) {
                // Hair keeps its own colour and is multiplied by the tint, other things lose
                // theirs. A woven garment already has its colour in the cloth, so only THROUGH is
                // dyed with it as well.
                const Color own = tinted ? look->color : Color{}, dye = !garment ? as_light(*color) : garment->print == Garment::THROUGH ? as_light(garment->color) : Color{};
                // Without a garment the surface keeps the detail it had.
                worn->materials[i] = dyed(look, garment ? fabric(*garment) : look->detail, own * dye);
            }
    }
}

// Every body of a kind shares these materials, so each is finished once.
void Looks::finish(Visual& worn) {
    if (!worn.mesh) return;
    // These are the mesh's own materials, not the copies in worn.materials, so a copy that dress
    // took earlier stays unfinished.
    const std::vector<Surface>& surfaces = worn.mesh->surfaces();
    for (size_t i = 0; i < surfaces.size(); ++i) {
        Material* const look = surfaces[i].material.get();
        if (look && look->name == "roxy_Hair") say("T514_HAIR_LOCK mi=%s si=%d from=Material name=%s", worn.name.c_str(), int(i), look->name.c_str());
        if (!look || look->marked("finished")) continue;
        // The dye below is multiplied in, so a second pass would add up: the 0.42 of gold's blue
        // would become 0.18.
        look->mark("finished");
        // Done for any blended material, whether or not HERO_MAT has a row for it.
        if (look->way == Material::BLEND) {      // blended hair would be sorted every frame and cast no shadow
            const bool hair = look->name.ends_with("_Hair");
            look->way = Material::CUT;
            // The lower limit keeps more of the thin strands than the 0.5 for cloth.
            look->cut_at = hair ? 0.35f : 0.5f;
            look->soft_cut = hair ? 0.3f : 0;
            look->both_sides = look->both_sides || hair;
            look->color.a = 1;
        }
        const auto tuned = std::find_if(std::begin(HERO_MAT), std::end(HERO_MAT), [&](const HeroMat& row) { return row.material == look->name; });
        if (tuned == std::end(HERO_MAT)) continue;
        // Alpha is left alone, as the step above may just have set it to 1.
        look->color = {look->color.r * tuned->dye.r, look->color.g * tuned->dye.g, look->color.b * tuned->dye.b, look->color.a};
        look->rough = tuned->rough;
        look->shine = tuned->shine;
        look->rim = tuned->rim;
        look->rim_tint = 0.65f;
        look->skin = tuned->skin;
        look->wraps_light = tuned->wraps;
    }
}

void Looks::shade_plainly(Humanoid& body) {
    // Loaded on the first call and kept for all bodies. The shared mesh outlives the file's nodes,
    // which are freed when the lambda returns.
    static const std::shared_ptr<Mesh> PLAIN = [] {
        const std::unique_ptr<Node> file = Kit::load_glb("shade");
        const Visual* const found = file ? file->find<Visual>("Shade") : nullptr;
        return found ? found->mesh : nullptr;
    }();
    // Must come before the loop: without the plain body, switching off the models' shadows would
    // leave the person with none.
    if (!PLAIN) return;
    for (Node* child : body.skel->children())
        if (auto* const worn = dynamic_cast<Visual*>(child)) worn->shadow = Visual::NONE;
    // Added after the loop, which goes through the children. It shares the body's skeleton, so the
    // shadow moves as he does.
    Visual* const shade = body.skel->add<Visual>("Shade");
    shade->mesh = PLAIN;
    shade->skeleton = body.skel;
    shade->shadow = Visual::ONLY;
}

// Red, with a cream brim. It sits on the upper half of the head and goes where that goes.
void Looks::add_cap(Humanoid& body) {
    // A missing bone gives NOWHERE, and then there is no cap at all.
    const auto rest_of = [&](const char* bone) {
        const int found = body.skel->bone(bone);
        return found < 0 ? NOWHERE : (*body.skel->bones)[size_t(found)].rest.origin;
    };
    const Vec3 top = rest_of("mixamorig_HeadTop_End");
    if (!somewhere(top) || !somewhere(rest_of("mixamorig_Head"))) return;
    // The length of the rest offset serves as the size of the head, and all measures below are
    // shares of it, so the cap fits large and small heads.
    const float d = length(top);
    // The z axis less its part along up, which leaves forward at a right angle to it. This needs a
    // head that doesn't itself point along z, or nothing would remain to make a unit of.
    const Vec3 up = unit(top), forward = unit(Vec3{0, 0, 1} - up * up.z);
    auto follower = std::make_unique<BoneFollower>();
    follower->name = "Cap";
    follower->bone = "mixamorig_Head";
    // The cap hangs below the follower, not directly on the skeleton, so shade_plainly doesn't
    // touch its shadow.
    Node* const cap = body.skel->add(std::move(follower))->add("Cap");
    const auto part = [&](std::shared_ptr<Mesh> mesh, Color color, Vec3 at, Vec3 size) {
        Visual* const made = cap->add<Visual>();
        made->mesh = std::move(mesh);
        made->material = std::make_shared<Material>();
        made->material->color = as_light(color);
        made->material->rough = 0.8f;
        // The vertex colours carry the seams of dome, and the crown is open below, so its inside
        // can be seen.
        made->material->vertex_colors = made->material->both_sides = true;
        made->set_local({scaled({cross(up, forward), up, forward}, size), at});
    };
    // Built once and shared by all caps; only the materials are made anew for each part.
    static const auto CROWN = dome(), BRIM = bent_disc(), BUTTON = Mesh::ball(1);
    part(CROWN, hex(0xc8102e), top * 0.52f - forward * (0.01f * d), {0.49f * d, 0.54f * d, 0.59f * d});
    // The crown starts at 0.52 of the head's height and is 0.54 high, so its top, where the button
    // sits, is at 1.06.
    part(BUTTON, hex(0x8c0a20), top * 1.06f - forward * (0.01f * d), {0.05f * d, 0.025f * d, 0.05f * d});
    // Reaches from 0.22 d to 0.90 d forward. The crown ends at 0.58 d, so the brim begins beneath
    // it and stands out by 0.32 d.
    part(BRIM, CREAM, top * 0.54f + forward * (0.56f * d), {0.36f * d, 0.03f * d, 0.34f * d});
}

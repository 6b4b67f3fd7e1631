/*
 * Paints the textures of the effects in code, so no image files are needed. Each picture is a
 * function from a place between -1 and 1 to a colour, which `painted` runs for every pixel.
 * Irregular shapes come from `chance`, a fixed hash, through `noise`, `cloudy` and `ragged`, so a
 * picture comes out the same in each run. Every public function paints at its first call and then
 * hands out the same texture, which is therefore shared by all who ask.
 */
#include "effects/pictures.h"

#include <algorithm>
#include <functional>

namespace {

// The same pair gives the same number from 0 to 1, both included. The sums are unsigned on
// purpose: they may wrap, and negative places work too.
float chance(int x, int y) {
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u;
    h = (h ^ h >> 13) * 1274126177u;
    return float((h ^ h >> 16) & 0xffff) / 65535;
}

float noise(Vec2 p) {
    // `floor` rather than a cast, which would round towards zero: -0.3 must fall in cell -1, 0.7
    // of the way across, or the cells either side of zero would run into each other.
    const float fx = std::floor(p.x), fy = std::floor(p.y), u = smoothstep(0, 1, p.x - fx), v = smoothstep(0, 1, p.y - fy);
    const int x = int(fx), y = int(fy);
    return lerp(lerp(chance(x, y), chance(x + 1, y), u), lerp(chance(x, y + 1), chance(x + 1, y + 1), u), v);
}

// The weights add up to 1, so the result stays between 0 and 1, and the thresholds used on it rely
// on that.
float cloudy(Vec2 p) { return noise(p) * 0.55f + noise(p * 2.1f) * 0.3f + noise(p * 4.3f) * 0.15f; }

// Around a point: how ragged the edge is in that direction. `teeth` whole, so that it closes.
float ragged(Vec2 p, int teeth, int seed) {
    // One full round is added so that `turn` stays positive and the cast below rounds down. With
    // 11 teeth it runs from 5.5 to 16.5; both ends lie halfway between teeth 5 and 6 after the
    // remainder, so the edge meets itself.
    const float turn = std::atan2(p.y, p.x) / (2 * PI) * float(teeth) + float(teeth);
    const int at = int(turn);
    return lerp(chance(at % teeth, seed), chance((at + 1) % teeth, seed), smoothstep(0, 1, turn - float(at)));
}

// A picture as a function of the place in it, from -1 to 1 both ways.
std::shared_ptr<Texture> painted(int size, const std::function<Color(Vec2)>& color) {
    Image image(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Takes the middle of each pixel: at size 64 the first lies at -0.984 and the last at
            // 0.984. Just alpha is clamped below; colours may be above 1, as in `billow`.
            Color c = color(Vec2{float(x) + 0.5f, float(y) + 0.5f} * (2.0f / float(size)) - Vec2{1, 1});
            c.a = std::clamp(c.a, 0.0f, 1.0f);
            image.set(x, y, c);
        }
    return texture(image);
}

// Whole up to `out`, then fading to nothing at 1, the rim of the picture.
float soft(float out, float far) { return 1 - smoothstep(out, 1, far); }

}  // namespace

std::shared_ptr<Texture> pictures::spot() {
    static const auto picture = painted(64, [](Vec2 p) { return Color{1, 1, 1, smoothstep(0, 1, 1 - length(p))}; });
    return picture;
}

// It fades by its colour, whose dark steps are finer than alpha's: a flash is 50 times white, and large before the eye each step would show.
std::shared_ptr<Texture> pictures::glow() {
    static const auto picture = painted(128, [](Vec2 p) {
        const float light = std::pow(smoothstep(0, 1, 1 - length(p)), 1 / 2.2f);
        return Color{light, light, light};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::puff() {
    static const auto picture = painted(128, [](Vec2 p) {
        const float cloud = cloudy(p * 2.6f + Vec2{7, 3}), shade = 0.78f + 0.34f * cloudy(p * 3.4f + Vec2{1, p.y});
        // The round fade keeps the corners empty, and the threshold on the cloud tears holes into
        // it. The middle gets up to 0.25 extra and so stays fuller than the rim.
        return Color{shade, shade, shade, soft(0.05f, length(p)) * smoothstep(0.22f, 0.62f, cloud + 0.25f * (1 - length(p)))};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::billow() {
    static const auto picture = painted(128, [](Vec2 p) {
        // Makes ridges of the noise: 0.5 becomes 1, while 0 and 1 both become 0, which leaves
        // bright creases with dark between them.
        const auto fold = [&](float fine, float shift) { return 1 - std::abs(2 * noise(p * fine + Vec2{shift, shift * 2}) - 1); };
        const float folds = 0.55f * fold(2.4f, 3) + 0.3f * fold(5.1f, 8) + 0.15f * fold(10, 5), heat = std::pow(folds, 2.2f) * 1.9f;
        const float edge = length(p) + 0.5f * (0.6f - folds);
        // Green goes with the square of the heat and blue with its cube, so cool parts are dark
        // red and hot ones white. Heat 0.5 gives about 0.66, 0.33, 0.15; heat 1.5 gives 1.66,
        // 2.13, 2.42.
        return Color{0.16f + heat, 0.10f + 0.9f * heat * heat, 0.06f + 0.7f * heat * heat * heat, 1 - smoothstep(0.55f, 0.82f, edge)};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::smoke() {
    static const auto picture = painted(128, [](Vec2 p) {
        const auto fold = [&](float fine, float shift) { return 1 - std::abs(2 * noise(p * fine + Vec2{shift, shift * 2}) - 1); };
        const float folds = 0.6f * fold(2.1f, 4) + 0.3f * fold(4.6f, 7) + 0.1f * fold(9, 2), shade = 0.45f + 0.85f * folds * folds - 0.25f * p.y;
        // Strong folds push the outline outwards and weak ones pull it in, so the edge follows the
        // billows inside.
        return Color{shade, shade, shade, 1 - smoothstep(0.38f, 0.98f, length(p) + 0.45f * (0.5f - folds))};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::flash() {
    static const auto picture = painted(128, [](Vec2 p) {
        // Eleven rays of uneven length. The power makes most of them short, and the longest ends
        // at 0.96, just inside the picture.
        const float far = length(p), ray = std::pow(ragged(p, 11, 5), 2.2f), reach = 0.24f + 0.72f * ray;
        const float heat = std::max(1 - far / reach, 0.0f), core = std::max(1 - far / 0.26f, 0.0f);
        // The pale core is solid up to 0.13 from the middle and has given way to the orange of the
        // rays at 0.26.
        return lerp(Color{1, 0.52f, 0.14f, std::pow(heat, 0.8f)}, Color{1, 0.96f, 0.82f, 1}, std::min(core * 2, 1.0f));
    });
    return picture;
}

std::shared_ptr<Texture> pictures::tongue() {
    static const auto picture = painted(128, [](Vec2 p) {
        // Narrow at the left end, widest in between and closed at the right. The width reaches
        // zero there, hence the least value in the division below.
        const float along = (p.x + 1) / 2, wide = 0.34f * std::pow(along + 0.02f, 0.5f) * std::pow(1 - along, 0.55f) * (0.8f + 0.6f * noise({along * 7, 2}));
        const float heat = std::max(1 - std::abs(p.y) / std::max(wide, 0.001f), 0.0f) * (1 - along);
        return lerp(Color{1, 0.46f, 0.10f, std::pow(heat, 0.6f)}, Color{1, 0.95f, 0.80f, 1}, std::min(heat * heat * 2.2f, 1.0f));
    });
    return picture;
}

std::shared_ptr<Texture> pictures::streak() {
    static const auto picture = painted(64, [](Vec2 p) {
        // Rises slowly from the left and breaks off sharply at the right, so the tail is faint and
        // the head is bright.
        const float across = std::max(1 - std::abs(p.y), 0.0f), along = smoothstep(-1, 0.6f, p.x) * (1 - smoothstep(0.9f, 1, p.x));
        return lerp(Color{1, 0.72f, 0.45f, across * across * along}, Color{1, 1, 1, along}, smoothstep(0.55f, 0.95f, across));
    });
    return picture;
}

std::shared_ptr<Texture> pictures::ring() {
    static const auto picture = painted(128, [](Vec2 p) {
        // A band around 0.78 that ends at 0.62 and 0.94; the noise below makes it patchy, like
        // foam.
        const float far = length(p), edge = 1 - std::min(std::abs(far - 0.78f) / 0.16f, 1.0f);
        return Color{0.92f, 0.98f, 1, edge * (0.35f + 0.65f * noise(p * 9))};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::hole() {
    static const auto picture = painted(64, [](Vec2 p) {
        // The chipped rim lies between 0.42 and 0.80 and so stays outside the dark middle of 0.2.
        const float far = length(p), chipped = 0.42f + 0.38f * ragged(p, 9, 3);
        if (far < 0.2f) return Color{0.03f, 0.03f, 0.035f, 1};
        const float dust = 0.62f + 0.2f * noise(p * 8);
        return Color{dust, dust * 0.97f, dust * 0.92f, (1 - smoothstep(chipped * 0.8f, chipped, far)) * 0.9f};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::dent() {
    static const auto picture = painted(64, [](Vec2 p) {
        const float far = length(p), bare = 0.42f + 0.12f * ragged(p, 13, 4);
        if (far < 0.22f) return Color{0.02f, 0.02f, 0.025f, 1};
        // Brighter towards one corner and darker towards the opposite one, from about 0.85 to
        // 0.15, which makes the bare metal look pressed in.
        const float shine = 0.5f + 0.35f * (p.y - p.x) / std::max(far, 0.01f) * 0.7f;
        return Color{shine, shine, shine * 1.04f, 1 - smoothstep(bare * 0.85f, bare, far)};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::crack() {
    static const auto picture = painted(128, [](Vec2 p) {
        const float far = length(p), turn = (std::atan2(p.y, p.x) + 0.25f * noise(p * 5)) / (2 * PI) * 11;
        // `line` is the distance to the nearest of 11 cracks. It is multiplied by `far` because a
        // step in angle is wider further out, so the cracks keep their width. As 11 is whole, both
        // sides of the cut in the angle agree. `around` is one ragged ring between 0.30 and 0.38.
        const float line = std::abs(turn - std::round(turn)) * far * 4, around = std::abs(far - 0.30f - 0.08f * ragged(p, 11, 8)) * 22;
        const float white = std::max(1 - std::min(line * 9, far < 0.5f ? around : 9.0f), far < 0.1f ? 0.9f : 0.0f);
        return Color{0.93f, 0.97f, 1, std::clamp(white, 0.0f, 1.0f) * soft(0.3f + 0.5f * ragged(p, 11, 9), far)};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::splinter() {
    static const auto picture = painted(64, [](Vec2 p) {
        // Squeezed in x, so the torn patch is about twice as long in y. The grain below runs the
        // same way: its noise changes seven times as fast across as along.
        const float far = length(p * Vec2{2.1f, 1}), torn = 0.5f + 0.5f * ragged(p, 15, 6);
        if (length(p) < 0.18f) return Color{0.07f, 0.045f, 0.03f, 1};
        const float pale = 0.75f + 0.25f * noise({p.x * 14, p.y * 2});
        return Color{0.80f * pale, 0.62f * pale, 0.40f * pale, 1 - smoothstep(torn * 0.8f, torn, far)};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::blood() {
    static const auto picture = painted(128, [](Vec2 p) {
        // Drops that run into each other where they lie close: many in the middle, small ones far out.
        float near = 0;
        for (int drop = 0; drop < 46; ++drop) {
            // Distance, direction and size of a drop come from its number alone, so all pixels see
            // the same 46 drops. Those further out are smaller. This runs for each of 16384
            // pixels, which makes the first call a slow one.
            const float far = 0.92f * std::pow(chance(drop, 1), 0.8f), way = 2 * PI * chance(drop, 2), radius = lerp(0.20f, 0.022f, std::pow(far, 0.6f)) * (0.6f + 0.8f * chance(drop, 3));
            const Vec2 off = p - Vec2{std::cos(way), std::sin(way)} * far;
            const float along = off.x * std::cos(way) + off.y * std::sin(way), across = off.y * std::cos(way) - off.x * std::sin(way);
            const float stretch = 1 + 1.6f * far;            // thrown out, they are longer than wide
            // About 1 at the drop's own rim, more inside and quickly less outside. Added up, two
            // drops that nearly touch pass the threshold of about 1 between them and join. The
            // small term keeps the middle from dividing by zero.
            const float inside = radius * radius / (along * along / (stretch * stretch) + across * across + 0.0004f);
            near += inside * inside;
        }
        const float wet = 0.7f + 0.5f * noise(p * 4), thick = smoothstep(1.2f, 5, near);
        return Color{lerp(0.40f, 0.22f, thick) * wet, 0.012f, 0.015f, smoothstep(0.85f, 1.15f, near) * lerp(0.82f, 0.95f, thick)};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::scorch() {
    static const auto picture = painted(128, [](Vec2 p) {
        // Dividing by the ragged edge, which lies between 0.62 and 1, puts the end of the soot at
        // 1 in every direction, where `soft` reaches zero.
        const float far = length(p) / (0.62f + 0.38f * ragged(p, 19, 7));
        return Color{0.02f, 0.018f, 0.016f, soft(0.12f, std::min(far, 1.0f)) * (0.7f + 0.3f * cloudy(p * 5))};
    });
    return picture;
}

std::shared_ptr<Texture> pictures::burnt() {
    static const auto picture = painted(128, [](Vec2 p) {
        // Turned twice round a ring, so that it repeats without a seam.
        const Vec2 u = Vec2{std::cos(p.x * PI), std::sin(p.x * PI)} * 1.7f, v = Vec2{std::cos(p.y * PI), std::sin(p.y * PI)} * 1.7f;
        const float ash = cloudy(u + Vec2{v.y, v.x} + Vec2{20, 30}), rust = cloudy((u + v) * 1.9f + Vec2{40, 10}), fine = noise(p * 30);
        const Color soot{0.20f, 0.185f, 0.18f}, pale{0.46f, 0.44f, 0.42f}, brown{0.36f, 0.24f, 0.17f};
        // Laid in order: rust over soot, pale ash over both, then a fine grain that darkens or
        // lightens by up to a quarter.
        const Color c = lerp(lerp(soot, brown, smoothstep(0.48f, 0.7f, rust)), pale, smoothstep(0.55f, 0.75f, ash)) * (0.75f + 0.5f * fine);
        return Color{c.r, c.g, c.b, 1};
    });
    return picture;
}

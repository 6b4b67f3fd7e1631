/*
 * Turns functions of place into pictures by averaging fine times fine samples per pixel, and
 * stores pictures on the shelf. Samples are taken with y upwards while image rows go down, so both
 * samplers flip the rows. Results are clipped only after averaging.
 */
#include "studio/city/paint.h"

#include "studio/city/noise.h"

#include "platform/print.h"

#include <cstdlib>

// Skips the first character without looking at it, so the text must begin with "#" or some other
// single sign.
Color html(const char* rrggbb) {
    const unsigned long v = std::strtoul(rrggbb + 1, nullptr, 16);
    return {float(v >> 16 & 255) / 255, float(v >> 8 & 255) / 255, float(v & 255) / 255};
}

Image draw(int width, int height, Vec2 size, const std::function<Color(float, float)>& paint, int fine) {
    Image image(width, height);
    const float step_x = size.x / float(width * fine), step_y = size.y / float(height * fine);
    for (int j = 0; j < height; ++j)
        for (int i = 0; i < width; ++i) {
            Color sum{0, 0, 0, 0};
            for (int s = 0; s < fine * fine; ++s) {
                const Color c = paint((float(i * fine + s % fine) + 0.5f) * step_x, (float((height - j) * fine - s / fine) - 0.5f) * step_y);
                // Colours are weighted by their alpha and divided by the summed alpha below.
                // Otherwise the colour of see-through samples would stain the edges; a fully clear
                // pixel becomes black with alpha 0.
                sum.r += c.r * c.a, sum.g += c.g * c.a, sum.b += c.b * c.a, sum.a += c.a;
            }
            const float k = sum.a > 1e-4f ? 1 / sum.a : 0;
            image.set(i, j, {share(sum.r * k), share(sum.g * k), share(sum.b * k), share(sum.a / float(fine * fine))});
        }
    return image;
}

// Works in two passes, because a normal needs the finished heights of its neighbours. The colour
// picture carries the tint in its alpha; the detail picture holds normal x and y, then roughness
// and glass.
SurfacePictures sample(int n, float metres, const std::function<Spot(float, float)>& spot, int fine, float relief) {
    SurfacePictures made{Image(n, n), Image(n, n)};
    std::vector<float> height(size_t(n) * n), rough = height, glass = height;
    const float step = metres / float(n * fine), k = 1 / float(fine * fine);
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < n; ++i) {
            Color color{0, 0, 0, 0};
            const size_t at = size_t(j) * n + i;
            for (int s = 0; s < fine * fine; ++s) {
                const Spot p = spot((float(i * fine + s % fine) + 0.5f) * step, (float((n - j) * fine - s / fine) - 0.5f) * step);
                color.r += p.color.r * k, color.g += p.color.g * k, color.b += p.color.b * k, color.a += p.tint * k;
                height[at] += p.height * k, rough[at] += p.rough * k, glass[at] += p.glass * k;
            }
            made.color.set(i, j, {share(color.r), share(color.g), share(color.b), share(color.a)});
        }

    // Normals follow from the slope of the relief. The picture repeats, so its edges do too.
    const auto high = [&](int i, int j) { return height[size_t(wrapped(j, n)) * n + wrapped(i, n)]; };
    // The neighbours compared are two pixels apart, hence the 2. A larger relief shortens the span
    // and so tilts the normals more.
    const float span = 2 * metres / float(n) / relief;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < n; ++i) {
            const Vec3 normal = unit(Vec3{high(i - 1, j) - high(i + 1, j), high(i, j + 1) - high(i, j - 1), span});
            const size_t at = size_t(j) * n + i;
            made.detail.set(i, j, {normal.x * 0.5f + 0.5f, normal.y * 0.5f + 0.5f, share(rough[at]), share(glass[at])});
        }
    return made;
}

void put(Shelf& shelf, const std::string& path, const Image& picture, float quality) { shelf.put(path, picture.file(path, quality)); }

Image without_alpha(Image picture) {
    for (int i = 3; i < picture.width() * picture.height() * 4; i += 4) picture.bytes()[i] = 255;
    return picture;
}

// The first sign sets the cell size, so the others should be equally large. Rows are rounded up: 5
// signs in 4 columns need 2.
void put_sheet(Shelf& shelf, const std::string& path, int first, int count, int columns) {
    Image sheet;
    for (int k = 0; k < count; ++k) {
        const Image sign = load_image(format("assets/tex/signs/%d.png", first + k));
        if (k == 0) sheet = Image(sign.width() * columns, sign.height() * ((count + columns - 1) / columns));
        sheet.put(sign, k % columns * sign.width(), k / columns * sign.height(), false);
    }
    put(shelf, path, sheet);
}

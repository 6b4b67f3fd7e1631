/*
 * Paints, combines and resizes pictures in memory, and turns them into PNG or JPEG bytes and back.
 * Colours are stored unmultiplied by alpha, so blending and resizing weigh them by it and divide
 * it out at the end. Resizing first works out the weights for a side, then runs the same pass
 * twice, once for each direction. Saving encodes everything in memory before it touches the disk.
 * Failures come back as an empty picture or string, and reading also warns.
 */
#include "platform/image.h"
#include "platform/files.h"
#include "platform/print.h"

#include <algorithm>
#include <cstring>
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>

namespace {

constexpr float SINC_REACH = 3;    // zero crossings on each side that the sharp filter uses

// A sinc faded out by a wider one. The middle is answered apart, as the formula would divide 0 by
// 0 there.
float windowed_sinc(float x) {
    if (x == 0) return 1;
    if (std::abs(x) >= SINC_REACH) return 0;
    const float a = PI * x, b = a / SINC_REACH;
    return std::sin(a) / a * std::sin(b) / b;
}

float tent(float x) { return std::max(0.0f, 1 - std::abs(x)); }

// Which old pixels make up each new one along a side, and how much of each.
struct Share { int from; std::vector<float> weights; };

// When shrinking, the filter widens with the step so that no old pixel is skipped; when enlarging,
// it keeps its own width. From 4 to 2 with the tent, the first new pixel has its middle at 0.5 and
// takes pixels 0 to 2 with 0.75, 0.75 and 0.25, divided by 1.75.
std::vector<Share> shares(int before, int after, bool sharp) {
    const float step = float(before) / float(after), wide = std::max(step, 1.0f), reach = (sharp ? SINC_REACH : 1) * wide;
    std::vector<Share> all(size_t(after), Share{});
    for (int i = 0; i < after; ++i) {
        // Pixels are measured at their middles, hence the halves; without them the picture would
        // shift.
        const float middle = (float(i) + 0.5f) * step - 0.5f;
        const int from = std::max(0, int(std::ceil(middle - reach))), to = std::min(before - 1, int(std::floor(middle + reach)));
        Share& share = all[size_t(i)];
        share.from = from;
        float sum = 0;
        for (int k = from; k <= to; ++k) {
            const float x = (float(k) - middle) / wide;
            share.weights.push_back(sharp ? windowed_sinc(x) : tent(x));
            sum += share.weights.back();
        }
        // Brings the sum to 1, also where the edge cut the filter short, so an even area keeps its
        // value.
        for (float& weight : share.weights) weight /= sum;
    }
    return all;
}

// Mixes rows of four floats a pixel along x and turns the picture on its side, so that twice does both directions.
std::vector<float> squeezed(const std::vector<float>& from, int width, int height, const std::vector<Share>& shares) {
    // The result is `height` pixels wide and has a row for each share. The shares must have been
    // made for `width`, or the reads leave the row.
    std::vector<float> out(shares.size() * size_t(height) * 4);
    for (int y = 0; y < height; ++y) {
        const float* row = &from[size_t(y) * size_t(width) * 4];
        for (size_t x = 0; x < shares.size(); ++x) {
            float sum[4] = {};
            const float* pixel = row + shares[x].from * 4;
            for (const float weight : shares[x].weights)
                for (int c = 0; c < 4; ++c) sum[c] += weight * *pixel++;
            // Column x becomes row x, and row y becomes column y.
            std::memcpy(&out[(x * size_t(height) + size_t(y)) * 4], sum, sizeof sum);
        }
    }
    return out;
}

}  // namespace

Image::Image(int width, int height, Color color)
    : _width(std::max(width, 0)), _height(std::max(height, 0)), _bytes(size_t(_width) * size_t(_height) * 4) {
    // The bytes start as zeros, so a see-through colour needs no painting; its red, green and blue
    // are dropped.
    if (color.a != 0) fill({{0, 0}, {float(_width), float(_height)}}, color);
}

void Image::fill(Rect part, Color c) {
    // Cut to whole pixels inside the picture, right and bottom excluded: at 10 with size 5 paints
    // 10 to 14. Old pixels are replaced, alpha included, not blended.
    const int left = std::max(0, int(part.at.x)), right = std::min(_width, int(part.at.x + part.size.x));
    const int top = std::max(0, int(part.at.y)), bottom = std::min(_height, int(part.at.y + part.size.y));
    const uint8_t pixel[4] = {as_byte(c.r), as_byte(c.g), as_byte(c.b), as_byte(c.a)};
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) std::memcpy(&_bytes[_place(x, y)], pixel, 4);
}

void Image::put(const Image& what, int x, int y, bool blended) {
    // Only columns that land inside are visited: four columns put at x = 2 on a picture 4 wide
    // leave 0 and 1.
    const int left = std::max(0, -x), right = std::min(what._width, _width - x);
    for (int row = std::max(0, -y); row < std::min(what._height, _height - y); ++row)
        for (int column = left; column < right; ++column) {
            const Color above = what.at(column, row), below = blended ? at(x + column, y + row) : Color{0, 0, 0, 0};
            // What is below shows through the rest. Half-covering white on solid black gives a = 1
            // and (1 * 0.5 + 0 * 0.5) / 1 = 0.5. If both are see-through, a is 0 and must not
            // divide.
            const float rest = below.a * (1 - above.a), a = above.a + rest;
            if (!blended || a == 0) set(x + column, y + row, above);
            else set(x + column, y + row, {(above.r * above.a + below.r * rest) / a, (above.g * above.a + below.g * rest) / a,
                                           (above.b * above.a + below.b * rest) / a, a});
        }
}

Image Image::cut(Rect part) const {
    Image out(int(part.size.x), int(part.size.y));
    // Unblended, so alpha is copied as it is. What lies beyond the source stays see-through.
    out.put(*this, -int(part.at.x), -int(part.at.y), false);
    return out;
}

// Colours count by their alpha, or the hidden colour of see-through pixels would bleed into the edges.
Image Image::resized(int width, int height, bool sharp) const {
    Image out(width, height);
    // An empty side would make the step zero or a division by zero.
    if (_bytes.empty() || out._bytes.empty()) return out;
    std::vector<float> pixels(_bytes.size());
    for (size_t i = 0; i < pixels.size(); i += 4) {
        const float a = _bytes[i + 3];
        for (size_t c = 0; c < 3; ++c) pixels[i + c] = float(_bytes[i + c]) * a / 255;
        pixels[i + 3] = a;
    }
    pixels = squeezed(pixels, _width, _height, shares(_width, out._width, sharp));
    // The picture lies on its side now, so its width is the old height; this pass also sets it
    // upright again.
    pixels = squeezed(pixels, _height, out._width, shares(_height, out._height, sharp));
    for (size_t i = 0; i < pixels.size(); i += 4) {
        // The sharp filter has negative weights and can overshoot, so alpha is clamped before it
        // divides the colours.
        const float a = std::clamp(pixels[i + 3], 0.0f, 255.0f);
        for (size_t c = 0; c < 3; ++c) out._bytes[i + c] = a > 0 ? as_byte(pixels[i + c] / a) : 0;
        out._bytes[i + 3] = as_byte(a / 255);
    }
    return out;
}

std::string Image::file(std::string_view path, float quality) const {
    bool solid = true;
    for (size_t i = 3; i < _bytes.size(); i += 4) solid = solid && _bytes[i] == 255;
    const bool jpeg = path.ends_with(".jpg") || path.ends_with(".jpeg");

    // Alpha is left out when every pixel is solid, and for JPEG, which has none; see-through
    // pixels then show their stored colour.
    const int channels = solid || jpeg ? 3 : 4;
    std::vector<uint8_t> pixels(size_t(_width) * size_t(_height) * size_t(channels));
    for (size_t from = 0, to = 0; from < _bytes.size(); from += 4, to += size_t(channels))
        std::memcpy(&pixels[to], &_bytes[from], size_t(channels));

    std::string file;
    // The encoder may hand over its bytes in several pieces, so they are appended.
    const auto write = [](void* file, void* bytes, int size) { static_cast<std::string*>(file)->append(static_cast<char*>(bytes), size_t(size)); };
    const int done = jpeg ? stbi_write_jpg_to_func(write, &file, _width, _height, channels, pixels.data(), int(quality * 100 + 0.5f))
                          : stbi_write_png_to_func(write, &file, _width, _height, channels, pixels.data(), _width * channels);
    return done ? file : "";
}

bool Image::save(std::string_view path, float quality) const {
    const std::string bytes = file(path, quality);
    return !bytes.empty() && files::write(path, bytes);
}

Image read_image(std::string_view bytes, std::string_view name) {
    int width = 0, height = 0, channels = 0;
    // The last 4 asks for RGBA whatever the file holds, which fits the copy below.
    uint8_t* pixels = stbi_load_from_memory(reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()), &width, &height, &channels, 4);
    if (!pixels) {
        warn("Picture %s can't be read: %s", std::string(name).c_str(), stbi_failure_reason());
        return Image();
    }
    Image image(width, height);
    std::memcpy(image.bytes(), pixels, size_t(width) * size_t(height) * 4);
    stbi_image_free(pixels);
    return image;
}

Image load_image(std::string_view path) {
    if (const auto bytes = files::read(path)) return read_image(*bytes, path);
    warn("Picture %s is missing", std::string(path).c_str());
    return Image();
}

#pragma once
#include "platform/math.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A picture on the processor: 8-bit RGBA, rows from the top. What lies outside is see-through and can't be painted.
class Image {
public:
    explicit Image(int width = 0, int height = 0, Color fill = {0, 0, 0, 0});
    int width() const { return _width; }
    int height() const { return _height; }

    Color at(int x, int y) const {
        if (!_has(x, y)) return {0, 0, 0, 0};
        const uint8_t* const p = bytes() + _place(x, y);
        return {float(p[0]) / 255, float(p[1]) / 255, float(p[2]) / 255, float(p[3]) / 255};
    }
    void set(int x, int y, Color c) {
        if (!_has(x, y)) return;
        uint8_t* const p = bytes() + _place(x, y);
        p[0] = as_byte(c.r), p[1] = as_byte(c.g), p[2] = as_byte(c.b), p[3] = as_byte(c.a);
    }
    void fill(Rect part, Color c);
    void put(const Image& what, int x, int y, bool blended = true);      // blended: by its alpha
    Image cut(Rect part) const;
    Image resized(int width, int height, bool sharp = true) const;       // sharp: windowed sinc, else linear

    bool save(std::string_view path, float quality = 0.9f) const;        // .png or .jpg; makes the folders
    std::string file(std::string_view path, float quality = 0.9f) const; // what save would write there; empty when it fails
    const uint8_t* bytes() const { return _bytes.data(); }               // for the graphics card and for files
    uint8_t* bytes() { return _bytes.data(); }

    static uint8_t as_byte(float share) { return uint8_t((share > 0 ? share < 1 ? share : 1 : 0) * 255 + 0.5f); }

private:
    bool _has(int x, int y) const { return x >= 0 && y >= 0 && x < _width && y < _height; }
    size_t _place(int x, int y) const { return (size_t(y) * size_t(_width) + size_t(x)) * 4; }

    int _width, _height;
    std::vector<uint8_t> _bytes;
};

// 0 x 0, and a warning that names the file, when there is no picture.
Image load_image(std::string_view path);
Image read_image(std::string_view bytes, std::string_view name);         // PNG or JPEG; the name is for the warning
Image draw_svg(std::string_view text, float scale = 1);                  // path, rect, circle and line; flat fill and stroke

// A picture for the renderer.
struct Texture : std::enable_shared_from_this<Texture> {
    Vec2 size;
    std::string path;                            // empty: made in code
    Image read() const;
};
std::shared_ptr<Texture> texture(const Image& image, bool mipmaps = true);
std::shared_ptr<Texture> texture_volume(const std::vector<Image>& slices);
void renew(Texture& worn, Texture& by);          // whoever wears the first one shows the other's picture now

#pragma once
#include "platform/math.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A picture on the processor, and the textures that the renderer makes of it.
// 8-bit RGBA, rows from the top; what lies outside is see-through and can't be painted.
class Image { public:
    explicit Image(int width = 0, int height = 0, Color fill = {0, 0, 0, 0});
    int width() const, height() const;  Color at(int x, int y) const;
    void set(int x, int y, Color c), fill(Rect part, Color c), put(const Image& what, int x, int y, bool blended = true);
    Image cut(Rect part) const, resized(int width, int height, bool sharp = true) const;    // sharp: windowed sinc
    bool save(std::string_view path, float quality = 0.9f) const;                // .png or .jpg; makes the folders
    std::string file(std::string_view path, float quality = 0.9f) const;         // what save would write there; empty when it fails
    const uint8_t* bytes() const { return _bytes.data(); }                       // for the graphics card and for files
    uint8_t* bytes() { return _bytes.data(); }
private:
    int _width, _height;
    std::vector<uint8_t> _bytes;
};
Image load_image(std::string_view path), draw_svg(std::string_view text, float scale = 1);      // 0 x 0 and a warning when there is none
Image read_image(std::string_view bytes, std::string_view name);                 // PNG or JPEG; the name is for the warning
struct Texture : std::enable_shared_from_this<Texture> { Vec2 size; std::string path; Image read() const; };
std::shared_ptr<Texture> texture(const Image& image, bool mipmaps = true), texture_layers(const std::vector<Image>& images),
    texture_volume(const std::vector<Image>& slices);
void renew(Texture& worn, Texture& by);          // whoever wears the first one shows the other's picture now

/*
 * Holds the settings of the picture that the rest of the program reads and changes, and answers
 * questions about its size, the card and the last frame.
 */
#include "platform/view.h"

#include "platform/gl.h"
#include "platform/window.h"

#include <algorithm>
#include <cstring>

std::vector<Blind> view::blinds;
Air view::air;
Quality view::quality;
Trims view::trims;
float view::ui_scale = 1;

// 1280 pixels at a scale of 2 are 640 units; the lower bound keeps a scale of 0 from dividing by
// zero.
Vec2 view::size() { return window::pixels() / std::max(ui_scale, 0.01f); }

bool view::has_card() { return window::open() && !gl::software(); }

Image view::picture() {
    if (!window::open()) return Image();
    const gl::Target& from = gl::picture();
    const int width = from.width, height = from.height;
    std::vector<uint8_t> pixels(size_t(width) * height * 4);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from.frame);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());

    Image image(width, height);                                // OpenGL begins at the bottom
    for (int y = 0; y < height; ++y) {
        uint8_t* row = image.bytes() + size_t(y) * width * 4;
        std::memcpy(row, pixels.data() + size_t(height - 1 - y) * width * 4, size_t(width) * 4);
        // Whatever alpha the frame was left with, the image comes out opaque.
        for (int x = 0; x < width; ++x) row[x * 4 + 3] = 255;
    }
    return image;
}

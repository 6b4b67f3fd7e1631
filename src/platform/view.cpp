#include "platform/view.h"

#include "platform/gl.h"
#include "platform/window.h"

#include <algorithm>

Air view::air;
Quality view::quality;
float view::ui_scale = 1;

Vec2 view::size() { return window::pixels() / std::max(ui_scale, 0.01f); }

Image view::picture() {
    if (!window::open()) return Image();
    const gl::Target& from = gl::picture();
    const int width = from.width, height = from.height;
    std::vector<uint8_t> pixels(size_t(width) * height * 4);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from.frame);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());

    Image image(width, height);
    const uint8_t* p = pixels.data();
    for (int y = height - 1; y >= 0; --y)                      // OpenGL begins at the bottom
        for (int x = 0; x < width; ++x, p += 4) image.set(x, y, {p[0] / 255.0f, p[1] / 255.0f, p[2] / 255.0f, 1});
    return image;
}

/*
 * Decides whether a picture can go to the card as compressed blocks, and makes those blocks on the
 * processor. possible() weighs size, renderer and driver; needs_alpha() gives the choice that
 * format() and blocks() must both be told alike, as it sets the size of a block. blocks() shares
 * the rows among threads and returns when all are done.
 */
#include "platform/packed_picture.h"

#include "platform/gl.h"
#include "platform/run.h"

#include <stb/stb_dxt.h>

#include <algorithm>
#include <cstring>
#include <thread>

namespace {
constexpr int SIDE = 4;                              // pixels of a block
constexpr int WORTH_IT = 64;                         // pixels

bool known_to_driver() {
#ifdef __EMSCRIPTEN__
    return false;                                    // phones know other formats
#else
    // Asked once and kept, so the first call already needs a current OpenGL context.
    static const bool answer = [] {
        GLint count = 0;
        glGetIntegerv(GL_NUM_EXTENSIONS, &count);
        for (GLint k = 0; k < count; ++k)
            if (!std::strcmp(reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, GLuint(k))), "GL_EXT_texture_compression_s3tc")) return true;
        return false;
    }();
    return answer;
#endif
}
}

bool packed::possible(const Image& image) {
    const int w = image.width(), h = image.height();
    return std::min(w, h) >= WORTH_IT && w % SIDE == 0 && h % SIDE == 0 && !gl::software() && known_to_driver();      // processors take long to unpack
}

bool packed::needs_alpha(const Image& image) {
    // Starts at the fourth byte, the alpha of the first pixel, and goes on pixel by pixel.
    for (int k = 3; k < image.width() * image.height() * 4; k += 4)
        if (image.bytes()[k] < 255) return true;
    return false;
}

unsigned packed::format(bool alpha) { return alpha ? 0x83F3 : 0x83F0; }      // DXT5 and DXT1, of that extension

std::string packed::blocks(const Image& image, bool alpha) {
    const int wide = (image.width() + SIDE - 1) / SIDE, high = (image.height() + SIDE - 1) / SIDE, size = alpha ? 16 : 8;
    // Full size from the start: each block has its fixed place, so the threads write side by side
    // without a lock.
    std::string all(size_t(wide) * size_t(high) * size_t(size), '\0');
    const auto pack_rows = [&](int from, int to) {
        uint8_t block[SIDE * SIDE * 4];
        for (int j = from; j < to; ++j)
            for (int i = 0; i < wide; ++i) {
                for (int k = 0; k < SIDE * SIDE; ++k) {
                    // Blocks over the edge repeat the last pixel: at a width of 10, the third
                    // block reads columns 8, 9, 9, 9.
                    const int x = std::min(i * SIDE + k % SIDE, image.width() - 1), y = std::min(j * SIDE + k / SIDE, image.height() - 1);
                    std::memcpy(block + k * 4, image.bytes() + (size_t(y) * size_t(image.width()) + size_t(x)) * 4, 4);
                }
                stb_compress_dxt_block(reinterpret_cast<unsigned char*>(all.data()) + (size_t(j) * size_t(wide) + size_t(i)) * size_t(size), block, alpha, STB_DXT_NORMAL);
            }
    };
    constexpr int ROWS = 16;                         // that are worth a thread
    const int workers = std::clamp(high / ROWS, 1, std::max(run::processors(), 1));
    std::vector<std::thread> others;
    // Multiplying before dividing leaves no row out: 70 rows for 4 workers split at 17, 35 and 52.
    // The first share stays with the calling thread.
    for (int k = 1; k < workers; ++k) others.emplace_back(pack_rows, high * k / workers, high * (k + 1) / workers);
    pack_rows(0, high / workers);
    for (std::thread& one : others) one.join();
    return all;
}

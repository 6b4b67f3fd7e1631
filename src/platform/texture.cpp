// Pictures on the graphics card.
#include "platform/counters.h"
#include "platform/frame.h"
#include "platform/gl.h"
#include "platform/image.h"
#include "platform/print.h"
#include "platform/window.h"

#include <algorithm>
#include <cmath>

namespace {
// What is behind every Texture. Blind runs keep the pictures themselves, so that they can still be read.
struct Stored : Texture {
    GLuint id = 0;
    GLenum kind = GL_TEXTURE_2D;
    bool tiles = false, halved = false;
    int layers = 1;
    float mb = 0;
    std::vector<Image> kept;
    ~Stored() {
        frame::counted().texture_mb -= mb;
        if (id && window::open()) glDeleteTextures(1, &id);
    }
    void takes(int width, int height, int levels) {
        frame::counted().texture_mb -= mb;
        mb = float(width) * float(height) * float(layers) * 4 / 1048576 * (levels > 1 ? 4 / 3.0f : 1);
        frame::counted().texture_mb += mb;
    }
};

int levels_of(int width, int height) { return int(std::log2(std::max(width, height))) + 1; }

void filter(GLenum kind, GLenum smaller, GLenum edge) {
    glTexParameteri(kind, GL_TEXTURE_MIN_FILTER, smaller);
    glTexParameteri(kind, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) glTexParameteri(kind, side, edge);
}

std::shared_ptr<Stored> stored(Vec2 size, GLenum kind) {
    auto made = std::make_shared<Stored>();
    made->size = size;
    made->kind = kind;
    if (window::open()) {
        glGenTextures(1, &made->id);
        glBindTexture(kind, made->id);
    }
    return made;
}

// Layers and slices of a volume alike.
std::shared_ptr<Stored> deep(const std::vector<Image>& images, GLenum kind, int levels) {
    const int width = images.empty() ? 1 : images[0].width(), height = images.empty() ? 1 : images[0].height();
    auto made = stored({float(width), float(height)}, kind);
    if (!made->id) {
        made->kept = images;
        return made;
    }
    glTexStorage3D(kind, levels, GL_RGBA8, width, height, std::max<int>(1, int(images.size())));
    made->layers = std::max<int>(1, int(images.size()));
    made->takes(width, height, levels);
    for (int k = 0; k < int(images.size()); ++k) {
        const bool fits = images[k].width() == width && images[k].height() == height;
        if (!fits) warn("Layer %d is %d x %d, the first %d x %d: it is resized", k, images[k].width(), images[k].height(), width, height);
        const Image resized = fits ? Image() : images[k].resized(width, height);
        glTexSubImage3D(kind, 0, 0, 0, k, width, height, 1, GL_RGBA, GL_UNSIGNED_BYTE, (fits ? images[k] : resized).bytes());
    }
    return made;
}
}

std::shared_ptr<Texture> texture(const Image& image, bool mipmaps) {
    const int width = std::max(image.width(), 1), height = std::max(image.height(), 1);
    auto made = stored({float(image.width()), float(image.height())}, GL_TEXTURE_2D);
    if (!made->id) {
        made->kept = {image};
        return made;
    }
    const int levels = mipmaps ? levels_of(width, height) : 1;
    glTexStorage2D(GL_TEXTURE_2D, levels, GL_RGBA8, width, height);
    made->takes(width, height, levels);
    if (image.width() > 0 && image.height() > 0)
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, image.bytes());
    if (mipmaps) gl::make_steps(GL_TEXTURE_2D, {made->id, 0, width, height}, levels);
    made->tiles = mipmaps;
    filter(GL_TEXTURE_2D, mipmaps ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR, mipmaps ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    return made;
}

std::shared_ptr<Texture> texture_layers(const std::vector<Image>& images) {
    const int width = images.empty() ? 1 : images[0].width(), height = images.empty() ? 1 : images[0].height(), levels = levels_of(width, height);
    const auto made = deep(images, GL_TEXTURE_2D_ARRAY, levels);
    if (made->id) {
        gl::make_steps(GL_TEXTURE_2D_ARRAY, {made->id, 0, width, height}, levels, made->layers);
        made->tiles = true;
        filter(GL_TEXTURE_2D_ARRAY, GL_LINEAR_MIPMAP_LINEAR, GL_REPEAT);
    }
    return made;
}

std::shared_ptr<Texture> texture_volume(const std::vector<Image>& slices) {
    const auto made = deep(slices, GL_TEXTURE_3D, 1);
    if (made->id) filter(GL_TEXTURE_3D, GL_LINEAR, GL_CLAMP_TO_EDGE);
    return made;
}

void renew(Texture& worn, Texture& by) {
    auto &to = static_cast<Stored&>(worn), &from = static_cast<Stored&>(by);
    std::swap(to.id, from.id);
    std::swap(to.kind, from.kind);
    std::swap(to.kept, from.kept);
    std::swap(to.mb, from.mb);
    std::swap(to.halved, from.halved);
    std::swap(to.layers, from.layers);
    std::swap(to.size, from.size);
}

bool gl::halved(const Texture& texture) { return static_cast<const Stored&>(texture).halved; }

// Its second step becomes the first.
bool gl::halve(const Texture& texture) {
    constexpr int LEAST = 128;                   // pixels: smaller ones are left alone
    auto& whole = const_cast<Stored&>(static_cast<const Stored&>(texture));
    const int width = int(whole.size.x) / 2, height = int(whole.size.y) / 2;
    if (!whole.id || !whole.tiles || whole.halved || std::min(width, height) < LEAST / 2) return false;
    GLuint small = 0;
    glGenTextures(1, &small);
    glBindTexture(whole.kind, small);
    const int levels = levels_of(width, height);
    if (whole.kind == GL_TEXTURE_2D) glTexStorage2D(whole.kind, levels, GL_RGBA8, width, height);
    else glTexStorage3D(whole.kind, levels, GL_RGBA8, width, height, whole.layers);
    filter(whole.kind, GL_LINEAR_MIPMAP_LINEAR, GL_REPEAT);
    for (int layer = 0; layer < whole.layers; ++layer)
        for (int level = 0, w = width, h = height; level < levels; ++level, w = std::max(w / 2, 1), h = std::max(h / 2, 1))
            gl::copy(whole.kind, {whole.id, level + 1, w, h}, {small, level, w, h}, layer);
    glDeleteTextures(1, &whole.id);
    whole.id = small;
    whole.halved = true;
    whole.takes(width, height, levels);
    return true;
}

GLuint gl::id_of(const Texture& texture) { return static_cast<const Stored&>(texture).id; }
bool gl::tiles(const Texture& texture) { return static_cast<const Stored&>(texture).tiles; }
GLenum gl::kind_of(const Texture& texture) { return static_cast<const Stored&>(texture).kind; }

const Texture& gl::white(GLenum kind) {
    static const Image pixel(1, 1, {1, 1, 1, 1});
    static const std::shared_ptr<Texture> flat = texture(pixel), layers = texture_layers({pixel}), volume = texture_volume({pixel});
    return kind == GL_TEXTURE_2D_ARRAY ? *layers : kind == GL_TEXTURE_3D ? *volume : *flat;
}

// Layers and volumes give their first picture.
Image Texture::read() const {
    const auto& from = static_cast<const Stored&>(*this);
    if (!from.id) return from.kept.empty() ? Image() : from.kept[0];
    const int width = int(size.x) / (from.halved ? 2 : 1), height = int(size.y) / (from.halved ? 2 : 1);
    Image image(width, height);
    GLint before = 0;
    GLuint frame = 0;
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &before);
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
    if (from.kind == GL_TEXTURE_2D) glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, from.kind, from.id, 0);
    else glFramebufferTextureLayer(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, from.id, 0, 0);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, image.bytes());
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(before));
    glDeleteFramebuffers(1, &frame);
    if (from.halved) return image.resized(int(size.x), int(size.y));
    return image;
}

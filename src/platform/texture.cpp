// Pictures on the graphics card.
#include "platform/assets.h"
#include "platform/counters.h"
#include "platform/frame.h"
#include "platform/gl.h"
#include "platform/image.h"
#include "platform/packed_picture.h"
#include "platform/print.h"
#include "platform/view.h"
#include "platform/window.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {
// What is behind every Texture. Blind runs keep the pictures themselves, so that they can still be read.
struct Stored : Texture {
    GLuint id = 0;
    GLenum kind = GL_TEXTURE_2D;
    // saved tells by which rule the picture was made, for fits_memory to compare; halved, whether
    // the finest step was really left out. A small picture can be saved and not halved.
    bool tiles = false, saved = false, halved = false, packed = false, alpha = false;     // alpha: of a packed one
    Holds holds = NUMBERS;
    int levels = 1, sent = 0;                    // of one with layers: steps; layers so far
    bool by_driver = false;                      // makes its steps
    float mb = 0;
    std::vector<Image> kept;
    std::function<Image()> whole;                // of a picture on things: its file
    // A texture may outlive the window, and with it the context that its id belonged to. The count
    // is given back either way.
    ~Stored() {
        frame::counted().texture_mb -= mb;
        if (id && window::open()) glDeleteTextures(1, &id);
    }
    void takes(int width, int height, int layers, int levels, float bytes_a_pixel = 4) {
        // All smaller steps together add a third: 1024 x 1024 at 4 bytes is 4 MB, with steps 5.33.
        // To be called once for each texture, as the destructor gives back just the last amount.
        mb = float(width) * float(height) * float(layers) * bytes_a_pixel / 1048576 * (levels > 1 ? 4 / 3.0f : 1);
        frame::counted().texture_mb += mb;
    }
};

// 256 and 300 both give 9 steps, down to a single pixel. The larger side must be at least 1.
int levels_of(int width, int height) { return int(std::log2(std::max(width, height))) + 1; }

void filter(GLenum kind, GLenum smaller, GLenum edge) {
    glTexParameteri(kind, GL_TEXTURE_MIN_FILTER, smaller);
    glTexParameteri(kind, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) glTexParameteri(kind, side, edge);
}

// Leaves the new texture bound, which the callers rely on when they make room for it. Without a
// window the id stays 0.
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

// Every channel is a number of its own: alpha hides nothing.
Image half(const Image& whole) {
    const int width = std::max(whole.width() / 2, 1), height = std::max(whole.height() / 2, 1);
    // Bytes to the neighbours. A side of one pixel has none, so with 0 the same pixel is read
    // twice; of an odd side the last row or column is dropped, 5 becoming 2.
    const int right = whole.width() > 1 ? 4 : 0, down = whole.height() > 1 ? whole.width() * 4 : 0;
    Image small(width, height);
    uint8_t* to = small.bytes();
    for (int y = 0; y < height; ++y) {
        const uint8_t* from = whole.bytes() + y * 2 * down;
        for (int x = 0; x < width; ++x, from += 2 * right)
            for (int k = 0; k < 4; ++k) *to++ = uint8_t((from[k] + from[k + right] + from[k + down] + from[k + right + down] + 2) / 4);
    }
    return small;
}

// Leaves, nets, letters: nearly every pixel is either there or not.
bool cut_out(const Image& image) {
    int clear = 0, between = 0;
    const int all = image.width() * image.height();
    // Starts at 3 to look at alpha alone. A cut-out has more than a tenth of its pixels clear and
    // less than a fifth in between.
    for (int k = 3; k < all * 4; k += 4) clear += image.bytes()[k] < 8, between += image.bytes()[k] >= 8 && image.bytes()[k] < 248;
    return clear * 10 > all && between * 5 < all;
}

// Smaller steps of a cut-out thin out, for what is half covered gets cut away: far palms would go bald. So each step
// is raised until the same share of it is left. What is whole stays whole: in pictures of walls alpha says where the house's paint goes.
constexpr int CUT = 97;                          // of 255: where leaves are cut
// Can only grow with raised, which the search in with_cover depends on. Pixels at 255 count even
// when it is below 1.
int covered(const Image& image, float raised) {
    int count = 0;
    for (int k = 3; k < image.width() * image.height() * 4; k += 4) count += image.bytes()[k] == 255 || float(image.bytes()[k]) * raised >= CUT;
    return count;
}
// Halves the range from 0.25 to 8 ten times, down to less than 0.01. Where too little is covered
// low moves up, otherwise high moves down; so high is the side that covers enough, unless even 8
// is too little, and it is the one used.
Image with_cover(Image step, float share) {
    const float wanted = share * float(step.width() * step.height());
    float low = 0.25f, high = 8;
    for (int k = 0; k < 10; ++k) {
        const float middle = (low + high) / 2;
        (float(covered(step, middle)) < wanted ? low : high) = middle;
    }
    for (int k = 3; k < step.width() * step.height() * 4; k += 4)
        if (step.bytes()[k] < 255) step.bytes()[k] = uint8_t(std::min(float(step.bytes()[k]) * high, 255.0f));
    return step;
}

// Slopes need two numbers: the third follows from them.
void send_slopes(int level, const Image& step) {
    std::vector<uint8_t> pairs(size_t(step.width() * step.height()) * 2);
    // Takes red and green of each pixel and leaves out the rest: pairs 0 to 3 come from bytes 0,
    // 1, 4 and 5.
    for (size_t k = 0; k < pairs.size(); ++k) pairs[k] = step.bytes()[k / 2 * 4 + k % 2];
    // Rows of two bytes a pixel need not end on a multiple of 4: 3 pixels are 6 bytes. The other
    // pictures have 4 bytes a pixel and count on the value set back below.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, level, 0, 0, step.width(), step.height(), GL_RG, GL_UNSIGNED_BYTE, pairs.data());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

void send(GLenum kind, int level, int layer, const Image& step) {
    if (kind == GL_TEXTURE_2D) glTexSubImage2D(kind, level, 0, 0, step.width(), step.height(), GL_RGBA, GL_UNSIGNED_BYTE, step.bytes());
    else glTexSubImage3D(kind, level, 0, 0, layer, step.width(), step.height(), 1, GL_RGBA, GL_UNSIGNED_BYTE, step.bytes());
}

// alpha has to be what the room was made with, since it chooses the format, and one texture has
// one format for all steps and layers.
void send_packed(GLenum kind, int level, int layer, const Image& step, bool alpha) {
    const std::string blocks = packed::blocks(step, alpha);
    if (kind == GL_TEXTURE_2D) glCompressedTexSubImage2D(kind, level, 0, 0, step.width(), step.height(), packed::format(alpha), GLsizei(blocks.size()), blocks.data());
    else glCompressedTexSubImage3D(kind, level, 0, 0, layer, step.width(), step.height(), 1, packed::format(alpha), GLsizei(blocks.size()), blocks.data());
}

// A picture with all its smaller steps. Without a card the driver is slow at making those, and stumbles over them later.
template <class Send> void send_steps(GLenum kind, const Image& image, int levels, bool by_driver, const Send& send) {
    const bool cut = kind == GL_TEXTURE_2D_ARRAY && cut_out(image);
    const float share = cut ? float(covered(image, 1)) / float(image.width() * image.height()) : 0;
    Image smaller, raised;
    for (int level = 0; level < levels; ++level) {
        // with_cover works on a copy: smaller stays as averaged, and the next step is halved from
        // that, so raising doesn't pile up. In steps up to 4 pixels wide a single pixel is too
        // large a part of the share to aim for it.
        if (cut && level) raised = smaller.width() > 4 ? with_cover(smaller, share) : smaller;
        const Image& step = !level ? image : cut ? raised : smaller;
        send(level, step);
        // The caller has the driver make the others once the finest step is there.
        if (by_driver) return;
        if (level + 1 < levels) smaller = half(level ? smaller : image);
    }
}

bool blurs_finest_step() { return gl::software() && view::quality.blur >= 1; }

constexpr int WORTH_SAVING = 128, FLAT_WORTH_SAVING = 256;       // pixels

// Layers and slices of a volume alike: first the room for them, then one after the other.
std::shared_ptr<Stored> room_for(const std::vector<Image>& images, GLenum kind, bool steps, bool packs = false) {
    // The first picture sets the size for all. Without any, there is still room for one layer of a
    // single pixel.
    const int width = images.empty() ? 1 : images[0].width(), height = images.empty() ? 1 : images[0].height();
    auto made = stored({float(width), float(height)}, kind);
    if (!made->id) {
        made->kept = images;
        return made;
    }
    made->saved = steps && gl::saves_memory();
    // Just the room on the card is halved; size keeps the full measure, which send_next compares
    // with and read() gives back.
    const bool halved = made->halved = made->saved && std::min(width, height) >= WORTH_SAVING;
    const int w = halved ? width / 2 : width, h = halved ? height / 2 : height;
    made->levels = steps ? levels_of(w, h) : 1;
    made->packed = packs && !images.empty() && packed::possible(images[0]);
    // All layers share one format, so a single picture that needs alpha brings it to all of them,
    // at twice the memory.
    made->alpha = made->packed && std::any_of(images.begin(), images.end(), packed::needs_alpha);
    glTexStorage3D(kind, made->levels, made->packed ? packed::format(made->alpha) : GL_RGBA8, w, h, std::max<int>(1, int(images.size())));
    made->takes(w, h, int(images.size()), made->levels, !made->packed ? 4 : made->alpha ? 1 : 0.5f);
    // One cut-out is enough to keep the driver out, for its steps wouldn't hold the cover that
    // with_cover restores.
    made->by_driver = !made->packed && gl::makes_steps() && std::none_of(images.begin(), images.end(), cut_out);
    return made;
}

// Sends one layer a call, so the work can be spread out; the same pictures must be given each
// time, as sent is all that is remembered. In blind runs it ends at once.
bool send_next(Stored& made, const std::vector<Image>& images) {                                 // false: all are there
    const int k = made.sent++, width = int(made.size.x), height = int(made.size.y);
    if (!made.id || k >= int(images.size())) return false;
    // Between two calls something else may have been bound.
    glBindTexture(made.kind, made.id);
    const bool fits = images[k].width() == width && images[k].height() == height;
    if (!fits) warn("Layer %d is %d x %d, the first %d x %d: it is resized", k, images[k].width(), images[k].height(), width, height);
    const Image resized = fits ? Image() : images[k].resized(width, height);
    const Image& whole = fits ? images[k] : resized;
    send_steps(made.kind, made.halved ? half(whole) : whole, made.levels, made.by_driver, [&](int level, const Image& step) {
        made.packed ? send_packed(made.kind, level, k, step, made.alpha) : send(made.kind, level, k, step);
    });
    if (made.sent < int(images.size())) return true;
    // Once, after the last layer: the call makes the steps of all layers together.
    if (made.levels > 1 && made.by_driver) glGenerateMipmap(made.kind);
    return false;
}
}

static std::shared_ptr<Stored> flat(const Image& image, bool mipmaps, Holds holds, bool saved = false) {
    auto made = stored({float(image.width()), float(image.height())}, GL_TEXTURE_2D);
    if (!made->id) {
        made->kept = {image};
        return made;
    }
    made->saved = saved;
    made->halved = saved && std::min(image.width(), image.height()) >= FLAT_WORTH_SAVING;
    const Image smaller = made->halved ? half(image) : Image();
    const Image& finest = made->halved ? smaller : image;
    const int width = std::max(finest.width(), 1), height = std::max(finest.height(), 1);
    const int levels = mipmaps ? levels_of(width, height) : 1;
    made->holds = holds;
    made->packed = holds == COLORS && packed::possible(image);
    const bool alpha = made->alpha = made->packed && packed::needs_alpha(image), by_driver = !made->packed && gl::makes_steps();
    glTexStorage2D(GL_TEXTURE_2D, levels, made->packed ? packed::format(alpha) : holds == SLOPES ? GL_RG8 : GL_RGBA8, width, height);
    made->takes(width, height, 1, levels, made->packed ? alpha ? 1 : 0.5f : holds == SLOPES ? 2 : 4);
    // An empty picture still has room for one pixel, but nothing to send.
    if (image.width() > 0 && image.height() > 0)
        send_steps(GL_TEXTURE_2D, finest, levels, by_driver, [&](int level, const Image& step) {
            if (made->packed) send_packed(GL_TEXTURE_2D, level, 0, step, alpha);
            else if (holds == SLOPES) send_slopes(level, step);
            else send(GL_TEXTURE_2D, level, 0, step);
        });
    if (mipmaps && by_driver) glGenerateMipmap(GL_TEXTURE_2D);
    made->tiles = mipmaps;
    filter(GL_TEXTURE_2D, mipmaps ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR, mipmaps ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    return made;
}

// Just makes the room: the layers are undefined until more_layers has been called often enough to
// return false. Such textures are packed when they hold colors, if the first picture allows it.
std::shared_ptr<Texture> begin_layers(const std::vector<Image>& images, Holds holds) {
    const auto made = room_for(images, GL_TEXTURE_2D_ARRAY, true, holds == COLORS);
    if (made->id) {
        made->tiles = true;
        filter(GL_TEXTURE_2D_ARRAY, GL_LINEAR_MIPMAP_LINEAR, GL_REPEAT);
    }
    return made;
}
bool more_layers(Texture& begun, const std::vector<Image>& images) { return send_next(static_cast<Stored&>(begun), images); }

std::shared_ptr<Texture> texture(const Image& image, bool mipmaps) { return flat(image, mipmaps, NUMBERS); }
std::shared_ptr<Texture> texture_layers(const std::vector<Image>& images, Holds holds) {
    const auto made = begin_layers(images, holds);
    while (more_layers(*made, images)) {}
    return made;
}
std::shared_ptr<Texture> packed_texture(const Image& image) { return flat(image, true, COLORS); }
std::shared_ptr<Texture> texture_on_things(const Image& image, Holds holds, std::function<Image()> whole) {
    const auto made = flat(image, true, holds, blurs_finest_step());
    made->whole = std::move(whole);
    return made;
}

std::shared_ptr<Texture> texture_volume(const std::vector<Image>& slices) {
    const auto made = room_for(slices, GL_TEXTURE_3D, false);
    while (send_next(*made, slices)) {}
    if (made->id) filter(GL_TEXTURE_3D, GL_LINEAR, GL_CLAMP_TO_EDGE);
    return made;
}

// Swaps what is inside, so that whoever holds the worn texture sees the new picture without being
// told. by is left with the old one, and frees it when it goes. whole and path stay where they
// are, so it can be renewed again.
void renew(Texture& worn, Texture& by) {
    auto &to = static_cast<Stored&>(worn), &from = static_cast<Stored&>(by);
    std::swap(to.id, from.id);
    std::swap(to.kind, from.kind);
    std::swap(to.kept, from.kept);
    std::swap(to.mb, from.mb);
    std::swap(to.saved, from.saved);
    std::swap(to.halved, from.halved);
    std::swap(to.packed, from.packed);
    std::swap(to.alpha, from.alpha);
    std::swap(to.size, from.size);
}

// Without a card, more than 64 MB of pictures make the driver finish what it has, and begin anew, several times a frame. So
// pictures go without the finest step when the player's setting blurs it away anyhow, and get it back when he wants it.
bool gl::fits_memory(const Texture& texture) {
    const auto& worn = static_cast<const Stored&>(texture);
    // Layers are saved above half of the blur, flat pictures from a blur of 1 on. What has no path
    // or no whole counts as fitting, since there is nothing to make it anew from.
    if (worn.kind == GL_TEXTURE_2D_ARRAY) return worn.saved == saves_memory() || worn.path.empty();
    return !worn.whole || worn.saved == blurs_finest_step();
}
void gl::fit_memory(const Texture& texture) {
    auto& worn = static_cast<Stored&>(const_cast<Texture&>(texture));
    // The new texture lives until the end of this line, by then with the old picture inside, which
    // goes with it. holds is passed on so that slopes stay slopes.
    if (worn.whole) renew(worn, *flat(worn.whole(), true, worn.holds, blurs_finest_step()));
    else assets::refresh(worn.path);
}

bool gl::saves_memory() { return software() && view::quality.blur > 0.5f; }
bool gl::is_halved(const Texture& texture) { return static_cast<const Stored&>(texture).halved; }

GLuint gl::id_of(const Texture& texture) { return static_cast<const Stored&>(texture).id; }
bool gl::tiles(const Texture& texture) { return static_cast<const Stored&>(texture).tiles; }
GLenum gl::kind_of(const Texture& texture) { return static_cast<const Stored&>(texture).kind; }

// One bit for each trait, and the lowest one set in any case, so the result is never 0. Packed
// layers of 256 x 256 that tile, without alpha and not halved, give 1 + 2 + 4 + 128 = 135. odd
// means that a side is no power of two.
uint8_t gl::form_of(const Texture& texture) {
    const auto& t = static_cast<const Stored&>(texture);
    const auto odd = [](float side) { return !std::has_single_bit(unsigned(side)); };
    return uint8_t(1 | t.tiles << 1 | t.packed << 2 | t.alpha << 3 | t.halved << 4 | odd(t.size.x) << 5 | odd(t.size.y) << 6 | (t.kind != GL_TEXTURE_2D) << 7);
}

// Made at the first call and kept for the rest of the run, so the window has to be open by then.
// The kind must match the sampler, as one kind can't stand in for another.
const Texture& gl::white(GLenum kind) {
    static const Image pixel(1, 1, {1, 1, 1, 1});
    static const std::shared_ptr<Texture> flat = texture(pixel), layers = texture_layers({pixel}), volume = texture_volume({pixel});
    return kind == GL_TEXTURE_2D_ARRAY ? *layers : kind == GL_TEXTURE_3D ? *volume : *flat;
}

// Layers and volumes give their first picture. Packed ones can't be read as they are: they are drawn first.
Image Texture::read() const {
    const auto& from = static_cast<const Stored&>(*this);
    if (!from.id) return from.kept.empty() ? Image() : from.kept[0];
    // The measure of what is on the card, which is half of size when the finest step was left out.
    const int width = int(size.x) / (from.halved ? 2 : 1), height = int(size.y) / (from.halved ? 2 : 1);
    Image image(width, height);
    GLint before = 0;
    GLuint frame = 0;
    // Remembered, so that reading in the middle of a frame leaves the caller's read framebuffer as
    // it was.
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &before);
    gl::Target drawn;
    if (from.packed) {
        // Two programs, as a sampler for layers can't read a flat picture. They are built when the
        // first packed picture is read, and kept.
        static const gl::Program one("packed picture", gl::SCREEN, "uniform sampler2D from; in vec2 at; out vec4 color; void main() { color = textureLod(from, at, 0.0); }"),
            many("packed layers", gl::SCREEN, "uniform sampler2DArray from; in vec2 at; out vec4 color; void main() { color = textureLod(from, vec3(at, 0.0), 0.0); }");
        const gl::Program& copy = from.kind == GL_TEXTURE_2D ? one : many;
        drawn = gl::make_target(width, height, GL_RGBA8);
        drawn.bind();
        copy.use();
        copy.texture("from", 0, from.kind, from.id);
        gl::draw_screen();
        // glReadPixels takes from the framebuffer bound for reading, so the one just drawn is
        // bound for that as well.
        glBindFramebuffer(GL_READ_FRAMEBUFFER, drawn.frame);
    } else {
        glGenFramebuffers(1, &frame);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
        if (from.kind == GL_TEXTURE_2D) glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, from.kind, from.id, 0);
        else glFramebufferTextureLayer(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, from.id, 0, 0);
    }
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, image.bytes());
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(before));
    if (frame) glDeleteFramebuffers(1, &frame);
    gl::drop(drawn);
    // Enlarged again, so that the picture has the size that the texture claims; the finest detail
    // is gone.
    if (from.halved) return image.resized(int(size.x), int(size.y));
    return image;
}

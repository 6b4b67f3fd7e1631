/*
 * Turns pictures into Theora video in Ogg pages, gathered in a string. The constructor sets up the
 * encoder and writes the stream's headers; after that each picture becomes three planes of
 * brightness and colour, goes through the encoder as packets, and leaves the Ogg stream as pages.
 * The planes are reused from picture to picture. The picture marked as last ends the stream, so it
 * has to be the final one added.
 */
#include "platform/film_writer.h"

#include "platform/image.h"

#include <algorithm>
#include <theora/theoraenc.h>
#include <vector>

namespace {

constexpr int BLOCK = 16;                        // pixels: a film's own size is a multiple of it, and part of it is shown
constexpr int BEST = 63;

struct Plane {
    int width, height;
    std::vector<uint8_t> values;
    Plane(int wide, int high) : width(wide), height(high), values(size_t(wide) * size_t(high), 128) {}
    // Lends out the plane's own memory, so the result is good only while the plane lives and its
    // values aren't resized.
    th_img_plane theirs() { return {width, height, width, values.data()}; }
};

uint8_t byte(float value) { return uint8_t(std::clamp(value, 0.0f, 255.0f) + 0.5f); }

}  // namespace

struct FilmWriter::Encoder {
    // A film of 50 by 40 gets planes of 64 by 48, with colour planes of 32 by 24.
    Encoder(int width, int height, int fps, int bits) : light(rounded(width), rounded(height)), blue(light.width / 2, light.height / 2), red(blue) {
        th_info info;
        th_info_init(&info);
        info.frame_width = uint32_t(light.width), info.frame_height = uint32_t(light.height);
        info.pic_width = uint32_t(width), info.pic_height = uint32_t(height);
        info.fps_numerator = uint32_t(fps), info.fps_denominator = 1;
        info.pixel_fmt = TH_PF_420;
        // Without a bitrate the quality alone decides; with one, the encoder steers by the
        // bitrate.
        info.quality = bits ? 0 : BEST;
        info.target_bitrate = bits;
        encoder = th_encode_alloc(&info);
        ogg_stream_init(&stream, 1986);
        th_info_clear(&info);
    }
    ~Encoder() {
        ogg_stream_clear(&stream);
        th_encode_free(encoder);
    }
    static int rounded(int size) { return (size + BLOCK - 1) / BLOCK * BLOCK; }

    void take(const Image& picture) {
        const auto part = [&](int x, int y, float r, float g, float b) {         // of colours from 0 to 1
            // Beyond the picture its last row and column are repeated, which fills the padding
            // without a hard edge and keeps the read inside the picture.
            const int row = std::min(y, picture.height() - 1), column = std::min(x, picture.width() - 1);
            const uint8_t* const c = picture.bytes() + (size_t(row) * size_t(picture.width()) + size_t(column)) * 4;
            return (float(c[0]) * r + float(c[1]) * g + float(c[2]) * b) / 255;
        };
        for (int y = 0; y < light.height; ++y)
            for (int x = 0; x < light.width; ++x) light.values[size_t(y) * size_t(light.width) + size_t(x)] = byte(16 + part(x, y, 65.5f, 128.6f, 25));
        for (int y = 0; y < blue.height; ++y)
            for (int x = 0; x < blue.width; ++x) {
                const size_t at = size_t(y) * size_t(blue.width) + size_t(x);
                // Each row of factors adds up to 0, so any grey gives exactly 128 in both colour
                // planes. One pixel in four is sampled, not averaged.
                blue.values[at] = byte(128 + part(2 * x, 2 * y, -37.8f, -74.2f, 112));
                red.values[at] = byte(128 + part(2 * x, 2 * y, 112, -93.8f, -18.2f));
            }
    }

    void put_pages(std::string& into) {
        ogg_page page;
        // Flushing gives out pages that aren't full yet. The page points into the stream's memory,
        // so it is copied before the next call.
        while (ogg_stream_flush(&stream, &page))
            into.append(reinterpret_cast<char*>(page.header), size_t(page.header_len)).append(reinterpret_cast<char*>(page.body), size_t(page.body_len));
    }

    // The order matters: blue and red are built from the size of light.
    Plane light, blue, red;
    th_enc_ctx* encoder;
    ogg_stream_state stream;
};

FilmWriter::FilmWriter(int width, int height, int fps, int bits_a_second) : _encoder(std::make_unique<Encoder>(width, height, fps, bits_a_second)) {
    th_comment comment;
    th_comment_init(&comment);
    ogg_packet packet;
    // Flushing after every packet puts the first header on a page of its own, as Theora in Ogg
    // demands, and keeps the headers apart from the pictures.
    while (th_encode_flushheader(_encoder->encoder, &comment, &packet) > 0) {
        ogg_stream_packetin(&_encoder->stream, &packet);
        _encoder->put_pages(file);
    }
    th_comment_clear(&comment);
}

// Stands here because the unique_ptr needs the whole Encoder to delete it.
FilmWriter::~FilmWriter() = default;

void FilmWriter::add(const Image& picture, bool last) {
    Encoder& made = *_encoder;
    made.take(picture);
    th_ycbcr_buffer planes = {made.light.theirs(), made.blue.theirs(), made.red.theirs()};
    th_encode_ycbcr_in(made.encoder, planes);
    ogg_packet packet;
    while (th_encode_packetout(made.encoder, last, &packet) > 0) ogg_stream_packetin(&made.stream, &packet);
    made.put_pages(file);
}

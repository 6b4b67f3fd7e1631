/*
 * Plays Ogg Theora films by the scene's clock. Films join the Projector's list when they enter the
 * scene and leave it when they go. On each run the Projector measures the time since the last one,
 * moves the playing films on, and lets a film's Reel decode until the frame shown lasts beyond the
 * film's position. The Reel cuts the bytes in memory into pages and packets for the decoder. Only
 * the last frame decoded in a run is turned into colours and given to the texture.
 */
#include "platform/film.h"
#include "platform/files.h"
#include "platform/frame.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/sound_file.h"

#include <algorithm>
#include <ogg/ogg.h>
#include <theora/theoradec.h>

namespace {

constexpr double MOST_BEHIND = 0.25;     // s that are caught up; after a longer stop the film just goes on

// Brightness and two colour differences, as in television, to red, green and blue. Neighbours share their colour.
void to_rgb(const th_ycbcr_buffer& planes, const th_info& info, Image& image) {
    // Shifts from a pixel to its colour sample: 4:2:0 halves both directions, 4:2:2 only the
    // width, 4:4:4 neither.
    const int across = info.pixel_fmt == TH_PF_444 ? 0 : 1, down = info.pixel_fmt == TH_PF_420 ? 1 : 0;
    const int left = int(info.pic_x), right = left + image.width();
    // The sums are 256 times too large, so the shift brings them back; values outside the range
    // are clamped instead of wrapping.
    const auto byte = [](int value) { return uint8_t(value < 0 ? 0 : value > 0xffff ? 255 : value >> 8); };
    uint8_t* to = image.bytes();
    for (int row = 0; row < image.height(); ++row) {
        // The visible picture is a window in a larger decoded frame, and pic_x and pic_y are its
        // corner.
        const int y = row + int(info.pic_y);
        const uint8_t* const light = planes[0].data + y * planes[0].stride;
        const uint8_t* const blue = planes[1].data + (y >> down) * planes[1].stride;
        const uint8_t* const red = planes[2].data + (y >> down) * planes[2].stride;
        for (int x = left; x < right;) {
            const int b = blue[x >> across] - 128, r = red[x >> across] - 128;
            // Black: 16 * 298 - 4640 = 128, which shifts to 0. White: 235 * 298 - 4640 = 65390,
            // which shifts to 255. The 128 left over is half a step, for rounding.
            const int to_red = 409 * r - 4640, to_green = -100 * b - 208 * r - 4640, to_blue = 516 * b - 4640;    // black is 16
            // Runs over the pixels that share one colour sample. With halved width and an odd
            // start, x = 3 gives next = 4, so the first run is a single pixel.
            for (const int next = std::min(right, ((x >> across) + 1) << across); x < next; ++x, to += 4) {
                const int bright = light[x] * 298;
                to[0] = byte(bright + to_red), to[1] = byte(bright + to_green), to[2] = byte(bright + to_blue), to[3] = 255;
            }
        }
    }
}

}  // namespace

// The file, unpacked frame by frame.
class Film::Reel {
public:
    explicit Reel(std::string bytes) : _bytes(std::move(bytes)) { _start(); }
    ~Reel() { _stop(); }

    double end() const { return _end; }          // s, of the frame shown
    bool next();                                 // false at the end
    void rewind() { _stop(), _start(); }
    // Needs a `next` that returned true before it. The image is made once and overwritten by the
    // following call.
    const Image& frame() {
        th_ycbcr_buffer planes;
        th_decode_ycbcr_out(_decoder, planes);
        if (_frame.width() == 0) _frame = Image(int(_info.pic_width), int(_info.pic_height));
        to_rgb(planes, _info, _frame);
        return _frame;
    }

private:
    void _start(), _stop();
    bool _page(), _packet(ogg_packet& packet);

    // Kept whole for as long as the reel lives, because a rewind feeds it from the beginning
    // again.
    const std::string _bytes;
    size_t _fed = 0;
    double _end = 0;
    Image _frame;
    ogg_sync_state _sync;
    ogg_stream_state _stream;
    bool _has_stream = false, _has_first = false;
    ogg_packet _first;                           // of the pictures; the headers end only where it begins
    th_info _info;
    th_dec_ctx* _decoder = nullptr;
};

bool Film::Reel::_page() {
    ogg_page page;
    while (ogg_sync_pageout(&_sync, &page) != 1) {
        const size_t piece = std::min<size_t>(_bytes.size() - _fed, 16384);
        if (piece == 0) return false;
        std::copy_n(_bytes.data() + _fed, piece, ogg_sync_buffer(&_sync, long(piece)));
        ogg_sync_wrote(&_sync, long(piece));
        _fed += piece;
    }
    if (!_has_stream && ogg_page_bos(&page)) {   // the first stream that begins as Theora does
        ogg_stream_init(&_stream, ogg_page_serialno(&page));
        ogg_packet packet;
        ogg_stream_pagein(&_stream, &page);
        // Peeking leaves the packet in the stream, so that `_start` still gets it as the first
        // header.
        _has_stream = ogg_stream_packetpeek(&_stream, &packet) == 1 && packet.bytes > 7 && std::string_view(reinterpret_cast<char*>(packet.packet), 7) == "\x80theora";
        // Dropped, so that the next stream that begins can be tried.
        if (!_has_stream) ogg_stream_clear(&_stream);
    } else if (_has_stream) {
        ogg_stream_pagein(&_stream, &page);      // those of other streams are refused
    }
    return true;
}

bool Film::Reel::_packet(ogg_packet& packet) {
    while (!_has_stream || ogg_stream_packetout(&_stream, &packet) != 1)
        if (!_page()) return false;
    return true;
}

void Film::Reel::_start() {
    _fed = 0, _end = 0;
    ogg_sync_init(&_sync);
    th_info_init(&_info);
    th_comment comment;
    th_comment_init(&comment);
    th_setup_info* setup = nullptr;
    // th_decode_headerin gives more than 0 for a header, 0 at the first packet of a picture and
    // less on an error. That first packet has then been taken out already and is kept for `next`.
    int more = 1;
    while (more > 0 && _packet(_first)) more = th_decode_headerin(&_info, &comment, &setup, &_first);
    _has_first = more == 0;
    // Without a positive frame rate there is no decoder, which also keeps `next` from dividing by
    // zero.
    if (_has_first && _info.fps_numerator > 0 && _info.fps_denominator > 0) _decoder = th_decode_alloc(&_info, setup);
    th_setup_free(setup);
    th_comment_clear(&comment);
}

// Leaves `_decoder` null and `_has_stream` false; `_start` relies on that, as it does not reset
// them itself.
void Film::Reel::_stop() {
    if (_decoder) th_decode_free(std::exchange(_decoder, nullptr));
    if (std::exchange(_has_stream, false)) ogg_stream_clear(&_stream);
    th_info_clear(&_info);
    ogg_sync_clear(&_sync);
}

bool Film::Reel::next() {
    ogg_packet packet = _first;
    // The packet kept by `_start` is used up first, and once only.
    while (_decoder && (std::exchange(_has_first, false) || _packet(packet))) {
        const int result = th_decode_packetin(_decoder, &packet, nullptr);
        // A duplicate frame changes no pixels but takes up its time like the others.
        if (result != 0 && result != TH_DUPFRAME) continue;               // a garbled picture is passed over
        _end += double(_info.fps_denominator) / double(_info.fps_numerator);
        return true;
    }
    return false;
}

// All films in the scene.
struct Projector {
    // Not owned; `_delist` must take a film out before it is gone.
    std::vector<Film*> films;
    int64_t clock = 0;

    static Projector& get() {
        static Projector& all = *new Projector;    // films may outlive everything else
        return all;
    }
    void run();
    static void advance(Film& film, double seconds);
};

void Projector::run() {
    const int64_t now = scene::clock_us();
    // The clock moves on even when no film plays, so a pause is not caught up later. The first run
    // counts from 0 and may give a huge span, which `advance` cuts down.
    const double seconds = double(now - std::exchange(clock, now)) / 1e6;
    for (Film* film : films)
        if (film->_reel && film->playing && film->runs_now()) advance(*film, seconds);
}

void Projector::advance(Film& film, double seconds) {
    film._at += std::min(seconds, MOST_BEHIND);
    bool turned = false;
    // At 25 frames a second, with the shown frame ending at 0.04 and a position of 0.09, two
    // frames are decoded, to 0.08 and 0.12, and only the second is shown.
    while (film._at >= film._reel->end()) {
        if (film._reel->next()) {
            turned = true;
            continue;
        }
        film.playing = film.loops;
        if (!film.loops) break;
        // At the end of the reel `end` is the length of the film, so this must come before the
        // rewind sets it to 0. What was played beyond the end carries over: 10.01 s into 10 s goes
        // on at 0.01.
        film._at -= film._reel->end();
        film._reel->rewind();
        // Without this a reel that gives no more frames would be rewound for ever.
        if (!film._reel->next()) break;
        turned = true;
    }
    if (!turned) return;
    const auto frame = texture(film._reel->frame(), false);
    // Renewed in place, so `picture` stays the same object for those who hold it.
    if (film.picture) renew(*film.picture, *frame);
    else film.picture = frame;
    film.redraw();
}

// Defined here because the unique_ptr needs the complete Reel to destroy it.
Film::Film() = default;
Film::~Film() = default;

bool Film::open(std::string_view path) {
    const std::string name(path);
    // Cleared before anything can fail, so a failed open leaves neither the former film nor its
    // picture.
    _reel = nullptr;
    _at = 0;
    picture = nullptr;
    auto bytes = files::read(path);
    if (!bytes) return warn("Film %s is missing", name.c_str()), false;
    // Must be asked before the bytes are moved into the reel.
    const bool whole = ogg_is_whole(*bytes);
    auto reel = std::make_unique<Reel>(std::move(*bytes));
    // Decoding one frame proves that there is a usable stream, and `frame` below depends on it.
    if (!reel->next()) return warn("Film %s is no Ogg Theora", name.c_str()), false;
    if (!whole) warn("Film %s is cut off", name.c_str());
    _reel = std::move(reel);
    picture = texture(_reel->frame(), false);
    redraw();
    return true;
}

void Film::_enlist() {
    Picture::_enlist();
    Projector::get().films.push_back(this);
}

void Film::_delist() {
    std::erase(Projector::get().films, this);
    Picture::_delist();
}

// The time passed in is not used; `run` measures its own from the scene's clock.
void frame::advance_films(float) { Projector::get().run(); }

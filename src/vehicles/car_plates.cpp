/*
 * Paints a unit number and a registration into the livery of each police car. The two source
 * pictures are loaded once and shared. PolicePlates::apply has alloc give the car its numbers,
 * then write sets them letter by letter into two fields on a copy of the livery. The finished
 * texture stays with the car, so a later call only hangs it on the body's materials again.
 */
#include "vehicles/car_plates.h"

#include "vehicles/car.h"

#include "platform/print.h"

#include <algorithm>

namespace {

constexpr const char *LIVERY = "assets/models/car_police_zg_livery_T498.png", *GLYPHS = "assets/models/t511_police_glyphs.png";
// Both fields lie here, and the body shows nothing else of the sheet. So a car needs no copy of the whole. With sides that are
// powers of two, drivers for processors draw it by the programs that they have made for other pictures.
constexpr Rect ITS_OWN{{384, 768}, {512, 128}};
constexpr float SHEET = 1024;
// In the order of the cells in a row of the glyph picture, since the index gives the place: Q is
// 10, so for PLATE it is cut at x = 96 * 10 = 960, y = 128.
constexpr std::string_view CHARS = "0123456789QK ";

// A field of that, and the row of the letters that are written there. Pixels.
struct Field {
    Rect at;
    Color paper, ink;
    int cell, row_y;                             // of the letters
    int margin, gap;
};
constexpr Field UNIT{{{4, 4}, {120, 120}}, {245 / 255.0f, 245 / 255.0f, 245 / 255.0f}, {0.05f, 0.05f, 0.07f}, 128, 0, 8, 2};
constexpr Field PLATE{{{144, 32}, {224, 64}}, {250 / 255.0f, 250 / 255.0f, 245 / 255.0f}, {25 / 255.0f, 35 / 255.0f, 90 / 255.0f}, 96, 128, 5, 3};

struct Sources {
    Image livery = load_image(LIVERY), glyphs = load_image(GLYPHS);
    // Once cut, the livery is 512 by 128, and the places in UNIT and PLATE count from that corner,
    // not from the whole sheet's.
    Sources() {
        if (livery.width() > 0) livery = livery.cut(ITS_OWN);
        if (livery.width() == 0) warn("T511 police_plates: missing livery %s", LIVERY);
        else if (glyphs.width() == 0) warn("T511 police_plates: atlas or livery failed to load");
    }
};
const Sources& sources() {
    static const Sources loaded;
    return loaded;
}

// A letter without the empty paper around it.
Image letter(const Field& field, char c) {
    // What isn't in CHARS takes the last cell, that of the space.
    const size_t found = CHARS.find(c), index = found == CHARS.npos ? CHARS.size() - 1 : found;
    const Image cell = sources().glyphs.cut({{float(field.cell) * float(index), float(field.row_y)}, {float(field.cell), float(field.cell)}});
    int left = field.cell, right = -1, top = field.cell, bottom = -1;
    for (int y = 0; y < field.cell; ++y)
        for (int x = 0; x < field.cell; ++x)
            if (cell.at(x, y).a > 0.12f) left = std::min(left, x), right = std::max(right, x), top = std::min(top, y), bottom = std::max(bottom, y);
    if (right < 0) return Image(1, 1);
    // One pixel more on each side, as far as the cell goes, for the faint rim that the limit of
    // 0.12 left out.
    left = std::max(left - 1, 0), top = std::max(top - 1, 0), right = std::min(right + 1, field.cell - 1), bottom = std::min(bottom + 1, field.cell - 1);
    Image ink = cell.cut({{float(left), float(top)}, {float(right - left + 1), float(bottom - top + 1)}});
    for (int y = 0; y < ink.height(); ++y)
        for (int x = 0; x < ink.width(); ++x)
            if (const float alpha = ink.at(x, y).a; alpha > 0) ink.set(x, y, {field.ink.r, field.ink.g, field.ink.b, alpha});
    return ink;
}

int scaled_to(float size, float by) { return int(std::lround(size * by)); }

// As large as the field allows, in its middle. Each letter stands in the middle of the line's height.
void write(Image& on, const Field& field, const std::string& text) {
    on.fill(field.at, field.paper);
    struct Piece { Image ink; int wide; bool glyph; };
    std::vector<Piece> line;
    int wide = 0, high = 1;
    for (const char c : text) {
        if (c == ' ') {
            line.push_back({Image(), field.cell / 4, false});
        } else {
            // The gap stands only between two letters; a space brings its own width, a quarter of
            // a cell.
            if (!line.empty() && line.back().glyph) wide += field.gap;
            Image ink = letter(field, c);
            high = std::max(high, ink.height());
            const int its = ink.width();
            line.push_back({std::move(ink), its, true});
        }
        wide += line.back().wide;
    }
    // The field stays bare paper, and the scale below is spared a division by zero.
    if (wide == 0) return;
    const Vec2 room = field.at.size - Vec2{2, 2} * float(field.margin);
    // A unit number 100 wide and 90 high has 104 by 104 to fill: the least of 1.04, 1.16 and 1.15
    // is 1.04. It becomes 104 wide and starts at x = 4 + (120 - 104) / 2 = 12.
    const float scale = std::min({room.x / float(wide), room.y / float(high), 1.15f});
    int x = int(field.at.at.x) + (int(field.at.size.x) - scaled_to(float(wide), scale)) / 2;
    for (size_t i = 0; i < line.size(); ++i) {
        const Piece& piece = line[i];
        const int w = std::max(scaled_to(float(piece.wide), scale), 1);
        if (piece.glyph) {
            const int h = std::max(scaled_to(float(piece.ink.height()), scale), 1);
            on.put(piece.ink.resized(w, h), x, int(field.at.at.y) + field.margin + (int(room.y) - h) / 2);
        }
        x += w;
        if (piece.glyph && i + 1 < line.size() && line[i + 1].glyph) x += scaled_to(float(field.gap), scale);
    }
}

}  // namespace

void PolicePlates::prepare() { sources(); }

void PolicePlates::alloc(Car& car) {
    if (car.has_mark("t511_unit")) return;
    static int drawn = 0;
    const int n = ++drawn;
    // The first car gets unit 1 and plate 100 + 60 = 160. Units come round after 99; 47 and 900
    // share no factor, so the remainders run through all 900 before one returns.
    int unit = (n - 1) % 99 + 1, plate = 100 + (47 * n + 13) % 900;
    // The counter moves on as well, or the next car would be an 8 too.
    if (unit == 7) unit = 8, ++drawn;            // seven is never given
    if (plate == 498) plate = 499;
    car.mark("t511_unit", unit), car.mark("t511_plate", plate);
    say("T511_PLATE unit=%02d plate=QK %03d car=%lld", unit, plate, static_cast<long long>(car.id));
}

void PolicePlates::apply(Car& car) {
    if (car.kind != "police" || !car.model || sources().livery.width() == 0 || sources().glyphs.width() == 0) return;
    if (!car.livery) {
        alloc(car);
        Image sheet = sources().livery;
        write(sheet, UNIT, format("%02d", car.marked("t511_unit", 0)));
        write(sheet, PLATE, format("QK %03d", car.marked("t511_plate", 0)));
        car.livery = texture(sheet);
    }
    Visual* const body = car.model->child<Visual>("Body");
    if (!body) return;
    for (auto& worn : body->materials) {
        if (!worn || worn->name.substr(0, worn->name.find('.')) != "ZG_Livery") continue;
        // A copy, because the material may be shared, and this picture belongs to one car.
        worn = std::make_shared<Material>(*worn);
        worn->picture = car.livery;
        // From the whole sheet to the part cut out: scale 2 and 8, shift -0.75 and -6. Pixel 384
        // of 1024 is u = 0.375, and 0.375 * 2 - 0.75 = 0, the left edge of the part.
        worn->uv_scale = {SHEET / ITS_OWN.size.x, SHEET / ITS_OWN.size.y, 1};
        worn->uv_shift = {-ITS_OWN.at.x / ITS_OWN.size.x, -ITS_OWN.at.y / ITS_OWN.size.y, 0};
        worn->sharp = true;
    }
}

// Flat text in the world: written once into a picture of its own, and again only when something about it changes.
#include "platform/font.h"
#include "platform/font_face.h"
#include "platform/glyphs.h"
#include "platform/print.h"
#include "platform/run.h"

#include <algorithm>
#include <map>

namespace {

constexpr int FINE_FROM = 48;            // smaller type is drawn twice as large, for eyes that come near
constexpr int MARGIN = 2;                // pixels, so that no letter touches the picture's edge

// Lays a letter's coverage over the picture in one colour.
void lay(Image& picture, const font_face::Coverage& letter, int x, int y, Color color) {
    for (int row = 0; row < letter.height; ++row)
        for (int column = 0; column < letter.width; ++column) {
            // Coverage and the colour's own alpha together make the opacity of this one texel.
            const float cover = float(letter.texels[size_t(row) * letter.width + column]) / 255 * color.a;
            const int at_x = x + letter.left + column, at_y = y + letter.top + row;
            // Skipping texels without cover also keeps the division by the joint alpha below away
            // from 0.
            if (cover <= 0 || at_x < 0 || at_y < 0 || at_x >= picture.width() || at_y >= picture.height()) continue;
            const Color below = picture.at(at_x, at_y);
            // Ordinary "over" blending with alpha kept apart from colour: a cover of 0.5 over an
            // alpha of 0.5 gives 0.75, and the new colour weighs 0.5 / 0.75, two thirds.
            const float both = cover + below.a * (1 - cover);
            Color mixed = lerp(below, color, cover / both);
            mixed.a = both;
            picture.set(at_x, at_y, mixed);
        }
}

struct Written { std::shared_ptr<Mesh> mesh; std::shared_ptr<Material> material; };

Written write(const FloatingText& t, const Font& font) {
    const int fine = t.size < FINE_FROM ? 2 : 1;
    const float pixels = float(t.size * fine), widened = float(t.outline * fine) / 2;
    // Lines are broken and measured at the nominal size and multiplied by fine afterwards, so
    // drawing twice as large never moves a line break.
    const std::vector<std::string> lines = lines_of(t.text, font, t.size, t.width > 0 ? t.width : 1e9f);
    float wide = 0;
    for (const std::string& line : lines) wide = std::max(wide, font.width(line, t.size));
    const float line_height = font.height(t.size) * float(fine);
    // The outline reaches half its thickness beyond the letter: size 32 with an outline of 3 is
    // widened by 3 drawn pixels, which makes a margin of 5.
    const int margin = MARGIN + int(std::ceil(widened));
    const int width = int(std::ceil(wide * float(fine))) + 2 * margin;
    const int height = int(std::ceil(line_height * float(lines.size()))) + 2 * margin;

    // Pictures hold colours up to 1; the rest of the brightness is the material's.
    const float bright = std::max({t.color.r, t.color.g, t.color.b, 1.0f});
    // A colour of (0.5, 3, 0.6) is stored as about (0.17, 1, 0.2), and the material multiplies by
    // 3 again. The outline is divided too, because the material brightens the whole picture.
    const Color ink = t.color * (1 / bright), edge = t.outline_color * (1 / bright);
    const Color ground = t.outline > 0 ? edge : ink;
    // Fully transparent, yet in the colour of whatever borders on it, so that filtering between
    // texels brings no foreign tint into the edges.
    Image picture(width, height, {ground.r, ground.g, ground.b, 0});
    // All outlines go down before any ink; otherwise a letter's outline would cover part of its
    // neighbour.
    for (const bool outline : {true, false}) {
        if (outline && t.outline <= 0) continue;
        float baseline = float(margin) + font.rise(t.size) * float(fine);
        for (const std::string& line : lines) {
            float pen = (float(width) - font.width(line, t.size) * float(fine)) / 2;
            // 0 stands for no letter, so the first one on a line gets no kerning.
            char32_t before = 0;
            for (std::string_view rest = line; !rest.empty();) {
                const char32_t letter = next_letter(rest);
                pen += font_face::kerning(font, before, letter) * pixels;
                font_face::Coverage drawn = font_face::draw(font, letter, pixels, 0);
                if (outline) drawn = font_face::widen(drawn, widened);
                lay(picture, drawn, int(std::lround(pen)), int(std::lround(baseline)), outline ? edge : ink);
                pen += font_face::advance(font, letter) * pixels;
                before = letter;
            }
            baseline += line_height;
        }
    }

    auto material = std::make_shared<Material>();
    material->name = "text";
    material->picture = texture(picture);
    material->color = Color{bright, bright, bright, 1};
    material->unlit = true;
    material->way = Material::BLEND;
    material->faces_camera = t.turns_to_camera;
    material->tests_depth = !t.over_everything;
    material->fogged = !t.over_everything;
    material->priority = t.over_everything ? 1 : 0;
    // Dividing by fine gives the text the same size in the world whether or not it was drawn twice
    // as large.
    return {Mesh::quad(Vec2{float(width), float(height)} * (t.metres_per_pixel / float(fine))), material};
}

// The key for sharing and for noticing changes. Whatever write() reads from the text must be in
// here, or a change to it would go unseen. The free text comes last, so it can't be confused with
// the numbers.
std::string description(const FloatingText& t, const Font& font) {
    const Color &c = t.color, &o = t.outline_color;
    return format("%d %d %d %g %g %g %g %g %g %g %g %g %g %d%d ", font_face::number(font), t.size, t.outline, t.metres_per_pixel, t.width,
                  c.r, c.g, c.b, c.a, o.r, o.g, o.b, o.a, t.turns_to_camera, t.over_everything) + t.text;
}

}  // namespace

void FloatingText::entered() {
    shadow = NONE;
    _write();
}

void FloatingText::step(float) { _write(); }

// Equal texts share mesh and material, and so a draw call.
void FloatingText::_write() {
    const Font* const letters = font ? font : Font::first();
    // Returns before _written is set, so a text without a font tries again at each step.
    if (!letters || !run::draws()) return;
    const std::string now = description(*this, *letters);
    if (now == _written) return;
    _written = now;

    struct Shared { std::weak_ptr<Mesh> mesh; std::weak_ptr<Material> material; };
    // Holds weak pointers only: the signs own their mesh and material, and both go when the last
    // user lets go.
    static std::map<std::string, Shared> known;
    Shared& shared = known[now];
    mesh = shared.mesh.lock();
    material = shared.material.lock();
    if (mesh && material) return;
    // Clears out dead entries only when something new is drawn. The entry for the present key must
    // stay, since shared refers to it.
    std::erase_if(known, [&](const auto& entry) { return entry.first != now && entry.second.mesh.expired(); });
    const Written fresh = write(*this, *letters);
    shared = {mesh = fresh.mesh, material = fresh.material};
}

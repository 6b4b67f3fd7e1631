// Kerbs: a bevelled strip of stone along every pavement, which rises to its top behind it.
#include "dressing/passes.h"

#include "city/kerbs.h"
#include "city/world.h"
#include "core/constants.h"

#include "platform/assets.h"
#include "platform/image.h"
#include "platform/print.h"
#include "platform/random.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

namespace {

// Cuts through it: m along the way to the street, and above the ground. From the face inwards.
// Its foot stands in the ground: above it a line of bright pavement would shine through.
constexpr Vec2 STONE[] = {{0, -0.04f}, {0, KERB_HIGH - KERB_BEVEL}, {-KERB_BEVEL, KERB_HIGH}, {-KERB_WIDE, KERB_HIGH}};
constexpr Vec2 PAVING[] = {{-KERB_WIDE + 0.02f, KERB_HIGH - 0.004f}, {-PAVING_RISES, -0.01f}};       // just under the stone; ends in the ground
constexpr Vec2 CARRIES[] = {{0, 0}, {-KERB_WIDE, KERB_HIGH}, {-PAVING_RISES, 0}};        // as paving_height has it

constexpr int STONES = 8;                        // in their picture
constexpr float PIECE = 128, SEEN = 300;         // m: of kerbs in one draw; from where they are thinner than a pixel

struct Station { Vec3 at, out; float high; };    // a point of the line on the ground

void lay(Surface& into, const Station& a, const Station& b, const Vec2* cut, size_t points) {
    const float stones = std::max(1.0f, std::round(length(b.at - a.at) / 2));
    for (size_t q = 0; q + 1 < points; ++q) {
        const auto corner = [](const Station& s, Vec2 p) { return s.at + s.out * p.x + UP * (p.y > 0 ? p.y * s.high : p.y); };
        const Vec3 a0 = corner(a, cut[q]), a1 = corner(a, cut[q + 1]), b0 = corner(b, cut[q]), b1 = corner(b, cut[q + 1]);
        const Vec3 out = unit(a.out + b.out);
        const Vec3 normal = unit(out * (cut[q + 1].y - cut[q].y) * std::max(a.high, b.high) - UP * (cut[q + 1].x - cut[q].x));
        const float from = std::floor(a.at.x * 0.7f + a.at.z * 0.4f) / STONES, to = from + stones / STONES;         // no run begins with the same one
        const float low = float(q) / float(points - 1), high = float(q + 1) / float(points - 1);
        using Corner = std::pair<Vec3, Vec2>;
        Corner corners[] = {{a0, {from, low}}, {b0, {to, low}}, {b1, {to, high}}, {a0, {from, low}}, {b1, {to, high}}, {a1, {from, high}}};
        if (!World::_cw(a0, b0, b1, normal)) std::swap(corners[1], corners[2]), std::swap(corners[4], corners[5]);
        for (const auto& [point, uv] : corners) {
            into.points.push_back(point);
            into.normals.push_back(normal);
            into.uv.push_back(uv);
        }
    }
}

// Granite that has seen wheels: each stone of 2 m has its own grey, dirt lies at its foot and behind it, its edge is rubbed pale and
// chipped. From the top of the picture, a third each: its face, its bevel and its top, which is seen most.
std::shared_ptr<Texture> granite() {
    constexpr int EACH = 192, WIDE = EACH * STONES, HIGH = 96;
    Random luck(7);
    float tones[STONES], chips[STONES];
    for (float& tone : tones) tone = luck.uniform(0.80f, 1.0f);
    for (float& chip : chips) chip = luck.uniform(0.15f, 0.85f) * EACH;
    Image picture(WIDE, HIGH);
    for (int y = 0; y < HIGH; ++y)
        for (int x = 0; x < WIDE; ++x) {
            const int stone = x / EACH, along = x % EACH, joint = std::min(along, EACH - 1 - along);
            const float part = float(y) * 3 / HIGH, top = std::max(part - 2, 0.0f);
            const float cloud = std::sin(float(x) * 0.061f + 2 * std::sin(float(y) * 0.07f)) * std::sin(float(x) * 0.023f - float(y) * 0.05f);
            float v = tones[stone] * (0.90f + 0.06f * cloud + luck.uniform(-0.07f, 0.07f));
            if (luck.uniform() < 0.05f) v *= 0.80f;                                  // mica
            v *= part < 1 ? 0.62f + 0.34f * part : part < 2 ? 1.08f : 1 - 0.30f * smoothstep(0.72f, 1.0f, top + 0.10f * cloud);
            if (std::hypot(float(along) - chips[stone], (part - 1.9f) * 20) < 7 + 3 * cloud && stone % 3 == 0) v *= 0.70f;
            v *= joint < 1 ? 0.38f : joint < 4 ? 0.86f : 1;
            picture.set(x, y, {v, 0.985f * v, 0.955f * v});
        }
    return texture(picture);
}

// Limbs, wheels, what is thrown and who walks: all stand on it as it is drawn.
void make_solid(World& world, const Surface& form) {
    std::map<std::pair<int, int>, std::vector<Vec3>> parts;
    for (size_t k = 0; k < form.points.size(); ++k) {
        const Vec3 first = form.points[k - k % 3];
        parts[{int(std::floor(first.x / PIECE)), int(std::floor(first.z / PIECE))}].push_back(form.points[k]);
    }
    for (auto& [cell, triangles] : parts) {
        Body* const body = world.add<Body>("Paving");
        body->moves = Body::NEVER;
        body->layer = C::L_PAVING;
        body->mask = 0;
        body->position = {(float(cell.first) + 0.5f) * PIECE, 0, (float(cell.second) + 0.5f) * PIECE};
        for (Vec3& p : triangles) p -= body->position;
        body->add_shape("Paving", Solid::mesh(std::move(triangles)));
    }
}

}  // namespace

void curbs::apply(World& world) {
    Surface stones, paving, form;
    for (const Kerb& kerb : kerbs()) {
        std::vector<Station> stations;
        for (size_t k = 0; k < kerb.line.size(); ++k) {
            const Vec2 p = kerb.line[k], out = kerb.out[k];
            stations.push_back({{p.x, world.terrain_h(p.x, p.y), p.y}, {out.x, 0, out.y}, kerb.high[k]});
        }
        for (size_t k = 1; k < stations.size(); ++k) {
            lay(stones, stations[k - 1], stations[k], STONE, std::size(STONE));
            lay(paving, stations[k - 1], stations[k], PAVING, std::size(PAVING));
            lay(form, stations[k - 1], stations[k], CARRIES, std::size(CARRIES));
        }
    }
    make_solid(world, form);

    const auto stone = std::make_shared<Material>();
    stone->name = "kerb";
    stone->color = {0.76f, 0.75f, 0.73f};
    stone->picture = granite();
    stone->rough = 0.85f;
    stone->both_sides = true;
    const int chunks = world._show_pieces("Curbs", &world, stones, stone, PIECE, SEEN);
    world._show_pieces("Rises", &world, paving, world.ground_mat, PIECE, SEEN);
    say("curbs: %zu runs in %d chunks", kerbs().size(), chunks);
}

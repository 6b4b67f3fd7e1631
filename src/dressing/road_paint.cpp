// Lines, crossings and stop lines on the streets, the covers of the manholes, and the drains along the kerbs.
#include "dressing/passes.h"

#include "city/kerbs.h"
#include "city/world.h"
#include "core/mats.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr Color YELLOW{0.93f, 0.72f, 0.16f}, WHITE{0.92f, 0.92f, 0.9f};
constexpr float ABOVE = 0.018f;                  // m over the ground
constexpr float BAR_EVERY = 1, BAR = 0.25f;      // m: zebras have a bar for every whole metre, half as wide
constexpr float SEAMLESS = 16;                   // m: lines without a break are laid in pieces, each as broad as it has to be seen
constexpr float STOP = 0.2f;                     // m: half a stop line
constexpr float PIECE = 160, SEEN = 480;         // m: of paint in one draw; from where the broadest bars can't be told apart

// A line along a street, at its place across it; dash 0: without a break.
struct Line { float offset, width; Color color; float dash, gap; };

std::vector<Line> lines_of(const Layout::Mark& mark) {
    const std::vector<Line> middle{{0.14f, 0.1f, YELLOW, 0, 0}, {-0.14f, 0.1f, YELLOW, 0, 0}};
    if (mark.k == "center") return middle;
    if (mark.k == "runway") return {{0, 0.9f, WHITE, 30, 20}};
    if (mark.k != "double") return {{0, 0.1f, WHITE, 3, 6}};
    std::vector<Line> all = middle;
    const float lane = mark.w / 4, edge = mark.w / 2 - 0.95f;
    all.insert(all.end(), {{lane, 0.12f, WHITE, 3, 6}, {-lane, 0.12f, WHITE, 3, 6}, {edge, 0.12f, WHITE, 0, 0}, {-edge, 0.12f, WHITE, 0, 0}});
    return all;
}

// Each end lies on the ground there. The uv tells the shader how far the paint reaches to that side.
void strip(const World& world, Surface& into, Vec2 p0, Vec2 p1, Vec2 half_width, Color color) {
    const auto at = [&](Vec2 middle, Vec2 side) {
        const Vec2 p = middle + side;
        return Vec3{p.x, std::max(world.terrain_h(middle.x, middle.y), 0.0f) + ABOVE, p.y};
    };
    World::_quad(into, at(p0, -half_width), at(p0, half_width), at(p1, half_width), at(p1, -half_width), UP);
    for (size_t k = into.points.size() - 6; k < into.points.size(); ++k) {
        const Vec2 from_p0 = xz(into.points[k]) - p0;
        into.uv[k] = dot(from_p0, half_width) > 0 ? half_width : -half_width;
    }
    into.colors.resize(into.points.size(), color);
}

void rect(const World& world, Surface& into, Vec2 centre, Vec2 u, float half_length, float half_width, Color color) {
    strip(world, into, centre - u * half_length, centre + u * half_length, right_of(u) * half_width, color);
}

// The rhythm of dashes runs on round corners.
void ribbon(const World& world, Surface& into, const std::vector<Vec2>& points, float offset, float width, Color color, float dash, float gap) {
    float gone = 0;
    for (size_t k = 1; k < points.size(); ++k) {
        const float far = length(points[k] - points[k - 1]);
        if (far < 0.01f) continue;
        const Vec2 way = (points[k] - points[k - 1]) / far, right = right_of(way), from = points[k - 1] + right * offset;
        const auto paint = [&](float x0, float x1) { strip(world, into, from + way * x0, from + way * x1, right * (width / 2), color); };
        if (dash <= 0) {
            const float pieces = std::ceil(far / SEAMLESS);
            for (float k = 0; k < pieces; ++k) paint(far * k / pieces, far * (k + 1) / pieces);
        } else
            for (float x = 0; x < far;) {
                const float phase = std::fmod(gone + x, dash + gap), end = x + (phase < dash ? dash : dash + gap) - phase;
                if (phase < dash) paint(x, std::min(far, end));
                x = std::max(end, x + 0.001f);
            }
        gone += far;
    }
}

// Where ambulances and police cars come out nobody stops: a yellow grid across the street.
void keep_clear(const World& world, Surface& into, const SpecialPlace& station) {
    constexpr float HALF = 6, GUTTER = 0.9f, MESH = 2.3f, LINE = 0.07f, FROM_ZEBRAS = 11;          // m; LINE: half its width
    const Vec2 door = xz(station.door);
    Vec2 middle, way;
    float width = 0, nearest = 40;
    for (const Layout::Edge& street : world.edges)
        for (size_t k = 1; k < street.pts.size(); ++k) {
            const Vec2 a = street.pts[k - 1], on = street.pts[k] - a;
            const Vec2 at = a + unit(on) * std::clamp(dot(door - a, unit(on)), 0.0f, length(on));
            const bool clear = std::none_of(world.L.cross.begin(), world.L.cross.end(), [&](const Layout::Crossing& zebra) { return length(zebra.p - at) < FROM_ZEBRAS; });
            if (clear && length(at - door) < nearest) nearest = length(at - door), middle = at, way = unit(on), width = street.w / 2 - GUTTER;
        }
    if (width <= 0) return;
    const auto line = [&](Vec2 from, Vec2 to) {          // along and across the street
        const Vec2 a = middle + way * from.x + right_of(way) * from.y, b = middle + way * to.x + right_of(way) * to.y;
        strip(world, into, a, b, right_of(unit(b - a)) * LINE, YELLOW);
    };
    for (const float side : {-1.0f, 1.0f}) line({-HALF, side * width}, {HALF, side * width}), line({side * HALF, -width}, {side * HALF, width});
    for (float off = -HALF - width + MESH / 2; off < HALF + width; off += MESH)
        for (const float side : {-1.0f, 1.0f}) {
            const float from = std::max(-HALF, off - width), to = std::min(HALF, off + width);
            line({from, side * (from - off)}, {to, side * (to - off)});
        }
}

std::shared_ptr<Material> cast_iron(const char* name, const Image& picture) {
    const auto material = std::make_shared<Material>();
    material->name = name;
    material->picture = texture(picture);
    material->metal = 0.6f;
    material->rough = 0.55f;
    return material;
}

// A rim, a ring, and squares that give tyres a hold.
std::shared_ptr<Material> manhole_mat() {
    Image iron(128, 128);
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 128; ++x) {
            const float dx = float(x) - 63.5f, dy = float(y) - 63.5f, r = std::sqrt(dx * dx + dy * dy);
            float v = 0.16f;
            if (r > 56) v = 0.2f;
            else if (int(dx / 8 + 20) % 2 == 0 && int(dy / 8 + 20) % 2 == 0) v = 0.11f;
            if (std::abs(r - 30) < 2) v = 0.22f;
            iron.set(x, y, {v, 0.95f * v, 0.9f * v});
        }
    return cast_iron("manhole", iron);
}

// A grate in the gutter, and the mouth in the kerb behind it: x runs along the kerb, z to the street.
std::shared_ptr<Mesh> drain() {
    constexpr float HALF = 0.45f, DEEP = 0.42f, MOUTH = 0.08f;           // m
    Image grate(128, 64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 128; ++x) {
            const bool rim = x < 7 || x > 120 || y < 6 || y > 57, slot = x % 12 > 4 && std::abs(y - 32) > 2;
            const float v = rim ? 0.2f : slot ? 0.012f : 0.17f;
            grate.set(x, y, {v, 0.95f * v, 0.9f * v});
        }
    const auto dark = std::make_shared<Material>();
    dark->name = "drain";
    dark->color = {0.02f, 0.02f, 0.02f};
    dark->rough = 1;
    std::vector<Surface> both(2);
    World::_quad(both[0], {-HALF, 0.022f, 0.02f}, {HALF, 0.022f, 0.02f}, {HALF, 0.022f, DEEP}, {-HALF, 0.022f, DEEP}, UP);
    World::_quad(both[1], {-HALF, 0.015f, 0.006f}, {HALF, 0.015f, 0.006f}, {HALF, MOUTH, 0.006f}, {-HALF, MOUTH, 0.006f}, {0, 0, 1});
    both[0].material = cast_iron("grate", grate);
    both[1].material = dark;
    return std::make_shared<Mesh>(std::move(both));
}

void put_drains(World& world) {
    constexpr float FIRST = 5, EVERY = 38, SEEN = 90;        // m
    const auto mesh = drain();
    for (const Kerb& kerb : kerbs()) {
        float next = FIRST;
        for (size_t k = 1; k < kerb.line.size(); ++k) {
            const Vec2 way = kerb.line[k] - kerb.line[k - 1];
            const float far = length(way);
            if ((next -= far) > 0 || std::min(kerb.high[k], kerb.high[k - 1]) < 1 || far < 1.5f) continue;        // not in a bend
            next = EVERY;
            const Vec2 at = lerp(kerb.line[k - 1], kerb.line[k], 0.5f), out = unit(kerb.out[k] + kerb.out[k - 1]), gutter = at + out * 0.2f;
            world.batch.add_mesh("drain", mesh, {basis(Vec3{0, heading_of(out), 0}), {at.x, world.terrain_h(gutter.x, gutter.y), at.y}}, SEEN, false);
        }
    }
}

}  // namespace

void road_paint::apply(World& world) {
    Surface paint;
    for (const Layout::Mark& mark : world.L.marks)
        for (const Line& line : lines_of(mark)) ribbon(world, paint, mark.pts, line.offset, line.width, line.color, line.dash, line.gap);
    for (const Layout::Crossing& zebra : world.L.cross) {
        const Vec2 u = unit(zebra.u), across = right_of(u);
        const int bars = int(zebra.w / BAR_EVERY);
        for (int k = 0; k < bars; ++k)
            rect(world, paint, zebra.p + across * ((float(k) + 0.5f) * zebra.w / float(bars) - zebra.w / 2), u, zebra.d / 2, BAR, WHITE);
    }
    for (const Layout::Crossing& stop : world.L.stop) rect(world, paint, stop.p, right_of(unit(stop.u)), stop.w / 2, STOP, WHITE);
    for (const SpecialPlace& special : world.specials)
        if (special.type != "garage") keep_clear(world, paint, special);

    const auto material = std::make_shared<Material>();
    material->name = "road paint";
    material->color = {2.6f, 2.6f, 2.6f};        // the asphalt's picture shows through, which is dark
    material->vertex_colors = true;
    material->rough = 0.75f;
    material->picture = Mats::tex("asphalt_02_diff");
    material->from = Material::WORLD;
    material->uv_scale = {0.4f, 0.4f, 0.4f};
    material->shader = load_shader("paint");
    world._show_pieces("Paint", world.add("RoadPaint"), paint, material, PIECE, SEEN);

    put_drains(world);
    if (world.L.manholes.empty()) return;
    Surface cover = Mesh::tube(0.4f, 0.42f, 0.04f, 20)->surfaces().front();
    cover.material = manhole_mat();
    const auto mesh = std::make_shared<Mesh>(std::vector<Surface>{cover});
    for (const Vec2 p : world.L.manholes) {
        const float turn = world.rng.uniform(0, 2 * PI);
        world.batch.add_mesh("manhole", mesh, {basis(Vec3{0, turn, 0}), {p.x, world.terrain_h(p.x, p.y) + 0.005f, p.y}}, 140, false);
    }
}

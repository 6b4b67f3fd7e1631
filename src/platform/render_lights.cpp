// Light from lamps. Those that stand are poured into one coarse volume, any number for one read a pixel. The others lie
// in a grid over the ground, a few to each cell.
#include "platform/render.h"

#include "platform/of_scene.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <thread>

using namespace render;

// Each listed light knows its own index in `all`, so leaving needs no search. The price is that
// the order changes whenever one leaves, so nothing may rely on it.
struct LightList {
    static inline std::vector<Light*> all;

    static void join(Light* light) {
        light->_listed = int(all.size());
        all.push_back(light);
    }
    static void leave(Light* light) {
        // A negative index marks a light that isn't listed, so leaving twice does nothing.
        if (light->_listed < 0) return;
        // The last light takes the free place and learns its new index. If the leaving light is
        // itself the last, the next line writes to that same light, which is why its -1 has to
        // come after.
        std::swap(all[size_t(light->_listed)], all.back());
        all[size_t(light->_listed)]->_listed = light->_listed;
        light->_listed = -1;
        all.pop_back();
    }
};

void Light::_enlist() {
    Node::_enlist();
    // A run that draws nothing never fills the list, and the functions that walk it then find no
    // lights.
    if (run::draws()) LightList::join(this);
}

void Light::_delist() {
    LightList::leave(this);
    Node::_delist();
}

Suns render::suns() {
    Suns found;
    for (const Light* light : LightList::all) {
        if (light->kind != Light::SUN || !light->in_sight()) continue;
        // The one that lights most is the first; between equals the one that shines, then the one that throws shadows.
        const auto rank = [](const Light* l) { return __builtin_popcount(l->layers) * 4 + (l->energy > 0.001f) * 2 + l->shadow; };
        // The layers weigh more than both other points together: a shining sun with shadows on one
        // layer has 4 + 2 + 1 = 7 and loses to a dark one on two layers with 8. A sun that is
        // overtaken moves to second place; one that doesn't overtake gets that place only while it
        // is free.
        if (!found.first || rank(light) > rank(found.first)) found.second = std::exchange(found.first, light);
        else if (!found.second) found.second = light;
    }
    return found;
}

// ---- standing lights

namespace {
constexpr int MOST_CELLS = 512, STOREYS = 16;          // of the volume
constexpr float VOLUME_HEIGHT = 30;                    // m
constexpr float FINEST_CELL = 1.2f;                    // m

// A copy of all that the pouring needs from a light. Comparing whole copies shows whether anything
// has changed since the last time.
struct Standing { int64_t light; Vec3 at, color; float reach, falloff; bool operator==(const Standing&) const = default; };

struct Volume {
    GLuint texture = 0;
    // The size starts at 1, as tell_lights divides by it even if nothing has been laid out yet.
    Vec3 low, size{1, 1, 1};
    int wide = 1, deep = 1;
    // pour_layer reads this list from several threads, so it must not change while they work.
    std::vector<Standing> poured;                      // sorted by light
} volume;

// What a light gives to a place that far away; nothing at its range's end. light.glsl has the same for those that move.
float strength(float away_squared, const Standing& light) {
    // The share of the reach, squared, which spares a root. The factor (1 - part)² below brings
    // the light down to zero at the reach without an edge.
    const float part = away_squared / (light.reach * light.reach);
    if (part >= 1) return 0;
    // The 0.8 keeps the result finite at the lamp itself: 1.25 at most with a falloff of 2. As
    // this is a squared distance, the general case halves the exponent; falloffs of 1 and 2 go
    // without the slow pow. With a reach of 10, a falloff of 2 and a distance of 5 it is 0.5625 /
    // 25.8, about 0.022.
    const float near = 0.8f + away_squared;
    return (1 - part) * (1 - part) * (light.falloff == 2 ? 1 / near : light.falloff == 1 ? 1 / std::sqrt(near) : std::pow(near, -light.falloff / 2));
}

// One layer of cells at the same z, as roots: eight bits then show no steps.
void pour_layer(int layer, const std::vector<Standing>& lights, uint8_t* to) {
    const Vec3 cell{volume.size.x / float(volume.wide), VOLUME_HEIGHT / STOREYS, volume.size.z / float(volume.deep)};
    // Light is measured at the middle of each cell, hence the half here and for x and y below.
    const float z = volume.low.z + (float(layer) + 0.5f) * cell.z;
    std::vector<Vec3> sum(size_t(volume.wide) * STOREYS);
    for (const Standing& light : lights) {
        const float dz = light.at.z - z;
        if (std::abs(dz) >= light.reach) continue;
        // Only columns within the light's reach are visited. A light that ends before the volume
        // or begins behind it gets its range cut at the borders, and strength gives zero for
        // whatever lies too far away.
        const int first = std::max(0, int((light.at.x - light.reach - volume.low.x) / cell.x)),
                  last = std::min(volume.wide - 1, int((light.at.x + light.reach - volume.low.x) / cell.x));
        for (int j = 0; j < STOREYS; ++j) {
            const float dy = light.at.y - volume.low.y - (float(j) + 0.5f) * cell.y;
            for (int i = first; i <= last; ++i) {
                const float dx = light.at.x - volume.low.x - (float(i) + 0.5f) * cell.x;
                sum[size_t(j * volume.wide + i)] += light.color * strength(dx * dx + dy * dy + dz * dz, light);
            }
        }
    }
    for (const Vec3& c : sum) {
        // Stores 0 to 8 as a root in a byte, so a reader has to square it and multiply by 8. 2
        // becomes 128, and 0.02 still becomes 13 where a plain scale would leave 1. All above 8 is
        // cut to 255.
        for (float part : {c.x, c.y, c.z}) *to++ = uint8_t(std::min(255.0f, std::sqrt(part / 8) * 255 + 0.5f));
        *to++ = 255;
    }
}

// Each processor takes the next layer that nobody has begun.
void pour(int from, int to) {
    // Four bytes a cell, in the order in which the card takes them: x runs fastest, then height,
    // then z.
    const size_t layer_bytes = size_t(volume.wide) * STOREYS * 4;
    std::vector<uint8_t> pixels(layer_bytes * size_t(to - from));
    // Taking a number and raising it is one step, so no two threads get the same layer. Each
    // writes only its own stretch of `pixels` and merely reads the volume, so no lock is needed.
    std::atomic<int> next = from;
    const auto work = [&] {
        for (int layer; (layer = next++) < to;) pour_layer(layer, volume.poured, pixels.data() + size_t(layer - from) * layer_bytes);
    };
#ifdef __EMSCRIPTEN__
    work();
#else
    std::vector<std::thread> crew;
    // Counts from 1 because the calling thread works too. There are never more workers than
    // layers: a range of three layers starts two threads at most.
    for (int k = 1; k < std::min(run::processors(), to - from); ++k) crew.emplace_back(work);
    work();
    // All must be done before the upload, and before `pixels` and `next` go out of scope.
    for (std::thread& one : crew) one.join();
#endif
    // The calls to the card stay on the calling thread, as a GL context is current on one thread
    // at a time.
    glBindTexture(GL_TEXTURE_3D, volume.texture);
    glTexSubImage3D(GL_TEXTURE_3D, 0, 0, 0, from, volume.wide, STOREYS, to - from, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
}

// Fits the volume around the ground that all poured lights reach and makes an empty texture for
// it. Its contents are undefined until pour has filled every layer.
void lay_out_volume() {
    Vec3 low{-1, 0, -1}, high{1, 0, 1};
    for (size_t k = 0; k < volume.poured.size(); ++k) {
        const Standing& light = volume.poured[k];
        const Vec3 reach{light.reach, 0, light.reach}, from = light.at - reach, to = light.at + reach;
        // The first light replaces the starting box instead of widening it, so the world's origin
        // isn't dragged in. With no lights the starting box of 2 x 2 m stays and gives a valid,
        // dark volume.
        low = k ? Vec3{std::min(low.x, from.x), std::min(low.y, from.y), std::min(low.z, from.z)} : from;
        high = k ? Vec3{std::max(high.x, to.x), 0, std::max(high.z, to.z)} : to;
    }
    // The floor lies 4 m below the lowest lamp, but between -6 and 0: a lamp at 5 gives 0, one at
    // -1 gives -5, one at -10 gives -6. The height is fixed, so what rises more than 30 m above
    // that floor is outside.
    volume.low = {low.x, std::min(0.0f, std::max(low.y - 4, -6.0f)), low.z};
    volume.size = {high.x - low.x, VOLUME_HEIGHT, high.z - low.z};
    // Cells are 1.2 m or a little more until 512 of them no longer suffice, at about 614 m. Then
    // they grow: 1024 m across makes cells of 2 m.
    volume.wide = std::clamp(int(volume.size.x / FINEST_CELL), 1, MOST_CELLS);
    volume.deep = std::clamp(int(volume.size.z / FINEST_CELL), 1, MOST_CELLS);
    // Storage made by glTexStorage3D can't change its size, so a new layout needs a new texture,
    // which must be shared again below.
    if (volume.texture) glDeleteTextures(1, &volume.texture);
    glGenTextures(1, &volume.texture);
    glBindTexture(GL_TEXTURE_3D, volume.texture);
    glTexStorage3D(GL_TEXTURE_3D, 1, GL_RGBA8, volume.wide, STOREYS, volume.deep);
    for (GLenum f : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_3D, f, GL_LINEAR);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) glTexParameteri(GL_TEXTURE_3D, side, GL_CLAMP_TO_EDGE);
    share(STANDING, GL_TEXTURE_3D, volume.texture);
}

std::vector<Standing> standing_lights() {
    std::vector<Standing> found;
    for (const Light* light : LightList::all)
        if (light->stands && light->kind != Light::SUN && light->energy > 0 && light->in_sight())
            found.push_back({light->id, light->world_place().origin, light_of(light->color, light->energy), light->range, light->falloff});
    // Sorted by id, as the list's own order changes when lights leave. Both the comparison with
    // `poured` and the set difference rely on this order.
    std::sort(found.begin(), found.end(), [](const Standing& a, const Standing& b) { return a.light < b.light; });
    return found;
}
}

void render::pour_standing_lights() {
    // Thousands of them: after a scene's first pictures, in which much comes into sight, they are looked through a few times a second,
    // soon enough for a lamp that breaks.
    constexpr unsigned FIRST = 8;
    struct Pictures { unsigned count = 0; };
    static OfScene<Pictures> pictures;
    // The first eight calls look each time, later ones only when the count is a multiple of 8.
    // While nothing is poured each call looks, so the first lamp doesn't wait.
    if (pictures.count++ >= FIRST && pictures.count % 8 && !volume.poured.empty()) return;
    std::vector<Standing> now = standing_lights();
    // Without a texture it goes on even if there are no lights, so that programs have a volume to
    // read.
    if (volume.texture && now == volume.poured) return;

    // Compares ids alone, so this finds lights that came or went. If the same lights are there and
    // only a color or a place differs, it stays empty and the whole volume is poured again.
    std::vector<Standing> changed;
    std::set_symmetric_difference(now.begin(), now.end(), volume.poured.begin(), volume.poured.end(), std::back_inserter(changed),
                                  [](const Standing& a, const Standing& b) { return a.light < b.light; });
    const auto inside = [](const Standing& l) {
        return l.at.x - l.reach >= volume.low.x && l.at.x + l.reach <= volume.low.x + volume.size.x &&
               l.at.z - l.reach >= volume.low.z && l.at.z + l.reach <= volume.low.z + volume.size.z;
    };
    // A few lights can be mended in place only if the present volume holds their whole reach;
    // otherwise its bounds have to move.
    const bool few = volume.texture && !changed.empty() && changed.size() < 16 && std::all_of(changed.begin(), changed.end(), inside);
    // Has to come before any pouring, which reads this list. Layers are summed anew from all
    // lights in it, so a lamp that went simply isn't added any more.
    volume.poured = std::move(now);
    if (!few) {
        lay_out_volume();
        return pour(0, volume.deep);
    }
    for (const Standing& light : changed) {
        const float cell = volume.size.z / float(volume.deep);
        // With cells of 1.2 m, a light 20 m into the volume that reaches 6 m touches layers 11 to
        // 21, and pour gets 11 and 22, as its end is exclusive.
        const int first = int((light.at.z - light.reach - volume.low.z) / cell), last = int((light.at.z + light.reach - volume.low.z) / cell);
        pour(std::clamp(first, 0, volume.deep - 1), std::clamp(last + 1, 1, volume.deep));
    }
}

// ---- all other lights

namespace {
// The grid spans 64 * 8 = 512 m. Eight numbers of 16 bits fill exactly one texel of four 32-bit
// integers, so IN_A_CELL and the texture's format belong together.
constexpr int CELLS_ACROSS = 64, IN_A_CELL = 8;
constexpr float CELL = 8;                              // m
constexpr int MOST_LIGHTS = 1023;

// Four texels, one row of the light texture. The card gets these structs byte for byte, so their
// order and size are part of the format.
struct Moving { Vec4 place, glow, beam, spare; };      // as add_moving_lights in light.glsl reads them

struct Grid {
    GLuint cells = 0, lights = 0;
    Vec2 low;
    int count = 0;
} grid;

GLuint data_texture(GLenum format, int width, int height) {
    GLuint id = 0;
    glGenTextures(1, &id);
    glBindTexture(GL_TEXTURE_2D, id);
    glTexStorage2D(GL_TEXTURE_2D, 1, format, width, height);
    // Nearest, because integer textures can't be blended and neighbouring rows belong to different
    // lights.
    for (GLenum f : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_2D, f, GL_NEAREST);
    return id;
}

// `part` is what fading by distance leaves of the light, from 0 to 1.
struct Candidate { const Light* light; Vec3 at; float away, part; };

std::vector<Candidate> lights_near(Vec3 eye) {
    std::vector<Candidate> found;
    for (const Light* light : LightList::all) {
        if (light->stands || light->kind == Light::SUN || light->energy <= 0.001f || light->range <= 0 || !light->in_sight()) continue;
        const Vec3 at = light->world_place().origin;
        const float away = length(at - eye);
        // A `to` of zero or less means no limit. With `to` 100 and `fade` 20 a light is whole up
        // to 80 m, half at 90 and gone at 100. The floor of 0.01 prevents a division by zero.
        const float part = light->to <= 0 ? 1 : std::clamp((light->to - away) / std::max(light->fade, 0.01f), 0.0f, 1.0f);
        if (part > 0 && away < CELL * CELLS_ACROSS / 2 + light->range) found.push_back({light, at, away, part});
    }
    // Nearest first, since whatever is cut later is cut from the end: here, in full cells of the
    // grid and in pour_around.
    std::sort(found.begin(), found.end(), [](const Candidate& a, const Candidate& b) { return a.away < b.away; });
    if (found.size() > MOST_LIGHTS) found.resize(MOST_LIGHTS);
    return found;
}
}

// Without a card a loop over lights costs each pixel more than all the rest. There they are poured anew in each picture,
// into a small volume around the eye: 1.5 m cells, soft edges, one read.
namespace {
constexpr int FEW = 64, FEW_HIGH = 8;                  // cells
constexpr float SMALL_CELL = 1.5f;                     // m, upright 1 m

struct Around { GLuint texture = 0; Vec3 low; bool empty = false; } around;

void pour_one(const Candidate& c, std::vector<Vec3>& sum) {
    const Light& light = *c.light;
    const Vec3 color = light_of(light.color, light.energy * c.part), beam = -unit(light.world_place().basis.z), from = c.at - around.low;
    // -3 lies below any cosine and marks a light that shines all round.
    const float edge = light.kind == Light::SPOT ? std::cos(light.angle) : -3, reach = light.range;
    // Gives the cells a light touches along one axis, `last` exclusive. With the middle at 48, a
    // reach of 6 and cells of 1.5 m that is 28 to 37. Outside the volume both ends meet at a
    // border and the loops don't run.
    const auto cells = [&](float middle, float size, int most, int& first, int& last) {
        first = std::clamp(int((middle - reach) / size), 0, most), last = std::clamp(int((middle + reach) / size) + 1, 0, most);
    };
    int x0, x1, y0, y1, z0, z1;
    cells(from.x, SMALL_CELL, FEW, x0, x1);
    cells(from.y, 1, FEW_HIGH, y0, y1);
    cells(from.z, SMALL_CELL, FEW, z0, z1);
    // What it gives at each distance is worked out once: thousands of cells ask for it.
    constexpr int STEPS = 96;
    const Standing form{0, {}, {}, reach, light.falloff};
    // The entries from STEPS on stay zero, so the last step blends down to nothing, and reading
    // one beyond k stays inside the array.
    std::array<float, STEPS + 2> given{};
    for (int k = 0; k < STEPS; ++k) given[size_t(k)] = strength(reach * reach * float(k * k) / float(STEPS * STEPS), form);

    for (int z = z0; z < z1; ++z)
        for (int y = y0; y < y1; ++y) {
            // `off` is the squared distance of the whole row from the lamp, so a row out of reach
            // is skipped at once.
            const float up = float(y) + 0.5f - from.y, along = (float(z) + 0.5f) * SMALL_CELL - from.z, off = up * up + along * along;
            if (off >= reach * reach) continue;
            Vec3* const row = &sum[size_t((z * FEW_HIGH + y) * FEW)];
            for (int x = x0; x < x1; ++x) {
                const float aside = (float(x) + 0.5f) * SMALL_CELL - from.x, away = std::sqrt(aside * aside + off), step = away / reach * STEPS;
                if (step >= STEPS) continue;
                const int k = int(step);
                const float strong = lerp(given[size_t(k)], given[size_t(k) + 1], step - float(k));
                // The cone's edge is soft: for a cosine of 0.5 light begins at 0.44 and is full at
                // 0.7. The floor of 0.1 prevents a division by zero at the lamp itself.
                const float inside = edge < -1 ? 1 : smoothstep(edge - 0.06f, edge * 0.6f + 0.4f, dot({aside, up, along}, beam) / std::max(away, 0.1f));
                row[x] += color * (strong * inside);
            }
        }
}

void pour_around(Vec3 eye, const std::vector<Candidate>& near) {
    if (!around.texture) {
        glGenTextures(1, &around.texture);
        glBindTexture(GL_TEXTURE_3D, around.texture);
        glTexStorage3D(GL_TEXTURE_3D, 1, GL_RGBA8, FEW, FEW_HIGH, FEW);
        for (GLenum f : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_3D, f, GL_LINEAR);
        for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) glTexParameteri(GL_TEXTURE_3D, side, GL_CLAMP_TO_EDGE);
        share(AROUND, GL_TEXTURE_3D, around.texture);
    }
    // An empty volume is sent once, to wipe out the last lights, and then left alone until a light
    // comes near.
    if (near.empty() && around.empty) return;
    around.empty = near.empty();
    const float half = FEW * SMALL_CELL / 2;
    // With the eye at 1.7 and the nearest lamp at 6 this is -0.3, and the volume runs from -3 to
    // 5.
    const float lowest = near.empty() ? eye.y : std::min(near[0].at.y, eye.y - 2);        // the street, even right below a lamp
    // Moves in whole cells only, so the cells' middles stay at the same places in the world and
    // light doesn't swim as the eye moves.
    around.low = {std::floor((eye.x - half) / SMALL_CELL) * SMALL_CELL, std::floor(lowest - 2), std::floor((eye.z - half) / SMALL_CELL) * SMALL_CELL};
    static std::vector<Vec3> sum;
    sum.assign(size_t(FEW * FEW_HIGH * FEW), {});
    // The nearest 24 at most, as each one costs a walk over all cells it reaches.
    for (size_t k = 0; k < std::min<size_t>(near.size(), 24); ++k) pour_one(near[k], sum);

    std::vector<uint8_t> pixels(sum.size() * 4);
    for (size_t k = 0; k < sum.size(); ++k) {
        const int x = int(k) % FEW, z = int(k) / (FEW * FEW_HIGH);
        if (x == 0 || z == 0 || x == FEW - 1 || z == FEW - 1) continue;              // dark edges go on for ever
        const float parts[] = {sum[k].x, sum[k].y, sum[k].z};
        // The same root scale from 0 to 8 as in pour_layer.
        for (int c = 0; c < 3; ++c) pixels[k * 4 + size_t(c)] = uint8_t(std::min(255.0f, std::sqrt(parts[c] / 8) * 255 + 0.5f));
    }
    glBindTexture(GL_TEXTURE_3D, around.texture);
    glTexSubImage3D(GL_TEXTURE_3D, 0, 0, 0, 0, FEW, FEW_HIGH, FEW, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
}
}

void render::lay_out_moving_lights(Vec3 eye) {
    // The texture has to exist before this may return early, so the first call always goes on.
    if (gl::software() && view::air.lamps <= 0 && around.texture) return;        // by day its programs don't read them
    const std::vector<Candidate> near = lights_near(eye);
    if (gl::software()) return pour_around(eye, near);
    // Nothing near now and nothing in the grid from before: the card already has empty cells.
    if (near.empty() && grid.cells && !grid.count) return;
    grid.count = int(near.size());
    if (!grid.cells) {
        grid.cells = data_texture(GL_RGBA32UI, CELLS_ACROSS, CELLS_ACROSS);
        grid.lights = data_texture(GL_RGBA32F, 4, MOST_LIGHTS + 1);
        share(CELLS, GL_TEXTURE_2D, grid.cells);
        share(LIGHTS, GL_TEXTURE_2D, grid.lights);
    }
    const float half = CELL * CELLS_ACROSS / 2;
    // Snapped to whole cells, as tell_lights hands this corner on for finding a cell from a place.
    grid.low = {std::floor((eye.x - half) / CELL) * CELL, std::floor((eye.z - half) / CELL) * CELL};

    // Near lights come first, so that a full cell goes without the farthest.
    static std::vector<uint16_t> cells;
    cells.assign(size_t(CELLS_ACROSS * CELLS_ACROSS * IN_A_CELL), 0);
    std::vector<Moving> rows;
    for (const auto& [light, at, away, part] : near) {
        const Vec3 color = light_of(light->color, light->energy * part), beam = -unit(light->world_place().basis.z);
        rows.push_back({{at.x, at.y, at.z, 1 / light->range}, {color.x, color.y, color.z, light->falloff},
                        {beam.x, beam.y, beam.z, light->kind == Light::SPOT ? std::cos(light->angle) : -3}, {}});
        const auto cell_of = [](float v, float low) { return int(std::floor((v - low) / CELL)); };
        // A light beside the grid ends up with left > right, or top > bottom below, and enters no
        // cell.
        const int left = std::max(0, cell_of(at.x - light->range, grid.low.x)), right = std::min(CELLS_ACROSS - 1, cell_of(at.x + light->range, grid.low.x));
        const int top = std::max(0, cell_of(at.z - light->range, grid.low.y)), bottom = std::min(CELLS_ACROSS - 1, cell_of(at.z + light->range, grid.low.y));
        for (int j = top; j <= bottom; ++j)
            for (int i = left; i <= right; ++i) {
                uint16_t* cell = &cells[size_t((j * CELLS_ACROSS + i) * IN_A_CELL)];
                uint16_t* const free = std::find(cell, cell + IN_A_CELL, 0);
                // The row has just been added, so numbers begin at 1 and 0 means a free place:
                // light n lies in row n - 1 of the texture. If the cell is full, `free` is its end
                // and the light is left out there.
                if (free < cell + IN_A_CELL) *free = uint16_t(rows.size());
            }
    }
    glBindTexture(GL_TEXTURE_2D, grid.cells);
    // Sent even without any lights, or the cells would still name those of the last picture. The
    // rows below may then stay, as no cell points at them.
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, CELLS_ACROSS, CELLS_ACROSS, GL_RGBA_INTEGER, GL_UNSIGNED_INT, cells.data());
    if (rows.empty()) return;
    glBindTexture(GL_TEXTURE_2D, grid.lights);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 4, GLsizei(rows.size()), GL_RGBA, GL_FLOAT, rows.data());
}

// Passes on what the functions above laid out, so it belongs after them in a picture. Sizes go out
// inverted, so that a program can multiply.
void render::tell_lights(Frame& frame) {
    frame.volume_at = {volume.low.x, volume.low.y, volume.low.z, 0};
    frame.volume_size = {1 / volume.size.x, 1 / VOLUME_HEIGHT, 1 / volume.size.z, 0};
    // `grid` has two meanings: the corner and scale of the small volume without a card, the grid's
    // corner, scale and width with one.
    if (gl::software()) frame.grid = {around.low.x, around.low.y, around.low.z, 1 / (FEW * SMALL_CELL)};
    else frame.grid = {grid.low.x, grid.low.y, 1 / CELL, float(CELLS_ACROSS)};
    frame.lamps = view::air.lamps;
}

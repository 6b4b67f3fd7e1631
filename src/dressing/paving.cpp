// Each district has its own stone under people's feet, and the square where the game begins a sun of coloured terrazzo.
#include "dressing/passes.h"

#include "city/world.h"
#include "core/constants.h"

#include "platform/assets.h"
#include "platform/image.h"
#include "platform/material.h"
#include "platform/run.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

namespace {

bool has_surf(const World& world, const Box& box) {
    constexpr float REACH = 6;                   // m: the sand that waves run up
    for (float x = box.low.x - REACH; x <= box.low.x + box.size.x + REACH; x += 3)
        for (float z = box.low.z - REACH; z <= box.low.z + box.size.z + REACH; z += 3)
            if (world.is_sand(x, z) && world.terrain_h(x, z) < C::SEA_Y) return true;
    return false;
}

// By the ground's picture, which blends what lies side by side.
bool only_sand(const Image& ground, const Box& box) {
    constexpr float ALL = 0.98f;
    const int x0 = int(box.low.x) - World::OX - 2, z0 = int(box.low.z) - World::OZ - 2;
    for (int z = z0; z <= z0 + int(box.size.z) + 4; ++z)
        for (int x = x0; x <= x0 + int(box.size.x) + 4; ++x)
            if (ground.at(std::clamp(x, 0, ground.width() - 1), std::clamp(z, 0, ground.height() - 1)).b < ALL) return false;
    return true;
}

bool has_picture(const Box& box, Vec2 middle) {
    constexpr float WIDE = 10.5f;                // m
    const Vec2 nearest{std::clamp(middle.x, box.low.x, box.low.x + box.size.x), std::clamp(middle.y, box.low.z, box.low.z + box.size.z)};
    return length(middle - nearest) < WIDE;
}

Image floors, ground;                            // from read() until they are laid

}  // namespace

void paving::read() {
    floors = load_image("data/qk/floors.png");
    ground = load_image("data/qk/ground.png");
}

void paving::apply(World& world) {
    constexpr float AHEAD = 20;                  // m before whoever starts the game
    constexpr Vec2 STAR{45, -634};               // round the fountain of Place des Etoiles
    if (!floors.width()) read();
    Material::everywhere("stones", load_texture("data/qk/paving.png"));
    Material::everywhere("floors", texture(floors, false));        // smaller steps would mix ways
    Material::everywhere("terrazzo_star", STAR);
    const Vec3 sun = world.start_pos + C::fwd(world.start_h) * AHEAD;
    world.terrazzo_sun = xz(sun);
    Material::everywhere("terrazzo_sun", world.terrazzo_sun);

    // Without a card all that a floor could show costs each of its pixels. So only triangles by the sea show surf, only those near
    // them pictures, and a beach is nothing but sand.
    const bool lean = run::draws() && !view::has_card();
    const std::shared_ptr<Shader> plain = load_shader("ground");
    std::map<std::string, std::shared_ptr<Material>> richer;
    for (Node* node : world.children()) {
        Visual* const piece = dynamic_cast<Visual*>(node);
        const auto worn = piece ? piece->in_effect(0) : nullptr;
        if (!plain || !worn || worn->shader != plain) continue;
        const bool has_shore = has_surf(world, piece->mesh->box());
        const auto shows = [&](const Box& box) {
            return std::string(has_shore && has_surf(world, box) ? "#define SHORE\n" : "") +
                   (has_picture(box, STAR) || has_picture(box, world.terrazzo_sun) ? "#define TERRAZZO\n" : "");
        };
        if (shows(piece->mesh->box()).empty()) continue;

        std::map<std::string, Surface> parts;
        const Surface& whole = piece->mesh->surfaces()[0];
        const size_t corners = whole.indices.empty() ? whole.points.size() : whole.indices.size();
        for (size_t k = 0; k + 2 < corners; k += 3) {
            uint32_t at[3];
            Box box;
            for (size_t c = 0; c < 3; ++c) {
                at[c] = whole.indices.empty() ? uint32_t(k + c) : whole.indices[k + c];
                const Box corner{whole.points[at[c]], {}};
                box = c ? joined(box, corner) : corner;
            }
            const std::string what = shows(box) + (lean && only_sand(ground, box) ? "#define BEACH\n" : "");
            Surface& part = parts[what];
            if (part.points.empty()) part = whole, part.indices.clear(), part.material = worn;
            part.indices.insert(part.indices.end(), at, at + 3);
            if (what.empty() || part.material != worn) continue;
            std::shared_ptr<Material>& material = richer[what];
            if (!material) {
                material = std::make_shared<Material>(*worn);
                material->shader = std::make_shared<Shader>(Shader{"ground and more", what + plain->text});
            }
            part.material = material;
        }
        std::vector<Surface> surfaces;
        for (auto& [what, part] : parts) surfaces.push_back(std::move(part));
        piece->mesh = std::make_shared<Mesh>(std::move(surfaces));
    }
    floors = Image(), ground = Image();          // the one copied from the other would keep its memory
}

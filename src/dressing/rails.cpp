// Railings along the water.
#include "dressing/passes.h"

#include "city/world.h"
#include "core/mats.h"

#include "platform/print.h"
#include "platform/visual.h"

void rails::apply(World& world) {
    const auto mesh = Mesh::box({1, 1, 1});
    Surface stone = mesh->surfaces().front();
    stone.material = Mats::pbr("white_stucco", {0.86f, 0.85f, 0.82f}, 0.5f);
    const auto rail = std::make_shared<Mesh>(std::vector<Surface>{stone});
    int built = 0;
    for (const std::vector<Vec2>& line : world.L.rails)
        for (size_t k = 1; k < line.size(); ++k) {
            const Vec3 a{line[k - 1].x, 0, line[k - 1].y}, b{line[k].x, 0, line[k].y};
            const float far = length(b - a);
            // Also keeps doubled points from a division by zero below.
            if (far < 0.2f) continue;
            // The extra 5 cm let neighbouring pieces overlap, so no gap shows between them.
            const Vec3 way = (b - a) / far, size{0.32f, 0.9f, far + 0.05f};
            // The box's z runs along the water. Its middle is half its height up, so its foot is
            // at y = 0, whatever the terrain.
            const Transform place{{cross(UP, way), UP, way}, (a + b) * 0.5f + UP * 0.45f};
            // Only the drawn unit cube is scaled; the solid has its size already and takes the
            // plain place.
            world.batch.add_mesh("rail", rail, {scaled(place.basis, size), place.origin}, 300);
            world._stand("Rail", Solid::box(size), place);
            ++built;
        }
    say("rail segments %d", built);
}

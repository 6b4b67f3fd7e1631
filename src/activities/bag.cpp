/*
 * Builds a bag from plain boxes under one new node, so the returned node moves the whole thing.
 */
#include "activities/bag.h"

#include "core/game.h"
#include "core/mats.h"

#include "platform/visual.h"

Node* add_bag(Game& game, Vec3 at, Color color, float glows) {
    Node* const thing = game.add("Bag");
    thing->position = at;
    const auto part = [&](Vec3 size, Vec3 place, std::shared_ptr<Material> material) {
        Visual* const one = thing->add<Visual>();
        one->mesh = Mesh::box(size), one->material = std::move(material);
        one->position = place;
    };
    part({0.46f, 0.5f, 0.34f}, {0, 0.25f, 0}, Mats::color(color, 0.7f, 0, color, glows));
    // The band is 1 cm wider and deeper than the body, or their faces would coincide and flicker.
    part({0.47f, 0.1f, 0.35f}, {0, 0.3f, 0}, Mats::color({1, 0.95f, 0.85f}));
    for (const float side : {-0.12f, 0.12f}) part({0.03f, 0.14f, 0.03f}, {side, 0.57f, 0}, Mats::color({0.15f, 0.1f, 0.08f}));
    part({0.27f, 0.03f, 0.03f}, {0, 0.64f, 0}, Mats::color({0.15f, 0.1f, 0.08f}));
    return thing;
}

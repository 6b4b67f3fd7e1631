/*
 * Marks one person with two flat pictures that are computed pixel by pixel, so no image has to be
 * loaded. Both panes are built as children of the hidden marker in entered(). That has to run
 * before the first person is shown, since the pulse is written straight to the arrow.
 */
#include "player/aim_marker.h"

#include "platform/image.h"
#include "platform/scene.h"

namespace {

constexpr float OVER_HEAD = 2.23f, OVER_GROUND = 0.05f;    // m above the feet

Image arrow_picture() {                          // a triangle that points down, its slanted sides brighter
    Image picture(64, 32);
    for (int y = 0; y < 32; ++y) {
        // Half the row's width shrinks from 28 to 0: row 0 fills x 4 to 59, row 31 stays empty.
        const int half = int(28 * (1 - float(y) / 31));
        for (int x = 32 - half; x < 32 + half; ++x) picture.set(x, y, {1, 1, 1, std::abs(x - 32) > half - 3 ? 1 : 0.85f});
    }
    return picture;
}

Image ring_picture() {                           // with four notches, as on a sight
    Image picture(64, 64);
    const auto notch = [](int along, int across) { return std::abs(across - 32) < 2 && ((along > 4 && along < 14) || (along > 50 && along < 60)); };
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            const float r = std::hypot(float(x) - 31.5f, float(y) - 31.5f);
            if (notch(x, y) || notch(y, x) || (r > 23.5f && r < 27.5f)) picture.set(x, y, {1, 1, 1, 1});
            else if (r > 22 && r < 29) picture.set(x, y, {1, 1, 1, 0.45f});
        }
    return picture;
}

Visual* pane(Node& parent, Vec2 size, const Image& picture, Color color) {
    // Each pane gets a material of its own, so that the arrow can face the camera while the ring
    // stays flat.
    const auto look = std::make_shared<Material>();
    look->picture = texture(picture);
    look->color = look->glow = color;
    look->glow_energy = 0.45f;
    look->unlit = look->both_sides = true;
    look->tests_depth = look->fogged = false;    // seen through everything
    look->way = Material::BLEND;
    look->priority = 16;
    Visual* const visual = parent.add<Visual>();
    visual->mesh = Mesh::quad(size);
    visual->material = look;
    visual->shadow = Visual::NONE;
    return visual;
}

}  // namespace

void AimMarker::entered() {
    visible = false;
    _arrow = pane(*this, {0.6f, 0.34f}, arrow_picture(), {1, 0.9f, 0.2f, 0.82f});
    _arrow->material->faces_camera = true;
    _arrow->position = UP * OVER_HEAD;
    _ring = pane(*this, {0.92f, 0.92f}, ring_picture(), {1, 0.88f, 0.18f, 0.7f});
    _ring->position = UP * OVER_GROUND;
    _ring->rotation = {-PI / 2, 0, 0};
}

void AimMarker::show_over(const Node* person) {
    visible = person;
    if (!person) return;
    position = person->world_place().origin;
    // The milliseconds wrap at 1000000, small enough for a float to hold exactly. One pulse takes
    // about 700 ms (2 * PI / 0.009) and scales the arrow between 0.92 and 1.08.
    const float pulse = 1 + 0.08f * std::sin(0.009f * float(scene::clock_us() / 1000 % 1000000));
    _arrow->scale = {pulse, pulse, pulse};
}

/*
 * Lays a pane before the camera and feeds its shader with how the view has moved. _build_blur()
 * makes it, and has to run before _mb_tick(), which fits it to the picture and hands over the
 * strength and the last frame's matrix; _seen_from carries that matrix across.
 */
#include "core/settings.h"
#include "player/player.h"

#include "platform/assets.h"
#include "platform/camera.h"
#include "platform/camera_arm.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

// A pane before the camera that draws out what rushes past.

namespace {

constexpr float AHEAD = 0.5f;                    // m before the camera
constexpr float ON_FOOT = 0.3f, AT_THE_WHEEL = 0.6f;       // part of a frame's way
constexpr float SLOWEST = 0.05f;                 // s: longer frames would smear

using Matrix = std::array<float, 16>;            // column after column

// b is applied first, then a.
Matrix times(const Matrix& a, const Matrix& b) {
    Matrix product{};
    for (size_t column = 0; column < 4; ++column)
        for (size_t row = 0; row < 4; ++row)
            for (size_t k = 0; k < 4; ++k) product[column * 4 + row] += a[k * 4 + row] * b[column * 4 + k];
    return product;
}

Matrix picture_of(const Camera& camera) {        // from the world
    const auto [turn, at] = inverse(camera.lens());
    return times(camera.projection(), {turn.x.x, turn.x.y, turn.x.z, 0, turn.y.x, turn.y.y, turn.y.z, 0, turn.z.x, turn.z.y, turn.z.z, 0, at.x, at.y, at.z, 1});
}

}  // namespace

void Player::_build_blur() {
    _mb = cam->add<Visual>("MotionBlur");
    _mb->position = {0, 0, -AHEAD};
    _mb->mesh = Mesh::quad({1, 1});
    _mb->shadow = Visual::NONE;
    _mb->grow = 16384;
    _mb->visible = false;
    const auto look = std::make_shared<Material>();
    look->shader = load_shader("motion_blur");
    look->unlit = true;
    look->way = Material::BLEND;
    look->tests_depth = look->fogged = false;
    look->priority = 100;                        // over all that can be seen through
    _mb->material = look;
}

void Player::_mb_tick(float dt) {
    const bool on = Camera::current() == cam && Settings::on("motion_blur") && _mb->material->shader;
    // True if the pane was on in the last tick, too. After a break _seen_from is stale, and the
    // present matrix takes its place, so nothing seems to have moved.
    const bool goes_on = std::exchange(_mb->visible, on) && on;
    if (!on) return;
    // Back to real time: at a time scale of 0.25, a dt of 1/240 s is a frame of 1/60 s.
    const float frame = dt / std::max(scene::time_scale, 0.05f);
    // 1 up to a frame of 1/60 s, 0.5 at 1/30 s, and 0 from SLOWEST on.
    const float pace = frame < SLOWEST ? std::min(1 / 60.0f / std::max(frame, 0.0001f), 1.0f) : 0;
    // 2 would fit exactly; 2.2 leaves a tenth over.
    const float high = 2.2f * AHEAD * std::tan(cam->fov * PI / 360);           // a little more than the picture
    const Vec2 screen = view::size();
    _mb->scale = {high * std::max(screen.x / std::max(screen.y, 1.0f), 1.0f), high, 1};
    const Matrix now = picture_of(*cam);
    auto& values = _mb->material->values;
    values["strength"] = (car.get() ? AT_THE_WHEEL : ON_FOOT) * pace;
    values["prev_vp"] = goes_on ? _seen_from : now;
    values["follows"] = arm->length;
    _seen_from = now;
}

/*
 * Keeps track of the camera that is looked through and turns points of the scene into places in
 * its picture. A point goes through the inverse of lens(), then through projection(), and sees()
 * and on_screen() read the result.
 */
#include "platform/camera.h"

#include "platform/gl.h"
#include "platform/view.h"

namespace {
Handle<Camera> looked_through;
}

Camera* Camera::current() {
    Camera* camera = looked_through.get();
    return camera && camera->in_scene() ? camera : nullptr;
}

void Camera::look_through() { looked_through = this; }

void Camera::_enlist() {
    Node::_enlist();
    // A camera that enters later doesn't take over from one still in the scene.
    if (!current()) look_through();
}

Transform Camera::lens() const {
    const Transform at = world_place();
    // +z points backwards; unit() keeps a scaled node from stretching the distance.
    return {at.basis, at.origin + unit(at.basis.z) * drawn_from};
}

std::array<float, 16> Camera::projection() const {
    const Vec2 size = view::size();
    const float aspect = size.y > 0 ? size.x / size.y : 1, deep = near - far;
    if (flat_height > 0) {
        const float half = flat_height / 2;
        return {1 / (half * aspect), 0, 0, 0, 0, 1 / half, 0, 0, 0, 0, 2 / deep, 0, 0, 0, (far + near) / deep, 1};
    }
    // Half the angle in radians: 60 degrees give 1 / tan(30°) = 1.73.
    const float zoom = 1 / std::tan(fov * PI / 360);
    return {zoom / aspect, 0, 0, 0, 0, zoom, 0, 0, 0, 0, (far + near) / deep, -1, 0, 0, 2 * far * near / deep, 0};
}

namespace {
// Where a point lies in the picture: -1 to 1 each way; w is its depth, negative behind the camera.
Vec4 projected(const Camera& camera, Vec3 point) {
    const Vec3 p = inverse(camera.lens()) * point;
    const std::array<float, 16> m = camera.projection();
    // With perspective this is the depth -p.z; without, it is 1, so the depth is returned
    // separately.
    const float w = m[11] * p.z + m[15];
    const float k = 1 / (std::abs(w) > 1e-6f ? w : 1e-6f);
    return {m[0] * p.x * k, m[5] * p.y * k, (m[10] * p.z + m[14]) * k, m[15] > 0 ? -p.z : w};
}
}

bool Camera::sees(Vec3 point) const {
    const Vec4 at = projected(*this, point);
    return at.w >= near && at.w <= far && std::abs(at.x) <= 1 && std::abs(at.y) <= 1;
}

// Measured from the camera itself, not from where its picture is taken.
bool Camera::behind(Vec3 point) const { return dot(point - world_place().origin, world_place().basis.z) > 0; }

Vec2 Camera::on_screen(Vec3 point) const {
    const Vec4 at = projected(*this, point);
    // y is turned over: (-1, 1) becomes the corner (0, 0).
    return Vec2{at.x + 1, 1 - at.y} * 0.5f * view::size();
}

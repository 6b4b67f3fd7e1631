/*
 * Builds a floor, a sun, a holder for lamps and a camera under the given parent, and then aims all
 * of it at whatever box it is handed. Each call of frame places the eye and hangs new lamps to the
 * size of the box, while night decides whether those lamps show. A cut holds until the next frame,
 * which sets the near distance again. Quality and air belong to the whole view, so a yard changes
 * them for everything drawn.
 */
#include "diagnostics/yard.h"

#include "core/daylight.h"

#include "platform/camera.h"
#include "platform/light.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

std::shared_ptr<Material> tiles() {
    constexpr int SIDE = 256;
    Image picture(SIDE, SIDE, {0.55f, 0.545f, 0.56f});
    // Two squares on the diagonal darken two of the four quarters, which repeats as a
    // chequerboard.
    for (const int from : {0, SIDE / 2}) picture.fill({{float(from), float(from)}, {SIDE / 2, SIDE / 2}}, {0.505f, 0.50f, 0.52f});
    const auto material = std::make_shared<Material>();
    material->name = "yard";
    material->picture = texture(picture);
    material->from = Material::WORLD;
    material->uv_scale = {0.5f, 0.5f, 0.5f};     // two tiles of one metre in a picture
    material->rough = 0.75f;
    return material;
}

// As bright on large things as on small ones.
void lamp(Node* parent, Vec3 at, Color color, float energy, float reach) {
    Light* const light = parent->add<Light>();
    light->position = at;
    light->color = color;
    // Light fades with the square of the distance, and lamps hang at multiples of reach: twice as
    // far needs four times the energy.
    light->energy = energy * reach * reach;
    light->range = reach * 8;
}

}  // namespace

Yard::Yard(Node* parent) {
    _sun = Daylight::hang_sun(parent);
    Visual* const floor = parent->add<Visual>("Floor");
    floor->mesh = Mesh::box({300, 0.2f, 300});
    floor->position.y = -0.1f;
    floor->material = tiles();
    _floor = floor;
    _lamps = parent->add("Lamps");
    _eye = parent->add<Camera>("Eye");
    _eye->look_through();
    view::quality = Quality{.shadow_reach = 60, .shadow_size = 4096, .edges = Quality::MSAA4, .mirrors = false};
    view::air.fog = 0;
    night(false);
}

void Yard::ground(bool shown) { _floor->visible = shown; }

void Yard::night(bool on, bool lamps) {
    Daylight::set(_sun, on ? Daylight::NIGHT : Daylight::AFTERNOON);
    view::air.fog = 0;
    _lamps->visible = on && lamps;
}

void Yard::frame(const Box& what, float heading, float pitch, float fill) {
    constexpr float FOV = 28;
    const Vec3 target = middle(what), half = what.size * 0.5f;
    const Basis turn = basis(Vec3{-pitch, heading, 0});      // z: from the target to the eye
    const Vec2 picture = view::size();
    const float tall = std::tan(FOV * PI / 360) * fill, wide = tall * picture.x / std::max(picture.y, 1.0f);
    float away = 0.5f;
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 at = half * Vec3{corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f};
        const float near = dot(at, turn.z);
        // Each corner asks for a distance at which it stays within the picture, and the largest
        // wins. With fill 1 a corner 1 m up and 0.5 m towards the eye needs 0.5 + 1 / 0.249 = 4.51
        // m. A larger fill brings the eye closer.
        away = std::max({away, near + std::abs(dot(at, turn.x)) / wide, near + std::abs(dot(at, turn.y)) / tall});
    }
    _eye->fov = FOV;
    _eye->near = std::max(away * 0.02f, 0.02f);
    _eye->position = target + turn.z * away;
    // Low views would otherwise end up under the floor.
    _eye->position.y = std::max(_eye->position.y, 0.15f);
    _eye->look_at(target);

    // A street lamp over the right shoulder, pink and turquoise signs from the sides. A long row has several such groups.
    while (!_lamps->children().empty()) _lamps->children().front()->take_out();
    const float across = std::abs(dot(turn.x, half)), reach = std::max({half.y * 1.5f, std::min(half.x, half.z) * 1.5f, std::min(across, 3.0f), 1.0f});
    // Half a row of 13.5 m with a reach of 3 gives int(2.8) = 2 groups, 6.75 m to either side of
    // the middle.
    const int groups = std::max(1, int(across / reach / 1.6f));
    for (int k = 0; k < groups; ++k) {
        const Vec3 middle_of = target + turn.x * (across * (float(2 * k + 1) / float(groups) - 1));
        lamp(_lamps, middle_of + (turn.z * 1.3f + turn.x * 0.9f + UP * 1.5f) * reach, {1, 0.84f, 0.62f}, 0.85f, reach);
        lamp(_lamps, middle_of + (turn.x * -2.0f + UP * 0.5f) * reach, {1, 0.18f, 0.62f}, 0.8f, reach);
        lamp(_lamps, middle_of + (turn.x * 1.8f - turn.z * 1.4f + UP * 0.7f) * reach, {0.15f, 0.85f, 1}, 0.7f, reach);
    }
}

void Yard::cut(Vec3 at) {
    const Transform eye = _eye->world_place();
    // The eye's z points away from the scene, so this is the depth of the point along the view.
    // The lower limit keeps it positive for a point behind the eye.
    _eye->near = std::max(dot(eye.origin - at, eye.basis.z), 0.02f);
}

Box box_of(const Node& model) {
    Box whole;
    bool any = false;
    for (const Visual* visual : model.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        const Transform place = visual->world_place();
        // The first box is taken as it is; joined with the empty one, it would stretch to the
        // origin.
        const auto take = [&](const Box& box) { whole = std::exchange(any, true) ? joined(whole, box) : box; };
        if (visual->copies.empty()) take(place * visual->mesh->box());
        for (const Transform& copy : visual->copies) take(place * copy * visual->mesh->box());
    }
    return whole;
}

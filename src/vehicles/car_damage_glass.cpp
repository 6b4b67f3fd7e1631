/*
 * Changes the look of panes and lamps as hit_part moves them on. A pane's first crack cuts it out
 * of its mesh and spreads a picture over it, the second only changes the material of the pieces,
 * and _shatter hides them. A lamp has a single step, to a dark material. The materials are made
 * once and shared by all cars, so none may be altered for the sake of one. Particles and sound
 * come only while the car is in a scene.
 */
#include "vehicles/car_damage.h"

#include "core/game.h"
#include "core/sfx.h"
#include "effects/fx.h"
#include "vehicles/car.h"

#include "platform/assets.h"
#include "platform/light.h"

#include <algorithm>
#include <array>

// Panes crack, crack again and fall; lamps go dark.

namespace {

// 1: a star, 2: a web. Cracked glass is a little frosted.
std::shared_ptr<Material> cracked(int stage) {
    static const auto made = [] {
        std::array<std::shared_ptr<Material>, 2> both;
        for (const int stage : {1, 2}) {
            auto m = std::make_shared<Material>();
            m->name = "CrackedGlass";
            m->picture = load_texture(stage == 1 ? "assets/tex/glass_star.png" : "assets/tex/glass_web.png");
            m->way = Material::BLEND;
            m->rough = stage == 1 ? 0.28f : 0.42f, m->metal = 0.02f;
            m->both_sides = true;
            both[size_t(stage - 1)] = m;
        }
        return both;
    }();
    return made[size_t(stage - 1)];
}

std::shared_ptr<Material> dark_lamp(bool head) {
    static const auto made = [] {
        std::array<std::shared_ptr<Material>, 2> both;
        for (const size_t head : {0u, 1u}) {
            both[head] = std::make_shared<Material>();
            both[head]->color = head ? Color{0.07f, 0.07f, 0.075f} : Color{0.18f, 0.02f, 0.02f};
            both[head]->rough = 0.8f, both[head]->metal = 0.4f;
        }
        return both;
    }();
    return made[head];
}

// The picture covers the pane exactly once, its middle in the pane's.
void spread_over(Surface& s) {
    Vec3 n, heart;
    for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
        const Vec3 a = s.points[s.indices[i]];
        // Each cross product is as long as twice its triangle's area, so large triangles count for
        // more in the direction that the pane faces.
        n += cross(s.points[s.indices[i + 1]] - a, s.points[s.indices[i + 2]] - a);
    }
    n = length(n) < 1e-8f ? Vec3{0, 0, 1} : unit(n);
    // For a pane that faces almost straight up or down, the cross product with UP would shrink
    // towards nothing, so x takes its place.
    const Vec3 across = unit(cross(n, std::abs(n.y) > 0.92f ? Vec3{1, 0, 0} : UP)), down = unit(cross(n, across));
    for (const Vec3 p : s.points) heart += p / float(s.points.size());
    Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
    s.uv.clear();
    for (const Vec3 p : s.points) {
        const Vec2 at{dot(p - heart, across), dot(p - heart, down)};
        s.uv.push_back(at);
        low = {std::min(low.x, at.x), std::min(low.y, at.y)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y)};
    }
    // On a pane from -0.6 to 0.6 m, the point at 0 gets 0.5. The least width keeps a pane without
    // extent from dividing by 0.
    for (Vec2& uv : s.uv) uv = (uv - low) / Vec2{std::max(high.x - low.x, 0.001f), std::max(high.y - low.y, 0.001f)};
}

}  // namespace

void CarDamage::_crack(CarPart& part, int stage) {
    part.st = stage;
    touched = true;
    const std::shared_ptr<Material> look = cracked(stage);
    // The pane has been cut out before, so only its material changes and the picture stays spread
    // as it was. A piece may no longer exist, hence the test of each.
    if (!part.pieces.empty()) {
        for (const Handle<Node>& piece : part.pieces)
            if (auto* const pane = dynamic_cast<Visual*>(piece.get())) pane->materials.assign(pane->materials.size(), look);
        return;
    }
    for (Visual* pane : _cut_in_place(part, [&](const auto&) { return look; })) {
        std::vector<Surface> surfaces = pane->mesh->surfaces();
        for (Surface& s : surfaces) spread_over(s);
        pane->mesh = std::make_shared<Mesh>(std::move(surfaces));
    }
}

void CarDamage::_shatter(CarPart& part) {
    // A pane that was never cut is still part of a larger mesh and can't be hidden alone. _crack
    // sets st to 1, so the 3 has to come after it.
    if (part.pieces.empty()) _crack(part, 1);
    part.st = 3;
    for (const Handle<Node>& piece : part.pieces)
        if (Node* const pane = piece.get()) pane->visible = false;
    FX* const fx = car.game && car.in_scene() ? car.game->fx : nullptr;
    if (!fx) return;
    const Vec3 at = _middle(part);
    fx->_emit(*fx->glass_fall_tpl, at, -UP);
    fx->_emit(*fx->shard_tpl, at, UP);
    if (Sfx::I) Sfx::I->play("imp_glass", at, -2, 0.1f, 2);
}

void CarDamage::_smash_lamp(CarPart& part, Vec3 dir) {
    part.st = 3;
    const bool head = part.name.starts_with("head");
    _cut_in_place(part, [&](const auto&) { return dark_lamp(head); });
    touched = true;
    FX* const fx = car.game && car.in_scene() ? car.game->fx : nullptr;
    if (fx) fx->_emit(*fx->shard_tpl, _middle(part), -unit(dir));
}

void CarDamage::rehearse(Node& under, Vec3 at) {
    // Asking for the four looks makes their materials and loads their pictures now instead of at
    // the first hit, and the samples get them drawn.
    for (const auto& look : {cracked(1), cracked(2), dark_lamp(true), dark_lamp(false)}) {
        Visual* const sample = under.add<Visual>("Sample");
        sample->position = at;
        sample->mesh = Mesh::quad({1, 1});
        sample->material = look;
        sample->to = Car::draw_range;
        sample->after(5, [sample] { sample->retire(); });
    }
}

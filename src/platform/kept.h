#pragma once
#include "platform/body.h"
#include "platform/light.h"
#include "platform/skeleton.h"
#include "platform/visual.h"

#include <tuple>

// What makes up each kind of node, besides its marks and children. Copies and saved trees both go by these lists.
inline auto kept(Node& n) {
    return std::tie(n.name, n.position, n.rotation, n.scale, n.free_standing, n.visible, n.runs, n.steps, n.fixed_steps, n.hears, n.order);
}
inline auto kept(Visual& v) {
    return std::tie(v.mesh, v.material, v.materials, v.copies, v.tints, v.shown_copies, v.shadow, v.layers, v.opacity, v.from, v.to, v.fade,
                    v.grow, v.detail);
}
inline auto kept(Light& l) {
    return std::tie(l.kind, l.color, l.energy, l.range, l.angle, l.falloff, l.shine, l.to, l.fade, l.stands, l.shadow, l.layers);
}
inline auto kept(Body& b) {
    return std::tie(b.moves, b.layer, b.mask, b.velocity, b.spin, b.kg, b.friction, b.bounce, b.drag, b.spin_drag, b.gravity, b.fast, b.may_sleep);
}
inline auto kept(Shape& s) { return std::tie(s.solid); }
inline auto kept(Skeleton& s) { return std::tie(s.bones, s.clips); }
inline auto kept(BoneFollower& f) { return std::tie(f.bone); }

/*
 * Lists the fields of each type as a tuple of references, so that general code can go through them
 * without knowing the type. The overload is chosen by the static type: a Light passed as Node&
 * gives the fields of Node alone, and the whole light needs both lists. A field left out here is
 * missing from whatever goes by these lists.
 */
#pragma once
#include "platform/body.h"
#include "platform/emitter.h"
#include "platform/font.h"
#include "platform/light.h"
#include "platform/skeleton.h"
#include "platform/visual.h"

#include <tuple>

// What makes up each kind of node, besides its marks and children. Copies and saved trees both go by these lists.
inline auto kept(Node& n) {
    // std::tie refers to the fields and copies nothing: assigning through the tuple changes the
    // node, which must outlive it. The parameter isn't const, so a const node can't be passed.
    return std::tie(n.name, n.position, n.rotation, n.scale, n.free_standing, n.visible, n.runs, n.steps, n.fixed_steps, n.hears, n.order);
}
inline auto kept(Visual& v) {
    return std::tie(v.mesh, v.material, v.materials, v.copies, v.tints, v.shown_copies, v.shadow, v.layers, v.opacity, v.from, v.to, v.fade,
                    v.grow, v.detail);
}
// _listed stays out: it is private to the light and starts at -1 in a new one.
inline auto kept(Light& l) {
    return std::tie(l.kind, l.color, l.energy, l.range, l.angle, l.falloff, l.shine, l.to, l.fade, l.stands, l.shadow, l.layers);
}
inline auto kept(Body& b) {
    return std::tie(b.moves, b.layer, b.mask, b.velocity, b.spin, b.kg, b.friction, b.bounce, b.drag, b.spin_drag, b.gravity, b.fast, b.may_sleep);
}
// A tuple even for a single field, so callers can treat all types alike.
inline auto kept(Shape& s) { return std::tie(s.solid); }
inline auto kept(Skeleton& s) { return std::tie(s.bones, s.clips); }
inline auto kept(BoneFollower& f) { return std::tie(f.bone); }
inline auto kept(Emitter& e) {
    return std::tie(e.emitting, e.once, e.in_world, e.along, e.amount, e.life, e.burst, e.spread, e.drag, e.direction, e.gravity, e.area, e.speed, e.size,
                    e.spin, e.sizes, e.colors);
}
inline auto kept(FloatingText& t) {
    return std::tie(t.text, t.font, t.size, t.outline, t.metres_per_pixel, t.width, t.color, t.outline_color, t.turns_to_camera, t.over_everything);
}

inline auto kept(Surface& s) {
    return std::tie(s.name, s.material, s.points, s.normals, s.tangents, s.custom, s.weights, s.colors, s.uv, s.uv2, s.bones, s.indices, s.coarser);
}
inline auto kept(Material& m) {
    return std::tie(m.name, m.path, m.color, m.glow, m.glow_energy, m.rough, m.metal, m.shine, m.bumps, m.coat, m.coat_rough, m.rim, m.rim_tint,
                    m.skin, m.picture, m.normals, m.rough_map, m.metal_map, m.glow_map, m.detail, m.vertex_colors, m.wraps_light, m.unlit,
                    m.both_sides, m.faces_camera, m.fogged, m.from, m.detail_from, m.uv_scale, m.uv_shift, m.detail_scale, m.way, m.writes_depth,
                    m.cut_at, m.soft_cut, m.clings, m.tests_depth, m.sharp, m.priority, m.next, m.shader, m.values);
}

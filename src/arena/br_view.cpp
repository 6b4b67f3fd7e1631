// What one sees of a match: the wall of the storm, the pills and the feed, the rings on the map.
#include "arena/mode_br.h"

#include "city/world.h"
#include "core/game.h"
#include "core/settings.h"
#include "frontend/hud_map.h"
#include "frontend/hud_pieces.h"
#include "player/player.h"
#include "player/touch_controls.h"

#include "platform/assets.h"
#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

void ModeBR::_make_wall() {
    _wall = game->add<Visual>("ZoneWall");
    // A tube of unit size, so _update_wall can follow the zone by scale and position alone and the
    // mesh is never rebuilt.
    _wall->mesh = Mesh::tube(1, 1, 1, Settings::web() ? 96 : 160, false);
    _wall->material = std::make_shared<Material>();
    _wall->material->shader = load_shader("zone_wall");
    // Both sides are drawn, as the player may stand inside the ring or out in the storm.
    _wall->material->unlit = _wall->material->both_sides = true;
    _wall->material->fogged = false;
    _wall->material->way = Material::BLEND;
    _wall->material->writes_depth = Material::NEVER;
    _wall->material->values["tone"] = Color{0.25f, 0.95f, 1};
    _wall->shadow = Visual::NONE;
    _wall->grow = 500;
    _update_wall();
}

void ModeBR::_update_wall() {
    // The floor keeps the scale from reaching zero when the zone has closed completely.
    const float r = std::max(zone_r, 0.3f);
    _wall->scale = {r, 160, r};
    _wall->position = {zone_c.x, 78, zone_c.y};
    const float inside = r - length(_player_at() - zone_c);
    const bool out = inside < 0;
    // Full strength up to 40 m from the wall, fading to 0.28 from 95 m on; halfway, at 67.5 m, it
    // is 0.64.
    const float close = out ? 1 : 0.28f + 0.72f * (1 - smoothstep(40, 95, inside));
    auto& values = _wall->material->values;
    values["radius"] = r;
    values["strong"] = Vec4{out ? 1.7f : close, 1.15f * smoothstep(0.05f, 0.35f, close), out ? 0.9f : 0.72f, out ? 1.6f : 1.05f};
}

void ModeBR::draw_hud(const HudPen& pen) const {
    const float s = pen.s;
    const bool final = phase >= 6;
    // The order decides: the plane hides the clock, and the last phase hides it even while the
    // ring shrinks. Closing seconds are rounded up, so 4.2 shows as 5, while the waiting time is
    // cut, so 83.7 shows as 1:23.
    const std::string zone = drop == PLANE ? "DROP" : final ? "FINAL" : shrinking ? format("CLOSING %d", int(std::ceil(std::max(phase_t, 0.0f))))
                                                                                   : format("%d:%02d", int(phase_t) / 60, int(phase_t) % 60);
    // The player isn't among the agents and is added as one while he lives.
    hud::pills(pen, {{"ALIVE", std::to_string(alive_agents() + !player_dead), {1, 0.35f, 0.7f}}, {"KILLS", std::to_string(kills), {1, 0.8f, 0.3f}}, {"ZONE", zone, {0.35f, 0.7f, 1}}});
    hud::feed(pen, _feed);
    const auto centred = [&](float lower, const std::string& text, float size, Color color) { pen.text({0, 0.7f * pen.screen.y + lower * s}, text, size, color, Align::CENTER, pen.screen.x); };
    const bool touch = TouchControls::on();
    if (drop == PLANE) {
        pen.band(0.7f * pen.screen.y - 36 * s, 88 * s, 330 * s, {0.03f, 0, 0.06f, 0.62f});     // the city below is busy
        // The opacity swings between 0.2 and 1, about once in 1.3 seconds.
        centred(0, touch ? "TAP JUMP TO DROP" : "PRESS SPACE TO JUMP", 34, {1, 0.85f, 0.3f, 0.6f + 0.4f * std::sin(5 * t)});
        centred(38, "Auto-drop at the end of the flight path", 16, {1, 1, 1, 0.75f});
    } else if (drop != GROUND) {
        const Vec3 at = game->player->position;
        // Measured to the bare ground and not to roofs, so over a house he lands before this gets
        // to 0.
        centred(0, format("ALTITUDE  %d m", std::max(int(at.y - world->ground_base(at.x, at.z)), 0)), 28, {0.6f, 0.95f, 1});
        if (drop == FALL) centred(34, touch ? "JUMP – open parachute" : "SPACE – open parachute", 18, {1, 1, 1, 0.85f});
    } else if (!player_dead && _outside()) {
        hud::outside(pen, int(dps), int(length(_player_at() - zone_c) - zone_r), t);
    }
    if (hurt_t > 0) _hurt_edges(pen);
}

// Zero with an empty feed, otherwise a fixed 64 and 32 for each entry: three entries make 160.
float ModeBR::corner() const { return _feed.empty() ? 0 : 64 + 32 * float(_feed.size()); }

// Red all round, and brightest on the side that the shot came from.
void ModeBR::_hurt_edges(const HudPen& pen) const {
    const float edge = 0.12f * pen.screen.y, w = pen.screen.x, h = pen.screen.y, yaw = game->player->cam_yaw;
    const Vec2 from = unit(hurt_from - _player_at());
    // The direction to the shot in the camera's own axes: at yaw 0 the view goes towards negative
    // y and right is positive x.
    const float ahead = -from.x * std::sin(yaw) - from.y * std::cos(yaw), right = from.x * std::cos(yaw) - from.y * std::sin(yaw);
    const struct { Rect band; float faces; } EDGES[] = {{{{0, 0}, {w, edge}}, ahead}, {{{0, h - edge}, {w, edge}}, -ahead}, {{{0, 0}, {edge, h}}, -right}, {{{w - edge, 0}, {edge, h}}, right}};
    // A shot from straight right gives the right band 0.14 + 0.5 = 0.64 and the others 0.14, all
    // scaled down as hurt_t runs out.
    for (const auto& [band, faces] : EDGES) pen.canvas.rect(band, {0.9f, 0, 0.05f, hurt_t / HURT * (0.14f + 0.5f * std::max(faces, 0.0f))});
}

void ModeBR::minimap(const HudMap& map) const {
    const float s = map.pen.s;
    map.ring(next_c, next_r, {1, 1, 1, 0.9f}, 1.6f);
    // Drawn after the next ring, so that the present edge stays on top where the two meet.
    map.ring(zone_c, zone_r, {0.3f, 0.6f, 1}, 3.2f);
    if (const Node* const plane = _plane.get()) {
        map.way({_plane_a, _plane_b}, {1, 0.85f, 0.3f, 0.8f}, 2, 8);
        if (const Vec2 at = map.on_map(xz(plane->position)); map.shows(at, 3)) map.pen.canvas.disc(at, 5 * s, {1, 0.85f, 0.3f});
    }
    const Vec2 way = map.on_map(zone_c) - map.middle;
    // No arrow for someone at least 5 m inside the ring. The second test keeps unit() from getting
    // a way too short to have a direction.
    if (length(_player_at() - zone_c) <= zone_r - 5 || length(way) <= 1) return;
    // The tip sits 6 units inside the map's rim; the arrow is 14 long and 16 wide, in units of s.
    const Vec2 d = unit(way), tip = map.middle + d * (map.radius - 6 * s), base = tip - d * (14 * s), aside = Vec2{-d.y, d.x} * (8 * s);
    map.pen.canvas.polygon({tip, base + aside, base - aside}, {0.35f, 0.7f, 1});
}

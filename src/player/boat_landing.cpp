/*
 * Searches around a boat for a place to step off, in three tries that _leave_boat makes in turn: a
 * yacht's pad or a surface within reach, then plain ground by its height, then the water
 * alongside. The first two answer NOWHERE when nothing fits; the last one always gives a place.
 * Both land searches go outward in rings and take the first spot that fits, so a nearer ring wins.
 */
#include "city/world.h"
#include "core/constants.h"
#include "core/marks.h"
#include "player/player.h"

#include "platform/scene.h"

#include <algorithm>
#include <limits>

// Where one steps off a boat: a yacht's deck, a quay, a beach, or the water beside it.

namespace {

// Goes with the PI / 12 in around(): 24 steps of 15 degrees close the circle, so change both
// together.
constexpr int DIRECTIONS = 24;

Vec3 around(int k) { return {std::cos(float(k) * PI / 12), 0, std::sin(float(k) * PI / 12)}; }

// The boarding pad of a moored yacht, close by.
Vec3 yacht_pad(Vec3 boat) {
    Vec3 best = NOWHERE;
    // Limit and best so far in one: a pad 3.4 m away or more does not count.
    float least = 3.4f;
    for (const Node* ladder : scene::all_marked(marks::YACHT_BOARDING)) {
        const Vec3 pad = ladder->marked(marks::PAD, NOWHERE);
        if (!somewhere(pad)) continue;
        if (const float far = length(level(pad - boat)); far < least) least = far, best = pad;
    }
    return best;
}

}  // namespace

bool Player::_blocked(Vec3 at, float radius) const { return !physics::overlaps(Solid::sphere(radius), {{}, at}, C::L_WORLD, 1, {this}).empty(); }

Hit Player::_ray(Vec3 from, Vec3 to) const { return physics::ray(from, to, C::L_WORLD | C::L_CAR, {this}); }

Vec3 Player::_boat_landing(const Node* boat) const {
    const Vec3 c = boat->world_place().origin;
    if (const Vec3 pad = yacht_pad(c); somewhere(pad)) return pad;

    // The height of that surface, or -1000 for none; the height check below then drops the spot,
    // unless walkable ground or sand lifts it.
    const auto standing = [&](Vec3 from, float down_to) {      // a level surface that is no vehicle
        const Hit hit = _ray(from, {from.x, down_to, from.z});
        return hit && hit.normal.y > 0.75f && !(hit.body->layer & C::L_CAR) ? hit.point.y : -1000.0f;
    };
    // Tries four points 0.4 m out, as k goes by 6. One over water deeper than 0.3 m, with no
    // surface near the spot's height, is enough to rule it out.
    const auto open_edge = [&](Vec3 q) {
        for (int k = 0; k < DIRECTIONS; k += 6) {
            const Vec3 side = q + around(k) * 0.4f;
            if (_water_depth(side.x, side.z) > 0.3f && !_ray(side + UP, side - UP * 0.5f)) return true;
        }
        return false;
    };
    for (const float far : {2.2f, 3.0f, 4.0f, 5.5f, 7.0f, 9.0f, 11.5f, 14.5f, 18.0f})
        for (int k = 0; k < DIRECTIONS; ++k) {
            Vec3 q = c + around(k) * far;
            q.y = standing({q.x, C::SEA_Y + 3, q.z}, C::SEA_Y - 0.2f);
            if (q.y > C::SEA_Y + 1.9f)                         // a roof: look below it
                if (const float under = standing({q.x, q.y - 0.06f, q.z}, C::SEA_Y - 0.2f); under > -1000) q.y = under;
            const float ground = world->ground_base(q.x, q.z);
            if (!world->in_block(q.x, q.z) && (world->is_walkable(q.x, q.z) || world->is_sand(q.x, q.z)) && ground > C::SEA_Y - 0.45f) q.y = std::max(q.y, ground);
            if (q.y < C::SEA_Y - 0.45f || q.y > C::SEA_Y + 3.5f || open_edge(q) || _blocked(q + UP, 0.3f)) continue;
            // The ray starts over the boat's own middle, so a hit on the boat itself does not
            // count as an obstacle.
            const Hit between = _ray(c + UP * 1.2f, q + UP * 0.4f);
            if (between && between.body != boat) continue;

            // A step or two further in, where that is as good.
            const Vec3 edge = q;
            // Both distances are measured from the edge, not from each other. The first that fails
            // ends the loop, and q keeps the last good place.
            for (const float in : {0.3f, 0.5f}) {
                Vec3 next = edge + around(k) * in;
                const Hit floor = _ray(next + UP * 1.2f, next - UP * 0.6f);
                if (!floor || std::abs(floor.point.y - edge.y) > 0.12f || floor.normal.y < 0.75f || _blocked(next + UP, 0.3f)) break;
                next.y = floor.point.y;
                q = next;
            }
            return q;
        }
    return NOWHERE;
}

Vec3 Player::_boat_nearest_land(Vec3 boat) const {
    for (const float far : {2.0f, 3.5f, 5.0f, 7.0f, 10.0f, 14.0f, 18.0f, 24.0f})
        for (int k = 0; k < DIRECTIONS; ++k) {
            const Vec3 q = boat + around(k) * far;
            const float ground = world->ground_base(q.x, q.z);
            if (world->in_block(q.x, q.z) || !World::in_bounds(q.x, q.z) || ground < C::SEA_Y - 0.5f || ground > C::SEA_Y + 4) continue;
            if (!world->is_sand(q.x, q.z) && !world->is_walkable(q.x, q.z) && _water_depth(q.x, q.z) > 0.35f) continue;
            return {q.x, std::max(ground, C::SEA_Y - 0.2f), q.z};
        }
    return NOWHERE;
}

Vec3 Player::_boat_water_exit(Vec3 boat, float boat_heading) const {
    const Vec3 right = C::right(boat_heading);
    for (const Vec3 way : {right, -right, Vec3{0, 0, 1}})
        for (const float far : {2.4f, 3.2f, 4.2f}) {
            const Vec3 q = boat + way * far;
            if (!World::in_bounds(q.x, q.z) || world->in_block(q.x, q.z)) continue;
            const float ground = world->ground_base(q.x, q.z);
            // Ground 0.4 m below the sea gives a place 0.25 m below it; ground 1 m below gives
            // 0.15 m.
            return {q.x, ground > C::SEA_Y - 0.5f ? std::max(ground, C::SEA_Y - 0.25f) : C::SEA_Y - 0.15f, q.z};
        }
    // With no way left he gets this fixed place, so the caller need not test for NOWHERE.
    return {boat.x + 2.5f, C::SEA_Y - 0.15f, boat.z};
}

/*
 * Finds a thing of a given kind by going through the game's lists and taking the first match, and
 * finds a place to look at such a thing by trying directions around it. The second doesn't test
 * for NOWHERE, so that is up to whoever passes a result on.
 */
#include "diagnostics/finds.h"

#include "activities/side_content.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "rules/pickups.h"

#include "platform/body.h"

#include <algorithm>

Vec3 find_first(const Game& game, std::string_view kind) {
    const World& world = *game.world;
    const auto on_ground = [&](float x, float z) { return Vec3{x, world.ground_base(x, z) + 1, z}; };
    for (const Pickups::Item& item : game.pickups.items)
        if (item.type == kind) return item.pos;
    for (const Pickups::Cash& one : game.pickups.cash)
        if (kind == "stash" && !one.small) return one.pos;
    for (const SpecialPlace& place : world.specials)
        if (kind == "garage" && place.type == "garage") return on_ground(place.pad.x, place.pad.z);
    if (kind == "elevator") return world.elevator_down;
    if (kind == "ramp" && !world.ramps.empty()) return on_ground(world.ramps[0].p.x, world.ramps[0].p.y);
    if (kind == "mayhem" && !world.zombie_pts.empty()) return on_ground(world.zombie_pts[0].x, world.zombie_pts[0].z);
    if (kind == "race" && !SideContent::I->races.empty()) return SideContent::I->races[0].pos + UP;
    if (kind == "house" && !SideContent::I->props.empty()) return SideContent::I->props[0].pos + UP;
    return NOWHERE;
}

Vec3 in_view_of(const Game& game, Vec3 thing, float far) {
    constexpr int WAYS = 24;
    constexpr float EYES[] = {0, 4.5f}, HIGH = 1.9f;         // m behind him, and above the ground: his own, and the camera
    Vec3 best = thing;
    float most = -1;
    for (int i = 0; i < WAYS; ++i) {
        const Vec3 way = C::fwd(2 * PI * float(i) / WAYS), at = thing + way * far;
        // Walkable ground counts 1, and each eye adds the share of its line that is free, so 3 is
        // the most. Walkable, with his own view free and the camera's blocked at 40 %, makes 2.4.
        float seen = game.world->is_walkable(at.x, at.z) ? 1 : 0;
        for (const float behind : EYES) {
            const Vec3 eye = thing + way * (far + behind);
            const Hit hit = physics::ray({eye.x, game.world->ground_base(eye.x, eye.z) + HIGH, eye.z}, thing, C::L_WORLD | C::L_PROP | C::L_CAR);
            seen += hit ? hit.share : 1;
        }
        // On a tie the earlier direction stays. As `most` starts below zero, the first one is
        // always taken, even if nothing can be seen from it.
        if (seen > most) most = seen, best = {at.x, game.world->ground_base(at.x, at.z), at.z};
    }
    return best;
}

/*
 * Puts motionless people into the world for test pictures and gets the player ready to act on
 * them. A ped from dummy joins game.peds like the others, and set_before can bring the same one
 * back in front of the player after each blow.
 */
#include "diagnostics/dummies.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "core/weapons.h"
#include "effects/breakables.h"
#include "pedestrians/ped.h"
#include "player/player.h"

Ped* dummy(Capture& c, const std::string& kind, Vec2 at, float heading, float hit_points, float height) {
    const Vec3 free = c.world->free_ground({at.x, 0, at.y}, 6, true);
    const Vec2 p = xz(free);
    Ped* const one = c.game.add<Ped>("Dummy")->setup_as(kind, c.world, {p, p}, 0, {.height = height > 0 ? height : kind == "tb_brute" ? 1.95f : 1.8f});
    // With no speed and a path that begins and ends at p, he has nowhere to walk to.
    one->base_spd = one->spd = 0;
    one->pause_t = one->pause_in = one->chat_cd = one->react_cd = 999;
    one->hp = hit_points;
    one->_stand_at(p);
    one->_face(one->look_yaw = heading);
    one->_show_here();
    c.game.peds.push_back(one);
    return one;
}

void set_before(Capture& c, Ped& one, float far) {
    const Player& player = *c.game.player;
    const Vec3 at = player.position + C::fwd(player.heading) * far;
    // 400 whatever dummy gave him, so damage from an earlier blow doesn't add up.
    one.hp = 400, one.stun_t = one.down_t = one.air_y = one.air_v = 0, one.kv = {};
    one.path = {xz(at), xz(at)};
    one._stand_at(one.path[0]);
    one._face(one.look_yaw = player.heading + PI);
    one._show_here();
    one.hum->action_stop();
}

void arm(Capture& c) {
    Player& player = *c.game.player;
    for (auto& [weapon, has] : player.owned) has = true;
    // A weapon for which gun_of finds nothing keeps the ammo it had.
    for (auto& [weapon, rounds] : player.ammo)
        if (const Gun* const gun = gun_of(weapon)) rounds = {gun->mag, weapon == "uzi" || weapon == "sniper" || weapon == "rpg" ? 20 : 90};
}

int nearest_prop(const Capture& c, std::string_view kind) {
    int best = -1;
    float least = 1e9f;
    const auto& items = Breakables::I->items;
    // Broken ones don't count, and of two equally near the lower index wins.
    for (int i = 0; i < int(items.size()); ++i)
        if (const float far = length(items[size_t(i)].pos - c.world->start_pos); items[size_t(i)].kind == kind && !items[size_t(i)].broken && far < least) least = far, best = i;
    return best;
}

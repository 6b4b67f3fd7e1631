/*
 * Draws a soft dark disc under the player and the people near the camera, all as copies of one
 * flat quad. setup makes the quad, its picture and the room for copies, and has to come before
 * step. Each step lays the discs anew from the front and then sets how many are shown, so places
 * left over from earlier frames stay hidden behind that count.
 */
#include "characters/char_blobs.h"

#include "characters/humanoid.h"
#include "core/game.h"
#include "pedestrians/ped.h"
#include "player/player.h"

#include "platform/camera.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float WIDE = 0.85f, ABOVE = 0.035f, SEEN = 60;     // m
constexpr float STRIDE = 0.8f;                   // m: feet further away than that have been flung there

std::shared_ptr<Texture> soft_disc() {
    constexpr int SIZE = 64;
    Image disc(SIZE, SIZE);
    for (int y = 0; y < SIZE; ++y)
        for (int x = 0; x < SIZE; ++x) {
            // 31.5 is the middle of pixels 0 to 63. In the corners r exceeds 1 and the clamp makes
            // them fully clear, so the quad's outline doesn't show.
            const float r = std::hypot(float(x) - 31.5f, float(y) - 31.5f) / 31.5f;
            disc.set(x, y, {0, 0, 0, std::pow(std::clamp(1 - r, 0.0f, 1.0f), 1.6f)});
        }
    return texture(disc);
}

Vec3 feet_of(const Node& somebody, const Humanoid* body) {
    const Vec3 place = somebody.world_place().origin;
    const Skeleton* const bones = body && body->skel && !body->skel->waits() ? body->skel : nullptr;
    const int left = bones ? bones->bone("mixamorig_LeftFoot") : -1, right = bones ? bones->bone("mixamorig_RightFoot") : -1;
    if (left < 0 || right < 0) return place;
    const Vec3 middle = bones->world_place() * ((bones->global(left).origin + bones->global(right).origin) * 0.5f);
    // Only the level place follows the feet; the height stays that of the body's origin, so a
    // lifted foot doesn't lift the disc.
    return length(level(middle - place)) > STRIDE ? place : Vec3{middle.x, place.y, middle.z};
}

}  // namespace

void CharBlobs::setup(Game* game) {
    _game = game;
    name = "CharBlobs";
    mesh = Mesh::quad({WIDE, WIDE});
    material = std::make_shared<Material>();
    material->name = "CharBlob";
    material->picture = soft_disc();
    material->color = {0.1f, 0.08f, 0.06f, 0.28f};
    material->unlit = true;
    material->way = Material::BLEND;
    material->priority = -1;
    shadow = NONE;
    grow = 16384;
    copies.assign(MAXN, {});
    shown_copies = 0;
}

void CharBlobs::set_strength(float alpha) { material->color = {0, 0, 0, alpha}; }

void CharBlobs::_lay(int number, Vec3 feet) { copies[size_t(number)] = {basis(Vec3{-PI / 2, 0, 0}), feet + UP * ABOVE}; }

void CharBlobs::step(float) {
    const Camera* const eye = Camera::current();
    if (!visible || !_game || !eye) return;
    const Vec3 from = eye->world_place().origin;
    int count = 0;
    // The player comes first, so a crowd that fills all 48 places can't take his.
    if (const Player* const player = _game->player; player && !player->car) _lay(count++, feet_of(*player, player->hum));
    for (const Ped* ped : alive(_game->peds)) {
        if (count == MAXN) break;
        if (ped->dead || !ped->in_sight() || length(ped->position - from) > SEEN || (ped->hum && ped->hum->skel && ped->hum->skel->waits())) continue;
        _lay(count++, feet_of(*ped, ped->hum));
    }
    shown_copies = count;
}

/*
 * Thins out how often ordinary pedestrians are animated, by distance and view. At intervals
 * _refresh() sorts them: a body with a rate above 1 has its own steps switched off and gets an
 * entry in _managed, and one that no longer qualifies goes through _release() and steps by itself
 * again. In every frame step() then finishes placing the bodies, whatever their rate, and plays
 * the entries that are due with the time they have saved up.
 */
#include "pedestrians/ped_anim_lod.h"

#include "characters/humanoid.h"
#include "core/game.h"
#include "core/marks.h"
#include "pedestrians/ped.h"
#include "pose/pose_mod.h"

#include "platform/camera.h"
#include "platform/visual.h"

namespace {

bool urgent(const Ped& ped) {
    return ped.dead || ped.flee > 0 || ped.rag_up_t > 0 || ped.act_t > 0 || ped.aim_t > 0 || ped.down_t > 0 || ped.stun_t > 0 || ped.fight_t > 0 || ped.brawling() ||
           ped.airborne();
}

// Something would fall out of his hand, or he off his bench, if his pose were no longer corrected.
bool holds_pose(const Ped& ped) {
    const PoseMod& pose = *ped.hum->pose;
    const Node* const held = pose.held.get();
    return (held && held->visible) || pose.act_prop || !pose.act.empty() || pose.act_w > 0.01f || pose.sitting || pose.swimming || pose.riding > 0 || !ped.act.empty() ||
           !ped.street_role.empty();
}

}  // namespace

PedAnimLodT436::PedAnimLodT436() {
    name = "PedAnimLodT436";
    order = 50;                                  // after the steps of the people themselves
}

int PedAnimLodT436::rate_at(float away, bool in_view) {
    if (!in_view) return away < OFFSCREEN_NEAR ? 1 : 4;
    return away >= FAR ? 4 : away >= MID ? 3 : away >= NEAR ? 2 : 1;
}

void PedAnimLodT436::_refresh() {
    const Game* const game = dynamic_cast<const Game*>(parent());
    const Camera* const camera = Camera::current();
    const bool on = game && game->started && camera && !game->marked(marks::PED_ANIM_LOD_OFF);
    const Vec3 eye = camera ? camera->world_place().origin : Vec3{};
    for (auto& [id, entry] : _managed) entry.kept = false;
    for (const Ped* ped : alive(game ? game->peds : std::vector<Handle<Ped>>())) {
        Humanoid* const body = ped->hum;
        if (ped->sort != Ped::PLAIN || !ped->civ || !body || !body->tb || !body->tree) continue;
        int rate = 1;
        bool in_view = true;
        // Asked before urgent(), so somebody hidden drops to every 4th frame even while he flees.
        if (on && !body->ragdoll && !ped->visible) {
            rate = 4;
            in_view = false;
        } else if (on && !body->ragdoll && !urgent(*ped)) {
            const Vec3 chest = ped->position + UP;
            in_view = camera->sees(chest);
            rate = rate_at(length(chest - eye), in_view);
        }
        // With the thinning switched off everybody ends here, no entry is kept, and the loop below
        // gives all bodies back.
        if (rate == 1) continue;
        Entry& entry = _managed[body->id];
        if (!entry.body) entry.body = body;
        entry.rate = rate;
        entry.kept = true;
        body->steps = false;
        // In view at 40 m he moves every 2nd frame, pose corrected; at 60 m every 3rd, corrected
        // only if he holds or acts something.
        if (body->pose) body->pose->active = holds_pose(*ped) || (in_view && length(ped->position - eye) < FAR_POSE_OFF);
    }
    for (auto at = _managed.begin(); at != _managed.end();) {
        if (at->second.kept) ++at;
        else _release(at->second), at = _managed.erase(at);
    }
}

void PedAnimLodT436::_release(Entry& entry) {
    Humanoid* const body = entry.body.get();
    if (!body) return;
    // Time saved up but not yet played is caught up here, or his clips would lose it.
    if (entry.time > 0 && !body->ragdoll) body->step(entry.time);
    body->steps = true;
    if (body->pose && !body->ragdoll) body->pose->active = true;
}

void PedAnimLodT436::step(float dt) {
    ++_frame;
    _wait -= dt;
    if (_wait <= 0) {
        _wait = REFRESH;
        _refresh();
    }
    const Camera* const camera = Camera::current();
    if (const Game* const game = dynamic_cast<const Game*>(parent()))
        for (Ped* ped : alive(game->peds)) {
            if (ped->sort == Ped::PLAIN) ped->_stay_shown();
            if (camera) ped->_clear_view(camera->world_place().origin);
        }
    for (auto& [id, entry] : _managed) {
        Humanoid* const body = entry.body.get();
        if (!body) continue;
        entry.time += dt;
        // The id shifts the turn, so that bodies of one rate don't all fall due together: at rate
        // 4, ids 8 and 9 move one frame apart.
        if ((_frame + id) % entry.rate) continue;
        if (!body->ragdoll) body->step(entry.time);
        entry.time = 0;
    }
}

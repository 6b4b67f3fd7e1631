// People as plain as they are drawn from afar, a pistol drawn, blood on walls, and life in the street.
#include "diagnostics/probes.h"

#include "characters/humanoid.h"
#include "city/world.h"
#include "core/constants.h"
#include "core/game.h"
#include "diagnostics/unattended.h"
#include "effects/fx.h"
#include "frontend/hud.h"
#include "pedestrians/ped.h"
#include "pedestrians/street_spot.h"
#include "player/player.h"
#include "pose/pose_mod.h"
#include "rules/pickups.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <algorithm>
#include <map>

namespace {

// Finds the camera again by its name under the game, so several looks in one probe move the same
// camera and don't pile up new ones. The far distance is set once, when it is made.
Camera& eye_of(Probe& p) {
    if (Camera* const known = p.game.child<Camera>("ProbeEye")) return *known;
    Camera* const made = p.game.add<Camera>("ProbeEye");
    made->far = 4000;
    return *made;
}

// Sets place and angle first, turns the camera to the target, makes it the one that is looked
// through, and then takes the display off the picture. Without an angle it uses 60 degrees.
void look(Probe& p, Vec3 from, Vec3 at, float fov = 60) {
    Camera& eye = eye_of(p);
    eye.position = from, eye.fov = fov;
    eye.look_at(at);
    eye.look_through();
    unattended::show_display(p.game, false);
}

// The opening brace and blank are two characters long, so a size above 2 means that an entry is
// already there and a comma is due. The map is sorted, so equal counts give equal lines from run
// to run.
std::string map_of(const std::map<std::string, int>& counts) {
    std::string text = "{ ";
    for (const auto& [what, count] : counts) text += format("%s\"%s\": %d", text.size() > 2 ? ", " : "", what.c_str(), count);
    return text + " }";
}

}  // namespace

// Puts up nine kinds of people four times each, then takes six pictures: three distances, each
// with two detail settings. It doesn't call end(), so the program goes on running after the last
// line.
Task people_from_afar(Probe& p) {
    constexpr const char *KINDS[] = {"tb_tolv", "tb_police", "tb_swat2", "tb_swat", "tb_business", "tb_beach_w", "tb_deacon", "tb_roxy", "tb_nico"};
    constexpr int SETTLES = 97;                  // frames: 1.6 s, and one
    co_await seconds(4);
    const Vec3 base = p.game.player->position + Vec3{0, 40, -60};       // nothing else is up there
    Visual* const floor = p.game.add<Visual>();
    floor->mesh = Mesh::box({44, 0.2f, 10});
    // Lowered by half of its 0.2 m thickness, so that its upper face lies at the height of base,
    // where the bodies are put.
    floor->position = base - UP * 0.1f;
    std::vector<std::pair<Humanoid*, int>> bodies;           // idle, run, punch, pistol
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < int(std::size(KINDS)); ++i) {
            Humanoid* const body = p.game.add<Humanoid>()->setup(KINDS[i], {.height = 1.72f});
            // Kinds stand 4 m apart, from x = -16 to 16. The four bodies of a kind stand side by
            // side around that place, at -1.425, -0.475, 0.475 and 1.425 m, so none hides another
            // from the camera in front.
            body->position = base + Vec3{float(i - 4) * 4 + (float(row) - 1.5f) * 0.95f, 0, 0};
            body->give_weapons();
            body->set_weapon(row == 3 ? "pistol" : "none");
            body->speed = row == 1 ? 4.5f : 0;
            bodies.push_back({body, row});
        }
    // A punch ends by itself, so those in row 2 are started again whenever act_t has fallen below
    // zero. Kinds without the punch clip get the jab in its place.
    const auto keep_on = [&] {
        for (const auto& [body, does] : bodies)
            if (does == 2 && body->act_t < 0) body->action(body->has_clip("mx_punch") ? "mx_punch" : "mx_jab", 0.15f);
    };
    for (const float far : {8.0f, 16.0f, 25.0f})
        for (const float detail : {1.0f, 128.0f}) {
            // Set anew on every visual part before each picture, because the same bodies serve for
            // both settings: the first round of each distance must undo the 128 of the round
            // before.
            for (const auto& [body, does] : bodies)
                for (Visual* part : body->all<Visual>()) part->detail = detail;
            look(p, base + Vec3{-12, 1.4f, far}, base + Vec3{-12, 1, 0}, 70);          // the policeman's four
            // The bodies go on moving while the new view and detail settle. keep_on() runs before
            // each wait, so that the punching row doesn't stand idle when the picture is taken.
            for (int i = 0; i < SETTLES; ++i) keep_on(), co_await next_frame();
            const std::string name = format("lod_%dm_%s", int(far), detail < 2 ? "default" : "pinned");
            co_await p.picture(p.value + "/" + name + ".png");
            say("CHARSHOT %s scale=%g lod_thr=%g", name.c_str(), double(view::quality.scale), double(view::quality.detail));
        }
    say("CHARSHOT done");
}

// First takes four pictures of the pistol being drawn, then splashes blood twice at the same box,
// which has another name the second time. It doesn't end the program.
Task draw_test(Probe& p) {
    Game& game = p.game;
    Player& player = *game.player;
    co_await seconds(4);
    // Starts from slot 0 and waits a second, so that the later change to slot 2 is a full draw
    // from the beginning.
    player.select_weapon(0);
    co_await seconds(1);
    const Vec3 at = player.position, f = C::fwd(player.heading), r = C::right(player.heading);
    look(p, at - r * 2.4f - f * 0.6f + UP * 1.3f, at + UP * 1.1f);
    player.select_weapon(2);
    // Told before any frame has passed, so it shows the clip and time just as select_weapon() left
    // them.
    say("DRAWTEST clip=%s act_t=%.2f", player.hum->act_clip.c_str(), double(player.hum->act_t));
    float t = 0;
    int k = 0;
    for (const float shot : {0.05f, 0.2f, 0.35f, 0.6f}) {
        // The times count from the draw, and exchange() hands back the time before, so the waits
        // are 0.05, 0.15, 0.15 and 0.25 s. What taking a picture needs comes on top.
        co_await seconds(shot - std::exchange(t, shot));
        co_await p.picture(p.value + format("/draw_%d.png", k++));
    }
    // Blood runs off glass, and stays on a wall.
    const Vec3 p0 = at + UP * 30;
    // The name is all that changes between the two tries. Shape and place stay the same, so a
    // different result can only come from the name.
    Body* const pane = game.add<Body>("ShopGlassT196");
    pane->position = p0 - Vec3{0, 0, 1};
    pane->add_shape("", Solid::box({3, 3, 0.1f}));
    // The new body gets two ticks in the world before the first splash looks for something to hit.
    co_await next_tick(2);
    // Cleared before both splashes, so that the second, which follows at once, isn't held up by
    // what the first left there.
    game.fx->_splat_t = 0;
    const int on_glass = game.fx->_blood_splat(p0, {0, 0, 1});
    say("DRAWTEST blood_on_glass added=%d (0 = skipped)", on_glass);
    pane->name = "ConcreteWallT196";
    game.fx->_splat_t = 0;
    const int on_wall = game.fx->_blood_splat(p0, {0, 0, 1});
    say("DRAWTEST blood_on_wall added=%d (expect >0)", on_wall);
    p.expect(!on_glass && on_wall, "blood stays on glass, or not on a wall");
    say("DRAWTEST done");
}

// Counts who is in the street, lines up nine people with an act each, holds one at gunpoint,
// visits four street roles, and at last stages a crash. The later parts reuse the line and the
// viewpoint of the lineup, so their order matters. It ends the program itself.
Task street_life(Probe& p) {
    Game& game = p.game;
    const std::string folder = run::option("--outdir=").value_or("shots/pedtest");
    int shots = 0;
    // Counts each picture that is asked for, drawn or not. The last line of the probe therefore
    // puts 0 in its place when nothing is drawn.
    const auto picture = [&](std::string name) { return ++shots, p.picture(folder + "/" + name + ".jpg"); };
    std::map<std::string, int> roles, spots;
    int civilians = 0, joggers = 0;
    for (const Ped* ped : alive(game.peds)) {
        civilians += ped->civ, joggers += ped->civ && ped->jogger;
        if (ped->civ && !ped->street_role.empty()) ++roles[ped->street_role];
    }
    for (const auto& spot : Ped::SPOTS) ++spots[spot->role];
    say("PEDTEST civ peds=%d joggers=%d roles=%s spots=%s", civilians, joggers, map_of(roles).c_str(), map_of(spots).c_str());
    co_await seconds(1);

    // The row stands 7 m before the player and the eye 3 m behind him, so the camera looks at it
    // from 10 m away.
    const Vec3 pp = game.player_world_pos(), f = C::fwd(game.player->heading), r = C::right(game.player->heading), base = pp + f * 7, eye = pp - f * 3 + UP * 1.7f;
    // The place in this list is the place in the line. "hands_up" must stay first, since line[0]
    // is checked and held at gunpoint below, and the two that argue must stay at 7 and 8, where
    // they are paired.
    constexpr const char* ACTS[] = {"hands_up", "cower", "film", "smoke", "crossed", "wave", "phone", "argue", "argue"};
    std::vector<Ped*> line;
    for (Ped* ped : alive(game.peds))
        if (ped->civ && !ped->dead && ped->street_role.empty()) line.push_back(ped);
    std::sort(line.begin(), line.end(), [&](const Ped* a, const Ped* b) { return length(a->position - pp) < length(b->position - pp); });
    const auto meek = std::find_if(line.begin(), line.end(), [](const Ped* one) { return one->temperament() < 0.35f; });
    // Brings the nearest meek one to the front and moves those before him back by one, so the rest
    // stay sorted by distance. If nobody is meek, the nearest person is held up.
    if (meek != line.end()) std::rotate(line.begin(), meek, meek + 1);           // bold ones answer a gun with their fists
    // Only ever shortens the line. Growing it to nine would fill it with null pointers that the
    // loop below dereferences.
    line.resize(std::min(line.size(), std::size(ACTS)));
    for (size_t i = 0; i < line.size(); ++i) {
        Ped& one = *line[i];
        // Nine places, 1.15 m apart, from -4.6 to 4.6 m across the view. The two that argue stand
        // 0.6 m further back.
        const Vec3 at = base + r * (1.15f * (float(i) - 4)) + f * (i >= 7 ? 0.6f : 0);
        // Whatever he was doing must be cleared before he is placed and given his act, or the old
        // role and act would mix with the new one.
        one._leave_role(), one._clear_act(true);
        one.flee = 0, one.chat_with = {};
        one._stand_at(xz(at));
        one._face(one.look_yaw = heading_of(eye - at));
        one._show_here();
        // 999 s is far longer than the probe lasts, so no pause, chat or reaction of his own
        // breaks the pose. The loop before the crash takes these times back.
        one.pause_in = one.chat_cd = one.react_cd = 999, one.threat = eye;
        const std::string_view act = ACTS[i];
        // This pointer belongs to the class and not to one person, so it outlasts the lineup and
        // has to be emptied after the holdup.
        if (act == "hands_up") Ped::force_aimed = &one;
        else if (act == "film") one._start_film(eye), one.act_t = 999;
        else if (act == "cower") one._set_act("cower", 999);
        else if (act != "argue") {
            if (act == "smoke") one._ensure_prop("cig");
            if (act == "phone") {
                if (!one.hum->weapons.contains("phone")) one.hum->give_weapons();
                one.hum->set_weapon("phone");
            }
            // The act is set first and the pause after it, as with the film above, so that the
            // long time is the one that stays.
            one._set_act(act), one.pause_t = 999;
        }
    }
    // Places 7 and 8 exist only when the line is full. Each is made the partner of the other,
    // because a single call sets one side only.
    if (line.size() == std::size(ACTS))
        for (const auto& [a, b] : {std::pair{7, 8}, {8, 7}}) line[size_t(a)]->chat_with = line[size_t(b)], line[size_t(a)]->arguing = true, line[size_t(a)]->pause_t = line[size_t(a)]->fight_cd = 999;
    game.player->visible = false;                // he stands between
    look(p, eye, base + UP * 0.9f);
    co_await seconds(2.2f);
    std::string told;
    int shown = 0;
    // An empty line passes here, since line[0] couldn't be read. The check on the number of people
    // below reports it.
    p.expect(line.empty() || line[0]->act == "hands_up", "nobody raises his hands at gunpoint");
    // An act counts as shown once its weight in the pose is above one half. Somebody with the
    // phone counts whatever his weight is.
    for (const Ped* one : line) told += format(" %s:%.2f", one->act == "phone" ? "phone" : one->hum->pose->act.c_str(), double(one->hum->pose->act_w)), shown += one->hum->pose->act_w > 0.5f || one->act == "phone";
    say("PEDTEST lineup%s", told.c_str());
    // All nine must be there, but one of them may fail to show his act.
    p.expect(line.size() == std::size(ACTS) && shown >= 8, "%d of %d show what they do", shown, int(line.size()));
    co_await picture("pedtest_lineup");
    if (line.empty()) say("PEDTEST nobody is there to be held up");
    else {
        const Ped& held = *line[0];
        co_await seconds(1.2f);
        say("PEDTEST aim t=%.1f act=%s cashed=%s pickups=%d", double(held.aim_t), held.act.c_str(), held.cashed ? "true" : "false", int(game.pickups.cash.size()));
        // Together with the 1.2 s before, this makes the 6.5 s of the next line, counted from the
        // picture of the lineup.
        co_await seconds(5.3f);
        say("PEDTEST aim after 6.5 s: act=%s flee=%.1f aim_t=%.1f", held.act.c_str(), double(held.flee), double(held.aim_t));
        Ped::force_aimed = {};
    }

    int found = 0;
    for (const char* role : {"bench", "sunbather", "shopkeeper", "musician"}) {
        Ped* chosen = nullptr;
        const auto nearer = [&](Ped* one) { return !chosen || length(one->position - pp) < length(chosen->position - pp); };
        for (Ped* ped : alive(game.peds))
            if (ped->civ && !ped->dead && ped->street_role == role && nearer(ped)) chosen = ped;
        // Nobody holds this role yet, so the nearest free spot of that role is looked up and
        // people are offered it until one takes it. Those in the line are passed over, as they
        // still hold their poses.
        if (!chosen) {
            StreetSpot* spot = nullptr;
            for (const auto& one : Ped::SPOTS)
                if (one->role == role && !one->taken && (!spot || length(one->pos - pp) < length(spot->pos - pp))) spot = one.get();
            for (Ped* ped : alive(game.peds))
                if (spot && !chosen && ped->civ && !ped->dead && ped->street_role.empty() && !ped->jogger && std::find(line.begin(), line.end(), ped) == line.end())
                    if (ped->take_spot(0, 0.3f, spot->pos) && ped->street_role == role) chosen = ped;
        }
        if (!chosen) {
            say("PEDTEST street_role %s: none", role);
            continue;
        }
        ++found;
        const Vec3 ahead = C::fwd(chosen->heading), side = cross(ahead, UP), at = chosen->position;
        // The sunbather is seen from a little higher and the camera aims almost at the ground, 0.8
        // m behind his position. With the others it aims at 0.7 m.
        if (std::string_view(role) == "sunbather") look(p, at + ahead * 2.4f + side * 0.6f + UP * 1.5f, at - ahead * 0.8f + UP * 0.1f);
        else look(p, at + ahead * 3 + side * 1.2f + UP * 1.4f, at + UP * 0.7f);
        co_await seconds(1.5f);
        say("PEDTEST street_role %s at %s act=%s w=%.2f y=%.2f", role, unattended::text(at, 1).c_str(), chosen->hum->pose->act.c_str(), double(chosen->hum->pose->act_w),
            double(chosen->hum->position.y));
        co_await picture(std::string("pedtest_") + role);
    }
    p.expect(found == 4, "only %d of 4 roles are held by anybody", found);

    for (Ped* one : line) {
        // Takes back the long times and the quarrel of the lineup, so that these people can answer
        // the crash too. Pauses and chats stay away for another 30 s, so they don't pass for an
        // answer.
        one->_clear_act(), one->pause_t = one->react_cd = 0, one->chat_with = {}, one->arguing = false;
        one->pause_in = one->chat_cd = 30;
    }
    look(p, eye, base + UP * 0.9f);
    co_await seconds(1);
    // The crash is heard 9 m beyond the row as seen from the eye, so whoever turns or runs does it
    // within the picture.
    Ped::alarm(base + unit(base - eye) * 9, "crash");
    // The people of the lineup were put within 4.64 m of base, so they get the alarm alone. Those
    // between 5 and 14 m are scared directly as well.
    for (Ped* ped : alive(game.peds))
        if (const float far = length(ped->position - base); ped->civ && far > 5 && far < 14) ped->scare(base);
    co_await seconds(1.2f);
    std::map<std::string, int> answers;
    // The first that fits counts: an act, then fleeing, then a pause, then walking. Somebody who
    // films while his flee time runs is counted under "film".
    for (const Ped* ped : alive(game.peds))
        if (ped->civ && length(ped->position - base) < 26) ++answers[!ped->act.empty() ? ped->act : ped->flee > 0 ? "flee" : ped->pause_t > 0 ? "look" : "walk"];
    say("PEDTEST reactions %s", map_of(answers).c_str());
    // Two different answers are enough, and so is fleeing or filming alone. If all of them merely
    // look or walk on, the crash has failed to move anybody.
    p.expect(answers.size() > 1 || answers.contains("flee") || answers.contains("film"), "nobody minds the crash");
    co_await picture("pedtest_react");
    co_await seconds(0.5f);
    say("PEDTEST done shots=%d", run::draws() ? shots : 0);
    p.end();
}

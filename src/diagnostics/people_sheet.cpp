/*
 * Films groups of people doing one act from a table and lays the moments side by side in a sheet.
 * _act builds a row of up to eleven, then steps all of them at 30 to the second: it moves their
 * owners, tells the pose how fast they go and lets the act's own function set the rest. At evenly
 * spread times the row is shown, framed, cut out and put into the sheet. The helpers above the
 * table write straight into the pose, in the place of the game's own control.
 */
#include "diagnostics/sheet.h"

#include "characters/humanoid.h"
#include "core/constants.h"
#include "diagnostics/yard.h"
#include "pose/pose_mod.h"

#include "platform/body.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"

#include <algorithm>

// Everybody side by side, doing the same thing:
//   tolvgame --headless --film=30 --sheet='act_*' --outdir=shots       --body='tb_s*' only some of them, --frames=8 more pictures,
//   --hold=sniper something else in hand

namespace {

constexpr int ACROSS = 11;                       // people in a picture
constexpr float APART = 1.15f;                   // m
constexpr float TURNED = 0.6f;                   // rad: seen half from the side

// What one of them does, k seconds after it began.
struct Act {
    // weapon is only the default, as --hold overrides it. The function each runs once per 1/30 s
    // step, and several helpers count on that step length.
    const char *name, *weapon;
    Vec2 way;                                    // m/s: x to the body's right, y forward
    float lasts;                                 // s
    void (*each)(Humanoid& body, float k);
};

void aims(Humanoid& body, float up = -0.06f) {                 // up: m on one metre
    const Vec3 ahead = C::fwd(TURNED);
    body.pose->aim_dir = unit(ahead + UP * up);
    // The point lies 14 m ahead of a spot 1.44 m up. With the default of -0.06 it drops by 0.84 m
    // on the way, to 0.6 m above the floor.
    body.pose->aim_point = body.world_place().origin + UP * 1.44f + (ahead + UP * up) * 14;
    body.pose->aim_w = 1;
}

void shoots(Humanoid& body, float k, float every, float kick) {
    aims(body);
    PoseMod& pose = *body.pose;
    // Leaves about 61 % of the recoil after each step, some 22 % after three.
    const float fades = std::exp(-15 / 30.0f);
    // True for a single step in each round. The first half second stays quiet, so that the aim has
    // settled before the first shot.
    const bool now = k > 0.5f && std::fmod(k, every) < 1 / 30.0f;
    // Shots close together add up, but only to the cap: a shotgun's 2.35 would give 2.82 and is
    // held at 2.2.
    pose.kick = now ? std::min(pose.kick + kick * 1.2f, 2.2f) : pose.kick * fades;
    pose.shoulder = now ? std::min(pose.shoulder + kick * 2, 8.0f) : pose.shoulder * fades;
}

// Changes weapon once, shortly after the start, and from then on takes the first branch, which
// runs draw_k from 1 to 0 in about 0.55 s. holster_k falls by 2 a second.
void switches(Humanoid& body, float k, const char* to) {
    if (body.pose->held.get() == body.weapons[to].get()) {
        body.pose->draw_k = std::max(body.pose->draw_k - 1 / 0.55f / 30, 0.0f);
        body.pose->holster_k = std::max(body.pose->holster_k - 2 / 30.0f, 0.0f);
    } else if (k > 0.1f) {
        // Kept before set_weapon, which changes what is held; start_switch needs the old one.
        Node* const before = body.pose->held.get();
        body.set_weapon(to);
        body.pose->draw_k = 1;
        body.pose->start_switch(before);
    }
}

// sinks lowers the body against its owner, 0.4 m for somebody on a bench.
void does(Humanoid& body, const char* act, float sinks = 0) {
    body.pose->act = act, body.pose->act_w = 1, body.position.y = -sinks;
}

void peeks(Humanoid& body, float k) {                          // from behind cover, as gangs and rivals do
    // Started once, at the first step; the aim and the peek are set again with each one. The peek
    // is fully out after 1/6 s.
    if (k == 0) body.action("mx_crouch_idle", 1.45f, 0.18f, 1.68f, 0.1f);
    aims(body);
    body.pose->peek_k = std::min(6 * k, 1.0f), body.pose->peek_dir = C::fwd(TURNED), body.pose->peek_clear_y = 0.9f;
}

// An act that triggers on k == 0 must stand still and last less than 2.5 s. Otherwise _act runs it
// while settling too, and it would trigger twice. act_bolt begins its clock at 1.3 s, one full
// round, so its shot falls on the very first step and the pictures show what follows.
constexpr Act ACTS[] = {
    {"act_stand", "none", {}, 3, [](Humanoid&, float) {}},
    {"act_stand_rifle", "rifle", {}, 3, [](Humanoid&, float) {}},
    {"act_stand_pistol", "pistol", {}, 3, [](Humanoid&, float) {}},
    {"act_walk", "none", {0, 1.4f}, 1, [](Humanoid&, float) {}},
    {"act_run", "none", {0, 4.4f}, 0.7f, [](Humanoid&, float) {}},
    {"act_sprint", "none", {0, 6.7f}, 0.6f, [](Humanoid&, float) {}},
    {"act_run_rifle", "rifle", {0, 4.4f}, 0.7f, [](Humanoid&, float) {}},
    {"act_run_pistol", "pistol", {0, 4.4f}, 0.7f, [](Humanoid&, float) {}},
    {"act_strafe", "pistol", {1.6f, 0}, 1, [](Humanoid& body, float) { aims(body), body.strafe = true; }},
    {"act_back", "rifle", {0, -1.4f}, 1, [](Humanoid& body, float) { aims(body), body.strafe = true; }},
    {"act_draw", "none", {}, 0.8f, [](Humanoid& body, float k) { switches(body, k, "pistol"); }},
    {"act_holster", "rifle", {}, 0.8f, [](Humanoid& body, float k) { switches(body, k, "pistol"); }},
    {"act_pistol", "pistol", {}, 1, [](Humanoid& body, float k) { shoots(body, k, 0.5f, 1.35f); }},
    {"act_rifle", "rifle", {}, 1, [](Humanoid& body, float k) { shoots(body, k, 0.13f, 1.05f); }},
    {"act_shotgun", "shotgun", {}, 1, [](Humanoid& body, float k) { shoots(body, k, 0.8f, 2.35f); }},
    {"act_aim_up", "rifle", {}, 3, [](Humanoid& body, float) { aims(body, 0.7f); }},
    {"act_aim_down", "rifle", {}, 3, [](Humanoid& body, float) { aims(body, -0.7f); }},
    {"act_cover", "smg", {}, 1.1f, peeks},
    {"act_walk_aim", "rifle", {0, 1.4f}, 1, [](Humanoid& body, float) { aims(body), body.strafe = true; }},
    {"act_reload", "rifle", {}, 2.4f, [](Humanoid& body, float k) { body.pose->reload_k = std::min(k / 2.4f, 0.99f); }},
    {"act_inspect", "pistol", {}, 2.8f, [](Humanoid& body, float k) { body.pose->inspect_k = std::min(3.5f * k, 1.0f), body.pose->inspect_t = k; }},
    {"act_bolt", "sniper", {}, 1, [](Humanoid& body, float k) { shoots(body, k + 1.3f, 1.3f, 2.2f); }},
    {"act_swing", "bat", {}, 0.56f, [](Humanoid& body, float k) { body.pose->swing = std::min(k / 0.56f, 1.0f); }},
    {"act_throw", "grenade", {}, 0.82f, [](Humanoid& body, float k) { body.pose->swing = std::min(k / 0.82f, 1.0f); }},
    {"act_sit", "none", {}, 1, [](Humanoid& body, float) { body.pose->sitting = true, body.pose->sit_k = 1; }},
    {"act_tread", "none", {}, 1.5f, [](Humanoid& body, float) { body.swim_hold = 0.2f; }},
    {"act_swim", "none", {0, 2.2f}, 1.5f, [](Humanoid& body, float) { body.swim_hold = 0.2f; }},
    {"act_hands_up", "none", {}, 3, [](Humanoid& body, float) { does(body, "hands_up"); }},
    {"act_cower", "none", {}, 3, [](Humanoid& body, float) { does(body, "cower", 0.3f); }},
    {"act_smoke", "none", {}, 3, [](Humanoid& body, float) { does(body, "smoke"); }},
    {"act_crossed", "none", {}, 3, [](Humanoid& body, float) { does(body, "crossed"); }},
    {"act_wave", "none", {}, 3, [](Humanoid& body, float) { does(body, "wave"); }},
    {"act_talk", "none", {}, 3, [](Humanoid& body, float) { does(body, "talk"); }},
    {"act_argue", "none", {}, 3, [](Humanoid& body, float) { does(body, "argue"); }},
    {"act_film", "phone", {}, 3, [](Humanoid& body, float) { does(body, "film"); }},
    {"act_bench", "none", {}, 3, [](Humanoid& body, float) { does(body, "sit", 0.4f); }},
    {"act_strum", "none", {}, 3, [](Humanoid& body, float) { does(body, "strum"); }},
    {"act_phone", "phone", {}, 3, [](Humanoid&, float) {}},
    {"act_hit", "none", {}, 0.6f, [](Humanoid& body, float k) { if (k == 0) body.hit_react("upper", true, -C::fwd(TURNED)); }},
    {"act_die", "none", {}, 2, [](Humanoid& body, float k) { if (k == 0) body.die("death_shot_back"); }},
};

// The name must be one that acts() lists: for another this gives the end of the table, which is no
// act.
const Act* act_of(std::string_view name) {
    return std::find_if(std::begin(ACTS), std::end(ACTS), [&](const Act& act) { return act.name == name; });
}

}  // namespace

std::vector<std::string> Sheet::acts() {
    std::vector<std::string> names;
    for (const Act& act : ACTS) names.push_back(act.name);
    return names;
}

Task Sheet::_act(std::string name, std::vector<std::string> kinds) {
    const Act& act = *act_of(name);
    // Text that is no number reads as 0 and becomes one picture.
    const int pictures = std::clamp(std::atoi(run::option("--frames=").value_or("5").c_str()), 1, 24);
    _yard->night(false);
    for (size_t first = 0; first < kinds.size(); first += ACROSS) {
        Node* const row = add("Row");
        Body* const floor = row->add<Body>();
        floor->moves = Body::NEVER;
        // The box is 1 m thick and set half a metre down, so its top is at height 0.
        floor->add_shape("", Solid::box({200, 1, 200}), {0, -0.5f, 0});
        std::vector<Humanoid*> people;
        for (size_t i = first; i < std::min(first + ACROSS, kinds.size()); ++i) {
            Node* const owner = row->add();
            // Each person hangs on an owner of his own, which carries place and turn, so an act
            // can shift the body alone.
            owner->position.x = APART * float(people.size());
            owner->rotation.y = TURNED;
            people.push_back(owner->add<Humanoid>()->setup(kinds[i]));
            // Somebody without a pose stays in the row and in the picture, but gets no weapon and
            // is skipped by go.
            if (!people.back()->pose) continue;
            people.back()->give_weapons();
            people.back()->set_weapon(run::option("--hold=").value_or(act.weapon));
        }
        Image sheet;
        const auto go = [&](float k, float dt) {
            for (Humanoid* body : people) {
                if (!body->pose) continue;
                // The act's way is in the body's own directions and is turned here into the world.
                // speed and move_local must say the same, or the legs would not match the ground
                // covered.
                body->parent()->position += (C::right(TURNED) * act.way.x + C::fwd(TURNED) * act.way.y) * dt;
                body->speed = length(act.way);
                body->move_local = act.way;
                body->pose->set_speed(body->speed);
                act.each(*body, k);
            }
        };
        constexpr float DT = 1 / 30.0f, SETTLES = 0.8f;
        // Short acts on the spot are shown from their start, so they only get 0.1 s of drawing
        // without being played. Walks and long poses are played for 0.8 s first, so that the
        // pictures show them already settled.
        const bool begins = act.way == Vec2{} && act.lasts < 2.5f;       // it matters how it starts
        for (float k = 0; k < (begins ? 0.1f : SETTLES); k += DT) {
            if (!begins) go(k, DT);
            co_await drawn();
        }
        float k = 0;
        for (int picture = 0; picture < pictures; ++picture) {
            row->visible = false;                // drawing takes most of the time
            // Five pictures of a 1 s act are taken at about 0, 0.25, 0.5, 0.75 and 1 s. k runs on
            // from picture to picture, and the act is played at k = 0 before the first. The max
            // keeps a single picture from dividing by zero.
            for (; k <= act.lasts * float(picture) / float(std::max(pictures - 1, 1)); k += DT) go(k, DT), co_await drawn();
            row->visible = true;
            // The frame follows the first person, as walkers have left the place where they began.
            const Vec3 at = people[0]->parent()->position;
            const float wide = APART * float(people.size());
            _yard->frame({{at.x - APART / 2, 0, at.z}, {wide, 1.9f, 0.1f}}, 0, 0.06f, 1.0f);
            co_await drawn();
            const Image seen = view::picture();
            // Cuts to 2.2 m of height for the row's width. Eleven people at 1280x720 are 12.65 m
            // wide and keep 1280x222; one alone is 1.15 m wide and keeps 376x720.
            const int high = std::min(int(float(seen.width()) * 2.2f / wide), seen.height());
            const int broad = std::min(int(float(seen.height()) * wide / 2.2f), seen.width());
            const Image cut = seen.cut({{float(seen.width() - broad) / 2, float(seen.height() - high) / 2}, {float(broad), float(high)}});
            // Narrow rows share a line of the sheet: with two people there are 2 columns, so five
            // pictures need 3 lines. From three people on it is one column.
            const int columns = std::clamp(ACROSS / 2 / int(people.size()), 1, pictures), rows = (pictures + columns - 1) / columns;
            // Made only now, because its size depends on the first cut.
            if (!sheet.width()) sheet = Image(broad * columns, high * rows);
            sheet.put(cut, picture % columns * broad, picture / columns * high, false);
        }
        _save(sheet, name + (first ? "_2" : ""));
        row->retire();
        co_await drawn();
    }
}

/*
 * Poses four characters one after another and saves an upright picture of each, then ends the
 * program. entered() starts _take(), which prepares a night yard without ground and goes through
 * POSES. For each entry it loads a model and a separate file with the clip, freezes the skeleton
 * at one moment, hangs lamps around the head, waits for drawn frames and cuts the card from the
 * picture. Failures are counted and decide the exit code.
 */
#include "diagnostics/cards.h"

#include "diagnostics/yard.h"

#include "platform/assets.h"
#include "platform/light.h"
#include "platform/mixer.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/skeleton.h"
#include "platform/view.h"

namespace {

// How each of them stands when nobody hurries them.
struct Pose { const char *kind, *clip; float at, heading; };    // at: s into the clip; heading: rad from which the camera looks
constexpr Pose POSES[] = {
    {"tb_tolv",   "mx_idle_cool",  1.0f,  0.30f},
    {"tb_nico",   "mx_idle_happy", 1.4f, -0.30f},
    {"tb_roxy",   "mx_idle_breath", 0.8f, 0.30f},
    {"tb_deacon", "mx_idle_bored", 0.6f, -0.25f},
};
constexpr float QUALITY = 0.92f;

// A lamp beside the camera for the face; the signs of two bars draw the edges.
struct Lamp { float beside, above, away; Color color; float energy; };    // rad from the camera, m above the head, m
constexpr Lamp LAMPS[] = {
    {0.7f,  0.4f, 2.0f, {1, 0.82f, 0.66f}, 0.55f},
    {-0.8f, 0.1f, 2.4f, {0.6f, 0.5f, 1}, 0.3f},
    {2.45f, -0.1f, 1.3f, {0.1f, 0.8f, 1}, 3},
    {-2.45f, -0.1f, 1.3f, {1, 0.12f, 0.5f}, 3},
};

void hang_lamps(Node* studio, Vec3 head, float heading) {
    for (const Lamp& lamp : LAMPS) {
        Light* const light = studio->add<Light>();
        // Angles count from +z towards +x. With a heading of 0.3 the first lamp is at 1.0 rad,
        // which is 1.68 along x and 1.08 along z from the head.
        const float to = heading + lamp.beside;
        light->position = head + Vec3{std::sin(to) * lamp.away, lamp.above, std::cos(to) * lamp.away};
        light->color = lamp.color;
        light->energy = lamp.energy;
        light->range = 6;
    }
}

}  // namespace

void Cards::entered() { _take(); }

Task Cards::_take() {
    Yard yard(this);
    yard.night(true);
    yard.ground(false);
    int missing = 0;
    for (const Pose& pose : POSES) {
        auto loaded = load_model(format("assets/models/%s.glb", pose.kind));
        auto lender = load_model(format("assets/anim/%s.glb", pose.clip));
        Skeleton* const bones = loaded ? loaded->find<Skeleton>("*") : nullptr;
        const Skeleton* const from = lender ? lender->find<Skeleton>("*") : nullptr;
        // begin() is read from the clips below, so an empty set must be turned away here. One
        // failed character does not stop the others.
        if (!bones || !from || !from->clips || from->clips->empty()) {
            ++missing;
            continue;
        }
        bones->clips = from->clips;
        Node* const model = add(std::move(loaded));
        Mixer* const mixer = bones->add<Mixer>();
        mixer->by_hand = true;
        Mixer::Part* const shown = mixer->clip("shown", bones->clips->begin()->first);
        mixer->output(shown);
        mixer->seek(shown, pose.at);
        // Advancing by 0 applies the pose without moving on in time. It has to come before the
        // head is measured, or the lamps and the frame would go by the unposed skeleton.
        mixer->advance(0);

        const Vec3 head = bones->world_place() * bones->global(std::max(bones->bone("mixamorig_Head"), 0)).origin;
        Node* const studio = add("Studio");
        hang_lamps(studio, head, pose.heading);
        yard.frame({{head.x - 0.3f, head.y - 0.72f, head.z - 0.1f}, {0.6f, 1.02f, 0.2f}}, pose.heading, 0.02f, 1);    // from the belt up
        co_await drawn(4);
        const Image seen = view::picture();
        // Cuts to 3:4 around the middle: a picture of 1600 by 1200 keeps 900 of its width and
        // loses 350 on either side.
        const float width = float(seen.height()) * 3 / 4;
        const Image card = seen.cut({{(float(seen.width()) - width) / 2, 0}, {width, float(seen.height())}});
        const std::string path = format("assets/ui/portrait_%s.jpg", pose.kind);
        if (!card.save(path, QUALITY)) ++missing;
        else say("CARD saved %s", path.c_str());
        // Model and lamps go before the next round, or they would add up in the following
        // pictures.
        model->retire();
        studio->retire();
    }
    scene::quit(missing ? 1 : 0);
}

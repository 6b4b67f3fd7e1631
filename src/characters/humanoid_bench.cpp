/*
 * Measures what a frame of sixty bodies costs. crowd builds the stage and its people in a first
 * function, which hands back the step to be repeated: all move a sixtieth of a second ahead, then
 * the stage runs a frame. The three benches differ in weapon and in whether poses are asked for.
 */
#include "characters/humanoid.h"

#include "platform/bench.h"
#include "platform/stage.h"

#include "pose/pose_mod.h"

namespace {

constexpr int PEOPLE = 60;

// All gaits, half of them aiming. Whoever is seen is asked for his pose, as a picture does.
std::function<std::function<void()>()> crowd(const char* weapon, bool seen = true) {
    return [weapon, seen] {
        const auto stage = std::make_shared<Stage>();
        std::vector<Humanoid*> people;
        for (int i = 0; i < PEOPLE; ++i) {
            Humanoid* const body = stage->top()->add<Humanoid>()->setup("tb_street");
            // From 0.5 m/s for the first to 6.4 for the last.
            body->speed = 0.5f + 0.1f * float(i);
            body->pose->aim_w = weapon && i % 2 ? 1 : 0;
            if (weapon) body->give_weapons();
            if (weapon) body->set_weapon(weapon);
            people.push_back(body);
        }
        // Holding the stage keeps the bodies behind the bare pointers alive.
        return [stage, people, seen] {
            for (Humanoid* body : people) body->position.z += body->speed / 60;
            stage->frame();
            if (seen)
                for (Humanoid* body : people) body->bone_pos("Head");
        };
    };
}

Bench unarmed("60 people of all gaits, with pose layer", PEOPLE * 0.05f, crowd(nullptr));
Bench unseen("60 people whom nobody sees, with rifles", PEOPLE * 0.01f, crowd("rifle", false));
Bench armed("60 people with rifles, with pose layer", PEOPLE * 0.12f, crowd("rifle"));

}  // namespace

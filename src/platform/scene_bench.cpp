/*
 * Times two loads on the frame loop: a large tree in which few nodes do anything, and one animated
 * body with its mixer and a modifier. Each outer lambda builds a stage and returns an inner one
 * that does a single frame's work and keeps the stage alive through its shared pointer.
 */
#include "platform/bench.h"
#include "platform/mixer.h"
#include "platform/skeleton.h"
#include "platform/stage.h"

namespace {

struct Stepper : Node {
    float gone = 0;
    void step(float dt) override { gone += dt; }
};

Bench stepping("600 stepping nodes among 30,000 quiet ones", 0.1f, [] {
    const auto stage = std::make_shared<Stage>();
    // Each block is a street with 100 plain nodes and two steppers, the second below the first:
    // 300 * 103 = 30,900 nodes, 600 of which step.
    for (int block = 0; block < 300; ++block) {
        Node* const street = stage->top()->add();
        for (int i = 0; i < 100; ++i) street->add();
        street->add<Stepper>()->add<Stepper>();
    }
    return [stage] { stage->frame(); };
});

// 66 bones in a body, three arms of 21 joints each; clips of two seconds with 30 keys a second.
std::shared_ptr<std::vector<Bone>> rig() {
    auto bones = std::make_shared<std::vector<Bone>>();
    // Bones 0 to 3 form a chain; 4, 25 and 46 each start an arm on bone 3, and the rest hang from
    // their predecessor, so a parent comes before its children as Bone demands.
    for (int i = 0; i < 66; ++i)
        bones->push_back({"mixamorig_Bone" + std::to_string(i), i < 4 ? i - 1 : i % 21 == 4 ? 3 : i - 1, {{}, {0, 0.1f, 0}}});
    return bones;
}

std::shared_ptr<Clip> motion(const std::vector<Bone>& bones, float reach) {
    auto clip = std::make_shared<Clip>(Clip{"", "", 2, true, {}});
    for (size_t b = 0; b < bones.size(); ++b) {
        Track track{Track::ROTATION, bones[b].name, {}, {}};
        // Key 60 lies at 2 s, where the sine has gone full circle, so the loop closes without a
        // jump. The angle is halved because a quaternion takes half the turn.
        for (int key = 0; key <= 60; ++key) {
            const float angle = reach * std::sin(float(key) / 60 * 2 * PI + float(b)) / 2;
            track.times.push_back(float(key) / 30);
            track.values.push_back({std::sin(angle), 0, 0, std::cos(angle)});
        }
        clip->tracks.push_back(std::move(track));
    }
    return clip;
}

struct Lean : Modifier {
    void modify(Skeleton& body, float) override {
        BonePose pose = body.pose(2);
        pose.rotation = turn_about({1, 0, 0}, 0.1f) * pose.rotation;
        body.set_pose(2, pose);
    }
};

// As people walk: three stances in step, of which one shows, a field for strafing, two shots and a state above them.
Bench walking("one walking body of 66 bones, with a modifier", 0.05f, [] {
    const auto stage = std::make_shared<Stage>();
    const auto bones = rig();
    const auto clips = std::make_shared<Clips>();
    for (const char* name : {"idle", "walk", "run", "sprint"}) (*clips)[name] = motion(*bones, 0.5f);
    auto* const body = stage->top()->add<Skeleton>();
    body->bones = bones;
    body->clips = clips;
    auto* const mixer = body->add<Mixer>();
    mixer->by_hand = true;
    body->add<Lean>();
    const auto row = [&](const char* name) {
        auto* const part = mixer->row(name, {{{0, 0}, "idle"}, {{1, 0}, "walk", 1}, {{2, 0}, "run", 1}, {{3, 0}, "sprint", 1}}, true);
        part->at.x = 1.6f;
        return mixer->pace("", part);
    };
    auto* const field = mixer->field("dir", {{{0, 0}, "idle"}, {{0, 1}, "walk"}, {{0, -1}, "run"}, {{1, 0}, "sprint"}}, true);
    Mixer::Part* last = mixer->blend("b_ri", mixer->blend("b_pi", row("bs_un"), row("bs_pi")), row("bs_ri"));
    last = mixer->blend("mv", last, mixer->pace("", field));
    for (const char* name : {"hit", "act0", "act1"}) last = mixer->shot(name, last, mixer->clip("", "idle"));
    mixer->output(mixer->choice("st", {last, mixer->clip("", "run")}));
    return [stage, mixer, body] {
        mixer->advance(1 / 60.0f);
        stage->frame();
        // Reads make a waiting body catch up, so modifiers and globals are paid for here even if
        // no picture shows it.
        for (int bone = 0; bone < 66; ++bone) body->global(bone);
    };
});

}  // namespace

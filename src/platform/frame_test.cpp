// Time as a player and the game's own code see it: ticks, steps, pause, and who comes when.
#include "platform/body.h"
#include "platform/counters.h"
#include "platform/frame.h"
#include "platform/input.h"
#include "platform/of_scene.h"
#include "platform/scene.h"
#include "platform/skeleton.h"
#include "platform/stage.h"
#include "platform/task.h"
#include "platform/visual.h"
#include "platform/voice.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>

namespace {

// Shared by the nodes and callbacks of these tests. It outlives a test, so whoever bypasses
// after_frame() clears it first.
std::string log_;

struct Talker : Node {
    void step(float) override { log_ += name; }
};

// Ticks are counted apart from their summed length: slow motion shortens the sum but must leave
// the count alone.
struct Clock : Node {
    int ticks = 0;
    float ticked = 0, stepped = 0;
    void fixed_step(float dt) override { ++ticks, ticked += dt; }
    void step(float dt) override { stepped += dt; }
};

struct Ear : Node {
    bool uses = false;
    bool hear(const Event&) override { return log_ += name, uses; }
};
struct EarlyEar : Ear {
    bool hear_first(const Event&) override { return log_ += name + "!", false; }
};

std::string after_frame(Stage& stage) {
    log_.clear();
    stage.frame();
    return log_;
}

TEST(Frame, SixtyTicksARealSecondUnlessTheMachineIsTooSlow) {
    // Each case lasts one second. At 5 fps a frame is worth 12 ticks but runs four: 5 * 4 = 20
    // ticks of 1/60 s make 1/3 s, and steps are cut to the same 4/60 s. At 75 fps a frame is worth
    // 0.8 ticks, and 75 * 0.8 = 60.
    struct { const char* when; int fps; float scale; int ticks; float ticked, stepped; } const CASES[] = {
        {"four ticks a frame, the rest is dropped", 5, 1, 20, 1 / 3.0f, 1 / 3.0f},
        {"two ticks a frame", 30, 1, 60, 1, 1},
        {"one a frame on a display of 57 Hz", 57, 1, 57, 0.95f, 1},
        {"the usual", 60, 1, 60, 1, 1},
        {"a frame without a tick now and then", 75, 1, 60, 1, 1},
        {"a fast display", 144, 1, 60, 1, 1},
        {"slow motion shortens ticks, never thins them out", 60, 0.25f, 60, 0.25f, 0.25f},
    };
    for (const auto& c : CASES) {
        Stage stage;
        scene::time_scale = c.scale;
        Clock* const clock = stage.top()->add<Clock>();
        stage.frame(1.0f / float(c.fps), c.fps);
        // Up to half a tick may be owed or paid ahead when the second ends.
        EXPECT_NEAR(clock->ticks, c.ticks, 1) << c.when;
        EXPECT_NEAR(clock->ticked, c.ticked, 0.02f) << c.when;
        EXPECT_NEAR(clock->stepped, c.stepped, 0.001f) << c.when;
    }
}

TEST(Frame, StepsRunByOrderThenInTreeOrder) {
    Stage stage;
    Node* const a = stage.top()->add<Talker>("a");
    stage.top()->add<Talker>("b")->order = -1;
    a->add<Talker>("c");
    Node* const d = stage.top()->add<Talker>("d");
    EXPECT_EQ(after_frame(stage), "bacd");
    d->move_to(a, 0);
    EXPECT_EQ(after_frame(stage), "badc");
    a->order = 5;
    after_frame(stage);                          // seen from the next frame on
    // a goes last, but its children stay where they were: order is not handed down. The frame
    // before only lets the new order take hold.
    EXPECT_EQ(after_frame(stage), "bdca");
    d->steps = false;
    EXPECT_EQ(after_frame(stage), "bca");
}

// Whoever overrides a function may still call the one below; whoever does not is left alone however it was added.
TEST(Frame, ClassesThatStepAreKnown) {
    struct Polite : Talker {
        void step(float dt) override {
            Node::step(dt);
            Talker::step(dt);
        }
        bool hear(const Event& event) override { return Node::hear(event); }

    private:
        void fixed_step(float) override { log_ += "t"; }
    };
    Stage stage;
    stage.top()->add<Polite>("p");
    // Handed over as a plain Node, so its type does not tell add() that it steps.
    stage.top()->add(std::unique_ptr<Node>(std::make_unique<Talker>()))->name = "a";
    for (int frame = 0; frame < 3; ++frame) EXPECT_EQ(after_frame(stage), "tpa");
}

// One step changes everything around it; each of the others still steps exactly once or not at all.
TEST(Frame, AStepAddsRetiresAndMovesItsSiblings) {
    struct Meddler : Node {
        void step(float) override {
            if (std::exchange(done, true)) return;
            Node* const top = parent();
            top->add<Talker>("new");
            top->child("gone")->retire();
            top->child("moved")->move_to(this);
            top->child("dropped")->take_out();
        }
        bool done = false;
    };
    Stage stage;
    for (const char* early : {"early"}) stage.top()->add<Talker>(early);
    stage.top()->add<Meddler>();
    for (const char* late : {"gone", "dropped", "late", "moved"}) stage.top()->add<Talker>(late);
    // "gone" and "dropped" lose their step, "new" waits for the next frame, and "moved" keeps its
    // one step under its new parent.
    EXPECT_EQ(after_frame(stage), "earlylatemoved");
    EXPECT_EQ(after_frame(stage), "earlymovedlatenew");
}

TEST(Frame, PauseStopsAllThatDoesNotAlwaysRun) {
    // ALWAYS, a node's own or taken from its parent, beats the pause; NEVER above beats even
    // ALWAYS below.
    struct { const char* who; Node::Runs above, own; const char *running, *paused; } const CASES[] = {
        {"everybody", Node::AS_PARENT, Node::AS_PARENT, "xt", ""},
        {"a pause menu", Node::AS_PARENT, Node::ALWAYS, "xt", "xt"},
        {"below a pause menu", Node::ALWAYS, Node::AS_PARENT, "xt", "xt"},
        {"switched off", Node::AS_PARENT, Node::NEVER, "", ""},
        {"below something switched off", Node::NEVER, Node::ALWAYS, "", ""},
    };
    for (const auto& c : CASES) {
        Stage stage;
        Node* const above = stage.top()->add();
        Node* const node = above->add<Talker>("x");
        above->runs = c.above;
        node->runs = c.own;
        node->after(0.01f, [] { log_ += "t"; });
        scene::paused = true;
        std::string heard = after_frame(stage);
        // Downwards, so "xt" comes out whether the step or the timer ran first.
        std::sort(heard.begin(), heard.end(), std::greater());
        EXPECT_EQ(heard, c.paused) << c.who;
        scene::paused = false;
        // Where the timer went off during the pause it is used up, so only the silent cases are
        // run again.
        if (heard.empty()) {
            heard = after_frame(stage);
            std::sort(heard.begin(), heard.end(), std::greater());
            EXPECT_EQ(heard, c.running) << c.who;
        }
    }
}

// A game of hours makes and drops as many every few minutes.
TEST(Frame, TenThousandNodesComeAndGoTenTimesWithoutGrowth) {
    Stage stage;
    stage.frame();
    const int nodes = counters().nodes, objects = counters().objects;
    float memory = 0;
    for (int round = 0; round < 10; ++round) {
        Node* const crowd = stage.top()->add();
        for (int i = 0; i < 2000; ++i) {
            Body* const body = crowd->add<Body>("body");
            body->add_shape("box", Solid::box({1, 1, 1}), {float(i), 0, 0});
            body->mark("dyn");
            // Far longer than the test plays, so each timer is still waiting when its body goes.
            body->after(60, [body] { body->retire(); });
            body->add<Visual>();
            body->add<Voice>();
            body->add<Skeleton>();
        }
        stage.frame(1 / 60.0f, 2);
        // One crowd and 2000 times five: body, shape, Visual, Voice and Skeleton.
        EXPECT_EQ(counters().nodes, nodes + 10001) << round;
        crowd->retire();
        // A frame counts before it does anything else, so what the first clears away shows only in
        // the second.
        stage.frame(1 / 60.0f, 2);
        EXPECT_EQ(counters().nodes, nodes) << round;
        EXPECT_EQ(counters().objects, objects) << round;
        if (round == 1) memory = frame::memory_used();       // the lists have found their size
    }
    std::printf("10,000 nodes: %.3f MB more after eight further rounds, %.1f MB in all\n", double(frame::memory_used() - memory), double(memory));
    // Over eight rounds of 10,000 nodes this is little more than one byte a node; a single lost
    // pointer for each would be found.
    EXPECT_LT(frame::memory_used() - memory, 0.1f);
}

TEST(Frame, NodesAreToldWhenTheyEnterAndLeave) {
    struct Guest : Node {
        void entered() override { log_ += "+" + name; }
        void leaving() override { log_ += "-" + name; }
    };
    Stage stage;
    log_.clear();
    auto group = std::make_unique<Guest>();
    group->name = "group";
    group->add<Guest>("one");
    group->add<Guest>("two");
    scene::on_added(stage.top(), [](Node* node) { log_ += "(" + node->name + ")"; });
    Node* const inside = stage.top()->add(std::move(group));
    // Parents come before children, and a node's own entered() before the listener of the scene.
    EXPECT_EQ(log_, "+group(group)+one(one)+two(two)");
    inside->retire();
    // after_frame() clears the log first, so leaving() ran during the frame and not within
    // retire(), in the reverse order of entering.
    EXPECT_EQ(after_frame(stage), "-two-one-group");
    EXPECT_TRUE(stage.top()->children().empty());
}

TEST(Frame, ASceneIsGoneBeforeTheNextIsBuilt) {
    static Handle<Node> before;
    static OfScene<std::vector<int>> shared;     // by whoever was in it
    shared.push_back(1);
    Stage stage;
    before = stage.top();
    const Handle<Node> service = scene::root()->add("radio");
    // Runs only during the next frame, once the old scene is gone; that it ran at all shows in the
    // name "next".
    scene::change([] {
        EXPECT_FALSE(before);
        EXPECT_TRUE(shared.empty());
        auto next = std::make_unique<Node>();
        next->name = "next";
        return next;
    });
    stage.frame();
    EXPECT_EQ(stage.top()->name, "next");
    EXPECT_TRUE(service);
}

TEST(Events, EverybodyHearsOfAPauseOnce) {
    struct Trigger : Node {
        // Claims to use up each event, which must not keep the pause from the other node.
        bool hear(const Event& event) override { return log_ += event.kind == Event::PAUSED ? "p" : event.kind == Event::RESUMED ? "r" : "", true; }
    };
    Stage stage;
    stage.top()->add<Trigger>();
    stage.top()->add<Trigger>()->runs = Node::ALWAYS;
    log_.clear();
    // Only changes are sent: PAUSED in the second frame, RESUMED in the fourth, each heard by two
    // nodes.
    for (const bool paused : {false, true, true, false, false}) {
        scene::paused = paused;
        stage.frame();
    }
    EXPECT_EQ(log_, "pprr");
}

TEST(Events, TheLastInTheTreeHearsFirstAndMayUseThemUp) {
    Stage stage;
    stage.top()->add<Ear>("world");
    Ear* const overlay = stage.top()->add<Ear>("overlay");
    stage.top()->add<EarlyEar>("tool");
    const auto heard = [&](Event::Kind kind) {
        log_.clear();
        input::send({.kind = kind, .key = Key::ESCAPE, .pressed = true});
        stage.frame();
        return log_;
    };
    EXPECT_EQ(heard(Event::KEY), "tool!tooloverlayworld");
    overlay->uses = true;
    EXPECT_EQ(heard(Event::KEY), "tool!tooloverlay");
    // PAUSED skips hear_first() and goes past the overlay that uses it up.
    EXPECT_EQ(heard(Event::PAUSED), "tooloverlayworld");
    overlay->hears = false;
    EXPECT_EQ(heard(Event::KEY), "tool!toolworld");
}

TEST(Time, TimersAndGlides) {
    Stage stage;
    Node* const node = stage.top()->add();
    std::vector<float> way;
    int rung = 0;
    node->after(0.5f, [&] { ++rung; });
    node->glide(0.05f, Ease::IN_OUT, [&](float k) { way.push_back(k); }, 1 / 60.0f);
    // 0.5 s are 30 frames, so the timer must still be silent after 29.
    stage.frame(1 / 60.0f, 29);
    EXPECT_EQ(rung, 0);
    stage.frame();
    EXPECT_EQ(rung, 1);
    ASSERT_EQ(way.size(), 3u);                   // after a frame of waiting: a third, two thirds, all of it
    // At 1/3 the curve gives 2 * 1/9, at 2/3 its mirror image, 1 - 2/9.
    EXPECT_NEAR(way[0], 2 / 9.0f, 1e-4f);
    EXPECT_NEAR(way[1], 7 / 9.0f, 1e-4f);
    EXPECT_EQ(way[2], 1);
}

// A callback ends its own node: nothing of it runs on, and nothing is touched that is gone.
TEST(Time, EverythingOfANodeEndsWithIt) {
    struct Job : Node {
        Task wait() {
            // Copied into the coroutine's own memory, so `held` expires only when the waiting task
            // is destroyed along with the node.
            const std::shared_ptr<bool> mark = alive;
            co_await next_frame(3);
            log_ += "task";
        }
        void step(float) override { log_ += "step"; }
        std::shared_ptr<bool> alive = std::make_shared<bool>();
    };
    Stage stage;
    Job* const job = stage.top()->add<Job>();
    const std::weak_ptr<bool> held = job->alive;
    job->wait();
    // The node goes while its own callback runs; its step and glide of the same frame must not
    // follow.
    job->after(0.01f, [job] { log_ += "timer"; job->retire(); });
    job->after(0.02f, [] { log_ += "later"; });
    job->glide(1, Ease::LINEAR, [](float) { log_ += "glide"; });
    EXPECT_EQ(after_frame(stage), "timer");
    EXPECT_TRUE(held.expired());
    // Long enough for "later", due in the second frame, and the task, due in the third.
    stage.frame(1 / 60.0f, 5);
    EXPECT_EQ(log_, "timer");
}

struct Worker : Node {
    Task work() {
        log_ += "a";
        co_await next_frame();
        log_ += "b";
        co_await next_tick(2);
        log_ += "c";
        co_await seconds(0.1f);
        log_ += "d";
        co_await drawn();
        log_ += "e";
    }
    Task both(Worker* other) {
        co_await other->work();
        log_ += "!";
    }
};

TEST(Task, WaitsForFramesTicksSecondsAndPictures) {
    Stage stage;
    stage.top()->add<Worker>()->work();
    // work() runs to its first wait at once, which the "a" set by hand stands for. "b" comes in
    // frame 1, "c" after the ticks of frames 2 and 3, "d" six frames or 0.1 s later, and "e" in
    // the same frame as "d" because the picture follows the steps.
    const char* const AFTER[] = {"ab", "ab", "abc", "abc", "abc", "abc", "abc", "abc", "abcde"};
    log_.clear();
    log_ = "a";
    for (const char* expected : AFTER) {
        stage.frame();
        EXPECT_EQ(log_, expected);
    }
}

TEST(Task, WhoAwaitsAnotherGoesOnWhenItEndsOrItsNodeDoes) {
    for (const bool ends_early : {false, true}) {
        Stage stage;
        log_.clear();
        Worker* const other = stage.top()->add<Worker>();
        const Task task = stage.top()->add<Worker>()->both(other);
        stage.frame(1 / 60.0f, 2);
        // By now `other` has written "ab"; the rest of its work is dropped, and whoever waits for
        // it goes on all the same.
        if (ends_early) other->retire();
        stage.frame(1 / 60.0f, 12);
        EXPECT_TRUE(task.done());
        EXPECT_EQ(log_, ends_early ? "ab!" : "abcde!");
    }
}

}  // namespace

/*
 * Gives tests a scene with a bare Node on top, and runs as many frames or ticks as asked, none for
 * zero or less.
 */
#include "platform/stage.h"

#include "platform/frame.h"
#include "platform/scene.h"
#include "platform/tree.h"

Stage::Stage() {
    frame::restart();
    scene::change([] { return std::make_unique<Node>(); });
    Tree::end_frame();
}

Stage::~Stage() { Tree::fell(); }

Node* Stage::top() { return scene::current(); }

void Stage::frame(float dt, int times) {
    for (; times > 0; --times) frame::run_one(dt, true);
}

void Stage::tick(int times) {
    for (; times > 0; --times) frame::tick();
}

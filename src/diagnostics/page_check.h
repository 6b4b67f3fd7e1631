#pragma once
#include "platform/node.h"

// --pagecheck: calls the members of a page that absent, fail or answer late, and prints what the game gets to hear.
// web/fake.js is that page, web/check.mjs knows the right answers.
class PageCheck : public Node {
public:
    void entered() override;
    void step(float dt) override;

private:
    int _open = 0;                               // promises
};

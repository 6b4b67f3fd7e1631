#pragma once
#include "platform/node.h"

#include <memory>

// A scene for tests, without window and pictures.
// for tests: a scene without window and pictures
class Stage { public: Stage(); Node* top(); void frame(float dt = 1 / 60.0f, int times = 1), tick(int times = 1); };

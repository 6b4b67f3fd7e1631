#pragma once
#include "platform/node.h"

// The whole program around a first scene: src/main.cpp returns it.
int play(int count, char** words, std::function<std::unique_ptr<Node>()> first);

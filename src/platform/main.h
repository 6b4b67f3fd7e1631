#pragma once
#include "platform/node.h"

// The whole program around a first scene.
int play(int count, char** words, std::function<std::unique_ptr<Node>()> first);   // the whole program: src/main.cpp returns it

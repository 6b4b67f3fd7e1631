#pragma once
#include "platform/visual.h"

// A column of light that says "here": brightest at its foot, gone at its top.
std::unique_ptr<Visual> light_column(Color color, float radius, float height);

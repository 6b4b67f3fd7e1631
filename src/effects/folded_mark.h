#pragma once
#include "platform/visual.h"

// A mark on a bent form, such as a car's nose: the form's own triangles, cut to the square of so many metres that faces along
// the z of `at`. Null where the form isn't there.
std::shared_ptr<Mesh> folded_mark(const Node& form, const Transform& at, float size);

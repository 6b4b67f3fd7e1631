#pragma once
#include "platform/visual.h"

// A column of light that says "here": brightest at its foot, gone at its top.
std::unique_ptr<Visual> light_column(Color color, float radius, float height);

// The same as a mark of somewhere to go: a thin shaft stands in it, seen over cars and from afar, and gone once one is there.
std::unique_ptr<Visual> light_mark(Color color, float radius, float height);

// The ring at its foot shows how near one has to come; 0: there is none.
void ring(Visual& mark, float radius);

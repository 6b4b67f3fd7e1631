#include "platform/frame.h"

void frame::pose(float) {}

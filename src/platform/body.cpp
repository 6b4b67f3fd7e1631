#include "platform/frame.h"

void frame::move_bodies(float) {}

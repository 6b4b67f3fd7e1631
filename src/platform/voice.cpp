#include "platform/frame.h"

void frame::sound(float) {}

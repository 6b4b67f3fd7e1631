#include "platform/frame.h"

void frame::advance_emitters(float) {}

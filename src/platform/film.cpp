#include "platform/frame.h"

void frame::advance_films(float) {}

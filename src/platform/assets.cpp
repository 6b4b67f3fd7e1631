#include "platform/frame.h"

void frame::finish_loads() {}

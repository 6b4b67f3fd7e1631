#include "platform/frame.h"

void frame::place_camera_arms() {}

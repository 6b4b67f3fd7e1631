#include "platform/frame.h"

void frame::lay_out_controls() {}
void frame::paint_controls() {}
bool frame::give_to_controls(const Event&) { return false; }

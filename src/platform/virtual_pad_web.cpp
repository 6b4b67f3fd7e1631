#include "platform/virtual_pad.h"

// Browsers have none; there the tests press the page's own.
VirtualPad::VirtualPad() = default;
VirtualPad::~VirtualPad() = default;
void VirtualPad::set(const Pad&) {}

#pragma once
#include "platform/input.h"

// A pad that nobody holds, for tests and scripts. What it is told goes the whole way that a real one's signals go.
class VirtualPad {
public:
    VirtualPad();                                // plugged in
    ~VirtualPad();                               // and out again
    void set(const Pad& held);                   // until it is told otherwise

private:
    [[maybe_unused]] void* _wire = nullptr;
};

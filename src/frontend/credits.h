#pragma once

class Control;

// Who made the game, and whose libraries it runs on.
struct Credits {
    static Control* open(Control* parent);       // closes by itself
};

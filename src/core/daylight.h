#pragma once
#include <memory>

class Light;
class Node;

// Sun, sky and air as they are before the city's clock moves them, and for ever in a yard where models are looked at.
struct Daylight {
    static Light* hang_sun(Node* scene);                // named "Sun"; also the soft light that only people see, "CharFill"
    enum Time { AFTERNOON, DUSK, NIGHT };
    static void set(Light* sun, Time time);
};

#pragma once
#include "dressing/dresser.h"

// Where races and missions begin nothing stands in the way.
namespace starts {
    std::vector<Dresser::Foot> ground(World& world);
    void clear(World& world);          // of what the city's plan has put there
}

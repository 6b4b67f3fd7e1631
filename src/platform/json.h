#pragma once
#include "platform/config.h"

#include <nlohmann/json.hpp>

// The whole of JSON, for sources that read it. Headers get by with the name alone.

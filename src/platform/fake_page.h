#pragma once
#include "platform/web.h"

#include <functional>
#include <map>
#include <string>

// A page around the tests. While one lives, the game finds itself in a browser; what stands in no list is absent there.
struct FakePage {
    std::map<std::string, Json> values;
    std::map<std::string, std::function<Json(const Json& arguments)>> functions;
    std::map<std::string, std::string> packs;              // by name: what zgTake hands over, once

    FakePage() { I = this; }
    ~FakePage() { I = nullptr; }
    static inline FakePage* I = nullptr;
};

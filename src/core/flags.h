#pragma once
#include <string_view>

// Switches for whoever looks for a fault: in a page the address ("?lazypw=1") or the browser's storage ("zg_lazypw"),
// elsewhere an environment variable ("ZG_LAZYPW").
struct flags_t196 {
    static bool on(std::string_view name);
};

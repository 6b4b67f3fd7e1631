#include "core/web_music.h"

#include "platform/json.h"
#include "platform/web.h"

#include <algorithm>

// The page's own player is window.zgM; it goes on to the next name by itself and begins anew after the last.
namespace { bool begun = false; }

bool WebMusic::available() { return web::here(); }

void WebMusic::play(const std::vector<std::string>& names, float offset, bool shuffle) {
    if (!available() || names.empty()) return;
    web::call("zgM.play", Json::array({names, offset, shuffle}));
    begun = true;
}

void WebMusic::volume(float level) {
    if (begun) web::call("zgM.volume", Json::array({std::clamp(level, 0.0f, 1.0f)}));
}

void WebMusic::stop() {
    if (begun) web::call("zgM.stop", Json::array());
}

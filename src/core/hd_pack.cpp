/*
 * Fetches the HD pack through the page and mounts it while the game runs. sync adds a single node
 * to the root, entered asks the page to start, and step then polls the page's values each frame
 * until state turns from "downloading" to "ready" or "error". The other functions read the same
 * state and progress.
 */
#include "core/hd_pack.h"

#include "core/content_pack.h"
#include "core/screen_filter.h"
#include "core/settings.h"

#include "platform/json.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/web.h"

#include <algorithm>

HdPack* HdPack::I = nullptr;

bool HdPack::wanted() { return Settings::get_v("hd") != 0; }
bool HdPack::active() { return wanted() && (state == "ready" || !web::here()); }

void HdPack::sync() {
    if (!web::here() || !wanted() || I) return;
    scene::at_frame_end([] {
        if (!I) scene::root()->add<HdPack>("HdPack");
    });
}

std::string HdPack::status_text() {
    if (state == "downloading") return format("HD graphics: downloading %d%%", int(progress * 100));
    if (state == "ready") return "HD graphics on (HD textures apply on the next world load)";
    return state == "error" ? "HD pack download failed" : "";
}

HdPack::~HdPack() {
    if (I == this) I = nullptr;
}

void HdPack::entered() {
    I = this;
    state = web::has("zgHdStart") ? "downloading" : "error";
    if (state == "downloading") web::call("zgHdStart", Json::array());
}

void HdPack::step(float) {
    if (state != "downloading") return;
    const std::string page = value_as<std::string>(web::read("zgHdState")).value_or("");
    const auto got = value_as<double>(web::read("zgHdGot")).value_or(0), total = value_as<double>(web::read("zgHdTotal")).value_or(0);
    // 30 of 120 bytes give 0.25, shown as 25%. While the total is unknown it stays at 0.
    progress = total > 0 ? float(std::clamp(got / std::max(total, 1.0), 0.0, 1.0)) : 0;
    if (page == "error") state = "error";
    if (page != "done") return;
    const std::string name = value_as<std::string>(web::read("zgHd")).value_or("");
    if (!ContentPack::mount({name, 0})) {
        state = "error";
        return;
    }
    state = "ready", progress = 1;
    say("HdPack: mounted %s (%d MB)", name.c_str(), int(got / 1048576));
    ScreenFilter::refresh();
}

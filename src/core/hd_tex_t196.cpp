/*
 * Replaces a page's small pictures with finer ones while the game runs. start() adds one node,
 * which reads its list once and then goes through the states wait, fetch and swap. _fetch() mounts
 * the packs as they come in, and _swap() then has the loaded pictures read anew. If packs are
 * still missing after a swap, the node goes back to fetch; otherwise it stops stepping.
 */
#include "core/hd_tex_t196.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/web.h"

#include <algorithm>
#include <sstream>

bool hd_tex_t196::wanted() { return web::here() && files::exists(HdTex::list); }

void hd_tex_t196::start() {
    if (!wanted() || scene::root()->child("HdTex")) return;
    scene::at_frame_end([] { scene::root()->add<HdTex>("HdTex"); });
}

// Without a list there are no packs, and the state becomes "off", for which step() has no branch.
// A P line without a size is dropped.
void HdTex::entered() {
    std::istringstream lines(files::read(list).value_or(""));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string kind;
        ContentPack::Chunk pack;
        if (!(words >> kind >> pack.name)) continue;
        if (kind == "T") texs.push_back(pack.name);
        if (kind == "P" && words >> pack.size) _bytes += pack.size, packs.push_back(pack);
    }
    if (packs.empty()) state = "off";
}

void HdTex::step(float dt) {
    if (state == "wait") {
        _waited += dt;
        if (_waited < DELAY_S || !ContentPack::loaded()) return;
        Json names = Json::array();
        for (const auto& pack : packs) names.push_back(pack.name);
        web::call("zgFetch", Json::array({names}));
        say("HDTEX fetch %zu packs %.1f MB", packs.size(), double(_bytes) / 1048576);
        _began = scene::clock_us();
        state = "fetch";
    } else if (state == "fetch") _fetch(dt);
    else if (state == "swap") _swap();
}

// What never comes holds up nobody: after a while those that are here show their pictures, and a late one does so alone.
void HdTex::_fetch(float dt) {
    _quiet += dt;
    for (const auto& pack : packs) {
        if (_handled.contains(pack.name) || web::call("zgChunks", Json::array({pack.name})) != true) continue;
        const bool good = _handled[pack.name] = ContentPack::mount(pack);
        if (!good) warn("HDTEX mount failed %s", pack.name.c_str());
        _quiet = 0, _news = true;
        break;                                             // one a frame
    }
    // Of three packs with two mounted, the swap begins 20 s after the second came. With no news it
    // waits without limit. A pack that failed to mount counts as handled, so it is neither awaited
    // nor tried again.
    if (_handled.size() < packs.size() && (!_news || _quiet < PATIENCE_S)) return;
    _news = false;
    say("HDTEX mounted %zu packs in %d ms", _handled.size(), int((scene::clock_us() - _began) / 1000));
    _began = scene::clock_us();
    state = "swap";
}

// Pictures that nobody has loaded yet find their fine files anyway.
void HdTex::_swap() {
    const int64_t began = scene::clock_us();
    const auto taken = [&] { return float(scene::clock_us() - began) / 1000; };
    while (_next < texs.size() && taken() < BUDGET_MS) {
        const bool worn = assets::loaded(texs[_next]);
        // Asks again for the same path, without moving on, until this turns false or the frame's 4
        // ms are spent; the next frame resumes at _next.
        if (worn && assets::refreshes(texs[_next])) continue;
        _swapped += worn, ++_next;
    }
    _longest = std::max(_longest, taken());
    if (_next < texs.size()) return;
    state = "done";
    say("HDTEX done swapped=%d of %zu in %d ms, max swap frame %.1f ms", _swapped, texs.size(), int((scene::clock_us() - _began) / 1000), double(_longest));
    if (_handled.size() < packs.size()) state = "fetch", _next = 0, _swapped = 0;
    else steps = false;
}

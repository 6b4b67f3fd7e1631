/*
 * Brings in the packs that a page downloads beside the program. ensure() adds the service;
 * entered() reads the list, asks the page to fetch what it names and sets the state to
 * downloading; step() then mounts what has arrived, one pack a frame, until all are open or
 * something fails. State and progress are static, so loaded() and status_text() can answer without
 * the service.
 */
#include "core/content_pack.h"

#include "core/settings.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/scene.h"
#include "platform/web.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <sstream>

namespace {

std::vector<std::string> list_of_page() { return value_as<std::vector<std::string>>(web::read("zgList")).value_or(std::vector<std::string>()); }

std::string profile() { return Settings::phone_lite() ? "phone" : Settings::compat() ? "compat" : "desktop"; }

constexpr int MOST_TRIES = 3;                    // for each pack

// Names come from outside: no folders, nothing hidden.
bool plain_name(std::string_view name) { return !name.empty() && name[0] != '.' && name.find_first_of("/\\") == name.npos; }

int since_ms(std::chrono::steady_clock::time_point begin) {
    return int(std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - begin).count());
}
const auto program_began = std::chrono::steady_clock::now();

}  // namespace

ContentPack* ContentPack::I = nullptr;

// The first call in a page settles the answer for good: a list that turns up later changes
// nothing.
bool ContentPack::needed() {
    if (!web::here()) return false;
    static const bool needed = files::exists(list) || !list_of_page().empty();
    return needed;
}

bool ContentPack::loaded() { return !needed() || state == "ready"; }

void ContentPack::ensure(Node*) {
    if (!needed() || state == "ready" || state == "downloading" || I) return;
    scene::at_frame_end([] {
        if (!I) scene::root()->add<ContentPack>("ContentPack");
    });
}

std::string ContentPack::status_text() {
    if (state == "downloading") return format("Downloading Calvessa... %d%%", int(progress * 100));
    if (state == "error") return "Download failed - reload the page";
    return state == "ready" ? "" : "Preparing...";
}

std::vector<ContentPack::Chunk> ContentPack::listed(std::string_view text, std::string_view device) {
    std::vector<Chunk> chunks;
    std::istringstream lines{std::string(text)};
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        Chunk chunk;
        std::string only;
        if (!(words >> chunk.name >> chunk.size)) continue;
        // No third word means any device: "only.pack 9 phone" is kept for the phone profile alone.
        if (words >> only && only != device) continue;
        chunks.push_back(std::move(chunk));
    }
    return chunks;
}

bool ContentPack::mount(const Chunk& chunk) {
    std::string bytes = web::take("zgTake", chunk.name);
    if (bytes.empty()) return false;                       // not yet, or not at all
    // Has to be checked while bytes still holds the data. Size 0 lets any length pass; otherwise
    // one byte too few or too many refuses the pack.
    const bool whole = plain_name(chunk.name) && (chunk.size == 0 || chunk.size == bytes.size());
    return whole && files::mount(chunk.name, std::move(bytes), int64_t(std::time(nullptr)));
}

ContentPack::ContentPack() { runs = ALWAYS; }

ContentPack::~ContentPack() {
    if (I == this) I = nullptr;
}

void ContentPack::entered() {
    I = this;
    if (const auto text = files::read(list)) {
        chunks = listed(*text, profile());
        Json names = Json::array();
        for (const Chunk& chunk : chunks) total += chunk.size, names.push_back(chunk.name);
        web::call("zgFetch", Json::array({names, 1}));
        say("ContentPack: profile %s, %zu packs, %.1f MB", profile().c_str(), chunks.size(), double(total) / 1048576);
    } else {
        // Without sizes total stays 0, and step() measures progress in packs instead of bytes.
        for (const std::string& name : list_of_page()) chunks.push_back({name, 0});
        warn("ContentPack: content_version.txt missing, using window.zgList (%zu chunks)", chunks.size());
    }
    state = "downloading";
}

void ContentPack::step(float) {
    if (state != "downloading") return;
    const auto got = value_as<double>(web::read("zgBytes")).value_or(0);
    size_t bytes = 0;
    for (const Chunk& chunk : chunks) {
        if (mounted.contains(chunk.name)) {
            bytes += chunk.size;
            continue;
        }
        // What hasn't arrived is passed over, so a late pack doesn't hold up those behind it in
        // the list.
        if (web::call("zgChunks", Json::array({chunk.name})) != true) continue;
        const auto began = std::chrono::steady_clock::now();
        if (mount(chunk)) {
            mounted.insert(chunk.name);
            say("ContentPack: mounted %s (%zu KB, %d ms)", chunk.name.c_str(), chunk.size / 1024, since_ms(began));
        } else {
            warn("ContentPack: mount failed %s", chunk.name.c_str());
            // Tries count 1, 2, 3: the first two ask for the pack again, the third gives up.
            if (++_tries[chunk.name] >= MOST_TRIES) return void(state = "error");
            web::call("zgFetch", Json::array({Json::array({chunk.name}), 1}));         // it was damaged on its way: once more
        }
        break;                                             // one a frame
    }
    // Takes the larger of the page's count and the mounted bytes, held to 1 at most. Without a
    // total, 1 of 2 packs gives 0.5, and max() spares an empty list the division by zero.
    progress = total ? float(std::clamp(std::max(got, double(bytes)) / double(total), 0.0, 1.0)) : float(mounted.size()) / float(std::max(chunks.size(), size_t(1)));
    // An empty list is ready at its first step, with 0 of 0. This comes before zgErr: once all are
    // mounted, an error of the page no longer matters.
    if (mounted.size() == chunks.size()) {
        state = "ready", progress = 1;
        say("ContentPack: all %zu chunks mounted at %d ms", chunks.size(), since_ms(program_began));
    } else if (!value_as<std::string>(web::read("zgErr")).value_or("").empty()) state = "error";
}

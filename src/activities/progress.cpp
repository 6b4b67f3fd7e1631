/*
 * Reads and writes the campaign's save, and keeps changes that couldn't be saved in unwritten,
 * from where load() applies them again to what it has read. After begin_apart(), read() and
 * write() use the copy in memory alone.
 */
#include "activities/progress.h"

#include <optional>

namespace {

std::optional<Config> apart;
std::vector<progress::Change> unwritten;         // the disk was full

Config::State load(Config& kept) {
    const Config::State state = kept.load(progress::FILE);
    if (Config last; state == Config::READ && last.load(progress::LAST) == Config::READ && kept.complete_with(last)) kept.save(progress::FILE);
    if (state != Config::UNREADABLE)
        for (const progress::Change& change : unwritten) change(kept);
    return state;
}

}  // namespace

Config progress::read() {
    if (apart) return *apart;
    Config kept;
    load(kept);
    return kept;
}

progress::Written progress::write(const Change& change) {
    if (apart) return change(*apart), Written::YES;
    Config kept;
    const Config::State state = load(kept);
    if (state == Config::UNREADABLE) return Written::UNREADABLE;
    // A copy without its file must go, or load() would complete the new file from it.
    if (state == Config::MISSING) files::remove(LAST);
    else kept.save(LAST);
    change(kept);
    const bool written = kept.save(FILE);
    if (written) unwritten.clear();
    else unwritten.push_back(change);
    return written ? Written::YES : Written::FAILED;
}

void progress::write_rest() {
    // An empty change is enough, as load() makes the outstanding ones.
    if (!unwritten.empty()) write([](Config&) {});
}

void progress::forget() {
    files::remove(LAST);
    unwritten.clear();
}

void progress::begin_anew() { forget(), anew = true; }
void progress::begin_apart() { apart.emplace(); }
